/*
 * Lets scripts read and change the lights of a room in place. A value holds a LightOwner, which
 * tells where a light is, and LightOwner::Find looks it up at each access. After a change, Keep
 * carries an object's light over to its record. SceneLights and CharacterLights hand out such
 * values by index, and the Make functions at the end wrap a room, an object or a loose light.
 * Rooms are held by weak references, so a value can outlive its room, and access through it then
 * fails.
 */
#include "scriptapi/room_lights_value.h"

#include "engine/script/live_members.h"
#include "engine/script/vectors.h"
#include "interiors/room.h"
#include "scriptapi/room_objects_value.h"
#include "world/interior.h"

#include <memory>
#include <optional>

namespace {

// Where a light is. Lists change, so it is looked for each time.
struct LightOwner {
    // Scene and the two character places use room and index, Object uses object, and Own uses own.
    // What a place doesn't use stays empty.
    enum Place { Scene, FirstOfCharacter, SecondOfCharacter, Object, Own } place;
    std::size_t index = 0;
    WeakReference<InteriorRoom> room{};
    std::optional<RoomObjectOwner> object{};
    std::shared_ptr<D3DLIGHT9> own{};

    // Gives null when the light is gone, so callers test it. The pointer leads into a list or a
    // record and serves for the access at hand; it must not be kept.
    D3DLIGHT9* Find() const {
        if (place == Own)
            return own.get();
        // Own and Object are answered before the test of room below, because their owners have
        // none. The live object wins over its record, which answers when the object isn't in a
        // live room.
        if (place == Object) {
            RoomObject* const live = object->FindLive();
            return live ? &live->light : object->FindRecord() ? &object->FindRecord()->light : nullptr;
        }
        if (!room)
            return nullptr;
        RoomLights& lights = room.Get()->lights;
        // There is no range test here: SceneLights::GetMember lets nothing but 0, 1 and 2 through.
        if (place == Scene)
            return &lights.lights[index];
        // The list may have shrunk since the value was made. When entry 0 of three is removed, a
        // value for index 1 finds the light that was at 2, and a value for index 2 finds nothing.
        if (index >= lights.characterLights.size())
            return nullptr;
        RoomLights::CharacterLight& light = lights.characterLights[index];
        return place == FirstOfCharacter ? &light.Light0 : &light.Light1;
    }

