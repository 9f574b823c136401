#include "Win/DebugHelp.h"

#include "Win/Crash.h"
#include "Win/System.h"

#include <algorithm>
#include <cpuid.h>
#include <cstring>
#include <ctime>
#include <fcntl.h>
#include <link.h>
#include <unistd.h>

// ------------------------------------------------------------------------------------------------ call traces

namespace
{
constexpr size_t WORD_SIZE = sizeof(uint64_t);
constexpr uint64_t LARGEST_FRAME = 1 << 20;
constexpr size_t MOST_SCANNED = 1024;     // words that a frame without frame pointer may have

struct Reader
{
    ReadMemoryProc read;
    void* parameter;

    bool Bytes(uint64_t address, void* buffer, size_t size) const { return read(parameter, address, buffer, size); }
    uint64_t Word(uint64_t address) const
    {
        uint64_t word = 0;
        return Bytes(address, &word, sizeof word) ? word : 0;
    }

    // Whether a call stands in front of the address. Text and numbers on the stack itself may look like one.
    bool IsReturnAddress(uint64_t address, uint64_t stackPointer) const
    {
        constexpr size_t LONGEST_CALL = 7;
        constexpr uint64_t LARGEST_STACK = 8 << 20;
        uint8_t code[LONGEST_CALL];
        if (address < 0x1000 || address - stackPointer < LARGEST_STACK ||
            !Bytes(address - LONGEST_CALL, code, sizeof code))
            return false;
        if (code[LONGEST_CALL - 5] == 0xE8)
            return true;
        // The indirect forms: FF with a second byte whose middle bits are 2.
        for (const size_t length : {2, 3, 4, 6, 7})
            if (code[LONGEST_CALL - length] == 0xFF && (code[LONGEST_CALL - length + 1] >> 3 & 7) == 2)
                return true;
        return false;
    }
};

// Where the frame's return address stands; 0 when none is found.
uint64_t FindReturnSlot(const WinFrame& frame, const Reader& memory)
{
    const bool hasFrame = frame.registers.Rbp >= frame.registers.Rsp &&
                          frame.registers.Rbp - frame.registers.Rsp < LARGEST_FRAME &&
                          frame.registers.Rbp % WORD_SIZE == 0;
    if (hasFrame && memory.IsReturnAddress(memory.Word(frame.registers.Rbp + WORD_SIZE), frame.registers.Rsp))
        return frame.registers.Rbp + WORD_SIZE;

    const uint64_t start = (frame.registers.Rsp + WORD_SIZE - 1) / WORD_SIZE * WORD_SIZE;
    for (size_t i = 0; i < MOST_SCANNED; ++i)
        if (const uint64_t slot = start + i * WORD_SIZE; memory.IsReturnAddress(memory.Word(slot), frame.registers.Rsp))
            return slot;
    return 0;
}
}

BOOL WinWalkStack(WinFrame* frame, BOOL first, ReadMemoryProc read, void* parameter)
{
    const Reader memory{read, parameter};
    if (!first)
    {
        const uint64_t slot = FindReturnSlot(*frame, memory);
        if (!frame->returnAddress || !slot)
            return FALSE;
        frame->registers.Rip = frame->returnAddress;
        frame->registers.Rsp = slot + WORD_SIZE;
        // A frame pointer below the new stack was the frame's own and saved that of the caller.
        if (frame->registers.Rbp < frame->registers.Rsp)
            frame->registers.Rbp = memory.Word(slot - WORD_SIZE);
    }
    const uint64_t slot = FindReturnSlot(*frame, memory);
    frame->returnAddress = slot ? memory.Word(slot) : 0;
    for (size_t i = 0; i < std::size(frame->arguments); ++i)
        frame->arguments[i] = slot ? memory.Word(slot + (i + 1) * WORD_SIZE) : 0;
    return TRUE;
}

// ------------------------------------------------------------------------------------------------ modules

