/*
 * Builds the bytes of a test model in memory with a ModelWriter. SampleModel opens and closes the
 * nested blocks, calls AddSampleBox once for each entry of SampleBoxes and returns what Finish
 * gives. Counts, element list, vertices and indices are written one after another by different
 * functions, so they have to be changed together.
 */
#pragma once

#include "content/make/model_writer.h"

#include <array>
#include <cmath>

// A small model with something of everything that models have: eight boxes in two rows, one for each kind of
// material, before a camera named "front".

struct SampleBox {
    const char* material;
    std::vector<const char*> textures;
};

// The position in this list decides the place of the box. Empty names hold a slot open: the light
// texture has index 2 in Lightmap6, but index 1 in Lightmap.
inline const std::array<SampleBox, 8> SampleBoxes = {{
    {"covering", {"colours.tga"}},
    {"Default", {"colours.tga"}},
    {"Glass", {"colours.tga"}},
    {"Asteroid", {"bumps.tga", "colours.tga"}},
    {"Lightmap", {"colours.tga", "light.tga"}},
    {"Lightmap6", {"colours.tga", "", "light.tga", ""}},
    {"Skin1", {}},
    {"Lightmap_S1", {"colours.tga"}}, // no kind of its own: it draws its texture
}};

// Four columns 3 apart: index 6 gives 2 * 3 - 4.5 = 1.5 across and -1.5 up. The boxes are 2 wide,
// which leaves gaps of 1.
inline N5mVector SampleBoxPlace(std::size_t index) {
    return {static_cast<float>(index % 4) * 3 - 4.5f, index < 4 ? 1.5f : -1.5f, 0};
}

// Corners of a face stand clockwise when one looks along its normal from inside.
template <class Vertex>
void AddBoxVertices(Vertex add) {
    for (int axis = 0; axis < 3; ++axis)
        for (const float side : {-1.0f, 1.0f}) {
            const auto unit = [](int i, float length) {
                return N5mVector{i == 0 ? length : 0, i == 1 ? length : 0, i == 2 ? length : 0};
            };
            // The tangent turns with the side, so that tangent x binormal equals the normal on
            // both sides of an axis. Without that, opposite faces would wind in different
            // directions.
            const N5mVector normal = unit(axis, side), tangent = unit((axis + 1) % 3, side),
                            binormal = unit((axis + 2) % 3, 1);
            // Goes round the face, with 0..1 stretched to -1..1: axis 0 and side 1 give (1, -1,
            // -1), (1, -1, 1), (1, 1, 1), (1, 1, -1). AddBoxIndices relies on this order when it
            // cuts along corners 0 and 2.
            for (const auto& [u, v] : {std::pair{0.0f, 0.0f}, {0.0f, 1.0f}, {1.0f, 1.0f}, {1.0f, 0.0f}})
                add(normal + tangent * (2 * u - 1) + binormal * (2 * v - 1), normal, u, v, tangent, binormal);
        }
}

inline void AddBoxIndices(ModelWriter& model) {
    for (int face = 0; face < 6; ++face)
        for (const int corner : {0, 1, 2, 0, 2, 3})
            model.Add(static_cast<std::int16_t>(4 * face + corner));
}

// With tangents and bones, as a vertex declaration says it, or with what a format word can say.
inline void AddSampleBox(ModelWriter& model, const SampleBox& box, const N5mVector& place) {
    // Compared as text, since == on two plain pointers would compare addresses.
    const bool plain = std::string_view(box.material) == "Default";
    constexpr int diffuseAndAmbient = 1 | 4, declared = 0x80;
    model.Open("GROP", (std::string("at ") + box.material).c_str(), N5mVector(), 2.0f,
               N5mMatrix{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, place});
    model.Open("OBJI", box.material, N5mVector(), 1.75f, box.material,
               diffuseAndAmbient | (plain ? 0 : declared), ModelColour{255, 255, 255, 255},
               ModelColour{255, 255, 255, 255});
    model.Add(static_cast<int>(box.textures.size()));
    for (const char* texture : box.textures)
        model.Add(texture);
    const struct {
        const char *type, *usage;
        std::int16_t size;
    } elements[] = {{"FLOAT3", "POSITION", 12},   {"FLOAT3", "NORMAL", 12},   {"FLOAT2", "TEXCOORD", 8},
                    {"FLOAT3", "TANGENT", 12},    {"Float3", "Binormal", 12}, {"FLOAT3", "BLENDWEIGHT", 12},
                    {"UBYTE4", "BLENDINDICES", 4}};
    // Must agree with the declared flag above: without it a format word stands in place of the
    // element count and list, and the vertices stop after u and v.
    if (plain) {
        model.Add(1 | 2 | 16);
    } else {
        model.Add(7);
        std::int16_t offset = 0;
        // The offsets run 0, 12, 24, 32, 44, 56, 68, so a declared vertex is 72 bytes long.
        for (const auto& [type, usage, size] : elements) {
            model.Add(std::int16_t(0), offset, type, "DEFAULT", usage, std::uint8_t(0));
            offset = static_cast<std::int16_t>(offset + size);
        }
    }
    model.Add(24, 36, 4); // vertices, indices, triangle list
    AddBoxVertices([&](const N5mVector& position, const N5mVector& normal, float u, float v,
                       const N5mVector& tangent, const N5mVector& binormal) {
        model.Add(position, normal, u, v);
        // All the weight is on bone 0; the int 0 fills the four bytes of BLENDINDICES.
        if (!plain)
            model.Add(tangent, binormal, N5mVector{1, 0, 0}, 0);
    });
    AddBoxIndices(model);
    model.Close().Close();
}

inline std::string SampleModel(ModelWriter::Encoding encoding) {
    ModelWriter model(encoding);
    const N5mMatrix none;
    model.Open("MDLS", "sample", N5mVector(), 10.0f, 0);
    model.Open("GANI", "skin", N5mVector(), 10.0f, none, 1, none);
    for (std::size_t i = 0; i < SampleBoxes.size(); ++i)
        AddSampleBox(model, SampleBoxes[i], SampleBoxPlace(i));
    model.Close();
    model.Open("BONE", "root", none, 1, "skin", 0).Close();
    // A wall to run against, behind the boxes; facing the camera.
    model.Open("DUMY", "wall", N5mVector{0, 0, 4}, 20.0f, 3, 3);
    model.Add(N5mVector{-20, -10, 4}, N5mVector{20, -10, 4}, N5mVector{0, 20, 4});
    model.Add(std::int16_t(0), std::int16_t(1), std::int16_t(2)).Close();
    // Ends MDLS, so that the camera stands beside the model and not inside it.
    model.Close();
    N5mMatrix camera;
    N5mMatrix::LookAt(camera, {3, 3, -11}, {0, 0, 0}, {0, 1, 0});
    model.Open("VIEW", "front", camera, 1.0f, 0.75f, 1.0f, 100.0f).Close();
    return model.Finish();
}
