#include "interiors/room.h"

#include "app/game_app.h"
#include "engine/gui/system.h"
#include "engine/render/texture_loading.h"
#include "engine/script/vm.h"
#include "interiors/interior.h"
#include "world/interior.h"

#include <cmath>

InteriorRoom::InteriorRoom(const Plan& plan)
    : N5aTask("room", 150, 0)
    , name(plan.name)
    , game(*GameApp::Get())
    , interior(plan.interior)
    , objects(*this) {
    DevGetGammaTable(gammaBefore);
    {
        const RoomTextures textures;
        if (!plan.model.empty())
            scene.Open(plan.model.c_str(), plan.compressed ? DWORD(OpenCompressed) : 0);
        reflections.reset(LoadTextureFile("Resources\\InteriorReflect.dds"));
    }
    if (scene.firstRoot)
        objects.AddSelectableNodes(*scene.firstRoot);
}

void InteriorRoom::Begin(const Plan& plan) {
    if (plan.restoring) {
        const N5cHandle globals = game.vm->GetGlobalTable();
        if (globals.HasMember("InnerObject") && globals.Member("InnerObject").HasMember("RoomData"))
            ReadRoomData(globals.Member("InnerObject").Member("RoomData"));
    } else {
        PostRoomEvent("RoomEnter");
        if (!plan.script.empty())
            game.vm->RunFile(plan.script);
    }
    if (const dmInteriorRoom* record = interior.GetCurrentRoomRecord())
        objects.AddDescribed(*record);
}

InteriorRoom::~InteriorRoom() {
    ForgetReferences();
    DevSetGammaTable(gammaBefore);
    DevApplyGamma();
    PostRoomEvent("RoomExit");
}

void InteriorRoom::PostRoomEvent(const char* type) const {
    const N5cHandle event = N5cHandle::New<N5cTable>();
    event.Member("type").Set(type);
    event.Member("name").Set(N5String(name));
    game.vm->PostEvent(event);
}

void InteriorRoom::Update() {
    const float time = game.clock.frameTime;
    objects.Update();
    camera.Update(time, N5wGetCursorPos());
}

void InteriorRoom::OnInput(std::uint32_t type, std::int32_t index, float value) {
    camera.OnInput(type, index, value, game.clock.frameTime);
}

// ---- The picture as a whole

void InteriorRoom::ApplyGamma() const {
    GammaTable table = gammaBefore;
    if (look.gamma != 1)
        for (int i = 0; i < 256; ++i)
            table.red[i] = table.green[i] = table.blue[i] =
                std::min(1.f, std::pow(static_cast<float>(i) / 255, std::max(look.gamma, 0.01f)));
    DevSetGammaTable(table);
    DevApplyGamma();
}

N5mVector InteriorRoom::GetCurrentEyePosition() const {
    N5mMatrix fromCamera;
    return N5mMatrix::Inverse(fromCamera, GetViewMatrix()).t;
}

N5mVector InteriorRoom::GetLookDirection() const {
    const N5mMatrix view = GetViewMatrix();
    return {view.x.z, view.y.z, view.z.z};
}
