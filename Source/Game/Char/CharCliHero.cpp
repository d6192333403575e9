#include "Game/Char/CharCliHero.h"

#include <algorithm>
#include <cmath>

#include "Game/Char/CharAskWire.h"
#include "Game/Char/CharInternal.h"
#include "Game/Char/CharWire.h"
#include "Game/Item/ItemCli.h"
#include "Game/Item/ItemInventory.h"
#include "Game/Mission/MsCli.h"
#include "Net/Msg/MsgChannel.h"
#include "Net/NetGame.h"

constexpr u32 HERO_UNLOCKED = 2;

// ---- The party's heroes ----

const CharHero* CharCliHeroEnum(u32* index) {
    const TArray<CharHero>& heroes = CharGetState().company.heroes;
    return *index < heroes.Count() ? &heroes[(*index)++] : nullptr;
}

u32 CharCliHeroGetCount() {
    return CharGetState().company.heroes.Count();
}

static CharHero* FindHero(u32 agentId) {
    for (CharHero& hero : CharGetState().company.heroes) {
        if (hero.agentId == agentId) return &hero;
    }
    return nullptr;
}

const CharHero* CharCliHeroFindByAgent(u32 agentId) {
    return FindHero(agentId);
}

// ---- The account's heroes ----

static CharHeroData* FindHeroData(u32 hero) {
    if (!hero || hero >= HEROES) return nullptr;
    std::unique_ptr<CharHeroData>& data = CharGetState().company.roster[hero];
    const bool isMercenary = hero >= HERO_MERCENARY && hero < HERO_MERCENARY + MERCENARIES;
    if (!data && isMercenary) data = std::make_unique<CharHeroData>(CharHeroData{.hero = hero});
    return data.get();
}

const CharHeroData* CharCliHeroFind(u32 hero) {
    return FindHeroData(hero);
}

const CharHeroData* CharCliAvailableHeroEnum(u32* index) {
    while (++*index < HEROES) {
        const CharHeroData* const data = FindHeroData(*index);
        const bool isEmpty = *index >= HERO_MERCENARY && *index < HERO_MERCENARY + MERCENARIES && !data->appearance;
        if (data && !isEmpty && (data->agentId || data->flags & HERO_UNLOCKED)) return data;
    }
    return nullptr;
}

bool CharCliHeroIsUnavailable(u32 hero) {
    return CharGetState().company.blockedHeroes.IsSet(hero);
}

u32 CharCliHeroGetLimit() {
    return CharGetState().company.heroLimit;
}

void CharCliHeroAdd(u32 hero) {
    ASSERT(hero < HEROES);
    ASSERT(hero != HERO_UNUSED);
    if (MissionCliGetMap() != MISSION_MAP_GAME) GcSendMessage(CharAskHeroAdd{.hero = hero});
}

void CharCliHeroRemove(u32 hero) {
    ASSERT(hero <= HEROES);
    ASSERT(hero != HERO_UNUSED);
    if (MissionCliGetMap() != MISSION_MAP_GAME) GcSendMessage(CharAskHeroRemove{.hero = hero});
}

// ---- Orders ----

void CharCliHeroSetAiMode(u32 agentId, u32 mode) {
    ASSERT(mode < CHAR_AI_MODES);
    GcSendMessage(CharAskHeroAiMode{.agentId = agentId, .mode = mode});
}

void CharCliHeroSetTarget(u32 agentId, u32 targetAgent) {
    GcSendMessage(CharAskHeroTarget{.agentId = agentId, .targetAgent = targetAgent});
}

void CharCliHeroDropBundle(u32 heroAgent) {
    GcSendMessage(CharAskHeroDropBundle{.agentId = heroAgent});
}

void CharCliHeroUseSkill(u32 heroAgent, u32 hotKey, u32 targetAgent) {
    GcSendMessage(CharAskHeroSkill{.agentId = heroAgent, .hotKey = hotKey, .targetAgent = targetAgent});
}

void CharCliHeroCancelSkill(u32 heroAgent, u32 hotKey) {
    GcSendMessage(CharAskHeroSkillCancel{.agentId = heroAgent, .hotKey = hotKey});
}

