/*
 * Lets the player choose which windows are shown and where they stand. CCustomize broadcasts for
 * the list of windows, passes it to CVisibility, which makes a check box for each fitting window,
 * and creates a placement frame for each movable one inside the windows' own container. Changes go
 * straight into the preferences, and the message that a preference has changed updates boxes and
 * buttons. Undo works from the values that were read when the page was created.
 */
#include <algorithm>

#include "Frame/Controls/CtlBtn.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlView.h"
#include "Game/UiMsg.h"
#include "Pregame/Options/DlgOptions.h"
#include "Pregame/Options/OptPage.h"
#include "Settings/Pref.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlPlace.h"

namespace {

enum EChild : i32 { CHILD_RESET, CHILD_UNDO, CHILD_TEXT, CHILD_TEXT2, CHILD_HEADER, CHILD_VISIBILITY };

// ---- Which windows are shown: a check box for each ----

class CVisibility : public CUiCtl {
    // The pref number serves as child code, so the box is found without a table. Windows without a
    // box are passed over.
    void OnPrefChanged(const UiMsgPrefWindow& changed) {
        if (const FrameId id = Child(static_cast<i32>(changed.pref)))
            CtlBtnSetChecked(id, PrefGetWindowVisible(changed.pref));
    }

    // The list is a local variable of CCustomize::OnFrameCreate, so the pointer must not be kept
    // beyond this call.
    void OnFrameCreate(FrameParam createParam) override {
        const auto* const list = createParam.As<const UiWindowList>();
        ASSERT(list);
        for (const UiWindow& window : list->windows) {
            // A window that doesn't exist at the moment has no title to show and gets no box.
            const FrameId windowId = list->containerId ? FrameGetChild(list->containerId, window.code) : 0;
            if (!windowId || window.flags & UiWindow::NO_VISIBILITY) continue;
            const i32 childCode = static_cast<i32>(window.pref);
            ASSERT(!Child(childCode));
            const FrameId id = OptAddCheck(m_frameId, childCode, TEXT_EMPTY, PrefGetWindowVisible(window.pref));
            CtlBtnSetPlainText(id, FrameGetTitle(windowId));
        }
    }
    void Arrange(CUiRoom& room) override {
        UiForEachChild(m_frameId, [&](FrameId id) { room.Top(FrameGetChildCode(id)); });
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (OptIsCheck(notify))
            PrefSetWindowVisible(static_cast<u32>(notify.childCode), notify.notifyId == OPT_NOTIFY_CHECKED);
    }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_PREF_WINDOW_CHANGED, &CVisibility::OnPrefChanged>()};
};

// ---- The page ----

class CCustomize : public CUiCtl {
public:
    // The placement frames hang from the windows' container and not from this page, so they have
    // to be told to go.
    ~CCustomize() override { FrameBroadcastMsg(UI_MSG_PLACEMENT_REMOVE); }

private:
    struct Entry {
        u32 pref;
        PrefWindow atOpen;
    };

    void OnFrameCreate(FrameParam) override {
        UiWindowList list;
        FrameBroadcastMsg(UI_MSG_GET_WINDOW_LIST, {}, &list);
        OptAddButton(m_frameId, CHILD_RESET, 41930);
        OptAddButton(m_frameId, CHILD_UNDO, 41982);
        for (const auto& [code, textId] : {std::pair{CHILD_TEXT, 758}, std::pair{CHILD_TEXT2, 760}})
            FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, code, CtlTextProc,
                        TextEncodeId(static_cast<u32>(textId)));
        OptAddHeader(m_frameId, CHILD_HEADER, 38704);
        AddView(CHILD_VISIBILITY, UiCtlProc<CVisibility>, &list);

        for (const UiWindow& window : list.windows) {
            if (window.flags & UiWindow::NO_PLACE) continue;
            const UiCtlPlaceCreate place{window.code, window.pref};
            // The codes follow on from the first free one: if that is 40, the frames get 40, 41
            // and so on. Skipped windows leave no gap, as the count grows only with the entry
            // added below.
            FrameCreate(list.containerId, FRAME_STYLE_HIDDEN, list.firstFreeCode + static_cast<i32>(m_entries.Count()),
                        UiCtlPlaceProc, &place);
            m_entries.Add({window.pref, PrefGetWindow(window.pref)});
        }
        ShowButtons();
    }

    // The language may have changed since.
    void OnFrameShow(bool isShown) override {
        if (!isShown) return;
        UiWindowList list;
        FrameBroadcastMsg(UI_MSG_GET_WINDOW_LIST, {}, &list);
        const FrameId checksId = CtlViewGetPage(Child(CHILD_VISIBILITY));
        for (const UiWindow& window : list.windows)
            if (const FrameId id = FrameGetChild(checksId, static_cast<i32>(window.pref)))
                CtlBtnSetPlainText(id, FrameGetTitle(FrameGetChild(list.containerId, window.code)));
    }

    void Arrange(CUiRoom& room) override {
        constexpr f32 HELP_WIDTH = 210;
        const f32 line = FrameGetTextHeight(m_frameId);
        room.TopNarrow(CHILD_HEADER);
        room.Gap(line / 2);
        CUiRoom help = room;
        // The copy becomes a column 210 wide at the right: in a room of 600, 390 are cut from its
        // left. The room itself gives up the same 210 further down, so the boxes don't run into
        // it.
        help.Inset(room.GetRect().Width() - HELP_WIDTH, FRAME_MARGIN_LEFT);
        for (const i32 text : {CHILD_TEXT, CHILD_TEXT2}) {
            help.Top(text);
            help.Gap(line);
        }
        for (const i32 button : {CHILD_RESET, CHILD_UNDO})
            help.TopMiddle(button, {.width = 140});
        room.Inset(HELP_WIDTH, FRAME_MARGIN_RIGHT);
        room.Rest(CHILD_VISIBILITY);
    }

    void OnPrefChanged(const UiMsgPrefWindow& changed) {
        // Windows that can't be placed have no entry, and their changes don't affect the buttons.
        if (std::ranges::count(m_entries, changed.pref, &Entry::pref)) ShowButtons();
    }

    // Reset is enabled while some window differs from its default, Undo while some window differs
    // from its state at opening.
    void ShowButtons() {
        Enable(CHILD_RESET,
               std::ranges::any_of(m_entries, [](const Entry& entry) { return !PrefIsWindowDefault(entry.pref); }));
        Enable(CHILD_UNDO, std::ranges::any_of(m_entries, [](const Entry& entry) {
                   return !PrefWindowEqual(PrefGetWindow(entry.pref), entry.atOpen);
               }));
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId != CTL_BTN_NOTIFY_CLICK) return;
        if (notify.childCode == CHILD_RESET)
            for (u32 i = m_entries.Count(); i--;)
                PrefResetWindow(m_entries[i].pref);
        else if (notify.childCode == CHILD_UNDO)
            for (const Entry& entry : m_entries)
                PrefSetWindow(entry.pref, entry.atOpen);
        else
            return;
        ShowButtons();
    }

    TArray<Entry> m_entries;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_PREF_WINDOW_CHANGED, &CCustomize::OnPrefChanged>()};
};

}  // namespace

u32 DlgCustomizeProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CCustomize>(hdr, msg, out);
}
