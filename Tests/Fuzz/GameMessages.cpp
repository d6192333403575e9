/*
 * Feeds the input to the game channel's dispatcher message by message and, after each one, asks
 * the client modules what the interface would ask. Most answers only have to be given without a
 * crash, but item positions must agree in both directions and quest names must be valid coded
 * texts. The state built up by one message stays for the next, and the modules work in a property
 * context that is made for each input and destroyed at its end.
 */
#include "Base/Prop.h"
#include "Base/Time.h"
#include "Download/DnApi.h"
#include "Game/Agent/AgApi.h"
#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliHero.h"
#include "Game/Char/CharCliMove.h"
#include "Game/Char/CharCliQuest.h"
#include "Game/Char/CharCliSkill.h"
#include "Game/Guild/GuildCli.h"
#include "Game/Item/ItemCli.h"
#include "Game/Item/ItemInventory.h"
#include "Game/Mission/MsCli.h"
#include "Game/Mission/MsCliMatch.h"
#include "Game/Party/PartyCli.h"
#include "Net/Msg/MsgChannel.h"
#include "Settings/Pref.h"
#include "Text/TextApi.h"

// What a game server says after the map has been loaded, one message behind the other, and what the interface asks
// meanwhile.

static void LookIntoBags() {
    // Without a player inventory there is nothing to compare, which is the case until a message
    // creates one.
    const u32 inventoryId = ItemCliGetPlayerInventoryId();
    if (!inventoryId) return;
    TArray<u32> cells;
    for (u32 bagSlot = 0; bagSlot < ITEM_BAG_SLOTS; ++bagSlot) {
        ItemCliGetBagInfo(bagSlot, &cells);
        for (u32 cell = 0; cell < cells.Count(); ++cell) {
            // A zero marks an empty cell. An item found in a cell must itself name that bag and
            // cell, or the two records have drifted apart.
            if (cells[cell] &&
                (ItemCliGetItemBagSlot(cells[cell]) != bagSlot || ItemCliGetItemCell(cells[cell]) != cell))
                __builtin_trap();
        }
    }
    for (u32 equipSlot = 0; equipSlot < ITEM_EQUIP_SLOTS; ++equipSlot) {
        u32 isActive;
        const u32 itemId = ItemCliGetEquippedItem(inventoryId, equipSlot, &isActive);
        // The same check for worn items: the slot that leads to an item must be the one the item
        // reports.
        if (itemId && ItemCliGetEquipSlot(itemId) != equipSlot) __builtin_trap();
    }
    for (u32 set = 0; set < ITEM_PLAYER_EQUIP_SETS; ++set) {
        const ItemWeaponSet items = ItemCliGetSetItems(set);
        if (items.mainItem) ItemCliGetData(items.mainItem);
    }
}

static void LookAtOthers() {
    u32 state, id;
    // The slots have no count to ask for, so they are walked until one is refused.
    for (u32 slot = 0; PartyCliGetSlot(slot, &state, &id);)
        ++slot;
    PartyCliGetLatestCaller();
    GuildCliCountSeniorMembers();
    if (MissionCliGetMap() == MISSION_MAP_GAME) MissionCliGetTeamCount();
    MissionCliTick(0.05f);
}

static void LookAround() {
    LookIntoBags();
    LookAtOthers();
    const u32 agentId = CharCliAgentGetControlled();
    // The messages so far may not have given the player an agent, and movement is only tried with
    // one.
    if (agentId) {
        CharCliAgentGetAllegiance(agentId);
        CharCliMoveDirection({0, 1}, 100, 1, 0, false);
        CharCliStopMoving();
    }
    u32 index = 0;
    while (const CharHero* hero = CharCliHeroEnum(&index))
        CharCliAttribGetPointsTotal(hero->agentId);
    // The index is the cursor of the enumeration and was moved by the heroes, so it goes back to
    // zero for the quests.
    index = 0;
    for (i32 quest; (quest = CharCliQuestEnum(&index)) != QUEST_NONE;) {
        CharQuestInfo info;
        CharCliQuestGetInfo(static_cast<u32>(quest), &info);
        if (!TextValidateCoded(info.name)) __builtin_trap();
    }
    AgentAdvance(50);
    TextReleaseTempBuffers();
}

extern "C" int LLVMFuzzerTestOneInput(const u8* bytes, std::size_t size) {
    // The comma expression runs the startup calls once for the process, before the first input,
    // and leaves downloads turned off.
    [[maybe_unused]] static const bool s_isStarted = (PrefStartup(), DownloadSetEnabled(false), true);
    PropContext* const context = PropContextCreate(PROP_CONTEXT_INTERACTIVE);
    PropContextSet(context);
    // A fixed clock makes the same input take the same course each time, which a found failure
    // needs to be repeated.
    TimeSetContextClock(TimeSecondsToFileTime(800'000'000), 5000);
    AgWorldSetBounds({0, 0, 6144, 6144});
    for (std::span<const u8> left(bytes, size); !left.empty();) {
        const u32 taken = MsgChannelGet(MSG_CHANNEL_GAME).Dispatch(left, nullptr);
        // Zero bytes taken would repeat the same message forever, and after a fault the start of
        // the next message isn't known.
        if (!taken || taken == MSG_FAULT) break;
        left = left.subspan(taken);
        LookAround();
    }
    // The agents are shut down while the context is still set, and the context is unset before it
    // is destroyed.
    AgentShutdown(true);
    PropContextSet(nullptr);
    PropContextDestroy(context);
    return 0;
}
