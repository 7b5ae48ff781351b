#pragma once

#include "mainmenu/page.h"
#include "mainmenu/video_modes.h"

// The screen's size, colours and refresh rate, and the brightness, which is seen while it is moved. A new
// mode is tried at once: it goes again if nobody says in time that it may stay.
class VideoPage final : public MenuPage {
public:
    VideoPage(Menu& menu, MenuKit& kit);
    bool OnCommand(int command) override;
    int GetWayBack() const override;
    void OnFrame(float seconds) override;
    void OnProfileChosen() override;

private:
    void MakeQuestion();
    void RefreshVideoPage(); // shows the present mode
    void FillVideoSizeList();
    void FillRefreshRateList();

    const std::vector<VideoSizes>& GetSizesForSelectedDepth() const;
    const VideoSizes* GetSelectedSize() const; // null when there is none

    static bool KeepSelection(N5wListBox& list, int& row);

    void ApplySelectedVideoMode();
    void KeepVideoMode();
    void RevertVideoMode();
    void CountDown(float seconds);
    void RebuildMenuForNewSize();

    void ShowGamma(float gamma);
    float GetGamma() const;
    void SaveGamma();

    std::vector<VideoEnumeration> modes;
    N5wListBox *sizeList, *rateList;
    int sizeRow = -1, rateRow = -1; // chosen last
    N5wCheckBox* fullscreen;
    N5wRadioButton *button16Bits, *button32Bits;
    N5wProgressBar* gammaLevel;
    N5wScrollBar* gammaSlider;

    // "Keep this mode?" It keeps the mouse away from all pages.
    N5wExpertWindow* question;
    N5wText* questionText;
    float secondsLeft = 0;
    VideoMode previousMode = {};

    const VideoMode modeOfMenu; // that its fonts and pictures were chosen for
};
