#pragma once

#include "engine/core/text.h"
#include "engine/script/handle.h"

#include <span>
#include <vector>

class Storage;

// One line: what is read, and what is heard and seen with it. Each may be empty.
struct SpokenLine {
    N5String text, sound, video;

    float GetReadingTime() const; // seconds
};

// What somebody can say. Each phrase has a key and several ways of saying it, one of which is taken by
// chance. Scripts give them as a table:
//
//     { 'greet' => { { 'Hello.', 'hello.ogg' }, { 0.2, 'You again?' } },
//       'price' => { 'parameters' => 1, { 'That makes %0.' } } }
class Phrases {
public:
    // Of equal keys the first counts.
    void Add(const N5cHandle& table);

    // Empty when the key is unknown. "%0" to "%9" are the parameters.
    SpokenLine Choose(const N5String& key, std::span<const N5String> parameters) const;

    void Store(Storage& storage) const; // the table; nothing without phrases

private:
    struct Variant {
        SpokenLine line;
        float weight;
    };
    struct Phrase {
        N5String key;
        int parameters = 0;
        std::vector<Variant> variants{};
    };
    std::vector<Phrase> phrases;
};
