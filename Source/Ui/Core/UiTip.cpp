#include "Ui/Core/UiTip.h"

#include <algorithm>
#include <memory>

#include "Base/Str.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Ui/Controls/UiCtlTip.h"
#include "Ui/Core/UiCtl.h"

namespace {

constexpr i32 CHILD_TEXT = 0;

class CTextTip : public CUiCtl {
public:
    static constexpr FrameMsgProc BASE = UiCtlTipProc;

    void OnFrameCreate(FrameParam createParam) override {
        ASSERT(createParam);
        CreateText(createParam.As<const char16_t>());
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        const f32 widest = FrameTestStyles(m_frameId, UI_TIP_STYLE_NARROW) ? 200
                           : FrameTestStyles(m_frameId, UI_TIP_STYLE_WIDE) ? 600
                                                                           : 400;
        *measure.size =
            FrameMeasure(Child(CHILD_TEXT), {std::min(widest, measure.maxSize.width), measure.maxSize.height});
    }

protected:
    void CreateText(const char16_t* codedText) {
        const FrameId textId =
            FrameCreate(m_frameId, FRAME_STYLE_FILL | FRAME_STYLE_PARENT_SIZE, CHILD_TEXT, CtlTextMlProc);
        FrameSetMouseFlags(textId, 0, FRAME_ALL_FLAGS);
        CtlTextMlSetCodedText(textId, codedText);
    }
};

class CDynamicTip : public CTextTip {
public:
    void OnFrameCreate(FrameParam param) override {
        const auto* createParam = param.As<const UiTipDynamic>();
        ASSERT(createParam);
        ASSERT(createParam->factory);
        m_content.reset(createParam->factory(createParam));
        CreateText(m_content->GetText());
        TArray<u32> msgIds;
        m_content->GetMessageIds(&msgIds);
        for (const u32 msgId : msgIds)
            Subscribe({msgId});
    }
    bool OnMessage(u32 msgId, FrameParam msg, void*) override {
        if (m_content && m_content->OnMessage(msgId, msg))
            CtlTextMlSetCodedText(Child(CHILD_TEXT), m_content->GetText());
        return false;
    }

private:
    std::unique_ptr<ITipContent> m_content;
};

}  // namespace

u32 UiTipTextProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CTextTip>(hdr, msg, out);
}

void UiTipSetText(FrameId frameId, const char16_t* codedText, u32 styles) {
    FrameSetTip(frameId, styles, UiTipTextProc, codedText, (StrLen(codedText) + 1) * sizeof(char16_t));
}

u32 UiTipDynamicProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CDynamicTip>(hdr, msg, out);
}
