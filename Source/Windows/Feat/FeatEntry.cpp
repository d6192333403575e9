#include "Frame/Controls/CtlImageList.h"
#include "Frame/Controls/CtlText.h"
#include "Game/Mission/MsCliFeat.h"
#include "Text/ConstFont.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiCtl.h"
#include "Windows/Feat/FeatInternal.h"

namespace {

class CFeatEntry : public CUiCtl {
    enum EChild : i32 { CHILD_RANK, CHILD_VALUE, CHILD_NAME, CHILD_MEDAL };
    static constexpr f32 RANK_WIDTH = 40, VALUE_WIDTH = 90, GAP = 4;
    static constexpr f32 FIRST_MEDAL = 32, MEDAL = 24;

public:
    static void Register() {
        ASSERT(!s_iconImageList);
        s_iconImageList = UiCutImages(193161, {128, 32}, {32, 32}, FEAT_MEDALS);
    }
    static void Unregister() { HandleClose(std::exchange(s_iconImageList, {})); }

private:
    void OnFrameCreate(FrameParam createParam) override {
        const auto& entry = *createParam.As<const MissionFeat>();
        m_rank = entry.rank;
        if (m_rank < FEAT_MEDALS) {
            const CtlImageListImage medal{s_iconImageList, m_rank};
            FrameCreate(m_frameId, 0, CHILD_MEDAL, CtlImageListProc, &medal);
        } else {
            AddText(CHILD_RANK, FeatEncodeRank(m_rank));
        }
        AddText(CHILD_VALUE, TextEncodeIdArgs(TEXT_NUMBER, {{TEXT_NUM1, entry.value}}));
        AddText(CHILD_NAME, entry.name);
        if (!entry.hasDetails) return;
        const FeatPlace place{entry.type, entry.cycle, m_rank};
        FrameSetTip(m_frameId, 0, FeatDetailProc, &place, sizeof place);
    }
    void AddText(EChild child, const char16_t* codedText) const {
        const FrameId id = FrameCreate(m_frameId, CTLTEXT_STYLE_SINGLE_LINE | CTLTEXT_STYLE_CENTER | UI_STYLE_IN_LAYOUT,
                                       child, CtlTextProc, codedText);
        CtlTextSetColor(id, &UI_COLOR_TEXT);
        FrameSetTextStyle(id, m_rank == 0            ? TEXT_STYLE_HEADER_1
                              : m_rank < FEAT_MEDALS ? TEXT_STYLE_HEADER_2
                                                     : TEXT_STYLE_BODY);
    }

    void OnFrameDraw(const FrameMsgDraw& draw) override {
        constexpr GrColor STRIPE = 0x20FFFFFF;
        if (m_rank % 2 == 0 && UiIsLayer(draw, FRAME_BACKGROUND_LAYER))
            UiAddTint(m_frameId, draw.frameRect, STRIPE, FRAME_BACKGROUND_LAYER);
    }
    void OnFrameGetInsets(Rect4f& insets) override { insets = {20, 4, 20, 4}; }
    void OnFrameRectChanged(const FrameMsgRect&) override {  // the tooltip opens towards the middle of the screen
        const bool isLeft = UiGetScreenSide(m_frameId).isLeft;
        FrameSetTipPlacement(m_frameId, isLeft ? FRAME_TIP_RIGHT : FRAME_TIP_LEFT,
                             isLeft ? FRAME_TIP_LEFT : FRAME_TIP_RIGHT, {});
    }

    f32 GetMedalSize() const { return m_rank == 0 ? FIRST_MEDAL : MEDAL; }
    void Arrange(CUiRoom& room) override {
        const f32 medal = GetMedalSize(), besideMedal = (RANK_WIDTH - medal) / 2;
        room.FitWidth();
        if (Child(CHILD_MEDAL)) {
            room.Inset(besideMedal, FRAME_MARGIN_LEFT);
            room.Left(CHILD_MEDAL, {medal, medal});
            room.Inset(besideMedal, FRAME_MARGIN_LEFT);
        }
        room.Left(CHILD_RANK, {.width = RANK_WIDTH});
        room.Inset(GAP, FRAME_MARGIN_LEFT);
        room.Left(CHILD_VALUE, {.width = VALUE_WIDTH});
        room.Inset(GAP, FRAME_MARGIN_LEFT);
        room.RestOfRow(CHILD_NAME);
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        CUiCtl::OnFrameMeasure(measure);
        measure.size->height = std::max(measure.size->height, FrameGetTextStyleHeight(TEXT_STYLE_BANNER_SUB));
    }

    static inline HFrameImageList s_iconImageList;
    u32 m_rank = 0;
};

}  // namespace

u32 FeatEntryProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CFeatEntry>(hdr, msg, out);
}
