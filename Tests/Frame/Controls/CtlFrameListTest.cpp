/*
 * Plays calls, clicks, keys and ticks to frame lists, the scrolling view, the completing edit and
 * the model frame, and compares what they report with written expectations. Each test makes its
 * own CCtlScene and creates the control in it. scene.Told() gives the notifications as text, such
 * as 8(98) for id 8 with the parameter 98, and starts anew after each reading, so one reading
 * drops what the setup caused. Ticks pass before geometry is read where layout or movement has to
 * settle first.
 */
#include "Frame/Controls/CtlFrameList.h"

#include "Frame/Controls/CtlDragModel.h"
#include "Frame/Controls/CtlEditAutoComplete.h"
#include "Frame/Controls/CtlScene.h"
#include "Frame/Controls/CtlScroll.h"
#include "Frame/Controls/CtlView.h"
#include "Frame/FrModel.h"

namespace {

u32 ItemProc(const FrameHdr* hdr, const void* msg, void*) {
    if (hdr->msgId == FRAME_MSG_MEASURE) *static_cast<const FrameMsgMeasure*>(msg)->size = {50, 10};
    return 0;
}

u32 HidingItemProc(const FrameHdr* hdr, const void* msg, void* out) {  // the others, when it is deselected
    // This runs inside the selection of another item, so the item that is about to be selected can
    // vanish halfway through.
    if (hdr->msgId == CTL_FRAME_LIST_ITEM_MSG_DESELECTED)
        for (const u32 code : {'a', 'b', 'c'})
            CtlFrameListShowItem(FrameGetParent(hdr->frameId), code, false);
    return ItemProc(hdr, msg, out);
}

void AddItems(FrameId id, const char* codes) {
    for (; *codes; ++codes)
        CtlFrameListAddItem(id, 0, static_cast<u32>(*codes), ItemProc);
}

// The items' codes, with the selected one in upper case.
std::string ItemsOf(FrameId id, bool selects = false) {
    std::string codes;
    u32 selected = 0, code = 0;
    FrameId itemId = 0;
    // Without a selection no code may turn upper case; 0 serves for that because no item here has
    // the code 0.
    if (selects && !CtlFrameListGetSelection(id, &selected)) selected = 0;
    // Each step asks for the item behind the last code, until the answer is the item id 0. Hidden
    // items are listed too.
    for (CtlFrameListGetRelatedItem(id, CTL_FRAME_LIST_FIRST, 0, &itemId, &code); itemId;
         CtlFrameListGetRelatedItem(id, CTL_FRAME_LIST_NEXT, code, &itemId, &code))
        codes += static_cast<char>(code == selected ? std::toupper(static_cast<int>(code)) : static_cast<int>(code));
    return codes;
}

bool ByCode(FrameId a, FrameId b) {  // upper and lower case are equal
    // True means that a belongs behind b. Setting bit 32 removes the difference of case: 'A' is
    // 65, and 65 | 32 is 97, the code of 'a'.
    return (FrameGetChildCode(a) | 32) > (FrameGetChildCode(b) | 32);
}

}  // namespace

TEST(CtlFrameList, KeepsItsItemsInOrder) {
    CCtlScene scene;
    const FrameId id = scene.Make(CtlFrameListProc, 0, {0, 0, 100, 200});
    AddItems(id, "bdac");
    EXPECT_EQ(ItemsOf(id), "bdac");
    CtlFrameListSetSortFunc(id, ByCode);
    EXPECT_EQ(ItemsOf(id), "abcd");
    AddItems(id, "fAeC");  // before the first when equal to it, else behind its equals
    EXPECT_EQ(ItemsOf(id), "AabcCdef");
    // Moves ignore the sort function: AabcCdef becomes dAabcCef, dAbcCefa, dAcbCefa and at last
    // dAecbCfa.
    CtlFrameListMoveItem(id, 'd', CTL_FRAME_LIST_FIRST);
    CtlFrameListMoveItem(id, 'a', CTL_FRAME_LIST_LAST);
    CtlFrameListMoveItem(id, 'b', CTL_FRAME_LIST_NEXT, 'c');
    CtlFrameListMoveItem(id, 'e', CTL_FRAME_LIST_PREVIOUS, 'c');
    EXPECT_EQ(ItemsOf(id), "dAecbCfa");
    // Takes just d out and puts it in before the first item that is greater. In AecbCfa that is e,
    // so d lands between A and e although c and b still follow.
    CtlFrameListResortItem(id, 'd');
    EXPECT_EQ(ItemsOf(id), "AdecbCfa");
    CtlFrameListSortItems(id);
    EXPECT_EQ(ItemsOf(id), "AabcCdef");
    CtlFrameListClear(id);
    EXPECT_TRUE(CtlFrameListIsEmpty(id));
}

