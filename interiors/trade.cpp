/*
 * Moves goods, weapons and ships between a shop's stock and the player's ship and settles the
 * cash. Rows are counted afresh from the records on each call, so a row number holds only while a
 * list and its deal filter alike: ListStock and Buy share CountStock, ListOwned and SellWeapon
 * share CountWeapons. Deals finish their checks before they change anything. A change of ship
 * takes two steps: ChangeShip takes the weapons off, then Rearm mounts or sells them.
 */
#include "interiors/trade.h"

#include "weaponry/weapons.h"
#include "world/interior.h"
#include "world/ship.h"
#include "world/weapon_info.h"
#include "world/world.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>

namespace {

constexpr std::uint32_t MostCash = std::numeric_limits<std::int32_t>::max();

// The place in a list of the item that is shown in this row; -1 for none.
template <class Shown>
int FindRow(const RecordList<dmItem>& items, int row, Shown isShown) {
    // The row counts down only on items that are shown, as && skips the decrement for the others.
    // With row 1 and shown items at places 0 and 3, place 0 lowers it to 0 and place 3 is
    // returned.
    for (std::uint32_t i = 0; row >= 0 && i < items.Count(); ++i)
        if (isShown(items[i]) && row-- == 0)
            return static_cast<int>(i);
    return -1;
}

// Drops the fraction, so 99.9 becomes 99. Negative prices and NaN fail the comparison and give 0.
// The limit comes before the cast because converting a double that doesn't fit is undefined.
std::uint32_t Cut(double price) {
    return price > 0 ? static_cast<std::uint32_t>(std::min(price, static_cast<double>(MostCash))) : 0;
}

} // namespace

// The sum is made in 64 bits, so it can't wrap before the limit applies. A negative price takes
// money away, with no stop at zero: CanPay has to come first.
void Trade::Earn(std::uint32_t& cash, std::int64_t price) {
    cash = static_cast<std::uint32_t>(std::min<std::int64_t>(cash + price, MostCash));
}

std::uint32_t Trade::GetPrice(const dmEquipmentInfo& type) { return Cut(type.ProducerPrice); }
std::uint32_t Trade::GetSalePrice(const dmEquipmentInfo& type) { return Cut(type.ProducerPrice * 0.5); }

// An item without a type record belongs nowhere. ListStock and the deals rely on that when they
// follow typeRecord without a check.
bool Trade::Belongs(const dmItem& item, Category category) {
    const dmEquipmentInfo* const type = item.typeRecord;
    if (!type)
        return false;
    const EquipmentKind kind = type->kind;
    switch (category) {
    case Weapons:
        return kind == EquipmentKind::Weapon && type->Instalation == "Ship";
    case ForDeposits:
        return kind == EquipmentKind::Drill || kind == EquipmentKind::Resources ||
               kind == EquipmentKind::WeaponTower ||
               (kind == EquipmentKind::Weapon && type->Instalation == "Deposit") ||
               (kind == EquipmentKind::Upgrade && type->Instalation == "Drill");
    case Upgrades:
        return kind == EquipmentKind::Upgrade && type->Instalation == "Ship";
    case Ships:
        return kind == EquipmentKind::Ship;
    }
    return false;
}

// ---- The lists

namespace {

N5String GetShownName(const dmEquipmentInfo& type) {
    return type.ShortName.IsEmpty() ? type.Name : type.ShortName;
}

struct WeaponRow {
    N5String name;
    int count, missilesLeft;
};
std::vector<WeaponRow> CountWeapons(const ShipWeapons& weapons) {
    std::vector<WeaponRow> rows;
    for (const ShipWeapon& weapon : weapons) {
        const auto known = std::ranges::find(rows, weapon.WeaponName, &WeaponRow::name);
        if (known == rows.end())
            rows.push_back({weapon.WeaponName, 1, weapon.MissilesLeft});
        else
            ++known->count, known->missilesLeft += weapon.MissilesLeft;
    }
    return rows;
}

N5String NameSeveral(const N5String& name, int count) {
    return count > 1 ? N5String::Format("%s * %d", name.CharPtr(), count) : name;
}

} // namespace

