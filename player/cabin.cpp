#include "player/cabin.h"

#include "engine/core/random.h"
#include "engine/gui/font.h"
#include "engine/render/node_pose.h"
#include "engine/render/render_target_scope.h"
#include "engine/render/scene.h"
#include "player/ship_tarn.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

struct ScreenVertex {
    N5mVector place;
    D3DCOLOR colour;
    float u, v;
    static constexpr DWORD Format = VertexPosition | VertexDiffuse | VertexTexture1;
};

float Jitter() { return RandomFraction() - 0.5f; }

// As large as the instruments are on the screen, so that their texts are sharp.
RenderTargetSet* MakePicture() {
    constexpr float width = 0.62f, height = 0.19f; // parts of the screen
    const N5fFont::ScreenSize screen = N5fFont::GetScreenSize();
    return AcquireRenderTargets(static_cast<UINT>(screen.width * width),
                                static_cast<UINT>(screen.height * height), TextureA8R8G8B8, 1, 0);
}

} // namespace

CabinaGolo::CabinaGolo(ShipTarn& ship, const std::string& model)
    : panel(ship)
    , ship(ship)
    , scene(std::make_unique<N5tScene>())
    , effect(LoadEffect("Hud")) {
    scene->sharesTextures = true;
    scene->Open(model.c_str());
    place = scene->FindNode("Panel");
    ornamentNode = scene->FindNode("Shnur+Elka");
    if (!place)
        return;
    picture = MakePicture();
    const N5mMatrix stand = ComputeNodeWorldTransform(place);
    const auto corner = [&](float x, float y) {
        return ScreenVertex{stand.t + stand.x * x + stand.y * y, 0xFFFFFFFF, (x + 1) / 2, (1 - y) / 2};
    };
    screen.Fill(std::array{corner(-1, 1), corner(1, 1), corner(-1, -1), corner(1, -1)});
}

CabinaGolo::~CabinaGolo() {
    if (picture)
        ReleaseRenderTargets(picture);
}

// ---- What moves

void CabinaGolo::Ornament::Swing(float x, float y, float time) {
    constexpr float longest = 0.05f; // seconds, beyond which it would swing up
    for (; time > 0; time -= longest) {
        const float step = std::min(time, longest);
        const float forces[] = {x * 200 - speeds[0] * 0.2f - std::sin(angles[0]) * 100,
                                y * 200 - speeds[1] * 0.2f - std::sin(angles[1]) * 100,
                                (x + y) * 100 - speeds[2] * 0.01f - angles[2] * 0.1f};
        for (int i = 0; i < 3; ++i) {
            speeds[i] += forces[i] * step;
            angles[i] += speeds[i] * step;
        }
    }
}

void CabinaGolo::Update(float time, float strain) {
    constexpr float reach = 10; // metres, for each radian
    const float x = Jitter() * strain * reach, y = Jitter() * strain * reach;
    N5mMatrix turn;
    shake.TranslationXYZ(x, y, Jitter() * strain * reach);
    shake = shake * turn.RotationX(Jitter() * strain);
    shake = shake * turn.RotationY(Jitter() * strain);
    shake = shake * turn.RotationZ(Jitter() * strain);
    ornament.Swing(x, y, time);
}

void CabinaGolo::AddScene(const N5String& model) {
    added.push_back(std::make_unique<N5tScene>(model.CharPtr(), 0));
}

void CabinaGolo::ClearScenes() { added.clear(); }

// ---- Drawing

void CabinaGolo::Draw() {
    if (!scene->firstRoot)
        return;
    N5mMatrix eyes;
    const N5mVector& at = ship.GetCockpitPlace();
    DevPushWorldMatrix(shake * eyes.TranslationXYZ(at.x, at.y, at.z), 1);
    DevSetDepthTest(1);
    N5mMatrix about[3];
    NodePose hanging;
    hanging.node = ornamentNode;
    hanging.Apply(about[0].RotationZ(ornament.angles[0]) * about[1].RotationX(ornament.angles[1]) *
                  about[2].RotationY(ornament.angles[2]));
    scene->firstRoot->Draw(DrawUnculled);
    hanging.Restore();
    for (const auto& extra : added)
        if (extra->firstRoot)
            extra->firstRoot->Draw(DrawUnculled);
    DrawPanel();
    DevPopWorldMatrix();
}

void CabinaGolo::DrawPanel() {
    if (!picture || !effect)
        return;
    {
        const RenderTargetScope target(*picture->Own(0));
        DevClear(ClearTarget, DevMakeColor(4, 22, 30, 150));
        panel.Draw();
    }
    DevApplyStagePreset(0);
    DevSetTexture(picture->Own(0), 0);
    screen.DrawTriangles(effect.get());
}
