// Memory pages.
#include "Win/KernelInt.h"

#include <cerrno>
#include <sys/mman.h>
#include <sys/uio.h>
#include <unistd.h>

namespace
{
// In front of each region stands one page that keeps the region's size, so that it can be given back whole.
constexpr size_t PAGE = 4096;

int Protection(DWORD protection)
{
    switch (protection)
    {
    case PAGE_READWRITE:
        return PROT_READ | PROT_WRITE;
    case PAGE_READONLY:
        return PROT_READ;
    default:
        return PROT_NONE;
    }
}

uintptr_t PageStart(const void* address)
{
    return reinterpret_cast<uintptr_t>(address) & ~(PAGE - 1);
}

bool Protect(void* address, size_t size, int protection)
{
    const uintptr_t start = PageStart(address);
    const size_t length = reinterpret_cast<uintptr_t>(address) + size - start;
    return mprotect(reinterpret_cast<void*>(start), length, protection) == 0;
}
}

void* VirtualAlloc(void* address, size_t size, DWORD kind, DWORD protection)
{
    if (size == 0 || size > SIZE_MAX / 2)
    {
        SetLastError(ERROR_INVALID_PARAMETER);
        return nullptr;
    }
    const int access = kind & MEM_COMMIT ? Protection(protection) : PROT_NONE;
    if (address)
    {
        if (kind == MEM_COMMIT && Protect(address, size, access))
            return reinterpret_cast<void*>(PageStart(address));
        SetLastError(ERROR_INVALID_PARAMETER);
        return nullptr;
    }
    const size_t length = (size + PAGE - 1) / PAGE * PAGE + PAGE;
    void* const whole = mmap(nullptr, length, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (whole == MAP_FAILED)
    {
        SetLastError(ERROR_NOT_ENOUGH_MEMORY);
        return nullptr;
    }
    madvise(whole, length, MADV_HUGEPAGE);     // first touches of many small pages take long
    *static_cast<size_t*>(whole) = length;
    char* const region = static_cast<char*>(whole) + PAGE;
    if (access != (PROT_READ | PROT_WRITE))
        mprotect(region, length - PAGE, access);
    return region;
}

BOOL VirtualFree(void* address, size_t size, DWORD kind)
{
    if (!address || (kind == MEM_RELEASE && size != 0))
        return FailWith(ERROR_INVALID_PARAMETER);
    if (kind == MEM_RELEASE)
    {
        char* const whole = static_cast<char*>(address) - PAGE;
        return munmap(whole, *reinterpret_cast<size_t*>(whole)) == 0;
    }
    // Decommitted pages read as zeros when they are committed again.
    const uintptr_t start = PageStart(address);
    const size_t length = (reinterpret_cast<uintptr_t>(address) + size - start + PAGE - 1) / PAGE * PAGE;
    return madvise(reinterpret_cast<void*>(start), length, MADV_DONTNEED) == 0 && Protect(address, size, PROT_NONE);
}

BOOL ReadProcessMemory(HANDLE process, const void* address, void* buffer, size_t size, size_t* read)
{
    if (process != GetCurrentProcess())
        return FailWith(ERROR_ACCESS_DENIED);
    const iovec to{buffer, size};
    const iovec from{const_cast<void*>(address), size};
    const ssize_t count = process_vm_readv(getpid(), &to, 1, &from, 1, 0);
    if (read)
        *read = count < 0 ? 0 : static_cast<size_t>(count);
    return count == static_cast<ssize_t>(size);
}
