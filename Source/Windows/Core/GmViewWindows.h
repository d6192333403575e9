#pragma once
#include "Frame/FrMsg.h"
#include "Windows/Compass/Compass.h"

// What the game view says to those of its windows that it leads, and what they tell it.

// ---- The party window, and its copies for observed parties ----
enum EPartyWindowMsg : u32 {
    PARTY_WINDOW_MSG_ASK_TARGET = 84,      // whether it is to be invited or removed
    PARTY_WINDOW_MSG_MENU_CHOICE = 85,     // the parameter of PARTY_MENU_NOTIFY_CHOICE
    PARTY_WINDOW_MSG_MISSION_CHOSEN = 87,  // the parameter of SELECT_MISSION_NOTIFY_CHOSEN
    PARTY_WINDOW_MSG_SET_PARTY = 88,       // value
    PARTY_WINDOW_MSG_SELECTING = 89,       // value: a mission is being chosen, or no longer
};
enum EPartyWindowNotify : u32 {
    PARTY_WINDOW_NOTIFY_CLOSE = 7,
    PARTY_WINDOW_NOTIFY_SPAWN = 8,           // value: party; data: Rect4f in the sender, where the copy is to appear
    PARTY_WINDOW_NOTIFY_SELECT_MISSION = 9,  // the create parameter of DLG_SELECT_MISSION
    PARTY_WINDOW_NOTIFY_MENU = 10,           // that of DLG_PARTY_CONTEXT_MENU
};
constexpr u32 PARTY_MENU_NOTIFY_CHOICE = 7;      // three words; the first and the last are set when something is chosen
constexpr u32 SELECT_MISSION_NOTIFY_CHOSEN = 7;  // two words

// ---- Commanders; that of a pet has the pet's agent id as its create parameter ----
constexpr u32 HERO_COMMANDER_MSG_SET_AGENT = 84;  // value
constexpr u32 PET_COMMANDER_MSG_GET_PET = 84;     // out u32

// ---- The trade; const UiMsgTradeStart* ----
enum ETradeWindowMsg : u32 {
    TRADE_WINDOW_MSG_SHOW = 84,
    TRADE_WINDOW_MSG_IS_TRADING = 85,   // out u32: it is more than a prompt
    TRADE_WINDOW_MSG_GET_PARTNER = 86,  // out u32 player number
};
enum ETradeWindowNotify : u32 {
    TRADE_WINDOW_NOTIFY_TRADED = 7,
    TRADE_WINDOW_NOTIFY_ACCEPTED = 8,  // the prompt
};

// ---- Those that take the record of their UI message ----
constexpr u32 VENDOR_MSG_ADD_SERVICE = 84;   // CharTransactionService
constexpr u32 AUTO_TOURN_MSG_SHOW = 84;      // of UI_MSG_TOURNAMENT_SHOW
constexpr u32 BOOK_MSG_OPEN = 84;            // UiMsgBookOpen
constexpr u32 SCORE_SUMMARY_MSG_SET = 84;    // UiMsgScoreSummary, as its create parameter
constexpr u32 CREDITS_MSG_SET_CHAPTER = 84;  // value

// ---- Templates: the values of UI_MSG_TEMPLATE_DIALOG_CLOSE and _QUERY ----
enum ETemplatesDialog : u32 {
    TEMPLATES_DIALOG_CODE_EQUIP,
    TEMPLATES_DIALOG_CODE_SKILL,
    TEMPLATES_DIALOG_LOAD_EQUIP,
    TEMPLATES_DIALOG_LOAD_SKILL,
    TEMPLATES_DIALOG_MANAGE,
    TEMPLATES_DIALOG_SAVE_EQUIP,
    TEMPLATES_DIALOG_SAVE_SKILL,
    TEMPLATES_DIALOGS,
};