    // An object's record keeps its light, too: the room finds it there when it is entered again.
    void Keep(const D3DLIGHT9& light) const {
        // For the other places this does nothing, as Find gave the one light there is. The cast
        // assigns the D3DLIGHT9 part and leaves whatever else the record's light holds. If Find
        // gave the record's light itself, it is copied onto itself.
        if (dmRoomObject* record = place == Object ? object->FindRecord() : nullptr)
            static_cast<D3DLIGHT9&>(record->light) = light;
    }
};

// ---- The members of one light

template <auto Field>
ScriptResult ReadNumber(LightOwner& owner, N5cHandle& value) {
    const D3DLIGHT9* const light = owner.Find();
    // A light that is gone counts as an invalid index when read and as an invalid assignment when
    // written, here and in the vector and type members.
    if (!light)
        return ScriptResult::InvalidIndex;
    value = ScriptNumber(light->*Field);
    return ScriptResult::Success;
}
// The value is converted before the field is touched. If that fails, the light stays as it was and
// the script gets the code of the conversion.
template <auto Field>
ScriptResult WriteNumber(LightOwner& owner, N5cResource& value) {
    D3DLIGHT9* const light = owner.Find();
    double number = 0;
    const ScriptResult code = light ? value.ToNumber(number) : ScriptResult::InvalidAssignment;
    if (code != ScriptResult::Success)
        return code;
    light->*Field = static_cast<float>(number);
    owner.Keep(*light);
    return ScriptResult::Success;
}

N5cHandle ToVector(const D3DVECTOR& v) { return N5cHandle::New<N5cVector>(TVector<double>{v.x, v.y, v.z}); }
// Scripts see a colour as three parts, without its alpha.
N5cHandle ToVector(const D3DCOLORVALUE& c) {
    return N5cHandle::New<N5cVector>(TVector<double>{c.r, c.g, c.b});
}
void FromVector(D3DVECTOR& field, const N5mVector& v) { field = {v.x, v.y, v.z}; }
// Alpha comes from the field itself, as the vector has no fourth part. Writing 1, 0.5, 0 to a
// colour with alpha 1 gives 1, 0.5, 0, 1.
void FromVector(D3DCOLORVALUE& field, const N5mVector& v) { field = {v.x, v.y, v.z, field.a}; }

template <auto Field>
ScriptResult ReadVector(LightOwner& owner, N5cHandle& value) {
    const D3DLIGHT9* const light = owner.Find();
    if (!light)
        return ScriptResult::InvalidIndex;
    value = ToVector(light->*Field);
    return ScriptResult::Success;
}
// The kind of Field picks the FromVector that fits, so directions, positions and colours share
// this function. A value that is no vector changes nothing.
template <auto Field>
ScriptResult WriteVector(LightOwner& owner, N5cResource& value) {
    D3DLIGHT9* const light = owner.Find();
    const N5cVector* const vector = GetScriptVector(N5cHandle(&value, true));
    if (!light || !vector)
        return ScriptResult::InvalidAssignment;
    FromVector(light->*Field, vector->vector.ToFloat());
    owner.Keep(*light);
    return ScriptResult::Success;
}

// In the order of D3DLIGHTTYPE, which counts from D3DLIGHT_POINT = 1. ReadType and SetType go from
// one to the other by that offset, so the order must stay.
constexpr const char* TypeNames[] = {"point", "spot", "directional"};

// A type outside the three would index past the table. For example, 0 is refused, while 3 gives
// TypeNames[2], "directional".
ScriptResult ReadType(LightOwner& owner, N5cHandle& value) {
    const D3DLIGHT9* const light = owner.Find();
    if (!light || light->Type < D3DLIGHT_POINT || light->Type > D3DLIGHT_DIRECTIONAL)
        return ScriptResult::InvalidIndex;
    value = ScriptText(TypeNames[light->Type - D3DLIGHT_POINT]);
    return ScriptResult::Success;
}
// A name that isn't in the table leaves the type as it was, and WriteType reports success all the
// same.
void SetType(D3DLIGHT9& light, const N5String& name) {
    for (std::size_t i = 0; i < std::size(TypeNames); ++i)
        if (name.CompareCString(TypeNames[i]) == 0)
            light.Type = static_cast<D3DLIGHTTYPE>(D3DLIGHT_POINT + i);
}
ScriptResult WriteType(LightOwner& owner, N5cResource& value) {
    D3DLIGHT9* const light = owner.Find();
    N5String name;
    const ScriptResult code = light ? value.ToString(name) : ScriptResult::InvalidAssignment;
    if (code != ScriptResult::Success)
        return code;
    SetType(*light, name);
    owner.Keep(*light);
    return ScriptResult::Success;
}

// With the field as a template argument, each member gets functions of its own that need no
// further data, so they fit into a constant table.
template <auto Field>
constexpr ScriptMember<LightOwner> NumberMember(const char* name) {
    return {.name = name, .read = ReadNumber<Field>, .write = WriteNumber<Field>};
}
template <auto Field>
constexpr ScriptMember<LightOwner> VectorMember(const char* name) {
    return {.name = name, .read = ReadVector<Field>, .write = WriteVector<Field>, .hasParts = true};
}

// ReadLightTable goes through this table, too, and calls write without testing it, so an entry
// without a write would break it.
constexpr ScriptMember<LightOwner> LightMembers[] = {
    {.name = "type", .read = ReadType, .write = WriteType},
    VectorMember<&D3DLIGHT9::Direction>("direction"),
    VectorMember<&D3DLIGHT9::Position>("position"),
    VectorMember<&D3DLIGHT9::Diffuse>("diffuse"),
    VectorMember<&D3DLIGHT9::Specular>("specular"),
    VectorMember<&D3DLIGHT9::Ambient>("ambient"),
    NumberMember<&D3DLIGHT9::Range>("range"),
    NumberMember<&D3DLIGHT9::Falloff>("falloff"),
    NumberMember<&D3DLIGHT9::Attenuation0>("attenuation0"),
    NumberMember<&D3DLIGHT9::Attenuation1>("attenuation1"),
    NumberMember<&D3DLIGHT9::Attenuation2>("attenuation2"),
    NumberMember<&D3DLIGHT9::Theta>("theta"),
    NumberMember<&D3DLIGHT9::Phi>("phy"),
};

// A light of its own is copied with its value, the others are places.
class LightValue final : public N5cBoundObject<LightOwner> {
public:
    explicit LightValue(LightOwner owner)
        : N5cBoundObject(std::move(owner), LightMembers) {}
    N5cHandle Clone() override {
        // Copies of a LightOwner share own, so without a new D3DLIGHT9 a change to the clone would
        // show in the first value as well. A clone of a place still means the same light.
        LightOwner copy = owner;
        if (copy.own)
            copy.own = std::make_shared<D3DLIGHT9>(*copy.own);
        return N5cHandle::New<LightValue>(std::move(copy));
    }
};

N5cHandle MakeValue(LightOwner owner) { return N5cHandle::New<LightValue>(std::move(owner)); }

double GetIndex(N5cResource& key) { return N5cHandle(&key, true).GetNumber(); }

// ---- The three lights of the room

using Room = WeakReference<InteriorRoom>;

// It has no named members: a key is taken as an index straight away.
class SceneLights final : public N5cBoundObject<Room> {
public:
    explicit SceneLights(const Room& room)
        : N5cBoundObject(room, {}) {}
    ScriptResult GetMember(N5cResource& key, N5cHandle& value, bool) override {
        const double index = GetIndex(key);
        // The range is negated as a whole so that NaN is refused, too. The cast cuts off the
        // fraction: 1.7 gives light 1, and -0.5 gives light 0.
        if (!owner || !(index > -1 && index < 3))
            return ScriptResult::InvalidIndex;
        value = MakeValue({LightOwner::Scene, static_cast<std::size_t>(index), owner});
        return ScriptResult::Success;
    }
    // What GetMember gives is a place in the room already, so access for changing can take the
    // same way.
    ScriptResult GetMemberRef(N5cResource& key, N5cHandle& place, bool create) override {
        return GetMember(key, place, create);
    }
    N5cHandle Clone() override { return N5cHandle::New<SceneLights>(owner); }
};

// ---- Those of the people in it

struct CharacterLightOwner {
    Room room;
    std::size_t index;

