#include "Frame/Controls/CtlEdit.h"
#include "Frame/Controls/CtlPage.h"
#include "Frame/Controls/CtlView.h"
#include "Game/Char/CharCliService.h"
#include "Game/Guild/GuildCli.h"
#include "Game/Item/ItemInventory.h"
#include "Interface/Talking.h"
#include "Realm/Game/Builds.h"
#include "Realm/Game/Items.h"
#include "Text/ConstGuild.h"
#include "Windows/Vendor/VnFrame.h"
#include "Windows/Vendor/VnGuildTabard.h"
#include "Windows/Vendor/VnParts.h"
#include "Windows/WorldMap/GmMapHelpers.h"

// What is done for guilds in Tarn Landing: founding one, its cape, its pacts and its favour.

namespace {

using GuildVendorDeathTest = InGameDeathTest;

constexpr CInGame::Options ROOMY{.dims = {1024, 768}};

FrameId GetPages(u32 dialog) {
    const FrameId vendorId = DialogGetFrame(GetGameView(), dialog);
    return vendorId ? FrameGetChild(vendorId, VN_FRAME_CHILD_PAGES) : 0;
}
FrameId Part(i32 code, u32 dialog = DLG_VENDOR) {  // of the page that is seen
    const FrameId pagesId = GetPages(dialog);
    return FrameGetChild(CtlPageGetPageFrame(pagesId, CtlPageGetSelectedPage(pagesId)), code);
}
GameStep VisitRegistrar() {
    return Until("the registrar is ready", [isAsked = false]() mutable {
        if (!std::exchange(isAsked, true)) TalkTo(u"Registrar").isDone();
        return GetPages(DLG_VENDOR) && FrameGetChild(GetPages(DLG_VENDOR), 0);
    });
}
GameStep UntilClosed() {
    return Until("the window closes", [] { return !GetPages(DLG_VENDOR); });
}
GameStep SetGold(u32 gold) {
    return Until("the gold is counted", [=] {
        ItemsAddGold(GetRealmPlayer(), static_cast<i32>(gold - GetRealmPlayer().sheet.inventory.gold));
        return ItemCliGetGold() == gold;
    });
}
void Type(FrameId editId, std::u16string_view text) {
    CtlEditSetText(editId, u"");
    FrameSetFocus(editId);
    TypeText(text);
}
Guild& GetGuild() {
    return *GetRealm().accounts.guilds.Find(*GetRealmPlayer().account);
}

}  // namespace

TEST_F(GuildVendorDeathTest, WhoHasNoGuildFoundsOneAndGivesItACape) {
    enum EFounding : i32 { FOUND, NAMES = 2, FOUNDING_NOTICE = 5 };
    enum ECape : i32 { PATTERNS = 4, ACCEPT = 6 };
    static const auto s_field = [](i32 code) {
        return FrameGetChild(FrameGetChild(CtlViewGetPage(Part(NAMES)), code), 1);
    };
    static GuildTabard s_cape;
    Play({Do([] { GetGuild().members.erase(GetGuild().members.begin()); }),
          Until("she has left her guild", [] { return !GuildCliGetPlayerGuild(); }),
          SetGold(600),
          VisitRegistrar(),
          Do([] { PressKey(KEY_ESCAPE); }),
          UntilClosed(),
          VisitRegistrar(),
          Do([] {
              TypeText(u"the ferry folk");  // the field has the focus
              Type(s_field(1), u"OARS");
          }),
          Shot("GuildFound"),
          Do([] {
              EXPECT_TRUE(FrameIsEnabled(Part(FOUND)));
              ClickOn(Part(FOUND));
              EXPECT_FALSE(FrameIsEnabled(Part(FOUND)));
          }),
          Until("the name is taken", [] { return Part(FOUNDING_NOTICE); }),
          Shot("GuildNameTaken"),
          Do([] {
              FrameDestroy(Part(FOUNDING_NOTICE));
              Type(s_field(0), u"Lamplighters");
              ClickOn(Part(FOUND));
          }),
          Until("the tag is, too", [] { return Part(FOUNDING_NOTICE); }),
          Do([] {
              FrameDestroy(Part(FOUNDING_NOTICE));
              Type(s_field(1), u"L");
              EXPECT_FALSE(FrameIsEnabled(Part(FOUND)));
              Type(s_field(1), u"LAMP");
          }),
          SetGold(99),
          Do([] { EXPECT_FALSE(FrameIsEnabled(Part(FOUND))); }),
          SetGold(600),
          Do([] { ClickOn(Part(FOUND)); }),
          UntilClosed(),
          Until("the guild is there", [] { return GuildCliGetPlayerGuild(); }),
          Do([] {
              EXPECT_EQ(std::u16string(GuildCliGetName(0)), u"Lamplighters");
              EXPECT_EQ(std::u16string(GuildCliGetTag(0)), u"LAMP");
              EXPECT_EQ(GuildCliGetPlayerRank(), u32{GUILD_RANK_LEADER});
              EXPECT_FALSE(GuildCliGetTabard(0));
          }),
          Do([] { DialogShow(GetGameView(), DLG_GUILD, true); }),
          VisitRegistrar(),
          Do([] {
              FrameSendMsg(Part(PATTERNS), VN_TABARD_MSG_WRITE, &s_cape);
              EXPECT_TRUE(FrameIsEnabled(Part(ACCEPT)));
              ClickOn(Part(ACCEPT));
          }),
          UntilClosed(),
          Do([] {
              ASSERT_TRUE(GuildCliGetTabard(0));
              EXPECT_EQ(GuildCliGetTabard(0)->pattern, s_cape.pattern);
              EXPECT_EQ(GuildCliGetTabard(0)->variant, s_cape.variant);
              EXPECT_EQ(ItemCliGetGold(), 0u);
          })},
         ROOMY);
}