TEST(CtlFrameList, StacksWhatIsShown) {
    CCtlScene scene;
    const FrameId id = scene.Make(CtlFrameListProc, 0, {10, 20, 110, 220});
    // The items' tops share the coordinates of the list's own rect, whose top is 220: with a and b
    // above it, c has its top at 220 - 2 * 10 = 200. An item asks for a width of 50 but is
    // stretched to the list's 100.
    const auto top = [&](u32 code) {
        scene.Tick();
        Rect4f rect;
        CtlFrameListGetItemRect(id, code, &rect);
        EXPECT_EQ(rect.Width(), 100);
        return rect.top;
    };
    AddItems(id, "abc");
    EXPECT_EQ(top('c'), 200);
    EXPECT_EQ(FrameMeasure(id, {80, 0}), (Size2f{80, 30}));
    CtlFrameListShowItem(id, 'b', false);
    EXPECT_EQ(top('c'), 210);
    FrameId itemId = 0;
    CtlFrameListGetRelatedShownItem(id, CTL_FRAME_LIST_NEXT, 'a', &itemId, nullptr);
    EXPECT_EQ(itemId, CtlFrameListGetItemFrameId(id, 'c'));
    CtlFrameListShowItem(id, 'a', false);
    CtlFrameListShowItem(id, 'c', false);
    // itemId still holds c from the last question, so the list has to write 0 when it finds
    // nothing shown.
    CtlFrameListGetRelatedShownItem(id, CTL_FRAME_LIST_FIRST, 0, &itemId, nullptr);
    EXPECT_EQ(itemId, 0u);
}

// Each case starts with b selected. Notification 8 names the item that loses the selection and 9
// the one that gains it. With the neighbour style the selection passes to the next item when the
// selected one drops out, or to the previous one if there is no next.
TEST(CtlFrameList, MovesItsSelectionOn) {
    const struct {
        const char* name;
        void (*play)(FrameId id);
        const char* items;
        const char* told;
    } cases[] = {
        {"an item wants it", [](FrameId id) { FrameNotify(CtlFrameListGetItemFrameId(id, 'a'), 8); }, "Abc",
         "8(98) 9(97)"},
        {"an item can't be selected any more", [](FrameId id) { FrameNotify(CtlFrameListGetItemFrameId(id, 'b'), 7); },
         "abC", "8(98) 9(99)"},
        {"it is hidden", [](FrameId id) { CtlFrameListShowItem(id, 'b', false); }, "abC", "8(98) 9(99)"},
        {"the last one is deleted",
         [](FrameId id) {
             CtlFrameListSelect(id, 'c');
             CtlFrameListDeleteItem(id, 'c');
         },
         "aB", "8(98) 9(99) 8(99) 9(98)"},
        {"it ends by itself", [](FrameId id) { FrameDestroy(CtlFrameListGetItemFrameId(id, 'b')); }, "aC",
         "8(98) 9(99)"},
        {"the next one is hidden by the last one",
         [](FrameId id) {
             // Leaving h hides a, which was to be selected next. The list then tells 8(104)
             // without a 9 and ends with no selection, rather than with a hidden item selected.
             CtlFrameListAddItem(id, 0, 'h', HidingItemProc);
             CtlFrameListSelect(id, 'h');
             CtlFrameListSelect(id, 'a');
         },
         "abch", "8(98) 9(104) 8(104)"},
        {"all go", [](FrameId id) { CtlFrameListClear(id); }, "", "8(98)"},
        {"another notification", [](FrameId id) { FrameNotify(CtlFrameListGetItemFrameId(id, 'b'), 12); }, "aBc", "7"},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.name);
        CCtlScene scene;
        const FrameId id = scene.Make(CtlFrameListSelectProc, CTL_FRAME_LIST_STYLE_SELECT_NEIGHBOUR, {0, 0, 100, 200});
        AddItems(id, "abc");
        CtlFrameListSelect(id, 'b');
        scene.Told();
        test.play(id);
        EXPECT_EQ(ItemsOf(id, true), test.items);
        EXPECT_EQ(scene.Told(), test.told);
    }
}

