/*
 * Carries out the items of the start menu, whether chosen in the menu or clicked as icons, and
 * keeps those icons on the view. Both notification handlers lead to GmViewStartMenuCommand, which
 * opens or toggles what belongs to the item. An icon is known by its child code,
 * CONTROL_START_ICON plus the item, and the handlers convert between the two.
 */
#include "Game/Mission/MsCliConfig.h"
#include "GameView/GmMobile.h"
#include "GameView/GmViewInternal.h"
#include "Windows/Hud/GmStartMenu.h"
#include "Windows/Hud/GmStartMenuIcon.h"

// What the items of the start menu open, and their icons on the screen.

static_assert(CONTROL_START_ICON_TERM - CONTROL_START_ICON == START_MENU_ITEMS,
              "each item of the start menu has an icon: move CONTROL_START_ICON_TERM");

namespace {

void GmViewStartMenuCommand(FrameId view, u32 item) {
    if (!GmStartMenuIsItemAvailable(item)) return;
    switch (item) {
        case START_MENU_LOG_OUT:
            return FrameBroadcastMsg(UI_MSG_OPEN_MENU);
        case START_MENU_OPTIONS:
            if (FeatureIsEnabled(FEATURE_MOBILE_HUD)) return GmViewToggleMobileMenu(view, MOBILE_PAGE_OPTIONS);
            return FrameBroadcastMsg(UI_MSG_OPEN_OPTIONS);
        case START_MENU_WORLD_MAP:
            return GmViewToggleWorldMap(view);
        case START_MENU_STOP_OBSERVING:
            return GmViewAskReturnHome(view);
        case START_MENU_PARTY:
            return GmViewTogglePartyWindow(view);
    }
    // The other items belong to dialogs, found by asking for their start items. An item that no
    // dialog claims does nothing.
    for (u32 dialog = 0; dialog < DLGS; ++dialog)
        if (DialogGetStartItem(dialog) == item) GmViewShowDialogOrMenu(view, dialog);
}

i32 GetIconCode(u32 item) {
    return CONTROL_START_ICON + static_cast<i32>(item);
}

}  // namespace

void GmViewCreateStartIcons(FrameId view) {
    // The test reads the counter before the decrement, so the unsigned item runs from
    // START_MENU_ITEMS - 1 down to 0 and stops there. Existing icons are skipped, so a second call
    // adds just the missing ones.
    for (u32 item = START_MENU_ITEMS; item--;) {
        const i32 code = GetIconCode(item);
        if (!GmStartMenuIsItemVisible(item) || !GmStartMenuHasIcon(item) || FrameGetChild(view, code)) continue;
        GmStartMenuCreateIcon(view, code, item);
        GmViewApplyHideMask(view, code);
    }
}

void GmViewOnStartMenuNotify(FrameId view, const FrameMsgNotify& notify) {
    // For a choice the parameter is the item itself; for a drop it points to a record with the
    // item and the point.
    if (notify.notifyId == GM_START_MENU_NOTIFY_CHOSEN) return GmViewStartMenuCommand(view, notify.param.Value());
    if (notify.notifyId != GM_START_MENU_NOTIFY_DROPPED) return;
    const auto [item, point] = *notify.param.As<const GmStartMenuDrop>();
    GmStartMenuSaveIcon(view, GetIconCode(item), item, point);
}

void GmViewOnStartIconNotify(FrameId view, const FrameMsgNotify& notify) {
    // Reverses GetIconCode: the code CONTROL_START_ICON + 3 gives item 3. A smaller code than
    // CONTROL_START_ICON would wrap to a huge item.
    const u32 item = static_cast<u32>(notify.childCode - CONTROL_START_ICON);
    switch (notify.notifyId) {
        case CTL_BTN_NOTIFY_CLICK:
            return GmViewStartMenuCommand(view, item);
        case GM_START_ICON_NOTIFY_REMOVE:
            return GmStartMenuRemoveIcon(view, notify.childCode, item);
        case GM_START_ICON_NOTIFY_MOVED:
            return GmStartMenuSaveIcon(view, notify.childCode, item, *notify.data.As<const Coord2f>());
    }
}
