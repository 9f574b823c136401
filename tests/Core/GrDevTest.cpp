#include "TestDevice.h"
#include "TestImage.h"

#include "Net/TestClock.h"

#include "Graphics/Core/EvtGr.h"
#include "Graphics/Core/GrMatConst.h"
#include "Graphics/Core/GrPerf.h"
#include "Graphics/Core/grint.h"

#include <random>

namespace
{
// Something that devices may hold resources for.
class Thing : public GrIdObject
{
public:
    explicit Thing(GrIdType type = GR_ID_GEOSET) : GrIdObject(type) {}
};

std::vector<uint32_t> ReleasedIds(const std::vector<DdiRecorder::Packet>& packets)
{
    std::vector<uint32_t> ids;
    for (const DdiRecorder::Packet& packet : packets)
        if (const auto* release = packet.As<DdiReleaseResource>())
            ids.push_back(release->id);
    return ids;
}
}

TEST(GrId, GivesOutTheLastFreedIdFirst)
{
    auto a = std::make_unique<Thing>(GR_ID_PIXEL_PROGRAM), b = std::make_unique<Thing>(GR_ID_PIXEL_PROGRAM),
         c = std::make_unique<Thing>(GR_ID_PIXEL_PROGRAM);
    EXPECT_EQ(a->Id(), 1);     // 0 never names an object
    const uint32_t idA = a->Id(), idC = c->Id();
    a.reset();
    c.reset();
    Thing first(GR_ID_PIXEL_PROGRAM), second(GR_ID_PIXEL_PROGRAM);
    EXPECT_EQ(first.Id(), idC);
    EXPECT_EQ(second.Id(), idA);
    EXPECT_EQ(GrIdGet(GR_ID_PIXEL_PROGRAM, idC), &first);

    CheckRecorder checks;
    EXPECT_EQ(GrIdGet(GR_ID_PIXEL_PROGRAM, 0), nullptr);
    EXPECT_EQ(GrIdGet(GR_ID_PIXEL_PROGRAM, 1000000), nullptr);     // past the table
    EXPECT_EQ(checks.Take(), 2);
}

TEST(GrId, TellsEachHolderOfAReleaseBeforeAnythingElse)
{
    TestDevice test;
    HGrDevice other = GrDeviceCreate(GrApi::DIRECT3D_9, 0, test.device);
    const uint32_t otherId = HandleGetObject(reinterpret_cast<HandleTo<GrIdObject>*>(other))->Id();
    test.layer.Take();

    auto thing = std::make_unique<Thing>();
    const uint32_t id = thing->Id();
    GrIdMarkResident(GrDeviceGetDefaultId(), GR_ID_GEOSET, id);
    GrIdMarkResident(otherId, GR_ID_GEOSET, id);
    GrDeviceClear(test.device, DDI_CLEAR_TARGET, 0);
    thing.reset();
    Thing neverHeld;
    GrIdReleaseResources(GR_ID_GEOSET, neverHeld.Id());

    GrDeviceFlush(test.device);
    auto packets = test.layer.Take();
    ASSERT_EQ(packets.size(), 2);
    EXPECT_EQ(packets[0].As<DdiReleaseResource>()->id, id);
    EXPECT_TRUE(packets[1].As<DdiClear>());
    GrDeviceFlush(other);
    EXPECT_EQ(ReleasedIds(test.layer.Take()), std::vector<uint32_t>{id});
    HandleClose(other);
}

// Layers call back while they execute a buffer, and objects may end then.
TEST(GrDev, NoReleaseIsLostOrOutOfOrderWhenLayersCallBack)
{
    TestDevice test;
    const uint32_t device = GrDeviceGetDefaultId();
    std::mt19937 random(7);
    std::vector<std::unique_ptr<Thing>> things;
    std::vector<uint32_t> ended, released;
    bool calm = false;

    const auto act = [&]
    {
        if (things.empty() || random() % 2)
        {
            things.push_back(std::make_unique<Thing>());
            GrIdMarkResident(device, GR_ID_GEOSET, things.back()->Id());
            return;
        }
        const size_t victim = random() % things.size();
        ended.push_back(things[victim]->Id());
        things.erase(things.begin() + static_cast<ptrdiff_t>(victim));
    };
    test.layer.answer = [&](uint32_t, const DdiPacket& packet)
    {
        if (packet.op == DdiOp::RELEASE_RESOURCE)
            released.push_back(DdiAs<DdiReleaseResource>(packet).id);
        if (!calm && random() % 4 == 0)
            act();
        return DdiResult::OK;
    };
    for (int frame = 0; frame < 300; ++frame)
    {
        for (uint32_t i = random() % 8; i > 0; --i)
            act();
        GrDeviceClear(test.device, DDI_CLEAR_DEPTH, 0);
        GrDeviceFlush(test.device);
    }
    calm = true;
    GrDeviceFlush(test.device);

    // Those that ended while a later buffer was executed came with the next submission.
    test.layer.answer = nullptr;
    std::sort(released.begin(), released.end());
    std::sort(ended.begin(), ended.end());
    EXPECT_EQ(released, ended);
}

