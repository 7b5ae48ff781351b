/*
 * Builds the trading pages of a room and turns their buttons into deals. Open looks for both sides
 * of the trade, fills the page and shows it. A command then comes to OnCommand, which closes the
 * page or lets it Deal and fills it again with deals found afresh. Rows of the lists are the link
 * between the two: a page passes the number of the selected row on to RoomDeals. The pages share
 * one font, which belongs to RoomMenuSystem.
 */
#include "interiors/room_menus.h"

#include "engine/core/game_text.h"
#include "engine/gui/button.h"
#include "engine/gui/list_box.h"
#include "game/running_game.h"
#include "interiors/shop_window.h"
#include "player/ship_tarn.h"
#include "windows/menu_builder.h"
#include "world/interior.h"

namespace {

constexpr DWORD PageColour = DevMakeColor(212, 255, 255, 127), FrameColour = DevMakeColor(255, 255, 255, 114),
                CashColour = DevMakeColor(255, 0, 129, 191), NameColour = DevMakeColor(0, 104, 120, 140),
                StripColour = DevMakeColor(127, 213, 210, 191), TitleColour = DevMakeColor(0, 104, 120, 255),
                Light = DevMakeColor(205, 248, 255, 255), Dark = DevMakeColor(0, 94, 98, 255),
                TextWhite = 0xFFFFFFFF;
constexpr N5wStateColours ButtonColours = {DevMakeColor(0, 94, 98, 165),
                                           DevMakeColor(205, 248, 255, 165),
                                           DevMakeColor(0, 94, 98, 165),
                                           DevMakeColor(205, 248, 255, 165),
                                           TextWhite,
                                           TextWhite};

std::string InDollars(std::uint32_t price) { return "$" + std::to_string(price); }

} // namespace

// ---- Any of them

RoomMenu::RoomMenu(RunningGame& game, N5fFont& font, const char* title)
    : N5wExpertWindow(0, "menu", {7.42f, 92.62f, 15.63f, 95.84f}, PageColour, nullptr)
    , game(game)
    , font(font)
    , strip(new N5wExpertWindow(0, "ttl", {23.88f, 61.38f, -12.77f, -2.61f}, StripColour, nullptr)) {
    AddChild(strip);
    AddText(*strip, {0, 35, -2, 11}, TitleColour)->SetText(title);
    AddButton("EXIT", 67.18f, Exit);
    Hide();
}

// Found anew for each use and never kept, since a deal can replace the player's ship. Empty when
// there are no two sides to trade.
std::optional<RoomDeals> RoomMenu::FindDeals() const {
    const std::optional<Trade::Side> sides = FindTradeSides(game);
    return sides ? std::optional<RoomDeals>(*sides) : std::nullopt;
}

// Without anybody to trade with the page stays closed, and nobody is told. The lists are filled
// before the page is shown.
void RoomMenu::Open() {
    if (std::optional<RoomDeals> deals = FindDeals()) {
        Refresh(*deals);
        Show();
    }
}

void RoomMenu::OnCommand(std::intptr_t command) {
    std::optional<RoomDeals> deals = FindDeals();
    // Exit comes before the test of deals, so that a page can be closed even when the trade has
    // become impossible. Only here are the weapons of the ship reloaded, not after each deal.
    if (command == Exit) {
        Hide();
        if (game.playerShip)
            game.playerShip->ReloadWeapons();
    } else if (deals) {
        // After this the old deals must not be used: the hangar may have recreated the ship by
        // then.
        Deal(*deals, command);
        if (std::optional<RoomDeals> next = FindDeals()) // with another ship, perhaps
            Refresh(*next);
    }
}

// ---- Elements

void RoomMenu::AddButton(const char* caption, float left, std::intptr_t command) {
    // All buttons stand in one row and are 17 wide: one at 2.68 ends at 19.68, so the next must
    // begin to the right of that.
    auto* const button = new N5wTextButton(0, caption, {left, left + 17, 68.22f, 76.293f}, command, nullptr,
                                           &font, Light, Dark, N5wAlign::Centre, ButtonColours);
    button->textSize = 0.035f;
    button->SetSupportFrame(0.8f, 0.8f, FrameColour, nullptr, N5wWholeTexture);
    AddChild(button);
}

N5wListBox* RoomMenu::AddList(const N5wRectangle& place) {
    N5wListBoxLook look = {};
    look.font = &font;
    look.rowHeight = 0.03f;
    look.scrollBarWidth = look.scrollBar.arrowLength = 2;
    look.scrollBar.thumbLength = -1;
    auto* const list = new N5wListBox(0, "shop", place, 0, nullptr, look);
    list->textColour = Light;
    list->selectedTextColour = Dark;
    list->SetLining(Dark, Light, 0.01f);
    list->SetSupportFrame(0.8f, 0.8f, FrameColour, nullptr, N5wWholeTexture);
    AddChild(list);
    return list;
}

