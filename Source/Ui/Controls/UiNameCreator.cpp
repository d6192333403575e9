#include "Ui/Controls/UiNameCreator.h"

#include <utility>

#include "Base/Str.h"
#include "Frame/Controls/CtlDropList.h"
#include "Frame/Controls/CtlImageList.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Net/GmName.h"
#include "Net/NetLogin.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlDropList.h"
#include "Ui/Controls/UiCtlEdit.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiCtl.h"

namespace {

constexpr u32 NAME_CHARS = 33;  // with the terminator; more is never valid

// ---- Rules ----

constexpr u32 RULE_CHECKS = 6;
enum ERulesCheck : u32 {
    CHECK_MAX_LENGTH = 0,
    CHECK_MIN_LENGTH = 1,
    CHECK_SCRIPT = 2,
    CHECK_MIX = 3,
    CHECK_LATIN = 4,
    CHECK_PLAIN = 5,
};
struct Rule {
    u32 ruleFlags;
    u32 rulesCheck;
};
constexpr Rule s_rules[RULE_CHECKS] = {
    // in the order in which they are listed
    {NAME_RULE_MAX_LENGTH, CHECK_MAX_LENGTH},
    {NAME_RULE_MIN_LENGTH, CHECK_MIN_LENGTH},
    {0x04, CHECK_MIX},
    {0x08, CHECK_LATIN},
    {0x40, CHECK_PLAIN},
    {NAME_RULE_SCRIPT | NAME_RULE_FORM, CHECK_SCRIPT},
};

u32 GetRuleFlags(u32 creatorType, u32 nameMode) {
    return creatorType == NAME_CREATOR_GUILD_TAG ? NameGetTagRuleFlags() : NameGetRuleFlags(nameMode);
}

void GetLengthLimits(u32 creatorType, u32 nameMode, u32* minimum, u32* maximum) {
    if (creatorType == NAME_CREATOR_CHARACTER) return NameGetLengthLimits(nameMode, minimum, maximum);
    if (creatorType == NAME_CREATOR_GUILD) return NameGetGuildLengthLimits(nameMode, minimum, maximum);
    NameGetTagLengthLimits(nameMode, minimum, maximum);
}

// ---- One rule, with a sign that tells whether the name follows it ----

constexpr u32 IMAGE_PASSED = 1, IMAGE_FAILED = 3;

struct RuleCreate {
    u32 rulesCheck;
    u32 creatorType;
};
enum ERuleMsg : u32 {
    RULE_MSG_SET_MODE = FRAME_MSG_EX,  // value
    RULE_MSG_SET_PASSED,               // value
};

class CUiNameRule : public CUiCtl {
    enum EChild : i32 { CHILD_ICON = 0, CHILD_TEXT = 1 };

