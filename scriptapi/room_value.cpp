/*
 * Gives scripts a room as an object whose members come from one table of readers, writers and
 * calls. Behind it stand weak references: to the world's record, which serves fog, names and
 * goods, and to the shown room, which serves camera, look, lights, film and menu. Accessors test
 * the reference before going through it and answer with an error code once it is gone, so a script
 * may keep the value after the player has left. A key that names no member is taken as a number
 * into the goods on sale. The two makers at the end decide, once per value, whether the shown room
 * is attached.
 */
#include "scriptapi/room_value.h"

#include "engine/script/live_members.h"
#include "engine/script/table.h"
#include "engine/script/vectors.h"
#include "game/running_game.h"
#include "interiors/interior.h"
#include "interiors/interior_menu.h"
#include "interiors/room.h"
#include "scriptapi/record_members.h"
#include "scriptapi/room_lights_value.h"
#include "scriptapi/room_objects_value.h"
#include "world/interior.h"
#include "world/station_info.h"

namespace {

using Arguments = CallArguments;

// Adds the place to what the lists of objects and goods need. Only the full name uses it; those
// lists receive the RoomOwner part alone.
struct ValueOwner : RoomOwner {
    WeakReference<dmLocationObject> place;
};

// ---- What there is only while the player is in the room

template <auto Function>
ScriptResult ReadRoom(ValueOwner& owner, N5cHandle& value) {
    // The table's `exists` is a separate question. This test guards the dereference itself, since
    // the weak reference empties when the room goes.
    if (!owner.room)
        return ScriptResult::InvalidIndex;
    value = Function(*owner.room.Get());
    return ScriptResult::Success;
}
template <auto Function>
ScriptResult CallInRoom(ValueOwner& owner, N5cList& list, N5cHandle& result) {
    // Function may throw to report a bad argument; the exception passes through here and `result`
    // stays untouched.
    if (!owner.room)
        return ScriptResult::InvalidCall;
    result = Function(*owner.room.Get(), Arguments(list));
    return ScriptResult::Success;
}

// Get returns a reference to a float inside the room, so one small function serves both this
// reader and the writer below.
template <auto Get>
ScriptResult ReadRoomNumber(ValueOwner& owner, N5cHandle& value) {
    return ReadRoom<[](InteriorRoom& room) { return ScriptNumber(Get(room)); }>(owner, value);
}
// A vector is passed over without an error: the field keeps its value and the script goes on.
// Numbers are stored as they come, with no limits applied.
template <auto Get>
ScriptResult WriteRoomNumber(ValueOwner& owner, N5cResource& value) {
    if (!owner.room)
        return ScriptResult::InvalidAssignment;
    if (!ScriptValueAsVector(&value)) { // which would be no number
        Get(*owner.room.Get()) = static_cast<float>(N5cHandle(&value, true).GetNumber());
        // Runs after a write to any member built on this template, so a new fov applies the gamma
        // again as well. Gamma itself has no other step that would make a new value take effect.
        owner.room.Get()->ApplyGamma();
    }
    return ScriptResult::Success;
}

// Stricter than the number writer: a value that is no vector is refused with InvalidAssignment,
// and Set is not called.
template <auto Set>
ScriptResult WriteRoomVector(ValueOwner& owner, N5cResource& value) {
    const N5cVector* const vector = GetScriptVector(N5cHandle(&value, true));
    if (!owner.room || !vector)
        return ScriptResult::InvalidAssignment;
    Set(*owner.room.Get(), vector->vector.ToFloat());
    return ScriptResult::Success;
}
// Scripts hold vectors in a wider type than the room does, hence Widen on the way out and ToFloat
// on the way in.
N5cHandle VectorToScript(const N5mVector& vector) { return N5cHandle::New<N5cVector>(Widen(vector)); }

bool IsShown(const ValueOwner& owner) { return static_cast<bool>(owner.room); }

// Binds name, reader, writer and the IsShown condition at compile time, so a new float of the room
// needs just a function that returns a reference to it.
template <auto Get>
constexpr ScriptMember<ValueOwner> Number(const char* name) {
    return {.name = name, .read = ReadRoomNumber<Get>, .write = WriteRoomNumber<Get>, .exists = IsShown};
}
// Takes a getter and a setter of their own, because the camera is changed through its methods and
// not through a reference to a field.
template <auto Get, auto Set>
constexpr ScriptMember<ValueOwner> Vector(const char* name) {
    return {.name = name,
            .read = ReadRoom<[](InteriorRoom& room) { return VectorToScript(Get(room)); }>,
            .write = WriteRoomVector<Set>,
            .exists = IsShown};
}

float& Fov(InteriorRoom& room) { return room.camera.fov; }
float& FocusDistance(InteriorRoom& room) { return room.look.focusDistance; }
float& FocusDepth(InteriorRoom& room) { return room.look.focusDepth; }
// Writing a focus distance or depth also turns focusing on; otherwise the new number would sit in
// the look with the flag still off. The result is checked first because without success the room
// may be null.
template <auto Get>
ScriptResult WriteFocus(ValueOwner& owner, N5cResource& value) {
    const ScriptResult result = WriteRoomNumber<Get>(owner, value);
    if (result == ScriptResult::Success)
        owner.room.Get()->look.isFocused = true;
    return result;
}
template <auto Get>
constexpr ScriptMember<ValueOwner> Focus(const char* name) {
    return {.name = name, .read = ReadRoomNumber<Get>, .write = WriteFocus<Get>, .exists = IsShown};
}
float& Gamma(InteriorRoom& room) { return room.look.gamma; }
float& BloomKernelSize(InteriorRoom& room) { return room.look.bloomKernelSize; }
float& BloomStrength(InteriorRoom& room) { return room.look.bloomStrength; }

// ---- What the world knows of it: fog, and whether the menu shows it

template <auto Field>
ScriptResult ReadRecord(ValueOwner& owner, N5cHandle& value) {
    // These readers and writers need only the record, so they also work for a room the player
    // isn't in.
    if (!owner.record)
        return ScriptResult::InvalidIndex;
    value = ScriptNumber(static_cast<double>(owner.record.Get()->*Field));
    return ScriptResult::Success;
}
template <auto Field>
ScriptResult WriteRecord(ValueOwner& owner, N5cResource& value) {
    if (!owner.record)
        return ScriptResult::InvalidAssignment;
    // FieldFromScript converts to the field's own type, which lets one template serve distances
    // and flags. A vector is ignored here too, and still counts as success.
    if (!ScriptValueAsVector(&value))
        FieldFromScript(owner.record.Get()->*Field, N5cHandle(&value, true));
    return ScriptResult::Success;
}
// No `exists` is given, since the member doesn't depend on the room being shown.
template <auto Field>
constexpr ScriptMember<ValueOwner> RecordMember(const char* name) {
    return {.name = name, .read = ReadRecord<Field>, .write = WriteRecord<Field>};
}

ScriptResult ReadFogColour(ValueOwner& owner, N5cHandle& value) {
    if (!owner.record)
        return ScriptResult::InvalidIndex;
    const std::uint8_t* const colour = owner.record.Get()->FogColor;
    // The record keeps a byte for each part while scripts see 0 to 1: a stored 51 reads as 0.2 and
    // 255 as 1.
    value = VectorToScript(N5mVector{static_cast<float>(colour[0]), static_cast<float>(colour[1]),
                                     static_cast<float>(colour[2])} *
                           (1.f / 255));
    return ScriptResult::Success;
}
ScriptResult WriteFogColour(ValueOwner& owner, N5cResource& value) {
    const N5cVector* const vector = GetScriptVector(N5cHandle(&value, true));
    if (!owner.record || !vector)
        return ScriptResult::InvalidAssignment;
    // The way back multiplies by 255 before rounding to a whole number, so 0.2 is stored as 51 and
    // 1 as 255. Parts are meant to lie within 0 to 1, for the product has to fit a byte.
    const double parts[] = {vector->vector.x, vector->vector.y, vector->vector.z};
    for (int i = 0; i < 3; ++i)
        owner.record.Get()->FogColor[i] = static_cast<std::uint8_t>(WholeNumber(parts[i] * 255));
    return ScriptResult::Success;
}

// Joins two names with an underscore: place A with a room of type B reads as A_B. It needs both
// references, so it can fail where the short name still works.
ScriptResult ReadFullName(ValueOwner& owner, N5cHandle& value) {
    if (!owner.record || !owner.place)
        return ScriptResult::InvalidIndex;
    value = ScriptText(owner.place.Get()->Name + "_" + owner.record.Get()->typeRoom->Name);
    return ScriptResult::Success;
}
// The name is that of the room's type. Both `name` and `shortName` come here.
ScriptResult ReadName(ValueOwner& owner, N5cHandle& value) {
    if (!owner.record)
        return ScriptResult::InvalidIndex;
    value = ScriptText(owner.record.Get()->typeRoom->Name);
    return ScriptResult::Success;
}

// Tests nothing: the maker gets the references as they are, empty or not, and the list it returns
// has to cope with that.
template <N5cHandle (*Make)(const RoomOwner&)>
ScriptResult ReadList(ValueOwner& owner, N5cHandle& value) {
    value = Make(owner);
    return ScriptResult::Success;
}

// ---- Functions

N5cHandle MakeLight(const Arguments& arguments) {
    // Starts with every field at zero, so calling `Light` without an argument gives a light that
    // is all zeros. No room is needed for it.
    D3DLIGHT9 light{};
    if (arguments.Has(0))
        ReadLightTable(arguments.At(0), light);
    return MakeLightValue(light);
}

// Takes five texts and a number; the number counts as a yes only above 0.
N5cHandle PlayFilm(InteriorRoom& room, const Arguments& arguments) {
    room.film.Play({arguments.Text(0), arguments.Text(1), arguments.Text(2), arguments.Text(3),
                    arguments.Text(4), arguments.Number(5) > 0});
    return {};
}

// Do is the menu's method, so showing and hiding share the checks. The missing menu is tested
// first: without one the call does nothing, even if the name given is wrong.
template <void (InteriorMenu::*Do)()>
N5cHandle UseMenu(InteriorRoom& room, const Arguments& arguments) {
    if (!room.game.interiorMenu)
        return {};
    if (arguments.Text(0).CompareCString("Shop") != 0)
        throw N5cException("there is no such menu: only \"Shop\"");
    (room.game.interiorMenu.get()->*Do)();
    return {};
}

// Keeps the two names known. Without an entry they would fall through to the goods lookup in
// RoomValue::GetMember, count as 0 and yield the first item on sale.
ScriptResult Refuse(ValueOwner&, N5cList&, N5cHandle&) { return ScriptResult::InvalidCall; }

// Entries with IsShown need the room itself; the others live off the record or need neither. The
// lambdas capture nothing, as they are template arguments or plain function pointers.
constexpr ScriptMember<ValueOwner> RoomMembers[] = {
    Vector<[](InteriorRoom& room) { return room.GetCurrentEyePosition(); },
           [](InteriorRoom& room, const N5mVector& eye) { room.camera.StandAt(eye); }>("position"),
    Vector<[](InteriorRoom& room) { return room.camera.GetRotation(); },
           [](InteriorRoom& room, const N5mVector& angles) { room.camera.SetRotation(angles); }>("rotation"),
    Vector<[](InteriorRoom& room) { return room.GetLookDirection(); },
           [](InteriorRoom& room, const N5mVector& ahead) { room.camera.SetDirection(ahead); }>("direction"),
    Number<Fov>("fov"),
    Focus<FocusDistance>("focusDistance"),
    Focus<FocusDepth>("focusDepth"),
    Number<Gamma>("gamma"),
    Number<BloomKernelSize>("bloomKernelSize"),
    Number<BloomStrength>("bloomStrength"),
    Vector<[](InteriorRoom& room) { return room.lights.ambient; },
           [](InteriorRoom& room, const N5mVector& colour) { room.lights.ambient = colour; }>("ambient"),
    {.name = "fogColor", .read = ReadFogColour, .write = WriteFogColour},
    {.name = "fog",
     .read = ReadRecord<&dmInteriorRoom::Fog>,
     .write =
         [](ValueOwner& owner, N5cResource& value) {
             if (!owner.record)
                 return ScriptResult::InvalidAssignment;
             // Any number but 0 switches the fog on. A vector leaves it alone.
             if (!ScriptValueAsVector(&value))
                 owner.record.Get()->Fog = N5cHandle(&value, true).GetNumber() != 0;
             return ScriptResult::Success;
         }},
    RecordMember<&dmInteriorRoom::FogNear>("fogNear"),
    RecordMember<&dmInteriorRoom::FogFar>("fogFar"),
    RecordMember<&dmInteriorRoom::ShowInMenu>("showInMenu"),
    {.name = "lights", .read = ReadRoom<MakeRoomLightsValue>, .exists = IsShown},
    {.name = "characterLights", .read = ReadRoom<MakeCharacterLightsValue>, .exists = IsShown},
    {.name = "shadowSources", .read = ReadRoom<MakeShadowSourcesValue>, .exists = IsShown},
    {.name = "objects", .read = ReadList<MakeRoomObjectsValue>},
    {.name = "items", .read = ReadList<MakeRoomItemsValue>},
    {.name = "name", .read = ReadName},
    {.name = "shortName", .read = ReadName},
    {.name = "fullName", .read = ReadFullName},
    {.name = "count",
     .read =
         [](ValueOwner& owner, N5cHandle& value) {
             // Counts the same goods that a numeric key reaches, so whole keys run from 0 to count
             // - 1.
             if (!owner.record)
                 return ScriptResult::InvalidIndex;
             value = ScriptNumber(owner.record.Get()->items.Count());
             return ScriptResult::Success;
         }},
    {.name = "playFilm", .call = CallInRoom<PlayFilm>, .exists = IsShown},
    {.name = "play",
     .call = CallInRoom<[](InteriorRoom& room, const Arguments& arguments) {
         // A false answer is turned into an exception, so the script hears of a wrong name instead
         // of going on in silence.
         if (!room.animations.Play(arguments.Text(0), arguments.Text(1)))
             throw N5cException("room.play: there is no such animation");
         return N5cHandle();
     }>,
     .exists = IsShown},
    {.name = "setFilmTime",
     .call = CallInRoom<[](InteriorRoom& room, const Arguments& arguments) {
         room.film.SetTime(arguments.Float(0));
         return N5cHandle();
     }>,
     .exists = IsShown},
    {.name = "stopPlayingFilm",
     .call = CallInRoom<[](InteriorRoom& room, const Arguments&) {
         room.film.Stop();
         return N5cHandle();
     }>,
     .exists = IsShown},
    {.name = "showMenu", .call = CallInRoom<UseMenu<&InteriorMenu::Show>>, .exists = IsShown},
    {.name = "hideMenu", .call = CallInRoom<UseMenu<&InteriorMenu::CloseShop>>, .exists = IsShown},
    {.name = "isMoving",
     .call = CallInRoom<[](InteriorRoom& room, const Arguments&) {
         return ScriptNumber(room.talk.IsCameraMoving());
     }>,
     .exists = IsShown},
    // What is on sale comes and goes through `items`.
    {.name = "addItem", .call = Refuse},
    {.name = "removeItem", .call = Refuse},
    {.name = "Light",
     .call =
         [](ValueOwner&, N5cList& list, N5cHandle& result) {
             result = MakeLight(Arguments(list));
             return ScriptResult::Success;
         }},
};

// A number is the place of a thing on sale. So is every other name: it counts as 0.
class RoomValue final : public N5cBoundObject<ValueOwner> {
public:
    explicit RoomValue(const ValueOwner& owner)
        : N5cBoundObject(owner, RoomMembers) {}
    ScriptResult GetMember(N5cResource& key, N5cHandle& value, bool create) override {
        // Members come first; only a key that isn't in the table is read as a number.
        if (Find(key))
            return N5cBoundObject::GetMember(key, value, create);
        // The negated form also refuses NaN, which fails both comparisons. Fractions are cut
        // towards zero: with three items, 2.9 gives item 2, -0.5 gives item 0, and 3 is refused.
        const double index = N5cHandle(&key, true).GetNumber();
        if (!owner.record || !(index > -1 && index < owner.record.Get()->items.Count()))
            return ScriptResult::InvalidIndex;
        const dmItem& item = owner.record.Get()->items[static_cast<std::uint32_t>(index)];
        // A new table is filled at each read, so it shows the item as it was at that moment.
        value = N5cHandle::New<N5cTable>();
        value.Member("name").Set(item.Name);
        value.Member("quantity").Set(item.Quantity);
        value.Member("working").Set(item.Working);
        // An item may have no type record; its name is then the empty text.
        value.Member("item").Set(item.typeRecord ? item.typeRecord->Name : N5String());
        return ScriptResult::Success;
    }
    // The copy refers to the same room; nothing of the room is duplicated.
    N5cHandle Clone() override { return N5cHandle::New<RoomValue>(owner); }
};

} // namespace

// The shown room is attached only if the current record is this very one, compared by address.
// That is settled here once: a value made before the player walks in doesn't gain the room later,
// and a new one has to be made.
N5cHandle MakeRoomValue(RunningGame& game, dmLocationObject& place, dmInteriorRoom& record) {
    Interior* const interior = game.GetCurrentInterior();
    InteriorRoom* const shown =
        interior && interior->GetCurrentRoomRecord() == &record ? interior->GetCurrentRoom() : nullptr;
    return N5cHandle::New<RoomValue>(ValueOwner{{&record, shown, &game}, &place});
}

N5cHandle MakeCurrentRoomValue(RunningGame& game) {
    const Interior* const interior = game.GetCurrentInterior();
    // Asks for the room as well as the interior, so a value made here starts with its shown room.
    // A non-null record also proves that `interior` may be dereferenced below.
    dmInteriorRoom* const record =
        interior && interior->GetCurrentRoom() ? interior->GetCurrentRoomRecord() : nullptr;
    return record ? MakeRoomValue(game, *interior->GetInteriorRecord(), *record) : N5cHandle();
}
