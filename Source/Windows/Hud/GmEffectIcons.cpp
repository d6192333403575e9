#include <utility>

#include "Base/Str.h"
#include "Base/Time.h"
#include "Frame/Controls/CtlImageList.h"
#include "Frame/Controls/CtlText.h"
#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliAction.h"
#include "Game/Char/CharCliMap.h"
#include "Game/Char/CharCliQuest.h"
#include "Game/Char/CharUiMsg.h"
#include "Settings/Pref.h"
#include "Text/ConstFont.h"
#include "Text/ConstHudFile.h"
#include "Ui/Controls/UiCtlProgress.h"
#include "Ui/Controls/UiCtlTip.h"
#include "Ui/Core/UiIcon.h"
#include "Ui/Core/UiTip.h"
#include "View/AvApi.h"
#include "Windows/Chat/GmChat.h"
#include "Windows/Core/GmWorld.h"
#include "Windows/Hud/GmEffectFloater.h"
#include "Windows/Hud/GmEffectInternal.h"
#include "Windows/Skill/GmCtlSkImage.h"
#include "Windows/Skill/GmCtlSkImageEffect.h"
#include "Windows/Skill/GmTipSkill.h"

namespace {

const char16_t* GetAgentName(u32 agentId) {
    constexpr u32 TEXT_OUT_OF_SIGHT = 704;
    const char16_t* const name = AvGetType(agentId) == AV_TYPE_CHAR ? CharCliAgentGetName(agentId) : nullptr;
    return name && *name ? name : TextEncodeId(TEXT_OUT_OF_SIGHT);
}

// ---- What all icons do: pop in, and keep their tooltip towards the middle of the screen ----

class CGmEffectIcon : public CUiCtl {
protected:
    enum EChild : i32 { CHILD_FLOATER, CHILD_IMAGE, CHILD_BAR, CHILD_TEXT };

    virtual void OnIconCreate(const GmEffectIconCreate& create) = 0;  // makes CHILD_IMAGE
    virtual void OnClick(bool isDouble) = 0;
    virtual void SetTip() const = 0;
    virtual GmSkIconModel CopyPicture() const {
        GmSkIconModel picture;
        Send(CHILD_IMAGE, GM_CTL_SKILL_IMAGE_MSG_GET_ICON_MODEL, {}, &picture);
        return picture;
    }
    virtual void ShowParts(bool areShown) const { FrameShow(Child(CHILD_IMAGE), areShown); }

    void CreateSkillImage(u32 skillId, u32 styles) const {
        const FrameId imageId = UiCreatePassive(m_frameId, FRAME_STYLE_FILL | styles, CHILD_IMAGE, GmCtlSkImageProc);
        FrameSendMsg(imageId, GM_CTL_SKILL_IMAGE_MSG_SET_SKILL, skillId);
    }

    void UpdateTip() const {
        if (PrefGetFlag(PREF_FLAG_HIDE_EFFECT_TIPS)) return FrameClearTip(m_frameId);
        SetTip();
        const auto side = [](bool isRight) { return isRight ? FRAME_TIP_RIGHT : FRAME_TIP_LEFT; };
        const auto end = [](bool isTop) { return isTop ? FRAME_TIP_TOP : FRAME_TIP_BOTTOM; };
        const auto [isRight, isUpper, isTall] = m_placement;
        FrameSetTipPlacement(m_frameId, side(isRight != isTall) | end(isUpper == isTall), side(isRight) | end(isUpper),
                             {});
    }

