#include "content/make/people.h"
#include "content/make/detail_levels.h"
#include "content/make/head_mesh.h"
#include "content/make/model_writer.h"
#include "content/make/pictures.h"
#include "content/make/steps.h"

#include <algorithm>

using namespace skeleton;

namespace {

std::vector<Surface> MakeSurfaces(const Look& look) {
    PersonSurfaces person{.hair = {look.hair, {}},
                          .skin = {look.skin, {}},
                          .jacket = {look.jacket, {}},
                          .trousers = {look.trousers, {}},
                          .boots = {{30, 28, 30, 130}, {}},
                          .white = {{236, 234, 228, 200}, {}},
                          .iris = {look.iris, {}},
                          .lips = {look.lips, {}},
                          .inside = {{14, 5, 6, 0}, {}},
                          .drink = {look.drink, {}},
                          .glass = {{172, 194, 202, 240}, {}}};
    AddBody(look, person);
    auto& [hair, skin, jacket, trousers, boots, white, iris, lips, inside, drink, glass] = person;
    return {hair, skin, jacket, trousers, boots, white,
            iris, lips, inside, drink,    glass}; // the hair comes first
}

// ---- The model file

// All colours of a body side by side, the first on the left.
constexpr int TintCount = 16, TintWidth = 16; // there is room for some more

std::string PaintTints(const std::vector<Surface>& body) {
    std::vector<Colour> pixels;
    for (int i = 0; i < TintWidth * TintCount * TintWidth; ++i) {
        const auto tint = static_cast<std::size_t>(i / TintWidth % TintCount);
        const ModelColour c = tint < body.size() ? body[tint].colour : ModelColour{};
        const auto part = [](std::uint8_t value) { return static_cast<float>(value) / 255; };
        pixels.push_back({part(c.r), part(c.g), part(c.b), part(c.a)});
    }
    return TgaFile(TintWidth * TintCount, TintWidth, pixels);
}

struct PersonMesh : LevelledMesh {
    PersonMesh()
        : LevelledMesh{
              {}, {Levels.cells.size() + 1, MeshTriangles()}, Levels.nearDistance, Levels.farDistance} {}

    std::vector<Hold> holds; // of the vertices

