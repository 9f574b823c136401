#include "Platform/Pref/PrApi.h"

#include "Base/rtl/File.h"
#include "Base/rtl/Path.h"
#include "Base/rtl/Time.h"
#include "Events/GameShow.h"
#include "Events/PrefEvents.h"
#include "Platform/Evt/EvtApi.h"
#include "Platform/Exe/ExeThread.h"
#include "Platform/Os/OsPath.h"
#include "Platform/Os/OsUrl.h"
#include "Platform/Pref/PrInt.h"
#include "Platform/Pref/PrRecord.h"
#include "Support/CheckRecorder.h"
#include "Support/ChildProcess.h"
#include "Support/TestRoot.h"

#include <dlfcn.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cerrno>
#include <cstring>
#include <functional>
#include <random>
#include <set>
#include <string>
#include <vector>

namespace
{
// Places on the disk that can't be read: where the next reads begin.
struct BadSectors
{
    std::atomic<int> failures = 0;     // that are still to come
    std::array<std::atomic<off_t>, 2> offsets;
    std::atomic<size_t> places = 0;

    void Begin(int count, size_t howMany = 1)
    {
        places = howMany;
        for (std::atomic<off_t>& offset : offsets)
            offset = -1;
        failures = count;
    }
    bool Fails(off_t at)
    {
        const auto isHere = [&](std::atomic<off_t>& offset)
        {
            off_t none = -1;
            return offset.compare_exchange_strong(none, at) || none == at;
        };
        return failures > 0 && std::any_of(offsets.begin(), offsets.begin() + places, isHere) && failures-- > 0;
    }
} s_badSectors;
}

// In the place of the system's, for all of this program.
extern "C" ssize_t pread(int file, void* buffer, size_t size, off_t offset)
{
    static const auto system = reinterpret_cast<decltype(&pread)>(dlsym(RTLD_NEXT, "pread"));
    if (!s_badSectors.Fails(offset))
        return system(file, buffer, size, offset);
    errno = EIO;
    return -1;
}

namespace
{
using Bytes = std::vector<uint8_t>;

// What the preferences told the layers above.
Bytes s_accountRecord;
Bytes s_characterRecord;
std::vector<std::string> s_events;
std::function<void()> s_body;

std::string Describe(const FrType& type, const void* event)
{
    const auto change = [&](const auto& in)
    { return std::string(type.name) + " " + std::to_string(in.row) + " " + std::to_string(in.value); };
    if (&type == &FR_TYPE<FlagChanged>)
        return change(*static_cast<const FlagChanged*>(event));
    if (&type == &FR_TYPE<NumberChanged>)
        return change(*static_cast<const NumberChanged*>(event));
    return std::string(type.name) + " " + std::to_string(static_cast<const PlacementChanged*>(event)->row);
}

// Preferences live on the game thread and load from the default archive.
class PrefStart : public testing::Test
{
protected:
    PrefStart()
    {
        g_prServices = {.actionEnd = PR_ACTION_END};
        GameSetPostProc(
            [](const FrType& type, void* event)
            {
                EXPECT_TRUE(GameIsShowing()) << "the window of a playback stands elsewhere";
                s_events.push_back(Describe(type, event));
            });
        g_prServices.storeAccountSettings = [](uint32_t size, const void* data)
        {
            s_accountRecord.assign(static_cast<const uint8_t*>(data), static_cast<const uint8_t*>(data) + size);
            return true;
        };
        g_prServices.sendCharacterPrefs = [](uint32_t size, const void* data)
        {
            s_characterRecord.assign(static_cast<const uint8_t*>(data), static_cast<const uint8_t*>(data) + size);
            return true;
        };
        s_accountRecord.clear();
        s_characterRecord.clear();
        s_events.clear();
    }
    ~PrefStart() override
    {
        g_prServices = {};
        GameSetPostProc(nullptr);
    }

    // Runs the body as the client runs: with an archive, in an event context. The body may go on in timers; without
    // them it ends the context itself.
    void Run(std::function<void()> body)
    {
        const HArchive archive = FileOpenArchive(u"C:\\Ky.dat", FILE_ACCESS_READ | FILE_ACCESS_WRITE);
        ASSERT_TRUE(archive);
        FileSetDefaultArchive(archive);
        s_body = std::move(body);
        EvtRun(
            [](const EvtInfo&, const void*)
            {
                PrInitialize();
                PrResetOnLogin();
                s_body();
            },
            0, nullptr, nullptr);
        ExeRun();
        HandleClose(archive);
        ExeShutdown();
        EvtShutdown();
    }

