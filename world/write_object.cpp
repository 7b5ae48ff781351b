#include "world/ball.h"
#include "world/deposit.h"
#include "world/domna.h"
#include "world/equipment.h"
#include "world/gate.h"
#include "world/ground_materiel.h"
#include "world/object_types.h"
#include "world/perimeter.h"
#include "world/position.h"
#include "world/ship.h"
#include "world/space_mine.h"
#include "world/station.h"
#include "world/track.h"
#include "world/writers.h"

void WriteDamageNodes(Storage& storage, const TArray<DamageNode, 0>& nodes) {
    TableWriter table(storage, "\t\t");
    table.Key("DamageNodes").WriteChar('{');
    table.Elements(nodes, ",", [&](const DamageNode& node) {
        storage.Printf("\n\t\t\t{'EnergyArmour' => %f, 'Armour' => %f}", Finite(node.EnergyArmour),
                       Finite(node.Armour));
    });
    storage.WriteText("\n\t\t},\n");
}

void WriteWeapons(Storage& storage, const ShipWeapons& weapons, bool withMasks) {
    TableWriter table(storage, "\t\t"), lines(storage, "\t\t\t\t");
    table.Key("Weapons").WriteText("{\n");
    table.Lines(weapons, [&](const ShipWeapon& weapon) {
        storage.WriteText("\t\t\t{\n");
        lines.Whole("PortNumber", weapon.PortNumber);
        lines.Text("WeaponName", weapon.WeaponName);
        if (!weapon.Enabled)
            lines.Flag("Enabled", false);
        if (withMasks)
            lines.Whole("Masked", weapon.Masked);
        lines.Whole("MissilesLeft", weapon.MissilesLeft, "\n");
        storage.WriteText("\t\t\t}");
    });
}

