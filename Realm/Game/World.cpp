#include "Realm/Game/World.h"

#include <algorithm>

#include "Base/Log.h"
#include "Base/Math.h"
#include "Base/OsTime.h"
#include "Base/Path.h"
#include "Base/Profile.h"
#include "Base/Str.h"
#include "Base/Time.h"
#include "Game/Item/ItemRarityWire.h"

namespace {

template <class Row, class Value, class Member>
const Row* FindRow(const std::deque<Row>& rows, const Value& value, Member member) {
    const auto found = std::ranges::find(rows, value, member);
    return found == rows.end() ? nullptr : &*found;
}

// One section of a file.
class CSection {
public:
    using Key = const char16_t*;

    CSection(HProfile profile, const char16_t* section, const World& world, bool* isOk)
        : name(section), m_profile(profile), m_world(world), m_isOk(isOk) {}

    const char16_t* Text(Key key, u32 index = 0) const { return ProfileGetString(m_profile, name, key, u"", index); }
    u32 Number(Key key, u32 otherwise = 0, u32 index = 0) const {
        return ProfileGetUnsigned(m_profile, name, key, otherwise, index);
    }
    f32 Real(Key key, f32 otherwise = 0, u32 index = 0) const {
        return ProfileGetFloat(m_profile, name, key, otherwise, index);
    }
    Coord2f Point(Key key, u32 index = 0) const { return {Real(key, 0, index), Real(key, 0, index + 1)}; }
    f32 Angle(Key key, u32 index) const { return Real(key, 0, index) * MATH_PI / 180; }
    Spot GetSpot(Key key) const { return {Point(key), Angle(key, 2)}; }
    Weapon GetWeapon(const Weapon& otherwise) const {
        return {Number(u"Damage", otherwise.least), Number(u"Damage", otherwise.most, 1),
                Real(u"Reach", otherwise.reach), Real(u"Seconds", otherwise.seconds)};
    }
    // The number of a word in a list; 0 without one.
    u32 Choice(Key key, std::initializer_list<std::u16string_view> words) const {
        const auto found = std::ranges::find(words, Text(key));
        if (found == words.end()) Complain(Text(key));
        return found == words.end() ? 0 : static_cast<u32>(found - words.begin());
    }
    const Book* GetBook(Key key) const { return Check(m_world.FindBook(Text(key)), Text(key)); }
    const ItemKind* Item(Key key) const { return Check(m_world.FindItem(Text(key)), Text(key)); }
    const Person* Somebody(Key key) const { return Check(m_world.FindPerson(Text(key)), Text(key)); }
    Stack GetStack(Key key, u32 index = 0) const {  // "Iron" or "Iron x 5"
        const std::u16string text = Text(key, index);
        const std::size_t times = text.find(u" x ");
        return {Check(m_world.FindItem(text.substr(0, times)), text.c_str()),
                times == text.npos ? 1 : StrToUnsigned(&text[times + 3], nullptr, 10)};
    }
    std::vector<Stack> Stacks(Key key) const {
        std::vector<Stack> stacks;
        for (u32 i = 0; *Text(key, i); ++i)
            stacks.push_back(GetStack(key, i));
        return stacks;
    }
    void Complain(const char16_t* word) const {
        LogMsg(LOG_ERROR, "The world's [%s] can't have '%s'", name, word);
        *m_isOk = false;
    }

    const char16_t* const name;

private:
    template <class Row>
    const Row* Check(const Row* row, const char16_t* word) const {
        if (!row && *word) Complain(word);
        return row;
    }

