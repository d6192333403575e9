/*
 * Reads the shop's catalog from text and works out what an order gives and costs. Load takes the
 * text line by line: settings first, then a bracketed id for each product with its properties
 * below. It checks the finished products and only then replaces the catalog. Sell tries an order
 * on a copy of the holdings and hands the copy over if every line is possible.
 */
#include "Realm/Catalog.h"

#include <algorithm>
#include <charconv>
#include <string>

#include "Base/Log.h"

// ---- The text ----

static std::string_view Trim(std::string_view text) {
    constexpr char BLANKS[] = " \t\r";
    // Text of nothing but blanks has no first character to keep and becomes an empty view. The
    // carriage return is a blank so that lines ending in CR LF read alike.
    const std::size_t first = text.find_first_not_of(BLANKS);
    return first == text.npos ? std::string_view() : text.substr(first, text.find_last_not_of(BLANKS) + 1 - first);
}

// Takes what stands before the separator off the text, or all of it.
static std::string_view Take(std::string_view* text, char separator) {
    const std::string_view first = text->substr(0, text->find(separator));
    // The separator goes too: from "a=b" this returns "a" and leaves "b". Without a separator the
    // minimum keeps the removal within the text, which ends up empty.
    text->remove_prefix(std::min(first.size() + 1, text->size()));
    return Trim(first);
}

static bool ReadDigits(std::string_view text, u32* number, int base = 10) {
    const auto [end, error] = std::from_chars(text.begin(), text.end(), *number, base);
    // All of the text must be digits: "12x" stops early, and empty text or a number too large for
    // 32 bits sets the error.
    return error == std::errc() && end == text.end();
}

static bool ReadNumber(std::string_view text, u32* number) {
    return text.starts_with("0x") ? ReadDigits(text.substr(2), number, 16) : ReadDigits(text, number);
}

static bool ReadPrices(std::string_view text, Product* product) {
    constexpr u32 MAX_WHOLE = 9999;
    for (u32& cents : product->cents) {
        std::string_view price = Take(&text, ',');
        u32 whole;
        // "19.99" gives 19 and leaves "99", so 1999 cents. Exactly two digits must follow the
        // point: "5" and "5.5" are refused.
        if (!ReadDigits(Take(&price, '.'), &whole) || whole > MAX_WHOLE || price.size() != 2 ||
            !ReadDigits(price, &cents))
            return false;
        cents += 100 * whole;
    }
    // Text left over means more prices than there are currencies.
    return text.empty();
}

static bool ReadProperty(std::string_view key, std::string_view value, Product* product) {
    constexpr struct {
        std::string_view key;
        u32 Product::*number;
    } NUMBERS[] = {{"Access", &Product::access},
                   {"Rights", &Product::rights},
                   {"Feature", &Product::feature},
                   {"Most", &Product::most},
                   {"Needs", &Product::needs}};
    // A key that is neither here nor "Prices" makes the line unusable, so a misspelt one is
    // noticed.
    for (const auto& property : NUMBERS)
        if (key == property.key) return ReadNumber(value, &(product->*property.number));
    return key == "Prices" && ReadPrices(value, product);
}

bool CCatalog::ReadSetting(std::string_view key, std::string_view value) {
    constexpr u32 HALVING = 0x14;  // promotions with which the client shows other prices than the catalog's
    // The currency is used as an index into a product's prices, hence the limit.
    if (key == "Currency") return ReadNumber(value, &m_currency) && m_currency < NET_SHOP_CURRENCIES;
    return key == "Promotions" && ReadNumber(value, &m_promotions) && !(m_promotions & HALVING);
}

