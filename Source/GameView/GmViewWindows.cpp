/*
 * Creates child windows of the game view from one table and answers the messages that open windows
 * and dialogs. s_reactions leads a message to its handler; window handlers go through
 * GmViewCreateWindow, which looks the child code up in s_windows, and dialog handlers go through
 * DialogShow and its relatives. The world map and the error text outlast their handlers: timers on
 * the view lead to GmViewOnTimer, which takes them to their next state. GmViewToggleTemplates
 * works by broadcasts that the template handlers here answer.
 */
#include "Windows/Core/GmViewWindows.h"

#include <algorithm>

#include "Frame/Controls/CtlText.h"
#include "Frame/Dialog/DlgMsg.h"
#include "Game/Char/CharCli.h"
#include "Game/Chat/CommCli.h"
#include "Game/Item/ItemCli.h"
#include "Game/Mission/MsCli.h"
#include "GameView/GmMobile.h"
#include "GameView/GmViewInternal.h"
#include "Graphics/GrFont.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlHint.h"
#include "Ui/Controls/UiCtlTip.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiRoom.h"
#include "Ui/Dialog/DlgDevSound.h"
#include "Ui/Dialog/DlgDevText.h"
#include "Windows/Book/BkMain.h"
#include "Windows/Credits/Credits.h"
#include "Windows/Hud/GmAnim.h"
#include "Windows/Hud/GmOverlay.h"
#include "Windows/Hud/GmPromotion.h"
#include "Windows/Hud/GmQuestComplete.h"
#include "Windows/Party/PtWindows.h"
#include "Windows/Score/Score.h"
#include "Windows/Template/Templates.h"
#include "Windows/WorldMap/GmMapWorld.h"

// The children that are made when they are needed and are no floating dialogs, and the messages that open windows.

