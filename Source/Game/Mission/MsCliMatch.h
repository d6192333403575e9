#pragma once
#include "Base/Array.h"
#include "Base/Coord.h"
#include "Game/Guild/GuildTabard.h"

// What goes on in a game map: the parties that play there, how far things are, and the score.

// ---- Parties ----
// Known by the numbers of the party module, from 1 on; parties of one team have the same token.
void MissionCliGetTeamTokens(TArray<u32>* tokens);  // appends each token once
u32 MissionCliGetTeamCount();                       // only in a game map
u32 MissionCliFindTeamParty(u32 teamToken, u32 n);  // the n-th from 0 on; 0: there is none
u32 MissionCliGetPartyCount();
const char16_t* MissionCliGetPartyName(u32 party);  // coded text
u32 MissionCliGetPartyColor(u32 party);             // team colour, 0 none
const GuildTabard* MissionCliGetPartyTabard(u32 party);
u32 MissionCliGetPartyRank(u32 party);  // of the account or guild behind it
u32 MissionCliGetPartyRating(u32 party);
i32 MissionCliGetPartyRegion(u32 party);  // TERRITORIES for none

// ---- Progress ----
struct MissionProgress {
    u32 word = 0;
    const char16_t* content = nullptr;  // coded texts, or null
    const char16_t* tooltip = nullptr;
    u32 colorId = 0;
    f32 rate = 0;   // a second
    f32 value = 0;  // 0 to 1
    GrColor colorA = 0, colorB = 0;
};
bool MissionCliGetProgress(u32 progressId, MissionProgress* progress);

// ---- Score boxes ----
constexpr u32 MISSION_SCORE_BOXES = 6;
enum EMissionScoreBox : u32 {
    MISSION_SCORE_LARGE = 0x1,  // its value
    MISSION_SCORE_TIMER = 0x2,
    MISSION_SCORE_FRAMED = 0x4,
};
struct MissionScoreBox {
    u32 flags;
    const char16_t* label;  // coded texts
    GrColor labelColor;
    const char16_t* value;
    GrColor valueColor;
    u32 icon;  // 18 none
    u32 teamColorId;
};
struct UiMsgScoreBoxSet {
    u32 boxId;
    MissionScoreBox box;
};
u32 MissionCliGetScoreTimer(u32 boxId);  // milliseconds: since its start or, with a limit, up to its end

// ---- Records of further messages; texts are coded ----
struct UiMsgClock {
    u32 tooltipStyle;
    u32 word;
    const char16_t* text;
    u32 hasNoClock;
};
struct UiMsgRedirect {
    const char16_t* text;  // empty removes it
    u32 word;
    u32 tournamentId;
    u32 seconds;
    u32 flags;  // 1 join button, 2 cancel button, 4 tournament button
};
