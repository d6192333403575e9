#include "Text/TextApi.h"

#include <list>
#include <string>
#include <vector>

#include "Base/File.h"
#include "Base/Log.h"
#include "Base/Prop.h"
#include "Text/Lang.h"
#include "Text/TextFile.h"
#include "Text/TextFixup.h"
#include "Text/TextId.h"
#include "Text/TextMarkup.h"

namespace {

constexpr u32 MAX_WAIT_MS = 5000;   // for a file that is being downloaded
constexpr u32 MAX_DEPTH = 16;       // of coded texts in coded texts
constexpr u32 MAX_STRINGS = 4096;   // in one text, and
constexpr u32 MAX_CHARS = 0x10000;  // its length, whatever a server sends

u32 s_strCount = TEXT_NONE;
const u32* s_secureBits = nullptr;

struct StringFile {
    enum EState { UNUSED, READING, MISSING, LOADED, BROKEN };

    explicit StringFile(u32 id) : fileId(id) {}

    u32 fileId;
    EState state = UNUSED;
    HFile file = {};
    u64 askedAt = 0;
    CTextFile texts;
};

struct Request {
    TextResultFunc resultFunc;
    void* argument;
    u32 language;
    std::u16string codedText;
    bool isMarkup;
};

class CTextState {
public:
    ~CTextState();
    const char16_t* Encode(const char16_t* existing, u32 stringId, TextParams params);
    TArray<char16_t>& NewTemp();

    void Decode(const char16_t* codedText, TextResultFunc resultFunc, void* argument, bool isMarkup);
    void Update(u32 elapsedMs);
    std::u16string_view GetString(u32 language, u32 stringId);

    u32 m_language = LANG_ENGLISH;
    u32 m_sex = 0;
    TextDownloadFunc m_download = nullptr;
    u32 m_stringsPerFile = 0;
    std::vector<StringFile> m_files[LANGUAGES];
    std::list<Request> m_waiting;  // for a file
    std::list<Request> m_ready;    // to be answered
    u32 m_tempCount = 0;

private:
    StringFile* Use(u32 language, u32 stringId);
    void Open(StringFile& file);
    bool IsHere(u32 language, u32 stringId);
    bool IsHere(u32 language, std::u16string_view codedText, u32 depth);
    void Answer(const Request& request);

    u64 m_nowMs = MAX_WAIT_MS;
    TArray<char16_t> m_output;
    std::vector<TArray<char16_t>> m_temps;  // used again in the next frame
};

void* TextCreate() {
    return new CTextState;
}
void TextDestroy(void* object) {
    delete static_cast<CTextState*>(object);
}
const CPropModule s_module(PROP_TEXT, TextCreate, TextDestroy);

CTextState& State() {
    if (!PropGetSlot(PROP_TEXT)) PropSetSlot(PROP_TEXT, TextCreate());
    return *static_cast<CTextState*>(PropGetSlot(PROP_TEXT));
}

// ---- From a coded text to a plain one ----

class CExpander {
public:
    CExpander(CTextState& state, u32 language, TArray<char16_t>& output, bool isMarkup)
        : m_state(state), m_language(language), m_output(output), m_isMarkup(isMarkup) {}
    void Expand(std::u16string_view codedText, u32 sex, u32 depth);

private:
    void Fill(std::u16string_view text, const CodedString& string, u32 sex, u32 depth);
    void ShowUnknown(const CodedString& string, u32 sex, u32 depth);
    void AddText(const CodedString& string, u32 place, u32 sex, u32 depth);
    bool ReadsTags();
    void AddNumber(u32 number, bool hasSeparators);
    u32 ReadFixup(std::u16string_view text, bool* hasSeparators);
    void Add(std::u16string_view text) {
        const std::size_t room = MAX_CHARS - m_output.Count();
        m_output.Append(text.substr(0, room));
    }

