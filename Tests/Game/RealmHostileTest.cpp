#include <deque>
#include <random>

#include "Base/Setting.h"
#include "Base/Str.h"
#include "Game/RealmPlay.h"
#include "Game/Trade/TradeWire.h"
#include "Net/FileWire.h"
#include "Platform/PlatTime.h"
#include "Realm/Game/Services.h"
#include "Realm/Game/Talk.h"
#include "Realm/Portal.h"

// Clients that somebody has changed: they say whatever they like, at any time, on all their connections. The realm goes
// on, and nobody gets by it what he doesn't have.
//
//   QZ_TEST_SECONDS=3600 QZ_TEST_SEED=100 build/dev/bin/TestGame --gtest_filter=RealmHostile*
//
// goes on for an hour, run by run, each with the next seed.

namespace {

constexpr char16_t ANNA[] = u"Anna Of The Tarn", BJARNE[] = u"Bjarne Stonehand", CORIN[] = u"Corin Reedcutter",
                   TORMOD[] = u"Tormod Longoar";
constexpr u32 LANDING = 0, HOLLOW = 1, QUAY = 2;

// ---- What everybody has together ----

u64 GetWorth(const ItemPtr& item) {
    if (!item) return 0;
    return u64{item->kind.type == ITEM_TYPE_COINS ? 1 : item->kind.value} * item->quantity + GetWorth(item->component);
}

struct Worth {
    u64 own = 0, stored = 0;
};
Worth GetWorth(const Sheet& sheet) {
    const Inventory& inventory = sheet.inventory;
    Worth worth{inventory.gold, inventory.storageGold};
    for (u32 slot = 0; slot < arrsize(inventory.bags); ++slot) {
        const bool isStored = slot == BAG_SLOT_MATERIALS || (slot >= BAG_SLOT_STORAGE && slot < BAG_WORN);
        worth.own += GetWorth(inventory.bags[slot].item);
        for (const ItemPtr& item : inventory.bags[slot].cells)
            (isStored ? worth.stored : worth.own) += GetWorth(item);
    }
    for (const auto& [hero, hands] : sheet.heroHands)
        for (const ItemPtr& item : hands)
            worth.own += GetWorth(item);
    return worth;
}

u64 GetWorth(const CRealm& realm, const std::set<const Account*>& accounts) {
    u64 worth = 0;
    std::set<const CZone*> zones;  // also of those who may come back to what lies there
    for (const auto& player : realm.players.GetAll())
        if (player->zone && accounts.contains(player->account)) zones.insert(player->zone.get());
    for (const Account* const account : accounts) {
        std::optional<u64> stored;
        for (const Character& character : account->characters) {
            const auto plays = [&](const auto& player) {
                return player->account == account && player->hasSheet && player->character == character.name;
            };
            const auto player = std::ranges::find_if(realm.players.GetAll(), plays);
            if (player != realm.players.GetAll().end()) {
                const Worth his = GetWorth((*player)->sheet);
                worth += his.own;
                stored = his.stored;
            } else if (const std::optional<Sheet> sheet = SheetLoad(realm.world, *account, character)) {
                const Worth his = GetWorth(*sheet);
                worth += his.own;
                if (!stored) stored = his.stored;
            }
        }
        worth += stored.value_or(0);
    }
    for (const CZone* const zone : zones)
        for (const auto& [id, agent] : zone->agents)
            if (!agent.person && !agent.gadget) worth += GetWorth(agent.item);
    return worth;
}
template <class Record>
Record WithName(Record record, char16_t (Record::*field)[AUTH_NAME], const char16_t* name) {
    StrCopy(record.*field, name, AUTH_NAME);
    return record;
}

class CHostiles {
public:
    CHostiles(CRealm& realm, u32 seed) : m_realm(realm), m_random(seed) {
        constexpr const char16_t* NAMES[] = {ANNA, BJARNE, CORIN, TORMOD};
        for (const char16_t* const name : NAMES) {
            if (name == BJARNE) continue;
            m_players.emplace_back(realm, name, Below(2) ? QUAY : Below(2));
            m_logins.emplace_back(realm, *m_players.back()->account);
        }
    }

