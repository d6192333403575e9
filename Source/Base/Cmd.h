#pragma once
#include <span>

#include "Base/Handle.h"

// Reads a command line by a table of options:
//
//   constexpr CmdDefinition OPTIONS[] = {{CMD_TYPE_SWITCH, u"log", 1}, {CMD_TYPE_UNSIGNED, u"port", 2}};
//   HCmdParser parser = CmdParserCreate(OPTIONS);
//   CmdParse(parser);                   // -log -port 80, /port:80, -port=80
//   u32 port = CmdGetValue(parser, 2);
//   HandleClose(parser);
//
// Switches may be grouped (-ab) and end with + or -. Double quotes keep a word together. A word @FILE names a
// UTF-16 file of further words. One thread at a time uses a parser.

enum ECmdFlag : u32 {
    CMD_NAMED = 0,
    CMD_OPTIONAL = 1,  // a word of its own, taken by its position; such definitions have no name
    CMD_REQUIRED = 2,
    CMD_KIND_MASK = 0xFF,

    CMD_TYPE_SWITCH = 0x000,
    CMD_TYPE_FLOAT = 0x100,
    CMD_TYPE_INT = 0x200,
    CMD_TYPE_STRING = 0x300,
    CMD_TYPE_UNSIGNED = 0x400,
    CMD_TYPE_MASK = 0xFF00,

    CMD_DEFAULT_ON = 0x20000,  // a switch that naming turns off
    CMD_CASE = 0x1000000,      // the name tells upper from lower case
};

struct CmdDefinition {
    u32 flags;
    const char16_t* name;  // must outlive the parser
    u32 id;
};

using HCmdParser = THandle<struct HCmdParserTag>;
HCmdParser CmdParserCreate(std::span<const CmdDefinition> definitions);

enum ECmdError : u32 {
    CMD_ERROR_ARGUMENT,  // value: the text that no option matches
    CMD_ERROR_FILE,      // value: the file that can't be read
    CMD_ERROR_VALUE,     // name and value
    CMD_ERROR_TOO_FEW,
    CMD_ERROR_TOO_MANY,  // value: the surplus word
};
struct CmdHandlers {
    bool (*extraWord)(const char16_t* word, void* argument) = nullptr;  // beyond the definitions; false rejects it
    void (*error)(const char16_t* text, u32 code, const char16_t* name, const char16_t* value,
                  void* argument) = nullptr;
    void* argument = nullptr;
};
// Without a text it reads the arguments of the process, each as one word. False when a word was left over or a required
// one is missing; unknown options and bad values only reach the error handler.
bool CmdParse(HCmdParser parser, const CmdHandlers& handlers = {}, const char16_t* text = nullptr);

// What was given, else 0 or an empty string. A string is valid until the parser is closed.
u32 CmdGetValue(HCmdParser parser, u32 id);  // of a switch 0 or 1; a signed number keeps its bits
f32 CmdGetFloat(HCmdParser parser, u32 id);
const char16_t* CmdGetString(HCmdParser parser, u32 id);
