#pragma once

#include "engine/core/weak.h"
#include "game/hud.h"
#include "hudmenus/menu_window.h"
#include "player/marks.h"
#include "world/selection.h"

#include <vector>

class dmLocationObject;

// All that can be selected near the player, in six groups.
class TargetWindow final : public MenuDrawer, SelectionListener {
public:
    explicit TargetWindow(FlightMenu& menu);

    bool OnCommand(int command) override;
    void Refresh(float seconds) override;

    void Renew();                     // the panel opens: the nearest come first again
    bool IsChosen(int command) const; // of a category
    std::vector<HudMenu::Row> GetRows() const;

private:
    class SelectListBox;

    void OnTargetSelected() override;
    void ShowCategory(int category);
    void Fill();
    struct Target {
        dmLocationObject* record;
        double distance; // metres; infinite for what isn't there yet
    };
    std::vector<Target> FindTargets() const;
    void Sort(std::vector<Target>& targets);
    void Add(const Target& target);

    const UnitTexts units;
    std::vector<N5wRadioButton*> categories;
    N5wText* title;
    SelectListBox* list;
    int category = 0;
    float age = 0; // seconds since the distances were measured
    std::vector<WeakReference<dmLocationObject>> order;
};

// The group of a thing in the list; none of the six: it isn't listed.
int GetTargetCategory(const dmLocationObject& record);
