/*
 * Gathers the surfaces of a room, works out the light at their corners and writes it all as a
 * binary model. The Add methods sort faces into meshes by part and texture; boxes are also kept as
 * blocks that throw shadows, and lamps as sources of light. WriteModel first lets LightMeshes
 * light the corners from hall, blocks and lamps, then writes the meshes part by part. SetHall
 * belongs first: it sets the cell size for later faces, ends the current part, and gives the
 * bounds that the light needs.
 */
#include "content/make/room_maker.h"

#include "content/make/model_writer.h"
#include "engine/core/cross.h"

#include <algorithm>
#include <cmath>
#include <future>
#include <numbers>
#include <utility>

namespace {

constexpr char HallPart[] = "hall";
constexpr float SkinDepth = 0.02f; // light is taken that far in front of a surface
constexpr float Reflected = 0.45f; // of the light that falls on a surface, besides its tint

// Lets loops go over x, y and z as axis 0, 1 and 2.
float& Part(N5mVector& v, int axis) { return axis == 0 ? v.x : axis == 1 ? v.y : v.z; }
float Part(const N5mVector& v, int axis) { return axis == 0 ? v.x : axis == 1 ? v.y : v.z; }

// Alpha comes from the left side and is neither added nor multiplied.
Colour operator+(const Colour& a, const Colour& b) { return {a.r + b.r, a.g + b.g, a.b + b.b, a.a}; }
Colour operator*(const Colour& a, const Colour& b) { return {a.r * b.r, a.g * b.g, a.b * b.b, a.a}; }

// Evenly spread numbers from 0 to 1.
float Spread(int index, int base) {
    float result = 0, part = 1;
    // Mirrors the digits of index + 1 behind the point: in base 2 the indices 0, 1, 2 give 0.5,
    // 0.25, 0.75. Starting from 1 leaves out 0 itself. Any first few of these numbers are already
    // spread out, so a small count of samples will do.
    for (int i = index + 1; i > 0; i /= base) {
        part /= static_cast<float>(base);
        result += part * static_cast<float>(i % base);
    }
    return result;
}

// Where a ray goes into a box and out of it, in parts of its direction.
struct Span {
    float in = -1e9f, out = 1e9f;
    int inAxis = 0, outAxis = 0;
};
// Cuts the ray with the pair of planes of each axis and keeps the part that lies between all
// three. From x = 0 with a direction of 2, a box from 1 to 3 gives in = 0.5 and out = 1.5 for that
// axis. A box that is missed gives in greater than out, which callers have to test.
Span Cut(const N5mVector& from, const N5mVector& direction, const N5mVector& low, const N5mVector& high) {
    Span span;
    for (int axis = 0; axis < 3; ++axis) {
        const float way = Part(direction, axis), start = Part(from, axis);
        // The ray runs along these planes, and dividing by way would fail. It either misses the
        // box, which returns an empty span, or this axis sets no limit.
        if (std::abs(way) < 1e-9f) {
            if (start < Part(low, axis) || start > Part(high, axis))
                return {1e9f, -1e9f};
            continue;
        }
        float in = (Part(low, axis) - start) / way, out = (Part(high, axis) - start) / way;
        // A ray that goes towards lower values meets the high side first.
        if (in > out)
            std::swap(in, out);
        if (in > span.in)
            span.in = in, span.inAxis = axis;
        if (out < span.out)
            span.out = out, span.outAxis = axis;
    }
    return span;
}

// Bright light keeps its colour instead of becoming white. Half of a byte is the texture's own brightness.
int PackLight(const Colour& light) {
    // Light of 0.69 gives 128, 1 gives 161 and 3 gives 242. The curve stays within 255 however
    // strong the light, so there is no upper limit to set.
    const auto byte = [](float value) {
        return static_cast<std::uint32_t>(std::lround(255 * (1 - std::exp(-std::max(value, 0.0f)))));
    };
    return static_cast<int>(0xFF000000u | byte(light.r) << 16 | byte(light.g) << 8 | byte(light.b));
}

} // namespace

// ---- Surfaces

RoomMaker::Mesh& RoomMaker::GetMesh(const RoomSurface& surface) {
    // The count is tested before a face is added. AddFace brings at most 91 * 91 = 8281 corners,
    // so a mesh ends below 58300 and its numbers still fit. A shape from AddShape may have some
    // 15500 vertices at most.
    constexpr std::size_t most = 50000; // corners have numbers of 16 bits
    for (Mesh& mesh : meshes)
        if (mesh.part == part && mesh.texture == surface.texture && mesh.corners.size() < most)
            return mesh;
    // This may move the other meshes in memory: a reference from an earlier call must not be used
    // after it.
    meshes.push_back({part, surface.texture, {}, {}});
    return meshes.back();
}

