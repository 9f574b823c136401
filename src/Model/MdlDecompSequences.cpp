#include "Model/MdlDecompSequences.h"

#include "Base/rtl/File.h"
#include "Base/rtl/Log.h"
#include "Model/MdlInt.h"

#include <algorithm>

namespace
{
constexpr uint32_t REFERENCES_VERSION = 1;
constexpr size_t MOST_EVENTS = 0xFF;                          // sequences name theirs by bytes
constexpr size_t MOST_SEEN = 2 * MDL_ANIMATION_FILES_MAX;     // files that are looked for, also in vain
constexpr size_t MOST_BYTES = 32 << 20;                       // of these together: each model loads them all

uint32_t IdOf(const MdlFileSequence& sequence)
{
    return sequence.id;
}

// A file has hundreds of names, one for each stream, and would be read and expanded for each.
std::u16string WithoutStream(const std::u16string& name)
{
    const FileId file = FileNameToId(name.c_str());
    if (file == FILE_ID_NONE)
        return name;
    char16_t own[FILE_ID_NAME_SIZE];
    FileIdToNameNoStream(file, own);
    return own;
}

// None when the chunk is damaged.
std::vector<std::u16string> ReadReferences(std::span<const uint8_t> chunk)
{
    ByteReader in(chunk);
    const uint32_t version = in.U32(), count = in.U32();
    std::vector<std::u16string> names;
    for (uint32_t i = 0; i < count && version == REFERENCES_VERSION; ++i)
    {
        std::u16string& name = names.emplace_back();
        while (const uint16_t letter = in.U16())
            name += static_cast<char16_t>(letter);
        if (in.HasFailed())
            return {};
        name = WithoutStream(name);
    }
    return names;
}

class Combiner
{
public:
    Combiner(MdlSequenceList& sequences, const MdlSkeletonHeader& model, const char16_t* modelName,
             const ModelFindAnimation& find)
        : m_sequences(sequences), m_model(model), m_modelName(modelName), m_find(find), m_seen{modelName}
    {
    }

    void Combine(std::span<const uint8_t> references)
    {
        for (const std::u16string& name : ReadReferences(references))
        {
            if (m_seen.size() > MOST_SEEN || m_bytes > MOST_BYTES)
                return;
            const std::u16string path = MdlResolveName(name.c_str(), m_modelName);
            if (std::ranges::find(m_seen, path) != m_seen.end())
                continue;
            m_seen.push_back(path);
            const ModelAnimationFile file = m_find(path);
            m_bytes += file.compact.size() + file.expanded.size();
            if (file.expanded.empty())
                LogMissing(path);
            if (const char* fault = Take(file.expanded))
            {
                LogPrint(LOG_FAILURE, "MdlBloat: %s", fault);
                LogPrint(LOG_FAILURE, "failed to combine skeleton %S", FileShownName(path.c_str()).Text());
                continue;
            }
            taken.push_back(name);
            Combine(MdlChunks(file.compact).Get(MDL_COMPACT_ANIMATION_FILES));
        }
    }

    std::vector<std::u16string> taken;

private:
    static void LogMissing(const std::u16string& name)
    {
        if (const FileId id = FileNameToId(name.c_str()); id != FILE_ID_NONE)
            LogPrint(LOG_FAILURE, "MdlBloat: unable to find anim file 0x%x", IdNumber(id));
        else
            LogPrint(LOG_FAILURE, "MdlBloat: unable to find anim file %S", FileShownName(name.c_str()).Text());
    }

    // Null when it went well.
    const char* Take(std::span<const uint8_t> expanded)
    {
        if (taken.size() == MDL_ANIMATION_FILES_MAX || m_bytes > MOST_BYTES)
            return "too many anim files";
        const MdlSkeletonSections file = MdlSplitSkeleton(MdlChunks(expanded).Get(MDL_SKELETON));
        if (file.result != MDL_LOADED)
            return "Parse error";
        if (file.header.identity.bones != m_model.identity.bones)
            return "Model signatures differ";
        if (file.header.boneCount != m_model.boneCount)
            return "Animation counts differ";
        if (file.header.identity.visibility != m_model.identity.visibility)
            return "Vis signatures differ";
        return m_sequences.Add(static_cast<uint8_t>(taken.size() + 1), file) ? nullptr : "Parse error";
    }

