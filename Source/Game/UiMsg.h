/*
 * Pairs the number of a message with the type of what it carries, so that the compiler can check a
 * sender. The constants are instances of TUiMsg, whose template arguments take up no storage and
 * exist for overload resolution alone. When a constant is given to FrameBroadcastMsg together with
 * a record, the deleted overloads match exactly if the record has the wrong type, and the build
 * stops; if the type is right they drop out, and the constant turns into its plain u32 for an
 * overload that takes a number. The small records are defined here, while the larger ones are
 * known by name, which is enough for a reference or a pointer.
 */
#pragma once
#include <type_traits>

#include "Base/Array.h"
#include "Base/Coord.h"

// What the state of the game and the windows of the interface tell each other. Whoever changes something broadcasts
// it after the change; frames that want to know name it in their table of handlers (Ui/Core/UiCtl.h):
//
//   FrameBroadcastMsg(UI_MSG_ITEM_ADDED, &record);
//
// The type of a message says what it carries, as a listener's function takes it: a record by reference, which is valid
// during the broadcast only, or a value. Texts are coded ones, names plain ones. "out" is what a listener fills in; a
// point is x, y, plane and one more word.

template <class... Carried>
struct TUiMsg {
    // Implicit on purpose, so that a constant can stand wherever a u32 is expected, and constexpr,
    // so that it can also be a case label or an entry of a constant table. Overload resolution
    // ranks this conversion below an exact match on TUiMsg, which is why the deleted overloads
    // below win whenever they are viable.
    constexpr operator u32() const { return id; }
    // Public, and without a constructor beside it, so that the struct stays an aggregate and the
    // constants can be written as UI_MSG_X{0x10000001}. The number knows nothing of the carried
    // type: after the conversion to u32 no check is possible any more.
    u32 id;
};

// Nobody may send another record than the listeners expect.
template <class T>
using TUiRecord = std::remove_cv_t<std::remove_pointer_t<std::remove_reference_t<T>>>;
// Given is deduced without its const, so a pointer to a const and to a plain record are judged
// alike. TUiRecord strips the reference first, because remove_pointer does nothing to a reference,
// and const last, because it belongs to what is pointed at: const UiMsgBag& gives UiMsgBag, const
// u32* gives u32. Sending a UiMsgDamage with UI_MSG_ITEM_ADDED compares UiMsgItemPlace with
// UiMsgDamage, so this overload is chosen and the call does not compile. A literal nullptr deduces
// no Given and passes by, and so do two types that are both u32.
template <class Carried, class Given>
requires(!std::is_same_v<TUiRecord<Carried>, Given>) void FrameBroadcastMsg(TUiMsg<Carried>, const Given*,
                                                                            void* = nullptr) = delete;
// A message with an empty list has no record to compare with, so a pointer of whatever type in the
// second place is refused. A literal nullptr gets past, as Given cannot be deduced from it. The
// third argument is an untyped pointer that neither overload looks at, so for messages with an
// "out" the comment beside the constant is the agreement on its type.
template <class Given>
void FrameBroadcastMsg(TUiMsg<>, const Given*, void* = nullptr) = delete;

// Names are enough here, because references and pointers to incomplete types are allowed and
// is_same compares them without their contents. A sender that builds one of these records, or a
// listener that reads its fields, has to include the header that defines it. The list is kept in
// alphabetical order.
struct CharAccountName;
struct CharEffect;
struct CharHero;
struct CharHeroData;
struct CharTransactionService;
struct GameKey;
struct MarkerPoint;
// Reached through the pointer in UiMsgPrefWindow, not carried by a message itself.
struct PrefWindow;
struct StoreMsgQuantity;
struct StoreMsgReplaced;
struct UiMsgAdrenaline;
struct UiMsgAgentFloatModelText;
struct UiMsgAgentFloatNumber;
struct UiMsgAgentFloatText;
struct UiMsgAgentName;
struct UiMsgAgentSpeech;
struct UiMsgAnimMonitor;
struct UiMsgAttrib;
struct UiMsgBag;
struct UiMsgBlurb;
struct UiMsgBookOpen;
struct UiMsgCameraJitter;
struct UiMsgCameraJitterAgent;
struct UiMsgCameraJitterPoint;
struct UiMsgCharCreated;
struct UiMsgChatAgent;
struct UiMsgChatName;
struct UiMsgChatPlayer;
struct UiMsgChatText;
struct UiMsgCinematicFadeOut;
struct UiMsgCinematicSubtitle;
struct UiMsgCinematicTitle;
struct UiMsgCinematicVotes;
struct UiMsgClock;
struct UiMsgCompassPing;
struct UiMsgCompassStroke;
struct UiMsgComplete;
struct UiMsgConnectResult;
struct UiMsgDistrict;
struct UiMsgDyeOpen;
struct UiMsgEffect;
struct UiMsgEffectRenewed;
struct UiMsgFeatBoard;
struct UiMsgFeatReady;
struct UiMsgFriend;
struct UiMsgFriendChanged;
struct UiMsgFriendRenamed;
struct UiMsgGameSelect;
struct UiMsgGuildAlliance;
struct UiMsgGuildFaction;
struct UiMsgGuildHistory;
struct UiMsgGuildInfo;
struct UiMsgGuildInvitation;
struct UiMsgGuildJoined;
struct UiMsgGuildMember;
struct UiMsgGuildMemberUpdate;
struct UiMsgGuildMotd;
struct UiMsgGuildReply;
struct UiMsgGuildStatus;
struct UiMsgHeroFlag;
struct UiMsgHint;
struct UiMsgInventoryGold;
struct UiMsgItemEquip;
struct UiMsgItemEquipRequest;
struct UiMsgItemMove;
struct UiMsgItemPlace;
struct UiMsgItemUse;
struct UiMsgMapChange;
struct UiMsgMapLabel;
struct UiMsgMapLoad;
struct UiMsgMarker;
struct UiMsgMissionList;
struct UiMsgNpcChoice;
struct UiMsgNpcInteract;
struct UiMsgNpcLine;
struct UiMsgObjective;
struct UiMsgObserverTeams;
struct UiMsgPartyCalledTarget;
struct UiMsgPartyEnterAnswer;
struct UiMsgPartyEntry;
struct UiMsgPartyHenchman;
struct UiMsgPartyHero;
struct UiMsgPartyHeroRemoved;
struct UiMsgPartyId;
struct UiMsgPartyInviteRemoved;
struct UiMsgPartyPlayer;
struct UiMsgPartyRefused;
struct UiMsgPartyTeamAgent;
struct UiMsgProximity;
struct UiMsgQuest;
struct UiMsgQuestion;
struct UiMsgRedirect;
struct UiMsgSalvageOpen;
struct UiMsgScoreBoxSet;
struct UiMsgScoreSummary;
struct UiMsgScreenEffect;
struct UiMsgSealedDeck;
struct UiMsgSearchEntry;
struct UiMsgSkillCapture;
struct UiMsgSkillGroup;
struct UiMsgSkillIcons;
struct UiMsgSkillRecharge;
struct UiMsgSummarySend;
struct UiMsgTargetChanged;
struct UiMsgTemplateCode;
struct UiMsgTemplateLoad;
struct UiMsgTemplateSave;
struct UiMsgText;
struct UiMsgTomeOpen;
struct UiMsgTournamentParties;
struct UiMsgTradeStart;
struct UiMsgTransactionItems;
struct UiMsgUnlockHeroes;
struct UiMsgUnlockItem;
struct UiMsgUnlockItems;
struct UiMsgUnlockSkills;
struct UiMsgUpgradeRequest;
struct UiMsgUpgradeStep;
struct UiMsgUpkeep;
struct UiMsgVoteOpen;
struct UiMsgWeaponSet;

