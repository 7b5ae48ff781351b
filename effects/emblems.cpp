/*
 * Shows chosen pictures on named planes of a model by swapping them into the planes' materials
 * just while it is drawn. BuildNodes must come first, as it finds the planes and sorts them into
 * rows and columns. SetEmblem then loads ready pictures for one place, while BuildEmblem composes
 * them from cells in a render target. PrepareNodes and RestoreNodes go around drawing, in pairs
 * and with the same withStars. Rows of stars get a node of their own, which shifts the texture to
 * show a part.
 */
#include "effects/emblems.h"

#include "effects/kept_states.h"
#include "engine/render/render_target_scope.h"

#include <mutex>
#include <numeric>

namespace {

// Indexed by Row, so the order must be the same.
constexpr const char* Planes[Emblems::RowCount] = {"InSignPlane", "StarsPlane", "NumberPlane"};
constexpr UINT CellSize = 32, CellCount = 4; // of a composed picture

std::mutex treeLock; // models are shared, and several loaders may look for planes

// Stands above the mesh of a row of stars and shows a part of it.
class EmblemNode final : public N5tNode {
public:
    static constexpr std::uint32_t Kind = NodeKind("EMBL");

    explicit EmblemNode(const N5tNode& plane)
        : N5tNode(Kind, plane.name, plane.centre, plane.radius) {}

    void Draw(DWORD flags, DrawExtra) override {
        const N5tMaterial* material = firstChild ? firstChild->GetMaterial() : nullptr;
        const bool isPainted = !(flags & DrawWithCallback); // not in a shadow, for instance
        // Nothing is drawn for a part of 0, nor for a material without exactly one texture, as
        // DrawPart shifts only stage 0.
        if (!enabled || !isPainted || !material || material->textureCount != 1 || part <= 0)
            return;
        const DrawCallback callback = [this](N5tNode& node, int code, int pass) {
            return DrawPart(node, code, pass);
        };
        DrawChildren(flags | DrawWithCallback, &callback);
    }