    void GmEffectAddPopIn() const {
        constexpr i32 LAYER = 3;
        if (Child(CHILD_FLOATER)) return;
        const f32 peak = FrameTestStyles(m_frameId, EFFECT_ICON_STYLE_CALM) ? 1.6f : 4;
        const FloaterKey<f32> opacity[] = {{0, FLOATER_HOLD, 0}, {0.2f, FLOATER_EASE_OUT, 1}};
        const FloaterKey<Coord2f> offset[] = {{0, FLOATER_HOLD, {0.5f, 0.5f}}};
        const FloaterKey<f32> scale[] = {
            {0, FLOATER_HOLD, 0.25f}, {0.2f, FLOATER_EASE_OUT, peak}, {0.3f, FLOATER_EASE_IN, 1}};
        const GmSkIconModel picture = CopyPicture();
        const GmEffectFloaterCreate create{picture.model, picture.rect, {1, 1}, opacity, offset, scale};
        UiCreatePassive(m_frameId, FRAME_STYLE_FILL | GM_FLOATER_STYLE_RELATIVE, CHILD_FLOATER, GmEffectFloaterProc,
                        &create, LAYER);
        HandleClose(picture.model);
        ShowParts(false);
    }

    u32 m_agentId = 0;

private:
    void OnFrameCreate(FrameParam createParam) final {
        ASSERT(createParam);
        const auto& create = *createParam.As<const GmEffectIconCreate>();
        m_agentId = create.agentId;
        ASSERT(m_agentId);
        OnIconCreate(create);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) final {
        if (notify.childCode != CHILD_FLOATER || notify.notifyId != GM_FLOATER_NOTIFY_DONE) return;
        FrameDestroy(notify.frameId);
        ShowParts(true);
    }
    void OnFrameMouseDown(const FrameMsgMouse& mouse) final {
        if (UiIsClick(mouse)) OnClick(UiIsDoubleClick(mouse));
    }

    void SetPlacement(const HudPlacement& placement) {
        m_placement = placement;
        UpdateTip();
    }
    void OnPref(const UiMsgPref& change) const {
        if (change.pref == PREF_FLAG_HIDE_EFFECT_TIPS) UpdateTip();
    }

    HudPlacement m_placement;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<EFFECT_ICON_MSG_POP_IN, &CGmEffectIcon::GmEffectAddPopIn>(),
                                             UiOn<EFFECT_ICON_MSG_SET_PLACEMENT, &CGmEffectIcon::SetPlacement>(),
                                             UiOn<UI_MSG_PREF_FLAG_CHANGED, &CGmEffectIcon::OnPref>()};
};

// ---- All effects of one skill ----

class CGmEffectSkillIcon : public CGmEffectIcon {
    static constexpr u32 LEVEL_KEY_STEP = 100;  // keys above it only rank higher
    static constexpr u32 SKILL_WITH_OWN_CALLOUT = 2854;
    static constexpr f32 DIM = 0.25f;

    struct Entry {
        const CharEffect* identity;
        u32 effectId;
        u32 sourceAgent;
        u32 levelKey;
    };

    void OnIconCreate(const GmEffectIconCreate& create) override {
        m_skillId = create.skillId;
        ASSERT(m_skillId);
        CreateSkillImage(m_skillId, GM_CTL_SKILL_IMAGE_STYLE_TYPED_FRAME);
    }
    void SetTip() const override {
        GmTipSkillSet(m_frameId, {.skillId = m_skillId, .powerType = TIP_SKILL_POWER_LEVEL, .level = m_level});
    }
    void OnClick(bool isDouble) override {
        if (GmChatIsCalloutKeyDown()) {
            if (m_skillId == SKILL_WITH_OWN_CALLOUT)
                CharCliSendCallout(CHAR_CALLOUT_SKILL_2854, m_agentId);
            else
                CharCliSendEffectCallout(m_agentId, m_skillId);
        }
        UiMsgGameSelect select{UiMsgGameSelect::FLAG_DUE_TO_CLICK | UiMsgGameSelect::FLAG_NO_INTERACT, 0};
        if (isDouble) select.flags |= UiMsgGameSelect::FLAG_DBL_CLICK;
        for (const Entry& entry : m_entries)
            if (AvValidate(entry.sourceAgent)) select.id = entry.sourceAgent;
        if (select.id) FrameBroadcastMsg(UI_MSG_GAME_SELECT, &select);
    }