void WinVisitModules(ModuleProc proc, void* parameter)
{
    struct Walk
    {
        ModuleProc proc;
        void* parameter;
        char program[512];
    } walk = {proc, parameter, ""};
    [[maybe_unused]] const ssize_t length = readlink("/proc/self/exe", walk.program, sizeof walk.program - 1);

    dl_iterate_phdr(
        [](dl_phdr_info* info, size_t, void* data) -> int
        {
            const Walk& walk = *static_cast<Walk*>(data);
            uint64_t first = UINT64_MAX, end = 0;
            for (const auto* header = info->dlpi_phdr; header != info->dlpi_phdr + info->dlpi_phnum; ++header)
                if (header->p_type == PT_LOAD)
                {
                    first = std::min<uint64_t>(first, header->p_vaddr);
                    end = std::max<uint64_t>(end, header->p_vaddr + header->p_memsz);
                }
            if (end == 0)
                return 0;
            const char* name = info->dlpi_name && *info->dlpi_name ? info->dlpi_name : walk.program;
            return walk.proc(walk.parameter, {info->dlpi_addr + first, end - first, name}) ? 0 : 1;
        },
        &walk);
}

// ------------------------------------------------------------------------------------------------ dump files

namespace
{
// The file's records, little-endian and packed to 4 bytes.
#pragma pack(push, 4)
struct DumpPlace
{
    uint32_t size;
    uint32_t offset;
};
struct DumpHeader
{
    uint32_t signature = 0x504D444D;     // "MDMP"
    uint32_t version = 0xA793;
    uint32_t streamCount;
    uint32_t directory;
    uint32_t checksum = 0;
    uint32_t time;
    uint64_t flags;
};
struct DumpStream
{
    uint32_t kind;
    DumpPlace place;
};
struct DumpMemory
{
    uint64_t address;
    DumpPlace place;
};
struct DumpThread
{
    uint32_t id;
    uint32_t suspendCount;
    uint32_t priorityClass;
    uint32_t priority;
    uint64_t block;
    DumpMemory stack;
    DumpPlace context;
};
struct DumpModule
{
    uint64_t base;
    uint32_t size;
    uint32_t checksum;
    uint32_t time;
    uint32_t name;
    uint32_t version[13];
    DumpPlace codeView;
    DumpPlace misc;
    uint64_t reserved[2];
};
struct DumpException
{
    uint32_t threadId;
    uint32_t pad;
    uint32_t code;
    uint32_t flags;
    uint64_t record;
    uint64_t address;
    uint32_t parameterCount;
    uint32_t pad2;
    uint64_t parameters[15];
    DumpPlace context;
};
struct DumpSystem
{
    uint16_t architecture = 9;     // x86 with 64 bits
    uint16_t level;
    uint16_t revision;
    uint8_t processors;
    uint8_t product = 1;
    uint32_t major;
    uint32_t minor;
    uint32_t build;
    uint32_t platform = 0x8201;     // Linux
    uint32_t servicePack;
    uint16_t suite = 0;
    uint16_t reserved = 0;
    uint64_t features[2] = {};
    uint64_t pad = 0;
};
struct DumpProcess
{
    uint32_t size = 24;
    uint32_t flags = 1;     // the id counts, the times don't
    uint32_t id;
    uint32_t times[3] = {};
};
struct DumpContext
{
    uint64_t home[6];
    uint32_t flags = 0x10000F;     // all the registers below
    uint32_t mxcsr;
    uint16_t cs, ds, es, fs, gs, ss;
    uint32_t eflags;
    uint64_t debug[6];
    uint64_t rax, rcx, rdx, rbx, rsp, rbp, rsi, rdi, r8, r9, r10, r11, r12, r13, r14, r15, rip;
    uint8_t floating[512];
    uint8_t vectors[26 * 16];
    uint64_t vectorControl, debugControl, branches[4];
};
#pragma pack(pop)
static_assert(sizeof(DumpHeader) == 32 && sizeof(DumpStream) == 12 && sizeof(DumpThread) == 48);
static_assert(sizeof(DumpModule) == 108 && sizeof(DumpException) == 168 && sizeof(DumpSystem) == 56);
static_assert(sizeof(DumpContext) == 1232);

enum DumpKind : uint32_t
{
    DUMP_THREADS = 3,
    DUMP_MODULES = 4,
    DUMP_MEMORY = 5,
    DUMP_EXCEPTION = 6,
    DUMP_SYSTEM = 7,
    DUMP_PROCESS = 15
};

constexpr size_t MOST_THREADS = 64;
constexpr size_t MOST_MODULES = 256;
constexpr size_t MOST_STACK = 64 * 1024;

// Writes records one behind the other and remembers where they stand.
class DumpFile
{
public:
    explicit DumpFile(const char* hostPath)
        : m_file(open(hostPath, O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600)), m_isWhole(m_file >= 0)
    {
    }

