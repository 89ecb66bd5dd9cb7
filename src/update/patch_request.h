#pragma once
#include <deque>
#include <string>
#include <vector>

#include "assets/web_request.h"
#include "update/file_list.h"

/// Listed files that arrive as web requests, several at a time. Each is checked before it takes its place, and tried
/// again after growing pauses; what fails all the same is for the updater and its player to decide.
/// Threads: main thread.
namespace ZQ::Mgr {

class PatchRequest final : public engine::Counted {
public:
    PatchRequest(engine::Ptr<WebRequest> request, ResFilesInfo resFilesInfo)
        : request(std::move(request)), resFilesInfo(std::move(resFilesInfo)) {}
    engine::Ptr<WebRequest> request;
    ResFilesInfo resFilesInfo;
};

/// A request for a listed file: at the path when it has come whole. `isCode`: its MD5 counts, too.
engine::Ptr<WebRequest> NewFileRequest(const std::string& address, const std::string& path, const ResFilesInfo& info,
                                       bool isCode);
/// Whether a bundle brings code: a patch of the client.
bool IsCode(std::string_view fileName);

using PatchRequests = std::vector<engine::Ptr<PatchRequest>>;
using PatchRequestQueue = std::deque<engine::Ptr<PatchRequest>>;
/// Starts the next ones, until so many run. Answers the last one that it started.
engine::Ptr<PatchRequest> StartNext(PatchRequestQueue& waiting, PatchRequests& running, size_t most);
/// Bytes that the running ones have received.
float ReceivedBytes(const PatchRequests& running);
}  // namespace ZQ::Mgr
