/*
 * Turns a page number into a web address: the number picks a row of a constant table, and the
 * row's type decides how its text, the language and a page name are joined. UrlGet and UrlSearch
 * both end in UrlGetPage. UrlOpen sends its address through UrlOpenA, which can swap the port of
 * the local realm, to UrlOpenW and the platform. Language and port are shared atomics, and the
 * language must be set before an address with an abbreviation is built.
 */
#include "Base/Url.h"

#include <atomic>
#include <string>

#include "Base/Sites.h"
#include "Base/Str.h"
#include "Platform/PlatShell.h"

namespace {

enum EUrlType : u32 {
    URL_PRODUCT,       // a section of the product's site, in the language
    URL_ACCOUNT,       // a path of the account site
    URL_HERALD,        // a numbered page of the herald
    URL_FIXED,         // the text is the whole address
    URL_HELP,          // an article of the help centre, in the language
    URL_WIKI,          // a page, the caller's if it names one
    URL_SUPPORT,       // a page for some languages, another for all others
    URL_HERALD_NAMED,  // as URL_HERALD, but a page name does no harm
};
// What `text` means depends on the type: a path, a page number, a page name or a whole address.
// URL_SUPPORT doesn't read it.
struct UrlData {
    EUrlType type;
    const char* text;
};
// The position of a row is its URL id, so a row put in or taken out in the middle would shift the
// ids behind it.
constexpr UrlData s_urls[] = {
    {URL_FIXED, ""},  // URL_ID_NONE
    {URL_HELP, ""},
    {URL_HELP, ""},
    {URL_WIKI, "List_of_fansites"},
    {URL_PRODUCT, ""},
    {URL_WIKI, "Category:Guides"},  // 5
    {URL_HELP, ""},
    {URL_HELP, ""},
    {URL_HELP, ""},
    {URL_HELP, ""},
    {URL_FIXED, SITE_LINKS "10"},  // 10
    {URL_ACCOUNT, "password-reset"},
    {URL_FIXED, SITE_LINKS "12"},
    {URL_HELP, ""},
    {URL_HELP, ""},
    {URL_FIXED, SITE_LINKS "15"},  // 15
    {URL_HELP, ""},
    {URL_FIXED, SITE_LINKS "17"},
    {URL_SUPPORT, ""},
    {URL_WIKI, "Game_updates"},
    {URL_WIKI, ""},  // 20, URL_ID_WIKI
    {URL_HERALD, "2"},
    {URL_HERALD, "4"},
    {URL_HERALD, "5"},
    {URL_HERALD, "1"},
    {URL_HERALD, "3"},  // 25
    {URL_FIXED, SITE_LINKS "26"},
    {URL_FIXED, SITE_LINKS "27"},
    {URL_FIXED, SITE_LINKS "28"},
    {URL_FIXED, SITE_LINKS "29"},
    {URL_FIXED, SITE_LINKS "30"},  // 30
    {URL_FIXED, SITE_LINKS "31"},
    {URL_FIXED, SITE_LINKS "32"},
    {URL_FIXED, SITE_LINKS "33"},
    {URL_FIXED, SITE_LINKS "34"},
    {URL_FIXED, SITE_LINKS "35"},  // 35
    {URL_FIXED, SITE_LINKS "36"},
    {URL_FIXED, SITE_LINKS "37"},
    {URL_FIXED, SITE_LINKS "38"},
    {URL_HELP, "articles/115015910888-Error-Code-45"},
    {URL_HERALD_NAMED, "11"},  // 40
    {URL_HERALD_NAMED, "12"},
    {URL_HERALD_NAMED, "13"},
    {URL_HERALD_NAMED, "14"},
    {URL_HERALD_NAMED, "15"},
    {URL_HERALD_NAMED, "16"},  // 45
    {URL_HERALD_NAMED, "17"},
    {URL_HERALD_NAMED, "18"},
    {URL_FIXED, SITE_LINKS "48"},
    {URL_HERALD_NAMED, "20"},
    {URL_HERALD_NAMED, "21"},  // 50
    {URL_HERALD_NAMED, "23"},
};
// Stops the build when the number of rows changes or the wiki's row has moved, since UrlSearch
// relies on that one.
static_assert(arrsize(s_urls) == 52 && s_urls[URL_ID_WIKI].type == URL_WIKI);

constexpr i32 LANGUAGE_INVALID = -1;
// Indexed by the language number. Languages without an abbreviation of their own share "en".
constexpr const char* s_languageAbbrev[] = {"en", "en", "fr", "de", "en", "es", "en", "en", "en", "en", "en"};
std::atomic<i32> s_language{LANGUAGE_INVALID};
std::atomic<u32> s_localPort{0};  // 0: the usual one

const char* Abbreviation() {
    // One read into a local, so that the checks and the index see the same value even if another
    // thread changes the language.
    const i32 language = s_language;
    ASSERT(LANGUAGE_INVALID != language);
    ASSERT(static_cast<u32>(language) < arrsize(s_languageAbbrev));
    return s_languageAbbrev[language];
}

// Uses the same language numbers, but some that are abbreviated "en" have a page here, such as 4
// and 8. An unset language gets the general page.
const char* SupportPage() {
    switch (s_language) {
        case 2:
            return SITE_LINKS "18-fr";
        case 3:
            return SITE_LINKS "18-de";
        case 4:
            return SITE_LINKS "18-it";
        case 5:
            return SITE_LINKS "18-es";
        case 8:
            return SITE_LINKS "18-ja";
        default:
            return SITE_LINKS "18";
    }
}

}  // namespace

