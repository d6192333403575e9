/*
 * Gathers reports of characters coming online or going offline in one list and posts them to the
 * chat when their time is up. The notify functions go through PersonFindOrAdd, so a friend report
 * and a guild report about one character and direction share an entry, where either fills in its
 * own name. PersonUpdate counts down, posts and removes; unless it is called regularly with the
 * time passed, nothing is posted.
 */
#include "Windows/Friend/Person.h"

#include <string>
#include <vector>

#include "Base/Str.h"
#include "Game/Char/CharCli.h"
#include "Game/Chat/CommCli.h"
#include "Game/Party/PartyCli.h"
#include "Text/TextApi.h"

namespace {

struct Notification {
    bool isOnline;
    std::u16string characterName;
    std::u16string friendName = {};
    std::u16string guildMemberName = {};
    f32 secondsUntilDispatch = 2;
};
std::vector<Notification> s_pending;  // the oldest first

// The reference may dangle after the next emplace_back, so callers assign through it at once and
// do not keep it. A found entry keeps its running countdown. Going offline and coming back within
// the delay leaves two entries.
Notification& PersonFindOrAdd(bool isOnline, const char16_t* characterName) {
    for (Notification& pending : s_pending)
        if (pending.isOnline == isOnline && !StrCmpI(pending.characterName.c_str(), characterName)) return pending;
    return s_pending.emplace_back(Notification{isOnline, characterName});
}

bool IsInOwnParty(const Notification& news) {  // which says itself who is gone and who is back
    return PartyCliFindPlayer(0, CharCliPlayerFindByName(news.characterName.c_str()));
}

// The character, and behind it those of its other names that tell something new.
const char16_t* GetNames(const Notification& news) {
    constexpr u32 TEXT_CHARACTER = 70167, TEXT_FRIEND = 70168, TEXT_BOTH = 70169, TEXT_MEMBER = 70170;
    const char16_t *const character = news.characterName.c_str(), *const asFriend = news.friendName.c_str(),
                          *const asMember = news.guildMemberName.c_str();
    // An empty name or one already known is left out: character Rook with friend name Rook and
    // member name Wren gives TEXT_MEMBER.
    const auto isOther = [](const char16_t* name, const char16_t* known) { return *name && StrCmpI(name, known); };
    if (isOther(asFriend, character)) {
        return TextEncodeIdArgs(isOther(asMember, asFriend) ? TEXT_BOTH : TEXT_FRIEND,
                                {{TEXT_STR1, character}, {TEXT_STR2, asFriend}, {TEXT_STR3, asMember}});
    }
    return TextEncodeIdArgs(isOther(asMember, character) ? TEXT_MEMBER : TEXT_CHARACTER,
                            {{TEXT_STR1, character}, {TEXT_STR2, asMember}});
}

}  // namespace

void PersonNotifyFriendOnline(const char16_t* friendName, const char16_t* characterName) {
    PersonFindOrAdd(true, characterName).friendName = friendName;
}
void PersonNotifyFriendOffline(const char16_t* friendName, const char16_t* characterName) {
    PersonFindOrAdd(false, characterName).friendName = friendName;
}
void PersonNotifyGuildMemberOnline(const char16_t* guildMemberName, const char16_t* characterName) {
    PersonFindOrAdd(true, characterName).guildMemberName = guildMemberName;
}
void PersonNotifyGuildMemberOffline(const char16_t* guildMemberName, const char16_t* characterName) {
    PersonFindOrAdd(false, characterName).guildMemberName = guildMemberName;
}

void PersonUpdate(f32 elapsedSeconds) {
    constexpr u32 TEXT_ONLINE = 70171, TEXT_OFFLINE = 70172;
    for (Notification& news : s_pending) {
        news.secondsUntilDispatch -= elapsedSeconds;
        // Zero counts as due, so updates of 0.5 seconds post on the fourth. A due entry that is
        // skipped here is still removed below.
        if (news.secondsUntilDispatch > 0 || news.characterName.empty() || IsInOwnParty(news)) continue;
        CommCliPostCodedText(
            COMM_SYSTEM, TextEncodeIdArgs(news.isOnline ? TEXT_ONLINE : TEXT_OFFLINE, {{TEXT_CODED1, GetNames(news)}}));
    }
    std::erase_if(s_pending, [](const Notification& news) { return news.secondsUntilDispatch <= 0; });
}

void PersonClear() {
    s_pending.clear();
}
