/*
 * Feeds a hologram board with the state of the ship. Update moves the flicker on, and
 * DrawInstruments uses the result: in a dark moment it returns at once, otherwise it poses two
 * nodes, sets the lamps, draws the board and puts the nodes back. Without the setting that is read
 * at construction the flicker isn't updated, so the picture stays steady and gets no lines.
 */
#include "player/hologram_cabin.h"

#include "engine/core/ini_cache.h"
#include "engine/core/random.h"
#include "engine/render/device.h"
#include "engine/render/nodes.h"
#include "engine/render/texture_loading.h"
#include "game/running_game.h"
#include "objects/physics/body_frame.h"
#include "platform/clock.h"
#include "player/board_light.h"
#include "player/node_stand.h"
#include "player/ship_tarn.h"

#include <algorithm>
#include <cmath>

namespace {

bool IsEnabled(const RunningGame& game) {
    int on = 0;
    IniGetInt(on, game.settingsPath, "Settings", "GoloEnable");
    return on != 0;
}

bool IsThrusting(const ShipTarn& ship) {
    // Three percent of the thrust of either engine is enough.
    constexpr float least = 0.03f;
    return ship.GetEngine(FwdPlanetary).GetThrustFraction() >= least ||
           ship.GetEngine(FwdOrbital).GetThrustFraction() >= least;
}

// Which of its children a lamp shows: 0 is none. Alarms blink.
constexpr struct {
    const char* node;
    int atRest, lit;
    bool (*isLit)(const ShipTarn&); // null: it stays as it is
    bool blinks = false;
} LampTypes[] = {
    {"Danger", 0, 1, [](const ShipTarn& ship) { return ship.warnings.IsAlarmed(); }, true},
    {"per", 2, 1, [](const ShipTarn& ship) { return ship.warnings.IsHot(); }, true},
    {"razg", 1, 2, [](const ShipTarn& ship) { return !ship.IsSystemWorking(LifeSystem); }, true},
    {"sh", 1, 2, [](const ShipTarn& ship) { return ship.GetGearPosition() < 0.99f; }},
    {"P01", 2, 3, IsThrusting},
    {"P", 1, 1, nullptr},
    {"ovr", 2, 2, nullptr},
    {"ovl", 2, 2, nullptr},
    {"par", 2, 2, nullptr},
};

} // namespace

CabinaGolo::CabinaGolo(ShipTarn& ship, const Kind& kind)
    : CabinaBase(ship, kind.model)
    , cursor(LoadTextureFile((kind.imagesFolder + "\\cursor_nav.tga").c_str()))
    , roll(LetTurn(FindNode("Roll"), 0))
    , pitch(LetTurn(FindNode("Tang"), 0))
    , hasLines(IsEnabled(ship.app))
    , board(ship, GetModel(), kind.hasRadar) {
    // A lamp keeps the index of its row. If the model lacks the node, or it isn't a switch, there
    // is no such lamp.
    for (int type = 0; type < static_cast<int>(std::size(LampTypes)); ++type)
        if (auto* const lamp = dynamic_cast<N5tSwitch*>(FindNode(LampTypes[type].node)))
            lamps.push_back({lamp, type});
}

// Below the words that are written over them.
float CabinaGolo::FindTop(float, float) const {
    // A height of 0.5 or less counts as if there were no words, and the answer is 1.
    const auto words = FindOnScreen("loadpan");
    return words && words->y > 0.5f ? words->y : 1;
}

// Half a second at most, and then it is steady for some time.
void CabinaGolo::Flicker::Update(float seconds) {
    time += seconds;
    if (time >= period) {
        time = 0;
        // The period includes the flickering at its start. With fractions of 0.4 and 0.3 it
        // flickers for 0.2 seconds and is steady until 3.2.
        length = 0.5f * RandomFraction();
        period = length + 10 * RandomFraction();
    }
    // While it flickers, about one update in ten shows the picture.
    isOn = !IsFlickering() || RandomFraction() > 0.9f;
}

void CabinaGolo::Update(float time, float strain) {
    CabinaBase::Update(time, strain);
    if (hasLines)
        flicker.Update(time);
}

void CabinaGolo::SetLamps() {
    constexpr double blink = 0.5; // seconds
    // All blinking lamps share this clock and so blink together: at 3.2 seconds they are dark, at
    // 3.7 lit.
    const bool isDark = std::fmod(ClockSeconds(), 2 * blink) < blink;
    for (const auto& [node, number] : lamps) {
        const auto& type = LampTypes[number];
        const bool isLit = type.isLit && type.isLit(ship);
        node->selection = isLit && type.blinks && isDark ? 0 : isLit ? type.lit : type.atRest;
    }
}

void CabinaGolo::DrawModel(DWORD flags, DrawExtra extra) {
    // Named so that it lives until the base has drawn; a temporary would be gone before that.
    const BoardLight light;
    CabinaBase::DrawModel(flags, extra);
}

void CabinaGolo::DrawInstruments() {
    if (!flicker.isOn || IsPointing(ship.app)) // drawers say the same
        return;
    // In the ship's own frame a level ship has up along Y, and both angles are 0. With x as large
    // as y the roll is 45 degrees.
    const N5mVector up = ToBody(ship.GetOrientation(), ship.GetLocalUp());
    NodePose poses[2];
    poses[0].node = roll;
    poses[0].Apply(N5mMatrix().RotationZ(std::atan2(up.x, up.y)));
    poses[1].node = pitch;
    poses[1].Apply(N5mMatrix().RotationZ(std::atan2(up.z, up.y)));
    SetLamps();
    N5mVector shift;
    if (hasLines && flicker.IsFlickering()) {
        const auto angle = static_cast<float>(std::fmod(100 * ClockSeconds(), 1000));
        // Three different rates keep the shaking from running along one line; no axis moves by
        // more than 1/300.
        shift = N5mVector{std::cos(angle), std::cos(angle * 2 / 3), std::cos(angle / 3)} * (1 / 300.f);
    }
    DevPushWorldMatrix(N5mMatrix().Translation(shift), 1);
    board.Draw(hasLines ? 0.35f : 0);
    DevPopWorldMatrix();
    for (NodePose& pose : poses)
        pose.Restore();
}
