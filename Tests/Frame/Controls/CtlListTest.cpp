/*
 * Tests the list and the drop-down list by playing input and calls to them and comparing rows,
 * selection, scroll position and notifications. Most tests follow the same path: make a scene and
 * a control, fill it, drop the notifications so far with scene.Told(), act, then compare. One test
 * runs random steps on a list and on a simple model of it side by side. The drop-down list shows
 * its entries in a list of its own, a child frame, so RowsOf can read that one as well.
 */
#include "Frame/Controls/CtlList.h"

#include <numeric>
#include <random>

#include "Base/Setting.h"
#include "Frame/Controls/CtlDropList.h"
#include "Frame/Controls/CtlScene.h"
#include "Frame/Controls/CtlScroll.h"
#include "Platform/PlatTime.h"

namespace {

constexpr u32 NONE = CTL_LIST_INDEX_NULL;

void AddRow(FrameId id, const char16_t* text, u32 index = NONE, u32 style = 0, u32 param = 0) {
    // The index field is marked as present only when a place is asked for; without it the row goes
    // to the end.
    const CtlListItem row{.fieldMask = CtlListItem::FIELD_TEXT | CtlListItem::FIELD_STYLE | CtlListItem::FIELD_PARAM |
                                       (index == NONE ? 0u : CtlListItem::FIELD_INDEX),
                          .index = index,
                          .style = style,
                          .param = param,
                          .text = text};
    CtlListInsertRow(id, {&row, 1});
}

// The first letters of the rows, with the selected one in upper case; "-" marks disabled rows.
std::string RowsOf(FrameId id) {
    std::string rows;
    for (u32 row = 0; row < CtlListGetRowCount(id); ++row) {
        CtlListItem item;
        EXPECT_TRUE(CtlListGetItem(id, row, 0, &item));
        // A leading = in the text given to a row isn't part of what the list returns, so a row
        // added as =a counts as a.
        const char letter = static_cast<char>(item.text[0]);
        rows += row == CtlListGetSelection(id) ? static_cast<char>(std::toupper(letter)) : letter;
        if (item.style & CTL_LIST_ITEM_STYLE_DISABLED) rows += '-';
    }
    return rows;
}

}  // namespace

// Each case starts with abCd-e, c being row 2. Notification 8 tells a deleted row and 18 a
// selection that the user or the list made; CtlListSelect by itself tells nothing. Inserting and
// moving rows keeps the same row selected under its new index, which isn't told either.
TEST(CtlList, KeepsTheSelectionWhenRowsChange) {
    const struct {
        const char* name;
        void (*play)(CCtlScene& scene, FrameId id);
        const char* rows;
        const char* told;
    } cases[] = {
        {"insert before it", [](CCtlScene&, FrameId id) { AddRow(id, u"x", 1); }, "axbCd-e", ""},
        {"insert behind the end", [](CCtlScene&, FrameId id) { AddRow(id, u"x", 99); }, "abCd-ex", ""},
        {"delete before it", [](CCtlScene&, FrameId id) { CtlListDeleteRow(id, 0); }, "bCd-e", "8"},
        {"delete it", [](CCtlScene&, FrameId id) { CtlListDeleteRow(id, NONE); }, "aBd-e", "8(2) 18(1)"},
        {"delete the last one",
         [](CCtlScene&, FrameId id) {
             CtlListSelect(id, 4);
             CtlListDeleteRow(id, 4);
         },
         "abCd-", "8(4) 18(2)"},
        {"delete what isn't there", [](CCtlScene&, FrameId id) { CtlListDeleteRow(id, 77); }, "abCd-e", ""},
        {"move it", [](CCtlScene&, FrameId id) { CtlListMoveRow(id, 2, 0); }, "Cabd-e", ""},
        {"move another one over it", [](CCtlScene&, FrameId id) { CtlListMoveRow(id, 0, 4); }, "bCd-ea", ""},
        {"down over a disabled one", [](CCtlScene& s, FrameId) { s.Key(KEY_DOWN); }, "abcd-E", "18(4)"},
        {"up", [](CCtlScene& s, FrameId) { s.Key(KEY_UP); }, "aBcd-e", "18(1)"},
        {"other keys tell it again", [](CCtlScene& s, FrameId) { s.Key(KEY_SPACE); }, "abCd-e", "18(2)"},
        {"choose a disabled one", [](CCtlScene&, FrameId id) { CtlListSelect(id, 3); }, "abcd-e", ""},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.name);
        CCtlScene scene;
        const FrameId id = scene.Make(CtlListProc, FRAME_STYLE_TABSTOP, {0, 0, 200, 200});
        for (const char16_t* text : {u"=a", u"=b", u"=c", u"=d", u"=e"})
            AddRow(id, text, NONE, text[1] == 'd' ? CTL_LIST_ITEM_STYLE_DISABLED : 0);
        CtlListSelect(id, 2);
        FrameSetFocus(id);
        scene.Tick();
        scene.Told();
        test.play(scene, id);
        EXPECT_EQ(RowsOf(id), test.rows);
        EXPECT_EQ(scene.Told(), test.told);
    }
}

