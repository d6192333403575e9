#pragma once

// Where this installation's servers and web pages are. Whoever runs a realm puts the own addresses here.

// The realm of this machine, which answers with Content/World/Guide.html, at its usual port.
#define SITE_LOCAL_REALM "http://127.0.0.1:6112"
#define SITE_PRODUCT SITE_LOCAL_REALM
#define SITE_ACCOUNT SITE_PRODUCT "/#account"  // the part of that page which says what to do about a password
#define SITE_HELP SITE_PRODUCT
#define SITE_WIKI SITE_PRODUCT
#define SITE_LINKS SITE_PRODUCT "/links/"  // forwards the numbered links of Url.cpp to pages that may move
// Shops that hand out trials, and to which these lead back.
#define SITE_RETAILER_HOME "https://shop.example/"
#define SITE_RETAILER_SEARCH "https://market.example/search?q=Ostrevale"

constexpr const char* s_dnsBaseNames[] = {"halcyra.example", "test.halcyra.example"};

// New versions of the program are signed, together with their build number, by whoever makes them, and the program runs
// only what was. This is the public half of that key; without one only the player's own realm may offer a program:
//
//   openssl genrsa -out program.key 3072                          keep it secret
//   openssl rsa -in program.key -noout -modulus                   what stands behind "Modulus=" belongs here
//   { openssl dgst -sha256 -binary Qz; echo 37958; } |
//       openssl dgst -sha256 -sign program.key -out Qz.sig        for the file server, with the build number
#define SITE_PROGRAM_KEY ""

// The program talks to no server that hasn't the secret half of this key. Without one only the realm of this machine
// can be played on:
//
//   openssl genpkey -algorithm x25519 -out server.key                             keep it secret
//   openssl pkey -in server.key -outform DER | tail -c 32                         for the servers
//   openssl pkey -in server.key -pubout -outform DER | tail -c 32 | xxd -p -c 32  belongs here
#define SITE_SERVER_KEY ""
