#include <cmath>

#include "Base/OsTime.h"
#include "Base/Str.h"
#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Frame/Controls/CtlView.h"
#include "Game/Char/CharCli.h"
#include "Game/Chat/ChatFilter.h"
#include "Game/Chat/ChatLog.h"
#include "Game/Chat/CommCli.h"
#include "Graphics/GrFont.h"
#include "Net/NetConst.h"
#include "Settings/Pref.h"
#include "Text/ConstTime.h"
#include "Text/Lang.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiChatLine.h"
#include "Ui/Core/UiCtl.h"
#include "View/AvApi.h"
#include "Windows/Chat/GmChat.h"
#include "Windows/Chat/GmChatInternal.h"
#include "Windows/Chat/GmChatMarkup.h"

// The lines of the chat. Each is a frame; when there are enough of them the oldest is used again.

namespace {

constexpr u32 CHAT_LOG_SIZE = 512;
constexpr f32 LINE_SECONDS = 18.5f;
constexpr f32 FADE_SECONDS = 2.5f;

constexpr u32 TEXT_TIMESTAMP = 100270;
constexpr u32 TEXT_ADVISORY = 57736;
constexpr u32 TEXT_DISCLAIMERS[ACCOUNT_TEMPLATE_TYPES] = {75648, 75647};
constexpr u32 COMM_ADVISORY = 13;

f32 GmChatGetLineSpacing(u32 language) {
    const bool isTall = language == LANG_KOREAN || language == LANG_CHINESE_TRADITIONAL ||
                        language == LANG_CHINESE_SIMPLIFIED || language == LANG_JAPANESE;
    return isTall ? 6 : 2;
}

const char16_t* EncodeTimestamp(u64 time) {
    constexpr GrColor COLOR = 0xC8FFFFFF;
    char16_t color[16];
    StrFromU64(color, arrsize(color), COLOR);
    const char16_t* stamp = TextEncodeIdArgs(
        TEXT_TIMESTAMP, {{TEXT_STR1, color}, {TEXT_CODED2, ConstTimeFormatClock(time, OsTimeGetClockFormat())}});
    return TextConcatIdArgs(stamp, TEXT_LITERAL, {{TEXT_STR1, u" "}});
}

u32 FindAgent(const char16_t* shownName) {  // 0: he isn't here
    char16_t name[NET_NAME_CHARS];
    CtCopyPlainName(name, shownName, arrsize(name));
    return CharCliPlayerGetAgent(CharCliPlayerFindByName(name));
}

void Target(u32 agentId) {
    if (!agentId || !AvValidate(agentId)) return;
    FrameSetFocus(0);
    AvSetManualTarget(agentId);
}

class CGmChatLogItem;
struct LogShared {  // the create parameter of a line
    FrameId logId;
    std::u16string disclaimers[ACCOUNT_TEMPLATE_TYPES];
    std::vector<CGmChatLogItem*> lines;  // by child code
};

class CGmChatLogItem : public CUiCtl {
public:
    void Set(u32 commType, const char16_t* codedText, u64 time, bool isOld) {
        m_commType = commType;
        m_codedText = codedText;
        m_time = time;
        m_isExpired = isOld;
        m_isEmpty = false;
        const GrColor textColor = GmChatGetTextColor(commType), nameColor = GmChatGetNameColor(commType);
        CtlTextMlSetThirdColor(m_textId, &textColor);
        CtlTextMlSetAnchorColor(m_textId, &nameColor);
        UiSetOpacity(m_frameId, isOld ? 0 : 1);
        Compose();
    }

    void Compose() {
        const char16_t* text =
            PrefGetFlag(PREF_FLAG_CHAT_TIMESTAMPS) ? EncodeTimestamp(m_time) : TextEncodeId(TEXT_EMPTY);
        if (m_commType == COMM_ADVISORY) text = TextConcatId(text, TEXT_ADVISORY);
        CtlTextMlSetCodedText(m_textId, TextConcatCoded(text, m_codedText.c_str()));
    }
    void DecodeAgain() const { CtlTextMlFilter(m_textId); }

