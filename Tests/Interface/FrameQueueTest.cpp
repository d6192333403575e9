#include "Interface/UiRun.h"
#include "Ui/Core/UiFrameQueue.h"

namespace {

class FrameQueueDeathTest : public UiRunDeathTest {};

std::string s_told;  // the items' letters as they become active; '+': followed

u32 ItemProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == UI_QUEUE_ITEM_MSG_ACTIVATE) s_told += static_cast<char>(FrameGetChildCode(hdr->frameId));
    if (hdr->msgId == UI_QUEUE_ITEM_MSG_FOLLOWED) s_told += '+';
    if (hdr->msgId == FRAME_MSG_MEASURE) *static_cast<const FrameMsgMeasure*>(msg)->size = {40, 20};
    return FrameDefProc(hdr, msg, out);
}

FrameId MakeQueue(u32 priority, bool hasOwnQueue = false, u32 styles = 0) {
    const UiFrameQueueCreate create{priority, hasOwnQueue};
    return FrameCreate(s_stageId, styles, 0, UiFrameQueueProc, &create);
}
FrameId Enqueue(FrameId queueId, char letter) {
    return UiFrameQueueEnqueue(queueId, 0, letter, ItemProc);
}

}  // namespace

TEST_F(FrameQueueDeathTest, ItemsTakeTurnsByPriorityAndThenByAge) {
    Play({[] {
        const FrameId low = MakeQueue(3), high = MakeQueue(5), otherHigh = MakeQueue(5);
        const FrameId a = Enqueue(low, 'a'), b = Enqueue(low, 'b');
        const FrameId c = Enqueue(otherHigh, 'c'), d = Enqueue(high, 'd');
        Enqueue(MakeQueue(1, true), 'x');  // waits for nobody
        EXPECT_EQ(s_told, "a+x");
        EXPECT_TRUE(UiFrameQueueItemIsActive(a) && UiFrameQueueItemIsFollowed(a));
        EXPECT_FALSE(FrameIsShown(b) || UiFrameQueueItemIsFollowed(b));

        FrameNotify(a, UI_QUEUE_ITEM_NOTIFY_CLOSED);
        FrameNotify(c, UI_QUEUE_ITEM_NOTIFY_SET_ASIDE);
        EXPECT_TRUE(!FrameIsShown(a) && FrameIsShown(c) && FrameIsShown(d));
        FrameNotify(a, UI_QUEUE_ITEM_NOTIFY_ENQUEUE);
        FrameDestroy(high);
        FrameSendMsg(low, UI_FRAME_QUEUE_MSG_DEQUEUE, 'b');
        EXPECT_EQ(s_told, "a+xcdba");

        Enqueue(low, 'e');
        FrameSendMsg(low, UI_FRAME_QUEUE_MSG_CLEAR);
        EXPECT_EQ(s_told, "a+xcdba+");
    }});
}

TEST_F(FrameQueueDeathTest, LeansToTheNearestCornerAndGoesWithItsLastItem) {
    static FrameId s_queueId, s_firstId, s_secondId;
    Play({[] {
              s_queueId = MakeQueue(0, false, UI_FRAME_QUEUE_STYLE_TRANSIENT);
              FrameSetRect(s_queueId, {800, 10}, {200, 100});
              s_firstId = Enqueue(s_queueId, 'a');
              s_secondId = Enqueue(s_queueId, 'b');
          },
          [] {
              Coord2f position;
              FrameGetGeometry(s_firstId, &position);
              EXPECT_EQ(position, (Coord2f{160, 0}));
              FrameDestroy(s_firstId);
              EXPECT_TRUE(FrameIsValid(s_queueId));
              FrameDestroy(s_secondId);
              EXPECT_FALSE(FrameIsValid(s_queueId));
          }});
}
