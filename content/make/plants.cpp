/*
 * Builds a plant as a list of coloured dabs in space and paints it, without perspective, into a
 * rectangle of pixels. The methods that add wood, leaves or needles append to one list and draw
 * from one random generator, so the same seed with the same calls in the same order gives the same
 * plant. Painting only reads the list, so one plant can be painted from several sides; it needs at
 * least one dab.
 */
#include "content/make/plants.h"

#include <algorithm>
#include <cmath>

namespace {

N5mVector Stretch(const N5mVector& way, const N5mVector& size) {
    return {way.x * size.x, way.y * size.y, way.z * size.z};
}

} // namespace

// Height and angle are both drawn evenly, which spreads the directions evenly over the sphere. The
// circle at height up has the radius aside: 0.6 gives 0.8, so the length stays 1.
N5mVector Plant::Direction() {
    const float angle = 6.2832f * Chance(), up = 2 * Chance() - 1, aside = std::sqrt(1 - up * up);
    return {std::cos(angle) * aside, up, std::sin(angle) * aside};
}

void Plant::AddWood(const N5mVector& from, const N5mVector& to, float thickFrom, float thickTo,
                    const Colour& bark) {
    // Steps are no longer than the thinner radius (or 0.03), so the dabs overlap. Length 2 with
    // ends 0.5 and 0.25 gives 2 + 8 = 10 dabs. The 2 keeps count - 1 above zero.
    const int count =
        2 + static_cast<int>((to - from).Length() / std::max(std::min(thickFrom, thickTo), 0.03f));
    for (int i = 0; i < count; ++i) {
        const float part = static_cast<float>(i) / static_cast<float>(count - 1);
        dabs.push_back({from + (to - from) * part, std::lerp(thickFrom, thickTo, part),
                        bark * (0.75f + 0.4f * Chance())});
    }
}

void Plant::AddCrown(const N5mVector& middle, const N5mVector& half, int tufts, float leaf,
                     const Colour& leaves) {
    constexpr int leavesEach = 46;
    // Tufts shrink with the cube root of their number, so their volume together stays about the
    // same: 8 tufts get 1.35 times the smallest half axis, 64 get half of that.
    const float size = 1.35f * std::min({half.x, half.y, half.z}) / std::cbrt(static_cast<float>(tufts) / 8);
    for (int tuft = 0; tuft < tufts; ++tuft) {
        const N5mVector way = Direction();
        const float away = 0.45f + 0.4f * std::sqrt(Chance());
        const N5mVector centre = middle + Stretch(way, half) * away;
        // The lower side and the inside get less light.
        const float light = (0.72f + 0.26f * way.y) * (0.55f + 0.55f * away) * (0.88f + 0.24f * Chance());
        const float yellow = 0.14f * (Chance() - 0.5f);
        for (int i = 0; i < leavesEach; ++i) {
            const N5mVector out = Direction();
            const float bright = light * (0.86f + 0.30f * out.y) * (0.8f + 0.4f * Chance());
            Colour colour = leaves * bright;
            colour.r *= 1 + yellow;
            dabs.push_back({centre + out * (size * 0.5f * (0.55f + 0.5f * Chance())),
                            leaf * (0.7f + 0.6f * Chance()), colour});
        }
    }
}

void Plant::AddTiers(float low, float high, float reach, int tiers, const Colour& needles) {
    for (int tier = 0; tier < tiers; ++tier) {
        // Needs two tiers or more, because of the division by tiers - 1.
        const float up = static_cast<float>(tier) / static_cast<float>(tiers - 1),
                    from = std::lerp(low, high, up);
        const int branches = 9 - static_cast<int>(up * 4);
        const float turn = 6.2832f * Chance();
        for (int branch = 0; branch < branches; ++branch) {
            const float angle = turn + 6.2832f * (static_cast<float>(branch) + 0.5f * Chance()) /
                                           static_cast<float>(branches),
                        length = reach * std::pow(1 - 0.96f * up, 0.85f) * (0.68f + 0.28f * Chance()),
                        hangs = 0.9f * (high - low) / static_cast<float>(tiers) * Chance();
            const int count = 4 + static_cast<int>(length * 9);
            for (int i = 0; i < count; ++i) {
                const float out = (static_cast<float>(i) + Chance()) / static_cast<float>(count);
                const float wide = 0.30f * length * (1 - out) + 0.06f, aside = (2 * Chance() - 1) * wide;
                // Turns the point (out * length, aside) about the trunk, which stands at x = z =
                // 0. The droop grows with the square of out: a branch of length 2 sinks 0.17
                // halfway and 0.68 at its tip.
                const N5mVector place{std::cos(angle) * out * length - std::sin(angle) * aside,
                                      from - hangs - 0.34f * length * out * out - 0.5f * Chance() * wide,
                                      std::sin(angle) * out * length + std::cos(angle) * aside};
                const float light = (0.45f + 0.5f * out + 0.12f * up) * (0.75f + 0.45f * Chance());
                dabs.push_back({place, 0.11f + 0.09f * Chance(), needles * light});
            }
        }
    }
}

