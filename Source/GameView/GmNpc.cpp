/*
 * Shows a talk with a character or gadget: a name, a scrolled text, answers below it and a row of
 * buttons. The window holds a view, whose page holds the text and the answers. Answers come from
 * the anchors in the text and from UI_MSG_NPC_CHOICE; those meant as window buttons are handed up
 * to the window. Clicks on either kind end in the page, which sends the choice, opens a link
 * first, or asks the window to close. CChoice::Register has to run before answers with listed
 * icons are created.
 */
#include "GameView/GmNpc.h"

#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

#include "Base/Url.h"
#include "Frame/Controls/CtlBtn.h"
#include "Frame/Controls/CtlImageList.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Frame/Controls/CtlView.h"
#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliService.h"
#include "Game/Char/CharUiMsg.h"
#include "Game/Gadget/GadgetCli.h"
#include "Game/UiMsg.h"
#include "Text/ConstFont.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiCtl.h"
#include "View/AvApi.h"
#include "Windows/Skill/GmCtlSkImage.h"
#include "Windows/Skill/GmTipSkill.h"

namespace {

// The values arrive in UiMsgNpcInteract::source. They decide where the name comes from and which
// function sends the answer.
enum ESource : u32 { SOURCE_GADGET, SOURCE_CHARACTER };
// Anchor ids with a meaning of their own. Back and next merely get a different icon and are sent
// like others; close is handled here and not sent.
enum EChoice : u32 { CHOICE_BACK = 127, CHOICE_CLOSE = 128, CHOICE_NEXT = 130 };
// Indices into ICONS, except that ICON_WINDOW_BUTTON and ICON_SKILL have empty entries there: the
// first becomes a button of the window, the second is drawn by the skill image control.
enum EIcon : u32 {
    ICON_TALK = 11,
    ICON_WINDOW_BUTTON = 12,
    ICON_CLOSE = 15,
    ICON_NEXT = 21,
    ICON_BACK = 26,
    ICON_SKILL = 27,
    ICON_URL = 28,
};

// ---- One answer; the create parameter points to a UiMsgNpcChoice ----

constexpr u32 CHOICE_NOTIFY_CLICK = FRAME_NOTIFY_EX;  // param UiMsgNpcChoice, without its label

HFrameImageList s_iconLargeImageList, s_iconSmallImageList;

struct Icon {
    const HFrameImageList* images;
    u32 index;  // the next one is its highlighted form
};
// Pointers to the handles and not the handles themselves, since the table is constant while the
// lists are not made until Register.
constexpr const HFrameImageList *LARGE = &s_iconLargeImageList, *SMALL = &s_iconSmallImageList;
// The index of an icon is its place in this table: ICON_TALK, 11, is small image 0 and turns to 1
// in focus; ICON_BACK, 26, is small image 14 and turns to 15.
constexpr Icon ICONS[] = {
    {LARGE, 20}, {LARGE, 12}, {LARGE, 14}, {LARGE, 2},  {LARGE, 16}, {LARGE, 8},  {LARGE, 10}, {LARGE, 6},
    {LARGE, 22}, {LARGE, 18}, {LARGE, 24}, {SMALL, 0},  {},          {SMALL, 10}, {SMALL, 12}, {SMALL, 2},
    {LARGE, 0},  {LARGE, 2},  {SMALL, 4},  {SMALL, 20}, {SMALL, 18}, {SMALL, 6},  {SMALL, 8},  {LARGE, 4},
    {SMALL, 10}, {SMALL, 12}, {SMALL, 14}, {},          {SMALL, 16},
};
// An entry added or dropped would shift the icons behind it, so the count is tied to the last
// icon.
static_assert(arrsize(ICONS) == ICON_URL + 1);

class CChoice : public CUiCtl {
public:
    static void Register() {
        constexpr u32 FILE_LARGE_ICONS = 144536, FILE_SMALL_ICONS = 144537;
        // A second Register without Unregister in between would overwrite handles that are still
        // open.
        ASSERT(!s_iconLargeImageList);
        ASSERT(!s_iconSmallImageList);
        // Cells of 32 in 256 by 128 give 32 places, of which 26 are used. The highest index in the
        // table is 24, whose highlighted form is 25; for the small list it is 20 and 21 of 22.
        s_iconLargeImageList = UiCutImages(FILE_LARGE_ICONS, {256, 128}, {32, 32}, 26);
        s_iconSmallImageList = UiCutImages(FILE_SMALL_ICONS, {128, 64}, {16, 16}, 22);
    }
    static void Unregister() {
        // The handles are emptied as they are closed, which lets Register pass its asserts again.
        HandleClose(std::exchange(s_iconLargeImageList, {}));
        HandleClose(std::exchange(s_iconSmallImageList, {}));
    }

private:
    enum EChild : i32 { CHILD_LABEL, CHILD_ICON, CHILD_SKILL };
    static constexpr f32 ICON_GAP = 4, MIN_HEIGHT = 16;

