/*
 * Draws one picture's frames with their captions, lock bars and condition bars. The public Draw
 * fills the list of places that captions must avoid, then handles the squares one by one. Corners
 * of ordinary frames are collected on the way and drawn in groups after the loop, and the words
 * come last. The list of close-ups is kept from one picture to the next, so Draw is to be called
 * once a picture.
 */
#include "hudmenus/mark_frames.h"

#include "engine/gui/font.h"
#include "game/running_game.h"
#include "hudmenus/sight_panel.h"
#include "player/gun_post.h"
#include "weaponry/weapon.h"
#include "windows/window_helpers.h"
#include "world/location_object.h"

#include <algorithm>
#include <cmath>
#include <utility>

MarkFrames::MarkFrames(RunningGame& game, const HudModes& modes, const MarkPictures& pictures)
    : game(game)
    , modes(modes)
    , pictures(pictures)
    , quads("Hud")
    , texts(game) {}

void MarkFrames::Draw(std::vector<Square>& squares, std::vector<CaptionPlace> taken, const Weapon* launcher) {
    // The last picture's close-ups become the old ones, and the list for this picture starts
    // empty.
    closeUps.swap(oldCloseUps);
    closeUps.clear();
    captions = std::move(taken);
    // Stable, so squares keep their order within each of the two groups from picture to picture.
    // Captions then don't change places without cause.
    std::ranges::stable_partition(squares, &Square::selected); // whose words find room first
    // Must come before the loop: a caption placed for the first square has to avoid the frames of
    // the later ones too.
    KeepCaptionsOff(squares);
    for (std::size_t i = 0; i < squares.size(); ++i)
        Draw(squares, i, launcher);
    DrawCorners();
    texts.Draw();
}

// What fills the picture needs no frame round it, until it is clearly smaller again.
bool MarkFrames::IsCloseUp(const Square& square) {
    // Two limits keep the frame from flickering. At a width of 0.6 an object stays a close-up if
    // it was one in the last picture, but doesn't become one.
    constexpr float large = 0.675f, stillLarge = 0.5625f;
    // A square without an object can't be recognised again, so the larger limit holds for it in
    // each picture.
    const bool wasCloseUp =
        square.object && std::ranges::find(oldCloseUps, square.object) != oldCloseUps.end();
    const bool is = square.width > (wasCloseUp ? stillLarge : large);
    if (is)
        closeUps.push_back(square.object);
    return is;
}

void MarkFrames::Draw(std::vector<Square>& squares, std::size_t index, const Weapon* launcher) {
    const Square& square = squares[index];
    const int mode = modes.Get(square.side);
    // This comes before IsCloseUp, so an object whose side isn't shown also drops out of the list
    // of close-ups.
    if (mode == Nothing)
        return;
    const bool isCheckPoint = square.sort == Mark::CheckPoint,
               isBehindHull = square.sort == Mark::StationPart && square.turnedAway;
    constexpr std::uint8_t faint = 80;
    // The order of the tests matters: a selected part behind the hull is fully opaque, not faint.
    const std::uint8_t alpha = square.selected || isCheckPoint ? 255
                               : isBehindHull                  ? faint
                                                               : HudAlphaForDistance(square.GetDistance());
    const bool isCloseUp = !isCheckPoint && IsCloseUp(square);
    // A close-up gets a small frame at its centre instead. Caption, corners and bars are all
    // placed by this frame, not by the square's real size.
    const ScreenQuads::Shape frame{
        square.x, square.y,    isCloseUp ? 0.03f : square.width, isCloseUp ? 0.03f : square.height,
        0,        White(alpha)};
    // The caption of a part behind the hull keeps full opacity though its frame is faint, and is
    // written even where there is no room beside it.
    DrawCaption(frame, GetCaption(squares, index, mode, units),
                WithAlpha(MarkPictures::GetColour(square), isBehindHull ? 255 : alpha),
                square.selected || isBehindHull);
    if (isCheckPoint) {
        quads.Add({square.x, square.y, 0.03f, 0.03f, 0, White(alpha)});
        return quads.Draw(pictures[MarkPicture::CheckPointMark]);
    }
    const MarkPicture picture = MarkPictures::GetCorner(square);
    IDirect3DTexture9* const corner = pictures[picture];
    TextureLevelDesc size{};
    if (corner)
        DevGetTextureLevelDesc(size, corner, 0);
    const float pixels = std::round(static_cast<float>(size.width) * GetLayoutZoom());
    // Ordinary frames wait for DrawCorners. A marked one has two sets of corners and is drawn at
    // once, outside the groups.
    if (!square.marked) {
        frames.push_back({picture, frame, pixels});
    } else {
        quads.AddCorners(frame, pixels, 0);
        quads.AddCorners(frame, pixels, std::round(5 * GetLayoutZoom()));
        quads.Draw(corner);
    }

    if (!isBehindHull)
        DrawCondition(square, frame);
    const bool isTarget = square.marked || square.sort == Mark::ChosenPart;
    // The sign that one cannot fire takes the place of the lock bar; they are not shown together.
    if (square.hidden || (square.sort == Mark::ChosenPart && square.turnedAway)) {
        quads.Add({square.x, square.y, 0.02f, 0.02f});
        quads.Draw(pictures[MarkPicture::CannotFire]);
    } else if (launcher && isTarget && square.side == Enemy) {
        DrawLock(square, frame, *launcher);
    }
}

