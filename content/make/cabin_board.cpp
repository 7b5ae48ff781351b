/*
 * Paints the cockpit's metal, frames and leather as pairs of pictures, colours and bumps, and
 * turns pixel places on the board's facets into cockpit coordinates. The three facets share one
 * picture, each from its own `row` on, so painting and placing rely on the same pixels. A Metal
 * starts as scratched paint; its calls then change colours and heights together, each on top of
 * those before, so their order shows in the result. Write comes last and puts both layers into
 * files.
 */
#include "content/make/cabin_board.h"

#include "content/make/cabin_parts.h"
#include "content/make/lettering.h"
#include "content/make/painter.h"
#include "content/make/steps.h"

#include <algorithm>
#include <cmath>

// ---- Where it is

namespace {

constexpr float wingCosine = 0.866f, wingSine = 0.5f; // the outer facets are turned by 30 degrees
// The facets' pixel sizes must agree with these lengths at 1400 pixels per metre: 980 pixels are
// 0.7, twice halfMiddle, and 588 are the 0.42 of the wings. If one changes alone, the facets no
// longer meet.
constexpr float halfMiddle = 0.35f, boardTop = -0.275f, boardAway = 1.1f;
constexpr float descent = 0.718f, approach = 0.696f; // down the slope, towards the pilot

} // namespace

const BoardFacet boardMiddle{
    {-halfMiddle, boardTop, boardAway}, {1, 0, 0}, {0, -descent, -approach}, 980, 322, 0};
// From this corner, 0.42 along `right` ends at the middle facet's corner. `down` must stay at
// right angles to `right`: its products in x and z cancel out.
const BoardFacet boardLeft{{-halfMiddle - 0.42f * wingCosine, boardTop, boardAway - 0.42f * wingSine},
                           {wingCosine, 0, wingSine},
                           {approach * wingSine, -descent, -approach* wingCosine},
                           588,
                           322,
                           322};
const BoardFacet boardRight{{halfMiddle, boardTop, boardAway},
                            {wingCosine, 0, -wingSine},
                            {-approach * wingSine, -descent, -approach* wingCosine},
                            588,
                            322,
                            644};

N5mMatrix BoardFacet::FindPlace(float x, float y, float above) const {
    N5mMatrix place;
    place.x = right;
    place.y = down * -1;
    // The third axis comes from the other two, so they must be set first. It points away from the
    // pilot, which is why `above` is subtracted.
    place.x.Cross(place.z, place.y);
    // The radar's centre at 490, 140 on the middle facet is 0.35 to the right and 0.1 down the
    // slope: x = 0, y = -0.347, z = 1.030.
    place.t = corner + right * (x / PixelsPerMetre) + down * (y / PixelsPerMetre) - place.z * above;
    return place;
}

N5mVector BoardFacet::Find(float x, float y, float above) const { return FindPlace(x, y, above).t; }

// ---- What it looks like

namespace {

constexpr Colour paint{0.15f, 0.175f, 0.205f, 0.30f}, bareMetal{0.62f, 0.61f, 0.58f, 0.95f},
    darkGlass{0.010f, 0.018f, 0.024f, 0.5f};

// Colours and bumps of the same metal, in layers. Its picture's rows run from above to below.
class Metal {
public:
    explicit Metal(int size)
        : size(size)
        , colours(size)
        , heights(size)
        , dirt(Clouds(size, 8, 51))
        , grain(Clouds(size, 128, 52)) {
        for (int y = 0; y < size; ++y)
            for (int x = 0; x < size; ++x) {
                Colour& colour = colours.At(x, y);
                colour = paint * (0.78f + 0.3f * grain.At(x / 6, y) + 0.14f * dirt.At(x, y));
                colour.a = paint.a * (0.6f + 0.8f * dirt.At(x, y));
                // Dividing y by 9 stretches the grain down the picture, across the streaks that x
                // / 6 makes above. The dirt is read with x and y exchanged, so scratches don't
                // simply follow the shading.
                if (grain.At(x * 2, y / 9) * dirt.At(y, x) > 0.46f) // scratches
                    colour = Mix(colour, bareMetal, 0.35f);
            }
    }

