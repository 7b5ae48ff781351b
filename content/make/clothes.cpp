/*
 * Works out the colour, gloss and height of a dressed body's surface at one point, with no picture
 * stored. Paint finds which part of the body the point is on, measures it in metres round and
 * along that part, and hands a Spot to the painter of the top, sleeve, trousers or shoe. Each
 * painter starts with Weave and then lays seams, pockets and buttons by signed distances, less
 * than 0 inside a shape, so a later step covers an earlier one. Folds and light come last, over
 * everything. PaintCollar and PaintBow take the same steps for pieces with their own coordinates,
 * and return a colour alone.
 */
#include "content/make/clothes.h"

#include "content/make/collars.h"
#include "content/make/folds.h"
#include "content/make/noise.h"
#include "content/make/painter.h"

#include <algorithm>
#include <cmath>

// Clothes as they are sewn: each piece lies over what was painted before.

namespace {

constexpr float Turn = 6.2831853f;

// Turns a signed distance into how much is covered, with an edge 2.8 mm wide: 1 from 1.4 mm
// inside, 0.5 on the edge, 0 from 1.4 mm outside. At 0.0007 it gives 0.5 - 0.25 = 0.25. Distances
// must be in metres, or edges get too soft or too hard.
float Cover(float distance) { return std::clamp(0.5f - distance / 0.0028f, 0.0f, 1.0f); }

// Signed distance from a rectangle with round corners about the origin. In the middle of one of
// 0.08 by 0.09, dx is -0.036 and dy -0.041, so the result is -0.036 - 0.004 = -0.04, half of the
// shorter side.
float FromPatch(float x, float y, float width, float height, float round = 0.004f) {
    const float dx = std::abs(x) - width / 2 + round, dy = std::abs(y) - height / 2 + round;
    return std::hypot(std::max(dx, 0.0f), std::max(dy, 0.0f)) + std::min(std::max(dx, dy), 0.0f) - round;
}

// Less than 0 from low to high, so a band can be used like any other shape.
float Between(float value, float low, float high) { return std::max(low - value, value - high); }

} // namespace

// Round is how far it lies round the limb or the trunk from its front or outside, along how far down or up.
struct Tailor::Spot {
    // These stay zero for collars and bows, so the painters that read them can't be used there.
    // Weave needs just round and along.
    N5mVector at, normal;
    float round, along;
    float arm = 0; // how much it belongs to one
    Cloth cloth{};

    // From inside a region: less than 0.
    void Lay(float distance, const Colour& colour, float height = 0) {
        // The gloss is kept apart, since the alpha of a colour that is laid, often 1, is not meant
        // as gloss. Who wants another gloss sets it afterwards.
        const float cover = Cover(distance), gloss = cloth.colour.a;
        cloth.colour = Mix(cloth.colour, colour, cover);
        cloth.colour.a = gloss;
        cloth.height += cover * height;
    }
    // What was there before shows again outside of it.
    void CutOut(float distance, const Cloth& before) {
        // For pieces too complex for Lay: copy the cloth, paint the new one over the whole spot,
        // then call this to bring the copy back outside. The copy must be taken before Weave or
        // PaintSkin, which overwrite everything.
        const float cover = Cover(distance);
        cloth = {Mix(before.colour, cloth.colour, cover), std::lerp(before.height, cloth.height, cover)};
    }
    // Light is a factor: 0.6 leaves 60% of the colour inside and 80% right on the edge, while 1
    // changes nothing.
    void Tint(float distance, float light) {
        const float part = 1 + Cover(distance) * (light - 1);
        cloth.colour = cloth.colour * part;
    }
    // A line that is sewn: a groove, and stitches beside it.
    void Sew(float distance, float along, float strength = 1) {
        // The groove follows the line where distance is 0, and 2 mm away from it 37% of its depth
        // is left.
        const float away = std::abs(distance), groove = std::exp(-away * away / 4e-6f);
        cloth.height -= 0.0012f * strength * groove;
        cloth.colour = cloth.colour * (1 - 0.4f * strength * groove);
        // Stitches lie on the positive side alone, from 4.4 to 7.6 mm, so the sign of the distance
        // chooses their side. Each is a dash of about 6 mm in every 11 mm of along, which must
        // therefore grow in the direction of the seam.
        if (std::abs(distance - 0.006f) < 0.0016f && std::sin(along * Turn / 0.011f) > -0.2f)
            cloth.colour = cloth.colour * (1 + 0.28f * strength);
    }
    // What lies on top: its edge throws a little shadow.
    void LayPiece(float distance, float thick = 0.0015f) {
        // The shadow needs the check: inside, the exponential would grow and turn the colour
        // negative. A thickness of 0 leaves just the shadow, for pieces that get their height in
        // another way.
        cloth.height += thick * Cover(distance);
        if (distance > 0)
            cloth.colour = cloth.colour * (1 - 0.35f * std::exp(-distance / 0.005f));
    }
    // X and y are measured from its centre. Scaling one of them stretches the button.
    void LayButton(float x, float y, float radius, const Colour& colour) {
        const float away = std::hypot(x, y);
        LayPiece(away - radius);
        Lay(away - radius, colour);
        Tint(away - radius * 0.35f, 0.6f);
        // Lay has kept the gloss of the cloth below, so the shine is added here. The maximum keeps
        // leather from getting duller under the soft edge.
        cloth.colour.a = std::max(cloth.colour.a, 0.4f * Cover(away - radius));
    }
};