// Items A, B, A of one category give the rows {0, 2} and {1, 1}: the first place of each type,
// which is the one a purchase removes, and the count.
std::vector<Trade::StockRow> Trade::CountStock(Category category) const {
    const RecordList<dmItem>& items = at.shop.items;
    std::vector<StockRow> rows;
    for (std::uint32_t i = 0; i < items.Count(); ++i) {
        if (!Belongs(items[i], category))
            continue;
        const auto known = std::ranges::find_if(
            rows, [&](const StockRow& row) { return items[row.first].typeRecord == items[i].typeRecord; });
        if (known == rows.end())
            rows.push_back({i, 1});
        else
            ++known->count;
    }
    return rows;
}

std::vector<Trade::Row> Trade::ListStock(Category category) const {
    std::vector<Row> rows;
    for (const auto& [first, count] : CountStock(category)) {
        const dmEquipmentInfo& type = *at.shop.items[first].typeRecord;
        rows.push_back({NameSeveral(GetShownName(type), count), type.Name, count});
    }
    return rows;
}

std::vector<Trade::Row> Trade::ListOwned(Category category) const {
    std::vector<Row> rows;
    if (category == Ships) {
        if (at.ship.typeRecord)
            rows.push_back({GetShownName(*at.ship.typeRecord), at.ship.typeRecord->Name});
        return rows;
    }
    if (category == Weapons) {
        for (const auto& [name, count, missilesLeft] : CountWeapons(at.ship.Weapons)) {
            const auto* const type = dynamic_cast<const dmWeaponInfo*>(at.world.FindEquipment(name));
            const N5String weapon = NameSeveral(type ? GetShownName(*type) : name, count);
            // Two launchers with 3 and 4 missiles left read as "name * 2: 7". A weapon whose type
            // isn't found goes by its bare name and shows no missiles.
            const bool isLoaded = type && type->NumberMissiles > 0;
            rows.push_back({isLoaded ? N5String::Format("%s: %d", weapon.CharPtr(), missilesLeft) : weapon,
                            name, count});
        }
        return rows;
    }
    // Sell must filter by the same condition, or its row would point at another item. Everything
    // under Upgrades is shown, even without a type.
    for (const dmItem& item : category == Upgrades ? at.ship.Upgrades : at.ship.Cargo)
        if (category == Upgrades || Belongs(item, category))
            rows.push_back({item.typeRecord ? GetShownName(*item.typeRecord) : item.Name, item.Name});
    return rows;
}

// ---- Buying

namespace {

// Empty for what isn't a weapon or has another port type. An empty optional equals no kind, so
// such a thing finds no port.
std::optional<Weapon::Kind> FindPortKind(const dmEquipmentInfo& type) {
    const auto* const weapon = dynamic_cast<const dmWeaponInfo*>(&type);
    if (weapon && weapon->PortType == "Primary")
        return Weapon::Primary;
    if (weapon && weapon->PortType == "Secondary")
        return Weapon::Secondary;
    return std::nullopt;
}

} // namespace

int Trade::FindFreePort(const dmEquipmentInfo& type) const {
    const std::optional<Weapon::Kind> kind = FindPortKind(type);
    std::vector<bool> taken(at.ports.size());
    // A port number of -1 turns into a huge unsigned number and fails the bounds test, so a weapon
    // without a port takes none up.
    for (const ShipWeapon& carried : at.ship.Weapons)
        if (const auto port = static_cast<std::size_t>(carried.PortNumber); port < taken.size())
            taken[port] = true;
    for (std::size_t port = 0; port < taken.size(); ++port)
        if (at.ports[port].kind == kind && !taken[port])
            return static_cast<int>(port);
    return -1;
}

Trade::Answer Trade::ExplainNoPort(const dmEquipmentInfo& type) const {
    const std::optional<Weapon::Kind> kind = FindPortKind(type);
    if (std::ranges::none_of(at.ports, [&](const WeaponPort& port) { return port.kind == kind; }))
        return NoPort;
    return kind == Weapon::Primary ? GunsFirst : RocketsFirst;
}

