/*
 * Shows the name of an agent or player and his professions with the level, and builds such
 * profession texts for other callers too. A message names the subject, Show stores its ids, and
 * Update reads the texts afresh from the clients. Events about agents lead back to Update if they
 * concern the stored agent. SetName and SetProfessions instead write a line directly and store
 * nothing, so a later Update can write over them.
 */
#include "Frame/Controls/CtlTextMl.h"
#include "Game/Char/CharCli.h"
#include "Game/Gadget/GadgetCli.h"
#include "Game/Item/ItemCli.h"
#include "View/AvApi.h"
#include "Windows/Hud/GmAgentStatus.h"
#include "Windows/Hud/GmHudInternal.h"

namespace {

constexpr u32 TEXT_LEVEL = 705;
constexpr u32 TEXT_ONE_PROFESSION = 825;
constexpr u32 TEXT_TWO_PROFESSIONS = 826;

class CGmPartyEntry : public CUiCtl {
    enum EChild : i32 { CHILD_NAME, CHILD_PROFESSIONS };

    void OnFrameCreate(FrameParam) override {
        constexpr u32 STYLES = UI_STYLE_IN_LAYOUT | CTL_TEXT_ML_STYLE_SINGLE_LINE;
        UiCreatePassive(m_frameId, STYLES, CHILD_PROFESSIONS, CtlTextMlProc);
        // With this style there is no name child, which is why SetLine checks the id before it
        // writes.
        if (!FrameTestStyles(m_frameId, PARTY_ENTRY_STYLE_NO_NAME))
            UiCreatePassive(m_frameId, STYLES, CHILD_NAME, CtlTextMlProc);
        if (FrameTestStyles(m_frameId, PARTY_ENTRY_STYLE_DIM)) FrameSetOpacity(m_frameId, 0.5f);
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
    }
    void Arrange(CUiRoom& room) override {
        constexpr f32 GAP = 6, SUNK = 1;
        room.FitWidth();
        room.Gap(SUNK);
        // Gives back below what the gap took above, so the texts sit 1 lower without losing
        // height.
        room.Inset(-SUNK, FRAME_MARGIN_BOTTOM);
        // The gap is left only after professions that take up room; otherwise the name starts at
        // the left edge.
        if (room.Left(CHILD_PROFESSIONS).Width() > 0) room.Inset(GAP, FRAME_MARGIN_LEFT);
        room.Left(CHILD_NAME);
    }
    // Null or empty text leaves the line as it was. To clear a line, callers pass the encoded
    // TEXT_EMPTY.
    void SetLine(EChild child, const char16_t* codedText) const {
        const FrameId id = Child(child);
        if (id && codedText && *codedText) CtlTextMlSetCodedText(id, codedText);
    }

    void SetColor(GrColor color) const {
        UiForEachChild(m_frameId, [=](FrameId id) { CtlTextMlSetThirdColor(id, &color); });
    }
    void SetTextFlags(u32 flags) const {
        UiForEachChild(m_frameId, [=](FrameId id) { CtlTextMlSetFlags(id, flags); });
    }
    void SetTextStyle(i32 style) const {
        UiForEachChild(m_frameId, [=](FrameId id) { FrameSetTextStyle(id, style); });
    }
    // Stops or resumes the updates and leaves the frame itself shown. While suspended, the last
    // texts stand and events are passed over; on resuming, Update catches up with what has
    // changed.
    void SetVisible(bool isVisible) {
        m_isSuspended = !isVisible;
        Update();
    }
    void SetName(const char16_t* name) const { SetLine(CHILD_NAME, name); }
    void SetProfessions(const GmProfessionLevel& character) const {
        SetLine(CHILD_PROFESSIONS, GmProfessionLevelText(character));
    }
    void OnLevel(const UiMsgAgentValue& change) const { UpdateIf(change.agentId); }
    void OnProfessions(const UiMsgProfessions& change) const { UpdateIf(change.agentId); }
    void OnName(const u32& agentId) const { UpdateIf(agentId); }
    // These events arrive for other agents as well, so those that do not concern the one shown end
    // here.
    void UpdateIf(u32 agentId) const {
        if (agentId == m_agentId) Update();
    }

    void ShowAgent(u32 agentId) { Show(agentId, 0); }
    void ShowPlayer(u32 player) { Show(CharCliPlayerGetAgent(player), player); }
    // Takes an agent alone or a player with his agent. A new subject also ends a suspension.
    void Show(u32 agentId, u32 player) {
        m_agentId = agentId;
        m_player = player;
        m_isSuspended = false;
        // Update skips a name that is null, so without this the name of the previous subject would
        // remain.
        SetLine(CHILD_NAME, TextEncodeId(TEXT_EMPTY));
        Update();
    }
    void Update() const {
        if (m_isSuspended) return;
        SetLine(CHILD_NAME, GetName());
        const bool withLevel = !FrameTestStyles(m_frameId, PARTY_ENTRY_STYLE_NO_LEVEL);
        // A player goes before an agent. Gadgets, items and an empty entry have no professions, so
        // their line is cleared.
        SetLine(CHILD_PROFESSIONS, m_player                          ? GmPlayerProfessionLevelText(m_player, withLevel)
                                   : m_agentId && IsNamedCharacter() ? GmAgentProfessionLevelText(m_agentId, withLevel)
                                                                     : TextEncodeId(TEXT_EMPTY));
    }
    // The style makes an agent count as a character even when AvGetType does not say so.
    bool IsNamedCharacter() const {
        return m_player || FrameTestStyles(m_frameId, PARTY_ENTRY_STYLE_CHARACTER) ||
               AvGetType(m_agentId) == AV_TYPE_CHAR;
    }
    // Tries the player, then a character, a gadget and an item. Null means that no name is to be
    // had, and SetLine then keeps the line.
    const char16_t* GetName() const {  // or null
        constexpr u32 ITEM_NAME_FLAGS = 255;
        if (m_player) return CharCliPlayerGetCodedName(m_player);
        if (!m_agentId) return nullptr;
        if (IsNamedCharacter()) return CharCliAgentGetName(m_agentId);
        if (AvGetType(m_agentId) == AV_TYPE_GADGET) return GadgetCliGetName(m_agentId);
        // Any type other than an item gives id 0, and the check below decides whether an id may be
        // asked for its name.
        const u32 itemId = AvGetType(m_agentId) == AV_TYPE_ITEM ? AvGetItemId(m_agentId) : 0;
        return ItemCliValidate(itemId) ? ItemCliGetName({itemId, ITEM_NAME_FLAGS, 0}) : nullptr;
    }

