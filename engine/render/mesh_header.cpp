/*
 * Reads what stands before the vertices in a mesh chunk: bounds, material, texture names, vertex
 * layout and counts. Later it also reads the levels of detail of a progressive mesh. The values
 * carry no tags, so the order of the reads is the file format itself. The layout comes in one of
 * three forms, and each becomes a list with one VertexWord for every four bytes, which the vertex
 * readers then follow. ReadLodLevels needs the finished header, since it checks levels and patches
 * against its counts.
 */
#include "engine/render/model_file.h"

#include <algorithm>

namespace {

// Checked once the layout is complete: 127 words of four bytes are 508 bytes a vertex.
constexpr std::size_t longestVertex = 127; // words

enum MaterialFlag : DWORD {
    HasDiffuse = 0x1,
    HasEmissive = 0x2,
    HasAmbient = 0x4,
    HasSpecular = 0x8,
    HasPower = 0x10,
    HasNineFloats = 0x20, // at the end of a vertex that has a format
    HasVertexWords = 0x40,
    HasDeclaration = 0x80,
    HasSwitchDistances = 0x100,
};

// The size is in words of four bytes, so SHORT4, four numbers of 16 bits, has 2. The kind tells
// the text reader how to convert a value before storing it.
struct DeclarationType {
    const char* word;
    BYTE words;
    VertexWord kind;
};

// Places in these tables are the numbers that the device knows.
constexpr DeclarationType types[] = {
    {"FLOAT1", 1, VertexWord::Float},     {"FLOAT2", 2, VertexWord::Float},
    {"FLOAT3", 3, VertexWord::Float},     {"FLOAT4", 4, VertexWord::Float},
    {"D3DCOLOR", 1, VertexWord::Integer}, {"UBYTE4", 1, VertexWord::Integer},
    {"SHORT2", 1, VertexWord::Integer},   {"SHORT4", 2, VertexWord::Integer},
    {"UBYTE4N", 1, VertexWord::Integer},  {"SHORT2N", 1, VertexWord::Integer},
    {"SHORT4N", 2, VertexWord::Integer},  {"USHORT2N", 1, VertexWord::Integer},
    {"USHORT4N", 2, VertexWord::Integer},
};
constexpr const char* methods[] = {"DEFAULT", "PARTIALU", "PARTIALV",        "CROSSUV",
                                   "UV",      "LOOKUP",   "LOOKUPPRESAMPLED"};
constexpr const char* usages[] = {"POSITION", "BLENDWEIGHT", "BLENDINDICES", "NORMAL",     "PSIZE",
                                  "TEXCOORD", "TANGENT",     "BINORMAL",     "TESSFACTOR", "POSITIONT",
                                  "COLOR",    "FOG",         "DEPTH",        "SAMPLE"};

// These two let PlaceOf search the plain word lists and the type table with the same code.
const char* WordOf(const char* word) { return word; }
const char* WordOf(const DeclarationType& type) { return type.word; }

// Gives the index of the matching entry, which goes into the vertex element as it is: "NORMAL" is
// found at 3 in usages, the value of D3DDECLUSAGE_NORMAL. An unknown word throws, so callers may
// use the result as an index without a check.
template <class Entry, std::size_t Count>
BYTE PlaceOf(const std::string& word, const Entry (&table)[Count]) {
    const N5String text(word);
    const Entry* found = std::ranges::find_if(
        table, [&](const Entry& entry) { return text.CompareCString(WordOf(entry)) == 0; });
    if (found == std::end(table))
        throw DamagedModel("No part of a vertex declaration: " + word);
    return static_cast<BYTE>(found - table);
}

void ReadVertexWords(N5tFile::READMODE& file, MeshHeader& header) {
    const UINT count = file.ReadCount();
    for (UINT i = 0; i < count; ++i) {
        // Only the low byte decides: 0x101 counts as 1, a float.
        const int kind = file.ReadInt() & 0xFF;
        header.vertex.push_back(kind == 0   ? VertexWord::NotInFile
                                : kind == 1 ? VertexWord::Float
                                            : VertexWord::Integer);
    }
}

void ReadDeclaration(N5tFile::READMODE& file, MeshHeader& header) {
    const UINT count = file.ReadCount();
    for (UINT i = 0; i < count; ++i) {
        D3DVERTEXELEMENT9 element{};
        element.Stream = file.ReadShort();
        element.Offset = file.ReadShort();
        element.Type = PlaceOf(file.ReadString(), types);
        element.Method = PlaceOf(file.ReadString(), methods);
        element.Usage = PlaceOf(file.ReadString(), usages);
        element.UsageIndex = file.ReadByte();
        const DeclarationType& type = types[element.Type];
        // One element becomes as many words as its type is long: FLOAT3 adds three Float words,
        // D3DCOLOR one Integer word. Vertices are stored in the order of this list, so it has to
        // follow the order of the elements in the file.
        header.vertex.insert(header.vertex.end(), type.words, type.kind);
        // Counts floats, not elements: a FLOAT3 of weights adds 3, while weights packed into
        // integers add nothing.
        if (element.Usage == D3DDECLUSAGE_BLENDWEIGHT && type.kind == VertexWord::Float)
            header.blendWeights += type.words;
        header.declaration.push_back(element);
    }
    // CreateVertexDeclaration reads up to this end mark, as it gets no count. It also keeps the
    // list from being empty, which is how MakeMesh sees that there is a declaration.
    header.declaration.push_back(D3DDECL_END());
}

void ReadVertexFormat(N5tFile::READMODE& file, MeshHeader& header) {
    header.vertexFormat = static_cast<DWORD>(file.ReadInt());
    // The calls below must keep this order, which is that of the parts in a vertex. Position,
    // normal and one texture, for example, give 3 + 3 + 2 = 8 words, or 32 bytes.
    const auto add = [&](DWORD bit, int words, VertexWord kind) {
        if (header.vertexFormat & bit)
            header.vertex.insert(header.vertex.end(), static_cast<std::size_t>(words), kind);
    };
    add(VertexPosition, 3, VertexWord::Float);
    add(VertexNormal, 3, VertexWord::Float);
    add(VertexDiffuse, 1, VertexWord::Integer);
    add(VertexSpecular, 1, VertexWord::Integer);
    for (const DWORD bit : {VertexTexture1, VertexTexture2, VertexTexture3, VertexTexture4, VertexTexture5,
                            VertexTexture6, VertexTexture7, VertexTexture8})
        add(bit, 2, VertexWord::Float);
    if (header.materialFlags & HasNineFloats)
        header.vertex.insert(header.vertex.end(), 9, VertexWord::Float);
}

void ReadPatches(N5tFile::READMODE& file, const MeshHeader& header, UINT count,
                 std::vector<IndexPatch>& patches) {
    for (UINT i = 0; i < count; ++i) {
        const int position = file.ReadInt(), value = file.ReadInt();
        // As unsigned numbers, negative values become huge, so one comparison rejects both ends.
        // This check upholds the rule of N5tProgressiveMesh that patches lie within the index
        // buffer, and keeps each new index on an existing vertex.
        if (static_cast<UINT>(position) >= header.indexCount ||
            static_cast<UINT>(value) >= header.vertexCount)
            throw DamagedModel("A level of detail changes what is not there");
        patches.push_back({position, value});
    }
}

} // namespace

