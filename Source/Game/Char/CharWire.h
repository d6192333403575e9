#pragma once
#include "Game/Char/CharConstWire.h"
#include "Net/Msg/MsgField.h"
#include "Text/ConstTitle.h"

// What a game server tells of characters. What the client asks for stands in Game/Char/CharAskWire.h, what the numbers
// mean in Game/Char/CharConstWire.h. Texts are coded ones, except names of players. A server names nothing that hasn't
// arrived: a character comes after its class or player, an item in a hand after the item.

constexpr u32 CHAR_TEXT_CHARS = 128;
constexpr u32 CHAR_LONG_CHARS = 1024;
constexpr u32 CHAR_EFFECT_IDS = 0x1000000;
constexpr u32 CHAR_MARKERS = 0x10000;
constexpr u32 CHAR_OBJECTIVES = 0x10000;
constexpr u32 CHAR_TITLE_TIERS = 4096;
constexpr u32 CHAR_SCORE_TEAMS = 64;

// ---- Players, classes, characters ----
// Before the character with the class CHAR_CLASS_PLAYER + player.
struct CharMsgPlayer {
    static constexpr MsgField FIELDS[] = {96,
                                          MSG_NEEDED | MSG_PLAYER,
                                          MSG_AGENT_OR_0,
                                          MSG_U32,
                                          MSG_PROFESSION,
                                          MSG_PROFESSION,
                                          MSG_U8,
                                          MSG_U32,
                                          MSG_U32,
                                          MSG_U32,
                                          MSG_U32,
                                          MsgText(20)};
    u32 id = FIELDS[0];
    u32 player = 0;
    u32 agentId = 0;  // 0 while it is out of sight
    u32 appearance = 0;
    u32 primary = 0;
    u32 secondary = 0;
    u32 level = 0;
    u32 isPvp = 0;
    u32 guild = 0;
    u32 groupCount = 0;
    u32 titleTier = 0;
    char16_t name[20] = {};
};

// After his character.
struct CharMsgPlayerGone {
    static constexpr MsgField FIELDS[] = {97, MSG_U32};
    u32 id = FIELDS[0];
    u32 player = 0;
};

// Before the first character of the class.
struct CharMsgClass {
    static constexpr MsgField FIELDS[] = {98,
                                          MSG_U32,
                                          MSG_U32,
                                          MSG_PROFESSION,
                                          MSG_U32,
                                          MSG_U32,
                                          MSG_U32,
                                          MSG_FILE,
                                          MSG_FILE,
                                          MsgCoded(CHAR_TEXT_CHARS),
                                          MsgList(7, MSG_NEEDED | MSG_FILE)};
    u32 id = FIELDS[0];
    u32 classId = 0;  // CHAR_CLASS_NPC + number
    u32 flags = 0;
    u32 profession = 0;
    u32 level = 0;
    u32 look = 0;
    u32 appearance = 0;
    u32 modelFileId = 0;
    u32 textureFileId = 0;
    char16_t name[CHAR_TEXT_CHARS] = {};
    u32 compositeCount = 0;
    u32 composites[7] = {};
};

// The player's character, also in character creation, which has no map.
struct CharMsgOwn {
    static constexpr MsgField FIELDS[] = {99, MSG_AGENT, MsgBelow(CHAPTERS)};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 chapter = 0;
};

// Replaces the whole state of its attributes.
struct CharMsgProfessions {
    static constexpr MsgField FIELDS[] = {
        100, MSG_AGENT, MSG_NEEDED | MSG_PROFESSION, MSG_PROFESSION, MSG_U32, MSG_U32, MSG_U32, MsgList(255)};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 primary = 0;
    u32 secondary = 0;
    u32 bits = 0;
    u32 pointsFree = 0;
    u32 pointsTotal = 0;
    u32 attribCount = 0;
    u32 attribs[255] = {};  // of 5 words: CharAttrib
};

