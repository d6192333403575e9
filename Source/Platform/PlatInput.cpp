#include "Platform/PlatInput.h"

#include <X11/XKBlib.h>
#include <X11/keysym.h>
#include <locale.h>
#include <wctype.h>

#include <mutex>
#include <string_view>
#include <utility>

#include "Platform/PlatWindowInternal.h"

namespace {

// The keys of a US keyboard: where they are, and what they are called there.
constexpr PlatKeyRow s_keys[] = {
    {SDL_SCANCODE_ESCAPE, 0x01, false, 0x1B},
    {SDL_SCANCODE_1, 0x02, false, '1'},
    {SDL_SCANCODE_2, 0x03, false, '2'},
    {SDL_SCANCODE_3, 0x04, false, '3'},
    {SDL_SCANCODE_4, 0x05, false, '4'},
    {SDL_SCANCODE_5, 0x06, false, '5'},
    {SDL_SCANCODE_6, 0x07, false, '6'},
    {SDL_SCANCODE_7, 0x08, false, '7'},
    {SDL_SCANCODE_8, 0x09, false, '8'},
    {SDL_SCANCODE_9, 0x0A, false, '9'},
    {SDL_SCANCODE_0, 0x0B, false, '0'},
    {SDL_SCANCODE_MINUS, 0x0C, false, 0xBD},
    {SDL_SCANCODE_EQUALS, 0x0D, false, 0xBB},
    {SDL_SCANCODE_BACKSPACE, 0x0E, false, 0x08},
    {SDL_SCANCODE_TAB, 0x0F, false, 0x09},
    {SDL_SCANCODE_Q, 0x10, false, 'Q'},
    {SDL_SCANCODE_W, 0x11, false, 'W'},
    {SDL_SCANCODE_E, 0x12, false, 'E'},
    {SDL_SCANCODE_R, 0x13, false, 'R'},
    {SDL_SCANCODE_T, 0x14, false, 'T'},
    {SDL_SCANCODE_Y, 0x15, false, 'Y'},
    {SDL_SCANCODE_U, 0x16, false, 'U'},
    {SDL_SCANCODE_I, 0x17, false, 'I'},
    {SDL_SCANCODE_O, 0x18, false, 'O'},
    {SDL_SCANCODE_P, 0x19, false, 'P'},
    {SDL_SCANCODE_LEFTBRACKET, 0x1A, false, 0xDB},
    {SDL_SCANCODE_RIGHTBRACKET, 0x1B, false, 0xDD},
    {SDL_SCANCODE_RETURN, 0x1C, false, 0x0D},
    {SDL_SCANCODE_KP_ENTER, 0x1C, true, 0x0D},
    {SDL_SCANCODE_LCTRL, 0x1D, false, 0x11},
    {SDL_SCANCODE_RCTRL, 0x1D, true, 0x11},
    {SDL_SCANCODE_A, 0x1E, false, 'A'},
    {SDL_SCANCODE_S, 0x1F, false, 'S'},
    {SDL_SCANCODE_D, 0x20, false, 'D'},
    {SDL_SCANCODE_F, 0x21, false, 'F'},
    {SDL_SCANCODE_G, 0x22, false, 'G'},
    {SDL_SCANCODE_H, 0x23, false, 'H'},
    {SDL_SCANCODE_J, 0x24, false, 'J'},
    {SDL_SCANCODE_K, 0x25, false, 'K'},
    {SDL_SCANCODE_L, 0x26, false, 'L'},
    {SDL_SCANCODE_SEMICOLON, 0x27, false, 0xBA},
    {SDL_SCANCODE_APOSTROPHE, 0x28, false, 0xDE},
    {SDL_SCANCODE_GRAVE, 0x29, false, 0xC0},
    {SDL_SCANCODE_LSHIFT, 0x2A, false, 0x10},
    {SDL_SCANCODE_BACKSLASH, 0x2B, false, 0xDC},
    {SDL_SCANCODE_NONUSHASH, 0x2B, false, 0xDC},
    {SDL_SCANCODE_Z, 0x2C, false, 'Z'},
    {SDL_SCANCODE_X, 0x2D, false, 'X'},
    {SDL_SCANCODE_C, 0x2E, false, 'C'},
    {SDL_SCANCODE_V, 0x2F, false, 'V'},
    {SDL_SCANCODE_B, 0x30, false, 'B'},
    {SDL_SCANCODE_N, 0x31, false, 'N'},
    {SDL_SCANCODE_M, 0x32, false, 'M'},
    {SDL_SCANCODE_COMMA, 0x33, false, 0xBC},
    {SDL_SCANCODE_PERIOD, 0x34, false, 0xBE},
    {SDL_SCANCODE_SLASH, 0x35, false, 0xBF},
    {SDL_SCANCODE_KP_DIVIDE, 0x35, true, 0xBF},
    {SDL_SCANCODE_RSHIFT, 0x36, false, 0x10},
    {SDL_SCANCODE_KP_MULTIPLY, 0x37, false, 0x6A},
    {SDL_SCANCODE_PRINTSCREEN, 0x37, true, 0x2C},
    {SDL_SCANCODE_LALT, 0x38, false, 0x12},
    {SDL_SCANCODE_RALT, 0x38, true, 0x12},
    {SDL_SCANCODE_SPACE, 0x39, false, 0x20},
    {SDL_SCANCODE_CAPSLOCK, 0x3A, false, 0x14},
    {SDL_SCANCODE_F1, 0x3B, false, 0x70},
    {SDL_SCANCODE_F2, 0x3C, false, 0x71},
    {SDL_SCANCODE_F3, 0x3D, false, 0x72},
    {SDL_SCANCODE_F4, 0x3E, false, 0x73},
    {SDL_SCANCODE_F5, 0x3F, false, 0x74},
    {SDL_SCANCODE_F6, 0x40, false, 0x75},
    {SDL_SCANCODE_F7, 0x41, false, 0x76},
    {SDL_SCANCODE_F8, 0x42, false, 0x77},
    {SDL_SCANCODE_F9, 0x43, false, 0x78},
    {SDL_SCANCODE_F10, 0x44, false, 0x79},
    {SDL_SCANCODE_PAUSE, 0x45, false, 0x13},
    {SDL_SCANCODE_NUMLOCKCLEAR, 0x45, true, 0x90},
    {SDL_SCANCODE_SCROLLLOCK, 0x46, false, 0x91},
    {SDL_SCANCODE_KP_7, 0x47, false, 0x24},
    {SDL_SCANCODE_HOME, 0x47, true, 0x24},
    {SDL_SCANCODE_KP_8, 0x48, false, 0x26},
    {SDL_SCANCODE_UP, 0x48, true, 0x26},
    {SDL_SCANCODE_KP_9, 0x49, false, 0x21},
    {SDL_SCANCODE_PAGEUP, 0x49, true, 0x21},
    {SDL_SCANCODE_KP_MINUS, 0x4A, false, 0x6D},
    {SDL_SCANCODE_KP_4, 0x4B, false, 0x25},
    {SDL_SCANCODE_LEFT, 0x4B, true, 0x25},
    {SDL_SCANCODE_KP_5, 0x4C, false, 0x0C},
    {SDL_SCANCODE_KP_6, 0x4D, false, 0x27},
    {SDL_SCANCODE_RIGHT, 0x4D, true, 0x27},
    {SDL_SCANCODE_KP_PLUS, 0x4E, false, 0x6B},
    {SDL_SCANCODE_KP_1, 0x4F, false, 0x23},
    {SDL_SCANCODE_END, 0x4F, true, 0x23},
    {SDL_SCANCODE_KP_2, 0x50, false, 0x28},
    {SDL_SCANCODE_DOWN, 0x50, true, 0x28},
    {SDL_SCANCODE_KP_3, 0x51, false, 0x22},
    {SDL_SCANCODE_PAGEDOWN, 0x51, true, 0x22},
    {SDL_SCANCODE_KP_0, 0x52, false, 0x2D},
    {SDL_SCANCODE_INSERT, 0x52, true, 0x2D},
    {SDL_SCANCODE_KP_PERIOD, 0x53, false, 0x2E},
    {SDL_SCANCODE_DELETE, 0x53, true, 0x2E},
    {SDL_SCANCODE_NONUSBACKSLASH, 0x56, false, 0xE2},
    {SDL_SCANCODE_F11, 0x57, false, 0x7A},
    {SDL_SCANCODE_F12, 0x58, false, 0x7B},
    {SDL_SCANCODE_LGUI, 0x5B, true, 0x5B},
    {SDL_SCANCODE_RGUI, 0x5C, true, 0x5C},
    {SDL_SCANCODE_APPLICATION, 0x5D, true, 0x5D},
    // What only Brazilian and Japanese keyboards have, by the kernel's numbers. A key without a row types nothing.
    {SDL_SCANCODE_INTERNATIONAL1, 0x59, false, 0xC1},
    {SDL_SCANCODE_KP_COMMA, 0x79, false, 0xC2},
    {SDL_SCANCODE_INTERNATIONAL3, 0x7C, false, 0xC1},
};

// ---- The keyboard's state, over a connection of its own ----

std::mutex s_displayLock;
Display* GetDisplay() {  // kept open; the caller holds the lock. Null: nobody would answer
    static Display* s_display;
    if (!s_display && (s_display = XOpenDisplay(nullptr))) PlatEndWithDisplay(s_display);
    return PlatDisplayIsLost() ? nullptr : s_display;
}

// X key codes are the kernel's plus 8, which are scan codes but for the extended keys. Of these keys either of a pair
// will do.
struct KeySyms {
    u32 virtualKey;
    KeySym left, right;
};
constexpr KeySyms s_keySyms[] = {
    {0x12, XK_Alt_L, XK_Alt_R},
    {0x11, XK_Control_L, XK_Control_R},
    {0x10, XK_Shift_L, XK_Shift_R},
    {0x27, XK_Right, XK_KP_Right},
};

}  // namespace

