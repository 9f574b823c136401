// What the whole client costs: its start, the way into the valley, and play among fifty who fight.

#include "../../tests/Support/Realm.h"
#include "../../tests/Support/TestRoot.h"
#include "Support/Figure.h"

#include <iomanip>
#include <map>
#include <optional>

namespace
{
constexpr double FRAME = 1.0 / 60;

// The valley with two parties of players, who never stop fighting each other, since healers raise whoever falls, and with
// creatures among them.
std::string DescribeCrowd()
{
    constexpr int PLAYERS = 24, CREATURES = 20, HEALERS = 6, IN_ROW = 5, BAD_TEMPERED = 2;
    constexpr struct
    {
        int profession;
        const char* weapon;
        const char* appearance;
    } LOOKS[] = {{1, "blade", "0x02008C40"}, {3, "quarterstaff", "0x01020A40"}, {6, "quarterstaff", "0x0301045B"}};
    constexpr struct
    {
        const char* name;
        int model;
    } KINDS[] = {{"Wolf", 420100}, {"Bear", 420110}, {"Stormling", 420120}};

    std::ostringstream text;
    const auto place = [&text](int i, int side)
    { text << '[' << 450 + i / IN_ROW * side << ".0, " << (i % IN_ROW - 2) * side << ".0]"; };
    text << "[[account]]\nname = \"fighter@example.test\"\npassword = \"throw-away\"\nregion = 2\n"
            "[[account.character]]\nname = \"Fighter\"\nprofession = 1\nsecondary_profession = 3\nlevel = 5\nmap = 14\n"
            "appearance = 0x02008C40\nitems = [[4011, 2], [4012, 2], [4013, 2], [4014, 2]]\n"
            "owns = [\"blade\", \"shield\", \"longbow\", \"pouch\", \"red dye\"]\ngold = 500\n"
            "skills = [1, 3, 4, 166, 6, 155, 167, 150]\n"
            "[[map]]\nid = 14\nfile = 410000\nstart = [0.0, 0.0]\nkind = 1\n";
    for (int i = 0; i < PLAYERS; ++i)
    {
        const auto& look = LOOKS[i % std::size(LOOKS)];
        text << "[[map.companion]]\nname = \"Fighter " << static_cast<char>('A' + i) << "\"\nteam = " << (i % 4 ? 1 : 2)
             << "\nlevel = 20\nprofession = " << look.profession << "\nappearance = " << look.appearance
             << "\nowns = [\"" << look.weapon << "\"]\nitems = [";
        for (int piece = 1; piece <= 4; ++piece)
            text << '[' << 4000 + look.profession * 10 + piece << ", " << 2 + i % 8 << "], ";
        text << "]\nat = ";
        place(i, 100);
        text << '\n';
    }
    for (int i = 0; i < CREATURES; ++i)
    {
        const auto& kind = KINDS[i % std::size(KINDS)];
        text << "[[map.creature]]\nname = \"" << kind.name << "\"\nmodel = " << kind.model
             << "\nrange = 200.0\ntemper = \"" << (i < CREATURES - BAD_TEMPERED ? "shy" : "bad") << "\"\nat = ";
        place(i, 130);
        text << '\n';
    }
    for (int i = 0; i < HEALERS; ++i)
    {
        text << "[[map.walker]]\nname = \"Healer\"\nmodel = 420050\npoints = [";
        for (const int point : {i, i + 10, i + 17})
        {
            place(point, 100);
            text << ", ";
        }
        text << "]\n";
    }
    return text.str();
}

using Figures = std::map<std::string, double>;

class Machine
{
public:
    Machine()
    {
        const auto programs = std::filesystem::read_symlink("/proc/self/exe").parent_path();
        std::filesystem::copy_file(programs / "Measured", m_root / "Ky.exe");
        std::filesystem::copy_file(programs / "Visitor", m_root / "Visitor");
        std::filesystem::copy_file(programs / "Ky.dat", m_root / "Ky.dat");
        for (const char* folder : {"home", "files/login", "files/arrival"})
            std::filesystem::create_directories(m_root / folder);
        std::filesystem::copy_file(m_root / "Ky.exe", m_root / "files/login/Ky.exe");
        m_realm.emplace(m_root / "", DescribeCrowd(), programs / "../content");
        Require(m_realm->WaitUntilReady(), "a realm");
        const std::string list = "ldd " + (m_root / "Ky.exe").string() +
                                 " | sed -n 's/.* => \\(\\S*\\).*/\\1/p' | tr '\\n' ' ' >" +
                                 (m_root / "libraries").string();
        Require(std::system(list.c_str()) == 0 && !m_root.Read("libraries").empty(), "the client's libraries");
    }

