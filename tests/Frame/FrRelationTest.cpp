#include "Frame/FrameFixture.h"
#include "Ui/Frame/FrLoop.h"

namespace
{
class FrRelation : public FrameFixture
{
protected:
    static FrameId Create(uint32_t id, uint32_t style = 0, const char16_t* name = nullptr)
    {
        return FrCreate(FR_ROOT, {.id = id, .proc = &WINDOW, .style = style, .name = name});
    }

    // The ids of the root's children in either order.
    static std::string Walk(FrRelative first, FrRelative next)
    {
        std::string ids;
        for (FrameId child = FrGetRelative(FR_ROOT, first); child != FrameId{};
             child = FrGetRelative(FR_ROOT, next, child))
            ids += static_cast<char>(FrGetChildId(child));
        return ids;
    }
    static std::string Drawn() { return Walk(FrRelative::FIRST_DRAWN, FrRelative::NEXT_DRAWN); }
    static std::string Siblings()
    {
        const std::string forward = Walk(FrRelative::FIRST, FrRelative::NEXT);
        EXPECT_EQ(std::string(forward.rbegin(), forward.rend()), Walk(FrRelative::LAST, FrRelative::PREVIOUS));
        return forward;
    }
    static std::string Windows()
    {
        std::string ids;
        for (const FrFrame& window : FrGetWindows())
            ids += window.childId == TIP ? 't' : static_cast<char>(window.childId);
        return ids;
    }

    static constexpr uint32_t TIP = 0xFFFFFFFF;

private:
    struct Window : CtlInstance
    {
        void Activate(const FrActivateMsg& in)
        {
            Note((in.isActive ? "+" : "-") + std::string(1, static_cast<char>(FrGetChildId(Frame()))));
        }
    };
    static constexpr FrRow<Window> ROWS[] = {FrOn<FrActivateMsg, &Window::Activate>};
    static constexpr FrClass WINDOW = {.rows = ROWS};
};
}

TEST_F(FrRelation, ChildrenAreFoundByIdAndNameTheOldestFirst)
{
    const FrameId first = Create('a', 0, u"Name");
    const FrameId second = Create('a', 0, u"NAME");
    const FrFrame& root = *FrGetRoot();
    EXPECT_EQ(FrGetChild(FR_ROOT, 'a'), first);
    EXPECT_EQ(FrFindChildByName(root, StrHashIW(u"name"))->id, first);
    FrDestroy(first);
    EXPECT_EQ(FrGetChild(FR_ROOT, 'a'), second);
    EXPECT_EQ(FrFindChildByName(root, StrHashIW(u"name"))->id, second);
    EXPECT_EQ(FrGetChild(FR_ROOT, 'b'), FrameId{});
    EXPECT_EQ(FrGetChild(second, 'a'), FrameId{});

    const FrameId inner = FrCreate(second, {});
    EXPECT_TRUE(FrIsAncestor(second, inner) && FrIsAncestor(FR_ROOT, inner) && FrIsAncestor(inner, inner));
    EXPECT_FALSE(FrIsAncestor(inner, second) || FrIsAncestor(second, FrameId{}) || FrIsAncestor(first, inner));
}

TEST_F(FrRelation, SiblingsHaveAnOrderOfTheirOwnAndOneInWhichTheyAreDrawn)
{
    const FrameId a = Create('a'), b = Create('b'), c = Create('c');
    FrSetDrawOrder(a, 0);
    EXPECT_EQ(Drawn(), "abc");
    FrSetDrawOrder(a, 1);
    EXPECT_EQ(Drawn(), "bca");
    FrSetDrawOrder(b, 1);
    EXPECT_EQ(Drawn(), "cab");
    FrSetDrawOrder(b, -1);
    Create('d');
    EXPECT_EQ(Drawn(), "bcda");
    EXPECT_EQ(Siblings(), "abcd");

    FrMoveInSiblings(c, FrPlace::AFTER);
    EXPECT_EQ(Siblings(), "cabd");
    FrMoveInSiblings(c, FrPlace::AFTER, b);
    EXPECT_EQ(Siblings(), "abcd");
    FrMoveInSiblings(c, FrPlace::BEFORE, a);
    EXPECT_EQ(Siblings(), "cabd");
    FrMoveInSiblings(c, FrPlace::BEFORE);
    EXPECT_EQ(Siblings(), "abdc");
    EXPECT_EQ(Drawn(), "bcda");
}

