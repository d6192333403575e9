/*
 * Hosts a dialog as a page inside the mobile menu. MobileMenuGetPage turns a dialog into its page
 * number, which MobileMenuProc takes as its create parameter and turns back into a window
 * procedure through GetPageProc. Page 0 stands for no page.
 */
#include "Ui/Hud/GmMobile.h"

#include <algorithm>

#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Game/GmViewInternal.h"
#include "Ui/Options/DlgOptions.h"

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

// The options have no dialog in the table and are answered first. Page 0 and numbers past the end
// give null, and the menu then stays empty.
FrameMsgProc GetPageProc(u32 page) {
    if (page == MOBILE_PAGE_OPTIONS) return DlgOptionsProc;
    return page && page < MOBILE_PAGES ? DialogGetProc(s_pageDialogs[page]) : nullptr;
}

}  // namespace

u32 MobileMenuGetPage(u32 dialog) {
    // DLG_INV_AGGREGATE has no page of its own and shares that of the inventory.
    const u32* const page = std::ranges::find(s_pageDialogs, dialog == DLG_INV_AGGREGATE ? u32{DLG_INVENTORY} : dialog);
    // A dialog that isn't in the table leaves the pointer at the end, an offset of MOBILE_PAGES,
    // which the remainder turns into page 0.
    return static_cast<u32>(page - s_pageDialogs) % MOBILE_PAGES;
}

u32 MobileMenuProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE: {
            const auto& create = *static_cast<const FrameMsgClassCreate*>(msg);
            *create.baseProc = UiCtlDlgProc;
            *create.baseFlags = UI_DLG_CLOSE | UI_DLG_TITLE;
            *create.baseCreateParam = {};
            return 0;
        }
        case FRAME_MSG_CREATE: {
            const u32 page = static_cast<const FrameMsgCreate*>(msg)->createParam.Value();
            if (const FrameMsgProc proc = GetPageProc(page))
                FrameCreate(hdr->frameId, FRAME_STYLE_FILL, static_cast<i32>(page), proc);
            // Goes on to FrameDefProc, so creation also gets its default handling.
            break;
        }
    }
    return FrameDefProc(hdr, msg, out);
}