// ---- Records of a few numbers. Those with more stand in the header of whoever sends them ----
struct UiMsgAgentValue {  // the message says which value
    u32 agentId;
    // The compiler sees a bare u32 whether it is a level, an item id or a buff id, so the check of
    // the record type cannot catch a mix-up. The comment behind each constant that uses this
    // record says which one it is.
    u32 value;
};
// The agent is in the second word here, whereas UiMsgAgentValue and the skill use records start
// with it. Code that reads the first word of a record as an agent id gets the reserved word
// instead.
struct UiMsgAgentLook {
    // Keeps agentId at offset 4. Taking it out would move the agent for whoever relies on the
    // layout.
    u32 reserved;
    u32 agentId;
};
struct UiMsgCharFlags {
    u32 agentId;
    // The mask has bits 1, 4, 7, 11, 15 and 31 set. A zero in another position says nothing about
    // the character, so other flags are not to be tested here.
    u32 flags;  // those of the mask 0x80008892
    u32 changed;
};
// Serves both UI_MSG_AGENT_PROFESSIONS_CHANGED and UI_MSG_ATTRIB_RESET, so a change of its fields
// touches the listeners of both.
struct UiMsgProfessions {
    u32 agentId;
    u32 primary;
    u32 secondary;
};
// There is no agent in this record, so a listener cannot learn from it who was hurt.
struct UiMsgDamage {
    // Signed, unlike the id below it, and counted as a loss: 30 means 30 points fewer, not a new
    // total.
    i32 points;  // lost
    u32 skill;
};
struct UiMsgScreenFlash {
    // Held by value, so GrColor has to be a complete type at this point, which a forward
    // declaration like those above would not give.
    GrColor color;
    u32 word;
};
// All three fields are f32, so the compiler accepts them in a wrong order; amplitude, period and
// seconds must be filled in as they stand here.
struct UiMsgCameraShake {
    f32 amplitude;
    f32 period;
    f32 seconds;
};
// Four messages share this record: canceled, completed, instant and interrupted. How the use ended
// is in the number of the message alone, so a handler that serves several of them has to keep that
// number.
struct UiMsgSkillUse {
    u32 agentId;
    u32 skill;
};
struct UiMsgSkillWarmup {
    u32 agentId;
    u32 skill;
    // Two durations of the same type stand side by side, and swapping them compiles. This one ends
    // at the effect, which need not be the moment at which the activation ends.
    f32 seconds;  // to its effect
    f32 activationSeconds;
};
struct UiMsgSkillState {
    u32 agentId;
    u32 skill;
    u32 copy;
    // The same message is sent for both directions, so a listener has to look at this word before
    // it marks the skill; 0 takes the mark away.
    u32 isOn;
};
struct UiMsgSkillSlot {
    u32 agentId;
    // Counts from zero: the first place of the bar is 0 and the eighth is 7.
    u32 hotkey;  // 0 to 7
    // The sense is negative: 0 means that the slot can be used again, even though the message is
    // called disabled.
    u32 isDisabled;
};
// The skill comes first and the agent second, the reverse of UiMsgSkillUse and UiMsgSkillState.
// Both are u32, so a list in braces copied from one of those compiles here with the two ids
// exchanged.
struct UiMsgSkillPlace {
    u32 skillId;
    u32 agentId;
    u32 isOwned;  // 0: it is only lent
};
// Two independent flags follow a reserved word; a braced list has to give that word a value first,
// or the flags move up by one place.
struct UiMsgStorageOpen {
    u32 reserved;
    u32 hasMaterialTab;
    u32 hasExtraPane;
};
// Adds the reason to the service; when all goes well, UI_MSG_CHAR_TRANSACTION_DONE carries the
// service alone. A listener matches either answer to its request by this number.
struct UiMsgTransactionFailed {
    u32 service;
    u32 reason;
};
struct UiMsgTransactionQuote {
    u32 itemId;
    u32 price;
};
// Both ids travel together so that a listener can find what it holds under itemId and go on under
// newItemId.
struct UiMsgUnlockItemChanged {
    u32 service;
    u32 itemId;
    u32 newItemId;
};
// Names no objective, unlike UI_MSG_OBJECTIVE_CHANGED, which carries the id of one.
struct UiMsgObjectiveValues {
    u32 count;
    u32 value;
};
// Both numbers are sent, so what remains is the difference: total 5 and used 2 leave 3. They are
// unsigned, so a used above total would wrap to a huge number; compare before subtracting.
struct UiMsgAccountCount {
    u32 entry;
    u32 total;
    u32 used;
};
// Three messages use a different length of this record. UI_MSG_PROMOTION has the first word, 4
// bytes; UI_MSG_PROMOTION_REPEAT reaches isCurrent, 12 bytes; UI_MSG_PROMOTION_TIMED reaches
// endTime, 16 bytes. A listener of the repeat message must therefore not read endTime, and
// isCurrent has no stated meaning in the timed one. New fields can be added at the end without
// moving these.
struct UiMsgPromotion {  // each message has the fields up to the last that it names
    u32 promotion;
    // Counted from the moment of the broadcast, so it grows stale in a listener that keeps it.
    u32 secondsLeft;  // timed and repeat
    u32 isCurrent;    // repeat: it speaks of the one that runs now
    // A point on a clock, not a duration, so a countdown can be worked out anew at each redraw:
    // with endTime 1000 and TimeGetSeconds at 940, 60 seconds remain.
    u32 endTime;      // timed; as TimeGetSeconds
};
struct UiMsgPref {
    u32 pref;
    // An index, a flag or a stored number, depending on which of the three UI_MSG_PREF messages
    // for enum, flag and value brought it.
    u32 value;
};
struct UiMsgPrefWindow {
    u32 pref;
    // Borrowed and read-only. A copy of the record copies the pointer and not the window behind
    // it, so a listener that needs the contents after the broadcast has to copy the PrefWindow
    // itself.
    const PrefWindow* window;
};
struct UiMsgCharPrepare {
    u32 isPlaying;
    u32 other;
};
struct UiMsgGameLeave {
    u32 isLeaving;
    u32 toCharacters;
};
// Despite the name it holds no counts. It says for which map and territory they are ready, and the
// listener has to fetch them.
struct UiMsgDistrictCounts {
    u32 mapId;
    // Signed, unlike mapId: a negative value compared with a u32 turns into a large number, -1
    // into 0xFFFFFFFF.
    i32 territory;
};

