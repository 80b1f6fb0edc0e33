#pragma once

#include "render/objects/AutoPtr.h"
#include "render/scene/SelectionContext.h"
#include "render/traversal/SelectionStage.h"

#include <mutex>
#include <vector>

/// Searches the inside of one drawable during a pick, with the camera and region of the pick.
class GsSelectionStage final : public VYR::Graphics::SelectionStage {
public:
    explicit GsSelectionStage(SelectionStage& running);

    /// Fills the hits. For picks of the inside there are none as soon as anything lies outside.
    /// With several entities in the drawable each is judged by itself. Parts without markers of their own needn't all
    /// be found.
    void search(VYR::Objects::IWorld* world, const VYR::Devices::SelectionContext& pick, bool hasSeveral,
                bool hasManyMarkers);

    VYR::Devices::IIntersectionList hits;
    bool missed = false; ///< something lies outside; else, without hits, there is nothing to be seen

private:
    static bool stopAtMiss(VYR::Devices::SelectionCBData& data);
    static bool stopAtHit(VYR::Devices::SelectionCBData& data);

    VYR::Devices::SelectionContext m_selection;
};

class GsPooledSelectionStage;

/// The stages that drawables are searched with. The pick that runs on the draw thread opens the pool and closes it
/// again; the threads of the pick take stages out and give them back.
class GsSelectionStagePool {
public:
    struct Settings {
        bool noHiddenFaceFilter = false;
        bool multiThreaded = false;
        bool hardwarePick = false;
    };

    static GsSelectionStagePool& instance();

    void begin(VYR::Graphics::SelectionStage& running, const Settings& settings);
    void end();
    /// Empty while no pick runs.
    GsPooledSelectionStage acquire();

private:
    friend class GsPooledSelectionStage;
    void release(VYR::Objects::AutoPtr<GsSelectionStage> stage);

    std::mutex m_mutex;
    std::vector<VYR::Objects::AutoPtr<GsSelectionStage>> m_free;
    VYR::Graphics::SelectionStage* m_running = nullptr;
    Settings m_settings;
};

/// A stage in use; goes back by itself.
class GsPooledSelectionStage {
public:
    explicit GsPooledSelectionStage(VYR::Objects::AutoPtr<GsSelectionStage> stage) : m_stage(std::move(stage)) {}
    GsPooledSelectionStage(const GsPooledSelectionStage&) = delete;
    ~GsPooledSelectionStage() {
        if (m_stage)
            GsSelectionStagePool::instance().release(std::move(m_stage));
    }
    explicit operator bool() const { return bool(m_stage); }
    GsSelectionStage* operator->() const { return m_stage.Get(); }

private:
    VYR::Objects::AutoPtr<GsSelectionStage> m_stage;
};
