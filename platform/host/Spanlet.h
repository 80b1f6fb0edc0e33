/// The host's drawing bridge: one object for the process that holds every switch of the display. Any thread.
#pragma once
#include <array>
#include <atomic>
#include <cstdint>
#include <set>
#include <string>

class ZxGsGraphicsObject;

class Spanlet {
public:
    /// One switch or number, read by any thread while another one writes it; used like a plain T.
    template <class T>
    class Setting {
    public:
        Setting(T value = {}) : m_value(value) {}
        Setting(const Setting& other) : m_value(T(other)) {}
        Setting& operator=(const Setting& other) { return *this = T(other); }
        Setting& operator=(T value) {
            m_value.store(value, std::memory_order_release);
            return *this;
        }
        operator T() const { return m_value.load(std::memory_order_acquire); }

    private:
        std::atomic<T> m_value;
    };

    struct HardwareInfo {
        uint32_t preferredDeviceKind = 4; // 10 asks for "VirtualDeviceDx11"
        int featureLevel = 30;            // from 30 edge and screen effects, above 30 only solid backgrounds
        std::wstring texts[5];
    };

    struct Config {
        /// Threads and regeneration. Choose the mode with Spanlet::setThreaded.
        Setting<bool> threading = false;
        Setting<bool> backgroundRegeneration = false;
        Setting<bool> queueRegeneration = false;
        Setting<bool> postProcessOnRegenThread = false;
        Setting<bool> packets = false;
        Setting<bool> bridgeMode = false;
        Setting<bool> viewportSnapshots = false;
        Setting<bool> updateMode = false;
        Setting<bool> syncRedraw = false; // these two are for the host's own code: the system only sets them
        Setting<bool> syncRegen = false;
        Setting<bool> ignoreHint4 = false;
        Setting<bool> perViewportLayers = false;
        Setting<bool> viewportNodeSwitch = false;

        /// Device. The system writes false into the first one when it falls back to software.
        Setting<bool> hardwareAcceleration = true;
        Setting<bool> hardwareSupported = true;
        HardwareInfo hardwareInfo; // readers take a copy

        Setting<int> mirrorMode = 1; // 1: the camera holds the eye mirrored through the target
        Setting<double> pixelLineWeightScale = 1.0;
        Setting<int> currentLineWeight = 25;      // hundredths of a millimetre, for the default weight
        Setting<bool> transparencyDisplay = true; // models follow after invalidate(kHintAll)
        Setting<double> fadeFactor = 1.0;

        /// Capture.
        Setting<bool> tessellationSets = false;
        Setting<bool> noPrimaryWhileDrawing = false;
        Setting<bool> coarseDeviation = false;
        Setting<bool> geometrySuppressed = false;
        Setting<bool> reportDeviations = true;
        std::array<Setting<double>, 6> deviationFactors{1.0, 1.0, 1.0, 1.0, 1.0, 1.0};
        double deviationFactor(int kind) const { return kind >= 0 && kind < 6 ? double(deviationFactors[kind]) : 1.0; }
        Setting<double> snapshotValue = 0.0;
        Setting<double> pixelSize = 1.0;
        double pixelSizeForView(int viewIndex) const { return pixelSize; }
        Setting<bool> gsPath = false;
        Setting<bool> computeVertexNormals = true;

        /// Lights, images, highlights.
        Setting<bool> defaultLightingOff = false;
        Setting<bool> sceneLights = false;
        Setting<uint32_t> imageReadOption = 0;
        Setting<bool> legacyHighlight = false;
        Setting<bool> occlusion = false;

        /// Driver modules of the older library. Set before the kernel starts.
        std::wstring driverModule = L"interactive17.pvd";
        std::wstring driverDirectory;

        /// Named features, asked for by the FNV-1a hash of their lower-case name.
        bool hasEntry(uint64_t nameHash) const { return entries.count(nameHash) != 0; }
        void setEntry(const wchar_t* name, bool present);
        std::set<uint64_t> entries;
    };

    static Spanlet* global();
    Config* config() { return &m_config; }
    /// A view's own configuration; null is ignored by the second.
    static Config* newConfig() { return new Config; }
    static void deleteConfig(Config* config) { delete config; }

    /// The bridge's present graphics object, or null; the host's. Main thread.
    ZxGsGraphicsObject* graphics = nullptr;

    void noteRegeneration() { ++regenerations; }
    void noteResetBegin() { ++resetBegins; }
    void noteResetEnd() { ++resetEnds; }
    std::atomic<unsigned> regenerations = 0, resetBegins = 0, resetEnds = 0;

    /// Sets the switches that choose between inline and threaded work together: single ones would leave views waiting
    /// for jobs that nobody runs. Call it before the kernel is acquired.
    void setThreaded(bool on);

private:
    Config m_config;
};
