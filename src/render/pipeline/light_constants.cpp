/*
 * Turns the lights of the culling results into global shader vectors, arrays and keywords, all
 * recorded into a command buffer. SetupMainLight decides the mixed lighting state that SetupShadow
 * reads, so it has to run before it. SetupAdditionalLight first renumbers the index map of the
 * culling results and then fills its arrays in the same order, so that a number in the map and a
 * slot in the arrays mean the same light. Fading by range and cone is worked out in one function
 * for the main light and the others alike.
 */
#include "render/pipeline/light_constants.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>
#include <glm/trigonometric.hpp>

#include "engine/scene/transform.h"

using engine::LightType;
using engine::vec3;
using engine::vec4;
using engine::gpu::Name;

/// How it fades with the distance (x, y) and towards the edge of its cone (z, w).
static vec4 FadeOf(const engine::VisibleLight& visible) {
    // These values suit a directional light, which fades neither with distance nor towards an
    // edge.
    vec4 fade(0, 1, 0, 1);
    if (visible.type != LightType::Directional) {
        // A light without range lights nothing, and divides by nothing.
        float square = std::max(visible.range * visible.range, 0.0001f);
        // The square cancels out in y, which is 1 / 0.36 or about 2.78 for any range; only x
        // depends on it. A range of 10 gives x = 0.01.
        fade.x = 1 / square;
        fade.y = -square / (0.64f * square - square);
    }
    if (visible.type == LightType::Spot) {
        engine::Light* light = visible.light.Get();
        float half = glm::radians(visible.spotAngle) / 2;
        // Without a Light to ask, the inner cone is derived from the outer one: its tangent is
        // 46/64 of the outer tangent. For a spot angle of 60 degrees, half is 30, and the inner
        // angle comes to about 45.
        float inner = light ? glm::radians(light->innerSpotAngle) : 2 * std::atan(std::tan(half) * 46 / 64);
        // With these two numbers, cosine * z + w is 0 at the outer edge and 1 at the inner one.
        // For 60 degrees outside and 45.07 inside, k is 1 / (0.9236 - 0.8660), about 17.4, and w
        // about -15. The lower bound of 0.001 keeps k finite when both cones are equal.
        float cosOuter = std::cos(half), k = 1 / std::max(0.001f, std::cos(inner / 2) - cosOuter);
        fade.z = k, fade.w = -cosOuter * k;
    }
    return fade;
}

void LightConstants::SetupMainLight(engine::CommandBuffer& cmd, ContextStatus& status) {
    auto& lights = status.cullingResults->lights;
    if (lights.empty()) return;
    // Reset for each camera, since the object outlives the call and SetupShadow would otherwise
    // act on the state of an earlier light.
    mixedLightingSetup = MixedLightingSetup::None;
    // The clamp keeps the access inside the list: an index of -1 reads the first light, one past
    // the end the last.
    auto& main = lights[size_t(std::clamp(status.mainLightIndex, 0, int(lights.size()) - 1))];
    // The fourth number tells the two kinds apart: 0 marks a direction, pointing from the scene to
    // the light, and 1 marks a place.
    if (main.type == LightType::Directional)
        lightDirection = mainLightPosition = vec4(-main.Forward(), 0);
    else
        mainLightPosition = vec4(main.Position(), 1);
    mainLightColor = main.finalColor;
    engine::Light* light = main.light.Get();
    // The strength is 0 if the light casts no shadow or if no Light stands behind the visible one,
    // so that case needs no branch of its own.
    shadowParam = {light && light->shadows != engine::LightShadows::None ? light->shadowStrength : 0,
                   softShadow ? 1 : 0, 0, 0};
    static const Name position{"_MainLightPosition"}, color{"_MainLightColor"}, shadow{"_MainLightShadowParams"},
        mixed{KeywordStrings::_MIXED_LIGHTING_SHADOWMASK}, mask{KeywordStrings::SHADOWS_SHADOWMASK};
    cmd.SetGlobalVector(KeywordIds::Get()._LightDirectionId, lightDirection);
    cmd.SetGlobalVector(position, mainLightPosition);
    cmd.SetGlobalVector(color, mainLightColor);
    cmd.SetGlobalVector(shadow, shadowParam);
    if (light && light->baking == engine::LightBaking::Mixed &&
        light->mixedLighting == engine::MixedLighting::ShadowMask && light->shadows != engine::LightShadows::None)
        mixedLightingSetup = MixedLightingSetup::ShadowMask;
    bool masked = mixedLightingSetup == MixedLightingSetup::ShadowMask;
    // Both keywords are set on every call, on or off, because a keyword left alone would keep the
    // value of the last camera.
    CoreUtils::SetKeyword(cmd, mixed, masked);
    CoreUtils::SetKeyword(cmd, mask, masked);

    static const Name lamp{KeywordStrings::MAIN_LAMP}, baked{KeywordStrings::BAKED_SUN}, fade{"eng_MainLightFade"},
        spot{"eng_MainLightSpotDir"};
    bool isLamp = main.type != LightType::Directional;
    CoreUtils::SetKeyword(cmd, lamp, isLamp);
    // A lamp needs its fading and cone direction as well. For a directional light they are not
    // sent, and the keyword set above is off.
    if (isLamp) cmd.SetGlobalVector(fade, FadeOf(main)), cmd.SetGlobalVector(spot, vec4(-main.Forward(), 0));
    // Subtractive lighting is passed on by this keyword alone; mixedLightingSetup stays None for
    // it.
    CoreUtils::SetKeyword(cmd, baked,
                          !isLamp && light && light->baking == engine::LightBaking::Mixed &&
                              light->mixedLighting == engine::MixedLighting::Subtractive);
}

