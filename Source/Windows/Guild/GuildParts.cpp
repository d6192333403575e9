/*
 * Supplies the guild window with shared text and control helpers, and with the base for its
 * folding categories and selectable rows. A CGuildCategory asks GetContents what it should hold,
 * brings its header, help, editor and rows into line, and then folds itself. Its collapsed state
 * is one bit in a word reached through m_collapsedBits, read at creation and written when the
 * header is toggled. Selections and activations of rows are passed on to the owner as notices of
 * the category.
 */
#include <algorithm>

#include "Base/OsTime.h"
#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Frame/Controls/CtlView.h"
#include "Game/Mission/MsCli.h"
#include "Graphics/GrFont.h"
#include "Text/ConstFont.h"
#include "Text/ConstMission.h"
#include "Text/ConstTime.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlGroupHeader.h"
#include "Ui/Controls/UiCtlPanel.h"
#include "Ui/Core/UiTabard.h"
#include "Windows/Friend/GmFriendsList.h"
#include "Windows/Guild/GuildUiInternal.h"

// What the pages of the guild window are made of.

bool GuildUiCanTravel() {
    constexpr u32 WORLD_WITHOUT_HALLS = 1;
    const u32 homeMap = MissionCliGetHomeMapId();
    // An observer is judged by the home map, not by the one being watched. The range test also
    // keeps an invalid id away from the mission table.
    const bool isAway = MissionCliIsObserver() && homeMap < MISSIONS;
    return (isAway ? ConstMissionGetData(homeMap).world : MissionCliGetMapWorld()) != WORLD_WITHOUT_HALLS;
}

bool GuildUiIsVisitingHall() {
    return MissionCliGetMapCategory() == MISSION_CATEGORY_GUILD_HALL && !GuildCliIsHallHost(0);
}

const char16_t* GuildUiFormatName(const char16_t* name, const char16_t* tag) {
    constexpr u32 TEXT_NAME_AND_TAG = 510;
    // Null for either part gives the unknown text; empty strings go through as they are.
    if (!name || !tag) return TextEncodeId(TEXT_UNKNOWN);
    return TextEncodeIdArgs(TEXT_NAME_AND_TAG, {{TEXT_STR1, name}, {TEXT_STR2, tag}});
}

const char16_t* GuildUiFormatDate(u32 compactDate) {
    return ConstTimeFormatDate(OsTimeFromCompact(compactDate), true);
}

const char16_t* GuildUiAbout(u32 text, const char16_t* name) {
    // Callers may pass null, which becomes an empty name.
    return TextEncodeIdArgs(text, {{TEXT_STR1, name ? name : u""}});
}

void GuildUiShowTabard(FrameId tabardId, u32 guild) {
    const UiTabardRequest request{0, GuildCliGetTabard(guild)};
    // Without a tabard the frame gets no message and is hidden, so it does not go on showing an
    // earlier one.
    if (request.tabard) FrameSendMsg(tabardId, UI_TABARD_MSG_SET, &request);
    FrameShow(tabardId, request.tabard);
}

FrameId GuildUiCreateButton(FrameId parentId, i32 childCode, const char16_t* name, u32 text) {
    return FrameCreate(parentId, CTL_BTN_STYLE_NO_BOX, childCode, UiCtlBtnProc, TextEncodeId(text), name);
}

FrameId GuildUiCreateLine(FrameId parentId, i32 childCode, const char16_t* name, i32 textStyle,
                          const char16_t* codedText, u32 styles) {
    const FrameId id = FrameCreate(parentId, CTLTEXT_STYLE_SINGLE_LINE | CTLTEXT_STYLE_VCENTER | styles, childCode,
                                   CtlTextProc, codedText, name);
    FrameSetTextStyle(id, textStyle);
    CtlTextSetFlags(id, GR_TEXT_SHADOW_DOWN_RIGHT);
    return id;
}

FrameId GuildUiCreateList(FrameId parentId, i32 childCode, const char16_t* name, FrameMsgProc listProc,
                          u32 listStyles) {
    const CtlViewChildCreate page{listStyles, listProc, {}};
    const FrameId id = FrameCreate(parentId, CTL_VIEW_STYLE_SCROLL_ON_RIGHT, childCode, UiCtlViewProc, &page, name);
    FrameSubclass(id, UiCtlPanelProc);
    // This is the id of the scrolling view, not of the list within it. CGuildInvitationList makes
    // its CtlFrameList calls with it.
    return id;
}

// ---- Categories ----

void CGuildCategory::Select(u32 code) {
    // A code that is not among the rows clears the selection, so none is left over from before.
    if (std::ranges::count(m_rows, code))
        CtlFrameListSelect(Child(CHILD_ROWS), code);
    else
        CtlFrameListClearSelection(Child(CHILD_ROWS));
}