    void OnFrameCreate(FrameParam createParam) override {
        ASSERT(createParam);
        // A copy, because the choice is needed again at the click, after the create message is
        // over.
        m_choice = *createParam.As<const UiMsgNpcChoice>();
        if (m_choice.icon == ICON_SKILL) {
            m_iconId = UiCreatePassive(m_frameId, 0, CHILD_SKILL, GmCtlSkImageProc);
            // For a skill, the value of the choice is the skill id, used for the picture and for
            // the tip alike.
            FrameSendMsg(m_iconId, GM_CTL_SKILL_IMAGE_MSG_SET_SKILL, m_choice.value);
            FrameSetTipPlacement(m_frameId, FRAME_TIP_TOP | FRAME_TIP_LEFT, FRAME_TIP_BOTTOM | FRAME_TIP_LEFT, {});
            GmTipSkillSet(m_frameId, {.skillId = m_choice.value});
        } else if (m_choice.icon < arrsize(ICONS) && ICONS[m_choice.icon].images) {
            // An icon beyond the table or with an empty entry gets here no image; m_iconId stays 0
            // and the label starts at the left edge.
            const CtlImageListImage image{*ICONS[m_choice.icon].images, ICONS[m_choice.icon].index};
            m_iconId = FrameCreate(m_frameId, 0, CHILD_ICON, CtlImageListProc, &image);
        }
        // Takes the label out of the stored copy, so that no pointer into the creator's message is
        // kept or sent along with a click.
        m_labelId = UiCreatePassive(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_LABEL, CtlTextMlProc,
                                    std::exchange(m_choice.label, nullptr));
        FrameSetTextStyle(m_labelId, TEXT_STYLE_CONTROL);
        FrameSetGamepadFlags(m_frameId, FRAME_GAMEPAD_CANDIDATE | FRAME_GAMEPAD_SNAP, 0);
    }

    void OnFocus(const FrameMsgMouseFocus& focus) {
        // Focus on a descendant counts as focus on the answer, so the highlight holds while the
        // mouse is over its parts.
        SetFocused(focus.newId && FrameIsDescendant(m_frameId, focus.newId));
    }
    void SetFocused(bool isFocused) {
        if (std::exchange(m_isFocused, isFocused) == isFocused) return;
        if (m_choice.icon == ICON_SKILL)
            FrameSendMsg(m_iconId, GM_CTL_SKILL_IMAGE_MSG_SHOW_OVERLAY_8, isFocused);
        else if (m_iconId)
            CtlImageListSetImageIndex(m_iconId, ICONS[m_choice.icon].index + isFocused);
        FrameSetTextStyle(m_labelId, isFocused ? TEXT_STYLE_CONTROL_HIGHLIGHT : TEXT_STYLE_CONTROL);
        FrameInvalidateLayers(m_frameId, 1 << FRAME_BORDER_LAYER);
    }
    void SetPressed(bool isPressed) {
        // The insets depend on this flag, so the layout has to be renewed along with the border.
        m_isPressed = isPressed;
        FrameInvalidateLayout(m_frameId);
        FrameInvalidateLayers(m_frameId, 1 << FRAME_BORDER_LAYER);
    }
    void OnFrameMouseDown(const FrameMsgMouse& mouse) override {
        if (UiIsClick(mouse)) SetPressed(true);
    }
    void OnFrameMouseUp(const FrameMsgMouse& mouse) override {
        // Reacts to button 0 alone, and then only after a press that began here. A release outside
        // restores the look without a click.
        if (mouse.button || !m_isPressed) return;
        SetPressed(false);
        // The click can lead to FrameClose on the window around this answer, so the notification
        // gets a copy on the stack and no member is used after it.
        const UiMsgNpcChoice choice = m_choice;
        if (mouse.inside) FrameNotify(m_frameId, CHOICE_NOTIFY_CLICK, &choice);
    }

