/*
 * Draws a picture of a Scene by following light paths backwards from the eye, a little more with
 * each call. Tracer::Step hands out rows to threads, and for each pixel Paths makes a ray, finds
 * the faces it meets, gathers the light they send back and passes on through what is clear.
 * Results are added up per pixel, and Picture divides them by their counts, so the noise falls as
 * steps go on. Everything that threads share during a step is read only, except for the pixel
 * sums, of which each pixel belongs to one thread at a time.
 */
#include "raytracer/Tracer.h"

#include <embree3/rtcore.h>
#include <tbb/blocked_range.h>
#include <tbb/parallel_for.h>
#include <tbb/task_arena.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <bit>
#include <limits>
#include <numbers>
#include <optional>
#include <tuple>

#include "raytracer/Attributes.h"
#include "render/effects/Lights.h"

namespace VYR::Lumex {

namespace {

constexpr float kFar = std::numeric_limits<float>::infinity();
constexpr float kPi = std::numbers::pi_v<float>;

float3 Times(const float3& a, const float3& b) { return {a.x * b.x, a.y * b.y, a.z * b.z}; }
float Greatest(const float3& a) { return std::max({a.x, a.y, a.z}); }
float3 Mix(const float3& a, const float3& b, float t) { return a * (1 - t) + b * t; }
// High must lie above low, or this divides by 0; Lamps keeps the two cone limits at least 1e-4
// apart for that.
float Smoothstep(float low, float high, float value) {
    const float t = std::clamp((value - low) / (high - low), 0.0f, 1.0f);
    return t * t * (3 - 2 * t);
}

/// Numbers that look random, the same in each run.
class Dice {
public:
    // The pixel fills the upper half of the seed and the sample the lower one, so no two pairs
    // start alike. Pixel 0 with sample 0 starts at state 0, whose first number is 0; skipping two
    // numbers gets past that.
    Dice(std::uint32_t pixel, std::uint32_t sample)
        : m_state((std::uint64_t(pixel) << 32 | sample) * 0x9E3779B97F4A7C15) {
        Next();
        Next();
    }
    float Next() {
        const std::uint64_t old = m_state;
        m_state = old * 6364136223846793005ull + 1442695040888963407ull;
        const auto mixed = std::uint32_t((old >> 18 ^ old) >> 27);
        // 24 bits fit a float exactly, so the result runs from 0 up to but never including 1.
        // Scattered relies on this when it takes the root of 1 minus such a number.
        return float(std::rotr(mixed, int(old >> 59)) >> 8) * 0x1p-24f;
    }

private:
    std::uint64_t m_state;
};

/// A light as the tracer uses it, around the scene's base.
struct Lamp {
    float3 position, direction, color, specular, attenuation;
    float nearest, range, coneInner, coneOuter, size;
    bool distant, shadows;
    const Devices::IESLightingMode* web; ///< null: as far as the cone reaches, alike
};

// Reduces the lights of a scheme to what Lit needs; without a scheme there are no lamps. Positions
// are taken relative to the scene's base before they become floats.
std::vector<Lamp> Lamps(const Devices::GraphicScheme* scheme, const double3& base) {
    std::vector<Lamp> lamps;
    for (int i = 0; scheme && i < scheme->Count(); ++i) {
        Devices::LightInstance& instance = *scheme->Light(i);
        Devices::BasicLightProperties& light = instance.LightProperties();
        int kind = light.Kind();
        // Cosines that stand for no cone: even straight behind the lamp, -1 lies above both, so
        // Smoothstep answers 1 everywhere.
        float2 cone(-2, -3);
        if (kind == Devices::kPhotometricLight) {
            const int mode = instance.LightingMode() ? instance.LightingMode()->Kind() : -1;
            if (mode == 2)
                cone = light.SpotlightCone();
            kind = mode < 0 ? Devices::kDistantLight : Devices::kPointLight;
        } else if (kind == Devices::kSpotLight) {
            // The full angles become cosines of half of them, which Lit can compare with a dot
            // product: 60 degrees gives cos 30, about 0.87. The inner cosine is the larger one.
            cone = {std::cos(light.SpotlightCone().x / 2), std::cos(light.SpotlightCone().y / 2)};
        }
        const float factor = instance.mUnitFactor * scheme->mBrightness;
        const Attributes::LightAttributes* own = Attributes::lightAttributes(instance);
        lamps.push_back({float3(light.Position() - base), Objects::Normalize(light.Direction()), light.Color() * factor,
                         light.SpecularColor() * factor, light.Attenuation(), light.Nearest(),
                         light.Range() > 0 ? light.Range() : 1e19f, cone.x, std::min(cone.y, cone.x - 1e-4f),
                         own ? own->value : 0, kind == Devices::kDistantLight, !own || own->value > 0,
                         dynamic_cast<const Devices::IESLightingMode*>(instance.LightingMode())});
    }
    // Lamps that give neither colour nor highlight would only cost shadow rays.
    std::erase_if(lamps, [](const Lamp& lamp) { return Greatest(lamp.color) <= 0 && Greatest(lamp.specular) <= 0; });
    return lamps;
}

/// By this thread, ever.
thread_local std::uint64_t raysTraced = 0;

/// Two directions at right angles to a third.
void Frame(const float3& normal, float3& right, float3& up) {
    // The helper axis changes when the normal is close to z, because the cross product of nearly
    // parallel vectors is too short to normalize. The normal must have length 1, or up won't have
    // it either.
    right = Objects::Normalize(Objects::Cross(std::abs(normal.z) < 0.9f ? float3(0, 0, 1) : float3(1, 0, 0), normal));
    up = Objects::Cross(normal, right);
}

/// Where a ray met a face, and how it looks there.
struct Meeting {
    float3 point, normal, side; ///< shading normal and that of the face, both towards the eye
    float gap = 0;              ///< that rounding may make between places that are one
    float beyond = 0;           ///< from where on a ray has left them all behind
    float3 color, ambient, emissive, specular;
    float opacity = 1, gloss = 0;
    bool lit = true, shadowed = true;
};

// Follows the rays of one step. It holds references to the scene and the shot, so both must
// outlive it. All methods are const and what changes lives on the stack, so any number of threads
// can use one object.
class Paths {
public:
    Paths(const Scene& scene, const Shot& shot)
        : m_scene(scene), m_shot(shot), m_lamps(Lamps(shot.lights, scene.Base())),
          m_toWorld((shot.view * shot.projection).Inverse()) {
        // The light from around comes from the first light of the scheme, even when Lamps has
        // dropped that one as black.
        if (shot.lights && shot.lights->Count() > 0)
            m_ambient = shot.lights->Light(0)->LightProperties().AmbientColor();
        m_perspective = shot.projection.m[2][3] != 0;
    }

