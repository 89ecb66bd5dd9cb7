#pragma once
#include <string>

#include "engine/base/maths.h"

class CSerialize;
class SerializeText;

/// An entry of a sprite atlas, for both archives. Since version 1 it has two more numbers; set the archive's version
/// before.
struct UISpriteInfo {
    std::string name = "(new sprite)";
    engine::Rect outer{0, 0, 1, 1}, inner{0, 0, 1, 1};
    bool rotated = false;
    float paddingLeft = 0, paddingRight = 0, paddingTop = 0, paddingBottom = 0;
    int32_t m_nNameID = 0, m_nAtlasID = 0;
    std::string m_szAtlasName;

    bool hasPadding() const { return paddingLeft != 0 || paddingRight != 0 || paddingTop != 0 || paddingBottom != 0; }
    UISpriteInfo Clone() const { return *this; }
    void Copy(const UISpriteInfo& source) { *this = source; }
    void Serailize(CSerialize& archive);
    void SerializeToTxt(SerializeText& archive);
    friend bool operator==(const UISpriteInfo&, const UISpriteInfo&) = default;
};
