// What vertices and fragments know of the lights. Comes before either where a look is lit or depends on the view.
struct Light {
    vec4 position, direction, colour, specular, attenuation, shadow, web;
};
struct Shadow {
    mat4 place;
    vec4 map;
};
layout(std140, binding = LIGHT_BLOCK) uniform Lights {
    vec4 ambient;
    int count, shadowed; // those with a shadow map come first
    mat4 world;
    Light lights[MOST_LIGHTS];
    Shadow shadows[MOST_LIGHTS];
};

// A pixel of a shadow map covers a piece of the face that it shows, which must not darken itself. So many pixels away it
// doesn't: more where the face leans along their diagonal there.
float Clearance(mat4 toMap, vec3 normal, vec2 there) {
    vec4 way = toMap * vec4(normal, 0.0);
    vec2 lean = abs(way.xy - way.w * there);
    return 2.0 * max((lean.x + lean.y) * inversesqrt(max(dot(lean, lean), 1e-30)), 1.0);
}
