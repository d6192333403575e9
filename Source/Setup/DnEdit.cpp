#include "Setup/DnEdit.h"

#include <algorithm>

#include "Base/Key.h"
#include "Base/OsStore.h"
#include "Base/Path.h"
#include "Event/OsInput.h"
#include "Platform/PlatShell.h"

namespace {

constexpr GrColor PAPER = 0xFFFFFFFF, INK = 0xFF000000, EDGE = 0xFF808080, BAR = 0xFFD8D8D8, THUMB = 0xFF9A9A9A,
                  SELECTION = 0xFFFFE2B0;
constexpr i32 BAR_WIDTH = 12, MARGIN = 3;
constexpr u32 WHEEL_LINES = 3, WHEEL_STEP = 120;

bool IsInside(const Rect4i& rect, i32 x, i32 y) {
    return x >= rect.left && x < rect.right && y >= rect.top && y < rect.bottom;
}

}  // namespace

// ---- Scrolling ----

Rect4i CDnScrollBox::DrawBox(const CDnSurface& surface, u32 lines, u32 lineHeight) {
    surface.Fill(m_rect, PAPER);
    surface.Frame(m_rect, EDGE, 1);
    m_inside = {m_rect.left + MARGIN, m_rect.top + MARGIN, m_rect.right - BAR_WIDTH - MARGIN, m_rect.bottom - MARGIN};
    m_lines = lines;
    m_lineHeight = lineHeight;
    m_visible = std::max(1u, static_cast<u32>(m_inside.Height()) / lineHeight);
    m_first = std::min(m_first, lines - std::min(lines, m_visible));
    if (lines > m_visible) {
        const Rect4i bar = {m_rect.right - BAR_WIDTH, m_rect.top + 1, m_rect.right - 1, m_rect.bottom - 1};
        const auto place = [&](u32 line) { return bar.top + static_cast<i32>(u64{line} * bar.Height() / lines); };
        surface.Fill(bar, BAR);
        surface.Fill(
            {bar.left + 2, place(m_first), bar.right - 2, std::max(place(m_first + m_visible), place(m_first) + 6)},
            THUMB);
    }
    return m_inside;
}

void CDnScrollBox::Show(u32 line) {
    if (line < m_first) m_first = line;
    if (line >= m_first + m_visible) m_first = line + 1 - m_visible;
}

bool CDnScrollBox::OnInput(const OsInputEvent& event) {
    const u32 last = m_lines - std::min(m_lines, m_visible);
    const auto scroll = [&](i64 lines) {
        m_first = static_cast<u32>(std::clamp<i64>(m_first + lines, 0, last));
        return true;
    };
    switch (event.type) {
        case OS_INPUT_MOUSE_WHEEL:
            return scroll(-static_cast<i32>(event.a) * i64{WHEEL_LINES} / WHEEL_STEP);
        case OS_INPUT_KEY_DOWN:
            if (event.a == KEY_PAGE_UP) return scroll(-i64{m_visible});
            return event.a == KEY_PAGE_DOWN && scroll(m_visible);
        case OS_INPUT_MOUSE_DOWN:
        case OS_INPUT_MOUSE_MOVE:
            if (event.x < m_rect.right - BAR_WIDTH || !m_lines) return false;
            m_first = 0;
            return scroll(i64{event.y - m_rect.top} * m_lines / m_rect.Height() - m_visible / 2);
    }
    return false;
}

// ---- Reading ----