    // What stands out is worn at its edges, and dirt gathers beside them.
    void Raise(const Region& region, float height, float wear = 1) {
        constexpr float around = 8;
        ForEach([&](int x, int y) {
            // A region is negative inside; the sign is turned so that `inside` grows inwards from
            // the edge, in pixels.
            const float inside = -region(static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f);
            if (inside < -around)
                return;
            heights.At(x, y) += height * Ramp(-1.5f, 1.5f, inside);
            Colour& colour = colours.At(x, y);
            if (inside < 0) {
                colour = colour * (0.45f + 0.55f * Ramp(0, -around, inside));
                return;
            }
            // Wear fades by 0.06 per pixel inwards. With dirt and grain both at 0.5 it is 0.38 at
            // the edge and gone some 6 pixels in; dirtier spots are rubbed further.
            const float rubbed = dirt.At(x, y) * 1.1f + grain.At(x, y) * 0.5f - 0.42f - 0.06f * inside;
            colour =
                Mix(colour, bareMetal * (0.75f + 0.5f * grain.At(x / 4, y)), wear * Ramp(0, 0.12f, rubbed));
        });
    }

    // Glass at the bottom of a rim of bare metal.
    void Sink(const Region& region) {
        // The region is the glass itself: the rim takes the 5 pixels around it and a shade the 6
        // beyond. Rim and glass replace the colour instead of mixing with it, so whatever was
        // painted there before is lost.
        constexpr float rim = 5;
        ForEach([&](int x, int y) {
            const float inside = -region(static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f);
            if (inside < -rim - 6)
                return;
            Colour& colour = colours.At(x, y);
            if (inside < -rim)
                colour = colour * (0.5f + 0.5f * Ramp(-rim, -rim - 6, inside));
            else if (inside < 0)
                colour = bareMetal * (0.45f + 0.35f * grain.At(x, y));
            else
                colour = Mix(darkGlass, darkGlass * 3, Ramp(14, 0, inside));
            // Added to the height already there, the rim stands 2.5 up and the glass lies at 2.5 -
            // 6 = -3.5.
            heights.At(x, y) += 2.5f * Ramp(-rim - 1, -rim + 1.5f, inside) - 6 * Ramp(-2, 1, inside);
        });
    }

    // So many rows that hands and boots have rubbed. They rise, or fall, by so much each.
    void Bevel(float top, float rows, float slope) {
        ForEach([&](int x, int y) {
            const float below = static_cast<float>(y) + 0.5f - top;
            // The clamp lets the rows below keep the bevel's whole height: 8 rows at slope 1 leave
            // what is beneath 8 higher, until another bevel takes it back.
            heights.At(x, y) += slope * std::clamp(below, 0.0f, rows);
            if (below < 0 || below > rows)
                return;
            const float worn = Ramp(0.25f, 0.5f, dirt.At(x, y) * 0.8f + grain.At(x, y / 4) * 0.25f);
            colours.At(x, y) = Mix(paint * 1.3f, bareMetal * (0.75f + 0.4f * grain.At(x / 4, y)), worn);
        });
    }

    void AddScrew(float x, float y) {
        // The head goes first: the slot then cuts 1.5 out of its 1.6 and darkens what Raise has
        // coloured.
        Raise(CircleRegion(x, y, 7), 1.6f, 0.9f);
        ForEach([&](int i, int j) {
            const float slot = LineRegion(x - 4, y - 2, x + 4, y + 2, 2.2f)(static_cast<float>(i) + 0.5f,
                                                                            static_cast<float>(j) + 0.5f);
            if (slot < 0) {
                heights.At(i, j) -= 1.5f;
                colours.At(i, j) = colours.At(i, j) * 0.3f;
            }
        });
    }

    void Write(const Path& folder, const std::string& name) {
        Picture turned(size);
        Heights turnedHeights(size);
        for (int y = 0; y < size; ++y)
            for (int x = 0; x < size; ++x) {
                // Rows are turned upside down, colours and heights alike, so that they still cover
                // each other. The heights are turned before their normals are taken; turning the
                // finished normals instead would leave their vertical slopes reversed.
                turned.At(x, size - 1 - y) = colours.At(x, y);
                turnedHeights.At(x, size - 1 - y) = heights.At(x, y) + 0.25f * grain.At(x / 3, y);
            }
        WriteBytes(folder / (name + ".txb"), TxbFile(TgaFile(turned)));
        WriteBytes(folder / (name + "_bumps.txb"), TxbFile(TgaFile(NormalsOf(turnedHeights))));
    }

private:
    template <class Do>
    void ForEach(Do act) {
        for (int y = 0; y < size; ++y)
            for (int x = 0; x < size; ++x)
                act(x, y);
    }

