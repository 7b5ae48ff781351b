#pragma once

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <vector>

// Curves through knots, over a parameter such as seconds. Outside of its knots an open curve keeps its end
// values; a periodic one begins anew where its last knot is, which stands for the first.
//
//   CardinalSpline<TVector<double>, double> way(true);
//   way.AddKnot(0, {0, 0, 0});
//   ...
//   place = way.GetValue(seconds);

// One piece from a point to the next, with the tangents there. Its parameter runs from 0 to 1.
template <class V, class T = double>
struct HermiteCurve {
    V from, to, leaving, arriving;

    V GetPoint(T s) const {
        const T s2 = s * s, s3 = s2 * s;
        return from * (2 * s3 - 3 * s2 + 1) + to * (3 * s2 - 2 * s3) + leaving * (s3 - 2 * s2 + s) +
               arriving * (s3 - s2);
    }
    V GetTangent(T s) const {
        const T s2 = s * s;
        return from * (6 * s2 - 6 * s) + to * (6 * s - 6 * s2) + leaving * (3 * s2 - 4 * s + 1) +
               arriving * (3 * s2 - 2 * s);
    }
};

template <class V, class T>
class BaseSpline {
public:
    virtual ~BaseSpline() = default;
    virtual V GetValue(const T& t) const = 0;
    virtual V GetDerivative(const T& t) const = 0; // 0 outside of an open curve's knots
    virtual T GetPeriod() const = 0;               // from the first knot to the last
    virtual bool IsPeriodic() const = 0;
};

// The kinds of curves say what is between two knots. V is what the curve gives, D what a knot holds.
template <class V, class D, class T>
class Spline : public BaseSpline<V, T> {
public:
    using Data = D;
    struct Knot {
        T t;
        D data;
    };

    explicit Spline(bool periodic = false)
        : periodic(periodic) {}

    // One with the same parameter as others goes before them.
    void AddKnot(const T& t, const D& data) {
        const auto next = std::ranges::find_if(knots, [&](const Knot& knot) { return knot.t >= t; });
        knots.insert(next, {t, data});
    }
    const std::vector<Knot>& GetKnots() const { return knots; }

    V GetValue(const T& t) const override {
        if (knots.empty())
            return {};
        const Place place = Find(t);
        return place.isKnot ? GetPoint(place.knot) : Evaluate(place.knot, place.part);
    }
    V GetDerivative(const T& t) const override {
        const Place place = Find(t);
        return place.isKnot ? V{} : Differentiate(place.knot, place.part);
    }
    T GetPeriod() const override { return knots.empty() ? T{} : knots.back().t - knots.front().t; }
    bool IsPeriodic() const override { return periodic; }

protected:
    // From a knot to the next one; the part of that way is 0 to 1.
    virtual V Evaluate(std::size_t knot, T part) const = 0;
    virtual V Differentiate(std::size_t knot, T part) const = 0;
    virtual V GetPoint(std::size_t knot) const = 0;

    std::vector<Knot> knots; // by their parameters
    bool periodic;

private:
    struct Place {
        std::size_t knot = 0;
        T part = 0;
        bool isKnot = true; // there is nothing but the knot
    };
    Place Find(T t) const {
        if (knots.size() < 2)
            return {};
        const T first = knots.front().t, period = GetPeriod();
        if (periodic && !(period > 0))
            return {knots.size() - 1};
        if (periodic)
            t = first + (t - first - std::floor((t - first) / period) * period);
        const auto next = std::ranges::find_if(knots, [&](const Knot& knot) { return knot.t > t; });
        if (next == knots.begin())
            return {};
        const auto knot = static_cast<std::size_t>(next - knots.begin()) - 1;
        if (next == knots.end())
            return {periodic ? 0 : knot}; // rounding may lead to the period's end
        return {knot, (t - knots[knot].t) / (next->t - knots[knot].t), false};
    }
};

template <class V, class T>
class LinearSpline final : public Spline<V, V, T> {
public:
    using Spline<V, V, T>::Spline;

private:
    V Evaluate(std::size_t i, T part) const override {
        return this->knots[i].data + (this->knots[i + 1].data - this->knots[i].data) * part;
    }
    V Differentiate(std::size_t i, T) const override { // by the parameter itself
        return (this->knots[i + 1].data - this->knots[i].data) *
               (1 / (this->knots[i + 1].t - this->knots[i].t));
    }
    V GetPoint(std::size_t i) const override { return this->knots[i].data; }
};

// Smooth, with tangents that come from the neighbours.
template <class V, class T>
class CardinalSpline final : public Spline<V, V, T> {
public:
    using Spline<V, V, T>::Spline;

private:
    HermiteCurve<V, T> GetPiece(std::size_t i) const {
        const auto& knots = this->knots;
        const std::size_t last = knots.size() - 1;
        const std::size_t before = i > 0 ? i - 1 : this->periodic ? last - 1 : 0;
        const std::size_t after = i + 2 <= last ? i + 2 : this->periodic ? 1 : last;
        return {knots[i].data, knots[i + 1].data, (knots[i + 1].data - knots[before].data) * T(0.5),
                (knots[after].data - knots[i].data) * T(0.5)};
    }
    V Evaluate(std::size_t i, T part) const override { return GetPiece(i).GetPoint(part); }
    V Differentiate(std::size_t i, T part) const override { return GetPiece(i).GetTangent(part); }
    V GetPoint(std::size_t i) const override { return this->knots[i].data; }
};

template <class V>
struct BezierSplineData {
    V point;
    V tangent; // to the next control point: a third of the way that the curve begins with
};

template <class V, class T>
class BezierSpline final : public Spline<V, BezierSplineData<V>, T> {
public:
    using Spline<V, BezierSplineData<V>, T>::Spline;

private:
    // The same curve by its tangents, which are three times as long.
    HermiteCurve<V, T> GetPiece(std::size_t i) const {
        const BezierSplineData<V>&a = this->knots[i].data, &b = this->knots[i + 1].data;
        return {a.point, b.point, a.tangent * T(3), b.tangent * T(3)};
    }
    V Evaluate(std::size_t i, T part) const override { return GetPiece(i).GetPoint(part); }
    V Differentiate(std::size_t i, T part) const override { // in the length of the knots' tangents
        return GetPiece(i).GetTangent(part) * T(1.0 / 3);
    }
    V GetPoint(std::size_t i) const override { return this->knots[i].data.point; }
};
