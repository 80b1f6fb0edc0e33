/*
 * Carries what a node takes over from its parents through a traversal, and collects the states to
 * be drawn later in the right order. Begin fills a state from that of the parent, and ForChildren
 * works out the matrix and clipping planes that the next level inherits. A list groups states that
 * lie in common planes with AddToPlane, sorts them from far to near with SortByDistance and draws
 * them one after the other. Plane numbers in the states are indices into the planes of the list,
 * so both are cleared together.
 */
#include "render/scene/TraversalState.h"

#include <algorithm>
#include <tuple>

#include "render/device/ADrawContext.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/DrawManager.h"
#include "render/device/StateSetter.h"
#include "render/meshes/SeenPlanes.h"
#include "render/objects/ClassFactory.h"
#include "render/objects/ObjModel.h"
#include "render/opengl/GLDevice.h"
#include "render/scene/AttributeLODList.h"
#include "render/scene/Billboard.h"
#include "render/scene/GroupNode.h"
#include "render/scene/ViewFrustum.h"
#include "render/traversal/ItemDrawer.h"

namespace VYR::Graphics {

ClientTraversalState::~ClientTraversalState() = default;
// The base keeps no data, so its methods do nothing. A class that does must override Clone and
// Create too: Begin makes the state of a child with Create before it assigns that of the parent,
// and a copy for later comes from Clone.
ClientTraversalState* ClientTraversalState::Clone() { return new ClientTraversalState(*this); }
ClientTraversalState* ClientTraversalState::Create() { return new ClientTraversalState; }
void ClientTraversalState::Assign(const ClientTraversalState&) {}
void ClientTraversalState::Merge(const ClientTraversalState&) {}
// Without an override for single items the whole state is assigned, which ends in the override of
// the derived class.
void ClientTraversalState::Assign(const ClientTraversalState& other, int) { Assign(other); }
void ClientTraversalState::Apply(ADrawContext&) {}
void ClientTraversalState::ApplyItem(ADrawContext&, int) {}
void ClientTraversalState::Reset() {}
void ClientTraversalState::CopyItemState(const ClientTraversalState&, int) {}
void ClientTraversalState::Update() {}

namespace {

/// The draw-order agents ask for one state under their own names.
const UString* StateName(const UString* key) {
    // Interned strings are the same object when they are equal, so comparing pointers is enough
    // here and wherever keys are looked up.
    static const UString* const setZ = Intern(L"DrawOrderSetZAgent");
    static const UString* const transparency = Intern(L"DrawOrderTransparencyAgent");
    static const UString* const state = Intern(L"DrawOrderTraversalState");
    return key == setZ || key == transparency ? state : key;
}

} // namespace

TraversalState::TraversalState() : mDataId(AttributeLODList::BaseDataID) {}

TraversalState::TraversalState(ARenderNode* node, const ADevMatrix& world) : TraversalState() {
    mNode = node;
    // An identity matrix isn't kept, which spares the multiplication for everything below.
    if (!(world == ADevMatrix())) {
        mOwnInherited = std::make_unique<Inherited>();
        mOwnInherited->Matrix = Matrix4<double>(world);
        mOwnInherited->HasMatrix = true;
        mInherited = mOwnInherited.get();
    }
}

TraversalState::~TraversalState() = default;

ClientTraversalState* TraversalState::Attach(const UString* key) {
    key = StateName(key);
    if (ClientTraversalState* there = ClientState(key))
        return there;
    // A spare was reset when Begin put it aside, so it is as good as a new one and saves the
    // factory and an allocation.
    for (Client& spare : mSpare)
        if (spare.Key == key) {
            // Moved out before the last spare takes its place. The loop ends here, so changing
            // mSpare does no harm, and the pointer stays valid when mClients grows, because the
            // state itself doesn't move.
            mClients.push_back(std::move(spare));
            std::swap(spare, mSpare.back());
            mSpare.pop_back();
            return mClients.back().State.get();
        }
    std::unique_ptr<ClientTraversalState> made(ObjModel::Factory().Create<ClientTraversalState>(key));
    // The factory may not know the key; the caller then gets null and nothing is kept.
    if (!made)
        return nullptr;
    mClients.push_back({key, std::move(made)});
    return mClients.back().State.get();
}

ClientTraversalState* TraversalState::ClientState(const UString* key) const {
    key = StateName(key);
    for (const Client& client : mClients)
        if (client.Key == key)
            return client.State.get();
    return nullptr;
}

void* TraversalState::VoidAttachment(const UString* key) const {
    return mContext ? mContext->PointerAttachment<void>(key) : nullptr;
}

// Makes a used state ready for another node. The inherited data is only pointed to and has to
// outlive this use; NewTraversalState makes its own copy for states that are kept longer.
void TraversalState::Begin(ARenderNode* node, const TraversalState& parent, const Inherited* inherited) {
    mNode = node;
    mItems.clear();
    mChildren = nullptr;
    mInherited = inherited;
    mContext = parent.mContext;
    mSelection = parent.mSelection;
    mDataId = parent.mDataId;
    mLevel = kSingleLevel;
    mStyleWord = parent.mStyleWord;
    mFlags = 0;
    mDepthPriority = parent.mDepthPriority;
    mCount = 1;
    mReceivesShadow = node && (node->mFlags & NoShadowReceived) ? 0 : 1;
    mExtraColor = parent.mExtraColor;

    // The parent's client states are taken over in their order; what else was here is kept for later.
    std::size_t i = 0;
    for (; i < parent.mClients.size(); ++i) {
        const Client& from = parent.mClients[i];
        // With the parent at A, B and this state at B, C, no A is found, so one is inserted: A, B,
        // C. B then fits, and C is reset and goes to the spares. When the same keys come again,
        // nothing is allocated.
        if (i < mClients.size() && mClients[i].Key != from.Key) {
            const auto same = std::find_if(mClients.begin() + static_cast<std::ptrdiff_t>(i), mClients.end(),
                                           [&](const Client& client) { return client.Key == from.Key; });
            if (same != mClients.end())
                std::swap(*same, mClients[i]);
        }
        if (i >= mClients.size() || mClients[i].Key != from.Key)
            mClients.insert(mClients.begin() + static_cast<std::ptrdiff_t>(i),
                            Client{from.Key, std::unique_ptr<ClientTraversalState>(from.State->Create())});
        mClients[i].State->Assign(*from.State);
    }
    // Taken from the back, so that the states in front keep their places.
    while (mClients.size() > i) {
        mClients.back().State->Reset();
        mSpare.push_back(std::move(mClients.back()));
        mClients.pop_back();
    }
}

void TraversalState::ForChildren(Inherited& out) const {
    // Worked out first, because a billboard below replaces the matrix but keeps the planes.
    out.HasMatrix = FullMatrix(out.Matrix);
    out.OnScreen = OnScreen();
    out.Planes.clear();
    // The planes of the parents come first, then the node's own.
    if (const auto* planes = ParentPlanes())
        out.Planes = *planes;
    if (mNode && mNode->ClippingPlanes())
        out.Planes.emplace_back(mNode->ClippingPlanes());
    if (!mNode || !mContext)
        return;
    auto* billboard = static_cast<Billboard*>(mNode->RefCountedAttachment(Billboard::InterfaceID));
    if (!billboard)
        return;

    // Pixels to clip space in front of everything, then back through the camera, which the drawing applies again.
    const SBox2 view = mContext->Viewport();
    // At least one pixel, so an empty viewport can't cause a division by zero.
    const double width = std::max(1.0f, view.maxX - view.minX), height = std::max(1.0f, view.maxY - view.minY);
    const Matrix4<double>& camera = mContext->ExactViewProjection();
    double3 place(billboard->ScreenPosition());
    // If the position isn't on the screen already, it is an offset in pixels from the anchor. An
    // anchor in the middle of a view 800 wide has x / w = 0 and lands at pixel 400. With w = 0 it
    // has no point on the screen, and the offset alone counts.
    if (!billboard->ScreenSpacePosition()) {
        const double4 anchor = camera.Transform(double4(double3(billboard->Anchor()), 1));
        if (anchor.w != 0)
            place = place + double3((anchor.x / anchor.w + 1) * width / 2, (anchor.y / anchor.w + 1) * height / 2, 0);
    }
    const double scale = billboard->FixedScale();
    // Maps x pixels to 2x / width - 1. At width 800, scale 1 and place 400, a local 0 gives 0, the
    // middle, and a local 400 gives 1, the right edge. Depth is multiplied by 0, so all parts get
    // the same small depth.
    Matrix4<double> pixels;
    pixels.m[0][0] = 2 * scale / width;
    pixels.m[1][1] = 2 * scale / height;
    pixels.m[2][2] = 0;
    pixels.m[3][0] = 2 * place.x / width - 1;
    pixels.m[3][1] = 2 * place.y / height - 1;
    pixels.m[3][2] = 1e-6; // just behind the near side, where rounding can't cut it off
    out.Matrix = pixels * camera.Inverse();
    // The node's own matrix comes first, then the pixels. That of the parents is left out, as the
    // screen now gives the place.
    Matrix4<double> own;
    if (mNode->WorldMatrix(own))
        out.Matrix = own * out.Matrix;
    out.HasMatrix = true;
    // Such children have no box that could be compared with the view, so IsBeside doesn't leave
    // them out.
    out.OnScreen = true;
}

// False means that neither the node nor a parent has a matrix; out must not be used then.
bool TraversalState::FullMatrix(Matrix4<double>& out) const {
    const Matrix4<double>* parent = ParentMatrix();
    if (!mNode || !mNode->WorldMatrix(out)) {
        if (!parent)
            return false;
        out = *parent;
        return true;
    }
    // Vectors are rows here, so the node's matrix stands on the left and is applied before that of
    // the parent.
    if (parent)
        out = out * *parent;
    return true;
}

// After a rotation the box is the upright one around the turned one, so it may be larger than the
// node but not smaller. An empty box isn't transformed and stays empty.
SBox3 TraversalState::PlacedBox() const {
    SBox3 box = mNode ? mNode->WorldBox() : SBox3();
    if (const Matrix4<double>* parent = ParentMatrix(); parent && !box.IsEmpty())
        box.TransformAndRebox(*parent);
    return box;
}

// True only if the node can be left out. What has no box yet, is placed on the screen or isn't
// spatial stays in, since its box says nothing about where it shows.
bool TraversalState::IsBeside(const ViewFrustum& view) const {
    if (!mNode || (mNode->mFlags & NonSpatial) || OnScreen())
        return false;
    const SBox3 box = PlacedBox();
    if (box.IsEmpty() || view.Meets(box))
        return false;
    // A group may hold children that show outside its box, so it has to allow culling. Without
    // children that doesn't matter.
    auto* group = mNode->HasChildren() ? InterfaceOf<BaseGroupNode>(mNode.Get()) : nullptr;
    return !group || group->MayBeCulled();
}

// A copy that can outlive the traversal: the client states are cloned, and the inherited data,
// which Begin only borrows, becomes its own.
AutoPtr<TraversalState> TraversalState::NewTraversalState() const {
    AutoPtr<TraversalState> copy = new TraversalState;
    copy->mNode = mNode;
    for (const Client& client : mClients)
        copy->mClients.push_back({client.Key, std::unique_ptr<ClientTraversalState>(client.State->Clone())});
    if (mInherited) {
        copy->mOwnInherited = std::make_unique<Inherited>(*mInherited);
        copy->mInherited = copy->mOwnInherited.get();
    }
    copy->mContext = mContext;
    copy->mDataId = mDataId;
    copy->mLevel = mLevel;
    copy->mStyleWord = mStyleWord;
    copy->mFlags = mFlags;
    copy->mDepthPriority = mDepthPriority;
    copy->mCount = mCount;
    copy->mPlane = mPlane;
    copy->mReceivesShadow = mReceivesShadow;
    copy->mExtraColor = mExtraColor;
    return copy;
}

TraversalStateList::TraversalStateList() = default;
TraversalStateList::~TraversalStateList() = default;
void TraversalStateList::Add(TraversalState* state) {
    if (!state)
        return;
    mStates.emplace_back(state);
}
void TraversalStateList::Clear() {
    mStates.clear();
    mPlanes.clear();
    mParts.clear();
    mCovered = {};
}

namespace {

/// Of one plane. More are drawn as one.
constexpr std::size_t kMostParts = 256;

// Flat in z up to a millionth of its longer side: at 10 by 4, a thickness of 0.00001 still counts
// as level.
bool IsLevel(const SBox3& box) {
    return box.mMax.z - box.mMin.z <= 1e-6 * std::max(box.mMax.x - box.mMin.x, box.mMax.y - box.mMin.y);
}

// Boxes that only touch meet as well.
bool Meet(const SBox2& a, const SBox2& b) {
    return a.minX <= b.maxX && a.maxX >= b.minX && a.minY <= b.maxY && a.maxY >= b.minY;
}

void Cover(SBox2& all, const SBox2& box) {
    all = {std::min(all.minX, box.minX), std::min(all.minY, box.minY), std::max(all.maxX, box.maxX),
           std::max(all.maxY, box.maxY)};
}

/// Sorts by keys that are computed once a state; larger keys first, equal ones in their order.
template <class F>
void SortStates(TraversalStateArray& states, const F& key) {
    using Key = decltype(key(*states[0]));
    std::vector<std::pair<Key, AutoPtr<TraversalState>>> keyed;
    keyed.reserve(states.size());
    for (AutoPtr<TraversalState>& state : states) {
        // The key is worked out before the state is moved away, and just once, since it may need a
        // matrix and a box. Comparing then costs little.
        const Key value = key(*state);
        keyed.emplace_back(value, std::move(state));
    }
    std::stable_sort(keyed.begin(), keyed.end(), [](const auto& a, const auto& b) { return a.first > b.first; });
    for (std::size_t i = 0; i < states.size(); ++i)
        states[i] = std::move(keyed[i].second);
}

} // namespace

void TraversalStateList::Plane::Include(const SBox3& box, const SBox2& covered) {
    Box.IncludeBox(box);
    Cover(Covered, covered);
}

/// Whether the whole box lies on one side: on that of the eye or behind the plane.
bool TraversalStateList::Plane::HasBeside(const SBox3& box, const double3& eye, bool before) const {
    const double side = (Dot(Normal, eye) > Distance) == before ? 1 : -1;
    double least = -side * Distance;
    // The smaller product for each axis picks the corner that reaches farthest to the wrong side,
    // so the other corners needn't be tried.
    for (int axis = 0; axis < 3; ++axis)
        least += std::min(side * Normal[axis] * box.mMin[axis], side * Normal[axis] * box.mMax[axis]);
    // A box that touches the plane counts as beside it; rounding is allowed for by a millionth of
    // its diagonal.
    return least >= -1e-6 * Length(box.mMax - box.mMin);
}

/// Something that is drawn as a whole, and the first state of it.
struct TraversalStateList::Body {
    SBox3 Box;
    std::size_t First;
    const Plane* Flat; ///< null: it isn't

