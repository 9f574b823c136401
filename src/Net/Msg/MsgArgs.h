// A message's record as the arguments that MsgConnSendArgs takes: its numbers, and where the rest of it stands.
//
//     MsgConnSendArgs(connection, MsgArgsOf(message));
#pragma once

#include "Net/Msg/MsgFields.h"

#include <type_traits>

template <typename Record>
auto MsgArgsOf(const Record& record);

inline uintptr_t MsgArgPointer(const void* data)
{
    return reinterpret_cast<uintptr_t>(data);
}

// The slots of one field.
template <typename Field>
auto MsgFieldArgs(const Field& field)
{
    if constexpr (std::is_integral_v<Field> || std::is_enum_v<Field>)
        return std::array{static_cast<uintptr_t>(field)};
    else
        return MsgArgsOf(field);     // a part, which has fields of its own
}
template <size_t SIZE>
auto MsgFieldArgs(const std::array<uint8_t, SIZE>& block)
{
    return std::array{MsgArgPointer(block.data())};
}
template <size_t SIZE>
auto MsgFieldArgs(const std::array<uint32_t, SIZE>& numbers)
{
    std::array<uintptr_t, SIZE> slots;
    std::ranges::copy(numbers, slots.begin());
    return slots;
}
template <uint32_t SIZE>
auto MsgFieldArgs(const MsgText<SIZE>& text)
{
    return std::array{MsgArgPointer(text.units)};
}
template <typename T, uint32_t MAX>
auto MsgFieldArgs(const MsgArray<T, MAX>& array)
{
    static_assert(std::is_integral_v<T>, "lists of records have their elements as slots");
    return std::array{uintptr_t(array.count), MsgArgPointer(array.items)};
}

template <size_t... SIZES>
auto MsgJoinArgs(const std::array<uintptr_t, SIZES>&... fields)
{
    std::array<uintptr_t, (SIZES + ...)> all;
    auto next = all.begin();
    ((next = std::ranges::copy(fields, next).out), ...);
    return all;
}

template <typename Record>
auto MsgArgsOf(const Record& record)
{
    return record.WithFields([](const auto&... fields) { return MsgJoinArgs(MsgFieldArgs(fields)...); });
}
