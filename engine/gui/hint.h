#pragma once

#include "engine/gui/text_window.h"
#include "engine/gui/texture_window.h"

// A tooltip: a text in a frame of nine pieces, which lies above the middle of the window that has it, or
// below it at the upper edge of the screen.
class N5wgHint : public N5wWindow {
public:
    // The texture's rectangle holds the frame: its thirds are the corners, edges and the background. A
    // backslash and an "n" in the text begin a new line.
    N5wgHint(const N5wRectangle& textureRectangle, float borderWidth, float borderHeight,
             IDirect3DTexture9* texture, N5fFont* font, std::string_view text);

    void SetText(std::string_view text);
    const std::string& GetText() const { return textWindow->GetText(); }

    // Places everything for the parent, within the screen's width. Done each time before it is shown.
    void LayOut();

    // All places are relative to the parent.
    enum Piece { Background, LeftUp, RightUp, LeftDown, RightDown, Up, Down, Left, Right, PieceCount };
    std::array<N5wTextureText*, PieceCount> pieces;
    N5wText* textWindow;

protected:
    float halfBorderWidth, halfBorderHeight;
};
