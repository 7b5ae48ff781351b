/*
 * Draws the jump in two overlapping stages: a flash that feeds on its own last picture, then a
 * tunnel whose walls are one node of a model. Update moves the effect's clock, the way flown and
 * the twist on, and Draw chooses the stages by that clock without changing it. Reset takes the
 * clock back to 0 for the next jump, while the way and the twist stay where they are. Callers get
 * it from MakeTubeEffect as a TubeEffect.
 */
#include "universe/hyperjump_tunnel.h"

#include "effects/drawing.h"
#include "effects/screen_effect.h"
#include "effects/screen_pass.h"
#include "engine/core/ini_cache.h"
#include "engine/render/scene.h"
#include "engine/render/texture_holder.h"
#include "engine/render/texture_loading.h"
#include "engine/sound/sound_buffer.h"
#include "platform/clock.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr char Section[] = "HyperJump", WallNode[] = "Cylinder02_OBJT";

// The stages of a jump, by the effect's own clock.
constexpr float FlashEnd = 8, TunnelFull = 14;

// Nearly straight, with a sharp bend now and then. The sway is between -1 and 1.
float Bend(float sway) { return std::pow(sway, 7.0f) * 0.6f; }

class Tunnel final : public TubeEffect {
public:
    Tunnel(const std::string& settings, const std::unique_ptr<ScreenEffect>& screenEffect)
        : screenEffect(screenEffect) {
        const DeviceScope scope("Tube");
        const auto read = [&](const char* key) { return IniGetText(settings, Section, key); };
        IniGetFloat(speed, settings, Section, "Speed");
        IniGetFloat(pace, settings, Section, "Pace");
        IniGetDouble(shortest, settings, Section, "Shortest");
        // The folder keeps its last separator. In a path without one find_last_of gives npos,
        // which becomes 0 with the 1 added, so the folder is empty.
        const std::string path = read("Model"), folder = path.substr(0, path.find_last_of("\\/") + 1);
        if (!path.empty() && model.Open(path.c_str(), OpenMipMapped))
            wall = model.FindNode(WallNode);
        // Pictures lie beside the model. An empty name gives an empty holder, else the bare folder
        // would be loaded as a file.
        const auto load = [&](const std::string& name) {
            return TextureHolder(name.empty() ? nullptr
                                              : LoadTextureFileAs((folder + name).c_str(), ImageARGB32, 0));
        };
        clouds = load("cloud_02.tga");
        flash = load(read("Flash"));
        distortion = load(read("Embm"));
        if (const std::string file = read("Sound"); !file.empty()) {
            sound = std::make_unique<N5sSoundBuffer>(SoundParameters{file, SOUND_EFFECTS, SOUND_ECHO});
            sound->SetEcho(60, 50, 150, 190, true); // it rings on when the jump is over
        }
    }

    void Update() override {
        const double now = ClockSeconds();
        // The first picture after a Reset has none before it to measure from and counts as 0.001
        // seconds. A pause of 2 seconds counts as 0.3, so that the tunnel doesn't leap.
        const auto time = static_cast<float>(std::clamp(lastUpdate > 0 ? now - lastUpdate : 0, 0.001, 0.3));
        lastUpdate = now;
        position += speed * time;
        elapsed += pace * time;
        if (sound) {
            // From 0.25 it grows to 0.9, which it reaches when the effect's clock stands at 6.5.
            sound->SetVolume(std::min(0.25f + elapsed * 0.1f, 0.9f));
            if (!std::exchange(started, true))
                sound->Play(true);
        }
        TwistOn(time);
    }

    void Draw() override {
        // Between 8 and 14 both are drawn, the tunnel last, so that it comes up over the flash.
        // Without a screen effect the tunnel is there from the first picture on.
        if (screenEffect && elapsed < TunnelFull)
            DrawFlash();
        if (!screenEffect || elapsed > FlashEnd)
            DrawTunnel();
        DevApplyStagePreset(0);
    }

    void Reset() override {
        lastUpdate = 0;
        elapsed = 0;
        if (screenEffect)
            screenEffect->SetEmbmParams({});
        if (sound && std::exchange(started, false))
            sound->Stop();
    }

    IDirect3DTexture9* GetDistortion() override { return distortion.get(); }
    double GetShortestJump() const override { return shortest; }

private:
    // Every so often the walls turn for a short while.
    void TwistOn(float time) {
        // Measured in the way flown, not in seconds: the walls turn for 1 and then keep their
        // angle until more than 5 are flown. With a speed of 2 both take half as long.
        constexpr float period = 5, turning = 1;
        const float way = position - twistBegin;
        if (way > period) {
            twistBegin = position;
            twistRate = SignedRandom();
        } else if (way > turning) {
            twistRate = 0;
        }
        twist += twistRate * time;
    }