    void OnFrameDraw(const FrameMsgDraw& draw) override {
        constexpr u32 FILE_FOCUSED = 134698, FILE_PLAIN = 134696;
        if (UiIsLayer(draw, FRAME_BORDER_LAYER))
            UiAddBorder(m_frameId, draw.frameRect, m_isFocused ? FILE_FOCUSED : FILE_PLAIN, {32, 32},
                        FRAME_BORDER_LAYER);
    }
    // Both sets add up to 8 on each axis: a press moves the content by 1 without changing its
    // size.
    void OnFrameGetInsets(Rect4f& insets) override { insets = m_isPressed ? Rect4f{5, 3, 3, 5} : Rect4f{4, 4, 4, 4}; }

    Size2f GetIconSize() const {
        if (m_choice.icon == ICON_SKILL) return {32, 32};
        // Without an icon the width is 0, but the height still keeps the row at 16 or more.
        return m_iconId ? FrameMeasure(m_iconId, {}) : Size2f{0, MIN_HEIGHT};
    }
    // For a skill 32 + 4 = 36, and 0 without an icon.
    f32 GetLabelLeft() const { return m_iconId ? GetIconSize().width + ICON_GAP : 0; }
    Size2f MeasureLabel(f32 width) const {
        // Of a width of 250, a skill icon leaves 214 to the label. The lower limit of 1 keeps the
        // width positive in a very narrow row.
        return FrameMeasure(m_labelId, {std::max(width - GetLabelLeft(), 1.0f), 0});
    }

    void OnFrameLayout(const FrameMsgLayout& layout) override {
        const auto place = [&](FrameId id, f32 left, Size2f size) {
            // Centres a part vertically: an icon of 16 in a row of 40 starts at 12.
            FrameSetRect(id, {left, (layout.size.height - size.height) / 2}, size);
        };
        if (m_iconId) place(m_iconId, 0, GetIconSize());
        place(m_labelId, GetLabelLeft(), {layout.size.width - GetLabelLeft(), MeasureLabel(layout.size.width).height});
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        const Size2f label = MeasureLabel(measure.maxSize.width);
        *measure.size = {GetLabelLeft() + label.width, std::max(GetIconSize().height, label.height)};
    }

    UiMsgNpcChoice m_choice{};
    FrameId m_iconId = 0, m_labelId = 0;
    bool m_isFocused = false, m_isPressed = false;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<FRAME_MSG_MOUSE_FOCUS, &CChoice::OnFocus>()};
};

u32 GmNpcChoiceProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CChoice>(hdr, msg, out);
}

// ---- The text and the answers below it ----

enum EPageMsg : u32 {
    PAGE_MSG_ANSWER = FRAME_MSG_EX,  // value: choice id
    PAGE_MSG_COUNT_CHOICES,          // out u32
};
enum EPageNotify : u32 {
    PAGE_NOTIFY_CLOSE = FRAME_NOTIFY_EX,
    PAGE_NOTIFY_BUTTON,  // param UiMsgNpcChoice
};

bool IsKnownUrl(u32 urlId) {
    char url[256] = {};
    // An id out of range leaves the buffer zeroed, and the empty string then counts as unknown.
    if (urlId != URL_ID_NONE && urlId < URL_IDS) UrlGet(urlId, arrsize(url), url);
    return url[0];
}

// Holds the text and, below it, the answers. Those from the text stand before those that arrive by
// message, whichever come first, and at most one successful answer is sent for the whole talk.
class CPage : public CUiCtl {
    static constexpr f32 CHOICE_WIDTH = 250, CHOICE_GAP = 4;

    void OnFrameCreate(FrameParam createParam) override {
        ASSERT(createParam);
        const auto& talk = *createParam.As<const UiMsgNpcInteract>();
        ASSERT(talk.text && talk.text[0]);
        m_source = talk.source;
        // The anchors of the text come back as CTL_TEXT_ML_NOTIFY_ANCHORS, from which
        // SetTextChoices makes answers.
        m_textId = FrameCreate(m_frameId, CTL_TEXT_ML_STYLE_LIST_ANCHORS | UI_STYLE_IN_LAYOUT, GM_NPC_PAGE_CHILD_TEXT,
                               CtlTextMlProc, talk.text);
        CtlTextMlSetThirdColor(m_textId, &UI_COLOR_TEXT);
    }

