/*
 * Turns a location's record, or a bare type name, into a live object. CreateLiveObject gets the
 * name from FindTypeName, and CreateArtificialObject looks it up in one table and calls the
 * builder it finds. The table fills itself with the built-in classes at its first use, and takes
 * more through RegisterArtificialObject. A record of unknown type still becomes a plain object,
 * while an unknown bare name gives null.
 */
#include "engine/core/type_registry.h"
#include "objects/artificial_object.h"
#include "objects/track.h"
#include "stations/ball_game.h"
#include "stations/bars.h"
#include "stations/deposit.h"
#include "stations/domna.h"
#include "stations/drilling_rig.h"
#include "stations/gates.h"
#include "stations/ground_materiel.h"
#include "stations/hyper_cruiser.h"
#include "stations/landscape_object.h"
#include "stations/local_object_animation.h"
#include "stations/perimeter.h"
#include "stations/port.h"
#include "stations/smoking_object.h"
#include "stations/space_mine.h"
#include "stations/weapon_tower.h"
#include "world/station_info.h"

namespace {

using TypeList = TypeRegistry<ArtificialObject::Builder, NameCase::Ignored>;

template <class Object>
ArtificialObject* Create(GameScene& game) {
    // Made with new and handed over as a plain pointer: nothing here keeps or deletes it.
    return new Object(game);
}

// Everything that a location can hold besides ships. Of two with the same name the first counts.
const ArtificialObject::Builder builders[] = {
    {"object", Create<ArtificialObject>},
    {"Repulsion", Create<Exterior>}, // no rooms, only its outside
    {"Station", Create<LocalObjectAnimation>},
    {"BarBH", Create<BarBH>},
    {"Bottle", Create<BarBottle>},
    {"Cruiser", Create<HyperCruiser>},
    {"Gates", Create<Gates>},
    {"Deposit", Create<Deposit>},
    {"DepositShield", Create<DepositShield>},
    {"GeoBur", Create<GeoBur>},
    {"WeaponTower", Create<WeaponTower>},
    {"Domna", Create<Domna>},
    {"SmokingObject", Create<SmokingObject>},
    {"Landscape", Create<LandscapeObject>},
    {"SpaceMine", Create<SpaceMine>},
    {"GroundMateriel", Create<GroundMateriel>},
    {"GameField", Create<GameField>},
    {"Ball", Create<Ball>},
    {"Port", Create<Port>},
    {"Track", Create<Track>},
    {"Perimeter", Create<Perimeter>},
};

TypeList& Types() {
    // Filled inside the initialiser, so the built-in names are in before those that
    // RegisterArtificialObject adds, even when a global of another file calls it.
    static TypeList types = [] {
        TypeList all;
        for (const ArtificialObject::Builder& builder : builders)
            all.Register(builder);
        return all;
    }();
    return types;
}

// Stations and what is installed on deposits come in many classes: their types name them.
std::string_view FindTypeName(const dmLocationObject& record) {
    // Names such as track and port differ in case from the table's, and are found because the list
    // ignores case. The view may point into the type record's text, so use it while that record
    // lives.
    switch (record.kind) {
    case ObjectKind::Gate:
        return "Gates";
    case ObjectKind::Station:
        // The cast gives null for a missing type record as well as for one of another class; both
        // become a plain object.
        if (const auto* type = dynamic_cast<const dmExteriorInfo*>(record.typeRecord))
            return type->SubType.View();
        return "object";
    case ObjectKind::Track:
        return "track";
    case ObjectKind::Port:
        return "port";
    case ObjectKind::Deposit:
        return "deposit";
    case ObjectKind::DepositObject:
        return record.typeRecord ? record.typeRecord->Builder.View() : "object";
    case ObjectKind::LandscapeObject:
        return "Landscape";
    case ObjectKind::Perimeter:
        return "perimeter";
    case ObjectKind::Domna:
        return "domna";
    case ObjectKind::SmokingObject:
        return "SmokingObject";
    case ObjectKind::SpaceMine:
        return "SpaceMine";
    case ObjectKind::GroundMateriel:
        return "GroundMateriel";
    case ObjectKind::Ball:
        return "Ball";
    case ObjectKind::FootballField:
        return "GameField";
    default:
        return "object";
    }
}

} // namespace

ArtificialObject* CreateLiveObject(const dmLocationObject& record, GameScene& game) {
    ArtificialObject* const object = CreateArtificialObject(FindTypeName(record), game);
    // A SubType that no builder bears ends here: the first lookup gives null, and this one makes
    // the plain object.
    return object ? object : CreateArtificialObject("object", game);
}

bool RegisterArtificialObject(const ArtificialObject::Builder& builder) { return Types().Register(builder); }

ArtificialObject* CreateArtificialObject(std::string_view typeName, GameScene& game) {
    const ArtificialObject::Builder* builder = Types().Find(typeName);
    return builder ? builder->Create(game) : nullptr;
}
