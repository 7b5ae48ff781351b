/*
 * Turns trees of ModelPart into the text of a model file. WriteModel walks the tree through
 * WritePart, which opens a node for each part, writes its meshes, its volume and its children
 * inside, and closes it. Shapes come in the whole model's space and leave in their part's own,
 * while the nodes carry the places that bring them back. WriteParts and the public WriteMesh skip
 * the tree and put shapes as they are under one root. BallRound supplies the bounds of the nodes,
 * so the points have to be in the node's space when it is called.
 */
#include "content/make/model.h"

#include "content/make/model_writer.h"

#include <algorithm>

namespace {

struct Ball {
    N5mVector centre;
    float radius;
};

// Round a box round the points.
Ball BallRound(const std::vector<N5mVector>& points) {
    // The box below starts from the first point, so there has to be one. A shape without triangles
    // gets radius 0.
    if (points.empty())
        return {{}, 0};
    N5mVector low = points[0], high = low;
    for (const N5mVector& p : points) {
        low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
        high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
    }
    // The ball holds all the points but need not be the smallest: (0,0,0), (4,0,0) and (0,2,0)
    // give the centre (2,1,0) and a radius of about 2.24.
    const N5mVector centre = (low + high) * 0.5f;
    float radius = 0;
    for (const N5mVector& p : points)
        radius = std::max(radius, (p - centre).Length());
    return {centre, radius};
}

void AddPoints(const Shape& shape, std::vector<N5mVector>& points) {
    for (const Triangle& triangle : shape.triangles)
        for (const Corner& corner : triangle)
            points.push_back(corner.position);
}

void AddPoints(const ModelPart& part, std::vector<N5mVector>& points) {
    AddPoints(part.volume, points);
    for (const ModelPart::Covered& mesh : part.meshes)
        AddPoints(mesh.shape, points);
    for (const ModelPart& child : part.parts)
        AddPoints(child, points);
}

Ball BallRound(const Shape& shape) {
    std::vector<N5mVector> points;
    AddPoints(shape, points);
    return BallRound(points);
}

// The same order as in MeshVertex.
constexpr struct {
    const char *type, *usage;
    // In bytes from the start of a vertex. A FLOAT3 takes 12 and a FLOAT2 8, so TANGENT follows
    // TEXCOORD at 24 + 8 = 32.
    std::int16_t offset;
} elements[] = {{"FLOAT3", "POSITION", 0},
                {"FLOAT3", "NORMAL", 12},
                {"FLOAT2", "TEXCOORD", 24},
                {"FLOAT3", "TANGENT", 32},
                {"FLOAT3", "BINORMAL", 44}};

void WriteMesh(ModelWriter& file, const std::string& name, const Surface& surface, const LevelledMesh& mesh,
               const Ball& bounds) {
    // Rocks have a picture of the whole body's normals: with tangents it would be one of their surface's.
    const bool hasTangents = surface.material != std::string_view("ASTEROID");
    const int flags = 0x1 | 0x4 | (hasTangents ? 0x80 : 0); // diffuse, ambient, a vertex declaration
    constexpr ModelColour white{255, 255, 255, 255};
    constexpr int triangleList = 4;
    file.Open(ChunkOf(mesh), name.c_str(), bounds.centre, bounds.radius, surface.material, flags, white,
              white);
    file.Add(static_cast<int>(surface.textures.size()));
    for (const std::string& texture : surface.textures) {
        // A bare name such as streaks.tga becomes ..\Textures\streaks.tga. A name with a backslash
        // is taken as a path and, like an empty one, stays as it is.
        const bool isPath = texture.empty() || texture.find('\\') != std::string::npos;
        file.Add((isPath ? texture : "..\\Textures\\" + texture).c_str());
    }
    // This choice, the flag 0x80 and the fields written for each vertex hang together: change one
    // and the vertices no longer fit their description.
    if (hasTangents) {
        file.Add(static_cast<int>(std::size(elements)));
        for (const auto& [type, usage, offset] : elements)
            file.Add(std::int16_t(0), offset, type, "DEFAULT", usage, std::uint8_t(0));
    } else {
        constexpr int positionNormalTexture = 19;
        file.Add(positionNormalTexture);
    }
    file.Add(static_cast<int>(mesh.vertices.size()), CountIndices(mesh), triangleList);
    for (const MeshVertex& v : mesh.vertices) {
        file.Add(v.position, v.normal, v.u, v.v);
        if (hasTangents)
            file.Add(v.tangent, v.binormal);
    }
    WriteLevels(file, mesh);
    file.Close();
}

// Only coverings have levels: what effects draw is drawn whole.
void WriteMesh(ModelWriter& file, const std::string& name, const ModelPart::Covered& covered,
               float scale = 1) {
    const Ball bounds = BallRound(covered.shape);
    const MeshShape mesh = MakeMesh(covered.shape, covered.surface.crease);
    // Through a string_view the letters are compared; two plain pointers would compare addresses.
    const bool isCovering = covered.surface.material == std::string_view("COVERING");
    WriteMesh(file, name, covered.surface,
              isCovering ? WithLevels(mesh, bounds.radius, scale)
                         : LevelledMesh{mesh.vertices, {mesh.triangles}},
              bounds);
}

void WriteVolume(ModelWriter& file, const std::string& name, const Shape& shape) {
    const auto [centre, radius] = BallRound(shape);
    std::vector<N5mVector> points;
    std::vector<std::int16_t> indices;
    for (const Triangle& triangle : shape.triangles)
        for (const Corner& corner : triangle) {
            // Corners at exactly the same position share one point. The search goes through all
            // points each time, which suits volumes of a few triangles.
            const auto known = std::ranges::find(points, corner.position);
            // Taken before push_back, which may move the points and spoil the iterator. For a new
            // point it is the current count, the very index the point is about to get.
            indices.push_back(static_cast<std::int16_t>(known - points.begin()));
            if (known == points.end())
                points.push_back(corner.position);
        }
    file.Open("DUMY", name.c_str(), centre, radius, static_cast<int>(points.size()),
              static_cast<int>(indices.size()));
    for (const N5mVector& point : points)
        file.Add(point);
    for (const std::int16_t index : indices)
        file.Add(index);
    file.Close();
}

void WritePart(ModelWriter& file, const ModelPart& part, const N5mMatrix& parentPlace, bool isRoot) {
    // Brings points from the model's space into the part's: for a part placed at x = 12, a corner
    // at x = 13 moves to 1.
    const N5mMatrix intoPart = Inverse(part.place);
    std::vector<N5mVector> points;
    AddPoints(part, points);
    for (N5mVector& point : points)
        point.TransformPointSelf(intoPart);
    const auto [centre, radius] = BallRound(points);
    // Only a group writes its place, relative to its parent: 12 below a parent at 10 gives 2. The
    // root and a switch write none, so their place has to equal their parent's, which for the root
    // means no shift or turn.
    if (isRoot)
        file.Open("MDLS", part.name.c_str(), centre, radius, 0);
    else if (part.showsOne)
        file.Open("SWCH", part.name.c_str(), centre, radius, 1);
    else
        file.Open("GROP", part.name.c_str(), centre, radius, part.place * Inverse(parentPlace));
    int number = 0;
    // Numbers start at 1, as in hull_1. The length of place.x is the part's scale, which intoPart
    // has just taken out of the shape, so the detail levels are told of it separately.
    for (const auto& [surface, shape] : part.meshes)
        WriteMesh(file, part.name + "_" + std::to_string(++number), {surface, shape.Placed(intoPart)},
                  part.place.x.Length());
    if (!part.volume.triangles.empty())
        WriteVolume(file, part.name + "_volume", part.volume.Placed(intoPart));
    // Written before Close, so that children lie inside their parent's node.
    for (const ModelPart& child : part.parts)
        WritePart(file, child, part.place, false);
    file.Close();
}

} // namespace

