#pragma once
#include "Frame/FrApi.h"

// The game view: the screen of a player on a map. It draws the world, leads the work of each frame, and holds the
// panels of the HUD and the floating dialogs, which tell it things by notifications and UI messages. There is at most
// one; its create parameter is the connect flags of the map.

u32 GmViewFrameProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 GM_VIEW_OPENS_WITH_CINEMATIC = 0x1;  // of the connect flags

// ---- Its children ----
enum EGmControl : i32 {
    CONTROL_ANIM_MONITOR = 0,
    CONTROL_CINEMATIC = 1,
    CONTROL_CREDITS_ROLL = 2,
    CONTROL_CREDITS = 3,
    CONTROL_ERROR_TEXT = 4,
    CONTROL_MAP_LABEL = 5,
    CONTROL_ENTER_REFUSED = 6,  // the box that says why the party may not enter
    CONTROL_PERF = 7,
    CONTROL_QUEST_COMPLETE = 8,
    CONTROL_OVERLAY = 9,
    CONTROL_BOOK = 10,  // from here on a cinematic hides them
    CONTROL_BUNDLE = 11,
    CONTROL_CAMERA_SWIPE = 12,
    CONTROL_CHAT = 13,
    CONTROL_COMPASS = 14,
    CONTROL_DAMAGE_MONITOR = 15,
    CONTROL_CLOCK = 16,
    CONTROL_DEV_SOUND = 17,
    CONTROL_DEV_TEXT = 18,
    CONTROL_DIALOG = 19,  // + EGmDialog
    CONTROL_DISTRICT = 78,
    CONTROL_DOWNLOAD_STATUS = 79,
    CONTROL_TARGET_ICON = 80,  // the gamepad's buttons over an agent
    CONTROL_PROXIMITY_ICON = 81,
    CONTROL_INPUT_GUIDE = 82,
    CONTROL_EFFECTS = 83,
    CONTROL_JOYSTICK = 84,
    CONTROL_LEVEL_PROGRESS = 85,
    CONTROL_ASK_DROP = 86,  // what comes before an item is dropped, equipped, moved or split
    CONTROL_ASK_EQUIP = 87,
    CONTROL_ASK_MOVE = 88,
    CONTROL_ASK_SPLIT = 89,
    CONTROL_MISSION_PROGRESS = 90,
    CONTROL_MISSION_STATUS = 91,
    CONTROL_MOBILE_MENU = 92,
    CONTROL_MOBILE_ACTIONS = 93,
    CONTROL_MOBILE_BACK = 95,
    CONTROL_OBSERVE_AUTO = 96,
    CONTROL_ASK_RETURN_HOME = 97,
    CONTROL_OBSERVED_PARTIES = 98,
    CONTROL_PARTY_MAIN = 99,
    CONTROL_REDIRECT = 100,
    CONTROL_ASK_DROP_TRADED = 101,
    CONTROL_PROXIMITY = 102,
    CONTROL_NPC_DIALOGUE1 = 103,
    CONTROL_NPC_DIALOGUE2 = 104,
    CONTROL_BLURB = 105,
    CONTROL_HINT = 106,
    CONTROL_NOTIFY_TEXT = 107,
    CONTROL_UNLOCK_BLURB = 108,
    CONTROL_ASK_TOOL_CONFIRM = 109,
    CONTROL_ASK_TOOL_ACCEPT = 110,
    CONTROL_SCORE_SUMMARY = 111,
    CONTROL_SKILL_BAR = 112,
    CONTROL_SKILL_MONITOR = 113,
    CONTROL_SKILL_UPKEEP = 114,
    CONTROL_SKILL_WARMUP = 115,
    CONTROL_SPLIT_DROP_GOLD = 116,
    CONTROL_SPLIT_DROP_ITEM = 117,
    CONTROL_SPLIT_MOVE_ITEM = 118,
    CONTROL_STAT_ENERGY = 119,
    CONTROL_STAT_HEALTH = 120,
    CONTROL_START_MENU = 121,
    CONTROL_TARGET = 122,
    CONTROL_TASK_TRACKER = 123,
    CONTROL_TRADE_BUTTON = 124,
    CONTROL_WEAPON_BAR = 125,
    CONTROL_START_ICON = 126,  // + item of the start menu
    CONTROL_START_ICON_TERM = 143,
    CONTROL_WORLD_MAP = 145,
    CONTROL_DIRECTLY_MAPPED_TERM = 146,  // those before it are there once, and can be hidden
    CONTROL_PARTY_SPAWNED = 146,
    CONTROL_PLACEMENT = 147,  // the outlines of the options, from here on
    CONTROL_ANNOUNCE_POPUP = 294,

