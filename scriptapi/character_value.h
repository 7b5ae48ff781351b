#pragma once

#include "engine/core/weak.h"
#include "engine/script/bound_members.h"
#include "engine/script/storage.h"

class Character;
class Mission;

// Somebody of the story as scripts hold him. He is false, and refuses every member, once he has gone.
class CharacterMetatable final : public N5cBoundObject<WeakReference<Character>>, public N5cStorable {
public:
    explicit CharacterMetatable(Character* character);

    bool IsTrue() override { return bool(owner); }
    ScriptResult GetMember(N5cResource& key, N5cHandle& value, bool create) override;
    ScriptResult GetMemberRef(N5cResource& key, N5cHandle& place, bool create) override;
    ScriptResult BinaryOp(ScriptWord word, N5cResource* right, N5cHandle& result) override;
    bool Equals(N5cResource& other) override;
    N5cHandle Clone() override;
    void Store(Storage& storage) override;
};

Character* FindCharacterOf(const N5cHandle& value); // null for any other value

// The members of `scenario` that deal with people: functions, and everybody by his name.
ScriptResult GetPeopleMember(Mission& mission, N5cResource& key, N5cHandle& value);