TEST(GrDev, SendsTheSettingsThatChanged)
{
    TestDevice test;
    const auto sent = [&]() -> uint32_t
    {
        GrDeviceApplySettings(test.device);
        const auto packets = test.layer.Take(DdiOp::SETTINGS);
        return packets.empty() ? 0 : packets[0].As<DdiSettings>()->dirty;
    };
    GrDeviceSetSetting(test.device, GrBank::WINDOWED, GR_SET_GAMMA, 0x18000);
    EXPECT_EQ(sent(), 0x20);
    GrDeviceSetSetting(test.device, GrBank::FULL_SCREEN, GR_SET_WIDTH, 1024);     // not the active bank
    GrDeviceSetSetting(test.device, GrBank::WINDOWED, GR_SET_ADAPTER_16, 5);
    EXPECT_EQ(sent(), 0);
    GrDeviceSelectSettingBank(test.device, GrBank::FULL_SCREEN);
    EXPECT_EQ(GrDeviceGetSetting(test.device, GR_SET_WIDTH), 1024);
    EXPECT_EQ(test.layer.Take(DdiOp::SETTINGS)[0].As<DdiSettings>()->dirty, 0xFFFFFFFF);
    EXPECT_EQ(GrDeviceGetSetting(test.device, GR_SET_SHADER_QUALITY), 3);

    // What the layer refused is sent again, and what it corrects is what callers see.
    test.layer.answer = [](uint32_t, const DdiPacket&) { return DdiResult::SETTINGS_REFUSED; };
    GrDeviceSetSetting(test.device, GrBank::FULL_SCREEN, GR_SET_COLOR_BITS, 24);
    EXPECT_FALSE(GrDeviceApplySettings(test.device));
    test.layer.answer = [&](uint32_t device, const DdiPacket& packet)
    {
        if (packet.op == DdiOp::SETTINGS)
            test.layer.Callbacks()->deviceSetSetting(device, 0, GR_SET_COLOR_BITS, 32, false);
        return DdiResult::OK;
    };
    EXPECT_EQ(GrDeviceGetSetting(test.device, GR_SET_COLOR_BITS), 32);

    CheckRecorder checks;
    GrDeviceSetSetting(test.device, GrBank::WINDOWED, static_cast<GrSetting>(21), 1);
    GrDeviceSetSetting(test.device, GrBank::WINDOWED, GR_SETTINGS, 1);
    GrDeviceSetSetting(test.device, GrBank::NONE, GR_SET_WIDTH, 1);
    EXPECT_EQ(checks.Take(), 3);
}

TEST(GrDev, RefusesInsideABatchWhatNeedsAnAnswer)
{
    TestDevice test;
    test.layer.answer = [](uint32_t, const DdiPacket& packet)
    {
        if (packet.op == DdiOp::GET_WINDOW)
            *DdiAs<DdiGetWindow>(packet).window = reinterpret_cast<HWND>(uintptr_t{77});
        return DdiResult::OK;
    };
    EXPECT_EQ(GrDeviceGetWindow(test.device), reinterpret_cast<HWND>(uintptr_t{77}));
    GrDeviceClear(test.device, DDI_CLEAR_TARGET, 0);
    CheckRecorder checks;
    EXPECT_EQ(GrDeviceGetWindow(test.device), HWND());
    EXPECT_FALSE(GrDeviceApplySettings(test.device));
    EXPECT_EQ(checks.Take(), 2);
    GrDeviceEndFrame(test.device);
    EXPECT_EQ(GrDeviceGetWindow(test.device), reinterpret_cast<HWND>(uintptr_t{77}));
}

