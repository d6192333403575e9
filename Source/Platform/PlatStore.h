#pragma once
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "Base/Types.h"

// What outlives the program outside of its own files: named values in the registry, keys that this user's programs
// share, and secrets in the desktop's keyring.

// ---- Registry ----
// Keys form a tree below two roots and hold texts and numbers. Names ignore ASCII case; '\' separates the
// levels. Each root is one text file, which several programs may change at once. The machine's root can
// only be read. Any thread.
enum EPlatRegRoot : u32 { PLAT_REG_USER, PLAT_REG_MACHINE };

struct PlatRegKey;
PlatRegKey* PlatRegRoot(EPlatRegRoot root);                                       // never closed
[[nodiscard]] PlatRegKey* PlatRegOpen(PlatRegKey* parent, const char16_t* name);  // null when there is none
[[nodiscard]] PlatRegKey* PlatRegCreate(PlatRegKey* parent,
                                        const char16_t* name);  // opens one that exists; null: can't write
void PlatRegClose(PlatRegKey* key);
[[nodiscard]] u32 PlatRegDelete(PlatRegKey* parent, const char16_t* name);  // a PlatBase.h error; refuses with sub-keys
std::vector<std::u16string> PlatRegList(PlatRegKey* key);                   // names of the sub-keys

// A value of the other type reads as missing.
std::optional<std::u16string> PlatRegReadText(PlatRegKey* key, const char16_t* value);
std::optional<u32> PlatRegReadNumber(PlatRegKey* key, const char16_t* value);
[[nodiscard]] bool PlatRegWriteText(PlatRegKey* key, const char16_t* value, const char16_t* text);
[[nodiscard]] bool PlatRegWriteNumber(PlatRegKey* key, const char16_t* value, u32 number);
[[nodiscard]] bool PlatRegDeleteValue(PlatRegKey* key, const char16_t* value);

void PlatRegSetFolder(const char16_t* folder);  // for tests: both roots in this folder; null: where they belong

// ---- Shared keys ----
// Random bytes that all programs of this user find under the name, and programs of others don't. The first who wants to
// create them does. False when there are none, or others could have read them.
[[nodiscard]] bool PlatUserKeyGet(const char* name, std::span<u8, 32> key, bool create);

// ---- Keyring ----
// One secret for each target. Without a keyring reading finds none and writing fails. May take 30 seconds,
// because the user can be asked to unlock it. A secret is never written to a file or a log.
using PlatSecretProc = void (*)(void* argument, const char16_t* user, const void* secret, u32 bytes);
struct PlatKeyring {
    bool (*read)(const char16_t* target, PlatSecretProc found, void* argument);  // wipes the secret after the call
    bool (*write)(const char16_t* target, const char16_t* user, const void* secret, u32 bytes);
    bool (*erase)(const char16_t* target);
    void (*cancel)() = [] {};  // the call that is running on another thread, which fails
};
const PlatKeyring& PlatKeyringGet();
void PlatKeyringSet(const PlatKeyring* keyring);  // for tests; null: the desktop's