    void Act() {
        CTestPlayer& player = m_players[Below(m_players.size())];
        if (!player.IsPlaying() || !Below(100)) return Return(player);
        switch (Below(8)) {
            case 0:
                return Trade(player);
            case 1:
                return Deal(player);
            case 2:
                return Meet(player);
            case 3:
                return Pass(player);
            case 4:
                if (Below(4)) return Say(player, MSG_CHANNEL_GAME);
                return Say(m_logins[Below(m_logins.size())], MSG_CHANNEL_AUTH);
            default:
                return Say(player, MSG_CHANNEL_GAME);
        }
    }
    u64 GetWorth() const {
        std::set<const Account*> accounts;  // what the others have doesn't change
        for (const CTestPlayer& player : m_players)
            accounts.insert(player.GetAccount());
        return ::GetWorth(m_realm, accounts);
    }
    const std::string& GetDeed() const { return m_deed; }
    bool MayEarn() const { return m_mayEarn; }

private:
    u32 Below(std::size_t end) { return static_cast<u32>(m_random() % end); }
    template <class List>
    auto& Pick(List& list) {
        return list[Below(std::size(list))];
    }

    template <class Connection, class Record>
    void Ask(Connection& player, const Record& record) {
        player.Ask(record);
        player.Forget();
    }

    // He comes back, or goes where he was going.
    void Return(CTestPlayer& player) {
        m_deed = "return";
        m_mayEarn = false;
        Account* const account = player.GetAccount();
        if (!m_realm.players.Find(*account)) {
            if (account->characters.empty()) return;
            m_realm.players.Admit(*account, Pick(account->characters).name, Pick(MAPS));
        }
        Player& next = *m_realm.players.Find(*account);
        if (next.key.IsNone()) next.key = MakeKey();
        player.Return(next.key);
    }

    void Pass(CTestPlayer& player) {
        if (!player->agent) return;
        m_deed = "time";
        m_mayEarn = !player->zone->map.isOutpost;
        player.Pass(0.3f);
    }

    // Goes to somebody, or there where he is.
    void Meet(CTestPlayer& player) {
        if (!player->agent) return;
        m_deed = "meet";
        m_mayEarn = false;
        std::vector<u32> people;
        for (const auto& [id, agent] : player->zone->agents)
            if (agent.spawn || agent.item) people.push_back(id);
        if (people.empty()) return;
        const Agent& other = *player->zone->Find(Pick(people));
        WalkPlace(*player->agent, other.point);
        const u32 id = other.id;
        if (other.definition == QZ_AGENTDEF_ITEM)
            Ask(player, CharAskPickUp{.agentId = id});
        else
            Ask(player, CharAskInteract{.agentId = id});
    }

    void Trade(CTestPlayer& a) {
        m_deed = "trade";
        m_mayEarn = false;
        CTestPlayer& b = Pick(m_players);
        if (!a->agent || !b.IsPlaying() || !b->agent || a->zone != b->zone || &a == &b) return;
        if (!a->trade) {
            Ask(a, CharAskTrade{.agentId = b->agent->id});
            Ask(b, TradeCmdAgree{.partnerNumber = a->number});
            return;
        }
        const std::vector<u32> items = GetItems(a);
        const u32 gold = a->sheet.inventory.gold;
        const u32 amounts[] = {0, 1, gold / 2, gold, gold + 1, ITEM_GOLD_MAX, ~0u, 1u << 31};
        switch (Below(9)) {
            case 0:
                return Ask(a, TradeCmdSubmit{.gold = Pick(amounts)});
            case 1:
                return Ask(a, TradeCmdRevoke{});
            case 2:
                return Ask(a, TradeCmdUnaccept{});
            case 3:
                if (!items.empty()) Ask(a, TradeCmdRemoveItem{.itemId = Pick(items), .count = 1});
                return;
            case 4:
            case 5:
                if (!items.empty()) Ask(a, TradeCmdAddItem{.itemId = Pick(items), .count = GetCount()});
                return;
            default:
                Ask(a, TradeCmdSubmit{.gold = gold / 3});
                Ask(b, TradeCmdSubmit{.gold = b->sheet.inventory.gold / 3});
                Ask(a, TradeCmdAccept{});
                return Ask(b, TradeCmdAccept{});
        }
    }

