/*
 * Turns formations into names and back, and works out where each member belongs in the leader's
 * frame. GetOffset depends on the formation in force, on the spacing and, for Wall and Carpet, on
 * the number of places, so offsets must be asked for again when one of these changes.
 */
#include "ai/wing.h"

#include "platform/log.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace {

// In the order of the enum, whose values are the indices here.
constexpr const char* Names[] = {"none", "line",   "claw",    "cross",  "wing",
                                 "wall", "carpet", "revwing", "chaotic"};

constexpr N5mVector Chaos[] = {
    {-0.0548f, 1.8743f, -1.3556f},  {1.5285f, 1.1062f, 1.2876f},   {-0.9106f, 2.408f, 1.2876f},
    {2.5371f, 1.1062f, -1.3556f},   {-2.3005f, 0.7755f, -0.6377f}, {1.2129f, -1.0144f, -0.6377f},
    {-1.4245f, -0.7143f, -1.3502f}, {-1.4245f, -0.7143f, 1.9902f}, {-3.1415f, 0.9762f, 1.2657f},
};

} // namespace

const char* Wing::GetFormationName(Formation formation) { return Names[formation]; }

Wing::Formation Wing::FindFormation(std::string_view name) {
    const N5String wanted(name);
    for (std::size_t i = 0; i < std::size(Names); ++i)
        if (wanted.CompareCString(Names[i]) == 0)
            return static_cast<Formation>(i);
    // An empty name gives None without a line in the log.
    if (!name.empty())
        Log("There is no formation called '%s'", wanted.CharPtr());
    return None;
}

N5mVector Wing::GetOffset(int member) const {
    // With a spacing of 30 a step is 45 metres: in a Line, members 0, 1 and 2 get x = -45, 45 and
    // -90.
    const float step = 1.5f * spacing;
    const float side = member % 2 == 0 ? -1 : 1, pair = static_cast<float>(member / 2 + 1);
    const float ring = static_cast<float>(member / 4 + 1); // of four, one in each corner
    const float cornerX = member % 4 == 0 || member % 4 == 3 ? ring : -ring;
    const float cornerY = member % 4 < 2 ? ring : -ring;
    // The leader's place counts, too: nine places give 3. Below, member + 1 leaves cell 0, 0 to
    // him, so member 2 gets column 3 / 3 = 1 and row 3 % 3 = 0. Without the lower bound an empty
    // wing would divide by zero.
    const int columns = std::max(static_cast<int>(std::sqrt(members.size())), 1);
    const auto column = static_cast<float>((member + 1) / columns),
               row = static_cast<float>((member + 1) % columns);
    const float diagonal = step / std::sqrt(2.0f);
    switch (formation) {
    case None:
        break;
    case Line:
        return {side * pair * step, 0, 0};
    // The length of (1, 1, -1) is the root of three, so the first ring is exactly one step from
    // the leader.
    case Claw:
        return N5mVector{cornerX, cornerY, -ring} * (step / std::sqrt(3.0f));
    case Cross:
        return N5mVector{cornerX, cornerY, 0} * diagonal;
    case Vee:
        return N5mVector{side * pair, 0, -pair} * diagonal;
    case Wall:
        return N5mVector{column, row, 0} * (2 * step);
    case Carpet:
        return N5mVector{column, 0, row} * (3 * step);
    case ReverseVee:
        return N5mVector{side * pair, 0, pair} * diagonal;
    case Chaotic:
        return member < static_cast<int>(std::size(Chaos))
                   ? Chaos[member] * step
                   : N5mVector{0, 0, 4.5f * static_cast<float>(member) * spacing};
    }
    return {};
}
