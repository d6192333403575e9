/*
 * Parses command lines and compares one text that holds the errors in the order they came, then
 * "failed" if parsing failed, then the options that differ from their initial value. The options
 * appear in the order of their table, not of the command line.
 */
#include "Base/Cmd.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <cstring>
#include <string>

#include "Base/Str.h"
#include "Platform/PlatBase.h"

namespace {

// An option without a name is shown by its number, so TARGET appears as 10 and SOURCE as 9 in the
// results.
enum EId : u32 { A, B, SND_ASIO, SND_WINMM, ON, PORT, OFFSET, SCALE, NAME, SOURCE, TARGET };

constexpr CmdDefinition s_options[] = {
    {CMD_TYPE_SWITCH, u"a", A},
    {CMD_TYPE_SWITCH, u"b", B},
    {CMD_TYPE_SWITCH, u"sndasio", SND_ASIO},
    {CMD_TYPE_SWITCH, u"sndwinmm", SND_WINMM},
    {CMD_TYPE_SWITCH | CMD_DEFAULT_ON | CMD_CASE, u"On", ON},
    {CMD_TYPE_UNSIGNED, u"port", PORT},
    {CMD_TYPE_INT, u"offset", OFFSET},
    {CMD_TYPE_FLOAT, u"scale", SCALE},
    {CMD_TYPE_STRING, u"name", NAME},
    {CMD_TYPE_STRING | CMD_OPTIONAL, nullptr, TARGET},
};

std::string ToUtf8(const char16_t* text) {
    return PlatToUtf8(text);
}

// What was set, and what was wrong.
std::string Parse(const char16_t* text, std::span<const CmdDefinition> options = s_options) {
    const HCmdParser parser = CmdParserCreate(options);
    std::string log;
    // Captures nothing, so that it converts to a plain function pointer; the log reaches it
    // through the argument.
    const auto error = [](const char16_t* message, u32, const char16_t*, const char16_t*, void* argument) {
        *static_cast<std::string*>(argument) += "!" + ToUtf8(message) + " ";
    };
    if (!CmdParse(parser, {.error = error, .argument = &log}, text)) log += "failed ";
    for (const CmdDefinition& option : options) {
        const std::string name = option.name ? ToUtf8(option.name) : std::to_string(option.id);
        const u32 type = option.flags & CMD_TYPE_MASK;
        char value[64];
        if (type == CMD_TYPE_STRING)
            StrPrintf(value, "%s", CmdGetString(parser, option.id));
        else if (type == CMD_TYPE_FLOAT)
            StrPrintf(value, "%.2f", CmdGetFloat(parser, option.id));
        else
            StrPrintf(value, "%d", static_cast<i32>(CmdGetValue(parser, option.id)));
        // Values are compared as text with what they are when unset, so an option set to its
        // initial value does not show: "-a+ -b-" gives just a.
        const char* initial = option.flags & CMD_DEFAULT_ON ? "1"
                              : type == CMD_TYPE_STRING     ? ""
                              : type == CMD_TYPE_FLOAT      ? "0.00"
                                                            : "0";
        if (std::strcmp(value, initial)) log += name + "=" + value + " ";
    }
    HandleClose(parser);
    return log;
}

}  // namespace

TEST(Cmd, ReadsOptionsInAllTheirForms) {
    // An error need not fail the parse: "8o" is reported, yet port keeps the 8 and -a still
    // counts. On is bound to its case, so "-on" is reported and then taken as the nameless word,
    // number 10. "/sndasiowinmm" sets two switches, the second without repeating "snd".
    const struct {
        const char16_t* text;
        const char* result;
    } rows[] = {
        {u"", ""},
        {u"-a -B", "a=1 b=1 "},
        {u"-ab", "a=1 b=1 "},
        {u"-a+ -b-", "a=1 "},
        {u"/sndasiowinmm", "sndasio=1 sndwinmm=1 "},
        {u"-On -on", "!Invalid argument: on On=0 10=-on "},
        {u"/port:80", "port=80 "},
        {u"-port=0x50", "port=80 "},
        {u"--port80", "port=80 "},
        {u"-port 80 -a", "a=1 port=80 "},
        {u"-port 8o -a", "!Argument port invalid value: 8o a=1 port=8 "},
        {u"-offset -5 -scale=-1.5", "offset=-5 scale=-1.50 "},
        {u"-name \"two words\" -a", "a=1 name=two words "},
        {u"\"-name=-a /b = c\"", "name=-a /b = c "},
        {u"-a=1", "!Argument a invalid value: 1 "},
        {u"plain surplus -a", "!Too many arguments: surplus failed 10=plain "},
        {u"@/nowhere -a", "!Invalid file: /nowhere failed "},
    };
    for (const auto& row : rows)
        EXPECT_EQ(Parse(row.text), row.result) << ToUtf8(row.text);
}

TEST(Cmd, RequiredWordsComeBeforeOptionalOnes) {
    // The optional word stands first in the table, but a single word still goes to the required
    // one.
    const CmdDefinition options[] = {{CMD_TYPE_STRING | CMD_OPTIONAL, nullptr, TARGET},
                                     {CMD_TYPE_STRING | CMD_REQUIRED, nullptr, SOURCE}};
    EXPECT_EQ(Parse(u"", options), "!Too few arguments failed ");
    EXPECT_EQ(Parse(u"from", options), "9=from ");
    EXPECT_EQ(Parse(u"from to", options), "10=to 9=from ");
}

TEST(Cmd, FilesHoldFurtherWords) {
    // The process id keeps test programs that run at the same time off each other's file.
    const std::string path = testing::TempDir() + "words-" + std::to_string(getpid());
    // The line break separates words like a space, so -port finds its value on the next line.
    const std::u16string text = u"\uFEFF-port\r\n80 -a @" + PlatFromUtf8(path);  // names itself in the end
    std::FILE* file = std::fopen(path.c_str(), "wb");
    std::fwrite(text.data(), 2, text.size(), file);
    std::fclose(file);
    // The file is refused when it names itself. What came before that stays set, while -b after it
    // is never reached.
    EXPECT_EQ(Parse((u"@" + PlatFromUtf8(path) + u" -b").c_str()), "!Invalid file: " + path + " failed a=1 port=80 ");
    std::remove(path.c_str());
}
