/*
 * Runs a button that shows the icon of the current choice and opens a menu of the alternatives,
 * one control for five kinds of choice. The message that arrives selects a row of s_modes and
 * carries the current value; CSkListMenu refills the menu if the kind has changed, then updates
 * the button's icon and tip. A pick by the player takes the same path through Choose and is then
 * reported to the parent. CMenuItem draws the button as well as the icons in the menu, from two
 * static image lists that Register has to cut before anything is drawn.
 */
#include <utility>

#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlDropMenu.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiCtl.h"
#include "Ui/Core/UiTip.h"
#include "Windows/Skill/GmCtlSkListInternal.h"

// The small buttons above a skill list. Each shows the icon of what is chosen and opens a menu of the choices.

namespace {

constexpr u32 FILE_BUTTONS = 293022, FILE_ICONS = 277156, FILE_HIGHLIGHT = 152636;
constexpr u32 TEXT_FILTER_DISABLED = 58762;

// The value is what messages and notifications carry. The label is shown in the menu, the tip on
// the button while this is the choice.
struct MenuChoice {
    u32 value;
    u32 icon;  // cell of the sheet; the next one is pressed
    u32 label;
    u32 tip;
};
// Also the number of cells cut from the sheet, so it is one past the last valid index. The highest
// cell in use is 35, the pressed form of icon 34.
constexpr u32 ICON_NONE = 36;
constexpr u32 ICON_FLAG_DISABLED = 6, ICON_RARITY_DISABLED = 11;

// In the order of their menus.
constexpr MenuChoice s_rarities[] = {{2, 12, 57742, 57743}, {1, 14, 57740, 57741}, {0, 16, 57738, 57739}};
constexpr MenuChoice s_flags[] = {{0, 7, 57749, 57750}, {1, 9, 57747, 57748}};
constexpr MenuChoice s_sortMethods[] = {
    {SKILL_LIST_SORT_ATTRIBUTE, 18, 901, 57811},    {SKILL_LIST_SORT_PROFESSION, 24, 57816, 57817},
    {SKILL_LIST_SORT_TYPE, 28, 57825, 57826},       {SKILL_LIST_SORT_COST, 22, 57814, 57815},
    {SKILL_LIST_SORT_ACTIVATION, 30, 57827, 57828}, {SKILL_LIST_SORT_RECHARGE, 26, 57823, 57824},
    {SKILL_LIST_SORT_ELITE, 12, 59867, 59868},      {SKILL_LIST_SORT_CHAPTER, 20, 57812, 57813},
};
constexpr MenuChoice s_viewModes[] = {
    {SKILL_LIST_VIEW_ROWS, 0, 57751, 57752},
    {SKILL_LIST_VIEW_SMALL_ICONS, 2, 57755, 57756},
    {SKILL_LIST_VIEW_LARGE_ICONS, 4, 57753, 57754},
};
constexpr MenuChoice s_sealedDecks[] = {{1, 34, 89070, 89071}, {0, 32, 89072, 89073}};

// The tip for the disabled state replaces that of the choice while the button can't be used.
struct MenuMode {
    std::span<const MenuChoice> choices;
    u32 notifyId;
    u32 disabledTip;
};
// Must keep the order of EGmSkMenuMsg, because Set finds the row by subtracting
// GM_SK_MENU_MSG_RARITY: the sort method is row 2. View modes and sealed decks report through the
// same notification, so the parent has to know which of them it asked for.
constexpr MenuMode s_modes[] = {
    // by message
    {s_rarities, GM_SK_MENU_NOTIFY_RARITY, TEXT_FILTER_DISABLED},
    {s_flags, GM_SK_MENU_NOTIFY_FLAG, TEXT_FILTER_DISABLED},
    {s_sortMethods, GM_SK_MENU_NOTIFY_SORT_METHOD, TEXT_UNKNOWN},
    {s_viewModes, GM_SK_MENU_NOTIFY_VIEW, TEXT_UNKNOWN},
    {s_sealedDecks, GM_SK_MENU_NOTIFY_VIEW, TEXT_UNKNOWN},
};

// The button, and the icon before each choice.
class CMenuItem : public CUiCtl {
public:
    static constexpr FrameMsgProc BASE = UiCtlMenuBtnProc;
    // Both lists are shared by all items. A second call without Unregister between them would
    // overwrite the handles without closing them.
    static void Register() {
        sm_backgroundImageList = UiCutImages(FILE_BUTTONS, {64, 64}, {24, 24}, 3);
        sm_iconImageList = UiCutImages(FILE_ICONS, {256, 128}, {24, 24}, ICON_NONE);
    }
    static void Unregister() {
        // The exchange empties the static before the close, so no closed handle stays behind.
        HandleClose(std::exchange(sm_backgroundImageList, {}));
        HandleClose(std::exchange(sm_iconImageList, {}));
    }