// Every step changes the list and the model in the same way and compares them as text. The model
// covers rows, disabled marks and the selection, so a change in how the list moves its selection
// has to be made here too.
TEST(CtlList, KeepsItsRowsWhateverIsDoneToThem) {
    struct Row {
        char16_t text[2];
        bool isDisabled;
    };
    // At least 50 seeds run; the setting adds time beyond that. Without it the time is 0 and the
    // loop ends after seed 49.
    const u32 ms = GetSetting("QZ_TEST_SECONDS", 0) * 1000, startMs = PlatTimeMs();
    u32 seed = 0;
    do {
        std::mt19937 random(seed);
        // The generator's numbers are fixed by the standard, and the remainder adds nothing that
        // differs between libraries, so a reported seed repeats the same steps.
        const auto below = [&](std::size_t end) { return static_cast<u32>(random() % end); };
        CCtlScene scene;
        const FrameId id = scene.Make(CtlListProc, 0, {0, 0, 300, 60});
        std::vector<Row> rows;  // as they should be
        u32 selection = NONE;
        // Looks for an enabled row from a start that may lie outside, hence the signed numbers: -1
        // or the row count ends the search at once with NONE.
        const auto findEnabled = [&](i64 from, i64 step) {
            while (from >= 0 && from < std::ssize(rows) && rows[static_cast<u32>(from)].isDisabled)
                from += step;
            return from >= 0 && from < std::ssize(rows) ? static_cast<u32>(from) : NONE;
        };
        std::string done, expected;
        // Stops at the first difference, so the last entry in done is the step that caused it.
        for (u32 step = 0; step < 200 && RowsOf(id) == expected; ++step) {
            const u32 count = static_cast<u32>(rows.size()), row = below(count + 1), to = below(count + 1);
            // A place equal to count is valid for inserting only. Whenever one of the two is, the
            // step inserts, which also covers the empty list, where both are 0.
            const u32 action = row < count && to < count ? below(6) : 0;
            done += " " + std::to_string(action) + "(" + std::to_string(row) + "," + std::to_string(to) + ")";
            switch (action) {
                case 0: {
                    const Row added{{static_cast<char16_t>(u'a' + below(26)), 0}, !below(4)};
                    AddRow(id, added.text, row, added.isDisabled ? u32{CTL_LIST_ITEM_STYLE_DISABLED} : 0);
                    rows.insert(rows.begin() + row, added);
                    // A row inserted at the selected index pushes the selected row down, hence >=
                    // here, while deleting below uses >.
                    if (selection != NONE && selection >= row) ++selection;
                    break;
                }
                case 1:
                    CtlListDeleteRow(id, row);
                    rows.erase(rows.begin() + row);
                    if (selection == row) {
                        // The row behind has moved into the gap and is tried first, then those
                        // before it, then those after it. In abCd-e the gap gets the disabled d,
                        // so b is selected. In an emptied list the start is -1 and both searches
                        // give NONE.
                        selection = findEnabled(std::min<i64>(row, std::ssize(rows) - 1), -1);
                        if (selection == NONE) selection = findEnabled(row, 1);
                    } else if (selection != NONE && selection > row) {
                        --selection;
                    }
                    break;
                case 2: {
                    CtlListMoveRow(id, row, to);
                    // Holds the old index of the row at each new place. The target counts after
                    // the row is taken out: moving 0 to 2 among four turns 0 1 2 3 into 1 2 3 and
                    // then 1 2 0 3. The selection's new index is where its old one stands.
                    std::vector<u32> order(count);
                    std::iota(order.begin(), order.end(), 0u);
                    order.erase(order.begin() + row);
                    order.insert(order.begin() + to, row);
                    const std::vector<Row> before = rows;
                    for (u32 i = 0; i < count; ++i)
                        rows[i] = before[order[i]];
                    if (selection != NONE)
                        selection = static_cast<u32>(std::ranges::find(order, selection) - order.begin());
                    break;
                }
                case 3:
                    CtlListSelect(id, row);
                    // Selecting a disabled row takes the selection away instead of keeping the
                    // former one.
                    selection = rows[row].isDisabled ? NONE : row;
                    break;
                default: {
                    FrameSetFocus(id);
                    scene.Key(action == 4 ? KEY_DOWN : KEY_UP);
                    // With nothing selected, Down starts before the first row and Up behind the
                    // last one. If no enabled row lies that way, the selection stays.
                    const i64 from = selection == NONE ? (action == 4 ? -1 : std::ssize(rows)) : i64{selection};
                    const u32 next = findEnabled(action == 4 ? from + 1 : from - 1, action == 4 ? 1 : -1);
                    if (next != NONE) selection = next;
                }
            }
            expected.clear();
            for (u32 i = 0; i < rows.size(); ++i) {
                const char letter = static_cast<char>(rows[i].text[0]);
                expected += i == selection ? static_cast<char>(std::toupper(letter)) : letter;
                if (rows[i].isDisabled) expected += '-';
            }
        }
        ASSERT_EQ(RowsOf(id), expected) << "seed " << seed << ":" << done;
    } while (++seed < 50 || PlatTimeMs() - startMs < ms);
}

