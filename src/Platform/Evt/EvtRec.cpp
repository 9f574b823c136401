#include "Platform/Evt/EvtRec.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Path.h"
#include "Platform/Os/OsFile.h"
#include "Platform/Os/OsPath.h"
#include "Win/File.h"

#include <algorithm>
#include <array>
#include <atomic>

namespace
{
constinit std::atomic<bool> s_wasInvalid = false;

constexpr size_t TYPES = static_cast<size_t>(EvtType::COUNT);
constexpr uint8_t LIVE_BIT = 0x80;
constexpr size_t MAX_PAYLOAD = 0xFFFF;

// How long the payload of a type is. One of variable size starts with a fixed part, in which a word tells how many
// bytes follow it.
struct PayloadForm
{
    uint8_t size;
    uint8_t countWord = 0;     // 0 for types of fixed size

    bool IsVariable() const { return countWord != 0; }
};
constexpr std::array<PayloadForm, TYPES> FORMS = {{
    {4},     {4}, {4},     {12}, {16, 3}, {4},     {0},     {16}, {0},     {0},     // 0 to 9
    {32, 7}, {0}, {32, 7}, {12}, {12},    {16, 3}, {0},     {12}, {36, 8}, {4}, {12}, {12}, {0}, {24},
    {24},    {0}, {24},    {24}, {24},    {8},     {12, 2}, {0},  {8},     {0}, {8},  {4},  {8},
}};

uint32_t WordAt(std::span<const uint8_t> bytes, size_t offset)
{
    uint32_t word;
    MemCopy(&word, bytes.data() + offset, sizeof word);
    return word;
}

// Handlers trust the counts in their payloads, so these must be true.
bool IsWhole(const PayloadForm& form, std::span<const uint8_t> payload)
{
    return payload.size() >= form.size && WordAt(payload, form.countWord * size_t{4}) <= payload.size() - form.size;
}
}

bool EvtRec::Append(EvtType type, const void* payload, uint32_t size, bool live)
{
    if (!ED_CHECK(type < EvtType::COUNT))
        return false;
    const PayloadForm form = FORMS[static_cast<size_t>(type)];
    if (!ED_CHECK(form.IsVariable() || size == form.size))
        return false;
    const size_t length = 1 + (form.IsVariable() ? 2 : 0) + size_t{size};
    if (size > MAX_PAYLOAD || m_bytes.Count() + length > EVT_REC_MAX_SIZE)
        return false;

    m_bytes.Append(static_cast<uint8_t>(static_cast<uint8_t>(type) | (live ? LIVE_BIT : 0)));
    if (form.IsVariable())
    {
        m_bytes.Append(static_cast<uint8_t>(size));
        m_bytes.Append(static_cast<uint8_t>(size >> 8));
    }
    const size_t at = m_bytes.Append(std::span(static_cast<const uint8_t*>(payload), size));
    if (type == EvtType::START)
        HideSecret(std::span(m_bytes.Data(), m_bytes.Count()).subspan(at));
    return true;
}

// A replay must still see that there is a text, and how long it is.
void EvtRec::HideSecret(std::span<uint8_t> start) const
{
    const size_t offset = sizeof(EvtStart) + m_secret.offset;
    for (size_t i = 0; i < m_secret.characters; ++i)
    {
        const size_t at = offset + i * sizeof(char16_t);
        if (at + sizeof(char16_t) > start.size())
            return;
        if (start[at] == 0 && start[at + 1] == 0)
        {
            // Behind the terminator may stand what was there before.
            std::fill_n(start.begin() + static_cast<long>(at),
                        std::min(start.size() - at, (m_secret.characters - i) * sizeof(char16_t)), uint8_t{0});
            return;
        }
        start[at] = '*';
        start[at + 1] = 0;
    }
}

bool EvtRec::Save(const char16_t* path) const
{
    PathDeleteFile(path);     // a link would lead elsewhere
    const HANDLE file = OsFileCreatePrivate(path);
    if (file == INVALID_HANDLE_VALUE)
        return false;
    const uint32_t header[] = {EVT_REC_MAGIC, AppGetBuild()};
    DWORD written = 0;
    bool ok = WriteFile(file, header, sizeof header, &written, nullptr) && written == sizeof header;
    const auto size = static_cast<DWORD>(m_bytes.Count());
    ok = ok && WriteFile(file, m_bytes.Data(), size, &written, nullptr) && written == size;
    return CloseHandle(file) && ok;
}

EvtRecResult EvtRecRead(std::span<const uint8_t>& data, EvtRecord& record)
{
    if (data.empty())
        return EvtRecResult::END;
    const uint8_t head = data[0];
    const size_t type = head & ~LIVE_BIT;
    if (type >= TYPES)
    {
        EvtRecReportInvalid();
        return EvtRecResult::INVALID;
    }
    const PayloadForm form = FORMS[type];
    size_t start = 1;
    size_t size = form.size;
    if (form.IsVariable())
    {
        start = 3;
        if (data.size() < start)
            return EvtRecResult::END;
        size = data[1] | data[2] << 8;
    }
    if (data.size() - start < size)
        return EvtRecResult::END;
    record = {static_cast<EvtType>(type), (head & LIVE_BIT) != 0, data.subspan(start, size)};
    if (form.IsVariable() && !IsWhole(form, record.payload))
    {
        EvtRecReportInvalid();
        return EvtRecResult::INVALID;
    }
    data = data.subspan(start + size);
    return EvtRecResult::READ;
}

EvtRecHeader EvtRecReadHeader(std::span<const uint8_t>& data)
{
    constexpr size_t SIZE = 8;
    if (data.size() < SIZE || WordAt(data, 0) != EVT_REC_MAGIC)
        return {false, 0};
    const uint32_t build = WordAt(data, 4);
    data = data.subspan(SIZE);
    return {true, build};
}

void EvtRecReportInvalid()
{
    LogPrint(LOG_FAILURE, "Event log file invalid");
    s_wasInvalid = true;
}

bool EvtRecTakeInvalid()
{
    return s_wasInvalid.exchange(false);
}
