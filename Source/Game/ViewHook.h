#pragma once

// A function of the agent view, which the state of the game calls without knowing it. Until it is set, calls do nothing
// and answer 0.

template <class F>
class TViewHook;
template <class R, class... Args>
class TViewHook<R(Args...)> {
public:
    TViewHook() = default;
    TViewHook(R (*function)(Args...)) : m_function(function) {}
    R operator()(Args... args) const { return m_function ? m_function(args...) : R(); }

private:
    R (*m_function)(Args...) = nullptr;
};