    void Deal(CTestPlayer& player) {
        m_mayEarn = false;
        const Person* const partner = player->agent ? TalkGetPartner(*player) : nullptr;
        const Service* const service = partner ? ServiceFind(partner->role) : nullptr;
        if (!service || service->deals.empty()) return;
        CharAskTransactParts wish{};
        wish.service = Pick(service->deals);
        m_deed = "deal " + std::to_string(wish.service);
        const std::vector<u32> items = GetItems(player);
        if (Below(2) && !items.empty()) {
            const Item& item = *player.GetInventory().At(*player.GetInventory().Find(Pick(items)));
            wish.giveCount = wish.giveQuantitiesBytes = 1;
            wish.give[0] = item.id;
            wish.giveQuantities[0] = static_cast<u8>(GetCount());
            wish.goldReceived = item.kind.value * (wish.giveQuantities[0] ? wish.giveQuantities[0] : item.quantity);
        } else if (!player->goods.empty()) {
            const Item& item = *Pick(player->goods);
            wish.receiveCount = wish.receiveQuantitiesBytes = 1;
            wish.receive[0] = item.id;
            wish.receiveQuantities[0] = static_cast<u8>(GetCount());
            wish.goldGiven = item.kind.value * 2 * wish.receiveQuantities[0];
            if (item.kind.formula != ITEM_FORMULAS)
                wish.goldGiven = ConstItemGetFormula(item.kind.formula).gold * wish.receiveQuantities[0];
        }
        Ask(player, wish);
    }

    u32 GetCount() {
        constexpr u32 COUNTS[] = {1, 1, 1, 2, 3, 10, 250, 251, 0, 1u << 31, ~0u, 0x20000000, 1u << 16};
        return Pick(COUNTS);
    }
    static std::vector<u32> GetItems(CTestPlayer& player) {
        std::vector<u32> items;
        for (const Place& place : player.GetInventory().GetPlaces())
            if (const ItemPtr& item = player.GetInventory().At(place)) items.push_back(item->id);
        return items;
    }

    // Any message, filled with numbers that mean something and with some that don't.
    template <class Connection>
    void Say(Connection& connection, u32 channel) {
        const std::span<const MsgDefinition> all = MsgChannelGet(channel).GetSends();
        const std::span<const MsgField> fields = Pick(all).fields;
        if (fields.empty()) return;
        m_deed = "message " + std::to_string(channel) + "." + std::to_string(fields[0]);
        m_mayEarn = fields.data() == CharAskHeroAdd::FIELDS ||  // whose weapon can be taken from him
                    fields.data() == CharAskUse::FIELDS;        // a chest
        FindKnown();
        std::vector<u32> words = {static_cast<u32>(fields[0])};
        for (const MsgField& field : fields.subspan(1))
            Fill(field, words);
        TArray<u8> wire;
        MsgEncode(&wire, fields, words.data(), static_cast<u32>(4 * words.size()));
        EXPECT_TRUE(connection.AskBytes(wire.Span())) << m_deed;
        connection.Forget();
    }
    void Fill(MsgField field, std::vector<u32>& words) {
        constexpr f32 REALS[] = {0, 1, -1, 0.6f, 0.8f, 3000, 5000, 7000, 1e30f, INFINITY, -INFINITY};
        const MsgField alone[] = {0, field};
        const std::size_t first = words.size();
        words.resize(first + MsgGetRecordBytes(alone) / 4 - 1);
        const std::span<u32> own = std::span(words).subspan(first);
        const u32 type = MsgFieldType(field);
        for (u32& word : own)
            word = type == MSG_TYPE_SCALAR || type == MSG_TYPE_SPACE ? std::bit_cast<u32>(Pick(REALS)) : Pick(m_known);
        if (type == MSG_TYPE_LIST || type == MSG_TYPE_BLOCK) own[0] = Below(Below(4) ? 4 : MsgFieldSize(field) + 1);
        if (type != MSG_TYPE_TEXT && type != MSG_TYPE_CODED) return;
        constexpr std::u16string_view TEXTS[] = {u"",         ANNA, BJARNE,          CORIN,
                                                 u"New Name", u"x", u"\x0001\xD800", u"new@example.org"};
        const std::u16string_view text = Pick(TEXTS);
        std::ranges::fill(own, 0);
        std::memcpy(own.data(), text.data(), std::min(text.size(), std::size_t{MsgFieldSize(field) - 1}) * 2);
    }
    void FindKnown() {
        m_known = {0, 1, 2, 3, 4, 5, 7, 8, 11, 12, 13, 21, 38, 250, 255, 3434, 1u << 31, ~0u};
        for (CTestPlayer& player : m_players) {
            if (!player.IsPlaying() || !player->agent) continue;
            const std::vector<u32> items = GetItems(player);
            for (u32 i = 0; i < 10 && !items.empty(); ++i)
                m_known.push_back(Pick(items));
            m_known.push_back(player->number);
            m_known.push_back(player->agent->id);
            m_known.push_back(Below(player->zone->agents.rbegin()->first + 1));
            m_known.push_back(Pick(player.GetInventory().bags).id);
            m_known.push_back(Pick(player.GetInventory().bags).id);
            for (u32 kind = 1; kind < 5; ++kind)
                m_known.push_back(kind << 24 | Below(12));
        }
    }

