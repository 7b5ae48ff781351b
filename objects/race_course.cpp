/*
 * Tells how a point lies to a tube around the smooth curve through the flags. ForEachPiece cuts
 * each segment into straight pieces and passes those that the point lies beside to a callback,
 * from which the queries take the best score, the position or the heading. The curve treats the
 * flags as a ring for its tangents, but the pieces end at the last flag.
 */
#include "objects/race_course.h"

#include <algorithm>
#include <cmath>

namespace {

float Mix(float a, float b, float part) { return a + part * (b - a); }
// Flat at both ends, so the tube leaves a flag without a kink: 0.25 gives 0.0625 * 2.5, about
// 0.16.
float Smooth(float part) { return part * part * (3 - 2 * part); }

SmoothCurve GetCurve(const std::vector<RaceCourse::Flag>& flags, std::size_t segment) {
    return {segment, flags.size(), [&](std::size_t i) { return flags[i].position; }};
}

} // namespace

TVector<double> RaceCourse::GetPoint(std::size_t segment, double part) const {
    return GetCurve(flags, segment).GetPoint(part);
}

N5mVector RaceCourse::GetDirection(std::size_t segment, double part) const {
    return GetCurve(flags, segment).GetDirection(part);
}

// The tube is as wide as the flags say, and always the same at the flags themselves.
float RaceCourse::GetRadius(std::size_t segment, float part) const {
    constexpr float gate = 300;
    // Doesn't wrap around as the curve does: the segment needs a flag after it.
    const Flag &a = flags[segment], &b = flags[segment + 1];
    const auto fade = [&](float distance, float zone, float wide) {
        return Mix(gate, wide, Smooth(distance / zone));
    };
    // With a zone of 0.1 and radii of 500 and 700, the fade aims at 520, the plain width where the
    // zone ends. At 0.05 it is half done: 300 + 0.5 * 220 = 410. A zone of 0 never gets here, so
    // nothing is divided by it.
    if (part < a.fadeZone)
        return fade(part, a.fadeZone, Mix(a.radius, b.radius, a.fadeZone));
    if (1 - part < b.fadeZone)
        return fade(1 - part, b.fadeZone, Mix(a.radius, b.radius, 1 - b.fadeZone));
    return Mix(a.radius, b.radius, part);
}

template <class Act>
void RaceCourse::ForEachPiece(const TVector<double>& point, Act act) const {
    for (std::size_t segment = 0; segment + 1 < flags.size(); ++segment) {
        const Flag &a = flags[segment], &b = flags[segment + 1];
        const SmoothCurve curve = GetCurve(flags, segment);
        // Three way points make four pieces, with ends at 0.25, 0.5, 0.75 and 1.
        const int count = a.wayPoints + 1;
        TVector<double> start = a.position;
        for (int i = 0; i < count; ++i) {
            const float s0 = static_cast<float>(i) / static_cast<float>(count);
            const float s1 = static_cast<float>(i + 1) / static_cast<float>(count);
            const TVector<double> end = curve.GetPoint(static_cast<double>(s1));
            Piece piece{segment, i, count, (end - start).ToFloat(), {}, 0, 0, 0};
            const N5mVector away = (point - start).ToFloat();
            // Has to come before the `continue`, or the next piece would begin at the wrong place.
            start = end;
            const float length = piece.way.LengthSquared();
            // The point's projection as a share of the piece. A piece without length gets -1 and
            // is skipped.
            piece.along = length > 0 ? away.DotWith(piece.way) / length : -1;
            // Outside a bend, a point can be past the end of one piece and not yet beside the
            // next; the extra tenth helps to bridge that gap.
            constexpr float most = 1.1f;
            if (piece.along < 0 || piece.along > most)
                continue;
            piece.aside = away - piece.way * piece.along;
            // The width at the far end counts where the piece begins.
            const auto between = [&](float near, float far) { return Mix(far, near, piece.along); };
            const float radius = between(GetRadius(segment, s0), GetRadius(segment, s1));
            piece.wall = radius > 0 ? piece.aside.Length() / radius : 1000;
            piece.deadZone = between(Mix(a.deadZone, b.deadZone, s0), Mix(a.deadZone, b.deadZone, s1));
            act(piece);
        }
    }
}

float RaceCourse::GetScore(const Piece& piece) {
    constexpr float thinnest = 0.0001f;
    // 1 on the wall itself, 0 at a dead zone's distance to either side: with 0.2, a wall of 0.9
    // scores 1 - 0.1 / 0.2 = 0.5, and the middle of the tube -4.
    return 1 - std::abs(piece.wall - 1) / std::max(piece.deadZone, thinnest);
}

float RaceCourse::GetDistanceScore(const TVector<double>& point, N5mVector& toCurve) const {
    float best = 0;
    ForEachPiece(point, [&](const Piece& piece) {
        // Only scores above 0 count, so toCurve stays as the caller left it when there are none.
        if (GetScore(piece) <= best)
            return;
        best = GetScore(piece);
        NormalizeFloatVector(toCurve, -piece.aside);
    });
    return best;
}

double RaceCourse::GetPosition(const TVector<double>& point) const {
    // Far below 0, because points well inside the tube have negative scores and need a position
    // too.
    float best = -100;
    double position = -1;
    const auto count = static_cast<double>(flags.size());
    ForEachPiece(point, [&](const Piece& piece) {
        if (GetScore(piece) <= best)
            return;
        best = GetScore(piece);
        const double passed = (piece.index + static_cast<double>(piece.along)) / piece.count;
        // Of four flags, halfway along the second of two pieces on segment 1: (1 + 0.75) / 4 =
        // 0.4375.
        position = (static_cast<double>(piece.segment) + passed) / count;
    });
    return position;
}

bool RaceCourse::IsInside(const TVector<double>& point) const {
    bool inside = false;
    ForEachPiece(point, [&](const Piece& piece) { inside |= piece.wall < 1; });
    return inside;
}

float RaceCourse::GetAlignment(const TVector<double>& point, const N5mVector& heading) const {
    float alignment = 0;
    ForEachPiece(point, [&](const Piece& piece) {
        if (piece.wall < 1)
            alignment = piece.way.DotWith(heading);
    });
    return alignment;
}
