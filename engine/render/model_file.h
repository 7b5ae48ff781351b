#pragma once

#include "engine/core/matrix.h"
#include "engine/render/mesh.h"

#include <memory>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

// Model files hold chunks inside chunks, in a binary or a text encoding: the same values in the same order.

// The file is no valid model. Says why.
struct DamagedModel : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// What one four-byte word of a vertex is.
enum class VertexWord : std::uint8_t { NotInFile, Float, Integer };

struct MeshHeader {
    N5mVector centre;
    float radius = 0;
    std::string materialName;
    DWORD materialFlags = 0;
    D3DMATERIAL9 colours{};
    std::vector<std::string> textures;

    DWORD vertexFormat = 0; // 0 when the vertices are laid out by words or a declaration
    std::vector<D3DVERTEXELEMENT9> declaration;
    std::vector<VertexWord> vertex;
    int blendWeights = 0;

    UINT vertexCount = 0;
    UINT indexCount = 0;
    DWORD primitiveType = 0;

    UINT Stride() const { return static_cast<UINT>(4 * vertex.size()); }
    UINT WordsInFile() const;
    UINT PrimitivesOf(UINT elements) const; // that many indices or vertices draw
    // The other way; more than 32 bits can hold when the file says nonsense.
    std::uint64_t ElementsOf(UINT primitives) const;
};

namespace N5tFile {

struct Chunk {
    std::uint32_t kind; // as NodeKind gives it; 0: not a chunk of a model
    std::size_t end;
};

// Every file, whatever its encoding, begins with a chunk of this kind, which only holds the others.
constexpr std::uint32_t HeaderKind = NodeKind("N5DI");

// Reads the values one after the other. What the file does not hold is a DamagedModel.
class READMODE {
public:
    virtual ~READMODE() = default;

    virtual Chunk ReadChunkHeader() = 0;
    virtual bool IsChunkEnd(const Chunk& chunk) = 0;

    virtual int ReadInt() = 0;
    virtual float ReadFloat() = 0;
    virtual std::uint16_t ReadShort() = 0;
    virtual std::uint8_t ReadByte() = 0;
    virtual D3DCOLORVALUE ReadColor() = 0;
    virtual std::string ReadString() = 0;
    virtual void ReadVertices(std::uint8_t* vertices, const MeshHeader& header) = 0;

    N5mVector ReadVector();
    N5mMatrix ReadMatrix();

    // Refuses the file when it can't hold so many more values; the size is what one takes in binary files.
    virtual void Expect(std::uint64_t values, unsigned valueSize = 4) const = 0;
    // A number of records that follow, each of so many values, which are expected then.
    UINT ReadCount(unsigned valuesEach = 1, unsigned valueSize = 4);

    virtual std::size_t Position() const = 0;
};

// By the first bytes of the file. The content stays the caller's.
std::unique_ptr<READMODE> OpenReader(std::string_view content);

// The header of a mesh without its vertices. Only the kind "OBJT" has no indices.
MeshHeader ReadMeshHeader(READMODE& file, std::uint32_t kind);
std::vector<ProgressiveLevel> ReadLodLevels(READMODE& file, const MeshHeader& header);

} // namespace N5tFile