namespace {

// What GmViewCreateWindow needs to make one child. mobileForm defaults to form, so an entry names
// it just where the mobile layout differs. With layer 0 or a null form the corresponding call is
// left out.
struct Window {
    i32 code;
    FrameMsgProc proc = nullptr;
    const char16_t* name = nullptr;
    u32 styles = 0;
    i32 layer = 0;
    const char16_t* form = nullptr;
    const char16_t* mobileForm = form;
};
constexpr u32 SIZED_POPUP = FRAME_STYLE_POPUP | UI_STYLE_IN_LAYOUT;

// Not constant, because GmViewSetWindowProc exchanges procedures in it. A code should stand here
// once: GetWindow takes the first match and asserts when there is none.
Window s_windows[] = {
    {.code = CONTROL_ANIM_MONITOR, .proc = GmAnimMonitorProc, .name = u"AnimMonitor", .form = u"GmView"},

    {.code = CONTROL_CREDITS_ROLL, .proc = CreditsProc, .styles = FRAME_STYLE_FILL, .layer = -4},

    {.code = CONTROL_CREDITS, .proc = CreditsProc, .styles = FRAME_STYLE_POPUP | FRAME_STYLE_TABSTOP},

    {.code = CONTROL_ERROR_TEXT,
     .proc = CtlTextProc,
     .name = u"TxtError",
     .styles = FRAME_STYLE_POPUP | CTLTEXT_STYLE_CENTER | CTLTEXT_STYLE_VCENTER,
     .layer = 1,
     .form = u"GmView-Popup"},

    {.code = CONTROL_QUEST_COMPLETE, .proc = GmQuestCompleteProc, .styles = FRAME_STYLE_FILL, .layer = 6},

    {.code = CONTROL_OVERLAY, .proc = GmOverlayProc, .styles = FRAME_STYLE_FILL, .layer = 1},

    {.code = CONTROL_BOOK, .proc = BkMainProc, .name = u"Book", .styles = FRAME_STYLE_POPUP, .form = u"GmView"},

    {.code = CONTROL_DEV_SOUND, .proc = DlgDevSoundProc, .styles = FRAME_STYLE_POPUP},

    {.code = CONTROL_DEV_TEXT,
     .proc = DlgDevTextProc,
     .name = u"DevText",
     .styles = FRAME_STYLE_POPUP,
     .form = u"GmView-Dialog"},

    {.code = CONTROL_MOBILE_MENU,
     .proc = MobileMenuProc,
     .name = u"MobileMenu",
     .styles = SIZED_POPUP,
     .layer = 7,
     .form = u"GmView-Dialog"},

    {.code = CONTROL_PARTY_MAIN,
     .proc = PtFrameProc,
     .name = u"Party",
     .styles = FRAME_STYLE_POPUP,
     .form = u"GmView-Party",
     .mobileForm = u"GmView-PartyTouch"},

    {.code = CONTROL_REDIRECT, .proc = PtRedirectProc, .name = u"DlgRedirect", .layer = 2, .form = u"GmView-Popup"},

    {.code = CONTROL_SCORE_SUMMARY, .proc = ScoreSummaryProc, .styles = FRAME_STYLE_PARENT_LAYOUT, .layer = 3},

    {.code = CONTROL_WORLD_MAP, .proc = MapWorldProc, .styles = FRAME_STYLE_POPUP | FRAME_STYLE_FILL},

    {.code = CONTROL_PARTY_SPAWNED, .proc = PtFrameProc, .styles = FRAME_STYLE_POPUP},

    {.code = CONTROL_ANNOUNCE_POPUP, .proc = GmPromotionProc, .styles = SIZED_POPUP},
};

Window& GetWindow(i32 code) {
    Window* const window = std::ranges::find(s_windows, code, &Window::code);
    ASSERT(window != std::end(s_windows));
    return *window;
}

// Answers 0 when the window is missing and can't be made, so callers test the result.
FrameId GetOrCreate(FrameId view, i32 code) {
    const FrameId id = FrameGetChild(view, code);
    return id ? id : GmViewCreateWindow(view, code);
}

// ---- The world map; its state is its user data ----

enum EWorldMap : u32 { WORLD_MAP_OPENING = 0, WORLD_MAP_CLOSING = 1, WORLD_MAP_SHOWN = 2 };
constexpr f32 WORLD_MAP_FADE = 0.3f;  // seconds

// Begins in WORLD_MAP_OPENING; when the timer runs out after the fade, GmViewOnTimer sets
// WORLD_MAP_SHOWN and covers the world. Until then the world has to stay visible behind the half
// transparent map. A map that is still fading out exists as a child, so it is taken up again
// instead of made anew.
void OpenWorldMap(FrameId view) {
    FrameId id = FrameGetChild(view, CONTROL_WORLD_MAP);
    if (!id) {
        const u32 home = MissionCliGetHomeMapId();
        // A home map id at or above MISSIONS has no data to look up, so the map is created with
        // world 0.
        id = GmViewCreateWindow(view, CONTROL_WORLD_MAP, home < MISSIONS ? ConstMissionGetData(home).world : 0);
        if (!id) return;
        FrameSetOpacity(id, 0);
        FrameGamepadEnable(id);
    }
    FrameSetUserData(id, WORLD_MAP_OPENING);
    FrameFade(id, 0, 1, WORLD_MAP_FADE);
    FrameRestartTimer(view, GM_VIEW_TIMER_WORLD_MAP, WORLD_MAP_FADE);
    FrameSendMsg(id, WORLD_MAP_MSG_SHOW, true);
}

// The flag and the show state change together, so that CloseWorldMap can tell from the flag
// whether there is anything to undo.
void SetWorldCovered(FrameId view, bool isCovered) {
    g_gmView.Set(GM_VIEW_FLAG_WORLD_MAP, isCovered);
    GmViewSetShowAll(view, SHOW_TYPE_WORLD_MAP, !isCovered);
}

// The map must exist here; GmViewWorldMap calls this for an open one alone.
void CloseWorldMap(FrameId view) {
    const FrameId id = FrameGetChild(view, CONTROL_WORLD_MAP);
    // If the map is closed within 0.3 seconds of opening, the timer is still running. Left alone,
    // it would mark a closing map as shown and hide the world behind it.
    FrameKillTimer(view, GM_VIEW_TIMER_WORLD_MAP);
    if (g_gmView.Has(GM_VIEW_FLAG_WORLD_MAP)) SetWorldCovered(view, false);
    FrameSendMsg(id, WORLD_MAP_MSG_SHOW, false);
    FrameSetUserData(id, WORLD_MAP_CLOSING);
    // The frame lives on until the fade ends and destroys it. Meanwhile WORLD_MAP_CLOSING keeps it
    // from counting as open.
    FrameFade(id, 1, 0, WORLD_MAP_FADE, FRAME_FADE_DESTROY);
}

// ---- The error text ----

constexpr f32 ERROR_SECONDS = 1.5f;  // that it stands, and that it fades

// Shows chat lines of type COMM_ERROR in the middle of the play. The old text is destroyed first,
// so a second error replaces it and the restarted timer gives the new one its full 1.5 seconds.
// GmViewOnTimer then fades it for as long again, 3 seconds in total.
void OnChatText(const GmViewMsg& msg) {
    const auto& line = msg.As<UiMsgChatText>();
    if (line.commType != COMM_ERROR) return;
    GmViewDestroyChild(msg.view, CONTROL_ERROR_TEXT);
    const FrameId id = GmViewCreateWindow(msg.view, CONTROL_ERROR_TEXT, line.text);
    constexpr i32 STYLE = 8;
    constexpr GrColor COLOR = 0xFFFC423B;
    constexpr u32 FILE_SOUND = 230194;
    FrameSetTextStyle(id, STYLE);
    CtlTextSetColor(id, &COLOR);
    CtlTextSetFlags(id, GR_TEXT_OUTLINE);
    FrameRestartTimer(msg.view, GM_VIEW_TIMER_ERROR_TEXT, ERROR_SECONDS);
    UiPlaySound(FILE_SOUND);
}

// ---- Other windows ----

void OnCreditsRoll(const GmViewMsg& msg) {
    const FrameId id = GetOrCreate(msg.view, CONTROL_CREDITS_ROLL);
    if (!id) return;
    FrameSendMsg(id, CREDITS_MSG_SET_CHAPTER, msg.As<u32>());
    // The roll gives way to a talk or a trade: it shows when none of these three dialogs is open.
    // They are looked at once for each message; GmViewShowCredits can change the outcome later.
    GmViewShowCredits(msg.view, !DialogGetFrame(msg.view, DLG_NPC_INTERACT) && !DialogGetFrame(msg.view, DLG_VENDOR) &&
                                    !DialogGetFrame(msg.view, DLG_VENDOR_INTERACT));
}

void OnCreditsOpen(const GmViewMsg& msg) {
    if (FrameGetChild(msg.view, CONTROL_CREDITS)) return;
    const FrameId id = GmViewCreateWindow(msg.view, CONTROL_CREDITS);
    if (!id) return;
    // The same procedure as in the roll gets the title and sizing of a dialog here, and starts
    // with the last chapter.
    FrameSubclass(id, UiCtlDlgProc,
                  UI_DLG_CLOSE | UI_DLG_SIZE_WIDTH | UI_DLG_SIZE_HEIGHT | UI_DLG_TITLE | UI_DLG_MAXIMIZE);
    FrameSetDefSize(id, {300, 300});
    FrameSetRect(id, {362, 234}, {300, 300});
    FrameSendMsg(id, CREDITS_MSG_SET_CHAPTER, CHAPTERS - 1);
}

void OnBookOpen(const GmViewMsg& msg) {
    DialogCloseTransient(msg.view);
    const FrameId id = GetOrCreate(msg.view, CONTROL_BOOK);
    if (!id) return;
    FrameActivate(id);
    FrameSendMsg(id, BOOK_MSG_OPEN, msg.param);  // which closes it if it shows that book already
}

// An open redirect window is replaced, not updated, so the new one starts afresh.
void OnRedirect(const GmViewMsg& msg) {
    GmViewDestroyChild(msg.view, CONTROL_REDIRECT);
    if (const FrameId id = GmViewCreateWindow(msg.view, CONTROL_REDIRECT)) FrameSubclass(id, UiCtlTipProc);
}

void OnScoreSummary(const GmViewMsg& msg) {
    // The record goes to the summary that is there; if GmViewSend answers false, a window is
    // created with the same record instead.
    if (!GmViewSend(msg.view, CONTROL_SCORE_SUMMARY, SCORE_SUMMARY_MSG_SET, msg.param))
        GmViewCreateWindow(msg.view, CONTROL_SCORE_SUMMARY, msg.param);
}

void GmViewAnnouncePopup(const GmViewMsg& msg) {
    // The type is the distance from UI_MSG_PROMOTION: that id gives 0 and the next one 1. The
    // promotion ids must therefore lie in the order of the PROMOTION_MSG_ values.
    const GmPromotionCreate create{msg.id - UI_MSG_PROMOTION, msg.param.As<const UiMsgPromotion>()};
    const bool isOffer = create.type == PROMOTION_MSG_OFFER;
    // Asked before the old popup is destroyed, as the answer would be lost afterwards. A popup
    // that takes another's place appears at once, without the fade of half a second.
    const bool replaces = FrameGetChild(msg.view, CONTROL_ANNOUNCE_POPUP);
    GmViewDestroyChild(msg.view, CONTROL_ANNOUNCE_POPUP);
    // The record is a local, so the window can read it through this pointer during creation but
    // not after this handler returns. An offer adds the modal style to those of the table.
    const FrameId id = GmViewCreateWindow(msg.view, CONTROL_ANNOUNCE_POPUP, &create, isOffer ? FRAME_STYLE_MODAL : 0);
    FrameSubclass(id, UiCtlHintProc, UI_HINT_NEWS | UI_HINT_CLOSE);
    if (!replaces) FrameFade(id, 0, 1, 0.5f, FRAME_FADE_FROM_SOURCE);
    // It hangs from the top left corner, also in another interface size. An offer stands in the middle.
    constexpr u32 TOP_LEFT = FRAME_ANCHOR_TOP | FRAME_ANCHOR_LEFT;
    if (!isOffer) FrameSetRectAnchored(id, {25, FrameGetScreenSize().height - 118}, {}, TOP_LEFT);
}

// A window that subscribes to the message itself: only the first one has to be brought to it.
template <i32 code>
void CreateAndForward(const GmViewMsg& msg) {
    if (FrameGetChild(msg.view, code)) return;
    // The id goes along because several messages share one window, as the five for
    // CONTROL_QUEST_COMPLETE do.
    if (const FrameId id = GmViewCreateWindow(msg.view, code)) FrameSendMsg(id, msg.id, msg.param);
}

// ---- Dialogs ----

template <u32 dialog>
void Open(const GmViewMsg& msg) {
    DialogShow(msg.view, dialog, true);
}
template <u32 dialog>
void OpenWithRecord(const GmViewMsg& msg) {
    DialogShow(msg.view, dialog, true, msg.param);
}
template <u32 dialog>
void Toggle(const GmViewMsg& msg) {
    GmViewShowDialogOrMenu(msg.view, dialog, msg.param);
}

// It comes when somebody falls, and covers nobody's talk.
void OnSkillCapture(const GmViewMsg& msg) {
    DialogShowBeside(msg.view, DLG_SKILL_CAPTURE, msg.param);
    if (const FrameId talk = DialogGetFrame(msg.view, DLG_NPC_INTERACT)) FrameActivate(talk);
}

void OnFeatBoard(const GmViewMsg& msg) {
    // An open board is sent nothing from here; a new one gets the message that led to its
    // creation.
    if (DialogGetFrame(msg.view, DLG_FEAT_BOARD)) return;
    if (const FrameId id = DialogShow(msg.view, DLG_FEAT_BOARD, true)) FrameSendMsg(id, msg.id, msg.param);
}

void OnTournamentShow(const GmViewMsg& msg) {
    // The parameter follows as a message once the dialog is shown, whereas UI_MSG_TOURNAMENT_OPEN
    // hands it to DialogShow itself.
    if (const FrameId id = DialogShow(msg.view, DLG_AUTO_TOURN, true)) FrameSendMsg(id, AUTO_TOURN_MSG_SHOW, msg.param);
}

void OnTomeOpen(const GmViewMsg& msg) {
    const u32 itemId = msg.As<UiMsgTomeOpen>().itemId;
    // The title is read from the item, so an id that no longer names one opens nothing.
    if (!ItemCliValidate(itemId)) return;
    if (const FrameId id = DialogShow(msg.view, DLG_SKILL_TOME, true, msg.param))
        FrameSetTitle(id, ItemCliGetName({itemId, 0, 1}));
}

// The first level gained brings the first attribute points to spend.
void OnStatChanged(const GmViewMsg& msg) {
    constexpr u32 MAP_TRAINING_ISLE = 212;
    if (MissionCliGetMapFlags() & MISSION_TEAMS || MissionCliGetMapId() == MAP_TRAINING_ISLE) return;
    // The message names the stat that changed, and its value is read from the character. The
    // comparison with exactly 2 keeps later levels out: going from 2 to 3 opens nothing.
    if (msg.param.Value() == CHAR_STAT_LEVEL && CharCliGetStat(CHAR_STAT_LEVEL) == 2)
        DialogShowBeside(msg.view, DLG_DECK_BUILDER);
}

// ---- Templates ----

u32 GetDialog(u32 templatesDialog) {
    // Both enumerations must run in the same order: index 0 gives DLG_TEMPLATES_CODE_EQUIP and
    // TEMPLATES_DIALOGS - 1 gives DLG_TEMPLATES_SAVE_SKILL. The assertion checks the length of the
    // range, not the order within it.
    static_assert(DLG_TEMPLATES_SAVE_SKILL - DLG_TEMPLATES_CODE_EQUIP == TEMPLATES_DIALOGS - 1);
    ASSERT(templatesDialog < TEMPLATES_DIALOGS);
    return DLG_TEMPLATES_CODE_EQUIP + templatesDialog;
}

u32 ChooseByType(u32 type, u32 forSkills, u32 forEquipment) {
    // What passes here and isn't a skill template counts as equipment, so a new type numbered
    // below ACCOUNT_TEMPLATE_TYPE_EQUIP would do so unnoticed.
    if (type > ACCOUNT_TEMPLATE_TYPE_EQUIP) ASSERT_SWITCH(type);
    return type == ACCOUNT_TEMPLATE_TYPE_SKILL ? forSkills : forEquipment;
}

void OnTemplateLoad(const GmViewMsg& msg) {
    if (GmViewIsGameMap()) return;
    // The record begins with its type, as the one built in GmViewToggleTemplates does, so its
    // first u32 is enough to choose the dialog. The whole record is then passed on.
    DialogShow(msg.view, ChooseByType(msg.As<u32>(), DLG_TEMPLATES_LOAD_SKILL, DLG_TEMPLATES_LOAD_EQUIP), true,
               msg.param);
}

void OnTemplateSave(const GmViewMsg& msg) {
    DialogShow(msg.view, ChooseByType(msg.As<u32>(), DLG_TEMPLATES_SAVE_SKILL, DLG_TEMPLATES_SAVE_EQUIP), true,
               msg.param);
}

void OnTemplateCode(const GmViewMsg& msg) {
    // Here the type is the second u32 of the record, not the first as for loading and saving.
    const u32 type = msg.param.As<const u32>()[1];
    DialogShow(msg.view, ChooseByType(type, DLG_TEMPLATES_CODE_SKILL, DLG_TEMPLATES_CODE_EQUIP), true, msg.param);
}

void OnTemplateQuery(const GmViewMsg& msg) {
    u32* const isShown = static_cast<u32*>(msg.out);
    ASSERT(isShown);
    *isShown = DialogGetFrame(msg.view, GetDialog(msg.param.Value())) != 0;
}

constexpr GmViewReaction s_reactions[] = {
    {UI_MSG_CHAT_TEXT, OnChatText},
    {UI_MSG_CREDITS_ROLL, OnCreditsRoll},
    {UI_MSG_CREDITS_OPEN, OnCreditsOpen},
    {UI_MSG_BOOK_OPEN, OnBookOpen},
    {UI_MSG_PARTY_REDIRECT, OnRedirect},
    {UI_MSG_SCORE_SUMMARY, OnScoreSummary},
    {UI_MSG_QUEST_COMPLETE, CreateAndForward<CONTROL_QUEST_COMPLETE>},
    {UI_MSG_QUEST_COMPLETE_REWARD, CreateAndForward<CONTROL_QUEST_COMPLETE>},
    {UI_MSG_QUEST_COMPLETE_MISSION_MEDAL, CreateAndForward<CONTROL_QUEST_COMPLETE>},
    {UI_MSG_QUEST_COMPLETE_MISSION_NON_MEDAL, CreateAndForward<CONTROL_QUEST_COMPLETE>},
    {UI_MSG_QUEST_COMPLETE_OBJECTIVES, CreateAndForward<CONTROL_QUEST_COMPLETE>},
    {UI_MSG_ANIM_MONITOR, CreateAndForward<CONTROL_ANIM_MONITOR>},
    {UI_MSG_PROMOTION, GmViewAnnouncePopup},
    {UI_MSG_PROMOTION_TIMED, GmViewAnnouncePopup},
    {UI_MSG_PROMOTION_REPEAT, GmViewAnnouncePopup},
    {UI_MSG_NOTICE_OPEN, [](const GmViewMsg&) { FrameBroadcastMsg(UI_MSG_LEAVE_CONFIRM, true); }},

    {UI_MSG_ANNOUNCEMENT, OpenWithRecord<DLG_ANNOUNCEMENT>},
    {UI_MSG_STORAGE_OPEN, OpenWithRecord<DLG_INV_ACCOUNT>},
    {UI_MSG_DYE_OPEN, OpenWithRecord<DLG_DYE>},
    {UI_MSG_SKILL_CAPTURE_OPEN, OnSkillCapture},
    {UI_MSG_VOTE_OPEN, OpenWithRecord<DLG_VOTE>},
    {UI_MSG_TOURNAMENT_OPEN, OpenWithRecord<DLG_AUTO_TOURN>},
    {UI_MSG_TOURNAMENT_TOGGLE, Toggle<DLG_AUTO_TOURN>},
    {UI_MSG_TOURNAMENT_SHOW, OnTournamentShow},
    {UI_MSG_STYLIST_OPEN, Open<DLG_HAIR_STYLE>},
    {UI_MSG_STYLIST_SHOW, Open<DLG_HAIR_STYLE>},
    {UI_MSG_MERCENARIES_OPEN, Open<DLG_MERCENARY_ROSTER>},
    {UI_MSG_HELP_OPEN, Open<DLG_HELP_GUIDE>},
    {UI_MSG_DECK_OPEN, Toggle<DLG_DECK_BUILDER>},
    {UI_MSG_PARTY_SEARCH_TOGGLE, Toggle<DLG_PARTY_SEARCH>},
    {UI_MSG_FEAT_BOARD_SHOW, OnFeatBoard},
    {UI_MSG_TOME_OPEN, OnTomeOpen},
    {UI_MSG_CHAR_STAT_CHANGED, OnStatChanged},

    {UI_MSG_TEMPLATE_DIALOG_CLOSE,
     [](const GmViewMsg& msg) { DialogShow(msg.view, GetDialog(msg.param.Value()), false); }},
    {UI_MSG_TEMPLATE_DIALOG_QUERY, OnTemplateQuery},
    {UI_MSG_TEMPLATE_LOAD_OPEN, OnTemplateLoad},
    {UI_MSG_TEMPLATE_MANAGE_OPEN, OpenWithRecord<DLG_TEMPLATES_MANAGE>},
    {UI_MSG_TEMPLATE_SAVE_OPEN, OnTemplateSave},
    {UI_MSG_TEMPLATE_CODE_OPEN, OnTemplateCode},
};

}  // namespace

