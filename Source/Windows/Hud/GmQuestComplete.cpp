/*
 * Reacts to completion messages by playing a trophy model and fading in notes and rewards, which
 * also go to the chat in part. The handler table leads each message through ShowAfter to Show,
 * which picks the model and fills the two text children. Timers do the rest: one frees the model
 * when its sequence is over, one for each text fades it out, and a repeating one destroys the
 * frame once neither model nor child is left. A further message may come at any time, so the code
 * that shows something first clears what stood in its place, along with its timer.
 */
#include "Windows/Hud/GmQuestComplete.h"

#include <utility>

#include "Frame/Controls/CtlTextMl.h"
#include "Game/Char/CharUiMsg.h"
#include "Game/Chat/CommCli.h"
#include "Game/Mission/MsCli.h"
#include "Game/Party/PartyCli.h"
#include "Game/UiMsg.h"
#include "Graphics/GrDevice.h"
#include "Graphics/GrLight.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTransform.h"
#include "Model/MdlApi.h"
#include "Settings/Pref.h"
#include "Text/ConstFile.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlTip.h"
#include "Ui/Core/UiCtl.h"
#include "Windows/Core/GmCinematicEffects.h"

namespace {

// Bits of both masks of a mission message: its result and what was gained.
enum ECompletionFlag : u32 { COMPLETION_FLAG_PRIMARY = 0x1, COMPLETION_FLAG_SECONDARY = 0x2 };

// ---- Trophies ----

struct Trophy {
    u32 file = 0;  // 0: none
    u32 sequence = 0;
};
constexpr u32 FILE_HARD_MODE = 293044;
constexpr u32 SEQUENCE_PRIMARY = 0xEED59343, SEQUENCE_SECONDARY = 0xEFFC3528, SEQUENCE_BOTH = 0x36375250;

// Medals count from 1. Zero or a value from CHAR_MISSION_MEDALS on gives an empty trophy, which
// shows no model.
Trophy GetMedal(u32 medal) {
    if (!medal || medal >= CHAR_MISSION_MEDALS) return {};
    const bool isHard = PartyCliGetMode();
    // Indexed by medal - 1, so medal 2 plays SEQUENCE_BOTH. CHAR_MISSION_MEDALS must not exceed 4
    // while there are three entries.
    const u32 sequences[] = {isHard ? SEQUENCE_PRIMARY : 0x31E4DA33, SEQUENCE_BOTH, 0x3000A470};
    return {isHard ? FILE_HARD_MODE : MissionCliGetMapWorld() == 2 ? 175190 : 229493, sequences[medal - 1]};
}

// In hard mode the trophy goes by the union of both masks: completed 0x1 with gained 0x2 plays
// SEQUENCE_BOTH. Otherwise it goes by what was gained, and the older mask decides whether the new
// part joins one already there: completed 0x2 with gained 0x1 plays PRIMARY_JOINS. With nothing
// gained there is then no trophy.
Trophy GetMissionTrophy(u32 completed, u32 gained) {
    const bool hasPrimary = (completed | gained) & COMPLETION_FLAG_PRIMARY;
    const bool hasSecondary = (completed | gained) & COMPLETION_FLAG_SECONDARY;
    if (PartyCliGetMode())
        return {FILE_HARD_MODE, !hasSecondary ? SEQUENCE_PRIMARY : hasPrimary ? SEQUENCE_BOTH : SEQUENCE_SECONDARY};
    constexpr u32 FILE = 9179, PRIMARY_JOINS = 0xCB8A2E7F, SECONDARY_JOINS = 0xB23844D1;
    if (gained & COMPLETION_FLAG_PRIMARY)
        return {FILE, completed & COMPLETION_FLAG_SECONDARY ? PRIMARY_JOINS : SEQUENCE_PRIMARY};
    // The primary bit can come only from the completed mask here, as a gained one has returned
    // above.
    if (gained & COMPLETION_FLAG_SECONDARY) return {FILE, hasPrimary ? SECONDARY_JOINS : SEQUENCE_SECONDARY};
    return {};
}

Trophy GetTrophy(u32 msgId, const UiMsgComplete& complete) {
    constexpr u32 SEQUENCE_QUEST = 0x35E6AE29;
    switch (msgId) {
        case UI_MSG_QUEST_COMPLETE:
            return {301094, SEQUENCE_QUEST};
        case UI_MSG_QUEST_COMPLETE_REWARD:
            return {301107, SEQUENCE_QUEST};
        case UI_MSG_QUEST_COMPLETE_MISSION_MEDAL:
            return GetMedal(complete.result);
        case UI_MSG_QUEST_COMPLETE_MISSION_NON_MEDAL:
            return GetMissionTrophy(complete.result, complete.gained);
    }
    // Reached by UI_MSG_QUEST_COMPLETE_OBJECTIVES, the one handled message without a case.
    return {FILE_HARD_MODE, 0xD08981E2};
}

// ---- Rewards: experience, gold and skill points ----

constexpr u32 TEXT_REWARDS = 33631, TEXT_REWARD_LINE = 33630, TEXT_REWARD_CHAT = 33632;

// One argument list serves the window's lines, the chat lines and the simple texts. A map without
// a name is called by the unknown text.
const char16_t* GetRewardText(u32 textId, const CharReward& reward) {
    const u32 mapName = ConstMissionGetData(MissionCliGetMapId()).name;
    return TextEncodeIdArgs(textId, {{TEXT_NUM1, reward.values[0]},
                                     {TEXT_NUM2, reward.values[1]},
                                     {TEXT_NUM3, reward.values[2]},
                                     {TEXT_CODED1, TextEncodeId(ConstCharGetRewardName(reward.kind))},
                                     {TEXT_CODED2, TextEncodeId(mapName == TEXT_NONE ? u32{TEXT_UNKNOWN} : mapName)}});
}

const char16_t* GetSimpleRewardText(const CharReward& reward) {
    constexpr u32 TEXTS[2][2] = {{1237, 64899}, {61802, 61803}};  // by the second and the third value
    // Without a first value there is nothing to tell. Otherwise the values {500, 0, 20} lead to
    // row 0, column 1, which is text 64899.
    if (!reward.values[0]) return TextEncodeId(TEXT_UNKNOWN);
    return GetRewardText(TEXTS[reward.values[1] != 0][reward.values[2] != 0], reward);
}

// Needs at least one reward, as the first is read at once; Show checks the count before. A simple
// reward in first place makes up the whole blurb, and the window and the chat share its text. The
// other kinds get a heading and one line per reward, with a separate wording for the chat.
const char16_t* GetRewardsBlurb(std::span<const CharReward> rewards, bool post) {
    if (rewards[0].kind == CHAR_REWARD_SIMPLE) {
        const char16_t* const blurb = GetSimpleRewardText(rewards[0]);
        if (post) CommCliPostCodedText(COMM_SYSTEM, blurb);
        return blurb;
    }
    const char16_t* blurb = TextEncodeId(TEXT_REWARDS);
    for (const CharReward& reward : rewards) {
        blurb = TextConcatCoded(TextConcatId(blurb, TEXT_LINE_BREAK), GetRewardText(TEXT_REWARD_LINE, reward));
        if (post) CommCliPostCodedText(COMM_SYSTEM, GetRewardText(TEXT_REWARD_CHAT, reward));
    }
    return blurb;
}

// ---- The frame ----

class CQuestComplete : public CUiCtl {
public:
    // Covers a frame that goes away while its sequence is still playing.
    ~CQuestComplete() override { GmQuestCompleteReleaseModel(); }

