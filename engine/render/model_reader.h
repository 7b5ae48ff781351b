/*
 * Declares the reader of a model and the owners of what it yields. ModelReader gathers parentless
 * nodes and bones in two chains and the views in a list. After Read the caller takes the chains
 * with Release; what is left in them is deleted with the reader. The maps and lists at the end of
 * the class hold plain pointers into these trees and serve the linking step.
 */
#pragma once

#include "engine/render/model_file.h"
#include "engine/render/scene.h"

#include <mutex>
#include <string_view>
#include <unordered_map>

// Nodes without a parent in a row, owned.
class NodeChain {
public:
    NodeChain() = default;
    // A copy would delete the same nodes again.
    NodeChain(const NodeChain&) = delete;
    NodeChain& operator=(const NodeChain&) = delete;
    ~NodeChain() { Delete(first); }

    void Add(std::unique_ptr<N5tNode> node);
    void AttachTo(N5tNode& parent);
    // Hands over the whole row by its first node and leaves the chain empty.
    N5tNode* Release() { return std::exchange(first, last = nullptr); }

    N5tNode* Last() const { return last; }
    static void Delete(N5tNode* first); // and what follows it

private:
    // Both are null in an empty chain; otherwise both are set.
    N5tNode* first = nullptr;
    N5tNode* last = nullptr;
};

// Where the textures of a model come from. A cache that several scenes share has a lock.
struct TextureSource {
    IDirect3DTexture9* Get(const std::string& name, std::uint32_t code);

    TextureCache& cache;
    std::mutex* lock;
    const void* owner;
    const char* folder;
    DWORD openFlags;
};

// Makes the nodes of a model file.
class ModelReader {
public:
    ModelReader(std::string_view content, TextureSource textures)
        : file(N5tFile::OpenReader(content))
        , textures(textures) {}

    // After an exception the chains may hold a part of the model whose links are not set yet.
    void Read(); // throws DamagedModel

    NodeChain nodes;
    NodeChain bones;
    std::vector<std::unique_ptr<N5tView>> views;

private:
    struct BoneLink {
        N5skBone* bone;
        std::size_t slot;
        N5String skinName;
    };
    // At most one of the two is set.
    struct Made {
        std::unique_ptr<N5tNode> node;
        std::unique_ptr<N5skBone> bone;
    };

    void ReadChunk(NodeChain& siblings, NodeChain& boneSiblings, int depth);
    Made Make(std::uint32_t kind);
    std::unique_ptr<N5tNode> MakeNode(std::uint32_t kind, const N5String& name);
    std::unique_ptr<N5tNode> MakeLight(const N5String& name);
    std::unique_ptr<N5tNode> MakeDummy(const N5String& name, const N5mVector& centre, float radius);
    std::unique_ptr<N5tNode> MakeMesh(std::uint32_t kind, const N5String& name);
    std::unique_ptr<N5skBone> MakeBone();
    void MakeView();
    std::unique_ptr<N5tMaterial> MakeMaterial(const MeshHeader& header);
    void FillVertices(const MeshHeader& header, MeshData& mesh);
    void FillIndices(const MeshHeader& header, MeshData& mesh, DWORD poolCode);
    std::vector<LodRange> ReadRanges(const MeshHeader& header);

    void Name(N5tNode& node);
    void Link();

    std::unique_ptr<N5tFile::READMODE> file;
    TextureSource textures;

    std::unordered_map<N5String, N5tNode*> named; // the first of each name
    std::unordered_map<N5String, N5tAnimation*> skins;
    std::vector<N5tCall*> calls;
    std::vector<BoneLink> boneLinks;
};
