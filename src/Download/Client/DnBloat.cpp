#include "Download/Client/DnBloat.h"

#include "Base/rtl/ByteReader.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Riff.h"

#include <algorithm>
#include <utility>

namespace
{
constinit const DnExpander* s_first = nullptr;

// The kind of a file: its chunked type, else its first four bytes. 0 for what is too short to have one.
uint32_t KindOf(std::span<const uint8_t> bytes)
{
    const uint32_t type = RiffGetFileType(bytes);
    return type ? type : ByteReader(bytes).U32();
}
}

DnExpander::DnExpander(uint32_t kind, DnExpandProc expand)
    : m_kind(kind), m_expand(expand), m_next(std::exchange(s_first, this))
{
}

const DnExpander* DnFindExpander(uint32_t kind)
{
    const DnExpander* expander = s_first;
    while (expander && expander->m_kind != kind)
        expander = expander->m_next;
    return expander;
}

DnBloatResult DnBloatFile(FileId file, std::span<const uint8_t> bytes, DnExpandState* state)
{
    const uint32_t kind = KindOf(bytes);
    const DnExpander* expander = DnFindExpander(kind);
    if (!expander)
        return {.isWhole = true, .body = {}};

    DnBloatResult result;
    result.isWhole = expander->m_expand(file, bytes, result.body, state);
    if (state && *state)
        return result;
    const bool beginsAlike =
        result.body.Count() >= bytes.size() && std::ranges::equal(bytes, std::span(result.body).first(bytes.size()));
    if (result.isWhole && !result.body.IsEmpty() && !beginsAlike)
        LogPrint(LOG_FAILURE, "Bloating mismatch %#x type %u", IdNumber(file), kind);
    return result;
}

bool DnIsMapFile(std::span<const uint8_t> bytes)
{
    return RiffGetFileType(bytes) == DN_CHUNKED_MAP;
}
