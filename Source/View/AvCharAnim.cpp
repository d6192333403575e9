/*
 * Finds the sequence of a model that shows an animation for the class of what is held. A row of
 * the animation table gives one or two keys and the rules for playing; each key and its fallback
 * keys are turned into ids for one class after another until the model has one of them.
 * CAvCharAnimSet reads the ids of a model once, sorts them for searching and caches what Lookup
 * finds. Sets are shared by file name and live until AvCharAnimShutdown, while
 * AvSeqRegisterFallbacks hands the fallback table on to the model code.
 */
#include "View/AvCharAnim.h"

#include <algorithm>
#include <iterator>
#include <map>
#include <memory>
#include <string>

#include "Base/Time.h"

namespace {

constexpr u32 NONE = AV_SEQ_NONE;

// The place of a row is its ECharAnimation value, so rows must keep the order of the enum; the
// assertion below checks only their number. Rows with NONE for both keys, such as 12 and 59, find
// nothing through Lookup and only lend their priority and flags. For example, row 42 has key
// 0x3001DCFE, priority 0x120, no flags that end with it, the lasting flag 0x20 (AV_ANIM_SWING) and
// play flags 4.
constexpr CharAnimation ANIMATIONS[] = {
    {0x33E48DF5, NONE, 0x0, 0x0, 0x0, false, false, 0},
    {0x33E48D3C, NONE, 0x0, 0x0, 0x0, false, false, 0},
    {0x33E46F23, NONE, 0x0, 0x0, 0x0, false, false, 0},
    {0x3712868A, NONE, 0x1, 0x0, 0x0, false, true, 0},
    {0x372F7BDC, NONE, 0x10, 0x0, 0x0, false, false, 4},
    {0x370D234D, 0x33E3FEA7, 0x10, 0x0, 0x0, false, false, 4},
    {0x33E46E31, NONE, 0x10, 0x0, 0x0, false, false, 4},
    {0x37128598, NONE, 0x11, 0x0, 0x0, false, true, 4},
    {0x31B7057B, NONE, 0x18, 0x0, 0x0, false, false, 4},
    {0x372F7CCE, NONE, 0x18, 0x0, 0x0, false, false, 4},
    {0x300025FB, NONE, 0x18, 0x0, 0x0, false, false, 4},
    {0x370D243F, NONE, 0x18, 0x0, 0x0, false, false, 4},
    {NONE, NONE, 0x20, 0x2, 0x0, false, false, 4},
    {NONE, NONE, 0x20, 0x2, 0x0, false, false, 0},
    {0x3001CE8E, NONE, 0x30, 0x0, 0x0, false, false, 4},
    {0x30022D0D, NONE, 0x30, 0x0, 0x0, false, false, 4},
    {0x33BBD495, NONE, 0x30, 0x0, 0x0, false, false, 4},
    {0x365BE353, NONE, 0x40, 0x8, 0x0, false, false, 0},
    {0x337428C9, NONE, 0x40, 0x8, 0x0, false, false, 0},
    {0x3712C1C2, NONE, 0x40, 0x8, 0x0, false, false, 0},
    {0x372C6088, NONE, 0x40, 0x8, 0x0, false, false, 0},
    {0x365BD0E4, NONE, 0x40, 0x8, 0x0, false, false, 0},
    {0x37136D6F, NONE, 0x40, 0x8, 0x0, false, false, 0},
    {0x372D0C35, NONE, 0x40, 0x8, 0x0, false, false, 0},
    {0x365BEA51, NONE, 0x40, 0x8, 0x0, false, false, 0},
    {0x304ED229, NONE, 0x40, 0x8, 0x0, false, false, 0},
    {0x304FEF53, NONE, 0x40, 0x8, 0x0, false, false, 0},
    {0x371386DC, NONE, 0x40, 0x8, 0x0, false, false, 0},
    {0x372D25A2, NONE, 0x40, 0x8, 0x0, false, false, 0},
    {0x35A3BF31, NONE, 0x40, 0x8, 0x0, false, false, 0},
    {0x365BF223, 0x37316AC3, 0x40, 0x8, 0x0, false, false, 0},
    {0x36FF1A97, NONE, 0x40, 0x8, 0x0, false, false, 0},
    {0x304FEF10, NONE, 0x40, 0x8, 0x0, false, false, 0},
    {0x35B1C59C, NONE, 0x50, 0x0, 0x0, false, false, 4},
    {0x33D7112B, 0x300F0B66, 0x50, 0x400, 0x0, false, false, 4},
    {0x3712868A, NONE, 0x110, 0x0, 0x20, false, false, 0},
    {0x30321B82, NONE, 0x110, 0x1, 0x0, false, false, 0},
    {0x3158BD67, NONE, 0x110, 0x1, 0x0, false, false, 0},
    {0x36557AF2, NONE, 0x110, 0x1, 0x0, false, false, 0},
    {0x3719E6E0, NONE, 0x110, 0x1, 0x0, false, false, 0},
    {0x305EA15B, NONE, 0x110, 0x0, 0x0, false, false, 0},
    {0x337C96C1, NONE, 0x120, 0x0, 0x20, false, false, 4},
    {0x3001DCFE, NONE, 0x120, 0x0, 0x20, false, false, 4},
    {0x3011E7B1, NONE, 0x120, 0x0, 0x20, false, false, 4},
    {0x34D2901F, NONE, 0x120, 0x0, 0x20, true, false, 4},
    {NONE, NONE, 0x120, 0x0, 0x0, false, false, 4},
    {0x34249693, NONE, 0x120, 0x1, 0x0, false, false, 4},
    {0x35621277, NONE, 0x120, 0x1, 0x0, false, false, 4},
    {0x30398267, NONE, 0x120, 0x1, 0x0, false, false, 4},
    {0x3160244C, NONE, 0x120, 0x1, 0x0, false, false, 4},
    {0x305009BE, NONE, 0x120, 0x1, 0x0, false, false, 4},
    {0x3176ABA3, NONE, 0x120, 0x1, 0x0, false, false, 4},
    {0x37306E37, 0x30500FF1, 0x120, 0x1, 0x0, false, false, 4},
    {0x338019B5, NONE, 0x180, 0x0, 0x0, false, false, 4},
    {0x36738A6D, NONE, 0x180, 0x0, 0x0, false, false, 4},
    {0x338019B5, 0x36D2D133, 0x200, 0x410, 0x0, false, false, 4},
    {0x3001EFF5, NONE, 0x201, 0x410, 0x0, false, false, 4},
    {0x33E47BF0, NONE, 0x200, 0x410, 0x0, false, false, 0},
    {0x33D7112B, 0x300F0B66, 0x201, 0x410, 0x0, false, false, 4},
    {NONE, NONE, 0x300, 0x0, 0x0, false, false, 4},
    {NONE, NONE, 0x300, 0x0, 0x0, false, false, 0},
    {0x30213BC4, NONE, 0x500, 0x0, 0x0, false, false, 7},
    {0x30213BC4, NONE, 0x500, 0x400, 0x0, false, false, 4},
};
static_assert(std::size(ANIMATIONS) == CHAR_ANIMATIONS);

struct Fallbacks {
    u32 key;
    u32 keys[SEQ_FALLBACKS];
};
// Must stay sorted by key, since AvSeqGetFallback searches it by halves. That function reads a
// single row and doesn't go on to the rows of the fallbacks, so two keys may name each other, as
// 0x304FEF10 and 0x36FF1A97 do.
constexpr Fallbacks FALLBACKS[] = {
    {0x300025FB, {0x33E46F23, NONE}},
    {0x3001CE8E, {0x3001EFF5, NONE}},
    {0x3001DCFE, {0x337C96C1, 0x3712868A}},
    {0x3001EFF5, {0x338019B5, NONE}},
    {0x30022D0D, {0x3001CE8E, NONE}},
    {0x300F0B66, {0x3712868A, NONE}},
    {0x3011E7B1, {0x337C96C1, NONE}},
    {0x30213BC4, {0x3001EFF5, NONE}},
    {0x30321B82, {0x3158BD67, 0x3712868A}},
    {0x30398267, {0x305009BE, 0x337C96C1}},
    {0x304ED229, {0x365BEA51, 0x365BE353}},
    {0x304FEF10, {0x36FF1A97, 0x33E46F23}},
    {0x304FEF53, {0x365BEA51, 0x365BE353}},
    {0x305009BE, {0x3176ABA3, 0x337C96C1}},
    {0x30500FF1, {0x37306E37, 0x337C96C1}},
    {0x305EA15B, {0x30321B82, 0x3158BD67}},
    {0x3158BD67, {0x30321B82, 0x3712868A}},
    {0x3160244C, {0x30398267, 0x305009BE}},
    {0x3176ABA3, {0x305009BE, 0x337C96C1}},
    {0x31B7057B, {0x300025FB, 0x33E46F23}},
    {0x337428C9, {0x365BE353, NONE}},
    {0x337C96C1, {0x3712868A, NONE}},
    {0x338019B5, {NONE, NONE}},
    {0x33BBD495, {0x300F0B66, 0x305009BE}},
    {0x33D7112B, {0x300F0B66, 0x3712868A}},
    {0x33E46E31, {0x33E46F23, NONE}},
    {0x33E46F23, {0x3712868A, NONE}},
    {0x33E47BF0, {NONE, NONE}},
    {0x33E48D3C, {0x33E46F23, NONE}},
    {0x33E48DF5, {0x33E48D3C, 0x33E46F23}},
    {0x34249693, {0x35731EB7, 0x305009BE}},
    {0x34D2901F, {0x337C96C1, 0x3712868A}},
    {0x35621277, {0x35731EB7, 0x305009BE}},
    {0x35A3BF31, {0x365BE353, 0x365BEA51}},
    {0x35B1C59C, {0x33E46F23, NONE}},
    {0x36557AF2, {0x30321B82, 0x3158BD67}},
    {0x365BD0E4, {0x365BEA51, 0x365BE353}},
    {0x365BE353, {0x365BEA51, 0x337428C9}},
    {0x365BEA51, {0x37316AC3, 0x365BE353}},
    {0x36738A6D, {0x338019B5, NONE}},
    {0x36FF1A97, {0x304FEF10, 0x33E46F23}},
    {0x370D234D, {0x33E48D3C, NONE}},
    {0x370D243F, {0x33D7112B, NONE}},
    {0x37128598, {0x3712868A, 0x33E46F23}},
    {0x3712868A, {0x33E46F23, NONE}},
    {0x3712C1C2, {0x365BE353, NONE}},
    {0x37136D6F, {0x371386DC, 0x365BEA51}},
    {0x371386DC, {0x365BEA51, 0x365BE353}},
    {0x3719E6E0, {0x30321B82, 0x33E46F23}},
    {0x372C6088, {0x365BE353, NONE}},
    {0x372D0C35, {0x372D25A2, 0x365BEA51}},
    {0x372D25A2, {0x365BEA51, 0x365BE353}},
    {0x372F7BDC, {0x33E48DF5, NONE}},
    {0x372F7CCE, {0x370D243F, NONE}},
    {0x37306E37, {0x305009BE, 0x337C96C1}},
    {0x37316AC3, {0x365BEA51, 0x365BE353}},
    {0x3869A0D8, {0x3712868A, NONE}},
};
static_assert(std::ranges::is_sorted(FALLBACKS, {}, &Fallbacks::key));

// ---- Model classes: their letter, counted from a on without o, x and the like, and whose sequences suit them, too
// ----

struct ModelClass {
    // Differs for each class and stays below 23, the factor in AvSeqMakeId, so that two classes
    // don't share an id.
    u8 letter;
    u8 preferred[8];  // itself first
};
// The place is the class number, and the first preferred entry must repeat it: Find takes that
// entry for the character's own class, and LookupSkill passes over it to reach the next two.
constexpr ModelClass CLASSES[AV_MODEL_CLASSES] = {
    {19, {0, 1, 9, 5, 3, 4, 8, 7}}, {17, {1, 9, 5, 0, 3, 4, 8, 7}},  {20, {2, 1, 9, 5, 0, 3, 4, 7}},
    {7, {3, 4, 2, 1, 9, 0, 8, 7}},  {1, {4, 1, 2, 9, 0, 3, 8, 7}},   {18, {5, 1, 7, 8, 0, 4, 3, 9}},
    {14, {6, 3, 4, 0, 1, 8, 7, 9}}, {16, {7, 1, 2, 8, 9, 0, 4, 3}},  {2, {8, 7, 1, 2, 9, 0, 3, 4}},
    {3, {9, 1, 2, 5, 0, 3, 8, 4}},  {22, {10, 3, 8, 2, 1, 0, 7, 9}}, {0, {11, 5, 1, 8, 2, 7, 3, 9}},
};

constexpr u32 RANDOM_IDLES[] = {0x3036F616, 0x313AC9D1, 0x358F8A7B, 0x48A1B171, 0x5E4178FF, 0xBEC590C6};

using Sets = std::map<std::u16string, std::unique_ptr<CAvCharAnimSet>>;
// Made on first use and never deleted, so no destructor runs when the program ends;
// AvCharAnimShutdown empties the map instead.
Sets& State() {
    static Sets& sets = *new Sets;
    return sets;
}

}  // namespace

