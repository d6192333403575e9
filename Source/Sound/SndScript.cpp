#include "Sound/SndScriptInternal.h"

#include <algorithm>

#include "Base/File.h"
#include "Base/Path.h"
#include "Base/Str.h"
#include "Base/Time.h"
#include "Sound/SndMusicInternal.h"
#include "Sound/SndReverbInternal.h"
#include "Sound/SndUtilityInternal.h"

constexpr u32 CODE_KEY = HANDLE_KEY("scod");
constexpr u32 CONTEXT_KEY = HANDLE_KEY("sctx");
constexpr u32 MAX_STACK = 32;
constexpr u32 MAX_REGISTERS = 32;
constexpr u32 MAX_INSTRUCTIONS = 500;  // in one run
constexpr i32 MAX_WAIT_MS = 300'000;
constexpr u32 WAIT_FOR_CHILDREN_MS = 500;
constexpr u32 WAIT_FOR_END_MS = 100;
constexpr u32 ENDED = 0xFFFFFFFF;
constexpr u32 MODE_OF_CATEGORY = 3;
constexpr f32 RANGE_UNIT = 12;
// What a script takes over from the sound that it stands for.
constexpr u32 INHERITED = SND_FLAG_HANDLELESS | SND_FLAG_FILTER | SND_FLAG_NO_INTERRUPT | SND_FLAG_PRIORITY;
constexpr u32 MODE_FLAGS[] = {0, SND_FLAG_3D | SND_FLAG_RANGED, SND_FLAG_3D | SND_FLAG_RANGED | SND_FLAG_MOVING};

namespace {

struct ScriptCode final : CRefObject {
    std::vector<u8> code;  // ends with SND_OP_STOP
    std::vector<std::u16string> names;
    char16_t folder[PATH_CHARS] = {};
};

class CScriptContext final : public CRefObject {
public:
    CScriptContext(HSndScriptCode code, const Coord3f& position, f32 range, u32 flags);
    ~CScriptContext() override;
    u32 Run();
    void Stop(u32 fadeMs);
    void Reset();
    void SetValue(u32 key, i32 value);
    i32 GetValue(u32 key) const;

    SndPlayInfo m_info;  // of what it plays next
    std::vector<HSound> m_children;
    HMusic m_music;
    bool m_hasNewEnvironment = false;
    u32 m_environment = 0xFFFFFFFF;

private:
    void Push(i32 value);
    i32 Pop();
    f32 PopPart(f32 min, f32 max);
    i32 PopVolume();
    i32& Top() { return m_stack[m_depth ? m_depth - 1 : 0]; }
    void Execute(u8 op, const u8* operand, u32* waitMs);
    void PlayName(u32 index);
    void PlayMusic(u32 index, u32 flags, i32 a, i32 b, i32 c);
    bool GetPath(u32 index, char16_t* path) const;
    void CloseEnded();
    void CloseAll(u32 fadeMs);
    bool HasChildren() const { return !m_children.empty() || m_music; }

    const HSndScriptCode m_code;
    const ScriptCode& m_program;
    const u32 m_savedFlags;
    u32 m_mode = MODE_OF_CATEGORY;
    u32 m_pc = 0;
    u32 m_depth = 0;
    i32 m_stack[MAX_STACK] = {};
    i32 m_registers[MAX_REGISTERS] = {};
    std::vector<std::pair<u32, i32>> m_values;  // a few, by their keys
};

}  // namespace

static CRandom s_random(1);

void SndScriptSeed(u32 seed) {
    s_random.Init(seed);
}

static i32 Random(i32 a, i32 b) {
    return s_random.Range(std::min(a, b), std::max(a, b));
}

// Numbers wrap: a script may add what it likes.
static i32 Add(i32 a, i32 b) {
    return static_cast<i32>(static_cast<u32>(a) + static_cast<u32>(b));
}
static i32 Subtract(i32 a, i32 b) {
    return static_cast<i32>(static_cast<u32>(a) - static_cast<u32>(b));
}

static u32 GetOperandBytes(u8 op) {
    if (op <= SND_OP_SET) return 1;
    if (op == SND_OP_PUSH) return 4;
    return op >= SND_OP_JUMP_IF_ZERO && op <= SND_OP_JUMP ? 2 : 0;
}

