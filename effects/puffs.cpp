#include "effects/puffs.h"

#include "effects/effect_haze.h"
#include "effects/effect_scene.h"
#include "effects/explosion_element.h"
#include "engine/application/application.h"
#include "engine/render/frustum.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr float Pi = std::numbers::pi_v<float>;

N5mVector TurnInto(const N5mVector& vector, const N5mMatrix& frame) {
    return {vector.DotWith(frame.x), vector.DotWith(frame.y), vector.DotWith(frame.z)};
}

} // namespace

// ---- The pieces

PuffCloud::PuffCloud(Kind kind, const PuffParams& params, const N5mVector& place, const N5mVector& axis)
    : kind(kind)
    , params(params) {
    const N5mMatrix aim = FrameOn(axis);
    for (Piece& piece : pieces) {
        const float round = 2 * Pi * RandomFraction(),
                    slope = std::tan(RandomFraction() * params.cone * Pi / 360);
        N5mVector way{slope * std::cos(round), slope * std::sin(round), 1};
        way = Normalized(way.TransformDirection(way, aim));
        piece.velocity = way * (params.speed * (1 + SignedRandom() * params.speedVariance));
        piece.place =
            place + Normalized({SignedRandom(), SignedRandom(), 0}) * (RandomFraction() * params.radius);
        piece.spin = SignedRandom() * params.spin;
        piece.size = params.size;
        piece.driesAfter = 2 * RandomFraction();
    }
}

bool PuffCloud::Advance(float time) {
    age += time;
    if (age > params.lifetime)
        return false;
    switch (kind) {
    case Smoke:
        Drift(time);
        break;
    case Water:
        Splash(time);
        break;
    case Dust:
        Settle(time);
        break;
    case Earth:
        Fly(time);
        break;
    }
    return true;
}

float PuffCloud::Fade(float appears) {
    if (params.lifetime <= appears) // it is gone before
        appears = params.lifetime / 2;
    const float rest = params.lifetime > appears ? (params.lifetime - age) / (params.lifetime - appears) : 0,
                left = std::clamp(rest, 0.0f, 1.0f);
    opacity = age < appears ? age / appears : std::sqrt(left);
    return left;
}

// In gusts of a wind that turns slowly.
void PuffCloud::Drift(float time) {
    const float left = Fade(5);
    const float gust =
        std::min(2 * std::pow(std::sin(left * params.gustRate * 4 * Pi), 16.0f), 1.0f) * params.wind;
    const float towards = 0.01f * age * params.windTurnRate; // radians
    const N5mVector blown{gust * std::sin(towards), gust * std::cos(towards), 0};
    const float lift = std::sqrt(opacity);
    for (Piece& piece : pieces)
        piece.place +=
            (blown + N5mVector{piece.velocity.x, piece.velocity.y, lift * piece.velocity.z}) * time;
}

// Water spreads only near the top of its column.
void PuffCloud::Splash(float time) {
    constexpr float top = 800, gravity = -125; // metres, metres per second, per second
    const float often = 60 * time;             // what slows it down is said for 60 frames a second
    Fade(1);
    for (Piece& piece : pieces) {
        const float spread = std::min(std::pow(std::max(piece.place.z / top, 0.0f), 8.0f) + 0.1f, 1.0f);
        piece.place +=
            N5mVector{spread * piece.velocity.x, spread * piece.velocity.y, piece.velocity.z} * time;
        const float height = std::clamp(piece.place.z / top, 0.0f, 1.0f), stop = std::pow(height, 64.0f);
        const float aside = std::pow(std::min(1.1f - stop, 1.0f), often);
        piece.velocity = {piece.velocity.x * aside, piece.velocity.y * aside,
                          (piece.velocity.z + gravity * time) * std::pow(1 - stop, often)};
        piece.size = std::min(std::pow(height, 8.0f) + 0.3f, 1.0f) * params.size;
    }
}

void PuffCloud::Settle(float time) {
    Fade(5);
    const float fall = std::sqrt(opacity);
    for (Piece& piece : pieces)
        piece.place +=
            N5mVector{piece.velocity.x, piece.velocity.y, -std::abs(piece.velocity.z) * fall} * time;
}

// Clods are thrown far within a moment, then they sink.
void PuffCloud::Fly(float time) {
    Fade(0.1f);
    const float slower = std::exp(-std::pow(25 * age / params.lifetime, 2.0f));
    const float aside = 0.99f * slower + 0.01f, up = 1.01f * slower - 0.01f;
    for (Piece& piece : pieces)
        piece.place +=
            N5mVector{aside * piece.velocity.x, aside * piece.velocity.y, up * piece.velocity.z} * time;
}

// Clods point where they were thrown, and turn from wet earth into dust.
SpriteBatch::Sprite PuffCloud::ShowClod(const Piece& piece, const N5mMatrix& toEye) const {
    constexpr N5mVector dust{0.2f, 0.16f, 0.12f};
    N5mVector way;
    piece.velocity.TransformDirection(way, toEye);
    const float dry = std::clamp(age - piece.driesAfter, 0.0f, 1.0f) * 255;
    return {piece.place, piece.size, piece.size,
            D3DCOLOR_ARGB(0, DWORD(dust.x * dry), DWORD(dust.y * dry), DWORD(dust.z * dry)),
            std::atan2(-way.x, way.y)};
}

