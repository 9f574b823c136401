// The page on which the player chooses a folder: a line of text for its path, and a tree of what there is.
#include "Platform/Install/InFolder.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Array.h"
#include "Base/rtl/Path.h"
#include "Base/rtl/Str.h"
#include "Platform/Dialog/DlgControls.h"
#include "Platform/Install/InInstall.h"
#include "Platform/Os/OsClipboard.h"
#include "Platform/Os/OsPath.h"
#include "Platform/Os/OsStr.h"
#include "Win/File.h"
#include "Win/Imm.h"
#include "Win/Shell.h"

#include <algorithm>
#include <string>

namespace
{
enum Id : uint32_t
{
    OK = 1,
    CANCEL = 2,
    FIELD = 103,
    TREE = 104
};

enum InstallerText : uint32_t
{
    LOCATION = 1,
    FOLDERS = 2,
    TITLE = 3,
    OK_LABEL = 6,
    CANCEL_LABEL = 7
};

constexpr OsRect PAGE = OsWindowPlace(0, 0, 313, 178);
constexpr uint32_t GREY = 0xFF808080;
constexpr uint32_t MARKED = 0xFFB8CCE4;
constexpr int INSET = 4;     // of texts in their boxes

std::string WithoutMnemonic(uint32_t index)
{
    std::string text = InStringGet(index);
    std::erase(text, '&');
    return text;
}

std::string ToNarrow(std::u16string_view text)
{
    char narrow[2 * PATH_SIZE];
    OsStrToShown(narrow, std::u16string(text).c_str(), sizeof narrow);
    return narrow;
}

// As the user's system writes it. What he types so is understood, too.
std::u16string Shown(std::u16string path)
{
    constexpr std::u16string_view DRIVE = u"C:";
    char16_t root[PATH_SIZE];
    PathForUser(root, u"C:\\", PATH_SIZE);
    if (root[0] == '/' && path.starts_with(DRIVE))
    {
        path.erase(0, DRIVE.size());
        std::ranges::replace(path, u'\\', u'/');
    }
    return path;
}

// ------------------------------------------------------------------------------------------------ a line of text

// What is marked lies between the caret and where the marking began.
class Field
{
public:
    const std::u16string& Text() const { return m_text; }
    void SetText(std::u16string text)
    {
        m_text = std::move(text);
        MoveTo(m_text.size());
    }

    std::u16string Marked() const { return m_text.substr(First(), Last() - First()); }
    void MarkAll()
    {
        MoveTo(0);
        MoveTo(m_text.size(), true);
    }

    void Type(std::u16string_view text)     // in place of what is marked
    {
        m_text.erase(First(), Last() - First());
        MoveTo(First());
        for (const char16_t c : text)
            if (c >= ' ' && c != 0x7F && m_text.size() + 1 < PATH_SIZE)
                m_text.insert(m_caret++, 1, c);
        m_start = m_caret;
    }

    bool OnKey(uint32_t key, bool marks)     // false when it means nothing to a text
    {
        const bool leavesMark = m_caret != m_start && !marks;
        const size_t before = m_caret - (m_caret > 0), behind = std::min(m_caret + 1, m_text.size());
        switch (key)
        {
        case KEY_LEFT:
            MoveTo(leavesMark ? First() : before, marks);
            return true;
        case KEY_RIGHT:
            MoveTo(leavesMark ? Last() : behind, marks);
            return true;
        case KEY_HOME:
            MoveTo(0, marks);
            return true;
        case KEY_END:
            MoveTo(m_text.size(), marks);
            return true;
        case KEY_BACKSPACE:
        case KEY_DELETE:
            if (m_caret == m_start)
                MoveTo(key == KEY_DELETE ? behind : before, true);
            Type({});
            return true;
        default:
            return false;
        }
    }

    void OnMouse(int x, bool marks)
    {
        const auto before = std::ranges::lower_bound(m_edges, x);
        MoveTo(std::min(m_first + static_cast<size_t>(before - m_edges.begin()), m_text.size()), marks);
    }

