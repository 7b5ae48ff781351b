/*
 * Checks the part names in an ini file against the nodes of the model and logs those without a
 * node.
 */
#include "objects/named_parts.h"

#include "engine/core/ini_cache.h"
#include "engine/render/node.h"

#include <string>

void NoteMissingParts(N5tNode& model, const N5String& file, std::span<const PartKey> keys) {
    for (const PartKey& wanted : keys)
        for (const std::string& key : IniListKeys(file, wanted.section)) {
            std::string word = key, part;
            // Digits go wherever they stand, so "Node12Model3" is compared as "NodeModel". An
            // empty value is no mistake.
            std::erase_if(word, [](char letter) { return letter >= '0' && letter <= '9'; });
            if (IsSameWord(word, wanted.key) && IniGetString(part, file, wanted.section, key) &&
                !part.empty() && !model.FindByName(part.c_str()))
                IniNoteMistake(file, wanted.section, key, "names no part of the model");
        }
}
