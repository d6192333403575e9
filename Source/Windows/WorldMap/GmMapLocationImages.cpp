/*
 * Decides which images make up the sign of a place on the world map, depending on its world, its
 * type and the player's progress. MapLocation::Of takes a snapshot of that state, and
 * MapLocationChooseImages passes it to a CImageSet, whose constructor fills the tokens at once.
 * Choose settles the special cases first and then hands over to one function for the kind of
 * place. Most of them look up tables by world and by a set of types kept as bits. The result may
 * be empty.
 */
#include "Windows/WorldMap/GmMapLocationImages.h"

#include <algorithm>

#include "Game/Char/CharCliMap.h"
#include "Game/Party/PartyCli.h"
#include "Windows/Core/GmApi.h"
#include "Windows/WorldMap/GmMapHelpers.h"

namespace {

// The values serve as bit numbers in a u32, so those passed to Bits must stay below 32.
enum EType : u32 {
    TYPE_LANDING = MISSION_CATEGORY_OUTPOST,
    TYPE_BATTLE = 1,
    TYPE_EXPLORABLE = MISSION_CATEGORY_EXPLORABLE,
    TYPE_HALL = MISSION_CATEGORY_GUILD_HALL,
    TYPE_MISSION = MISSION_CATEGORY_MISSION,
    TYPE_MISSION_OUTPOST = MISSION_CATEGORY_MISSION_OUTPOST,
    TYPE_CONTEST = 7,
    TYPE_ELITE = 8,
    TYPE_CHALLENGE = 9,
    TYPE_OUTPOST = 10,
    TYPE_HARBOUR = 11,
    TYPE_ARENA = 12,
    TYPE_TOWN = 13,
    TYPE_BATTLE_OUTPOST = MISSION_CATEGORY_BATTLE_OUTPOST,
    TYPE_DUNGEON = 17,
    TYPE_DEEP_DUNGEON = 18,
    TYPE_INTERNATIONAL = MISSION_CATEGORY_INTERNATIONAL,
};

// Makes a set of numbers: Bits(1, 12) is 0x1002. Choose uses it for worlds as well.
template <class... Types>
constexpr u32 Bits(Types... types) {
    return ((1u << types) | ...);
}
constexpr u32 BATTLES = Bits(TYPE_BATTLE, TYPE_ARENA, TYPE_BATTLE_OUTPOST), TOWNS = Bits(TYPE_TOWN, TYPE_LANDING);

// Worlds 0, 1 and 3 share their art, under the number 0.
struct PlainPlace {
    u32 world, types, list;
    bool showsHolder = false;
};
// The first entry that fits the world and the type wins. In these lists image 0 is the plain look
// and image 1 the hovered one.
constexpr PlainPlace PLAIN_PLACES[] = {
    {0, BATTLES, 11},
    {0, Bits(TYPE_HALL), 0},
    {0, Bits(TYPE_OUTPOST), 12},
    {0, Bits(TYPE_HARBOUR), 5},
    {0, TOWNS, 13},
    {0, Bits(TYPE_INTERNATIONAL), 6},
    {2, BATTLES, 21},
    {2, Bits(TYPE_CONTEST, TYPE_CHALLENGE), 15, true},
    {2, Bits(TYPE_OUTPOST), 22, true},
    {2, Bits(TYPE_TOWN), 23, true},
    {4, Bits(TYPE_BATTLE), 34},
    {4, Bits(TYPE_CHALLENGE), 29},
    {4, Bits(TYPE_OUTPOST), 35},
    {4, Bits(TYPE_TOWN), 36},
    {5, Bits(TYPE_ELITE), 37},
    {5, Bits(TYPE_CHALLENGE), 38},
    {5, Bits(TYPE_OUTPOST), 43},
    {5, Bits(TYPE_TOWN), 44},
};

struct LaterWorld {  // its missions have three stars
    u32 world;
    // Types in neither set are looked up in PLAIN_PLACES under their own world.
    u32 missionTypes, sharedTypes;  // the second look as in the first worlds
    // These are lists. The stars take three in a row from firstStar: 18, 19 and 20 for world 2.
    u32 mission, firstStar, attention;
};
constexpr LaterWorld LATER_WORLDS[] = {
    {2, Bits(TYPE_MISSION, TYPE_MISSION_OUTPOST), Bits(TYPE_EXPLORABLE, TYPE_DEEP_DUNGEON), 16, 18, 17},
    {4, Bits(TYPE_MISSION), Bits(TYPE_EXPLORABLE, TYPE_DEEP_DUNGEON), 30, 31, 24},
    {5, Bits(TYPE_MISSION), Bits(TYPE_EXPLORABLE), 39, 40, 24},
};

struct CompactRange {  // of the images in LIST_COMPACT
    u32 types, first, count;
};
// The mission number picks the variant, so a place looks the same each time: mission 123 as a town
// gets image 5 + 123 % 5 = 8.
constexpr CompactRange COMPACT_RANGES[] = {
    {Bits(TYPE_MISSION, TYPE_MISSION_OUTPOST, TYPE_CONTEST, TYPE_CHALLENGE), 0, 5},
    {TOWNS | Bits(TYPE_INTERNATIONAL), 5, 5},
    {BATTLES, 10, 5},
    {Bits(TYPE_HALL), 15, 1},
};

enum EList : u32 {
    LIST_COMPACT = 1,
    LIST_COMPACT_ATTENTION = 2,
    LIST_PORT = 3,  // of these three the next list is the compact one
    LIST_CAPITAL_GATE = 25,
    LIST_SHIP = 45,
    LIST_MISSION = 7,
    LIST_ATTENTION = 8,
    LIST_COMPLETE = 9,
    LIST_PRIMARY = 10,
    LIST_DUNGEON = 47,  // then the deep one
    LIST_CLEARED = 49,
    LIST_HARD = 50,
    LIST_HARD_ATTENTION = 51,
    LIST_HARD_FIRST_STAR = 52,
    LIST_HARD_DONE = 55,
    LIST_HARD_DUNGEON = 56,
};

// Keeps a reference to the location, which must outlive it.
class CImageSet {
public:
    CImageSet(const MapLocation& location, bool isCompact, bool isHovered)
        : m_place(location), m_isCompact(isCompact), m_hovered(isHovered) {
        const auto later = std::ranges::find(LATER_WORLDS, location.world, &LaterWorld::world);
        // Stays null for the first worlds and for unknown ones; Choose tells these apart.
        if (later != std::end(LATER_WORLDS)) m_later = later;
        Choose();
    }