void CDnReader::Draw(const CDnSurface& surface) {
    COsWindow& window = *surface.GetWindow();
    if (m_rows.empty()) {
        const u32 width = static_cast<u32>(m_rect.Width() - BAR_WIDTH - 2 * MARGIN);
        const u32 columns = std::max(1u, window.FitText(m_font, std::u16string(500, u'0'), width));
        for (std::string_view rest = m_text; !rest.empty();) {
            const std::size_t end = std::min(rest.find_first_of("\r\n"), rest.size());
            const std::size_t cut = std::min<std::size_t>(end, columns);
            m_rows.push_back(rest.substr(0, cut));
            rest.remove_prefix(cut);
            if (cut == end && rest.starts_with('\r')) rest.remove_prefix(1);
            if (cut == end && rest.starts_with('\n')) rest.remove_prefix(1);
        }
    }
    Rect4i line = DrawBox(surface, static_cast<u32>(m_rows.size()), window.GetLineHeight(m_font) + 1);
    for (u32 i = m_first; i < std::min<std::size_t>(m_first + m_visible, m_rows.size()); ++i) {
        std::u16string text;
        for (const char c : m_rows[i])
            text += static_cast<u8>(c) < ' ' ? u' ' : static_cast<char16_t>(static_cast<u8>(c));
        window.DrawText(m_font, INK, line, 0, text);
        line.top += static_cast<i32>(m_lineHeight);
    }
}

// ---- Writing ----

CDnEdit::CDnEdit(i32 id, const Rect4i& rect, bool isMultiline, u32 maxChars, std::u16string_view text)
    : CDnScrollBox(id, rect), m_isMultiline(isMultiline), m_maxChars(maxChars) {
    SetText(text);
}

void CDnEdit::SetText(std::u16string_view text) {
    m_text = text.substr(0, m_maxChars);
    m_anchor = m_caret = static_cast<u32>(m_text.size());
    BreakLines();
}

void CDnEdit::BreakLines() {
    m_starts = {0};
    if (!m_window) return;
    const u32 width = static_cast<u32>(m_rect.Width() - BAR_WIDTH - 2 * MARGIN);
    for (std::u16string_view rest = m_text; !rest.empty();) {
        m_window->TakeLine(DnGetFont(0), width, m_isMultiline ? u32{OS_TEXT_WRAP} : 0, &rest);
        if (!rest.empty() || m_text.back() == u'\n') m_starts.push_back(static_cast<u32>(m_text.size() - rest.size()));
    }
}

void CDnEdit::Draw(const CDnSurface& surface) {
    COsWindow& window = *surface.GetWindow();
    const u32 font = DnGetFont(0);
    if (!std::exchange(m_window, &window)) BreakLines();
    const u32 caretLine = LineOf(m_caret);
    const Rect4i box = DrawBox(surface, static_cast<u32>(m_starts.size()), window.GetLineHeight(font) + 3);
    for (u32 i = m_first; i < std::min<std::size_t>(m_first + m_visible, m_starts.size()); ++i) {
        const u32 end = i + 1 < m_starts.size() ? m_starts[i + 1] : static_cast<u32>(m_text.size());
        std::u16string_view text = std::u16string_view(m_text).substr(m_starts[i], end - m_starts[i]);
        if (text.ends_with(u'\n')) text.remove_suffix(1);
        Rect4i line = box;
        line.top += static_cast<i32>((i - m_first) * m_lineHeight);
        line.bottom = line.top + static_cast<i32>(m_lineHeight);
        const auto getX = [&](u32 position) {
            return static_cast<i32>(
                window.MeasureText(font, text.substr(0, position - std::min(position, m_starts[i]))));
        };
        const i32 caret = getX(m_caret);
        // A single line shows the part with the caret.
        if (!m_isMultiline) line.left -= std::max(0, caret + 1 - box.Width());
        const i32 left = line.left + getX(std::min(m_anchor, m_caret)),
                  right = line.left + getX(std::max(m_anchor, m_caret));
        surface.Fill({std::max(left, box.left), line.top, std::min(right, box.right), line.bottom}, SELECTION);
        window.DrawText(font, INK, line, 0, text);
        if (Has(DN_FOCUSED) && i == caretLine)
            surface.Fill({line.left + caret, line.top, line.left + caret + 1, line.bottom}, INK);
    }
}

u32 CDnEdit::LineOf(u32 position) const {
    const auto next = std::ranges::upper_bound(m_starts, position);
    return static_cast<u32>(next - m_starts.begin()) - 1;
}

