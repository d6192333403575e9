#include "Frame/FrameScene.h"
#include "Ui/Core/UiCtl.h"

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
    EXPECT_EQ(TakeLog(), " base9 create");
    EXPECT_EQ(FrameSendMsg(id, MSG_VALUE), 7u);
    FrameShow(id, false);
    EXPECT_EQ(TakeLog(), " hide base54");

    const FrameMsgLanguage german{3, 0};
    FrameBroadcast(FRAME_MSG_LANGUAGE, &german, nullptr);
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
    EXPECT_EQ(TakeLog(), " hide destroy gone base11");
}
