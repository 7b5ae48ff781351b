/*
 * Builds a mesh node from its chunk: MakeMesh reads the header, makes the material, the
 * declaration and the buffers, and picks the node class by the kind. Vertices, indices and levels
 * follow each other in the file, so these steps can't change places. Failures here throw
 * DamagedModel, and what has been made by then is released through its holders.
 */
#include "engine/render/model_reader.h"

#include <algorithm>

// Meshes with their materials and buffers.

IDirect3DTexture9* TextureSource::Get(const std::string& name, std::uint32_t code) {
    if (name.empty())
        return nullptr;
    const std::uint32_t mips = openFlags & OpenMipMapped ? 0 : 1;
    // Without a shared lock the guard is empty and locks nothing. With one, it covers both lines
    // below, so that no other thread using this lock can change the owner between setting it and
    // loading.
    const auto guard = lock ? std::unique_lock(*lock) : std::unique_lock<std::mutex>();
    cache.owner = owner;
    return cache.GetAs(name.c_str(), code, mips, folder);
}

std::unique_ptr<N5tMaterial> ModelReader::MakeMaterial(const MeshHeader& header) {
    auto material = std::make_unique<N5tMaterial>();
    material->Parse(header.materialName.c_str(), textures.folder, textures.openFlags);
    material->flags = header.materialFlags;
    material->colours = header.colours;
    material->textureCount = static_cast<unsigned>(header.textures.size());
    // Relies on ReadMeshHeader, which has turned away more names than MaxTextures.
    for (unsigned i = 0; i < material->textureCount; ++i)
        material->textures[i] = textures.Get(header.textures[i], material->formatCodes[i]);
    return material;
}

void ModelReader::FillVertices(const MeshHeader& header, MeshData& mesh) {
    const UINT words = header.WordsInFile();
    // Before the buffer is made, so that a damaged count fails here instead of asking for a huge
    // one. At least one word is counted, as zero words would let any number of vertices pass.
    file->Expect(std::uint64_t(header.vertexCount) * std::max(words, 1u));
    if (header.vertexCount == 0)
        return;
    if (words == 0)
        throw DamagedModel("The vertices of a mesh hold nothing");
    // In 64 bits, since 0x10000000 vertices of 32 bytes would wrap to 0 in 32 bits and pass the
    // limit below.
    const std::uint64_t size = std::uint64_t(header.vertexCount) * header.Stride();
    IDirect3DVertexBuffer9* made = nullptr;
    void* data = nullptr;
    if (size > 0x7FFFFFFF || FAILED(DevCreateVertexBuffer(static_cast<UINT>(size), header.vertexFormat, made,
                                                          0, header.vertexFormat == 0 ? 1 : 0)))
        throw DamagedModel("There is no room for the vertices of a mesh");
    // Held before the lock is tried, so that the throw below releases the buffer.
    mesh.vertices.reset(made);
    if (FAILED(DevLockBuffer(made, data)))
        throw DamagedModel("The vertices of a mesh can't be written");
    // ReadVertices throws when the file ends too early; the destructor unlocks the buffer then
    // too, before its holder can release it.
    const struct Unlock {
        IDirect3DVertexBuffer9* buffer;
        ~Unlock() { DevUnlockBuffer(buffer); }
    } unlock{made};
    file->ReadVertices(static_cast<std::uint8_t*>(data), header);
}

