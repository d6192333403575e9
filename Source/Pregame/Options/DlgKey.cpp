#include <algorithm>

#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlView.h"
#include "Pregame/Options/DlgOptions.h"
#include "Pregame/Options/OptPage.h"
#include "Settings/Pref.h"
#include "Text/ConstKey.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlEdit.h"
#include "Ui/Controls/UiCtlList.h"
#include "Ui/Controls/UiCtlPanel.h"
#include "Ui/Controls/UiCtlSkin.h"

namespace {

enum EChild : i32 {
    CHILD_HEADER,
    CHILD_ACTIONS_LABEL,
    CHILD_ACTIONS,
    CHILD_DESCRIPTION,
    CHILD_KEYS_LABEL,
    CHILD_KEYS,
    CHILD_CAPTURE_LABEL,
    CHILD_CURRENT,  // what the captured key does now
    CHILD_CAPTURE,
    CHILD_BIND,
    CHILD_UNBIND,
    CHILD_DEFAULTS,
    CHILD_UNDO,
};

enum EText : u32 { TEXT_DOES = 164, TEXT_DOES_NOTHING = 165 };

constexpr u32 NO_KEY = 0xFFFFFFFF;

// ---- The field that takes the next key ----

constexpr u32 CAPTURE_NOTIFY_KEY = 13;  // param: the key, or NO_KEY
constexpr u32 TAG_KEY_NAME = 100;

// False: the key does in the field what it does everywhere.
bool Capture(FrameId frameId, u32 key) {
    if (key >= KEY_UNKNOWN) return false;
    if (CtlEditGetTextLength(frameId)) {
        if (key == KEY_ESCAPE || key == KEY_ENTER || key == KEY_TAB) return false;
        if (key == KEY_BACKSPACE) {
            CtlEditSetText(frameId, u"");
            FrameNotify(frameId, CAPTURE_NOTIFY_KEY, NO_KEY);
            return true;
        }
    }
    FrameDecodeText(frameId, ConstKeyGetText(key), TAG_KEY_NAME);
    FrameNotify(frameId, CAPTURE_NOTIFY_KEY, key);
    return true;
}

// Whatever a key does now, as taking a picture, the field hears of it first. Only Enter and Tab lead away from it.
void TakeKeys(FrameId frameId, bool take) {
    const auto set = take ? FrameRegisterKey : FrameUnregisterKey;
    for (u32 key = 0; key < KEY_UNKNOWN; ++key) {
        const bool isFunctionKey = key >= KEY_F1 && key <= KEY_F12;
        if (key != KEY_ENTER && key != KEY_KEYPAD_ENTER && key != KEY_TAB)
            set(frameId, key, FRAME_KEY_PRIORITY | (isFunctionKey ? FRAME_KEY_ANY_MODIFIERS : 0));
    }
}

u32 DlgKeyCaptureProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE:
            *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = UiCtlEditProc;
            return 0;
        case FRAME_MSG_CHAR:
            return 0;
        case FRAME_MSG_KEY_DOWN:
            if (Capture(hdr->frameId, static_cast<const FrameMsgKey*>(msg)->key)) return 0;
            break;
        case FRAME_MSG_FOCUS:
            TakeKeys(hdr->frameId, FrameParam(msg).Value());
            break;
        case FRAME_MSG_TEXT_READY: {
            const auto& ready = *static_cast<const FrameMsgTextReady*>(msg);
            if (ready.tag != TAG_KEY_NAME) break;
            CtlEditSetText(hdr->frameId, ready.text);
            return 0;
        }
    }
    return FrameDefProc(hdr, msg, out);
}

// ---- The page ----

class CKeys : public CUiCtl {
public:
    CKeys() { ASSERT(!s_instance++); }
    ~CKeys() override { ASSERT(!--s_instance); }

private:
    using Bindings = u32[KEYS];
    static constexpr u32 TIMER_SCROLL = 0;

