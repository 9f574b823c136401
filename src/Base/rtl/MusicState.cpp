#include "Base/rtl/MusicState.h"

#include "Base/Error/Check.h"

#include <iterator>

namespace
{
constexpr MusicState STATES[] = {
    {4, 0x3060A72D}, {4, 0x30000644}, {4, 0xDEC204ED}, {4, 0x301455B5}, {4, 0x8F9F524F}, {4, 0x38971ACC},
    {4, 0x38AD32DA}, {4, 0x746F4345}, {4, 0x8F7126FE}, {4, 0x9CF5CEBB}, {4, 0x30028B4E}, {4, 0xF87CE8BA},
    {4, 0x36E8942E}, {4, 0x30034C44}, {4, 0x30079165}, {4, 0x300BD686}, {4, 0x36F128D3}, {4, 0x3FC40204},
    {4, 0x4896DB35}, {4, 0x5169B466}, {4, 0x5A3C8D97}, {4, 0x5443E1CD}, {0, 0x3000074B},
};
static_assert(std::size(STATES) == MUSIC_STATES);
}

MusicState MusicStateGet(size_t index)
{
    return ED_CHECK(index < MUSIC_STATES) ? STATES[index] : MusicState{};
}
