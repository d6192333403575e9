#include "Frame/Controls/CtlImageList.h"
#include "Frame/Controls/CtlText.h"
#include "Game/Mission/MsCli.h"
#include "Game/Mission/MsCliFeat.h"
#include "Text/ConstFont.h"
#include "Text/ConstMission.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlList.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Controls/UiCtlTip.h"
#include "Ui/Core/UiCtl.h"
#include "Windows/Feat/FeatInternal.h"

namespace {

u32 FeatDetailTextProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == FRAME_MSG_CLASS_CREATE) {
        const auto& create = *static_cast<const FrameMsgClassCreate*>(msg);
        *create.baseProc = CtlTextProc;
        *create.styles |= CTLTEXT_STYLE_SINGLE_LINE;
        return 0;
    }
    if (hdr->msgId != FRAME_MSG_GET_INSETS) return FrameDefProc(hdr, msg, out);
    *static_cast<Rect4f*>(out) = {2, 4, 2, 4};
    return 0;
}

u32 FeatBulletProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == FRAME_MSG_CLASS_CREATE) {
        *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = UiCtlBulletProc;
        return 0;
    }
    if (hdr->msgId != FRAME_MSG_GET_INSETS) return FrameDefProc(hdr, msg, out);
    *static_cast<Rect4f*>(out) = {};
    return 0;
}

// A large medal, and beside it where it was done, how well, and by whom.
class CFeatDetail : public CUiCtl {
    enum EChild : i32 { CHILD_MEDAL, CHILD_RANK, CHILD_MAP, CHILD_NAMES, CHILD_BULLETS = 11 };
    static_assert(CHILD_BULLETS - CHILD_NAMES == MISSION_FEAT_MEMBERS);
    static constexpr Size2f MEDAL{64, 96};
    static constexpr f32 GAP = 2, BULLET = 7;

public:
    static constexpr FrameMsgProc BASE = UiCtlTipProc;
    static void Register() {
        ASSERT(!s_medalImageList);
        s_medalImageList = UiCutImages(193163, {256, 128}, {64, 96}, FEAT_MEDALS + 1);
    }
    static void Unregister() { HandleClose(std::exchange(s_medalImageList, {})); }

private:
    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 TEXT_RANK_IN_CYCLE = 34034, STYLES = CTLTEXT_STYLE_SINGLE_LINE | UI_STYLE_IN_LAYOUT;
        const auto* const place = createParam.As<const FeatPlace>();
        ASSERT(place);
        const MissionFeat* const entry = MissionCliFeatGetEntry(place->feat, place->cycle, place->rank);
        if (!entry) return;
        for (i32 member = 0; member < static_cast<i32>(entry->memberCount); ++member) {
            if (member) {
                const FrameId bulletId = FrameCreate(m_frameId, 0, CHILD_BULLETS + member - 1, FeatBulletProc);
                FrameSendMsg(bulletId, UI_CTL_BULLET_MSG_SET, 1);
            }
            FrameCreate(m_frameId, STYLES, CHILD_NAMES + member, FeatDetailTextProc,
                        TextEncodeIdArgs(TEXT_LITERAL, {{TEXT_STR1, entry->members[member]}}));
        }
        const CtlImageListImage medal{s_medalImageList, std::min(place->rank, FEAT_MEDALS)};
        FrameCreate(m_frameId, 0, CHILD_MEDAL, CtlImageListProc, &medal);
        const u32 mapId = MissionCliGetMapId();
        FrameSetTextStyle(FrameCreate(m_frameId, STYLES, CHILD_MAP, CtlTextProc,
                                      TextEncodeId(mapId < MISSIONS ? ConstMissionGetData(mapId).name : TEXT_UNKNOWN)),
                          TEXT_STYLE_HEADER_1);
        FrameSetTextStyle(FrameCreate(m_frameId, STYLES, CHILD_RANK, CtlTextProc,
                                      TextEncodeIdArgs(TEXT_RANK_IN_CYCLE,
                                                       {{TEXT_CODED1, TextEncodeId(FeatCycleGetTitle(place->cycle))},
                                                        {TEXT_CODED2, FeatEncodeRank(place->rank)},
                                                        {TEXT_NUM1, entry->value}})),
                          TEXT_STYLE_HEADER_2);
    }

    // The members' names side by side, in as many lines as they need: place(child, its corner in them, size) for each
    // name and each bullet; one of size 0 has no place. y counts downwards. Answers the height of all lines.
    template <class F>
    f32 FlowNames(f32 width, const F& place) const {
        f32 x = 0, y = 0, height = 0;
        for (i32 child = CHILD_NAMES; child < CHILD_BULLETS && Child(child); ++child) {
            const Size2f name = FrameMeasure(Child(child), {});
            if (child != CHILD_NAMES) {
                const i32 bullet = CHILD_BULLETS + child - CHILD_NAMES - 1;
                x += GAP;
                if (x + BULLET + GAP + name.width > width) {
                    place(bullet, Coord2f{}, Size2f{});
                    x = 0;
                    y += height;
                } else {
                    place(bullet, Coord2f{x, y + (height - BULLET) / 2}, Size2f{BULLET, BULLET});
                    x += BULLET + GAP;
                }
            }
            place(child, Coord2f{x, y}, name);
            x += name.width;
            height = name.height;
        }
        return y + height;
    }

    void Arrange(CUiRoom& room) override {
        room.TopLeft(CHILD_MEDAL, {MEDAL.width, MEDAL.height});
        room.Inset(4, FRAME_MARGIN_LEFT);
        room.TopNarrow(CHILD_MAP);
        room.Gap(GAP);
        room.TopNarrow(CHILD_RANK);
        room.Gap(FrameGetTextHeight(m_frameId));
        const Rect4f& names = room.GetRect();
        FlowNames(names.Width(), [&](i32 child, Coord2f corner, Size2f size) {
            FrameShow(Child(child), size.width > 0);
            FrameSetRect(Child(child), {names.left + corner.x, names.top - corner.y - size.height}, size);
        });
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        constexpr f32 LEAST_WIDTH = 224;
        if (!Child(CHILD_MEDAL)) return;
        const Size2f map = FrameMeasure(Child(CHILD_MAP), {}), rank = FrameMeasure(Child(CHILD_RANK), {});
        const f32 width = std::max({LEAST_WIDTH, map.width, rank.width});
        const f32 height = map.height + GAP + rank.height + FrameGetTextHeight(m_frameId) +
                           FlowNames(width, [](i32, Coord2f, Size2f) {});
        *measure.size = {MEDAL.width + 4 + width, std::max(MEDAL.height, height)};
    }

    static inline HFrameImageList s_medalImageList;
};

}  // namespace

u32 FeatDetailProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CFeatDetail>(hdr, msg, out);
}
