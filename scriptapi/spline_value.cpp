/*
 * Gives scripts the native `spline` and the curve objects it returns. One variant holds whichever
 * kind of curve was asked for; its alternatives and the rows of Kinds share their order, so the
 * index links a curve with its factory and its saved form. MakeSpline finds the row, builds the
 * curve and feeds it knots through AddKnot, which the script's `add` uses too. AsPath hands the
 * same curve, not a copy, to code outside. Saving writes a `spline(...)` call that builds the
 * curve again.
 */
#include "scriptapi/spline_value.h"

#include "engine/script/bound_members.h"
#include "engine/script/call_arguments.h"
#include "engine/script/native.h"
#include "engine/script/storage.h"

#include <algorithm>
#include <array>
#include <string>
#include <variant>

// Splines in scripts:
//
//   way = spline('cardinal', 'vector', false, {0, vector(0, 0, 0)}, {10, vector(0, 0, 500)});
//   way.add(20, vector(0, 100, 500));
//   place = way(seconds);

namespace {

using Point = TVector<double>;
using ScriptSpline =
    std::variant<LinearSpline<double, double>, CardinalSpline<double, double>, LinearSpline<Point, double>,
                 CardinalSpline<Point, double>, BezierSpline<Point, double>>;
using SplineOwner = std::shared_ptr<ScriptSpline>;

// The words in `shape` and `values` are both what a script passes to `spline` and what Store
// writes, so a changed word no longer matches games saved before.
struct SplineKind {
    const char* shape;
    const char* values;
    const char* separator; // in saved games
    ScriptSpline (*make)(bool periodic);
};

template <std::size_t Index>
ScriptSpline Make(bool periodic) {
    return ScriptSpline(std::in_place_index<Index>, periodic);
}

// In the order of the variant's alternatives.
constexpr std::array<SplineKind, std::variant_size_v<ScriptSpline>> Kinds = {{
    {"linear", "number", ",", Make<0>},
    {"cardinal", "number", ",", Make<1>},
    {"linear", "vector", ",", Make<2>},
    {"cardinal", "vector", ", ", Make<3>},
    {"bezier", "vector", ",", Make<4>},
}};

// ---- Values

N5cHandle SplineToScript(double number) { return ScriptNumber(number); }
N5cHandle SplineToScript(const Point& point) { return N5cHandle::New<N5cVector>(point); }

void SplineFromScript(double& number, const N5cHandle& value) { number = value.GetNumber(); }
void SplineFromScript(Point& point, const N5cHandle& value) {
    // Null means that the value can't be read as a vector, so it has to be tested before the copy.
    const Point* const place = CallArguments::AsPlace(value.Get());
    if (!place)
        throw N5cException("spline: a vector is expected in each knot");
    point = *place;
}

// A knot as its parts come: the parameter, the value and, for Bezier curves, the tangent.
template <class GetPart>
void AddKnot(ScriptSpline& spline, GetPart part) {
    // The data is converted before the curve is touched, so a knot with a wrong value throws and
    // leaves the curve as it was. Part 2 is asked for only where the data has a tangent; other
    // kinds leave a third part unread.
    std::visit(
        [&](auto& curve) {
            typename std::decay_t<decltype(curve)>::Data data{};
            if constexpr (requires { data.tangent; }) {
                SplineFromScript(data.point, part(1));
                SplineFromScript(data.tangent, part(2));
            } else {
                SplineFromScript(data, part(1));
            }
            curve.AddKnot(part(0).GetNumber(), data);
        },
        spline);
}

// The overloads for plain values ignore the separator and take it only so that StoreKnots can call
// Write alike for every kind of data.
void Write(Storage& storage, const char* /*separator*/, double number) { storage.WriteDouble(number); }
void Write(Storage& storage, const char*, const Point& point) {
    storage.Printf("vector(%.16g,%.16g,%.16g)", point.x, point.y, point.z);
}
// Point and tangent come out as two parts of the knot, where AddKnot looks for them as parts 1 and
// 2.
void Write(Storage& storage, const char* separator, const BezierSplineData<Point>& data) {
    Write(storage, separator, data.point);
    storage.WriteText(separator);
    Write(storage, separator, data.tangent);
}

// ---- Members

ScriptResult Evaluate(SplineOwner& owner, N5cList& arguments, N5cHandle& result) {
    const double t = CallArguments(arguments).Number(0);
    // std::visit needs one return type for all alternatives, so numbers and vectors are both
    // turned into a handle inside the lambda.
    result = std::visit([t](const auto& curve) { return SplineToScript(curve.GetValue(t)); }, *owner);
    return ScriptResult::Success;
}

ScriptResult Differentiate(SplineOwner& owner, N5cList& arguments, N5cHandle& result) {
    const double t = CallArguments(arguments).Number(0);
    result = std::visit([t](const auto& curve) { return SplineToScript(curve.GetDerivative(t)); }, *owner);
    return ScriptResult::Success;
}

ScriptResult Add(SplineOwner& owner, N5cList& list, N5cHandle&) {
    const CallArguments arguments(list);
    // Here the call's own arguments are the parts: in add(20, p) part 0 is 20 and part 1 is p. In
    // `spline` they come out of one table per knot.
    AddKnot(*owner, [&](std::uint32_t index) { return arguments.At(index); });
    return ScriptResult::Success;
}

ScriptResult IsPeriodic(SplineOwner& owner, N5cHandle& value) {
    value = ScriptNumber(std::visit([](const auto& curve) { return curve.IsPeriodic(); }, *owner));
    return ScriptResult::Success;
}

ScriptResult GetPeriod(SplineOwner& owner, N5cHandle& value) {
    value = ScriptNumber(std::visit([](const auto& curve) { return curve.GetPeriod(); }, *owner));
    return ScriptResult::Success;
}

constexpr ScriptMember<SplineOwner> SplineMembers[] = {
    {.name = "add", .call = Add},
    {.name = "get", .call = Evaluate},
    {.name = "derivative", .call = Differentiate},
    {.name = "isPeriodic", .read = IsPeriodic},
    {.name = "period", .read = GetPeriod},
};

class SplineMetatable final : public N5cBoundObject<SplineOwner>, public N5cStorable {
public:
    explicit SplineMetatable(SplineOwner spline)
        : N5cBoundObject(std::move(spline), SplineMembers) {}

