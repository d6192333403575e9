#pragma once
#include "Windows/Item/GmDoll.h"
#include "Windows/Item/GmItemFrame.h"
#include "Windows/Look/GmLook.h"

// What the windows of looks are made of.

// ---- Dyes ----
constexpr u32 DYE_SLOTS = 4;
enum EDyeChild : i32 {
    DYE_CHILD_APPLY = 0,
    DYE_CHILD_CANCEL = 1,
    DYE_CHILD_SLOTS = 2,
    DYE_CHILD_PREVIEW = 6,
    DYE_CHILD_WARNING = 8
};

// How often each dye is in a mixed colour, in two bits each: the order of mixing doesn't matter.
u32 DyeColorCounts(u32 color);

// ---- The stylist ----
enum EStylistChild : i32 {
    STYLIST_CHILD_APPLY = 0,
    STYLIST_CHILD_CANCEL = 1,
    STYLIST_CHILD_RANDOM = 3,
    STYLIST_CHILD_PREVIEW = 4,
    STYLIST_CHILD_VOUCHERS = 10,
    STYLIST_CHILD_COST = 11,
    STYLIST_CHILD_OTHER_SEX = 12,
    STYLIST_CHILD_SHOW_HELM = 13,
    STYLIST_CHILD_PICKERS = 14,  // hair style, hair colour, face, skin colour
    STYLIST_CHILD_HEIGHT = 18,
    STYLIST_CHILD_ASK = 19,
};
// The appearance word in which a choice of that slot is shown to the player.
u32 StylistGetSample(u32 base, u32 slot, u32 index);

// ---- Mercenaries ----
enum EMercenaryChild : i32 {
    MERCENARY_CHILD_RELEASE = 0,
    MERCENARY_CHILD_CANCEL = 1,
    MERCENARY_CHILD_CREATE = 2,
    MERCENARY_CHILD_PREVIEW = 3,
    MERCENARY_CHILD_CHATTER = 4,
    MERCENARY_CHILD_CHATTER_TEXT = 5,
    MERCENARY_CHILD_INFO = 6,
    MERCENARY_CHILD_PICKER = 7,
    MERCENARY_CHILD_CONFIRM = 8,
};

// ---- Figures ----

// The equipment of the controlled character, as far as the mask of equipment slots goes. Of the costumes the bits of
// ECharVisibility in `places` decide.
constexpr u32 LOOK_IN_GAME = 0x55, LOOK_IN_OUTPOST = 0xAA;
void LookDress(FrameId dollId, u32 equipMask, u32 places);

u32 LookGetOwn();  // the appearance word of the controlled character
u32 LookReplace(u32 appearance, u32 slot, u32 value);

// Lets figures appear. Its frame hands its timers on to it.
class CLookFade {
public:
    void Start(FrameId frameId);
    f32 Advance(FrameId frameId, const FrameMsgTimer& timer);  // the opacity that is due

private:
    f32 m_elapsed = 0;
};

// The large figure, which fades in whenever it is another.
class CLookPreview : public CUiCtl {
public:
    static constexpr FrameMsgProc BASE = GmDollProc;
    static constexpr FrameParam BASE_PARAM{};

protected:
    void Focus(u32 focusMode) const;  // on creation; the player can zoom to it
    void FadeIn();

private:
    void OnFrameTimer(const FrameMsgTimer& timer) override;

    CLookFade m_fade;
};

// A row of small figures, of which one is chosen.
enum ELookPickerMsg : u32 {  // values
    LOOK_PICKER_MSG_SET_COUNT = FRAME_MSG_EX,
    LOOK_PICKER_MSG_SELECT,
    LOOK_PICKER_MSG_REFRESH,  // all figures may look different
    LOOK_PICKER_MSG_EX,
};
class CLookPicker : public CUiCtl {
protected:
    virtual bool Show(FrameId dollId, u32 index) const = 0;  // false: nobody stands there

    void OnFrameCreate(FrameParam createParam) override;
    void Refresh();

private:
    FrameId GetFigure(u32 index) const;
    void OnFrameNotify(const FrameMsgNotify& notify) override;
    void OnFrameTimer(const FrameMsgTimer& timer) override;
    void SetCount(u32 count);
    void Select(u32 index);
    void ScrollToSelected();

    u32 m_iconCount = 0;
    u32 m_selected = 0;
    u64 m_occupied = 0;  // bits: somebody stands there
    bool m_isScrollDue = false;
    CLookFade m_fade;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<LOOK_PICKER_MSG_SET_COUNT, &CLookPicker::SetCount>(),
                                             UiOn<LOOK_PICKER_MSG_SELECT, &CLookPicker::Select>(),
                                             UiOn<LOOK_PICKER_MSG_REFRESH, &CLookPicker::Refresh>()};
};
constexpr u32 LOOK_PICKER_NOTIFY_PICK = 9;  // param: index
