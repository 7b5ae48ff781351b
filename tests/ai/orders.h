#pragma once

#include "ai/ai_ship.h"
#include "app/game_app.h"
#include "engine/script/storage.h"
#include "engine/script/vm.h"
#include "ships/ship.h"
#include "world/ship.h"

#include <string>

// "Fly", {'Radius' => 50} and so on, as a script writes them: a list of types and tables in turn.
inline void Order(Ship& ship, const std::string& tasks) {
    N5cVM& vm = *GameApp::Get()->vm;
    vm.RunString("orders = {" + tasks + "};");
    dmShip& record = *ship.GetShipRecord();
    record.AI.Clear();
    const N5cHandle list = vm.GetGlobalTable().Member("orders");
    for (std::uint32_t i = 0; i + 1 < list.Count(); i += 2)
        record.AI.Add({list.ValueAt(i).GetString(), N5cHandle(list.ValueAt(i + 1)->Value(), true)});
    ship.GetAI().LoadTasks();
}
