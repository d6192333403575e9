/*
 * Builds two controls for touch screens out of existing frame procedures: a dialog that wraps one
 * page of the game, and a grid of skill slots, weapon sets and target buttons. The menu uses one
 * table to get from page to dialog and back. The cluster creates its children under fixed codes,
 * places them by the same codes, and turns their clicks into notifications of its own, so the
 * codes, the cell table and the command list have to agree.
 */
#include "GameView/GmMobile.h"

#include <algorithm>
#include <optional>

#include "Frame/Controls/CtlBtn.h"
#include "Game/Char/CharConstWire.h"
#include "Game/Item/ItemInventory.h"
#include "GameView/GmViewInternal.h"
#include "Image/ImgFormat.h"
#include "Pregame/Options/DlgOptions.h"
#include "Text/ConstFile.h"
#include "Text/ConstKey.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Core/UiCtl.h"
#include "Windows/Hud/GmSkBar.h"
#include "Windows/Hud/GmWeaponBar.h"

namespace {

// ---- The menu ----

constexpr u32 s_pageDialogs[MOBILE_PAGES] = {
    DLGS,
    DLG_FRIENDS,
    DLG_GUILD,
    DLG_HELP_GUIDE,
    DLG_ATTRIBUTES,
    DLG_INVENTORY,
    DLG_INV_ACCOUNT,
    DLG_INV_AUXILIARY,
    DLG_MAP_WINDOW,
    DLG_OBSERVE_SELECT,
    DLGS,
    DLG_PARTY_SEARCH,
    DLG_PVP_ITEM_CREATE,
    DLG_QUEST,
    DLG_SCORE_CHART,
    DLG_DECK_BUILDER,
    DLG_TRADE,
};

// Page 10 is tested first because its table entry, like that of page 0, is the filler DLGS. Page 0
// and pages from 17 up give null.
FrameMsgProc GetPageProc(u32 page) {
    if (page == MOBILE_PAGE_OPTIONS) return DlgOptionsProc;
    return page && page < MOBILE_PAGES ? DialogGetProc(s_pageDialogs[page]) : nullptr;
}

// ---- The parts of the cluster ----

class CMobileWeaponBar : public CUiCtl {
public:
    static constexpr FrameMsgProc BASE = GmWeaponBarProc;

    bool OnMessage(u32 msgId, FrameParam msg, void*) override {  // in place of the bar's own layout
        if (msgId != FRAME_MSG_LAYOUT) return false;
        const Size2f size = UiMsgAs<FrameMsgLayout>(msg).size;
        // The sets share the width equally. A place follows from the number of the set, so a
        // missing slot leaves its gap and does not shift the others.
        const f32 width = size.width / ITEM_PLAYER_EQUIP_SETS;
        for (u32 set = 0; set < ITEM_PLAYER_EQUIP_SETS; ++set)
            if (const FrameId id = Child(GmWeaponBarSlotCode(set)))
                FrameSetRect(id, {static_cast<f32>(set) * width, 0}, {width, size.height});
        return true;
    }

private:
    // Takes all the room offered, since the grid of the cluster decides the size.
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = measure.maxSize; }
};

// Shows the weapon set icon and acts as one large button. The icon gives up its mouse flags so
// that presses reach this frame.
class CWeaponTap : public CUiCtl {
    void OnFrameCreate(FrameParam) override {
        FrameSetMouseFlags(FrameCreate(m_frameId, FRAME_STYLE_FILL, 0, GmWeaponSetIconProc), 0, FRAME_ALL_FLAGS);
    }
    void OnFrameMouseDown(const FrameMsgMouse& mouse) override {
        // The first button pressed is the one that counts until it is released. Press 0, press 1,
        // release 1 does nothing; releasing 0 then makes the click. A release without a press
        // fails the comparison too, as the optional is empty.
        if (!m_button) m_button = mouse.button;
    }
    void OnFrameMouseUp(const FrameMsgMouse& mouse) override {
        if (m_button != mouse.button) return;
        m_button.reset();
        FrameNotify(m_frameId, CTL_BTN_NOTIFY_CLICK);
    }

