/*
 * Runs the ball game: it moves the ball, bounces it off the walls, finds goals, tells players
 * where to go and draws the field. Places are judged in the field's own frame, with the floor at Z
 * 0 and the middle at X and Y 0; ToField and ToLocation convert. In each frame Ball::Update takes
 * kicks from ships that touch it, lets Fly move it with HitsWall and KeepInside, then hands it to
 * CheckGoal. A goal starts a flash, which GameField::Update counts down and DrawLight shows, and
 * restarts the ball.
 */
#include "stations/ball_game.h"

#include "effects/drawing.h"
#include "engine/render/node.h"
#include "engine/render/resource_cache.h"
#include "engine/render/state_scope.h"
#include "engine/script/vm.h"
#include "objects/flight/dynamic_ship.h"
#include "objects/game_scene.h"
#include "objects/object_value.h"
#include "objects/physics/body_frame.h"
#include "world/ball.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

// The walls by their normals into the field, and how far they are from the middle of the floor, as parts of
// the field's size.
struct Wall {
    N5mVector normal, place;
};
// Places are multiplied by the size: at 3000, 4000, 1000 the fifth wall lies at Y -2000. Z starts
// at the floor, so it goes from 0 to 1, not from -0.5 to 0.5.
constexpr Wall walls[] = {{{0, 0, 1}, {0, 0, 0}},     {{0, 0, -1}, {0, 0, 1}},    {{1, 0, 0}, {-0.5f, 0, 0}},
                          {{-1, 0, 0}, {0.5f, 0, 0}}, {{0, 1, 0}, {0, -0.5f, 0}}, {{0, -1, 0}, {0, 0.5f, 0}}};

N5mVector Times(const N5mVector& a, const N5mVector& b) { return {a.x * b.x, a.y * b.y, a.z * b.z}; }

void PostGameEvent(const char* type, const char* key, const N5cHandle& value, const LiveObject* ship) {
    const N5cHandle event = MakeEvent(type);
    if (key)
        event.Member(key).Set(value);
    if (ship && ship->GetDescription())
        event.Member("ship").Set(MakeObjectValue(ship->GetDescription()));
    N5cVM::Instance()->PostEvent(event);
}

} // namespace

// ---- The field

void GameField::InitFromDescription(dmLocationObject* record) {
    ArtificialObject::InitFromDescription(record);
    const auto* field = dynamic_cast<const dmFootballField*>(record);
    // One side of zero or less rejects all three, and the default size stays, so the size keeps
    // every side above zero.
    if (field && field->Dimensions.x > 0 && field->Dimensions.y > 0 && field->Dimensions.z > 0)
        size = field->Dimensions;
    if (!field)
        return;
    gateWidth = field->GateWidth;
    postFile = field->GateModel;
}

void GameField::CreateShadow() {
    ArtificialObject::CreateShadow();
    // The argument is worked out before the call, so the new model is acquired before the old one
    // is released.
    if (ResourceCache* store = GetModelStore(); store && !postFile.IsEmpty())
        store->ReleaseModel(std::exchange(post, store->AcquireModel(postFile.CharPtr())));
}

void GameField::ReleaseShadow() {
    ArtificialObject::ReleaseShadow();
    if (ResourceCache* store = GetModelStore())
        store->ReleaseModel(std::exchange(post, nullptr));
}

N5mVector GameField::ToField(const TVector<double>& point) const {
    // Subtracts in double and only then goes to float, which would lose small distances far from
    // the origin.
    return ToBody(GetOrientation(), (point - GetPosition()).ToFloat());
}
TVector<double> GameField::ToLocation(const N5mVector& point) const {
    return GetPosition() + Widen(ToWorld(GetOrientation(), point));
}
TVector<double> GameField::GetCentre() const { return ToLocation({0, 0, size.z / 2}); }

bool GameField::HitsWall(const TVector<double>& point, float radius, N5mVector* normal) const {
    const N5mVector inField = ToField(point);
    for (const Wall& wall : walls) {
        // The distance is signed, so a place behind the wall counts too. With radius 40 a ball at
        // height 19 hits the floor, as 19 < 20. In a corner the first wall of the table wins, and
        // Fly asks again for the next.
        if ((inField - Times(wall.place, size)).DotWith(wall.normal) >= radius / 2)
            continue;
        if (normal)
            *normal = ToWorld(GetOrientation(), wall.normal);
        return true;
    }
    return false;
}