    float part = 1;

private:
    int DrawPart(N5tNode& node, int code, int pass) const {
        N5tMaterial* material = node.GetMaterial();
        if (!material)
            return 0;
        IDirect3DDevice9& device = *DevGetDevice();
        if (code == 0)
            return int(material->Begin(static_cast<N5tObject&>(node).mesh.vertexFormat));
        if (code == 1) {
            material->EndEffect();
            device.SetSamplerState(0, D3DSAMP_ADDRESSU, D3DTADDRESS_WRAP);
            device.SetSamplerState(0, D3DSAMP_ADDRESSV, D3DTADDRESS_WRAP);
            DevEnableTextureTransform(false, 0);
            return 0;
        }
        // The material goes first, since what it sets could replace the shift and the clamping
        // below.
        material->ApplyPass(unsigned(pass), &node);
        DevEnableTextureTransform(true, 0);
        // For a part of 0.4, U from 0 to 0.4 reads the texture from 0.6 to 1; beyond that,
        // clamping repeats the last column.
        DevSetTransform(TransformTexture0, {{1, 0, 0}, {0, 1, 0}, {1 - part, 0, 1}, {}});
        device.SetSamplerState(0, D3DSAMP_ADDRESSU, D3DTADDRESS_CLAMP);
        device.SetSamplerState(0, D3DSAMP_ADDRESSV, D3DTADDRESS_WRAP);
        return 0;
    }
};

N5tNode* InsertEmblemNode(N5tNode* plane) {
    if (!plane)
        return nullptr;
    // A shared model may have the node from an earlier call; then that one is returned and the
    // tree stays as it is.
    N5tNode* below = plane->firstChild;
    if (below && below->kind == EmblemNode::Kind)
        return below;
    auto* node = new EmblemNode(*plane);
    if (below)
        below->AttachTo(node);
    node->AttachTo(plane);
    return node;
}

// The mesh hangs below the plane; for stars that is below the inserted node, which the entry holds
// instead of the plane.
N5tMaterial* MaterialOf(N5tNode* plane) {
    return plane && plane->firstChild ? plane->firstChild->GetMaterial() : nullptr;
}

// Cells side by side in the middle. Targets have their first row above, pictures from files below.
RenderTargetSet* Compose(const std::vector<IDirect3DTexture9*>& pictures, const std::vector<float>& widths,
                         DWORD background) {
    // Four cells of 32 pixels make it 128 by 32. Whoever gets the set must give it back by
    // ReleaseRenderTargets.
    RenderTargetSet* target = AcquireRenderTargets(CellSize * CellCount, CellSize, TextureA8R8G8B8, 1, 0);
    if (!target)
        return nullptr;
    const MeshData& plane = GetSharedMesh(
        {"EmblemPlane", VertexPosition | VertexTexture1, 20, D3DPT_TRIANGLESTRIP, 2, 2,
         [] { return std::vector<float>{-1, -1, 0, 0, 0, 1, -1, 0, 1, 0, -1, 1, 0, 0, 1, 1, 1, 0, 1, 1}; }});
    const KeptStates kept;
    const RenderTargetScope scope(*target->Own(0));
    DevClear(ClearTarget, background);
    DevApplyStagePreset(12);
    DevEnableTextureTransform(false, 0);
    DevSetDepthTest(0);
    DevSetRenderState(StateLighting, 0);
    DevSetRenderState(StateCull, 1);
    DevGetDevice()->SetRenderState(D3DRS_ALPHABLENDENABLE, 0);
    DevGetDevice()->SetRenderState(D3DRS_FOGENABLE, 0);
    DevGetDevice()->SetPixelShader(nullptr);
    DevGetDevice()->SetSamplerState(0, D3DSAMP_ADDRESSU, D3DTADDRESS_CLAMP);
    DevGetDevice()->SetSamplerState(0, D3DSAMP_ADDRESSV, D3DTADDRESS_CLAMP);
    DevSetTransform(TransformView, {});
    DevSetTransform(TransformProjection, {});
    // The target is 2 wide, so a cell is 0.5, and the row is centred: two cells of width 1 begin
    // at -0.5 and 0.
    float left = -std::accumulate(widths.begin(), widths.end(), 0.0f) / CellCount;
    for (std::size_t i = 0; i < pictures.size(); ++i) {
        DevSetTexture(pictures[i], 0);
        // The matrix turns Y over, because the plane has the texture's V of 0 at its lower edge.
        DevSetTransform(TransformWorld, {{0.25f, 0, 0}, {0, -1, 0}, {0, 0, 1}, {left + 0.25f, 0, 0}});
        DevDrawVertexBuffer(plane.vertices.get(), plane.stride, plane.vertexFormat, D3DPT_TRIANGLESTRIP, 0,
                            2);
        // The width only moves the next cell: after 0.5 it starts 16 pixels on and covers the rest
        // of this one, which is still drawn 32 wide.
        left += widths[i] * 2 / CellCount;
    }
    return target;
}

} // namespace

// ---- Planes

void Emblems::BuildNodes(N5tNode& model) {
    const std::lock_guard guard(treeLock);
    for (int row = 0; row < RowCount; ++row)
        for (unsigned column = 1;; ++column) {
            Entry entry;
            for (unsigned side = 0; side < 2; ++side) {
                // Names run like StarsPlane_0_1: the side, then the column from 1, which is kept
                // at index 0.
                N5tNode* plane =
                    model.FindByName(N5String::Format("%s_%u_%u", Planes[row], side, column).CharPtr());
                entry.sides[side] = row == Stars ? InsertEmblemNode(plane) : plane;
            }
            // One side is enough for a place; the first number with neither ends the row, so later
            // ones aren't looked for.
            if (!entry.sides[0] && !entry.sides[1])
                break;
            rows[std::size_t(row)].push_back(entry);
        }
}

Emblems::Entry* Emblems::Find(Row row, unsigned column) {
    return column < rows[row].size() ? &rows[row][column] : nullptr;
}

// ---- Pictures

