#pragma once

// What the controls of the ship's menu send to its root window. Scripts may send them, too.
namespace HudCommand {

enum : int {
    // Drawers: in and out
    ToggleTargets = 3,
    ToggleCompass = 4,
    ToggleServices = 6,
    ToggleOrders = 13,
    ToggleShipState = 14,

    // What the ship can do
    PutOutFires = 49,
    InstallEquipment = 50,
    OpenPhone = 51,
    OpenComputer = 52,
    OpenMap = 53,
    OpenInfo = 54,
    InstallEquipmentToo = 132,

    // Targets
    FirstCategory = 33, // six of them
    SelectTarget = 64,

    // The autopilot, in the order of its actions
    FirstOrder = 288, // four of them

    // Windows that take all input
    CloseComputer = 9,
    CloseMap = 11,
    ClosePhone = 80, // and hang up
    Call = 81,       // or answer
    CloseMessage = 90,
    CloseResults = 321,
    SelectItem = 65, // of the computer's list
    CloseInfo = 12,
    FirstInfoPage = 305, // four of them
    FirstTaskNews = 309, // three of them
    FirstMapMode = 272,  // three of them
};

}
