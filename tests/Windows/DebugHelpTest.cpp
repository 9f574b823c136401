#include "Win/DebugHelp.h"

#include <gtest/gtest.h>

#include <cstring>

// As after a call through a null pointer: the return address lies on top of the stack.
TEST(StackWalk, ShowsWhoCalledNothing)
{
    CONTEXT caller;
    RtlCaptureContext(&caller);
    const auto read = [](void* parameter, uint64_t address, void* buffer, size_t size)
    {
        const auto& context = *static_cast<const CONTEXT*>(parameter);
        const void* from = address == context.Rsp - sizeof(uint64_t) ? &context.Rip : reinterpret_cast<void*>(address);
        std::memcpy(buffer, from, size);
        return true;
    };
    WinFrame frame = {caller, 0, {}};
    frame.registers.Rip = 0;
    frame.registers.Rsp -= sizeof(uint64_t);
    ASSERT_TRUE(WinWalkStack(&frame, TRUE, read, &caller));
    EXPECT_EQ(frame.returnAddress, caller.Rip);
    ASSERT_TRUE(WinWalkStack(&frame, FALSE, read, &caller));
    EXPECT_EQ(frame.registers.Rip, caller.Rip);
    EXPECT_NE(frame.returnAddress, 0u);
}
