#include "Realm/Game/Gadgets.h"
#include "Realm/Game/Items.h"

// A lamp that has gone out, for whoever brings oil. It burns for some minutes.

namespace {

constexpr u32 TEXT_LAMP = 62222, TEXT_NO_OIL = 62223, TEXT_THANKS = 62224;
constexpr f32 BURNING_SECONDS = 180;
constexpr char16_t OIL[] = u"LampOil";

const TState<f64> s_burnsUntil;  // of the lamp that is lit

void Refill(Player& player, Agent& lamp, u32 itemId);

void Use(Player& player, Agent& lamp) {  // with what he has in his bags
    Inventory& inventory = player.sheet.inventory;
    for (const Place& place : inventory.GetPlaces())
        if (const ItemPtr& item = inventory.At(place); item && place.IsCarried() && item->kind.key == OIL)
            return Refill(player, lamp, item->id);
    Refuse(player, TEXT_NO_OIL);
    TellPlayer(player, TEXT_NO_OIL);  // it is too long for the moment that a refusal shows
}

const Gadget DARK_LAMP{.modelFileId = FILE_PROPS + PROP_DARK_LAMP, .name = TEXT_LAMP, .use = Use, .take = Refill};
const Gadget LIT_LAMP{.modelFileId = FILE_PROPS + PROP_LAMP, .name = TEXT_LAMP, .flags = 0};

Agent& Replace(Agent& lamp, const Gadget& gadget) {
    Agent& other = GadgetPlace(*lamp.zone, gadget, lamp.point, lamp.angle);
    lamp.zone->Remove(lamp);
    return other;
}

void Refill(Player& player, Agent& lamp, u32 itemId) {
    const std::optional<Place> place = ItemsReach(player, itemId);
    if (!place) return;
    if (player.sheet.inventory.At(*place)->kind.key != OIL) return Refuse(player, TEXT_CANNOT_USE);
    ItemsDestroy(player, *place, 1);
    TellPlayer(player, TEXT_THANKS);
    s_burnsUntil[Replace(lamp, LIT_LAMP)] = player.zone->now + BURNING_SECONDS;
}

void Begin(CZone& zone) {
    if (*zone.map.section->Text(u"Lamp")) GadgetPlace(zone, DARK_LAMP, zone.map.section->Point(u"Lamp"));
}

void Pass(CZone& zone, f32) {
    const auto isOut = [&](const auto& entry) {
        return entry.second.gadget == &LIT_LAMP && zone.now >= s_burnsUntil[entry.second];
    };
    const auto lamp = std::ranges::find_if(zone.agents, isOut);
    if (lamp != zone.agents.end()) Replace(lamp->second, DARK_LAMP);
}

const CGameModule s_module({}, {.begin = Begin, .pass = Pass});

}  // namespace
