// Looks for mistakes in the forms of data/forms, and draws them, so that a layout can be judged before its window exists.

#include "../Support/Studio.h"
#include "Base/rtl/Log.h"
#include "Graphics/Image/GrImage.h"
#include "Ui/Frame/FrInt.h"
#include "Win/File.h"

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <set>
#include <string>
#include <vector>

namespace
{
namespace fs = std::filesystem;

constexpr const char* USAGE =
    R"(Forms, which place the children of windows.

  forms FOLDER              look for mistakes in the texts of the folder
  forms FOLDER PICTURES     and draw each form as named boxes, at three sizes of the screen, into the folder PICTURES

A form has its name in brackets, the size that it is designed for, and a line for each child:

  [Party]
  DefSize = 356, 330
  Members = 0, 0, 356, 290, TBLR     x, y, width and height (0: the child finds it itself), and the edges to which it keeps
                                     its distance; without any, it stays in the middle. S: those of the screen
  Leave = 230, 300, 126, 28, BR, 80  and the least width and height to which a player can bring it
)";

uint32_t s_mistakes = 0;

// --- The texts ---

std::string ToUpper(std::string text)
{
    for (char& character : text)
        if (character >= 'a' && character <= 'z')
            character -= 'a' - 'A';
    return text;
}

std::string Trimmed(const std::string& text)
{
    const size_t first = text.find_first_not_of(" \t\r");
    return first == text.npos ? "" : text.substr(first, text.find_last_not_of(" \t\r") - first + 1);
}

struct Form
{
    std::string name;
    std::vector<std::u16string> children;
};

// Finds what the client takes without a word: names that are there twice, which it merges, and children that it cuts off.
class Reader
{
public:
    void Read(const fs::path& file)
    {
        std::ifstream in(file);
        m_file = file.filename();
        m_line = 0;
        m_isInForm = false;
        for (std::string line; std::getline(in, line);)
        {
            ++m_line;
            text += line + '\n';
            ReadLine(Trimmed(line));
        }
    }

    std::vector<Form> forms;
    std::string text;     // of all files

private:
    void ReadLine(const std::string& line)
    {
        if (line.empty() || line[0] == ';')
            return;
        const size_t equals = line.find('=');
        if (line.front() == '[' && line.back() == ']')
            AddForm(Trimmed(line.substr(1, line.size() - 2)));
        else if (equals == line.npos || !m_isInForm)
            Complain("neither a form nor a child of one");
        else
            AddChild(Trimmed(line.substr(0, equals)), line.substr(equals + 1));
    }
    void AddForm(const std::string& name)
    {
        if (!m_formNames.insert(ToUpper(name)).second)
            Complain("a second form " + name);
        m_childNames.clear();
        m_width = m_height = 0;
        m_isInForm = true;
        forms.push_back({name, {}});
    }
    void AddChild(const std::string& name, const std::string& values)
    {
        if (!m_childNames.insert(ToUpper(name)).second)
            Complain("a second child " + name);
        if (ToUpper(name) == "DEFSIZE")
        {
            std::sscanf(values.c_str(), "%d , %d", &m_width, &m_height);
            return;
        }
        forms.back().children.emplace_back(name.begin(), name.end());
        int x = 0, y = 0, width = 0, height = 0;
        std::sscanf(values.c_str(), "%d , %d , %d , %d", &x, &y, &width, &height);
        if ((m_width && x + width > m_width) || (m_height && y + height > m_height))
            Complain(name + " doesn't fit into DefSize, and would be cut off");
    }
    void Complain(const std::string& what)
    {
        std::fprintf(stderr, "%s:%u: %s\n", m_file.c_str(), m_line, what.c_str());
        ++s_mistakes;
    }

    std::string m_file;
    uint32_t m_line = 0;
    bool m_isInForm = false;
    int m_width = 0, m_height = 0;     // DefSize
    std::set<std::string> m_formNames, m_childNames;
};

// What the client itself says to them.
void Load(const std::string& text)
{
    const fs::path path = TemporaryFile("forms");
    std::u16string wide = u"\uFEFF";
    wide.append(text.begin(), text.end());     // names are ASCII, and nothing else counts
    std::ofstream(path, std::ios::binary)
        .write(reinterpret_cast<const char*>(wide.data()), static_cast<std::streamsize>(wide.size() * sizeof wide[0]));
    const LogSink complain = [](uint32_t level, const char16_t* line)
    {
        if (level < LOG_FAILURE)
            return;
        std::fprintf(stderr, "%s\n", fs::path(line).c_str());
        ++s_mistakes;
    };
    LogAddSink(complain);
    FrFormLoad(WinPathFromHost(path.string()).c_str());
    LogRemoveSink(complain);
    fs::remove(path);
}

