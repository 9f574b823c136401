#include "Text/TextFixup.h"
#include "Text/LangApi.h"

#include <gtest/gtest.h>

#include <string>

namespace
{
using std::u16string;

u16string Fix(const u16string& literal, uint32_t language, uint32_t sex = 0)
{
    Array<char16_t> display;
    Array<TextSegment> segments;
    const u16string coded = u'\x3' + literal + u'\x1';
    TextFixupRun(display, coded.c_str(), language, sex, segments);
    EXPECT_TRUE(segments.IsEmpty());
    return display.Data();
}

struct Case
{
    u16string text, expected;
};

template <size_t N>
void Expect(uint32_t language, const Case (&cases)[N])
{
    for (const Case& c : cases)
        EXPECT_EQ(Fix(c.text, language), c.expected) << testing::PrintToString(c.text);
}
}

TEST(TextFixup, English)
{
    Expect(LANGUAGE_ENGLISH, {
                                 {u"[an] apple, [an] 8, [an] Pear", u"an apple, an 8, a Pear"},
                                 {u"[an]", u"a(n)"},
                                 {u"[an] [b]apple", u"a(n) apple"},
                                 {u"[the] [proper]Ann and [an] [u]water", u"Ann and water"},
                                 {u"[THE] sword", u"the sword"},
                                 {u"2[plur] sword[s], 1[sing] axe[s], box[s]", u"2 swords, 1 axe, box"},
                                 {u"2[plur] man[\"men\"], 1[sing] man[pl:\"men\"]", u"2 men, 1 man"},
                                 {u"2[plur] sword[b][s]", u"2 sword"},
                             });
}

TEST(TextFixup, French)
{
    Expect(LANGUAGE_FRENCH,
           {
               {u"[le] 5[plur]", u"les 5"},
               {u"[le] [f]pomme 5[plur]", u"la pomme 5"},
               {u"[le] [m]arc, [un] [m]arc, [un] [f]épée, [un] clé", u"l'arc, un arc, une épée, un(e) clé"},
               {u"[le] [f]épée, [le] [m]Œuf, [le] [pf]épées", u"l'épée, l'Œuf, les épées"},
               {u"[un] [pf]épées, [un] [proper][f]Alba", u"des épées, l'Alba"},
               {u"[un] [u]eau", u"eau"},
               {u"2[plur] cheval[al], 1[sing] cheval[al], 2[plur] feu[x]", u"2 chevaux, 1 cheval, 2 feux"},
           });
}

TEST(TextFixup, German)
{
    Expect(LANGUAGE_GERMAN, {
                                {u"[der] [n]Schwert", u"das Schwert"},
                                {u"[den] [pm]Hunde", u"die Hunde"},
                                {u"[dem] 3[plur] [m]Hund[en], [des] [f]Axt", u"den 3 Hunden, der Axt"},
                                {u"[einen] [m]Hund, [einen] [pm]Hunde", u"einen Hund, Hunde"},
                                {u"[einem] [proper][f]Elbe", u"der Elbe"},
                                {u"2[plur] [f]Axt[n]", u"2 Axtn"},
                            });
}

TEST(TextFixup, Italian)
{
    Expect(LANGUAGE_ITALIAN,
           {
               {u"[il] [m]cane, [il] [m]arco, [il] [m]scudo, [il] [m]iato", u"il cane, l'arco, lo scudo, lo iato"},
               {u"[un] [f]arma, [un] [m]gnomo, [un] [pm]gnomi", u"un'arma, uno gnomo, degli gnomi"},
               {u"[un] [proper][f]Roma, [il]", u"la Roma, "},
               {u"2[plur] cane[i], amica[hi], re[_]", u"2 cani, amichi, r"},
           });
}

TEST(TextFixup, Spanish)
{
    Expect(
        LANGUAGE_SPANISH,
        {
            {u"[un] [f]espada, [el] [pm]perros, [el] 2[plur] [f]espada[s]", u"una espada, los perros, las 2 espadas"},
            {u"[un] [proper][f]Alba, [un] [u]agua", u"la Alba, agua"},
            {u"[el] [m]perro y [pf]aves, [el] [pf]aves y 1[sing] perro", u"el perro y aves, las aves y 1 perro"},
        });
}

TEST(TextFixup, Korean)
{
    Expect(LANGUAGE_KOREAN, {
                                {u"검[이가] 나무[이가] 3[이가] 2[이가] A[이가]", u"검이 나무가 3이 2가 A이(가)"},
                                {u"검[으로로], [을를]", u"검으로, 을"},
                                {u"칼[으로로] 칼[을를] 1[으로로] 3[으로로]", u"칼로 칼을 1로 3으로"},
                            });
}

TEST(TextFixup, SeparatesThousands)
{
    EXPECT_EQ(Fix(u"1[sep]234[sep]567", LANGUAGE_ENGLISH), u"1,234,567");
    EXPECT_EQ(Fix(u"1[sep]234", LANGUAGE_GERMAN), u"1.234");
    EXPECT_EQ(Fix(u"1[sep]234", LANGUAGE_POLISH), u"1\u00A0234") << "a comma would begin decimals";
    EXPECT_EQ(Fix(u"[nosep]1[sep]234[sep]567 1[sep]234", LANGUAGE_ENGLISH), u"1234567 1,234");
}

TEST(TextFixup, KnowsWhomTheTextSpeaksAbout)
{
    EXPECT_EQ(Fix(u"A hero[f:\"heroine\"]", LANGUAGE_ENGLISH, 0), u"A hero");
    EXPECT_EQ(Fix(u"A hero[f:\"heroine\"]", LANGUAGE_ENGLISH, 1), u"A heroine");
    EXPECT_EQ(Fix(u"A hero[f:\"heroine\"]\x1\x3[male]", LANGUAGE_ENGLISH, 1), u"A hero");
    EXPECT_EQ(Fix(u"A hero[f:\"heroine\"]\x1\x3[female][male]", LANGUAGE_ENGLISH, 0), u"A heroine");
}

TEST(TextFixup, OtherLanguagesFallBackOnEnglish)
{
    EXPECT_EQ(Fix(u"[the] 2[plur] miecz[s]", LANGUAGE_POLISH), u"the 2 mieczs");
}

TEST(TextFixup, CopiesWhatIsNoTag)
{
    Expect(LANGUAGE_ENGLISH, {
                                 {u"<c=@red[sep]>an[s]</c>", u"<c=@red,>an</c>"},
                                 {u"\\[the\\] a\\\\b", u"[the] a\\b"},
                                 {u"[foo] [] [\"] [the", u"[foo] [] [\"] [the"},
                                 {u"[a[lbracket]b]", u"[a[b]"},
                                 {u"[an] <apple", u"an <apple"},     // markup without an end is text
                                 {u"end\\", u"end\\"},
                                 {u"one\x1\x3two", u"onetwo"},
                             });
}
