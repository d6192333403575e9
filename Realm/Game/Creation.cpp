#include <algorithm>

#include "Base/Str.h"
#include "Game/Char/CharAskWire.h"
#include "Game/Char/CharConstWire.h"
#include "Game/Char/CharWire.h"
#include "Game/Item/ItemWire.h"
#include "Game/Mission/MissionWire.h"
#include "Net/GmName.h"
#include "Realm/Auth/AuthSession.h"
#include "Realm/Game/GameSession.h"
#include "Realm/Realm.h"
#include "Text/ConstLookWire.h"

// New characters: dresses them while the player tries out what they could be, and gives them to the account.

namespace {

constexpr u32 AGENT = 1, INVENTORY = 1;
constexpr u32 PROFESSIONS = 10, CHAPTERS = 3;
constexpr u32 DYE_MATERIAL = 43;
constexpr u32 FIRST_DYE = 2, LAST_DYE = 9;

struct Piece {
    u32 equipSlot;
    u32 itemType;
    EConstArmor armor;
};
constexpr Piece s_pieces[] = {
    {2, 7, ARMOR_CHEST}, {3, 19, ARMOR_LEGS}, {4, 16, ARMOR_HEAD}, {5, 4, ARMOR_FEET}, {6, 13, ARMOR_HANDS}};

bool IsCreating(CGameSession& session) {
    return session.GetPlayer().character.empty();
}

void SayItem(CGameSession& session, const Piece& piece) {
    constexpr u32 COMPOSITE = 0x4, NEW_COLOR = 0x20000000;
    const Creation& creation = session.GetPlayer().creation;
    ItemMsgRecord record{};
    record.itemId = piece.equipSlot;
    record.fileId = ConstCompositeArmor(creation.profession, 0, piece.armor);
    record.type = piece.itemType;
    record.dye = DYE_MATERIAL;
    record.color = creation.colors[piece.equipSlot];
    record.flags = COMPOSITE | NEW_COLOR;
    record.quantity = 1;
    session.Say(record);
}

void OnEnter(CGameSession& session) {
    if (!IsCreating(session)) return;
    std::ranges::fill(session.GetPlayer().creation.colors, FIRST_DYE);
    session.Say(CharMsgOwn{.agentId = AGENT, .chapter = 0});
    ItemMsgInventory inventory{};
    inventory.inventoryId = INVENTORY;
    inventory.isPlayer = 1;
    session.Say(inventory);
    session.Say(MissionMsgCreationOpen{});
}

void OnPreview(CGameSession& session, const CharAskPreview& wish) {
    if (!IsCreating(session) || !wish.profession || wish.profession > PROFESSIONS || wish.chapter > CHAPTERS) return;
    Creation& creation = session.GetPlayer().creation;
    const bool isFirst = !creation.profession;
    creation.chapter = wish.chapter;
    creation.profession = wish.profession;
    session.Say(CharMsgProfessions{.agentId = AGENT, .primary = wish.profession});
    for (const Piece& piece : s_pieces) {
        SayItem(session, piece);
        if (!isFirst) continue;
        ItemMsgEquipped equipped{};
        equipped.inventoryId = INVENTORY;
        equipped.equipSlot = equipped.itemId = piece.equipSlot;
        equipped.isActive = 1;
        session.Say(equipped);
    }
}

void OnColor(CGameSession& session, const ItemCmdSetEquipColor& wish) {
    Creation& creation = session.GetPlayer().creation;
    const auto piece = std::ranges::find(s_pieces, wish.equipSlot, &Piece::equipSlot);
    if (!IsCreating(session) || !creation.profession || piece == std::end(s_pieces) || wish.color < FIRST_DYE ||
        wish.color > LAST_DYE)
        return;
    creation.colors[wish.equipSlot] = wish.color;
    SayItem(session, *piece);
}

// As the selection shows it.
std::vector<u8> MakeSummary(const Player& player, u32 appearance) {
    constexpr u32 VERSION = 6, LOCATION_UNKNOWN = 0x6E657762, LEVEL = 1;
    constexpr u32 BIT_LEVEL = 4, BIT_PVP = 9, BIT_SHOWS_HEAD = 14;
    const Creation& creation = player.creation;
    const bool hasHead = player.sheet.visibility & CHAR_VISIBLE_HELM;
    std::vector<u8> summary;
    const auto add = [&summary](u32 value, u32 bytes) {
        for (u32 i = 0; i < bytes; ++i)
            summary.push_back(static_cast<u8>(value >> 8 * i));
    };
    add(VERSION, 2);
    add(0, 2);  // map
    add(LOCATION_UNKNOWN, 4);
    add(appearance, 4);
    summary.resize(summary.size() + sizeof(GameKey));  // of a guild's hall
    add(creation.chapter | LEVEL << BIT_LEVEL | u32{!creation.chapter} << BIT_PVP | 1 << BIT_SHOWS_HEAD, 4);
    add(static_cast<u32>(arrsize(s_pieces)) - !hasHead, 1);
    add(0, 4);
    for (const Piece& piece : s_pieces) {
        if (piece.armor == ARMOR_HEAD && !hasHead) continue;
        add(ConstCompositeArmor(creation.profession, 0, piece.armor), 2);
        add(creation.colors[piece.equipSlot], 2);
        add(DYE_MATERIAL, 1);
    }
    return summary;
}

u32 FindFault(CGameSession& session, const MissionCmdCreateCharacter& wish) {
    constexpr u32 APPEARANCE_PROFESSION = 20;
    const Player& player = session.GetPlayer();
    const auto isOfMode = [&wish](u32 nameMode) {
        char16_t copy[AUTH_NAME];
        u32 failedRules, further;
        NameCheckCharacter(copy, wish.name, AUTH_NAME, nameMode, &failedRules, &further);
        return !failedRules;
    };
    if (!IsCreating(session) || !player.creation.profession ||
        (wish.appearance >> APPEARANCE_PROFESSION & 15) != player.creation.profession)
        return NET_ERR_NOT_NOW;
    if (!std::ranges::any_of(NameGetModes(TERRITORY_AMERICA), isOfMode)) return NET_ERR_NAME_REFUSED;
    if (session.GetRealm().accounts.FindByCharacter(wish.name)) return NET_ERR_NAME_TAKEN;
    return player.account->characters.size() < player.account->CountSlots() ? NET_SUCCESS : NET_ERR_NO_SLOT;
}

void OnCreate(CGameSession& session, const MissionCmdCreateCharacter& wish) {
    if (const u32 result = FindFault(session, wish)) return session.Say(MissionMsgCreationRefused{.result = result});
    Account& account = *session.GetPlayer().account;
    const Character& character =
        account.characters.emplace_back(Character{.name = wish.name,
                                                  .summary = MakeSummary(session.GetPlayer(), wish.appearance),
                                                  .settings = session.GetPlayer().sheet.settings});
    session.GetRealm().accounts.SetChanged();
    if (account.session) account.session->Say(AuthMakeCharacter<AuthCharacter>(account, character));

    MissionMsgCreated created{};
    created.gameKey = account.key;
    StrCopy(created.name, wish.name, arrsize(created.name));
    created.summaryBytes = static_cast<u32>(character.summary.size());
    std::ranges::copy(character.summary, created.summary);
    session.Say(created);
}

const CGameModule s_module({MsgReceive<OnPreview>(), MsgReceive<OnColor>(), MsgReceive<OnCreate>()},
                           {.enter = OnEnter});

}  // namespace
