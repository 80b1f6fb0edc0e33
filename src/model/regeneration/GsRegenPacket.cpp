/*
 * Carries a request to redraw a node's entity from the draw walk to the thread that serves it.
 * makeRegenPacket copies what the drawing needs out of the walk, and start counts the packet among
 * the view's jobs before dispatchRegenPacket hands it over. State, priority, order key and options
 * share one atomic word, and reaching an end state takes the packet off the view's count again.
 * The functions at the end call host drawables through GsDoor, with a fallback answer where a
 * result is expected.
 */
#include "model/regeneration/GsRegenPacket.h"

#include "common/GsClipSet.h"
#include "common/GsDoor.h"
#include "common/GsGlobals.h"
#include "host/Spanlet.h"
#include "host/ZxDbDatabase.h"
#include "host/ZxGiDrawable.h"
#include "host/ZxGiViewportDraw.h"
#include "host/ZxGiWorldDraw.h"
#include "model/GsModel.h"
#include "model/regeneration/GsBlockOrder.h"
#include "model/regeneration/GsMainThread.h"
#include "model/regeneration/GsRegenThread.h"
#include "scene/GsNodeRegistry.h"
#include "scene/GsViewState.h"
#include "scene/state/GsMarkerOverrideStack.h"
#include "scene/state/GsTraitsStack.h"

#include <utility>

namespace {

// Bits 0 and 1 hold the state, 2 and 3 the priority, 4 to 11 the order key; the options start at
// 0x1000. A new word is 0xC | 0xFF0 = 0xFFC: state new, priority 3, order key 255.
constexpr uint32_t kStateMask = 3;
constexpr uint32_t kPriorityShift = 2;
constexpr uint32_t kNewWord = 3u << kPriorityShift | 0xFFu << 4;

/// Replaces the masked bits.
void replaceBits(std::atomic<uint32_t>& word, uint32_t mask, uint32_t bits) noexcept {
    uint32_t current = word.load();
    // A failed exchange loads the present word into current, so the next try keeps bits that
    // another thread has changed meanwhile.
    while (!word.compare_exchange_weak(current, (current & ~mask) | bits)) {
    }
}

} // namespace

GsRegenPacket::GsRegenPacket(ZxDbDatabase* database, ZxDbObjectId id, ZxGiDrawable* drawable, GsNode& node)
    : m_word(kNewWord), m_database(database), m_id(id), m_drawable(drawable), m_node(&node),
      m_stream(new GsRegenStream) {
    setOption(kById, !id.isNull());
    setPriority(id.isNull() ? 2 : 3);
}

GsRegenPacket::~GsRegenPacket() {
    // A packet dropped before its end is abandoned here, or the view would go on counting it.
    if (state() < kAbandoned)
        setState(kAbandoned);
    GsGlobals& globals = GsGlobals::get();
    GsMainThread* mainThread = globals.mainThread;
    if (globals.onMainThread() || !mainThread)
        return;
    // Nodes and their drawables end on the main thread only.
    mainThread->post("GsRegenPacket::~GsRegenPacket", [node = std::move(m_node), stream = std::move(m_stream),
                                                       linetype = std::move(byBlockLinetype)] {});
}

void GsRegenPacket::setState(State state) noexcept {
    replaceBits(m_word, kStateMask, state);
    // The exchange answers true once per start, so a packet that is abandoned first and finished
    // later lowers the count a single time.
    if (state >= kAbandoned && m_awaited.exchange(false))
        --m_view->jobsInFlight();
}

void GsRegenPacket::setPriority(uint32_t priority) noexcept {
    replaceBits(m_word, 3u << kPriorityShift, priority << kPriorityShift);
}

void GsRegenPacket::setOption(uint32_t option, bool on) noexcept {
    if (on)
        m_word.fetch_or(option);
    else
        m_word.fetch_and(~option);
}