// The parent is a parameter because titles and the texts of the exchange lie on the strip, the
// others on the page itself.
N5wText* RoomMenu::AddText(N5wWindow& parent, const N5wRectangle& place, DWORD colour) const {
    auto* const text = new N5wText(0, "text", place, &font, colour, N5wAlign::Centre, N5wAlign::Centre);
    parent.AddChild(text);
    return text;
}

void RoomMenu::AddTitle(const char* text, const N5wRectangle& place) {
    N5wText* const title = AddText(*this, place, TitleColour);
    title->SetText(text);
    title->SetSupportFrame(5.7f, 0.8f, FrameColour, nullptr, N5wWholeTexture);
}

void RoomMenu::AddFrame(const N5wRectangle& place, DWORD colour) {
    auto* const frame = new N5wgWindow(0, "frame", place);
    frame->SetSupportFrame(0, 0, colour, nullptr, N5wWholeTexture);
    AddChild(frame);
}

// ---- What is on offer, in the shop and in the hangar

namespace {

// What the shop and the hangar have in common: a list of the items on offer, and the name,
// description and picture of the selected one. Row n of the list is item n of the shop, so Refresh
// must add one row for each item, in their order, even for one without a type.
class OfferPage : public RoomMenu {
public:
    OfferPage(RunningGame& game, N5fFont& font, const char* title)
        : RoomMenu(game, font, title)
        , offers(AddList({2.98f, 21.58f, 13.54f, 64.58f})) {
        AddTitle(title, {7.58f, 19.68f, 2.6f, 9.892f});
        constexpr N5wRectangle helpPlace{26.48f, 83.48f, 54.42f, 65.88f},
            cashPlace{59.78f, 83.18f, 48.04f, 53.118f}, namePlace{27.78f, 57.48f, 2.86f, 12.75f};
        AddFrame(helpPlace, FrameColour);
        help = AddText(*this, helpPlace, Dark);
        help->horizontal = help->vertical = N5wAlign::Start;
        help->textSize = 0.03f;
        AddFrame({26.48f, 58.68f, 1.56f, 53.12f}, FrameColour);
        AddFrame(cashPlace, FrameColour);
        // Lies 0.8 inside cashPlace on each side, 60.58 against 59.78 and 82.38 against 83.18,
        // which leaves a rim of the outer frame.
        AddFrame({60.58f, 82.38f, 48.84f, 52.318f}, CashColour);
        cash = AddText(*this, cashPlace, TextWhite);
        AddFrame(namePlace, NameColour);
        name = AddText(*this, namePlace, TextWhite);
        picture = new N5wTextureText(0, "image", {27.78f, 57.48f, 14.06f, 52.34f}, N5wWholeTexture, nullptr);
        AddChild(picture);
    }
    // An icon that is still held must be given back before the page is gone.
    ~OfferPage() override { ShowPicture(nullptr); }

    // Looks at the selection in every frame, so a new choice needs no event of its own. The row is
    // checked against the items of this moment, because the list is only filled again by Refresh
    // and may be longer than they are. An item without a type gets empty texts and no picture.
    void OnDraw() override {
        N5wExpertWindow::OnDraw();
        const std::optional<Trade::Side> sides = FindTradeSides(game);
        const int row = offers->GetSelection();
        if (!sides || row < 0 || static_cast<std::uint32_t>(row) >= sides->shop.items.Count())
            return;
        dmEquipmentInfo* const type = sides->shop.items[static_cast<std::uint32_t>(row)].typeRecord;
        cash->SetText(InDollars(sides->cash));
        name->SetText(type ? type->Name.View() : std::string_view());
        help->SetText(type ? type->Description.View() : std::string_view());
        ShowPicture(type);
    }
    void OnHide() override { ShowPicture(nullptr); }

protected:
    void Refresh(RoomDeals&) override {
        // Clearing the list would lose the selection, so it is kept: whoever bought from row 4
        // stays on row 4. With nothing selected, -1 becomes the first row.
        const int row = std::max(offers->GetSelection(), 0);
        offers->Clear();
        if (const std::optional<Trade::Side> sides = FindTradeSides(game))
            for (const dmItem& item : sides->shop.items)
                offers->AddItem(std::string(item.Name) + "\n" +
                                InDollars(item.typeRecord ? Trade::GetPrice(*item.typeRecord) : 0));
        offers->SetSelection(row);
    }

    N5wListBox* const offers;

private:
    // Holds the icon of one type at a time, and each AcquireIcon is matched by a ReleaseIcon. The
    // early return matters, as OnDraw calls this in every frame: without it the same icon would be
    // released and acquired each time.
    void ShowPicture(dmEquipmentInfo* type) {
        if (shown == type)
            return;
        // Must happen before shown is overwritten, which alone remembers whose icon is held.
        if (shown)
            shown.Get()->ReleaseIcon();
        shown = type;
        picture->textures[0] = type ? type->AcquireIcon() : nullptr;
        picture->textures[0] ? picture->Show() : picture->Hide();
    }

