/*
 * Turns script calls into new ships, objects and gates. Each call fills in a record from its
 * arguments, resolves a location, and passes the record to one of the Enter functions, which gives
 * it to the location, has the live object created and returns a script value for it. Places come
 * either as points around the centre of the location or as angles with a height; things on the
 * ground given by angles have the turn of the ground taken off their longitude. Where a script
 * names no location, the player's is used if the call allows that.
 */
#include "engine/core/random.h"
#include "engine/script/table.h"
#include "game/running_game.h"
#include "mission/mission.h"
#include "mission/placement.h"
#include "objects/location.h"
#include "player/ship_tarn.h"
#include "scriptapi/scenario_functions.h"
#include "scriptapi/ship_value.h"
#include "scriptapi/whereabouts.h"
#include "world/gate.h"
#include "world/position.h"
#include "world/world.h"

#include <numbers>

// Scripts put things into the world: a record, which every saved game keeps, and the object itself where the
// player is.

namespace {

using Arguments = CallArguments;

constexpr float Quarter = std::numbers::pi_v<float> / 2; // a turn

// The location takes ownership first, and the live object is then made from the record where it
// now lives, so the order can't be swapped. The cast holds because the record that went in was a
// dmShip.
dmShip& Enter(Mission& mission, dmLocation& location, std::unique_ptr<dmShip> record) {
    dmShip& ship = static_cast<dmShip&>(*location.AddObject(std::move(record)));
    mission.objects.Create(ship);
    return ship;
}

std::unique_ptr<dmShip> MakeRecord(Mission& mission, const Arguments& arguments, const char* function) {
    // The cast refuses equipment of any other kind just as it refuses an unknown name.
    auto* const type = dynamic_cast<dmShipInfo*>(mission.game.world->FindEquipment(arguments.Text(0).View()));
    if (!type)
        arguments.Refuse(0, function, "the name of a type of ships");
    auto record = std::make_unique<dmShip>();
    record->Model = type->Name;
    // The type has to be set before ApplyTypeRecord is called below.
    record->typeRecord = type;
    record->Weapons = type->Weapons;
    record->ApplyTypeRecord();
    return record;
}

// An empty handle stands for no name, and a unique one is then made from the usual word. A name
// that the script gave is reported to the world as used, so that later unique names can take it
// into account. Brand starts as the name; MakeThing may replace it afterwards.
void SetName(Mission& mission, dmLocationObject& record, const N5cHandle& name, const char* usual) {
    record.Name = name ? name.GetString() : mission.game.world->MakeUniqueName(usual);
    if (name)
        mission.game.world->AddUsedName(record.Name.View());
    record.Brand = record.Name;
}

} // namespace

// While there is a jump, the location it names counts, ahead of the system that is loaded. Null if
// there is neither, or if the world doesn't know the jump's location.
dmLocation* FindPlayerLocation(Mission& mission) {
    if (const PlayerJump* jump = mission.FindJump())
        return mission.game.world->FindLocation(jump->location);
    return mission.game.starSystem ? mission.game.starSystem->GetDescription() : nullptr;
}

dmLocation& NeedPlayerLocation(Mission& mission) {
    dmLocation* const location = FindPlayerLocation(mission);
    if (!location)
        throw N5cException("the player is nowhere yet");
    return *location;
}

dmLocation& NeedLocation(Mission& mission, const Arguments& arguments, std::uint32_t index,
                         const char* function) {
    dmLocation* const location = mission.game.world->FindLocation(arguments.Text(index).View());
    if (!location)
        arguments.Refuse(index, function, "the name of a location");
    return *location;
}

// ---- Ships

