#pragma once

#include "engine/core/matrix.h"
#include "objects/live_object.h"

class ArtificialObjectList;
class AsteroidSurfaces;

// What a location's description places: stations, ports, gates, mines and plain things. It is made by the
// name of its type, takes its model from the store of its location's list, and keeps itself on its surface:
// the planet's ground or one asteroid of the field.
class ArtificialObject : public LiveObject {
public:
    // Makes the objects of one type.
    struct Builder {
        const char* typeName;
        ArtificialObject* (*create)(GameScene& game);

        const char* GetTypeName() const { return typeName; }
        ArtificialObject* Create(GameScene& game) const { return create(game); }
    };

    static constexpr int NoAsteroid = -1;

    explicit ArtificialObject(GameScene& game);
    ~ArtificialObject() override;

    void Update() override;
    void InitFromDescription(dmLocationObject* record) override;
    void SaveToDescription() override;
    void AfterSave(dmLocationObject& record) override;
    void SetOrientation(const N5mQuaternion& newOrientation) override; // on ground: relative to the surface
    void RemoveFromScene() override;
    // Out of its location's list, which unloads it. Classes with hooks of loading do it in their destructors.
    void LeaveList();
    N5tScene* GetSceneNode() override;
    ResourceCache* GetModelStore() override;

    // Puts it onto its surface: at once the first time and when forced, else a part of the way.
    void UpdatePlacement(bool force = false);

    // A gate answers with itself when a way leads through it or, with pointOnly, when its start lies there.
    virtual ArtificialObject* TestCrossing(const TVector<double>& /*from*/, const TVector<double>& /*to*/,
                                           bool /*pointOnly*/) {
        return nullptr;
    }

    const N5String& GetName() const { return name; }
    void SetName(const N5String& newName) { name = newName; }
    const N5String& GetModelName() const { return modelName; }
    bool IsOnGround() const { return onGround; }
    int GetAsteroidIndex() const { return asteroidIndex; }
    float GetViewDistance() const; // metres from which its model is shown

    // Where it stands on its surface: radians and metres.
    struct SurfacePlace {
        double latitude = 0;
        double longitude = 0;
        double altitude = 0;
    };
    SurfacePlace place;
    SurfacePlace offset; // added on the ground; small bodies fit their objects to their surface with it

    int drawOrder = 0; // lower ones are drawn first, whatever their distance

protected:
    void AddToScene(Prototype* prototype) override;
    void LeaveSurface(); // from now on it is where it moves itself

    N5String modelName;

private:
    friend class ArtificialObjectList;

    void PlaceOnPlanet(bool force);
    void PlaceOnAsteroid(const AsteroidSurfaces& field);
    void FollowGround(const N5mMatrix* ground);
    N5mMatrix ToSurfaceFrame() const;
    bool StandsAtPlace() const;

    N5String name;
    ArtificialObjectList* list = nullptr;
    N5mQuaternion surfaceOrientation;
    int asteroidIndex = NoAsteroid;
    bool onGround = false;
    bool tilted = false; // by the ground under it
    bool placed = false;
};

// ---- The types of objects, listed in object_types.cpp. Names are compared without regard to case.

// Null for a name that no type has. The new object belongs to the caller.
ArtificialObject* CreateArtificialObject(std::string_view typeName, GameScene& game);

// The live object for a record of anything but a ship. One whose type nobody knows is a plain object.
ArtificialObject* CreateLiveObject(const dmLocationObject& record, GameScene& game);

// One more, that stays until the program ends, for tests. False when there is no room for it.
bool RegisterArtificialObject(const ArtificialObject::Builder& builder);
