#pragma once
#include "Base/Handle.h"
#include "View/CpsApi.h"

// A character outside of the game world, as the player will see it there: in the selection, and while it is created. It
// is put together from its looks and clothes, and stands idle. Whoever keeps one holds a reference. Until it has got
// its looks there is nothing to dress or to play.
//
//   CUiChModel* model = new CUiChModel;
//   model->AddRef();
//   model->SetAppearance(summary.Get().appearance);
//   ...
//   model->Animate(seconds, &renderList);  // once a frame, after CpsUpdate
//   ...
//   model->Release();

constexpr u32 UI_CH_MODEL_SEQUENCES = 7;
constexpr u32 UI_CH_MODEL_IDLE = 1;  // the list that it begins with

class CUiChModel : public CRefObject {
public:
    CUiChModel();

    void SetAppearance(u32 appearance);
    void SetStarterEquipment(u32 chapter, u32 color);  // another colour than those of the creation: a random one
    void SetCompositeItem(u32 compositeId, u32 color, u32 dye);
    void SetItem(u32 itemId, u32 slot);  // of the item client; 0: none
    void ClearItems();
    void Link(u32 fileId);  // something else that it carries; nothing while its file is missing

    void SetPosition(const Coord3f& position, const Coord3f& forward);
    void SetOpacity(f32 opacity) { m_targetOpacity = opacity; }  // it fades there
    void SetEffect(bool on);
    void SetSequences(u32 sequence, std::span<const u32> ids);
    void PlayIdle(u32 sequence, u32 flags);        // one of the list, by chance; EModelPlay
    void Restart() { m_isRestarting = true; }      // somewhere in the sequence, so that several don't move alike
    void Animate(f32 seconds, ModelList* models);  // may be null

    void GetModels(ModelList* models) const;  // appends those of the last Animate
    void GetActionPoints(u32 id, TArray<Coord3f>* positions, TArray<Coord3f>* directions) const;
    f32 GetScale() const;
    f32 GetHeight() const;  // 0 until it has been drawn
    struct Heights {
        f32 current = 0;
        f32 smallest = 0, tallest = 0;  // that it could have
    };
    Heights GetHeightRange() const;  // the same
    void MakeControlled();           // where a composite may be null, it is this one's

private:
    ~CUiChModel() override;
    void ReleaseModels();

    u32 m_appearance = 0;
    u32 m_items[CPS_EQUIP_SLOTS] = {};
    HCompositePlayer m_composite;
    HModel m_model, m_linked;
    ModelList m_models;
    Coord3f m_position, m_forward{0, 1, 0};
    bool m_isRestarting = false;
    bool m_hasEffect = false;
    f32 m_targetOpacity = 1, m_opacity = 1;
    TArray<u32> m_sequence[UI_CH_MODEL_SEQUENCES];
    u32 m_sequenceIndex = 0;
    f32 m_time = 0, m_duration = 0;  // of the sequence, in seconds
};
