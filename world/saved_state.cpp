/*
 * Converts the members whose form in a script differs from the one in memory, such as emblems,
 * filters, colours and angles, and writes vectors and script values as text. Reader and writer
 * functions of the same name must agree with each other, or a value changes between saving and
 * loading.
 */
#include "world/saved_state.h"

#include "engine/script/values.h"
#include "world/position.h"
#include "world/station.h"

// ---- Emblems are known by their names, to their ship's type or to all

void StateReader::Emblems(const char* key, TArray<dmShipInfo::EmblemHandle>& emblems) {
    // Stands in when the type is not a ship's, so that FindEmblem can be asked all the same.
    static const dmShipInfo unknownType;
    const auto* ship = dynamic_cast<const dmShipInfo*>(type);
    TArray<N5String> names;
    ReadVariants(TakeMember(table, key), names);
    for (const N5String& name : names) {
        // A name that isn't found still takes a place in the list, with an empty handle. The
        // writer skips those, so they are gone after the next save.
        emblems.Add((ship ? *ship : unknownType).FindEmblem(name));
        if (ship && !emblems[emblems.Count() - 1] && !name.IsEmpty())
            NoteMistake("its type has no emblem called '" + std::string(name) + "'");
    }
}

void StateWriter::Emblems(const char* key, const TArray<dmShipInfo::EmblemHandle>& emblems) {
    TArray<N5String> names;
    for (const dmShipInfo::EmblemHandle& emblem : emblems)
        if (emblem)
            names.Add(emblem->Name);
    (*this)(key, names);
}

// ---- Other special members

void StateReader::OffAtZero(const char* key, bool& member) {
    const N5cHandle value = FindMember(table, key);
    const auto* number = value.As<N5cNumber>();
    // Unlike a plain member, this one is also set when the key is missing: no number gives true, 0
    // gives false.
    member = !number || number->number != 0;
}

void StateReader::WeaponFilter(const char* key, int& filter) {
    if (N5String text; ReadOptional(table, key, text))
        filter = dmStationState::ParseFilter(text);
}

void StateWriter::WeaponFilter(const char* key, int filter) {
    (*this)(key, N5String(dmStationState::GetFilterText(filter)));
}

// One more digit, and the angle would drift from one saved game to the next.
void StateWriter::Angle(const char* key, double member) {
    Key(key).Printf("%.15g", Finite(member * DegreesPerRadian));
}

void StateReader::Colour(const char* key, std::uint8_t (&member)[4]) {
    TVector<double> colour;
    if (!ReadOptional(table, key, colour))
        return;
    // Only three bytes come from the script; the fourth keeps its value, as do all four when the
    // key is missing.
    member[0] = LowestByte(colour.x * 255);
    member[1] = LowestByte(colour.y * 255);
    member[2] = LowestByte(colour.z * 255);
}

void StateWriter::Colour(const char* key, const std::uint8_t (&member)[4]) {
    // For example, 128 is written as 0.501960832, which the reader multiplies to 128.00001 and
    // cuts to 128. A factor slightly too small would give 127.
    constexpr double part = 0.003921569; // a little more than 1 / 255: the reader cuts
    (*this)(key, TVector<double>{member[0] * part, member[1] * part, member[2] * part});
}

void StateReader::Take(const N5cHandle& value, D3DVECTOR& member) {
    N5mVector vector;
    TakeValue(value, vector);
    member = {vector.x, vector.y, vector.z};
}

void StateReader::Take(const N5cHandle& value, D3DCOLORVALUE& member) {
    N5mVector colour;
    TakeValue(value, colour);
    // The writer stores three parts only, so the fourth is always 1 after reading.
    member = {colour.x, colour.y, colour.z, 1};
}

// ---- Text

Storage& StateWriter::Key(const char* key) {
    // Separators go before a member, never after the last. The same key State comes out as 'State'
    // => in a table, and as ['State'] = behind the table's path in a statement.
    if (!isFirst)
        storage.WriteText(form.separator);
    isFirst = false;
    return storage.WriteText(form.lead).WriteText(form.open).WriteText(key).WriteText(form.close);
}

void StateWriter::Write(const N5mVector& vector) {
    storage.WriteText("vector(");
    WriteNumber(storage, vector.x).WriteChar(',');
    WriteNumber(storage, vector.y).WriteChar(',');
    WriteNumber(storage, vector.z).WriteChar(')');
}

void StateWriter::Write(const TVector<double>& vector) {
    storage.WriteText("vector(");
    WriteNumber(storage, vector.x).WriteChar(',');
    WriteNumber(storage, vector.y).WriteChar(',');
    WriteNumber(storage, vector.z).WriteChar(')');
}

void StateWriter::Write(const N5mQuaternion& quaternion) {
    storage.WriteText("quaternion(");
    WriteNumber(storage, quaternion.x).WriteChar(',');
    WriteNumber(storage, quaternion.y).WriteChar(',');
    WriteNumber(storage, quaternion.z).WriteChar(',');
    WriteNumber(storage, quaternion.w).WriteChar(')');
}

void StateWriter::Write(const N5cHandle& value) {
    // Collected apart first, to see whether there is any text: a null value or a writer without a
    // VM gives nil, so the key never stands without a value.
    Storage text;
    if (value && vm)
        StoreScriptValue(*vm, value.Get(), text);
    storage.WriteText(text.Text().empty() ? std::string_view("nil") : std::string_view(text.Text()));
}
