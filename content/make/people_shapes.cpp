/*
 * Makes round shapes for people from profiles turned about z. Ball and Limb build their profile
 * along that axis and give it to Turn, then stretch or lean the result into place.
 */
#include "content/make/people.h"

#include <algorithm>
#include <cmath>

Shape Turn(std::vector<Turning> profile, int sides) {
    for (auto& [z, radius] : profile)
        z *= Enlarged, radius *= Enlarged;
    return Lathe(profile, sides, Enlarged)
        .Placed(N5mMatrix().Scaling(1 / Enlarged, 1 / Enlarged, 1 / Enlarged));
}

Shape Ball(const N5mVector& centre, const N5mVector& radii, int sides) {
    std::vector<Turning> profile;
    for (int i = 0; i <= sides / 2; ++i) {
        const float angle = (static_cast<float>(i) / static_cast<float>(sides / 2) - 0.5f) * 3.14159265f;
        // At the poles the cosine is about 0, and 0.01 keeps a small ring there. With 8 sides
        // there are five rings, 45 degrees apart.
        profile.push_back({std::sin(angle), std::max(std::cos(angle), 0.01f)});
    }
    N5mMatrix place;
    place.Scaling(radii.x, radii.y, radii.z);
    place.t = centre;
    return Turn(profile, sides).Placed(place);
}

Shape Limb(const N5mVector& from, const N5mVector& to, float thick, float thin, int sides) {
    const N5mVector way = to - from;
    const float length = way.Length();
    std::vector<Turning> profile;
    for (const float part : {-0.95f, -0.55f})
        profile.push_back({part * thick, thick * std::sqrt(1 - part * part)});
    profile.push_back({0, thick});
    profile.push_back({length, thin});
    for (const float part : {0.55f, 0.95f})
        profile.push_back({length + part * thin, thin * std::sqrt(1 - part * part)});
    N5mMatrix lean;
    lean.z = way * (1 / length);
    // Finds a direction across the limb. The first formula would vanish for an upright limb, the
    // second would divide by zero for a level one. The two ends must differ, since the length
    // divides.
    const bool isLevel = std::abs(lean.z.z) < 0.5f;
    N5mVector::Normalize(lean.x,
                         isLevel ? N5mVector{-lean.z.y, lean.z.x, 0} : N5mVector{1, 0, -lean.z.x / lean.z.z});
    lean.z.Cross(lean.y, lean.x);
    lean.t = from;
    return Turn(profile, sides).Placed(lean);
}
