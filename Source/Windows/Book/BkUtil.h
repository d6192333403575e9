#pragma once
#include "Game/Item/ItemCli.h"

// The book that is open, and its pages. Page 0 is the table of contents, page n the n-th row of the book's pages. All
// but the first two functions need an open window.

constexpr u32 PAGE_INDEX_TOC = 0;

struct BkContext {
    u32 itemId = 0;
    u32 book = ITEM_BOOKS;
    struct BookDef {
        u32 flags = 0;
        u32 coverFileId = 0;
        u32 coverTextId = 0;
        u32 bookType = BOOK_TYPES;
        u32 pageCount = 0;  // with the table of contents
        u32 pageMask = 0;   // bit n: page n + 1 is in the book
    } bookDef;

    bool HasPage(u32 pageIndex) const { return bookDef.pageMask >> (pageIndex - 1) & 1; }
};

void BkContextCreate();
void BkContextDestroy();
BkContext& BkContextGet();

struct BkPageInfo {
    u32 pageIndex;
    u32 pageItem;  // an item in the bags that would add the page, 0 none
    bool hasPage;
    ItemBookPage texts;              // coded; null where there is none
    const ItemBookPageDef* pageDef;  // null for the table of contents
};
BkPageInfo BkUtilGetPageInfo(u32 pageIndex);
u32 BkUtilFindPageItem(u32 pageIndex);  // 0 none
constexpr i32 BK_NO_PAGE = -1;
i32 BkUtilFindPageByItem(u32 itemId);  // the first page that the item fits, or BK_NO_PAGE
const char16_t* BkUtilGetBookName();
const char16_t* BkUtilGetPageTitle(const BkPageInfo& info);  // or null
u32 BkUtilGetPageDefCount();
