#include "Base/rtl/BlockPool.h"
#include "Base/rtl/Lasting.h"
#include "Base/rtl/Path.h"
#include "Base/rtl/Random.h"
#include "Sound/SndInt.h"

#include <algorithm>
#include <vector>

// ---- Values by name -------------------------------------------------------------------------------------------------

namespace
{
struct KeyValue
{
    HashLink link;
    uint32_t key = 0;
    int32_t value = 0;
};

// Scripts come from files: whatever they name, a table doesn't grow without end.
class ValueTable
{
public:
    ~ValueTable() { Clear(); }

    int32_t Get(uint32_t key) const
    {
        const KeyValue* node = m_nodes.Find(key);
        return node ? node->value : 0;
    }
    void Set(uint32_t key, int32_t value);
    void Clear();

private:
    static constexpr size_t MOST_VALUES = 1024;

    Hash<KeyValue, &KeyValue::link, &KeyValue::key> m_nodes;
};

struct Function
{
    HashLink link;
    uint32_t name = 0;
    SndScriptFunction function = nullptr;
    uintptr_t parameter = 0;
};

struct State
{
    BlockPool<KeyValue> values;
    ValueTable variables;
    Hash<Function, &Function::link, &Function::name> functions;
    RandomMinStd random = {1, 1};
};
constinit Lasting<State> s_state;

void ValueTable::Set(uint32_t key, int32_t value)
{
    KeyValue* node = m_nodes.Find(key);
    if (!node && m_nodes.Count() < MOST_VALUES)
    {
        node = s_state->values.New();
        node->key = key;
        m_nodes.Insert(*node);
    }
    if (node)
        node->value = value;
}

void ValueTable::Clear()
{
    while (KeyValue* node = m_nodes.First())
        s_state->values.Delete(node);
}
}

// ---- Code and the one who runs it -----------------------------------------------------------------------------------

namespace
{
enum class Opcode : uint8_t
{
#define SND_OPCODE(name, operand, procedure) procedure,
#include "Sound/SndOpcodes.inc"
#undef SND_OPCODE
    COUNT
};
static_assert(static_cast<int>(Opcode::COUNT) == 48);

// As it is carried out, unchecked: what was none, or cut off, has become an end.
struct Instruction
{
    Opcode opcode = Opcode::End;
    uint32_t operand = 0;
};

// How many bytes stand behind an instruction.
enum Operand : uint8_t
{
    NONE = 0,
    VARIABLE = 1,
    PLACE = 2,
    NUMBER = 4
};
constexpr Operand OPERANDS[] = {
#define SND_OPCODE(name, operand, procedure) operand,
#include "Sound/SndOpcodes.inc"
#undef SND_OPCODE
};
}

class SndScriptCode final : public HandleObject
{
public:
    // The text with that number, null when there is none.
    const char16_t* GetText(int32_t index) const
    {
        const auto at = static_cast<size_t>(index);
        return index >= 0 && at < starts.size() ? texts.data() + starts[at] : nullptr;
    }

    // One for each place in the file, since jumps may lead anywhere. The first one stands at STOPPED.
    std::vector<Instruction> instructions;
    std::vector<char16_t> texts;
    std::vector<uint32_t> starts;
    char16_t folder[PATH_SIZE] = u"";     // of the files that it names; empty when they lie in the archive
};

class SndScriptContext final : public HandleObject
{
public:
    static constexpr uint32_t STACK_SIZE = 32;
    static constexpr uint32_t VARIABLES = 32;
    static constexpr int32_t STOPPED = -1;
    static constexpr int32_t MODE_OF_CATEGORY = 3;
    static constexpr size_t MOST_CHILDREN = 32;     // a script that plays itself would take all the time
    static constexpr uint32_t MOST_PIECES = 4;      // of music between two waits: only the last one is heard

