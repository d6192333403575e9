/*
 * Turns text files into the string files of the client, one set for each language. ReadLanguage
 * gathers the lines of a folder in a map sorted by string id, with CReader translating the written
 * marks into the client's special units, and StoreFiles cuts the map into files of a fixed number
 * of strings. English comes first, because the client's tables are checked against it, the other
 * languages fill their gaps from it and the pseudo language is made of it. Mistakes are reported
 * through PackError together with the place of the line.
 */
#include <cstring>
#include <map>

#include "Base/OsSystem.h"
#include "Base/Str.h"
#include "Pack/Pack.h"
#include "Platform/PlatBase.h"
#include "Text/ConstChar.h"
#include "Text/ConstFile.h"
#include "Text/ConstKey.h"
#include "Text/ConstMission.h"
#include "Text/Lang.h"
#include "Text/TextFile.h"
#include "Text/TextFixup.h"
#include "Text/TextId.h"

// Texts: Content/README.md says how they are written.

namespace {

// ReadLanguage uses the number of a language as the index, so the order must match the LANG_
// constants. The pseudo language has no folder.
constexpr const char* s_folders[] = {"en", "ko", "fr", "de", "it", "es", "zt", "zh", "ja", "pl", "ru"};

struct String {
    // Where the line was read, for messages. A text that was filled in from English keeps its
    // English place.
    std::string place;
    std::u16string text;
};
using Strings = std::map<u32, String>;

bool IsAsciiLetter(char16_t c) {
    return (c >= u'a' && c <= u'z') || (c >= u'A' && c <= u'Z');
}

// Reads the text of one line. It keeps a reference to the line, which has to outlive it.
class CReader {
public:
    CReader(const PackLine& line, u32 language) : m_line(line), m_language(language) {}

    std::u16string Read(std::u16string text) {
        // StoreFiles gives a missing string a length of 0, so a text that is empty on purpose
        // holds one special unit instead.
        if (text.empty()) return {TEXT_UNIT_EMPTY};
        // Quotation marks around a text are dropped. The check of the size spares a single one,
        // which is first and last at once.
        if (text.size() > 1 && text.front() == u'"' && text.back() == u'"') text = text.substr(1, text.size() - 2);
        std::u16string out;
        // Both kinds of marks move `i` themselves: an escape to its letter, a place to its closing
        // percent sign, and the loop then steps past it. A backslash at the very end passes 0 on,
        // which ReadEscape reports.
        for (std::size_t i = 0; i < text.size(); ++i) {
            if (text[i] == u'\\')
                out += ReadEscape(++i < text.size() ? text[i] : u'\0');
            else if (text[i] == u'%')
                i = ReadPlace(text, i, &out);
            else
                out += text[i];
        }
        // Checked after the places were replaced, since CheckFixups looks for the unit of a
        // numbered place behind the bracket.
        CheckFixups(out);
        return out;
    }

private:
    char16_t ReadEscape(char16_t letter) {
        if (letter == u'n') return u'\n';
        if (letter != u'\\') PackError(m_line.place, "a backslash stands before n or another one");
        return letter;
    }

    // Answers where it ends.
    std::size_t ReadPlace(const std::u16string& text, std::size_t begin, std::u16string* out) {
        const std::size_t end = text.find(u'%', begin + 1);
        // With no closing sign the rest of the text is given up: the size as the answer ends the
        // loop in Read.
        if (end == std::u16string::npos) {
            PackError(m_line.place, "a percent sign is written %%");
            return text.size();
        }
        const std::u16string place = text.substr(begin + 1, end - begin - 1);
        const std::size_t bar = place.find(u'|');
        // %% becomes one percent sign, %3% becomes TEXT_UNIT_NUM1 + 2, and %his|her% becomes both
        // words between marks, the male one first. Anything else, %0% too, is reported and left
        // out.
        if (place.empty())
            *out += u'%';
        else if (place.size() == 1 && place[0] >= u'1' && place[0] <= u'9')
            *out += static_cast<char16_t>(TEXT_UNIT_NUM1 + place[0] - u'1');
        else if (bar != std::u16string::npos)
            *out += char16_t{TEXT_UNIT_MALE} + place.substr(0, bar) + char16_t{TEXT_UNIT_FEMALE} +
                    place.substr(bar + 1) + char16_t{TEXT_UNIT_BOTH};
        else
            PackError(m_line.place, "there is no %" + PlatToUtf8(place) + "%");
        return end;
    }

