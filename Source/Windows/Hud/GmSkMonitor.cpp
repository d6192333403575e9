/*
 * Shows skills in progress in two ways. The monitor keeps a child frame for each agent whose
 * skills it hears of, transparent unless that agent is the selected target, and passes the
 * messages on to it; the warm-up bar follows just the agent under the player's control. Both build
 * on CStack, which creates the progress children and puts the latest on top. CCodes numbers those
 * children: the end of a skill looks for the child with the present code and then advances, so the
 * next skill gets a new child while the old one still lingers or fades.
 */
#include "Windows/Hud/GmSkMonitor.h"

#include <utility>

#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliAction.h"
#include "View/AvApi.h"
#include "View/AvUiMsg.h"
#include "Windows/Chat/GmChat.h"
#include "Windows/Help/HelpGuide.h"
#include "Windows/Hud/GmHudInternal.h"
#include "Windows/Skill/GmCtlSkProgress.h"

namespace {

// Ranges that start at 0x1000000 and 0x2000000 can't meet, as the first ends at 0x1FFFFFE.
constexpr i32 CODE_RANGE = 0xFFFFFF;
constexpr f32 QUICK_FADE_SECONDS = 0.1f;

// Hands out the codes of a range in turn. The child with the present one is the latest.
class CCodes {
public:
    explicit CCodes(i32 first) : m_first(first) {}
    i32 Get() const { return m_first + m_count; }
    void Advance() { m_count = (m_count + 1) % CODE_RANGE; }
    bool Holds(i32 code) const { return code >= m_first && code < m_first + CODE_RANGE; }

private:
    i32 m_first;
    i32 m_count = 0;
};

// Skill 0 and ids beyond the table are turned away before a frame is made for them.
bool IsKnown(u32 skill) {
    return skill && skill < SKILLS;
}

u32 GetEndMessage(u32 msgId) {
    return msgId == UI_MSG_SKILL_COMPLETED ? GM_CTL_SKILL_PROGRESS_MSG_COMPLETE : GM_CTL_SKILL_PROGRESS_MSG_INTERRUPT;
}

// Children that lie one upon the other, the latest on top.
class CStack : public CUiCtl {
protected:
    // The layer counter just goes up, so whatever was raised last lies above its siblings.
    void Raise(FrameId childId) { FrameSetLayer(childId, m_nextLayer++); }
    // The skill is set before the start message, and the time goes along with that message. With 0
    // seconds the child is told of an instant skill instead of a running one.
    void AddSkill(u32 styles, i32 code, u32 skillId, f32 seconds /* or 0 */, f32 fadeSeconds) {
        const FrameId id = FrameCreate(m_frameId, styles, code, GmCtlSkProgressProc);
        FrameSendMsg(id, GM_CTL_SKILL_PROGRESS_MSG_SET_SKILL, skillId);
        FrameSendMsg(id, seconds > 0 ? GM_CTL_SKILL_PROGRESS_MSG_START : GM_CTL_SKILL_PROGRESS_MSG_INSTANT, &seconds);
        FrameFade(id, 0, 1, fadeSeconds, FRAME_FADE_FROM_SOURCE);
        Raise(id);
    }

private:
    i32 m_nextLayer = 0;
};

// The skills of one agent. The create parameter is the value of its id. The monitor hands it their messages: a table
// of its own would subscribe to those of all agents.
class CMonitorAgent : public CStack {
    static constexpr f32 LINGER_SECONDS = 5;

public:
    bool OnMessage(u32 msgId, FrameParam msg, void*) override {
        switch (msgId) {
            case UI_MSG_SKILL_STARTED:
                // A child under the present code means that the last warm-up got no end message.
                // The new one takes the next code so as not to clash with it.
                if (Child(m_warmups.Get())) m_warmups.Advance();
                GmSkMonitorAddSkill(m_warmups.Get(), UiMsgAs<UiMsgSkillUse>(msg).skill,
                                    UiMsgAs<UiMsgSkillWarmup>(msg).seconds);
                break;
            case UI_MSG_SKILL_INSTANT:
                GmSkMonitorAddSkill(m_instants.Get(), UiMsgAs<UiMsgSkillUse>(msg).skill, 0);
                // No end message belongs to an instant skill, so its code is given up at once.
                m_instants.Advance();
                break;
            case UI_MSG_SKILL_COMPLETED:
            case UI_MSG_SKILL_INTERRUPTED:
                // The child may be missing, for example when the start was never seen. The code
                // advances all the same, so that a second end message can't reach this child.
                if (const FrameId id = Child(m_warmups.Get())) FrameSendMsg(id, GetEndMessage(msgId));
                m_warmups.Advance();
                break;
            default:
                return false;
        }
        // Runs for all the messages above, so a UiMsgSkillWarmup must be readable as a
        // UiMsgSkillUse too.
        if (m_agentId == AvGetTarget()) HelpGuideAddRecentSkill(UiMsgAs<UiMsgSkillUse>(msg).skill);
        return false;
    }

private:
    void OnFrameCreate(FrameParam createParam) override {
        m_agentId = createParam.Value();
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
    }
    void OnFrameTimer(const FrameMsgTimer& timer) override {
        // The timer's code is the code of the child it belongs to, see GmSkMonitorAddSkill.
        if (const FrameId id = Child(static_cast<i32>(timer.code))) FrameFade(id, 1, 0, 1, FRAME_FADE_DESTROY);
    }
    void OnFrameLayout(const FrameMsgLayout& layout) override {  // an instant skill leaves the running one in sight
        const f32 shift = std::min(layout.size.width, layout.size.height) / 2;
        UiForEachChild(m_frameId, [&](FrameId id) {
            // Instant skills move right and down by half the shorter side: in a frame of 40 by 40
            // they stand at (20, -20). Their code range tells them from warm-ups.
            FrameSetRect(id, m_instants.Holds(FrameGetChildCode(id)) ? Coord2f{shift, -shift} : Coord2f{}, layout.size);
        });
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId != GM_CTL_SKILL_PROGRESS_NOTIFY_MOUSE_DOWN) return;
        // Button 0 with the callout key held calls the skill out; other clicks do nothing. The
        // child is asked which skill it shows.
        if (notify.param.As<const FrameMsgMouse>()->button || !GmChatIsCalloutKeyDown()) return;
        u32 skillId = 0;
        FrameSendMsg(notify.frameId, GM_CTL_SKILL_PROGRESS_MSG_GET_SKILL, {}, &skillId);
        CharCliSendSkillCallout(m_agentId, skillId);
    }