UINT MeshHeader::WordsInFile() const {
    return static_cast<UINT>(vertex.size()) -
           static_cast<UINT>(std::ranges::count(vertex, VertexWord::NotInFile));
}

// Elements are indices or, in a mesh without them, vertices. What doesn't fill a primitive is
// dropped: 10 elements make 3 triangles of a list, but 8 of a strip. A type that isn't listed
// gives 0.
UINT MeshHeader::PrimitivesOf(UINT elements) const {
    const UINT shared = primitiveType == D3DPT_LINESTRIP ? 1 : 2; // by the first primitive of a strip or fan
    switch (primitiveType) {
    case D3DPT_POINTLIST:
        return elements;
    case D3DPT_LINELIST:
        return elements / 2;
    case D3DPT_TRIANGLELIST:
        return elements / 3;
    case D3DPT_LINESTRIP:
    case D3DPT_TRIANGLESTRIP:
    case D3DPT_TRIANGLEFAN:
        // The comparison keeps the unsigned subtraction from wrapping: one element in a triangle
        // strip gives 0, not about four billion.
        return elements > shared ? elements - shared : 0;
    default:
        return 0;
    }
}

// The reverse of PrimitivesOf, used to check ranges from the file. It counts in 64 bits because
// three times a large 32-bit count would wrap and could then pass the check.
std::uint64_t MeshHeader::ElementsOf(UINT primitives) const {
    const std::uint64_t count = primitives;
    switch (primitiveType) {
    case D3DPT_POINTLIST:
        return count;
    case D3DPT_LINELIST:
        return count * 2;
    case D3DPT_LINESTRIP:
        return count + 1;
    case D3DPT_TRIANGLESTRIP:
    case D3DPT_TRIANGLEFAN:
        return count + 2;
    default: // the device draws a triangle list
        return count * 3;
    }
}