    void Paint(DlgCanvas& canvas, const DlgControl& box)
    {
        const OsRect room = {box.rect.left + INSET, box.rect.top, box.rect.right - INSET, box.rect.bottom};
        const auto width = [&](size_t first, size_t end) {
            return CanvasTextWidth(canvas, 0, ToNarrow(std::u16string_view(m_text).substr(first, end - first)).c_str());
        };
        const auto widthTo = [&](size_t end) { return width(m_first, end); };
        m_first = std::min(m_first, m_caret);
        while (m_first > 0 && width(m_first - 1, m_text.size()) <= RectWidth(room))
            --m_first;
        while (m_first < m_caret && widthTo(m_caret) > RectWidth(room))
            ++m_first;
        m_edges.clear();
        for (size_t end = m_first + 1; end <= m_text.size(); ++end)
            m_edges.push_back(room.left + widthTo(end));
        if (box.flags & DLG_FOCUSED && First() < Last())
            CanvasFill(canvas, MARKED,
                       {room.left + widthTo(std::max(First(), m_first)), room.top + 2,
                        std::min(room.left + widthTo(Last()), room.right), room.bottom - 2});
        CanvasText(canvas, DLG_BLACK, room, DLG_TEXT_MIDDLE,
                   ToNarrow(std::u16string_view(m_text).substr(m_first)).c_str());
        const int caret = room.left + widthTo(m_caret);
        if (box.flags & DLG_FOCUSED)
            CanvasFill(canvas, DLG_BLACK, {caret, room.top + INSET, caret + 1, room.bottom - INSET});
    }

private:
    size_t First() const { return std::min(m_caret, m_start); }
    size_t Last() const { return std::max(m_caret, m_start); }
    void MoveTo(size_t caret, bool marks = false)
    {
        m_caret = caret;
        if (!marks)
            m_start = caret;
    }

    std::u16string m_text;
    size_t m_caret = 0;
    size_t m_start = 0;           // of what is marked
    size_t m_first = 0;           // the first character that is shown
    std::vector<int> m_edges;     // where the shown ones end, as they were painted last
};

// ------------------------------------------------------------------------------------------------ the tree

// The names of the folders in a folder, hidden ones left out; with one of them alone when that is all one wants to know.
std::vector<std::u16string> FindFolders(const std::u16string& path, bool isOneEnough)
{
    std::vector<std::u16string> names;
    char16_t pattern[PATH_SIZE];
    PathJoin(pattern, path.c_str(), u"*", PATH_SIZE);
    WIN32_FIND_DATAW found;
    const HANDLE search = FindFirstFileW(pattern, &found);
    if (search == INVALID_HANDLE_VALUE)
        return names;
    do
    {
        constexpr DWORD KIND = FILE_ATTRIBUTE_DIRECTORY | FILE_ATTRIBUTE_HIDDEN;
        if ((found.dwFileAttributes & KIND) == FILE_ATTRIBUTE_DIRECTORY && found.cFileName[0] != '.')
            names.emplace_back(found.cFileName);
    } while (!(isOneEnough && !names.empty()) && FindNextFileW(search, &found));
    FindClose(search);
    return names;
}

// Drives that hold what is installed on them, and not one today and another tomorrow.
bool StaysThere(const std::u16string& root)
{
    const UINT type = GetDriveTypeW(root.c_str());
    return type == DRIVE_FIXED || type == DRIVE_RAMDISK;
}

class Tree
{
public:
    Tree()
    {
        char16_t home[PATH_SIZE];
        if (SUCCEEDED(SHGetFolderPathW(0, CSIDL_PROFILE, nullptr, 0, home)))
            Insert(0, 0, home, PathGetFileName(home));
        const DWORD letters = GetLogicalDrives();
        for (char16_t letter = 'A'; letter <= 'Z'; ++letter)
            if (const std::u16string root = {letter, u':', u'\\'}; letters >> (letter - 'A') & 1 && StaysThere(root))
                Insert(m_rows.size(), 0, root, Shown(root));
    }

    // The path of the row that is marked; empty while none is.
    std::u16string Marked() const { return m_marked < m_rows.size() ? m_rows[m_marked].path : u""; }

