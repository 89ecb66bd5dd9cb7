#include <cstdio>

#include "engine/base/codec.h"
#include "engine/base/files.h"
#include "engine/base/json.h"

/// patchmake KEYS PATCH OUT: signs a patch of the client's spare methods, {"ZQ.Mgr.GameManager.SpareFuncA": "lua
/// text"}. OUT is "menda/NAME.patch.bytes" of the content. KEYS is made when it isn't there; its "open" key belongs
/// into the package's settings as "patchKey", and the file to no other reader.
int main(int count, char** words) {
    if (count != 4) {
        std::fprintf(stderr, "patchmake KEYS PATCH OUT\n");
        return 2;
    }
    try {
        if (!engine::FileExists(words[1])) {
            const engine::SigningKeys fresh = engine::NewSigningKeys();
            engine::Json keys = engine::Json::Object();
            keys.Set("secret", fresh.secret), keys.Set("open", fresh.open);
            if (!engine::WriteFile(words[1], keys.Pretty())) throw std::runtime_error("can't write the keys");
        }
        const engine::Json keys = engine::Json::Parse(engine::ReadFile(words[1]).value_or(""), words[1]);
        const auto text = engine::ReadFile(words[2]);
        if (!text) throw std::runtime_error("there is no patch " + std::string(words[2]));
        engine::Json::Parse(*text, words[2]);  // says where it is wrong
        const auto signature = engine::Sign(*text, keys["secret"].Text());
        if (!signature) throw std::runtime_error("the key is none");
        engine::Json file = engine::Json::Object();
        file.Set("patch", *text), file.Set("signature", engine::Base64Encode(*signature));
        if (!engine::WriteFile(words[3], file.Compact())) throw std::runtime_error("can't write the patch");
        std::printf("\"patchKey\": \"%s\"\n", keys["open"].Text().c_str());
        return 0;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
}