// In a battle there are many: those that look alike are one draw.
void MarkFrames::DrawCorners() {
    // Sorting brings equal pictures together, and a group is drawn when the next frame has another
    // picture or there is none. Corners 3, 5, 3 become 3, 3, 5 and take two draws.
    std::ranges::stable_sort(frames, {}, &Frame::corner);
    for (std::size_t i = 0; i < frames.size(); ++i) {
        quads.AddCorners(frames[i].shape, frames[i].pixels, 0);
        if (i + 1 == frames.size() || frames[i + 1].corner != frames[i].corner)
            quads.Draw(pictures[frames[i].corner]);
    }
    frames.clear();
}

// How far a missile's lock has come, on the upper edge of its target's frame.
void MarkFrames::DrawLock(const Square& square, const ScreenQuads::Shape& frame, const Weapon& launcher) {
    const float progress = launcher.GetLockProgress();
    if (progress <= 0)
        return;
    const float pixels = 5 * GetLayoutZoom(), height = pixels / N5fFont::GetScreenSize().height,
                width = frame.width * progress;
    const bool inRange = square.GetDistance() < launcher.GetRange();
    const bool ready = inRange && launcher.IsLocked() && launcher.GetReadiness() >= 1;
    // A shape is placed by its centre, so the bar moves left by half of what it lacks and grows
    // from the left edge. With a frame 0.2 wide and progress 0.25 it is 0.05 wide and its centre
    // is 0.075 left of the frame's.
    quads.Add({frame.x - (frame.width - width) / 2, frame.y - frame.height * ScreenQuads::Aspect / 2, width,
               height / ScreenQuads::Aspect, 0, ready ? DevMakeColor(0, 255, 0, 255) : MarkPictures::Red});
    quads.Draw(pictures[MarkPicture::LockBar]);
}

// How much is left of what the player is to shoot at or to look after, below its frame.
void MarkFrames::DrawCondition(const Square& square, const ScreenQuads::Shape& frame) {
    constexpr float most = 0.06f;
    // Negative damage means no bar. An undamaged object has none either, unless it is a part,
    // whose full bar is shown.
    if (square.damage < 0 || square.destroyed || (square.damage == 0 && !square.IsPart()))
        return;
    const float width = std::min(frame.width, most), left = 1 - square.damage,
                height = 4 * GetLayoutZoom() / N5fFont::GetScreenSize().height,
                y = frame.y + frame.height * ScreenQuads::Aspect / 2 + height;
    // Keeps the left end fixed, whatever part is filled. With damage 0.25 and a width of 0.06 the
    // coloured bar is 0.045 wide, its centre 0.0075 to the left.
    const auto add = [&](float part, DWORD colour) {
        quads.Add(
            {frame.x - width * (1 - part) / 2, y, width * part, height / ScreenQuads::Aspect, 0, colour});
    };
    // The dark bar of full width goes first, as the coloured one lies on top of it.
    add(1, DevMakeColor(0, 0, 0, 160));
    add(left, GetBarColour(left));
    quads.Draw(pictures[MarkPicture::LockBar]);
}

void MarkFrames::KeepCaptionsOff(const std::vector<Square>& squares) {
    constexpr float large = 0.2f; // there is room in it
    for (const Square& square : squares) {
        // Heights of shapes are in the unit of their widths; Aspect turns them into parts of the
        // screen's height, as captions need them.
        const float tall = square.height * ScreenQuads::Aspect;
        if (square.width < large)
            captions.push_back({square.x - square.width / 2, square.y - tall / 2, square.width, tall});
    }
}

// In a crowd only the target and ships with room beside their frames are named.
void MarkFrames::DrawCaption(const ScreenQuads::Shape& frame, const N5String& text, DWORD colour,
                             bool isSelected) {
    const bool keysAreInTheWay = game.showsHudHelp && !FindGunPost(game.innerObject); // there are few
    if (!game.font || text.IsEmpty() || keysAreInTheWay)
        return;
    const float tall = frame.height * ScreenQuads::Aspect;
    const auto lines = static_cast<float>(1 + std::ranges::count(text.View(), '\n'));
    const CaptionPlace place =
        PlaceCaption({frame.x - frame.width / 2, frame.y - tall / 2, frame.width, tall},
                     game.font->GetTextWidth(text), game.font->GetHeight() * lines, captions);
    // PlaceCaption may have moved the words far off to find room. For a frame 0.1 tall with its
    // top at 0.3, a caption whose top lies between 0.2 and 0.4 still counts as beside it.
    const bool isBeside = std::abs(place.top - std::max(frame.y - tall / 2, 0.0f)) < tall;
    if (!isSelected && !isBeside)
        return;
    // Added after the test above, so a caption that is dropped takes no room from later ones.
    captions.push_back(place);
    texts.Write(place.left, place.top, colour, text);
}
