/*
 * Draws flares, the lamps of light groups and stars as sprites that add their light, each dimmed
 * by its state on the graphics card. SetCamera begins a frame and fills the shared block of shader
 * registers. Accumulate may then run more than once: it draws dots into the Now target while it
 * reads the Before one. Finish makes the last test and copies the lamps' dots from Now to Before
 * for the next frame. Render calls Finish itself if that has not happened yet, then shows the
 * sprites. RenderStars does without states and uses the depth test directly.
 */
#include "effects/drawing.h"
#include "effects/screen_region.h"
#include "effects/smoke_veil.h"
#include "engine/core/ini_cache.h"
#include "engine/render/device_objects.h"
#include "engine/render/render_target_scope.h"
#include "engine/render/render_targets.h"
#include "engine/render/shader_pair.h"
#include "engine/render/state_scope.h"
#include "engine/render/static_buffers.h"
#include "engine/render/texture_holder.h"
#include "engine/render/texture_loading.h"
#include "planets/globe.h"
#include "universe/flare_stars.h"
#include "universe/light_groups.h"

#include <algorithm>
#include <bit>
#include <sstream>
#include <utility>

// Every point keeps a state on the graphics card, which says how much of it is seen: a dot at the point's own
// place in a picture as large as the screen. The first test against the depths draws what is seen, and later
// ones what is hidden by now. The lamps of objects come and go softly: they read what they were in the last
// frame from a copy, which is made when all tests are over.

namespace {

// A batch fills registers 29 to 95 with its points: 29 + 67 = 96, the number of constants that a
// vs_1_1 shader can count on.
constexpr unsigned BatchSize = 67; // points that one draw takes
constexpr unsigned FlareCapacity = 256;
// The block covers registers 0 to 28, and a batch of points follows from 29. Effects begin at 9,
// which leaves room for 20 of them before the points.
enum FirstRegister : UINT { Matrix = 0, FadeRegister = 8, EffectRegister = 9, PointRegister = 29 };
enum State : UINT { Before, Now };
constexpr float Step = 0.1f; // by which a state changes in a frame
constexpr float Gone = -2;   // at once
constexpr DWORD DotSize = 5; // pixels

constexpr D3DVERTEXELEMENT9 DotLayout[] = {{0, 0, D3DDECLTYPE_D3DCOLOR, 0, D3DDECLUSAGE_COLOR, 0},
                                           D3DDECL_END()};
constexpr D3DVERTEXELEMENT9 SpriteLayout[] = {{0, 0, D3DDECLTYPE_D3DCOLOR, 0, D3DDECLUSAGE_COLOR, 0},
                                              {0, 4, D3DDECLTYPE_D3DCOLOR, 0, D3DDECLUSAGE_COLOR, 1},
                                              D3DDECL_END()};

void SetRegisters(UINT first, const Register* registers, unsigned count) {
    DevSetVertexShaderConstants(first, registers->data(), count);
}

// The fourth number of a point is no coordinate here: 1 takes its place, so that the matrix can
// also move the point. An empty list gives false.
bool IsAnyInPicture(const Register* toScreen, const Register* points, std::size_t count) {
    return std::any_of(points, points + count, [&](const Register& point) {
        return IsInPicture(toScreen, {point[0], point[1], point[2], 1});
    });
}

class Flares : public FlareManager, public DeviceObjects {
public:
    // Effects are read before the stars, which look up theirs in the filled list.
    Flares(const std::string& path, const char* effectSection, const char* starSection) {
        const DeviceScope scope("Flare");
        const auto read = [&](const char* key) { return IniGetText(path, effectSection, key, ""); };
        ReadEffects(path, effectSection);
        const std::string clear = read("LFE_CLEAR"), accumulate = read("LFE_ACCUMULATE"),
                          blend = read("LFE_BLEND");
        const auto load = [](const std::string& vertex, const std::string& pixel, const auto* layout) {
            return ShaderPair::FromFiles(vertex.c_str(), pixel.c_str(), layout);
        };
        flaresClear = load(read("FLARES_CLEAR"), clear, DotLayout);
        flaresAccumulate = load("vsh\\flares_accumulate.vsh", accumulate, DotLayout);
        flaresBlend = load(read("FLARES_BLEND"), blend, SpriteLayout);
        picture.reset(LoadTextureFileAs(read("IMAGE").c_str(), ImageARGB32, 1));
        allSeen = MakePlainTexture(0xFFFFFFFF);
        stars.Read(path, effectSection, starSection, effects);
        MakeIndexStreams();
        Flares::RestoreDeviceObjects();
    }

