// A content file that may not be there yet: whoever needs it looks for it now and then.
//
// Nobody waits unless he wants to: opening a file starts its read, and Look tells when that is done.
#pragma once

#include "Base/rtl/File.h"

#include <string>

enum class FileState
{
    MISSING,     // there is none, and none will come
    WAITING,     // look again later
    OPEN,        // it is there but not read yet: Take waits for that
    READY
};

// When to look again for a file that isn't ready. Without steps each look counts, as with owners that space them.
struct FileRetry
{
    bool archiveFilesCome = false;     // one that the archive lacks may still arrive; a path never does
    TimeMs step = 0;
    TimeMs laterStep = 0;     // once it has been waited for longer than `patience`
    TimeMs patience = 0;
};

// Asks the downloader for a file of the archive.
using FileAskProc = void (*)(FileId file);

class PendingFile
{
public:
    PendingFile() = default;
    PendingFile(const FileRef& file, const FileRetry& retry, FileAskProc ask = nullptr);

    // What it waits for. Holds as long as this object.
    FileRef File() const { return m_path.empty() ? FileRef(m_id, m_stream) : FileRef(m_path.c_str()); }

    // `elapsed` is the time since the last look. The first one asks the downloader too, whatever the archive holds.
    FileState Look(TimeMs elapsed = 0);

    // The content of a file that is open or ready. Another look reads it anew.
    FileContent Take();

    bool IsOpen() const { return m_open != nullptr; }

private:
    bool IsDue(TimeMs before) const;

    FileId m_id = FILE_ID_NONE;
    uint8_t m_stream = 0;
    bool m_hasAsked = false;
    std::u16string m_path;
    FileRetry m_retry;
    FileAskProc m_ask = nullptr;
    TimeMs m_waited = 0;
    Owned<HFile> m_open;
};
