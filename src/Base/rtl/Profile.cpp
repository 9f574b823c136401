#include "Base/rtl/Profile.h"

#include "Base/rtl/Char.h"
#include "Base/rtl/File.h"
#include "Base/rtl/Hash.h"
#include "Base/rtl/Log.h"

#include <memory>
#include <string>

namespace
{
constexpr char16_t TEXT_MARK = 0xFEFF;
constexpr std::u16string_view LINE_END = u"\r\n";

// Servers send some texts. The longest of ours has 25,000 characters.
constexpr uint32_t MOST_ENTRIES = 32768;     // sections, keys and values
constexpr size_t LONGEST_TEXT = 1 << 18;
constexpr size_t LONGEST_NAME = 1024;     // the rest is left out: each key looks for its section

bool IsLineEnd(char16_t character)
{
    return character == u'\r' || character == u'\n';
}

bool IsSpace(char16_t character)
{
    return character == u' ' || character == u'\t' || IsLineEnd(character);
}

// A semicolon begins a comment only behind space.
bool IsCommentStart(char16_t before, char16_t character)
{
    return character == u';' && (before == TEXT_MARK || IsSpace(before));
}
}

struct ProfileKey
{
    std::u16string name;
    Array<std::unique_ptr<std::u16string>> values;     // null for an index that was never set
    HashLink link;

    const char16_t* Name() const { return name.c_str(); }
    const char16_t* Set(std::u16string value, uint32_t index)
    {
        if (index >= values.Count())
            values.Resize(index + size_t{1});
        values[index] = std::make_unique<std::u16string>(std::move(value));
        return values[index]->c_str();
    }
};

struct ProfileSection
{
    ~ProfileSection()
    {
        for (ProfileKey& key : keys)
            delete &key;
    }

    std::u16string name;
    Hash<ProfileKey, &ProfileKey::link, &ProfileKey::Name, HashByTextIW> keys;
    HashLink link;

    const char16_t* Name() const { return name.c_str(); }
};

namespace
{
template <typename Table>
auto& FindOrAdd(Table& table, const char16_t* name)
{
    auto* record = table.Find(name);
    if (!record)
    {
        record = new std::remove_pointer_t<decltype(record)>;
        record->name = name;
        table.Insert(*record);
    }
    return *record;
}
}

class Profile : public HandleObject
{
public:
    using Sections = Hash<ProfileSection, &ProfileSection::link, &ProfileSection::Name, HashByTextIW>;

    const Sections& All() const { return m_sections; }
    ProfileSection* Find(const char16_t* section) const { return m_sections.Find(section); }

    ProfileSection& Add(const char16_t* section) { return FindOrAdd(m_sections, section); }
    ProfileKey& Add(const char16_t* section, const char16_t* key) { return FindOrAdd(Add(section).keys, key); }

    void AddFile(HFile file) { m_pending.Add(file); }
    void LoadPending();
    bool Parse(std::u16string_view text);

private:
    ~Profile() override;
    void Clear();

    Sections m_sections;
    Array<HFile> m_pending;     // opened, so that their reads run meanwhile
};

namespace
{
// Goes through a profile's text once, entry after entry.
class Parser
{
public:
    Parser(Profile& profile, std::u16string_view text) : m_profile(profile), m_text(text) {}

    // False when there is too much.
    bool Run()
    {
        for (m_next = 1; m_next < m_text.size();)
        {
            if (m_entries > MOST_ENTRIES)
                return false;
            if (IsAtComment())
                SkipLine();
            else if (IsSpace(m_text[m_next]))
                ++m_next;
            else if (m_text[m_next] == u'[')
                ReadHeader();
            else
                ReadKey();
        }
        return m_entries <= MOST_ENTRIES;
    }

private:
    bool IsAtComment() const { return IsCommentStart(m_text[m_next - 1], m_text[m_next]); }
    bool IsAtEntryEnd() const { return m_next == m_text.size() || IsLineEnd(m_text[m_next]) || IsAtComment(); }