    void GmSkMonitorAddSkill(i32 code, u32 skillId, f32 seconds) {
        AddSkill(FRAME_STYLE_PARENT_LAYOUT, code, skillId, seconds, QUICK_FADE_SECONDS);
        // A skill stays for its own time and five seconds more: a warm-up of 2 seconds starts to
        // fade after 7, an instant one after 5.
        FrameSetTimer(m_frameId, static_cast<u32>(code), (seconds > 0 ? seconds : 0) + LINGER_SECONDS);
        FrameInvalidateLayout(m_frameId);
    }

    u32 m_agentId = 0;
    CCodes m_instants{0x1000000};
    CCodes m_warmups{0x2000000};
};

constexpr FrameMsgProc GmSkMonitorAgentProc = UiCtlProc<CMonitorAgent>;

// Follows all agents, so that a new target shows what it has begun already.
class CGmSkMonitor : public CStack {
    static constexpr i32 CHILD_MONITOR_FIRST = 0x1000000;  // + agent id

    void OnFrameCreate(FrameParam) override { FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS); }

    void OnStarted(const UiMsgSkillWarmup& warmup) {
        if (IsKnown(warmup.skill)) FrameSendMsg(GmSkMonitorAddAgent(warmup.agentId), UI_MSG_SKILL_STARTED, &warmup);
    }
    void OnInstant(const UiMsgSkillUse& use) {
        if (IsKnown(use.skill)) FrameSendMsg(GmSkMonitorAddAgent(use.agentId), UI_MSG_SKILL_INSTANT, &use);
    }
    // Ends go to the row by its code and, unlike starts, never create one.
    void OnCompleted(const UiMsgSkillUse& use) const { Send(GetCode(use.agentId), UI_MSG_SKILL_COMPLETED, &use); }
    void OnInterrupted(const UiMsgSkillUse& use) const { Send(GetCode(use.agentId), UI_MSG_SKILL_INTERRUPTED, &use); }
    void OnVanished(u32 agentId) const { UiDestroyChild(m_frameId, GetCode(agentId)); }
    void OnTarget(const UiMsgTargetChanged& change) { Select(change.manualTarget); }

    // The remainder keeps the code within the range for any agent id.
    static i32 GetCode(u32 agentId) { return CHILD_MONITOR_FIRST + static_cast<i32>(agentId % CODE_RANGE); }
    FrameId FindRow(u32 agentId) const { return Child(GetCode(agentId)); }
    // Returns the agent's row and creates it at need. One that isn't selected is transparent
    // rather than absent, so it keeps track of its skills and can be faded in when the agent
    // becomes the target.
    FrameId GmSkMonitorAddAgent(u32 agentId) {
        if (const FrameId rowId = FindRow(agentId)) return rowId;
        const FrameId rowId = FrameCreate(m_frameId, FRAME_STYLE_FILL, GetCode(agentId), GmSkMonitorAgentProc, agentId);
        if (agentId == m_selected)
            Raise(rowId);
        else
            FrameSetOpacity(rowId, 0);
        return rowId;
    }
    void Select(u32 agentId) {
        if (agentId == m_selected) return;
        // m_selected changes even when neither agent has a row: GmSkMonitorAddAgent reads it later
        // to decide whether a new row is visible.
        if (const FrameId oldId = FindRow(std::exchange(m_selected, agentId)))
            FrameFade(oldId, 1, 0, QUICK_FADE_SECONDS);
        if (const FrameId newId = FindRow(agentId)) {
            FrameFade(newId, 0, 1, QUICK_FADE_SECONDS);
            Raise(newId);
        }
    }

    u32 m_selected = AvGetManualTarget();

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_SKILL_STARTED, &CGmSkMonitor::OnStarted>(),
                                             UiOn<UI_MSG_SKILL_INSTANT, &CGmSkMonitor::OnInstant>(),
                                             UiOn<UI_MSG_SKILL_COMPLETED, &CGmSkMonitor::OnCompleted>(),
                                             UiOn<UI_MSG_SKILL_INTERRUPTED, &CGmSkMonitor::OnInterrupted>(),
                                             UiOn<UI_MSG_AGENT_VIEW_DESTROYED, &CGmSkMonitor::OnVanished>(),
                                             UiOn<UI_MSG_TARGET_CHANGED, &CGmSkMonitor::OnTarget>()};
};

