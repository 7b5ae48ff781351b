/*
 * Picks the asteroids that can be seen and draws them, lit by the sun or by the viewer's scanner.
 * PrepareDrawing must come first, since Render draws nothing without its shaders. Render then lets
 * FindSeen choose the rocks of one part, faint or full, sorts them, binds buffers and textures
 * when the type changes, and has PlaceRock set the constants of each rock before its draw call.
 * Places are taken relative to the camera throughout, and the light and the eye are turned into
 * each body's own space.
 */
#include "engine/render/frustum.h"
#include "engine/render/mesh.h"
#include "engine/render/state_scope.h"
#include "engine/render/texture_loading.h"
#include "universe/asteroid_field.h"

#include <algorithm>
#include <utility>

// How a field of asteroids is drawn.

namespace {

// A rock of radius 8 is drawn up to a distance of 8 / 0.0008 = 10000.
constexpr double SmallestSeen = 0.0008; // a radius over its distance: about a pixel

// Texture 0 holds the normals of the whole body, so the light must be in the body's own space.
constexpr char VertexText[] = "vs_1_1\n"
                              "dcl_position v0\n"
                              "dcl_texcoord v1\n"
                              "m4x4 oPos, v0, c0\n"
                              "mov oT0.xy, v1\n"
                              "sub oT1.xyz, c4, v0\n"; // towards the eye
// c0 is the direction of the light, c1 its colour with the fade as alpha, and c2 the ambient
// light. The highlight is the reflected light's cosine to the eye, squared twice to its fourth
// power. Four times the diffuse light, at most 1, scales it: at a cosine of 0.1 it has 0.4 of its
// strength, from 0.25 on all of it.
constexpr char PixelText[] = "ps_2_0\n"
                             "def c3, 2, -1, 4, 0\n"
                             "texld r0, t0, s0\n"
                             "texld r1, t0, s1\n"
                             "texld r3, t0, s2\n"
                             "mad r0.xyz, r0, c3.x, c3.y\n"
                             "dp3 r4.w, r0, c0\n"
                             "mov_sat r0.w, r4.w\n"
                             "mad r2.xyz, r0.w, c1, c2\n"
                             "mul r2.xyz, r2, r1\n"
                             // What shines, where the light is thrown towards the eye; not by night.
                             "mul r4.xyz, r0, r4.w\n"
                             "mad r4.xyz, r4, c3.x, -c0\n"
                             "nrm r5.xyz, t1\n"
                             "dp3_sat r4.w, r4, r5\n"
                             "mul r4.w, r4.w, r4.w\n"
                             "mul r4.w, r4.w, r4.w\n"
                             "mul_sat r0.w, r0.w, c3.z\n"
                             "mul r4.w, r4.w, r0.w\n"
                             "mul r3.xyz, r3, r4.w\n"
                             "mad r2.xyz, r3, c1, r2\n"
                             "mov r2.w, c1.w\n"
                             "mov oC0, r2\n";
// The colour is looked up by how much a place is turned towards the eye.
constexpr char ScannerText[] = "ps_2_0\n"
                               "def c3, 2, -1, 0.5, 0\n"
                               "texld r0, t0, s0\n"
                               "mad r0.xyz, r0, c3.x, c3.y\n"
                               "dp3_sat r1.x, r0, c0\n"
                               "mov r1.y, c3.z\n"
                               "texld r2, r1, s1\n"
                               "mul r2.xyz, r2, c1\n"
                               "mov r2.w, c1.w\n"
                               "mov oC0, r2\n";
// Meshes with a declaration have tangents: their normals are those of the surface, and so is the light.
constexpr char DeclaredVertexText[] = "vs_1_1\n"
                                      "dcl_position v0\n"
                                      "dcl_normal v1\n"
                                      "dcl_texcoord v2\n"
                                      "dcl_tangent v3\n"
                                      "dcl_binormal v4\n"
                                      "m4x4 oPos, v0, c0\n"
                                      "mov oT0.xy, v2\n"
                                      "sub r0.xyz, c4, v0\n"
                                      "dp3 oT1.x, r0, v3\n"
                                      "dp3 oT1.y, r0, v4\n"
                                      "dp3 oT1.z, r0, v1\n"
                                      "dp3 oT2.x, c5, v3\n"
                                      "dp3 oT2.y, c5, v4\n"
                                      "dp3 oT2.z, c5, v1\n";
// Makes a shader take its light from t2, for each pixel, and not from constant c0. r6 is free in
// both texts, and oC0 is spared because the search minds the case. The new line goes before the
// first texld, after the definitions, and holds no c0 itself.
std::string LightSurface(std::string pixelText) {
    constexpr std::string_view light = "c0";
    for (std::size_t at; (at = pixelText.find(light)) != pixelText.npos;)
        pixelText.replace(at, light.size(), "r6");
    return pixelText.insert(pixelText.find("texld"), "nrm r6.xyz, t2\n");
}
// Bytes 12 to 23 of a vertex are passed over, as these shaders take their normals from a texture.
constexpr D3DVERTEXELEMENT9 Layout[] = {{0, 0, D3DDECLTYPE_FLOAT3, 0, D3DDECLUSAGE_POSITION, 0},
                                        {0, 24, D3DDECLTYPE_FLOAT2, 0, D3DDECLUSAGE_TEXCOORD, 0},
                                        D3DDECL_END()};

// As a body sees it that has turned.
N5mVector TurnBack(const N5mVector& direction, const N5mMatrix& turn) {
    // The dot products with the axes undo the turn, which holds only for a pure rotation: turn.x
    // itself becomes (1, 0, 0). The translation plays no part.
    return {direction.DotWith(turn.x), direction.DotWith(turn.y), direction.DotWith(turn.z)};
}

} // namespace

