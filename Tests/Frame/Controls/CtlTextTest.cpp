/*
 * Drives text, image and image-list controls through a CCtlScene and checks what they show, how
 * large they want to be and what they tell their owner. A test makes a control in the scene, feeds
 * it calls or pointer and key input, then compares Told(), a string of codes with their arguments
 * in brackets. Reading Told() empties it, so a case that reads it halfway expects just the rest at
 * its end. Coded texts begin with = here, and m_holdsTexts keeps them back until DeliverTexts().
 */
#include "Frame/Controls/CtlText.h"

#include "Frame/Controls/CtlImageList.h"
#include "Frame/Controls/CtlImg.h"
#include "Frame/Controls/CtlScene.h"
#include "Frame/Controls/CtlTextBtn.h"
#include "Frame/Controls/CtlTextSelectable.h"
#include "Frame/FrModel.h"
#include "Image/ImgFormat.h"

namespace {

// Data() is read up to its terminator, so the text fetched must end with a zero even when it is
// empty.
std::u16string ShownBy(FrameId id) {
    TArray<char16_t> text;
    CtlTextGetText(id, &text);
    return text.Data();
}

// Ticks the scene before it looks at the text layer, so each call also moves the scene on by a
// step.
bool HasText(CCtlScene& scene, FrameId id) {
    scene.Tick();
    return !FrameContentGetLayer(FrameFromId(id), FRAME_TEXT_LAYER).empty();
}

}  // namespace

TEST(CtlText, ShowsACodedTextOnceItIsDecoded) {
    CCtlScene scene;
    scene.m_holdsTexts = true;
    const FrameId id = scene.Make(CtlTextProc, CTLTEXT_STYLE_SINGLE_LINE, {0, 0, 100, 20}, u"=one");
    EXPECT_EQ(ShownBy(id), u"");
    EXPECT_FALSE(HasText(scene, id));
    // Without a decoded text the width is 0, but the height of one line is kept already.
    EXPECT_EQ(FrameGetIdealSize(id), (Size2f{0, FrameGetTextHeight(id)}));
    scene.DeliverTexts();
    EXPECT_EQ(ShownBy(id), u"one");
    EXPECT_TRUE(HasText(scene, id));
    EXPECT_GT(FrameGetIdealSize(id).width, 0);
    EXPECT_EQ(scene.Told(), "7");

    // A plain text is there at once, and an older one that comes late doesn't take its place.
    scene.m_holdsTexts = true;
    CtlTextSetCodedText(id, u"=two");
    CtlTextSetText(id, u"three");
    scene.DeliverTexts();
    EXPECT_EQ(ShownBy(id), u"three");
    // A change of language decodes coded texts anew. This one was set as plain text, so it has to
    // stay.
    const FrameMsgLanguage language{1, 0};
    FrameBroadcast(FRAME_MSG_LANGUAGE, &language);
    EXPECT_EQ(ShownBy(id), u"three");

    CtlTextSetCodedText(id, u"=four");
    // Holding starts after =four was decoded, so it catches the decoding that the language message
    // sets off: the old text goes at once and comes back on delivery.
    scene.m_holdsTexts = true;
    FrameBroadcast(FRAME_MSG_LANGUAGE, &language);
    EXPECT_EQ(ShownBy(id), u"");
    scene.DeliverTexts();
    EXPECT_EQ(ShownBy(id), u"four");
}

// The scene ends the frame as soon as it tells of its new text, while FrameSendMsg is still inside
// the control's own procedure. The procedure must not touch its frame after telling.
TEST(CtlText, MayEndWhenItsTextComes) {
    CCtlScene scene;
    for (const FrameMsgProc proc : {CtlTextProc, CtlTextBtnProc, CtlTextSelectableProc}) {
        const FrameId id = scene.Make(proc, 0, {0, 0, 100, 20});
        scene.m_endsOn = &id;
        const u32 setText = proc == CtlTextProc      ? u32{CTL_TEXT_MSG_SET_CODED_TEXT}
                            : proc == CtlTextBtnProc ? u32{CTL_TEXTBTN_MSG_SET_TEXT}
                                                     : u32{CTL_TEXT_SELECTABLE_MSG_SET_CODED_TEXT};
        FrameSendMsg(id, setText, u"=text");
        EXPECT_FALSE(FrameIsValid(id));
    }
}