    void RunOnce(std::function<void()> body)
    {
        Run(
            [=]
            {
                body();
                PrSaveChanges();
                EvtPostQuit();
            });
    }
};

class Pref : public PrefStart
{
protected:
    const TestRoot root;
};

void Load(const Bytes& record)
{
    PrLoadAccountRecord(static_cast<uint32_t>(record.size()), record.data());
}

void LoadCharacter(const Bytes& record)
{
    PrLoadCharacterRecord(static_cast<uint32_t>(record.size()), record.data());
}

PrWindowPlacement Placement(PrWindow row)
{
    PrWindowPlacement placement;
    PrGetWindowPlacement(row, &placement);
    return placement;
}
}

TEST_F(Pref, TablesNameEachIdOnce)
{
    std::set<uint32_t> flags, numbers, placements;
    for (PrFlag row{}; row < PR_FLAG_COUNT; ++row)
    {
        EXPECT_TRUE(flags.insert(PrConstGetFlag(row)->id).second) << row;
        EXPECT_EQ(PrConstFindFlagById(PrConstGetFlag(row)->id), row);
        EXPECT_TRUE(PrConstGetFlag(row)->name || PrConstGetFlag(row)->group != PrGroup::LOCAL) << row;
    }
    for (PrNumber row{}; row < PR_NUMBER_COUNT; ++row)
        EXPECT_TRUE(numbers.insert(PrConstGetNumber(row)->id).second) << row;
    for (PrWindow row{}; row < PR_WINDOW_COUNT; ++row)
        EXPECT_TRUE(placements.insert(PrConstGetPlacement(row)->id).second) << row;
    EXPECT_EQ(PrConstFindFlagById(0), PR_FLAG_COUNT);
}

TEST_F(Pref, BoundsNumbersAndMapsTheirCodes)
{
    const struct
    {
        PrNumber row;
        uint32_t value, clamped;
    } clamps[] = {
        {PR_NUMBER_VOLUME_MUSIC, 100, 100},    {PR_NUMBER_VOLUME_MUSIC, 101, 0}, {PR_NUMBER_SCREEN_SIZE_X, 639, 640},
        {PR_NUMBER_SCREEN_SIZE_X, 4000, 4000}, {PR_NUMBER_WINDOW_X, ~0u, 0},     {PR_NUMBER_WINDOW_HEIGHT, 19, 20},
        {PR_NUMBER_CHAT_TAB, 123456, 123456},
    };
    for (const auto& c : clamps)
        EXPECT_EQ(PrClampNumber(c.row, c.value), c.clamped) << c.row << " " << c.value;
    EXPECT_EQ(PrClientToStored(PR_NUMBER_SKILL_LIST_SORT, 3), 7u);
    EXPECT_EQ(PrStoredToClient(PR_NUMBER_SKILL_LIST_SORT, 7), 3u);
    EXPECT_EQ(PrStoredToClient(PR_NUMBER_SKILL_LIST_SORT, 9), 0u);
    EXPECT_EQ(PrFindChoice(*PrConstGetEnum(PR_ENUM_UI_SCALE), 0), 1u);
    EXPECT_EQ(PrFindChoice(*PrConstGetEnum(PR_ENUM_UI_SCALE), 5), 0u);
}

TEST_F(Pref, TellsTheUserInterfaceOfChanges)
{
    RunOnce(
        []
        {
            s_events.clear();
            PrSetFlag(PR_FLAG_CONCISE_SKILL_TEXT, 2);
            EXPECT_TRUE(s_events.empty()) << "it was set before";
            PrSetFlag(PR_FLAG_CONCISE_SKILL_TEXT, 0);
            CheckRecorder checks;
            PrSetNumber(PR_NUMBER_VOLUME_MUSIC, 101);
            EXPECT_EQ(checks.Take(), 1u);
            PrSetWindowVisible(PR_WINDOW_BUNDLE, !PrIsWindowVisible(PR_WINDOW_BUNDLE));
            EXPECT_EQ(s_events,
                      (std::vector<std::string>{"FlagChanged " + std::to_string(PR_FLAG_CONCISE_SKILL_TEXT) + " 0",
                                                "NumberChanged " + std::to_string(PR_NUMBER_VOLUME_MUSIC) + " 0",
                                                "PlacementChanged " + std::to_string(PR_WINDOW_BUNDLE)}));
            PrSetFlag(PR_FLAG_COUNT, 1);
            EXPECT_EQ(PrGetNumber(PR_NUMBER_COUNT), 0u);
            EXPECT_EQ(checks.Take(), 2u);
        });
}