void CharCliHeroToggleSkill(u32 heroAgent, u32 hotKey) {
    GcSendMessage(CharAskHeroToggleSkill{.agentId = heroAgent, .hotKey = hotKey});
}

void CharCliHeroCommandMove(u32 heroAgent, const MarkerPoint& point) {
    if (MissionCliGetMap() != MISSION_MAP_GAME) return;
    GcSendMessage(CharAskHeroFlag{.agentId = heroAgent, .point = {point.x, point.y}, .plane = point.plane});
}

void CharCliPartyCommandMove(const MarkerPoint& point) {
    if (MissionCliGetMap() != MISSION_MAP_GAME) return;
    GcSendMessage(CharAskPartyFlag{.point = {point.x, point.y}, .plane = point.plane});
}

MarkerPoint CharCliGetPartyFlag() {
    return CharGetState().company.partyFlag;
}

// ---- Henchmen and pets ----

u32 CharCliAvailableHenchmanEnum(u32* index) {
    const TArray<u32>& henchmen = CharGetState().company.henchmen;
    return *index < henchmen.Count() ? henchmen[(*index)++] : 0;
}

static CharCompany::CPet* FindPet(u32 agentId) {
    for (CharCompany::CPet& pet : CharGetState().company.pets) {
        if (pet.data.agentId == agentId) return &pet;
    }
    return nullptr;
}

u32 CharCliPetEnum(u32* index) {
    const auto& pets = CharGetState().company.pets;
    return *index < pets.size() ? pets[(*index)++].data.agentId : 0;
}

bool CharCliPetGetInfo(u32 agentId, CharPet* pet) {
    const CharCompany::CPet* const known = FindPet(agentId);
    if (!known) return false;
    *pet = known->data;
    pet->name = CharGetText(known->name);
    return true;
}

// ---- Mercenaries ----

static void SendMercenary(u32 hero, u32 chatter) {
    if (MissionCliGetMapId() == MISSIONS) GcSendMessage(CharAskMercenaryHero{.hero = hero});
    GcSendMessage(CharAskMercenary{.hero = hero, .chatter = chatter});
}

// The roster window shows a new mercenary at once, in the armour that the character wears.
static void CopyOwnLook(CharHeroData* data) {
    const u32 player = MissionCliGetPlayerId();
    const char16_t* const name = CharCliPlayerGetName(player);
    data->appearance = CharCliClassGetData(CHAR_CLASS_PLAYER + player)->appearance;
    StrCopy(data->name, name ? name : u"", arrsize(data->name));
    for (u32 part = 0; part < CHAR_LOOK_PARTS; ++part) {
        data->items[part] = data->dyes[part] = 0;
        if (!ItemCliIsAvailable()) continue;
        u32 isActive;
        const u32 item = ItemCliGetEquippedItem(ItemCliGetPlayerInventoryId(), ITEM_EQUIP_CHEST + part, &isActive);
        if (!item || !ItemCliValidate(item)) continue;
        const ItemData& worn = *ItemCliGetData(item);
        data->items[part] = (worn.fileId & 0xFFFF) | static_cast<u32>(worn.dye) << 16;
        data->dyes[part] = worn.color;
    }
}

void CharCliMercenaryCreate(u32 hero, u32 chatter) {
    ASSERT(hero != HERO_UNUSED && hero <= HEROES);
    ASSERT(chatter < MERCENARY_CHATTERS);
    if (CharHeroData* const data = FindHeroData(hero)) CopyOwnLook(data);
    SendMercenary(hero, chatter + 1);
}

void CharCliMercenaryRelease(u32 hero) {
    ASSERT(hero != HERO_UNUSED && hero <= HEROES);
    if (CharHeroData* const data = FindHeroData(hero)) data->appearance = 0;
    SendMercenary(hero, 0);
}

// ---- What the server says ----

