/*
 * Turns the ships' messages into bytes and back. Each Write puts down the kind and then the
 * fields, with fillers between some of them; the matching Read follows the same order, so the two
 * must be changed together. Read works through a Reader, which remembers that a value was bad and
 * carries on, until Finish hands out the whole message or nothing. FindSpeaker works on the raw
 * records instead and needs only their first eight bytes.
 */
#include "game/net/ship_messages.h"

#include "platform/bytes.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace {

constexpr std::size_t NameSize = 32, ModelSize = 512; // bytes, with the end
constexpr std::size_t MostOfName = 480;               // unused bytes behind the destroyer's name
constexpr std::uint32_t MostWeapons = 64;
constexpr double FarthestPlace = 1e12; // metres

ByteWriter BeginMessage(DWORD kind) { return std::move(ByteWriter() << kind); }

// Collects all checks in sound, so that a Read can list its fields without asking after each one.
// Once false it stays false, because later checks are only combined with it by &=. Loops over a
// count from the message have to look at it themselves.
class Reader : public ByteReader {
public:
    Reader(std::span<const BYTE> message, DWORD kind)
        : ByteReader(message)
        , sound(UInt32() == kind) {}

    float Number() {
        const float value = Float();
        sound &= std::isfinite(value);
        return value;
    }
    double Double() {
        double value = 0;
        if (const auto bytes = Take(sizeof value); bytes.size() == sizeof value)
            std::memcpy(&value, bytes.data(), sizeof value);
        sound &= std::abs(value) < FarthestPlace; // false for what is no number, too
        return value;
    }
    // Undoes PackPart, which cuts fractions off: 0.5 becomes 127 and returns as about 0.498, while
    // 0 and 1 return exactly.
    float Part() { return static_cast<float>(Byte()) / 255; }
    N5mVector Vector() {
        // The declarations are evaluated from left to right. As arguments in the parentheses of a
        // call, the three reads could happen in any order and mix up the coordinates.
        const float x = Number(), y = Number(), z = Number();
        return {x, y, z};
    }
    TVector<double> Place() {
        const double x = Double(), y = Double(), z = Double();
        return {x, y, z};
    }
    N5mQuaternion Orientation() {
        N5mQuaternion turn, unit;
        turn.x = Number();
        turn.y = Number();
        turn.z = Number();
        turn.w = Number();
        // This is the square of the length, so lengths from about 0.71 to 1.41 pass and are
        // brought to 1. All zeros are refused here, before Normalize would have to cope with them.
        // After an earlier fault the turn isn't used either; Finish drops the message anyway.
        const float length = turn.x * turn.x + turn.y * turn.y + turn.z * turn.z + turn.w * turn.w;
        sound &= length > 0.5f && length < 2;
        return sound ? turn.Normalize(unit) : unit;
    }
    // Uses up the whole field but returns only what stands before the first zero: "Ace" in a field
    // of 32 bytes gives three characters. A field without a zero makes the message unsound, and so
    // does an empty one.
    std::string Text(std::size_t size) {
        const auto bytes = Take(size);
        const auto end = std::ranges::find(bytes, 0);
        sound &= end != bytes.end();
        return {bytes.begin(), end};
    }
    // For a text of any length at the end of a message. Bytes behind its zero are ignored, such as
    // the filler that ShipEnd adds.
    std::string Rest() { return Text(Left()); }

    template <class Message>
    std::optional<Message> Finish(Message message) const {
        return sound && !Overrun() ? std::optional(std::move(message)) : std::nullopt;
    }

    bool sound;
};

} // namespace

// ---- Announcement

std::vector<BYTE> ShipAnnouncement::Write() const {
    // Read passes over both of these with Skip(4).
    constexpr std::int32_t onGround = 0, unused = 0;
    ByteWriter writer = BeginMessage(Kind);
    writer << id << system << location << hostility;
    writer.Text(name, NameSize).Text(model, ModelSize);
    writer << onGround << asteroid << std::int32_t(connected) << position << orientation;
    writer.Text(owner, NameSize) << unused
                                 << static_cast<std::int32_t>(
                                        std::min<std::size_t>(weapons.size(), MostWeapons));
    // Stops at the same limit as the count above, so a ship with 70 weapons announces 64 and sends
    // 64. A slot takes 528 bytes: port 4, weapon 512, enabled 1 and 3 of filler, missiles 4,
    // masked 1 and 3 of filler.
    for (std::size_t i = 0; i < weapons.size() && i < MostWeapons; ++i) {
        const Slot& slot = weapons[i];
        writer << slot.port;
        writer.Text(slot.weapon, ModelSize) << BYTE(slot.enabled);
        writer.Skip(3) << slot.missiles << BYTE(slot.masked);
        writer.Skip(3);
    }
    return writer.bytes;
}