struct CharMsgSkillBar {
    static constexpr MsgField FIELDS[] = {101, MSG_AGENT, MsgList(8, MSG_SKILL), MsgList(8)};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 skillCount = 0;
    u32 skills[8] = {};
    u32 copyCount = 0;
    u32 copies[8] = {};
};

// All that the character has learned.
struct CharMsgSkills {
    static constexpr MsgField FIELDS[] = {102, MsgList(4096, MSG_SKILL)};
    u32 id = FIELDS[0];
    u32 skillCount = 0;
    u32 skills[4096] = {};  // each once for each copy
};

struct CharMsgStats {
    static constexpr MsgField FIELDS[] = {103, MsgList(15)};
    u32 id = FIELDS[0];
    u32 statCount = 0;
    u32 stats[15] = {};  // ECharStat
};

struct CharMsgAccountName {
    static constexpr MsgField FIELDS[] = {104, MsgText(64), MSG_U32, MSG_U32, MSG_U32, MSG_U32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    char16_t name[64] = {};
    u32 values[6] = {};
};

struct CharMsgSettings {
    static constexpr MsgField FIELDS[] = {105, MsgBlock(256)};
    u32 id = FIELDS[0];
    u32 settingsBytes = 0;
    u8 settings[256] = {};  // as CharAskSettings brought them
};

struct CharMsgEquip {
    static constexpr MsgField FIELDS[] = {106, MSG_AGENT, MsgBelow(CHAR_EQUIP_SLOTS), MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 slot = 0;
    u32 itemId = 0;  // 0: empty
};

struct CharMsgVital {
    static constexpr MsgField FIELDS[] = {107, MSG_AGENT, MsgBelow(2), MSG_U32, MSG_F32, MSG_F32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 stat = 0;  // 0 energy or 1 health
    u32 maximum = 0;
    f32 fraction = 0;
    f32 rate = 0;  // fraction a second
};

struct CharMsgStatus {
    static constexpr MsgField FIELDS[] = {108, MSG_AGENT, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 status = 0;
};

// The character that the player steers. What the game view shows when it opens must have arrived: professions, skills,
// stats, quests, settings.
struct CharMsgControl {
    static constexpr MsgField FIELDS[] = {109, MSG_AGENT_OR_0};
    u32 id = FIELDS[0];
    u32 agentId = 0;  // 0 none
};

// ---- Services: a partner, lists, and then what is offered ----
struct CharMsgPartner {
    static constexpr MsgField FIELDS[] = {110, MSG_AGENT_OR_0};
    u32 id = FIELDS[0];
    u32 agentId = 0;
};

// Appends to two lists, which the next service or offer uses up.
struct CharMsgList {
    static constexpr MsgField FIELDS[] = {111, MsgList(256), MsgList(256)};
    u32 id = FIELDS[0];
    u32 valueCount = 0;
    u32 values[256] = {};
    u32 priceCount = 0;
    u32 prices[256] = {};
};

struct CharMsgService {
    static constexpr MsgField FIELDS[] = {112,     MsgBelow(CHAR_TRANSACTIONS), MSG_U32, MSG_U32, MSG_U32, MSG_U32,
                                          MSG_F32, MsgCoded(CHAR_TEXT_CHARS)};
    u32 id = FIELDS[0];
    u32 service = 0;
    u32 value = 0;
    u32 words[3] = {};
    f32 factor = 0;
    char16_t text[CHAR_TEXT_CHARS] = {};
};

struct CharMsgRefused {
    static constexpr MsgField FIELDS[] = {113, MsgBelow(CHAR_TRANSACTIONS), MSG_U32};
    u32 id = FIELDS[0];
    u32 service = 0;
    u32 reason = 0;
};

struct CharMsgDone {
    static constexpr MsgField FIELDS[] = {114, MsgBelow(CHAR_TRANSACTIONS)};
    u32 id = FIELDS[0];
    u32 service = 0;
};

// What an NPC says, in one or more pieces of one coded text.
struct CharMsgTalk {
    static constexpr MsgField FIELDS[] = {115, MsgText(CHAR_LONG_CHARS)};
    u32 id = FIELDS[0];
    char16_t text[CHAR_LONG_CHARS] = {};
};

// Without a text before it, the conversation ends.
struct CharMsgTalkEnd {
    static constexpr MsgField FIELDS[] = {116, MSG_AGENT_OR_0};
    u32 id = FIELDS[0];
    u32 agentId = 0;
};

struct CharMsgAnswer {
    static constexpr MsgField FIELDS[] = {117, MSG_U32, MsgCoded(CHAR_TEXT_CHARS), MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 icon = 0;
    char16_t label[CHAR_TEXT_CHARS] = {};
    u32 choice = 0;
    u32 value = 0;
};

// ---- Quests ----
struct CharMsgQuest {
    static constexpr MsgField FIELDS[] = {
        118,       MsgBelow(QUESTS), MSG_U32, MsgCoded(CHAR_TEXT_CHARS), MsgCoded(CHAR_TEXT_CHARS),
        MSG_POINT, MSG_U32,          MSG_MAP};
    u32 id = FIELDS[0];
    u32 quest = 0;
    u32 flags = 0;  // EQuestFlags
    char16_t category[CHAR_TEXT_CHARS] = {};
    char16_t name[CHAR_TEXT_CHARS] = {};
    f32 marker[2] = {};  // infinite: none
    u32 plane = 0;
    u32 mapId = 0;
};

struct CharMsgQuestDetails {
    static constexpr MsgField FIELDS[] = {
        119, MSG_U32, MsgCoded(CHAR_LONG_CHARS), MsgCoded(CHAR_LONG_CHARS), MsgCoded(CHAR_TEXT_CHARS), MSG_MAP};
    u32 id = FIELDS[0];
    u32 quest = 0;
    char16_t description[CHAR_LONG_CHARS] = {};
    char16_t tasks[CHAR_LONG_CHARS] = {};
    char16_t location[CHAR_TEXT_CHARS] = {};
    u32 mapId = 0;
};

struct CharMsgQuestGone {
    static constexpr MsgField FIELDS[] = {120, MSG_U32};
    u32 id = FIELDS[0];
    u32 quest = 0;
};

struct CharMsgQuestActive {
    static constexpr MsgField FIELDS[] = {121, MSG_U32};
    u32 id = FIELDS[0];
    u32 quest = 0;  // QUESTS: none
};

// ---- The own character ----
struct CharMsgFactions {
    static constexpr MsgField FIELDS[] = {122, MSG_U32, MSG_U32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 maxima[4] = {};
};

struct CharMsgFacts {
    static constexpr MsgField FIELDS[] = {123, MSG_U32, MSG_U32, MSG_U32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 visibility = 0;
    u32 modeOption = 0;
    u32 allegiance[2] = {};
    u32 isNameTagOff = 0;
};

// The local player has another number now.
struct CharMsgPlayerNumber {
    static constexpr MsgField FIELDS[] = {124, MSG_PLAYER};
    u32 id = FIELDS[0];
    u32 player = 0;
};

// ---- Looks ----
struct CharMsgLook {
    static constexpr MsgField FIELDS[] = {125, MSG_AGENT, MSG_U32, MsgList(5), MsgList(5), MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 appearance = 0;  // 0: that of its class
    u32 partCount = 0;
    u32 parts[5] = {};
    u32 dyeCount = 0;
    u32 dyes[5] = {};
    u32 look = 0;  // 0: that of its class
};

struct CharMsgName {
    static constexpr MsgField FIELDS[] = {126, MSG_AGENT, MsgCoded(CHAR_TEXT_CHARS)};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    char16_t name[CHAR_TEXT_CHARS] = {};  // empty: that of its class
};

struct CharMsgBundle {
    static constexpr MsgField FIELDS[] = {127, MSG_AGENT, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 itemId = 0;
};

struct CharMsgMember {
    static constexpr MsgField FIELDS[] = {128, MSG_AGENT, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 isMember = 0;  // of the party, which doesn't list it
};

struct CharMsgCounter {
    static constexpr MsgField FIELDS[] = {129, MSG_AGENT, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 counter = 0;
    u32 percent = 0;
};

// Everything else that can be seen of a character.
struct CharMsgEvent {
    static constexpr MsgField FIELDS[] = {
        130, MSG_AGENT, MsgBelow(CHAR_EVENTS), MSG_U32, MSG_U32, MSG_U32, MSG_F32, MSG_F32, MSG_POINT, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 event = 0;  // ECharEvent
    u32 target = 0;
    u32 value = 0;
    u32 word = 0;
    f32 number = 0;
    f32 factor = 0;
    f32 point[2] = {};
    u32 plane = 0;
};

struct CharMsgChange {
    static constexpr MsgField FIELDS[] = {131, MSG_AGENT, MSG_AGENT_OR_0, MsgBelow(2), MSG_F32, MSG_SKILL, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 source = 0;
    u32 stat = 0;    // 0 energy or 1 health
    f32 amount = 0;  // fraction; damage is below 0
    u32 skill = 0;
    u32 flags = 0;  // 1 critical; 2 without a number
};

// ---- Texts ----
struct CharMsgSpeech {
    static constexpr MsgField FIELDS[] = {132, MSG_AGENT, MsgBelow(CHAR_SPEECH_SILENCE + 1), MsgCoded(CHAR_LONG_CHARS),
                                          MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 kind = 0;  // ECharSpeech
    char16_t text[CHAR_LONG_CHARS] = {};
    u32 ms = 0;  // 0: by the length of the text
};

struct CharMsgNotice {
    static constexpr MsgField FIELDS[] = {
        133, MSG_U32, MsgCoded(CHAR_LONG_CHARS), MsgCoded(CHAR_TEXT_CHARS), MSG_U32, MSG_SECONDS, MSG_U32};
    u32 id = FIELDS[0];
    u32 isLabel = 0;  // over the view; else a window
    char16_t title[CHAR_LONG_CHARS] = {};
    char16_t subtitle[CHAR_TEXT_CHARS] = {};
    u32 isHeader = 0;
    f32 seconds = 0;
    u32 color = 0;
};

struct CharMsgHint {
    static constexpr MsgField FIELDS[] = {134,
                                          MSG_U32,
                                          MsgCoded(CHAR_LONG_CHARS),
                                          MsgCoded(CHAR_LONG_CHARS),
                                          MsgCoded(CHAR_LONG_CHARS),
                                          MSG_FILE,
                                          MSG_FILE,
                                          MSG_FILE,
                                          MSG_U32,
                                          MSG_U32};
    u32 id = FIELDS[0];
    u32 itemCode = 0;                     // every hint has its own
    char16_t text[CHAR_LONG_CHARS] = {};  // empty: the hint goes away
    char16_t textHandheld[CHAR_LONG_CHARS] = {};
    char16_t textGamepad[CHAR_LONG_CHARS] = {};
    u32 pictures[3] = {};  // of the three
    u32 ms = 0;
    u32 hint = 0;
};

struct CharMsgBlurb {
    static constexpr MsgField FIELDS[] = {135, MSG_U32, MsgCoded(CHAR_LONG_CHARS)};
    u32 id = FIELDS[0];
    u32 flags = 0;                        // 1 a header line; 2 clear the others first
    char16_t text[CHAR_LONG_CHARS] = {};  // empty: all go away
};

struct CharMsgWindow {
    static constexpr MsgField FIELDS[] = {136,    MsgBelow(CHAR_WINDOW_NOTICE + 1), MSG_AGENT_OR_0, MSG_U32, MSG_U32,
                                          MSG_F32};
    u32 id = FIELDS[0];
    u32 window = 0;  // ECharWindow
    u32 agentId = 0;
    u32 words[2] = {};
    f32 strength = 0;
};

struct CharMsgVote {
    static constexpr MsgField FIELDS[] = {137, MSG_U32, MSG_NEEDED | MsgText(32)};
    u32 id = FIELDS[0];
    u32 canLeech = 0;  // a reason that isn't always allowed
    char16_t name[32] = {};
};

// ---- Offers ----
// Shows the lists: TRADE_BUY and TRADE_SELL items and prices, UNLOCK_HERO heroes, UNLOCK_ITEM items,
// UNLOCK_SKILL unlocked and unlockable skills.
struct CharMsgOffer {
    static constexpr MsgField FIELDS[] = {138, MsgBelow(CHAR_TRANSACTIONS)};
    u32 id = FIELDS[0];
    u32 service = 0;
};

struct CharMsgUnlockItem {
    static constexpr MsgField FIELDS[] = {139, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 itemId = 0;
    u32 entry = 0;
};

struct CharMsgQuote {
    static constexpr MsgField FIELDS[] = {140, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 itemId = 0;
    u32 price = 0;
};

// ---- Skills ----
struct CharMsgSkillLearned {
    static constexpr MsgField FIELDS[] = {141, MSG_NEEDED | MSG_SKILL, MSG_U32};
    u32 id = FIELDS[0];
    u32 skill = 0;
    u32 copies = 0;  // 0: forgotten
};

struct CharMsgSkillPlace {
    static constexpr MsgField FIELDS[] = {142, MSG_NEEDED | MSG_SKILL, MSG_AGENT};
    u32 id = FIELDS[0];
    u32 skill = 0;
    u32 agentId = 0;
};

struct CharMsgSkillCapture {
    static constexpr MsgField FIELDS[] = {143, MsgList(16), MsgList(64, MSG_NEEDED | MSG_SKILL)};
    u32 id = FIELDS[0];
    u32 bossCount = 0;
    u32 bosses[16] = {};  // none: it is over
    u32 skillCount = 0;
    u32 skills[64] = {};
};

struct CharMsgSealedDeck {
    static constexpr MsgField FIELDS[] = {144, MSG_U32};
    u32 id = FIELDS[0];
    u32 seed = 0;
};

struct CharMsgAttrib {
    static constexpr MsgField FIELDS[] = {145,     MSG_AGENT, MSG_U32, MsgBelow(CHAR_ATTRIBS), MSG_U32, MSG_U32,
                                          MSG_U32, MSG_U32,   MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 sequence = 0;    // of CharAskAttribRaise or CharAskAttribLower; 0 none
    u32 attrib[5] = {};  // CharAttrib
    u32 pointsFree = 0;
};

struct CharMsgAttribGone {
    static constexpr MsgField FIELDS[] = {146, MSG_AGENT, MsgBelow(CHAR_ATTRIBS)};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 attrib = 0;
};

struct CharMsgPointsFree {
    static constexpr MsgField FIELDS[] = {147, MSG_AGENT, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 points = 0;
};

struct CharMsgPointsTotal {
    static constexpr MsgField FIELDS[] = {148, MSG_AGENT, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 points = 0;
};

struct CharMsgProfessionBits {
    static constexpr MsgField FIELDS[] = {149, MSG_AGENT, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 bits = 0;
};

struct CharMsgSkillSlot {
    static constexpr MsgField FIELDS[] = {
        150, MSG_AGENT, MsgBelow(CHAR_SLOT_RECHARGE + 1), MSG_SKILL, MSG_U32, MSG_U32, MSG_TIME_LEFT, MSG_TIME_LEFT};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 event = 0;  // ECharSlotEvent
    u32 skill = 0;
    u32 copy = 0;
    u32 value = 0;
    f32 secondsLeft = 0;  // infinite: never
    f32 secondsTotal = 0;
};

// A known effect id renews the effect.
struct CharMsgEffect {
    static constexpr MsgField FIELDS[] = {151,     MSG_AGENT,  MSG_SKILL, MSG_U32, MsgBelow(CHAR_EFFECT_IDS),
                                          MSG_U32, MSG_SECONDS};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 skill = 0;
    u32 levelKey = 0;
    u32 effectId = 0;
    u32 source = 0;
    f32 seconds = 0;  // 0 without end
};

struct CharMsgEffectGone {
    static constexpr MsgField FIELDS[] = {152, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 effectId = 0;
};

struct CharMsgUpkeep {
    static constexpr MsgField FIELDS[] = {153, MSG_AGENT, MSG_SKILL, MSG_U32, MsgBelow(CHAR_EFFECT_IDS), MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 skill = 0;
    u32 word = 0;
    u32 buffId = 0;
    u32 target = 0;
};

struct CharMsgUpkeepGone {
    static constexpr MsgField FIELDS[] = {154, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 buffId = 0;
};

// ---- Heroes, henchmen, pets ----
// Of every hero of the account and of those that are offered.
struct CharMsgHeroData {
    static constexpr MsgField FIELDS[] = {155,
                                          MSG_NEEDED | MsgBelow(HEROES),
                                          MSG_U32,
                                          MSG_PROFESSION,
                                          MSG_PROFESSION,
                                          MSG_FILE,
                                          MSG_FILE,
                                          MSG_U32,
                                          MSG_U32,
                                          MSG_U32,
                                          MSG_U32,
                                          MSG_U32,
                                          MSG_U32,
                                          MSG_U32,
                                          MSG_U32,
                                          MSG_U32,
                                          MSG_U32,
                                          MSG_U32,
                                          MSG_U32,
                                          MSG_U32,
                                          MsgText(20)};
    u32 id = FIELDS[0];
    u32 hero = 0;
    u32 level = 0;
    u32 primary = 0;
    u32 secondary = 0;
    u32 geometryFileId = 0;
    u32 modelFileId = 0;
    u32 isFemale = 0;
    u32 flags = 0;  // 2 unlocked
    u32 appearance = 0;
    u32 items[5] = {};
    u32 dyes[5] = {};
    char16_t name[20] = {};
};

// Joins the party. His attributes, skills and inventory have arrived.
struct CharMsgHero {
    static constexpr MsgField FIELDS[] = {156, MSG_NEEDED | MsgBelow(HEROES), MSG_AGENT, MSG_U32,
                                          MsgBelow(CHAR_AI_MODES)};
    u32 id = FIELDS[0];
    u32 hero = 0;
    u32 agentId = 0;
    u32 inventoryId = 0;
    u32 aiMode = 0;
};

struct CharMsgHeroGone {
    static constexpr MsgField FIELDS[] = {157, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
};

// Of a hero or a pet.
struct CharMsgOrder {
    static constexpr MsgField FIELDS[] = {158, MSG_AGENT, MsgBelow(CHAR_AI_MODES), MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 aiMode = 0;
    u32 lockedTarget = 0;
};

struct CharMsgHeroLimit {
    static constexpr MsgField FIELDS[] = {159, MSG_U32, MsgList(37, MsgBelow(HEROES))};
    u32 id = FIELDS[0];
    u32 limit = 0;  // without this message seven
    u32 blockedCount = 0;
    u32 blocked[37] = {};
};

struct CharMsgFlag {
    static constexpr MsgField FIELDS[] = {160, MSG_AGENT_OR_0, MSG_POINT, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;    // of a hero; 0: of the party
    f32 point[2] = {};  // infinite: taken away
    u32 plane = 0;
};

struct CharMsgHenchman {
    static constexpr MsgField FIELDS[] = {161, MSG_AGENT, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 isOffered = 0;
};

struct CharMsgPet {
    static constexpr MsgField FIELDS[] = {162,      MSG_AGENT, MSG_AGENT_OR_0,          MsgCoded(CHAR_TEXT_CHARS),
                                          MSG_FILE, MSG_FILE,  MsgBelow(CHAR_AI_MODES), MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 owner = 0;
    char16_t name[CHAR_TEXT_CHARS] = {};
    u32 modelFileId = 0;
    u32 geometryFileId = 0;
    u32 aiMode = 0;
    u32 lockedTarget = 0;
};

struct CharMsgPetGone {
    static constexpr MsgField FIELDS[] = {163, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
};

// ---- The map ----
struct CharMsgMarker {
    static constexpr MsgField FIELDS[] = {164,      MsgBelow(CHAR_MARKERS),   MSG_PLACE, MSG_U32, MSG_U32, MSG_U32,
                                          MSG_FILE, MsgCoded(CHAR_TEXT_CHARS)};
    u32 id = FIELDS[0];
    u32 marker = 0;
    f32 point[2] = {};
    u32 plane = 0;
    u32 colorId = 0;
    u32 flags = 0;  // EMapMarkerFlags
    u32 iconFileId = 0;
    char16_t tip[CHAR_TEXT_CHARS] = {};
};

struct CharMsgMarkerGone {
    static constexpr MsgField FIELDS[] = {165, MSG_U32};
    u32 id = FIELDS[0];
    u32 marker = 0;
};

struct CharMsgExplored {
    static constexpr MsgField FIELDS[] = {166, MSG_U32, MSG_U32, MSG_U32, MsgList(4096)};
    u32 id = FIELDS[0];
    u32 width = 0;  // cells of 32 x 32 world-map units, a multiple of 32; 0 none
    u32 height = 0;
    u32 firstWord = 0;
    u32 wordCount = 0;
    u32 words[4096] = {};  // other words stay as they are
};

struct CharMsgStroke {
    static constexpr MsgField FIELDS[] = {167, MSG_NEEDED | MSG_U32, MSG_U32, MsgList(16)};
    u32 id = FIELDS[0];
    u32 sender = 0;
    u32 stroke = 0;
    u32 knotCount = 0;
    u32 knots[16] = {};  // x in the low half, y in the high one, signed
};

struct CharMsgPing {
    static constexpr MsgField FIELDS[] = {168, MSG_U32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    i32 x = 0;  // in steps of 96 units
    i32 y = 0;
    u32 color = 0;
};

struct CharMsgMapBits {
    static constexpr MsgField FIELDS[] = {169,         MsgList(28), MsgList(28), MsgList(28),
                                          MsgList(28), MsgList(28), MsgList(28)};
    u32 id = FIELDS[0];
    u32 primaryCount = 0;
    u32 primary[28] = {};
    u32 completeCount = 0;
    u32 complete[28] = {};
    u32 primaryAltCount = 0;
    u32 primaryAlt[28] = {};
    u32 completeAltCount = 0;
    u32 completeAlt[28] = {};
    u32 extraCount = 0;
    u32 extra[28] = {};
    u32 unlockedCount = 0;
    u32 unlocked[28] = {};
};

struct CharMsgQuestBits {
    static constexpr MsgField FIELDS[] = {170, MsgList(46)};
    u32 id = FIELDS[0];
    u32 questCount = 0;
    u32 quests[46] = {};  // that are done
};

// After the bits of the map.
struct CharMsgComplete {
    static constexpr MsgField FIELDS[] = {
        171,         MsgBelow(CHAR_COMPLETE_OBJECTIVES + 1), MsgCoded(CHAR_LONG_CHARS),
        MsgList(64), MsgBelow(CHAR_MISSION_MEDALS),          MSG_U32,
        MSG_U32};
    u32 id = FIELDS[0];
    u32 kind = 0;  // ECharComplete
    char16_t notes[CHAR_LONG_CHARS] = {};
    u32 rewardCount = 0;
    u32 rewards[64] = {};  // of 4 words
    u32 medal = 0;
    u32 flags = 0;
    u32 gained = 0;
};

struct CharMsgObjective {
    static constexpr MsgField FIELDS[] = {172, MsgBelow(CHAR_OBJECTIVES), MsgCoded(CHAR_LONG_CHARS), MSG_U32};
    u32 id = FIELDS[0];
    u32 objective = 0;
    char16_t text[CHAR_LONG_CHARS] = {};
    u32 flags = 0;  // EObjectiveFlags
};

struct CharMsgObjectiveValues {
    static constexpr MsgField FIELDS[] = {173, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 count = 0;
    u32 value = 0;
};

struct CharMsgQuestMarker {
    static constexpr MsgField FIELDS[] = {174, MSG_U32, MSG_POINT, MSG_U32, MSG_MAP};
    u32 id = FIELDS[0];
    u32 quest = 0;
    f32 marker[2] = {};
    u32 plane = 0;
    u32 mapId = 0;
};

// ---- Scores and titles ----
// Of the character.
struct CharMsgScores {
    static constexpr MsgField FIELDS[] = {175, MsgList(64)};
    u32 id = FIELDS[0];
    u32 scoreCount = 0;
    u32 scores[64] = {};
};

struct CharMsgScoreHistory {
    static constexpr MsgField FIELDS[] = {176, MsgBelow(CHAR_SCORE_TEAMS), MSG_U32, MsgList(768)};
    u32 id = FIELDS[0];
    u32 team = 0;
    u32 isNext = 0;  // slices behind those that are there; else instead of all
    u32 scoreCount = 0;
    u32 scores[768] = {};  // for each slice of time 3 values of 0 to 255
};

struct CharMsgScoreSummary {
    static constexpr MsgField FIELDS[] = {177, MSG_U32, MsgCoded(CHAR_TEXT_CHARS), MSG_U32, MsgCoded(CHAR_TEXT_CHARS)};
    u32 id = FIELDS[0];
    u32 leftColor = 0;
    char16_t left[CHAR_TEXT_CHARS] = {};
    u32 rightColor = 0;
    char16_t right[CHAR_TEXT_CHARS] = {};
};

struct CharMsgTitle {
    static constexpr MsgField FIELDS[] = {
        178,     MsgBelow(TITLES),     MSG_U32, MSG_U32,     MSG_U32,    MSG_U32, MSG_U32,
        MSG_U32, MSG_NEEDED | MSG_U32, MSG_U32, MSG_TEXT_ID, MSG_TEXT_ID};
    u32 id = FIELDS[0];
    u32 title = 0;
    u32 flags = 0;
    u32 points = 0;
    u32 tier = 0;
    u32 tierPoints = 0;
    u32 nextTier = 0;
    u32 nextTierPoints = 0;
    u32 maxPoints = 0;
    u32 firstTier = 0;
    u32 barTemplate = 0;
    u32 tipTemplate = 0;
};

struct CharMsgTitleTier {
    static constexpr MsgField FIELDS[] = {179, MsgBelow(CHAR_TITLE_TIERS), MSG_U32, MSG_U32, MsgCoded(CHAR_TEXT_CHARS)};
    u32 id = FIELDS[0];
    u32 tier = 0;
    u32 flags = 0;
    u32 points = 0;
    char16_t name[CHAR_TEXT_CHARS] = {};
};

// ---- The view ----
// The camera shakes, less the farther the agent or the point is away.
struct CharMsgShake {
    static constexpr MsgField FIELDS[] = {180, MSG_F32, MSG_SECONDS, MSG_AGENT_OR_0, MSG_POINT};
    u32 id = FIELDS[0];
    f32 amplitude = 0;
    f32 seconds = 0;
    u32 agentId = 0;    // 0 none
    f32 point[2] = {};  // infinite: none
};

// What an observer looks at. The first of them on a map is a marker, which opens the view.
struct CharMsgWatch {
    static constexpr MsgField FIELDS[] = {181, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;  // 0: the marker
    u32 marker = 0;
};

// A display of costumes; without composites it goes away.
struct CharMsgMannequin {
    static constexpr MsgField FIELDS[] = {182,        MSG_U32,   MSG_U32, MsgList(8), MsgList(8),
                                          MsgList(8), MSG_PLACE, MSG_U32, MSG_ANGLE};
    u32 id = FIELDS[0];
    u32 index = 0;
    u32 appearance = 0;
    u32 compositeCount = 0;
    u32 composites[8] = {};
    u32 dyeCount = 0;
    u32 dyes[8] = {};
    u32 dyeIndexCount = 0;
    u32 dyeIndexes[8] = {};
    f32 point[2] = {};
    u32 plane = 0;
    f32 angle = 0;
};
