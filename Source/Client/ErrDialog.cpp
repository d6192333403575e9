/*
 * Shows an error report in a window and lets the user add notes and mail it. The dialog holds its
 * state in members and builds its controls anew from them whenever the state or layout changes. A
 * click on the send button starts the mail, Refresh then polls it, and the outcome is told in an
 * alert. ErrDialogShow pumps window messages until the dialog closes or the pump ends.
 */
#include "Client/ErrDialog.h"

#include "Client/ErrMail.h"
#include "Download/DnSplash.h"
#include "Setup/Alert.h"
#include "Setup/DnDialog.h"
#include "Setup/DnEdit.h"

namespace {

enum EControl : i32 { SEND = 1, CLOSE = 2, NOTES = 4, ADDRESS = 5, DETAILS = 6 };

constexpr u32 WIDTH = 660, HEIGHT = 430, HEIGHT_WITH_DETAILS = 720;
constexpr i32 LEFT = 16, RIGHT = WIDTH - 16;
constexpr u32 MAX_NOTES = 512;
constexpr GrColor FACE = 0xFFECE9D8, INK = 0xFF000000, PAPER = 0xFFFFFFFF, EDGE = 0xFF808080;

// Draws its state but doesn't change it: a click reaches the dialog's OnControl, which flips its
// own flag and builds a new box.
class CCheckBox : public CDnText {
public:
    CCheckBox(i32 id, const Rect4i& rect, std::u16string_view text, bool isChecked)
        : CDnText(id, rect, INK, OS_TEXT_MIDDLE, text, DN_ACTIVATES | DN_FOCUSES), m_isChecked(isChecked) {}
    void Draw(const CDnSurface& surface) override {
        const Rect4i box = {m_rect.left, m_rect.top + 3, m_rect.left + 14, m_rect.top + 17};
        surface.Fill(box, PAPER);
        surface.Frame(box, Has(DN_FOCUSED) ? INK : EDGE, 1);
        if (m_isChecked)
            surface.GetWindow()->DrawText(DnGetFont(DN_TEXT_BOLD), INK, box, OS_TEXT_CENTER | OS_TEXT_MIDDLE,
                                          u"\u2713");
        DrawLines(surface, {box.right + 6, m_rect.top, m_rect.right, m_rect.bottom}, m_color, m_textFlags);
    }

private:
    bool m_isChecked;
};

// Moves from asking to sending to failed and not back. It keeps a reference to the report, which
// must outlive it.
class CErrDialog : public CDnDialog {
public:
    explicit CErrDialog(const ErrReport& report)
        : CDnDialog(DN_TITLE, {WIDTH, HEIGHT}),  // by which a new start finds it
          m_report(report),
          m_font(AddFont(-12, false, false, "Courier New")),
          m_mail(report) {
        Build();
    }

    void OnControl(i32 id) override {
        switch (id) {
            case SEND:
                // The same button serves twice: while the mail is on its way it carries the
                // countdown, and a click closes the dialog.
                if (m_state == STATE_SENDING) return Close();
                // Read before Build replaces the edit field, or the notes would be lost.
                m_notes = m_edit->GetText();
                m_mail.Start(m_notes.c_str(), m_hasAddress);
                m_state = STATE_SENDING;
                return Build();
            case CLOSE:
                return Close();
            case ADDRESS:
                m_hasAddress = !m_hasAddress;
                return Rebuild();
            case DETAILS:
                // Nothing sets this back, and Build leaves the details button out once it is set.
                m_isLarge = true;
                Resize({WIDTH, HEIGHT_WITH_DETAILS});
                return Rebuild();
        }
    }

    void Refresh() override {
        // Polling from here keeps the dialog responsive while the mail is sent, so that the user
        // can still cancel.
        if (m_state == STATE_SENDING) FollowMail();
        CDnDialog::Refresh();
    }

private:
    enum EState { STATE_ASKING, STATE_SENDING, STATE_FAILED };

    std::u16string Text(u32 text) const {
        std::u16string out = DnToWide(m_report.texts[text]);
        // Drops every ampersand, so "&Send" is shown as "Send".
        std::erase(out, u'&');
        return out;
    }

    // Carries what the user has typed over to the new edit field. It needs an existing field,
    // which is why the constructor calls Build itself.
    void Rebuild() {
        m_notes = m_edit->GetText();
        Build();
    }

