#include "Windows/Quest/QuestInternal.h"

#include "Base/Str.h"
#include "Base/TokenTable.h"
#include "Text/ConstMission.h"

static const char16_t* NullIfEmpty(const char16_t* codedText) {
    return StrCmp(codedText, TextEncodeId(TEXT_EMPTY)) ? codedText : nullptr;
}

std::optional<CharQuestInfo> QuestFindInfo(u32 quest) {
    u32 index = 0;
    for (i32 each; (each = CharCliQuestEnum(&index)) != QUEST_NONE;) {
        if (static_cast<u32>(each) != quest) continue;
        CharQuestInfo info;
        CharCliQuestGetInfo(quest, &info);
        return CharQuestInfo{NullIfEmpty(info.category), NullIfEmpty(info.name), info.flags};
    }
    return {};
}

u32 QuestGetFlags(const QuestTag& tag) {
    const auto info = tag.IsQuest() ? QuestFindInfo(tag.challengeCode) : std::nullopt;
    return info ? info->flags : 0;
}

std::optional<CharQuestDetails> QuestFindDetails(u32 quest) {
    CharQuestDetails details;
    if (!QuestFindInfo(quest) || !CharCliQuestGetDetails(quest, &details)) return {};
    return CharQuestDetails{NullIfEmpty(details.description), NullIfEmpty(details.tasks), NullIfEmpty(details.location),
                            details.mapId};
}

bool QuestHasObjectives() {
    u32 index = 0;
    return CharCliObjectiveEnum(&index) != QUEST_NONE;
}

CharObjective QuestGetObjective(u32 objectiveId) {
    CharObjective objective;
    CharCliObjectiveGet(objectiveId, &objective);
    return objective;
}

const char16_t* QuestGetMapName(u32 mapId) {
    const u32 name = mapId < MISSIONS ? ConstMissionGetData(mapId).name : TEXT_NONE;
    return name != TEXT_NONE ? TextEncodeId(name) : nullptr;
}

std::vector<QuestTask> QuestSplitSteps(const char16_t* cursor) {
    enum EToken : i32 { TOKEN_OPEN, TOKEN_COMPLETED };
    static constexpr CTokenTable::Token TOKENS[] = {{u"{s}", TOKEN_OPEN}, {u"{sc}", TOKEN_COMPLETED}};
    const CTokenTable tokens(TOKENS);

    std::vector<QuestTask> steps;
    while (*cursor) {
        i32 token;
        const bool isCompleted = tokens.ParseToken(&cursor, &token) && token == TOKEN_COMPLETED;
        const std::u16string_view rest = cursor;
        if (rest.empty()) break;
        steps.push_back({std::u16string(rest.substr(0, rest.find(u'{', 1))), isCompleted});
        cursor += steps.back().text.size();
    }
    return steps;
}
