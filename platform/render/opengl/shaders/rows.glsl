// Copies depths to a shadow map, where each pixel holds its neighbours', too: see GLShadowMaps.
#version 450 core
layout(local_size_x = 8, local_size_y = 8) in;
layout(binding = 0) uniform sampler2DArray uDepths;
layout(binding = 0) uniform writeonly uimage2DArray uRows;
layout(location = 0) uniform ivec3 uCorner;
layout(location = 1) uniform ivec2 uFirst;
layout(location = 2) uniform uint uKept; // bits

void main() {
    ivec2 pixel = uFirst + ivec2(4, 2) * ivec2(gl_GlobalInvocationID.xy), size = textureSize(uDepths, 0).xy;
    if (any(greaterThanEqual(pixel, size)))
        return;
    vec3 middle = vec3(vec2(pixel + 1) / size, 0.0);
    uvec4 depths[4]; // of two by two
    for (int i = 0; i < 4; ++i, middle.x += 2.0 / size.x)
        depths[i] = uvec4(clamp(textureGather(uDepths, middle), 0.0, 1.0) * 65535.0 + 0.5);
    ivec3 place = uCorner + ivec3(pixel, 0);
    for (int i = 0; i < 2; ++i, place.x += 2) {
        uvec4 a = depths[i], b = depths[i + 1], c = depths[i + 2];
        imageStore(uRows, place, uvec4(a.w | a.z << 16, b.w | b.z << 16, 0u, 0u) & uKept);
        imageStore(uRows, place + ivec3(1, 0, 0), uvec4(a.z | b.w << 16, b.z | c.w << 16, 0u, 0u) & uKept);
        imageStore(uRows, place + ivec3(0, 1, 0), uvec4(a.x | a.y << 16, b.x | b.y << 16, 0u, 0u) & uKept);
        imageStore(uRows, place + ivec3(1, 1, 0), uvec4(a.y | b.x << 16, b.y | c.x << 16, 0u, 0u) & uKept);
    }
}
