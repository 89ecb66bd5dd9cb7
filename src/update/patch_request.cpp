/*
 * Builds the web requests for listed files and moves them from a waiting queue to the running
 * ones, up to a limit that the caller sets.
 */
#include "update/patch_request.h"

#include "engine/script/describe.h"

namespace ZQ::Mgr {

engine::Ptr<WebRequest> NewFileRequest(const std::string& address, const std::string& path, const ResFilesInfo& info,
                                       bool isCode) {
    engine::HttpRequest request(address);
    request.saveTo = path;
    request.wantedSize = info.size;
    // The size is wanted for all files, the digest just for those that bring code.
    if (isCode) request.wantedMd5 = info.Md5ToCheck();
    request.answerSeconds = request.stallSeconds = 5;
    request.retries = 4;
    return engine::Make<WebRequest>(std::move(request));
}
bool IsCode(std::string_view fileName) {
    // The mark may stand anywhere in the name, not only at its end.
    return fileName.find(".patch.bytes") != fileName.npos;
}

// With 6 running, 5 waiting and a limit of 8 it starts two and answers the second; null if it
// started none.
engine::Ptr<PatchRequest> StartNext(PatchRequestQueue& waiting, PatchRequests& running, size_t most) {
    engine::Ptr<PatchRequest> last;
    while (running.size() < most && !waiting.empty()) {
        last = waiting.front();
        waiting.pop_front();
        // Listed before Start, so that the action at its end finds it there to remove.
        running.push_back(last);
        last->request->Start();
    }
    return last;
}
float ReceivedBytes(const PatchRequests& running) {
    float bytes = 0;
    for (auto& patch : running) bytes += patch->request->progress() * float(patch->resFilesInfo.size);
    return bytes;
}

DESCRIBE(PatchRequest) {
    type.Base<engine::Counted>();
    type.Constructor<engine::Ptr<WebRequest>, ResFilesInfo>();
    type.States<&PatchRequest::request, &PatchRequest::resFilesInfo>();
}
}  // namespace ZQ::Mgr
