/*
 * Lets the player choose a mode and the brightness, and tries a new mode under a question with a
 * time limit. Opening the page fills the lists from the present mode: the depth buttons decide
 * which sizes are listed, and the selected size decides which rates are. Applying remembers the
 * old mode, requests the new one and shows the question; the answer, or the end of the countdown
 * in OnFrame, keeps or reverts it. The profile gets a mode only when it is kept. The brightness
 * lives in the slider until it is saved, and OnFrame passes it to the device while the page is
 * shown.
 */
#include "mainmenu/video_page.h"

#include "engine/core/string_table.h"
#include "engine/render/device.h"
#include "game/running_game.h"
#include "platform/files.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace {

constexpr float AnswerTime = 15; // seconds
// Gives an exponent of 1: 2.5 - 2 * 0.75.
constexpr float DefaultGammaPosition = 0.75f;

// To the right the picture gets brighter.
float GammaAt(float position) { return 2.5f - 2 * position; }
// The inverse of GammaAt, to be changed along with it. Exponents from 2.5 down to 0.5 lie at
// positions from 0 to 1.
float PositionOf(float gamma) { return (2.5f - gamma) / 2; }

} // namespace

// The lists stay empty here; OpenVideoPage fills them. The question has to be made already, since
// GetWayBack and OnFrame ask whether it is visible.
VideoPage::VideoPage(Menu& menu, MenuKit& kit)
    : MenuPage(menu, kit, "VideoMenu", "video")
    , modes(EnumerateVideoModes(*DevGetDirect3D()))
    , modeOfMenu(GetVideoMode()) {
    OfferVideoMode(modes, modeOfMenu); // else "OK" would change what the player hasn't touched
    build.AddSettingsLook("OptionsMenu", MenuBuilder::WithFrame);
    build.AddButtonRow({{MenuCommand::CancelVideo, &kit.sounds.cancel},
                        {MenuCommand::ResetGamma, &kit.sounds.reset},
                        {MenuCommand::ApplyVideoMode, &kit.sounds.ok}});
    build.AddBackgrounds(5);
    build.AddLabels(7);
    sizeList = build.AddList<N5wListBox>("List_box0_", MenuCommand::SelectVideoSize);
    rateList = build.AddList<N5wListBox>("List_box1_", MenuCommand::SelectRefreshRate);
    button16Bits = build.AddRadioButton("RadioButton0_", MenuCommand::Select16Bits);
    button32Bits = build.AddRadioButton("RadioButton1_", MenuCommand::Select32Bits);
    fullscreen = build.AddCheckBox("CheckBox0_", MenuCommand::FullscreenCheckBox);
    gammaLevel = build.AddProgressBar("progress_bar0_");
    gammaSlider = build.AddSlider("Scroll_bar0_");
    MakeQuestion();
}

void VideoPage::MakeQuestion() {
    question =
        new N5wExpertWindow(0, "VideoApplyMenu", {0, 100, 0, 100}, DevMakeColor(0, 0, 0, 110), nullptr);
    question->Hide();
    kit.root->AddChild(question);
    MenuLayout layout("Window");
    auto* box = new N5wExpertWindow(0, "VideoApplyMenu", layout.GetPlace("position_"), MenuWhite,
                                    kit.GetTexture(layout.GetText("Texture_name")));
    MenuBuilder::Outline(*box);
    // The box is the only child added to the outer window, and ApplySelectedVideoMode gives the
    // focus to the first child. Another one put before it would get the keys instead.
    question->AddChild(box);

    MenuBuilder inside(kit, "Window", *box);
    inside.font = &kit.pagerFont;
    questionText = inside.AddText("text_");
    inside.AddButtonRow({{MenuCommand::KeepVideoMode}, {MenuCommand::RevertVideoMode}});
}

