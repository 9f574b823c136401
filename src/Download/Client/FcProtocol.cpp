#include "Download/Client/FcProtocol.h"

#include <algorithm>
#include <cstring>

FcSplitter::Result FcSplitter::Next(std::span<const uint8_t>& bytes)
{
    if (m_state == State::HEADER)
    {
        if (bytes.size() < sizeof(m_header))
            return Result::MORE;
        std::memcpy(&m_header, bytes.data(), sizeof(m_header));
        if (m_header.size < sizeof(m_header) || m_header.size > MOST_SIZE)
            return Result::BROKEN;
        m_state = State::MESSAGE;
        return Result::HEADER;
    }

    if (m_state == State::MESSAGE && m_header.size <= MOST_IN_PLACE)
    {
        if (bytes.size() < m_header.size)
            return Result::MORE;
        m_message = bytes.first(m_header.size);
        bytes = bytes.subspan(m_header.size);
        m_state = State::HEADER;
        return Result::MESSAGE;
    }

    if (m_state == State::MESSAGE)
    {
        m_gathered.clear();
        m_gathered.reserve(MOST_SIZE);
        m_state = State::GATHERING;
    }
    const size_t count = std::min(bytes.size(), m_header.size - m_gathered.size());
    m_gathered.insert(m_gathered.end(), bytes.begin(), bytes.begin() + static_cast<ptrdiff_t>(count));
    bytes = bytes.subspan(count);
    if (m_gathered.size() < m_header.size)
        return Result::MORE;
    m_message = m_gathered;
    m_state = State::HEADER;
    return Result::MESSAGE;
}
