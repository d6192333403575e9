#include <algorithm>
#include <cmath>

#include "Frame/Controls/CtlTextMl.h"
#include "Game/UiMsg.h"
#include "Graphics/GrFont.h"
#include "Settings/Pref.h"
#include "Text/ConstFile.h"
#include "View/AvApi.h"
#include "View/AvUiMsg.h"
#include "Windows/AgentText/AtInternal.h"

// The name of an agent, and perhaps a description below it.

namespace {

constexpr f32 WIDEST = 400, EDGE = 1, LINE_GAP = 5;

class CAtName final : public CAtAvoid {
public:
    void OnFrameCreate(FrameParam createParam) override {
        const auto& record = AtGetRecord<UiMsgAgentName>(createParam);
        m_agent = record.agentId;
        m_name = CreateLine(AT_CHILD_MAIN);
        m_description = CreateLine(AT_CHILD_BELOW);
        m_isMarked = AvGetCharFlags(m_agent) & AT_NAME_STATUS_MARKED;
        Set(record);
        Hide();
    }

    void OnUiMsg(u32 msgId, FrameParam msg) override {
        if (msgId == UI_MSG_AGENT_NAME_SET) Set(*msg.As<const UiMsgAgentName>());
        if (msgId != UI_MSG_CHAR_FLAGS_CHANGED) return;
        m_isMarked = msg.As<const u32>()[1] & AT_NAME_STATUS_MARKED;
        FrameInvalidateLayers(m_frameId, 1 << FRAME_IMAGE_LAYER);
    }

    // Far names are paler.
    void Update() override {
        constexpr f32 NEAR_SQ = 1000 * 1000, FAR_SQ = 3000 * 3000, PALEST = 0.55f;
        CAtAvoid::Update();
        if (IsHidden()) return;
        const f32 farness = std::clamp((GetCameraDistanceSq() - NEAR_SQ) / (FAR_SQ - NEAR_SQ), 0.0f, 1.0f);
        FrameSetOpacity(m_frameId, PrefGetFlag(PREF_FLAG_TAGS_DONT_FADE) ? 1 : std::lerp(1.0f, PALEST, farness));
    }

    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        if (!m_description) return;
        const Size2f limit = {std::min(measure.maxSize.width, WIDEST), measure.maxSize.height};
        const Size2f name = FrameMeasure(m_name, limit);
        const Size2f below = FrameIsShown(m_description) ? FrameMeasure(m_description, limit) : Size2f{};
        *measure.size = {std::max(name.width, below.width) + 2 * EDGE,
                         name.height + (below.height ? below.height + LINE_GAP : 0) + EDGE};
    }

    void OnFrameLayout(const FrameMsgLayout& layout) override {
        const Size2f inner = {layout.size.width - 2 * EDGE, layout.size.height - EDGE};
        const Size2f name = FrameMeasure(m_name, {std::min(inner.width, WIDEST), inner.height});
        FrameSetRect(m_name, {EDGE, inner.height - name.height}, name);
        if (FrameIsShown(m_description))
            FrameSetRect(m_description, {EDGE, EDGE},
                         {inner.width, std::max(inner.height - name.height - LINE_GAP, 0.0f)});
    }

    void OnFrameDraw(const FrameMsgDraw& draw) override {
        constexpr u32 FILE_MARK = 379423, FILE_PLATE = 143005;
        constexpr Coord2u ART_SIZE = {32, 32};
        const Rect4f& r = draw.frameRect;
        if (m_isMarked && draw.layers & 1 << FRAME_IMAGE_LAYER)
            FrameAddArt(m_frameId, {r.right - 2, r.bottom - 3, r.right + 8 + (r.top - r.bottom), r.top + 7},
                        ConstFileName(FILE_MARK), ART_SIZE, {}, ART_SIZE, GR_TEXOP_BLEND, 0, FRAME_IMAGE_LAYER);
        if (!FrameIsShown(m_description)) return CAtAvoid::OnFrameDraw(draw);
        if (m_flags & AT_FLAG_BACKGROUND && draw.layers & 1 << FRAME_BACKGROUND_LAYER)
            FrameAddArtBorderThirds(m_frameId, {r.left - 7, r.bottom - 9, r.right + 7, r.top + 9},
                                    ConstFileName(FILE_PLATE), ART_SIZE, GR_TEXOP_BLEND, 0, FRAME_BACKGROUND_LAYER);
    }

private:
    FrameId CreateLine(i32 code) const {
        const FrameId line =
            FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT | FRAME_STYLE_PARENT_SIZE, code, CtlTextMlProc);
        FrameSetMouseFlags(line, 0, FRAME_ALL_FLAGS);
        return line;
    }

    static void SetLine(FrameId line, const char16_t* text, GrColor color, u32 textStyle) {
        const GrColor own = color >> 24 ? color : 0;
        CtlTextMlSetCodedText(line, text);
        CtlTextMlSetThirdColor(line, &own);
        FrameSetTextStyle(line, static_cast<i32>(textStyle));
    }

    void Set(const UiMsgAgentName& record) {
        constexpr i32 HIGHEST_PALE_LAYER = -3;
        ASSERT(record.name);
        SetLine(m_name, record.name, record.color, record.textStyle);
        CtlTextMlSetFlags(m_name, record.flags | GR_TEXT_SHADOW_DOWN_RIGHT);
        const bool hasDescription = record.description && *record.description;
        if (hasDescription)
            SetLine(m_description, record.description, record.descriptionColor, record.descriptionStyle);
        FrameShow(m_description, hasDescription);
        FrameSetLayer(m_frameId, record.layer);
        SetFlags(AT_FLAG_DARKER, record.layer > HIGHEST_PALE_LAYER);
        SetFlags(AT_FLAG_BACKGROUND, record.hasBackground);
        SetFlags(AT_FLAG_CLICKABLE, record.isClickable);
        FrameInvalidateSize(m_frameId);
        FrameInvalidate(m_frameId);
    }

    FrameId m_name = 0, m_description = 0;
    bool m_isMarked = false;
};

}  // namespace

u32 AtNameProc(const FrameHdr* hdr, const void* msg, void* out) {
    return AtBaseProc<CAtName>(hdr, msg, out);
}
