/*
 * Turns command line words into values by a table of definitions. Each word goes through
 * ParseWord, which gives it to an option that waits for its value, to the option groups, to a file
 * of further words or to the next positional definition. Whichever takes it ends in Set, which
 * converts the text and stores it in the entry that the getters later look up by id. Entries live
 * as long as the parser, so a second parse starts from the values of the first, while the progress
 * of one parse is in State.
 */
#include "Base/Cmd.h"

#include <algorithm>
#include <bit>
#include <string>
#include <vector>

#include "Base/File.h"
#include "Base/Path.h"
#include "Base/Str.h"

namespace {

constexpr u32 KEY = HANDLE_KEY("\0cmd");
constexpr char16_t WORD_SEPARATORS[] = u" \"\t\r\n\x1A";
// Inside a word a name also ends at a sign or at the start of a value, so "port:80" is split
// behind "port".
constexpr char16_t GROUP_SEPARATORS[] = u" \"\t\r\n\x1A-/=:+";
constexpr u32 MAX_FILE_DEPTH = 8;  // a file may name itself

struct Entry {
    CmdDefinition definition;
    // 0 for a positional definition, which keeps Match from ever finding it.
    u32 nameChars;
    u32 value;  // the bits of a float, too
    std::u16string text;

    u32 Type() const { return definition.flags & CMD_TYPE_MASK; }
};

// Indexed by ECmdError, so both must keep the same order. Only the text for CMD_ERROR_VALUE takes
// two strings.
constexpr const char* s_errorTexts[] = {
    "Invalid argument: %s", "Invalid file: %s",       "Argument %s invalid value: %s",
    "Too few arguments",    "Too many arguments: %s",
};

class CCmdParser : public CRefObject {
public:
    explicit CCmdParser(std::span<const CmdDefinition> definitions);
    bool Parse(const CmdHandlers& handlers, const char16_t* text);
    const Entry& Get(u32 id) const;

private:
    // What belongs to one call of CmdParse.
    struct State {
        const CmdHandlers& handlers;
        // Since it belongs to the whole parse, an option at the end of a file can take its value
        // from the word that follows the file's name.
        Entry* waiting = nullptr;  // for its value, the next word
        u32 positionalCount = 0;
        u32 fileDepth = 0;
    };
    bool ParseText(State& state, const char16_t* text);
    bool ParseWord(State& state, const char16_t* word);
    bool ParseGroup(State& state, const char16_t* word);  // false when an option in it is unknown
    bool ParseFile(State& state, const char16_t* name);
    bool ParsePlain(State& state, const char16_t* word);
    Entry* Match(const Entry* previous, std::u16string_view text, u32* matchedChars);
    void Set(const State& state, Entry& entry, const char16_t* text);

