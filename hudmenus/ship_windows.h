#pragma once

#include "hudmenus/menu_window.h"

#include <vector>

class Weapon;

// How the ship's systems are: armour and its energy, a row for each.
class ShipStateWindow final : public MenuDrawer {
public:
    explicit ShipStateWindow(FlightMenu& menu);
    void Refresh(float seconds) override;

private:
    struct Row {
        N5wProgressBar *energy, *armour;
        N5wText* broken;
    };
    std::vector<Row> rows;
    N5wProgressBar* heat;
};

// The chosen weapons by name, and all others as a small light for each.
class WeaponWindow final : public MenuWindow {
public:
    explicit WeaponWindow(FlightMenu& menu);
    bool OnCommand(int) override { return false; }
    void Refresh(float seconds) override;

private:
    enum Group { Guns, Launchers, Torpedoes, GroupCount };

    void AddSlots(Group group, const std::string& prefix, int count, const char* gapKey);
    Group FindGroup(const Weapon& weapon) const;
    void ShowTorpedoes(const Weapon& launcher) const;
    void ShowChosen(const Weapon* weapon, N5wText& name, N5wText& store) const;

    N5wText *primaryName, *primaryStore, *secondaryName, *secondaryStore;
    N5wProgressBar* readiness;
    std::vector<N5wTextureWindow*>
        slots[GroupCount]; // in the order in which they fill; some layouts lack a group
};
