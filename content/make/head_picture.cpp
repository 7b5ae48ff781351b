/*
 * Paints the square picture that is laid over a head and returns it as the contents of a TGA file.
 * PaintHead asks a HeadPainter for the colour of each pixel, and HeadPainter::At picks the
 * painting function by the area the pixel lies in. For skin, a SkinMap made once beforehand tells
 * which place on the head lies under the pixel and how open it is; the features are then laid over
 * each other in a fixed order. The alpha of a colour holds its gloss, not its transparency.
 */
#include "content/make/head_mesh.h"
#include "content/make/noise.h"
#include "content/make/pictures.h"

#include <algorithm>
#include <cmath>

// The picture of a head: skin by where it lies, eyes, lids, ears, mouth and locks of hair.

using namespace skeleton;

namespace {

constexpr int Size = 512;

Colour ColourOf(const ModelColour& c) {
    const auto part = [](std::uint8_t value) { return static_cast<float>(value) / 255; };
    return {part(c.r), part(c.g), part(c.b), part(c.a)};
}
// Alpha stays as it was, so tinting never changes the gloss.
Colour Tint(const Colour& colour, const Colour& by) {
    return {colour.r * by.r, colour.g * by.g, colour.b * by.b, colour.a};
}

constexpr float SkinGloss = 0.3f, EyeGloss = 1, HairGloss = 0.2f, LipGloss = 0.55f;

// Places on the head under the picture, in a net that is coarser than it.
class SkinMap {
public:
    // Finding a place on the head takes many steps, so it is done for 151 * 133 knots instead of
    // for each skin pixel. The rows are stored one after the other, and At counts on that order.
    explicit SkinMap(const HeadShape& head) {
        for (int y = 0; y <= Rows; ++y)
            for (int x = 0; x <= Columns; ++x) {
                const N5mVector picture =
                    head_picture::Skin.At(static_cast<float>(x) / Columns, static_cast<float>(y) / Rows);
                const N5mVector at = head.Find(head_picture::PlaceAt(picture.x, picture.y));
                const N5mVector normal = head.NormalAt(at);
                constexpr float fromAbove = 0.16f; // most of a room's light, also in the shade
                // Skin that looks up keeps its full openness, a wall of it gets 0.84 and what
                // looks straight down 0.68.
                knots.push_back({at, head.OpennessOf(at, normal) * (1 - fromAbove * (1 - normal.z))});
            }
    }
    struct Knot {
        N5mVector at;
        float open;
    };
    Knot At(float u, float v) const {
        // Staying below 1 keeps the column at 149 or less (0.9999 * 150 = 149.985), so that the
        // knot to its right still exists; the same holds for the row above.
        const float x = std::clamp((u - head_picture::Skin.left) / head_picture::Skin.width, 0.0f, 0.9999f) *
                        Columns,
                    y = std::clamp((v - head_picture::Skin.bottom) / head_picture::Skin.height, 0.0f,
                                   0.9999f) *
                        Rows;
        const int column = static_cast<int>(x), row = static_cast<int>(y);
        const auto knot = [&](int i, int j) -> const Knot& {
            return knots[static_cast<std::size_t>((row + j) * (Columns + 1) + column + i)];
        };
        const float right = x - static_cast<float>(column), up = y - static_cast<float>(row);
        const auto mix = [](const Knot& a, const Knot& b, float part) {
            return Knot{a.at + (b.at - a.at) * part, std::lerp(a.open, b.open, part)};
        };
        // First along the row below and the row above, then between the two, for the place as well
        // as for the openness.
        return mix(mix(knot(0, 0), knot(1, 0), right), mix(knot(0, 1), knot(1, 1), right), up);
    }

private:
    static constexpr int Columns = 150, Rows = 132;
    std::vector<Knot> knots;
};

class HeadPainter {
public:
    explicit HeadPainter(const HeadShape& head)
        : head(head)
        , f(head.face.features)
        , skin(ColourOf(head.look.skin))
        , hair(ColourOf(head.look.hair))
        , lips(ColourOf(head.look.lips))
        , iris(ColourOf(head.look.iris))
        , map(head) {}

