// Of all looks. GLShaders defines, before the text, which one is meant and what it needs.
// What each mesh has of its own comes with its vertices: software OpenGL keeps a copy of all uniforms that fragments read
// for every change of one.
layout(location = AT_EXTRA) uniform vec4 uExtra[MOST_EXTRA];
#ifdef IMAGE
layout(binding = 0) uniform sampler2DArray uTiles;
#else
layout(binding = 0) uniform sampler2D uPicture;
#endif
#ifdef STYLE
layout(binding = 1) uniform sampler2D uNumbers;
#endif
#if defined(SCREEN) || defined(SPREAD) || defined(OCCLUSION) || defined(EDGE_LINES) || defined(SKETCH) || defined(FOCUS) || defined(MIRROR) || defined(IMAGE)
layout(binding = 1) uniform sampler2D uAdded;
#endif
#ifdef SCREEN
layout(binding = 2) uniform sampler2D uTones[8];
#endif
#ifdef FOCUS
layout(binding = 2) uniform sampler2D uBlurred;
#endif
COLOUR_WAY in vec4 vColour;
#ifdef USES_PAIR
in vec3 vPlace;
#define vPair vPlace.xy
#endif
#ifdef SPECULAR_PAIR
in vec3 vSpecularPair;
#else
#define vSpecularPair vPlace
#endif
#ifdef OPACITY_PAIR
in vec3 vOpacityPair;
#else
#define vOpacityPair vPlace
#endif
#ifdef RELIEF_PAIR
in vec3 vReliefPair;
#else
#define vReliefPair vPlace
#endif
#ifdef NEEDS_VIEW
in vec3 vEye;
in vec3 vNormal;
flat in vec4 vSide;
#endif
#ifdef PEN
sample noperspective in vec3 vPen; // place in the pen: aside, and beyond both ends of the line, in half widths
#endif
#if BORDERS > 0
sample noperspective in vec3 vBorder[BORDERS]; // place in the plane of each, times the last number
layout(binding = BORDER_VALUES) uniform samplerBuffer uBorderValues[BORDERS]; // see GLBorders

// Whether a boundary keeps the pixel.
bool IsKept(int number) {
    vec3 seen = vBorder[number];
    if (seen.z < -1e29)
        return true; // a thin line, which ends there
    vec2 at = seen.xy / seen.z;
    vec4 rows = texelFetch(uBorderValues[number], 0);
    vec4 row = texelFetch(uBorderValues[number], 1 + int(clamp((at.y - rows.x) * rows.y, 0.0, rows.z)));
    bool isWithin = rows.w != 0.0;
    for (int i = int(row.x); i < int(row.y); ++i) {
        vec4 side = texelFetch(uBorderValues[number], i);
        if (at.y >= side.x && at.y < side.y && at.x < side.z + side.w * at.y)
            isWithin = !isWithin;
    }
    return isWithin;
}
#endif
#ifdef MASKED
flat in float vIsThin; // such a line ends at boundaries
layout(location = AT_BORDERS) uniform vec4 uMask; // the first pixel, and the last one from there; the outer ones are empty
layout(binding = BORDER_VALUES) uniform usamplerBuffer uPixels; // in rows, 32 to a number

// Whether boundaries keep the pixel.
bool IsKept() {
    ivec2 place = ivec2(clamp(gl_FragCoord.xy - uMask.xy, vec2(0.0), uMask.zw));
    uint near = texelFetch(uPixels, place.y * (int(uMask.z) / 32 + 1) + place.x / 32).r;
    return vIsThin != 0.0 || (near >> (place.x & 31) & 1u) != 0u;
}
#endif
layout(location = 0) out vec4 outColour;

#if defined(SHADOWED) || defined(MOMENTS)
// All callers give these.
const vec2 kExponents = vec2(20.0, 5.0);

// A depth from 0 to 1 and its square, or both for two curves that set near depths apart from far ones.
vec4 Moments(float depth, bool exponential, vec2 exponents) {
    if (!exponential)
        return vec4(depth, depth * depth, 0.0, 1.0);
    vec2 curves = vec2(exp(exponents.x * (2.0 * depth - 1.0)), -exp(-exponents.y * (2.0 * depth - 1.0)));
    return vec4(curves.x, curves.x * curves.x, curves.y, curves.y * curves.y);
}
#endif

#ifdef NEEDS_VIEW
#ifdef WEBS
layout(binding = 4) uniform sampler2DArray uLightWebs;

// The part of a lamp's light that goes that way.
float WebShare(float layer, vec3 way) {
    vec2 at = way.xy / (abs(way.x) + abs(way.y) + abs(way.z));
    if (way.z < 0.0)
        at = (1.0 - abs(at.yx)) * mix(vec2(-1.0), vec2(1.0), greaterThanEqual(at, vec2(0.0)));
    // Its outermost pixels lie on the border.
    float edge = textureSize(uLightWebs, 0).x;
    return textureLod(uLightWebs, vec3(((at * 0.5 + 0.5) * (edge - 1.0) + 0.5) / edge, layer), 0.0).r;
}
#endif
#ifdef SHADOWED
layout(binding = 1) uniform usampler2DArray uShadowDepths; // in rows, see GLShadowMaps
layout(binding = 2) uniform sampler2DArray uShadowMoments;
layout(binding = 3) uniform sampler2DArray uShadowCurves;