// ---- The scrolling view ----

namespace {

// Shared, because PageProc is a plain function and has no other way to learn the size. It has to
// be set before the page is measured.
Size2f s_pageSize;
u32 PageProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == FRAME_MSG_MEASURE) *static_cast<const FrameMsgMeasure*>(msg)->size = s_pageSize;
    if (hdr->msgId == FRAME_MSG_EX) *static_cast<u32*>(out) = 42;
    return 0;
}

}  // namespace

TEST(CtlFrameList, MovesItsSelectionByKeys) {
    CCtlScene scene;
    const FrameId id = scene.Make(CtlFrameListSelectProc, FRAME_STYLE_TABSTOP, {0, 0, 100, 200});
    AddItems(id, "abcd");
    CtlFrameListShowItem(id, 'c', false);
    scene.Tick();
    scene.Key(KEY_DOWN);  // for somebody else
    EXPECT_EQ(ItemsOf(id, true), "abcd");
    // The click gives the list the keys but selects nothing, as ItemProc never asks for it: the
    // first Down yields a, not b.
    scene.Click(50, 195);  // an item
    const struct {
        u32 key;
        const char* items;
    } cases[] = {
        {KEY_DOWN, "Abcd"},    {KEY_DOWN, "aBcd"}, {KEY_DOWN, "abcD"}, {KEY_DOWN, "abcD"},      {KEY_UP, "aBcd"},
        {KEY_PAGE_UP, "Abcd"}, {KEY_END, "abcD"},  {KEY_HOME, "Abcd"}, {KEY_PAGE_DOWN, "abcD"},
    };
    // Down goes from b to d because c is hidden, and stays at d instead of starting over. A page
    // covers the three shown items, which take 30 of 200, so Page Up and Page Down reach the ends.
    for (const auto& [key, items] : cases) {
        scene.Key(key);
        EXPECT_EQ(ItemsOf(id, true), items);
    }
}

// y grows upwards, so a page at the top of a view 200 high starts at 200 less its height: 60 gives
// 140 and 300 gives -100. The maximum is the page's whole length, 300, not the 100 that stick out,
// and 0 where it doesn't scroll. An excess of 0.1 is still taken as fitting.
TEST(CtlView, ScrollsWhatDoesNotFit) {
    constexpr u32 BOTH = CTL_VIEW_STYLE_SCROLL_ON_RIGHT | CTL_VIEW_STYLE_SCROLL_ON_BOTTOM;
    const struct {
        const char* name;
        u32 styles;
        Size2f page;
        Coord2f place;  // of the page's bottom left corner
        u32 vertical, horizontal;
    } cases[] = {
        {"fits", BOTH, {50, 60}, {0, 140}, 0, 0},
        {"fits at the bottom right",
         BOTH | CTL_VIEW_STYLE_ALIGN_BOTTOM | CTL_VIEW_STYLE_ALIGN_RIGHT,
         {50, 60},
         {50, 0},
         0,
         0},
        {"a little too high", BOTH, {50, 200.1f}, {0, 0}, 0, 0},
        {"too high", BOTH, {50, 300}, {0, -100}, 300, 0},
        {"too wide", BOTH, {300, 60}, {0, 140}, 0, 300},
        {"too high, but doesn't scroll", CTL_VIEW_STYLE_SCROLL_ON_BOTTOM, {50, 300}, {0, -100}, 0, 0},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.name);
        CCtlScene scene;
        s_pageSize = test.page;
        const CtlViewChildCreate page{0, PageProc, {}};
        const FrameId id = scene.Make(CtlViewProc, test.styles, {0, 0, 100, 200}, &page);
        scene.Tick();
        Coord2f place;
        FrameGetGeometry(CtlViewGetPage(id), &place);
        EXPECT_NEAR(place.x, test.place.x, 0.2f);
        EXPECT_NEAR(place.y, test.place.y, test.horizontal ? 20 : 0.2f);  // the scroll bar takes some
        EXPECT_EQ(CtlViewGetVScrollData(id).max, test.vertical);
        EXPECT_EQ(CtlViewGetHScrollData(id).max, test.horizontal);
    }
}

