/*
 * Breaks a model into its lowest groups and throws each as a body of its own. The explosion is a
 * task that ages the pieces, lets them burn and shrink, draws them and removes them at its end.
 * Pieces draw nodes of the original model, so the explosion holds on to that model for as long as
 * it lives. A ship's explosion also sets pieces on fire and stops when the details are turned
 * down.
 */
#include "ships/ship_explosion.h"

#include "effects/drawing.h"
#include "effects/effect_scene.h"
#include "effects/explosion_element.h"
#include "effects/near_far_split.h"
#include "engine/render/node.h"
#include "engine/render/resource_cache.h"
#include "objects/artificial_object.h"
#include "objects/draw_in_air.h"
#include "objects/game_scene.h"
#include "objects/location.h"
#include "objects/physics/body_frame.h"
#include "objects/physics/physics_solver.h"
#include "objects/physics/sphere_tests.h"
#include "planets/ground.h"
#include "ships/ship.h"

#include <algorithm>
#include <functional>

// ---- Pieces

// Z is the way.
static N5mQuaternion LookAlong(const N5mVector& way) {
    constexpr float still = 0.001f;
    if (way.Length() < still)
        return {};
    const N5mVector z = Normalized(way);
    // The helper axis must not be parallel to the way, or the cross product vanishes. For a way of
    // (0, 5, 0), z is (0, 1, 0), so X is used instead of Y.
    const N5mVector x = Normalized(Cross(std::abs(z.y) < 0.9f ? N5mVector{0, 1, 0} : N5mVector{1, 0, 0}, z));
    return N5mQuaternion().FromMatrix({x, Cross(z, x), z, {}});
}

// The piece's position is the node's centre, not its origin; Draw shifts the model by the same
// amount. Mass and inertia are equal for all pieces, whatever their size.
ShipPart::ShipPart(GameScene& game, N5tNode& node, float radius)
    : PhysicalObject(game, "ShipPart", 1)
    , node(node)
    , middle(node.centre)
    , size(radius) {
    GetCollisionPoints().Add({});
    SetMass(1000);
    SetSphereInertia(10);
}

// Undoes both entries that Throw makes in the solver.
void ShipPart::LeaveSolver() {
    LeavePhysics();
    LeaveCollisions();
}

void ShipPart::UpdateSprings(float step) {
    PhysicalObject::UpdateSprings(step);
    // Added to what the base class has just worked out, so the order matters. Gravity is an
    // acceleration, hence the mass.
    if (game.starSystem)
        SetForce(GetForce() + game.starSystem->Gravity(GetPosition()) * GetMass());
}

CollisionKinds ShipPart::GetCollisionMask() const {
    const CollisionKinds passed = CollidesAsWater;
    return AllCollisionKinds & ~(passesShips ? passed | CollidesAsShip : passed);
}

bool ShipPart::GetBounds(TVector<double>& centre, double& radius) const {
    centre = GetPosition();
    radius = size;
    return true;
}

bool ShipPart::TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                           CollisionKinds kinds) {
    // Pieces count as ships for rays. The first test only says whether the sphere is hit, the
    // second finds point and normal.
    if (!(kinds & CollidesAsShip) || !SegmentHitsSphere(GetPosition(), size, start, end) ||
        !IntersectSegmentSphere(GetPosition(), size, start, end, hit.point, hit.normal))
        return false;
    hit.collidable = this;
    return true;
}

// ---- Their fire, which hangs behind them

void ShipPart::SetOnFire() {
    constexpr unsigned tongues = 10;
    // LookAlong turns Z into the way, so -Z trails behind.
    fire = std::make_unique<FlameParticles>(N5mVector(), N5mVector{0, 0, -1}, 0.25f * size, size / 6,
                                            0.8f * size, tongues);
    fire->look.smoke = false; // its clouds are those of whole ships
}

// It grows, burns, and fades before the piece does.
void ShipPart::Burn(float life, float time) {
    if (!fire)
        return;
    // Life runs from 0 to 1. The fire is full from 0.2 to 0.5 and out at 0.9; at 0.7 it is at half
    // strength.
    fire->intensity = std::clamp(std::min(5 * life, 2.5f * (0.9f - life)), 0.0f, 1.0f);
    // Once off, the sparks stay off.
    fire->look.sparks &= life < 0.6f;
    fire->Update(time, {}, GetPosition(), LookAlong(GetVelocity()));
}

void ShipPart::DrawFire() {
    if (!fire)
        return;
    const EffectScene::Viewer viewer = EffectScene::FindViewer().value_or(EffectScene::Viewer());
    N5mMatrix place;
    LookAlong(GetVelocity()).ToMatrix(place);
    place = place * viewer.turn;
    place.t = viewer.ToScene(GetPosition());
    const WorldPlace placed(place);
    fire->Render();
}

