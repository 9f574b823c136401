// Makes the file of a sound script from its text. Its instructions are those of Sound/SndOpcodes.inc.
//
//     again:                       a place to jump to
//         random 1 3 ; set song    what stands behind an instruction is put on the stack first
//         get song ; jump-if-zero quiet
//         category music
//         play @meadow             a file, by its name
//         random @step1..4 ; play  one of four, step1 to step4
//     quiet:
//         wait 5000 ; jump again   # as long as the sound lives
//
// A word that is no number, as that of a category or a signal, stands for its code (SndNames.h).
#pragma once

#include "Base/rtl/ByteReader.h"
#include "Base/rtl/Riff.h"
#include "Sound/SndNames.h"

#include <charconv>
#include <functional>
#include <map>
#include <sstream>
#include <stdexcept>

class ScriptAssembler
{
public:
    // Answers the name by which the client opens a file.
    using FindFile = std::function<std::u16string(const std::string& name)>;

    static std::vector<uint8_t> Assemble(const std::string& text, const FindFile& findFile)
    {
        ScriptAssembler assembler(findFile);
        std::istringstream lines(text);
        for (std::string line; std::getline(lines, line);)
        {
            std::istringstream instructions(line.substr(0, line.find('#')));
            for (std::string instruction; std::getline(instructions, instruction, ';');)
                assembler.Add(instruction);
        }
        return assembler.Finish();
    }

private:
    enum Operand
    {
        NONE,
        VARIABLE,
        PLACE,
        NUMBER
    };
    struct Opcode
    {
        std::string_view name;
        Operand operand;
    };
    static constexpr Opcode OPCODES[] = {
#define SND_OPCODE(name, operand, procedure) {name, operand},
#include "Sound/SndOpcodes.inc"
#undef SND_OPCODE
    };

    explicit ScriptAssembler(const FindFile& findFile) : m_findFile(findFile)
    {
    }

    static size_t FindOpcode(const std::string& name)
    {
        size_t opcode = 0;
        while (opcode < std::size(OPCODES) && OPCODES[opcode].name != name)
            ++opcode;
        if (opcode == std::size(OPCODES))
            throw std::runtime_error("there is no instruction " + name);
        return opcode;
    }

    void Add(const std::string& instruction)
    {
        std::istringstream in(instruction);
        std::string name;
        if (!(in >> name))
            return;
        if (name.back() == ':')
        {
            m_places[name.substr(0, name.size() - 1)] = m_code.size();
            return Add(instruction.substr(instruction.find(':') + 1));
        }
        const size_t opcode = FindOpcode(name);
        std::vector<std::string> words;
        for (std::string word; in >> word;)
            words.push_back(word);
        const Operand operand = OPCODES[opcode].operand;
        if (operand != NONE && words.size() != 1)
            throw std::runtime_error(name + " needs one operand");

        ByteWriter out(m_code);
        if (operand == NONE)
            for (const std::string& word : words)
                for (const uint32_t value : ValuesOf(word))
                {
                    out.U8(static_cast<uint8_t>(FindOpcode("push")));
                    out.U32(value);
                }
        out.U8(static_cast<uint8_t>(opcode));
        if (operand == VARIABLE)
            out.U8(static_cast<uint8_t>(m_variables.emplace(words[0], m_variables.size()).first->second));
        else if (operand == NUMBER)
            out.U32(ValuesOf(words[0])[0]);
        else if (operand == PLACE)
        {
            m_jumps.emplace_back(m_code.size(), words[0]);
            out.U16(0);
        }
    }

    uint32_t AddFile(const std::string& name)
    {
        m_texts += m_findFile(name) + u'\0';
        return m_files++;
    }

    std::vector<uint32_t> ValuesOf(const std::string& word)
    {
        if (const size_t dots = word.find(".."); word[0] == '@' && dots != std::string::npos)
        {
            // The numbers of files that follow each other do so, too.
            const std::string name = word.substr(1, word.find_last_not_of("0123456789", dots - 1));
            const int last = std::stoi(word.substr(dots + 2));
            int next = std::stoi(word.substr(name.size() + 1));
            const uint32_t first = m_files;
            while (next <= last)
                AddFile(name + std::to_string(next++));
            return {first, m_files - 1};
        }
        if (word[0] == '@')
            return {AddFile(word.substr(1))};
        const bool isHex = word.starts_with("0x");
        const char* end = word.data() + word.size();
        int64_t number = 0;
        const auto result = std::from_chars(word.data() + (isHex ? 2 : 0), end, number, isHex ? 16 : 10);
        return {result.ptr == end ? static_cast<uint32_t>(number) : SndNameCode(word)};
    }

    std::vector<uint8_t> Finish()
    {
        constexpr uint32_t SCRIPT_FILE = 8, TEXTS = 1, CODE = 2;
        constexpr size_t MOST_VARIABLES = 32;
        if (m_variables.size() > MOST_VARIABLES)
            throw std::runtime_error("there are too many variables");
        for (const auto& [at, place] : m_jumps)
        {
            const auto found = m_places.find(place);
            if (found == m_places.end())
                throw std::runtime_error("there is no place " + place);
            ByteWriter(m_code).Put(at, static_cast<uint16_t>(found->second));
        }
        const Owned<HRiff> file(RiffCreate(SCRIPT_FILE));
        ByteWriter(*RiffBeginChunk(file.get(), TEXTS)).WriteList(m_texts);
        RiffEndChunk(file.get(), TEXTS);
        ByteWriter(*RiffBeginChunk(file.get(), CODE)).Bytes(m_code);
        RiffEndChunk(file.get(), CODE);
        Array<uint8_t> bytes;
        RiffSave(file.get(), bytes);
        return {bytes.begin(), bytes.end()};
    }

    const FindFile& m_findFile;
    std::vector<uint8_t> m_code;
    std::u16string m_texts;
    uint32_t m_files = 0;
    std::map<std::string, size_t> m_variables;
    std::map<std::string, size_t> m_places;
    std::vector<std::pair<size_t, std::string>> m_jumps;     // where their operands stand
};