// ---- Programs ----

HSndScriptCode SndScriptLoad(const char16_t* fileName, HRiff file) {
    ScriptCode* script = new ScriptCode;
    if (!ExtractArchiveFileId(fileName)) PathGetDir(script->folder, fileName, PATH_CHARS);

    const std::span<const u8> names = RiffChunkLock(file, SND_SCRIPT_CHUNK_NAMES);
    for (CByteReader reader(names); reader.Left() >= 2;) {  // the last name may lack its terminator
        std::u16string name;
        for (u16 c; reader.Left() >= 2 && (c = reader.Read<u16>());)
            name.push_back(c);
        script->names.push_back(name);
    }
    if (!names.empty()) RiffChunkUnlock(file, SND_SCRIPT_CHUNK_NAMES);

    const std::span<const u8> code = RiffChunkLock(file, SND_SCRIPT_CHUNK_CODE);
    script->code.assign(code.begin(), code.end());
    script->code.push_back(SND_OP_STOP);
    if (!code.empty()) RiffChunkUnlock(file, SND_SCRIPT_CHUNK_CODE);
    return HandleCreate<HSndScriptCode>(script, "HSndScriptCode", CODE_KEY);
}

// ---- A running program ----

CScriptContext::CScriptContext(HSndScriptCode code, const Coord3f& position, f32 range, u32 flags)
    : m_code(HandleDuplicate(code)),
      m_program(*HandleGet<ScriptCode>(code, CODE_KEY)),
      m_savedFlags((flags & INHERITED) | 1) {
    m_info.position = position;
    m_info.range = range;
    m_info.flags = m_savedFlags;
}

CScriptContext::~CScriptContext() {
    CloseAll(0);
    HandleClose(m_code);
}

void CScriptContext::CloseAll(u32 fadeMs) {
    std::vector<HSound> children;
    children.swap(m_children);
    for (const HSound child : children) {
        SndStop(child, fadeMs);
        HandleClose(child);
    }
    const HMusic music = m_music;
    m_music = {};
    HandleCloseSafe(music);
}

void CScriptContext::CloseEnded() {
    std::erase_if(m_children, [](HSound child) {
        if (SndIsPlaying(child)) return false;
        HandleClose(child);
        return true;
    });
    if (m_music && !SndMusicIsPlaying(m_music)) {
        HandleClose(m_music);
        m_music = {};
    }
}

void CScriptContext::Stop(u32 fadeMs) {
    m_pc = ENDED;
    CloseAll(fadeMs);
}

void CScriptContext::Reset() {
    m_pc = 0;
    m_depth = 0;
    std::fill_n(m_stack, 8, 0);
    std::fill_n(m_registers, 8, 0);
    CloseAll(0);
}

void CScriptContext::Push(i32 value) {
    if (m_depth < MAX_STACK) m_stack[m_depth++] = value;
}

i32 CScriptContext::Pop() {
    return m_stack[m_depth ? --m_depth : 0];
}

f32 CScriptContext::PopPart(f32 min, f32 max) {
    const f32 value = static_cast<f32>(Pop()) / 100;
    return value >= min && value <= max ? value : min;
}

i32 CScriptContext::PopVolume() {
    const i32 volume = Pop();
    return volume >= SND_SILENCE && volume <= 0 ? volume : SND_SILENCE;
}

// Once the program has ended, what still plays keeps it.
u32 CScriptContext::Run() {
    CloseEnded();
    const std::vector<u8>& code = m_program.code;
    for (u32 i = 0; i < MAX_INSTRUCTIONS && m_pc < code.size(); ++i) {
        const u8 op = code[m_pc];
        const u32 next = m_pc + 1 + GetOperandBytes(op);
        if (op >= SND_OPS || next > code.size()) break;
        const u8* operand = &code[m_pc] + 1;
        m_pc = next;
        u32 waitMs = 0;
        Execute(op, operand, &waitMs);
        if (waitMs) return waitMs;
    }
    m_pc = ENDED;
    return HasChildren() ? WAIT_FOR_END_MS : 0;
}

