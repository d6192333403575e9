#include "Setup/DnDialog.h"

#include <algorithm>

#include "Base/Assert.h"
#include "Base/Key.h"
#include "Event/OsInput.h"

namespace {
constexpr u32 HOVER_MS = 500;  // until the focus follows the pointer
}

CDnDialog::CDnDialog(const char16_t* title, Coord2u designSize) : COsWindow(title, designSize) {
    for (const i32 height : {15, 18, 22, 36})
        for (const auto& [isBold, isUnderlined] : {std::pair(false, false), {true, false}, {false, true}})
            AddFont(-height, isBold, isUnderlined);
}

void CDnDialog::Add(std::initializer_list<CDnControl*> controls) {
    for (CDnControl* control : controls)
        m_controls.emplace_back(control);
    if (!FindByFlags(DN_FOCUSED)) MoveFocus(false);
    m_isDirty = true;
}

void CDnDialog::Clear() {
    while (!m_controls.empty())
        m_controls.pop_back();
    m_isDirty = true;
}

u32 CDnDialog::GetTextHeight(u32 textFlags, u32 width, std::u16string_view text) {
    const u32 font = DnGetFont(textFlags);
    u32 height = 0;
    for (; !text.empty(); height += GetLineHeight(font))
        TakeLine(font, width, textFlags, &text);
    return height;
}

void CDnDialog::SetValue(i32 id, u32 value) {
    CDnControl* const control = Find(id);
    ASSERT(control);
    control->SetValue(value);
    m_isDirty = true;
}

void CDnDialog::SetText(i32 id, std::u16string_view text) {
    CDnControl* const control = Find(id);
    ASSERT(control);
    control->SetText(text);
    m_isDirty = true;
}

CDnControl* CDnDialog::Find(i32 id) const {
    for (const auto& control : m_controls)
        if (control->m_id == id) return control.get();
    return nullptr;
}

CDnControl* CDnDialog::FindByFlags(u32 flags) const {
    for (const auto& control : m_controls)
        if (control->Has(flags)) return control.get();
    return nullptr;
}

CDnControl* CDnDialog::FindAt(i32 x, i32 y) const {
    for (auto control = m_controls.rbegin(); control != m_controls.rend(); ++control) {
        const Rect4i& rect = (*control)->m_rect;
        if (x >= rect.left && x < rect.right && y >= rect.top && y < rect.bottom) return control->get();
    }
    return nullptr;
}

// ---- States ----

void CDnDialog::Press(CDnControl* control) {
    if (control) control->SetFlags(DN_PRESSED, DN_PRESSED);
}

void CDnDialog::Activate(CDnControl* control) {
    if (control && control->Has(DN_PRESSED) && control->m_id) OnControl(control->m_id);
    for (const auto& other : m_controls)
        other->SetFlags(0, DN_PRESSED);
}

void CDnDialog::Hover(CDnControl* control) {
    if (control && !control->Has(DN_HOVERS)) control = nullptr;
    CDnControl* const old = FindByFlags(DN_HOVERED);
    if (control == old) return;
    if (old) old->SetFlags(0, DN_HOVERED);
    if (control) control->SetFlags(DN_HOVERED, DN_HOVERED);
    SetTimer(control ? HOVER_MS : 0);
    m_isDirty = true;
}

void CDnDialog::Focus(CDnControl* control) {
    for (const auto& other : m_controls)
        other->SetFlags(0, DN_FOCUSED | DN_HIGHLIGHTED);
    if (control) control->SetFlags(DN_FOCUSED, DN_FOCUSED);
    CDnControl* const highlighted = control && control->Has(DN_ACTIVATES) ? control : FindByFlags(DN_DEFAULT);
    if (highlighted) highlighted->SetFlags(DN_HIGHLIGHTED, DN_HIGHLIGHTED);
}

void CDnDialog::MoveFocus(bool isBackward) {
    const std::size_t count = m_controls.size();
    std::size_t at = isBackward ? 0 : count - 1;
    for (std::size_t i = 0; i < count; ++i)
        if (m_controls[i]->Has(DN_FOCUSED)) at = i;
    for (std::size_t i = 0; i < count; ++i) {
        at = (at + (isBackward ? count - 1 : 1)) % count;
        if (m_controls[at]->Has(DN_FOCUSES)) return Focus(m_controls[at].get());
    }
    Focus(nullptr);
}

