/*
 * Draws two kinds of trails: ribbons, made of segments that join, and rows of separate points.
 * Both keep a ring in which the new overwrites the oldest, take the object's place through
 * AddPoint, fade in Update and are drawn by Render. Places stay in doubles in the world and become
 * floats only relative to an origin, where they are small enough. A first point, a power of 0 or a
 * jump draws nothing and only sets where the trail goes on.
 */
#include "effects/traces.h"

#include "effects/effect_haze.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

// Metres between two frames. Nobody flies so far: he has been put elsewhere, and his trail begins anew.
constexpr double Jump = 5000;

// Where things are drawn.
N5mVector FindEye() {
    // The inverse leads from the camera back into the space of the current world matrix, so its
    // translation is the eye there. The world matrix must be set before.
    N5mMatrix world, view, toScene;
    DevGetTransform(TransformWorld, world);
    DevGetTransform(TransformView, view);
    return N5mMatrix::Inverse(toScene, world * view).t;
}

} // namespace

// ---- Ribbons

namespace {

constexpr float LongestSegment = 50; // metres
// A segment grows for so many seconds. So a hundred are enough for the whole life of a trail, however quick
// the frames are.
constexpr float GrowthTime = 0.034f;

const MeshData& Ribbon() {
    // Six vertices for each segment: along it from 0 to 1, across it from -0.5 to 0.5, then the
    // texture's coordinates and the segment's number, by which the shader can find its vectors.
    return GetSharedMesh(
        {"InversionTrace", VertexPosition | VertexTexture1 | VertexTexture2, 28, D3DPT_TRIANGLELIST,
         2 * RibbonTrace::Most, 1, [] {
             constexpr float corners[6][2] = {{0, 0}, {1, 0}, {0, 1}, {1, 0}, {1, 1}, {0, 1}};
             std::vector<float> vertices;
             for (unsigned i = 0; i < RibbonTrace::Most; ++i)
                 for (const auto& [x, y] : corners)
                     vertices.insert(vertices.end(), {x, y - 0.5f, 0, x, y, float(i), 0});
             return vertices;
         }});
}

} // namespace

RibbonTrace::RibbonTrace(const Look& look, IDirect3DTexture9* texture)
    : look(look)
    , effect(LoadEffect(look.effect))
    , texture(texture) {}

void RibbonTrace::AddPoint(const TVector<double>& position, float power) {
    const N5mVector way = (position - lastPoint).ToFloat();
    const float distance = way.Length();
    // Written as "not less than", so that a distance that isn't a number begins anew, too.
    if (!begun || power == 0 || !(distance < Jump)) {
        begun = true;
        lastPoint = position;
        return;
    }
    // A step below a millimetre leaves lastPoint alone, so that slow creeping adds up until it
    // counts.
    if (distance <= 0.001f || Lengthen(way, power))
        return;
    // 120 metres become segments of 50, 50 and 20.
    for (float done = 0; done < distance; done += LongestSegment)
        Append(way * (std::min(LongestSegment, distance - done) / distance), power);
}

bool RibbonTrace::Lengthen(const N5mVector& step, float power) {
    // The newest segment lies just before head; adding Most first keeps the unsigned index from
    // going below 0.
    Segment& newest = segments[(head + Most - 1) % Most];
    // After a pause or a jump lastPoint has moved away from the newest end, and a segment of its
    // own must begin.
    if (newest.power <= 0 || newest.age > GrowthTime || !(newest.end == lastPoint))
        return false;
    const N5mVector whole = newest.step + step;
    if (whole.Length() > LongestSegment)
        return false;
    length += step.Length();
    // The end is copied from lastPoint, so the exact comparison above holds in the next frame.
    lastPoint += Widen(step);
    newest.step = whole;
    newest.end = lastPoint;
    newest.power = power;
    return true;
}

void RibbonTrace::Append(const N5mVector& step, float power) {
    lastPoint += Widen(step);
    // The segment starts at the length reached so far; its own step is added only afterwards, so
    // the texture runs on without a seam.
    segments[head] = {power, look.brightening > 0 ? 0.0f : 1.0f, length, 0, step, lastPoint};
    length += step.Length();
    head = (head + 1) % Most;
}

void RibbonTrace::Update(float time) {
    for (Segment& segment : segments) {
        // A power of 0 marks a segment as free; Render and CountSegments pass over it.
        segment.power = std::max(0.0f, segment.power - look.powerLoss * time);
        segment.fade = std::min(1.0f, segment.fade + look.brightening * time);
        segment.age += time;
    }
}

