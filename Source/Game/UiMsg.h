#pragma once
#include "Base/Types.h"

// What the state of the game and the windows of the interface tell each other. Whoever changes something broadcasts
// it after the change; frames that want to know subscribe:
//
//   FrameBroadcastMsg(UI_MSG_ITEM_ADDED, &record);
//
// Behind each message stands what it carries. {a, b}: `msg` points to a record of these fields. value: `msg` is itself
// a number or a pointer. out: the third argument points to what a listener fills in. text: a coded text; name: a plain
// one; point: x, y, plane and one more word. Records are valid during the broadcast only.

enum EUiMsg : u32 {
    UI_MSG_ACCOUNT_COUNT_SET = 0x10000001,     // {u32 entry id, u32 total, u32 used}
    UI_MSG_TEMPLATE_ADDED = 0x10000002,        // {u32 template id}
    UI_MSG_TEMPLATE_REMOVED = 0x10000003,      // {u32 template id}
    UI_MSG_TEMPLATE_STORE_READY = 0x10000004,  // {u32 template type}
    UI_MSG_TEMPLATE_CHANGED = 0x10000005,      // {u32 template id}
    UI_MSG_CHAPTER_MASKS_CHANGED = 0x10000006,
    UI_MSG_AGENT_VIEW_CREATED = 0x10000007,    // value: agent id
    UI_MSG_AGENT_VIEW_DESTROYED = 0x10000008,  // value: agent id
    UI_MSG_CHAR_FLAGS_CHANGED = 0x10000009,    // {u32 agent, u32 status bits of the mask 0x80008892, u32 changed bits}
    UI_MSG_AGENT_COMBO_STATE = 0x1000000A,     // {u32 agent, u32 combo state 0 to 3}
    UI_MSG_DAMAGE_TAKEN = 0x1000000B,          // {i32 points lost, u32 skill id}
    UI_MSG_NPC_LINE = 0x1000000C,          // {u32 agent, text speaker, text line, u32 ms (0 = from the text), u32 kind}
    UI_MSG_AGENT_FLOAT_TEXT = 0x1000000D,  // {u32 agent, u32 kind, text, u32 ARGB, u32 text style, u32 curve selector}
    UI_MSG_AGENT_FLOAT_TEXT_REMOVE = 0x1000000E,  // value: agent id
    // {u32 agent, u32 kind, text skill name or null, u32 0, u32 text style, u32 not read, u32 skill id (0 none), u32
    // display mode, u32 source agent, i32 points}
    UI_MSG_AGENT_FLOAT_NUMBER = 0x1000000F,
    UI_MSG_AGENT_FLOAT_NUMBER_REMOVE = 0x10000010,  // value: agent id
    // {u32 agent, u32 kind, text, u32 ARGB, u32 text style, five u32 not read}
    UI_MSG_AGENT_FLOAT_MODEL_TEXT = 0x10000011,
    UI_MSG_AGENT_FLOAT_MODEL_TEXT_REMOVE = 0x10000012,  // value: agent id
    UI_MSG_AGENT_INIT = 0x10000013,
    UI_MSG_AGENT_LEVEL_CHANGED = 0x10000014,  // {u32 agent, u32 level}
    UI_MSG_ANIM_MONITOR = 0x10000015,         // {u32 agent, text name, text sequence, text animation}
    UI_MSG_ANIM_MONITOR_REMOVE = 0x10000016,  // value: agent id
    UI_MSG_AGENT_SPEECH = 0x10000017,         // {u32 agent, text, u32 ms (0 = from the text's length), u32 short flag}
    UI_MSG_AGENT_SPEECH_REMOVE = 0x10000018,  // value: agent id
    // {u32 agent, u32 background, u32 clickable, text name, i32 layer, u32 name ARGB, u32 name text style, u32 name
    // flags, text description or null, u32 description ARGB, u32 description text style}
    UI_MSG_AGENT_NAME_CREATE = 0x10000019,
    UI_MSG_AGENT_NAME_REMOVE = 0x1000001A,          // value: agent id
    UI_MSG_AGENT_NAME_UPDATE = 0x1000001B,          // the record of UI_MSG_AGENT_NAME_CREATE
    UI_MSG_AGENT_NAME_SET = 0x1000001C,             // the record of UI_MSG_AGENT_NAME_CREATE
    UI_MSG_AGENT_PROFESSIONS_CHANGED = 0x1000001D,  // {u32 agent, u32 primary, u32 secondary}
    UI_MSG_AGENT_NAME_OVERRIDE = 0x1000001E,        // {u32 agent}
    UI_MSG_SCREEN_FLASH = 0x1000001F,               // {u32 ARGB, u32 1}
    // {u32 target, u32 target changed, u32 auto target, u32 auto changed, u32 manual target, u32 manual changed}
    UI_MSG_TARGET_CHANGED = 0x10000020,
    UI_MSG_PLAYER_CHANGED = 0x10000021,      // value: player number
    UI_MSG_VIEW_AGENT_CHANGED = 0x10000022,  // value: agent id
    UI_MSG_SKILL_CANCELED = 0x10000023,      // {u32 agent, u32 skill id}
    UI_MSG_SKILL_COMPLETED = 0x10000024,     // {u32 agent, u32 skill id}
    UI_MSG_SKILL_INSTANT = 0x10000025,       // {u32 agent, u32 skill id}
    UI_MSG_SKILL_INTERRUPTED = 0x10000026,   // {u32 agent, u32 skill id}
    UI_MSG_SKILL_STARTED = 0x10000027,  // {u32 agent, u32 skill id, f32 seconds to the effect, f32 activation seconds}
    UI_MSG_ANNOUNCEMENT = 0x10000028,   // value: text
    UI_MSG_MAP_LABEL = 0x10000029,      // {text title, text subtitle, u32 header flag, f32 hold seconds, u32 ARGB}
    UI_MSG_ACCOUNT_DATA_SET = 0x1000002A,        // the account-name record {name account name, u32 values[6], ..}
    UI_MSG_ACCOUNT_NAME_CHANGED = 0x1000002B,    // the record of UI_MSG_ACCOUNT_DATA_SET
    UI_MSG_ACCOUNT_VALUES_CHANGED = 0x1000002C,  // the record of UI_MSG_ACCOUNT_DATA_SET
    UI_MSG_ATTRIB_REMOVED = 0x1000002D,          // {u32 agent, u32 attribute}
    UI_MSG_ATTRIB_POINTS_CHANGED = 0x1000002E,   // {u32 agent, u32 free points}
    UI_MSG_ATTRIB_TOTAL_CHANGED = 0x1000002F,    // {u32 agent, u32 total points}
    UI_MSG_ATTRIB_CHANGED = 0x10000030,    // {u32 agent, attribute entry*} (the entry begins with the attribute id)
    UI_MSG_BUNDLE_HELD = 0x10000031,       // {u32 agent, u32 bundle item id}
    UI_MSG_BUNDLE_DROPPED = 0x10000032,    // {u32 agent}
    UI_MSG_SCREEN_EFFECT = 0x10000034,     // {u32 preset (0 none, 1 to 8), f32 strength}
    UI_MSG_MODE_OPTION = 0x10000035,       // {u32 option}
    UI_MSG_HENCHMAN_ADDED = 0x10000036,    // {u32 agent}
    UI_MSG_HENCHMAN_REMOVED = 0x10000037,  // {u32 agent}
    UI_MSG_HERO_ADDED = 0x10000038,        // the CharHero entry {u32 hero id, u32 agent, ..}
    UI_MSG_HERO_AVAILABLE = 0x10000039,    // {u32 hero id}
    UI_MSG_HERO_AI_MODE = 0x1000003A,      // the CharHero entry
    UI_MSG_HERO_REMOVED = 0x1000003B,      // the CharHero entry, still complete
    UI_MSG_HERO_BLOCKED = 0x1000003C,
    UI_MSG_HERO_LIMIT = 0x1000003D,
    UI_MSG_AGENT_LOOK_CHANGED = 0x1000003E,  // {u32 not read, u32 agent}
    UI_MSG_HERO_TARGET = 0x1000003F,         // the CharHero entry
    UI_MSG_STORAGE_OPEN = 0x10000040,        // {u32 not read, u32 material tab, u32 extra pane}
    UI_MSG_TOURNAMENT_OPEN = 0x10000041,     // {u32 agent}, or null
    UI_MSG_FEAT_BOARD_SHOW = 0x10000042,     // {u32 agent, u32 feat type}
    UI_MSG_STYLIST_OPEN = 0x10000043,
    UI_MSG_MERCENARIES_OPEN = 0x10000044,
    UI_MSG_NOTICE_OPEN = 0x10000045,
    UI_MSG_AGENT_COUNTER_CHANGED = 0x10000046,    // {u32 agent}
    UI_MSG_AGENT_PERCENT_CHANGED = 0x10000047,    // {u32 agent}
    UI_MSG_PARTY_MARKER_CHANGED = 0x10000048,     // value: player number
    UI_MSG_PET_ADDED = 0x10000049,                // {u32 pet agent, ..}
    UI_MSG_PET_REMOVED = 0x1000004A,              // value: pet agent id
    UI_MSG_PET_AI_MODE = 0x1000004B,              // {u32 pet agent, u32 AI mode}
    UI_MSG_PET_TARGET = 0x1000004C,               // {u32 pet agent, u32 locked target}
    UI_MSG_PROFESSION_BITS_CHANGED = 0x1000004D,  // {u32 agent, u32 profession bits}
    UI_MSG_ATTRIB_RESET = 0x1000004E,             // {u32 agent, u32 primary, u32 secondary}
    UI_MSG_ACTION_CLEARED = 0x1000004F,
    UI_MSG_CHAR_PREPARE = 0x10000050,   // {u32 playing, u32 other}
    UI_MSG_SKILL_LEARNED = 0x10000051,  // value: skill id
    // {u32 boss count (not 0), u32* boss agents, u32 skill count, u32* skill ids}
    UI_MSG_SKILL_CAPTURE_OPEN = 0x10000052,
    UI_MSG_SKILL_CAPTURE_END = 0x10000053,
    // {u32 agent, effect record*}; the record is {u32 skill id, u32 level key, u32 effect id, u32 source agent, f32
    // seconds (0 untimed), u32 start ms}
    UI_MSG_EFFECT_ADDED = 0x10000055,
    UI_MSG_EFFECT_RENEWED = 0x10000056,       // {u32 effect id, u32 source agent, f32 seconds}
    UI_MSG_EFFECT_REMOVED = 0x10000057,       // the effect record, at the address that UI_MSG_EFFECT_ADDED carried
    UI_MSG_ADRENALINE_GAINED = 0x10000058,    // {u32 agent, f32 seconds until it is lost}
    UI_MSG_ADRENALINE_UPDATED = 0x10000059,   // {u32 agent}
    UI_MSG_SKILL_SLOT_DISABLED = 0x1000005A,  // {u32 agent, u32 hotkey 0 to 7, u32 disabled}
    UI_MSG_SKILL_PENDING = 0x1000005B,        // {u32 agent, u32 skill id, u32 copy, u32 pending}
    UI_MSG_SKILL_ACTIVE = 0x1000005C,         // {u32 agent, u32 skill id, u32 copy, u32 active}
    UI_MSG_SKILL_RECHARGE = 0x1000005D,     // {u32 agent, u32 skill id, u32 copy, f32 seconds left, f32 total seconds}
    UI_MSG_SKILL_BAR_CHANGED = 0x1000005E,  // {u32 agent}
    UI_MSG_SKILLS_LEARNED_SET = 0x1000005F,
    UI_MSG_SKILL_FORGOTTEN = 0x10000060,  // value: skill id
    UI_MSG_SEALED_DECK = 0x10000061,      // value: seed
    // {u32 agent, upkeep record*}; the record is {u32 skill id, u32 word, u32 buff id, u32 target agent}
    UI_MSG_UPKEEP_ADDED = 0x10000062,
    UI_MSG_UPKEEP_REMOVED = 0x10000063,        // {u32 agent, u32 buff id}
    UI_MSG_PLAYER_TITLE_CHANGED = 0x10000064,  // {u32 player number, ..}
    UI_MSG_TITLE_CHANGED = 0x10000065,         // value: title index
    UI_MSG_CHAR_STAT_CHANGED = 0x10000066,     // value: stat id 0 to 14
    UI_MSG_FACTION_0_MAX_CHANGED = 0x10000067,
    UI_MSG_FACTION_1_MAX_CHANGED = 0x10000068,
    UI_MSG_FACTION_2_MAX_CHANGED = 0x10000069,
    UI_MSG_FACTION_3_MAX_CHANGED = 0x1000006A,
    UI_MSG_VISIBILITY_CHANGED = 0x1000006B,        // {u32 changed bits}
    UI_MSG_OBJECTIVE_VALUES_CHANGED = 0x1000006C,  // {u32 count, u32 value}
    UI_MSG_VOTE_OPEN = 0x1000006D,                 // {u32 leech reason allowed, name player}
    UI_MSG_GET_CAMERA = 0x1000006E,                // out: {f32 eye[3], f32 target[3], f32 field of view}
    UI_MSG_AGENT_INIT_REPORTING = 0x1000006F,      // {u32 marker id, point}
    UI_MSG_CAMERA_JITTER = 0x10000070,             // {f32 amplitude, f32 seconds}
    UI_MSG_CAMERA_SHAKE = 0x10000071,              // {f32 amplitude, f32 period, f32 seconds}
    UI_MSG_CAMERA_JITTER_AGENT = 0x10000072,       // {u32 agent, f32 amplitude, f32 seconds}
    UI_MSG_CAMERA_JITTER_POINT = 0x10000073,       // {f32 amplitude, f32 seconds, f32 x, f32 y}
    UI_MSG_CINEMATIC_VOTES = 0x10000074,           // {u32 votes, u32 total}
    UI_MSG_CINEMATIC_START = 0x10000075,           // {u32 flag}; 0 starts with a black screen
    UI_MSG_CINEMATIC_SUBTITLE = 0x10000076,        // {text, u32 ms}
    UI_MSG_CINEMATIC_TITLE = 0x10000077,           // {text title, text subtitle, u32 ms}
    UI_MSG_CINEMATIC_BARS = 0x10000078,            // {u32 on}
    UI_MSG_CINEMATIC_END = 0x10000079,
    UI_MSG_CINEMATIC_SKIP_DISABLE = 0x1000007A,
    UI_MSG_CINEMATIC_FADE_IN = 0x1000007B,   // {f32 seconds}
    UI_MSG_CINEMATIC_FADE_OUT = 0x1000007C,  // {f32 seconds, u32 ARGB, u32 texture operation}
    // the packed set of texts, a character array {char16_t*, u32 allocated, u32 count}
    UI_MSG_CHAT_NAMES_CHANGED = 0x1000007D,
    UI_MSG_CHAT_TEXT = 0x1000007E,     // {u32 comm type, text}
    UI_MSG_CHAT_AGENT = 0x1000007F,    // {u32 comm type, text message, text sender, u32 agent, u32 no bubble}
    UI_MSG_CHAT_NAME = 0x10000080,     // {u32 comm type, text message, name sender, name second, empty when none}
    UI_MSG_CHAT_PLAYER = 0x10000081,   // {u32 comm type, text message, u32 player number}
    UI_MSG_DIALOG_MOVED = 0x10000083,  // {u32 frame id}
    UI_MSG_FRIEND_ADDED = 0x10000085,  // {friend record*}
    UI_MSG_FRIEND_REFUSED = 0x10000086,
    UI_MSG_FRIEND_REMOVED = 0x10000087,  // {u32 friend id}
    UI_MSG_FRIEND_RENAMED = 0x10000088,  // {name, u32 result, 0 success}
    UI_MSG_FRIEND_CHANGED = 0x10000089,  // {friend record*, u32 word, u32 previous status}
    UI_MSG_PLAYER_FLAGS_CHANGED = 0x1000008A,
    UI_MSG_PLAYER_DIED = 0x1000008B,
    UI_MSG_PLAYER_RESURRECTED = 0x1000008C,
    UI_MSG_MISSION_PENDING_STEP = 0x1000008D,
    UI_MSG_MAP_EXPLORED = 0x1000008E,
    UI_MSG_MAP_MARKER_CHANGED = 0x1000008F,  // value: marker id
    UI_MSG_CHAT_WHISPER = 0x10000090,        // value: name of the player
    UI_MSG_CLOCK_REMOVED = 0x10000091,
    UI_MSG_CLOCK_STARTED = 0x10000092,  // {u32 tooltip style, u32 word, text, u32 no clock}
    UI_MSG_CHAR_CREATE_OPEN = 0x10000093,
    // {u8 game key[16], char16_t name[20], u32 map id, u32 summary bytes (at most 64), u8 summary[64]}
    UI_MSG_CHAR_CREATED = 0x10000094,
    UI_MSG_CHAR_CREATE_FAILED = 0x10000095,  // value: error code
    // {name map file, u32 map id, u32 map type, f32 start x, f32 start y, f32 start facing, u32 connect flags, u32
    // created (the listener writes it)}
    UI_MSG_MAP_LOAD = 0x10000096,
    UI_MSG_CREDITS_ROLL = 0x10000097,         // {u32 chapter}
    UI_MSG_CHAR_SUMMARY_SEND = 0x10000099,    // {u32 map id, u32 not read, u32 location word}
    UI_MSG_FRAME_QUEUE_CHANGED = 0x1000009A,  // value: 1 a queued frame became active, 0 one was hidden
    UI_MSG_GAME_LEAVE = 0x1000009B,           // {u32 leave, u32 to the character selection}
    // {u32 sender (not 0), u32 stroke id, u32 count, {i32 x, i32 y}* knots in steps of 96}
    UI_MSG_COMPASS_STROKE = 0x1000009C,
    UI_MSG_COMPASS_PING = 0x1000009D,              // {i32 x, i32 y in steps of 96, u32 ARGB}
    UI_MSG_HERO_FLAG_MOVED = 0x1000009E,           // {u32 hero agent, point}
    UI_MSG_PARTY_FLAG_MOVED = 0x1000009F,          // {point}
    UI_MSG_NOTIFY_TEXT = 0x100000A0,               // {text (not empty), ..}
    UI_MSG_NPC_CHOICE = 0x100000A1,                // {u32 icon type, text label, u32 choice id, u32 value}
    UI_MSG_GADGET_EVENT = 0x100000A2,              // {u32 gadget agent, u32 data}
    UI_MSG_SKILL_PLACE_OPEN = 0x100000A3,          // {u32 skill id, u32 agent, u32 owned}
    UI_MSG_NPC_INTERACT = 0x100000A4,              // {u32 source (0 gadget, 1 character), u32 agent, text}
    UI_MSG_SERVER_TEXT = 0x100000A8,               // {text}
    UI_MSG_PET_NAME = 0x100000AB,                  // value: pet agent id
    UI_MSG_PROGRESS_ADDED = 0x100000AC,            // {u32 progress id, ..}
    UI_MSG_PROGRESS_REMOVED = 0x100000AD,          // {u32 progress id}
    UI_MSG_PROGRESS_CHANGED = 0x100000AE,          // {u32 progress id}
    UI_MSG_SCORE_BOX_SET = 0x100000AF,             // {u32 box id 0 to 5, score box record}
    UI_MSG_SCORE_BOX_REMOVED = 0x100000B0,         // {u32 box id}
    UI_MSG_GAME_SELECT = 0x100000B1,               // {u32 flags: 1 double click, 2 click, 4 select only; u32 agent}
    UI_MSG_GAME_SELECT_PLAYER = 0x100000B2,        // {u32 flags as in UI_MSG_GAME_SELECT, u32 player number}
    UI_MSG_CHAR_TRANSACTION_SERVICE = 0x100000B3,  // CharTransactionService
    UI_MSG_CHAR_TRANSACTION_FAILED = 0x100000B4,   // {u32 service, u32 reason}
    // {u32 count, hero offer records*}; a record is {u32 hero id, u32[2] not read, u32 profession, u32 not read, u32
    // appearance A, u32 appearance B, u32 not read, u32 flags, bit 1 unlocked}
    UI_MSG_UNLOCK_HEROES = 0x100000B5,
    UI_MSG_UNLOCK_ITEMS = 0x100000B6,            // {u32 service 15, u32 count, u32* item ids}
    UI_MSG_CHAR_TRANSACTION_ITEMS = 0x100000B7,  // {u32 service, u32 count, u32* item ids, u32* prices}
    // {u32 service 16, u32 count 1, u32* unlocked skills, u32 count 2, u32* unlockable skills}
    UI_MSG_UNLOCK_SKILLS = 0x100000B8,
    UI_MSG_CHAR_TRANSACTION_DONE = 0x100000B9,   // {u32 service}
    UI_MSG_UNLOCK_ITEM_CHANGED = 0x100000BA,     // {u32 service 15, u32 item id, entry data}
    UI_MSG_CHAR_TRANSACTION_QUOTE = 0x100000BB,  // {u32 item id, u32 price}
    UI_MSG_UNLOCK_HERO = 0x100000BC,             // the hero's CharHeroData record
    UI_MSG_UNLOCK_ITEM = 0x100000BE,             // {u32 word, text name, text description, u32 icon file id}, or null
    UI_MSG_UNLOCK_MAP = 0x100000C0,              // value: map id
    UI_MSG_UNLOCK_SKILL = 0x100000C1,            // value: skill id
    UI_MSG_UNLOCKED_SKILLS_SET = 0x100000C2,
    UI_MSG_DISTRICT_CHANGED = 0x100000C3,  // {u32 map id, i32 territory, u32 district language, u32 district}
    UI_MSG_ACCOUNT_CHANGED = 0x100000C5,
    UI_MSG_GUILD_ALLIANCE_ADD = 0x100000C6,     // {alliance entry*}
    UI_MSG_GUILD_ALLIANCE_REMOVE = 0x100000C7,  // {u32 guild index}
    UI_MSG_GUILD_ALLIANCE_CLEAR = 0x100000C8,
    UI_MSG_GUILD_JOINED = 0x100000C9,  // {name guild, name tag, cape record}
    UI_MSG_GUILD_RESET = 0x100000CA,
    UI_MSG_ALLIANCE_CHANGED = 0x100000CB,
    UI_MSG_GUILD_LOADED = 0x100000CC,
    UI_MSG_GUILD_RANK_CHANGED = 0x100000CD,  // {u32 rank}
    UI_MSG_GUILD_INFO_UPDATED = 0x100000CE,  // {u32 guild index, guild record*}
    UI_MSG_GUILD_INFO_ADDED = 0x100000CF,    // {u32 guild index, guild record*}
    UI_MSG_GUILD_VALUE3_CHANGED = 0x100000D0,
    UI_MSG_GUILD_HISTORY_ADD = 0x100000D1,        // {history event*}
    UI_MSG_GUILD_FACTION_CHANGED = 0x100000D2,    // {u32 faction, u32 points}
    UI_MSG_GUILD_INVITATION_ADD = 0x100000D3,     // {invitation*}
    UI_MSG_GUILD_INVITATION_REMOVE = 0x100000D4,  // {u32 invitation index}
    UI_MSG_GUILD_STATUS_CHANGED = 0x100000D5,     // {u32 guild index, u32 status}
    UI_MSG_GUILD_MEMBER_ADD = 0x100000D6,         // {member record*}
    UI_MSG_GUILD_MEMBER_REMOVE = 0x100000D7,      // {u32 member id}
    // {member record*, u32 previous arrival time, u32 previous online status}
    UI_MSG_GUILD_MEMBER_UPDATE = 0x100000D8,
    UI_MSG_GUILD_VALUE_CHANGED = 0x100000D9,  // {u32 value}
    UI_MSG_GUILD_MOTD_CHANGED = 0x100000DA,   // {name text, name author}
    UI_MSG_GUILD_VALUE1_CHANGED = 0x100000DB,
    UI_MSG_GUILD_VALUE2_CHANGED = 0x100000DC,
    UI_MSG_GUILD_TRANSACTION_REPLY = 0x100000DD,  // {u32 transaction id, u32 result, 0 success}
    UI_MSG_GUILD_NAME_CHANGED = 0x100000DE,
    // {u32 item code, text, text handheld, text gamepad, u32 picture file, u32 handheld picture, u32 gamepad
    // picture, u32 ms (0 = from the text), u32 hint id}
    UI_MSG_HINT = 0x100000DF,
    UI_MSG_HINT_HIDE = 0x100000E0,             // value: item code of the hint
    UI_MSG_BAG_ADDED = 0x100000E1,             // {u32 inventory, u32 bag slot, u32 bag item id}
    UI_MSG_BAG_CONTENTS_CHANGED = 0x100000E2,  // {u32 inventory, u32 bag slot}
    UI_MSG_BAGS_EXCHANGED = 0x100000E3,        // {u32 inventory, u32 bag slot A, u32 bag slot B}
    UI_MSG_BAG_REMOVED = 0x100000E4,           // {u32 inventory, u32 bag slot}
    UI_MSG_BAG_RESIZED = 0x100000E5,           // {u32 inventory, u32 bag slot, u32 size}
    UI_MSG_INVENTORY_REPLACED = 0x100000E6,    // {u32 inventory}
    UI_MSG_WEAPON_SET_CHANGED = 0x100000E7,    // {u32 word, u32 set 0 to 3}
    UI_MSG_WEAPON_SET_REFUSED = 0x100000E8,
    UI_MSG_WEAPON_SET_ITEMS_CHANGED = 0x100000E9,  // {u32 word, u32 set}
    UI_MSG_ITEM_GOLD_CHANGED = 0x100000EA,         // {u32 inventory, u32 carried gold}
    UI_MSG_STORAGE_GOLD_CHANGED = 0x100000EB,      // {u32 inventory, u32 stored gold}
    UI_MSG_ITEM_ADDED = 0x100000EC,                // {u32 inventory, u32 item id, u32 bag slot, u32 cell}
    UI_MSG_ITEM_EQUIPPED = 0x100000ED,             // {u32 inventory, u32 item id, u32 equipment slot, u32 active}
    UI_MSG_ITEM_REMOVED = 0x100000EF,              // {u32 inventory, u32 item id, u32 bag slot, u32 cell}
    UI_MSG_ITEM_UNEQUIPPED = 0x100000F0,           // {u32 inventory, u32 item id, u32 equipment slot}
    UI_MSG_BOOK_CLOSE = 0x100000F1,                // {u32 sound file id or 0}
    UI_MSG_BOOK_OPEN = 0x100000F2,                 // {u32 book item id, u32 sound file id}
    UI_MSG_ITEM_PICKED_UP = 0x100000F4,            // value: item id
    UI_MSG_ITEM_RECORD_CHANGED = 0x100000F5,       // {u32 item id}
    UI_MSG_ITEM_RECORD_ADDED = 0x100000F6,         // {u32 item id}
    UI_MSG_ITEM_RECORD_REMOVED = 0x100000F7,       // {u32 item id}
    UI_MSG_ITEM_PVP_INFO = 0x100000F8,             // {u32 inventory}
    UI_MSG_PVP_UNLOCKS_SET = 0x100000FA,
    UI_MSG_SALVAGE_OPEN = 0x100000FB,  // {u32 named item, u32 component[3], u32 salvaged item, u32 tool item}
    UI_MSG_SALVAGE_CLOSE = 0x100000FC,
    UI_MSG_TOOL_EVENT = 0x100000FD,
    UI_MSG_TOOL_PROMPT_1 = 0x100000FE,
    UI_MSG_TOOL_PROMPT_2 = 0x100000FF,
    UI_MSG_TOOL_PENDING = 0x10000100,        // {u32 target item, u32 tool item}; {0, 0} forgets it
    UI_MSG_TOME_OPEN = 0x10000101,           // {u32 tome item id, u32 profession, u32 elite}
    UI_MSG_TRADE_ITEM_ADDED = 0x10000102,    // {u32 item id}
    UI_MSG_TRADE_ITEM_REMOVED = 0x10000103,  // {u32 item id}
    UI_MSG_ITEM_CHANGED = 0x10000104,        // {u32 item id}
    UI_MSG_ITEM_ICON_REQUEST = 0x10000105,   // {u32 item id}
    UI_MSG_UPGRADE_STEP = 0x10000106,        // {u32 word, u32 item id of the upgrade to be replaced}
    UI_MSG_UPGRADE_CONFIRM_OPEN = 0x10000107,
    UI_MSG_UPGRADE_CONFIRM_CLOSE = 0x10000108,
    UI_MSG_FEAT_DATA_READY = 0x10000109,  // {u32 feat type, u32 cycle}
    UI_MSG_MISSION_EVENT = 0x1000010A,
    UI_MSG_OBSERVE_ANSWERED = 0x1000010B,
    UI_MSG_OBSERVER_TEAMS = 0x1000010C,  // {u32 count, u32* team tokens, most active first}
    UI_MSG_OBSERVE_TABLE_CHANGED = 0x1000010D,
    UI_MSG_MISSION_RESET = 0x1000010E,        // {u32 reason}
    UI_MSG_MAP_CHANGE_START = 0x1000010F,     // {u32 map id, u32 same map, u32 track flag}
    UI_MSG_CONNECT_RESULT = 0x10000110,       // {u32 code, u8 server address[24], u32 flag}
    UI_MSG_SKILL_ICONS_PRELOAD = 0x10000111,  // {u32 count, u32* icon file ids}
    UI_MSG_PARTY_CHANGED = 0x10000112,        // {u32 party}
    // {u32 calling player or 0, u32 target agent, u32 player that stopped calling or 0}
    UI_MSG_PARTY_CALLED_TARGET = 0x10000113,
    UI_MSG_BATTLES_CHANGED = 0x10000114,
    UI_MSG_PARTY_ACTIVE_CHANGED = 0x10000116,    // {u32 active}
    UI_MSG_PARTY_REFUSED = 0x10000117,           // {u32 code, text}
    UI_MSG_PARTY_MODE_CHANGED = 0x10000118,      // {u32 mode}
    UI_MSG_PARTY_HENCHMAN_ADDED = 0x10000119,    // {u32 party, henchman entry*}
    UI_MSG_PARTY_HENCHMAN_REMOVED = 0x1000011A,  // {u32 party, u32 agent}
    UI_MSG_PARTY_HENCHMEN_CLEARED = 0x1000011B,  // {u32 party}
    // {u32 party, hero entry*}; the entry is {u32 hero agent, u32 owner player, u32 hero id, ..}
    UI_MSG_PARTY_HERO_ADDED = 0x1000011C,
    UI_MSG_PARTY_HERO_REMOVED = 0x1000011D,      // {u32 party, u32 hero agent, u32 owner player}
    UI_MSG_PARTY_INVITE_IN_ADDED = 0x1000011E,   // {u32 inviting party}
    UI_MSG_PARTY_INVITE_OUT_ADDED = 0x1000011F,  // {u32 invited party}
    UI_MSG_PARTY_LEADER_CHANGED = 0x10000120,
    // {u32 party, player entry*}; the entry is {u32 player number, u32 called target, u32 flags}
    UI_MSG_PARTY_PLAYER_ADDED = 0x10000121,
    UI_MSG_PARTY_PLAYER_PRESENT = 0x10000122,  // {u32 party, player entry*}
    UI_MSG_PARTY_PLAYER_ABSENT = 0x10000124,   // {u32 party, player entry*}
    UI_MSG_PARTY_PLAYER_REMOVED = 0x10000126,  // {u32 party, u32 player number}
    UI_MSG_PARTY_PLAYER_READY = 0x10000127,    // {u32 party, player entry*}
    UI_MSG_PARTY_LOCK_CHANGED = 0x10000128,    // {u32 locked}
    UI_MSG_PARTY_DATA_READY = 0x10000129,
    UI_MSG_PARTY_ENTRY = 0x1000012B,   // {text (empty removes the notice), u32 word, u32 seconds, u32 cancel button}
    UI_MSG_MISSION_LIST = 0x1000012C,  // {mission list*}
    UI_MSG_PARTY_REDIRECT = 0x1000012D,
    UI_MSG_PARTY_ENTERING_CHANGED = 0x1000012E,    // {u32 entering}
    UI_MSG_PARTY_INVITE_REMOVED = 0x1000012F,      // {u32 party, u32 kind: 0 and 2 incoming, 1 and 3 outgoing}
    UI_MSG_PARTY_EXTRA_SIZE_CHANGED = 0x10000130,  // {u32 party, u32 count}
    UI_MSG_SEARCH_ENTRY_ADDED = 0x10000131,        // {search entry*}
    UI_MSG_SEARCH_OWN_SET = 0x10000132,            // {u32 own search id}
    UI_MSG_SEARCH_ENTRY_REMOVED = 0x10000133,      // {u32 search id}
    UI_MSG_SEARCH_ENTRY_CHANGED = 0x10000134,      // {search entry*, u32 changes: 2 redraw, 4 moved}
    UI_MSG_SEARCH_REQUEST_IN = 0x10000135,         // {u32 search id}
    UI_MSG_SEARCH_REQUEST_CLEARED = 0x10000136,    // {u32 search id}
    UI_MSG_SEARCH_REQUEST_OUT = 0x10000137,        // {u32 search id}
    UI_MSG_PARTY_ENTER_ANSWER = 0x10000138,        // {u32 code, u32 kind, text}
    UI_MSG_PARTY_TEAM_AGENT_ADDED = 0x10000139,    // {u32 party, u32* agent}
    UI_MSG_PARTY_TEAM_AGENT_REMOVED = 0x1000013A,  // {u32 party, u32 agent}
    // {text (empty removes it), u32 word, u32 tournament id, u32 seconds, u32 flags: 1 join button, 2 cancel button,
    // 4 tournament button}
    UI_MSG_TOURNAMENT_REDIRECT = 0x1000013B,
    UI_MSG_SERVER_QUESTION = 0x1000013C,      // {u32 word, text}
    UI_MSG_CHAT_FILTER_CHANGED = 0x1000013D,  // {u32 new level}
    UI_MSG_PREF_ENUM_CHANGED = 0x1000013E,    // {u32 preference, u32 new index}
    UI_MSG_PREF_FLAG_CHANGED = 0x1000013F,    // {u32 preference, u32 new value}
    UI_MSG_PREF_VALUE_CHANGED = 0x10000140,   // {u32 preference, u32 value now stored}
    UI_MSG_PREF_WINDOW_CHANGED = 0x10000141,  // {u32 preference, window record*}
    UI_MSG_PROXIMITY_ADDED = 0x10000142,      // {u32 agent, u32 world action}
    UI_MSG_PROXIMITY_REMOVED = 0x10000143,    // {u32 agent, u32 world action}
    UI_MSG_PROXIMITY_SELECTED = 0x10000144,   // {u32 agent, u32 world action}, {0, 0} when nothing is selected
    UI_MSG_RATING_TIMER_START = 0x10000145,
    UI_MSG_RATING_TIMER_STOP = 0x10000146,
    UI_MSG_PROMOTION = 0x10000147,         // {u32 promotion}
    UI_MSG_PROMOTION_TIMED = 0x10000148,   // {u32 promotion, u32 seconds left, u32 not read, u32 end time}
    UI_MSG_PROMOTION_REPEAT = 0x10000149,  // {u32 promotion, u32 seconds left, u32 flag}
    UI_MSG_BLURB_ADDED = 0x1000014A,       // {text, u32 flags: 1 header line, 2 clear first}
    UI_MSG_BLURBS_CLEARED = 0x1000014B,
    UI_MSG_QUEST_UPDATED = 0x1000014C,  // {u32 quest id, point marker, u32 map id}
    UI_MSG_QUEST_DETAILS = 0x1000014D,  // {u32 quest id}
    UI_MSG_QUEST_ACTIVE_CLEARED = 0x1000014E,
    UI_MSG_QUEST_MARKER = 0x1000014F,      // the record of UI_MSG_QUEST_UPDATED
    UI_MSG_QUEST_REMOVED = 0x10000150,     // {u32 quest id}
    UI_MSG_QUEST_ACTIVE_SET = 0x10000151,  // the record of UI_MSG_QUEST_UPDATED
    UI_MSG_QUEST_MARKER_SET = 0x10000152,  // the record of UI_MSG_QUEST_UPDATED
    // {text notes, u32 reward count, reward records*}; a reward is {u32 kind, u32 value[3]}
    UI_MSG_QUEST_COMPLETE = 0x10000153,
    UI_MSG_QUEST_COMPLETE_REWARD = 0x10000154,         // as UI_MSG_QUEST_COMPLETE
    UI_MSG_QUEST_COMPLETE_MISSION_MEDAL = 0x10000155,  // as UI_MSG_QUEST_COMPLETE, then u32 medal (below 4)
    // as UI_MSG_QUEST_COMPLETE, then u32 completion flags, u32 flags gained: 1 primary, 2 secondary
    UI_MSG_QUEST_COMPLETE_MISSION_NON_MEDAL = 0x10000156,
    UI_MSG_QUEST_COMPLETE_OBJECTIVES = 0x10000157,  // as UI_MSG_QUEST_COMPLETE
    UI_MSG_OBJECTIVE_ADDED = 0x10000158,            // {u32 objective id, text, u32 flags}
    UI_MSG_OBJECTIVE_COMPLETED = 0x10000159,        // {u32 objective id}
    UI_MSG_OBJECTIVE_CHANGED = 0x1000015A,          // {u32 objective id}
    UI_MSG_SCORE_SUMMARY = 0x1000015B,              // {u32 left colour id, text left, u32 right colour id, text right}
    UI_MSG_SCORES_SET = 0x1000015C,
    UI_MSG_SCORES_GREW = 0x1000015D,  // {u32 slice count}
    UI_MSG_TOURNAMENTS_READY = 0x1000015E,
    UI_MSG_TOURNAMENT_PARTIES_CHANGED = 0x1000015F,  // {u32 tournament id, u32 instance}
    UI_MSG_TRADE_CLOSED = 0x10000160,
    UI_MSG_TRADE_PARTNER_SUBMITTED = 0x10000161,
    UI_MSG_TRADE_COMPLETE = 0x10000162,
    UI_MSG_TRADE_START = 0x10000163,  // {u32 prompt, u32 partner player number}
    UI_MSG_TRADE_PARTNER_ACCEPTED = 0x10000164,
    UI_MSG_TRADE_PARTNER_REVOKED = 0x10000165,
    UI_MSG_TRADE_LOCKED = 0x10000166,
    UI_MSG_TRADE_PARTNER_OFFER_COUNT = 0x10000167,  // {u32 count}
    UI_MSG_TRADE_TRANSACT_FAILED = 0x10000168,
    UI_MSG_TRADE_TRANSACT_DONE = 0x10000169,
    UI_MSG_CHAR_CREATE_QUERY_CANCELLED = 0x1000016A,  // out: u32, preset to 0
    UI_MSG_CHAR_CREATE_QUERY_PENDING = 0x1000016B,    // out: u32, preset to 0
    // out: {u32 container frame, u32 count, u32* child codes, u32* flags, u32* window preferences, u32 first free
    // child code}, preset to 0
    UI_MSG_GET_WINDOW_LIST = 0x1000016C,
    UI_MSG_TOURNAMENT_TOGGLE = 0x1000016D,
    UI_MSG_CREDITS_OPEN = 0x1000016E,
    UI_MSG_OPEN_MENU = 0x1000016F,
    UI_MSG_OPEN_OPTIONS = 0x10000170,
    UI_MSG_DISTRICT_COUNTS_READY = 0x10000171,  // {u32 map id, i32 territory}
    UI_MSG_PLAY_DIRECT = 0x10000172,
    UI_MSG_GET_STATE = 0x10000173,  // out: i32 screen state, preset to 10 (UI_STATE_NONE)
    UI_MSG_TRAVEL_CANCELLED = 0x10000174,
    UI_MSG_ICON_CHANGED = 0x10000175,  // value: item id
    UI_MSG_PLACEMENT_REMOVE = 0x10000177,
    UI_MSG_PLACEMENT_SHOW = 0x10000178,  // value: 1 the customisation page shows, 0 another one
    UI_MSG_TRAVEL_MAP_549 = 0x10000179,
    UI_MSG_GUILD_TRAVEL_HALL = 0x1000017A,  // {u8 game key[16]}
    UI_MSG_TRAVEL_RETURN_MAP = 0x1000017B,
    UI_MSG_GUILD_LEAVE_HALL = 0x1000017C,
    UI_MSG_TRAVEL = 0x1000017D,                  // {u32 map id, i32 territory, u32 district language, u32 district}
    UI_MSG_OPEN_URL = 0x1000017E,                // value: 8-bit address, not empty
    UI_MSG_URL_DECLINED = 0x1000017F,            // value: 8-bit address
    UI_MSG_URL_OPENED = 0x10000180,              // value: 8-bit address
    UI_MSG_LEAVE_CONFIRM = 0x10000181,           // value: 0, or not 0 to ask
    UI_MSG_GET_PROMOTIONS = 0x10000182,          // out: {u32 0, u32 promotion bits, u32 0}
    UI_MSG_GET_LEAVE_CONFIRM = 0x10000183,       // out: u32
    UI_MSG_HERO_COMMANDER_CLOSED = 0x10000184,   // value: hero agent id
    UI_MSG_HERO_COMMANDER_QUERY = 0x10000185,    // value: hero agent id; out: u32, preset to 0
    UI_MSG_HERO_COMMANDER_SHOWN = 0x10000186,    // value: hero agent id
    UI_MSG_HERO_COMMANDER_REFRESH = 0x10000187,  // value: hero agent id
    UI_MSG_AGENT_HOVER = 0x10000188,             // value: agent id, 0 when the mouse leaves
    UI_MSG_TOURNAMENT_QUERY = 0x10000189,        // out: u32, preset to 0
    UI_MSG_TOURNAMENT_SHOW = 0x1000018A,         // {u32 tournament id}
    UI_MSG_TOURNAMENT_WINDOW = 0x1000018B,       // value: 1 open, 0 closed
    UI_MSG_CHAT_INSERT_TEXT = 0x1000018C,        // value: name (any UTF-16 text)
    UI_MSG_DECK_AGENT_CHANGED = 0x1000018E,      // value: edited agent id, 0 when the window ends
    UI_MSG_DECK_QUERY_AGENT = 0x1000018F,        // out: u32, preset to 0
    UI_MSG_DECK_OPEN = 0x10000190,               // {u32 agent}
    // {u32 seed, u32 count, u32 flags[5], u32 chosen value}
    UI_MSG_SEALED_DECK_SETTINGS = 0x10000192,
    UI_MSG_DYE_OPEN = 0x10000193,  // {u32 dye item, u32 target item}
    UI_MSG_EXAMINE = 0x10000194,
    UI_MSG_EXAMINE_TOGGLE = 0x10000195,
    UI_MSG_STYLIST_SHOW = 0x10000196,
    UI_MSG_HELP_RECENT_CHANGED = 0x10000197,
    UI_MSG_HELP_RECENT_SKILLS_CHANGED = 0x10000198,
    UI_MSG_HELP_OPEN = 0x10000199,
    UI_MSG_HERO_COMMANDER_CLOSE = 0x1000019A,   // value: hero id
    UI_MSG_HERO_COMMANDER_OPEN = 0x1000019B,    // value: hero id
    UI_MSG_HERO_COMMANDER_TOGGLE = 0x1000019C,  // value: hero id
    UI_MSG_HINT_SHOWN = 0x1000019D,             // value: hint id
    UI_MSG_QUERY_SUPPRESSED = 0x1000019E,       // out: u32, preset to 0
    UI_MSG_QUERY_EQUIP_AGENT = 0x1000019F,      // out: u32, preset to the controlled character
    UI_MSG_ITEM_EQUIP = 0x100001A0,             // {u32 item id, u32 agent}, neither 0
    UI_MSG_ITEM_MOVE = 0x100001A1,  // {u32 item id, u32 bag slot, u32 cell (255 any), u32 ask for the quantity}
    UI_MSG_PARTY_INVITE_PRESSED = 0x100001A2,
    UI_MSG_TRADE_REQUEST = 0x100001A3,      // value: agent id
    UI_MSG_UPGRADE_REQUEST = 0x100001A4,    // {u32 0, u32 kind, u32 target item, u32 component item}
    UI_MSG_BATTLE_JOIN = 0x100001A5,        // {u32 tournament id}
    UI_MSG_BATTLE_GUIDE_SHOW = 0x100001A6,  // {u32 show}
    UI_MSG_PET_QUERY_NUMBER = 0x100001A7,   // value: pet agent id; out: u32, preset to 0
    UI_MSG_PARTY_SEARCH_CLOSED = 0x100001A8,
    UI_MSG_PARTY_SEARCH_QUERY = 0x100001A9,  // out: u32, preset to 0
    UI_MSG_PARTY_SEARCH_OPENED = 0x100001AA,
    UI_MSG_PARTY_SEARCH_TOGGLE = 0x100001AB,
    UI_MSG_PARTY_TINT = 0x100001AC,
    UI_MSG_PET_COMMANDER_CLOSE = 0x100001AD,   // value: pet agent id
    UI_MSG_PET_COMMANDER_CLOSED = 0x100001AE,  // value: pet agent id
    UI_MSG_PET_COMMANDER_QUERY = 0x100001AF,   // value: pet agent id; out: u32, preset to 0
    UI_MSG_PET_COMMANDER_OPEN = 0x100001B0,    // value: pet agent id
    UI_MSG_PET_COMMANDER_OPENED = 0x100001B1,  // value: pet agent id
    UI_MSG_PET_COMMANDER_TOGGLE = 0x100001B2,  // value: pet agent id
    UI_MSG_POSSE_SELECT = 0x100001B3,
    // {u32 agent, u32 preference type, u32 sort method, u32 group code, u32 expanded}
    UI_MSG_SKILL_GROUP_CHANGED = 0x100001B6,
    UI_MSG_TEMPLATE_DIALOG_CLOSE = 0x100001B7,  // value: template dialog 0 to 6
    UI_MSG_TEMPLATE_DIALOG_QUERY = 0x100001B8,  // value: template dialog 0 to 6; out: u32, preset to 0
    UI_MSG_TEMPLATE_LOAD_OPEN = 0x100001B9,     // {u32 type: 0 skills, 1 equipment; u32 agent}
    UI_MSG_TEMPLATE_MANAGE_OPEN = 0x100001BA,   // {u32 first type, 2 for none}
    // {u32 type, u32 agent or 0, then the 35 words (skills) or 50 words (equipment) of the template data}
    UI_MSG_TEMPLATE_SAVE_OPEN = 0x100001BB,
    // {u32 agent or 0, u32 type, code text (a growable text, may be empty), name or null}
    UI_MSG_TEMPLATE_CODE_OPEN = 0x100001BC,
    STORE_MSG_ADD_TO_CART = 0x20000000,        // value: entry id
    STORE_MSG_CATEGORY_CHANGED = 0x20000001,   // value: category
    STORE_MSG_CHECKOUT_COMPLETE = 0x20000002,  // value: 1 success, 0 error
    STORE_MSG_PAGE_RESET = 0x20000003,
    STORE_MSG_GET_CART = 0x20000004,           // out: CShopCart*
    STORE_MSG_GET_CATEGORY = 0x20000005,       // out: u32
    STORE_MSG_FILE_READY = 0x20000006,         // value: file id
    STORE_MSG_ITEM_SHOW_DETAILS = 0x20000007,  // value: entry id
    STORE_MSG_REMOVE_FROM_CART = 0x20000008,   // value: entry id, -1 after a clear
    STORE_MSG_CART_QUANTITY = 0x20000009,      // {u32 entry id, u32 quantity}
    STORE_MSG_SET_CATEGORY = 0x2000000A,       // value: category 0 or 1
    STORE_MSG_SHOW_PROMOTION = 0x2000000B,
    STORE_MSG_CART_ENTRY_REPLACED = 0x2000000C,  // {u32 old entry id, u32 new entry id}
    STORE_MSG_CART_REGION_UPDATED = 0x2000000D,
    CR_MSG_APPEARANCE = 0x20000000,  // value: appearance property, 3 after a change of profession
    CR_MSG_SEX = 0x20000001,
    CR_MSG_CHAPTER = 0x20000002,  // value: chapter
    CR_MSG_CAN_CREATE = 0x20000003,
    CR_MSG_SLOT_ITEM = 0x20000004,  // value: creation slot
    CR_MSG_FLAGS = 0x20000005,
    CR_MSG_PROFESSION = 0x20000006,
    CR_MSG_STATE = 0x20000008,
};
