#include <SDL.h>

#include "Event/OsInput.h"
#include "Game/Char/CharAskWire.h"
#include "Game/Party/PartyWire.h"
#include "Game/RealmPlay.h"
#include "Game/Trade/TradeWire.h"
#include "Interface/RandomRuns.h"
#include "Interface/Talking.h"
#include "Interface/ToCreation.h"
#include "Realm/Game/Walking.h"

// A player who presses, clicks, drags and types anything anywhere, while his connection breaks now and then: whatever
// it is, the game goes on.
//
//   GALLIUM_NOOP=1 QZ_TEST_SECONDS=3600 QZ_TEST_FRAMES=5000 build/dev/bin/TestInterface --gtest_filter=*Monkey*
//
// goes on for an hour at each place. Nothing is drawn then, so that it is quick.

namespace {

constexpr char16_t COMPANION[] = u"Corin Reedcutter";
constexpr f32 TITLE_BAR = 32;  // there he could quit

class CMonkey {
public:
    explicit CMonkey(CChance& chance) : m_chance(chance) {}

    void Act() {
        if (m_hasCompany) UseCompany();
        for (u32 i = Below(4); i--;)
            ActOnce();
    }

private:
    u32 Below(std::size_t end) { return m_chance.Below(end); }
    auto& Pick(auto& choices) { return m_chance.Pick(choices); }

    // As the realm has him, once he stands somewhere.
    static Player* FindOwn() {
        const auto isOwn = [](const auto& p) { return p->session && p->agent && p->character != COMPANION; };
        const auto& players = GetRealm().players.GetAll();
        const auto found = std::ranges::find_if(players, isOwn);
        return CInGame::IsInGame() && found != players.end() ? found->get() : nullptr;
    }

    // Another player in the same town, who trades, invites, comes and goes.
    void UseCompany() {
        const Player* const own = FindOwn();
        if (!own || !own->zone->map.isOutpost || Below(3)) return;
        if (m_companion && (!m_companion->IsPlaying() || !Below(300))) m_companion.reset();
        if (!m_companion) m_companion = std::make_unique<CTestPlayer>(GetRealm(), COMPANION, own->mapId);
        CTestPlayer& other = *m_companion;
        if (!other->agent || other->zone != own->zone) return;
        switch (Below(12)) {
            case 0:
                other.Ask(CharAskTrade{.agentId = own->agent->id});
                break;
            case 1:
                other.Ask(TradeCmdAgree{.partnerNumber = own->number});
                break;
            case 2:
                other.Ask(TradeCmdAddItem{.itemId = other.GetItemId(u"Iron"), .count = 1 + Below(3)});
                break;
            case 3:
                other.Ask(TradeCmdSubmit{.gold = Below(50)});
                break;
            case 4:
                other.Ask(TradeCmdAccept{});
                break;
            case 5:
                if (!Below(4)) other.Ask(TradeCmdCancel{});
                break;
            case 6:
                other.Ask(PartyCmdInvitePlayer{.playerNumber = own->number});
                break;
            case 7:
                other.Ask(PartyCmdAcceptInvitation{.party = own->party->number});
                break;
            case 8:
                if (!Below(3)) other.Ask(PartyCmdLeave{});
                break;
            default:
                MsgConnSend(MSG_CHANNEL_GAME, CharAskTrade{.agentId = other->agent->id});
        }
        other.Forget();
    }

    void ActOnce() {
        switch (Below(24)) {
            case 0:
            case 1:
            case 2:
            case 3:
                return Key();
            case 4:
                return Text();
            case 5:
            case 6:
                return Drag();
            case 7:
                return Wheel();
            case 8:
                return Move();
            case 9:
                return Hold();
            case 10:
                return Below(10) ? Click() : UseWindow();
            case 11:
                return Below(30) ? Click() : TroubleNetwork();
            case 12:
            case 13:
                return PostButton("press", OS_INPUT_MOUSE_DOWN);
            case 14:
                return PostButton("release", OS_INPUT_MOUSE_UP);
            case 15:
                return Below(4) ? Click() : Approach();
            case 16:
                return m_hasPad ? UsePad() : Click();
            default:
                return Click();
        }
    }

