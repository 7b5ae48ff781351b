/*
 * Reads everything that ships of one type share from their description file into plain fields and
 * lists. The constructor builds the flames and glows, then runs one reader for each group of keys;
 * the readers don't depend on each other's results. Most lists end at the first number whose
 * leading key is missing or empty, so a gap hides whatever follows it. Values that get no entry
 * keep the defaults set in the class or just before the reading. CheckModel later compares the
 * names of nodes with the model.
 */
#include "ships/ship_type.h"

#include "engine/core/ini_cache.h"
#include "objects/named_parts.h"

#include <algorithm>
#include <iterator>
#include <numbers>

namespace {

// Angles in the file are in degrees: 90 * Degree is about 1.571 radians.
constexpr float Degree = std::numbers::pi_v<float> / 180;

// Those that only the player's ship reads are among them.
constexpr const char* Sections[] = {"Ship",          "Damage",         "WeaponPorts",        "Cannons",
                                    "Animations",    "PhotonFire",     "AuxFires",           "AuxFire",
                                    "PlanetaryFire", "CompositeFire",  "AtmosphereFire",     "PullEffect",
                                    "Camera",        "InversionTrace", "FlatInversionTrace", "CABIN"};

// False for a missing key and for an empty one alike. The loops below use this to find the end of
// a list.
bool HasText(N5String& text, const N5String& file, const char* section, const std::string& key) {
    return IniGetN5String(text, file, section, key) && !text.IsEmpty();
}

} // namespace

// The afterburner's flame and the planetary one are built from the same section. The settings file
// serves ReadDamage alone; all else comes from the ship's own file.
Ship::Prototype::Prototype(const N5String& file, const std::string& settings)
    : DynamicShip::Prototype(file)
    , orbitalFire(std::string(file), "PhotonFire", "")
    , planetaryFire(std::string(file), "PlanetaryFire", "")
    , boosterFire(std::string(file), "PlanetaryFire", "")
    , airGlow(std::string(file), "AtmosphereFire", "", std::string(folder))
    , shieldGlow(std::string(file), "PullEffect", "", std::string(folder)) {
    IniNoteSections(file, Sections);
    IniGetN5String(traceTexture, file, "InversionTrace", "Texture");
    IniGetN5String(flatTraceTexture, file, "FlatInversionTrace", "Texture");
    ReadManoeuvreFires();
    IniGetFloat(boosterRefillRate, file, "Ship", "BoosterRefillRate");
    IniGetFloat(boosterUseRate, file, "Ship", "BoosterUseRate");
    IniGetFloat(energyFillRate, file, "Ship", "EnergyFillRate");
    ReadSounds();
    ReadLights();
    ReadAnimations();
    ReadPorts();
    ReadLegs();
    ReadCannons();
    ReadDamage(settings);
}

void Ship::Prototype::CheckModel(N5tNode& model) const {
    // The keys stand here without the numbers that the readers put into them: PortBinding covers
    // Port1Binding, Port2Binding and so on. A new key that names a node belongs here too.
    constexpr PartKey keys[] = {
        {"Ship", "ShassiName"},         {"Ship", "LightGroup"},      {"Cannons", "CannonName"},
        {"WeaponPorts", "PortBinding"}, {"Cannons", "RootName"},     {"Cannons", "TowerName"},
        {"PlanetaryFire", "FireGroup"}, {"PhotonFire", "FireGroup"}, {"Animations", "AnimationActionNode"}};
    NoteMissingParts(model, file, keys);
}

void Ship::Prototype::ReadManoeuvreFires() {
    // The place of a word in this list becomes the channel's number, so the order must be that of
    // the engine channels. The assertion below checks the count only.
    constexpr const char* channels[] = {
        "FwdPlanetary", "FwdOrbital", "RevPlanetary", "RevOrbital", "PitchUp", "PitchDown", "RollLeft",
        "RollRight",    "YawLeft",    "YawRight",     "Up",         "Down",    "Left",      "Right"};
    static_assert(std::size(channels) == EngineChannelCount);
    // Type3 in AuxFires goes with the section AuxFire3. A missing type ends the list, and so does
    // an unknown word, so later flames are not read then.
    for (int number = 1;; ++number) {
        const auto channel = IniFindWord(file, "AuxFires", "Type" + std::to_string(number), channels);
        if (!channel)
            return;
        manoeuvreFires.push_back(
            {static_cast<int>(*channel), {std::string(file), "AuxFire" + std::to_string(number), ""}});
    }
}

