// Shows the boards of controls, or writes them as pictures.

#include "../Support/Studio.h"
#include "../texts/Languages.h"
#include "Board.h"
#include "Platform/Exe/ExeThread.h"
#include "Platform/Pref/PrApi.h"
#include "Text/Const/ConstKey.h"
#include "Ui/BareControls/CtlDef.h"
#include "Ui/BareControls/CtlTextBtn.h"
#include "Ui/Game/Shared/Window/GmContext.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <optional>
#include <span>

namespace
{
constexpr const char* USAGE =
    R"(controls [OPTION ...]                       shows the boards in a window
controls [OPTION ...] FOLDER [BOARD ...]    writes a picture of each board, as it is when its user is done

  -s SIZE        of texts: 0, 1 or 2, or s as in a small window, where letters are largest for their room
  -l LANGUAGE    as in data/texts: en, de, ja, ...
  -p WxH         size of the pictures: 1024x768 unless a board needs more

Boards:)";

constexpr ImgSize WINDOW = {1280, 900};

struct
{
    int32_t textSize = 0;
    ImgSize picture = {1024, 768};     // or higher, as far as a board needs it
    uint32_t language = LANGUAGE_ENGLISH;
    std::string folder;     // empty: a window
    std::vector<const BoardEntry*> boards;
    int exitCode = 0;
} s_wanted;

std::optional<Studio> s_studio;

void StartTexts()
{
    const uint32_t language = s_wanted.language;
    LoadTexts(language);
    FrFontDefineTables();
    FrSetFontTable(language, 0);
    FrSetTextSize(s_wanted.textSize);
}

// What windows of the game remember is forgotten first.
FrameId Open(const BoardEntry& entry, FrameId parent, uint32_t id, uint32_t style)
{
    GmContextIdentityChanged();
    return FrCreate(parent, {.id = id, .proc = &BoardProc, .style = style, .parameter = BoardParam{&entry}});
}

// --- Pictures ---

void Photograph(const std::string& name)
{
    const std::string file = s_wanted.folder + "/" + name + ".ppm";
    if (WritePpm(s_studio->TakePicture(), file))
        return;
    std::fprintf(stderr, "controls: %s can't be written\n", file.c_str());
    s_wanted.exitCode = 1;
}

void Photograph(const BoardEntry& entry)
{
    constexpr float SETTLED = 0.5f;     // texts and pictures are there, and nothing fades any more
    s_studio->SetSize(s_wanted.picture);
    const FrameId board = Open(entry, FR_ROOT, 0, FR_STYLE_FILL);
    User user;
    user.Wait(SETTLED);
    const BoardAnswerMsg answer = FrSendMessage(board, BoardAnswerMsg{});
    if (const auto height = static_cast<uint32_t>(answer.height / FrGetPixelSize()); height > s_wanted.picture.height)
    {
        s_studio->SetSize({s_wanted.picture.width, height});
        user.Wait(SETTLED);
    }

    const std::string name(entry.name);
    for (const BoardDeed& deed : answer.deeds)
    {
        deed.script(user);
        Photograph(deed.name.empty() ? name : name + "-" + deed.name);
    }
    if (answer.deeds.empty())
        Photograph(name);
    s_studio->Clear();     // windows that the user has opened end, too
}

// --- The window ---

// The names of the boards, and the one that is chosen.
class Desk : public CtlInstance
{
public:
    void Create()
    {
        AddButton(PLAY, u"Let the user play");
        for (size_t i = 0; i < s_wanted.boards.size(); ++i)
        {
            const std::string_view name = s_wanted.boards[i]->name;
            AddButton(static_cast<uint32_t>(i), std::u16string(name.begin(), name.end()));
        }
        Show(0);
    }
    void Arrange(const FrLayoutMsg& in)
    {
        constexpr float LIST = 160, EDGE = 12;
        const float line = FrGetFontHeight(Frame()) + 4;
        float top = in.height - EDGE;
        for (const FrameId child : FrGetChildren(Frame()))
            if (child == m_board)
                FrSetPlacement(child, {LIST, 0, in.width, in.height});
            else
                FrSetPlacement(child, {EDGE, top -= line, LIST - EDGE, top + line});
    }
    void Hear(const FrNotifyMsg& in)
    {
        if (!in.As<CtlClicked>())
            return;
        if (in.child != PLAY)
            return Show(in.child);
        // Outside of all messages, as the deeds of a user are.
        EvtTimerAdd(
            [](uintptr_t board, float)
            {
                User user;
                for (const BoardDeed& deed : FrSendMessage(FrameId(board), BoardAnswerMsg{}).deeds)
                    deed.script(user);
            },
            static_cast<uintptr_t>(m_board), 0);
    }

private:
    static constexpr uint32_t PLAY = 1000, BOARD = 1001;