    // The game measures from the sphere round all of him: he is so many metres farther away.
    static constexpr float InSphere = 0.7f;
    static inline const LevelSteps Levels{0.5f, 8};
};

// With tangents, which the shadows of faces need.
void WriteMesh(ModelWriter& file, const char* name, const std::string& texture, const PersonMesh& mesh) {
    constexpr int flags = 0x1 | 0x4 | 0x80; // diffuse, ambient, a vertex declaration
    constexpr int triangleList = 4;
    constexpr ModelColour plain{255, 255, 255, 255};
    constexpr std::tuple<const char*, const char*, int> elements[] = {
        {"FLOAT3", "POSITION", 12},   {"FLOAT3", "NORMAL", 12},   {"FLOAT2", "TEXCOORD", 8},
        {"FLOAT3", "TANGENT", 12},    {"FLOAT3", "BINORMAL", 12}, {"FLOAT3", "BLENDWEIGHT", 12},
        {"UBYTE4", "BLENDINDICES", 4}};
    const bool isBent = std::ranges::any_of(mesh.holds, [](const Hold& hold) { return hold.weights.x < 1; });
    file.Open(ChunkOf(mesh), name, N5mVector{0, 0, 0.9f}, 1.0f, isBent ? "SKINDF_S3" : "SKINDF_S1", flags,
              plain, plain);
    file.Add(1, texture, static_cast<int>(std::size(elements)));
    std::int16_t offset = 0;
    for (const auto& [type, usage, size] : elements) {
        file.Add(std::int16_t(0), offset, type, "DEFAULT", usage, std::uint8_t(0));
        offset = static_cast<std::int16_t>(offset + size);
    }
    file.Add(static_cast<int>(mesh.vertices.size()), CountIndices(mesh), triangleList);
    for (std::size_t i = 0; i < mesh.vertices.size(); ++i) {
        const MeshVertex& v = mesh.vertices[i];
        const auto& [bones, weights] = mesh.holds[i];
        file.Add(v.position, v.normal, v.u, v.v, v.tangent, v.binormal, weights, bones[0], bones[1], bones[2],
                 bones[3]);
    }
    WriteLevels(file, mesh);
    file.Close();
}

MeshShape MakePiece(const Shape& shape) {
    MeshShape mesh = MakeMesh(shape.Placed(N5mMatrix().Scaling(Enlarged, Enlarged, Enlarged)), 80);
    for (MeshVertex& vertex : mesh.vertices)
        vertex.position *= 1 / Enlarged;
    return mesh;
}

// Pieces stay apart: each hangs on a bone.
void AddPiece(const MeshShape& piece, Bone bone, PersonMesh& mesh) {
    const std::size_t first = mesh.vertices.size();
    const auto add = [&](MeshTriangles& level, const MeshTriangles& triangles) {
        for (const auto& [a, b, c] : triangles)
            level.push_back({static_cast<std::uint16_t>(first + a), static_cast<std::uint16_t>(first + b),
                             static_cast<std::uint16_t>(first + c)});
    };
    add(mesh.levels[0], piece.triangles);
    for (std::size_t i = 0; i < PersonMesh::Levels.cells.size(); ++i) {
        const float pixel = PersonMesh::Levels.cells[i] + LevelSteps::CellAt(PersonMesh::InSphere);
        add(mesh.levels[i + 1], Simplified(piece, pixel / 2));
    }
    mesh.vertices.insert(mesh.vertices.end(), piece.vertices.begin(), piece.vertices.end());
    mesh.holds.resize(mesh.vertices.size(), {{static_cast<std::uint8_t>(bone)}});
}

void AddPart(const HeadPart& part, PersonMesh& mesh) {
    std::vector<int> places(part.shape.vertices.size(), -1); // of those that some level needs
    const auto place = [&](std::uint16_t vertex) {
        if (places[vertex] < 0) {
            places[vertex] = static_cast<int>(mesh.vertices.size());
            mesh.vertices.push_back(part.shape.vertices[vertex]);
            mesh.holds.push_back(part.holds[vertex]);
        }
        return static_cast<std::uint16_t>(places[vertex]);
    };
    for (std::size_t i = part.firstLevel; i < std::min(mesh.levels.size(), part.endLevel); ++i) {
        constexpr float finest = 0.00015f, far = 0.0012f; // metres
        const float error =
            i == 0 ? finest
                   : (PersonMesh::Levels.cells[i - 1] + LevelSteps::CellAt(PersonMesh::InSphere)) / 2;
        for (const auto& [a, b, c] :
             error > far && !part.coarse.empty() ? part.coarse : Simplified(part.shape, error))
            mesh.levels[i].push_back({place(a), place(b), place(c)});
    }
}

void WriteParts(ModelWriter& file, const char* name, const std::string& texture,
                const std::vector<HeadPart>& parts) {
    PersonMesh mesh;
    for (const HeadPart& part : parts)
        AddPart(part, mesh);
    WriteMesh(file, name, texture, mesh);
}

// Surfaces from one to another as one mesh.
void WriteMesh(ModelWriter& file, const char* name, const std::string& texture,
               const std::vector<Surface>& body, std::size_t first, std::size_t end) {
    PersonMesh mesh;
    for (std::size_t tint = first; tint < end; ++tint)
        for (const auto& [bone, shape] : body[tint].pieces) {
            MeshShape piece = MakePiece(shape);
            for (MeshVertex& vertex : piece.vertices) {
                vertex.u = (static_cast<float>(tint) + 0.5f) / TintCount;
                vertex.v = 0.5f;
            }
            AddPiece(piece, bone, mesh);
        }
    WriteMesh(file, name, texture, mesh);
}

void WriteBone(ModelWriter& file, int bone) {
    N5mMatrix place;
    place.t = PlaceInParent(bone);
    file.Open("BONE", Bones[bone].name, place, 1, "body", bone);
    for (int child = bone + 1; child < BoneCount; ++child)
        if (Bones[child].parent == bone)
            WriteBone(file, child);
    file.Close();
}

std::string WritePerson(const Look& look, const std::vector<Surface>& body, const HeadShape& head) {
    ModelWriter file(ModelWriter::Binary);
    const N5mVector middle{0, 0, 0.9f};
    file.Open("MDLS", look.name, middle, 1.0f, 0);
    file.Open("GANI", "body", middle, 1.0f, N5mMatrix(), +BoneCount);
    for (int i = 0; i < BoneCount; ++i)
        file.Add(N5mMatrix());
    const std::string texture = std::string(look.name) + ".tga";
    const std::string headTexture = std::string(look.name) + "Face.tga";
    // What throws no shadows, and needs none
    std::vector<HeadPart> parts = MakeHair(head);
    std::ranges::move(MakeEyesAndTeeth(head), std::back_inserter(parts));
    WriteParts(file, "hair", headTexture, parts);
    WriteMesh(file, "skin", texture, body, 1, body.size());
    WriteParts(file, "face", headTexture, MakeHeadSkin(head));
    file.Close();
    // Of talking heads. Its light goes the way from it to the feet.
    N5mMatrix lamp;
    lamp.t = {-1, 2, 1.4f};
    file.Open("GROP", "Lamp", middle, 1.0f, lamp).Close().Close();
    WriteBone(file, Hips);
    // From where a talking head is seen.
    N5mMatrix camera;
    N5mMatrix::LookAt(camera, {0.12f, 0.75f, 1.66f}, {0, 0, 1.615f}, {0, 0, 1});
    file.Open("VIEW", "face", camera, 0.47f, 1.0f, 0.1f, 10.0f).Close();
    return file.Finish();
}

} // namespace

void MakePeople(const Path& game) {
    for (const Look& look : AllLooks()) {
        const std::vector<Surface> body = MakeSurfaces(look);
        const HeadShape head(look);
        const std::string name = look.name;
        WriteBytes(game / "Models" / "People" / (name + ".n5t"), WritePerson(look, body, head));
        WriteBytes(game / "Models" / "People" / (name + ".tga"), PaintTints(body));
        WriteBytes(game / "Models" / "People" / (name + "Face.tga"), PaintHead(head));
    }
}
