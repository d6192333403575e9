/*
 * Builds the options window from two children: a line of text along the bottom and a paged control
 * that fills the rest. Creation adds the pages of a table, selects the one to open with and puts
 * the window back where it was last left. After that the page control reports selections, which
 * are remembered in a static variable that outlives the window and are broadcast to other frames.
 * Two style bits steer the rest: which pages can be used, which keys are claimed, which page comes
 * first and under which preference the place is stored.
 */
#include "Pregame/Options/DlgOptions.h"

#include "Base/Key.h"
#include "Base/Prop.h"
#include "Frame/Controls/CtlDef.h"
#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlView.h"
#include "Game/Mission/MsCliConfig.h"
#include "Game/UiMsg.h"
#include "Graphics/GrFont.h"
#include "Settings/Pref.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlPage.h"
#include "Ui/Core/UiCtl.h"

namespace {

// The values are page codes for the page control and also indices into s_pages, so the two orders
// must match.
enum EPage : i32 {
    PAGE_GENERAL,
    PAGE_GRAPHICS,
    PAGE_AUDIO,
    PAGE_KEYS,
    PAGE_CUSTOMIZE,
    PAGE_GAMEPAD,
};
// With isScrolling, proc becomes an item in a scrolling view; without it, proc is the page itself.
// A null proc makes the page unusable.
struct Page {
    u32 textId;
    FrameMsgProc proc;
    bool isScrolling;
    bool isInGame;  // not before
};
constexpr Page s_pages[] = {
    {38697, DlgOptGeneralProc, true, false}, {38700, DlgOptGrProc, true, false},
    {38701, DlgOptAudioProc, true, false},   {38699, DlgKeyProc, false, true},
    {38698, DlgCustomizeProc, false, true},  {79605, DlgOptGamepadProc, true, false},
};

constexpr u32 PREF_WINDOW_OPTIONS = 72;
constexpr u32 PREF_WINDOW_OPTIONS_PREGAME = 73;

constexpr u32 TEXT_VERSION = 1346;

i32 s_lastPage;  // shown again when the options are opened again

// A page that can't be used keeps its caption but gets no proc and is disabled. PAGE_KEYS before
// the game, for example, has isInGame and isPregame both true, so isUsable is false.
void AddPage(FrameId pagesId, i32 code, bool isPregame) {
    const Page& page = s_pages[code];
    const bool isUsable = page.proc && !(page.isInGame && isPregame);
    const char16_t* const caption = TextEncodeId(page.textId);
    if (isUsable && page.isScrolling) {
        // The list is created as the view's child, and the page's own frame is then added as an
        // item through the view's id.
        const CtlViewChildCreate list{0, CtlFrameListProc, {}};
        const FrameId viewId =
            CtlPageAddPage(pagesId, {caption, CTL_VIEW_STYLE_SCROLL_ON_RIGHT, code, UiCtlViewProc, &list});
        CtlFrameListAddItem(viewId, 0, 0, page.proc);
        return;
    }
    CtlPageAddPage(pagesId, {caption, 0, code, isUsable ? page.proc : nullptr, {}});
    if (!isUsable) CtlPageDisablePage(pagesId, code);
}

// Sends false for the other pages too, so that receivers learn when the page of the windows is
// left.
void TellPage(i32 page) {
    FrameBroadcastMsg(UI_MSG_PLACEMENT_SHOW, page == PAGE_CUSTOMIZE);
}

class CDlgOptions : public CUiCtl {
    enum EChild : i32 { CHILD_VERSION, CHILD_PAGES };

