/*
 * Wraps the platform's registry, keyring, clipboard and random source. Opening or creating a key
 * needs a parent, but the other registry calls accept a null key, so the result of a failed open
 * can go straight into a read and a close. The login calls share one entry under the product's
 * name and run their callback before they return.
 */
#include "Base/OsStore.h"

#include <vector>

#include "Base/Path.h"
#include "Base/Prop.h"
#include "Platform/PlatBase.h"
#include "Platform/PlatClipboard.h"
#include "Platform/PlatSystem.h"

OsRegKey OsRegOpenKey(OsRegKey key, const char16_t* keyName) {
    ASSERT(key);
    ASSERT(keyName);
    return PlatRegOpen(key, keyName);
}

OsRegKey OsRegCreateKey(OsRegKey key, const char16_t* keyName) {
    ASSERT(key);
    ASSERT(keyName);
    return PlatRegCreate(key, keyName);
}

void OsRegCloseKey(OsRegKey key) {
    if (key) PlatRegClose(key);
}

u32 OsRegDeleteKey(OsRegKey parent, const char16_t* keyName) {
    ASSERT(keyName);
    // Without a parent there is nothing to delete, which counts as success, as it does in
    // OsRegDeleteValue.
    return parent ? PlatRegDelete(parent, keyName) : u32{PLAT_ERROR_NONE};
}

bool OsRegDeleteValue(OsRegKey key, const char16_t* value) {
    ASSERT(value);
    return !key || PlatRegDeleteValue(key, value);
}

void OsRegReadString(OsRegKey key, const char16_t* value, u32 chars, char16_t* string) {
    ASSERT(value);
    ASSERT(chars);
    ASSERT(string);
    const std::optional<std::u16string> text = key ? PlatRegReadText(key, value) : std::nullopt;
    StrCopy(string, text ? text->c_str() : u"", chars);
}

bool OsRegReadDword(OsRegKey key, const char16_t* value, u32* result) {
    ASSERT(value);
    ASSERT(result);
    if (!key) return false;
    const std::optional<u32> number = PlatRegReadNumber(key, value);
    *result = number.value_or(0);
    return number.has_value();
}

bool OsRegWriteString(OsRegKey key, const char16_t* value, const char16_t* string) {
    ASSERT(value);
    ASSERT(string);
    return key && PlatRegWriteText(key, value, string);
}

bool OsRegWriteDword(OsRegKey key, const char16_t* value, u32 number) {
    ASSERT(value);
    return key && PlatRegWriteNumber(key, value, number);
}

void OsRegReadProgramString(const char16_t* programName, const char16_t* valueName, char16_t* dest, u32 chars) {
    ASSERT(programName);
    ASSERT(valueName);
    ASSERT(dest);
    ASSERT(chars);
    char16_t keyName[PATH_CHARS];
    PathJoin(keyName, u"Software", programName, PATH_CHARS);
    OsRegKey key = OsRegOpenKey(PlatRegRoot(PLAT_REG_MACHINE), keyName);
    // The user's key is tried only when the machine's key is missing. If the machine's key exists
    // without this value, the result is empty, whatever the user's key holds.
    if (!key) key = OsRegOpenKey(PlatRegRoot(PLAT_REG_USER), keyName);
    OsRegReadString(key, valueName, chars, dest);
    OsRegCloseKey(key);
}

void OsCredRead(OsCredProc callback, void* userData) {
    struct Reader {
        OsCredProc callback;
        void* userData;
        bool isFound;
    };
    // Lives on the stack and is handed to the keyring by address, which works because the read is
    // over before this function goes on.
    Reader reader = {callback, userData, false};
    const auto found = [](void* argument, const char16_t* user, const void* secret, u32 bytes) {
        Reader& reader = *static_cast<Reader*>(argument);
        // A secret that is empty or has an odd number of bytes can't be UTF-16 text. It is passed
        // over, and the caller then hears that there is none.
        if (!bytes || bytes % 2 || !reader.callback) return;
        // The extra element stays zero and ends the string, because OsCredWrite stores the secret
        // without its terminator.
        std::vector<char16_t> text(bytes / 2 + 1);
        std::memcpy(text.data(), secret, bytes);
        const OsCredential credential = {user, text.data()};
        reader.isFound = true;
        reader.callback(&credential, reader.userData);
        // Both pointers in the credential are good only during the callback; one that needs the
        // secret later has to copy it, and wipe its copy.
        OsSecureZero(text.data(), bytes);
    };
    PlatKeyringGet().read(ProductGetName(), found, &reader);
    if (callback && !reader.isFound) callback(nullptr, userData);
}

bool OsCredWrite(const char16_t* userName, const char16_t* secret, OsCredResult callback, void* userData) {
    const bool result = PlatKeyringGet().write(ProductGetName(), userName, secret, StrLen(secret) * 2);
    if (callback) callback(result, userData);
    return result;
}

bool OsCredDelete(OsCredResult callback, void* userData) {
    const bool result = PlatKeyringGet().erase(ProductGetName());
    if (callback) callback(result, userData);
    return result;
}

void OsSecureZero(void* buffer, u32 bytes) {
    // Writes through a volatile pointer count as visible effects, so they stay even when the
    // buffer is never read again.
    volatile u8* const data = static_cast<volatile u8*>(buffer);
    for (u32 i = 0; i < bytes; ++i)
        data[i] = 0;
}

const char16_t* OsClipboardGetText(u32 maxChars, TArray<char16_t>* text) {
    ASSERT(maxChars);
    ASSERT(text);
    ASSERT(!text->Count());
    const std::u16string found = PlatClipboardGet();
    // One place is kept for the terminator: with maxChars 10, at most 9 characters are taken.
    // Since the zero is added even to an empty clipboard, the answer is always a terminated
    // string.
    text->Append(found.c_str(), std::min(maxChars - 1, static_cast<u32>(found.size())));
    text->Add(0);
    return text->Data();
}

void OsClipboardSetText(const char16_t* text) {
    ASSERT(text);
    PlatClipboardSet(text);
}

bool OsCreateGuid(Guid* guid) {
    *guid = {};
    u8 bytes[sizeof *guid];
    if (!PlatRandomBytes(bytes)) return false;
    std::memcpy(guid, bytes, sizeof bytes);
    // Sets the version digit to 4 and keeps the other twelve bits: 0xABCD becomes 0x4BCD. The next
    // line sets the top two bits to the standard variant, so 0xFF becomes 0xBF.
    guid->data3 = static_cast<u16>((guid->data3 & 0x0FFF) | 0x4000);  // a random one, as others read it
    guid->data4[0] = static_cast<u8>((guid->data4[0] & 0x3F) | 0x80);
    return true;
}