    float4 Pixel(int x, int y, std::uint32_t sample) const {
        // Seeded by pixel and sample only, so the picture doesn't depend on which thread draws a
        // row.
        Dice dice(std::uint32_t(y * m_shot.width + x), sample);
        // The first sample stands in the pixel's middle, the others spread evenly around it.
        const auto part = [](double value) { return value - std::floor(value); };
        // For sample 0 both parts are 0.5, the middle. Sample 1 gives about 0.25 across and 0.07
        // down.
        const double jitterX = part(0.5 + sample * 0.7548776662466927);
        const double jitterY = part(0.5 + sample * 0.5698402909980532);
        const double across = (x + jitterX) / m_shot.width, down = (y + jitterY) / m_shot.height;
        const auto at = [&](double depth) {
            // Rows count from the top while clip space points up, hence the turned sign for y.
            // Depth 0 is the near plane, 1 the far one.
            return m_toWorld.Transform(Objects::double4(2 * across - 1, 1 - 2 * down, depth, 1));
        };
        const auto place = [&](const Objects::double4& p) {
            // The base is taken off while the numbers are still doubles; as floats, places far
            // from the origin would already have lost their digits.
            return double3(p.x, p.y, p.z) * (1 / p.w) - m_scene.Base();
        };
        // The far plane may lie at the end of the world.
        const Objects::double4 last = at(1), middle = at(0.5);
        // The direction comes from the middle depth, because the far point has a w of about 0 when
        // the far plane is infinitely far away, and can't be divided by it. The length is then
        // infinite.
        const double3 near = place(at(0)), towards = Objects::Normalize(place(middle) - near);
        const double length =
            std::abs(last.w) < std::abs(middle.w) * 1e-9 ? double(kFar) : Objects::Length(place(last) - near);
        // Written so that a length that isn't a number ends here too.
        if (!(length > 0) || !std::isfinite(towards.x + near.x))
            return m_shot.backgroundColor;
        return Follow(float3(near), float3(towards), float(length), float(across), float(down), dice);
    }

private:
    /// A face that a ray goes through.
    struct Crossing {
        std::uint32_t item, face;
        float distance, u, v;
        float3 side;   ///< square to it, to one of its sides
        float gap = 0; ///< that rounding may make between places that are one
        // Rank decides first, then item and face. As this leaves no ties between different faces,
        // the result doesn't depend on the order in which Embree reports them.
        auto Order(const Scene& scene) const { return std::tuple(scene.Items()[item].rank, item, face); }
        bool IsOnEdge() const { return std::min({u, v, 1 - u - v}) < 1e-5f; }
    };
    /// The first place where a ray meets anything. Faces that touch are in one place, in the order in which they cover
    /// each other: a body on a table, an area on a floor.
    struct Spot : RTCIntersectContext {
        // As the context is the base of this type, the filter can turn the pointer that Embree
        // hands it back into the Spot. A Spot serves one ray only, since end and count carry what
        // was found.
        const Scene& scene;
        const float3 from, way;
        float end;
        std::array<Crossing, 16> faces; ///< the last ones
        std::size_t count = 0;