// Random values of everything that the servers keep come back from the record, and any part of it is harmless.
TEST_F(Pref, ServerRecordsKeepTheirValues)
{
    RunOnce(
        []
        {
            std::mt19937 random(5);
            for (int round = 0; round < 20; ++round)
            {
                PrResetOnLogin();     // what damaged records have left
                for (PrFlag row{}; row < PR_FLAG_COUNT; ++row)
                    PrSetFlag(row, random() % 2);
                PrSetNumber(PR_NUMBER_SKILL_LIST_SORT, random() % 8);
                PrSetNumber(PR_NUMBER_TOURNAMENT_SORT, random() % 2);
                PrSetNumber(PR_NUMBER_VOTE, static_cast<uint32_t>(random()) >> random() % 32);
                PrSetString(PR_STRING_SLOT_ORDER, std::u16string(random() % 30, u'x').c_str());
                uint32_t keys[PR_KEY_COUNT]{};
                keys[random() % PR_KEY_COUNT] = 128 + random() % 128;
                for (uint32_t action = 256; action < PR_ACTION_END; ++action)
                    keys[round + action - 256] = action;
                PrSetKeyMap(PR_KEY_COUNT, keys);
                constexpr uint32_t ANCHORS[] = {0, PR_PLACEMENT_LEFT, PR_PLACEMENT_RIGHT,
                                                PR_PLACEMENT_LEFT | PR_PLACEMENT_BOTTOM, PR_PLACEMENT_TOP};
                for (int window = 0; window < 20; ++window)
                {
                    const uint32_t anchors = ANCHORS[random() % 5];
                    const float near = static_cast<float>(random() % 300);
                    const float far = near + static_cast<float>(random() % 400);
                    // Edges are distances from the side that the window keeps to.
                    const bool toRight = anchors & PR_PLACEMENT_RIGHT;
                    const bool toBottom = anchors & PR_PLACEMENT_BOTTOM;
                    PrSetWindowPlacement(static_cast<PrWindow>(random() % PR_WINDOW_OPTIONS_BEFORE_PLAY),
                                         {anchors | (random() % 2 ? 1u : 0u), toRight ? far : near,
                                          toBottom ? far : near, toRight ? near : far, toBottom ? near : far});
                }

                PrResetWindowPlacement(PR_WINDOW_GUILD);
                PrSetWindowVisible(PR_WINDOW_GUILD, true);     // but never moved

                uint32_t flags[PR_FLAG_COUNT];
                PrWindowPlacement placements[PR_WINDOW_COUNT];
                for (PrFlag row{}; row < PR_FLAG_COUNT; ++row)
                    flags[row] = PrGetFlag(row);
                for (PrWindow row{}; row < PR_WINDOW_COUNT; ++row)
                    placements[row] = Placement(row);
                const uint32_t numbers[] = {PrGetNumber(PR_NUMBER_SKILL_LIST_SORT),
                                            PrGetNumber(PR_NUMBER_TOURNAMENT_SORT), PrGetNumber(PR_NUMBER_VOTE)};
                const std::u16string slots = PrGetString(PR_STRING_SLOT_ORDER);
                PrDataSave(PrGroup::ACCOUNT);
                PrDataSave(PrGroup::CHARACTER);
                PrResetOnLogin();
                PrSetNumber(PR_NUMBER_VOTE, 0);
                Load(s_accountRecord);
                LoadCharacter(s_characterRecord);

                for (PrFlag row{}; row < PR_FLAG_COUNT; ++row)
                    EXPECT_EQ(PrGetFlag(row), flags[row]) << row;
                for (PrWindow row{}; row < PR_WINDOW_COUNT; ++row)
                {
                    if (PrConstGetPlacement(row)->group == PrGroup::LOCAL)
                        continue;
                    EXPECT_TRUE(PrWindowPlacementEqual(Placement(row), placements[row])) << row;
                }
                EXPECT_EQ(PrGetNumber(PR_NUMBER_SKILL_LIST_SORT), numbers[0]);
                EXPECT_EQ(PrGetNumber(PR_NUMBER_TOURNAMENT_SORT), numbers[1]);
                EXPECT_EQ(PrGetNumber(PR_NUMBER_VOTE), numbers[2]);
                EXPECT_EQ(PrGetString(PR_STRING_SLOT_ORDER), slots);
                EXPECT_TRUE(std::equal(keys, keys + PR_KEY_COUNT, PrGetKeyMap()));

                const Bytes record = s_accountRecord;
                for (size_t length = 1; length < record.size(); length += 3)
                    Load({record.begin(), record.begin() + static_cast<long>(length)});
                for (int i = 0; i < 50; ++i)
                {
                    Bytes damaged = record;
                    damaged[random() % damaged.size()] = static_cast<uint8_t>(random());
                    Load(damaged);
                }
            }
        });
}