// --- Pictures ---

constexpr ImgSize SIZES[] = {{792, 536}, {1024, 768}, {1920, 1080}};

struct BoxParam
{
    const char16_t* name;
};

// A child as its outline with its name.
class Box : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in) { m_name = in.Get<BoxParam>().name; }
    void Measure(FrMeasureMsg& in)
    {
        in.needed = FrTextMeasure(Frame(), {.text = m_name, .rect = {0, 0, in.width, in.height}});
    }
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t OUTLINE = 0xFFB58F4E;
        FrContentAddRect(Frame(), in.rect, OUTLINE, 0);
        FrContentAddText(
            Frame(), {.text = m_name, .rect = in.rect, .flags = FR_TEXT_CENTRE | FR_TEXT_MIDDLE | FR_TEXT_SINGLE_LINE});
    }

private:
    const char16_t* m_name = nullptr;
};
constexpr FrRow<Box> BOX_ROWS[] = {
    FrOn<FrCreateMsg, &Box::Create>,
    FrOn<FrMeasureMsg, &Box::Measure>,
    FrOn<FrBuildMsg, &Box::Build>,
};
constinit const FrClass BOX = {.rows = BOX_ROWS};

void Write(const ScreenPicture& picture, const std::string& file)
{
    const auto* pixels = reinterpret_cast<const uint8_t*>(picture.pixels.data());
    auto* level = const_cast<uint8_t*>(pixels);
    const fs::path path = fs::absolute(file);
    if (GrImageSaveFile(WinPathFromHost(path.string()).c_str(), {&level, nullptr, IMG_XRGB_8888, picture.size, 1}))
        return;
    std::fprintf(stderr, "%s can't be written\n", path.c_str());
    ++s_mistakes;
}

// Windows stand in the middle. What was designed for a whole screen fills it.
void Draw(const Studio& studio, const Form& form, const std::string& file)
{
    const FrameId window = FrCreate(FR_ROOT, {.proc = &BOX, .parameter = BoxParam{u""}});
    for (const std::u16string& child : form.children)
        FrCreate(window, {.id = static_cast<uint32_t>(&child - form.children.data()),
                          .proc = &BOX,
                          .parameter = BoxParam{child.c_str()},
                          .name = child.c_str()});
    FrFormApply(window, std::u16string(form.name.begin(), form.name.end()).c_str());
    const FrArea designed = FrFormGetDefSize(*FrFind(window)), screen = FrGetScreenSize();
    const bool isScreen = designed.width >= SIZES[0].width && designed.height >= SIZES[0].height;
    const FrArea area = isScreen || designed == FrArea{} ? screen : designed;
    const Vec2 corner = {(screen.width - area.width) / 2, (screen.height - area.height) / 2};
    FrSetPlacement(window, RectFromPosSize(corner, {area.width, area.height}));
    Write(studio.TakePicture(), file);
    FrDestroy(window);
}

bool DrawAll(const std::vector<Form>& forms, const std::string& folder)
{
    Studio studio(Studio::PICTURES, SIZES[0]);
    if (!studio.HasDevice())
        return false;
    for (const ImgSize size : SIZES)
    {
        studio.SetSize(size);
        for (const Form& form : forms)
            Draw(studio, form,
                 folder + "/" + form.name + "-" + std::to_string(size.width) + "x" + std::to_string(size.height) +
                     ".jpg");
    }
    return true;
}
}

int main(int count, char** texts)
{
    if (count < 2 || count > 3 || texts[1][0] == '-' || !fs::is_directory(texts[1]))
    {
        std::fputs(USAGE, stderr);
        return 2;
    }
    Reader reader;
    const std::set<fs::path> files(fs::directory_iterator(texts[1]), fs::directory_iterator{});
    for (const fs::path& file : files)
        reader.Read(file);
    Load(reader.text);
    if (count == 3)
    {
        fs::create_directories(texts[2]);
        if (!DrawAll(reader.forms, texts[2]))
        {
            std::fputs("There is no device to draw with.\n", stderr);
            return 1;
        }
    }
    return s_mistakes ? 1 : 0;
}