    std::vector<ImageToken> tokens;

private:
    // The check comes first because shifting by 32 or more is undefined.
    bool Is(u32 types) const { return m_place.type < 32 && types >> m_place.type & 1; }
    void Add(u32 list, u32 image = 0, bool pulses = false) {
        tokens.push_back({IMAGE_TOKEN_TYPE_IMAGE_LIST, list, image, pulses});
    }
    void AddSpecial(EImageTokenType type) { tokens.push_back({type, 0, m_hovered}); }

    // In later worlds a mission calls for attention until it has some completion. Of the first
    // worlds this goes for world 0 alone, and there for missions not yet complete.
    bool NeedsAttention() const {
        if (m_later) return Is(m_later->missionTypes) && !m_place.completion;
        return m_place.world == 0 && m_place.type == TYPE_MISSION && !m_place.isComplete;
    }
    void AddAttention(u32 list) {
        if (NeedsAttention()) Add(m_place.isHardMode ? LIST_HARD_ATTENTION : list, 0, true);
    }
    void AddHolder() {
        if (!m_place.isHeld) return;
        AddSpecial(IMAGE_TOKEN_TYPE_CHAPTER2_FACTION_FILL_BACKGROUND);
        AddSpecial(IMAGE_TOKEN_TYPE_CHAPTER2_FACTION_FILL_EMBLEM);
    }

    // The order matters. A place that stands for its successor is settled before its world is
    // looked at, and an unknown world gets a plain colour before any table is searched. Ports come
    // before the compact places because they have a compact list of their own.
    void Choose() {
        constexpr u32 FIRST_WORLDS = Bits(0, 1, 3);
        if (m_place.flags & MISSION_STANDS_FOR_SUCCESSOR) return AddFixed();
        if (!m_later && !(FIRST_WORLDS >> m_place.world & 1)) return AddSpecial(IMAGE_TOKEN_TYPE_SOLID_COLOR);
        if (m_place.flags & MISSION_PORT) return Add(LIST_PORT + m_isCompact, m_hovered);
        if (m_isCompact) return AddCompact();
        if (!m_later || Is(m_later->sharedTypes)) return AddOfFirstWorlds();
        return Is(m_later->missionTypes) ? AddLaterMission() : AddPlain(m_place.world);
    }

    void AddFixed() {
        constexpr u32 CAPITAL_GATES[] = {374, 383}, SHIPS[] = {756, 757, 758};
        if (std::ranges::count(SHIPS, m_place.mission)) return Add(LIST_SHIP + m_isCompact, m_hovered);
        if (!std::ranges::count(CAPITAL_GATES, m_place.mission)) return AddSpecial(IMAGE_TOKEN_TYPE_SOLID_COLOR);
        // A gate takes two lists, so its compact pair starts two further on: 25 and 26 become 27
        // and 28. The second of the pair responds to hovering.
        const u32 gate = LIST_CAPITAL_GATE + 2 * m_isCompact;
        Add(gate);
        Add(gate + 1, m_hovered);
    }

