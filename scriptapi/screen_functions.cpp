#include "engine/render/device.h"
#include "engine/script/auto_binding.h"
#include "game/hud.h"
#include "game/running_game.h"
#include "mission/mission.h"
#include "mission/scenario_music.h"
#include "player/on_board_computer.h"
#include "player/ship_tarn.h"
#include "scriptapi/scenario_functions.h"
#include "scriptapi/world_object.h"
#include "weaponry/weapons.h"
#include "world/selection.h"

// What scripts show, say and choose for the player, and what they do with his mouse.

using Arguments = CallArguments;

static HudMenu* FindMenu(const Mission& mission) {
    return mission.game.hud ? mission.game.hud->menu.get() : nullptr;
}

// ---- Message boxes

static N5cHandle GetPart(const N5cHandle& table, const char* name) {
    return table.HasMember(name) ? table.Member(name) : N5cHandle();
}

static float GetElement(const N5cHandle& list, std::uint32_t index) {
    return index < list.Count() ? list.ValueAt(index).GetFloat() : 0;
}

static DWORD ReadColour(const N5cHandle& list) {
    const auto part = [&](std::uint32_t index) {
        return static_cast<DWORD>(WholeNumber(static_cast<double>(GetElement(list, index)))) & 255;
    };
    return list ? DevMakeColor(part(0), part(1), part(2), list.Count() > 3 ? part(3) : 255) : 0xFFFFFFFF;
}

// The rectangle is left, right, top and bottom.
static HudMenu::MessageItem ReadItem(const N5cHandle& table) {
    const N5cHandle picture = GetPart(table, "TextureRect"), text = GetPart(table, "TextRect");
    return {std::string(GetPart(table, "TextureName").GetString()),
            GetElement(picture, 0),
            GetElement(picture, 1),
            std::string(GetPart(table, "Text").GetString()),
            GetElement(text, 0),
            GetElement(text, 2),
            GetElement(text, 1),
            GetElement(text, 3),
            ReadColour(GetPart(table, "Color"))};
}

// A title, perhaps a text, then tables with pictures and texts.
N5cHandle ShowMessageBox(Mission& mission, const Arguments& arguments) {
    HudMenu::Message message{std::string(arguments.Text(0)), std::string(arguments.Text(1)), {}};
    for (std::uint32_t i = message.text.empty() ? 1 : 2; arguments.Has(i); ++i)
        message.items.push_back(ReadItem(arguments.At(i)));
    if (HudMenu* const menu = FindMenu(mission))
        menu->ShowMessage(std::move(message));
    return {};
}

// ---- What the player has chosen

static void DropLocks(const Mission& mission) {
    if (mission.game.playerShip)
        mission.game.playerShip->GetWeapons().StopLockSecondary(true);
}

N5cHandle SelectPoint(Mission& mission, const Arguments& arguments) {
    const N5String side = arguments.Text(3);
    SelectWorldPoint(arguments.NeedVector(0, "scenario.selectPoint"), arguments.Float(1), arguments.Text(2),
                     side == "Friend"  ? 1
                     : side == "Enemy" ? 2
                                       : 0);
    DropLocks(mission);
    return {};
}

N5cHandle SelectObject(Mission& mission, const Arguments& arguments) {
    dmLocationObject* const record = AsWorldObject(arguments.At(0));
    if (HudMenu* menu = FindMenu(mission))
        menu->SetSelectedObject(record);
    SelectWorldObject(record);
    DropLocks(mission);
    return {};
}

N5cHandle SelectNothing(Mission& mission, const Arguments&) {
    SelectWorldObject(nullptr);
    DropLocks(mission);
    return {};
}

// ---- His mouse

N5cHandle PlaceMouse(Mission& mission, const Arguments& arguments) {
    mission.game.SetMousePosition(arguments.Float(0), arguments.Float(1));
    return {};
}

N5cHandle ClickMouse(Mission& mission, const Arguments& arguments) {
    if (!mission.game.inputSystem)
        return {};
    if (arguments.Number(0) == 0)
        mission.game.SimulateLeftClick();
    else
        mission.game.SimulateRightClick();
    return {};
}

// ---- scenario.music

static void PlayMusic(Mission& mission, N5String category, float time) {
    if (mission.game.music)
        mission.game.music->StartTrack(category.View(), time);
}
static void PlayMusicAtOnce(Mission& mission, N5String category) { PlayMusic(mission, category, 0); }

static void StopMusic(Mission& mission) {
    if (mission.game.music)
        mission.game.music->StopAll();
}
static void FadeMusicOut(Mission& mission, float time) {
    if (mission.game.music)
        mission.game.music->FadeOutAll(time);
}
static void FadeMusic(Mission& mission, float time, float target) {
    if (mission.game.music)
        mission.game.music->Fade(time, target);
}

static float GetMusicVolume(Mission& mission) {
    return mission.game.music ? mission.game.music->GetVolume() : 0;
}
static void SetMusicVolume(Mission& mission, float volume) {
    if (mission.game.music)
        mission.game.music->SetVolume(volume);
}

N5cHandle MakeMusicValue(Mission& mission) {
    static const auto members = N5cAutoMemberTable<Mission>()
                                    .AddFunction("play", PlayMusic)
                                    .AddFunction("play", PlayMusicAtOnce)
                                    .AddFunction("stop", StopMusic)
                                    .AddFunction("stop", FadeMusicOut)
                                    .AddFunction("fade", FadeMusic)
                                    .AddProperty<float>("volume", GetMusicVolume, SetMusicVolume);
    return members.Wrap(mission);
}

// ---- scenario.onBoardComputer

template <OnBoardComputer::Message Message>
static void Say(Mission& mission) {
    if (mission.game.onBoardComputer)
        mission.game.onBoardComputer->Say(Message);
}

N5cHandle MakeComputerValue(Mission& mission) {
    using Computer = OnBoardComputer;
    static const auto members =
        N5cAutoMemberTable<Mission>()
            .AddFunction("meteorDanger", Say<Computer::MeteorDanger>)
            .AddFunction("planetaryOff", Say<Computer::RecomendTurnOnPlanetaryEngines>)
            .AddFunction("autopilotOff", Say<Computer::RecomendTurnOnAutopilot>)
            .AddFunction("orbitalOff", Say<Computer::RecomendTurnOnOrbitalEngines>)
            .AddFunction("speedUp", Say<Computer::RecomendSpeedUp>)
            .AddFunction("speedDown", Say<Computer::RecomendSpeedDown>)
            .AddFunction("flyToObject", Say<Computer::RecomendFlyObjectAutopilot>)
            .AddFunction("checkPoint", Say<Computer::CheckPoint>);
    return members.Wrap(mission);
}