const CharAnimation& AvCharAnimGet(u32 animation) {
    ASSERT(animation < CHAR_ANIMATIONS);
    return ANIMATIONS[animation];
}

// Attempt 0 answers the key even when it has no row. For 0x3001DCFE, attempt 1 gives 0x337C96C1
// and attempt 2 gives 0x3712868A; a key without a row gives NONE for both.
u32 AvSeqGetFallback(u32 key, u32 attempt) {
    ASSERT(attempt <= SEQ_FALLBACKS);
    if (!attempt) return key;
    const Fallbacks* const found = std::ranges::lower_bound(FALLBACKS, key, {}, &Fallbacks::key);
    return found != std::end(FALLBACKS) && found->key == key ? found->keys[attempt - 1] : NONE;
}

// Wraps at 32 bits: 0x30000000 times 23 is 0x450000000, taking off 0x20000000 leaves 0x30000000 in
// 32 bits, and class 0 adds its letter 19 to make 0x30000013. Neighbouring keys end up 23 apart,
// which leaves room for letters 0 to 22.
u32 AvSeqMakeId(u32 key, u32 modelClass) {
    ASSERT(modelClass < AV_MODEL_CLASSES);
    return key * 23 + CLASSES[modelClass].letter - 0x20000000;
}

void AvSeqRegisterFallbacks() {
    constexpr u32 MODEL_CLASSES[] = {0, 1, 2, 3, 4, 5, 6, 9};
    std::vector<ModelSeqFallback> fallbacks;
    // Only the first fallback of a row is handed over. The sequence sought is given as a full id,
    // its replacement as a bare key.
    for (const Fallbacks& row : FALLBACKS) {
        if (row.keys[0] == NONE) continue;
        for (const u32 modelClass : MODEL_CLASSES)
            fallbacks.push_back({AvSeqMakeId(row.key, modelClass), row.keys[0]});
    }
    ModelSetSequenceFallbacks(fallbacks);
}

