// Cinematics from the realm's writer of scripts: the camera goes where Python reckons, and texts come in time.
#include "Client/Cinematic/CiCliInt.h"
#include "Client/ClientRun.h"
#include "Support/Allocations.h"
#include "Support/Realm.h"

#include <sstream>

namespace
{
class CiCli : public ClientRun
{
protected:
    ~CiCli() override { CiCliReset(); }

    // What a program prints beside the realm's modules.
    static std::string Python(const std::string& program)
    {
        const std::string line = "cd " + Realm::ServersFolder().string() + " && python3 -c '" + program + "'";
        std::string output;
        FILE* pipe = popen(line.c_str(), "r");
        for (int c; pipe && (c = std::fgetc(pipe)) != EOF;)
            output += static_cast<char>(c);
        EXPECT_EQ(pipe ? pclose(pipe) : -1, 0);
        return output;
    }
    void SendScript(const std::vector<uint8_t>& bytes)
    {
        for (size_t at = 0; at <= bytes.size(); at += 100)     // the last piece is empty, or another follows
        {
            In::CinematicPiece piece{};
            piece.bytes.Assign(std::span(bytes).subspan(at, std::min<size_t>(100, bytes.size() - at)));
            Receive(piece);
            if (!piece.bytes.count)
                return;
        }
        Receive(In::CinematicPiece{});
    }
    void SendText(const std::string& text)
    {
        std::istringstream hex(Python("import scene, sys; print(scene.compile(\"\"\"" + text + "\"\"\").hex(\" \"))"));
        std::vector<uint8_t> bytes;
        for (uint32_t byte; hex >> std::hex >> byte;)
            bytes.push_back(static_cast<uint8_t>(byte));
        SendScript(bytes);
    }
    void Play()
    {
        Receive(In::CinematicStart{});
        Receive(In::CinematicScene{.scene = 1});
    }
};
}

