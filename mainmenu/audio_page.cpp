#include "mainmenu/audio_page.h"

#include "app/game_app.h"
#include "app/sound/sound_system.h"
#include "engine/gui/system.h"
#include "platform/files.h"

namespace {

struct Volume {
    int category; // 0: of all sounds
    const char* key;
    float defaultValue;
    N5sSoundBuffer MenuSounds::*sample = nullptr;

    float Get() const {
        return category ? N5sSystem::Get()->GetCategoryVolume(category) : N5sSystem::Get()->GetGlobalVolume();
    }
    void Set(float value) const {
        if (category)
            N5sSystem::Get()->SetCategoryVolume(category, value);
        else
            N5sSystem::Get()->SetGlobalVolume(value);
    }
};

constexpr Volume volumes[] = {
    {0, "GlobalVolume", 0.7f},
    {SOUND_MUSIC, "MusicVolume", 0.6f},
    {SOUND_SPEECH, "SpeachVolume", 0.9f, &MenuSounds::speechSample},
    {SOUND_EFFECTS, "EffectsVolume", 0.9f, &MenuSounds::effectsSample},
    {SOUND_ENGINES, "EnginesVolume", 0.9f, &MenuSounds::enginesSample},
};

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
        SetSliders({volumes[0].defaultValue, volumes[1].defaultValue, volumes[2].defaultValue,
                    volumes[3].defaultValue, volumes[4].defaultValue});
        use3dSounds->SetOn(true);
        return true;
    case MenuCommand::ConfirmAudio:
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
        volumesBefore[i] = volumes[i].Get();
    SetSliders(volumesBefore);
    use3dSounds->SetOn(game.use3dSounds);
    menu.Open(Menu::Page::Audio);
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
    PlaySample(window->FindChildAt(mouse.x, mouse.y));
}

void AudioPage::SetSliders(const Volumes& values) {
    for (std::size_t i = 0; i < SliderCount; ++i)
        sliders[i]->position = values[i];
    ApplySliders();
}

void AudioPage::ApplySliders() {
    for (std::size_t i = 0; i < SliderCount; ++i)
        volumes[i].Set(sliders[i]->position);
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

void AudioPage::PlaySample(const N5wWindow* slider) {
    for (std::size_t i = 0; i < SliderCount; ++i) {
        if (!volumes[i].sample)
            continue;
        N5sSoundBuffer& sample = kit.sounds.*volumes[i].sample;
        if (slider == sliders[i]) {
            sample.Play(true);
        } else {
            sample.Stop();
            sample.Rewind();
        }
    }
}

void AudioPage::SaveSoundSettings() {
    const std::string file = game.GetProfileSettingsPath();
    ProfileBatch batch(file);
    for (const Volume& volume : volumes)
        WriteProfileString(file, "Sound", volume.key, std::to_string(volume.Get()));
    game.use3dSounds = use3dSounds->IsOn();
    WriteProfileString(file, "Sound", "Use3dSoundEffects", std::to_string(int(game.use3dSounds)));
}