// Replaces colour, gloss and height alike, so it has to come before all details of its layer.
// Whatever should survive must be copied first.
void Tailor::Weave(Spot& spot, const Colour& colour, Outfit::Cloth cloth) const {
    const float s = spot.round, t = spot.along;
    Colour made = colour;
    float height = 0.0001f * Noise({s * 260, t * 260, 1}), gloss = 0.05f;
    float light = 1 + 0.05f * Noise({s * 300, t * 300, 2}) + 0.07f * Roughness({s * 9, t * 9, 3}, 3);
    // Stripes centred on the half of each period: with 0.052 and 0.02 they reach from 0.016 to
    // 0.036. The floor makes this hold for negative values too, and the factor period brings the
    // distance back to metres for Cover.
    const auto line = [](float value, float period, float width) {
        const float part = value / period - std::floor(value / period);
        return Cover((std::abs(part - 0.5f) - width / period / 2) * period);
    };
    switch (cloth) {
    case Outfit::Twill:
        // The sum of both directions makes the ribs run diagonally.
        light += 0.05f * std::sin((s + t) * Turn / 0.0075f);
        break;
    case Outfit::Checked: {
        // One bar gives 1 and a crossing 2, so the mix below is half dark along bars and fully
        // dark where they cross, as in woven checks.
        const float bars = line(s, 0.052f, 0.02f) + line(t, 0.052f, 0.02f);
        made = Mix(made, made * 0.45f, 0.5f * bars);
        // Half a period further, the thin lines fall in the middle of the gaps between bars. The
        // maximum keeps their crossings as strong as the lines.
        made = Mix(made, outfit.trim,
                   0.7f * std::max(line(s + 0.026f, 0.052f, 0.0045f), line(t + 0.026f, 0.052f, 0.0045f)));
        break;
    }
    case Outfit::Striped:
        // Bands of 24 mm in every 62 mm. Stripes are knitted as well, and the next case leaves the
        // dye alone, so it can follow.
        made = Mix(made, outfit.trim, line(t, 0.062f, 0.024f));
        [[fallthrough]];
    case Outfit::Knitted: {
        // The shift by the rib bends the rows of loops, so that they don't run straight across.
        const float rib = std::sin(s * Turn / 0.0095f),
                    loop = std::sin(t * Turn / 0.009f + 2.2f * std::abs(rib));
        height += 0.0007f * rib + 0.0005f * loop;
        light += 0.07f * rib + 0.025f * loop;
        gloss = 0.01f;
        break;
    }
    case Outfit::Leather:
        height += 0.0009f * Roughness({s * 130, t * 130, 4}, 2);
        light += 0.07f * Roughness({s * 22, t * 22, 5}, 3);
        gloss = 0.35f;
        break;
    case Outfit::Plain:
        break;
    }
    spot.cloth.colour = made * light;
    // Set after the colour is multiplied, so that the alpha of the dye never counts as gloss.
    spot.cloth.colour.a = gloss;
    spot.cloth.height = height;
}