bool VideoPage::OnCommand(int command) {
    switch (command) {
    case MenuCommand::OpenVideoPage:
        ShowGamma(game.profile.gamma);
        RefreshVideoPage();
        menu.Open(Menu::Page::Video);
        return true;
    // Only the brightness has to be taken back, because it was seen while the slider moved. Chosen
    // sizes and rates have changed nothing until they are applied.
    case MenuCommand::CancelVideo:
        ShowGamma(game.profile.gamma);
        menu.Open(Menu::Page::Options);
        return true;
    // Moving the slider is enough: the next OnFrame applies it. The profile keeps its old value
    // until the player confirms.
    case MenuCommand::ResetGamma:
        gammaSlider->position = DefaultGammaPosition;
        return true;
    case MenuCommand::ApplyVideoMode:
        ApplySelectedVideoMode();
        return true;
    // Each depth has sizes of its own, so the rows on show no longer match the pressed button.
    case MenuCommand::Select16Bits:
    case MenuCommand::Select32Bits:
        FillVideoSizeList();
        return true;
    case MenuCommand::SelectVideoSize:
        if (KeepSelection(*sizeList, sizeRow))
            FillRefreshRateList();
        return true;
    case MenuCommand::SelectRefreshRate:
        KeepSelection(*rateList, rateRow);
        return true;
    case MenuCommand::KeepVideoMode:
        KeepVideoMode();
        return true;
    case MenuCommand::RevertVideoMode:
        RevertVideoMode();
        return true;
    default:
        return false;
    }
}

// While the question is open, going back answers it with no instead of leaving the page with the
// new mode in force.
int VideoPage::GetWayBack() const {
    return question->IsVisible() ? MenuCommand::RevertVideoMode : MenuCommand::CancelVideo;
}

// Here the mode is requested without a question. If the profile's mode can't be used, the present
// one stays.
void VideoPage::OnProfileChosen() {
    if (const std::optional<VideoMode> mode = ReadVideoMode(game.profile.GetSettingsPath(), modes))
        RequestVideoMode(game, *mode);
}

void VideoPage::OnFrame(float seconds) {
    sizeList->scrollBar->speed = rateList->scrollBar->speed = seconds;
    // The menu isn't rebuilt before the question is answered: its window, the countdown and the
    // mode to return to belong to this page. If the player reverts to the size that the menu was
    // made for, no rebuild is needed at all.
    if (question->IsVisible())
        CountDown(seconds);
    else
        RebuildMenuForNewSize();
    if (IsShown()) {
        gammaLevel->value = gammaSlider->position;
        DevSetGammaExponent(GetGamma());
        DevApplyGamma();
    }
}

// ---- The lists

// One row is always chosen: a click beside all rows changes nothing. True when it is another one now.
bool VideoPage::KeepSelection(N5wListBox& list, int& row) {
    if (list.GetSelection() < 0)
        list.SetSelection(row);
    return std::exchange(row, list.GetSelection()) != row;
}

// The depth buttons are set before the lists are filled, since the size list is chosen by them.
void VideoPage::RefreshVideoPage() {
    fullscreen->SetOn(GetVideoMode().fullscreen);
    const bool has16Bits = GetVideoMode().depth == 16;
    button16Bits->SetStateBit(N5wgWindow::Pressed, has16Bits);
    button32Bits->SetStateBit(N5wgWindow::Pressed, !has16Bits);
    FillVideoSizeList();
}

void VideoPage::FillVideoSizeList() {
    sizeList->Clear();
    sizeList->scrollBar->position = 0;
    const std::vector<VideoSizes>& sizes = GetSizesForSelectedDepth();
    for (const VideoSizes& size : sizes)
        sizeList->AddItem(std::to_string(size.width) + " x " + std::to_string(size.height));
    // Signed, because the differences below may be negative. Only widths are compared: at 1024, a
    // list with 800 and 1280 selects 800, at a distance of 224 against 256. Without any sizes the
    // row is -1, and the rate list stays empty too.
    const int now = static_cast<int>(GetVideoMode().width);
    const auto nearest = std::min_element(sizes.begin(), sizes.end(), [&](const auto& a, const auto& b) {
        return std::abs(static_cast<int>(a.width) - now) < std::abs(static_cast<int>(b.width) - now);
    });
    sizeRow = nearest == sizes.end() ? -1 : static_cast<int>(nearest - sizes.begin());
    sizeList->SelectAndShow(sizeRow);
    FillRefreshRateList();
}

