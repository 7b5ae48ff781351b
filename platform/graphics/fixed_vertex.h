#pragma once

#include "platform/graphics/device_state.h"
#include "platform/graphics/shader_stage.h"

#include <algorithm>

namespace graphics {

// Everything that decides the text of a generated vertex stage, and nothing else. Compared and hashed as
// bytes, so it is made of bytes only.
struct FixedVertexKey {
    std::uint8_t transformed; // the vertices hold places on the screen
    std::uint8_t hasNormal, hasDiffuse, hasSpecular, hasPointSize;
    std::uint8_t lighting, specular, localViewer, normalize;
    std::uint8_t diffuseSource, ambientSource, specularSource, emissiveSource;
    std::uint8_t pointScale, rangeFog;
    std::uint8_t lights[lightCount]; // D3DLIGHTTYPE of the enabled ones, in order
    struct Coordinate {
        std::uint8_t generated;  // 0 from the vertex, 1 normal, 2 position, 3 reflection
        std::uint8_t set, parts; // parts 0: the vertex has no such set
        std::uint8_t count;      // of the transform, 0 without one
    } coordinates[stageCount];

    bool MovesCoordinates() const {
        return std::any_of(std::begin(coordinates), std::end(coordinates),
                           [](const Coordinate& coordinate) { return coordinate.count != 0; });
    }
    bool MakesSpecular() const { // else it is black
        return lighting ? hasNormal && specular && lights[0] : hasSpecular;
    }
};

FixedVertexKey MakeFixedVertexKey(const DeviceState& state, const VertexLayout& layout);
VertexStageSource GenerateVertexStage(const FixedVertexKey& key);

// The blocks that generated vertex stages read, as std140 lays them out. Matrices are rows.
struct TransformBlock {
    D3DMATRIX worldViewProjection, worldView, world;
    Vector4 normal[3]; // rows of the matrix for normals
    Vector4 screen;    // pixels to clip space: scale x, scale y; translation x, y
    Vector4 diffuse, ambient, specular, emissive;
    Vector4 power; // x
};

struct LightBlock {
    struct Entry {
        Vector4 position, direction; // in camera space; position w: range, direction w: falloff
        Vector4 diffuse, ambient, specular;
        Vector4 attenuation; // w unused
        Vector4 cone;        // cosines of half the inner and outer angle
    };
    Vector4 ambient;
    Entry lights[lightCount];
};

struct TextureMatrixBlock {
    D3DMATRIX matrices[stageCount];
};

TransformBlock MakeTransformBlock(const DeviceState& state);
LightBlock MakeLightBlock(const DeviceState& state);

} // namespace graphics
