// Build templates are small files below the user's folder. Each holds just its code, so players can pass them on.
#include "Client/Account/AcctCliInt.h"

#include "Base/rtl/BitIo.h"
#include "Base/rtl/OwnFile.h"
#include "Base/rtl/Path.h"
#include "Base/rtl/Str.h"
#include "Platform/Install/InInstall.h"
#include "Platform/Os/OsAnsi.h"
#include "Platform/Os/OsPath.h"

namespace
{
constexpr const char16_t* FOLDERS[] = {u"Templates\\Skills", u"Templates\\Equipment"};
constexpr const char16_t* EXTENSION = u".txt";
constexpr size_t CODE_MOST = 4096;     // characters of a file that are read

AcctTemplates& Store()
{
    return s_account->templates;
}

bool IsKind(AcctTemplateKind kind)
{
    return ED_CHECK(kind == AcctTemplateKind::SKILLS || kind == AcctTemplateKind::EQUIPMENT);
}

// --- Names and paths ---

constexpr char16_t BLANK = u' ', SEPARATOR = u'\\';

bool IsForbidden(char16_t c)
{
    constexpr std::u16string_view FORBIDDEN = u"*:/<>|\"?";
    return c < BLANK || FORBIDDEN.find(c) != std::u16string_view::npos;
}

// What may be a path within the folder, and never one that leaves it.
std::u16string CleanName(std::u16string_view text)
{
    std::u16string name;
    for (const char16_t c : text)
    {
        const bool isAtStart = name.empty() || name.back() == SEPARATOR;
        if (!IsForbidden(c) && c != u'.' && !(isAtStart && (c == BLANK || c == SEPARATOR)) &&
            name.size() < PATH_SIZE - 1)
            name += c;
    }
    while (!name.empty() && (name.back() <= BLANK || name.back() == SEPARATOR))
        name.pop_back();
    return name;
}

// Empty when it is too long.
std::u16string BuildPath(AcctTemplateKind kind, const std::u16string& name)
{
    const std::u16string path = AcctCliTemplateGetFolderPath(kind) + u'\\' + name + EXTENSION;
    return path.size() < PATH_SIZE ? path : std::u16string();
}

// Some systems measure the name of each file and folder in bytes. A letter that many players type may take three.
bool FitsEverywhere(std::u16string path)
{
    constexpr size_t MOST_BYTES = 255;
    size_t bytes = 0;
    return std::ranges::none_of(path += EXTENSION,
                                [&](char16_t c)
                                {
                                    bytes = c == SEPARATOR ? 0 : bytes + (c < 0x80 ? 1 : c < 0x800 ? 2 : 3);
                                    return bytes > MOST_BYTES;
                                });
}

// The names of all that the folder and those below it hold. Players also get files whose names nobody could type here.
std::vector<std::u16string> ListNames(AcctTemplateKind kind, const char16_t* pattern, uint32_t what)
{
    const std::u16string folder = AcctCliTemplateGetFolderPath(kind) + u'\\';
    Array<PathFoundFile> found;
    PathFindFiles(found, (folder + pattern).c_str(), what | PATH_FIND_BELOW);
    std::vector<std::u16string> names;
    for (PathFoundFile& file : found)
    {
        if (!(file.kind & what) || StrLenW(file.path) <= folder.size())
            continue;
        if (what == PATH_FIND_FILES)
            PathRemoveExt(file.path, file.path, PATH_SIZE);
        if (std::u16string name = file.path + folder.size(); !name.empty() && std::ranges::none_of(name, IsForbidden))
            names.push_back(std::move(name));
    }
    return names;
}

// --- The store ---

template <typename Table>
auto* FindByName(const Table& table, AcctTemplateKind kind, const std::u16string& name)
{
    return table.Find([&](const AcctFolder& entry)
                      { return entry.kind == kind && StrCompareIW(entry.name.c_str(), name.c_str()) == 0; });
}

template <typename Entry, typename Table>
Entry* Add(Table& table, AcctTemplateKind kind, const std::u16string& name)
{
    if (auto* known = FindByName(table, kind, name))
        return known;
    Entry entry;
    entry.kind = kind;
    entry.name = name;
    return table.Add(std::move(entry));
}

// What is typed names a template that is there, or a new one.
std::u16string FindName(AcctTemplateKind kind, const char16_t* text)
{
    const AcctTemplate* known = FindByName(Store().templates, kind, text);
    return known ? known->name : CleanName(text);
}

// Answers the name as it is in the folders that are there already.
std::u16string AddFolders(AcctTemplateKind kind, std::u16string name)
{
    for (size_t end = 0; (end = name.find(SEPARATOR, end)) != name.npos; ++end)
        if (const AcctFolder* folder = Add<AcctFolder>(Store().folders, kind, name.substr(0, end)))
            name.replace(0, end, folder->name);
    return name;
}

// The next one that lies right in the folder, whose path ends with its separator.
template <typename Table>
uint32_t Next(const Table& table, AcctTemplateKind kind, std::u16string_view folder, uint32_t after)
{
    uint32_t cursor = after ? after + 1 : 0;
    while (const AcctFolder* entry = table.Next(cursor))
        if (entry->kind == kind && entry->name.starts_with(folder) &&
            entry->name.find(u'\\', folder.size()) == std::u16string::npos)
            return entry->slot;
    return 0;
}

void Forget(uint32_t id)
{
    Store().templates.Remove(id);
    GamePost(TemplateRemoved{id});
}

// --- Contents ---

// Whatever is larger is none, and reading it would keep the game waiting. Players get such files from others, too. Some systems
// know names that differ only in their case.
bool HasSizeOfCode(const std::u16string& path)
{
    constexpr uint64_t MOST_BYTES = 1 << 20;
    Array<PathFoundFile> found;
    if (!path.empty())
        PathFindFiles(found, path.c_str(), PATH_FIND_FILES);
    return !found.IsEmpty() &&
           std::ranges::all_of(found, [](const PathFoundFile& file) { return file.size <= MOST_BYTES; });
}

std::u16string ReadCode(const AcctTemplate& entry, bool& isRead)
{
    const std::u16string path = BuildPath(entry.kind, entry.name);
    const FileContent content = HasSizeOfCode(path) ? FileReadOwn(path.c_str()) : FileContent();
    isRead = static_cast<bool>(content);
    const std::span<const uint8_t> bytes = content.Bytes().first(std::min(content.Bytes().size(), CODE_MOST));
    return {bytes.begin(), bytes.end()};
}

template <typename Body, typename Decode>
AcctTemplateResult Get(uint32_t id, AcctTemplateKind kind, std::optional<Body> AcctTemplate::*member, Decode decode,
                       Body& body)
{
    AcctTemplate* entry = Store().templates.Get(id);
    if (!entry || !ED_CHECK(entry->kind == kind))
        return AcctTemplateResult::FILE_ERROR;
    std::optional<Body>& known = entry->*member;
    if (!known)
    {
        bool isRead = false;
        const std::u16string code = ReadCode(*entry, isRead);
        if (!isRead)
            return AcctTemplateResult::FILE_ERROR;
        if (Body read; decode(code.c_str(), read))
            known = read;
    }
    if (!known)
        return AcctTemplateResult::INVALID;
    body = *known;
    return AcctTemplateResult::DONE;
}

// On a full disk, the template that was there stays, and a new one leaves nothing.
bool WriteCode(const std::u16string& path, const Array<char16_t>& code)
{
    if (path.empty() || PathCreateDirectory(path.c_str(), PATH_FOLDER_CHAIN | PATH_FOLDER_OF_FILE))
        return false;
    const std::string letters(code.begin(), code.end() - 1);
    const bool isNew = !PathIsFile(path.c_str());
    Owned<HFile> file(FileOpenOwn(path.c_str(), FILE_ACCESS_WRITE | FILE_ACCESS_SAFE));
    const bool isWritten = file && FileWrite(file.get(), letters.data(), letters.size());
    file.reset();
    if (isNew && !isWritten)
        PathDeleteFile(path.c_str());
    return isWritten;
}

template <typename Body>
AcctTemplateResult Save(AcctTemplateKind kind, const char16_t* text, std::optional<Body> AcctTemplate::*member,
                        void (*encode)(const Body&, Array<char16_t>&), const Body& body)
{
    std::u16string name = FindName(kind, text);
    if (name.empty() || !FitsEverywhere(name))
        return AcctTemplateResult::NO_NAME;
    Array<char16_t> code;
    encode(body, code);
    if (code.Count() <= 1 || !WriteCode(BuildPath(kind, name), code))
        return AcctTemplateResult::FILE_ERROR;

    name = AddFolders(kind, name);
    const bool isNew = !FindByName(Store().templates, kind, name);
    AcctTemplate* entry = Add<AcctTemplate>(Store().templates, kind, name);
    if (!entry)
        return AcctTemplateResult::DONE;     // the file is there, but there are too many to list
    entry->*member = body;
    if (isNew)
        GamePost(TemplateCreated{entry->slot});
    else
        GamePost(TemplateSaved{entry->slot});
    return AcctTemplateResult::DONE;
}
}