TEST_F(Pref, ServerRecordsStayWithinTheirLimit)
{
    RunOnce(
        []
        {
            uint32_t keys[PR_KEY_COUNT];
            std::fill_n(keys, PR_KEY_COUNT, 200);
            PrSetKeyMap(PR_KEY_COUNT, keys);
            PrSetString(PR_STRING_SLOT_ORDER, std::u16string(300, u'x').c_str());
            for (PrWindow row{}; row < PR_WINDOW_COUNT; ++row)
                PrSetWindowPlacement(row, {PR_PLACEMENT_VISIBLE, 1000, 1000, 2000, 2000});
            PrDataSave(PrGroup::ACCOUNT);
            EXPECT_LE(s_accountRecord.size(), 1024u);
            PrResetOnLogin();
            Load(s_accountRecord);
            EXPECT_EQ(std::u16string(PrGetString(PR_STRING_SLOT_ORDER)).size(), 254u);
            EXPECT_EQ(PrGetKeyMap()[PR_KEY_COUNT - 1], 200u);
        });
}

TEST_F(Pref, LoadsTheRecordsOfAllEarlierVersions)
{
    RunOnce(
        []
        {
            const auto reset = []
            {
                PrResetOnLogin();
                PrSetFlag(PR_FLAG_MOUSE_WALK, 0);
            };
            const Bytes version1 = {1, 0, 'f', 0x28, 0, 'k', 1, 5, 177};
            const Bytes version2 = {2, 0, 'k', 1, 5, 177, 'f', 0x38, 0, 0x28, 0};
            const Bytes version3 = {3, 0, 'f', 2, 0x38, 0, 0x28, 0, 'k', 1, 5, 177, 's', 3, 'a', 0, 'b', 0, 0, 0,
                                    // windows 3 and 49, shown, left at 10 and 200 wide, 5 to 25 high
                                    'w', 8, 8, 0, 0, 0, 0, 0, 2, 0, 0x63, 10, 200, 5, 30, 0x63, 10, 200, 5, 30};
            for (const Bytes& record : {version1, version2, version3})
            {
                reset();
                Load(record);
                EXPECT_EQ(PrGetFlag(PR_FLAG_MOUSE_WALK), 1u) << int(record[0]);
                EXPECT_EQ(PrGetFlag(PR_FLAG_CHAT_HINT), 0u);
                EXPECT_EQ(PrGetKeyMap()[5], 177u);
            }
            EXPECT_EQ(std::u16string(PrGetString(PR_STRING_SLOT_ORDER)), u"ab");
            const PrWindowPlacement shown = {PR_PLACEMENT_VISIBLE | PR_PLACEMENT_LEFT, 10, 5, 210, 25};
            PrWindowPlacement hidden = shown;
            hidden.flags &= ~PR_PLACEMENT_VISIBLE;
            EXPECT_TRUE(PrWindowPlacementEqual(Placement(PR_WINDOW_CHAT), shown));
            EXPECT_TRUE(PrWindowPlacementEqual(Placement(PR_WINDOW_NPC_DIALOGUE_1), hidden))
                << "it isn't shown by default any more";

            // Windows that changed their meaning lose their place.
            const std::pair<uint8_t, std::set<PrWindow>> changed[] = {
                {4, {PR_WINDOW_OBSERVE_AUTO, PR_WINDOW_DECK_BUILDER}},
                {5, {PR_WINDOW_COMPASS}},
                {6, {PR_WINDOW_PARTY_SEARCH}},
                {7, {PR_WINDOW_TOURNAMENT}},
                {8, {}}};
            constexpr PrWindow ALL_CHANGED[] = {PR_WINDOW_OBSERVE_AUTO, PR_WINDOW_DECK_BUILDER, PR_WINDOW_COMPASS,
                                                PR_WINDOW_PARTY_SEARCH, PR_WINDOW_TOURNAMENT};
            for (const auto& [version, rows] : changed)
            {
                for (const PrWindow row : ALL_CHANGED)
                    PrSetWindowPlacement(row, shown);
                PrDataSave(PrGroup::ACCOUNT);
                s_accountRecord[0] = version;
                reset();
                Load(s_accountRecord);
                for (const PrWindow row : ALL_CHANGED)
                    EXPECT_EQ(PrIsWindowPlacementDefault(row), rows.contains(row)) << int(version) << " " << row;
            }

            const Bytes character3 = {3, 0, 'f', 0xC0, 0};
            const Bytes character4 = {4, 0, 'f', 0xC0, 0, 0x80, 0, 'k', 1, 5, 78};
            PrSetFlag(PR_FLAG_INVENTORY_HINT, 0);
            LoadCharacter(character3);
            EXPECT_EQ(PrGetFlag(PR_FLAG_INVENTORY_HINT), 1u);
            EXPECT_EQ(PrGetFlag(PR_FLAG_LEVEL_UP_NOTICE), 1u);
            LoadCharacter(character4);
            EXPECT_EQ(PrGetFlag(PR_FLAG_INVENTORY_HINT), 0u);
            EXPECT_EQ(PrGetFlag(PR_FLAG_LEVEL_UP_NOTICE), 1u);

            // Two keys with the same byte: its own number, and one of the last actions as they were written once.
            reset();
            Load({8, 0, 'k', 5, 0, 2, 3, 3, 4, 3});
            EXPECT_EQ(PrGetKeyMap()[3], 3u);
            EXPECT_EQ(PrGetKeyMap()[4], 259u);

            // A later version, one without upgrade, and an unknown section before a known one.
            reset();
            Load({9, 0, 'f', 9, 0, 4, 8, 0, 0, 0, 8, 0, 0, 0});
            LoadCharacter({1, 0, 7});
            EXPECT_EQ(PrGetFlag(PR_FLAG_MOUSE_WALK), 0u);
            Load({8, 0, 'x', 3, 0, 1, 2, 3, 'f', 9, 0, 4, 8, 0, 0, 0, 8, 0, 0, 0});
            EXPECT_EQ(PrGetFlag(PR_FLAG_MOUSE_WALK), 1u);
        });
}

