/*
 * Lists the objects of the player's location, one category at a time, and lets him select one as
 * his target. Fill rebuilds the rows from scratch: FindTargets gathers the records of the
 * category, Sort ranks them and Add words each row. Refresh calls it at intervals, and setting age
 * to infinity asks for it at the next Refresh. The selection itself is kept outside the window, so
 * commands change it there and OnTargetSelected brings the panel into line with it.
 */
#include "hudmenus/target_window.h"

#include "engine/core/string_table.h"
#include "game/menu_commands.h"
#include "game/running_game.h"
#include "hudmenus/flight_menu.h"
#include "objects/location.h"
#include "objects/object_reference.h"
#include "player/ship_tarn.h"
#include "player/surroundings.h"
#include "world/equipment.h"
#include "world/location.h"
#include "world/location_object.h"
#include "world/selection.h"

#include <algorithm>
#include <cmath>
#include <tuple>

namespace {

// The values index Titles and the buttons, and are added to HudCommand::FirstCategory, so the
// order must agree in all of them. CategoryCount also serves as "in no list".
enum Category {
    FriendlyShips,
    HostileShips,
    FriendlyStations,
    HostileStations,
    Gates,
    Others,
    CategoryCount
};

constexpr const char* Titles[] = {"hud_targets_friends",  "hud_targets_enemies", "hud_targets_stations",
                                  "hud_targets_hostiles", "hud_targets_gates",   "hud_targets_others"};
constexpr DWORD TextColours[] = {DevMakeColor(255, 235, 110, 255), DevMakeColor(120, 245, 130, 255),
                                 DevMakeColor(255, 125, 110, 255)};

} // namespace

// What is neither friend nor enemy falls differently: such a ship goes to the others, such a
// station to the friendly ones. CategoryCount keeps an object out of every list.
int GetTargetCategory(const dmLocationObject& record) {
    switch (record.kind) {
    case ObjectKind::Ship:
        return record.Hostility == Friend ? FriendlyShips : record.Hostility == Enemy ? HostileShips : Others;
    case ObjectKind::Station:
        return record.Hostility == Enemy ? HostileStations : FriendlyStations;
    case ObjectKind::Gate:
        return Gates;
    case ObjectKind::SmokingObject:
    case ObjectKind::Unknown:
        return CategoryCount;
    default:
        return Others;
    }
}

// Each row stands for an object, which may have gone meanwhile.
class TargetWindow::SelectListBox final : public N5wListBox {
public:
    using N5wListBox::N5wListBox;

    void AddObjectItem(std::string_view text, dmLocationObject& object) {
        AddItem(text);
        // Rows and references must grow together, because a row's index is also the index of its
        // object. The row has to exist before it can be selected.
        objects.push_back(&object);
        if (&object == GetSelectedWorldObject())
            SetSelection(GetCount() - 1);
    }
    void ClearObjects() {
        Clear();
        objects.clear();
    }
    dmLocationObject* GetSelectedObject() const { return GetObject(GetSelection()); }

    void GetItemColor(int index, bool selected, DWORD& text, DWORD&) override {
        // A selected row keeps the colour it was given, as does one whose object has gone. The
        // clamp keeps any other value of Hostility inside the table of three.
        if (const dmLocationObject* object = GetObject(index); object && !selected)
            text = TextColours[std::clamp(object->Hostility, 0, 2)];
    }

private:
    dmLocationObject* GetObject(int index) const {
        const auto at = static_cast<std::size_t>(index);
        // Gives null when no row is selected, when the index has no object, and when the object no
        // longer exists.
        return index >= 0 && at < objects.size() ? objects[at].Get() : nullptr;
    }
    std::vector<WeakReference<dmLocationObject>> objects;
};

TargetWindow::TargetWindow(FlightMenu& menu)
    : MenuDrawer(menu, "select_items_menu", HudCommand::ToggleTargets) {
    title = build.AddText("title_");
    list = build.AddList<SelectListBox>("List_box_", HudCommand::SelectTarget);
    MenuBuilder::Tighten(*list);
    for (int i = 0; i < CategoryCount; ++i) // last, so that their hints lie over the list
        categories.push_back(build.AddRowRadioButton(i, HudCommand::FirstCategory + i));
    // Needs the title, the list and all the buttons, so it comes after they are built.
    ShowCategory(HostileShips);
    OnTargetSelected(); // perhaps before there was a display
}

// ---- The list

void TargetWindow::ShowCategory(int newCategory) {
    category = newCategory;
    for (int i = 0; i < CategoryCount; ++i)
        categories[static_cast<std::size_t>(i)]->SetStateBit(N5wgWindow::Pressed, i == category);
    title->SetText(Localise(Titles[category]));
    list->scrollBar->position = 0;
    Fill();
}

void TargetWindow::OnTargetSelected() {
    age = HUGE_VALF; // another row is the chosen one
    const dmLocationObject* const target = GetSelectedWorldObject();
    const int its = target ? GetTargetCategory(*target) : CategoryCount;
    // No target, or one that belongs to no list, leaves the panel on its present category. Within
    // the same category the rows wait for the next Refresh.
    if (its != CategoryCount && its != category)
        ShowCategory(its);
}

