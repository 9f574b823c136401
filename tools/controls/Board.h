// Boards: each shows a family of controls in all their styles, and what a user made of them.
//
// A board is a file of its own, which nobody else needs to know:
//
//     #include "Board.h"
//     #include "Ui/BareControls/CtlSlider.h"
//
//     namespace
//     {
//     void Build(Board& board)
//     {
//         board.Row(u"Lying, and disabled");
//         const FrameId slider = board.Add(CtlSliderProc, {120, 16});
//         board.Add(CtlSliderProc, {120, 16}, FR_STYLE_DISABLED);
//
//         board.Play([=](User& user)
//                    {
//                        user.Move(slider);
//                        user.Press();
//                    });
//     }
//     const BoardEntry s_sliders("sliders", Build);
//     }
//
// What exists with and without a skin has a template for both, and two entries:
//
//     template <const FrClass& PROC>
//     void Build(Board& board);
//     const BoardEntry s_plain("buttons-plain", Build<CtlBtnProc>), s_skinned("buttons", Build<UiCtlBtnProc>);
#pragma once

#include "../Support/User.h"
#include "Text/TextNames.h"

#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

using BoardScript = std::function<void(User& user)>;
struct BoardDeed
{
    std::string name;
    BoardScript script;
};

class Board : public CtlInstance
{
public:
    // Begins a row. What has no room in it goes on below.
    void Row(PlainText caption);

    // The next control of the row. In a direction where its size is 0 it finds it by itself.
    FrameId Add(const FrClass& proc, FrArea size = {}, uint32_t style = 0, const FrParam& parameter = {});

    // What the user does once everything is there. The picture shows what came of it.
    void Play(BoardScript script) { Play("", std::move(script)); }

    // Where one picture can't show it all, the user goes on, and the next picture has this name behind the board's.
    void Play(const char* name, BoardScript script) { m_deeds.push_back({name, std::move(script)}); }

    // --- For the tool ---

    void Create(const FrCreateMsg& in);
    void Build(const FrBuildMsg& in);
    void Arrange(const FrLayoutMsg& in);
    void Update(const FrUpdateMsg& in);
    void Tell(struct BoardAnswerMsg& in) const;

private:
    struct Item
    {
        FrameId frame;
        FrArea size;
        bool isCaption;
    };
    std::vector<Item> m_items;
    std::vector<BoardDeed> m_deeds;
    float m_height = 0;     // that all rows need
};

class BoardEntry
{
public:
    BoardEntry(const char* itsName, void (*itsBuild)(Board& board)) : name(itsName), build(itsBuild)
    {
        GetList().push_back(this);
    }

    const std::string_view name;
    void (*const build)(Board& board);

    static const std::vector<const BoardEntry*>& GetAll();     // by name

private:
    static std::vector<const BoardEntry*>& GetList();
};

// A board as a frame. The parameter is a BoardParam.
extern const FrClass BoardProc;
struct BoardParam
{
    const BoardEntry* entry;
};
FR_MESSAGE(64, BoardAnswerMsg, float height; std::span<const BoardDeed> deeds;);