        Spot(const Scene& scene, const float3& from, const float3& way, float farthest)
            : scene(scene), from(from), way(way), end(farthest) {
            rtcInitIntersectContext(this);
            // Embree calls this for each face that it finds, not only for the nearest. It must not
            // capture anything, or it wouldn't convert to the plain function pointer that the
            // context holds.
            filter = [](const RTCFilterFunctionNArguments* found) {
                auto& ray = *reinterpret_cast<RTCRay*>(found->ray);
                const auto& hit = *reinterpret_cast<const RTCHit*>(found->hit);
                Spot& spot = *static_cast<Spot*>(found->context);
                spot.Add({hit.instID[0], hit.primID, ray.tfar, hit.u, hit.v, {hit.Ng_x, hit.Ng_y, hit.Ng_z}});
                ray.tfar = spot.end; // others may be there, too
            };
        }
        // Takes in a face and tightens the end of the spot. A nearer face pulls the end towards
        // the eye and throws out those now behind it, so in the end only faces remain that lie
        // within rounding of the first one.
        void Add(Crossing face) {
            const TracedItem& item = scene.Items()[face.item];
            face.side = Objects::Normalize(item.turn.TransformVector(face.side));
            // The gap grows with the distance as well: at 100 units it is at least 1e-4, because
            // the ray's own numbers are no finer.
            face.gap = std::max(GapOf(item, face.face, from + way * face.distance), face.distance * 1e-6f);
            // A slanting ray needs a longer way to cross the same gap: at a slope of 0.5 it takes
            // twice the gap. The limit of 0.02 keeps the reach to 50 gaps for rays that graze a
            // face.
            const float slope = std::max(std::abs(Objects::Dot(face.side, way)), 0.02f);
            if (const float reach = face.distance + face.gap / slope; reach < end) {
                end = reach;
                const auto last = std::remove_if(faces.begin(), faces.begin() + std::ptrdiff_t(count),
                                                 [&](const Crossing& other) { return other.distance > end; });
                count = std::size_t(last - faces.begin());
            }
            auto place = faces.begin() + std::ptrdiff_t(count);
            // Keeps the faces sorted from the lowest to the one that covers all others.
            while (place != faces.begin() && face.Order(scene) < place[-1].Order(scene))
                --place;
            if (count < faces.size()) {
                const auto last = faces.begin() + std::ptrdiff_t(count++);
                std::move_backward(place, last, last + 1);
            } else {
                // When 16 are held, the lowest gives way, being the most hidden one. If the new
                // face is lower than all, it is left out itself. If its place is 5, faces 1 to 4
                // move to 0 to 3 and it goes to 4.
                if (place == faces.begin())
                    return;
                std::move(faces.begin() + 1, place--, faces.begin());
            }
            *place = face;
        }
    };

    bool Meet(const float3& from, const float3& way, float nearest, float farthest, Meeting& out) const {
        return Meet(m_scene.Top(), from, way, nearest, farthest, out);
    }
    bool Meet(RTCScene scene, const float3& from, const float3& way, float nearest, float farthest,
              Meeting& out) const {
        // A group of faces that are all cut away or wholly clear counts as nothing, and the search
        // goes on behind it. After kMostLayers such groups the ray has met nothing.
        for (int i = 0; i < kMostLayers; ++i) {
            // A new Spot for each round, since the old end would hide everything behind the group
            // just left.
            Spot spot(m_scene, from, way, farthest);
            RTCRayHit ray{};
            ray.ray = {from.x, from.y, from.z, nearest, way.x, way.y, way.z, 0, farthest, ~0u, 0, 0};
            ray.hit.geomID = ray.hit.instID[0] = RTC_INVALID_GEOMETRY_ID;
            rtcIntersect1(scene, &spot, &ray);
            ++raysTraced;
            if (spot.count == 0)
                return false;
            if (Describe(spot, out))
                return true;
            nearest = Beyond(spot.end);
        }
        return false;
    }

    // The next larger float, so a ray that starts there leaves out the group just passed but skips
    // no more than it must.
    static float Beyond(float distance) { return std::nextafter(distance, kFar); }

    /// What shines through a face is what lies below it.
    bool Describe(const Spot& spot, Meeting& out) const {
        // Goes through the faces from the lowest to the highest and lays each over what is there.
        // The first visible one fills out directly, later ones go to cover.
        bool isEmpty = true;
        Meeting cover;
        for (std::size_t i = 0; i < spot.count; ++i) {
            const Crossing& face = spot.faces[i];
            // Where two triangles of one area meet, rays hit both.
            if (const Crossing* next = i + 1 < spot.count ? &spot.faces[i + 1] : nullptr;
                next && next->item == face.item && next->IsOnEdge() && face.IsOnEdge())
                continue;
            if (!Describe(spot.way, face, isEmpty ? out : cover))
                continue;
            if (isEmpty) {
                isEmpty = false;
            } else if (cover.opacity >= 1) {
                out = cover;
            } else {
                // Two faces of opacity 0.5 make 0.75, and the upper one has a share of 0.5 / 0.75,
                // two thirds, in the colour. Normal, gloss and the other values stay those of the
                // lower face, as only colour and opacity are mixed.
                const float opacity = 1 - (1 - out.opacity) * (1 - cover.opacity);
                out.color = Mix(out.color, cover.color, cover.opacity / opacity);
                out.opacity = opacity;
            }
        }
        // Set last, because taking over a whole cover above would overwrite it.
        out.beyond = Beyond(spot.end);
        return !isEmpty;
    }

