#pragma once

#include "engine/core/weak.h"
#include "engine/script/bound_members.h"
#include "engine/script/call_arguments.h"
#include "engine/script/storage.h"
#include "world/words.h"

class Mission;
class dmLocationObject;
class dmShip;
class dmWorld;
struct dmEquipmentInfo;

// An object of the world as scripts hold it. It is false, and refuses every member, once the object has left
// the world.
class ObjectMetatable : public N5cBoundObject<WeakReference<dmLocationObject>>, public N5cStorable {
public:
    // Its own members come before those of all objects.
    explicit ObjectMetatable(dmLocationObject* record, Members own = {});

    dmLocationObject* GetRecord() const; // null when it has left the world

    bool IsTrue() override { return GetRecord(); }
    ScriptResult GetMember(N5cResource& key, N5cHandle& value, bool create) override;
    ScriptResult GetMemberRef(N5cResource& key, N5cHandle& place, bool create) override;
    ScriptResult BinaryOp(ScriptWord word, N5cResource* right, N5cHandle& result) override;
    bool Equals(N5cResource& other) override;
    N5cHandle Clone() override { return N5cHandle::New<ObjectMetatable>(owner.Get(), members); }
    void Store(Storage& storage) override;
};

// The object that a value stands for; null for any other value and for an object that has gone.
dmLocationObject* AsWorldObject(const N5cHandle& value);
dmLocationObject& NeedObject(const CallArguments& arguments, std::uint32_t index, const char* function);
dmShip& NeedShip(const CallArguments& arguments, std::uint32_t index, const char* function);

// The side that a script names: a dmLocationObject::Hostility. The log names a word that stands for none.
constexpr Words ScriptSides = {{"", "friend", "enemy"}, false, "neutral"};
int FindSide(const N5String& name, const Words& sides = ScriptSides);

// What somebody is given or sells. Null for a name that nothing has; the log tells it.
dmEquipmentInfo* FindGoods(const dmWorld& world, const N5String& name);

// The mission that objects belong to; null when there is none.
Mission* GetRunningMission();
void SetRunningMission(Mission& mission);
