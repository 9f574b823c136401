// The realm reckons how agents walk by itself: both must agree to the last bit, or the server would be thought out of step.
#include "AgentRun.h"
#include "Base/rtl/Log.h"
#include "Support/Realm.h"

#include <bit>
#include <sstream>

namespace
{
uint32_t s_complaints;

class RealmMotion : public AgentRun
{
};
}

TEST_F(RealmMotion, IsThatOfTheClient)
{
    const std::string script = "cd " + Realm::ServersFolder().string() + R"( && python3 -c '
import random
from motion import Motion, bits
random.seed(3)
motion, time = Motion((5000.0, 5000.0), 0), 1000
for _ in range(500):
    time += random.randint(1, 6000)
    goal, factor = [random.uniform(500, 9500) for _ in "xy"], random.choice((1.0, 0.75, 0.66, 0.5))
    motion.walk(time, goal, 288.0, factor)
    print(time, *map(bits, goal), bits(factor), motion.checksum())')";
    std::string lines;
    FILE* output = popen(script.c_str(), "r");
    ASSERT_TRUE(output);
    for (int c; (c = std::fgetc(output)) != EOF;)
        lines += static_cast<char>(c);
    ASSERT_EQ(pclose(output), 0);

    const LogSink sink = [](uint32_t, const char16_t*) { ++s_complaints; };
    s_complaints = 0;
    LogAddSink(sink);
    Receive(In::ClockBase{.time = 1000});
    In::AgentSpawn spawn = Standing(AGENT, {5000, 5000});
    spawn.speed = 288;
    Receive(spawn);
    std::istringstream in(lines);
    uint32_t legs = 0;
    for (uint32_t time, x, y, factor, checksum; in >> time >> x >> y >> factor >> checksum; ++legs)
    {
        Receive(In::ClockStep{.milliseconds = time - AgGetServerTime()});
        Receive(In::AgentPace{.agent = AGENT, .speedFactor = std::bit_cast<float>(factor), .facingMode = 1});
        Receive(In::AgentMove{.agent = AGENT, .goal = PathPos{std::bit_cast<float>(x), std::bit_cast<float>(y)}});
        Receive(In::AgentChecksum{.agent = AGENT, .checksum = checksum});
    }
    EXPECT_EQ(legs, 500u);
    EXPECT_EQ(s_complaints, 0u);
    Receive(In::AgentChecksum{.agent = AGENT, .checksum = 1});
    EXPECT_EQ(s_complaints, 1u);
    LogRemoveSink(sink);
}