    N5wText *help, *cash, *name;
    N5wTextureText* picture;
    WeakReference<dmEquipmentInfo> shown;
};

// Adds a second list with what the player owns. Buying takes its row from offers, selling from
// owned.
class ShopMenu final : public OfferPage {
public:
    ShopMenu(RunningGame& game, N5fFont& font)
        : OfferPage(game, font, "SHOP")
        , owned(AddList({60.58f, 79.18f, 13.54f, 46.34f})) {
        AddTitle("ТРЮМ"_game, {65.48f, 77.58f, 2.6f, 9.892f});
        AddButton("BUY AND INSTALL", 2.68f, BuyAndInstall);
        AddButton("BUY AND LOAD", 22.18f, BuyAndLoad);
        AddButton("SELL", 44.68f, Sell);
    }

private:
    void Refresh(RoomDeals& deals) override {
        OfferPage::Refresh(deals);
        owned->Clear();
        for (const N5String& row : deals.ListOwned())
            owned->AddItem(row);
        // Unlike the offers, this list goes back to its top after each deal: whoever sold row 3
        // and presses SELL again sells row 0.
        owned->SetSelection(0);
    }
    void Deal(RoomDeals& deals, std::intptr_t command) override {
        if (command == BuyAndLoad)
            deals.Load(offers->GetSelection());
        else if (command == BuyAndInstall)
            deals.Install(offers->GetSelection());
        else if (command == Sell)
            deals.Sell(owned->GetSelection());
    }

    N5wListBox* const owned;
};

// Shows ships by the same list as the shop and uses the command BuyAndLoad for buying one. Its
// Refresh is that of OfferPage.
class ShipMenu final : public OfferPage {
public:
    ShipMenu(RunningGame& game, N5fFont& font)
        : OfferPage(game, font, "HANGAR") {
        AddTitle("OUR SHIP", {65.48f, 77.58f, 2.6f, 9.892f});
        AddFrame({59.78f, 79.98f, 12.74f, 19.34f}, FrameColour);
        AddButton("BUY", 2.68f, BuyAndLoad);
    }

private:
    void Deal(RoomDeals& deals, std::intptr_t command) override {
        // The ship in the game is only built again when ChangeShip reports success; a refused
        // purchase leaves it alone.
        if (command == BuyAndLoad && deals.ChangeShip(offers->GetSelection()))
            game.RecreatePlayerShip();
    }
};

// Has no list: both texts show the same number, one dollar for a ton, so 12 tons are offered for
// $12.
class ExchangeMenu final : public RoomMenu {
public:
    ExchangeMenu(RunningGame& game, N5fFont& font)
        : RoomMenu(game, font, "Exchange")
        , amount(AddText(*strip, {0, 40, 20, 30}, TitleColour))
        , offer(AddText(*strip, {0, 40, 40, 50}, TitleColour)) {
        AddButton("Exchange", 2.68f, Exchange);
    }

private:
    void Refresh(RoomDeals& deals) override {
        const auto tons = static_cast<int>(deals.GetMetal());
        amount->SetText(N5String::Format("У вас %d тонн золота"_game, tons).View());
        offer->SetText(N5String::Format("Обменять на $%d"_game, tons).View());
    }
    void Deal(RoomDeals& deals, std::intptr_t command) override {
        if (command == Exchange)
            deals.SellMetal();
    }

    N5wText *const amount, *const offer;
};

// Creates a page and gives its buttons and lists their sounds. This has to wait until the
// constructor is through, since only then do all children exist. Only direct children are visited,
// not those on the strip.
template <class Page>
RoomMenu* AddPage(RunningGame& game, N5fFont& font, N5wWindow& gui, MenuSounds& sounds) {
    auto* const page = new Page(game, font);
    for (N5wWindow* child = page->GetFirstChild(); child; child = child->GetNext()) {
        if (auto* const button = dynamic_cast<N5wButton*>(child))
            MenuBuilder::SetButtonSounds(*button, sounds);
        else if (auto* const list = dynamic_cast<N5wListBox*>(child))
            list->SetSound(N5wListBox::SelectSound, &sounds.listSelect);
    }
    gui.AddChildUnparented(page); // each gets its own commands
    return page;
}

} // namespace

// The font is declared before the pages and so exists when they take their reference to it. It can
// be loaded after them, because they keep the reference and not a copy.
RoomMenuSystem::RoomMenuSystem(RunningGame& game, N5wWindow& gui, MenuSounds& sounds)
    : shop(AddPage<ShopMenu>(game, font, gui, sounds))
    , hangar(AddPage<ShipMenu>(game, font, gui, sounds))
    , exchange(AddPage<ExchangeMenu>(game, font, gui, sounds)) {
    const DeviceScope scope("Font");
    font.Load({"Resources\\room.fnt", "rb"});
}

bool RoomMenuSystem::IsOpen() const {
    return shop->IsVisible() || hangar->IsVisible() || exchange->IsVisible();
}

// Goes through the Exit command instead of hiding the pages, so that the weapons are reloaded as
// with the button. Pages that are closed already are passed over.
void RoomMenuSystem::Close() {
    for (RoomMenu* page : {shop, hangar, exchange})
        if (page->IsVisible())
            page->OnCommand(RoomMenu::Exit);
}