    static bool IsOnScreen(const Coord2f& point) {
        const Size2f screen = FrameGetScreenSize();
        return point.x >= 0 && point.x < screen.width && point.y >= 0 && point.y < screen.height - TITLE_BAR;
    }
    // He often goes on where he is, or in the same window.
    Coord2f GetPoint() {
        if (!IsOnScreen(m_lastPoint) || Below(5)) m_lastPoint = FindPoint();
        return m_lastPoint;
    }
    FrameId FindBranch() {
        const FrameId whole = FrameGetParent(s_stageId);
        FrameId id = Below(2) ? m_lastFrame : whole;
        for (u32 up = Below(4); up-- && FrameIsValid(id) && id != whole;)
            id = FrameGetParent(id);
        return FrameIsValid(id) && FrameIsVisible(id) ? id : whole;
    }
    // On a frame that can be seen, so that small ones are hit as often as large ones; now and then anywhere.
    Coord2f FindPoint() {
        if (Below(5)) {
            m_frames.clear();
            Collect(FindBranch());
            const FrameId id = m_lastFrame = m_frames[Below(m_frames.size())];
            Size2f size;
            FrameGetGeometry(id, nullptr, &size);
            const Coord2f point = FrameMapPoint(
                id, {size.width * static_cast<f32>(Below(100)) / 100, size.height * static_cast<f32>(Below(100)) / 100},
                FRAME_ROOT);
            if (IsOnScreen(point)) return point;
        }
        const Size2f screen = FrameGetScreenSize();
        return {static_cast<f32>(Below(static_cast<u32>(screen.width))) + 0.5f,
                static_cast<f32>(Below(static_cast<u32>(screen.height - TITLE_BAR))) + 0.5f};
    }
    void Collect(FrameId parentId) {
        m_frames.push_back(parentId);
        for (const FrameId id : GetChildren(parentId))
            if (FrameIsShown(id)) Collect(id);
    }

    u32 GetModifiers() {
        constexpr u32 CHOICES[] = {0,
                                   0,
                                   0,
                                   0,
                                   0,
                                   EVENT_MODIFIER_ALT,
                                   EVENT_MODIFIER_CTRL,
                                   EVENT_MODIFIER_SHIFT,
                                   EVENT_MODIFIER_CTRL | EVENT_MODIFIER_SHIFT};
        return Pick(CHOICES);
    }
    u32 GetButton() {
        constexpr u32 CHOICES[] = {0, 0, 0, 0, 0, 0, 2, 2, 1, 3};
        return Pick(CHOICES);
    }
    // As the window's messages bring it.
    static void Post(u32 type, Coord2f point, u32 a = 0, u32 b = 0) {
        const Coord2u size = EventGetClientSize();
        const Coord2f fraction = FrameScreenFraction(point);
        OsInputPost({.type = type,
                     .x = static_cast<i32>(fraction.x * static_cast<f32>(size.x)),
                     .y = static_cast<i32>((1 - fraction.y) * static_cast<f32>(size.y)),
                     .a = a,
                     .b = b});
    }
    static void PostKey(u32 key, u32 modifiers = 0) {
        for (u32 modifier = KEY_ALT; modifier <= KEY_SHIFT; ++modifier)
            if (modifiers >> modifier & 1) OsInputPost({.type = OS_INPUT_KEY_DOWN, .a = modifier});
        const bool hasSign = modifiers == EVENT_MODIFIER_SHIFT && key >= '1' && key <= '5';
        OsInputPost({.type = OS_INPUT_KEY_DOWN, .x = hasSign ? u"!@#$%"[key - '1'] : 0, .a = key});
        OsInputPost({.type = OS_INPUT_KEY_UP, .a = key});
        for (u32 modifier = KEY_ALT; modifier <= KEY_SHIFT; ++modifier)
            if (modifiers >> modifier & 1) OsInputPost({.type = OS_INPUT_KEY_UP, .a = modifier});
    }