    /// Of the face, not of the ray: that may come from far away.
    static float GapOf(const TracedItem& item, std::uint32_t face, const float3& point) {
        // The error grows with the largest number in the sum: the place in the item, the item's
        // shift or the length of an edge. An item moved by 1000 gets a gap of at least 0.002.
        const TracedMesh& mesh = *item.mesh;
        const std::uint32_t* corners = &mesh.corners[std::size_t(face) * 3];
        const float3& first = mesh.positions[corners[0]];
        const auto length = [&](std::uint32_t corner) {
            return Objects::Length(item.place.TransformVector(mesh.positions[corner] - first));
        };
        const float3 moved(item.place.m[3][0], item.place.m[3][1], item.place.m[3][2]);
        return 2e-6f * std::max({Objects::Length(point - moved), Objects::Length(moved), length(corners[1]),
                                 length(corners[2])});
    }

    /// Faces with smooth normals stand for a round surface: it has no corners behind which light is lost. What a corner
    /// tells counts for as far as its surface lies before the face.
    static void Round(const TracedItem& item, const std::uint32_t* corners, const std::array<float, 3>& shares,
                      Meeting& at) {
        constexpr float kRound = 0.7f; // others have the normals of a ball, but corners of their own
        float3 normal, point;
        bool isRound = true;
        for (int i = 0; i < 3; ++i) {
            float3 own = Objects::Normalize(item.turn.TransformVector(item.mesh->normals[corners[i]]));
            const float turn = Objects::Dot(own, at.side);
            // The corner normals are turned to the side that the eye sees, so back faces are
            // rounded as well.
            if (turn < 0)
                own = -own;
            isRound = isRound && std::abs(turn) > kRound;
            // Negative where the point lies below the plane that touches the surface at this
            // corner. At -0.1 the point is raised by 0.1 along the corner's normal; above the
            // plane nothing changes.
            const float before =
                Objects::Dot(at.point - item.place.TransformPoint(item.mesh->positions[corners[i]]), own);
            normal = normal + own * shares[i];
            point = point + (at.point - own * std::min(before, 0.0f)) * shares[i];
        }
        // Corner normals that cancel each other out, or are missing, give no direction, so the
        // flat face stays as it was.
        if (Objects::Dot(normal, normal) == 0)
            return;
        at.side = Objects::Normalize(normal);
        // If just one corner's normal leans too far from the face, only the direction is smoothed
        // and the point stays on the flat triangle.
        if (isRound)
            at.point = point;
    }

    /// False when nothing is there: cut away or wholly clear.
    bool Describe(const float3& way, const Crossing& face, Meeting& out) const {
        // Gathers all values of a hit from mesh and look. Point and side must be set before Round
        // uses them, and the colour is complete only after shader or texture and opacity map,
        // because glow is taken from the final one.
        const TracedItem& item = m_scene.Items()[face.item];
        const TracedMesh& mesh = *item.mesh;
        const TracedLook& look = m_scene.Looks()[std::size_t(item.look)];
        const std::uint32_t* corners = &mesh.corners[std::size_t(face.face) * 3];
        // Embree's u and v belong to the second and third corner; the first has the rest.
        const float u = face.u, v = face.v, w = 1 - u - v;
        const auto between = [&](const auto& values) {
            return values[corners[0]] * w + values[corners[1]] * u + values[corners[2]] * v;
        };
        // Taken from the corners and not from the ray's distance, which is less exact when the ray
        // comes from far away.
        out.point = item.place.TransformPoint(between(mesh.positions));
        out.gap = face.gap;
        for (const float4& plane : item.planes)
            if (plane.x * out.point.x + plane.y * out.point.y + plane.z * out.point.z + plane.w < 0)
                return false;
        // Turned against the ray, so that everything after this can take the side as pointing to
        // the eye.
        out.side = Objects::Dot(face.side, way) > 0 ? -face.side : face.side;
        if (!mesh.normals.empty())
            Round(item, corners, {w, u, v}, out);
        out.normal = out.side;

        float4 color = look.color;
        if (!mesh.colors.empty() && (look.vertexColor || look.vertexAlpha)) {
            const float4 own = between(mesh.colors);
            if (look.vertexColor)
                color = {own.x, own.y, own.z, color.w};
            if (look.vertexAlpha)
                color.w *= own.w;
        }
        // A gradient replaces colour and alpha, vertex colours included. It is placed by the
        // mesh's own x and y, so it moves with the item.
        if (look.gradient) {
            const float3 own = between(mesh.positions);
            color = look.gradient->At(own.x, own.y);
        }
        const auto pairOf = [&](int map) {
            const std::vector<float3>& pairs = PairsOf(mesh, map);
            return pairs.empty() ? float3() : between(pairs);
        };
        const auto read = [&](const TracedMap& map, int number) { return Read(look, map, pairOf(number)); };
        // A shader sets the colour alone: texture, gradient and vertex colours don't count then.
        // The point gets no clipping planes, since the item's planes have been applied above.
        if (look.shader) {
            lxi::ShadePoint point;
            const float3 world(double3(out.point) + m_scene.Base());
            point.position = {world.x, world.y, world.z};
            const float3 pair = pairOf(0);
            point.u = pair.x;
            point.v = pair.y;
            const lxi::ShadeResult shaded = look.shader->function()(look.shader->uniforms(), point);
            if (shaded.culled)
                return false;
            // Shaders answer in linear light, while looks are kept as shown on the screen: 0.5
            // becomes about 0.73.
            const auto shown = [](float value) { return std::pow(std::max(value, 0.0f), 1 / 2.2f); };
            color = {shown(shaded.diffuse.x), shown(shaded.diffuse.y), shown(shaded.diffuse.z),
                     1 - shaded.transparency};
        } else if (look.texture) {
            const float4 texel = read(look.texture, 0);
            const float3 own(color.x, color.y, color.z), shown(texel.x, texel.y, texel.z);
            // Blending lays the picture over the colour by its alpha; otherwise the two are
            // multiplied, and a white surface shows the picture unchanged.
            const float3 mixed = look.textureBlend ? Mix(own, shown, texel.w) : Times(own, shown);
            color = {mixed, look.textureAlpha ? color.w * texel.w : color.w};
        }
        out.specular = look.specular;
        if (look.specularMap) {
            const float4 texel = read(look.specularMap, 1);
            out.specular = Times(out.specular, Mix({1, 1, 1}, {texel.x, texel.y, texel.z}, texel.w));
        }
        if (look.opacityMap) {
            const float4 texel = read(look.opacityMap, 2);
            // Where the map is clear, the factor is 1 and the opacity stays; where it is full, its
            // brightness counts, so mid grey halves the opacity.
            color.w *= 1 - texel.w + texel.w * (texel.x + texel.y + texel.z) / 3;
        }
        if (look.reliefMap && !PairsOf(mesh, 3).empty())
            out.normal = Relieved(item, look, corners, pairOf(3), out.normal, way);
        out.color = {color.x, color.y, color.z};
        out.opacity = std::clamp(color.w, 0.0f, 1.0f);
        out.ambient = look.ambient;
        // Must come before the next line, which dims the colour. With a glow of 0.3, three tenths
        // shine by themselves and seven tenths are left for light from outside.
        out.emissive = look.emissive + out.color * look.glow;
        out.color = out.color * (1 - std::clamp(look.glow, 0.0f, 1.0f)); // throws less light back
        out.gloss = look.gloss;
        out.lit = look.lit;
        out.shadowed = item.receivesShadow;
        return out.opacity > 0;
    }

