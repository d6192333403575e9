/*
 * Rewrites one decoded chat line in place, so that the speaker's words end up filtered, quoted
 * with their length, and cut into paragraphs and template links. GmChatMarkUp finds the words with
 * FindSpeech, copies them out, cuts the line off there and has CWriter append the new pieces. The
 * two marking functions write what they have dealt with and hand back the rest, so their calls can
 * be chained, and the last rest is quoted at the end.
 */
#include "Windows/Chat/GmChatMarkup.h"

#include "Base/Str.h"
#include "Game/Chat/ChatFilter.h"
#include "Game/Chat/CommCli.h"
#include "Windows/Chat/GmChat.h"

namespace {

constexpr std::u16string_view QUOTE = u"<quote";
constexpr std::u16string_view PARAGRAPH = u"<p>";
constexpr std::size_t NOWHERE = std::u16string_view::npos;

class CWriter {
public:
    CWriter(std::u16string* line, u32 filterLevel) : m_line(*line), m_filterLevel(filterLevel) {}

    std::u16string Filter(std::u16string_view words) const {
        std::u16string filtered(words);
        CtFilterApply(filtered.data(), m_filterLevel);
        // Going through c_str ends the result at the first null, so its size is still right when
        // the filter has shortened the words in place.
        return filtered.c_str();
    }
    void Quote(std::u16string_view words) {
        const std::u16string filtered = Filter(words);
        if (filtered.empty()) return;
        Print(u"<quote=%u>", filtered.size());
        m_line += filtered;
    }
    template <class... Args>
    void Print(const char16_t* format, const Args&... args) {
        TArray<char16_t> text;
        StrAppendPrintf(text, format, args...);
        m_line += text.Data();
    }

private:
    std::u16string& m_line;
    const u32 m_filterLevel;
};

// Where the words of the speaker begin. Quotes that say how long they are hold something else, such as a name.
std::size_t FindSpeech(std::u16string_view line) {
    for (std::size_t begin = 0; (begin = line.find(QUOTE, begin)) != NOWHERE;) {
        const std::size_t end = line.find(u'>', begin), value = begin + QUOTE.size();
        if (end == NOWHERE || end == value) return end == value ? begin : NOWHERE;
        // With quote=3 the search goes on 3 characters behind the closing bracket, so nothing
        // inside a name is taken for the start of the speech.
        begin = end + 1 + StrToUnsigned(line.data() + value + 1);
    }
    return NOWHERE;
}

// Both write the beginning of the words and answer what is left of them.

std::u16string_view SplitTeamParagraphs(CWriter& writer, std::u16string_view words) {
    for (;;) {
        const std::size_t tag = words.find(u'<');
        // The first tag of another kind ends the splitting, even if paragraphs follow it.
        if (tag == NOWHERE || !words.substr(tag).starts_with(PARAGRAPH)) return words;
        writer.Quote(words.substr(0, tag));
        words.remove_prefix(tag + PARAGRAPH.size());
    }
}

std::u16string_view MarkTemplateLinks(CWriter& writer, std::u16string_view words, GrColor nameColor,
                                      std::span<const std::u16string> disclaimers,
                                      std::vector<ChatTemplateLink>* links) {
    for (u32 linkId = CHAT_LINK_SENDER + 1;; ++linkId) {
        const std::size_t open = words.find(u'['), middle = words.find(u';', open), close = words.find(u']', middle);
        // In "see [Heal;AB] now" open is 4, middle 9 and close 12, which gives the name Heal and
        // the code AB. A failed find hands NOWHERE on to the next one, so testing close covers all
        // three.
        if (close == NOWHERE || middle == open + 1 || close == middle + 1) return words;
        const std::u16string code(words.substr(middle + 1, close - middle - 1));
        const std::u16string_view name = words.substr(open + 1, middle - open - 1);
        const u32 type = AcctCliTemplateGetCodeType(code.c_str());
        // This also keeps the index into disclaimers in range.
        if (type >= ACCOUNT_TEMPLATE_TYPES) return words;

        writer.Quote(words.substr(0, open));
        writer.Print(u"<a=%u color=@Quest>[%s</a><a=%u color=%u>", linkId, disclaimers[type].c_str(), linkId,
                     nameColor);
        writer.Quote(name);
        writer.Print(u"</a><a=%u color=@Quest>]</a>", linkId);
        // The code goes into the link as typed, the name as filtered.
        links->push_back({linkId, type, code, writer.Filter(name)});
        words.remove_prefix(close + 1);
    }
}

}  // namespace

std::vector<ChatTemplateLink> GmChatMarkUp(std::u16string* line, u32 commType, u32 filterLevel,
                                           std::span<const std::u16string, ACCOUNT_TEMPLATE_TYPES> disclaimers) {
    const std::size_t quote = FindSpeech(*line);
    if (quote == NOWHERE) return {};
    // This has to be a copy: the writer appends to the same line while words still points into the
    // speech.
    const std::u16string spoken = line->substr(quote + QUOTE.size() + 1);
    line->resize(quote);

    CWriter writer(line, filterLevel);
    if (!spoken.empty() && writer.Filter(spoken).empty()) {  // some words take the whole line with them
        line->clear();
        return {};
    }
    std::vector<ChatTemplateLink> links;
    std::u16string_view words = spoken;
    // Links are looked for in what is left behind the last paragraph, so this comes first.
    if (commType == COMM_PARTY) words = SplitTeamParagraphs(writer, words);
    if (commType != COMM_ALL && commType != COMM_TRADE)
        words = MarkTemplateLinks(writer, words, GmChatGetTextColor(commType), disclaimers, &links);
    writer.Quote(words);
    return links;
}
