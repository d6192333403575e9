#include <algorithm>
#include <string>

#include "Frame/Controls/CtlBtn.h"
#include "Frame/Controls/CtlDropList.h"
#include "Frame/Controls/CtlSlider.h"
#include "Game/UiMsg.h"
#include "Net/NetLogin.h"
#include "Pregame/Options/DlgOptions.h"
#include "Pregame/Options/OptPage.h"
#include "Settings/Pref.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiLanguage.h"
#include "Windows/Core/GmCam.h"

namespace {

enum EChild : i32 {
    CHILD_TEXT_LANGUAGE_LABEL = 0,
    CHILD_AUDIO_LANGUAGE_LABEL = 1,
    CHILD_FILTER_LABEL = 2,
    CHILD_CLOCK_LABEL = 3,
    CHILD_CLOCK = 4,
    CHILD_KOREAN_RATINGS = 10,
    CHILD_FLOATER_LABEL = 29,
    CHILD_FOV_LABEL = 30,
    CHILD_ROTATION_LABEL = 31,
    CHILD_HEADER = 32,
    CHILD_TEXT_LANGUAGE = 33,
    CHILD_AUDIO_LANGUAGE = 34,
    CHILD_FILTER = 35,
    CHILD_FLOATER = 36,
    CHILD_FOV = 37,
    CHILD_ROTATION = 38,
    CHILD_MESSAGE = 39,
};

struct Check {
    i32 code;
    u32 textId;
    u32 flag;
    bool isInverted;  // checked while the flag is clear
    const char16_t* name;
};
constexpr Check s_checks[] = {
    // in the order in which they are shown
    {5, 79621, PREF_FLAG_HIDE_ACCOUNT_NAME, false, u"CheckHideAccountName"},
    {6, 78871, PREF_FLAG_COMPASS_LOCK, false, u"CheckCompassLock"},
    {8, 1393, PREF_FLAG_CLICK_WALKS, true, u"CheckMouseDisableWalk"},
    {9, 1394, PREF_FLAG_INVERT_CAMERA, false, u"CheckMouseInvertVertical"},
    {24, 1415, PREF_FLAG_WALK_DOUBLE_TAP, false, u"CheckWalkDoubleTap"},
    {7, 1392, PREF_FLAG_CLICK_ACTS, true, u"CheckMouseDisableAction"},
    {22, 1405, PREF_FLAG_TARGET_HIGHLIGHT, false, u"CheckTargetHighlight"},
    {25, 55111, PREF_FLAG_ESCAPE_KEEPS_WINDOWS, false, u"CheckWindowDisableClose"},
    {15, 55110, PREF_FLAG_HIDE_SKILL_TIPS, false, u"CheckSkillHotkeyDisableTip"},
    {14, 55297, PREF_FLAG_HIDE_EFFECT_TIPS, false, u"CheckSkillEffectDisableTip"},
    {26, 56289, PREF_FLAG_SKILL_FLOATERS, false, u"CheckFloaterSkillShowText"},
    {20, 73529, PREF_FLAG_AUTO_TARGET_COMBAT, false, u"CheckTargetEnableAutoForCombat"},
    {21, 73530, PREF_FLAG_AUTO_TARGET, false, u"CheckTargetEnableAutoForNonCombat"},
    {23, 78225, PREF_FLAG_TAGS_DONT_FADE, true, u"CheckTargetTagDistanceFadeEnable"},
    {11, 76863, PREF_FLAG_CONCISE_SKILLS, false, u"CheckSkillDescriptionUseConciseText"},
    {12, 100269, PREF_FLAG_FRIENDS_WHISPER_ONLY, false, u"CheckIgnoreNonFriendWhispers"},
    {13, 100271, PREF_FLAG_CHAT_TIMESTAMPS, false, u"CheckChatTimestamps"},
    {16, 100286, PREF_FLAG_COLLAPSE_BAGS, false, u"CheckInventoryCollapseBags"},
    {17, 100287, PREF_FLAG_SHOW_RARITY, false, u"CheckInventoryShowRarity"},
    {18, 1476, PREF_FLAG_SHOW_OTHER_NAMES, false, u"CheckNameplatesShowOther"},
    {19, 1478, PREF_FLAG_SHOW_TARGET_NAMES, false, u"CheckNameplatesShowTargets"},
    {CHILD_KOREAN_RATINGS, 73953, PREF_FLAG_KOREAN_RATINGS, false, u"CheckShowKoreanRatings"},
    {27, 79622, PREF_FLAG_DIALOG_PINNING, false, u"CheckDialogPinning"},
    {28, 79623, PREF_FLAG_START_MENU_DRAGGING, false, u"CheckStartMenuDragging"},
};

enum EText : u32 {
    TEXT_CLOCK_MODES = 78874,  // 3
    TEXT_LANGUAGE_BESIDE_NATIVE = 71289,
    TEXT_GENERAL = 38702,
    TEXT_SIMPLIFIED_CHINESE = 2573,
    TEXT_AUDIO_AS_TEXT = 56291,
    TEXT_REFUSED_TERRITORY = 1382,
    TEXT_REFUSED_STORE = 40930,
    TEXT_NO_REASON = TEXT_NONE,
};

constexpr u32 AUDIO_AS_TEXT = 0xFFFF;  // in place of a language
constexpr u32 NATIVE_NAMES = LANG_RUSSIAN + 1;

class CGeneral : public CUiCtl {
    // ---- Making it ----

