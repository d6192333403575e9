#include <algorithm>
#include <cstdio>
#include <cstring>
#include <string_view>

#include "Base/Str.h"
#include "Base/StrInternal.h"

// The formatted output of Str.h.

namespace {

// Takes what is written, keeps what fits and counts all of it.
template <class C>
class CSink {
public:
    CSink(C* buffer, u64 room) : m_buffer(buffer), m_room(room) {}
    u64 Total() const { return m_total; }
    void Put(C c) {
        if (m_total < m_room) m_buffer[m_total] = c;
        ++m_total;
    }
    void Fill(C c, u64 count) {
        if (m_total < m_room) std::fill_n(m_buffer + m_total, std::min(count, m_room - m_total), c);
        m_total += count;
    }

private:
    C* m_buffer;
    u64 m_room;
    u64 m_total = 0;
};

constexpr u32 MAX_FIELD = 0xFFFF;  // width and precision; a format is never asked for more
constexpr u32 NO_PRECISION = STR_ALL;

struct FormatSpec {
    bool left = false, plus = false, space = false, alternate = false, zero = false;
    u32 width = 0;
    u32 precision = NO_PRECISION;
    char conversion = 0;
};

template <class Out, class In>
void WriteText(CSink<Out>& sink, const FormatSpec& spec, const In* text) {
    u32 length = 0;
    if (spec.width) Transcode<Out>(text, spec.precision, [&](Out) { ++length; });
    const u32 padding = spec.width > length ? spec.width - length : 0;
    if (!spec.left) sink.Fill(' ', padding);
    Transcode<Out>(text, spec.precision, [&](Out c) { sink.Put(c); });
    if (spec.left) sink.Fill(' ', padding);
}

// A number: sign or base, zeros, digits, within its width.
template <class Out>
void WriteNumber(CSink<Out>& sink, const FormatSpec& spec, std::string_view prefix, u32 zeros, std::string_view digits,
                 bool zeroPad) {
    const u32 length = static_cast<u32>(prefix.size() + digits.size()) + zeros;
    const u32 padding = spec.width > length ? spec.width - length : 0;
    if (!spec.left && !zeroPad) sink.Fill(' ', padding);
    for (const char c : prefix)
        sink.Put(static_cast<Out>(c));
    sink.Fill('0', zeros + (!spec.left && zeroPad ? padding : 0));
    for (const char c : digits)
        sink.Put(static_cast<Out>(c));
    if (spec.left) sink.Fill(' ', padding);
}

template <class Out>
void WriteInteger(CSink<Out>& sink, const FormatSpec& spec, const CStrArg& arg) {
    u64 value = arg.m_u;
    const u32 bits = arg.m_bytes * 8;
    const char* prefix = "";
    u32 base = 10;
    const char* figures = "0123456789abcdef";
    switch (spec.conversion) {
        case 'x':
            base = 16;
            if (spec.alternate && value) prefix = "0x";
            break;
        case 'X':
            base = 16;
            figures = "0123456789ABCDEF";
            if (spec.alternate && value) prefix = "0X";
            break;
        case 'o':
            base = 8;
            break;
        case 'u':
            break;
        default:  // signed, whatever the argument's own type was
            if (const i64 number = static_cast<i64>(value << (64 - bits)) >> (64 - bits); number < 0) {
                prefix = "-";
                value = 0 - static_cast<u64>(number);
            } else {
                prefix = spec.plus ? "+" : spec.space ? " " : "";
            }
            break;
    }
    // A char or short is widened to an int with its sign, as in C.
    const u32 keep = std::max(bits, 32u);
    if (keep < 64) value &= (u64{1} << keep) - 1;

    char digits[24];
    char* end = digits + sizeof digits;
    char* first = end;
    for (; value; value /= base)
        *--first = figures[value % base];
    const u32 count = static_cast<u32>(end - first);
    const u32 least = spec.precision == NO_PRECISION ? 1 : spec.precision;
    WriteNumber(sink, spec, prefix, least > count ? least - count : 0, {first, count},
                spec.zero && spec.precision == NO_PRECISION);
}

template <class Out>
void WriteFloat(CSink<Out>& sink, const FormatSpec& spec, f64 value) {
    char format[8];
    char* f = format;
    *f++ = '%';
    if (spec.plus) *f++ = '+';
    if (spec.space) *f++ = ' ';
    if (spec.alternate) *f++ = '#';
    *f++ = '.';
    *f++ = '*';
    *f++ = spec.conversion;
    *f = 0;
    char text[512];  // 309 digits before the point, 100 behind it
    const int precision = spec.precision == NO_PRECISION ? 6 : static_cast<int>(std::min(spec.precision, 100u));
    const int length = std::snprintf(text, sizeof text, format, precision, value);
    const std::string_view all(text, static_cast<u32>(length));
    const bool hasSign = text[0] == '-' || text[0] == '+' || text[0] == ' ';
    const bool isFinite = text[hasSign] >= '0' && text[hasSign] <= '9';
    WriteNumber(sink, spec, all.substr(0, hasSign), 0, all.substr(hasSign), spec.zero && isFinite);
}

template <class Out>
void WriteArg(CSink<Out>& sink, FormatSpec spec, const CStrArg& arg) {
    const bool isNumber = arg.m_kind == CStrArg::INTEGER || arg.m_kind == CStrArg::UNSIGNED;
    switch (spec.conversion) {
        case 'c':
        case 'C':
            if (!isNumber) break;
            if (arg.m_bytes == 1) {
                const char text[2] = {static_cast<char>(arg.m_i), 0};
                return WriteText(sink, spec, text);
            } else {
                const char16_t text[2] = {static_cast<char16_t>(arg.m_u), 0};
                return WriteText(sink, spec, text);
            }
        case 'e':
        case 'E':
        case 'f':
        case 'F':
        case 'g':
        case 'G':
        case 'a':
        case 'A':
            if (arg.m_kind == CStrArg::FLOAT) return WriteFloat(sink, spec, arg.m_f);
            if (arg.m_kind == CStrArg::INTEGER) return WriteFloat(sink, spec, static_cast<f64>(arg.m_i));
            if (arg.m_kind == CStrArg::UNSIGNED) return WriteFloat(sink, spec, static_cast<f64>(arg.m_u));
            break;
        case 'p':
            if (isNumber || arg.m_kind == CStrArg::FLOAT) break;  // the address of a text, too
            spec.conversion = 'X';
            spec.precision = 2 * sizeof(void*);
            return WriteInteger(sink, spec, arg);
        default:
            break;
    }
    switch (arg.m_kind) {
        case CStrArg::TEXT8:
            return WriteText(sink, spec, arg.m_text8 ? arg.m_text8 : "(null)");
        case CStrArg::TEXT16:
            return WriteText(sink, spec, arg.m_text16 ? arg.m_text16 : u"(null)");
        case CStrArg::FLOAT:
            spec.conversion = 'g';
            return WriteFloat(sink, spec, arg.m_f);
        case CStrArg::UNSIGNED:
        case CStrArg::POINTER:
            if (!std::strchr("dioxX", spec.conversion)) spec.conversion = 'u';
            return WriteInteger(sink, spec, arg);
        case CStrArg::INTEGER:
            return WriteInteger(sink, spec, arg);
    }
}

// Answers the length of the whole text, of which the first `room` characters are written.
template <class Out, class F>
u64 Format(Out* buffer, u64 room, const F* format, StrArgs args) {
    ASSERT(format);
    CSink<Out> sink(buffer, room);
    const CStrArg* arg = args.begin();
    const auto readNumber = [&]() -> u32 {
        u32 value = 0;
        if (*format == '*') {
            ++format;
            if (arg != args.end()) value = static_cast<u32>((arg++)->m_u);
            return value;
        }
        for (; *format >= '0' && *format <= '9'; ++format)
            value = std::min(value * 10 + (*format - '0'), MAX_FIELD);
        return value;
    };
    while (*format) {
        if (*format != '%') {
            if constexpr (std::is_same_v<Out, F>)
                sink.Put(*format++);
            else
                sink.Put(static_cast<u8>(*format) < 0x80 ? static_cast<Out>(*format++) : PlatCodePage().Decode(format));
            continue;
        }
        ++format;
        FormatSpec spec;
        for (;; ++format) {
            if (*format == '-')
                spec.left = true;
            else if (*format == '+')
                spec.plus = true;
            else if (*format == ' ')
                spec.space = true;
            else if (*format == '#')
                spec.alternate = true;
            else if (*format == '0')
                spec.zero = true;
            else
                break;
        }
        spec.width = readNumber();
        if (static_cast<i32>(spec.width) < 0) {
            spec.left = true;
            spec.width = 0 - spec.width;
        }
        spec.width = std::min(spec.width, MAX_FIELD);
        if (*format == '.') {
            ++format;
            spec.precision = readNumber();
            if (static_cast<i32>(spec.precision) < 0)
                spec.precision = NO_PRECISION;
            else
                spec.precision = std::min(spec.precision, MAX_FIELD);
        }
        if (format[0] == 'I' && ((format[1] == '6' && format[2] == '4') || (format[1] == '3' && format[2] == '2')))
            format += 3;
        while (*format == 'h' || *format == 'l' || *format == 'w' || *format == 'z')
            ++format;  // arguments know theirs
        if (!*format) break;
        spec.conversion = *format < 0x80 ? static_cast<char>(*format) : '?';
        ++format;
        if (spec.conversion == '%')
            sink.Put('%');
        else if (arg != args.end())
            WriteArg(sink, spec, *arg++);
    }
    return sink.Total();
}

template <class Out, class F>
u32 PrintBounded(Out* buffer, u32 chars, const F* format, StrArgs args) {
    if (!chars) return 0;
    const u32 length = static_cast<u32>(std::min<u64>(Format(buffer, chars - 1, format, args), chars - 1));
    buffer[length] = 0;
    return length;
}

template <class C>
void AppendPrint(TArray<C>& string, const C* format, StrArgs args) {
    if (string.Count()) string.Truncate(string.Count() - 1);
    const u32 start = string.Count();
    u32 room = 127;
    for (;;) {
        string.Reserve(start + room + 1, start);
        const u64 length = Format(string.Data() + start, room, format, args);
        if (length <= room) {
            string.SetCount(start + static_cast<u32>(length) + 1);
            *string.Top() = 0;
            return;
        }
        ASSERT(length < MAX_ALLOC);
        room = static_cast<u32>(length);
    }
}

}  // namespace

u32 StrPrintfV(char* buffer, u32 chars, const char* format, StrArgs args) {
    return PrintBounded(buffer, chars, format, args);
}
u32 StrPrintfV(char16_t* buffer, u32 chars, const char16_t* format, StrArgs args) {
    return PrintBounded(buffer, chars, format, args);
}
u32 StrPrintfV(char16_t* buffer, u32 chars, const char* format, StrArgs args) {
    return PrintBounded(buffer, chars, format, args);
}
void StrAppendPrintfV(TArray<char>& string, const char* format, StrArgs args) {
    AppendPrint(string, format, args);
}
void StrAppendPrintfV(TArray<char16_t>& string, const char16_t* format, StrArgs args) {
    AppendPrint(string, format, args);
}