int RibbonTrace::CountSegments() const {
    return int(std::ranges::count_if(segments, [](const Segment& segment) { return segment.power > 0; }));
}

// Where two segments meet they are equally bright.
float RibbonTrace::BrightnessAtEnd(unsigned number) const {
    const Segment& segment = GetSegment(number);
    // Number 0 is the newest. A segment's own brightness belongs to its start, so its end takes
    // that of the next newer one, if that begins within 0.1 metres.
    if (number > 0) {
        const Segment& newer = GetSegment(number - 1);
        if ((newer.end - Widen(newer.step) - segment.end).LengthSquared() < 0.01)
            return newer.power * newer.fade;
    }
    // With nothing joined on, a trail that brightens slowly ends in 0, as a new segment would
    // start.
    return look.brightening > 0 ? 0 : segment.power;
}

void RibbonTrace::Render() {
    if (!effect)
        return;
    D3DXVECTOR4 ends[Most], steps[Most], brightness[Most];
    unsigned count = 0;
    // Comes before FindEye, which reads the world matrix.
    const WorldPlace place(frame);
    const N5mVector eye = FindEye();
    for (unsigned i = 0; i < Most; ++i) {
        const Segment& segment = GetSegment(i);
        // The others move up without gaps, so that the first segments of the mesh are enough to
        // draw them.
        if (segment.power <= 0)
            continue;
        const N5mVector end = (segment.end - origin).ToFloat();
        const float clear = GetClearPart((end - segment.step - eye).Length());
        ends[count] = {end.x, end.y, end.z, segment.power * segment.fade * clear};
        steps[count] = {segment.step.x, segment.step.y, segment.step.z, segment.start};
        (&brightness[count / 4].x)[count % 4] = BrightnessAtEnd(i) * GetClearPart((end - eye).Length());
        ++count;
    }
    if (count == 0)
        return;
    effect->SetTexture("TraceTexture", texture);
    effect->SetVectorArray("Position", ends, count);
    effect->SetVectorArray("Direction", steps, count);
    // Four values share a vector: the value at index 6 is the z of the second. Rounded up, 9
    // segments send 3 vectors.
    effect->SetVectorArray("Powers", brightness, (count + 3) / 4);
    effect->SetFloat("PictureHeight", float(GetPictureSize().height));
    SetParameters(*effect);
    DrawWithEffect(effect.get(), Ribbon(), 2 * count);
}

InversionTrace::InversionTrace(IDirect3DTexture9* texture)
    : RibbonTrace({"ShipInversionTrace", 0.3f, 2.9f}, texture) {}

RocketTrace::RocketTrace(IDirect3DTexture9* texture)
    : RibbonTrace({"RocketInversionTrace", 0.5f, 0}, texture) {}

void RocketTrace::Update(float time) {
    RibbonTrace::Update(time);
    // RibbonTrace::Render asks for the rotation through SetParameters, so it only has to be kept
    // up to date here.
    spin += 0.3f * time;
}

void RocketTrace::SetParameters(N5xEffect& effect) {
    effect.SetMatrix("Rotation", N5mMatrix().RotationX(spin));
}

// ---- Points

namespace {

constexpr double Spacing = 8;        // metres
constexpr float Rise = 0.5f;         // of what a point lacks to the engine's power
constexpr unsigned TraceBatch = 200; // points in one draw
constexpr float DriftSpeed = 1;      // metres per second
constexpr float TracePointSize = 2000;

const MeshData& TracePoints() {
    return GetSharedMesh({"FlatInversionTrace", VertexTexture1, 8, D3DPT_POINTLIST, TraceBatch, 1,
                          [] { return NumberedVertices(TraceBatch); }});
}

} // namespace

FlatInversionTrace::FlatInversionTrace(IDirect3DTexture9* texture)
    : effect(LoadEffect("FlatInversionTrace"))
    , texture(texture) {}

void FlatInversionTrace::Append(const Point& point) {
    // When the ring is full the oldest point gives way; the count stays, and its last place is now
    // the freed one.
    if (count == Most)
        tail = (tail + 1) % Most;
    else
        ++count;
    At(count - 1) = point;
}