void CGAsteroids::PrepareDrawing(const std::string& scannerPicture) {
    shaders = ShaderPair(VertexText, PixelText, Layout);
    scannerShaders = ShaderPair(VertexText, ScannerText, Layout);
    // Meshes with tangents need the light in the space of the surface, so both pixel shaders are
    // rewritten for them.
    declaredShaders = ShaderPair(DeclaredVertexText, LightSurface(PixelText), Layout);
    declaredScannerShaders = ShaderPair(DeclaredVertexText, LightSurface(ScannerText), Layout);
    // Without a picture this stays empty, and Render uses sunlight even when the scanner is on.
    if (!scannerPicture.empty())
        scannerColours.reset(LoadTextureFileAs(scannerPicture.c_str(), ImageARGB32, 1));
}

std::vector<CGAsteroids::Seen> CGAsteroids::FindSeen(const View& view, Part part) const {
    N5tFrustum frustum;
    frustum.Build(view.toEye, view.projection, true);
    std::vector<Seen> seen;
    const auto add = [&](const Rock& rock) {
        // Subtracts before the change to float, so that a rock far from the origin but near the
        // camera keeps its exact place.
        const N5mVector place = (rock.place - view.camera).ToFloat();
        const double distance = place.Length(), radius = rock.type->radius;
        // Up to 0.8 of a cell's size this is 1 or more, at 0.9 it is 0.5, and at a whole cell it
        // reaches 0, where the rock is dropped.
        const double fade = 5 - 5 * distance / cellSize;
        // Rocks with a fade below 1 belong to the faint part and the others to the full one, so
        // none is drawn in both.
        if (fade > 0 && (fade < 1) == (part == Faint) && radius > distance * SmallestSeen &&
            frustum.TestSphere(place, static_cast<float>(radius)))
            seen.push_back({rock, place, static_cast<float>(std::min(fade, 1.0))});
    };
    for (const Cell& cell : FindCellsAround(view.camera, cellSize)) {
        const TVector<double> middle{(cell[0] + 0.5) * cellSize, (cell[1] + 0.5) * cellSize,
                                     (cell[2] + 0.5) * cellSize};
        // Half the diagonal of a cube is 0.8660254 of its edge, so this sphere encloses the cell.
        // Cells out of view are skipped before their rocks are asked for.
        if (frustum.TestSphere((middle - view.camera).ToFloat(), static_cast<float>(cellSize * 0.8660254)))
            for (const Rock& rock : GetRocks(cell))
                add(rock);
    }
    // These belong to no cell, so they are gone through one by one. Those without a mesh are left
    // out, because Render uses the mesh unchecked.
    for (const Rock& rock : specials)
        if (rock.type->mesh)
            add(rock);
    return seen;
}

