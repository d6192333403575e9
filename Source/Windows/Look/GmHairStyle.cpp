/*
 * Lets the player restyle his character: four pickers, a height slider and a checkbox for the
 * other sex edit one packed appearance word, m_appearance, while m_own keeps the present looks for
 * comparison. A change goes into that word first, and Update then passes it on to the preview, the
 * pickers, the slider, the cost line and the apply button. A change of sex goes through
 * OnBodyChanged, which fits the choices to the new body before it calls Update. Applying checks
 * the vouchers, asks the player and then sends the whole word.
 */
#include <algorithm>

#include "Base/Time.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Game/Account/AcctCli.h"
#include "Game/Char/CharCli.h"
#include "Game/Mission/MsCli.h"
#include "Game/UiMsg.h"
#include "Text/ConstLook.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlScroll.h"
#include "Ui/Core/UiApi.h"
#include "Windows/Item/GmItemHelpers.h"
#include "Windows/Look/GmLookInternal.h"

namespace {

// Sex and profession come from the word, so the count can change with either, but not with the
// other choices. A profession out of range is counted as profession 0.
u32 Count(u32 slot, u32 appearance) {  // choices of all races, which is how the appearance word counts them
    const u32 profession = CharCliAppearanceGet(CHAR_APPEARANCE_PROFESSION, appearance);
    const u32 sex = CharCliAppearanceGet(CHAR_APPEARANCE_SEX, appearance);
    u32 count = 0;
    for (u32 race = 0; race < CHAR_APPEARANCE_RACES; ++race)
        count += ConstCharGetAppearanceCount(slot, race, profession < CHAR_PROFESSIONS ? profession : 0, sex);
    return count;
}

// ---- The character with its new looks ----

enum EPreviewMsg : u32 { PREVIEW_MSG_SET_APPEARANCE = DOLL_MSG_EX, PREVIEW_MSG_SHOW_HELM };  // values

class CStylistPreview : public CLookPreview {
    void OnFrameCreate(FrameParam) override { Focus(DOLL_FOCUS_PORTRAIT); }
    void SetAppearance(u32 appearance) {
        // The XOR leaves the bits that differ. Height is masked out, so moving the slider updates
        // the figure without starting a fade at each step.
        const u32 changed = std::exchange(m_appearance, appearance) ^ appearance;
        Dress(changed & ~CharCliAppearanceSet(CHAR_APPEARANCE_HEIGHT, -1));
    }
    void ShowHelm(bool isShown) {
        m_showsHelm = isShown;
        Dress(true);
    }
    // Equipment isn't part of the appearance word, so a change of it has to dress the figure by
    // itself.
    void OnEquipment() { Dress(true); }
    void Dress(bool fades) {
        constexpr u32 HEAD = 1u << ITEM_EQUIP_HELM | 1u << ITEM_EQUIP_COSTUME_2;
        LookDress(m_frameId, m_showsHelm ? EQUIP_MASK_ALL : EQUIP_MASK_ALL & ~HEAD, LOOK_IN_OUTPOST);
        FrameSendMsg(m_frameId, DOLL_MSG_SET_APPEARANCE, m_appearance);
        if (fades) FadeIn();
    }

    u32 m_appearance = 0;
    bool m_showsHelm = false;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<PREVIEW_MSG_SET_APPEARANCE, &CStylistPreview::SetAppearance>(),
                                             UiOn<PREVIEW_MSG_SHOW_HELM, &CStylistPreview::ShowHelm>(),
                                             UiOn<UI_MSG_ITEM_EQUIPPED, &CStylistPreview::OnEquipment>(),
                                             UiOn<UI_MSG_ITEM_UNEQUIPPED, &CStylistPreview::OnEquipment>()};
};

// ---- One kind of choice; the create parameter is its slot of the appearance word ----

constexpr u32 PICKER_MSG_SET_BASE = LOOK_PICKER_MSG_EX;  // value: the appearance word in which the choice is shown

class CStylistPicker : public CLookPicker {
    void OnFrameCreate(FrameParam slot) override {
        // Stored before the base class sets itself up, since Show needs it for every sample.
        m_slot = slot.Value();
        CLookPicker::OnFrameCreate({});
    }
    void SetBase(u32 appearance) {
        // The samples are built on the base, so a new one makes those already shown out of date.
        m_base = appearance;
        Refresh();
    }
    // A sample is the base with just this slot replaced, so an entry shows its own choice and not
    // what is selected in the other pickers.
    bool Show(FrameId dollId, u32 index) const override {
        constexpr DollFocus FACE{DOLL_FOCUS_PORTRAIT, true};
        FrameSendMsg(dollId, DOLL_MSG_SET_APPEARANCE, StylistGetSample(m_base, m_slot, index));
        FrameSendMsg(dollId, DOLL_MSG_SET_FOCUS, &FACE);
        return true;
    }

