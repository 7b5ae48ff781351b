#pragma once

#include "engine/core/text.h"
#include "platform/log.h"

#include <vector>

// The types that can be made by name: objects, weapons, tasks, rooms. Each has a builder, which answers
// GetTypeName and has an operation that creates one. A look-up takes the first builder of the name.
enum class NameCase { Counts, Ignored };

template <class Builder, NameCase nameCase>
class TypeRegistry {
public:
    static constexpr std::size_t Limit = 100;

    // Builders stay for as long as the program runs. False, and a line in the log, when there is no room.
    bool Register(const Builder& builder) {
        if (builders.size() == Limit) {
            Log("%s: no room for another type", builder.GetTypeName());
            return false;
        }
        builders.push_back(&builder);
        return true;
    }

    const Builder* Find(std::string_view name) const {
        for (const Builder* builder : builders)
            if (IsName(builder->GetTypeName(), name))
                return builder;
        return nullptr;
    }

private:
    static bool IsName(const N5String& known, std::string_view name) {
        return nameCase == NameCase::Counts ? known == name
                                            : known.CompareCString(std::string(name).c_str()) == 0;
    }

    std::vector<const Builder*> builders;
};
