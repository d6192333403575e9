#include "Realm/Catalog.h"

#include "Base/Assert.h"

// Any text is read as the catalog of the realm's shop, and all of it ordered again and again.

extern "C" int LLVMFuzzerTestOneInput(const u8* bytes, std::size_t size) {
    CCatalog catalog;
    const bool isLoaded = catalog.Load({reinterpret_cast<const char*>(bytes), size});
    ASSERT(isLoaded || !catalog.IsOpen());
    ASSERT(catalog.GetProducts().size() <= NET_SHOP_ITEMS && catalog.GetCurrency() < NET_SHOP_CURRENCIES);
    Holdings holdings;
    for (const u32 quantity : {1u, 250u, 0xFFFFFFFFu, 0u}) {
        for (const Product& product : catalog.GetProducts()) {
            const OrderLine line{product.id, quantity};
            const Holdings before = holdings;
            u64 cents = 0;
            const bool isSold = catalog.Sell({&line, 1}, &holdings, &cents) == ORDER_POSSIBLE;
            ASSERT(isSold == (holdings != before) && isSold == (cents > 0));
            ASSERT(holdings.features.size() <= Holdings::MAX_FEATURES);
        }
    }
    return 0;
}