TEST(GrDev, KeepsFogOnAStack)
{
    TestDevice test;
    GrDeviceSetFog(test.device, 0xFF112233, 10, 20);
    GrDeviceSetHaze(test.device, 0.5f, 0.25f);
    EXPECT_EQ(GrDevicePushFog(test.device), 2);
    GrDeviceSetFog(test.device, 0xFF000000, 1, 2);
    GrDeviceFlush(test.device);     // opens a frame
    test.layer.Take();

    GrDevicePopFog(test.device);
    GrDeviceFlush(test.device);
    const auto packets = test.layer.Take();
    ASSERT_EQ(packets.size(), 2);
    const auto* fog = packets[0].As<DdiFog>();
    ASSERT_TRUE(fog);
    EXPECT_EQ(fog->color, 0xFF112233);
    EXPECT_EQ(fog->end, 20);
    EXPECT_EQ(packets[1].As<DdiHaze>()->b, 0.25f);

    GrDevicePushFog(test.device);
    GrDeviceSetFog(test.device, 0, 0, 0);
    GrDevicePopFog(test.device);
    GrDeviceFlush(test.device);
    EXPECT_TRUE(test.layer.Take().empty()) << "nothing was drawn meanwhile";

    CheckRecorder checks;
    GrDevicePopFog(test.device);
    GrDeviceSetViewport(test.device, {0.5f, 0, 0.4f, 1});
    EXPECT_EQ(checks.Take(), 2);
}

// Whoever has textures that only the device holds must learn of each reset, and the layer of it once.
TEST(GrDev, CountsResets)
{
    TestDevice test;
    const auto presentTellsOfReset = [&]
    {
        GrDeviceEndFrame(test.device);
        return test.layer.Take(DdiOp::PRESENT)[0].As<DdiPresent>()->wasReset;
    };
    EXPECT_EQ(presentTellsOfReset(), 0);
    const uint32_t before = GrDeviceGetResetCount(test.device);
    test.layer.Callbacks()->deviceNotifyReset(GrDeviceGetDefaultId());
    EXPECT_EQ(GrDeviceGetResetCount(test.device), before + 1);
    EXPECT_EQ(presentTellsOfReset(), 1);
    EXPECT_EQ(presentTellsOfReset(), 0);

    test.layer.answer = [&](uint32_t device, const DdiPacket& packet)
    {
        if (packet.op == DdiOp::RESET)
            test.layer.Callbacks()->deviceNotifyReset(device);
        return DdiResult::OK;
    };
    GrDeviceReset(test.device);
    EXPECT_EQ(GrDeviceGetResetCount(test.device), before + 2);
}

TEST(GrDev, HoldsTheTexturesOfCursorAndTarget)
{
    TestDevice test;
    const TestImage image({4, 4}, 0xFF102030);
    const std::pair<DdiOp, std::function<void(HGrTexture)>> uses[] = {
        {DdiOp::CURSOR,
         [&](HGrTexture texture) {
             GrDeviceSetCursor(test.device, texture, {1, 2});
         }},
        {DdiOp::RENDER_TARGET, [&](HGrTexture texture) { GrDeviceSetRenderTarget(test.device, texture, 1); }},
    };
    for (const auto& [op, use] : uses)
    {
        const HGrTexture texture = GrTextureCreate(image.view);
        const uint32_t id = GrTextureGetId(texture);
        use(texture);
        HandleClose(texture);
        EXPECT_TRUE(GrIdExists(GR_ID_TEXTURE, id));
        GrDeviceFlush(test.device);
        const auto packets = test.layer.Take(op);
        ASSERT_EQ(packets.size(), 1);
        const auto* cursor = packets[0].As<DdiCursor>();
        EXPECT_EQ(cursor ? cursor->texture : packets[0].As<DdiRenderTarget>()->texture, id);
        use(nullptr);
        EXPECT_FALSE(GrIdExists(GR_ID_TEXTURE, id));
        GrDeviceFlush(test.device);
    }
}

// A device may give up textures that no submission names for some time.
TEST(GrDev, NamesTheTexturesThatEachSubmissionUses)
{
    TestDevice test;
    const TestImage image({4, 4}, 0xFF102030);
    const HGrTexture textures[] = {GrTextureCreate(image.view), GrTextureCreate(image.view),
                                   GrTextureCreate(image.view)};
    uint32_t ids[40];
    std::fill(std::begin(ids), std::end(ids), GR_ID_NONE);
    for (size_t i = 0; i < std::size(textures); ++i)
        ids[i] = GrTextureGetId(textures[i]);
    const auto named = [&]
    {
        GrDeviceFlush(test.device);
        std::vector<bool> answer;
        for (const auto& packet : test.layer.Take(DdiOp::TOUCHED_TEXTURES))
            for (const uint32_t id : {ids[0], ids[1], ids[2]})
                answer.push_back(packet.As<DdiTouchedTextures>()->Words()[id / 32] >> id % 32 & 1);
        return answer;
    };
    GrIdTouch(GrDeviceGetDefaultId(), {ids, 3}, 0b101, 0);
    EXPECT_EQ(named(), (std::vector<bool>{true, false, true}));
    EXPECT_EQ(named(), (std::vector<bool>{false, false, false}));
    GrIdTouch(GrDeviceGetDefaultId(), ids, 0, 0);     // too many for a mask
    EXPECT_EQ(named(), (std::vector<bool>{true, true, true}));
    for (const HGrTexture texture : textures)
        HandleClose(texture);
}

