#pragma once

#include <cstdint>
#include <string>
#include <vector>

// What every vertex source and every pixel source agree on, wherever they come from: generated from the
// fixed-function state, translated from shader assembly, or compiled from high-level source. So any vertex
// stage can be linked with any pixel stage. All of it is GLSL 4.50 core.
//
// The device puts a prelude in front of every source. It holds the #version line and declares:
//
// Between the stages, out of the vertex stage and into the pixel stage:
//   location 0   vec4 diffuse       location 1   vec4 specular     both clamped to 0..1 by the vertex source
//   location 2   float fogDepth     distance from the eye; or the fog factor itself, see writesFogFactor
//   location 3   vec4 texcoord[8]
//   location 11  constants of the pixel stage, where the renderer has them from vertices (prelude.h)
//
// Uniform blocks, std140, each declared by who reads it, as every one costs time at every draw:
//   binding 0     the device's vertex shader constants, up to 256 registers (sources)
//   binding 1     the device's pixel shader constants, up to 224 registers (sources)
//   binding 2     half pixel, clip planes, fog, alpha test (preludes)
//   binding 3..6  transforms with the material, lights, texture matrices, stage constants (generated sources)
//
// Samplers of a pixel source, for each bit i of its mask, at binding i: the sampler s<i>, of the kind of the
// texture that is bound, and vec4 Sample<i>(vec4 coordinate), which takes as many parts as that kind needs.
// Without a texture there is no s<i>, and Sample<i> is black.
// A source that declares its samplers itself (declaresSamplers) gets neither.
//
// A vertex source ends its main() with FinishVertex(vec4 position): it adds the half pixel, writes the clip
// distances, gl_Position and, from the render state, gl_PointSize. SetPointSize(float size) after it replaces
// the size, within the limits of the state. A pixel source ends with FinishPixel(vec4 colour): alpha test,
// fog, output.

enum class TextureKind : std::uint8_t { Plane, Cube, Volume, None };

// One attribute that a vertex source reads: the declaration's usage and usage index (their Direct3D numbers),
// and the location where the source expects it. Elements that the vertices lack read (0, 0, 0, 1), colours
// opaque white.
struct VertexInput {
    std::uint8_t usage;
    std::uint8_t usageIndex;
    std::uint8_t location;
};

struct VertexStageSource {
    std::string text; // without the prelude
    std::vector<VertexInput> inputs;
    bool writesFogFactor = false; // fogDepth holds the factor: 1 is no fog
    std::uint16_t constants = 0;  // how many registers it may read, from c0 on
};

struct PixelStageSource {
    std::string text;           // without the prelude
    std::uint32_t samplers = 0; // bit i: reads sampler i
    bool declaresSamplers = false;
    std::uint16_t constants = 0;
    bool multipliesOnly = false; // and always whole colours
};
