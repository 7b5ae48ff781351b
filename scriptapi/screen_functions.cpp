/*
 * Carries script calls over to the running game: message boxes, the player's selection, his mouse,
 * the scenario music and the voice of the on-board computer. A function gets the mission and the
 * call's arguments, reads these and passes them to the part of the game concerned. The HUD, the
 * input system, the music and the computer may be absent; they are tested before use, and the call
 * then has no effect on them. Music and computer are values of their own, made by the two Make
 * functions from a mission reference and a constant table of members.
 */
#include "engine/render/device.h"
#include "game/hud.h"
#include "game/running_game.h"
#include "mission/mission.h"
#include "mission/scenario_music.h"
#include "player/on_board_computer.h"
#include "scriptapi/record_members.h"
#include "scriptapi/scenario_functions.h"
#include "scriptapi/world_object.h"
#include "world/read_values.h"
#include "world/selection.h"
#include "world/visit_records.h"

// What scripts show, say and choose for the player, and what they do with his mouse.

using Arguments = CallArguments;

// ---- Message boxes

static float GetElement(const N5cHandle& list, std::uint32_t index) {
    return index < list.Count() ? list.ValueAt(index).GetFloat() : 0;
}

// Channels keep just their low eight bits, so they wrap and are not clamped: 255 stays 255, but
// 256 becomes 0. Without a list the colour is white with all bits set. A short list is filled up
// by GetElement with 0, except for the fourth channel, which becomes 255: {255, 128} gives 255,
// 128, 0, 255.
static DWORD ReadColour(const N5cHandle& list) {
    const auto part = [&](std::uint32_t index) {
        return static_cast<DWORD>(WholeNumber(static_cast<double>(GetElement(list, index)))) & 255;
    };
    return list ? DevMakeColor(part(0), part(1), part(2), list.Count() > 3 ? part(3) : 255) : 0xFFFFFFFF;
}

// The rectangle is left, right, top and bottom.
static HudMenu::MessageItem ReadItem(const N5cHandle& table) {
    // The text rectangle changes its order on the way: {10, 200, 20, 60} in the script goes into
    // the item as 10, 20, 200, 60. Of the picture's rectangle just the first two elements are
    // used.
    const N5cHandle picture = FindMember(table, "TextureRect"), text = FindMember(table, "TextRect");
    return {std::string(FindMember(table, "TextureName").GetString()),
            GetElement(picture, 0),
            GetElement(picture, 1),
            std::string(FindMember(table, "Text").GetString()),
            GetElement(text, 0),
            GetElement(text, 2),
            GetElement(text, 1),
            GetElement(text, 3),
            ReadColour(FindMember(table, "Color"))};
}

// A title, perhaps a text, then tables with pictures and texts.
N5cHandle ShowMessageBox(Mission& mission, const Arguments& arguments) {
    HudMenu::Message message{std::string(arguments.Text(0)), std::string(arguments.Text(1)), {}};
    // The tables begin at 1 if the second argument gave no text, otherwise at 2. The loop stops at
    // the first index without an argument.
    for (std::uint32_t i = message.text.empty() ? 1 : 2; arguments.Has(i); ++i)
        message.items.push_back(ReadItem(arguments.At(i)));
    if (mission.game.hudMenu)
        mission.game.hudMenu->ShowMessage(std::move(message));
    return {};
}

// ---- What the player has chosen

N5cHandle SelectPoint(Mission&, const Arguments& arguments) {
    // The point is demanded under the function's name; the other three arguments go through the
    // plain readers.
    SelectWorldPoint(arguments.NeedVector(0, "scenario.selectPoint"), arguments.Float(1), arguments.Text(2),
                     FindSide(arguments.Text(3), SideWords));
    return {};
}

// The last choice counts: a point may wait for him to arrive.
static N5cHandle Choose(Mission& mission, dmLocationObject* target) {
    // A selectPoint errand still waiting could otherwise run later and replace the choice made
    // here, even the choice of nothing.
    mission.DropErrands("scenario.selectPoint(");
    SelectWorldObject(target);
    return {};
}

// An argument that yields no world object passes on null, which has the same effect as
// SelectNothing.
N5cHandle SelectObject(Mission& mission, const Arguments& arguments) {
    return Choose(mission, AsWorldObject(arguments.At(0)));
}

N5cHandle SelectNothing(Mission& mission, const Arguments&) { return Choose(mission, nullptr); }

// ---- His mouse

N5cHandle PlaceMouse(Mission& mission, const Arguments& arguments) {
    mission.game.SetMousePosition(arguments.Float(0), arguments.Float(1));
    return {};
}

// The number 0 means the left button and every other number the right one.
N5cHandle ClickMouse(Mission& mission, const Arguments& arguments) {
    if (mission.game.inputSystem)
        arguments.Number(0) == 0 ? mission.game.SimulateLeftClick() : mission.game.SimulateRightClick();
    return {};
}

// ---- scenario.music

// The category, and the seconds in which the music changes.
static N5cHandle PlayMusic(Mission& mission, const Arguments& arguments) {
    constexpr char function[] = "scenario.music.play";
    // The arguments are read before the music is looked for, so a wrong call is treated alike with
    // and without music. The text stays in a local variable because StartTrack gets a view of it.
    const N5String category = arguments.NeedText(0, function);
    const float time = arguments.Has(1) ? arguments.NeedFloat(1, function) : 0;
    if (mission.game.music)
        mission.game.music->StartTrack(category.View(), time);
    return {};
}

// The presence of the argument decides, not its value: stop(0) calls FadeOutAll(0), while stop()
// calls StopAll.
static N5cHandle StopMusic(Mission& mission, const Arguments& arguments) {
    const bool fades = arguments.Has(0);
    const float time = fades ? arguments.NeedFloat(0, "scenario.music.stop") : 0;
    if (ScenarioMusic* const music = mission.game.music.get())
        fades ? music->FadeOutAll(time) : music->StopAll();
    return {};
}

// Both numbers are demanded, the time first: fade(2, 0.5) calls Fade(2, 0.5).
static N5cHandle FadeMusic(Mission& mission, const Arguments& arguments) {
    constexpr char function[] = "scenario.music.fade";
    const float time = arguments.NeedFloat(0, function), target = arguments.NeedFloat(1, function);
    if (mission.game.music)
        mission.game.music->Fade(time, target);
    return {};
}

static N5cHandle GetMusicVolume(Mission& mission) {
    return ScriptNumber(mission.game.music ? static_cast<double>(mission.game.music->GetVolume()) : 0);
}
// The result tells whether the value was a number, not whether a volume was set. Without music a
// number is accepted and dropped, and reading the volume gives 0.
static bool SetMusicVolume(Mission& mission, const N5cHandle& value) {
    float volume = 0;
    const bool isNumber = AssignChecked(volume, value);
    if (isNumber && mission.game.music)
        mission.game.music->SetVolume(volume);
    return isNumber;
}

static constexpr ScenarioMember MusicMembers[] = {
    {.name = "play", .call = CallLive<PlayMusic>},
    {.name = "stop", .call = CallLive<StopMusic>},
    {.name = "fade", .call = CallLive<FadeMusic>},
    {.name = "volume", .read = ReadLive<GetMusicVolume>, .write = WriteLive<SetMusicVolume>},
};

// The member table is static, so it outlives any value made here.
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

// The message is a template argument, so each name has its own function and whatever the script
// passes is ignored. A further message takes just one more row.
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