TEST(GrDev, CapturesInTheFormatAskedFor)
{
    TestDevice test;
    constexpr uint16_t GUARD = 0xABCD;
    std::vector<uint16_t> pixels(4 * 2 + 1, GUARD);

    // Nothing could be read: black, and not a byte more than the picture has.
    GrDeviceCaptureBackBuffer(test.device, IMG_RGB_565, {4, 2}, pixels.data());
    EXPECT_EQ(pixels, (std::vector<uint16_t>{0, 0, 0, 0, 0, 0, 0, 0, GUARD}));

    // The same from a lost device, which doesn't even say so.
    std::ranges::fill(pixels, GUARD);
    test.layer.answer = [](uint32_t, const DdiPacket&) { return DdiResult::OK; };
    GrDeviceCaptureBackBuffer(test.device, IMG_RGB_565, {4, 2}, pixels.data());
    EXPECT_EQ(pixels, (std::vector<uint16_t>{0, 0, 0, 0, 0, 0, 0, 0, GUARD}));

    // A picture smaller than wanted fills what it can.
    test.layer.answer = [](uint32_t, const DdiPacket& packet)
    {
        const uint32_t bits[] = {0xFFFF0000, 0xFF00FF00, 0xFF0000FF, 0, 0xFFFFFFFF, 0xFF000000, 0xFFFF0000, 0};
        if (packet.op == DdiOp::CAPTURE)
        {
            const auto& capture = DdiAs<DdiCapture>(packet);
            capture.proc(capture, bits, IMG_XRGB_8888, 3, 2, 16);
        }
        return DdiResult::OK;
    };
    GrDeviceCaptureBackBuffer(test.device, IMG_RGB_565, {4, 2}, pixels.data());
    EXPECT_EQ(pixels, (std::vector<uint16_t>{0xF800, 0x07E0, 0x001F, 0, 0xFFFF, 0, 0xF800, 0, GUARD}));
}

TEST(GrDev, FallsBackWhenThereIsNoDevice)
{
    DdiRecorder layer;
    layer.answer = [](uint32_t, const DdiPacket& packet)
    { return packet.op == DdiOp::CREATE_DEVICE ? DdiResult::NO_RUNTIME : DdiResult::OK; };
    EXPECT_FALSE(GrDeviceCreate(GrApi::DIRECT3D_9, 0));
    EXPECT_FALSE(GrDeviceExists());

    CheckRecorder checks;
    GrDeviceClear(nullptr, 0, 0);
    EXPECT_EQ(GrDeviceGetApi(nullptr), GrApi::NONE);
    EXPECT_EQ(checks.Take(), 2);
}

TEST(GrDev, TwoDevicesShareTheDefault)
{
    DdiRecorder layer;
    HGrDevice first = GrDeviceCreate(GrApi::DIRECT3D_9, 0);
    const uint32_t id = GrDeviceGetDefaultId();
    GrDeviceSetWindowTitle(first, u"Ky");
    HGrDevice second = GrDeviceCreate(GrApi::DIRECT3D_9, 0, first);
    EXPECT_EQ(GrDeviceGetDefaultId(), id);
    EXPECT_STREQ(layer.Callbacks()->deviceGetWindowTitle(id), "Ky");
    HandleClose(first);
    EXPECT_FALSE(GrDeviceExists());
    GrDeviceSetDefault(second);
    EXPECT_NE(GrDeviceGetDefaultId(), id);
    HandleClose(second);
}

TEST(EvtGr, HoldsTheDeviceForAsLongAsTheGameRuns)
{
    DdiRecorder layer;
    HGrDevice device = GrDeviceCreate(GrApi::DIRECT3D_9, 0);
    EvtGrValidateDevice(nullptr, device);
    EXPECT_EQ(layer.Take(DdiOp::SETTINGS).size(), 1);
    HandleClose(device);
    EXPECT_TRUE(GrDeviceExists());
    CheckRecorder checks;
    EvtGrValidateDevice(nullptr, device);
    EXPECT_EQ(checks.Take(), 1);
    EvtGrReleaseDevice();
    EXPECT_FALSE(GrDeviceExists());
}