    void OnFrameCreate(FrameParam createParam) override {
        m_isFilterFixed = createParam.Value();
        OptAddHeader(m_frameId, CHILD_HEADER, TEXT_GENERAL);
        OptAddText(m_frameId, CHILD_TEXT_LANGUAGE_LABEL, 1377, u"LanguagesText");
        OptAddText(m_frameId, CHILD_AUDIO_LANGUAGE_LABEL, 56290, u"LanguagesAudioText");
        OptAddText(m_frameId, CHILD_FILTER_LABEL, 1378, u"FilterText");
        OptAddText(m_frameId, CHILD_CLOCK_LABEL, 78873, u"ClockText");
        FrameEnable(OptAddList(m_frameId, CHILD_TEXT_LANGUAGE, u"LanguagesDropList"), false);
        FrameEnable(OptAddList(m_frameId, CHILD_AUDIO_LANGUAGE, u"LanguagesAudioDropList"), false);

        AddItems(OptAddList(m_frameId, CHILD_FILTER, u"FilterDropList"), TEXT_CHAT_FILTER_LEVELS, 3);
        AddItems(OptAddList(m_frameId, CHILD_CLOCK, u"ClockDropList"), TEXT_CLOCK_MODES, 3);

        OptAddText(m_frameId, CHILD_FLOATER_LABEL, 31686, u"FloaterScaleLabel");
        OptAddText(m_frameId, CHILD_FOV_LABEL, 100272, u"CameraFovLabel");
        OptAddText(m_frameId, CHILD_ROTATION_LABEL, 100273, u"CameraRotateLabel");
        OptAddSlider(m_frameId, CHILD_FLOATER, 0, 100, PrefGetValue(PREF_VALUE_FLOATER_SCALE), u"FloaterScaleSlider");
        OptAddSlider(m_frameId, CHILD_FOV, 50, 100, PrefGetValue(PREF_VALUE_CAMERA_FOV), u"CameraFovSlider");
        OptAddSlider(m_frameId, CHILD_ROTATION, 25, 175, PrefGetValue(PREF_VALUE_CAMERA_ROTATION_SPEED),
                     u"CameraRotateSlider");

        for (const Check& check : s_checks) {
            if (check.code == CHILD_KOREAN_RATINGS && NetGameClientGetHomeTerritory() != TERRITORY_KOREA) continue;
            OptAddCheck(m_frameId, check.code, check.textId, false, check.name);
        }
        ShowAccount();

        AskNativeNames();
        FillLanguages();
    }

    static void AddItems(FrameId listId, u32 firstTextId, u32 count) {
        for (u32 i = 0; i < count; ++i)
            CtlDropListAddItem(listId, TextEncodeId(firstTextId + i), i);
    }

    // The page may stay open while somebody logs in or out. What belongs to an account waits for one.
    void ShowAccount() {
        const bool hasAccount = UiGetState() != UI_STATE_PREGAME_LOGIN;
        const i32 territory = NetGameClientGetHomeTerritory();
        const bool isFilterFixed = m_isFilterFixed || territory == TERRITORY_CHS || territory == TERRITORY_CHINA;
        OptSelectData(Child(CHILD_FILTER), std::min(PrefGetChatFilterLevel(), 2u));
        Enable(CHILD_FILTER, hasAccount && !isFilterFixed);
        OptSelectData(Child(CHILD_CLOCK), PrefGetValue(PREF_VALUE_CLOCK_MODE));
        Enable(CHILD_CLOCK, hasAccount);
        for (const Check& check : s_checks) {
            const FrameId id = Child(check.code);
            if (!id) continue;
            CtlBtnSetChecked(id, !PrefGetFlag(check.flag) == check.isInverted);
            FrameEnable(id, hasAccount || !PrefIsFlagOfAccount(check.flag));
        }
    }