    std::vector<Entry> m_entries;
    // These point into m_entries, which must not grow once the constructor has filled it.
    std::vector<Entry*> m_positional;  // the required ones first
    u32 m_requiredCount = 0;
};

void Report(const CmdHandlers& handlers, u32 code, const char16_t* name, const char16_t* value) {
    if (!handlers.error) return;
    TArray<char16_t> text;
    text.SetCount(StrLen(name) + StrLen(value) + 256);
    if (code == CMD_ERROR_VALUE)
        StrPrintfV(text.Data(), text.Count(), s_errorTexts[code], {name, value});
    else
        StrPrintfV(text.Data(), text.Count(), s_errorTexts[code], {value});
    handlers.error(text.Data(), code, name, value, handlers.argument);
}

CCmdParser::CCmdParser(std::span<const CmdDefinition> definitions) {
    m_entries.reserve(definitions.size());
    for (const CmdDefinition& definition : definitions) {
        const bool flagged = !(definition.flags & CMD_KIND_MASK);
        ASSERT(flagged == (definition.name != nullptr));
        // A switch with CMD_DEFAULT_ON starts at 1, everything else at 0.
        m_entries.push_back(
            {definition, flagged ? StrLen(definition.name) : 0, !!(definition.flags & CMD_DEFAULT_ON), {}});
    }
    // Two passes put the required entries first whatever the order of the table. With an optional
    // A defined before a required B, the first plain word goes to B.
    for (const u32 kind : {CMD_REQUIRED, CMD_OPTIONAL}) {
        for (Entry& entry : m_entries)
            if ((entry.definition.flags & CMD_KIND_MASK) == kind) m_positional.push_back(&entry);
        if (kind == CMD_REQUIRED) m_requiredCount = static_cast<u32>(m_positional.size());
    }
}

const Entry& CCmdParser::Get(u32 id) const {
    const Entry* arg = nullptr;
    // There is no early exit: if several definitions share an id, the last one answers.
    for (const Entry& entry : m_entries)
        if (entry.definition.id == id) arg = &entry;
    ASSERT(arg);
    return *arg;
}

bool CCmdParser::Parse(const CmdHandlers& handlers, const char16_t* text) {
    State state{handlers};
    const auto parseWord = [&](const std::u16string& word) { return ParseWord(state, word.c_str()); };
    if (text ? !ParseText(state, text) : !std::ranges::all_of(OsGetCommandLine(), parseWord)) return false;
    // Only the count matters, because ParsePlain fills the required places before the optional
    // ones. Words from files have been counted too.
    if (state.positionalCount >= m_requiredCount) return true;
    Report(handlers, CMD_ERROR_TOO_FEW, u"", u"");
    return false;
}

bool CCmdParser::ParseText(State& state, const char16_t* text) {
    for (const char16_t* cursor = text;;) {
        TArray<char16_t> word;
        if (!StrTokenize(&cursor, &word, WORD_SEPARATORS)) return true;
        if (!ParseWord(state, word.Data())) return false;
    }
}

bool CCmdParser::ParseWord(State& state, const char16_t* word) {
    // This comes before any look at the first character, so "-port -5" gives -5 to port instead of
    // starting a new group. The exchange clears the wait, as an option takes one word only.
    if (Entry* entry = std::exchange(state.waiting, nullptr)) {
        Set(state, *entry, word);
        return true;
    }
    // A group with an unknown option has already been reported, but the word may still serve as a
    // plain one, for instance a path that begins with a slash. Switches set before the unknown
    // part stay set.
    if ((*word == u'-' || *word == u'/') && ParseGroup(state, word)) return true;
    return *word == u'@' ? ParseFile(state, word + 1) : ParsePlain(state, word);
}

// The outer loop takes the stretches between separators, the inner one peels switches off the
// front of a stretch. For "-ab" it sets a, goes on with "b" and leaves that last option to the
// code below, which knows what follows it.
bool CCmdParser::ParseGroup(State& state, const char16_t* word) {
    const auto isSeparator = [](char16_t c) { return StrChr(GROUP_SEPARATORS, c) != nullptr; };
    for (const char16_t* cursor = word; *cursor;) {
        if (isSeparator(*cursor)) {
            ++cursor;
            continue;
        }
        const char16_t* end = cursor;
        // Nothing else stops at the end of the word, so this relies on StrChr finding the closing
        // 0 as well.
        while (!isSeparator(*end))
            ++end;

        Entry* entry = nullptr;
        for (bool isGroup = true; isGroup;) {
            const std::u16string_view left(cursor, end);
            u32 matchedChars;
            entry = Match(entry, left, &matchedChars);
            if (!entry) {
                Report(state.handlers, CMD_ERROR_ARGUMENT, u"", std::u16string(left).c_str());
                return false;
            }
            cursor += matchedChars;
            isGroup = entry->Type() == CMD_TYPE_SWITCH && cursor != end;
            if (isGroup) Set(state, *entry, nullptr);
        }

        const std::u16string attached(cursor, end);
        cursor = end;
        // All that follows the = or : is the value, separators included, so the rest of the word
        // isn't searched for options.
        if (*end == u'=' || *end == u':') {
            Set(state, *entry, end + 1);
            return true;
        }
        if (entry->Type() == CMD_TYPE_SWITCH) {
            // The sign belongs to the switch before it: "-a-b" turns a off and then names b, while
            // "/a/b" names both.
            const bool hasSign = *end == u'+' || *end == u'-';
            const char16_t sign[] = {*end, 0};
            Set(state, *entry, hasSign ? sign : nullptr);
            cursor += hasSign;
        } else if (attached.empty()) {
            // Nothing is attached, as in "-port 80", so the next word is the value. In "-port80"
            // the attached "80" is used at once.
            state.waiting = entry;
        } else {
            Set(state, *entry, attached.c_str());
        }
    }
    return true;
}

// The longest name that the text begins with. Behind a switch of a group the text may also go on with the end of a
// name whose beginning the switch had: after "sndasio" stands "winmm" for "sndwinmm".
Entry* CCmdParser::Match(const Entry* previous, std::u16string_view text, u32* matchedChars) {
    // Tries the longest shared beginning first and ends at 0, where whole names are compared. In
    // the example shared falls from 7 to 3, where "snd" agrees and "winmm" completes the name.
    for (u32 shared = previous ? previous->nameChars : 0;; --shared) {
        Entry* best = nullptr;
        *matchedChars = 1;
        for (Entry& entry : m_entries) {
            if (entry.nameChars <= shared) continue;
            const char16_t* name = entry.definition.name;
            const u32 chars = entry.nameChars - shared;
            // The length has to be tested before the comparisons below, since the text is a view
            // that ends without a 0 of its own.
            if (chars < *matchedChars || chars > text.size()) continue;
            if (shared && StrCmpI(name, previous->definition.name, shared)) continue;
            const bool tellsCase = entry.definition.flags & CMD_CASE;
            if (tellsCase ? StrCmp(name + shared, text.data(), chars) : StrCmpI(name + shared, text.data(), chars))
                continue;
            best = &entry;
            *matchedChars = chars;
            if (chars == text.size()) break;
        }
        if (best || !shared) return best;
    }
}

bool CCmdParser::ParseFile(State& state, const char16_t* name) {
    // The depth counts nesting, not files: any number may follow one another, but a ninth level
    // isn't opened and is reported like a file that can't be read.
    const HFile file = state.fileDepth < MAX_FILE_DEPTH ? FileOpen(name, FILE_OPEN_READ) : HFile{};
    if (!file) {
        Report(state.handlers, CMD_ERROR_FILE, u"", name);
        return false;
    }
    const std::span<const char16_t> text = FileLockText(file);
    ++state.fileDepth;
    // An empty text has no mark to step over. The result is kept until the file is unlocked and
    // closed, so a failed parse releases it as well.
    const bool isParsed = text.empty() || ParseText(state, text.data() + 1);  // behind the mark
    --state.fileDepth;
    FileUnlock(file, text.data());
    HandleClose(file);
    return isParsed;
}

bool CCmdParser::ParsePlain(State& state, const char16_t* word) {
    if (state.positionalCount < m_positional.size()) {
        Set(state, *m_positional[state.positionalCount++], word);
        return true;
    }
    const CmdHandlers& handlers = state.handlers;
    // The handler sees a word only when all positional places are taken. Without its consent the
    // whole parse ends here.
    if (handlers.extraWord && handlers.extraWord(word, handlers.argument)) return true;
    Report(handlers, CMD_ERROR_TOO_MANY, u"", word);
    return false;
}

void CCmdParser::Set(const State& state, Entry& entry, const char16_t* text) {
    // Stays empty unless a conversion stops early or a switch gets something other than + or -.
    const char16_t* end = u"";
    const u32 argType = entry.Type();
    switch (argType) {
        case CMD_TYPE_SWITCH:
            // No text means that the switch was merely named, which turns it to the opposite of
            // its default. Only switches may come here with null.
            if (!text)
                entry.value = !(entry.definition.flags & CMD_DEFAULT_ON);
            else if (!StrCmp(text, u"+") || !StrCmp(text, u"-"))
                entry.value = *text == u'+';
            else
                end = text;
            break;
        case CMD_TYPE_FLOAT:
            entry.value = std::bit_cast<u32>(StrToFloat(text, &end));
            break;
        case CMD_TYPE_INT:
            entry.value = static_cast<u32>(StrToInt(text, &end));
            break;
        case CMD_TYPE_UNSIGNED:
            entry.value = StrToUnsigned(text, &end);
            break;
        case CMD_TYPE_STRING:
            entry.text = text;
            break;
        default:
            ASSERT_SWITCH(argType);
    }
    // A bad value is reported but doesn't stop the parse. A number has been stored by then,
    // whereas a switch keeps its earlier value.
    if (*end) Report(state.handlers, CMD_ERROR_VALUE, entry.nameChars ? entry.definition.name : u"", text);
}

}  // namespace

HCmdParser CmdParserCreate(std::span<const CmdDefinition> definitions) {
    return HandleCreate<HCmdParser>(new CCmdParser(definitions), "HCmdParser", KEY);
}

bool CmdParse(HCmdParser parser, const CmdHandlers& handlers, const char16_t* text) {
    CCmdParser* ptr = HandleGet<CCmdParser>(parser, KEY);
    ASSERT(ptr);
    return ptr->Parse(handlers, text);
}

u32 CmdGetValue(HCmdParser parser, u32 id) {
    return HandleGet<CCmdParser>(parser, KEY)->Get(id).value;
}
f32 CmdGetFloat(HCmdParser parser, u32 id) {
    // Set stored the bits of the float, so this is right only for a CMD_TYPE_FLOAT definition.
    return std::bit_cast<f32>(CmdGetValue(parser, id));
}
const char16_t* CmdGetString(HCmdParser parser, u32 id) {
    return HandleGet<CCmdParser>(parser, KEY)->Get(id).text.c_str();
}