    CTextState& m_state;
    u32 m_language;
    TArray<char16_t>& m_output;
    const bool m_isMarkup;
    std::size_t m_tagsEnd = 0;  // of those in the output that ReadsTags has seen
    u32 m_stringsLeft = MAX_STRINGS;
};

bool IsNumber(char16_t unit) {
    return unit >= TEXT_UNIT_NUM1 && unit < TEXT_UNIT_NUM1 + TEXT_NUMBERS;
}
bool IsText(char16_t unit) {
    return unit >= TEXT_UNIT_TEXT1 && unit < TEXT_UNIT_TEXT1 + TEXT_PLACES;
}

void CExpander::Expand(std::u16string_view codedText, u32 sex, u32 depth) {
    if (depth == MAX_DEPTH) return;
    // The string that names the sex stands behind those that it is for.
    CodedString string;
    for (std::u16string_view rest = codedText; TextReadCoded(&rest, &string);) {
        if (string.stringId == TEXT_FEMALE || string.stringId == TEXT_MALE) sex = string.stringId == TEXT_FEMALE;
    }
    while (m_stringsLeft && TextReadCoded(&codedText, &string)) {
        --m_stringsLeft;
        if (string.stringId == TEXT_NONE || string.stringId == TEXT_EMPTY) continue;
        const std::u16string_view text = m_state.GetString(m_language, string.stringId);
        if (!text.empty())
            Fill(text, string, sex, depth);
        else if (string.stringId != TEXT_FEMALE && string.stringId != TEXT_MALE)
            ShowUnknown(string, sex, depth);
    }
}

void CExpander::Fill(std::u16string_view text, const CodedString& string, u32 sex, u32 depth) {
    bool hasSeparators = true;
    bool isShown = true;  // not while it speaks of the other sex
    std::size_t begin = 0;
    const auto addUpTo = [&](std::size_t end) {
        if (isShown) Add(text.substr(begin, end - begin));
        begin = end + 1;
    };
    for (std::size_t i = 0; i < text.size(); ++i) {
        const char16_t unit = text[i];
        if (unit == u'[') {
            const u32 length = ReadFixup(text.substr(i), &hasSeparators);
            if (!length) continue;
            addUpTo(i);
            i += length - 1;
            begin = i + 1;
        } else if (unit >= TEXT_UNIT_EMPTY && unit <= TEXT_UNIT_BOTH) {
            addUpTo(i);
            if (unit >= TEXT_UNIT_MALE) {
                isShown = unit == TEXT_UNIT_BOTH || (unit == TEXT_UNIT_FEMALE) == (sex != 0);
            } else if (isShown && IsNumber(unit)) {
                AddNumber(string.numbers[unit - TEXT_UNIT_NUM1], hasSeparators);
                hasSeparators = true;
            } else if (isShown && IsText(unit)) {
                AddText(string, unit - TEXT_UNIT_TEXT1, sex, depth);
            }
        }
    }
    addUpTo(text.size());
}

// Texts that nobody has written yet can be told apart, and what they would say.
void CExpander::ShowUnknown(const CodedString& string, u32 sex, u32 depth) {
    char16_t id[16];
    Add({id, StrPrintf(id, u"[%u", string.stringId)});
    for (u32 kind = TEXT_NUM1; kind < TEXT_PARAM_TERM; ++kind) {
        if (!(string.given >> kind & 1)) continue;
        Add(u" ");
        if (kind < TEXT_STR1)
            AddNumber(string.numbers[kind - TEXT_NUM1], false);
        else
            AddText(string, (kind - TEXT_STR1) % TEXT_PLACES, sex, depth);
    }
    Add(u"]");
}

void CExpander::AddText(const CodedString& string, u32 place, u32 sex, u32 depth) {
    const std::u16string_view text = string.texts[place];
    if (string.given >> (TEXT_CODED1 + place) & 1) return Expand(text, sex, depth + 1);
    if (m_isMarkup && string.stringId != TEXT_LITERAL && text.find(u'<') != text.npos && ReadsTags()) {
        char16_t quote[24];
        Add({quote, StrPrintf(quote, u"<quote=%u>", text.size())});
    }
    Add(text);
}

// Whether a tag that comes next is read: not within another one, and not where the text is quoted already.
bool CExpander::ReadsTags() {
    constexpr std::u16string_view QUOTE = u"<quote";
    const std::u16string_view text(m_output.Data(), m_output.Count());
    for (std::size_t begin; (begin = text.find(u'<', m_tagsEnd)) != text.npos;) {
        const std::size_t end = text.find(u'>', begin), value = begin + QUOTE.size();
        const bool isQuote = text.substr(begin).starts_with(QUOTE);
        if (end == text.npos || (isQuote && end == value)) return false;
        m_tagsEnd = end + 1 + (isQuote ? StrToUnsigned(text.data() + value + 1) : 0);
    }
    return m_tagsEnd <= text.size();
}

void CExpander::AddNumber(u32 number, bool hasSeparators) {
    char16_t separator = u',';
    if (m_language == LANG_GERMAN || m_language == LANG_ITALIAN || m_language == LANG_SPANISH)
        separator = u'.';
    else if (m_language == LANG_FRENCH || m_language == LANG_POLISH || m_language == LANG_RUSSIAN)
        separator = u'\u00A0';
    char16_t shown[16];
    u32 at = arrsize(shown);
    for (u32 digits = 0; number || !digits; number /= 10, ++digits) {
        if (hasSeparators && digits && digits % 3 == 0) shown[--at] = separator;
        shown[--at] = static_cast<char16_t>(u'0' + number % 10);
    }
    Add({shown + at, arrsize(shown) - at});
}

// Answers the length of the marked word at the beginning of the text, 0 when there is none.
u32 CExpander::ReadFixup(std::u16string_view text, bool* hasSeparators) {
    static const u32 s_noSeparators = StrHashI(u"nosep");
    u32 end = 1;
    while (end < text.size() && (CharToLowerAscii(text[end]) >= u'a' && CharToLowerAscii(text[end]) <= u'z'))
        ++end;
    if (end == 1 || end == text.size() || text[end] != u']') return 0;
    const char16_t next = end + 1 < text.size() ? text[end + 1] : u'\0';
    const u32 position = IsNumber(next) || IsText(next) ? TEXT_FIXUP_BEFORE_PARAMETER : TEXT_FIXUP_ALONE;
    const u32 hash = StrHashI(text.data() + 1, end - 1);
    if (!TextFixupFind(hash, m_language, position)) {
        const std::u16string word(text.substr(1, end - 1));
        LogMsg(LOG_ERROR, "Invalid text fixup %S hash %u language %u position %u", word.c_str(), hash, m_language,
               position);
        return 0;
    }
    if (hash == s_noSeparators) *hasSeparators = false;
    return end + 1;
}

// ---- String files ----

CTextState::~CTextState() {
    for (const std::vector<StringFile>& files : m_files)
        for (const StringFile& file : files)
            HandleCloseSafe(file.file);
}

void CTextState::Open(StringFile& file) {
    if (file.state == StringFile::UNUSED || file.state == StringFile::MISSING) {
        file.file = FileOpenId(file.fileId, FILE_OPEN_READ);
        if (file.file) {
            file.state = StringFile::READING;
        } else if (file.state == StringFile::UNUSED) {
            file.state = StringFile::MISSING;
            file.askedAt = m_download ? m_nowMs : m_nowMs - MAX_WAIT_MS;
            if (m_download) m_download(file.fileId);
        }
    }
    if (file.state == StringFile::READING && FileIsReady(file.file)) {
        const std::span<const u8> data = FileLock(file.file);
        file.state = file.texts.Load(data) ? StringFile::LOADED : StringFile::BROKEN;
        if (file.state == StringFile::BROKEN) LogMsg(LOG_ERROR, "Text: String file %u is broken", file.fileId);
        FileUnlock(file.file, data.data());
        HandleClose(file.file);
        file.file = {};
    }
}

// The file of a string, which begins to load when this is its first use; null when the language has none.
StringFile* CTextState::Use(u32 language, u32 stringId) {
    std::vector<StringFile>& files = m_files[language];
    const u32 index = m_stringsPerFile ? stringId / m_stringsPerFile : 0;
    if (index >= files.size()) return nullptr;
    if (files[index].state != StringFile::LOADED) Open(files[index]);
    return &files[index];
}

bool CTextState::IsHere(u32 language, u32 stringId) {
    const StringFile* file = Use(language, stringId);
    if (file && file->state == StringFile::LOADED) return true;
    const bool isExpected = file && (file->state == StringFile::READING ||
                                     (file->state == StringFile::MISSING && m_nowMs - file->askedAt < MAX_WAIT_MS));
    // English takes its place if it doesn't come.
    return (language == LANG_ENGLISH || IsHere(LANG_ENGLISH, stringId)) && !isExpected;
}

bool CTextState::IsHere(u32 language, std::u16string_view codedText, u32 depth) {
    if (depth == MAX_DEPTH) return true;
    bool isHere = true;
    CodedString string;
    while (TextReadCoded(&codedText, &string)) {
        if (string.stringId < s_strCount && string.stringId != TEXT_EMPTY) isHere &= IsHere(language, string.stringId);
        for (u32 place = 0; place < TEXT_PLACES; ++place)
            if (string.given >> (TEXT_CODED1 + place) & 1) isHere &= IsHere(language, string.texts[place], depth + 1);
    }
    return isHere;
}

std::u16string_view CTextState::GetString(u32 language, u32 stringId) {
    if (stringId >= s_strCount) return {};
    const StringFile* file = Use(language, stringId);
    if (!file || file->state != StringFile::LOADED)
        return language == LANG_ENGLISH ? std::u16string_view{} : GetString(LANG_ENGLISH, stringId);
    const bool isSecure = s_secureBits && s_secureBits[stringId / 32] >> stringId % 32 & 1;
    if (isSecure && !file->texts.IsEnciphered()) return {};
    return file->texts.Get(stringId % m_stringsPerFile);
}

// ---- Requests ----

void CTextState::Answer(const Request& request) {
    TArray<char16_t> output;
    output.Swap(m_output);  // the callback may decode, too
    output.Truncate(0);
    CExpander(*this, request.language, output, request.isMarkup).Expand(request.codedText, m_sex, 0);
    output.Add(0);
    request.resultFunc(request.argument, output.Data());
    output.Swap(m_output);
}

void CTextState::Decode(const char16_t* codedText, TextResultFunc resultFunc, void* argument, bool isMarkup) {
    const bool isHere = IsHere(m_language, codedText, 0);
    Request request{resultFunc, argument, m_language, codedText, isMarkup};
    if (isHere)
        Answer(request);
    else
        m_waiting.push_back(std::move(request));
}

void CTextState::Update(u32 elapsedMs) {
    m_nowMs += elapsedMs;
    for (auto request = m_waiting.begin(); request != m_waiting.end();) {
        const auto next = std::next(request);
        if (IsHere(request->language, request->codedText, 0)) m_ready.splice(m_ready.end(), m_waiting, request);
        request = next;
    }
    // A callback may cancel others.
    while (!m_ready.empty()) {
        const Request request = std::move(m_ready.front());
        m_ready.pop_front();
        Answer(request);
    }
}

// ---- Temporary coded texts ----

TArray<char16_t>& CTextState::NewTemp() {
    if (m_tempCount == m_temps.size()) m_temps.emplace_back();
    TArray<char16_t>& buffer = m_temps[m_tempCount++];
    buffer.Truncate(0);
    return buffer;
}

const char16_t* CTextState::Encode(const char16_t* existing, u32 stringId, TextParams params) {
    TArray<char16_t>& buffer = NewTemp();
    if (existing) TextAppendCodedToBuffer(buffer, existing);
    TextAppendIdArgsToBuffer(buffer, stringId, params);
    return buffer.Data();
}

}  // namespace