void GmViewShowCredits(FrameId view, bool show) {
    if (const FrameId id = FrameGetChild(view, CONTROL_CREDITS_ROLL)) FrameShow(id, show);
}

std::span<const GmViewReaction> GmViewGetWindowReactions() {
    return s_reactions;
}

// Adds the given styles to those of the table entry and answers 0 when the entry has no procedure
// or the creation fails. It doesn't look for a child that has the code already; that is left to
// the caller, which reuses or destroys it first.
FrameId GmViewCreateWindow(FrameId view, i32 code, FrameParam createParam, u32 styles) {
    const Window& window = GetWindow(code);
    if (!window.proc) return 0;
    const FrameId id = FrameCreate(view, window.styles | styles, code, window.proc, createParam, window.name);
    if (!FrameIsValid(id)) return 0;
    if (window.layer) FrameSetLayer(id, window.layer);
    if (const char16_t* const form = g_gmView.isMobile ? window.mobileForm : window.form) FrameSetForm(view, form);
    // A nonzero mask means that something hides this code at present, so a window made meanwhile
    // must start hidden. The masks are indexed by child code, and the first test keeps larger
    // codes from reading past the mapped range.
    if (code < CONTROL_DIRECTLY_MAPPED_TERM && g_gmView.hideMasks[code]) FrameShow(id, false);
    return id;
}

