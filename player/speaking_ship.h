#pragma once

#include "player/on_board_computer.h"
#include "ships/ship.h"

#include <functional>
#include <string_view>

class RunningGame;

// A ship whose computer says what happens to it.
class SpeakingShip : public Ship {
public:
    explicit SpeakingShip(RunningGame& game);

    RunningGame& app; // the whole game, not only the scene in which ships live

    using Message = OnBoardComputer::Message;

    bool CanSay(Message message) const; // it hasn't said so just now
    // What tells of a state isn't shown any more once that is over, or the ship has gone.
    using Condition = std::function<bool()>;
    void Say(Message message, const Condition& isTrue = {}) const; // many know their state
    void ShowOnPager(const char* textId, const Condition& isTrue = {}) const;
    void Answer(const char* textId) const;     // a key, which is done before anything else is read
    void ShowDanger(const char* textId) const; // at once, near the middle
    void ShowOf(const Exterior& station, const char* textId, const Condition& isTrue) const; // with its name
    void ShowWayOut(const char* textId, int action) const; // with the name of its key

    void OnNoTarget() override { Say(OnBoardComputer::NoTarget); }
    void OnTargetLocked() override { Say(OnBoardComputer::TargetLock); }
    void OnSnareShot() override { Say(OnBoardComputer::ShootSnare); }
    void OnPowerSystemFlat() override { Say(OnBoardComputer::PowerSystemFlat); }
    void OnPowerSystemCharge() override { Say(OnBoardComputer::PowerSystemCharge); }
    void OnPowerSystemLoaded() override { Say(OnBoardComputer::PowerSystemLoaded); }
    void OnStealthOn() override { Say(OnBoardComputer::StealthOn); }
    void OnStealthOff() override { Say(OnBoardComputer::StealthOff); }
    void OnShieldOn() override { Say(OnBoardComputer::ShieldOn); }
    void OnShieldOff() override { Say(OnBoardComputer::ShieldOff); }

    void OnAtmosphereEntered() override { Say(OnBoardComputer::AtmoEnter); }
    void OnDenseAtmosphereEntered() override { Say(OnBoardComputer::AtmoDenseEnter); }
    void OnOverheatDanger() override;
    void OnOverheating() override { Say(OnBoardComputer::Overheating); }
    void OnSoftContact() override { Say(OnBoardComputer::TakeOn); }
    void OnAttached() override { Say(OnBoardComputer::Planting); }
    void OnDetached() override { Say(OnBoardComputer::TakeOff); }
    void OnLandingGearDown() override { Say(OnBoardComputer::ShassiOn); }
    void OnLandingGearUp() override { Say(OnBoardComputer::ShassiOff); }

    void OnStationNear(const Exterior& station) override;
    void OnWayTaken(const Exterior& station) override;
    void OnWayFree(const Exterior& station) override;
    void OnDockingRefused(DockingFault fault) override;
    void OnDockingStarted() override;
    void OnDocked() override { Say(OnBoardComputer::Planting); }
    void OnWaitingInDock() override;
    void OnWaitingOnPad() override;

    void OnFireInEngines() override { Say(OnBoardComputer::FineInEngines); }
    void OnFireInCabin() override { Say(OnBoardComputer::FireInCabine); }
    void OnFireInFuelLine() override { Say(OnBoardComputer::FireInFuelLine); }
    void OnDamagePassed40() override { Say(OnBoardComputer::ContainmentCargoLost); }
    void OnDamagePassed80() override { Say(OnBoardComputer::ContainmentCabineLost); }
    void OnSystemDamaged(int system) override;
    void OnWeaponDamaged(const Weapon& weapon) override;

    void OnOrdersDone() override;
    void OnAutopilotEngaged() override;
    void OnAutopilotReleased() override;

private:
    Condition FindState(Message message) const;
    void AddToPager(std::string_view text, const Condition& isTrue) const;
    Condition WhileHere(const Condition& isTrue) const; // for those who may outlive the ship
    bool IsFreeToDock(const Exterior& station) const;

    double engagedAt = 0; // seconds of game time: the autopilot, by an order
};
