#pragma once
#include "Content/MapFrame.h"
#include "Content/World.h"
#include "Game/CharRun.h"
#include "Graphics/GrModel.h"
#include "View/AvApi.h"
#include "View/CpsApi.h"

// The agents of a map as a server reports them, on the meadow of the sample world. Anna is agent 7, and the game view
// follows her.
class Views : public SampleWorld {
protected:
    static constexpr Coord2u DIMS = {640, 320};
    static constexpr Coord2f MEADOW = {6900, 5150};

    Views() {
        MapOpenOrCreate(ConstFileName(FILE_MAP));
        AgWorldSetBounds(MapGetRect());
        ModelEffectsStartup(FILE_MODEL_EFFECTS, nullptr);
        CpsStartup();
        AvSetPrefValue(AV_PREF_SHADOWS, 3);
        AvStartup();
    }
    ~Views() override {
        AvShutdown();
        CpsShutdown();
        ModelEffectsStartup(0, nullptr);
        MapDestroy();
        ModelShutdown();
    }

    void AddAnna() {
        m_run.Receive(m_run.Player());
        m_run.Receive(CharMsgOwn{.agentId = CCharRun::AGENT, .chapter = 1});
        m_run.Receive(m_run.Professions(CCharRun::AGENT, 1, 3));
        Add(CCharRun::AGENT, CHAR_CLASS_PLAYER + CCharRun::PLAYER, {});
        m_run.Receive(CharMsgControl{.agentId = CCharRun::AGENT});
    }
    void Add(u32 agentId, u32 classId, Coord2f place, const char* team = "blue", f32 angle = -1.5f) {
        AgentMsgCreate msg = m_run.Agent(agentId, classId, team);
        msg.point[0] = MEADOW.x + place.x;
        msg.point[1] = MEADOW.y + place.y;
        msg.angle = angle;
        m_run.Receive(msg);
    }
    void Pass(f32 seconds) {
        const u32 ms = static_cast<u32>(seconds * 1000);
        m_run.Pass(ms);
        AgentAdvance(ms);
        AvUpdate(seconds);
    }

    // Both as seen from the middle of the meadow, and up is up.
    void LookFrom(const Coord3f& eye, const Coord3f& target) {
        const f32 ground = MapGetAltitude({MEADOW.x, MEADOW.y, 0}, 1);
        const auto place = [&](const Coord3f& p) { return Coord3f{MEADOW.x + p.x, MEADOW.y + p.y, ground - p.z}; };
        m_eye = place(eye);
        m_target = place(target);
    }

    void Draw() {
        MapSetTerrainBudget(2);
        ModelSuspendMaterialWait(true);
        for (u32 i = 0; i < 40; ++i) {  // pictures come from files, and are painted some at a time
            CpsUpdate();
            GrDeviceEndFrame({});
            usleep(2000);
        }
        for (u32 frame = 0; frame < 24; ++frame) {
            const f32 seconds = frame < 20 ? 0.05f : 0;
            Pass(seconds);
            DrawMapFrame(seconds, m_eye, m_target, 0.8f, [&](ModelList* models) {
                AvSetCamera(m_eye, m_target);
                u32 first, count;
                AvCollectRender(seconds, models, &first, &count);
                GrModelsSetFrustum(models->Span());
            });
            GrDeviceEndFrame({});
        }
        ModelSuspendMaterialWait(false);
    }

    const CPictureDevice m_device{DIMS, "View"};
    Coord3f m_eye, m_target;
    CCharRun m_run;
};