void CDnEdit::MoveToLine(u32 line, u32 x) {
    const u32 end = line + 1 < m_starts.size() ? m_starts[line + 1] - 1 : static_cast<u32>(m_text.size());
    const std::u16string_view text = std::u16string_view(m_text).substr(m_starts[line], end - m_starts[line]);
    m_caret = m_starts[line] + m_window->FitText(DnGetFont(0), text, x);
}

void CDnEdit::Insert(std::u16string text) {
    std::erase(text, u'\r');
    if (!m_isMultiline) text.resize(std::min(text.find(u'\n'), text.size()));
    const u32 first = std::min(m_anchor, m_caret), selected = std::max(m_anchor, m_caret) - first;
    text.resize(std::min(text.size(), m_maxChars + selected - m_text.size()));
    m_text.replace(first, selected, text);
    m_anchor = m_caret = first + static_cast<u32>(text.size());
}

bool CDnEdit::OnInput(const OsInputEvent& event) {
    if (CDnScrollBox::OnInput(event)) return true;
    const u32 size = static_cast<u32>(m_text.size());
    const u32 line = LineOf(m_caret);
    switch (event.type) {
        case OS_INPUT_CHAR:
        case OS_INPUT_IME_CHAR:  // of several keys together
            Insert(std::u16string(1, static_cast<char16_t>(event.a)));
            break;
        case OS_INPUT_MOUSE_DOWN:
        case OS_INPUT_MOUSE_MOVE:  // with the button held
            if (m_window && !m_text.empty())
                MoveToLine(std::min(m_first + static_cast<u32>(std::max(0, event.y - m_inside.top)) / m_lineHeight,
                                    static_cast<u32>(m_starts.size()) - 1),
                           static_cast<u32>(std::max(0, event.x - m_inside.left + 3)));
            if (event.type == OS_INPUT_MOUSE_DOWN) m_anchor = m_caret;
            return true;
        case OS_INPUT_KEY_DOWN:
            switch (OsKeyIsDown(KEY_CTRL) ? OsKeyGetShortcut(event.a) : event.a) {
                case KEY_ENTER:
                case KEY_KEYPAD_ENTER:
                    if (!m_isMultiline) return false;
                    Insert(u"\n");
                    break;
                case KEY_BACKSPACE:
                    if (m_anchor == m_caret) m_anchor -= m_caret > 0;
                    Insert({});
                    break;
                case KEY_DELETE:
                    if (m_anchor == m_caret) m_anchor += m_caret < size;
                    Insert({});
                    break;
                case KEY_LEFT:
                    m_caret -= m_caret > 0;
                    break;
                case KEY_RIGHT:
                    m_caret += m_caret < size;
                    break;
                case KEY_UP:
                case KEY_DOWN: {
                    const u32 to = event.a == KEY_UP ? line - 1 : line + 1;
                    if (!m_window || to >= m_starts.size()) return m_isMultiline;
                    const std::u16string_view before =
                        std::u16string_view(m_text).substr(m_starts[line], m_caret - m_starts[line]);
                    MoveToLine(to, m_window->MeasureText(DnGetFont(0), before) + 3);
                    break;
                }
                case KEY_HOME:
                    m_caret = m_starts[line];
                    break;
                case KEY_END:
                    m_caret = line + 1 < m_starts.size() ? m_starts[line + 1] - 1 : size;
                    break;
                case 'A':
                    if (!OsKeyIsDown(KEY_CTRL)) return false;
                    m_anchor = 0;
                    m_caret = size;
                    return true;
                case 'V': {
                    if (!OsKeyIsDown(KEY_CTRL)) return false;
                    TArray<char16_t> pasted;
                    Insert(OsClipboardGetText(m_maxChars, &pasted));
                    break;
                }
                default:
                    return false;
            }
            break;
        default:
            return false;
    }
    if (!OsKeyIsDown(KEY_SHIFT)) m_anchor = m_caret;
    BreakLines();
    Show(LineOf(m_caret));
    return true;
}

