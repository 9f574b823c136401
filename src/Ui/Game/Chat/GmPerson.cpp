#include "Ui/Game/Chat/GmPerson.h"

#include "Base/rtl/Str.h"
#include "Client/Chat/CommCli.h"
#include "Client/Friend/Friend.h"
#include "Text/TextNames.h"
#include "Ui/Game/Shared/Window/GmContext.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

namespace
{
constexpr float MOMENT = 2, SILENCE = 30;     // seconds; between two lines about the same person

struct Notice
{
    GmPersonNews news;
    std::u16string person, other, third;
    float left = MOMENT;
    bool isAsBefore = false;     // the person has come and gone meanwhile
};
std::vector<Notice> s_notices;

struct Told
{
    std::u16string person;
    GmPersonNews news;
    float left = SILENCE;
};
std::vector<Told> s_told;     // lately

const GmForgets s_forgets(GmPersonClear);

bool IsSame(const std::u16string& a, const std::u16string& b)
{
    return StrCompareIW(a.c_str(), b.c_str()) == 0;
}

Notice* FindOrAdd(GmPersonNews news, const char16_t* person)
{
    if (!person || !*person)
        return nullptr;
    const auto found =
        std::ranges::find_if(s_notices, [&](const Notice& notice) { return IsSame(notice.person, person); });
    if (found != s_notices.end())
    {
        if (std::exchange(found->news, news) != news)
        {
            found->isAsBefore = !found->isAsBefore;
            found->left = MOMENT;
        }
        return &*found;
    }
    s_notices.push_back({news, person});
    return &s_notices.back();
}

// Each name once.
CodedText Describe(const Notice& notice)
{
    const auto& [news, person, other, third, left, isAsBefore] = notice;
    const auto name = Lit1(person.c_str());
    if (!other.empty() && !IsSame(other, person))
        return third.empty() || IsSame(third, other) || IsSame(third, person)
                   ? CodedText{TEXT_PERSON_WITH_OTHER_NAME, name, Lit2(other.c_str())}
                   : CodedText{TEXT_PERSON_WITH_ALL_NAMES, name, Lit2(other.c_str()), Lit3(third.c_str())};
    if (!third.empty() && !IsSame(third, person))
        return {TEXT_PERSON_WITH_THIRD_NAME, name, Lit2(third.c_str())};
    return {TEXT_PERSON, name};
}

void Announce(const Notice& notice)
{
    const auto person = Str1(Describe(notice));
    CommCliShowText(CHAT_GAME, notice.news == GmPersonNews::IS_HERE ? CodedText{TEXT_IS_HERE, person}
                                                                    : CodedText{TEXT_HAS_GONE, person});
}

// Whoever was told of lately has to wait, and is no news if he is as he was then. Answers whether the notice is done with.
bool TellOrWait(Notice& notice)
{
    if (notice.isAsBefore)
        return true;
    const auto told =
        std::ranges::find_if(s_told, [&](const Told& each) { return IsSame(each.person, notice.person); });
    if (told != s_told.end())
    {
        notice.left = told->left;
        return told->news == notice.news;
    }
    Announce(notice);
    s_told.push_back({notice.person, notice.news});
    return true;
}
}

void GmPersonSetOtherName(GmPersonNews news, const char16_t* person, const char16_t* name)
{
    if (Notice* notice = FindOrAdd(news, person))
        notice->other = name;
}

void GmPersonSetThirdName(GmPersonNews news, const char16_t* person, const char16_t* name)
{
    if (Notice* notice = FindOrAdd(news, person))
        notice->third = name;
}

void GmPersonUpdate(float seconds)
{
    for (Told& told : s_told)
        told.left -= seconds;
    std::erase_if(s_told, [](const Told& told) { return told.left <= 0; });
    for (size_t i = 0; i < s_notices.size();)
        if ((s_notices[i].left -= seconds) <= 0 && TellOrWait(s_notices[i]))
            s_notices.erase(s_notices.begin() + static_cast<ptrdiff_t>(i));
        else
            ++i;
}

void GmPersonForgetStrangers()
{
    const auto isStranger = [](const Notice& notice)
    {
        const FriendEntry* entry = FriendListFind(notice.other.c_str());
        return notice.third.empty() && !(entry && entry->kind == FriendKind::FRIEND);
    };
    std::erase_if(s_notices, isStranger);
}

void GmPersonClear()
{
    s_notices.clear();
    s_told.clear();
}
