/*
 * Opens message boxes through the UI manager, from Lua and from C++, and checks their texts,
 * count-down and ways of closing. Box finds the panel at the end of the manager's fixed list and
 * Shown reads a button's label, so a test first asks for a box, lets it settle, and only then
 * looks. The second test has two requests open at once and presses the boxes from the top down.
 */
#include "ui/manager/message_box.h"

#include "assets/async_request_manager.h"
#include "ui/ui_manager_test.h"

namespace ZQ::Mgr {
using Panel::MessageBox;
using Panel::MessageBoxInfo;

class MessageBoxTest : public UIManagerTest {
protected:
    MessageBoxTest() {
        GameConst::LANGUAGES = {{"BTN_OK", "Fine"}, {"BTN_CANCEL", "No"}};
        ui->InitUIPool();
    }
    MessageBox* Box() {
        auto all = ui->fixedPanelList;
        return all.empty() ? nullptr : dynamic_cast<MessageBox*>(all.back().Get());
    }
    // A hidden button gives an empty string, so joining both results shows that just one button is
    // visible.
    static std::string Shown(UIButton& button) {
        return button.Owner().Active() ? button.Owner().Children().front()->GetComponent<engine::Text>()->GetText()
                                       : "";
    }
};

TEST_F(MessageBoxTest, ShowsItsRecordAndCountsDown) {
    game.Lua().DoString(R"(
        local info = ZQ.Panel.MessageBoxInfo.GetMessageInfo("Title", "Text", nil, function(box) pressed = box.object.name end)
        info.autoDelayTimes = 3
        ZQ.AppFacade.uiManager:ShowMessageBox(info))");
    Settle();
    MessageBox* box = Box();
    ASSERT_TRUE(box);
    EXPECT_EQ(box->titleLabel->GetText() + box->contentLabel->GetText(), "TitleText");
    EXPECT_EQ(Shown(*box->btnL) + Shown(*box->btnR), "Fine(3)");
    // A count-down started by each refresh would take more than one off the number in the 21
    // frames below.
    box->RefreshUI(), box->RefreshUI();  // still one count-down
    for (const char* text : {"Fine(2)", "Fine(1)"}) {
        game.Frames(21);
        EXPECT_EQ(Shown(*box->btnR), text);
    }
    // New content must not restart the count: it stays at 1 instead of going back to 3.
    box->RefreshContenet("Later");
    EXPECT_EQ(Shown(*box->btnR), "Fine(1)");
    game.Frames(21);
    EXPECT_EQ(Shown(*box->btnR), "Fine(0)");
    EXPECT_TRUE(game.Lua().DoString("return pressed == 'MessageBox'")[0].Bool());

    // Without actions: the button closes, the back key and the mask do nothing.
    box->SetMessageBoxInfo("t", "c", "Yes", UIAction(), UIAction());
    Escape();
    box->escTrigger->actionClick();
    EXPECT_EQ(Box(), box);
    box->SetProgressBarInfo(0.5f, "50%");
    EXPECT_EQ(box->progressBar->Value(), 0.5f);
    EXPECT_EQ(box->precent->GetText(), "50%");
    box->btnR->actionClick();
    game.Frames(1);
    EXPECT_FALSE(Box());
    EXPECT_THAT(game.Logged(), IsEmpty());
}

TEST_F(MessageBoxTest, RequestsTellWhichButton) {
    auto* requests = static_cast<AsyncRequestManager*>(game.Add("ZQ.Mgr.AsyncRequestManager"));
    auto first = ui->WaitMessageBox("a", "?", std::optional<std::string>("No"), std::optional<std::string>("Yes"));
    // With one text the button to press is btnR, yet the request must not report a right click.
    auto second = ui->WaitMessageBox("b", "?", std::optional<std::string>("OK"));
    requests->StartRequest(first.Get()), requests->StartRequest(second.Get());
    Settle();
    ASSERT_EQ(ui->fixedPanelList.size(), 2u);  // both are there, the later one on top
    Box()->btnR->actionClick();
    EXPECT_TRUE(second->isDone() && !second->isRightButtonClicked);
    EXPECT_FALSE(first->isDone());
    // Both boxes have the same name, so closing the upper one must leave the entry pointing to the
    // lower.
    EXPECT_EQ(ui->name2FixedPanel.at("MessageBox").Get(), Box()) << "the name is that of the box that is left";
    Box()->btnL->actionClick();
    EXPECT_TRUE(first->isDone() && first->isLeftButtonClicked && !first->isRightButtonClicked);
    EXPECT_THAT(ui->fixedPanelList, IsEmpty());
}
}  // namespace ZQ::Mgr