    void Expire() { m_isExpired = true; }
    void UpdateShown(bool isExpanded) const {
        if (isExpanded) UiSetOpacity(m_frameId, 1);
        Show((isExpanded || !m_isExpired) && !m_isEmpty && !CtChatIsChannelHidden(m_commType));
    }

private:
    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 TEXT_FLAGS = GR_TEXT_OUTLINE | GR_TEXT_SHADOW_DOWN_RIGHT;
        constexpr GrColor COLOR_HOVERED_LINK = 0xFFFF0000;
        m_shared = createParam.As<LogShared>();
        m_shared->lines.push_back(this);
        m_textId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, 0, CtlTextMlProc);
        CtlTextMlSetOption(m_textId, true);
        CtlTextMlSetFlags(m_textId, TEXT_FLAGS);
        CtlTextMlSetAnchorFlags(m_textId, TEXT_FLAGS);
        CtlTextMlSetSecondColor(m_textId, &COLOR_HOVERED_LINK);
        for (const FrameId id : {m_frameId, m_textId})
            FrameSetMouseFlags(id, 0, FRAME_ALL_FLAGS);
    }

    void Show(bool isShown) const {
        CtlFrameListShowItem(FrameGetParent(m_frameId), static_cast<u32>(FrameGetChildCode(m_frameId)), isShown);
    }
    void Arrange(CUiRoom& room) override { room.Rest(0); }
    void OnFrameGetInsets(Rect4f& insets) override { insets.top = GmChatGetLineSpacing(TextGetLanguage()); }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId == CTL_TEXT_ML_NOTIFY_FILTER) OnDecoded(notify.data.As<TArray<char16_t>>());
        if (notify.notifyId == CTL_TEXT_ML_NOTIFY_CLICK) OnLink(notify.param.Value(), notify.data.Value() & 1);
    }

    void OnDecoded(TArray<char16_t>* decoded) {
        std::u16string text = decoded->IsEmpty() ? u"" : decoded->Data();
        m_links = GmChatMarkUp(&text, m_commType, PrefGetChatFilterLevel(), m_shared->disclaimers);
        decoded->Assign(text.c_str(), static_cast<u32>(text.size()) + 1);
        m_isEmpty = text.empty();
        if (m_isEmpty) Show(false);
    }

    void OnLink(u32 linkId, bool isDoubleClick) const {
        if (linkId == CHAT_LINK_SENDER) {
            char16_t name[256];
            CtlTextMlGetAnchorText(m_textId, linkId, name, arrsize(name));
            const u32 agentId = FindAgent(name);
            if (isDoubleClick) return Target(agentId);
            if (agentId && agentId == CharCliAgentGetControlled()) return;  // nobody whispers to himself
            return FrameNotify(m_shared->logId, GM_CHAT_LOG_NOTIFY_WHISPER, {}, name);
        }
        const auto found = std::ranges::find(m_links, linkId, &ChatTemplateLink::linkId);
        if (found == m_links.end()) return;
        const ChatTemplateLink link = *found;
        const UiMsgTemplateCode msg{0, link.type, link.code.c_str(), link.name.c_str()};
        FrameBroadcastMsg(UI_MSG_TEMPLATE_CODE_OPEN, &msg);
    }

    LogShared* m_shared = nullptr;
    FrameId m_textId = 0;
    u32 m_commType = COMM_TYPES;
    std::u16string m_codedText;
    u64 m_time = 0;
    bool m_isExpired = false;
    bool m_isEmpty = false;
    std::vector<ChatTemplateLink> m_links;
};

u32 GmChatLogListPageProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId != FRAME_MSG_GET_INSETS) return FrameDefProc(hdr, msg, out);
    *static_cast<Rect4f*>(out) = {4, 0, 0, 0};
    return 0;
}

u32 GetNewestPosition(const CtlViewScrollData& scroll) {
    return scroll.max + 1 - std::min(scroll.pageSize, scroll.max + 1);
}
bool IsAtNewest(const CtlViewScrollData& scroll) {
    return !scroll.pageSize || scroll.position >= GetNewestPosition(scroll);
}

class CGmChatLog : public CUiCtl {
    void OnFrameCreate(FrameParam) override {
        m_shared.logId = m_frameId;
        m_viewId = FrameCreate(m_frameId,
                               FRAME_STYLE_FILL | CTL_VIEW_STYLE_ALIGN_BOTTOM | CTL_VIEW_STYLE_SCROLL_ON_LEFT |
                                   CTL_VIEW_STYLE_SCROLL_ALWAYS,
                               0, UiCtlViewProc);
        CtlViewSetPage(m_viewId, 0, CtlFrameListProc);
        FrameSubclass(CtlViewGetPage(m_viewId), GmChatLogListPageProc);
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        DecodeDisclaimers();

        u32 index = 0, commType;
        u64 time;
        while (const char16_t* text = CtChatLogEnum(&index, &commType, &time))
            AddLine(commType, text, time, true);

        for (const u32 msgId : UI_CHAT_LINE_MSGS)  // as UiChatGetLine knows them
            Subscribe({msgId});
    }