    u32 m_slot = 0;
    u32 m_base = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<PICKER_MSG_SET_BASE, &CStylistPicker::SetBase>(),
                                             UiOnAll(CLookPicker::HANDLERS)};
};

// ---- The window ----

struct Picker {
    u32 slot;
    const char16_t* name;
    i32 label;
    const char16_t* labelName;
    u32 labelText;
};
// The index is the offset from STYLIST_CHILD_PICKERS, both when a picker is created or addressed
// and when its notification is traced back to a slot. The label codes are independent of it.
constexpr Picker s_pickers[] = {
    {CHAR_APPEARANCE_HAIR_STYLE, u"HairStylePicker", 6, u"StyleLabel", 84434},
    {CHAR_APPEARANCE_HAIR_COLOR, u"HairColorPicker", 5, u"ColorLabel", 84435},
    {CHAR_APPEARANCE_FACE, u"FacePicker", 9, u"FaceLabel", 84436},
    {CHAR_APPEARANCE_SKIN_COLOR, u"SkinColorPicker", 8, u"SkinColorLabel", 84437},
};

class CHairStyle : public CUiCtl {
    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_APPLY = 87740, TEXT_RANDOM = 34, TEXT_HEIGHT = 84438, TEXT_OTHER_SEX = 84439,
                      TEXT_SHOW_HELM = 84440;
        constexpr i32 HEIGHTS = 16;
        const auto add = [this](i32 child, const char16_t* name, FrameMsgProc proc, u32 styles, FrameParam param = {}) {
            return FrameCreate(m_frameId, styles, child, proc, param, name);
        };
        constexpr u32 PUSH = CTL_BTN_STYLE_NO_BOX, CHECK = CTL_BTN_STYLE_TOGGLE;
        add(STYLIST_CHILD_APPLY, u"Apply", UiCtlBtnProc, PUSH, TextEncodeId(TEXT_APPLY));
        add(STYLIST_CHILD_CANCEL, u"Cancel", UiCtlBtnProc, PUSH, TextEncodeId(TEXT_CANCEL));
        add(STYLIST_CHILD_RANDOM, u"Random", UiCtlBtnProc, PUSH, TextEncodeId(TEXT_RANDOM));
        add(STYLIST_CHILD_PREVIEW, u"Preview", UiCtlProc<CStylistPreview>, DOLL_STYLE_BACKGROUND);
        add(CHILD_HEIGHT_LABEL, u"ScaleLabel", CtlTextProc, 0, TextEncodeId(TEXT_HEIGHT));
        add(STYLIST_CHILD_VOUCHERS, u"InfoText", CtlTextMlProc, 0);
        add(STYLIST_CHILD_COST, u"CostText", CtlTextMlProc, 0);
        add(STYLIST_CHILD_OTHER_SEX, u"CheckboxGender", UiCtlBtnProc, CHECK, TextEncodeId(TEXT_OTHER_SEX));
        add(STYLIST_CHILD_SHOW_HELM, u"CheckboxHelm", UiCtlBtnProc, CHECK, TextEncodeId(TEXT_SHOW_HELM));
        for (u32 i = 0; i < std::size(s_pickers); ++i) {
            const Picker& picker = s_pickers[i];
            add(picker.label, picker.labelName, CtlTextProc, 0, TextEncodeId(picker.labelText));
            add(STYLIST_CHILD_PICKERS + static_cast<i32>(i), picker.name, UiCtlProc<CStylistPicker>, 0, picker.slot);
        }
        // The range is set before OnBodyChanged, which gives the slider its first value through
        // Update.
        CtlSliderSetRange(add(STYLIST_CHILD_HEIGHT, u"SizeSlider", UiCtlSliderProc, 0), 0, HEIGHTS - 1);
        FrameSetForm(m_frameId, u"GmView-Hair");
        ShowVouchers();
        // Both words start equal, so the cost is hidden and the apply button disabled until
        // something differs.
        m_own = m_appearance = LookGetOwn();
        OnBodyChanged();
    }

    // ---- Looks ----

    bool IsOtherSex() const { return (m_own ^ m_appearance) & CharCliAppearanceSet(CHAR_APPEARANCE_SEX, -1); }
    void Choose(u32 slot, u32 value) {
        // A value equal to the count wraps to the first choice and a larger one is cut to the
        // last: with 24 choices, 24 gives 0 and 30 gives 23. OnBodyChanged relies on this to fit a
        // choice to a sex that has fewer.
        const u32 count = Count(slot, m_appearance);
        m_appearance = LookReplace(m_appearance, slot, value == count ? 0 : std::min(value, count - 1));
    }
    void OnBodyChanged() {  // it may have other choices
        // The samples show the player's present looks in the chosen sex; other choices not yet
        // applied stay out of them.
        const u32 base =
            LookReplace(m_own, CHAR_APPEARANCE_SEX, CharCliAppearanceGet(CHAR_APPEARANCE_SEX, m_appearance));
        for (u32 i = 0; i < std::size(s_pickers); ++i) {
            const FrameId pickerId = Child(STYLIST_CHILD_PICKERS + static_cast<i32>(i));
            // The count goes first, so that the picker has it before the new base makes it refresh
            // and before Update selects an entry.
            FrameSendMsg(pickerId, LOOK_PICKER_MSG_SET_COUNT, Count(s_pickers[i].slot, m_appearance));
            Choose(s_pickers[i].slot, CharCliAppearanceGet(s_pickers[i].slot, m_appearance));
            FrameSendMsg(pickerId, PICKER_MSG_SET_BASE, base);
        }
        Update();
    }
    void Update() const {
        constexpr u32 TEXT_COSTS = 87541, TEXT_COSTS_FULL = 87542;
        Send(STYLIST_CHILD_PREVIEW, PREVIEW_MSG_SET_APPEARANCE, m_appearance);
        for (u32 i = 0; i < std::size(s_pickers); ++i)
            Send(STYLIST_CHILD_PICKERS + static_cast<i32>(i), LOOK_PICKER_MSG_SELECT,
                 CharCliAppearanceGet(s_pickers[i].slot, m_appearance));
        // Flipping bit 3 puts the word's 0 in the middle of the slider: 0 becomes 8, 7 becomes 15,
        // 8 becomes 0 and 15 becomes 7. OnFrameNotify turns a position back with the same XOR.
        const u32 height = CharCliAppearanceGet(CHAR_APPEARANCE_HEIGHT, m_appearance) ^ MIDDLE_HEIGHT;
        CtlSliderSetValue(Child(STYLIST_CHILD_HEIGHT), static_cast<i32>(height));

        // The full price is shown if the sex changes or if only full vouchers are left. With no
        // voucher of either kind and the same sex the plain price stays, and the lack is reported
        // by AskToApply.
        const bool needsFull = IsOtherSex() || (!AccountCliGetCountFree(ACCOUNT_COUNT_STYLIST) &&
                                                AccountCliGetCountFree(ACCOUNT_COUNT_STYLIST_ANY));
        CtlTextMlSetCodedText(Child(STYLIST_CHILD_COST), TextEncodeId(needsFull ? TEXT_COSTS_FULL : TEXT_COSTS));
        // Whole words are compared, so going back to the present looks by hand hides the cost
        // again.
        FrameShow(Child(STYLIST_CHILD_COST), m_appearance != m_own);
        Enable(STYLIST_CHILD_APPLY, m_appearance != m_own);
    }

    // ---- Vouchers ----

    void ShowVouchers() const {
        constexpr u32 TEXT_VOUCHERS = 87540, TEXT_NO_VOUCHERS = 87739;
        const u32 plain = AccountCliGetCountFree(ACCOUNT_COUNT_STYLIST);
        const u32 full = AccountCliGetCountFree(ACCOUNT_COUNT_STYLIST_ANY);
        CtlTextMlSetCodedText(Child(STYLIST_CHILD_VOUCHERS),
                              plain || full ? TextEncodeIdArgs(TEXT_VOUCHERS, {{TEXT_NUM1, plain}, {TEXT_NUM2, full}})
                                            : TextEncodeId(TEXT_NO_VOUCHERS));
    }
    void AskToApply() const {
        constexpr u32 TEXT_ASK = 87543, TEXT_ASK_FULL = 87544, TEXT_NEEDS_VOUCHER = 87741;
        // Picks the kind of voucher whose count is tested next. With one plain voucher and the
        // other sex chosen, the full count decides and the plain voucher doesn't help.
        const bool needsFull = IsOtherSex() || !AccountCliGetCountFree(ACCOUNT_COUNT_STYLIST);
        // A game master gets the question even without a voucher.
        if (MissionCliIsGameMaster() ||
            AccountCliGetCountFree(needsFull ? ACCOUNT_COUNT_STYLIST_ANY : ACCOUNT_COUNT_STYLIST))
            GmItemAsk(m_frameId, STYLIST_CHILD_ASK, GM_ITEM_ASK_YES_NO | DLG_MSG_STYLE_IMAGE_1,
                      TextEncodeId(needsFull ? TEXT_ASK_FULL : TEXT_ASK));
        else
            GmItemAsk(m_frameId, STYLIST_CHILD_ASK, DLG_MSG_STYLE_BTN_5 | DLG_MSG_STYLE_IMAGE_0,
                      TextEncodeId(TEXT_NEEDS_VOUCHER));
    }

    // ---- The player ----

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        // The dialog and the slider are recognised by child code before the notification id is
        // compared with those of pickers and buttons.
        if (notify.childCode == STYLIST_CHILD_ASK) {
            // Any other answer leaves the window open with its choices.
            if (notify.notifyId == DLG_MSG_NOTIFY_BTN_6) Apply();
        } else if (notify.childCode == STYLIST_CHILD_HEIGHT) {
            if (notify.notifyId != CTL_SLIDER_NOTIFY_CHANGE && notify.notifyId != CTL_SLIDER_NOTIFY_RELEASE) return;
            m_appearance = LookReplace(m_appearance, CHAR_APPEARANCE_HEIGHT, notify.param.Value() ^ MIDDLE_HEIGHT);
            Update();
        } else if (notify.notifyId == LOOK_PICKER_NOTIFY_PICK && notify.childCode >= STYLIST_CHILD_PICKERS) {
            Choose(s_pickers[notify.childCode - STYLIST_CHILD_PICKERS].slot, notify.param.Value());
            Update();
        } else if (notify.notifyId == CTL_BTN_NOTIFY_CLICK) {
            OnClick(notify);
        }
    }
    void OnClick(const FrameMsgNotify& notify) {
        switch (notify.childCode) {
            case STYLIST_CHILD_APPLY:
                return AskToApply();
            case STYLIST_CHILD_CANCEL:
                return FrameDestroy(m_frameId);
            case STYLIST_CHILD_RANDOM:
                // Height and sex stay as they are. The remainder is below the count, so Choose
                // takes it unchanged: 50 % 24 gives 2.
                for (const Picker& picker : s_pickers)
                    Choose(picker.slot, RandU32() % Count(picker.slot, m_appearance));
                return Update();
            case STYLIST_CHILD_OTHER_SEX:
                // Flips the sex field, so a second click brings the first sex back. The number of
                // choices depends on it, hence OnBodyChanged and not just Update.
                m_appearance ^= CharCliAppearanceSet(CHAR_APPEARANCE_SEX, -1);
                return OnBodyChanged();
            case STYLIST_CHILD_SHOW_HELM:
                Send(STYLIST_CHILD_PREVIEW, PREVIEW_MSG_SHOW_HELM, CtlBtnIsChecked(notify.frameId));
                return;
        }
    }
    void Apply() const {
        constexpr u32 SOUND_SCISSORS = 144759;
        CharCliSendAppearanceChange(m_appearance);
        UiPlaySound(SOUND_SCISSORS);
        // Comes last, as the window's members must not be used once the frame is gone.
        FrameDestroy(m_frameId);
    }

    static constexpr i32 CHILD_HEIGHT_LABEL = 7;
    static constexpr u32 MIDDLE_HEIGHT = 8;  // on the slider, where the word has 0

    u32 m_own = 0;
    u32 m_appearance = 0;  // as chosen
};

}  // namespace