    // Both are true when another row is marked afterwards.
    bool OnKey(uint32_t key)
    {
        const size_t before = m_marked;
        const bool hasMark = m_marked < m_rows.size();
        switch (key)
        {
        case KEY_UP:
            m_marked = hasMark && m_marked > 0 ? m_marked - 1 : 0;
            break;
        case KEY_DOWN:
            m_marked = hasMark ? std::min(m_marked + 1, m_rows.size() - 1) : 0;
            break;
        case KEY_RIGHT:
            if (hasMark && m_rows[m_marked].isOpen)
                ++m_marked;
            else if (hasMark)
                Open(m_marked);
            break;
        case KEY_LEFT:
            if (hasMark && m_rows[m_marked].isOpen)
                Close(m_marked);
            else
                while (hasMark && m_marked > 0 && m_rows[m_marked].depth >= m_rows[before].depth &&
                       m_rows[before].depth > 0)
                    --m_marked;
            break;
        }
        ShowMarked();
        return m_marked != before;
    }

    bool OnClick(const OsRect& rect, int x, int y)
    {
        const size_t index = m_top + static_cast<size_t>(std::max(0, y - rect.top) / m_rowHeight);
        if (index >= m_rows.size())
            return false;
        if (x < SignPlace(rect, m_rows[index]) + m_rowHeight)
        {
            m_rows[index].isOpen ? Close(index) : Open(index);
            return false;
        }
        return std::exchange(m_marked, index) != index;
    }

    void Scroll(int rows)
    {
        const int last = std::max(0, static_cast<int>(m_rows.size()) - m_shownRows);
        m_top = static_cast<size_t>(std::clamp(static_cast<int>(m_top) + rows, 0, last));
    }

    void Paint(DlgCanvas& canvas, const DlgControl& box)
    {
        m_rowHeight = std::max(1, CanvasFontHeight(canvas, 0) + 2);
        m_shownRows = (RectHeight(box.rect) - 2) / m_rowHeight;
        OsRect line = RectInset(box.rect, 2);
        for (size_t i = m_top; i < std::min(m_rows.size(), m_top + static_cast<size_t>(m_shownRows)); ++i)
        {
            const Row& row = m_rows[i];
            line.bottom = line.top + m_rowHeight;
            if (i == m_marked)
                CanvasFill(canvas, box.flags & DLG_FOCUSED ? MARKED : DLG_FACE, line);
            const int sign = SignPlace(box.rect, row);
            if (row.canOpen)
                CanvasText(canvas, GREY, {sign, line.top, sign + m_rowHeight, line.bottom},
                           DLG_TEXT_CENTRE | DLG_TEXT_MIDDLE | DLG_TEXT_BOLD, row.isOpen ? "-" : "+");
            CanvasText(canvas, DLG_BLACK, {sign + m_rowHeight, line.top, line.right, line.bottom}, DLG_TEXT_MIDDLE,
                       ToNarrow(row.name).c_str());
            line.top = line.bottom;
        }
    }

private:
    struct Row
    {
        int depth;
        std::u16string path, name;
        bool canOpen;
        bool isOpen = false;     // then the rows of its folders follow
    };

    int SignPlace(const OsRect& rect, const Row& row) const { return rect.left + 2 + row.depth * m_rowHeight; }

    void Insert(size_t index, int depth, const std::u16string& path, const std::u16string& name)
    {
        m_rows.insert(m_rows.begin() + static_cast<ptrdiff_t>(index),
                      Row{depth, path, name, !FindFolders(path, true).empty()});
    }

    void Open(size_t index)
    {
        const Row parent = m_rows[index];
        size_t next = index + 1;
        for (const std::u16string& name : FindFolders(parent.path, false))
        {
            char16_t path[PATH_SIZE];
            PathJoin(path, parent.path.c_str(), name.c_str(), PATH_SIZE);
            Insert(next++, parent.depth + 1, path, name);
        }
        m_rows[index].isOpen = next > index + 1;
        m_rows[index].canOpen = m_rows[index].isOpen;
        if (m_marked < m_rows.size() && m_marked > index)
            m_marked += next - index - 1;
    }