// The rows hang from the top at 100, each as high as a line of text. 19 tells that the mouse has
// come onto a row and 20 that it has left one; a disabled row gets these two but no 18.
TEST(CtlList, IsChosenFromWithTheMouse) {
    CCtlScene scene;
    const FrameId id = scene.Make(CtlListProc, 0, {0, 0, 200, 100});
    for (u32 row = 0; row < 3; ++row)
        AddRow(id, u"row", NONE, row == 1 ? CTL_LIST_ITEM_STYLE_DISABLED : 0, row);
    scene.Tick();
    scene.Told();
    const f32 line = FrameGetTextHeight(id);
    scene.Click(50, 100 - line / 2);
    EXPECT_EQ(scene.Told(), "19 18 9 11");
    scene.Click(50, 100 - line * 1.5f);  // disabled
    EXPECT_EQ(scene.Told(), "20 19");
    EXPECT_EQ(CtlListGetSelection(id), 0u);
    scene.Click(50, 5);  // below the rows
    EXPECT_EQ(scene.Told(), "20");
    // Button 2 selects the row as well but ends with 17, where the first click gave 9 and 11.
    scene.Click(50, 100 - line * 2.5f, 2);
    EXPECT_EQ(scene.Told(), "19 18(2) 17");
    scene.Press();
    scene.Release();
    scene.Told();
    scene.Press(0, EVENT_MOUSE_DOUBLE_CLICK);
    scene.Release();
    EXPECT_EQ(scene.Told(), "18(2) 7 11");
    scene.Press();
    scene.Told();
    // The button went down on row 2 and comes up on row 0. That isn't a click, and while it is
    // held not even the change of row is told.
    scene.Move(50, 100 - line / 2);
    scene.Release();  // elsewhere
    EXPECT_EQ(scene.Told(), "");
    scene.Press();
    scene.Told();
    // Losing the program's focus ends the press, so the release that follows must not count as a
    // click.
    MouseOnFocusLostEvent();
    scene.Release();
    EXPECT_EQ(scene.Told(), "");
    scene.Move(500, 500);
    EXPECT_EQ(scene.Told(), "20");
}

