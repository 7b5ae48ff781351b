/*
 * Lets scripts read, change, add and remove the objects of a room and the goods on sale there. An
 * object can be in two lists, that of the room's record and that of the live room. Reading prefers
 * the live one, and changes go to both to keep them alike. Values hold the owner, and for a single
 * object its name, and search again at each access. ReadObject and CallRoom make sure there is
 * something to work on before the functions behind them use it untested. Goods are kept in the
 * record alone.
 */
#include "scriptapi/room_objects_value.h"

#include "engine/script/live_members.h"
#include "engine/script/vectors.h"
#include "game/running_game.h"
#include "interiors/room.h"
#include "scriptapi/room_lights_value.h"
#include "scriptapi/world_object.h"
#include "world/equipment.h"
#include "world/interior.h"
#include "world/world.h"

// The first object of that name counts. Names may repeat, and a later one with the same name is
// out of reach here; "remove" gets at it by its index.
dmRoomObject* RoomObjectOwner::FindRecord() const {
    if (place.record)
        for (dmRoomObject& object : place.record.Get()->objects)
            if (object.Name == name)
                return &object;
    return nullptr;
}

// Null when there is no live room or the room lacks the object. The record may have it even then.
RoomObject* RoomObjectOwner::FindLive() const {
    return place.room ? place.room.Get()->objects.Find(name) : nullptr;
}

