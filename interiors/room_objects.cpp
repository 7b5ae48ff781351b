/*
 * Creates the objects of a room from its record and from the nodes of its model, then updates,
 * draws and removes them in the order of one list that owns them. Additions go through Add and
 * removals through RemoveIf, because people's animations are bound to the scenes of animated
 * objects and must be bound anew when such a scene comes or goes. An object that sets isOver stays
 * in the list until the end of RoomObjects::Update.
 */
#include "interiors/room_objects.h"

#include "effects/room_picking.h"
#include "engine/render/device.h"
#include "engine/render/texture_loading.h"
#include "interiors/room.h"
#include "platform/log.h"
#include "world/interior.h"

#include <algorithm>
#include <functional>
#include <iterator>

namespace {

constexpr char SelectableBeginning[] = "selectable_";

bool IsSelectableName(const N5String& name) {
    return name.Substring(0, std::size(SelectableBeginning) - 1).CompareCString(SelectableBeginning) == 0;
}

// A part of the room's model. The model draws it; here it can be hit.
class InteriorObject final : public RoomObject {
public:
    InteriorObject(InteriorRoom& room, N5tNode& node)
        : RoomObject(room, node.name)
        , node(node) {
        // The place is the parent's, so the node's own transform is not part of what GetPlace
        // returns.
        const N5mMatrix place = ComputeNodeWorldTransform(node.parent);
        position = place.t;
        orientation.FromMatrix(place);
    }
    void Draw(DWORD, DrawExtra) override {}
    void DrawForPicking() override { DrawPickable(node); }

private:
    N5tNode& node;
};

// Shows another object at a place of its own: DrawPlaced pushes this object's matrix, and the
// target's Draw adds nothing of the target's position. The reference is weak, so once the target
// has been removed this object stays in the list and draws nothing.
class ObjectReference final : public RoomObject {
public:
    ObjectReference(InteriorRoom& room, const N5String& name, RoomObject& target)
        : RoomObject(room, name)
        , target(&target) {}
    void Draw(DWORD flags, DrawExtra extra) override {
        if (target)
            target.Get()->Draw(flags, extra);
    }
    void DrawForPicking() override {
        if (target)
            target.Get()->DrawForPicking();
    }

private:
    const WeakReference<RoomObject> target;
};

// "C:/chair" is a path although it has a colon, because the colon is the second character;
// "tv:news" is a kind. A kind with a name of one letter would be taken for a path.
bool IsModelPath(std::string_view type) {
    return type.find(':') == type.npos || (type.size() > 1 && type[1] == ':'); // of a drive
}

} // namespace

// ---- Any object

bool RoomObject::IsSelectable() const { return IsSelectableName(name); }

N5mMatrix RoomObject::GetPlace() const {
    N5mMatrix place;
    orientation.ToMatrix(place);
    place.t = position;
    return place;
}

// Draw works in the object's own space. The matrix has to be popped again, or the next object
// would stand relative to this one.
void RoomObject::DrawPlaced(DWORD flags, DrawExtra extra) {
    DevPushWorldMatrix(GetPlace(), 1);
    Draw(flags, extra);
    DevPopWorldMatrix();
}

void RoomObject::DrawPlacedForPicking() {
    DevPushWorldMatrix(GetPlace(), 1);
    DrawForPicking();
    DevPopWorldMatrix();
}

// ---- Models

ModelObject::ModelObject(InteriorRoom& room, const N5String& name, const N5String& model)
    : RoomObject(room, name) {
    scene.Open(model.CharPtr(), OpenCompressed);
}

void ModelObject::Draw(DWORD flags, DrawExtra extra) {
    // Animations advance before the scene is drawn, so that it shows the new pose. One that loops
    // starts again as soon as it has finished; the others stay in the list.
    for (const Animation& animation : animations) {
        animation.animator->Advance();
        if (animation.loops && animation.animator->IsFinished())
            animation.animator->Restart();
    }
    if (scene.firstRoot)
        scene.firstRoot->Draw(flags, extra);
}

void ModelObject::DrawForPicking() {
    if (scene.firstRoot)
        DrawPickable(*scene.firstRoot);
}

// An animation is added to those already running and replaces none. The animators work on this
// model's scene; as animations is declared after scene, they are destroyed before it. If the file
// does not load, the list stays as it was.
void ModelObject::PlayAnimation(const N5String& file, bool loop) {
    auto targets = std::make_shared<N5skHash>();
    targets->AddScene(&scene);
    auto animator = std::make_unique<N5skAnimator>("ani", 0);
    if (animator->Load(file.CharPtr(), std::move(targets)))
        animations.push_back({std::move(animator), loop});
}

