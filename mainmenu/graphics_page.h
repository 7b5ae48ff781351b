#pragma once

#include "mainmenu/arrow_selector.h"
#include "mainmenu/page.h"

#include <array>

// How much of the game is drawn. What the layout doesn't offer stays as it is.
class GraphicsPage final : public MenuPage {
public:
    GraphicsPage(Menu& menu, MenuKit& kit);
    bool OnCommand(int command) override;
    int GetWayBack() const override { return MenuCommand::CancelGraphics; }
    void OnFrame(float seconds) override;

private:
    void FillGraphicsPage();
    void SaveGraphicsSettings();
    void FitSwitches();

    std::vector<ArrowSelector> levels;
    std::vector<N5wCheckBox*> switches;
};