CAvCharAnimSet::CAvCharAnimSet(HModel model) : m_isOfLoadedModel(ModelIsLoaded(model)) {
    TArray<u32> ids;
    ModelGetSequenceIds(model, &ids);
    for (u32 index = 0; index < ids.Count(); ++index) {
        // A run of equal ids becomes one entry: A, A, A, B turns into A with first 0 and count 3,
        // and B with first 3 and count 1. Only neighbours are compared, so variants have to stand
        // side by side in the model's list.
        if (index && ids[index] == ids[index - 1]) {
            ++m_dataArray.Top()->count;
            continue;
        }
        m_dataArray.Add({ids[index], index, 1});
        if (std::ranges::count(RANDOM_IDLES, ids[index])) m_randomIdles.Add(ids[index]);
    }
    // Has to wait until the loop is done, which counts variants on the latest entry. FindId needs
    // this order, and m_cache needs the places to stay as they are from here on.
    std::sort(m_dataArray.begin(), m_dataArray.end(), [](const Data& a, const Data& b) { return a.id < b.id; });
}

const CAvCharAnimSet::Data* CAvCharAnimSet::FindId(u32 id) const {
    const Data* const found =
        std::lower_bound(m_dataArray.begin(), m_dataArray.end(), id, [](const Data& a, u32 b) { return a.id < b; });
    return found != m_dataArray.end() && found->id == id ? found : nullptr;
}

