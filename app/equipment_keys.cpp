/*
 * Turns key presses into actions of the player's ship and answers with a pager text when one isn't
 * possible. All of them use game.playerShip without a test, so the caller must know that there is
 * a ship. Some ask first whether the thing is on board; others simply try and judge by what came
 * of it. The geological scanner is the special case, as it also depends on the place and the
 * height.
 */
#include "app/equipment_keys.h"

#include "app/game_app.h"
#include "objects/location.h"
#include "player/on_board_computer.h"
#include "player/ship_tarn.h"
#include "world/item.h"
#include "world/location.h"
#include "world/ship.h"

void ToggleShield(GameApp& game) {
    ShipTarn& ship = *game.playerShip;
    const bool wasOn = ship.IsShieldOn();
    ship.SetShieldOn(!wasOn);
    // The ship may refuse, which shows only in the shield still being off after it was switched
    // on. Switching off gets no answer.
    if (!wasOn && !ship.IsShieldOn())
        ship.Answer("pager_no_shield");
}

// The return inside the loop toggles once, however many such items there are, and skips the answer
// at the end. A ship without a record counts as one without the item.
void ToggleStealth(GameApp& game) {
    ShipTarn& ship = *game.playerShip;
    if (const dmShip* record = ship.GetShipRecord())
        for (const dmItem& item : record->Upgrades)
            if (item.typeRecord && item.typeRecord->Name == "Stealth")
                return ship.SetStealth(!ship.IsStealthed());
    ship.Answer("pager_no_stealth");
}

void ToggleLandingGear(GameApp& game) {
    if (!game.playerShip->IsSystemWorking(ShassiSystem))
        game.playerShip->Answer("pager_broken_gear");
    game.playerShip->ToggleLandingGear();
}

void PutOutFires(GameApp& game) {
    if (!game.playerShip->HasBurningFire())
        game.playerShip->Answer("pager_no_fire");
    game.playerShip->PutOutFires();
}

void FireDecoy(GameApp& game) {
    // The question is also the deed: the decoy is fired here, and false means that none was.
    if (!game.playerShip->triggers.FireCounterMissile())
        game.playerShip->Answer("pager_no_decoys");
}

void TakeNextTurret(GameApp& game) {
    if (!game.playerShip->views.NextTower())
        game.playerShip->Answer("pager_no_turrets");
}

void SwitchRadarRange(GameApp& game) {
    const dmShip* const record = game.playerShip->GetShipRecord();
    // A missing record is treated like a missing long-range radar.
    if (record && record->HasSuperRadar())
        game.playerShip->NextRadarRange();
    else
        game.playerShip->Answer("pager_no_long_radar");
}

// ---- What lies in the ground is seen from above only.

// False when there is none on board.
static bool SwitchScanner(dmLocationObject& record, bool on) {
    // There is no direct question for the device: a switch that doesn't take shows that it is
    // absent.
    record.SetGeoScanner(on);
    return record.HasGeoScanner() == on;
}

void ToggleGeoScanner(GameApp& game) {
    constexpr float lowest = 500; // metres
    const ShipTarn& ship = *game.playerShip;
    dmLocationObject* const record = ship.GetDescription();
    const dmLocation* const location = record ? record->location : nullptr;
    if (!location)
        return;
    const bool wasOn = record->HasGeoScanner();
    // Switched before the height is looked at, so that a ship without a scanner hears that reason
    // first. The refusal below then has to put the old state back.
    if (!SwitchScanner(*record, !wasOn))
        return ship.Answer("pager_no_scanner");
    // Exactly 500 passes, 499 doesn't; over an asteroid any height will do.
    if (location->kind != LocationKind::Asteroid && ship.altitude < lowest) {
        record->SetGeoScanner(wasOn);
        ship.Answer("pager_scanner_cannot_enable");
        return game.PlayRefusal();
    }
    // The condition holds as long as the scanner is still in the state just chosen; another press
    // before the words are spoken makes it false.
    ship.Say(wasOn ? OnBoardComputer::ScannerOff : OnBoardComputer::ScannerOn,
             [record, wasOn] { return record->HasGeoScanner() != wasOn; });
    game.groundView.mode = 0;
}

static void ExplainDepth(const GameApp& game) {
    dmLocationObject* const record = game.playerShip->GetDescription();
    if (record && !record->HasGeoScanner()) {
        // Switches on merely to learn whether there is a scanner. It was off when this branch was
        // entered, so switching off again restores it.
        const bool isOnBoard = SwitchScanner(*record, true);
        SwitchScanner(*record, false);
        game.playerShip->Answer(isOnBoard ? "pager_scanner_off" : "pager_no_scanner");
    } else if (game.starSystem && game.starSystem->DetailLevel(game.camera.worldPosition) == 0)
        game.playerShip->Answer("pager_scanner_high");
}

// The explanation comes first, since it judges the state before the change; the view mode then
// changes whatever was answered.
void LookDeeper(GameApp& game) {
    ExplainDepth(game);
    game.SetNextViewMode();
}

void LookLessDeep(GameApp& game) {
    ExplainDepth(game);
    game.SetPreviousViewMode();
}
