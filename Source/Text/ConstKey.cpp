/*
 * Gives the default command for each key and the texts that name keys and commands. One number
 * space serves both: codes below KEYS are keys, those from CONST_KEY_FIRST on are commands, and
 * the bindings table maps the first kind to either. Texts are found by adding the code's offset to
 * the start of a block of string ids, so the order of the commands must match the order of their
 * texts.
 */
#include "Text/ConstKey.h"

#include <array>

#include "Event/OsInput.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"

static_assert(CONST_KEY_TERM <= CONST_KEY_CYCLE_TARGETS, "two commands have the same number");
// Names run up to CONST_KEY_END but descriptions only up to CONST_KEY_TERM, so the two blocks
// differ in length. Each must end before the next block starts, or a command would show another's
// text.
static_assert(TEXT_COMMANDS + CONST_KEY_END - CONST_KEY_FIRST <= TEXT_COMMAND_DESCRIPTIONS &&
                  TEXT_COMMAND_DESCRIPTIONS + CONST_KEY_TERM - CONST_KEY_FIRST <= TEXT_CHAPTERS,
              "no room for the texts of a further command: in TextId.h, move the block behind them");

namespace {

// Starts with each key standing for itself, then overwrites those that have a command. Several
// keys may share a command, as W and the up arrow do, but a key holds one value, so a second
// assignment to it would silently replace the first.
constexpr std::array<u32, KEYS> MakeDefaultBindings() {
    std::array<u32, KEYS> keys{};
    for (u32 key = 0; key < KEYS; ++key)
        keys[key] = key;

    // Moving and looking
    keys['W'] = keys[KEY_UP] = CONST_KEY_FORWARD;
    keys['S'] = keys[KEY_DOWN] = CONST_KEY_BACKWARD;
    keys['A'] = keys[KEY_LEFT] = CONST_KEY_TURN_LEFT;
    keys['D'] = keys[KEY_RIGHT] = CONST_KEY_TURN_RIGHT;
    keys['Q'] = CONST_KEY_STEP_LEFT;
    keys['E'] = CONST_KEY_STEP_RIGHT;
    keys['R'] = CONST_KEY_RUN;
    keys['X'] = CONST_KEY_TURN_AROUND;
    keys['Z'] = CONST_KEY_REVERSE_CAMERA;
    keys[KEY_INSERT] = CONST_KEY_FREE_LOOK;
    keys[KEY_MINUS] = CONST_KEY_ZOOM_OUT;
    keys[KEY_EQUALS] = CONST_KEY_ZOOM_IN;

    // Fighting
    for (u32 i = 0; i < 8; ++i)
        keys['1' + i] = CONST_KEY_SKILL1 + i;
    // The function keys are counted from KEY_F1, so this covers F1 to F4, and KEY_F1 + 5 below is
    // F6.
    for (u32 i = 0; i < 4; ++i)
        keys[KEY_F1 + i] = CONST_KEY_WEAPON_SET1 + i;
    keys[KEY_F1 + 5] = CONST_KEY_PET;
    keys[KEY_F1 + 6] = CONST_KEY_MINIONS;
    keys[KEY_F1 + 7] = CONST_KEY_HERO1_PET;
    keys[KEY_SPACE] = CONST_KEY_INTERACT;
    keys[KEY_TAB] = CONST_KEY_FOE_NEXT;
    keys['C'] = CONST_KEY_FOE_NEAREST;
    keys['V'] = CONST_KEY_ALLY_NEAREST;
    keys[KEY_BACK_QUOTE] = CONST_KEY_ITEM_NEAREST;
    keys['T'] = CONST_KEY_PARTY_CALL;
    keys['Y'] = CONST_KEY_SELF;
    keys[KEY_ALT] = CONST_KEY_SHOW_OTHER_NAMES;
    keys[KEY_CTRL] = CONST_KEY_SHOW_TARGET_NAMES;

    // Chat and windows
    keys[KEY_ENTER] = CONST_KEY_CHAT_LINE;
    keys[KEY_BACKSLASH] = CONST_KEY_CHAT;
    keys[KEY_BACKSPACE] = CONST_KEY_CHAT_REPLY;
    keys[KEY_SLASH] = CONST_KEY_CHAT_COMMAND;
    keys['I'] = CONST_KEY_INVENTORY;
    keys['B'] = CONST_KEY_ALL_BAGS;
    keys['K'] = CONST_KEY_SKILLS;
    keys['P'] = CONST_KEY_PARTY;
    keys['L'] = CONST_KEY_QUEST_LOG;
    keys['M'] = CONST_KEY_WORLD_MAP;
    keys['N'] = CONST_KEY_MAP;
    keys['G'] = CONST_KEY_GUILD;
    keys['F'] = CONST_KEY_FRIENDS;
    keys['O'] = keys[KEY_F1 + 10] = CONST_KEY_OPTIONS;  // at the login a letter is typed
    keys['U'] = CONST_KEY_ATTRIBUTES;
    keys['J'] = CONST_KEY_SCORES;
    keys['H'] = CONST_KEY_HELP;
    keys[KEY_F1 + 9] = CONST_KEY_GAME_MENU;

    keys[KEY_ESCAPE] = CONST_KEY_CLOSE;
    keys[KEY_PRINT_SCREEN] = keys[KEY_F12] = CONST_KEY_SCREENSHOT;  // desktops keep the first for themselves
    keys[KEY_DELETE] = CONST_KEY_DROP_BUNDLE;
    return keys;
}

// Keys that type a character are called by it, which depends on the user's keyboard. Digits stand on their keys
// everywhere, also where it takes Shift to type them.
bool IsCharacterKey(u32 key) {
    static constexpr u32 SIGNS[] = {KEY_QUOTE,     KEY_BACKSLASH,    KEY_COMMA,         KEY_MINUS,
                                    KEY_EQUALS,    KEY_LEFT_BRACKET, KEY_RIGHT_BRACKET, KEY_PERIOD,
                                    KEY_SEMICOLON, KEY_SLASH,        KEY_BACK_QUOTE};
    // Letter keys have the codes of the capital letters, so a range test is enough for them.
    return (key >= 'A' && key <= 'Z') || std::ranges::count(SIGNS, key);
}

constexpr std::array<u32, KEYS> s_defaultBindings = MakeDefaultBindings();

}  // namespace

