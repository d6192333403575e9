/*
 * Plays the input as a script of user actions on one edit control. The frame system and a device
 * that draws nothing are set up once and shared by all inputs, while the edit is created and
 * destroyed for each. CInput hands out the bytes from front to back: the first ones choose the
 * styles, size and limits, and then each action takes one byte for its kind and more for its
 * details. Ticks in between do the work of a frame, so changes can pile up before layout sees
 * them.
 */
#include "Frame/Controls/CtlEdit.h"
#include "Frame/FrInternal.h"
#include "Graphics/GrDevice.h"

// What a player and an input method do with an edit: typed, pasted and composed text, keys and clicks.

namespace {

struct Screen {
    Screen() {
        // It draws nothing, but takes the commands to the input method.
        DdiSetEntry(GR_INTERFACE_NULL, [](u32, u32, const GrCommand*) { return u32{DDI_RESULT_OK}; });
        GrDeviceCreate(GR_INTERFACE_NULL);
        FrameSetScreen({1000, 1000}, 1);
        FrameConstruct(nullptr, 0, 0, nullptr, {}, nullptr);
    }
};

class CInput {
public:
    explicit CInput(std::span<const u8> bytes) : m_bytes(bytes) {}
    bool IsEmpty() const { return m_bytes.empty(); }
    // Gives zeros once the input is used up, so an action that was cut short still completes and
    // the main loop then ends.
    u32 Byte() {
        if (m_bytes.empty()) return 0;
        const u32 value = m_bytes[0];
        m_bytes = m_bytes.subspan(1);
        return value;
    }
    u32 Number() {  // mostly small, sometimes anything
        const u32 low = Byte();
        // The result is either below 250 or at least 0xFA000000, as a first byte of 250 or more
        // becomes the top byte of the number.
        return low < 250 ? low : low << 24 | Byte() << 16 | Byte() << 8 | Byte();
    }
    std::u16string Text() {
        std::u16string text;
        for (u32 left = Byte() % 40; left; --left) {
            const u32 unit = Byte();
            // Bytes from 200 on are joined with the next one to a unit of 0xC800 to 0xFFFF, which
            // includes surrogates without a partner. Zero units occur too, and end the text early
            // for those who read it as a C string.
            text += static_cast<char16_t>(unit < 200 ? unit : unit << 8 | Byte());
        }
        return text;
    }

private:
    std::span<const u8> m_bytes;
};

void Compose(CInput& input) {
    const std::u16string text = input.Text();
    FrameImeRun runs[3];
    for (FrameImeRun& run : runs)
        run = {input.Number(), input.Number(), input.Number()};
    // Braces evaluate their members from left to right, so the input is taken in the order
    // written. The length counts the terminator, and the last member, 0 to 3, never exceeds the
    // runs in the array.
    const FrameMsgImeComposition composition{input.Number(),
                                             input.Number(),
                                             input.Number(),
                                             input.Byte() & 1,
                                             input.Byte() & 1,
                                             text.c_str(),
                                             static_cast<u32>(text.size()) + 1,
                                             runs,
                                             input.Byte() % 4};
    FrameSend(FrameFind(FrameGetFocus()), FRAME_MSG_IME_COMPOSITION, &composition);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const u8* bytes, std::size_t size) {
    static Screen s_screen;
    CInput input({bytes, size});
    // The two bytes cover style bits 13 to 28. Multiword is kept only together with alphabetic or
    // numeric and without the ban on whitespace, and a password edit never gets the input method.
    u32 styles = input.Byte() << 13 | input.Byte() << 21;
    if (!(styles & (CTL_EDIT_STYLE_ALPHA | CTL_EDIT_STYLE_NUMERIC)) || styles & CTL_EDIT_STYLE_NO_WHITESPACE)
        styles &= ~CTL_EDIT_STYLE_MULTIWORD;
    if (styles & CTL_EDIT_STYLE_PASSWORD) styles &= ~CTL_EDIT_STYLE_ENABLE_IME;
    const FrameId id = FrameCreate(FRAME_ROOT, styles, 1, CtlEditProc);
    FrameSetRect(id, {}, {static_cast<f32>(input.Byte()), static_cast<f32>(input.Byte())});
    CtlEditSetMaxChars(id, input.Byte() + 1);
    const auto tick = [] {
        FrameReleasePendingIds();
        FrameLayoutPass();
        FrameContentTick(0.1f);
    };
    tick();
    FrameSetFocus(id);
    KeyOnImeState({0, 1, input.Byte() % 6});
    while (!input.IsEmpty()) {
        // Typing and keys have two of the eight values each, so they come up twice as often as the
        // other actions.
        switch (input.Byte() % 8) {
            case 0:
                CtlEditSetText(id, input.Text().c_str());
                break;
            case 1:
            case 2:
                for (const char16_t ch : input.Text()) {
                    const FrameMsgKey key{ch, 0, 0};
                    FrameSend(FrameFind(id), FRAME_MSG_CHAR, &key);
                }
                break;
            case 3:
            case 4: {
                const FrameMsgKey key{input.Byte() % KEYS, 0, input.Byte() & 7};
                FrameSend(FrameFind(id), FRAME_MSG_KEY_DOWN, &key);
                break;
            }
            case 5: {
                const f32 x = static_cast<f32>(input.Byte()), y = static_cast<f32>(input.Byte());
                FrameMsgMouse mouse{{0}, input.Byte() & 1, {x, y}, 1, 1, input.Byte() & 7};
                FrameSend(FrameFind(id), FRAME_MSG_MOUSE_DOWN, &mouse);
                // The click is followed by a move 20 to the right with the same buttons and
                // modifiers, as in a drag.
                mouse.point.x += 20;
                FrameSend(FrameFind(id), FRAME_MSG_MOUSE_MOVE, &mouse);
                break;
            }
            case 6:
                Compose(input);
                break;
            case 7:
                tick();
                break;
        }
        // Compose sends to whichever frame has the focus, so there must be one before the next
        // action.
        if (!FrameGetFocus()) FrameSetFocus(id);  // Tab
    }
    tick();
    FrameDestroy(id);
    // The frame system outlives this input, so the id of the destroyed edit is released here and
    // not left to the next one.
    tick();
    GrDeviceFlush({});
    return 0;
}
