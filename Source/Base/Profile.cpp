/*
 * Gathers settings from files and texts into a table of sections, each with its keys, each with a
 * list of string values. An added file is merely opened and waits; queries, changes, saves and new
 * enumerators pass through Sections(), which first parses what waits, in order. Parse() and
 * SetValue() replace values index by index, so a shorter later list leaves the tail of an earlier
 * one: "k = 1, 2" and then "k = 3" gives 3, 2. Numbers are kept as text and converted at each
 * request.
 */
#include "Base/Profile.h"

#include <string>
#include <vector>

#include "Base/File.h"
#include "Base/Hash.h"
#include "Base/Log.h"
#include "Platform/PlatFile.h"

namespace {

constexpr u32 ACCESS_KEY = 0;
constexpr char16_t FILE_MARK = 0xFEFF;

bool IsBlank(char16_t c) {
    return c == u' ' || c == u'\t' || c == u'\r' || c == u'\n';
}
bool IsLineEnd(char16_t c) {
    return c == u'\r' || c == u'\n';
}

// Has to stand before StrKeyI among the bases: they are built in the order of declaration, and the
// key is made from m_text. The copy lets Parse() pass temporary names.
struct CName {
    explicit CName(const char16_t* text) : m_text(text) {}
    std::u16string m_text;
};

struct CKey : CName, StrKeyI {
    explicit CKey(const char16_t* name) : CName(name), StrKeyI{m_text.c_str()} {}
    THashLink m_hashLink;
    std::vector<std::u16string> m_values;
};

// Owns its elements. The destructor's loop ends because deleting an element takes it out of the
// table through m_hashLink; otherwise Head() would give the same one again.
template <class T>
class TNames : public THash<T, StrKeyI> {
public:
    TNames() : THash<T, StrKeyI>(&T::m_hashLink) {}
    ~TNames() {
        while (T* element = this->Head())
            delete element;
    }
    T* FindOrAdd(const char16_t* name) {
        T* element = this->Find({name});
        if (!element) this->Add(element = new T(name));
        return element;
    }
};

struct CSection : CName, StrKeyI {
    explicit CSection(const char16_t* name) : CName(name), StrKeyI{m_text.c_str()} {}
    THashLink m_hashLink;
    TNames<CKey> m_keys;
};

// Grows the list up to the index and leaves the gap empty: index 3 in a list of one makes four
// values, of which 1 and 2 count as missing in FindValue().
void SetValue(CKey* key, u32 index, std::u16string_view value) {
    if (index >= key->m_values.size()) key->m_values.resize(index + 1);
    key->m_values[index] = value;
}

class CProfile : public CRefObject {
public:
    ~CProfile() override {
        for (const HFile file : m_pending)
            HandleClose(file);
    }

    TNames<CSection>& Sections() {
        std::vector<HFile> pending;
        // Emptied before the first file is parsed, so that each file is read and closed once.
        pending.swap(m_pending);
        for (const HFile file : pending) {
            const std::span<const char16_t> text = FileLockText(file);
            Parse({text.data(), text.size()});
            FileUnlock(file, text.data());
            HandleClose(file);
        }
        return m_sections;
    }
    const std::u16string* FindValue(const char16_t* sectionStr, const char16_t* keyStr, u32 index) {
        ASSERT(sectionStr);
        ASSERT(keyStr);
        CSection* section = Sections().Find({sectionStr});
        CKey* key = section ? section->m_keys.Find({keyStr}) : nullptr;
        // An empty value counts as none: with "k = 1,,3" index 1 gives the caller's default.
        if (!key || index >= key->m_values.size() || key->m_values[index].empty()) return nullptr;
        return &key->m_values[index];
    }
    void Parse(std::u16string_view text);