const char16_t* TextEncodeId(u32 stringId) {
    return State().Encode(nullptr, stringId, {});
}

const char16_t* TextEncodeIdArgs(u32 stringId, TextParams params) {
    return State().Encode(nullptr, stringId, params);
}

const char16_t* TextEncodeCodedArgs(const char16_t* codedTemplate, TextParams params) {
    ASSERT(TextValidateCoded(codedTemplate));
    std::u16string_view text = codedTemplate;
    CodedString string;
    TextReadCoded(&text, &string);
    return State().Encode(nullptr, string.stringId, params);
}

const char16_t* TextConcatId(const char16_t* existing, u32 stringId) {
    return TextConcatIdArgs(existing, stringId, {});
}

const char16_t* TextConcatIdArgs(const char16_t* existing, u32 stringId, TextParams params) {
    ASSERT(existing);
    return State().Encode(existing, stringId, params);
}

const char16_t* TextConcatCoded(const char16_t* existing, const char16_t* codedText) {
    TArray<char16_t>& buffer = State().NewTemp();
    TextAppendCodedToBuffer(buffer, existing);
    TextAppendCodedToBuffer(buffer, codedText);
    return buffer.Data();
}

void TextReleaseTempBuffers() {
    State().m_tempCount = 0;
}

void TextDecode(const char16_t* codedText, TextResultFunc resultFunc, void* argument) {
    ASSERT(TextValidateCoded(codedText));
    State().Decode(codedText, resultFunc, argument, false);
}

