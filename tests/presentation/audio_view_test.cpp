/*
 * Plays generated sounds through the audio view and checks which of them are heard after a number
 * of frames. The fixture registers three events of 0.2 seconds with the game's audio and shortens
 * the long play call. Tests step the game and then look at Playing, at the view's own list or at
 * the log; events and buses that don't exist are asked for too.
 */
#include "presentation/audio_view.h"

#include <gmock/gmock.h>

#include "engine/audio/bank.h"
#include "presentation/audio_manager.h"
#include "support/game_test.h"

namespace ZQ::FwGame {
using engine::PlaybackState;

struct AudioViewTest : testing::Test {
    // Needs game to be declared before audio, as the reference is taken from its world.
    AudioViewTest() : audio(game.world.Get<engine::Audio>()) {
        for (const char* path : {"event:/Short", "event:/Other", "event:/Tavern"}) Sound(path, 0.2f);
        view = game.world.NewObject("wolf")->AddComponent<PlayerAudioView>();
    }
    engine::BankEvent& Sound(const char* path, float seconds) {
        auto sound = std::make_shared<engine::SoundData>();
        // 0.2 seconds make 9600 frames, with one sample for each.
        sound->frames = int64_t(seconds * 48000);
        sound->samples.assign(size_t(sound->frames), 1000);
        auto event = engine::Make<engine::BankEvent>();
        event->path = event->id = path;
        event->choices.push_back({0, {sound}});
        audio.AddEvent(event);
        return *event;
    }
    int Play(const std::string& path, bool loop = false, int cd = 0, int trigger = 0, int type = 0) {
        return view->PlayAudioAt(path, 0, 0, 0, {}, loop, cd, trigger, type);
    }
    /// Which of the registered sounds play.
    std::string Playing() {
        std::string all;
        // Loops that wait for their next round are listed too, so each instance is asked. The 7
        // cuts off "event:/".
        for (auto& entry : view->audios)
            if (view->isPlaying(entry->instance.Get())) all += entry->key.substr(7) + " ";
        return all;
    }
    GameTest game;
    engine::Audio& audio;
    PlayerAudioView* view;
};

TEST_F(AudioViewTest, SingleSoundsEndAndLoopsComeBackAfterTheirPause) {
    EXPECT_EQ(Play("event:/Short"), 1);
    EXPECT_EQ(Play("event:/Other", true, 1), 2);
    EXPECT_EQ(Play("event:/Other", true, 1), 2) << "one loop of its kind";
    game.Frames(3);
    EXPECT_EQ(Playing(), "Short Other ");
    game.Frames(6);
    EXPECT_EQ(Playing(), "");
    // A loop stays listed during its pause; the single sound is gone.
    EXPECT_EQ(view->audios.size(), 1u);
    std::string later;
    // Gathered over many frames, because the loop is heard in only some of them.
    for (int i = 0; i < 25; ++i) game.Frames(1), later += Playing();
    EXPECT_THAT(later, testing::HasSubstr("Other"));
    view->StopAudio(2);
    game.Frames(40);
    EXPECT_TRUE(view->audios.empty());
    EXPECT_EQ(Play("event:/Nothing"), 3);  // logged, and silent
    EXPECT_THAT(game.Logged(engine::LogLevel::Error),
                testing::ElementsAre(testing::HasSubstr("EventNotFoundException event:/Nothing")));
    // Playing an unknown event only logs, but this question throws.
    EXPECT_THROW(view->CheckIs3D("event:/Nothing"), engine::EventNotFound);
}

TEST_F(AudioViewTest, TheTavernPutsOthersAside) {
    Play("event:/Short", true), Play("event:/Other", true);
    game.Frames(2);
    Play("event:/Tavern", true, 0, 7, 2);
    // The others fall silent at once, while the tavern is first heard after a later frame.
    EXPECT_EQ(Playing(), "");
    game.Frames(2);
    EXPECT_EQ(Playing(), "Tavern ");
    view->StopAudio(7);
    game.Frames(20);
    std::string later;  // they come back, each in its own rhythm; the tavern doesn't
    for (int i = 0; i < 20; ++i) game.Frames(1), later += Playing();
    EXPECT_THAT(later, testing::AllOf(testing::HasSubstr("Short"), testing::HasSubstr("Other"),
                                      testing::Not(testing::HasSubstr("Tavern"))));
}

TEST_F(AudioViewTest, MusicGoesOnUntilItIsStopped) {
    int ended = 0;
    view->PlayBGMusic("event:/Short", {});
    game.Frames(10);
    EXPECT_TRUE(view->isBGMPlaying()) << "it begins again";
    // Nothing else asks for the end: with this callback set the music isn't begun again, and the
    // callback runs once.
    view->actionBGMStopped = [&] { ++ended; };
    game.Frames(30);
    EXPECT_EQ(ended, 1);
    EXPECT_FALSE(view->isBGMPlaying());
    EXPECT_EQ(view->curPath, "");
}

TEST_F(AudioViewTest, BusesAreMutedAndMissingOnesNamedOnce) {
    // Must come before AppFacade is asked for the manager.
    game.Add("ZQ.Mgr.AudioManager");
    auto* manager = AppFacade::audioManager();
    manager->MuteAudio(true, "bus:/Nowhere"), manager->SetAudioVolume(1, "bus:/Nowhere");
    EXPECT_THAT(game.Logged(), testing::ElementsAre(testing::HasSubstr("找不到bus:/Nowhere")));
    EXPECT_THROW(manager->PlayOneShot("event:/Nothing"), engine::EventNotFound);
}
}  // namespace ZQ::FwGame
