#include "Frame/Controls/CtlSlider.h"
#include "Game/Item/ItemInventory.h"
#include "Game/Item/ItemWire.h"
#include "Game/UiMsg.h"
#include "Interface/Hands.h"
#include "Interface/ToCreation.h"
#include "Pregame/Character/CrContext.h"
#include "Ui/Controls/UiCardSelect.h"

// The pages on which a new character gets its looks, before the scene that shows it.

namespace {

class CreationDeathTest : public InGameDeathTest {};

enum ECreationChild : i32 { APPEARANCE = 0, BODY_SCALE = 1, SEX = 8, NEXT = 12, BACK = 13 };
enum EPicker : i32 { HAIR_STYLE, HAIR_COLOR, FACE };
constexpr i32 FIRST_HEAD = 2;

FrameId Find(std::initializer_list<i32> path) {
    FrameId id = UiGameGetScreen(GAME_CHILD_CHAR_CREATE);
    for (const i32 code : path)
        id = id ? FrameGetChild(id, code) : 0;
    return id;
}

FrameId GetScene() {
    return UiGameGetScreen(GAME_CHILD_PREGAME);
}

u32 CountHeads(i32 picker) {
    u32 count = 0;
    for (i32 i = 0; i < 16; ++i) {
        const FrameId id = Find({APPEARANCE, picker, FIRST_HEAD + i});
        count += id && FrameIsShown(id);
    }
    return count;
}
Size2f GetSize(FrameId id) {
    Size2f size;
    FrameGetGeometry(id, nullptr, &size);
    return size;
}

u32 s_changed = CHAR_APPEARANCES;
u32 HearChanges(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == FRAME_MSG_CREATE) FrameSubscribeMsg(hdr->frameId, CR_MSG_APPEARANCE);
    if (hdr->msgId == CR_MSG_APPEARANCE) s_changed = FrameParam(msg).Value();
    return FrameDefProc(hdr, msg, out);
}

f32 GetCreationHeight() {
    f32 height = 0;
    FrameSendMsg(GetScene(), PREGAME_MSG_GET_CREATION_HEIGHT, {}, &height);
    return height;
}
// Pulls the ribbon at the character's head down to the end of its scale.
void PullDownRibbon() {
    constexpr f32 KNOB = 112, HALF = 16;
    const FrameId id = Find({BODY_SCALE, 1});
    const auto [low, high] = CtlSliderGetRange(id);
    const f32 part = static_cast<f32>(CtlSliderGetValue(id) - low) / static_cast<f32>(high - low);
    const f32 y = HALF + part * (GetSize(id).height - 2 * HALF);
    DragMouse(FrameMapPoint(id, {KNOB, y}, FRAME_ROOT), FrameMapPoint(id, {KNOB, 1}, FRAME_ROOT));
    EXPECT_EQ(CtlSliderGetValue(id), low);
}

}  // namespace

TEST_F(CreationDeathTest, LooksFollowTheChoicesAndThePointer) {
    static f32 height;
    static const auto isOpen = [](i32 picker) {
        const FrameId id = Find({APPEARANCE, picker, FIRST_HEAD});
        return id && FrameIsShown(id) && GetSize(id).width > 60;
    };
    Play({OpenCreation(),
          Do([] { FrameEnableRender3d(GetScene(), true); }),
          Do([] {
              for (u32 state = CREATE_STATE_CHAPTER; state < CREATE_STATE_APPEARANCE; ++state)
                  CtlBtnClick(Find({NEXT}));
          }),
          Until("the hair", [] { return isOpen(HAIR_STYLE); }),
          Do([] {}, 20),
          Shot("CreationHeads"),
          Do([] {
              PointAt(GetMiddle(Find({APPEARANCE, FACE})));
          }),
          Until("the faces", [] { return isOpen(FACE) && !CountHeads(HAIR_STYLE); }),
          Do([] {}, 20),
          Do([] {
              PointAt(GetMiddle(Find({APPEARANCE, FACE, FIRST_HEAD + 1})));
          }),
          Shot("CreationFaces"),
          Do([] {
              // The arrow keys are for the open group.
              FrameCreate(FRAME_ROOT, FRAME_STYLE_HIDDEN, 777, HearChanges);
              PressKey(KEY_RIGHT);
              EXPECT_EQ(s_changed, CHAR_APPEARANCE_FACE);
              EXPECT_GT(GetSize(Find({APPEARANCE, FACE, FIRST_HEAD + 1})).width,
                        GetSize(Find({APPEARANCE, FACE, FIRST_HEAD + 2})).width);
              // The open group has other heads when the player comes back with another choice.
              CtlBtnClick(Find({BACK}));
              const FrameId cardsId = FrameGetChild(Find({SEX}), 0);
              const CardSelectChoice other{false, !UiCardSelectGetSelected(cardsId)};
              FrameNotify(cardsId, CARD_SELECT_NOTIFY_SELECT, &other);
              EXPECT_EQ(CountHeads(FACE), 0u);
              CtlBtnClick(Find({NEXT}));
          }),
          Until("other faces", [] { return CountHeads(FACE) > 2; }),
          Do([] {}, 20),
          Shot("CreationOthers"),
          Do([] { CtlBtnClick(Find({NEXT})); }, 30),
          Shot("CreationColors"),
          Do(
              [] {
                  height = GetCreationHeight();
                  PullDownRibbon();
              },
              20),
          Do([] { EXPECT_LT(GetCreationHeight(), height); }),
          Shot("CreationSmall")},
         {.dims = {1024, 768}, .entersGame = false});
}

TEST_F(CreationDeathTest, EachEnterLeadsOn) {
    Play({Until("the kind of character",
                [isAsked = false]() mutable {
                    isAsked = isAsked || AskForCreation();
                    return FrameGetChild(GetScene(), PREGAME_CHILD_PVP_CHOICE) != 0;
                }),
          Do([] { PressKey(KEY_ENTER); }), Until("the campaigns", [] { return Find({NEXT}) != 0; }), Do([] {
              EXPECT_FALSE(Find({BACK}));
              PressKey(KEY_ENTER);
              EXPECT_TRUE(Find({BACK})) << "this Enter was for the page that the last one has opened";
          })},
         {.entersGame = false});
}

// Whatever a server says the new character wears.
TEST_F(CreationDeathTest, WearsAnItemWithoutAModel) {
    Play({OpenCreation(), Do([] {
              for (u32 state = CREATE_STATE_CHAPTER; state < CREATE_STATE_APPEARANCE; ++state)
                  CtlBtnClick(Find({NEXT}));
              constexpr u32 ITEM = 9000;
              ClientReceive(ItemMsgRecord{.itemId = ITEM,
                                          .fileId = 0,
                                          .type = 0,
                                          .dye = 0,
                                          .color = 0,
                                          .value = 0,
                                          .flags = 0,
                                          .definition = 0,
                                          .quantity = 1});
              ClientReceive(ItemMsgEquipped{.inventoryId = ItemCliGetPlayerInventoryId(),
                                            .equipSlot = ITEM_EQUIP_CHEST,
                                            .itemId = ITEM,
                                            .isActive = true});
              EXPECT_EQ(ItemCliGetEquipSlot(ITEM), ITEM_EQUIP_CHEST);
          })},
         {.entersGame = false});
}