// ---- How they are seen

void ShipPart::Draw(float scale) {
    const EffectScene::Viewer viewer = EffectScene::FindViewer().value_or(EffectScene::Viewer());
    N5mMatrix turn, fromNode;
    if (const N5mMatrix* local = node.GetLocalMatrix())
        N5mMatrix::Inverse(fromNode, *local);
    GetOrientation().ToMatrix(turn);
    N5mMatrix place = turn * viewer.turn * ScalingMatrix(scale);
    place.t = viewer.ToScene(GetPosition());
    // Read from left to right: undo the node's own matrix, bring its centre to the origin, then
    // scale, turn and move it to its place in the scene.
    const WorldPlace placed(fromNode * TranslationMatrix(-middle) * place);
    DrawInAir(*this, node, 0, {});
}

// ---- The explosion

// Nothing but its end is of interest.
static std::shared_ptr<void> WhenReleased(std::function<void()> release) {
    // A shared pointer calls its deleter even for null, when the last copy goes. It therefore
    // tests as false although it holds something.
    return {nullptr, [release = std::move(release)](void*) { release(); }};
}

// The lowest groups.
static void CollectParts(N5tNode& node, std::vector<N5tNode*>& found) {
    if (!node.enabled) // it has been lost already
        return;
    const std::size_t before = found.size();
    for (N5tNode* child = node.firstChild; child; child = child->next)
        CollectParts(*child, found);
    // Taken only if nothing below it was. A wing with two flaps that are groups gives the flaps,
    // not the wing.
    if (found.size() == before && node.kind == NodeKind("GROP") && node.firstChild)
        found.push_back(&node);
}

// Those that the model's maker has meant for it.
static void CollectDebris(N5tNode& node, std::vector<N5tNode*>& found) {
    if (node.name.View().find("Obl") != std::string_view::npos)
        return CollectParts(node, found);
    for (N5tNode* child = node.firstChild; child; child = child->next)
        CollectDebris(*child, found);
}

bool ShipExplosion::IsWanted(const GameScene& game) {
    constexpr unsigned debrisDetail = 13; // its position among the details
    return game.details.GetLevel(debrisDetail, 2) > 0;
}

// A ship that hasn't exploded has only lost something, and its pieces are treated differently in
// Throw. Without a root the whole model breaks. If there is no model, no pieces arise and the
// first Update ends the task.
ShipExplosion::ShipExplosion(Ship& ship, N5tNode* root, float speed)
    : N5aTask("shipExplosion", 1, ExplosionElement::SplitMask)
    , settings(&ship.game)
    , isWhole(false)
    , isLost(!ship.IsExploded()) {
    auto* const type = dynamic_cast<DynamicShip::Prototype*>(ship.GetPrototype());
    if (!root)
        root = ship.GetModelNode();
    if (!type || !root)
        return;
    type->AddRef();
    type->AddSceneUser();
    model = WhenReleased([type] {
        type->RemoveSceneUser();
        type->Release();
    });
    Break(ship, *root, speed, ship.GetSolver(), ship.IsExploded() && !ship.IsPlayer());
}

// Without settings the pieces don't burn, and the level of detail doesn't end the explosion.
ShipExplosion::ShipExplosion(LiveObject& object, N5tNode& root, float speed, PhysicsSolver* solver,
                             std::shared_ptr<void> model, bool isWhole)
    : N5aTask("shipExplosion", 1, ExplosionElement::SplitMask)
    , settings(nullptr)
    , isWhole(isWhole)
    , model(std::move(model)) {
    Break(object, root, speed, solver, isWhole);
}

ShipExplosion::~ShipExplosion() {
    // Pieces may have gone before, so each reference is asked first.
    for (const auto& reference : parts)
        if (ShipPart* part = reference.Get())
            part->game.RemoveTask(part);
}

void BreakObject(ArtificialObject& object, N5tNode& root, float speed, bool isWhole) {
    ResourceCache* const store = object.GetModelStore();
    N5tNode* const model = object.GetModelNode();
    if (!store || !model)
        return;
    // Given back by the release function when the explosion lets go of the model.
    store->AddRef(model);
    object.game.AddTask(new ShipExplosion(object, root, speed, object.game.physicsSolver.get(),
                                          WhenReleased([store, model] { store->ReleaseModel(model); }),
                                          isWhole));
}

