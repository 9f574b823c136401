// Makes the sound files of the archive from readable descriptions:
//
//     sounds DESCRIPTIONS FOLDER     files named by their ids
//     sounds -list DESCRIPTIONS      how each sounds, in numbers
//     sounds -wave DESCRIPTIONS FOLDER     what other programs play
//
// A description begins with its kind, its ids and its name. Further lines are indented; "#" begins a remark.
//
//     sound 410301..410304 grass             four that differ a little; scripts call them grass1 to grass4
//         leather 95  volume 0.4             an instrument and its note: d5, or a frequency
//         tone 740 > 590  at 0.1  length 0.2     also "noise 200..900", which may move too,
//         crackle 500 1200..5000             and how many grains in a second, or "drops", and their tones
//     sound 410202 wind loop 20              goes on without a seam after 20 seconds
//     music 410210 meadow tempo 80 room 2    beats in a minute, and seconds in which the room fades
//     music 410213 reel tempo 112 loop 1     heard from one place, again and again without a seam
//         harp volume 0.5 pan -0.2 d3 a3:2 -:0.5 | f4+a4     notes and their beats, pauses, bars, chords
//         + ( d4 e4 ) *3                     the line above goes on
//     script 410201 birds                    see Assemble.h
//     script 410370..410372 rustles mail plates straps     one for each of these words, for which "*" stands: rustles-mail
//
// What a sound is made of can say when and how: "at", "length", "attack", "fade" and "decay" in seconds, "volume", "sway"
// with how often it comes and goes in a second and how much, for tones "overtones" and "warble".
// Sounds and music can be "softer 6", in decibels; otherwise all are equally loud.
#include "Assemble.h"
#include "Encode.h"
#include "Measure.h"

#include "Base/rtl/File.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <set>

namespace
{
constexpr double SOUND_LOUDNESS = -21, MUSIC_LOUDNESS = -20;     // decibels
constexpr double MOST_PEAK = -6;
constexpr uint32_t SOUND_RATE = 22050, MUSIC_RATE = 44100;
constexpr int SOUND_KILOBITS = 64, MUSIC_KILOBITS = 96;

struct Line
{
    int number;
    std::string text;
};

struct Description
{
    std::string file;
    std::string kind;
    uint32_t firstId = 0;
    uint32_t count = 1;
    std::string name;
    std::map<std::string, double> options;
    std::vector<std::string> words;     // of a script that there is for each of them
    std::vector<Line> lines;

    std::string NameOf(uint32_t variant) const
    {
        if (!words.empty())
            return name + "-" + words[variant];
        return count == 1 ? name : name + std::to_string(variant + 1);
    }
    double Option(const char* option, double usual) const
    {
        const auto found = options.find(option);
        return found == options.end() ? usual : found->second;
    }
};

double Number(const std::string& word)
{
    size_t used = 0;
    double number = 0;
    try
    {
        number = std::stod(word, &used);
    }
    catch (const std::exception&)
    {
    }
    if (used == 0 || used != word.size())
        throw std::runtime_error("\"" + word + "\" is no number");
    return number;
}

Band ReadBand(const std::string& word)
{
    const size_t dots = word.find("..");
    if (dots == std::string::npos)
        throw std::runtime_error("a band is written 200..900");
    return {static_cast<float>(Number(word.substr(0, dots))), static_cast<float>(Number(word.substr(dots + 2)))};
}

std::vector<std::string> Words(const std::string& text)
{
    std::istringstream in(text);
    return {std::istream_iterator<std::string>(in), {}};
}

// ---- Sounds ---------------------------------------------------------------------------------------------------------

// What stands behind the kind of an element: its own words first, then options.
class Element
{
public:
    Element(const std::string& text, double usualLength)
    {
        const std::vector<std::string> words = Words(text);
        kind = words[0];
        shape.length = usualLength;
        size_t i = 1;
        for (; i < words.size() && !IsOption(words[i]); ++i)
            arguments.push_back(words[i]);
        for (; i < words.size(); i += 2)
        {
            if (i + 1 == words.size() || !IsOption(words[i]))
                throw std::runtime_error("there is no option \"" + words[i] + "\"");
            *Option(words[i]) = Number(words[i + 1]);
            if (words[i] == "sway")
            {
                shape.swayDepth = Number(words.at(i + 2));
                ++i;
            }
        }
    }

    const std::string& Argument(size_t index) const
    {
        if (index >= arguments.size())
            throw std::runtime_error(kind + " needs more words");
        return arguments[index];
    }

