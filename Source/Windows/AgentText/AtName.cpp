/*
 * Shows the label of one agent: a name line, a description line that may be hidden, a mark at the
 * right and a plate behind. A record fills it at creation, and UI_MSG_AGENT_NAME_SET sends later
 * records through the same Set. Set writes texts, flags and layer at once, but leaves showing or
 * hiding the description to the next frame update. Separately, Update sets the opacity from the
 * camera distance.
 */
#include <algorithm>
#include <cmath>

#include "Frame/Controls/CtlTextMl.h"
#include "Frame/FrMouse.h"
#include "Game/UiMsg.h"
#include "Graphics/GrFont.h"
#include "Settings/Pref.h"
#include "Text/ConstFile.h"
#include "View/AvApi.h"
#include "View/AvUiMsg.h"
#include "Windows/AgentText/AtInternal.h"

// The name of an agent, and perhaps a description below it.

namespace {

constexpr u32 STATUS_MARKED = 0x80000000;

class CAtName final : public CAtAvoid {
public:
    void OnFrameCreate(FrameParam createParam) override {
        const auto& record = UiMsgAs<UiMsgAgentName>(createParam);
        m_agent = record.agentId;
        m_name = CreateLine(AT_CHILD_MAIN);
        m_description = CreateLine(AT_CHILD_BELOW);
        m_isMarked = AvGetCharFlags(m_agent) & STATUS_MARKED;
        FrameSetMouseFlags(m_frameId, FRAME_MOUSE_OF_PARENT, 0);
        Set(record);
        FrameShow(m_description, m_hasDescription);
        Hide();
    }

    // The mouse finds agents while the world is drawn: a line that came there would be seen before it has its place.
    void OnFrameUpdate(const FrameMsgUpdate&) override {
        // One update is enough, so the subscription ends here; Set asks for a new one when the
        // description must come or go again.
        Unsubscribe({FRAME_MSG_UPDATE});
        FrameShow(m_description, m_hasDescription);
        FrameInvalidateSize(m_frameId);
        Redraw();
    }

    // Far names are paler.
    void Update() override {
        constexpr f32 NEAR_SQ = 1000 * 1000, FAR_SQ = 3000 * 3000, PALEST = 0.55f;
        CAtAvoid::Update();
        if (IsHidden()) return;
        // Works on squared distances and so needs no square root. Up to 1000 the farness is 0 and
        // from 3000 on it is 1; at 2000 it is (4000000 - 1000000) / 8000000 = 0.375, which gives
        // an opacity of 1 - 0.45 * 0.375 = 0.83.
        const f32 farness = std::clamp((GetCameraDistanceSq() - NEAR_SQ) / (FAR_SQ - NEAR_SQ), 0.0f, 1.0f);
        FrameSetOpacity(m_frameId, PrefGetFlag(PREF_FLAG_TAGS_DONT_FADE) ? 1 : std::lerp(1.0f, PALEST, farness));
    }

    void Arrange(CUiRoom& room) override {
        constexpr f32 WIDEST = 402, EDGE = 1, LINE_GAP = 5;
        room.FitWidth(0, WIDEST);
        room.Inset(EDGE, UI_EDGES_H | FRAME_MARGIN_BOTTOM);
        room.TopNarrow(AT_CHILD_MAIN);
        // Without this test a name alone would keep an empty gap below it.
        if (IsShown(AT_CHILD_BELOW)) room.Gap(LINE_GAP);
        room.Top(AT_CHILD_BELOW);
    }

    void OnFrameDraw(const FrameMsgDraw& draw) override {
        constexpr u32 FILE_MARK = 379423, FILE_PLATE = 143005;
        constexpr Coord2u ART_SIZE = {32, 32};
        const Rect4f& r = draw.frameRect;
        // The mark is a square that grows with the label, as both sides are the label's height
        // plus 10: a height of 20 gives 30 by 30, starting 2 left of the right edge.
        if (m_isMarked && draw.layers & 1 << FRAME_IMAGE_LAYER)
            FrameAddArt(m_frameId, {r.right - 2, r.bottom - 3, r.right + 8 + (r.top - r.bottom), r.top + 7},
                        ConstFileName(FILE_MARK), ART_SIZE, {}, ART_SIZE, GR_TEXOP_BLEND, 0, FRAME_IMAGE_LAYER);
        // With a description shown, the base's drawing is skipped, and the plate is drawn only if
        // AT_FLAG_BACKGROUND is set.
        if (!FrameIsShown(m_description)) return CAtAvoid::OnFrameDraw(draw);
        if (m_flags & AT_FLAG_BACKGROUND && draw.layers & 1 << FRAME_BACKGROUND_LAYER)
            FrameAddArtBorderThirds(m_frameId, {r.left - 7, r.bottom - 9, r.right + 7, r.top + 9},
                                    ConstFileName(FILE_PLATE), ART_SIZE, GR_TEXOP_BLEND, 0, FRAME_BACKGROUND_LAYER);
    }

private:
    FrameId CreateLine(i32 code) const { return UiCreatePassive(m_frameId, UI_STYLE_IN_LAYOUT, code, CtlTextMlProc); }

    static void SetLine(FrameId line, const char16_t* text, GrColor color, u32 textStyle) {
        // A color with a zero top byte is passed on as plain 0: 0x00FF8000 becomes 0, while
        // 0xFFFF8000 stays as it is.
        const GrColor own = color >> 24 ? color : 0;
        CtlTextMlSetCodedText(line, text);
        CtlTextMlSetThirdColor(line, &own);
        FrameSetTextStyle(line, static_cast<i32>(textStyle));
    }

    void Set(const UiMsgAgentName& record) {
        constexpr i32 HIGHEST_PALE_LAYER = -3;
        ASSERT(record.name);
        SetLine(m_name, record.name, record.color, record.textStyle);
        CtlTextMlSetFlags(m_name, record.flags | GR_TEXT_OUTLINE);
        // Null and empty text both count as no description. The line then keeps its old text,
        // which goes out of sight with the next update.
        m_hasDescription = record.description && *record.description;
        if (m_hasDescription)
            SetLine(m_description, record.description, record.descriptionColor, record.descriptionStyle);
        if (FrameIsShown(m_description) != m_hasDescription) Subscribe({FRAME_MSG_UPDATE});
        FrameSetLayer(m_frameId, record.layer);
        SetFlags(AT_FLAG_DARKER, record.layer > HIGHEST_PALE_LAYER);
        SetFlags(AT_FLAG_BACKGROUND, record.hasBackground);
        SetFlags(AT_FLAG_CLICKABLE, record.isClickable);
        SetFlags(AT_FLAG_YIELDS, record.isForMouse);  // which may be on its way to another name
        FrameInvalidateSize(m_frameId);
        Redraw();
    }

    void OnCharFlags(const UiMsgCharFlags& change) {
        if (change.agentId != m_agent) return;
        m_isMarked = change.flags & STATUS_MARKED;
        // Of what this class draws, only the mark depends on the flag, and it is drawn in this one
        // layer.
        FrameInvalidateLayers(m_frameId, 1 << FRAME_IMAGE_LAYER);
    }

    FrameId m_name = 0, m_description = 0;
    bool m_isMarked = false, m_hasDescription = false;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_AGENT_NAME_SET, &CAtName::Set>(),
                                             UiOn<UI_MSG_CHAR_FLAGS_CHANGED, &CAtName::OnCharFlags>()};
};

}  // namespace

u32 AtNameProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CAtName>(hdr, msg, out);
}
