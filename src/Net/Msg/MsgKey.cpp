#include "Net/Msg/MsgKey.h"

#include "Base/rtl/Setting.h"

#include <cstring>

MsgKeyBlock MsgKeyParams()
{
    MsgKeyBlock block{};
    std::array<uint8_t, sizeof(block.generator)> generator;
    if (!SettingReadKey(u"ExchangeGenerator", generator) || !SettingReadKey(u"ExchangePrime", block.prime) ||
        !SettingReadKey(u"ExchangePublic", block.serverPublic))
        return {};
    std::memcpy(&block.generator, generator.data(), generator.size());
    block.version = 1;
    return block;
}
