#pragma once

#include "engine/core/quaternion.h"
#include "engine/core/weak.h"
#include "engine/render/animator.h"
#include "engine/render/scene.h"
#include "platform/graphics_types.h"

#include <functional>
#include <memory>
#include <string_view>
#include <vector>

class InteriorRoom;
class N5cHandle;
struct dmInteriorRoom;

// Something in a room besides its walls: a model, a part of the room that can be clicked, a screen, a torch.
class RoomObject : public WeakTarget {
public:
    RoomObject(InteriorRoom& room, const N5String& name)
        : room(room)
        , name(name) {}
    virtual ~RoomObject() = default;
    RoomObject(const RoomObject&) = delete;
    RoomObject& operator=(const RoomObject&) = delete;

    virtual void Update() {}
    // In its own space, as N5tNode::Draw.
    virtual void Draw(DWORD flags, DrawExtra extra) = 0;
    virtual void DrawForPicking() {}
    virtual N5tScene* GetAnimatedScene() { return nullptr; } // that films and people's animations move too
    // For rooms that move an object by themselves.
    virtual void PlayAnimation(const N5String& /*file*/, bool /*loop*/) {}

    bool IsSelectable() const; // the player can click it: its name begins with "selectable_"
    void DrawPlaced(DWORD flags, DrawExtra extra);
    void DrawPlacedForPicking();

    InteriorRoom& room;
    const N5String name;
    N5mVector position;
    N5mQuaternion orientation;
    bool lightEnabled = false;
    D3DLIGHT9 light{};
    bool isOver = false; // it goes at the end of this frame

    N5mMatrix GetPlace() const;
};

class ModelObject : public RoomObject {
public:
    ModelObject(InteriorRoom& room, const N5String& name, const N5String& model);

    void Draw(DWORD flags, DrawExtra extra) override;
    void DrawForPicking() override;
    void PlayAnimation(const N5String& file, bool loop) override;

    N5tScene scene;

private:
    struct Animation {
        std::unique_ptr<N5skAnimator> animator;
        bool loops;
    };
    std::vector<Animation> animations;
};

// The objects of a room, in the order in which they are updated and drawn.
class RoomObjects {
public:
    explicit RoomObjects(InteriorRoom& room)
        : room(room) {}

    void AddSelectableNodes(N5tNode& node); // of the room's own model
    void AddDescribed(const dmInteriorRoom& record);

    // A model's path, or "kind:parameters" for the kinds in room_object_kinds.cpp. Null for an unknown kind.
    RoomObject* Create(const N5String& name, const N5String& type);
    // The same model at another place. Null without an object of this name.
    RoomObject* CreateReference(const N5String& name, const N5String& target);
    void Add(std::unique_ptr<RoomObject> object);
    void Remove(std::size_t index);
    void Clear();

    RoomObject* Find(const N5String& name) const; // the first
    std::size_t GetCount() const { return objects.size(); }
    RoomObject& operator[](std::size_t index) const { return *objects[index]; }

    void Update();
    void Draw(DWORD flags, DrawExtra extra);

private:
    void RemoveIf(const std::function<bool(const std::unique_ptr<RoomObject>&)>& goes);

    InteriorRoom& room;
    std::vector<std::unique_ptr<RoomObject>> objects;
};

// What a script has put into a global variable of this name, to describe an object. Empty when there is none.
N5cHandle FindRoomVariable(const InteriorRoom& room, const N5String& name);

// Null for a type that no kind's name begins.
std::unique_ptr<RoomObject> CreateRoomObjectOfKind(InteriorRoom& room, const N5String& name,
                                                   const N5String& type);