// In the class itself, in those that suit it, then in any.
const CAvCharAnimSet::Data* CAvCharAnimSet::Find(u32 animation, u32 modelClass) const {
    const CharAnimation& row = AvCharAnimGet(animation);
    // The second key gets its turn only after the first one and its fallbacks have failed.
    // CHAR_ANIMATION_RUN_FAST starts with 0x365BF223, which has no row of fallbacks, and goes on
    // to 0x37316AC3, 0x365BEA51 and 0x365BE353.
    for (const u32 first : {row.key, row.secondKey}) {
        if (first == NONE) continue;
        for (u32 attempt = 0; attempt <= SEQ_FALLBACKS; ++attempt) {
            const u32 key = AvSeqGetFallback(first, attempt);
            if (key == NONE) continue;
            for (const u32 suited : CLASSES[modelClass].preferred) {
                if (const Data* const data = FindId(AvSeqMakeId(key, suited))) return data;
                // With ownClassFirst, a fallback key is preferred to the exact key of another
                // class. CHAR_ANIMATION_ATTACK_BACK in class 3 tries 0x34D2901F for class 3 alone,
                // then 0x337C96C1 for 3, 4, 2, 1 and so on.
                if (!attempt && row.ownClassFirst) break;
            }
            // The search through any class has to be passed over as well, or it would undo the
            // break above.
            if (!attempt && row.ownClassFirst) continue;
            for (u32 any = 0; any < AV_MODEL_CLASSES; ++any)
                if (const Data* const data = FindId(AvSeqMakeId(key, any))) return data;
        }
    }
    return nullptr;
}

