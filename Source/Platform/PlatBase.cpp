/*
 * Supplies the basics of the platform layer: a last error for each thread and its mapping from
 * errno, the user's code page, conversion between UTF-8 and UTF-16, and the change between paths
 * with backslashes and native ones. CPlatCodePage asks iconv about each character once, while it
 * is built, and afterwards Decode and Encode only read its tables. PlatPathFindNative builds on
 * PlatPathToNative and looks through the folder when the exact name is missing. Text that can't be
 * converted turns into a substitute character, not an error.
 */
#include "Platform/PlatBase.h"

#include <dirent.h>
#include <errno.h>
#include <iconv.h>
#include <strings.h>
#include <unistd.h>

#include <cstdlib>
#include <cstring>

namespace {

thread_local u32 t_lastError;

struct LanguagePage {
    const char* language;
    u32 page;
};
// Searched from the top by prefix, so zh_TW and zh_HK must stand before the plain zh, which would
// match them as well.
constexpr LanguagePage LANGUAGE_PAGES[] = {
    {"zh_TW", PLAT_CODE_PAGE_TRADITIONAL}, {"zh_HK", PLAT_CODE_PAGE_TRADITIONAL}, {"zh", PLAT_CODE_PAGE_SIMPLIFIED},
    {"ja", PLAT_CODE_PAGE_JAPANESE},       {"ko", PLAT_CODE_PAGE_KOREAN},         {"cs", PLAT_CODE_PAGE_CENTRAL},
    {"hr", PLAT_CODE_PAGE_CENTRAL},        {"hu", PLAT_CODE_PAGE_CENTRAL},        {"pl", PLAT_CODE_PAGE_CENTRAL},
    {"ro", PLAT_CODE_PAGE_CENTRAL},        {"sk", PLAT_CODE_PAGE_CENTRAL},        {"sl", PLAT_CODE_PAGE_CENTRAL},
    {"sq", PLAT_CODE_PAGE_CENTRAL},        {"be", PLAT_CODE_PAGE_CYRILLIC},       {"bg", PLAT_CODE_PAGE_CYRILLIC},
    {"mk", PLAT_CODE_PAGE_CYRILLIC},       {"ru", PLAT_CODE_PAGE_CYRILLIC},       {"sr", PLAT_CODE_PAGE_CYRILLIC},
    {"uk", PLAT_CODE_PAGE_CYRILLIC},
};

// The first variable that isn't empty decides, even when no row fits it: LC_ALL=C gives the
// western page although LANG may say ru_RU.
u32 PageOfUser() {
    for (const char* name : {"LC_ALL", "LC_CTYPE", "LANG"}) {
        const char* locale = std::getenv(name);
        if (!locale || !*locale) continue;
        for (const LanguagePage& row : LANGUAGE_PAGES)
            if (!std::strncmp(locale, row.language, std::strlen(row.language))) return row.page;
        break;
    }
    return PLAT_CODE_PAGE_WESTERN;
}

// One character from one encoding to another; answers the bytes written, 0 when there is none.
std::size_t ConvertOne(iconv_t converter, const void* in, std::size_t inBytes, void* out, std::size_t outBytes) {
    char* source = static_cast<char*>(const_cast<void*>(in));
    char* dest = static_cast<char*>(out);
    std::size_t left = outBytes;
    // Puts the converter back into its initial state, so that a failed character can't affect the
    // next one.
    iconv(converter, nullptr, nullptr, nullptr, nullptr);
    // iconv answers -1 for an error and a positive number for inexact conversions. Both count as
    // no character here, which keeps lookalikes out of the tables.
    if (iconv(converter, &source, &inBytes, &dest, &left) != 0) return 0;
    return outBytes - left;
}

// The first byte tells the length, and each further byte carries six bits: U+20AC becomes E2 82
// AC. Surrogates aren't checked for; PlatToUtf8 replaces them beforehand.
void AppendUtf8(std::string& out, u32 c) {
    if (c < 0x80) {
        out += static_cast<char>(c);
        return;
    }
    if (c < 0x800) {
        out += static_cast<char>(0xC0 | c >> 6);
    } else {
        if (c < 0x10000) {
            out += static_cast<char>(0xE0 | c >> 12);
        } else {
            out += static_cast<char>(0xF0 | c >> 18);
            out += static_cast<char>(0x80 | (c >> 12 & 0x3F));
        }
        out += static_cast<char>(0x80 | (c >> 6 & 0x3F));
    }
    out += static_cast<char>(0x80 | (c & 0x3F));
}

}  // namespace