TEST(CtlList, Scrolls) {
    CCtlScene scene;
    const FrameId id = scene.Make(CtlListProc, FRAME_STYLE_TABSTOP, {0, 0, 200, 100});
    const FrameId bar = FrameGetChild(id, 0);
    // The bar and the list each have a position, so both are compared whenever one is read.
    const auto top = [&] {
        scene.Tick();
        EXPECT_EQ(CtlScrollGetPos(bar), CtlListGetTop(id));
        return CtlListGetTop(id);
    };
    EXPECT_FALSE(FrameIsShown(bar));
    for (u32 row = 0; row < 10000; ++row)
        AddRow(id, u"row", NONE, 0, row);
    EXPECT_EQ(top(), 0u);
    EXPECT_TRUE(FrameIsShown(bar));
    const u32 page = CtlScrollGetPageSize(bar), last = 10000 - page;
    scene.Move(50, 50);
    scene.Wheel(-120);
    EXPECT_EQ(top(), 1u);
    // A page forward moves by one row less than the page, so that a row stays in sight: from 1 it
    // leads to page, and back again to 1.
    FrameNotify(bar, CTL_SCROLL_NOTIFY_PAGE_FORWARD);
    EXPECT_EQ(top(), page);
    FrameNotify(bar, CTL_SCROLL_NOTIFY_PAGE_BACK);
    EXPECT_EQ(top(), 1u);
    // A position far beyond the end is cut to the last one that still fills the page.
    FrameNotify(bar, CTL_SCROLL_NOTIFY_POSITION, 0xFFFFFFFF);
    EXPECT_EQ(top(), last);
    // Row 500 lies above what is shown, so the list scrolls just until it is the top row.
    CtlListSelect(id, 500);
    EXPECT_EQ(top(), 500u);
    // From 500 on, the rows up to 499 + page are visible. This one is the next below, so the list
    // moves by a single row to 501. Row 502 is then in sight and moves nothing.
    CtlListSelect(id, 500 + page);
    EXPECT_EQ(top(), 501u);
    CtlListSelect(id, 502);
    EXPECT_EQ(top(), 501u);
    EXPECT_EQ(CtlListFindRow(id, {.fieldMask = CtlListItem::FIELD_PARAM, .param = 9999}), 9999u);
    CtlListClear(id);
    EXPECT_EQ(top(), 0u);
    EXPECT_FALSE(FrameIsShown(bar));
    EXPECT_EQ(CtlListGetSelection(id), NONE);
}

TEST(CtlList, HasColumnsAndAHeader) {
    CCtlScene scene;
    // Two shares serve three columns: the third one takes what is left. Half of 200 puts x = 110
    // into the second column.
    const f32 widths[] = {0.5f, 0.3f};
    const CtlListItem header[3] = {{.fieldMask = CtlListItem::FIELD_TEXT, .text = u"=Name"}, {}, {}};
    const CtlListCreate create{3, widths, header};
    const FrameId id = scene.Make(CtlListProc, CTL_LIST_STYLE_HEADER, {0, 0, 200, 100}, &create);
    const CtlListItem row[3] = {{.fieldMask = CtlListItem::FIELD_TEXT, .text = u"=one"}, {}, {}};
    for (u32 i = 0; i < 20; ++i)
        CtlListInsertRow(id, row);
    scene.Tick();
    const f32 line = FrameGetTextHeight(id);
    const auto hit = [&](f32 x, f32 y) {
        u32 rowIndex, column;
        CtlListHitTest(id, {x, y}, &rowIndex, &column);
        // Where there is no row or column the index reads as -1 once it is signed.
        return std::pair(static_cast<i32>(rowIndex), static_cast<i32>(column));
    };
    EXPECT_EQ(hit(10, 99), std::pair(0, 0));
    EXPECT_EQ(hit(10, 99 - line), std::pair(1, 0));
    EXPECT_EQ(hit(110, 99 - line), std::pair(1, 1));
    EXPECT_EQ(hit(170, 99 - line), std::pair(1, 2));
    EXPECT_EQ(hit(195, 99 - line), std::pair(-1, -1));  // the scroll bar
    CtlListSetTop(id, 5);
    // The header is row 0 and stays at the top while the others scroll. With the top at 5 the line
    // below it shows row 1 + 5 = 6.
    EXPECT_EQ(hit(10, 99), std::pair(0, 0));
    EXPECT_EQ(hit(10, 99 - line), std::pair(6, 0));
    scene.Click(10, 95);  // the header can't be chosen
    EXPECT_EQ(CtlListGetSelection(id), NONE);
    // The header survives the clearing, so one row is left.
    CtlListClear(id);
    EXPECT_EQ(CtlListGetRowCount(id), 1u);
}

