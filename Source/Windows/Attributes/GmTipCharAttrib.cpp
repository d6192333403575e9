/*
 * Builds the texts for the two buttons, the level and the name in a row of attributes.
 * GmTipCharAttribSet attaches a small block to the frame that says which attribute and which part
 * is meant. CreateTip makes a CAttribTip from it, which reads the current entry each time a text
 * is wanted. A change of the entry or of the agent's free points calls for a new text.
 */
#include "Game/UiMsg.h"
#include "Text/TextApi.h"
#include "Ui/Core/UiTip.h"
#include "Windows/Attributes/AttribListInternal.h"

// The tooltips of a row of the attribute list.

namespace {

enum ETipText : u32 {
    TEXT_LEVEL = 707,
    TEXT_LEVEL_MODIFIED = 708,
    TEXT_LOWER = 709,
    TEXT_LOWER_NOT_HERE = 710,
    TEXT_RAISE = 711,
    TEXT_RAISE_LACKS = 712,
};

// Goes to the tooltip as a block of bytes, hence plain values only.
struct AttribTipCreate : UiTipDynamic {
    AttribOfAgent of;
    EAttribRowChild about;
};

class CAttribTip : public ITipContent {
public:
    explicit CAttribTip(const AttribTipCreate& create) : m_of(create.of), m_about(create.about) {}

    const char16_t* GetText() override {
        const CharAttrib& entry = m_of.Get();
        if (m_about == ATTRIB_ROW_DECREASE) {
            // The base is raised to at least 1 before the subtraction: 5 leads to 4, and 0 stays 0
            // instead of wrapping.
            const char16_t* text = GetStepText(TEXT_LOWER, entry.lowerGives, std::max(entry.base, 1u) - 1);
            return AttribMayLowerHere() ? text : TextConcatId(text, TEXT_LOWER_NOT_HERE);
        }
        if (m_about == ATTRIB_ROW_INCREASE) {
            const char16_t* text = GetStepText(TEXT_RAISE, entry.raiseCosts, entry.base + 1);
            const u32 free = CharCliAttribGetPointsFree(m_of.agentId);
            // Enough points end the matter here, so the difference below cannot wrap. With 3 free
            // and a cost of 7 the text says that 4 are lacking.
            if (free >= entry.raiseCosts) return text;
            return TextConcatIdArgs(text, TEXT_RAISE_LACKS,
                                    {{TEXT_CODED1, GetName()}, {TEXT_NUM1, entry.raiseCosts - free}});
        }
        if (m_about == ATTRIB_ROW_LEVEL) {
            const u32 level = m_of.GetShownLevel();
            // Compared with the shown level, so base 0 with an effective level below 0 counts as
            // unmodified.
            return TextEncodeIdArgs(level == entry.base ? TEXT_LEVEL : TEXT_LEVEL_MODIFIED,
                                    {{TEXT_NUM1, entry.base}, {TEXT_NUM2, level}, {TEXT_CODED1, GetName()}});
        }
        return TextConcatId(TextConcatId(GetName(), TEXT_LINE_BREAK), ConstAttribGetDescription(m_of.attrib));
    }
    bool OnMessage(u32 msgId, FrameParam msg) override { return m_of.IsChangedBy(msgId, msg); }
    // These must be the messages that IsChangedBy knows. One added there has to be added here too.
    void GetMessageIds(TArray<u32>* msgIds) override {
        msgIds->Add(UI_MSG_ATTRIB_POINTS_CHANGED);
        msgIds->Add(UI_MSG_ATTRIB_CHANGED);
    }

private:
    const char16_t* GetName() const { return TextEncodeId(ConstAttribGetName(m_of.attrib)); }
    // Both step texts take their arguments in this order: points, present base, new base, name.
    const char16_t* GetStepText(u32 text, u32 points, u32 newBase) const {
        return TextEncodeIdArgs(
            text, {{TEXT_NUM1, points}, {TEXT_NUM2, m_of.Get().base}, {TEXT_NUM3, newBase}, {TEXT_CODED1, GetName()}});
    }

    const AttribOfAgent m_of;
    const EAttribRowChild m_about;
};

ITipContent* CreateTip(const UiTipDynamic* param) {
    return new CAttribTip(*static_cast<const AttribTipCreate*>(param));
}

}  // namespace

void GmTipCharAttribSet(FrameId frameId, const AttribOfAgent& of, EAttribRowChild about) {
    const AttribTipCreate tip{{CreateTip}, of, about};
    FrameSetTip(frameId, 0, UiTipDynamicProc, &tip, sizeof tip);
    // Returns before the table below, which has entries for the codes 0 to 2 only. The name has
    // code 3.
    if (about == ATTRIB_ROW_NAME)
        return FrameSetTipPlacement(frameId, FRAME_TIP_TOP | FRAME_TIP_LEFT, FRAME_TIP_BOTTOM | FRAME_TIP_LEFT, {});
    constexpr f32 TO_ROW_START[] = {-13, -46, -79};  // all three appear in one place
    FrameSetTipPlacement(frameId, FRAME_TIP_TOP | FRAME_TIP_LEFT, FRAME_TIP_BOTTOM | FRAME_TIP_RIGHT,
                         {TO_ROW_START[about], 0});
}
