#pragma once

#include "hudmenus/captions.h"
#include "hudmenus/hud_modes.h"
#include "hudmenus/mark_pictures.h"
#include "hudmenus/shaded_texts.h"
#include "windows/screen_quads.h"

#include <vector>

class LiveObject;
class Weapon;

// Frames round what is seen, with what is to be known of it.
class MarkFrames {
public:
    MarkFrames(RunningGame& game, const HudModes& modes, const MarkPictures& pictures);

    // The words find room beside the places that are taken. A launcher locks on to the target; null when the
    // player has none at hand.
    void Draw(std::vector<Square>& squares, std::vector<CaptionPlace> taken, const Weapon* launcher);

private:
    void KeepCaptionsOff(const std::vector<Square>& squares);
    void Draw(std::vector<Square>& squares, std::size_t index, const Weapon* launcher);
    bool IsCloseUp(const Square& square);
    void DrawCaption(const ScreenQuads::Shape& frame, const N5String& text, DWORD colour, bool isSelected);
    void DrawCorners();
    void DrawCondition(const Square& square, const ScreenQuads::Shape& frame);
    void DrawLock(const Square& square, const ScreenQuads::Shape& frame, const Weapon& launcher);

    RunningGame& game;
    const HudModes& modes;
    const MarkPictures& pictures;
    const UnitTexts units;
    ScreenQuads quads;
    ShadedTexts texts;

    struct Frame {
        MarkPicture corner;
        ScreenQuads::Shape shape;
        float pixels; // of a corner
    };
    std::vector<Frame> frames;                            // of this picture, to be drawn together
    std::vector<CaptionPlace> captions;                   // of this picture, and what else they may not cover
    std::vector<const LiveObject*> closeUps, oldCloseUps; // in this picture and the one before; to compare
};