    std::string kind;
    std::vector<std::string> arguments;
    Shape shape;
    double at = 0;
    double volume = 1;
    double overtones = 0;     // of a tone
    double warble = 0;        // how much it trembles, as part of its frequency

private:
    double* Option(const std::string& name)
    {
        const std::pair<const char*, double*> options[] = {
            {"at", &at},           {"length", &shape.length}, {"attack", &shape.attack},
            {"fade", &shape.fade}, {"decay", &shape.decay},   {"sway", &shape.swayRate},
            {"volume", &volume},   {"overtones", &overtones}, {"warble", &warble}};
        for (const auto& [option, value] : options)
            if (name == option)
                return value;
        return nullptr;
    }
    bool IsOption(const std::string& name) { return Option(name); }
};

std::vector<float> MakeElement(const Element& element, double pitch, bool loops, Dice& dice)
{
    const auto band = [&](size_t index)
    {
        const Band read = ReadBand(element.Argument(index));
        return Band{static_cast<float>(read.low * pitch), static_cast<float>(read.high * pitch)};
    };
    const bool moves = element.arguments.size() == 3 && element.arguments[1] == ">";
    const bool isRandom = element.kind == "drops" || element.kind == "crackle";
    if (const size_t used = moves ? 3 : isRandom ? 2 : 1; element.arguments.size() > used)
        throw std::runtime_error("there is no option " + element.arguments[used]);
    if (element.kind == "tone")
    {
        const double from = Number(element.Argument(0)) * pitch;
        return MakeTone(from, moves ? Number(element.arguments[2]) * pitch : from, element.overtones, element.warble,
                        element.shape, SOUND_RATE);
    }
    if (element.kind == "noise")
        return MakeNoise(band(0), band(moves ? 2 : 0), element.shape, SOUND_RATE, loops, dice);
    if (element.kind == "drops")
        return MakeDrops(Number(element.Argument(0)), band(1), element.shape, SOUND_RATE, loops, dice);
    if (element.kind == "crackle")
        return MakeCrackle(Number(element.Argument(0)), band(1), element.shape, SOUND_RATE, dice);

    const double note = NoteFrequency(element.Argument(0));
    std::vector<float> sound;
    if (!PlayNote(element.kind, (note ? note : Number(element.Argument(0))) * pitch, element.shape.length, SOUND_RATE,
                  dice, sound))
        throw std::runtime_error("there is nothing called " + element.kind);
    return sound;
}

// Silence at the end is cut, and nothing ends at once.
void CutEnd(Recording& recording)
{
    constexpr float SILENCE = 0.001f;
    constexpr double FADE = 0.012;
    std::vector<float>& samples = recording.samples;
    while (samples.size() > recording.channels && std::abs(samples.back()) < SILENCE)
        samples.pop_back();
    samples.resize((samples.size() + recording.channels - 1) / recording.channels * recording.channels);
    const size_t fade = std::min(static_cast<size_t>(FADE * recording.rate) * recording.channels, samples.size());
    for (size_t i = 0; i < fade; ++i)
        samples[samples.size() - 1 - i] *= static_cast<float>(i) / static_cast<float>(fade);
}

// Nobody should reach for the volume, nor hear a click: what would make them is an error.
void Finish(Recording& recording, double loudness)
{
    constexpr double TOLERANCE = 1, MOST_EDGE = -50;
    SetLoudness(recording, loudness, MOST_PEAK);
    if (!recording.loops)
        CutEnd(recording);
    const SoundMeasures measures = MeasureSound(recording);
    if (std::abs(measures.loudness - loudness) > TOLERANCE)
        throw std::runtime_error("it can't be as loud as others without being cut off");
    if (measures.edge > MOST_EDGE)
        throw std::runtime_error("it clicks where it begins or ends");
}

Recording MakeSound(const Description& description, uint32_t variant)
{
    constexpr double LONGEST = 12, USUAL_LENGTH = 0.25;
    constexpr float VARIETY = 0.07f;     // of an octave
    const double loop = description.Option("loop", 0);
    Recording recording(SOUND_RATE, 1, loop > 0 ? loop : LONGEST, loop > 0);
    Dice dice(description.firstId + variant);
    const double pitch = description.count > 1 ? std::exp2(VARIETY * dice.Next()) : 1;
    for (const Line& line : description.lines)
    {
        Element element(line.text, loop > 0 ? loop : USUAL_LENGTH);
        const bool isWhole = loop > 0 && element.shape.length == loop && element.at == 0;
        if (isWhole)
            element.shape.attack = element.shape.fade = 0;
        recording.Add(element.at, MakeElement(element, pitch, isWhole, dice), static_cast<float>(element.volume));
    }
    Finish(recording, SOUND_LOUDNESS - description.Option("softer", 0));
    return recording;
}

// ---- Music ----------------------------------------------------------------------------------------------------------

struct Part
{
    std::string instrument;
    double volume = 0.5;
    double pan = 0;
    std::vector<std::string> notes;
};

// Copies what stands between parentheses as often as the word behind them says.
std::vector<std::string> Unfold(const std::vector<std::string>& words)
{
    std::vector<std::string> unfolded;
    size_t start = 0;
    for (const std::string& word : words)
        if (word == "(")
            start = unfolded.size();
        else if (word[0] == '*')
        {
            const std::vector<std::string> group(unfolded.begin() + static_cast<ptrdiff_t>(start), unfolded.end());
            for (double left = Number(word.substr(1)); left > 1; --left)
                unfolded.insert(unfolded.end(), group.begin(), group.end());
        }
        else if (word != ")")
            unfolded.push_back(word);
    return unfolded;
}

std::vector<Part> ReadParts(const Description& description)
{
    std::vector<Part> parts;
    for (const Line& line : description.lines)
    {
        std::vector<std::string> words = Words(line.text);
        size_t first = 1;
        if (words[0] != "+")
        {
            if (!IsInstrument(words[0]))
                throw std::runtime_error("there is no instrument " + words[0]);
            parts.push_back({words[0], 0.5, 0, {}});
            for (; first + 1 < words.size() && (words[first] == "volume" || words[first] == "pan"); first += 2)
                (words[first] == "pan" ? parts.back().pan : parts.back().volume) = Number(words[first + 1]);
        }
        else if (parts.empty())
            throw std::runtime_error("nothing goes on here");
        words.erase(words.begin(), words.begin() + static_cast<ptrdiff_t>(first));
        parts.back().notes.insert(parts.back().notes.end(), words.begin(), words.end());
    }
    for (Part& part : parts)
        part.notes = Unfold(part.notes);
    return parts;
}

// Calls with each chord, its start and its length in beats. Answers how many there are in all.
template <typename Play>
double ForEachNote(const Part& part, Play&& play)
{
    constexpr double BAR_TOLERANCE = 0.001;
    double at = 0, beats = 1, barStart = 0, bar = 0;
    for (const std::string& word : part.notes)
    {
        if (word == "|")
        {
            // All bars are as long as the first one: a note too much would shift all that follow.
            if (bar > 0 && std::abs(at - barStart - bar) > BAR_TOLERANCE)
                throw std::runtime_error(part.instrument + ": the bar before beat " + std::to_string(at) + " is wrong");
            bar = at - barStart;
            barStart = at;
            continue;
        }
        const size_t colon = word.find(':');
        if (colon != std::string::npos)
            beats = Number(word.substr(colon + 1));
        std::istringstream chord(word.substr(0, colon));
        for (std::string note; std::getline(chord, note, '+');)
            if (note != "-")
            {
                const double frequency = NoteFrequency(note);
                if (frequency == 0)
                    throw std::runtime_error("there is no note " + note);
                play(frequency, at, beats);
            }
        at += beats;
    }
    return at;
}

Recording MakeMusic(const Description& description)
{
    constexpr float LATE = 0.009f;     // seconds by which people miss the beat
    const double beat = 60 / description.Option("tempo", 80);
    const double room = description.Option("room", 2);
    const std::vector<Part> parts = ReadParts(description);
    double beats = 0;
    for (const Part& part : parts)
    {
        const double own = ForEachNote(part, [](double, double, double) {});
        if (beats > 0 && std::abs(own - beats) > 0.001)
            throw std::runtime_error(part.instrument + " has " + std::to_string(own) + " beats, others " +
                                     std::to_string(beats));
        beats = own;
    }

    const bool loops = description.Option("loop", 0) > 0;
    Recording recording(MUSIC_RATE, loops ? 1 : 2, beats * beat + (loops ? 0 : room + 1), loops);
    Dice dice(description.firstId);
    std::vector<float> sound;
    for (const Part& part : parts)
        ForEachNote(part,
                    [&](double frequency, double at, double length)
                    {
                        PlayNote(part.instrument, frequency, length * beat, MUSIC_RATE, dice, sound);
                        const auto volume = static_cast<float>(part.volume) * dice.Between(0.82f, 1);
                        recording.Add(at * beat + dice.Between(0.001f, LATE), sound, volume,
                                      static_cast<float>(part.pan));
                    });
    if (!loops)
        AddRoom(recording, 0.2f, room);
    Finish(recording, MUSIC_LOUDNESS - description.Option("softer", 0));
    return recording;
}

// ---- Files ----------------------------------------------------------------------------------------------------------

Description ReadHeader(const std::string& file, const std::string& text)
{
    const std::vector<std::string> words = Words(text);
    if (words.size() < 3 || (words[0] != "sound" && words[0] != "music" && words[0] != "script"))
        throw std::runtime_error("a description begins with sound, music or script, its id and its name");
    Description description;
    description.file = file;
    description.kind = words[0];
    const size_t dots = words[1].find("..");
    description.firstId = static_cast<uint32_t>(Number(words[1].substr(0, dots)));
    if (dots != std::string::npos)
        description.count = static_cast<uint32_t>(Number(words[1].substr(dots + 2))) - description.firstId + 1;
    description.name = words[2];
    if (description.kind == "script")
    {
        description.words.assign(words.begin() + 3, words.end());
        if (std::max<size_t>(description.words.size(), 1) != description.count)
            throw std::runtime_error("there are not as many words as scripts");
        return description;
    }
    for (size_t i = 3; i < words.size(); i += 2)
        description.options[words[i]] = Number(i + 1 < words.size() ? words[i + 1] : "");
    return description;
}

std::vector<Description> ReadFile(const std::filesystem::path& path)
{
    std::vector<Description> descriptions;
    std::ifstream in(path);
    int number = 0;
    for (std::string text; std::getline(in, text);)
    {
        ++number;
        text = text.substr(0, text[0] == '#' ? 0 : text.find(" #"));     // "f#3" is a note
        if (text.find_first_not_of(' ') == std::string::npos)
            continue;
        try
        {
            if (text[0] != ' ')
                descriptions.push_back(ReadHeader(path, text));
            else if (!descriptions.empty())
                descriptions.back().lines.push_back({number, text});
        }
        catch (const std::exception& error)
        {
            throw std::runtime_error(path.string() + ":" + std::to_string(number) + ": " + error.what());
        }
    }
    return descriptions;
}

std::vector<uint8_t> MakeScript(const Description& description, uint32_t variant,
                                const std::map<std::string, uint32_t>& ids)
{
    std::string text;
    for (const Line& line : description.lines)
        text += line.text + "\n";
    for (size_t star; !description.words.empty() && (star = text.find('*')) != std::string::npos;)
        text.replace(star, 1, description.words[variant]);
    return ScriptAssembler::Assemble(text,
                                     [&](const std::string& name)
                                     {
                                         const auto found = ids.find(name);
                                         if (found == ids.end())
                                             throw std::runtime_error("there is no sound " + name);
                                         char16_t encoded[FILE_ID_NAME_SIZE];
                                         FileIdToNameNoStream(FileId{found->second}, encoded);
                                         return std::u16string(encoded);
                                     });
}

// What plays in one category is heard side by side: nothing there may be much louder than the rest.
void CheckCategories(const std::vector<Description>& descriptions)
{
    constexpr double MOST = 12;     // decibels
    std::map<std::string, double> softness;
    for (const Description& description : descriptions)
        if (description.kind != "script")
            softness[description.name] = description.Option("softer", 0);

    std::map<std::string, std::map<double, std::string>> categories;
    for (const Description& script : descriptions)
        for (uint32_t i = 0; script.kind == "script" && i < script.count; ++i)
        {
            std::string category = "default", before;
            for (const Line& line : script.lines)
                for (std::string word : Words(line.text))
                {
                    if (before == "category")
                        category = word;
                    before = word;
                    if (const size_t star = word.find('*'); star != std::string::npos && !script.words.empty())
                        word.replace(star, 1, script.words[i]);
                    const std::string name = word.substr(0, word.find_last_not_of("0123456789.") + 1);
                    if (const auto played = softness.find(name.substr(word[0] == '@'));
                        word[0] == '@' && played != softness.end())
                        categories[category][played->second] = played->first;
                }
        }
    for (const auto& [category, played] : categories)
        if (played.rbegin()->first - played.begin()->first > MOST)
            throw std::runtime_error(played.begin()->second + " is too loud beside " + played.rbegin()->second +
                                     ", which " + category + " has, too");
}

template <typename Bytes>
void Write(const std::filesystem::path& path, const Bytes& bytes)
{
    std::ofstream out(path, std::ios::binary);
    out.write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
    if (!out.flush())
        throw std::runtime_error("can't write " + path.string());
}

void WriteWave(const std::filesystem::path& path, const Recording& recording)
{
    std::vector<uint8_t> file;
    ByteWriter out(file);
    const auto bytes = static_cast<uint32_t>(recording.samples.size() * 2);
    out.Bytes({reinterpret_cast<const uint8_t*>("RIFF"), 4});
    out.U32(bytes + 36);
    out.Bytes({reinterpret_cast<const uint8_t*>("WAVEfmt "), 8});
    out.U32(16);
    out.U16(1);
    out.U16(static_cast<uint16_t>(recording.channels));
    out.U32(recording.rate);
    out.U32(recording.rate * recording.channels * 2);
    out.U16(static_cast<uint16_t>(recording.channels * 2));
    out.U16(16);
    out.Bytes({reinterpret_cast<const uint8_t*>("data"), 4});
    out.U32(bytes);
    for (const float value : recording.samples)
        out.U16(static_cast<uint16_t>(std::lround(value * 32767)));
    Write(path, file);
}

enum class Output
{
    ARCHIVE,
    LIST,
    WAVES
};

void MakeAll(const std::filesystem::path& source, Output output, const std::filesystem::path& folder)
{
    std::vector<Description> descriptions;
    std::map<std::string, uint32_t> ids;
    std::vector<std::filesystem::path> files(std::filesystem::directory_iterator(source), {});
    std::ranges::sort(files);
    for (const std::filesystem::path& file : files)
        if (file.extension() == ".txt")
            for (Description& description : ReadFile(file))
                descriptions.push_back(std::move(description));
    std::set<uint32_t> taken;
    for (const Description& description : descriptions)
        for (uint32_t i = 0; i < description.count; ++i)
        {
            if (!ids.emplace(description.NameOf(i), description.firstId + i).second)
                throw std::runtime_error("there are two sounds called " + description.NameOf(i));
            if (!taken.insert(description.firstId + i).second)
                throw std::runtime_error(description.NameOf(i) + " has the id of another sound");
        }
    CheckCategories(descriptions);

    for (const Description& description : descriptions)
        for (uint32_t i = 0; i < description.count; ++i)
        {
            const std::string name = description.NameOf(i);
            const std::string id = std::to_string(description.firstId + i);
            try
            {
                if (description.kind == "script")
                {
                    const std::vector<uint8_t> script = MakeScript(description, i, ids);
                    if (output == Output::ARCHIVE)
                        Write(folder / id, script);
                    continue;
                }
                const bool isMusic = description.kind == "music";
                const Recording recording = isMusic ? MakeMusic(description) : MakeSound(description, i);
                if (output == Output::LIST)
                {
                    const SoundMeasures measures = MeasureSound(recording);
                    std::printf("%s %-14s %6.2f s, peak %5.1f, loudness %5.1f, edge %6.1f dB, center %5.0f Hz\n",
                                id.c_str(), name.c_str(), static_cast<double>(recording.Frames()) / recording.rate,
                                measures.peak, measures.loudness, measures.edge, FindCenter(recording));
                }
                else if (output == Output::WAVES)
                    WriteWave(folder / (name + ".wav"), recording);
                else
                    Write(folder / id,
                          EncodeSound(recording.samples, {.rate = static_cast<int>(recording.rate),
                                                          .channels = static_cast<int>(recording.channels),
                                                          .kilobits = isMusic ? MUSIC_KILOBITS : SOUND_KILOBITS,
                                                          .loops = recording.loops}));
            }
            catch (const std::exception& error)
            {
                throw std::runtime_error(description.file + ": " + name + ": " + error.what());
            }
        }
}
}

int main(int count, char** arguments)
{
    const std::string first = count > 1 ? arguments[1] : "";
    const Output output = first == "-list" ? Output::LIST : first == "-wave" ? Output::WAVES : Output::ARCHIVE;
    const int source = output == Output::ARCHIVE ? 1 : 2;
    if (count != source + (output == Output::LIST ? 1 : 2))
    {
        std::fprintf(stderr, "sounds [-wave] DESCRIPTIONS FOLDER\nsounds -list DESCRIPTIONS\n");
        return 2;
    }
    try
    {
        MakeAll(arguments[source], output, output == Output::LIST ? "" : arguments[source + 1]);
        return 0;
    }
    catch (const std::exception& error)
    {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
}