// Whoever has such a record could play no more: all keys would stand for others, which stand for nothing.
TEST_F(Pref, KeysOnlyTakeWhatAPlayerCanChoose)
{
    RunOnce(
        []
        {
            constexpr uint8_t NOTHING = PR_KEY_COUNT - 1, LAST_ACTION = PR_KEY_COUNT + 5,
                              UNKNOWN_ACTION = LAST_ACTION + 1;
            g_prServices.actionEnd = PR_FIRST_ACTION_ABOVE + 6;
            uint32_t keys[PR_KEY_COUNT];
            std::fill_n(keys, PR_KEY_COUNT, 141);
            PrSetKeyMap(PR_KEY_COUNT, keys);
            Load({8, 0, 'k', 13, 0, 6, 40, 41, 41, 41, 42, NOTHING, 43, UNKNOWN_ACTION, 44, LAST_ACTION, 45, 200});
            const std::vector<uint32_t> now(PrGetKeyMap() + 40, PrGetKeyMap() + 46);
            EXPECT_EQ(now, (std::vector<uint32_t>{141, 41, NOTHING, 141, 261, 200}));
        });
}

TEST_F(Pref, TheLocalProfileFallsBackValueByValue)
{
    RunOnce(
        []
        {
            PrSetNumber(PR_NUMBER_VOLUME_MUSIC, 33);
            PrSetEnum(PR_ENUM_UI_SCALE, 2);
            PrSetFlag(PR_FLAG_WINDOWED, 1);
            PrSetString(PR_STRING_EMAIL, u"player@example.com");
        });
    RunOnce(
        []
        {
            PrStoreNumber(PR_NUMBER_VOLUME_MUSIC, 75, PrSave::NO);
            PrStoreChoice(PR_ENUM_UI_SCALE, 1, PrSave::NO);
            PrStoreString(PR_STRING_EMAIL, u"", PrSave::NO);
            PrLoadLocalProfile();
            EXPECT_EQ(PrGetNumber(PR_NUMBER_VOLUME_MUSIC), 33u) << "saved when the client quit";
            EXPECT_EQ(PrGetEnum(PR_ENUM_UI_SCALE), 2);
            EXPECT_EQ(std::u16string(PrGetString(PR_STRING_EMAIL)), u"player@example.com");

            constexpr std::u16string_view DAMAGED =
                u"\xFEFF[Prefs]\r\nVolMusic=loud\r\nVolUi=150\r\nUiScale=17\r\nWindowed=\r\nVolDialog=44\r\n";
            const HFile file = FileOpenId(FileId{3}, FILE_ACCESS_WRITE);
            FileWrite(file, DAMAGED.data(), DAMAGED.size() * sizeof(char16_t));
            HandleClose(file);
            PrLoadLocalProfile();
            EXPECT_EQ(PrGetNumber(PR_NUMBER_VOLUME_MUSIC), 33u);
            EXPECT_EQ(PrGetNumber(PR_NUMBER_VOLUME_UI), 0u);
            EXPECT_EQ(PrGetEnum(PR_ENUM_UI_SCALE), -1);
            EXPECT_EQ(PrGetFlag(PR_FLAG_WINDOWED), 1u);
            EXPECT_EQ(PrGetNumber(PR_NUMBER_VOLUME_DIALOG), 44u);
        });
}

