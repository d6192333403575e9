/*
 * Gives the character tests a client that is set up for one player, plus helpers to build messages
 * and coded texts. The hooks through which the client drives the agent view are replaced by
 * functions that write each call into s_view, so a test can compare a whole sequence of calls as
 * one string. A test either sends its messages one by one from the bare constructor state or calls
 * Enter first, which plays the usual opening and then empties all records.
 */
#pragma once
#include "Base/CodedText.h"
#include "Base/Str.h"
#include "Game/Agent/AgentWire.h"
#include "Game/Char/CharAskWire.h"
#include "Game/Char/CharHooks.h"
#include "Game/Char/CharUiMsg.h"
#include "Game/Char/CharWire.h"
#include "Game/GameRun.h"
#include "Game/Mission/MsCliInternal.h"

// A player on a map: Anna, player 5, a warden who has learned some mending. She is agent 7. What the agent view is
// told of characters stands in s_view.

inline std::string s_view;

// Writes one call such as equip(7,0,40), with a space between calls. The opening bracket comes
// with the first value, so there must be at least one. %g keeps six digits, which is why large
// class ids show up rounded.
inline void NoteView(const char* what, std::initializer_list<f64> values) {
    s_view += std::string(s_view.empty() ? "" : " ") + what;
    char separator = '(';
    for (const f64 value : values) {
        char text[32];
        std::snprintf(text, sizeof text, "%c%g", separator, value);
        s_view += text;
        separator = ',';
    }
    s_view += ')';
}

// A text as a server sends it.
template <std::size_t N>
void SetText(char16_t (&text)[N], u32 stringId) {
    // The copy doesn't look at N, so the coded text has to fit the field it is written to.
    TArray<char16_t> coded;
    TextEncodeIdToBuffer(coded, stringId);
    std::copy(coded.begin(), coded.end(), text);
}
// Reads the first coded string and compares its id; whatever follows in the text is not looked at.
// The text must not be null.
inline bool IsText(const char16_t* text, u32 stringId) {
    std::u16string_view rest(text);
    CodedString string;
    return TextReadCoded(&rest, &string) && string.stringId == stringId;
}

class CCharRun : public CGameRun {
public:
    static constexpr u32 PLAYER = 5, AGENT = 7;

    CCharRun() {
        // s_view is global because the hooks are plain function pointers and can't capture the
        // run. It would otherwise still hold the calls of the test before.
        s_view.clear();
        g_charHooks = {};
        g_charHooks.createChar = +[](u32 agent, u32 classId) { NoteView("create", {f64(agent), f64(classId)}); };
        g_charHooks.createPlayerChar = +[](u32 agent, u32, u32 player) {
            NoteView("player", {f64(agent), f64(player)});
        };
        g_charHooks.destroyChar = +[](u32 agent) { NoteView("destroy", {f64(agent)}); };
        g_charHooks.setViewAgent = +[](u32 agent) { NoteView("view", {f64(agent)}); };
        g_charHooks.charEquip = +[](u32 agent, u32 slot, u32 item) {
            NoteView("equip", {f64(agent), f64(slot), f64(item)});
        };
        g_charHooks.charSetAllegiance = +[](u32 agent, u32 allegiance) {
            NoteView("allegiance", {f64(agent), f64(allegiance)});
        };
        // AgentResetAll calls for these bounds again: the test that uses it sets them a second
        // time before it enters anew.
        AgWorldSetBounds({0, 0, 6144, 6144});
        g_mission->facts.map = MISSION_MAP_GAME;
        g_mission->facts.mapId = 1;
        g_mission->facts.playerId = PLAYER;
    }
    // Also takes away the hooks a test has added itself, so none of them is called in the next
    // test.
    ~CCharRun() { g_charHooks = {}; }

    // What a server sends before the game view opens, up to the control.
    void Enter() {
        // The own agent is named first, then its professions and skills, and control comes last,
        // when the agent already exists. A test that wants another order sends the messages
        // itself.
        Receive(Player());
        Receive(CharMsgOwn{.agentId = AGENT, .chapter = 1});
        Receive(Professions(AGENT, 1, 3));
        Receive(CharMsgSkillBar{
            .agentId = AGENT, .skillCount = 8, .skills = {1, 2, 0, 9}, .copyCount = 8, .copies = {0, 1, 0, 0}});
        Receive(Agent(AGENT, CHAR_CLASS_PLAYER + PLAYER, "blue"));
        Receive(CharMsgControl{.agentId = AGENT});
        Forget();
    }
    void Forget() {
        TakeUiMsgs();
        TakeSentIds();
        s_view.clear();
    }

    static CharMsgPlayer Player() {
        CharMsgPlayer msg{.player = PLAYER, .appearance = 0x100000, .primary = 1, .secondary = 3, .groupCount = 1};
        StrCopy(msg.name, u"Anna", arrsize(msg.name));
        return msg;
    }
    static CharMsgProfessions Professions(u32 agentId, u32 primary, u32 secondary) {
        // The attributes come in rows of five, so 10 values are two attributes. Each row starts
        // with the id, the points and the effective value and ends with the cost of raising:
        // attribute 0 has 4 points, counts as 5 and costs 6 to raise.
        return {.agentId = agentId,
                .primary = primary,
                .secondary = secondary,
                .bits = 0xA,
                .pointsFree = 10,
                .pointsTotal = 30,
                .attribCount = 10,
                .attribs = {0, 4, 5, 4, 6, 1, 0, 0, CHAR_ATTRIB_NO_RAISE, CHAR_ATTRIB_NO_RAISE}};
    }
    static AgentMsgCreate Agent(u32 agentId, u32 classId, const char* team) {
        AgentMsgCreate msg{.agentId = agentId, .data = classId, .definition = QZ_AGENTDEF_CHAR, .point = {1000, 1000}};
        msg.speed = 280;
        msg.speedFactor = 1;
        // Copies as many bytes as the token has, so the team name must be at least that long.
        std::memcpy(&msg.teamToken, team, sizeof msg.teamToken);
        return msg;
    }
};
