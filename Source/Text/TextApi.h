#pragma once
#include "Base/CodedText.h"

// Texts of the game. Everything that a player reads is a string of a string file, known by its id. Callers put a
// coded text together (Base/CodedText.h says what that is) and hand it to the interface, which decodes it here in
// the player's language:
//
//   FrameSetTitle(frameId, TextEncodeIdArgs(1635, {{TEXT_NUM1, count}, {TEXT_CODED1, TextEncodeId(unit)}}));
//
// The start of the interface leads its texts here: FrameSetTextDecoder({TextDecode, TextDecodeCancel}). Only the
// interface's thread calls, except TextSetSecureStrings.

// ---- Coded texts ----
// Valid until TextReleaseTempBuffers at the end of the frame.
const char16_t* TextEncodeId(u32 stringId);
const char16_t* TextEncodeIdArgs(u32 stringId, TextParams params);
const char16_t* TextEncodeCodedArgs(const char16_t* codedTemplate, TextParams params);  // its first string, filled anew
const char16_t* TextConcatId(const char16_t* existing, u32 stringId);  // nothing stands between the two
const char16_t* TextConcatIdArgs(const char16_t* existing, u32 stringId, TextParams params);
const char16_t* TextConcatCoded(const char16_t* existing, const char16_t* codedText);
void TextReleaseTempBuffers();

// ---- Plain texts ----
// Calls back once with the text in the language of this moment, as soon as its string files are there: perhaps
// before it returns, else from TextUpdate. The text is valid during the call. Both functions may be called from it.
using TextResultFunc = void (*)(void* argument, const char16_t* text);
void TextDecode(const char16_t* codedText, TextResultFunc resultFunc, void* argument);
void TextDecodeCancel(TextResultFunc resultFunc, void* argument);
void TextUpdate(u32 elapsedMs);  // once a frame
bool TextExists(u32 stringId);   // false also while its string file isn't there yet

// ---- Languages and their string files ----
void TextSetLanguage(u32 language);  // ELanguage; what is shown must be decoded again
u32 TextGetLanguage();
void TextSetSex(u32 sex);  // 0 or 1, for texts that speak to the player and name no other sex

// `download` is asked for each missing file, once. Without it, missing texts are answered at once.
using TextDownloadFunc = void (*)(u32 fileId);
void TextCacheConfigure(TextDownloadFunc download, u32 stringsPerFile);
void TextCacheSetLanguageFiles(u32 language, std::span<const u32> fileIds);

// For the whole program: the number of strings, and a bit for each that may only come from an enciphered file.
void TextSetSecureStrings(u32 strCount, const u32* secureBits);
