/*
 * Draws the sun as a textured square in a given direction and keeps the directional light that
 * shines from there. Render works out the disc's place, draws it and starts a mask in
 * SunVisibility. UpdateOcclusion then takes from the mask what nearer things cover, and
 * RenderGlare measures the rest and draws the dazzle and the flare sprites by it. They have to run
 * in this order within a frame, as the later ones use what the last Render left in seen, disc,
 * aspect and visible.
 */
#include "effects/smoke_veil.h"
#include "engine/application/application.h"
#include "engine/core/ini_cache.h"
#include "engine/render/state_scope.h"
#include "engine/render/texture_loading.h"
#include "engine/render/textured_vertex.h"
#include "universe/flare_sprites.h"
#include "universe/sky.h"
#include "universe/sun_visibility.h"

#include <cmath>
#include <cstdlib>
#include <optional>
#include <utility>

namespace {

constexpr char SunSection[] = "SUN", FlareSection[] = "FLARE";
constexpr N5mVector UpReference{0, 1, 0};

constexpr char SunVertexText[] = "vs_1_1\n"
                                 "dcl_position v0\n"
                                 "dcl_texcoord v1\n"
                                 "m4x4 oPos, v0, c0\n"
                                 "mov oT0, v1\n";
constexpr char SunPixelText[] = "ps_1_1\n"
                                "tex t0\n"
                                "mov r0, t0\n";

// A disc that is pinned to the far end of everything, and what it does to the light.
class SunDisc : public Sun {
public:
    // SIZE is in hundredths, so the default 10 gives a size of 0.1. Reload has to run here, since
    // RenderGlare uses the sprites without asking whether they exist.
    explicit SunDisc(const std::string& path)
        : size(static_cast<float>(std::atoi(IniGetText(path, SunSection, "SIZE", "10").c_str())) * 0.01f)
        , shaders(SunVertexText, SunPixelText, TexturedLayout)
        , square(MakeVertexBuffer(std::vector<TexturedVertex>{
              {{1, -1, 0}, 1, 0}, {{1, 1, 0}, 1, 1}, {{-1, -1, 0}, 0, 0}, {{-1, 1, 0}, 0, 1}})) {
        light.Type = D3DLIGHT_DIRECTIONAL;
        light.Diffuse = light.Specular = {1, 1, 1, 0};
        light.Range = 100000;
        light.Attenuation0 = 1;
        SunDisc::Reload(path);
        SunDisc::SetDirection({1, 1, 1});
    }

    // Reads the picture and the sprites again, but not SIZE, which stays as it was at
    // construction.
    void Reload(const std::string& path) override {
        const DeviceScope scope("Sun");
        const std::string name = IniGetText(path, SunSection, "TEXTURE", "defaultsun.tga");
        picture.reset(LoadTextureFileAs(name.c_str(), ImageARGB32, 1));
        sprites.emplace(path, FlareSection);
    }

    void SetDirection(const N5mVector& towardsSun) override {
        NormalizeFloatVector(direction, towardsSun);
        UpReference.Cross(right, direction);
        // The cross product has almost no length then, and normalizing it would give no usable
        // axis.
        if (right.LengthSquared() < 1e-6f) // straight above or below
            right = {1, 0, 0};
        NormalizeFloatVector(right, right);
        direction.Cross(up, right);
        // Direct3D wants the way the light travels, which is away from the sun.
        light.Direction = {-direction.x, -direction.y, -direction.z};
    }

    void EnableLight() override { DevPushLight(light); }
    void DisableLight() override { DevPopLight(); }

    void Render(const N5mMatrix& view, const N5mMatrix& projection) override {
        direction.TransformDirection(seen, view);
        visible = shaders && seen.z >= 0;
        if (!visible)
            return;
        // The last row puts the centre at a distance of 1, where size is half of the width. With
        // the view's translation gone, the camera can turn but never come nearer.
        const N5mMatrix world{right * size, up * size, direction, direction};
        N5mMatrix turn = view;
        turn.t = {};
        disc = MakeClipMatrix(world * turn, projection);
        // Depth is z divided by w, so equal columns give 1 at each corner, and whatever has left a
        // smaller depth hides the disc.
        for (auto& row : disc.m) // as far away as depths go
            row[2] = row[3];
        aspect = projection.x.x / projection.y.y;
        // IsOnScreen must be asked first: it notes the time that IsStillFelt reads.
        visible = IsOnScreen() || IsStillFelt();
        if (!visible)
            return;

        {
            StateScope states;
            states.SetDepth(StateScope::DepthTested);
            states.Blend(D3DBLEND_SRCALPHA, D3DBLEND_INVSRCALPHA);
            states.Plain();
            states.Clamp(0);
            SetVertexMatrix(0, disc);
            DevSetTexture(picture.get(), 0);
            shaders.Bind();
            DevGetDevice()->SetStreamSource(0, square.get(), 0, sizeof(TexturedVertex));
            DevDrawPrimitive(D3DPT_TRIANGLESTRIP, 0, 2);
            ShaderPair::Unbind();
        }
        visibility.Start(disc, picture.get());
    }

    void UpdateOcclusion() override {
        if (visible)
            visibility.Test();
    }

    void RenderGlare(float intensity) override {
        // The time is noted even when nothing is visible. Otherwise the first glare after a pause
        // would count the whole pause as time for the eye to adapt.
        const double now = N5aGameTime(), passed = now - std::exchange(lastGlare, now);
        if (!visible)
            return;
        // The dazzle and the sprites both use the measured texel, so measuring comes first.
        visibility.Measure(passed, SmokeVeil::GetClear(seen));
        visibility.DrawDazzle();
        // The fourth row is where the disc's centre lands; divided by w, it runs from -1 to 1
        // across the screen.
        sprites->Draw(disc._41 / disc._44, disc._42 / disc._44, aspect, intensity, visibility.GetMeasured());
    }

private:
    bool IsOnScreen() {
        // Compares with w instead of dividing by it. A size of 0.1 lets the centre go as far as
        // 1.2, where the screen ends at 1.
        const auto isNear = [&](float place) { return std::abs(place) < disc._44 * (1 + 2 * size); };
        if (!isNear(disc._41) || !isNear(disc._42))
            return false;
        lastOnScreen = N5aGameTime();
        return true;
    }
    // Who has looked at the sun is blind for a moment.
    bool IsStillFelt() const {
        constexpr double blind = 3; // seconds
        return std::abs(N5aGameTime() - lastOnScreen) < blind;
    }

    const float size; // half of its width, at a distance of 1
    const ShaderPair shaders;
    const VertexBufferHolder square;
    TextureHolder picture;
    std::optional<FlareSprites> sprites;
    SunVisibility visibility;
    D3DLIGHT9 light{};
    N5mVector right, up, direction;
    N5mVector seen;   // the direction, by the eye of the last picture
    D3DMATRIX disc{}; // of the last picture
    float aspect = 1;
    bool visible = false;
    // At a game time of 0, -10 is longer ago than the 3 seconds of IsStillFelt, so nothing is felt
    // at the start.
    double lastGlare = 0, lastOnScreen = -10; // seconds of the game's time
};

} // namespace

std::unique_ptr<Sun> MakeSun(const std::string& path) { return std::make_unique<SunDisc>(path); }