void AcctCliTemplateLoad(AcctTemplateKind kind)
{
    if (!IsKind(kind))
        return;
    for (const std::u16string& name : ListNames(kind, u"*", PATH_FIND_FOLDERS))
        Add<AcctFolder>(Store().folders, kind, name);
    for (const std::u16string& name : ListNames(kind, u"*.txt", PATH_FIND_FILES))
        Add<AcctTemplate>(Store().templates, kind, name);
    Store().isLoaded[static_cast<size_t>(kind)] = true;
    GamePost(TemplatesRead{static_cast<uint32_t>(kind)});
}

void AcctCliTemplateUnload(AcctTemplateKind kind)
{
    if (!IsKind(kind))
        return;
    uint32_t cursor = 0;
    while (const AcctFolder* folder = Store().folders.Next(cursor))
        if (folder->kind == kind)
            Store().folders.Remove(folder->slot);
    cursor = 0;
    while (const AcctTemplate* entry = Store().templates.Next(cursor))
        if (entry->kind == kind)
            Forget(entry->slot);
    Store().isLoaded[static_cast<size_t>(kind)] = false;
}

bool AcctCliTemplateIsLoaded(AcctTemplateKind kind)
{
    return IsKind(kind) && Store().isLoaded[static_cast<size_t>(kind)];
}

