/*
 * Works the settings pages with clicks, drags and keys, and compares what a page shows, what is in
 * force and what the profile's file holds. A volume is in force while its page is still open;
 * Cancel takes it back and OK writes it. To show that a value was really written, the tests spoil
 * the one in force and call LoadProfileSettings, which has to bring it back from the file. The
 * sound system, mouseSettings and the physics are shared by the whole process, so tests set them
 * before they rely on them.
 */
#include "engine/gui/check_box.h"
#include "engine/gui/scroll_bar.h"
#include "game/input/mouse_settings.h"
#include "mainmenu/commands.h"
#include "objects/physics_settings.h"
#include "tests/mainmenu/menu_player.h"

#include <algorithm>

// The pages with settings: what is changed on them, heard or seen, kept or dropped.

namespace {

class Settings : public MenuPlayer {
protected:
    // The settings are loaded before the menu opens, so that its pages start from the profile and
    // not from what an earlier test left in force.
    void SetUp() override {
        MenuPlayer::SetUp();
        game->LoadProfileSettings();
        Open(MenuMain);
    }

    // OK and Cancel lead back to the page with the buttons for all settings. Only from the menu
    // before it is the click on Options needed.
    void GoTo(const std::string& page) {
        if (!Sees(page))
            Click("Options");
        Click(page);
    }