    // The room is tested first, as there is no list to ask once it is gone. The index is a place
    // here as well: after an earlier entry is removed, it means the next one.
    RoomLights::CharacterLight* Find() const {
        return room && index < room.Get()->lights.characterLights.size()
                   ? &room.Get()->lights.characterLights[index]
                   : nullptr;
    }
};

// The entry has to exist now, yet the value takes the room and the index instead of a pointer,
// because adding and removing can move the entries.
template <LightOwner::Place Place>
ScriptResult ReadCharacterLight(CharacterLightOwner& owner, N5cHandle& value) {
    if (!owner.Find())
        return ScriptResult::InvalidIndex;
    value = MakeValue({Place, owner.index, owner.room});
    return ScriptResult::Success;
}

constexpr ScriptMember<CharacterLightOwner> CharacterLightMembers[] = {
    {.name = "light0", .read = ReadCharacterLight<LightOwner::FirstOfCharacter>},
    {.name = "light1", .read = ReadCharacterLight<LightOwner::SecondOfCharacter>},
    {.name = "position",
     .read =
         [](CharacterLightOwner& owner, N5cHandle& value) {
             const RoomLights::CharacterLight* light = owner.Find();
             if (!light)
                 return ScriptResult::InvalidIndex;
             value = N5cHandle::New<N5cVector>(Widen(light->position));
             return ScriptResult::Success;
         },
     .write =
         [](CharacterLightOwner& owner, N5cResource& value) {
             RoomLights::CharacterLight* light = owner.Find();
             const N5cVector* const vector = GetScriptVector(N5cHandle(&value, true));
             if (!light || !vector)
                 return ScriptResult::InvalidAssignment;
             // This is the position of the entry. The Position in each of its two lights is
             // another field and stays unchanged.
             light->position = vector->vector.ToFloat();
             return ScriptResult::Success;
         },
     .hasParts = true},
};

constexpr ScriptMember<Room> CharacterLightsMembers[] = {
    {.name = "count", .read = ReadLive<[](InteriorRoom& room) {
                          return ScriptNumber(static_cast<double>(room.lights.characterLights.size()));
                      }>},
    {.name = "add", .call = CallLive<[](InteriorRoom& room, const CallArguments&) {
                        room.lights.characterLights.emplace_back();
                        // The index of the new entry, so that the script can go on to fill it in:
                        // with two entries before, it is 2.
                        return ScriptNumber(static_cast<double>(room.lights.characterLights.size() - 1));
                    }>},
    {.name = "remove", .call = CallLive<[](InteriorRoom& room, const CallArguments& arguments) {
                           auto& lights = room.lights.characterLights;
                           // An index outside the list is passed over without an error. The
                           // entries behind the removed one move down by one.
                           if (const std::int32_t index = arguments.Integer(0);
                               index >= 0 && static_cast<std::size_t>(index) < lights.size())
                               lights.erase(lights.begin() + index);
                           return N5cHandle();
                       }>},
    {.name = "clear", .call = CallLive<[](InteriorRoom& room, const CallArguments&) {
                          room.lights.characterLights.clear();
                          return N5cHandle();
                      }>},
};

constexpr ScriptMember<Room> ShadowSourcesMembers[] = {
    {.name = "count", .read = ReadLive<[](InteriorRoom& room) {
                          return ScriptNumber(static_cast<double>(room.lights.shadowSources.size()));
                      }>},
    {.name = "add", .call = CallLive<[](InteriorRoom& room, const CallArguments& arguments) {
                        // The position has to be a vector. A third argument that is left out
                        // counts as 100.
                        room.lights.shadowSources.push_back(
                            {arguments.NeedVector(0, "shadowSources.add").ToFloat(), arguments.Float(1),
                             arguments.Float(2, 100)});
                        return N5cHandle();
                    }>},
    {.name = "remove", .call = CallLive<[](InteriorRoom& room, const CallArguments& arguments) {
                           auto& sources = room.lights.shadowSources;
                           // As with the character lights, a wrong index removes nothing, and
                           // later sources move down.
                           if (const std::int32_t index = arguments.Integer(0);
                               index >= 0 && static_cast<std::size_t>(index) < sources.size())
                               sources.erase(sources.begin() + index);
                           return N5cHandle();
                       }>},
    {.name = "clear", .call = CallLive<[](InteriorRoom& room, const CallArguments&) {
                          room.lights.shadowSources.clear();
                          return N5cHandle();
                      }>},
};

class CharacterLights final : public N5cBoundObject<Room> {
public:
    explicit CharacterLights(const Room& room)
        : N5cBoundObject(room, CharacterLightsMembers) {}
    ScriptResult GetMember(N5cResource& key, N5cHandle& value, bool create) override {
        // Names such as "count" and "add" go first, and any other key is taken as an index.
        if (Find(key))
            return N5cBoundObject::GetMember(key, value, create);
        const double index = GetIndex(key);
        // The size is asked of the list at each access. With two entries 0 and 1 pass, while 2, -1
        // and NaN are refused.
        if (!owner ||
            !(index >= 0 && index < static_cast<double>(owner.Get()->lights.characterLights.size())))
            return ScriptResult::InvalidIndex;
        value = N5cHandle::New<N5cBoundObject<CharacterLightOwner>>(
            CharacterLightOwner{owner, static_cast<std::size_t>(index)}, CharacterLightMembers);
        return ScriptResult::Success;
    }
    ScriptResult GetMemberRef(N5cResource& key, N5cHandle& place, bool create) override {
        return GetMember(key, place, create);
    }
    N5cHandle Clone() override { return N5cHandle::New<CharacterLights>(owner); }
};

} // namespace