void Ship::Prototype::ReadSounds() {
    // Reads into a text of its own first, so that an empty entry doesn't wipe out the default
    // sound.
    const auto read = [this](N5String& name, const char* key) {
        N5String own;
        if (HasText(own, file, "Ship", key))
            name = own;
    };
    read(engineSound, "Sound");
    read(verticalSound, "VerticalSound");
    read(orbitalSound, "OrbitalSound");
    read(manoeuvreSound, "ManeurSound");
}

void Ship::Prototype::ReadLights() {
    constexpr int most = 1000;
    int count = 0;
    IniGetInt(count, file, "Ship", "LightCount");
    // Here the count decides, not the first gap: each number up to it makes a light, if need be
    // with default values. A count of zero or less makes none, and a huge one stops at 1000.
    for (int number = 1; number <= std::min(count, most); ++number) {
        const std::string key = "Light" + std::to_string(number);
        Light light;
        IniGetVector(light.position, file, "Ship", key);
        IniGetFloat(light.intensity, file, "Ship", key + "Intensity");
        IniGetN5String(light.nodeName, file, "Ship", key + "Group");
        lights.push_back(light);
    }
}

void Ship::Prototype::ReadAnimations() {
    // One object serves for the whole list and is copied into it at the end of each round. The
    // loop's condition has already read the new name into it.
    Animation animation;
    for (int i = 0; HasText(animation.name, file, "Animations", "Animation" + std::to_string(i)); ++i) {
        const std::string key = "Animation" + std::to_string(i);
        // Cleared by hand, or an animation would take over the length and the actions of the one
        // before.
        animation.length = 0;
        animation.actions.clear();
        IniGetFloat(animation.length, file, "Animations", key + "Time");
        N5String kind;
        for (int k = 0; HasText(kind, file, "Animations", key + "Action" + std::to_string(k)); ++k) {
            const std::string own = key + "Action" + std::to_string(k);
            // The index found is cast to Action::Kind, so the words must keep the order of that
            // enumeration.
            constexpr const char* kinds[] = {"rotate", "translate"}; // as Action::Kind
            const auto found = IniFindWord(file, "Animations", own, kinds);
            // Skips just this action. The loop goes on with the next number, unlike the list of
            // manoeuvre flames, which ends at an unknown word.
            if (!found)
                continue;
            Action action{static_cast<Action::Kind>(*found), {}, {}};
            IniGetN5String(action.nodeName, file, "Animations", own + "Node");
            IniGetVector(action.axis, file, "Animations", own + "Axis");
            IniGetFloat(action.angle, file, "Animations", own + "Angle");
            IniGetFloat(action.from, file, "Animations", own + "From");
            IniGetFloat(action.to, file, "Animations", own + "To");
            animation.actions.push_back(action);
        }
        animations.push_back(animation);
    }
}

void Ship::Prototype::ReadPorts() {
    N5String type;
    // The type's text only tells whether there is another port. Its meaning is looked up below,
    // where an unknown word makes the port a primary one.
    for (int number = 1; HasText(type, file, "WeaponPorts", "Port" + std::to_string(number) + "Type");
         ++number) {
        const std::string key = "Port" + std::to_string(number);
        constexpr const char* kinds[] = {"primary", "secondary", "special"}; // as Weapon::Kind
        WeaponPort port;
        port.kind = static_cast<Weapon::Kind>(
            IniFindWord(file, "WeaponPorts", key + "Type", kinds).value_or(Weapon::Primary));
        float rotation = 0;
        IniGetVector(port.mount.origin, file, "WeaponPorts", key + "Origin");
        IniGetVector(port.mount.direction, file, "WeaponPorts", key + "Direction");
        IniGetInt(port.specialIndex, file, "WeaponPorts", key + "SpecialIndex");
        IniGetN5String(port.nodeName, file, "WeaponPorts", key + "Binding");
        IniGetFloat(rotation, file, "WeaponPorts", key + "Rotation");
        IniGetInt(port.group, file, "WeaponPorts", key + "Group");
        port.mount.matrix.RotationZ(rotation);
        // Ports are numbered from 1 in the file and from 0 in the list: Port1 becomes ports[0].
        ports.push_back(port);
    }
}