    static constexpr u32 MAPS[] = {LANDING, HOLLOW, QUAY, 3, 4, 5};
    CRealm& m_realm;
    std::mt19937 m_random;
    std::deque<CTestPlayer> m_players;
    std::deque<CTestLogin> m_logins;
    std::vector<u32> m_known;
    std::string m_deed;
    bool m_mayEarn = false;
};

}  // namespace

TEST(RealmHostile, NobodyGetsRichByNonsense) {
    const u32 ms = GetSetting("QZ_TEST_SECONDS", 3) * 1000, startMs = PlatTimeMs();
    u32 seed = GetSetting("QZ_TEST_SEED", 1);
    do {
        SCOPED_TRACE("QZ_TEST_SEED=" + std::to_string(seed));
        CRealm realm;
        LoadSampleWorld(realm);
        CHostiles hostiles(realm, seed++);
        u64 worth = hostiles.GetWorth();
        for (u32 i = 0; i < 3000; ++i) {
            hostiles.Act();
            const u64 now = hostiles.GetWorth();
            if (!hostiles.MayEarn()) {
                ASSERT_LE(now, worth) << "step " << i << ", " << hostiles.GetDeed();
            }
            worth = now;
        }
    } while (!HasFailure() && PlatTimeMs() - startMs < ms);
}

namespace {

// Begins a connection as it should, or not even that, and goes on with anything.
class CBabbler : public CTestConnection {
public:
    CBabbler(CRealm& realm, u8 protocol, std::mt19937& random) {
        const struct {
            FileRecord record{1, FILE_HELLO, sizeof(FileHello)};
            FileHello hello{.programId = 0, .build = 0, .programFileId = 0};
        } fileHello;
        const MsgHello hello{.programId = 0, .build = 0, .wireHash = realm.wireHash, .key = {}};
        std::vector<u8> words;
        if (random() % 8 == 0)
            m_session = realm.Create(protocol);
        else if (protocol == CONNECT_PORTAL)
            Connect(realm, protocol, '<');
        else if (protocol == CONNECT_FILE)
            Connect(realm, protocol, fileHello);
        else
            Connect(realm, protocol, hello);
        for (u32 i = 0; i < 50; ++i) {
            for (u32 more = random() % 300; more; --more)
                words.push_back(static_cast<u8>(random() % 3 ? random() % 4 : random()));
            const bool isOver = IsSealed() ? !AskBytes(words) : m_session->Receive(words) == SESSION_END;
            if (isOver) return;
            words.clear();
        }
    }
};

}  // namespace

TEST(RealmHostile, NoBytesEndTheRealm) {
    CRealm realm;
    LoadSampleWorld(realm);
    std::mt19937 random(GetSetting("QZ_TEST_SEED", 1));
    for (u32 i = 0; i < 300; ++i)
        for (const u8 protocol : {CONNECT_GAME, CONNECT_AUTH, CONNECT_FILE, CONNECT_PORTAL})
            CBabbler(realm, protocol, random);
}

// Else its changes would be kept nowhere, and what it takes out of the storage would be in both places.
TEST(RealmHostile, WhoeverDeletesACharacterPlaysNoMore) {
    CRealm realm;
    LoadSampleWorld(realm);
    CTestPlayer anna(realm, ANNA, QUAY);
    CTestLogin login(realm, *anna->account);
    login.Ask(WithName(AuthCharacterPlay{}, &AuthCharacterPlay::name, BJARNE));
    AuthGameRequest request{};
    request.kind = NET_GAME_BY_MAP;
    login.Ask(request);  // so that the account's last game is another one
    EXPECT_TRUE(anna.IsPlaying());
    login.Ask(WithName(AuthCharacterDelete{}, &AuthCharacterDelete::name, ANNA));
    EXPECT_FALSE(anna.IsPlaying());
}