TEST(CtlView, MovesItsPage) {
    CCtlScene scene;
    s_pageSize = {50, 100000};
    const FrameId id = scene.Make(CtlViewProc, CTL_VIEW_STYLE_SCROLL_ON_RIGHT, {0, 0, 100, 200});
    CtlViewSetPage(id, 0, PageProc);
    // How far the page is scrolled down, 0 at its top. The page starts at 200 - height + offset,
    // which is solved for the offset here. Sixty ticks let a movement come to rest first.
    const auto offset = [&] {
        for (u32 tick = 0; tick < 60; ++tick)
            scene.Tick();
        Coord2f place;
        FrameGetGeometry(CtlViewGetPage(id), &place);
        return place.y + s_pageSize.height - 200;
    };
    EXPECT_EQ(offset(), 0);
    EXPECT_EQ(scene.Told(), "2147483647");
    scene.Move(50, 50);
    scene.Wheel(-240);
    EXPECT_EQ(offset(), 32);
    CtlViewSetVScrollPos(id, 70000);
    EXPECT_EQ(offset(), 70000);
    // The rect counts from the page's bottom. Its top, 99950, lies 50 below the page's top at
    // 100000, so scrolling back from 70000 ends at 50, with the rect at the view's upper edge.
    CtlViewScrollToRect(id, {0, 99900, 10, 99950});
    EXPECT_EQ(offset(), 50);
    FrameNotify(CtlViewGetPage(id), 33, 5);
    EXPECT_EQ(scene.Told(), "33(5)");
    u32 answer = 0;
    FrameSendMsg(id, FRAME_MSG_EX, {}, &answer);
    EXPECT_EQ(answer, 42u);
}

TEST(CtlView, MovesOnHoweverLowItIs) {
    CCtlScene scene;
    s_pageSize = {50, 1000};
    const FrameId id = scene.Make(CtlViewProc, CTL_VIEW_STYLE_SCROLL_ON_RIGHT, {0, 0, 100, 40});
    CtlViewSetPage(id, 0, PageProc);
    // A line of 50 is more than the view's height of 40. A page forward still has to move by one
    // line; the height less a line would be -10 and lead nowhere.
    CtlViewSetLineStep(id, 50);
    scene.Tick();
    FrameNotify(FrameGetChild(id, 3), CTL_SCROLL_NOTIFY_PAGE_FORWARD);
    for (u32 tick = 0; tick < 60; ++tick)
        scene.Tick();
    EXPECT_EQ(CtlViewGetVScrollData(id).position, 50u);
}

// ---- The edit that offers words ----