// Counts for windows made afterwards; an open one keeps the procedure it was created with. With
// null, GmViewCreateWindow answers 0 for this code.
void GmViewSetWindowProc(i32 code, FrameMsgProc proc) {
    GetWindow(code).proc = proc;
}

void GmViewAskReturnHome(FrameId view) {
    constexpr u32 TEXT_RETURN_HOME = 830;
    UiAsk(view, CONTROL_ASK_RETURN_HOME, DLG_MSG_STYLE_IMAGE_1, TextEncodeId(TEXT_RETURN_HOME));
}

void GmViewToggleMobileMenu(FrameId view, u32 page) {
    // The page matters just for opening: a call with another page while the menu is open closes it
    // and doesn't turn to that page.
    if (FrameGetChild(view, CONTROL_MOBILE_MENU)) return GmViewDestroyChild(view, CONTROL_MOBILE_MENU);
    FrameGamepadEnable(GmViewCreateWindow(view, CONTROL_MOBILE_MENU, page));
}

// A map that is fading out still exists as a child, so its state has to be asked too.
// WORLD_MAP_OPENING and WORLD_MAP_SHOWN both count as open, and a toggle during the fade-out opens
// the map again.
bool GmViewIsWorldMapOpen(FrameId view) {
    const FrameId id = FrameGetChild(view, CONTROL_WORLD_MAP);
    return id && FrameGetUserData(id).Value() != WORLD_MAP_CLOSING;
}

