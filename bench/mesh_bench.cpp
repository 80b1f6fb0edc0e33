// A million line segments of one mesh, through the render library and through plain OpenGL.
#include "render/ADrawContext.h"
#include "render/AVirtualDevice.h"
#include "render/BufferBuilders.h"
#include "render/Caches.h"
#include "render/SimpleMesh.h"
#include "render/StockEffects.h"
#include "render/Sys.h"

#include <benchmark/benchmark.h>
#include <epoxy/egl.h>
#include <epoxy/gl.h>

#include <random>

using namespace VYR::Devices;

namespace {

constexpr int kWidth = 1600, kHeight = 1000, kNodes = 10000, kSegments = 100;

// Short lines all over clip space, those of one node close together.
const std::vector<float>& Points() {
    static const std::vector<float> points = [] {
        std::mt19937 random(1);
        std::uniform_real_distribution<float> place(-0.95f, 0.95f), near(-0.02f, 0.02f), step(-0.01f, 0.01f);
        std::vector<float> result;
        for (int node = 0; node < kNodes; ++node) {
            const float cx = place(random), cy = place(random);
            for (int i = 0; i < kSegments; ++i) {
                const float x = cx + near(random), y = cy + near(random);
                result.insert(result.end(), {x, y, 0.5f, x + step(random), y + step(random), 0.5f});
            }
        }
        return result;
    }();
    return points;
}

void Plain(benchmark::State& state) {
    const EGLDisplay display = eglGetPlatformDisplayEXT(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY, nullptr);
    const EGLint version[] = {EGL_CONTEXT_MAJOR_VERSION, 4, EGL_CONTEXT_MINOR_VERSION, 5, EGL_NONE};
    if (!eglInitialize(display, nullptr, nullptr) || !eglBindAPI(EGL_OPENGL_API))
        return state.SkipWithError("no OpenGL");
    const EGLContext context = eglCreateContext(display, EGL_NO_CONFIG_KHR, EGL_NO_CONTEXT, version);
    eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, context);

    GLuint pictures[2], framebuffer, buffer, input;
    glCreateTextures(GL_TEXTURE_2D, 2, pictures);
    glTextureStorage2D(pictures[0], 1, GL_RGBA8, kWidth, kHeight);
    glTextureStorage2D(pictures[1], 1, GL_DEPTH32F_STENCIL8, kWidth, kHeight);
    glCreateFramebuffers(1, &framebuffer);
    glNamedFramebufferTexture(framebuffer, GL_COLOR_ATTACHMENT0, pictures[0], 0);
    glNamedFramebufferTexture(framebuffer, GL_DEPTH_STENCIL_ATTACHMENT, pictures[1], 0);
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
    glViewport(0, 0, kWidth, kHeight);
    glEnable(GL_DEPTH_TEST);
    glDepthFunc(GL_LEQUAL);
    const std::vector<float>& points = Points();
    glCreateBuffers(1, &buffer);
    glNamedBufferStorage(buffer, static_cast<GLsizeiptr>(points.size() * 4), points.data(), 0);
    glCreateVertexArrays(1, &input);
    glVertexArrayVertexBuffer(input, 0, buffer, 0, 12);
    glVertexArrayAttribFormat(input, 0, 3, GL_FLOAT, GL_FALSE, 0);
    glEnableVertexArrayAttrib(input, 0);
    glBindVertexArray(input);
    const char* texts[2] = {"#version 450\nlayout(location = 0) in vec3 p; layout(location = 0) uniform mat4 m;"
                            "void main() { gl_Position = m * vec4(p, 1); }",
                            "#version 450\nlayout(location = 1) uniform vec4 c; out vec4 o; void main() { o = c; }"};
    const GLuint program = glCreateProgram();
    for (int i = 0; i < 2; ++i) {
        const GLuint shader = glCreateShader(i ? GL_FRAGMENT_SHADER : GL_VERTEX_SHADER);
        glShaderSource(shader, 1, &texts[i], nullptr);
        glCompileShader(shader);
        glAttachShader(program, shader);
    }
    glLinkProgram(program);
    glUseProgram(program);
    const float identity[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    glUniformMatrix4fv(0, 1, GL_FALSE, identity);
    glUniform4f(1, 1, 0, 0, 1);

    std::vector<std::uint32_t> picture(kWidth * kHeight);
    for (auto _ : state) {
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
        glDrawArrays(GL_LINES, 0, static_cast<GLsizei>(points.size() / 3));
        glReadPixels(0, 0, kWidth, kHeight, GL_BGRA, GL_UNSIGNED_BYTE, picture.data());
    }
    eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
    eglDestroyContext(display, context);
}

// The same lines as so many meshes.
void Library(benchmark::State& state) {
    const AutoPtr<AVirtualDevice> device = Sys::CreateVirtualDevice(ACreationParameters(nullptr));
    if (!device)
        return state.SkipWithError("no OpenGL");
    {
        const AutoPtr<ATarget> colour = device->Caches()->Targets()->AcquireTarget(kWidth, kHeight, 52, 1);
        const AutoPtr<ATarget> depth = device->Caches()->Targets()->AcquireTarget(kWidth, kHeight, 3, 1);
        device->SetTargets(1, colour, depth);
        device->TargetsBound();
        const AutoPtr<ADrawContext> context = new ADrawContext(device);
        const AutoPtr<EffectInstance> look =
            device->Caches()->Effects()->Find(VYR::Objects::Intern(L"Stock_Solid"))->CreateInstance();
        std::vector<AutoPtr<SimpleMesh>> meshes;
        const std::vector<float>& points = Points();
        const std::size_t count = static_cast<std::size_t>(state.range(0)), part = points.size() / count;
        for (std::size_t i = 0; i < count; ++i) {
            VertexBufferBuilder vertices(static_cast<std::uint32_t>(part));
            vertices.AddFloats(points.data() + i * part, static_cast<std::uint32_t>(part));
            meshes.emplace_back(new SimpleMesh(kLineList, vertices.ToVertexBuffer(device).Get()));
        }
        for (auto _ : state) {
            device->Clear(kClearColor | kClearDepth, {0, 0, 0, 1}, 1, 0);
            Matrix4<double> world;
            for (const AutoPtr<SimpleMesh>& mesh : meshes) {
                world.m[3][0] += 1e-9; // every node has its own matrix
                context->WorldMatrix(world);
                IRenderEffect* effect = look->Effect();
                effect->Activate(*context, true);
                effect->Update(*context, look);
                effect->ActivatePass(*context, 0);
                mesh->Draw(*context);
                effect->Terminate(*context);
            }
            int pitch = 0;
            benchmark::DoNotOptimize(colour->MapRead(pitch));
        }
    }
    Sys::VirtualDevices().Remove(device);
    device->ShutDown();
}

BENCHMARK(Plain)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(Library)->ArgName("meshes")->Arg(1)->Arg(kNodes)->Unit(benchmark::kMillisecond)->UseRealTime();

} // namespace

BENCHMARK_MAIN();