void PuffCloud::Collect(std::vector<SpriteBatch::Sprite>& sprites, float part, const N5mMatrix& toEye) const {
    constexpr float seen = 0.004f;
    for (int number = 0; const Piece& piece : pieces) {
        ++number;
        // A camera within one would see it as a sheet.
        N5mVector eye;
        const float away = piece.place.TransformPoint(eye, toEye).Length() / std::max(piece.size, 0.01f);
        const float dense = opacity * part * std::clamp(4 * away - 1, 0.0f, 1.0f);
        if (dense < seen)
            continue;
        sprites.push_back(
            kind == Earth ? ShowClod(piece, toEye)
                          : SpriteBatch::Sprite{piece.place, piece.size, piece.size, 0, age * piece.spin});
        sprites.back().colour |= DWORD(dense * 255) << 24;
        sprites.back().quarter = number % 4;
    }
}

void PuffCloud::Widen(N5mVector& least, N5mVector& most) const {
    for (const Piece& piece : pieces)
        for (float N5mVector::*part : {&N5mVector::x, &N5mVector::y, &N5mVector::z}) {
            least.*part = std::min(least.*part, piece.place.*part - piece.size);
            most.*part = std::max(most.*part, piece.place.*part + piece.size);
        }
}

// ---- Emitters

// The wind blows along its Y axis at first: over a ship that smokes upwards, to the stern.
static N5mMatrix FrameOfWind(const N5mVector& normal) {
    N5mMatrix frame = FrameOn(normal);
    if (std::abs(frame.z.z) <= 0.99f)
        frame.y = -frame.y;
    return frame;
}

PuffEmitter::PuffEmitter(PuffCloud::Kind kind, const PuffParams& params, const Place& place, float period,
                         const char* texture, bool atOnce)
    : kind(kind)
    , params(params)
    , frame(FrameOfWind(place.normal))
    , position(TurnInto(place.position, frame))
    , axis(TurnInto(Normalized(place.axis), frame))
    , period(period > 0 ? std::max(period, params.lifetime / float(Most)) : 0)
    , waited(atOnce ? this->period : 0)
    , texture(LoadPuffTexture(texture)) {}

void PuffEmitter::EmitAt(const N5mVector& place, float age) {
    if (clouds.size() < Most)
        clouds.emplace_back(kind, params, place, axis).Advance(age);
}

void PuffEmitter::Update(float time, bool emits) {
    std::erase_if(clouds, [time](PuffCloud& cloud) { return !cloud.Advance(time); });
    if (!emits || period <= 0)
        return;
    waited = std::min(waited + time, period * Most);
    while (waited >= period) { // in a long frame several, one after the other
        waited -= period;
        EmitAt(position, waited);
    }
}

void PuffEmitter::FillUp() {
    constexpr int steps = 200;
    for (int i = 0; i < steps; ++i)
        Update(params.lifetime / steps);
}

bool PuffEmitter::IsInPicture(const N5mMatrix& toEye) const {
    N5mMatrix projection;
    DevGetTransform(TransformProjection, projection);
    N5tFrustum frustum;
    frustum.Build(toEye, projection, true);
    N5mVector least = position, most = position;
    for (const PuffCloud& cloud : clouds)
        cloud.Widen(least, most);
    return frustum.TestSphere((least + most) * 0.5f, (most - least).Length() / 2, N5tFrustum::WithoutDepth);
}

void PuffEmitter::Render(float opacity, bool inHalves) {
    if (clouds.empty())
        return;
    const WorldPlace placed(frame);
    N5mMatrix world, view;
    DevGetTransform(TransformWorld, world);
    DevGetTransform(TransformView, view);
    const N5mMatrix toEye = world * view;
    if (!IsInPicture(toEye))
        return;
    std::vector<SpriteBatch::Sprite> sprites;
    for (const PuffCloud& cloud : clouds)
        cloud.Collect(sprites, opacity, toEye);
    if (inHalves)
        batch.DrawHalf(std::move(sprites), texture, toEye, effectHaze.light);
    else
        batch.Draw(sprites, texture, toEye, effectHaze.light);
}

// ---- On the ground

GroundPlume::GroundPlume(PuffCloud::Kind kind, const PuffParams& params, const TVector<double>& place,
                         float period, float duration, const char* texture)
    : N5aTask("GroundPlume", 0, ExplosionElement::SplitMask)
    , place(place)
    , emitter(kind, params, {{}, Normalized(place.ToFloat()), Normalized(place.ToFloat())}, period, texture)
    , left(duration) {}

void GroundPlume::Update() {
    const float time = manager->clock.frameTime;
    emitter.Update(time, left > 0);
    left -= time;
    if (left <= 0 && emitter.IsEmpty())
        flags = Deleting;
}

void GroundPlume::Render(const N5mMatrix&, const N5mMatrix&, std::uint32_t) {
    const EffectScene::Viewer viewer = EffectScene::FindViewer().value_or(EffectScene::Viewer());
    N5mMatrix scene = viewer.turn;
    scene.t = viewer.ToScene(place);
    const WorldPlace placed(scene);
    emitter.Render(1, true);
}
