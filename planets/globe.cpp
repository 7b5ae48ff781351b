/*
 * Builds the grid of a planet's globe, reads the pictures and numbers that its folder names, and
 * draws the globe with its shaders. Each picture added to a globe takes the next texture stage, so
 * the order of adding must suit the shaders. A globe may also be given planes, which take over by
 * degrees: the public Draw asks them for their part and draws the globe, the planes or both, one
 * over the other. The free functions serve other parts of a planet, too, and most put a plain
 * texture or a default where a file or a setting is missing.
 */
#include "planets/globe.h"

#include "engine/core/ini_cache.h"
#include "engine/core/number_text.h"
#include "engine/core/spherical.h"
#include "engine/render/state_scope.h"
#include "engine/render/texture_loading.h"
#include "planets/global_texture.h"
#include "planets/planet_planes.h"
#include "platform/files.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdlib>

namespace {

constexpr int Rings = 64, Segments = Rings; // from pole to pole; round each half

constexpr D3DVERTEXELEMENT9 Layout[] = {{0, 0, D3DDECLTYPE_FLOAT3, 0, D3DDECLUSAGE_POSITION, 0},
                                        {0, 12, D3DDECLTYPE_FLOAT2, 0, D3DDECLUSAGE_TEXCOORD, 0},
                                        D3DDECL_END()};
// That is 65 x 65 x 2 = 8450 corners, which 16-bit indices can still reach, and 64 x 64 squares of
// two triangles for each half, 16384 in all.
constexpr UINT VertexCount = (Rings + 1) * (Segments + 1) * 2, TriangleCount = Rings * Segments * 4;
// It has to divide Rings and Segments, or the coarse grid would run past its edge. The triangles
// become 16384 / 16 = 1024.
constexpr int FarStep = 4;       // from far away every fourth corner is enough, and in small pictures
constexpr double FarAway = 9;    // radii
constexpr double Near = 2;       // radii
constexpr UINT AirRegister = 12; // the sun's colour in the air

// The halves have corners of their own even where they meet, because each runs from 0 to 1 across
// its picture and a shared corner couldn't hold both values.
VertexBufferHolder MakeVertices() {
    std::vector<GlobeVertex> vertices;
    for (int half = 0; half < 2; ++half)
        for (int ring = 0; ring <= Rings; ++ring)
            for (int segment = 0; segment <= Segments; ++segment)
                vertices.push_back(
                    {SphereGridPoint(ring - 1, segment + half * Segments, 2 * Segments).ToFloat(),
                     static_cast<float>(segment) / Segments, 1 - static_cast<float>(ring) / Rings});
    return MakeVertexBuffer(vertices);
}

IndexBufferHolder MakeIndices(int step) {
    constexpr int row = Segments + 1;
    std::vector<std::uint16_t> indices;
    for (int half = 0; half < 2; ++half)
        for (int ring = 0; ring < Rings; ring += step)
            for (int segment = 0; segment < Segments; segment += step) {
                // A corner's offset is multiplied as a whole: with a step of 4, row becomes 260,
                // which is four rings on in the same column. So both grids use the same vertices.
                const int first = (half * (Rings + 1) + ring) * row + segment;
                for (const int corner : {0, 1, row, 1, row + 1, row})
                    indices.push_back(static_cast<std::uint16_t>(first + corner * step));
            }
    return MakeIndexBuffer(indices);
}

// Pictures of rings have the inner edge below. Shaders look from left to right instead, as in all tables.
TextureHolder LoadRingTexture(const std::string& path, bool withLevels) {
    TextureImage image;
    if (!LoadPixels(path.c_str(), image))
        return {};
    std::vector<std::uint8_t> turned;
    turned.reserve(image.pixels.size());
    // Going down each column in turn writes the columns as rows: a picture 4 wide and 256 high
    // comes out 256 wide and 4 high.
    for (std::size_t x = 0; x < image.width; ++x)
        for (std::size_t y = 0; y < image.height; ++y) {
            const auto pixel = image.pixels.begin() + std::ptrdiff_t((y * image.width + x) * 4);
            turned.insert(turned.end(), pixel, pixel + 4);
        }
    image.pixels = std::move(turned);
    std::swap(image.width, image.height);
    // Only the first level was turned. Others, if wanted, are made anew from it.
    image.mipCount = 1;
    return TextureHolder(CreateTextureFromImage(image, 0, ImageARGB32, withLevels ? 0 : 1));
}

// As a look between its points shows it, with so many of them that a single one will do.
void Refine(TextureImage& image) {
    constexpr std::uint32_t columns = 512, rows = 1024; // the sun's height changes more from point to point
    struct Between {
        std::size_t before, after;
        float part;
    };
    // Finds for each new point the two old ones around it and the share of the second. From 2 to 8
    // points, the fourth lies at 3.5 x 0.25 - 0.5 = 0.375, between 0 and 1. Beyond the outermost
    // middles the place is clamped, so the edge's own value is repeated.
    const auto spread = [](std::uint32_t from, std::uint32_t to) {
        std::vector<Between> places;
        for (std::uint32_t i = 0; i < to; ++i) {
            const float last = static_cast<float>(from - 1), step = static_cast<float>(from) / to,
                        place = std::clamp((static_cast<float>(i) + 0.5f) * step - 0.5f, 0.0f, last);
            const auto before = static_cast<std::size_t>(place);
            places.push_back(
                {before, std::min<std::size_t>(before + 1, from - 1), place - static_cast<float>(before)});
        }
        return places;
    };
    // Sides that are long enough keep their length; then each place falls on an old point with a
    // share of 0, and nothing changes.
    const auto across = spread(image.width, std::max(image.width, columns)),
               up = spread(image.height, std::max(image.height, rows));
    const auto mix = [](float one, float other, float part) { return one + (other - one) * part; };
    const std::size_t length = std::size_t{4} * image.width;
    std::vector<float> row(length);
    std::vector<std::uint8_t> fine;
    fine.reserve(across.size() * up.size() * 4);
    // The two rows are mixed once for each new row, and that result is then read across, so a
    // pixel needs one mix a channel and not three.
    for (const Between& y : up) {
        for (std::size_t i = 0; i < length; ++i)
            row[i] = mix(image.pixels[y.before * length + i], image.pixels[y.after * length + i], y.part);
        for (const Between& x : across)
            for (std::size_t channel = 0; channel < 4; ++channel)
                fine.push_back(static_cast<std::uint8_t>(
                    mix(row[4 * x.before + channel], row[4 * x.after + channel], x.part) + 0.5f));
    }
    image.pixels = std::move(fine);
    image.width = static_cast<std::uint32_t>(across.size());
    image.height = static_cast<std::uint32_t>(up.size());
    image.mipCount = 1;
}

} // namespace