    // The next sound begins with what all have in common.
    void ForgetSettings()
    {
        params.flags = initialFlags;
        params.volumeEnvelope.Clear();
        params.panEnvelope.Clear();
        params.pitchEnvelope.Clear();
    }

    bool HasSounds() const { return !children.IsEmpty() || music; }
    void CloseSounds()
    {
        music.reset();
        while (!children.IsEmpty())
            children.Pop();
    }

    Owned<HSndScriptCode> codeHandle;
    const SndScriptCode* code = nullptr;
    SndPlayParams params;     // of what it plays next
    uint32_t initialFlags = 0;
    Array<Owned<HSound>> children;
    Owned<HMusic> music;
    uint32_t piecesLeft = 0;     // that may begin before it waits
    bool hasReverbChanged = false;
    int32_t reverbPreset = -1;
    int32_t placeMode = MODE_OF_CATEGORY;

    int32_t next = 0;     // place in the code
    uint32_t depth = 0;
    int32_t stack[STACK_SIZE] = {};
    int32_t variables[VARIABLES] = {};
    ValueTable signals;
};

namespace
{
constexpr uint32_t SCRIPT_KEY = HandleKey("sctx");
constexpr uint32_t CODE_KEY = HandleKey("scod");

using Script = SndScriptContext;

// A script while it runs. What changes with each instruction is kept here, where the compiler has it in registers.
class Machine
{
public:
    explicit Machine(Script& running) : script(running) { Load(); }
    void Load()
    {
        next = script.next;
        depth = script.depth;
    }
    void Store() const
    {
        script.next = next;
        script.depth = depth;
    }

    void Wait(uint32_t ms)
    {
        delay = ms;
        left = 0;
    }

    // Mistakes with the stack never stop a script.
    void Push(int32_t value)
    {
        if (depth < Script::STACK_SIZE)
            script.stack[depth++] = value;
    }
    int32_t Pop() { return script.stack[depth ? --depth : 0]; }
    int32_t& Top()
    {
        depth = depth ? depth : 1;
        return script.stack[depth - 1];
    }
    int32_t PopInRange(int32_t low, int32_t high)
    {
        const int32_t value = Pop();
        return value >= low && value <= high ? value : low;
    }
    float PopHundredths(float low, float high)
    {
        const float value = static_cast<float>(Pop()) * 0.01f;
        return value >= low && value <= high ? value : low;
    }