u32 PlatLastError() {
    return t_lastError;
}
void PlatSetLastError(u32 error) {
    t_lastError = error;
}

namespace {

// Both directions take the first row that fits. Where several errno values share an error, the
// topmost supplies the text, as EACCES does for PLAT_ERROR_ACCESS_DENIED.
constexpr struct {
    i32 system;
    u32 error;
} s_errors[] = {
    {0, PLAT_ERROR_NONE},
    {ENOENT, PLAT_ERROR_FILE_NOT_FOUND},
    {ENOTDIR, PLAT_ERROR_PATH_NOT_FOUND},
    {EMFILE, PLAT_ERROR_TOO_MANY_FILES},
    {ENFILE, PLAT_ERROR_TOO_MANY_FILES},
    {EACCES, PLAT_ERROR_ACCESS_DENIED},
    {EPERM, PLAT_ERROR_ACCESS_DENIED},
    {EROFS, PLAT_ERROR_ACCESS_DENIED},
    {EISDIR, PLAT_ERROR_ACCESS_DENIED},
    {EBUSY, PLAT_ERROR_IN_USE},
    {ETXTBSY, PLAT_ERROR_IN_USE},
    {EWOULDBLOCK, PLAT_ERROR_IN_USE},
    {ENOSPC, PLAT_ERROR_DISK_FULL},
    {EDQUOT, PLAT_ERROR_DISK_FULL},
    {ENOTEMPTY, PLAT_ERROR_NOT_EMPTY},
    {EEXIST, PLAT_ERROR_EXISTS},
    {ETIMEDOUT, PLAT_ERROR_TIMEOUT},
    {ENOMEM, PLAT_ERROR_OUT_OF_MEMORY},
    {EIO, PLAT_ERROR_IO},
};

}  // namespace

// Anything that isn't in the table becomes PLAT_ERROR_BAD_PARAMETER, and PlatErrorText answers an
// unknown error with the text of EINVAL to match.
u32 PlatErrorFromErrno(i32 error) {
    for (const auto& row : s_errors)
        if (row.system == error) return row.error;
    return PLAT_ERROR_BAD_PARAMETER;
}

const char* PlatErrorText(u32 error) {
    for (const auto& row : s_errors)
        if (row.error == error) return strerrordesc_np(row.system);
    return strerrordesc_np(EINVAL);
}