    void OnFrameCreate(FrameParam createParam) override {
        const auto& create = *createParam.As<const RuleCreate>();
        m_creatorType = create.creatorType;
        m_rulesCheck = create.rulesCheck;
        ASSERT(m_creatorType < NAME_CREATOR_TYPES);
        ASSERT(m_rulesCheck < RULE_CHECKS);
        const CtlImageListImage icon{sm_imageList, IMAGE_FAILED};
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_ICON, CtlImageListProc, &icon);
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | CTLTEXT_STYLE_VCENTER, CHILD_TEXT, CtlTextProc, GetText());
    }
    void Arrange(CUiRoom& room) override {
        room.FitWidth();
        room.Left(CHILD_ICON);
        room.Left(CHILD_TEXT);
    }

    void SetMode(u32 nameMode) {
        ASSERT(nameMode <= NAME_MODES);
        if (std::exchange(m_nameMode, nameMode) != nameMode) ShowText();
    }
    void SetPassed(bool hasPassed) {
        if (std::exchange(m_hasPassed, hasPassed) == hasPassed) return;
        CtlImageListSetImageIndex(Child(CHILD_ICON), hasPassed ? IMAGE_PASSED : IMAGE_FAILED);
        ShowText();
    }
    void ShowText() const { CtlTextSetCodedText(Child(CHILD_TEXT), GetText()); }

    const char16_t* GetText() const {
        if (m_nameMode == NAME_MODES) return TextEncodeId(TEXT_UNKNOWN);
        constexpr u32 MAX_LENGTH = 1179, MIN_LENGTH = 1181, SCRIPTS = 1193, SCRIPT_OF_TAGS = 1203, LATIN = 1191,
                      PLAIN = 1205;
        constexpr u32 MIXES[NAME_MODES] = {18430, 1185, 0, 1187, 1189};
        u32 minimum, maximum, textId = 0, number = 0xFFFFFFFF;
        GetLengthLimits(m_creatorType, m_nameMode, &minimum, &maximum);
        switch (m_rulesCheck) {
            case CHECK_MAX_LENGTH:
                textId = MAX_LENGTH;
                number = maximum;
                break;
            case CHECK_MIN_LENGTH:
                textId = MIN_LENGTH;
                number = minimum;
                break;
            case CHECK_SCRIPT:
                textId = m_creatorType == NAME_CREATOR_GUILD_TAG ? SCRIPT_OF_TAGS : SCRIPTS + 2 * m_nameMode;
                break;
            case CHECK_MIX:
                textId = MIXES[m_nameMode];
                if (!textId) ASSERT_SWITCH(m_nameMode);
                break;
            case CHECK_LATIN:
                textId = LATIN;
                break;
            case CHECK_PLAIN:
                textId = PLAIN;
                break;
        }
        return TextEncodeIdArgs(textId + m_hasPassed, {{TEXT_NUM1, number}});
    }

    static inline HFrameImageList sm_imageList;
    u32 m_creatorType = 0;
    u32 m_rulesCheck = 0;
    u32 m_nameMode = NAME_MODES;  // none yet
    bool m_hasPassed = false;

public:
    static void Register() {
        constexpr u32 FILE_SIGNS = 157942;
        sm_imageList = UiCutImages(FILE_SIGNS, {64, 64}, {32, 32}, 4);
    }
    static void Unregister() { HandleClose(std::exchange(sm_imageList, {})); }
    static constexpr UiHandler HANDLERS[] = {UiOn<RULE_MSG_SET_MODE, &CUiNameRule::SetMode>(),
                                             UiOn<RULE_MSG_SET_PASSED, &CUiNameRule::SetPassed>()};
};

// ---- The field and its rules ----