void Plant::AddBareCrown(const N5mVector& from, const N5mVector& way, float thick, int forks,
                         const Colour& bark) {
    const N5mVector to = from + way;
    AddWood(from, to, thick, thick * 0.6f, bark);
    // Each piece with forks left carries three more, so the number grows fast: forks = 4 makes 1 +
    // 3 + 9 + 27 + 81 = 121 pieces.
    for (int i = 0; forks > 0 && i < 3; ++i) {
        N5mVector next = way * 0.68f + Direction() * (0.48f * way.Length());
        next.y = std::abs(next.y);
        AddBareCrown(from + way * (0.55f + 0.45f * Chance()), next, thick * 0.55f, forks - 1, bark);
    }
}

void Plant::Paint(const View& view, const Part& part) const {
    std::vector<std::pair<float, const Dab*>> order;
    for (const Dab& dab : dabs)
        order.emplace_back(dab.place.DotWith(view.front), &dab);
    // From the farthest to the nearest, as front points towards the painter, so that near dabs
    // cover far ones. Dabs of equal depth keep the order of the list, since their pointers are
    // compared next.
    std::ranges::sort(order);
    const float back = order.front().first, deep = std::max(order.back().first - back, 0.01f);
    const float scaleX = static_cast<float>(part.width) / view.width,
                scaleY = static_cast<float>(part.height) / view.height;
    const auto at = [&](int x, int y) -> Colour& {
        return part.pixels[static_cast<std::size_t>((part.low + y) * part.stride + part.left + x)];
    };
    // What is not seen has the plant's colours, too: from far away they run into the others.
    Colour mean{0, 0, 0, 0};
    // Alpha is left out and stays 0, so the background is coloured but empty.
    for (const Dab& dab : dabs)
        for (const auto channel : {&Colour::r, &Colour::g, &Colour::b})
            mean.*channel += dab.colour.*channel / static_cast<float>(dabs.size());
    for (int y = 0; y < part.height; ++y)
        for (int x = 0; x < part.width; ++x)
            at(x, y) = mean;
    for (const auto& [depth, dab] : order) {
        // At least 0.6 pixels, or thin twigs would slip between the pixel centres.
        const float x = (dab->place.DotWith(view.right) - view.left) * scaleX,
                    y = (dab->place.DotWith(view.up) - view.low) * scaleY,
                    wide = std::max(dab->radius * scaleX, 0.6f), high = std::max(dab->radius * scaleY, 0.6f);
        const Colour colour = dab->colour * (0.72f + 0.28f * (depth - back) / deep);
        // A margin stays free: the next picture begins there.
        for (int j = std::max(static_cast<int>(y - high - 1), 1);
             j <= std::min(static_cast<int>(y + high + 1), part.height - 2); ++j)
            for (int i = std::max(static_cast<int>(x - wide - 1), 1);
                 i <= std::min(static_cast<int>(x + wide + 1), part.width - 2); ++i) {
                const float away = std::hypot((static_cast<float>(i) + 0.5f - x) / wide,
                                              (static_cast<float>(j) + 0.5f - y) / high);
                // Softens the rim over one pixel: with a radius of 4, away = 0.875 gives 1, away =
                // 1 gives 0.5 and away = 1.125 gives 0.
                const float cover = std::clamp((1 - away) * std::min(wide, high) + 0.5f, 0.0f, 1.0f);
                Colour& pixel = at(i, j);
                // Worked out before Mix replaces the pixel. Two covers of 0.5 give 0.5, then 0.75.
                const float alpha = pixel.a + cover * (1 - pixel.a);
                pixel = Mix(pixel, colour, cover);
                pixel.a = alpha;
            }
    }
}