void TargetWindow::Fill() {
    age = 0;
    // Clearing loses the selected row; AddObjectItem finds it again by comparing each object with
    // the selected one.
    list->ClearObjects();
    std::vector<Target> targets = FindTargets();
    Sort(targets);
    for (const Target& target : targets)
        Add(target);
}

std::vector<TargetWindow::Target> TargetWindow::FindTargets() const {
    std::vector<Target> found;
    const dmLocation* const location = game.starSystem ? game.starSystem->GetDescription() : nullptr;
    for (std::uint32_t i = 0; location && i < location->GetObjectCount(); ++i) {
        dmLocationObject& record = *location->GetObject(i);
        // Left out are objects that are ending, those not meant for the display, the player's own
        // ship by its name, and those of other categories.
        if (record.flags & dmLocationObject::Ending || !record.ShowInHud ||
            record.Name == game.playerObjectName || GetTargetCategory(record) != category)
            continue;
        const LiveObject* const live = FindObjectByDescription(record);
        // Without a live object or a player's ship the distance is infinite: the row sorts behind
        // those with a known distance, other things being equal, and Add writes no figure.
        found.push_back({&record, live && game.playerShip
                                      ? (live->GetPosition() - game.playerShip->GetPosition()).Length()
                                      : HUGE_VAL});
    }
    return found;
}

// What a mission has marked, then the nearest. As long as the panel is open each keeps its place, or he would
// click on another one; what is new comes last.
void TargetWindow::Sort(std::vector<Target>& targets) {
    const auto rank = [&](const Target& target) {
        const bool isMarked = target.record->flags & dmLocationObject::SelectedBold;
        // Compared from left to right. Objects missing from order all get its size as their rank,
        // so they follow the known ones; among themselves the marked come first, as false sorts
        // before true, then the nearer. With A and B known, a new C marked at 900 m and a new D at
        // 200 m, the result is A, B, C, D.
        return std::tuple(std::ranges::find(order, target.record, &WeakReference<dmLocationObject>::Get) -
                              order.begin(),
                          !isMarked, target.distance);
    };
    std::ranges::stable_sort(targets, {}, rank);
    if (!IsPointing(game)) // nobody can click
        order.clear();
    for (const Target& target : targets)
        if (std::ranges::find(order, target.record, &WeakReference<dmLocationObject>::Get) == order.end())
            order.emplace_back(target.record);
}

void TargetWindow::Add(const Target& target) {
    dmLocationObject& record = *target.record;
    const N5String name = GetShownName(record);
    if (name.IsEmpty())
        return;
    const auto format = [&](double metres) {
        return std::string(FormatDistance(static_cast<float>(metres), units)) + "  ";
    };
    const std::string distance = std::isinf(target.distance) ? std::string() : format(target.distance);
    const std::string_view type =
        record.typeRecord && record.ShowHudType ? record.typeRecord->HUDType.View() : std::string_view();
    std::string text(name);
    constexpr double far = 888000; // metres: nearer than that the words stay the same
    const std::string withType = std::string(type) + " " + text;
    // Room is measured with the longer of the present distance and that of 888 km. Otherwise the
    // type would come and go as the figure gained or lost a digit. If it does not fit, the name
    // stands alone.
    if (!type.empty() && text.find(type) == std::string::npos && // no "Port Free Port"
        list->HasRoomFor(std::ranges::max(distance, format(far), {}, &std::string::size) + withType))
        text = withType;
    list->AddObjectItem(distance + text, record);
}

bool TargetWindow::IsChosen(int command) const { return command == HudCommand::FirstCategory + category; }

std::vector<HudMenu::Row> TargetWindow::GetRows() const {
    std::vector<HudMenu::Row> rows;
    for (int i = 0; i < list->GetCount(); ++i)
        rows.push_back({list->GetItem(i)->text, list->GetItem(i)->index == list->GetSelection()});
    return rows;
}

void TargetWindow::Renew() {
    // With nothing remembered, the next Refresh ranks all rows afresh by mark and distance.
    order.clear();
    age = HUGE_VALF;
}

void TargetWindow::Refresh(float seconds) {
    constexpr float interval = 0.5f;
    MenuDrawer::Refresh(seconds);
    age += seconds;
    // Infinity plus the seconds is still infinity, so a requested refill happens here at once;
    // Fill then sets age back to zero.
    if (age > interval)
        Fill();
}

// ---- Commands

bool TargetWindow::OnCommand(int command) {
    // FirstCategory + 2 gives 2, the friendly stations. A number outside the range goes on to the
    // checks below.
    if (const int chosen = command - HudCommand::FirstCategory; chosen >= 0 && chosen < CategoryCount) {
        // The old target may belong to another category, and OnTargetSelected would lead the panel
        // back there.
        SelectWorldObject(nullptr);
        ShowCategory(chosen);
        return true;
    }
    if (command == HudCommand::SelectTarget) {
        // The object may have gone since the row was written; the selection then stays as it is,
        // and the command still counts as handled.
        if (dmLocationObject* record = list->GetSelectedObject())
            SelectWorldObject(record);
        return true;
    }
    return MenuDrawer::OnCommand(command);
}