    // Blinks faster and faster towards its end, and stays dim after it.
    void OnFrameUpdate(const FrameMsgUpdate& update) override {
        const FrameId imageId = Child(CHILD_IMAGE);
        m_elapsed += update.elapsed;
        if (m_elapsed > m_total) {
            FrameSetOpacity(imageId, DIM);
            Unsubscribe({FRAME_MSG_UPDATE});
        } else if (m_elapsed > m_nextBlink) {
            FrameSetOpacity(imageId, FrameGetOpacity(imageId) <= DIM ? 1 : DIM);
            m_nextBlink += std::clamp((m_total - m_nextBlink) / 8, 0.0625f, 0.333f);
        }
    }

    void AddEffect(const CharEffect& effect) {
        ASSERT(effect.skill == m_skillId);
        const Entry* const place = std::ranges::lower_bound(m_entries, effect.levelKey, {}, &Entry::levelKey);
        m_entries.Insert(static_cast<u32>(place - m_entries.begin()),
                         {&effect, effect.effectId, effect.sourceAgent, effect.levelKey});
        StartTiming(effect.seconds - static_cast<f32>(TimeGetMs() - effect.startMs) / 1000);
        UpdateLevel();
        FrameNotify(m_frameId, EFFECT_ICON_NOTIFY_CHANGED);
    }
    void Renew(const UiMsgEffectRenewed& renewed) {
        Entry* const entry = std::ranges::find(m_entries, renewed.effectId, &Entry::effectId);
        if (entry == m_entries.end()) return;
        entry->sourceAgent = renewed.sourceAgent;
        entry->levelKey = renewed.levelKey;
        std::ranges::stable_sort(m_entries, {}, &Entry::levelKey);
        UpdateLevel();
        StartTiming(renewed.seconds);
        FrameNotify(m_frameId, EFFECT_ICON_NOTIFY_CHANGED);
    }
    void Remove(const CharEffect& effect) {
        const Entry* const entry = std::ranges::find(m_entries, &effect, &Entry::identity);
        if (entry == m_entries.end()) return;
        m_entries.DeleteOrdered(static_cast<u32>(entry - m_entries.begin()));
        if (m_entries.IsEmpty())
            FrameNotify(m_frameId, EFFECT_ICON_NOTIFY_OVER);
        else
            UpdateLevel();
    }
    void UpdateLevel() {
        const u32 key = m_entries.Top()->levelKey;
        const u32 level = key % LEVEL_KEY_STEP;
        if (std::exchange(m_level, level) != level) UpdateTip();
    }
    void StartTiming(f32 seconds) {  // of the effect that lasts longest
        if (seconds <= 0 || seconds <= m_total - m_elapsed) return;
        m_longest = std::max(m_longest, seconds);
        m_elapsed = 0;
        m_total = seconds;
        m_nextBlink = std::max(seconds - std::clamp(seconds / 5, 2.0f, 4.0f), 0.0f);
        const GmSkTime time{seconds, m_longest};
        FrameSetOpacity(Child(CHILD_IMAGE), 1);
        Send(CHILD_IMAGE, GM_CTL_SKILL_IMAGE_MSG_SET_TIMER_BAR, &time);
        Subscribe({FRAME_MSG_UPDATE});
    }

    TArray<Entry> m_entries;  // by rising level key
    u32 m_skillId = 0;
    u32 m_level = 0;
    f32 m_longest = 0;
    f32 m_elapsed = 0;
    f32 m_total = 0;
    f32 m_nextBlink = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<EFFECT_ICON_MSG_ADD_EFFECT, &CGmEffectSkillIcon::AddEffect>(),
                                             UiOn<UI_MSG_EFFECT_RENEWED, &CGmEffectSkillIcon::Renew>(),
                                             UiOn<UI_MSG_EFFECT_REMOVED, &CGmEffectSkillIcon::Remove>(),
                                             UiOnAll(CGmEffectIcon::HANDLERS)};
};

// ---- A skill that is held up ----

