/*
 * Turns the nested begin and end calls of an effect description into an N5xcEffect. Reading a
 * block's name from `d3d` gives a BlockValue, reading `begin` or `end` from that gives a
 * BlockFunction, and calling it runs the matching method of N5xScript. The methods share the three
 * open pointers: a begin method checks that the block around it is open and its own kind is not,
 * then sets its pointer, and the end method clears it. Names that are assigned to are looked up as
 * states and resources before they are tried as blocks.
 */
#include "engine/render/effect_script.h"

#include "engine/script/arguments.h"
#include "engine/script/native.h"
#include "engine/script/vm.h"

// The blocks of an effect description.

using ParameterType = N5xcEffect::ParameterType;
using Cards = N5xcEffect::Technique::Cards;

namespace {

struct ScriptBlock {
    const char* name;
    void (N5xScript::*begin)(N5cList& arguments);
    void (N5xScript::*end)();
    const char* unknownMember;
};

// A restore block ends with EndPass because BeginRestore keeps its pass in openPass too. For the
// same reason a pass and a restore block can't be open together.
constexpr ScriptBlock blocks[] = {
    {"effect", &N5xScript::BeginEffect, &N5xScript::EndEffect, "invalid effect member"},
    {"technique", &N5xScript::BeginTechnique, &N5xScript::EndTechnique, "invalid technique member"},
    {"pass", &N5xScript::BeginPass, &N5xScript::EndPass, "invalid pass member"},
    {"restore", &N5xScript::BeginRestore, &N5xScript::EndPass, "invalid restore member"},
};

// `d3d.effect.begin`: whether there is such a member shows when it is called.
class BlockFunction final : public N5cResource {
public:
    BlockFunction(N5xScript& script, const ScriptBlock& block, N5String name)
        : script(&script, true)
        , block(block)
        , name(std::move(name)) {}

    ScriptResult Call(N5cList& arguments) override {
        N5xScript& d3d = static_cast<N5xScript&>(*script);
        if (name == "begin")
            (d3d.*block.begin)(arguments);
        else if (name == "end")
            (d3d.*block.end)();
        else
            throw N5cException(block.unknownMember);
        // The block methods return nothing, so an empty list is pushed for the script. When a
        // method throws, this is not reached.
        N5cVM::Instance()->PushEmptyList();
        return ScriptResult::Success;
    }
    N5cHandle Clone() override {
        return N5cHandle::New<BlockFunction>(static_cast<N5xScript&>(*script), block, name);
    }

private:
    const N5cHandle script;
    // Refers to a row of `blocks`, which lasts as long as the program, so a function that the
    // script keeps can still use it.
    const ScriptBlock& block;
    const N5String name;
};

// `d3d.effect`
class BlockValue final : public N5cResource {
public:
    BlockValue(N5xScript& script, const ScriptBlock& block)
        : script(&script, true)
        , block(block) {}

