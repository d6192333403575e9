/*
 * Answers what the start menu offers from one constant table and the player's present
 * circumstances. Each question about an item reads its table row, and the conditions that hide or
 * disable the item are bit masks, tested against a mask that is computed afresh for every such
 * test. Commands lead back to items by a scan of the same table.
 */
#include "Windows/Hud/GmStartMenuBase.h"

#include "Game/Char/CharCliTitle.h"
#include "Game/Mission/MsCli.h"
#include "Game/Party/PartyCli.h"
#include "Net/NetCli.h"
#include "Settings/Pref.h"
#include "Text/ConstKey.h"
#include "Text/TextApi.h"
#include "Ui/Core/UiInput.h"

namespace {

// Several bits can hold at once, but IN_OUTPOST and IN_GAME_MAP exclude each other, and so do
// OBSERVING and PLAYING.
enum ECircumstance : u32 {
    IN_OUTPOST = 0x1,
    IN_GAME_MAP = 0x2,
    OBSERVING = 0x4,
    PLAYING = 0x8,
    ON_HANDHELD = 0x10,
    IN_GUILD_HALL = 0x20,
    WITHOUT_PARTIES = 0x40,
    WITHOUT_SCORES = 0x80,
    IN_CHAPTER_5_GAME = 0x100,
};

struct Item {
    u32 command;
    u32 text;
    u32 iconGroup;
    u32 prefWindow;
    u32 disabledWhen = 0;
    u32 hiddenWhen = 0;
};
// A row's index is its EStartMenuItem value, so both must keep the same order. Two rows can share
// a command and a preference window because their hiddenWhen masks never let both show: OBSERVING
// hides row 10 and PLAYING hides row 11.
constexpr Item s_items[START_MENU_ITEMS] = {
    {CONST_KEY_ALL_BAGS, 843, 2, 38, OBSERVING | IN_CHAPTER_5_GAME, ON_HANDHELD},
    {CONST_KEY_ATTRIBUTES, 844, 0, 39, OBSERVING | IN_CHAPTER_5_GAME},
    {CONST_KEY_SKILLS, 35893, 3, 40, OBSERVING},
    {CONST_KEY_GAME_MENU, 846, 9, 41},
    {CONST_KEY_FRIENDS, 847, 8, 42},
    {CONST_KEY_GUILD, 848, 7, 43},
    {CONST_KEY_HELP, 69098, 17, 44},
    {CONST_KEY_INVENTORY, 849, 1, 45, OBSERVING | IN_CHAPTER_5_GAME},
    {CONST_KEY_WORLD_MAP, 850, 6, 46},
    {CONST_KEY_MAP, 851, 12, 47, IN_GUILD_HALL},
    {CONST_KEY_OBSERVE, 852, 14, 48, IN_GAME_MAP, OBSERVING},
    {CONST_KEY_OBSERVE, 853, 15, 48, 0, PLAYING},
    {CONST_KEY_OPTIONS, 854, 11, 49},
    {CONST_KEY_PARTY, 855, 13, 50, 0, IN_OUTPOST},
    {CONST_KEY_PARTY, 47732, 13, 50, WITHOUT_PARTIES, IN_GAME_MAP},
    {CONST_KEY_QUEST_LOG, 856, 5, 52, OBSERVING},
    {CONST_KEY_SCORES, 1151, 10, 53, WITHOUT_SCORES},
};

const Item& GetItem(u32 item) {
    ASSERT(item < START_MENU_ITEMS);
    return s_items[item];
}

u32 GetCircumstances() {
    const bool isGameMap = MissionCliGetMap() == MISSION_MAP_GAME;
    const u32 mapFlags = MissionCliGetMapFlags();
    u32 when = (isGameMap ? IN_GAME_MAP : IN_OUTPOST) | (MissionCliIsObserver() ? OBSERVING : PLAYING);
    if (GcPlatformIsSteamDeck()) when |= ON_HANDHELD;
    if (MissionCliGetMapCategory() == MISSION_CATEGORY_GUILD_HALL) when |= IN_GUILD_HALL;
    if (mapFlags & MISSION_NO_PARTY_FORMING) when |= WITHOUT_PARTIES;
    // Scores count as present in a game map with teams, or when the enumeration from index 0 finds
    // an entry.
    if (u32 index = 0; !(isGameMap && mapFlags & MISSION_TEAMS) && !CharCliScoreEnum(&index)) when |= WITHOUT_SCORES;
    if (isGameMap && MissionCliIsMapChapter5()) when |= IN_CHAPTER_5_GAME;
    return when;
}

}  // namespace

bool GmStartMenuIsItemVisible(u32 item) {
    return !(GetItem(item).hiddenWhen & GetCircumstances());
}

bool GmStartMenuIsItemEnabled(u32 item) {
    return !(GetItem(item).disabledWhen & GetCircumstances());
}

// Party search also needs a party id, a condition that no circumstance bit expresses.
bool GmStartMenuIsItemAvailable(u32 item) {
    return GmStartMenuIsItemVisible(item) && GmStartMenuIsItemEnabled(item) &&
           (item != START_MENU_PARTY_SEARCH || PartyCliGetPartyId());
}

const char16_t* GmStartMenuGetText(u32 item) {
    constexpr u32 TEXT_CHAPTER_5_SKILLS = 78943;
    return TextEncodeId(item == START_MENU_SKILLS && MissionCliIsMapChapter5() ? TEXT_CHAPTER_5_SKILLS
                                                                               : GetItem(item).text);
}

u32 GmStartMenuGetIconGroup(u32 item) {
    return GetItem(item).iconGroup;
}

u32 GmStartMenuGetKey(u32 item) {
    return UiInputGetKey(GetItem(item).command);
}

// The cursor is left behind the hit, so repeated calls walk through the items of a command:
// CONST_KEY_PARTY yields 13, then 14, then START_MENU_ITEMS.
u32 GmStartMenuFindByCommand(u32 command, u32* cursor) {
    while (*cursor < START_MENU_ITEMS) {
        if (const u32 item = (*cursor)++; s_items[item].command == command) return item;
    }
    return START_MENU_ITEMS;
}

bool GmStartMenuBlocksCommand(u32 command) {
    bool hasItems = false;
    for (u32 cursor = 0, item; (item = GmStartMenuFindByCommand(command, &cursor)) != START_MENU_ITEMS;) {
        // One available item is enough to let the command through, and a command without items
        // isn't blocked either.
        if (GmStartMenuIsItemAvailable(item)) return false;
        hasItems = true;
    }
    return hasItems;
}

u32 GmStartMenuGetPrefWindow(u32 item) {
    return GetItem(item).prefWindow;
}

bool GmStartMenuHasIcon(u32 item) {
    // GmStartMenuRemoveIcon sets this flag, which stands for having no icon.
    return !(PrefGetWindow(GmStartMenuGetPrefWindow(item)).flags & PREF_WINDOW_DEFAULT);
}