MeshHeader N5tFile::ReadMeshHeader(READMODE& file, std::uint32_t kind) {
    MeshHeader header;
    header.centre = file.ReadVector();
    header.radius = file.ReadFloat();
    header.materialName = file.ReadString();
    header.materialFlags = static_cast<DWORD>(file.ReadInt());
    D3DMATERIAL9& colours = header.colours;
    // The pairs hold references, so the loop writes straight into header.colours. Their order is
    // the order in the file, and a colour whose flag is missing takes up nothing there.
    const std::pair<DWORD, D3DCOLORVALUE&> parts[] = {{HasDiffuse, colours.Diffuse},
                                                      {HasEmissive, colours.Emissive},
                                                      {HasAmbient, colours.Ambient},
                                                      {HasSpecular, colours.Specular}};
    for (const auto& [flag, colour] : parts)
        if (header.materialFlags & flag)
            colour = file.ReadColor();
    if (header.materialFlags & HasPower)
        colours.Power = file.ReadFloat();

    // Even an empty name takes one byte, its closing zero, so the count can't exceed the bytes
    // that are left.
    const UINT textures = file.ReadCount(1, 1);
    if (textures > N5tMaterial::MaxTextures)
        throw DamagedModel("A material has too many textures");
    for (UINT i = 0; i < textures; ++i)
        header.textures.push_back(file.ReadString());

    // The word list wins when both flags are set.
    if (header.materialFlags & HasVertexWords)
        ReadVertexWords(file, header);
    else if (header.materialFlags & HasDeclaration)
        ReadDeclaration(file, header);
    else
        ReadVertexFormat(file, header);
    if (header.vertex.size() > longestVertex)
        throw DamagedModel("A vertex has too many parts");

    header.vertexCount = static_cast<UINT>(file.ReadInt());
    // A plain mesh has no such number in the file; reading one would shift everything after it.
    if (kind != NodeKind("OBJT"))
        header.indexCount = static_cast<UINT>(file.ReadInt());
    header.primitiveType = static_cast<DWORD>(file.ReadInt());
    return header;
}

std::vector<ProgressiveLevel> N5tFile::ReadLodLevels(READMODE& file, const MeshHeader& header) {
    // Each level holds at least three numbers: its index count and two patch counts.
    const UINT count = file.ReadCount(3);
    std::vector<ProgressiveLevel> levels(count);
    for (ProgressiveLevel& level : levels) {
        level.indexCount = file.ReadInt();
        if (static_cast<UINT>(level.indexCount) > header.indexCount)
            throw DamagedModel("A level of detail is larger than the mesh");
        // Both counts, and the distance if there is one, come before the first patch. Each patch
        // is two numbers, a position and a value.
        const UINT back = file.ReadCount(2), forward = file.ReadCount(2);
        if (header.materialFlags & HasSwitchDistances)
            level.switchDistance = file.ReadFloat();
        ReadPatches(file, header, back, level.backPatches);
        ReadPatches(file, header, forward, level.forwardPatches);
    }
    return levels;
}