    Script& script;
    int32_t next;
    uint32_t depth;
    uint32_t left = MOST_INSTRUCTIONS - 1;     // may follow the one at hand
    uint32_t delay = 0;                        // for which the script waits

private:
    static constexpr uint32_t MOST_INSTRUCTIONS = 499;     // without a wait
};

// Signed numbers wrap around.
int32_t Wrap(int64_t value)
{
    return static_cast<int32_t>(static_cast<uint32_t>(value));
}

int32_t RandomBetween(int32_t a, int32_t b)
{
    return Wrap(SndScriptRandomRange(static_cast<uint32_t>(std::min(a, b)), static_cast<uint32_t>(std::max(a, b))));
}

// ---- What scripts play ----------------------------------------------------------------------------------------------

constexpr uint32_t SCRIPT_PLACED = SND_PLACED | SND_OWN_RANGE;

void SetPlaceMode(Script& script, int32_t mode)
{
    if (mode == 1)
        script.params.flags |= SCRIPT_PLACED;
    else if (mode == 2)
        script.params.flags |= SCRIPT_PLACED | SND_MOVABLE;
}

// The file that a text names; null when there is no such text.
const char16_t* FindFile(const Script& script, int32_t text, char16_t (&path)[PATH_SIZE])
{
    const char16_t* name = script.code->GetText(text);
    if (!name || !script.code->folder[0])
        return name;
    PathJoin(path, script.code->folder, name, PATH_SIZE);
    return path;
}

[[gnu::noinline]] void StartMusic(Script& script, int32_t text, int32_t a, int32_t b, int32_t c)
{
    char16_t path[PATH_SIZE];
    const char16_t* name = FindFile(script, text, path);
    if (!name || script.piecesLeft == 0)
        return;
    --script.piecesLeft;
    script.params.flags = (script.params.flags & ~SND_CATEGORY_MASK) | SND_CATEGORY_MUSIC;
    SndMusicSetPluginValues(a, b, c);
    script.music.reset();
    script.music = SndMusicCreate(name, script.params);
}

[[gnu::noinline]] void StartSound(Script& script, int32_t text)
{
    SndPlayParams& params = script.params;
    if ((params.flags & SND_CATEGORY_MASK) == SND_CATEGORY_MUSIC)
    {
        params.flags |= SND_NO_MUSIC_PLUGIN;
        return StartMusic(script, text, 0, 0, 0);
    }
    if (script.placeMode == Script::MODE_OF_CATEGORY)
    {
        const bool isSet = params.flags & SND_CATEGORY_SET;
        script.placeMode =
            static_cast<int32_t>(SndCategoryFind(isSet ? params.category : SND_CATEGORY_ID_DEFAULT)->placeMode);
    }
    SetPlaceMode(script, script.placeMode);
    char16_t path[PATH_SIZE];
    const char16_t* name = FindFile(script, text, path);
    if (name && script.children.Count() < Script::MOST_CHILDREN)
        script.children.Add(SndSoundCreate(name, params));
}

uint32_t PopTime(Machine& m)
{
    return static_cast<uint32_t>(std::max(m.Pop(), 0));
}
float PopVolume(Machine& m)
{
    return std::clamp(static_cast<float>(m.Pop()) * 0.01f, 0.0f, 1.0f);
}

template <typename T>
void AddPoint(Machine& m, uint32_t flags, SndEnvelope<T>& envelope, T value)
{
    m.script.params.flags |= flags;
    envelope.Append(value, PopTime(m));
}

// ---- The instructions, in the order of their numbers ----------------------------------------------------------------

void Get(Machine& m, uint32_t operand)
{
    m.Push(m.script.variables[operand]);
}
void Set(Machine& m, uint32_t operand)
{
    m.script.variables[operand] = m.Top();
}
void PushNumber(Machine& m, uint32_t operand)
{
    m.Push(Wrap(operand));
}
void Drop(Machine& m, uint32_t)
{
    m.Pop();
}

// Takes one value and changes the one below it.
template <typename Operation>
void Combine(Machine& m, Operation&& operation)
{
    const int64_t taken = m.Pop();
    int32_t& top = m.Top();
    top = Wrap(operation(int64_t{top}, taken));
}
void Add(Machine& m, uint32_t)
{
    Combine(m, std::plus());
}
void Subtract(Machine& m, uint32_t)
{
    Combine(m, std::minus());
}
void Less(Machine& m, uint32_t)
{
    Combine(m, std::less());
}
void Equal(Machine& m, uint32_t)
{
    Combine(m, std::equal_to());
}
void Differ(Machine& m, uint32_t)
{
    Combine(m, std::not_equal_to());
}

void Jump(Machine& m, uint32_t operand)
{
    m.next = Wrap(operand);
}
void JumpIfZero(Machine& m, uint32_t operand)
{
    if (m.Pop() == 0)
        Jump(m, operand);
}
void JumpIf(Machine& m, uint32_t operand)
{
    if (m.Pop() != 0)
        Jump(m, operand);
}
void End(Machine& m, uint32_t)
{
    m.next = Script::STOPPED;
    m.left = 0;
}

void Wait(Machine& m, uint32_t)
{
    constexpr int32_t MOST_WAIT = 300'000;
    const int32_t wait = m.depth ? m.Pop() : 0;
    const bool isValid = wait >= 1 && wait <= MOST_WAIT;
    m.Wait(isValid ? static_cast<uint32_t>(wait) : 1);
    if (!isValid)
        End(m, 0);
}

void Random(Machine& m, uint32_t)
{
    const int32_t a = m.Pop(), b = m.Pop();
    m.Push(RandomBetween(a, b));
}

void Play(Machine& m, uint32_t)
{
    StartSound(m.script, m.Pop());
    m.script.ForgetSettings();
}

void Pan(Machine& m, uint32_t)
{
    m.script.params.pan = m.PopHundredths(-1, 1);
    m.script.params.flags |= SND_PAN_SET;
}
void Volume(Machine& m, uint32_t)
{
    m.script.params.volume = SndVolumeToAttenuation(m.PopHundredths(0, 1));
    m.script.params.flags |= SND_VOLUME_SET;
}
void Pitch(Machine& m, uint32_t)
{
    m.script.params.pitch = m.PopHundredths(0.2f, 2);
    m.script.params.flags |= SND_PITCH_SET;
}
void Place(Machine& m, uint32_t)
{
    const int32_t mode = m.Pop();
    if (!(m.script.params.flags & SND_PAN_SET))
        SetPlaceMode(m.script, mode);
}
void Priority(Machine& m, uint32_t)
{
    m.Pop();
}

void Loop(Machine& m, uint32_t)
{
    m.script.params.loopTime = PopTime(m);
    if (m.script.params.loopTime != 0)
        m.script.params.flags |= SND_LOOP_FOR_TIME;
    else if (!(m.script.initialFlags & SND_FORGOTTEN))
        m.script.params.flags |= SND_LOOP;
}

void VolumePoint(Machine& m, uint32_t)
{
    const SndAttenuation volume = {m.PopInRange(SND_SILENT.hundredths, 0)};
    AddPoint(m, SND_VOLUME_ENVELOPE | SND_VOLUME_SET, m.script.params.volumeEnvelope, volume);
}
void PanPoint(Machine& m, uint32_t)
{
    AddPoint(m, SND_PAN_ENVELOPE | SND_PAN_SET, m.script.params.panEnvelope, m.PopHundredths(-1, 1));
}
void PitchPoint(Machine& m, uint32_t)
{
    AddPoint(m, SND_PITCH_ENVELOPE | SND_PITCH_SET, m.script.params.pitchEnvelope, m.PopHundredths(0.2f, 2));
}
void Attenuation(Machine& m, uint32_t)
{
    m.script.params.volume = {m.PopInRange(SND_SILENT.hundredths, 0)};
    m.script.params.flags |= SND_VOLUME_SET;
}

void Category(Machine& m, uint32_t)
{
    SndPlayParams& params = m.script.params;
    params.category = static_cast<uint32_t>(m.Pop());
    params.flags = (params.flags & ~SND_CATEGORY_MASK) | SND_CATEGORY_SET | SndCategoryFind(params.category)->soundType;
}

void MusicState(Machine& m, uint32_t)
{
    m.Push(SndMusicGetState());
}
void PlayMusic(Machine& m, uint32_t)
{
    const int32_t text = m.Pop(), a = m.Pop(), b = m.Pop(), c = m.Pop();
    StartMusic(m.script, text, a, b, c);
}

void WaitForSounds(Machine& m, uint32_t)
{
    constexpr uint32_t LOOKS_AGAIN = 500;     // ms
    if (!m.script.HasSounds())
        return;
    --m.next;
    m.Wait(LOOKS_AGAIN);
}

void Reverb(Machine& m, uint32_t)
{
    m.script.reverbPreset = m.Pop();
    m.script.hasReverbChanged = true;
}
void HasMusic(Machine& m, uint32_t)
{
    m.Push(m.script.music && SndMusicIsAlive(m.script.music.get()));
}
void StopMusic(Machine&, uint32_t)
{
    SndMusicStopAll();
}
void SetMusicState(Machine& m, uint32_t)
{
    SndMusicSetState(m.Pop(), 0);
}
void OfPlayer(Machine& m, uint32_t)
{
    m.Push(Wrap(m.script.params.flags & SND_OF_PLAYER));
}
void MusicMore(Machine& m, uint32_t)
{
    m.Push(SndMusicGetSecond());
}
void MusicBit(Machine& m, uint32_t)
{
    m.Push(Wrap((1u << (m.Pop() & 31)) & static_cast<uint32_t>(SndMusicGetSecond())));
}
void Level(Machine& m, uint32_t)
{
    m.script.params.flags |= SND_LEVEL;
}
void Call(Machine& m, uint32_t)
{
    const auto name = static_cast<uint32_t>(m.Pop());
    m.Store();
    SndScriptCallFunction(name);
    m.Load();     // it may have stopped this very script
}

void FadeMusic(Machine& m, uint32_t)
{
    SndMusicFadeAll(PopTime(m));
}

void RandomOther(Machine& m, uint32_t)
{
    const int32_t a = m.Pop(), b = m.Pop(), other = m.Pop();
    const int64_t low = std::min(a, b), high = std::max(a, b);
    int64_t value = RandomBetween(a, b);
    if (value == other)
    {
        value += SndScriptRandomRange(1, static_cast<uint32_t>(std::max<int64_t>(high - low - 1, 1)));
        if (value > high)
            value += low - high - 1;
    }
    m.Push(Wrap(value));
}

void FadeCategory(Machine& m, uint32_t)
{
    const auto category = static_cast<SndVolume>(m.Pop());
    const float volume = PopVolume(m);
    const uint32_t ms = PopTime(m);
    if (category < SndVolume::COUNT)
        SndFadeCategoryVolume(category, ms, volume);
}
void FadeReverb(Machine& m, uint32_t)
{
    const float volume = PopVolume(m);
    SndReverbFadeLevel(PopTime(m), volume);
}

void Range(Machine& m, uint32_t)
{
    constexpr float UNITS = 12;
    m.script.params.range = static_cast<float>(m.Pop()) * UNITS;
}

void SetSignal(Machine& m, uint32_t)
{
    const auto name = static_cast<uint32_t>(m.Pop());
    m.script.signals.Set(name, m.Pop());
}
void Signal(Machine& m, uint32_t)
{
    m.Push(m.script.signals.Get(static_cast<uint32_t>(m.Pop())));
}
void SetGlobal(Machine& m, uint32_t)
{
    const auto name = static_cast<uint32_t>(m.Pop());
    SndSetGlobalVariable(name, m.Pop());
}
void Global(Machine& m, uint32_t)
{
    m.Push(SndGetGlobalVariable(static_cast<uint32_t>(m.Pop())));
}

// ---- The machine ----------------------------------------------------------------------------------------------------

// Carries out one instruction after the other until one waits. Answers for how long; 0 when the script has stopped.
// Each leads to the next by a jump of its own, since processors foresee best what follows the same place in the program.
[[gnu::flatten]] uint32_t Execute(Script& script)
{
    static const void* const PROCEDURES[] = {
#define SND_OPCODE(name, operand, procedure) &&procedure,
#include "Sound/SndOpcodes.inc"
#undef SND_OPCODE
    };
    const Instruction* first = script.code->instructions.data() - Script::STOPPED;
    const Instruction* instruction;
    Machine machine(script);
#define GO_ON                                                                                                          \
    instruction = first + machine.next;                                                                                \
    goto* PROCEDURES[static_cast<size_t>(instruction->opcode)]

    GO_ON;
#define SND_OPCODE(name, operandSize, procedure)                                                                       \
    procedure:                                                                                                         \
    machine.next += 1 + operandSize;                                                                                   \
    ::procedure(machine, instruction->operand);                                                                        \
    if (machine.left-- == 0)                                                                                           \
        goto halt;                                                                                                     \
    GO_ON;
#include "Sound/SndOpcodes.inc"
#undef SND_OPCODE
#undef GO_ON

halt:
    if (!machine.delay)
        machine.next = Script::STOPPED;
    machine.Store();
    return machine.delay;
}

void DropEnded(Script& script)
{
    for (size_t i = script.children.Count(); i-- > 0;)
        if (!SndIsActive(script.children[i].get()))
            script.children.RemoveUnordered(i);
    if (script.music && !SndMusicIsAlive(script.music.get()))
        script.music.reset();
}

Script* Find(HSndScriptContext context)
{
    return HandleGetObject(context, SCRIPT_KEY);
}

// Empty when there is no such chunk.
template <typename T>
std::vector<T> ReadChunk(HRiff file, uint32_t id)
{
    const std::span<const uint8_t> bytes = RiffGetChunk(file, id);
    std::vector<T> content(bytes.size() / sizeof(T));
    if (!content.empty())
        std::memcpy(content.data(), bytes.data(), content.size() * sizeof(T));
    if (!bytes.empty())
        RiffReleaseChunk(file, id);
    return content;
}

std::vector<Instruction> Decode(std::span<const uint8_t> bytes)
{
    std::vector<Instruction> instructions(1 + bytes.size() + 1);
    for (size_t at = 0; at < bytes.size(); ++at)
    {
        if (bytes[at] >= std::size(OPERANDS) || OPERANDS[bytes[at]] >= bytes.size() - at)
            continue;
        const Operand size = OPERANDS[bytes[at]];
        uint32_t operand = 0;
        std::memcpy(&operand, bytes.data() + at + 1, size);
        if (size == VARIABLE && operand >= Script::VARIABLES)
            operand = 0;
        if (size == PLACE)
            operand = std::min(operand, static_cast<uint32_t>(bytes.size()));
        instructions[1 + at] = {static_cast<Opcode>(bytes[at]), operand};
    }
    return instructions;
}
}