void ShipExplosion::Break(LiveObject& object, N5tNode& root, float speed, PhysicsSolver* solver,
                          bool throwsAtPlayer) {
    std::vector<N5tNode*> groups;
    if (isWhole)
        CollectDebris(root, groups);
    // Also when a whole object has no nodes meant as debris.
    if (groups.empty())
        CollectParts(root, groups);
    // One piece at random is meant for the player. The test for empty avoids a division by zero.
    const std::size_t thrown = groups.empty() ? 0 : static_cast<std::size_t>(RandomNumber()) % groups.size();
    for (std::size_t i = 0; i < groups.size(); ++i)
        Throw(object, *groups[i], std::min(groups[i]->radius / root.radius, 1.0f), speed, solver,
              i == thrown && throwsAtPlayer);
}

void ShipExplosion::Throw(LiveObject& object, N5tNode& node, float share, float speed, PhysicsSolver* solver,
                          bool atPlayer) {
    GameScene& game = object.game;
    const auto* moving = dynamic_cast<const PhysicalObject*>(&object);
    const N5mVector velocity = moving ? moving->GetVelocity() : N5mVector();
    auto* part = new ShipPart(game, node, node.radius);
    const N5mMatrix inModel = ComputeNodeWorldTransform(&node);
    N5mQuaternion turn;
    // First the node's turn within the model, then that of the object.
    turn.FromMatrix(inModel).MultiplyInPlace(object.GetOrientation());
    N5mVector place;
    node.centre.TransformPoint(place, inModel);
    part->SetOrientation(turn);
    part->SetPosition(object.GetPosition() + Widen(ToWorld(object.GetOrientation(), place)));

    N5mVector direction = SignedRandomVector();
    if (const DynamicShip* player = atPlayer ? FindPlayerDynamicShip() : nullptr) // something flies by him
        direction =
            Normalized((player->GetPosition() - object.GetPosition()).ToFloat() + SignedRandomVector() * 10);
    // A piece that comes off must not fly through the ship: the inward share of its direction is
    // mirrored. With outward (1, 0, 0), a direction of (-0.6, 0.8, 0) becomes (0.6, 0.8, 0). It
    // starts within the hull, so it also passes ships.
    if (isLost) {
        const N5mVector outward = Normalized(ToWorld(object.GetOrientation(), place));
        direction -= outward * std::min(2 * outward.DotWith(direction), 0.0f);
        part->PassShips();
    }
    const float lightness = 1 - share;
    // Small pieces are faster: a share near 0 gets the full speed, a share of 1 gets 0.3 of it.
    part->SetVelocity(velocity + direction * ((lightness * 0.7f + 0.3f) * speed));
    // From a tenth of the whole object's radius on, its pieces keep only the slowest spin.
    const float liveliness = isWhole ? std::max(1 - 10 * share, 0.0f) : lightness;
    part->SetAngularVelocity(SignedRandomVector() * (4 * liveliness + 0.5f));

    constexpr float large = 0.4f;
    // Large pieces and the one for the player burn for certain, the others one time in three.
    if (settings && (share > large || atPlayer || RandomNumber() % 3 == 0))
        part->SetOnFire();

    parts.push_back(part);
    game.AddTask(part);
    if (solver) {
        solver->AddPhysicalObject(part);
        solver->AddCollidable(part);
    }
}

void ShipExplosion::Update() {
    const float time = manager->clock.frameTime;
    elapsed += time;
    for (const auto& reference : parts)
        if (ShipPart* part = reference.Get())
            part->Burn(elapsed / lifetime, time);
    // Pieces are removed by the destructor, so ending the task ends them too.
    if (elapsed > lifetime || parts.empty() || (settings && !IsWanted(*settings)))
        flags = Deleting;
}

void ShipExplosion::Render(const N5mMatrix& view, const N5mMatrix&, std::uint32_t) {
    constexpr float vanishing = 2; // seconds
    // Pieces shrink during the last two seconds, to half their size with one second left, but
    // never to nothing.
    const float scale = std::clamp((lifetime - elapsed) / vanishing, 0.01f, 1.0f);
    const EffectScene::Viewer viewer = EffectScene::FindViewer().value_or(EffectScene::Viewer());
    std::vector<ShipPart*> meant;
    for (const auto& reference : parts)
        if (ShipPart* part = reference.Get()) {
            N5mVector seen;
            // Each piece is drawn in the pass that its own distance belongs to, so one explosion
            // may be spread over several.
            if (nearFarSplit.Takes(viewer.ToScene(part->GetPosition()).TransformPoint(seen, view)))
                meant.push_back(part);
        }
    DevSetRenderState(StateCull, D3DCULL_NONE); // broken open
    for (ShipPart* part : meant)
        part->Draw(scale);
    // Fires come after all the solid pieces, so that they are drawn over them.
    for (ShipPart* part : meant)
        part->DrawFire();
    DevSetRenderState(StateCull, D3DCULL_CW);
}