// Type, location, side, the pilot's level; then a name, or whether it stands on the ground, its place and its
// name.
N5cHandle CreateShip(Mission& mission, const Arguments& arguments) {
    constexpr char function[] = "scenario.createShip";
    std::unique_ptr<dmShip> record = MakeRecord(mission, arguments, function);
    dmLocation& location = NeedLocation(mission, arguments, 1, function);
    constexpr Words sides = {ScriptSides.texts, true, ScriptSides.zero};
    record->Hostility = FindSide(arguments.Text(2), sides);
    if (arguments.Has(3))
        record->Level = arguments.Integer(3);

    // The fifth argument decides how the rest are read. A text there is the name itself. A number
    // is the ground flag, followed by the name, or by a place and then the name, so the name sits
    // at 4, 5 or 6.
    std::uint32_t name = 4;
    if (arguments.At(4).As<N5cNumber>()) {
        const bool onGround = arguments.Integer(4) != 0;
        const TVector<double>* const place = arguments.Vector(5);
        name = place ? 6 : 5;
        if (place) {
            // Without a place the record keeps the position and orientation it was made with.
            SetCentrePosition(*record, *place);
            record->Orientation =
                TurnIntoFrame(N5mQuaternion::FromAngles(onGround ? Quarter : 0, 0, 0), RadialFrame(*place));
            // Has to come after SetCentrePosition, so that a height taken from the place doesn't
            // remain on a ship that stands on the ground.
            if (onGround)
                record->Altitude = 0;
        }
        record->OnGround = onGround;
    }
    SetName(mission, *record, arguments.At(name), "ship");
    record->SetSelected();
    return N5cHandle::New<ShipMetatable>(&Enter(mission, location, std::move(record)));
}

// Takes a single table in place of a list of arguments. Only a usable ship type and a location are
// insisted on, and a missing Model falls back to a default type.
N5cHandle PutShip(Mission& mission, const Arguments& arguments) {
    constexpr char function[] = "scenario.putShip";
    const N5cHandle table = arguments.At(0);
    const auto get = [&](const char* key) {
        return table && table.HasMember(key) ? table.Member(key) : N5cHandle();
    };
    dmWorld& world = *mission.game.world;
    auto record = std::make_unique<dmShip>();
    const N5cHandle model = get("Model");
    record->Model = model ? model.GetString() : "Ship v1.0";
    record->typeRecord = dynamic_cast<dmShipInfo*>(world.FindEquipment(record->Model.View()));
    if (!record->typeRecord)
        arguments.Refuse(0, function, "a table with the name of a type of ships as 'Model'");
    SetName(mission, *record, get("Name"), "ship");
    record->OnGround = get("OnGround").GetNumber() != 0;
    // Scripts count asteroids from 1 and the record from 0, with -1 for none: 3 becomes 2, and a
    // missing key gives -1.
    record->AsteroidIndex = get("AsteroidIndex") ? WholeNumber(get("AsteroidIndex").GetNumber()) - 1 : -1;
    record->Latitude = get("Latitude").GetNumber() * RadiansPerDegree;
    record->Longitude = get("Longitude").GetNumber() * RadiansPerDegree;
    record->Altitude = get("Altitude").GetNumber();
    if (const N5cVector* angles = GetScriptVector(get("Rotation")))
        record->Orientation.SetEulerXYZ(angles->vector.ToFloat());
    record->Hostility = FindSide(get("Hostility").GetString());

    // Leaving out World means the player's location. A World that is given but unknown isn't
    // replaced by it; the call is refused.
    dmLocation* const location =
        get("World") ? world.FindLocation(get("World").GetString().View()) : FindPlayerLocation(mission);
    if (!location)
        arguments.Refuse(0, function, "a table with the name of a location as 'World'");
    // Done only now because it needs the location. A longitude of 90 degrees, about 1.571 in
    // radians, with a ground turn of 0.5 is stored as about 1.071.
    if (record->OnGround)
        record->Longitude -= location->GetGroundTurn();
    return N5cHandle::New<ShipMetatable>(&Enter(mission, *location, std::move(record)));
}