    // Each picture is drawn out of the one before.
    void DrawFlash() {
        if (!startEffect)
            return;
        constexpr float part = 0.1f; // of each picture that is new
        screenEffect->begin();
        const PictureSize size = GetPictureSize();
        startEffect->SetVector("HalfTexel", {0.5f / float(size.width), 0.5f / float(size.height), 0, 0});
        startEffect->SetTexture("screen", screenEffect->GetPicture());
        startEffect->SetTexture("flash", flash.get());
        // It falls from 8 to 0 at FlashEnd, but the flash is drawn on until TunnelFull, so it must
        // be kept from going below 0.
        startEffect->SetFloat("power", std::max(FlashEnd - elapsed, 0.0f));
        startEffect->ForEachPass([&] { quad.Draw(); });
        screenEffect->end(part, false);
    }

    void DrawTunnel() {
        if (!wall || !tunnelEffect)
            return;
        N5mMatrix projection, pitch, yaw;
        N5mMatrix::PerspectiveFov(projection, std::numbers::pi / 2, 4. / 3, 0.1, 200);
        const float h = position * 0.1f;
        // The sums are divided so that they stay between -1 and 1; for the yaw they reach 2/3 +
        // 1/4 at most. The seventh power turns a sway of 0.5 into an angle of 0.005, but one of 1
        // into 0.6.
        pitch.RotationX(Bend((std::sin(17 * h + 1) + std::sin(23 * h + 7) + std::sin(10 * h)) / 3));
        yaw.RotationY(Bend((std::sin(7 * h + 1) + std::sin(12 * h)) / 3 + std::sin(22 * h + 19) / 4));
        DevSetTransform(TransformProjection, projection, 1);
        DevSetTransform(TransformView, {});
        DevSetTransform(TransformWorld, TranslationMatrix({0, 0, -5}) * ScalingMatrix(20) * pitch * yaw);

        const float p = position;
        const float sway = std::sin(3 * p) * std::sin(5 * p + 1) / 30 + std::sin(4 * p + 2) / 12 + twist;
        // At 11 on the clock it is 0.5, which gives an opacity of 0.25. Before FlashEnd it is
        // negative, but then the tunnel is drawn only without a screen effect, where the opacity
        // is 1.
        const float risen = std::min((elapsed - FlashEnd) / (TunnelFull - FlashEnd), 1.0f);
        // Only the fraction of the way is passed on: the picture repeats, and a long way would
        // leave a float few digits for it.
        tunnelEffect->SetVector("flown", {std::fmod(p, 1.0f), std::fmod(p * 0.3f, 1.0f), sway, 0});
        tunnelEffect->SetFloat("opacity", screenEffect ? risen * risen : 1);
        tunnelEffect->SetTexture("wall", wall->GetMaterial()->textures[0]);
        tunnelEffect->SetTexture("clouds", clouds.get());
        // Code 0 begins the effect and hands back what Begin returns, code 2 sets up the pass, and
        // whatever else comes ends the effect.
        const DrawCallback callback = [this](N5tNode&, int code, int pass) {
            if (code == 0)
                return static_cast<int>(tunnelEffect->Begin());
            code == 2 ? void(tunnelEffect->Pass(static_cast<unsigned>(pass))) : tunnelEffect->End();
            return 0;
        };
        wall->Draw(DrawWithCallback | DrawUnculled, &callback);
    }

    // This refers to the owner's pointer itself, so that has to outlive the tunnel. It may become
    // empty between two pictures, which is why it is tested at each use.
    const std::unique_ptr<ScreenEffect>& screenEffect; // comes and goes with the settings
    float speed = 1;                                   // repeats of the walls' picture per second
    float pace = 2;                                    // of the effect's clock, per second
    double shortest = 0;

    N5tScene model;
    N5tNode* wall = nullptr;
    TextureHolder clouds, flash, distortion;
    const EffectHolder startEffect{LoadEffect("TubeStart")}, tunnelEffect{LoadEffect("Tunnel")};
    const ScreenQuad quad;
    std::unique_ptr<N5sSoundBuffer> sound;
    bool started = false;

    // 0 means that there was no picture yet in this jump.
    double lastUpdate = 0;
    float elapsed = 0, position = 0;
    float twist = 0, twistRate = 0, twistBegin = 0;
};

} // namespace

std::unique_ptr<TubeEffect> MakeTubeEffect(const std::string& settings,
                                           const std::unique_ptr<ScreenEffect>& screenEffect) {
    return std::make_unique<Tunnel>(settings, screenEffect);
}