Trade::Answer Trade::Buy(Category category, int row) {
    const std::vector<StockRow> rows = CountStock(category);
    if (row < 0 || row >= static_cast<int>(rows.size()) || category == Ships)
        return NothingThere;
    const std::uint32_t place = rows[static_cast<std::size_t>(row)].first;
    const dmEquipmentInfo& type = *at.shop.items[place].typeRecord;
    const std::uint32_t price = GetPrice(type);
    if (!CanPay(price, at.cash))
        return NoMoney;
    if (category == Weapons) {
        const int port = FindFreePort(type);
        if (port < 0)
            return ExplainNoPort(type);
        // On board a weapon is a ShipWeapon and not an item, so a new record is filled, fully
        // loaded. The static_cast holds because a port is found only for what FindPortKind
        // recognised as a dmWeaponInfo.
        ShipWeapon& weapon = at.ship.Weapons.Add();
        weapon.PortNumber = port;
        weapon.WeaponName = type.Name;
        weapon.MissilesLeft = static_cast<const dmWeaponInfo&>(type).NumberMissiles;
        at.shop.items.RemoveAt(place);
    } else {
        (category == Upgrades ? at.ship.Upgrades : at.ship.Cargo).Add(at.shop.items.RemoveAt(place));
    }
    // CanPay lets through only a price of 0 or one below the cash, so the unsigned difference
    // can't wrap.
    at.cash -= price;
    return Done;
}

// ---- Selling

Trade::Answer Trade::Sell(Category category, int row) {
    if (category == Weapons)
        return SellWeapon(row);
    if (category == Ships)
        return NothingThere; // nobody stays behind without one
    RecordList<dmItem>& owned = category == Upgrades ? at.ship.Upgrades : at.ship.Cargo;
    const int index = FindRow(
        owned, row, [&](const dmItem& item) { return category == Upgrades || Belongs(item, category); });
    if (index < 0 || !owned[static_cast<std::uint32_t>(index)].typeRecord)
        return NothingThere;
    dmItem& sold = at.shop.items.Add(owned.RemoveAt(static_cast<std::uint32_t>(index)));
    Earn(at.cash, GetSalePrice(*sold.typeRecord));
    return Done;
}

// Counts the carried primaries that use no missiles. With one such gun and two launchers the count
// is 1: the gun is refused, but the launchers can go because isGun fails for them.
bool Trade::IsLastGun(const dmEquipmentInfo& weapon) const {
    const auto isGun = [](const dmEquipmentInfo* type) {
        const auto* const gun = dynamic_cast<const dmWeaponInfo*>(type);
        return gun && gun->PortType == "Primary" && gun->NumberMissiles == 0;
    };
    int guns = 0;
    for (const ShipWeapon& carried : at.ship.Weapons)
        guns += isGun(at.world.FindEquipment(carried.WeaponName));
    return isGun(&weapon) && guns == 1;
}

Trade::Answer Trade::SellWeapon(int row) {
    const std::vector<WeaponRow> rows = CountWeapons(at.ship.Weapons);
    if (row < 0 || row >= static_cast<int>(rows.size()))
        return NothingThere;
    const N5String& name = rows[static_cast<std::size_t>(row)].name;
    dmEquipmentInfo* const type = at.world.FindEquipment(name);
    if (!type)
        return NothingThere;
    if (IsLastGun(*type))
        return LastGun;
    // One weapon goes per call, even when the row stands for several. The name is a copy held in
    // rows, so it outlives the removed record.
    for (std::uint32_t i = 0; i < at.ship.Weapons.Count(); ++i)
        if (at.ship.Weapons[i].WeaponName == name) {
            at.ship.Weapons.RemoveAt(i);
            break;
        }
    TakeIntoStock(*type);
    Earn(at.cash, GetSalePrice(*type));
    return Done;
}

