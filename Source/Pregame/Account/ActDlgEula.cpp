#include "Base/File.h"
#include "Frame/Controls/CtlDef.h"
#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlView.h"
#include "Pregame/Account/ActInternal.h"
#include "Text/ConstEula.h"
#include "Text/ConstFont.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Core/UiCtl.h"

// The licence agreement of a territory, in the player's language. It tells the login frame 7 and the version that was
// accepted, or 8.

namespace {

// A line of the text, which the dialog keeps.
class CEulaLine : public CUiCtl {
    void OnFrameCreate(FrameParam createParam) override {
        ASSERT(createParam);
        m_lineData = *createParam.As<const FrameTextLine>();
        ASSERT(m_lineData.text);
    }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        if (draw.layers >> FRAME_TEXT_LAYER & 1)
            FrameAddText(m_frameId, m_lineData.text, m_lineData.charsDrawn, draw.clientRect, FRAME_TEXT_SINGLE_LINE,
                         FRAME_TEXT_STYLE_DEFAULT, 0, 0, nullptr, nullptr, FRAME_TEXT_LAYER);
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        const Rect4f& rect = m_lineData.rect;
        *measure.size = {rect.right - rect.left, rect.top - rect.bottom + 2};
    }

    FrameTextLine m_lineData{};
};

enum EChild : i32 { CHILD_TITLE = 0, CHILD_TEXT = 1, CHILD_BTN_ACCEPT = 2, CHILD_BTN_DECLINE = 3 };

class CDlgEula : public CUiCtl {
public:
    ~CDlgEula() override { Release(); }

private:
    void OnFrameCreate(FrameParam createParam) override {
        m_territory = createParam.Value();
        ASSERT(m_territory < u32{TERRITORIES});
        ActAddText(m_frameId, CHILD_TITLE, 82, u"TxtTitle", 0, TEXT_STYLE_HEADER_2);
        const CtlViewChildCreate list{0, CtlFrameListProc, {}};
        FrameCreate(m_frameId, CTL_VIEW_STYLE_SCROLL_ON_RIGHT, CHILD_TEXT, UiCtlViewProc, &list, u"TxtEula");
        ActAddBtn(m_frameId, CHILD_BTN_ACCEPT, 83, u"BtnAccept", CTL_BTN_STYLE_NO_BOX | CTL_BTN_STYLE_KEYS_ALT);
        ActAddBtn(m_frameId, CHILD_BTN_DECLINE, 84, u"BtnDecline", CTL_BTN_STYLE_NO_BOX | CTL_BTN_STYLE_KEY_9);
        FrameSetForm(m_frameId, u"ActDlgEula");
        Load();
    }
    void OnFrameLanguage(const FrameMsgLanguage&) override {
        if (!m_text.empty() && TextGetLanguage() == m_language) return;  // other texts have come late
        CtlFrameListClear(Child(CHILD_TEXT));  // before the text that its lines show
        Release();
        Load();
        m_width = 0;
        FrameInvalidateLayout(m_frameId);
    }

    void Load() {
        ASSERT(!m_file);
        ASSERT(m_text.empty());
        const ConstEula& eula = ConstEulaGet(static_cast<i32>(m_territory));
        m_language = TextGetLanguage();
        m_file = FileOpenId(eula.files[m_language < arrsize(eula.files) ? m_language : 0], FILE_OPEN_READ);
        if (m_file) m_text = FileLockText(m_file);
        m_version = eula.version;
        Enable(CHILD_BTN_ACCEPT, !m_text.empty());
    }
    void Release() {
        if (m_text.data()) FileUnlock(m_file, m_text.data());
        m_text = {};
        HandleCloseSafe(std::exchange(m_file, {}));
    }

    void OnFrameLayout(const FrameMsgLayout& layout) override {
        constexpr f32 SCROLL_BAR = 20;
        const FrameId list = Child(CHILD_TEXT);
        ASSERT(list);
        if (m_text.empty() || std::exchange(m_width, layout.size.width) == layout.size.width) return;
        CtlFrameListClear(list);
        TArray<FrameTextLine> lines;
        FrameTextParams params{.flags = FRAME_TEXT_PARAM_LINE_DATA, .lineData = &lines};
        const u32 mark = m_text[0] == 0xFEFF;
        FrameMeasureText(list, m_text.data() + mark, static_cast<u32>(m_text.size()) - mark,
                         {0, 0, layout.size.width - SCROLL_BAR, 100000}, 0, FRAME_TEXT_STYLE_DEFAULT, 0, &params);
        for (u32 i = 0; i < lines.Count(); ++i)
            CtlFrameListAddItem(list, 0, i, UiCtlProc<CEulaLine>, &lines[i]);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId != CTL_BTN_NOTIFY_CLICK) return;
        const bool isAccepted = notify.childCode == CHILD_BTN_ACCEPT;
        if (!isAccepted && notify.childCode != CHILD_BTN_DECLINE) return;
        Enable(CHILD_BTN_ACCEPT, false);
        Enable(CHILD_BTN_DECLINE, false);
        if (isAccepted)
            FrameNotify(m_frameId, FRAME_NOTIFY_EX, m_version);
        else
            FrameNotify(m_frameId, FRAME_NOTIFY_EX + 1);
    }

    u32 m_territory = 0xFFFFFFFF;
    u32 m_version = 0;
    u32 m_language = 0;
    HFile m_file;
    std::span<const char16_t> m_text;
    f32 m_width = 0;  // for which the lines were made

public:
    static constexpr FrameMsgProc BASE = CtlDefDlgProc;
    static constexpr UiHandler HANDLERS[] = {UiOn<FRAME_MSG_LANGUAGE, &CDlgEula::OnFrameLanguage>()};
};

}  // namespace

u32 ActDlgEulaProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CDlgEula>(hdr, msg, out);
}
