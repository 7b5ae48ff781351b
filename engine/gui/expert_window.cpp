/*
 * Draws the background of a page and shares out the keys among its children. Up and down walk the
 * focus round the children, while other keys reach the line even when another window has the
 * focus. Once the line has made use of a key, the focus moves to it.
 */
#include "engine/gui/expert_window.h"

#include "engine/gui/system.h"
#include "platform/input.h"

N5wExpertWindow::N5wExpertWindow(int identifier, const char* name, const N5wRectangle& place, DWORD colour,
                                 IDirect3DTexture9* texture, const N5wRectangle& textureRectangle)
    : N5wgWindow(identifier, name, place) {
    textures[0] = texture;
    material = N5wMakeMaterial(colour);
    quad.Fill(N5wMakeQuad(N5wUnitSquare, textureRectangle));
}

void N5wExpertWindow::OnDraw() {
    N5wgWindow::OnDraw();
    ApplyMaterial();
    DrawQuad(quad);
}

void N5wExpertWindow::OnShow() { GiveKeysTo(GetIdleOwner()); }

void N5wExpertWindow::GiveKeysTo(N5wWindow* window) {
    N5wSetFocus(window);
    N5wWindow* const lit = usesEnter ? N5wGetActiveSystem()->GetHoverWindow() : nullptr;
    if (lit && lit != N5wGetFocus())
        lit->OnFocusLost(); // which it never had
}

// An edit box acts on a release only if it has noted the press, so both have to be passed on.
int N5wExpertWindow::OnKeyDown(int scanCode, int extra) {
    return line && N5wGetFocus() != line ? line->OnKeyDown(scanCode, extra) : 0;
}

int N5wExpertWindow::OnKeyUp(int scanCode, int extra) {
    const bool down = scanCode == 208, up = scanCode == 200;
    if ((down || up) && GetFirstChild()) {
        MoveFocus(down);
        return 1;
    }
    if (!line || N5wGetFocus() == line || line->OnKeyUp(scanCode, extra) == 0)
        return 0;
    GiveKeysTo(line);
    return 1;
}

void N5wExpertWindow::MoveFocus(bool down) {
    N5wWindow* current = N5wGetFocus();
    // The focus may lie deep inside a child: this climbs to the one directly on the page. From
    // outside the page it ends in null.
    while (current && current != this && current->GetParent() != this)
        current = current->GetParent();
    if (current == this)
        current = nullptr; // begin with the first one, or the last one

    const auto step = [&](N5wWindow* window) {
        N5wWindow* next = !window ? nullptr : down ? window->GetNext() : window->GetPrevious();
        return next ? next : down ? GetFirstChild() : GetLastChild();
    };
    N5wWindow* const first = step(current);
    // Ends on coming round to the current child or, if there was none, to the first one tried.
    for (N5wWindow* window = first; window != current;) {
        if (window->CanFocus() && window->IsVisible())
            return GiveKeysTo(window);
        window = step(window);
        if (window == first)
            return;
    }
}