    // One life of the client, which plays for so many seconds after its first step.
    Figures Play(double seconds, bool keepsFiles = false)
    {
        std::ostringstream variables;
        variables << "KY_MEASURE_SECONDS=" << seconds;
        if (keepsFiles)
            variables << " KY_MEASURE_FILES=" << m_root / "files";
        return Live("Ky.exe", variables.str(), seconds);
    }

    // One that ends when the log-in takes keys.
    Figures Start() { return Live("Ky.exe", "", 0); }

    // What any client has to do until then: the system loads the libraries for windows, sound and the like, and the files are
    // read. This program does nothing else.
    double SecondsOfCat() const
    {
        const std::string command = "LD_PRELOAD='" + m_root.Read("libraries") + "' exec cat " +
                                    (m_root / "files/login").string() + "/* >/dev/null";
        return SecondsOf([&] { Require(std::system(command.c_str()) == 0, "cat"); });
    }

    // And from "Play" to the first step.
    double SecondsOfVisitor()
    {
        return Live("Visitor", "KY_MEASURE_READS=" + (m_root / "files/arrival").string(), 0)["arrival"];
    }

private:
    Figures Live(const char* program, const std::string& variables, double seconds)
    {
        const std::string file = m_root / "figures";
        std::filesystem::remove(file);
        timespec now;
        clock_gettime(CLOCK_MONOTONIC, &now);
        std::ostringstream command;
        command << "DISPLAY= WAYLAND_DISPLAY= ALSOFT_DRIVERS=null KY_UNATTENDED=1 KY_ROOT=" << m_root / ""
                << " HOME=" << m_root / "home"
                << " KY_HOSTS=" << m_root / "hosts"
                << " LC_ALL=C.UTF-8 KY_MEASURE=" << file << ' ' << variables << " KY_MEASURE_START=" << now.tv_sec
                << '.' << std::setw(9) << std::setfill('0') << now.tv_nsec;
        command << " exec " << m_root / program << " -nodownload -oldauth -authsrv=" << m_realm->AuthAddress()
                << " -email=fighter@example.test -character=Fighter >" << m_root / "log"
                << " 2>&1";
        constexpr int MOST_AROUND = 60;
        ChildProcess client({"/bin/sh", "-c", command.str()});
        const int code = client.Wait(std::chrono::seconds(static_cast<int>(seconds) + MOST_AROUND));
        if (code)
            std::fprintf(stderr, "%s%s", m_root.Read("log").c_str(), m_realm->Log().c_str());
        Require(code == 0, "a client that plays");
        Figures figures;
        std::ifstream lines(file);
        for (std::string name; lines >> name;)
            lines >> figures[name];
        return figures;
    }

    const TestRoot m_root;
    std::optional<Realm> m_realm;
};
}

BENCH(Play)
{
    constexpr double SECONDS = 60;     // of play, unless PLAY_SECONDS says how many
    Machine machine;
    machine.Play(0, true);     // from now on, the archive has all in the form that the client reads

    // A single life tells little, since a disturbance by others can take as long.
    const auto compare =
        [](const char* name, const char* part, double goal, int rounds, const auto& live, const auto& secondsOfRival)
    {
        std::vector<double> ours, rival, ratios;
        for (int round = 0; round < rounds; ++round)
        {
            ours.push_back(live()[part]);
            rival.push_back(secondsOfRival());
            ratios.push_back(ours.back() / rival.back());
        }
        PrintFigure(name, Median(ours) * 1e3, Median(rival) * 1e3, "ms", Median(ratios), goal, Better::LOWER);
    };
    compare(
        "from the program's start to a log-in that takes keys, against cat of the same files with the same libraries",
        "login", 3, 31, [&] { return machine.Start(); }, [&] { return machine.SecondsOfCat(); });
    compare(
        "from \"Play\" to the first step among 50 others, against a client that has no world to show", "arrival", 3, 9,
        [&] { return machine.Play(0); }, [&] { return machine.SecondsOfVisitor(); });

    const char* seconds = std::getenv("PLAY_SECONDS");
    Figures play = machine.Play(seconds ? std::atof(seconds) : SECONDS);
    const auto printFrame = [&](const char* name, const char* figure, double goal)
    { PrintFigure(name, play[figure] * 1e3, FRAME * 1e3, "ms", play[figure] / FRAME, goal, Better::LOWER); };
    printFrame("50 players and creatures who fight, with three windows: the game thread, of a frame", "mean", 0.25);
    // A busy disk, or others who hold a lock while they wait for a processor, lengthen only the second one of these.
    printFrame("the worst frame of it", "worst", 1);
    printFrame("the longest frame of it, with what it waits for files and locks", "longest", 1);
    PrintNone("allocations in a steady frame of it", static_cast<size_t>(play["allocations"]), 0, "blocks");
    PrintFigure("memory in play, against the textures and models that are shown", play["memory"] / 1e6,
                play["shown"] / 1e6, "MB", play["memory"] / play["shown"], 3, Better::LOWER);
}
