#pragma once
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "Base/Types.h"

// What modules keep with an account or a character: a few numbers under a name. An account's stand in Accounts.txt
// under the same name, so a sample account can begin with them.
//
//   const CNote s_points(u"Points");
//   ...
//   s_points.Set(player.sheet.notes, {5});                      // with the character: that is kept by itself
//   if (s_points.Set(player.account->notes, {5})) realm.accounts.SetChanged();
//   const u32 points = s_points.Get(player.account->notes);

using Notes = std::map<std::u16string, std::vector<u32>>;

class CNote {
public:
    explicit CNote(const char16_t* name);

    u32 Get(const Notes& notes, u32 otherwise = 0, std::size_t index = 0) const;
    std::vector<u32> GetAll(const Notes& notes) const;
    bool Set(Notes& notes, const std::vector<u32>& numbers) const;  // none: it is forgotten. False: it was so before

    static const std::vector<std::u16string>& GetNames();

private:
    std::u16string m_name;
};