static void OnHeroData(const CharMsgHeroData& msg) {
    std::unique_ptr<CharHeroData>& data = CharGetState().company.roster[msg.hero];
    const bool wasUnlocked = data && data->flags & HERO_UNLOCKED;
    if (!data) data = std::make_unique<CharHeroData>();
    *data = {.hero = msg.hero,
             .agentId = data->agentId,
             .level = msg.level,
             .primary = msg.primary,
             .secondary = msg.secondary,
             .geometryFileId = msg.geometryFileId,
             .modelFileId = msg.modelFileId,
             .isFemale = msg.isFemale,
             .flags = msg.flags,
             .appearance = msg.appearance};
    std::copy(std::begin(msg.items), std::end(msg.items), data->items);
    std::copy(std::begin(msg.dyes), std::end(msg.dyes), data->dyes);
    StrCopy(data->name, msg.name, arrsize(data->name));
    const bool isUnlocked = msg.flags & HERO_UNLOCKED;
    if (isUnlocked && !wasUnlocked) CharPost(UI_MSG_HERO_AVAILABLE, msg.hero);
    if (!isUnlocked && wasUnlocked) FrameBroadcastMsg(UI_MSG_HERO_BLOCKED);
}

static void OnHero(const CharMsgHero& msg) {
    CharHeroData* const data = FindHeroData(msg.hero);
    const CharSkillState* const skills = CharFindSkills(msg.agentId);
    if (!data || !skills || !skills->hasAttribs || FindHero(msg.agentId)) {
        return (void)CharRefuse("hero in the party", msg.hero);
    }
    data->agentId = msg.agentId;
    TArray<CharHero>& heroes = CharGetState().company.heroes;
    const auto isBehind = [&](const CharHero& hero) { return hero.agentId > msg.agentId; };
    const auto place = static_cast<u32>(std::find_if(heroes.begin(), heroes.end(), isBehind) - heroes.begin());
    CharHero hero;
    hero.hero = msg.hero;
    hero.agentId = msg.agentId;
    hero.inventoryId = msg.inventoryId;
    hero.aiMode = msg.aiMode;
    heroes.Insert(place, hero);
    FrameBroadcastMsg(UI_MSG_HERO_ADDED, &hero);
}

static void OnHeroGone(const CharMsgHeroGone& msg) {
    CharHero* const entry = FindHero(msg.agentId);
    if (!entry) return (void)CharRefuse("hero", msg.agentId);
    const CharHero hero = *entry;
    TArray<CharHero>& heroes = CharGetState().company.heroes;
    heroes.DeleteOrdered(static_cast<u32>(entry - heroes.begin()));
    if (CharHeroData* const data = FindHeroData(hero.hero)) data->agentId = 0;
    FrameBroadcastMsg(UI_MSG_HERO_REMOVED, &hero);
}

static void OnOrder(const CharMsgOrder& msg) {
    CharHero* const hero = FindHero(msg.agentId);
    CharCompany::CPet* const pet = FindPet(msg.agentId);
    if (!hero && !pet) return (void)CharRefuse("order for agent", msg.agentId);
    u32& aiMode = hero ? hero->aiMode : pet->data.aiMode;
    u32& target = hero ? hero->lockedTarget : pet->data.lockedTarget;
    const bool isModeNew = aiMode != msg.aiMode;
    const bool isTargetNew = target != msg.lockedTarget;
    aiMode = msg.aiMode;
    target = msg.lockedTarget;
    if (hero) {
        if (isModeNew) FrameBroadcastMsg(UI_MSG_HERO_AI_MODE, hero);
        if (isTargetNew) FrameBroadcastMsg(UI_MSG_HERO_TARGET, hero);
    } else {
        if (isModeNew) CharPost(UI_MSG_PET_AI_MODE, msg.agentId, msg.aiMode);
        if (isTargetNew) CharPost(UI_MSG_PET_TARGET, msg.agentId, msg.lockedTarget);
    }
}

static void OnHeroLimit(const CharMsgHeroLimit& msg) {
    CharCompany& company = CharGetState().company;
    CBitArray blocked;
    for (u32 i = 0; i < msg.blockedCount; ++i)
        blocked.SetBit(msg.blocked[i]);
    const bool isLimitNew = company.heroLimit != msg.limit;
    const auto old = company.blockedHeroes.Words(), now = blocked.Words();
    const bool areBlockedNew = !std::equal(old.begin(), old.end(), now.begin(), now.end());
    company.heroLimit = msg.limit;
    company.blockedHeroes = std::move(blocked);
    if (areBlockedNew) FrameBroadcastMsg(UI_MSG_HERO_BLOCKED);
    if (isLimitNew) FrameBroadcastMsg(UI_MSG_HERO_LIMIT);
}