TEST_F(GuildVendorDeathTest, OnlyTheLeaderChangesTheCape) {
    enum ECape : i32 { COLORS = 2, EMBLEMS, PATTERNS, ACCEPT = 6, RANDOM };
    enum EPattern : i32 { LEFT_LARGE = 2, LEFT, RIGHT, RIGHT_LARGE };
    static GuildTabard s_own;
    static const auto s_design = [] {
        GuildTabard design{};
        for (const i32 picker : {COLORS, EMBLEMS, PATTERNS})
            FrameSendMsg(Part(picker), VN_TABARD_MSG_WRITE, &design);
        return design;
    };
    Play({SetGold(5000), VisitRegistrar(), Do([] {}, 20), Shot("GuildCapeChange"), Do([] {
              s_own = *GuildCliGetTabard(0);
              EXPECT_EQ(s_design(), s_own);
              EXPECT_FALSE(FrameIsEnabled(Part(ACCEPT))) << "it is the old one";

              const GuildTabard first{0x10, 0x20, 0xFF, 0, 0, 171, 0};
              for (const i32 picker : {COLORS, EMBLEMS, PATTERNS})
                  FrameSendMsg(Part(picker), VN_TABARD_MSG_TAKE, &first);
              const auto step = [](i32 button) {
                  ClickOn(FrameGetChild(Part(PATTERNS), button));
                  const GuildTabard design = s_design();
                  return std::pair(design.pattern, design.variant);
              };
              EXPECT_EQ(step(LEFT), std::pair(8u, 31u));
              EXPECT_EQ(step(RIGHT), std::pair(0u, 0u));
              EXPECT_EQ(step(LEFT_LARGE), std::pair(8u, 0u));
              EXPECT_EQ(step(RIGHT_LARGE), std::pair(0u, 0u));
              EXPECT_EQ(s_design().emblem, 171u);
              EXPECT_EQ(s_design().emblemColors, 0xFFu);
              EXPECT_TRUE(FrameIsEnabled(Part(ACCEPT)));

              // Nor does the realm take what no cape can have.
              constexpr u32 IMPOSSIBLE[][7] = {{256, 0, 0, 0, 0, 0, 2},
                                               {0, 0, 0, 9, 0, 0, 2},
                                               {0, 0, 0, 0, 32, 0, 2},
                                               {0, 0, 0, 0, 0, 172, 2},
                                               {0, 0, 0, 0, 0, 0, 7}};
              for (const auto& tabard : IMPOSSIBLE)
                  CharCliGuildSetTabard(500, tabard);
              CharCliGuildSetTabard(1, {0, 0, 0, 0, 0, 0, s_own.flags});
              GetGuild().members[0].rank = GUILD_RANK_OFFICER;
          }),
          Until("she is an officer", [] { return GuildCliGetPlayerRank() == GUILD_RANK_OFFICER; }), Do([] {
              EXPECT_FALSE(FrameIsEnabled(Part(ACCEPT)));
              CharCliGuildSetTabard(500, {0, 0, 0, 0, 0, 0, s_own.flags});
          }),
          Do([] {}, 10), Do([] {
              EXPECT_EQ(*GuildCliGetTabard(0), s_own);
              EXPECT_EQ(ItemCliGetGold(), 5000u);
              GetGuild().members.erase(GetGuild().members.begin());
          }),
          Until("she is out", [] { return !GuildCliGetPlayerGuild(); }),
          Do([] { EXPECT_FALSE(Part(COLORS)) << "nothing is left to design"; }), Shot("GuildCapeNone")},
         ROOMY);
}

