// The plain OpenGL program that the benchmarks measure against: one picture, one program for lines of one colour.
#pragma once

#include <epoxy/egl.h>
#include <epoxy/gl.h>

#include <cstdint>
#include <vector>

// Draws lines and triangles with OpenGL alone into a picture of its own, as a yardstick. The
// constructor makes a context without a window, a framebuffer and a program for white lines;
// callers ask isThere() before they go on. Then come vertices, after them indices, and for each
// picture place() and draw(). Program, vertex array and framebuffer stay bound in the context
// between the calls, so these calls depend on their order. useColors() comes before the first
// place() with a matrix, as it swaps the program that place() writes to.
class PlainPicture {
public:
    PlainPicture(int width, int height) : m_width(width), m_height(height), m_pixels(size_t(width) * size_t(height)) {
        m_display = eglGetPlatformDisplayEXT(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY, nullptr);
        const EGLint version[] = {EGL_CONTEXT_MAJOR_VERSION, 4, EGL_CONTEXT_MINOR_VERSION, 5, EGL_NONE};
        if (!eglInitialize(m_display, nullptr, nullptr) || !eglBindAPI(EGL_OPENGL_API))
            return;
        m_context = eglCreateContext(m_display, EGL_NO_CONFIG_KHR, EGL_NO_CONTEXT, version);
        if (!isThere())
            return;
        // No surface is bound, so there is no default framebuffer: the two textures below take its
        // place.
        eglMakeCurrent(m_display, EGL_NO_SURFACE, EGL_NO_SURFACE, m_context);
        GLuint targets[2], framebuffer;
        glCreateTextures(GL_TEXTURE_2D, 2, targets);
        glTextureStorage2D(targets[0], 1, GL_RGBA8, width, height);
        glTextureStorage2D(targets[1], 1, GL_DEPTH32F_STENCIL8, width, height);
        glCreateFramebuffers(1, &framebuffer);
        glNamedFramebufferTexture(framebuffer, GL_COLOR_ATTACHMENT0, targets[0], 0);
        glNamedFramebufferTexture(framebuffer, GL_DEPTH_STENCIL_ATTACHMENT, targets[1], 0);
        glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
        glViewport(0, 0, width, height);
        glEnable(GL_DEPTH_TEST);
        // With equal depth allowed, lines on a face that was drawn before them still show.
        glDepthFunc(GL_LEQUAL);
        use("#version 450\nlayout(location = 0) in vec3 p; layout(location = 0) uniform vec4 place;"
            "void main() { gl_Position = vec4(p.xy * place.xy + place.zw, p.z, 1); }",
            "#version 450\nout vec4 colour; void main() { colour = vec4(1); }");
        place(1, 1, 0, 0);
    }
    ~PlainPicture() {
        // A context that is current would outlive eglDestroyContext. Let go first, and its
        // textures, buffers and programs go with it.
        eglMakeCurrent(m_display, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
        if (isThere())
            eglDestroyContext(m_display, m_context);
    }
    PlainPicture(const PlainPicture&) = delete;
    PlainPicture& operator=(const PlainPicture&) = delete;

    bool isThere() const { return m_context != EGL_NO_CONTEXT; }
    /// Vertices have colours from now on, and a whole matrix places them.
    void useColors() {
        // Location 0 becomes a mat4, so place() with four numbers no longer fits. The uniforms of
        // a new program are zeros: nothing shows until a matrix is set.
        use("#version 450\nlayout(location = 0) in vec3 p; layout(location = 1) in vec4 c; out vec4 own;"
            "layout(location = 0) uniform mat4 place; void main() { own = c; gl_Position = place * vec4(p, 1); }",
            "#version 450\nin vec4 own; out vec4 colour; void main() { colour = own; }");
    }

    /// Three floats a vertex.
    void setVertices(const std::vector<float>& vertices) {
        GLuint buffer, input;
        glCreateBuffers(1, &buffer);
        glNamedBufferData(buffer, GLsizeiptr(vertices.size() * 4), vertices.data(), GL_STATIC_DRAW);
        glCreateVertexArrays(1, &input);
        // 12 bytes a vertex. Attribute 0 reads from binding 0 by default, so it needs no call for
        // that.
        glVertexArrayVertexBuffer(input, 0, buffer, 0, 12);
        glVertexArrayAttribFormat(input, 0, 3, GL_FLOAT, GL_FALSE, 0);
        glEnableVertexArrayAttrib(input, 0);
        glBindVertexArray(input);
        m_input = input;
    }
    /// Three floats and a colour, red in the last byte but one.
    void setColoredVertices(const void* vertices, size_t count) {
        GLuint buffer;
        glCreateBuffers(1, &buffer);
        glNamedBufferData(buffer, GLsizeiptr(count * 16), vertices, GL_STATIC_DRAW);
        glCreateVertexArrays(1, &m_input);
        glVertexArrayVertexBuffer(m_input, 0, buffer, 0, 16);
        glVertexArrayAttribFormat(m_input, 0, 3, GL_FLOAT, GL_FALSE, 0);
        // The bytes are blue, green, red, alpha, which is 0xAARRGGBB on a little-endian machine.
        // GL_TRUE maps 0 to 255 onto 0 to 1.
        glVertexArrayAttribFormat(m_input, 1, GL_BGRA, GL_UNSIGNED_BYTE, GL_TRUE, 12);
        for (const GLuint field : {0u, 1u}) {
            // Attribute 1 would read from binding 1 by default, where no buffer is.
            glVertexArrayAttribBinding(m_input, field, 0);
            glEnableVertexArrayAttrib(m_input, field);
        }
        glBindVertexArray(m_input);
    }
    void setIndices(const std::vector<uint32_t>& indices) {
        GLuint buffer;
        glCreateBuffers(1, &buffer);
        glNamedBufferData(buffer, GLsizeiptr(indices.size() * 4), indices.data(), GL_STATIC_DRAW);
        // The indices are tied to the vertex array, so the vertices have to be set before them.
        glVertexArrayElementBuffer(m_input, buffer);
    }

    /// Where the next pictures show the vertices: scaled, then shifted, in clip space.
    void place(float scaleX, float scaleY, float x, float y) { glUniform4f(0, scaleX, scaleY, x, y); }

    // Sixteen floats, column after column, for the program of useColors().
    void place(const float* matrix) { glUniformMatrix4fv(0, 1, GL_FALSE, matrix); }

    /// Clears, lets `lines` draw, and reads the picture for a window.
    template <class Lines>
    void draw(const Lines& lines) {
        glClearColor(0, 0, 0, 1);
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
        lines();
        // Reading waits until the picture is drawn, so a clock around draw() counts the drawing
        // itself and not just the calls.
        glReadPixels(0, 0, m_width, m_height, GL_BGRA, GL_UNSIGNED_BYTE, m_pixels.data());
    }

private:
    void use(const char* vertexShader, const char* fragmentShader) {
        const GLuint program = glCreateProgram();
        for (int i = 0; i < 2; ++i) {
            const GLuint shader = glCreateShader(i ? GL_FRAGMENT_SHADER : GL_VERTEX_SHADER);
            glShaderSource(shader, 1, i ? &fragmentShader : &vertexShader, nullptr);
            glCompileShader(shader);
            glAttachShader(program, shader);
        }
        glLinkProgram(program);
        // place() writes to the program in use, which is this one until the next use().
        glUseProgram(program);
    }

    int m_width, m_height;
    std::vector<uint32_t> m_pixels;
    EGLDisplay m_display;
    // Stays so when EGL gives no context; isThere() and the destructor go by it.
    EGLContext m_context = EGL_NO_CONTEXT;
    GLuint m_input = 0;
};
