#pragma once
#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

#include "Base/Coord.h"
#include "Base/Profile.h"

// One section of a file of Content/World. World.h has what everybody needs to know of it; a key that only one module
// knows is asked for here, at any time:
//
//   const u32 map = person.section->Number(u"Leads", MISSIONS);    ; in People.txt: Leads = 2
//
// Each kind of file may come in several, so that a module brings its own: People.txt, PeopleMarket.txt and so on.

struct Book;
struct ItemKind;
struct Person;
struct Stack;
struct World;

struct Spot {
    Coord2f point;
    f32 facing = 0;  // radians
};

class CSection {
public:
    using Key = const char16_t*;

    CSection(World& world, HProfile profile, const char16_t* section)
        : name(section), m_world(world), m_profile(profile) {}

    const char16_t* Text(Key key, u32 index = 0) const;  // empty: there is none
    u32 Number(Key key, u32 otherwise = 0, u32 index = 0) const;
    f32 Real(Key key, f32 otherwise = 0, u32 index = 0) const;
    Coord2f Point(Key key, u32 index = 0) const { return {Real(key, 0, index), Real(key, 0, index + 1)}; }
    f32 Angle(Key key, u32 index) const;
    Spot GetSpot(Key key) const { return {Point(key), Angle(key, 2)}; }
    // The number of a word in a list; 0 without one.
    u32 Choice(Key key, std::initializer_list<std::u16string_view> words) const;

    // Null or none without the key. What isn't there is told in the log, and the realm doesn't start with it.
    const Book* GetBook(Key key) const;
    const ItemKind* Item(Key key) const;
    const Person* Somebody(Key key, u32 index = 0) const;
    Stack GetStack(Key key, u32 index = 0) const;  // "Iron" or "Iron x 5"
    std::vector<Stack> Stacks(Key key) const;
    void Complain(const char16_t* word) const;

    const std::u16string name;

private:
    template <class Row>
    const Row* Check(const Row* row, const char16_t* word) const;

    World& m_world;
    HProfile m_profile;
};
