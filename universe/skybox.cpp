#include "engine/core/ini_cache.h"
#include "engine/render/shader_pair.h"
#include "engine/render/state_scope.h"
#include "engine/render/static_buffers.h"
#include "engine/render/texture_holder.h"
#include "engine/render/texture_loading.h"
#include "universe/sky.h"
#include "universe/sky_cube.h"

#include <cstdlib>

namespace {

constexpr UINT SideVertices = (SkySteps + 1) * (SkySteps + 1), SideTriangles = SkySteps * SkySteps * 2;
constexpr std::uint8_t PictureWidth = 128; // in the vertices' texture coordinates

struct Vertex {
    N5mVector position;
    std::uint8_t u, v, unused[2];
};
constexpr D3DVERTEXELEMENT9 SkyLayout[] = {{0, 0, D3DDECLTYPE_FLOAT3, 0, D3DDECLUSAGE_POSITION, 0},
                                           {0, 12, D3DDECLTYPE_UBYTE4, 0, D3DDECLUSAGE_TEXCOORD, 0},
                                           D3DDECL_END()};

constexpr char SkyVertexText[] = "vs_1_1\n"
                                 "dcl_position v0\n"
                                 "dcl_texcoord v1\n"
                                 "m4x4 oPos, v0, c0\n"
                                 "mul oT0.xy, v1, c4.x\n"
                                 "mul oT1.xy, v1, c4.y\n"
                                 "mul oT2.xy, v1, c4.z\n";
// The far picture shows through where a side is transparent, the near one is added. What has no picture isn't
// asked for one: it would be black.
std::string SkyPixelText(bool hasNear, bool hasFar) {
    return std::string("ps_1_1\ntex t0\n") + (hasNear ? "tex t1\n" : "") + (hasFar ? "tex t2\n" : "") +
           (hasFar ? "lrp r0, t0.a, t0, t2\n" : "mul r0, t0, t0.a\n") + (hasNear ? "add r0, r0, t1\n" : "") +
           "mul r0, r0, c0.a\n";
}

class Skybox : public DeepSpace {
public:
    explicit Skybox(const std::string& path, const char* section) {
        const auto read = [&](const char* key, const char* other = "") {
            return IniGetText(path, section, key, other);
        };
        const auto scale = [&](const char* key) {
            return static_cast<float>(std::atof(read(key, "1.0").c_str())) / PictureWidth;
        };
        scales[0] = 1.0f / PictureWidth;
        scales[1] = scale("TILE_NEAR");
        scales[2] = scale("TILE_FAR");
        format = std::atoi(read("CompressTextures", "0").c_str()) ? ImageDXT3 : ImageARGB32;
        for (int side = 0; side < SkySides; ++side)
            names[side] = read(("SIDE" + std::to_string(side)).c_str());
        names[Near] = read("NEAR");
        names[Far] = read("FAR");
        shaders =
            ShaderPair(SkyVertexText, SkyPixelText(!names[Near].empty(), !names[Far].empty()), SkyLayout);
        MakeMesh();
    }

    void LoadTextures() override {
        if (loaded)
            return;
        const DeviceScope scope("DeepSpace");
        for (int i = 0; i < PictureCount; ++i)
            if (!names[i].empty())
                textures[i].reset(LoadTextureFileAs(names[i].c_str(), format, 1));
        loaded = true;
    }

    void ReleaseTextures() override {
        for (TextureHolder& texture : textures)
            texture.reset();
        loaded = false;
    }

    void Render(const N5mMatrix& view, const N5mMatrix& projection, float brightness) override {
        constexpr float unseen = 0.01f; // by day, near the ground
        if (!loaded || !shaders || brightness < unseen)
            return;
        N5mMatrix turn = view;
        turn.t = {};
        D3DMATRIX clip = MakeClipMatrix(turn, projection);
        for (auto& row : clip.m)
            row[2] = row[3]; // behind everything
        SetVertexMatrix(0, clip);
        DevSetVertexShaderConstants(4, scales, 1);
        const float light[4] = {0, 0, 0, brightness};
        DevSetPixelShaderConstants(0, light, 1);

        StateScope states;
        states.SetDepth(StateScope::DepthTested);
        states.Render(D3DRS_ALPHABLENDENABLE, 0);
        states.Plain();
        states.Clamp(0);
        states.Wrap(1);
        states.Wrap(2);
        IDirect3DDevice9& device = *DevGetDevice();
        shaders.Bind();
        device.SetStreamSource(0, vertices.get(), 0, sizeof(Vertex));
        device.SetIndices(indices.get());
        DevSetTexture(textures[Near].get(), 1);
        DevSetTexture(textures[Far].get(), 2);
        for (int side = 0; side < SkySides; ++side) {
            DevSetTexture(textures[side].get(), 0);
            device.DrawIndexedPrimitive(D3DPT_TRIANGLELIST, side * LONG(SideVertices), 0, SideVertices, 0,
                                        SideTriangles);
        }
        device.SetIndices(nullptr);
        for (const DWORD stage : {0, 1, 2})
            DevSetTexture(nullptr, stage);
        ShaderPair::Unbind();
    }

private:
    enum Picture { Near = SkySides, Far, PictureCount };

    void MakeMesh() {
        std::vector<Vertex> points;
        for (int side = 0; side < SkySides; ++side)
            for (int row = 0; row <= SkySteps; ++row)
                for (int column = 0; column <= SkySteps; ++column)
                    points.push_back({SkyGridPoint(side, column, row),
                                      static_cast<std::uint8_t>(column * PictureWidth / SkySteps),
                                      static_cast<std::uint8_t>(row * PictureWidth / SkySteps),
                                      {}});
        vertices = MakeVertexBuffer(points);

        std::vector<std::uint16_t> triangles;
        for (int row = 0; row < SkySteps; ++row)
            for (int column = 0; column < SkySteps; ++column) {
                const int below = SkySteps + 1;
                for (const int corner : {0, 1, below, 1, below + 1, below})
                    triangles.push_back(static_cast<std::uint16_t>(row * below + column + corner));
            }
        indices = MakeIndexBuffer(triangles);
    }

    std::string names[PictureCount];
    TextureHolder textures[PictureCount];
    bool loaded = false;
    std::uint32_t format = ImageARGB32;
    float scales[4] = {}; // of the texture coordinates
    ShaderPair shaders;
    VertexBufferHolder vertices;
    IndexBufferHolder indices;
};

} // namespace

std::unique_ptr<DeepSpace> MakeDeepSpace(const std::string& path, const char* section) {
    return std::make_unique<Skybox>(path, section);
}