    // The states are as large as the screen.
    void ReleaseDeviceObjects() override { states.reset(); }
    // New targets hold undefined content, and the first tests read Before ahead of any copy into
    // it. Both are cleared so that nothing counts as seen yet.
    void RestoreDeviceObjects() override {
        const DeviceScope scope("Flare");
        UINT width = 0, height = 0;
        DevGetBackBufferSize(width, height);
        states.reset(AcquireRenderTargets(width, height, TextureR5G6B5, 2, 0));
        for (IDirect3DTexture9* texture : {states->Own(Before), states->Own(Now)}) {
            const RenderTargetScope target(*texture);
            DevClear(ClearTarget, 0);
        }
    }

    // ---- A frame

    void SetCamera(const N5mMatrix& view, const N5mMatrix& projection, bool seesSky) override {
        // Registers 0 to 3 take the camera's matrix for stars and flares. Groups bring matrices of
        // their own.
        const auto clip = PackClipMatrix(view, projection);
        std::copy(clip.begin(), clip.end(), block.begin());
        block[5][2] = projection.t.z;
        // These are the third parts of the axes: their dot product with a direction tells how far
        // it goes along the eye's z. Step rides in the fourth place.
        block[7] = {view.x.z, view.y.z, view.z.z, Step};
        toEye = view;
        // From here the next Accumulate counts as the first test again. The flares themselves stay
        // until ResetFlares.
        isTested = isFinished = isFinishedAgain = false;
        showsStars = seesSky;
    }

    void Accumulate(const N5mMatrix& projection) override {
        // Set even when the call returns early below: a test that found no dots still counts, and
        // Finish sees that this frame was begun.
        const bool wasTested = std::exchange(isTested, true);
        // Another target costs time, and a software renderer makes two pictures of one.
        if (!HasDots() || IsSmallPicture())
            return;
        StateScope device;
        SetDotStates(device);
        const RenderTargetScope target(*states->Own(Now));
        SetRegisters(0, block.data(), PointRegister);
        SetPixelRegister(0, 0);
        // Direct3D 9 can't read a texture while it draws into it, so the states of the last frame
        // come from the other one.
        DevSetTexture(states->Own(Before), 0);
        // GREATER lets a dot pass only where something nearer has been drawn, so a later test
        // leaves the dots of visible points as they are.
        if (wasTested)
            device.Render(D3DRS_ZFUNC, D3DCMP_GREATER);
        // Stars go first: they need the camera's matrix in registers 0 to 3, where each group then
        // puts its own.
        if (showsStars)
            stars.DrawDots(wasTested);
        if (flaresAccumulate)
            for (const auto& group : groups)
                if (HasDots(*group)) {
                    AccumulateGroup(*group);
                    AddLamps(*group);
                }
        TestFlashes(projection);
        ShaderPair::Unbind();
        DevSetTexture(nullptr, 0);
    }

    void Finish(const N5mMatrix& projection) override {
        // Taken before Accumulate sets it: true only if a test ran earlier in this frame.
        const bool isWholeFrame = isTested;
        isFinishedAgain = std::exchange(isFinished, true);
        Accumulate(projection);
        // Without an earlier test the copy is put off, and newLamps keeps its lamps for a Finish
        // that follows one.
        if (!isWholeFrame)
            return;
        const auto& [width, height] = std::pair{states->entry->width, states->entry->height};
        // The region is emptied whether or not it covers pixels, so that the next tests collect
        // afresh. The size goes along because a dot reaches beyond the pixel of its lamp.
        if (const auto part = std::exchange(newLamps, {}).GetPixels(width, height, DotSize))
            CopyTexture(*states->Own(Now), *states->Own(Before), &*part);
    }

