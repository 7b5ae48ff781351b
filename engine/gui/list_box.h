#pragma once

#include "engine/gui/scroll_bar.h"

#include <deque>

// How a list box looks. Its scroll bar stands at its right edge.
struct N5wListBoxLook {
    N5fFont* font;   // belongs to who made it
    float rowHeight; // a part of the screen; 0: letters and rows have the font's own height
    IDirect3DTexture9* texture;
    N5wRectangle textureRectangle;
    N5wScrollBarLook scrollBar; // a thumb length below 0 stands for the width
    float scrollBarWidth;
    float scrollBarOffset = 0; // to the right
    float scrollBarInset = 0;  // from above and below
};

// The scroll bar of a list at this place, for its owner to add.
N5wVerticalScrollBar* N5wMakeListScrollBar(const N5wRectangle& place, const N5wListBoxLook& look);

// A list of texts, of which one can be selected. Each click sends the command, also one that hits no row.
// A text that was wrapped has several rows but counts as one when it is selected.
class N5wListBox : public N5wTextureText {
public:
    struct Item {
        std::string text;
        int index;      // what the selection says when it is selected
        bool continues; // the wrapped text of the item before
    };

    N5wListBox(int identifier, const char* name, const N5wRectangle& place, std::intptr_t command,
               N5wWindow* target, const N5wListBoxLook& look);

    // ---- The list. Items stay where they are in memory until the list is cleared.

    void AddItem(std::string_view text); // the end is cut off when there is no room for it
    bool HasRoomFor(std::string_view text) const;
    void AddWrappedText(std::string_view text);
    void Clear();                                                   // the selection too
    int GetCount() const { return static_cast<int>(items.size()); } // of rows
    const Item* GetItem(int row) const;                             // null when there is none

    void SetSelection(int index) { selection = index; }
    void SelectAndShow(int index);                 // scrolls to it
    int GetSelection() const { return selection; } // -1: none
    std::string GetSelectedText() const;           // whole, though it was wrapped

    // ---- The look

    DWORD textColour = 0xFFFFFF00, selectedTextColour = 0xFFFF0000; // of DevMakeColor
    float liningInset = 0; // between the lining and the left and right edges
    float textOffset = 0;  // from the left edge
    float topMargin = 0;   // below too

    // A plain background for each row, and the space between rows, a part of the screen.
    void SetLining(DWORD colour, DWORD selectedColour, float spacing);

    // May change the colours of a row before it is drawn.
    virtual void GetItemColor(int /*index*/, bool /*selected*/, DWORD& /*text*/, DWORD& /*lining*/) {}

    enum Sound { SelectSound = 0 };
    void SetSound(int /*index*/, N5wSound* sound) { selectSound = sound; }

    N5wVerticalScrollBar* const scrollBar; // one of the children

    std::intptr_t command;
    WeakReference<N5wWindow> target; // null: the root

    void OnDraw() override;
    void OnLeftButtonDown(float x, float y) override;
    int OnMouseWheel(int delta) override;

private:
    struct Row {
        const Item* item;
        float top, height;          // parts of the screen, below the top margin
        DWORD colour, liningColour; // when it is drawn
    };

    void Append(std::string_view text, bool continues);
    float GetTextSize() const { return rowHeight > 0 ? rowHeight : font->GetHeight(); }
    float GetRoomForText() const { return (textWidth - textOffset) * 0.01f; }
    std::string CutToRoom(std::string_view text) const;
    std::vector<Row> GetVisibleRows(float& visiblePart) const;
    void DrawLining(const Row& row);
    void DrawRowText(const Row& row);

    N5fFont* const font;
    const float rowHeight;
    const float textWidth; // up to the scroll bar
    std::deque<Item> items;
    int selection = -1;
    N5wSound* selectSound = nullptr;

    EffectHolder liningEffect;
    N5wStrip liningQuad;
    DWORD liningColour = 0, selectedLiningColour = 0;
    float spacing = 0;
};