void GsRegenPacket::start(GsViewState& view, GsModel& model) {
    m_view = &view;
    m_model = model.handle();
    storedFlag = model.storedFlag();
    // Raised before m_awaited is set, so that an end state can't lower the count first.
    ++view.jobsInFlight();
    m_awaited = true;
}

// State and job count stay as they are; whoever handles the packet later sees the null node.
void GsRegenPacket::cancel() { m_node = nullptr; }

GsPtr<GsRegenPacket> makeRegenPacket(GsNode& node, GsViewState& view) {
    GsModel* model = toGsModel(view.walk().model);
    // A node held by id is passed on by id alone, with a null drawable; otherwise the drawable
    // itself is the entity.
    const ZxDbObjectId id = node.hasFlag(GsNodeFlag::kHeldById) ? node.objectId() : ZxDbObjectId();
    ZxGiDrawable* drawable = id.isNull() ? node.drawable() : nullptr;
    if (!model || (id.isNull() && !drawable))
        return nullptr;
    ZxDbDatabase* database = model->database() ? model->database() : id.database();
    GsPtr<GsRegenPacket> packet(new GsRegenPacket(database, id, drawable, node));
    packet->start(view, *model);
    {
        // One lock around all three reads gives the packet a consistent picture of the passes.
        GsViewWalk::Regeneration& regeneration = view.walk().regeneration;
        const std::lock_guard lock(regeneration.mutex);
        packet->setOption(GsRegenPacket::kWorldPass, regeneration.worldPass);
        packet->setOption(GsRegenPacket::kViewportPass, regeneration.viewportPass);
        packet->setOption(GsRegenPacket::kNested, regeneration.nested > 0);
    }
    packet->byBlockLinetype = view.traits().top().byBlockLinetypeNode.value;
    packet->modelToWorld = view.transforms().refreshedStackProduct(view.parameters());
    packet->drawFlags = view.traits().bundle().common().dimming;
    return packet;
}

void dispatchRegenPacket(GsRegenPacket& packet) {
    GsGlobals& globals = GsGlobals::get();
    const Spanlet::Config& config = *Spanlet::global()->config();
    // Without the thread, or with either switch off, the main thread gets the packet directly;
    // with no main thread either, nothing is dispatched.
    if (GsRegenThread* thread = globals.regenThread; thread && config.backgroundRegeneration && config.threading)
        thread->regenerate(packet);
    else if (GsMainThread* mainThread = globals.mainThread)
        mainThread->regenerate(packet);
}

namespace {

/// After a drawable has drawn, the bounds of its node are out of date.
void markBoundsStale(const ZxGiDrawable& drawable) {
    GsNode* node = findNodeForDrawable(&drawable);
    if (node && node->isKindOf(GsDrawableType::StdGenericNode))
        node->setFlag2(GsNodeFlag2::kBoundsStale);
}

} // namespace

uint32_t callViewportDrawLogicalFlags(ZxGiDrawable& drawable, ZxGiViewportDraw& draw) {
    return GsDoor::callHost([&] { return drawable.viewportDrawLogicalFlags(&draw); }, 0);
}

bool callWorldDrawUnmeasured(ZxGiDrawable& drawable, ZxGiWorldDraw& draw) {
    // The block order is tried first, and worldDraw runs only if that answers false. The fallback
    // true means that no viewport draw is asked of a drawable that failed.
    return GsDoor::callHost([&] { return GsBlockOrder::draw(drawable, draw) || drawable.worldDraw(&draw); }, true);
}

bool callWorldDraw(ZxGiDrawable& drawable, ZxGiWorldDraw& draw) {
    const bool complete = callWorldDrawUnmeasured(drawable, draw);
    markBoundsStale(drawable);
    return complete;
}

void callViewportDraw(ZxGiDrawable& drawable, ZxGiViewportDraw& draw) {
    GsDoor::callHost([&] { drawable.viewportDraw(&draw); });
    markBoundsStale(drawable);
}

// A walk holds a packet, so its ends stand here.
GsViewWalk::GsViewWalk() = default;
GsViewWalk::~GsViewWalk() = default;
