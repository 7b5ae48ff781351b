#pragma once

#include "engine/core/matrix.h"

class N5tNode;

// Where a node holds a picture, in its model: the middle, and half of the width and height along X and Y. A
// group in which nothing stands says it by its axes. Of meshes it is the side with the largest triangle, as
// the pilot sees it, whose eyes are the model's origin: the picture lies on it.
N5mMatrix FindStand(N5tNode& node);
bool HasMeshes(const N5tNode& node); // it or what hangs below it; others are such groups

// Meshes can't turn: puts one into a group of its own, which turns about a place in it, from the foot of
// its box (-1) over the middle (0) up to the top (1). Gives that group, or the node itself when it can turn.
N5tNode* LetTurn(N5tNode* node, float height);