TEST(CtlEditAutoComplete, CompletesWhatIsTyped) {
    CCtlScene scene;
    const FrameId id = scene.Make(CtlEditAutoCompleteProc, 0, {0, 500, 200, 524});
    const auto text = [&] {
        scene.Tick();
        std::u16string found(CtlEditGetTextLength(id), u'\0');
        // The + 1 counts the terminator, which lands on the one that the string already keeps
        // behind its characters.
        CtlEditGetText(id, static_cast<u32>(found.size()) + 1, found.data());
        return found;
    };
    const auto type = [&](char16_t letter) {
        scene.KeyDown(KEY_MINUS);
        scene.Char(letter);
        scene.KeyUp(KEY_MINUS);
        return text();
    };
    const auto press = [&](u32 key) {
        scene.Key(key);
        return text();
    };
    const auto isOpen = [&] { return FrameGetChild(id, CHILD_CANDIDATE_LIST) != 0; };
    // The length is given because the view would otherwise end at the first zero. It covers Alice,
    // alan, Bob, an empty entry and ALICE; the first 13 characters hold just Alice and alan.
    const std::u16string_view words(u"=Alice\0=alan\0=Bob\0\0=ALICE\0", 26);
    CtlEditAutoCompleteSetWords(id, words);
    FrameSetFocus(id);
    EXPECT_FALSE(isOpen());
    EXPECT_EQ(type('a'), u"Alice");
    EXPECT_TRUE(isOpen());
    EXPECT_EQ(type('l'), u"Alice");
    EXPECT_EQ(type('a'), u"alan");
    // Backspace removes the completed end and nothing is completed again, else the text could
    // never become shorter.
    EXPECT_EQ(press(KEY_BACKSPACE), u"ala");
    EXPECT_EQ(press(KEY_BACKSPACE), u"al");
    // Down walks through the fitting words and then returns to what was typed. The third press
    // already gives al, so ALICE isn't offered beside Alice.
    EXPECT_EQ(press(KEY_DOWN), u"Alice");
    EXPECT_EQ(press(KEY_DOWN), u"alan");
    EXPECT_EQ(press(KEY_DOWN), u"al");
    EXPECT_EQ(press(KEY_UP), u"alan");
    EXPECT_EQ(type('x'), u"alanx");
    EXPECT_FALSE(FrameIsShown(FrameGetChild(id, CHILD_CANDIDATE_LIST)));
    EXPECT_EQ(press(KEY_BACKSPACE), u"alan");
    EXPECT_TRUE(FrameIsShown(FrameGetChild(id, CHILD_CANDIDATE_LIST)));
    EXPECT_EQ(press(KEY_BACKSPACE), u"ala");
    EXPECT_EQ(press(KEY_BACKSPACE), u"al");

    const FrameId listId = FrameGetChild(id, CHILD_CANDIDATE_LIST);
    Rect4f rect;
    u32 code = 0;
    CtlFrameListGetRelatedShownItem(listId, CTL_FRAME_LIST_FIRST, 0, nullptr, &code);
    CtlFrameListGetItemRect(listId, code, &rect);
    EXPECT_LE(rect.top, 500);
    scene.Click(rect.left + 10, (rect.bottom + rect.top) / 2);
    EXPECT_EQ(text(), u"Alice");
    EXPECT_FALSE(isOpen());
    // The letter replaces the word that the click took: the text is Bob, not Aliceb.
    EXPECT_EQ(type('b'), u"Bob");
    CtlEditAutoCompleteSetWords(id, words.substr(0, 13));
    EXPECT_EQ(press(KEY_BACKSPACE), u"B");
    EXPECT_EQ(type('o'), u"Bo");
    FrameSetFocus(0);
    EXPECT_FALSE(isOpen());

    const FrameId allId = scene.Make(CtlEditAutoCompleteProc, CTL_EDIT_AUTO_STYLE_SHOW_ALL, {300, 500, 500, 524});
    const auto isShown = [&] { return FrameIsShown(FrameGetChild(allId, CHILD_CANDIDATE_LIST)); };
    FrameSetFocus(allId);
    EXPECT_FALSE(isShown()) << "nothing is known yet";
    CtlEditAutoCompleteSetWords(allId, words);
    EXPECT_TRUE(isShown());
    CtlEditAutoCompleteSetWords(allId, {});
    EXPECT_FALSE(isShown());
}

TEST(CtlDragModel, ShowsAModelAndLetsTheMouseThrough) {
    CCtlScene scene;
    const FrameId id = scene.Make(CtlDragModelProc, 0, {0, 0, 100, 100});
    const auto shown = [&] {
        scene.Tick();
        return FrameContentGetLayer(FrameFromId(id), FRAME_BOX_LAYER).size();
    };
    EXPECT_EQ(shown(), 0u);
    const HGrModel model = FrameModelQuad({0, 0, 10, 10}, {}, {1, 1}, FrameModelColorMaterial(0xFFFFFFFF));
    CtlDragModelSetModel(id, model);
    CtlDragModelSetModel(id, model);
    // The test gives up its handle before it looks, so the model stays visible only if the frame
    // holds it too. Setting it twice must still show it once.
    HandleClose(model);
    EXPECT_EQ(shown(), 1u);
    scene.Move(50, 50);
    EXPECT_NE(FrameGetMouseFocus(), id);
    CtlDragModelSetModel(id, {});
    EXPECT_EQ(shown(), 0u);
}
