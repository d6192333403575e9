#pragma once

// Where this installation's servers and web pages are. Whoever runs a realm puts the own addresses here.

#define SITE_PRODUCT "https://www.halcyra.example"
#define SITE_ACCOUNT "https://account.halcyra.example"
#define SITE_HELP "https://help.halcyra.example"
#define SITE_WIKI "https://wiki.halcyra.example"
#define SITE_LINKS SITE_PRODUCT "/links/"  // forwards the numbered links of Url.cpp to pages that may move

constexpr const char* s_dnsBaseNames[] = {"halcyra.example", "test.halcyra.example"};