// The corner and the layer of a cube face's cell. Whole numbers would take software OpenGL longer to divide.
vec3 Cell(vec4 map, float face, float whole) {
    float columns = map.y, row = floor((map.z + face + 0.5) / columns), layer = floor((row + 0.5) / columns);
    return vec3(vec2(map.z + face - row * columns, row - layer * columns) * (whole / columns), map.x + layer);
}
float DepthAt(vec4 map, vec3 at) {
    float whole = textureSize(uShadowDepths, 0).x;
    vec3 cell = Cell(map, at.z, whole);
    cell.xy += clamp(floor(at.xy * map.w), 0.0, map.w - 1.0) + 0.5;
    return float(textureLod(uShadowDepths, vec3(cell.xy / whole, cell.z), 0.0).r & 65535u) / 65535.0;
}
vec4 MomentsAt(vec3 pixel, bool isCurved) {
    return isCurved ? textureLod(uShadowCurves, vec3(pixel.xy / textureSize(uShadowCurves, 0).x, pixel.z), 0.0)
                    : textureLod(uShadowMoments, vec3(pixel.xy / textureSize(uShadowMoments, 0).x, pixel.z), 0.0);
}
// Where a direction meets the cube's faces, and which of them.
vec3 CubePlace(vec3 way) {
    vec3 size = abs(way);
    vec3 place;
    if (size.x >= size.y && size.x >= size.z)
        place = way.x > 0.0 ? vec3(vec2(-way.z, -way.y) / size.x, 0.0) : vec3(vec2(way.z, -way.y) / size.x, 1.0);
    else if (size.y >= size.z)
        place = way.y > 0.0 ? vec3(way.xz / size.y, 2.0) : vec3(vec2(way.x, -way.z) / size.y, 3.0);
    else
        place = way.z > 0.0 ? vec3(vec2(way.x, -way.y) / size.z, 4.0) : vec3(vec2(-way.x, -way.y) / size.z, 5.0);
    return vec3(place.xy * 0.5 + 0.5, place.z);
}

// The part of the map's depths around a place that lies behind the depth asked for, as far as their mean and that of
// their squares tell.
float Beyond(vec2 moments, float depth, float least) {
    float away = depth - moments.x;
    if (away <= 0.0)
        return 1.0;
    float spread = max(moments.y - moments.x * moments.x, least * least);
    // What little the faces behind another one would get is left out.
    return clamp((spread / (spread + away * away) - 0.2) / 0.8, 0.0, 1.0);
}

float Blurred(vec4 map, float depth, bool exponential) {
    if (!exponential)
        return Beyond(map.xy, depth, 0.002);
    vec4 own = Moments(depth, true, kExponents);
    return min(Beyond(map.xy, own.x, 0.002 * kExponents.x * own.x), Beyond(map.zw, own.z, 0.002 * kExponents.y * own.z));
}

// Of depths, which reach from 0 to 1: so far behind the map a face still has light.
const float kGap = 0.0005;

// The part of a light that reaches the point.
float CubeReach(int number, vec3 normal, bool isSoft) {
    vec4 shadow = lights[number].shadow, map = shadows[number].map;
    vec3 place = (shadows[number].place * vec4(vEye, 1.0)).xyz;
    // A pixel of the map covers a piece of the face that it shows, which must not darken itself.
    float pixel = lights[number].attenuation.w * length(place);
    place = (shadows[number].place * vec4(vEye + normal * (2.0 * pixel), 1.0)).xyz;
    float away = length(place);
    float depth = min((away - shadow.y) / max(shadow.z - shadow.y, 1e-20) - kGap, 1.0);
    if (isSoft) {
        bool isCurved = CURVED_MAPS && (!SOFT_MAPS || shadow.w == 2.0);
        vec3 at = CubePlace(place);
        vec3 cell = Cell(map, at.z, isCurved ? textureSize(uShadowCurves, 0).x : textureSize(uShadowMoments, 0).x);
        cell.xy += clamp(at.xy * map.w, 0.5, map.w - 0.5);
        return Blurred(MomentsAt(cell, isCurved), depth, isCurved);
    }
    vec3 right = normalize(cross(place, abs(place.z) < 0.7 * away ? vec3(0.0, 0.0, 1.0) : vec3(1.0, 0.0, 0.0)));
    vec3 up = cross(place, right) / away;
    float sum = 0.0;
    for (int y = -1; y <= 1; ++y)
        for (int x = -1; x <= 1; ++x)
            sum += step(depth, DepthAt(map, CubePlace(place + (right * x + up * y) * (0.7 * pixel))));
    return sum / 9.0;
}

#ifdef GIVES_MAP_PLACE
in vec3 vMapPlace;
flat in vec4 vMapCell;
#endif

float FlatReach(int number, vec3 normal, bool isSoft) {
#ifdef GIVES_MAP_PLACE
    vec4 map = vMapCell;
    vec3 place = vMapPlace;
#else
    mat4 toMap = shadows[number].place;
    vec4 map = shadows[number].map; // the corner of its cell, its layer and its edge
    float pixel = lights[number].attenuation.w;
    vec2 there = vec2(0.0); // parallel light comes the same way everywhere
#ifdef LAMPS
    vec4 own = toMap * vec4(vEye, 1.0);
    pixel *= own.w;
    there = own.xy / own.w;
#endif
    vec4 seen = toMap * vec4(vEye + normal * (Clearance(toMap, normal, there) * pixel), 1.0);
    vec3 place = seen.xyz;
#ifdef LAMPS
    if (seen.w <= 0.0)
        return 1.0;
    place.xy /= seen.w;
#endif
#endif
    float depth = min(place.z - kGap, 1.0);
    vec2 at = place.xy - map.xy;
    float lit = 1.0;
    if (isSoft) {
        bool isCurved = CURVED_MAPS && (!SOFT_MAPS || lights[number].shadow.w == 2.0);
        vec2 inside = clamp(at, 0.5, map.w - 0.5) + map.xy;
        lit = Blurred(MomentsAt(vec3(inside, map.z), isCurved), depth, isCurved);
    } else {
        // An area of three by three pixels, wherever it lies among them.
        vec2 corner = clamp(at - 1.5, 0.0, map.w - 4.0), part = fract(corner);
        // Each holds its own depth and the next three of its row, 16 bits each.
        vec2 pixel = 1.0 / textureSize(uShadowDepths, 0).xy;
        vec3 first = vec3((map.xy + floor(corner) + 0.5) * pixel, map.z), down = vec3(0.0, pixel.y, 0.0);
        uvec2 a = textureLod(uShadowDepths, first, 0.0).xy, b = textureLod(uShadowDepths, first + down, 0.0).xy;
        uvec2 c = textureLod(uShadowDepths, first + 2.0 * down, 0.0).xy;
        uvec2 d = textureLod(uShadowDepths, first + 3.0 * down, 0.0).xy;
        uvec4 left = uvec4(a.x, b.x, c.x, d.x), right = uvec4(a.y, b.y, c.y, d.y);
        uvec4 own = uvec4(uint(max(depth, 0.0) * 65535.0) << 16);
        vec4 rows = vec4(greaterThanEqual(left << 16, own)) * (1.0 - part.x) + vec4(greaterThanEqual(left, own)) +
                    vec4(greaterThanEqual(right << 16, own)) + vec4(greaterThanEqual(right, own)) * part.x;
        lit = (rows.x * (1.0 - part.y) + rows.y + rows.z + rows.w * part.y) / 9.0;
    }
    return at == clamp(at, 0.0, map.w) ? lit : 1.0;
}

