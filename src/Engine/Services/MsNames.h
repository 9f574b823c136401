// Names of files that a map refers to, by their place in a list.
//
// There is one pointer for each distinct name, whatever the case of its letters, so comparing names means comparing
// pointers. A name ends with the last list that has it; those of a map stay as long as the map.
#pragma once

#include "Base/rtl/Types.h"

#include <memory>
#include <string_view>
#include <vector>

// Null for an empty name. Game thread only.
using MsName = std::shared_ptr<const char16_t>;
MsName MsNameIntern(std::u16string_view name);

constexpr uint16_t MS_NO_NAME = 0xFFFF;

// What the files of a map's ground may have together, and those of its shores, as the game waits for them: four times what the
// largest ground needs.
constexpr size_t MS_MOST_PICTURE_BYTES = 32 << 20;

class MsNames
{
public:
    void Add(std::u16string_view name) { m_names.push_back(m_held.emplace_back(MsNameIntern(name)).get()); }
    void Clear() { *this = {}; }

    bool IsEmpty() const { return m_names.empty(); }
    size_t Count() const { return m_names.size(); }
    bool Has(size_t index) const { return index < m_names.size(); }

    // Null for MS_NO_NAME, and for whatever else the list doesn't have.
    const char16_t* At(size_t index) const { return Has(index) ? m_names[index] : nullptr; }

    auto begin() const { return m_names.begin(); }
    auto end() const { return m_names.end(); }

private:
    std::vector<MsName> m_held;
    std::vector<const char16_t*> m_names;     // the same
};
