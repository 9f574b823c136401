// Kinds of content that are expanded once they have arrived. Modules register what expands theirs; a kind without an
// expander is stored as it came.
//
//     const DnExpander s_expander(DN_CHUNKED_MAP, Expand);
#pragma once

#include "Base/rtl/Array.h"
#include "Base/rtl/Ids.h"

#include <memory>
#include <span>

// What an expander keeps between its steps.
using DnExpandState = std::shared_ptr<void>;

// Expands a file: adds to the output what takes its place, or nothing when the file stays as it came; further streams it
// writes under the file's id itself. False when the file is damaged. With a place for a state it may stop early: it is
// called again as long as it leaves one there.
using DnExpandProc = bool (*)(FileId file, std::span<const uint8_t> bytes, Array<uint8_t>& out, DnExpandState* state);

// A kind is the type of a chunked file, or the first four bytes of another.
constexpr uint32_t DN_CHUNKED_MODEL = 2, DN_CHUNKED_MAP = 3, DN_CHUNKED_ANIMATION = 5;

class DnExpander
{
public:
    DnExpander(uint32_t kind, DnExpandProc expand);     // before the program starts

private:
    friend const DnExpander* DnFindExpander(uint32_t kind);
    friend struct DnBloatResult DnBloatFile(FileId file, std::span<const uint8_t> bytes, DnExpandState* state);

    const uint32_t m_kind;
    const DnExpandProc m_expand;
    const DnExpander* const m_next;
};

struct DnBloatResult
{
    bool isWhole = false;
    Array<uint8_t> body;     // the file's new content; empty when it stays as it came
};
// One step, or all of them without a place for a state.
DnBloatResult DnBloatFile(FileId file, std::span<const uint8_t> bytes, DnExpandState* state = nullptr);

bool DnIsMapFile(std::span<const uint8_t> bytes);     // only the game thread expands those