// Null when the settings name no picture or it can't be read. Keys that start with RingsTex get
// their picture turned, as the shaders read it along the other side.
TextureHolder LoadPlanetTexture(const std::string& folder, const char* key, bool withLevels) {
    const std::string path = ReadPlanetPicture(folder, key);
    if (path.empty())
        return nullptr;
    if (std::string_view(key).starts_with("RingsTex"))
        return LoadRingTexture(path, withLevels);
    return LoadSurfaceTexture(path, withLevels);
}

TextureHolder LoadSurfaceTexture(const std::string& path, bool withLevels) {
    TextureImage image;
    return TextureHolder(LoadPixels(path.c_str(), image)
                             ? CreateTextureFromImage(image, 0, ImageARGB32, withLevels ? 0 : 1)
                             : nullptr);
}

TextureHolder LoadNoiseTexture(const std::string& folder) {
    constexpr std::uint32_t none = 0x80808080; // the middle of everything
    // A picture that isn't named and one that can't be read count the same.
    const auto load = [&](const char* key, TextureImage& image) {
        const std::string path = ReadPlanetText(folder, key);
        return !path.empty() && LoadPixels(path.c_str(), image);
    };
    TextureImage noise, colours;
    if (!load("NoiseTex", noise))
        return MakePlainTexture(none);
    // Without a grain the noise serves as the colours as well, and its first channel still goes
    // into the alpha.
    if (!load("GrainTex", colours))
        colours = noise;
    for (std::uint32_t y = 0; y < colours.height; ++y)
        for (std::uint32_t x = 0; x < colours.width; ++x) {
            // The two may differ in size, so the nearest pixel is taken: with 256 rows of noise
            // and 512 of colours, row 300 reads row 150.
            const std::size_t from = std::size_t{y * noise.height / colours.height} * noise.width +
                                     x * noise.width / colours.width;
            colours.pixels[(std::size_t{y} * colours.width + x) * 4 + 3] = noise.pixels[from * 4];
        }
    return TextureHolder(CreateTextureFromImage(colours, 0, ImageARGB32, 0));
}

