// Controls in the game's look. There is an archive, without the pictures: what they show is seen on the boards.
#pragma once

#include "Base/rtl/File.h"
#include "Controls/ControlsFixture.h"
#include "Platform/Exe/ExeThread.h"
#include "Platform/Pref/PrInt.h"
#include "Support/TestRoot.h"

// Made before the controls and ended behind them.
class SkinsFiles
{
protected:
    SkinsFiles()
    {
        FileSetDefaultArchive(m_archive.get());
        PrInitialize();
    }
    ~SkinsFiles()
    {
        FrModelFlushTextureCache();
        m_archive.reset();
        ExeShutdown();
    }

private:
    const TestRoot m_root;
    Owned<HArchive> m_archive{FileOpenArchive(u"C:\\Ky.dat", FILE_ACCESS_READ | FILE_ACCESS_WRITE)};
};

class SkinsTest : private SkinsFiles, public ControlsTest
{
};
