#include "app/game_app.h"
#include "effects/screen_effect.h"
#include "engine/gui/system.h"
#include "engine/render/scene_lights.h"
#include "engine/script/vm.h"
#include "interiors/interior.h"
#include "interiors/room.h"
#include "world/interior.h"

#include <algorithm>

// The picture of a room, and what is under the cursor in it.

namespace {

// Drawn after everything else.
bool IsSeeThrough(N5tNode& node) {
    const N5tMaterial* const material = node.GetMaterial();
    const std::string_view name = material ? material->name.View() : std::string_view();
    return std::ranges::any_of(
        std::initializer_list<std::string_view>{"GLASS", "DEFAULT", "COVERING_BUMPTTR"},
        [&](std::string_view part) { return name.find(part) != name.npos; });
}

int DrawByMaterial(N5tNode& node, int code, int pass) {
    N5tMaterial* const material = node.GetMaterial();
    if (!material)
        return 0;
    if (code == 0)
        return static_cast<int>(material->Begin());
    if (code == 1)
        material->EndEffect();
    else
        material->ApplyPass(static_cast<unsigned>(pass), &node);
    return 1;
}

} // namespace

const DrawCallback InteriorRoom::OpaqueMaterialCallback = [](N5tNode& node, int code, int pass) {
    return code == 0 && IsSeeThrough(node) ? 0 : DrawByMaterial(node, code, pass);
};
const DrawCallback InteriorRoom::TransparentMaterialCallback = [](N5tNode& node, int code, int pass) {
    return code == 0 && !IsSeeThrough(node) ? 0 : DrawByMaterial(node, code, pass);
};

namespace {

class RoomFog {
public:
    explicit RoomFog(const dmInteriorRoom* record)
        : on(record && record->Fog) {
        if (!on)
            return;
        const std::uint8_t* colour = record->FogColor;
        DevSetLinearFog(DevMakeColor(colour[0], colour[1], colour[2], 255), record->FogNear, record->FogFar);
        DevSetFogEnabled(1);
    }
    ~RoomFog() {
        if (on)
            DevSetFogEnabled(0);
    }

private:
    const bool on;
};

} // namespace

void InteriorRoom::DrawScene(DWORD flags, DrawExtra extra) {
    if (scene.firstRoot)
        scene.firstRoot->Draw(flags, extra);
}

void InteriorRoom::DrawRoom() {
    const RoomFog fog(interior.GetCurrentRoomRecord());
    const N5mMatrix view = GetViewMatrix();
    DevSetTransform(TransformView, view);
    DevSetTransform(TransformProjection, GetProjection(), 1);
    DevSetTransform(TransformWorld, {});
    DevSetDepthTest(1);
    lights.Apply(view);
    DrawScene(DrawWithCallback, &OpaqueMaterialCallback);
    objects.Draw(0, {});
    lights.Apply(view);
    DrawScene(DrawWithCallback, &TransparentMaterialCallback);
    if (!IsHidden() && game.screenEffect && game.IsDetailEnabled(GameApp::EffectDetail) &&
        game.IsDetailEnabled(GameApp::BloomDetail)) {
        game.screenEffect->strength = look.bloomStrength;
        game.screenEffect->kernel = static_cast<int>(look.bloomKernelSize);
        game.screenEffect->DrawBlur(ScreenEffect::Bloom);
    }
}

void InteriorRoom::RenderAndPick() {
    if (reflections)
        SetEnvironmentTexture(reflections.get());
    DrawRoom();
    if (IsFree() && !game.capturingSavePicture)
        Pick();
    N5mMatrix view, projection;
    DevGetTransform(TransformView, view);
    DevGetTransform(TransformProjection, projection);
    constexpr std::uint32_t roomTasks = 2;
    game.RenderTasks(view, projection, 0, roomTasks);
}

void InteriorRoom::Pick() {
    const DWORD number = picking.Pick(GetProjection(), N5wGetCursorPos(), [&] {
        for (std::size_t i = 0; i < objects.GetCount(); ++i)
            if (objects[i].IsSelectable()) {
                SetPickNumber(static_cast<DWORD>(i) + 1);
                objects[i].DrawPlacedForPicking();
            }
    });
    hovered = number > 0 && number <= objects.GetCount() ? &objects[number - 1] : nullptr;
    if (camera.TakeClick() && hovered)
        PostClick();
}

void InteriorRoom::PostClick() {
    const N5cHandle event = N5cHandle::New<N5cTable>();
    event.Member("type").Set("ObjectClicked");
    event.Member("objectName").Set(hovered.Get()->name);
    game.vm->PostEvent(event);
}