namespace {

using Arguments = CallArguments;

using ObjectOwner = RoomObjectOwner;

// ---- One object

N5mMatrix MakeTurn(const N5mVector& angles) {
    N5mMatrix matrix;
    return N5mQuaternion::FromAngles(angles.x, angles.y, angles.z).ToMatrix(matrix);
}

// This getter and those below use the record untested when there is no live object, so they must
// be called through ReadObject, which asks IsThere first.
N5cHandle GetPosition(const ObjectOwner& owner) {
    const RoomObject* live = owner.FindLive();
    return N5cHandle::New<N5cVector>(Widen(live ? live->position : owner.FindRecord()->Position));
}
// A live object holds a quaternion and the record holds angles. Angles worked out from the
// quaternion may differ from those once set and still mean the same turn.
N5cHandle GetRotation(const ObjectOwner& owner) {
    N5mVector angles;
    const RoomObject* live = owner.FindLive();
    return N5cHandle::New<N5cVector>(
        Widen(live ? live->orientation.ToEulerXYZ(angles) : owner.FindRecord()->Rotation));
}
// Here it is the record that needs converting: its angles go through MakeTurn, while the live
// quaternion becomes a matrix directly.
N5cHandle GetOrientation(const ObjectOwner& owner) {
    N5mMatrix matrix;
    const RoomObject* live = owner.FindLive();
    return N5cHandle::New<N5cMatrix>(live ? live->orientation.ToMatrix(matrix)
                                          : MakeTurn(owner.FindRecord()->Rotation));
}
// Two fields stand for one switch: lightEnabled in the live object and hasLight in the record.
// EnableLight sets both.
N5cHandle HasLight(const ObjectOwner& owner) {
    const RoomObject* live = owner.FindLive();
    return ScriptNumber(live ? live->lightEnabled : owner.FindRecord()->hasLight);
}
// It hands on the owner and not a light, so the value finds the object anew whenever it is used.
N5cHandle GetLight(const ObjectOwner& owner) { return MakeObjectLightValue(owner); }

template <N5cHandle (*Read)(const ObjectOwner&)>
ScriptResult ReadObject(ObjectOwner& owner, N5cHandle& value) {
    if (!owner.IsThere())
        return ScriptResult::InvalidIndex;
    value = Read(owner);
    return ScriptResult::Success;
}

ScriptResult SetPosition(ObjectOwner& owner, N5cResource& value) {
    const N5cVector* const vector = GetScriptVector(N5cHandle(&value, true));
    if (!vector || !owner.IsThere())
        return ScriptResult::InvalidAssignment;
    // Either half may be missing, so each is tested by itself. With the live half alone, the
    // record would still have the old position once the room is gone.
    if (RoomObject* live = owner.FindLive())
        live->position = vector->vector.ToFloat();
    if (dmRoomObject* record = owner.FindRecord())
        record->Position = vector->vector.ToFloat();
    return ScriptResult::Success;
}

// Takes the same turn in both forms, since the live object stores the quaternion and the record
// the angles. The callers must pass two that agree.
ScriptResult Turn(ObjectOwner& owner, const N5mQuaternion& orientation, const N5mVector& angles) {
    if (!owner.IsThere())
        return ScriptResult::InvalidAssignment;
    if (RoomObject* live = owner.FindLive())
        live->orientation = orientation;
    if (dmRoomObject* record = owner.FindRecord())
        record->Rotation = angles;
    return ScriptResult::Success;
}
ScriptResult SetRotation(ObjectOwner& owner, N5cResource& value) {
    const N5cVector* const vector = GetScriptVector(N5cHandle(&value, true));
    if (!vector)
        return ScriptResult::InvalidAssignment;
    const N5mVector angles = vector->vector.ToFloat();
    // The angles reach the record just as the script gave them, without a way through the
    // quaternion.
    return Turn(owner, N5mQuaternion().SetEulerXYZ(angles), angles);
}
ScriptResult SetOrientation(ObjectOwner& owner, N5cResource& value) {
    const N5cMatrix* const matrix = AsMatrixValue(&value);
    if (!matrix)
        return ScriptResult::InvalidAssignment;
    // The matrix is turned into a quaternion first, and the angles for the record are taken from
    // that, so both halves come from one source.
    const N5mQuaternion orientation = N5mQuaternion().FromMatrix(matrix->matrix);
    N5mVector angles;
    return Turn(owner, orientation, orientation.ToEulerXYZ(angles));
}
ScriptResult EnableLight(ObjectOwner& owner, N5cResource& value) {
    double number = 0;
    // The conversion comes before either half is changed, so a value that is no number leaves both
    // alone. Any number but 0 switches the light on.
    if (!owner.IsThere() || value.ToNumber(number) != ScriptResult::Success)
        return ScriptResult::InvalidAssignment;
    if (RoomObject* live = owner.FindLive())
        live->lightEnabled = number != 0;
    if (dmRoomObject* record = owner.FindRecord())
        record->hasLight = number != 0;
    return ScriptResult::Success;
}

constexpr ScriptMember<ObjectOwner> ObjectMembers[] = {
    {.name = "name", .read = ReadObject<[](const ObjectOwner& owner) { return ScriptText(owner.name); }>},
    {.name = "position", .read = ReadObject<GetPosition>, .write = SetPosition},
    {.name = "rotation", .read = ReadObject<GetRotation>, .write = SetRotation},
    {.name = "orientation", .read = ReadObject<GetOrientation>, .write = SetOrientation},
    {.name = "light", .read = ReadObject<GetLight>},
    {.name = "lightEnabled", .read = ReadObject<HasLight>, .write = EnableLight},
};

// ---- All of them

std::size_t CountObjects(const RoomOwner& owner) {
    // While there is a live room, its list gives the count and the order that indexes refer to.
    // Otherwise the record must be there, which the callers test beforehand.
    return owner.room ? owner.room.Get()->objects.GetCount() : owner.record.Get()->objects.Count();
}

// Gives a reference into the list, which removing an object can make invalid. The index must be
// below CountObjects.
const N5String& GetName(const RoomOwner& owner, std::size_t index) {
    return owner.room ? owner.room.Get()->objects[index].name
                      : owner.record.Get()->objects[static_cast<std::uint32_t>(index)].Name;
}

// Of several with one name, the one before which there are so many.
void RemoveByName(const RoomOwner& owner, const N5String& name, int others = 0) {
    if (owner.room) {
        RoomObjects& live = owner.room.Get()->objects;
        // A count of its own, as the records below have to start from the full number again. With
        // others = 1, the first match is passed over and the second removed, in each list.
        int before = others;
        for (std::size_t i = 0; i < live.GetCount(); ++i)
            if (live[i].name == name && before-- == 0) {
                live.Remove(i);
                break;
            }
    }
    TArray<dmRoomObject>& records = owner.record.Get()->objects;
    // The && keeps others from being counted down for objects of another name.
    for (std::uint32_t i = 0; i < records.Count(); ++i)
        if (records[i].Name == name && others-- == 0) {
            records.RemoveAt(i);
            return;
        }
}

using Result = std::optional<N5cHandle>; // without a value the call is refused

Result RemoveObject(RoomOwner& owner, const Arguments& arguments) {
    // A text removes the first object of that name, and an unknown name does nothing. Anything
    // else is read as an index.
    if (arguments.At(0).As<N5cString>()) {
        RemoveByName(owner, arguments.Text(0));
        return N5cHandle();
    }
    // The cast to unsigned turns -1 into 4294967295, so one comparison refuses negative indexes as
    // well.
    const auto index = static_cast<std::uint32_t>(arguments.Integer(0));
    if (index >= CountObjects(owner))
        return {};
    // The name is copied because the object that holds it is about to be removed. The two lists
    // may differ in order, so the index becomes a name and the number of namesakes before it. In
    // "a", "b", "a" the index 2 gives "a" and 1, and the second "a" goes from both lists.
    const N5String name = GetName(owner, index);
    int others = 0;
    for (std::uint32_t i = 0; i < index; ++i)
        others += GetName(owner, i) == name;
    RemoveByName(owner, name, others);
    return N5cHandle();
}

// Fills in the name and the model; the other fields stay as a new dmRoomObject has them.
void AddRecord(const RoomOwner& owner, const N5String& name, const N5String& model) {
    dmRoomObject object;
    object.Name = name;
    object.Model = model;
    owner.record.Get()->objects.Add(object);
}

// Refuses the call without running Function when the record is gone, so the functions in the
// tables may use owner.record untested. They still have to test owner.room, which can be empty.
template <auto Function>
ScriptResult CallRoom(RoomOwner& owner, N5cList& list, N5cHandle& result) {
    return owner.record && TakeScriptResult(result, Function(owner, Arguments(list)))
               ? ScriptResult::Success
               : ScriptResult::InvalidCall;
}

constexpr ScriptMember<RoomOwner> ObjectsMembers[] = {
    {.name = "count",
     .read =
         [](RoomOwner& owner, N5cHandle& value) {
             if (!owner.record)
                 return ScriptResult::InvalidIndex;
             value = ScriptNumber(static_cast<double>(CountObjects(owner)));
             return ScriptResult::Success;
         }},
    {.name = "add", .call = CallRoom<[](RoomOwner& owner, const Arguments& arguments) {
                        // The live room shows the object at once, and the record is added to
                        // whether there is a live room or not.
                        if (owner.room)
                            owner.room.Get()->objects.Create(arguments.Text(0), arguments.Text(1));
                        AddRecord(owner, arguments.Text(0), arguments.Text(1));
                        return N5cHandle();
                    }>},
    {.name = "addRef", .call = CallRoom<[](RoomOwner& owner, const Arguments& arguments) {
                           // Both lists or none: what isn't there can't be shown again.
                           const RoomObjectOwner target{owner, arguments.Text(1)};
                           if (!(owner.room ? owner.room.Get()->objects.CreateReference(
                                                  arguments.Text(0), target.name) != nullptr
                                            : target.FindRecord() != nullptr))
                               return N5cHandle();
                           AddRecord(owner, arguments.Text(0), target.name);
                           return N5cHandle();
                       }>},
    {.name = "remove", .call = CallRoom<RemoveObject>},
    {.name = "name", .call = CallRoom<[](RoomOwner& owner, const Arguments& arguments) -> Result {
                         // A negative index becomes a huge one and is refused like one past the
                         // end. The order is that of CountObjects, so it fits "remove".
                         const auto index = static_cast<std::uint32_t>(arguments.Integer(0));
                         if (index >= CountObjects(owner))
                             return {};
                         return ScriptText(GetName(owner, index));
                     }>},
    {.name = "clear", .call = CallRoom<[](RoomOwner& owner, const Arguments&) {
                          if (owner.room)
                              owner.room.Get()->objects.Clear();
                          owner.record.Get()->objects.Clear();
                          return N5cHandle();
                      }>},
};

class ObjectsValue final : public N5cBoundObject<RoomOwner> {
public:
    explicit ObjectsValue(const RoomOwner& owner)
        : N5cBoundObject(owner, ObjectsMembers) {}
    ScriptResult GetMember(N5cResource& key, N5cHandle& value, bool create) override {
        // The members come first, so an object named "count" or "add" can't be reached by its name
        // here.
        if (Find(key))
            return N5cBoundObject::GetMember(key, value, create);
        // The object must exist when it is asked for, but the value keeps just its name. Should it
        // be removed later, reading from the value fails, and a new object of that name would be
        // found in its place.
        const ObjectOwner object{owner, N5cHandle(&key, true).GetString()};
        if (!owner.record || !object.IsThere())
            return ScriptResult::InvalidIndex;
        value = N5cHandle::New<N5cBoundObject<ObjectOwner>>(object, ObjectMembers);
        return ScriptResult::Success;
    }
    ScriptResult GetMemberRef(N5cResource& key, N5cHandle& place, bool create) override {
        return GetMember(key, place, create);
    }
    N5cHandle Clone() override { return N5cHandle::New<ObjectsValue>(owner); }
};

// ---- What is on sale

dmEquipmentInfo* FindType(const RoomOwner& owner, const N5String& name) {
    return owner.game->world ? owner.game->world->FindEquipment(name) : nullptr;
}

// Makes a new entry each time, even for goods that are on sale already, and doesn't add up
// quantities. The item points to the type without owning it.
void AddItem(dmInteriorRoom& room, dmEquipmentInfo& type, float quantity) {
    dmItem& item = room.items.Add();
    item.Name = type.Name;
    item.Quantity = quantity;
    item.typeRecord = &type;
}

constexpr ScriptMember<RoomOwner> ItemsMembers[] = {
    {.name = "count",
     .read =
         [](RoomOwner& owner, N5cHandle& value) {
             if (!owner.record)
                 return ScriptResult::InvalidIndex;
             value = ScriptNumber(owner.record.Get()->items.Count());
             return ScriptResult::Success;
         }},
    {.name = "add", .call = CallRoom<[](RoomOwner& owner, const Arguments& arguments) {
                        dmWorld* const world = owner.game->world.get();
                        // Goods that aren't found, or a missing world, add nothing and raise no
                        // error. Without a second argument the quantity is 1.
                        if (dmEquipmentInfo* type = world ? FindGoods(*world, arguments.Text(0)) : nullptr)
                            AddItem(*owner.record.Get(), *type, arguments.Float(1, 1));
                        return N5cHandle();
                    }>},
    {.name = "remove", .call = CallRoom<[](RoomOwner& owner, const Arguments& arguments) {
                           const dmEquipmentInfo* const type = FindType(owner, arguments.Text(0));
                           RecordList<dmItem>& items = owner.record.Get()->items;
                           // Without the test of type, an unknown name would match items that have
                           // no typeRecord. The first match is removed whole and its quantity
                           // handed back; further entries of the same type stay.
                           for (std::uint32_t i = 0; type && i < items.Count(); ++i)
                               if (items[i].typeRecord == type)
                                   return ScriptNumber(items.RemoveAt(i)->Quantity);
                           return N5cHandle();
                       }>},
    {.name = "clear", .call = CallRoom<[](RoomOwner& owner, const Arguments&) {
                          owner.record.Get()->items.Clear();
                          return N5cHandle();
                      }>},
};

} // namespace

// Both values copy the owner, so a script may keep them. Once the record is gone, their counts
// can't be read and their calls are refused.
N5cHandle MakeRoomObjectsValue(const RoomOwner& owner) { return N5cHandle::New<ObjectsValue>(owner); }
N5cHandle MakeRoomItemsValue(const RoomOwner& owner) {
    return N5cHandle::New<N5cBoundObject<RoomOwner>>(owner, ItemsMembers);
}