bool CAvCharAnimSet::Lookup(u32 animation, u32 modelClass, AvSequence* sequence) {
    ASSERT(modelClass < AV_MODEL_CLASSES);
    // Holds the place of the entry and not the chosen variant, so that each call can pick another
    // one. Places must stay below 0xFFFF, which stands for MISSING.
    u16& cached = m_cache[animation][modelClass];
    if (cached == UNKNOWN) {
        const Data* const data = Find(animation, modelClass);
        cached = data ? static_cast<u16>(data - m_dataArray.begin()) : MISSING;
    }
    *sequence = {};
    if (cached == MISSING) return false;
    // An entry with first 5 and count 3 gives index 5, 6 or 7.
    const Data& data = m_dataArray[cached];
    *sequence = {data.id, data.first + (data.count > 1 ? RandU32() % data.count : 0)};
    return true;
}

// Tries no fallback keys and takes the first variant each time. Class 3 looks in classes 3, 4, 2
// and at last 0. On failure the sequence is left as it was, whereas Lookup resets it.
bool CAvCharAnimSet::LookupSkill(u32 key, u32 modelClass, AvSequence* sequence) const {
    ASSERT(modelClass < AV_MODEL_CLASSES);
    const u8* const preferred = CLASSES[modelClass].preferred;
    for (const u32 suited : {modelClass, u32{preferred[1]}, u32{preferred[2]}, 0u}) {
        const Data* const data = FindId(AvSeqMakeId(key, suited));
        if (!data) continue;
        *sequence = {data->id, data->first};
        return true;
    }
    return false;
}

u32 CAvCharAnimSet::PickRandom() const {
    // The check for an empty list also keeps the remainder from dividing by 0.
    return m_randomIdles.IsEmpty() ? NONE : m_randomIdles[RandU32() % m_randomIdles.Count()];
}

CAvCharAnimSet* AvCharAnimGetSet(HModel model) {
    std::unique_ptr<CAvCharAnimSet>& set = State()[ModelGetFileName(model)];
    // Overwriting a set gives it a fresh cache, too; the old places and misses belong to the old
    // list of ids.
    if (!set)
        set = std::make_unique<CAvCharAnimSet>(model);
    else if (!set->IsOfLoadedModel() && ModelIsLoaded(model))  // its file has come; others point to the set already
        *set = CAvCharAnimSet(model);
    return set.get();
}

// Pointers from AvCharAnimGetSet are no longer valid after this; a later call makes its set anew.
void AvCharAnimShutdown() {
    State().clear();
}
