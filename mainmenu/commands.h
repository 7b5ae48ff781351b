#pragma once

// What the menu's controls send to its root window, page by page. A check box that goes off sends the next
// number.
namespace MenuCommand {

enum : int {
    // Main page
    NewGame = 1,
    OpenLoadPage = 2,
    OpenMultiplayerPage = 3,
    OpenOptionsPage = 4,
    OpenCreditsPage = 5,
    OpenProfilesPage = 6,
    Exit = 7,

    // Saved games
    LeaveLoadPage = 16,
    DeleteSave = 17,
    LoadSave = 18,
    SelectSave = 19,
    LoadNewestSave = 20,
    ClickLoad = 21,

    // Multiplayer
    HostSession = 32,
    JoinSession = 33,
    LeaveMultiplayerPage = 34,

    // Options
    OpenVideoPage = 96,
    OpenControlsPage = 97,
    OpenPhysicsPage = 98,
    OpenAudioPage = 99,
    OpenGraphicsPage = 100,
    LeaveOptionsPage = 101,

    // Controls and keys
    CancelControls = 112,
    ResetControls = 113,
    ConfirmControls = 114,
    OpenKeysPage = 115,
    CancelKeys = 117,
    ResetKeys = 118,
    ConfirmKeys = 119,
    FirstControlsCheckBox = 120, // three of them

    // Audio
    CancelAudio = 128,
    ResetAudio = 129,
    ConfirmAudio = 130,
    Sound3DCheckBox = 131,

    // Physics
    CancelPhysics = 138,
    ConfirmPhysics = 139,
    ResetPhysics = 140,
    PhysicsCheckBox = 144,
    FirstPhysicsArrow = 160, // left and right of two selectors

    // Graphics
    FirstGraphicsCheckBox = 4240, // nine of them
    FirstGraphicsArrow = 4272,    // left and right of five selectors
    CancelGraphics = 4352,
    ConfirmGraphics = 4353,

    // Video
    CancelVideo = 4608,
    ResetGamma = 4609,
    ApplyVideoMode = 4610,
    FullscreenCheckBox = 4611,
    Select16Bits = 4613,
    Select32Bits = 4614,
    SelectVideoSize = 4615,
    SelectRefreshRate = 4616,
    KeepVideoMode = 4618,
    RevertVideoMode = 4619,

    // Over a running game
    BackToGame = 4864,
    SaveGame = 4865,
    OpenLoadPageOverGame = 4866,
    OpenOptionsPageOverGame = 4867,
    EndGame = 4868,
    ExitFromGame = 4869,

    LeaveCreditsPage = 5120,

    // Profiles
    SelectProfile = 8193,
    ExitFromProfiles = 8194,
    DeleteProfile = 8195,
    ChooseProfile = 8196,
    PreviousDifficulty = 8197,
    NextDifficulty = 8198,
    CreateProfile = 8199,
};

}

// Scan codes that the menu's pages know.
namespace MenuKey {
enum : int { Escape = 1, End = 207, Delete = 211 };
}