float Reach(int number, vec3 normal) {
    // The program holds only what the maps of the scheme ask for: software OpenGL runs every branch.
    bool isSoft = (SOFT_MAPS || CURVED_MAPS) && (!SHARP_MAPS || lights[number].shadow.w != 0.0);
    return CUBE_MAPS && (!FLAT_MAPS || lights[number].shadow.x < 0.0) ? CubeReach(number, normal, isSoft)
                                                                      : FlatReach(number, normal, isSoft);
}
#endif

// From the eye to the point. In parallel views the eye's own place means nothing.
vec3 Sight() { return vSide.w != 0.0 ? vec3(0.0, 0.0, 1.0) : normalize(vEye); }

// Of the side that is seen. Where a smooth surface bends away, its normal may lean away from the eye, but not from the
// face. Where nothing is seen from below, none leans far down.
vec3 Normal() {
    vec3 face = cross(dFdx(vEye), dFdy(vEye));
    vec3 normal = dot(vNormal, vNormal) > 0.0 ? vNormal : face;
    normal = normalize(dot(normal, face) * dot(face, Sight()) > 0.0 ? -normal : normal);
    return dot(normal, vSide.xyz) < -0.5 ? -normal : normal;
}
#endif

#ifdef IN_PLANE
layout(location = AT_DEPTH) uniform vec4 uDepth; // the second: how far things come nearer, at the distance 1
flat in vec4 vPlane; // the depth's change to the right and down, the first one, and whether they hold
#ifdef PEN
flat in vec2 vAside;
#endif
#ifdef HALF_HIDDEN
layout(binding = MATERIAL_MAPS) uniform sampler2D uDepths;

ivec2 PixelAt(vec2 place) { return clamp(ivec2(place), ivec2(0), textureSize(uDepths, 0) - 1); }

float Seen(vec2 place) { return texelFetch(uDepths, PixelAt(place), 0).r; }

// How far the line's plane lies behind what is seen there.
float Behind(vec2 place) { return dot(vPlane.xy, vec2(PixelAt(place)) + 0.5) + vPlane.z - Seen(place); }

// Of a line on a body that stands across its plane, as a ring on a vase, one half lies behind the body there. It is seen
// where the plane is, right before the line's middle. Edges and outlines lie farther before it than such bodies.
bool IsHalfHidden(vec2 aside) {
    const float kSame = 3e-7; // as exact as depths are
    vec2 slope = abs(vPlane.xy);
    vec2 nearer = slope.x > slope.y ? vec2(-sign(vPlane.x), 0.0) : vec2(0.0, -sign(vPlane.y));
    float behind = Behind(gl_FragCoord.xy), deeper = dot(vPlane.xy, aside), along = fwidth(gl_FragCoord.z);
    float pixel = abs(uExtra[0].x + uExtra[0].y * (dot(vPlane.xy, gl_FragCoord.xy) + vPlane.z)); // as a depth
    float most = max(deeper, 0.5 * max(slope.x, slope.y)) + pixel * max(3.0 * length(aside) - 2.5, 0.0);
    // The line itself, however steep its plane, lies no farther behind the body than that goes back across the line.
    float seen = Seen(gl_FragCoord.xy), back = abs(Seen(gl_FragCoord.xy - nearer) - seen);
    float own = gl_FragCoord.z - seen, rounded = 0.5 * pixel + (0.5 + length(aside)) * (along + back);
    return vPlane.w > 0.0 && deeper >= 0.0 && behind > kSame && behind < most && own < rounded &&
           Behind(gl_FragCoord.xy - aside + nearer) <= kSame;
}
#endif
#endif

#ifdef PATTERNS
layout(location = AT_PATTERNS) uniform vec4 uPatterns[12];

// Fine patterns that a pixel holds many of are evenly coloured.
vec4 Pattern(int map, vec3 place) {
    vec4 values = uPatterns[3 * map];
    float unit = values.x == 1.0 ? values.w : values.y;
    float tone = Tone(int(values.x), place.x, place.y, place.z, values.y, values.z, values.w);
    tone = mix(tone, 0.5, smoothstep(0.4, 1.2, length(fwidth(place)) / max(unit, 1e-20)));
    return mix(uPatterns[3 * map + 1], uPatterns[3 * map + 2], tone);
}
#endif

#ifdef SPECULAR_MAP
layout(binding = MATERIAL_MAPS) uniform sampler2D uSpecularMap;
#endif
#ifdef OPACITY_MAP
layout(binding = MATERIAL_MAPS + 1) uniform sampler2D uOpacityMap;
#endif
#ifdef RELIEF_MAP
layout(binding = MATERIAL_MAPS + 2) uniform sampler2D uReliefMap;

float Height(vec2 at) { return dot(texture(uReliefMap, at).rgb, vec3(1.0 / 3.0)); }

