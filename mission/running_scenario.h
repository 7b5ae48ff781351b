/*
 * Joins the game's Scenario interface to one Mission: short calls go straight to it, while those
 * that need several steps in order are defined elsewhere.
 */
#pragma once

#include "mission/mission.h"
#include "objects/scenario.h"

// The mission of a running game, as the rest of the game knows it.
class RunningScenario final : public Scenario {
public:
    explicit RunningScenario(RunningGame& game)
        : mission(game) {}

    void Update() override;
    void OnWorldChange() override;
    void LeaveLocation() override;
    bool LeadPlayerOn() override;
    // True from the moment a jump is set until LeadPlayerOn takes it out, whether or not that jump
    // then succeeds.
    bool IsPlayerSentOn() const override { return mission.pendingJump.has_value(); }
    void RegisterObject(Ship& ship) override { mission.objects.Register(ship); }
    void RemoveObject(dmLocationObject& record, bool destroyed) override {
        mission.objects.Remove(record, destroyed);
    }
    void OnPlayerShipDestroyed() override;
    void OnShipDestroyed(Ship& ship) override { mission.objects.OnShipDestroyed(ship); }
    void WriteSave(Storage& storage) override { mission.WriteSave(storage); }
    const Mission* GetMission() const override { return &mission; }
    const MeteorShower* GetMeteors() const override { return &mission.meteors; }
    N5String GetMissionTitle() const override { return mission.title; }

    void RenderShips(const ShipView& view, const ShipFilter& filter, bool farthestFirst, DWORD flags,
                     DrawExtra extra) override;
    void RenderPointSiluettes(const ShipView& view, const ShipFilter& filter, SilhouetteMarker& marker,
                              SilhouettePoints& points) override;

    // Held by value, so it lives exactly as long as the scenario. What GetMission and GetMeteors
    // return points into it and must not be kept longer.
    Mission mission;

private:
    // OnWorldChange sets it at its first call and nothing here resets it, so one scenario starts
    // its mission once.
    bool started = false; // the first location is no change
};
