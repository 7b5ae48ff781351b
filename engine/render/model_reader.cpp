/*
 * Turns the nested chunks of a model file into trees of nodes and bones. Read walks the chunks
 * depth first: ReadChunk lets Make take a chunk's own values and build its object, then reads the
 * inner chunks and hangs their results below it. The methods share one reader and its position, so
 * each must consume the values of its kind completely and in file order. Names, calls and bone
 * links are gathered on the way, and Link joins them once the trees exist.
 */
#include "engine/render/model_reader.h"

#include "engine/render/load_log.h"

#include <cmath>

namespace {

constexpr int deepest = 200; // chunks inside each other: each takes some of the stack

constexpr float radiansPerDegree = 0.017453292f;

} // namespace

// ---- Chains

void NodeChain::Add(std::unique_ptr<N5tNode> node) {
    // InsertAfter brings along the siblings that follow a node, and last would then not be the end
    // of the row. So a node must come here alone.
    if (last)
        node->InsertAfter(last);
    else
        first = node.get();
    last = node.release();
}

void NodeChain::AttachTo(N5tNode& parent) {
    if (first)
        first->AttachTo(&parent);
    // The parent owns the nodes now; a chain that still held them would delete them a second time.
    Release();
}

void NodeChain::Delete(N5tNode* node) {
    while (node) {
        // The destructor detaches the node and its memory is gone afterwards, so the successor is
        // fetched first.
        N5tNode* next = node->next;
        delete node;
        node = next;
    }
}

// ---- Chunks

void ModelReader::Read() {
    ReadChunk(nodes, bones, 0);
    // Comes last because a call or a bone may name something that stands later in the file.
    Link();
}

void ModelReader::ReadChunk(NodeChain& siblings, NodeChain& boneSiblings, int depth) {
    const N5tFile::Chunk chunk = file->ReadChunkHeader();
    if (chunk.kind == 0) {
        std::string message = "Bad NODE sequince";
        if (const N5tNode* before = siblings.Last())
            message += " [NODE: " + std::string(before->name) + "]";
        throw DamagedModel(message + " [POSITION: " + std::to_string(file->Position()) + "]");
    }
    // The outermost chunk has depth 0, so depth 200 still passes and 201 is refused.
    if (depth > deepest)
        throw DamagedModel("Too many nodes inside each other");

    auto [node, bone] = Make(chunk.kind);
    // These chains own the finished inner nodes, so an exception from a later chunk deletes them.
    NodeChain children, childBones;
    // A chunk without a node passes its inner nodes up to its own siblings, and one without a bone
    // does the same with bones. A mesh inside a bone thus lands among the nodes round that bone,
    // and the two kinds of tree stay separate.
    while (!file->IsChunkEnd(chunk))
        ReadChunk(node ? children : siblings, bone ? childBones : boneSiblings, depth + 1);
    if (node) {
        children.AttachTo(*node);
        siblings.Add(std::move(node));
    }
    if (bone) {
        childBones.AttachTo(*bone);
        boneSiblings.Add(std::move(bone));
    }
}

// Neither a node nor a bone for chunks that only hold others.
ModelReader::Made ModelReader::Make(std::uint32_t kind) {
    switch (kind) {
    case N5tFile::HeaderKind:
    case NodeKind("ANIM"):
        return {};
    case NodeKind("VIEW"):
        MakeView();
        return {};
    case NodeKind("BONE"):
        return {nullptr, MakeBone()};
    default:
        return {MakeNode(kind, file->ReadString()), nullptr};
    }
}

// try_emplace keeps the earlier entry, so of two nodes with one name a call reaches the one whose
// chunk began first. Bones share this map.
void ModelReader::Name(N5tNode& node) { named.try_emplace(node.name, &node); }

std::unique_ptr<N5tNode> ModelReader::MakeNode(std::uint32_t kind, const N5String& name) {
    std::unique_ptr<N5tNode> node;
    if (kind == NodeKind("LGHT")) {
        node = MakeLight(name);
    } else if (kind == NodeKind("OBJT") || kind == NodeKind("OBJI") || kind == NodeKind("OBJP") ||
               kind == NodeKind("OBJR")) {
        node = MakeMesh(kind, name);
    } else {
        const N5mVector centre = file->ReadVector();
        const float radius = file->ReadFloat();
        switch (kind) {
        case NodeKind("MDLS"):
            // The number is not kept, but has to be read so that the next read starts in the right
            // place.
            file->ReadInt();
            node = std::make_unique<N5tGrop>(name, centre, radius);
            break;
        case NodeKind("GROP"): {
            auto group = std::make_unique<N5tGrop>(name, centre, radius);
            group->local = file->ReadMatrix();
            node = std::move(group);
            break;
        }
        case NodeKind("SWCH"): {
            auto choice = std::make_unique<N5tSwitch>(name, centre, radius);
            choice->selection = file->ReadInt();
            node = std::move(choice);
            break;
        }
        case NodeKind("CALL"): {
            const N5mMatrix local = file->ReadMatrix();
            auto call = std::make_unique<N5tCall>(name, centre, radius, file->ReadString());
            call->local = local;
            // Its target stays open until Link looks up the name.
            calls.push_back(call.get());
            node = std::move(call);
            break;
        }
        case NodeKind("REFC"): {
            const N5mMatrix local = file->ReadMatrix();
            // Declared one after the other, the two strings are read in file order; as arguments
            // of one call their order would be unspecified.
            const std::string fileName = file->ReadString(), nodeName = file->ReadString();
            auto reference = std::make_unique<N5tRefc>(name, centre, radius, fileName, nodeName, nullptr);
            reference->local = local;
            node = std::move(reference);
            break;
        }
        case NodeKind("GANI"): {
            const N5mMatrix local = file->ReadMatrix();
            // A matrix takes twelve values, so a count of 30 needs 360. ReadCount refuses a file
            // too short for them before the palette is allocated.
            std::vector<N5mMatrix> palette(file->ReadCount(12));
            for (N5mMatrix& matrix : palette)
                matrix = file->ReadMatrix();
            auto skin = std::make_unique<N5tAnimation>(name, centre, radius, local, std::move(palette));
            skins.try_emplace(name, skin.get());
            node = std::move(skin);
            break;
        }
        default:
            node = MakeDummy(name, centre, radius);
        }
    }
    Name(*node);
    return node;
}