    // Adds a text below `top` and answers where it ends.
    i32 AddText(i32 top, const std::u16string& words) {
        const i32 bottom = top + static_cast<i32>(GetTextHeight(OS_TEXT_WRAP, RIGHT - LEFT, words)) + 4;
        Add({new CDnText(0, {LEFT, top, RIGHT, bottom}, INK, OS_TEXT_WRAP, words)});
        return bottom;
    }

    // Lays the controls out from top to bottom. `top` moves on by the measured height of each
    // text, so a longer translation pushes down what follows.
    void Build() {
        Clear();
        Add({new CDnFill({0, 0, WIDTH, HEIGHT_WITH_DETAILS}, FACE)});
        i32 top = 12;
        if (*m_report.message) top = AddText(top, DnToWide(m_report.message)) + 8;
        top = AddText(AddText(top, Text(ERR_TEXT_INTRODUCTION)) + 8, Text(ERR_TEXT_THANKS)) + 10;
        // `top` is captured by reference: the buttons land at its value when the lambda is called,
        // all in one row.
        const auto addButton = [&](EControl id, i32 left, i32 right, u32 flags, std::u16string_view text) {
            Add({new CDnButton(id, {left, top, right, top + 26}, FACE, INK, flags, text)});
        };
        const bool isAsking = m_state == STATE_ASKING;
        if (!m_isLarge) addButton(DETAILS, LEFT, 200, 0, Text(ERR_TEXT_DETAILS));
        // After the mail has ended there is no send button, so it can't be started a second time.
        if (m_state != STATE_FAILED)
            addButton(SEND, 240, 500, DN_DEFAULT, isAsking ? Text(ERR_TEXT_SEND) : GetCountdown());
        if (isAsking) {
            addButton(CLOSE, 510, RIGHT, 0, Text(ERR_TEXT_DONT_SEND));
            std::u16string address = Text(ERR_TEXT_REPLY_ADDRESS);
            if (*m_report.replyAddress) address += u" (" + DnToWide(m_report.replyAddress) + u")";
            Add({new CCheckBox(ADDRESS, {LEFT, top + 30, RIGHT, top + 50}, address, m_hasAddress)});
        }
        // Leaves room for the buttons and the check box, which ends at 50, even when the box isn't
        // shown. The notes therefore don't jump when sending begins.
        top = AddText(top + 58, Text(ERR_TEXT_NOTES));
        m_edit = new CDnEdit(NOTES, {LEFT, top, RIGHT, top + 70}, true, MAX_NOTES, m_notes);
        // Once the notes are handed to the mail, the field can no longer take the focus.
        m_edit->SetFlags(isAsking ? ~0u : 0, DN_FOCUSES);
        // With a margin of 12 this is 418, or 708 with details; the whole gain goes to the
        // report's text.
        const i32 bottom = static_cast<i32>(m_isLarge ? HEIGHT_WITH_DETAILS : HEIGHT) - 12;
        Add({m_edit, new CDnReader(0, {LEFT, top + 80, RIGHT, bottom}, {m_report.text, m_report.used}, m_font)});
        if (isAsking) Focus(m_edit);
    }

    std::u16string GetCountdown() const {
        char16_t text[64];
        StrPrintfV(text, arrsize(text), m_report.texts[ERR_TEXT_CANCEL], {CStrArg(m_secondsLeft)});
        return text;
    }

    void FollowMail() {
        u32 secondsLeft;
        const EErrMail result = m_mail.Poll(&secondsLeft);
        if (result == ERR_MAIL_SENDING) {
            // The label changes only with the number: two polls that both answer 7 set it once.
            if (std::exchange(m_secondsLeft, secondsLeft) != secondsLeft) SetText(SEND, GetCountdown());
            return;
        }
        // Leaves the sending state first, so that a later Refresh doesn't poll the finished mail
        // again. A success passes through this state as well, until the dialog closes below.
        m_state = STATE_FAILED;
        Build();
        const u32 text = result == ERR_MAIL_SENT ? ERR_TEXT_SENT : ERR_TEXT_NOT_SENT;
        AlertMessage(DnToWide(m_report.program).c_str(), Text(text).c_str());
        if (result == ERR_MAIL_SENT) Close();
    }

    const ErrReport& m_report;
    u32 m_font;
    CErrMail m_mail;
    EState m_state = STATE_ASKING;
    std::u16string m_notes;
    CDnEdit* m_edit = nullptr;
    bool m_hasAddress = true;
    bool m_isLarge = false;
    u32 m_secondsLeft = 0;
};

}  // namespace

void ErrDialogShow(const ErrReport& report) {
    CErrDialog dialog(report);
    while (dialog.IsOpen() && OsWindowPump(true)) {
    }
}
