#pragma once

class GameScene;
class Smoke;

// The smoke that all explosions over land share. The first user makes it, the last one ends it.
Smoke* AcquireMovingSmoke(GameScene& game);
void ReleaseMovingSmoke();