// Leans the normal as the picture says.
vec3 Relieved(vec3 normal) {
    vec3 right = dFdx(vEye), up = dFdy(vEye);
#if RELIEF_PATTERN
    // A step in the block is as long as one on the screen.
    vec3 stepRight = dFdx(vReliefPair), stepUp = dFdy(vReliefPair);
    float here = dot(Pattern(3, vReliefPair).rgb, vec3(1.0 / 3.0));
    float toRight = dot(Pattern(3, vReliefPair + stepRight).rgb, vec3(1.0 / 3.0)) - here;
    float toTop = dot(Pattern(3, vReliefPair + stepUp).rgb, vec3(1.0 / 3.0)) - here;
    vec3 across = cross(up, normal), along = cross(normal, right);
    float area = dot(right, across), size = length(right) / max(length(stepRight), 1e-20);
    if (abs(area) < 1e-30)
        return normal;
    return normalize(normal - uExtra[3].y * size / area * (toRight * across + toTop * along));
#else
    vec2 at = vReliefPair.xy;
    vec2 pairRight = dFdx(at), pairUp = dFdy(at);
    float area = pairRight.x * pairUp.y - pairRight.y * pairUp.x;
    if (abs(area) < 1e-20)
        return normal;
    // Along the picture's rows and down its columns.
    vec3 along = normalize((right * pairUp.y - up * pairRight.y) / area);
    vec3 down = normalize((up * pairRight.x - right * pairUp.x) / area);
    if (uExtra[3].z != 0.0) {
        vec4 texel = texture(uReliefMap, at);
        vec3 own = mix(vec3(0.0, 0.0, 1.0), texel.xyz * 2.0 - 1.0, texel.a);
        return normalize((along * own.x - down * own.y) * uExtra[3].y + normal * max(own.z, 0.01));
    }
    vec2 texel = 1.0 / vec2(textureSize(uReliefMap, 0));
    float across = (Height(at + vec2(texel.x, 0.0)) - Height(at - vec2(texel.x, 0.0))) / (2.0 * texel.x);
    float below = (Height(at + vec2(0.0, texel.y)) - Height(at - vec2(0.0, texel.y))) / (2.0 * texel.y);
    return normalize(normal - uExtra[3].y * (across * along + below * down));
#endif
}
#endif

#ifdef MATERIAL
#ifdef GIVES_LOOK
flat in vec4 vAround, vOwn;
#if LIGHTS > 0
flat in vec3 vWays[LIGHTS], vColours[LIGHTS];
#ifdef SHINY
flat in vec3 vShines[LIGHTS];
#endif
#endif
#else
vec4 vAround = uExtra[1], vOwn = vec4(uExtra[2].rgb, uExtra[0].a);
#endif

Light LightOf(int number) {
    Light light = lights[number];
#if defined(GIVES_LOOK) && LIGHTS > 0
    light.direction.xyz = vWays[number];
    light.colour.rgb = vColours[number];
#ifdef SHINY
    light.specular.rgb = vShines[number];
#endif
#else
    light.specular.rgb *= uExtra[0].rgb;
#endif
    return light;
}

// What a face throws back of a light.
vec3 Thrown(int number, bool hasShadow, vec3 normal, vec3 seen, vec3 colour, vec3 gloss) {
    Light light = LightOf(number);
    vec3 towards = -light.direction.xyz;
    float strength = 1.0;
#ifdef LAMPS
    if (light.position.w != 0.0) {
        towards = light.position.xyz - vEye;
        float distance = length(towards);
        towards /= max(distance, 1e-20);
        strength = distance > light.specular.w || distance < light.position.w - 1.0 ? 0.0 : 1.0;
        float fall = light.attenuation.x + distance * (light.attenuation.y + distance * light.attenuation.z);
        strength /= max(fall, 1e-20);
        strength *= smoothstep(light.colour.w, light.direction.w, dot(-towards, light.direction.xyz));
#ifdef WEBS
        strength *= light.web.x < 0.0 ? 1.0 : WebShare(light.web.x, (world * vec4(-towards, 0.0)).xyz);
#endif
    }
#endif
    float facing = dot(normal, towards);
    if (facing <= 0.0 || strength <= 0.0)
        return vec3(0.0);
#ifdef SHADOWED
    if (hasShadow)
        strength *= Reach(number, normal);
#endif
    vec3 result = strength * facing * light.colour.rgb * colour;
#ifdef SHINY
    result += strength * light.specular.rgb * gloss * pow(max(dot(normal, normalize(towards + seen)), 0.0), vOwn.a);
#endif
    return result;
}
#endif

#if defined(DEPTH_MAP) || defined(GIVES_DISTANCE)
// Of a range from a light or the eye the part that the point lies away, and its square.
vec4 Away(vec2 range, vec2 bias, float kind) {
    float place = kind == 2.0 ? length(vEye) : vEye.z;
    place = (place - range.x) / max(range.y - range.x, 1e-20) + bias.x;
    place += bias.y * fwidth(place);
    return vec4(place, place * place, 0.0, 1.0);
}
#endif

#ifdef OPACITY_MAP
float Cover() {
#if OPACITY_PATTERN
    vec4 cover = Pattern(2, vOpacityPair);
#else
    vec4 cover = texture(uOpacityMap, vOpacityPair.xy);
#endif
    return mix(1.0, dot(cover.rgb, vec3(1.0 / 3.0)), cover.a);
}
#endif

vec4 Textured(vec4 colour) {
#if defined(TEXTURED) && !defined(IMAGE)
#if BASE_PATTERN
    vec4 texel = Pattern(0, vPlace);
#else
    vec4 texel = texture(uPicture, vPair);
#endif
#ifdef TEXEL_BLEND
    colour.rgb = mix(colour.rgb, texel.rgb, texel.a);
#else
    colour.rgb *= texel.rgb;
#endif
#ifdef TEXEL_ALPHA
    colour.a *= texel.a;
#endif
#endif
    return colour;
}

