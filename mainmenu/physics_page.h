/*
 * Declares the page that edits the global physics settings.
 */
#pragma once

#include "mainmenu/arrow_selector.h"
#include "mainmenu/page.h"

// How all ships fly.
class PhysicsPage final : public MenuPage {
public:
    PhysicsPage(Menu& menu, MenuKit& kit);
    bool OnCommand(int command) override;
    int GetWayBack() const override { return MenuCommand::CancelPhysics; }

private:
    void FillPhysicsPage();
    void ResetPhysicsPage();
    void SavePhysicsSettings();

    // These values are the selectors' indices, passed to Select and compared with GetIndex, so
    // their order must match the entries.
    enum FlightModel { Arcade, Simulator, BrakedSimulator };
    enum Levelling { NoLevelling, InAir, Everywhere };
    std::unique_ptr<ArrowSelector> flightModel, levelling;
    N5wCheckBox* holdLevel;
};
