#include "Fuzz/Fuzz.h"

#include "Base/rtl/Setting.h"
#include "Fuzz/FuzzArchive.h"
#include "Net/Client/GcApi.h"
#include "Net/Client/GcAuthCmd.h"
#include "Net/Client/GcGameCmd.h"
#include "Net/Client/GcRequest.h"
#include "Net/Msg/MsgCipher.h"
#include "Platform/Evt/EvtApi.h"
#include "Platform/Exe/ExeThread.h"
#include "Platform/Pref/PrApi.h"

#include <condition_variable>
#include <functional>
#include <mutex>
#include <vector>

namespace
{
constexpr size_t LONGEST_PIECE = 64;

// Handlers of messages run on the game thread, so each input is handed over to it.
std::mutex s_lock;
std::condition_variable s_news;
std::function<void()> s_job;

void RunOnGameThread(std::function<void()> job)
{
    std::unique_lock lock(s_lock);
    s_job = std::move(job);
    s_news.wait(lock, [] { return !s_job; });
}

void OnFrame(const EvtInfo&, const void*)
{
    const std::lock_guard guard(s_lock);
    if (s_job)
        s_job();
    s_job = nullptr;
    s_news.notify_all();
}

bool Start()
{
    static const FuzzArchive s_archive;
    s_archive.root.Write("Ky.ini", "[Keys]\nExchangeGenerator=5\nExchangePrime=FFF1\nExchangePublic=19");
    SettingUseFile(u"C:\\Ky.ini");
    PrInitialize();
    GcConnUseAuthServer(u"127.0.0.1:1");     // where nobody is
    EvtSetMaxFps(0);
    EvtRun(
        [](const EvtInfo&, const void*)
        {
            GcAuthRegister();
            GcGameRegister();
            GcSrvRegister();
            EvtRegisterHandler(EvtType::FRAME, OnFrame, 0);
        },
        0, nullptr, nullptr);
    // Its threads must be gone before the end of the program takes their things away.
    std::atexit(
        []
        {
            RunOnGameThread([] { EvtPostQuit(); });
            ExeRun();
            ExeShutdown();
            EvtShutdown();
        });
    return s_archive.handle;
}

// In pieces of the size that the input says, as the network may cut it.
bool Feed(std::span<const uint8_t> stream, size_t piece, const std::function<bool(std::span<const uint8_t>)>& receive)
{
    for (; !stream.empty(); stream = stream.subspan(std::min(piece, stream.size())))
        if (!receive(stream.first(std::min(piece, stream.size()))))
            return false;
    return true;
}

void FeedGame(std::span<const uint8_t> stream, size_t piece)
{
    MsgConn* connection = MsgConnCreate(nullptr, MSG_PROTOCOL_GAME, MsgConnState::READY);
    Feed(stream, piece, [&](std::span<const uint8_t> bytes) { return MsgConnReceive(connection, bytes, nullptr); });
    MsgConnDestroy(connection, false, 0);
}

// Each of these waits for other replies. Only the first request of a run is sent, and its id is 1.
constexpr void (*REQUESTS[])() = {
    [] { GcRequestLogin(u"tester@example.test", u"throw-away", u"Test Hero", u"", false); },
    [] { GcRequestCreateAccount(u"tester@example.test", u"throw-away", u""); },
    GcRequestPersonalData,
    [] { GcRequestDistrictCounts(1, MapId(2), 3); },
    GcRequestTransfer,
    [] { GcRequestChangeAccountName(u"new@example.test", u"throw-away"); },
    [] { GcRequestSelectCharacter(u"Test Hero"); },
    [] { GcRequestCharacterFlag(u"Test Hero"); },
    [] { GcRequestStoreCharacterData(u"Test Hero", {}, {}); },
    [] { GcRequestRenameCharacter(u"Test Hero", u"Other"); },
    [] { GcRequestFriendByName(u"Test Hero", 1); },
    GcStoreRequestList,
    [] { GcStoreRequestTexts(u"", u""); },
    [] { GcStoreRequestCode(1, 2, 3, u""); },
    [] { GcStoreRequestItems(std::array<uint32_t, 1>{1}, std::array<uint32_t, 1>{2}); },
    [] { GcStoreRequestPair(1, 2); },
    GcRequestCharacterSelectQuery,
};

// A whole connection, whose server knows the key and says hello. The request is sent then, and the stream may answer it.
void FeedAuth(std::span<const uint8_t> stream, size_t piece)
{
    if (stream.empty())
        return;
    REQUESTS[stream[0] % std::size(REQUESTS)]();
    stream = stream.subspan(1);

    GcLink link = {.key = 1, .socket = nullptr, .state = nullptr};
    CptRc4 cipher = MsgCipherInit(MsgSecret{});
    const auto receive = [&](std::span<const uint8_t> bytes)
    {
        const bool goesOn = GcAuthOnServerEvent(GcLinkEvent::DATA, &link, bytes);
        GcProcessRequests();
        return goesOn;
    };
    const auto encipher = [&](std::span<const uint8_t> plain)
    {
        std::vector<uint8_t> bytes(plain.size());
        cipher.Crypt(plain, bytes.data());
        return bytes;
    };

    const GcConnected connected = {.server = GcServer::AUTH, .key = link.key, .random = {7}};
    GcAuthOnServerEvent(GcLinkEvent::CONNECTED, &link,
                        {reinterpret_cast<const uint8_t*>(&connected), sizeof(connected)});
    MsgSecret seed;
    std::copy(std::begin(connected.random), std::end(connected.random), seed.begin());
    std::vector<uint8_t> key = {1, 2 + MSG_KEY_SIZE};
    const MsgExchange exchange = MsgKeyExchange(MsgKeyParams(), seed);
    key.insert(key.end(), exchange.secret.begin(), exchange.secret.end());
    constexpr uint8_t HELLO[2 + 4 * sizeof(uint32_t)] = {In::AuthHello::ID};
    if (receive(key) && receive(encipher(HELLO)))
        Feed(encipher(stream), piece, receive);

    GcAuthOnServerEvent(GcLinkEvent::CLOSED, &link, {});
    GcAuthOnServerEvent(GcLinkEvent::DESTROYED, &link, {});
    GcRequestDestroyAll();
    GcGetAccount() = {};
}
}

// The first byte chooses the server and how its stream is cut, for the authentication server the second one what the
// client has asked; the rest is what the server sends.
void FuzzOne(std::span<const uint8_t> input)
{
    static const bool s_started = Start();
    if (!s_started || input.empty())
        return;
    const size_t piece = 1 + (input[0] >> 1) % LONGEST_PIECE;
    RunOnGameThread([&] { (input[0] & 1 ? FeedAuth : FeedGame)(input.subspan(1), piece); });
}
