/*
 * Drives the camera rig through a small world and checks where it ends up: following, walls,
 * drags, settings, close-ups, slow motion, dialogue, roofs and shakes. The fixture builds a player
 * with a head to look at and hangs the rig on the player. Tests reach the rig by direct calls or
 * by messages that pass through Lua, as the game's scripts send them, and then advance frames of
 * 0.05 seconds. Expected values are therefore mostly a speed or duration times a number of frames.
 * Preferences, curves and the game clock are set per test, and the order of sending and stepping
 * matters.
 */
#include "camera/camera_view.h"

#include <gmock/gmock.h>

#include "core/utility/prefs_util.h"
#include "engine/animation/clip_player.h"
#include "engine/graphics/mesh_renderer.h"
#include "engine/input/input.h"
#include "engine/physics/collider.h"
#include "scene/need_hide_obj_list.h"
#include "support/game_test.h"

namespace ZQ::FwGame {
using engine::quat;
using engine::SceneObject;
using engine::vec3;
using engine::vec4;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

/// A rig that looks at a point 1 m above the ground, free unless the test says otherwise. Messages come from scripts.
struct CameraTest : testing::Test {
    // The members below are initialised in the order they are declared, and each uses one above
    // it: the world comes from the game, the objects from the world. Keep that order when adding
    // to them.
    GameTest game;
    engine::World& world = game.world;
    SceneObject* player = world.NewObject("player");
    SceneObject* head = world.NewObject("head", player);
    // The rig's object is a child of the player, so it moves along with the player even when the
    // rig itself does nothing.
    SceneObject* object = world.NewObject("MainCamera", player);
    Utility::CameraData* curves = object->AddComponent<Utility::CameraData>();
    engine::Camera* camera = nullptr;
    CameraView* rig = nullptr;

