// Makes lines as wide as their pen, each with the neighbours that it meets: two triangles for most. Round ends are cut
// out pixel by pixel.
layout(lines_adjacency) in;
layout(triangle_strip, max_vertices = BESIDE ? 14 : 10) out;
layout(location = AT_PLACEMENT) uniform mat4 uPlacement;
layout(location = AT_DEPTH) uniform vec4 uDepth; // the third: how far outlines come nearer, 0 for others
layout(location = AT_WINDOW) uniform vec4 uWindow; // the viewport's size, and the pen's sides
#if PLANES > 0
in gl_PerVertex { // as the vertices have it
    vec4 gl_Position;
    float gl_PointSize;
    float gl_ClipDistance[PLANES];
} gl_in[];
out gl_PerVertex {
    vec4 gl_Position;
    float gl_ClipDistance[PLANES];
};
#endif
#ifdef PENS
layout(location = AT_WIDTHS) uniform vec4 uWidths[MOST_WIDTHS];
in float lPen[];
#endif
#if BORDERS > 0
layout(location = AT_BORDERS) uniform vec4 uBorders[5 * BORDERS];
in vec2 lBorder[][BORDERS];
sample noperspective out vec3 vBorder[BORDERS];
#endif
#ifdef MASKED
flat out float vIsThin;
#endif
in vec4 lColour[];
COLOUR_WAY out vec4 vColour;
#ifdef IN_PLANE
in vec4 lPlane[];
flat out vec4 vPlane;
flat out vec2 vAside; // pixels from the line's middle to its left side, y down
#endif
#ifdef USES_PAIR
in vec3 lPlace[];
out vec3 vPlace;
#endif
#ifdef NEEDS_VIEW
in vec3 lEye[], lNormal[];
in vec4 lSide[];
out vec3 vEye, vNormal;
flat out vec4 vSide;
#endif
sample noperspective out vec3 vPen;

bool isThin = false;  // it ends at boundaries
vec2 sides;           // of the pen: so far to the left of the line
vec2 along, left;     // the line, as it is seen
float size;           // its length in pixels
float slope;          // how its depth changes from pixel to pixel
bvec2 areRound;       // its ends
vec2 ends = vec2(-1); // how far a corner lies beyond those, in pixels; less than nothing where there is nothing to cut
vec4 places[3];       // of the line's ends, 1 and 2
float cuts[3];        // the part of the line that is left out there

#if BORDERS > 0
// Where both ends lie in the planes of boundaries, and how that changes beside them: see Graphics::PenBand. All by w.
mat3 inPlanes[BORDERS][3];
void FindPlanes() {
    for (int i = 0; i < BORDERS; ++i)
        for (int end = 1; end <= 2; ++end) {
            vec2 seen = places[end].xy / places[end].w;
            vec3 depth = uBorders[5 * i + 4].xyz;
            vec3 right = uBorders[5 * i + 2].xyz - depth * seen.x, up = uBorders[5 * i + 3].xyz - depth * seen.y;
            vec3 sight = cross(right, up);
            float size = length(sight), share = min(abs(sight.z) / (size * 0.1), 1.0);
            vec3 normal = vec3(0.0, 0.0, share) + sight * ((1.0 - share) * (sight.z < 0.0 ? -1.0 : 1.0) / size);
            mat2x3 ways = mat2x3(cross(up, normal), cross(normal, right)) / dot(normal, sight);
            vec3 middle = vec3(mix(lBorder[end][i], lBorder[3 - end][i], cuts[end]), 1.0) / places[end].w;
            vec2 nearer = depth * ways;
            inPlanes[i][end] =
                mat3(vec3(ways[0].xy, 0.0) - middle * nearer.x, vec3(ways[1].xy, 0.0) - middle * nearer.y, middle);
        }
}
#endif

// How much deeper an outline lies at a corner than at that end of its line: as far as the line would, but it covers its
// body, and edges that it runs along, whose depths are off by a third of a pixel. Beside the body it hardly comes
// nearer, or it would show through what slants before it.
float OutlineDepth(float ahead, float side) {
    float most = uDepth.z / gl_Position.w;
    float nearer = abs(slope) * 0.35 + most * (sides.x - side) / (sides.x - sides.y);
    return clamp(slope * ahead, -3.0 * most, 3.0 * most) - min(nearer, most);
}