std::optional<ShipAnnouncement> ShipAnnouncement::Read(std::span<const BYTE> message) {
    Reader reader(message, Kind);
    ShipAnnouncement ship;
    ship.id = reader.Int32();
    ship.system = reader.Int32();
    ship.location = reader.Int32();
    ship.hostility = reader.Int32();
    ship.name = reader.Text(NameSize);
    ship.model = reader.Text(ModelSize);
    reader.Skip(4);
    ship.asteroid = reader.Int32();
    ship.connected = reader.Int32() != 0;
    ship.position = reader.Place();
    ship.orientation = reader.Orientation();
    ship.owner = reader.Text(NameSize);
    reader.Skip(4);
    const std::uint32_t count = reader.UInt32();
    // Must stand before the loop, so that an excessive count is refused before any slot is read
    // for it.
    reader.sound &= ship.id >= 0 && ship.hostility >= 0 && ship.hostility <= 2 && count <= MostWeapons;
    for (std::uint32_t i = 0; reader.sound && i < count; ++i) {
        Slot slot;
        slot.port = reader.Int32();
        slot.weapon = reader.Text(ModelSize);
        slot.enabled = reader.Byte() != 0;
        reader.Skip(3);
        slot.missiles = reader.Int32();
        slot.masked = reader.Byte() != 0;
        reader.Skip(3);
        ship.weapons.push_back(std::move(slot));
    }
    return reader.Finish(std::move(ship));
}

// ---- Departure

std::vector<BYTE> ShipDeparture::Write() const { return (BeginMessage(Kind) << id).Text(location).bytes; }

std::optional<ShipDeparture> ShipDeparture::Read(std::span<const BYTE> message) {
    Reader reader(message, Kind);
    ShipDeparture ship;
    ship.id = reader.Int32();
    ship.location = reader.Rest();
    return reader.Finish(std::move(ship));
}

// ---- Time

std::vector<BYTE> WorldTime::Write() const { return (BeginMessage(Kind) << seconds).bytes; }

std::optional<WorldTime> WorldTime::Read(std::span<const BYTE> message) {
    constexpr double latest = 1e9; // thirty years
    Reader reader(message, Kind);
    const WorldTime time{reader.Double()};
    // Double has already refused NaN, infinity and anything from 1e12 up; this lowers the upper
    // limit further.
    reader.sound &= time.seconds < latest;
    return reader.Finish(time);
}

// ---- Asteroids

std::vector<BYTE> LostAsteroids::Write() const {
    // Writes every entry, while Read refuses a list of more than Most, so whoever fills it has to
    // keep to 500. The place comes last because Read takes it as the rest of the message.
    ByteWriter writer = BeginMessage(Kind);
    writer << static_cast<std::uint32_t>(asteroids.size());
    for (const Asteroid& lost : asteroids)
        writer << std::int32_t(lost.special) << lost.cell[0] << lost.cell[1] << lost.cell[2] << lost.index;
    return writer.Text(place).bytes;
}

std::optional<LostAsteroids> LostAsteroids::Read(std::span<const BYTE> message) {
    Reader reader(message, Kind);
    LostAsteroids lost;
    const std::uint32_t count = reader.UInt32();
    reader.sound &= count <= Most;
    // Int32 doesn't change sound, so Overrun is asked as well. Otherwise a short message that
    // claims 500 entries would add entries up to that count, though its bytes had run out.
    for (std::uint32_t i = 0; reader.sound && !reader.Overrun() && i < count; ++i) {
        Asteroid& asteroid = lost.asteroids.emplace_back();
        asteroid.special = reader.Int32() != 0;
        for (std::int32_t& number : asteroid.cell)
            number = reader.Int32();
        asteroid.index = reader.Int32();
    }
    lost.place = reader.Rest();
    return reader.Finish(std::move(lost));
}

// ---- State. Parts of a whole are bytes.

static BYTE PackPart(float part) { return static_cast<BYTE>(std::clamp(part, 0.f, 1.f) * 255); }

std::vector<BYTE> ShipState::Write() const {
    ByteWriter writer = BeginMessage(Kind);
    // The fillers bring the message to 96 bytes: the position begins at 8, the gear is at 64, the
    // velocity at 68, the flames at 80 and the burning flag at 90, with five more bytes behind it.
    writer.Skip(4) << position << orientation << orbitalThrust << planetaryThrust << shieldGlow << engineGlow
                   << PackPart(gear);
    writer.Skip(3) << velocity;
    for (const float flame : flames)
        writer << PackPart(flame);
    writer << BYTE(burns);
    return writer.Skip(5).bytes;
}

