/*
 * Shows the facts about one existing character as lines of text and answers questions about them
 * by message. Show fetches the stored summary by name, decodes it, and either fills the lines or
 * leaves just the name and an error line. The decoded values stay in members, which the
 * CH_INFO_MSG_ getters return until the next Show replaces them.
 */
#include "Pregame/Character/UiChInfo.h"

#include <algorithm>

#include "Base/Str.h"
#include "Frame/Controls/CtlText.h"
#include "Game/Char/CharConst.h"
#include "Net/NetCharacter.h"
#include "Pregame/Character/UiChSummary.h"
#include "Text/ConstFont.h"
#include "Text/ConstMission.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Core/UiCtl.h"

namespace {

enum EChild : i32 {
    CHILD_CAMPAIGN = 0,
    CHILD_LEVEL = 1,
    CHILD_LOCATION = 2,
    CHILD_NAME = 3,
    CHILD_PROFESSIONS = 4,
    CHILD_INVALID = 5,
    CHILD_KIND = 6,
};
// The order from top to bottom on the screen, which differs from the child codes. Creation,
// visibility and arrangement all walk this list, so a new line has to be added here too.
constexpr EChild s_lines[] = {CHILD_NAME,  CHILD_PROFESSIONS, CHILD_KIND,   CHILD_CAMPAIGN,
                              CHILD_LEVEL, CHILD_LOCATION,    CHILD_INVALID};

class CUiChInfo : public CUiCtl {
    enum EFlag : u32 { FLAG_PVP = 0x1, FLAG_VALID = 0x2, FLAG_DISPLAY = 0x4 };

    void OnFrameCreate(FrameParam createParam) override {
        for (const EChild line : s_lines)
            FrameCreate(m_frameId, line == CHILD_INVALID ? 0 : UI_STYLE_IN_LAYOUT, line, CtlTextProc);
        FrameSetTextStyle(Child(CHILD_NAME), TEXT_STYLE_HEADER_2);
        Show(createParam.As<const char16_t>());
    }

    void Arrange(CUiRoom& room) override {
        constexpr f32 MARGIN = 15;
        const f32 gap = FrameGetTextHeight(m_frameId) / 2;
        room.Inset(MARGIN, FRAME_MARGIN_LEFT | FRAME_MARGIN_TOP);
        for (const EChild line : s_lines) {
            // A hidden line takes neither height nor gap, so the lines below move up.
            if (!IsShown(line)) continue;
            room.TopNarrow(line);
            room.Gap(gap);
        }
    }

    u32 GetChapter() const { return m_chapter; }
    u32 IsPvp() const { return m_flags & FLAG_PVP; }
    u32 GetProfession() const { return m_profession; }
    u32 GetSecondaryProfession() const { return m_secondaryProfession; }
    // The flag is 0x2, so it is compared to give 1; FLAG_PVP is 0x1 and is already 0 or 1 when
    // masked.
    u32 IsValid() const { return (m_flags & FLAG_VALID) != 0; }

    void Show(const char16_t* name) {
        StrCopy(m_characterName, name, arrsize(m_characterName));
        CharacterInfo info;
        NetGameClientCharacterGetSummary(m_characterName, &info);
        ASSERT(!StrCmp(info.characterName, m_characterName));
        CUiChSummary summary;
        u32 error = 0;
        // The byte count comes with the data and is capped at the size of the buffer, so that
        // Decode never gets a range beyond it. A summary counts as valid only if Decode succeeds
        // and also reports no error.
        const bool isValid =
            summary.Decode({info.summary, std::min<u32>(info.summaryBytes, sizeof info.summary)}, &error) && !error;

        CtlTextSetCodedText(Child(CHILD_NAME), TextEncodeIdArgs(TEXT_LITERAL, {{TEXT_STR1, m_characterName}}));
        // A valid summary shows every line but the error, an invalid one shows only the error; the
        // name stays visible in both cases. ShowSummary may then hide the location and the
        // campaign again.
        for (const EChild line : s_lines)
            if (line != CHILD_NAME) FrameShow(Child(line), isValid == (line != CHILD_INVALID));
        // Reset first, so that an invalid summary leaves the values for none and not those of the
        // character shown before.
        m_chapter = 0xFFFFFFFF;
        m_profession = m_secondaryProfession = CHAR_PROFESSIONS;
        m_flags = 0;
        const u32 sex = CharCliAppearanceGet(CHAR_APPEARANCE_SEX, summary.Get().appearance);
        // Set before the branch because SetLine appends it to the text in both cases.
        m_sexTextId = sex ? TEXT_FEMALE : TEXT_MALE;
        if (isValid)
            ShowSummary(summary);
        else
            SetLine(CHILD_INVALID, TextEncodeId(460));
        // Needed last, when visibility and texts are settled, since both decide the places of the
        // lines.
        Rearrange();
    }