    std::vector<HFile> m_pending;

private:
    TNames<CSection> m_sections;
};

// Reads a text from its mark to its end. An item that is cut off by the end counts.
void CProfile::Parse(std::u16string_view text) {
    text = text.substr(0, text.find(u'\0'));
    if (text.empty()) return;
    if (text[0] != FILE_MARK) {
        LogMsg(LOG_ERROR, "Profile: Invalid unicode file");
        return;
    }
    CSection* section = nullptr;  // keys without one belong to the section without a name
    std::size_t at = 1;
    // Opens a comment only behind a blank or the mark: "a;b" is one value, "a ;b" is the value a
    // and a comment. AppendValue() quotes by this rule, so the two have to change together.
    const auto isAtComment = [&] { return text[at] == u';' && (IsBlank(text[at - 1]) || text[at - 1] == FILE_MARK); };

    // Stops at the line end or comment behind the values and leaves it to the main loop. In "1,
    // two  ; x" the comma stores 1 at index 0, the blank before two is skipped, those behind it
    // are gathered but not counted in kept, and two goes to index 1.
    const auto readValues = [&](CKey* key) {
        std::u16string value;
        std::size_t kept = 0;  // without the blanks at the end
        u32 index = 0;
        bool isQuoted = false;
        const auto store = [&] {
            SetValue(key, index++, std::u16string_view(value).substr(0, kept));
            value.clear();
            kept = 0;
        };
        for (; at < text.size(); ++at) {
            const char16_t c = text[at];
            if (c == u'"') {
                isQuoted = !isQuoted;
            } else if (isQuoted) {
                // A quoted value may run over several lines; each \r\n in it becomes a single \n.
                if (c == u'\r') continue;
                value += c;
                kept = value.size();
            } else if (IsLineEnd(c) || isAtComment()) {
                break;
            } else if (c == u',') {
                // Stored even when empty, so that the values behind it keep their index.
                store();
            } else if (!IsBlank(c)) {
                value += c;
                kept = value.size();
            } else if (!value.empty()) {
                // What follows decides about this blank: another character raises kept past it,
                // the end of the value leaves it out.
                value += c;
            }
        }
        // An empty last item sets nothing: "k =" leaves earlier values of the key alone, and "k =
        // 1," sets one value.
        if (!value.empty()) store();
    };

    while (at < text.size()) {
        if (IsBlank(text[at])) {
            ++at;
        } else if (isAtComment()) {
            at = std::min(text.find_first_of(u"\r\n", at), text.size());
        } else if (text[at] == u'[') {
            // A line end closes the brackets, too, so that a missing one doesn't swallow the lines
            // below. What follows the bracket on its line is read as the next item.
            const std::size_t end = std::min(text.find_first_of(u"]\r\n", at), text.size());
            if (end < text.size())
                section = m_sections.FindOrAdd(std::u16string(text.substr(at + 1, end - at - 1)).c_str());
            at = end + 1;
        } else {
            // The first character is taken whatever it is, so that no name is empty and the loop
            // moves on: "=5" becomes a key of that name without values.
            const std::size_t first = at++;
            while (at < text.size() && text[at] != u'=' && !IsLineEnd(text[at]) && !isAtComment())
                ++at;
            std::size_t end = at;
            while (IsBlank(text[end - 1]))
                --end;
            if (!section) section = m_sections.FindOrAdd(u"");
            CKey* key = section->m_keys.FindOrAdd(std::u16string(text.substr(first, end - first)).c_str());
            if (at < text.size() && text[at] == u'=') {
                ++at;
                readValues(key);
            }
        }
    }
}

CProfile* Get(HProfile handle) {
    CProfile* profile = HandleGet<CProfile>(handle, ACCESS_KEY);
    ASSERT(profile);
    return profile;
}

// Parses a number with `read`, or answers the default.
template <class T, class Read>
T GetNumber(HProfile profile, const char16_t* section, const char16_t* key, T defaultValue, u32 index,
            const char* typeName, const Read& read) {
    const std::u16string* value = Get(profile)->FindValue(section, key, index);
    if (!value) return defaultValue;
    const char16_t* end;
    const T number = read(value->c_str(), &end);
    if (end == value->c_str()) {
        LogMsg(LOG_ERROR, "The profile string [%s]:%s:'%s' is not a valid %s.", section, key, value->c_str(), typeName);
        return defaultValue;
    }
    while (IsBlank(*end) || *end == u'\v' || *end == u'\f')
        ++end;
    // Reported, but the number still counts: when read stops behind the 12 of "12px", the answer
    // is 12.
    if (*end)
        LogMsg(LOG_PERF, "The profile string [%s]:%s:'%s' contains trailing non-whitespace characters.", section, key,
               value->c_str());
    return number;
}

// A value that would read back as something else stands in quotes. It can't hold any itself.
void AppendValue(std::u16string& text, std::u16string value) {
    std::erase(value, u'"');
    bool needsQuotes = !value.empty() && (IsBlank(value.front()) || IsBlank(value.back()));
    // A semicolon at the very front needs no quotes: it will follow the equals sign or a comma,
    // not a blank, and so opens no comment.
    for (std::size_t i = 0; i < value.size(); ++i)
        needsQuotes |= value[i] == u',' || IsLineEnd(value[i]) || (value[i] == u';' && i && IsBlank(value[i - 1]));
    const char16_t* quote = needsQuotes ? u"\"" : u"";
    text.append(quote).append(value).append(quote);
}

// Holds the section to answer next, and a reference that keeps the profile and its names alive
// even when the profile's own handle is closed first.
class CSectionEnum : public CRefObject {
public:
    explicit CSectionEnum(CProfile* profile) : m_profile(profile), m_next(profile->Sections().Head()) {
        profile->AddRef();
    }
    ~CSectionEnum() override { m_profile->Release(); }
    CProfile* m_profile;
    CSection* m_next;
};

// An unknown section leaves m_section and m_next null; ProfileKeyEnumNext() then returns before it
// would use m_section.
class CKeyEnum : public CRefObject {
public:
    CKeyEnum(CProfile* profile, const char16_t* name)
        : m_profile(profile),
          m_section(profile->Sections().Find({name})),
          m_next(m_section ? m_section->m_keys.Head() : nullptr) {
        profile->AddRef();
    }
    ~CKeyEnum() override { m_profile->Release(); }
    CProfile* m_profile;
    CSection* m_section;
    CKey* m_next;
};

}  // namespace