void TextDecodeMarkup(const char16_t* codedText, TextResultFunc resultFunc, void* argument) {
    ASSERT(TextValidateCoded(codedText));
    State().Decode(codedText, resultFunc, argument, true);
}

void TextDecodeCancel(TextResultFunc resultFunc, void* argument) {
    const auto isMeant = [&](const Request& request) {
        return request.resultFunc == resultFunc && request.argument == argument;
    };
    State().m_waiting.remove_if(isMeant);
    State().m_ready.remove_if(isMeant);
}

void TextUpdate(u32 elapsedMs) {
    State().Update(elapsedMs);
}

bool TextExists(u32 stringId) {
    return !State().GetString(State().m_language, stringId).empty();
}

void TextSetLanguage(u32 language) {
    ASSERT(language < LANGUAGES);
    State().m_language = language;
}

u32 TextGetLanguage() {
    return State().m_language;
}

void TextSetSex(u32 sex) {
    State().m_sex = sex;
}

void TextCacheConfigure(TextDownloadFunc download, u32 stringsPerFile) {
    ASSERT(stringsPerFile);
    State().m_download = download;
    State().m_stringsPerFile = stringsPerFile;
}

void TextCacheSetLanguageFiles(u32 language, std::span<const u32> fileIds) {
    ASSERT(language < LANGUAGES);
    std::vector<StringFile>& files = State().m_files[language];
    ASSERT(files.empty());
    for (const u32 fileId : fileIds)
        files.emplace_back(fileId);
}

void TextSetSecureStrings(u32 strCount, const u32* secureBits) {
    s_strCount = strCount;
    s_secureBits = secureBits;
}
