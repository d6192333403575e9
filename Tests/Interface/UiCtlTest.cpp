/*
 * Tries out control classes on small frames in a CFrameScene. The classes append what they are
 * told to s_log, and TakeLog hands that over and empties it, so an expectation sees only what came
 * since the last call, in the order of the calls. The first tests put CSkin over BaseProc to see
 * who gets a message first; the later ones look at inherited handlers, at the layout of children
 * and at a row that ends during its own notification.
 */
#include "Frame/FrameScene.h"
#include "Ui/Controls/UiCtlRow.h"

namespace {

std::string s_log;

std::string TakeLog() {
    std::string log;
    log.swap(s_log);
    return log;
}

constexpr u32 MSG_VALUE = FRAME_MSG_EX;

// A stock control, which writes its answers without a look at what stands there.
u32 BaseProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CREATE:
        case FRAME_MSG_DESTROY:
        case FRAME_MSG_SHOW:
            s_log += " base" + std::to_string(hdr->msgId);
            break;
        // Overwrites the whole answer and stops before FrameDefProc, so the object has to add its
        // share afterwards or it would be lost.
        case FRAME_MSG_GET_INSETS:
            *static_cast<Rect4f*>(out) = {4, 4, 4, 4};
            return 0;
        case FRAME_MSG_MEASURE:
            *static_cast<const FrameMsgMeasure*>(msg)->size = {30, 40};
            return 0;
    }
    return FrameDefProc(hdr, msg, out);
}

class CSkin : public CUiCtl {
public:
    ~CSkin() { s_log += " gone"; }

    static u32 FrameProc(const FrameHdr* hdr, const void* msg, void* out) {
        switch (hdr->msgId) {
            case FRAME_MSG_CLASS_CREATE:
                *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = BaseProc;
                return 0;
            case MSG_VALUE:
                return UiCtlPtr<CSkin>(hdr)->m_value;
        }
        return UiCtlProc<CSkin>(hdr, msg, out);
    }

    void OnFrameCreate(FrameParam createParam) override {
        m_value = createParam.Value();
        s_log += FrameGetParent(ThisFrame()) ? " create" : " orphan";
    }
    void OnFrameDestroy() override { s_log += " destroy"; }
    void OnFrameShow(bool show) override {
        s_log += show ? " show" : " hide";
        // Ends the object in the middle of its own handler, so no member may be touched after this
        // call.
        if (!show && m_value == 2) FrameDestroy(m_frameId);
    }
    void OnFrameGetInsets(Rect4f& insets) override { insets.top += 10; }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { measure.size->width = 100; }
    void OnFrameLanguage(const FrameMsgLanguage& language) override {
        s_log += " language" + std::to_string(language.language);
    }

private:
    u32 m_value = 0;
};

}  // namespace

TEST(UiCtl, HandsMessagesToItsObjectAndToTheClassesBelow) {
    CFrameScene scene;
    const FrameId id = FrameCreate(FRAME_ROOT, 0, 1, CSkin::FrameProc, 7u);
    // The base hears of the creation before the object does, but of hiding and destruction after
    // it.
    EXPECT_EQ(TakeLog(), " base9 create");
    EXPECT_EQ(FrameSendMsg(id, MSG_VALUE), 7u);
    FrameShow(id, false);
    EXPECT_EQ(TakeLog(), " hide base54");

    const FrameMsgLanguage german{3, 0};
    FrameBroadcast(FRAME_MSG_LANGUAGE, &german, nullptr);
    // The broadcast passes by a frame that hasn't subscribed to the message.
    EXPECT_EQ(TakeLog(), "");
    FrameSubscribeMsg(id, FRAME_MSG_LANGUAGE);
    FrameBroadcast(FRAME_MSG_LANGUAGE, &german, nullptr);
    EXPECT_EQ(TakeLog(), " language3");

    FrameDestroy(id);
    EXPECT_EQ(TakeLog(), " destroy gone base11");
}

TEST(UiCtl, AnswersQuestionsOverTheClassesBelow) {
    CFrameScene scene;
    const FrameId id = FrameCreate(FRAME_ROOT, 0, 1, CSkin::FrameProc);
    // The object changes what the base has answered: the top inset becomes 4 + 10 = 14. The
    // measure takes width 100 from the object and height 40 from the base and adds the insets: 100
    // + 4 + 4 = 108, 40 + 4 + 14 = 58.
    EXPECT_EQ(FrameGetInsets(id), (Rect4f{4, 4, 4, 14}));
    const Size2f size = FrameMeasure(id, {});
    EXPECT_EQ(size.width, 108);
    EXPECT_EQ(size.height, 58);
}

TEST(UiCtl, MayDestroyItsOwnFrame) {
    CFrameScene scene;
    const FrameId id = FrameCreate(FRAME_ROOT, 0, 1, CSkin::FrameProc, 2u);
    TakeLog();
    FrameShow(id, false);
    EXPECT_FALSE(FrameIsValid(id));
    // No base54 follows as it does after an ordinary hide: once the frame is gone, the message
    // goes no further.
    EXPECT_EQ(TakeLog(), " hide destroy gone base11");
}

// ---- What a class listens to, and what its parent does ----