uint32_t AcctCliTemplateNext(AcctTemplateKind kind, const char16_t* folder, uint32_t after)
{
    return Next(Store().templates, kind, folder, after);
}

uint32_t AcctCliTemplateNextFolder(AcctTemplateKind kind, const char16_t* folder, uint32_t after)
{
    return Next(Store().folders, kind, folder, after);
}

uint32_t AcctCliTemplateFind(AcctTemplateKind kind, const char16_t* name)
{
    const AcctTemplate* entry = FindByName(Store().templates, kind, FindName(kind, name));
    return entry ? entry->slot : 0;
}

const char16_t* AcctCliTemplateGetName(uint32_t id)
{
    const AcctTemplate* entry = Store().templates.Get(id);
    return entry ? entry->name.c_str() + entry->name.rfind(u'\\') + 1 : u"";
}

const char16_t* AcctCliTemplateGetFolderName(uint32_t id)
{
    const AcctFolder* folder = Store().folders.Get(id);
    return folder ? folder->name.c_str() : u"";
}

AcctTemplateKind AcctCliTemplateGetKind(uint32_t id)
{
    const AcctTemplate* entry = Store().templates.Get(id);
    return entry ? entry->kind : AcctTemplateKind::NONE;
}

std::u16string AcctCliTemplateGetFolderPath(AcctTemplateKind kind)
{
    char16_t path[PATH_SIZE] = u"";
    InGetUserDir(path, PATH_SIZE);
    if (IsKind(kind))
        PathJoin(path, path, FOLDERS[static_cast<size_t>(kind)], PATH_SIZE);
    return path;
}