    // Flares are placed with the matrices of this call and groups with those from SetGroupMatrix,
    // but stars keep the ones from SetCamera. Depth is off because the states already tell what is
    // hidden.
    void Render(const N5mMatrix& view, const N5mMatrix& projection, float brightness) override {
        if (!isFinished)
            Finish(projection);
        const auto clip = PackClipMatrix(view, projection);
        ShowSprites(StateScope::DepthOff, states->Own(Now), [&] {
            DrawStars(brightness);
            DrawFlares(clip, view);
            DrawGroups();
        });
    }

    // States that were tested just now would have to be waited for.
    void RenderStars(const N5mMatrix& view, const N5mMatrix& projection, float brightness) override {
        // This replaces the camera of the frame and drops the marks of its tests, so the next
        // Accumulate is a first one.
        SetCamera(view, projection, true);
        ShowSprites(StateScope::DepthTested, allSeen.get(), [&] { DrawStars(brightness); });
    }

    // ---- Points

    unsigned AddFlare(const LightPoint& point) override {
        // A full list takes no more points and answers 0. Otherwise the answer is the place in the
        // list: the 256th flare gets 255.
        if (flares.size() >= FlareCapacity)
            return 0;
        flares.push_back(PackLight(point));
        return static_cast<unsigned>(flares.size() - 1);
    }
    void ResetFlares() override {
        flares.clear();
        // Goes back together with the list. TestFlashes subtracts it from the list's size, and a
        // count left too large would wrap around.
        testedFlares = 0;
    }

    // Groups are held by pointer, so the address given out stays good while the list grows, until
    // DestroyLightGroup.
    LightGroup* CreateLightGroup(unsigned, bool visible) override {
        groups.push_back(std::make_unique<LightGroup>());
        ShowGroup(groups.back().get(), visible);
        return groups.back().get();
    }
    // The handles of its lights lead to the group through their own pointer, so none of them may
    // be used after this.
    void DestroyLightGroup(LightGroup* group) override {
        std::erase_if(groups, [&](const auto& other) { return other.get() == group; });
    }
    LightHandle* AddLight(LightGroup* group, const LightPoint& point, bool enabled) override {
        return group->Add(point, enabled);
    }
    void SetLight(LightHandle* light, const LightPoint& point) override { light->group->Set(*light, point); }
    bool EnableLight(LightHandle* light, bool on) override { return light->group->Enable(*light, on); }

    // Replaces all bits, Accumulated too: a group that is shown again, even if it was visible
    // already, is new to the next test. The old bits are returned.
    int ShowGroup(LightGroup* group, bool visible) override {
        return std::exchange(group->visible, visible ? LightGroup::Shown : 0);
    }
    void ShowAllGroups(bool visible) override {
        for (const auto& group : groups)
            ShowGroup(group.get(), visible);
    }
    // The matrix leads from the group's own space to the eye. Multiplied with a point and 1, the
    // fade gives 4 - 0.001 * z, with z along the eye's axis: 3 at 1000 and 0 at 4000. DrawFlares
    // starts from 2 and so reaches 0 at 2000.
    void SetGroupMatrix(LightGroup* group, const N5mMatrix& matrix, const N5mMatrix& projection) override {
        group->matrix = PackClipMatrix(matrix, projection);
        group->toEye = matrix;
        group->fade = {-0.001f * matrix.x.z, -0.001f * matrix.y.z, -0.001f * matrix.z.z,
                       4 - 0.001f * matrix.t.z};
    }

private:
    // Of a saved game. Its depths are only those of a corner of the frame: all is seen as it was there.
    bool IsSmallPicture() const { return GetPictureSize().width < states->entry->width; }

    // ---- What the settings say

    void ReadEffects(const std::string& path, const char* section) {
        // Ends at the first missing number, so the place in the list is the number in the
        // settings: EFFECT3 becomes effects[3] and goes to register 12. Effects after a gap are
        // not read.
        for (int i = 0; i < EffectCapacity; ++i) {
            const std::string text = IniGetText(path, section, "EFFECT" + std::to_string(i), "NONE");
            if (text == "NONE")
                break;
            FlareEffect effect;
            std::istringstream words(text);
            words >> effect.halfWidth >> effect.halfHeight >> effect.left >> effect.top >> effect.right >>
                effect.bottom;
            effects.push_back(effect);
            block[EffectRegister + static_cast<UINT>(i)] = effect.Pack();
        }
    }

