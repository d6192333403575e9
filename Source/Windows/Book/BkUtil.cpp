#include "Windows/Book/BkUtil.h"

#include "Game/Item/ItemInventory.h"
#include "Text/TextApi.h"
#include "Windows/Book/BkInternal.h"

namespace {

BkContext* s_context;

const ItemBookPageDef& GetPageDef(u32 pageIndex) {
    const auto pages = ConstItemGetBook(BkContextGet().book).pages;
    ASSERT(pageIndex != PAGE_INDEX_TOC);
    ASSERT(pageIndex <= pages.size());
    return pages[pageIndex - 1];
}

const char16_t* TextOrNull(const char16_t* codedText) {
    return codedText && *codedText ? codedText : nullptr;
}

}  // namespace

void BkContextCreate() {
    ASSERT(!s_context);
    s_context = new BkContext;
}
void BkContextDestroy() {
    delete std::exchange(s_context, nullptr);
}
BkContext& BkContextGet() {
    ASSERT(s_context);
    return *s_context;
}

BkPageInfo BkUtilGetPageInfo(u32 pageIndex) {
    const BkContext& context = BkContextGet();
    if (pageIndex == PAGE_INDEX_TOC) return {pageIndex, 0, context.bookDef.pageCount != 0, {}, nullptr};
    const ItemBookPage texts = ItemCliGetBookPageTexts(context.itemId, pageIndex - 1);
    return {
        pageIndex,
        BkUtilFindPageItem(pageIndex),
        context.HasPage(pageIndex),
        {TextOrNull(texts.title), TextOrNull(texts.titleMissing), TextOrNull(texts.body), TextOrNull(texts.cipherNote)},
        &GetPageDef(pageIndex)};
}

u32 BkUtilFindPageItem(u32 pageIndex) {
    if (pageIndex == PAGE_INDEX_TOC || !ItemCliIsAvailable()) return 0;
    const u32 itemKey = GetPageDef(pageIndex).itemKey;
    return itemKey == ITEM_BOOK_KEY_NONE ? 0 : ItemCliFindItemByKey(itemKey, 0);
}

i32 BkUtilFindPageByItem(u32 itemId) {
    u32 itemKey;
    if (!ItemCliValidate(itemId) || !ItemCliGetItemKey(itemId, &itemKey)) return BK_NO_PAGE;
    for (const ItemBookPageDef& page : ConstItemGetBook(BkContextGet().book).pages)
        if (page.itemKey == itemKey) return static_cast<i32>(page.page + 1);
    return BK_NO_PAGE;
}

const char16_t* BkUtilGetBookName() {
    const char16_t* name;
    ItemCliGetInfoText(BkContextGet().itemId, 0, 1, 0, &name, nullptr);
    return name;
}

const char16_t* BkUtilGetPageTitle(const BkPageInfo& info) {
    if (info.pageIndex == PAGE_INDEX_TOC) return TextEncodeId(TEXT_BOOK_CONTENTS);
    return !info.hasPage && info.texts.titleMissing ? info.texts.titleMissing : info.texts.title;
}

u32 BkUtilGetPageDefCount() {
    return static_cast<u32>(ConstItemGetBook(BkContextGet().book).pages.size());
}