std::optional<ShipState> ShipState::Read(std::span<const BYTE> message) {
    Reader reader(message, Kind);
    ShipState state;
    reader.Skip(4);
    state.position = reader.Place();
    state.orientation = reader.Orientation();
    // Finite values outside the range are pulled to its nearest end, and the message stays valid.
    // NaN and infinity have made it unsound in Number, whatever the clamp returns.
    state.orbitalThrust = std::clamp(reader.Number(), 0.f, 2.f);
    state.planetaryThrust = std::clamp(reader.Number(), 0.f, 1.f);
    state.shieldGlow = std::clamp(reader.Number(), 0.f, 1.f);
    state.engineGlow = std::clamp(reader.Number(), 0.f, 1.f);
    state.gear = reader.Part();
    reader.Skip(3);
    state.velocity = reader.Vector();
    for (float& flame : state.flames)
        flame = reader.Part();
    state.burns = reader.Byte() != 0;
    return reader.Finish(state);
}

// ---- Damage

std::vector<BYTE> ShipDamage::Write() const {
    ByteWriter writer = BeginMessage(Kind);
    for (const float node : nodes)
        writer << node;
    return writer.bytes;
}

std::optional<ShipDamage> ShipDamage::Read(std::span<const BYTE> message) {
    constexpr float most = 100; // more than any ship can take
    Reader reader(message, Kind);
    ShipDamage damage;
    // There is no count: the number of nodes follows from the length, so 12 bytes behind the kind
    // are three nodes.
    while (reader.sound && reader.Left() >= sizeof(float))
        damage.nodes.push_back(std::clamp(reader.Number(), 0.0f, most));
    return reader.Finish(std::move(damage));
}

// ---- Ends

std::vector<BYTE> ShipEnd::Write() const { return BeginMessage(Kind).Text(destroyer).Skip(MostOfName).bytes; }

std::optional<ShipEnd> ShipEnd::Read(std::span<const BYTE> message) {
    Reader reader(message, Kind);
    ShipEnd end;
    end.destroyer = reader.Rest();
    return reader.Finish(std::move(end));
}

std::vector<BYTE> ShipKill::Write() const { return BeginMessage(Kind).bytes; }

std::optional<ShipKill> ShipKill::Read(std::span<const BYTE> message) {
    return Reader(message, Kind).Finish(ShipKill());
}

// ---- Shots and hits

std::vector<BYTE> ShipShot::Write() const {
    return ((BeginMessage(Kind) << weapon << point << part).Text(target) << number).bytes;
}

std::optional<ShipShot> ShipShot::Read(std::span<const BYTE> message) {
    Reader reader(message, Kind);
    ShipShot shot;
    shot.weapon = reader.Int32();
    shot.point = reader.Place();
    shot.part = reader.Int32();
    // The target has no fixed size and isn't last, so it gets everything but the four bytes of the
    // number: with 10 bytes left it takes 6. With fewer than four left, min keeps the unsigned
    // difference from wrapping around; the size is then 0, and Text refuses that.
    shot.target = reader.Text(reader.Left() - std::min(reader.Left(), sizeof shot.number));
    shot.number = reader.UInt32();
    return reader.Finish(std::move(shot));
}

std::vector<BYTE> ShipRocketEnd::Write() const { return (BeginMessage(Kind) << weapon << shot).bytes; }

std::optional<ShipRocketEnd> ShipRocketEnd::Read(std::span<const BYTE> message) {
    Reader reader(message, Kind);
    ShipRocketEnd end;
    end.weapon = reader.Int32();
    end.shot = reader.UInt32();
    return reader.Finish(end);
}

std::vector<BYTE> ShipHit::Write() const {
    return (BeginMessage(Kind) << point << damage << energyShare).Text(attacker).bytes;
}

std::optional<ShipHit> ShipHit::Read(std::span<const BYTE> message) {
    constexpr float most = 1000; // more than any ship can take
    Reader reader(message, Kind);
    ShipHit hit;
    hit.point = reader.Vector();
    // A negative damage becomes 0, so a hit can't repair a ship.
    hit.damage = std::clamp(reader.Number(), 0.f, most);
    hit.energyShare = std::clamp(reader.Number(), 0.f, 1.f);
    hit.attacker = reader.Rest();
    return reader.Finish(std::move(hit));
}

// ---- Who may say it

std::optional<std::int32_t> FindSpeaker(const N5nRecord& record) {
    // The two types of record number their kinds separately: 3 is ShipDeparture in user data but
    // ShipState in an object message, hence the two lists. User data has the kind first and then
    // the ship's number; an object message has them the other way round. ShipKill, ShipHit and
    // ShipRocketEnd are missing because machines other than the ship's own may send them.
    constexpr DWORD news[] = {ShipAnnouncement::Kind, ShipDeparture::Kind};
    constexpr DWORD deeds[] = {ShipState::Kind, ShipDamage::Kind, ShipEnd::Kind, ShipShot::Kind};
    if (record.payload.size() < 8)
        return std::nullopt;
    const DWORD first = NumberAt(record.payload, 0), second = NumberAt(record.payload, 4);
    if (record.type == N5nRecord::UserData && std::ranges::count(news, first))
        return static_cast<std::int32_t>(second);
    if (record.type == N5nRecord::ObjectMessage && std::ranges::count(deeds, second))
        return static_cast<std::int32_t>(first);
    return std::nullopt;
}