    std::optional<u32> m_button;  // that is held
};

constexpr FrameMsgProc MobileWeaponTapProc = UiCtlProc<CWeaponTap>;

// A button that is nothing but its picture.
u32 MobileImageButtonProc(const FrameHdr* hdr, const void* msg, void* out) {
    // Answering here without the default procedure leaves the body undrawn, while the other parts
    // are still drawn by the button.
    if (hdr->msgId == FRAME_MSG_DRAW_PART && static_cast<const FrameMsgDrawPart*>(msg)->part == CTL_BTN_PART_BODY)
        return 0;
    if (hdr->msgId != CTL_BTN_MSG_GET_METRICS) return FrameDefProc(hdr, msg, out);
    *static_cast<CtlBtnMetrics*>(out) = {.imageMode = CTL_BTN_IMAGE_FIT, .insets = {-8, -8, -8, -8}};
    return 0;
}

// ---- The cluster ----

enum EClusterChild : i32 { CHILD_SLOT = 0, CHILD_WEAPON_BAR = 9, CHILD_WEAPON_TAP = 14, CHILD_COMMAND = 15 };
// The position in this list is also the index of the picture in the image list and the offset of
// the child code from CHILD_COMMAND, so a change of order has to be matched in the art.
constexpr u32 s_commands[] = {CONST_KEY_FOE_PREVIOUS, CONST_KEY_FOE_NEAREST, CONST_KEY_FOE_NEXT};

// A rectangle in units of the grid. Rows count from the bottom, as frame coordinates grow upwards.
struct Cells {
    i32 code;
    f32 column, row;
    f32 columns = 1, rows = 1;
};
// Three command buttons of 2/3 column fill exactly two columns, from 2 to 4.
constexpr f32 GRID_COLUMNS = 6, GRID_ROWS = 5, COMMAND_COLUMNS = 2.0f / 3;
constexpr Cells s_cells[] = {
    {0, 2, 2},
    {1, 3, 2},
    {2, 2, 1},
    {3, 3, 1},
    {4, 4, 4},
    {5, 5, 4},
    {6, 4, 3},
    {7, 5, 3},
    {CHILD_WEAPON_BAR, 2, 0, 4},
    {CHILD_WEAPON_TAP, 4, 1, 2, 2},
    {CHILD_COMMAND, 2, 3, COMMAND_COLUMNS},
    {CHILD_COMMAND + 1, 2 + COMMAND_COLUMNS, 3, COMMAND_COLUMNS},
    {CHILD_COMMAND + 2, 2 + 2 * COMMAND_COLUMNS, 3, COMMAND_COLUMNS},
};
// Slot codes run from 0, so this has to stay below CHILD_WEAPON_BAR, and each slot needs its entry
// in s_cells, which has 0 to 7.
constexpr i32 SLOTS = CHAR_SKILL_HOTKEYS;

class CActionCluster : public CUiCtl {
    void OnFrameCreate(FrameParam) override {
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);  // the world shows between the buttons
        u32 slotStyles = SKILL_SLOT_STYLE_NO_HOTKEY_LABEL;
        // Passes on just these two styles of the cluster to its slots; others are not forwarded.
        for (const u32 style : {SKILL_SLOT_STYLE_USE_ON_CLICK, SKILL_SLOT_STYLE_DECK_BUILDER_BUTTON})
            if (FrameTestStyles(m_frameId, style)) slotStyles |= style;
        for (i32 slot = 0; slot < SLOTS; ++slot) {
            FrameCreate(m_frameId, slotStyles, CHILD_SLOT + slot, GmSkSlotProc, slot);
            Send(CHILD_SLOT + slot, SKILL_SLOT_MSG_SET_EDGE, u32{SKILL_BAR_EDGE_BOTTOM});
        }
        FrameCreate(m_frameId, 0, CHILD_WEAPON_BAR, UiCtlProc<CMobileWeaponBar>);
        FrameCreate(m_frameId, 0, CHILD_WEAPON_TAP, MobileWeaponTapProc);