TEST_F(GuildVendorDeathTest, APactMakesGoodsCheaper) {
    enum EServices : i32 { BUY = 1, EXIT, LIST };
    static constexpr u32 MERCHANTS = 1;
    Play({SetGold(ConstGuildGetServicePrice(MERCHANTS) - 1), VisitRegistrar(), Do([] {}, 4),
          Do([] { ClickOn(FrameGetChild(GetPages(DLG_VENDOR), ~1)); }), Do([] {
              EXPECT_EQ(VnListGetSelection(Part(LIST)), MERCHANTS);
              EXPECT_FALSE(FrameIsEnabled(Part(BUY)));
              EXPECT_TRUE(FrameHasTip(Part(BUY)));
          }),
          Shot("GuildPacts"), SetGold(ConstGuildGetServicePrice(MERCHANTS) + 5000), Do([] { ClickOn(Part(BUY)); }),
          Until("it is made", [] { return ItemCliGetGold() == 5000; }), Do([] {}), Do([] {
              EXPECT_EQ(GetGuild().services, 1u << MERCHANTS);
              EXPECT_FALSE(FrameIsEnabled(Part(BUY)));
              ClickOn(Part(EXIT));
          }),
          TalkTo(u"Merchant"),
          Until("the merchant is ready", [] { return GetPages(DLG_VENDOR) && FrameGetChild(GetPages(DLG_VENDOR), 0); }),
          Do([] { ClickOn(Part(0)); }), Until("the first good is bought", [] { return ItemCliGetGold() < 5000; }),
          Do([] {
              const u32 value = GetRealm().world.FindItem(u"Sword")->value;
              EXPECT_EQ(ItemCliGetGold(), 5000 - static_cast<u32>(std::lround(static_cast<f32>(value) * 2 * 0.9f)));
          })},
         ROOMY);
}

TEST_F(GuildVendorDeathTest, FavourIsGivenToTheAllianceByName) {
    enum EFavour : i32 { TEXT, TITLE, DONATE, EXIT, CONFIRM };
    static const auto s_part = [](i32 code) { return Part(code, DLG_VENDOR_INTERACT); };
    static const auto s_earn = [](u32 favour) {
        return Until("the favour is counted", [=] {
            GetRealmPlayer().sheet.favour = favour;
            BuildSpendFavour(GetRealmPlayer(), 0);
            return CharCliGetStat(CHAR_STAT_FACTION_0) == favour;
        });
    };
    constexpr u32 SALTERS_QUAY = 2;
    static const auto s_getHolder = [] { return std::u16string(GuildCliGetOutpostHolder(SALTERS_QUAY)->name); };
    Play({Do([] {
              EXPECT_EQ(s_getHolder(), u"The Salt Road");
              EXPECT_EQ(MapGetLocationFaction(SALTERS_QUAY), 1u);
          }),
          s_earn(4999),
          TalkTo(u"Envoy"),
          Until("she is ready", [] { return GetPages(DLG_VENDOR_INTERACT); }),
          Do([] {}, 4),
          Shot("GuildFavourFew"),
          Do([] { EXPECT_FALSE(FrameIsShown(s_part(CONFIRM))); }),
          s_earn(5000),
          Do([] {}, 4),
          Do([] {
              const FrameId editId = FrameGetChild(s_part(CONFIRM), 2);
              Type(editId, u"Anna Of The Tarm");
              EXPECT_FALSE(FrameIsEnabled(s_part(DONATE)));
              Type(editId, u"Anna Of The Tarn");
              EXPECT_TRUE(FrameIsEnabled(s_part(DONATE)));
          }),
          Shot("GuildFavour"),
          s_earn(10000),
          Do([] { ClickOn(s_part(DONATE)); }),
          Until("it is given", [] { return CharCliGetStat(CHAR_STAT_FACTION_0) == 5000; }),
          Settle(),
          Do([] {
              EXPECT_FALSE(FrameIsEnabled(s_part(DONATE))) << "the next one needs his name again";
              Type(FrameGetChild(s_part(CONFIRM), 2), u"Anna Of The Tarn");
              ClickOn(s_part(DONATE));
          }),
          Until("it is given, too", [] { return CharCliGetStat(CHAR_STAT_FACTION_0) == 0; }),
          Do([] {
              EXPECT_EQ(GetGuild().factionPoints, 9200u + 10000);
              EXPECT_FALSE(FrameIsShown(s_part(DONATE)));
          }),
          Until("the alliance holds the quay", [] { return s_getHolder() == GetGuild().name; }),
          Do([] { EXPECT_EQ(MapGetLocationFaction(SALTERS_QUAY), 0u); })},
         ROOMY);
}