void RoomMaker::AddFace(const N5mVector& corner, const N5mVector& across, const N5mVector& up,
                        const RoomSurface& surface, bool wholePicture) {
    Mesh& mesh = GetMesh(surface);
    // The face looks to the side of up x across. Exchanging the two sides turns it round, and with
    // it the light it receives.
    const N5mVector normal = Unit(Cross(up, across));
    // Light is worked out at corners only, so a side is cut into cells to show shadows within it:
    // 5 m at 0.4 m make 13 cells. What glows has the same light everywhere and needs one.
    const auto count = [&](const N5mVector& side) {
        return surface.glow > 0 ? 1
                                : std::clamp(static_cast<int>(std::ceil(side.Length() / cellSize)), 1, 90);
    };
    const int columns = count(across), rows = count(up);
    const auto first = mesh.corners.size();
    for (int row = 0; row <= rows; ++row)
        for (int column = 0; column <= columns; ++column) {
            const float x = static_cast<float>(column) / static_cast<float>(columns),
                        y = static_cast<float>(row) / static_cast<float>(rows);
            // Counts repeats of the texture: 5 m at 2 m each give u = 2.5. For a whole picture the
            // tile is not used.
            const float u = wholePicture ? x : x * across.Length() / surface.tile,
                        v = wholePicture ? y : -y * up.Length() / surface.tile;
            mesh.corners.push_back({corner + across * x + up * y, normal, u, v, surface.tint, surface.glow});
        }
    const auto at = [&](int column, int row) {
        return static_cast<std::uint16_t>(first + static_cast<std::size_t>(row * (columns + 1) + column));
    };
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column) {
            mesh.triangles.push_back({at(column, row), at(column + 1, row), at(column + 1, row + 1)});
            mesh.triangles.push_back({at(column, row), at(column + 1, row + 1), at(column, row + 1)});
        }
}

// All six faces look outward, provided that low is below high on each axis.
void RoomMaker::AddBoxFaces(const N5mVector& low, const N5mVector& high, const RoomSurface& surface) {
    const N5mVector size = high - low, x{size.x, 0, 0}, y{0, size.y, 0}, z{0, 0, size.z};
    AddFace({low.x, high.y, low.z}, x, z, surface);
    AddFace({high.x, low.y, low.z}, -x, z, surface);
    AddFace({high.x, high.y, low.z}, -y, z, surface);
    AddFace(low, y, z, surface);
    AddFace({low.x, low.y, high.z}, y, x, surface);
    AddFace(low, x, y, surface);
}

void RoomMaker::AddBox(const N5mVector& low, const N5mVector& high, const RoomSurface& surface) {
    AddBoxFaces(low, high, surface);
    // The block is what IsHidden and FindHit see; the faces themselves play no part in shadows.
    blocks.push_back({low, high, surface.tint});
}

void RoomMaker::SetHall(const N5mVector& low, const N5mVector& high, const RoomSurface& floor,
                        const RoomSurface& walls, const RoomSurface& ceiling) {
    const N5mVector size = high - low, x{size.x, 0, 0}, y{0, size.y, 0}, z{0, 0, size.z};
    // Grows once the diagonal passes some 22 m: a hall of 20 by 15 by 5 has one of 25.5 m and gets
    // cells of 0.46 m. Faces that were added before keep the finer cells.
    cellSize = std::max(cellSize, size.Length() * 0.018f);
    BeginPart(HallPart);
    // The same six sides as a box, but with across and up exchanged, so that they look inward.
    AddFace(low, x, z, walls);
    AddFace({high.x, high.y, low.z}, -x, z, walls);
    AddFace({low.x, high.y, low.z}, -y, z, walls);
    AddFace({high.x, low.y, low.z}, y, z, walls);
    AddFace(low, y, x, floor);
    AddFace({low.x, low.y, high.z}, x, y, ceiling);
    EndPart();
    hall = {low, high, walls.tint};
    floorColour = floor.tint;
    ceilingColour = ceiling.tint;
}

