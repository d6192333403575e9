/*
 * Drives the key commands from one table, s_commands. GmViewRegisterKeys registers the commands of
 * its rows for the view, and the handlers for press and release find the row again through
 * FindCommand and call its function. One row can cover several consecutive commands; its function
 * then tells them apart by the index in KeyPress.
 */
#include <algorithm>

#include "Game/Cinematic/CinematicCli.h"
#include "Game/Mission/MsCli.h"
#include "Text/ConstKey.h"
#include "Ui/Game/GmViewInternal.h"

// What the key commands do. A row of the table registers its commands and answers them.

namespace {

struct KeyPress {
    FrameId view;
    u32 index;  // among the commands of its row
    bool isShift;
};

// PLAYERS leaves out observers.
enum EWho : u32 { EVERYBODY, PLAYERS };

struct KeyCommand {
    u32 first;
    EWho who;
    void (*press)(const KeyPress& key);
    // The row answers the commands from first to first + count - 1.
    u32 count = 1;
    void (*release)() = nullptr;
};

// ---- Windows ----

template <u32 dialog>
void Toggle(const KeyPress& key) {
    // The dialog is a template argument because a row holds a plain function pointer, which can't
    // carry a value of its own.
    GmViewShowDialogOrMenu(key.view, dialog);
}

// ---- The chat ----

// ---- Skills ----

// ---- Items ----

constexpr KeyCommand s_commands[] = {
    // Windows
    {CONST_KEY_CLOSE_ALL, EVERYBODY, [](const KeyPress& key) { DialogCloseAll(key.view, false); }},
    {CONST_KEY_ATTRIBUTES, PLAYERS, Toggle<DLG_ATTRIBUTES>},
    {CONST_KEY_INVENTORY, PLAYERS, Toggle<DLG_INVENTORY>},
    {CONST_KEY_GAMEPAD_INVENTORY, EVERYBODY, Toggle<DLG_INVENTORY>},
    {CONST_KEY_ALL_BAGS, PLAYERS, Toggle<DLG_INV_AGGREGATE>},
    {CONST_KEY_QUEST_LOG, PLAYERS, Toggle<DLG_QUEST>},
    {CONST_KEY_SKILLS, PLAYERS, Toggle<DLG_DECK_BUILDER>},
    {CONST_KEY_MAP, EVERYBODY, Toggle<DLG_MAP_WINDOW>},
    {CONST_KEY_FRIENDS, EVERYBODY, Toggle<DLG_FRIENDS>},
    {CONST_KEY_GUILD, EVERYBODY, Toggle<DLG_GUILD>},
    {CONST_KEY_SCORES, EVERYBODY, Toggle<DLG_SCORE_CHART>},
    {CONST_KEY_HELP, EVERYBODY, Toggle<DLG_HELP_GUIDE>},
    {CONST_KEY_MINIONS, PLAYERS, Toggle<DLG_PARTY_MINIONS>},

    // The chat

    // Skills

    // Items
};

const KeyCommand* FindCommand(u32 command) {
    // One unsigned comparison checks both ends: a command below first wraps round to a huge number
    // and fails. With first 10 and count 3, command 12 gives 2 and fits, while 9 gives 0xFFFFFFFF.
    const auto row =
        std::ranges::find_if(s_commands, [command](const KeyCommand& row) { return command - row.first < row.count; });
    return row == std::end(s_commands) ? nullptr : row;
}

}  // namespace

void GmViewRegisterKeys(FrameId view) {
    for (const KeyCommand& row : s_commands) {
        // The check is made here and not again at the press, so it counts who is observing at the
        // time of registration.
        if (row.who == PLAYERS && MissionCliIsObserver()) continue;
        for (u32 i = 0; i < row.count; ++i)
            FrameRegisterKey(view, row.first + i, FRAME_KEY_ANY_MODIFIERS);
    }
}

void GmViewOnKeyCommand(FrameId view, const FrameMsgKey& key) {
    // A cinematic blocks presses but not releases, so a command that was held when it began can
    // still end.
    if (CinematicCliIsRunning()) return;
    if (const KeyCommand* row = FindCommand(key.key))
        row->press({view, key.key - row->first, (key.modifiers & FRAME_MODIFIER_SHIFT) != 0});
}

void GmViewOnKeyRelease(FrameId, const FrameMsgKey& key) {
    // Most commands have nothing to do on release, and their rows keep the null pointer.
    if (const KeyCommand* row = FindCommand(key.key); row && row->release) row->release();
}
