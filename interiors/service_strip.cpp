#include "interiors/service_strip.h"

#include "engine/gui/system.h"
#include "game/hud.h"
#include "game/input/action_bindings.h"
#include "game/menu_commands.h"
#include "game/running_game.h"

ServiceStrip::ServiceStrip(RunningGame& game, MenuKit& kit)
    : game(game)
    , frame(AddMenuFrame(kit, "service_menus_menu", InteriorMenuFile))
    , build(kit, MenuLayout("service_menus_menu", InteriorMenuFile), *frame)
    , slide(*frame) {
    build.font = game.font.get();
    const N5wRectangle home = frame->GetRectangle();
    const float way = build.layout.GetHeight("animation_", "move");
    slide.SetWay(home, {home.left, home.right, home.top + way, home.bottom + way});
    build.AddButton("Button_close_open_", {Toggle});
    map = build.AddButton("Button0_", {OpenMap}, "Texture_lig");
    tasks = build.AddButton("Button1_", {OpenTasks}, "Texture_lig");
    tasksCaption = tasks->GetText();
    build.AddHint(*map, "hud_hint_map");
    build.AddHint(*tasks, "hud_hint_tasks");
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
    HudMenu* const menu = game.hud ? game.hud->menu.get() : nullptr;
    if (!menu || game.IsCutScene())
        return;
    const N5wPoint cursor = N5wGetCursorPos();
    menu->Send(hudCommand);
    if (N5wSystem* system = menu->GetHudSystem())
        system->SetCursorPosition(cursor.x, cursor.y);
}