namespace {

// The lines under `Parameters`.

void Write(Storage& storage, const dmGate& gate) {
    TableWriter lines(storage, "\t\t");
    // Saved gates are those that missions make, and they make them so.
    lines.Text("Immortal", "false");
    lines.Exact("Hull", gate.Hull);
    lines.Text("MirrorGroup", "Stan");
    lines.Text("MirrorAxis", "x");
    lines.Whole("RingRadius", 300, "\n");
}

void Write(Storage& storage, const dmTrack& track) {
    TableWriter lines(storage, "\t\t"), flags(storage, "\t\t\t\t");
    lines.Text("StartModel", track.StartModel);
    lines.Text("FinishModel", track.FinishModel);
    lines.Text("CheckPointModel", track.CheckPointModel);
    lines.Key("Flags").WriteText("{\n");
    lines.Lines(track.Flags, [&](const dmTrack::Flag& flag) {
        storage.WriteText("\t\t\t{\n");
        flags.Vector("Position", flag.Position);
        flags.Fixed("Radius", flag.Radius);
        flags.Whole("WayPoints", flag.WayPoints);
        flags.Fixed("DeadZone", flag.DeadZone);
        flags.Text("Color", flag.Color);
        flags.Fixed("FadeZone", flag.FadeZone, "\n");
        storage.WriteText("\t\t\t}");
    });
    storage.WriteText("\t\t}\n");
}

void Write(Storage& storage, const dmDeposit& deposit) {
    TableWriter lines(storage, "\t\t");
    lines.Text("Owner", deposit.Owner);
    lines.Whole("ShieldActive", deposit.ShieldActive);
    lines.Fixed("ShieldRadius", deposit.ShieldRadius, "\n");
}

void Write(Storage& storage, const dmDepositObject& object) {
    TableWriter lines(storage, "\t\t");
    lines.Text("DepositName", object.DepositName);
    lines.Fixed("ShieldArmor", object.ShieldArmor);
    lines.Fixed("Armor", object.Armor);
    lines.Whole("Active", object.Active);
    lines.Fixed("MissFactor", object.MissFactor);
    if (object.typeRecord && object.typeRecord->kind == EquipmentKind::Drill) {
        lines.Exact("Resources", object.Resources);
        lines.Exact("LastVisit", object.LastVisit);
    }
    WriteWeapons(storage, object.Weapons, false);
    storage.WriteText("\t\t}\n");
}

void Write(Storage& storage, const dmPerimeter& perimeter) {
    TableWriter lines(storage, "\t\t");
    lines.Fixed("Height", perimeter.Height);
    lines.Key("Points").WriteText("{\n");
    lines.Lines(perimeter.Points, [&](const N5mVector& point) {
        storage.Printf("\t\t\tvector(%f, %f, %f)", Finite(point.x), Finite(point.y), Finite(point.z));
    });
    storage.WriteText("\t\t},\n");
    lines.Key("Insiders").WriteText("{\n");
    lines.Lines(perimeter.Insiders,
                [&](const N5String& name) { storage.WriteText("\t\t\t").WriteQuoted(name, '\'', true); });
    storage.WriteText("\t\t},\n");
    lines.Text("Event", perimeter.Event, "\n");
}

void Write(Storage& storage, const dmDomna& domna) {
    TableWriter lines(storage, "\t\t");
    const bool isDamaged = domna.State == 2 || domna.State == 4;
    lines.Fixed("Armor", domna.Armor);
    lines.Whole("State", domna.State);
    lines.Fixed("AnimationPosition", domna.AnimationPosition, isDamaged ? ",\n" : "\n");
    if (isDamaged) {
        lines.Vector("DamagePosition", domna.DamagePosition);
        lines.Quaternion("DamageOrientation", domna.DamageOrientation, "\n");
    }
}

// Mines and vehicles.
template <class Kind>
void WriteArmed(Storage& storage, const Kind& object, const char* end) {
    TableWriter lines(storage, "\t\t");
    lines.Fixed("Armor", object.Armor);
    lines.Fixed("ElapsedTime", object.ElapsedTime);
    lines.Text("TargetName", object.TargetName, end);
}
void Write(Storage& storage, const dmSpaceMine& mine) { WriteArmed(storage, mine, "\n"); }
void Write(Storage& storage, const dmGroundMateriel& vehicle) {
    WriteArmed(storage, vehicle, ",\n");
    WriteWeapons(storage, vehicle.Weapons, false);
    storage.WriteText("\t\t}\n");
}

void Write(Storage& storage, const dmBall& ball) {
    TableWriter lines(storage, "\t\t");
    const N5mVector& v = ball.Velocity;
    lines.Key("Velocity").Printf("vector(%f,%f,%f),\n", Finite(v.x), Finite(v.y), Finite(v.z));
    lines.Text("Field", ball.Field);
    lines.Key("Inertia").Printf("'%f',\n", Finite(ball.Inertia));
    lines.Key("Interval").Printf("'%f'\n", Finite(ball.Interval));
}

void Write(Storage& storage, const dmFootballField& field) {
    TableWriter lines(storage, "\t\t");
    const N5mVector& v = field.Dimensions;
    lines.Key("Dimensions").Printf("vector(%f,%f,%f),\n", Finite(v.x), Finite(v.y), Finite(v.z));
    lines.Fixed("GateWidth", field.GateWidth, "\n,");
    lines.Text("GateModel", field.GateModel, "\n");
}

void WriteParameters(Storage& storage, const dmLocationObject& object) {
    const auto write = [&]<class Kind>() { Write(storage, static_cast<const Kind&>(object)); };
    switch (object.kind) {
    case ObjectKind::Gate:
        return write.operator()<dmGate>();
    case ObjectKind::Station:
    case ObjectKind::Port:
        return WriteInterior(storage, static_cast<const dmInterior&>(object));
    case ObjectKind::Track:
        return write.operator()<dmTrack>();
    case ObjectKind::Deposit:
        return write.operator()<dmDeposit>();
    case ObjectKind::Ship:
        return WriteShip(storage, static_cast<const dmShip&>(object));
    case ObjectKind::DepositObject:
        return write.operator()<dmDepositObject>();
    case ObjectKind::Perimeter:
        return write.operator()<dmPerimeter>();
    case ObjectKind::Domna:
        return write.operator()<dmDomna>();
    case ObjectKind::SpaceMine:
        return write.operator()<dmSpaceMine>();
    case ObjectKind::GroundMateriel:
        return write.operator()<dmGroundMateriel>();
    case ObjectKind::Ball:
        return write.operator()<dmBall>();
    case ObjectKind::FootballField:
        return write.operator()<dmFootballField>();
    case ObjectKind::Unknown:
    case ObjectKind::LandscapeObject:
    case ObjectKind::SmokingObject:
        return;
    }
}

// Kinds whose `Model` in the record is a file, and in scripts the type's name.
bool ModelIsType(const dmLocationObject& object) {
    switch (object.kind) {
    case ObjectKind::Station:
    case ObjectKind::Port:
    case ObjectKind::DepositObject:
    case ObjectKind::Domna:
    case ObjectKind::SmokingObject:
    case ObjectKind::SpaceMine:
    case ObjectKind::GroundMateriel:
        return object.typeRecord != nullptr;
    default:
        return false;
    }
}

// What most objects don't have.
void WriteExtras(TableWriter& lines, const dmLocationObject& object) {
    if (!object.Text.IsEmpty())
        lines.Text("Text", object.Text);
    if (!object.MapTextureName.IsEmpty())
        lines.Text("MapTextureName", object.MapTextureName);
    if (object.LoadDistance != dmLocationObject::UsualLoadDistance)
        lines.Exact("LoadDistance", object.LoadDistance);
}

bool HasShieldLine(ObjectKind kind) {
    return kind != ObjectKind::Unknown && kind != ObjectKind::Gate && kind != ObjectKind::Ship;
}

void WritePlace(TableWriter& lines, const dmLocationObject& object) {
    lines.Whole("OnGround", object.OnGround);
    lines.Whole("AsteroidIndex", object.AsteroidIndex);
    lines.Exact("Latitude", object.Latitude * DegreesPerRadian);
    lines.Exact("Longitude", object.Longitude * DegreesPerRadian);
    lines.Exact("Altitude",
                object.OnGround ? object.Altitude : object.Altitude - object.location->GetRadius());
    lines.Quaternion("Orientation", object.Orientation);
}

} // namespace

