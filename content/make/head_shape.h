#pragma once

#include "content/make/faces.h"
#include "content/make/people.h"

#include <functional>

inline constexpr float Pi = 3.14159265f;
// From 0 to 1, smooth at both ends.
float Step(float from, float to, float value);
// 1 in the middle and 0 far away.
float Bump(float x, float z, float width, float height);

// The head with its neck as one surface, without ears. Whoever asks for a place on it says from where inside
// and in which direction: to which side (0 ahead, in radians) and in which row, from 0 at the neck's lower
// end to 1 at the crown.
struct HeadPlace {
    float side = 0, row = 0;
};
inline HeadPlace operator+(const HeadPlace& a, const HeadPlace& b) {
    return {a.side + b.side, a.row + b.row};
}
inline HeadPlace operator*(const HeadPlace& a, float part) { return {a.side * part, a.row * part}; }

class HeadShape {
public:
    explicit HeadShape(const Look& look);

    float DistanceOf(const N5mVector& at) const; // less than 0 inside
    N5mVector NormalAt(const N5mVector& at) const;
    N5mVector Find(const HeadPlace& place) const;
    HeadPlace PlaceOf(const N5mVector& at) const; // from the chin upwards
    N5mVector Front(const N5mVector& at) const;   // the surface as somebody sees it who stands ahead
    // How much light from all sides comes here, 0 to 1.
    float OpennessOf(const N5mVector& at, const N5mVector& normal) const;

    // How thick the hair lies here; 0 on bare skin. How far above the hairline a place is, in metres.
    float HairAt(const N5mVector& at) const;
    float AboveHairline(const N5mVector& at) const;
    float BeardAt(const N5mVector& at) const; // where one would grow, 0 to 1

    // ---- Eyes and mouth, which have edges of their own. Angles go round, 0 at the outer corner and at the
    // right.

    static constexpr float EyeSize = 0.0152f;
    // On a ball round the right eye, larger than it by so much: where its lids end.
    N5mVector LidEdge(float angle, float over) const;
    // Before the lips are bent to the face: the outer border of them, and the line on which they meet.
    N5mVector LipBorder(float angle) const;
    N5mVector LipLine(float angle) const;
    float LipsAt(const N5mVector& at) const; // 1 on them, 0 outside
    float FromLipLine(const N5mVector& at) const;
    N5mVector NoseTip() const; // x says how wide it is, times the usual
    // To the side of the fold between the nose and the corner of the mouth.
    static float FromFold(const N5mVector& at);

    const Look& look;
    const Face face;

private:
    float MouthWidth() const { return 0.0245f + 0.0015f * f.mouth; } // half of it
    float LipHeight(float angle) const;
    float SkullOf(const N5mVector& at) const;
    float NeckOf(const N5mVector& at) const;
    float ReliefOf(const N5mVector& at) const;

    const Features& f;
};
