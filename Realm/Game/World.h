#pragma once
#include <deque>
#include <optional>

#include "Game/Char/CharConstWire.h"
#include "Game/Item/ItemConstWire.h"
#include "Realm/Game/Section.h"
#include "Text/ConstItem.h"
#include "Text/ConstSkill.h"

// What the files of Content/World say: the things, people, quests and maps that there are. Each file explains its
// keys. Texts are string ids, distances are units of the map. Nothing here changes while the realm runs.
//
// A module adds people and things in files of its own. PeopleMarket.txt puts one more on the quay:
//
//   [Engraver]
//   Number = 401                       ; that nobody else has, nor has had. Upgrades stay below 512, things below 1000
//   Name = 61990                       ; a string of Content/Text/en
//   Greeting = 61991
//   Role = Engraver                    ; what he does for players: see Services.h and Talk.h
//   Appearance = 0x02510441
//   Suit = 0, 5
//   Place = 2, 90, 2900, 1500          ; map, angle, x and y
//
// Files of a new kind need no more than a name: for (const CSection* s : world.GetSections(u"Missions")) ...

constexpr u32 ITEM_TYPE_COINS = 20;

struct Weapon {
    u32 least = 2, most = 4;  // damage
    f32 reach = 70;
    f32 seconds = 1.4f;  // for one attack
};

struct Book {
    std::u16string key;
    u32 row = 0;  // of the constant table
    struct Page {
        u32 title = 0, titleMissing = 0, body = 0, note = 0;  // 0: none
    };
    std::vector<Page> pages;
    u32 complete = 0;  // what is said when the last page is in it; 0: nothing
    u32 mission = 0;   // the map that it tells of, and leads to
};

struct ItemKind {
    const CSection* section = nullptr;
    std::u16string key;
    u32 number = 0;  // by which it is kept, and known to clients
    u32 name = 0, description = 0;
    u32 rarity = 0;  // the text that gives the name its colour
    u32 fileId = 0;  // 0: a piece of armour, whose look depends on the profession
    u32 suit = 0;
    u32 type = 0, flags = 0;  // EItemType, EItemFlag
    u32 slot = ITEM_EQUIP_SLOTS;
    u32 value = 0;
    Weapon weapon;
    u32 armor = 0;
    u32 cells = 0;  // of a bag
    u32 element = ITEM_ELEMENTS;
    u32 formula = ITEM_FORMULAS;
    u32 color = 0;          // of a dye
    u32 profession = 0;     // whose armour an upgrade fits
    u32 fits = ITEM_TYPES;  // an upgrade: items of this type
    u32 tool = ITEM_TOOLS;  // what it does to another thing
    const ItemKind* salvage = nullptr;
    const Book* book = nullptr;
    u32 pages = 0;  // of the book that are in it at first; bit n: page n + 1
};
struct Stack {
    const ItemKind* kind = nullptr;
    u32 quantity = 1;
};

// Professions, attributes and skill bar.
struct Build {
    u32 primary = 0, secondary = 0;
    u8 attribs[CHAR_ATTRIBS] = {};
    u32 bar[CHAR_SKILL_HOTKEYS] = {};
};

// What a skill does, in the order of the keys of Skills.txt, which explains them.
enum EDeed : u32 {
    DEED_FRIENDS,
    DEED_FOES,
    DEED_RING,
    DEED_STRIKE,
    DEED_HURT,
    DEED_HEAL,
    DEED_ENERGY,
    DEED_DRAIN,
    DEED_FELL,
    DEED_BREAK,
    DEED_RAISE,
    DEED_LASTS,
    DEED_SPEED,  // from here on as long as it lasts
    DEED_TAKES,
    DEED_DEALS,
    DEED_EVADES,
    DEED_MISSES,
    DEED_RATE,
    DEED_WARMS,
    DEED_STINGS,
    DEED_THORNS,
    DEED_HASTENS,
    DEED_CALM,
    DEED_FIRM,
    DEED_SURE,
    DEED_TAUNTS,
    DEEDS,
};
enum ECondition : u32 { CONDITION_NONE, CONDITION_MOVING, CONDITION_SLOW, CONDITION_BURNING, CONDITION_WEAK };
struct Person;
struct SkillKind {
    struct Amount {
        f32 number = 1;
        u32 value = 0;  // 1 to 3: times this number of the skill's description
    };
    u32 skill = 0;
    std::optional<Amount> deeds[DEEDS];
    u32 only = 0, twice = 0;   // ECondition
    u32 effect = 0, aura = 0;  // EConstEffect, EConstAura; 0: none
    u32 conditions = 0;        // that it leaves, as bits of ECharCondition
    const Person* becomes = nullptr;
};

struct Person {
    struct Worn {
        u32 fileId, color;
    };
    bool IsMember() const { return hero || role == u"Henchman"; }  // of the party that it is with
    bool TakesOrders() const { return hero || role == u"Pet" || role == u"HeroPet"; }

