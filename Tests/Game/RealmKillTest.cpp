/*
 * Two tests work together: the disabled one is the victim, which CRun keeps busy with random
 * trades, drops, reconnections and invitations, and the other starts it, kills it and starts it
 * again. They share the accounts file, whose path is passed in an environment variable. Count
 * reads that file into a realm of its own and adds up the wealth, once before the first kill and
 * again after each. Every victim goes on from what the last one left, while the expected totals
 * stay those of the start.
 */
#include <filesystem>
#include <random>

#include "Base/Str.h"
#include "Base/Victim.h"
#include "Game/Guild/GuildWire.h"
#include "Game/Party/PartyWire.h"
#include "Game/RealmPlay.h"
#include "Game/Trade/TradeWire.h"
#include "Realm/Game/Items.h"

// A realm whose players give each other all they have is killed at random moments. Whatever it had kept by then belongs
// together: what one of them has given away, the other one has.

namespace {

constexpr char16_t ANNA[] = u"Anna Of The Tarn", CORIN[] = u"Corin Reedcutter";
constexpr u32 GUESTS = 90;  // whom Anna can invite into her guild, which costs her gold

// Makes a different name for each number below GUESTS: 37 gives 'A' + 3 and 'a' + 7, which is
// Guest Dh.
std::u16string GetGuest(u32 number) {
    char16_t name[32];
    StrPrintf(name, u"Guest %c%c", 'A' + number / 10, 'a' + number % 10);
    return name;
}

struct Wealth {
    u32 gold = 0;   // with what was paid for invitations
    u32 iron = 0;   // which only changes hands in trades
    u32 tusks = 0;  // which one drops and the other picks up, or not
};

Wealth Count(const std::string& path) {
    CRealm realm;
    LoadSampleWorld(realm, path);
    Wealth wealth;
    for (const auto& account : realm.accounts.GetAll()) {
        const Character* const character = account->characters.empty() ? nullptr : &account->characters[0];
        // The guests have a name but an empty sheet, so there is nothing of theirs to load.
        if (!character || character->sheet.empty()) continue;
        EXPECT_EQ(character->status, 0u);
        Inventory inventory = SheetLoad(realm.world, *account, *character).value().inventory;
        wealth.gold += inventory.gold;
        for (const Place& place : inventory.GetPlaces()) {
            const ItemPtr& item = inventory.At(place);
            if (!item) continue;
            if (item->kind.key == u"Iron") wealth.iron += item->quantity;
            if (item->kind.key == u"Tusk") wealth.tusks += item->quantity;
        }
    }
    // An invitation takes gold from Anna and leaves a member of this rank, so its price is added
    // back here. Gold paid without a member, or a member without payment, shows as a changed
    // total.
    for (const Membership& member : realm.accounts.guilds.all[1].members)
        if (member.rank == GUILD_RANK_INVITED) wealth.gold += GUILD_INVITATION_COSTS[GUILD_INVITATION_MEMBER];
    return wealth;
}

class CRun {
public:
    explicit CRun(const std::string& path) : m_random(std::random_device{}()) {
        LoadSampleWorld(m_realm, path);
        m_players.emplace_back(m_realm, ANNA, 0);
        m_players.emplace_back(m_realm, CORIN, 0);
        // Things can only be dropped outside.
        m_players[0].Ask(PartyCmdInvitePlayer{.playerNumber = m_players[1]->number});
        m_players[1].Ask(PartyCmdAcceptInvitation{.party = m_players[0]->party->number});
        m_players[0].Ask(PartyCmdEnter{.isFirst = 1});
        for (CTestPlayer& player : m_players)
            player.FollowTravel();
    }

    void Step() {
        const u32 giver = Roll(2);
        CTestPlayer &a = m_players[giver], &b = m_players[1 - giver];
        // Three of the eight sides go to the other cases, so five steps in eight are trades.
        // Nobody looks at the answers: a request may well be refused, since only the totals count.
        switch (Roll(8)) {
            case 0:
                return Drop(a, b);
            case 1:
                return Return(a);
            case 2:
                return Invite(m_players[0]);
            default:
                return Trade(a, b);
        }
    }

private:
    u32 Roll(u32 sides) { return m_random() % sides; }

    // Now and then the realm's time goes on in the middle of something.
    template <class Wish>
    void Ask(CTestPlayer& player, const Wish& wish) {
        player.Ask(wish);
        if (!Roll(4)) m_realm.Step();
        player.Forget();
    }

