#pragma once
#include "Setup/DnCtl.h"

// Controls whose content can be longer than their box: texts to read or to write, and a tree of folders.

class CDnScrollBox : public CDnControl {
public:
    CDnScrollBox(i32 id, const Rect4i& rect) : CDnControl(id, rect, DN_FOCUSES) {}
    bool OnInput(const OsInputEvent& event) override;  // the wheel, the bar and the Page keys

protected:
    // Draws box and bar, and answers where the visible lines go.
    Rect4i DrawBox(const CDnSurface& surface, u32 lines, u32 lineHeight);
    void Show(u32 line);

    u32 m_first = 0;  // line shown
    u32 m_lines = 0;
    u32 m_visible = 1;
    u32 m_lineHeight = 1;
    Rect4i m_inside;
};

class CDnReader : public CDnScrollBox {  // shows a long text, in characters of one width; tabs and the like as blanks
public:
    CDnReader(i32 id, const Rect4i& rect, std::string_view text, u32 font)
        : CDnScrollBox(id, rect), m_text(text), m_font(font) {}
    void Draw(const CDnSurface& surface) override;

private:
    std::string_view m_text;
    u32 m_font;
    std::vector<std::string_view> m_rows;
};

class CDnEdit : public CDnScrollBox {
public:
    CDnEdit(i32 id, const Rect4i& rect, bool isMultiline, u32 maxChars, std::u16string_view text = {});
    void Draw(const CDnSurface& surface) override;
    void SetText(std::u16string_view text) override;
    bool OnInput(const OsInputEvent& event) override;
    const std::u16string& GetText() const { return m_text; }

private:
    void Insert(std::u16string text);  // in place of what is selected
    void BreakLines();                 // after each change
    u32 LineOf(u32 position) const;
    void MoveToLine(u32 line, u32 x);

    bool m_isMultiline;
    u32 m_maxChars;
    std::u16string m_text;
    u32 m_caret = 0;
    u32 m_anchor = 0;                 // what lies between the two is selected
    std::vector<u32> m_starts = {0};  // of the lines; one until it was drawn
    COsWindow* m_window = nullptr;    // that it was drawn in
};

class CDnFolders : public CDnScrollBox {
public:
    CDnFolders(i32 id, const Rect4i& rect);
    void Draw(const CDnSurface& surface) override;
    bool OnInput(const OsInputEvent& event) override;
    const std::u16string& GetPath() const { return m_rows[m_selected].path; }
    bool WasChosen() const { return m_wasChosen; }  // by the last input, which may also have scrolled

private:
    struct Row {
        std::u16string path, name;
        u32 depth;
        bool hasFolders;
        bool isExpanded;
    };
    void Expand(u32 row);
    void Collapse(u32 row);

    std::vector<Row> m_rows;
    u32 m_selected = 0;
    bool m_wasChosen = false;
};