TVector<double> GameField::KeepInside(const TVector<double>& point, float radius) const {
    // Room is at most half the smallest side, or std::clamp would get a lower bound above its
    // upper one, which is undefined. In the default field radius 58 allows Z from 58 to 942, and
    // radius 600 pins it to 500.
    const float room = std::min({radius, size.x / 2, size.y / 2, size.z / 2});
    const N5mVector at = ToField(point);
    return ToLocation({std::clamp(at.x, room - size.x / 2, size.x / 2 - room),
                       std::clamp(at.y, room - size.y / 2, size.y / 2 - room),
                       std::clamp(at.z, room, size.z - room)});
}

void GameField::CheckGoal(Ball& ball) {
    constexpr float depth = 25; // metres, besides the ball's own
    const N5mVector at = ToField(ball.GetPosition());
    // Leaves unless the ball is in the upper half, within the goal's width and near an end. With
    // length 4000 and radius 58 it scores from 1917 metres off the middle; KeepInside holds it at
    // 1942, which still counts.
    if (at.z < size.z / 2 || std::abs(at.x) > size.x * gateWidth / 2 ||
        size.y / 2 - std::abs(at.y) > ball.GetRadius() + depth)
        return;
    // Team 1 attacks the end at -Y, so a ball there is its point. That end has flash 0, the
    // reverse of the team's number.
    const bool scoredByFirst = at.y < 0;
    flashes[scoredByFirst ? 0 : 1] = 1;
    PostGameEvent("Goal", "team", N5cHandle::New<N5cNumber>(scoredByFirst ? 1 : 0), ball.GetLastKicker());
    // Takes the ball out of the goal at once, or the next frame could score again.
    ball.Restart(GetCentre());
}

N5mVector GameField::GetAttackDirection(int team) const {
    return ToWorld(GetOrientation(), {0, team == 1 ? -1.0f : 1.0f, 0});
}

N5mVector GameField::GetGoalDirection(int team, const TVector<double>& from) const {
    return Normalized(
        (ToLocation({0, (team == 1 ? -0.5f : 0.5f) * size.y, 0.75f * size.z}) - from).ToFloat());
}

TVector<double> GameField::GetGuardPoint(int team, const TVector<double>& ball) const {
    const float x = ToField(ball).x;
    // Halfway from the middle to the own end, level with the ball. In the default field, team 1
    // with a ball at X 300 gets (300, 1000, 500); a ball beyond a side wall gives X 0.
    return ToLocation({std::abs(x) > size.x / 2 ? 0 : x, (team == 1 ? 0.25f : -0.25f) * size.y, size.z / 2});
}

bool GameField::IsInDefence(int team, const TVector<double>& point) const {
    // The sign makes the own half positive for either team. By default the defence begins 600
    // metres from the middle.
    return ToField(point).y * (team == 1 ? 1 : -1) > 0.15f * size.y;
}

void GameField::Update() {
    ArtificialObject::Update();
    for (float& flash : flashes)
        flash = std::max(flash - game.clock.frameTime, 0.0f);
}

namespace {

// From -0.5 to 0.5 in X and Y, with so many pictures each way.
template <int Tiles>
std::vector<float> MakePlane() {
    // A corner is X, Y, Z, U, V: five floats, the 20 bytes of the stride. V falls as Y rises, so
    // the picture's top is at +Y.
    return {-0.5f, -0.5f, 0, 0, Tiles, 0.5f, -0.5f, 0, Tiles, Tiles,
            -0.5f, 0.5f,  0, 0, 0,     0.5f, 0.5f,  0, Tiles, 0};
}
const MeshData& Plane(bool isTiled) {
    constexpr DWORD format = VertexPosition | VertexTexture1;
    return isTiled ? GetSharedMesh({"Football_walls", format, 20, D3DPT_TRIANGLESTRIP, 2, 1, MakePlane<2>})
                   : GetSharedMesh({"Football_plane", format, 20, D3DPT_TRIANGLESTRIP, 2, 1, MakePlane<1>});
}

void DrawPanel(const N5mMatrix& place, const char* picture, float light, bool isTiled = false) {
    // The light becomes a grey that the texture stage multiplies with the picture: 0.4 gives 102,
    // so the factor is 0xFF666666.
    const DWORD part = DWORD(std::clamp(light, 0.0f, 1.0f) * 255);
    DevGetDevice()->SetRenderState(D3DRS_TEXTUREFACTOR, 0xFF000000 | part << 16 | part << 8 | part);
    DevSetTexture(LoadEffectTexture(picture), 0);
    const MeshData& mesh = Plane(isTiled);
    const WorldPlace placed(place);
    DevDrawVertexBuffer(mesh.vertices.get(), mesh.stride, mesh.vertexFormat, D3DPT_TRIANGLESTRIP, 0, 2);
}

} // namespace