    void Arrange(CUiRoom& room) override {
        constexpr i32 ROWS[][2] = {{CHILD_TEXT_LANGUAGE_LABEL, CHILD_TEXT_LANGUAGE},
                                   {CHILD_AUDIO_LANGUAGE_LABEL, CHILD_AUDIO_LANGUAGE},
                                   {CHILD_FILTER_LABEL, CHILD_FILTER},
                                   {CHILD_CLOCK_LABEL, CHILD_CLOCK},
                                   {CHILD_FLOATER_LABEL, CHILD_FLOATER},
                                   {CHILD_FOV_LABEL, CHILD_FOV},
                                   {CHILD_ROTATION_LABEL, CHILD_ROTATION}};
        f32 labelWidth = 0;
        for (const auto& [label, control] : ROWS)
            labelWidth = std::max(labelWidth, 10 + OptMeasureLabels(m_frameId, {label}));
        room.TopNarrow(CHILD_HEADER);
        room.Gap(3);
        for (const auto& [label, control] : ROWS)
            OptPlaceRow(room, label, labelWidth, control);
        for (const Check& check : s_checks)
            room.TopNarrow(check.code);
    }

    // ---- Languages ----

    // Each language calls itself by a string of its own.
    void AskNativeNames() {
        const u32 language = TextGetLanguage();
        for (u32 native = NATIVE_NAMES; native--;) {
            if (!LangIsUsable(native)) continue;
            TextSetLanguage(native);
            FrameDecodeText(m_frameId, TextEncodeId(LangGetNameText(native)), native);
        }
        TextSetLanguage(language);
    }
    void OnFrameTextReady(const FrameMsgTextReady& ready) override {
        ASSERT(ready.tag < arrsize(m_decodedNativeLanguageNames));
        m_decodedNativeLanguageNames[ready.tag] = ready.text;
        for (u32 native = 0; native < NATIVE_NAMES; ++native)
            if (LangIsUsable(native) && m_decodedNativeLanguageNames[native].empty()) return;
        for (const i32 list : {CHILD_TEXT_LANGUAGE, CHILD_AUDIO_LANGUAGE})
            Enable(list, true);
        FillLanguages();
    }
    void OnFrameLanguage(const FrameMsgLanguage&) override {
        AskNativeNames();
        FillLanguages();
    }

    const char16_t* GetLanguageText(u32 language) const {
        const char16_t* text = TextEncodeId(LangGetNameText(language));
        if (language == LANG_CHINESE_SIMPLIFIED)
            text = TextEncodeIdArgs(TEXT_SIMPLIFIED_CHINESE, {{TEXT_CODED1, text}});
        if (language == UiLanguageGetCurrent(LANGUAGE_USE_TEXT) || language >= NATIVE_NAMES ||
            m_decodedNativeLanguageNames[language].empty())
            return text;
        return TextEncodeIdArgs(TEXT_LANGUAGE_BESIDE_NATIVE,
                                {{TEXT_CODED1, text}, {TEXT_STR2, m_decodedNativeLanguageNames[language].c_str()}});
    }
    void FillLanguages() {
        const FrameId textId = Child(CHILD_TEXT_LANGUAGE), audioId = Child(CHILD_AUDIO_LANGUAGE);
        // Texts may come while the player chooses. What is new waits until he has closed the list.
        m_isFillDue = CtlDropListIsOpen(textId) || CtlDropListIsOpen(audioId);
        if (m_isFillDue) return;
        CtlDropListClear(textId);
        CtlDropListClear(audioId);
        CtlDropListAddItem(audioId, TextEncodeId(TEXT_AUDIO_AS_TEXT), AUDIO_AS_TEXT);
        for (u32 i = 0; i < LangGetCount(); ++i) {
            const u32 language = LangGetByIndex(i);
            if (!LangIsUsable(language)) continue;
            const bool isCurrent = language == UiLanguageGetCurrent(LANGUAGE_USE_TEXT);
            const bool isOffered = isCurrent || language != LANG_PSEUDO;  // for translators, who start with it
            if (isOffered && UiLanguageIsAllowed(language, LANGUAGE_USE_TEXT))
                CtlDropListAddItem(textId, GetLanguageText(language), language);
            if (LangHasAudio(language) && UiLanguageIsAllowed(language, LANGUAGE_USE_AUDIO))
                CtlDropListAddItem(audioId, GetLanguageText(language), language);
        }
        ShowLanguages();
    }
    void ShowLanguages() {
        OptSelectData(Child(CHILD_TEXT_LANGUAGE), UiLanguageGetCurrent(LANGUAGE_USE_TEXT));
        OptSelectData(Child(CHILD_AUDIO_LANGUAGE), PrefGetFlag(PREF_FLAG_LANGUAGE_AUDIO_MATCH_TEXT)
                                                       ? AUDIO_AS_TEXT
                                                       : UiLanguageGetCurrent(LANGUAGE_USE_AUDIO));
    }