Cloth Tailor::Paint(const N5mVector& at, const N5mVector& normal, float open) const {
    // Limbs are measured on one side of the body and mirrored. The spot keeps the real x, which
    // one-sided details such as badges need.
    const N5mVector right{std::abs(at.x), at.y, at.z};
    Spot spot{at, normal, 0, 0, figure.ArmPart(at)};
    if (spot.arm > 0.5f) {
        const N5mVector q = Figure::Arm.Measure(right);
        // An angle times a typical radius gives metres, so that weaves and stitches get about the
        // same size on arms, legs and trunk. The real girth is not followed.
        spot.round = 0.05f * std::atan2(q.z, q.y);
        spot.along = q.x;
        PaintSleeve(spot);
    } else if (at.z < outfit.hem - 0.002f) {
        const N5mVector q = Figure::Leg.Measure(right);
        spot.round = 0.065f * std::atan2(q.z, q.y);
        spot.along = q.x;
        if (figure.IsShoe(at))
            PaintShoe(spot);
        else
            PaintTrousers(spot);
    } else {
        // 0 in the middle of the front and up to 0.47 either way at the back, where the sign
        // changes. The shift of 0.01 matches the border between front and back in PaintTop.
        spot.round = 0.15f * std::atan2(at.x, at.y + 0.01f);
        spot.along = ClothHeight(at);
        PaintTop(spot);
    }
    // The shadow of the top's edge: 45% of the colour is left right below the hem, and 80% at 7
    // mm. An overall has no such edge.
    if (at.z < outfit.hem && outfit.cut != Outfit::Overall) // below it is dark
        spot.cloth.colour = spot.cloth.colour * (1 - 0.55f * std::exp((at.z - outfit.hem) / 0.007f));
    // Folds, and the shadow in hollows.
    const auto [fold, strength] = FoldAt(outfit, at, spot.arm);
    // The crease is strongest where fold is 0 and vanishes where it is 1, so hollows darken while
    // ridges rise.
    const float soft = Roughness({at.x * 11, at.y * 11, at.z * 7}, 2), crease = strength * (1 - fold);
    spot.cloth.height += 0.0035f * soft + 0.0055f * strength * fold;
    // Even where open is 0, 45% of the light stays, so hidden places don't turn black.
    const float light = (0.45f + 0.55f * open) * (1 + 0.06f * soft) * (1 - 0.3f * crease * crease);
    spot.cloth.colour = spot.cloth.colour * light;
    return spot.cloth;
}

// ---- Above the hem

void Tailor::PaintTop(Spot& spot) const {
    const auto& [x, y, z] = spot.at;
    const bool isFront = y > -0.01f;
    Weave(spot, outfit.top, outfit.cloth);
    // Knitted tops have no sewn panels, so they get ribs at the hem in place of these seams.
    if (outfit.cut != Outfit::Jumper && outfit.cut != Outfit::Cardigan) {
        spot.Sew(std::abs(x) - 0.142f, z, 0.7f); // at the sides
        if (!isFront)
            spot.Sew(z - 1.365f, x, 0.9f); // the yoke
        if (std::abs(y) < 0.05f && z > 1.4f)
            spot.Sew(y + 0.012f, x, 0.6f);
        spot.Sew(z - outfit.hem - 0.022f, spot.round, 0.8f);
    } else if (z < outfit.hem + 0.05f) { // a ribbed hem
        const float rib = std::sin(spot.round * Turn / 0.012f);
        spot.cloth.height += 0.0012f * rib;
        spot.cloth.colour = spot.cloth.colour * (0.9f + 0.12f * rib);
    }
    if (isFront) {
        PaintPockets(spot);
        PaintFront(spot);
        // An open neck: skin shows where |x| is below 0.9 * (z - 1.426), which is 18 mm to each
        // side at z = 1.446. The factor 0.75 turns the difference in x into about the distance
        // from the slanted edge.
        if (outfit.collar == Outfit::Turned && !outfit.bow) {
            const Cloth shirt = spot.cloth;
            PaintSkin(spot);
            spot.CutOut((std::abs(x) - 0.9f * (z - 1.426f)) * 0.75f, shirt);
        }
    }
    // After the front, so that boards lie over it. The bib and the apron then lie over both.
    PaintShoulders(spot);
    if (outfit.cut == Outfit::Overall)
        PaintBib(spot);
    if (outfit.apron)
        PaintApron(spot);
    // Where sleeves are set in. Those of a shirt come out of a waistcoat.
    const float armhole = (0.33f - spot.arm) * 0.055f;
    if (outfit.cut == Outfit::Waistcoat) {
        // Everything painted so far becomes the waistcoat, 2 mm higher than the shirt that is now
        // woven over the spot.
        const Cloth waistcoat{spot.cloth.colour, spot.cloth.height + 0.002f};
        Weave(spot, outfit.shirt, Outfit::Plain);
        // The armhole is less than 0 towards the arm, so its negative is the distance outside the
        // waistcoat, and the shadow falls on the shirt. The thickness is 0 because the copy is
        // already higher.
        spot.LayPiece(-armhole, 0);
        spot.CutOut(armhole, waistcoat);
        spot.Sew(armhole - 0.005f, z, 0.7f);
    } else {
        spot.Sew(armhole, z, 0.8f);
    }
    if (outfit.wear > 0) { // edges wear through
        const float edge =
            std::exp(-(z - outfit.hem) / 0.012f) * (0.5f + 0.5f * Noise({x * 40, y * 40, z * 40}));
        spot.cloth.colour = spot.cloth.colour * (1 + 0.5f * outfit.wear * edge);
    }
}

