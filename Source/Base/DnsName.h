#pragma once
#include "Base/Types.h"

// Host names of numbered servers, such as Auth2.<base domain>.

enum EDnsName : u32 {
    DNS_NAME_QUALIFIED = 1,  // with a dot at the end, so that no domain is searched
    DNS_NAME_INSTANCE = 2,   // with the instance even when it is 1
};
void DnsNameBuild(u32 dnsBase, const char16_t* prefix, u32 number, u32 instance, u32 chars, char16_t* buffer,
                  u32 flags);
