// A text service of the test's own, current while the object lives.
#pragma once

#include "Base/rtl/Prop.h"
#include "Text/TextInt.h"

#include <gtest/gtest.h>

class TextTest : public testing::Test
{
protected:
    TextTest()
    {
        PropSetContext(m_context);
        PropSetSlot(PropSlot::TEXT, new TextContext);
    }
    ~TextTest() override
    {
        PropSetContext(nullptr);
        PropContextDestroy(m_context);
    }

private:
    PropContext* m_context = PropContextCreate(PROP_EMPTY);
};