// One corner of the band, so many pixels away from an end of the line.
void Corner(int end, vec2 away, float side) {
    int other = 3 - end;
    float cut = cuts[end];
    gl_Position = places[end];
    gl_Position.xy += away * 2.0 / uWindow.xy * gl_Position.w;
    if (uDepth.z > 0.0)
        gl_Position.z += OutlineDepth(dot(away, along), side) * gl_Position.w;
#if PLANES > 0
    for (int i = 0; i < PLANES; ++i)
        gl_ClipDistance[i] = mix(gl_in[end].gl_ClipDistance[i], gl_in[other].gl_ClipDistance[i], cut);
#endif
#if defined(COLOUR) || defined(OVERRIDE)
    vColour = mix(lColour[end], lColour[other], cut);
#else
    vColour = lColour[end];
#endif
#ifdef IN_PLANE
    vPlane = lPlane[end];
    vAside = vec2(left.x, -left.y) * sides.x;
#endif
#ifdef USES_PAIR
    vPlace = mix(lPlace[end], lPlace[other], cut) +
             (uPlacement * vec4(0.0, side == sides.x ? 0.0 : 1.0, 0.0, 0.0)).xyz;
#endif
#ifdef NEEDS_VIEW
    vEye = mix(lEye[end], lEye[other], cut);
    vNormal = lNormal[end];
    vSide = lSide[end];
#endif
#if BORDERS > 0
    vec3 offset = vec3(away * 2.0 / uWindow.xy, 1.0);
    for (int i = 0; i < BORDERS; ++i)
        vBorder[i] = isThin ? vec3(0.0, 0.0, -1e30) : inPlanes[i][end] * offset;
#endif
#ifdef MASKED
    vIsThin = isThin ? 1.0 : 0.0;
#endif
    vPen = vec3(side, ends) / sides.x;
    EmitVertex();
}
// The corners on both sides, so far ahead of the line's end.
void Pair(int end, vec2 aside, float ahead, vec2 sides) {
    float place = ahead + (end == 1 ? 0.0 : size);
    ends = mix(vec2(-1.0), vec2(-place, place - size), areRound);
    Corner(end, along * ahead + aside * sides.x, sides.x);
    Corner(end, along * ahead + aside * sides.y, sides.y);
}
vec2 Left(vec2 way) { return vec2(-way.y, way.x); }
vec2 Way(int from, int to) {
    vec4 a = gl_in[from].gl_Position, b = gl_in[to].gl_Position;
    return (b.xy * a.w - a.xy * b.w) * uWindow.xy;
}
// Where lines hardly turn they share their corners, which lie that way; nothing where the tip would be seen.
vec2 Meeting(vec2 other) {
    float turn = dot(along, other), tip = inversesqrt(max((1.0 + turn) * 0.5, 1e-6)) - 1.0;
    return sides.x * tip > 0.25 ? vec2(0.0) : (left + Left(other)) / (1.0 + turn);
}
// Cuts the line well outside the view if an end lies behind the eye, or nearly: reckoned from there its band would spread
// over the view. False if nothing of it is seen.
bool CutBehind() {
    vec4 a = gl_in[1].gl_Position, b = gl_in[2].gl_Position;
    bool isFirst = a.w < b.w;
    vec4 from = isFirst ? b : a, to = isFirst ? a : b;
    float left = 1.0;
    if (to.w <= from.w * 1e-3) {
        vec4 inside = 4.0 * from.w + vec4(from.xy, -from.xy), outside = 4.0 * to.w + vec4(to.xy, -to.xy);
        vec4 parts = mix(vec4(1.0), inside / (inside - outside), lessThan(outside, vec4(0.0)));
        left = min(min(parts.x, parts.y), min(parts.z, parts.w));
    }
    vec4 end = mix(from, to, left);
    places[1] = isFirst ? end : a;
    places[2] = isFirst ? b : end;
    cuts[1] = isFirst ? 1.0 - left : 0.0;
    cuts[2] = isFirst ? 0.0 : 1.0 - left;
    return left > 0.0 && end.w > 0.0;
}
// Of an end that is flat, round, a diamond or square.
float Reach(int kind) { return kind == 1 || kind == 3 ? sides.x : 0.0; }

