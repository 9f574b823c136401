#include "Base/rtl/Cmd.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Array.h"
#include "Base/rtl/OwnFile.h"
#include "Base/rtl/Str.h"
#include "Platform/Os/OsCmd.h"

#include <algorithm>
#include <bit>
#include <memory>
#include <string>

namespace
{
constexpr uint32_t ACCESS_KEY = HandleKey("cmd");

constexpr char16_t WORD_DELIMITERS[] = u" \"\t\r\n\x1A";
constexpr char16_t PIECE_DELIMITERS[] = u" \"\t\r\n\x1A-/=:+";
constexpr char16_t UTF16_MARK = 0xFEFF;

// A response file may name others, but one that names itself must come to an end.
constexpr int MOST_NESTED_FILES = 16;

struct Entry
{
    CmdOption option;
    size_t nameLength = 0;
    uint32_t word = 0;     // a switch, a number or a float's bits
    std::u16string text{};
    bool given = false;

    uint32_t Type() const { return option.kind & CMD_TYPE_MASK; }
    bool IsNamed() const { return (option.kind & CMD_POSITION_MASK) == 0; }
    bool IsRequired() const { return (option.kind & CMD_POSITION_MASK) == CMD_REQUIRED; }
    bool IsOnByDefault() const { return option.kind & CMD_DEFAULT_ON; }

    bool HasSame(const char16_t* a, const char16_t* b, size_t count) const
    {
        const auto compare = option.kind & CMD_CASE_SENSITIVE ? StrCompareW : StrCompareIW;
        return compare(a, b, count) == 0;
    }
};

bool IsIn(const char16_t* set, char16_t c)
{
    return c && StrFindCharW(set, c);
}

// The text of a response file; false when it can't be opened.
bool ReadResponseFile(const char16_t* path, std::u16string& text)
{
    FileContent content = FileReadOwn(path);
    text = content.Text();
    if (text.starts_with(UTF16_MARK))
        text.erase(0, 1);
    return static_cast<bool>(content);
}
}

struct CmdParser : HandleObject
{
    explicit CmdParser(std::span<const CmdOption> options);
    ~CmdParser() override;

    Entry* Find(uint32_t index);

    std::unique_ptr<Entry[]> entries;
    size_t count;
    Array<Entry*> positional;     // the required ones first
    size_t required = 0;
};

CmdParser::CmdParser(std::span<const CmdOption> options) : entries(new Entry[options.size()]), count(options.size())
{
    for (size_t i = 0; i < count; ++i)
    {
        Entry& entry = entries[i];
        entry.option = options[i];
        if (entry.IsNamed() && ED_CHECK(options[i].name))
            entry.nameLength = StrLenW(options[i].name);
        else
            ED_CHECK(entry.IsNamed() || !options[i].name);
        entry.word = entry.Type() == CMD_SWITCH && entry.IsOnByDefault();
    }
    for (const bool isRequired : {true, false})
    {
        for (size_t i = 0; i < count; ++i)
            if (!entries[i].IsNamed() && entries[i].IsRequired() == isRequired)
                positional.Append(&entries[i]);
        if (isRequired)
            required = positional.Count();
    }
}

CmdParser::~CmdParser()
{
    // A value may be a password.
    for (size_t i = 0; i < count; ++i)
        MemWipe(entries[i].text.data(), entries[i].text.size() * sizeof(char16_t));
}

Entry* CmdParser::Find(uint32_t index)
{
    Entry* end = entries.get() + count;
    Entry* entry = std::find_if(entries.get(), end, [index](const Entry& e) { return e.option.index == index; });
    return ED_CHECK(entry != end) ? entry : nullptr;
}

namespace
{
// One reading of a command line with all that it names.
class Parse
{
public:
    Parse(CmdParser& parser, CmdErrorProc onError, CmdUnknownProc onUnknown, void* user)
        : m_parser(parser), m_onError(onError), m_onUnknown(onUnknown), m_user(user)
    {
    }

    bool Run(const char16_t* commandLine)
    {
        if (Text(commandLine) && m_taken < m_parser.required)
            Report(CmdError::TOO_FEW_ARGUMENTS, u"", u"");
        return !m_anyError;
    }

private:
    // These answer false when the reading ends.
    bool Text(const char16_t* text);
    bool Word(const char16_t* word);
    bool Options(const char16_t* word);
    bool Piece(const char16_t*& at, const char16_t* pieceEnd);
    bool File(const char16_t* path);
    bool Bare(const char16_t* word);
    bool Fail(CmdError error, const char16_t* text);

