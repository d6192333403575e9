#pragma once
#include <optional>
#include <string>
#include <vector>

#include "Game/Char/CharCliQuest.h"
#include "Game/Char/CharUiMsg.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiCtl.h"

// What the quest log's frames and the tracker share. They keep no quest data: a tag names an entry.

enum EQuestType : u32 {
    QUEST_TYPE_CHALLENGE,  // a quest
    QUEST_TYPE_MISSION,    // all objectives of the current one
    QUEST_TYPE_NONE,
};
struct QuestTag {
    EQuestType questType = QUEST_TYPE_NONE;
    u32 challengeCode = ~0u;  // the quest

    bool IsQuest() const { return questType == QUEST_TYPE_CHALLENGE; }
    bool operator==(const QuestTag&) const = default;
};
constexpr QuestTag QUEST_TAG_MISSION{QUEST_TYPE_MISSION};

// ---- Data; texts are coded, and null when they are missing ----
std::optional<CharQuestInfo> QuestFindInfo(u32 quest);  // none when it has left the log
u32 QuestGetFlags(const QuestTag& tag);                 // 0 unless it is a quest in the log
std::optional<CharQuestDetails> QuestFindDetails(u32 quest);
bool QuestHasObjectives();
CharObjective QuestGetObjective(u32 objectiveId);
const char16_t* QuestGetMapName(u32 mapId);
inline const char16_t* QuestTextOrEmpty(const char16_t* codedText) {
    return codedText ? codedText : TextEncodeId(TEXT_EMPTY);
}

struct QuestTask {
    std::u16string text;
    bool isCompleted;
    bool operator==(const QuestTask&) const = default;
};
std::vector<QuestTask> QuestSplitSteps(
    const char16_t* decodedTasks);  // "{s}" begins an open one, "{sc}" one that is done

// ---- The list: groups of entries, of which one is selected. No create parameter ----
u32 QuestListProc(const FrameHdr* hdr, const void* msg, void* out);
enum EQuestListMsg : u32 {  // each with a QuestTag
    QUEST_LIST_MSG_ADD = FRAME_MSG_EX,
    QUEST_LIST_MSG_GET_SELECTION,  // out
    QUEST_LIST_MSG_REMOVE,
    QUEST_LIST_MSG_SELECT,
};
enum EQuestListNotify : u32 {  // param: QuestTag
    QUEST_LIST_NOTIFY_DESELECT = FRAME_NOTIFY_EX,
    QUEST_LIST_NOTIFY_SELECT,
};

// ---- The pages; the create parameter is a QuestTag ----
u32 QuestPageProc(const FrameHdr* hdr, const void* msg, void* out);
u32 QuestMissionPageProc(const FrameHdr* hdr, const void* msg, void* out);
constexpr u32 QUEST_PAGE_MSG_GET_TAG = FRAME_MSG_EX;  // out QuestTag