    u32 m_agentId = 0;
    // 0 means that the entry shows an agent alone. If set, name and professions are read by player
    // and m_agentId serves to match events.
    u32 m_player = 0;
    bool m_isSuspended = false;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<PARTY_ENTRY_MSG_SET_AGENT, &CGmPartyEntry::ShowAgent>(),
                                             UiOn<PARTY_ENTRY_MSG_SET_PLAYER, &CGmPartyEntry::ShowPlayer>(),
                                             UiOn<PARTY_ENTRY_MSG_SET_COLOR, &CGmPartyEntry::SetColor>(),
                                             UiOn<PARTY_ENTRY_MSG_SET_TEXT_FLAGS, &CGmPartyEntry::SetTextFlags>(),
                                             UiOn<PARTY_ENTRY_MSG_SET_TEXT_STYLE, &CGmPartyEntry::SetTextStyle>(),
                                             UiOn<PARTY_ENTRY_MSG_SET_VISIBLE, &CGmPartyEntry::SetVisible>(),
                                             UiOn<PARTY_ENTRY_MSG_SET_NAME, &CGmPartyEntry::SetName>(),
                                             UiOn<PARTY_ENTRY_MSG_SET_PROFESSIONS, &CGmPartyEntry::SetProfessions>(),
                                             UiOn<UI_MSG_AGENT_VIEW_CREATED, &CGmPartyEntry::UpdateIf>(),
                                             UiOn<UI_MSG_AGENT_LEVEL_CHANGED, &CGmPartyEntry::OnLevel>(),
                                             UiOn<UI_MSG_AGENT_PROFESSIONS_CHANGED, &CGmPartyEntry::OnProfessions>(),
                                             UiOn<UI_MSG_AGENT_NAME_OVERRIDE, &CGmPartyEntry::OnName>()};
};

}  // namespace

u32 GmPartyEntryProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGmPartyEntry>(hdr, msg, out);
}

// Picks the shortest form for what is known. With no valid profession, level 20 gives the level
// text alone and no level gives an empty one. A primary profession without a level gives just its
// abbreviation, and the rest goes through a text with places for professions and level.
const char16_t* GmProfessionLevelText(const GmProfessionLevel& character) {
    // Valid professions run from 1 to CHAR_PROFESSIONS - 1; anything else is treated as none and
    // becomes an empty text.
    const auto isOne = [](u32 profession) { return profession && profession < CHAR_PROFESSIONS; };
    const auto abbreviate = [&](u32 profession) {
        return TextEncodeId(isOne(profession) ? ConstCharGetProfessionAbbrev(profession) : TEXT_EMPTY);
    };
    const bool hasLevel = character.level != GmProfessionLevel::NO_LEVEL;
    if (!isOne(character.primary) && !isOne(character.secondary))
        return hasLevel ? TextEncodeIdArgs(TEXT_LEVEL, {{TEXT_NUM1, character.level}}) : TextEncodeId(TEXT_EMPTY);
    if (!hasLevel && !isOne(character.secondary)) return abbreviate(character.primary);
    // Still needed without a level: two professions use the same text as with one, and its level
    // place is then filled with the empty text.
    const char16_t* const level = hasLevel ? HudNumberText(character.level) : TextEncodeId(TEXT_EMPTY);
    return TextEncodeIdArgs(isOne(character.secondary) ? TEXT_TWO_PROFESSIONS : TEXT_ONE_PROFESSION,
                            {{TEXT_CODED1, abbreviate(character.primary)},
                             {TEXT_CODED2, abbreviate(character.secondary)},
                             {TEXT_CODED3, level}});
}

const char16_t* GmAgentProfessionLevelText(u32 agentId, bool withLevel) {
    GmProfessionLevel character;
    AvGetProfessions(agentId, &character.primary, &character.secondary);
    // An unknown level is not stored, so the struct keeps the level it was made with.
    if (withLevel && AvGetLevel(agentId) != AV_LEVEL_UNKNOWN) character.level = AvGetLevel(agentId);
    return GmProfessionLevelText(character);
}

const char16_t* GmPlayerProfessionLevelText(u32 player, bool withLevel) {
    const u32 agentId = CharCliPlayerGetAgent(player);
    const CharPlayerData* const data = CharCliPlayerGetData(player);
    // The agent is preferred as soon as its level is known, and is also the only source if the
    // player has no data. Otherwise the player's own data fills in, where a level of 0 counts as
    // none.
    if (!data || AvGetLevel(agentId) != AV_LEVEL_UNKNOWN) return GmAgentProfessionLevelText(agentId, withLevel);
    return GmProfessionLevelText(
        {data->primary, data->secondary, withLevel && data->level ? data->level : GmProfessionLevel::NO_LEVEL});
}