// Rewrites the map in place: the main light gets -1, and each light after it moves down by one to
// close the gap. With main light 1, {0, 1, 2} becomes {0, -1, 1} and the result is 2. The map has
// to be fresh from culling, since a second pass over the same one would shift it again.
int LightConstants::SetupPerObjectLightIndices(ContextStatus& status, int mainLight) {
    auto& map = status.cullingResults->lightIndexMap;
    int skipped = 0, others = 0;
    size_t i = 0;
    for (; i < map.size() && others < kMostLights; ++i) {
        if (int(i) == mainLight)
            map[i] = -1, ++skipped;
        else
            map[i] -= skipped, ++others;
    }
    // Lights beyond the 32nd additional one have no slot in the arrays, so they are marked as
    // unused.
    for (; i < map.size(); ++i) map[i] = -1;
    return status.additionalLightsCount = others;
}

void LightConstants::SetupAdditionalLight(engine::CommandBuffer& cmd, ContextStatus& status, bool perVertex,
                                          int perObjectLimit) {
    static const Name countName{"_AdditionalLightsCount"}, positions{"_AdditionalLightsPosition"},
        colors{"_AdditionalLightsColor"}, attenuations{"_AdditionalLightsAttenuation"},
        spots{"_AdditionalLightsSpotDir"}, probes{"_AdditionalLightsOcclusionProbes"},
        vertexLights{KeywordStrings::_ADDITIONAL_LIGHTS_VERTEX}, pixelLights{KeywordStrings::_ADDITIONAL_LIGHTS};
    int count = SetupPerObjectLightIndices(status, status.mainLightIndex);
    // With no other light the arrays are not sent; a zero count and both keywords off are enough.
    if (count <= 0) {
        cmd.SetGlobalVector(countName, vec4(0));
    } else {
        auto& lights = status.cullingResults->lights;
        size_t i = 0;
        for (size_t j = 0; j < lights.size() && i < kMostLights; ++j) {
            // The slot is filled with a black light before the main light is skipped, and i does
            // not advance then. With main light 1 of three, slot 1 first gets these defaults and
            // then light 2.
            additionalLightPositions[i] = additionalLightSpotDirs[i] = {0, 0, 1, 0};
            additionalLightColors[i] = {0, 0, 0, 1};
            additionalLightAttenuations[i] = {0, 1, 0, 1};
            additionalLightOcclusionProbes[i] = {-1, 1, -1, -1};
            if (int(j) == status.mainLightIndex) continue;
            auto& visible = lights[j];
            engine::Light* light = visible.light.Get();
            additionalLightColors[i] = visible.finalColor;
            additionalLightPositions[i] =
                visible.type == LightType::Directional ? vec4(-visible.Forward(), 0) : vec4(visible.Position(), 1);
            additionalLightAttenuations[i] = FadeOf(visible);
            if (visible.type == LightType::Spot) additionalLightSpotDirs[i] = vec4(-visible.Forward(), 0);
            int channel = light ? light->occlusionChannel : -1;
            // A light with an occlusion channel gives x = channel and y = 0, one without gives x =
            // 0 and y = 1. Channel 2 becomes (2, 0, -1, -1).
            additionalLightOcclusionProbes[i].x = channel == -1 ? 0 : float(channel);
            additionalLightOcclusionProbes[i].y = channel == -1 ? 1 : 0;
            ++i;
        }
        cmd.SetGlobalVectors(positions, additionalLightPositions);
        cmd.SetGlobalVectors(colors, additionalLightColors);
        cmd.SetGlobalVectors(attenuations, additionalLightAttenuations);
        cmd.SetGlobalVectors(spots, additionalLightSpotDirs);
        cmd.SetGlobalVectors(probes, additionalLightOcclusionProbes);
        // What is sent is the limit for each object, not the number of lights found.
        cmd.SetGlobalVector(countName, {float(perObjectLimit), 0, 0, 0});
    }
    // At most one of the two keywords is on, and neither is when there are no additional lights.
    CoreUtils::SetKeyword(cmd, vertexLights, count > 0 && perVertex);
    CoreUtils::SetKeyword(cmd, pixelLights, count > 0 && !perVertex);
}