    void Trade(CTestPlayer& a, CTestPlayer& b) {
        Ask(a, CharAskTrade{.agentId = b->agent->id});
        Ask(b, TradeCmdAgree{.partnerNumber = a->number});
        const std::optional<Place> iron = a.GetInventory().Find(a.GetItemId(u"Iron"));
        if (iron) {
            const Item& item = *a.GetInventory().At(*iron);
            // With 5 pieces of iron Roll gives 0 to 4, so 1 to 5 are offered, never none.
            Ask(a, TradeCmdAddItem{.itemId = item.id, .count = 1 + Roll(item.quantity)});
        }
        Ask(a, TradeCmdSubmit{.gold = Roll(a.GetInventory().gold + 1)});
        Ask(b, TradeCmdSubmit{.gold = Roll(b.GetInventory().gold + 1)});
        Ask(a, TradeCmdAccept{});
        Ask(b, TradeCmdAccept{});
    }

    void Drop(CTestPlayer& a, CTestPlayer& b) {
        WalkPlace(*b->agent, a->agent->point);
        if (Roll(2))
            Ask(a, CharAskDrop{.itemId = a.GetItemId(u"Tusk"), .quantity = 1});
        else
            Ask(a, CharAskDropGold{.amount = 1 + Roll(1000)});
        // The agent is taken from the end of the zone's list, where the thing just dropped is
        // expected. One time in three nobody asks for it.
        if (Roll(3)) Ask(b, CharAskPickUp{.agentId = a->zone->agents.rbegin()->first});
    }

    // His connection breaks, and he comes back.
    void Return(CTestPlayer& player) {
        m_realm.players.Find(*player->account)->key = MakeKey();
        player.FollowTravel();
    }

    void Invite(CTestPlayer& player) {
        GuildCmdInvite wish{.name = {}, .kind = GUILD_INVITATION_MEMBER, .transactionId = 1};
        StrCopy(wish.name, GetGuest(Roll(GUESTS)).c_str(), arrsize(wish.name));
        Ask(player, wish);
    }

    std::mt19937 m_random;
    // Declared before the players, so that it is destroyed after them.
    CRealm m_realm;
    std::deque<CTestPlayer> m_players;
};

}  // namespace

// The prefix keeps it out of ordinary runs; the test below calls it by its name and sets the
// variable it needs.
TEST(RealmKill, DISABLED_Victim) {
    CRun run(std::getenv("QZ_TEST_ACCOUNTS"));
    for (u32 steps = 1; VictimReport(steps); ++steps)
        run.Step();
}

TEST(RealmKill, LosesAndDoublesNothing) {
    // mkdtemp writes the real name over the X's in folder itself, which is why remove_all can use
    // it at the end.
    std::string folder = testing::TempDir() + "RealmKillXXXXXX";
    const std::string path = mkdtemp(folder.data()) + std::string("/Accounts.txt");
    {
        CRealm realm;
        LoadSampleWorld(realm, path);
        for (u32 i = 0; i < GUESTS; ++i)
            realm.accounts.Add(GetGuest(i).c_str()).characters.push_back({GetGuest(i), {}});
        CTestPlayer anna(realm, ANNA, 0), corin(realm, CORIN, 0);
        ItemsAddGold(*anna, 50'000);
        ItemsGive(*anna, MakeItem({realm.world.FindItem(u"Tusk"), 200}, 1));
    }
    const Wealth expected = Count(path);
    // If nothing had reached the file, zeros would agree with zeros after every kill.
    ASSERT_GT(expected.gold, 50'000u);

    const char* const seconds = std::getenv("QZ_TEST_SECONDS");
    const u32 start = PlatTimeMs();
    std::mt19937 random(start);
    u32 kills = 0, steps = 0;
    const auto isEnough = [&] {
        return seconds ? PlatTimeMs() - start >= 1000u * static_cast<u32>(std::atoi(seconds)) : kills >= 12;
    };
    for (; !HasFailure() && !isEnough(); ++kills) {
        steps += VictimKill("RealmKill.DISABLED_Victim", {"QZ_TEST_ACCOUNTS=" + path}, random() % 600);
        const Wealth found = Count(path);
        EXPECT_EQ(found.gold, expected.gold) << "after " << kills << " kills";
        EXPECT_EQ(found.iron, expected.iron);
        EXPECT_EQ(found.tusks, expected.tusks);
    }
    // A victim killed before it did anything would lose nothing either: 12 kills need more than
    // 120 steps between them.
    EXPECT_GT(steps, 10 * kills);
    std::filesystem::remove_all(folder);
}
