#include <optional>

#include "Base/Time.h"
#include "Game/Char/CharAskWire.h"
#include "Game/Item/ItemCli.h"
#include "Game/Item/ItemInventory.h"
#include "GameView/GmViewInternal.h"
#include "Interface/Hands.h"
#include "Interface/InGame.h"
#include "Realm/Game/Gadgets.h"
#include "Realm/Game/Items.h"
#include "Realm/Game/Walking.h"
#include "View/AvApi.h"
#include "Windows/Inventory/InvInternal.h"

// Where the player lets go of what he drags.

namespace {

using DropDeathTest = InGameDeathTest;

FrameId GetWindow(u32 dialog) {
    return DialogGetFrame(GetGameView(), dialog);
}
FrameId GetPanel(i32 code) {
    return FrameGetChild(GetGameView(), code);
}
u32 FindItem(std::u16string_view key) {  // Anna's; 0 none
    Inventory& inventory = GetRealmPlayer().sheet.inventory;
    for (const Place& place : inventory.GetPlaces())
        if (const ItemPtr& item = inventory.At(place); item && item->kind.key == key) return item->id;
    return 0;
}
FrameId GetCellOf(std::u16string_view key) {
    constexpr i32 BACKPACK = 0;
    return FrameGetChild(FrameGetChild(GetWindow(DLG_INVENTORY), BACKPACK),
                         INV_BAG_CHILD_CELLS + static_cast<i32>(ItemCliGetItemCell(FindItem(key))));
}
std::optional<Coord2f> FindName() {  // of somebody whom nothing else covers
    for (const auto& [id, agent] : GetRealmPlayer().zone->agents) {
        const FrameId nameId = GetPanel(GmViewAgentCode(CONTROL_AGENT_NAME, id));
        u32 element;
        if (nameId && FrameIsVisible(nameId) && FrameHitTest(GetMiddle(nameId), FRAME_MOUSE_LEFT, &element) == nameId)
            return GetMiddle(nameId);
    }
    return {};
}
GameStep OpenBackpack() {
    return Do([] { FrameSendMsg(DialogShow(GetGameView(), DLG_INVENTORY, true), INV_MSG_OPEN_BAG, 0); }, 10);
}

}  // namespace

TEST_F(DropDeathTest, OnlyWhatIsLetGoOfInTheWorldFallsToTheGround) {
    static const auto falls = [](const char16_t* key, Coord2f point) {
        DragMouse(GetMiddle(GetCellOf(key)), point);
        return TakeSent<CharAskDrop>().has_value();
    };
    static constexpr i32 COVERS[] = {
        CONTROL_STAT_HEALTH, CONTROL_STAT_ENERGY, CONTROL_LEVEL_PROGRESS,         CONTROL_SKILL_BAR,
        CONTROL_PARTY_MAIN,  CONTROL_COMPASS,     CONTROL_DIALOG + i32{DLG_QUEST}};
    static constexpr Coord2f AHEAD{300, 300};
    Play({Do([] {
              g_gmView.lastTradeMs = TimeGetMs() - 100'000;  // nobody asks her
              KeyOnDownEvent({KEY_ALT, 0, 0});               // shows all names
              DialogShow(GetGameView(), DLG_QUEST, true);
          }),
          OpenBackpack(), Do([] {
              for (const i32 code : COVERS) {
                  ASSERT_TRUE(FrameIsVisible(GetPanel(code))) << code;
                  ASSERT_FALSE(falls(u"Axe", GetMiddle(GetPanel(code)))) << code;
              }
              DialogShow(GetGameView(), DLG_QUEST, false);
          }),
          Do([] { EXPECT_TRUE(falls(u"Axe", AHEAD)); }),
          Until("it falls before a name",
                [] {
                    const std::optional<Coord2f> name = FindName();
                    return name && falls(u"Shield", *name);
                })},
         {.mapId = 1, .dims = {1024, 768}});
}

TEST_F(DropDeathTest, NothingIsUsedOnWhatStandsBehindAWindow) {
    constexpr u32 QUAY = 2, TEXT_LAMP = 62222;
    static constexpr Coord2f ON_LAMP{0, 0.25f};
    static const auto getPoint = [] {
        return FrameMapPoint(GetGameView(), FrameNormalizedToLocal(GetGameView(), ON_LAMP), FRAME_ROOT);
    };
    static const auto pourIsAsked = [] {
        DragMouse(getPoint(), getPoint());
        EXPECT_FALSE(FrameDragDropIsActive());
        return TakeSent<CharAskUseOn>().has_value();
    };
    const GameStep takeOil = Do(
        [] {
            DoubleClickOn(GetCellOf(u"LampOil"));
            PointAt(getPoint());
        },
        10);
    static const Agent* s_lamp;
    Play({Do([] {
              for (const auto& [id, agent] : GetRealmPlayer().zone->agents)
                  if (agent.gadget && agent.gadget->name == TEXT_LAMP) s_lamp = &agent;
              WalkPlace(*GetRealmPlayer().agent, s_lamp->point - AvGetCameraDir2() * 300);
              ItemsGive(GetRealmPlayer(), MakeItem({GetRealm().world.FindItem(u"LampOil"), 1}, 0));
          }),
          Until("she sees the lamp", [] { return AvPick(AV_FILTER_GADGETS, ON_LAMP) == s_lamp->id; }), OpenBackpack(),
          Do(
              [] {
                  FrameMove(GetWindow(DLG_INVENTORY), {});
                  FrameMove(DialogShow(GetGameView(), DLG_QUEST, true), getPoint() - Coord2f{50, 50});
              },
              10),
          takeOil, Do([] {
              EXPECT_FALSE(pourIsAsked());
              DialogShow(GetGameView(), DLG_QUEST, false);
          }),
          takeOil, Do([] { EXPECT_TRUE(pourIsAsked()); })},
         {.mapId = QUAY, .dims = {1024, 768}});
}
