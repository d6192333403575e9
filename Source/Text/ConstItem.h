#pragma once
#include <span>

#include "Text/ConstColor.h"
#include "Text/TextId.h"

// Things of the game that no server describes: what crafters need, what PvP characters can have, and books.

constexpr u32 ITEM_ELEMENTS = 41;    // also: none
constexpr u32 ITEM_FORMULAS = 1498;  // also: none
constexpr u32 ITEM_PVP_ITEM_COUNT = 340;
constexpr u32 ITEM_PVP_UNLOCK_COUNT = 390;
constexpr u32 ITEM_BOOKS = 33;  // also: none
constexpr u32 ITEM_BOOK_PAGES = 18;

// ---- Crafting ----
enum EItemElementFlag : u32 {
    ITEM_ELEMENT_RARE = 0x1,        // its tip says where it comes from
    ITEM_ELEMENT_NOT_STORED = 0x2,  // has no place in the storage for materials
};
struct ItemElementRow {
    u32 name = TEXT_NONE;
    u32 flags = 0;
    u32 displayIndex = ITEM_ELEMENTS;  // ITEM_ELEMENTS: never shown
};
const ItemElementRow& ConstItemGetElement(u32 element);

struct ItemFormulaPart {
    u32 element;
    u32 amount;
};
struct ItemFormulaRow {
    u32 gold = 0;
    u32 skillPoints = 0;
    std::span<const ItemFormulaPart> parts;
};
const ItemFormulaRow& ConstItemGetFormula(u32 formula);

// ---- PvP characters ----
struct ItemPvpRow {
    u32 fileId = 0;  // 0: there is no such item
    u32 name = TEXT_NONE;
    u32 type = 0;
    u32 word = 0;
    u32 profession = 11;  // any
    u32 chapter = 0;
    u32 flags = 0;                   // EItemFlag
    std::span<const u32> modifiers;  // as items have them
};
const ItemPvpRow& ConstItemPvpGetItem(u32 index);

struct ItemPvpUnlockRow {
    u32 fileId = 0;  // 0: there is no such upgrade
    u32 word = 0;
    u32 type = 0;
    u32 chapter = 0;
    u32 flags = 0;
    u32 hidden = 0;  // bit 0
    u32 profession = 11;
    u32 sortKey = 0;
};
const ItemPvpUnlockRow& ConstItemPvpGetUnlock(u32 index);

// ---- Books ----
constexpr u32 ITEM_BOOK_KEY_NONE = 0xFFFFFFFF;
enum EItemBookType : u32 {
    BOOK_TYPE_TURNING,     // leaves that turn
    BOOK_TYPE_CIPHER,      // one page at a time, out of a case
    BOOK_TYPE_COLLECTION,  // a grid of things
    BOOK_TYPE_SCROLL,      // one page
    BOOK_TYPES,            // also: none
};
enum EItemBookFlag : u32 {
    BOOK_FLAG_ACTION = 0x2,  // it has a button for ItemCliBookAction
};
enum EItemBookPageFlag : u32 {
    BOOK_PAGE_ITEM_PICTURE = 0x1,  // fileId is an item's model
    BOOK_PAGE_SMALL_PICTURE = 0x2,
    BOOK_PAGE_REMOVABLE = 0x4,
};
struct ItemBookPageDef {
    u32 itemKey = ITEM_BOOK_KEY_NONE;  // of the item that adds the page
    u32 page = 0;                      // from 0 on
    u32 flags = 0;                     // EItemBookPageFlag
    u32 fileId = 0;                    // its picture, 0 none
};
struct ItemBookRow {
    u32 bookId = ITEM_BOOKS;
    u32 bookType = BOOK_TYPES;
    u32 flags = 0;  // EItemBookFlag
    u32 coverText = TEXT_NONE;
    u32 coverFileId = 0;
    std::span<const ItemBookPageDef> pages;
};
const ItemBookRow& ConstItemGetBook(u32 book);