    Colour At(float u, float v) const {
        // Areas reach 2% beyond their borders, so that smoothing at an edge finds the area's own
        // colour there. x and y are written even if the answer is no, so they only mean something
        // after a yes.
        const auto in = [&](const PictureArea& area, float& x, float& y) {
            x = (u - area.left) / area.width;
            y = (v - area.bottom) / area.height;
            return x > -0.02f && x < 1.02f && y > -0.02f && y < 1.02f;
        };
        float x, y;
        // The limit lies between two rows of pixels: row 127 has its middle at 0.249 and row 128
        // at 0.251, so skin begins exactly with row 128.
        if (v > 0.2495f)
            return PaintSkin(u, v);
        for (const int side : {0, 1}) {
            if (in(head_picture::Eyes[side], x, y))
                return PaintEye(2 * x - 1, 2 * y - 1);
            if (in(head_picture::Ears[side], x, y))
                return PaintEar(2 * x - 1, 2 * y - 1);
            if (in(head_picture::Lids[side], x, y))
                return PaintLid(x, y);
        }
        if (in(head_picture::Mouth, x, y))
            return Mix({0.05f, 0.012f, 0.014f, 0.1f}, {0.42f, 0.13f, 0.12f, 0.3f}, Step(0.1f, 0.95f, y));
        if (in(head_picture::Teeth, x, y))
            return PaintTeeth(x, y);
        // What no area has claimed is hair. Its strip begins at u = 0.5, and both coordinates are
        // stretched to run from 0 to 1.
        return PaintLock(x = (u - 0.5f) * 2, v * 4);
    }

private:
    Colour PaintSkin(float u, float v) const {
        const auto [at, open] = map.At(u, v);
        const float x = std::abs(at.x), z = at.z, old = f.age;
        const bool ahead = at.y > 0.02f;
        Colour colour = skin;
        const float grain = Roughness(at * 160, 3), cloud = Roughness(at * 38, 3);
        float light = 1 + 0.035f * grain + 0.05f * cloud;
        // Openness below 0.55 counts as 0.55, so the deepest folds still get about 0.93 of the
        // light, and open skin gets 1.13.
        light *= std::lerp(0.6f, 1.13f, std::pow(std::max(open, 0.55f), 0.8f));
        float blush = 0.12f + 0.2f * cloud;
        if (ahead) {
            // The cheeks reach round to where ahead ends, so their blush fades in rather than
            // starting with a visible line.
            const float soft = Step(0.02f, 0.04f, at.y);
            blush += soft * (0.7f + 0.5f * f.blush) * Bump(x - 0.044f, z - 1.6f, 0.016f, 0.014f);
            blush += (0.7f + 0.8f * f.blush) * Bump(x, z - 1.593f, 0.014f, 0.012f);
            blush += 0.3f * Bump(x, z - 1.531f, 0.016f, 0.01f);
            // Bright round the eyes, as long as one is young
            light += (0.12f - 0.16f * old) * Bump(x - 0.028f, z - 1.617f, 0.015f, 0.007f);
            light -= 0.1f * old * Bump(x - 0.03f, z - 1.648f, 0.018f, 0.006f);
            light += 0.06f * Bump(x - 0.014f, z - 1.636f, 0.005f, 0.009f);
            light -= 0.1f * Bump(x, z - 1.5475f, 0.016f, 0.003f);
            light += 0.05f * Bump(x, z - 1.625f, 0.005f, 0.03f);
            const auto [wide, tipY, tipZ] = head.NoseTip();
            light += 0.35f * Bump(x, z - tipZ + 0.011f, 0.016f * wide, 0.0045f); // no lamp is that low
            // Bump sees only x and z. The depth is asked for as well, so that the nostrils darken
            // the nose and not skin further back at the same height.
            if (at.y > tipY - 0.014f)
                light -= 0.7f * Bump(x - 0.0062f * wide, z - tipZ + 0.0092f, 0.0028f * wide, 0.002f);
        }
        // Blush takes away green and blue and leaves red alone, which reddens the skin without
        // making it brighter.
        colour = Tint(colour, {light, light * (1 - 0.17f * blush), light * (1 - 0.2f * blush)});
        if (ahead)
            AddAge(at, colour);
        AddFreckles(at, colour);
        if (const float on = head.LipsAt(at); on > 0) {
            // With x at 0 and a width of 1, Bump depends on height only and draws the dark line
            // where the lips meet.
            const float up = head.FromLipLine(at),
                        dark = 1 - 0.45f * Bump(0, up, 1, 0.0011f) -
                               0.1f * std::abs(Noise({at.x * 900, 3, z * 60})),
                        shade = std::lerp(0.8f, 1.02f, open);
            Colour lip =
                Mix(skin, lips, 0.6f + 0.3f * f.paintedLips) * (dark * shade * (up > 0 ? 0.9f : 1.04f));
            lip.a = LipGloss;
            colour = Mix(colour, lip, on * 0.92f);
        }
        AddStubble(at, colour);
        AddBrows(at, colour);
        // Below 1.46 nothing painted so far remains, only the plain skin colour, and from 1.49 all
        // of it shows. Features added after this line would not fade towards the chest.
        colour = Mix(skin, colour, Step(1.46f, 1.49f, z)); // as the chest is painted
        colour.a = SkinGloss + 0.08f * blush;
        // Hair comes last, after the gloss of the skin is set, so that its edge blends both the
        // colours and the gloss.
        AddHair(at, open, colour);
        return colour;
    }

