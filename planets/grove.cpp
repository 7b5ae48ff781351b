#include "planets/grove.h"

#include <algorithm>
#include <cmath>

const D3DVERTEXELEMENT9 Grove::VertexLayout[] = {{0, 0, D3DDECLTYPE_FLOAT3, 0, D3DDECLUSAGE_POSITION, 0},
                                                 {0, 12, D3DDECLTYPE_SHORT4, 0, D3DDECLUSAGE_TEXCOORD, 0},
                                                 {0, 20, D3DDECLTYPE_UBYTE4, 0, D3DDECLUSAGE_TEXCOORD, 1},
                                                 {0, 24, D3DDECLTYPE_UBYTE4, 0, D3DDECLUSAGE_TEXCOORD, 2},
                                                 {0, 28, D3DDECLTYPE_UBYTE4, 0, D3DDECLUSAGE_TEXCOORD, 3},
                                                 D3DDECL_END()};
static_assert(sizeof(Grove::Vertex) == 32);

namespace {

float FromByte(std::uint8_t byte) { return (static_cast<float>(byte) - 128) / 128; }
std::uint8_t ToByte(float part) {
    return static_cast<std::uint8_t>(std::clamp(part * 128 + 128.5f, 0.0f, 255.0f));
}
std::int16_t ToShort(float value) {
    return static_cast<std::int16_t>(std::clamp(value, -32767.0f, 32767.0f));
}

// Null for a detail that a type hasn't got.
const ForestFile::Quad* FindQuad(const ForestFile::TreeType& type, Grove::Layer layer, std::size_t index) {
    if (layer == Grove::Trunks)
        return &type.tree[index];
    const std::size_t detail = layer == Grove::Crowns ? 0 : 1 + index;
    return detail < type.details.size() ? &type.details[detail] : nullptr;
}

// Puts quads of trees into the planet's axes.
class Planter {
public:
    Planter(const ForestFile& file, const TVector<double>& origin)
        : file(file) {
        NormalizeFloatVector(up, origin.ToFloat());
        (std::abs(up.y) < 0.99f ? N5mVector{0, 1, 0} : N5mVector{1, 0, 0}).Cross(east, up);
        NormalizeFloatVector(east, east);
        up.Cross(north, east);
    }

    Grove::Vertex Plant(const Tree& tree, const ForestFile::Corner& corner, float range) const {
        const float across = FromByte(corner.east) * file.width / 2,
                    along = FromByte(corner.north) * file.width / 2,
                    height = static_cast<float>(corner.up) / 255 * file.height, cosine = std::cos(tree.turn),
                    sine = std::sin(tree.turn);
        const N5mVector offset = (east * (across * cosine - along * sine) +
                                  north * (across * sine + along * cosine) + up * height) *
                                 tree.size;
        // Light falls on a tree as on a ball: so flat pictures look round.
        const float middle = 0.1f * GetHeight(tree.type);
        N5mVector normal;
        NormalizeFloatVector(
            normal, offset + up * ((FromByte(corner.top) * file.spriteHeight / 2 - middle) * tree.size));
        const float high = std::min(height / std::max(GetHeight(tree.type), 0.1f), 1.0f);
        Grove::Vertex vertex;
        vertex.foot = tree.foot;
        const float places[] = {offset.x, offset.y, offset.z};
        for (int i = 0; i < 3; ++i)
            vertex.offset[i] = ToShort(places[i] * 256);
        vertex.range = ToShort(range);
        vertex.u = corner.u;
        vertex.v = corner.v;
        vertex.aside = ToByte(FromByte(corner.aside) * tree.size);
        vertex.top = ToByte(FromByte(corner.top) * tree.size);
        SetNormal(vertex.normal, normal);
        vertex.light = static_cast<std::uint8_t>(255 * tree.light * std::lerp(1 - tree.shade, 1.0f, high));
        SetNormal(vertex.ground, tree.ground);
        return vertex;
    }

private:
    static void SetNormal(std::uint8_t* bytes, const N5mVector& normal) {
        bytes[0] = ToByte(normal.x);
        bytes[1] = ToByte(normal.y);
        bytes[2] = ToByte(normal.z);
    }
    float GetHeight(std::size_t type) const {
        std::uint8_t highest = 0;
        for (const ForestFile::Corner& corner : file.types[type].tree[0])
            highest = std::max(highest, corner.up);
        return static_cast<float>(highest) / 255 * file.height;
    }

    const ForestFile& file;
    N5mVector up, east, north;
};

} // namespace

void Grove::Make(Layer layer, const ForestFile& file) {
    if (layers[layer])
        return;
    const Planter planter(file, origin);
    std::vector<Vertex> vertices;
    vertices.reserve(trees.size() * static_cast<std::size_t>(Quads[layer]) * 4);
    for (const Tree& tree : trees)
        for (std::size_t i = 0; i < static_cast<std::size_t>(Quads[layer]); ++i) {
            const ForestFile::Quad* const quad = FindQuad(file.types[tree.type], layer, i);
            const float range = layer == Details ? std::min(tree.range, DetailRange) : tree.range;
            for (std::size_t corner = 0; corner < 4; ++corner)
                vertices.push_back(quad ? planter.Plant(tree, (*quad)[corner], range) : Vertex());
        }
    layers[layer] = MakeVertexBuffer(vertices);
}