TextureHolder MakePlainTexture(std::uint32_t colour) {
    TextureImage image;
    image.width = image.height = image.mipCount = 1;
    image.code = ImageWork;
    // The lowest byte goes first, so a colour written as 0xAARRGGBB is stored as blue, green, red
    // and alpha: 0xFFB0B0B0 gives B0, B0, B0, FF.
    for (int byte = 0; byte < 4; ++byte)
        image.pixels.push_back(static_cast<std::uint8_t>(colour >> 8 * byte));
    return TextureHolder(CreateTextureFromImage(image, 0, ImageARGB32, 1));
}

TextureHolder LoadGasTexture(const std::string& folder) {
    constexpr std::uint32_t greyClouds = 0xFFB0B0B0;
    TextureHolder picture = LoadPlanetTexture(folder, "GlobalTex0");
    return picture ? std::move(picture) : MakePlainTexture(greyClouds);
}

// The colour is multiplied into the picture itself, while the plain texture for a missing one is
// used as given. Each part of the colour must lie between 0 and 1, or a product wouldn't fit into
// a byte.
TextureHolder LoadAirTexture(const std::string& folder, const char* key, const N5mVector& colour,
                             std::uint32_t missing) {
    TextureImage image;
    const std::string path = ReadPlanetText(folder, key);
    if (path.empty() || !LoadPixels(path.c_str(), image))
        return MakePlainTexture(missing);
    // In the order of the bytes, blue first; alpha is kept as it is.
    const float parts[] = {colour.z, colour.y, colour.x, 1};
    for (std::size_t i = 0; i < image.pixels.size(); ++i)
        image.pixels[i] =
            static_cast<std::uint8_t>(static_cast<float>(image.pixels[i]) * parts[i % 4] + 0.5f);
    // Globe::Draw samples pictures of the kind Air without blending between points, so the steps
    // must be fine before the texture is made.
    Refine(image);
    return TextureHolder(CreateTextureFromImage(image, 0, ImageARGB32, 1));
}

bool HasGlobalMap(const std::string& folder) { return ReadPlanetNumber(folder, "GlobalTexIsMap", 0) != 0; }

// The name is simply put behind the folder, which therefore has to end with a separator.
std::string ReadPlanetText(const std::string& folder, std::string_view key, const char* section) {
    return IniGetText(folder.empty() ? folder : folder + "planet.ini", section, key);
}

// The picture for far away stands in only when the key itself is empty. PrepareGlobalTexture asks
// ReadPlanetText instead, because it has to know which of the two was named.
std::string ReadPlanetPicture(const std::string& folder, std::string_view key) {
    static constexpr std::string_view fromAfar[][2] = {{"GlobalTex", "SmallGlobalTex"},
                                                       {"GlobalTex0", "SmallGlobalTex"},
                                                       {"PoleTex", "SmallPoleTex"},
                                                       {"PoleTex0", "SmallPoleTex0"},
                                                       {"PoleTex1", "SmallPoleTex1"}};
    const std::string path = ReadPlanetText(folder, key);
    const auto* const other =
        std::ranges::find(fromAfar, key, [](const std::string_view(&pair)[2]) { return pair[0]; });
    return path.empty() && other != std::end(fromAfar) ? ReadPlanetText(folder, (*other)[1]) : path;
}

