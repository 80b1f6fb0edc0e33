// Draws many small line nodes through the agents and the same vertices from one plain OpenGL buffer. The scene should
// cost at most half as much again as the buffer, and ten times the nodes ten times the time.
#include <benchmark/benchmark.h>
#include <epoxy/egl.h>
#include <epoxy/gl.h>

#include <cmath>
#include <random>

#include "render/ADrawContext.h"
#include "render/ARenderCamera.h"
#include "render/ARenderList.h"
#include "render/AVirtualDevice.h"
#include "render/Caches.h"
#include "render/GeometryNode.h"
#include "render/MeshMaker.h"
#include "render/ScriptPipeRenderer.h"
#include "render/StockEffects.h"
#include "render/Sys.h"
#include "render/VYRGlobals.h"

using namespace VYR::Graphics;

namespace {

constexpr int kWidth = 1280, kHeight = 960, kSegments = 100;

/// Segments of one node, a short walk about its place.
std::vector<double3> Walk(std::mt19937& random) {
    std::uniform_real_distribution<double> x(0, kWidth), y(0, kHeight), step(-3, 3);
    double3 at(x(random), y(random), 0);
    std::vector<double3> points;
    for (int i = 0; i < kSegments; ++i) {
        points.push_back(at);
        at = at + double3(step(random), step(random), 0);
        points.push_back(at);
    }
    return points;
}

AVirtualDevice* Device() {
    static const AutoPtr<AVirtualDevice> device = [] {
        VYR::Tessaro::VYRGlobals::Instance()->InitToolkit();
        AutoPtr<AVirtualDevice> made = Sys::CreateVirtualDevice(ACreationParameters(nullptr));
        made->Caches()->AddDefaults();
        return made;
    }();
    return device.Get();
}

/// The argument: number of nodes; second: number of colours, each an effect of its own.
void Scene(benchmark::State& state) {
    AVirtualDevice* device = Device();
    std::mt19937 random(1);
    std::vector<AutoPtr<EffectInstance>> effects;
    for (int i = 0; i < state.range(1); ++i) {
        effects.emplace_back(device->Caches()->Effects()->Find(Intern(L"Stock_Solid"))->CreateInstance());
        const auto part = static_cast<float>(i) / static_cast<float>(state.range(1));
        static_cast<SolidEffectInstance*>(effects.back().Get())->Color({1 - part, part, 0.5f});
    }
    AutoPtr<ARenderList> world = new ARenderList;
    for (int i = 0; i < state.range(0); ++i) {
        MeshMaker maker;
        maker.Points = Walk(random);
        const double3 origin = maker.ChooseOrigin();
        AutoPtr<GeometryNodeDouble> node = new GeometryNodeDouble;
        node->RenderGeometry(maker.Make(device, kLineList, origin).Get(), origin);
        node->EffectInst(effects[static_cast<std::size_t>(i) % effects.size()].Get());
        world->Add(node.Get());
    }
    AutoPtr<ATarget> color = device->Caches()->Targets()->AcquireTarget(kWidth, kHeight, 52, 1);
    AutoPtr<ATarget> depth = device->Caches()->Targets()->AcquireTarget(kWidth, kHeight, 3, 1);
    AutoPtr<ADrawContext> context = new ADrawContext(device);
    const auto view = Matrix4<double>::ComputeViewMatrix(double3(kWidth / 2.0, kHeight / 2.0, 100), double3(0, 0, -1),
                                                         double3(0, 1, 0));
    AutoPtr<ARenderCamera> camera = new ARenderCamera(
        view, nullptr, Matrix4<double>::ComputeOrthoProjection<double>(kWidth, kHeight, 1, 200, false));
    AutoPtr<ScriptPipeRenderer> renderer = new ScriptPipeRenderer;
    renderer->AgentChain(L"DrawFilterAgent,RealizeBoxAgent,FrustumAgent,LODAgent,ImageInstanceAgent,SwapAgent,"
                         L"IntersectionEdgesDisplayAgent,TextureAgent,TransparencyAgent,DrawAgent");
    AutoPtr<TraversalStateList> transparent = new TraversalStateList;
    AParameter list(Intern(L"TransparencyList"), kCountedObject);
    list.AsCountedObject(transparent.Get());
    renderer->RenderParameter(list.Name(), list);
    const auto frame = [&] {
        device->SetTargets(1, color.Get(), depth.Get());
        device->TargetsBound();
        device->Clear(kClearColor | kClearDepth, {0, 0, 0, 1}, 1, 0);
        renderer->Render(*context, world.Get(), camera.Get());
        int pitch = 0;
        benchmark::DoNotOptimize(color->MapRead(pitch)); // waits for the picture
        color->Unmap();
    };
    frame();
    for (auto _ : state)
        frame();
    device->SetTargets(1, nullptr, nullptr);
    color->ReleaseToCache();
    depth->ReleaseToCache();
    device->LeaveThread();
}

void Plain(benchmark::State& state) {
    Device()->LeaveThread();
    EGLDisplay display = eglGetPlatformDisplayEXT(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY, nullptr);
    eglInitialize(display, nullptr, nullptr);
    eglBindAPI(EGL_OPENGL_API);
    const EGLint version[] = {EGL_CONTEXT_MAJOR_VERSION, 4, EGL_CONTEXT_MINOR_VERSION, 5, EGL_NONE};
    EGLContext context = eglCreateContext(display, EGL_NO_CONFIG_KHR, EGL_NO_CONTEXT, version);
    if (!eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, context)) {
        state.SkipWithError("no OpenGL");
        return;
    }
    const char* const texts[] = {
        "#version 450 core\nlayout(location=0) in vec3 p; layout(location=0) uniform mat4 m;"
        "void main() { gl_Position = m * vec4(p, 1.0); }",
        "#version 450 core\nlayout(location=1) uniform vec4 c; out vec4 o; void main() { o = c; }"};
    const GLuint program = glCreateProgram();
    for (int i = 0; i < 2; ++i) {
        const GLuint shader = glCreateShader(i ? GL_FRAGMENT_SHADER : GL_VERTEX_SHADER);
        glShaderSource(shader, 1, &texts[i], nullptr);
        glCompileShader(shader);
        glAttachShader(program, shader);
    }
    glLinkProgram(program);
    std::mt19937 random(1);
    std::vector<float> words;
    for (int i = 0; i < state.range(0); ++i)
        for (const double3& p : Walk(random))
            words.insert(words.end(), {float(p.x), float(p.y), 0});
    GLuint buffer, array, framebuffer, color, depth;
    glCreateBuffers(1, &buffer);
    glNamedBufferStorage(buffer, static_cast<GLsizeiptr>(words.size() * 4), words.data(), 0);
    glGenVertexArrays(1, &array);
    glBindVertexArray(array);
    glBindBuffer(GL_ARRAY_BUFFER, buffer);
    glVertexAttribPointer(0, 3, GL_FLOAT, GL_FALSE, 0, nullptr);
    glEnableVertexAttribArray(0);
    glCreateTextures(GL_TEXTURE_2D, 1, &color);
    glTextureStorage2D(color, 1, GL_RGBA8, kWidth, kHeight);
    glCreateRenderbuffers(1, &depth);
    glNamedRenderbufferStorage(depth, GL_DEPTH32F_STENCIL8, kWidth, kHeight);
    glCreateFramebuffers(1, &framebuffer);
    glNamedFramebufferTexture(framebuffer, GL_COLOR_ATTACHMENT0, color, 0);
    glNamedFramebufferRenderbuffer(framebuffer, GL_DEPTH_STENCIL_ATTACHMENT, GL_RENDERBUFFER, depth);
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
    glViewport(0, 0, kWidth, kHeight);
    glEnable(GL_DEPTH_TEST);
    glDepthFunc(GL_LEQUAL);
    glUseProgram(program);
    const float matrix[16] = {2.0f / kWidth, 0, 0, 0, 0, 2.0f / kHeight, 0, 0, 0, 0, 1, 0, -1, -1, 0, 1};
    glUniformMatrix4fv(0, 1, GL_FALSE, matrix);
    glUniform4f(1, 1, 0, 0.5f, 1);
    std::vector<std::uint8_t> pixels(std::size_t(kWidth) * kHeight * 4);
    const auto frame = [&] {
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
        glDrawArrays(GL_LINES, 0, static_cast<GLsizei>(words.size() / 3));
        glReadPixels(0, 0, kWidth, kHeight, GL_BGRA, GL_UNSIGNED_BYTE, pixels.data());
    };
    frame();
    for (auto _ : state)
        frame();
    eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
    eglDestroyContext(display, context);
}

BENCHMARK(Plain)->Arg(10000)->Arg(100000)->Unit(benchmark::kMillisecond);
BENCHMARK(Scene)->Args({10000, 1})->Args({10000, 100})->Args({100000, 1})->Unit(benchmark::kMillisecond);

} // namespace

BENCHMARK_MAIN();