    // Lines that come with the years.
    void AddAge(const N5mVector& at, Colour& colour) const {
        // Without max, a fractional power of a negative number would give no number for the young.
        // At age 0.2 old is 0, at age 1 it is about 1.
        const float x = std::abs(at.x), z = at.z, old = 1.4f * std::pow(std::max(f.age - 0.2f, 0.0f), 1.5f);
        // The 0.06 leaves a faint fold in young faces too, as the 0.2 further down does between
        // the brows.
        float line = 0.45f * Bump(HeadShape::FromFold(at), z - 1.576f, 0.0017f, 0.0105f) * (0.06f + old);
        for (const float up : {1.676f, 1.685f, 1.694f}) // on the forehead
            line +=
                0.5f * old * Bump(at.x, z - up - 0.002f * Noise({at.x * 60, up * 90, 0}), 0.032f, 0.0011f);
        for (const float turn : {-0.35f, 0.05f, 0.45f}) { // beside the eyes
            // Three short lines fan out from one point beside the eye; turn is the slope of each.
            const float out = x - 0.0495f, up = z - 1.6345f - turn * out;
            line += 0.55f * old * Bump(out - 0.007f, up, 0.006f, 0.0008f);
        }
        line += 0.35f * (old + 0.2f) * Bump(x - 0.006f - 0.1f * (z - 1.655f), z - 1.6565f, 0.0009f, 0.006f);
        // The square bends this line below the eye, so that both its ends hang lower than its
        // middle.
        line += 0.5f * old * Bump(x - 0.03f, z - 1.6165f + 10 * std::pow(x - 0.03f, 2.0f), 0.013f, 0.0009f);
        colour = Tint(colour, {1 - 0.5f * line, 1 - 0.6f * line, 1 - 0.62f * line});
    }

    void AddFreckles(const N5mVector& at, Colour& colour) const {
        if (f.freckles <= 0 || at.y < 0.02f)
            return;
        // Only the peaks of the noise pass the step and become dots. Away from nose and cheeks a
        // quarter of their strength is left.
        const float where = Bump(std::abs(at.x) - 0.02f, at.z - 1.608f, 0.032f, 0.02f) + 0.25f,
                    dot = Step(0.42f, 0.7f, Noise(at * 420) + 0.25f * Noise(at * 130)) * f.freckles * where;
        colour = Tint(colour, {1 - 0.25f * dot, 1 - 0.42f * dot, 1 - 0.5f * dot});
    }

    // How much of a beard grows here.
    void AddStubble(const N5mVector& at, Colour& colour) const {
        const float on = head.BeardAt(at) * (head.face.hair.beard > 0 ? 1.6f : f.stubble);
        if (on <= 0)
            return;
        const float dots = 0.55f + 0.45f * Noise(at * 700) + 0.2f * Noise(at * 90);
        // A full beard can push the amount above 1, so it is held at 0.95 and a trace of skin
        // shows through.
        colour = Mix(colour, Gray(0.3f * Noise(at * 300)) * (head.face.hair.beard > 0 ? 0.85f : 0.75f),
                     std::clamp(on * dots, 0.0f, 0.95f));
    }

    void AddBrows(const N5mVector& at, Colour& colour) const {
        if (at.y < 0.03f)
            return;
        // Along runs from 0 at the inner end, x = 0.0115, to 1 at x = 0.0505.
        const float x = std::abs(at.x), along = (x - 0.0115f) / 0.039f;
        if (along < -0.1f || along > 0.99f)
            return;
        // For a man with neutral features, halfway along, this gives 1.6555 + 0.0052 - 0.0023,
        // about 1.6585.
        const float arch =
            1.6555f + (f.isMan ? 0 : 0.0015f) + 0.003f * f.browHeight +
            0.0062f * std::sin(std::min(along * 1.25f, 1.6f) * 1.6f) * (1 + 0.5f * f.browArch) -
            0.009f * along * along + 0.003f * f.browTilt * along;
        const float thick = ((f.isMan ? 0.0044f : 0.0037f) + 0.0016f * f.brows) *
                            std::pow(std::clamp(1 - along, 0.0f, 1.0f), 0.55f) * Step(-0.08f, 0.12f, along);
        // At the tips the thickness goes to 0, so the divisor is kept at 0.0003 or more. Brows
        // thinner than 0.0006 are then faded out altogether by the last Step below.
        const float up = (at.z - arch) / std::max(thick, 0.0003f);
        // Hairs lean outwards.
        const float hairs = 0.88f + 0.35f * Noise({(x - 0.9f * (at.z - arch)) * 800, at.z * 90, 7});
        const float on =
            Step(1.25f, 0.45f, std::abs(up)) * std::clamp(hairs, 0.0f, 1.0f) * Step(0.0006f, 0.002f, thick);
        colour =
            Mix(colour, Mix(hair, skin, 0.1f) * 0.72f, std::clamp(on * (0.9f + 0.2f * f.brows), 0.0f, 0.95f));
    }

