#include "Game/Char/CharCliTitle.h"

#include <algorithm>

#include "Game/Char/CharAskWire.h"
#include "Game/Char/CharInternal.h"
#include "Game/Char/CharWire.h"
#include "Net/Msg/MsgChannel.h"
#include "Net/NetGame.h"
#include "Text/TextApi.h"

constexpr u32 MAX_SLICES = 4096;
constexpr u32 TITLE_IN_TENTHS = 1;  // flag: points are shown with one decimal

// ---- Titles ----

i32 CharCliTitleEnum(u32* index) {
    while (*index < TITLES) {
        const u32 title = (*index)++;
        if (CharCliHasTitle(title)) return static_cast<i32>(title);
    }
    return -1;
}

const CharTitle* CharCliGetTitle(u32 title) {
    ASSERT(title < TITLES);
    return &CharGetState().titles.titles[title];
}

bool CharCliHasTitle(u32 title) {
    return CharCliGetTitle(title)->points;
}

const CharTitleTier* CharCliGetTitleTier(u32 tier) {
    static const CharTitleTier s_none{0, 0, CharGetText({})};
    const auto& tiers = CharGetState().titles.tiers;
    return tier < tiers.size() && tiers[tier] ? &tiers[tier]->data : &s_none;
}

const char16_t* CharCliTitleTierGetName(u32 tier, u32 sex, bool withPoints) {
    const CharTitleTier& data = *CharCliGetTitleTier(tier);
    const char16_t* const name = TextConcatId(data.name, sex ? TEXT_FEMALE : TEXT_MALE);
    if (!withPoints) return name;
    return TextEncodeIdArgs(TEXT_TITLE_WITH_POINTS,
                            {{TEXT_CODED1, name}, {TEXT_CODED2, CharCliTitleFormatPoints(data.flags, data.points)}});
}

const char16_t* CharCliTitleGetBarTemplate(u32 title) {
    return TextEncodeId(CharCliGetTitle(title)->barTemplate);
}

const char16_t* CharCliTitleGetTipTemplate(u32 title) {
    return TextEncodeId(CharCliGetTitle(title)->tipTemplate);
}

const char16_t* CharCliTitleFormatPoints(u32 flags, u32 points) {
    constexpr u32 TEXT_TENTHS = 33145;
    if (flags & TITLE_IN_TENTHS) {
        return TextEncodeIdArgs(TEXT_TENTHS, {{TEXT_NUM1, points / 10}, {TEXT_NUM2, points % 10}});
    }
    return TextEncodeIdArgs(TEXT_NUMBER, {{TEXT_NUM1, points}});
}

void CharCliSetDisplayedTitle(u32 title) {
    GcSendMessage(CharAskTitle{.title = title});
}

void CharCliClearDisplayedTitle() {
    GcSendMessage(CharAskNoTitle{});
}

// ---- Scores ----

u32 CharCliScoreEnum(u32* index) {
    const TArray<u32>& scores = CharGetState().titles.scores;
    while (++*index < scores.Count()) {
        if (scores[*index]) return *index;
    }
    return 0;
}

u32 CharCliScoreEnumTeam(u32* index) {
    const auto& teams = CharGetState().titles.teamScores;
    while (++*index < teams.size()) {
        if (!teams[*index].IsEmpty()) return *index;
    }
    return 0;
}

void CharCliScoreGetSeries(u32 team, u32 type, TArray<u32>* values) {
    ASSERT(type < CHAR_SCORES_TEAM);
    const auto& teams = CharGetState().titles.teamScores;
    if (team >= teams.size()) return;
    for (u32 i = type; i < teams[team].Count(); i += CHAR_SCORES_TEAM)
        values->Add(std::min(teams[team][i], 255u));
}

// ---- What the server says ----

static void OnTitle(const CharMsgTitle& msg) {
    CharGetState().titles.titles[msg.title] = {msg.flags,       msg.points,         msg.tier,      msg.tierPoints,
                                               msg.nextTier,    msg.nextTierPoints, msg.maxPoints, msg.firstTier,
                                               msg.barTemplate, msg.tipTemplate};
    FrameBroadcastMsg(UI_MSG_TITLE_CHANGED, msg.title);
}

static void OnTitleTier(const CharMsgTitleTier& msg) {
    auto& tiers = CharGetState().titles.tiers;
    if (msg.tier >= tiers.size()) tiers.resize(msg.tier + 1);
    if (!tiers[msg.tier]) tiers[msg.tier] = std::make_unique<CharTitles::CTier>();
    CharTitles::CTier& tier = *tiers[msg.tier];
    tier.name = msg.name;
    tier.data = {msg.flags, msg.points, CharGetText(tier.name)};
}

static void OnScores(const CharMsgScores& msg) {
    CharGetState().titles.scores.Assign(msg.scores, msg.scoreCount);
}

static void OnScoreHistory(const CharMsgScoreHistory& msg) {
    if (msg.scoreCount % CHAR_SCORES_TEAM) return (void)CharRefuse("scores of team", msg.team);
    auto& teams = CharGetState().titles.teamScores;
    if (msg.team >= teams.size()) teams.resize(msg.team + 1);
    TArray<u32>& scores = teams[msg.team];
    if (!msg.isNext) scores.Truncate(0);
    if (scores.Count() + msg.scoreCount > MAX_SLICES * CHAR_SCORES_TEAM) {
        return (void)CharRefuse("scores of team", msg.team);
    }
    scores.Append(msg.scores, msg.scoreCount);
    if (msg.isNext)
        CharPost(UI_MSG_SCORES_GREW, scores.Count() / CHAR_SCORES_TEAM);
    else
        FrameBroadcastMsg(UI_MSG_SCORES_SET);
}

static void OnScoreSummary(const CharMsgScoreSummary& msg) {
    const UiMsgScoreSummary summary{msg.leftColor, GameShowText(msg.left), msg.rightColor, GameShowText(msg.right)};
    FrameBroadcastMsg(UI_MSG_SCORE_SUMMARY, &summary);
}

static const CMsgModule s_messages(MSG_CHANNEL_GAME, {MsgSend<CharAskTitle>(), MsgSend<CharAskNoTitle>()},
                                   {MsgReceive<OnTitle>(), MsgReceive<OnTitleTier>(), MsgReceive<OnScores>(),
                                    MsgReceive<OnScoreHistory>(), MsgReceive<OnScoreSummary>()});
