#include "Realm/Game/Books.h"

#include "Base/Math.h"
#include "Game/Item/ItemWire.h"
#include "Realm/Game/Items.h"
#include "Realm/Game/Missions.h"
#include "Realm/Game/Party.h"
#include "Realm/Realm.h"

namespace {

// A book that he carries, or null and a refusal.
Item* FindBook(Player& player, u32 itemId) {
    const std::optional<Place> place = ItemsReach(player, itemId);
    if (!place) return nullptr;
    Item& item = *player.sheet.inventory.At(*place);
    if (item.kind.book) return &item;
    Refuse(player, TEXT_CANNOT_USE);
    return nullptr;
}

const ItemBookRow& GetRow(const Item& book) {
    return ConstItemGetBook(book.kind.book->row);
}

void SetPages(Player& player, Item* book, u32 pages) {
    book->pages = pages;
    ItemDescribe(*player.session, *book);
}
// The book has folded its page away and opens again when it hears of its pages.
void RefusePages(Player& player, const Item& book, u32 text) {
    Refuse(player, text);
    ItemDescribe(*player.session, book);
}

void OnAction(Player& player, const ItemCmdBook& wish) {
    const Item* const book = FindBook(player, wish.bookItemId);
    if (!book) return;
    if (!(GetRow(*book).flags & BOOK_FLAG_ACTION)) return Refuse(player, TEXT_CANNOT_USE);
    if (!player.zone->map.isOutpost) return Refuse(player, TEXT_ONLY_IN_OUTPOSTS);
    const MapInfo* const mission = player.zone->realm.world.FindMap(player.zone->map.nextMap);
    if (!mission || mission->id != book->kind.book->mission) return Refuse(player, TEXT_NO_WAY);
    if (!PartyIsLeader(player)) return Refuse(player, TEXT_ONLY_LEADER);
    MissionEnter(*player.party, *mission);
}

void OnAddPage(Player& player, const ItemCmdBookAddPage& wish) {
    Item* const book = FindBook(player, wish.bookItemId);
    if (!book) return;
    const std::optional<Place> place = ItemsReach(player, wish.pageItemId);
    if (!place) return ItemDescribe(*player.session, *book);
    const ItemBookRow& row = GetRow(*book);
    const bool isFull = row.bookType == BOOK_TYPE_CIPHER && book->pages;
    if (wish.page >= row.pages.size() || isFull || book->pages >> wish.page & 1 ||
        row.pages[wish.page].itemKey != player.sheet.inventory.At(*place)->kind.number)
        return RefusePages(player, *book, TEXT_DOES_NOT_FIT);
    ItemsDestroy(player, *place, 1);
    SetPages(player, book, book->pages | 1u << wish.page);
    const Book& texts = *book->kind.book;
    if (texts.complete && book->pages == MathBitMaskCreate(static_cast<u32>(row.pages.size())))
        TellPlayer(player, texts.complete);
}

// The empty cell that he means, or else any.
std::optional<Place> FindCell(const Inventory& inventory, const ItemKind& page, u32 bagId, u32 cell) {
    if (!bagId) return inventory.FindFree(page);
    const u32 slot = inventory.FindBag(bagId);
    if (slot >= ITEM_CARRIED_BAGS) return {};
    const std::vector<ItemPtr>& cells = inventory.bags[slot].cells;
    if (cell == ITEM_CELL_ANY) cell = static_cast<u32>(std::ranges::find(cells, ItemPtr()) - cells.begin());
    if (cell >= cells.size() || cells[cell] || !Place{slot, cell}.IsFor(page)) return {};
    return Place{slot, cell};
}

void OnRemovePage(Player& player, const ItemCmdBookRemovePage& wish) {
    Item* const book = FindBook(player, wish.bookItemId);
    if (!book) return;
    const ItemBookRow& row = GetRow(*book);
    if (wish.page >= row.pages.size() || !(book->pages >> wish.page & 1) ||
        !(row.pages[wish.page].flags & BOOK_PAGE_REMOVABLE))
        return RefusePages(player, *book, TEXT_CANNOT_USE);
    const ItemKind* const kind = player.zone->realm.world.FindItem(row.pages[wish.page].itemKey);
    const std::optional<Place> place =
        kind ? FindCell(player.sheet.inventory, *kind, wish.bagId, wish.cell) : std::nullopt;
    if (!place) return RefusePages(player, *book, TEXT_BAGS_FULL);
    SetPages(player, book, book->pages & ~(1u << wish.page));
    ItemsPut(player, *place, MakeItem({kind, 1}, 0));
}

const CGameModule s_module({GameReceive<OnAction>(), GameReceive<OnAddPage>(), GameReceive<OnRemovePage>()});

}  // namespace

void BookOpen(Player& player, const Item& book) {
    constexpr u32 SOUND_PAGES = 332791;
    const Book& texts = *book.kind.book;
    for (u32 page = 0; page < texts.pages.size(); ++page) {
        ItemMsgBookPage msg{.book = texts.row, .page = page, .title{}, .titleMissing{}, .body{}, .cipherNote{}};
        const auto put = [](u32 text, auto& field) {
            if (text) CText(text).CopyTo(field);
        };
        put(texts.pages[page].title, msg.title);
        put(texts.pages[page].titleMissing, msg.titleMissing);
        put(texts.pages[page].body, msg.body);
        put(texts.pages[page].note, msg.cipherNote);
        player.session->Say(msg);
    }
    player.session->Say(ItemMsgBookOpen{.bookItemId = book.id, .soundFileId = SOUND_PAGES});
}