class CUpkeepInfo : public CUiCtl {
public:
    static constexpr FrameMsgProc BASE = UiCtlTipProc;

private:
    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 TEXT_HOW_TO_DROP = 1114;
        const auto& upkeep = *createParam.As<const CharUpkeep>();
        AddLine(TextEncodeId(ConstSkillGetData(upkeep.skill).name), 0xFFFFFF80);
        AddLine(GetAgentName(upkeep.targetAgent), 0xFFFFFFFF);
        AddLine(TextEncodeId(TEXT_HOW_TO_DROP), 0xFFFFFFFF);
    }
    void AddLine(const char16_t* codedText, GrColor color) {
        const i32 code = m_lines++;
        CtlTextSetColor(FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, code, CtlTextProc, codedText), &color);
        FrameLayoutAdd(m_frameId, code, FRAME_LAYOUT_LEFT | (code ? FRAME_LAYOUT_BELOW : FRAME_LAYOUT_TOP));
    }

    i32 m_lines = 0;
};

constexpr FrameMsgProc GmUpkeepInfoProc = UiCtlProc<CUpkeepInfo>;

class CGmEffectUpkeepIcon : public CGmEffectIcon {
    void OnIconCreate(const GmEffectIconCreate& create) override {
        m_upkeep = *create.upkeep;
        CreateSkillImage(m_upkeep.skill, 0);
    }
    void OnRemoved(const UiMsgAgentValue& buff) const {
        if (buff.agentId == m_agentId && buff.value == m_upkeep.buffId) FrameNotify(m_frameId, EFFECT_ICON_NOTIFY_OVER);
    }
    void SetTip() const override { FrameSetTip(m_frameId, 0, GmUpkeepInfoProc, &m_upkeep, sizeof m_upkeep); }
    void OnClick(bool isDouble) override {
        if (isDouble) return CharCliDropUpkeep(m_upkeep.buffId);
        if (!AvValidate(m_upkeep.targetAgent)) return;
        AvSetManualTarget(m_upkeep.targetAgent);
        if (GmChatIsCalloutKeyDown()) CharCliSendUpkeepCallout(m_agentId, m_upkeep.buffId);
    }

    CharUpkeep m_upkeep{};

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_UPKEEP_REMOVED, &CGmEffectUpkeepIcon::OnRemoved>(),
                                             UiOnAll(CGmEffectIcon::HANDLERS)};
};

// ---- Icons that show a number ----

struct StateKind {
    u32 callout;
    u32 msgIds[2];  // that tell of a change
    const char16_t* (*getTipText)(u32 agentId);
};

class CStateTip : public ITipContent {
public:
    struct Create : UiTipDynamic {
        const StateKind* kind;
        u32 agentId;
    };
    static ITipContent* Make(const UiTipDynamic* param) { return new CStateTip(*static_cast<const Create*>(param)); }

    const char16_t* GetText() override { return m_of.kind->getTipText(m_of.agentId); }
    bool OnMessage(u32 msgId, FrameParam) override {
        return msgId == m_of.kind->msgIds[0] || msgId == m_of.kind->msgIds[1];
    }
    void GetMessageIds(TArray<u32>* msgIds) override { msgIds->Append(m_of.kind->msgIds); }

private:
    explicit CStateTip(const Create& create) : m_of(create) {}
    Create m_of;
};

template <const StateKind& KIND>
class TStateIcon : public CGmEffectIcon {
public:
    static void Unregister() { HandleClose(std::exchange(sm_imageList, {})); }

protected:
    static void LoadIcons(std::initializer_list<u32> fileIds) {
        sm_imageList = UiIconCreateImageList(static_cast<u32>(fileIds.size()), true);
        for (const u32 fileId : fileIds)
            UiIconSetFromFile(sm_imageList, FrameImageListAllocIndex(sm_imageList), ConstFileName(fileId));
    }

    virtual bool Update() = 0;  // false: there is nothing to show any more