// Appears at the edge of sight and passes the player.
N5cHandle FlyBy(Mission& mission, const Arguments& arguments) {
    std::unique_ptr<dmShip> record = MakeRecord(mission, arguments, "scenario.flyBy");
    dmLocation& location = NeedPlayerLocation(mission);
    const ShipTarn* const player = mission.game.playerShip;
    if (!player || !player->GetDescription())
        throw N5cException("scenario.flyBy: the player has no ship");
    SetName(mission, *record, {}, "ship");
    constexpr float away = 9000; // metres
    // Maps 0 to -1 and 32767 to 1.
    const auto random = [] { return static_cast<float>(RandomNumber()) / 32767 * 2 - 1; };
    N5mVector direction{random(), 0, random()}, turned;
    // Brought to length one so that the ship appears exactly 9000 away, whatever numbers were
    // drawn.
    N5mVector::Normalize(direction, direction);
    // The direction has no y part and is turned by the player's orientation, so the ship appears
    // in the plane of his own ship, not in one fixed to the world.
    const Whereabouts where = Locate(*player->GetDescription());
    where.orientation.RotateVector(turned, direction * away);
    SetCentrePosition(*record, where.position + Widen(turned));

    // The task finds its target by name, not by a pointer to the player's record. It is added
    // after the one that avoids collisions.
    dmShipTask pass{"FlyBy", N5cHandle::New<N5cTable>()};
    pass.Parameters.Member("Target").Set(player->GetDescription()->Name);
    record->AI.Add({"AvoidCollision", {}});
    record->AI.Add(pass);
    return N5cHandle::New<ShipMetatable>(&Enter(mission, location, std::move(record)));
}

// ---- Other objects

namespace {

// Where a thing goes, as scripts give it from an argument on: a place, its angles, whether it stands on the
// ground, a height, an asteroid and a location.
struct Placement {
    // Reads six arguments in a row from first on. With first at 2 the angles are argument 3, the
    // asteroid 6 and the location 7. Only the place is required: the asteroid falls back to -1 and
    // the location to the player's.
    Placement(Mission& mission, const Arguments& arguments, std::uint32_t first, const char* function)
        : place(arguments.NeedVector(first, function))
        , onGround(arguments.Flag(first + 2))
        , height(arguments.Number(first + 3))
        , asteroid(arguments.Has(first + 4) ? arguments.Integer(first + 4) : -1)
        , location(arguments.Has(first + 5) ? NeedLocation(mission, arguments, first + 5, function)
                                            : NeedPlayerLocation(mission)) {
        const TVector<double>* const angles = arguments.Vector(first + 1);
        N5mVector turns = angles ? angles->ToFloat() : N5mVector();
        // In flight a quarter turn about x and z is added to whatever angles the script gave, so
        // even zero angles become 90, 0 and 90 degrees. On the ground they are used as given.
        if (!onGround)
            turns += {Quarter, 0, Quarter};
        rotation.SetEulerXYZ(turns);
    }

    // Only the direction from the centre matters here, not its length; the rotation is applied
    // relative to the frame that this direction sets up.
    void Apply(dmLocationObject& record, const TVector<double>& direction) const {
        record.Orientation = TurnIntoFrame(rotation, RadialFrame(direction));
        record.OnGround = onGround;
        record.AsteroidIndex = asteroid;
    }

    // The place is a latitude and a longitude in degrees and an altitude.
    void ApplyAngles(dmLocationObject& record) const {
        constexpr double anywhere = 1000; // metres: far enough to be a direction
        record.Latitude = place.x * RadiansPerDegree;
        record.Longitude = place.y * RadiansPerDegree - (onGround ? location.GetGroundTurn() : 0);
        // On the ground the altitude is the height argument alone, and z is ignored. Otherwise it
        // counts from the centre: a radius of 6000000, a height of 100 and a z of 500 give
        // 6000600.
        record.Altitude = onGround ? height : location.GetRadius() + height + place.z;
        // Reads back the latitude and longitude just stored, so it has to follow them; the
        // orientation then matches the longitude after the ground turn was taken off.
        Apply(record, SphericalPosition{record.Latitude, record.Longitude, anywhere}.ToPoint());
    }

