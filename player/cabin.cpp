/*
 * Holds the cockpit's model and draws it trembling, with ornaments swinging in it. Update makes
 * the shake and the ornaments' angles out of the strain; Cover and Draw then both place the model
 * through GetPlace and draw it through DrawModel, so the depths match what is seen. Derived
 * cockpits can lay faces into a strip with Fill and add their instruments in DrawInstruments,
 * which Draw calls last.
 */
#include "player/cabin.h"

#include "engine/core/random.h"
#include "engine/gui/font.h"
#include "engine/render/mesh.h"
#include "engine/render/scene.h"
#include "player/node_stand.h"
#include "player/ship_tarn.h"

#include <algorithm>
#include <cmath>

namespace {

struct CornerVertex {
    N5mVector place;
    D3DCOLOR colour;
    float u, v;
    static constexpr DWORD Format = VertexPosition | VertexDiffuse | VertexTexture1;
};

// The others take longer than what is behind them.
bool HidesMuch(const N5tNode& mesh) {
    constexpr float leastSize = 0.2f; // metres
    constexpr UINT mostTriangles = 100;
    const auto* const object = dynamic_cast<const N5tObject*>(&mesh);
    return object && object->radius > leastSize && object->mesh.primitiveCount <= mostTriangles;
}

float Jitter() { return RandomFraction() - 0.5f; }

} // namespace

CabinaBase::CabinaBase(ShipTarn& ship, const std::string& model)
    : ship(ship)
    , scene(std::make_unique<N5tScene>())
    , cover(1, HidesMuch)
    , effect(LoadEffect("Hud")) {
    scene->sharesTextures = true;
    scene->Open(model.c_str());
    for (Ornament& ornament : ornaments) {
        N5tNode* const onCord = FindNode(ornament.name);
        ornament.node = LetTurn(onCord ? onCord : FindNode(ornament.otherName), 1);
    }
}

CabinaBase::~CabinaBase() = default;

RenderTargetSet* CabinaBase::MakePicture(float width, float height) {
    const N5fFont::ScreenSize screen = N5fFont::GetScreenSize();
    return AcquireRenderTargets(static_cast<UINT>(screen.width * width),
                                static_cast<UINT>(screen.height * height), TextureA8R8G8B8, 1, 0);
}

N5tNode* CabinaBase::FindNode(const char* name) const { return scene->FindNode(name); }

ScreenView CabinaBase::GetView() const {
    // Without the shake, unlike GetPlace: spots found through it stay still while the drawn
    // cockpit trembles.
    return {N5mMatrix().Translation(ship.GetCockpitPlace()) * ship.GetCockpitMatrix(),
            ship.GetProjectionMatrix()};
}

std::optional<CabinaBase::ScreenSpot> CabinaBase::FindOnScreen(const char* name) const {
    N5tNode* const node = FindNode(name);
    if (!node)
        return std::nullopt;
    const N5mMatrix stand = ComputeNodeWorldTransform(node);
    N5mVector middle;
    node->centre.TransformPoint(middle, stand);
    const ScreenView view = GetView();
    const ScreenView::Place place = view.Project(middle);
    // The radius is half the width, but the projected screen is 2 wide, from -1 to 1, so the
    // halves cancel: an unscaled radius of 0.1, a projection of 1.5 and a depth of 2 give 0.075 of
    // the screen.
    const float size = node->radius * stand.x.Length() * view.projection.x.x;
    return ScreenSpot{place.x, place.y, place.depth > 0 ? size / place.depth : 0}; // 0: behind him
}

// ---- What moves

void CabinaBase::Ornament::Swing(float x, float y, float time) {
    constexpr float longest = 0.05f; // seconds, beyond which it would swing up
    // A long frame is cut up: 0.12 seconds become steps of 0.05, 0.05 and 0.02.
    for (; time > 0; time -= longest) {
        const float step = std::min(time, longest);
        const float forces[] = {x * pull - speeds[0] * damping - std::sin(angles[0]) * stiffness,
                                y * pull - speeds[1] * damping - std::sin(angles[1]) * stiffness,
                                (x + y) * twist - speeds[2] * twistDamping - angles[2] * twistStiffness};
        // The speed changes before the angle uses it; with the old speed the swing would gain
        // height from step to step instead of dying down.
        for (int i = 0; i < 3; ++i) {
            speeds[i] += forces[i] * step;
            angles[i] += speeds[i] * step;
        }
    }
}

