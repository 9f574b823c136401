// What a model can do once it is expanded: its own sequences, and those of animation files whose ids it lacks.
#pragma once

#include "Model/MdlDecompInt.h"

struct MdlEvents
{
    MdlEvents(std::span<const uint8_t> section, uint32_t count);

    std::vector<MdlTime> times;
    std::vector<uint8_t> values;
};

class MdlSequenceList
{
public:
    MdlSequenceList(std::vector<MdlFileSequence> own, MdlEvents events);

    // False, and nothing changes, when the file's sequences have events that it lacks.
    bool Add(uint8_t source, const MdlSkeletonSections& file);
    static bool AreEventsThere(std::span<const MdlFileSequence> sequences, size_t eventCount);

    // By rising id. What several have in common stands in the order of the files.
    std::span<const MdlFileSequence> Sequences() const { return m_sequences; }
    const MdlEvents& Events() const { return m_events; }

    // The number of the first sequence with an id, or of where it would be.
    size_t Place(uint32_t id) const;
    bool Has(size_t index, uint32_t id) const { return index < m_sequences.size() && m_sequences[index].id == id; }

private:
    void Sort();
    void TakeEvents(MdlFileSequence& sequence, const MdlEvents& from);

    std::vector<MdlFileSequence> m_sequences;
    MdlEvents m_events;
};

// Adds the animation files that a chunk names, and those that these name in turn, each once. Answers their names; files
// that are missing or don't fit the model are left out.
std::vector<std::u16string> MdlCombineAnimations(MdlSequenceList& sequences, const MdlSkeletonHeader& model,
                                                 std::span<const uint8_t> references, const char16_t* modelName,
                                                 const ModelFindAnimation& findAnimation);
