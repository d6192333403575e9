#pragma once
#include <algorithm>
#include <array>
#include <string>
#include <vector>

#include "Base/Types.h"

// The bytes that a text of hexadecimal digits names.
inline std::vector<u8> FromHex(const std::string& digits) {
    std::vector<u8> bytes;
    for (std::size_t at = 0; at < digits.size(); at += 2)
        bytes.push_back(static_cast<u8>(std::stoul(digits.substr(at, 2), nullptr, 16)));
    return bytes;
}

template <std::size_t BYTES>
std::array<u8, BYTES> FromHex(const std::string& digits) {
    std::array<u8, BYTES> bytes = {};
    std::ranges::copy(FromHex(digits), bytes.begin());
    return bytes;
}