    // Maps without places of their own use the first set, which can be empty too; callers check
    // for that.
    static const std::vector<float3>& PairsOf(const TracedMesh& mesh, int map) {
        return mesh.pairs[mesh.pairs[map].empty() ? 0 : map];
    }
    static float4 Read(const TracedLook& look, const TracedMap& map, const float3& pair) {
        // Patterns fill space and take all three numbers of a place; pictures take two, moved by
        // the look's placement.
        if (map.pattern)
            return map.pattern.At(pair);
        const float4 placed = look.placement.Transform(float4(pair.x, pair.y, 0, 1));
        return map.texture->shown(placed.x, placed.y);
    }

    /// Leans the normal as the picture says.
    static float3 Relieved(const TracedItem& item, const TracedLook& look, const std::uint32_t* corners,
                           const float3& pair, const float3& normal, const float3& way) {
        // Finds how the height changes along the face and tilts the normal away from the rise.
        // Whatever comes out is dropped if it points away from the eye, since Lit couldn't do
        // anything sensible with such a normal.
        const TracedMesh& mesh = *item.mesh;
        const lxi::TextureRef& picture = look.reliefMap.texture;
        const auto pairAt = [&](int corner) {
            const float3& own = PairsOf(mesh, 3)[corners[corner]];
            return picture ? look.placement.Transform(float4(own.x, own.y, 0, 1)) : float4(own, 1);
        };
        const float4 placed = picture ? look.placement.Transform(float4(pair.x, pair.y, 0, 1)) : float4(pair, 1);
        const float4 first = pairAt(0), toSecond = pairAt(1) - first, toThird = pairAt(2) - first;
        const float3 origin = mesh.positions[corners[0]];
        const float3 second = item.place.TransformVector(mesh.positions[corners[1]] - origin);
        const float3 third = item.place.TransformVector(mesh.positions[corners[2]] - origin);
        if (!picture) {
            // Steps along the face lead through the block.
            const auto tone = [&](const float4& place) {
                const float4 color = look.reliefMap.pattern.At({place.x, place.y, place.z});
                return (color.x + color.y + color.z) / 3;
            };
            const float width = Objects::Length(second);
            // Across is square to the third corner's edge and along to the second's. Divided by
            // side, each takes the change along its own edge and adds nothing to the other's, even
            // when the edges aren't at right angles.
            const float3 across = Objects::Cross(third, normal), along = Objects::Cross(normal, second);
            const float side = Objects::Dot(second, across);
            // Turns heights in pattern units into lengths around the base, measured on the first
            // edge.
            const float scale = width / std::max(Objects::Length(float3(toSecond.x, toSecond.y, toSecond.z)), 1e-20f);
            // The triangle has no area to speak of, so no slope can be told.
            if (std::abs(side) < 1e-30f)
                return normal;
            const float longest = std::max(Objects::Length(float3(toSecond.x, toSecond.y, toSecond.z)),
                                           Objects::Length(float3(toThird.x, toThird.y, toThird.z)));
            const float here = tone(placed);
            // The share of an edge that makes a step of at most 0.02 pattern units. With a unit of
            // 1 and a longest edge of 10 in the pattern it is 0.002.
            const float part = 0.02f * look.reliefMap.pattern.Unit() / std::max(longest, 1e-20f);
            if (part <= 0)
                return normal;
            const float toRight = (tone(placed + toSecond * part) - here) / part;
            const float toTop = (tone(placed + toThird * part) - here) / part;
            const float3 leaning =
                Objects::Normalize(normal - (across * toRight + along * toTop) * (look.reliefDepth * scale / side));
            return Objects::Dot(leaning, way) < 0 ? leaning : normal;
        }
        // Twice the signed area of the triangle in the picture. At 0 all corners lie on a line
        // there, and rows and columns have no direction on the face.
        const float area = toSecond.x * toThird.y - toSecond.y * toThird.x;
        if (std::abs(area) < 1e-20f)
            return normal;
        // Along the picture's rows and down its columns.
        const float3 along = Objects::Normalize((second * toThird.y - third * toSecond.y) * (1 / area));
        const float3 down = Objects::Normalize((third * toSecond.x - second * toThird.x) * (1 / area));
        float3 leaning;
        if (look.reliefHasNormals) {
            const float4 texel = picture->shown(placed.x, placed.y);
            // Bytes from 0 to 1 stand for -1 to 1: a texel of (0.5, 0.5, 1) leaves the normal
            // straight. Where the picture is clear, it is straight as well.
            const float3 own = Mix({0, 0, 1}, {2 * texel.x - 1, 2 * texel.y - 1, 2 * texel.z - 1}, texel.w);
            // Green points up in the picture while down follows its rows, hence the minus. The
            // limit keeps some of the old normal in the sum.
            leaning = (along * own.x - down * own.y) * look.reliefDepth + normal * std::max(own.z, 0.01f);
        } else {
            const auto height = [&](float u, float v) {
                const float4 texel = picture->shown(u, v);
                return (texel.x + texel.y + texel.z) / 3;
            };
            const float u = 1 / float(picture->width()), v = 1 / float(picture->height());
            // The slope between the two neighbours of a texel. In a picture 256 wide, a difference
            // of 0.1 gives 0.1 / (2 / 256) = 12.8.
            const float across = (height(placed.x + u, placed.y) - height(placed.x - u, placed.y)) / (2 * u);
            const float below = (height(placed.x, placed.y + v) - height(placed.x, placed.y - v)) / (2 * v);
            leaning = normal - (along * across + down * below) * look.reliefDepth;
        }
        leaning = Objects::Normalize(leaning);
        return Objects::Dot(leaning, way) < 0 ? leaning : normal;
    }