// ---- Round the neck

Colour Tailor::PaintCollar(float around, float across) const {
    // Two collars share one range of across: beyond CollarCloth::Across lies that of the jacket,
    // which is brought back to start at 0.
    const bool isOfJacket = across > CollarCloth::Across,
               isSoft = outfit.collar == Outfit::Rolled || outfit.collar == Outfit::Round,
               isOfShirt = !isOfJacket && (outfit.cut == Outfit::Blazer || outfit.cut == Outfit::Waistcoat ||
                                           outfit.cut == Outfit::Overall || outfit.cut == Outfit::Cardigan);
    if (isOfJacket)
        across -= CollarCloth::Across;
    Spot spot{{}, {}, around, across};
    // Colour and weave are chosen apart: a soft collar is knitted whatever it belongs to, so a
    // leather jacket with a rolled one gets a knitted collar in the trim's colour.
    Weave(spot,
          isOfShirt                         ? outfit.shirt
          : outfit.cloth == Outfit::Leather ? outfit.trim
                                            : outfit.top,
          isSoft                            ? Outfit::Knitted
          : isOfShirt                       ? Outfit::Plain
          : outfit.cloth == Outfit::Leather ? Outfit::Plain
                                            : outfit.cloth);
    if (outfit.collar == Outfit::Upright) {
        if (outfit.cut == Outfit::Uniform)
            spot.Lay(std::abs(across - 0.057f) - 0.0035f, outfit.trim);
        spot.Sew(across - 0.028f, around, 0.7f);
    } else if (!isSoft) {
        spot.Sew(across - 0.011f, around, 0.6f);
        const float side = std::min(around, CollarCloth::Around - around); // from its ends in front
        // The maximum ends the short seams at the long one, at 0.011, instead of letting them run
        // on below it.
        spot.Sew(std::max(side - 0.006f, 0.011f - across), across, 0.4f);
    }
    constexpr float inside = 0.075f;
    // Beyond 0.075 the cloth is on the inside, and darkens by up to 45%.
    return spot.cloth.colour * (1 - 0.45f * Ramp(inside, inside + 0.008f, across));
}

Colour Tailor::PaintBow(float x, float y) const {
    // Scales the picture to 12 by 4.4 cm, so that weave and edges keep their size in metres.
    Spot spot{{}, {}, x * 0.12f, y * 0.044f};
    Weave(spot, outfit.trim, Outfit::Plain);
    // Folds depend on the angle about the middle, so they fan out from the knot, whose sides are
    // the two dark lines at 9.5 mm.
    const float side = std::abs(x - 0.5f) * 0.12f, fold = std::sin(std::atan2(y - 0.5f, side) * 9);
    spot.Tint(std::abs(side - 0.0095f) - 0.001f, 0.6f);
    return spot.cloth.colour * (1 + 0.12f * fold * std::exp(-side / 0.03f));
}

void Tailor::PaintShoulders(Spot& spot) const {
    const auto& [x, y, z] = spot.at;
    // The normal keeps boards on what faces up; without it they would also mark the chest and back
    // below.
    if (outfit.cut != Outfit::Uniform || z < 1.3f || spot.normal.z < 0.2f)
        return;
    const float board = FromPatch(std::abs(x) - 0.125f, y + 0.01f, 0.1f, 0.044f, 0.012f);
    spot.LayPiece(board, 0.002f);
    spot.Lay(board, outfit.top * 0.6f, 0);
    spot.Lay(std::abs(board + 0.003f) - 0.0016f, outfit.trim);
    spot.LayButton(std::abs(x) - 0.088f, y + 0.01f, 0.006f, outfit.trim);
}