    bool OnMessage(u32 msgId, FrameParam msg, void*) override {
        if (msgId < FRAME_MSG_EX) return false;
        const UiChatLine line = UiChatGetLine(msgId, msg.As<const void>());
        if (line.text && line.commType != COMM_ERROR) AddLine(line.commType, line.text, TimeGetFileTime(), false);
        return false;
    }

    void OnFrameTextReady(const FrameMsgTextReady& ready) override {
        m_shared.disclaimers[ready.tag] = ready.text;
        DecodeLines();
    }

    void OnFrameTimer(const FrameMsgTimer& timer) override {
        CGmChatLogItem& line = *m_shared.lines[timer.code];
        line.Expire();
        if (!m_isExpanded) FrameFade(line.ThisFrame(), 1, 0, FADE_SECONDS);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId != CTL_VIEW_NOTIFY_CONTENT) return;
        const auto& change = *notify.param.As<const CtlViewContentChange>();
        if (!m_isExpanded || IsAtNewest(change.before.vertical))
            CtlViewSetVScrollPos(m_viewId, GetNewestPosition(change.after.vertical));
    }

    void AddLine(u32 commType, const char16_t* codedText, u64 time, bool isOld) {
        const u32 code = std::exchange(m_nextCode, (m_nextCode + 1) % CHAT_LOG_SIZE);
        if (code < m_shared.lines.size())
            Recycle(code);
        else
            CtlFrameListAddItem(m_viewId, 0, code, UiCtlProc<CGmChatLogItem>, &m_shared);
        CGmChatLogItem& line = *m_shared.lines[code];
        line.Set(commType, codedText, time, isOld);
        line.UpdateShown(m_isExpanded);
        if (!m_isExpanded) ScrollToNewest();
        if (!isOld) FrameRestartTimer(m_frameId, code, LINE_SECONDS);
    }

    void Recycle(u32 code) {  // what the player is reading stays where it is
        const FrameId lineId = m_shared.lines[code]->ThisFrame();
        const CtlViewScrollData scroll = CtlViewGetVScrollData(m_viewId);
        if (m_isExpanded && FrameIsShown(lineId) && !IsAtNewest(scroll)) {
            Size2f size;
            FrameGetGeometry(lineId, nullptr, &size);
            const u32 height = static_cast<u32>(std::lround(size.height));
            CtlViewSetVScrollPos(m_viewId, scroll.position - std::min(scroll.position, height));
        }
        CtlFrameListMoveItem(m_viewId, code, CTL_FRAME_LIST_LAST);
    }

    void Expand(bool expand) {
        m_isExpanded = expand;
        for (const FrameId id : {m_viewId, CtlViewGetPage(m_viewId)})
            FrameSetMouseFlags(id, expand ? FRAME_MOUSE_DEFAULT : 0, FRAME_ALL_FLAGS);
        CtlViewShowScrollBars(m_viewId, expand);
        UpdateLines();
        if (!expand) ScrollToNewest();
    }

    void OnPref(const UiMsgPref& changed) const {
        const u32 pref = changed.pref;
        if (pref >= PREF_FLAG_HIDE_CHAT_ALLIANCE && pref <= PREF_FLAG_HIDE_CHAT_TRADE) UpdateLines();
        if (pref != PREF_FLAG_CHAT_TIMESTAMPS) return;
        for (CGmChatLogItem* line : m_shared.lines)
            line->Compose();
    }

    void ScrollToNewest() const { CtlViewSetVScrollPos(m_viewId, GetNewestPosition(CtlViewGetVScrollData(m_viewId))); }
    void UpdateLines() const {
        for (const CGmChatLogItem* line : m_shared.lines)
            line->UpdateShown(m_isExpanded);
    }
    void DecodeLines() const {
        for (const CGmChatLogItem* line : m_shared.lines)
            line->DecodeAgain();
    }
    void DecodeDisclaimers() const {
        for (u32 type = 0; type < ACCOUNT_TEMPLATE_TYPES; ++type)
            FrameDecodeText(m_frameId, TextEncodeId(TEXT_DISCLAIMERS[type]), type);
    }

    LogShared m_shared;
    FrameId m_viewId = 0;
    u32 m_nextCode = 0;
    bool m_isExpanded = false;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<FRAME_MSG_LANGUAGE, &CGmChatLog::DecodeDisclaimers>(),
                                             UiOn<GM_CHAT_LOG_MSG_EXPAND, &CGmChatLog::Expand>(),
                                             UiOn<UI_MSG_CHAT_FILTER_CHANGED, &CGmChatLog::DecodeLines>(),
                                             UiOn<UI_MSG_PREF_FLAG_CHANGED, &CGmChatLog::OnPref>()};
};

}  // namespace

u32 GmChatLogProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGmChatLog>(hdr, msg, out);
}