    // An empty answer means that the key was never written, which is how the tests see that Cancel
    // kept nothing.
    std::string Saved(const char* section, const char* key) {
        return ReadProfileString(game->profile.GetSettingsPath(), section, key, "");
    }
    bool IsOn(const std::string& label) { return FindBeside<N5wCheckBox>(label)->IsOn(); }
    void Toggle(const std::string& label) { Click(FindBeside<N5wCheckBox>(label)); }
};

TEST_F(Settings, AVolumeIsHeardAtOnceAndStaysWithOk) {
    const auto music = [] { return N5sSystem::Get()->GetCategoryVolume(SOUND_MUSIC); };
    const auto slide = [&](float part) { Drag(FindBeside<N5wScrollBar>("Music"), part); };
    GoTo("Sound");
    EXPECT_FALSE(Reads("off"));
    slide(0);
    EXPECT_EQ(music(), 0);
    EXPECT_TRUE(Reads("off"));
    Click("Cancel");
    EXPECT_EQ(music(), 0.6f);
    EXPECT_EQ(Saved("Sound", "MusicVolume"), "");

    GoTo("Sound");
    slide(0.5f);
    Toggle("3D sound");
    Click("OK");
    // Without this the volume would still be right from the sliding, and loading would prove
    // nothing.
    N5sSystem::Get()->SetCategoryVolume(SOUND_MUSIC, 1);
    game->LoadProfileSettings();
    // The slider moves in steps of the screen, so a drag to the middle comes only near to a half.
    EXPECT_NEAR(music(), 0.5f, 0.01f);
    EXPECT_FALSE(game->profile.use3dSounds);

    GoTo("Sound");
    Click("Defaults");
    Click("OK");
    // Only the first entry names its type, and the compiler takes the braced ones to be the same.
    // SpeachVolume is the key as the file has it, so it has to keep this spelling.
    for (const auto& [key, value] : {std::pair("GlobalVolume", "0.700000"),
                                     {"MusicVolume", "0.600000"},
                                     {"SpeachVolume", "0.900000"},
                                     {"EffectsVolume", "0.900000"},
                                     {"EnginesVolume", "0.900000"},
                                     {"Use3dSoundEffects", "1"}})
        EXPECT_EQ(Saved("Sound", key), value) << key;
}

// Renders one second in stereo at 44100 and passes over the first 8820 values, which are 4410 for
// each side or a tenth of a second. What was still fading from the volume before is thus not taken
// for sound.
bool HearsSomething() {
    std::vector<float> second(44100 * 2);
    N5sSystem::Get()->Device().Render(second);
    return std::any_of(second.begin() + 8820, second.end(), // a volume takes its time
                       [](float sample) { return std::abs(sample) > 0.01f; });
}

TEST_F(Settings, ASampleIsAsLoudAsTheVolumeThatThePlayerPointsAt) {
    GoTo("Sound");
    for (const char* volume : {"Effects", "Speech", "Engines"}) { // the menu's own sounds are effects too
        auto* slider = FindBeside<N5wScrollBar>(volume);
        PointAt(*slider);
        Look();
        EXPECT_TRUE(HearsSomething()) << volume;
        Drag(slider, 0);
        // Silence shows that the sample obeys the volume of its own slider. One played under
        // another category would still be heard.
        EXPECT_FALSE(HearsSomething()) << volume;
    }
}

TEST_F(Settings, APageShowsWhatIsInForceWhenItOpens) {
    GoTo("Sound");
    Click("Cancel");
    // Another player comes.
    CreateFolder("Profiles/Other");
    game->profile.name = "Other";
    WriteProfileString(game->profile.GetSettingsPath(), "Sound", "MusicVolume", "0.2");
    WriteProfileString(game->profile.GetSettingsPath(), "Video", "Gamma", "1.5");
    game->LoadProfileSettings();
    // The page was open before for the first player. Had it kept his values, opening it now would
    // put his volume in force.
    GoTo("Sound");
    EXPECT_EQ(N5sSystem::Get()->GetCategoryVolume(SOUND_MUSIC), 0.2f);
    Click("Cancel");
    GoTo("Screen");
    Click("OK");
    // OK writes what the page holds, so a stale page would have written the gamma of the player
    // before.
    EXPECT_EQ(Saved("Video", "Gamma"), "1.500000");
}

TEST_F(Settings, SteeringIsKeptWithOkOnly) {
    mouseSettings = {};
    GoTo("Controls");
    Toggle("Steer with the joystick");
    Toggle("Classic mouse steering");
    Drag(FindBeside<N5wScrollBar>("Mouse sensitivity"), 1);
    Drag(FindBeside<N5wScrollBar>("Mouse dead zone"), 0);
    Click("Cancel");
    EXPECT_EQ(game->profile.primaryInput, 0);
    EXPECT_EQ(Saved("Input", "PrimaryInput"), "");

    GoTo("Controls");
    EXPECT_FALSE(IsOn("Steer with the joystick"));
    Toggle("Steer with the joystick");
    Toggle("Classic mouse steering");
    Drag(FindBeside<N5wScrollBar>("Mouse sensitivity"), 1);
    Drag(FindBeside<N5wScrollBar>("Mouse dead zone"), 0);
    Click("OK");
    // Both are set to something other than what was chosen, so the values below can only come from
    // the file.
    game->profile.primaryInput = 0;
    mouseSettings = {};
    game->LoadProfileSettings();
    EXPECT_EQ(game->profile.primaryInput, 1);
    // The box is the reverse of the key: ticked gives a hudMode of 0, and the default of 1 leaves
    // it empty.
    EXPECT_EQ(mouseSettings.hudMode, 0);
    EXPECT_EQ(mouseSettings.sensitivity, 1);
    EXPECT_EQ(mouseSettings.safeZone, 0);

    GoTo("Controls");
    EXPECT_TRUE(IsOn("Classic mouse steering"));
    Click("Defaults");
    Click("OK");
    for (const auto& [key, value] : {std::pair("PrimaryInput", "0"),
                                     {"UseFFB", "0"},
                                     {"MouseSensitivity", "0.300000"},
                                     {"InputSafeZone", "10.000000"},
                                     {"MouseHudMode", "1"}})
        EXPECT_EQ(Saved("Input", key), value) << key;
}

TEST_F(Settings, ADamagedFileLeavesThePlayerHisPictureAndHisMouse) {
    const auto write = [&](const char* section, const char* key, const std::string& value) {
        WriteProfileString(game->profile.GetSettingsPath(), section, key, value);
    };
    // Zero, below zero, no number, too large and far too large. Each goes into all three keys, and
    // loading has to bring it into range or replace it.
    for (const char* value : {"0", "-1", "x", "100", "1e30"}) {
        write("Video", "Gamma", value);
        write("Input", "MouseSensitivity", value);
        write("Input", "InputSafeZone", value);
        game->LoadProfileSettings();
        D3DGAMMARAMP brightness;
        DevGetDevice()->GetGammaRamp(0, &brightness);
        // The entries are 16 bits wide and become int before the addition, so it can't overflow.
        // The gap of 5000 rules out a ramp that is flat, with a picture all dark or all bright.
        EXPECT_LT(brightness.red[0] + 5000, brightness.red[200]) << value;
        EXPECT_TRUE(mouseSettings.sensitivity >= 0.1f && mouseSettings.sensitivity <= 2) << value;
        EXPECT_TRUE(mouseSettings.safeZone >= 0 && mouseSettings.safeZone < 100) << value;
    }
}

TEST_F(Settings, DetailsThatNeedOthersGoWithThem) {
    GoTo("Graphics");
    Toggle("Screen effects");
    EXPECT_FALSE(IsOn("Bloom"));
    Toggle("Bloom"); // is disabled
    EXPECT_FALSE(IsOn("Bloom"));
    Toggle("Screen effects");
    EXPECT_TRUE(IsOn("Bloom")); // as it is in force

    Toggle("Screen effects");
    Toggle("Clouds");
    Click(FindBeside<N5wButton>("Landscape")); // the left arrow
    Click("OK");
    // With all bits cleared, each one found below has come from the file.
    game->details.bits = 0;
    game->LoadProfileSettings();
    constexpr std::uint32_t off =
        1u << Details::Effects | 1u << Details::Focus | 1u << Details::Bloom | 1u << Details::Clouds;
    constexpr std::uint32_t levels = 1u << 13 | 1u << 15 | 1u << 17; // 3 is written as the 2 that is shown
    // All bits were set at first. Landscape stood at 3, which is shown as 2, and one click to the
    // left makes it 1: of its two bits from 11 up, 2u << 11 clears the upper and leaves the lower.
    EXPECT_EQ(game->details.bits, ~(off | levels | 2u << 11));
}

class SmallGraphicsCard : public Settings {
protected:
    void SetUp() override {
        // This is 199 megabytes. It has to be set before the settings are loaded and the menu
        // opens, so that both already find the small card.
        OverrideLocalVideoMemory(199u << 20);
        Settings::SetUp();
    }
    void TearDown() override {
        Settings::TearDown();
        OverrideLocalVideoMemory(0);
    }
};

TEST_F(SmallGraphicsCard, HasCloudsForThoseWhoInsist) {
    GoTo("Graphics");
    Look();
    EXPECT_FALSE(IsOn("Clouds"));
    EXPECT_FALSE(IsOn("Shadows of trees"));
    Toggle("Clouds");
    EXPECT_FALSE(IsOn("Clouds"));
    // The flag frees the clouds alone. They come on without another click, so the click on the
    // disabled box changed nothing underneath.
    game->details.mayShowCloudsIn128Mb = 1;
    Look();
    EXPECT_TRUE(IsOn("Clouds"));
    EXPECT_FALSE(IsOn("Shadows of trees"));
}

TEST_F(Settings, ShipsFlyAsThePageSays) {
    // FindBeside gives the left arrow, and the right one has the next command number.
    const auto step = [&](const char* label, int times) {
        while (times-- > 0)
            Click(FindControl(int(FindBeside<N5wButton>(label)->command) + 1)); // the right arrow
    };
    // The file's number differs from the live flags. In these cases the live 0x20 is set
    // throughout and isn't kept, while 0x40 is kept as 0x20: 0x6D is saved as 45, which is 0x2D,
    // and 0x2D as 13, which is 0x0D. Loading has to undo this.
    const struct {
        int model, levelling;
        bool hold;
        PhysicsMode mode;
        int flags;
        const char* saved;
    } cases[] = {
        {2, 0, true, PhysicsMode::Simulator, 0x6D, "45"}, {1, 0, true, PhysicsMode::Simulator, 0x6C, "44"},
        {0, 1, true, PhysicsMode::Arcade, 0x6F, "47"}, // levelling in air stays behind levelling everywhere
        {0, 2, true, PhysicsMode::Arcade, 0x2D, "13"},    {0, 0, false, PhysicsMode::Arcade, 0x65, "37"},
    };
    for (const auto& now : cases) {
        SetGlobalPhysicsMode(PhysicsMode::Simulator);
        SetGlobalPhysicsFlags(0x6D);
        GoTo("Flight");
        // The steps of a case are counted from the defaults, so this click must come before them.
        Click("Defaults");
        step("Flight model", now.model);
        step("Level the wings", now.levelling);
        if (!now.hold)
            Toggle("Hold level near the ground");
        Click("OK");
        EXPECT_EQ(GetGlobalPhysicsMode(), now.mode) << now.saved;
        EXPECT_EQ(GetGlobalPhysicsFlags(), now.flags) << now.saved;
        EXPECT_EQ(Saved("Physics", "PhysicsFlags"), now.saved);
        game->LoadProfileSettings();
        EXPECT_EQ(GetGlobalPhysicsFlags(), now.flags) << now.saved;
    }
    GoTo("Flight");
    Click("Defaults");
    Click("Cancel");
    // The defaults hold level near the ground, and the last case had switched that off. Its flags
    // must outlast a Cancel.
    EXPECT_EQ(GetGlobalPhysicsFlags(), 0x65);
}

TEST_F(Settings, PagesAreWorkedWithKeysAlone) {
    constexpr int down = 208, up = 200, enter = 28;
    // The first four keys open Options and the other five the sound page. A button added to either
    // page changes these counts.
    for (const int key : {down, down, down, enter, // past the disabled button
                          down, down, down, down, enter})
        Type(key);
    ASSERT_TRUE(Reads("Master volume"));
    // Silence now makes it plain below that the defaults were really set.
    N5sSystem::Get()->SetCategoryVolume(SOUND_MUSIC, 0);
    Type(down);
    Type(down);
    Type(enter); // the defaults
    EXPECT_EQ(N5sSystem::Get()->GetCategoryVolume(SOUND_MUSIC), 0.6f);
    Type(up);
    Type(enter);
    EXPECT_TRUE(Sees("Sound"));
}

TEST_F(Settings, ANewScreenIsKeptWithKeysAlone) {
    DevGetPresentParameters().Windowed = false;
    DevGetPresentParameters().FullScreen_RefreshRateInHz = 144; // isn't in the list
    GoTo("Screen");
    ClickRow(1);
    Click("OK");
    // OK leads to a question first. One step down and Enter must be enough to answer it with yes.
    EXPECT_TRUE(Sees("Keep"));
    Type(208); // down
    Type(28);  // enter
    EXPECT_TRUE(Sees("Screen"));
    EXPECT_EQ(Saved("Video", "ScreenWidth"), "800");
    EXPECT_EQ(Saved("Video", "ScreenRefreshRate"), "60");
}

TEST_F(Settings, AGameKeepsItsScreen) {
    Open(MenuEscape);
    Click("Options");
    EXPECT_TRUE(FindButton("Screen")->IsDisabled());
    // Back returns to the menu from which Options was opened, first that of the running game and
    // later the main one.
    Click("Back");
    EXPECT_TRUE(Sees("Back to the game"));
    Click("Main menu");
    Click("Options");
    EXPECT_FALSE(FindButton("Screen")->IsDisabled());
    Click("Back");
    EXPECT_TRUE(Sees("New game"));
}

} // namespace
