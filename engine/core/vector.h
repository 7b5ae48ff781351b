#pragma once

#include <cmath>

// Points are row vectors: a point times a matrix is x * row X + y * row Y + z * row Z + row T.
// Sums and products are taken in double and stored as they come out, so every machine gets the same numbers.
// An output may be one of the inputs.

struct N5mMatrix;

// A position, a direction or a set of three angles in radians.
struct N5mVector {
    float x = 0;
    float y = 0;
    float z = 0;

    void Set(float newX, float newY, float newZ) { *this = {newX, newY, newZ}; }

    N5mVector& Add(const N5mVector& other, N5mVector& out) const;
    N5mVector& Subtract(const N5mVector& other, N5mVector& out) const;
    N5mVector& Scale(N5mVector& out, double factor) const;
    N5mVector& Divide(N5mVector& out, double divisor) const;
    N5mVector& DivideSelf(double divisor) { return Divide(*this, divisor); }

    static float Dot(const N5mVector& a, const N5mVector& b) { return a.DotWith(b); }
    float DotWith(const N5mVector& other) const;
    N5mVector& Cross(N5mVector& out, const N5mVector& other) const;

    float Length() const;
    float LengthSquared() const { return DotWith(*this); }

    // A vector of up to 0.000001 is copied as it is.
    static N5mVector& Normalize(N5mVector& out, const N5mVector& in);
    // The part of a vector that lies along an axis of any length.
    static N5mVector& ProjectOnto(N5mVector& out, const N5mVector& axis, const N5mVector& vector);

    N5mVector& TransformPoint(N5mVector& out, const N5mMatrix& matrix) const;
    N5mVector& TransformPointSelf(const N5mMatrix& matrix) { return TransformPoint(*this, matrix); }
    // Without the translation.
    N5mVector& TransformDirection(N5mVector& out, const N5mMatrix& matrix) const;

    bool operator==(const N5mVector&) const = default;
};

// Only a zero vector is copied as it is.
N5mVector& NormalizeFloatVector(N5mVector& out, const N5mVector& in);

inline N5mVector operator+(const N5mVector& a, const N5mVector& b) {
    return {a.x + b.x, a.y + b.y, a.z + b.z};
}
inline N5mVector operator-(const N5mVector& a, const N5mVector& b) {
    return {a.x - b.x, a.y - b.y, a.z - b.z};
}
inline N5mVector operator-(const N5mVector& a) { return {-a.x, -a.y, -a.z}; }
inline N5mVector operator*(const N5mVector& a, float s) { return {a.x * s, a.y * s, a.z * s}; }
inline N5mVector operator*(float s, const N5mVector& a) { return a * s; }
inline N5mVector& operator+=(N5mVector& a, const N5mVector& b) { return a = a + b; }
inline N5mVector& operator-=(N5mVector& a, const N5mVector& b) { return a = a - b; }
inline N5mVector& operator*=(N5mVector& a, float s) { return a = a * s; }

// Places in the world: the game's distances are too long for floats.
template <typename T>
struct TVector {
    T x = 0;
    T y = 0;
    T z = 0;

    void Zero() { *this = {}; }
    void Set(T newX, T newY, T newZ) { *this = {newX, newY, newZ}; }
    void SetFromFloat(const N5mVector& from) { *this = {from.x, from.y, from.z}; }
    N5mVector& ToFloat(N5mVector& out) const { return out = ToFloat(); }
    N5mVector ToFloat() const {
        return {static_cast<float>(x), static_cast<float>(y), static_cast<float>(z)};
    }

    TVector& Add(const TVector& other, TVector& out) const { return out = *this + other; }
    TVector& Scale(TVector& out, T factor) const { return out = *this * factor; }
    TVector& DivideByScalar(TVector& out, T divisor) const { return out = *this * (1 / divisor); }
    TVector& Cross(TVector& out, const TVector& other) const {
        return out = {y * other.z - z * other.y, z * other.x - x * other.z, x * other.y - y * other.x};
    }
    T DotWith(const TVector& other) const { return x * other.x + y * other.y + z * other.z; }
    TVector& TransformPoint(TVector& out, const N5mMatrix& matrix) const;

    T Length() const { return std::sqrt(LengthSquared()); }
    T LengthSquared() const { return DotWith(*this); }

    // In place; a zero vector turns into numbers that are none.
    TVector& Normalize() { return DivideByScalar(*this, Length()); }
    // Only a zero vector is copied as it is.
    static TVector& GetNormalized(TVector& out, const TVector& in) {
        const T length = in.Length();
        return out = length > 0 ? in * (1 / length) : in;
    }

    bool operator==(const TVector&) const = default;

    friend TVector operator+(const TVector& a, const TVector& b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
    friend TVector operator-(const TVector& a, const TVector& b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
    friend TVector operator-(const TVector& a) { return {-a.x, -a.y, -a.z}; }
    friend TVector operator*(const TVector& a, T s) { return {a.x * s, a.y * s, a.z * s}; }
    friend TVector operator*(T s, const TVector& a) { return a * s; }
    friend TVector& operator+=(TVector& a, const TVector& b) { return a = a + b; }
    friend TVector& operator-=(TVector& a, const TVector& b) { return a = a - b; }
    friend TVector& operator*=(TVector& a, T s) { return a = a * s; }
};

extern template struct TVector<double>;

inline TVector<double> Widen(const N5mVector& v) { return {v.x, v.y, v.z}; }