// ---- Input ----

void CDnDialog::OnKeyDown(u32 key) {
    CDnControl* const focused = FindByFlags(DN_FOCUSED | DN_ACTIVATES);
    switch (key) {
        case KEY_ENTER:
        case KEY_KEYPAD_ENTER:
            SetTimer(0);
            Press(focused ? focused : FindByFlags(DN_DEFAULT));
            break;
        case KEY_SPACE:
            SetTimer(0);
            Press(focused);
            break;
        case KEY_TAB:
        case KEY_DOWN:
        case KEY_LEFT:
        case KEY_RIGHT:
        case KEY_UP:
            SetTimer(0);
            if (FindByFlags(DN_PRESSED)) break;
            MoveFocus(key == KEY_TAB ? OsKeyIsDown(KEY_SHIFT) : key == KEY_LEFT || key == KEY_UP);
            break;
    }
}

// Whether a control has use for it.
bool CDnDialog::GiveToControl(const OsInputEvent& event) {
    CDnControl* control = nullptr;
    switch (event.type) {
        case OS_INPUT_KEY_DOWN:
        case OS_INPUT_CHAR:
        case OS_INPUT_IME_CHAR:
            control = FindByFlags(DN_FOCUSED);
            break;
        case OS_INPUT_MOUSE_DOWN:
        case OS_INPUT_MOUSE_WHEEL:
            control = FindAt(event.x, event.y);
            break;
        case OS_INPUT_MOUSE_MOVE:
            control = FindByFlags(DN_PRESSED);
            break;
    }
    if (!control || !control->OnInput(event)) return false;
    m_isDirty = true;
    if (event.type == OS_INPUT_MOUSE_DOWN) {
        Focus(control);
        Press(control);
    }
    if (control->m_id) OnControl(control->m_id);
    return true;
}

void CDnDialog::OnEvent(const OsInputEvent& event) {
    if (GiveToControl(event)) return;
    switch (event.type) {
        case OS_INPUT_DEVICE:
            if (event.a) OnDeviceChange();
            break;
        case OS_INPUT_KEY_DOWN:
            OnKeyDown(event.a);
            break;
        case OS_INPUT_KEY_UP:
            if (event.a == KEY_ENTER || event.a == KEY_KEYPAD_ENTER || event.a == KEY_SPACE)
                Activate(FindByFlags(DN_PRESSED | DN_ACTIVATES));
            break;
        case OS_INPUT_MOUSE_DOWN:
            SetTimer(0);
            Press(FindAt(event.x, event.y));
            break;
        case OS_INPUT_MOUSE_UP:
            Activate(FindAt(event.x, event.y));
            break;
        case OS_INPUT_MOUSE_MOVE:
            return Hover(FindAt(event.x, event.y));
        case OS_INPUT_MOUSE_LEAVE:
            return Hover(nullptr);
        case OS_INPUT_TIMER:
            SetTimer(0);
            if (CDnControl* const hovered = FindByFlags(DN_HOVERED)) Focus(hovered);
            break;
        default:
            return;
    }
    m_isDirty = true;
}

// ---- Drawing ----

void CDnDialog::Refresh() {
    if (!m_isDirty) return;
    m_isDirty = false;
    Repaint();
}

void CDnDialog::Paint(const OsWindowImage& image) {
    const CDnSurface surface(this, image);
    for (const auto& control : m_controls)
        control->Draw(surface);
}

std::u16string DnToWide(const char* text) {
    char16_t wide[1024];
    return {wide, OsStrToWide(wide, text, arrsize(wide))};
}

std::u16string DnTextV(u32 textEmb, StrArgs args) {
    char16_t text[1024];
    return {text, StrPrintfV(text, arrsize(text), ConstTxtEmbGet(textEmb), args)};
}

Rect4i DnPlaceInBox(const Rect4i& box, Coord2u imageSize, Coord2u windowSize) {
    const auto place = [](i32 centre, u32 size, u32 space) {
        return std::max(0, std::min(centre - static_cast<i32>(size) / 2, static_cast<i32>(space - size)));
    };
    const i32 left = place((box.left + box.right) / 2, imageSize.x, windowSize.x);
    const i32 top = place((box.top + box.bottom) / 2, imageSize.y, windowSize.y);
    return {left, top, left + static_cast<i32>(imageSize.x), top + static_cast<i32>(imageSize.y)};
}