    bool OnMessage(u32 msgId, FrameParam msg, void*) override {
        if (msgId != FRAME_MSG_DRAW_PART) return false;
        DrawPart(UiMsgAs<FrameMsgDrawPart>(msg));
        return true;
    }
    // The enabled state decides the background cell and the icon, so a change needs a new drawing.
    void OnFrameEnable(bool) override { Redraw(); }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = {23, 23}; }

private:
    // The state of a part is the icon cell that CSkListMenu gave for the menu entry or set on the
    // button.
    void DrawPart(const FrameMsgDrawPart& part) const {
        const bool isEnabled = FrameIsEnabled(m_frameId);
        const auto add = [&](HFrameImageList images, u32 index) {
            FrameAddImage(m_frameId, part.rect, images, index, part.layer, part.data.As<HGrModel>());
        };
        switch (part.part) {
            case UI_MENU_BTN_PART_BODY:
            case UI_MENU_BTN_PART_BODY_DOWN:
                // Cell 0 is the disabled background, 1 the normal one and 2 the pressed one.
                return add(sm_backgroundImageList, !isEnabled ? 0 : part.part == UI_MENU_BTN_PART_BODY ? 1 : 2);
            case UI_MENU_BTN_PART_HIGHLIGHT:
                return FrameAddArt(m_frameId, part.rect, ConstFileName(FILE_HIGHLIGHT), {32, 32}, {}, {32, 32},
                                   GR_TEXOP_MODULATE_2X, GR_TEXFLAG_DXTL, part.layer, part.data.As<HGrModel>());
            case UI_MENU_BTN_PART_PICTURE:
            case UI_MENU_BTN_PART_PICTURE_DOWN:
                // The button starts in this state and keeps it until the first Choose; the sheet
                // has no such cell to draw.
                if (part.state == ICON_NONE) return;
                // The comparison adds 1 for the pressed part, so icon 7 is drawn as 8 while held
                // down. A disabled icon has no pressed form.
                return add(sm_iconImageList, isEnabled ? part.state + (part.part == UI_MENU_BTN_PART_PICTURE_DOWN)
                                                       : GetDisabledIcon(part.state));
        }
    }
    static u32 GetDisabledIcon(u32 icon) {  // only the filters have one
        const auto isOf = [=](std::span<const MenuChoice> choices) {
            return std::ranges::count(choices, icon, &MenuChoice::icon) != 0;
        };
        // Works from the icon alone, since an item doesn't know its mode: 7 and 9 become 6, while
        // 12, 14 and 16 become 11. An icon in neither table is returned as it is.
        return isOf(s_flags) ? ICON_FLAG_DISABLED : isOf(s_rarities) ? ICON_RARITY_DISABLED : icon;
    }

    static inline HFrameImageList sm_backgroundImageList, sm_iconImageList;
};
constexpr FrameMsgProc GmCtlSkListMenuItemProc = UiCtlProc<CMenuItem>;