    // The shaders find a point by the number that a vertex holds in its blue.
    void MakeIndexStreams() {
        // Red and green of the place tell the corner. Its blue is 0 in the table and takes the
        // number of the point.
        struct Corner {
            D3DCOLOR place, edges;
        };
        // Two triangles with a common side. In the edges, the red of the place decides which one
        // of red and green is set, and its green which one of blue and alpha: 0x00FFFF00 goes with
        // green and alpha, 0x00000000 with red and blue.
        constexpr Corner corners[6] = {{0x00FF0000, 0x0000FFFF}, {0x00FFFF00, 0xFF00FF00},
                                       {0x0000FF00, 0xFFFF0000}, {0x00000000, 0x00FF00FF},
                                       {0x00FF0000, 0x0000FFFF}, {0x0000FF00, 0xFFFF0000}};
        // Each number stands here twice: vertices 0 to 66 have no alpha, 67 to 133 have it in
        // full. A draw chooses the half by its first vertex, 0 or BatchSize.
        std::vector<D3DCOLOR> dotColours;
        for (const D3DCOLOR flag : {0u, 0xFF000000u})
            for (unsigned i = 0; i < BatchSize; ++i)
                dotColours.push_back(flag | i);
        std::vector<Corner> spriteColours;
        for (unsigned i = 0; i < BatchSize; ++i)
            for (const Corner& corner : corners)
                spriteColours.push_back({corner.place | i, corner.edges});
        dots = MakeVertexBuffer(dotColours);
        sprites = MakeVertexBuffer(spriteColours);
    }

    // ---- States

    static bool HasDots(const LightGroup& group) {
        return group.IsShown() && IsAnyInPicture(group.matrix.data(), group.Points().data(), group.active);
    }
    // Spares Accumulate the change of target when no point lies in the picture.
    bool HasDots() const {
        return (showsStars && stars.IsAnyInPicture(block.data())) ||
               IsAnyInPicture(block.data(), flares.data(), flares.size()) ||
               std::ranges::any_of(groups, [](const auto& group) { return HasDots(*group); });
    }

    void AddLamps(const LightGroup& group) {
        // The group's matrix is packed for shaders, with one register for each coordinate of the
        // result. D3DMATRIX wants it the other way, so its first row gathers the first number of
        // each register.
        const auto& [x, y, z, w] = group.matrix;
        const D3DMATRIX toScreen{{{x[0], y[0], z[0], w[0], x[1], y[1], z[1], w[1], x[2], y[2], z[2], w[2],
                                   x[3], y[3], z[3], w[3]}}};
        for (unsigned i = 0; i < group.active; ++i) {
            const Register& lamp = group.Points()[i];
            if (IsInPicture(group.matrix.data(), {lamp[0], lamp[1], lamp[2], 1}))
                newLamps.Add({lamp[0], lamp[1], lamp[2]}, toScreen);
        }
    }

    // Those that were tested before may only be hidden by now.
    void TestFlashes(N5mMatrix projection) {
        if (flares.empty())
            return;
        // In a perspective projection the depth is a + b / z, with b in t.z. To multiply b by 1.05
        // is the same as to divide z by 1.05: a flare at 105 is tested as if it were at 100.
        constexpr float farther = 1.05f; // than what hides them: they may stand inside of who carries them
        projection.t.z *= farther;
        const Register depth = PackClipMatrix(toEye, projection)[2];
        // Groups have left their matrix in registers 0 to 3, so the camera's is put back. Register
        // 2, which yields the depth, must be replaced after that, or the block would undo it.
        SetRegisters(0, block.data(), PointRegister);
        SetRegisters(2, &depth, 1);
        DevGetDevice()->SetStreamSource(0, dots.get(), 0, sizeof(D3DCOLOR));
        StateScope device;
        // These already have a state from an earlier test of the frame. Where something hides them
        // by now they vanish at once, not in steps like lamps.
        if (flaresAccumulate && testedFlares > 0) {
            flaresAccumulate.Bind();
            SetPixelRegister(Gone, Gone);
            device.Render(D3DRS_ZFUNC, D3DCMP_GREATER);
            ForEachBatch(flares.data(), testedFlares,
                         [](unsigned count) { DevDrawPrimitive(D3DPT_POINTLIST, BatchSize, count); });
        }
        flaresClear.Bind();
        device.Render(D3DRS_ZFUNC, D3DCMP_LESSEQUAL);
        const auto count = static_cast<unsigned>(flares.size());
        // The rest are new: with 10 tested and 13 in the list, this begins at the eleventh and
        // draws 3. Blending is off, so a dot of the second draw overwrites that of the first where
        // it passes the depth test.
        ForEachBatch(flares.data() + testedFlares, count - testedFlares, [](unsigned batch) {
            DevDrawPrimitive(D3DPT_POINTLIST, 0, batch);
            DevDrawPrimitive(D3DPT_POINTLIST, BatchSize, batch);
        });
        testedFlares = count;
    }