// 7 is the click. 8(1) comes from the pointer alone: it is there without a click when the button
// is released beside the control, and missing when keys do the clicking.
TEST(CtlTextBtn, IsClickedLikeALink) {
    static constexpr CtlCase CASES[] = {
        {"click", 0, [](CCtlScene& scene, FrameId) { scene.Click(50, 10); }, "8(1) 7"},
        {"released beside it", 0,
         [](CCtlScene& scene, FrameId) {
             scene.Move(50, 10);
             scene.Press();
             scene.Move(50, 30);
             scene.Release();
         },
         "8(1)"},
        {"on the press", CTL_TEXTBTN_STYLE_CLICK_ON_PRESS,
         [](CCtlScene& scene, FrameId) {
             scene.Move(50, 10);
             scene.Press();
             EXPECT_EQ(scene.Told(), "8(1) 7");
             scene.Release();
         },
         ""},
        {"keys", 0,
         [](CCtlScene& scene, FrameId id) {
             // Enter clicks when it is let go, not when it goes down, and the letter adds nothing.
             FrameSetFocus(id);
             scene.KeyDown(KEY_ENTER);
             EXPECT_EQ(scene.Told(), "");
             scene.KeyUp(KEY_ENTER);
             scene.Key('A');
         },
         "7"},
    };
    RunCtlCases(CtlTextBtnProc, u"=a link", CASES);

    CCtlScene scene;
    const FrameId id = scene.Make(CtlTextBtnProc, 0, {0, 0, 100, 20});
    // The 4 takes just "some" from the words. Reading into 4 places leaves room for 3 letters and
    // the terminator, hence "som", while the length is still that of the whole text.
    CtlTextBtnSetPlainText(id, u"some words", 4);
    char16_t text[4];
    CtlTextBtnGetText(id, text, 4);
    EXPECT_EQ(text, std::u16string(u"som"));
    EXPECT_EQ(CtlTextBtnGetTextLength(id), 4u);
}

// 8 asks for the selection, 9 activates and 7 tells that the selection is lost. A line that is
// selected already skips the 8, and being selected by message isn't told.
TEST(CtlTextSelectable, AsksItsListToSelectIt) {
    static constexpr CtlCase CASES[] = {
        {"click", 0, [](CCtlScene& scene, FrameId) { scene.Click(50, 10); }, "8 9"},
        {"when it is selected", 0,
         [](CCtlScene& scene, FrameId id) {
             FrameSendMsg(id, CTL_TEXT_SELECTABLE_MSG_SELECT);
             scene.Click(50, 10);
         },
         "9"},
        {"on the release", CTL_TEXT_SELECTABLE_STYLE_ACTIVATE_ON_RELEASE,
         [](CCtlScene& scene, FrameId) {
             scene.Move(50, 10);
             scene.Press();
             EXPECT_EQ(scene.Told(), "8");
             scene.Release();
         },
         "9"},
        {"under the pointer", CTL_TEXT_SELECTABLE_STYLE_SELECT_ON_HOVER,
         [](CCtlScene& scene, FrameId) { scene.Move(50, 10); }, "8"},
        {"not selectable", CTL_TEXT_SELECTABLE_STYLE_SELECT_ON_HOVER,
         [](CCtlScene& scene, FrameId id) {
             CtlTextSelectableSetSelectable(id, false);
             scene.Click(50, 10);
         },
         ""},
        {"not selectable any longer", 0,
         [](CCtlScene&, FrameId id) {
             FrameSendMsg(id, CTL_TEXT_SELECTABLE_MSG_SELECT);
             CtlTextSelectableSetSelectable(id, false);
         },
         "7"},
        {"disabled while it is selected", 0,
         [](CCtlScene&, FrameId id) {
             FrameSendMsg(id, CTL_TEXT_SELECTABLE_MSG_SELECT);
             FrameEnable(id, false);
         },
         "7"},
        {"the parent ends it", 0,
         [](CCtlScene& scene, FrameId id) {
             // The line is ended by the first thing it tells, the 8, so the 9 of an ordinary click
             // must not follow.
             scene.m_endsOn = &id;
             scene.Click(50, 10);
         },
         "8"},
    };
    RunCtlCases(CtlTextSelectableProc, u"=a line", CASES);

    CCtlScene scene;
    const FrameId id = scene.Make(CtlTextSelectableProc, 0, {0, 0, 100, 20}, u"=a line");
    const Size2f size = FrameGetIdealSize(id);
    // The number takes 20 of width beside the text and leaves the height alone.
    CtlTextSelectableSetNumber(id, 3, 20);
    EXPECT_EQ(FrameGetIdealSize(id), (Size2f{size.width + 20, size.height}));
}

