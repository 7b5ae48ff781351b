/*
 * Makes the words that stand beside the marks on the screen and finds places where they can be
 * read. GetCaption collects the lines for one square and marks the parts it has named as captioned
 * in the shared list, so captions must be asked for in the order of that list. The functions for
 * places know nothing of squares: they take rectangles in parts of the screen and move the wanted
 * one until none of the others is covered. PlaceCaption chooses the side of a frame and leaves the
 * height to FindFreeTop, while FindFreeReach shortens a way that starts in the middle of the
 * screen.
 */
#include "hudmenus/captions.h"

#include "objects/live_object.h"
#include "player/surroundings.h"
#include "world/equipment.h"
#include "world/location_object.h"
#include "world/selection.h"

#include <algorithm>
#include <cmath>

namespace {

class Lines {
public:
    void Add(const N5String& line) {
        // Empty texts add no line, so callers may pass names that do not exist.
        if (!line.IsEmpty())
            text += (text.empty() ? "" : "\n") + std::string(line);
    }
    void AddPart(const Square& part, const UnitTexts& units) {
        Add(part.partName);
        if (part.destroyed)
            Add(units.destroyed);
    }
    std::string text;
};

// Position is not compared, only the object and the size: widths of 0.10 and 0.14 belong together,
// as 0.04 is less than half of 0.10, but 0.10 and 0.16 do not.
bool LiesOn(const Square& part, const Square& square) {
    return part.sort == Mark::ChosenPart && part.object == square.object &&
           std::abs(part.width - square.width) < std::min(part.width, square.width) / 2;
}

// From far away things that stand together are one spot, and their words would crowd it. The first ones are
// read.
bool IsNamedByAnother(const std::vector<Square>& squares, std::size_t index) {
    const Square& square = squares[index];
    // With widths of 0.04 and 0.05 the sizes are near enough (0.05 < 0.06), and the points must be
    // less than 0.02 apart.
    const auto isSameSpot = [&square](const Square& other) {
        const float smaller = std::min(other.width, square.width),
                    larger = std::max(other.width, square.width);
        return other.sort == Mark::WholeObject && larger < smaller * 1.5f &&
               std::hypot(other.x - square.x, other.y - square.y) < smaller / 2;
    };
    // An earlier square counts even if it got no caption itself, so in a chain of near ones a
    // later one may stay silent beside another silent one. The selected one is exempt.
    return square.sort == Mark::WholeObject && !square.selected &&
           std::any_of(squares.begin(), squares.begin() + static_cast<std::ptrdiff_t>(index), isSameSpot);
}

// Once for all parts that the hull hides.
bool IsFirstBehindHull(const std::vector<Square>& squares, std::size_t index) {
    const auto isHidden = [](const Square& square) {
        return square.sort == Mark::StationPart && square.turnedAway;
    };
    return isHidden(squares[index]) &&
           std::none_of(squares.begin(), squares.begin() + static_cast<std::ptrdiff_t>(index), isHidden);
}

// A name of its own, or that of its type. Without an object it is the point that is selected.
N5String GetObjectName(const Square& square) {
    if (const SelectedWorldPoint* point = GetSelectedWorldPoint(); point && square.selected)
        return point->name;
    const dmLocationObject* const record = square.object ? square.object->GetDescription() : nullptr;
    if (!record || square.IsPart())
        return {};
    const dmLocationObject* const named = FindNamesake(*record);
    // A brand belongs to a single object; a square that stands for several falls through to the
    // name of the type.
    if (named && !named->Brand.IsEmpty() && square.count == 1)
        return named->Brand;
    return square.type && record->ShowHudType && square.showsType ? square.type->HUDType : N5String();
}

} // namespace

N5String GetCaption(std::vector<Square>& squares, std::size_t index, int mode, const UnitTexts& units) {
    const Square& square = squares[index];
    if (square.captioned || IsNamedByAnother(squares, index))
        return {};
    Lines lines;
    // Modes are compared by their numbers, so the order of the enumerators decides which texts
    // each mode still has.
    if (mode <= Distances && square.sort != Mark::StationPart)
        lines.Add(FormatDistance(square.GetDistance(), units));
    if (mode < Frames) {
        if (square.count > 1)
            lines.Add(N5String::Format("%d %s", square.count, units.pieces.CharPtr()));
        lines.Add(GetObjectName(square));
        if (square.sort == Mark::ChosenPart)
            lines.AddPart(square, units);
        if (IsFirstBehindHull(squares, index)) {
            lines.Add(square.partName);
            lines.Add(units.farSide);
        }
        // Only later squares are searched, so parts must follow their object in the list. Once
        // captioned, they get an empty text when their own turn comes.
        for (std::size_t i = index + 1; square.sort == Mark::WholeObject && i < squares.size(); ++i)
            if (LiesOn(squares[i], square)) {
                lines.AddPart(squares[i], units);
                squares[i].captioned = true;
            }
    }
    if (mode == DebugTexts && square.object)
        lines.Add(square.object->GetDebugText({}));
    return lines.text;
}

