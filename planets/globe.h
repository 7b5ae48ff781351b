#pragma once

#include "engine/render/static_buffers.h"
#include "engine/render/texture_holder.h"
#include "planets/body_view.h"
#include "planets/detail_shaders.h"
#include "planets/globe_cap.h"
#include "planets/planet_planes.h"

#include <string>

// A globe whose shaders get the usual things: how it lies on the screen, where the camera and the sun are.
// It is drawn once, without blending: air and sea are mixed by its pixel shader.
class Globe {
public:
    // The folder ends in a separator; its "planet.ini" names the textures.
    Globe(const std::string& folder, const char* vertexShader, const char* pixelShader, double radius,
          double afarFrom = DetailShaders::Never); // kilometres

    // Further pictures and numbers of the pixel shader, from sampler 0 and constant 3 on.
    // Goes on round the globe, on all sides, not at all; of LoadAirTexture.
    enum Kind { Map, Tile, Table, Air };
    void AddTexture(const char* key, Kind kind);
    void AddTexture(TextureHolder picture, Kind kind) { textures.push_back({std::move(picture), kind}); }
    void SetConstants(std::vector<D3DXVECTOR4> values) { constants = std::move(values); }
    void SetConstant(std::size_t index, const D3DXVECTOR4& value) { constants[index] = value; }
    // How often the second texture is repeated on half the globe.
    void SetRepeats(float count) { repeats = count; }

    // Such planes take the place of the first picture as far as they are seen. They have other shaders.
    void ShowPlanes(const PlanetPlanes& from, const char* vertexShader, const char* pixelShader);

    void Draw(const BodyView& view);
    void Prepare(const BodyView& view); // draws it with all its shaders

    const double radius; // kilometres

private:
    void Draw(const BodyView& view, float planesPart);
    void DrawGrid(const BodyView& view);

    const std::string folder;
    DetailShaders shaders;
    PlanetPlanes::Shaders planeShaders;
    const PlanetPlanes* planes = nullptr;
    VertexBufferHolder vertices;
    IndexBufferHolder indices, farIndices;
    GlobeCap cap; // for those who are near
    struct Texture {
        TextureHolder picture;
        Kind kind;
    };
    std::vector<Texture> textures;
    std::vector<D3DXVECTOR4> constants;
    float repeats = 1;
};

// A picture that the folder's "planet.ini" names. Paths begin in the program's folder.
TextureHolder LoadPlanetTexture(const std::string& folder, const char* key, bool withLevels = true);
// Its first row is the lowest, whatever kind of file it is.
TextureHolder LoadSurfaceTexture(const std::string& path, bool withLevels = true);
// "NoiseTex", of which blue is the heights of small bumps, as alpha. The colours are those of "GrainTex",
// when there is such a picture: how the land differs from its middle. Never null.
TextureHolder LoadNoiseTexture(const std::string& folder);
// A picture that the folder names, multiplied by a colour: for what is seen through the air. It is so fine
// that pixels read single points of it, which takes software renderers less time. Never null: a missing one
// is a plain colour, which usually hides nothing.
TextureHolder LoadAirTexture(const std::string& folder, const char* key, const N5mVector& colour,
                             std::uint32_t missing = 0);
TextureHolder MakePlainTexture(std::uint32_t colour);    // a single pixel, where a picture is missing
TextureHolder LoadGasTexture(const std::string& folder); // "GlobalTex0" of a giant. Never null
// "PoleTex": what lies round both poles, seen from above, 60 degrees wide. Never null.
TextureHolder LoadPoleTexture(const std::string& folder);
// "PoleTex0" and "PoleTex1" side by side: the north and the south. The alpha says whether there is such a
// picture.
TextureHolder LoadPoleTextures(const std::string& folder);
// "GlobalTex0" is a picture that is repeated on the globe, unless GlobalTexIsMap=1 says that it shows half of
// it, which the other half repeats.
bool HasGlobalMap(const std::string& folder);
TextureHolder LoadHeightColours();        // of maps: a half is the sea
constexpr float HeightColourScale = 2.5f; // what the highest amplitude is on them
std::string ReadPlanetText(const std::string& folder, std::string_view key, const char* section = "COMMON");
// What a picture's key names, or that of the one for those who are far away: "SmallGlobalTex" and
// "SmallPoleTex".
std::string ReadPlanetPicture(const std::string& folder, std::string_view key);
float ReadWaterGlint(const std::string& folder); // how the sun shines on the sea
float ReadAirDepth(const std::string& folder);   // of all the air, straight up
float ReadPlanetNumber(const std::string& folder, const char* key, float other);