    // Its edge is made of single strands.
    void AddHair(const N5mVector& at, float open, Colour& colour) const {
        const float above = head.AboveHairline(at);
        if (above < -0.01f)
            return;
        const float side = std::atan2(at.x, at.y),
                    strands = Noise({side * 75, at.z * 30, 3}) + 0.6f * Noise({side * 160, at.z * 45, 9});
        // The strands shift the hairline up and down by their noise before the step, which makes
        // the edge ragged.
        float on = Step(-0.001f, 0.0035f, above + 0.0028f * strands);
        if (on <= 0)
            return;
        const HairStyle::Cut cut = head.face.hair.cut;
        // In front the shorn edge thickens within 0.008, elsewhere only over 0.028, as hair at the
        // neck and sides is cut shorter towards its end.
        if (cut == HairStyle::Crop || cut == HairStyle::Bald) // shorn hair lets the skin through at its edge
            on *= std::lerp(0.45f + 0.2f * strands, 1.0f,
                            Step(0, at.y > 0.05f ? 0.008f : 0.028f, above + 0.003f * strands));
        const float light = (0.94f + 0.24f * strands) * std::lerp(0.65f, 1.05f, open) *
                            std::lerp(0.9f, 1.0f, Step(0, 0.02f, above));
        Colour shown = Gray(strands * 0.5f) * light;
        // The shine is added, because multiplying a colour near black would leave it black.
        for (float* part : {&shown.r, &shown.g, &shown.b}) // black hair shines, too
            *part += 0.035f * std::max(strands, 0.0f);
        shown.a = HairGloss;
        colour = Mix(colour, shown, on);
    }
    // The hair's colour; some strands have lost it.
    Colour Gray(float strand) const {
        // With gray at 0.5, strands below -0.12 turn fully, those above 0.12 keep their colour and
        // the rest lie between. Even a turned strand keeps 15% of the hair's colour, and with gray
        // at 0 nothing changes.
        return Mix(hair, {0.72f, 0.69f, 0.65f},
                   Step(0.12f, -0.12f, strand + 0.6f - 1.2f * f.gray) * (f.gray > 0 ? 0.85f : 0));
    }

    Colour PaintEye(float x, float y) const {
        // This undoes the layout of AddEyeball: 0.94 from the middle is the last ring, at 1.5
        // radians. Pupil and iris below are therefore given as angles, 0.2 and 0.51.
        const float away = std::hypot(x, y) / 0.94f * 1.5f,
                    angle = std::atan2(y, x); // as an angle of the ball
        constexpr float wide = 0.51f, pupil = 0.2f;
        const float veins =
            Step(0.25f, 0.7f, Noise({angle * 4, away * 5, 2}) + 0.4f * Noise({angle * 14, away * 9, 4}));
        Colour white = Colour{0.9f, 0.875f, 0.84f} * (1 - 0.18f * Step(0.5f, 1.2f, away));
        white =
            Tint(white, {1, 1 - 0.1f * veins * Step(0.5f, 1, away), 1 - 0.1f * veins * Step(0.5f, 1, away)});
        const float rays = 0.85f + 0.3f * Noise({angle * 9, away * 3, 1}) + 0.35f * Step(0.42f, 0.2f, away);
        Colour ring =
            iris * (rays * 1.25f) * std::lerp(1.0f, 0.35f, Step(0.37f, wide, away)) * (y > 0 ? 0.78f : 1.12f);
        Colour colour = Mix(ring, white, Step(wide - 0.03f, wide + 0.03f, away));
        colour = Mix({0.012f, 0.01f, 0.012f}, colour, Step(pupil - 0.025f, pupil + 0.025f, away));
        colour = colour * std::lerp(1.0f, 0.55f, Step(0.1f, 0.75f, y)); // the upper lid's shadow
        // The light's reflection is painted after the lid's shadow, so that it stays bright. It
        // sits on the same side in both eyes, as one lamp would make it.
        const float glint =
            Bump(x + 0.12f, y - 0.16f, 0.055f, 0.055f) + 0.35f * Bump(x - 0.12f, y + 0.14f, 0.05f, 0.04f);
        colour = Mix(colour, {1, 1, 1}, std::min(glint * 0.95f, 1.0f));
        colour.a = EyeGloss;
        return colour;
    }

