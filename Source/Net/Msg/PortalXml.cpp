/*
 * Writes one element with its children as text and reads such a text back, with the same table of
 * entities both ways. The reader keeps a view of what is left and shortens it from the front by
 * each piece that it takes; the first piece that doesn't fit ends the whole attempt with false.
 * Since children can't have children, a single loop does without recursion.
 */
#include "Net/Msg/PortalXml.h"

#include <algorithm>
#include <charconv>

namespace {

struct Entity {
    std::string_view name;
    char character;
};
// Line breaks and tabs go out as entities, because XML readers turn a raw one within an attribute
// into a space.
constexpr Entity s_entities[] = {{"&amp;", '&'},   {"&lt;", '<'},   {"&gt;", '>'},   {"&quot;", '"'},
                                 {"&apos;", '\''}, {"&#10;", '\n'}, {"&#13;", '\r'}, {"&#9;", '\t'}};

void WriteTag(std::string& out, const XmlElement& element, bool hasChildren) {
    out += '<' + element.name;
    for (const auto& [name, value] : element.attributes) {
        out += ' ' + name + "=\"";
        for (const char c : value) {
            const auto* const entity = std::ranges::find(s_entities, c, &Entity::character);
            if (entity != std::end(s_entities))
                out += entity->name;
            else
                out += c;
        }
        out += '"';
    }
    out += hasChildren ? ">" : "/>";
}

class CParser {
public:
    explicit CParser(std::string_view text) : m_text(text) {}

    // After a failure the document may still hold the complete tags that came before the faulty
    // place.
    bool Read(XmlDocument* document) {
        document->clear();
        SkipBlanks();
        if (Take("<?xml")) {
            const std::size_t end = m_text.find("?>");
            if (end == m_text.npos) return false;
            m_text.remove_prefix(end + 2);
        }
        bool isClosed;
        if (!ReadTag(document, &isClosed)) return false;
        while (!isClosed) {
            SkipBlanks();
            // This has to be tried before ReadTag, which would fail at the slash.
            if (Take("</")) {
                // A longer name, such as Logins for Login, passes here but fails at the bracket
                // that has to follow.
                if (!Take(document->front().name)) return false;
                SkipBlanks();
                if (!Take(">")) return false;
                break;
            }
            bool isChildClosed;
            if (!ReadTag(document, &isChildClosed) || !isChildClosed) return false;
        }
        SkipBlanks();
        return m_text.empty();
    }

private:
    static bool IsBlank(char c) { return c == ' ' || c == '\t' || c == '\r' || c == '\n'; }
    static bool IsNameChar(char c) {
        return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_' || c == '-';
    }

    void SkipBlanks() {
        while (!m_text.empty() && IsBlank(m_text.front()))
            m_text.remove_prefix(1);
    }
    bool Take(std::string_view expected) {
        if (!m_text.starts_with(expected)) return false;
        m_text.remove_prefix(expected.size());
        return true;
    }
    bool ReadName(std::string* name) {
        const auto end = std::ranges::find_if_not(m_text, IsNameChar);
        name->assign(m_text.begin(), end);
        m_text.remove_prefix(name->size());
        return !name->empty();
    }
    bool ReadValue(std::string* value) {
        if (!Take("\"")) return false;
        while (!m_text.empty() && m_text.front() != '"') {
            if (m_text.front() == '<') return false;
            if (m_text.front() != '&') {
                *value += m_text.front();
                m_text.remove_prefix(1);
                continue;
            }
            // An ampersand that begins none of the table's entities makes the whole text
            // unreadable, even one of a numeric entity that other XML readers know.
            const auto* const entity =
                std::ranges::find_if(s_entities, [this](const Entity& e) { return m_text.starts_with(e.name); });
            if (entity == std::end(s_entities)) return false;
            *value += entity->character;
            m_text.remove_prefix(entity->name.size());
        }
        return Take("\"");
    }
    bool ReadTag(XmlDocument* document, bool* isClosed) {
        SkipBlanks();
        XmlElement element;
        if (!Take("<") || !ReadName(&element.name)) return false;
        for (;;) {
            SkipBlanks();
            *isClosed = Take("/>");
            if (*isClosed || Take(">")) break;
            auto& [name, value] = element.attributes.emplace_back();
            if (!ReadName(&name) || !Take("=") || !ReadValue(&value)) return false;
        }
        document->push_back(std::move(element));
        return true;
    }

    std::string_view m_text;
};

}  // namespace

// The first of several attributes with the same name counts. The view points into the element, so
// it lasts only as long as that value is left alone.
std::string_view XmlElement::Get(std::string_view attribute) const {
    for (const auto& [key, value] : attributes)
        if (key == attribute) return value;
    return {};
}

u32 XmlElement::GetNumber(std::string_view attribute) const {
    const std::string_view text = Get(attribute);
    u32 number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    // The digits have to fill the whole value: 12 gives 12, but 12x, -1, an empty value and
    // 4294967296, which is too large, give 0.
    return error == std::errc() && end == text.data() + text.size() ? number : 0;
}

// The document needs at least its first element. Without children that one closes itself;
// otherwise it stays open until they are written.
std::string XmlWrite(const XmlDocument& document) {
    std::string out;
    WriteTag(out, document.front(), document.size() > 1);
    for (std::size_t i = 1; i < document.size(); ++i)
        WriteTag(out, document[i], false);
    if (document.size() > 1) out += "</" + document.front().name + '>';
    return out;
}

bool XmlRead(std::string_view text, XmlDocument* document) {
    return CParser(text).Read(document);
}
