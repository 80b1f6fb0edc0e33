#pragma once

#include "host/ZxQorIntModel.h"
#include "kernel/GsKernelFixture.h"
#include "support/Pictures.h"
#include "together/Scene.h"
#include "windows/Window.h"

#include <map>
#include <memory>

/// A window on a scene: on one drawing that has all of it, or on a drawing and a view for each thing alone. Both show a
/// thing in the same cell, but for a pile, which is seen together in the first one. Entities that stand for themselves
/// share nothing with their neighbours. What is drawn together has been shown
/// as it was formerly, and then changed.
class Sheet {
public:
    Sheet(GsKernelFixture& kernel, const Scene& scene, bool together, bool standForThemselves = false);
    ~Sheet();
    Sheet(const Sheet&) = delete;

    Picture frame(uint32_t background = 0xFF000000);
    /// With two of three things highlighted, or the insert that holds them. The second half of the styles has the
    /// device's colour and pen.
    static constexpr int kStyles = 8;
    Picture highlighted(int style);
    /// What a click into the cell of a thing answers.
    std::string picked(const Scene::Piece& piece);
    /// The whole on paper, painted back into a picture.
    Picture paper();
    Picture traced();

private:
    struct Part {
        ZxDbDatabase db;
        const Supplies with{db};
        ZxGsModel* model = nullptr;
        ZxQorIntModel* lights = nullptr;
        ZxGsView* view = nullptr;
        ZxGiDrawable* root = nullptr;
        ZxDbObjectId block, insert;
        std::map<ZxDbObjectId, int> numbers;
        std::map<int, Scene::Piece> shown; ///< each as it is just now
    };
    void add(const std::vector<Scene::Piece>& pieces, int cell);
    Part& partOf(const Scene::Piece& piece);
    /// Also changes what has been drawn before.
    void dress(Part& part, ZxDbObjectId entity, const Scene::Piece& piece, int color);
    void update();

    GsKernelFixture& m_kernel;
    const Scene& m_scene;
    const bool m_together, m_standForThemselves;
    static constexpr int kWidth = Scene::kColumns * Scene::kCell, kHeight = Scene::kRows * Scene::kCell;
    windows::Window m_window{kWidth, kHeight};
    ZxGsDevice* const m_device;
    std::vector<std::unique_ptr<Part>> m_parts;
};
