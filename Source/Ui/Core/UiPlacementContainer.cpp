#include "Ui/Core/UiPlacementContainer.h"

#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiRoom.h"

namespace {

f32 Lean(f32 room, bool toStart, bool toEnd) {
    return toStart ? 0 : toEnd ? room : room / 2;
}

void Layout(FrameId frameId, Size2f room, u32 sides) {
    for (FrameId id = FrameGetRelative(frameId, FRAME_REL_CHILD_FIRST); id;
         id = FrameGetRelative(frameId, FRAME_REL_CHILD_NEXT, id)) {
        const Size2f size = FrameMeasure(id, room);
        FrameSetRect(id,
                     {Lean(room.width - size.width, sides & FRAME_ANCHOR_LEFT, sides & FRAME_ANCHOR_RIGHT),
                      Lean(room.height - size.height, sides & FRAME_ANCHOR_BOTTOM, sides & FRAME_ANCHOR_TOP)},
                     size);
    }
}

FrameId GetItem(FrameId frameId, const void* msg) {
    const FrameId itemFrame = FrameGetChild(frameId, static_cast<i32>(FrameParam(msg).Value()));
    ASSERT(itemFrame);
    return itemFrame;
}

}  // namespace

u32 UiPlacementContainerProc(const FrameHdr* hdr, const void* msg, void* out) {
    const FrameId frameId = hdr->frameId;
    switch (hdr->msgId) {
        case FRAME_MSG_CREATE:
            FrameSetMouseFlags(frameId, 0, FRAME_ALL_FLAGS);
            break;
        case FRAME_MSG_RECT_CHANGED: {
            const auto& rect = *static_cast<const FrameMsgRect*>(msg);
            if (UiSetWord(hdr, UiPlacementGetSides(rect.position, rect.size, rect.parentSize, false)))
                FrameInvalidateLayout(frameId);
            break;
        }
        case FRAME_MSG_LAYOUT:
            Layout(frameId, static_cast<const FrameMsgLayout*>(msg)->size, UiGetWord(hdr));
            break;
        case FRAME_MSG_MEASURE: {
            const auto& measure = *static_cast<const FrameMsgMeasure*>(msg);
            *measure.size = measure.maxSize;
            break;
        }
        case UI_PLACEMENT_MSG_ADD: {
            const auto& item = *static_cast<const UiPlacementItem*>(msg);
            const FrameId itemId =
                FrameCreate(frameId, item.styles | UI_STYLE_IN_LAYOUT, item.childCode, item.proc, item.createParam);
            if (out) *static_cast<FrameId*>(out) = itemId;
            return 0;
        }
        case UI_PLACEMENT_MSG_DESTROY:
            FrameDestroy(GetItem(frameId, msg));
            return 0;
        case UI_PLACEMENT_MSG_GET:
            *static_cast<FrameId*>(out) = GetItem(frameId, msg);
            return 0;
    }
    return FrameDefProc(hdr, msg, out);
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
