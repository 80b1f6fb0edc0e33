/*
 * Keeps nodes in a vector of segments, each with a sub-world of its own, and hands the segments
 * out for drawing in the order of their indices. A node's attachment, stored under a key made from
 * the world's slot, tells its segment and depth; adding, moving, reordering and change notices
 * look it up first and then go through that segment to its sub-world. The segments don't touch
 * m_count, so the methods here must keep it in step. The two agent lists are patterns, from which
 * segments get clones bound to this world.
 */
#include "worlds/DrawOrderWorld.h"

#include "common/GsNames.h"
#include "render/device/ADrawContext.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/StateSetter.h"
#include "render/scene/ARenderNode.h"
#include "render/scene/IChangePacket.h"
#include "render/scene/SpatialCells.h"
#include "render/traversal/Pipeline.h"
#include "worlds/DrawOrderAgent.h"
#include "worlds/DrawOrderLODConsolidation.h"
#include "worlds/DrawZDepthSegment.h"
#include "worlds/RenderSkipList.h"

#include <algorithm>
#include <cmath>

namespace VYR::Tessaro {

namespace {

const UString* const parentAgent = Intern(L"DrawOrderParentAgent");

constexpr float kFinest = 0x1p-24f, kCoarsest = 0x1p-14f;

/// Numbers of the worlds that exist; the lowest free one comes next. Draw thread.
std::vector<bool>& slots() {
    static std::vector<bool> used;
    return used;
}

// With slots 0 and 2 taken this returns 1. Reuse keeps the interned key names as few as the most
// worlds that existed at one time.
size_t takeSlot() {
    std::vector<bool>& used = slots();
    const auto free = std::find(used.begin(), used.end(), false);
    const size_t slot = size_t(free - used.begin());
    if (free == used.end())
        used.push_back(true);
    else
        *free = true;
    return slot;
}

} // namespace

BaseDrawOrderWorld::BaseDrawOrderWorld(AVirtualDevice* device, bool levelOfDetail, BaseBucketKey* key, float spacing,
                                       float step)
    : m_device(device), m_levelOfDetail(levelOfDetail), m_key(key), m_slot(takeSlot()),
      m_attachmentKey(Intern(L"DrawOrderWorldAttachment" + std::to_wstring(m_slot))) {
    SetZSpacing(spacing, step);
    if (levelOfDetail)
        BuildAgentLists();
}

BaseDrawOrderWorld::~BaseDrawOrderWorld() {
    // Nodes still in the world must lose their attachments before the slot is free: the next world
    // to take it gets the same key and would find them, with pointers to segments that are gone.
    ClearSegments();
    slots()[m_slot] = false;
}

void BaseDrawOrderWorld::SetZSpacing(float spacing, float step) {
    // The step is rounded down to a multiple of 2^-24 and kept between kFinest and kCoarsest; 0 or
    // less turns it off. The spacing is at least one step and is rounded down to whole steps: in
    // units of 2^-24, a step of 2.5 becomes 2 and a spacing of 7.9 becomes 6. A spacing above
    // kCoarsest becomes kCoarsest.
    m_step = step <= 0 ? 0 : std::clamp(std::floor(step / kFinest) * kFinest, kFinest, kCoarsest);
    const float unit = m_step > 0 ? m_step : kFinest;
    const float wanted = std::max(spacing, m_step);
    m_spacing = wanted > kCoarsest ? kCoarsest : std::max(kFinest, std::floor(wanted / unit) * unit);
}

// Nodes

NodeAttachment* BaseDrawOrderWorld::AttachmentOf(const ARenderNode* node) const {
    // AddNodeWithZ stores a NodeAttachment under this key, hence the unchecked cast.
    return node ? static_cast<NodeAttachment*>(node->DeleteAttachment(m_attachmentKey)) : nullptr;
}

int32_t BaseDrawOrderWorld::SegmentOf(const ARenderNode* node) const {
    const NodeAttachment* place = AttachmentOf(node);
    return place && place->segment ? place->segment->index : -1;
}

bool BaseDrawOrderWorld::AddNodeWithZ(ARenderNode* node, float z, float w) {
    if (!node)
        return false;
    NodeAttachment* place = AttachmentOf(node);
    if (!place) {
        place = new NodeAttachment;
        node->AddDeleteAttachment(m_attachmentKey, std::unique_ptr<IDelete>(place));
    }
    // For a node already in the world only another z is passed on to the segment; a new w alone is
    // just stored. A NaN compares unequal and so counts as moved.
    const bool moved = !(place->z == z);
    place->z = z;
    place->w = w;
    if (place->segment) {
        if (moved)
            place->segment->UpdateItem(*node);
        return true;
    }
    place->limit = 0;
    // Index 0 may be a gap when the first insertion was at a higher index; InsertSegment then
    // fills it without shifting the others.
    DrawZDepthSegment* first = m_segments.empty() || !m_segments[0] ? InsertSegment(0) : m_segments[0].Get();
    if (!first->AddItem(*node, *place))
        return false;
    ++m_count;
    return true;
}

bool BaseDrawOrderWorld::RemoveNode(ARenderNode* node) {
    NodeAttachment* place = AttachmentOf(node);
    // The sub-world may hold the last reference, yet RemoveItem still writes to the attachment,
    // which the node owns, after the node has been taken out.
    const AutoPtr<ARenderNode> held = node;
    if (!place || !place->segment || !place->segment->RemoveItem(*node, *place))
        return false;
    --m_count;
    return true;
}

bool BaseDrawOrderWorld::MoveNode(ARenderNode* node, int32_t segment, float z, float w) {
    NodeAttachment* place = AttachmentOf(node);
    if (!place || !place->segment)
        return false;
    place->z = z;
    place->w = w;
    // Within the same segment only the values change and no notice goes out from here;
    // ZDepthChangePacket keeps its DrawOrder flag in that case.
    if (place->segment->index == segment)
        return true;
    const AutoPtr<ARenderNode> held = node;
    if (!place->segment->RemoveItem(*node, *place))
        return false;
    --m_count;
    const bool exists = segment >= 0 && segment < SegmentCount() && m_segments[size_t(segment)];
    // A gap or an index past the end gets a new segment. For a negative index InsertSegment
    // returns null, so the node stays out and the count stays one lower.
    if (DrawZDepthSegment* target = exists ? m_segments[size_t(segment)].Get() : InsertSegment(segment))
        m_count += target->AddItem(*node, *place);
    RaiseChangeCount();
    InvalidateWorldBox();
    return true;
}

void BaseDrawOrderWorld::Reorder(ARenderNode* node, double order) {
    NodeAttachment* place = AttachmentOf(node);
    DrawZDepthSegment* segment = place ? place->segment : nullptr;
    const AutoPtr<ARenderNode> held = node;
    // The order is set while the node is out of the sub-world, and adding it again puts it in its
    // new place. A node that lies in no segment keeps its former order.
    if (segment && segment->RemoveItem(*node, *place)) {
        ASpatialCell::SetOrder(*node, order);
        segment->AddItem(*node, *place);
    }
}

void BaseDrawOrderWorld::NodeAboutToChange(ARenderNode* node, uint32_t flags) {
    if (const NodeAttachment* place = AttachmentOf(node); place && place->segment)
        place->segment->ItemAboutToChange(*node, flags);
}

void BaseDrawOrderWorld::NodeChanged(ARenderNode* node, uint32_t flags) {
    AWorld::NodeChanged(node, flags);
    // The base class has seen all flags; a change made up of the two masked ones alone goes no
    // further.
    const NodeAttachment* place = AttachmentOf(node);
    // The order within a world of another kind, and a flag of the notifying itself, say nothing here.
    if (const uint32_t left = flags & ~0x20008u; left && place && place->segment)
        place->segment->ItemChanged(*node, left);
}

SBox3 BaseDrawOrderWorld::WorldBox(double tolerance, uint32_t filter) {
    SBox3 box;
    for (const AutoPtr<DrawZDepthSegment>& segment : m_segments)
        if (segment)
            box.IncludeBox(segment->World()->WorldBox(tolerance, filter));
    return box;
}

// Segments

AutoPtr<DrawZDepthSegment> DrawZDepthWorld::NewSegment() { return new DrawZDepthSegment(*this); }

DrawZDepthSegment* BaseDrawOrderWorld::InsertSegment(int32_t index) {
    if (index < 0)
        return nullptr;
    const AutoPtr<DrawZDepthSegment> made = NewSegment();
    const auto place = size_t(index);
    // With segments 0 and 1, index 4 grows the vector to five and leaves 2 and 3 null. An occupied
    // index shifts the rest up, while a gap is just filled.
    if (place >= m_segments.size())
        m_segments.resize(place + 1);
    else if (m_segments[place])
        m_segments.emplace(m_segments.begin() + index);
    m_segments[place] = made;
    // SegmentOf reads the index from the segment, so those that were shifted must be renumbered.
    for (size_t i = place; i < m_segments.size(); ++i)
        if (m_segments[i])
            m_segments[i]->index = int32_t(i);
    return made.Get();
}

void BaseDrawOrderWorld::ClearSegments() {
    // Each segment forgets its nodes before it is dropped, since a node that outlives it would
    // otherwise keep a pointer to it.
    while (!m_segments.empty()) {
        if (m_segments.back())
            m_segments.back()->ClearItems();
        m_segments.pop_back();
    }
    m_count = 0;
    RaiseChangeCount();
    InvalidateWorldBox();
}

void BaseDrawOrderWorld::ResetSegments(float spacing, float step) {
    ClearSegments();
    SetZSpacing(spacing, step);
    InsertSegment(0);
}

AutoPtr<IWorld> BaseDrawOrderWorld::NewSubWorld() {
    if (!m_levelOfDetail)
        return new RenderSkipList(m_device, RenderSkipList::kLocaleCell);
    const AutoPtr<BaseBucketKey> key = m_key ? m_key->NewKey() : nullptr;
    const AutoPtr<DrawOrderLODConsolidation> world = new DrawOrderLODConsolidation(key.Get());
    world->HandleImpostorsSpecially(true);
    // With an empty list the new world keeps the agents it was made with.
    if (m_realizeAgents.Count() > 0)
        world->RealizeAgents(CopyFor(m_realizeAgents));
    if (m_consolidationAgents.Count() > 0)
        world->Agents(CopyFor(m_consolidationAgents));
    world->SupportsNotification(false);
    return world.Get();
}

// Agents

ListOfAgents BaseDrawOrderWorld::CopyFor(const ListOfAgents& agents) {
    ListOfAgents copies;
    for (int i = 0; i < agents.Count(); ++i) {
        if (!agents[i])
            continue;
        // Lists passed to the setters were not bound here, so each copy is bound after cloning.
        // Null entries are dropped, which can make the copy shorter than its source.
        std::unique_ptr<AAgent> copy(agents[i]->Clone());
        if (auto* own = dynamic_cast<DrawOrderAgent*>(copy.get()))
            own->serve(this);
        copies.Append(std::move(copy));
    }
    return copies;
}

/// Those of the library, with the ones that bring in the order.
void BaseDrawOrderWorld::BuildAgentLists() {
    // Made only to read its default agents from; their clones go into the lists of this world.
    const AutoPtr<DrawOrderLODConsolidation> model = new DrawOrderLODConsolidation(nullptr);
    const auto add = [this](ListOfAgents& list, const UString* name) {
        if (auto* own = dynamic_cast<DrawOrderAgent*>(list.AddAgent(name)))
            own->serve(this);
    };
    add(m_consolidationAgents, parentAgent);
    const ListOfAgents& merging = model->Agents();
    for (int i = 0; i < merging.Count(); ++i)
        m_consolidationAgents.Append(std::unique_ptr<AAgent>(merging[i]->Clone()));
    add(m_realizeAgents, parentAgent);
    const ListOfAgents& realizing = model->RealizeAgents();
    for (int i = 0; i < realizing.Count(); ++i) {
        m_realizeAgents.Append(std::unique_ptr<AAgent>(realizing[i]->Clone()));
        // One set-Z agent is added for each agent that answers to SwapAgent, so two of those bring
        // two.
        if (realizing[i]->GetInterface(GsName::SwapAgent))
            add(m_realizeAgents, GsName::DrawOrderSetZAgent);
    }
}

void BaseDrawOrderWorld::ConsolidationAgents(ListOfAgents&& agents) {
    // The stored list serves segments made later, through NewSubWorld; those that exist get their
    // copies now. Gaps and segments whose world doesn't merge are passed over.
    m_consolidationAgents = std::move(agents);
    for (const AutoPtr<DrawZDepthSegment>& segment : m_segments)
        if (auto* world = segment ? InterfaceOf<ConsolidatedWorld>(segment->World()) : nullptr)
            world->Agents(CopyFor(m_consolidationAgents));
}

void BaseDrawOrderWorld::RealizeAgents(ListOfAgents&& agents) {
    m_realizeAgents = std::move(agents);
    for (const AutoPtr<DrawZDepthSegment>& segment : m_segments)
        if (auto* world = segment ? InterfaceOf<LODConsolidatedWorld>(segment->World()) : nullptr)
            world->RealizeAgents(CopyFor(m_realizeAgents));
}

size_t BaseDrawOrderWorld::ConsolidatedItemsSize(int memoryScope) const {
    size_t size = 0;
    for (const AutoPtr<DrawZDepthSegment>& segment : m_segments)
        if (const auto* world = segment ? InterfaceOf<LODConsolidatedWorld>(segment->World()) : nullptr)
            size += world->SizeofConsolidatedItems(memoryScope);
    return size;
}

// Walk

/// Segment after segment. Before each, what the last one left for its end is drawn and the depth buffer cleared.
class BaseDrawOrderWorld::WorldIterator final : public IWorldIterator {
public:
    explicit WorldIterator(BaseDrawOrderWorld& world) : m_world(&world), m_states(world.m_device) {}
    void Reset() override { m_index = -1; }
    ARenderNode* Next() override {
        // Gaps are skipped, and m_index stays on the segment just returned, which Synchronized
        // relies on.
        while (m_index + 1 < m_world->SegmentCount())
            if (DrawZDepthSegment* segment = m_world->m_segments[size_t(++m_index)].Get())
                return segment;
        return nullptr;
    }
    bool IsNextDeferred() const override { return true; }

