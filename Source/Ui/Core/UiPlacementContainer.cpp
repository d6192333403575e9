#include "Ui/Core/UiPlacementContainer.h"

#include <utility>

#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiCtl.h"

namespace {

f32 Lean(f32 room, bool toStart, bool toEnd) {
    return toStart ? 0 : toEnd ? room : room / 2;
}

class CPlacementContainer : public CUiCtl {
    void OnFrameCreate(FrameParam) override { FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS); }
    void OnFrameRectChanged(const FrameMsgRect& rect) override {
        const u32 sides = UiPlacementGetSides(rect.position, rect.size, rect.parentSize, false);
        if (std::exchange(m_sides, sides) != sides) FrameInvalidateLayout(m_frameId);
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = measure.maxSize; }
    void OnFrameLayout(const FrameMsgLayout& layout) override {
        UiForEachChild(m_frameId, [&](FrameId id) {
            const Size2f size = FrameMeasure(id, layout.size);
            FrameSetRect(
                id,
                {Lean(layout.size.width - size.width, m_sides & FRAME_ANCHOR_LEFT, m_sides & FRAME_ANCHOR_RIGHT),
                 Lean(layout.size.height - size.height, m_sides & FRAME_ANCHOR_BOTTOM, m_sides & FRAME_ANCHOR_TOP)},
                size);
        });
    }

    FrameId Add(const UiPlacementItem& item) {
        return FrameCreate(m_frameId, item.styles | UI_STYLE_IN_LAYOUT, item.childCode, item.proc, item.createParam);
    }
    void Destroy(i32 childCode) { FrameDestroy(Get(childCode)); }
    FrameId Get(i32 childCode) {
        const FrameId itemId = Child(childCode);
        ASSERT(itemId);
        return itemId;
    }

    u32 m_sides = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_PLACEMENT_MSG_ADD, &CPlacementContainer::Add>(),
                                             UiOn<UI_PLACEMENT_MSG_DESTROY, &CPlacementContainer::Destroy>(),
                                             UiOn<UI_PLACEMENT_MSG_GET, &CPlacementContainer::Get>()};
};

}  // namespace

u32 UiPlacementContainerProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CPlacementContainer>(hdr, msg, out);
}

FrameId UiPlacementContainerAddItem(FrameId frameId, u32 styles, i32 childCode, FrameMsgProc proc,
                                    FrameParam createParam) {
    const UiPlacementItem item{styles, childCode, proc, createParam};
    FrameId itemId = 0;
    FrameSendMsg(frameId, UI_PLACEMENT_MSG_ADD, &item, &itemId);
    return itemId;
}

FrameId UiPlacementContainerGetItem(FrameId frameId, i32 childCode) {
    FrameId itemId = 0;
    FrameSendMsg(frameId, UI_PLACEMENT_MSG_GET, childCode, &itemId);
    return itemId;
}

bool UiPlacementIsInLeftHalf(FrameId frameId, const FrameMsgRect& rect) {
    return FrameMapPoint(frameId, {rect.size.width / 2, 0}, FRAME_ROOT).x < FrameGetScreenSize().width / 2;
}
