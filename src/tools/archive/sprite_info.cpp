/*
 * Both archives go through one list of a sprite's fields, for reading as for writing, so the order
 * of the visits is the order of the values in a file.
 */
#include "tools/archive/sprite_info.h"

#include "tools/archive/binary_archive.h"
#include "tools/archive/text_archive.h"

template <class Visit>
static void EachPart(UISpriteInfo& sprite, int version, Visit visit) {
    visit("name", sprite.name);
    visit("outer", sprite.outer);
    visit("inner", sprite.inner);
    visit("rotated", sprite.rotated);
    visit("paddingLeft", sprite.paddingLeft);
    visit("paddingRight", sprite.paddingRight);
    visit("paddingTop", sprite.paddingTop);
    visit("paddingBottom", sprite.paddingBottom);
    visit("AtlasName", sprite.m_szAtlasName);
    // Below version 1 the last two numbers are left out: reading keeps what the sprite had, 0 in a
    // fresh one.
    if (version <= 0) return;
    visit("NameID", sprite.m_nNameID);
    visit("AtlasID", sprite.m_nAtlasID);
}
void UISpriteInfo::Serailize(CSerialize& archive) {
    EachPart(*this, archive.GetVersion(), [&](const char*, auto& value) { archive.ReadWriteValue(value); });
}
void UISpriteInfo::SerializeToTxt(SerializeText& archive) {
    EachPart(*this, archive.GetVersion(), [&](const char* name, auto& value) { archive.ReadWriteValue(name, value); });
}