float FindFreeTop(const CaptionPlace& wanted, const std::vector<CaptionPlace>& others) {
    const auto findTop = [&](bool below) {
        constexpr float rounding = 0.0001f;
        float top = wanted.top;
        const auto findCovered = [&] {
            return std::ranges::find_if(others, [&](const CaptionPlace& other) {
                return wanted.left < other.left + other.width && other.left < wanted.left + wanted.width &&
                       top < other.top + other.height && other.top < top + wanted.height;
            });
        };
        // Each jump passes the rectangle that was in the way, and it can't be met again in the
        // same direction, so the search ends. The comparisons are strict, so touching edges are
        // free; upwards a little is taken off, or a rounded sum could still overlap.
        for (auto other = findCovered(); other != others.end(); other = findCovered())
            top = below ? other->top + other->height : other->top - wanted.height - rounding;
        return top;
    };
    const float top = findTop(true);
    // At top 0.90 and height 0.08, another from 0.85 to 0.95 pushes it down to 0.95. That would
    // end at 1.03, so it goes up to 0.7699 instead.
    return top == wanted.top || top + wanted.height <= 1 ? top : findTop(false);
}

// Of a way along one axis: the part that ends before it meets the edge of what lies there.
static float EndBefore(float way, float low, float high) {
    constexpr float rounding = 0.999f;
    const float edge = way > 0 ? low : high;
    // A way of 0.4 towards an edge at 0.1 gives 0.25, less the rounding. An edge on the other
    // side, or no way at all along this axis, gives 0 and is not divided by.
    return edge * way > 0 ? edge / way * rounding : 0;
}

float FindFreeReach(float x, float y, float wanted, float width, float height,
                    const std::vector<CaptionPlace>& others) {
    float reach = wanted;
    for (bool isFree = false; !isFree;) {
        isFree = true;
        for (const CaptionPlace& other : others) {
            // The other rectangle grows by half the size of the moving thing on each side, which
            // can then be treated as a point, and is counted from the middle of the screen. A left
            // of 0.6 with both widths 0.1 becomes 0.05 to 0.25.
            const float left = other.left - width / 2 - 0.5f, top = other.top - height / 2 - 0.5f,
                        right = left + other.width + width, bottom = top + other.height + height;
            const bool covers =
                x * reach > left && x * reach < right && y * reach > top && y * reach < bottom;
            // The point is inside only when it is within both ranges, so the later of the two
            // entries is where it meets the rectangle.
            const float free = std::max(EndBefore(x, left, right), EndBefore(y, top, bottom));
            if (!covers || free <= 0) // what lies in the middle can't be avoided
                continue;
            reach = free;
            // The shorter way may end in one that was already passed, so all are tried again.
            isFree = false;
        }
    }
    return reach;
}

CaptionPlace PlaceCaption(const CaptionPlace& frame, float width, float height,
                          const std::vector<CaptionPlace>& others) {
    constexpr float space = 0.015f;
    // A frame that begins above the screen has the caption at its lower end: top -0.2 and height
    // 0.5 put a caption of 0.1 at 0.2. The inner maximum keeps the bounds of the clamp in order
    // when the text is higher than the screen.
    const float right = frame.left + frame.width + space, left = frame.left - space - width,
                y = std::clamp(frame.top < 0 ? frame.top + frame.height - height : frame.top, 0.0f,
                               std::max(1 - height, 0.0f));
    const auto findPlace = [&](float wanted) {
        const float x = std::clamp(wanted, 0.0f, std::max(1 - width, 0.0f));
        return CaptionPlace{x, FindFreeTop({x, y, width, height}, others), width, height};
    };
    const CaptionPlace place = findPlace(right + width > 1 && left >= 0 ? left : right);
    // An unchanged top comes back exactly as it was given, so comparing for equality tells whether
    // the caption had to move. The left side is taken only if it need not move there.
    if (place.top != y && left >= 0)
        if (const CaptionPlace other = findPlace(left); other.top == y)
            return other;
    return place;
}
