#pragma once
#include <array>
#include <utility>

#include "Frame/Controls/CtlFrameList.h"
#include "Game/UiMsg.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiCtl.h"
#include "Windows/Hud/GmHudInternal.h"
#include "Windows/Party/PtUtil.h"

// What the lists of parties, tournaments and feats are made of.

// ---- Who belongs to a party ----
constexpr u32 PT_MEMBERSHIP_MSGS[] = {
    // their records begin with the party
    UI_MSG_PARTY_HENCHMAN_ADDED, UI_MSG_PARTY_HENCHMAN_REMOVED,   UI_MSG_PARTY_HENCHMEN_CLEARED,
    UI_MSG_PARTY_HERO_ADDED,     UI_MSG_PARTY_HERO_REMOVED,       UI_MSG_PARTY_PLAYER_ADDED,
    UI_MSG_PARTY_PLAYER_REMOVED, UI_MSG_PARTY_EXTRA_SIZE_CHANGED,
};
template <auto METHOD>
constexpr auto PT_MEMBERSHIP_HANDLERS = [] {
    std::array<UiHandler, arrsize(PT_MEMBERSHIP_MSGS)> handlers;
    for (u32 i = 0; i < handlers.size(); ++i) {
        handlers[i] = UiOn<0u, METHOD>();
        handlers[i].msgId = PT_MEMBERSHIP_MSGS[i];
    }
    return handlers;
}();
// A row of HANDLERS: the method hears of all of them. It takes the party (const u32&), or nothing.
template <auto METHOD>
constexpr UiHandler PtOnMembership() {
    return UiOnAll(PT_MEMBERSHIP_HANDLERS<METHOD>);
}

// ---- Lists ----
FrameId PtCreateView(FrameId parentId, u32 styles, i32 childCode, u32 pageStyles, FrameMsgProc pageProc,
                     FrameParam pageParam = {});  // that scrolls up and down

// ---- Pictures ----
struct PtSheet {
    u32 fileId;
    Coord2u dims, cell;
    u32 count;
};

// Gives the class T, made with UiCtlProc, the images of its `SHEET`.
template <class T>
class TPtImages {
public:
    static void Register() {
        ASSERT(!sm_buttonImageList);
        sm_buttonImageList = UiCutImages(T::SHEET.fileId, T::SHEET.dims, T::SHEET.cell, T::SHEET.count);
    }
    static void Unregister() { HandleClose(std::exchange(sm_buttonImageList, {})); }

protected:
    static inline HFrameImageList sm_buttonImageList;
};

void PtAddHighlight(FrameId frameId, const Rect4f& rect, u32 layer, HGrModel* model = nullptr);
// An image at the bottom, and the highlight over it while the pointer is there.
void PtDrawButton(FrameId frameId, const FrameMsgDraw& draw, const Rect4f& rect, HFrameImageList images, u32 image);
