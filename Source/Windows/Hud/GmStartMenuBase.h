#pragma once
#include "Base/Types.h"

// What the start menu offers, and to whom.

enum EStartMenuItem : u32 {
    START_MENU_ALL_BAGS = 0,
    START_MENU_ATTRIBUTES = 1,
    START_MENU_SKILLS = 2,
    START_MENU_LOG_OUT = 3,
    START_MENU_FRIENDS = 4,
    START_MENU_GUILD = 5,
    START_MENU_HELP = 6,
    START_MENU_INVENTORY = 7,
    START_MENU_WORLD_MAP = 8,
    START_MENU_MAP = 9,
    START_MENU_OBSERVE = 10,
    START_MENU_STOP_OBSERVING = 11,
    START_MENU_OPTIONS = 12,
    START_MENU_PARTY = 13,
    START_MENU_PARTY_SEARCH = 14,
    START_MENU_QUESTS = 15,
    START_MENU_SCORES = 16,
    START_MENU_ITEMS = 17,  // also: none
};

bool GmStartMenuIsItemVisible(u32 item);
bool GmStartMenuIsItemEnabled(u32 item);
bool GmStartMenuIsItemAvailable(u32 item);  // it can be chosen now

const char16_t* GmStartMenuGetText(u32 item);  // coded
u32 GmStartMenuGetIconGroup(u32 item);
u32 GmStartMenuGetKey(u32 item);                         // the first one that opens it; 0: none
u32 GmStartMenuFindByCommand(u32 command, u32* cursor);  // from 0 on
bool GmStartMenuBlocksCommand(u32 command);              // it has items, and none of them is available

// Of its icon on the screen.
u32 GmStartMenuGetPrefWindow(u32 item);
bool GmStartMenuHasIcon(u32 item);