    // A handler receives the message's data but not its id, so the id is built into the function
    // as a template argument.
    template <u32 MSG>
    void ShowAfter(const UiMsgComplete& complete) {
        Show(MSG, complete);
    }
    void Show(u32 msgId, const UiMsgComplete& complete) {
        GmQuestCompletePlayModel(GetTrophy(msgId, complete));
        // Null and empty notes are treated alike: ShowText then just removes the old ones, and
        // nothing goes to the chat.
        const char16_t* const notes = complete.notes && complete.notes[0] ? complete.notes : nullptr;
        ShowText(QUEST_COMPLETE_NOTES, notes);
        if (notes) CommCliPostCodedText(COMM_SYSTEM, notes);
        if (msgId == UI_MSG_QUEST_COMPLETE_MISSION_NON_MEDAL) {
            constexpr u32 TEXT_PRIMARY = 1235, TEXT_SECONDARY = 1236;
            if (complete.gained & COMPLETION_FLAG_PRIMARY)
                CommCliPostCodedText(COMM_SYSTEM, TextEncodeId(TEXT_PRIMARY));
            if (complete.gained & COMPLETION_FLAG_SECONDARY)
                CommCliPostCodedText(COMM_SYSTEM, TextEncodeId(TEXT_SECONDARY));
        }
        // Without rewards in the message, those of an earlier one stay until their own timer ends.
        // A plain UI_MSG_QUEST_COMPLETE shows its rewards without posting them to the chat.
        if (complete.rewardCount)
            ShowText(QUEST_COMPLETE_REWARDS,
                     GetRewardsBlurb({complete.rewards, complete.rewardCount}, msgId != UI_MSG_QUEST_COMPLETE));
    }

private:
    // The texts take TIMER_TEXT plus their child code, 1 for the notes and 2 for the rewards. A
    // third text would run into TIMER_CLOSE.
    enum ETimer : u32 { TIMER_MODEL, TIMER_TEXT /* + child */, TIMER_CLOSE = 3 };
    static constexpr f32 FADE = 1, TEXT_SECONDS = 7;

