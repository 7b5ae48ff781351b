/*
 * Turns the trees of a grove into the corners of textured quads, one list for each layer. Make
 * sets up a Planter with the grove's axes, lets it take over one tree after another, and asks it
 * for four corners of each quad that FindQuad finds in the forest's file. The grove's origin and
 * trees must be there before, since a layer that has corners isn't made again. ChooseTree has to
 * come before Plant, which reads what it stored.
 */
#include "planets/grove.h"

#include <algorithm>
#include <cmath>

// The offsets follow the members of Grove::Vertex: the foot takes 12 bytes, offset and range share
// the four shorts, and the rest comes in groups of four bytes. Whoever changes the one must change
// the other.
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
// Offsets come in 256ths of a metre, so the limit keeps a corner within about 128 m of its foot.
std::int16_t ToShort(float value) {
    return static_cast<std::int16_t>(std::clamp(value, -32767.0f, 32767.0f));
}

// Null for a detail that a type hasn't got.
const ForestFile::Quad* FindQuad(const ForestFile::TreeType& type, Grove::Layer layer, std::size_t index) {
    if (layer == Grove::Trunks)
        return &type.tree[index];
    // A type's first detail is its crown, so the nine quads of the Details layer are numbers 1 to
    // 9.
    const std::size_t detail = layer == Grove::Crowns ? 0 : 1 + index;
    return detail < type.details.size() ? &type.details[detail] : nullptr;
}

// Puts quads of trees into the planet's axes.
class Planter {
public:
    Planter(const ForestFile& file, const TVector<double>& origin)
        : file(file) {
        // One upward direction serves the whole grove. East comes from the y axis, except within
        // about eight degrees of a pole, where that cross product would shrink to nothing.
        NormalizeFloatVector(up, origin.ToFloat());
        (std::abs(up.y) < 0.99f ? N5mVector{0, 1, 0} : N5mVector{1, 0, 0}).Cross(east, up);
        NormalizeFloatVector(east, east);
        up.Cross(north, east);
    }

    void ChooseTree(const Tree& chosen, float range) {
        tree = &chosen;
        const float cosine = std::cos(tree->turn), sine = std::sin(tree->turn),
                    half = file.width / 2 * tree->size;
        across = (east * cosine + north * sine) * half;
        along = (north * cosine - east * sine) * half;
        // Starts at 1 and not at 0, because Plant divides by the height that comes from it.
        std::uint8_t highest = 1;
        for (const ForestFile::Corner& corner : file.types[tree->type].tree[0])
            highest = std::max(highest, corner.up);
        metre = file.height / 255 * tree->size;
        height = highest * metre;
        common.foot = tree->foot;
        common.range = ToShort(range);
        SetNormal(common.ground, tree->ground);
    }

    Grove::Vertex Plant(const ForestFile::Corner& corner) const {
        const float high = corner.up * metre;
        const N5mVector offset = across * FromByte(corner.east) + along * FromByte(corner.north) + up * high;
        Grove::Vertex vertex = common;
        vertex.offset[0] = ToShort(offset.x * 256);
        vertex.offset[1] = ToShort(offset.y * 256);
        vertex.offset[2] = ToShort(offset.z * 256);
        vertex.u = corner.u;
        vertex.v = corner.v;
        vertex.aside = ToByte(FromByte(corner.aside) * tree->size);
        vertex.top = ToByte(FromByte(corner.top) * tree->size);
        // Light falls on a tree as on a ball: so flat pictures look round.
        N5mVector normal;
        // The ball's middle lies a tenth of the tree's height above the foot, so corners at the
        // foot look downwards.
        NormalizeFloatVector(
            normal,
            offset + up * (FromByte(corner.top) * file.spriteHeight / 2 * tree->size - 0.1f * height));
        SetNormal(vertex.normal, normal);
        // The neighbours' shade is full at the foot and gone at the top: with a shade of 0.5 and
        // full light, the foot gets 127 and the top 255.
        const float dark = tree->shade * (1 - std::min(high / height, 1.0f));
        vertex.light = static_cast<std::uint8_t>(255 * tree->light * (1 - dark));
        return vertex;
    }

private:
    static void SetNormal(std::uint8_t* bytes, const N5mVector& normal) {
        bytes[0] = ToByte(normal.x);
        bytes[1] = ToByte(normal.y);
        bytes[2] = ToByte(normal.z);
    }

    const ForestFile& file;
    N5mVector up, east, north;

    const Tree* tree = nullptr;
    N5mVector across, along;     // half of its width
    float height = 1, metre = 1; // the latter of a step in the file
    Grove::Vertex common;        // what all of its corners share
};

} // namespace

void Grove::Make(Layer layer, const ForestFile& file) {
    std::vector<Vertex>& vertices = layers[layer];
    if (!vertices.empty())
        return;
    const auto quads = static_cast<std::size_t>(Quads[layer]);
    Planter planter(file, origin);
    vertices.reserve(trees.size() * quads * 4);
    for (const Tree& tree : trees) {
        planter.ChooseTree(tree, layer == Details ? std::min(tree.range, DetailRange) : tree.range);
        for (std::size_t i = 0; i < quads; ++i) {
            // A missing quad still gets four corners, all equal, so that it covers nothing. Thus
            // each tree has the same number of them in a layer, and its first one follows from its
            // place in the list.
            const ForestFile::Quad* const quad = FindQuad(file.types[tree.type], layer, i);
            for (std::size_t corner = 0; corner < 4; ++corner)
                vertices.push_back(quad ? planter.Plant((*quad)[corner]) : Vertex());
        }
    }
}