void LightConstants::SetupShadow(engine::CommandBuffer& cmd, const std::array<engine::ShadowSplit, 4>& splits,
                                 const engine::gpu::TextureDesc&, const ContextStatus&, engine::Camera& camera,
                                 float shadowDistance) {
    static const Name spheres[] = {"_CascadeShadowSplitSpheres0", "_CascadeShadowSplitSpheres1",
                                   "_CascadeShadowSplitSpheres2", "_CascadeShadowSplitSpheres3"},
                      offsets[] = {"_MainLightShadowOffset0", "_MainLightShadowOffset1", "_MainLightShadowOffset2",
                                   "_MainLightShadowOffset3"},
                      radii{"_CascadeShadowSplitSphereRadii"}, matrices{"_MainLightWorldToShadow"},
                      size{"_MainLightShadowmapSize"}, fade{"eng_ShadowFade"}, end{"eng_ShadowEnd"},
                      step{"eng_ShadowStep"}, stepDepth{"eng_ShadowStepDepth"},
                      shadows{KeywordStrings::_MAIN_LIGHT_SHADOWS},
                      cascades{KeywordStrings::_MAIN_LIGHT_SHADOWS_CASCADE}, soft{KeywordStrings::_SHADOWS_SOFT};
    vec4 squares;
    for (int i = 0; i < 4; ++i) {
        cmd.SetGlobalVector(spheres[i], splits[size_t(i)].sphere);
        // Squared radii can be compared with a squared distance, without a root: a radius of 4 is
        // sent as 16.
        squares[i] = splits[size_t(i)].sphere.w * splits[size_t(i)].sphere.w;
    }
    cmd.SetGlobalVector(radii, squares);
    // A distance of 50 gives 0.1; the lower bound avoids a division by zero.
    cmd.SetGlobalFloat(end, 5 / std::max(shadowDistance, 0.001f));
    // The second split's places follow from the first one's; an empty split leaves all to the other.
    auto places = worldToShadow;
    // This works on a copy, so worldToShadow keeps what the caller put there. If the first split
    // is empty and the second is not, both use the second matrix, and the step below becomes scale
    // 1 and offset 0.
    if (splits[0].texel <= 0) places[0] = splits[1].texel > 0 ? places[1] : engine::mat4(0);
    // The matrices are stored by columns, so a row is gathered across three of them. Its length is
    // how far that shadow coordinate moves for one unit in the world.
    auto length = [](const engine::mat4& m, int row) { return glm::length(vec3(m[0][row], m[1][row], m[2][row])); };
    // These values hold when the second split is empty: scale 0 and offset 2 put every position at
    // 2, outside the 0 to 1 of a texture.
    vec3 scale(0), offset(2);
    if (splits[1].texel > 0)
        for (int i = 0; i < 3; ++i) {
            // Gives second = first * scale + offset on each axis, which holds only if both
            // matrices have the same orientation. With row lengths 0.1 and 0.02 the scale is 0.2;
            // with translations 0.3 and 0.5 the offset is 0.5 - 0.3 * 0.2 = 0.44.
            scale[i] = length(places[1], i) / length(places[0], i);
            offset[i] = places[1][3][i] - places[0][3][i] * scale[i];
        }
    cmd.SetGlobalVector(step, {scale.y, offset.x, offset.y, shadowmapSize.w / shadowmapSize.z});
    cmd.SetGlobalVector(stepDepth, {scale.z, offset.z, 0, 0});
    cmd.SetGlobalMatrices(matrices, places);
    cmd.SetGlobalVector(size, shadowmapSize);
    if (softShadow) {
        float x = shadowmapSize.x / 2, y = shadowmapSize.y / 2;
        // The low bit of i picks the sign of x and the next bit that of y, which gives the four
        // corners (-,-), (+,-), (-,+) and (+,+).
        for (int i = 0; i < 4; ++i) cmd.SetGlobalVector(offsets[i], {i & 1 ? x : -x, i & 2 ? y : -y, 0, 0});
    }
    if (mixedLightingSetup == MixedLightingSetup::ShadowMask) {
        vec3 ahead = camera.GetTransform().Forward();
        // The centre lies ahead of the camera at its own height, as the view direction is
        // flattened first. For a shadow distance of 60 it is about 16 units away.
        vec3 center =
            camera.GetTransform().Position() + engine::Normalized({ahead.x, 0, ahead.z}) * (0.26666f * shadowDistance);
        cmd.SetGlobalVector(fade, vec4(center, 5 / std::max(shadowDistance, 0.001f)));
    }
    // Both are switched on however many splits are filled; an empty split is expressed by the
    // matrices and the step instead.
    CoreUtils::SetKeyword(cmd, shadows, true);
    CoreUtils::SetKeyword(cmd, cascades, true);
    CoreUtils::SetKeyword(cmd, soft, softShadow);
}
