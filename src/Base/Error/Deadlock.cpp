#include "Base/Error/Deadlock.h"

#include "Base/Error/EdInt.h"

#include <algorithm>
#include <new>

namespace
{
struct Stopped
{
    const ExeThreadRecord* thread;
    CONTEXT context;
    EdStackCopy stack;
};

// Page by page, because the stack may end before the copy does.
void CopyStack(EdStackCopy& stack, uint64_t address)
{
    constexpr size_t PAGE = 4096;
    stack.address = address;
    while (stack.size < EdStackCopy::SIZE)
    {
        const uint64_t from = address + stack.size;
        const size_t piece = std::min(PAGE - from % PAGE, EdStackCopy::SIZE - stack.size);
        if (!ReadProcessMemory(GetCurrentProcess(), reinterpret_cast<const void*>(from), stack.bytes + stack.size,
                               piece, nullptr))
            break;
        stack.size += piece;
    }
}

// Memory that needs no heap and is there before any thread stops.
template <typename T>
class Pages
{
public:
    explicit Pages(size_t count)
        : m_data(static_cast<T*>(VirtualAlloc(nullptr, count * sizeof(T), MEM_COMMIT, PAGE_READWRITE)))
    {
    }
    Pages(const Pages&) = delete;
    Pages& operator=(const Pages&) = delete;
    ~Pages()
    {
        if (m_data)
            VirtualFree(m_data, 0, MEM_RELEASE);
    }
    T* Data() const { return m_data; }

private:
    T* m_data;
};
}

void EdCheckDeadlock(const ExeThreadList& threads)
{
    size_t count = 0;
    for ([[maybe_unused]] const ExeThreadRecord& thread : threads)
        ++count;
    const Pages<Stopped> stopped(count + 1);
    const Pages<EdReport> reports(1);
    if (!stopped.Data() || !reports.Data())
        return;

    // A stopped thread may hold any lock, that of the heap included. So nothing but copying happens until all run
    // again; the report is written from the copies.
    Stopped* end = stopped.Data();
    for (const ExeThreadRecord& thread : threads)
        if (SuspendThread(thread.handle) != 0xFFFFFFFF)
            (end++)->thread = &thread;
    for (Stopped* at = stopped.Data(); at != end; ++at)
        if (GetThreadContext(at->thread->handle, &at->context))
            CopyStack(at->stack, at->context.Rsp);
    for (Stopped* at = stopped.Data(); at != end; ++at)
        ResumeThread(at->thread->handle);

    EdReport& report = *new (reports.Data()) EdReport;
    EdReportHeading(report, "Crash");
    EdReportPrintf(report, "%s\r\n", "Check Deadlock");
    EdReportWriteSystem(report);
    for (const Stopped* at = stopped.Data(); at != end; ++at)
        EdReportWriteThread(report, at->thread->name, GetThreadId(at->thread->handle), at->context,
                            EdMemory::AROUND_REGISTERS, &at->stack);
    EdReportAppendToLog(report);
}
