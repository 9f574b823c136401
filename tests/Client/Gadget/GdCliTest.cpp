#include "Client/Gadget/GdCli.h"
#include "Client/ClientRun.h"
#include "Events/ChatEvents.h"
#include "Messages/GadgetMsg.h"
#include "Text/TextNames.h"

using GdCli = ClientRun;

TEST_F(GdCli, KindsAreKnownByTheirNumbers)
{
    const std::u16string name = Coded(TEXT_GUILD);
    Receive(In::GadgetDefine{.kind = 40, .modelFile = FileId{7}, .flags = 2, .scale = 50, .name = name.c_str()});
    Receive(In::GadgetDefine{.kind = 40, .modelFile = FileId{8}, .flags = 4, .scale = 50, .name = u""});
    EXPECT_EQ(GdCliKindGet(40).modelFile, FileId{8});
    EXPECT_EQ(std::u16string(GdCliKindGet(40).name), name);
    EXPECT_EQ(GdCliKindGet(39).modelFile, FILE_ID_NONE);
    Receive(In::GadgetDefineHidden{.kind = 40});
    EXPECT_EQ(GdCliKindGet(40).flags, 1u);
    Receive(In::GadgetDefine{.kind = ~0u, .name = name.c_str()});
    EXPECT_FALSE(GdCliKindGet(~0u).name);
}

TEST_F(GdCli, WhatTheySayComesInPieces)
{
    static std::vector<std::u16string> s_said;
    s_said.clear();
    Heard::Answer<Conversation>([](Conversation& said) { s_said.push_back(said.text ? said.text : u"nothing"); });
    const std::u16string text(CodedText{TEXT_STRING, Str1({TEXT_NUMBER, Num1(70000)})});
    Receive(In::GadgetDialogPiece{.text = text.substr(0, 2).c_str()});
    Receive(In::GadgetDialogPiece{.text = text.substr(2).c_str()});
    Receive(In::GadgetDialogText{.agent = AgentId{4}});
    Receive(In::GadgetDialogText{.agent = AgentId{4}});
    EXPECT_EQ(s_said, std::vector<std::u16string>({text, u"nothing"}));
}