#ifdef IMAGE
vec3 Bright(vec3 colour, float exponent) {
    if (exponent == 1.0)
        return colour;
    if (exponent == 0.0)
        return vec3(1.0);
    if (exponent < 0.0)
        return vec3(0.0);
    return clamp(pow(max(colour, vec3(0.0)), vec3(exponent)), 0.0, 1.0);
}
vec3 Contrast(vec3 colour, float exponent) {
    if (exponent == 1.0)
        return colour;
    if (exponent == 0.0)
        return step(vec3(0.5), colour);
    if (exponent < 0.0)
        return vec3(0.5);
    vec3 away = 0.5 * pow(2.0 * abs(colour - 0.5), vec3(exponent));
    return clamp(mix(0.5 - away, 0.5 + away, step(vec3(0.5), colour)), 0.0, 1.0);
}
#endif

#if defined(SCREEN) || defined(SPREAD)
float Bright(vec3 colour) { return dot(colour, vec3(0.299, 0.587, 0.114)); }
#endif

#ifdef SPREAD
// What of a place counts that the neighbours share.
vec3 Shared(ivec2 place) {
    vec3 colour = texelFetch(uPicture, clamp(place, ivec2(0), textureSize(uPicture, 0) - 1), 0).rgb;
    return Bright(colour) < uExtra[0].w ? vec3(0.0) : colour;
}
#endif

#ifdef SCREEN
vec4 Changed(ivec2 place) {
    vec4 colour = texelFetch(uPicture, place, 0);
    // Exposure counts before bright tones are cut.
    vec3 c = clamp(uExtra[1].w > 1.0 ? colour.rgb * uExtra[2].rgb : colour.rgb, 0.0, 1.0);
    if (uExtra[0].y > 0.0)
        c = floor(c * uExtra[0].y + 0.5) / uExtra[0].y;
    // The background stays as it is.
    vec3 paper = uExtra[3].w > 1.0 ? texelFetch(uAdded, place, 0).rgb : uExtra[5].rgb;
    if (uExtra[0].z > 0.0 && (uExtra[3].w == 0.0 || distance(colour.rgb, paper) > 0.004)) {
        // Eight drawings of a tone, the lightest first; each pixel shows the two next to its own. Without drawings the
        // darker tones get the wider lines.
        vec2 turned = mat2(cos(uExtra[3].x), sin(uExtra[3].x), -sin(uExtra[3].x), cos(uExtra[3].x)) * vec2(place);
        float tone = 7.0 * (1.0 - Bright(c)), ink = 0.0;
        if (uExtra[0].z > 1.0)
            ink = smoothstep(0.0, 0.15, tone / 7.0 - abs(2.0 * fract((turned.x + turned.y) / 8.0) - 1.0));
        else for (int i = 0; i < 8; ++i) {
            vec2 size = vec2(textureSize(uTones[i], 0));
            vec2 at = fract(turned * uExtra[3].yz / vec2(textureSize(uPicture, 0).x));
            ink += max(1.0 - abs(tone - float(i)), 0.0) * (1.0 - texelFetch(uTones[i], ivec2(at * size), 0).r);
        }
        c = mix(c, uExtra[4].rgb, ink);
    }
    if (uExtra[0].w > 0.0)
        c = pow(clamp((c - 0.5) * (1.0 + uExtra[1].x) + 0.5 + uExtra[1].z, 0.0, 1.0), vec3(uExtra[1].y));
    if (uExtra[1].w == 1.0)
        c *= uExtra[2].rgb;
    return vec4(c, colour.a);
}
#endif

#if defined(OCCLUSION) || defined(EDGE_LINES) || defined(FOCUS)
float DepthOf(ivec2 place) { return texelFetch(uAdded, place, 0).r; }

// From the eye, for uExtra[0] as PicturePainter::DepthValues gives it. In parallel views from the front.
float Distance(float depth) {
    return uExtra[0].z != 0.0 ? (depth - uExtra[0].y) / uExtra[0].x : uExtra[0].y / min(depth - uExtra[0].x, -1e-9);
}

// How far a place lies behind the middle between its neighbours on both sides, in pixels at its distance: 0 on a plane,
// however it leans, for its depths are even on the screen. Then how far that middle lies behind the nearer one.
vec2 Bend(ivec2 place, ivec2 way) {
    ivec2 last = textureSize(uAdded, 0) - 1, from = place - way, to = place + way;
    if (from != clamp(from, ivec2(0), last) || to != clamp(to, ivec2(0), last))
        return vec2(0.0);
    float own = DepthOf(place), before = DepthOf(from), after = DepthOf(to), bent = own - 0.5 * (before + after);
    bent = sign(bent) * max(abs(bent) - 3e-7, 0.0); // as exact as depths are
    return vec2(bent, 0.5 * (after - before)) * ((uExtra[0].z != 0.0 ? 1.0 / uExtra[0].x : Distance(own) / -uExtra[0].y) / uExtra[0].w);
}
#endif

