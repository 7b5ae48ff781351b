/*
 * Ties script values to the objects of the world and keeps the mission they belong to.
 * ObjectMetatable lets a script at the members of an object while GetRecord finds it in the world;
 * AsWorldObject, NeedObject and NeedShip go the other way, from an argument to the object.
 * FindSide and FindGoods turn names into what they stand for and log those that are unknown.
 */
#include "scriptapi/world_object.h"

#include "game/running_game.h"
#include "mission/mission.h"
#include "platform/log.h"
#include "scriptapi/object_members.h"
#include "world/ship.h"
#include "world/world.h"

// Weak, so it becomes null by itself when the mission goes.
static WeakReference<Mission> runningMission;

Mission* GetRunningMission() { return runningMission.Get(); }
void SetRunningMission(Mission& mission) { runningMission = &mission; }

// An unknown name is only logged: the caller still gets what Find makes of it.
int FindSide(const N5String& name, const Words& sides) {
    if (!sides.Knows(name))
        Log("There is no side called '%s': it should be %s", name.CharPtr(), sides.List().c_str());
    return sides.Find(name);
}

dmEquipmentInfo* FindGoods(const dmWorld& world, const N5String& name) {
    dmEquipmentInfo* const found = world.FindEquipment(name);
    if (!found)
        Log("There is no equipment called '%s'", name.CharPtr());
    return found;
}

ObjectMetatable::ObjectMetatable(dmLocationObject* record, Members own)
    : N5cBoundObject(record, own, GetObjectMembers()) {}

// A record can outlive its stay in the world: without a location it counts as gone.
dmLocationObject* ObjectMetatable::GetRecord() const {
    dmLocationObject* const record = owner.Get();
    return record && record->location ? record : nullptr;
}

ScriptResult ObjectMetatable::GetMember(N5cResource& key, N5cHandle& value, bool create) {
    return GetRecord() ? N5cBoundObject::GetMember(key, value, create) : ScriptResult::InvalidIndex;
}

ScriptResult ObjectMetatable::GetMemberRef(N5cResource& key, N5cHandle& place, bool create) {
    return GetRecord() ? N5cBoundObject::GetMemberRef(key, place, create) : ScriptResult::InvalidIndex;
}

// Comparing with nothing is no error but gives false.
ScriptResult ObjectMetatable::BinaryOp(ScriptWord word, N5cResource* right, N5cHandle& result) {
    if (word != ScriptWord::Equal)
        return ScriptResult::NotSupported;
    result = ScriptNumber(right && Equals(*right));
    return ScriptResult::Success;
}

bool ObjectMetatable::Equals(N5cResource& other) {
    const auto* object = dynamic_cast<ObjectMetatable*>(other.Value());
    return object && object->owner == owner;
}

// An object that is about to end is stored as 0, although its value is still true at that time.
void ObjectMetatable::Store(Storage& storage) {
    if (const dmLocationObject* record = GetRecord(); record && !(record->flags & dmLocationObject::Ending))
        storage.WriteText("scenario.findObject(").WriteQuoted(record->Name.View(), '"', true).WriteText(")");
    else
        storage.WriteText("0");
}

dmLocationObject* AsWorldObject(const N5cHandle& value) {
    const auto* object = value.As<ObjectMetatable>();
    return object ? object->GetRecord() : nullptr;
}

dmLocationObject& NeedObject(const CallArguments& arguments, std::uint32_t index, const char* function) {
    dmLocationObject* const record = AsWorldObject(arguments.At(index));
    if (!record)
        arguments.Refuse(index, function, "an object that exists");
    // This relies on Refuse not returning, as the record would be null here.
    return *record;
}

dmShip& NeedShip(const CallArguments& arguments, std::uint32_t index, const char* function) {
    auto* const ship = dynamic_cast<dmShip*>(AsWorldObject(arguments.At(index)));
    if (!ship)
        arguments.Refuse(index, function, "a ship that exists");
    return *ship;
}