    void OnFrameCreate(FrameParam) override {
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        // The frame starts empty, so the first check waits a second to let something be shown.
        FrameSetTimer(m_frameId, TIMER_CLOSE, 1);
    }

    void OnFrameTimer(const FrameMsgTimer& timer) override {
        if (timer.code == TIMER_MODEL)
            GmQuestCompleteReleaseModel();
        else if (timer.code != TIMER_CLOSE)
            FrameFade(Child(static_cast<i32>(timer.code - TIMER_TEXT)), 1, 0, FADE, FRAME_FADE_DESTROY);
        else if (m_model || FrameGetRelative(m_frameId, FRAME_REL_CHILD_FIRST))
            FrameSetTimer(m_frameId, TIMER_CLOSE, 1);
        else
            FrameDestroy(m_frameId);
    }

    void Arrange(CUiRoom& room) override {
        const Rect4f bars = GmCinematicGetBarInsets();
        constexpr f32 LEVEL_HINT = 32;  // which stands where the notes would
        // The cinematic bars cover the edges, so the distances are added to theirs. With a bottom
        // inset of 0 the notes keep 70 units, or 102 with the level hint.
        room.Inset(bars.bottom + 70 + (PrefGetFlag(PREF_FLAG_LEVEL_HINT) ? LEVEL_HINT : 0), FRAME_MARGIN_BOTTOM);
        room.Gap(bars.top + 60);
        room.Place(QUEST_COMPLETE_NOTES, FRAME_MARGIN_BOTTOM | FRAME_MARGIN_CENTER);
        room.Place(QUEST_COMPLETE_REWARDS, FRAME_MARGIN_TOP | FRAME_MARGIN_CENTER);
    }
    void OnFrameMeasure(const FrameMsgMeasure&) override {}

    void OnFrameRender3d(const FrameMsgRender3d& msg) override {
        if (!m_model) return;
        // The field of view is 75 degrees in radians. The up vector below points along negative z.
        constexpr f32 FIELD_OF_VIEW = 1.308997f, FAR_PLANE = 1000;
        FrameSetProjection(m_frameId, FIELD_OF_VIEW, FAR_PLANE, GR_PERSPECTIVE_HEIGHT);
        GrTransformLoadIdentity(GR_TRANSFORM_VIEW);
        GrTransformLookAt(GR_TRANSFORM_VIEW, {0, 250, -35}, {}, {0, 0, -1});
        ModelList models;
        // The model view is pushed and popped so that the trophy's camera doesn't stay behind for
        // other models. ModelAnimate fills the list that is rendered below.
        ModelPushView();
        ModelSetView(GrTransformUnproject(0, 0, false), GrTransformGetPickDirection(0, 0));
        ModelAnimate(m_model, msg.elapsed, &models, 0);
        ModelPopView();
        GrModelsSetFrustum(models.Span());

        // Clears depth but not colour: the trophy is drawn over the picture without being hidden
        // by what was drawn before.
        GrDeviceClear({}, GR_CLEAR_DEPTH, 0);
        // Light and haze are changed for this one render and put back after it, or they would
        // affect what is drawn next.
        GrLightEnable(m_light);
        GrDevicePushHaze({});
        GrDeviceSetHaze({}, 0, 0, 0);
        GrDeviceRender({}, models.Span(), 0);
        GrDevicePopHaze({});
        GrLightDisable(m_light);
    }

