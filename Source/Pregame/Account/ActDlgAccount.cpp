#include <algorithm>

#include "Base/Str.h"
#include "Base/Url.h"
#include "Frame/Controls/CtlDef.h"
#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Frame/Controls/CtlView.h"
#include "Game/Char/CharCli.h"
#include "Net/NetLogin.h"
#include "Pregame/Account/ActInternal.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlEdit.h"
#include "Ui/Controls/UiCtlList.h"
#include "Ui/Controls/UiCtlPanel.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiCtl.h"

// What the account portal may want to know besides the password.

namespace {

constexpr u32 URL_PORTAL = 10;  // of Base/Url.h
constexpr u32 TEXT_LOG_IN = 173;
constexpr f32 GAP = 8;

FrameId AddMlText(FrameId parentId, i32 code, const char16_t* codedText) {
    const FrameId id = FrameCreate(parentId, FRAME_STYLE_PARENT_LAYOUT, code, CtlTextMlProc, codedText);
    CtlTextMlSetAnchorColor(id, &ACT_COLOR_LINK);
    CtlTextMlSetSecondColor(id, &ACT_COLOR_LINK_HOVERED);
    return id;
}
void PlaceButtons(CUiRoom& room, i32 leftCode, i32 rightCode) {
    room.BottomRight(rightCode, {.minWidth = 100});
    room.Inset(GAP, FRAME_MARGIN_RIGHT);
    room.BottomRight(leftCode, {.minWidth = 100});
    room.EndRow(FRAME_MARGIN_BOTTOM);
}

// ---- Which of the player's game accounts. It tells the login frame 7 and the name, or 8 ----

class CChooseAccount : public CUiCtl {
    enum EChild : i32 { CHILD_TEXT = 0, CHILD_LIST = 1, CHILD_BTN_CANCEL = 2, CHILD_BTN_OK = 3 };
    enum EFlag : u32 { FLAG_NOTHING_TO_CHOOSE = 0x1, FLAG_TRANSACTION_ISSUED = 0x2 };

    void OnFrameCreate(FrameParam) override {
        AddMlText(m_frameId, CHILD_TEXT, TextEncodeId(88097));
        const CtlViewChildCreate list{
            CTL_FRAME_LIST_STYLE_SELECT_NEIGHBOUR | CTL_FRAME_LIST_STYLE_AUTO_SELECT, CtlFrameListSelectProc, {}};
        const FrameId listId = FrameCreate(m_frameId, CTL_VIEW_STYLE_SCROLL_ON_RIGHT, CHILD_LIST, UiCtlViewProc, &list);
        FrameSubclass(listId, UiCtlPanelProc, UI_PANEL_DARK);
        ActAddBtn(m_frameId, CHILD_BTN_CANCEL, TEXT_CANCEL, nullptr, CTL_BTN_STYLE_NO_BOX | CTL_BTN_STYLE_KEY_9);
        ActAddBtn(m_frameId, CHILD_BTN_OK, TEXT_LOG_IN, nullptr, CTL_BTN_STYLE_NO_BOX | CTL_BTN_STYLE_KEYS_ALT);

        const NetPortalAccounts accounts = NetGameClientGetPortalAccounts();
        for (u32 i = 0; i < accounts.count; ++i) {
            const FrameId id = CtlFrameListAddItem(listId, 0, i, UiCtlSelectableTextProc);
            CtlTextSelectableSetText(id, accounts.names[i]);
            FrameSetDefSize(id, {0, 32});
        }
        CtlFrameListSetSortFunc(listId, [](FrameId a, FrameId b) {
            TArray<char16_t> textA, textB;
            CtlTextSelectableGetText(a, &textA);
            CtlTextSelectableGetText(b, &textB);
            return StrCmp(textA.begin(), textB.begin()) > 0;
        });
        u32 first;
        FrameId firstId;
        CtlFrameListGetRelatedItem(listId, CTL_FRAME_LIST_FIRST, 0, &firstId, &first);
        if (firstId)
            CtlFrameListSelect(listId, first);
        else
            m_flags = FLAG_NOTHING_TO_CHOOSE;
        RefreshOk();
    }
    void Arrange(CUiRoom& room) override {
        room.Top(CHILD_TEXT);
        room.Gap(GAP);
        PlaceButtons(room, CHILD_BTN_CANCEL, CHILD_BTN_OK);
        room.Inset(GAP, FRAME_MARGIN_BOTTOM);
        room.Rest(CHILD_LIST);
    }