    void AddButton(uint32_t id, const std::u16string& text)
    {
        CtlTextBtnSetLiteralText(FrCreate(Frame(), {.id = id, .proc = &CtlTextBtnProc}), text);
    }
    void Show(uint32_t number)
    {
        FrDestroy(m_board);
        m_board = Open(*s_wanted.boards[number], Frame(), BOARD, 0);
        FrInvalidateRect(Frame());
    }

    FrameId m_board{};
};
constexpr FrRow<Desk> DESK_ROWS[] = {
    FrOn<FrCreateMsg, &Desk::Create>,
    FrOn<FrLayoutMsg, &Desk::Arrange>,
    FrOn<FrNotifyMsg, &Desk::Hear>,
};
constinit const FrClass DESK = {.rows = DESK_ROWS};

// --- Start and end ---

void OnQuit(const EvtInfo&, const void*)
{
    s_studio.reset();
    GmContextDestroy();
}

// On the game thread.
void OnStart(const EvtInfo&, const void*)
{
    EvtRegisterHandler(EvtType::QUIT, OnQuit, 0);
    const bool hasWindow = s_wanted.folder.empty();
    s_studio.emplace(hasWindow ? Studio::WINDOW : Studio::PICTURES, hasWindow ? WINDOW : s_wanted.picture);
    if (!s_studio->HasDevice())
    {
        std::fprintf(stderr, "controls: there is no device to draw with\n");
        s_wanted.exitCode = 1;
        return EvtPostQuit();
    }
    PrInitialize();
    GmContextCreate();
    StartTexts();
    LoadForms();
    FrKeyMapSet(FrKeyMap(ConstKeyGetDefaultMap(), KEY_CODES));
    if (hasWindow)
    {
        FrCreate(FR_ROOT, {.proc = &DESK, .style = FR_STYLE_FILL});
        return;
    }
    for (const BoardEntry* entry : s_wanted.boards)
        Photograph(*entry);
    EvtPostQuit();
}

int Explain()
{
    std::fputs(USAGE, stderr);
    for (const BoardEntry* entry : BoardEntry::GetAll())
        std::fprintf(stderr, " %s", std::string(entry->name).c_str());
    std::fputc('\n', stderr);
    return 2;
}

bool ReadLanguage(const std::string& name)
{
    const auto* language = std::ranges::find_if(LANGUAGES, [&](const Language& known)
                                                { return known.file && name + ".txt" == known.file; });
    if (language == std::end(LANGUAGES))
        return false;
    s_wanted.language = language->id;
    return true;
}

bool ReadSize(const char* size)
{
    constexpr uint32_t MOST = 4096;
    uint32_t width = 0, height = 0;
    if (std::sscanf(size, "%ux%u", &width, &height) != 2 || !width || !height || width > MOST || height > MOST)
        return false;
    s_wanted.picture = {width, height};
    return true;
}

bool ReadOptions(std::span<char* const> arguments)
{
    for (; arguments.size() >= 2 && arguments[0][0] == '-'; arguments = arguments.subspan(2))
        if (!std::strcmp(arguments[0], "-s") && std::strlen(arguments[1]) == 1 && std::strchr("012s", *arguments[1]))
            s_wanted.textSize = *arguments[1] == 's' ? -1 : std::atoi(arguments[1]);
        else if (!std::strcmp(arguments[0], "-p") && ReadSize(arguments[1]))
            continue;
        else if (std::strcmp(arguments[0], "-l") != 0 || !ReadLanguage(arguments[1]))
            return false;
    if (!arguments.empty())
        s_wanted.folder = arguments[0];
    if (arguments.size() < 2)
        s_wanted.boards = BoardEntry::GetAll();
    for (size_t i = 1; i < arguments.size(); ++i)
    {
        const auto& all = BoardEntry::GetAll();
        const auto board = std::ranges::find(all, std::string_view(arguments[i]), &BoardEntry::name);
        if (board == all.end())
            return false;
        s_wanted.boards.push_back(*board);
    }
    return s_wanted.folder.empty() || s_wanted.folder[0] != '-';
}
}

int main(int count, char** texts)
{
    if (!ReadOptions({texts + 1, static_cast<size_t>(count - 1)}))
        return Explain();
    {
        const Owned<HArchive> archive = OpenArchive();
        if (!archive)
        {
            std::fprintf(stderr,
                         "controls: Ky.dat beside this program can't be opened; the target \"content\" makes it\n");
            return 1;
        }
        EvtRun(OnStart, 0, nullptr, nullptr);
        ExeRun();
    }
    ExeShutdown();
    EvtShutdown();
    PropDestroyDefault();
    return s_wanted.exitCode;
}
