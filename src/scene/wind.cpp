/*
 * Turns wind, trodden grass, gusts and flowing pictures into values that shaders read. The two
 * wind components and the flower field write to the one table of global values behind WindValues,
 * while FlowTime writes to a material. LocalWind also takes the player's position from that table,
 * so it has to be there before the frame's step. A gust spans many frames: a routine waits and
 * sets the course, then StepGust moves it.
 */
#include "scene/wind.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

#include "engine/base/random.h"
#include "engine/graphics/graphics.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

using engine::vec3;
using engine::vec4;

static engine::gpu::PropertyTable& WindValues() {
    return engine::Graphics::Current().globals;
}

void GlobalWind::Publish() {
    if (windDirection == lastWindDirection && windPower == lastWindPower) return;
    lastWindDirection = windDirection, lastWindPower = windPower;
    float angle = glm::radians(windDirection);
    // The vector's length is the power: 90 degrees and power 2 give about (0, 0, 2).
    wind = windPower * vec3(std::cos(angle), 0, std::sin(angle));
    WindValues().SetVector("_WindDirection", vec4(wind, 0));
}

// --- trodden grass --------------------------------------------------------------------------------------------------

void LocalWind::WhenStarted() {
    // own_ remembers that the material was made here, so that WhenEnded destroys that one and
    // leaves an assigned one alone.
    if (!windUpdateMaterial) windUpdateMaterial = own_ = engine::Material::Make("KTVM/Scene/LocalWind");
    windTexture = engine::SelfUpdatingTexture::Make("Local Wind Texture", 256, 256, windUpdateMaterial.Get());
    WindValues().SetTexture("_WindTexture", windTexture->Gpu());
}

void LocalWind::EachFrame(float) {
    if (!windTexture || !windUpdateMaterial) return;
    vec3 player(WindValues().GetVector("_MainPlayerPosition"));
    // floor rounds down below zero too, so the corner has the block's least x and z: a player at x
    // 47, z -5 gets (30, 0, -30).
    center = vec3(std::floor(player.x / BLOCK_SIZE), 0, std::floor(player.z / BLOCK_SIZE)) * BLOCK_SIZE;
    WindValues().SetVector("_LocalWindCenter", vec4(center, 0));
    vec3 way = player - lastPlayerPos;
    float length = glm::length(way);
    // Standing still keeps the last direction and takes 0.02 off its strength each frame, so 1
    // fades to 0 in about 50 frames. The threshold also keeps the division away from a zero
    // length.
    if (length > 0.01f)
        lastWindDirection = vec4(way / length, 1);
    else
        lastWindDirection.w = std::max(lastWindDirection.w - 0.02f, 0.0f);
    lastPlayerPos = player;
    windUpdateMaterial->SetVector("_LocalWindDirection",
                                  vec4(vec3(lastWindDirection) * 0.5f + 0.5f, lastWindDirection.w));
    // The place within the block, from 0 to 1: x 47 and z -5 give about 0.57 and 0.83. The zone
    // flips z to 0.17, and its size is one metre of the block's 30.
    vec3 inside = (player - center) / BLOCK_SIZE;
    windTexture->zones = {
        {}, {.center = {inside.x, 1 - inside.z}, .size = engine::vec2(1 / BLOCK_SIZE), .pass = 1, .swap = true}};
    windTexture->Update();
}

void LocalWind::WhenDestroyed() {
    // A newer LocalWind may have taken Instance in WhenCreated, and then it must stay.
    if (Instance.Get() == this) Instance = nullptr;
}
void LocalWind::WhenEnded() {
    if (windTexture) engine::DestroyNow(windTexture.Get());
    if (own_) engine::DestroyNow(own_.Get());
}

// --- a sea of flowers -----------------------------------------------------------------------------------------------

