#pragma once
#include <span>

#include "Ui/Core/UiCtl.h"
#include "Ui/Core/UiInterfaceState.h"

// Screens around the account that lead through several pages. A table says what is seen on which page; what was made
// for one stays, hidden, for the way back.

enum EActWizardRow : u32 {
    ACT_ROW_FOCUS = 0x1,      // gets the keyboard focus with its page
    ACT_ROW_WITH_BACK = 0x2,  // only seen when there is a way back
    ACT_ROW_WITH_NEXT = 0x4,  // only enabled when there is a way on
    ACT_ROW_PAGE = 0x8,       // framed
};
struct ActWizardRow {
    i32 code;
    const char16_t* name;
    FrameMsgProc proc;
    u32 textId;  // its create parameter; 0: none
    u32 styles;
    u64 states;  // bit n: page n
    i32 layer;
    u32 flags;
};
constexpr u64 ACT_ALL_STATES = ~u64{0};

class CActWizard : public CUiCtl {
protected:
    CActWizard(std::span<const ActWizardRow> rows, u32 states, i32 titleCode)
        : m_state(states), m_rows(rows), m_titleCode(titleCode) {}

    struct Page {
        u32 titleId;
        const char16_t* form;
    };
    virtual Page GetPage(u32 state) const = 0;

    void LayOut();  // after each change of the state
    void Close();   // fades away

    // Texts may come late: nothing else changes, least of all which buttons can be pressed.
    void OnFrameLanguage(const FrameMsgLanguage&) override {
        FrameSetForm(m_frameId, GetPage(m_state.GetState()).form);
    }

    CUiInterfaceState m_state;

private:
    const std::span<const ActWizardRow> m_rows;
    const i32 m_titleCode;
    bool m_isClosing = false;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<FRAME_MSG_LANGUAGE, &CActWizard::OnFrameLanguage>()};
};

// The valley behind a page, added to it. Class flags choose the part of it.
u32 ActIllustrationProc(const FrameHdr* hdr, const void* msg, void* out);
constexpr u32 ACT_ILLUSTRATION_OTHER = 0x1;  // picture
constexpr u32 ACT_ILLUSTRATION_SECOND = 0x4;
constexpr u32 ACT_ILLUSTRATION_THIRD = 0x8;

u32 ActEdContentProc(const FrameHdr* hdr, const void* msg, void* out);  // a page: what the account holds