const PlatKeyRow* PlatKeyFromSdl(SDL_Scancode scancode) {
    for (const PlatKeyRow& row : s_keys)
        if (row.sdl == scancode) return &row;
    return nullptr;
}

u32 PlatKeyFromScan(u32 scanCode) {
    for (const PlatKeyRow& row : s_keys)
        if (row.scanCode == scanCode && row.virtualKey != 0x2C && row.virtualKey != 0x13) return row.virtualKey;
    return 0;
}

bool PlatKeyIsDown(u32 virtualKey) {
    const std::lock_guard lock(s_displayLock);
    Display* display = GetDisplay();
    if (!display) return false;
    char keys[32] = {};
    XQueryKeymap(display, keys);
    const auto isDown = [&](u32 code) { return code && keys[code / 8] >> code % 8 & 1; };
    for (const KeySyms& row : s_keySyms) {
        if (row.virtualKey != virtualKey) continue;
        return isDown(XKeysymToKeycode(display, row.left)) || isDown(XKeysymToKeycode(display, row.right));
    }
    for (const PlatKeyRow& row : s_keys)  // by its place: another alphabet has no such letter
        if (row.virtualKey == virtualKey && !row.isExtended) return isDown(row.scanCode + 8u);
    return false;
}

bool PlatKeyIsToggled(u32 virtualKey) {
    const std::lock_guard lock(s_displayLock);
    Display* display = GetDisplay();
    XkbStateRec state;
    if (!display || XkbGetState(display, XkbUseCoreKbd, &state)) return false;
    return virtualKey == 0x14 && state.locked_mods & LockMask;
}

