#include "player/hologram_cabin.h"

#include "engine/core/ini_cache.h"
#include "engine/core/random.h"
#include "engine/gui/font.h"
#include "engine/render/nodes.h"
#include "engine/render/render_target_scope.h"
#include "engine/render/texture_loading.h"
#include "game/running_game.h"
#include "objects/physics/body_frame.h"
#include "platform/clock.h"
#include "player/ship_tarn.h"

#include <cmath>

namespace {

bool IsEnabled(const RunningGame& game) {
    int on = 0;
    IniGetInt(on, game.settingsPath, "Settings", "GoloEnable");
    return on != 0;
}

} // namespace

CabinaGolo::CabinaGolo(ShipTarn& ship, const std::string& model, const std::string& imagesFolder)
    : CabinaBase(ship, model)
    , digits(FindNode("Cifra") || FindNode("Power") ? CabinDigits::Make(ship, *this, imagesFolder) : nullptr)
    , panel(ship, {digits && FindNode("Cifra"), digits && FindNode("Power")})
    , cursor(LoadTextureFile((imagesFolder + "\\cursor_nav.tga").c_str()))
    , place(FindNode("Panel"))
    , roll(FindNode("Roll"))
    , pitch(FindNode("Tang"))
    , gear(dynamic_cast<N5tSwitch*>(FindNode("sh")))
    , engines(dynamic_cast<N5tSwitch*>(FindNode("P01")))
    , picture(place ? MakePicture(0.62f, 0.19f) : nullptr)
    , hasLines(IsEnabled(ship.app)) {
    // Lamps that stay as they are.
    constexpr std::pair<const char*, int> lamps[] = {{"Danger", 0}, {"ovr", 2}, {"ovl", 2}, {"per", 2},
                                                     {"razg", 1},   {"par", 2}, {"P", 1}};
    for (const auto& [name, state] : lamps)
        if (auto* const lamp = dynamic_cast<N5tSwitch*>(FindNode(name)))
            lamp->selection = state;
}

CabinaGolo::~CabinaGolo() {
    if (picture)
        ReleaseRenderTargets(picture);
}

// Half a second at most, and then it is steady for some time.
void CabinaGolo::Flicker::Update(float seconds) {
    time += seconds;
    if (time >= period) {
        time = 0;
        length = 0.5f * RandomFraction();
        period = length + 10 * RandomFraction();
    }
    isOn = !IsFlickering() || RandomFraction() > 0.9f;
}

void CabinaGolo::Update(float time, float strain) {
    CabinaBase::Update(time, strain);
    if (hasLines)
        flicker.Update(time);
}

void CabinaGolo::DrawModel() {
    const N5mVector up = ToBody(ship.GetOrientation(), ship.GetLocalUp());
    NodePose poses[2];
    poses[0].node = roll;
    poses[0].Apply(N5mMatrix().RotationZ(std::atan2(up.x, up.y)));
    poses[1].node = pitch;
    poses[1].Apply(N5mMatrix().RotationZ(std::atan2(up.z, up.y)));
    if (gear)
        gear->selection = ship.GetGearPosition() < 0.99f ? 2 : 1;
    if (engines) {
        const auto works = [&](int channel) { return ship.GetEngine(channel).GetThrustFraction() >= 0.03f; };
        engines->selection = works(FwdPlanetary) || works(FwdOrbital) ? 3 : 2;
    }
    CabinaBase::DrawModel();
    for (NodePose& pose : poses)
        pose.Restore();
}

void CabinaGolo::DrawInstruments() {
    if (!picture || !flicker.isOn)
        return;
    {
        const RenderTargetScope target(*picture->Own(0));
        DevClear(ClearTarget, DevMakeColor(4, 22, 30, 150));
        const bool isCovered = IsPointing(ship.app); // by drawers that say the same
        if (!isCovered)
            panel.Draw();
        if (digits && !isCovered)
            digits->Draw();
    }
    N5mMatrix stand = ComputeNodeWorldTransform(place);
    if (!hasLines)
        return DrawPicture(stand, *picture->Own(0));
    constexpr float linePixels = 4;
    hologram.Show(*picture->Own(0), {{}, static_cast<float>(picture->entry->height) / linePixels, false});
    if (flicker.IsFlickering()) {
        const auto angle = static_cast<float>(std::fmod(100 * ClockSeconds(), 1000));
        stand.t += N5mVector{std::cos(angle), std::cos(angle * 2 / 3), std::cos(angle / 3)} * (1 / 300.f);
    }
    if (IDirect3DTexture9* const shown = hologram.GetPicture())
        DrawPicture(stand, *shown);
}