    Entry* MatchName(const char16_t*& text, size_t length, const Entry* previous);
    void SetValue(Entry& entry, const char16_t* text);
    void Report(CmdError error, const char16_t* first, const char16_t* second);

    CmdParser& m_parser;
    CmdErrorProc m_onError;
    CmdUnknownProc m_onUnknown;
    void* m_user;
    Entry* m_waiting = nullptr;     // the option whose value is the next word
    size_t m_taken = 0;             // positional arguments
    int m_nested = 0;
    bool m_anyError = false;
};

bool Parse::Text(const char16_t* text)
{
    for (;;)
    {
        Array<char16_t> word;
        if (!StrTokenArrayW(&text, word, WORD_DELIMITERS))
            return true;
        const bool goesOn = Word(word.Data());
        MemWipe(word.Data(), word.Count() * sizeof(char16_t));
        if (!goesOn)
            return false;
    }
}

bool Parse::Word(const char16_t* word)
{
    if (m_waiting)
    {
        SetValue(*m_waiting, word);
        m_waiting = nullptr;
        return true;
    }
    switch (*word)
    {
    case '-':
    case '/':
        return Options(word);
    case '@':
        return File(word + 1);
    default:
        return Bare(word);
    }
}

bool Parse::Options(const char16_t* word)
{
    for (const char16_t* at = word; *at;)
    {
        if (IsIn(PIECE_DELIMITERS, *at))
        {
            ++at;
            continue;
        }
        const char16_t* pieceEnd = at;
        while (*pieceEnd && !IsIn(PIECE_DELIMITERS, *pieceEnd))
            ++pieceEnd;
        if (!Piece(at, pieceEnd))
            return false;
    }
    return true;
}

// Reads the options of one piece and moves behind them.
bool Parse::Piece(const char16_t*& at, const char16_t* pieceEnd)
{
    Entry* entry = nullptr;
    while (at != pieceEnd)
    {
        entry = MatchName(at, static_cast<size_t>(pieceEnd - at), entry);
        if (!entry)
            return Fail(CmdError::INVALID_ARGUMENT, at);
        if (at == pieceEnd)
            break;
        if (entry->Type() != CMD_SWITCH)
        {
            SetValue(*entry, at);
            at += StrLenW(at);
            return true;
        }
        SetValue(*entry, u"");
    }

    const char16_t end = *at;
    if (end == '=' || end == ':')
    {
        SetValue(*entry, at + 1);
        at += StrLenW(at);
    }
    else if (entry->Type() != CMD_SWITCH)
        m_waiting = entry;
    else if (end == '+' || end == '-')
    {
        SetValue(*entry, end == '+' ? u"+" : u"-");
        ++at;
    }
    else
        SetValue(*entry, u"");
    return true;
}

// The option with the longest name that the text begins with. A name that begins like the previous one in the piece
// may leave out that beginning: -sndasiowinmm are two switches.
Entry* Parse::MatchName(const char16_t*& text, size_t length, const Entry* previous)
{
    for (size_t shared = previous ? previous->nameLength : 0;; --shared)
    {
        Entry* best = nullptr;
        size_t matched = 0;
        for (size_t i = 0; i < m_parser.count; ++i)
        {
            Entry& entry = m_parser.entries[i];
            if (!entry.IsNamed() || entry.nameLength <= shared + matched)
                continue;
            const size_t rest = entry.nameLength - shared;
            const char16_t* name = entry.option.name;
            if (rest > length || (shared && !entry.HasSame(name, previous->option.name, shared)) ||
                !entry.HasSame(name + shared, text, rest))
                continue;
            best = &entry;
            matched = rest;
        }
        if (best || shared == 0)
        {
            text += matched;
            return best;
        }
    }
}

bool Parse::File(const char16_t* path)
{
    std::u16string text;
    if (m_nested == MOST_NESTED_FILES || !ReadResponseFile(path, text))
        return Fail(CmdError::INVALID_FILE, path);
    ++m_nested;
    const bool goesOn = Text(text.c_str());
    --m_nested;
    MemWipe(text.data(), text.size() * sizeof(char16_t));
    return goesOn;
}

bool Parse::Bare(const char16_t* word)
{
    if (m_taken < m_parser.positional.Count())
        SetValue(*m_parser.positional[m_taken++], word);
    else if (!m_onUnknown || !m_onUnknown(word, m_user))
        return Fail(CmdError::TOO_MANY_ARGUMENTS, word);
    return true;
}

bool Parse::Fail(CmdError error, const char16_t* text)
{
    Report(error, text, u"");
    return false;
}

void Parse::SetValue(Entry& entry, const char16_t* text)
{
    const char16_t* end = text;
    entry.given = true;
    switch (entry.Type())
    {
    case CMD_SWITCH:
        if (*text && StrCompareW(text, u"+") != 0 && StrCompareW(text, u"-") != 0)
            return Report(CmdError::INVALID_VALUE, entry.option.name, text);
        entry.word = *text ? *text == '+' : !entry.IsOnByDefault();
        end += StrLenW(text);
        break;
    case CMD_FLOAT:
        entry.word = std::bit_cast<uint32_t>(static_cast<float>(StrToFloatW(text, &end)));
        break;
    case CMD_INT:
        entry.word = static_cast<uint32_t>(StrToIntW(text, &end));
        break;
    case CMD_UINT:
        entry.word = StrToUintW(text, &end);
        break;
    case CMD_STRING:
        entry.text = text;
        end += StrLenW(text);
        break;
    }
    if (*end)
        Report(CmdError::INVALID_VALUE, entry.option.name ? entry.option.name : u"", text);
}

void Parse::Report(CmdError error, const char16_t* first, const char16_t* second)
{
    static constexpr const char16_t* MESSAGES[] = {u"Invalid argument: %s", u"Invalid file: %s",
                                                   u"Argument %s invalid value: %s", u"Too few arguments",
                                                   u"Too many arguments: %s"};
    m_anyError = true;
    if (!m_onError)
        return;
    Array<char16_t> message;
    StrArrayPrintfW(message, MESSAGES[static_cast<size_t>(error)], first, second);
    m_onError(message.Data(), error, first, second, m_user);
}

Entry* FindEntry(HCmdParser handle, uint32_t index, uint32_t type)
{
    CmdParser* parser = HandleGetObject(handle, ACCESS_KEY);
    Entry* entry = ED_CHECK(parser) ? parser->Find(index) : nullptr;
    return entry && ED_CHECK(entry->Type() == type) ? entry : nullptr;
}

uint32_t GetWord(HCmdParser parser, uint32_t index, uint32_t type)
{
    const Entry* entry = FindEntry(parser, index, type);
    return entry ? entry->word : 0;
}
}