void Tailor::PaintPockets(Spot& spot) const {
    const float x = spot.at.x, side = std::abs(x), z = spot.at.z;
    // Side is mirrored, so one call makes a pair. The seam is 2 mm inside the edge, and side + z
    // grows along upright and level edges alike, so stitches are dashed on all four.
    const auto patch = [&](float middle, float height, float wide, float tall) {
        const float edge = FromPatch(side - middle, z - height, wide, tall);
        spot.LayPiece(edge);
        if (edge < 0.004f)
            spot.Sew(edge + 0.002f, side + z, 0.8f);
    };
    const auto flap = [&](float middle, float height, float wide) {
        const float edge = FromPatch(side - middle, z - height, wide, 0.034f);
        spot.LayPiece(edge, 0.002f);
        if (edge < 0.004f)
            spot.Sew(edge + 0.002f, side + z, 0.8f);
        spot.LayButton(side - middle, z - height + 0.006f, 0.005f, outfit.trim);
    };
    switch (outfit.cut) {
    case Outfit::Jacket:
        patch(0.083f, 1.265f, 0.085f, 0.095f);
        // After the pocket, whose top at 1.3125 it hides: the flap reaches from 1.285 to 1.319.
        flap(0.083f, 1.302f, 0.09f);
        // A slanted seam for a side pocket. 0.94 and 0.34 make nearly a unit vector, so this is a
        // true distance. The large term ends the seam at 0.06 above and below 1.05: 1 mm further
        // it already adds 0.099.
        spot.Sew((side - 0.1f) * 0.94f - (z - 1.05f) * 0.34f +
                     99 * std::max(0.0f, std::abs(z - 1.05f) - 0.06f),
                 z, 1.2f);
        break;
    case Outfit::Uniform:
        flap(0.1f, 1.3f, 0.075f);
        break;
    case Outfit::Shirt:
        if (x < 0) {
            patch(0.083f, 1.26f, 0.08f, 0.09f);
            spot.Sew(std::max(z - 1.292f, Between(side, 0.045f, 0.122f)), side, 0.6f);
        }
        break;
    case Outfit::Blazer:
    case Outfit::Waistcoat:
        flap(0.095f, 1.06f, 0.08f);
        break;
    case Outfit::Cardigan:
        patch(0.09f, 1.03f, 0.085f, 0.085f);
        break;
    case Outfit::Jumper:
    case Outfit::Overall:
        break;
    }
}

void Tailor::PaintFront(Spot& spot) const {
    const float x = spot.at.x, side = std::abs(x), z = spot.at.z;
    // One call to LayButton makes the whole row, as each spot looks at its nearest button. With
    // 0.075, 1.37 and 1.1 there are four, the last at 1.145; from z = 1.3 the second, at 1.295, is
    // 0.005 away. The clamp stops the row at both ends.
    const auto every = [&](float step, float highest, float lowest) { // how far the next of a row is
        const float number =
            std::clamp(std::round((highest - z) / step), 0.0f, std::floor((highest - lowest) / step));
        return z - (highest - step * number);
    };
    switch (outfit.cut) {
    case Outfit::Jacket: {
        spot.LayPiece(side - 0.02f, 0.001f);
        spot.Sew(side - 0.019f, z, 0.8f);
        spot.Tint(side - 0.0065f, 0.5f);
        const float teeth = 0.5f + 0.5f * std::sin(z * Turn / 0.0075f);
        spot.Lay(side - 0.0032f, Colour{0.75f, 0.74f, 0.7f, 1} * (0.55f + 0.45f * teeth), 0.001f);
        // The pull of the zip: scaling z by 0.45 makes it 5.5 mm to each side but about 12 mm up
        // and down.
        spot.LayButton(x, (z - 1.405f) * 0.45f, 0.0055f, {0.8f, 0.79f, 0.74f, 1});
        break;
    }
    case Outfit::Shirt:
        spot.LayPiece(side - 0.017f, 0.001f);
        spot.Sew(side - 0.016f, z, 0.7f);
        spot.LayButton(x, every(0.085f, 1.4f, 1.0f), 0.006f, {0.86f, 0.83f, 0.76f, 1});
        break;
    case Outfit::Uniform:
        // One front lies over the other, so the edge is on one side only. Below 1.2 it slants
        // inwards, to x = 0.072 at 1.1. The buttons are mirrored, in two rows.
        spot.LayPiece(x - 0.082f + 0.1f * std::max(0.0f, 1.2f - z), 0.0016f);
        spot.LayButton(side - 0.055f, every(0.075f, 1.37f, 1.1f), 0.0085f, outfit.trim);
        break;
    case Outfit::Blazer:
    case Outfit::Waistcoat:
    case Outfit::Cardigan:
        PaintOpening(spot);
        break;
    case Outfit::Jumper:
    case Outfit::Overall:
        break;
    }
}