void main() {
#ifdef PEN
    float beyond = max(vPen.y, vPen.z);
    if (beyond > 0.0 && vPen.x * vPen.x + beyond * beyond > 1.0)
        discard;
#endif
#if BORDERS > 0
    for (int i = 0; i < BORDERS; ++i)
        if (!IsKept(i))
            discard;
#endif
#ifdef MASKED
    if (!IsKept())
        discard;
#endif
#ifdef HALF_HIDDEN
#ifdef PEN
    if (!IsHalfHidden(vAside * vPen.x))
        discard;
#else
    if (!IsHalfHidden(vec2(0.0)))
        discard;
#endif
#endif
#ifdef IN_PLANE
    precise float depth = vPlane.x * gl_FragCoord.x + vPlane.y * gl_FragCoord.y + vPlane.z;
#ifdef PEN
    // Seen from above a line on a slope may lie on level ground, too: nothing of its width lies deeper than its middle.
    if (vPlane.w > 1.0 && vPlane.w < 2.0) {
        float ahead = vPen.z > 0.0 ? vPen.z : -max(vPen.y, 0.0);
        depth -= max(dot(vPlane.xy, vAside * vPen.x + vec2(-vAside.y, vAside.x) * ahead), 0.0) + (vPlane.w - 1.0);
    }
#endif
    depth -= uDepth.y * gl_FragCoord.w;
    gl_FragDepth = vPlane.w > 0.0 ? clamp(depth, 0.0, 1.0) : gl_FragCoord.z;
    if (vPlane.w == 2.0) // edges of what stands on the plane
        gl_FragDepth = min(gl_FragDepth, gl_FragCoord.z);
#endif
    vec4 colour = vColour;
#if defined(SOLID)
    outColour = Textured(colour);
#elif defined(MATERIAL)
    colour = Textured(colour);
    vec3 normal = Normal(), gloss = vec3(1.0);
#ifdef RELIEF_MAP
    normal = Relieved(normal);
#endif
#ifdef SPECULAR_MAP
#if SPECULAR_PATTERN
    vec4 shine = Pattern(1, vSpecularPair);
#else
    vec4 shine = texture(uSpecularMap, vSpecularPair.xy);
#endif
    gloss = mix(vec3(1.0), shine.rgb, shine.a);
#endif
#ifdef OPACITY_MAP
    colour.a *= Cover();
    if (colour.a < 0.004)
        discard;
#endif
    vec3 seen = -Sight();
    // What shines by itself throws less light back.
    vec3 glow = vAround.a * colour.rgb;
    colour.rgb *= 1.0 - clamp(vAround.a, 0.0, 1.0);
    vec3 result = vOwn.rgb + glow + vAround.rgb * colour.rgb;
    // Software OpenGL reads what is known beforehand once, and what a loop asks for once for each pixel.
#ifdef SHADOWED
    for (int i = 0; i < SHADOWED_LIGHTS; ++i)
        result += Thrown(i, true, normal, seen, colour.rgb, gloss);
#endif
    for (int i = SHADOWED_LIGHTS; i < LIGHTS; ++i)
        result += Thrown(i, false, normal, seen, colour.rgb, gloss);
    outColour = vec4(result, colour.a);
#elif defined(SHADOWS_ONLY)
    float dark = 0.0;
#ifdef SHADOWED
    vec3 normal = Normal();
    for (int i = 0; i < SHADOWED_LIGHTS; ++i) {
        float left = Reach(i, normal);
        dark += left > 0.03 ? 0.0 : 1.0 - left;
    }
#endif
    dark = min(dark, 1.0);
    if (dark < 0.01)
        discard;
    outColour = vec4(ambient.rgb * colour.rgb, dark * colour.a);
#elif defined(GRADIENT)
    float t = vPair.x;
    if (uExtra[3].x == 1.0)
        t = 1.0 - abs(2.0 * vPair.x - 1.0);
    else if (uExtra[3].x == 2.0)
        t = 1.0 - 2.0 * distance(vPair, vec2(0.5));
    else if (uExtra[3].x == 3.0)
        t = 1.0 - distance(vPair, vec2(0.5, 0.0));
    else if (uExtra[3].x == 4.0)
        t = 1.0 - distance(vPair, vec2(0.5, -0.5)) / 1.6;
    t = clamp(t, 0.0, 1.0);
    outColour = mix(uExtra[0], uExtra[1], uExtra[3].y != 0.0 ? 1.0 - t : t);
#elif defined(GOOCH)
    vec3 normal = Normal();
    vec3 towards = -normalize(uExtra[0].xyz);
    float warm = 0.5 + 0.5 * dot(normal, towards);
    vec3 tone = mix(vec3(0.0, 0.0, 0.4) + uExtra[1].x * colour.rgb, vec3(0.4, 0.4, 0.0) + uExtra[1].y * colour.rgb, warm);
    float shine = pow(max(dot(normal, normalize(towards - Sight())), 0.0), max(uExtra[0].w, 1.0));
    outColour = vec4(mix(tone, uExtra[2].rgb, shine), colour.a);
#elif defined(ZEBRA)
    vec3 normal = Normal();
    // 0: rings about the line of sight; 2: what a striped room would mirror; else straight across.
    vec3 seen = uExtra[2].z == 2.0 ? reflect(Sight(), normal) : normal;
    float place = uExtra[2].z == 0.0 ? length(normal.xy) : dot(seen.xy, vec2(cos(uExtra[2].x), sin(uExtra[2].x)));
    // What faces the eye lies within a stripe, however it is rounded.
    outColour = fract(place * max(uExtra[2].y, 1.0) + 1e-3) < 0.5 ? uExtra[0] : uExtra[1];
#elif defined(DEPTH_MAP)
    outColour = Away(uExtra[0].xy, uExtra[0].zw, uExtra[1].x);
#ifdef OPACITY_MAP
    if (Cover() < 0.5)
        discard;
#endif
#elif defined(IMAGE)
    vec2 pixel = vPair * uExtra[1].xy * uExtra[0].w;
#ifdef IN_PLANE
    vec2 across = dFdx(pixel), down = dFdy(pixel);
#endif
    vec2 tile = max(floor(min(pixel, uExtra[1].xy * uExtra[0].w - 0.5) / uExtra[1].z), 0.0);
    vec2 whole = floor(uExtra[1].xy * uExtra[0].w + 0.5);
    vec2 last = ceil(whole / uExtra[1].z) - 1.0;
    // Tiles come row by row, their layers three in a number.
    vec2 away = tile - uExtra[3].xy;
    int number = int(clamp(dot(away, vec2(1.0, uExtra[3].w)), 0.0, 107.0));
    int layer = int(uExtra[4 + number / 12][number / 3 % 4]) >> 8 * (number % 3) & 255;
    if (layer == 0 || away.x < 0.0 || away.x >= uExtra[3].w || away.y < 0.0)
        discard;
    vec2 inside = pixel - uExtra[1].z * tile + step(vec2(0.5), tile);
    // With its borders; a texture of half the size covers the same.
    vec2 size = min(vec2(uExtra[1].z), whole - uExtra[1].z * tile) + step(vec2(0.5), tile) + step(vec2(0.5), last - tile);
    vec2 pixels = floor(size * abs(uExtra[3].z) + 0.5);
    vec2 sheet = vec2(textureSize(uTiles, 0).xy);
    vec2 place = clamp(inside / size * pixels, vec2(0.5), max(pixels - 0.5, 0.5));
    vec4 texel = layer == 255 ? vec4(0.0) : textureLod(uTiles, vec3(place / sheet, layer - 1), 0.0);
#ifdef IN_PLANE
    // Seen aslant, a pixel covers many of the picture's: some of those in its tile stand for all.
    vec2 many = clamp(ceil(vec2(length(across), length(down))), 1.0, 12.0);
    float count = 1.0;
    for (float i = 0.5; i < many.x; ++i)
        for (float j = 0.5; j < many.y; ++j) {
            vec2 beside = inside + across * (i / many.x - 0.5) + down * (j / many.y - 0.5);
            if (layer == 255 || clamp(beside, vec2(0.0), size) != beside)
                continue;
            place = clamp(beside / size * pixels, vec2(0.5), max(pixels - 0.5, 0.5));
            texel += textureLod(uTiles, vec3(place / sheet, layer - 1), 0.0);
            ++count;
        }
    texel /= count;
#endif
    if (uExtra[3].z < 0.0)
        texel = vec4(texel.rrr, 1.0);
    vec3 result = uExtra[1].w != 0.0 ? mix(colour.rgb, texel.rgb, texel.a) : colour.rgb * texel.rgb;
#ifdef TEXEL_BLEND
    result = Contrast(Bright(result, uExtra[0].x), uExtra[0].y);
    vec3 behind = uExtra[2].r < 0.0 ? texelFetch(uAdded, ivec2(gl_FragCoord.xy), 0).rgb : uExtra[2].rgb;
    result = mix(result, behind, clamp(uExtra[0].z, 0.0, 1.0));
#endif
#ifdef TEXEL_ALPHA
    colour.a *= texel.a;
    if (colour.a == 0.0)
        discard;
#endif
    outColour = vec4(result, colour.a);
#ifdef GIVES_DISTANCE
    outColour = Away(uExtra[0].xy, uExtra[2].xy, uExtra[2].z);
    if (texel.a < 0.5)
        discard;
#endif
#elif defined(MOMENTS)
    outColour = Moments(textureLod(uPicture, vPair, 0.0).r, uExtra[0].x != 0.0, uExtra[0].yz);
#elif defined(BLUR)
    ivec2 place = ivec2(gl_FragCoord.xy), last = textureSize(uPicture, 0) - 1;
    int reach = int(uExtra[0].z);
    vec4 sum = vec4(0.0);
    for (int i = -reach; i <= reach; ++i)
        sum += float(reach + 1 - abs(i)) * texelFetch(uPicture, clamp(place + i * ivec2(uExtra[0].xy), ivec2(0), last), 0);
    outColour = sum / float((reach + 1) * (reach + 1));
#elif defined(COPY)
    outColour = texture(uPicture, vPair);
#elif defined(STYLE)
    if (round(textureLod(uNumbers, vPair, 0.0).r * 255.0) != uExtra[0].x)
        discard;
    outColour = texture(uPicture, vPair);
#elif defined(SCREEN)
    outColour = Changed(ivec2(gl_FragCoord.xy));
#elif defined(SPREAD)
    // The pixel and its neighbours on both sides, each with its weight, over another picture.
    ivec2 place = ivec2(gl_FragCoord.xy), way = ivec2(uExtra[0].yz);
    vec3 sum = uExtra[1].x * Shared(place);
    for (int i = 1; i < 36; ++i) {
        float weight = uExtra[1 + i / 4][i % 4];
        if (weight > 0.0)
            sum += weight * (Shared(place + i * way) + Shared(place - i * way));
    }
    vec4 added = uExtra[0].x != 0.0 ? texelFetch(uAdded, place, 0) : vec4(0.0);
    outColour = vec4(min(sum + added.rgb, 1.0), max(added.a, texelFetch(uPicture, place, 0).a));
#elif defined(HALO)
    // A drawing in plain colours with a halo around it, to be laid over a picture.
    ivec2 place = ivec2(gl_FragCoord.xy), last = textureSize(uPicture, 0) - 1;
    vec4 own = texelFetch(uPicture, place, 0);
    float near = 0.0;
    int reach = own.a > 0.0 ? -1 : int(ceil(uExtra[0].x));
    for (int y = -reach; y <= reach; ++y)
        for (int x = -reach; x <= reach; ++x)
            if (texelFetch(uPicture, clamp(place + ivec2(x, y), ivec2(0), last), 0).a > 0.0)
                near = max(near, 1.0 - max(length(vec2(x, y)) - 1.0, 0.0) / uExtra[0].x);
    outColour = own.a > 0.0 ? own : vec4(uExtra[1].rgb, uExtra[1].a * near);
#elif defined(BACKDROP)
    outColour = uExtra[0].x != 0.0 ? texelFetch(uPicture, ivec2(gl_FragCoord.xy), 0) : uExtra[1];
#elif defined(MIRROR)
    // The mirrored scene stands on its head. Values: colour and strength of colours, strength and blur by the kinds in
    // uExtra[2]: full, even, by angle, by distance.
    vec2 size = vec2(textureSize(uPicture, 0)), at = vec2(gl_FragCoord.x, size.y - gl_FragCoord.y);
    float steep = abs(dot(Normal(), Sight()));
    float away = texelFetch(uAdded, ivec2(at), 0).r - length(vEye);
    away = clamp((away - uExtra[2].z) / max(uExtra[2].w - uExtra[2].z, 1e-9), 0.0, 1.0);
    vec4 parts = vec4(0.0, 0.0, 1.0 - steep, away);
    float blur = mix(uExtra[1].z, uExtra[1].w, parts[int(uExtra[2].y)]);
    vec4 sum = texelFetch(uPicture, ivec2(at), 0);
    for (int i = 0; i < 8; ++i) {
        float turn = 0.785398 * float(i);
        sum += texture(uPicture, (at + blur * vec2(cos(turn), sin(turn))) / size);
    }
    vec3 seen = sum.rgb / max(sum.a, 1e-6);
    seen = mix(vec3(dot(seen, vec3(0.299, 0.587, 0.114))), seen, uExtra[0].w) * uExtra[0].rgb;
    float strength = uExtra[2].x == 0.0 ? 1.0 : uExtra[2].x == 1.0 ? uExtra[1].y : uExtra[2].x == 2.0
        ? mix(uExtra[1].x, uExtra[1].y, parts.z) : mix(uExtra[1].y, uExtra[1].x, away);
    outColour = vec4(seen, sum.a / 9.0 * strength);
#elif defined(OCCLUSION)
    ivec2 place = ivec2(gl_FragCoord.xy);
    float dark = 0.0;
    for (int ring = 1; ring <= 4; ++ring)
        for (int i = 0; i < 4; ++i) {
            float turn = 0.785398 * float(i) + 0.19635 * float(ring), reach = 3.0 * float(ring);
            vec2 bend = Bend(place, ivec2(round(reach * vec2(cos(turn), sin(turn))))) / reach;
            // By the angle between the slopes on both sides: a shallow fold stays one, however aslant it is seen.
            float fold = atan(2.0 * bend.x, 1.0 + bend.y * bend.y - bend.x * bend.x) / 1.570796;
            dark += clamp(fold, 0.0, 1.0) * (1.0 - smoothstep(1.0, 2.0, bend.x)); // far behind isn't beside
        }
    vec4 lit = texelFetch(uPicture, place, 0);
    outColour = vec4(lit.rgb * (1.0 - 0.6 * min(dark / 8.0, 1.0)), lit.a);
#elif defined(EDGE_LINES)
    // uExtra[1]: the lines' colour; then how wide they are, and whether only what is behind has them.
    ivec2 place = ivec2(gl_FragCoord.xy);
    float line = 0.0;
    for (int reach = 1; reach <= int(uExtra[2].x); ++reach)
        for (int i = 0; i < 4; ++i) {
            ivec2 way = ivec2(i == 2 ? 0 : 1, i == 0 ? 0 : i == 3 ? -1 : 1) * reach;
            float hollow = Bend(place, way).x / float(reach);
            line = max(line, uExtra[2].y != 0.0 ? smoothstep(3.0, 5.0, hollow) : smoothstep(0.3, 0.6, abs(hollow)));
        }
    vec4 own = texelFetch(uPicture, place, 0);
    outColour = uExtra[2].y != 0.0 ? mix(own, uExtra[1], line) : vec4(uExtra[1].rgb, line);
#elif defined(SKETCH)
    vec2 at = gl_FragCoord.xy;
    vec2 moved = 1.2 * vec2(sin(0.11 * at.y + 0.02 * at.x) + sin(0.037 * at.y), sin(0.13 * at.x + 0.02 * at.y) + sin(0.041 * at.x));
    ivec2 last = textureSize(uAdded, 0) - 1;
    vec4 ink = texelFetch(uAdded, clamp(ivec2(at + moved), ivec2(0), last), 0), fill = texelFetch(uPicture, ivec2(at), 0);
    outColour = vec4(mix(fill.rgb, ink.rgb, ink.a), max(fill.a, ink.a));
#elif defined(SMOOTH_EDGES)
    // Blends along the edge that the brightness around a pixel shows.
    vec2 pixel = 1.0 / vec2(textureSize(uPicture, 0)), at = gl_FragCoord.xy * pixel;
    const vec3 weights = vec3(0.299, 0.587, 0.114);
    vec4 own = texture(uPicture, at);
    float middle = dot(own.rgb, weights);
    float upLeft = dot(texture(uPicture, at + vec2(-1.0, -1.0) * pixel).rgb, weights);
    float upRight = dot(texture(uPicture, at + vec2(1.0, -1.0) * pixel).rgb, weights);
    float downLeft = dot(texture(uPicture, at + vec2(-1.0, 1.0) * pixel).rgb, weights);
    float downRight = dot(texture(uPicture, at + pixel).rgb, weights);
    float least = min(middle, min(min(upLeft, upRight), min(downLeft, downRight)));
    float most = max(middle, max(max(upLeft, upRight), max(downLeft, downRight)));
    vec2 along = vec2(downLeft + downRight - upLeft - upRight, upLeft + downLeft - upRight - downRight);
    float even = max((upLeft + upRight + downLeft + downRight) / 32.0, 1.0 / 128.0);
    along = clamp(along / (min(abs(along.x), abs(along.y)) + even), -8.0, 8.0) * pixel;
    vec4 near = 0.5 * (texture(uPicture, at - along / 6.0) + texture(uPicture, at + along / 6.0));
    vec4 far = 0.5 * near + 0.25 * (texture(uPicture, at - 0.5 * along) + texture(uPicture, at + 0.5 * along));
    float bright = dot(far.rgb, weights);
    outColour = most - least < max(0.03, 0.125 * most) ? own : bright < least || bright > most ? near : far;
#elif defined(FOCUS)
    // What lies in the middle of the picture is sharp.
    ivec2 place = ivec2(gl_FragCoord.xy), size = textureSize(uAdded, 0);
    float sharp = 1.0;
    for (int y = -1; y <= 1; ++y)
        for (int x = -1; x <= 1; ++x)
            sharp = min(sharp, DepthOf(size / 2 + size / 16 * ivec2(x, y)));
    float own = Distance(DepthOf(place)), wanted = Distance(sharp);
    float away = uExtra[0].z != 0.0 ? abs(own - wanted) / (uExtra[0].w * float(size.y)) : abs(1.0 - wanted / own);
    outColour = mix(texelFetch(uPicture, place, 0), texelFetch(uBlurred, place, 0), clamp(4.0 * away, 0.0, 1.0));
#else
    outColour = vec4(1.0);
#endif
}