// Its walls and goals are pictures of light, which can be seen through. A goal flashes for a second when
// somebody scores.
void GameField::DrawLight() const {
    IDirect3DDevice9& device = *DevGetDevice();
    DevApplyStagePreset(0);
    StateScope states;
    states.SetDepth(StateScope::DepthTested);
    states.Blend(D3DBLEND_ONE, D3DBLEND_ONE);
    states.Render(D3DRS_CULLMODE, D3DCULL_NONE);
    DevSetRenderState(StateLighting, 0);
    device.SetTextureStageState(0, D3DTSS_COLORARG1, D3DTA_TEXTURE);
    device.SetTextureStageState(0, D3DTSS_COLOROP, D3DTOP_MODULATE);
    device.SetTextureStageState(0, D3DTSS_COLORARG2, D3DTA_TFACTOR);
    const float x = size.x, y = size.y, z = size.z;
    DrawPanel({{x, 0, 0}, {0, y, 0}, {0, 0, 1}, {}}, "Models\\FoolballField\\field.tga", 1);
    DrawPanel({{x, 0, 0}, {0, y, 0}, {0, 0, 1}, {0, 0, z}}, "Models\\FoolballField\\pole01.tga", 1, true);
    for (const float side : {-0.5f, 0.5f}) {
        DrawPanel({{0, y, 0}, {0, 0, z}, {1, 0, 0}, {side * x, 0, z / 2}},
                  "Models\\FoolballField\\pole01.tga", 1, true);
        DrawPanel({{x, 0, 0}, {0, 0, z}, {0, 1, 0}, {0, side * y, z / 2}},
                  "Models\\FoolballField\\pole01.tga", 1, true);
        constexpr float dim = 0.4f;
        // One sine wave while the time left falls from 1 to 0: at 0.75 the flash is 0, at 0.25 it
        // is 1. The light swings between 0.4 and 1, and rests at 0.4 afterwards.
        const float left = flashes[side < 0 ? 0 : 1],
                    flash = left > 0 ? (std::sin(2 * std::numbers::pi_v<float> * left) + 1) / 2 : 0;
        DrawPanel({{gateWidth * x, 0, 0}, {0, 0, z / 2}, {0, 1, 0}, {0, side * y, 0.75f * z}},
                  side < 0 ? "Models\\FoolballField\\gate1.tga" : "Models\\FoolballField\\gate2.tga",
                  dim + (1 - dim) * flash);
    }
    DevSetRenderState(StateLighting, 1);
    DevApplyStagePreset(0);
}

// Masts stand in the corners, each a quarter turn after the last, and beside the goals, where the second of a
// pair mirrors the first.
void GameField::DrawMasts(DWORD flags, DrawExtra extra) {
    const N5mVector corners[] = {{0.5f, -0.5f, 0}, {0.5f, 0.5f, 0}, {-0.5f, 0.5f, 0}, {-0.5f, -0.5f, 0}};
    constexpr double right = std::numbers::pi / 2;
    constexpr float modelled = 1000; // metres, their height
    const float height = size.z / modelled;
    for (int i = 0; i < 4; ++i) {
        const WorldPlace placed(ScalingMatrix(1, 1, height) * RotationZMatrix(i * right) *
                                TranslationMatrix(Times(corners[i], size)));
        ArtificialObject::Render(flags, extra);
    }
    if (!post || !GetModelNode() || !IsVisible())
        return;
    for (const N5mVector& corner : corners) {
        const bool isMirrored = corner.x * corner.y < 0;
        const WorldPlace placed(ScalingMatrix(isMirrored ? -1 : 1, 1, height) *
                                RotationZMatrix(corner.y > 0 ? right : 3 * right) *
                                TranslationMatrix(Times(corner, {gateWidth * size.x, size.y, 0})));
        // Mirroring reverses the winding of the triangles, so the culling has to be reversed with
        // it.
        DevSetRenderState(StateCull, isMirrored ? D3DCULL_CCW : D3DCULL_CW);
        post->Draw(flags, extra);
    }
    DevSetRenderState(StateCull, D3DCULL_CW);
}