    Colour PaintLid(float x, float y) const {
        const float grain = Noise({x * 14, y * 20, 5});
        Colour colour = Tint(skin, {0.96f + 0.03f * grain, 0.9f + 0.03f * grain, 0.88f}) *
                        std::lerp(1.0f, 0.86f, Step(0.25f, 0.75f, y));
        colour = Mix(colour, Tint(lips, {0.8f, 0.7f, 0.8f}), 0.25f * f.paintedLips);
        const Colour lash = hair * 0.25f;
        const float line = f.isMan ? 0.22f : 0.25f; // and dark paint
        colour = Mix(lash, colour, Step(line, line + 0.05f, y));
        colour.a = 0.15f;
        return colour;
    }

    Colour PaintEar(float x, float y) const {
        const float out = std::hypot(x, y);
        // Dark are the middle and a ring at 0.72, about where AddEar's profile dips between fold
        // and rim. The middle gets a light of 1.08 - 0.45 = 0.63, before the noise.
        const float hollow = Step(0.42f, 0.15f, out) + 0.55f * Bump(out - 0.72f, 0, 0.07f, 1);
        const float light = 1.08f + 0.1f * y - 0.45f * hollow + 0.05f * Noise({x * 9, y * 9, 4});
        Colour colour = Tint(skin, {light, light * 0.9f, light * 0.87f});
        colour.a = SkinGloss;
        return colour;
    }

    Colour PaintTeeth(float x, float y) const {
        // The cosine reaches 1 or -1 at each eighth, and the even power makes both a gap: eight
        // teeth, with narrow gaps at 0, 0.125 and so on.
        const float gap = std::pow(std::cos(8 * Pi * x), 6.0f); // one is in the middle
        // AddTeeth puts the upper teeth at 0.5 and above and the lower ones at 0.45 and below, so
        // this limit darkens the lower row alone.
        Colour colour = Colour{0.86f, 0.82f, 0.74f} * (1 - 0.35f * gap) * (y > 0.48f ? 1 : 0.8f);
        colour = colour * (1 - 0.4f * std::pow(std::abs(2 * x - 1), 2.0f));
        colour.a = 0.6f;
        return colour;
    }

    // Eight of them side by side, from the tip below to the root.
    Colour PaintLock(float x, float y) const {
        // The number of the lock also goes into the noise below, so that no two look alike. For x
        // = 0.3, x * 8 is 2.4: lock 2, at 0.4 of its width.
        const float lock = std::floor(x * 8), across = x * 8 - lock;
        const float strands =
            Noise({across * 15 + 2 * Noise({across * 3, y * 2, lock}), y * 2.5f, lock * 3}) +
            0.6f * Noise({across * 31, y * 4, lock * 5 + 1});
        float light = 0.9f + 0.34f * strands + 0.05f * (lock - 3.5f) / 3.5f;
        light *= std::lerp(0.8f, 1.08f, Step(0, 0.25f, 1 - y)) *
                 (1 - 0.25f * std::pow(std::abs(2 * across - 1), 3.0f));
        light *= 1 + 0.3f * Bump(y - 0.62f, 0, 0.14f, 1);
        Colour colour = Gray(Noise({across * 21, lock * 3, 8})) * light;
        colour.a = HairGloss;
        return colour;
    }

    const HeadShape& head;
    const Features& f;
    const Colour skin, hair, lips, iris;
    const SkinMap map;
};

} // namespace

std::string PaintHead(const HeadShape& head) {
    const HeadPainter painter(head);
    std::vector<Colour> pixels;
    for (int y = 0; y < Size; ++y)
        for (int x = 0; x < Size; ++x) {
            // Colours are taken at the middle of a pixel, hence the half. The first row is the
            // lowest v.
            Colour colour =
                painter.At((static_cast<float>(x) + 0.5f) / Size, (static_cast<float>(y) + 0.5f) / Size);
            // Light factors above 1 can push a bright colour out of range, so each part is limited
            // before it is written.
            for (float* part : {&colour.r, &colour.g, &colour.b, &colour.a})
                *part = std::clamp(*part, 0.0f, 1.0f);
            pixels.push_back(colour);
        }
    return TgaFile(Size, Size, pixels);
}