void CScriptContext::Execute(u8 op, const u8* operand, u32* waitMs) {
    const auto getRegister = [&]() -> i32& { return m_registers[*operand < MAX_REGISTERS ? *operand : 0]; };
    const auto jump = [&] { m_pc = static_cast<u32>(operand[0] | operand[1] << 8); };
    switch (op) {
        case SND_OP_GET:
            Push(getRegister());
            break;
        case SND_OP_SET:
            getRegister() = Top();
            break;
        case SND_OP_PUSH: {
            i32 value;
            std::memcpy(&value, operand, sizeof value);
            Push(value);
            break;
        }
        case SND_OP_DROP:
        case SND_OP_DROP_TOO:
            Pop();
            break;
        case SND_OP_ADD: {
            const i32 b = Pop();
            Top() = Add(Top(), b);
            break;
        }
        case SND_OP_SUBTRACT: {
            const i32 b = Pop();
            Top() = Subtract(Top(), b);
            break;
        }
        case SND_OP_LESS: {
            const i32 b = Pop();
            Top() = Top() < b;
            break;
        }
        case SND_OP_EQUAL: {
            const i32 b = Pop();
            Top() = Top() == b;
            break;
        }
        case SND_OP_NOT_EQUAL: {
            const i32 b = Pop();
            Top() = Top() != b;
            break;
        }
        case SND_OP_JUMP_IF_ZERO:
            if (!Pop()) jump();
            break;
        case SND_OP_JUMP_IF_NOT:
            if (Pop()) jump();
            break;
        case SND_OP_JUMP:
            jump();
            break;
        case SND_OP_STOP:
            m_pc = ENDED;
            break;

        case SND_OP_WAIT: {
            const i32 ms = Pop();
            const bool isValid = ms >= 1 && ms <= MAX_WAIT_MS;
            if (!isValid) m_pc = ENDED;
            *waitMs = isValid ? static_cast<u32>(ms) : 1;
            break;
        }
        case SND_OP_WAIT_FOR_CHILDREN:
            if (!HasChildren()) break;
            --m_pc;
            *waitMs = WAIT_FOR_CHILDREN_MS;
            break;

        case SND_OP_RANDOM: {
            const i32 a = Pop();
            Push(Random(a, Pop()));
            break;
        }
        case SND_OP_RANDOM_OTHER: {  // a number that isn't x
            const i32 a = Pop(), b = Pop(), x = Pop();
            const i32 low = std::min(a, b), high = std::max(a, b);
            i64 number = Random(a, b);
            if (number == x) {
                const i64 others = i64{high} - low - 1;
                number += Random(1, static_cast<i32>(std::clamp<i64>(others, 1, INT32_MAX)));
                if (number > high) number -= i64{high} - low + 1;
            }
            Push(static_cast<i32>(number));
            break;
        }

        // ---- How the next sound plays ----
        case SND_OP_PAN:
            m_info.pan = PopPart(-1, 1);
            m_info.flags |= SND_FLAG_PAN;
            break;
        case SND_OP_VOLUME:
            m_info.volume = SndVolumeToMillibels(PopPart(0, 1));
            m_info.flags |= SND_FLAG_VOLUME;
            break;
        case SND_OP_MILLIBELS:
            m_info.volume = PopVolume();
            m_info.flags |= SND_FLAG_VOLUME;
            break;
        case SND_OP_PITCH:
            m_info.pitch = PopPart(0.2f, 2);
            m_info.flags |= SND_FLAG_PITCH;
            break;
        case SND_OP_3D_MODE: {
            const u32 mode = static_cast<u32>(Pop());
            if (mode >= arrsize(MODE_FLAGS) || (mode && m_info.flags & SND_FLAG_PAN)) break;
            m_mode = mode;
            m_info.flags |= MODE_FLAGS[mode];
            break;
        }
        case SND_OP_DURATION:
            m_info.duration = static_cast<u32>(Pop());
            if (m_info.duration)
                m_info.flags |= SND_FLAG_TIMED;
            else if (!(m_savedFlags & SND_FLAG_HANDLELESS))
                m_info.flags |= SND_FLAG_LOOPING;
            break;
        case SND_OP_VOLUME_KEY: {
            const i32 value = PopVolume();
            m_info.volumeEnv.AddKey(value, static_cast<u32>(Pop()));
            m_info.flags |= SND_FLAG_VOLUME_ENV | SND_FLAG_VOLUME;
            break;
        }
        case SND_OP_PAN_KEY: {
            const f32 value = PopPart(-1, 1);
            m_info.panEnv.AddKey(value, static_cast<u32>(Pop()));
            m_info.flags |= SND_FLAG_PAN_ENV | SND_FLAG_PAN;
            break;
        }
        case SND_OP_PITCH_KEY: {
            const f32 value = PopPart(0.2f, 2);
            m_info.pitchEnv.AddKey(value, static_cast<u32>(Pop()));
            m_info.flags |= SND_FLAG_PITCH_ENV | SND_FLAG_PITCH;
            break;
        }
        case SND_OP_CATEGORY:
            m_info.category = static_cast<u32>(Pop());
            m_info.flags &= ~SND_TYPE_MASK;
            m_info.flags |= SND_FLAG_CATEGORY | SndCategoryGet(m_info.category)->m_soundType;
            break;
        case SND_OP_FILTER:
            m_info.flags |= SND_FLAG_FILTER;
            break;
        case SND_OP_RANGE:
            m_info.range = std::max(static_cast<f32>(Pop()) * RANGE_UNIT, 0.0f);
            break;
        case SND_OP_PLAY:
            PlayName(static_cast<u32>(Pop()));
            m_info.flags = m_savedFlags;
            m_info.volumeEnv.Clear();
            m_info.pitchEnv.Clear();
            m_info.panEnv.Clear();
            break;

        // ---- Music ----
        case SND_OP_PLAY_MUSIC: {
            const u32 index = static_cast<u32>(Pop());
            const i32 a = Pop(), b = Pop(), c = Pop();
            PlayMusic(index, 0, a, b, c);
            break;
        }
        case SND_OP_IS_MUSIC_PLAYING:
            Push(m_music && SndMusicIsPlaying(m_music));
            break;
        case SND_OP_STOP_MUSIC:
            SndMusicStopAll();
            break;
        case SND_OP_FADE_MUSIC:
            SndMusicFadeOut(static_cast<u32>(Pop()));
            break;
        case SND_OP_GET_MUSIC_STATE:
            Push(SndGetMusicState());
            break;
        case SND_OP_SET_MUSIC_STATE:
            SndSetMusicState(Pop(), 0);
            break;
        case SND_OP_GET_TRACK:
            Push(SndGetValue(SND_VALUE_MUSIC_TRACK));
            break;
        case SND_OP_GET_TRACK_BIT: {
            const u32 bit = 1u << (Pop() & 31);
            Push(static_cast<i32>(static_cast<u32>(SndGetValue(SND_VALUE_MUSIC_TRACK)) & bit));
            break;
        }

        // ---- The rest of the world ----
        case SND_OP_ENVIRONMENT:
            m_environment = static_cast<u32>(Pop());
            m_hasNewEnvironment = true;
            break;
        case SND_OP_HAS_PRIORITY:
            Push(static_cast<i32>(m_info.flags & SND_FLAG_PRIORITY));
            break;
        case SND_OP_CALL:
            SndInvokeCallback(static_cast<u32>(Pop()));
            break;
        case SND_OP_FADE_TYPE: {
            const u32 type = static_cast<u32>(Pop());
            const f32 scale = PopPart(0, 1);
            const u32 ms = static_cast<u32>(Pop());
            if (type < SND_NUM_TYPES) SndFadeTypeScale(type, scale, ms);
            break;
        }
        case SND_OP_FADE_DIRECT: {
            const f32 scale = PopPart(0, 1);
            SndFadeDirectLevel(scale, static_cast<u32>(Pop()));
            break;
        }
        case SND_OP_SET_LOCAL: {
            const u32 key = static_cast<u32>(Pop());
            SetValue(key, Pop());
            break;
        }
        case SND_OP_GET_LOCAL:
            Push(GetValue(static_cast<u32>(Pop())));
            break;
        case SND_OP_SET_GLOBAL: {
            const u32 key = static_cast<u32>(Pop());
            SndSetValue(key, Pop());
            break;
        }
        case SND_OP_GET_GLOBAL:
            Push(SndGetValue(static_cast<u32>(Pop())));
            break;
        default:
            ASSERT_SWITCH(op);
    }
}