TextureHolder LoadHeightColours() {
    return TextureHolder(LoadTextureFileAs("Resources\\geoscale.bmp", ImageARGB32, 1));
}

// The default serves for a missing entry and for one that isn't finite. Other text is noted as a
// mistake but still goes through atof, so letters alone count as 0 and not as the default.
float ReadPlanetNumber(const std::string& folder, const char* key, float other) {
    const std::string text = ReadPlanetText(folder, key);
    if (!text.empty() && !HoldsNumber(text))
        IniNoteMistake(folder + "planet.ini", "COMMON", key, "should be a number");
    const float value = static_cast<float>(std::atof(text.c_str()));
    return text.empty() || !std::isfinite(value) ? other : value;
}

// The usual 10 gives 0.6, and the most that a file can ask for is 60.
float ReadWaterGlint(const std::string& folder) {
    return std::clamp(ReadPlanetNumber(folder, "WaterPower", 10), 0.0f, 1000.0f) * 0.06f;
}

float ReadAirDepth(const std::string& folder) {
    return std::clamp(ReadPlanetNumber(folder, "AirDepth", 0.11f), 0.0f, 10.0f);
}

Globe::Globe(const std::string& folder, const char* vertexShader, const char* pixelShader, double radius,
             double afarFrom)
    : radius(radius)
    , folder(folder)
    , shaders(vertexShader, pixelShader, Layout, afarFrom, HasGlobalMap(folder))
    , vertices(MakeVertices())
    , indices(MakeIndices(1))
    , farIndices(MakeIndices(FarStep)) {}

void Globe::AddTexture(const char* key, Kind kind) {
    AddTexture(LoadPlanetTexture(folder, key, kind != Table), kind);
}

void Globe::ShowPlanes(const PlanetPlanes& from, const char* vertexShader, const char* pixelShader) {
    // Only the address is kept, so the planes have to live as long as the globe draws with them.
    planes = &from;
    planeShaders = PlanetPlanes::Shaders(vertexShader, pixelShader, Layout);
}

void Globe::Draw(const BodyView& view) {
    // At 0 there is only the globe and at 1 only the planes. Between them both are drawn, the
    // globe first, because the planes are blended over it and only test the depth that it wrote.
    const float part = planes && planeShaders ? planes->GetPart(view) : 0;
    if (part < 1)
        Draw(view, 0);
    if (part > 0)
        Draw(view, part);
}

void Globe::Prepare(const BodyView& view) {
    Draw(view, 0);
    // Planes that blend use other states than planes alone, so both ways are drawn once here.
    if (planes && planeShaders && planes->IsReady())
        for (const float part : {1.0f, 0.5f}) // alone, and blended with the globe
            Draw(view, part);
}