// A neckline that is open down to the first button, over a shirt.
void Tailor::PaintOpening(Spot& spot) const {
    const float x = spot.at.x, side = std::abs(x), z = spot.at.z;
    const bool isBlazer = outfit.cut == Outfit::Blazer;
    // Where the V begins. Its half width grows by 0.32 per metre of height, so a waistcoat is open
    // 32 mm to each side at z = 1.36.
    const float lowest = isBlazer                         ? 1.17f
                         : outfit.cut == Outfit::Cardigan ? 1.22f
                                                          : 1.26f,
                edge = (side - (z - lowest) * 0.32f) * 0.95f, // less than 0 inside
        lapel = isBlazer ? 0.018f + 0.16f * std::max(0.0f, z - lowest) : 0.014f;
    const float from = z > lowest ? edge : side - 0.004f;
    if (z > lowest) {
        // Makes the lapel 12 mm narrower above 1.36, which leaves a step in its outer edge.
        const float cut = z > 1.36f ? 0.012f : 0; // the notch
        spot.LayPiece(from - lapel + cut, 0.002f);
        spot.Tint(from - lapel + cut, isBlazer ? 1.1f : 0.85f);
        spot.Sew(from - lapel + cut + 0.004f, z, 0.5f);
    } else {
        spot.LayPiece(x - 0.012f, 0.0016f);
    }
    // A blazer gets two buttons, at 1.155 and 1.08, and the others four. Clamping the row keeps
    // spots above the first from finding one in the opening.
    const float step = 0.075f, row = std::round((lowest - 0.015f - z) / step), most = isBlazer ? 1.0f : 3.0f;
    spot.LayButton(x, z - (lowest - 0.015f - step * std::clamp(row, 0.0f, most)), 0.0085f, outfit.trim);

    if (z > lowest) {
        // The jacket is finished, so it is put aside while the shirt is painted. Shirt buttons can
        // repeat without end, as CutOut hides those outside the V.
        const Cloth jacket = spot.cloth;
        Weave(spot, outfit.shirt, Outfit::Plain);
        spot.LayPiece(side - 0.013f, 0.001f);
        spot.Tint(std::abs(side - 0.013f) - 0.0007f, 0.7f);
        const float button = z - 1.2f - 0.07f * std::round((z - 1.2f) / 0.07f);
        spot.LayButton(x, button, 0.005f, {0.85f, 0.83f, 0.78f, 1});
        // The shade is deepest at the jacket's edge and fades inwards. The minimum stops it from
        // growing outside.
        spot.cloth.colour = spot.cloth.colour * (1 - 0.45f * std::exp(std::min(edge, 0.0f) / 0.008f));
        spot.CutOut(edge, jacket);
    }
}

void Tailor::PaintBib(Spot& spot) const {
    const auto& [x, y, z] = spot.at;
    const float side = std::abs(x);
    const bool isFront = y > 0;
    // In front the straps run straight up; behind they come together downwards, from 0.1 at z =
    // 1.4 to 0.03 at 1.2.
    const float strap =
        std::abs(side - (isFront ? 0.078f : 0.03f + 0.35f * std::max(0.0f, z - 1.2f))) - 0.019f;
    // The minimum of distances joins bib, waist and straps into one piece. The 9 puts straps out
    // of reach below 1.15.
    const float bib = isFront ? FromPatch(x, z - 1.1f, 0.2f, 0.4f, 0.015f)
                              : FromPatch(x, z - 1.0f, 0.13f, 0.36f, 0.03f),
                waist = z - (1.05f - 0.2f * std::min(side, 0.2f)),
                piece = std::min({bib, waist, z > 1.15f ? strap : 9.0f});
    // The shadow must fall on the top before it is copied, or CutOut would bring back cloth
    // without it. The height is added to the new weave instead.
    spot.LayPiece(piece, 0);
    const Cloth below = spot.cloth;
    Weave(spot, outfit.trousers, Outfit::Twill);
    spot.cloth.height += 0.002f;
    spot.CutOut(piece, below);
    if (piece < 0.002f)
        spot.Sew(piece + 0.004f, x + z);
    if (isFront) {
        const float pocket = FromPatch(x, z - 1.18f, 0.11f, 0.09f);
        spot.LayPiece(pocket);
        if (pocket < 0.004f)
            spot.Sew(pocket + 0.002f, x + z);
        spot.LayButton(side - 0.078f, z - 1.285f, 0.01f, {0.72f, 0.7f, 0.62f, 1});
    }
}

void Tailor::PaintApron(Spot& spot) const {
    const auto& [x, y, z] = spot.at;
    const float side = std::abs(x);
    // A maximum is where shapes overlap and the minimum below joins them: the skirt is what lies
    // within 0.15 of the middle and also under 1.08.
    const float skirt = std::max(side - 0.15f, z - 1.08f),
                bib = std::max(side - 0.095f - 0.25f * std::max(0.0f, 1.12f - z), z - 1.3f),
                strap = std::max(std::abs(side - 0.085f + 0.28f * (z - 1.29f)) - 0.008f, 1.28f - z),
                strings = Between(z, 1.062f, 1.076f);
    const float piece = y > 0 ? std::min({skirt, bib, strap}) : strings;
    spot.LayPiece(piece, 0.0018f);
    // Only peaks of the roughness above 0.35 stain, so most of a worn apron can stay even while
    // spots darken.
    const float stain = std::clamp(Roughness({x * 14, z * 14, 8}, 3) - 0.35f, 0.0f, 1.0f);
    Colour colour =
        outfit.trim * ((1 + 0.08f * Noise({x * 300, z * 300, 6})) * (1 - 0.5f * outfit.wear * stain));
    spot.Lay(piece, colour);
    if (piece < 0.002f)
        spot.Sew(piece + 0.005f, x + z, 0.7f);
    if (y > 0) {
        const float pocket = FromPatch(x, z - 1.0f, 0.16f, 0.1f);
        spot.LayPiece(pocket);
        if (pocket < 0.004f)
            spot.Sew(pocket + 0.002f, x + z, 0.8f);
    }
}

