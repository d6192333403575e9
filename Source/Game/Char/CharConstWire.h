#pragma once
#include "Base/Types.h"

// Numbers about characters on which the client and the game server agree.

enum EProfession : u32 { CHAR_PROFESSION_NONE = 0 };  // 1 to 10 name professions; CHAR_PROFESSIONS: unknown

constexpr u32 CHAR_STATS = 15;
constexpr u32 CHAR_FACTIONS = 4;
constexpr u32 CHAR_SKILL_HOTKEYS = 8;  // slots of a skill bar; also: not from a bar
constexpr u32 CHAR_SCORES_TEAM = 3;    // kinds of scores in a team's history
constexpr u32 CHAR_MISSION_MEDALS = 4;
constexpr u32 CHAR_COMBO_STATES = 4;
constexpr u32 CHAR_EQUIP_SLOTS = 9;  // 0 and 1 are the hands
constexpr u32 CHAR_LOOK_PARTS = 5;
constexpr u32 CHAR_NAME_CHARS = 20;               // with the terminator
constexpr u32 CHAR_MAX_TRANSACT_ITEM_COUNT = 16;  // on each side
constexpr u32 CHAR_MAX_DRAW_MINIMAP_KNOT_COUNT = 16;

enum ECharStat : u32 {
    CHAR_STAT_EXPERIENCE = 0,
    CHAR_STAT_FACTION_0 = 1,  // standing
    CHAR_STAT_FACTION_0_TOTAL = 2,
    CHAR_STAT_FACTION_1 = 3,
    CHAR_STAT_FACTION_1_TOTAL = 4,
    CHAR_STAT_FACTION_3 = 5,
    CHAR_STAT_FACTION_3_TOTAL = 6,
    CHAR_STAT_LEVEL = 9,
    CHAR_STAT_FACTION_2 = 11,  // also the balance of reward points
    CHAR_STAT_FACTION_2_TOTAL = 12,
    CHAR_STAT_SKILL_POINTS = 13,  // unspent
    CHAR_STAT_SKILL_POINTS_TOTAL = 14,
};

enum ECharStatus : u32 { CHAR_STATUS_DEAD = 0x10 };

enum ECharAiMode : u32 { CHAR_AI_MODE_AGGRESSIVE = 0, CHAR_AI_MODES = 3 };

enum ECharVote : u32 { CHAR_VOTE_LEECH = 3, CHAR_VOTES = 6 };  // reasons

enum ECharVisibility : u32 {  // pairs of bits: shown in game maps, shown in outposts
    CHAR_VISIBLE_CAPE = 0x03,
    CHAR_VISIBLE_HELM = 0x0C,
    CHAR_VISIBLE_COSTUME = 0x30,
    CHAR_VISIBLE_COSTUME_HEAD = 0xC0,
    CHAR_STATS_VIS = 0xFF,
};

enum ECharAllegiance : u32 {
    CHAR_ALLEGIANCE_OWN = 1,
    CHAR_ALLEGIANCE_NEUTRAL = 2,  // can be attacked
    CHAR_ALLEGIANCE_ENEMY = 3,
    CHAR_ALLEGIANCE_FRIEND = 4,
    CHAR_ALLEGIANCE_ALLY = 5,
    CHAR_ALLEGIANCE_TALKER = 6,  // somebody to talk to
};
constexpr u32 TEAM_TOKEN_TALKER = 0x6E6F6E63;   // "cnon"
constexpr u32 TEAM_TOKEN_NEUTRAL = 0x6E6F6E6E;  // "nnon"

enum ECharClassFlags : u32 {
    CHAR_CLASS_COMPOSITE = 0x4,  // made of parts
    CHAR_CLASS_MATCH_DEAD = 0x8,
    CHAR_CLASS_HENCHMAN = 0x10,
    CHAR_CLASS_PAIRED = 0x20,
    CHAR_CLASS_MARKER_1 = 0x40,
    CHAR_CLASS_MARKER_2 = 0x80,
    CHAR_CLASS_RANDOM_IDLES = 0x200,
    CHAR_CLASS_OUTPOST_MODEL = 0x8000,
    CHAR_CLASS_UNTARGETED = 0x10000,
};
constexpr u32 CHAR_CLASS_NPC = 0x20000000;     // + number: class id of an NPC class
constexpr u32 CHAR_CLASS_PLAYER = 0x30000000;  // + player number
constexpr u32 CHAR_CLASS_LOOK = 0x64000000;    // class appearance: scale 100, no shift of colours