void FlowerSeaHelper::WhenStarted() {
    bound = engine::Bounds::Empty();
    for (auto* renderer : Owner().GetComponentsBelow<engine::MeshRenderer>(true)) bound.Add(renderer->GetBounds());
}
void FlowerSeaHelper::EachFrame(float seconds) {
    waveParams.x = waveXScale;
    float angle = 2 * engine::pi * windDirection;
    windParams = {std::sin(angle), std::cos(angle), windForce, windSpeed};
    WindValues().SetVector("_WaveParams", waveParams);
    WindValues().SetVector("_WindParams", windParams);
    StepGust(seconds);
}
void FlowerSeaHelper::StepGust(float seconds) {
    // The flag stays set through both the pause and the sweep, so no second routine starts
    // meanwhile. Over an empty field it stays set for good.
    if (!isSpecalWindWaiting) {
        isSpecalWindWaiting = true;
        StartRoutine(WaitForGust(engine::TheRandom().Float(specalWindDurationMin, specalWindDurationMax)));
    }
    if (!isSpecalWindPlaying) return;
    specalWindPosition -= specalWindSpeed * seconds;
    WindValues().SetVector("_SpecalWindParams",
                           {specalWindPosition - specalWindLength, specalWindPosition, specalWindForce, 0});
    if (specalWindPosition < specalWindEnd) isSpecalWindWaiting = isSpecalWindPlaying = false;
}
engine::Routine FlowerSeaHelper::WaitForGust(float seconds) {
    co_await engine::Seconds(seconds);
    if (bound.IsEmpty()) co_return;  // nothing that it could sweep over
    float least = 3e38f, most = -3e38f;
    for (float x : {bound.min.x, bound.max.x}) {
        for (float z : {bound.min.z, bound.max.z}) {
            float along = windParams.x * x + windParams.y * z;
            least = std::min(least, along), most = std::max(most, along);
        }
    }
    // The gust is a band from specalWindLength below its position up to the position. It starts
    // just outside the field and ends once its upper edge has left: with corners from -10 to 10,
    // length 20 and speed 1, it goes from 30 to -10 in 40 seconds.
    specalWindPosition = specalWindStart = most + specalWindLength;
    specalWindEnd = least;
    isSpecalWindPlaying = true;
}

// --- flow -----------------------------------------------------------------------------------------------------------

vec4 FlowTime::FlowAt(double time) const {
    // The axis with the greater speed sets the phase, and the other follows in proportion. With
    // speeds 0.5 and 0.25 and SpaceTime 1 the period is 2: after 1 s the phases are 0.5 and 0.25;
    // after 3 s the phase would be 1.5, which is a rest, so all four values are 0.
    bool xFaster = xSpeed > ySpeed;
    float fast = xFaster ? xSpeed : ySpeed, slow = xFaster ? ySpeed : xSpeed;
    double period = double(SpaceTime) + 1;
    if (fast == 0 || period <= 0) return {0, 0, xScale, yScale};
    auto phase = float(std::fmod(double(fast) * time, period));
    bool rests = phase >= 1;
    if (rests) phase = 0;
    float other = phase * slow / fast;
    return {xFaster ? phase : other, xFaster ? other : phase, rests ? 0 : xScale, rests ? 0 : yScale};
}
void FlowTime::EachFrame(float) {
    engine::Material* material = targetRenderer ? targetRenderer->SharedMaterial() : nullptr;
    // The material is shared, so everything drawn with it flows alike.
    if (material) material->SetVector("_FlowParams", FlowAt(GetWorld().clock.time));
}

DESCRIBE(GlobalWind) {
    type.Base<engine::Component>();
    type.Summary("One wind for the whole scene.");
    type.Fields<&GlobalWind::windDirection, &GlobalWind::windPower>();
    type.States<&GlobalWind::wind>();
}
DESCRIBE(LocalWind) {
    type.Base<engine::Component>();
    type.Summary("Grass that lies down where the main player walks.");
    type.Fields<&LocalWind::windUpdateMaterial>();
    type.States<&LocalWind::windTexture, &LocalWind::center>();
    type.Statics<&LocalWind::Instance>();
}
DESCRIBE(FlowerSeaHelper) {
    type.Base<engine::Component>();
    type.Summary("Waves and gusts over a field of flowers.");
    type.Fields<&FlowerSeaHelper::windDirection, &FlowerSeaHelper::windForce, &FlowerSeaHelper::windSpeed,
                &FlowerSeaHelper::waveXScale, &FlowerSeaHelper::specalWindForce, &FlowerSeaHelper::specalWindLength,
                &FlowerSeaHelper::specalWindSpeed, &FlowerSeaHelper::specalWindDurationMin,
                &FlowerSeaHelper::specalWindDurationMax>();
    type.States<&FlowerSeaHelper::windParams, &FlowerSeaHelper::waveParams, &FlowerSeaHelper::isSpecalWindWaiting,
                &FlowerSeaHelper::isSpecalWindPlaying, &FlowerSeaHelper::specalWindPosition>();
}
DESCRIBE(FlowTime) {
    type.Base<engine::Component>();
    type.Summary("Lets the picture of a surface flow, with rests.");
    type.Fields<&FlowTime::xSpeed, &FlowTime::ySpeed, &FlowTime::xScale, &FlowTime::yScale, &FlowTime::SpaceTime>();
    type.States<&FlowTime::targetRenderer>();
}