bool CCatalog::Read(std::string_view line) {
    // A semicolon starts a remark. A line that is empty without it is fine.
    line = Take(&line, ';');
    if (line.empty()) return true;
    if (line.starts_with('[')) {
        u32 id;
        // An id may stand only once, since Find would never reach a second product with it.
        if (!line.ends_with(']') || !ReadNumber(line.substr(1, line.size() - 2), &id) || Find(id)) return false;
        m_products.push_back({.id = id});
        return m_products.size() <= NET_SHOP_ITEMS;
    }
    const std::string_view key = Take(&line, '='), value = Trim(line);
    // The first product ends the settings: after it, "Currency" is just an unknown property. A
    // line without "=" has an empty value, which can't be read.
    return m_products.empty() ? ReadSetting(key, value) : ReadProperty(key, value, &m_products.back());
}

// Empties the catalog before reading, so a failed load leaves the shop closed and not with its
// earlier goods. Empty text counts as loaded but sells nothing.
bool CCatalog::Load(std::string_view text) {
    *this = {};
    CCatalog loaded;
    for (u32 number = 1; !text.empty(); ++number) {
        const std::string_view line = Take(&text, '\n');
        if (loaded.Read(line)) continue;
        LogMsg(LOG_ERROR, "The shop stays closed: line %u of its catalog can't be used: '%S'", number,
               std::string(line.substr(0, 80)).c_str());
        return false;
    }
    for (const Product& product : loaded.m_products) {
        // A price of 0 counts as missing, whether it was left out or written as "0.00".
        const bool hasPrices = !std::ranges::count(product.cents, 0u);
        if (hasPrices && (product.access || product.rights || product.feature)) continue;
        LogMsg(LOG_ERROR, "The shop stays closed: product %u of its catalog %S", product.id,
               hasPrices ? "gives nothing" : "lacks a price");
        return false;
    }
    *this = std::move(loaded);
    return true;
}

// ---- Orders ----

const Product* CCatalog::Find(u32 productId) const {
    const auto found = std::ranges::find(m_products, productId, &Product::id);
    return found == m_products.end() ? nullptr : &*found;
}

// Adds to the holdings before its last checks, so after a refusal they may be half changed. Sell
// therefore passes a copy.
static bool Give(const Product& product, u32 quantity, Holdings* holdings) {
    constexpr u32 MAX_QUANTITY = 250;
    const bool isUnique = product.access || product.rights;
    if (quantity > (isUnique ? 1 : MAX_QUANTITY)) return false;
    // Refused only if every bit is held already: a product with access 0x3 can still be bought by
    // who has 0x1, because 0x2 is new.
    if (isUnique && !(product.access & ~holdings->access) && !(product.rights & ~holdings->rights)) return false;
    holdings->access |= product.access;
    holdings->rights |= product.rights;
    if (!product.feature) return true;
    // Added in 64 bits so that the sum can't wrap. With 3 held and at most 4 allowed, 1 more is
    // given and 2 are refused.
    if (u64{holdings->Count(product.feature)} + quantity > product.most) return false;
    holdings->features[product.feature] += quantity;
    // A feature that is new to the account may be one too many for the message that lists them.
    return holdings->features.size() <= Holdings::MAX_FEATURES;
}

EOrderFault CCatalog::Sell(std::span<const OrderLine> order, Holdings* holdings, u64* totalCents) const {
    if (order.empty()) return ORDER_MALFORMED;
    // The copy is carried from line to line, so two lines with the same product count together
    // against its limits.
    Holdings after = *holdings;
    u64 cents = 0;
    for (const OrderLine& line : order) {
        const Product* const product = Find(line.productId);
        if (!line.quantity) return ORDER_MALFORMED;
        if (!product) return ORDER_NOT_SOLD;
        if (!Give(*product, line.quantity, &after)) return ORDER_TOO_MANY;
        cents += u64{product->cents[m_currency]} * line.quantity;
    }
    // Runs after all lines have been given, so their order doesn't matter. One of the needed bits
    // is enough: needs 0x6 is met by access 0x2. Find can't fail here, as the first loop has found
    // each product.
    for (const OrderLine& line : order)  // the campaign may be one of the same order
        if (const u32 needs = Find(line.productId)->needs; needs && !(needs & after.access))
            return ORDER_NEEDS_CAMPAIGN;
    *holdings = std::move(after);
    *totalCents = cents;
    return ORDER_POSSIBLE;
}
