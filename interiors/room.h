#pragma once

#include "effects/room_picking.h"
#include "engine/core/task.h"
#include "engine/render/device.h"
#include "engine/render/scene.h"
#include "engine/render/texture_holder.h"
#include "interiors/light_projector.h"
#include "interiors/room_animations.h"
#include "interiors/room_camera.h"
#include "interiors/room_film.h"
#include "interiors/room_lights.h"
#include "interiors/room_objects.h"
#include "interiors/room_people.h"
#include "interiors/room_talk.h"
#include "objects/rotation_fan.h"

#include <functional>
#include <memory>
#include <optional>
#include <string>

class Character;
class CharactersEnum;
class RunningGame;
class Interior;
class Storage;
class N5cHandle;

// The room in which the player is: a task of the game from the moment he comes in until he leaves. What there
// is in it has a part of its own; here is when each has its turn.
class InteriorRoom : public N5aTask {
public:
    struct Plan {
        std::string name; // of the object and of the room: "Harbour_Bar"
        std::string model, script;
        Interior& interior;
        bool compressed = false; // textures
        bool restoring = false;  // as the global InnerObject says
    };
    explicit InteriorRoom(const Plan& plan);
    ~InteriorRoom() override;
    // As soon as the interior knows it as its current room: scripts look for it there.
    virtual void Begin(const Plan& plan);

    // The kind that a type of room names; a plain room for an unknown one.
    static std::unique_ptr<InteriorRoom> Create(std::string_view typeName, const Plan& plan);

    void Update() override;

    // ---- The picture

    virtual void RenderAndPick();
    virtual N5mMatrix GetViewMatrix() const;
    virtual N5mMatrix GetProjection() const;
    virtual void DrawScene(DWORD flags, DrawExtra extra);
    virtual bool IsHidden() const { return false; } // the space outside is seen instead

    // ---- The player

    virtual bool OnInput(std::uint32_t type, std::int32_t index, float value); // true: it means nothing else
    virtual bool IsFree() const { return !film.IsPlaying(); }
    virtual void Skip(); // the film, or what somebody says

    // ---- A saved game keeps how it looks: the members of a script table.
    void WriteRoomData(Storage& storage) const;

    static const DrawCallback OpaqueMaterialCallback, TransparentMaterialCallback;

    const std::string name;
    RunningGame& game;
    Interior& interior;

    N5tScene scene;
    RoomCamera camera;
    RoomLights lights;
    RoomLook look;
    RoomObjects objects;
    RoomPeople people;
    RoomFilm film;
    RoomAnimations animations;
    RoomTalk talk;

    void ForgetChoice() { choice.reset(); } // the player has clicked something and stays where he is
    CharactersEnum* GetStoryPeople() const; // null when nobody tells a story

    void ApplyGamma() const; // of the look, after it was changed
    N5mVector GetCurrentEyePosition() const;
    N5mVector GetLookDirection() const;

private:
    void ReadRoomData(const N5cHandle& data);
    void PostRoomEvent(const char* type) const;
    void DrawRoom();
    void PrepareShadows();
    void DrawShadows();
    void DrawFocusAndBloom();
    DWORD Pick(); // gives the number of what is under the cursor, or 0
    void PointAt(DWORD number);
    DWORD GetFirstObjectNumber() const;
    void NameWanted(const RoomPeople::Person* named) const;
    void WriteName(const Character& character, float x, float y, DWORD colour) const; // parts of the screen
    // What was clicked: the eye goes there unless a script has something against it, or it has gone.
    struct Choice {
        WeakReference<Character> person; // or
        WeakReference<RoomObject> object;
        int frames; // until then
    };
    void Choose(DWORD number);
    void GoTo(const Choice& chosen);

    RoomPicking picking;
    LightProjector shadows;
    TArray<RotationFan> fans; // of its model
    TextureHolder reflections;
    GammaTable gammaBefore;
    std::optional<Choice> choice;
};
