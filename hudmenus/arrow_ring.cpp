/*
 * Finds the place of an arrow for a direction, in two stages. Avoid works out for 96 directions
 * how far out an arrow may stand, and from this the stretches of the ring that are free; it does
 * so again only when the covers or the middle change. Find then moves the wanted direction into a
 * stretch, takes the distance from the table and checks it for the exact angle.
 */
#include "hudmenus/arrow_ring.h"

#include "windows/screen_quads.h"

#include <algorithm>
#include <cmath>
#include <numbers>

static constexpr float FullTurn = 2 * std::numbers::pi_v<float>;

float ArrowRing::GetBorder(float angle) const {
    // The border is a square in parts of the screen: with 0.4, an arrow at 45 degrees stands 0.4 /
    // 0.707 = 0.566 away, at (0.4, 0.4). The divisor is never below 0.707.
    return border / std::max(std::abs(std::cos(angle)), std::abs(std::sin(angle)));
}

float ArrowRing::FindReach(float angle, float wanted) const {
    const float x = std::cos(angle), y = std::sin(angle);
    const float found = FindFreeReach(x, y, wanted, size, size * ScreenQuads::Aspect, avoided);
    const float left = 0.5f + x * found - middle.left, top = 0.5f + y * found - middle.top;
    const bool isInMiddle = left > 0 && left < middle.width && top > 0 && top < middle.height;
    return isInMiddle ? 0 : found;
}

void ArrowRing::Avoid(const std::vector<CaptionPlace>& covers, const CaptionPlace& newMiddle) {
    if (covers == avoided && newMiddle == middle)
        return;
    avoided = covers;
    middle = newMiddle;
    for (int i = 0; i < Count; ++i) {
        const float angle = FullTurn * static_cast<float>(i) / Count;
        reach[static_cast<std::size_t>(i)] = FindReach(angle, GetBorder(angle));
    }
    FindStretches();
    Smooth();
}

// Whatever begins there, the arrow of somebody who flies evenly by comes to it in time.
void ArrowRing::Smooth() {
    constexpr float steep = 0.05f; // for a step: as much as the corners of the screen need
    // Count - 1 is a step backwards. Two rounds carry a limit across the place where the ring
    // closes.
    for (const int direction : {1, Count - 1})
        for (int i = 0, at = 0; i < 2 * Count; ++i) {
            const float before = reach[static_cast<std::size_t>(at)];
            at = (at + direction) % Count;
            float& next = reach[static_cast<std::size_t>(at)];
            // Beside a reach of 0.2 stand at most 0.25, then 0.3. A 0 stays 0 and limits nobody,
            // so the stretches found before remain right.
            if (before > 0)
                next = std::min(next, before + steep);
        }
}

void ArrowRing::FindStretches() {
    constexpr int least = 5; // steps: all arrows of both sides would lie on each other there
    stretches.clear();
    const auto isFree = [this](int step) { return reach[static_cast<std::size_t>(step % Count)] > 0; };
    int start = 0; // behind something that is covered
    while (start < Count && isFree(start))
        ++start;
    // With every step free there is nothing to shift. Otherwise the covered step at start also
    // ends the inner loop below.
    if (start == Count)
        return;
    for (int i = start; i < start + Count; ++i) {
        if (!isFree(i))
            continue;
        int end = i;
        while (isFree(end + 1))
            ++end;
        if (end - i + 1 >= least)
            stretches.push_back({static_cast<float>(i), static_cast<float>(end - i), 0, 0});
        i = end;
    }
    // Each gap is halved between its neighbours: from 30 to 50, both get 10. A single stretch is
    // its own neighbour, one round later.
    for (std::size_t i = 0; i < stretches.size(); ++i) {
        Stretch& next = stretches[(i + 1) % stretches.size()];
        const float end = stretches[i].begin + stretches[i].length,
                    begin = next.begin + (i + 1 == stretches.size() ? Count : 0);
        stretches[i].after = next.before = (begin - end) / 2;
    }
}

float ArrowRing::Shift(float step) const {
    for (const auto& [begin, length, before, after] : stretches) {
        // The two rounds keep fmod's argument positive, as step is at least -48 and begin at most
        // 96.
        const float all = before + length + after,
                    at = std::fmod(step - begin + before + 2 * Count, static_cast<float>(Count));
        if (at > all)
            continue;
        // The gap's half is squeezed together with the nearest part of the stretch. With begin 10,
        // length 20 and 10 on both sides, step 0 goes to 10, step 10 to 15, and step 20 stays.
        const float first = std::min(before, length / 2), last = std::min(after, length / 2);
        if (at < before + first)
            return begin + at * first / (before + first);
        if (all - at < after + last)
            return begin + length - (all - at) * last / (after + last);
        return step;
    }
    return step;
}

ArrowRing::Point ArrowRing::Find(float x, float y) const {
    const float step = Shift(std::atan2(y, x) / FullTurn * Count), before = std::floor(step),
                angle = step / Count * FullTurn, free = GetBorder(angle);
    const auto getReach = [&](float at) {
        return reach[static_cast<std::size_t>(static_cast<int>(at) + Count) % Count];
    };
    const float low = getReach(before), high = getReach(before + 1),
                smooth = high > 0 ? low + (high - low) * (step - before) : low;
    // Between two steps the straight line may lie beyond the border, hence the smaller one. The
    // table knows whole steps only, so the exact angle is tried again, at last from the border
    // itself.
    float away = FindReach(angle, std::min(smooth, free));
    if (away <= 0)
        away = FindReach(angle, free);
    if (away <= 0)
        away = free; // everything is covered
    return {std::cos(angle) * away, std::sin(angle) * away};
}