// Runs of digits compare by value, so item2 comes before item10, and the first difference decides:
// 9 9 is before 10 1. A leading 0 makes a number octal: 010 is 8, so item010 equals item8. Other
// letters go by their code, which puts Z before a. The result is exactly -1, 0 or 1, and swapping
// the texts flips its sign.
TEST(CtlTextSelectable, ComparesNumbersInsideOfTexts) {
    const struct {
        const char16_t *first, *second;
        i32 order;
    } cases[] = {
        {u"", u"", 0},
        {u"a", u"", 1},
        {u"a", u"b", -1},
        {u"item2", u"item10", -1},
        {u"item2", u"item2", 0},
        {u"item010", u"item8", 0},
        {u"2 of 9", u"2 of 10", -1},
        {u"Z", u"a", -1},
        {u"1a", u"1b", -1},
        {u"0xg", u"0xh", -1},
        {u"9 9", u"10 1", -1},
    };
    for (const auto& test : cases) {
        EXPECT_EQ(CtlTextSelectableCompareText(test.first, test.second), test.order);
        EXPECT_EQ(CtlTextSelectableCompareText(test.second, test.first), -test.order);
    }
}

TEST(CtlImg, KeepsThePictureInShape) {
    // A square picture in a frame of 200 x 100: where its corners lie.
    const struct {
        // Fit scales the square to 100 and centres it, from 50 to 150. Both fills scale it to 200,
        // so 100 of its height lie outside: half on each side, or all of it below the frame.
        u32 styles;
        Rect4f image;
    } cases[] = {
        {0, {0, 0, 200, 100}},
        {CTL_IMG_STYLE_FIT, {50, 0, 150, 100}},
        {CTL_IMG_STYLE_FILL, {0, -50, 200, 150}},
        {CTL_IMG_STYLE_FILL_ORIGIN, {0, -100, 200, 100}},
    };
    CCtlScene scene;
    const CtlImgImage image{FrameModelColorMaterial(0xFFFFFFFF), {1, 1}, {}, {50, 50}};
    for (const auto& test : cases) {
        const FrameId id = scene.Make(CtlImgProc, test.styles, {0, 0, 200, 100}, &image);
        // The picture's y runs down from its top and the frame's y runs up, so {0, 1} is the lower
        // left corner.
        EXPECT_EQ(CtlImgToFrame(id, {0, 1}), (Coord2f{test.image.left, test.image.bottom}));
        EXPECT_EQ(CtlImgToFrame(id, {1, 0}), (Coord2f{test.image.right, test.image.top}));
        EXPECT_EQ(CtlImgToImage(id, CtlImgToFrame(id, {0.25f, 0.5f})), (Coord2f{0.25f, 0.5f}));
    }
    const FrameId id = scene.Make(CtlImgProc, 0, {0, 0, 200, 100}, &image);
    // The shape holds when measuring, too: the smaller side of the room sets both sides. Without
    // any room given the picture's own 50 x 50 counts.
    EXPECT_EQ(FrameMeasure(id, {300, 40}), (Size2f{40, 40}));
    EXPECT_EQ(FrameMeasure(id, {25, 40}), (Size2f{25, 25}));
    EXPECT_EQ(FrameMeasure(id, {}), (Size2f{50, 50}));
}

TEST(CtlImageList, GrowsWithItsFirstImage) {
    CCtlScene scene;
    const FrameId id = scene.Make(CtlImageListProc, 0, {});
    const HFrameImageList images = FrameImageListCreate(GR_FORMAT_ARGB8888, GR_TEXOP_BLEND, 0, {24, 16});
    CtlImageListSetImage(id, images, FrameImageListAllocIndex(images));
    // The test gives its handle back before the tick, so the size can't depend on the test keeping
    // the images open.
    HandleClose(images);
    scene.Tick();
    Size2f size;
    FrameGetGeometry(id, nullptr, &size);
    EXPECT_EQ(size, (Size2f{24, 16}));
}
