#pragma once
#include <span>
#include <string>
#include <vector>

#include "Game/Account/AcctTemplate.h"

// What becomes of the words of a speaker, which stand behind "<quote>" in a decoded line, before they are shown. They
// stay quoted throughout: whatever he has typed, he can't write markup.

constexpr u32 CHAT_LINK_SENDER = 1;

struct ChatTemplateLink {  // "[name;code]" in his words
    u32 linkId;
    u32 type;
    std::u16string code, name;
};

// Filters them, takes paragraphs out of the party's lines, and makes links of templates. These begin with the
// disclaimer of their type.
std::vector<ChatTemplateLink> GmChatMarkUp(std::u16string* line, u32 commType, u32 filterLevel,
                                           std::span<const std::u16string, ACCOUNT_TEMPLATE_TYPES> disclaimers);