void ModelReader::FillIndices(const MeshHeader& header, MeshData& mesh, DWORD poolCode) {
    file->Expect(header.indexCount, 2);
    if (header.indexCount == 0)
        return;
    // The indices are checked in memory first. A bad one throws before there is a buffer, and the
    // lock below spans no more than a copy that can't throw.
    std::vector<std::uint16_t> indices(header.indexCount);
    for (std::uint16_t& index : indices) {
        index = file->ReadShort();
        if (index >= header.vertexCount)
            throw DamagedModel("A mesh has too few vertices");
    }
    IDirect3DIndexBuffer9* made = nullptr;
    void* data = nullptr;
    if (FAILED(DevCreateIndexBuffer(header.indexCount * 2, made, poolCode)))
        throw DamagedModel("There is no room for the indices of a mesh");
    mesh.indices.reset(made);
    if (FAILED(DevLockBuffer(made, data)))
        throw DamagedModel("The indices of a mesh can't be written");
    std::ranges::copy(indices, static_cast<std::uint16_t*>(data));
    DevUnlockBuffer(made);
}

std::vector<LodRange> ModelReader::ReadRanges(const MeshHeader& header) {
    std::vector<LodRange> ranges(file->ReadCount(2));
    for (LodRange& range : ranges) {
        range.startIndex = static_cast<UINT>(file->ReadInt());
        range.primitiveCount = static_cast<UINT>(file->ReadInt());
        // ElementsOf makes the sum 64 bits wide, so it can't wrap. A range from index 300 with 100
        // triangles of a list needs an indexCount of at least 600.
        if (range.startIndex + header.ElementsOf(range.primitiveCount) > header.indexCount)
            throw DamagedModel("A level of detail is larger than the mesh");
    }
    return ranges;
}

std::unique_ptr<N5tNode> ModelReader::MakeMesh(std::uint32_t kind, const N5String& name) {
    const MeshHeader header = N5tFile::ReadMeshHeader(*file, kind);
    const bool indexed = kind != NodeKind("OBJT");
    MeshData mesh;
    mesh.material = MakeMaterial(header);
    mesh.vertexFormat = header.vertexFormat;
    mesh.stride = header.Stride();
    mesh.vertexCount = header.vertexCount;
    mesh.primitiveType = header.primitiveType;
    // Indices decide where there are any: a box with 24 vertices and 36 indices in a triangle list
    // has 12 primitives.
    mesh.primitiveCount = header.PrimitivesOf(indexed ? header.indexCount : header.vertexCount);
    mesh.blendWeights = header.blendWeights;
    if (!header.declaration.empty()) {
        IDirect3DVertexDeclaration9* made = nullptr;
        if (FAILED(DevGetDevice()->CreateVertexDeclaration(header.declaration.data(), &made)))
            throw DamagedModel("The card doesn't know such vertices");
        mesh.declaration = graphics::Held<IDirect3DVertexDeclaration9>::Adopt(made);
    }
    FillVertices(header, mesh);
    if (!indexed)
        return std::make_unique<N5tObject>(name, header.centre, header.radius, std::move(mesh));

    FillIndices(header, mesh, kind == NodeKind("OBJP") ? 1 : 0);
    if (kind == NodeKind("OBJP")) {
        std::vector<ProgressiveLevel> levels = N5tFile::ReadLodLevels(*file, header);
        // The node needs at least one level. This one has all indices and no patches, and its
        // distance of 0 is not below 0, the sign that distances are to be computed.
        if (levels.empty())
            levels.push_back({static_cast<int>(header.indexCount), 0, {}, {}});
        return std::make_unique<N5tProgressiveMesh>(name, header.centre, header.radius, std::move(mesh),
                                                    std::move(levels));
    }
    if (kind == NodeKind("OBJR")) {
        // Both distances stand before the ranges in the file.
        const float nearDistance = file->ReadFloat(), farDistance = file->ReadFloat();
        std::vector<LodRange> ranges = ReadRanges(header);
        // Without ranges the whole mesh becomes the only one, which meets the node's need for at
        // least one.
        if (ranges.empty())
            ranges.push_back({0, mesh.primitiveCount});
        return std::make_unique<N5tNLProgressiveMesh>(name, header.centre, header.radius, std::move(mesh),
                                                      std::move(ranges), nearDistance, farDistance);
    }
    return std::make_unique<N5tIndexedObject>(name, header.centre, header.radius, std::move(mesh));
}