void RoomMaker::AddShape(const Shape& shape, const RoomSurface& surface, double crease) {
    Mesh& mesh = GetMesh(surface);
    // The shape counts its vertices from 0; first moves these numbers behind the corners already
    // in the mesh.
    const auto first = static_cast<std::uint16_t>(mesh.corners.size());
    const MeshShape made = MakeMesh(shape, crease);
    for (const MeshVertex& v : made.vertices)
        mesh.corners.push_back({v.position, v.normal, v.u, v.v, surface.tint, surface.glow});
    for (const auto& [a, b, c] : made.triangles)
        mesh.triangles.push_back({static_cast<std::uint16_t>(first + a),
                                  static_cast<std::uint16_t>(first + b),
                                  static_cast<std::uint16_t>(first + c)});
}

void RoomMaker::AddPicture(const N5mVector& corner, const N5mVector& across, const N5mVector& up,
                           const RoomSurface& surface) {
    AddFace(corner, across, up, surface, true);
}

void RoomMaker::AddLamp(const N5mVector& low, const N5mVector& high, const Colour& colour, float candles) {
    // A lamp makes no block, or its own box would hide the samples inside it.
    lamps.push_back({low, high, colour, candles});
    // The caller may be in the middle of a part, so its name is kept and put back afterwards.
    const std::string before = std::exchange(part, "lamps_svet"); // bars give these a halo
    AddBoxFaces(low, high, {"white.tga", colour, 1, 3});
    part = before;
}

// ---- Light

bool RoomMaker::IsHidden(const N5mVector& from, const N5mVector& to) const {
    // Not brought to length 1: so 0 is the place and 1 the lamp, and the limits below leave out
    // blocks that lie behind the place or beyond the lamp.
    const N5mVector way = to - from;
    return std::ranges::any_of(blocks, [&](const Block& block) {
        const Span span = Cut(from, way, block.low, block.high);
        return span.in < span.out && span.out > 0.001f && span.in < 0.999f;
    });
}

RoomMaker::Hit RoomMaker::FindHit(const N5mVector& from, const N5mVector& direction) const {
    const auto facing = [&](int axis) {
        N5mVector normal;
        Part(normal, axis) = Part(direction, axis) > 0 ? -1.0f : 1.0f;
        return normal;
    };
    // From inside the hall, the way out is the wall that is hit. The direction has to have length
    // 1 for the distance to be in metres.
    const Span room = Cut(from, direction, hall.low, hall.high);
    Hit hit{room.out, facing(room.outAxis), hall.colour};
    if (room.outAxis == 2)
        hit.colour = direction.z > 0 ? ceilingColour : floorColour;
    // Takes the nearest block. One that the ray starts in has a negative in and is passed over.
    for (const Block& block : blocks)
        if (const Span span = Cut(from, direction, block.low, block.high);
            span.in < span.out && span.in > 0 && span.in < hit.distance)
            hit = {span.in, facing(span.inAxis), block.colour};
    return hit;
}

Colour RoomMaker::GetLampLight(const N5mVector& place, const N5mVector& normal, int samples,
                               float nearest) const {
    Colour sum{0, 0, 0};
    for (const Lamp& lamp : lamps)
        for (int i = 0; i < samples; ++i) {
            const N5mVector size = lamp.high - lamp.low;
            // Different bases for the three axes keep the samples from falling on one line. The
            // first is at 1/2, 1/3 and 1/5 of the box.
            const N5mVector to =
                lamp.low + N5mVector{size.x * Spread(i, 2), size.y * Spread(i, 3), size.z * Spread(i, 5)};
            const N5mVector way = to - place;
            // Light falls with the square of the distance: 100 candles straight ahead at 2 m give
            // 25. The lower limit also keeps a place inside a lamp from dividing by 0.
            const float distance = std::max(way.Length(), nearest), slope = way.DotWith(normal) / distance;
            if (slope > 0 && !IsHidden(place, to))
                sum = sum + lamp.colour * (lamp.candles * slope / (distance * distance * float(samples)));
        }
    return sum;
}

