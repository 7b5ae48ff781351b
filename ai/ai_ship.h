#pragma once

#include "ai/ai_ship_task.h"

#include <memory>
#include <vector>

// The pilot of a ship. His tasks fly it, the most urgent ones first. The player's ship has one too: the
// autopilot.
class AIShip {
public:
    explicit AIShip(Ship& ship)
        : ship(ship) {}
    ~AIShip();
    AIShip(const AIShip&) = delete;
    AIShip& operator=(const AIShip&) = delete;

    // ---- Tasks

    int GetTaskCount() const { return static_cast<int>(tasks.size()); }
    AIShipTask* GetTask(int index) const;          // null for a bad index
    int AddTask(std::unique_ptr<AIShipTask> task); // gives its index, -1 when the ship refuses it
    void ClearTasks();
    void
    LoadTasks(AIShipTaskEvents* listener = nullptr); // those of the ship's record, in place of all others
    void SaveTasks();                                // into the ship's record

    // ---- Called by the ship

    void Update();
    void OnHit() {}

    int GetLevel() const { return level; } // how good he is
    void SetLevel(int newLevel) { level = newLevel; }

    Ship& ship;

private:
    void DropCompletedTasks();
    void StepTasks();

    std::vector<std::unique_ptr<AIShipTask>> tasks;
    int level = 3;
};
