#include <cmath>

#include "Base/Str.h"
#include "Game/Char/CharAskWire.h"
#include "Game/Char/CharConst.h"
#include "Realm/Game/Builds.h"
#include "Realm/Game/Gadgets.h"
#include "Realm/Game/Items.h"
#include "Realm/Game/Services.h"
#include "Realm/Realm.h"
#include "Text/ConstColor.h"
#include "Text/ConstLookWire.h"
#include "Text/ConstPropWire.h"

// What people on the quay do for players besides trading.

namespace {

// ---- The engraver fits a weapon to its owner, and gives an account the name of one of its characters ----

constexpr u32 FITTING_PRICE = 100;

u32 Fit(Player& player, const Deal& deal) {
    const std::optional<Place> place = player.sheet.inventory.Find(deal.given);
    if (deal.service != CHAR_TRANSACTION_CUSTOMIZE || !place) return TEXT_NOT_YOURS;
    Item& item = *player.sheet.inventory.At(*place);
    if (item.kind.slot != ITEM_EQUIP_PRIMARY_HAND || !item.owner.empty()) return TEXT_CANNOT_USE;
    if (deal.goldGiven != FITTING_PRICE) return TEXT_WRONG_PRICE;
    if (player.sheet.inventory.gold < FITTING_PRICE) return TEXT_NO_GOLD;
    item.owner = player.character;
    ItemsAddGold(player, -static_cast<i32>(FITTING_PRICE));
    ItemsRenew(player, item);
    return 0;
}

void OnServiceName(Player& player, const CharAskServiceName& wish) {
    constexpr u32 SERVICE = CHAR_TRANSACTION_ACCT_NAME_SET;
    if (wish.service != SERVICE || !ServiceServes(player, SERVICE)) return ServiceAnswer(player, SERVICE, TEXT_TOO_FAR);
    if (!player.account->Find(wish.name)) return ServiceAnswer(player, SERVICE, TEXT_NOT_OFFERED);
    BuildNameAccount(player, wish.name);
    ServiceAnswer(player, SERVICE, 0);
}

const CService s_engraver({u"Engraver",
                           [](Player& player, const Person& person) {
                               ServiceOffer(player, person,
                                            {.service = CHAR_TRANSACTION_CUSTOMIZE, .value = FITTING_PRICE});
                               ServiceOffer(player, person, {.service = CHAR_TRANSACTION_ACCT_NAME_SET});
                           },
                           {CHAR_TRANSACTION_CUSTOMIZE, CHAR_TRANSACTION_ACCT_NAME_SET},
                           Fit});

// ---- Whoever sells clothes shows them on giants: "Display1 = x, y, angle, suit, dye" and so on ----

constexpr u32 TEXT_GIANT = 62033, TEXT_GIANT_SIGN = 62034;

struct Display {
    const Person& seller;
    Spot spot;
    u32 suit, dye;
};
std::vector<Display> GetDisplays(const MapInfo& map) {
    std::vector<Display> displays;
    for (const Spawn& spawn : map.spawns) {
        const CSection& section = *spawn.person->section;
        for (u32 i = 1;; ++i) {
            char16_t key[32];
            StrPrintf(key, u"Display%u", i);
            if (!*section.Text(key)) break;
            displays.push_back(
                {*spawn.person, section.GetSpot(key), section.Number(key, 0, 3), section.Number(key, 0, 4)});
        }
    }
    return displays;
}

void ShowDisplays(Player& player) {
    CharMsgMannequin giant;
    for (const auto& [seller, spot, suit, dye] : GetDisplays(player.zone->map)) {
        giant.appearance = seller.appearance;
        giant.compositeCount = giant.dyeCount = giant.dyeIndexCount = ARMOR_PIECES;
        const u32 profession = CharCliAppearanceGet(CHAR_APPEARANCE_PROFESSION, giant.appearance);
        for (u32 piece = 0; piece < ARMOR_PIECES; ++piece) {
            giant.composites[piece] = ConstCompositeArmor(profession, suit, static_cast<EConstArmor>(piece));
            giant.dyes[piece] = dye;
            giant.dyeIndexes[piece] = ITEM_DYE_MATERIAL_ANY;
        }
        giant.point[0] = spot.point.x;
        giant.point[1] = spot.point.y;
        giant.plane = player.zone->ground.GetPlane(spot.point);
        giant.angle = spot.facing;
        player.session->Say(giant);
        ++giant.index;
    }
}

// Nobody can point at a giant, but at the sign before its feet.
void PlaceSigns(CZone& zone) {
    constexpr f32 IN_FRONT = 75;
    static constexpr Gadget SIGN{
        .modelFileId = FILE_PROPS + PROP_SIGNPOST,
        .name = TEXT_GIANT,
        .scale = 60,
        .use = [](Player& player, Agent& sign) { GadgetSay(player, sign, TEXT_GIANT_SIGN, {}); },
    };
    for (const Display& display : GetDisplays(zone.map)) {
        const auto [point, facing] = display.spot;
        GadgetPlace(zone, SIGN, point + Coord2f{std::cos(facing), std::sin(facing)} * IN_FRONT, facing);
    }
}

const CGameModule s_module({GameReceive<OnServiceName>()}, {.begin = PlaceSigns, .arrive = ShowDisplays});

}  // namespace
