#pragma once

#include "game/saved_file.h"
#include "mainmenu/double_click_list.h"

#include <cstdint>
#include <string>
#include <vector>

class dmWorld;

// A saved game as the menu lists it.
struct SaveEntry : SaveHeader {
    bool damaged = false;  // can only be deleted
    bool unread = false;   // its header is damaged: nor may its picture be found
    bool compiled = false; // the others are scripts in text form, of which only the file is known
    std::string path{};
    std::int64_t lastWrite = 0;
    int systemIndex = 0, locationIndex = 0; // in the list of places for tests
};

// The saved games of a folder in the order in which they are listed: compiled ones first, the newest first.
// Those in text form stand by their time, or by their names behind the others.
std::vector<SaveEntry> FindSaves(const std::string& folder, bool textSavesLast);

// Why it can't be played, as far as one sees before the running game ends for it, whose world knows the types
// of ships. Empty: it can.
std::string FindObstacle(const std::string& path, const dmWorld* world);

// The file that was written last and can be loaded; empty when there is none.
std::string FindNewestSave(const std::string& folder, const dmWorld* world);

// Rows with a record each.
class LoadGameListBox final : public DoubleClickListBox {
public:
    using DoubleClickListBox::DoubleClickListBox;

    void AddSave(SaveEntry save);
    const SaveEntry* GetSelectedSave() const; // null when there is none
    void ClearSaves();

    void GetItemColor(int index, bool selected, DWORD& text, DWORD& lining) override;

private:
    std::string BreakLine(std::string text) const;

    std::vector<SaveEntry> saves;
};