    // A mark below moves to the folder that is closed.
    void Close(size_t index)
    {
        const auto first = m_rows.begin() + static_cast<ptrdiff_t>(index) + 1;
        const auto last =
            std::find_if(first, m_rows.end(), [&](const Row& row) { return row.depth <= m_rows[index].depth; });
        const auto count = static_cast<size_t>(last - first);
        if (m_marked > index && m_marked <= index + count)
            m_marked = index;
        else if (m_marked > index && m_marked != NONE)
            m_marked -= count;
        m_rows.erase(first, last);
        m_rows[index].isOpen = false;
        Scroll(0);
    }

    void ShowMarked()
    {
        if (m_marked >= m_rows.size())
            return;
        m_top = std::min(m_top, m_marked);
        m_top = std::max(m_top, m_marked + 1 - std::min(m_marked + 1, static_cast<size_t>(m_shownRows)));
    }

    static constexpr size_t NONE = ~size_t{0};

    std::vector<Row> m_rows;
    size_t m_marked = NONE;
    size_t m_top = 0;
    int m_rowHeight = 16;     // and this as it was painted last
    int m_shownRows = 1;
};

// ------------------------------------------------------------------------------------------------ the page

DlgControl Box(uint32_t id, const OsRect& rect)
{
    DlgControl box = DlgFill(rect, DLG_WHITE);
    box.id = id;
    box.flags = DLG_TAB_STOP;
    return box;
}

class FolderPage : public Dlg
{
public:
    explicit FolderPage(const char16_t* title, std::u16string start)
        : Dlg(title, PAGE.right, PAGE.bottom, true), m_start(std::move(start))
    {
        const OsRect field = OsWindowPlace(6, 17, 244, 14), tree = OsWindowPlace(6, 47, 244, 127);
        DlgAddControls(*this,
                       {DlgFill({0, 0, PAGE.right + 4, PAGE.bottom + 4}, DLG_FACE),
                        DlgText(0, OsWindowPlace(6, 5, 244, 10), DLG_BLACK, 0, WithoutMnemonic(LOCATION).c_str()),
                        DlgFrame(RectInset(field, -2), GREY), Box(FIELD, field),
                        DlgText(0, OsWindowPlace(6, 35, 244, 10), DLG_BLACK, 0, WithoutMnemonic(FOLDERS).c_str()),
                        DlgFrame(RectInset(tree, -2), GREY), Box(TREE, tree),
                        DlgButton(OK, OsWindowPlace(257, 4, 50, 14), DLG_FACE, InStringGet(OK_LABEL), DLG_FALLBACK),
                        DlgButton(CANCEL, OsWindowPlace(257, 22, 50, 14), DLG_FACE, InStringGet(CANCEL_LABEL))});
        m_field.SetText(Shown(m_start));
        m_field.MarkAll();
        ImmAssociateContextEx(OsWindowGetCurrent(), nullptr, IACE_DEFAULT);     // folders have names in any language
    }

    void OnCommand(uint32_t id) override
    {
        if (id == OK)
        {
            StrCopyW(chosen, m_field.Text().c_str(), PATH_SIZE);
            isChosen = InCheckFolder(OsWindowGetCurrent(), PATH_SIZE, chosen);
        }
        isDone = isChosen || id == CANCEL;
    }

    void OnInput(const OsInputRecord& input) override
    {
        const uint32_t focused = Focused();
        if (!Take(input))
        {
            Dlg::OnInput(input);
            if (Focused() != focused && Focused() == FIELD)
                m_field.MarkAll();
            return;
        }
        isDirty = true;
    }

    void OnPaint(uint8_t* pixels, int width) override
    {
        Dlg::OnPaint(pixels, width);
        DlgCanvas canvas = {pixels, width, height, this, fonts};
        m_field.Paint(canvas, *DlgFindById(*this, FIELD));
        m_tree.Paint(canvas, *DlgFindById(*this, TREE));
    }

    bool isChosen = false;
    char16_t chosen[PATH_SIZE] = u"";

private:
    uint32_t Focused()
    {
        const DlgControl* control = DlgFindByFlags(*this, DLG_FOCUSED, DLG_FOCUSED);
        return control ? control->id : 0;
    }

