#pragma once

#include "engine/core/arrays.h"
#include "engine/core/matrix.h"
#include "platform/types.h"

#include <memory>

class ArtificialObject;
class GameScene;
class ResourceCache;
class SilhouetteMarker;
class SilhouettePoints;
class dmLocationObject;
struct DrawExtra;

// The placed objects of a location with the store of their models. It keeps them on their surfaces, brings
// their models into the scene when the camera comes near and draws them. The objects themselves belong to the
// game's task list.
class ArtificialObjectList {
public:
    enum Mode { AllObjects = 0, FreeObjects = 1, GroundObjects = 2 };

    struct View {
        TVector<double> camera; // metres
        N5mMatrix matrix;       // from the location into the camera
        Mode mode = AllObjects;
    };

    // Draws only what lies inside, or only what lies outside.
    struct Sphere {
        TVector<double> centre;
        double radius = 0;
        bool inside = true;
    };

    explicit ArtificialObjectList(GameScene& game);
    ~ArtificialObjectList();
    ArtificialObjectList(const ArtificialObjectList&) = delete;
    ArtificialObjectList& operator=(const ArtificialObjectList&) = delete;

    // ---- The list

    ArtificialObject& Create(dmLocationObject& record); // a task of the game, which ships meet
    void Add(ArtificialObject& object);
    void RemoveAt(int index); // unloads it
    void ReleaseAll();        // what has changed goes into the records, the objects go with the next frame
    int IndexOf(const ArtificialObject* object) const; // or -1
    ArtificialObject* ListAt(int index) const { return objects[static_cast<std::uint32_t>(index)]; }
    int Count() const { return static_cast<int>(objects.Count()); }

    // The first object that the way leads through, or null. See ArtificialObject::TestCrossing.
    ArtificialObject* FindCrossing(const TVector<double>& from, const TVector<double>& to, bool pointOnly);

    // ---- Every frame

    void Update(const TVector<double>& camera);
    void ResetPlacement(); // puts all of them onto their surfaces at once

    // Sorts the objects by distance; the passes after it keep the order.
    void Render(const View& view, DWORD flags, DrawExtra extra);
    void RenderInSphere(const View& view, const Sphere& sphere, DWORD flags, DrawExtra extra);
    void RenderEffects(const View& view);
    void RenderEffectsInSphere(const View& view, const Sphere& sphere);
    void RenderTransparent(const View& view, SilhouetteMarker& marker, SilhouettePoints& points);

    ResourceCache& GetModelStore() { return *modelStore; }

private:
    bool BringIntoScene(ArtificialObject& object, const TVector<double>& camera);
    void Sort(const TVector<double>& from);
    void Draw(const View& view, const Sphere* sphere, DWORD flags, DrawExtra extra);
    void DrawEffects(const View& view, const Sphere* sphere);

    GameScene& game;
    TArray<ArtificialObject*> objects;
    TArray<ArtificialObject*> sorted;
    TVector<double> sortedFrom;
    const std::unique_ptr<ResourceCache> modelStore;
};
