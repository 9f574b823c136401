// A matrix of 32-bit words that grows in both directions: layers of equally many columns. New words are 0.
#pragma once

#include "Base/rtl/Array.h"

class BitArray2d
{
public:
    BitArray2d() { m_layers.Add(); }

    // The words of a layer; 0 is the one that every array has.
    std::span<uint32_t> GetLayer(size_t layer)
    {
        if (!ED_CHECK(layer < m_layers.Count()))
            return {};
        return {m_layers[layer].Data(), m_layers[layer].Count()};
    }

    // Makes sure that this many layers follow the first.
    void AddLayers(size_t count)
    {
        while (m_layers.Count() <= count)
            m_layers.Add().Resize(m_layers.First().Count(), 0);
    }

    // Makes sure that every layer has this column.
    void AddColumns(size_t column)
    {
        if (column >= m_layers.First().Count())
            for (Array<uint32_t>& layer : m_layers)
                layer.Resize(column + 1, 0);
    }

private:
    Array<Array<uint32_t>> m_layers;
};