void GmViewWorldMap(FrameId view, bool open) {
    // A repeated order does nothing, so it restarts neither the fade nor the timer. This also
    // assures CloseWorldMap of a map to close.
    if (open == GmViewIsWorldMapOpen(view)) return;
    if (open)
        OpenWorldMap(view);
    else
        CloseWorldMap(view);
}

void GmViewToggleWorldMap(FrameId view) {
    GmViewWorldMap(view, !GmViewIsWorldMapOpen(view));
}

// Any timer but that of the error text is taken for the world map's. The child must still exist
// when its timer runs out, which is one more reason for CloseWorldMap to kill the timer before the
// fade destroys the map.
void GmViewOnTimer(FrameId view, u32 timer) {
    const FrameId id = FrameGetChild(view, timer == GM_VIEW_TIMER_ERROR_TEXT ? CONTROL_ERROR_TEXT : CONTROL_WORLD_MAP);
    ASSERT(id);
    if (timer == GM_VIEW_TIMER_ERROR_TEXT) return FrameFade(id, 1, 0, ERROR_SECONDS, FRAME_FADE_DESTROY);
    FrameSetUserData(id, WORLD_MAP_SHOWN);
    SetWorldCovered(view, true);
}

// Needs no view, because it asks and orders by broadcast: first whether the dialog is shown, then
// to close it or to open it.
void GmViewToggleTemplates(u32 templatesDialog) {
    const bool isEquipment =
        templatesDialog == TEMPLATES_DIALOG_LOAD_EQUIP || templatesDialog == TEMPLATES_DIALOG_SAVE_EQUIP;
    if (isEquipment && !CharCliIsPvpCharacter()) return;
    // Stays 0 if nobody answers, which counts as not shown. The handler must write its answer
    // before the broadcast returns, since the next line reads it.
    u32 isShown = 0;
    FrameBroadcastMsg(UI_MSG_TEMPLATE_DIALOG_QUERY, templatesDialog, &isShown);
    if (isShown) return FrameBroadcastMsg(UI_MSG_TEMPLATE_DIALOG_CLOSE, templatesDialog);
    if (templatesDialog == TEMPLATES_DIALOG_MANAGE) {
        constexpr u32 FIRST_TYPE = ACCOUNT_TEMPLATE_TYPES;
        return FrameBroadcastMsg(UI_MSG_TEMPLATE_MANAGE_OPEN, &FIRST_TYPE);
    }
    const u32 type = isEquipment ? ACCOUNT_TEMPLATE_TYPE_EQUIP : ACCOUNT_TEMPLATE_TYPE_SKILL;
    const UiMsgTemplateLoad load{type, CharCliAgentGetControlled()};
    const UiMsgTemplateSave save{type, load.agentId, {}};
    // Values below TEMPLATES_DIALOG_MANAGE lead to loading and those above it to saving, so the
    // order of that enumeration matters. Both records are locals and hold until the function
    // returns.
    if (templatesDialog < TEMPLATES_DIALOG_MANAGE) return FrameBroadcastMsg(UI_MSG_TEMPLATE_LOAD_OPEN, &load);
    FrameBroadcastMsg(UI_MSG_TEMPLATE_SAVE_OPEN, &save);
}
