/*
 * Builds the white shader on the first call, with the language guaranteeing a single
 * initialisation even across threads, and returns a handle to it each time.
 */
#include "older/KV_Shader.h"

KV_Shader KV_Shader::standard() {
    static const KV_Shader shader = [] {
        KV_Shader made(new KV_Shader_Data(1));
        made.object()->diffuse = {1, 1, 1};
        return made;
    }();
    return shader;
}