    // Reads the children anew at each call, in their order on the page, so no separate list has to
    // follow creation and destruction. Window buttons are not among them, being children of the
    // window.
    TArray<FrameId> GetChoices() const {
        TArray<FrameId> choices;
        UiForEachChild(m_frameId, [&](FrameId id) {
            if (FrameGetChildCode(id) != GM_NPC_PAGE_CHILD_TEXT) choices.Add(id);
        });
        return choices;
    }

    FrameId AddChoice(EGmNpcPageChild code, const UiMsgNpcChoice& choice, FrameId beforeId) const {
        const FrameId id = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, code, GmNpcChoiceProc, &choice);
        FrameSetUserData(id, choice.choice);
        // With 0 there is no neighbour to stand before, and the answer goes to the end.
        FrameReorder(id, 1, beforeId);
        return id;
    }
    void AddServerChoice(const UiMsgNpcChoice& choice) {
        if (choice.icon == ICON_WINDOW_BUTTON) {
            FrameNotify(m_frameId, PAGE_NOTIFY_BUTTON, &choice);
        } else {
            const FrameId id = AddChoice(GM_NPC_PAGE_CHILD_CHOICE, choice, 0);
            // Remembers the first one as the mark before which the text's answers go: with S1 and
            // S2 present, anchors A and B give A, B, S1, S2.
            if (!m_firstServerChoiceId) m_firstServerChoiceId = id;
        }
        FrameGamepadEnable(m_frameId);
    }
    void SetTextChoices(const CtlTextMlAnchors& links) const {
        // A new list of anchors replaces the old answers. The loop ends because a destroyed child
        // is no longer found by its code.
        while (const FrameId id = Child(GM_NPC_PAGE_CHILD_TEXT_CHOICE))
            FrameDestroy(id);
        for (const CtlTextMlAnchor& link : std::span(links.anchors, links.count)) {
            const u32 icon = link.id == CHOICE_BACK    ? ICON_BACK
                             : link.id == CHOICE_CLOSE ? ICON_CLOSE
                             : link.id == CHOICE_NEXT  ? ICON_NEXT
                                                       : ICON_TALK;
            // The label is shown as coded text, so the plain words of the anchor are wrapped as an
            // argument of TEXT_LITERAL. The anchor id becomes the choice id.
            AddChoice(GM_NPC_PAGE_CHILD_TEXT_CHOICE,
                      {icon, TextEncodeIdArgs(TEXT_LITERAL, {{TEXT_STR1, link.text}}), link.id, 0},
                      m_firstServerChoiceId);
        }
        FrameGamepadEnable(m_frameId);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == GM_NPC_PAGE_CHILD_TEXT) {
            if (notify.notifyId == CTL_TEXT_ML_NOTIFY_ANCHORS) SetTextChoices(*notify.data.As<CtlTextMlAnchors>());
        } else if (notify.notifyId == CHOICE_NOTIFY_CLICK) {
            Choose(*notify.param.As<const UiMsgNpcChoice>());
        }
    }
    void Choose(const UiMsgNpcChoice& choice) {
        // Closing comes first and sends nothing. A link with a known address delays the answer
        // until it has been opened or declined; with an unknown address the choice is answered at
        // once.
        if (choice.choice == CHOICE_CLOSE) return FrameNotify(m_frameId, PAGE_NOTIFY_CLOSE);
        if (choice.icon != ICON_URL || !IsKnownUrl(choice.value)) return Answer(choice.choice);
        // Set before UiOpenUrl, so that a reply arriving during the call already finds it.
        m_urlChoice = choice.choice;
        UiOpenUrl(choice.value);
    }
    void OnUrl() {
        // Emptied as it is read, so one link leads to one answer even if further link messages
        // follow.
        if (m_urlChoice) Answer(*std::exchange(m_urlChoice, {}));  // other links are none of this talk
    }
    u32 CountChoices() const { return GetChoices().Count(); }
    void Answer(u32 choice) {
        const auto send = m_source == SOURCE_GADGET ? CharCliSendGadgetDialogChoice : CharCliSendDialogChoice;
        // Once a send has succeeded, the short circuit skips later ones. A failed send leaves the
        // flag false, and the player can choose again.
        m_isAnswered = m_isAnswered || send(choice);
    }

    // Tells each child how far below the top it begins, and its size. Answers the height of all.
    template <class F>
    f32 Stack(f32 width, const F& place) const {
        // With a text of 60, a line of 14 and two answers of 24, the answers begin at 74 and 102
        // and the result is 126, the gap after the last being taken off. Without answers the line
        // below the text still counts.
        f32 depth = FrameMeasure(m_textId, {width, 0}).height;
        place(m_textId, 0, Size2f{width, depth});
        depth += FrameGetTextHeight(m_frameId);
        const TArray<FrameId> choices = GetChoices();
        for (const FrameId id : choices) {
            Size2f size{std::min(width, CHOICE_WIDTH), 0};
            size.height = FrameMeasure(id, size).height;
            place(id, depth, size);
            depth += size.height + CHOICE_GAP;
        }
        return choices.Count() ? depth - CHOICE_GAP : depth;
    }
    void OnFrameLayout(const FrameMsgLayout& layout) override {
        Stack(layout.size.width, [&](FrameId id, f32 depth, Size2f size) {
            // Turns depth from the top into a position from the bottom: in a height of 126, the
            // answer at depth 74 with height 24 lies at 28. Answers narrower than the page are
            // centred.
            FrameSetRect(id, {(layout.size.width - size.width) / 2, layout.size.height - depth - size.height}, size);
        });
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        *measure.size = {measure.maxSize.width, Stack(measure.maxSize.width, [](FrameId, f32, Size2f) {})};
    }
    void OnFrameGamepadTarget(Coord2f, FrameGamepadTarget& target) override {
        // Sends the gamepad to the first answer; without answers the target stays as it came.
        if (const TArray<FrameId> choices = GetChoices(); choices.Count()) target.redirectId = choices[0];
    }

    u32 m_source = SOURCE_CHARACTER;
    FrameId m_textId = 0, m_firstServerChoiceId = 0;
    bool m_isAnswered = false;
    std::optional<u32> m_urlChoice;  // sent when the link has been dealt with