    CameraTest() {
        // The body of a message is Lua source that is evaluated on the way, so a test can send
        // tables, texts or 0/0 as a script would. Messages the tests listen for are gathered in
        // "told", and take() empties it.
        game.StartScripts(R"(
            told = {}
            function zq_send(name, body)
                return ZQ.AppFacade.instance:SendMessageCommand(name, loadstring("return " .. body)())
            end
            zq = { onMessageOld = function(name, body) table.insert(told, name .. "=" .. tostring(body)) end }
            function hear(name) ZQ.AppFacade.instance:RegisterLuaCommand({ name }) end
            function take() local t = table.concat(told, " ") told = {} return t end)");
        // The preferences come before the rig is made, so that it starts out free at a distance of
        // 10 and does not depend on what an earlier test stored.
        Utility::PrefsUtil::SetInt("cameraMode", 2);
        Utility::PrefsUtil::SetFloat("CAMERA_DISTANCE", 10);
        // Constant curves make the easing easy to reckon: 8 metres a second at whatever distance.
        curves->scaleCameraDistance2Speed = engine::Curve::Constant(8);
        curves->scaleSpeed2DecTime = engine::Curve::Constant(0.3f);
        head->GetTransform().SetLocalPosition({0, 1, 0});
        camera = world.NewObject("Camera", object)->AddComponent<engine::Camera>();
        camera->Owner().tag = "MainCamera";
        world.NewObject("ShakeTarget", object);
        rig = object->AddComponent<CameraView>();
        rig->Init(&head->GetTransform());
        // Target and present distance start out equal, so no easing is under way when a test
        // begins.
        rig->targetDistance = rig->currentDistance;
        rig->targetY = 1;
        Frame();  // it reads the preference
    }
    void Send(const std::string& name, const std::string& body = "nil") {
        game.Lua().CallFunction<void>("zq_send", name, body);
    }
    void Hear(const std::string& name) { game.Lua().CallFunction<void>("hear", name); }
    std::string Told() { return game.Lua().CallFunction<std::string>("take"); }
    // Twenty frames make one second, which is the measure for the frame counts below.
    void Frame(int count = 1, double seconds = 0.05) { game.Frames(count, seconds); }
    vec3 Place() { return object->GetTransform().Position(); }
    float Distance() { return glm::distance(Place(), head->GetTransform().Position()); }
    vec3 Euler() { return object->GetTransform().Euler(); }
};

TEST_F(CameraTest, FollowsWithoutLagAndEasesToItsDistance) {
    Frame();
    EXPECT_NEAR(Distance(), 10, 1e-3);
    player->GetTransform().SetPosition({5, 0, 2});
    Frame();
    EXPECT_NEAR(Distance(), 10, 1e-3);
    rig->SetCameraPosition(30, 90, 0, 12);
    EXPECT_EQ(rig->GetCameraTargetPosition().w, 12);
    EXPECT_NEAR(rig->GetCameraTargetPosition().y, 90, 1e-3);
    // Two frames of 0.05 seconds at 8 metres a second make 0.8, so 10 becomes 10.8. Ten more could
    // cover 4 metres, but the rig stops at the 12 it was told.
    Frame(2);
    EXPECT_NEAR(Distance(), 10.8, 1e-3) << "8 metres a second";
    Frame(10);
    EXPECT_NEAR(Distance(), 12, 1e-3);
    EXPECT_NEAR(Euler().y, 90, 1e-2);

    rig->curScaleSpeed = 0.5f, rig->scaleDirection = 1;
    Frame();
    EXPECT_NEAR(rig->currentDistance, 15, 1e-3) << "12 + 3, which is the most";
    // Zooming moves the target along with the present distance. If it did not, the rig would ease
    // back as soon as the fingers let go.
    EXPECT_EQ(rig->targetDistance, rig->currentDistance);
}

TEST_F(CameraTest, StopsAtWallsAndNeverInsideThem) {
    SceneObject* wall = world.NewObject("wall");
    wall->SetLayer(10);
    // The wall is 1 thick, so its near side is 0.5 in front of its centre, and the rig keeps
    // another 0.2 from it. With the wall at -4 it stands at -3.3, and with the wall at -0.9 at
    // -0.2, still behind the head.
    wall->AddComponent<engine::BoxCollider>()->SetSize({20, 20, 1});
    rig->SetCameraPositionImmediately(0, 0, 0, 6);
    for (float z : {-4.0f, -2.0f, -0.9f}) {  // its near side is half a metre before it
        wall->GetTransform().SetPosition({0, 0, z});
        Frame();
        EXPECT_NEAR(Place().z, z + 0.5f + 0.2f, 0.02) << z;
        // The wall shortens the place and not the wish, which is why one frame is enough to be
        // back at 6 once the wall has gone.
        EXPECT_NEAR(rig->currentDistance, 6, 1e-3) << "it knows where it wants to be";
    }
    wall->GetTransform().SetPosition({0, 50, 0});
    Frame();
    EXPECT_NEAR(Distance(), 6, 1e-3);
    // The rig follows a change of this preference while it runs. Mode 1 is the locked view.
    Utility::PrefsUtil::SetInt("cameraMode", 1);
    wall->GetTransform().SetPosition({0, 0, -2});
    Frame();
    EXPECT_NEAR(Distance(), 6, 1e-3) << "the locked view goes through";
    vec3 before = Euler();
    rig->OnDragCameraStart(), Frame(3), rig->OnDragCamera(100, 0), Frame(5);
    EXPECT_NEAR(Euler().y, before.y, 1e-3) << "and refuses drags";
}

TEST_F(CameraTest, DragsTurnWithinTheLimits) {
    rig->OnDragCameraStart();
    // A drag right after the touch is ignored, so even 1000 pixels leave the pitch at 40. The
    // three frames below get past that wait.
    rig->OnDragCamera(0, -1000);
    EXPECT_NEAR(rig->GetCameraTargetPosition().x, 40, 1e-3) << "too soon after the touch";
    Frame(3);
    rig->OnDragCamera(0, -200);
    EXPECT_NEAR(rig->GetCameraTargetPosition().x, 60, 1e-2);
    // A pitch of 350 is 10 degrees below zero. The drag would carry it further, but it stops at
    // 330, which is -30, so the range goes from -30 to 60.
    rig->SetPitch(350), rig->OnDragCamera(0, 150);
    EXPECT_NEAR(rig->GetCameraTargetPosition().x, 330, 1e-2);
    rig->OnDragCamera(40, 0);
    EXPECT_NEAR(rig->GetCameraTargetPosition().y, 22, 5);
    rig->OnDragCamera(NAN, 0);
    Frame();
    // NaN is unequal to itself, so comparing the place with itself fails if a coordinate has
    // become NaN.
    EXPECT_EQ(Place(), Place()) << "no drag of 0/0 pixels loses the picture";
}

// --- settings --------------------------------------------------------------------------------------------------------

TEST_F(CameraTest, TurnsToWhatIsNotAheadOnTheScreen) {
    // With yaw 0, pitch 40 and distance 10 the rig stands about 7.7 behind the player. The point
    // at z = -5 thus lies between the two, and it still makes the rig turn.
    for (auto [place, turns] : std::vector<std::pair<vec3, bool>>{
             {{0, 0, 20}, false}, {{20, 0, 0}, true}, {{0, 0, -5}, true}, {{0, 0, -20}, true}, {{3, 0, -200}, true}}) {
        Send("CAMERA_AUTO_ROTATE", "{" + engine::Print("targetPosX = {}, targetPosZ = {}", place.x, place.z) + "}");
        EXPECT_EQ(rig->needAutoRotate, turns) << place.x << ", " << place.z;
        // Stops the turn before the next place is tried, so that needAutoRotate tells of that
        // place alone.
        Send("CAMERA_AUTO_ROTATE_STOP");
    }
}

TEST_F(CameraTest, SettingsGlideOrJump) {
    // Each curve gives a time equal to the change, up to 1. A turn of 45 degrees or a field of
    // view 20 narrower therefore takes one second, that is 20 frames.
    for (auto* curve :
         {&curves->dis2TimeInCVM, &curves->pos2TimeInCVM, &curves->rotateAngle2TimeInCVM, &curves->fov2TimeInCVM})
        *curve = engine::Curve::Line(0, 0, 1, 1);
    camera->fieldOfView = 60;
    Send("CHANGE_VIEW_MODE", "{cameraData={defaultDistance=6, changeAngle={x=0,y=45,z=0}, FOV=40, maxDistance=8}}");
    EXPECT_TRUE(rig->changeViewMode);
    // Halfway through, the field of view has gone from 60 to 50 on its way to 40. The distance is
    // at 9 because it goes from 10 to the maximum of 8, not to the default of 6.
    Frame(10);
    EXPECT_NEAR(camera->fieldOfView, 50, 2);
    EXPECT_NEAR(rig->currentDistance, 9, 0.2) << "what was saved, within the limits";
    rig->ScaleCamera(-5);
    EXPECT_EQ(rig->curScaleSpeed, 0) << "no zooming meanwhile";
    Frame(12);
    EXPECT_FALSE(rig->changeViewMode);
    EXPECT_NEAR(rig->currentDistance, 8, 1e-3);
    EXPECT_NEAR(Euler().x, 40, 0.1) << "an angle of 0 keeps the present one";
    EXPECT_NEAR(Euler().y, 45, 0.1);

    // With "immediate" the values hold as soon as the message has been handled, so no frame is run
    // before the checks.
    Send("CHANGE_VIEW_MODE", "{immediate=true, cameraData={changeAngle={x=20,y=0,z=0}, FOV=30}}");
    EXPECT_FALSE(rig->changeViewMode);
    EXPECT_EQ(camera->fieldOfView, 30);
    EXPECT_NEAR(Euler().x, 20, 0.1);
}

TEST_F(CameraTest, SettingsWithHolesAndTextsLeaveItUsable) {
    game.Logged();
    // Neither a message without a body nor one without cameraData may change anything; each leaves
    // one line in the log.
    Send("CHANGE_VIEW_MODE");
    Send("CHANGE_VIEW_MODE", "{}");
    EXPECT_THAT(game.Logged(), testing::SizeIs(2));
    // Three values are unusable and are logged by name: a text for a number and two 0/0. The rest
    // of the message is still read, and the distance stays at 10.
    Send("CHANGE_VIEW_MODE",
         "{immediate=true, cameraData={minDistance=9, maxDistance='near', FOV=0/0, disScaleTimeInCVM=0, "
         "changeAngle={x=0/0,y=0,z=0}, defaultDistance=12}}");
    EXPECT_THAT(game.Logged(), ElementsAre(HasSubstr("maxDistance"), HasSubstr("FOV"), HasSubstr("changeAngle")));
    Frame(3);
    EXPECT_NEAR(Distance(), 10, 0.1);
    EXPECT_GT(camera->fieldOfView, 10);
    // The limits contradict each other here, and the minimum wins: the distance becomes 9. A field
    // of view of 720 is brought below 180.
    Send("CHANGE_VIEW_MODE", "{immediate=true, cameraData={minDistance=9, maxDistance=3, FOV=720}}");
    Frame();
    EXPECT_NEAR(Distance(), 9, 1e-3);
    EXPECT_LT(camera->fieldOfView, 180);
    Send("CAMERA_CHANGE_MODE", "'far'");
    EXPECT_THAT(game.Logged(), ElementsAre(HasSubstr("far")));
}

TEST_F(CameraTest, ModesComeFromTheListByNumber) {
    // The 7 is not a table and is dropped, so three entries remain and the later ones move up: 0
    // is the close-up, 1 has distance 5 and 2 has distance 7.
    Send("CAMERA_MODE_DATA_SET",
         "{{cameraData={defaultDistance=2}}, 7, {immediate=true, cameraData={defaultDistance=5, id=1008}}, "
         "{immediate=true, cameraData={defaultDistance=7}}}");
    EXPECT_EQ(rig->cameraDataList.size(), 3u);
    EXPECT_EQ(rig->defaultDistance, 5) << "the preference names the first after the close-up";
    // The number may also arrive as text, and here it is the place in the list, counted from 0.
    Send("CAMERA_CHANGE_MODE", "'2'");
    EXPECT_EQ(rig->defaultDistance, 7);
    // There is no entry 9, so the settings stay as they were, yet currentDataIndex remembers the
    // 9. Going to the close-up with 0 does not overwrite it either.
    Send("CAMERA_CHANGE_MODE", "9");
    EXPECT_EQ(rig->defaultDistance, 7);
    Send("CAMERA_CHANGE_MODE", "0");
    EXPECT_TRUE(rig->inNearMode);
    EXPECT_EQ(rig->currentDataIndex, 9);
}

// --- close-up --------------------------------------------------------------------------------------------------------

TEST_F(CameraTest, ZoomingInLeadsToTheFaceAndBack) {
    int entered = 0, left = 0;
    rig->OnEnterCloseShot.Add([&] { ++entered; });
    rig->OnLeaveCloseShot.Add([&] { ++left; });
    rig->currentDistance = rig->targetDistance = 5.5f;
    // While the close-up is forbidden, zooming in from 5.5 ends at 6, the nearest distance
    // allowed, and does not lead to the face.
    Send("CAMERA_FORBID_PHOTO_MODEL", "true");
    rig->ScaleCamera(-5), Frame();
    EXPECT_EQ(rig->currentDistance, 6);
    EXPECT_FALSE(rig->inNearMode);

    Send("CAMERA_MODE_DATA_SET", "{{cameraData={minDistance=1}}, {immediate=true, cameraData={maxDistance=12}}}");
    Send("CAMERA_FORBID_PHOTO_MODEL", "false");
    rig->currentDistance = rig->targetDistance = 5.5f;
    rig->ScaleCamera(0), Frame();
    EXPECT_FALSE(rig->inNearMode) << "both fingers went the same way";
    // The way in takes time: after 13 frames the rig is still on its way, and 4 frames later it
    // has arrived. The callback has then been called once.
    rig->ScaleCamera(-5), Frame(13);
    EXPECT_EQ(rig->nearStep, CameraView::ToStepOne);
    Frame(4);
    EXPECT_EQ(rig->nearStep, CameraView::StepOne);
    EXPECT_EQ(entered, 1);
    EXPECT_NEAR(Distance(), rig->nearModeDist1, 0.05);
    rig->ScaleCamera(5), Frame();
    EXPECT_EQ(rig->nearStep, CameraView::StepOne) << "only the message leads out";
    // Leaving is told at once, before a frame has run, while the way back to the ordinary distance
    // still takes its time.
    Send("OUT_NEAR_MODE");
    EXPECT_FALSE(rig->inNearMode);
    EXPECT_EQ(left, 1);
    Frame(40);
    EXPECT_GT(Distance(), 6);
}

TEST_F(CameraTest, TheCloseUpsSettingsComeFirstAndThenTheGlide) {
    int entered = 0, left = 0;
    rig->OnEnterCloseShot.Add([&] { ++entered; });
    rig->OnLeaveCloseShot.Add([&] { ++left; });
    // The times grow to 1 second at a change of 0.5, so both the turn and the approach are slow
    // enough for a jump to show between two frames.
    curves->rotateAngle2TimeInCVM = curves->dis2TimeInCVM = engine::Curve::Line(0, 0, 0.5f, 1);
    Send("CAMERA_MODE_DATA_SET", "{{cameraData={minDistance=1, changeAngle={x=10, y=150, z=0}}}}");
    rig->currentDistance = rig->targetDistance = 5.5f;
    rig->ScaleCamera(-5);
    float most = 0, before = Euler().y;
    for (int i = 0; i < 40 && !entered; ++i) {
        Frame();
        // The exchange hands back the last yaw and stores the present one. The remainder folds the
        // difference into -180 to 180, so going from 359 to 1 counts as 2 degrees and not as 358.
        most = std::max(most, std::abs(std::remainder(Euler().y - std::exchange(before, Euler().y), 360.0f)));
    }
    EXPECT_EQ(entered, 1);
    EXPECT_LT(most, 30) << "it never jumps back";
    rig->StopCal();
    EXPECT_EQ(left, 1) << "a close shot ends when the rig comes to rest";
}

// --- what has to end -------------------------------------------------------------------------------------------------

TEST_F(CameraTest, SlowMotionAlwaysEnds) {
    // The duration counts game time, which runs at a tenth here: 0.5 seconds take 5 real ones, or
    // 100 frames. The checks stand at 98 and 102 to leave room for rounding.
    auto start = [&] { Send("TIME_SCALE_MODE", "{duration=0.5, angle=10, timeScale=0.1, position={x=3,y=0,z=0}}"); };
    float yaw = Euler().y;
    start();
    EXPECT_EQ(world.clock.timeScale, 0.1f);
    Frame(98);
    EXPECT_EQ(world.clock.timeScale, 0.1f) << "half a second of game time are five of ours";
    Frame(4);
    EXPECT_EQ(world.clock.timeScale, 1);
    // The turn of 10 degrees goes towards smaller angles, and Euler angles are given from 0 to
    // 360, hence 350.
    EXPECT_NEAR(Euler().y, yaw + 350, 0.5);
    // At a scale of 0 no game time passes, so a duration counted in it could not run out by
    // itself. The clock still has to run again within two frames.
    Send("TIME_SCALE_MODE", "{duration=0, timeScale=0}"), Frame(2);
    EXPECT_EQ(world.clock.timeScale, 1);
    // Disabling the rig or bringing it to rest while time is slowed has to give the clock back.
    // Otherwise the whole game would stay slow with nobody left to end it.
    start(), rig->SetEnabled(false);
    EXPECT_EQ(world.clock.timeScale, 1);
    rig->SetEnabled(true), start(), rig->StopCal();
    EXPECT_EQ(world.clock.timeScale, 1);
}

// The focus is what the camera opens walls for. It has to be cleared whenever the rig stops
// leading the camera, and set again once it is enabled and has run a frame.
TEST_F(CameraTest, WallsOpenBeforeThePlayerOnlyWhileItFollows) {
    EXPECT_EQ(camera->focus, &head->GetTransform());
    rig->SetEnabled(false);  // as a cutscene does
    EXPECT_FALSE(camera->focus);
    rig->SetEnabled(true), Frame();
    EXPECT_TRUE(camera->focus);
    Send("DISABLE_MAIN_CAMERA");
    EXPECT_FALSE(camera->focus);
}

TEST_F(CameraTest, AtRestItHearsNothingMore) {
    rig->StopCal();
    vec3 before = Place();
    Hear("nothing");
    Send("CAMERA_SET_POSTION", "{immediate=true, angle={x=0,y=90,z=0}, distance=3}");
    Send("CAMERA_SHAKE", "'hit'");
    rig->DragCamera(100, 100);
    Frame(3);
    EXPECT_EQ(Place(), before);
    // No frame is run here: the object moves just by being a child of the player.
    player->GetTransform().SetPosition({1, 0, 0});
    EXPECT_NEAR(Place().x, before.x + 1, 1e-4) << "it rides on what it hangs on";
    // Placing the rig directly still works at rest and takes effect at once, while the messages
    // and the drag above were ignored.
    rig->SetCameraPositionImmediately(10, 0, 0, 4);
    EXPECT_NEAR(Distance(), 4, 1e-3) << "and scripts place it";
}

TEST_F(CameraTest, FrozenTwiceItStillKnowsWhomItFollowed) {
    Send("CAMERA_BITE_END");
    EXPECT_EQ(rig->lookAtTransform, &head->GetTransform()) << "nobody was followed instead";
    // The second freeze comes while nothing is being followed. It must not overwrite what the
    // first one remembered, or unfreezing would not lead back to the head.
    Send("CAMERA_FREEZE"), Send("CAMERA_FREEZE");
    vec3 before = Place();
    player->GetTransform().SetPosition({0, 0, 0}), Frame(2);
    EXPECT_EQ(Place(), before);
    // A frozen rig can still be placed by this message, without a frame.
    Send("CAMERA_SET_FREEZE", "{pos={x=1,y=2,z=3}, angle={x=0,y=90,z=0}}");
    EXPECT_EQ(Place(), vec3(1, 2, 3));
    Send("CAMERA_UNFREEZE"), Frame();
    EXPECT_NEAR(Distance(), 10, 1e-3);
    engine::Destroy(head);
    Frame(2);
    EXPECT_THAT(game.Logged(), IsEmpty()) << "whom it follows may die";
}

// --- dialogue and timed changes --------------------------------------------------------------------------------------

TEST_F(CameraTest, ChangesTakeTheirTime) {
    camera->fieldOfView = 40;
    // From 40 to 25 in 2 seconds: after 20 frames half of the 15 degrees are gone, which gives
    // 32.5. The 21 frames that follow reach just past the end, where the value is exactly 25.
    Send("ADJUST_CAMERA_FOV", "{duration=2, fov=25}");
    Frame(20);
    EXPECT_NEAR(camera->fieldOfView, 32.5, 0.1);
    Frame(21);
    EXPECT_EQ(camera->fieldOfView, 25);
    // A duration of 0 must not be divided by; the new value is simply there in the next frame.
    Send("ADJUST_CAMERA_FOV", "{duration=0, fov=50}"), Frame();
    EXPECT_EQ(camera->fieldOfView, 50);

    Send("ENTER_CLOSE_UP_DIALOG");
    float yaw = Euler().y;
    Send("ADJUST_CAMERA_ROT", "{duration=1, dir=-1, angles=90}");
    Frame(10);
    EXPECT_NEAR(Euler().y, yaw + 360 - 45, 0.5);
    // Stopping does not leave the turn where it is, at 45 degrees, but completes it to the full
    // 90.
    Send("STOP_ADJUST_CAMERA_ROT");
    EXPECT_NEAR(Euler().y, yaw + 360 - 90, 0.5);
}

TEST_F(CameraTest, ThePhoneLooksRoundWithinAWindow) {
    auto& input = world.Get<engine::Input>();
    quat held = engine::FromEuler({-60, 0, 0});
    // An attitude is fed before the dialogue begins, so the turns below start from a known pose of
    // the phone.
    input.FeedAttitude(held);
    Send("ENTER_CLOSE_UP_DIALOG");
    Send("SET_CLOSE_UP_DIALOG_CAMERA", "{center={x=0,y=1,z=0}, yaw=20, pitch=20, gyroSensitive=1}");
    // Lets the camera come to rest in the dialogue's view first, since the angle and distance read
    // next are what the turns are measured against.
    Frame(30);
    vec3 start = Euler();
    float turned = 0, distance = Distance();
    for (int i = 1; i <= 60; ++i) {  // 60 degrees about the vertical axis
        input.FeedAttitude(engine::AngleAxis(float(i), {0, 0, 1}) * held);
        Frame();
        turned = std::max(turned, engine::Angle(engine::FromEuler(start), object->GetTransform().Rotation()));
    }
    // The phone turns 60 degrees, but the window allows 20 to a side, so the greatest angle has to
    // come near that and not pass it.
    EXPECT_GT(turned, 12);
    EXPECT_LT(turned, 21);
    EXPECT_NEAR(Distance(), distance, 0.05) << "round the centre";
    EXPECT_NEAR(Euler().z, 0, 0.1);
    Send("RESUME_CLOSE_UP_DIALOG_CAMERA");
    EXPECT_FALSE(input.gyroscopeEnabled);
}

// --- roofs -----------------------------------------------------------------------------------------------------------

TEST_F(CameraTest, RoofsFadeAndComeBack) {
    Hear("MAINPLAYER_ISIN_OCCLUDER");
    // Builds a roof whose visible part and collider are separate objects. The rig finds the shape
    // by its layer and tag, and hideList names what has to fade. The returned function reads the
    // alpha of the renderer's own material, so it is valid as long as the roof exists.
    auto roof = [&](const char* name, float x) {
        SceneObject* shown = world.NewObject(name);
        auto* renderer = shown->AddComponent<engine::MeshRenderer>();
        renderer->SetSharedMaterial(engine::Material::Make("Kalvo/Standard/Unlit"));
        SceneObject* shape = world.NewObject("shape", shown);
        shape->SetLayer(12), shape->tag = "HideObj";
        shape->AddComponent<engine::BoxCollider>()->SetSize({4, 1, 20});
        shape->AddComponent<NeedHideObjList>()->hideList = {shown};
        shown->GetTransform().SetPosition({x, 3, 0});
        return [renderer] { return renderer->OwnMaterial()->GetColor("_Color").a; };
    };
    // The roofs are 4 wide, so the first covers x from -2 to 2 and the second from 8 to 12. At x =
    // 30 the player is under neither.
    auto first = roof("first", 0), second = roof("second", 10);
    Frame();
    // Fading takes one second, so one frame takes 0.05 off the alpha. The 22 frames below are a
    // little more than the whole way.
    EXPECT_NEAR(first(), 0.95f, 1e-3);
    EXPECT_EQ(Told(), "MAINPLAYER_ISIN_OCCLUDER=true");
    rig->StopCal();  // it goes on at rest
    Frame(22);
    EXPECT_EQ(first(), 0);
    // The message is sent on a change, not in each frame, so nothing new has come.
    EXPECT_EQ(Told(), "");
    player->GetTransform().SetPosition({10, 0, 0});
    Frame(3);
    EXPECT_EQ(second(), 1);
    player->GetTransform().SetPosition({30, 0, 0});
    Frame(10);
    // Going from the first roof to the second told nothing, since the player was under a roof both
    // times. The one message is for coming out.
    EXPECT_EQ(Told(), "MAINPLAYER_ISIN_OCCLUDER=false");
    EXPECT_NEAR(first(), 0.5f, 1e-3);
    Frame(11);
    EXPECT_EQ(first(), 1) << "also by the way under another roof";

    auto hide = [&] {
        player->GetTransform().SetPosition({0, 0, 0});
        Frame(22);
        EXPECT_EQ(first(), 0);
    };
    hide();
    // Resetting shows the roof again at full alpha. The player is still under it, so two frames
    // later it has faded to 0.9.
    Send("RESET_ROOF_ISHIDE_VALUE");
    Frame(2);
    EXPECT_NEAR(first(), 0.9f, 1e-3) << "it fades anew";
    Send("RESET_ROOF_ISHIDE_VALUE"), player->GetTransform().SetPosition({30, 0, 0});  // a leap
    Frame();
    EXPECT_EQ(first(), 1) << "nobody is under it any more";
    hide();
    // Destroying the rig has to restore what it had faded, since the materials belong to the roofs
    // and outlive it.
    DestroyNow(object);
    EXPECT_EQ(first(), 1) << "nobody else would bring it back";
}

// --- shakes ----------------------------------------------------------------------------------------------------------

TEST_F(CameraTest, ShakesAreSmallerFromAfar) {
    // The curve halves the shake, so the target's (0.2, 0.1) moves the camera by (0.1, 0.05). The
    // offset of 1 in z is added in full.
    curves->shakeScaleCurve = engine::Curve::Constant(0.5f);
    object->Find("ShakeTarget")->GetTransform().SetLocalPosition({0.2f, 0.1f, 0});
    rig->setOffset(0, 0, 1);
    EXPECT_NEAR(camera->GetTransform().LocalPosition().x, 0.1f, 1e-5);
    EXPECT_NEAR(camera->GetTransform().LocalPosition().z, 1, 1e-5);
    // Stopping puts the camera back to zero, offset included, although ShakeTarget still stands
    // aside. Resuming reads that target again.
    rig->StopShake(), Frame();
    EXPECT_EQ(camera->GetTransform().LocalPosition(), vec3(0));
    rig->ResumeShake(), Frame();
    EXPECT_NEAR(camera->GetTransform().LocalPosition().y, 0.05f, 1e-5);
}
}  // namespace ZQ::FwGame
