#include "Pregame/Store/Store.h"

#include "Frame/Controls/CtlEdit.h"
#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Frame/Dialog/DlgMsg.h"
#include "Frame/FrMouse.h"
#include "Game/Account/AcctCli.h"
#include "Game/UiMsg.h"
#include "Graphics/GrDevice.h"
#include "Interface/Hands.h"
#include "Interface/InGame.h"
#include "Pregame/Character/ChSlots.h"
#include "Pregame/Store/StoreCart.h"
#include "Realm/Game/Builds.h"
#include "Ui/Core/UiLanguage.h"

// Anna visits the store of a real realm.

namespace {

using StoreDeathTest = InGameDeathTest;
using Path = std::vector<i32>;  // child codes, from the store down

const Path CHECKOUT_TAB{STORE_CHILD_NAV_BAR, 1}, LEAVE_TAB{STORE_CHILD_NAV_BAR, 2}, BUY{STORE_CHILD_CHECKOUT_NEXT};
const Path CLOSE_CART{STORE_CHILD_NAV_BAR, 3, 2};
const Path FIRST_QUANTITY{STORE_CHILD_CHECKOUT, 0, 0, 0, 0, 0, 1}, FIRST_REMOVE{STORE_CHILD_CHECKOUT, 0, 0, 0, 0, 0, 0};

FrameId Find(const Path& path) {
    FrameId id = UiGameGetScreen(GAME_CHILD_STORE);
    for (const i32 code : path)
        if (id) id = FrameGetChild(id, code);
    return id;
}

bool IsUsable(FrameId id) {
    return id && FrameIsVisible(id) && FrameIsEffectivelyEnabled(id);
}

GameStep Shows(const char* what, Path path) {
    return Until(what, [=] { return IsUsable(Find(path)) && FrameGetOpacity(Find(path)) == 1; });
}

// With the mouse, as soon as nothing lies above it.
GameStep Press(const char* what, std::function<FrameId()> find) {
    return Until(what, [=] {
        const FrameId id = find();
        if (!IsUsable(id)) return false;
        Coord2f at;
        Size2f size;
        FrameGetGeometry(id, &at, &size);
        const Rect4f insets = FrameGetInsets(id);
        const Coord2f middle =
            FrameMapPoint(id, {size.width / 2 - insets.left, size.height / 2 - insets.bottom}, FRAME_ROOT);
        u32 element;
        const FrameId hitId = FrameHitTest(middle, FRAME_MOUSE_LEFT, &element);
        if (hitId != id) return false;
        EventMouse mouse{.button = 0, .point = FrameScreenFraction(middle), .buttonState = 1};
        MouseOnDownEvent(mouse);
        mouse.buttonState = 0;
        MouseOnUpEvent(mouse);
        return true;
    });
}
GameStep Press(const char* what, Path path) {
    return Press(what, [=] { return Find(path); });
}

FrameId FindInSelection(i32 code) {
    const FrameId id = FrameGetChild(UiGameGetScreen(GAME_CHILD_PREGAME), PREGAME_CHILD_CHAR_SELECT);
    return id ? FrameGetChild(id, code) : 0;
}
GameStep OpenStore() {
    return Press("the store's button", [] {
        StoreCreateParam promotions{};  // the realm's come a moment after the selection
        FrameBroadcastMsg(UI_MSG_GET_PROMOTIONS, {}, &promotions);
        return promotions.cartFlags ? FindInSelection(27) : 0;
    });
}
GameStep IsClosed() {
    return Until("the selection", [] { return UiGetState() == UI_STATE_PREGAME_CHAR_SELECT; });
}

FrameId FindTile(u32 entryId) {
    const FrameId listId = Find({STORE_CHILD_STORE, 0, 0});
    return listId ? CtlFrameListGetItemFrameId(listId, entryId) : 0;
}

// Of the pane that stays.
FrameId FindInDetails(i32 code) {
    for (const i32 pane : {1, 2})
        if (FrameGetOpacity(Find({STORE_CHILD_STORE, pane})) == 1 &&
            !FrameGetOpacity(Find({STORE_CHILD_STORE, 3 - pane})))
            return Find({STORE_CHILD_STORE, pane, 0, 0, code});
    return 0;
}

u32 PlainBackdropProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId != FRAME_MSG_RENDER_3D) return FrameDefProc(hdr, msg, out);
    GrDeviceClear({}, GR_CLEAR_COLOR | GR_CLEAR_DEPTH, 0xFF30506A);
    return 0;
}
GameStep HideBackdrop() {  // it turns on and on
    return Do([] { FrameSubclass(UiGameGetScreen(GAME_CHILD_STORE), PlainBackdropProc); });
}

GameStep Look(u32 entryId) {
    return Do([entryId] {
        FrameBroadcastMsg(STORE_MSG_SET_CATEGORY, ConstStoreGetEntry(entryId).category);
        FrameBroadcastMsg(STORE_MSG_ITEM_SHOW_DETAILS, entryId);
    });
}
GameStep AddShown() {
    return Press("add to cart", [] { return FindInDetails(0); });
}

