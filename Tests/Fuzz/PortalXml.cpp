#include "Net/Msg/PortalXml.h"

#include <cstdlib>

// What anybody may send to the account portal, and what a portal may answer.

extern "C" int LLVMFuzzerTestOneInput(const u8* bytes, std::size_t size) {
    XmlDocument document, again;
    if (!XmlRead({reinterpret_cast<const char*>(bytes), size}, &document)) return 0;
    if (!XmlRead(XmlWrite(document), &again) || again.size() != document.size()) std::abort();
    for (std::size_t i = 0; i < document.size(); ++i)
        if (again[i].name != document[i].name || again[i].attributes != document[i].attributes) std::abort();
    return 0;
}