// ---- Arms

void Tailor::PaintSkin(Spot& spot) const {
    const float shadow = 0.22f * Ramp(1.42f, 1.44f, spot.at.z); // of his chin
    // Replaces the cloth and its height, so callers keep a copy if some of it should stay.
    spot.cloth = {skin * (1 - shadow), 0};
    spot.cloth.colour.a = 0.12f;
}

void Tailor::PaintSleeve(Spot& spot) const {
    const float s = spot.round, t = spot.along, cuff = outfit.sleeve;
    const bool hasShirtSleeves = outfit.cut == Outfit::Waistcoat,
               isKnitted = outfit.cut == Outfit::Jumper || outfit.cut == Outfit::Cardigan;
    // The same choice as PaintTop makes beyond the armhole, so that both meet without a step in
    // colour.
    Weave(spot, hasShirtSleeves ? outfit.shirt : outfit.top, hasShirtSleeves ? Outfit::Plain : outfit.cloth);
    // Boards reach from the trunk on to the arm, so both painters must draw them.
    PaintShoulders(spot);
    // Along grows towards the hand, so this is how far the spot is above the end of the sleeve.
    const float from = cuff - t; // the edge
    if (isKnitted && from < 0.055f) {
        const float rib = std::sin(s * Turn / 0.011f);
        spot.cloth.height += 0.0012f * rib;
        spot.cloth.colour = spot.cloth.colour * (0.9f + 0.12f * rib);
    } else {
        spot.LayPiece(from - 0.05f, 0.0015f);
        spot.Sew(from - 0.046f, s, 0.8f);
        spot.Sew(from - 0.006f, s, 0.5f);
        spot.LayButton(s + 0.06f, from - 0.025f, 0.005f, outfit.trim);
    }
    if (outfit.cut == Outfit::Uniform) // his rank
        for (const float ring : {0.07f, 0.085f, 0.1f})
            spot.Lay(std::abs(from - ring) - 0.0038f, outfit.trim, 0.0008f);
    if (outfit.badges && t < 0.2f) {
        const bool isLeft = spot.at.x < 0;
        const float x = s, y = t - 0.1f,
                    badge = isLeft ? std::hypot(x, y) - 0.027f : FromPatch(x, y, 0.05f, 0.034f);
        spot.LayPiece(badge);
        // Trim first, then the shirt's colour from 4 mm further in, which leaves a border. The
        // maximum below keeps the sign within that inner field.
        spot.Lay(badge, outfit.trim);
        spot.Lay(badge + 0.004f, outfit.shirt);
        const float sign =
            isLeft ? std::abs(std::hypot(x, y) - 0.012f) - 0.003f : std::abs(y - 0.3f * x) - 0.0045f;
        spot.Lay(std::max(sign, badge + 0.004f), outfit.trim);
    }
    // A short sleeve gets none: it has to end more than 0.1 beyond the elbow. The patch is an
    // oval, 33 mm to each side and 46 mm along the arm.
    if (outfit.wear > 0.5f && cuff > Figure::Elbow + 0.1f) { // patched elbows
        const float patch = std::hypot((t - Figure::Elbow) / 1.4f, s + 0.075f) - 0.033f;
        spot.LayPiece(patch);
        Colour leather = outfit.shoes * 1.5f;
        spot.Lay(patch, leather);
        if (patch < 0.003f)
            spot.Sew(patch + 0.004f, s + t);
    }
    if (from < 0.015f) { // it is dark round the wrist
        const N5mVector right{std::abs(spot.at.x), spot.at.y, spot.at.z};
        // Measured 15 mm back up the arm, so that the turned-in end of the sleeve counts as deep
        // inside and darkens from 8 to 18 mm.
        const float inside = -figure.Measure(right - Figure::Arm.along * 0.015f);
        spot.cloth.colour = spot.cloth.colour * (1 - 0.5f * Ramp(0.008f, 0.018f, inside));
    }
    // Elbows and cuffs are brighter where they rub.
    const float rubbed = std::exp(-std::pow((t - Figure::Elbow) / 0.05f, 2.0f)) *
                             std::exp(-std::pow((s + 0.075f) / 0.04f, 2.0f)) +
                         std::exp(-from / 0.008f);
    spot.cloth.colour =
        spot.cloth.colour * (1 + 0.3f * outfit.wear * rubbed * (0.6f + 0.4f * Noise({s * 90, t * 90, 9})));
}

