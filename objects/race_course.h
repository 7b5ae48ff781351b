#pragma once

#include "engine/core/matrix.h"
#include "engine/core/splines.h"
#include "engine/core/vector.h"

#include <cstddef>
#include <vector>

// The way through the flags of a race: a smooth curve with a tube of changing width around it. In the track's
// own frame, in metres.
class RaceCourse {
public:
    struct Flag {
        TVector<double> position;
        float radius = 0;      // of the tube from here on
        int wayPoints = 0;     // rings between this flag and the next
        float deadZone = 0;    // how wide the edge of the tube is, in radii
        float fadeZone = 0.1f; // the part of the way on which the tube narrows towards a flag
    };

    std::vector<Flag> flags;

    TVector<double> GetPoint(std::size_t segment, double part) const;
    N5mVector GetDirection(std::size_t segment, double part) const; // of unit length
    float GetRadius(std::size_t segment, float part) const;

    float GetDistanceScore(const TVector<double>& point, N5mVector& toCurve) const; // 0 far from the tube
    double GetPosition(const TVector<double>& point) const; // 0 to 1 along the flags; -1 beside all pieces
    bool IsInside(const TVector<double>& point) const;
    // Above 0 for a heading along the course, 0 outside of the tube.
    float GetAlignment(const TVector<double>& point, const N5mVector& heading) const;

private:
    struct Piece {
        std::size_t segment;
        int index, count; // on the segment
        N5mVector way;    // from its start to its end
        N5mVector aside;  // from the curve to the point
        float along;      // how far the point is on it, 0 to 1 and a little more
        float wall;       // the point's distance from the curve, in radii of the tube
        float deadZone;
    };
    template <class Act>
    void ForEachPiece(const TVector<double>& point, Act act) const;
    static float GetScore(const Piece& piece);
};

// The smooth curve through points that repeat: from the point `start` to the next one.
struct SmoothCurve : HermiteCurve<TVector<double>> {
    template <class GetPointAt>
    SmoothCurve(std::size_t start, std::size_t count, GetPointAt get)
        : HermiteCurve{get(start), get((start + 1) % count), {}, {}} {
        leaving = (to - get((start + count - 1) % count)) * 0.5;
        arriving = (get((start + 2) % count) - from) * 0.5;
    }
    N5mVector GetDirection(double s) const {
        TVector<double> direction;
        return TVector<double>::GetNormalized(direction, GetTangent(s)).ToFloat();
    }
};