        constexpr u32 FILE_COMMANDS = 382154;
        const HFrameImageList images =
            FrameImageListCreateFromArt(GR_FORMAT_ARGB8888, GR_TEXOP_BLEND, 0, {64, 64}, {256, 64},
                                        ConstFileName(FILE_COMMANDS), arrsize(s_commands));
        for (u32 i = 0; i < arrsize(s_commands); ++i) {
            const FrameId id = FrameCreate(m_frameId, 0, CHILD_COMMAND + static_cast<i32>(i), CtlBtnProc);
            FrameSubclass(id, MobileImageButtonProc);
            CtlBtnSetImage(id, images, i);
        }
        // The buttons have taken their pictures by now; the loop above needs the list open.
        HandleClose(images);
    }
    void OnFrameLayout(const FrameMsgLayout& layout) override {
        // In a cluster of 600 by 500 a cell is 100 by 100, so the weapon tap lies at (400, 100)
        // and measures 200 by 200. Child must find each code of the table, so an entry added there
        // needs a child created above.
        const f32 width = layout.size.width / GRID_COLUMNS, height = layout.size.height / GRID_ROWS;
        for (const Cells& cells : s_cells)
            FrameSetRect(Child(cells.code), {cells.column * width, cells.row * height},
                         {cells.columns * width, cells.rows * height});
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId != CTL_BTN_NOTIFY_CLICK) return;
        // Clicks of skill slots and of the weapon bar match neither branch, as their codes are
        // below 14. Code 16 becomes s_commands[1], the nearest foe.
        if (notify.childCode == CHILD_WEAPON_TAP)
            FrameNotify(m_frameId, MOBILE_ACTION_NOTIFY_INTERACT);
        else if (notify.childCode >= CHILD_COMMAND)
            FrameNotify(m_frameId, MOBILE_ACTION_NOTIFY_COMMAND, s_commands[notify.childCode - CHILD_COMMAND]);
    }
    // Hands the agent to each slot, so that the owner can treat the cluster like a single slot.
    void SetAgent(u32 agentId) {
        for (i32 slot = 0; slot < SLOTS; ++slot)
            Send(CHILD_SLOT + slot, SKILL_SLOT_MSG_SET_AGENT, agentId);
    }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<SKILL_SLOT_MSG_SET_AGENT, &CActionCluster::SetAgent>()};
};

}  // namespace

u32 MobileActionClusterProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CActionCluster>(hdr, msg, out);
}

u32 MobileMenuGetPage(u32 dialog) {
    // The aggregate inventory has no page of its own and shares that of the inventory. A dialog
    // that is not found gives the end of the table, 17, which the remainder turns into 0, the page
    // for none.
    const u32* const page = std::ranges::find(s_pageDialogs, dialog == DLG_INV_AGGREGATE ? u32{DLG_INVENTORY} : dialog);
    return static_cast<u32>(page - s_pageDialogs) % MOBILE_PAGES;
}

u32 MobileMenuProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE: {
            // Names the dialog as the base of this class. Its create parameter is emptied, because
            // the one of this window is a page number, which is read at FRAME_MSG_CREATE below.
            const auto& create = *static_cast<const FrameMsgClassCreate*>(msg);
            *create.baseProc = UiCtlDlgProc;
            *create.baseFlags = UI_DLG_CLOSE | UI_DLG_TITLE;
            *create.baseCreateParam = {};
            return 0;
        }
        case FRAME_MSG_CREATE: {
            const u32 page = static_cast<const FrameMsgCreate*>(msg)->createParam.Value();
            // A page without a procedure leaves the window empty. The page number becomes the
            // child code.
            if (const FrameMsgProc proc = GetPageProc(page))
                FrameCreate(hdr->frameId, FRAME_STYLE_FILL, static_cast<i32>(page), proc);
            // Goes on to the default procedure, so the dialog below gets the message too.
            break;
        }
    }
    return FrameDefProc(hdr, msg, out);
}