constexpr u32 HEROES = 38;  // 1 to 37; also: all heroes
constexpr u32 HERO_UNUSED = 0;
constexpr u32 HERO_MERCENARY = 28;  // the first of them
constexpr u32 MERCENARIES = 8;
constexpr u32 MERCENARY_CHATTERS = 14;  // ways to talk
constexpr u32 AI_COMMAND_FLAGS = 8;     // 0 of the party, then of its first seven heroes

enum ECharTransaction : u32 {  // what one can deal about with a partner
    CHAR_TRANSACTION_ACCT_NAME_SET = 0,
    CHAR_TRANSACTION_BUY = 1,
    CHAR_TRANSACTION_COLLECT = 2,
    CHAR_TRANSACTION_CRAFT = 3,
    CHAR_TRANSACTION_CUSTOMIZE = 4,
    CHAR_TRANSACTION_GUILD_ADD_SERVICE = 5,
    CHAR_TRANSACTION_GUILD_ADJUST_FACTION = 6,
    CHAR_TRANSACTION_GUILD_REGISTER = 8,
    CHAR_TRANSACTION_GUILD_TABARD = 9,
    CHAR_TRANSACTION_LEARN_SKILL = 10,
    CHAR_TRANSACTION_SELL = 11,
    CHAR_TRANSACTION_TRADE_BUY = 12,
    CHAR_TRANSACTION_TRADE_SELL = 13,
    CHAR_TRANSACTION_UNLOCK_HERO = 14,
    CHAR_TRANSACTION_UNLOCK_ITEM = 15,
    CHAR_TRANSACTION_UNLOCK_SKILL = 16,
    CHAR_TRANSACTIONS = 17,
};

enum EQuestFlags : u32 {
    QUEST_HAS_DETAILS = 0x01,
    QUEST_DECORATED = 0x02,
    QUEST_GUIDE = 0x04,
    QUEST_KEPT = 0x08,  // can't be abandoned
    QUEST_AREA = 0x10,  // of the current one
    QUEST_GROUP_2 = 0x20,
    QUEST_CATEGORY_HEADER = 0x40,
};

enum EMapMarkerFlags : u32 { MAP_MARKER_UNEXPLORED = 1, MAP_MARKER_SHOWN = 2 };

constexpr u32 CHAR_ATTRIB_NO_RAISE = 0xFFFFFFFF;

// ---- The appearance word ----
enum ECharAppearance : u32 {
    CHAR_APPEARANCE_FACE = 0,
    CHAR_APPEARANCE_HAIR_COLOR = 1,
    CHAR_APPEARANCE_HAIR_STYLE = 2,
    CHAR_APPEARANCE_PROFESSION = 3,
    CHAR_APPEARANCE_RACE = 4,
    CHAR_APPEARANCE_HEIGHT = 5,  // the 4 bits of a number from -8 to 7
    CHAR_APPEARANCE_SEX = 6,
    CHAR_APPEARANCE_SKIN_COLOR = 7,
    CHAR_APPEARANCES = 8,
};
constexpr u32 CHAR_APPEARANCE_RACES = 3;
constexpr u32 CHAR_APPEARANCE_SEXES = 2;

// ---- What the numbers mean ----

enum ECharEvent : u32 {        // t, v, w, n, f, p: the fields that count
    CHAR_EVENT_GUILD,          // v guild index
    CHAR_EVENT_TEAM_COLOR,     // v color id
    CHAR_EVENT_LEVEL,          // v
    CHAR_EVENT_LEVEL_GAINED,   // v
    CHAR_EVENT_POSE,           // v 0 to 5
    CHAR_EVENT_TINT,           // v packed color
    CHAR_EVENT_FADE,           // n alpha, v ms
    CHAR_EVENT_STATUS,         // v status as a result of a hit
    CHAR_EVENT_ATTACK_SPEED,   // n seconds for an attack, f factor
    CHAR_EVENT_STAT_RATE,      // v stat, n fraction a second
    CHAR_EVENT_STAT_FRACTION,  // v stat, n
    CHAR_EVENT_TRANSFORM,      // v class id
    CHAR_EVENT_REVERT,
    CHAR_EVENT_NPC_PARTS,
    CHAR_EVENT_NPC_MARKER,  // v marker
    CHAR_EVENT_NO_NPC_MARKER,
    CHAR_EVENT_CAPE,         // v shown, which it is at first
    CHAR_EVENT_AURA,         // v aura, w on
    CHAR_EVENT_COMBO_STATE,  // v 0 to 3