void Globe::Draw(const BodyView& view, float planesPart) {
    const bool withPlanes = planesPart > 0, isBlended = withPlanes && planesPart < 1;
    if (!(withPlanes ? bool(planeShaders) : bool(shaders)))
        return;
    SetVertexMatrix(0, MakeClipMatrix(view.Place(radius), view.projection));
    // The shaders work in radii: the eye is at 1 on the ground. Vertex registers 4 to 6 are filled
    // here, and the planes' own follow from 7.
    const N5mVector eye = (view.camera * (1 / radius)).ToFloat(), &sun = view.towardsSun;
    const float places[3][4] = {{eye.x, eye.y, eye.z, 1}, {repeats, repeats, 0, 0}, {sun.x, sun.y, sun.z, 0}};
    DevSetVertexShaderConstants(4, places[0], 3);
    // From far away the fine texture would show nothing but its repeats.
    const double height = std::max(view.camera.Length() / radius - 1, 0.01);
    // Full up to 0.3 radii, and a tenth of that at 3.
    const float grain = static_cast<float>(std::clamp(0.3 / height, 0.0, 1.0));
    // This is 0 up to 0.05 radii, 0.5 at 0.3 and 1 from 0.55.
    const float away = static_cast<float>(std::clamp((height - 0.05) / 0.5, 0.0, 1.0));
    const float light[3][4] = {{sun.x, sun.y, sun.z, away},
                               {view.sun.r, view.sun.g, view.sun.b, grain},
                               {view.ambient.r, view.ambient.g, view.ambient.b, planesPart}};
    DevSetPixelShaderConstants(0, light[0], 3);
    const float air[4] = {view.sun.r * view.air.x, view.sun.g * view.air.y, view.sun.b * view.air.z, 0};
    DevSetPixelShaderConstants(AirRegister, air, 1);
    // These start at register 3, and with planes one more follows them. All have to end before
    // AirRegister, which leaves room for nine, or for eight with planes.
    if (!constants.empty())
        DevSetPixelShaderConstants(3, &constants[0].x, static_cast<UINT>(constants.size()));

    StateScope states;
    states.SetDepth(isBlended ? StateScope::DepthTested : StateScope::DepthWritten);
    if (isBlended)
        states.Blend(D3DBLEND_SRCALPHA, D3DBLEND_INVSRCALPHA);
    else
        states.Render(D3DRS_ALPHABLENDENABLE, 0);
    states.Render(D3DRS_CULLMODE, D3DCULL_CCW);
    states.Render(D3DRS_FOGENABLE, 0);
    for (DWORD stage = 0; stage < textures.size(); ++stage) {
        const Kind kind = textures[stage].kind;
        const auto address = [&](bool goesOn) { return goesOn ? D3DTADDRESS_WRAP : D3DTADDRESS_CLAMP; };
        // Maps go on round the globe but end at the poles, tiles go on both ways, and the rest
        // must not let one edge bleed into the other.
        states.Sampler(stage, D3DSAMP_ADDRESSU, address(kind == Map || kind == Tile));
        states.Sampler(stage, D3DSAMP_ADDRESSV, address(kind == Tile));
        states.Filter(stage, kind == Air ? D3DTEXF_POINT : D3DTEXF_LINEAR, D3DTEXF_POINT);
        // Towards the poles maps are squeezed: coarser levels would smear them there.
        constexpr float sharper = -2;
        // Direct3D takes the bias as the bits of a float, so a plain conversion to a whole number
        // would set something else.
        if (kind == Map)
            states.Sampler(stage, D3DSAMP_MIPMAPLODBIAS, std::bit_cast<DWORD>(sharper));
        DevSetTexture(textures[stage].picture.get(), stage);
    }
    // After the loop above, because the planes' two pictures replace the globe's in stages 0 and
    // 1.
    if (withPlanes) {
        for (DWORD stage = 0; stage < 2; ++stage) {
            states.Clamp(stage);
            states.Filter(stage, D3DTEXF_LINEAR, D3DTEXF_NONE);
            DevSetTexture(planes->GetPictures()[stage], stage);
        }
        planes->SetVertexConstants(7);
        const float seen[4] = {planes->GetNewPart(), 0, 0, 0};
        DevSetPixelShaderConstants(3 + static_cast<UINT>(constants.size()), seen, 1);
    }
    if (withPlanes)
        planeShaders.Bind(*planes);
    else
        shaders.Bind(view.camera.Length() - radius);
    DrawGrid(view);
    ShaderPair::Unbind();
    for (DWORD stage = 0; stage < textures.size(); ++stage)
        DevSetTexture(nullptr, stage);
}

void Globe::DrawGrid(const BodyView& view) {
    const double height = view.camera.Length() / radius - 1;
    // From just over the ground up to 2 radii the cap is drawn instead of the grid. A camera on or
    // under the ground gets the whole grid.
    if (height > 0 && height < Near)
        return cap.Draw(view.camera * (1 / radius));
    DevGetDevice()->SetStreamSource(0, vertices.get(), 0, sizeof(GlobeVertex));
    // A reflection gets the coarse grid at each height that reaches this line.
    const bool far = height > FarAway || view.isReflection;
    DevSetIndexBuffer(far ? farIndices.get() : indices.get());
    DevDrawIndexed(D3DPT_TRIANGLELIST, 0, VertexCount, 0,
                   far ? TriangleCount / FarStep / FarStep : TriangleCount);
    DevSetIndexBuffer(nullptr);
}
