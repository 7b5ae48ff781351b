/*
 * Gathers the marks of the HUD and writes its numbers. AddSquare and AddArrow join a new mark to
 * the first one in the list that it belongs with, or append it, so the result depends on the order
 * in which marks are added. The texts for distance and height go through HudDisplayScale, which
 * stretches large values, and GetShownSpeed stretches the speed to match.
 */
#include "player/marks.h"

#include "engine/core/string_table.h"
#include "objects/object_reference.h"
#include "objects/physics/body_frame.h"
#include "player/ship_tarn.h"
#include "world/equipment.h"
#include "world/selection.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

std::string_view GetHudType(const Mark& mark) {
    return mark.type ? mark.type->HUDType.View() : std::string_view();
}

void TakeSelection(Mark& mark, const Mark& added) {
    ++mark.count;
    mark.marked |= added.marked;
    mark.selected |= added.selected;
}

// The middle and the length of both together.
void Unite(float& middle, float& length, float otherMiddle, float otherLength) {
    const float from = std::min(middle - length / 2, otherMiddle - otherLength / 2),
                to = std::max(middle + length / 2, otherMiddle + otherLength / 2);
    middle = (from + to) / 2;
    length = to - from;
}

bool AreAlike(const Mark& mark, const Mark& added) {
    return !mark.StandsAlone() && !added.StandsAlone() && mark.side == added.side &&
           mark.sort == added.sort && mark.marked == added.marked;
}

bool BelongTogether(const Square& square, const Square& added) {
    if (!AreAlike(square, added))
        return false;
    // Closer than half their average size on both axes: two squares 0.2 wide must have their
    // middles less than 0.1 apart.
    if (std::abs(square.x - added.x) >= (square.width + added.width) * 0.25f ||
        std::abs(square.y - added.y) >= (square.height + added.height) * 0.25f)
        return false;
    // The limit is a tenth of the added one's distance, so far objects join more easily than near
    // ones.
    if (std::abs(square.GetDistance() - added.GetDistance()) >= 0.1f * added.GetDistance())
        return false;
    return !square.type || !added.type || square.type->Builder == added.type->Builder;
}

bool BelongTogether(const Arrow& arrow, const Arrow& added) {
    if (!AreAlike(arrow, added))
        return false;
    const float cosine = WithLength(arrow.way, 1).DotWith(WithLength(added.way, 1));
    // Rounding can push the cosine just past 1, where acos has no value, hence the clamp. The
    // limit is 11.25 degrees.
    return std::acos(std::clamp(cosine, -1.0f, 1.0f)) < std::numbers::pi_v<float> / 16 &&
           (!arrow.type || !added.type || GetHudType(arrow) == GetHudType(added));
}

} // namespace

float GetFrameSize(const ScreenView& view, float radius, float depth) {
    constexpr float least = 0.06f;
    // The depth is kept off zero for the division, and its sign is dropped, so what lies behind
    // gets a size too.
    return std::max(radius * view.projection.x.x / std::max(std::abs(depth), 0.001f), least);
}

void AddSquare(std::vector<Square>& squares, const Square& added) {
    const auto found =
        std::ranges::find_if(squares, [&](const Square& square) { return BelongTogether(square, added); });
    if (found == squares.end()) {
        squares.push_back(added);
        return;
    }
    // Once two types differ this stays false, whatever is added later. The type itself remains
    // that of the first mark.
    found->showsType &= GetHudType(*found) == GetHudType(added);
    Unite(found->x, found->width, added.x, added.width);
    Unite(found->y, found->height, added.y, added.height);
    // Sum and count must grow together, the count in TakeSelection.
    found->distanceSum += added.distanceSum;
    TakeSelection(*found, added);
}

