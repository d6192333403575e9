#pragma once
#include "Base/Array.h"
#include "Base/Str.h"
#include "Platform/PlatStore.h"

// The registry, the stored login, the clipboard, and what else the system keeps for the program.

// ---- Registry ----
// A null key stands for one that is missing: reads find nothing, writes fail, and deletes have nothing to do.
// The roots are PlatRegRoot(PLAT_REG_USER) and PlatRegRoot(PLAT_REG_MACHINE), which can only be read.
using OsRegKey = PlatRegKey*;

OsRegKey OsRegOpenKey(OsRegKey parent, const char16_t* keyName);    // null when it's missing
OsRegKey OsRegCreateKey(OsRegKey parent, const char16_t* keyName);  // also opens one that exists
void OsRegCloseKey(OsRegKey key);
u32 OsRegDeleteKey(OsRegKey parent, const char16_t* keyName);  // 0, or the system's error: it has sub-keys, ...
bool OsRegDeleteValue(OsRegKey key, const char16_t* value);
void OsRegReadString(OsRegKey key, const char16_t* value, u32 chars, char16_t* string);  // empty when it's missing
bool OsRegReadDword(OsRegKey key, const char16_t* value, u32* result);                   // 0 when it's missing
[[nodiscard]] bool OsRegWriteString(OsRegKey key, const char16_t* value, const char16_t* string);
[[nodiscard]] bool OsRegWriteDword(OsRegKey key, const char16_t* value, u32 number);
// The value of "Software\<program>", the machine's before the user's.
void OsRegReadProgramString(const char16_t* programName, const char16_t* valueName, char16_t* dest, u32 chars);

// ---- The stored login ----
// One for the product, in the desktop's keyring, which may ask the user and take 30 seconds.
struct OsCredential {
    const char16_t* userName;
    const char16_t* secret;
};
// The callback gets null when there is none; what it gets is wiped when it returns.
using OsCredProc = void (*)(const OsCredential* credential, void* userData);
void OsCredRead(OsCredProc callback, void* userData);
// The callback gets the result when there is one.
using OsCredResult = void (*)(bool result, void* userData);
bool OsCredWrite(const char16_t* userName, const char16_t* secret, OsCredResult callback, void* userData);
bool OsCredDelete(OsCredResult callback, void* userData);

void OsSecureZero(void* buffer, u32 bytes);  // for passwords and tokens: the compiler can't leave it out

// ---- Clipboard ----
const char16_t* OsClipboardGetText(u32 maxChars, TArray<char16_t>* text);  // text is empty before; answers its data
void OsClipboardSetText(const char16_t* text);

bool OsCreateGuid(Guid* guid);  // random; all zero when that fails