    const TVector<double> place;
    const bool onGround;
    const double height;
    const int asteroid;
    dmLocation& location;
    N5mQuaternion rotation;
};

// A type of equipment that can be placed, or the file of a model.
std::unique_ptr<dmLocationObject> MakeThing(Mission& mission, const Arguments& arguments, bool hasName) {
    const N5String typeName = arguments.Text(0);
    dmEquipmentInfo* const type = mission.game.world->FindEquipment(typeName.View());
    // A known type decides the class of the record by its kind. Any other text gives a plain
    // record and is used as the model's file. Null means a kind that can't be placed, which is
    // refused below.
    std::unique_ptr<dmLocationObject> record =
        type ? dmLocationObject::CreateForEquipmentKind(type->kind) : std::make_unique<dmLocationObject>();
    if (!record)
        throw N5cException("Invalid equipment type for createObject");
    SetName(mission, *record, hasName ? arguments.At(1) : N5cHandle(), "object");
    record->typeRecord = type;
    if (type)
        record->Brand = type->Description;
    record->Model = typeName;
    // A record made without a type is a plain dmLocationObject and never passes this cast, so type
    // isn't null inside.
    if (auto* ship = dynamic_cast<dmShip*>(record.get()))
        ship->Weapons = static_cast<dmShipInfo*>(type)->Weapons;
    return record;
}

// The type is applied once the record is in its location, and both that and the selection come
// before the live object is created from it.
N5cHandle Enter(Mission& mission, dmLocation& location, std::unique_ptr<dmLocationObject> record) {
    dmLocationObject& object = *location.AddObject(std::move(record));
    object.ApplyTypeRecord();
    object.SetSelected();
    mission.objects.Create(object);
    return N5cHandle::New<ObjectMetatable>(&object);
}

} // namespace

N5cHandle CreateObject(Mission& mission, const Arguments& arguments) {
    // A vector as the second argument means that the name was left out, so the placement starts
    // one argument earlier and the object gets a unique name.
    const bool hasName = !arguments.Vector(1);
    const Placement placement(mission, arguments, hasName ? 2 : 1, "scenario.createObject");
    std::unique_ptr<dmLocationObject> record = MakeThing(mission, arguments, hasName);
    SetCentrePosition(*record, placement.place);
    // The height argument replaces the altitude that came from the place, but only on the ground;
    // for a thing in flight it is ignored here, unlike in CreateObjectLatLong.
    if (placement.onGround)
        record->Altitude = placement.height;
    placement.Apply(*record, placement.place);
    return Enter(mission, placement.location, std::move(record));
}

N5cHandle CreateObjectLatLong(Mission& mission, const Arguments& arguments) {
    const bool hasName = !arguments.Vector(1);
    const Placement placement(mission, arguments, hasName ? 2 : 1, "scenario.createObjectLatLong");
    std::unique_ptr<dmLocationObject> record = MakeThing(mission, arguments, hasName);
    placement.ApplyAngles(*record);
    return Enter(mission, placement.location, std::move(record));
}

N5cHandle CreateGateLatLong(Mission& mission, const Arguments& arguments) {
    // The name always has its own argument here, so the placement starts at 1. An empty name is
    // replaced by a unique one.
    const Placement placement(mission, arguments, 1, "scenario.createGateLatLong");
    auto gate = std::make_unique<dmGate>();
    SetName(mission, *gate, arguments.At(0), "gate");
    gate->Model = "models\\portal\\portal_end.n5t";
    gate->MirrorGroup = "Stan";
    gate->MirrorAxis = "x";
    gate->RingRadius = 300;
    gate->Immortal = false;
    gate->NeedSave = 1;
    placement.ApplyAngles(*gate);
    return Enter(mission, placement.location, std::move(gate));
}