// All users of the computer may play from one folder.
TEST_F(Pref, WithWhatAPlayerLogsInOnlyHisOwnUserLearns)
{
    RunOnce(
        []
        {
            PrSetString(PR_STRING_EMAIL, u"player@example.com");
            PrSetString(PR_STRING_SECURITY_CHARACTER, u"Test Hero");
        });
    const auto expect = [this](const std::u16string& account, const std::u16string& character)
    {
        RunOnce(
            [=]
            {
                PrStoreString(PR_STRING_EMAIL, u"", PrSave::NO);
                PrStoreString(PR_STRING_SECURITY_CHARACTER, u"", PrSave::NO);
                PrLoadLocalProfile();
                EXPECT_EQ(PrGetString(PR_STRING_EMAIL), account);
                EXPECT_EQ(PrGetString(PR_STRING_SECURITY_CHARACTER), character);
            });
    };
    std::filesystem::create_directories(root / "Users");
    std::filesystem::rename(root / "Users", root / "Others");
    expect(u"", u"");
    std::filesystem::remove_all(root / "Users");
    std::filesystem::rename(root / "Others", root / "Users");
    expect(u"player@example.com", u"Test Hero");
}

// A player may have two: for two accounts, or for the servers of two realms.
TEST_F(Pref, EachFolderOfTheGameKnowsWithWhatItsPlayerLogsIn)
{
    for (const char* folder : {"one", "two"})
    {
        std::filesystem::create_directory(root / folder);
        std::filesystem::copy_file("/proc/self/exe", root / folder / "Ky.exe");
    }
    for (const char* step : {"LogsIn", "StartsAgain"})
        for (const char* folder : {"one", "two"})
        {
            ChildProcess process({(root / folder / "Ky.exe").string(), "--gtest_also_run_disabled_tests",
                                  std::string("--gtest_filter=PrefStart.DISABLED_") + step});
            EXPECT_EQ(process.Wait(), 0) << folder << " " << step;
        }
}
static std::u16string AccountOfFolder()
{
    char16_t folder[PATH_SIZE];
    PathGetExeFolder(folder, PATH_SIZE);
    return folder;
}
TEST_F(PrefStart, DISABLED_LogsIn)
{
    RunOnce([] { PrSetString(PR_STRING_EMAIL, AccountOfFolder().c_str()); });
}
TEST_F(PrefStart, DISABLED_StartsAgain)
{
    RunOnce([] { EXPECT_EQ(PrGetString(PR_STRING_EMAIL), AccountOfFolder()); });
}