TEST(GrPerf, CountsFramesAndKeepsTheLastSecond)
{
    const TestClock clock(TimeGetMs());
    const TestDevice test;
    GrDeviceEndFrame(test.device);
    TimeAdvance(1100);
    GrDeviceEndFrame(test.device);     // longer than the history: nothing to compare with
    EXPECT_EQ(GrPerfGetCounter(GR_PERF_TRIANGLES, GrPerfForm::PER_FRAME), 0);
    EXPECT_EQ(GrPerfGetCounter(GR_PERF_TRIANGLES, GrPerfForm::LAST_FRAME), 0);

    const uint32_t total = GrPerfGetCounter(GR_PERF_TRIANGLES, GrPerfForm::TOTAL);
    for (uint32_t triangles : {100, 200, 301})
    {
        GrPerfCount(GR_PERF_TRIANGLES, triangles);
        EXPECT_EQ(GrPerfGetCounter(GR_PERF_TRIANGLES, GrPerfForm::THIS_FRAME), triangles);
        GrDeviceEndFrame(test.device);
    }
    EXPECT_EQ(GrPerfGetCounter(GR_PERF_FRAMES, GrPerfForm::PER_SECOND), 3);
    EXPECT_EQ(GrPerfGetCounter(GR_PERF_TRIANGLES, GrPerfForm::PER_SECOND), 601);
    EXPECT_EQ(GrPerfGetCounter(GR_PERF_TRIANGLES, GrPerfForm::PER_FRAME), 200);
    EXPECT_EQ(GrPerfGetCounter(GR_PERF_TRIANGLES, GrPerfForm::LAST_FRAME), 301);
    EXPECT_EQ(GrPerfGetCounter(GR_PERF_TRIANGLES, GrPerfForm::TOTAL), total + 601);

    CheckRecorder checks;
    const uint32_t before = GrPerfGetCounter(GR_PERF_RENDER_CALLS, GrPerfForm::THIS_FRAME);
    GrPerfAddCounter(GR_PERF_RENDER_CALLS, 5);     // not a layer's, but counted
    EXPECT_EQ(GrPerfGetCounter(GR_PERF_RENDER_CALLS, GrPerfForm::THIS_FRAME), before + 5);
    EXPECT_EQ(GrPerfAddCounter(GR_PERF_COUNTERS, 5), 0);
    EXPECT_EQ(checks.Take(), 2);
}

// The layer draws a graph after its owner may have closed it.
TEST(GrPerf, GraphsMayEndBeforeTheyAreDrawn)
{
    TestDevice test;
    const char16_t* names[] = {u"Used", u"Free"};
    const uint32_t colors[] = {1, 2};
    HGrPerfGraph graph = GrPerfGraphCreate({u"Memory", names, colors, 0, 10, {}});
    uint32_t drawn = 0;
    test.layer.answer = [&](uint32_t, const DdiPacket& packet)
    {
        if (packet.op == DdiOp::PERF_GRAPH)
        {
            const DdiPerfGraphData data = test.layer.Callbacks()->perfGraphGetData(DdiAs<DdiPerfGraph>(packet).graph);
            if (data.seriesCount)
                drawn += data.values[1] == 7 && data.seriesNames[1] == std::u16string(u"Free");
        }
        return DdiResult::OK;
    };
    const float values[] = {3, 7};
    GrPerfGraphShow(graph, values);
    GrDeviceFlush(test.device);
    EXPECT_EQ(drawn, 1);
    GrPerfGraphShow(graph, values);
    HandleClose(graph);
    GrDeviceFlush(test.device);
    EXPECT_EQ(drawn, 1);

    CheckRecorder checks;
    const std::vector<const char16_t*> labels(GR_PERF_GRAPH_LABELS + 1, u"");
    EXPECT_FALSE(GrPerfGraphCreate({u"Memory", names, colors, 0, 10, labels}));
    EXPECT_EQ(checks.Take(), 1);
}

TEST(GrMatConst, NamesKeepTheirIdsAndTheSmallestSize)
{
    const GrMatConst first = GrMatConstDefineVector("test one"), second = GrMatConstDefine("test two", 3);
    EXPECT_EQ(IdNumber(second), IdNumber(first) + 1);
    EXPECT_EQ(GrMatConstDefine("test one", 3), first);
    EXPECT_STREQ(GrMatConstGetName(second), "test two");
    EXPECT_STREQ(GrMatConstGetName(GrMatConst{IdNumber(second) + 1000}), "");
}
