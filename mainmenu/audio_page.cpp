/*
 * Runs the page of volume sliders. While it is shown, each frame copies the sliders into the
 * volume settings, so a change applies without confirming; the values stored on opening are what
 * cancelling goes back to. The 3D check box is read only when the page is confirmed, and only then
 * is anything written to the settings file.
 */
#include "mainmenu/audio_page.h"

#include "engine/gui/system.h"
#include "engine/sound/sound_system.h"
#include "game/profile.h"
#include "game/running_game.h"
#include "platform/files.h"

namespace {

// What is heard at the volumes, in their order.
constexpr N5sSoundBuffer MenuSounds::*samples[] = {nullptr, nullptr, &MenuSounds::speechSample,
                                                   &MenuSounds::effectsSample, &MenuSounds::enginesSample};

// A slider below this counts as muted, and its label appears.
constexpr float Silence = 0.001f;

} // namespace

AudioPage::AudioPage(Menu& menu, MenuKit& kit)
    : MenuPage(menu, kit, "AudioMenu", "audio") {
    build.AddSettingsLook("OptionsMenu");
    build.AddButtonRow({{MenuCommand::CancelAudio, &kit.sounds.cancel},
                        {MenuCommand::ResetAudio, &kit.sounds.reset},
                        {MenuCommand::ConfirmAudio, &kit.sounds.ok}});
    build.AddBackgrounds(6);
    use3dSounds = build.AddCheckBox("CheckBox0_", MenuCommand::Sound3DCheckBox);
    build.AddLabels(6);
    for (int i = 0; i < static_cast<int>(SliderCount); ++i)
        levels[i] = build.AddProgressBar(Numbered("progress_bar%d_", i));
    for (int i = 0; i < static_cast<int>(SliderCount); ++i)
        sliders[i] = build.AddSlider(Numbered("Scroll_bar%d_", i));
    for (int i = 0; i < static_cast<int>(SliderCount); ++i)
        muteLabels[i] = build.AddText(Numbered("disable_text%d_", i), Numbered("disable_text%d", i));
}

bool AudioPage::OnCommand(int command) {
    switch (command) {
    case MenuCommand::OpenAudioPage:
        OpenPage();
        return true;
    case MenuCommand::CancelAudio:
        SetSliders(volumesBefore);
        Leave();
        return true;
    case MenuCommand::ResetAudio:
        ResetAudioPage();
        return true;
    case MenuCommand::ConfirmAudio:
        // SaveSoundSettings writes the volume settings and not the sliders, so these have to be
        // copied first.
        ApplySliders();
        SaveSoundSettings();
        Leave();
        return true;
    default:
        return false;
    }
}

void AudioPage::OpenPage() {
    for (std::size_t i = 0; i < SliderCount; ++i)
        volumesBefore[i] = volumeSettings[i].Get();
    SetSliders(volumesBefore);
    use3dSounds->SetOn(game.profile.use3dSounds);
    menu.Open(Menu::Page::Audio);
}

// Changes the volumes at once but saves nothing; cancelling still brings back those from before
// the page was opened.
void AudioPage::ResetAudioPage() {
    Volumes defaults;
    for (std::size_t i = 0; i < SliderCount; ++i)
        defaults[i] = volumeSettings[i].defaultValue;
    SetSliders(defaults);
    use3dSounds->SetOn(true);
}

void AudioPage::Leave() {
    PlaySample(nullptr); // the mouse may still be over its slider
    menu.Open(Menu::Page::Options);
}

void AudioPage::OnFrame(float) {
    if (!IsShown())
        return;
    ApplySliders();
    ShowLevels();
    const N5wPoint mouse = N5wGetCursorPos();
    // Looked up anew each frame, so a sample starts and ends as the mouse enters and leaves its
    // slider.
    PlaySample(window->FindChildAt(mouse.x, mouse.y));
}

// Applies the values itself, because on cancelling the page closes right afterwards and OnFrame
// does nothing for a hidden page.
void AudioPage::SetSliders(const Volumes& values) {
    for (std::size_t i = 0; i < SliderCount; ++i)
        sliders[i]->position = values[i];
    ApplySliders();
}

void AudioPage::ApplySliders() {
    for (std::size_t i = 0; i < SliderCount; ++i)
        volumeSettings[i].Set(sliders[i]->position);
}

void AudioPage::ShowLevels() {
    for (std::size_t i = 0; i < SliderCount; ++i) {
        levels[i]->value = sliders[i]->position;
        if (sliders[i]->position < Silence)
            muteLabels[i]->Show();
        else
            muteLabels[i]->Hide();
    }
}

// Plays the sample of this slider and stops and rewinds the others, so null silences them all. The
// first two volumes have no sample and are skipped.
void AudioPage::PlaySample(const N5wWindow* slider) {
    for (std::size_t i = 0; i < SliderCount; ++i) {
        if (!samples[i])
            continue;
        N5sSoundBuffer& sample = kit.sounds.*samples[i];
        if (slider == sliders[i]) {
            sample.Play(true);
        } else {
            sample.Stop();
            sample.Rewind();
        }
    }
}

void AudioPage::SaveSoundSettings() {
    const std::string file = game.profile.GetSettingsPath();
    // Lives until the end of the function and so spans all the writes, the one for 3D sound
    // included.
    ProfileBatch batch(file);
    for (const VolumeSetting& volume : volumeSettings)
        WriteProfileString(file, "Sound", volume.key, std::to_string(volume.Get()));
    game.profile.use3dSounds = use3dSounds->IsOn();
    N5sSystem::Get()->Set3DEnabled(game.profile.use3dSounds);
    WriteProfileString(file, "Sound", "Use3dSoundEffects", std::to_string(int(game.profile.use3dSounds)));
}
