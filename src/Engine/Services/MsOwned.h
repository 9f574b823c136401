// A layer of a map, which ends with whoever holds it. Its content is known to its own sources alone.
//
//     struct PropSet;
//     void PropsDestroy(PropSet* props);
//     using OwnedProps = MsOwned<PropSet, PropsDestroy>;
#pragma once

#include <memory>

template <auto DESTROY>
struct MsEndWith
{
    template <typename Layer>
    void operator()(Layer* layer) const
    {
        DESTROY(layer);
    }
};

template <typename Layer, void (*DESTROY)(Layer*)>
using MsOwned = std::unique_ptr<Layer, MsEndWith<DESTROY>>;
