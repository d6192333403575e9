/*
 * Fills a World from the *.txt files of a folder and answers lookups in it. Load first opens the
 * files and collects their sections, then hands each section to the reader for its kind, which
 * turns it into a row of books, items, maps, people and so on. Rows refer to each other and to
 * their sections by pointer, so the readers run in a fixed order and rows must stay where they are
 * once added. At the end Load derives the PvP items from the ordinary ones. The lookups are linear
 * searches that return the first match, or null if there is none; only GetSkill and GetBeginner
 * have something to fall back on.
 */
#include "Realm/Game/World.h"

#include <algorithm>

#include "Base/Log.h"
#include "Base/OsTime.h"
#include "Base/Path.h"
#include "Base/Str.h"
#include "Base/Time.h"
#include "Game/Char/CharConditionWire.h"
#include "Game/Item/ItemRarityWire.h"
#include "Platform/PlatFile.h"
#include "Realm/Game/Ground.h"
#include "Text/ConstEffectWire.h"
#include "Text/ConstLand.h"
#include "Text/ConstMission.h"

namespace {

// The pointer stays good while more rows are added, since a deque doesn't move its elements when
// it grows at the end. A vector here would break the pointers that rows hold to each other.
template <class Row, class Value, class Member>
const Row* FindRow(const std::deque<Row>& rows, const Value& value, Member member) {
    const auto found = std::ranges::find(rows, value, member);
    return found == rows.end() ? nullptr : &*found;
}

void ReadBook(World& world, const CSection& section) {
    Book& book = world.books.emplace_back();
    book.key = section.name;
    book.row = section.Number(u"Row", ITEM_BOOKS);
    // A missing Row reads as ITEM_BOOKS and is caught here as well. The loop below needs a valid
    // row, because the number of pages comes from the constant table and not from the section.
    if (book.row >= ITEM_BOOKS) return section.Complain(section.Text(u"Row"));
    for (u32 page = 1; page <= ConstItemGetBook(book.row).pages.size(); ++page) {
        char16_t key[16];
        StrPrintf(key, u"Page%u", page);
        book.pages.push_back(
            {section.Number(key), section.Number(key, 0, 1), section.Number(key, 0, 2), section.Number(key, 0, 3)});
    }
    book.complete = section.Number(u"Complete");
    book.mission = section.Number(u"Mission", MISSIONS);
}

// Each value falls back on its own, so a section may change a single one. Damage holds two
// numbers, the least and the most.
Weapon GetWeapon(const CSection& section, const Weapon& otherwise) {
    return {section.Number(u"Damage", otherwise.least), section.Number(u"Damage", otherwise.most, 1),
            section.Real(u"Reach", otherwise.reach), section.Real(u"Seconds", otherwise.seconds)};
}

void ReadItem(World& world, const CSection& section) {
    // Indexed by the position in the list of Rarity names below, so the two must keep the same
    // order. "Unique" is 4: it gives the flags for rare and unique, and the text
    // ITEM_TEXT_RARITY_FIRST + 4. "Enhanced" has a text of its own but no flag.
    constexpr u32 RARITY_FLAGS[ITEM_RARITIES] = {0, 0, ITEM_FLAG_UNCOMMON, ITEM_FLAG_RARE,
                                                 ITEM_FLAG_RARE | ITEM_FLAG_UNIQUE};
    ItemKind kind;
    kind.section = &section;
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
    // ITEM_EQUIP_SLOTS, one past the last slot, means that the item can't be worn. Load makes no
    // PvP copy of such an item.
    kind.slot = section.Number(u"Slot", ITEM_EQUIP_SLOTS);
    kind.value = section.Number(u"Value");
    kind.weapon = GetWeapon(section, {});
    kind.armor = section.Number(u"Armor");
    kind.cells = section.Number(u"Cells");
    kind.element = section.Number(u"Element", ITEM_ELEMENTS);
    kind.formula = section.Number(u"Formula", ITEM_FORMULAS);
    kind.color = section.Number(u"Color");
    kind.profession = section.Number(u"Profession");
    kind.fits = section.Number(u"Fits", ITEM_TYPES);
    kind.tool = section.Number(u"Tool", ITEM_TOOLS);
    kind.salvage = section.Item(u"Salvage");
    kind.book = section.GetBook(u"Book");
    kind.pages = section.Number(u"Pages");
    // Has to come before the item is added, or it would find itself. A number of 0 counts as
    // missing.
    if (!kind.number || world.FindItem(kind.number)) section.Complain(section.Text(u"Number"));
    world.items.push_back(kind);
}

Build ReadBuild(const CSection& section) {
    Build build{.primary = section.Number(u"Profession"), .secondary = section.Number(u"Profession", 0, 1)};
    // The section lists values only for attributes of the two professions, in the order of the
    // attribute table, so i advances only on a match. If attributes 0 and 1 belong to other
    // professions and 2 to the primary one, the first number goes to attribs[2].
    for (u32 i = 0, attrib = 0; attrib < CHAR_ATTRIBS; ++attrib)
        if (const u32 profession = ConstAttribGetData(attrib).profession;
            profession == build.primary || profession == build.secondary)
            build.attribs[attrib] = static_cast<u8>(section.Number(u"Attributes", 0, i++));
    for (u32 slot = 0; slot < CHAR_SKILL_HOTKEYS; ++slot)
        build.bar[slot] = section.Number(u"Skills", 0, slot);
    return build;
}

// "Place", "Place2" and so on.
void PlacePerson(World& world, const Person& person, const CSection& section) {
    // Stops at the first key that is missing: with Place and Place3 but no Place2, the third is
    // never read.
    for (u32 i = 1;; ++i) {
        char16_t key[32] = u"Place";
        if (i > 1) StrPrintf(key, u"Place%u", i);
        if (!*section.Text(key)) break;
        const auto map = std::ranges::find(world.maps, section.Number(key), &MapInfo::id);
        if (map == world.maps.end()) return section.Complain(section.Text(key));
        // The values of a place are the map, the angle, a point and then any further points of the
        // route, two numbers each. So 7, 90, 10, 20, 30, 40 means map 7, angle 90, the point (10,
        // 20) and one more at (30, 40).
        Spawn& spawn = map->spawns.emplace_back(
            Spawn{&person, {section.Point(key, 2)}, section.Angle(key, 1), section.Number(u"Awaited") != 0});
        for (u32 index = 4; *section.Text(key, index); index += 2)
            spawn.route.push_back(section.Point(key, index));
    }
}

void ReadPerson(World& world, const CSection& section) {
    // Asked before the new row exists, as otherwise each person would count as a duplicate of
    // itself. A fault is only reported here, and the person is added all the same.
    if (const u32 number = section.Number(u"Number"); !number || world.FindPerson(number))
        section.Complain(section.Text(u"Number"));
    // Filled in place rather than copied in at the end, because PlacePerson stores this very
    // address in the spawns of the maps.
    Person& person = world.people.emplace_back();
    person.section = &section;
    person.key = section.name;
    person.number = section.Number(u"Number");
    person.name = section.Number(u"Name");
    person.greeting = section.Number(u"Greeting");
    person.role = section.Text(u"Role");
    person.modelFileId = section.Number(u"Model");
    person.size = section.Number(u"Size", 100);
    person.appearance = section.Number(u"Appearance");
    person.suit = section.Number(u"Suit");
    person.color = section.Number(u"Suit", 0, 1);
    person.level = section.Number(u"Level", 1);
    person.health = section.Number(u"Health");
    person.speed = section.Real(u"Speed");
    person.build = ReadBuild(section);
    person.held = section.Item(u"Holds");
    // What the person holds sets the values, and its own keys override them one by one: with only
    // Seconds given, damage and reach remain those of the held item. With nothing held, the
    // defaults of Weapon apply.
    person.weapon = GetWeapon(section, person.held ? person.held->weapon : Weapon{});
    person.hero = section.Number(u"Hero");
    person.plainName = section.Text(u"PlainName");
    person.isFierce = section.Number(u"Fierce");
    person.goods = section.Stacks(u"Goods");
    person.wanted = section.GetStack(u"Wants");
    PlacePerson(world, person, section);
}

void ReadMap(World& world, const CSection& section) {
    MapInfo& map = world.maps.emplace_back();
    map.section = &section;
    map.id = section.Number(u"Number");
    map.land = section.Number(u"Land");
    if (map.land >= LANDS) section.Complain(section.Text(u"Land"));
    map.isOutpost = section.Number(u"Outpost");
    map.start = section.GetSpot(u"Start");
    // Set only if the key is there, since any point, even (0, 0), could be a real exit. Beyond
    // needs no such test: without a third number its radius is 0, and IsExit then ignores it.
    if (*section.Text(u"Exit")) map.exit = section.Point(u"Exit");
    map.beyond = section.Point(u"Beyond");
    map.beyondRadius = section.Real(u"Beyond", 0, 2);
    map.nextMap = section.Number(u"Next", MISSIONS);
    map.entrance = section.GetSpot(u"Entrance");
    map.onWorldMap = section.Point(u"OnWorldMap");
    map.chest = section.Point(u"Chest");
    // The first two numbers of Chest are its place, so the treasure starts at index 2.
    map.treasure = section.GetStack(u"Chest", 2);
}

void ReadQuest(World& world, const CSection& section) {
    world.quests.push_back({.number = section.Number(u"Number"),
                            .texts = section.Number(u"Texts"),
                            .giver = section.Somebody(u"Giver"),
                            .receiver = section.Somebody(u"Receiver"),
                            .after = section.Number(u"After"),
                            .solved = section.Number(u"Solved", MISSIONS),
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
    Quest& quest = world.quests.back();
    // A quest without a receiver of its own ends with the one who gave it.
    if (!quest.receiver) quest.receiver = quest.giver;
}

void ReadContest(World& world, const CSection& section) {
    // Takes four numbers from the key. The fourth goes into the fifth field of the time
    // description, and the fields without a number are 0.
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
                          .every = section.Number(u"Every"),
                          .parties = {}};
    // One kind of section serves two purposes. With a Number it is a tournament and its parties
    // are collected there; without one, each party becomes an entry of the last ladder. Unlike
    // places, parties count from 0, but here too the first missing key ends the list.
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
        // The name and one number come first, then as many members as there are, up to the first
        // empty text.
        LadderEntry& entry = world.lastLadder.emplace_back(LadderEntry{section.Text(key), number(1), {}});
        for (u32 index = 2; *section.Text(key, index); ++index)
            entry.members.push_back(section.Text(key, index));
    }
    // Added only now because push_back copies it, and the parties have to be complete by then.
    if (tournament.number) world.tournaments.push_back(tournament);
}

void ReadSkill(World& world, const CSection& section) {
    // The position of a key is the number of its deed, so this list has to follow the order of the
    // deeds, and a new deed needs its key at the same place.
    constexpr CSection::Key KEYS[DEEDS] = {u"Friends", u"Foes",   u"Ring",   u"Strike", u"Hurt",  u"Heal",   u"Energy",
                                           u"Drain",   u"Fell",   u"Break",  u"Raise",  u"Lasts", u"Speed",  u"Takes",
                                           u"Deals",   u"Evades", u"Misses", u"Rate",   u"Warms", u"Stings", u"Thorns",
                                           u"Hastens", u"Calm",   u"Firm",   u"Sure",   u"Taunts"};
    SkillKind& kind = world.skills.emplace_back();
    kind.skill = section.Number(u"Skill");
    // A fixed number is stored with 0 as its second value. For a placeholder the first value is
    // only the sign, and the second is its digit less 6: "12" gives {12, 0}, "%7%" gives {1, 1}
    // and "-%8%" gives {-1, 2}. A plain "-5" has no percent sign after the minus and is read as a
    // number. A missing key leaves the deed at its default.
    for (u32 deed = 0; deed < DEEDS; ++deed) {  // "12", "%7%" or "-%7%"
        const char16_t* const text = section.Text(KEYS[deed]);
        const bool isBelow0 = *text == u'-';
        if (text[isBelow0] == u'%')
            kind.deeds[deed] = {isBelow0 ? -1.0f : 1.0f, u32{text[isBelow0 + 1]} - u'6'};
        else if (*text)
            kind.deeds[deed] = {section.Real(KEYS[deed]), 0};
    }
    for (const auto& [key, condition] : {std::pair{u"Only", &kind.only}, {u"Twice", &kind.twice}})
        *condition = section.Choice(key, {u"", u"Moving", u"Slow", u"Burning", u"Weak"});
    // Runs parallel to the names in the Choice below: "Ward" is at 2 in both. A new effect has to
    // go into both lists at the same position. The empty name at 0 stands for no effect.
    constexpr u32 SHOWN[] = {0,
                             EFFECT_HEALING,
                             EFFECT_WARD,
                             EFFECT_CURSE,
                             EFFECT_SHOCK,
                             EFFECT_LIGHTNING,
                             EFFECT_FLAMES,
                             EFFECT_FROST,
                             EFFECT_RING_OF_LIGHT,
                             EFFECT_RING_OF_FIRE,
                             EFFECT_SNARE};
    kind.effect = SHOWN[section.Choice(u"Shows", {u"", u"Healing", u"Ward", u"Curse", u"Shock", u"Lightning", u"Flames",
                                                  u"Frost", u"Light", u"Fire", u"Snare"})];
    kind.becomes = section.Somebody(u"Becomes");
    kind.aura = section.Choice(u"Aura", {u"", u"Ward", u"Burning", u"Curse"});
    constexpr u32 WEAKENED = CHAR_CONDITION_WEAKENED, CURSED = CHAR_CONDITION_CURSED;
    // Parallel to the names below as well. The later ones combine two conditions: "Bleeding", at
    // 4, leaves weakened and bleeding together, and "Drain" leaves cursed and drained.
    constexpr u32 LEFT[] = {0,
                            CHAR_CONDITION_WARDED,
                            WEAKENED,
                            CURSED,
                            WEAKENED | CHAR_CONDITION_BLEEDING,
                            WEAKENED | CHAR_CONDITION_POISONED,
                            CURSED | CHAR_CONDITION_DRAINED};
    kind.conditions =
        LEFT[section.Choice(u"Leaves", {u"", u"Ward", u"Weakness", u"Curse", u"Bleeding", u"Poison", u"Drain"})];
}

void ReadOutfit(World& world, const CSection& section) {
    // Assigned as a whole, so if there are several sections the last one decides the outfit, with
    // a fresh list of skills. Beginners from all of them add up.
    world.outfit = {
        section.Number(u"Gold"), section.Stacks(u"Bags"), section.Stacks(u"Carried"), section.Stacks(u"Armor"), {}};
    for (u32 i = 0; *section.Text(u"Skills", i); ++i)
        world.outfit.skills.push_back(section.Number(u"Skills", 0, i));
    for (u32 i = 0; const Person* const beginner = section.Somebody(u"Beginners", i); ++i)
        world.beginners.push_back(beginner);
}

}  // namespace