void UrlSetLanguage(i32 language) {
    // The cast turns negative numbers into large ones, so one comparison catches both ends: -1 and
    // 11 become 0.
    s_language = static_cast<u32>(language) < arrsize(s_languageAbbrev) ? language : 0;
}

void UrlSetLocalPort(u32 port) {
    s_localPort = port;
}

void UrlGet(u32 urlId, u32 chars, char* buffer) {
    UrlGetPage(urlId, "", chars, buffer);
}

void UrlGetPage(u32 urlId, const char* pageName, u32 chars, char* buffer) {
    ASSERT(urlId != URL_ID_NONE);
    ASSERT(urlId < arrsize(s_urls));
    ASSERT(pageName);
    ASSERT(chars > 0);
    ASSERT(buffer);
    const UrlData& urlData = s_urls[urlId];
    // Of the two types that accept a name, URL_WIKI alone uses it; the herald's address is built
    // without it.
    ASSERT(!pageName[0] || urlData.type == URL_WIKI || urlData.type == URL_HERALD_NAMED);
    switch (urlData.type) {
        case URL_PRODUCT:
            // The second slash appears only behind a section, so an empty text gives "/en" and not
            // "//en".
            StrPrintf(buffer, chars, SITE_PRODUCT "/%s%s%s", urlData.text, *urlData.text ? "/" : "", Abbreviation());
            break;
        case URL_ACCOUNT:
            StrPrintf(buffer, chars, SITE_ACCOUNT "/%s", urlData.text);
            break;
        case URL_HERALD:
        case URL_HERALD_NAMED:
            StrPrintf(buffer, chars, SITE_PRODUCT "/herald/default.php?id=%s&lang=%s", urlData.text, Abbreviation());
            break;
        case URL_FIXED:
            StrCopy(buffer, urlData.text, chars);
            break;
        case URL_HELP:
            // Language 0 is spelled "en-us" here, while the other English entries keep plain "en".
            StrPrintf(buffer, chars, SITE_HELP "/hc/%s/%s", s_language ? Abbreviation() : "en-us", urlData.text);
            break;
        case URL_WIKI: {
            // The caller's page goes first, then the row's own, then the main page.
            const char* page = *pageName ? pageName : *urlData.text ? urlData.text : "Main_Page";
            StrPrintf(buffer, chars, SITE_WIKI "/wiki/%s", page);
            break;
        }
        case URL_SUPPORT:
            StrCopy(buffer, SupportPage(), chars);
            break;
        default:
            ASSERT_SWITCH(urlData.type);
    }
}

void UrlSearch(const char16_t* searchText, u32 chars, char* buffer) {
    ASSERT(searchText[0]);
    TArray<char> text;
    text.SetCount(StrUtf8Bytes(searchText));
    StrToUtf8(text.Data(), searchText, text.Count());
    // The query travels as a page name. The prefix takes 8 characters, which leaves 248 for the
    // encoded text and its zero; a longer search is cut.
    char page[256] = "?search=";
    const u32 used = StrLen(page);
    UrlEncode(page + used, text.Data(), arrsize(page) - used);
    UrlGetPage(URL_ID_WIKI, page, chars, buffer);
}

u32 UrlEncodedSize(const char* in) {
    // The worst case is three characters for each byte, plus the zero: "a b" is given 10 although
    // its encoding takes 4.
    return 3 * StrLen(in) + 1;
}

void UrlEncode(char* out, const char* in, u32 chars) {
    // Without room even for the ending zero, nothing is written.
    if (!chars) return;
    for (; *in; ++in) {
        const char c = *in;
        // Punctuation other than the underscore is escaped too, as "&" to "%26"; a space becomes a
        // plus sign.
        const bool isPlain = (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || c == '_';
        const u32 size = isPlain || c == ' ' ? 1 : 3;
        // One character stays reserved for the zero, so an escape needs `chars` to be at least 4.
        // The first character that doesn't fit ends the text, even if a shorter one follows.
        if (chars <= size) break;
        chars -= size;
        *out++ = isPlain ? c : c == ' ' ? '+' : '%';
        if (size == 1) continue;
        *out++ = StrHexDigit(static_cast<u8>(c) >> 4);
        *out++ = StrHexDigit(static_cast<u8>(c));
    }
    *out = 0;
}

bool UrlOpen(u32 urlId) {
    char url[256];
    UrlGet(urlId, arrsize(url), url);
    return UrlOpenA(url);
}

bool UrlOpenA(const char* url) {
    constexpr std::string_view REALM = SITE_LOCAL_REALM;
    // Everything behind the realm's last colon counts as the port. Only that stretch is replaced,
    // and a path that follows the realm in the address is kept.
    constexpr std::size_t PORT = REALM.rfind(':') + 1;
    std::string address = url;
    if (s_localPort && address.starts_with(REALM))
        address.replace(PORT, REALM.size() - PORT, std::to_string(s_localPort));
    TArray<char16_t> wide;
    // UTF-16 takes no more units than UTF-8 takes bytes, so the byte count plus one for the zero
    // is enough.
    wide.SetCount(static_cast<u32>(address.size()) + 1);
    StrFromUtf8(wide.Data(), address.c_str(), wide.Count());
    return UrlOpenW(wide.Data());
}

bool UrlOpenW(const char16_t* url) {
    ASSERT(url[0]);
    return PlatWebOpen(url);
}