    void OnFrameCreate(FrameParam) override {
        std::ranges::copy(PrefGetKeys(), m_keys);
        std::ranges::copy(PrefGetKeys(), m_keysAtOpen);
        OptAddHeader(m_frameId, CHILD_HEADER, 38703);
        OptAddLabel(m_frameId, CHILD_ACTIONS_LABEL, 167);
        AddActions();
        constexpr u32 TEXT = FRAME_STYLE_PARENT_LAYOUT;
        FrameCreate(m_frameId, TEXT, CHILD_DESCRIPTION, CtlTextProc);
        OptAddLabel(m_frameId, CHILD_KEYS_LABEL, 169);
        FrameCreate(m_frameId, FRAME_STYLE_TABSTOP, CHILD_KEYS, UiCtlListProc);
        FrameSubclass(Child(CHILD_KEYS), UiCtlPanelProc, UI_PANEL_DARK);
        OptAddLabel(m_frameId, CHILD_CAPTURE_LABEL, 168);
        CtlTextSetColor(FrameCreate(m_frameId, TEXT, CHILD_CURRENT, CtlTextProc), &UI_COLOR_SELECTED);
        FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, CHILD_CAPTURE, DlgKeyCaptureProc);
        OptAddButton(m_frameId, CHILD_BIND, 20, nullptr, FRAME_STYLE_DISABLED | CTL_BTN_STYLE_KEYS_ALT);
        OptAddButton(m_frameId, CHILD_UNBIND, 21, nullptr, FRAME_STYLE_DISABLED);
        OptAddButton(m_frameId, CHILD_DEFAULTS, 41930);
        OptAddButton(m_frameId, CHILD_UNDO, 41982, nullptr, FRAME_STYLE_DISABLED);
        CtlFrameListSelect(Child(CHILD_ACTIONS), CONST_KEY_FIRST);
        ShowAction();
        ShowCaptured(NO_KEY, true);
    }
    void AddActions() {
        const CtlViewChildCreate list{FRAME_STYLE_TABSTOP, CtlFrameListSelectProc, {}};
        const FrameId id = FrameCreate(m_frameId, FRAME_STYLE_TABSTOP | CTL_VIEW_STYLE_SCROLL_ON_RIGHT, CHILD_ACTIONS,
                                       UiCtlViewProc, &list);
        FrameSubclass(id, UiCtlPanelProc, UI_PANEL_DARK);
        for (u32 action = CONST_KEY_FIRST; action < CONST_KEY_TERM; ++action)
            CtlFrameListAddItem(id, CTL_TEXT_SELECTABLE_STYLE_SINGLE_LINE, action, UiCtlSelectableTextProc,
                                ConstKeyGetText(action));
        CtlFrameListSetSortFunc(id, [](FrameId a, FrameId b) { return CtlTextSelectableCompare(a, b) > 0; });
    }

    void Arrange(CUiRoom& room) override {
        constexpr f32 ACTIONS_WIDTH = 260, BUTTON_WIDTH = 130, GAP = 8;
        room.TopNarrow(CHILD_HEADER);
        CUiRoom actions = room;
        actions.TopNarrow(CHILD_ACTIONS_LABEL);
        actions.Place(CHILD_ACTIONS, FRAME_MARGIN_LEFT | FRAME_MARGIN_FILL_V, {.width = ACTIONS_WIDTH});

        room.Inset(ACTIONS_WIDTH + GAP, FRAME_MARGIN_LEFT);
        room.Top(CHILD_DESCRIPTION, {.height = 48});
        room.TopNarrow(CHILD_KEYS_LABEL);
        room.Top(CHILD_KEYS, {.height = 96});
        room.TopNarrow(CHILD_UNBIND, {.width = BUTTON_WIDTH});
        room.Gap(GAP);
        room.TopNarrow(CHILD_CAPTURE_LABEL);
        room.Top(CHILD_CAPTURE);
        room.Top(CHILD_CURRENT, {.height = 34});
        room.TopNarrow(CHILD_BIND, {.width = BUTTON_WIDTH});
        room.Gap(GAP);
        for (const i32 button : {CHILD_DEFAULTS, CHILD_UNDO})
            room.TopLeft(button, {.width = BUTTON_WIDTH});
    }

    // Shows the selected action. The list knows its place only after it was laid out, with all texts in order.
    void ScrollSoon() { FrameRestartTimer(m_frameId, TIMER_SCROLL, 0.1f); }
    void OnFrameShow(bool isShown) override {
        if (isShown) ScrollSoon();
    }
    void OnFrameTimer(const FrameMsgTimer&) override {
        if (!FrameIsVisible(m_frameId)) return;
        Coord2f position;
        Size2f size;
        FrameGetGeometry(CtlFrameListGetItemFrameId(Child(CHILD_ACTIONS), GetAction()), &position, &size);
        if (!size.height) return ScrollSoon();
        CtlViewScrollToRect(Child(CHILD_ACTIONS),
                            {position.x, position.y, position.x + size.width, position.y + size.height});
    }

    u32 GetAction() const {
        u32 action = 0;
        const bool actionSelected = CtlFrameListGetSelection(Child(CHILD_ACTIONS), &action);
        ASSERT(actionSelected);
        return action;
    }

    void AddKey(u32 key) {
        const CtlListItem row[] = {{.fieldMask = CtlListItem::FIELD_PARAM | CtlListItem::FIELD_TEXT,
                                    .param = key,
                                    .text = ConstKeyGetText(key)}};
        CtlListInsertRow(Child(CHILD_KEYS), row);
    }
    void ShowKeys() {
        Enable(CHILD_UNBIND, false);
        CtlListClear(Child(CHILD_KEYS));
        for (u32 key = 0; key < KEYS; ++key)
            if (m_keys[key] == GetAction()) AddKey(key);
    }
    void ShowAction() {
        CtlTextSetCodedText(Child(CHILD_DESCRIPTION), ConstKeyGetDescription(GetAction()));
        ShowKeys();
    }
    void ShowCaptured(u32 key, bool withButtons) {
        m_currKey = key;
        if (withButtons) {
            Enable(CHILD_DEFAULTS, !std::ranges::equal(m_keys, ConstKeyGetDefaultBindings()));
            Enable(CHILD_UNDO, !std::ranges::equal(m_keys, m_keysAtOpen));
        }
        Enable(CHILD_BIND, key < KEY_UNKNOWN && m_keys[key] != GetAction());
        const char16_t* text = TextEncodeId(TEXT_EMPTY);
        if (key != NO_KEY) {
            const u32 action = m_keys[key];
            text = action == key ? TextEncodeId(TEXT_DOES_NOTHING) : ConstKeyGetText(action);
            text = TextEncodeIdArgs(TEXT_DOES, {{TEXT_CODED1, text}});
        }
        CtlTextSetCodedText(Child(CHILD_CURRENT), text);
    }

    void Bind() {
        ASSERT(m_currKey < arrsize(m_keys));
        m_keys[m_currKey] = GetAction();
        AddKey(m_currKey);
        CtlEditSetText(Child(CHILD_CAPTURE), u"");
        ShowCaptured(NO_KEY, true);
        PrefSetKeys(m_keys);
    }
    void Unbind() {
        CtlListItem item;
        const u32 row = CtlListGetSelection(Child(CHILD_KEYS));
        ASSERT(row != CTL_LIST_INDEX_NULL);
        CtlListGetItem(Child(CHILD_KEYS), row, 0, &item);
        ASSERT(item.param < arrsize(m_keys));
        m_keys[item.param] = item.param;
        CtlListDeleteRow(Child(CHILD_KEYS), row);
        Enable(CHILD_UNBIND, CtlListGetSelection(Child(CHILD_KEYS)) != CTL_LIST_INDEX_NULL);
        ShowCaptured(m_currKey, true);
        PrefSetKeys(m_keys);
    }
    void SetAll(std::span<const u32, KEYS> keys) {
        std::ranges::copy(keys, m_keys);
        ShowKeys();
        ShowCaptured(m_currKey, true);
        PrefSetKeys(m_keys);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        switch (notify.childCode) {
            case CHILD_ACTIONS:
                if (notify.notifyId == CTL_FRAME_LIST_NOTIFY_SELECT) {
                    ShowAction();
                    ShowCaptured(m_currKey, false);
                    ScrollSoon();
                } else if (notify.notifyId == CTL_FRAME_LIST_NOTIFY_ITEM) {
                    const auto& item = *notify.param.As<const FrameMsgNotify>();
                    if (item.notifyId == CTL_TEXT_SELECTABLE_NOTIFY_DECODED) {
                        CtlFrameListResortItem(notify.frameId, static_cast<u32>(item.childCode));
                        ScrollSoon();
                    }
                }
                break;
            case CHILD_KEYS:
                if (notify.notifyId == CTL_LIST_NOTIFY_SELECT)
                    Enable(CHILD_UNBIND, notify.param.Value() != CTL_LIST_INDEX_NULL);
                break;
            case CHILD_CAPTURE:
                if (notify.notifyId == CAPTURE_NOTIFY_KEY) ShowCaptured(notify.param.Value(), false);
                break;
            case CHILD_BIND:
                if (notify.notifyId == CTL_BTN_NOTIFY_CLICK) Bind();
                break;
            case CHILD_UNBIND:
                if (notify.notifyId == CTL_BTN_NOTIFY_CLICK) Unbind();
                break;
            case CHILD_DEFAULTS:
                if (notify.notifyId == CTL_BTN_NOTIFY_CLICK) SetAll(ConstKeyGetDefaultBindings());
                break;
            case CHILD_UNDO:
                if (notify.notifyId == CTL_BTN_NOTIFY_CLICK) SetAll(m_keysAtOpen);
                break;
        }
    }

    static inline int s_instance;  // one at a time: each would undo what the other stores

    Bindings m_keys;
    Bindings m_keysAtOpen;
    u32 m_currKey = NO_KEY;
};

}  // namespace

u32 DlgKeyProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CKeys>(hdr, msg, out);
}
