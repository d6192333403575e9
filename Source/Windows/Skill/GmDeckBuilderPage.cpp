/*
 * Shows the bar's slots as rows of an image and a text, and asks for as much height as they need.
 * Fill writes the rows anew when the agent, an attribute, the bar, a title or the preference for
 * concise texts changes. Measuring and layout both go through WalkRows, so the height asked for
 * and the places given agree. The page itself only reads the bar; a click on the edit link sets
 * the preference that brings up the other view.
 */
#include "Frame/Controls/CtlTextMl.h"
#include "Game/Char/CharCliSkill.h"
#include "Game/Char/CharUiMsg.h"
#include "Game/Mission/MsCli.h"
#include "Game/UiMsg.h"
#include "Settings/Pref.h"
#include "Text/TextApi.h"
#include "Ui/Core/UiCtl.h"
#include "Windows/Skill/GmCtlSkImage.h"
#include "Windows/Skill/GmDeckBuilder.h"
#include "Windows/Skill/GmSkHelpers.h"

// The eight skills of a bar one below the other, each with its description.

namespace {

constexpr u32 TEXT_EMPTY_SLOT = 58888, TEXT_NAME_AND_DESCRIPTION = 58889, TEXT_EMPTY_FIXED_SLOT = 78940;
constexpr u32 LINK_EDIT = 1;

const char16_t* Describe(u32 skillId, u32 agentId) {
    // Skill 0 is an empty slot, and it must be caught before the lookup below.
    if (!skillId) return TextEncodeId(MissionCliIsMapChapter5() ? TEXT_EMPTY_FIXED_SLOT : TEXT_EMPTY_SLOT);
    // This colour covers the name alone and lies within the grey that Fill puts around the whole
    // text.
    const char16_t* name = GmSkTextInColor(u"<c=@Label>", TextEncodeId(ConstSkillGetData(skillId).name));
    return TextEncodeIdArgs(TEXT_NAME_AND_DESCRIPTION,
                            {{TEXT_CODED1, name}, {TEXT_CODED2, GmSkGetDescriptionFor(skillId, agentId)}});
}

class CSkillPage : public CUiCtl {
public:
    void OnFrameCreate(FrameParam) override {
        for (i32 code = 0; Row & row : m_rows) {
            row.imageId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, code, GmCtlSkImageProc);
            // Images take the codes from 0 and texts those from FIRST_TEXT, so slot 2 has image 2
            // and text 10. The code moves on only here, after both frames of the row have used it.
            row.textId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, FIRST_TEXT + code++, CtlTextMlProc);
        }
        Fill();
    }
    void SetAgent(u32 agentId) {
        m_agentId = agentId;
        Fill();
    }
    // Descriptions are made for the agent, so an attribute can change their text though the bar
    // stays the same.
    void OnAttribute(const UiMsgAttrib& changed) const { OnBar(changed.agentId); }
    void OnBar(const u32& agentId) const {
        if (agentId == m_agentId) Fill();
    }
    void OnPref(const UiMsgPref& changed) const {
        if (changed.pref == PREF_FLAG_CONCISE_SKILLS) Fill();
    }
    // A code from FIRST_TEXT up is one of the texts. Setting the flag is enough:
    // CSkillPanel::OnPref sees the change and switches views.
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode >= FIRST_TEXT && notify.notifyId == CTL_TEXT_ML_NOTIFY_CLICK &&
            notify.param.Value() == LINK_EDIT)
            PrefSetFlag(PREF_FLAG_DECK_SKILLS, true);
    }
    void OnFrameLayout(const FrameMsgLayout& layout) override {
        WalkRows(layout.size.width, [&](FrameId frameId, Coord2f fromTopLeft, Size2f size) {
            // WalkRows counts down from the top, while frames are placed from the bottom. In a
            // page 200 high, a frame 46 high at top 0 goes to 200 - 0 - 46 = 154.
            FrameSetRect(frameId, {fromTopLeft.x, layout.size.height - fromTopLeft.y - size.height}, size);
        });
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        *measure.size = {measure.maxSize.width, WalkRows(measure.maxSize.width, [](FrameId, Coord2f, Size2f) {})};
    }

private:
    static constexpr i32 FIRST_TEXT = CHAR_SKILL_HOTKEYS;

    void Fill() const {
        for (u32 hotKey = 0; const Row& row : m_rows) {
            u32 skillId, copy;
            CharCliSkillBarGetSkill(m_agentId, hotKey++, &skillId, &copy);
            FrameSendMsg(row.imageId, GM_CTL_SKILL_IMAGE_MSG_SET_AGENT, m_agentId);
            FrameSendMsg(row.imageId, GM_CTL_SKILL_IMAGE_MSG_SET_SKILL, skillId);
            CtlTextMlSetCodedText(row.textId, GmSkTextInColor(u"<c=#B0B0B0>", Describe(skillId, m_agentId)));
        }
    }

    template <class Place>
    f32 WalkRows(f32 width, Place place) const {  // answers their height
        // With a line of 12 the image is 40 wide and the text starts at 43, so a width of 243
        // leaves it 200. A text 60 high puts the next row at 72; one of 20 is lower than the
        // image, so that row takes 40 + 12 = 52.
        const f32 line = FrameGetTextHeight(m_frameId);
        const f32 side = 3 * line + 4, textLeft = side + line / 4, textWidth = std::max(width - textLeft, 1.0f);
        f32 top = 0;
        for (const Row& row : m_rows) {
            const f32 textHeight = FrameMeasure(row.textId, {textWidth, 0}).height;
            place(row.imageId, Coord2f{0, top}, Size2f{side, side});
            place(row.textId, Coord2f{textLeft, top}, Size2f{textWidth, textHeight});
            top += std::max(side, textHeight) + line;
        }
        // The loop adds a gap after every row, and the one after the last is taken off again.
        return top - line;
    }

    struct Row {
        FrameId imageId = 0, textId = 0;
    } m_rows[CHAR_SKILL_HOTKEYS];
    u32 m_agentId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {
        UiOn<DECK_PANEL_MSG_SET_AGENT, &CSkillPage::SetAgent>(),
        UiOn<UI_MSG_ATTRIB_CHANGED, &CSkillPage::OnAttribute>(), UiOn<UI_MSG_SKILL_BAR_CHANGED, &CSkillPage::OnBar>(),
        UiOn<UI_MSG_TITLE_CHANGED, &CSkillPage::Fill>(), UiOn<UI_MSG_PREF_FLAG_CHANGED, &CSkillPage::OnPref>()};
};

}  // namespace

u32 DeckBuilderSkillPageProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CSkillPage>(hdr, msg, out);
}
