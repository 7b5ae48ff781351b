#include "scriptapi/world_object.h"

#include "engine/script/live_members.h"
#include "engine/script/vectors.h"
#include "objects/static_object.h"
#include "world/equipment.h"
#include "world/location_object.h"

namespace {

using Record = dmLocationObject;

N5cHandle GetPosition(Record& record) {
    const StaticObject* object = FindObjectByDescription(record);
    return N5cHandle::New<N5cVector>(object ? object->GetPosition() : record.CentrePosition());
}

N5cHandle GetHostility(Record& record) {
    return ScriptText(record.Hostility == Friend  ? "friend"
                      : record.Hostility == Enemy ? "enemy"
                                                  : "neutral");
}

N5cHandle GetName(Record& record) { return ScriptText(record.Name); }

constexpr ScriptMember<WeakReference<Record>> ObjectMembers[] = {
    {.name = "position", .read = ReadLive<GetPosition>},
    {.name = "world", .read = ReadLive<[](Record& record) { return ScriptText(record.location->Name); }>},
    {.name = "objectName", .read = ReadLive<GetName>},
    {.name = "name", .read = ReadLive<GetName>},
    {.name = "model", .read = ReadLive<[](Record& record) {
         return ScriptText(record.typeRecord ? record.typeRecord->Name : record.Model);
     }>},
    {.name = "friendlyName", .read = ReadLive<[](Record& record) { return ScriptText(record.Brand); }>},
    {.name = "hostility", .read = ReadLive<GetHostility>},
    {.name = "onGround", .read = ReadLive<[](Record& record) { return ScriptNumber(record.OnGround); }>},
};

bool IsInWorld(const WeakReference<Record>& record) { return record && record->location; }

} // namespace

ObjectMetatable::ObjectMetatable(Record* record)
    : N5cBoundObject(record, ObjectMembers) {}

bool ObjectMetatable::IsTrue() { return IsInWorld(owner); }

ScriptResult ObjectMetatable::GetMember(N5cResource& key, N5cHandle& value, bool create) {
    return IsInWorld(owner) ? N5cBoundObject::GetMember(key, value, create) : ScriptResult::InvalidIndex;
}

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

N5cHandle ObjectMetatable::Clone() { return N5cHandle::New<ObjectMetatable>(owner.Get()); }

void ObjectMetatable::Store(Storage& storage, std::string_view name, bool statement) {
    if (statement)
        storage.WriteText(name).WriteText(" = ");
    if (IsInWorld(owner))
        storage.WriteText("scenario.findObject(").WriteQuoted(owner->Name.View(), '"', true).WriteText(")");
    else
        storage.WriteText("false");
    if (statement)
        storage.WriteText(";\n");
}

StaticObject* FindObjectByDescription(const Record& record) {
    for (StaticObject* object : AllCollection<StaticObject>::Array)
        if (object->GetDescription() == &record)
            return object;
    return nullptr;
}
