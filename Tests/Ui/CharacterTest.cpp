/*
 * Runs the character screens in the real interface and feeds them as the account server would.
 * Made-up characters go in through NetCharacterSetAll and NetCharacterAdd, and the tests then
 * compare pictures or read the slots back as initials. The work is cut into steps that Play runs
 * one after another. What a step shares with a later one is held in statics, because many of the
 * lambdas capture nothing.
 */
#include <span>

#include "Base/Str.h"
#include "Frame/Controls/CtlBtn.h"
#include "Frame/Controls/CtlEdit.h"
#include "Game/Char/CharConst.h"
#include "Game/Mission/CharSummary.h"
#include "Net/NetCharacter.h"
#include "Platform/PlatTime.h"
#include "Ui/Character/ChSlots.h"
#include "Ui/Character/UiChDelete.h"
#include "Ui/Character/UiChRename.h"
#include "Ui/Character/UiChSelect.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiNameCreator.h"
#include "Ui/Pregame/UiPregame.h"
#include "Ui/UiRun.h"

// What the account server says of the characters reaches the client by these.
void NetCharacterAdd(const CharacterInfo& info);
void NetCharacterSetAll(std::span<const CharacterInfo> characters, const char16_t* current);

namespace {

class CharacterDeathTest : public UiRunDeathTest {};

FrameId s_dialogId;

// Sex and level follow from the profession, so the characters differ without more arguments:
// profession 1 gives level 4, profession 3 level 6. The encoded summary has to fit into
// info.summary, as the copy does not check.
CharacterInfo MakeCharacter(const char16_t* name, u32 profession, bool isPvp) {
    CharSummary summary;
    summary.appearance = CharCliAppearanceSet(CHAR_APPEARANCE_PROFESSION, static_cast<i32>(profession)) |
                         CharCliAppearanceSet(CHAR_APPEARANCE_SEX, profession & 1);
    summary.isPvp = isPvp;
    summary.level = 3 + profession;
    TArray<u8> bytes;
    CharSummaryEncode(summary, &bytes);
    CharacterInfo info{};
    StrCopy(info.characterName, name, arrsize(info.characterName));
    info.summaryBytes = bytes.Count();
    std::ranges::copy(bytes, info.summary);
    return info;
}

void SetCharacters() {
    const CharacterInfo characters[] = {MakeCharacter(u"Mira Of The Tarn", 1, false),
                                        MakeCharacter(u"Anselm Reed", 3, true)};
    NetCharacterSetAll(characters, u"Mira Of The Tarn");
}

}  // namespace

TEST_F(CharacterDeathTest, ShowsTheCharactersOfTheAccount) {
    if (RunsInOwnFolder(true)) return;
    static u32 s_start;
    // While s_start is 0 nothing waits, so the first step can run. It sets the time, and the
    // picture is held up for 2.5 seconds from then.
    s_isWaiting = [] { return s_start && PlatTimeMs() - s_start < 2500; };  // until the cards stand
    Play({[] {
              SetCharacters();
              s_beforeFrame = [] { s_dialogId = FrameCreate(s_stageId, FRAME_STYLE_FILL, 0, UiChSelectProc); };
              s_start = PlatTimeMs();
          },
          [] { EXPECT_TRUE(PictureLooksLike("Ui", "CharSelect", DIMS)); }});
}

// The characters stay in their slots when others come and go.
TEST_F(CharacterDeathTest, KeepsThePlayersOrder) {
    if (RunsInOwnFolder(true)) return;
    Play({[] {
        // Sorts its own copy of the slots and gives one initial for each, or "-" for a free slot.
        const auto getOrder = [](u32 sort) {
            ChSlots slots = ChSlotsGet();
            ChSlotsSort(&slots, sort);
            std::u16string initials;
            for (const ChSlot& slot : slots)
                initials += slot.IsFree() ? u'-' : slot.info.characterName[0];
            return initials;
        };
        const CharacterInfo anselm = MakeCharacter(u"Anselm Reed", 3, false),
                            mira = MakeCharacter(u"Mira Oak", 1, true),
                            bertil = MakeCharacter(u"Bertil Vale", 2, false);
        const CharacterInfo first[] = {mira, anselm};
        NetCharacterSetAll(first, u"");
        EXPECT_EQ(getOrder(CH_SORT_SLOT), u"AM");
        EXPECT_EQ(getOrder(CH_SORT_NAME), u"AM");
        EXPECT_EQ(getOrder(CH_SORT_KIND), u"MA");

        // The string has one byte a character. Both ask for slot 2, so one has to move: Anselm
        // keeps 2 in the low byte and Mira gets 1 in the high byte, which is also written back.
        PrefSetString(PREF_STRING_SLOT_ORDER, u"\x0202");  // both in the second slot
        EXPECT_EQ(getOrder(CH_SORT_SLOT), u"MA");
        EXPECT_EQ(std::u16string(PrefGetString(PREF_STRING_SLOT_ORDER)), u"\x0102");

        // A removed character leaves a gap instead of moving the others up. Bertil is given the
        // free slot, index 1, before the server reports him, and he keeps it when Mira goes.
        NetCharacterSetAll({&mira, 1}, u"");
        ChSlotsRemove(u"Anselm Reed");
        EXPECT_EQ(getOrder(CH_SORT_SLOT), u"M-");
        ChSlotsInsert(u"Bertil Vale", 1);
        NetCharacterAdd(bertil);
        EXPECT_EQ(getOrder(CH_SORT_SLOT), u"MB");
        NetCharacterSetAll({&bertil, 1}, u"");
        ChSlotsRemove(u"Mira Oak");
        EXPECT_EQ(getOrder(CH_SORT_SLOT), u"-B");
    }});
}

TEST_F(CharacterDeathTest, AsksForNames) {
    // Static because the steps refer to the entries and run long after the loop.
    static constexpr struct {
        const char* picture;
        FrameMsgProc proc;
    } DIALOGS[] = {
        {"CharDelete", UiChDeleteProc}, {"CharRename", UiChRenameProc}, {"CharPaidRename", UiChPaidRenameProc}};
    std::vector<std::function<void()>> steps;
    for (const auto& dialog : DIALOGS) {
        steps.push_back([&dialog] {
            s_beforeFrame = [&dialog] {
                s_dialogId =
                    FrameCreate(s_stageId, FRAME_STYLE_POPUP | FRAME_STYLE_MODAL, 0, dialog.proc, u"Anselm Reed");
                FrameSubclass(s_dialogId, UiCtlDlgProc);
            };
        });
        // The picture is taken one step after the dialog was asked for, and the dialog goes before
        // the next one comes.
        steps.push_back([&dialog] {
            EXPECT_TRUE(PictureLooksLike("Ui", dialog.picture, DIMS));
            s_beforeFrame = [] { FrameDestroy(s_dialogId); };
        });
    }
    Play(steps);
}