bool CScriptContext::GetPath(u32 index, char16_t* path) const {
    if (index >= m_program.names.size()) return false;
    const char16_t* name = m_program.names[index].c_str();
    if (*m_program.folder)
        PathJoin(path, m_program.folder, name, PATH_CHARS);
    else
        StrCopy(path, name, PATH_CHARS);
    return true;
}

void CScriptContext::PlayName(u32 index) {
    if ((m_info.flags & SND_TYPE_MASK) == SND_TYPE_MUSIC) {
        PlayMusic(index, SND_FLAG_MUSIC_FILE, 0, 0, 0);
        return;
    }
    const u32 mode = m_mode == MODE_OF_CATEGORY ? SndCategoryGet(m_info.category)->m_3dMode : m_mode;
    if (mode < arrsize(MODE_FLAGS)) m_info.flags |= MODE_FLAGS[mode];
    char16_t path[PATH_CHARS];
    if (GetPath(index, path)) m_children.push_back(SndStart(path, m_info));
}

void CScriptContext::PlayMusic(u32 index, u32 flags, i32 a, i32 b, i32 c) {
    char16_t path[PATH_CHARS];
    if (!GetPath(index, path)) return;
    g_sndMusicRequest.parameters[0] = a;
    g_sndMusicRequest.parameters[1] = b;
    g_sndMusicRequest.parameters[2] = c;
    SndPlayInfo info = m_info;
    info.flags = (info.flags & ~SND_TYPE_MASK) | SND_TYPE_MUSIC | flags;
    HandleCloseSafe(m_music);
    m_music = SndMusicPlay(path, info);
}

