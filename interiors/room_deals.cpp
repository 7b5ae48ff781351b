/*
 * Carries out what the player buys, sells and swaps in a room, working on the ship, the cash and
 * the shop in at. Buying starts with FindOffer, which yields only items with a type record, and
 * ends with Pay, which comes after all other checks because it takes the money at once. Selling
 * goes by rows: ListOwned shows what FindOwned collects, and Sell collects it anew to learn what a
 * row means. A row number is therefore good only until the next deal changes the ship.
 */
#include "interiors/room_deals.h"

#include "weaponry/weapons.h"
#include "world/interior.h"
#include "world/ship.h"
#include "world/weapon_info.h"
#include "world/world.h"

#include <algorithm>

// ---- What the player has

namespace {

// An item without a type record is listed at $0, and Sell refuses it.
N5String NameWithPrice(const dmItem& item) {
    return item.Name + "\n$" +
           std::to_string(item.typeRecord ? Trade::GetPrice(*item.typeRecord) : 0).c_str();
}

bool IsMetal(const dmItem& item) {
    return item.typeRecord && item.typeRecord->kind == EquipmentKind::Resources;
}

} // namespace

// The result is a place in the Weapons list, not a port, and it shifts when a weapon before it is
// removed.
int RoomDeals::FindWeaponOn(int port) const {
    for (std::uint32_t i = 0; i < at.ship.Weapons.Count(); ++i)
        if (at.ship.Weapons[i].PortNumber == port)
            return static_cast<int>(i);
    return -1;
}

// Two primary ports that follow each other are a pair; all others stand alone.
std::vector<std::vector<int>> RoomDeals::FindMounts() const {
    std::vector<std::vector<int>> mounts;
    for (int port = 0; port < static_cast<int>(at.ports.size()); ++port) {
        const auto isPrimary = [&](int one) {
            return at.ports[static_cast<std::size_t>(one)].kind == Weapon::Primary;
        };
        // A mount takes a second port only while it has just one and both are primary. Ports that
        // are primary, primary, primary, secondary give {0, 1}, {2} and {3}: port 2 finds a full
        // pair before it, and port 3 isn't primary.
        const bool joins = !mounts.empty() && mounts.back().size() == 1 && isPrimary(port) &&
                           isPrimary(mounts.back().front());
        joins ? mounts.back().push_back(port) : mounts.push_back({port});
    }
    return mounts;
}

std::vector<RoomDeals::Owned> RoomDeals::FindOwned() const {
    std::vector<Owned> found;
    for (const auto& [place, list] :
         {std::pair{Owned::InHold, &at.ship.Cargo}, {Owned::BuiltIn, &at.ship.Upgrades}})
        for (std::uint32_t i = 0; i < list->Count(); ++i)
            found.push_back({place, i, NameWithPrice((*list)[i])});
    for (const std::vector<int>& mount : FindMounts()) {
        const std::size_t first = found.size();
        for (const int port : mount) {
            const int weapon = FindWeaponOn(port);
            if (weapon < 0)
                continue;
            const auto index = static_cast<std::uint32_t>(weapon);
            const N5String& name = at.ship.Weapons[index].WeaponName;
            // first marks where the rows of this mount begin, so equal weapons on different mounts
            // keep separate rows. A shared row holds the index of the first weapon only: selling
            // it takes that one, and the next list shows the other alone.
            if (found.size() > first && found.back().text == name)
                found.back().text = name + "*2";
            else
                found.push_back({Owned::OnPort, index, name});
        }
    }
    return found;
}

std::vector<N5String> RoomDeals::ListOwned() const {
    std::vector<N5String> rows;
    for (const Owned& owned : FindOwned())
        rows.push_back(owned.text);
    return rows;
}

// ---- Buying

dmItem* RoomDeals::FindOffer(int offer) const {
    // A negative number is turned away before the cast would make it huge. Callers use typeRecord
    // without asking again.
    return offer >= 0 && static_cast<std::uint32_t>(offer) < at.shop.items.Count() &&
                   at.shop.items[static_cast<std::uint32_t>(offer)].typeRecord
               ? &at.shop.items[static_cast<std::uint32_t>(offer)]
               : nullptr;
}

bool RoomDeals::Pay(const dmEquipmentInfo& type) {
    const std::uint32_t price = Trade::GetPrice(type);
    if (!Trade::CanPay(price, at.cash))
        return false;
    at.cash -= price;
    return true;
}

bool RoomDeals::Load(int offer) {
    const dmItem* const item = FindOffer(offer);
    // Pay stands last in the chain, so whatever is refused before it costs nothing.
    if (!item || item->typeRecord->Instalation == "Ship" || !Pay(*item->typeRecord))
        return false;
    at.ship.Cargo.Add(dmItem(*item));
    return true;
}