    void SetLine(EChild line, const char16_t* codedText) {
        CtlTextSetCodedText(Child(line), TextConcatId(codedText, m_sexTextId));
    }

    void ShowSummary(const CUiChSummary& summary) {
        constexpr u32 TEXT_LOCATION = 455, TEXT_ROLEPLAYING = 456, TEXT_PVP = 457, TEXT_LEVEL = 458,
                      TEXT_TWO_PROFESSIONS = 767, TEXT_GUILD_HALL = 511;
        const CharSummary& facts = summary.Get();
        m_chapter = facts.chapter;
        m_profession = summary.GetProfession();
        m_secondaryProfession = facts.secondaryProfession;
        m_flags = FLAG_VALID | (facts.isPvp ? u32{FLAG_PVP} : 0) | (facts.displayFlag ? u32{FLAG_DISPLAY} : 0);

        // 0 means no place to name. The key of a guild hall takes precedence over the map; a map
        // id of 0 or beyond the table leaves 0, and the line is hidden.
        u32 place = 0;
        if (summary.HasGuildHallKey())
            place = TEXT_GUILD_HALL;
        else if (facts.mapId && facts.mapId < MISSIONS)
            place = ConstMissionGetData(facts.mapId).name;
        FrameShow(Child(CHILD_LOCATION), place);
        if (place) SetLine(CHILD_LOCATION, TextEncodeIdArgs(TEXT_LOCATION, {{TEXT_CODED1, TextEncodeId(place)}}));

        SetLine(CHILD_KIND, TextEncodeId(facts.isPvp ? TEXT_PVP : TEXT_ROLEPLAYING));
        // PvP characters have no campaign line, nor does a chapter of 0 or one outside the table,
        // which must not reach ConstChapterGetInfoName.
        const bool hasCampaign = !facts.isPvp && facts.chapter && facts.chapter < CHAPTERS;
        FrameShow(Child(CHILD_CAMPAIGN), hasCampaign);
        if (hasCampaign) SetLine(CHILD_CAMPAIGN, TextEncodeId(ConstChapterGetInfoName(facts.chapter)));
        SetLine(CHILD_LEVEL, TextEncodeIdArgs(TEXT_LEVEL, {{TEXT_NUM1, facts.level}}));

        // Only the local copy is limited, for looking up the name; m_profession keeps the value as
        // decoded for the getter.
        const u32 primary = m_profession < CHAR_PROFESSIONS ? m_profession : 0, secondary = m_secondaryProfession;
        const auto getName = [](u32 profession) { return TextEncodeId(ConstCharGetProfessionName(profession)); };
        // Primary 1 with secondary 2 gives the text with two names, primary 1 with secondary 0
        // just the one name. If both are 0, or out of range, the text for unknown is shown.
        SetLine(CHILD_PROFESSIONS, secondary && secondary < CHAR_PROFESSIONS
                                       ? TextEncodeIdArgs(TEXT_TWO_PROFESSIONS, {{TEXT_CODED1, getName(primary)},
                                                                                 {TEXT_CODED2, getName(secondary)}})
                                   : primary ? getName(primary)
                                             : TextEncodeId(TEXT_UNKNOWN));
    }

    char16_t m_characterName[NET_NAME_CHARS];
    u32 m_chapter = 0xFFFFFFFF;
    u32 m_flags = 0;
    u32 m_profession = CHAR_PROFESSIONS, m_secondaryProfession = CHAR_PROFESSIONS;
    u32 m_sexTextId = TEXT_MALE;

public:
    static constexpr UiHandler HANDLERS[] = {
        UiOn<CH_INFO_MSG_GET_CHAPTER, &CUiChInfo::GetChapter>(),
        UiOn<CH_INFO_MSG_IS_PVP, &CUiChInfo::IsPvp>(),
        UiOn<CH_INFO_MSG_GET_PROFESSION, &CUiChInfo::GetProfession>(),
        UiOn<CH_INFO_MSG_GET_SECONDARY_PROFESSION, &CUiChInfo::GetSecondaryProfession>(),
        UiOn<CH_INFO_MSG_IS_VALID, &CUiChInfo::IsValid>(),
        UiOn<CH_INFO_MSG_SHOW, &CUiChInfo::Show>()};
};

}  // namespace

u32 UiChInfoProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CUiChInfo>(hdr, msg, out);
}