TEST(CtlList, ShowsTextsOnceTheyAreDecoded) {
    CCtlScene scene;
    const FrameId id = scene.Make(CtlListProc, 0, {0, 0, 200, 100});
    // From here on texts stay undelivered. The rows exist at once, with an empty text.
    scene.m_holdsTexts = true;
    AddRow(id, u"=old");
    AddRow(id, u"=gone");
    // Row 0 gets a new text and row 1 goes while their first texts are still on the way. On
    // delivery, old must not replace new, and gone must not end up in another row.
    CtlListSetItem(id, {.fieldMask = CtlListItem::FIELD_TEXT, .text = u"=new"});
    CtlListDeleteRow(id, 1);
    CtlListItem item;
    EXPECT_TRUE(CtlListGetItem(id, 0, 0, &item));
    EXPECT_EQ(std::u16string(item.text), u"");
    // A text that hasn't arrived isn't the same as an empty one, so the search finds nothing.
    EXPECT_EQ(CtlListFindRow(id, {.fieldMask = CtlListItem::FIELD_TEXT, .text = u""}), NONE);
    scene.Tick();
    scene.DeliverTexts();
    EXPECT_EQ(CtlListFindRow(id, {.fieldMask = CtlListItem::FIELD_TEXT, .text = u"new"}), 0u);
}

// The owner may destroy the list from within a notification. Each play makes the list tell
// something halfway through its own work, so after telling it has to cope with being gone.
TEST(CtlList, MayEndWheneverItTellsSomething) {
    void (*const plays[])(CCtlScene&, FrameId) = {
        [](CCtlScene& s, FrameId) { s.Click(50, 95); }, [](CCtlScene& s, FrameId) { s.Move(50, 95); },
        [](CCtlScene&, FrameId id) { CtlListDeleteRow(id, 0); }, [](CCtlScene&, FrameId id) { CtlListClear(id); },
        [](CCtlScene&, FrameId id) { FrameDestroy(id); }};
    for (const auto play : plays) {
        CCtlScene scene;
        const FrameId id = scene.Make(CtlListProc, 0, {0, 0, 200, 100});
        AddRow(id, u"a");
        AddRow(id, u"b");
        scene.Tick();
        // Set after the rows are in and a tick has passed, so that the play is what ends the list.
        scene.m_endsOn = &id;
        play(scene, id);
        EXPECT_FALSE(FrameIsValid(id));
    }
}

// ---- The drop-down list ----

