#pragma once
#include "View/AvAgent.h"

// What can be seen of an item on the ground. It may have to wait until its source lets it fall: a chest that opens or a
// creature that dies.

class CAvItem final : public CAvAgent {
public:
    CAvItem(u32 agentId, u32 itemId);
    ~CAvItem() override;

    bool GetSelectionArt(u32 variant, GrColor* color) override;
    void GetLabels(AvLabel* label, AvLabel* target) override;
    void Update(f32 seconds) override;
    void RebuildModel() override;
    bool HitTest(const Coord3f& start, const Coord3f& direction, f32* distance) override;
    bool Render(bool isHidden, f32 seconds, ModelList* models) override;
    bool MatchFilter(u32 mask, f32* weight) override;
    void OnTrigger(CTrigger* trigger) override;

    void SetOwner(u32 agentId);  // who may take it; 0: anybody
    void Appear(bool withDrop);
    void HoldForPickup(u32 characterAgent);  // until that character has bent down
    void RemoveUnlessPicked();               // perhaps deletes the view
    void RefreshLabel();
    u32 GetItemId() const { return m_itemId; }

private:
    void FinishAppear();
    bool IsForPlayer() const;

    u32 m_owner = 0;
    const u32 m_itemId;
    HModel m_dropModel;  // in which it falls
    HModel m_glowModel;
};

void ItemWaitForSource(u32 itemAgent, u32 sourceAgent);
void ItemsRelease(u32 sourceAgent);  // what waits in it appears
void ItemsPickedUp(u32 characterAgent);
void ItemViewsShutdown();