TEST_F(FrRelation, TheWindowThatIsActivatedComesToTheFrontBehindTips)
{
    const FrameId a = Create('a', FR_STYLE_WINDOW);
    const FrameId inA = FrCreate(a, {});
    const FrameId b = Create('b', FR_STYLE_WINDOW);
    const FrameId loose = Create('l');
    EXPECT_EQ(Windows(), "ab");
    TakeTrace();

    FrActivate(inA);
    EXPECT_EQ(Windows(), "ba");
    FrActivate(a);
    EXPECT_EQ(TakeTrace(), "-b +a -a +a");
    FrActivate(loose);
    EXPECT_EQ(TakeTrace(), "-a");

    Create(TIP, FR_STYLE_WINDOW);
    FrActivate(b);
    Create('c', FR_STYLE_WINDOW);
    EXPECT_EQ(Windows(), "abct");
    TakeTrace();
    FrDestroy(FrGetChild(FR_ROOT, TIP));
    Create(TIP, FR_STYLE_WINDOW);
    EXPECT_EQ(TakeTrace(), "") << "tips leave the active window as it is";
    FrDestroy(FrGetChild(FR_ROOT, 'c'));
    EXPECT_EQ(TakeTrace(), "-c +b");
    EXPECT_EQ(Windows(), "abt");
}

TEST_F(FrRelation, WhatAWindowAsksStaysInFrontOfIt)
{
    const FrameId asker = Create('a', FR_STYLE_WINDOW);
    const FrameId inAsker = FrCreate(asker, {});
    const FrameId question = FrCreate(asker, {.id = 'q', .style = FR_STYLE_WINDOW | FR_STYLE_MODAL});
    Create('b', FR_STYLE_WINDOW);
    FrActivate(inAsker);
    EXPECT_EQ(Windows(), "baq");
    FrCreate(question, {.id = 'r', .style = FR_STYLE_WINDOW | FR_STYLE_MODAL});
    FrActivate(inAsker);
    EXPECT_EQ(Windows(), "baqr");
    FrActivate(question);
    EXPECT_EQ(Windows(), "baqr");
}

TEST_F(FrRelation, WhatOpensWhileAQuestionIsOpenStaysBehindIt)
{
    const FrameId old = Create('o', FR_STYLE_WINDOW);
    const FrameId question = Create('q', FR_STYLE_WINDOW | FR_STYLE_MODAL);
    const FrameId second = Create('r', FR_STYLE_WINDOW | FR_STYLE_MODAL);
    TakeTrace();
    Create('n', FR_STYLE_WINDOW);
    EXPECT_EQ(Windows(), "onqr");
    FrActivate(old);
    EXPECT_EQ(Windows(), "noqr");
    EXPECT_EQ(TakeTrace(), "") << "the question stays the active window";

    FrDestroy(second);
    Create('l', FR_STYLE_WINDOW | FR_STYLE_POPUP);
    Create('s', FR_STYLE_WINDOW | FR_STYLE_FILL);
    EXPECT_EQ(Windows(), "noqls") << "lists that the player opens, and loading screens, cover it";
    FrShow(question, 0);
    FrActivate(old);
    Create(TIP, FR_STYLE_WINDOW);
    EXPECT_EQ(Windows(), "nqlsot");
    TakeTrace();
    FrShow(question, 1);
    EXPECT_EQ(Windows(), "noqlst") << "it comes back in front of what has opened since, but not of tips";
    EXPECT_EQ(TakeTrace(), "-o +s");
}