    // The client logs marked words that it doesn't know, each time that it shows the text.
    void CheckFixups(const std::u16string& text) {
        for (std::size_t begin = text.find(u'['); begin != std::u16string::npos; begin = text.find(u'[', begin + 1)) {
            std::size_t end = begin + 1;
            while (end < text.size() && IsAsciiLetter(text[end]))
                ++end;
            // A marked word is letters alone, right up to the closing bracket. Others, such as []
            // or [a1], are ordinary text and pass without a message.
            if (end == begin + 1 || end == text.size() || text[end] != u']') continue;
            const std::u16string word = text.substr(begin + 1, end - begin - 1);
            const bool isBeforePlace =
                end + 1 < text.size() && text[end + 1] >= TEXT_UNIT_NUM1 && text[end + 1] < TEXT_UNIT_MALE;
            // A word can be known in one position and unknown in the other, so the lookup depends
            // on whether a numbered place follows directly, as in [word]%1%.
            if (!TextFixupFind(StrHashI(word.c_str()), m_language,
                               isBeforePlace ? TEXT_FIXUP_BEFORE_PARAMETER : TEXT_FIXUP_ALONE))
                PackError(m_line.place, "[" + PlatToUtf8(word) + "] has no meaning here");
        }
    }

    const PackLine& m_line;
    u32 m_language;
};

void ReadLine(const PackLine& line, u32 language, Strings* strings) {
    char* end;
    // For "12 = Hello", strtoul stops behind 12 and the blanks are skipped, so `end` must now
    // stand at the equals sign.
    const u32 stringId = static_cast<u32>(std::strtoul(line.text.c_str(), &end, 10));
    end += std::strspn(end, " \t");
    if (end == line.text.c_str() || *end != '=') return PackError(line.place, "a line is 'number = text'");
    // TEXT_NONE itself stands for "no string" in the client's tables, so it can't be an id.
    if (stringId >= TEXT_NONE) return PackError(line.place, "string ids end at " + std::to_string(TEXT_NONE - 1));
    end += 1 + std::strspn(end + 1, " \t");
    const std::u16string text = CReader(line, language).Read(PlatFromUtf8(end));
    // emplace keeps the text that was there first. The same text given twice is fine; a different
    // one is reported along with the place of the first.
    const auto [string, isNew] = strings->emplace(stringId, String{line.place, text});
    if (!isNew && string->second.text != text)
        PackError(line.place, "another text for this string is in " + string->second.place);
}

Strings ReadLanguage(u32 language) {
    Strings strings;
    const std::filesystem::path folder = std::filesystem::path("Text") / s_folders[language];
    // A language without a folder is no mistake: its map is empty, and PackTexts fills it with
    // English.
    if (!std::filesystem::exists(PackFolder() / folder)) return strings;
    for (const std::filesystem::path& file : PackFindFiles(folder, ".txt"))
        for (const PackLine& line : PackReadLines(file))
            ReadLine(line, language, &strings);
    return strings;
}

// A language that nobody speaks: accents show which texts were translated, and a third more letters where there is no
// room for longer words.
std::u16string MakePseudo(const std::u16string& text) {
    // Letters are paired by their position in the two lists. Those that aren't listed, such as b
    // or m, stay as they are.
    static constexpr std::u16string_view LETTERS = u"acdeghiklnorstuwyzACDEGHIKLNORSTUWYZ";
    static constexpr std::u16string_view ACCENTED = u"áçďéğĥíķłñóřšťúŵýžÁÇĎÉĞĤÍĶŁÑÓŘŠŤÚŴÝŽ";
    static_assert(LETTERS.size() == ACCENTED.size());
    std::u16string out;
    u32 letters = 0;
    char16_t close = 0;  // what ends a tag or a mark, which stay as they are
    for (const char16_t c : text) {
        if (close) {
            if (c == close) close = 0;
            out += c;
            continue;
        }
        // The position among the opening signs picks the closing one. The opening sign itself is
        // copied below, and what follows it is copied unchanged up to and including the closing
        // one.
        const std::size_t opening = std::u16string_view(u"<[{").find(c);
        if (opening != std::u16string_view::npos) close = u">]}"[opening];
        const std::size_t found = LETTERS.find(c);
        out += found == std::u16string_view::npos ? c : ACCENTED[found];
        // Every third letter is doubled in lower case, so "Stone" becomes "Šťóóñé". The test looks
        // at the original letter, as the accented one isn't ASCII.
        if (IsAsciiLetter(c) && ++letters % 3 == 0) out += CharToLower(out.back());
    }
    return out;
}

void StoreFiles(u32 language, const Strings& strings) {
    for (u32 index = 0; index < TEXT_FILES; ++index) {
        const u32 first = index * TEXT_STRINGS_PER_FILE;
        // Text n runs from offsets[n] to offsets[n + 1], so there is one offset more than there
        // are strings.
        std::vector<u32> offsets{0};
        std::u16string texts;
        for (auto string = strings.lower_bound(first);
             string != strings.end() && string->first < first + TEXT_STRINGS_PER_FILE; ++string) {
            // Fills the ids that were skipped with the current end, which gives them a length of
            // 0. With "ab" as string 2 and "c" as string 4 of a file, the offsets become 0, 0, 0,
            // 2, 2, 3. For an id right after the last one this changes nothing.
            offsets.resize(string->first - first + 1, static_cast<u32>(texts.size()));
            texts += string->second.text;
            offsets.push_back(static_cast<u32>(texts.size()));
        }
        // A file without strings is stored too, with a count of 0 and a single offset.
        const TextFileHeader header{TEXT_FILE_SIGNATURE, TEXT_FILE_VERSION, static_cast<u16>(offsets.size() - 1), 0};
        PackData data;
        const auto append = [&data](const void* source, std::size_t bytes) {
            const u8* begin = static_cast<const u8*>(source);
            data.insert(data.end(), begin, begin + bytes);
        };
        append(&header, sizeof header);
        // The offsets count UTF-16 units from the start of the texts, not bytes.
        append(offsets.data(), offsets.size() * sizeof(u32));
        append(texts.data(), texts.size() * sizeof(char16_t));
        PackStore(ConstFileText(language, index), std::move(data));
    }
}

// Every text that a table of the client names must be there.
void CheckTables(const Strings& english) {
    // TEXT_NONE in a table means that the row has no text, which is allowed.
    const auto check = [&english](u32 stringId, const char* table, u32 row) {
        if (stringId == TEXT_NONE || english.contains(stringId)) return;
        PackError("Content/Text/en", "there is no string " + std::to_string(stringId) + ", which row " +
                                         std::to_string(row) + " of " + table + " names");
    };
    for (u32 language = 0; language < LANGUAGES; ++language) {
        check(LangGetNameText(language), "languages", language);
        check(LangGetShortNameText(language), "languages", language);
    }
    for (u32 key = 0; key < KEYS; ++key)
        if (OsKeyToVirtual(key) != OS_KEY_UNKNOWN) check(TEXT_KEYS + key, "keys", key);
    for (u32 command = CONST_KEY_FIRST; command < CONST_KEY_END; ++command) {
        if (command == CONST_KEY_TERM || command == CONST_KEY_TERM + 1) continue;
        check(TEXT_COMMANDS + command - CONST_KEY_FIRST, "commands", command);
        // Commands from CONST_KEY_TERM on need a name but no description.
        if (command < CONST_KEY_TERM) check(TEXT_COMMAND_DESCRIPTIONS + command - CONST_KEY_FIRST, "commands", command);
    }
    for (u32 profession = 0; profession < CHAR_PROFESSIONS; ++profession) {
        check(ConstCharGetProfessionName(profession), "professions", profession);
        check(ConstCharGetProfessionAbbrev(profession), "professions", profession);
    }
    for (u32 chapter = 0; chapter < CHAPTERS; ++chapter) {
        check(ConstChapterGetName(chapter), "chapters", chapter);
        check(ConstChapterGetInfoName(chapter), "chapters", chapter);
        check(ConstChapterGetListName(chapter), "chapters", chapter);
        check(ConstChapterGetGroupName(chapter), "chapters", chapter);
    }
    for (u32 mission = 0; mission < MISSIONS; ++mission) {
        check(ConstMissionGetData(mission).name, "missions", mission);
        check(ConstMissionGetData(mission).description, "missions", mission);
    }
}

}  // namespace

// One job does all the languages, since each of them needs the finished English strings.
void PackTexts() {
    PackAddJob([] {
        const Strings english = ReadLanguage(LANG_ENGLISH);
        CheckTables(english);
        StoreFiles(LANG_ENGLISH, english);
        for (u32 language = LANG_ENGLISH + 1; language <= LANG_RUSSIAN; ++language) {
            Strings strings = ReadLanguage(language);
            // Has to come before the gaps are filled, while the map still holds just what the
            // translation itself contains.
            for (const auto& [stringId, string] : strings)
                if (!english.contains(stringId)) PackError(string.place, "English has no such string");
            // insert leaves ids that are already there alone, so translations win and English goes
            // into the gaps.
            strings.insert(english.begin(), english.end());
            StoreFiles(language, strings);
        }
        Strings pseudo = english;
        for (auto& [stringId, string] : pseudo)
            string.text = MakePseudo(string.text);
        StoreFiles(LANG_PSEUDO, pseudo);
    });
}
