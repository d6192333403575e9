#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "Base/Types.h"

// The small part of XML that the program and the account portal speak: one element, whose children have attributes and
// nothing else. Texts are UTF-8.
//
//   <Login name="anna@example.org" password="..."/>
//   <Login result="0"><Account name="anna@example.org" ticket="..."/></Login>
//
// The realm of this machine is asked over a connection like all others (Msg/MsgConnect.h): one question with a 0 behind
// it, one answer, and the end.

struct XmlElement {
    std::string name;
    std::vector<std::pair<std::string, std::string>> attributes;

    std::string_view Get(std::string_view attribute) const;  // empty when it is missing
    u32 GetNumber(std::string_view attribute) const;         // 0 when it is none
};
using XmlDocument = std::vector<XmlElement>;  // the element, then its children

std::string XmlWrite(const XmlDocument& document);
[[nodiscard]] bool XmlRead(std::string_view text, XmlDocument* document);  // false for anything else