// What it types in the layout that is on now: SDL doesn't hear when the user goes on to his next one.
static KeySym GetSymbol(Display* display, u32 scanCode, u32 modifiers /* of SDL */) {
    XkbStateRec state;
    if (!display || XkbGetState(display, XkbUseCoreKbd, &state)) return NoSymbol;
    u32 held = 0, unused;
    if (modifiers & KMOD_SHIFT) held |= ShiftMask;
    if (modifiers & KMOD_CAPS) held |= LockMask;
    if (modifiers & PLAT_ALT_GR) held |= XkbKeysymToModifiers(display, XK_ISO_Level3_Shift);
    KeySym key = NoSymbol;
    XkbLookupKeySym(display, static_cast<KeyCode>(scanCode + 8), XkbBuildCoreState(held, state.group), &unused, &key);
    return key;
}

// A key that only puts an accent on the next letter is called by the accent. 0 for what is no Latin letter or sign.
static char16_t GetLatin(KeySym key) {
    constexpr std::u16string_view ACCENTS = u"`´^~¯˘˙¨°˝ˇ¸˛";  // from XK_dead_grave on
    if (key >= XK_dead_grave && key - XK_dead_grave < ACCENTS.size()) return ACCENTS[key - XK_dead_grave];
    return key <= XK_ydiaeresis ? static_cast<char16_t>(key) : u'\0';
}

char16_t PlatKeyGetChar(u32 virtualKey, bool isExtended) {
    static const locale_t s_allAlphabets = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    const std::lock_guard lock(s_displayLock);
    for (const PlatKeyRow& row : s_keys) {
        if (row.virtualKey != virtualKey || row.isExtended != isExtended) continue;
        SDL_Keycode code = SDL_GetKeyFromScancode(row.sdl);  // 0 before there are windows
        const KeySym key = code && !isExtended ? GetSymbol(GetDisplay(), row.scanCode, 0) : NoSymbol;
        if (const char16_t latin = GetLatin(key)) code = latin;
        if (code > 0xFFFF) return 0;  // it types nothing
        const wint_t letter = static_cast<wint_t>(code);
        return static_cast<char16_t>(s_allAlphabets ? towupper_l(letter, s_allAlphabets) : towupper(letter));
    }
    return 0;
}

