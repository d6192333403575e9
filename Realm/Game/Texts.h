#pragma once
#include <algorithm>

#include "Base/CodedText.h"

// The realm sends no sentences, only the ids of strings in Content/Text, so that everybody reads his own language.

enum ERealmText : u32 {
    TEXT_NOT_IN_THIS_REALM = 60300,
};

class CText {
public:
    CText() = default;
    CText(u32 stringId, TextParams params = {}) { Add(stringId, params); }
    CText& Add(u32 stringId, TextParams params = {}) {
        TextAppendIdArgsToBuffer(m_coded, stringId, params);
        return *this;
    }
    const char16_t* Get() const { return m_coded.IsEmpty() ? u"" : m_coded.Data(); }
    template <std::size_t N>
    void CopyTo(char16_t (&field)[N]) const {
        ASSERT(m_coded.Count() <= N);
        std::ranges::copy(m_coded, field);
    }

private:
    TArray<char16_t> m_coded;
};