TEST(CtlDropList, IsChosenFrom) {
    // The entries are amber, beige, black, blue, which is disabled, and cyan, and amber is
    // selected. 9 tells that the user opened the list, 7 the chosen entry, without a number for
    // entry 0, and 8 that the list closed. The list opens below the box, whose bottom is 100, so
    // one text height below 95 is entry 1 and two are entry 2.
    static constexpr CtlCase CASES[] = {
        {"click, then click an entry", 0,
         [](CCtlScene& scene, FrameId id) {
             scene.Click(50, 110);
             scene.Tick();
             EXPECT_TRUE(CtlDropListIsOpen(id));
             scene.Click(50, 95 - FrameGetTextHeight(id));
             EXPECT_FALSE(CtlDropListIsOpen(id));
         },
         "9 7(1) 8"},
        {"drag to an entry", 0,
         [](CCtlScene& scene, FrameId id) {
             scene.Move(50, 110);
             scene.Press();
             scene.Tick();
             scene.Move(50, 95 - 2 * FrameGetTextHeight(id));
             scene.Release();
         },
         "9 7(2) 8"},
        {"drag to an entry, then turn to another program", 0,
         [](CCtlScene& scene, FrameId id) {
             scene.Move(50, 110);
             scene.Press();
             scene.Tick();
             scene.Move(50, 95 - 2 * FrameGetTextHeight(id));
             // The mouse is over entry 2 by now, but losing the focus closes the list without
             // choosing it.
             MouseOnFocusLostEvent();
             scene.Release();
         },
         "9 8"},
        {"click twice", 0,
         [](CCtlScene& scene, FrameId) {
             scene.Click(50, 110);
             scene.Tick();
             scene.Click(50, 110);
         },
         "9 8"},
        {"click beside it", 0,
         [](CCtlScene& scene, FrameId) {
             scene.Click(50, 110);
             scene.Tick();
             scene.Click(500, 500);
         },
         "9 8"},
        {"keys", FRAME_STYLE_TABSTOP,
         [](CCtlScene& scene, FrameId id) {
             FrameSetFocus(id);
             // With the keyboard focus each step is told at once. Down skips blue and goes from 2
             // to 4; the Downs left over at cyan tell nothing.
             for (const u32 key : {KEY_UP, KEY_DOWN, KEY_DOWN, KEY_DOWN, KEY_DOWN, KEY_DOWN, KEY_UP, KEY_ENTER})
                 scene.Key(key);
         },
         "9 7(1) 7(2) 7(4) 7(2) 8"},
        {"click, then keys, which choose nothing before the end", 0,
         [](CCtlScene& scene, FrameId) {
             scene.Click(50, 110);
             scene.Tick();
             // Opened by a click, the list tells its choice only at Enter: three Downs reach 4, Up
             // returns to 2. The last Down and Enter find it closed and do nothing.
             for (const u32 key : {KEY_DOWN, KEY_DOWN, KEY_DOWN, KEY_UP, KEY_ENTER, KEY_DOWN, KEY_ENTER})
                 scene.Key(key);
         },
         "9 7(2) 8"},
        {"letters", FRAME_STYLE_TABSTOP,
         [](CCtlScene& scene, FrameId id) {
             CtlDropListOpenList(id);
             scene.Key(KEY_DOWN);
             const auto type = [&](char16_t letter) {
                 scene.KeyDown(KEY_MINUS);
                 scene.Char(letter);
                 scene.KeyUp(KEY_MINUS);
             };
             type('b');
             type('L');
             // Letters typed soon after each other form one beginning, whatever their case: b and
             // L lead to black. After more than a second a starts a new one and finds amber;
             // otherwise bla would still mean black.
             scene.Tick(1100);
             type('a');
             FrameSetFocus(0);
         },
         "7(1) 7(2) 7 8"},
    };
    for (const CtlCase& test : CASES) {
        SCOPED_TRACE(test.name);
        CCtlScene scene;
        const FrameId id = scene.Make(CtlDropListProc, test.styles, {0, 100, 100, 120}, u"=amber\0=beige\0=black\0");
        CtlDropListAddDisabledItem(id, u"=blue", 0);
        CtlDropListAddItem(id, u"=cyan", 0);
        EXPECT_EQ(CtlDropListGetSelection(id), 0u);
        scene.Told();
        test.play(scene, id);
        EXPECT_EQ(scene.Told(), test.told);
    }
}

TEST(CtlDropList, IsChosenFromWithAGamepad) {
    constexpr u32 ACCEPT = 1, DOWN = 13, UP = 15;
    CCtlScene scene;
    FrameGamepadSupportEnable();
    GamepadSetPointerImage(u"pointer", {20, 20}, {-10, -10}, 8);
    const FrameId id = scene.Make(CtlDropListProc, 0, {0, 500, 100, 520}, u"=amber\0=beige\0=black\0");
    scene.Tick(3000);  // the mouse has rested
    FrameGamepadEnable(id);
    // The ticks between down and up let the press take effect before it is released, and the last
    // one does the same for the release.
    const auto press = [&](u32 button) {
        GamepadOnButtonDownEvent({0, button});
        scene.Tick();
        scene.Tick();
        GamepadOnButtonUpEvent({0, button});
        scene.Tick();
    };
    press(DOWN);
    GamepadMovePointer({50, 510});
    scene.Tick();
    // Accept opens the list. Three Downs reach entry 2 and stay there, as it is the last, Up
    // returns to 1, and the second Accept tells that choice alone.
    for (const u32 button : {ACCEPT, DOWN, DOWN, DOWN, UP, ACCEPT})
        press(button);
    EXPECT_EQ(scene.Told(), "9 7(1) 8");
    // The gamepad mode doesn't belong to the scene's frames, so it is switched off for the tests
    // that follow.
    FrameSetGamepadMode(false, -1);
}