    HProfile m_profile;
    const World& m_world;
    bool* m_isOk;
};

void ReadBook(World& world, const CSection& section) {
    Book& book = world.books.emplace_back();
    book.key = section.name;
    book.row = section.Number(u"Row", ITEM_BOOKS);
    if (book.row >= ITEM_BOOKS) return section.Complain(section.Text(u"Row"));
    for (u32 page = 1; page <= ConstItemGetBook(book.row).pages.size(); ++page) {
        char16_t key[16];
        StrPrintf(key, u"Page%u", page);
        book.pages.push_back(
            {section.Number(key), section.Number(key, 0, 1), section.Number(key, 0, 2), section.Number(key, 0, 3)});
    }
}

void ReadItem(World& world, const CSection& section) {
    constexpr u32 RARITY_FLAGS[ITEM_RARITIES] = {0, 0, ITEM_FLAG_UNCOMMON, ITEM_FLAG_RARE,
                                                 ITEM_FLAG_RARE | ITEM_FLAG_UNIQUE};
    ItemKind kind;
    kind.key = section.name;
    kind.number = section.Number(u"Number");
    kind.name = section.Number(u"Name");
    kind.description = section.Number(u"Description");
    const u32 rarity = section.Choice(u"Rarity", {u"", u"Enhanced", u"Uncommon", u"Rare", u"Unique"});
    kind.rarity = ITEM_TEXT_RARITY_FIRST + rarity;
    kind.fileId = section.Number(u"File");
    kind.suit = section.Number(u"Suit");
    kind.type = section.Number(u"Type");
    kind.flags = section.Number(u"Flags") | RARITY_FLAGS[rarity];
    kind.slot = section.Number(u"Slot", ITEM_EQUIP_SLOTS);
    kind.value = section.Number(u"Value");
    kind.weapon = section.GetWeapon({});
    kind.armor = section.Number(u"Armor");
    kind.cells = section.Number(u"Cells");
    kind.element = section.Number(u"Element", ITEM_ELEMENTS);
    kind.formula = section.Number(u"Formula", ITEM_FORMULAS);
    kind.color = section.Number(u"Color");
    kind.profession = section.Number(u"Profession");
    kind.fits = section.Number(u"Fits", ITEM_TYPES);
    kind.salvage = section.Item(u"Salvage");
    kind.book = section.GetBook(u"Book");
    kind.pages = section.Number(u"Pages");
    if (!kind.number || world.FindItem(kind.number)) section.Complain(section.Text(u"Number"));
    world.items.push_back(kind);
}

Build ReadBuild(const CSection& section) {
    Build build{.primary = section.Number(u"Profession")};
    for (u32 i = 0, attrib = 0; attrib < CHAR_ATTRIBS; ++attrib)
        if (ConstAttribGetData(attrib).profession == build.primary)
            build.attribs[attrib] = static_cast<u8>(section.Number(u"Attributes", 0, i++));
    for (u32 slot = 0; slot < CHAR_SKILL_HOTKEYS; ++slot)
        build.bar[slot] = section.Number(u"Skills", 0, slot);
    return build;
}

void ReadPerson(World& world, const CSection& section) {
    Person person;
    person.key = section.name;
    person.number = section.Number(u"Number");
    person.name = section.Number(u"Name");
    person.greeting = section.Number(u"Greeting");
    person.role = static_cast<Role>(section.Choice(
        u"Role", {u"", u"Merchant", u"Trader", u"Crafter", u"Collector", u"Trainer", u"Storage", u"Registrar", u"Envoy",
                  u"Stylist", u"Guide", u"Henchman", u"Hero", u"Foe", u"Herald"}));
    person.modelFileId = section.Number(u"Model");
    person.appearance = section.Number(u"Appearance");
    person.suit = section.Number(u"Suit");
    person.color = section.Number(u"Suit", 0, 1);
    person.level = section.Number(u"Level", 1);
    person.health = section.Number(u"Health");
    person.speed = section.Real(u"Speed");
    person.build = ReadBuild(section);
    person.held = section.Item(u"Holds");
    person.weapon = section.GetWeapon(person.held ? person.held->weapon : Weapon{});
    person.hero = section.Number(u"Hero");
    person.plainName = section.Text(u"PlainName");
    person.isFierce = section.Number(u"Fierce");
    person.goods = section.Stacks(u"Goods");
    person.wanted = section.GetStack(u"Wants");
    if (!person.number || world.FindPerson(person.number)) section.Complain(section.Text(u"Number"));
    world.people.push_back(person);
}

void ReadMap(World& world, const CSection& section) {
    MapInfo& map = world.maps.emplace_back();
    map.id = section.Number(u"Number");
    map.isOutpost = section.Number(u"Outpost");
    map.start = section.GetSpot(u"Start");
    map.exit = section.Point(u"Exit");
    map.nextMap = section.Number(u"Exit", 0, 2);
    map.entrance = section.GetSpot(u"Entrance");
    map.onWorldMap = section.Point(u"OnWorldMap");
    map.chest = section.Point(u"Chest");
    map.treasure = section.GetStack(u"Chest", 2);
    for (u32 i = 0;; ++i) {
        char16_t key[32];
        StrPrintf(key, u"Person%u", i);
        if (!*section.Text(key)) break;
        Spawn& spawn =
            map.spawns.emplace_back(Spawn{section.Somebody(key), {section.Point(key, 2)}, section.Angle(key, 1)});
        for (u32 index = 4; *section.Text(key, index); index += 2)
            spawn.route.push_back(section.Point(key, index));
    }
}

void ReadQuest(World& world, const CSection& section) {
    world.quests.push_back({.number = section.Number(u"Number"),
                            .texts = section.Number(u"Texts"),
                            .giver = section.Somebody(u"Giver"),
                            .talkTo = section.Somebody(u"TalkTo"),
                            .fetch = section.Item(u"Fetch"),
                            .defeat = section.Somebody(u"Defeat"),
                            .count = section.Number(u"Count", 1),
                            .mapId = section.Number(u"Map"),
                            .marker = section.Point(u"Marker"),
                            .experience = section.Number(u"Experience"),
                            .gold = section.Number(u"Gold"),
                            .reward = section.GetStack(u"Reward"),
                            .credits = section.Number(u"Credits")});
}

void ReadContest(World& world, const CSection& section) {
    const auto time = [&](CSection::Key key) {
        const auto part = [&](u32 index) { return section.Number(key, 0, index); };
        return TimeFileTimeToSeconds(OsTimeFromDesc({part(0), part(1), part(2), 0, part(3), 0, 0}));
    };
    Tournament tournament{.number = section.Number(u"Number"),
                          .type = section.Number(u"Type"),
                          .texts = section.Number(u"Texts"),
                          .start = time(u"Start"),
                          .end = time(u"End"),
                          .rounds = section.Number(u"Rounds", 1),
                          .teamSize = section.Number(u"Teams"),
                          .minutes = section.Number(u"Teams", 0, 1),
                          .tickets = section.Number(u"Tickets"),
                          .parties = {}};
    for (u32 i = 0;; ++i) {
        char16_t key[32];
        StrPrintf(key, u"Party%u", i);
        if (!*section.Text(key)) break;
        const auto number = [&](u32 index) { return section.Number(key, 0, index); };
        if (tournament.number) {
            tournament.parties.push_back({section.Text(key), section.Text(key, 1), static_cast<i32>(number(2)),
                                          number(3), number(4), number(5), number(6), number(7)});
            continue;
        }
        LadderEntry& entry = world.lastLadder.emplace_back(LadderEntry{section.Text(key), number(1), {}});
        for (u32 index = 2; *section.Text(key, index); ++index)
            entry.members.push_back(section.Text(key, index));
    }
    if (tournament.number) world.tournaments.push_back(tournament);
}

void ReadOutfit(World& world, const CSection& section) {
    world.outfit = {
        section.Number(u"Gold"), section.Stacks(u"Bags"), section.Stacks(u"Carried"), section.Stacks(u"Armor"), {}};
    for (u32 i = 0; *section.Text(u"Skills", i); ++i)
        world.outfit.skills.push_back(section.Number(u"Skills", 0, i));
    world.beginners[0] = section.Somebody(u"Mender");
    world.beginners[1] = section.Somebody(u"Others");
}

}  // namespace

