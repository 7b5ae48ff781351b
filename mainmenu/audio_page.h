#pragma once

#include "mainmenu/page.h"

#include <array>

// The volumes, heard while they are moved, and whether sounds have a place.
class AudioPage final : public MenuPage {
public:
    AudioPage(Menu& menu, MenuKit& kit);
    bool OnCommand(int command) override;
    int GetWayBack() const override { return MenuCommand::CancelAudio; }
    void OnFrame(float seconds) override;

private:
    static constexpr std::size_t SliderCount = 5;
    using Volumes = std::array<float, SliderCount>; // from top to bottom

    void OpenPage();
    void ResetAudioPage();
    void Leave();
    void SetSliders(const Volumes& volumes);
    void ApplySliders();
    void ShowLevels();
    void PlaySample(const N5wWindow* slider); // what is heard at this slider's volume; null: nothing
    void SaveSoundSettings();

    N5wCheckBox* use3dSounds;
    std::array<N5wScrollBar*, SliderCount> sliders;
    std::array<N5wProgressBar*, SliderCount> levels;
    std::array<N5wText*, SliderCount> muteLabels;
    Volumes volumesBefore = {}; // when the page was opened
};