    const CSection* section = nullptr;  // of a player's other character: World::blank
    std::u16string key;
    u32 number = 0;              // of its class
    u32 name = 0, greeting = 0;  // without a name: see plainName
    std::u16string role;         // a service, or something else that code asks for
    u32 modelFileId = 0;         // of a beast
    u32 size = 100;              // in percent
    u32 appearance = 0;          // of a human
    u32 suit = 0, color = 0;
    std::vector<Worn> worn;  // in place of the suit
    u32 level = 1, health = 0;
    f32 speed = 0;
    Build build;
    const ItemKind* held = nullptr;
    Weapon weapon;
    u32 hero = 0;
    std::u16string plainName;  // in the party
    bool isFierce = false;     // attacks who comes near
    std::vector<Stack> goods;  // that it offers, or leaves when it dies
    Stack wanted;              // by a collector, for each of his goods
};

struct Spawn {
    const Person* person;
    std::vector<Coord2f> route;  // where it stands; with more than one point it goes round
    f32 facing;
    bool isAwaited;  // it comes only when it is called, and once
};
struct MapInfo {
    bool IsExit(Coord2f point, f32 reach = 0) const;  // or so near to one

    const CSection* section = nullptr;
    u32 id = 0;
    u32 land = 0;
    bool isOutpost = false;
    Spot start;
    std::optional<Coord2f> exit;  // who comes near it goes to the next map,
    Coord2f beyond;               // and who gets this near to there by other ways
    f32 beyondRadius = 0;
    u32 nextMap = 0;     // to which one returns from here, too; MISSIONS: there is none
    Spot entrance;       // and who comes from there stands here
    Coord2f onWorldMap;  // where its origin lies there
    std::vector<Spawn> spawns;
    Coord2f chest;
    Stack treasure;  // none: there is no chest
};

struct Quest {
    u32 number = 0;
    u32 texts = 0;  // name, description, task, task when it is done, thanks
    const Person* giver = nullptr;
    const Person* receiver = nullptr;  // who rewards it
    u32 after = 0;                     // the number of the one that has to be rewarded first
    u32 solved = 0;                    // the map of the mission that changes its answers; MISSIONS: none
    const Person* talkTo = nullptr;    // one of these three says what is to be done
    const ItemKind* fetch = nullptr;
    const Person* defeat = nullptr;
    u32 count = 1;
    u32 mapId = 0;
    Coord2f marker;  // 0, 0: none
    u32 experience = 0, gold = 0;
    Stack reward;
    u32 credits = 0;  // the campaign that ends with it
};

struct LadderEntry {
    std::u16string name;
    u32 rating = 0;
    std::vector<std::u16string> members;
};

// A tournament that has been fought out, or the plan of one that opens again and again.
struct Tournament {
    struct Party {
        std::u16string name = {}, tag = {};
        i32 opponent = 0;  // of its last match
        u32 won = 0, lost = 0, drawn = 0, points = 0;
        u32 status = 0;
        bool isStillIn = false;
    };
    u32 number = 0;
    u32 type = 0;            // 1: of guilds
    u32 texts = 0;           // name and description
    u32 start = 0, end = 0;  // in TimeGetSeconds
    u32 rounds = 1;
    u32 teamSize = 0, minutes = 0;  // of a match
    u32 tickets = 0;
    u32 every = 0;               // so many minutes; 0: it is over
    std::vector<Party> parties;  // the winner first
};

// What a character has when it comes into the world.
struct Outfit {
    u32 gold = 0;
    std::vector<Stack> bags, carried, armor;
    std::vector<u32> skills;  // besides those of its bar
};

struct World {
    World();
    ~World();
    World(const World&) = delete;
    World& operator=(const World&) = delete;

    bool Load(const char16_t* folder);  // false, and lines in the log, when the files name what isn't there
    std::vector<const CSection*> GetSections(std::u16string_view kind) const;  // of the files that begin with this word

    const Book* FindBook(std::u16string_view key) const;
    const ItemKind* FindItem(std::u16string_view key) const;
    const ItemKind* FindItem(u32 number) const;
    const ItemKind* FindMaterial(u32 element) const;
    const ItemKind* FindPvpItem(u32 pvpItem) const;           // a row of the table of Text/ConstItem
    const ItemKind* FindPvpItem(const ItemKind& like) const;  // null: one can't wear it
    const Person* FindPerson(std::u16string_view key) const;
    const Person* FindPerson(u32 number) const;
    const Person* FindHero(u32 hero) const;
    const Person& GetBeginner(u32 profession) const;  // whose build and weapon new characters have
    const SkillKind& GetSkill(u32 skill) const;       // that does nothing, when there is none
    const MapInfo* FindMap(u32 mapId) const;
    const Quest* FindQuest(u32 number) const;

    std::deque<Book> books;
    std::deque<ItemKind> items;
    std::deque<ItemKind> pvpItems;  // the same weapons and armour, worth nothing: PvP characters make them themselves
    std::deque<Person> people;
    std::deque<SkillKind> skills;
    std::deque<MapInfo> maps;
    std::deque<Quest> quests;
    std::vector<LadderEntry> lastLadder;  // of the season before
    std::vector<Tournament> tournaments;
    Outfit outfit;
    const CSection* blank;  // without any keys, for people who stand in no file
    const ItemKind* coins = nullptr;
    std::vector<const Person*> beginners;  // the first one for all professions without their own
    bool hasFaults = false;                // something was asked for that isn't there

private:
    struct File {
        std::u16string name;
        HProfile profile;
        std::deque<CSection> sections;
    };
    std::deque<File> m_files;
};
