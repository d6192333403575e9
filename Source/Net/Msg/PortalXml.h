#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "Base/Curve.h"
#include "Net/Msg/MsgCipher.h"

// The small part of XML that the program and the account portal speak: one element, whose children have attributes and
// nothing else. Texts are UTF-8.
//
//   <Login name="anna@example.org" password="..."/>
//   <Login result="0"><Account name="anna@example.org" ticket="..."/></Login>

struct XmlElement {
    std::string name;
    std::vector<std::pair<std::string, std::string>> attributes;

    std::string_view Get(std::string_view attribute) const;  // empty when it is missing
    u32 GetNumber(std::string_view attribute) const;         // 0 when it is none
};
using XmlDocument = std::vector<XmlElement>;  // the element, then its children

std::string XmlWrite(const XmlDocument& document);
[[nodiscard]] bool XmlRead(std::string_view text, XmlDocument* document);  // false for anything else

// Between client and realm of one machine there is no https. So a question begins with the public half of a key that
// the client has made for it, and an answer with random bytes of the realm: nothing is sealed twice alike, even when
// somebody repeats a question that he has heard. Both go on in a cipher that only these two can use. Each side gives
// its own secret and what the other side has told; `seed` is 0 for the question.
using PortalSeed = CurveKey;
[[nodiscard]] bool PortalStartCipher(CMsgCipher* cipher, const CurveKey& secret, const CurveKey& otherKey,
                                     const PortalSeed& seed, bool isServer);