void CScriptContext::SetValue(u32 key, i32 value) {
    const auto found = std::ranges::find(m_values, key, &std::pair<u32, i32>::first);
    if (found != m_values.end())
        found->second = value;
    else
        m_values.emplace_back(key, value);
}

i32 CScriptContext::GetValue(u32 key) const {
    const auto found = std::ranges::find(m_values, key, &std::pair<u32, i32>::first);
    return found != m_values.end() ? found->second : 0;
}

// ---- For the sound that a script stands for ----

static CScriptContext* Get(HSndScriptContext handle) {
    CScriptContext* context = HandleGet<CScriptContext>(handle, CONTEXT_KEY);
    ASSERT(context);
    return context;
}

HSndScriptContext SndScriptCreate(HSndScriptCode code, const Coord3f& position, f32 range, u32 flags) {
    return HandleCreate<HSndScriptContext>(new CScriptContext(code, position, range, flags), "HSndScriptContext",
                                           CONTEXT_KEY);
}

u32 SndScriptRun(HSndScriptContext handle) {
    const HSndScriptContext running = HandleDuplicate(handle);  // a program may end the sound it belongs to
    const u32 wait = Get(running)->Run();
    HandleClose(running);
    return wait;
}

void SndScriptStop(HSndScriptContext handle, u32 fadeMs) {
    Get(handle)->Stop(fadeMs);
}

void SndScriptReset(HSndScriptContext handle) {
    Get(handle)->Reset();
}

void SndScriptSetPosition(HSndScriptContext handle, const Coord3f& position) {
    CScriptContext* context = Get(handle);
    context->m_info.position = position;
    for (const HSound child : context->m_children)
        SndSetPosition(child, position);
}

void SndScriptSetVolume(HSndScriptContext handle, f32 volume) {
    CScriptContext* context = Get(handle);
    context->m_info.userVolume = SndVolumeToMillibels(volume);  // of what comes later, too
    for (const HSound child : context->m_children)
        SndSetVolume(child, volume);
    if (context->m_music) SndMusicSetVolume(context->m_music, volume);
}

f32 SndScriptGetAmplitude(HSndScriptContext handle) {
    for (const HSound child : Get(handle)->m_children)
        if (const f32 amplitude = SndGetAmplitude(child)) return amplitude;
    return 0;
}

void SndScriptSetValue(HSndScriptContext handle, u32 key, i32 value) {
    Get(handle)->SetValue(key, value);
}

u32 SndScriptGetEnvironment(HSndScriptContext handle) {
    return Get(handle)->m_environment;
}

bool SndScriptTakeEnvironmentChanged(HSndScriptContext handle) {
    return std::exchange(Get(handle)->m_hasNewEnvironment, false);
}
