#pragma once
#include <map>
#include <memory>

// What a module remembers of a player, an agent or a zone, for as long as that one exists. A player who travels is a
// new one there: what has to wait for him is remembered of his character, and what is to last belongs into
// Realm/Notes.h.
//
//   struct Pet { u32 agentId = 0; };
//   const TState<Pet> s_pets;
//   ...
//   s_pets[player].agentId = hound.id;

template <class T>
class TState;

class CStates {
    template <class T>
    friend class TState;
    mutable std::map<const void*, std::shared_ptr<void>> m_all;
};

template <class T>
class TState {
public:
    template <class Owner>
    T& operator[](const Owner& owner) const {
        std::shared_ptr<void>& state = owner.states.m_all[this];
        if (!state) state = std::make_shared<T>();
        return *static_cast<T*>(state.get());
    }
};