    void OnIconCreate(const GmEffectIconCreate&) override {
        const CtlImageListImage image{sm_imageList, 0};
        FrameCreate(m_frameId, FRAME_STYLE_FILL, CHILD_IMAGE, CtlImageListProc, &image);
        const FrameId textId = UiCreatePassive(
            m_frameId, FRAME_STYLE_FILL | CTLTEXT_STYLE_CENTER | CTLTEXT_STYLE_BOTTOM | CTLTEXT_STYLE_SINGLE_LINE,
            CHILD_TEXT, CtlTextProc, {}, 1);
        if (!FrameTestStyles(m_frameId, EFFECT_ICON_STYLE_CALM)) FrameSetTextStyle(textId, TEXT_STYLE_HEADER_2);
        Update();
    }
    void OnNumber(const u32& agentId) {
        if (agentId == m_agentId)
            FrameNotify(m_frameId, Update() ? EFFECT_ICON_NOTIFY_CHANGED : EFFECT_ICON_NOTIFY_OVER);
    }
    void SetTip() const override {
        const CStateTip::Create tip{{CStateTip::Make}, &KIND, m_agentId};
        FrameSetTip(m_frameId, UI_TIP_STYLE_NARROW, UiTipDynamicProc, &tip, sizeof tip);
    }
    void OnClick(bool) override {
        if (GmChatIsCalloutKeyDown()) CharCliSendCallout(KIND.callout, m_agentId);
    }
    GmSkIconModel CopyPicture() const override {
        constexpr Rect4f UNIT{0, 0, 1, 1};
        Size2f size;
        Coord2f origin;
        const HGrMaterial material =
            FrameImageListGetImage(sm_imageList, CtlImageListGetImageIndex(Child(CHILD_IMAGE)), &size, &origin);
        const HGrModel model = GmSkImageCreateQuadModel(UNIT, material, origin, size);
        HandleClose(material);
        return {model, UNIT};
    }

    static inline HFrameImageList sm_imageList;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<KIND.msgIds[0], &TStateIcon::OnNumber>(),
                                             UiOnAll(CGmEffectIcon::HANDLERS)};
};

const char16_t* GetAgentTipText(u32 agentId, u32 ownText, u32 otherText, u32 number) {
    return TextEncodeIdArgs(agentId == CharCliAgentGetControlled() ? ownText : otherText,
                            {{TEXT_NUM1, number}, {TEXT_CODED1, GetAgentName(agentId)}});
}

const char16_t* GmEffectCounterTipText(u32 agentId) {
    constexpr u32 TEXT_OWN = 50499, TEXT_OTHER = 50498;
    return GetAgentTipText(agentId, TEXT_OWN, TEXT_OTHER, CharCliGetAgentCounter(agentId));
}
constexpr StateKind COUNTER{
    CHAR_CALLOUT_COUNTER, {UI_MSG_AGENT_COUNTER_CHANGED, UI_MSG_AGENT_COUNTER_CHANGED}, GmEffectCounterTipText};

class CGmEffectCounterIcon : public TStateIcon<COUNTER> {
public:
    static void Register() { LoadIcons({FILE_EFFECT_COUNTER}); }

private:
    bool Update() override {
        const u32 counter = CharCliGetAgentCounter(m_agentId);
        CtlTextSetCodedText(Child(CHILD_TEXT), HudNumberText(counter));
        return counter;
    }
};

const char16_t* GmEffectPercentTipText(u32 agentId) {
    constexpr u32 TEXT_OWN_BOOST = 50501, TEXT_OTHER_BOOST = 50500, TEXT_OWN_LOSS = 50503, TEXT_OTHER_LOSS = 50502;
    const u32 percent = CharCliGetAgentPercent(agentId);
    return percent > EFFECT_PERCENT_NONE
               ? GetAgentTipText(agentId, TEXT_OWN_BOOST, TEXT_OTHER_BOOST, percent - EFFECT_PERCENT_NONE)
               : GetAgentTipText(agentId, TEXT_OWN_LOSS, TEXT_OTHER_LOSS, EFFECT_PERCENT_NONE - percent);
}
constexpr StateKind PERCENT{
    CHAR_CALLOUT_PERCENT, {UI_MSG_AGENT_PERCENT_CHANGED, UI_MSG_AGENT_PERCENT_CHANGED}, GmEffectPercentTipText};

