#pragma once
#include <algorithm>

#include "Base/CodedText.h"

// The realm sends no sentences, only the ids of strings in Content/Text, so that everybody reads his own language.

enum ERealmText : u32 {
    TEXT_NOT_ONLINE = 499,
    TEXT_NO_SUCH_PLAYER = 501,
    TEXT_PARTY_FULL = 1918,
    TEXT_ONLY_LEADER = 1920,
    TEXT_CHEST = 60389,
    TEXT_CHEST_OPENED = 62271,
    TEXT_PET_OF = 62270,

    TEXT_TITLE_TIERS = 60630,   // + tier, 9 from 1 on
    TEXT_TITLE_POINTS = 60640,  // + title, 3
    TEXT_TITLE_NEXT = 60643,    // the same

    TEXT_NOT_IN_THIS_REALM = 60300,
    TEXT_NOT_NOW = 60301,
    TEXT_BAD_TARGET = 60302,
    TEXT_NO_TARGET = 62366,
    TEXT_NO_WAY = 60303,
    TEXT_TOO_FAR = 60304,
    TEXT_NOT_IN_OUTPOSTS = 60305,
    TEXT_ONLY_IN_OUTPOSTS = 60306,
    TEXT_NOT_WHILE_WATCHING = 62410,
    TEXT_NOT_SAVED = 60367,
    TEXT_GAME_OVER = 60372,
    TEXT_PARTY_OF = 60373,
    TEXT_COUNTED = 60377,

    // Skills and attributes
    TEXT_RECHARGING = 60307,
    TEXT_NO_ENERGY = 60308,
    TEXT_NO_ADRENALINE = 60309,
    TEXT_WRONG_WEAPON = 60310,
    TEXT_SKILL_UNKNOWN = 60311,
    TEXT_CANNOT_LEARN = 60312,
    TEXT_NO_SKILL_POINTS = 60313,
    TEXT_NO_POINTS = 60314,
    TEXT_LEVEL_GAINED = 60315,

    // Items
    TEXT_NOT_YOURS = 60316,
    TEXT_DOES_NOT_FIT = 60317,
    TEXT_BAGS_FULL = 60318,
    TEXT_BAG_NOT_EMPTY = 60319,
    TEXT_CANNOT_WEAR = 60320,
    TEXT_OWN_ARMOR = 62342,  // of heroes
    TEXT_CANNOT_USE = 60321,
    TEXT_BOUND = 60322,
    TEXT_RESERVED = 60323,
    TEXT_NO_GOLD = 60324,
    TEXT_TOO_MUCH_GOLD = 60325,
    TEXT_CHEST_EMPTY = 60326,
    TEXT_PICKED_UP = 60327,
    TEXT_RECEIVED = 60328,
    TEXT_UPGRADED = 60374,
    TEXT_BROKEN = 60375,

    // Deals
    TEXT_NOT_OFFERED = 60329,
    TEXT_NOT_WANTED = 60330,
    TEXT_WRONG_PRICE = 60331,
    TEXT_NO_MATERIALS = 60332,

    // Talk and quests
    TEXT_CHOICE_SERVICE = 60333,
    TEXT_CHOICE_TRAVEL = 60334,
    TEXT_CHOICE_HIRE = 60335,
    TEXT_CHOICE_ACCEPT = 60336,
    TEXT_CHOICE_DECLINE = 60337,
    TEXT_CHOICE_MORE = 62367,
    TEXT_NO_SUCH_QUEST = 60338,
    TEXT_QUEST_UPDATED = 60339,
    TEXT_QUEST_FINISHED = 60376,
    TEXT_STEP = 60340,
    TEXT_STEP_DONE = 60341,
    TEXT_REWARD = 60342,
    TEXT_REWARD_ITEM = 60343,
    TEXT_CHOICE_LADDER = 60370,
    TEXT_CHOICE_TOURNAMENTS = 60371,
    TEXT_CHOICE_FERRY = 60379,
    TEXT_CHOICE_GUILDS = 60378,

    // Fights
    TEXT_FALLEN = 60357,

    // Parties and chat
    TEXT_INVITES = 60358,
    TEXT_JOINED_YOU = 60361,
    TEXT_YOU_JOINED = 60362,
    TEXT_LEFT_YOU = 60363,
    TEXT_IS_GONE = 62343,  // and may come back
    TEXT_IS_BACK = 62364,
    TEXT_REMOVED_YOU = 60364,
    TEXT_DECLINES = 60365,
    TEXT_NOBODY_HERE = 60366,
    TEXT_TOO_MANY = 60368,
    TEXT_BUSY = 60760,
    TEXT_IN_PARTY = 60344,
    TEXT_NOT_INVITED = 60345,
    TEXT_NO_GUILD = 60346,
    TEXT_UNKNOWN_COMMAND = 60347,
    TEXT_CALL_ATTACK = 60348,
    TEXT_CALL_DEAD = 60349,
    TEXT_CALL_ENERGY = 60350,
    TEXT_CALL_HEALTH = 60351,
    TEXT_CALL_EXPERIENCE = 60352,
    TEXT_CALL_GOING = 60353,
    TEXT_CALL_LOOK = 60354,
    TEXT_CALL_SKILL = 60355,
    TEXT_CALL_EFFECT = 60356,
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
