#include "Realm/Game/Sheet.h"

#include <algorithm>

#include "Base/ByteReader.h"
#include "Base/Math.h"
#include "Game/Char/CharConst.h"
#include "Game/Mission/CharSummary.h"
#include "Realm/Accounts.h"

// The kept form is a row of numbers, seven bits to a byte with the lowest first; a list begins with its length.

namespace {

constexpr u32 VERSION = 1;
constexpr u32 STORAGE_CELLS = 25;

class CWriter {
public:
    template <class... Numbers>
    void Put(Numbers... numbers) {
        (PutOne(static_cast<u32>(numbers)), ...);
    }
    template <class List>
    void PutList(const List& list) {
        Put(std::size(list));
        for (const u32 number : list)
            Put(number);
    }

    std::vector<u8> bytes;

private:
    void PutOne(u32 number) {
        for (; number > 0x7F; number >>= 7)
            bytes.push_back(static_cast<u8>(number | 0x80));
        bytes.push_back(static_cast<u8>(number));
    }
};

class CReader : public CByteReader {
public:
    using CByteReader::CByteReader;

    u32 Get(u32 most = ~0u) {  // more is a fault
        u32 number = 0;
        for (u32 shift = 0; shift < 32; shift += 7) {
            const u32 byte = Read<u8>();
            number |= (byte & 0x7F) << shift;
            if (byte < 0x80) break;
        }
        return number <= most ? number : Fail();
    }
    std::vector<u32> GetList(u32 most = ~0u) {
        std::vector<u32> list(Get(Left()));
        for (u32& number : list)
            number = Get(most);
        return list;
    }
};

// ---- Writing and reading ----

void PutBuild(CWriter& out, const Build& build) {
    out.Put(build.primary, build.secondary);
    for (const u32 level : build.attribs)
        out.Put(level);
    for (const u32 skill : build.bar)
        out.Put(skill);
}

Build GetBuild(CReader& in) {
    Build build{in.Get(CHAR_PROFESSIONS - 1), in.Get(CHAR_PROFESSIONS - 1)};
    for (u8& level : build.attribs)
        level = static_cast<u8>(in.Get(MAX_ATTRIB));
    for (u32& skill : build.bar)
        skill = in.Get(SKILLS - 1);
    return build;
}

// With a bit for each weapon set that it belongs to, and its upgrades behind them. The last bit says that more follows:
// what people have done to it.
constexpr u32 UPGRADE_BITS = 9;
constexpr u32 HAS_MORE = 1u << 31;
constexpr u32 GetUpgradeShift(u32 place) {
    return ITEM_PLAYER_EQUIP_SETS + place * UPGRADE_BITS;
}

void PutItem(CWriter& out, const Inventory& inventory, const ItemPtr& item) {
    out.Put(item ? item->kind.number : 0);
    if (!item) return;
    u32 sets = 0;
    for (u32 set = 0; set < ITEM_PLAYER_EQUIP_SETS; ++set)
        if (std::ranges::count(inventory.sets[set], item->id)) sets |= 1u << set;
    for (u32 i = 0; i < arrsize(item->upgrades); ++i)
        sets |= item->upgrades[i] << GetUpgradeShift(i);
    if (item->component) sets |= item->component->kind.number << GetUpgradeShift(0);
    // A book keeps here which pages were put in or taken out.
    const u32 color = item->kind.book ? item->pages ^ item->kind.pages : item->color;
    const bool hasMore = item->isSharp || !item->owner.empty();
    out.Put(item->quantity, color, item->profession, hasMore ? sets | HAS_MORE : sets);
    if (!hasMore) return;
    out.Put(item->isSharp);
    out.PutList(item->owner);
}

void PutAbsent(Inventory& inventory, u32 number) {  // a single thing without further marks
    CWriter out;
    out.Put(number, 1, 0, 0, 0);
    inventory.absent.insert(inventory.absent.end(), out.bytes.begin(), out.bytes.end());
}

// What the world has lost is kept as it is.
ItemPtr GetItem(CReader& in, const World& world, Inventory& inventory) {
    const std::span<const u8> record = in.Rest();
    const u32 number = in.Get();
    if (!number) return {};
    const u32 quantity = in.Get(ITEM_LYING_COINS_MAX), color = in.Get(), profession = in.Get(CHAR_PROFESSIONS - 1),
              sets = in.Get();
    const bool hasMore = sets & HAS_MORE, isSharp = hasMore && in.Get(1);
    const std::vector<u32> owner = hasMore ? in.GetList(0xFFFF) : std::vector<u32>();
    if (owner.size() >= CHAR_NAME_CHARS) in.Fail();
    const ItemKind* const kind = world.FindItem(number);
    if (!kind) {
        inventory.absent.insert(inventory.absent.end(), record.begin(), record.end() - in.Left());
        return {};
    }
    if (quantity > ITEM_STACK_SIZE_MAX && kind->type != ITEM_TYPE_COINS) in.Fail();
    ItemPtr item = MakeItem({kind, quantity}, profession);
    item->isSharp = isSharp;
    item->owner.assign(owner.begin(), owner.end());
    if (kind->book)
        item->pages ^= color & MathBitMaskCreate(static_cast<u32>(kind->book->pages.size()));
    else
        item->color = color;
    const auto getUpgrade = [=](u32 place) { return sets >> GetUpgradeShift(place) & ((1u << UPGRADE_BITS) - 1); };
    if (kind->flags & ITEM_FLAG_PVP) {
        for (u32 i = 0; i < arrsize(item->upgrades); ++i)
            if (getUpgrade(i) < PVP_UPGRADES) item->upgrades[i] = getUpgrade(i);
    } else if (const u32 upgrade = getUpgrade(0)) {
        const ItemKind* const component = world.FindItem(upgrade);
        if (!component)
            PutAbsent(inventory, upgrade);
        else if (ItemUpgradeFits(component->fits, kind->type, kind->slot))
            item->component = MakeItem({component}, 0);
    }
    for (u32 set = 0; set < ITEM_PLAYER_EQUIP_SETS; ++set)
        if (sets >> set & 1 && kind->slot <= ITEM_EQUIP_SECONDARY_HAND) inventory.sets[set][kind->slot] = item->id;
    return item;
}

void PutCells(CWriter& out, const Inventory& inventory, u32 slot) {
    for (const ItemPtr& item : inventory.bags[slot].cells)
        PutItem(out, inventory, item);
}

void GetCells(CReader& in, const World& world, Inventory& inventory, u32 slot) {
    for (ItemPtr& item : inventory.bags[slot].cells)
        item = GetItem(in, world, inventory);
}

std::vector<u8> WriteCharacter(const Sheet& sheet) {
    CWriter out;
    out.Put(VERSION, sheet.appearance, sheet.chapter, sheet.experience, sheet.skillsBought, sheet.visibility,
            sheet.activeQuest);
    PutBuild(out, sheet.build);
    out.PutList(sheet.skills);
    out.PutList(sheet.companions);
    out.PutList(sheet.settings);
    out.Put(sheet.quests.size());
    for (const auto& [quest, state] : sheet.quests)
        out.Put(quest, state.progress, state.isRewarded);
    out.Put(sheet.heroBuilds.size());
    for (const auto& [hero, build] : sheet.heroBuilds) {
        out.Put(hero);
        PutBuild(out, build);
    }
    const Inventory& inventory = sheet.inventory;
    out.Put(inventory.gold, inventory.activeSet);
    for (u32 slot = 0; slot < ITEM_CARRIED_BAGS; ++slot) {
        PutItem(out, inventory, inventory.bags[slot].item);
        out.Put(inventory.bags[slot].cells.size());
        PutCells(out, inventory, slot);
    }
    PutCells(out, inventory, BAG_WORN);
    out.PutList(sheet.explored);
    out.Put(sheet.favour, sheet.boars, sheet.shownTitle, 2 * sheet.heroHands.size());
    for (const auto& [hero, hands] : sheet.heroHands) {
        for (u32 hand = 0; hand < hands.size(); ++hand) {
            out.Put(hand * HEROES + hero);
            PutItem(out, inventory, hands[hand]);
        }
    }
    out.Put(sheet.notes.size());
    for (const auto& [name, numbers] : sheet.notes) {
        out.PutList(name);
        out.PutList(numbers);
    }
    const std::vector<ItemPtr>& waiting = inventory.bags[BAG_SLOT_AUXILIARY].cells;
    out.Put(std::ranges::count_if(waiting, [](const ItemPtr& item) { return item != nullptr; }));
    for (const ItemPtr& item : waiting)
        if (item) PutItem(out, inventory, item);
    if (!inventory.absent.empty()) out.PutList(inventory.absent);
    return out.bytes;
}

Sheet ReadHead(CReader& in) {
    Sheet sheet;
    for (u32* const number : {&sheet.appearance, &sheet.chapter, &sheet.experience, &sheet.skillsBought,
                              &sheet.visibility, &sheet.activeQuest})
        *number = in.Get();
    sheet.build = GetBuild(in);
    return sheet;
}

std::optional<Sheet> ReadCharacter(const World& world, std::span<const u8> bytes) {
    CReader in(bytes);
    if (in.Get() != VERSION) return {};
    Sheet sheet = ReadHead(in);
    for (const u32 skill : in.GetList(SKILLS - 1))
        sheet.skills.insert(skill);
    sheet.companions = in.GetList();
    for (const u32 byte : in.GetList(0xFF))
        sheet.settings.push_back(static_cast<u8>(byte));
    for (u32 left = in.Get(in.Left()); left; --left) {
        const u32 quest = in.Get();
        sheet.quests[quest] = {in.Get(), in.Get() != 0};
    }
    for (u32 left = in.Get(HEROES); left; --left) {
        const u32 hero = in.Get();
        sheet.heroBuilds[hero] = GetBuild(in);
    }
    Inventory& inventory = sheet.inventory;
    inventory.gold = in.Get(ITEM_GOLD_MAX);
    inventory.activeSet = in.Get(ITEM_PLAYER_EQUIP_SETS - 1);
    for (u32 slot = 0; slot < ITEM_CARRIED_BAGS; ++slot) {
        ItemPtr bag = GetItem(in, world, inventory);
        if (const u32 cells = in.Get(ITEM_CELL_ANY - 1)) inventory.OpenBag(slot, std::move(bag), cells);
        GetCells(in, world, inventory, slot);
    }
    GetCells(in, world, inventory, BAG_WORN);
    if (!in.IsAtEnd()) sheet.explored = in.GetList();
    if (!in.IsAtEnd()) sheet.favour = in.Get(MAX_FAVOUR);
    if (!in.IsAtEnd()) sheet.boars = in.Get();
    if (!in.IsAtEnd()) sheet.shownTitle = in.Get(PLAYER_TITLES);
    for (u32 left = in.IsAtEnd() ? 0 : in.Get(2 * HEROES); left; --left) {
        const u32 place = in.Get(2 * HEROES - 1);
        sheet.heroHands[place % HEROES][place / HEROES] = GetItem(in, world, inventory);
    }
    for (u32 left = in.IsAtEnd() ? 0 : in.Get(in.Left()); left; --left) {
        const std::vector<u32> name = in.GetList(0xFFFF);
        sheet.notes[std::u16string(name.begin(), name.end())] = in.GetList();
    }
    if (const u32 waiting = in.IsAtEnd() ? 0 : in.Get(ITEM_CELL_ANY - 1)) {
        inventory.OpenBag(BAG_SLOT_AUXILIARY, {}, waiting);
        GetCells(in, world, inventory, BAG_SLOT_AUXILIARY);
    }
    if (!in.IsAtEnd())
        for (const u32 byte : in.GetList(0xFF))
            inventory.absent.push_back(static_cast<u8>(byte));
    if (!in.IsOk() || !in.IsAtEnd() || !sheet.build.primary || sheet.settings.size() > MAX_SETTINGS_BYTES) return {};
    return sheet;
}

std::vector<u8> WriteStorage(const Inventory& inventory) {
    CWriter out;
    out.Put(inventory.storageGold);
    PutCells(out, inventory, BAG_SLOT_MATERIALS);
    for (u32 slot = BAG_SLOT_STORAGE; slot < ITEM_BAG_SLOTS; ++slot)
        PutCells(out, inventory, slot);
    return out.bytes;
}

// A pane that was bought since is behind the end of the bytes, and empty.
bool ReadStorage(const World& world, const Account& account, Inventory& inventory) {
    inventory.OpenBag(BAG_SLOT_MATERIALS, {}, ITEM_ELEMENTS);
    CReader in(account.storage);
    if (!in.IsAtEnd()) {
        inventory.storageGold = in.Get(ITEM_STORAGE_GOLD_MAX);
        GetCells(in, world, inventory, BAG_SLOT_MATERIALS);
    }
    const u32 bought =
        std::min<u32>(account.holdings.Count(FEATURE_STORAGE_PANES), ITEM_BAG_SLOTS - BAG_SLOT_STORAGE - 1);
    for (u32 slot = BAG_SLOT_STORAGE; slot <= BAG_SLOT_STORAGE + bought; ++slot) {
        inventory.OpenBag(slot, {}, STORAGE_CELLS);
        if (!in.IsAtEnd()) GetCells(in, world, inventory, slot);
    }
    return in.IsOk() && in.IsAtEnd();
}

// Gold into the purse, all else to what waits in the next outpost.
bool TakeBackAbsent(const World& world, Inventory& inventory) {
    const std::vector<u8> records = std::exchange(inventory.absent, {});
    CReader in(records);
    std::vector<ItemPtr>& waiting = inventory.bags[BAG_SLOT_AUXILIARY].cells;
    while (!in.IsAtEnd() && waiting.size() < ITEM_CELL_ANY - 1) {
        ItemPtr item = GetItem(in, world, inventory);
        if (!item) continue;
        if (item->kind.type == ITEM_TYPE_COINS) {
            inventory.AddGold(static_cast<i32>(item->quantity));
            continue;
        }
        if (waiting.empty()) inventory.OpenBag(BAG_SLOT_AUXILIARY, {}, 0);
        waiting.push_back(std::move(item));
    }
    inventory.absent.insert(inventory.absent.end(), in.Rest().begin(), in.Rest().end());
    return in.IsOk();
}

// ---- A beginner ----

u32 GetExperienceOfLevel(u32 level) {
    u32 experience = 0;
    for (u32 start; level > 1; --level)
        CharCliGetExperienceRange(experience, &start, &experience);
    return experience;
}

// PvP characters begin in what they can make anew: a template replaces nothing else.
const ItemKind* GetFirstKind(const World& world, const CharSummary& summary, const ItemKind& kind) {
    const ItemKind* const pvp = summary.isPvp ? world.FindPvpItem(kind) : nullptr;
    return pvp ? pvp : &kind;
}

void Dress(const World& world, const CharSummary& summary, Sheet& sheet) {
    for (const ItemKind& kind : world.items) {
        if (kind.fileId || kind.slot >= ITEM_EQUIP_COSTUME_1) continue;
        ItemPtr piece = MakeItem({GetFirstKind(world, summary, kind)}, sheet.build.primary);
        const std::span shown(summary.items, summary.itemCount);
        const auto same = std::ranges::find(shown, piece->GetFile(), &CharSummary::Item::compositeId);
        if (same != shown.end()) piece->color = same->color;
        const bool isOfOutfit = shown.empty() && std::ranges::count(world.outfit.armor, &kind, &Stack::kind);
        if (same != shown.end() || isOfOutfit) sheet.inventory.At({BAG_WORN, kind.slot}) = std::move(piece);
    }
}

Sheet MakeBeginner(const World& world, const Character& character) {
    CharSummary summary;
    u32 error;
    CharSummaryDecode(character.summary, &summary, &error);
    const u32 primary =
        std::clamp(CharCliAppearanceGet(CHAR_APPEARANCE_PROFESSION, summary.appearance), 1u, CHAR_PROFESSIONS - 1);
    const Person& model = world.GetBeginner(primary);

    Sheet sheet;
    sheet.settings = character.settings;
    sheet.appearance = summary.appearance;
    sheet.chapter = summary.chapter;
    sheet.experience = GetExperienceOfLevel(summary.isPvp ? MAX_LEVEL : summary.level);
    // A profession without skills of its own borrows those of the model.
    const u32 lender = model.build.primary != primary ? model.build.primary : model.build.secondary;
    const u32 secondary = lender ? lender : summary.secondaryProfession;
    sheet.build = {primary, secondary < CHAR_PROFESSIONS && secondary != primary ? secondary : 0};
    std::ranges::copy(model.build.bar, sheet.build.bar);
    if (model.build.primary == primary) std::ranges::copy(model.build.attribs, sheet.build.attribs);
    sheet.skills.insert(std::begin(model.build.bar), std::end(model.build.bar));
    sheet.skills.insert(world.outfit.skills.begin(), world.outfit.skills.end());
    sheet.skills.erase(0);

    Inventory& inventory = sheet.inventory;
    inventory.gold = world.outfit.gold;
    for (u32 slot = 0; const Stack& bag : world.outfit.bags)
        inventory.OpenBag(slot++, MakeItem(bag, primary), bag.kind->cells);
    for (const Stack& stack : world.outfit.carried)
        inventory.At(inventory.FindFree(*stack.kind).value()) = MakeItem(stack, primary);
    const ItemPtr& weapon = inventory.At({BAG_WORN, ITEM_EQUIP_PRIMARY_HAND}) =
        MakeItem({GetFirstKind(world, summary, *model.held)}, primary);
    inventory.sets[0][ITEM_EQUIP_PRIMARY_HAND] = weapon->id;
    Dress(world, summary, sheet);
    return sheet;
}

}  // namespace