N5mMatrix At(float x, float y, float z) {
    N5mMatrix matrix;
    return matrix.TranslationXYZ(x, y, z);
}

ModelPart Mirrored(const ModelPart& part, const std::string& name) {
    ModelPart mirrored{name, {}, {}, part.volume.Mirrored(), part.place};
    // Only the position changes sides, from x = 3 to -3; the axes stay as they were. The copy also
    // leaves showsOne false.
    mirrored.place.t.x = -mirrored.place.t.x;
    for (const auto& [surface, shape] : part.meshes)
        mirrored.meshes.push_back({surface, shape.Mirrored()});
    return mirrored;
}

std::string WriteModel(const ModelPart& root, const ModelView* view) {
    ModelWriter file(ModelWriter::Text);
    WritePart(file, root, {}, true);
    // The root node is closed by now, so the view stands beside it, not inside.
    if (view) {
        N5mMatrix camera;
        N5mMatrix::LookAt(camera, view->eye, view->target, view->up);
        file.Open("VIEW", view->name, camera, view->fieldOfView, 4 / 3.0f, 0.1f, 100.0f).Close();
    }
    return file.Finish();
}

std::string WriteMesh(const std::string& name, const Surface& surface, const LevelledMesh& mesh) {
    std::vector<N5mVector> points;
    for (const MeshVertex& vertex : mesh.vertices)
        points.push_back(vertex.position);
    const Ball bounds = BallRound(points);
    ModelWriter file(ModelWriter::Text);
    file.Open("MDLS", name.c_str(), bounds.centre, bounds.radius, 0);
    WriteMesh(file, name, surface, mesh, bounds);
    file.Close();
    return file.Finish();
}

std::string WriteParts(const std::vector<ModelPart>& parts) {
    std::vector<N5mVector> points;
    for (const ModelPart& part : parts)
        AddPoints(part, points);
    const auto [centre, radius] = BallRound(points);
    ModelWriter file(ModelWriter::Text);
    file.Open("MDLS", "parts", centre, radius, 0);
    // Every part needs at least one mesh, because front is called without a check. No place is
    // written, so shapes stay where the model's space has them. An empty volume still gets its
    // node, with no points.
    for (const ModelPart& part : parts) {
        WriteMesh(file, part.name, part.meshes.front());
        WriteVolume(file, part.name, part.volume);
    }
    file.Close();
    return file.Finish();
}