    ScriptResult GetMember(N5cResource& key, N5cHandle& value, bool) override {
        N5String name;
        key.ToString(name);
        value = N5cHandle::New<BlockFunction>(static_cast<N5xScript&>(*script), block, name);
        return ScriptResult::Success;
    }
    N5cHandle Clone() override { return N5cHandle::New<BlockValue>(static_cast<N5xScript&>(*script), block); }

private:
    const N5cHandle script;
    const ScriptBlock& block;
};

// Colour parts from 0 to 1 as the device's word. Parts beyond 1 spill into their neighbours.
N5cHandle ColorRGBX(N5cList& list) {
    const ScriptArguments arguments(list, "d3d.colorRGBX");
    arguments.Expect(3, 4);
    const auto part = [&](std::uint32_t index) { return DWORD(WholeNumber(arguments.Number(index) * 255)); };
    // Without a fourth number the colour is opaque: 1, 0, 1 gives 0xFFFF00FF, while 1, 0, 1, 0
    // gives 0x00FF00FF.
    const DWORD alpha = arguments.Count() == 4 ? part(3) << 24 : 0xFF000000;
    return ScriptNumber(part(0) << 16 | part(1) << 8 | part(2) | alpha);
}

ParameterType TypeNamed(std::string_view text) {
    // The position in this list is cast to ParameterType, so both must keep the same order:
    // "texture" gives 0, "float4" gives 5, and a text that isn't listed gives 7.
    constexpr const char* names[] = {"texture", "float", "int", "bool", "dword", "float4", "matrix"};
    return ParameterType(std::ranges::find(names, text) - names); // Unknown stands behind them
}

// A text stands for a name, a table for numbers.
Cards ReadCards(const N5cHandle& condition, const char* invalid) {
    Cards cards;
    if (condition.Count() == 0) {
        cards.name = condition.GetString();
        return cards;
    }
    // Stores the number if the table has this member, and tells whether it did. A member that is
    // absent leaves its id without a value, which differs from an id of 0.
    const auto number = [&](const char* name, std::optional<DWORD>& id) {
        if (condition.HasMember(name))
            id = DWORD(WholeNumber(condition.Member(name).GetNumber()));
        return id.has_value();
    };
    // All four are read before the test. Joined with ||, the first one found would keep the rest
    // from being read. A table with VendorId alone passes and leaves the other three without a
    // value.
    const bool any[] = {number("DeviceId", cards.deviceId), number("VendorId", cards.vendorId),
                        number("SubSysId", cards.subSysId), number("Revision", cards.revision)};
    if (std::ranges::none_of(any, std::identity()))
        throw N5cException(invalid);
    return cards;
}

std::vector<Cards> ReadCardList(const N5cHandle& conditions, const char* member, const char* invalid) {
    std::vector<Cards> list;
    // A missing member is no error: it gives an empty list.
    if (conditions.HasMember(member)) {
        const N5cHandle entries = conditions.Member(member);
        for (std::uint32_t i = 0; i < entries.Count(); ++i)
            list.push_back(ReadCards(entries.ValueAt(i), invalid));
    }
    return list;
}

// The upper limit for begin calls that take any number of arguments. BeginTechnique reads the
// first two of them and BeginPass the first.
constexpr std::uint32_t AnyCount = 0xFFFFFFFF;

} // namespace

N5xScript::~N5xScript() {
    // EndEffect clears the pointer, so it is still set only when a description stopped early, for
    // instance by an exception. Letting go of the effect's first holder takes it out of the cache,
    // so its name doesn't lead to a half-made effect.
    if (openEffect)
        openEffect->Release();
}

ScriptResult N5xScript::GetMember(N5cResource& key, N5cHandle& value, bool) {
    N5String name;
    key.ToString(name);
    for (const ScriptBlock& block : blocks)
        if (name == block.name)
            value = N5cHandle::New<BlockValue>(*this, block);
    if (name == "colorRGBX")
        value = N5cHandle::New<N5cAPIFunction>(ColorRGBX);
    // An unknown name stores nothing, so `value` must come in empty for InvalidIndex to be
    // returned.
    return value ? ScriptResult::Success : ScriptResult::InvalidIndex;
}

ScriptResult N5xScript::GetMemberRef(N5cResource& key, N5cHandle& place, bool create) {
    N5String name;
    key.ToString(name);
    place = FindStatePlace(*this, name);
    if (!place)
        place = FindResourcePlace(*this, name);
    // When neither lookup knew the name, `place` is still empty, as GetMember needs it to be.
    return place ? ScriptResult::Success : GetMember(key, place, create);
}

