/*
 * Renders shadow casters into a texture with a second camera and hands that texture, through a
 * material, to a projector. WhenStarted creates what wasn't assigned and connects the parts,
 * EachFrame updates the strength and switches the camera, and WhenDestroyed disconnects the parts
 * before it destroys what they used.
 */
#include "scene/project_shadow.h"

#include "engine/graphics/replacement_shader.h"
#include "engine/scene/scene_object.h"
#include "engine/script/describe.h"

void ProjectShadow::WhenStarted() {
    if (!rtt) {
        rtt = engine::Texture::MakeTarget({.width = 512,
                                           .height = 512,
                                           .format = engine::gpu::Format::R8,
                                           .filter = engine::gpu::Filter::Bilinear,
                                           .name = "ProjectShadow"});
    }
    // An assigned material wins; with neither a material nor projectShader, the projector ends up
    // with none.
    if (!material && projectShader) material = engine::Material::Make(projectShader->name);
    if (material) material->SetTexture("_ShadowTex", rtt.Get());
    if (projectCamera) {
        if (cameraReplaceShader) {
            replacement_ = engine::Material::Make(cameraReplaceShader->name);
            auto* all = projectCamera->Owner().GetOrAddComponent<engine::ReplacementShader>();
            all->material = replacement_, all->tag = "RenderType";
        }
        projectCamera->target = rtt;
    }
    if (projector) {
        if (projectCamera) projector->aspectRatio = projectCamera->Aspect();
        projector->material = material;
    }
    // Applies strength and camera state at once, so that they don't wait for the first frame.
    EachFrame(0);
}
void ProjectShadow::EachFrame(float) {
    if (material) material->SetFloat("_Strength", shadowStrength);
    engine::Camera* main = mainCamera ? mainCamera.Get() : engine::Camera::Main();
    // With no main camera, or an inactive one, the second camera stops drawing too.
    if (projectCamera) projectCamera->SetEnabled(main && main->ActiveAndEnabled());
}
void ProjectShadow::WhenDestroyed() {
    // Camera and projector let go first, so neither still points at the texture or material when
    // those are destroyed.
    if (projectCamera) projectCamera->target = nullptr, projectCamera->SetEnabled(false);
    if (projector) projector->material = nullptr;
    for (engine::Asset* made :
         {(engine::Asset*)rtt.Get(), (engine::Asset*)material.Get(), (engine::Asset*)replacement_.Get()})
        engine::Destroy(made);
    rtt = nullptr, material = replacement_ = nullptr;
}

DESCRIBE(ProjectShadow) {
    type.Base<engine::Component>();
    type.Summary("A shadow that a projector throws onto the ground.");
    type.Fields<&ProjectShadow::shadowStrength, &ProjectShadow::projectShader, &ProjectShadow::cameraReplaceShader,
                &ProjectShadow::mainCamera, &ProjectShadow::projectCamera, &ProjectShadow::projector,
                &ProjectShadow::material, &ProjectShadow::rtt>();
}