    std::u16string NameFrom(size_t start, size_t end) const
    {
        return std::u16string(m_text.substr(start, std::min(end - start, LONGEST_NAME)));
    }

    void SkipLine()
    {
        while (m_next < m_text.size() && !IsLineEnd(m_text[m_next]))
            ++m_next;
    }

    // What follows the bracket on the same line is an entry of its own.
    void ReadHeader()
    {
        const size_t start = ++m_next;
        while (m_next < m_text.size() && m_text[m_next] != u']' && !IsLineEnd(m_text[m_next]))
            ++m_next;
        m_section = NameFrom(start, m_next);
        ++m_entries;
        m_profile.Add(m_section.c_str());
        if (m_next < m_text.size())
            ++m_next;
    }

    void ReadKey()
    {
        const size_t start = m_next;
        while (!IsAtEntryEnd() && m_text[m_next] != u'=')
            ++m_next;
        size_t end = m_next;
        while (end > start && IsSpace(m_text[end - 1]))
            --end;
        const std::u16string name = NameFrom(start, end);
        ProfileKey& key = m_profile.Add(m_section.c_str(), name.c_str());
        ++m_entries;
        if (m_next == m_text.size() || m_text[m_next] != u'=')
            return;
        ++m_next;
        for (uint32_t index = 0; ReadValue(key, index) && m_entries <= MOST_ENTRIES; ++index)
        {
            ++m_next;     // the comma
            ++m_entries;
        }
    }

    // True when a comma ended the value, and so another one follows.
    bool ReadValue(ProfileKey& key, uint32_t index)
    {
        std::u16string value;
        size_t wanted = 0;     // without the space at the end
        bool isQuoted = false;
        for (; isQuoted ? m_next < m_text.size() : !IsAtEntryEnd(); ++m_next)
        {
            const char16_t character = m_text[m_next];
            if (character == u'"')
                isQuoted = !isQuoted;
            else if (!isQuoted && character == u',')
                break;
            else if (isQuoted ? character != u'\r' : !value.empty() || !IsSpace(character))
            {
                value += character;
                if (isQuoted || !IsSpace(character))
                    wanted = value.size();
            }
        }
        value.resize(wanted);
        const bool isMoreToCome = m_next < m_text.size() && m_text[m_next] == u',';
        if (isMoreToCome || !value.empty())
            key.Set(std::move(value), index);
        return isMoreToCome;
    }

    Profile& m_profile;
    std::u16string_view m_text;
    size_t m_next = 0;
    uint32_t m_entries = 0;
    std::u16string m_section;
};

// A value as the parser gives it back. A double quote would open or close a quotation, so it is left out.
void WriteValue(std::u16string& text, std::u16string value)
{
    std::erase(value, u'"');
    bool needsQuotes = !value.empty() && (IsSpace(value.front()) || IsSpace(value.back()));
    char16_t before = 0;
    for (const char16_t character : value)
    {
        needsQuotes |= character == u',' || IsLineEnd(character) || IsCommentStart(before, character);
        before = character;
    }
    if (needsQuotes)
        value = u'"' + value + u'"';
    text += value;
}

std::u16string WriteProfile(const Profile::Sections& sections)
{
    std::u16string text(1, TEXT_MARK);
    for (const ProfileSection& section : sections)
    {
        text.append(u"[").append(section.name).append(u"]").append(LINE_END);
        for (const ProfileKey& key : section.keys)
        {
            text.append(key.name).append(u"=");
            for (size_t i = 0; i < key.values.Count(); ++i)
            {
                if (i > 0)
                    text += u',';
                if (key.values[i])
                    WriteValue(text, *key.values[i]);
            }
            text.append(LINE_END);
        }
        text.append(LINE_END);
    }
    return text;
}
}

