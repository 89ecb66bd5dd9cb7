/*
 * Extracts a ZIP held in memory into a folder over many frames, and holds back an entry named in
 * last until the others are written.
 */
#include "update/unpack.h"

#include <algorithm>

#include "engine/base/archive.h"

namespace ZQ::Mgr {

engine::Routine Unpack::Run(std::string folder) {
    const engine::Ptr<Unpack> alive(this);
    engine::ZipReader zip;
    if (!zip.OpenMemory(bytes, name, password_) || !zip.PrepareExtract(folder)) {
        error = zip.Error();
        co_return;
    }
    const size_t total = zip.Entries().size();
    size_t heldBack = total;
    for (size_t i = 0; i < total; ++i) {
        if (std::ranges::find(last, zip.Entries()[i].name) != last.end()) {
            heldBack = i;
        } else if (!zip.Extract(i)) {
            error = zip.Error();
            co_return;
        }
        // Reports and yields after every fiftieth entry and after the final one: 120 entries give
        // 50, 100 and 120.
        if ((i + 1) % 50 != 0 && i + 1 != total) continue;
        if (told) told(i + 1, total);
        co_await engine::NextFrame();
    }
    if (heldBack < total && !zip.Extract(heldBack)) error = zip.Error();
}
}  // namespace ZQ::Mgr