#ifdef PENS
// What OpenGL draws of a line without a pen: one pixel in each column or row, and those at the ends whose diamonds it
// leaves.
void Thin(vec2 way) {
    isThin = true;
    int major = abs(way.x) < abs(way.y) ? 1 : 0;
    vec2 aside = vec2(0.0);
    aside[1 - major] = 0.5;
    sides = vec2(0.5, -0.5);
    for (int end = 1; end <= 2; ++end) {
        vec4 place = places[end];
        vec2 away = fract((place.xy / place.w * 0.5 + 0.5) * uWindow.xy) - 0.5;
        float ahead = away[major] * sign(way[major]);
        vec2 moved = abs(away.x) + abs(away.y) < 0.5 && ahead > 0.0 ? way * -(ahead + 0.01) / abs(way[major]) : vec2(0.0);
        Corner(end, moved + aside, 0.5);
        Corner(end, moved - aside, -0.5);
    }
}
#endif

void main() {
    if (!CutBehind())
        return;
    sides = uWindow.zw;
    vec2 way = Way(1, 2), before = Way(0, 1), after = Way(2, 3);
#ifdef PENS
    int pen = int(lPen[1]);
    float width = uWidths[pen / 4][pen % 4];
    if (width <= 1.0) {
        Thin(way);
        return;
    }
    sides = vec2(0.5 * width, BESIDE ? sides.y : -0.5 * width);
#endif
    along = way == vec2(0.0) ? vec2(1.0, 0.0) : normalize(way);
    left = Left(along);
    bool isFree = before == vec2(0.0) || cuts[1] > 0.0, isLast = after == vec2(0.0) || cuts[2] > 0.0;
    vec2 from = isFree ? vec2(0.0) : Meeting(normalize(before)), to = isLast ? vec2(0.0) : Meeting(normalize(after));
    // The end of one line fills the gap to the next: a sharp miter would be endless and is round.
    bool isJoined = !isLast && to == vec2(0.0);
    float turn = isJoined ? dot(along, normalize(after)) : 1.0;
    bool isRound = JOIN == 2 || (JOIN == 3 && turn < -1e-4);
    int start = isFree ? CAP : 0, end = isLast ? CAP : !isJoined ? 0 : isRound ? 1 : JOIN == 4 ? 2 : 0;
    float ahead = Reach(end), behind = Reach(start);
    size = length(way) * 0.5 * (1.0 - cuts[1] - cuts[2]) / (places[1].w * places[2].w);
    slope = (places[2].z / places[2].w - places[1].z / places[1].w) / max(size, 0.35);
    areRound = equal(ivec2(start, end), ivec2(1));
#if BORDERS > 0
    FindPlanes();
#endif

    // Software OpenGL goes through all that isn't left out by the pen's kind, for each line.
    if (CAP == 2 && start == 2)
        Pair(1, left, -sides.x, vec2(0.0));
    // Beside an end another line may go on: the pen keeps a pixel away from it.
    vec2 away = vec2(sides.x, max(sides.y, 1.0));
    if (BESIDE && behind > 0.0) {
        Pair(1, left, -behind, away);
        Pair(1, left, 0.0, away);
        behind = 0.0;
    }
    Pair(1, from == vec2(0.0) ? left : from, -behind, sides);
    // Beyond an end that comes nearer an outline stays as deep as that.
    if (uDepth.z > 0.0 && -slope * ahead * places[2].w > 0.5 * uDepth.z) {
        Pair(2, left, 0.0, sides);
        slope = 0.0;
    }
    Pair(2, to == vec2(0.0) ? left : to, BESIDE ? 0.0 : ahead, sides);
    if (BESIDE && ahead > 0.0) {
        Pair(2, left, 0.0, away);
        Pair(2, left, ahead, away);
    }
    if ((CAP == 2 || JOIN == 4) && end == 2)
        Pair(2, left, sides.x, vec2(0.0));
    if (JOIN == 0 || JOIN == 2 || !isJoined || end != 0)
        return;
    vec2 next = Left(normalize(after));
    float side = dot(next, along) < 0.0 ? sides.y : sides.x;
    ends = vec2(-1.0);
    EndPrimitive();
    Corner(2, left * side, side);
    Corner(2, vec2(0.0), 0.0);
    Corner(2, (left + next) * (side / (JOIN == 3 ? 1.0 + turn : 2.0)), side);
    Corner(2, next * side, side);
}