bool World::Load(const char16_t* folder) {
    constexpr struct {
        const char16_t* name;
        void (*read)(World&, const CSection&);
    } FILES[] = {{u"Books.txt", ReadBook},   {u"Items.txt", ReadItem},   {u"People.txt", ReadPerson},
                 {u"Maps.txt", ReadMap},     {u"Quests.txt", ReadQuest}, {u"Contests.txt", ReadContest},
                 {u"Outfit.txt", ReadOutfit}};
    bool isOk = true;
    for (const auto& file : FILES) {
        char16_t path[PATH_CHARS];
        PathJoin(path, folder, file.name, PATH_CHARS);
        const HProfile profile = ProfileCreate();
        if (!ProfileAddFile(profile, path)) {
            LogMsg(LOG_ERROR, "'%s' can't be opened", path);
            isOk = false;
        }
        const HProfSectionEnum sections = ProfileSectionEnumCreate(profile);
        while (const char16_t* const name = ProfileSectionEnumNext(sections))
            file.read(*this, CSection(profile, name, *this, &isOk));
        HandleClose(sections);
        HandleClose(profile);
    }
    coins = FindRow(items, ITEM_TYPE_COINS, &ItemKind::type);
    for (const ItemKind& kind : items) {
        constexpr u32 FIRST_NUMBER = 1000;
        if (kind.slot == ITEM_EQUIP_SLOTS) continue;
        ItemKind& pvp = pvpItems.emplace_back(kind);
        pvp.number += FIRST_NUMBER;
        pvp.flags = (kind.flags & ITEM_FLAG_TWO_HANDED) | ITEM_FLAG_PVP | ITEM_FLAG_BOUND;
        pvp.rarity = ITEM_TEXT_RARITY_FIRST;
        pvp.value = 0;
        pvp.formula = ITEM_FORMULAS;
        pvp.salvage = nullptr;
    }
    return isOk && coins && beginners[0] && beginners[1];
}

const Book* World::FindBook(std::u16string_view key) const {
    return FindRow(books, key, &Book::key);
}
const ItemKind* World::FindItem(std::u16string_view key) const {
    return FindRow(items, key, &ItemKind::key);
}
const ItemKind* World::FindItem(u32 number) const {
    const ItemKind* const item = FindRow(items, number, &ItemKind::number);
    return item ? item : FindRow(pvpItems, number, &ItemKind::number);
}
const ItemKind* World::FindPvpItem(u32 pvpItem) const {
    return FindRow(pvpItems, ConstItemPvpGetItem(pvpItem).name, &ItemKind::name);
}
const ItemKind* World::FindMaterial(u32 element) const {
    return FindRow(items, element, &ItemKind::element);
}
const Person* World::FindPerson(std::u16string_view key) const {
    return FindRow(people, key, &Person::key);
}
const Person* World::FindPerson(u32 number) const {
    return FindRow(people, number, &Person::number);
}
const Person* World::FindHero(u32 hero) const {
    return hero ? FindRow(people, hero, &Person::hero) : nullptr;
}
const MapInfo* World::FindMap(u32 mapId) const {
    return FindRow(maps, mapId, &MapInfo::id);
}
const Quest* World::FindQuest(u32 number) const {
    return FindRow(quests, number, &Quest::number);
}
