#pragma once

#include "ai/ai_ship_task.h"
#include "ai/helm.h"
#include "ai/pilot_levels.h"
#include "ai/throttle_pair.h"

#include <memory>
#include <vector>

class AutoLanding;
class LiveObject;
class N5cHandle;

// The pilot of a ship. His tasks fly it, the most urgent ones first. The player's ship has one too: the
// autopilot.
class AIShip : public AIShipTaskEvents {
public:
    explicit AIShip(Ship& ship)
        : ship(ship) {}
    ~AIShip();
    AIShip(const AIShip&) = delete;
    AIShip& operator=(const AIShip&) = delete;

    // ---- Tasks

    int GetTaskCount() const { return static_cast<int>(tasks.size()); }
    AIShipTask* GetTask(int index) const;          // null for a bad index
    bool IsIdle() const;                           // he only looks out
    int AddTask(std::unique_ptr<AIShipTask> task); // gives its index, -1 when the ship refuses it
    int AddTask(std::string_view name, AIShipTaskEvents* listener = nullptr); // the log names one that isn't
    void ClearTasks();
    void EndTasks(); // as if they were done: the player's ship comes to rest
    void
    LoadTasks(AIShipTaskEvents* listener = nullptr); // those of the ship's record, in place of all others
    void SaveTasks();                                // into the ship's record
    void CancelAllTasks();                           // the record's, too
    bool LiesReady();                                // to fly on; until then the ship turns to lie so
    bool HasActiveRefusableTask() const;             // a reflex has the ship
    bool RefusesTask(std::string_view name) const;   // the type of ship never does that

    // The last task has ended, and nobody has taken the throttle since: the ship brakes.
    void ClearListChanged() { listChanged = false; }

    // ---- Orders of the player. All others are cancelled; false when the autopilot doesn't work.

    bool FlyToPoint(const TVector<double>& point);
    bool StartFollow(const LiveObject& target);
    bool StartApproach(const LiveObject& target); // docks, lands or flies in, whatever can be done there
    bool HasLandBelow() const;                    // it flies so low that it may mean that
    bool StartLandingBelow();
    bool MayJoinWingOf(const Ship& leader) const; // he leads one of the same side
    bool JoinWingOf(const Ship& leader);

    // Lands, hovers or lowers the ship where it is; once more changes between the first two. False where that
    // can't be done.
    enum class LandingFault { None, TooHigh, TooFast, WithoutAir };
    LandingFault FindLandingFault() const; // why it can't land here by itself
    bool StartAutoLanding();
    AutoLanding* FindAutoLanding() const; // null while there is none
    void EndAutoLanding();                // also while it only hovers

    // ---- Engines. For tasks: a forward engine waits for a moment after the brake.

    void RequestEngine(int channel, bool on);
    void SetEngineOn(int channel, bool on); // for this frame
    void Decelerate(bool orbital);          // by this pair of engines; both do
    void Decelerate();

    // ---- Called by the ship

    void Update();
    void OnHit();

    // ---- How good he is

    int GetLevel() const { return level; }
    void SetLevel(int newLevel);
    const PilotLevel& GetLevelData() const;

    Ship& ship;
    Helm helm{ship};

private:
    void OnTaskFinished(AIShipTask& task) override;

    ThrottlePair& GetThrottle(bool orbital) { return orbital ? orbitalThrottle : planetaryThrottle; }
    bool MayTurnOn(int channel);
    void ReleaseEngines();
    bool IsAutopilotWorking() const;
    bool StartOrder(const char* type, const N5cHandle& parameters);

    // ---- Steps of a frame
    bool StartQueued(); // the next list of tasks that waits in the record; false without one
    void DropCompletedTasks();
    bool ComesToRest();
    void StepTasks(float time);
    void HeedAir();
    void BrakeWhenIdle();
    void ShootAtMeteors();

    std::unique_ptr<AIShipTask> TakeTask(std::size_t index);
    void FinishAll();

    std::vector<std::unique_ptr<AIShipTask>> tasks;
    bool listChanged = false;
    bool isNew = true; // the tasks that it comes with are no news

    ThrottlePair orbitalThrottle, planetaryThrottle;
    float comesToRestFor = 0; // seconds

    int level = 3;
    float hitAnswerInterval = 0; // seconds from one answer to hits to the next
    double lastHitAnswer = 0;    // in game time
};
