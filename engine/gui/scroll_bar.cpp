/*
 * Moves a scroll bar's thumb and keeps its sounds in step with the buttons. The arrows and the
 * thumb report presses and releases to OnCommand, which only switches the sounds. The movement
 * happens once a frame in OnDraw, which reads the state of the buttons, changes the position and
 * ends with Layout. So the position may leave 0 to 1 for a moment, until Layout clamps it and
 * places the thumb.
 */
#include "engine/gui/scroll_bar.h"

#include "engine/gui/system.h"

#include <algorithm>
#include <cmath>

namespace {

enum Command {
    FirstArrowPressed = 1,
    FirstArrowReleased,
    LastArrowPressed,
    LastArrowReleased,
    ThumbPressed,
    ThumbReleased
};

} // namespace

N5wScrollTrack::N5wScrollTrack(int identifier, const char* name, const N5wRectangle& place,
                               const N5wScrollBarLook& look, bool vertical)
    : N5wTextureText(identifier, name, place, look.track,
                     look.trackTexture ? look.trackTexture : look.textures.normal)
    , vertical(vertical)
    , arrowLength(look.arrowLength)
    , thumbLength(look.thumbLength) {
    const auto addButton = [&](const char* buttonName, const N5wRectangle& part, const N5wRectangle& texture,
                               Command pressed, Command released) {
        auto* button = new N5wButtonFC(0, buttonName, part, texture, pressed, released, this, look.textures);
        AddChild(button);
        return button;
    };
    firstArrow = addButton("FirstArrow", GetPart(0, arrowLength), look.firstArrow, FirstArrowPressed,
                           FirstArrowReleased);
    lastArrow = addButton("LastArrow", GetPart(GetLength() - arrowLength, GetLength()), look.lastArrow,
                          LastArrowPressed, LastArrowReleased);
    // The thumb starts with an empty rectangle; Layout below gives it its place, so it must come
    // after this.
    thumb = addButton("Thumb", {}, look.thumb, ThumbPressed, ThumbReleased);
    if (std::abs(2 * arrowLength - GetLength()) < 0.001f) // no room between the arrows
        thumb->Hide();
    Layout();
}

// The sounds loop until they are stopped and belong to somebody else, so they must still exist
// here.
N5wScrollTrack::~N5wScrollTrack() {
    for (LoopingSound& sound : sounds)
        sound.Play(false);
}

N5wRectangle N5wScrollTrack::GetPart(float start, float end) const {
    const N5wRectangle& place = GetRectangle();
    return vertical ? N5wRectangle{0, place.Width(), start, end}
                    : N5wRectangle{start, end, 0, place.Height()};
}

void N5wScrollTrack::Layout() {
    position = std::clamp(position, 0.0f, 1.0f);
    const float start = arrowLength + GetWay() * position;
    thumb->SetRectangle(GetPart(start, start + thumbLength));
}

// With a length of 100, arrows of 10 and a fraction of 0.25 the thumb gets 0.25 * 80 = 20, which
// leaves it a way of 60.
void N5wScrollTrack::SetThumbSize(float fraction) {
    thumbLength = std::clamp(fraction, 0.0f, 1.0f) * (GetLength() - 2 * arrowLength);
    Layout();
}

void N5wScrollTrack::OnDraw() {
    UpdateSounds(); // the mouse may have been taken away
    N5wTextureText::OnDraw();
    position += static_cast<float>(GetDirection()) * GetArrowStep();
    if (thumb->IsHeld()) {
        const N5wPoint cursor = N5wGetCursorPos(), corner = GetScreenPosition();
        const float mouse = vertical ? cursor.y - corner.y : cursor.x - corner.x;
        // The middle of the thumb goes under the mouse: with arrows of 10, a thumb of 20 and a way
        // of 60, a mouse at 50 gives (50 - 10 - 10) / 60 = 0.5. A thumb that fills the way would
        // divide by zero.
        position = GetWay() > 0.000001f ? (mouse - arrowLength - thumbLength / 2) / GetWay() : 0;
    }
    Layout();
}

void N5wScrollTrack::OnLeftButtonDown(float x, float y) {
    if (thumb->IsVisible())
        thumb->OnLeftButtonDown(x, y);
}

// Both arrows together cancel out to 0.
int N5wScrollTrack::GetDirection() const { return lastArrow->IsPressed() - firstArrow->IsPressed(); }

void N5wScrollTrack::OnCommand(std::intptr_t) { UpdateSounds(); }

// A positive delta goes back towards 0: 120 with 20 lines moves by 120 / 20 / 12 = 0.5. The thumb
// follows at the next Layout.
void N5wVerticalScrollBar::TurnWheel(int delta, int lines) {
    const float way = static_cast<float>(delta) / static_cast<float>(std::max(lines, 1)) / 12;
    position = std::clamp(position - way, 0.0f, 1.0f);
}

// ---- Sounds

void N5wScrollTrack::UpdateSounds() {
    sounds[ArrowSound].Play(GetDirection() != 0);
    sounds[DragSound].Play(thumb->IsHeld());
}

void N5wScrollTrack::LoopingSound::Play(bool on) {
    // UpdateSounds calls this in every frame, so only a change may start or stop the sound.
    if (!sound || on == playing)
        return;
    playing = on;
    if (on) {
        sound->Play(true);
    } else {
        sound->Stop();
        sound->Rewind();
    }
}
