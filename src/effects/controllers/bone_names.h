#pragma once
#include <string>

/// Which bones of the two sides of an effect are meant: by their own names, else by the names of their types.
enum class ZhangXinLeiBoneNameType {
    None,
    HP_hand_right_item1,
    HP_hand_left_item1,
    Hp_ZhangXinLeiEffect,
    Hp_monster_hand_left_item1,
    Hp_monster_hand_right_item1,
    Hp_Effect_Hang_Top,
    Hp_Effect_Hang_Center,
    Hp_Effect_Hang_Bottom
};

struct EffectBoneNames {
    using Type = ZhangXinLeiBoneNameType;
    Type startBoneNameType = Type::None;
    std::string startBoneName;
    Type targetBoneNameType = Type::None;
    std::string targetBoneName;
    Type deafultStartBoneNameType = Type::Hp_ZhangXinLeiEffect;
    std::string defaultStartBoneName;
    Type defaultTargetBoneNameType = Type::Hp_ZhangXinLeiEffect;
    std::string defaultTargetBoneName;

    static std::string GetBoneNameByType(Type type);
    static std::string GetDefaultBoneName() { return "Hp_ZhangXinLeiEffect"; }
    /// These hang on a weapon, not on the figure.
    static bool IsWeaponBone(const std::string& name);
    /// Gives all that are empty the name of their type.
    void InitBoneName();
};