// The reach widens both circles, for one who needs some distance from the exit: with a reach of
// 70, points less than 330 units from it count. The test of beyondRadius matters, as a map without
// that circle would otherwise have an exit of the size of the reach around its unset point.
bool MapInfo::IsExit(Coord2f point, f32 reach) const {
    constexpr f32 RADIUS = 260;
    return (exit && GetDistance(point, *exit) < RADIUS + reach) ||
           (beyondRadius && GetDistance(point, beyond) < beyondRadius + reach);
}

// Makes an empty section that is there before anything is loaded. Its file has no name, so
// GetSections finds it under no kind and no reader gets it.
World::World() {
    File& file = m_files.emplace_back(File{u"", ProfileCreate(), {}});
    blank = &file.sections.emplace_back(*this, file.profile, u"");
}

World::~World() {
    // The sections use these profiles without owning them, so they stay open for as long as the
    // World lives.
    for (const File& file : m_files)
        HandleClose(file.profile);
}

bool World::Load(const char16_t* folder) {
    std::vector<PlatFoundFile> found;
    // Loading goes on after this, but without files each kind lacks its sections, which sets
    // hasFaults and makes Load return false.
    if (!PlatFileFind(folder, u"*.txt", &found)) LogMsg(LOG_ERROR, "'%s' can't be opened", folder);
    for (const PlatFoundFile& text : found) {
        char16_t path[PATH_CHARS];
        PathJoin(path, folder, text.name.c_str(), PATH_CHARS);
        File& file = m_files.emplace_back(File{text.name, ProfileCreate(), {}});
        ProfileAddFile(file.profile, path);
        const HProfSectionEnum sections = ProfileSectionEnumCreate(file.profile);
        while (const char16_t* const name = ProfileSectionEnumNext(sections))
            file.sections.emplace_back(*this, file.profile, name);
        HandleClose(sections);
    }
    // The order matters. PlacePerson looks for maps that are already there, so Maps come before
    // People. Likewise items name books, people hold items, and quests, skills and the outfit name
    // people or items.
    constexpr struct {
        const char16_t* kind;
        void (*read)(World&, const CSection&);
    } READERS[] = {{u"Books", ReadBook},   {u"Items", ReadItem},       {u"Maps", ReadMap},      {u"People", ReadPerson},
                   {u"Quests", ReadQuest}, {u"Contests", ReadContest}, {u"Outfit", ReadOutfit}, {u"Skills", ReadSkill}};
    for (const auto& [kind, read] : READERS) {
        const std::vector<const CSection*> sections = GetSections(kind);
        if (sections.empty()) LogMsg(LOG_ERROR, "'%s' has no %s.txt", folder, kind);
        hasFaults |= sections.empty();
        for (const CSection* const section : sections)
            read(*this, *section);
    }
    coins = FindRow(items, ITEM_TYPE_COINS, &ItemKind::type);
    // Each item that can be worn gets a second form for PvP: without value, salvage or formula, of
    // the lowest rarity, and with no flag of the original but the one for two hands. The copies go
    // into a deque of their own, which leaves the loop over items undisturbed.
    for (const ItemKind& kind : items) {
        constexpr u32 FIRST_NUMBER = 1000;
        if (kind.slot == ITEM_EQUIP_SLOTS) continue;
        ItemKind& pvp = pvpItems.emplace_back(kind);
        // Item 25 becomes 1025. FindItem searches the ordinary items first, so one of those with
        // the number 1025 would hide this copy.
        pvp.number += FIRST_NUMBER;
        pvp.flags = (kind.flags & ITEM_FLAG_TWO_HANDED) | ITEM_FLAG_PVP | ITEM_FLAG_BOUND;
        pvp.rarity = ITEM_TEXT_RARITY_FIRST;
        pvp.value = 0;
        pvp.formula = ITEM_FORMULAS;
        pvp.salvage = nullptr;
    }
    // GetBeginner relies on there being at least one beginner.
    return !hasFaults && coins && !beginners.empty();
}