// The span refers to the constant table itself; bindings that a user can change need a copy.
std::span<const u32, KEYS> ConstKeyGetDefaultBindings() {
    return s_defaultBindings;
}

const char16_t* ConstKeyGetText(u32 code) {
    ASSERT(code < KEYS || (code >= CONST_KEY_FIRST && code < CONST_KEY_END));
    // Commands go first, since what follows treats the code as a key. CONST_KEY_FIRST + 3 gives
    // text TEXT_COMMANDS + 3.
    if (code >= CONST_KEY_FIRST) return TextEncodeId(TEXT_COMMANDS + code - CONST_KEY_FIRST);
    if (IsCharacterKey(code)) {
        const char16_t name[] = {OsKeyGetChar(code), 0};
        // A key that yields no character, a control character or a space would have an invisible
        // name, so it falls through to the fixed key names.
        if (*name > u' ') return TextEncodeIdArgs(TEXT_LITERAL, {{TEXT_STR1, name}});
    }
    return TextEncodeId(TEXT_KEYS + code);
}

const char16_t* ConstKeyGetDescription(u32 code) {
    // The range is narrower than in ConstKeyGetText: keys are refused, and so are commands from
    // CONST_KEY_TERM on.
    ASSERT(code >= CONST_KEY_FIRST && code < CONST_KEY_TERM);
    return TextEncodeId(TEXT_COMMAND_DESCRIPTIONS + code - CONST_KEY_FIRST);
}