// The constants have internal linkage, so each source file that includes this header has its own
// and no definition is needed elsewhere. The numbers rise but skip some, as 0x10000032 is followed
// by 0x10000034, so a table cannot be indexed by the position of a constant in this list.
constexpr TUiMsg<const UiMsgAccountCount&> UI_MSG_ACCOUNT_COUNT_SET{0x10000001};
constexpr TUiMsg<const u32&> UI_MSG_TEMPLATE_ADDED{0x10000002};        // template id
constexpr TUiMsg<const u32&> UI_MSG_TEMPLATE_REMOVED{0x10000003};      // template id
// Carries a type where the messages around it carry an id. Both are u32, so a shared handler would
// look up a type as if it were a template.
constexpr TUiMsg<const u32&> UI_MSG_TEMPLATE_STORE_READY{0x10000004};  // template type
constexpr TUiMsg<const u32&> UI_MSG_TEMPLATE_CHANGED{0x10000005};      // template id
// Says that something changed but not what. As with the other messages that carry nothing and have
// no "out", a listener has to read the present state again.
constexpr TUiMsg<> UI_MSG_CHAPTER_MASKS_CHANGED{0x10000006};
// u32 and const u32& are different to a listener, whose function takes a value here and a
// reference in UI_MSG_TEMPLATE_ADDED. The check of the sender treats them alike, as both reduce to
// u32. Changing one into the other means changing the listeners as well.
constexpr TUiMsg<u32> UI_MSG_AGENT_VIEW_CREATED{0x10000007};    // agent id
constexpr TUiMsg<u32> UI_MSG_AGENT_VIEW_DESTROYED{0x10000008};  // agent id
constexpr TUiMsg<const UiMsgCharFlags&> UI_MSG_CHAR_FLAGS_CHANGED{0x10000009};
constexpr TUiMsg<const UiMsgAgentValue&> UI_MSG_AGENT_COMBO_STATE{0x1000000A};  // combo state 0 to 3
constexpr TUiMsg<const UiMsgDamage&> UI_MSG_DAMAGE_TAKEN{0x1000000B};
constexpr TUiMsg<const UiMsgNpcLine&> UI_MSG_NPC_LINE{0x1000000C};
constexpr TUiMsg<const UiMsgAgentFloatText&> UI_MSG_AGENT_FLOAT_TEXT{0x1000000D};
// The agent is the whole key, so a listener cannot single out one of several texts above the same
// agent. The removals of the float number, the model text, the monitor, the speech and the name
// work in the same way.
constexpr TUiMsg<u32> UI_MSG_AGENT_FLOAT_TEXT_REMOVE{0x1000000E};  // agent id
constexpr TUiMsg<const UiMsgAgentFloatNumber&> UI_MSG_AGENT_FLOAT_NUMBER{0x1000000F};
constexpr TUiMsg<u32> UI_MSG_AGENT_FLOAT_NUMBER_REMOVE{0x10000010};  // agent id
constexpr TUiMsg<const UiMsgAgentFloatModelText&> UI_MSG_AGENT_FLOAT_MODEL_TEXT{0x10000011};
constexpr TUiMsg<u32> UI_MSG_AGENT_FLOAT_MODEL_TEXT_REMOVE{0x10000012};  // agent id
constexpr TUiMsg<> UI_MSG_AGENT_INIT{0x10000013};
constexpr TUiMsg<const UiMsgAgentValue&> UI_MSG_AGENT_LEVEL_CHANGED{0x10000014};  // level
constexpr TUiMsg<const UiMsgAnimMonitor&> UI_MSG_ANIM_MONITOR{0x10000015};
constexpr TUiMsg<u32> UI_MSG_ANIM_MONITOR_REMOVE{0x10000016};  // agent id
constexpr TUiMsg<const UiMsgAgentSpeech&> UI_MSG_AGENT_SPEECH{0x10000017};
constexpr TUiMsg<u32> UI_MSG_AGENT_SPEECH_REMOVE{0x10000018};  // agent id
// Create, update and set share one record, so a handler for all three can tell them apart by the
// number of the message alone.
constexpr TUiMsg<const UiMsgAgentName&> UI_MSG_AGENT_NAME_CREATE{0x10000019};
constexpr TUiMsg<u32> UI_MSG_AGENT_NAME_REMOVE{0x1000001A};  // agent id
constexpr TUiMsg<const UiMsgAgentName&> UI_MSG_AGENT_NAME_UPDATE{0x1000001B};
constexpr TUiMsg<const UiMsgAgentName&> UI_MSG_AGENT_NAME_SET{0x1000001C};
constexpr TUiMsg<const UiMsgProfessions&> UI_MSG_AGENT_PROFESSIONS_CHANGED{0x1000001D};
constexpr TUiMsg<const u32&> UI_MSG_AGENT_NAME_OVERRIDE{0x1000001E};  // agent
constexpr TUiMsg<const UiMsgScreenFlash&> UI_MSG_SCREEN_FLASH{0x1000001F};
constexpr TUiMsg<const UiMsgTargetChanged&> UI_MSG_TARGET_CHANGED{0x10000020};
// A player number, not an agent id; the next message carries an agent id in the same type.
constexpr TUiMsg<u32> UI_MSG_PLAYER_CHANGED{0x10000021};      // player number
constexpr TUiMsg<u32> UI_MSG_VIEW_AGENT_CHANGED{0x10000022};  // agent id
constexpr TUiMsg<const UiMsgSkillUse&> UI_MSG_SKILL_CANCELED{0x10000023};
constexpr TUiMsg<const UiMsgSkillUse&> UI_MSG_SKILL_COMPLETED{0x10000024};
constexpr TUiMsg<const UiMsgSkillUse&> UI_MSG_SKILL_INSTANT{0x10000025};
constexpr TUiMsg<const UiMsgSkillUse&> UI_MSG_SKILL_INTERRUPTED{0x10000026};
// Opens what one of the outcomes above can close. The record begins with the same agent and skill
// as UiMsgSkillUse, which lets a listener match the two.
constexpr TUiMsg<const UiMsgSkillWarmup&> UI_MSG_SKILL_STARTED{0x10000027};
// The text itself is the record: TUiRecord makes char16_t of the pointer, so a sender passes the
// text and not the address of its pointer variable. With the latter, Given would be a pointer type
// and the call would not compile.
constexpr TUiMsg<const char16_t*> UI_MSG_ANNOUNCEMENT{0x10000028};  // text
constexpr TUiMsg<const UiMsgMapLabel&> UI_MSG_MAP_LABEL{0x10000029};
constexpr TUiMsg<const CharAccountName&> UI_MSG_ACCOUNT_DATA_SET{0x1000002A};
constexpr TUiMsg<const CharAccountName&> UI_MSG_ACCOUNT_NAME_CHANGED{0x1000002B};
constexpr TUiMsg<const CharAccountName&> UI_MSG_ACCOUNT_VALUES_CHANGED{0x1000002C};
constexpr TUiMsg<const UiMsgAgentValue&> UI_MSG_ATTRIB_REMOVED{0x1000002D};         // attribute
constexpr TUiMsg<const UiMsgAgentValue&> UI_MSG_ATTRIB_POINTS_CHANGED{0x1000002E};  // free points
constexpr TUiMsg<const UiMsgAgentValue&> UI_MSG_ATTRIB_TOTAL_CHANGED{0x1000002F};   // total points
constexpr TUiMsg<const UiMsgAttrib&> UI_MSG_ATTRIB_CHANGED{0x10000030};
constexpr TUiMsg<const UiMsgAgentValue&> UI_MSG_BUNDLE_HELD{0x10000031};  // bundle item id
// Tells who dropped a bundle but not which one; a listener that needs the item has to remember it
// from UI_MSG_BUNDLE_HELD.
constexpr TUiMsg<const u32&> UI_MSG_BUNDLE_DROPPED{0x10000032};           // agent
constexpr TUiMsg<const UiMsgScreenEffect&> UI_MSG_SCREEN_EFFECT{0x10000034};
constexpr TUiMsg<const u32&> UI_MSG_MODE_OPTION{0x10000035};       // option
constexpr TUiMsg<const u32&> UI_MSG_HENCHMAN_ADDED{0x10000036};    // agent
constexpr TUiMsg<const u32&> UI_MSG_HENCHMAN_REMOVED{0x10000037};  // agent
constexpr TUiMsg<const CharHero&> UI_MSG_HERO_ADDED{0x10000038};
// A hero id, which is not the agent id of that hero; both kinds occur in this list as plain u32.
constexpr TUiMsg<const u32&> UI_MSG_HERO_AVAILABLE{0x10000039};  // hero id
constexpr TUiMsg<const CharHero&> UI_MSG_HERO_AI_MODE{0x1000003A};
// The broadcast follows the change, so a listener gets the record itself instead of an id to look
// up. What is needed later has to be copied before the handler returns.
constexpr TUiMsg<const CharHero&> UI_MSG_HERO_REMOVED{0x1000003B};
constexpr TUiMsg<> UI_MSG_HERO_BLOCKED{0x1000003C};
constexpr TUiMsg<> UI_MSG_HERO_LIMIT{0x1000003D};
constexpr TUiMsg<const UiMsgAgentLook&> UI_MSG_AGENT_LOOK_CHANGED{0x1000003E};
constexpr TUiMsg<const CharHero&> UI_MSG_HERO_TARGET{0x1000003F};
constexpr TUiMsg<const UiMsgStorageOpen&> UI_MSG_STORAGE_OPEN{0x10000040};
// A pointer and not a reference because there may be no agent. A listener has to test it before
// reading, and a sender without an agent passes a literal nullptr, which the deleted overloads let
// through.
constexpr TUiMsg<const u32*> UI_MSG_TOURNAMENT_OPEN{0x10000041};  // agent, or null
constexpr TUiMsg<const UiMsgFeatBoard&> UI_MSG_FEAT_BOARD_SHOW{0x10000042};
constexpr TUiMsg<> UI_MSG_STYLIST_OPEN{0x10000043};
constexpr TUiMsg<> UI_MSG_MERCENARIES_OPEN{0x10000044};
constexpr TUiMsg<> UI_MSG_NOTICE_OPEN{0x10000045};
constexpr TUiMsg<const u32&> UI_MSG_AGENT_COUNTER_CHANGED{0x10000046};                // agent
constexpr TUiMsg<const u32&> UI_MSG_AGENT_PERCENT_CHANGED{0x10000047};                // agent
constexpr TUiMsg<u32> UI_MSG_PARTY_MARKER_CHANGED{0x10000048};                        // player number
constexpr TUiMsg<const UiMsgAgentValue&> UI_MSG_PET_ADDED{0x10000049};                // owner
// Names the pet but not its owner, who was told in UI_MSG_PET_ADDED; a listener that lists pets by
// owner has to keep that link itself.
constexpr TUiMsg<u32> UI_MSG_PET_REMOVED{0x1000004A};                                 // pet agent id
constexpr TUiMsg<const UiMsgAgentValue&> UI_MSG_PET_AI_MODE{0x1000004B};              // AI mode
constexpr TUiMsg<const UiMsgAgentValue&> UI_MSG_PET_TARGET{0x1000004C};               // locked target
constexpr TUiMsg<const UiMsgAgentValue&> UI_MSG_PROFESSION_BITS_CHANGED{0x1000004D};  // profession bits
constexpr TUiMsg<const UiMsgProfessions&> UI_MSG_ATTRIB_RESET{0x1000004E};
constexpr TUiMsg<> UI_MSG_ACTION_CLEARED{0x1000004F};
constexpr TUiMsg<const UiMsgCharPrepare&> UI_MSG_CHAR_PREPARE{0x10000050};
constexpr TUiMsg<u32> UI_MSG_SKILL_LEARNED{0x10000051};  // skill id
constexpr TUiMsg<const UiMsgSkillCapture&> UI_MSG_SKILL_CAPTURE_OPEN{0x10000052};
constexpr TUiMsg<> UI_MSG_SKILL_CAPTURE_END{0x10000053};
constexpr TUiMsg<const UiMsgEffect&> UI_MSG_EFFECT_ADDED{0x10000055};
constexpr TUiMsg<const UiMsgEffectRenewed&> UI_MSG_EFFECT_RENEWED{0x10000056};
// The address identifies the effect, so a listener may compare it with the one it kept. The sender
// has to pass the same object again: a copy on the stack would hold the same values, but a search
// by address would not find it.
constexpr TUiMsg<const CharEffect&> UI_MSG_EFFECT_REMOVED{
    0x10000057};  // at the address that UI_MSG_EFFECT_ADDED carried