    // Of one button, while others may be down.
    void PostButton(const char* name, u32 type) {
        const Coord2f point = GetPoint();
        const u32 button = GetButton();
        std::fprintf(stderr, " %s%u(%.0f,%.0f)", name, button, static_cast<f64>(point.x), static_cast<f64>(point.y));
        Post(OS_INPUT_MOUSE_MOVE, point);
        Post(type, point, button);
    }
    // He goes to somebody or something, to talk, to fight or to open it.
    void Approach() {
        const Player* const own = FindOwn();
        if (!own) return;
        std::vector<const Agent*> others;
        for (const auto& [id, agent] : own->zone->agents)
            if (agent.person || agent.gadget) others.push_back(&agent);
        if (others.empty()) return;
        const Agent& other = *Pick(others);
        std::fprintf(stderr, " approach%u", other.id);
        WalkPlace(*own->agent, other.point + Coord2f{TALK_REACH / 2, 0});
        CharCliActionInteract(other.id, 0);
    }
    void UsePad() {
        static SDL_Joystick* s_pad;
        if (!s_pad)
            s_pad = SDL_JoystickOpen(SDL_JoystickAttachVirtual(SDL_JOYSTICK_TYPE_GAMECONTROLLER,
                                                               SDL_CONTROLLER_AXIS_MAX, SDL_CONTROLLER_BUTTON_MAX, 0));
        if (!s_pad) return;
        if (!Below(5)) {
            const int axis = static_cast<int>(Below(SDL_CONTROLLER_AXIS_MAX));
            const i32 value = Below(3) ? static_cast<i32>(Below(65536)) - 32768 : 0;
            std::fprintf(stderr, " axis%d=%d", axis, value);
            SDL_JoystickSetVirtualAxis(s_pad, axis, static_cast<Sint16>(value));
            return;
        }
        const int button = static_cast<int>(Below(SDL_CONTROLLER_BUTTON_MAX));
        const bool isDown = Below(2);
        std::fprintf(stderr, " pad%d=%d", button, isDown);
        SDL_JoystickSetVirtualButton(s_pad, button, isDown);
    }
    void Click() {
        const Coord2f point = GetPoint();
        const u32 button = GetButton();
        std::fprintf(stderr, " click%u(%.0f,%.0f)", button, static_cast<f64>(point.x), static_cast<f64>(point.y));
        Post(OS_INPUT_MOUSE_MOVE, point);
        for (u32 isDouble = 0; isDouble <= !Below(4); ++isDouble) {
            Post(OS_INPUT_MOUSE_DOWN, point, button, isDouble);
            Post(OS_INPUT_MOUSE_UP, point, button);
        }
    }
    void Drag() {
        const Coord2f from = GetPoint(), to = GetPoint();
        const u32 button = GetButton();
        std::fprintf(stderr, " drag%u(%.0f,%.0f-%.0f,%.0f)", button, static_cast<f64>(from.x), static_cast<f64>(from.y),
                     static_cast<f64>(to.x), static_cast<f64>(to.y));
        Post(OS_INPUT_MOUSE_MOVE, from);
        Post(OS_INPUT_MOUSE_DOWN, from, button);
        for (const f32 part : {0.1f, 0.5f, 1.0f})
            Post(OS_INPUT_MOUSE_MOVE, from + (to - from) * part);
        if (!Below(6)) PostKey(KEY_ESCAPE);
        if (Below(6)) Post(OS_INPUT_MOUSE_UP, to, button);  // else it stays down until some later time
    }
    void Wheel() {
        std::fprintf(stderr, " wheel");
        Post(OS_INPUT_MOUSE_WHEEL, GetPoint(), static_cast<u32>(120 * (static_cast<i32>(Below(11)) - 5)));
    }
    void Move() {
        const Coord2f point = GetPoint();
        std::fprintf(stderr, " at(%.0f,%.0f)", static_cast<f64>(point.x), static_cast<f64>(point.y));
        Post(OS_INPUT_MOUSE_MOVE, point);
        if (!Below(10)) OsInputPost({.type = OS_INPUT_MOUSE_LEAVE});
    }
    void TroubleNetwork() {
        std::fprintf(stderr, " network");
        if (Below(2))
            CInGame::Get().CutConnections();
        else
            CInGame::Get().deafUntilMs = PlatTimeMs() + Below(5000);
    }
    // He goes to another program and comes back, or makes the window larger or smaller.
    void UseWindow() {
        if (Below(2)) {
            std::fprintf(stderr, " away");
            for (const u32 type : {OS_INPUT_ACTIVATE_PROGRAM, OS_INPUT_ACTIVATE, OS_INPUT_FOCUS_LOST})
                OsInputPost({.type = type});
            OsInputPost({.type = OS_INPUT_MOUSE_RELEASED});
            for (const u32 type : {OS_INPUT_ACTIVATE_PROGRAM, OS_INPUT_ACTIVATE, OS_INPUT_FOCUS_GAINED})
                OsInputPost({.type = type, .a = 1});
            return;
        }
        constexpr Coord2i SIZES[] = {{1024, 768}, {1280, 720}, {800, 600}, {640, 480}, {320, 200}, {1920, 1080}};
        const Coord2i size = Pick(SIZES);
        std::fprintf(stderr, " size%d", size.x);
        PlatWindowSetRect(static_cast<PlatWindow*>(GrDeviceGetWindow({})), {0, 0, size.x, size.y});
    }