Profile::~Profile()
{
    for (const HFile file : m_pending)
        HandleClose(file);
    Clear();
}

void Profile::Clear()
{
    for (ProfileSection& section : m_sections)
        delete &section;
}

void Profile::LoadPending()
{
    if (m_pending.IsEmpty())
        return;
    for (const HFile file : std::exchange(m_pending, {}))
        Parse(FileContent(Owned<HFile>(file)).Text());
}

bool Profile::Parse(std::u16string_view text)
{
    if (text.empty() || text[0] != TEXT_MARK)
    {
        LogPrint(LOG_FAILURE, "Profile: Invalid unicode file");
        return false;
    }
    if (text.size() <= LONGEST_TEXT && Parser(*this, text).Run())
        return true;
    LogPrint(LOG_FAILURE, "Profile: The text is too long, or has more than %u entries", MOST_ENTRIES);
    Clear();
    return false;
}

namespace
{
// The object behind a handle, with all its files read; null after a failed check.
Profile* ProfileOf(HProfile handle)
{
    Profile* const profile = HandleGetObject(handle);
    if (ED_CHECK(profile))
        profile->LoadPending();
    return profile;
}

// Null when the value is missing or empty.
const char16_t* FindValue(HProfile handle, const char16_t* section, const char16_t* key, uint32_t index)
{
    const Profile* const profile = ProfileOf(handle);
    if (!profile || !ED_CHECK(section && key))
        return nullptr;
    const ProfileSection* const foundSection = profile->Find(section);
    const ProfileKey* const found = foundSection ? foundSection->keys.Find(key) : nullptr;
    if (!found || index >= found->values.Count())
        return nullptr;
    const auto& value = found->values[index];
    return value && !value->empty() ? value->c_str() : nullptr;
}

// read(text, end) answers the number and where it ends, like the functions of Str.h.
template <typename Number, typename Read>
Number ReadNumber(HProfile profile, const char16_t* section, const char16_t* key, Number fallback, uint32_t index,
                  const char16_t* kind, Read&& read)
{
    const char16_t* const text = FindValue(profile, section, key, index);
    if (!text)
        return fallback;
    const char16_t* end = text;
    const auto number = static_cast<Number>(read(text, &end));
    if (end == text)
    {
        LogPrintW(LOG_FAILURE, u"The profile string [%s]:%s:'%s' is not a valid %s.", section, key, text, kind);
        return fallback;
    }
    while (CharIsWhite(*end))
        ++end;
    if (*end)
        LogPrintW(LOG_INFO, u"The profile string [%s]:%s:'%s' contains trailing non-whitespace characters.", section,
                  key, text);
    return number;
}
}

HProfile ProfileCreate()
{
    return HandleCreate(new Profile, "HProfile");
}

bool ProfileLoad(HProfile profile, const char16_t* name)
{
    Profile* const object = HandleGetObject(profile);
    if (!ED_CHECK(object && name))
        return false;
    const HFile file = FileOpen(name, FILE_ACCESS_READ);
    if (file)
        object->AddFile(file);
    return file;
}

bool ProfileParse(HProfile profile, std::u16string_view text)
{
    Profile* const object = ProfileOf(profile);
    return object && object->Parse(text);
}

bool ProfileSave(HProfile profile, const char16_t* name)
{
    const Profile* const object = ProfileOf(profile);
    if (!object || !ED_CHECK(name))
        return false;
    const HFile file = FileOpen(name, FILE_ACCESS_WRITE);
    if (!file)
        return false;
    const std::u16string text = WriteProfile(object->All());
    const bool isWritten = FileWrite(file, text.data(), text.size() * sizeof(char16_t));
    HandleClose(file);
    return isWritten;
}

// An enumerator holds the profile, and with it the names that it has answered.
class ProfileSectionEnum : public HandleObject
{
public:
    explicit ProfileSectionEnum(Profile& profile) : m_profile(profile), m_next(profile.All().First())
    {
        profile.AddRef();
    }

