/*
 * Formats a numbered server's host name into the caller's buffer: prefix "Auth", number 2 and
 * instance 3 give "Auth2.3", then a dot and the base name.
 */
#include "Base/DnsName.h"

#include "Base/Sites.h"
#include "Base/Str.h"

void DnsNameBuild(u32 dnsBase, const char16_t* prefix, u32 number, u32 instance, u32 chars, char16_t* buffer,
                  u32 flags) {
    ASSERT(dnsBase < arrsize(s_dnsBaseNames));
    char16_t suffix[16] = u"";
    if (instance != 1 || flags & DNS_NAME_INSTANCE) StrPrintf(suffix, u".%u", instance);
    StrPrintf(buffer, chars, u"%s%u%s.%S%s", prefix, number, suffix, s_dnsBaseNames[dnsBase],
              flags & DNS_NAME_QUALIFIED ? u"." : u"");
}
