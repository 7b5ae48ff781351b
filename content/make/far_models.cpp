/*
 * Flattens a ship and its parts into one mesh with several levels of detail, where each surface is
 * reduced to a single colour. Write collects the meshes and gives every vertex the place of its
 * surface in a shared picture. FindPlace hands out those places across all ships, and
 * WritePictures paints them at the end, so one FarModels has to serve all the ships that share the
 * pictures.
 */
#include "content/make/far_models.h"

#include "content/make/models.h"
#include "engine/render/texture_image.h"

#include <algorithm>
#include <stdexcept>

namespace {

constexpr std::size_t mostSurfaces = 16;
// Four pixels for each of 16 surfaces make a picture 64 wide.
constexpr int stripe = 4; // pixels for each
constexpr const char *colours = "far_colours.tga", *lights = "far_lights.tga";

// The landing gear is up out there.
bool IsSeenFromAfar(const ModelPart& part) { return part.name.find("gear") == part.name.npos; }

// Appends one mesh, with its triangles for each cell size going to the level of the same index. So
// all.levels needs as many entries as there are cells.
void AddMesh(LevelledMesh& all, const MeshShape& mesh, const std::vector<float>& cells) {
    const std::size_t first = all.vertices.size();
    all.vertices.insert(all.vertices.end(), mesh.vertices.begin(), mesh.vertices.end());
    for (std::size_t level = 0; level < cells.size(); ++level)
        for (auto triangle : Coarsened(mesh, cells[level])) {
            // Coarsened counts corners from the start of its own mesh, so they move up by the
            // vertices already there. Corners have 16 bits: all parts together must fit in 65536
            // vertices, even before DropUnused.
            for (std::uint16_t& corner : triangle)
                corner = static_cast<std::uint16_t>(corner + first);
            all.levels[level].push_back(triangle);
        }
}

// Numbers the vertices anew in the order in which triangles first use them. If the first corners
// are 7, 3 and 7, vertex 7 becomes 0 and vertex 3 becomes 1.
void DropUnused(LevelledMesh& mesh) {
    std::vector<int> places(mesh.vertices.size(), -1);
    std::vector<MeshVertex> used;
    for (MeshTriangles& level : mesh.levels)
        for (auto& triangle : level)
            for (std::uint16_t& corner : triangle) {
                int& place = places[corner];
                if (place < 0) {
                    place = static_cast<int>(used.size());
                    used.push_back(mesh.vertices[corner]);
                }
                corner = static_cast<std::uint16_t>(place);
            }
    mesh.vertices = std::move(used);
}

} // namespace

std::string FarModels::Write(const ModelPart& ship) {
    constexpr float first = 450;       // metres, where the game begins to show it
    const LevelSteps steps(600, 2400); // most are seen there; what is farther has few triangles anyway
    std::vector<float> cells{LevelSteps::CellAt(first)};
    cells.insert(cells.end(), steps.cells.begin(), steps.cells.end());
    LevelledMesh all{{}, std::vector<MeshTriangles>(cells.size()), steps.nearDistance, steps.farDistance};
    // A lambda can't name itself, so it is handed to itself as self. Parts are added without
    // moving them, so their shapes must be in the ship's coordinates.
    const auto add = [&](const auto& self, const ModelPart& part) -> void {
        for (const auto& [surface, shape] : part.meshes) {
            if (surface.material == std::string_view(surfaces::emblem.material))
                continue;
            // The texture coordinates of the near model are overwritten: u picks the surface's
            // stripe and v the middle of its height.
            MeshShape mesh = MakeMesh(shape, surface.crease);
            for (MeshVertex& vertex : mesh.vertices)
                vertex.u = FindPlace(surface), vertex.v = 0.5f;
            AddMesh(all, mesh, cells);
        }
        for (const ModelPart& child : part.parts)
            if (IsSeenFromAfar(child))
                self(self, child);
    };
    add(add, ship);
    DropUnused(all);
    return WriteMesh(ship.name, {"COVERING", {colours, "", lights}}, all);
}

float FarModels::FindPlace(const Surface& surface) {
    const auto known = std::ranges::find(surfaces, surface.textures);
    // Worked out before push_back, which may move the vector. For a new surface it equals the old
    // size, which is the index it is about to get.
    const auto place = static_cast<std::size_t>(known - surfaces.begin());
    if (known == surfaces.end())
        surfaces.push_back(surface.textures);
    if (surfaces.size() > mostSurfaces)
        throw std::runtime_error("the distant ships have too many surfaces");
    // The middle of the stripe, so that filtering doesn't reach its neighbours. Place 2 gives 2.5
    // / 16 = 0.15625, which is pixel 10 of 64, between the borders at 8 and 12.
    return (static_cast<float>(place) + 0.5f) / mostSurfaces;
}

Colour FarModels::FindColour(const std::string& texture) const {
    TextureImage image;
    if (!image.LoadFile((textures / texture).c_str()) || !image.Convert(ImageARGB32) ||
        !image.BuildMipChain(0))
        throw std::runtime_error(texture + " can't be read");
    // The mip chain averages the texture down to this pixel. Its bytes lie in the order blue,
    // green, red, alpha, hence the swapped indices below.
    const std::uint8_t* const last = &image.pixels.back() - 3; // the smallest level: one pixel
    const auto part = [&](int i) { return static_cast<float>(last[i]) / 255; };
    return {part(2), part(1), part(0), part(3)};
}

void FarModels::WritePictures() const {
    // The slots match the texture list in Write: 0 is the colour and 2 the light. A surface with
    // too few textures keeps a stripe of zeros.
    for (const auto& [name, slot] : {std::pair{colours, 0}, {lights, 2}}) {
        std::vector<Colour> row(mostSurfaces * stripe, Colour{0, 0, 0, 0});
        for (std::size_t i = 0; i < surfaces.size(); ++i)
            if (surfaces[i].size() > static_cast<std::size_t>(slot))
                std::fill_n(row.begin() + static_cast<std::ptrdiff_t>(i) * stripe, stripe,
                            FindColour(surfaces[i][static_cast<std::size_t>(slot)]));
        std::vector<Colour> pixels;
        for (int y = 0; y < stripe; ++y)
            pixels.insert(pixels.end(), row.begin(), row.end());
        WriteBytes(textures / name, TgaFile(static_cast<int>(row.size()), stripe, pixels));
    }
}
