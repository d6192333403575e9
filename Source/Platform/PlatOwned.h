#pragma once
#include <memory>

// What a library hands out and wants back:
//
//   const TOwned<EVP_PKEY, EVP_PKEY_free> key(EVP_PKEY_new());

template <auto RETURN>
struct TReturn {
    template <class T>
    void operator()(T* object) const {
        RETURN(object);
    }
};
template <class T, auto RETURN>
using TOwned = std::unique_ptr<T, TReturn<RETURN>>;