int N5xScript::FindParameter(std::string_view reference, std::initializer_list<ParameterType> accepted,
                             const char* wrongType, const char* unknown) const {
    // Cuts off the brackets: "(map)" has 5 characters, so substr(1, 3) gives "map". The text must
    // have passed IsReference, or the wrong characters are cut. Without an open effect the name
    // counts as unknown, and the throw below keeps the null pointer from being used.
    const int index = openEffect ? openEffect->FindParameter(reference.substr(1, reference.size() - 2))
                                 : N5xcEffect::NoParameter;
    if (index == N5xcEffect::NoParameter)
        throw N5cException(unknown);
    const ParameterType type = openEffect->GetParameters()[std::size_t(index)].type;
    // An empty list of accepted types lets every type through.
    if (accepted.size() > 0 && std::ranges::find(accepted, type) == accepted.end())
        throw N5cException(wrongType);
    return index;
}

// ---- Blocks

void N5xScript::BeginEffect(N5cList& list) {
    if (openEffect)
        throw N5cException("call to effect.begin without effect.end");
    const ScriptArguments arguments(list, "effect.begin");
    arguments.Expect(1, 2);
    // Set before the declarations are read, so that the destructor can release the effect if one
    // of them throws.
    openEffect = new N5xcEffect(N5cHandle(&arguments[0], true).GetString());
    if (arguments.Count() == 1)
        return;
    const N5cHandle declarations(&arguments[1], true);
    for (std::uint32_t i = 0; i < declarations.Count(); ++i)
        openEffect->AddParameter(declarations.KeyAt(i).GetString(),
                                 TypeNamed(declarations.ValueAt(i).GetString()));
}

void N5xScript::EndEffect() {
    if (!openEffect)
        throw N5cException("call to effect.end without effect.begin");
    openEffect->SelectTechnique();
    // Forgotten, not released: the holder that the effect was made with passes to LoadEffect's
    // caller when the effect is claimed from the cache.
    openEffect = nullptr;
}

void N5xScript::BeginTechnique(N5cList& list) {
    if (openTechnique)
        throw N5cException("call to technique.begin without technique.end");
    if (!openEffect)
        throw N5cException("call to technique.begin without effect.begin");
    const ScriptArguments arguments(list, "technique.begin");
    arguments.Expect(1, AnyCount);
    openTechnique = &openEffect->AddTechnique(arguments.Text(0));
    if (arguments.Count() == 1)
        return;
    const N5cHandle conditions(&arguments[1], true);
    // A condition table may have either list, both or none. Without a table both stay as
    // AddTechnique made them.
    openTechnique->acceptCards = ReadCardList(conditions, "UseOn", "invalid UseOn member");
    openTechnique->refuseCards = ReadCardList(conditions, "FailOn", "invalid FailOn member");
}

void N5xScript::BeginPass(N5cList& list) {
    if (openPass)
        throw N5cException("call to pass.begin without pass.end");
    if (!openTechnique)
        throw N5cException("call to pass.begin without technique.begin");
    const ScriptArguments arguments(list, "pass.begin");
    arguments.Expect(1, AnyCount);
    // The vector owns its passes through pointers, so openPass stays valid when the vector grows.
    openPass =
        openTechnique->passes.emplace_back(std::make_unique<N5xcEffect::Technique::Pass>(arguments.Text(0)))
            .get();
}

void N5xScript::BeginRestore(N5cList& list) {
    if (openPass)
        throw N5cException("call to restore.begin without pass.end");
    if (!openTechnique)
        throw N5cException("call to restore.begin without technique.begin");
    if (openTechnique->restorePass)
        throw N5cException("the technique already has a restore pass");
    // Kept apart from `passes`, so it doesn't count among the technique's ordinary passes.
    openTechnique->restorePass = std::make_unique<N5xcEffect::Technique::Pass>(N5String());
    openPass = openTechnique->restorePass.get();
    // The argument is optional, and only a number counts. With none, or with another type,
    // restorePassOff keeps its value.
    if (N5cResource* first = list.At(0); first && first->Value()->TypeCode() == ScriptType::Number)
        openTechnique->restorePassOff = first->IsTrue();
}