char16_t PlatKeyGetSign(void* xDisplay, const PlatKeyRow& row, u32 modifiers) {
    if (row.sdl == SDL_SCANCODE_KP_DIVIDE) return u'/';
    const KeySym key = row.isExtended ? NoSymbol : GetSymbol(static_cast<Display*>(xDisplay), row.scanCode, modifiers);
    return key == XK_dead_diaeresis ? u'"' : GetLatin(key);  // it waits for a letter, and with a space it types that
}

// ---- Gamepads ----

namespace {

SDL_GameController* s_pads[PLAT_GAMEPADS] = {};

void OpenPads() {
    if (SDL_WasInit(SDL_INIT_GAMECONTROLLER)) return;
    SDL_InitSubSystem(SDL_INIT_GAMECONTROLLER);  // it reports the pads that are there already, too
}

}  // namespace

void PlatGamepadOnEvent(const SDL_Event& event) {
    if (event.type == SDL_CONTROLLERDEVICEADDED) {
        for (SDL_GameController*& pad : s_pads) {
            if (pad) continue;
            pad = SDL_GameControllerOpen(event.cdevice.which);
            return;
        }
        return;
    }
    for (SDL_GameController*& pad : s_pads) {
        if (!pad || SDL_JoystickInstanceID(SDL_GameControllerGetJoystick(pad)) != event.cdevice.which) continue;
        SDL_GameControllerClose(std::exchange(pad, nullptr));
    }
}

void PlatGamepadsClose() {
    for (SDL_GameController*& pad : s_pads)
        if (pad) SDL_GameControllerClose(std::exchange(pad, nullptr));
    if (SDL_WasInit(SDL_INIT_GAMECONTROLLER)) SDL_QuitSubSystem(SDL_INIT_GAMECONTROLLER);
}

bool PlatGamepadRead(u32 index, PlatGamepad* out) {
    if (!SDL_WasInit(SDL_INIT_VIDEO)) return false;  // the events that tell of pads come with the windows'
    OpenPads();
    SDL_GameController* pad = s_pads[index];
    if (!pad) return false;
    const auto axis = [&](SDL_GameControllerAxis which) { return SDL_GameControllerGetAxis(pad, which); };
    const auto flipped = [&](SDL_GameControllerAxis which) { return static_cast<i16>(-1 - axis(which)); };
    const auto trigger = [&](SDL_GameControllerAxis which) { return static_cast<u8>(axis(which) >> 7); };
    *out = {axis(SDL_CONTROLLER_AXIS_LEFTX),
            flipped(SDL_CONTROLLER_AXIS_LEFTY),
            axis(SDL_CONTROLLER_AXIS_RIGHTX),
            flipped(SDL_CONTROLLER_AXIS_RIGHTY),
            trigger(SDL_CONTROLLER_AXIS_TRIGGERLEFT),
            trigger(SDL_CONTROLLER_AXIS_TRIGGERRIGHT),
            0};
    static constexpr SDL_GameControllerButton s_buttons[] = {
        // in the order of EPlatPad
        SDL_CONTROLLER_BUTTON_A,
        SDL_CONTROLLER_BUTTON_B,
        SDL_CONTROLLER_BUTTON_X,
        SDL_CONTROLLER_BUTTON_Y,
        SDL_CONTROLLER_BUTTON_START,
        SDL_CONTROLLER_BUTTON_BACK,
        SDL_CONTROLLER_BUTTON_LEFTSHOULDER,
        SDL_CONTROLLER_BUTTON_RIGHTSHOULDER,
        SDL_CONTROLLER_BUTTON_LEFTSTICK,
        SDL_CONTROLLER_BUTTON_RIGHTSTICK,
        SDL_CONTROLLER_BUTTON_DPAD_DOWN,
        SDL_CONTROLLER_BUTTON_DPAD_LEFT,
        SDL_CONTROLLER_BUTTON_DPAD_UP,
        SDL_CONTROLLER_BUTTON_DPAD_RIGHT,
    };
    for (u32 i = 0; i < arrsize(s_buttons); ++i)
        if (SDL_GameControllerGetButton(pad, s_buttons[i])) out->buttons |= 1u << i;
    return true;
}