    // Fights. Results that are reported behind the call that announces them show at the moment of the hit.
    CHAR_EVENT_CRITICAL,  // of the next attack
    CHAR_EVENT_ATTACK,    // t
    CHAR_EVENT_STRIKE,
    CHAR_EVENT_STRIKE_2,
    CHAR_EVENT_FIRE,             // p, n seconds of flight, v effect, t
    CHAR_EVENT_WAIT_PROJECTILE,  // t, v sound
    CHAR_EVENT_STOP_ATTACK,
    CHAR_EVENT_USE_SKILL,  // t, v skill: an attack
    CHAR_EVENT_SKILL_HIT,
    CHAR_EVENT_START_SKILL,  // t, v skill: any other
    CHAR_EVENT_SKILL_EFFECT_HIT,
    CHAR_EVENT_SKILL_PHASE_2,
    CHAR_EVENT_SKILL_DONE,
    CHAR_EVENT_SKILL_INTERRUPT,
    CHAR_EVENT_NEXT_ACTIVATION,  // n seconds
    CHAR_EVENT_KNOCK_DOWN,       // n seconds

    // Gestures
    CHAR_EVENT_EMOTE,              // v key, w flags, n offset
    CHAR_EVENT_GREET,              // v, w choice
    CHAR_EVENT_TIMED_ANIMATION,    // v key, n strength
    CHAR_EVENT_COUNTED_ANIMATION,  // v key, w count
    CHAR_EVENT_PICK_UP,            // v

    // Signs
    CHAR_EVENT_VIEW_REQUEST,
    CHAR_EVENT_FLOAT_TEXT,     // v
    CHAR_EVENT_COLOR_TEXT,     // w color index, v
    CHAR_EVENT_COMBAT_TEXT,    // t, v kind 0 to 5
    CHAR_EVENT_FLOAT_NUMBER,   // w, v
    CHAR_EVENT_EFFECT_GHOST,   // t, v effect
    CHAR_EVENT_GROUND_EFFECT,  // p, v effect, w, n time scale, t another word
    CHAR_EVENTS,
};

enum ECharSpeech : u32 {
    CHAR_SPEECH_BUBBLE,
    CHAR_SPEECH_LINE,  // of the dialogue, in the order in which they come
    CHAR_SPEECH_LINE_ASIDE,
    CHAR_SPEECH_SILENCE,  // everything that hangs over the character goes away
};

enum ECharWindow : u32 {
    CHAR_WINDOW_SCREEN_EFFECT,  // words[0] preset 0 to 8, strength
    CHAR_WINDOW_STORAGE,        // words: material tab, extra pane
    CHAR_WINDOW_TOURNAMENT,     // the agent, or 0
    CHAR_WINDOW_FEATS,          // the agent, words[0] feat type
    CHAR_WINDOW_STYLIST,
    CHAR_WINDOW_MERCENARIES,
    CHAR_WINDOW_NOTICE,
};

enum ECharSlotEvent : u32 {  // about the skill and copy of a bar
    CHAR_SLOT_CANCELED,
    CHAR_SLOT_INSTANT,     // used, without an activation
    CHAR_SLOT_ADRENALINE,  // value, secondsLeft until it is lost; with a skill 0 that of all slots
    CHAR_SLOT_DISABLED,    // value 1 or 0
    CHAR_SLOT_REFUSED,     // its use isn't pending any more
    CHAR_SLOT_ACTIVE,      // value 1 or 0
    CHAR_SLOT_RECHARGE,    // seconds
};

enum ECharComplete : u32 {
    CHAR_COMPLETE,
    CHAR_COMPLETE_REWARD,
    CHAR_COMPLETE_MISSION_MEDAL,  // medal
    CHAR_COMPLETE_MISSION,        // flags, gained: 1 primary, 2 secondary
    CHAR_COMPLETE_OBJECTIVES,
};