// One bounce, from all sides.
Colour RoomMaker::GetThrownLight(const N5mVector& place, const N5mVector& normal) const {
    constexpr int rays = 20;
    // Any direction square to the normal will do. The second choice is for floors and ceilings,
    // where the cross product with Z would be 0.
    const N5mVector side = Unit(
                        Cross(normal, std::abs(normal.z) < 0.7f ? N5mVector{0, 0, 1} : N5mVector{1, 0, 0})),
                    other = Cross(normal, side);
    Colour sum{0, 0, 0};
    for (int i = 0; i < rays; ++i) {
        // The root spreads the points evenly over a disc; raised onto the half ball, they crowd
        // round the normal just as much as light from there counts more. So the rays are simply
        // averaged, without a factor for their slope.
        const float turn = 2 * std::numbers::pi_v<float> * Spread(i, 2), out = std::sqrt(Spread(i, 3));
        const N5mVector direction = side * (out * std::cos(turn)) + other * (out * std::sin(turn)) +
                                    normal * std::sqrt(std::max(0.0f, 1 - out * out));
        const Hit hit = FindHit(place, direction);
        // Lifted off the surface, or the block that was hit would hide the lamps from it.
        const N5mVector there = place + direction * hit.distance + hit.normal * SkinDepth;
        sum = sum + GetLampLight(there, hit.normal, 1, 1.5f) * hit.colour;
    }
    return sum * (Reflected / rays);
}

void RoomMaker::LightMeshes() {
    std::vector<std::future<void>> work;
    for (Mesh& mesh : meshes) {
        constexpr std::size_t batch = 1000;
        // Batches run side by side: 2500 corners make three. Each writes the light of its own
        // corners and otherwise reads, so no lock is needed as long as nothing is added meanwhile.
        for (std::size_t start = 0; start < mesh.corners.size(); start += batch)
            work.push_back(std::async([this, &mesh, start] {
                for (std::size_t i = start; i < std::min(start + batch, mesh.corners.size()); ++i) {
                    Corner& corner = mesh.corners[i];
                    if (corner.glow > 0) {
                        corner.light = corner.tint * corner.glow;
                        continue;
                    }
                    // Corners of the hall stand on its edges: there the light is that just inside.
                    N5mVector place = corner.position + corner.normal * SkinDepth;
                    // The hall must measure more than twice SkinDepth along each axis, or the
                    // limits would cross.
                    for (int axis = 0; axis < 3; ++axis)
                        Part(place, axis) = std::clamp(Part(place, axis), Part(hall.low, axis) + SkinDepth,
                                                       Part(hall.high, axis) - SkinDepth);
                    corner.light =
                        (GetLampLight(place, corner.normal, 8, 0.2f) + GetThrownLight(place, corner.normal)) *
                        corner.tint;
                }
            }));
    }
    // Waits for the batches, and passes on an exception from any of them.
    for (std::future<void>& batch : work)
        batch.get();
}

// ---- The file

std::string RoomMaker::WriteModel(const std::string& name) {
    LightMeshes();
    ModelWriter file(ModelWriter::Binary);
    // One ball round the whole hall serves as bounds for the model, its groups and its meshes, so
    // what is added should stay inside the hall.
    const N5mVector middle = (hall.low + hall.high) * 0.5f;
    const float radius = (hall.high - middle).Length();
    file.Open("MDLS", name.c_str(), middle, radius, 0);
    std::string open;
    // The hall is behind everything else: drawn last, it is drawn only where it is seen.
    std::ranges::stable_sort(meshes, {},
                             [](const Mesh& mesh) { return std::pair(mesh.part == HallPart, mesh.part); });
    for (const Mesh& mesh : meshes) {
        // Sorting has put the meshes of a part side by side, so each part opens one group. Meshes
        // without a part come first, as the empty name sorts lowest, and stand directly in the
        // model.
        if (mesh.part != open) {
            if (!open.empty())
                file.Close();
            open = mesh.part;
            file.Open("GROP", open.c_str(), middle, radius, N5mMatrix());
        }
        constexpr int flags = 0x1 | 0x4;       // diffuse, ambient
        constexpr int format = 1 | 2 | 4 | 16; // position, normal, light, texture coordinates
        constexpr int triangleList = 4;
        constexpr ModelColour white{255, 255, 255, 255};
        file.Open("OBJI", (name + "_" + mesh.texture).c_str(), middle, radius, "ROOM", flags, white, white, 1,
                  ("..\\Textures\\" + mesh.texture).c_str(), format, static_cast<int>(mesh.corners.size()),
                  static_cast<int>(3 * mesh.triangles.size()), triangleList);
        // The order of the values has to match the bits of format above.
        for (const Corner& corner : mesh.corners)
            file.Add(corner.position, corner.normal, PackLight(corner.light), corner.u, corner.v);
        for (const auto& triangle : mesh.triangles)
            for (const std::uint16_t index : triangle)
                file.Add(static_cast<std::int16_t>(index));
        file.Close();
    }
    if (!open.empty())
        file.Close();
    file.Close();
    return file.Finish();
}