HProfile ProfileCreate() {
    return HandleCreate<HProfile>(new CProfile, "HProfile", ACCESS_KEY);
}

// True says nothing about the content: a file without the mark is found out, and logged, when
// Sections() reads it.
bool ProfileAddFile(HProfile handle, const char16_t* path) {
    CProfile* profile = Get(handle);
    ASSERT(path);
    const HFile file = FileOpen(path, FILE_OPEN_READ | FILE_OPEN_SHARED_READ);  // other programs read it, too
    if (file) profile->m_pending.push_back(file);
    return static_cast<bool>(file);
}

void ProfileAddText(HProfile profile, std::u16string_view text) {
    Get(profile)->Sections();  // what was added before comes first
    Get(profile)->Parse(text);
}

// Comments and quote characters inside values are lost. The section without a name is written as
// [], which Parse() reads as the empty name again.
std::u16string ProfileGetText(HProfile profile) {
    TNames<CSection>& sections = Get(profile)->Sections();
    std::u16string text(1, FILE_MARK);
    for (CSection* section = sections.Head(); section; section = sections.Next(section)) {
        text.append(u"[").append(section->m_text).append(u"]\r\n");
        for (CKey* key = section->m_keys.Head(); key; key = section->m_keys.Next(key)) {
            text.append(key->m_text).append(u"=");
            for (std::size_t i = 0; i < key->m_values.size(); ++i) {
                if (i) text += u',';
                AppendValue(text, key->m_values[i]);
            }
            text.append(u"\r\n");
        }
        text.append(u"\r\n");
    }
    return text;
}

