#pragma once

#include "engine/gui/button.h"

#include <array>

// How a scroll bar looks. Rectangles are parts of the textures, lengths run along the bar.
struct N5wScrollBarLook {
    N5wRectangle firstArrow, lastArrow, thumb, track; // the first arrow is the upper or left one
    N5wStateTextures textures;                        // of arrows and thumb; the track has the normal one
    float arrowLength, thumbLength;
    IDirect3DTexture9* trackTexture = nullptr; // if it has one of its own
};

// A track with an arrow button at each end and a thumb between them, in either direction.
class N5wScrollTrack : public N5wTextureText {
public:
    float position = 0; // 0 to 1, for the owner to read and write

    // The thumb's length as a part of the way between the arrows.
    void SetThumbSize(float fraction);
    void Layout(); // puts the thumb where the position says

    enum Sound { ArrowSound = 0, DragSound = 1 }; // played as long as an arrow or the thumb is held
    void SetSound(int index, N5wSound* sound) { sounds[index].sound = sound; }

    void OnDraw() override;
    void OnLeftButtonDown(float x, float y) override; // the thumb comes to the mouse
    void OnCommand(std::intptr_t command) override;   // of the arrows and the thumb
    void OnFocusGained() override { thumb->OnFocusGained(); }
    void OnFocusLost() override { thumb->OnFocusLost(); }

protected:
    N5wScrollTrack(int identifier, const char* name, const N5wRectangle& place, const N5wScrollBarLook& look,
                   bool vertical);
    ~N5wScrollTrack() override;

    virtual float GetArrowStep() const = 0; // in a frame

private:
    struct LoopingSound {
        N5wSound* sound = nullptr;
        bool playing = false;
        void Play(bool on);
    };

    float GetLength() const { return vertical ? GetRectangle().Height() : GetRectangle().Width(); }
    N5wRectangle GetPart(float start, float end) const; // of the bar, across its whole width
    float GetWay() const { return GetLength() - 2 * arrowLength - thumbLength; } // of the thumb
    int GetDirection() const;
    void UpdateSounds();

    const bool vertical;
    const float arrowLength;
    float thumbLength;
    N5wButtonFC *firstArrow, *lastArrow, *thumb;
    std::array<LoopingSound, 2> sounds;
};

class N5wVerticalScrollBar : public N5wScrollTrack {
public:
    N5wVerticalScrollBar(int identifier, const char* name, const N5wRectangle& place,
                         const N5wScrollBarLook& look)
        : N5wScrollTrack(identifier, name, place, look, true) {}

    // An arrow moves the position by ten times their product in each frame. The owner may give the frame's
    // seconds as the speed and one line's share of the content as the factor.
    float speed = 0.01f, speedFactor = 1;

    void TurnWheel(int delta, int lines); // of the content

protected:
    float GetArrowStep() const override { return speed * speedFactor * 10; }
};

// The horizontal one.
class N5wScrollBar : public N5wScrollTrack {
public:
    N5wScrollBar(int identifier, const char* name, const N5wRectangle& place, const N5wScrollBarLook& look)
        : N5wScrollTrack(identifier, name, place, look, false) {}

protected:
    float GetArrowStep() const override { return 0.005f; }
};