class CGmEffectPercentIcon : public TStateIcon<PERCENT> {
public:
    static void Register() { LoadIcons({FILE_EFFECT_BOOST, FILE_EFFECT_PENALTY}); }

private:
    bool Update() override {
        const i32 change = static_cast<i32>(CharCliGetAgentPercent(m_agentId) - EFFECT_PERCENT_NONE);
        char16_t text[16];
        StrPrintf(text, u"%+i%%", change);
        CtlTextSetText(Child(CHILD_TEXT), text);
        CtlImageListSetImageIndex(Child(CHILD_IMAGE), change < 0);
        return change;
    }
};

// ---- The objectives of the map ----

enum class EMissionState { NOT_COMPLETABLE, OPEN, OPEN_WITH_MEDALS, COMPLETE };

EMissionState GmEffectMissionState() {
    constexpr u32 BEST_MEDAL = CHAR_MISSION_MEDALS - 1;
    const u32 mapId = MissionCliGetMapId(), category = MissionCliGetMapCategory();
    if (category != MISSION_CATEGORY_MISSION && category != MISSION_CATEGORY_MISSION_OUTPOST)
        return EMissionState::NOT_COMPLETABLE;
    if (MissionCliGetMapWorld())  // only the first world has no medals
        return CharCliGetMissionCompletion(mapId) == BEST_MEDAL ? EMissionState::COMPLETE
                                                                : EMissionState::OPEN_WITH_MEDALS;
    const bool isComplete =
        CharCliGetMissionPrimaryBits()->IsSet(mapId) && CharCliGetMissionCompleteBits()->IsSet(mapId);
    return isComplete ? EMissionState::COMPLETE : EMissionState::OPEN;
}

bool GmEffectObjectivesDone() {
    if (MissionCliGetMapFlags() & MISSION_COUNTS_OBJECTIVES) return !CharCliGetObjectiveCount();
    const EMissionState state = GmEffectMissionState();
    return state == EMissionState::NOT_COMPLETABLE || state == EMissionState::COMPLETE;
}

const char16_t* GmEffectObjectivesTipText(u32) {
    constexpr u32 TEXT_SOME_LEFT = 64880, TEXT_NONE_LEFT = 64879;
    constexpr u32 STATE_TEXTS[] = {64878, 64877, 64876, 64875};
    if (!(MissionCliGetMapFlags() & MISSION_COUNTS_OBJECTIVES))
        return TextEncodeId(STATE_TEXTS[static_cast<u32>(GmEffectMissionState())]);
    return TextEncodeIdArgs(CharCliGetObjectiveCount() ? TEXT_SOME_LEFT : TEXT_NONE_LEFT,
                            {{TEXT_NUM1, CharCliGetObjectiveValue()}});
}
constexpr StateKind OBJECTIVES{CHAR_CALLOUT_OBJECTIVES,
                               {UI_MSG_OBJECTIVE_VALUES_CHANGED, UI_MSG_QUEST_COMPLETE_OBJECTIVES},
                               GmEffectObjectivesTipText};

