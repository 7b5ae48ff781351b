/*
 * Builds one large picture from a sky, the placed models and the engine flames, and saves it at
 * half the size. Each model is drawn over what is already there and must change the picture, so
 * one that loads but does not show fails the test. The flames go on last, placed by the world
 * matrix that the last model leaves behind.
 */
#include "engine/render/scene.h"
#include "engine/render/scene_lights.h"
#include "tests/support/drawing.h"
#include "tests/support/effects.h"

#include <algorithm>
#include <cmath>

namespace {

struct Placed {
    const char* model;
    N5mVector place;            // before the camera, in metres
    float pitch, heading, roll; // degrees
};

// The last entry has to stay the ship, since DrawFlames gets the matrix of whatever was drawn
// last.
constexpr Placed placed[] = {
    {"Station", {-780, 245, 2000}, -14, 215, 10}, {"Gate", {330, 60, 850}, 4, -28, 12},
    {"Asteroid", {250, -170, 620}, 20, 40, 0},    {"Asteroid", {860, -420, 1900}, 120, 10, 0},
    {"Asteroid", {-20, -390, 1650}, 60, 100, 30}, {"Container", {9, -19, 105}, 14, 60, 24},
    {"Container", {27, -25, 130}, -30, 20, 50},   {"Kestrel", {-6.9f, -2.4f, 37}, -14, 33, -30},
};

class ModelsTogether : public Drawing {
protected:
    ModelsTogether()
        : Drawing(2560, 1280) {}

    // Behind the engines of the last ship that was drawn.
    void DrawFlames(const N5mMatrix& ship, const N5mMatrix& projection) {
        constexpr UINT size = 64;
        IDirect3DTexture9* glow = nullptr;
        void* bits = nullptr;
        UINT pitch = 0;
        DevCreateTexture(size, size, 1, TextureA8R8G8B8, glow);
        DevLockTexture(glow, 0, bits, pitch);
        for (UINT y = 0; y < size; ++y)
            for (UINT x = 0; x < size; ++x) {
                const float distance = std::hypot(float(x) - 31.5f, float(y) - 31.5f) / 32;
                const float light = std::max(0.0f, 1 - distance);
                // The powers make red fall off fastest and blue slowest, so the glow is white in
                // the middle and blue towards its edge. Half way out, with a light of 0.5, red is
                // 3, green 22 and blue 63.
                const auto part = [&](float power) { return DWORD(255 * std::pow(light, power)); };
                // The pitch is in bytes and may exceed 64 pixels, so the row is found before the
                // cast to pixels.
                reinterpret_cast<D3DCOLOR*>(static_cast<char*>(bits) + y * pitch)[x] =
                    D3DCOLOR_ARGB(255, part(6), part(3.5f), part(2));
            }
        DevUnlockTexture(glow, 0);
        DevSetTexture(glow, 0);
        IDirect3DDevice9& device = *DevGetDevice();
        device.SetRenderState(D3DRS_ALPHABLENDENABLE, 1);
        device.SetRenderState(D3DRS_SRCBLEND, D3DBLEND_ONE);
        // One plus one adds each disc to what is there, so overlapping discs grow brighter and the
        // black corners of the glow leave no trace.
        device.SetRenderState(D3DRS_DESTBLEND, D3DBLEND_ONE);
        DevSetDepthTest(0);
        for (const float x : {-2.15f, 2.15f})
            for (int i = 0; i < 60; ++i) {
                // Sixty discs for each engine, from z -8.3 to -13.61 in the ship's space,
                // shrinking from 1.5 to 0.025. The view matrix is the identity, so the ship's
                // matrix leads straight to camera space and at.z is the depth to divide by.
                N5mVector at{x, 0.12f, -8.3f - 0.09f * float(i)}, seen;
                at.TransformPointSelf(ship);
                at.TransformPoint(seen, projection);
                const float left = (seen.x / at.z + 1) / 2 * float(Width),
                            top = (1 - seen.y / at.z) / 2 * float(Height);
                const float radius = 1.5f * (1 - float(i) / 60) * float(Width) / at.z;
                DrawRectangle(left - radius, top - radius, left + radius, top + radius, 0xFF1C1C1C);
            }
        DevSetTexture(nullptr, 0);
        DevReleaseTexture(glow);
    }