void WriteObjectTable(Storage& storage, const dmLocationObject& object) {
    const ObjectKind kind = object.kind;
    TableWriter lines(storage, "\t");
    storage.WriteText("{\n");
    const bool brandFirst =
        kind == ObjectKind::Ship || kind == ObjectKind::Domna || kind == ObjectKind::SmokingObject;
    if (brandFirst)
        lines.Text("Brand", object.Brand);
    lines.Text("Type", ObjectTypeName(kind));
    if (!brandFirst)
        lines.Text("Brand", object.Brand);
    if (kind == ObjectKind::Gate)
        lines.Whole("NeedSave", object.NeedSave);
    WritePlace(lines, object);
    lines.Text("Model", ModelIsType(object) ? object.typeRecord->Name : object.Model);
    WriteExtras(lines, object);
    if (HasShieldLine(kind))
        lines.Fixed("Shield", object.Shield);
    if (kind != ObjectKind::Unknown && kind != ObjectKind::SmokingObject) {
        if (!object.ShowInHud)
            lines.Whole("ShowInHud", 0);
        if (!object.ShowHudType)
            lines.Whole("ShowHudType", 0);
    }
    if (object.Hostility == Friend || object.Hostility == Enemy)
        lines.Text("Hostility", SideName(object.Hostility));
    if (kind == ObjectKind::Unknown) {
        lines.Fixed("Shield", object.Shield, "\n");
    } else {
        lines.Key("Parameters").WriteText("{\n");
        WriteParameters(storage, object);
        storage.WriteText("\t}\n");
    }
    storage.WriteText("};\n");
}
