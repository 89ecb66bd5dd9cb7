#pragma once
#include <string>
#include <utility>

#include "engine/base/preferences.h"

/// Settings of developers' tools that outlive the run: written when they change, several changes at once as a batch.
/// Threads: main thread.
/// Example:
///     PlayerPrefsBool showFPS("DebugWindow.showFPS", true);
///     if (showFPS) ...  showFPS.Set(false);
class PlayerPrefsValue {
public:
    virtual ~PlayerPrefsValue() = default;
    static void BeginUpdate() { ++m_Save; }
    static void EndUpdate() {
        --m_Save;
        Save();
    }
    static void Save() {
        if (m_Save == 0 && std::exchange(m_Dirty, false)) engine::ThePreferences().Save();
    }

protected:
    static inline int m_Save = 0;
    static inline bool m_Dirty = false;
};

template <class T>
class PlayerPrefsValueT : public PlayerPrefsValue {
public:
    std::string key;
    T value{};

    void Set(T changed) {
        if (changed == value) return;
        value = changed;
        DoSet();
        m_Dirty = true;
        Save();
    }
    operator T() const { return value; }

protected:
    explicit PlayerPrefsValueT(std::string key) : key(std::move(key)) {}
    virtual T DoGet(T fallback) = 0;
    virtual void DoSet() = 0;
};

class PlayerPrefsFloat final : public PlayerPrefsValueT<float> {
public:
    PlayerPrefsFloat(std::string key, float fallback) : PlayerPrefsValueT(std::move(key)) {
        value = PlayerPrefsFloat::DoGet(fallback);
    }

protected:
    float DoGet(float fallback) override { return engine::ThePreferences().Float(key, fallback); }
    void DoSet() override { engine::ThePreferences().Set(key, value); }
};

class PlayerPrefsBool final : public PlayerPrefsValueT<bool> {
public:
    PlayerPrefsBool(std::string key, bool fallback) : PlayerPrefsValueT(std::move(key)) {
        value = PlayerPrefsBool::DoGet(fallback);
    }

protected:
    bool DoGet(bool fallback) override { return engine::ThePreferences().Int(key, fallback) != 0; }
    void DoSet() override { engine::ThePreferences().Set(key, int32_t(value)); }
};
