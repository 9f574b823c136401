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
    const bool isSealed = SettingGet(u"Keys", u"SealPublic")[0];
    if (isSealed && !SettingReadKey(u"SealPublic", block.sealPublic))
        return {};
    block.version = isSealed ? MSG_SEALED : 1;
    return block;
}
