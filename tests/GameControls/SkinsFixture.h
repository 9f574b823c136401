// Controls in the game's look. Their archive is empty unless a test needs the client's content: what they show is seen on
// the boards.
#pragma once

#include "BareControls/ControlsFixture.h"
#include "Base/rtl/File.h"
#include "Platform/Exe/ExeFile.h"
#include "Platform/Exe/ExeThread.h"
#include "Platform/Pref/PrInt.h"
#include "Support/TestRoot.h"

// Made before the controls and ended behind them.
class SkinsFiles
{
protected:
    enum Kind
    {
        EMPTY,
        CONTENT
    };
    explicit SkinsFiles(Kind kind)
    {
        uint32_t access = FILE_ACCESS_READ;
        if (kind == CONTENT)
        {
            const auto programs = std::filesystem::read_symlink("/proc/self/exe").parent_path();
            std::filesystem::create_symlink(programs / "Ky.dat", m_root / "Ky.dat");
            access |= EXE_FILE_READ_ONLY;     // other tests read it, too
        }
        else
            access |= FILE_ACCESS_WRITE;
        m_archive.reset(FileOpenArchive(u"C:\\Ky.dat", access));
        FileSetDefaultArchive(m_archive.get());
        PrInitialize();
    }
    ~SkinsFiles()
    {
        FrModelFlushTextureCache();
        FrCursorRelease();     // pictures that still load hold the archive
        m_archive.reset();
        ExeShutdown();
    }

private:
    const TestRoot m_root;
    Owned<HArchive> m_archive;
};

class SkinsTest : protected SkinsFiles, public ControlsTest
{
protected:
    explicit SkinsTest(Kind kind = EMPTY) : SkinsFiles(kind) {}
};
