/*
 * Passes both directions to the engine's codec and turns its failed decode into an exception, so
 * callers needn't check the result.
 */
#include "core/utility/base64.h"

#include <stdexcept>

#include "engine/base/codec.h"

namespace ZQ::Utility {

std::string BASE64::encode(std::string_view bytes) {
    return engine::Base64Encode(bytes);
}

std::string BASE64::decode(std::string_view text) {
    const auto bytes = engine::Base64Decode(text);
    if (!bytes) throw std::invalid_argument("no valid Base64 text");
    return *bytes;
}

}  // namespace ZQ::Utility