// A player's own file keeps what still holds of it.
AcctTemplateResult AcctCliTemplateGetSkill(uint32_t id, AcctSkillTemplate& build)
{
    return Get(
        id, AcctTemplateKind::SKILLS, &AcctTemplate::skills,
        [](const char16_t* code, AcctSkillTemplate& read)
        { return AcctTemplateSkillFromCode(code, read, AcctInvalidSkills::EMPTIED); },
        build);
}

AcctTemplateResult AcctCliTemplateGetEquipment(uint32_t id, AcctEquipTemplate& equipment)
{
    return Get(id, AcctTemplateKind::EQUIPMENT, &AcctTemplate::equipment, AcctTemplateEquipFromCode, equipment);
}

AcctTemplateResult AcctCliTemplateSaveSkill(const char16_t* name, const AcctSkillTemplate& build)
{
    return Save(AcctTemplateKind::SKILLS, name, &AcctTemplate::skills, AcctTemplateSkillToCode, build);
}

AcctTemplateResult AcctCliTemplateSaveEquipment(const char16_t* name, const AcctEquipTemplate& equipment)
{
    return Save(AcctTemplateKind::EQUIPMENT, name, &AcctTemplate::equipment, AcctTemplateEquipToCode, equipment);
}

// The file is moved, whatever it contains, and never takes another one's place.
AcctTemplateResult AcctCliTemplateRename(uint32_t id, const char16_t* text)
{
    AcctTemplate* entry = Store().templates.Get(id);
    std::u16string name = CleanName(text);
    if (name.empty() || !FitsEverywhere(name))
        return AcctTemplateResult::NO_NAME;
    const AcctTemplate* known = entry ? FindByName(Store().templates, entry->kind, name) : nullptr;
    const bool isFree = entry && (!known || known == entry);     // only capitals may change, too
    const std::u16string to = isFree ? BuildPath(entry->kind, name) : std::u16string();
    if (to.empty() || PathCreateDirectory(to.c_str(), PATH_FOLDER_CHAIN | PATH_FOLDER_OF_FILE) ||
        !OsAnsiMoveFile(BuildPath(entry->kind, entry->name).c_str(), to.c_str()))
        return AcctTemplateResult::FILE_ERROR;

    name = AddFolders(entry->kind, name);
    if (known)
    {
        entry->name = name;
        GamePost(TemplateSaved{id});
        return AcctTemplateResult::DONE;
    }
    if (AcctTemplate* renamed = Add<AcctTemplate>(Store().templates, entry->kind, name))
    {
        renamed->skills = entry->skills;
        renamed->equipment = entry->equipment;
        GamePost(TemplateCreated{renamed->slot});
    }
    Forget(id);
    return AcctTemplateResult::DONE;
}

AcctTemplateResult AcctCliTemplateDelete(uint32_t id)
{
    const AcctTemplate* entry = Store().templates.Get(id);
    if (!entry || !FileDelete(BuildPath(entry->kind, entry->name).c_str()))
        return AcctTemplateResult::FILE_ERROR;
    Forget(id);
    return AcctTemplateResult::DONE;
}

AcctTemplateKind AcctCliTemplateClassifyCode(const char16_t* code)
{
    Array<uint8_t> bits;
    Base64TextToBits(code, bits);
    BitReader in(bits);
    AcctSkillTemplate build;
    AcctEquipTemplate equipment;
    return AcctTemplateDecodeAny(in, build, equipment);
}