GameStep TypeQuantity(const char16_t* text) {
    return Do([text] {
        CtlEditSetText(Find(FIRST_QUANTITY), text);
        FrameNotify(Find(FIRST_QUANTITY), CTL_EDIT_NOTIFY_CHANGED);
    });
}

GameStep Says(const char* what, std::function<FrameId()> find, std::u16string_view words) {
    return Until(what, [=] {
        TArray<char16_t> text;
        if (const FrameId id = find()) CtlTextMlGetText(id, &text);
        return std::u16string_view(text.Span().data(), text.Count()).find(words) != words.npos;
    });
}
GameStep BoxSays(i32 box, std::u16string_view words) {
    return Says(
        "the error",
        [box] {
            return Find({box, 0, DLG_MSG_CHILD_TEXT});
        },
        words);
}

FrameId FindScreensOk() {  // of an error box that belongs to no frame
    const FrameId errorId = FrameGetRelative(FrameGetParent(s_stageId), FRAME_REL_CHILD_LAST);
    return FrameGetChild(FrameGetChild(errorId, 0), DLG_MSG_CHILD_BTN_5);
}

Holdings& GetHoldings() {
    return GetRealm().accounts.Find(u"anna@example.org")->holdings;
}

}  // namespace

TEST_F(StoreDeathTest, SellsCharacterSlots) {
    Play({OpenStore(),
          Shows("its home", {STORE_CHILD_START_PAGE}),
          HideBackdrop(),
          Shot("Store"),
          Do([] { EXPECT_FALSE(IsUsable(Find(CHECKOUT_TAB))); }),
          Press("the featured slot", {STORE_CHILD_START_PAGE, 2, 0, 0, 1, 1 + STORE_CHARACTER_SLOT}),
          Says(
              "the sale's price", [] { return FindInDetails(3); }, u"<s>9.99 crowns</s>"),
          AddShown(),
          Shot("StoreCart"),
          Press("close the cart", CLOSE_CART),
          Press("another tile", [] { return FindTile(STORE_MAKEOVER); }),
          Says(
              "its details", [] { return FindInDetails(6); }, u"stylist"),
          Look(STORE_SKILLS),
          Says(
              "its skills are counted", [] { return FindInDetails(6); }, u"Skills in all: 62"),
          Press("what they are", [] { return FindInDetails(7); }),
          Shot("StoreSkills"),
          Press("no more of them", [] { return FindInDetails(7); }),
          AddShown(),
          Press("the checkout", CHECKOUT_TAB),
          Shows("the checkout", {STORE_CHILD_CHECKOUT}),
          TypeQuantity(u""),
          Do([] { EXPECT_FALSE(IsUsable(Find(BUY))); }),
          TypeQuantity(u"99"),
          Do([] { EXPECT_EQ(StoreGetCart().GetQuantity(STORE_CHARACTER_SLOT), 24u); }),
          TypeQuantity(u"2"),
          Says(
              "the total",
              [] {
                  return Find({STORE_CHILD_CHECKOUT, 3, 4});
              },
              u"19.97"),
          Shot("StoreCheckout"),
          Press("buy", BUY),
          Says(
              "the realm's total",
              [] {
                  return Find({STORE_CHILD_CONFIRM, 3, 4});
              },
              u"19.97"),
          Shot("StoreBought"),
          Press("keep shopping", {STORE_CHILD_CONFIRM, 0}),
          Look(STORE_SKILLS),
          Until("they aren't sold twice", [] { return IsUsable(FindInDetails(2)) && !IsUsable(FindInDetails(0)); }),
          Press("leave", LEAVE_TAB),
          IsClosed(),
          Do([] {
              EXPECT_EQ(ChSlotsCount(), 10u);
              EXPECT_EQ(GetHoldings().Count(FEATURE_CORE_SKILLS), 1u);
          })},
         {.entersGame = false});
}

TEST_F(StoreDeathTest, EnterInAQuantityBuysNothing) {
    Play({OpenStore(), Press("the featured slot", {STORE_CHILD_START_PAGE, 2, 0, 0, 1, 1 + STORE_CHARACTER_SLOT}),
          AddShown(), Press("the checkout", CHECKOUT_TAB), Shows("the checkout", {STORE_CHILD_CHECKOUT}),
          Press("the quantity",
                [] {
                    const FrameId rowId = Find(FIRST_QUANTITY);
                    return rowId ? FrameGetChild(rowId, 0) : 0;
                }),
          Do([] {
              TypeKey(KEY_UNKNOWN, u'5');  // behind the 1 that stands there
              TypeKey(KEY_ENTER, u'\r');
              EXPECT_EQ(StoreGetCart().GetQuantity(STORE_CHARACTER_SLOT), 15u);
              TypeKey(KEY_ENTER, u'\r');
              EXPECT_FALSE(Find({STORE_CHILD_CHECKOUT_WAIT}));
              FrameSetFocus(0);
              TypeKey(KEY_ENTER, u'\r');
              EXPECT_TRUE(Find({STORE_CHILD_CHECKOUT_WAIT}));
          })},
         {.entersGame = false});
}