Owned<HSndScriptCode> SndScriptCodeCreate(const FileRef& file, HRiff content)
{
    constexpr uint32_t TEXTS = 1, CODE = 2;
    auto* code = new SndScriptCode;
    Owned<HSndScriptCode> handle(HandleCreate(code, "HSndScriptCode", CODE_KEY));

    std::vector<uint8_t> bytes = ReadChunk<uint8_t>(content, CODE);
    bytes.push_back(static_cast<uint8_t>(Opcode::End));
    code->instructions = Decode(bytes);
    code->texts = ReadChunk<char16_t>(content, TEXTS);
    code->texts.push_back(0);
    for (uint32_t i = 0; i + 1 < code->texts.size(); ++i)
        if (i == 0 || !code->texts[i - 1])
            code->starts.push_back(i);
    if (file.path)
        PathGetFolder(code->folder, file.path, std::size(code->folder));
    return handle;
}

Owned<HSndScriptContext> SndScriptContextCreate(HSndScriptCode code, const SndPlayParams& owner)
{
    constexpr uint32_t INHERITED = SND_FORGOTTEN | SND_LEVEL | SND_KEEP_MUSIC | SND_OF_PLAYER;
    const SndScriptCode* object = HandleGetObject(code, CODE_KEY);
    if (!ED_CHECK(object))
        return nullptr;
    auto* script = new SndScriptContext;
    script->codeHandle.reset(HandleDuplicate(code));
    script->code = object;
    script->initialFlags = (owner.flags & INHERITED) | SND_CATEGORY_EFFECT;
    script->params.flags = script->initialFlags;
    script->params.handleVolume = owner.handleVolume;
    script->params.range = owner.range;
    script->params.position = owner.position;
    return Owned<HSndScriptContext>(HandleCreate(script, "HSndScriptContext", SCRIPT_KEY));
}

