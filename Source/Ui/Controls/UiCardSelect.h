#pragma once
#include "Frame/FrApi.h"

// A row of picture cards on an arc, of which the player picks one. The create parameter is a CardSelectParams*. A card
// is known by its index.
//
//   const CardSelectParams params{0.6f, 0.6f, -0.2f, 0, 1, 4};
//   const FrameId id = FrameCreate(m_frameId, FRAME_STYLE_FILL, CHILD_CARDS, UiCardSelectProc, &params);
//   UiCardSelectAdd(id, true, material);
//   UiCardSelectSetCaption(id, 0, 0, TextEncodeId(380));

u32 UiCardSelectProc(const FrameHdr* hdr, const void* msg, void* out);

struct CardSelectParams {
    f32 cardWidth, cardHeight;  // the view is about 2 wide
    f32 edgeDepth, centerDepth;
    f32 textScale;
    u32 visibleCards;  // at least 2
};

enum ECardSelectNotify : u32 {
    CARD_SELECT_NOTIFY_HOVER = FRAME_NOTIFY_EX,  // CardSelectHover
    CARD_SELECT_NOTIFY_SELECT,                   // CardSelectChoice
    CARD_SELECT_NOTIFY_DISABLED,                 // value: a disabled card that was clicked
};
struct CardSelectHover {
    u32 isHovered;
    u32 index;
};
struct CardSelectChoice {
    u32 isActivated;  // by a double click or with the gamepad
    u32 index;
};

enum ECardSelectMsg : u32 {
    CARD_SELECT_MSG_ADD = FRAME_MSG_EX,  // CardSelectCardParams
    CARD_SELECT_MSG_CLEAR,
    CARD_SELECT_MSG_DISABLE,       // value
    CARD_SELECT_MSG_ENABLE,        // value
    CARD_SELECT_MSG_GET_SELECTED,  // out u32
    CARD_SELECT_MSG_IS_VISIBLE,    // value, out u32
    CARD_SELECT_MSG_RESTART,
    CARD_SELECT_MSG_SELECT,       // value
    CARD_SELECT_MSG_SET_PICTURE,  // CardSelectPicture
    CARD_SELECT_MSG_SET_CAPTION,  // CardSelectCaption
};
struct CardSelectCardParams {
    u32 isEnabled;
    HGrMaterial material;
    Coord2f texFrom, texTo;  // upper left and lower right corner of the picture, in texture coordinates
};
struct CardSelectPicture {
    u32 index;
    HGrMaterial material;
};
constexpr u32 CARD_SELECT_CAPTION_VERTICAL = 0x1;
struct CardSelectCaption {
    u32 index;
    u32 flags;
    FrameId reserved;
    const char16_t* text;  // coded
};

void UiCardSelectAdd(FrameId frameId, bool isEnabled, HGrMaterial material, Coord2f texFrom = {0, 0},
                     Coord2f texTo = {1, 1});
void UiCardSelectClear(FrameId frameId);
void UiCardSelectEnable(FrameId frameId, u32 index, bool enable);
u32 UiCardSelectGetSelected(FrameId frameId);  // -1: none
bool UiCardSelectIsVisible(FrameId frameId, u32 index);
void UiCardSelectRestart(FrameId frameId);            // the cards come flying in again
void UiCardSelectSelect(FrameId frameId, u32 index);  // without a notification
void UiCardSelectSetPicture(FrameId frameId, u32 index, HGrMaterial material);
void UiCardSelectSetCaption(FrameId frameId, u32 index, u32 flags, const char16_t* codedText);