u32 GmHairStyleProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CHairStyle>(hdr, msg, out);
}

// The result is meant for showing an entry. For a hair colour its style may differ from the one in
// the base, so it must not be taken over as the player's choice.
u32 StylistGetSample(u32 base, u32 slot, u32 index) {
    // Hair styles on which the colour is hardly seen, and in which it is shown instead.
    constexpr struct {
        u8 profession, sex, style, replacement;
    } STYLES[] = {{4, 0, 19, 15}, {3, 0, 0, 3},  {3, 0, 4, 3},   {3, 0, 5, 3},  {3, 0, 6, 3},  {3, 0, 7, 3},
                  {3, 0, 8, 3},   {3, 0, 17, 3}, {3, 0, 18, 3},  {3, 0, 19, 3}, {3, 1, 4, 3},  {1, 0, 0, 3},
                  {1, 0, 1, 3},   {1, 0, 21, 3}, {1, 1, 20, 10}, {2, 0, 17, 4}, {2, 0, 20, 4}, {2, 1, 22, 2},
                  {10, 0, 1, 0},  {10, 1, 6, 3}, {8, 0, 2, 3},   {9, 0, 3, 2}};
    const u32 sample = LookReplace(base, slot, index);
    // In the other slots the sample has to keep its style, above all where the style itself is
    // being chosen.
    if (slot != CHAR_APPEARANCE_HAIR_COLOR) return sample;
    // Profession 4, sex 0 and style 19 are shown with style 15. The first matching row ends the
    // search, and its replacement isn't looked up again. Looks that match no row keep their style.
    for (const auto& row : STYLES)
        if (CharCliAppearanceGet(CHAR_APPEARANCE_PROFESSION, sample) == row.profession &&
            CharCliAppearanceGet(CHAR_APPEARANCE_SEX, sample) == row.sex &&
            CharCliAppearanceGet(CHAR_APPEARANCE_HAIR_STYLE, sample) == row.style)
            return LookReplace(sample, CHAR_APPEARANCE_HAIR_STYLE, row.replacement);
    return sample;
}