    u32 GetKey() {
        constexpr u32 CHOICES[] = {KEY_ESCAPE, KEY_ESCAPE, KEY_ENTER, KEY_ENTER, KEY_TAB,       KEY_SPACE, KEY_DELETE,
                                   KEY_UP,     KEY_DOWN,   KEY_LEFT,  KEY_RIGHT, KEY_BACKSPACE, KEY_HOME,  KEY_END};
        switch (Below(4)) {
            case 0:
                return Pick(CHOICES);
            case 1:
                return KEY_F1 + Below(12);
            case 2:
                return Below(KEY_UNKNOWN);
            default:
                return 'A' + Below(26);
        }
    }
    void Key() {
        const u32 key = GetKey(), modifiers = GetModifiers();
        std::fprintf(stderr, " key%u+%u", key, modifiers);
        PostKey(key, modifiers);
    }
    // A key that goes up at some later time, and the one before.
    void Hold() {
        const u32 key = GetKey();
        std::fprintf(stderr, " hold%u", key);
        OsInputPost({.type = OS_INPUT_KEY_UP, .a = std::exchange(m_held, key)});
        OsInputPost({.type = OS_INPUT_KEY_DOWN, .a = key});
    }
    void Text() {
        constexpr std::u16string_view CHOICES[] = {u"Anna Of The Tarn",
                                                   u"Wren Willowby",
                                                   u"4294967295",
                                                   u"-1",
                                                   u"0",
                                                   u"99999999999999999999",
                                                   u"/invite",
                                                   u"/age",
                                                   u"/dance*",
                                                   u"/w a b",
                                                   u"<b>",
                                                   u"%s%n\\[}",
                                                   u"\xD800\xFFFF\x0001",
                                                   u"New Name",
                                                   u"secret7",
                                                   u"anna@example.org"};
        std::u16string text(Pick(CHOICES));
        if (!Below(20)) text.append(5000, u'x');
        std::fprintf(stderr, " text%u", static_cast<u32>(text.size()));
        for (const char16_t character : text)
            OsInputPost({.type = OS_INPUT_CHAR, .a = character});
        if (Below(2)) PostKey(KEY_ENTER);
    }

    CChance& m_chance;
    std::vector<FrameId> m_frames;
    u32 m_held = KEY_UNKNOWN;
    Coord2f m_lastPoint = {-1, -1};
    FrameId m_lastFrame = 0;
    const bool m_hasPad = !Below(3), m_hasCompany = Below(2);
    std::unique_ptr<CTestPlayer> m_companion;
};

}  // namespace

struct MonkeyPlace {
    const char* name;
    CInGame::Options start;
    std::vector<GameStep> way = {};
};
inline void PrintTo(const MonkeyPlace& place, std::ostream* out) {
    *out << place.name;
}

class MonkeyDeathTest : public RandomRunsDeathTest, public testing::WithParamInterface<MonkeyPlace> {};

TEST_P(MonkeyDeathTest, CantEndTheGame) {
    PlayRuns(GetParam().start, [](CChance& chance) {
        std::vector<GameStep> steps = GetParam().way;
        const auto act = [monkey = std::make_shared<CMonkey>(chance)] {
            monkey->Act();
            std::fprintf(stderr, "\n");
            return true;
        };
        steps.insert(steps.end(), GetSetting("QZ_TEST_FRAMES", 150), Until("a frame", act));
        return steps;
    });
}

static bool IsAtSelection() {
    return FrameGetChild(UiGameGetScreen(GAME_CHILD_PREGAME), PREGAME_CHILD_CHAR_SELECT) != 0;
}

static const MonkeyPlace PLACES[] = {
    {"Login", {.entersGame = false}},
    {"Selection", {.entersGame = false}, {Until("the selection", IsAtSelection)}},
    {"Creation", {.entersGame = false}, {OpenCreation()}},
    {"Landing", {.mapId = 0}},
    {"Hollow", {.mapId = 1}},
    {"Quay", {.mapId = 2}},
    {"SaltMine", {.mapId = 3}},
    {"DrillYard", {.mapId = 4, .character = u"Mina Lute", .email = u"troupe@example.org"}},
    {"RingField", {.mapId = 5}},
    {"Hall", {.mapId = 2, .character = u"Tormod Longoar", .email = u"tormod@example.org"}},
    {"Touch", {.mapId = 0, .character = u"Ylva Thornapple", .email = u"ylva@example.org"}},
};
INSTANTIATE_TEST_SUITE_P(In, MonkeyDeathTest, testing::ValuesIn(PLACES),
                         [](const auto& place) { return std::string(place.param.name); });