HCmdParser CmdParserCreate(std::span<const CmdOption> options)
{
    return HandleCreate(new CmdParser(options), "HCmdParser", ACCESS_KEY);
}

bool CmdParserParse(HCmdParser handle, CmdErrorProc onError, CmdUnknownProc onUnknown, const char16_t* commandLine,
                    void* user)
{
    CmdParser* parser = HandleGetObject(handle, ACCESS_KEY);
    if (!ED_CHECK(parser))
        return false;
    if (!commandLine)
    {
        commandLine = OsCmdGetLine();
        Array<char16_t> program;
        StrTokenArrayW(&commandLine, program, WORD_DELIMITERS);
    }
    return Parse(*parser, onError, onUnknown, user).Run(commandLine);
}

CmdOptionState CmdParserGetOption(HCmdParser handle, uint32_t index)
{
    CmdParser* parser = HandleGetObject(handle, ACCESS_KEY);
    const Entry* entry = ED_CHECK(parser) ? parser->Find(index) : nullptr;
    return entry ? CmdOptionState{entry->option, entry->given} : CmdOptionState{};
}

template <>
bool CmdParserGetValue<bool>(HCmdParser parser, uint32_t index)
{
    return GetWord(parser, index, CMD_SWITCH) != 0;
}

template <>
int32_t CmdParserGetValue<int32_t>(HCmdParser parser, uint32_t index)
{
    return static_cast<int32_t>(GetWord(parser, index, CMD_INT));
}

template <>
uint32_t CmdParserGetValue<uint32_t>(HCmdParser parser, uint32_t index)
{
    return GetWord(parser, index, CMD_UINT);
}

template <>
float CmdParserGetValue<float>(HCmdParser parser, uint32_t index)
{
    return std::bit_cast<float>(GetWord(parser, index, CMD_FLOAT));
}

template <>
const char16_t* CmdParserGetValue<const char16_t*>(HCmdParser parser, uint32_t index)
{
    const Entry* entry = FindEntry(parser, index, CMD_STRING);
    return entry ? entry->text.c_str() : u"";
}