    void OnFrameCreate(FrameParam) override {
        FrameSetGamepadFlags(m_frameId, 0, FRAME_GAMEPAD_NAVIGABLE);
        const bool isPregame = FrameTestStyles(m_frameId, DLG_OPTIONS_STYLE_PREGAME);
        // Before buttons of the screen behind them: Escape closes the options, or nothing, and doesn't log out. In the
        // game it closes what lies on top.
        if (isPregame) FrameRegisterKey(m_frameId, KEY_ESCAPE, FRAME_KEY_PRIORITY);
        // Before fields of the screen behind them, too; in the game the line of the chat keeps it.
        const u32 tabFlags = isPregame ? FRAME_KEY_PRIORITY : 0;
        // Tab with and without Shift are two separate registrations.
        for (const u32 modifier : {0u, FRAME_KEY_SHIFT})
            FrameRegisterKey(m_frameId, KEY_TAB, tabFlags | modifier);
        const char16_t* const version =
            TextEncodeIdArgs(TEXT_VERSION, {{TEXT_NUM1, ProductGetBuild()}, {TEXT_STR1, ProductGetName()}});
        const FrameId versionId =
            FrameCreate(m_frameId, CTLTEXT_STYLE_SINGLE_LINE, CHILD_VERSION, CtlTextProc, version);
        CtlTextSetFlags(versionId, GR_TEXT_SHADOW_DOWN_RIGHT);
        const FrameId pagesId = FrameCreate(m_frameId, CTL_PAGE_STYLE_WRAP_TABS, CHILD_PAGES, UiCtlPageProc);

        // Without its feature the gamepad page isn't added at all, whereas the pages of the game
        // are added and disabled. The check before selecting has to cover both.
        for (i32 code = PAGE_GENERAL; code <= PAGE_GAMEPAD; ++code)
            if (code != PAGE_GAMEPAD || FeatureIsEnabled(FEATURE_GAMEPAD)) AddPage(pagesId, code, isPregame);
        // The remembered page may be missing or disabled now: PAGE_KEYS, chosen in the game, is
        // disabled when the options open before it. Then nothing is selected or broadcast here.
        const i32 page = IsCustomizing() ? i32{PAGE_CUSTOMIZE} : s_lastPage;
        if (CtlPageGetPageFrame(pagesId, page) && CtlPageIsPageEnabled(pagesId, page)) {
            CtlPageSelectPage(pagesId, page);
            TellPage(page);
        }

        // The stored place is used only if left and top are its sole flags besides visibility. A
        // window stored as maximized has one flag more, fails the comparison and isn't moved here.
        const PrefWindow window = PrefGetWindow(GetWindowPref());
        if ((window.flags & ~PREF_WINDOW_VISIBLE) == (PREF_WINDOW_LEFT | PREF_WINDOW_TOP))
            FrameSetPosition(m_frameId, PrefWindowToFrame(window));
    }
    void OnFrameKeyDown(const FrameMsgKey& key) override {
        if (key.key == KEY_TAB) CtlDefTabInto(m_frameId, key);
    }
    void Arrange(CUiRoom& room) override {
        // The bottom line must take its strip first, as the pages get whatever is left.
        room.Bottom(CHILD_VERSION);
        room.Rest(CHILD_PAGES);
    }
    void OnFrameMeasure(const FrameMsgMeasure&) override {}  // the window has a size of its own
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode != CHILD_PAGES || notify.notifyId != CTL_PAGE_NOTIFY_SELECT) return;
        // A window opened for customizing leaves s_lastPage alone, so the next ordinary opening
        // returns to the page used before.
        if (!IsCustomizing()) s_lastPage = CtlPageGetSelectedPage(notify.frameId);
        TellPage(static_cast<i32>(notify.param.Value()));
    }

    bool IsCustomizing() const { return FrameTestStyles(m_frameId, DLG_OPTIONS_STYLE_CUSTOMIZE); }
    u32 GetWindowPref() const {
        return FrameTestStyles(m_frameId, DLG_OPTIONS_STYLE_PREGAME) ? PREF_WINDOW_OPTIONS_PREGAME
                                                                     : PREF_WINDOW_OPTIONS;
    }
    // Anchors the frame to left and top before its position is read back, because OnFrameCreate
    // accepts no other anchors.
    void SavePlace() const {
        Coord2f position;
        Size2f size;
        FrameGetGeometry(m_frameId, &position, &size);
        FrameSetRectAnchored(m_frameId, position, size, FRAME_ANCHOR_LEFT | FRAME_ANCHOR_TOP);
        // This value is made anew from the frame, so the maximized state has to be carried over
        // from the stored preference before that is overwritten.
        PrefWindow window = PrefWindowFromFrame(GetWindowPref(), FrameGetPosition(m_frameId));
        if (PrefGetWindowMaximized(GetWindowPref())) window.flags |= PREF_WINDOW_MAXIMIZED;
        PrefSetWindow(GetWindowPref(), window);
    }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<FRAME_MSG_MOVE_END, &CDlgOptions::SavePlace>(),
                                             UiOn<FRAME_MSG_SIZE_END, &CDlgOptions::SavePlace>()};
};

}  // namespace

u32 DlgOptionsProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CDlgOptions>(hdr, msg, out);
}
