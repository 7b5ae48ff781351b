#pragma once

#include "engine/core/cross.h"
#include "engine/core/matrix.h"
#include "engine/core/random.h"
#include "engine/render/device.h"
#include "engine/render/effect.h"
#include "engine/render/mesh.h"

#include <vector>

// What all effects are made and drawn with.

// ---- Random values

inline float SignedRandom() { return 2 * RandomFraction() - 1; } // -1 to 1
N5mVector SignedRandomVector();

// ---- Textures and meshes. They are shared by name and stay until the model cache goes. From any thread.

// Null for an empty name and for what can't be loaded.
IDirect3DTexture9* LoadEffectTexture(const char* name);
// With smaller levels, for what is seen up to the horizon.
IDirect3DTexture9* LoadPuffTexture(const char* name);
// With soft alpha, for flames and smoke.
IDirect3DTexture9* LoadFlameTexture(const char* name);

struct SharedMesh {
    const char* name;
    DWORD format; // VertexFormatBits
    UINT stride;  // bytes
    D3DPRIMITIVETYPE type;
    UINT primitiveCount;
    float radius;
    std::vector<float> (*makeVertices)();
};
const MeshData& GetSharedMesh(const SharedMesh& mesh); // made by the first who asks

// A colour among the floats of a vertex.
float PackColour(D3DCOLOR colour);
// Vertices that hold nothing but their number: shaders look up what they are.
std::vector<float> NumberedVertices(unsigned count);
// So many squares, whose X and Y go from 0 to 1. Their Z is their number: shaders place them.
constexpr unsigned MostSquares = 50;
const MeshData& GetNumberedSquares();

// ---- Drawing

// Applies a matrix before the world matrix as long as it lives.
class WorldPlace {
public:
    explicit WorldPlace(const N5mMatrix& matrix) { DevPushWorldMatrix(matrix, 1); }
    ~WorldPlace() { DevPopWorldMatrix(); }
    WorldPlace(const WorldPlace&) = delete;
    WorldPlace& operator=(const WorldPlace&) = delete;
};

inline N5mMatrix ScalingMatrix(float x, float y, float z) { return N5mMatrix().Scaling(x, y, z); }
inline N5mMatrix ScalingMatrix(float all) { return ScalingMatrix(all, all, all); }
inline N5mMatrix TranslationMatrix(const N5mVector& by) { return N5mMatrix().Translation(by); }
inline N5mMatrix RotationZMatrix(double angle) { return N5mMatrix().RotationZ(angle); }

N5mMatrix FrameOn(const N5mVector& normal); // its Z axis is the given one

// Turns what lies in the XY plane towards the camera, where the world matrix stands now.
N5mMatrix FacingCamera(const N5mMatrix& view);

// Turns the texture of the first stage about its middle, by radians, until its transform is switched off.
void TurnTexture(double angle);

// The first primitives of a mesh, in every pass of the effect. Without an effect nothing.
void DrawWithEffect(N5xEffect* effect, const MeshData& mesh, UINT primitiveCount);
inline void DrawWithEffect(N5xEffect* effect, const MeshData& mesh) {
    DrawWithEffect(effect, mesh, mesh.primitiveCount);
}

// Of what is drawn to now, in pixels.
struct PictureSize {
    UINT width, height;
};
PictureSize GetPictureSize();
