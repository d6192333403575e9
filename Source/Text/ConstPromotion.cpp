/*
 * Looks up pictures, links and string ids for promotions and their features. A promotion must be a
 * valid index of s_promotions where it is looked up, but a feature may be any number, since each
 * look-up by feature has a fallback.
 */
#include "Text/ConstPromotion.h"

#include "Base/Assert.h"

namespace {

struct Promotion {
    u32 name;
    u32 number;
};
constexpr Promotion s_promotions[] = {{91, 164429}, {92, 164431},    {51763, 205456}, {91, 164429},    {91, 164429},
                                      {92, 164431}, {51763, 205456}, {57877, 326477}, {82798, 257830}, {82798, 257830}};

const Promotion& Get(u32 promotion) {
    ASSERT(promotion < arrsize(s_promotions));
    return s_promotions[promotion];
}

struct Retailer {  // from PROMOTION_FEATURE_TWO_SHOPS on
    u32 detail;
    u32 linkNumber;
};
constexpr u32 TEXT_DETAIL = 73491;
constexpr Retailer s_retailers[] = {{82766, 345011}, {TEXT_DETAIL, 344388}, {88083, 359267}, {88082, 359265}};

Retailer GetRetailer(u32 feature) {
    // Features 79 to 82 hit the table, so 81 takes entry 2 with link 359267. For 78 the unsigned
    // difference wraps, and it gets the fallback with link 0, as any feature from 83 on does.
    const u32 index = feature - PROMOTION_FEATURE_TWO_SHOPS;
    return index < arrsize(s_retailers) ? s_retailers[index] : Retailer{TEXT_DETAIL, 0};
}

}  // namespace

u32 ConstAccountPromotionGetNumber(u32 promotion) {
    return Get(promotion).number;
}

u32 ConstAccountFeatureGetLinkNumber(u32 feature) {
    return GetRetailer(feature).linkNumber;
}

u32 ConstAccountPromotionGetNameText(u32 promotion, u32 feature) {
    return feature == PROMOTION_FEATURE_TWO_SHOPS ? 82764 : Get(promotion).name;
}

u32 ConstAccountPromotionGetDetailText(u32, u32 feature) {
    return GetRetailer(feature).detail;
}

u32 ConstAccountFeatureOfferText(u32 feature) {
    if (feature == PROMOTION_FEATURE_FIRST) return 82404;
    // 79 to 97 give 82405; whatever else gets here, such as PROMOTION_FEATURE_NONE, gives 81955.
    return feature > PROMOTION_FEATURE_FIRST && feature <= PROMOTION_FEATURE_LAST ? 82405 : 81955;
}

u32 ConstAccountFeatureTimedText(u32 feature) {
    return feature == PROMOTION_FEATURE_FIRST ? 82799 : 81953;
}

u32 ConstAccountFeatureCountdownText(u32 feature) {
    return feature == PROMOTION_FEATURE_FIRST ? 82800 : 81954;
}