void AddArrow(std::vector<Arrow>& arrows, const Arrow& added) {
    const auto found =
        std::ranges::find_if(arrows, [&](const Arrow& arrow) { return BelongTogether(arrow, added); });
    if (found == arrows.end()) {
        arrows.push_back(added);
        return;
    }
    // A joined arrow tells the distance of its nearest object.
    found->distance = std::min(found->distance, added.distance);
    TakeSelection(*found, added);
}

// ---- Texts

UnitTexts::UnitTexts()
    : metres(Localise("hud_length_m"))
    , kilometres(Localise("hud_length_km"))
    , metresPerSecond(Localise("hud_speed_m_per_sec"))
    , kilometresPerSecond(Localise("hud_speed_km_per_sec"))
    , pieces(Localise("hud_pcs"))
    , destroyed(Localise("hud_system_destroyed"))
    , farSide(Localise("hud_part_far_side")) {}

float HudDisplayScale(float value) {
    constexpr float near = 100000, far = 1000000;
    // Between the limits the factor grows evenly from 1 to 10, so there is no jump: 550000 is
    // halfway, has 5.5 and shows as 3025000.
    return value <= near ? value : value > far ? value * 10 : value * (1 + 9 * (value - near) / (far - near));
}

// Nobody fights as fast as he flies to where that matters.
float GetShownSpeed(const ShipTarn& ship) {
    const dmLocationObject* const selected = GetSelectedWorldObject();
    const LiveObject* const goal = selected ? FindObjectByDescription(*selected) : nullptr;
    const float away = goal                 ? (goal->GetPosition() - ship.GetPosition()).ToFloat().Length()
                       : ship.KnowsHeight() ? ship.altitude
                                            : 0;
    constexpr float step = 1000; // metres
    // How much the shown distance changes for each real metre: 1 near the goal, 10 far out. Only
    // the speed above what the engine reaches with its afterburner is stretched: at 3000 with a
    // fastest of 1000 and a growth of 10, 21000 is shown.
    const float growth = (HudDisplayScale(away + step) - HudDisplayScale(away)) / step;
    const float fastest = ship.GetEngine(FwdPlanetary).maximum * (1 + ship.GetAfterburnerMaximum());
    const float speed = ship.GetSpeed(), fight = std::min(speed, fastest);
    return fight + (speed - fight) * growth;
}

N5String FormatDistance(float metres, const UnitTexts& units) {
    const auto shown = static_cast<int>(HudDisplayScale(metres));
    if (metres < 1000)
        return N5String::Format("%d %s", shown, units.metres.CharPtr());
    if (metres < 10000)
        return N5String::Format("%.1f %s", shown / 100 * 0.1, units.kilometres.CharPtr());
    return N5String::Format("%d %s", shown / 1000, units.kilometres.CharPtr());
}

namespace {

N5String FormatWhole(int value, const N5String& unit, const N5String& thousands) {
    // From 10000 on it counts in thousands, also cut off: 12900 gives 12.
    return value < 10000 ? N5String::Format("%d %s", value, unit.CharPtr())
                         : N5String::Format("%d %s", value / 1000, thousands.CharPtr());
}

} // namespace

N5String FormatHeight(float metres, const UnitTexts& units) {
    return FormatWhole(static_cast<int>(HudDisplayScale(metres)), units.metres, units.kilometres);
}

N5String FormatSpeed(float metresPerSecond, const UnitTexts& units) {
    const auto shown = static_cast<int>(std::lround(metresPerSecond)); // or a steady 40 would flicker with 39
    return FormatWhole(shown, units.metresPerSecond, units.kilometresPerSecond);
}

std::uint8_t HudAlphaForDistance(float metres) {
    constexpr float near = 3000, far = 50000;
    if (metres < near)
        return 255;
    // Begins at 255, so there is no step at the near limit; 26500 metres is halfway and gives 191,
    // and beyond the far limit it stays at 127.
    return static_cast<std::uint8_t>((1 - std::min((metres - near) / (far - near), 1.0f)) * 128 + 127);
}
