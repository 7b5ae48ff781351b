#pragma once

class LiveObject;
class dmLocationObject;

// Enemies whom the player himself destroys are counted in globals that scripts and the results read, such as
// "NumberPlayerDestroyedEnemy" for ships, and "ThisMissionNumberPlayerDestroyedEnemy".
void CountVictory(const dmLocationObject& lost, const LiveObject* destroyer);
