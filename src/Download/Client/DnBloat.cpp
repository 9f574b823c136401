#include "Download/Client/DnBloat.h"

#include "Base/rtl/ByteReader.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Riff.h"
#include "Graphics/Image/ImgAtex.h"

#include <algorithm>
#include <utility>

namespace
{
constinit const DnExpander* s_first = nullptr;

// The kind of a file: its chunked type, else its first four bytes. 0 for what has none; small numbers are no letters.
uint32_t KindOf(std::span<const uint8_t> bytes)
{
    if (const uint32_t type = RiffGetFileType(bytes))
        return type;
    const uint32_t letters = ByteReader(bytes).U32();
    return letters > RIFF_MAX_TYPE ? letters : 0;
}

// Chunked files that no server should send. They are stored as they come.
void ReportStray(FileId file, uint32_t kind)
{
    constexpr uint32_t SERVER_MAP = 1;
    constexpr uint32_t NEVER_SERVED[] = {4, 6, 7};
    if (kind == SERVER_MAP)
        LogPrint(LOG_FAILURE, "Server map: %#x", IdNumber(file));
    else if (std::ranges::find(NEVER_SERVED, kind) != std::end(NEVER_SERVED))
        LogPrint(LOG_FAILURE, "Invalid riff type %u: %#x", kind, IdNumber(file));
}

// Textures get the levels that they come without.
struct TextureState
{
    ImgAtexBloatState* slot = nullptr;

    ~TextureState()
    {
        Array<uint8_t> unused;
        while (slot)
            ImgAtexBloat({}, unused, &slot);
    }
};

bool ExpandTexture(FileId, std::span<const uint8_t> bytes, Array<uint8_t>& out, DnExpandState* state)
{
    if (!state)
        return ImgAtexBloat(bytes, out, nullptr);
    if (!*state)
        *state = std::make_shared<TextureState>();
    auto& texture = *static_cast<TextureState*>(state->get());
    const bool isWhole = ImgAtexBloat(bytes, out, &texture.slot);
    if (!texture.slot)
        state->reset();
    return isWhole;
}
const DnExpander s_texture(IMG_ATEX_MAGIC, ExpandTexture);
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
    {
        ReportStray(file, kind);
        return {.isWhole = true, .body = {}};
    }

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
