#pragma once

#include "engine/render/device.h"
#include "engine/render/material.h"
#include "engine/render/node.h"
#include "platform/graphics/held.h"

#include <memory>
#include <vector>

// Meshes: nodes that draw triangles (or lines, or points) with their material.

struct ReleaseBuffer {
    void operator()(IDirect3DVertexBuffer9* buffer) const { DevReleaseBuffer(buffer); }
    void operator()(IDirect3DIndexBuffer9* buffer) const { DevReleaseBuffer(buffer); }
};
using VertexBufferHolder = std::unique_ptr<IDirect3DVertexBuffer9, ReleaseBuffer>;
using IndexBufferHolder = std::unique_ptr<IDirect3DIndexBuffer9, ReleaseBuffer>;

struct MeshData {
    std::unique_ptr<N5tMaterial> material; // never null in a node
    VertexBufferHolder vertices;
    IndexBufferHolder indices; // 16 bits each; null when the vertices are drawn as they come
    graphics::Held<IDirect3DVertexDeclaration9> declaration; // null: the vertex format says it all
    DWORD vertexFormat = 0;                                  // VertexFormatBits; 0 with a declaration
    UINT stride = 0;
    UINT vertexCount = 0;
    DWORD primitiveType = D3DPT_TRIANGLELIST;
    UINT primitiveCount = 0;
    int blendWeights = 0; // floats of weights in a vertex
};

class N5tObject : public N5tNode {
public:
    N5tObject(const N5String& name, const N5mVector& centre, float radius, MeshData mesh);

    void Draw(DWORD flags = 0, DrawExtra extra = {}) override;
    N5tMaterial* GetMaterial() override { return mesh.material.get(); }
    void BindStreams() override;

    MeshData mesh;

protected:
    N5tObject(std::uint32_t kind, const N5String& name, const N5mVector& centre, float radius, MeshData mesh);

    virtual void ChooseLevel() {}
    virtual void DrawPrimitives();

private:
    void DrawByCallback(const DrawCallback* callback);
    void DrawByMaterial(const char* technique);
    void BindDeclaration();
};

class N5tIndexedObject : public N5tObject {
public:
    N5tIndexedObject(const N5String& name, const N5mVector& centre, float radius, MeshData mesh);

protected:
    using N5tObject::N5tObject;

    void DrawPrimitives() override;
};

// One index that differs between two levels of detail.
struct IndexPatch {
    int position;
    int value;
};

struct ProgressiveLevel {
    int indexCount = 0;
    float switchDistance = -1; // below 0 in the first level: all are computed
    std::vector<IndexPatch> backPatches;
    std::vector<IndexPatch> forwardPatches;
};

// Rewrites single indices when it comes nearer or goes away. The buffer always holds the current level.
class N5tProgressiveMesh : public N5tIndexedObject {
public:
    // At least one level, the first with every detail. Patches lie within the index buffer.
    N5tProgressiveMesh(const N5String& name, const N5mVector& centre, float radius, MeshData mesh,
                       std::vector<ProgressiveLevel> levels);

    bool StepToNextLevel();
    bool StepToPreviousLevel(); // both false when there is none

    const std::vector<ProgressiveLevel>& Levels() const { return levels; }
    unsigned CurrentLevel() const { return current; } // for tests

protected:
    void ChooseLevel() override;

private:
    bool GoTo(unsigned level, const std::vector<IndexPatch>& patches);

    std::vector<ProgressiveLevel> levels;
    unsigned current = 0;
};

struct LodRange {
    UINT startIndex;
    UINT primitiveCount;
};

// Draws a range of its indices that suits the distance.
class N5tNLProgressiveMesh : public N5tIndexedObject {
public:
    N5tNLProgressiveMesh(const N5String& name, const N5mVector& centre, float radius, MeshData mesh,
                         std::vector<LodRange> ranges, float nearDistance, float farDistance);

    const std::vector<LodRange>& Ranges() const { return ranges; }
    unsigned CurrentRange() const { return current; } // for tests

protected:
    void ChooseLevel() override;
    void DrawPrimitives() override;

private:
    std::vector<LodRange> ranges; // at least one, the first with every detail
    unsigned current = 0;
    float nearDistance;
    float farDistance;
};
