#pragma once
#include "Base/Types.h"

// Addresses of web pages by number, in the language of the interface. They lead to the sites of
// Base/Sites.h.

constexpr u32 URL_ID_NONE = 0;
constexpr u32 URL_ID_WIKI = 20;
constexpr u32 URL_IDS = 52;

void UrlSetLanguage(i32 language);  // an unknown one counts as English
void UrlSetLocalPort(u32 port);     // of this machine's realm, when it has another one than usual
void UrlGet(u32 urlId, u32 chars, char* buffer);
void UrlGetPage(u32 urlId, const char* pageName, u32 chars, char* buffer);  // only wiki pages take a name
void UrlSearch(const char16_t* searchText, u32 chars, char* buffer);        // in the wiki

// Percent-encoding of any 8-bit text. What doesn't fit is left out, never half an escape.
u32 UrlEncodedSize(const char* in);  // room for all of it
void UrlEncode(char* out, const char* in, u32 chars);

// Show an address in the user's browser; false when that fails.
bool UrlOpen(u32 urlId);
bool UrlOpenA(const char* url);
bool UrlOpenW(const char16_t* url);