    static void SetDotStates(StateScope& device) {
        device.SetDepth(StateScope::DepthTested);
        device.Render(D3DRS_ALPHABLENDENABLE, 0);
        device.Render(D3DRS_FOGENABLE, 0);
        device.Render(D3DRS_POINTSPRITEENABLE, 0);
        device.Render(D3DRS_POINTSCALEENABLE, 0);
        // Direct3D wants the bits of a float in this DWORD: 5 becomes 0x40A00000. A plain 5 would
        // be read as a size of almost 0.
        device.Render(D3DRS_POINTSIZE, std::bit_cast<DWORD>(float{DotSize}));
        // Point filtering reads a single texel, so states that lie side by side don't mix.
        device.Filter(0, D3DTEXF_POINT, D3DTEXF_NONE);
        device.Clamp(0);
    }

    template <class Draw>
    static void ForEachBatch(const Register* points, unsigned count, Draw draw) {
        // 150 points make batches of 67, 67 and 16. Each overwrites the registers from 29 on, so
        // the numbers in the vertices begin at 0 again and one short stream serves any count.
        for (unsigned start = 0; start < count; start += BatchSize) {
            const unsigned batch = std::min(count - start, BatchSize);
            SetRegisters(PointRegister, points + start, batch);
            draw(batch);
        }
    }

    // Whole when it is new in this frame, later only where something hides it by now.
    void AccumulateGroup(LightGroup& group) const {
        flaresAccumulate.Bind();
        DevGetDevice()->SetStreamSource(0, dots.get(), 0, sizeof(D3DCOLOR));
        SetRegisters(Matrix, group.matrix.data(), 4);
        // The mark is set here and dropped by ShowGroup, so that a group is new for one test after
        // it was shown.
        const bool isNew = !(group.visible & LightGroup::Accumulated);
        group.visible |= LightGroup::Accumulated;
        StateScope device;
        device.Render(D3DRS_ZFUNC, isNew ? D3DCMP_LESSEQUAL : D3DCMP_GREATER);
        // Beside the one that the vertices bring. What a later test reads has risen again: it can't sink.
        const float rise = isNew ? 1 : isFinishedAgain ? Gone : -2 * Step;
        // For a group that isn't new, -2 * 0.1 = -0.2 and the Step of 0.1 from the vertices
        // together take 0.1 away. A second Finish in the same frame uses -2 instead, which leaves
        // nothing.
        ForEachBatch(group.Points().data(), group.active, [&](unsigned count) {
            // A new group first gets dots of 0 from the half without alpha, and the others are
            // drawn over them. Later tests skip this, as it is meant to start a state.
            if (isNew) {
                SetPixelRegister(0, 0);
                DevDrawPrimitive(D3DPT_POINTLIST, 0, count);
            }
            SetPixelRegister(rise, rise);
            DevDrawPrimitive(D3DPT_POINTLIST, BatchSize, count);
        });
    }

    // ---- Sprites

    template <class Draw>
    void ShowSprites(StateScope::Depth depth, IDirect3DTexture9* seen, const Draw& draw) const {
        StateScope device;
        device.SetDepth(depth);
        // Light is only added, so the order of the sprites doesn't change the result.
        device.Blend(D3DBLEND_ONE, D3DBLEND_ONE);
        device.Render(D3DRS_CULLMODE, D3DCULL_NONE);
        device.Render(D3DRS_FOGENABLE, 0);
        device.Filter(0, D3DTEXF_POINT, D3DTEXF_NONE);
        device.Clamp(0);
        device.Clamp(1);
        DevSetTexture(seen, 0);
        DevSetTexture(picture.get(), 1);
        draw();
        ShaderPair::Unbind();
        // The states become a render target again in the next frame and must not stay bound as a
        // texture.
        DevSetTexture(nullptr, 0);
        DevSetTexture(nullptr, 1);
    }