    void ShowRefusal(u32 refusal, u32 language) {
        const u32 textId = refusal == LANGUAGE_REFUSAL_OTHER_TERRITORY ? TEXT_REFUSED_TERRITORY
                           : refusal == LANGUAGE_REFUSAL_STORE         ? TEXT_REFUSED_STORE
                                                                       : TEXT_NO_REASON;
        if (textId == TEXT_NO_REASON) return;
        OptShowMessage(m_frameId, CHILD_MESSAGE,
                       TextEncodeIdArgs(textId, {{TEXT_CODED1, TextEncodeId(LangGetNameText(language))}}));
    }
    void SetTextLanguage(u32 language) {
        if (language == UiLanguageGetCurrent(LANGUAGE_USE_TEXT)) return;
        u32 refusal = LANGUAGE_REFUSAL_NONE;
        if (UiLanguageSet(language, LANGUAGE_USE_TEXT, &refusal)) {
            if (PrefGetFlag(PREF_FLAG_LANGUAGE_AUDIO_MATCH_TEXT)) UiLanguageSet(language, LANGUAGE_USE_AUDIO);
            return;
        }
        ShowLanguages();
        ShowRefusal(refusal, language);
    }
    void SetAudioLanguage(u32 choice) {
        const bool isMatching = choice == AUDIO_AS_TEXT;
        const u32 wasMatching = PrefGetFlag(PREF_FLAG_LANGUAGE_AUDIO_MATCH_TEXT);
        PrefSetFlag(PREF_FLAG_LANGUAGE_AUDIO_MATCH_TEXT, isMatching);
        const u32 language = isMatching ? UiLanguageGetCurrent(LANGUAGE_USE_TEXT) : choice;
        if (language == UiLanguageGetCurrent(LANGUAGE_USE_AUDIO)) return;
        u32 refusal = LANGUAGE_REFUSAL_NONE;
        if (UiLanguageSet(language, LANGUAGE_USE_AUDIO, &refusal)) return;
        PrefSetFlag(PREF_FLAG_LANGUAGE_AUDIO_MATCH_TEXT, wasMatching);
        ShowLanguages();
        ShowRefusal(refusal, language);
    }

    // ---- What the player does ----

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (const Check* const check = FindCheck(notify.childCode)) {
            if (OptIsCheck(notify))
                PrefSetFlag(check->flag, (notify.notifyId == OPT_NOTIFY_CHECKED) != check->isInverted);
        } else if (notify.notifyId == CTL_DROPLIST_NOTIFY_SELECT) {
            OnSelect(notify.childCode, notify.param.Value());
        } else if (notify.notifyId == CTL_DROPLIST_NOTIFY_CLOSE) {
            if (m_isFillDue) FillLanguages();
        } else if (notify.notifyId == CTL_SLIDER_NOTIFY_RELEASE) {
            const u32 value = notify.param.Value();
            if (notify.childCode == CHILD_FLOATER) PrefSetValue(PREF_VALUE_FLOATER_SCALE, value);
            if (notify.childCode == CHILD_FOV) PrefSetValue(PREF_VALUE_CAMERA_FOV, value);
            if (notify.childCode == CHILD_ROTATION) PrefSetValue(PREF_VALUE_CAMERA_ROTATION_SPEED, value);
            GmCamApplyPrefs();
        }
    }
    static const Check* FindCheck(i32 code) {  // null: it is none
        const Check* const check = std::ranges::find(s_checks, code, &Check::code);
        return check != std::end(s_checks) ? check : nullptr;
    }
    void OnSelect(i32 code, u32 index) {
        switch (code) {
            case CHILD_CLOCK:
                PrefSetValue(PREF_VALUE_CLOCK_MODE, index);
                break;
            case CHILD_TEXT_LANGUAGE:
                SetTextLanguage(CtlDropListGetItemData(Child(code), index));
                break;
            case CHILD_AUDIO_LANGUAGE:
                SetAudioLanguage(CtlDropListGetItemData(Child(code), index));
                break;
            case CHILD_FILTER:
                PrefSetChatFilterLevel(index);
                FrameBroadcastMsg(UI_MSG_CHAT_FILTER_CHANGED, &index);
                break;
        }
    }

    std::u16string m_decodedNativeLanguageNames[NATIVE_NAMES];
    bool m_isFilterFixed = false;
    bool m_isFillDue = false;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<FRAME_MSG_LANGUAGE, &CGeneral::OnFrameLanguage>(),
                                             UiOn<UI_MSG_RATING_TIMER_START, &CGeneral::ShowAccount>(),  // logged in
                                             UiOn<UI_MSG_RATING_TIMER_STOP, &CGeneral::ShowAccount>()};  // logged out
};

}  // namespace

u32 DlgOptGeneralProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGeneral>(hdr, msg, out);
}
