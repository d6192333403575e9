/*
 * Works out, while compiling, the name of each member of a record and the byte at which it ends.
 * It counts the members by trying ever longer initialisations, binds that many names to a sample
 * record that is only declared, and so gets a pointer to each member. The name is then cut from
 * the text that the compiler makes of a function with such a pointer as its template argument.
 */
#pragma once
#include <array>
#include <string_view>
#include <tuple>
#include <utility>

#include "Net/Msg/MsgField.h"

// What the members of a message's record are called, so that the log can say which of them can't be true. The compiler
// knows that of any object, even of one that is only declared.

struct MsgMember {
    std::string_view name;
    u32 end;  // in bytes of the record
};

template <class Record>
struct MsgSample {
    static const Record itself;
};

struct MsgAnything {
    template <class T>
    operator T() const;
};
// Each member gets braces of its own, so that a text[20] counts as one member and not as twenty.
template <class Record, std::size_t... I>
concept MsgHasMembers = requires {
    Record{{(static_cast<void>(I), MsgAnything())}...};
};
// Asks whether one initialiser more would still fit, and begins again with that number until it
// doesn't. The value of the 0 is of no account, it only makes the pack longer.
template <class Record, std::size_t... I>
constexpr std::size_t MsgCountMembers(std::index_sequence<I...>) {
    if constexpr (MsgHasMembers<Record, I..., 0>)
        return MsgCountMembers<Record>(std::make_index_sequence<sizeof...(I) + 1>());
    else
        return sizeof...(I);
}

// A record with more than 20 members finds no branch, so that nothing is returned and
// MsgDescribeMembers doesn't compile. It then takes another line in the list.
template <class Record>
constexpr auto MsgGetMembers() {
    constexpr std::size_t COUNT = MsgCountMembers<Record>({});
    constexpr auto placesOf = [](auto&... members) { return std::tuple(&members...); };
#define MSG_MEMBERS(count, ...)                          \
    if constexpr (COUNT == count) {                      \
        auto& [__VA_ARGS__] = MsgSample<Record>::itself; \
        return placesOf(__VA_ARGS__);                    \
    }
    MSG_MEMBERS(1, a)
    MSG_MEMBERS(2, a, b)
    MSG_MEMBERS(3, a, b, c)
    MSG_MEMBERS(4, a, b, c, d)
    MSG_MEMBERS(5, a, b, c, d, e)
    MSG_MEMBERS(6, a, b, c, d, e, f)
    MSG_MEMBERS(7, a, b, c, d, e, f, g)
    MSG_MEMBERS(8, a, b, c, d, e, f, g, h)
    MSG_MEMBERS(9, a, b, c, d, e, f, g, h, i)
    MSG_MEMBERS(10, a, b, c, d, e, f, g, h, i, j)
    MSG_MEMBERS(11, a, b, c, d, e, f, g, h, i, j, k)
    MSG_MEMBERS(12, a, b, c, d, e, f, g, h, i, j, k, l)
    MSG_MEMBERS(13, a, b, c, d, e, f, g, h, i, j, k, l, m)
    MSG_MEMBERS(14, a, b, c, d, e, f, g, h, i, j, k, l, m, n)
    MSG_MEMBERS(15, a, b, c, d, e, f, g, h, i, j, k, l, m, n, o)
    MSG_MEMBERS(16, a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p)
    MSG_MEMBERS(17, a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p, q)
    MSG_MEMBERS(18, a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p, q, r)
    MSG_MEMBERS(19, a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p, q, r, s)
    MSG_MEMBERS(20, a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p, q, r, s, t)
#undef MSG_MEMBERS
}

template <auto* member>
constexpr MsgMember MsgDescribeMember() {
    std::string_view text = __PRETTY_FUNCTION__;  // "... &MsgSample<Turn>::itself.angle]" or much the same
    text = text.substr(text.find("itself"));
    text = text.substr(0, text.find_first_of(";)]"));
    // The end is only the member's own size here, rounded up to 4 as in the record: a char16_t[5]
    // has 10 bytes and gives 12.
    return {text.substr(text.find_last_of(".:") + 1), (sizeof *member + 3) & ~3u};
}

template <class Record>
constexpr auto MsgDescribeMembers() {
    constexpr auto PLACES = MsgGetMembers<Record>();
    return [=]<std::size_t... I>(std::index_sequence<I...>) {
        std::array members{MsgDescribeMember<std::get<I>(PLACES)>()...};
        // Turns the sizes into ends: 4, 4, 4, 4 become 4, 8, 12, 16.
        for (std::size_t i = 1; i < members.size(); ++i)
            members[i].end += members[i - 1].end;
        return members;
    }
    (std::make_index_sequence<std::tuple_size_v<decltype(PLACES)>>());
}
template <class Record>
constexpr auto MSG_MEMBERS_OF = MsgDescribeMembers<Record>();