class CGmEffectObjectivesIcon : public TStateIcon<OBJECTIVES> {
public:
    static void Register() { sm_imageList = UiCutImages(FILE_EFFECT_OBJECTIVES, {128, 64}, {56, 56}, 2); }

private:
    void OnIconCreate(const GmEffectIconCreate&) override {
        constexpr GrColor WHITE = 0xFFFFFFFF;
        const CtlImageListImage image{sm_imageList, 0};
        FrameCreate(m_frameId, FRAME_STYLE_FILL, CHILD_IMAGE, CtlImageListProc, &image);
        UiCreatePassive(m_frameId, FRAME_STYLE_PARENT_LAYOUT, CHILD_BAR, UiCtlProgressThinProc, {}, 2);
        CtlTextSetColor(UiCreatePassive(m_frameId, FRAME_STYLE_PARENT_LAYOUT, CHILD_TEXT, CtlTextProc, {}, 1), &WHITE);
        Update();
    }
    void SetEffect(const CharEffect& effect) { m_effect = &effect; }
    void OnRemoved(const CharEffect& effect) const {
        if (&effect == m_effect) FrameNotify(m_frameId, EFFECT_ICON_NOTIFY_OVER);
    }
    void OnValues(const UiMsgObjectiveValues& change) {
        Update();
        if (change.count && !change.value) GmEffectAddPopIn();  // a new task
    }
    void OnComplete() { Update(); }
    void OnFrameLayout(const FrameMsgLayout& layout) override {
        constexpr f32 TEXT_END = 0.89f;
        GmCtlSkEffectPlaceBar(Child(CHILD_BAR), layout.size);
        const Size2f text = FrameMeasure(Child(CHILD_TEXT), {});
        FrameSetRect(Child(CHILD_TEXT), {TEXT_END * layout.size.width - text.width, layout.size.height / 8}, text);
    }
    void ShowParts(bool areShown) const override {
        const u32 left = CharCliGetObjectiveCount();
        FrameShow(Child(CHILD_IMAGE), areShown);
        FrameShow(Child(CHILD_BAR), areShown && (left || CharCliGetObjectiveValue()));
        FrameShow(Child(CHILD_TEXT), areShown && left);
    }
    bool Update() override {
        const u32 value = CharCliGetObjectiveValue();
        const bool isDone = GmEffectObjectivesDone();
        const GrColor color = isDone ? 0xFFCCAA00 : 0xFFCC0000;
        const FrameId barId = Child(CHILD_BAR);
        CtlImageListSetImageIndex(Child(CHILD_IMAGE), isDone);
        CtlTextSetCodedText(Child(CHILD_TEXT), HudNumberText(value));
        if (value > CtlProgressGetValue(barId)) FrameSendMsg(barId, UI_PROGRESS_THIN_MSG_FLASH);
        CtlProgressSetMax(barId, std::max({CharCliGetObjectiveCount() + value, value, 1u}));
        CtlProgressSetValue(barId, value);
        FrameSendMsg(barId, UI_PROGRESS_THIN_MSG_SET_COLOR, &color);
        ShowParts(!Child(CHILD_FLOATER));
        return true;
    }

    const CharEffect* m_effect = nullptr;  // that it stands for; only to know it again

public:
    static constexpr UiHandler HANDLERS[] = {
        UiOn<EFFECT_ICON_MSG_ADD_EFFECT, &CGmEffectObjectivesIcon::SetEffect>(),
        UiOn<UI_MSG_EFFECT_REMOVED, &CGmEffectObjectivesIcon::OnRemoved>(),
        UiOn<UI_MSG_OBJECTIVE_VALUES_CHANGED, &CGmEffectObjectivesIcon::OnValues>(),
        UiOn<UI_MSG_QUEST_COMPLETE_OBJECTIVES, &CGmEffectObjectivesIcon::OnComplete>(),
        UiOnAll(CGmEffectIcon::HANDLERS)};
};

}  // namespace

u32 GmEffectSkillIconProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGmEffectSkillIcon>(hdr, msg, out);
}

u32 GmEffectUpkeepIconProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGmEffectUpkeepIcon>(hdr, msg, out);
}

u32 GmEffectObjectivesIconProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGmEffectObjectivesIcon>(hdr, msg, out);
}

u32 GmEffectCounterIconProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGmEffectCounterIcon>(hdr, msg, out);
}

u32 GmEffectPercentIconProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGmEffectPercentIcon>(hdr, msg, out);
}