void Ship::Prototype::ReadLegs() {
    Leg leg;
    for (int number = 1; HasText(leg.nodeName, file, "Ship", "Shassi" + std::to_string(number) + "Name");
         ++number) {
        const std::string key = "Shassi" + std::to_string(number);
        constexpr const char* moves[] = {"Rotate", "Shift"};
        // Only "Shift", the second word, makes the leg shift. A missing or unknown word compares
        // unequal to 1, so the leg turns.
        leg.shifts = IniFindWord(file, "Ship", key + "Move", moves) == 1;
        // The same leg object is used for each round, so both ends are reset before they are read.
        leg.open = 0;
        leg.closed = 1;
        IniGetFloat(leg.open, file, "Ship", key + "Open");
        IniGetFloat(leg.closed, file, "Ship", key + "Close");
        // The ends of a turning leg are angles and are converted. Those of a shifting leg are
        // metres and stay as they are.
        if (!leg.shifts) {
            leg.open *= Degree;
            leg.closed *= Degree;
        }
        legs.push_back(leg);
    }
}

void Ship::Prototype::ReadCannons() {
    N5String barrel;
    for (int number = 1; HasText(barrel, file, "Cannons", "CannonName" + std::to_string(number)); ++number) {
        const std::string suffix = std::to_string(number);
        CannonPlace place;
        place.barrel = barrel;
        // Held in degrees until both are read, then stored in radians: a range of 60 becomes about
        // 1.047. The speeds are stored as they stand in the file.
        float towerRange = 0, barrelRange = 0;
        IniGetN5String(place.root, file, "Cannons", "RootName" + suffix);
        IniGetN5String(place.tower, file, "Cannons", "TowerName" + suffix);
        IniGetFloat(towerRange, file, "Cannons", "MaxX" + suffix);
        IniGetFloat(barrelRange, file, "Cannons", "MaxZ" + suffix);
        IniGetFloat(place.towerSpeed, file, "Cannons", "TowerSpeed" + suffix);
        IniGetFloat(place.barrelSpeed, file, "Cannons", "BarrelSpeed" + suffix);
        place.towerRange = towerRange * Degree;
        place.barrelRange = barrelRange * Degree;
        cannons.push_back(place);
    }
}

void Ship::Prototype::ReadDamage(const std::string& settings) {
    Armour most;
    // The next key is made from the size of the list after the entry was added: Node0, then Node1.
    // The index in the list is thus the number of the damage node. EnergyArmour is required to
    // continue; Armour may be absent and then counts as 0.
    for (std::string key = "Node0"; IniGetFloat(most.energyArmour, file, "Damage", key + "EnergyArmour");
         key = "Node" + std::to_string(armour.size())) {
        most.armour = 0;
        IniGetFloat(most.armour, file, "Damage", key + "Armour");
        armour.push_back(most);
    }
    // Zero or a negative number is ignored and leaves the default of 1.
    if (float takes = 0; IniGetFloat(takes, file, "Damage", "Hull") && takes > 0)
        hull = takes;
    bool hullBurns = true;
    IniGetBool(hullBurns, file, "Damage", "CompositeFire");
    IniGetVector(hullFire.position, file, "CompositeFire", "Position");
    IniGetFloat(hullFire.radius1, file, "CompositeFire", "Radius1");
    IniGetFloat(hullFire.radius2, file, "CompositeFire", "Radius2");
    IniGetFloat(hullFire.length, file, "CompositeFire", "Length");
    IniGetInt(hullFire.count, file, "CompositeFire", "Count");
    // Must follow the reading of Count, which it overrules: a ship with these flames turned off,
    // or without any damage nodes, gets none.
    if (!hullBurns || armour.empty())
        hullFire.count = 0;
    // From the common settings, not from the ship's file.
    IniGetFloat(damageFactor, settings, "ShipDamage", "DamageFactor");
}