class CUiNameCreator : public CUiCtl {
    enum EChild : i32 {
        CHILD_MODE = 0,
        CHILD_EDIT = 1,
        CHILD_HINT = 2,
        CHILD_MODE_LABEL = 3,
        CHILD_STATUS = 4,
        CHILD_RULES_CHECK = 5,
        CHILD_RULES_CHECK_TERM = CHILD_RULES_CHECK + RULE_CHECKS,
    };

    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 TEXT_MODE_LABEL = 1165, TEXT_MODES = 1166;
        m_creatorType = createParam.Value();
        ASSERT(m_creatorType < NAME_CREATOR_TYPES);
        constexpr u32 EDIT = UI_STYLE_IN_LAYOUT | CTL_EDIT_STYLE_ALPHA | CTL_EDIT_STYLE_NUMERIC |
                             CTL_EDIT_STYLE_MULTIWORD | CTL_EDIT_STYLE_ENABLE_IME;
        constexpr u32 CAPITALS = CTL_EDIT_STYLE_LOWERCASE | CTL_EDIT_STYLE_UPPERCASE;  // words begin with them
        const FrameId modeId =
            FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | FRAME_STYLE_TABSTOP, CHILD_MODE, UiCtlDropListProc);
        FrameCreate(m_frameId, m_creatorType == NAME_CREATOR_GUILD_TAG ? EDIT : EDIT | CAPITALS, CHILD_EDIT,
                    UiCtlEditProc);
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_HINT, CtlTextProc);
        const FrameId labelId =
            FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_MODE_LABEL, CtlTextProc, TextEncodeId(TEXT_MODE_LABEL));
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_STATUS, CtlTextMlProc);

        const i32 territory = NetGameClientGetHomeTerritory();
        const std::span<const u32> nameModes =
            m_creatorType == NAME_CREATOR_GUILD_TAG ? NameGetTagModes(territory) : NameGetModes(territory);
        ASSERT(!nameModes.empty());
        for (const u32 nameMode : nameModes)
            CtlDropListAddItem(modeId, TextEncodeId(TEXT_MODES + nameMode), nameMode);
        CtlDropListSelect(modeId, 0);
        if (nameModes.size() == 1) {
            FrameShow(modeId, false);
            FrameShow(labelId, false);
        }
        ShowRules();
        ShowHint();
        Check();
    }

    void Arrange(CUiRoom& room) override {
        constexpr f32 EDIT_WIDTH = 250;
        const f32 line = FrameGetTextHeight(m_frameId);
        room.FitWidth();
        room.TopNarrow(CHILD_MODE_LABEL);
        room.TopNarrow(CHILD_MODE);
        if (IsShown(CHILD_MODE)) room.Gap(line / 4);
        room.TopNarrow(CHILD_EDIT, {.width = EDIT_WIDTH});
        room.Gap(line / 2);
        room.TopNarrow(CHILD_STATUS);
        if (IsShown(CHILD_HINT)) room.Gap(line);
        room.TopNarrow(CHILD_HINT);
        for (const Rule& rule : s_rules) {
            const i32 child = CHILD_RULES_CHECK + static_cast<i32>(rule.rulesCheck);
            if (IsShown(child)) room.Gap(line / 2);
            room.TopNarrow(child);
        }
    }

    void OnFrameEnable(bool isEnabled) override {
        for (i32 child = CHILD_MODE; child < CHILD_RULES_CHECK_TERM; ++child)
            Enable(child, isEnabled);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_MODE && notify.notifyId == CTL_DROPLIST_NOTIFY_SELECT) {
            ShowRules();
            ShowHint();
            Check();
        } else if (notify.childCode == CHILD_EDIT && notify.notifyId == CTL_EDIT_NOTIFY_CHANGED) {
            Check();
        } else if (notify.childCode == CHILD_EDIT && notify.notifyId == CTL_EDIT_NOTIFY_ESCAPE) {
            FrameNotify(m_frameId, NAME_CREATOR_NOTIFY_ESCAPE);
        }
    }

    bool OnMessage(u32 msgId, FrameParam msg, void* out) override {
        const FrameId editId = Child(CHILD_EDIT);
        if (msgId == FRAME_MSG_FOCUS && msg.Value()) {
            FrameSetFocus(editId);
            return true;
        }
        if (msgId != NAME_CREATOR_MSG_GET_NAME) return false;
        CtlEditGetText(editId, msg.Value(), static_cast<char16_t*>(out));
        return true;
    }
    u32 GetLength() const { return CtlEditGetTextLength(Child(CHILD_EDIT)); }
    u32 IsValid() const { return m_isNameValid; }
    void DropFocus() const {
        if (FrameHasFocus(Child(CHILD_EDIT))) FrameSetFocus(0);
    }

    u32 GetNameMode() const {
        const FrameId id = Child(CHILD_MODE);
        const u32 nameMode = CtlDropListGetItemData(id, CtlDropListGetSelection(id));
        ASSERT(nameMode < NAME_MODES);
        return nameMode;
    }

    // Calls back with the frame of each rule of the mode, or 0, and with the rule's flags.
    template <class F>
    void ForEachRule(u32 nameMode, const F& callback) const {
        const u32 flags = GetRuleFlags(m_creatorType, nameMode);
        for (const Rule& rule : s_rules)
            if (rule.ruleFlags & flags) callback(Child(CHILD_RULES_CHECK + static_cast<i32>(rule.rulesCheck)), rule);
    }

    void ShowRules() {
        for (i32 child = CHILD_RULES_CHECK; child < CHILD_RULES_CHECK_TERM; ++child)
            if (const FrameId id = Child(child)) FrameShow(id, false);
        const u32 nameMode = GetNameMode();
        ForEachRule(nameMode, [&](FrameId id, const Rule& rule) {
            const RuleCreate create{rule.rulesCheck, m_creatorType};
            if (id)
                FrameShow(id, true);
            else
                id = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_RULES_CHECK + static_cast<i32>(rule.rulesCheck),
                                 UiCtlProc<CUiNameRule>, &create);
            FrameReorder(id, 1);
            FrameSendMsg(id, RULE_MSG_SET_MODE, nameMode);
        });
        Rearrange();
    }

    void ShowHint() {
        constexpr u32 TEXT_HINTS = 1174;  // + mode
        const u32 nameMode = GetNameMode();
        const bool isShown = nameMode && m_creatorType != NAME_CREATOR_GUILD_TAG;
        const FrameId id = Child(CHILD_HINT);
        CtlTextSetCodedText(id, TextEncodeId(isShown ? TEXT_HINTS + nameMode : u32{TEXT_EMPTY}));
        if (FrameIsShown(id) == isShown) return;
        FrameShow(id, isShown);
        Rearrange();
    }

    void Check() {
        constexpr u32 TEXT_FURTHER = 1171, TEXT_FULL = 1172, TEXT_TOO_LONG = 1173;
        const u32 nameMode = GetNameMode();
        const FrameId editId = Child(CHILD_EDIT);
        char16_t name[NAME_CHARS], copy[NAME_CHARS];
        CtlEditGetText(editId, NAME_CHARS, name);
        u32 failedRules, further;
        const auto check = m_creatorType == NAME_CREATOR_CHARACTER ? NameCheckCharacter
                           : m_creatorType == NAME_CREATOR_GUILD   ? NameCheckGuild
                                                                   : NameCheckTag;
        check(copy, name, NAME_CHARS, nameMode, &failedRules, &further);

        TArray<u32> marks;
        const u32 checked = StrLen(copy);
        for (u32 i = 0; i < CtlEditGetTextLength(editId); ++i)
            marks.Add(i >= checked || copy[i] == '#');
        CtlEditSetHighlights(editId, marks.Span());
        CtlTextMlSetCodedText(Child(CHILD_STATUS), failedRules & NAME_RULE_MAX_LENGTH ? TextEncodeId(TEXT_TOO_LONG)
                                                   : further ? TextEncodeIdArgs(TEXT_FURTHER, {{TEXT_NUM1, further}})
                                                             : TextEncodeId(TEXT_FULL));
        ForEachRule(nameMode, [failedRules](FrameId childFrameId, const Rule& rule) {
            ASSERT(childFrameId);
            FrameSendMsg(childFrameId, RULE_MSG_SET_PASSED, !(rule.ruleFlags & failedRules));
        });
        m_isNameValid = !failedRules;
        FrameNotify(m_frameId, NAME_CREATOR_NOTIFY_CHANGED);
    }

    u32 m_creatorType = 0;
    bool m_isNameValid = false;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<NAME_CREATOR_MSG_GET_LENGTH, &CUiNameCreator::GetLength>(),
                                             UiOn<NAME_CREATOR_MSG_IS_VALID, &CUiNameCreator::IsValid>(),
                                             UiOn<NAME_CREATOR_MSG_DROP_FOCUS, &CUiNameCreator::DropFocus>()};
};

}  // namespace

u32 UiNameCreatorProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CUiNameCreator>(hdr, msg, out);
}

void UiNameCreatorGetName(FrameId frameId, char16_t* name, u32 chars) {
    FrameSendMsg(frameId, NAME_CREATOR_MSG_GET_NAME, chars, name);
}

bool UiNameCreatorIsValid(FrameId frameId) {
    u32 isValid = 0;
    FrameSendMsg(frameId, NAME_CREATOR_MSG_IS_VALID, {}, &isValid);
    return isValid;
}