uint32_t SndScriptRun(HSndScriptContext context)
{
    constexpr uint32_t SOUNDS_PLAY_ON = 100;     // ms until they are looked at again
    Script* script = Find(context);
    if (!ED_CHECK(script))
        return 0;
    DropEnded(*script);
    script->piecesLeft = Script::MOST_PIECES;
    if (const uint32_t delay = Execute(*script))
        return delay;
    return script->HasSounds() ? SOUNDS_PLAY_ON : 0;
}

void SndScriptStop(HSndScriptContext context, uint32_t fadeMs)
{
    Script* script = Find(context);
    if (!ED_CHECK(script))
        return;
    script->next = Script::STOPPED;
    for (const Owned<HSound>& child : script->children)
        SndClose(child.get(), fadeMs);
    script->CloseSounds();
}

void SndScriptReset(HSndScriptContext context)
{
    constexpr size_t CLEARED = 8;     // the rest stays
    Script* script = Find(context);
    if (!ED_CHECK(script))
        return;
    script->CloseSounds();
    script->ForgetSettings();
    script->next = 0;
    script->depth = 0;
    std::fill_n(script->stack, CLEARED, 0);
    std::fill_n(script->variables, CLEARED, 0);
}

void SndScriptSetPosition(HSndScriptContext context, const Vec3& position)
{
    Script* script = Find(context);
    if (!ED_CHECK(script))
        return;
    script->params.position = position;
    for (const Owned<HSound>& child : script->children)
        SndSetPosition(child.get(), position);
}

