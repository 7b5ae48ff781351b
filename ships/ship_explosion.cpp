#include "ships/ship_explosion.h"

#include "effects/drawing.h"
#include "effects/effect_scene.h"
#include "engine/render/node.h"
#include "objects/game_scene.h"
#include "objects/physics/body_frame.h"
#include "objects/physics/physics_solver.h"
#include "objects/physics/sphere_tests.h"
#include "universe/location.h"

#include <algorithm>

// ---- Pieces

ShipPart::ShipPart(GameScene& game, N5tNode& node, float radius)
    : PhysicalObject(game, "ShipPart", 1)
    , node(node)
    , middle(node.centre)
    , size(radius) {
    GetCollisionPoints().Add({});
    SetMass(1000);
    SetSphereInertia(10);
}

void ShipPart::LeaveSolver() {
    LeavePhysics();
    LeaveCollisions();
}

void ShipPart::UpdateSprings(float step) {
    PhysicalObject::UpdateSprings(step);
    if (game.starSystem)
        SetForce(GetForce() + game.starSystem->Gravity(GetPosition()) * GetMass());
}

bool ShipPart::GetBounds(TVector<double>& centre, double& radius) const {
    centre = GetPosition();
    radius = size;
    return true;
}

bool ShipPart::TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                           CollisionKinds kinds) {
    if (!(kinds & CollidesAsShip) || hit.queryKind == RayHit::SolverQuery ||
        !SegmentHitsSphere(GetPosition(), size, start, end) ||
        !IntersectSegmentSphere(GetPosition(), size, start, end, hit.point, hit.normal))
        return false;
    hit.collidable = this;
    return true;
}

void ShipPart::Draw(float scale) {
    const EffectScene::Viewer viewer = EffectScene::FindViewer().value_or(EffectScene::Viewer());
    N5mMatrix turn, fromNode;
    if (const N5mMatrix* local = node.GetLocalMatrix())
        N5mMatrix::Inverse(fromNode, *local);
    GetOrientation().ToMatrix(turn);
    N5mMatrix place = turn * viewer.turn * ScalingMatrix(scale);
    place.t = viewer.ToScene(GetPosition());
    const WorldPlace placed(fromNode * TranslationMatrix(-middle) * place);
    node.Draw();
}

// ---- The explosion

ShipExplosion::ShipExplosion(DynamicShip& ship, N5tNode* root, float speed)
    : N5aTask("shipExplosion", 1, 1)
    , type(dynamic_cast<DynamicShip::Prototype*>(ship.GetPrototype())) {
    if (!root)
        root = ship.GetModelNode();
    if (!type || !root)
        return;
    held = true;
    type->AddRef();
    type->AddSceneUser();
    std::vector<N5tNode*> groups;
    CollectParts(*root, groups);
    const std::size_t thrown = groups.empty() ? 0 : static_cast<std::size_t>(RandomNumber()) % groups.size();
    for (std::size_t i = 0; i < groups.size(); ++i)
        Throw(ship, *groups[i], std::min(groups[i]->radius / root->radius, 1.0f), speed,
              i == thrown && !ship.IsPlayer());
}

ShipExplosion::~ShipExplosion() {
    for (const auto& reference : parts)
        if (ShipPart* part = reference.Get())
            part->game.RemoveTask(part);
    if (held) {
        type->RemoveSceneUser();
        type->Release();
    }
}

// The lowest groups.
void ShipExplosion::CollectParts(N5tNode& node, std::vector<N5tNode*>& found) const {
    if (!node.enabled) // it has been lost already
        return;
    const std::size_t before = found.size();
    for (N5tNode* child = node.firstChild; child; child = child->next)
        CollectParts(*child, found);
    if (found.size() == before && node.kind == NodeKind("GROP") && node.firstChild)
        found.push_back(&node);
}

void ShipExplosion::Throw(DynamicShip& ship, N5tNode& node, float share, float speed, bool atPlayer) {
    GameScene& game = ship.game;
    auto* part = new ShipPart(game, node, node.radius);
    const N5mMatrix inModel = ComputeNodeWorldTransform(&node);
    N5mQuaternion turn;
    turn.FromMatrix(inModel).MultiplyInPlace(ship.GetOrientation());
    N5mVector place;
    node.centre.TransformPoint(place, inModel);
    part->SetOrientation(turn);
    part->SetPosition(ship.GetPosition() + Widen(ToWorld(ship.GetOrientation(), place)));

    N5mVector direction = SignedRandomVector();
    if (const DynamicShip* player = atPlayer ? FindPlayerDynamicShip() : nullptr) // something flies by him
        direction =
            Normalized((player->GetPosition() - ship.GetPosition()).ToFloat() + SignedRandomVector() * 10);
    const float lightness = 1 - share;
    part->SetVelocity(ship.GetVelocity() + direction * ((lightness * 0.7f + 0.3f) * speed));
    part->SetAngularVelocity(SignedRandomVector() * (4 * lightness + 0.5f));

    parts.push_back(part);
    game.AddTask(part);
    if (PhysicsSolver* solver = ship.GetSolver()) {
        solver->AddPhysicalObject(part);
        solver->AddCollidable(part);
    }
}

void ShipExplosion::Update() {
    elapsed += manager->clock.frameTime;
    if (elapsed > Lifetime || parts.empty())
        flags = Deleting;
}

void ShipExplosion::Render(const N5mMatrix&, const N5mMatrix&, std::uint32_t) {
    constexpr float vanishing = 2; // seconds
    const float scale = std::clamp((Lifetime - elapsed) / vanishing, 0.01f, 1.0f);
    DevSetRenderState(StateCull, D3DCULL_NONE); // broken open
    for (const auto& reference : parts)
        if (ShipPart* part = reference.Get())
            part->Draw(scale);
    DevSetRenderState(StateCull, D3DCULL_CW);
}