constexpr TUiMsg<const UiMsgAdrenaline&> UI_MSG_ADRENALINE_GAINED{0x10000058};
constexpr TUiMsg<const u32&> UI_MSG_ADRENALINE_UPDATED{0x10000059};  // agent
constexpr TUiMsg<const UiMsgSkillSlot&> UI_MSG_SKILL_SLOT_DISABLED{0x1000005A};
constexpr TUiMsg<const UiMsgSkillState&> UI_MSG_SKILL_PENDING{0x1000005B};
constexpr TUiMsg<const UiMsgSkillState&> UI_MSG_SKILL_ACTIVE{0x1000005C};
constexpr TUiMsg<const UiMsgSkillRecharge&> UI_MSG_SKILL_RECHARGE{0x1000005D};
constexpr TUiMsg<const u32&> UI_MSG_SKILL_BAR_CHANGED{0x1000005E};  // agent
constexpr TUiMsg<> UI_MSG_SKILLS_LEARNED_SET{0x1000005F};
constexpr TUiMsg<u32> UI_MSG_SKILL_FORGOTTEN{0x10000060};  // skill id
constexpr TUiMsg<u32> UI_MSG_SEALED_DECK{0x10000061};      // seed
constexpr TUiMsg<const UiMsgUpkeep&> UI_MSG_UPKEEP_ADDED{0x10000062};
constexpr TUiMsg<const UiMsgAgentValue&> UI_MSG_UPKEEP_REMOVED{0x10000063};  // buff id
constexpr TUiMsg<const u32&> UI_MSG_PLAYER_TITLE_CHANGED{0x10000064};        // player number
constexpr TUiMsg<u32> UI_MSG_TITLE_CHANGED{0x10000065};                      // title index
constexpr TUiMsg<u32> UI_MSG_CHAR_STAT_CHANGED{0x10000066};                  // stat id 0 to 14
// Which maximum changed is told by the message alone. The four numbers follow one another, so
// 0x10000069 minus 0x10000067 gives 2; keep them together if code relies on that distance.
constexpr TUiMsg<> UI_MSG_FACTION_0_MAX_CHANGED{0x10000067};
constexpr TUiMsg<> UI_MSG_FACTION_1_MAX_CHANGED{0x10000068};
constexpr TUiMsg<> UI_MSG_FACTION_2_MAX_CHANGED{0x10000069};
constexpr TUiMsg<> UI_MSG_FACTION_3_MAX_CHANGED{0x1000006A};
// These are the bits that changed, not their new state, so a listener can skip what does not
// concern it but has to read the state elsewhere.
constexpr TUiMsg<const u32&> UI_MSG_VISIBILITY_CHANGED{0x1000006B};  // changed bits
constexpr TUiMsg<const UiMsgObjectiveValues&> UI_MSG_OBJECTIVE_VALUES_CHANGED{0x1000006C};
constexpr TUiMsg<const UiMsgVoteOpen&> UI_MSG_VOTE_OPEN{0x1000006D};
// A question instead of a report: the answer is 3 + 3 + 1 = 7 floats, 28 bytes, which the asker
// provides room for. No preset is named, so an asker who wants to notice that nobody answered has
// to put a recognisable value there first.
constexpr TUiMsg<> UI_MSG_GET_CAMERA{0x1000006E};  // out: {f32 eye[3], f32 target[3], f32 field of view}
constexpr TUiMsg<const UiMsgMarker&> UI_MSG_AGENT_INIT_REPORTING{0x1000006F};
constexpr TUiMsg<const UiMsgCameraJitter&> UI_MSG_CAMERA_JITTER{0x10000070};
constexpr TUiMsg<const UiMsgCameraShake&> UI_MSG_CAMERA_SHAKE{0x10000071};
constexpr TUiMsg<const UiMsgCameraJitterAgent&> UI_MSG_CAMERA_JITTER_AGENT{0x10000072};
constexpr TUiMsg<const UiMsgCameraJitterPoint&> UI_MSG_CAMERA_JITTER_POINT{0x10000073};
constexpr TUiMsg<const UiMsgCinematicVotes&> UI_MSG_CINEMATIC_VOTES{0x10000074};
constexpr TUiMsg<const u32&> UI_MSG_CINEMATIC_START{0x10000075};  // 0 starts with a black screen
constexpr TUiMsg<const UiMsgCinematicSubtitle&> UI_MSG_CINEMATIC_SUBTITLE{0x10000076};
constexpr TUiMsg<const UiMsgCinematicTitle&> UI_MSG_CINEMATIC_TITLE{0x10000077};
constexpr TUiMsg<const u32&> UI_MSG_CINEMATIC_BARS{0x10000078};  // on
constexpr TUiMsg<> UI_MSG_CINEMATIC_END{0x10000079};
constexpr TUiMsg<> UI_MSG_CINEMATIC_SKIP_DISABLE{0x1000007A};
// An f32, so a sender who passes the address of a u32, such as a count of milliseconds, is refused
// by the check.
constexpr TUiMsg<const f32&> UI_MSG_CINEMATIC_FADE_IN{0x1000007B};  // seconds
constexpr TUiMsg<const UiMsgCinematicFadeOut&> UI_MSG_CINEMATIC_FADE_OUT{0x1000007C};
// TUiRecord leaves the array type whole, so the sender passes the array and not its characters.
// The texts lie packed in a single array that is borrowed for the broadcast; a listener copies
// those it wants to keep.
constexpr TUiMsg<const TArray<char16_t>&> UI_MSG_CHAT_NAMES_CHANGED{0x1000007D};  // the packed set of texts
constexpr TUiMsg<const UiMsgChatText&> UI_MSG_CHAT_TEXT{0x1000007E};
constexpr TUiMsg<const UiMsgChatAgent&> UI_MSG_CHAT_AGENT{0x1000007F};
constexpr TUiMsg<const UiMsgChatName&> UI_MSG_CHAT_NAME{0x10000080};
constexpr TUiMsg<const UiMsgChatPlayer&> UI_MSG_CHAT_PLAYER{0x10000081};
constexpr TUiMsg<const u32&> UI_MSG_DIALOG_MOVED{0x10000083};  // frame id
constexpr TUiMsg<const UiMsgFriend&> UI_MSG_FRIEND_ADDED{0x10000085};
constexpr TUiMsg<> UI_MSG_FRIEND_REFUSED{0x10000086};
constexpr TUiMsg<const u32&> UI_MSG_FRIEND_REMOVED{0x10000087};  // friend id
constexpr TUiMsg<const UiMsgFriendRenamed&> UI_MSG_FRIEND_RENAMED{0x10000088};
constexpr TUiMsg<const UiMsgFriendChanged&> UI_MSG_FRIEND_CHANGED{0x10000089};
constexpr TUiMsg<> UI_MSG_PLAYER_FLAGS_CHANGED{0x1000008A};
constexpr TUiMsg<> UI_MSG_PLAYER_DIED{0x1000008B};
constexpr TUiMsg<> UI_MSG_PLAYER_RESURRECTED{0x1000008C};
constexpr TUiMsg<> UI_MSG_MISSION_PENDING_STEP{0x1000008D};
constexpr TUiMsg<> UI_MSG_MAP_EXPLORED{0x1000008E};
constexpr TUiMsg<u32> UI_MSG_MAP_MARKER_CHANGED{0x1000008F};        // marker id
constexpr TUiMsg<const char16_t*> UI_MSG_CHAT_WHISPER{0x10000090};  // name of the player
// Has no key, so a listener cannot tell several clocks apart; whatever UI_MSG_CLOCK_STARTED put up
// is to go.
constexpr TUiMsg<> UI_MSG_CLOCK_REMOVED{0x10000091};
constexpr TUiMsg<const UiMsgClock&> UI_MSG_CLOCK_STARTED{0x10000092};
constexpr TUiMsg<> UI_MSG_CHAR_CREATE_OPEN{0x10000093};
constexpr TUiMsg<const UiMsgCharCreated&> UI_MSG_CHAR_CREATED{0x10000094};
constexpr TUiMsg<u32> UI_MSG_CHAR_CREATE_FAILED{0x10000095};  // error code
constexpr TUiMsg<const UiMsgMapLoad&> UI_MSG_MAP_LOAD{0x10000096};
constexpr TUiMsg<const u32&> UI_MSG_CREDITS_ROLL{0x10000097};  // chapter
constexpr TUiMsg<const UiMsgSummarySend&> UI_MSG_CHAR_SUMMARY_SEND{0x10000099};
constexpr TUiMsg<u32> UI_MSG_FRAME_QUEUE_CHANGED{0x1000009A};  // 1 a queued frame became active, 0 one was hidden
constexpr TUiMsg<const UiMsgGameLeave&> UI_MSG_GAME_LEAVE{0x1000009B};
constexpr TUiMsg<const UiMsgCompassStroke&> UI_MSG_COMPASS_STROKE{0x1000009C};
constexpr TUiMsg<const UiMsgCompassPing&> UI_MSG_COMPASS_PING{0x1000009D};
constexpr TUiMsg<const UiMsgHeroFlag&> UI_MSG_HERO_FLAG_MOVED{0x1000009E};
constexpr TUiMsg<const MarkerPoint&> UI_MSG_PARTY_FLAG_MOVED{0x1000009F};
// An empty text is the sender's to hold back, and listeners may count on that. UI_MSG_SERVER_TEXT
// has the same record but gives no such promise.
constexpr TUiMsg<const UiMsgText&> UI_MSG_NOTIFY_TEXT{0x100000A0};  // not empty
constexpr TUiMsg<const UiMsgNpcChoice&> UI_MSG_NPC_CHOICE{0x100000A1};
constexpr TUiMsg<const UiMsgAgentValue&> UI_MSG_GADGET_EVENT{0x100000A2};  // data
constexpr TUiMsg<const UiMsgSkillPlace&> UI_MSG_SKILL_PLACE_OPEN{0x100000A3};
constexpr TUiMsg<const UiMsgNpcInteract&> UI_MSG_NPC_INTERACT{0x100000A4};
constexpr TUiMsg<const UiMsgText&> UI_MSG_SERVER_TEXT{0x100000A8};
constexpr TUiMsg<u32> UI_MSG_PET_NAME{0x100000AB};                 // pet agent id
constexpr TUiMsg<const u32&> UI_MSG_PROGRESS_ADDED{0x100000AC};    // progress id
constexpr TUiMsg<const u32&> UI_MSG_PROGRESS_REMOVED{0x100000AD};  // progress id
constexpr TUiMsg<const u32&> UI_MSG_PROGRESS_CHANGED{0x100000AE};  // progress id
constexpr TUiMsg<const UiMsgScoreBoxSet&> UI_MSG_SCORE_BOX_SET{0x100000AF};
constexpr TUiMsg<const u32&> UI_MSG_SCORE_BOX_REMOVED{0x100000B0};  // box id
constexpr TUiMsg<const UiMsgGameSelect&> UI_MSG_GAME_SELECT{0x100000B1};
constexpr TUiMsg<const UiMsgGameSelect&> UI_MSG_GAME_SELECT_PLAYER{0x100000B2};
constexpr TUiMsg<const CharTransactionService&> UI_MSG_CHAR_TRANSACTION_SERVICE{0x100000B3};
constexpr TUiMsg<const UiMsgTransactionFailed&> UI_MSG_CHAR_TRANSACTION_FAILED{0x100000B4};
constexpr TUiMsg<const UiMsgUnlockHeroes&> UI_MSG_UNLOCK_HEROES{0x100000B5};
constexpr TUiMsg<const UiMsgUnlockItems&> UI_MSG_UNLOCK_ITEMS{0x100000B6};
constexpr TUiMsg<const UiMsgTransactionItems&> UI_MSG_CHAR_TRANSACTION_ITEMS{0x100000B7};
constexpr TUiMsg<const UiMsgUnlockSkills&> UI_MSG_UNLOCK_SKILLS{0x100000B8};
constexpr TUiMsg<const u32&> UI_MSG_CHAR_TRANSACTION_DONE{0x100000B9};  // service
constexpr TUiMsg<const UiMsgUnlockItemChanged&> UI_MSG_UNLOCK_ITEM_CHANGED{0x100000BA};
constexpr TUiMsg<const UiMsgTransactionQuote&> UI_MSG_CHAR_TRANSACTION_QUOTE{0x100000BB};
constexpr TUiMsg<const CharHeroData&> UI_MSG_UNLOCK_HERO{0x100000BC};
// Null is a valid content here, so a listener has to test the pointer before it reads the record.
constexpr TUiMsg<const UiMsgUnlockItem*> UI_MSG_UNLOCK_ITEM{0x100000BE};  // or null
constexpr TUiMsg<u32> UI_MSG_UNLOCK_MAP{0x100000C0};                      // map id
constexpr TUiMsg<u32> UI_MSG_UNLOCK_SKILL{0x100000C1};                    // skill id
// Stands for the whole set, where UI_MSG_UNLOCK_SKILL reports one skill; a listener rebuilds its
// list instead of adding to it.
constexpr TUiMsg<> UI_MSG_UNLOCKED_SKILLS_SET{0x100000C2};
constexpr TUiMsg<const UiMsgDistrict&> UI_MSG_DISTRICT_CHANGED{0x100000C3};
constexpr TUiMsg<> UI_MSG_ACCOUNT_CHANGED{0x100000C5};
constexpr TUiMsg<const UiMsgGuildAlliance&> UI_MSG_GUILD_ALLIANCE_ADD{0x100000C6};
constexpr TUiMsg<const u32&> UI_MSG_GUILD_ALLIANCE_REMOVE{0x100000C7};  // guild index
// Empties the list in one go, so listeners must not wait for a removal of each entry.
constexpr TUiMsg<> UI_MSG_GUILD_ALLIANCE_CLEAR{0x100000C8};
constexpr TUiMsg<const UiMsgGuildJoined&> UI_MSG_GUILD_JOINED{0x100000C9};
constexpr TUiMsg<> UI_MSG_GUILD_RESET{0x100000CA};
constexpr TUiMsg<> UI_MSG_ALLIANCE_CHANGED{0x100000CB};
constexpr TUiMsg<> UI_MSG_GUILD_LOADED{0x100000CC};
constexpr TUiMsg<const u32&> UI_MSG_GUILD_RANK_CHANGED{0x100000CD};  // rank
constexpr TUiMsg<const UiMsgGuildInfo&> UI_MSG_GUILD_INFO_UPDATED{0x100000CE};
constexpr TUiMsg<const UiMsgGuildInfo&> UI_MSG_GUILD_INFO_ADDED{0x100000CF};
// The three numbered values do not lie in a row: 3 has 0x100000D0, while 1 and 2 have 0x100000DB
// and 0x100000DC. The number of the value can therefore not be worked out from the message.
constexpr TUiMsg<> UI_MSG_GUILD_VALUE3_CHANGED{0x100000D0};
constexpr TUiMsg<const UiMsgGuildHistory&> UI_MSG_GUILD_HISTORY_ADD{0x100000D1};
constexpr TUiMsg<const UiMsgGuildFaction&> UI_MSG_GUILD_FACTION_CHANGED{0x100000D2};
constexpr TUiMsg<const UiMsgGuildInvitation&> UI_MSG_GUILD_INVITATION_ADD{0x100000D3};
// An index, whereas members are removed by id. Both arrive as const u32&, so the two handlers look
// the same but must not share a lookup.
constexpr TUiMsg<const u32&> UI_MSG_GUILD_INVITATION_REMOVE{0x100000D4};  // invitation index
constexpr TUiMsg<const UiMsgGuildStatus&> UI_MSG_GUILD_STATUS_CHANGED{0x100000D5};
constexpr TUiMsg<const UiMsgGuildMember&> UI_MSG_GUILD_MEMBER_ADD{0x100000D6};
constexpr TUiMsg<const u32&> UI_MSG_GUILD_MEMBER_REMOVE{0x100000D7};  // member id
constexpr TUiMsg<const UiMsgGuildMemberUpdate&> UI_MSG_GUILD_MEMBER_UPDATE{0x100000D8};
constexpr TUiMsg<const u32&> UI_MSG_GUILD_VALUE_CHANGED{0x100000D9};  // value
constexpr TUiMsg<const UiMsgGuildMotd&> UI_MSG_GUILD_MOTD_CHANGED{0x100000DA};
constexpr TUiMsg<> UI_MSG_GUILD_VALUE1_CHANGED{0x100000DB};
constexpr TUiMsg<> UI_MSG_GUILD_VALUE2_CHANGED{0x100000DC};
constexpr TUiMsg<const UiMsgGuildReply&> UI_MSG_GUILD_TRANSACTION_REPLY{0x100000DD};
constexpr TUiMsg<> UI_MSG_GUILD_NAME_CHANGED{0x100000DE};
constexpr TUiMsg<const UiMsgHint&> UI_MSG_HINT{0x100000DF};
// Names the hint by its item code, while UI_MSG_HINT_SHOWN carries a hint id. The two cannot be
// compared without a translation.
constexpr TUiMsg<u32> UI_MSG_HINT_HIDE{0x100000E0};  // item code of the hint
// Five messages share UiMsgBag, and what happened to the bag is in the number of the message.
constexpr TUiMsg<const UiMsgBag&> UI_MSG_BAG_ADDED{0x100000E1};
constexpr TUiMsg<const UiMsgBag&> UI_MSG_BAG_CONTENTS_CHANGED{0x100000E2};
constexpr TUiMsg<const UiMsgBag&> UI_MSG_BAGS_EXCHANGED{0x100000E3};
constexpr TUiMsg<const UiMsgBag&> UI_MSG_BAG_REMOVED{0x100000E4};
constexpr TUiMsg<const UiMsgBag&> UI_MSG_BAG_RESIZED{0x100000E5};
constexpr TUiMsg<const u32&> UI_MSG_INVENTORY_REPLACED{0x100000E6};  // inventory
constexpr TUiMsg<const UiMsgWeaponSet&> UI_MSG_WEAPON_SET_CHANGED{0x100000E7};
constexpr TUiMsg<> UI_MSG_WEAPON_SET_REFUSED{0x100000E8};
constexpr TUiMsg<const UiMsgWeaponSet&> UI_MSG_WEAPON_SET_ITEMS_CHANGED{0x100000E9};
// The same record serves the carried and the stored gold. A common handler has to look at the
// message, or it would write one sum over the other.
constexpr TUiMsg<const UiMsgInventoryGold&> UI_MSG_ITEM_GOLD_CHANGED{0x100000EA};     // carried
constexpr TUiMsg<const UiMsgInventoryGold&> UI_MSG_STORAGE_GOLD_CHANGED{0x100000EB};  // stored
constexpr TUiMsg<const UiMsgItemPlace&> UI_MSG_ITEM_ADDED{0x100000EC};
constexpr TUiMsg<const UiMsgItemEquip&> UI_MSG_ITEM_EQUIPPED{0x100000ED};
constexpr TUiMsg<const UiMsgItemPlace&> UI_MSG_ITEM_REMOVED{0x100000EF};
constexpr TUiMsg<const UiMsgItemEquip&> UI_MSG_ITEM_UNEQUIPPED{0x100000F0};
// Carries a number even when there is nothing to play; 0 has to be tested before it is used as a
// file id.
constexpr TUiMsg<const u32&> UI_MSG_BOOK_CLOSE{0x100000F1};  // sound file id or 0
constexpr TUiMsg<const UiMsgBookOpen&> UI_MSG_BOOK_OPEN{0x100000F2};
constexpr TUiMsg<u32> UI_MSG_ITEM_PICKED_UP{0x100000F4};              // item id
constexpr TUiMsg<const u32&> UI_MSG_ITEM_RECORD_CHANGED{0x100000F5};  // item id
// Concerns the record of an item, known by its id, whereas UI_MSG_ITEM_ADDED carries a place.
// Listeners choose by what they show: the item or where it lies.
constexpr TUiMsg<const u32&> UI_MSG_ITEM_RECORD_ADDED{0x100000F6};    // item id
constexpr TUiMsg<const u32&> UI_MSG_ITEM_RECORD_REMOVED{0x100000F7};  // item id
constexpr TUiMsg<const u32&> UI_MSG_ITEM_PVP_INFO{0x100000F8};        // inventory
constexpr TUiMsg<> UI_MSG_PVP_UNLOCKS_SET{0x100000FA};
constexpr TUiMsg<const UiMsgSalvageOpen&> UI_MSG_SALVAGE_OPEN{0x100000FB};
constexpr TUiMsg<> UI_MSG_SALVAGE_CLOSE{0x100000FC};
constexpr TUiMsg<> UI_MSG_TOOL_EVENT{0x100000FD};
constexpr TUiMsg<> UI_MSG_TOOL_PROMPT_1{0x100000FE};
constexpr TUiMsg<> UI_MSG_TOOL_PROMPT_2{0x100000FF};
// Giving up is told by a record of zeros and not by a null pointer, since the type is a reference.
// A listener has to test the fields before it treats the record as a pending use.
constexpr TUiMsg<const UiMsgItemUse&> UI_MSG_TOOL_PENDING{0x10000100};  // zeros forget it
constexpr TUiMsg<const UiMsgTomeOpen&> UI_MSG_TOME_OPEN{0x10000101};
constexpr TUiMsg<const u32&> UI_MSG_TRADE_ITEM_ADDED{0x10000102};    // item id
constexpr TUiMsg<const u32&> UI_MSG_TRADE_ITEM_REMOVED{0x10000103};  // item id
constexpr TUiMsg<const u32&> UI_MSG_ITEM_CHANGED{0x10000104};        // item id
constexpr TUiMsg<const u32&> UI_MSG_ITEM_ICON_REQUEST{0x10000105};   // item id
constexpr TUiMsg<const UiMsgUpgradeStep&> UI_MSG_UPGRADE_STEP{0x10000106};
constexpr TUiMsg<> UI_MSG_UPGRADE_CONFIRM_OPEN{0x10000107};
constexpr TUiMsg<> UI_MSG_UPGRADE_CONFIRM_CLOSE{0x10000108};
constexpr TUiMsg<const UiMsgFeatReady&> UI_MSG_FEAT_DATA_READY{0x10000109};
constexpr TUiMsg<> UI_MSG_MISSION_EVENT{0x1000010A};
constexpr TUiMsg<> UI_MSG_OBSERVE_ANSWERED{0x1000010B};
constexpr TUiMsg<const UiMsgObserverTeams&> UI_MSG_OBSERVER_TEAMS{0x1000010C};
constexpr TUiMsg<> UI_MSG_OBSERVE_TABLE_CHANGED{0x1000010D};
constexpr TUiMsg<const u32&> UI_MSG_MISSION_RESET{0x1000010E};  // reason
constexpr TUiMsg<const UiMsgMapChange&> UI_MSG_MAP_CHANGE_START{0x1000010F};
constexpr TUiMsg<const UiMsgConnectResult&> UI_MSG_CONNECT_RESULT{0x10000110};
constexpr TUiMsg<const UiMsgSkillIcons&> UI_MSG_SKILL_ICONS_PRELOAD{0x10000111};
constexpr TUiMsg<const u32&> UI_MSG_PARTY_CHANGED{0x10000112};  // party
constexpr TUiMsg<const UiMsgPartyCalledTarget&> UI_MSG_PARTY_CALLED_TARGET{0x10000113};
constexpr TUiMsg<> UI_MSG_BATTLES_CHANGED{0x10000114};
constexpr TUiMsg<const u32&> UI_MSG_PARTY_ACTIVE_CHANGED{0x10000116};  // active
constexpr TUiMsg<const UiMsgPartyRefused&> UI_MSG_PARTY_REFUSED{0x10000117};
constexpr TUiMsg<const u32&> UI_MSG_PARTY_MODE_CHANGED{0x10000118};  // mode
constexpr TUiMsg<const UiMsgPartyHenchman&> UI_MSG_PARTY_HENCHMAN_ADDED{0x10000119};
// UiMsgPartyId is shared by messages that mean different things with its number: an agent here and
// for team agents, a player number for players and a count for the extra size. The check of the
// type cannot tell these apart.
constexpr TUiMsg<const UiMsgPartyId&> UI_MSG_PARTY_HENCHMAN_REMOVED{0x1000011A};  // agent
constexpr TUiMsg<const u32&> UI_MSG_PARTY_HENCHMEN_CLEARED{0x1000011B};           // party
constexpr TUiMsg<const UiMsgPartyHero&> UI_MSG_PARTY_HERO_ADDED{0x1000011C};
constexpr TUiMsg<const UiMsgPartyHeroRemoved&> UI_MSG_PARTY_HERO_REMOVED{0x1000011D};
// The party carried is the other side in both directions: the one that invites here, the one
// invited in the next message.
constexpr TUiMsg<const u32&> UI_MSG_PARTY_INVITE_IN_ADDED{0x1000011E};   // inviting party
constexpr TUiMsg<const u32&> UI_MSG_PARTY_INVITE_OUT_ADDED{0x1000011F};  // invited party
constexpr TUiMsg<> UI_MSG_PARTY_LEADER_CHANGED{0x10000120};
constexpr TUiMsg<const UiMsgPartyPlayer&> UI_MSG_PARTY_PLAYER_ADDED{0x10000121};
constexpr TUiMsg<const UiMsgPartyPlayer&> UI_MSG_PARTY_PLAYER_PRESENT{0x10000122};
constexpr TUiMsg<const UiMsgPartyPlayer&> UI_MSG_PARTY_PLAYER_ABSENT{0x10000124};
constexpr TUiMsg<const UiMsgPartyId&> UI_MSG_PARTY_PLAYER_REMOVED{0x10000126};  // player number
constexpr TUiMsg<const UiMsgPartyPlayer&> UI_MSG_PARTY_PLAYER_READY{0x10000127};
constexpr TUiMsg<const u32&> UI_MSG_PARTY_LOCK_CHANGED{0x10000128};  // locked
constexpr TUiMsg<> UI_MSG_PARTY_DATA_READY{0x10000129};
constexpr TUiMsg<const UiMsgPartyEntry&> UI_MSG_PARTY_ENTRY{0x1000012B};
constexpr TUiMsg<const UiMsgMissionList&> UI_MSG_MISSION_LIST{0x1000012C};
constexpr TUiMsg<> UI_MSG_PARTY_REDIRECT{0x1000012D};
constexpr TUiMsg<const u32&> UI_MSG_PARTY_ENTERING_CHANGED{0x1000012E};  // entering
constexpr TUiMsg<const UiMsgPartyInviteRemoved&> UI_MSG_PARTY_INVITE_REMOVED{0x1000012F};
constexpr TUiMsg<const UiMsgPartyId&> UI_MSG_PARTY_EXTRA_SIZE_CHANGED{0x10000130};  // count
constexpr TUiMsg<const UiMsgSearchEntry&> UI_MSG_SEARCH_ENTRY_ADDED{0x10000131};
constexpr TUiMsg<const u32&> UI_MSG_SEARCH_OWN_SET{0x10000132};        // own search id
constexpr TUiMsg<const u32&> UI_MSG_SEARCH_ENTRY_REMOVED{0x10000133};  // search id
constexpr TUiMsg<const UiMsgSearchEntry&> UI_MSG_SEARCH_ENTRY_CHANGED{0x10000134};
constexpr TUiMsg<const u32&> UI_MSG_SEARCH_REQUEST_IN{0x10000135};       // search id
constexpr TUiMsg<const u32&> UI_MSG_SEARCH_REQUEST_CLEARED{0x10000136};  // search id
constexpr TUiMsg<const u32&> UI_MSG_SEARCH_REQUEST_OUT{0x10000137};      // search id
constexpr TUiMsg<const UiMsgPartyEnterAnswer&> UI_MSG_PARTY_ENTER_ANSWER{0x10000138};
constexpr TUiMsg<const UiMsgPartyTeamAgent&> UI_MSG_PARTY_TEAM_AGENT_ADDED{0x10000139};
constexpr TUiMsg<const UiMsgPartyId&> UI_MSG_PARTY_TEAM_AGENT_REMOVED{0x1000013A};  // agent
constexpr TUiMsg<const UiMsgRedirect&> UI_MSG_TOURNAMENT_REDIRECT{0x1000013B};
constexpr TUiMsg<const UiMsgQuestion&> UI_MSG_SERVER_QUESTION{0x1000013C};
constexpr TUiMsg<const u32&> UI_MSG_CHAT_FILTER_CHANGED{0x1000013D};       // new level
constexpr TUiMsg<const UiMsgPref&> UI_MSG_PREF_ENUM_CHANGED{0x1000013E};   // new index
constexpr TUiMsg<const UiMsgPref&> UI_MSG_PREF_FLAG_CHANGED{0x1000013F};   // new value
// What is stored now, so a listener should show this value and not the one that was asked for.
constexpr TUiMsg<const UiMsgPref&> UI_MSG_PREF_VALUE_CHANGED{0x10000140};  // value now stored
constexpr TUiMsg<const UiMsgPrefWindow&> UI_MSG_PREF_WINDOW_CHANGED{0x10000141};
constexpr TUiMsg<const UiMsgProximity&> UI_MSG_PROXIMITY_ADDED{0x10000142};
constexpr TUiMsg<const UiMsgProximity&> UI_MSG_PROXIMITY_REMOVED{0x10000143};
constexpr TUiMsg<const UiMsgProximity&> UI_MSG_PROXIMITY_SELECTED{0x10000144};
constexpr TUiMsg<> UI_MSG_RATING_TIMER_START{0x10000145};
constexpr TUiMsg<> UI_MSG_RATING_TIMER_STOP{0x10000146};
// The type is the same for all three promotion messages, but the number of valid fields is not;
// see UiMsgPromotion before reading beyond the first word.
constexpr TUiMsg<const UiMsgPromotion&> UI_MSG_PROMOTION{0x10000147};
constexpr TUiMsg<const UiMsgPromotion&> UI_MSG_PROMOTION_TIMED{0x10000148};
constexpr TUiMsg<const UiMsgPromotion&> UI_MSG_PROMOTION_REPEAT{0x10000149};
constexpr TUiMsg<const UiMsgBlurb&> UI_MSG_BLURB_ADDED{0x1000014A};
constexpr TUiMsg<> UI_MSG_BLURBS_CLEARED{0x1000014B};
constexpr TUiMsg<const UiMsgQuest&> UI_MSG_QUEST_UPDATED{0x1000014C};
constexpr TUiMsg<const u32&> UI_MSG_QUEST_DETAILS{0x1000014D};  // quest id
constexpr TUiMsg<> UI_MSG_QUEST_ACTIVE_CLEARED{0x1000014E};
constexpr TUiMsg<const UiMsgQuest&> UI_MSG_QUEST_MARKER{0x1000014F};
constexpr TUiMsg<const u32&> UI_MSG_QUEST_REMOVED{0x10000150};  // quest id
constexpr TUiMsg<const UiMsgQuest&> UI_MSG_QUEST_ACTIVE_SET{0x10000151};
constexpr TUiMsg<const UiMsgQuest&> UI_MSG_QUEST_MARKER_SET{0x10000152};
// One record for five kinds of completion, so a handler that serves them all has to choose its
// presentation by the number of the message.
constexpr TUiMsg<const UiMsgComplete&> UI_MSG_QUEST_COMPLETE{0x10000153};
constexpr TUiMsg<const UiMsgComplete&> UI_MSG_QUEST_COMPLETE_REWARD{0x10000154};
constexpr TUiMsg<const UiMsgComplete&> UI_MSG_QUEST_COMPLETE_MISSION_MEDAL{0x10000155};
constexpr TUiMsg<const UiMsgComplete&> UI_MSG_QUEST_COMPLETE_MISSION_NON_MEDAL{0x10000156};
constexpr TUiMsg<const UiMsgComplete&> UI_MSG_QUEST_COMPLETE_OBJECTIVES{0x10000157};
constexpr TUiMsg<const UiMsgObjective&> UI_MSG_OBJECTIVE_ADDED{0x10000158};
constexpr TUiMsg<const u32&> UI_MSG_OBJECTIVE_COMPLETED{0x10000159};  // objective id
constexpr TUiMsg<const u32&> UI_MSG_OBJECTIVE_CHANGED{0x1000015A};    // objective id
constexpr TUiMsg<const UiMsgScoreSummary&> UI_MSG_SCORE_SUMMARY{0x1000015B};
constexpr TUiMsg<> UI_MSG_SCORES_SET{0x1000015C};
constexpr TUiMsg<const u32&> UI_MSG_SCORES_GREW{0x1000015D};  // slice count
constexpr TUiMsg<> UI_MSG_TOURNAMENTS_READY{0x1000015E};
constexpr TUiMsg<const UiMsgTournamentParties&> UI_MSG_TOURNAMENT_PARTIES_CHANGED{0x1000015F};
constexpr TUiMsg<> UI_MSG_TRADE_CLOSED{0x10000160};
constexpr TUiMsg<> UI_MSG_TRADE_PARTNER_SUBMITTED{0x10000161};
constexpr TUiMsg<> UI_MSG_TRADE_COMPLETE{0x10000162};
constexpr TUiMsg<const UiMsgTradeStart&> UI_MSG_TRADE_START{0x10000163};
constexpr TUiMsg<> UI_MSG_TRADE_PARTNER_ACCEPTED{0x10000164};
constexpr TUiMsg<> UI_MSG_TRADE_PARTNER_REVOKED{0x10000165};
constexpr TUiMsg<> UI_MSG_TRADE_LOCKED{0x10000166};
constexpr TUiMsg<const u32&> UI_MSG_TRADE_PARTNER_OFFER_COUNT{0x10000167};  // count
constexpr TUiMsg<> UI_MSG_TRADE_TRANSACT_FAILED{0x10000168};
constexpr TUiMsg<> UI_MSG_TRADE_TRANSACT_DONE{0x10000169};
// The preset is what makes this question work: if no listener writes to it, the asker reads 0 and
// takes it as no. An asker who leaves the variable uninitialised would read chance values.
constexpr TUiMsg<> UI_MSG_CHAR_CREATE_QUERY_CANCELLED{0x1000016A};  // out: u32, preset to 0
constexpr TUiMsg<> UI_MSG_CHAR_CREATE_QUERY_PENDING{0x1000016B};    // out: u32, preset to 0
constexpr TUiMsg<> UI_MSG_GET_WINDOW_LIST{0x1000016C};              // out: UiWindowList, preset to 0
constexpr TUiMsg<> UI_MSG_TOURNAMENT_TOGGLE{0x1000016D};
constexpr TUiMsg<> UI_MSG_CREDITS_OPEN{0x1000016E};
constexpr TUiMsg<> UI_MSG_OPEN_MENU{0x1000016F};
constexpr TUiMsg<> UI_MSG_OPEN_OPTIONS{0x10000170};
constexpr TUiMsg<const UiMsgDistrictCounts&> UI_MSG_DISTRICT_COUNTS_READY{0x10000171};
constexpr TUiMsg<> UI_MSG_PLAY_DIRECT{0x10000172};
// Unanswered is 10 here and not 0, and the type is signed. An asker has to preset 10 and compare
// with that.
constexpr TUiMsg<> UI_MSG_GET_STATE{0x10000173};  // out: i32 screen state, preset to 10 (UI_STATE_NONE)
constexpr TUiMsg<> UI_MSG_TRAVEL_CANCELLED{0x10000174};
constexpr TUiMsg<u32> UI_MSG_ICON_CHANGED{0x10000175};  // item id
constexpr TUiMsg<> UI_MSG_PLACEMENT_REMOVE{0x10000177};
constexpr TUiMsg<u32> UI_MSG_PLACEMENT_SHOW{0x10000178};  // 1 the customisation page shows, 0 another one
constexpr TUiMsg<> UI_MSG_TRAVEL_MAP_549{0x10000179};
constexpr TUiMsg<const GameKey&> UI_MSG_GUILD_TRAVEL_HALL{0x1000017A};
constexpr TUiMsg<> UI_MSG_TRAVEL_RETURN_MAP{0x1000017B};
constexpr TUiMsg<> UI_MSG_GUILD_LEAVE_HALL{0x1000017C};
constexpr TUiMsg<const UiMsgDistrict&> UI_MSG_TRAVEL{0x1000017D};
// Addresses are char while the other texts are char16_t, and the check keeps them apart: passing a
// char16_t text here does not compile. The message asks for the page, and one of the next two can
// tell how it went.
constexpr TUiMsg<const char*> UI_MSG_OPEN_URL{0x1000017E};              // 8-bit address, not empty
constexpr TUiMsg<const char*> UI_MSG_URL_DECLINED{0x1000017F};          // 8-bit address
constexpr TUiMsg<const char*> UI_MSG_URL_OPENED{0x10000180};            // 8-bit address
constexpr TUiMsg<u32> UI_MSG_LEAVE_CONFIRM{0x10000181};                 // 0, or not 0 to ask
// Three words, 12 bytes, with the bits in the middle one at offset 4. Room for a single u32 would
// be too small.
constexpr TUiMsg<> UI_MSG_GET_PROMOTIONS{0x10000182};                   // out: {u32 0, u32 promotion bits, u32 0}
constexpr TUiMsg<> UI_MSG_GET_LEAVE_CONFIRM{0x10000183};                // out: u32
// Keyed by the agent id of the hero, as are the query, shown and refresh messages below it, while
// close, open and toggle further down take a hero id. Both are u32, so a number passed from one
// group to the other compiles and names the wrong hero.
constexpr TUiMsg<u32> UI_MSG_HERO_COMMANDER_CLOSED{0x10000184};         // hero agent id
constexpr TUiMsg<u32> UI_MSG_HERO_COMMANDER_QUERY{0x10000185};          // hero agent id; out: u32, preset to 0
constexpr TUiMsg<u32> UI_MSG_HERO_COMMANDER_SHOWN{0x10000186};          // hero agent id
constexpr TUiMsg<u32> UI_MSG_HERO_COMMANDER_REFRESH{0x10000187};        // hero agent id
// Sent for leaving as well, so a listener that shows something for the agent takes it down on 0
// instead of looking up an agent 0.
constexpr TUiMsg<u32> UI_MSG_AGENT_HOVER{0x10000188};                   // agent id, 0 when the mouse leaves
constexpr TUiMsg<> UI_MSG_TOURNAMENT_QUERY{0x10000189};                 // out: u32, preset to 0
constexpr TUiMsg<const u32&> UI_MSG_TOURNAMENT_SHOW{0x1000018A};        // tournament id
constexpr TUiMsg<u32> UI_MSG_TOURNAMENT_WINDOW{0x1000018B};             // 1 open, 0 closed
// The text need not be a real name, so a listener inserts it as it is and must not look up a
// player by it.
constexpr TUiMsg<const char16_t*> UI_MSG_CHAT_INSERT_TEXT{0x1000018C};  // name (any UTF-16 text)
constexpr TUiMsg<u32> UI_MSG_DECK_AGENT_CHANGED{0x1000018E};            // edited agent id, 0 when the window ends
constexpr TUiMsg<> UI_MSG_DECK_QUERY_AGENT{0x1000018F};                 // out: u32, preset to 0
constexpr TUiMsg<const u32&> UI_MSG_DECK_OPEN{0x10000190};              // agent
constexpr TUiMsg<const UiMsgSealedDeck&> UI_MSG_SEALED_DECK_SETTINGS{0x10000192};
constexpr TUiMsg<const UiMsgDyeOpen&> UI_MSG_DYE_OPEN{0x10000193};
constexpr TUiMsg<> UI_MSG_EXAMINE{0x10000194};
constexpr TUiMsg<> UI_MSG_EXAMINE_TOGGLE{0x10000195};
constexpr TUiMsg<> UI_MSG_STYLIST_SHOW{0x10000196};
constexpr TUiMsg<> UI_MSG_HELP_RECENT_CHANGED{0x10000197};
constexpr TUiMsg<> UI_MSG_HELP_RECENT_SKILLS_CHANGED{0x10000198};
constexpr TUiMsg<> UI_MSG_HELP_OPEN{0x10000199};
// Takes a hero id, unlike UI_MSG_HERO_COMMANDER_CLOSED, which reports with the agent id of the
// hero. A listener that turns the request into the report has to translate the id.
constexpr TUiMsg<u32> UI_MSG_HERO_COMMANDER_CLOSE{0x1000019A};   // hero id
constexpr TUiMsg<u32> UI_MSG_HERO_COMMANDER_OPEN{0x1000019B};    // hero id
constexpr TUiMsg<u32> UI_MSG_HERO_COMMANDER_TOGGLE{0x1000019C};  // hero id
constexpr TUiMsg<u32> UI_MSG_HINT_SHOWN{0x1000019D};             // hint id
constexpr TUiMsg<> UI_MSG_QUERY_SUPPRESSED{0x1000019E};          // out: u32, preset to 0
// The preset is an agent and not 0, so an asker gets the controlled character when no window names
// another one.
constexpr TUiMsg<> UI_MSG_QUERY_EQUIP_AGENT{0x1000019F};         // out: u32, preset to the controlled character
constexpr TUiMsg<const UiMsgItemEquipRequest&> UI_MSG_ITEM_EQUIP{0x100001A0};
constexpr TUiMsg<const UiMsgItemMove&> UI_MSG_ITEM_MOVE{0x100001A1};
constexpr TUiMsg<> UI_MSG_PARTY_INVITE_PRESSED{0x100001A2};
constexpr TUiMsg<u32> UI_MSG_TRADE_REQUEST{0x100001A3};  // agent id
constexpr TUiMsg<const UiMsgUpgradeRequest&> UI_MSG_UPGRADE_REQUEST{0x100001A4};
constexpr TUiMsg<const u32&> UI_MSG_BATTLE_JOIN{0x100001A5};        // tournament id
constexpr TUiMsg<const u32&> UI_MSG_BATTLE_GUIDE_SHOW{0x100001A6};  // show
constexpr TUiMsg<u32> UI_MSG_PET_QUERY_NUMBER{0x100001A7};          // pet agent id; out: u32, preset to 0
constexpr TUiMsg<> UI_MSG_PARTY_SEARCH_CLOSED{0x100001A8};
constexpr TUiMsg<> UI_MSG_PARTY_SEARCH_QUERY{0x100001A9};  // out: u32, preset to 0
constexpr TUiMsg<> UI_MSG_PARTY_SEARCH_OPENED{0x100001AA};
constexpr TUiMsg<> UI_MSG_PARTY_SEARCH_TOGGLE{0x100001AB};
constexpr TUiMsg<> UI_MSG_PARTY_TINT{0x100001AC};
// All six messages of the pet commander are keyed by the agent id of the pet, so they need none of
// the translation that the hero commander does.
constexpr TUiMsg<u32> UI_MSG_PET_COMMANDER_CLOSE{0x100001AD};   // pet agent id
constexpr TUiMsg<u32> UI_MSG_PET_COMMANDER_CLOSED{0x100001AE};  // pet agent id
constexpr TUiMsg<u32> UI_MSG_PET_COMMANDER_QUERY{0x100001AF};   // pet agent id; out: u32, preset to 0
constexpr TUiMsg<u32> UI_MSG_PET_COMMANDER_OPEN{0x100001B0};    // pet agent id
constexpr TUiMsg<u32> UI_MSG_PET_COMMANDER_OPENED{0x100001B1};  // pet agent id
constexpr TUiMsg<u32> UI_MSG_PET_COMMANDER_TOGGLE{0x100001B2};  // pet agent id
constexpr TUiMsg<> UI_MSG_POSSE_SELECT{0x100001B3};
constexpr TUiMsg<const UiMsgSkillGroup&> UI_MSG_SKILL_GROUP_CHANGED{0x100001B6};
constexpr TUiMsg<u32> UI_MSG_TEMPLATE_DIALOG_CLOSE{0x100001B7};  // template dialog 0 to 6
// Goes both ways: the dialog number goes in as the value, and the answer comes back through "out".
// The range 0 to 6 makes seven dialogs, and one that nobody answers for reads as 0.
constexpr TUiMsg<u32> UI_MSG_TEMPLATE_DIALOG_QUERY{0x100001B8};  // template dialog 0 to 6; out: u32, preset to 0
constexpr TUiMsg<const UiMsgTemplateLoad&> UI_MSG_TEMPLATE_LOAD_OPEN{0x100001B9};
// 2 means that no type is chosen first, so a listener must test for it before using the number as
// a template type.
constexpr TUiMsg<const u32&> UI_MSG_TEMPLATE_MANAGE_OPEN{0x100001BA};  // first type, 2 for none
constexpr TUiMsg<const UiMsgTemplateSave&> UI_MSG_TEMPLATE_SAVE_OPEN{0x100001BB};
constexpr TUiMsg<const UiMsgTemplateCode&> UI_MSG_TEMPLATE_CODE_OPEN{0x100001BC};
// A second range starts at 0x20000000, and the CR_MSG constants at the end use the same numbers:
// STORE_MSG_ADD_TO_CART and CR_MSG_APPEARANCE are equal. A single switch cannot contain both, and
// a table of handlers has to belong to one family or the other.
constexpr TUiMsg<u32> STORE_MSG_ADD_TO_CART{0x20000000};        // entry id
constexpr TUiMsg<u32> STORE_MSG_CATEGORY_CHANGED{0x20000001};   // category
constexpr TUiMsg<u32> STORE_MSG_CHECKOUT_COMPLETE{0x20000002};  // 1 success, 0 error
constexpr TUiMsg<> STORE_MSG_PAGE_RESET{0x20000003};
// The answer is itself a pointer, so the asker passes the address of a CShopCart* variable, not a
// cart.
constexpr TUiMsg<> STORE_MSG_GET_CART{0x20000004};              // out: CShopCart*
constexpr TUiMsg<> STORE_MSG_GET_CATEGORY{0x20000005};          // out: u32
constexpr TUiMsg<u32> STORE_MSG_FILE_READY{0x20000006};         // file id
constexpr TUiMsg<u32> STORE_MSG_ITEM_SHOW_DETAILS{0x20000007};  // entry id
// The value is a u32, so -1 arrives as 0xFFFFFFFF. A listener has to test for it before it looks
// for an entry, and then treat the whole cart as emptied.
constexpr TUiMsg<u32> STORE_MSG_REMOVE_FROM_CART{0x20000008};   // entry id, -1 after a clear
constexpr TUiMsg<const StoreMsgQuantity&> STORE_MSG_CART_QUANTITY{0x20000009};
constexpr TUiMsg<u32> STORE_MSG_SET_CATEGORY{0x2000000A};  // category 0 or 1
constexpr TUiMsg<> STORE_MSG_SHOW_PROMOTION{0x2000000B};
constexpr TUiMsg<const StoreMsgReplaced&> STORE_MSG_CART_ENTRY_REPLACED{0x2000000C};
constexpr TUiMsg<> STORE_MSG_CART_REGION_UPDATED{0x2000000D};
// Counts from 0x20000000 like the STORE_MSG constants, so a number alone does not say which family
// it is from. The value 3 is sent after a change of profession, and a listener that redraws by
// property has to handle it too.
constexpr TUiMsg<u32> CR_MSG_APPEARANCE{0x20000000};  // appearance property, 3 after a change of profession
constexpr TUiMsg<> CR_MSG_SEX{0x20000001};
constexpr TUiMsg<u32> CR_MSG_CHAPTER{0x20000002};  // chapter
constexpr TUiMsg<> CR_MSG_CAN_CREATE{0x20000003};
constexpr TUiMsg<u32> CR_MSG_SLOT_ITEM{0x20000004};  // creation slot
constexpr TUiMsg<> CR_MSG_FLAGS{0x20000005};
constexpr TUiMsg<> CR_MSG_PROFESSION{0x20000006};
// The numbers skip 0x20000007, so a new constant should be given its number by hand and not by
// counting the lines.
constexpr TUiMsg<> CR_MSG_STATE{0x20000008};