    void Focus(DlgControl& control)
    {
        for (DlgControl& each : controls)
            each.flags &= ~DLG_FOCUSED;
        control.flags |= DLG_FOCUSED;
        DlgMoveFocus(*this, DlgMove::NONE);
    }

    // Whoever picks a folder wants the game to have one of its own there.
    void FollowMark()
    {
        char16_t path[PATH_SIZE];
        PathJoin(path, m_tree.Marked().c_str(), InGetDisplayName(), PATH_SIZE);
        m_field.SetText(Shown(m_tree.Marked().empty() ? m_start : path));
    }

    // False when it is for the dialog itself.
    bool Take(const OsInputRecord& input)
    {
        switch (input.kind)
        {
        case OsInputKind::CHARACTER:
            if (Focused() == FIELD)
                m_field.Type(std::u16string(1, static_cast<char16_t>(input.first)));
            return true;
        case OsInputKind::KEY_DOWN:
            return OnKey(input.first);
        case OsInputKind::MOUSE_DOWN:
            return OnClick(input);
        case OsInputKind::MOUSE_MOVE:
            if (m_isMarking)
                m_field.OnMouse(input.x, true);
            return m_isMarking;
        case OsInputKind::MOUSE_UP:
        case OsInputKind::CAPTURE_LOST:
            return std::exchange(m_isMarking, false);
        case OsInputKind::MOUSE_WHEEL:
            m_tree.Scroll(static_cast<int32_t>(input.first) > 0 ? -WHEEL_ROWS : WHEEL_ROWS);
            return true;
        default:
            return false;
        }
    }

    bool OnKey(uint32_t key)
    {
        if (key == KEY_ESCAPE)
        {
            isDone = true;
            return true;
        }
        if (Focused() == FIELD && OsInputIsCommand(KEY_CTRL) && OnCommandKey(key))
            return true;
        if (Focused() == FIELD)
            return m_field.OnKey(key, OsInputIsShiftDown(KEY_SHIFT));
        if (Focused() != TREE || (key != KEY_UP && key != KEY_DOWN && key != KEY_LEFT && key != KEY_RIGHT))
            return false;
        if (m_tree.OnKey(key))
            FollowMark();
        return true;
    }

    bool OnCommandKey(uint32_t key)     // with Ctrl, in the field
    {
        switch (key)
        {
        case 'A':
            m_field.MarkAll();
            return true;
        case 'C':
        case 'X':
            if (const std::u16string marked = m_field.Marked();
                !marked.empty() && OsClipboardSetText(marked.c_str()) && key == 'X')
                m_field.Type({});
            return true;
        case 'V':
        {
            Array<char16_t> text;
            if (OsClipboardGetText(PATH_SIZE, &text))
                m_field.Type(text.Data());
            return true;
        }
        default:
            return false;
        }
    }

    bool OnClick(const OsInputRecord& input)
    {
        DlgControl* control = DlgControlAt(*this, input.x, input.y);
        if (!control || (control->id != FIELD && control->id != TREE))
            return false;
        Focus(*control);
        m_isMarking = control->id == FIELD;
        if (m_isMarking)
            m_field.OnMouse(input.x, OsInputIsShiftDown(KEY_SHIFT));
        else if (m_tree.OnClick(control->rect, input.x, input.y))
            FollowMark();
        return true;
    }

    static constexpr int WHEEL_ROWS = 3;

    const std::u16string m_start;
    Field m_field;
    bool m_isMarking = false;     // by the mouse
    Tree m_tree;
};
}

bool InBrowseFolder(uint32_t size, char16_t* path)
{
    if (!ED_CHECK(size > 0 && path) || DlgPrintUnattended(InStringGet(TITLE)))
        return false;
    char16_t title[PATH_SIZE];
    FolderPage page(InStringGetW(TITLE, PATH_SIZE, title), path);
    if (!DlgRun(page) || !page.isChosen)
        return false;
    StrCopyW(path, page.chosen, size);
    return true;
}
