#pragma once
#include <vector>

#include "Map/MapFade.h"
#include "View/AvAgent.h"

// What can be seen of a gadget: a chest that opens, a lever, a machine that throws things.

class CAvGadget final : public CAvAgent {
public:
    CAvGadget(u32 agentId, u32 kind);
    ~CAvGadget() override;

    bool GetSelectionArt(u32 variant, GrColor* color) override;
    void GetLabels(AvLabel* label, AvLabel* target) override;
    void RebuildModel() override;
    void Shutdown() override;
    bool Render(bool isHidden, f32 seconds, ModelList* models) override;
    bool MatchFilter(u32 mask, f32* weight) override;
    void OnTrigger(CTrigger* trigger) override;

    void PlayIdle(u32 flags);  // EGadgetPlay
    void PlayOpen(u32 flags);
    void Launch();                                                                // it throws something,
    void QueueProjectile(const MapPoint& target, f32 flightSeconds, u32 effect);  // which flies there,
    using Callback = void (*)(u32 value);                                         // and does something where it lands
    void QueueLaunchCallback(Callback callback, u32 value);
    void SetDye(u32 colorId);  // of teams, 0: its own colours
    void SetTeamColours(u32 teamToken);
    void SetDisabled(bool on);
    u32 GetKindFlags() const { return m_kindFlags; }
    bool HasOpened() const { return m_isOpen && !CountTriggers(TRIGGER_TYPE_GADGET_OPENED); }

private:
    void Throw();
    void Paint();
    u32 CountTriggers(ETriggerType type) const;
    void AddTrigger(ETriggerType type, f32 delay);

    const u32 m_kind;
    const u32 m_kindFlags;
    CMapFade m_fade;
    bool m_isOpen = false;
    u32 m_dye = 0, m_teamToken = 0;  // whose colours it shows; 0: its own
    struct Shot {
        MapPoint target = {};
        f32 seconds = 0;
        u32 effect = 0;
    };
    std::vector<Shot> m_shots;
    struct Landing {
        Callback callback = nullptr;
        u32 value = 0;
    };
    std::vector<Landing> m_landings;  // one for each shot
    TList<CTrigger> m_triggers{&CTrigger::ownerLink};
};