void Trade::TakeIntoStock(dmEquipmentInfo& type) {
    dmItem& item = at.shop.items.Add();
    item.Name = type.Name;
    item.typeRecord = &type;
}

// ---- Ammunition

namespace {

struct Load {
    int missing = 0;
    double price = 0; // of one shot
};
// A type at 1000 with 20 missiles costs 1000 / 4 / 20 = 12.5 a shot; with 5 left, 15 are missing
// for 187.5, charged as 188. Unknown types and weapons without ammunition give an empty load,
// which also avoids dividing by zero.
Load FindLoad(const dmWorld& world, const ShipWeapon& weapon) {
    const auto* const type = dynamic_cast<const dmWeaponInfo*>(world.FindEquipment(weapon.WeaponName));
    if (!type || type->NumberMissiles <= 0)
        return {};
    return {std::max(type->NumberMissiles - weapon.MissilesLeft, 0),
            std::max(type->ProducerPrice, 0.0) / 4 / type->NumberMissiles};
}
std::uint32_t GetLoadPrice(int count, const Load& load) { return Cut(std::ceil(count * load.price)); }

} // namespace

std::uint32_t Trade::GetReloadPrice() const {
    std::uint32_t price = 0;
    for (const ShipWeapon& weapon : at.ship.Weapons) {
        const Load load = FindLoad(at.world, weapon);
        price += GetLoadPrice(load.missing, load);
    }
    return price;
}

void Trade::Reload() {
    for (ShipWeapon& weapon : at.ship.Weapons) {
        const Load load = FindLoad(at.world, weapon);
        int count = load.missing;
        // The load costs more than the cash here, so its price is above zero and can divide. With
        // 40 in cash and 12.5 a shot, 3 shots fit and cost 38.
        if (GetLoadPrice(count, load) > at.cash)
            count = static_cast<int>(at.cash / load.price);
        at.cash -= std::min(GetLoadPrice(count, load), at.cash); // rounding may ask for a coin more
        weapon.MissilesLeft += count;
    }
}

// ---- Ships

Trade::Answer Trade::ChangeShip(int row, ShipWeapons& takenOff) {
    const std::vector<StockRow> rows = CountStock(Ships);
    dmEquipmentInfo* const old = at.ship.typeRecord;
    if (row < 0 || row >= static_cast<int>(rows.size()) || !old)
        return NothingThere;
    const std::uint32_t place = rows[static_cast<std::size_t>(row)].first;
    dmEquipmentInfo& chosen = *at.shop.items[place].typeRecord;
    // Negative when the old ship brings more than the new one costs. An old ship of 10000 counts
    // for 5000, so one of 4000 gives -1000, which CanPay accepts and Earn pays out.
    const std::int64_t price = GetPriceOfChange(*old, chosen);
    if (!CanPay(price, at.cash))
        return NoMoney;
    at.shop.items.RemoveAt(place);
    TakeIntoStock(*old);
    Earn(at.cash, -price);
    // Taken from the front, so that Rearm meets them in their old order. Their port numbers belong
    // to the old ship and are assigned anew there.
    while (!at.ship.Weapons.IsEmpty())
        takenOff.Add(at.ship.Weapons.RemoveAt(0));
    at.ship.ChangeType(chosen);
    return Done;
}

void Trade::Rearm(ShipWeapons& takenOff) {
    while (!takenOff.IsEmpty()) {
        std::unique_ptr<ShipWeapon> weapon = takenOff.RemoveAt(0);
        dmEquipmentInfo* const type = at.world.FindEquipment(weapon->WeaponName);
        // FindFreePort reads at.ports, which must by now be those of the new ship. Each weapon
        // mounted here blocks its port for the ones that follow, and keeps its missiles because
        // the record itself moves.
        weapon->PortNumber = type ? FindFreePort(*type) : -1;
        if (weapon->PortNumber >= 0) {
            at.ship.Weapons.Add(std::move(weapon));
        } else if (type) {
            TakeIntoStock(*type);
            Earn(at.cash, GetSalePrice(*type));
        }
    }
}
