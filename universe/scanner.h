#pragma once

#include "engine/render/node.h"

class GameScene;

// The player's ship can look for what lies in the ground: planets become maps of their heights, which get
// darker the deeper he looks, and everything else is flat.

float GetScannerLight(const GameScene& game); // 0 while the scanner is off
const DrawCallback& FlatMaterialPass();       // draws meshes without light and material