N5cHandle MakeRoomLightsValue(InteriorRoom& room) { return N5cHandle::New<SceneLights>(Room(&room)); }
N5cHandle MakeCharacterLightsValue(InteriorRoom& room) {
    return N5cHandle::New<CharacterLights>(Room(&room));
}
N5cHandle MakeShadowSourcesValue(InteriorRoom& room) {
    return N5cHandle::New<N5cBoundObject<Room>>(Room(&room), ShadowSourcesMembers);
}
// The room stays empty and the index 0, as Find goes through the object alone here.
N5cHandle MakeObjectLightValue(const RoomObjectOwner& object) {
    return MakeValue({LightOwner::Object, 0, {}, object});
}
// The value gets a copy, so what a script changes in it doesn't reach the light passed in.
N5cHandle MakeLightValue(const D3DLIGHT9& light) {
    return MakeValue({LightOwner::Own, 0, {}, {}, std::make_shared<D3DLIGHT9>(light)});
}

// The members write to a copy that starts as the given light, so fields the table lacks keep their
// values. The result codes aren't looked at: a value that doesn't convert leaves its field alone.
void ReadLightTable(const N5cHandle& table, D3DLIGHT9& light) {
    LightOwner owner{LightOwner::Own, 0, {}, {}, std::make_shared<D3DLIGHT9>(light)};
    for (const ScriptMember<LightOwner>& member : LightMembers)
        if (table.HasMember(member.name))
            member.write(owner, *table.Member(member.name));
    light = *owner.own;
}