// Guns go beside one of their kind, or onto a mount of their own; rockets begin at the last port.
int RoomDeals::FindFreePort(const dmEquipmentInfo& type) const {
    // Anything that is no weapon gives null here and so ends in -1, as does a weapon with another
    // port type.
    const auto* const weapon = dynamic_cast<const dmWeaponInfo*>(&type);
    const bool isPrimary = weapon && weapon->PortType == "Primary";
    if (!isPrimary && !(weapon && weapon->PortType == "Secondary"))
        return -1;
    int free = -1;
    for (const std::vector<int>& mount : FindMounts()) {
        // The first port speaks for its mount, since only primary ports are paired.
        if ((at.ports[static_cast<std::size_t>(mount.front())].kind == Weapon::Primary) != isPrimary)
            continue;
        bool fits = true;
        int place = -1;
        for (const int port : mount) {
            const int other = FindWeaponOn(port);
            if (other < 0)
                place = place < 0 ? port : place;
            else
                fits = fits && at.ship.Weapons[static_cast<std::uint32_t>(other)].WeaponName == type.Name;
        }
        // Guns keep the first mount that fits, the others go on to the last. With mounts {0, 1}
        // and {2} and gun A on port 0, another A gets port 1, while a B doesn't fit there and gets
        // port 2.
        if (fits && place >= 0 && (free < 0 || !isPrimary))
            free = place;
    }
    return free;
}

bool RoomDeals::Install(int offer) {
    const dmItem* const item = FindOffer(offer);
    if (!item || item->typeRecord->Instalation != "Ship")
        return false;
    const dmEquipmentInfo& type = *item->typeRecord;
    if (type.kind == EquipmentKind::Upgrade) {
        if (!Pay(type))
            return false;
        at.ship.Upgrades.Add(dmItem(*item));
        return true;
    }
    // The port is found before paying, so a full ship loses no money.
    const int port = FindFreePort(type);
    if (port < 0 || !Pay(type))
        return false;
    ShipWeapon& weapon = at.ship.Weapons.Add();
    weapon.PortNumber = port;
    weapon.WeaponName = type.Name;
    // The cast holds because FindFreePort gives a port only to a dmWeaponInfo.
    weapon.MissilesLeft = static_cast<const dmWeaponInfo&>(type).NumberMissiles;
    return true;
}

// ---- Selling

bool RoomDeals::Sell(int row) {
    const std::vector<Owned> all = FindOwned();
    if (row < 0 || static_cast<std::size_t>(row) >= all.size())
        return false;
    const Owned& sold = all[static_cast<std::size_t>(row)];
    // For a mounted weapon this names the upgrades, but both uses below ask for OnPort first.
    RecordList<dmItem>& items = sold.place == Owned::InHold ? at.ship.Cargo : at.ship.Upgrades;
    const dmEquipmentInfo* const type = sold.place == Owned::OnPort
                                            ? at.world.FindEquipment(at.ship.Weapons[sold.index].WeaponName)
                                            : items[sold.index].typeRecord;
    // Without a type there is no price. Nothing has been removed yet, so the ship stays as it was.
    if (!type)
        return false;
    if (sold.place == Owned::OnPort)
        at.ship.Weapons.RemoveAt(sold.index);
    else
        items.RemoveAt(sold.index);
    Trade::Earn(at.cash, Trade::GetPrice(*type));
    return true;
}

std::uint32_t RoomDeals::GetMetal() const {
    double tons = 0;
    for (const dmItem& item : at.ship.Cargo)
        if (IsMetal(item))
            tons += static_cast<double>(std::max(item.Quantity, 0.0f));
    // The fraction is cut from the sum, not from each item: 2.6 and 1.7 tons make 4. The cap keeps
    // the result within 32 bits.
    return static_cast<std::uint32_t>(std::min(tons, 1e9));
}

void RoomDeals::SellMetal() {
    // Must come before the loop, which removes what is counted here.
    Trade::Earn(at.cash, GetMetal());
    // Backwards, since removing an item moves the later ones down onto its place.
    for (std::uint32_t i = at.ship.Cargo.Count(); i-- > 0;)
        if (IsMetal(at.ship.Cargo[i]))
            at.ship.Cargo.RemoveAt(i);
}

// ---- Ships

bool RoomDeals::ChangeShip(int offer) {
    const dmItem* const item = FindOffer(offer);
    if (!item || item->typeRecord->kind != EquipmentKind::Ship)
        return false;
    while (!at.ship.Upgrades.IsEmpty())
        at.ship.Cargo.Add(at.ship.Upgrades.RemoveAt(0));
    while (!at.ship.Weapons.IsEmpty()) {
        const std::unique_ptr<ShipWeapon> weapon = at.ship.Weapons.RemoveAt(0);
        // A mounted weapon is known by its name, so an item is made for it. The type record is
        // what lets Sell price it later.
        dmItem& kept = at.ship.Cargo.Add();
        kept.Name = weapon->WeaponName;
        kept.typeRecord = at.world.FindEquipment(weapon->WeaponName);
    }
    // item points into the shop's list, so emptying the ship's lists hasn't touched it.
    at.ship.ChangeType(*item->typeRecord);
    return true;
}
