/*
 * Makes the model and the two textures of each person, one thread for each. MakePerson first
 * dresses the body and shapes the head, writes the pictures, and then lets WritePerson put locks,
 * clothes, face, bones, a lamp and a camera into one binary file. Meshes pass through PersonMesh,
 * which keeps a single list of vertices for several levels of detail and, beside it, the bones
 * they hang on. The body is handed on by moving, so what is needed of it has to be read before
 * that.
 */
#include "content/make/people.h"
#include "content/make/bodies.h"
#include "content/make/detail_levels.h"
#include "content/make/head_mesh.h"
#include "content/make/model_writer.h"
#include "content/make/pictures.h"
#include "content/make/steps.h"

#include <algorithm>
#include <functional>
#include <future>

using namespace skeleton;

namespace {

struct PersonMesh : LevelledMesh {
    explicit PersonMesh(std::size_t levels)
        : LevelledMesh{{}, {levels, MeshTriangles()}, Levels.nearDistance, Levels.farDistance} {}

    // Entry i belongs to vertex i, so both lists have to grow together, as they do in AddPart.
    std::vector<Hold> holds; // of the vertices

    // How far a level after the first may be from the right surface.
    static float ErrorOf(std::size_t level) {
        // The cells begin with the second level, so the level must be at least 1. The error is the
        // middle between the cell of the level before and the one at the distance InSphere.
        return (Levels.cells[level - 1] + LevelSteps::CellAt(InSphere)) / 2;
    }

