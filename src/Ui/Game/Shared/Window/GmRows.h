// Fills a list (CtlList.h) with what there is now:
//
//     GmRows rows(Child(MEMBERS));
//     for (uint32_t cursor = 0; const GuCliMember* member = GuCliMemberNext(cursor);)
//         rows.Add(member->slot, {{TEXT_STRING, Lit1(member->name.c_str())}, RankText(member->rank)});
//     FrEnable(Child(REMOVE), rows.Chosen().has_value());
//
// The list shows them at the end of the block. Only what differs is written, so the choice and the scroll position stay.
#pragma once

#include "Ui/BareControls/CtlList.h"

#include <initializer_list>
#include <optional>
#include <string>
#include <vector>

class GmRows
{
public:
    explicit GmRows(FrameId list) : m_list(list) {}
    GmRows(const GmRows&) = delete;
    GmRows& operator=(const GmRows&) = delete;
    ~GmRows();

    // A text for each column. The key tells the row from all others, and is its value.
    void Add(uint32_t key, std::initializer_list<CodedText> texts, uint32_t color = 0);

    // The key of the row that is chosen, if it is among those that were added.
    std::optional<uint32_t> Chosen() const;

private:
    struct Row
    {
        uint32_t key;
        uint32_t color;
        std::vector<std::u16string> texts;     // coded
    };
    void Write(const Row& row, int32_t index) const;
    int32_t Find(uint32_t key, int32_t usual) const;

    FrameId m_list;
    std::vector<Row> m_rows;
};

// The same for whoever only asks.
std::optional<uint32_t> GmRowsGetChosen(FrameId list);
