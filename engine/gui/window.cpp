#include "engine/gui/window.h"

#include <utility>

N5wWindow::N5wWindow(int identifier, const char* name, float left, float right, float top, float bottom)
    : identifier(identifier)
    , name(name)
    , rectangle{left, right, top, bottom} {}

N5wWindow::~N5wWindow() {
    while (firstChild)
        delete firstChild;
    ForgetReferences(); // the focus, the mouse and the active system among them
    Unlink();
}

void N5wWindow::AddChild(N5wWindow* child) { Append(child, this); }

void N5wWindow::AddChildUnparented(N5wWindow* child) { Append(child, nullptr); }

void N5wWindow::Append(N5wWindow* child, N5wWindow* childParent) {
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

N5wRectangle N5wWindow::SetRectangle(float left, float right, float top, float bottom) {
    previousRectangle = std::exchange(rectangle, {left, right, top, bottom});
    return previousRectangle;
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
            following = child->next;
            child->DrawTree();
            if (!self)
                return;
            if (child && child->holder == this)
                following = child->next;
        }
        PopOrigin();
    }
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
