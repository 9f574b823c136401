// Composes texts as the client shows them, from string files that aren't in any archive.
#pragma once

#include "Base/rtl/Prop.h"
#include "Text/TextInt.h"

#include <functional>
#include <string>

class Composer
{
public:
    // Answers the language's string file with that index.
    Composer(uint32_t language, const std::function<std::string(uint32_t index)>& getFile);
    ~Composer();
    Composer(const Composer&) = delete;
    Composer& operator=(const Composer&) = delete;

    // What the formula describes: #793(#45226) is text 793 with text 45226 in it, #712(2, #2118) has a number as well, and
    // #1100("Mira", #45226 + #9 + #45230) somebody's name, and texts that follow each other. In front of it all, "she "
    // tells whom a text speaks about. Empty for anything else.
    std::u16string Compose(const std::u16string& formula);

private:
    PropContext* m_context = PropContextCreate(PROP_EMPTY | PROP_INTERACTIVE);
};