    DumpPlace Add(const void* data, size_t size)
    {
        const DumpPlace place = {static_cast<uint32_t>(size), m_end};
        WriteAt(m_end, data, size);
        m_end += static_cast<uint32_t>((size + 7) & ~size_t(7));
        return place;
    }

    void WriteAt(uint32_t offset, const void* data, size_t size)
    {
        m_isWhole = m_isWhole && pwrite(m_file, data, size, offset) == static_cast<ssize_t>(size);
    }

    // Names are wide, with their length in bytes in front.
    uint32_t AddText(const char* text)
    {
        struct
        {
            uint32_t size;
            char16_t text[256];
        } wide = {};
        const size_t length = std::min(std::strlen(text), std::size(wide.text) - 1);
        for (size_t i = 0; i < length; ++i)
            wide.text[i] = static_cast<uint8_t>(text[i]);
        wide.size = static_cast<uint32_t>(2 * length);
        return Add(&wide, sizeof wide.size + 2 * (length + 1)).offset;
    }

    // As much as can be read from the address on, but no options or environment, which may hold passwords.
    DumpMemory AddStack(uint64_t address)
    {
        constexpr size_t PIECE = 4096;
        const uint64_t texts = WinFindProcessTexts().arguments;
        const uint64_t most = address < texts ? std::min<uint64_t>(texts - address, MOST_STACK) : MOST_STACK;
        const uint32_t start = m_end;
        size_t size = 0;
        char bytes[PIECE];
        for (size_t read = 1; read && size < most; size += read)
        {
            // Up to the page's end, behind which nothing may be.
            const size_t piece = std::min<size_t>(PIECE - (address + size) % PIECE, most - size);
            ReadProcessMemory(GetCurrentProcess(), reinterpret_cast<void*>(address + size), bytes, piece, &read);
            WriteAt(start + static_cast<uint32_t>(size), bytes, read);
        }
        m_end = static_cast<uint32_t>((start + size + 7) & ~size_t(7));
        return {address, {static_cast<uint32_t>(size), start}};
    }

    bool Close() { return m_file >= 0 && close(m_file) == 0 && m_isWhole; }

private:
    int m_file;
    bool m_isWhole;
    uint32_t m_end = 0;
};

DumpContext ToDump(const CONTEXT& from)
{
    DumpContext to = {};
    to.cs = from.SegCs, to.ds = from.SegDs, to.es = from.SegEs;
    to.fs = from.SegFs, to.gs = from.SegGs, to.ss = from.SegSs;
    to.eflags = from.EFlags;
    to.rax = from.Rax, to.rcx = from.Rcx, to.rdx = from.Rdx, to.rbx = from.Rbx;
    to.rsp = from.Rsp, to.rbp = from.Rbp, to.rsi = from.Rsi, to.rdi = from.Rdi;
    to.r8 = from.R8, to.r9 = from.R9, to.r10 = from.R10, to.r11 = from.R11;
    to.r12 = from.R12, to.r13 = from.R13, to.r14 = from.R14, to.r15 = from.R15;
    to.rip = from.Rip;
    return to;
}

template <typename Record, size_t MOST>
struct DumpList
{
    uint32_t count = 0;
    Record records[MOST];

