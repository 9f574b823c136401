// Whole windows with the client's own texts, pictures and forms, and a user who knows their children by name or number:
//
//     using GmAlmsTest = WindowTest;
//     TEST_F(GmAlmsTest, GivesNoMoreThanThereIs)
//     {
//         Open(GmAlmsProc, 0, GmAlmsParam{TEXT_GIVE});
//         Type(At(u"Amount"), u"12");
//         Click(At(u"Give"));
//         EXPECT_EQ(TakeHeard(), "0GmAlmsGiven");     // what it told its parent
//     }
//
// What the game does meanwhile is posted: GamePost(GoldChanged{}). A child that has no place in its form fails the test.
#pragma once

#include "../../tools/Support/Studio.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Str.h"
#include "Base/rtl/Time.h"
#include "GameControls/PlayFixture.h"
#include "Ui/BareControls/CtlDropList.h"
#include "Ui/BareControls/CtlEdit.h"
#include "Ui/BareControls/CtlList.h"
#include "Ui/BareControls/CtlText.h"
#include "Ui/BareControls/CtlTextBtn.h"
#include "Ui/BareControls/CtlTextMl.h"
#include "Ui/BareControls/CtlTextSelectable.h"
#include "Ui/GameControls/UiIcon.h"

#include <thread>

class WindowTest : public PlayTest
{
protected:
    WindowTest() : PlayTest(CONTENT)
    {
        PropFillSlots();     // the client modules, which know nothing yet
        TimeSetVirtual(TimeGetRealMs(), TIME_EPOCH_FILE_TIME);
        LogAddSink(Refuse);
        constexpr TimeMs UNTIL_TEXTS_ARE_FORGOTTEN = 100'000;
        TextUpdate(UNTIL_TEXTS_ARE_FORGOTTEN);     // those of other tests
        Context().cache.groups[LANGUAGE_ENGLISH] = {};
        LoadTexts(LANGUAGE_ENGLISH);
        LoadForms();
    }
    ~WindowTest() override
    {
        FrDestroyChildren(FR_ROOT);
        UiIconShutdown();     // pictures of items that still load hold the archive
        FrFormRelease();
        LogRemoveSink(Refuse);
    }

    // In the middle of the screen, at its own size or the one given.
    FrameId Open(const FrClass& proc, uint32_t style = 0, const FrParam& parameter = {}, FrArea size = {})
    {
        m_opened = FrCreate(m_window, {.proc = &proc, .style = style, .parameter = parameter});
        if (size == FrArea{})
            size = FrMeasure(m_opened, {SIDE, SIDE});
        const float x = (SIDE - size.width) / 2, y = (SIDE - size.height) / 2;
        FrSetPlacement(m_opened, {x, y, x + size.width, y + size.height});
        Settle();
        TakeHeard();
        return m_opened;
    }

    // The children of the window, their children and so on: At(u"List", 3).
    template <typename... Steps>
    FrameId At(Steps... steps) const
    {
        FrameId frame = m_opened;
        ((frame = Step(frame, steps)), ...);
        EXPECT_TRUE(FrIsValid(frame)) << "there is no such child";
        return frame;
    }

    void Click(FrameId frame)
    {
        m_user.Click(frame);
        Settle();
    }
    void Type(FrameId edit, std::u16string_view text)
    {
        m_user.Click(edit);
        m_user.Type(text);
        Settle();
    }

    // The entry of a drop list that has the value.
    void Choose(FrameId list, uint32_t value)
    {
        Click(list);
        const FrameId open = FrGetChild(list, 0);
        const float height = FrGetSize(open).height;
        for (float y = 0; y < height; ++y)
            if (const int32_t row = FrSendMessage(open, CtlListHitMsg{{20, y}}).row;
                row >= 0 && CtlDropListGetValue(list, row) == value)
            {
                const Vec2 place = FrMapPoint(open, {20, y});
                ControlsTest::Click(place.x, place.y);
                return Settle();
            }
        ADD_FAILURE() << "no entry has the value " << value;
    }

    // All texts that can be seen in it, one after the other.
    static std::string Read(FrameId frame)
    {
        std::string all;
        if (!FrIsVisible(frame))
            return all;
        const std::u16string edited(FrSendMessage(frame, CtlEditGetTextMsg{}).text);
        for (const char16_t* text : {CtlTextGetText(frame), CtlTextBtnGetText(frame), CtlTextMlGetLastPart(frame),
                                     CtlTextSelectableGetText(frame), edited.c_str()})
            Add(all, ToUtf8(text));
        for (const FrameId child : FrGetChildren(frame))
            Add(all, Read(child));
        return all;
    }

    // Texts come from the archive, sometimes a moment later, and then change the layout.
    static void Settle()
    {
        constexpr int TURNS = 3, MOST = 300;
        for (int settled = 0, all = 0; settled < TURNS && all < MOST; ++all)
        {
            TextUpdate(100);
            Show();
            if (!Context().cache.pending.First())
                ++settled;
            else if (all >= TURNS)
                std::this_thread::sleep_for(std::chrono::milliseconds(10));
        }
    }

    FrameId m_opened{};

private:
    static FrameId Step(FrameId frame, const char16_t* name)
    {
        const FrFrame* parent = FrFind(frame);
        const FrFrame* child = parent ? FrFindChildByName(*parent, StrHashIW(name)) : nullptr;
        return child ? child->id : FrameId{};
    }
    static FrameId Step(FrameId frame, uint32_t id) { return FrGetChild(frame, id); }

    static std::string ToUtf8(const char16_t* text)
    {
        std::string bytes(StrUtf8MaxSize(text), '\0');
        StrToUtf8(bytes.data(), text, bytes.size());
        return bytes.c_str();
    }
    static void Add(std::string& all, const std::string& text)
    {
        all += (all.empty() || text.empty() ? "" : " | ") + text;
    }
    static void Refuse(uint32_t, const char16_t* line)
    {
        if (std::u16string_view(line).find(u"Frame: ") != std::u16string_view::npos)
            ADD_FAILURE() << ToUtf8(line);
    }
};
