#pragma once
#include <memory>

#include "Base/Str.h"
#include "Setup/DnCtl.h"
#include "Text/ConstTxtEmb.h"

// A window with controls (Setup/DnCtl.h): it owns them, moves the focus, and tells which one was activated.
//
//   class CGreeting : public CDnDialog {
//   public:
//       CGreeting() : CDnDialog(u"Hello", {200, 100}) { Add({new CDnButton(1, {60, 40, 140, 64}, ...)}); }
//       void OnControl(i32 id) override { Close(); }
//   };

class CDnDialog : public COsWindow {
public:
    CDnDialog(const char16_t* title, Coord2u designSize);

    void Add(std::initializer_list<CDnControl*> controls);  // the dialog deletes them
    void SetValue(i32 id, u32 value);
    void SetText(i32 id, std::u16string_view text);
    void Clear();
    u32 GetTextHeight(u32 textFlags, u32 width, std::u16string_view text);

    void Refresh() override;
    void OnEvent(const OsInputEvent& event) override;
    void Paint(const OsWindowImage& image) override;

protected:
    void Focus(CDnControl* control);
    virtual void OnDeviceChange() {}
    virtual void OnControl(i32) {}  // it was activated, or the user has changed it

private:
    CDnControl* Find(i32 id) const;
    CDnControl* FindByFlags(u32 flags) const;
    CDnControl* FindAt(i32 x, i32 y) const;
    void Press(CDnControl* control);
    void Activate(CDnControl* control);
    void Hover(CDnControl* control);
    void MoveFocus(bool isBackward);
    void OnKeyDown(u32 key);
    bool GiveToControl(const OsInputEvent& event);

    std::vector<std::unique_ptr<CDnControl>> m_controls;
    bool m_isDirty = true;
};

std::u16string DnToWide(const char* text);  // from the user's code page
// A built-in text (Text/ConstTxtEmb.h) with its numbers and names filled in.
std::u16string DnTextV(u32 textEmb, StrArgs args);
template <class... Args>
std::u16string DnText(u32 textEmb, const Args&... args) {
    return DnTextV(textEmb, {CStrArg(args)...});
}

// Centres a picture on a box, but keeps it inside of the window.
Rect4i DnPlaceInBox(const Rect4i& box, Coord2u imageSize, Coord2u windowSize);