    // Must stay the first member: the layers after it are built from it, in the order of
    // declaration.
    const int size;
    Picture colours;
    Heights heights, dirt, grain;
};

Region Box(const BoardWell& well, float grow = 0, float cut = 14) {
    return BoxRegion(well.left - grow, well.top - grow, well.right + grow, well.bottom + grow, cut);
}

void PaintBoard(const Path& folder) {
    Metal metal(BoardFacet::PictureSize);
    // Facet pixels become picture pixels by adding the facet's row to y: the target's centre at
    // 128 lies at 322 + 128 = 450. The middle facet begins at row 0.
    const float left = boardLeft.row, right = boardRight.row;
    for (const BoardWell& plate : {BoardWell{8, 4, 350, 300}, BoardWell{630, 4, 972, 300}})
        metal.Raise(Box(plate, 0, 22), 2.5f);
    metal.Raise(CircleRegion(radarX, radarY, radarSize + 22), 3);
    metal.Raise(BoxRegion(14, left + 6, 574, left + 300, 26), 2.5f);
    metal.Raise(BoxRegion(14, right + 6, 574, right + 300, 26), 2.5f);
    // Wells come after plates, because Raise would paint wear over the glass.
    for (const BoardWell& well : {flightWell, gaugeWell})
        metal.Sink(Box(well));
    metal.Sink(CircleRegion(radarX, radarY, radarSize));
    metal.Sink(CircleRegion(targetX, left + targetY, targetSize));
    metal.Sink(CircleRegion(80, right + 72, dialSize));
    metal.Sink(CircleRegion(112, right + 184, dialSize));
    metal.Sink(
        BoxRegion(weaponWell.left, right + weaponWell.top, weaponWell.right, right + weaponWell.bottom, 14));
    for (const auto& [x, y] : {std::pair{80.0f, 284.0f},
                               {330.0f, 284.0f},
                               {650.0f, 284.0f},
                               {900.0f, 284.0f},
                               {40.0f, 50.0f},
                               {940.0f, 50.0f},
                               {290.0f, left + 22},
                               {530.0f, left + 22},
                               {530.0f, left + 240},
                               {290.0f, left + 240},
                               {166.0f, right + 70},
                               {330.0f, right + 70},
                               {540.0f, right + 30}})
        metal.AddScrew(x, y);
    metal.Write(folder, "cabin_board");
}

// What frames and rims are made of: paint, and metal where hands and boots have been.
void PaintFrames(const Path& folder) {
    Metal(FrameRows::PictureSize).Write(folder, "cabin_paint");
    Metal frames(FrameRows::PictureSize);
    const float window = windowRows.top, beam = beamRows.top, rim = rimRows.top;
    constexpr float more = 3; // beyond the outer sides, where rows are mixed
    // Bevels add up down the picture. The window's rows rise by 8, then fall by 5 and 6; the
    // beam's rise by 10 and fall by 10; the rim's rise by 14 and fall by 4.8, starting where the
    // rise ends.
    frames.Bevel(window - more, 5 + more, 1);
    frames.Bevel(window + 20, 5, -1);
    frames.Bevel(window + 32, 3 + more, -1); // the seal of the glass
    frames.Bevel(beam - more, 7 + more, 1);
    frames.Bevel(beam + 25, 7 + more, -1);
    frames.Bevel(rim - more, 5 + more, 1.75f); // it glows from below
    frames.Bevel(rim + 5, 5 + more, -0.6f);
    frames.Write(folder, "cabin_frames");
}

// The pad above the board, with a seam along its front.
void PaintLeather(const Path& folder) {
    constexpr int size = 256;
    Picture leather(size);
    Heights heights = Clouds(size, 48, 71), soiled = Clouds(size, 4, 72);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            // Read before the same cell is overwritten below, so that shade and bump come from one
            // value.
            const float crease = heights.At(x, y);
            leather.At(x, y) =
                Colour{0.19f, 0.135f, 0.095f, 0.2f} * (0.7f + 0.5f * soiled.At(x, y) + 0.25f * crease);
            heights.At(x, y) = 3 * crease;
        }
    for (int x = 0; x < size; ++x)
        for (const int y : {30, 31, 32}) {
            // Ten pixels of thread, then six of sunken gap. The period of 16 divides 256, so the
            // seam runs on unbroken where the picture repeats.
            const bool isStitch = x % 16 < 10;
            heights.At(x, y) += isStitch ? 1.5f : -2;
            leather.At(x, y) = isStitch ? Colour{0.42f, 0.34f, 0.22f, 0.2f} : leather.At(x, y) * 0.4f;
        }
    WriteBytes(folder / "cabin_leather.txb", TxbFile(TgaFile(leather)));
    WriteBytes(folder / "cabin_leather_bumps.txb", TxbFile(TgaFile(NormalsOf(heights))));
}

} // namespace

void MakeCabinSurfaces(const Path& game) {
    const Path folder = game / "Models" / "Textures";
    PaintBoard(folder);
    PaintFrames(folder);
    PaintLeather(folder);
}
