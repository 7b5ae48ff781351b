#pragma once

#include <cstdint>
#include <string>
#include <vector>

// What every vertex source and every pixel source agree on, wherever they come from: generated from the
// fixed-function state, translated from shader assembly, or compiled from high-level source. So any vertex
// stage can be linked with any pixel stage. All of it is GLSL 4.50 core.
//
// Between the stages (declared by StageOutputs / StageInputs, colours clamped to 0..1 by the vertex stage):
//   location 0   vec4 diffuse      location 1   vec4 specular      location 2   float fogDepth, see below
//   location 3+i vec4 texcoord i, i = 0..7
//
// Uniform blocks, std140:
//   binding 0  VertexConstants  vec4 c[256]      the device's vertex shader constants
//   binding 1  PixelConstants   vec4 c[224]      the device's pixel shader constants
//   binding 2  SharedState      what the device adds to every program: half pixel, clip planes, fog, alpha test
//   binding 3  FixedState       transforms, lights, material, stage constants of the generated stages
// Samplers: binding i, named s0..s15.
//
// A vertex source ends its main() with FinishVertex(position): it adds the half pixel, writes the clip
// distances and gl_Position. A pixel source ends with FinishPixel(colour): alpha test, fog, output.
// Both functions come from the prelude that the device puts in front of every source.

enum class TextureKind : std::uint8_t { Plane, Cube, Volume };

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
};

struct PixelStageSource {
    std::string text; // without the prelude
    std::uint32_t samplers = 0; // bit i: reads sampler i
};