// ---- Folders ----

CDnFolders::CDnFolders(i32 id, const Rect4i& rect) : CDnScrollBox(id, rect) {
    std::u16string home = PlatUserFolder(PLAT_FOLDER_HOME, false);
    m_rows = {{home, home, 0, true, false}, {u"\\", u"\\", 0, true, false}};
    for (Row& row : m_rows)
        std::ranges::replace(row.name, u'\\', u'/');
    Expand(0);
}

void CDnFolders::Expand(u32 row) {
    TArray<PathFound> found;
    char16_t pattern[PATH_CHARS];
    PathJoin(pattern, m_rows[row].path.c_str(), u"*", PATH_CHARS);  // the root has its separator already
    PathFindFiles(found, pattern, PATH_FIND_FOLDERS);
    std::vector<Row> folders;
    for (const PathFound& folder : found.Span())
        folders.push_back({folder.path, PathGetFileName(folder.path), m_rows[row].depth + 1, true, false});
    m_rows[row].hasFolders = m_rows[row].isExpanded = !folders.empty();
    m_rows.insert(m_rows.begin() + row + 1, folders.begin(), folders.end());
}

void CDnFolders::Collapse(u32 row) {
    const auto first = m_rows.begin() + row + 1;
    const auto last =
        std::find_if(first, m_rows.end(), [&](const Row& other) { return other.depth <= m_rows[row].depth; });
    m_rows.erase(first, last);
    m_rows[row].isExpanded = false;
}

void CDnFolders::Draw(const CDnSurface& surface) {
    COsWindow& window = *surface.GetWindow();
    const u32 font = DnGetFont(0);
    const Rect4i box = DrawBox(surface, static_cast<u32>(m_rows.size()), window.GetLineHeight(font) + 4);
    for (u32 i = m_first; i < std::min<std::size_t>(m_first + m_visible, m_rows.size()); ++i) {
        const Row& row = m_rows[i];
        Rect4i line = box;
        line.top += static_cast<i32>((i - m_first) * m_lineHeight);
        line.bottom = line.top + static_cast<i32>(m_lineHeight);
        if (i == m_selected) surface.Fill(line, SELECTION);
        line.left += static_cast<i32>(row.depth * m_lineHeight);
        if (row.hasFolders) window.DrawText(font, EDGE, line, OS_TEXT_MIDDLE, row.isExpanded ? u"\u25BE" : u"\u25B8");
        line.left += static_cast<i32>(m_lineHeight);
        window.DrawText(font, INK, line, OS_TEXT_MIDDLE, row.name);
    }
}

bool CDnFolders::OnInput(const OsInputEvent& event) {
    m_wasChosen = false;
    if (CDnScrollBox::OnInput(event)) return true;
    m_wasChosen = true;
    const auto toggle = [this](u32 row) { m_rows[row].isExpanded ? Collapse(row) : Expand(row); };
    if (event.type == OS_INPUT_MOUSE_DOWN && IsInside(m_inside, event.x, event.y)) {
        const u32 row = m_first + static_cast<u32>(event.y - m_inside.top) / m_lineHeight;
        if (row >= m_rows.size()) return false;
        m_selected = row;
        const i32 nameAt = m_inside.left + static_cast<i32>((m_rows[row].depth + 1) * m_lineHeight);
        if (event.x < nameAt || event.b) toggle(row);
        return true;
    }
    if (event.type != OS_INPUT_KEY_DOWN) return false;
    switch (event.a) {
        case KEY_UP:
            m_selected -= m_selected > 0;
            break;
        case KEY_DOWN:
            m_selected += m_selected + 1 < m_rows.size();
            break;
        case KEY_LEFT:
        case KEY_RIGHT:
            if (m_rows[m_selected].isExpanded == (event.a == KEY_LEFT)) toggle(m_selected);
            break;
        default:
            return false;
    }
    Show(m_selected);
    return true;
}
