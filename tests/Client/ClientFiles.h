// The client modules with a data archive of their own.
#pragma once

#include "Base/rtl/File.h"
#include "Client/ClientRun.h"
#include "Platform/Pref/PrApi.h"
#include "Support/TestRoot.h"

// Made before the modules and ended behind them.
class ClientArchive
{
protected:
    ClientArchive()
    {
        FileSetDefaultArchive(m_archive.get());
        PrInitialize();
    }
    ~ClientArchive()
    {
        m_archive.reset();
        ExeShutdown();
    }

private:
    const TestRoot m_root;
    Owned<HArchive> m_archive{FileOpenArchive(u"C:\\Ky.dat", FILE_ACCESS_READ | FILE_ACCESS_WRITE)};
};

class ClientFiles : ClientArchive, public ClientRun
{
protected:
    static std::vector<uint8_t> Read(FileId file)
    {
        const FileContent content(file);
        return {content.Bytes().begin(), content.Bytes().end()};
    }
    static void Write(FileId file, const std::vector<uint8_t>& bytes)
    {
        const Owned<HFile> opened{FileOpenId(file, FILE_ACCESS_WRITE)};
        EXPECT_TRUE(FileWrite(opened.get(), bytes.data(), bytes.size()));
    }
};