void GameField::Render(DWORD flags, DrawExtra extra) {
    DrawMasts(flags, extra);
    if (!(flags & DrawWithCallback) && IsVisible())
        DrawLight();
}

// ---- The ball

void Ball::InitFromDescription(dmLocationObject* record) {
    ArtificialObject::InitFromDescription(record);
    constexpr float unseen = 58; // metres each way, until its model is there: players already hit it
    SetDimensions({unseen, unseen, unseen});
    if (const auto* ball = dynamic_cast<const dmBall*>(record)) {
        velocity = ball->Velocity;
        inertia = ball->Inertia;
        interval = ball->Interval;
        fieldName = ball->Field;
    }
}

void Ball::SaveToDescription() {
    ArtificialObject::SaveToDescription();
    if (auto* ball = dynamic_cast<dmBall*>(GetDescription())) {
        ball->Velocity = velocity;
        ball->Inertia = inertia;
        ball->Interval = interval;
    }
}

// Searches by name when first needed and keeps the result, so the ball may be set up before its
// field. While none is found, each call goes through all objects again.
GameField* Ball::GetField() const {
    for (LiveObject* object : AllCollection<LiveObject>::Array)
        if (field.IsNull() && object->GetDescription() && object->GetDescription()->Name == fieldName)
            field = dynamic_cast<GameField*>(object);
    return dynamic_cast<GameField*>(field.Get());
}

void Ball::Kick(const TVector<double>& from, float strength, LiveObject* ship) {
    constexpr float speed = 200; // metres per second, at full strength
    if (!IsActive())
        return;
    velocity += Normalized((GetPosition() - from).ToFloat()) * (strength * speed);
    lastKicker = ship;
}

TVector<double> Ball::PredictPosition(float seconds) const {
    // The way at a speed that decays by exp(-inertia * t), which Fly's steps come close to. With
    // inertia 0.7, one second counts as 0.72, so 100 metres per second give 72 metres. Zero
    // inertia would divide by zero. Walls are ignored.
    const float way = inertia > 0 ? (1 - std::exp(-inertia * seconds)) / inertia : seconds;
    return GetPosition() + Widen(velocity * way);
}

void Ball::Restart(const TVector<double>& point) {
    SetPosition(point);
    velocity = {};
    restartTime = interval;
}

void Ball::Update() {
    ArtificialObject::Update();
    const float time = game.clock.frameTime;
    restartTime = std::max(restartTime - time, 0.0f);
    GameField* const ground = GetField();
    if (!ground)
        return;
    // A touch kicks in each frame that it lasts, so the strength follows the frame's time: full at
    // 60 frames a second, half at 120, which is the same push per second. Longer frames are capped
    // at full strength.
    for (std::uint32_t i = 0; i < AllCollection<DynamicShip>::Array.Count(); ++i)
        if (DynamicShip* ship = AllCollection<DynamicShip>::Array[i];
            (ship->GetPosition() - GetPosition()).Length() < ship->GetRadius() + GetRadius())
            Kick(ship->GetPosition(), std::min(60 * time, 1.0f), ship);
    Fly(*ground, time);
    ground->CheckGoal(*this);
}

void Ball::Fly(const GameField& ground, float time) {
    TVector<double> next = GetPosition() + Widen(velocity * time);
    N5mVector normal;
    constexpr int mostBounces = 5;
    for (int i = 0; i < mostBounces && ground.HitsWall(next, GetRadius(), &normal); ++i) {
        const float into = velocity.DotWith(normal);
        // The ball is already leaving this wall, and mirroring its velocity would send it back in.
        if (into >= 0)
            break;
        // Mirrors the part that goes into the wall: an into of -50 adds 100 along the normal, so
        // the ball leaves at 50. The step is then tried again from the old position, as another
        // wall may be in its way.
        velocity -= normal * (2 * into);
        next = GetPosition() + Widen(velocity * time);
    }
    SetPosition(ground.HitsWall(next, GetRadius()) ? ground.KeepInside(next, GetRadius()) : next);
    // Without the limit, a frame of two seconds at inertia 0.7 would give a factor of -0.4 and
    // turn the ball round.
    velocity *= std::max(1 - inertia * time, 0.0f);
}
