/*
 * Downloads players' pictures one at a time and keeps an index of the address each came from, so
 * that a later call fetches only what is new or has moved. `SavaHeadLocalInfo` reads the index and
 * fills the queue `needDownHead`; `DownHeadPicture` takes one job from it, and the arrival of that
 * file calls it again. With the queue empty, the index is written and a message tells the game.
 * `LoadOneImage` reads the pictures back as square textures and needs the folder that
 * `SavaHeadLocalInfo` has set.
 */
#include "core/app_facade.h"
#include "core/game_log.h"
#include "core/utility/format.h"
#include "core/utility/putil.h"
#include "engine/base/files.h"
#include "engine/graphics/device/image.h"
#include "engine/scene/world.h"
#include "engine/script/limits.h"
#include "update/target_resources_updater.h"

/// The players' own pictures, fetched once and kept in a folder.
namespace ZQ::Mgr {
using Utility::Format;
using Utility::GameLog;
using Utility::PUtil;

// The index isn't checked here: the caller compares the lengths of both lists first. A value that
// is no text becomes an empty one.
static std::string TextAt(const std::vector<engine::Value>& list, size_t index) {
    return list[index].IsText() ? list[index].Text() : "";
}

void TargetResourcesUpdater::SavaHeadLocalInfo(const std::vector<engine::Value>& ids,
                                               const std::vector<engine::Value>& addresses) {
    // Checked before any state changes, as the loop below reads both lists with one index. Surplus
    // addresses are ignored.
    if (addresses.size() < ids.size())
        throw engine::ScriptError(Format("{0} players have only {1} addresses", ids.size(), addresses.size()));
    needDownHead.clear();
    downHeadDictJson.clear();
    headLoadFilePath = engine::TheFolders().data + "/Common/HeadPicture/";
    headLoadFilePathJson = engine::TheFolders().data + "/Common/downloadHeadFile.json";
    // An index that can't be parsed leaves the map empty, so the pictures count as unknown and are
    // fetched again.
    if (auto text = PUtil::LoadIfThere(headLoadFilePathJson)) {
        try {
            const engine::Json index = engine::Json::Parse(*text, headLoadFilePathJson);
            for (auto& [id, address] : index.Members()) downHeadDictJson[id] = address.Text();
        } catch (const engine::JsonError& error) {
            GameLog::LogError(error.what());
        }
    }
    for (size_t i = 0; i < ids.size(); ++i) {
        auto job = engine::Make<ResPersonInfo>();
        job->openId = TextAt(ids, i);
        job->headUrl = TextAt(addresses, i);
        // The id becomes a file name directly in the folder. A slash needs its own check because
        // `IsSafeFileName` is meant for relative paths too: "a/b" would name a file in a
        // subfolder.
        if (!IsSafeFileName(job->openId) || job->openId.find('/') != std::string::npos) {
            GameLog::LogWarning("a player's id can't name a picture: " + job->openId);
            continue;
        }
        // A job is made when the id is new or its address has changed: an id noted with address A
        // is skipped while A is given, and queued once B is given.
        auto known = downHeadDictJson.find(job->openId);
        if (known == downHeadDictJson.end() || known->second != job->headUrl) needDownHead.push_back(job);
    }
    // Also called with nothing queued; it then goes straight to the end and sends the message.
    DownHeadPicture();
}

void TargetResourcesUpdater::DownHeadPicture() {
    if (!needDownHead.empty()) {
        GameLog::Log(Format("DownHeadPicture -- 头像下载 -- needDownHead数量：{0}", needDownHead.size()));
        const engine::Ptr<ResPersonInfo> job = needDownHead.front();
        needDownHead.pop_front();
        // One transfer at a time: the next job is taken when this one has arrived.
        return DownHeadPictueToLocal(job, headLoadFilePath + job->openId + ".png");
    }
    GameLog::Log("DownHeadPicture -- 头像下载 完成1：");
    // The map holds the entries read from the old index as well as the new ones, so writing it
    // whole loses none of them.
    if (!downHeadDictJson.empty()) {
        engine::Json index = engine::Json::Object();
        for (auto& [id, address] : downHeadDictJson) index.Set(id, address);
        PUtil::SaveStringToFile(headLoadFilePathJson, index.Compact());
    }
    GameLog::Log("DownHeadPicture -- 头像下载 完成2：");
    // The counted pointer keeps this object until the world's queue gets to the message.
    engine::World::Current().Queue([alive = engine::Ptr<TargetResourcesUpdater>(this)] { alive->DelayLoadHead(); });
}

void TargetResourcesUpdater::DownHeadPictueToLocal(engine::Ptr<ResPersonInfo> job, const std::string& path) {
    engine::HttpRequest request(job->headUrl);
    request.saveTo = path;
    request.answerSeconds = request.stallSeconds = 10;
    request.useProxy = false;
    request.done = [alive = engine::Ptr<TargetResourcesUpdater>(this), job](engine::HttpTransfer& transfer) {
        // An aborted transfer isn't reported, so it starts no further download.
        if (transfer.Fault() != engine::HttpFault::Aborted) alive->OneHeadFileDownLoadCompleted(job, transfer.Error());
    };
    engine::Http::Send(std::move(request));
}

void TargetResourcesUpdater::OneHeadFileDownLoadCompleted(engine::Ptr<ResPersonInfo> job, const std::string& error) {
    GameLog::Log("---DownHeadPicture----1");
    if (!error.empty()) {
        GameLog::Log("TargetResourcesUpdater DownLoadFail:\n" + job->headUrl + "\n" + error);
        needDownHead.push_back(job);
        return;
    }
    // Noted only after the file has arrived, so that the index doesn't give an address whose
    // picture never came.
    downHeadDictJson[job->openId] = job->headUrl;
    GameLog::Log("---DownHeadPicture----2");
    DownHeadPicture();
}

void TargetResourcesUpdater::DelayLoadHead() {
    AppFacade::instance()->SendMessageCommand("SDK_HEAD_PICTURE_SUCCESS");
}

/// A square of `size` pixels a side, each the mean of what it covers.
static engine::Texture* Scaled(const engine::image::Picture& picture, int32_t size) {
    // `LoadOneImage` has limited `size` to 1 to 4096, so this is at most 4096 * 4096 * 4 bytes, 64
    // MiB.
    std::vector<uint8_t> pixels(size_t(size) * size_t(size) * 4);
    for (int32_t y = 0; y < size; ++y) {
        for (int32_t x = 0; x < size; ++x) {
            // Width and height are scaled separately, so a picture that isn't square is squeezed
            // into one. From 100 pixels to 50, x = 3 covers the columns from 6 up to, but not
            // including, 8.
            const int32_t left = x * picture.width / size, bottom = y * picture.height / size;
            // At least one column, also when enlarging: from 2 pixels to 4, x = 0 would run from 0
            // to 0 and leave nothing to divide by.
            const int32_t right = std::max(left + 1, (x + 1) * picture.width / size);
            const int32_t top = std::max(bottom + 1, (y + 1) * picture.height / size);
            // With `size` 1 a single cell covers the whole picture: 10 million pixels of 255 sum
            // to 2.55 billion, more than 32 signed bits hold.
            std::array<int64_t, 4> sum{};
            for (int32_t v = bottom; v < top; ++v)
                for (int32_t u = left; u < right; ++u)
                    for (size_t c = 0; c < 4; ++c) sum[c] += picture.At(u, v)[c];
            for (size_t c = 0; c < 4; ++c)
                pixels[(size_t(y) * size_t(size) + size_t(x)) * 4 + c] =
                    uint8_t(sum[c] / (int64_t(right - left) * (top - bottom)));
        }
    }
    return engine::Texture::FromPixels(size, size, std::move(pixels));
}

engine::Texture* TargetResourcesUpdater::LoadOneImage(const std::string& id, int32_t size) {
    // Empty until `SavaHeadLocalInfo` has run.
    if (headLoadFilePath.empty()) {
        GameLog::Log("DownHeadPicture -- LoadOneImage -- headLoadFilePath null");
        return nullptr;
    }
    const std::string path = headLoadFilePath + id + ".png";
    GameLog::Log("DownHeadPicture -- LoadOneImage -- headLoadFilePath: " + path);
    // A picture that can't be read throws in `GetImageByte`; an empty result here means a file
    // without content.
    const std::string bytes = GetImageByte(path);
    if (bytes.empty()) {
        GameLog::Log("DownHeadPicture -- LoadOneImage -- imageByte null ");
        return nullptr;
    }
    std::string error;
    const auto picture = engine::image::Decode({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()}, error);
    // `size` is checked before `Scaled` divides by it and allocates from it.
    if (picture.empty() || size < 1 || size > 4096) {
        GameLog::LogWarning(Format("{0} can't be shown with {1} pixels a side: {2}", path, size, error));
        return nullptr;
    }
    return Scaled(picture, size);
}

std::string TargetResourcesUpdater::GetImageByte(const std::string& path) {
    auto bytes = engine::ReadForScripts(path);
    if (!bytes) throw engine::ScriptError("there is no picture " + path);
    return *bytes;
}
}  // namespace ZQ::Mgr