    static Picture Halved(const Picture& large) {
        Picture small{large.width / 2, large.height / 2, {}};
        for (UINT y = 0; y < small.height; ++y)
            for (UINT x = 0; x < small.width; ++x) {
                D3DCOLOR colour = 0xFF000000;
                for (int shift = 0; shift < 24; shift += 8) {
                    // Starting at 2 rounds the mean to the nearest: four values with a sum of 3
                    // give 5 / 4 = 1, not 0.
                    unsigned sum = 2;
                    for (const UINT i : {0u, 1u, large.width, large.width + 1})
                        sum += large.pixels[2 * y * large.width + 2 * x + i] >> shift & 255;
                    colour |= sum / 4 << shift;
                }
                small.pixels.push_back(colour);
            }
        return small;
    }
};

} // namespace

// The one in docs/models.png, where it has only 256 colours to be small:
//   ffmpeg -i models.png -vf "split[a][b];[a]palettegen[p];[b][p]paletteuse=dither=sierra2_4a" small.png
TEST_F(ModelsTogether, MakeAPicture) {
    UseGameEffects();
    SetThreadTextureOptions(TextureFullChain | TextureQualityFull);
    IDirect3DTexture9* sky = LoadTextureFile(GAME_FOLDER "/Resources/MainMenu/sky.tga");
    ASSERT_TRUE(sky);
    DevBeginScene();
    DevSetTexture(sky, 0);
    DrawRectangle(-10, -10, float(Width) + 10, float(Height) * 1.5f);
    DevSetTexture(nullptr, 0);
    DevReleaseTexture(sky);

    SetLightDirection(-0.9f, -0.5f, 0.55f, 0);
    SetLightColor(1.25f, 1.15f, 1.0f, 1, 0);
    SetLightDirection(0.7f, 0.5f, -0.6f, 1);
    SetLightColor(0.15f, 0.3f, 0.55f, 1, 1);
    SetLightEnabled(1, 1);
    SetAmbientColor(0.05f, 0.06f, 0.09f, 1);
    N5mMatrix projection;
    N5mMatrix::PerspectiveFov(projection, 1.05, double(Width) / Height, 1, 5000);
    DevSetTransform(TransformView, N5mMatrix());
    DevSetTransform(TransformProjection, projection, 1);
    DevSetRenderState(StateCull, D3DCULL_CW);
    DevSetDepthTest(1);
    // Clears the depth only: the sky stays, and nothing it may have left in the depth buffer can
    // hide a model.
    DevClear(ClearDepth, 0);
    Picture before = Read();
    N5mMatrix world;
    for (const auto& [model, place, pitch, heading, roll] : placed) {
        SCOPED_TRACE(model);
        N5tScene scene((std::string(GAME_FOLDER "/Models/") + model + "/" + model + ".n5t").c_str(),
                       OpenMipMapped);
        ASSERT_TRUE(scene.firstRoot);
        constexpr float degree = 0.017453292f;
        N5mMatrix turn;
        // Roll comes first, then pitch, then heading, and the place is set last so that a model
        // turns round its own origin.
        world.RotationZ(roll * degree);
        world.MultiplySelf(turn.RotationX(pitch * degree));
        world.MultiplySelf(turn.RotationY(heading * degree));
        world.t = place;
        DevPushWorldMatrix(world, 0);
        scene.firstRoot->Draw();
        DevPopWorldMatrix();
        DevEndScene();
        const Picture after = Read();
        EXPECT_FALSE(after == before);
        before = after;
        // The scene was ended to read the picture; this begins the one for the next model, or for
        // the flames after the last.
        DevBeginScene();
    }
    DrawFlames(world, projection);
    DevEndScene();
    Halved(Read()).SavePng("models.png");
    ReleaseAllEffects();
}