    DumpPlace AddTo(DumpFile& file) const { return file.Add(this, sizeof count + count * sizeof(Record)); }
};

DumpSystem SystemRecord()
{
    DumpSystem system = {};
    SYSTEM_INFO machine;
    GetSystemInfo(&machine);
    OSVERSIONINFOW version = {};
    GetVersionExW(&version);
    system.processors = static_cast<uint8_t>(machine.dwNumberOfProcessors);
    system.major = version.dwMajorVersion;
    system.minor = version.dwMinorVersion;
    system.build = version.dwBuildNumber;
    unsigned signature = 0, b, c, d;
    __get_cpuid(1, &signature, &b, &c, &d);
    system.level = static_cast<uint16_t>(signature >> 8 & 15);
    system.revision = static_cast<uint16_t>(signature & 0xFF);
    return system;
}
}

BOOL WinWriteDump(const char* hostPath, const WinThreadState* threads, DWORD threadCount,
                  const EXCEPTION_RECORD* exception)
{
    DumpFile file(hostPath);
    DumpHeader header = {};
    DumpStream streams[6] = {};
    file.Add(&header, sizeof header);
    const DumpPlace directory = file.Add(streams, sizeof streams);

    DumpList<DumpThread, MOST_THREADS> threadList = {};
    DumpList<DumpMemory, MOST_THREADS> memoryList = {};
    for (DWORD i = 0; i < std::min<DWORD>(threadCount, MOST_THREADS); ++i)
    {
        const DumpContext context = ToDump(*threads[i].context);
        DumpThread& thread = threadList.records[threadList.count++];
        thread.id = threads[i].threadId;
        thread.context = file.Add(&context, sizeof context);
        thread.stack = file.AddStack(context.rsp);
        memoryList.records[memoryList.count++] = thread.stack;
    }

    struct Modules
    {
        DumpFile* file;
        DumpList<DumpModule, MOST_MODULES> list;
    } modules = {&file, {}};
    WinVisitModules(
        [](void* parameter, const WinModule& info)
        {
            auto& [file, list] = *static_cast<Modules*>(parameter);
            DumpModule& module = list.records[list.count++];
            module.base = info.base;
            module.size = static_cast<uint32_t>(info.size);
            module.name = file->AddText(info.name);
            return list.count < MOST_MODULES;
        },
        &modules);

    DumpSystem system = SystemRecord();
    system.servicePack = file.AddText("");

    DumpProcess process = {};
    process.id = GetCurrentProcessId();

    size_t count = 0;
    streams[count++] = {DUMP_PROCESS, file.Add(&process, sizeof process)};
    streams[count++] = {DUMP_SYSTEM, file.Add(&system, sizeof system)};
    streams[count++] = {DUMP_THREADS, threadList.AddTo(file)};
    streams[count++] = {DUMP_MODULES, modules.list.AddTo(file)};
    streams[count++] = {DUMP_MEMORY, memoryList.AddTo(file)};
    if (exception && threadCount)
    {
        DumpException record = {};
        record.threadId = threads[0].threadId;
        record.code = exception->ExceptionCode;
        record.address = reinterpret_cast<uint64_t>(exception->ExceptionAddress);
        record.parameterCount = std::min<DWORD>(exception->NumberParameters, 2);
        std::copy_n(exception->ExceptionInformation, record.parameterCount, record.parameters);
        record.context = threadList.records[0].context;
        streams[count++] = {DUMP_EXCEPTION, file.Add(&record, sizeof record)};
    }

    header.streamCount = static_cast<uint32_t>(count);
    header.directory = directory.offset;
    header.time = static_cast<uint32_t>(time(nullptr));
    file.WriteAt(directory.offset, streams, sizeof streams);
    file.WriteAt(0, &header, sizeof header);
    return file.Close();
}