    /// The part of a light that arrives from there.
    float Reach(const float3& from, const float3& way, float distance) const {
        // What lets no light through needs no closer look.
        if (m_scene.Solid()) {
            // Any hit will do here, so this is cheaper than looking for the nearest. Embree
            // reports one by setting tfar to minus infinity.
            RTCRay ray{from.x, from.y, from.z, 0, way.x, way.y, way.z, 0, distance, ~0u, 0, 0};
            RTCIntersectContext context;
            rtcInitIntersectContext(&context);
            rtcOccluded1(m_scene.Solid(), &context, &ray);
            ++raysTraced;
            if (ray.tfar < 0)
                return 0;
        }
        float rest = 1, nearest = 0;
        Meeting between;
        // Clear faces take their share one group after the other: two of opacity 0.5 let a quarter
        // through. Below a hundredth the search ends and the light counts as blocked.
        for (int i = 0; m_scene.Sheer() && i < kMostLayers && rest > 0.01f; ++i) {
            if (!Meet(m_scene.Sheer(), from, way, nearest, distance, between))
                return rest;
            rest *= 1 - between.opacity;
            nearest = between.beyond;
        }
        return rest > 0.01f ? rest : 0;
    }

    // Light from all lamps that a point sends towards the eye. The cheap tests come first, so a
    // shadow ray is spent only on lamps that could add something.
    float3 Lit(const Meeting& at, const float3& way, Dice& dice) const {
        float3 sum;
        // Raised by the gap, or the shadow ray could meet the face it starts from.
        const float3 from = at.point + at.side * at.gap;
        for (const Lamp& lamp : m_lamps) {
            float3 towards = -lamp.direction;
            float distance = kFar, strength = 1;
            if (lamp.size > 0) {
                // A random place on a disc that faces the point. The root spreads the places
                // evenly; without it they would crowd in the middle.
                const float angle = 2 * kPi * dice.Next(), radius = lamp.size * std::sqrt(dice.Next());
                const float3 axis = lamp.distant ? towards : Objects::Normalize(lamp.position - at.point);
                float3 right, up;
                Frame(axis, right, up);
                const float3 aside = right * (std::cos(angle) * radius) + up * (std::sin(angle) * radius);
                // For a distant lamp the size is an angle: 1 leans the direction by up to about
                // half a degree. For others it is a radius in the units of the scene.
                towards =
                    lamp.distant ? Objects::Normalize(towards + aside * (kPi / 360)) : lamp.position + aside - at.point;
            } else if (!lamp.distant) {
                towards = lamp.position - at.point;
            }
            if (!lamp.distant) {
                distance = Objects::Length(towards);
                // Also keeps a lamp that sits exactly on the point from dividing by 0 in the next
                // step.
                if (distance > lamp.range || distance < lamp.nearest || distance <= 0)
                    continue;
                towards = towards * (1 / distance);
                const float3& fall = lamp.attenuation;
                // Constant, linear and square part: with (0, 0, 1) a lamp at distance 2 has a
                // quarter of its strength.
                strength /= std::max(fall.x + distance * (fall.y + distance * fall.z), 1e-20f);
                strength *= Smoothstep(lamp.coneOuter, lamp.coneInner, -Objects::Dot(towards, lamp.direction));
                if (lamp.web)
                    strength *= lamp.web->Share(-towards);
            }
            const float facing = Objects::Dot(at.normal, towards);
            // The light must stand before the shading normal and before the side, because a relief
            // can lean the normal towards a lamp that is behind the surface.
            if (facing <= 0 || strength <= 0 || Objects::Dot(at.side, towards) <= 0)
                continue;
            // The ray ends just short of the lamp, so a face right at its place throws no shadow.
            if (lamp.shadows && at.shadowed)
                strength *= Reach(from, towards, distance == kFar ? kFar : distance * 0.9999f);
            if (strength <= 0)
                continue;
            sum = sum + Times(lamp.color, at.color) * (strength * facing);
            if (at.gloss > 0) {
                // Way runs from the eye, so towards minus way is the direction halfway between
                // lamp and eye.
                const float shine = std::max(Objects::Dot(at.normal, Objects::Normalize(towards - way)), 0.0f);
                sum = sum + Times(lamp.specular, at.specular) * (strength * std::pow(shine, at.gloss));
            }
        }
        return sum;
    }