static void OnFlag(const CharMsgFlag& msg) {
    MarkerPoint point;
    if (std::isfinite(msg.point[0]) && std::isfinite(msg.point[1])) point = {msg.point[0], msg.point[1], msg.plane, 0};
    if (!msg.agentId) {
        CharGetState().company.partyFlag = point;
        return FrameBroadcastMsg(UI_MSG_PARTY_FLAG_MOVED, &point);
    }
    CharHero* const hero = FindHero(msg.agentId);
    if (!hero) return (void)CharRefuse("flag of hero", msg.agentId);
    hero->flag = {point.x, point.y};
    const UiMsgHeroFlag flag{msg.agentId, point};
    FrameBroadcastMsg(UI_MSG_HERO_FLAG_MOVED, &flag);
}

static void OnHenchman(const CharMsgHenchman& msg) {
    TArray<u32>& henchmen = CharGetState().company.henchmen;
    u32* const place = std::find(henchmen.begin(), henchmen.end(), msg.agentId);
    const bool isOffered = place != henchmen.end();
    if (isOffered == (msg.isOffered != 0)) return (void)CharRefuse("henchman", msg.agentId);
    if (isOffered)
        henchmen.DeleteOrdered(static_cast<u32>(place - henchmen.begin()));
    else
        henchmen.Add(msg.agentId);
    CharPost(isOffered ? UI_MSG_HENCHMAN_REMOVED : UI_MSG_HENCHMAN_ADDED, msg.agentId);
}

static void OnPet(const CharMsgPet& msg) {
    CharCompany::CPet* pet = FindPet(msg.agentId);
    const bool isNew = !pet;
    if (isNew) pet = &CharGetState().company.pets.emplace_back();
    std::u16string name = msg.name;
    const bool isNameNew = pet->name != name;
    pet->name = std::move(name);
    pet->data = {.agentId = msg.agentId,
                 .ownerAgent = msg.owner,
                 .name = nullptr,
                 .modelFileId = msg.modelFileId,
                 .geometryFileId = msg.geometryFileId,
                 .aiMode = msg.aiMode,
                 .lockedTarget = msg.lockedTarget};
    if (isNew)
        CharPost(UI_MSG_PET_ADDED, msg.agentId, msg.owner);
    else if (isNameNew)
        FrameBroadcastMsg(UI_MSG_PET_NAME, msg.agentId);
}

static void OnPetGone(const CharMsgPetGone& msg) {
    const auto isMeant = [&](const auto& pet) { return pet.data.agentId == msg.agentId; };
    if (std::erase_if(CharGetState().company.pets, isMeant)) FrameBroadcastMsg(UI_MSG_PET_REMOVED, msg.agentId);
}

static const CMsgModule s_messages(MSG_CHANNEL_GAME,
                                   {MsgSend<CharAskHeroAdd>(), MsgSend<CharAskHeroRemove>(),
                                    MsgSend<CharAskHeroAiMode>(), MsgSend<CharAskHeroTarget>(),
                                    MsgSend<CharAskHeroDropBundle>(), MsgSend<CharAskHeroSkill>(),
                                    MsgSend<CharAskHeroSkillCancel>(), MsgSend<CharAskHeroToggleSkill>(),
                                    MsgSend<CharAskHeroFlag>(), MsgSend<CharAskPartyFlag>(),
                                    MsgSend<CharAskMercenaryHero>(), MsgSend<CharAskMercenary>()},
                                   {MsgReceive<OnHeroData>(), MsgReceive<OnHero>(), MsgReceive<OnHeroGone>(),
                                    MsgReceive<OnOrder>(), MsgReceive<OnHeroLimit>(), MsgReceive<OnFlag>(),
                                    MsgReceive<OnHenchman>(), MsgReceive<OnPet>(), MsgReceive<OnPetGone>()});