u32 Sheet::GetLevel() const {
    u32 level = 1;
    while (level < MAX_LEVEL && GetExperienceOfLevel(level + 1) <= experience)
        ++level;
    return level;
}

std::optional<Sheet> SheetLoad(const World& world, const Account& account, const Character& character) {
    std::optional<Sheet> sheet =
        character.sheet.empty() ? MakeBeginner(world, character) : ReadCharacter(world, character.sheet);
    if (!sheet || !ReadStorage(world, account, sheet->inventory)) return {};
    if (!TakeBackAbsent(world, sheet->inventory)) return {};
    return sheet;
}

Sheet SheetLoadHead(const Character& character) {
    CReader in(character.sheet);
    return in.Get() == VERSION ? ReadHead(in) : Sheet();
}

bool SheetKeep(const Sheet& sheet, Account* account, Character* character) {
    std::vector<u8> own = WriteCharacter(sheet), shared = WriteStorage(sheet.inventory);
    if (own == character->sheet && shared == account->storage) return false;
    character->sheet = std::move(own);
    account->storage = std::move(shared);
    return true;
}

void SheetWriteItem(const ItemPtr& item, std::vector<u8>* bytes) {
    CWriter out;
    PutItem(out, {}, item);
    bytes->insert(bytes->end(), out.bytes.begin(), out.bytes.end());
}