    // The game measures from the sphere round all of him: he is so many metres farther away.
    static constexpr float InSphere = 0.7f;
    static inline const LevelSteps Levels{0.5f, 8};
};

// Of the vertex that hangs on most.
int CountBones(const PersonMesh& mesh) {
    // One vertex with three bones is enough to make the result 3. The weights must be filled from
    // x on, since z is looked at first. A mesh without vertices gives 1.
    int most = 1;
    for (const auto& [bones, weights] : mesh.holds)
        most = std::max(most, weights.z > 0 ? 3 : weights.y > 0 ? 2 : 1);
    return most;
}

// With tangents, which the shadows of faces need.
void WriteMesh(ModelWriter& file, const char* name, const std::string& texture, const PersonMesh& mesh) {
    constexpr int flags = 0x1 | 0x4 | 0x80; // diffuse, ambient, a vertex declaration
    constexpr int triangleList = 4;
    constexpr ModelColour plain{255, 255, 255, 255};
    // The order, types and sizes must agree with what is written for a vertex below: 72 bytes in
    // all. The offsets come out as 0, 12, 24, 32, 44, 56 and 68.
    constexpr std::tuple<const char*, const char*, int> elements[] = {
        {"FLOAT3", "POSITION", 12},   {"FLOAT3", "NORMAL", 12},   {"FLOAT2", "TEXCOORD", 8},
        {"FLOAT3", "TANGENT", 12},    {"FLOAT3", "BINORMAL", 12}, {"FLOAT3", "BLENDWEIGHT", 12},
        {"UBYTE4", "BLENDINDICES", 4}};
    const std::string material = "SKINDF_PLAIN_S" + std::to_string(CountBones(mesh));
    file.Open(ChunkOf(mesh), name, N5mVector{0, 0, 0.9f}, 1.0f, material.c_str(), flags, plain, plain);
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

void AddPart(const HeadPart& part, PersonMesh& mesh) {
    // Starts at -1 for not yet copied. A vertex is copied when a triangle first asks for it, and
    // later levels of the same part use that copy again. Indices have 16 bits, so the parts of one
    // mesh may have 65536 vertices together.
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
        const bool isOnly = mesh.levels.size() == 1;      // of a caller
        // A lone level is number 0, for which ErrorOf has no cell, so it borrows the error of
        // level 1. With several levels the first gets 0.15 mm. Ready-made coarse triangles take
        // over where the error is above 1.2 mm.
        const float error = isOnly ? PersonMesh::ErrorOf(1) : i == 0 ? finest : PersonMesh::ErrorOf(i);
        for (const auto& [a, b, c] :
             error > far && !part.coarse.empty() ? part.coarse : Simplified(part.shape, error))
            mesh.levels[i].push_back({place(a), place(b), place(c)});
    }
}

void WriteParts(ModelWriter& file, const char* name, const std::string& texture,
                const std::vector<HeadPart>& parts, std::size_t levels) {
    PersonMesh mesh(levels);
    for (const HeadPart& part : parts)
        AddPart(part, mesh);
    WriteMesh(file, name, texture, mesh);
}

void WriteClothes(ModelWriter& file, const std::string& texture, DressedBody body) {
    // Starts without levels, since those of the body replace the list as a whole.
    PersonMesh mesh(0);
    mesh.vertices = std::move(body.vertices);
    mesh.holds = std::move(body.holds);
    mesh.levels = std::move(body.levels);
    WriteMesh(file, "clothes", texture, mesh);
}

void WriteBone(ModelWriter& file, int bone) {
    N5mMatrix place;
    place.t = PlaceInParent(bone);
    file.Open("BONE", Bones[bone].name, place, 1, "body", bone);
    // Looks only at higher numbers, so a parent has to come before its children in Bones; a child
    // with a lower number would be left out. Children are written before the parent closes, which
    // nests them in it.
    for (int child = bone + 1; child < BoneCount; ++child)
        if (Bones[child].parent == bone)
            WriteBone(file, child);
    file.Close();
}

std::string WritePerson(const Look& look, DressedBody body, const HeadShape& head) {
    ModelWriter file(ModelWriter::Binary);
    const N5mVector middle{0, 0, 0.9f};
    file.Open("MDLS", look.name, middle, 1.0f, 0);
    file.Open("GANI", "body", middle, 1.0f, N5mMatrix(), +BoneCount);
    // As many matrices as the count just written says.
    for (int i = 0; i < BoneCount; ++i)
        file.Add(N5mMatrix());
    const std::string headTexture = std::string(look.name) + "Face.txb";
    // What throws no shadows, and needs none. Rooms would light what is called "hair" with one lamp only.
    std::vector<HeadPart> parts = MakeHair(head);
    std::ranges::move(MakeEyesAndTeeth(head), std::back_inserter(parts));
    // Taken before the body is moved away below, because the face needs it afterwards.
    const std::size_t levels = body.levels.size();
    WriteParts(file, "locks", headTexture, parts, levels);
    WriteClothes(file, std::string(look.name) + "Clothes.txb", std::move(body));
    WriteParts(file, "face", headTexture, MakeHeadSkin(head), levels);
    file.Close();
    // Of talking heads. Its light goes the way from it to the feet.
    N5mMatrix lamp;
    lamp.t = {-1, 2, 1.4f};
    // The first Close ends the lamp, the second the model around it. The bones and the camera
    // therefore stand beside the model, not inside it.
    file.Open("GROP", "Lamp", middle, 1.0f, lamp).Close().Close();
    WriteBone(file, Hips);
    // From where a talking head is seen.
    N5mMatrix camera;
    N5mMatrix::LookAt(camera, {0.12f, 0.75f, 1.66f}, {0, 0, 1.615f}, {0, 0, 1});
    file.Open("VIEW", "face", camera, 0.41f, 1.0f, 0.1f, 10.0f).Close();
    return file.Finish();
}

} // namespace

static void MakePerson(const Path& folder, const Look& look) {
    std::vector<float> errors;
    // A caller gets no errors here, so no coarser levels are asked for.
    for (std::size_t level = 1; level <= PersonMesh::Levels.cells.size() && !look.isCaller; ++level)
        errors.push_back(PersonMesh::ErrorOf(level));
    DressedBody body = DressBody(look, errors);
    const HeadShape head(look);
    const std::string name = look.name;
    // The picture has to be written before the body is moved into WritePerson.
    WriteBytes(folder / (name + "Clothes.txb"), body.picture);
    WriteBytes(folder / (name + "Face.txb"), TxbFile(PaintHead(head), look.isCaller ? 1 : 0));
    WriteBytes(folder / (name + ".n5t"), WritePerson(look, std::move(body), head));
}

void MakePeople(const Path& game) {
    std::vector<std::future<void>> people;
    for (const Look& look : AllLooks()) {
        const bool isStranger = std::string_view(look.name).starts_with("Unknown");
        const Path folder = game / "Models" / (isStranger ? Path("Characters") / look.name : Path("People"));
        people.push_back(std::async(std::launch::async, MakePerson, folder, std::cref(look)));
    }
    // Waits for the threads and passes on an exception from one of them. The looks are handed over
    // by reference, so what AllLooks shows must stay alive until then.
    for (std::future<void>& person : people)
        person.get();
}