void SndScriptSetVolume(HSndScriptContext context, float volume)
{
    Script* script = Find(context);
    if (!ED_CHECK(script))
        return;
    script->params.handleVolume = SndVolumeToAttenuation(volume);
    for (const Owned<HSound>& child : script->children)
        SndSetVolume(child.get(), volume);
    if (script->music)
        SndMusicSetVolume(script->music.get(), volume);
}

bool SndScriptTakeReverbChange(HSndScriptContext context)
{
    Script* script = Find(context);
    return ED_CHECK(script) && std::exchange(script->hasReverbChanged, false);
}

int32_t SndScriptGetReverbPreset(HSndScriptContext context)
{
    const Script* script = Find(context);
    return ED_CHECK(script) ? script->reverbPreset : -1;
}

float SndScriptGetLevel(HSndScriptContext context)
{
    const Script* script = Find(context);
    if (ED_CHECK(script))
        for (const Owned<HSound>& child : script->children)
            if (const float level = SndGetLevel(child.get()); level != 0)
                return level;
    return 0;
}

void SndScriptSetSignal(HSndScriptContext context, uint32_t signal, int32_t value)
{
    if (Script* script = Find(context); ED_CHECK(script))
        script->signals.Set(signal, value);
}

int32_t SndScriptGetSignal(HSndScriptContext context, uint32_t signal)
{
    const Script* script = Find(context);
    return ED_CHECK(script) ? script->signals.Get(signal) : 0;
}

