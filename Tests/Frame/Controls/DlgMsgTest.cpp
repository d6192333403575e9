/*
 * Answers message boxes by key and by pointer and checks the code that the owner is told, which is
 * the button's number plus 6: button 5 tells 11. One test goes through sets of buttons and sees
 * the box end with its answer, the other has a box that outlives its answers. Positions are read
 * after a tick.
 */
#include "Frame/Dialog/DlgMsg.h"

#include "Frame/Controls/CtlScene.h"

// Enter takes the leftmost button and Escape the rightmost. With 6, 4 and 2 shown that gives 12
// and 8; a single button answers to both keys.
TEST(DlgMsg, TellsWhatThePlayerChose) {
    constexpr u32 B2 = DLG_MSG_STYLE_BTN_2, B4 = DLG_MSG_STYLE_BTN_4, B5 = DLG_MSG_STYLE_BTN_5,
                  B6 = DLG_MSG_STYLE_BTN_6;
    const struct {
        u32 styles;
        const char* btns;  // from the left
        const char *enter, *escape;
    } cases[] = {
        {0, "2", "8", "8"},
        {B5, "5", "11", "11"},
        {B5 | B2, "52", "11", "8"},
        {B6 | B4, "64", "12", "10"},
        {B6 | B4 | B2, "642", "12", "8"},
    };
    for (const auto& test : cases) {
        for (const bool byEscape : {false, true}) {
            CCtlScene scene;
            const FrameId id = scene.Make(DlgMsgProc, test.styles, {}, u"=A question");
            scene.Tick();
            // Keyed by the left edge, the map yields the buttons from left to right whatever order
            // they are looked up in.
            std::map<f32, char> btns;
            for (const i32 code : {2, 4, 5, 6}) {
                if (const FrameId btnId = FrameGetChild(id, code))
                    btns[FrameFromId(btnId)->m_outerRect.left] = static_cast<char>('0' + code);
            }
            std::string order;
            for (const auto& [x, code] : btns)
                order += code;
            EXPECT_EQ(order, test.btns);
            scene.Key(byEscape ? KEY_ESCAPE : KEY_ENTER);
            EXPECT_EQ(scene.Told(), byEscape ? test.escape : test.enter);
            EXPECT_FALSE(FrameIsValid(id));
        }
    }
}

TEST(DlgMsg, StaysOpenWhereItMust) {
    CCtlScene scene;
    const FrameId id =
        scene.Make(DlgMsgProc, DLG_MSG_STYLE_BTN_5 | DLG_MSG_STYLE_BTN_CHECK | DLG_MSG_STYLE_KEEP_OPEN, {});
    // The size of the box without a text. Seven lines have to push its height beyond this.
    EXPECT_EQ(FrameGetIdealSize(id), (Size2f{330, 130}));
    DlgMsgSetBtnText(id, DLG_MSG_CHILD_CHECK, u"=Don't ask again");
    DlgMsgSetText(id,
                  u"=Line one<br>Line two<br>Line <a=4>three</a><br>Line four<br>Line five<br>Line six<br>Line seven");
    scene.Tick();
    scene.Tick();
    const auto click = [&](FrameId childId) {
        // Aims just inside the lower left corner, so the target has to be more than 5 wide and
        // high.
        const Rect4f& rect = FrameFromId(childId)->m_outerRect;
        scene.Click(rect.left + 5, rect.bottom + 5);
    };
    EXPECT_GT(FrameGetIdealSize(id).height, 130);
    click(FrameGetChild(id, DLG_MSG_CHILD_CHECK));
    EXPECT_TRUE(DlgMsgIsChecked(id));
    click(FrameGetChild(id, DLG_MSG_CHILD_BTN_5));
    EXPECT_EQ(scene.Told(), "9(1) 11");
    // The link is a frame of its own somewhere inside the text. Following first children down to
    // one that has none finds it, and its click carries the 4 of its tag.
    FrameId linkId = FrameGetChild(id, DLG_MSG_CHILD_TEXT);
    for (FrameId childId = linkId; childId; childId = FrameGetRelative(childId, FRAME_REL_CHILD_FIRST))
        linkId = childId;
    click(linkId);
    EXPECT_EQ(scene.Told(), "7(4)");
    EXPECT_TRUE(FrameIsValid(id));
}
