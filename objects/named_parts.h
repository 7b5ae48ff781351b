#pragma once

#include "engine/core/text.h"

#include <span>

class N5tNode;

// A key of an ini file that names a part of the model, without the numbers in it: "NodeModel" is also
// "Node2Model".
struct PartKey {
    const char* section;
    const char* key;
};

// The log tells of parts that the model lacks.
void NoteMissingParts(N5tNode& model, const N5String& file, std::span<const PartKey> keys);