    ScriptResult Call(N5cList& arguments) override {
        N5cHandle result;
        return FinishScriptCall(Evaluate(owner, arguments, result), result);
    }
    N5cHandle Clone() override {
        // Copies the curve itself and not the pointer, so knots added to the clone don't reach the
        // original.
        return N5cHandle::New<SplineMetatable>(std::make_shared<ScriptSpline>(*owner));
    }
    void Store(Storage& storage) override {
        const SplineKind& kind = Kinds[owner->index()];
        storage.Printf("spline('%s','%s',", kind.shape, kind.values);
        std::visit([&](const auto& curve) { StoreKnots(storage, kind, curve); }, *owner);
        storage.WriteText(")");
    }

private:
    template <class Curve>
    static void StoreKnots(Storage& storage, const SplineKind& kind, const Curve& curve) {
        // One that has no period yet is periodic all the same.
        storage.WriteDouble(!curve.IsPeriodic() ? 0 : curve.GetPeriod() > 0 ? curve.GetPeriod() : 1);
        const auto& knots = curve.GetKnots();
        // Relies on knots sorted by rising t and takes them in runs of equal t, forward from run
        // to run but backward inside one. Knots at 0, 5 (a) and 5 (b) are written as 0, b, a; on
        // loading, a is added after b, goes before it, and the old order is back.
        for (auto knot = knots.begin(); knot != knots.end();) {
            const auto next =
                std::find_if(knot, knots.end(), [&](const auto& other) { return other.t > knot->t; });
            for (auto equal = next; equal != knot;) { // each goes before those that are there
                --equal;
                storage.Printf(",{%.16g%s", equal->t, kind.separator);
                Write(storage, kind.separator, equal->data);
                storage.WriteText("}");
            }
            knot = next;
        }
    }
};

// Shape, values, whether it is periodic, knots.
N5cHandle MakeSpline(N5cList& list) {
    const CallArguments arguments(list);
    const N5String shape = arguments.Text(0), values = arguments.Text(1);
    // The shape is tested alone first to tell the script which word is wrong: 'bezier' with
    // 'number' passes here and fails below as a data type.
    if (std::ranges::none_of(Kinds, [&](const SplineKind& kind) { return shape == kind.shape; }))
        throw N5cException("Invalid spline type");
    const auto kind = std::ranges::find_if(
        Kinds, [&](const SplineKind& row) { return shape == row.shape && values == row.values; });
    if (kind == Kinds.end())
        throw N5cException("Invalid spline data type");
    // Any number but 0 means periodic, so the period that Store writes in this place works as the
    // flag; its size isn't used here.
    const auto spline = std::make_shared<ScriptSpline>(kind->make(arguments.Number(2) != 0));
    for (std::uint32_t i = 3; arguments.Has(i); ++i)
        AddKnot(*spline, [knot = arguments.At(i)](std::uint32_t part) { return knot.ValueAt(part); });
    return N5cHandle::New<SplineMetatable>(spline);
}

} // namespace

std::shared_ptr<const Path> AsPath(const N5cHandle& value) {
    const auto* const spline = value.As<SplineMetatable>();
    if (!spline)
        return {};
    // Whether a curve is a Path is settled at compile time for each alternative; curves of numbers
    // give null.
    const Path* const path = std::visit(
        [](const auto& curve) -> const Path* {
            if constexpr (std::is_convertible_v<decltype(&curve), const Path*>)
                return &curve;
            else
                return nullptr;
        },
        *spline->owner);
    // Shares ownership with the script's value but points at the curve inside the variant, so the
    // whole variant stays alive even after the script has let go of it.
    return path ? std::shared_ptr<const Path>(spline->owner, path) : nullptr;
}

void RegisterSplineFunction() { RegisterNative("spline", MakeSpline); }
