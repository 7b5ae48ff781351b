/*
 * Offers the map and the tasks on a strip that slides away. The constructor builds the buttons and
 * sets the way of the slide, Update moves it and renews a caption, and OnCommand turns the slide
 * or passes a request to the ship's menu.
 */
#include "interiors/service_strip.h"

#include "engine/gui/system.h"
#include "game/hud.h"
#include "game/input/action_bindings.h"
#include "game/menu_commands.h"
#include "game/running_game.h"

namespace {

constexpr char Section[] = "service_menus_menu";
constexpr int MapButton = 4, TasksButton = 5;

} // namespace

ServiceStrip::ServiceStrip(RunningGame& game, MenuKit& kit)
    : game(game)
    , frame(AddMenuFrame(kit, Section, FindInteriorFile(Section)))
    , build(kit, MenuLayout(Section, FindInteriorFile(Section)), *frame)
    , slide(*frame) {
    build.font = game.font.get();
    const N5wRectangle home = frame->GetRectangle();
    const float way = build.layout.GetHeight("animation_", "move");
    // Only top and bottom change: from 700 and 760, a way of 50 leads to 750 and 810.
    slide.SetWay(home, {home.left, home.right, home.top + way, home.bottom + way});
    build.AddButton("Button_close_open_", {Toggle});
    // The flight has four more before them, which nobody needs here: these stand in the last places.
    build.AddRowButton(MapButton, {OpenMap}, "Texture_lig");
    tasks = build.AddRowButton(TasksButton, {OpenTasks}, "Texture_lig");
    // Kept as it was before the key's name is filled in, so that Update can fill it in anew when
    // the binding changes.
    tasksCaption = tasks->GetText();
}

void ServiceStrip::Update(float time) {
    slide.Step(time);
    tasks->SetText(game.actionBindings->NameInputsOnButton(tasksCaption));
}

bool ServiceStrip::OnCommand(std::intptr_t command) {
    switch (command) {
    case Toggle:
        slide.Turn();
        return true;
    case OpenMap:
        Open(HudCommand::OpenMap);
        return true;
    case OpenTasks:
        Open(HudCommand::OpenInfo);
        return true;
    default:
        return false;
    }
}

// The ship's menu shows them. The mouse stays where it is.
void ServiceStrip::Open(int hudCommand) const {
    HudMenu* const menu = game.hudMenu.get();
    if (!menu || game.IsCutScene())
        return;
    // Noted before the command is sent, as the menu may move the cursor when it opens.
    const N5wPoint cursor = N5wGetCursorPos();
    menu->Send(hudCommand);
    if (N5wSystem* system = menu->GetSystem())
        system->SetCursorPosition(cursor.x, cursor.y);
}