void CabinaBase::Update(float time, float strain) {
    constexpr float reach = 10; // metres, for each radian
    // Kept because the same jolt also drives the ornaments; without strain both are 0 and these
    // only swing out.
    const float x = Jitter() * strain * reach, y = Jitter() * strain * reach;
    N5mMatrix turn;
    shake.TranslationXYZ(x, y, Jitter() * strain * reach);
    shake = shake * turn.RotationX(Jitter() * strain);
    shake = shake * turn.RotationY(Jitter() * strain);
    shake = shake * turn.RotationZ(Jitter() * strain);
    for (Ornament& ornament : ornaments)
        ornament.Swing(x, y, time);
}

void CabinaBase::AddScene(const N5String& model) {
    added.push_back(std::make_unique<N5tScene>(model.CharPtr(), 0));
}

void CabinaBase::ClearScenes() { added.clear(); }

// ---- Drawing

void CabinaBase::Fill(N5wStrip& strip, const std::vector<Face>& faces) {
    std::vector<CornerVertex> corners;
    for (const auto& [stand, part] : faces) {
        // Takes a corner as -1 or 1 along the face's axes. The picture counts downwards, so y is
        // turned: with the middle at 0.25 and a height of 0.5, the upper corner gets 0 and the
        // lower 0.5.
        const auto add = [&](float x, float y) {
            corners.push_back({stand.t + stand.x * x + stand.y * y, 0xFFFFFFFF, part.x + part.width * x / 2,
                               part.y - part.height * y / 2});
        };
        if (!corners.empty()) { // between two faces the strip has triangles without a size
            // Doubles the last corner and the next face's first, so two faces take 4 + 2 + 4. The
            // even number keeps the next face's triangles the same way round.
            corners.push_back(corners.back());
            add(-1, 1);
        }
        for (const float y : {1.0f, -1.0f})
            for (const float x : {-1.0f, 1.0f})
                add(x, y);
    }
    strip.Fill(corners);
}

void CabinaBase::DrawPicture(const N5mMatrix& place, const N5wStrip& faces,
                             IDirect3DTexture9& picture) const {
    DevPushWorldMatrix(place, 1);
    DevApplyStagePreset(0);
    DevSetTexture(&picture, 0);
    faces.DrawTriangles(effect.get());
    DevPopWorldMatrix();
}

void CabinaBase::DrawModel(DWORD flags, DrawExtra extra) {
    std::array<NodePose, 2> hanging;
    for (std::size_t i = 0; i < hanging.size(); ++i) {
        const Ornament& ornament = ornaments[i];
        N5mMatrix about[3];
        hanging[i].node = ornament.node;
        hanging[i].Apply(about[0].RotationZ(ornament.angles[0]) * about[1].RotationX(ornament.angles[1]) *
                         about[2].RotationY(ornament.angles[2]));
    }
    scene->firstRoot->Draw(flags, extra);
    // Put back right after drawing, since the angles are measured from rest and are not changes
    // since the last frame.
    for (NodePose& pose : hanging)
        pose.Restore();
}

// The shake comes before the move to the cockpit, so it turns the model about its own origin, not
// the ship's.
N5mMatrix CabinaBase::GetPlace() const { return shake * N5mMatrix().Translation(ship.GetCockpitPlace()); }

void CabinaBase::Cover() {
    if (!scene->firstRoot)
        return;
    DevPushWorldMatrix(GetPlace(), 1);
    cover.Draw(
        [this](const DrawCallback& callback) { DrawModel(DrawUnculled | DrawWithCallback, &callback); });
    DevPopWorldMatrix();
}

void CabinaBase::Draw() {
    if (!scene->firstRoot)
        return;
    DevPushWorldMatrix(GetPlace(), 1);
    DevSetDepthTest(1);
    DrawModel(DrawUnculled, {});
    for (const auto& extra : added)
        if (extra->firstRoot)
            extra->firstRoot->Draw(DrawUnculled);
    // Still inside the pushed matrix, so the instruments tremble with the model.
    DrawInstruments();
    DevPopWorldMatrix();
}
