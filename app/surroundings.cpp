#include "app/game_app.h"
#include "effects/environment_cube_map.h"
#include "engine/render/device.h"
#include "engine/render/scene_lights.h"
#include "objects/location.h"
#include "universe/sky.h"

#include <utility>

// The picture of the surroundings that ships and glass reflect, one of its six faces at a time.

namespace {

constexpr double RightAngle = 3.14159265358979323846 / 2;

struct SavedTransforms {
    SavedTransforms() {
        DevGetTransform(TransformWorld, world);
        DevGetTransform(TransformView, view);
        DevGetTransform(TransformProjection, projection, &perspective);
    }
    ~SavedTransforms() {
        DevSetTransform(TransformWorld, world);
        DevSetTransform(TransformView, view);
        DevSetTransform(TransformProjection, projection, perspective);
    }
    SavedTransforms(const SavedTransforms&) = delete;
    SavedTransforms& operator=(const SavedTransforms&) = delete;

    N5mMatrix world, view, projection;
    int perspective = 0;
};

void SetDepthWriting(bool on) { DevGetDevice()->SetRenderState(D3DRS_ZWRITEENABLE, on); }

} // namespace

// First what hides the sky, and the sky itself; then what both are seen through.
void GameApp::RenderEnvironmentFace(int face, FacePart part) {
    if (!environmentMap)
        return;
    const SavedTransforms saved;
    DevSetTexture(nullptr, 3); // nothing draws into a texture that it reads
    SetEnvironmentTexture(nullptr);

    const bool isFirst = part == FacePart::Bodies;
    if (isFirst)
        faceSeenFrom = camera.systemPosition;
    const N5mMatrix view = isFirst ? environmentMap->BeginFace(face) : environmentMap->ContinueFace();
    N5mMatrix projection;
    N5mMatrix::PerspectiveFov(projection, RightAngle, 1, 1, 1000);
    const float brightness = static_cast<float>(light.sunGlare);
    DevSetTransform(TransformWorld, {});

    const TarnLocation::View bodies{faceSeenFrom, view, RightAngle, 1, TarnLocation::View::BodiesOnly, false};
    const auto seesSky = [this] { return !starSystem || !starSystem->HidesSky(); };
    if (isFirst) {
        if (starSystem)
            starSystem->PreRender(bodies);
        SetDepthWriting(false);
        if (deepSpace && seesSky())
            deepSpace->Render(view, projection, brightness);
        SetDepthWriting(true);
    } else {
        if (sun)
            sun->EnableLight();
        if (starSystem)
            starSystem->Render(bodies);
        if (sun)
            sun->DisableLight();
        if (flares && seesSky())
            flares->RenderStars(view, projection, brightness);
    }
    environmentMap->EndFace();
}

// No frame has the time for a whole face. One that was begun in a neighbouring location begins again.
void GameApp::RenderNextEnvironmentPart() {
    const dmLocation* const place = starSystem ? starSystem->GetDescription() : nullptr;
    if (std::exchange(facePlace, place) != place)
        nextEnvironmentPart -= nextEnvironmentPart % 2;
    const int face = nextEnvironmentPart / 2;
    RenderEnvironmentFace(face, nextEnvironmentPart % 2 == 0 ? FacePart::Bodies : FacePart::Around);
    nextEnvironmentPart = (nextEnvironmentPart + 1) % 12;
}

void GameApp::RenderEnvironment() {
    if (!environmentMap)
        return;
    ReloadSkyboxTextures(); // a new sky has none yet
    UpdateLight();
    for (int face = 0; face < 6; ++face)
        for (const FacePart part : {FacePart::Bodies, FacePart::Around})
            RenderEnvironmentFace(face, part);
    environmentMap->Finish();
    nextEnvironmentPart = 0;
}

void GameApp::ReloadSkyboxTextures() {
    if (deepSpace)
        deepSpace->LoadTextures();
}