    // Hovering makes no difference here. A type that no range names gets no image at all.
    void AddCompact() {
        for (const CompactRange& range : COMPACT_RANGES) {
            if (!Is(range.types)) continue;
            const u32 image = range.first + m_place.mission % range.count;
            Add(LIST_COMPACT, image);
            if (NeedsAttention()) Add(LIST_COMPACT_ATTENTION, image, true);
        }
    }

    void AddPlain(u32 world) {
        for (const PlainPlace& place : PLAIN_PLACES) {
            if (place.world != world || !Is(place.types)) continue;
            Add(place.list, m_hovered);
            if (place.showsHolder) AddHolder();
            return;
        }
        AddSpecial(IMAGE_TOKEN_TYPE_SOLID_COLOR);
    }

    void AddOfFirstWorlds() {
        const bool isHard = m_place.isHardMode;
        switch (m_place.type) {
            case TYPE_EXPLORABLE:
                // Image 1 until the area is cleared, then image 0. Outside hard mode an explorable
                // area has no image.
                if (isHard) Add(LIST_CLEARED, !m_place.isCleared);
                return;
            case TYPE_MISSION:
                // The marks of progress go in ahead of the mission itself. With both achieved the
                // lists are 10, 9 and 7, or 53, 52 and 55 in hard mode.
                if (m_place.hasPrimary) Add(isHard ? LIST_HARD_FIRST_STAR + 1 : LIST_PRIMARY);
                if (m_place.isComplete) Add(isHard ? LIST_HARD_FIRST_STAR : LIST_COMPLETE);
                Add(!isHard                                    ? LIST_MISSION
                    : m_place.isComplete && m_place.hasPrimary ? LIST_HARD_DONE
                                                               : LIST_HARD,
                    m_hovered);
                return AddAttention(LIST_ATTENTION);
            case TYPE_DUNGEON:
            case TYPE_DEEP_DUNGEON:
                // The deep dungeon is one type and one list further on: in hard mode 56 + 18 - 17
                // = 57.
                return Add((isHard ? LIST_HARD_DUNGEON : LIST_DUNGEON) + m_place.type - TYPE_DUNGEON,
                           m_place.isComplete);
        }
        AddPlain(0);
    }

    // In normal mode the mission precedes its stars, in hard mode it follows them. Completion may
    // exceed the three stars and is capped: 2 in world 5 gives lists 39, 40 and 41, while 4 in
    // hard mode gives 52, 53, 54 and then 55.
    void AddLaterMission() {
        constexpr u32 STARS = 3;
        const bool isHard = m_place.isHardMode;
        if (!isHard) Add(m_later->mission, m_hovered);
        AddHolder();
        for (u32 star = 0; star < std::min(m_place.completion, STARS); ++star)
            Add((isHard ? LIST_HARD_FIRST_STAR : m_later->firstStar) + star);
        AddAttention(m_later->attention);
        if (isHard) Add(m_place.completion >= STARS ? LIST_HARD_DONE : LIST_HARD, m_hovered);
    }

    const MapLocation& m_place;
    const LaterWorld* m_later = nullptr;
    bool m_isCompact;
    u32 m_hovered;
};

}  // namespace

// The party's mode is read once, so that all progress comes from the same mode; the functions with
// Alt serve normal mode. isCleared doesn't depend on the mode. Later progress needs a new
// snapshot.
MapLocation MapLocation::Of(u32 mission) {
    const MissionRow& row = ConstMissionGetData(mission);
    const bool isHard = PartyCliGetMode();
    return {
        .mission = mission,
        .world = row.world,
        .flags = row.flags,
        .type = GmMissionGetMarkerType(mission),
        .isHeld = MapGetLocationFaction(mission) != MAP_FACTION_NONE,
        .isHardMode = isHard,
        .isComplete = (isHard ? CharCliGetMissionCompleteBits() : CharCliGetMissionCompleteBitsAlt())->IsSet(mission),
        .hasPrimary = (isHard ? CharCliGetMissionPrimaryBits() : CharCliGetMissionPrimaryBitsAlt())->IsSet(mission),
        .completion = isHard ? CharCliGetMissionCompletion(mission) : CharCliGetMissionCompletionAlt(mission),
        .isCleared = CharCliGetMissionExtraBits()->IsSet(mission)};
}

std::vector<ImageToken> MapLocationChooseImages(const MapLocation& location, bool isCompact, bool isHovered) {
    // The set is a temporary, so its tokens are moved out, and the location outlasts it.
    return CImageSet(location, isCompact, isHovered).tokens;
}
