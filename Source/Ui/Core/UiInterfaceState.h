#pragma once
#include "Base/Array.h"

// Which page of a screen is showing, and where "next" and "back" lead from it. The screen numbers its pages from 0
// and builds the current one after each call. Every broken precondition is a fault of the screen.
//
//   m_state.SetNext(PAGE_NAME);  // the choice on this page decides
//   ShowPage(m_state.Forward());

class CUiInterfaceState {
public:
    static constexpr u32 NONE = 0xFFFFFFFF;

    CUiInterfaceState(u32 states, u32 initialState);
    explicit CUiInterfaceState(u32 states);  // SetState comes before anything else

    u32 GetState() const { return m_state; }
    u32 GetNextState() const;  // NONE when nothing leads on
    u32 GetPrev() const;
    bool ValidateState(u32 state) const { return state < m_links.Count(); }

    void SetState(u32 newState);  // leaves the links as they are
    void SetNext(u32 toState) { SetNext(m_state, toState); }
    void SetNext(u32 fromState, u32 toState);
    void SetPrev(u32 state, u32 fromState);

    u32 Forward();  // both answer the new page
    u32 Back();
    bool Replace(u32 toState);  // the page turns into another one, which takes its place between next and back

private:
    struct Link {
        u32 next = NONE;
        u32 back = NONE;
    };
    u32 m_state = NONE;
    TArray<Link> m_links;
};