    // + agent id: see GmViewAgentCode
    CONTROL_AGENT_FLOATER = 0x1000000,
    CONTROL_AGENT_SPEECH = 0x2000000,
    CONTROL_AGENT_NAME = 0x3000000,
    CONTROL_AGENT_PARTY_MARKER = 0x4000000,
};
i32 GmViewAgentCode(i32 rangeBegin, u32 agentId);

// A child is shown while none of these hides it; that outlives the child.
enum EGmShowType : u32 {
    SHOW_TYPE_GAME = 0,
    SHOW_TYPE_CINEMATIC = 1,
    SHOW_TYPE_WORLD_MAP = 2,
    SHOW_TYPE_CUSTOMIZE = 3,  // by the player
    SHOW_TYPES = 4,
};
void GmViewSetShow(FrameId view, i32 code, bool show, u32 showType);
void GmViewSetShowAll(FrameId view, u32 showType, bool show);  // for a cinematic and the world map

// ---- Floating dialogs ----
enum EGmDialog : u32 {
    DLG_AGENT_COMMANDER = 0,  // + slot
    DLG_AGENT_COMMANDERS = 7,
    DLG_ANNOUNCEMENT = 7,
    DLG_ATTRIBUTES = 8,
    DLG_AUTO_TOURN = 9,
    DLG_DECK_BUILDER = 10,
    DLG_DYE = 11,
    DLG_FEAT_BOARD = 12,
    DLG_FRIENDS = 13,
    DLG_GUILD = 14,
    DLG_HAIR_STYLE = 15,
    DLG_HELP_GUIDE = 16,
    DLG_INVENTORY = 17,
    DLG_INV_ACCOUNT = 18,
    DLG_INV_AGGREGATE = 19,
    DLG_INV_AUXILIARY = 20,
    DLG_INV_EQUIP_SET = 21,
    DLG_INV_UPGRADE = 22,
    DLG_MAP_WINDOW = 23,
    DLG_MERCENARY_ROSTER = 24,
    DLG_NPC_INTERACT = 25,
    DLG_OBSERVE_SELECT = 26,
    DLG_PARTY_BATTLE = 27,
    DLG_PARTY_CONTEXT_MENU = 28,
    DLG_PARTY_MINIONS = 29,
    DLG_PARTY_SEARCH = 30,
    DLG_PET_COMMANDER_PLAYER = 31,
    DLG_PET_COMMANDER_HERO = 32,  // + slot of the hero's commander
    DLG_PVP_ITEM_CREATE = 39,
    DLG_QUEST = 40,
    DLG_SALVAGE = 41,
    DLG_SCORE_CHART = 42,
    DLG_SELECT_MISSION = 43,
    DLG_SKILL_CAPTURE = 44,
    DLG_SKILL_PLACE = 45,
    DLG_SKILL_TOME = 46,
    DLG_TEMPLATES_CODE_EQUIP = 47,
    DLG_TEMPLATES_CODE_SKILL = 48,
    DLG_TEMPLATES_LOAD_EQUIP = 49,
    DLG_TEMPLATES_LOAD_SKILL = 50,
    DLG_TEMPLATES_MANAGE = 51,
    DLG_TEMPLATES_SAVE_EQUIP = 52,
    DLG_TEMPLATES_SAVE_SKILL = 53,
    DLG_TRADE = 54,
    DLG_VENDOR = 55,
    DLG_VENDOR_INTERACT = 56,
    DLG_VOTE = 57,
    DLGS = 58,
};
static_assert(i32{CONTROL_DIALOG} + i32{DLGS} <= CONTROL_DISTRICT, "no room: give that panel a free code");
FrameId DialogGetFrame(FrameId view, u32 dialog);  // 0 while it is closed
// An open one comes to the front, or is made anew when there is a create parameter. 0: it is closed now.
FrameId DialogShow(FrameId view, u32 dialog, bool show, FrameParam createParam = {});
// The same for one that opens by itself: a gamepad's stick goes on walking.
FrameId DialogShowBeside(FrameId view, u32 dialog, FrameParam createParam = {});
