#include "Ui/Core/UiInterfaceState.h"

#include "Base/Assert.h"

CUiInterfaceState::CUiInterfaceState(u32 states) {
    m_links.SetCount(states);
    for (Link& link : m_links)
        link = {};
}

CUiInterfaceState::CUiInterfaceState(u32 states, u32 initialState) : CUiInterfaceState(states) {
    SetState(initialState);
}

u32 CUiInterfaceState::GetNextState() const {
    const u32 fromState = m_state;
    ASSERT(ValidateState(fromState));
    return m_links[fromState].next;
}

u32 CUiInterfaceState::GetPrev() const {
    const u32 fromState = m_state;
    ASSERT(ValidateState(fromState));
    return m_links[fromState].back;
}

void CUiInterfaceState::SetState(u32 newState) {
    ASSERT(ValidateState(newState));
    m_state = newState;
}

void CUiInterfaceState::SetNext(u32 fromState, u32 toState) {
    ASSERT(ValidateState(fromState));
    ASSERT(fromState != toState);
    m_links[fromState].next = toState;
}

void CUiInterfaceState::SetPrev(u32 toState, u32 fromState) {
    ASSERT(ValidateState(toState));
    ASSERT(fromState != toState);
    m_links[toState].back = fromState;
}

u32 CUiInterfaceState::Forward() {
    const u32 next = GetNextState();
    SetPrev(next, m_state);
    return m_state = next;
}

u32 CUiInterfaceState::Back() {
    SetState(GetPrev());
    return m_state;
}

bool CUiInterfaceState::Replace(u32 toState) {
    if (toState == m_state) return false;
    const u32 back = GetPrev();
    if (ValidateState(back)) SetNext(back, toState);
    SetPrev(toState, back);
    m_state = toState;
    return true;
}
