#pragma once
#include "Frame/Controls/CtlText.h"
#include "Graphics/GrFont.h"
#include "Net/NetShop.h"
#include "Pregame/Store/StoreCart.h"
#include "Text/ConstFont.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiCtl.h"

// What the frames of the store share, and how they speak to each other besides the store's broadcasts.

namespace IUi::Store {

constexpr f32 FADE_SECONDS = 0.25f;
constexpr GrColor COLOR_WHITE = 0xFFFFFFFF;
constexpr u32 TEXT_CHECKOUT = 38536;

// ---- Children and pictures that many of them have ----
FrameId AddMarkup(FrameId parentId, i32 child, u32 textId, const UiTextLook& look = {});
FrameId AddImage(FrameId parentId, i32 child, u32 fileId, Size2f size);  // a file of 0: none yet
FrameId AddRule(FrameId parentId, i32 child);                            // a line to be stretched
void SetImage(FrameId imageId, u32 fileId, Size2f size, Size2f texSize = {1, 1});
HGrMaterial CreateMaterial(u32 fileId);  // to be closed

void DrawArt(FrameId frameId, const Rect4f& rect, u32 fileId, Coord2u dims, u32 layer, Coord2u sourceDims = {});
void DrawBackground(FrameId frameId, const FrameMsgDraw& draw, u32 fileId, Coord2u dims, Coord2u sourceDims = {});

void PlayClick();
void ShowEntry(u32 entryId);  // its details, in its category
u32 GetCategoryName(u32 category);

// ---- Art that several frames draw ----
constexpr u32 FILE_TAB_STRIP = 200548;
constexpr Coord2u TAB_STRIP_DIMS{256, 64};
constexpr u32 FILE_STRIP = 296979;  // under headlines
constexpr Coord2u STRIP_DIMS{32, 32}, STRIP_SOURCE{32, 24};
constexpr Coord2u BANNER_DIMS{1024, 256};

// ---- Small classes ----
constexpr u32 STORE_PANEL_POPUP = 0x1;  // class flag
u32 StorePanelProc(const FrameHdr* hdr, const void* msg, void* out);
u32 StoreHoverProc(const FrameHdr* hdr, const void* msg, void* out);
u32 StoreBadgeProc(const FrameHdr* hdr, const void* msg, void* out);  // create parameter: which of the two

constexpr u32 STORE_PRICE_MSG_SET = 92;  // StorePriceInfo, which may also be the create parameter
u32 StorePriceProc(const FrameHdr* hdr, const void* msg, void* out);
const char16_t* StoreFormatPrice(u32 currency, f32 amount);  // coded

constexpr u32 STORE_TOTALS_MSG_SET = FRAME_MSG_EX;  // NetShopCheckoutReply
u32 StoreTotalsProc(const FrameHdr* hdr, const void* msg, void* out);

// ---- Browsing ----
u32 StoreStartProc(const FrameHdr* hdr, const void* msg, void* out);
u32 StoreCategoriesProc(const FrameHdr* hdr, const void* msg, void* out);
u32 StoreCategoryListProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 STORE_PROMO_NOTIFY_CLICK = FRAME_NOTIFY_EX;  // of the page, and with its id of the banner
u32 StorePromoProc(const FrameHdr* hdr, const void* msg, void* out);
u32 StorePromoBannerProc(const FrameHdr* hdr, const void* msg, void* out);  // create parameter: the promotion's id

constexpr u32 STORE_TILE_STYLE_COMPACT = 0x2000;
constexpr u32 STORE_TILE_STYLE_LARGE = 0x4000;
u32 StoreTileProc(const FrameHdr* hdr, const void* msg, void* out);  // create parameter: entry id

constexpr u32 STORE_PAGE_MSG_RESET = FRAME_MSG_EX;
constexpr u32 STORE_PAGE_NOTIFY_FIND_CART = FRAME_NOTIFY_EX;  // data: Rect4f to answer, in the page
u32 StorePageProc(const FrameHdr* hdr, const void* msg, void* out);

struct StoreFlight {  // of a picture into the cart
    u32 fileId;
    Coord2f start;
    Size2f startSize;
    Coord2f end{};
    Size2f endSize{};
};
constexpr u32 STORE_DETAILS_MSG_SHOW = FRAME_MSG_EX;       // value: entry id
constexpr u32 STORE_DETAILS_NOTIFY_ADD = FRAME_NOTIFY_EX;  // data: StoreFlight without its end
u32 StoreDetailsProc(const FrameHdr* hdr, const void* msg, void* out);

struct StoreSkillCounts {
    u32 core = 0, campaign = 0;
};
constexpr u32 STORE_SKILL_LIST_MSG_SHOW = FRAME_MSG_EX;  // value: entry id; out StoreSkillCounts
u32 StoreSkillListProc(const FrameHdr* hdr, const void* msg, void* out);

enum EStoreNavBarMsg : u32 {
    STORE_NAV_BAR_MSG_GET_CART_RECT = 85,  // out Rect4f
    STORE_NAV_BAR_MSG_LEAVE,
    STORE_NAV_BAR_MSG_PULSE,  // value
};
enum EStoreNavBarNotify : u32 { STORE_NAV_BAR_NOTIFY_CHECKOUT = 84, STORE_NAV_BAR_NOTIFY_LEAVE };
u32 StoreNavBarProc(const FrameHdr* hdr, const void* msg, void* out);

// ---- Buying ----
constexpr u32 STORE_CART_LIST_STYLE_CHECKOUT = 0x1000;  // wide, and without buttons
enum EStoreCartListNotify : u32 {
    STORE_CART_LIST_NOTIFY_CHANGED = 84,  // param: there are lines
    STORE_CART_LIST_NOTIFY_CHECKOUT,
    STORE_CART_LIST_NOTIFY_CLOSE,
};
u32 StoreCartListProc(const FrameHdr* hdr, const void* msg, void* out);

struct StoreCheckoutRequest {
    u32 count = 0;
    u32 productIds[NET_SHOP_CHECKOUT_LINES] = {};
    u32 quantities[NET_SHOP_CHECKOUT_LINES] = {};
};
static_assert(STORE_ENTRIES <= NET_SHOP_CHECKOUT_LINES);
enum EStoreCheckoutMsg : u32 {
    STORE_CHECKOUT_MSG_GET = FRAME_MSG_EX,  // out StoreCheckoutRequest; it then waits for the reply
    STORE_MSG_UPDATE_CART,
};
enum EStoreCheckoutNotify : u32 {
    STORE_CHECKOUT_NOTIFY_CHANGED = FRAME_NOTIFY_EX,  // param: the page is complete
    STORE_CHECKOUT_NOTIFY_TIMEOUT,
};
u32 StoreCheckoutProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 STORE_CONFIRM_MSG_SET = FRAME_MSG_EX;  // NetShopCheckoutReply
enum EStoreConfirmNotify : u32 { STORE_CONFIRM_NOTIFY_LEAVE = FRAME_NOTIFY_EX, STORE_CONFIRM_NOTIFY_CONTINUE };
u32 StoreConfirmProc(const FrameHdr* hdr, const void* msg, void* out);

}  // namespace IUi::Store
