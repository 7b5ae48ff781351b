#pragma once

#include "engine/core/weak.h"
#include "engine/script/bound_members.h"
#include "engine/script/storage.h"

class dmLocationObject;
class StaticObject;

// An object of the world as scripts hold it. It is false, and refuses every member, once the object has left
// the world.
class ObjectMetatable final : public N5cBoundObject<WeakReference<dmLocationObject>>, public N5cStorable {
public:
    explicit ObjectMetatable(dmLocationObject* record);

    bool IsTrue() override;
    ScriptResult GetMember(N5cResource& key, N5cHandle& value, bool create) override;
    ScriptResult BinaryOp(ScriptWord word, N5cResource* right, N5cHandle& result) override;
    bool Equals(N5cResource& other) override;
    N5cHandle Clone() override;
    void Store(Storage& storage, std::string_view name, bool statement) override;
};

// The object in the player's location that belongs to a record; null when it isn't there.
StaticObject* FindObjectByDescription(const dmLocationObject& record);