namespace {

enum EParrotMsg : u32 { MSG_SAY = FRAME_MSG_EX, MSG_COUNT, MSG_FIND };

class CBird : public CUiCtl {
    void Say() { s_log += " bird"; }
    void OnLanguage(const FrameMsgLanguage& language) { s_log += " language" + std::to_string(language.language); }
    u32 Count() const { return 1; }
    // An empty optional means no answer, and the sender's variable keeps its value.
    std::optional<u32> Find(u32 number) const { return number == 7 ? std::optional(number) : std::nullopt; }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<MSG_SAY, &CBird::Say>(), UiOn<MSG_COUNT, &CBird::Count>(),
                                             UiOn<MSG_FIND, &CBird::Find>(),
                                             UiOn<FRAME_MSG_LANGUAGE, &CBird::OnLanguage>()};
};

class CParrot : public CBird {
    void Say() { s_log += " parrot"; }

public:
    // The own entry stands before those of the parent and alone gets MSG_SAY.
    static constexpr UiHandler HANDLERS[] = {UiOn<MSG_SAY, &CParrot::Say>(), UiOnAll(CBird::HANDLERS)};
};

}  // namespace

TEST(UiCtl, ListensAsItsParentWhereItHasNoHandlerOfItsOwn) {
    CFrameScene scene;
    const FrameId id = FrameCreate(FRAME_ROOT, 0, 1, UiCtlProc<CParrot>);
    TakeLog();
    FrameSendMsg(id, MSG_SAY);
    const FrameMsgLanguage german{3, 0};
    // Needs no FrameSubscribeMsg, unlike CSkin: the entry in the table of CBird is enough.
    FrameBroadcast(FRAME_MSG_LANGUAGE, &german, nullptr);
    EXPECT_EQ(TakeLog(), " parrot language3");

    u32 answer = 0;
    FrameSendMsg(id, MSG_COUNT, {}, &answer);
    EXPECT_EQ(answer, 1u);
    FrameSendMsg(id, MSG_FIND, 6, &answer);
    EXPECT_EQ(answer, 1u) << "only who is meant answers";
    FrameSendMsg(id, MSG_FIND, 7, &answer);
    EXPECT_EQ(answer, 7u);
}

// ---- Where children go ----

namespace {

class CBlock : public CUiCtl {  // value: its height
    void OnFrameCreate(FrameParam height) override { m_height = static_cast<f32>(height.Value()); }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = {30, m_height}; }
    f32 m_height = 0;
};

class CPile : public CUiCtl {  // a row in the middle, and a line below it beside a column
    void OnFrameCreate(FrameParam) override {
        // The height is also the child's code, so place(20) below finds the block of height 20.
        for (const u32 height : {5, 10, 20, 40})
            FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, static_cast<i32>(height), UiCtlProc<CBlock>, height);
    }
    void Arrange(CUiRoom& room) override {
        room.FitWidth();
        room.Left(20);
        room.Inset(5, FRAME_MARGIN_LEFT);
        room.Left(40);
        room.EndRow(FRAME_MARGIN_TOP | FRAME_MARGIN_CENTER);
        // A copy, so that the column and the line of TopNarrow both start right below the row.
        // Include makes the column count in the measure: its 8 + 5 = 13 exceeds the 10 beside it.
        CUiRoom column = room;
        column.Gap(8);
        column.TopRight(5);
        room.Include(column);
        room.TopNarrow(10);
    }
};

}  // namespace

TEST(UiRoom, MeasuresWhatItPlaces) {
    CFrameScene scene;
    const FrameId id = FrameCreate(FRAME_ROOT, 0, 1, UiCtlProc<CPile>);
    const Size2f ideal = FrameGetIdealSize(id);
    EXPECT_EQ(ideal.width, 65);
    EXPECT_EQ(ideal.height, 40 + 13);

    FrameSetRect(id, {}, {105, 53});
    scene.Tick();
    const auto place = [id](i32 child) {
        Coord2f position;
        FrameGetGeometry(FrameGetChild(id, child), &position);
        return std::pair(position.x, position.y);
    };
    // The row is 30 + 5 + 30 = 65 wide and centred in 105, so its blocks start at 20 and 55.
    // Heights count from the bottom: the row fills 13 to 53, with the block of 20 in its middle at
    // 13 + 10 = 23. Below it the column ends at 13 - 8 - 5 = 0, and the block of 10 starts at 3.
    EXPECT_EQ(place(20), std::pair(20.0f, 23.0f));
    EXPECT_EQ(place(40), std::pair(55.0f, 13.0f));
    EXPECT_EQ(place(5), std::pair(75.0f, 0.0f));
    EXPECT_EQ(place(10), std::pair(0.0f, 3.0f));
}

namespace {

class CListOfOne : public CUiCtl {  // whose row ends as soon as it is clicked
    void OnFrameCreate(FrameParam) override { FrameCreate(m_frameId, 0, 0, UiCtlProc<CUiRow>); }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        // The row is still busy with the click that sent this, so it must not go on as if its
        // frame were there.
        if (notify.notifyId == CTL_FRAME_LIST_ITEM_NOTIFY_SELECT) FrameDestroy(notify.frameId);
        if (notify.notifyId == UI_ROW_NOTIFY_ACTIVATE) ADD_FAILURE() << "it is gone";
    }
};

}  // namespace

TEST(UiCtlRow, MayEndWhileItTellsOfAClick) {
    CFrameScene scene;
    const FrameId listId = FrameCreate(FRAME_ROOT, 0, 1, UiCtlProc<CListOfOne>), rowId = FrameGetChild(listId, 0);
    for (const FrameId id : {listId, rowId})
        FrameSetRect(id, {}, {100, 20});
    scene.Tick();
    scene.Click(10, 10);
    scene.Press(0, EVENT_MOUSE_DOUBLE_CLICK);
    EXPECT_FALSE(FrameIsValid(rowId));
}