TEST_F(StoreDeathTest, TellsOfARefusalAndKeepsTheCart) {
    Play({OpenStore(),
          Press("the banner", {STORE_CHILD_START_PAGE, 0}),
          AddShown(),
          Press("close the cart", CLOSE_CART),
          Look(STORE_RENAME),
          AddShown(),
          Press("the checkout", CHECKOUT_TAB),
          Do([] { GetHoldings().rights = 0x20000; }),  // bought elsewhere meanwhile
          Press("buy", BUY),
          BoxSays(STORE_CHILD_CHECKOUT_ERROR, u"can't have more"),
          Press("its button", {STORE_CHILD_CHECKOUT_ERROR, 0, DLG_MSG_CHILD_BTN_5}),
          Press("remove", FIRST_REMOVE),
          Press("back", {STORE_CHILD_PREV}),
          Press("leave", LEAVE_TAB),
          Press("no", {STORE_CHILD_LEAVE_QUESTION, DLG_MSG_CHILD_BTN_4}),
          Do([] {
              EXPECT_EQ(StoreGetCart().GetLines().size(), 1u);
              EXPECT_EQ(GetHoldings().Count(FEATURE_RENAMES), 0u);
          }),
          Press("leave again", LEAVE_TAB),
          Press("yes", {STORE_CHILD_LEAVE_QUESTION, DLG_MSG_CHILD_BTN_6}),
          IsClosed(),
          Do([] { GetRealm().catalog.Load("[damaged"); }),
          OpenStore(),
          BoxSays(STORE_CHILD_START_ERROR, u"closed"),
          Press("its button", {STORE_CHILD_START_ERROR, 0, DLG_MSG_CHILD_BTN_5}),
          IsClosed()},
         {.entersGame = false});
}

TEST_F(StoreDeathTest, OpensWithThePromotionInALanguageThatItHas) {
    static constexpr auto open = [](bool isPromotionShown) {
        const StoreCreateParam param{0, 0, isPromotionShown};
        FrameNotify(FrameGetParent(FindInSelection(27)), CHAR_SELECT_NOTIFY_STORE, &param);
    };
    Play(
        {
            Until("the selection", [] { return IsUsable(FindInSelection(27)); }),
            Do([] {
                EXPECT_TRUE(UiLanguageSet(LANG_PSEUDO, LANGUAGE_USE_TEXT));
                open(true);
            }),
            Do([] { EXPECT_EQ(TextGetLanguage(), u32{LANG_ENGLISH}); }),
            Press("the box that says so", FindScreensOk),
            Shows("the promotion", {STORE_CHILD_PROMO}),
            HideBackdrop(),
            Shot("StorePromotion"),
            Press("the campaigns' tab", {STORE_CHILD_CATEGORIES, 1}),
            Until("their list",
                  [] {
                      return FindTile(STORE_THIRD) && !FindTile(STORE_RENAME) && !FindTile(STORE_SECOND_VARIANTS + 1);
                  }),
            Press("back", {STORE_CHILD_SHOP_PREV}),
            Shows("its home", {STORE_CHILD_START_PAGE}),
            Press("leave", LEAVE_TAB),
            Do([] { open(false); }),  // the last visit still fades, and mustn't end this one
            Press("the box again", FindScreensOk),
            Press("the featured slot", {STORE_CHILD_START_PAGE, 2, 0, 0, 1, 1 + STORE_CHARACTER_SLOT}),
            Shows("its details", {STORE_CHILD_STORE}),
            Do([] { EXPECT_EQ(TextGetLanguage(), u32{LANG_ENGLISH}); }),
            Press("leave again", LEAVE_TAB),
            IsClosed(),
            Do([] { EXPECT_EQ(TextGetLanguage(), u32{LANG_PSEUDO}); }),
        },
        {.entersGame = false});
}

TEST_F(StoreDeathTest, BoughtSkillsAreUnlockedInTheGame) {
    static constexpr auto isAllUnlocked = [] {
        const CBitArray* unlocked;
        AccountCliGetUnlockedSkills(&unlocked);
        for (u32 skill = 1; skill < SKILLS; ++skill)
            if (BuildIsReal(GetRealmPlayer().zone->realm.world, skill) && !ConstSkillGetData(skill).chapter &&
                !unlocked->IsSet(skill))
                return false;
        return true;
    };
    Play({
        Do([] {
            EXPECT_FALSE(isAllUnlocked());
            GetHoldings().features[FEATURE_CORE_SKILLS] = 1;
            BuildTellProgress(GetRealmPlayer());
        }),
        Until("the realm tells them", isAllUnlocked),
    });
}