// Nor do changes count no more that were made meanwhile, or come back when the disk fails again.
TEST_F(Pref, WhatTheDiskFailsToReadIsNotReplacedByDefaults)
{
    constexpr int ONCE = 1, ALWAYS = 1000;
    constexpr uint32_t DEFAULT = 75;
    const struct
    {
        int failures;
        uint32_t music, ui;           // as they are after the start
        uint32_t newMusic, newUi;     // as the player then sets them
        size_t places = 1;            // that fail
    } starts[] = {
        {0, DEFAULT, DEFAULT, 33, DEFAULT},
        {ONCE, 33, DEFAULT, 33, DEFAULT},
        {ALWAYS, DEFAULT, DEFAULT, DEFAULT, 44},
        {ALWAYS, DEFAULT, 44, DEFAULT, 45},
        {0, 33, 45, 33, 55},
        {ALWAYS, DEFAULT, DEFAULT, DEFAULT, DEFAULT},
        {0, 33, 55, 33, 55},
        // What is set while less fails again counts over what was set while more did.
        {ALWAYS, DEFAULT, DEFAULT, DEFAULT, 60},
        {ALWAYS, DEFAULT, DEFAULT, DEFAULT, 61, 2},
        {ALWAYS, DEFAULT, 61, DEFAULT, 62},
        {ALWAYS, DEFAULT, 62, DEFAULT, 62},
    };
    for (const auto& start : starts)
        RunOnce(
            [&]
            {
                PrStoreNumber(PR_NUMBER_VOLUME_MUSIC, DEFAULT, PrSave::NO);
                PrStoreNumber(PR_NUMBER_VOLUME_UI, DEFAULT, PrSave::NO);
                s_badSectors.Begin(start.failures, start.places);
                PrLoadLocalProfile();
                s_badSectors.Begin(0);
                EXPECT_EQ(PrGetNumber(PR_NUMBER_VOLUME_MUSIC), start.music) << &start - starts;
                EXPECT_EQ(PrGetNumber(PR_NUMBER_VOLUME_UI), start.ui) << &start - starts;
                PrSetNumber(PR_NUMBER_VOLUME_MUSIC, start.newMusic);
                PrSetNumber(PR_NUMBER_VOLUME_UI, start.newUi);
            });
}

// One start in another language changes no later one, unless the player has chosen it.
TEST_F(Pref, TheLanguageIsThatOfTheSystemUntilOneIsChosen)
{
    constexpr auto ENGLISH = uint32_t(OsLanguage::ENGLISH), KOREAN = uint32_t(OsLanguage::KOREAN),
                   GERMAN = uint32_t(OsLanguage::GERMAN);
    const struct
    {
        const char* system;
        uint32_t expected, used;
        bool isChosen;     // by the player
    } starts[] = {{"ko_KR.UTF-8", KOREAN, KOREAN, false},
                  {"en_US.UTF-8", ENGLISH, GERMAN, true},
                  {"ko_KR.UTF-8", GERMAN, KOREAN, true},
                  {"en_US.UTF-8", KOREAN, KOREAN, true}};
    for (const auto& start : starts)
    {
        // A process loads them once, and this one may have done so.
        ChildProcess client({"/usr/bin/env", std::string("LC_ALL=") + start.system,
                             "EXPECTED=" + std::to_string(start.expected), "USED=" + std::to_string(start.used),
                             "CHOSEN=" + std::to_string(start.isChosen),
                             std::filesystem::read_symlink("/proc/self/exe"), "--gtest_also_run_disabled_tests",
                             "--gtest_filter=PrefStart.DISABLED_InALanguage"});
        EXPECT_EQ(client.Wait(), 0) << start.system;
    }
}
TEST_F(PrefStart, DISABLED_InALanguage)
{
    const auto given = [](const char* name) { return static_cast<uint32_t>(std::atoi(std::getenv(name))); };
    RunOnce(
        [&]
        {
            EXPECT_EQ(PrGetNumber(PR_NUMBER_LANGUAGE), given("EXPECTED"));
            PrSetNumber(PR_NUMBER_LANGUAGE, given("USED"));
            PrSetFlag(PR_FLAG_LANGUAGE_CHOSEN, given("CHOSEN"));
            PrSetFlag(PR_FLAG_WINDOWED, !PrGetFlag(PR_FLAG_WINDOWED));     // so that all are saved
        });
}