TEST(CtlDropList, MayBeChangedAsItCloses) {
    CCtlScene scene;
    const FrameId id = scene.Make(CtlDropListProc, 0, {0, 500, 100, 520}, u"=none\0=red\0");
    // Handles the closing in the middle of CtlDropListCloseList. The list already counts as closed
    // there, entries can be added and selected, and blue becomes entry 2. Opening again at this
    // point has no effect, which the last check below relies on.
    FrameSubclass(id, [](const FrameHdr* hdr, const void* msg, void* out) {
        if (hdr->msgId == FRAME_MSG_NOTIFY_SELF &&
            static_cast<const FrameMsgNotify*>(msg)->notifyId == CTL_DROPLIST_NOTIFY_CLOSE) {
            EXPECT_FALSE(CtlDropListIsOpen(hdr->frameId));
            CtlDropListAddItem(hdr->frameId, u"=blue", 0);
            CtlDropListSelect(hdr->frameId, 2);
            CtlDropListOpenList(hdr->frameId);  // too early
        }
        return FrameDefProc(hdr, msg, out);
    });
    CtlDropListOpenList(id);
    CtlDropListCloseList(id);
    EXPECT_EQ(CtlDropListGetSelection(id), 2u);
    EXPECT_FALSE(CtlDropListIsOpen(id));
}

TEST(CtlDropList, OpensWhereThereIsRoom) {
    CCtlScene scene;
    // Gives the open list's bottom and top. Its position counts from the box, so the box's bottom
    // is added to both.
    const auto place = [&](f32 bottom, u32 entries) {
        const FrameId id = scene.Make(CtlDropListProc, 0, {0, bottom, 100, bottom + 20});
        for (u32 entry = 0; entry < entries; ++entry)
            CtlDropListAddItem(id, u"entry", entry);
        CtlDropListOpenList(id);
        scene.Tick();
        Coord2f position;
        Size2f size;
        FrameGetGeometry(FrameGetChild(id, CTL_LIST), &position, &size);
        return std::pair(bottom + position.y, bottom + position.y + size.height);
    };
    // Below the box is the first choice. With only 10 left there, the list stands on the box's top
    // at 10 + 20 = 30. A thousand entries fit nowhere, so it takes the larger side, from 320 up to
    // the scene's end at 1000.
    EXPECT_EQ(place(500, 5).second, 500);
    EXPECT_EQ(place(10, 5).first, 30);
    EXPECT_EQ(place(300, 1000), (std::pair{320.f, 1000.f}));
}

TEST(CtlDropList, SortsItsEntries) {
    CCtlScene scene;
    const FrameId id = scene.Make(CtlDropListProc, 0, {0, 500, 100, 520});
    CtlDropListSelect(id, CTL_DROPLIST_INDEX_NULL);
    EXPECT_EQ(CtlDropListGetSelection(id), CTL_DROPLIST_INDEX_NULL);
    CtlDropListSetSortFunc(id, [](const char16_t* a, u32, const char16_t* b, u32) { return StrCmp(a, b) > 0; });
    CtlDropListOpenList(id);
    // c comes first and is selected as the only entry. When a and b are sorted in before it, the
    // selection goes with it to index 2.
    for (const char16_t* text : {u"=c", u"=a", u"=b"})
        CtlDropListAddItem(id, text, text[1]);
    // With entries present, selecting none leaves the selection as it is.
    CtlDropListSelect(id, CTL_DROPLIST_INDEX_NULL);
    EXPECT_EQ(CtlDropListGetItemData(id, 0), u32{'a'});
    EXPECT_EQ(CtlDropListGetItemData(id, CtlDropListGetSelection(id)), u32{'c'});
    char16_t text[8];
    CtlDropListGetItemText(id, 1, 8, text);
    EXPECT_EQ(std::u16string(text), u"b");
    EXPECT_EQ(RowsOf(FrameGetChild(id, CTL_LIST)), "abC");
    const FrameMsgLanguage language{1, 0};
    // A change of language must keep each entry's data with its entry and the order sorted.
    FrameBroadcast(FRAME_MSG_LANGUAGE, &language);
    EXPECT_EQ(CtlDropListGetItemData(id, 2), u32{'c'});
    // Clearing also closes the list that has been open since the second step.
    CtlDropListClear(id);
    EXPECT_FALSE(CtlDropListIsOpen(id));
    EXPECT_EQ(CtlDropListGetItemCount(id), 0u);
}
