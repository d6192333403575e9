/*
 * Keeps lists of numbers under names and remembers the name of each CNote that is made.
 */
#include "Realm/Notes.h"

// Made at the first call, so notes that are globals of other files can register before main in
// whatever order.
static std::vector<std::u16string>& GetList() {
    static std::vector<std::u16string> s_names;
    return s_names;
}

CNote::CNote(const char16_t* name) : m_name(name) {
    GetList().push_back(m_name);
}

const std::vector<std::u16string>& CNote::GetNames() {
    return GetList();
}

u32 CNote::Get(const Notes& notes, u32 otherwise, std::size_t index) const {
    const auto found = notes.find(m_name);
    return found != notes.end() && index < found->second.size() ? found->second[index] : otherwise;
}

std::vector<u32> CNote::GetAll(const Notes& notes) const {
    const auto found = notes.find(m_name);
    return found == notes.end() ? std::vector<u32>() : found->second;
}

bool CNote::Set(Notes& notes, const std::vector<u32>& numbers) const {
    // A missing name counts as an empty list: forgetting what isn't there answers false.
    if (GetAll(notes) == numbers) return false;
    if (numbers.empty())
        notes.erase(m_name);
    else
        notes[m_name] = numbers;
    return true;
}