TEST_F(FrRelation, NothingOpensInFrontOfWhatKeepsTheKeys)
{
    const FrameId keeper = Create('k', FR_STYLE_WINDOW | FR_STYLE_MODAL | FR_STYLE_KEEPS_KEYS);
    FrCreate(keeper, {.id = 'e', .style = FR_STYLE_WINDOW | FR_STYLE_MODAL});
    TakeTrace();
    const FrameId screen = Create('s', FR_STYLE_WINDOW | FR_STYLE_FILL);
    Create('q', FR_STYLE_WINDOW | FR_STYLE_MODAL);
    FrActivate(screen);
    EXPECT_EQ(Windows(), "qske");
    EXPECT_EQ(TakeTrace(), "");
}

TEST_F(FrRelation, AStateIsToldOnceAndAncestorsCount)
{
    struct Child : CtlInstance
    {
        void Show(const FrShowMsg& in) { Note("show" + std::to_string(in.isShown)); }
        void Enable(const FrEnableMsg& in) { Note("enable" + std::to_string(in.isEnabled)); }
    };
    static constexpr FrRow<Child> ROWS[] = {
        FrOn<FrShowMsg, &Child::Show>,
        FrOn<FrEnableMsg, &Child::Enable>,
    };
    static constinit const FrClass CHILD = {.rows = ROWS};

    const FrameId window = Create('w', FR_STYLE_WINDOW);
    const FrameId inner = FrCreate(window, {.style = FR_STYLE_WINDOW});
    const FrameId child = FrCreate(inner, {.proc = &CHILD, .style = FR_STYLE_HIDDEN | FR_STYLE_DISABLED});
    EXPECT_FALSE(FrIsShown(child) || FrIsEnabled(child));
    TakeTrace();
    FrShow(child, 0);
    FrShow(child, 5);
    FrShow(child, 1);
    FrEnable(child, 2);
    EXPECT_EQ(TakeTrace(), "show5 enable2");

    FrShow(window, 0);
    EXPECT_TRUE(FrIsShown(child));
    EXPECT_FALSE(FrIsVisible(child));
    FrEnable(window, 0);
    EXPECT_TRUE(FrIsEnabledInWindow(child));     // its own window is enabled
    FrEnable(inner, 0);
    EXPECT_FALSE(FrIsEnabledInWindow(child));
    EXPECT_TRUE(FrIsEnabled(child));

    FrEnable(inner, 1);
    FrSetCovered(window, true);
    EXPECT_FALSE(FrIsEnabledInWindow(child)) << "with all windows in it";
    FrSetCovered(window, false);
    EXPECT_TRUE(FrIsEnabledInWindow(child));
}

// A window that loses its place to the new one may ask for the draw order, as a drag does that begins there.
TEST_F(FrRelation, WhatIsCreatedHiddenIsNeverDrawn)
{
    struct Before : CtlInstance
    {
        void Activate() { FrCacheGetHitList(); }
    };
    static constexpr FrRow<Before> ROWS[] = {FrOn<FrActivateMsg, &Before::Activate>};
    static constinit const FrClass BEFORE = {.rows = ROWS};
    FrCreate(FR_ROOT, {.proc = &BEFORE, .style = FR_STYLE_WINDOW});

    FrFrame* hidden = FrFind(Create('h', FR_STYLE_WINDOW | FR_STYLE_HIDDEN));
    EXPECT_EQ(std::ranges::count(FrCacheGetHitList(), hidden), 0);
}

TEST_F(FrRelation, TheInterfaceIsHiddenAsOftenAsItIsShown)
{
    FrShowInterface(false);
    FrShowInterface(false);
    FrShowInterface(true);
    EXPECT_FALSE(FrIsInterfaceShown());
    FrShowInterface(true);
    EXPECT_TRUE(FrIsInterfaceShown());
}