    const char16_t* Next()
    {
        const ProfileSection* const section = m_next;
        if (section)
            m_next = m_profile.All().Next(*section);
        return section ? section->Name() : nullptr;
    }

private:
    ~ProfileSectionEnum() override { m_profile.Release(); }

    Profile& m_profile;
    const ProfileSection* m_next;
};

class ProfileKeyEnum : public HandleObject
{
public:
    ProfileKeyEnum(Profile& profile, const ProfileSection* section)
        : m_profile(profile), m_section(section), m_next(section ? section->keys.First() : nullptr)
    {
        profile.AddRef();
    }

    const char16_t* Next()
    {
        const ProfileKey* const key = m_next;
        if (key)
            m_next = m_section->keys.Next(*key);
        return key ? key->Name() : nullptr;
    }

private:
    ~ProfileKeyEnum() override { m_profile.Release(); }

    Profile& m_profile;
    const ProfileSection* m_section;
    const ProfileKey* m_next;
};

HProfSectionEnum ProfileSectionEnumCreate(HProfile profile)
{
    Profile* const object = ProfileOf(profile);
    return object ? HandleCreate(new ProfileSectionEnum(*object), "HProfSectionEnum") : nullptr;
}

const char16_t* ProfileSectionEnumNext(HProfSectionEnum enumerator)
{
    ProfileSectionEnum* const object = HandleGetObject(enumerator);
    return ED_CHECK(object) ? object->Next() : nullptr;
}

HProfKeyEnum ProfileKeyEnumCreate(HProfile profile, const char16_t* section)
{
    Profile* const object = ProfileOf(profile);
    if (!object || !ED_CHECK(section))
        return nullptr;
    return HandleCreate(new ProfileKeyEnum(*object, object->Find(section)), "HProfKeyEnum");
}

const char16_t* ProfileKeyEnumNext(HProfKeyEnum enumerator)
{
    ProfileKeyEnum* const object = HandleGetObject(enumerator);
    return ED_CHECK(object) ? object->Next() : nullptr;
}

const char16_t* ProfileGetString(HProfile profile, const char16_t* section, const char16_t* key,
                                 const char16_t* fallback, uint32_t index)
{
    const char16_t* const text = FindValue(profile, section, key, index);
    return text ? text : fallback;
}

int32_t ProfileGetInt(HProfile profile, const char16_t* section, const char16_t* key, int32_t fallback, uint32_t index)
{
    return ReadNumber(profile, section, key, fallback, index, u"integer",
                      [](const char16_t* text, const char16_t** end) { return StrToIntW(text, end); });
}

uint32_t ProfileGetUnsigned(HProfile profile, const char16_t* section, const char16_t* key, uint32_t fallback,
                            uint32_t index)
{
    return ReadNumber(profile, section, key, fallback, index, u"unsigned integer",
                      [](const char16_t* text, const char16_t** end) { return StrToUintW(text, end); });
}

float ProfileGetFloat(HProfile profile, const char16_t* section, const char16_t* key, float fallback, uint32_t index)
{
    return ReadNumber(profile, section, key, fallback, index, u"float",
                      [](const char16_t* text, const char16_t** end) { return StrToFloatW(text, end); });
}

const char16_t* ProfileSetString(HProfile profile, const char16_t* section, const char16_t* key, const char16_t* value,
                                 uint32_t index)
{
    Profile* const object = ProfileOf(profile);
    return object && ED_CHECK(section && key && value) ? object->Add(section, key).Set(value, index) : nullptr;
}

void ProfileSetUnsigned(HProfile profile, const char16_t* section, const char16_t* key, uint32_t value, uint32_t index)
{
    char16_t text[16];
    StrPrintfW(text, std::size(text), u"%u", value);
    ProfileSetString(profile, section, key, text, index);
}
