#include "Base/rtl/PendingFile.h"

#include <utility>

PendingFile::PendingFile(const FileRef& file, const FileRetry& retry, FileAskProc ask)
    : m_id(file.id), m_stream(file.stream), m_path(file.path ? file.path : u""), m_retry(retry), m_ask(ask)
{
}

// The clock is divided into steps, and each has one look.
bool PendingFile::IsDue(TimeMs before) const
{
    const TimeMs step = before <= m_retry.patience ? m_retry.step : m_retry.laterStep;
    return before == 0 || step == 0 || before / step != m_waited / step;
}

FileState PendingFile::Look(TimeMs elapsed)
{
    const TimeMs before = std::exchange(m_waited, m_waited + elapsed);
    if (!IsDue(before))
        return FileState::WAITING;
    if (m_ask && m_id != FILE_ID_NONE && !std::exchange(m_hasAsked, true))
        m_ask(m_id);
    if (!m_open && (m_id != FILE_ID_NONE || !m_path.empty()))     // ids that servers send may have no name
        m_open.reset(FileOpen(File(), FILE_ACCESS_READ));
    if (!m_open)
        return m_id != FILE_ID_NONE && m_retry.archiveFilesCome ? FileState::WAITING : FileState::MISSING;
    return FileGetSize(m_open.get()) == 0 ? FileState::OPEN : FileState::READY;
}

FileContent PendingFile::Take()
{
    m_waited = 0;
    return FileContent(std::move(m_open));
}
