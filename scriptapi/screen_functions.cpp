#include "app/game_app.h"
#include "engine/render/device.h"
#include "hudmenus/hud.h"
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
    return index < list.Count() ? static_cast<float>(list.ValueAt(index).GetNumber()) : 0;
}

static DWORD ReadColour(const N5cHandle& list) {
    const auto part = [&](std::uint32_t index) {
        return static_cast<DWORD>(WholeNumber(static_cast<double>(GetElement(list, index)))) & 255;
    };
    return list ? DevMakeColor(part(0), part(1), part(2), list.Count() > 3 ? part(3) : 255) : 0xFFFFFFFF;
}

static HudMenu::MessageItem ReadItem(const N5cHandle& table) {
    const N5cHandle picture = GetPart(table, "TextureRect"), text = GetPart(table, "TextRect");
    return {std::string(GetPart(table, "TextureName").GetString()),
            GetElement(picture, 0),
            GetElement(picture, 1),
            std::string(GetPart(table, "Text").GetString()),
            GetElement(text, 0),
            GetElement(text, 1),
            GetElement(text, 2),
            GetElement(text, 3),
            ReadColour(GetPart(table, "Color"))};
}

// A title, perhaps a text, then tables with pictures and texts.
N5cHandle ShowMessageBox(Mission& mission, const Arguments& arguments) {
    constexpr std::uint32_t most = 30;
    HudMenu* const menu = FindMenu(mission);
    if (!menu)
        return {};
    const N5String text = arguments.Text(1);
    menu->OpenMessageBox(arguments.Text(0).View(), text.View());
    const std::uint32_t first = text.IsEmpty() ? 1 : 2;
    for (std::uint32_t i = first; i < first + most && arguments.Has(i); ++i)
        menu->AddMessageBoxItem(ReadItem(arguments.At(i)));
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
                     side == "Friend" ? 1 : side == "Enemy" ? 2 : 0);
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

template <auto Use>
static N5cHandle UseMusic(Mission& mission, const Arguments& arguments) {
    if (mission.game.music)
        Use(*mission.game.music, arguments);
    return {};
}

static void StopMusic(ScenarioMusic& music, const Arguments& arguments) {
    if (arguments.Float(0) > 0)
        music.FadeOutAll(arguments.Float(0));
    else
        music.StopAll();
}

static constexpr ScenarioMember MusicMembers[] = {
    {.name = "play", .call = CallLive<UseMusic<[](ScenarioMusic& music, const Arguments& arguments) {
                         music.StartTrack(arguments.NeedText(0, "music.play").View(), arguments.Float(1));
                     }>>},
    {.name = "stop", .call = CallLive<UseMusic<StopMusic>>},
    {.name = "fade", .call = CallLive<UseMusic<[](ScenarioMusic& music, const Arguments& arguments) {
                         music.Fade(arguments.NeedFloat(0, "music.fade"),
                                    arguments.NeedFloat(1, "music.fade"));
                     }>>},
    {.name = "volume",
     .read = ReadLive<[](Mission& mission) {
         return ScriptNumber(mission.game.music ? static_cast<double>(mission.game.music->GetVolume()) : 0);
     }>,
     .write = WriteLive<[](Mission& mission, const N5cHandle& value) {
         if (mission.game.music)
             mission.game.music->SetVolume(static_cast<float>(value.GetNumber()));
     }>},
};

N5cHandle MakeMusicValue(Mission& mission) {
    return N5cHandle::New<N5cBoundObject<MissionReference>>(MissionReference(&mission), MusicMembers);
}

// ---- scenario.onBoardComputer

template <OnBoardComputer::Message Message>
static N5cHandle Say(Mission& mission, const Arguments&) {
    if (mission.game.onBoardComputer)
        mission.game.onBoardComputer->Say(Message);
    return {};
}

static constexpr ScenarioMember ComputerMembers[] = {
    {.name = "meteorDanger", .call = CallLive<Say<OnBoardComputer::MeteorDanger>>},
    {.name = "planetaryOff", .call = CallLive<Say<OnBoardComputer::RecomendTurnOnPlanetaryEngines>>},
    {.name = "autopilotOff", .call = CallLive<Say<OnBoardComputer::RecomendTurnOnAutopilot>>},
    {.name = "orbitalOff", .call = CallLive<Say<OnBoardComputer::RecomendTurnOnOrbitalEngines>>},
    {.name = "speedUp", .call = CallLive<Say<OnBoardComputer::RecomendSpeedUp>>},
    {.name = "speedDown", .call = CallLive<Say<OnBoardComputer::RecomendSpeedDown>>},
    {.name = "flyToObject", .call = CallLive<Say<OnBoardComputer::RecomendFlyObjectAutopilot>>},
    {.name = "checkPoint", .call = CallLive<Say<OnBoardComputer::CheckPoint>>},
};

N5cHandle MakeComputerValue(Mission& mission) {
    return N5cHandle::New<N5cBoundObject<MissionReference>>(MissionReference(&mission), ComputerMembers);
}
