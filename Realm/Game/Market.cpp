#include "Base/Str.h"
#include "Game/Char/CharAskWire.h"
#include "Game/Char/CharConst.h"
#include "Realm/Game/Builds.h"
#include "Realm/Game/Items.h"
#include "Realm/Game/Services.h"
#include "Realm/Game/Talk.h"
#include "Realm/Realm.h"
#include "Text/ConstColor.h"
#include "Text/ConstLookWire.h"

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
    ItemsRenew(player, *place);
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

// ---- Whoever sells clothes shows them on statues: "Display1 = x, y, angle, suit, dye" and so on ----

void ShowDisplays(Player& player) {
    CharMsgMannequin statue;
    for (const Spawn& spawn : player.zone->map.spawns) {
        const CSection& section = *spawn.person->section;
        for (u32 i = 1;; ++i, ++statue.index) {
            char16_t key[32];
            StrPrintf(key, u"Display%u", i);
            if (!*section.Text(key)) break;
            const Coord2f point = section.Point(key);
            statue.appearance = spawn.person->appearance;
            statue.compositeCount = statue.dyeCount = statue.dyeIndexCount = ARMOR_PIECES;
            const u32 profession = CharCliAppearanceGet(CHAR_APPEARANCE_PROFESSION, statue.appearance);
            for (u32 piece = 0; piece < ARMOR_PIECES; ++piece) {
                statue.composites[piece] =
                    ConstCompositeArmor(profession, section.Number(key, 0, 3), static_cast<EConstArmor>(piece));
                statue.dyes[piece] = section.Number(key, 0, 4);
                statue.dyeIndexes[piece] = ITEM_DYE_MATERIAL_ANY;
            }
            statue.point[0] = point.x;
            statue.point[1] = point.y;
            statue.plane = player.zone->ground.GetPlane(point);
            statue.angle = section.Angle(key, 2);
            player.session->Say(statue);
        }
    }
}

const CGameModule s_module({GameReceive<OnServiceName>()}, {.arrive = ShowDisplays});

}  // namespace
