/*
 * Splits a semantic such as "texcoord2" into name and trailing number, and finds the usage by the
 * name's place in a table.
 */
#include "platform/graphics/semantic.h"

#include <algorithm>
#include <iterator>

namespace graphics {

namespace {

// In the order of their numbers.
constexpr std::string_view usages[] = {"position", "blendweight", "blendindices", "normal",     "psize",
                                       "texcoord", "tangent",     "binormal",     "tessfactor", "positiont",
                                       "color",    "fog",         "depth",        "sample"};

} // namespace

Semantic ReadSemantic(std::string_view text) {
    // Text of digits alone gives npos, and npos + 1 wraps to 0, so the name is empty.
    const std::size_t digits = text.find_last_not_of("0123456789") + 1;
    Semantic semantic = {text.substr(0, digits), 0};
    // Capping at every digit keeps long numbers from overflowing the int.
    for (const char digit : text.substr(digits))
        semantic.number = std::min(semantic.number * 10 + digit - '0', 255);
    return semantic;
}

bool FindUsage(std::string_view text, VertexInput& input) {
    const Semantic semantic = ReadSemantic(text);
    const auto found = std::find(std::begin(usages), std::end(usages), semantic.name);
    // Written even when the result is false; an unknown name leaves 14.
    input.usage = std::uint8_t(found - std::begin(usages));
    input.usageIndex = std::uint8_t(semantic.number);
    return found != std::end(usages) && semantic.number < 16;
}

} // namespace graphics
