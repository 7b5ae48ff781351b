/*
 * Holds what changes on a live station or port: damage, targets, switches and, for stations,
 * thrust and a jump. The state structs hand their members to a visitor under fixed names, so one
 * list serves whatever the visitor does with them. The classes add that state to an interior, and
 * their ApplyTypeRecord sets the damage back to zero.
 */
#pragma once

#include "world/damage_node.h"
#include "world/interior.h"

struct dmStationState {
    // Bits that can be combined: both together are 3, which GetFilterText calls "all".
    enum Filter { Energetic = 1, Kinetic = 2 };

    // As scripts say it: "energetic", "kinetic", "all", or several of them. Other words are ignored.
    static int ParseFilter(std::string_view text);
    // Bits other than the two are masked off: 7 gives "all", as 3 does, and 4 gives an empty text.
    static const char* GetFilterText(int filter);

    int DefenceShield = 1;
    float Hull = 0; // damage
    TArray<DamageNode> DamageNodes;
    int WeaponsActive = 1;
    int GodsMode = 0;
    TArray<unsigned> SelectedSubsystems;
    float Thrust = 0;
    TArray<N5String> Targets;
    N5String JumpLocation;
    TVector<double> JumpPosition;
    int JumpOnGround = 0;
    // Both bits are set at first.
    int WeaponFilter = Energetic | Kinetic;

    template <class Self, class Visitor>
    static void Visit(Self& state, Visitor& visit) {
        auto& [DefenceShield, Hull, DamageNodes, WeaponsActive, GodsMode, SelectedSubsystems, Thrust, Targets,
               JumpLocation, JumpPosition, JumpOnGround, WeaponFilter] = state;
        // Switches that are kept in an int go through Flag; the bool ones of dmPortState are
        // visited plainly.
        visit.Flag("DefenceShield", DefenceShield);
        visit("Hull", Hull);
        visit("DamageNodes", DamageNodes);
        visit.Flag("WeaponsActive", WeaponsActive);
        visit.Flag("GodsMode", GodsMode);
        visit.Rare("SelectedSubsystems", SelectedSubsystems);
        visit("Thrust", Thrust);
        visit("Targets", Targets);
        visit.Rare("JumpLocation", JumpLocation);
        visit.Rare("JumpPosition", JumpPosition);
        visit.Flag("JumpOnGround", JumpOnGround);
        // It has a call of its own because scripts say the filter in words while the member holds
        // bits.
        visit.WeaponFilter("WeaponFilter", WeaponFilter);
    }
};

class dmStation : public dmInterior, public dmStationState, public dmExterior {
public:
    using DamageNode = ::DamageNode;
    dmStation()
        : dmInterior(ObjectKind::Station) {}

    void ApplyTypeRecord() override;
};

// A port has less to keep than a station: no thrust, no jump, no selected subsystems and no weapon
// filter.
struct dmPortState {
    bool DefenceShield = true;
    float Hull = 0; // damage
    TArray<DamageNode> DamageNodes;
    bool WeaponsActive = true;
    TArray<N5String> Targets;
    int GodsMode = 0;

    template <class Self, class Visitor>
    static void Visit(Self& state, Visitor& visit) {
        auto& [DefenceShield, Hull, DamageNodes, WeaponsActive, Targets, GodsMode] = state;
        visit("DefenceShield", DefenceShield);
        visit("Hull", Hull);
        visit("DamageNodes", DamageNodes);
        visit("WeaponsActive", WeaponsActive);
        visit("Targets", Targets);
        visit.Flag("GodsMode", GodsMode);
    }
};

class dmPort : public dmInterior, public dmPortState {
public:
    using DamageNode = ::DamageNode;

    dmPort()
        : dmInterior(ObjectKind::Port) {}

    void ApplyTypeRecord() override;
};