    /// Light that comes back from a face, but for that part which passes through it.
    float3 Scattered(Meeting at, float3 way, Dice& dice) const {
        // Weight is the share of light that still reaches the eye from the current face. It is
        // multiplied by each face's colour on the way, after the lamps of that face have been
        // added.
        float3 sum, weight(1, 1, 1);
        for (int bounce = 0;; ++bounce) {
            sum = sum + Times(weight, at.emissive);
            if (!at.lit)
                return sum + Times(weight, at.color);
            const float3 lit = Times(weight, Lit(at, way, dice));
            // A shade close around its lamp is met seldom, and then dazzles: such pixels would stand out as dots.
            const float shown = bounce > 0 ? Greatest(Times(lit, m_shot.exposure)) : 0;
            // Only light from later bounces is held down: a value of 8 is scaled by 4 / 8, keeping
            // its hue. Lamps seen directly on the first face stay as they are.
            sum = sum + lit * (shown > kDazzling ? kDazzling / shown : 1);
            weight = Times(weight, at.color);
            // The same weight, reduced by how much of the light from around this face takes. It is
            // kept before the division by survive, so its uses below divide it themselves.
            const float3 before = Times(weight, at.ambient);
            // Faint paths end early; those that go on count for the others.
            const float survive = bounce < 2 ? 1 : std::min(Greatest(weight), 0.95f);
            if (survive <= 0 || (survive < 1 && dice.Next() >= survive))
                return sum;
            weight = weight * (1 / survive);

            float3 right, up;
            Frame(at.normal, right, up);
            // Directions come up more often the closer they are to the normal, in step with the
            // cosine, so the weight needs no factor for the angle.
            const float angle = 2 * kPi * dice.Next(), height = dice.Next(), radius = std::sqrt(height);
            way = Objects::Normalize(right * (std::cos(angle) * radius) + up * (std::sin(angle) * radius) +
                                     at.normal * std::sqrt(1 - height));
            // Around a leaning normal a direction can lead into the surface; nothing arrives from
            // there.
            if (Objects::Dot(way, at.side) <= 0)
                return sum;
            const float3 from = at.point + at.side * at.gap;
            Meeting next;
            for (int layer = 0;; ++layer) {
                if (layer == kMostLayers)
                    return sum;
                // Nothing more is met: the surroundings give their light if they are set to,
                // otherwise the even light from around does.
                if (!Meet(from, way, next.beyond, kFar, next))
                    return sum + (m_shot.surroundings && m_shot.surroundings->lights()
                                      ? Times(weight, m_shot.surroundings->shedAlong(way))
                                      : Times(before * (1 / survive), m_ambient));
                // Half clear faces are met or passed by chance instead of splitting the path: at
                // an opacity of 0.3, three of ten paths stop there.
                if (next.opacity >= 1 || dice.Next() < next.opacity)
                    break;
            }
            // Instead of following the path: as if the light from around reached that face, too. Rooms aren't black.
            if (m_shot.lightWeight)
                return sum + Times(weight, next.emissive) +
                       Times(before * (1 / survive), Times(m_ambient, Times(next.color, next.ambient)));
            at = next;
        }
    }