void SndScriptSeed(uint32_t seed)
{
    RandomMinStdSeed(s_state->random, seed);
}

uint32_t SndScriptRandomRange(uint32_t low, uint32_t high)
{
    return RandomMinStdRange(s_state->random, low, high);
}

// ---- What scripts share with the game -------------------------------------------------------------------------------

void SndSetGlobalVariable(uint32_t variable, int32_t value)
{
    s_state->variables.Set(variable, value);
    SndMusicVariableChanged(variable, value);
}

int32_t SndGetGlobalVariable(uint32_t variable)
{
    return s_state->variables.Get(variable);
}

void SndScriptRegisterFunction(SndScriptFunction function, uint32_t name, uintptr_t parameter)
{
    if (!ED_CHECK(function))
        return;
    auto* node = new Function;
    node->name = name;
    node->function = function;
    node->parameter = parameter;
    s_state->functions.Insert(*node);
}

void SndScriptUnregisterFunction(uint32_t name)
{
    delete s_state->functions.Find(name);
}

void SndScriptCallFunction(uint32_t name)
{
    if (const Function* node = s_state->functions.Find(name))
        node->function(node->parameter);
}

void SndScriptFreeTables()
{
    s_state->variables.Clear();
    while (Function* node = s_state->functions.First())
        delete node;
}