    bool GetChosen(TArray<char16_t>* name) const {
        u32 selected;
        if (!CtlFrameListGetSelection(Child(CHILD_LIST), &selected)) return false;
        const FrameId nameFrame = CtlFrameListGetItemFrameId(Child(CHILD_LIST), selected);
        ASSERT(nameFrame);
        CtlTextSelectableGetText(nameFrame, name);
        return true;
    }
    void RefreshOk() const {
        TArray<char16_t> name;
        const CharAccountName* const current = CharCliGetAccountNameData();
        const bool isCurrent =
            current && current->name && *current->name && GetChosen(&name) && !StrCmp(name.begin(), current->name);
        Enable(CHILD_BTN_OK, !m_flags && !isCurrent);
    }
    void Choose() {
        ASSERT(!(m_flags & FLAG_TRANSACTION_ISSUED));
        TArray<char16_t> name;  // lives longer than this frame
        const bool selected = GetChosen(&name);
        ASSERT(selected);
        m_flags |= FLAG_TRANSACTION_ISSUED;
        RefreshOk();
        FrameNotify(m_frameId, FRAME_NOTIFY_EX, name.begin());
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        switch (notify.childCode) {
            case CHILD_TEXT:
                if (notify.notifyId == CTL_TEXT_ML_NOTIFY_CLICK && notify.param.Value() == 1) UiOpenUrl(URL_PORTAL);
                return;
            case CHILD_LIST: {
                if (notify.notifyId == CTL_FRAME_LIST_NOTIFY_SELECT) return RefreshOk();
                if (notify.notifyId != CTL_FRAME_LIST_NOTIFY_ITEM) return;
                const auto& item = *notify.param.As<const FrameMsgNotify>();
                constexpr u32 DOUBLE_CLICK = 1;
                if (item.notifyId == CTL_TEXT_SELECTABLE_NOTIFY_ACTIVATE &&
                    item.param.As<const FrameMsgMouse>()->flags & DOUBLE_CLICK && FrameIsEnabled(Child(CHILD_BTN_OK)))
                    CtlBtnClick(Child(CHILD_BTN_OK));
                return;
            }
            case CHILD_BTN_CANCEL:
                if (notify.notifyId == CTL_BTN_NOTIFY_CLICK) FrameNotify(m_frameId, FRAME_NOTIFY_EX + 1);
                return;
            case CHILD_BTN_OK:
                if (notify.notifyId == CTL_BTN_NOTIFY_CLICK) Choose();
                return;
        }
    }

