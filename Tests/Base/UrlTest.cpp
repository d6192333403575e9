/*
 * Checks how page addresses follow the language, how text is escaped and how host names are built.
 * Mostly the ends of addresses are compared, so the hosts in front may change. The language set
 * stays in force for later calls, so the test that depends on it sets it first.
 */
#include "Base/Url.h"

#include <gtest/gtest.h>

#include <string>

#include "Base/DnsName.h"

namespace {

std::string Address(u32 urlId, const char* page = "") {
    char text[256];
    UrlGetPage(urlId, page, sizeof text, text);
    return text;
}
std::string Encode(const char* text, u32 chars = 64) {
    char out[64];
    UrlEncode(out, text, chars);
    return out;
}

}  // namespace

TEST(Url, FollowsTheLanguage) {
    UrlSetLanguage(2);
    EXPECT_TRUE(Address(1).ends_with("/hc/fr/"));
    EXPECT_TRUE(Address(4).ends_with("/fr"));
    EXPECT_TRUE(Address(21).ends_with("/herald/default.php?id=2&lang=fr"));
    const std::string french = Address(18);
    // A language above or below the known ones falls back to English.
    for (const i32 unknown : {11, -3}) {
        UrlSetLanguage(unknown);
        EXPECT_TRUE(Address(39).ends_with("/hc/en-us/articles/115015910888-Error-Code-45"));
        EXPECT_NE(Address(18), french);
    }
    for (u32 id = 1; id < 52; ++id)
        EXPECT_TRUE(Address(id).starts_with("http")) << id;
}

TEST(Url, NamesAndSearchesWikiPages) {
    EXPECT_TRUE(Address(URL_ID_WIKI).ends_with("/wiki/Main_Page"));
    EXPECT_TRUE(Address(URL_ID_WIKI, "Guild:X").ends_with("/wiki/Guild:X"));
    char text[400];
    UrlSearch(u"é w_1/", sizeof text, text);
    EXPECT_TRUE(std::string(text).ends_with("/wiki/?search=%C3%A9+w_1%2F"));
    // Each é becomes 6 characters, so 300 of them don't fit into 400. The cut has to fall between
    // two escapes, which puts a % third from the end.
    UrlSearch(std::u16string(300, u'é').c_str(), sizeof text, text);
    EXPECT_EQ(text[std::string(text).size() - 3], '%');
}

TEST(Url, NeverCutsAnEscape) {
    EXPECT_EQ(Encode("a b_\xE9"), "a+b_%E9");
    // With the zero, a%E9 fills 5 exactly. With 4 the escape is left out whole.
    EXPECT_EQ(Encode("a\xE9z", 5), "a%E9");
    EXPECT_EQ(Encode("a\xE9z", 4), "a");
    EXPECT_EQ(Encode("a", 1), "");
    // Three for each character and one for the zero.
    EXPECT_EQ(UrlEncodedSize("abc"), 10u);
}

TEST(DnsName, BuildsHostNames) {
    const auto build = [](u32 instance, u32 flags) {
        char16_t name[128];
        DnsNameBuild(0, u"Auth", 2, instance, 128, name, flags);
        return std::u16string(name);
    };
    // Cuts off the six characters of Auth2. to get the domain, whatever it is.
    const std::u16string base = build(1, 0).substr(6);
    EXPECT_EQ(build(1, 0), u"Auth2." + base);
    EXPECT_EQ(build(1, DNS_NAME_QUALIFIED), u"Auth2." + base + u".");
    EXPECT_EQ(build(3, 0), u"Auth2.3." + base);
    // Instance 1 is left out of the name unless this flag asks for it.
    EXPECT_EQ(build(1, DNS_NAME_INSTANCE), u"Auth2.1." + base);
}
