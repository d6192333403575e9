#pragma once
#include "Base/Prop.h"

// The state of a module as one object in its slot. Each context makes one with its other slots, and the default
// context when it is first asked for.
//
//   static const TPropState<PROP_TRADE, TradeState> s_trade;
//   s_trade->pending = 0;
template <u32 SLOT, class T>
class TPropState {
public:
    TPropState() {
        PropRegisterCreate(SLOT, [] { return static_cast<void*>(new T); });
        PropRegisterDestroy(SLOT, [](void* state) { delete static_cast<T*>(state); });
    }
    T* operator->() const {
        if (!PropGetSlot(SLOT)) PropSetSlot(SLOT, new T);
        return static_cast<T*>(PropGetSlot(SLOT));
    }
    T& operator*() const { return *operator->(); }
};