std::vector<const CSection*> World::GetSections(std::u16string_view kind) const {
    std::vector<const CSection*> sections;
    for (const File& file : m_files)
        if (file.name.starts_with(kind))
            for (const CSection& section : file.sections)
                sections.push_back(&section);
    return sections;
}

const Person& World::GetBeginner(u32 profession) const {
    const auto isOf = [=](const Person* person) { return person->build.primary == profession; };
    const auto own = std::ranges::find_if(beginners, isOf);
    // A profession without a beginner of its own gets the first one listed.
    return own == beginners.end() ? *beginners.front() : **own;
}
const SkillKind& World::GetSkill(u32 skill) const {
    // Static, so that the reference stays valid after the return. Callers needn't test for a skill
    // that has no section.
    static const SkillKind s_none;
    const SkillKind* const kind = FindRow(skills, skill, &SkillKind::skill);
    return kind ? *kind : s_none;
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
    // The constant table and the items have no number in common here, so they are matched by the
    // name's text.
    return FindRow(pvpItems, ConstItemPvpGetItem(pvpItem).name, &ItemKind::name);
}
const ItemKind* World::FindPvpItem(const ItemKind& like) const {
    // Works because a PvP copy keeps the key of the item it was made from.
    return FindRow(pvpItems, like.key, &ItemKind::key);
}
const ItemKind* World::FindMaterial(u32 element) const {
    // Items that name no element carry ITEM_ELEMENTS, so a real element finds only an item that
    // names it.
    return FindRow(items, element, &ItemKind::element);
}
const Person* World::FindPerson(std::u16string_view key) const {
    return FindRow(people, key, &Person::key);
}
const Person* World::FindPerson(u32 number) const {
    return FindRow(people, number, &Person::number);
}
const Person* World::FindHero(u32 hero) const {
    // Whoever isn't a hero has 0 here, so a search for 0 would return the first ordinary person.
    return hero ? FindRow(people, hero, &Person::hero) : nullptr;
}
const MapInfo* World::FindMap(u32 mapId) const {
    return FindRow(maps, mapId, &MapInfo::id);
}
const Quest* World::FindQuest(u32 number) const {
    return FindRow(quests, number, &Quest::number);
}
