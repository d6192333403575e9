#include "Realm/Game/Section.h"

#include <algorithm>

#include "Base/Log.h"
#include "Base/Math.h"
#include "Base/Str.h"
#include "Realm/Game/World.h"

const char16_t* CSection::Text(Key key, u32 index) const {
    return ProfileGetString(m_profile, name.c_str(), key, u"", index);
}
u32 CSection::Number(Key key, u32 otherwise, u32 index) const {
    return ProfileGetUnsigned(m_profile, name.c_str(), key, otherwise, index);
}
f32 CSection::Real(Key key, f32 otherwise, u32 index) const {
    return ProfileGetFloat(m_profile, name.c_str(), key, otherwise, index);
}
f32 CSection::Angle(Key key, u32 index) const {
    return Real(key, 0, index) * MATH_PI / 180;
}

u32 CSection::Choice(Key key, std::initializer_list<std::u16string_view> words) const {
    const auto found = std::ranges::find(words, Text(key));
    if (found == words.end()) Complain(Text(key));
    return found == words.end() ? 0 : static_cast<u32>(found - words.begin());
}

template <class Row>
const Row* CSection::Check(const Row* row, const char16_t* word) const {
    if (!row && *word) Complain(word);
    return row;
}

const Book* CSection::GetBook(Key key) const {
    return Check(m_world.FindBook(Text(key)), Text(key));
}
const ItemKind* CSection::Item(Key key) const {
    return Check(m_world.FindItem(Text(key)), Text(key));
}
const Person* CSection::Somebody(Key key, u32 index) const {
    return Check(m_world.FindPerson(Text(key, index)), Text(key, index));
}

Stack CSection::GetStack(Key key, u32 index) const {
    const std::u16string text = Text(key, index);
    const std::size_t times = text.find(u" x ");
    return {Check(m_world.FindItem(text.substr(0, times)), text.c_str()),
            times == text.npos ? 1 : StrToUnsigned(&text[times + 3], nullptr, 10)};
}
std::vector<Stack> CSection::Stacks(Key key) const {
    std::vector<Stack> stacks;
    for (u32 i = 0; *Text(key, i); ++i)
        stacks.push_back(GetStack(key, i));
    return stacks;
}

void CSection::Complain(const char16_t* word) const {
    LogMsg(LOG_ERROR, "The world's [%s] can't have '%s'", name.c_str(), word);
    m_world.hasFaults = true;
}