TEST_F(CiCli, TheCameraGoesFromKeyToKey)
{
    SendText(R"(
place 1  100 200 -50
place 2  300 -400 0
scene 1
0.0 look-place 1
0.0 orbit 900 170 20
2.0 orbit 500 -170 -10 move ease-in
2.0 look-place 2 move
3.0 orbit 500 0 40 move down ease-out
3.0 angle 40
3.0 wait 0
)");
    Play();
    Receive(In::CinematicMayEnd{});

    // Twenty a second, reckoned by the keys above.
    std::istringstream expected(Python(R"(
from math import cos, sin, radians
def mix(a, b, part): return [x + part * (y - x) for x, y in zip(a, b)]
for i in range(1, 60):
    t = i / 20
    if t < 2:
        orbit, target = mix((900, 170, 20), (500, 190, -10), (t / 2) ** 3), mix((100, 200, -50), (300, -400, 0), t / 2)
    else:
        orbit, target = mix((500, 190, -10), (500, 0, 40), (t - 2) ** 0.333), (300, -400, 0)
    d, yaw, pitch = orbit[0], radians(orbit[1]), radians(orbit[2])
    print(target[0] + d * cos(pitch) * cos(yaw), target[1] + d * cos(pitch) * sin(yaw), target[2] - d * sin(pitch))
)"));
    uint32_t samples = 0;
    for (Vec3 eye; expected >> eye.x >> eye.y >> eye.z; ++samples)
    {
        const CiCliCamera camera = CiCliGetCamera(0.05f);
        ASSERT_NEAR(camera.eye.x, eye.x, 0.05) << samples;
        ASSERT_NEAR(camera.eye.y, eye.y, 0.05) << samples;
        ASSERT_NEAR(camera.eye.z, eye.z, 0.05) << samples;
        ASSERT_FALSE(camera.hasEnded);
        // About the 40th it gets there.
        EXPECT_TRUE(samples == 39 || camera.isMoving == (samples < 39)) << samples;
    }
    EXPECT_EQ(samples, 59u);
    Events();
    EXPECT_TRUE(CiCliGetCamera(0.06f).hasEnded);
    EXPECT_EQ(Events(), "CinematicEnded");
    EXPECT_FALSE(CiCliIsRunning());
}

TEST_F(CiCli, ActionsComeInTimeAndRepeat)
{
    SendText(R"(
scene 1
0.5 line "one" 3
channel 5
1.0 black 500
1.0 again 2
)");
    Play();
    Events();
    std::string heard;
    for (int i = 0; i < 5; ++i)
    {
        CiCliGetCamera(0.5f);
        heard += Events() + ". ";
    }
    EXPECT_EQ(heard, "CinematicLine. ScreenFade. . ScreenFade. . ") << "each time it begins anew";
    CiCliGetCamera(5);
    EXPECT_EQ(Events(), "ScreenFade");
    CiCliRequestSkip();
    Sent<Out::CinematicSkip>();
    Receive(In::CinematicSkipped{});
    CiCliGetCamera(0.1f);
    EXPECT_EQ(Events(), "CinematicEnded");
}

TEST_F(CiCli, AVolumeThatIsChangedMeanwhileStays)
{
    SendText("scene 1\n0.0 volume 2 0 100");
    Play();
    CiCliGetCamera(0.1f);
    SndSetCategoryVolume(SndVolume::MUSIC, 0.25f);
    CiCliReset();
    EXPECT_NEAR(SndGetCategoryVolume(SndVolume::MUSIC), 0.25f, 0.01f);
}

// As behind a loading screen.
TEST_F(CiCli, AHeldSceneBeginsWhenItIsSeen)
{
    SendText("scene 1\n0.5 line \"one\" 3\n");
    CiCliHold(true);
    Play();
    Events();
    CiCliGetCamera(9);
    EXPECT_EQ(Events(), "");
    CiCliHold(false);
    CiCliGetCamera(0.6f);
    EXPECT_EQ(Events(), "CinematicLine");
}

#ifdef __SANITIZE_ADDRESS__
TEST_F(CiCli, ARunningSceneTakesNoMemory)
{
    SendText("place 1 0 0\nscene 1\n0 look-place 1\n0 orbit 900 0 20\n60 orbit 500 90 10 move\n60 look-back move");
    Play();
    CiCliGetCamera(0.1f);
    EXPECT_EQ(CountSteadyAllocations([] { CiCliGetCamera(0.1f); }), 0u);
}
#endif

TEST_F(CiCli, ARepetitionWithoutEndEndsTheScene)
{
    SendText("channel 1\nscene 1\n0 again 255\n0 again 255\n0 again 255");
    Play();
    CiCliGetCamera(1);
    EXPECT_FALSE(CiCliIsRunning());

    SendText("scene 1\n0 orbit 900 0 20\n60 wait 0");
    Play();
    for (int i = 0; i < 10000; ++i)
        Receive(In::CinematicScene{.scene = 1});
    CiCliGetCamera(61);
    EXPECT_FALSE(CiCliIsRunning()) << "the server may repeat it as well";
}

// Else one picture would wait for a million titles, and all that they take.
TEST_F(CiCli, OnePictureWaitsForFewRepetitions)
{
    std::string text = "scene 1\n0 again 255\n";
    for (int i = 0; i < 100; ++i)
        text += "0 title a b 9\n";
    SendText(text);
    Play();
    Events();
    CiCliGetCamera(1);
    EXPECT_LT(Events<CinematicTitle>().size(), 5000u);
    EXPECT_FALSE(CiCliIsRunning());
}

// Whatever a scene takes, it takes once, and gives it back.
TEST_F(CiCli, ASceneStartsOnceAndEndsWhenAnotherComes)
{
    SendText("scene 1\n9 wait 0");
    Receive(In::CinematicScene{.scene = 2});     // which it doesn't have
    EXPECT_EQ(Events(), "");
    Play();
    EXPECT_EQ(Events(), "CameraAsked CinematicStarted CameraAsked");
    Receive(In::CinematicStart{});
    EXPECT_EQ(Events(), "");

    In::CinematicPiece piece{};
    piece.bytes.Assign(std::array<uint8_t, 1>{0});
    Receive(piece);
    EXPECT_EQ(Events(), "CinematicEnded");
    EXPECT_FALSE(CiCliIsRunning());
}

// The whole screen changes for each.
TEST_F(CiCli, FewScenesBeginBeforeTheNextPicture)
{
    const auto count = [this](auto begin)
    {
        for (int i = 0; i < 100; ++i)
            begin();
        return Events<CinematicStarted>().size();
    };
    EXPECT_LT(count([this] { Receive(In::CinematicStartEmpty{}); }), 20u);
    CiCliGetCamera(0.1f);
    EXPECT_LT(count([this] { Receive(In::CinematicPiece{}), Play(); }), 20u);
    CiCliGetCamera(0.1f);
    Events();
    Receive(In::CinematicStartEmpty{});
    EXPECT_EQ(Events<CinematicStarted>().size(), 1u);

    for (int i = 0; i < 100; ++i)
    {
        Receive(In::CinematicStartEmpty{});
        CiCliReset();
    }
    CiCliGetCamera(0.1f);
    Events<CinematicStarted>();
    Receive(In::CinematicStartEmpty{});
    EXPECT_EQ(Events<CinematicStarted>().size(), 1u) << "though none ran as the last picture came";
}

TEST_F(CiCli, AScriptThatWaitsShowsNothing)
{
    SendText("scene 1\n0 orbit 900 0 20\n9 wait 0");
    EXPECT_EQ(CiCliGetCamera(0.1f).angle, 0) << "the camera of the game stays";
    Play();
    EXPECT_GT(CiCliGetCamera(0.1f).angle, 0);
}

TEST_F(CiCli, APlayerMayLookStraightDown)
{
    Heard::Answer<CameraAsked>(
        [](CameraAsked& asked)
        {
            asked.eye = {10, 20, -100.1f};
            asked.target = {10, 20, 0};
        });
    Receive(In::CinematicStartEmpty{});
    const CiCliCamera camera = CiCliGetCamera(0);
    EXPECT_NEAR(camera.eye.x, 10, 0.01);
    EXPECT_NEAR(camera.eye.y, 20, 0.01);
    EXPECT_NEAR(camera.eye.z, -100.1, 0.01);
}

TEST_F(CiCli, AScriptThatNeverEndsIsDropped)
{
    In::CinematicPiece piece{};
    piece.bytes.Assign(std::vector<uint8_t>(1024));
    size_t most = 0;
    for (int i = 0; i < 3000; ++i)
    {
        Receive(piece);
        most = std::max(most, s_cinematic->received.size());
    }
    EXPECT_LE(most, size_t{1} << 20);
}

// Each scene that begins looks at all of them.
TEST_F(CiCli, AScriptHasThousandsOfCommandsAtMost)
{
    constexpr uint8_t RISE_BACK[] = {28, 0, 1, 0, 0, 0, 0};
    std::vector<uint8_t> script = {1};
    for (int i = 0; i < 10000; ++i)
        script.insert(script.end(), std::begin(RISE_BACK), std::end(RISE_BACK));
    EXPECT_LT(CiScriptRead(script).commands.size(), 5000u);
}

TEST_F(CiCli, DamagedScriptsEndWhereTheyMakeNoSense)
{
    const uint8_t script[] = {0, 10, 1, 0, 0, 0, 0, 7, 0, 99, 1, 2};     // a fade in scene 1, and no command
    const CiScript read = CiScriptRead(script);
    ASSERT_EQ(read.commands.size(), 1u);
    EXPECT_EQ(read.commands[0].channel, 0u);
    EXPECT_EQ(read.commands[0].values[0].number, 7u);
    EXPECT_TRUE(CiScriptRead({}).commands.empty());

    // Without one most messages do nothing, and a new one ends the last.
    Receive(In::CinematicStart{});
    Receive(In::CinematicScene{.scene = 1});
    EXPECT_EQ(Events(), "");
    SendScript({script, script + std::size(script)});
    Receive(In::CinematicStartEmpty{.announce = 1});
    EXPECT_EQ(Events(), "CinematicEnded CameraAsked CinematicStarted CinematicAnnounced");
}