// ---- Below the hem

void Tailor::PaintBelt(Spot& spot) const {
    const auto& [x, y, z] = spot.at;
    const float belt = Between(z, outfit.hem - 0.042f, outfit.hem - 0.006f);
    // Flattens the seams and pockets below, so that they don't show through. It must come before
    // LayPiece, or the belt would lose its own thickness.
    spot.cloth.height *= 1 - Cover(belt);
    spot.LayPiece(belt, 0.002f);
    const bool isLight = outfit.shoes.g > 0.5f; // of cloth: his belt matches the trousers
    Colour leather =
        (isLight ? outfit.trousers * 0.45f : outfit.shoes) * (1 + 0.1f * Noise({x * 60, y * 60, z * 60}));
    spot.Lay(belt, leather);
    if (y > 0) {
        // The outline of a rectangle, 6 mm wide, in the middle of the belt, 0.024 below the hem.
        const float buckle = std::abs(FromPatch(x, z - outfit.hem + 0.024f, 0.04f, 0.028f)) - 0.003f;
        spot.Lay(buckle, {0.72f, 0.66f, 0.5f, 1}, 0.002f);
    }
}

void Tailor::PaintTrousers(Spot& spot) const {
    const float s = spot.round, t = spot.along, z = spot.at.z;
    // Boots hide the trousers from 0.63 down, so they return before knees, dust and belt.
    const bool isBoot = outfit.tall && t > 0.63f;
    if (isBoot) {
        Weave(spot, outfit.shoes, Outfit::Leather);
        spot.Sew(t - 0.645f, s, 0.8f);
        spot.Sew(s, t, 0.8f);
        return;
    }
    Weave(spot, outfit.trousers, Outfit::Twill);
    spot.Sew(s, t, 0.9f);
    if (spot.at.y > 0 && z > 0.8f)
        spot.Sew(std::abs(spot.at.x) - 0.002f, z, 0.8f);
    const float side = std::abs(spot.at.x);
    if (spot.at.y < 0) {
        const float pocket = FromPatch(side - 0.085f, z - 0.855f, 0.08f, 0.085f);
        spot.LayPiece(pocket);
        if (pocket < 0.004f)
            spot.Sew(pocket + 0.002f, side + z);
    } else if (z > 0.82f) {
        // The slanted opening of a front pocket: at |x| = 0.12 for z = 0.9, and 0.15 for 0.85.
        spot.Sew(side - 0.12f - 0.6f * (0.9f - z), z);
    }
    spot.Sew(t - 0.772f, s, 0.7f);
    // Knees are pale, and hems dusty.
    const float knee = std::exp(-std::pow((t - Figure::Knee) / 0.06f, 2.0f) -
                                std::pow((s - 0.1f) / 0.05f, 2.0f)),
                dust = std::exp(-(0.8f - t) / 0.05f);
    spot.cloth.colour = spot.cloth.colour * (1 + outfit.wear * (0.35f * knee + 0.3f * dust));
    // Last, so that it covers the seams. A longer top hides the belt, and an overall needs none.
    if (outfit.cut != Outfit::Overall && outfit.hem > 0.94f)
        PaintBelt(spot);
}

void Tailor::PaintShoe(Spot& spot) const {
    const N5mVector q = Figure::Leg.Measure({std::abs(spot.at.x), spot.at.y, spot.at.z});
    const float ahead = q.z, height = Figure::Sole - q.x;
    // Round the leg is of no use on a foot, so the grain of the leather runs from heel to toe
    // instead. This must be set before Weave reads it.
    spot.round = ahead;
    Weave(spot, outfit.shoes, Outfit::Leather);
    spot.Sew(ahead - 0.105f, q.y, 0.9f);
    spot.Sew(ahead + 0.02f - 0.3f * height, height, 0.6f);
    constexpr float sole = 0.022f;
    spot.Sew(height - sole - 0.006f, ahead, 0.7f);
    spot.Lay(height - sole, {0.07f, 0.065f, 0.06f, 1});
    // Lay has kept the shine of the leather, so the sole is made dull here.
    spot.cloth.colour.a = height < sole ? 0.03f : spot.cloth.colour.a;
}