void CGAsteroids::Render(const View& view, double time, Part part) const {
    std::vector<Seen> seen = FindSeen(view, part);
    if (!shaders || seen.empty())
        return;
    // Blending needs the farther rocks drawn first, and the fade falls with distance. Full rocks
    // hide each other by depth, so they can be grouped by type.
    std::sort(seen.begin(), seen.end(), [&](const Seen& a, const Seen& b) {
        return part == Faint ? a.fade < b.fade            // the farthest first
                             : a.rock.type < b.rock.type; // they share their buffers and pictures
    });
    StateScope states;
    states.SetDepth(StateScope::DepthWritten);
    states.Blend(D3DBLEND_SRCALPHA, D3DBLEND_INVSRCALPHA);
    states.Plain();
    // All three are needed; otherwise the sun's shaders and colours are used.
    const bool scans = view.scannerLight > 0 && scannerColours && scannerShaders;
    const float ambient[4] = {view.ambient.r, view.ambient.g, view.ambient.b, 0};
    DevSetPixelShaderConstants(2, ambient, 1);
    const Type* bound = nullptr;
    for (const Seen& one : seen) {
        const MeshData& mesh = one.rock.type->mesh->mesh;
        // exchange stores the new type and returns the old one, so this is true only when the type
        // changes, and for the first rock, as bound starts as null.
        if (std::exchange(bound, one.rock.type) != one.rock.type) {
            if (mesh.declaration) {
                (scans ? declaredScannerShaders : declaredShaders).Bind();
                // Set after Bind, so that the mesh's own declaration is the one in force when it's
                // drawn.
                DevGetDevice()->SetVertexDeclaration(mesh.declaration.Get());
            } else {
                (scans ? scannerShaders : shaders).Bind();
            }
            DevGetDevice()->SetStreamSource(0, mesh.vertices.get(), 0, mesh.stride);
            DevSetIndexBuffer(mesh.indices.get());
            DevSetTexture(mesh.material->textures[0], 0);
            // The scanner's shader looks up its colours in stage 1 and doesn't read stage 2.
            DevSetTexture(scans ? scannerColours.get() : mesh.material->textures[1], 1);
            DevSetTexture(scans ? nullptr : mesh.material->textures[2], 2);
        }
        // The sun shines through those that are hardly seen.
        DevGetDevice()->SetRenderState(D3DRS_ZWRITEENABLE, one.fade > 0.5f);
        PlaceRock(one, view, time, scans);
        DevDrawIndexed(mesh.primitiveType, 0, mesh.vertexCount, 0, mesh.primitiveCount);
    }
    // Nothing drawn later should find these buffers, shaders or textures still bound.
    DevSetIndexBuffer(nullptr);
    ShaderPair::Unbind();
    for (const DWORD stage : {0, 1, 2})
        DevSetTexture(nullptr, stage);
}

void CGAsteroids::PlaceRock(const Seen& one, const View& view, double time, bool scans) {
    const N5mMatrix turn = one.rock.GetTurn(time);
    // Moves the centre of the mesh to the origin first, so that the body spins about its centre;
    // only then is it put in its place.
    N5mMatrix place = N5mMatrix().Translation(-one.rock.type->mesh->centre) * turn;
    place.t += one.place;
    // Fills c0 to c3, which m4x4 reads, so the eye and the light follow in c4 and c5.
    SetVertexMatrix(0, MakeClipMatrix(place * view.toEye, view.projection));
    // Seen from the rock, the camera lies at -place. Turned back and shifted by the centre, it is
    // in the same coordinates as the vertices, from which the shader subtracts it.
    const N5mVector eye = TurnBack(-one.place, turn) + one.rock.type->mesh->centre;
    const float towardsEye[4] = {eye.x, eye.y, eye.z, 0};
    DevSetVertexShaderConstants(4, towardsEye, 1);
    N5mVector light = view.towardsSun;
    // The scanner shines from the camera, so its light points from the rock to the viewer.
    if (scans)
        NormalizeFloatVector(light, -one.place);
    // The normals in the texture don't turn with the body, so the light is turned the other way.
    light = TurnBack(light, turn);
    const float towardsLight[4] = {light.x, light.y, light.z, 0};
    DevSetVertexShaderConstants(5, towardsLight, 1);
    const float dim = view.scannerLight;
    const D3DCOLORVALUE colour = scans ? D3DCOLORVALUE{dim, dim, dim, 1} : view.sun;
    // Fills c0 and c1 in one call. The fade becomes the alpha with which the rock is blended.
    const float constants[2][4] = {{light.x, light.y, light.z, 0}, {colour.r, colour.g, colour.b, one.fade}};
    DevSetPixelShaderConstants(0, constants[0], 2);
}
