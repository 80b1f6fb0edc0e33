// Of all looks. GLShaders defines, before the text, what the one at hand needs.
layout(location = 0) in vec3 inPosition;
#ifdef NORMAL
layout(location = 1) in vec3 inNormal;
#endif
#ifdef PAIR
layout(location = 2) in vec3 inPair;
#endif
#ifdef SPECULAR_PAIR
layout(location = 9) in vec3 inSpecularPair;
out vec3 vSpecularPair;
#endif
#ifdef OPACITY_PAIR
layout(location = 10) in vec3 inOpacityPair;
out vec3 vOpacityPair;
#endif
#ifdef RELIEF_PAIR
layout(location = 11) in vec3 inReliefPair;
out vec3 vReliefPair;
#endif
#ifdef COLOUR
layout(location = 3) in vec4 inColour;
#endif
#ifdef ORDER
layout(location = 4) in float inOrder;
#endif
#ifdef OVERRIDE
layout(location = 5) in uvec2 inOverride;
#endif
#ifdef PENS
layout(location = 7) in float inPen;
out float lPen;
#endif
#if BORDERS > 0
layout(location = AT_BORDERS) uniform vec4 uBorders[5 * BORDERS];
out vec2 lBorder[BORDERS]; // the place in the plane of each
#endif
#ifdef BY_PARTS
layout(location = 12) in float inPlane;
layout(location = AT_PART_PLANES) uniform vec4 uPartPlanes[MOST_PART_PLANES];
#endif
#ifdef IN_PLANE
layout(location = AT_PLANE) uniform vec4 uPlane;
flat out vec4 vPlane;
#endif
#ifdef BAND
layout(location = 6) in vec4 inBand; // its direction, and the signed half of its least width in pixels
layout(location = 8) in vec4 inAcross; // to its other side; then -1 at its start, 1 at its end
#endif
layout(location = AT_CLIP) uniform mat4 uClip;
layout(location = AT_VIEW) uniform mat4 uView;
layout(location = AT_SIDE) uniform vec4 uSide;
layout(location = AT_PLACEMENT) uniform mat4 uPlacement;
layout(location = AT_COLOUR) uniform vec4 uColour;
layout(location = AT_DEPTH) uniform vec4 uDepth;
layout(location = AT_PLANES) uniform vec4 uPlanes[8];
layout(location = AT_EXTRA) uniform vec4 uExtra[MOST_EXTRA];
layout(location = AT_WINDOW) uniform vec4 uWindow;
#if PLANES > 0
out gl_PerVertex {
    vec4 gl_Position;
    float gl_PointSize;
    float gl_ClipDistance[PLANES];
};
#endif
COLOUR_WAY out vec4 vColour;
#ifdef USES_PAIR
out vec3 vPlace;
#endif
#ifdef NEEDS_VIEW
out vec3 vEye;
out vec3 vNormal;
flat out vec4 vSide;
#endif
#ifdef GIVES_LOOK
// What a whole face has in common. Software OpenGL takes as long to read a few uniforms for a pixel as to light it.
flat out vec4 vAround, vOwn;
#if LIGHTS > 0
flat out vec3 vWays[LIGHTS], vColours[LIGHTS];
#ifdef SHINY
flat out vec3 vShines[LIGHTS];
#endif
#endif
#endif
#ifdef GIVES_MAP_PLACE
out vec3 vMapPlace;
flat out vec4 vMapCell;
#endif

// Blocks have their own places.
vec3 Placed(vec3 pair, bool isSolid) { return isSolid ? pair : (uPlacement * vec4(pair.xy, 0.0, 1.0)).xyz; }

