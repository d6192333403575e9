#pragma once

// Where this installation's servers and web pages are. Whoever runs a realm puts the own addresses here.

#define SITE_PRODUCT "https://www.halcyra.example"
#define SITE_ACCOUNT "https://account.halcyra.example"
#define SITE_HELP "https://help.halcyra.example"
#define SITE_WIKI "https://wiki.halcyra.example"
#define SITE_LINKS SITE_PRODUCT "/links/"  // forwards the numbered links of Url.cpp to pages that may move
// Shops that hand out trials, and to which these lead back.
#define SITE_RETAILER_HOME "https://shop.example/"
#define SITE_RETAILER_SEARCH "https://market.example/search?q=Ostrevale"

constexpr const char* s_dnsBaseNames[] = {"halcyra.example", "test.halcyra.example"};

// New versions of the program are signed by whoever makes them, and the program runs only what was. This is the public
// half of that key; without one only a file server on the same machine may offer a program:
//
//   openssl genrsa -out program.key 3072                          keep it secret
//   openssl rsa -in program.key -noout -modulus                   what stands behind "Modulus=" belongs here
//   openssl dgst -sha256 -sign program.key -out Qz.sig Qz         for the file server
#define SITE_PROGRAM_KEY ""
