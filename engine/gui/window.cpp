/*
 * Keeps windows in a tree of doubly linked lists and walks it for drawing. The holder is the
 * window whose list a child is in; the parent may be null and is what GetRoot and
 * GetScreenPosition follow. Drawing can delete windows, so DrawTree looks at weak references
 * before it goes on.
 */
#include "engine/gui/window.h"

#include <utility>

N5wWindow::N5wWindow(int identifier, const char* name, const N5wRectangle& place)
    : identifier(identifier)
    , name(name)
    , rectangle(place) {}

N5wWindow::~N5wWindow() {
    // The child's destructor unlinks it, which moves firstChild on and ends the loop.
    while (firstChild)
        delete firstChild;
    ForgetReferences(); // the focus, the mouse and the active system among them
    Unlink();
}

void N5wWindow::AddChild(N5wWindow* child) { Append(child, this); }

void N5wWindow::AddChildUnparented(N5wWindow* child) { Append(child, nullptr); }

void N5wWindow::Append(N5wWindow* child, N5wWindow* childParent) {
    // Leaving the old list first makes it possible to move a window between holders, or to add it
    // again to bring it to the top.
    child->Unlink();
    child->holder = this;
    child->parent = childParent;
    child->previous = lastChild;
    (lastChild ? lastChild->next : firstChild) = child;
    lastChild = child;
}

void N5wWindow::Unlink() {
    if (holder) {
        (previous ? previous->next : holder->firstChild) = next;
        (next ? next->previous : holder->lastChild) = previous;
    }
    holder = parent = previous = next = nullptr;
}

N5wWindow* N5wWindow::GetRoot() {
    N5wWindow* root = this;
    while (root->parent)
        root = root->parent;
    return root;
}

void N5wWindow::Show() {
    visible = true;
    OnShow();
}

void N5wWindow::Hide() {
    visible = false;
    OnHide();
}

N5wRectangle N5wWindow::SetRectangle(const N5wRectangle& place) { return std::exchange(rectangle, place); }

N5wPoint N5wWindow::GetScreenPosition() const {
    N5wPoint position = {0, 0};
    // A child at left 10 in a parent at left 25 gives 35. The sum ends at a window without a
    // parent, even if it has a holder.
    for (const N5wWindow* window = this; window; window = window->parent) {
        position.x += window->rectangle.left;
        position.y += window->rectangle.top;
    }
    return position;
}

bool N5wWindow::HasNoPopup(N5wWindow* window) { return !window->GetRoot()->popup; }

void N5wWindow::DrawTree() {
    const WeakReference<N5wWindow> self = this;
    if (visible) {
        PushOrigin(1);
        PushSize();
        OnDraw();
        if (!self)
            return;
        PopSize();
        // Drawing may remove a child or add some. What follows a removed one is drawn all the same.
        for (WeakReference<N5wWindow> child = firstChild, following; child; child = following) {
            // Taken before drawing, because the child may be gone afterwards. If it is still in
            // this list, its next is read again to catch windows added or removed behind it.
            following = child->next;
            child->DrawTree();
            if (!self)
                return;
            if (child && child->holder == this)
                following = child->next;
        }
        PopOrigin();
    }
    // Comes last to lie above the children, and is drawn even when this window is hidden.
    if (popup) {
        PushOrigin(0);
        PushSize();
        popup->OnDraw();
        if (!self)
            return;
        PopSize();
        PopOrigin();
    }
}
