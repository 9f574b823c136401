// From a link to the object that it is a member of. The containers that link objects through their own members
// stand on this.
#pragma once

#include <bit>
#include <cstddef>

template <typename>
struct MemberPointer;

template <typename C, typename M>
struct MemberPointer<M C::*>
{
    using Class = C;
    using Member = M;
};

// The object of type T whose member MEMBER is the one given; MEMBER may belong to a base of T.
template <typename T, auto MEMBER>
T* OwnerOf(typename MemberPointer<decltype(MEMBER)>::Member* member)
{
    // A pointer to a data member holds the member's offset.
    static_assert(sizeof MEMBER == sizeof(ptrdiff_t));
    using Class = typename MemberPointer<decltype(MEMBER)>::Class;
    return static_cast<T*>(
        reinterpret_cast<Class*>(reinterpret_cast<std::byte*>(member) - std::bit_cast<ptrdiff_t>(MEMBER)));
}