    void GmQuestCompletePlayModel(const Trophy& trophy) {
        // The old timer has to go first, or it would release the new model in the middle of its
        // sequence. An empty trophy still clears the old one.
        FrameKillTimer(m_frameId, TIMER_MODEL);
        GmQuestCompleteReleaseModel();
        if (!trophy.file) return;
        m_model = ModelCreate(ConstFileName(trophy.file), {}, MODEL_CREATE_NO_IMPOSTOR | MODEL_CREATE_HIGH_DETAIL);
        ModelPlaySequence(m_model, trophy.sequence, MODEL_PLAY_ONCE);
        constexpr GrRgb WHITE{255, 255, 255};
        m_light = GrLightCreate(GR_LIGHT_DIRECTIONAL, WHITE, 1);
        GrLightSetDirection(m_light, {1, -1, 1}, false);
        GrLightSetColor2(m_light, WHITE, 0.5f);
        // Stays off outside OnFrameRender3d, which turns it on around its own drawing.
        GrLightDisable(m_light);

        u32 count, first;
        ModelFindSequence(m_model, trophy.sequence, &count, &first);
        ModelSeqInfo sequence;
        ModelGetSequenceInfo(m_model, count ? first : 0, &sequence);  // without it the first one plays
        FrameSetTimer(m_frameId, TIMER_MODEL, sequence.duration);
    }

    // Called by the timer, by the destructor and before each new model. The exchange leaves both
    // members empty, which the rendering and the closing check rely on.
    void GmQuestCompleteReleaseModel() {
        HandleCloseSafe(std::exchange(m_model, {}));
        HandleCloseSafe(std::exchange(m_light, {}));
    }

    // The old timer would fade the new text too early, and the old child holds the code that the
    // new one needs, so both go first. The seven seconds count from the start of the fade in: a
    // text is gone after about eight.
    void ShowText(i32 code, const char16_t* text) {
        const u32 timer = TIMER_TEXT + static_cast<u32>(code);
        FrameKillTimer(m_frameId, timer);
        if (const FrameId old = Child(code)) FrameDestroy(old);
        if (!text) return;
        const FrameId id = FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, code, CtlTextMlProc, text);
        FrameSubclass(id, UiCtlTipProc);
        FrameSetMouseFlags(id, 0, FRAME_ALL_FLAGS);
        FrameFade(id, 0, 1, FADE, FRAME_FADE_FROM_SOURCE);
        FrameSetTimer(m_frameId, timer, TEXT_SECONDS);
    }

    HModel m_model;
    HGrLight m_light;

public:
    static constexpr u32 STYLES = FRAME_STYLE_NORMALIZED_INPUT;
    static constexpr UiHandler HANDLERS[] = {
        UiOn<UI_MSG_QUEST_COMPLETE, &CQuestComplete::ShowAfter<UI_MSG_QUEST_COMPLETE>>(),
        UiOn<UI_MSG_QUEST_COMPLETE_REWARD, &CQuestComplete::ShowAfter<UI_MSG_QUEST_COMPLETE_REWARD>>(),
        UiOn<UI_MSG_QUEST_COMPLETE_MISSION_MEDAL, &CQuestComplete::ShowAfter<UI_MSG_QUEST_COMPLETE_MISSION_MEDAL>>(),
        UiOn<UI_MSG_QUEST_COMPLETE_MISSION_NON_MEDAL,
             &CQuestComplete::ShowAfter<UI_MSG_QUEST_COMPLETE_MISSION_NON_MEDAL>>(),
        UiOn<UI_MSG_QUEST_COMPLETE_OBJECTIVES, &CQuestComplete::ShowAfter<UI_MSG_QUEST_COMPLETE_OBJECTIVES>>()};
};

}  // namespace

u32 GmQuestCompleteProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CQuestComplete>(hdr, msg, out);
}
