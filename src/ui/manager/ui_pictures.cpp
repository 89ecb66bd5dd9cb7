/*
 * Loads sprites and shows them in pictures, loads templates for panels, writes and reads PNG
 * files, and posts JSON. Direct loads go from a path through LoadSpriteAt to a request, out of
 * which SpriteOf takes the sprite. Loads into a picture go through the AssetLoader that GetLoader
 * finds or adds on the picture's object; a loader added there hands its asset to ShowAsset.
 * Requests and textures that must last as long as an object are given to DisposeOnDestroy.
 * Screenshots and posts run as routines, so their results come after the call has returned. The
 * free functions near the end fill in what scripts leave out, and DESCRIBE registers them under
 * the methods' names.
 */
#include <algorithm>

#include "assets/resources_manager.h"
#include "core/app_facade.h"
#include "core/game_log.h"
#include "core/profiler.h"
#include "core/utility/format.h"
#include "engine/base/files.h"
#include "engine/base/log.h"
#include "engine/graphics/device/image.h"
#include "engine/graphics/graphics.h"
#include "engine/graphics/sprite_renderer.h"
#include "engine/http/http.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "engine/script/limits.h"
#include "platform/device_info.h"
#include "ui/manager/ui_manager.h"

namespace ZQ::Mgr {
using engine::Image;
using engine::RawImage;
using engine::SpriteRenderer;
using engine::Texture;
using Framework::AssetLoader;
using Framework::BaseRequest;
using Framework::ResourceManager;
using Utility::GameLog;

// --- sprites --------------------------------------------------------------------------------------------------------

static engine::Ptr<BaseRequest> LoadSpriteAt(const std::string& bundlePath, const std::string& spriteName,
                                             float cacheTime) {
    // Asks for the asset as a Sprite; without the type, the cast in SpriteOf would depend on what
    // the path alone yields.
    return ResourceManager::LoadAsset(ResourcesManager::GetSpritePath(bundlePath, spriteName),
                                      &engine::TypeFor<engine::Sprite>(), cacheTime);
}
// Null for a missing request, for a request without an asset and for an asset of another type, so
// callers test one pointer only.
static engine::Sprite* SpriteOf(const engine::Ptr<BaseRequest>& request) {
    return request ? dynamic_cast<engine::Sprite*>(request->asset()) : nullptr;
}

// With the default format, image "shop" and sprite "banner" give "GUI/images/shop/banner.png":
// each sprite is a file of its own, while an atlas path names the atlas and takes the sprite's
// name separately.
std::string UIManager::GetImageBundlePath(const std::string& imageName, const std::string& spriteName) const {
    return Utility::Format(imageBundleFormat, imageName, spriteName);
}
// Only the sprite comes back, and the request is let go here. A caller that has to hold or dispose
// the request uses GetSpriteReq.
engine::Sprite* UIManager::GetSprite(const std::string& atlasName, const std::string& spriteName) {
    return SpriteOf(LoadSpriteAt(GetAtlasBundlePath(atlasName), spriteName, -1));
}
engine::Ptr<BaseRequest> UIManager::GetSpriteReq(const std::string& atlasName, const std::string& spriteName,
                                                 float cacheTime) {
    return LoadSpriteAt(GetAtlasBundlePath(atlasName), spriteName, cacheTime);
}
// The view is not used: nothing ties the sprite to it. The path already contains the sprite's
// name.
engine::Sprite* UIManager::LoadSprite(View*, const std::string& imageName, const std::string& spriteName) {
    return SpriteOf(LoadSpriteAt(GetImageBundlePath(imageName, spriteName), "", -1));
}
// Here, too, the view is ignored. The caller gets the request and decides how long to keep it, as
// GetSpriteReqAndSave does by tying it to its picture's object.
engine::Ptr<BaseRequest> UIManager::LoadSpriteReq(View*, const std::string& imageName, const std::string& spriteName,
                                                  float cacheTime) {
    Framework::FunctionProfiler::Scope sample("LoadSpriteReq", spriteName);
    return LoadSpriteAt(GetImageBundlePath(imageName, spriteName), "", cacheTime);
}

/// What a picture shows of a loaded asset; false for a component that is no picture.
static bool ShowAsset(engine::Component* target, engine::Object* asset, bool nativeSize) {
    // Null when the load failed or brought something else. The branches below then clear the
    // picture instead of leaving the former one in place.
    auto* sprite = dynamic_cast<engine::Sprite*>(asset);
    if (auto* image = dynamic_cast<Image*>(target)) {
        image->SetSprite(sprite);
        // Without a sprite there is no size to take over, so the picture keeps its own.
        if (nativeSize && sprite) image->SetNativeSize();
    } else if (auto* raw = dynamic_cast<RawImage*>(target)) {
        // A RawImage gets the sprite's whole texture; which part of it the sprite covers is not
        // passed on.
        raw->SetTexture(sprite ? sprite->texture.Get() : nullptr);
        if (nativeSize && sprite) raw->SetNativeSize();
    } else if (auto* renderer = dynamic_cast<SpriteRenderer*>(target)) {
        // A SpriteRenderer has no native size to set here, so the flag has no effect on it.
        renderer->SetSprite(sprite);
    } else {
        return false;
    }
    return true;
}

AssetLoader* UIManager::GetLoader(Picture& target, bool setNativeSize) {
    // A loader that is already there comes back unchanged, with the callback it has. If LoadSprite
    // made it with `false`, a later LoadSpriteAsync with `true` on the same object still leaves
    // the size alone.
    if (auto* loader = target.Owner().GetComponent<AssetLoader>()) return loader;
    // Tested before the component is added, so that a refused object is left without a loader that
    // could show nothing.
    if (!dynamic_cast<Image*>(&target) && !dynamic_cast<RawImage*>(&target) && !dynamic_cast<SpriteRenderer*>(&target))
        throw engine::ScriptError(target.Describe() +
                                  " shows no picture: an Image, a RawImage or a SpriteRenderer does");
    auto* loader = target.Owner().AddComponent<AssetLoader>();
    // An asynchronous load may end after the picture was destroyed. The callback therefore holds a
    // Ref and tests it, where a plain pointer would dangle.
    loader->loadCallback = [picture = Ref<Picture>(&target), setNativeSize](engine::Object* asset) {
        if (picture) ShowAsset(picture.Get(), asset, setNativeSize);
    };
    return loader;
}

void UIManager::LoadSprite(Picture& target, const std::string& atlasName, const std::string& spriteName,
                           float cacheTime) {
    Framework::FunctionProfiler::Scope sample("LoadSprite", spriteName);
    // `false` counts only if this call makes the loader. The same holds for LoadImage.
    GetLoader(target, false)
        ->Load(ResourcesManager::GetSpritePath(GetAtlasBundlePath(atlasName), spriteName),
               &engine::TypeFor<engine::Sprite>(), cacheTime);
}
void UIManager::LoadSpriteAsync(Picture& target, const std::string& atlasName, const std::string& spriteName,
                                float cacheTime, bool setNativeSize) {
    GetLoader(target, setNativeSize)
        ->LoadAsync(ResourcesManager::GetSpritePath(GetAtlasBundlePath(atlasName), spriteName),
                    &engine::TypeFor<engine::Sprite>(), cacheTime);
}
void UIManager::LoadImage(Picture& target, const std::string& imageName, const std::string& spriteName,
                          float cacheTime) {
    // Differs from LoadSprite in the path alone: the image's own file instead of an atlas.
    GetLoader(target, false)
        ->Load(ResourcesManager::GetSpritePath(GetImageBundlePath(imageName, spriteName), spriteName),
               &engine::TypeFor<engine::Sprite>(), cacheTime);
}
void UIManager::LoadImageAsync(Picture& target, const std::string& imageName, const std::string& spriteName,
                               float cacheTime, bool setNativeSize) {
    GetLoader(target, setNativeSize)
        ->LoadAsync(ResourcesManager::GetSpritePath(GetImageBundlePath(imageName, spriteName), spriteName),
                    &engine::TypeFor<engine::Sprite>(), cacheTime);
}

engine::Sprite* UIManager::TextureFromColorMap(const std::vector<engine::Color>& colors, int width, int height) {
    // The product is taken in 64 bits, since 70000 x 70000 is 4.9 billion and doesn't fit an int.
    // Surplus colours are allowed and ignored; a size of zero or less is refused.
    if (width <= 0 || height <= 0 || int64_t(width) * height > int64_t(colors.size()))
        throw engine::ScriptError(
            engine::Print("TextureFromColorMap: {} colours don't fill {} x {} pixels", colors.size(), width, height));
    Texture* texture = Texture::Make(width, height);
    // Point filtering keeps the pixels hard-edged when enlarged, and clamping keeps the opposite
    // edge from bleeding in at the borders.
    texture->SetFilter(engine::gpu::Filter::Point);
    texture->SetWrap(engine::gpu::Wrap::Clamp);
    // Walks row by row: with a width of 4, colour 6 lands at x = 2, y = 1.
    for (int i = 0; i < width * height; ++i) texture->SetPixel(i % width, i / width, colors[size_t(i)]);
    // Has to follow the loop: it puts the pixels set above into effect.
    texture->Apply();
    return engine::Sprite::Whole(texture, engine::vec2(0));
}

// --- templates that live with a panel -------------------------------------------------------------------------------

engine::SceneObject* UIManager::LoadUIItem(View* view, const std::string& assetName) {
    return LoadUITemplate(view, Utility::Format("GUI/prefabs/{0}.prefab", assetName));
}
engine::SceneObject* UIManager::LoadUIEffect(View* view, const std::string& assetName) {
    return LoadUITemplate(view, Utility::Format("Effect/prefabs/ui/{0}.prefab", assetName));
}
// Gives back the loaded template itself, not an instance of it. Null means that the load failed,
// which has been logged.
engine::SceneObject* UIManager::LoadUITemplate(View* view, const std::string& bundleName) {
    Ptr<BaseRequest> request = ResourceManager::LoadAsset(bundleName, &engine::TypeFor<engine::SceneObject>());
    engine::SceneObject* original = request ? request->sceneObject() : nullptr;
    // The request goes to the view's object and is disposed with it. Without a view nobody is
    // given the request, and the caller gets the bare template.
    if (original && view) Framework::DisposeOnDestroy::Add(&view->Owner(), request);
    if (original) return original;
    GameLog::LogError(Utility::Format("load error! path: {0}", bundleName));
    // A request can exist without holding an object; it is of no use to anyone then and is ended
    // here.
    if (request) request->Dispose();
    return nullptr;
}

// --- picture files --------------------------------------------------------------------------------------------------

/// Names come from scripts and servers; they must not lead out of their folder.
static bool IsPlainName(const std::string& name) {
    // Refuses both kinds of slash and ".." anywhere, so "a..b" fails as well. The cast matters
    // where char is signed: the bytes of a UTF-8 letter would be negative, hence below 32, and
    // names with accents or Chinese characters would be refused.
    bool plain = !name.empty() && name.find("..") == name.npos && std::ranges::none_of(name, [](char c) {
        return c == '/' || c == '\\' || uint8_t(c) < 32 || c == 127;
    });
    if (!plain) GameLog::LogError(UIManager::TAG, "a picture can't be written: its name is no plain file name");
    return plain;
}
/// Files read as they were written: opaque.
static std::string OpaquePng(engine::image::Picture picture) {
    // Four bytes a pixel with alpha last, so the bytes 3, 7, 11 and so on are set. The picture
    // came by value; the caller's pixels stay as they are.
    for (size_t i = 3; i < picture.pixels.size(); i += 4) picture.pixels[i] = 255;
    auto bytes = picture.Png();
    return {bytes.begin(), bytes.end()};
}

void UIManager::ScreenShoot(const std::string& screenShootName, const std::string& reason) {
    // An empty name is allowed and skips the test, which would refuse it: WriteScreenShoot then
    // makes one from the clock.
    if (screenShootName.empty() || IsPlainName(screenShootName))
        StartRoutine(WriteScreenShoot(screenShootName, reason));
}
// Takes its strings by value: the routine goes on after ScreenShoot has returned, when references
// to the caller's strings could be dead.
engine::Routine UIManager::WriteScreenShoot(std::string name, std::string reason) {
    // The screen is read only once the frame is finished; earlier it could lack part of what is
    // drawn.
    co_await engine::FrameEnd();
    auto& graphics = GetWorld().Get<engine::Graphics>();
    std::string png = OpaquePng({graphics.Width(), graphics.Height(), graphics.ReadScreen()});
    // Hundred-nanosecond steps since 1601.
    if (name.empty()) name = engine::Print("lumbrastel{}", (engine::WallClock() + 11644473600000) * 10000);
    std::string folder = engine::TheFolders().data + "/Common/ScreenShoot", file = name + ".png";
    // On failure the routine ends without a message, so whoever waits for "SCREEN_SHOOT_SUCCESS"
    // hears nothing.
    if (!engine::WriteFile(folder + "/" + file, png)) {
        GameLog::LogError(TAG, "the screenshot can't be written to " + folder);
        co_return;
    }
    // Without a running Lua state the message still goes out, but with an empty table. Otherwise
    // folder, file and reason stand at 1 to 3, as Lua counts.
    LuaManager* lua = AppFacade::luaManager();
    engine::LuaTable told = lua && lua->lua() ? lua->lua()->NewTable() : engine::LuaTable();
    if (told) told.Set(1, folder), told.Set(2, file), told.Set(3, reason);
    facade()->SendMessageCommand("SCREEN_SHOOT_SUCCESS", told);
}

void UIManager::SaveScreenShootToLocal(const std::string& picPath, const std::string& picName) {
    // A failure on the platform's side ends up in the log and doesn't reach the calling script.
    try {
        Utility::DeviceInfo::SaveScreenShootToLocal(picPath, picName);
    } catch (const std::exception& error) {
        GameLog::LogException(error);
    }
}

/// A texture that ends with the object that shows it.
class OwnedTexture final : public engine::Counted, public engine::Disposable {
public:
    explicit OwnedTexture(Texture* texture) : texture_(texture) {}
    // The texture is destroyed here and not in a destructor: dropping the last reference to this
    // object is not meant to be the signal, the end of the showing object is.
    void Dispose() override { engine::Destroy(texture_.Get()); }

private:
    engine::Ref<Texture> texture_;
};
DESCRIBE(OwnedTexture) {
    type.Base<engine::Counted>();
}

static bool ShowPicture(const std::string& file, RawImage& target) {
    auto bytes = engine::ReadForScripts(file);
    // Stands for the case that nothing could be read; when there are bytes, FromPicture gets the
    // string to report its own reason.
    std::string error = "there is no such file";
    Texture* texture = bytes ? Texture::FromPicture(*bytes, error) : nullptr;
    if (!texture)
        return GameLog::LogError(UIManager::TAG, engine::Print("the picture {} can't be shown: {}", file, error)),
               false;
    // The texture was made for this picture alone, so its end is tied to the picture's object
    // before it is shown.
    Framework::DisposeOnDestroy::Add(&target.Owner(), engine::Make<OwnedTexture>(texture));
    target.SetTexture(texture);
    return true;
}
void UIManager::LoadPngByIO(const std::string& savePath, RawImage* rawImage) {
    if (rawImage) ShowPicture(savePath, *rawImage);
}

void UIManager::GetSpriteReqAndSave(const std::string& imageName, const std::string& spriteName, RawImage* rawImage) {
    // Only the sprite's name is tested, because it alone becomes part of the path that is written:
    // "spring" is kept as "/Common/BigImgShare/spring.png" below the data folder.
    if (!rawImage || imageName.empty() || spriteName.empty() || !IsPlainName(spriteName)) return;
    std::string file = engine::TheFolders().data + "/Common/BigImgShare/" + spriteName + ".png";
    if (engine::FileExists(file)) {
        // A file from an earlier call spares the load. If it can't be shown, the code falls
        // through and builds it anew from the asset.
        if (ShowPicture(file, *rawImage)) return;
        engine::Delete(file);  // damaged: made again below
    }
    Ptr<BaseRequest> request = LoadSpriteReq(nullptr, imageName, spriteName, -1);
    engine::Sprite* sprite = SpriteOf(request);
    Texture* texture = sprite ? sprite->texture.Get() : nullptr;
    // With nothing loaded the picture keeps what it showed, and no file is written.
    if (!texture) return;
    rawImage->SetTexture(texture);
    // The texture belongs to the request, so it isn't wrapped in an OwnedTexture; the request is
    // held for as long as the picture's object lives.
    Framework::DisposeOnDestroy::Add(&rawImage->Owner(), request);
    // Textures of ours keep their pixels; targets have theirs on the device.
    auto pixels = texture->IsTarget() ? GetWorld().Get<engine::Graphics>().Device().ReadPixels(texture->Gpu())
                                      : texture->Pixels();
    // Encoded directly and not by OpaquePng, so transparency is kept in the file.
    auto png = engine::image::Picture{texture->Width(), texture->Height(), pixels}.Png();
    // The picture is already shown by now; a failed write costs only the stored copy, and the next
    // call loads the asset again.
    if (!engine::WriteFile(file, {reinterpret_cast<const char*>(png.data()), png.size()}))
        GameLog::LogError(TAG, "can't write " + file);
}

// --- web ------------------------------------------------------------------------------------------------------------

void UIManager::SendPostToToken(const std::string& url, const std::string& sendData,
                                engine::Callback<void(std::string)> action) {
    StartRoutine(Post(url, sendData, std::move(action)));
}
engine::Routine UIManager::Post(std::string url, std::string data, engine::Callback<void(std::string)> action) {
    // Ends before anything is sent, and the action is not called in this case.
    if (url.empty()) {
        GameLog::LogWarning(TAG, "SendPostToToken: the url is missing");
        co_return;
    }
    // Address, data and answer may hold secrets: none of them is logged.
    engine::HttpRequest request(url, "POST");
    request.headers = {{"Content-Type", "application/json"}};
    request.body = std::move(data);
    auto transfer = engine::Http::Send(std::move(request));
    // The lambda keeps its own copy of the transfer's handle; it is asked again and again until
    // the answer is there.
    auto done = [transfer] { return transfer->IsDone(); };
    co_await engine::Until(done);
    // Logs and goes on: the action below is called after a failed transfer as well, and can't tell
    // it from a good one except by the text.
    if (!transfer->Error().empty()) GameLog::LogError(TAG, transfer->Error());
    if (action) action(transfer->Body());
}

// --- for scripts ----------------------------------------------------------------------------------------------------

using MaybeTime = std::optional<float>;
using MaybeSize = std::optional<bool>;
/// (picture, atlas, sprite or icon number, cache time) and (view, image, sprite), whose sprite is given back.
static engine::Sprite* LoadSpriteFor(UIManager& ui, engine::Component* target, const std::string& from,
                                     const std::string& sprite, MaybeTime cache) {
    auto* view = dynamic_cast<Core::UIView*>(target);
    // A null target and a view both mean that the script wants the sprite itself. Any other
    // component is taken for a picture, and GetLoader may throw for it.
    if (!target || view) return ui.LoadSprite(view, from, sprite);
    ui.LoadSprite(*target, from, sprite, cache.value_or(-1));
    return nullptr;
}
static void LoadSpriteAsyncFor(UIManager& ui, engine::Component& target, const std::string& atlas,
                               const std::string& sprite, MaybeTime cache, MaybeSize size) {
    // A script that leaves out the arguments at the end gets a cache time of -1 and no resizing.
    ui.LoadSpriteAsync(target, atlas, sprite, cache.value_or(-1), size.value_or(false));
}
static void LoadImageFor(UIManager& ui, engine::Component& target, const std::string& image, const std::string& sprite,
                         MaybeTime cache) {
    ui.LoadImage(target, image, sprite, cache.value_or(-1));
}
static void LoadImageAsyncFor(UIManager& ui, engine::Component& target, const std::string& image,
                              const std::string& sprite, MaybeTime cache, MaybeSize size) {
    ui.LoadImageAsync(target, image, sprite, cache.value_or(-1), size.value_or(false));
}
static engine::Ptr<BaseRequest> SpriteRequest(UIManager& ui, const std::string& atlas, const std::string& sprite,
                                              MaybeTime cache) {
    return ui.GetSpriteReq(atlas, sprite, cache.value_or(-1));
}
static engine::Ptr<BaseRequest> ImageRequest(UIManager& ui, Core::UIView* view, const std::string& image,
                                             const std::string& sprite, MaybeTime cache) {
    return ui.LoadSpriteReq(view, image, sprite, cache.value_or(-1));
}
static AssetLoader* LoaderFor(UIManager& ui, engine::Component& target, MaybeSize size) {
    return ui.GetLoader(target, size.value_or(false));
}
// Scripts may call AddAtlas and ClearAtlas; neither changes anything, as sprites are loaded by
// path on demand.
static void NoAtlas(UIManager& ui, const std::string& name) {}
// True for any names, without a look at the atlas: the answer doesn't tell whether a load will
// succeed.
static bool HasSprite(UIManager& ui, const std::string& atlas, const std::string& name) {
    return true;
}

// A bare member pointer can't choose between overloads, and LoadSprite has two; it and the methods
// with optional arguments are therefore registered through the free functions above. A new
// parameter in one of those methods has to be passed on there, too.
DESCRIBE(UIManager) {
    type.States<&UIManager::bundlePath, &UIManager::imageBundleFormat>();
    type.Methods<&UIManager::GetAtlasBundlePath, &UIManager::GetImageBundlePath, &UIManager::GetSprite>();
    type.Method<&SpriteRequest>("GetSpriteReq");
    type.Method<&ImageRequest>("LoadSpriteReq");
    type.Method<&LoadSpriteFor>("LoadSprite");
    type.Method<&LoadSpriteAsyncFor>("LoadSpriteAsync");
    type.Method<&LoadImageFor>("LoadImage");
    type.Method<&LoadImageAsyncFor>("LoadImageAsync");
    type.Method<&LoaderFor>("GetLoader");
    type.Method<&NoAtlas>("AddAtlas");
    type.Method<&NoAtlas>("ClearAtlas");
    type.Method<&HasSprite>("ContainsSprite");
    type.Methods<&UIManager::TextureFromColorMap, &UIManager::LoadUIItem, &UIManager::LoadUIEffect,
                 &UIManager::LoadUITemplate, &UIManager::ScreenShoot, &UIManager::SaveScreenShootToLocal,
                 &UIManager::LoadPngByIO, &UIManager::GetSpriteReqAndSave, &UIManager::SendPostToToken>();
}
}  // namespace ZQ::Mgr