public:
    static constexpr UiHandler HANDLERS[] = {
        UiOn<PAGE_MSG_ANSWER, &CPage::Answer>(), UiOn<PAGE_MSG_COUNT_CHOICES, &CPage::CountChoices>(),
        UiOn<UI_MSG_NPC_CHOICE, &CPage::AddServerChoice>(), UiOn<UI_MSG_URL_DECLINED, &CPage::OnUrl>(),
        UiOn<UI_MSG_URL_OPENED, &CPage::OnUrl>()};
};

u32 GmNpcPageProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CPage>(hdr, msg, out);
}

// ---- The window ----

class CInteract : public CUiCtl {
    static constexpr f32 MIN_WIDTH = 272, MAX_VIEW_HEIGHT = 350, BUTTON_WIDTH = 100, NAME_TARGET_GAP = 20;

    void OnFrameCreate(FrameParam createParam) override {
        ASSERT(createParam);
        const auto& talk = *createParam.As<const UiMsgNpcInteract>();
        // An invalid agent or another source gives no name; m_nameId stays 0, and measuring and
        // layout leave out the head.
        if (AvValidate(talk.agentId) && talk.source <= SOURCE_CHARACTER) {
            const auto getName = talk.source == SOURCE_GADGET ? GadgetCliGetName : CharCliAgentGetName;
            m_nameId =
                FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, GM_NPC_CHILD_NAME, CtlTextProc, getName(talk.agentId));
            FrameSetTextStyle(m_nameId, TEXT_STYLE_HEADER_2);
        }
        m_viewId = FrameCreate(m_frameId, CTL_VIEW_STYLE_SCROLL_ON_RIGHT | UI_STYLE_IN_LAYOUT, GM_NPC_CHILD_VIEW,
                               UiCtlViewProc);
        // The page reads the same UiMsgNpcInteract as this window, so the parameter is passed on
        // unchanged.
        CtlViewSetPage(m_viewId, 0, GmNpcPageProc, createParam);
        FrameSetGamepadFlags(m_frameId, FRAME_GAMEPAD_NAVIGABLE, 0);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        // Button clicks go through the page as well, so they share its guard against a second
        // answer.
        if (notify.childCode == GM_NPC_CHILD_BUTTON && notify.notifyId == CTL_BTN_NOTIFY_CLICK)
            FrameSendMsg(m_viewId, PAGE_MSG_ANSWER, FrameGetUserData(notify.frameId));
        if (notify.childCode != GM_NPC_CHILD_VIEW) return;
        if (notify.notifyId == PAGE_NOTIFY_CLOSE) return FrameClose(m_frameId);
        if (notify.notifyId != PAGE_NOTIFY_BUTTON) return;
        const auto& choice = *notify.param.As<const UiMsgNpcChoice>();
        const FrameId id = FrameCreate(m_frameId, CTL_BTN_STYLE_NO_BOX | UI_STYLE_IN_LAYOUT, GM_NPC_CHILD_BUTTON,
                                       UiCtlBtnProc, choice.label);
        FrameSetUserData(id, choice.choice);
        FrameReorder(id, 0);
        // The newest button goes to the front, and layout starts at the right edge: A and then B
        // gives {B, A}, which reads A, B on the screen.
        m_buttons.insert(m_buttons.begin(), id);
    }

    static Size2f MeasureButton(FrameId id) {
        const Size2f size = FrameMeasure(id, {});
        // Used for both measuring and layout, so the row takes the width that was asked for.
        return {std::max(size.width, BUTTON_WIDTH), size.height};
    }
    Size2f MeasureButtons() const {
        Size2f row;
        for (const FrameId id : m_buttons) {
            const Size2f size = MeasureButton(id);
            row = {row.width + size.width, std::max(row.height, size.height)};
        }
        return row;
    }
    f32 MeasureHead() const { return m_nameId ? FrameMeasure(m_nameId, {}).height + FrameGetTextHeight(m_frameId) : 0; }

    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        const Size2f buttons = MeasureButtons();
        const f32 width = std::max(buttons.width, MIN_WIDTH), taken = buttons.height + MeasureHead();
        // The view gets what the head and the buttons leave, between 1 and 350. With 58 taken, a
        // height of 500 allows 350 and one of 300 allows 242; longer text scrolls.
        const f32 limit = std::clamp(measure.maxSize.height - taken, 1.0f, MAX_VIEW_HEIGHT);
        *measure.size = {width, taken + FrameMeasure(m_viewId, {width, limit}).height};
    }
    void OnFrameLayout(const FrameMsgLayout& layout) override {
        if (m_nameId) {
            const Size2f name = FrameMeasure(m_nameId, {});
            FrameSetRect(m_nameId, {0, layout.size.height - name.height}, name);
            // A point 20 to the right of the name at half its height, kept for the gamepad when
            // there is nothing to choose.
            m_nameTarget = {name.width + NAME_TARGET_GAP, layout.size.height - name.height / 2};
        }
        f32 left = layout.size.width;
        for (const FrameId id : m_buttons) {
            const Size2f size = MeasureButton(id);
            // Moves left before placing: in a width of 300, buttons of 100 and 120 begin at 200
            // and 80.
            FrameSetRect(id, {left -= size.width, 0}, size);
        }
        const f32 bottom = MeasureButtons().height;
        // The view fills what lies between the button row and the head, and shrinks to 0 if they
        // leave no room.
        FrameSetRect(m_viewId, {0, bottom},
                     {layout.size.width, std::max(layout.size.height - MeasureHead() - bottom, 0.0f)});
    }
    void OnFrameGamepadTarget(Coord2f, FrameGamepadTarget& target) override {
        // Starts at 0, which holds if the view gives no count.
        u32 choices = 0;
        FrameSendMsg(m_viewId, PAGE_MSG_COUNT_CHOICES, {}, &choices);
        if (!m_buttons.empty())
            target.redirectId = m_buttons.back();
        else if (choices)
            target.redirectId = m_viewId;
        else if (m_nameId)
            target.point = m_nameTarget;
    }

    FrameId m_nameId = 0, m_viewId = 0;
    std::vector<FrameId> m_buttons;  // from the right
    Coord2f m_nameTarget;
};

}  // namespace

u32 GmNpcInteractProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CInteract>(hdr, msg, out);
}