void VideoPage::FillRefreshRateList() {
    rateList->Clear();
    rateList->scrollBar->position = 0;
    const VideoSizes* size = GetSelectedSize();
    if (!size)
        return;
    for (const UINT rate : size->rates)
        rateList->AddItem(std::to_string(rate) + " Hz");
    // Starts from the present rate again, not from the row chosen for another size: the same row
    // may stand for a different rate there.
    rateRow = static_cast<int>(FindNearestRate(size->rates, GetVideoMode().refreshRate));
    rateList->SelectAndShow(rateRow);
}

const std::vector<VideoSizes>& VideoPage::GetSizesForSelectedDepth() const {
    // Static because a reference is returned; a local vector would be gone by then.
    static const std::vector<VideoSizes> none;
    const UINT depth = button16Bits->IsPressed() ? 16 : 32;
    const auto found =
        std::find_if(modes.begin(), modes.end(), [&](const auto& colours) { return colours.depth == depth; });
    return found == modes.end() ? none : found->sizes;
}

const VideoSizes* VideoPage::GetSelectedSize() const {
    const int row = sizeList->GetSelection();
    // Rows and sizes share one order, so the row serves as index, as long as the list was filled
    // for the depth that is pressed now. The pointer leads into modes, which isn't changed after
    // the constructor.
    return row < 0 ? nullptr : &GetSizesForSelectedDepth()[static_cast<std::size_t>(row)];
}

// ---- A new mode

void VideoPage::ApplySelectedVideoMode() {
    const VideoSizes* size = GetSelectedSize();
    const int rate = rateList->GetSelection();
    if (!size || rate < 0)
        return;
    // Must come before the request, which overwrites what GetVideoMode reads.
    previousMode = GetVideoMode();
    if (!RequestVideoMode(game, {size->width, size->height, size->rates[static_cast<std::size_t>(rate)],
                                 button16Bits->IsPressed() ? 16u : 32u, fullscreen->IsOn()})) {
        // The mode is in force already, so there is nothing to ask, but the slider may have been
        // moved.
        SaveGamma();
        menu.Open(Menu::Page::Options);
        return;
    }
    secondsLeft = AnswerTime;
    question->Show();
    N5wSetFocus(question->GetFirstChild()); // the arrow keys choose between its buttons
}

void VideoPage::KeepVideoMode() {
    question->Hide();
    SaveGamma();
    // Writes the mode in force, not the selected rows. For a window that includes the desktop's
    // refresh rate.
    SaveVideoMode(game.profile.GetSettingsPath(), GetVideoMode());
    menu.Open(Menu::Page::Options);
}

void VideoPage::RevertVideoMode() {
    question->Hide();
    RequestVideoMode(game, previousMode);
    // Can show the old mode at once, although the device is reset later: the request has already
    // put it into the present parameters. The slider stays where the player left it.
    RefreshVideoPage();
    Show(); // gets the keys back
}

void VideoPage::CountDown(float seconds) {
    // The fraction is cut off: the text starts at 15, shows 14 as soon as less than 15 seconds are
    // left, and 0 during the last second.
    questionText->SetText(
        FillIn(Localise("menu_video_apply_text"), std::to_string(static_cast<int>(secondsLeft))));
    secondsLeft -= seconds;
    // The same command as that of the button, so running out of time and refusing take one path.
    if (secondsLeft < 0)
        menu.Send(MenuCommand::RevertVideoMode);
}

void VideoPage::RebuildMenuForNewSize() {
    const VideoMode now = GetVideoMode();
    // A new depth or rate alone needs no other fonts or pictures.
    if (now.width != modeOfMenu.width || now.height != modeOfMenu.height)
        game.requests.rebuildMenu = true;
}

// ---- The brightness

void VideoPage::ShowGamma(float gamma) {
    // The slider has to follow, else OnFrame would put its old position into force again on the
    // next frame.
    gammaSlider->position = PositionOf(gamma);
    DevSetGammaExponent(gamma);
    DevApplyGamma();
}

float VideoPage::GetGamma() const { return GammaAt(gammaSlider->position); }

void VideoPage::SaveGamma() {
    // Both copies are needed: opening and cancelling the page take the value from the profile in
    // memory, not from its file.
    game.profile.gamma = GetGamma();
    WriteProfileString(game.profile.GetSettingsPath(), "Video", "Gamma", std::to_string(game.profile.gamma));
}