    /// Whether it may cover parts of the other one: not if a plane between them has the eye on the other's side.
    bool MayHide(const Body& other, const double3& eye) const {
        for (int axis = 0; axis < 3; ++axis) {
            const double rounded = 1e-6 * (Box.mMax[axis] - Box.mMin[axis]);
            if ((Box.mMax[axis] <= other.Box.mMin[axis] + rounded && eye[axis] >= Box.mMax[axis]) ||
                (Box.mMin[axis] >= other.Box.mMax[axis] - rounded && eye[axis] <= Box.mMin[axis]))
                return false;
        }
        // The same with the planes of flat bodies, which also part those whose upright boxes
        // overlap, such as a sloping one and what lies below it.
        return !(Flat && Flat->HasBeside(other.Box, eye, true)) &&
               !(other.Flat && other.Flat->HasBeside(Box, eye, false));
    }
};

// Draws first what a body may hide, and then the body itself. Pairs that may hide each other, or
// can't at all, keep their order by distance. The bodies must not be empty and must follow each
// other without a gap, as each one reaches to the first state of the next and the last one to end.
void TraversalStateList::OrderBodies(const std::vector<Body>& bodies, std::size_t end, const double3& eye) {
    constexpr std::size_t kMostBodies = 1024; // of more, each would have to be compared with each
    if (bodies.size() > kMostBodies)
        return;
    std::vector<bool> isMet(bodies.size());
    TraversalStateArray ordered;
    const auto add = [&](const auto& self, std::size_t body) -> void {
        // Marked before its others are visited, so a ring of bodies that hide one another comes to
        // an end.
        isMet[body] = true;
        for (std::size_t other = 0; other < bodies.size(); ++other)
            if (!isMet[other] && bodies[body].MayHide(bodies[other], eye) && !bodies[other].MayHide(bodies[body], eye))
                self(self, other);
        const std::size_t next = body + 1 < bodies.size() ? bodies[body + 1].First : end;
        ordered.insert(ordered.end(), mStates.begin() + static_cast<std::ptrdiff_t>(bodies[body].First),
                       mStates.begin() + static_cast<std::ptrdiff_t>(next));
    };
    for (std::size_t body = 0; body < bodies.size(); ++body)
        if (!isMet[body])
            add(add, body);
    // Copies were collected, and their number is that of the range, so they fill the same places
    // again.
    std::move(ordered.begin(), ordered.end(), mStates.begin() + static_cast<std::ptrdiff_t>(bodies[0].First));
}

// Compares with one box around everything that was added to planes, so it may say yes where
// nothing lies.
bool TraversalStateList::Meets(const SBox2& covered) const { return Meet(mCovered, covered); }

// Answers the number of the part that the box joined, or -1 if it stays on its own. What is opaque
// never starts a part; it only joins one it meets, so that it is sorted together with what is
// transparent there.
int TraversalStateList::AddToPlane(const ADrawContext& context, int plane, const SBox3& box, const SBox2& covered,
                                   bool transparent) {
    if (plane < 0 || (!transparent && !mParts.contains(plane)))
        return -1;
    std::vector<int>& parts = mParts[plane];
    // What is level has its place by its height, however far it reaches.
    const bool joinsAny = transparent && IsLevel(box);
    int whole = -1;
    // Parts on which it lies become one with the first of them.
    std::erase_if(parts, [&](int number) {
        Plane& part = mPlanes[static_cast<std::size_t>(number)];
        if (!joinsAny && !Meet(part.Covered, covered))
            return false;
        if (whole < 0)
            whole = number;
        else
            mPlanes[static_cast<std::size_t>(whole)].Include(part.Box, part.Covered);
        part.Whole = whole;
        return number != whole;
    });
    if (whole < 0 && !transparent)
        return -1;
    // A full plane takes the newcomer into its first part, even where they don't meet, which
    // limits the search above.
    if (whole < 0 && parts.size() == kMostParts)
        whole = parts.front();
    if (whole < 0) {
        whole = static_cast<int>(mPlanes.size());
        const Devices::SeenPlanes& planes = context.VirtualDevice()->GL()->Planes(context);
        // A new part is its own whole, so following Whole ends here.
        mPlanes.push_back({{}, {}, planes.Normal(plane), planes.Distance(plane), whole});
        parts.push_back(whole);
    }
    mPlanes[static_cast<std::size_t>(whole)].Include(box, covered);
    Cover(mCovered, covered);
    return whole;
}

void TraversalStateList::Sort(float (*key)(const TraversalStateList&, const TraversalState&)) {
    // Without a key the states keep the order they have.
    if (key)
        SortStates(mStates, [&](const TraversalState& state) { return key(*this, state); });
}

void TraversalStateList::SortByDistance(const ADrawContext& context) {
    // Parts are joined to ones with lower numbers, so one pass from the front resolves chains: if
    // 9 went into 4 and 4 into 2, then 4 already says 2 when 9 is looked at. The states must get
    // their final numbers before the keys are made.
    for (Plane& plane : mPlanes)
        plane.Whole = mPlanes[static_cast<std::size_t>(plane.Whole)].Whole;
    for (const AutoPtr<TraversalState>& state : mStates)
        if (int& plane = state->Plane(); plane >= 0)
            plane = mPlanes[static_cast<std::size_t>(plane)].Whole;
    const Matrix4<double>& view = context.ExactViewMatrix();
    constexpr double kFarAway = 1e10;
    // In a parallel view w doesn't depend on depth. There is no eye point then, so one is taken
    // far away, above if going up comes nearer and below otherwise.
    const bool parallel = context.ExactProjectionMatrix().m[2][3] == 0;
    const double eye = !parallel ? view.Inverse().m[3][2] : view.m[2][2] < 0 ? kFarAway : -kFarAway;
    struct Key {
        int Place; ///< odd: in a level plane; even: among them, far to near
        double Far;
        int Plane;
        bool OnTop;
        // The sort puts larger keys first, so greater means drawn earlier: the lower place, then
        // the greater distance, then the lower plane number. In the same plane what is on top
        // comes last.
        bool operator>(const Key& other) const {
            return std::tie(Place, other.Far, Plane, OnTop) < std::tie(other.Place, Far, other.Plane, other.OnTop);
        }
    };
    // Level planes by their height, as thick as rounding makes them.
    struct Level {
        double Low, High;
        int Place = 0;
    };
    std::vector<Level> levels;
    for (const Plane& plane : mPlanes)
        if (IsLevel(plane.Box))
            levels.push_back({plane.Box.mMin.z, plane.Box.mMax.z});
    std::ranges::sort(levels, {}, &Level::Low);
    // The levels are in order of height, so this is the number of those below the eye.
    const int below = static_cast<int>(std::ranges::lower_bound(levels, eye, {}, &Level::Low) - levels.begin());
    const int count = static_cast<int>(levels.size());
    // Those below the eye and those above it lie on different sides of it: neither covers the other.
    for (int i = 0; i < count; ++i)
        levels[static_cast<std::size_t>(i)].Place = 2 * (i < below ? i : count - 1 - i + below) + 1;
    const auto keyOf = [&](const SBox3& box, int plane) {
        // Without bounds there is no distance to compare. It comes after all levels.
        if (!box.IsBounded())
            return Key{2 * count, 0, plane, false};
        if (plane >= 0 && IsLevel(box))
            return Key{std::ranges::lower_bound(levels, box.mMin.z, {}, &Level::Low)->Place, 0, plane, false};
        int place = 2 * count;
        // What ends in a level lies on one side of it, whatever rounding makes of its box.
        const double3 size = box.mMax - box.mMin;
        const double rounded = 1e-6 * std::max({size.x, size.y, size.z});
        // The first level that the box doesn't rise above. If it is below the eye, the box must be
        // drawn before it: with levels 0, 3, 6 and the eye at 4, a box from 1 to 3 gets place 2,
        // between 1 and 3.
        const auto above = std::ranges::lower_bound(levels, box.mMax.z - rounded, {}, &Level::High);
        if (above != levels.end() && above->Low < eye)
            place = above->Place - 1;
        // The same from the other side: a box from 7 to 8 lies above level 6, which has place 5,
        // so it gets 4 and is drawn before it. A box from 3 to 3.8 has no level between itself and
        // the eye and keeps the last place, 6.
        const auto under = std::ranges::upper_bound(levels, box.mMin.z + rounded, {}, &Level::Low);
        if (under != levels.begin() && std::prev(under)->Low > eye)
            place = std::min(place, std::prev(under)->Place - 1);
        // A slab reaches farther back than what stands on it, wherever their middles are. In a plan what stands on one
        // level does so alike, whatever rounding says, and the higher one is nearer.
        constexpr double kNearShare = 1e-3;
        double far = 0;
        for (int axis = 0; axis < 3; ++axis) {
            const auto [least, most] =
                std::minmax({view.m[axis][2] * box.mMin[axis], view.m[axis][2] * box.mMax[axis]});
            // The farthest point decides, and the nearest only adds a thousandth. A slab from
            // depth 2 to 20 gives 20.002 and a box on it from 10 to 12 gives 12.01, so the slab is
            // drawn first. The shift of the view is left out, being the same for all.
            far += most + kNearShare * least;
        }
        return Key{place, far, plane, false};
    };
    std::vector<Key> ofPlanes;
    for (const Plane& plane : mPlanes)
        ofPlanes.push_back(keyOf(plane.Box, static_cast<int>(ofPlanes.size())));
    SortStates(mStates, [&](const TraversalState& state) {
        const int plane = state.Plane();
        // All states of a plane share the key of its whole box, so they stay together, however far
        // apart they are. The loop below relies on that.
        Key key = plane >= 0 ? ofPlanes[static_cast<std::size_t>(plane)] : keyOf(state.PlacedBox(), plane);
        key.OnTop = state.Flags() & TraversalState::OnTop;
        return key;
    });

    // Distances alone would put a roof behind the walls below it.
    double3 place;
    // The eye as a point, or far back against the direction of view if the view is parallel.
    for (int axis = 0; axis < 3; ++axis)
        place[axis] = parallel ? -kFarAway * view.m[axis][2] : view.Inverse().m[3][axis];
    std::vector<Body> bodies;
    const auto order = [&](std::size_t end) {
        if (bodies.size() > 1)
            OrderBodies(bodies, end, place);
        bodies.clear();
    };
    int last = -1;
    for (std::size_t i = 0; i < mStates.size(); ++i) {
        const int plane = mStates[i]->Plane();
        const SBox3 box = plane >= 0 ? mPlanes[static_cast<std::size_t>(plane)].Box : mStates[i]->PlacedBox();
        const int own = keyOf(box, plane).Place;
        // Only states with the same place are compared with each other, so the order by levels
        // can't be undone. One without bounds closes the run as well and takes no part, since its
        // box can't be compared.
        if (own != last || !box.IsBounded())
            order(i);
        last = own;
        // States of one plane that follow each other make a single body. The state before is
        // looked at only when a body is open, so there is one.
        if (box.IsBounded() && (bodies.empty() || plane < 0 || mStates[i - 1]->Plane() != plane))
            bodies.push_back({box, i, plane >= 0 ? &mPlanes[static_cast<std::size_t>(plane)] : nullptr});
    }
    // The last run has no state behind it that would close it.
    order(mStates.size());
}

void TraversalStateList::Draw(ADrawContext& context) {
    ItemDrawer drawer(context);
    GLDevice* device = context.VirtualDevice() ? context.VirtualDevice()->GL() : nullptr;
    if (device)
        device->FarSidesFirst(true);
    StateSetter depth(context.VirtualDevice());
    bool hides = false;
    for (const AutoPtr<TraversalState>& state : mStates) {
        // Touches the depth settings only where opaque and other states alternate. Opaque ones
        // write depth so that they hide what is drawn later behind them; for the others the former
        // setting comes back.
        if (const bool opaque = state->Flags() & TraversalState::Opaque; std::exchange(hides, opaque) != opaque) {
            depth.Restore();
            if (opaque) {
                depth.DepthWrite(true);
                depth.Commit();
            }
        }
        drawer.Draw(*state);
    }
    // The last state may have been opaque, so the setting is put back once more after the loop.
    depth.Restore();
    if (device)
        device->FarSidesFirst(false);
    drawer.End();
    DrawManager::Flush(context);
}

// Uses the first context alone. The states have to be drawn in their sorted order, which several
// contexts at once wouldn't keep.
void TraversalStateList::ParallelDraw(DrawContextPool& pool) { Draw(*DrawContextPool::Release(pool, 0)); }

} // namespace VYR::Graphics