void CGuildCategory::OnFrameCreate(FrameParam key) {
    // Also the bit number in *m_collapsedBits, so it must be below 32. It has to be set before
    // Refresh, which asks for the contents by it.
    m_key = key.Value();
    FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_HEADER, UiCtlGroupHeaderProc);
    CtlFrameListSetSortFunc(FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_ROWS, CtlFrameListSelectProc),
                            m_goesBehind);
    FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
    // A set bit means collapsed. With bits of 5, keys 0 and 2 are closed and key 1 is open.
    Send(CHILD_HEADER, UI_GROUP_HEADER_MSG_OPEN, !(*m_collapsedBits >> m_key & 1));
    Refresh();
}

void CGuildCategory::Refresh() {
    const Contents contents = GetContents(m_key);
    Send(CHILD_HEADER, UI_GROUP_HEADER_MSG_SET_NAME, contents.title);
    SetRows(contents.rows);
    // Observers see the rows but get neither help nor a field for inviting.
    const bool takesPart = !MissionCliIsObserver();
    if (takesPart && contents.help) {
        if (!Child(CHILD_HELP)) UiCreatePassive(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_HELP, CtlTextMlProc);
        FrameSetTextStyle(Child(CHILD_HELP), TEXT_STYLE_BODY_DEEMPHASIS);
        CtlTextMlSetCodedText(Child(CHILD_HELP), TextEncodeId(contents.help));
    } else {
        UiDestroyChild(m_frameId, CHILD_HELP);
    }
    // An editor that already exists is left alone, so a refresh does not wipe what is being typed.
    if (!takesPart || !contents.editor)
        UiDestroyChild(m_frameId, CHILD_EDITOR);
    else if (!Child(CHILD_EDITOR))
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_EDITOR, GuildInviteEditProc, *contents.editor);
    // The category is itself an item of its parent list, under its key. It hides there when it has
    // no rows, unless the contents ask to keep it and the player takes part.
    CtlFrameListShowItem(FrameGetParent(m_frameId), m_key, !m_rows.empty() || (takesPart && contents.isKept));
    // Comes last, so that children created just now take on the collapsed state too.
    Fold();
}

// Rows that stay keep their frames, and with them an open menu or question. The list compares rows by their records,
// so those without one go first.
void CGuildCategory::SetRows(const std::vector<u32>& codes) {
    const FrameId listId = Child(CHILD_ROWS);
    // Stores the new codes while walking the old ones. Going from {1, 2, 3} to {2, 4} deletes 1
    // and 3, refreshes 2 and adds 4.
    for (const u32 code : std::exchange(m_rows, codes))
        if (!std::ranges::count(codes, code)) CtlFrameListDeleteItem(listId, code);
    for (const u32 code : codes) {
        if (const FrameId rowId = CtlFrameListGetItemFrameId(listId, code))
            FrameSendMsg(rowId, GUILD_MSG_REFRESH);
        else
            CtlFrameListAddItem(listId, 0, code, m_rowProc, code);
    }
    // Needed even when no row came or went, as a refreshed record may now belong elsewhere in the
    // order.
    CtlFrameListSortItems(listId);
}

void CGuildCategory::Fold() {
    for (const i32 code : {CHILD_EDITOR, CHILD_ROWS, CHILD_HELP})
        if (Child(code)) FrameShow(Child(code), !(*m_collapsedBits >> m_key & 1));
    Rearrange();
}

void CGuildCategory::OnFrameNotify(const FrameMsgNotify& notify) {
    // The header's parameter is true when it opens, which clears the bit. Closing key 2 with no
    // bits set gives 4.
    if (notify.childCode == CHILD_HEADER && notify.notifyId == UI_GROUP_HEADER_NOTIFY_OPEN) {
        *m_collapsedBits = notify.param ? *m_collapsedBits & ~(1u << m_key) : *m_collapsedBits | 1u << m_key;
        Fold();
    } else if (notify.childCode == CHILD_ROWS && notify.notifyId == CTL_FRAME_LIST_NOTIFY_SELECT) {
        FrameNotify(m_frameId, GUILD_CATEGORY_NOTIFY_SELECT, notify.param);
    } else if (notify.childCode == CHILD_ROWS && UiRowIsActivated(notify)) {
        FrameNotify(m_frameId, GUILD_CATEGORY_NOTIFY_ACTIVATE);
    }
}

void CGuildCategory::Arrange(CUiRoom& room) {
    constexpr f32 INDENT = 16;
    const f32 gap = FrameGetTextHeight(m_frameId) / 2;
    room.Top(CHILD_HEADER);
    // Set after the header is placed, so only what lies below it is indented.
    room.Inset(INDENT, FRAME_MARGIN_LEFT);
    for (const i32 child : {CHILD_HELP, CHILD_EDITOR, CHILD_ROWS}) {
        // Hidden parts take no gap either, so a collapsed category is just its header.
        if (!IsShown(child)) continue;
        room.Top(child);
        room.Gap(gap);
    }
}

// ---- Rows ----

void CGuildRow::OnSelect() {
    // The colour for people online serves here as the mark of the selected row and says nothing
    // about presence.
    CtlTextSetColor(m_titleId, IsSelected() ? &PERSON_COLOR_ONLINE : &PERSON_COLOR_PLAIN);
}