std::unique_ptr<N5tNode> ModelReader::MakeLight(const N5String& name) {
    constexpr float reach = 1000;
    D3DLIGHT9 light{};
    const auto vector = [&] {
        const N5mVector read = file->ReadVector();
        return D3DVECTOR{read.x, read.y, read.z};
    };
    light.Type = static_cast<D3DLIGHTTYPE>(file->ReadInt());
    const int on = file->ReadInt();
    // The type decides what the file holds: a point light has a position, a directional one a
    // direction, a spot light both. Fields that are not read stay zero from the initialisation.
    if (light.Type == D3DLIGHT_POINT || light.Type == D3DLIGHT_SPOT)
        light.Position = vector();
    if (light.Type == D3DLIGHT_SPOT || light.Type == D3DLIGHT_DIRECTIONAL)
        light.Direction = vector();
    light.Diffuse = file->ReadColor();
    light.Ambient = file->ReadColor();
    light.Specular = file->ReadColor();
    if (light.Type != D3DLIGHT_DIRECTIONAL) {
        light.Attenuation0 = file->ReadFloat();
        light.Attenuation1 = file->ReadFloat();
        light.Attenuation2 = file->ReadFloat();
        if (light.Type == D3DLIGHT_SPOT) {
            // Direct3D takes the cone angles in radians: 90 degrees in the file become about
            // 1.5708.
            light.Theta = file->ReadFloat() * radiansPerDegree;
            light.Phi = file->ReadFloat() * radiansPerDegree;
            light.Falloff = file->ReadFloat();
        }
        light.Range = file->ReadFloat();
    }
    auto node = std::make_unique<N5tLight>(name, N5mVector(), reach, light);
    node->on = on;
    return node;
}

std::unique_ptr<N5tNode> ModelReader::MakeDummy(const N5String& name, const N5mVector& centre, float radius) {
    const UINT pointCount = file->ReadCount(3), indexCount = file->ReadCount(1, 2);
    std::vector<N5mVector> points(pointCount);
    for (N5mVector& point : points)
        point = file->ReadVector();
    std::vector<N5tDummy::Triangle> triangles(indexCount / 3);
    for (N5tDummy::Triangle& triangle : triangles)
        for (std::uint16_t& index : triangle.points) {
            index = file->ReadShort();
            // With 4 points the indices 0 to 3 pass; with none, any index is refused.
            if (index >= pointCount)
                throw DamagedModel("A collision volume has too few points");
        }
    // Indices beyond the last full triangle are read and dropped: of 8, two triangles take 6 and
    // this loop the other 2, so that the position ends behind the list.
    for (UINT i = indexCount / 3 * 3; i < indexCount; ++i)
        file->ReadShort();
    return std::make_unique<N5tDummy>(name, centre, radius, std::move(triangles), std::move(points));
}

std::unique_ptr<N5skBone> ModelReader::MakeBone() {
    const N5String name = file->ReadString();
    const N5mMatrix local = file->ReadMatrix();
    const UINT count = file->ReadCount(2, 2);
    std::vector<N5String> skinNames;
    std::vector<int> paletteIndices;
    for (UINT i = 0; i < count; ++i) {
        skinNames.emplace_back(file->ReadString());
        paletteIndices.push_back(file->ReadInt());
    }
    auto bone = std::make_unique<N5skBone>(name, local, paletteIndices);
    // Link uses i as the index into the bone's skins, so names and palette indices must keep the
    // same order. The plain pointer stays good when the unique_ptr is moved.
    for (UINT i = 0; i < count; ++i)
        boneLinks.push_back({bone.get(), i, skinNames[i]});
    Name(*bone);
    return bone;
}

void ModelReader::MakeView() {
    auto view = std::make_unique<N5tView>();
    view->name = file->ReadString();
    view->camera = file->ReadMatrix();
    for (float& parameter : view->parameters)
        parameter = file->ReadFloat();
    views.push_back(std::move(view));
}

// ---- Nodes that stand for others, and bones that drive skins

void ModelReader::Link() {
    // A name that leads nowhere is only logged and the link left as it was; loading goes on.
    const auto report = [](const N5String& name) {
        LogText("[LOAD SCENE] Error: Bad Link [COLLED NODE: " + std::string(name) + "]\n");
    };
    for (N5tCall* call : calls) {
        const auto found = named.find(call->targetName);
        if (found != named.end())
            call->target = found->second;
        else
            report(call->targetName);
    }
    for (const auto& [bone, slot, skinName] : boneLinks) {
        N5skBone::DrivenSkin& driven = bone->skins[slot];
        const auto found = skins.find(skinName);
        // A negative index becomes a huge one in the cast and fails the comparison too: for a
        // palette of 30 only 0 to 29 pass.
        if (found != skins.end() &&
            static_cast<std::size_t>(driven.paletteIndex) < found->second->palette.size())
            driven.skin = found->second;
        else
            report(skinName);
    }
}