    MdlSequenceList& m_sequences;
    const MdlSkeletonHeader& m_model;
    const char16_t* m_modelName;
    const ModelFindAnimation& m_find;
    std::vector<std::u16string> m_seen;
    size_t m_bytes = 0;
};
}

MdlEvents::MdlEvents(std::span<const uint8_t> section, uint32_t count)
{
    ByteReader in(section);
    times = in.ReadList<MdlTime>(count);
    values = in.ReadList<uint8_t>(count);
}

MdlSequenceList::MdlSequenceList(std::vector<MdlFileSequence> own, MdlEvents events)
    : m_sequences(std::move(own)), m_events(std::move(events))
{
    Sort();
}

bool MdlSequenceList::Add(uint8_t source, const MdlSkeletonSections& file)
{
    const MdlEvents events(file.bytes[MDL_SECTION_EVENTS], file.header.eventCount);
    std::vector<MdlFileSequence> added =
        ByteReader(file.bytes[MDL_SECTION_SEQUENCES]).ReadList<MdlFileSequence>(file.header.sequenceCount);
    if (!AreEventsThere(added, events.times.size()))
        return false;

    // What the file has from others comes from these.
    std::erase_if(added, [this](const MdlFileSequence& sequence)
                  { return sequence.source || Has(Place(sequence.id), sequence.id); });
    for (MdlFileSequence& sequence : added)
    {
        sequence.source = source;
        TakeEvents(sequence, events);
    }
    m_sequences.insert(m_sequences.end(), added.begin(), added.end());
    Sort();
    if (m_sequences.size() > MDL_SEQUENCES_MAX)
    {
        LogPrint(LOG_FAILURE, "skeleton exceeds maximum sequences after combination");
        m_sequences.resize(MDL_SEQUENCES_MAX);
    }
    return true;
}

bool MdlSequenceList::AreEventsThere(std::span<const MdlFileSequence> sequences, size_t eventCount)
{
    return std::ranges::all_of(sequences, [eventCount](const MdlFileSequence& sequence)
                               { return sequence.firstEvent <= sequence.endEvent && sequence.endEvent <= eventCount; });
}

size_t MdlSequenceList::Place(uint32_t id) const
{
    return static_cast<size_t>(std::ranges::lower_bound(m_sequences, id, {}, IdOf) - m_sequences.begin());
}

void MdlSequenceList::Sort()
{
    std::ranges::stable_sort(m_sequences, {}, IdOf);
}

void MdlSequenceList::TakeEvents(MdlFileSequence& sequence, const MdlEvents& from)
{
    const size_t first = m_events.times.size(), count = sequence.endEvent - sequence.firstEvent;
    if (first + count > MOST_EVENTS)
    {
        LogPrint(LOG_FAILURE, "skeleton exceeds maximum events after combination; sequence %#x has none", +sequence.id);
        sequence.firstEvent = sequence.endEvent = 0;
        return;
    }
    const auto take = [&](auto& to, const auto& all)
    { to.insert(to.end(), all.begin() + sequence.firstEvent, all.begin() + sequence.endEvent); };
    take(m_events.times, from.times);
    take(m_events.values, from.values);
    sequence.firstEvent = static_cast<uint8_t>(first);
    sequence.endEvent = static_cast<uint8_t>(first + count);
}

std::vector<std::u16string> MdlCombineAnimations(MdlSequenceList& sequences, const MdlSkeletonHeader& model,
                                                 std::span<const uint8_t> references, const char16_t* modelName,
                                                 const ModelFindAnimation& findAnimation)
{
    Combiner combiner(sequences, model, modelName, findAnimation);
    combiner.Combine(references);
    return std::move(combiner.taken);
}