CPlatCodePage::CPlatCodePage(u32 id) : m_id(id) {
    const std::string name = id == PLAT_CODE_PAGE_GB2312 ? "EUC-CN" : "CP" + std::to_string(id);
    // These defaults remain wherever iconv has no answer, so the tables are usable even if a
    // converter can't be opened.
    for (u32 i = 0; i < 0x10000; ++i) {
        m_toWide[i] = i < 0x100 ? static_cast<char16_t>(i) : u'?';
        m_fromWide[i] = i < 0x80 ? static_cast<u16>(i) : u'?';
    }
    std::memset(m_isLead, 0, sizeof m_isLead);

    iconv_t converter = iconv_open("UTF-16LE", name.c_str());
    if (converter == iconv_t(-1)) return;  // a system without its tables: ASCII only
    // Pages with numbers below 1000, such as 932, are taken to have characters of two bytes; those
    // like 1252 have one byte for each.
    const bool doubleByte = id < 1000 || id == PLAT_CODE_PAGE_GB2312;
    for (u32 first = 0x80; first < 0x100; ++first) {
        const u8 lead = static_cast<u8>(first);
        char16_t unit;
        // A byte that converts alone is a character. If it doesn't, it is tried as the first half
        // of a pair.
        if (ConvertOne(converter, &lead, 1, &unit, sizeof unit) == sizeof unit) {
            m_toWide[first] = unit;
        } else if (doubleByte) {
            for (u32 second = 0x40; second < 0x100; ++second) {
                const u8 pair[2] = {lead, static_cast<u8>(second)};
                if (ConvertOne(converter, pair, 2, &unit, sizeof unit) != sizeof unit) continue;
                m_toWide[first << 8 | second] = unit;
                // Marked only when at least one pair exists, because Decode consumes a second byte
                // after each marked one.
                m_isLead[first] = true;
            }
        }
    }
    iconv_close(converter);

    converter = iconv_open(name.c_str(), "UTF-16LE");
    if (converter == iconv_t(-1)) return;
    for (u32 unit = 0x80; unit < 0x10000; ++unit) {
        const char16_t wide = static_cast<char16_t>(unit);
        u8 out[4];
        const std::size_t bytes = ConvertOne(converter, &wide, sizeof wide, out, sizeof out);
        if (bytes == 1) m_fromWide[unit] = out[0];
        // A two-byte code is kept with its first byte on top, so 82 A0 is stored as 0x82A0. Encode
        // relies on this: values from 0x100 up are written as two bytes.
        if (bytes == 2) m_fromWide[unit] = static_cast<u16>(out[0] << 8 | out[1]);
    }
    iconv_close(converter);
    // Bytes that the page doesn't define stand for the control characters of the same number.
    for (u32 unit = 0x80; unit < 0xA0; ++unit)
        if (m_fromWide[unit] == u'?' && m_toWide[unit] == unit && !m_isLead[unit])
            m_fromWide[unit] = static_cast<u16>(unit);
}

// Moves `text` on by the one or two bytes it used. The text must end in a zero, and the caller has
// to check for that zero before each call.
char16_t CPlatCodePage::Decode(const char*& text) const {
    const u8 first = static_cast<u8>(*text++);
    if (!m_isLead[first]) return m_toWide[first];
    // The text ends in the middle of a pair. The pointer stays on the closing zero, so the
    // caller's loop still finds it.
    if (!*text) return u'?';
    return m_toWide[first << 8 | static_cast<u8>(*text++)];
}

// Answers how many bytes of `out` are in use; no closing zero is added.
u32 CPlatCodePage::Encode(char16_t unit, char (&out)[2]) const {
    const u16 code = m_fromWide[unit];
    if (code < 0x100) {
        out[0] = static_cast<char>(code);
        return 1;
    }
    out[0] = static_cast<char>(code >> 8);
    out[1] = static_cast<char>(code);
    return 2;
}

const CPlatCodePage& PlatCodePage() {
    // The language is looked up on the first call, and later changes to the environment have no
    // effect.
    static const CPlatCodePage& page = *new CPlatCodePage(PageOfUser());  // never destroyed: exit handlers log, too
    return page;
}

std::string PlatToUtf8(std::u16string_view text) {
    std::string out;
    out.reserve(text.size());
    for (std::size_t i = 0; i < text.size(); ++i) {
        u32 c = text[i];
        if (c >= 0xD800 && c < 0xE000) {
            // At the end of the text 0 stands in for the missing half and fails the range test, so
            // a lone surrogate becomes U+FFFD.
            const u32 low = i + 1 < text.size() ? text[i + 1] : 0;
            if (c < 0xDC00 && low >= 0xDC00 && low < 0xE000) {
                // Each half carries ten bits: D83D DE00 gives 0x10000 + 0xF400 + 0x200 = 0x1F600.
                c = 0x10000 + ((c - 0xD800) << 10) + (low - 0xDC00);
                ++i;
            } else {
                c = 0xFFFD;
            }
        }
        AppendUtf8(out, c);
    }
    return out;
}

