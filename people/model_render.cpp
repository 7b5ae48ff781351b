/*
 * Renders a model, either its own scene or a node handed in, into a texture borrowed from the
 * render target pool. SetModel builds the scene and what hangs on it, AddAnimation adds looping
 * animators for its bones, and Render moves them on before it draws. Both Render methods end in
 * Draw, which sets lights, target and matrices for one picture and puts the device back through
 * scope objects. AddAnimation must follow SetModel, since SetModel throws the animators away.
 */
#include "people/model_render.h"

#include "effects/kept_states.h"
#include "engine/render/device.h"
#include "engine/render/render_target_scope.h"
#include "engine/render/scene_lights.h"

ModelRender::~ModelRender() {
    if (target)
        ReleaseRenderTargets(target);
}

// What refers to the scene goes before the scene itself: the mouth holds a reference to one of its
// bones, and the skin is made from it. An empty name stops after this clearing, and Render then
// gives null.
void ModelRender::SetModel(const N5String& file) {
    animators.clear();
    mouth.reset();
    skin.reset();
    scene.reset();
    model = file;
    if (file.IsEmpty())
        return;
    scene = std::make_unique<N5tScene>();
    scene->Open(file.CharPtr(), OpenCompressed);
    skin.emplace(*scene);
    if (scene->firstBone)
        mouth.emplace(*scene->firstBone);
}

void ModelRender::AddAnimation(const N5String& file) {
    if (!scene || !scene->firstBone)
        return;
    // The animator finds the bones it moves through this table of the scene. It is kept only if
    // its file loads; a failure leaves the model without that animation and tells nobody.
    auto targets = std::make_shared<N5skHash>();
    targets->AddScene(scene.get());
    auto animator = std::make_unique<N5skAnimator>("ModelRenderAnimation", 1);
    if (animator->Load(file.CharPtr(), targets))
        animators.push_back(std::move(animator));
}

namespace {

// A warm lamp and a cold one, as long as the model is drawn.
class HeadLights {
public:
    // The old lights are already saved here, because the member "before" is initialised ahead of
    // this body.
    HeadLights(const N5mVector& main, const N5mVector& side) {
        SetAmbientColor(0.25f, 0.27f, 0.3f, 1);
        SetLightDirection(main.x, main.y, main.z, 0);
        SetLightColor(0.85f, 0.82f, 0.76f, 1, 0);
        SetLightDirection(side.x, side.y, side.z, 1);
        SetLightColor(0.2f, 0.3f, 0.4f, 1, 1);
    }
    ~HeadLights() {
        SetAmbientColor(before.ambient.r, before.ambient.g, before.ambient.b, before.ambient.a);
        for (unsigned i = 0; i < 2; ++i) {
            const N5mVector& towards = before.towards[i];
            const D3DCOLORVALUE& colour = before.colours[i];
            // The saved vector points the opposite way to what SetLightDirection takes, hence the
            // signs.
            SetLightDirection(-towards.x, -towards.y, -towards.z, i);
            SetLightColor(colour.r, colour.g, colour.b, colour.a, i);
            SetLightEnabled(before.on[i], i);
        }
    }
    HeadLights(const HeadLights&) = delete;
    HeadLights& operator=(const HeadLights&) = delete;

private:
    const SceneLights before = CurrentSceneLights();
};

} // namespace

IDirect3DTexture9* ModelRender::Render(float time) {
    if (!scene || !scene->firstRoot || scene->views.empty())
        return nullptr;
    for (const auto& animator : animators) {
        animator->Advance();
        if (animator->IsFinished())
            animator->Restart();
    }
    // Only the mouth is told how much time has passed; the animators advance without it.
    if (mouth)
        mouth->Update(time);
    const N5tView& view = *scene->views[0];
    const float* const lens = view.parameters;
    N5mMatrix projection;
    N5mMatrix::PerspectiveFov(projection, static_cast<double>(lens[0]), lens[1], lens[2], lens[3]);
    const DrawCallback drawSkin = [this](N5tNode& node, int code, int pass) {
        return skin->Draw(node, code, pass);
    };
    constexpr float face = 0.3f; // metres, which fill the picture
    // With the default size this is 0.3 / 256, about 0.0012 metres for a pixel. The scope lasts
    // until Draw has returned.
    const PixelScope pixels(face / static_cast<float>(size));
    return Draw(*scene->firstRoot, view.camera, projection, {{0.5f, -1, -0.7f}, {-1, -0.2f, -0.1f}},
                &drawSkin);
}

IDirect3DTexture9* ModelRender::Render(N5tNode& node, const N5mMatrix& camera, const N5mMatrix& projection) {
    // These lamps are fixed to the eye, so the inverse of the camera matrix turns them into the
    // frame in which the node is drawn.
    N5mMatrix back;
    N5mMatrix::Inverse(back, camera);
    Lamps lamps;
    N5mVector{0.5f, -0.8f, 1}.TransformDirection(lamps.main, back);
    N5mVector{-1, -0.2f, 0.3f}.TransformDirection(lamps.side, back);
    return Draw(node, camera, projection, lamps);
}

IDirect3DTexture9* ModelRender::Draw(N5tNode& node, const N5mMatrix& camera, const N5mMatrix& projection,
                                     const Lamps& lamps, const DrawCallback* callback) {
    // Acquired with the first picture and kept until the destructor; if that fails, the next
    // picture tries again.
    if (!target)
        target = AcquireRenderTargets(size, size, TextureA8R8G8B8, 0, 1);
    if (!target)
        return nullptr;
    // Destruction runs backwards: first the old render target returns, then the lights, then the
    // states.
    const KeptStates states;
    const HeadLights lights(lamps.main, lamps.side);
    const RenderTargetScope scope(*target->Shared(0));
    DevClear(ClearTarget | ClearDepth, 0);
    DevPushWorldMatrix(N5mMatrix(), 0);
    DevSetTransform(TransformView, camera);
    DevSetTransform(TransformProjection, projection, 1);
    DevApplyStagePreset(0);
    DevSetDepthTest(1);
    node.Draw(callback ? DrawUnculled | DrawWithCallback : DrawUnculled, callback);
    DevPopWorldMatrix();
    return target->Shared(0);
}