class CSkListMenu : public CUiCtl {
public:
    void OnFrameCreate(FrameParam) override {
        // The menu starts without entries or icon, because the kind of choice is unknown until the
        // first message arrives.
        const UiCtlDropMenuCreate create{GmCtlSkListMenuItemProc, ICON_NONE};
        m_menuId = FrameCreate(m_frameId, FRAME_STYLE_FILL | FRAME_STYLE_PARENT_SIZE, 0, UiCtlDropMenuProc, &create);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        // Before the first Set there are no choices to offer and no notification to send.
        if (!m_menuMode) return;
        if (notify.notifyId == UI_DROP_MENU_NOTIFY_FILL) {
            for (const MenuChoice& choice : m_menuMode->choices) {
                UiCtlDropMenuAdd(m_menuId, {choice.value, nullptr, GmCtlSkListMenuItemProc, choice.icon,
                                            TextEncodeId(choice.label)});
            }
        } else if (notify.notifyId == UI_DROP_MENU_NOTIFY_CHOOSE) {
            // The button is updated first, so it already shows the new choice when the parent
            // hears of it.
            Choose(notify.param.Value());
            FrameNotify(m_frameId, m_menuMode->notifyId, notify.param);
        }
    }
    void OnFrameEnable(bool isEnabled) override {
        // The menu must change state before Choose runs, as Choose asks the menu whether it is
        // enabled to pick the tip. Choosing the same value again is what renews that tip.
        FrameEnable(m_menuId, isEnabled);
        if (m_choice) Choose(m_choice->value);
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        *measure.size = FrameMeasure(m_menuId, measure.maxSize);
    }

private:
    template <u32 MSG>
    void Set(u32 value) {
        const MenuMode* mode = &s_modes[MSG - GM_SK_MENU_MSG_RARITY];
        // The exchange stores the new mode before the refill is requested, since OnFrameNotify
        // takes the entries from m_menuMode. Messages of the same kind leave the menu's entries
        // alone.
        if (std::exchange(m_menuMode, mode) != mode) FrameSendMsg(m_menuId, UI_DROP_MENU_MSG_REFILL);
        // The flag table knows only 0 and 1, so any nonzero value, such as a masked bit of 4, is
        // folded to 1.
        Choose(MSG == GM_SK_MENU_MSG_FLAG ? value != 0 : value);
    }
    // Needs m_menuMode to be set, and a value that is among the choices of that mode; any other
    // ends in the assertion.
    void Choose(u32 value) {
        const auto choice = std::ranges::find(m_menuMode->choices, value, &MenuChoice::value);
        if (choice == m_menuMode->choices.end()) ASSERT_SWITCH(value);
        // The pointer stays valid because the tables are constants with static lifetime.
        m_choice = &*choice;
        FrameSendMsg(m_menuId, UI_DROP_MENU_MSG_SET_BUTTON_STATE, m_choice->icon);
        UiTipSetText(UiGet<FrameId>(m_menuId, UI_DROP_MENU_MSG_GET_BUTTON),
                     TextEncodeId(FrameIsEnabled(m_menuId) ? m_choice->tip : m_menuMode->disabledTip));
    }

    FrameId m_menuId = 0;
    const MenuMode* m_menuMode = nullptr;
    // Null until the first Choose, which OnFrameEnable has to allow for.
    const MenuChoice* m_choice = nullptr;

public:
    static constexpr UiHandler HANDLERS[] = {
        UiOn<GM_SK_MENU_MSG_RARITY, &CSkListMenu::Set<GM_SK_MENU_MSG_RARITY>>(),
        UiOn<GM_SK_MENU_MSG_FLAG, &CSkListMenu::Set<GM_SK_MENU_MSG_FLAG>>(),
        UiOn<GM_SK_MENU_MSG_SORT_METHOD, &CSkListMenu::Set<GM_SK_MENU_MSG_SORT_METHOD>>(),
        UiOn<GM_SK_MENU_MSG_VIEW_MODE, &CSkListMenu::Set<GM_SK_MENU_MSG_VIEW_MODE>>(),
        UiOn<GM_SK_MENU_MSG_SEALED_DECK, &CSkListMenu::Set<GM_SK_MENU_MSG_SEALED_DECK>>()};
};

}  // namespace

u32 GmCtlSkListMenuProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CSkListMenu>(hdr, msg, out);
}
