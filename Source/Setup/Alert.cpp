/*
 * Shows a message in a window of its own and waits until it is answered. The three functions at
 * the end lay out texts, buttons and link on a CAlert and then call Run, which pumps window
 * messages until OnControl has closed the dialog. When the window isn't open, the platform's own
 * message takes its place.
 */
#include "Setup/Alert.h"

#include "Base/Url.h"
#include "Graphics/GrDevice.h"
#include "Platform/PlatMessage.h"
#include "Platform/PlatWindow.h"
#include "Setup/DnDialog.h"

namespace {

enum EControl : i32 { LINK = 1, YES = 2, NO = 3 };

constexpr u32 WIDTH = 600, HEIGHT = 200;
constexpr i32 BUTTON_TOP = 167;
constexpr GrColor FACE = 0xFFECE9D8, INK = 0xFF000000, LINK_COLOR = 0xFF003399, LINK_HOVER_COLOR = 0xFFFF3300;

class CAlert : public CDnDialog {
public:
    CAlert(const char16_t* title, u32 urlId) : CDnDialog(title, {WIDTH, HEIGHT}), m_urlId(urlId) {
        // Twice the height, because AlertMessage can make the window taller after this.
        Add({new CDnFill({0, 0, WIDTH, 2 * HEIGHT}, FACE)});
    }

    void AddText(const Rect4i& rect, std::u16string_view text) { Add({new CDnText(0, rect, INK, OS_TEXT_WRAP, text)}); }
    void AddLink(const Rect4i& rect) {
        char url[260];
        UrlGet(m_urlId, arrsize(url), url);
        Add({new CDnLink(LINK, rect, LINK_COLOR, LINK_HOVER_COLOR, DnToWide(url))});
    }
    void AddButton(EControl id, i32 left, u32 textEmb, i32 top = BUTTON_TOP) {
        Add({new CDnButton(id, {left, top, left + 76, top + 23}, FACE, INK,
                           DN_HOVERS | (id == YES ? u32{DN_DEFAULT} : 0), DnText(textEmb))});
    }

    bool Run(const char16_t* title, const char16_t* text) {
        // The loop is then skipped and m_isYes stays false, so AlertAsk answers "No" when there
        // was no window to ask in.
        if (!IsOpen()) PlatMessageShow(title, text);  // there is no display
        while (IsOpen() && OsWindowPump(true)) {
        }
        return m_isYes;
    }

    void OnControl(i32 id) override {
        if (id == LINK) {
            // The link only opens the page; the dialog stays and still waits for a button.
            if (GrDeviceExists()) PlatWindowMinimize(static_cast<PlatWindow*>(GrDeviceGetWindow({})));
            UrlOpen(m_urlId);
            return;
        }
        m_isYes = id == YES;
        Close();
    }

private:
    u32 m_urlId;
    bool m_isYes = false;
};

}  // namespace

void AlertShow(const char* text, u32 urlId) {
    const std::u16string title = DnText(TXT_EMB_ALERT_TITLE), message = DnToWide(text);
    CAlert alert(title.c_str(), urlId);
    alert.AddText({16, 16, 584, 128}, message);
    // Centred: (600 - 76) / 2 is 262.
    alert.AddButton(YES, 262, TXT_EMB_ALERT_OK);
    alert.AddLink({16, 128, 584, 144});
    alert.Run(title.c_str(), message.c_str());
}

bool AlertAsk(const char* text, const char* question, u32 urlId) {
    const std::u16string title = DnText(TXT_EMB_ALERT_TITLE), message = DnToWide(text);
    CAlert alert(title.c_str(), urlId);
    alert.AddText({16, 16, 584, 96}, message);
    alert.AddText({16, 128, 584, 144}, DnToWide(question));
    // The buttons span 220 to 296 and 304 to 380, a gap of 8 around the middle at 300.
    alert.AddButton(YES, 220, TXT_EMB_ALERT_YES);
    alert.AddButton(NO, 304, TXT_EMB_ALERT_NO);
    alert.AddLink({16, 96, 584, 128});
    return alert.Run(title.c_str(), message.c_str());
}

void AlertMessage(const char16_t* title, const char16_t* text) {
    CAlert alert(title, URL_ID_NONE);
    // The text is measured at 568, the width between 16 and 584. If it is 100 high, bottom is 120,
    // the window becomes 169 high and the button runs from 136 to 159, with 10 left below it as in
    // the fixed layout.
    const i32 bottom = 16 + static_cast<i32>(alert.GetTextHeight(OS_TEXT_WRAP, 568, text)) + 4;
    alert.Resize({WIDTH, static_cast<u32>(bottom) + 16 + HEIGHT - BUTTON_TOP});
    alert.AddText({16, 16, 584, bottom}, text);
    alert.AddButton(YES, 262, TXT_EMB_ALERT_OK, bottom + 16);
    alert.Run(title, text);
}