    void DrawStars(float brightness) const {
        if (!showsStars)
            return;
        SetRegisters(0, block.data(), PointRegister);
        stars.DrawSprites(toEye, brightness);
    }

    void DrawFlares(const std::array<Register, 4>& clip, const N5mMatrix& view) const {
        // Goes on without flares if there are groups: DrawGroups binds no shader itself and relies
        // on the one bound here and on the block's registers. It therefore has to come after this
        // method.
        if (!flaresBlend || (flares.empty() && groups.empty()))
            return;
        flaresBlend.Bind();
        SetRegisters(0, block.data(), PointRegister);
        const Register fade{-0.001f * view.x.z, -0.001f * view.y.z, -0.001f * view.z.z,
                            2 - 0.001f * view.t.z};
        DrawSprites(view, clip, fade, flares.data(), flares.size());
    }

    void DrawGroups() const {
        for (const auto& group : groups)
            if (flaresBlend && group->visible)
                DrawSprites(group->toEye, group->matrix, group->fade, group->Points().data(), group->active);
    }

    void DrawSprites(const N5mMatrix& view, const std::array<Register, 4>& clip, const Register& fade,
                     const Register* points, std::size_t count) const {
        SetRegisters(Matrix, clip.data(), 4);
        SetRegisters(FadeRegister, &fade, 1);
        DevGetDevice()->SetStreamSource(0, sprites.get(), 0, 2 * sizeof(D3DCOLOR));
        // One value for each point, found from its place before the eye.
        std::vector<float> clear(count);
        std::transform(points, points + count, clear.begin(), [&](const Register& point) {
            N5mVector lamp{point[0], point[1], point[2]};
            return SmokeVeil::GetClearBefore(lamp.TransformPointSelf(view));
        });
        // A draw has one value for its pixel shader, so neighbours of like clearness go together:
        // 1, 1, 0.5 makes a run of two and a run of one.
        ForEachAlike(clear, [&](unsigned from, unsigned alike) {
            SetPixelRegister(0, clear[from]);
            ForEachBatch(points + from, alike,
                         [](unsigned batch) { DevDrawPrimitive(D3DPT_TRIANGLELIST, 0, 2 * batch); });
        });
    }

    // The set comes from AcquireRenderTargets and goes back through its counterpart, not through
    // delete.
    struct ReleaseSet {
        void operator()(RenderTargetSet* set) const { ReleaseRenderTargets(set); }
    };

    std::unique_ptr<RenderTargetSet, ReleaseSet> states;
    bool isTested = false; // against some of this frame's depths
    ScreenRegion newLamps; // which the copy lacks
    bool showsStars = false, isFinished = false, isFinishedAgain = false;
    // SetCamera fills registers 0 to 3 and 7 and the third part of 5, ReadEffects those from 9 on.
    // Register 8 stays 0 here: DrawSprites sends the fade after the block, which would otherwise
    // overwrite it.
    std::array<Register, PointRegister> block{
        {{}, {}, {}, {}, {1, 0, -1, 2}, {0.00001f, 10, 3, 5}, {0.5f, -0.5f, 0, 256}}};
    ShaderPair flaresClear, flaresAccumulate, flaresBlend;
    TextureHolder picture, allSeen; // the second one is like states of points that nothing hides
    VertexBufferHolder dots, sprites;
    FlareStars stars;
    N5mMatrix toEye;
    std::vector<FlareEffect> effects;
    std::vector<Register> flares; // of this frame
    unsigned testedFlares = 0;    // the first ones of them
    std::vector<std::unique_ptr<LightGroup>> groups;
};

} // namespace

std::unique_ptr<FlareManager> MakeFlareManager(const std::string& settingsPath, const char* effects,
                                               const char* stars) {
    return std::make_unique<Flares>(settingsPath, effects, stars);
}