std::u16string PlatFromUtf8(std::string_view text) {
    std::u16string out;
    out.reserve(text.size());
    for (std::size_t i = 0; i < text.size();) {
        const u8 lead = static_cast<u8>(text[i++]);
        if (lead < 0x80) {
            out += static_cast<char16_t>(lead);
            continue;
        }
        // The number of bytes that should follow. The shifted mask keeps the lead's own bits: E2
        // expects 2 bytes and keeps its low four. Invalid leads get a number as well but are
        // rejected below.
        const u32 follow = lead >= 0xF0 && lead < 0xF8 ? 3 : lead >= 0xE0 ? 2 : 1;
        u32 c = lead & (0x3F >> follow);
        u32 taken = 0;
        // Stops before a byte that doesn't continue the sequence and leaves it for the next round,
        // so a broken character doesn't swallow the one after it.
        while (taken < follow && i < text.size() && (static_cast<u8>(text[i]) & 0xC0) == 0x80) {
            c = c << 6 | (static_cast<u8>(text[i++]) & 0x3F);
            ++taken;
        }
        // The smallest value that needs each length. C0 AF would decode to 0x2F, which is below
        // 0x80, and is refused as an overlong form.
        constexpr u32 LEAST[] = {0, 0x80, 0x800, 0x10000};
        const bool bad = lead < 0xC0 || lead >= 0xF8 || taken < follow || c < LEAST[follow] || c > 0x10FFFF ||
                         (c >= 0xD800 && c < 0xE000);
        if (bad) c = 0xFFFD;
        if (c < 0x10000) {
            out += static_cast<char16_t>(c);
        } else {
            // The reverse of the sum in PlatToUtf8. The low ten bits need no subtraction, since
            // 0x10000 has none of them set.
            out += static_cast<char16_t>(0xD800 + ((c - 0x10000) >> 10));
            out += static_cast<char16_t>(0xDC00 + (c & 0x3FF));
        }
    }
    return out;
}

std::string PlatPathToNative(const char16_t* path) {
    const std::u16string_view whole(path);
    // Failure is an empty string with the last error set; a valid path never gives one, because a
    // drive alone becomes "/".
    if (whole.empty() || whole.size() >= PLAT_MAX_PATH) {
        PlatSetLastError(PLAT_ERROR_PATH_NOT_FOUND);
        return {};
    }
    std::u16string_view rest = whole;
    // Setting this bit turns ASCII capitals into small letters, so one range test covers both.
    // "C:\Data\a.txt" ends up as "/Data/a.txt", and "C:a.txt" as the relative "a.txt".
    const char16_t drive = rest[0] | 0x20;
    if (rest.size() >= 2 && rest[1] == u':' && drive >= u'a' && drive <= u'z') rest.remove_prefix(2);
    std::string native = PlatToUtf8(rest);
    for (char& c : native)
        if (c == '\\') c = '/';
    if (native.empty()) native = "/";  // a drive alone
    return native;
}

std::u16string PlatPathFromNative(std::string_view native) {
    std::u16string path = PlatFromUtf8(native);
    for (char16_t& c : path)
        if (c == u'/') c = u'\\';
    return path;
}

std::string PlatPathFindNative(const char16_t* path) {
    std::string native = PlatPathToNative(path);
    // Only a missing name is worth a search; after other errors the path goes back as it is.
    if (native.empty() || access(native.c_str(), F_OK) == 0 || errno != ENOENT) return native;
    const std::size_t slash = native.rfind('/');
    // Only the last part of the path is matched without regard to case; the folders before it must
    // be spelled exactly. "/x/Y" searches "/x/" for "Y", and a bare name searches the current
    // folder.
    const std::size_t nameAt = slash == std::string::npos ? 0 : slash + 1;
    const std::string folder = nameAt ? native.substr(0, nameAt) : ".";
    DIR* dir = opendir(folder.c_str());
    if (!dir) return native;
    std::string best;  // of several candidates the first by name, so that the answer doesn't depend on the disk
    while (const dirent* entry = readdir(dir)) {
        if (strcasecmp(entry->d_name, native.c_str() + nameAt)) continue;
        if (best.empty() || best > entry->d_name) best = entry->d_name;
    }
    closedir(dir);
    if (!best.empty()) native.replace(nameAt, std::string::npos, best);
    // Without a match this is still the name as asked for, so the caller can create a file there.
    return native;
}