bool ProfileSave(HProfile profile, const char16_t* path) {
    ASSERT(path);
    const std::u16string text = ProfileGetText(profile);
    const std::span bytes(reinterpret_cast<const u8*>(text.data()), text.size() * sizeof(char16_t));
    if (!ExtractArchiveFileId(path)) return PlatFileReplace(path, bytes, false);
    const HFile file = FileOpen(path, FILE_OPEN_WRITE | FILE_OPEN_SAFE_WRITE);
    if (!file) return false;
    const bool isSaved = FileWrite(file, bytes);
    HandleClose(file);
    return isSaved;
}

const char16_t* ProfileGetString(HProfile profile, const char16_t* section, const char16_t* key,
                                 const char16_t* defaultValue, u32 index) {
    const std::u16string* value = Get(profile)->FindValue(section, key, index);
    return value ? value->c_str() : defaultValue;
}

i32 ProfileGetInt(HProfile profile, const char16_t* section, const char16_t* key, i32 defaultValue, u32 index) {
    return GetNumber(profile, section, key, defaultValue, index, "integer",
                     [](const char16_t* text, const char16_t** end) { return StrToInt(text, end); });
}
u32 ProfileGetUnsigned(HProfile profile, const char16_t* section, const char16_t* key, u32 defaultValue, u32 index) {
    return GetNumber(profile, section, key, defaultValue, index, "unsigned integer",
                     [](const char16_t* text, const char16_t** end) { return StrToUnsigned(text, end); });
}
f32 ProfileGetFloat(HProfile profile, const char16_t* section, const char16_t* key, f32 defaultValue, u32 index) {
    return GetNumber(profile, section, key, defaultValue, index, "float",
                     [](const char16_t* text, const char16_t** end) { return StrToFloat(text, end); });
}

// Sections() reads the waiting files first, so that none of them replaces the new value later.
// Setting an empty string brings the caller's default back.
void ProfileSetString(HProfile profile, const char16_t* sectionStr, const char16_t* keyStr, const char16_t* valuestr,
                      u32 index) {
    ASSERT(sectionStr);
    ASSERT(keyStr);
    ASSERT(valuestr);
    SetValue(Get(profile)->Sections().FindOrAdd(sectionStr)->m_keys.FindOrAdd(keyStr), index, valuestr);
}

void ProfileSetUnsigned(HProfile profile, const char16_t* section, const char16_t* key, u32 value, u32 index) {
    // Room for 4294967295, ten digits and the terminator.
    char16_t text[16];
    StrPrintf(text, u"%u", value);
    ProfileSetString(profile, section, key, text, index);
}

HProfSectionEnum ProfileSectionEnumCreate(HProfile profile) {
    return HandleCreate<HProfSectionEnum>(new CSectionEnum(Get(profile)), "HProfSectionEnum", ACCESS_KEY);
}

// Steps on before it answers. Sections() takes in files added since the last call, so their new
// sections can still turn up.
const char16_t* ProfileSectionEnumNext(HProfSectionEnum handle) {
    CSectionEnum* enumerator = HandleGet<CSectionEnum>(handle, ACCESS_KEY);
    ASSERT(enumerator);
    CSection* section = enumerator->m_next;
    if (!section) return nullptr;
    enumerator->m_next = enumerator->m_profile->Sections().Next(section);
    return section->m_text.c_str();
}

HProfKeyEnum ProfileKeyEnumCreate(HProfile profile, const char16_t* sectionStr) {
    ASSERT(sectionStr);
    return HandleCreate<HProfKeyEnum>(new CKeyEnum(Get(profile), sectionStr), "HProfKeyEnum", ACCESS_KEY);
}

const char16_t* ProfileKeyEnumNext(HProfKeyEnum handle) {
    CKeyEnum* enumerator = HandleGet<CKeyEnum>(handle, ACCESS_KEY);
    ASSERT(enumerator);
    CKey* key = enumerator->m_next;
    if (!key) return nullptr;
    enumerator->m_next = enumerator->m_section->m_keys.Next(key);
    return key->m_text.c_str();
}
