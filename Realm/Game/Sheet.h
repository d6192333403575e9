#pragma once
#include <array>
#include <map>
#include <set>

#include "Realm/Game/Inventory.h"
#include "Realm/Notes.h"

// All that a character is and has. Between its games it is kept with the account, which also holds the storage that
// all its characters share.

struct Account;
struct Character;

constexpr u32 MAX_LEVEL = 20;
constexpr u32 MAX_ATTRIB = 12;
constexpr u32 MAX_FAVOUR = 10000;
constexpr u32 MAX_SETTINGS_BYTES = 256;
constexpr u32 PLAYER_TITLES = 3;

struct QuestState {
    u32 progress = 0;
    bool isRewarded = false;
};

struct Sheet {
    u32 GetLevel() const;

    u32 appearance = 0;
    u32 chapter = 0;  // 0: a PvP character
    u32 experience = 0;
    u32 skillsBought = 0;
    u32 visibility = CHAR_STATS_VIS;
    Build build;
    std::set<u32> skills;
    Inventory inventory;
    std::map<u32, QuestState> quests;
    u32 activeQuest = 0;
    std::map<u32, Build> heroBuilds;                  // by hero
    std::map<u32, std::array<ItemPtr, 2>> heroHands;  // the same: what he holds, by equipment slot
    std::vector<u32> companions;                      // numbers of the heroes and henchmen who go with it
    std::vector<u8> settings;
    u32 favour = 0;             // of the valley's faction
    std::vector<u32> explored;  // a bit for each cell of the world map; empty: it has never played
    u32 boars = 0;              // that it has defeated
    u32 shownTitle = 0;         // from 1 on; 0: none
    Notes notes;                // of other modules
};

// A character that has never played gets the world's outfit and what its summary says. Nothing: what was kept of it, or
// of the storage, can't be read, and has to stay as it is.
std::optional<Sheet> SheetLoad(const World& world, const Account& account, const Character& character);
Sheet SheetLoadHead(const Character& character);  // only how it looks, its calling and its level
bool SheetKeep(const Sheet& sheet, Account* account, Character* character);  // true: something has changed
void SheetWriteItem(const ItemPtr& item, std::vector<u8>* bytes);            // appends it as it is kept