    u32 m_flags = 0;  // any of them: OK is disabled

public:
    static constexpr FrameMsgProc BASE = CtlDefDlgProc;
};

// ---- The code of a second factor. It tells the login frame 7 at its end ----

class COneTimeCode : public CUiCtl {
    enum EChild : i32 {
        CHILD_TEXT = 0,
        CHILD_TEXT_HELP = 1,
        CHILD_LABEL = 2,
        CHILD_EDIT = 3,
        CHILD_CHECK = 4,
        CHILD_BTN_LOGIN = 5,
        CHILD_BTN_CANCEL = 6,
    };
    static constexpr u32 CODE_CHARS = 9;

    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 KIND_MAIL = 4;
        char address[256];
        char16_t wideAddress[256];
        UrlGet(URL_PORTAL, arrsize(address), address);
        StrFromUtf8(wideAddress, address, arrsize(wideAddress));
        AddMlText(m_frameId, CHILD_TEXT, TextEncodeId(createParam.Value() == KIND_MAIL ? 99707 : 88922));
        AddMlText(m_frameId, CHILD_TEXT_HELP, TextEncodeIdArgs(100278, {{TEXT_STR1, wideAddress}}));
        ActAddText(m_frameId, CHILD_LABEL, 100276, nullptr);
        const FrameId editId =
            FrameCreate(m_frameId, CTL_EDIT_STYLE_NUMERIC | CTL_EDIT_STYLE_NO_WHITESPACE | FRAME_STYLE_PARENT_LAYOUT,
                        CHILD_EDIT, UiCtlEditProc);
        CtlEditSetMaxChars(editId, CODE_CHARS);
        CtlBtnSetChecked(ActAddBtn(m_frameId, CHILD_CHECK, 100277, nullptr, CTL_BTN_STYLE_TOGGLE), true);
        constexpr u32 BTN = CTL_BTN_STYLE_NO_BOX | FRAME_STYLE_PARENT_LAYOUT;
        ActAddBtn(m_frameId, CHILD_BTN_LOGIN, TEXT_LOG_IN, nullptr, BTN | CTL_BTN_STYLE_KEYS_ALT);
        ActAddBtn(m_frameId, CHILD_BTN_CANCEL, TEXT_CANCEL, nullptr, BTN | CTL_BTN_STYLE_KEY_9);
        FrameSetFocus(editId);
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        constexpr f32 LEAST_HEIGHT = 200;
        CUiCtl::OnFrameMeasure(measure);
        measure.size->height = std::max(measure.size->height, LEAST_HEIGHT);
    }
    void Arrange(CUiRoom& room) override {
        room.FitWidth(400);
        room.Top(CHILD_TEXT);
        room.Gap(GAP);
        room.Top(CHILD_TEXT_HELP);
        room.Gap(2 * GAP);
        room.Left(CHILD_LABEL);
        room.Inset(GAP, FRAME_MARGIN_LEFT);
        room.Left(CHILD_EDIT, {120, 24});
        room.EndRow(FRAME_MARGIN_TOP);
        room.Gap(GAP);
        room.TopNarrow(CHILD_CHECK);
        room.Gap(GAP);
        PlaceButtons(room, CHILD_BTN_CANCEL, CHILD_BTN_LOGIN);
    }

    void OnFrameNet(const FrameMsgNet& net) override {
        if (net.code != NET_EVENT_LOGIN) return;
        const u32 result = *static_cast<const u32*>(net.data);
        if (result != 42 && result != 49 && result != 241 && result != 244) Enable(CHILD_BTN_CANCEL, false);
        FrameNotify(m_frameId, FRAME_NOTIFY_EX);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_TEXT_HELP && notify.notifyId == CTL_TEXT_ML_NOTIFY_CLICK &&
            notify.param.Value() == 1)
            return UiOpenUrl(URL_PORTAL);
        if (notify.notifyId != CTL_BTN_NOTIFY_CLICK) return;
        if (notify.childCode == CHILD_BTN_LOGIN) {
            FrameEnable(notify.frameId, false);
            char16_t code[CODE_CHARS];
            CtlEditGetText(Child(CHILD_EDIT), CODE_CHARS, code);
            NetGameClientPortalLoginSecondary(code, CtlBtnIsChecked(Child(CHILD_CHECK)));
            OsSecureZero(code, sizeof code);
        } else if (notify.childCode == CHILD_BTN_CANCEL) {
            FrameEnable(notify.frameId, false);
            FrameNotify(m_frameId, FRAME_NOTIFY_EX);
        }
    }

public:
    static constexpr FrameMsgProc BASE = CtlDefDlgProc;
    static constexpr UiHandler HANDLERS[] = {UiOn<FRAME_MSG_NET, &COneTimeCode::OnFrameNet>()};
};

}  // namespace

u32 ActDlgChooseAccountProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CChooseAccount>(hdr, msg, out);
}

u32 ActDlgOneTimeCodeProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<COneTimeCode>(hdr, msg, out);
}