TEST_F(Pref, SavesAMomentAfterAChange)
{
    Run(
        []
        {
            static const TimeMs s_start = TimeGetMs();
            static uint32_t s_calls;
            g_prServices.storeAccountSettings = [](uint32_t, const void*)
            {
                ++s_calls;
                EXPECT_GE(TimeDiff(TimeGetMs(), s_start), 2900);
                EvtPostQuit();
                return true;
            };
            PrSetFlag(PR_FLAG_MOUSE_INVERT, 1);
            PrSetWindowVisible(PR_WINDOW_BUNDLE, false);
            PrSetFlag(PR_FLAG_MOUSE_WALK, 0);
            EXPECT_EQ(s_calls, 0u);
        });
}

// A new character isn't in the world yet when it gets its first preferences.
TEST_F(Pref, SavesLaterWhatNobodyTakesYet)
{
    Run(
        []
        {
            static uint32_t s_calls;
            g_prServices.sendCharacterPrefs = [](uint32_t, const void*)
            {
                if (++s_calls == 1)
                    return false;
                EvtPostQuit();
                return true;
            };
            PrSetFlag(PR_FLAG_WEAPON_SET_2, 0);
            PrSaveChanges();
            EXPECT_EQ(s_calls, 1u);
        });
}

// Each has its own.
TEST_F(Pref, BeginsAnewForAnotherCharacter)
{
    Run(
        []
        {
            PrSetFlag(PR_FLAG_WEAPON_SET_2, 0);
            PrResetCharacter();
            EXPECT_EQ(PrGetFlag(PR_FLAG_WEAPON_SET_2), 1u);
            PrSaveChanges();
            EXPECT_TRUE(s_characterRecord.empty());
            EvtPostQuit();
        });
}

TEST_F(Pref, PlacesWindowsByTheNearestEdge)
{
    const struct
    {
        float x;
        uint32_t anchors;
    } cases[] = {{10, FR_ANCHOR_LEFT}, {690, FR_ANCHOR_RIGHT}, {350, 0}};
    for (const auto& c : cases)
        EXPECT_EQ(PrChooseAnchors({c.x, 5}, {100, 50}, {800, 600}), c.anchors | FR_ANCHOR_BOTTOM) << c.x;

    const PrWindowPlacement stored = {PR_PLACEMENT_DEFAULT | PR_PLACEMENT_BOTTOM | PR_PLACEMENT_RIGHT, 1, 2, 3, 4};
    FrPlacementRecord frame;
    PrWindowPlacementToFrame(stored, &frame);
    EXPECT_EQ(frame.anchors, FR_ANCHOR_DEFAULT | FR_ANCHOR_BOTTOM | FR_ANCHOR_RIGHT);
    EXPECT_EQ(frame.bottom, 4);
}

TEST_F(Pref, RecommendsWhatTheDeviceCanDo)
{
    static uint32_t s_capabilities;
    static uint32_t s_megabytes;
    g_prServices.queryDevice = [](uint32_t* capabilities, uint32_t* memory)
    {
        *capabilities = s_capabilities;
        *memory = s_megabytes << 20;
    };
    const struct
    {
        uint32_t capabilities, megabytes;
        PrRecommendedGraphics result;     // extra, post-process, reflections, shadows, terrain, textures
    } cases[] = {
        {0x101040, 8, {0, 0, 0, 1, 1, 2}}, {0x101040, 32, {0, 0, 2, 1, 2, 0}}, {0x101040, 512, {0, 1, 2, 2, 3, 0}},
        {0x40, 512, {0, 0, 2, 2, 2, 0}},   {0, 16, {0, 0, 0, 1, 1, 1}},
    };
    for (const auto& c : cases)
    {
        s_capabilities = c.capabilities;
        s_megabytes = c.megabytes;
        const PrRecommendedGraphics got = PrGetRecommendedGraphics(false);
        EXPECT_EQ(std::memcmp(&got, &c.result, sizeof got), 0) << std::hex << c.capabilities << " " << c.megabytes;
    }
}
