#pragma once
#include "Net/Msg/MsgField.h"

// What a game server tells of characters. What the client asks for stands in Game/Char/CharAskWire.h, what the numbers
// mean in Game/Char/CharConstWire.h. Texts are coded ones, except names of players. A server names nothing that hasn't
// arrived: a character comes after its class or player, an item in a hand after the item.

constexpr u32 CHAR_TEXT_CHARS = 128;
constexpr u32 CHAR_LONG_CHARS = 1024;

// ---- Players, classes, characters ----
// Before the character with the class CHAR_CLASS_PLAYER + player.
struct CharMsgPlayer {
    static constexpr MsgField FIELDS[] = {96,      MSG_U32, MSG_U32, MSG_U32, MSG_U32,    MSG_U32,
                                          MSG_U32, MSG_U32, MSG_U32, MSG_U32, MsgText(20)};
    u32 id = FIELDS[0];
    u32 player;
    u32 agentId;  // 0 while it is out of sight
    u32 appearance;
    u32 primary;
    u32 secondary;
    u32 isPvp;
    u32 guild;
    u32 groupCount;
    u32 titleTier;
    char16_t name[20];
};
struct CharMsgPlayerGone {
    static constexpr MsgField FIELDS[] = {97, MSG_U32};
    u32 id = FIELDS[0];
    u32 player;
};
// Before the first character of the class.
struct CharMsgClass {
    static constexpr MsgField FIELDS[] = {98,        MSG_U32, MSG_U32, MSG_U32, MSG_U32,
                                          MSG_U32,   MSG_U32, MSG_U32, MSG_U32, MsgText(CHAR_TEXT_CHARS),
                                          MsgList(7)};
    u32 id = FIELDS[0];
    u32 classId;  // CHAR_CLASS_NPC + number
    u32 flags;
    u32 profession;
    u32 level;
    u32 look;
    u32 appearance;
    u32 modelFileId;
    u32 textureFileId;
    char16_t name[CHAR_TEXT_CHARS];
    u32 compositeCount;
    u32 composites[7];
};
// The player's character, also in character creation, which has no map.
struct CharMsgOwn {
    static constexpr MsgField FIELDS[] = {99, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 chapter;
};
// Replaces the whole state of its attributes.
struct CharMsgProfessions {
    static constexpr MsgField FIELDS[] = {100, MSG_U32, MSG_U32, MSG_U32, MSG_U32, MSG_U32, MSG_U32, MsgList(255)};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 primary;
    u32 secondary;
    u32 bits;
    u32 pointsFree;
    u32 pointsTotal;
    u32 attribCount;
    u32 attribs[255];  // of 5 words: CharAttrib
};
struct CharMsgSkillBar {
    static constexpr MsgField FIELDS[] = {101, MSG_U32, MsgList(8), MsgList(8)};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 skillCount;
    u32 skills[8];
    u32 copyCount;
    u32 copies[8];
};
// All that the character has learned.
struct CharMsgSkills {
    static constexpr MsgField FIELDS[] = {102, MsgList(4096)};
    u32 id = FIELDS[0];
    u32 skillCount;
    u32 skills[4096];  // each once for each copy
};
struct CharMsgStats {
    static constexpr MsgField FIELDS[] = {103, MsgList(15)};
    u32 id = FIELDS[0];
    u32 statCount;
    u32 stats[15];  // ECharStat
};
struct CharMsgAccountName {
    static constexpr MsgField FIELDS[] = {104, MsgText(64), MSG_U32, MSG_U32, MSG_U32, MSG_U32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    char16_t name[64];
    u32 values[6];
};
struct CharMsgSettings {
    static constexpr MsgField FIELDS[] = {105, MsgBlock(256)};
    u32 id = FIELDS[0];
    u32 settingsBytes;
    u8 settings[256];  // as CharAskSettings brought them
};
struct CharMsgEquip {
    static constexpr MsgField FIELDS[] = {106, MSG_U32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 slot;
    u32 itemId;  // 0: empty
};
struct CharMsgVital {
    static constexpr MsgField FIELDS[] = {107, MSG_U32, MSG_U32, MSG_U32, MSG_F32, MSG_F32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 stat;  // 0 energy or 1 health
    u32 maximum;
    f32 fraction;
    f32 rate;  // fraction a second
};
struct CharMsgStatus {
    static constexpr MsgField FIELDS[] = {108, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 status;
};
// The character that the player steers. What the game view shows when it opens must have arrived: professions, skills,
// stats, quests, settings.
struct CharMsgControl {
    static constexpr MsgField FIELDS[] = {109, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;  // 0 none
};

// ---- Services: a partner, lists, and then what is offered ----
struct CharMsgPartner {
    static constexpr MsgField FIELDS[] = {110, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
};
// Appends to two lists, which the next service or offer uses up.
struct CharMsgList {
    static constexpr MsgField FIELDS[] = {111, MsgList(256), MsgList(256)};
    u32 id = FIELDS[0];
    u32 valueCount;
    u32 values[256];
    u32 priceCount;
    u32 prices[256];
};
struct CharMsgService {
    static constexpr MsgField FIELDS[] = {112,     MSG_U32, MSG_U32, MSG_U32,
                                          MSG_U32, MSG_U32, MSG_F32, MsgText(CHAR_TEXT_CHARS)};
    u32 id = FIELDS[0];
    u32 service;
    u32 value;
    u32 words[3];
    f32 factor;
    char16_t text[CHAR_TEXT_CHARS];
};
struct CharMsgRefused {
    static constexpr MsgField FIELDS[] = {113, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 service;
    u32 reason;
};
struct CharMsgDone {
    static constexpr MsgField FIELDS[] = {114, MSG_U32};
    u32 id = FIELDS[0];
    u32 service;
};
// What an NPC says, in one or more pieces of one coded text.
struct CharMsgTalk {
    static constexpr MsgField FIELDS[] = {115, MsgText(CHAR_LONG_CHARS)};
    u32 id = FIELDS[0];
    char16_t text[CHAR_LONG_CHARS];
};
// Without a text before it, the conversation ends.
struct CharMsgTalkEnd {
    static constexpr MsgField FIELDS[] = {116, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
};
struct CharMsgAnswer {
    static constexpr MsgField FIELDS[] = {117, MSG_U32, MsgText(CHAR_TEXT_CHARS), MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 icon;
    char16_t label[CHAR_TEXT_CHARS];
    u32 choice;
    u32 value;
};

// ---- Quests ----
struct CharMsgQuest {
    static constexpr MsgField FIELDS[] = {
        118, MSG_U32, MSG_U32, MsgText(CHAR_TEXT_CHARS), MsgText(CHAR_TEXT_CHARS), MSG_POINT, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 quest;
    u32 flags;  // EQuestFlags
    char16_t category[CHAR_TEXT_CHARS];
    char16_t name[CHAR_TEXT_CHARS];
    f32 marker[2];  // infinite: none
    u32 plane;
    u32 mapId;
};
struct CharMsgQuestDetails {
    static constexpr MsgField FIELDS[] = {
        119, MSG_U32, MsgText(CHAR_LONG_CHARS), MsgText(CHAR_LONG_CHARS), MsgText(CHAR_TEXT_CHARS), MSG_U32};
    u32 id = FIELDS[0];
    u32 quest;
    char16_t description[CHAR_LONG_CHARS];
    char16_t tasks[CHAR_LONG_CHARS];
    char16_t location[CHAR_TEXT_CHARS];
    u32 mapId;
};
struct CharMsgQuestGone {
    static constexpr MsgField FIELDS[] = {120, MSG_U32};
    u32 id = FIELDS[0];
    u32 quest;
};
struct CharMsgQuestActive {
    static constexpr MsgField FIELDS[] = {121, MSG_U32};
    u32 id = FIELDS[0];
    u32 quest;  // QUESTS: none
};

// ---- The own character ----
struct CharMsgFactions {
    static constexpr MsgField FIELDS[] = {122, MSG_U32, MSG_U32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 maxima[4];
};
struct CharMsgFacts {
    static constexpr MsgField FIELDS[] = {123, MSG_U32, MSG_U32, MSG_U32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 visibility;
    u32 modeOption;
    u32 allegiance[2];
    u32 isNameTagOff;
};
// The local player has another number now.
struct CharMsgPlayerNumber {
    static constexpr MsgField FIELDS[] = {124, MSG_U32};
    u32 id = FIELDS[0];
    u32 player;
};

// ---- Looks ----
struct CharMsgLook {
    static constexpr MsgField FIELDS[] = {125, MSG_U32, MSG_U32, MsgList(5), MsgList(5), MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 appearance;  // 0: that of its class
    u32 partCount;
    u32 parts[5];
    u32 dyeCount;
    u32 dyes[5];
    u32 look;  // 0: that of its class
};
struct CharMsgName {
    static constexpr MsgField FIELDS[] = {126, MSG_U32, MsgText(CHAR_TEXT_CHARS)};
    u32 id = FIELDS[0];
    u32 agentId;
    char16_t name[CHAR_TEXT_CHARS];  // empty: that of its class
};
struct CharMsgBundle {
    static constexpr MsgField FIELDS[] = {127, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 itemId;
};
struct CharMsgMember {
    static constexpr MsgField FIELDS[] = {128, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 isMember;  // of the party, which doesn't list it
};
struct CharMsgCounter {
    static constexpr MsgField FIELDS[] = {129, MSG_U32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 counter;
    u32 percent;
};
// Everything else that can be seen of a character.
struct CharMsgEvent {
    static constexpr MsgField FIELDS[] = {130,     MSG_U32, MSG_U32, MSG_U32,   MSG_U32,
                                          MSG_U32, MSG_F32, MSG_F32, MSG_POINT, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 event;  // ECharEvent
    u32 target;
    u32 value;
    u32 word;
    f32 number;
    f32 factor;
    f32 point[2];
    u32 plane;
};
struct CharMsgChange {
    static constexpr MsgField FIELDS[] = {131, MSG_U32, MSG_U32, MSG_U32, MSG_F32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 source;
    u32 stat;    // 0 energy or 1 health
    f32 amount;  // fraction; damage is below 0
    u32 skill;
    u32 flags;  // 1 critical; 2 without a number
};

// ---- Texts ----
struct CharMsgSpeech {
    static constexpr MsgField FIELDS[] = {132, MSG_U32, MSG_U32, MsgText(CHAR_LONG_CHARS), MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 kind;  // ECharSpeech
    char16_t text[CHAR_LONG_CHARS];
    u32 ms;  // 0: by the length of the text
};
struct CharMsgNotice {
    static constexpr MsgField FIELDS[] = {133,     MSG_U32, MsgText(CHAR_LONG_CHARS), MsgText(CHAR_TEXT_CHARS), MSG_U32,
                                          MSG_F32, MSG_U32};
    u32 id = FIELDS[0];
    u32 isLabel;  // over the view; else a window
    char16_t title[CHAR_LONG_CHARS];
    char16_t subtitle[CHAR_TEXT_CHARS];
    u32 isHeader;
    f32 seconds;
    u32 color;
};
struct CharMsgHint {
    static constexpr MsgField FIELDS[] = {134,
                                          MSG_U32,
                                          MsgText(CHAR_LONG_CHARS),
                                          MsgText(CHAR_LONG_CHARS),
                                          MsgText(CHAR_LONG_CHARS),
                                          MSG_U32,
                                          MSG_U32,
                                          MSG_U32,
                                          MSG_U32,
                                          MSG_U32};
    u32 id = FIELDS[0];
    u32 itemCode;                    // every hint has its own
    char16_t text[CHAR_LONG_CHARS];  // empty: the hint goes away
    char16_t textHandheld[CHAR_LONG_CHARS];
    char16_t textGamepad[CHAR_LONG_CHARS];
    u32 pictures[3];  // of the three
    u32 ms;
    u32 hint;
};
struct CharMsgBlurb {
    static constexpr MsgField FIELDS[] = {135, MSG_U32, MsgText(CHAR_LONG_CHARS)};
    u32 id = FIELDS[0];
    u32 flags;                       // 1 a header line; 2 clear the others first
    char16_t text[CHAR_LONG_CHARS];  // empty: all go away
};
struct CharMsgWindow {
    static constexpr MsgField FIELDS[] = {136, MSG_U32, MSG_U32, MSG_U32, MSG_U32, MSG_F32};
    u32 id = FIELDS[0];
    u32 window;  // ECharWindow
    u32 agentId;
    u32 words[2];
    f32 strength;
};
struct CharMsgVote {
    static constexpr MsgField FIELDS[] = {137, MSG_U32, MsgText(32)};
    u32 id = FIELDS[0];
    u32 canLeech;  // a reason that isn't always allowed
    char16_t name[32];
};

// ---- Offers ----
// Shows the lists: TRADE_BUY and TRADE_SELL items and prices, UNLOCK_HERO heroes, UNLOCK_ITEM items,
// UNLOCK_SKILL unlocked and unlockable skills.
struct CharMsgOffer {
    static constexpr MsgField FIELDS[] = {138, MSG_U32};
    u32 id = FIELDS[0];
    u32 service;
};
struct CharMsgUnlockItem {
    static constexpr MsgField FIELDS[] = {139, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 itemId;
    u32 entry;
};
struct CharMsgQuote {
    static constexpr MsgField FIELDS[] = {140, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 itemId;
    u32 price;
};

// ---- Skills ----
struct CharMsgSkillLearned {
    static constexpr MsgField FIELDS[] = {141, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 skill;
    u32 copies;  // 0: forgotten
};
struct CharMsgSkillPlace {
    static constexpr MsgField FIELDS[] = {142, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 skill;
    u32 agentId;
};
struct CharMsgSkillCapture {
    static constexpr MsgField FIELDS[] = {143, MsgList(16), MsgList(64)};
    u32 id = FIELDS[0];
    u32 bosseCount;
    u32 bosses[16];  // none: it is over
    u32 skillCount;
    u32 skills[64];
};
struct CharMsgSealedDeck {
    static constexpr MsgField FIELDS[] = {144, MSG_U32};
    u32 id = FIELDS[0];
    u32 seed;
};
struct CharMsgAttrib {
    static constexpr MsgField FIELDS[] = {145, MSG_U32, MSG_U32, MSG_U32, MSG_U32, MSG_U32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 sequence;   // of CharAskAttribRaise or CharAskAttribLower; 0 none
    u32 attrib[5];  // CharAttrib
};
struct CharMsgAttribGone {
    static constexpr MsgField FIELDS[] = {146, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 attrib;
};
struct CharMsgPointsFree {
    static constexpr MsgField FIELDS[] = {147, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 points;
};
struct CharMsgPointsTotal {
    static constexpr MsgField FIELDS[] = {148, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 points;
};
struct CharMsgProfessionBits {
    static constexpr MsgField FIELDS[] = {149, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 bits;
};
struct CharMsgSkillSlot {
    static constexpr MsgField FIELDS[] = {150, MSG_U32, MSG_U32, MSG_U32, MSG_U32, MSG_U32, MSG_F32, MSG_F32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 event;  // ECharSlotEvent
    u32 skill;
    u32 copy;
    u32 value;
    f32 secondsLeft;  // infinite: never
    f32 secondsTotal;
};
// A known effect id renews the effect.
struct CharMsgEffect {
    static constexpr MsgField FIELDS[] = {151, MSG_U32, MSG_U32, MSG_U32, MSG_U32, MSG_U32, MSG_F32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 skill;
    u32 levelKey;
    u32 effectId;
    u32 source;
    f32 seconds;  // 0 without end
};
struct CharMsgEffectGone {
    static constexpr MsgField FIELDS[] = {152, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 effectId;
};
struct CharMsgUpkeep {
    static constexpr MsgField FIELDS[] = {153, MSG_U32, MSG_U32, MSG_U32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 skill;
    u32 word;
    u32 buffId;
    u32 target;
};
struct CharMsgUpkeepGone {
    static constexpr MsgField FIELDS[] = {154, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 buffId;
};

// ---- Heroes, henchmen, pets ----
// Of every hero of the account and of those that are offered.
struct CharMsgHeroData {
    static constexpr MsgField FIELDS[] = {155,     MSG_U32, MSG_U32, MSG_U32, MSG_U32, MSG_U32, MSG_U32,
                                          MSG_U32, MSG_U32, MSG_U32, MSG_U32, MSG_U32, MSG_U32, MSG_U32,
                                          MSG_U32, MSG_U32, MSG_U32, MSG_U32, MSG_U32, MSG_U32, MsgText(20)};
    u32 id = FIELDS[0];
    u32 hero;
    u32 level;
    u32 primary;
    u32 secondary;
    u32 geometryFileId;
    u32 modelFileId;
    u32 isFemale;
    u32 flags;  // 2 unlocked
    u32 appearance;
    u32 items[5];
    u32 dyes[5];
    char16_t name[20];
};
// Joins the party. His attributes, skills and inventory have arrived.
struct CharMsgHero {
    static constexpr MsgField FIELDS[] = {156, MSG_U32, MSG_U32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 hero;
    u32 agentId;
    u32 inventoryId;
    u32 aiMode;
};
struct CharMsgHeroGone {
    static constexpr MsgField FIELDS[] = {157, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
};
// Of a hero or a pet.
struct CharMsgOrder {
    static constexpr MsgField FIELDS[] = {158, MSG_U32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 aiMode;
    u32 lockedTarget;
};
struct CharMsgHeroLimit {
    static constexpr MsgField FIELDS[] = {159, MSG_U32, MsgList(37)};
    u32 id = FIELDS[0];
    u32 limit;
    u32 blockedCount;
    u32 blocked[37];
};
struct CharMsgFlag {
    static constexpr MsgField FIELDS[] = {160, MSG_U32, MSG_POINT, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;   // of a hero; 0: of the party
    f32 point[2];  // infinite: taken away
    u32 plane;
};
struct CharMsgHenchman {
    static constexpr MsgField FIELDS[] = {161, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 isOffered;
};
struct CharMsgPet {
    static constexpr MsgField FIELDS[] = {162,     MSG_U32, MSG_U32, MsgText(CHAR_TEXT_CHARS),
                                          MSG_U32, MSG_U32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 owner;
    char16_t name[CHAR_TEXT_CHARS];
    u32 modelFileId;
    u32 geometryFileId;
    u32 aiMode;
    u32 lockedTarget;
};
struct CharMsgPetGone {
    static constexpr MsgField FIELDS[] = {163, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
};

// ---- The map ----
struct CharMsgMarker {
    static constexpr MsgField FIELDS[] = {164,     MSG_U32, MSG_POINT, MSG_U32,
                                          MSG_U32, MSG_U32, MSG_U32,   MsgText(CHAR_TEXT_CHARS)};
    u32 id = FIELDS[0];
    u32 marker;
    f32 point[2];
    u32 plane;
    u32 colorId;
    u32 flags;  // EMapMarkerFlags
    u32 iconFileId;
    char16_t tip[CHAR_TEXT_CHARS];
};
struct CharMsgMarkerGone {
    static constexpr MsgField FIELDS[] = {165, MSG_U32};
    u32 id = FIELDS[0];
    u32 marker;
};
struct CharMsgExplored {
    static constexpr MsgField FIELDS[] = {166, MSG_U32, MSG_U32, MSG_U32, MsgList(4096)};
    u32 id = FIELDS[0];
    u32 width;  // cells of 32 x 32 world-map units, a multiple of 32; 0 none
    u32 height;
    u32 firstWord;
    u32 wordCount;
    u32 words[4096];  // other words stay as they are
};
struct CharMsgStroke {
    static constexpr MsgField FIELDS[] = {167, MSG_U32, MSG_U32, MsgList(16)};
    u32 id = FIELDS[0];
    u32 sender;
    u32 stroke;
    u32 knotCount;
    u32 knots[16];  // x in the low half, y in the high one, signed
};
struct CharMsgPing {
    static constexpr MsgField FIELDS[] = {168, MSG_U32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    i32 x;  // in steps of 96 units
    i32 y;
    u32 color;
};
struct CharMsgMapBits {
    static constexpr MsgField FIELDS[] = {169,         MsgList(28), MsgList(28), MsgList(28),
                                          MsgList(28), MsgList(28), MsgList(28)};
    u32 id = FIELDS[0];
    u32 primaryCount;
    u32 primary[28];
    u32 completeCount;
    u32 complete[28];
    u32 primaryAltCount;
    u32 primaryAlt[28];
    u32 completeAltCount;
    u32 completeAlt[28];
    u32 extraCount;
    u32 extra[28];
    u32 unlockedCount;
    u32 unlocked[28];
};
struct CharMsgQuestBits {
    static constexpr MsgField FIELDS[] = {170, MsgList(46)};
    u32 id = FIELDS[0];
    u32 questCount;
    u32 quests[46];  // that are done
};
// After the bits of the map.
struct CharMsgComplete {
    static constexpr MsgField FIELDS[] = {171,     MSG_U32, MsgText(CHAR_LONG_CHARS), MsgList(64), MSG_U32,
                                          MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 kind;  // ECharComplete
    char16_t notes[CHAR_LONG_CHARS];
    u32 rewardCount;
    u32 rewards[64];  // of 4 words
    u32 medal;
    u32 flags;
    u32 gained;
};
struct CharMsgObjective {
    static constexpr MsgField FIELDS[] = {172, MSG_U32, MsgText(CHAR_LONG_CHARS), MSG_U32};
    u32 id = FIELDS[0];
    u32 objective;
    char16_t text[CHAR_LONG_CHARS];
    u32 flags;  // EObjectiveFlags
};
struct CharMsgObjectiveValues {
    static constexpr MsgField FIELDS[] = {173, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 count;
    u32 value;
};
struct CharMsgQuestMarker {
    static constexpr MsgField FIELDS[] = {174, MSG_U32, MSG_POINT, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 quest;
    f32 marker[2];
    u32 plane;
    u32 mapId;
};

// ---- Scores and titles ----
// Of the character.
struct CharMsgScores {
    static constexpr MsgField FIELDS[] = {175, MsgList(64)};
    u32 id = FIELDS[0];
    u32 scoreCount;
    u32 scores[64];
};
struct CharMsgScoreHistory {
    static constexpr MsgField FIELDS[] = {176, MSG_U32, MSG_U32, MsgList(768)};
    u32 id = FIELDS[0];
    u32 team;
    u32 isNext;  // slices behind those that are there; else instead of all
    u32 scoreCount;
    u32 scores[768];  // 3 for each slice of time
};
struct CharMsgScoreSummary {
    static constexpr MsgField FIELDS[] = {177, MSG_U32, MsgText(CHAR_TEXT_CHARS), MSG_U32, MsgText(CHAR_TEXT_CHARS)};
    u32 id = FIELDS[0];
    u32 leftColor;
    char16_t left[CHAR_TEXT_CHARS];
    u32 rightColor;
    char16_t right[CHAR_TEXT_CHARS];
};
struct CharMsgTitle {
    static constexpr MsgField FIELDS[] = {178,     MSG_U32, MSG_U32, MSG_U32, MSG_U32, MSG_U32,
                                          MSG_U32, MSG_U32, MSG_U32, MSG_U32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 title;
    u32 flags;
    u32 points;
    u32 tier;
    u32 tierPoints;
    u32 nextTier;
    u32 nextTierPoints;
    u32 maxPoints;
    u32 firstTier;
    u32 barTemplate;
    u32 tipTemplate;
};
struct CharMsgTitleTier {
    static constexpr MsgField FIELDS[] = {179, MSG_U32, MSG_U32, MSG_U32, MsgText(CHAR_TEXT_CHARS)};
    u32 id = FIELDS[0];
    u32 tier;
    u32 flags;
    u32 points;
    char16_t name[CHAR_TEXT_CHARS];
};

// ---- The view ----
// The camera shakes, less the farther the agent or the point is away.
struct CharMsgShake {
    static constexpr MsgField FIELDS[] = {180, MSG_F32, MSG_F32, MSG_U32, MSG_POINT};
    u32 id = FIELDS[0];
    f32 amplitude;
    f32 seconds;
    u32 agentId;   // 0 none
    f32 point[2];  // infinite: none
};
// An observer looks at a marker, not at an agent.
struct CharMsgWatch {
    static constexpr MsgField FIELDS[] = {181, MSG_U32};
    u32 id = FIELDS[0];
    u32 marker;
};
// A display of costumes; without composites it goes away.
struct CharMsgMannequin {
    static constexpr MsgField FIELDS[] = {182,        MSG_U32,   MSG_U32, MsgList(8), MsgList(8),
                                          MsgList(8), MSG_POINT, MSG_U32, MSG_F32};
    u32 id = FIELDS[0];
    u32 index;
    u32 appearance;
    u32 compositeCount;
    u32 composites[8];
    u32 dyeCount;
    u32 dyes[8];
    u32 dyeIndexeCount;
    u32 dyeIndexes[8];
    f32 point[2];
    u32 plane;
    f32 angle;
};
