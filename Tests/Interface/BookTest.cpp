#include <utility>

#include "Base/Key.h"
#include "Base/Time.h"
#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlTextBtn.h"
#include "Game/Char/CharAskWire.h"
#include "Game/Item/ItemCommand.h"
#include "Game/Item/ItemInventory.h"
#include "Game/Item/ItemWire.h"
#include "GameView/GmViewInternal.h"
#include "Interface/Hands.h"
#include "Interface/InGame.h"
#include "Realm/Game/Items.h"
#include "Windows/Book/BkSheet.h"
#include "Windows/Inventory/InvInternal.h"

namespace {

using BookDeathTest = InGameDeathTest;

// ---- The window ----

FrameId GetWindow() {
    return FrameGetChild(GetGameView(), CONTROL_BOOK);
}
FrameId GetBook() {
    return GetWindow() ? FrameGetChild(GetWindow(), 0) : 0;
}
FrameId Find(FrameId frameId, std::initializer_list<i32> way) {  // 0 when one is missing
    for (const i32 code : way)
        frameId = frameId ? FrameGetChild(frameId, code) : 0;
    return frameId;
}
constexpr i32 LEFT = 0, RIGHT = 1, TOC_LEFT = 4;  // holders of a sheet; their content is child 0
FrameId GetPageFrame(i32 holder) {                // of the spread that lies open
    const FrameId first = Find(GetBook(), {0, holder, 0}), second = Find(GetBook(), {1, holder, 0});
    return first && FrameIsShown(FrameGetParent(first)) ? first : second;
}
std::u16string GetText(FrameId textId) {
    TArray<char16_t> text;
    if (textId) CtlTextGetText(textId, &text);
    return text.IsEmpty() ? u"" : text.Data();
}
FrameId GetLine(u32 page) {
    const FrameId linesId = Find(GetPageFrame(TOC_LEFT), {2});
    return linesId ? CtlFrameListGetItemFrameId(CtlViewGetPage(linesId), page) : 0;
}
std::u16string GetNumber() {  // at the foot of the right page
    return GetText(Find(GetPageFrame(RIGHT), {7}));
}

// ---- The items ----

u32 FindItem(std::u16string_view key) {  // Anna's, as the realm names it; 0 none
    Inventory& inventory = GetRealmPlayer().sheet.inventory;
    for (const Place& place : inventory.GetPlaces())
        if (const ItemPtr& item = inventory.At(place); item && item->kind.key == key) return item->id;
    return 0;
}
GameStep Give(std::u16string_view key, u32 quantity = 1) {
    return Until("she has it", [=, isGiven = false]() mutable {
        if (!std::exchange(isGiven, true))
            ItemsGive(GetRealmPlayer(), MakeItem({GetRealm().world.FindItem(key), quantity}, 0));
        return ItemCliValidate(FindItem(key));  // her client has heard of it
    });
}
GameStep Use(std::u16string_view key) {
    return Do([=] { ItemCliUseItem(FindItem(key)); });
}
GameStep UntilOpen() {
    return Until("the book opens", [] { return GetBook() && FrameIsVisible(GetBook()); });
}
GameStep UntilNumber(const char16_t* number) {
    return Until("the page is turned", [=] { return GetNumber() == number; });
}
GameStep Rest(u32 frames = 30) {
    return Do([] {}, frames);
}
Coord2f At(Coord2f point) {
    return FrameMapPoint(GetBook(), point, FRAME_ROOT);
}

TEST_F(BookDeathTest, ABookIsReadAndItsPagesTurnAndChange) {
    Play({Do([] { FrameSendMsg(DialogShow(GetGameView(), DLG_INVENTORY, true), INV_MSG_OPEN_BAG, 0); }), Do([] {
              constexpr i32 BACKPACK = 0;
              const auto cell = static_cast<i32>(ItemCliGetItemCell(FindItem(u"Book")));
              const FrameId bag = FrameGetChild(DialogGetFrame(GetGameView(), DLG_INVENTORY), BACKPACK);
              DoubleClickOn(FrameGetChild(bag, INV_BAG_CHILD_CELLS + cell));
              DialogShow(GetGameView(), DLG_INVENTORY, false);
          }),
          UntilOpen(), Rest(), Shot("BookContents"), Do([] {
              EXPECT_TRUE(GetLine(6));
              EXPECT_FALSE(GetLine(7));
              ClickOn(Find(GetLine(1), {1}));
          }),
          UntilNumber(u"1"), Rest(), Shot("BookPage"),
          // Half a turn, held there; then it falls back.
          Do([] {
              PointAt(At({500, 20}));
              MouseOnDownEvent(MakeMouseEvent(At({500, 20}), 0, true));
              PointAt(At({300, 60}), true);
          }),
          Rest(), Shot("BookLeafForward"), Do([] {
              PointAt(At({400, 60}), true);
              MouseOnUpEvent(MakeMouseEvent(At({400, 60}), 0, false));
          }),
          Rest(), Do([] {
              EXPECT_TRUE(GetNumber() == u"1");
              DragMouse(At({500, 20}), At({500, 20}));  // a click on the corner
          }),
          UntilNumber(u"2"), Rest(), Shot("BookMissing"),
          Do([] { ClickOn(Find(GetPageFrame(RIGHT), {4})); }),  // the words beside the button
          Until("the page is added", [] { return ItemCliGetBookPageMask(FindItem(u"Book")) == 0x17; }), Rest(),
          Shot("BookAdded"), Do([] {
              EXPECT_FALSE(FindItem(u"TornPage"));
              PointAt(At({12, 20}));
              MouseOnDownEvent(MakeMouseEvent(At({12, 20}), 0, true));
              PointAt(At({190, 60}), true);
          }),
          Rest(), Shot("BookLeafBackward"), Do([] {
              MouseOnUpEvent(MakeMouseEvent(At({150, 60}), 0, false));
          }),
          Rest(), Do([] { ClickOn(Find(GetPageFrame(LEFT), {0})); }),
          Until("the page is taken out", [] { return FindItem(u"TornPage") != 0; }), Rest(), Do([] {
              EXPECT_EQ(ItemCliGetBookPageMask(FindItem(u"Book")), 0x15u);
              EXPECT_TRUE(GetNumber() == u"2");
              CtlBtnClick(FrameGetChild(GetBook(), 3));  // back to the contents
          }),
          Until("the contents", [] { return GetLine(5) != 0; }), Rest(),
          Do([] { CtlTextBtnClick(Find(GetLine(5), {1})); }), UntilNumber(u"5"), Rest(), Shot("BookAcross"),
          Do([] { PressKey(KEY_ESCAPE); }), Do([] { EXPECT_FALSE(GetWindow()); }), Use(u"Book"), UntilOpen(),
          Use(u"Book"), Until("it closes when it is used again", [] { return !GetWindow(); }), Use(u"Book"),
          UntilOpen(), Do([] { ItemCliDestroyItem(FindItem(u"Book")); }),
          Until("it closes with its item", [] { return !GetWindow(); })});
}

TEST_F(BookDeathTest, APageDroppedOnABookOrOnAWindowDoesNotFallToTheGround) {
    static const auto s_drop = [](Coord2f to) {
        const FrameId bagId = FrameGetChild(DialogGetFrame(GetGameView(), DLG_INVENTORY), 0);
        const auto cell = static_cast<i32>(ItemCliGetItemCell(FindItem(u"TornPage")));
        DragMouse(GetMiddle(Find(bagId, {INV_BAG_CHILD_CELLS + cell})), to);
        EXPECT_FALSE(TakeSent<CharAskDrop>());
    };
    Play({Give(u"TornPage"), Use(u"Book"), UntilOpen(), Rest(),
          Do([] { g_gmView.lastTradeMs = TimeGetMs() - 100'000; }),  // nobody asks her
          Do([] { FrameSendMsg(DialogShow(GetGameView(), DLG_INVENTORY, true), INV_MSG_OPEN_BAG, 0); }), Rest(10),
          Do([] {
              s_drop(At({128, 200}));
              FrameClose(GetWindow());
              DialogShow(GetGameView(), DLG_QUEST, true);
          }),
          Rest(10), Do([] {
              const FrameId log = DialogGetFrame(GetGameView(), DLG_QUEST);
              FrameMove(log, {10, 10});
          }),
          Rest(10), Do([] { s_drop(GetMiddle(DialogGetFrame(GetGameView(), DLG_QUEST))); })},
         {.mapId = 1});
}

TEST_F(BookDeathTest, OtherKindsOfBooksHaveTheirOwnWindows) {
    const auto drop = [](std::u16string_view key) {
        return Do([=] {
            FrameDragDropBegin(GetWindow(), 0, FRAME_DROP_ON_PRESS, GM_DRAG_ITEM, FindItem(key));
            ClickOn(GetBook());
        });
    };
    static constexpr auto takeButton = [] { return Find(GetBook(), {3, 0, 0}); };
    Play({Give(u"Cipher"),
          Give(u"CodedStrip", 2),
          Give(u"Cabinet"),
          Give(u"Notice"),
          Use(u"Notice"),
          UntilOpen(),
          Rest(),
          Shot("BookScroll"),
          Use(u"Cabinet"),
          UntilOpen(),
          Rest(),
          Shot("BookCabinet"),
          drop(u"Linen"),
          Until("the linen is in its slot", [] { return ItemCliGetBookPageMask(FindItem(u"Cabinet")) == 2; }),
          Rest(),
          drop(u"Feather"),
          Until("the feather, too", [] { return ItemCliGetBookPageMask(FindItem(u"Cabinet")) == 3; }),
          Rest(),
          Shot("BookCabinetFilled"),
          Do([] { FrameSendMsg(DialogShow(GetGameView(), DLG_INVENTORY, true), INV_MSG_OPEN_BAG, 0); }),
          Do([] {
              const FrameId bagId = FrameGetChild(DialogGetFrame(GetGameView(), DLG_INVENTORY), 0);
              DragMouse(GetMiddle(Find(GetBook(), {1, 1})), GetMiddle(Find(bagId, {INV_BAG_CHILD_CELLS + 19})));
          }),
          Shot("BookCabinetTaken"),
          Until("the feather is back", [] { return ItemCliGetBookPageMask(FindItem(u"Cabinet")) == 2; }),
          Use(u"Cipher"),
          UntilOpen(),
          Rest(90),
          Shot("BookCipher"),
          drop(u"CodedStrip"),
          Rest(),
          Shot("BookCipherChoice"),
          Do([] {
              const FrameId linesId = Find(GetBook(), {2, 0, 3});
              CtlTextBtnClick(Find(CtlFrameListGetItemFrameId(CtlViewGetPage(linesId), 2), {1}));
          }),
          Rest(10),
          Until("the page comes out", [] { return FrameIsShown(Find(GetBook(), {3})); }),
          Rest(90),
          Shot("BookCipherPage"),
          Use(u"Cipher"),
          Until("it is closed", [] { return !GetWindow(); }),
          Use(u"Cipher"),
          UntilOpen(),
          Rest(90),
          Shot("BookCipherPage"),
          Do([] {
              EXPECT_EQ(ItemCliGetBookPageMask(FindItem(u"Cipher")), 2u);
              const ItemKind& filler = *GetRealm().world.FindItem(u"Axe");
              while (GetRealmPlayer().sheet.inventory.FindFree(filler))
                  ItemsGive(GetRealmPlayer(), MakeItem({&filler, 1}, 0));
          }),
          Rest(4),
          Do([] { CtlBtnClick(takeButton()); }),
          Do([] { EXPECT_FALSE(FrameIsEnabled(takeButton())); }),
          Until("it opens again, for the bags are full", [] { return FrameIsEnabled(takeButton()); }),
          Do([] {
              ItemsDestroy(GetRealmPlayer(), {0, 19}, 1);  // the feather
              CtlBtnClick(takeButton());
          }),
          Until("the page is gone", [] { return FrameIsShown(Find(GetBook(), {2})); }),
          Do([] { EXPECT_EQ(ItemCliGetBookPageMask(FindItem(u"Cipher")), 0u); })});
}

// A server may say anything about a book.
TEST_F(BookDeathTest, NonsenseAboutBooksIsSurvived) {
    const auto describe = [](u32 book, u32 pages) {
        ItemMsgDetail detail{};
        detail.itemId = FindItem(u"Book");
        detail.modifiers[detail.modifierCount++] = ITEM_MODIFIER_BOOK << ITEM_MODIFIER_CODE_SHIFT | book;
        detail.modifiers[detail.modifierCount++] = ITEM_MODIFIER_BOOK_PAGES << ITEM_MODIFIER_CODE_SHIFT | pages;
        ClientReceive(detail);
    };
    Play({Do([] { ClientReceive(ItemMsgBookOpen{.bookItemId = FindItem(u"Axe"), .soundFileId = 0}); }),
          Do([] { EXPECT_FALSE(GetWindow()); }), Use(u"Book"), UntilOpen(),
          Do([] { CtlTextBtnClick(Find(GetLine(6), {1})); }), UntilNumber(u"6"), Do([=] { describe(0, 0x3FFFF); }),
          Rest(4), Do([=] { describe(3, 0x3FFFF); }), Rest(4), Do([=] { describe(1, 0x3FFFF); }), Rest(4),
          Do([=] { describe(2, 0x3FFFF); }), Rest(4), Do([=] { describe(0, 0); }), Rest(4), Do([=] {
              EXPECT_TRUE(GetLine(6));
              describe(32, 1);
          }),
          Do([] { EXPECT_FALSE(GetWindow()); })});
}

}  // namespace