// ---- All of a room

void RoomObjects::AddSelectableNodes(N5tNode& node) {
    // The search stops at a selectable node: whatever hangs below it is part of it and does not
    // become an object of its own.
    if (IsSelectableName(node.name))
        return Add(std::make_unique<InteriorObject>(room, node));
    for (N5tNode* child = node.firstChild; child; child = child->next)
        AddSelectableNodes(*child);
}

void RoomObjects::AddDescribed(const dmInteriorRoom& record) {
    for (const dmRoomObject& described : record.objects) {
        // An entry may name another entry of the record in place of a model. CreateReference finds
        // only what already stands in the room, so the target has to come earlier in the record;
        // otherwise the entry is skipped.
        const bool isReference = std::ranges::any_of(
            record.objects, [&](const dmRoomObject& other) { return other.Name == described.Model; });
        RoomObject* const object = isReference ? CreateReference(described.Name, described.Model)
                                               : Create(described.Name, described.Model);
        if (!object)
            continue;
        // Place and light are set after creation, so constructors and factories cannot use them
        // yet.
        object->position = described.Position;
        object->orientation.SetEulerXYZ(described.Rotation);
        object->lightEnabled = described.hasLight;
        if (described.hasLight)
            object->light = described.light;
    }
}

RoomObject* RoomObjects::Create(const N5String& name, const N5String& type) {
    // A second object of the same name is made all the same, but Find goes on giving the first.
    if (Find(name))
        LogOnce("'" + std::string(name) + "' is put into " + std::string(room.name) +
                " once more, where it stands already");
    const RoomTextures textures;
    std::unique_ptr<RoomObject> object = IsModelPath(type) ? std::make_unique<ModelObject>(room, name, type)
                                                           : CreateRoomObjectOfKind(room, name, type);
    RoomObject* const made = object.get();
    if (made)
        Add(std::move(object));
    return made;
}

RoomObject* RoomObjects::CreateReference(const N5String& name, const N5String& targetName) {
    RoomObject* const target = Find(targetName);
    if (!target)
        return nullptr;
    Add(std::make_unique<ObjectReference>(room, name, *target));
    return objects.back().get();
}

void RoomObjects::Add(std::unique_ptr<RoomObject> object) {
    // Asked before the move, which leaves the pointer empty. The binding waits until the object is
    // in the list, because the people walk through that list.
    const bool moves = object->GetAnimatedScene();
    objects.push_back(std::move(object));
    if (moves)
        room.people.BindScenesAnew();
}

void RoomObjects::Remove(std::size_t index) {
    // The address is copied out first, since the elements change places while RemoveIf sorts them.
    if (index < objects.size())
        RemoveIf([gone = objects[index].get()](const auto& object) { return object.get() == gone; });
}

void RoomObjects::Clear() {
    RemoveIf([](const auto&) { return true; });
}

// Films and people's animations let go of what they move before it goes.
void RoomObjects::RemoveIf(const std::function<bool(const std::unique_ptr<RoomObject>&)>& goes) {
    // Those who stay keep their order, which is the order of drawing: A, B, C without B becomes A,
    // C. The others live on in the local vector until the function ends, so their scenes still
    // exist while the film is finished and the people are bound anew. They leave the list before
    // that, or the people would be bound to them again.
    const auto first = std::stable_partition(objects.begin(), objects.end(), std::not_fn(goes));
    const std::vector<std::unique_ptr<RoomObject>> removed(std::make_move_iterator(first),
                                                           std::make_move_iterator(objects.end()));
    objects.erase(first, objects.end());
    if (std::ranges::none_of(removed, [](const auto& object) { return object->GetAnimatedScene(); }))
        return;
    if (room.film.IsPlaying())
        room.film.Finish();
    room.people.BindScenesAnew();
}

RoomObject* RoomObjects::Find(const N5String& name) const {
    const auto found =
        std::ranges::find_if(objects, [&](const auto& object) { return object->name == name; });
    return found == objects.end() ? nullptr : found->get();
}

void RoomObjects::Update() {
    // The count is taken once, so an object added by an update waits for the next frame. The
    // smaller of the two counts keeps the index in range if an update removes objects, and an
    // index survives the list's growing, which an iterator would not.
    for (std::size_t i = 0, count = objects.size(); i < std::min(count, objects.size()); ++i)
        objects[i]->Update();
    RemoveIf([](const auto& object) { return object->isOver; });
}

void RoomObjects::Draw(DWORD flags, DrawExtra extra) {
    for (const auto& object : objects)
        object->DrawPlaced(flags, extra);
}