void Emblems::Release(Entry& entry) {
    // Null stays behind in the entry, so that nothing is given back twice.
    for (IDirect3DTexture9*& picture : entry.pictures)
        textures.ReleaseTexture(std::exchange(picture, nullptr));
    for (RenderTargetSet*& target : entry.composed)
        ReleaseRenderTargets(std::exchange(target, nullptr));
}

void Emblems::ReleaseEmblem(Row row, unsigned column) {
    if (Entry* entry = Find(row, column))
        Release(*entry);
}

void Emblems::Clear() {
    for (std::vector<Entry>& row : rows) {
        // The entries hold plain pointers, so the pictures must go back before the entries do.
        for (Entry& entry : row)
            Release(entry);
        row.clear();
    }
}

void Emblems::SetEmblem(Row row, unsigned column, float part, const std::string& picture,
                        const std::string& second) {
    Entry* entry = Find(row, column);
    if (!entry)
        return;
    const DeviceScope scope("Emblems");
    Release(*entry);
    entry->part = part;
    entry->pictures[0] = textures.AcquireTexture(picture.c_str());
    if (!second.empty())
        entry->pictures[1] = textures.AcquireTexture(second.c_str());
}

void Emblems::BuildEmblem(Row row, unsigned column, const std::vector<std::string>& pictures,
                          const std::vector<std::string>& seconds, const std::vector<float>& widths) {
    Entry* entry = Find(row, column);
    if (!entry)
        return;
    const DeviceScope scope("Emblems");
    Release(*entry);
    entry->part = 0;
    std::vector<float> cells = widths;
    // Missing widths become 1 and extra ones go, as Compose reads one for each picture.
    cells.resize(pictures.size(), 1);
    const auto load = [&](std::vector<std::string> names) {
        // Both layers get the same number of cells, so that they line up; missing names are empty
        // and load as null.
        names.resize(pictures.size());
        std::vector<IDirect3DTexture9*> loaded;
        for (const std::string& name : names)
            loaded.push_back(LoadEffectTexture(name.c_str()));
        return loaded;
    };
    entry->composed[0] = Compose(load(pictures), cells, 0);
    entry->composed[1] = Compose(load(seconds), cells, DevMakeColor(127, 127, 127, 0));
}

// ---- Around drawing

template <class Work>
void Emblems::ForEach(bool withStars, Work work) {
    for (const Row row : {InSigns, Stars, Numbers})
        if (row != Stars || withStars)
            for (Entry& entry : rows[row])
                work(entry);
}

void Emblems::PrepareNodes(bool withStars) {
    ForEach(withStars, [](Entry& entry) {
        for (std::size_t side = 0; side < entry.sides.size(); ++side) {
            N5tNode* plane = entry.sides[side];
            if (!plane)
                continue;
            // A plane without a picture is hidden, and its material isn't touched.
            plane->enabled = entry.Picture(0) != nullptr;
            if (auto* stars = dynamic_cast<EmblemNode*>(plane))
                stars->part = entry.part;
            N5tMaterial* material = plane->enabled ? MaterialOf(plane) : nullptr;
            for (std::size_t layer = 0; material && layer < 2 && layer < material->textureCount; ++layer)
                entry.saved[2 * side + layer] =
                    std::exchange(material->textures[layer], entry.Picture(layer));
        }
    });
}

void Emblems::RestoreNodes(bool withStars) {
    ForEach(withStars, [](Entry& entry) {
        for (std::size_t side = 0; side < entry.sides.size(); ++side) {
            N5tNode* plane = entry.sides[side];
            // Here enabled still tells whether PrepareNodes swapped the textures, so it must be
            // read before it is set to 1 below, and nothing may change it between the two calls.
            N5tMaterial* material = plane && plane->enabled ? MaterialOf(plane) : nullptr;
            for (std::size_t layer = 0; material && layer < 2 && layer < material->textureCount; ++layer)
                material->textures[layer] = std::exchange(entry.saved[2 * side + layer], nullptr);
            if (plane)
                plane->enabled = 1;
        }
    });
}