    // Sees through faces from the nearest on, each adding by its opacity and what those before it
    // let through. It gives up when less than 0.002 gets through.
    float4 Follow(const float3& from, const float3& way, float farthest, float across, float down, Dice& dice) const {
        float3 sum;
        float rest = 1, nearest = 0;
        Meeting at;
        for (int i = 0; i < kMostLayers && rest > 0.002f; ++i) {
            if (!Meet(from, way, nearest, farthest, at)) {
                float4 behind = m_shot.backgroundColor;
                // A background picture goes before surroundings, and both before the plain colour.
                // Only the plain colour can let the finished picture stay clear.
                if (m_shot.background)
                    behind = {m_shot.background->seenAt(across, down), 1};
                else if (m_shot.surroundings && m_shot.surroundings->visible2D)
                    behind = {Times(m_shot.surroundings->seenAlong(way), m_shot.exposure), 1};
                // With rest at 0.4 before a clear background the alpha is 0.6.
                return {sum + float3(behind.x, behind.y, behind.z) * rest, 1 - rest + behind.w * rest};
            }
            sum = sum + Times(Scattered(at, way, dice), m_shot.exposure) * (rest * at.opacity);
            rest *= 1 - at.opacity;
            nearest = at.beyond;
        }
        return {sum, 1};
    }

    // Ends every search through layers, so that no ray goes on for ever in a scene of countless
    // clear faces.
    static constexpr int kMostLayers = 64;
    static constexpr float kDazzling = 4; ///< times as bright as a picture can show
    const Scene& m_scene;
    const Shot& m_shot;
    const std::vector<Lamp> m_lamps;
    // In double precision, as its results are places in the world before the base is taken off.
    const Matrix4<double> m_toWorld;
    float3 m_ambient;
    bool m_perspective;
};

/// Rays a pixel takes in a level.
int SamplesOf(int level) { return 4 << std::min(level, 4); }

} // namespace

// Step notices a new size by itself, but no other change. When the scene or the shot differs, this
// must be called first, or old and new samples are averaged.
void Tracer::Clear() {
    std::fill(m_sums.begin(), m_sums.end(), float4());
    std::fill(m_counts.begin(), m_counts.end(), 0);
    m_level = m_pass = m_row = m_samples = 0;
}

float Tracer::Level() const {
    if (m_height == 0)
        return 0;
    // Levels take 4, 8, 16, 32 and then 64 samples a pixel. In level 1, after two passes and half
    // of the rows, this is 1 + 2.5 / 8, about 1.31.
    return float(m_level) + (float(m_pass) + float(m_row) / float(m_height)) / float(SamplesOf(m_level));
}

// Traces until the level that was begun is complete or the time is up. The clock is asked after
// each band of rows, so at least one band is drawn even if the end has already passed.
void Tracer::Step(const Scene& scene, const Shot& shot, std::chrono::steady_clock::time_point end) {
    if (shot.width != m_width || shot.height != m_height) {
        m_width = shot.width;
        m_height = shot.height;
        m_sums.assign(std::size_t(m_width) * std::size_t(m_height), {});
        m_counts.assign(m_sums.size(), 0);
        Clear();
    }
    if (m_width <= 0 || m_height <= 0)
        return;
    const Paths paths(scene, shot);
    const int started = m_level;
    std::atomic<std::uint64_t> rays{0};
    tbb::task_arena arena(shot.threads > 0 ? shot.threads : tbb::task_arena::automatic);
    arena.execute([&] {
        while (m_level == started) {
            // So many rows that the time can be asked often.
            const int rows = m_samples == 0 ? m_height : std::min(m_height - m_row, std::max(64, m_height / 8));
            tbb::parallel_for(
                tbb::blocked_range<int>(m_row, m_row + rows, 4), [&](const tbb::blocked_range<int>& range) {
                    // The counter belongs to the thread and is never reset, so the difference is
                    // what this range has cost.
                    const std::uint64_t before = raysTraced;
                    for (int y = range.begin(); y < range.end(); ++y)
                        for (int x = 0; x < m_width; ++x) {
                            const std::size_t place = std::size_t(y) * std::size_t(m_width) + std::size_t(x);
                            // The count is also the number of the sample, so each pass gets new
                            // places and new dice. Ranges don't overlap, so no lock is needed.
                            const float4 got = paths.Pixel(x, y, m_counts[place]++);
                            // A single value that isn't finite would spoil the pixel's sum for
                            // good.
                            if (std::isfinite(got.x + got.y + got.z + got.w))
                                m_sums[place] = m_sums[place] + got;
                        }
                    rays += raysTraced - before;
                });
            // Row, pass and level live in the object, so the next call goes on where this one
            // stopped.
            m_row += rows;
            if (m_row >= m_height) {
                m_row = 0;
                ++m_samples;
                if (++m_pass >= SamplesOf(m_level)) {
                    m_pass = 0;
                    ++m_level;
                }
            }
            if (std::chrono::steady_clock::now() >= end)
                break;
        }
    });
    m_rays += rays;
}

void Tracer::Picture(std::vector<std::uint32_t>& words) const {
    words.resize(m_sums.size());
    const auto byte = [](float value) { return std::uint32_t(std::clamp(value, 0.0f, 1.0f) * 255 + 0.5f); };
    for (std::size_t i = 0; i < words.size(); ++i) {
        // The lower limit of 1 keeps pixels without samples from dividing by 0; they come out as
        // clear black. Values above 1 are cut only after averaging.
        const float4 mean = m_sums[i] * (1 / float(std::max(m_counts[i], 1u)));
        words[i] = byte(mean.x) | byte(mean.y) << 8 | byte(mean.z) << 16 | byte(mean.w) << 24;
    }
}

} // namespace VYR::Lumex