    void Synchronized(ADrawContext&, Pipeline& pipeline, DrawContextPool* pool) override {
        DrawOrderAgent* agent = nullptr;
        const ListOfAgents& agents = pipeline.Agents();
        // Searches from the end, so the last agent that draws deferred items is taken.
        for (int i = agents.Count(); i-- > 0 && !agent;)
            if (auto* own = dynamic_cast<DrawOrderAgent*>(agents[i]); own && own->drawsDeferred())
                agent = own;
        // A walk that has no end of segments, such as one for picks or shadows, sees them as one.
        if (!agent || agent->world() != m_world.Get() || !pool)
            return;
        ADrawContext& context = *DrawContextPool::Release(*pool, 0);
        AVirtualDevice* device = context.VirtualDevice();
        if (!device)
            return;
        m_states.Device(device);
        agent->drawDeferred(context, m_states, pool);
        // The segment at index 0 starts on the depth it finds, so what was drawn before this world
        // can still hide it.
        if (m_index > 0)
            ClearDepth(*device);
    }

private:
    static void ClearDepth(AVirtualDevice& device) {
        // Only the part of the target that this view may draw to is cleared, so depths outside it
        // survive. A viewport of 0 to 800 by 0 to 600 with a scissor of 100 to 900 by 50 to 300
        // leaves 100 to 800 by 50 to 300.
        const SBox2 view = device.Viewport();
        int left = int(view.minX), top = int(view.minY), right = int(view.maxX), bottom = int(view.maxY);
        if (SBox2 scissor; device.CurrentRasterizer().Desc.Scissor && device.Scissor(scissor)) {
            left = std::max(left, int(scissor.minX));
            top = std::max(top, int(scissor.minY));
            right = std::min(right, int(scissor.maxX));
            bottom = std::min(bottom, int(scissor.maxY));
        }
        // Clear takes the whole target, so it is used only when the rectangle covers that exactly;
        // an empty rectangle clears nothing.
        if (left == 0 && top == 0 && right == device.TargetWidth() && bottom == device.TargetHeight())
            device.Clear(kClearDepth, float4(0, 0, 0, 0), 1, 0);
        else if (left < right && top < bottom)
            device.ClearRect(left, top, right, bottom, kClearDepth, float4(0, 0, 0, 0), 1, 0);
    }

    // Held, so the world outlives a walk in progress.
    const AutoPtr<BaseDrawOrderWorld> m_world;
    StateSetter m_states;
    int32_t m_index = -1;
};

IteratorPtr BaseDrawOrderWorld::GetIterator(int sceneFilter) {
    return sceneFilter == LightsOnly ? nullptr : IteratorPtr(new WorldIterator(*this));
}

} // namespace VYR::Tessaro