void FlatInversionTrace::AddPoint(const TVector<double>& position, float power) {
    const TVector<double> way = position - lastPoint;
    const double distance = way.Length();
    if (!begun || power == 0 || !(distance < Jump)) {
        begun = true;
        carry = 0;
        lastPoint = position;
        return;
    }
    if (distance == 0)
        return;
    float light = count > 0 ? At(count - 1).power : 0; // after a pause the trail comes up slowly
    // The carry is the way since the last point. With 5 metres carried and 20 flown, points come
    // at 3, 11 and 19, and 1 metre is carried on. So the spacing doesn't depend on the frame rate.
    double along = Spacing - carry;
    for (; along <= distance; along += Spacing) {
        // Halves the difference each time: from 0 towards 1 the points get 0.5, 0.75 and so on.
        light += (power - light) * Rise;
        Append({light, 0, lastPoint + way * (along / distance)});
    }
    carry = distance - (along - Spacing);
    lastPoint = position;
}

// Each place in the ring has its own way. Neighbours part, or the trail would become a wave.
TVector<double> FlatInversionTrace::GetDrift(unsigned number) {
    constexpr double turn = 2.4; // radians
    // Counted by the place in the ring and not from the tail, or a point would change direction
    // whenever an older one is dropped. After 3 seconds it is 3 metres away.
    const double direction = turn * ((tail + number) % Most), distance = DriftSpeed * At(number).age;
    return {std::cos(direction) * distance, 0, -std::sin(direction) * distance};
}

void FlatInversionTrace::Update(float time) {
    for (unsigned i = 0; i < count; ++i) {
        Point& point = At(i);
        // A point of full power lasts 10 seconds.
        point.power = std::max(0.0f, point.power - 0.1f * time);
        point.age += time;
    }
    // Only the old end is cleared. A dark point behind a brighter one stays in the ring, and
    // Render skips it.
    for (; count > 0 && At(0).power <= 0; --count)
        tail = (tail + 1) % Most;
}

void FlatInversionTrace::Render() {
    if (!effect || count == 0)
        return;
    const N5mVector eye = FindEye();
    effect->SetTexture("BillboardTexture", texture);
    effect->SetFloat("SparkleSize", TracePointSize);
    effect->SetFloat("PictureHeight", float(GetPictureSize().height));
    D3DXVECTOR4 batch[TraceBatch];
    unsigned collected = 0;
    const auto draw = [&] {
        if (collected > 0)
            effect->SetVectorArray("Particles", batch, collected);
        DrawWithEffect(effect.get(), TracePoints(), collected);
        collected = 0;
    };
    N5mVector before;
    for (unsigned i = 0; i < count; ++i) {
        const Point& point = At(i);
        N5mVector place = (point.position - origin).ToFloat(), drift = GetDrift(i).ToFloat();
        // Points are brought through the frame here, not by the world matrix, so the eye is sought
        // without it.
        place.TransformPointSelf(frame);
        drift.TransformDirection(drift, frame);
        // The place is remembered before the drift is added, so that the step follows the trail
        // itself.
        const N5mVector step = place - std::exchange(before, place);
        const float stepLength = step.Length();
        // 16 metres or more is a break; across it the trail has no direction.
        const bool goesOn = i > 0 && stepLength < 2 * Spacing;
        // With a step of 8, 0, 0 a drift of 3, 0, 4 becomes 0, 0, 4. The lower bound avoids a
        // division by 0 where two points coincide.
        if (goesOn) // aside: along the trail some would meet, and leave gaps
            drift -= step * (step.DotWith(drift) / std::max(step.LengthSquared(), 0.001f));
        place += drift;
        const N5mVector toEye = eye - place;
        const float distance = toEye.Length();
        // Along the trail it doesn't dazzle.
        const float along = goesOn ? step.DotWith(toEye) / std::max(stepLength * distance, 0.001f) : 0,
                    seen = point.power * GetClearPart(distance),
                    light = seen * std::sqrt(std::max(1 - along * along, 0.0f));
        // The root is the sine of the angle between trail and sight: at 30 degrees half the light
        // is left, straight along it none.
        if (light <= 0)
            continue;
        // Two values share one number: the light in whole 256ths, the age as the fraction. Light
        // 0.5 at 3 seconds gives 128.3. The age stops at 0.99, or it would carry over into the
        // light.
        batch[collected++] = {place.x, place.y, place.z,
                              std::floor(light * 256) + std::min(point.age * 0.1f, 0.99f)};
        if (collected == TraceBatch)
            draw();
    }
    // Draws the rest that didn't fill a batch.
    draw();
}