class CGmSkWarmup : public CStack {
    static constexpr f32 SHORTEST_SECONDS = 1.5f;
    static constexpr f32 LEAST_HEIGHT = 20;

    void OnFrameCreate(FrameParam) override { FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS); }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        // A full bar fades by itself, without waiting for the message that the skill is completed.
        if (notify.notifyId == GM_CTL_SKILL_PROGRESS_NOTIFY_FULL) FadeOut(notify.frameId, 1);
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        // The least height is applied last and so wins even over the room offered.
        const auto [width, height] = measure.maxSize;
        *measure.size = {width, std::max(std::min(height, width * HUD_BAR_THICKNESS), LEAST_HEIGHT)};
    }

    void OnStarted(const UiMsgSkillWarmup& warmup) {
        if (warmup.agentId != CharCliAgentGetControlled()) return;
        // Written as a negation so that a time that is not a number fails as well. 1.5 seconds
        // pass, 1.4 don't.
        if (!IsKnown(warmup.skill) || !(warmup.seconds >= SHORTEST_SECONDS)) return;
        // Advancing first keeps the new child apart from an older one that may still be fading.
        m_codes.Advance();
        AddSkill(FRAME_STYLE_FILL | GM_CTL_SKILL_PROGRESS_STYLE_NO_ICON, m_codes.Get(), warmup.skill, warmup.seconds,
                 1);
    }
    void OnCompleted(const UiMsgSkillUse& use) {
        if (use.agentId == CharCliAgentGetControlled()) End(UI_MSG_SKILL_COMPLETED);
    }
    void OnInterrupted(const UiMsgSkillUse& use) {
        if (use.agentId == CharCliAgentGetControlled()) End(UI_MSG_SKILL_INTERRUPTED);
    }
    // Also called for skills too short to have a child; then just the code advances. An
    // interrupted skill fades over two seconds instead of one and so can be seen for longer.
    void End(u32 msgId) {
        if (const FrameId id = Child(m_codes.Get())) {
            FrameSendMsg(id, GetEndMessage(msgId));
            FadeOut(id, msgId == UI_MSG_SKILL_COMPLETED ? 1 : 2);
        }
        m_codes.Advance();
    }
    static void FadeOut(FrameId id, f32 seconds) {
        FrameFade(id, 1, 0, seconds, FRAME_FADE_DESTROY | FRAME_FADE_FROM_SOURCE);
    }

    CCodes m_codes{0x1000000};

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_SKILL_STARTED, &CGmSkWarmup::OnStarted>(),
                                             UiOn<UI_MSG_SKILL_COMPLETED, &CGmSkWarmup::OnCompleted>(),
                                             UiOn<UI_MSG_SKILL_INTERRUPTED, &CGmSkWarmup::OnInterrupted>()};
};

}  // namespace

u32 GmSkMonitorProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGmSkMonitor>(hdr, msg, out);
}

u32 GmSkWarmupProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGmSkWarmup>(hdr, msg, out);
}
