#pragma once

#include "engine/core/quaternion.h"
#include "engine/core/text.h"
#include "engine/core/vector.h"
#include "engine/core/weak.h"
#include "world/location.h"

#include <memory>

struct dmEquipmentInfo;
enum class EquipmentKind;

enum class ObjectKind {
    Unknown = 0,
    Gate = 1,
    Station = 2,
    Track = 3,
    Port = 4,
    Deposit = 5,
    Ship = 6,
    DepositObject = 7, // a drill or a weapon tower on a deposit
    LandscapeObject = 8,
    Perimeter = 9,
    Domna = 10,
    SmokingObject = 11,
    SpaceMine = 12,
    GroundMateriel = 13,
    Ball = 14,
    FootballField = 15,
};

// Values of dmLocationObject::Hostility.
enum Side : int { Neutral = 0, Friend = 1, Enemy = 2 };

// What the world knows of an object that stands in one of its locations. Each kind has a class of its own.
class dmLocationObject : public WeakTarget {
public:
    // The way to the live object, which sets `events` and clears it when it goes.
    class Events {
    public:
        virtual void SaveState(dmLocationObject&) {} // write what has changed into the record
        virtual void AfterSave(dmLocationObject&) {}

    protected:
        ~Events() = default;
    };

    enum Flag : std::uint32_t { Selected = 1, WorldSelection = 2, SelectedBold = 4, Ending = 8 };
    static constexpr float UsualLoadDistance = 50;

    explicit dmLocationObject(ObjectKind kind = ObjectKind::Unknown)
        : kind(kind) {}
    dmLocationObject(const dmLocationObject&) = delete;
    dmLocationObject& operator=(const dmLocationObject&) = delete;
    virtual ~dmLocationObject();

    // An empty record of a kind; null for ObjectKind::Unknown.
    static std::unique_ptr<dmLocationObject> CreateByKind(ObjectKind kind);
    // One for an object of an equipment type; null when such things are not placed.
    static std::unique_ptr<dmLocationObject> CreateForEquipmentKind(EquipmentKind kind);

    // Takes over what the type record sets.
    virtual void ApplyTypeRecord();

    // Whether an upgrade of a class is on board and works, and switching all of that class on or off. Only
    // ships have upgrades; scripts cloak other objects, too.
    virtual bool HasUpgrade(std::string_view upgradeClass) const {
        return IsCloaked && upgradeClass == "Stealth";
    }
    virtual void SetUpgrade(std::string_view upgradeClass, bool works) {
        if (upgradeClass == "Stealth")
            IsCloaked = works;
    }

    // Each upgrade can be asked for and switched by keys, missions and tests.
    bool HasStealth() const { return HasUpgrade("Stealth"); }
    void SetStealth(bool works) { SetUpgrade("Stealth", works); }
    bool HasGeoScanner() const { return HasUpgrade("GeoScanner"); }
    void SetGeoScanner(bool works) { SetUpgrade("GeoScanner", works); }
    bool HasIonParachute() const { return HasUpgrade("IonParachute"); }
    void SetIonParachute(bool works) { SetUpgrade("IonParachute", works); }
    bool HasSuperBooster() const { return HasUpgrade("SuperBooster"); }
    void SetSuperBooster(bool works) { SetUpgrade("SuperBooster", works); }
    bool HasSuperRadar() const { return HasUpgrade("SuperRadar"); }
    void SetSuperRadar(bool works) { SetUpgrade("SuperRadar", works); }
    bool HasSuperArmor() const { return HasUpgrade("SuperArmor"); }
    void SetSuperArmor(bool works) { SetUpgrade("SuperArmor", works); }
    bool HasSuperShield() const { return HasUpgrade("SuperShield"); }
    void SetSuperShield(bool works) { SetUpgrade("SuperShield", works); }
    bool HasSuperWeapon() const { return HasUpgrade("SuperWeapon"); }
    void SetSuperWeapon(bool works) { SetUpgrade("SuperWeapon", works); }
    bool HasFuelTanks() const { return HasUpgrade("FuelTanks"); }
    void SetFuelTanks(bool works) { SetUpgrade("FuelTanks", works); }

    // The player's marks.
    void SetSelected() { flags |= Selected; }
    void SetSelectedBold() { flags |= SelectedBold; }
    void SetEnding() { // it leaves the world in a moment, and saved games at once
        ClearSelected();
        NeedSave = 0;
        flags |= Ending;
    }
    void ClearSelected() { flags &= ~(Selected | SelectedBold); }

    // The place of the system in the world, of the location in its system and of the object among those of
    // its kind in the location; -1 where it isn't found.
    void GetIndexPath(int* system, int* location, int* index) const;

    // How far it is from the centre of its location, whatever Altitude counts from.
    double CentreDistance() const;
    TVector<double> CentrePosition() const;

    dmLocation* location = nullptr;
    std::uint32_t flags = 0;
    dmEquipmentInfo* typeRecord = nullptr;
    dmLocation::BasePoint* basePoint = nullptr; // where it was placed
    TVector<double> position;                   // of the live object when it was last saved
    Events* events = nullptr;
    int Hostility = Neutral;
    const ObjectKind kind;
    N5String Name;
    N5String Brand; // shown to the player
    N5String Text;
    N5String Model; // an equipment type or a file
    N5String MapTextureName;
    double Latitude = 0; // radians
    double Longitude = 0;
    double Altitude = 0; // metres: from the ground when OnGround is set, else from the location's centre
    int OnGround = 0;
    int AsteroidIndex = -1; // the asteroid it belongs to
    float Shield = 0;
    bool IsCloaked = false; // never set for ships, which have a state of their own for it
    int NeedSave = 1;
    int ShowInHud = 1;
    int ShowHudType = 1;
    float LoadDistance = UsualLoadDistance; // kilometres
    N5mQuaternion Orientation;
};

// Kinds that add nothing.
class dmLandscapeObject : public dmLocationObject {
public:
    dmLandscapeObject()
        : dmLocationObject(ObjectKind::LandscapeObject) {}
};

class dmSmokingObject : public dmLocationObject {
public:
    dmSmokingObject()
        : dmLocationObject(ObjectKind::SmokingObject) {}
};