void main() {
    vec4 position = vec4(inPosition, 1.0);
    gl_Position = uClip * position;
#ifdef BAND
    // It has its own width and grows only by what it lacks. An end behind the eye can't tell: it grows as the other one
    // does, and then lies just before the eye, or the band would spread over the view.
    vec4 ahead = uClip * vec4(0.5 * inBand.xyz, 0.0), seen = gl_Position;
    if (seen.w <= 0.0)
        seen += sign(ahead.w) * ahead;
    vec2 along = (ahead.xy * seen.w - seen.xy * ahead.w) * uWindow.xy;
    if (dot(along, along) > 0.0) {
        // Nor is it shorter than a pixel: it may be a dash.
        float size = 0.5 * length(along) / (seen.w * seen.w);
        along = normalize(along);
        gl_Position.xy += along * inAcross.w * max(1.0 - size, 0.0) / uWindow.xy * gl_Position.w;
        vec2 left = vec2(-along.y, along.x);
        float across = inBand.w;
        vec4 over = uClip * vec4(inAcross.xyz, 0.0);
        vec2 way = (over.xy * seen.w - seen.xy * over.w) * uWindow.xy * 0.5;
        float width = dot(way, left) / (seen.w * (seen.w + over.w));
        if (abs(width) > 0.01) // else it is seen from its edge
            across = -sign(width) * abs(across);
        across *= max(1.0 - abs(width / (2.0 * inBand.w)), 0.0);
        if (gl_Position.w <= 0.0 && across != 0.0) {
            position.xyz += 0.5 * inBand.xyz * ((1e-5 * seen.w - gl_Position.w) / ahead.w);
            gl_Position = uClip * position;
        }
        gl_Position.xy += left * across * 2.0 / uWindow.xy * gl_Position.w;
    }
#endif
#ifdef ORDER
    float order = uDepth.x + inOrder;
    bool ordered = uDepth.x != 0.0 || inOrder != 0.0;
#else
    float order = uDepth.x;
    bool ordered = uDepth.x != 0.0;
#endif
    if (ordered)
        gl_Position.z = clamp(order, 0.0, 1.0) * gl_Position.w;
    else
        gl_Position.z = max(gl_Position.z - uDepth.y, min(gl_Position.z, 0.0)); // never cut off for it
#ifdef BY_PARTS
    vec4 plane = uPartPlanes[int(inPlane)];
    if (plane.w < 0.0)
        gl_Position.z = plane.z * gl_Position.w - uDepth.y;
#elif defined(IN_PLANE)
    vec4 plane = uPlane;
#endif
#ifdef IN_PLANE
    vPlane = plane;
#endif
    gl_PointSize = uDepth.z;
#if PLANES > 0
    for (int i = 0; i < PLANES; ++i)
        gl_ClipDistance[i] = dot(uPlanes[i], position);
#endif
#ifdef PENS
    lPen = inPen;
#endif
#if BORDERS > 0
    for (int i = 0; i < BORDERS; ++i)
        lBorder[i] = vec2(dot(uBorders[5 * i], position), dot(uBorders[5 * i + 1], position));
#endif
    vColour = uColour;
#if defined(VERTEX_COLOUR) && defined(COLOUR)
    vColour.rgb = inColour.rgb;
#endif
#if defined(VERTEX_OPACITY) && defined(COLOUR)
    vColour.a *= inColour.a;
#endif
#ifdef OVERRIDE
    if (inOverride.x != 0u)
        vColour.rgb = vec3(inOverride.x >> 16 & 255u, inOverride.x >> 8 & 255u, inOverride.x & 255u) / 255.0;
#endif
#ifdef USES_PAIR
#ifdef GRADIENT
    vPlace = Placed(vec3((inPosition.xy - uExtra[2].xy) * uExtra[2].zw, 0.0), false);
#elif defined(PAIR)
    vPlace = Placed(inPair, SOLID_PAIR == 1);
#else
    vPlace = vec3(0.0);
#endif
#endif
#ifdef SPECULAR_PAIR
    vSpecularPair = Placed(inSpecularPair, SPECULAR_PATTERN == 1);
#endif
#ifdef OPACITY_PAIR
    vOpacityPair = Placed(inOpacityPair, OPACITY_PATTERN == 1);
#endif
#ifdef RELIEF_PAIR
    vReliefPair = Placed(inReliefPair, RELIEF_PATTERN == 1);
#endif
#ifdef NEEDS_VIEW
    vEye = (uView * position).xyz;
    vSide = uSide;
#ifdef NORMAL
    // Square to what the other directions have become, also where they are stretched.
    mat3 turn = mat3(uView) * inversesqrt(max(dot(uView[0].xyz, uView[0].xyz), 1e-30));
    vNormal = mat3(cross(turn[1], turn[2]), cross(turn[2], turn[0]), cross(turn[0], turn[1])) * inNormal;
#else
    vNormal = vec3(0.0);
#endif
#endif
#ifdef GIVES_LOOK
    vAround = uExtra[1];
    vOwn = vec4(uExtra[2].rgb, uExtra[0].a);
#if LIGHTS > 0
    for (int i = 0; i < LIGHTS; ++i) {
        vWays[i] = lights[i].direction.xyz;
        vColours[i] = lights[i].colour.rgb;
#ifdef SHINY
        vShines[i] = lights[i].specular.rgb * uExtra[0].rgb;
#endif
    }
#endif
#endif
#ifdef GIVES_MAP_PLACE
    vec3 lit = vNormal * inversesqrt(max(dot(vNormal, vNormal), 1e-30));
    if (dot(lit, lights[0].direction.xyz) > 0.0)
        lit = -lit;
    mat4 toMap = shadows[0].place;
    vMapPlace = (toMap * vec4(vEye + lit * (Clearance(toMap, lit, vec2(0.0)) * lights[0].attenuation.w), 1.0)).xyz;
    vMapCell = shadows[0].map;
#endif
}
