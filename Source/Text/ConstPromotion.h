#pragma once
#include "Base/Types.h"

// What is said about promotions. A promotion is what the account may try; its feature says from whom it has that.

enum EPromotionFeature : u32 {
    PROMOTION_FEATURE_FIRST = 78,  // has texts of its own, without a link
    PROMOTION_FEATURE_TWO_SHOPS = 79,
    PROMOTION_FEATURE_SHOP = 81,
    PROMOTION_FEATURE_LAST = 97,
    PROMOTION_FEATURE_NONE = 132,
};

u32 ConstAccountPromotionGetNumber(u32 promotion);  // the file of its picture
u32 ConstAccountFeatureGetLinkNumber(u32 feature);  // the same, or 0

// String ids.
u32 ConstAccountPromotionGetNameText(u32 promotion, u32 feature);
u32 ConstAccountPromotionGetDetailText(u32 promotion, u32 feature);
u32 ConstAccountFeatureOfferText(u32 feature);
u32 ConstAccountFeatureTimedText(u32 feature);
u32 ConstAccountFeatureCountdownText(u32 feature);
