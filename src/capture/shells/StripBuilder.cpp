/*
 * Joins triangles into long strips so that neighbours share vertices. Triangles are added first,
 * and each is linked to its three edges, which are found through a hash table of sorted chains.
 * Building then picks a start edge, grows a strip to both sides of it and removes each triangle it
 * uses from its edges, until no edge has one left. In the result a strip is two vertices followed
 * by a vertex and a segment for each triangle. Building empties the builder for the next set.
 */
#include "capture/shells/StripBuilder.h"

#include <algorithm>
#include <bit>

// The table size must be a power of two, because the hash is masked with size - 1: 100 vertices
// give 300, rounded up to 512. The triangle estimate fits quads, where five list entries yield two
// triangles. It only reserves room.
StripBuilder::StripBuilder(size_t vertexCount, size_t faceListSize)
    : m_table(std::max<size_t>(16, std::bit_ceil(3 * vertexCount)), kNone) {
    const size_t triangles = 2 * faceListSize / 5;
    m_triangles.reserve(triangles);
    m_edges.reserve(std::min(3 * triangles, vertexCount + triangles));
}

int32_t StripBuilder::findOrAddStripEdge(int32_t i, int32_t j) {
    // Both directions of an edge must lead to the same entry, so the lower vertex always comes
    // first.
    if (i > j)
        std::swap(i, j);
    // For ends 3 and 7 this is 10 ^ 24 = 18, which lands in slot 2 of a table of 16.
    const uint32_t hash = (uint32_t(i) + uint32_t(j)) ^ (uint32_t(i) * 8);
    int32_t* link = &m_table[hash & (m_table.size() - 1)];
    // The highest vertices come first; an edge with two triangles is followed by a further one of the same ends.
    int32_t first = kNone;
    while (*link != kNone) {
        const Edge& edge = m_edges[*link];
        if (edge.a == i && edge.b == j) {
            first = *link;
            const int32_t latest = edge.latest != kNone ? edge.latest : first;
            // An edge holds at most two triangles. A third one on the same ends gets a new edge,
            // linked right behind the latest, which keeps the chain sorted.
            if (m_edges[latest].valence < 2)
                return latest;
            link = &m_edges[latest].next;
            break;
        }
        // Chains descend, so once a lower edge turns up the wanted one can't follow; the new one
        // goes in here.
        if (edge.a < i || (edge.a == i && edge.b < j))
            break;
        link = &m_edges[*link].next;
    }
    const int32_t next = *link;
    // Must come before the push: `link` may point into m_edges, which can move when it grows.
    const int32_t added = int32_t(m_edges.size());
    *link = added;
    m_edges.push_back({i, j});
    m_edges.back().next = next;
    if (first != kNone)
        m_edges[first].latest = added;
    return added;
}

void StripBuilder::addTriangle(int32_t a, int32_t b, int32_t c, int32_t segment) {
    // A triangle with a repeated corner has no area and would give an edge with equal ends.
    if (a == b || b == c || c == a)
        return;
    const int32_t triangle = int32_t(m_triangles.size());
    m_triangles.push_back({{}, segment});
    // Edge i joins corners i and i + 1, so the edges are c-a, a-b and b-c. Each shares its second
    // corner with the following edge; makeStrip() reads the winding from that order.
    const int32_t corners[] = {c, a, b, c};
    for (int i = 0; i < 3; ++i) {
        const int32_t index = findOrAddStripEdge(corners[i], corners[i + 1]);
        Edge& edge = m_edges[index];
        edge.triangles[edge.valence++] = triangle;
        m_triangles[triangle].edges[i] = index;
    }
}

// Keeps the remaining triangle in slot 0, so an empty slot 0 means the edge is used up. Valence
// isn't lowered; it still tells how many triangles were added.
void StripBuilder::take(int32_t triangle) {
    for (const int32_t index : m_triangles[triangle].edges) {
        Edge& edge = m_edges[index];
        if (edge.triangles[0] == triangle)
            edge.triangles[0] = edge.triangles[1];
        edge.triangles[1] = kNone;
    }
}

void StripBuilder::putBack(int32_t triangle) {
    for (const int32_t index : m_triangles[triangle].edges) {
        Edge& edge = m_edges[index];
        edge.triangles[edge.triangles[0] == kNone ? 0 : 1] = triangle;
    }
}

std::vector<int32_t> StripBuilder::collectEdgesByValence() const {
    std::vector<int32_t> order;
    order.reserve(m_edges.size());
    for (const int32_t head : m_table)
        for (int32_t edge = head; edge != kNone; edge = m_edges[edge].next)
            order.push_back(edge);
    // Small sets with shared edges are reversed, with border edges in front. buildStrips() moves
    // those to the back when it meets them, so the shared edges start strips first. Larger sets
    // keep the table's order.
    const auto isInner = [&](int32_t edge) { return m_edges[edge].valence > 1; };
    if (order.size() <= 1024 && std::ranges::any_of(order, isInner)) {
        std::ranges::reverse(order);
        std::stable_partition(order.begin(), order.end(), [&](int32_t edge) { return !isInner(edge); });
    }
    return order;
}

/// Walks from triangle to triangle, each time through the edge with the newest vertex.
void StripBuilder::growStrip(int32_t entry, int32_t triangle, int32_t given, bool evenOnly, std::vector<Pair>& pairs) {
    // Entering 0-1 with 0 given, the newest vertex is 1. Triangle 0 1 2 is left through 1-2 and
    // adds 2, then triangle 1 2 3 is left through 2-3 and adds 3.
    int32_t vertex = otherEnd(entry, given);
    int32_t last = kNone;
    size_t count = 0;
    for (; triangle != kNone; triangle = m_edges[entry].triangles[0]) {
        int32_t exit = kNone;
        for (const int32_t edge : m_triangles[triangle].edges)
            if (edge != entry && touches(edge, vertex))
                exit = edge;
        vertex = otherEnd(exit, vertex);
        pairs.push_back({vertex, m_triangles[triangle].segment});
        // Taken before moving on, so slot 0 of the exit edge can only name the neighbour, or
        // nothing at the end of the strip.
        take(triangle);
        last = triangle;
        entry = exit;
        ++count;
    }
    // An odd last triangle is returned for a later strip, so that this part can be written in
    // reverse without flipping the winding.
    if (evenOnly && count % 2 != 0) {
        putBack(last);
        pairs.pop_back();
    }
}

void StripBuilder::makeStrip(int32_t start, std::vector<int32_t>& strips) {
    const auto hasSecond = [&](int32_t edge) { return m_edges[edge].triangles[1] != kNone; };
    const int32_t first = m_edges[start].triangles[0];
    const int32_t(&edges)[3] = m_triangles[first].edges;
    int32_t entry, across;
    if (hasSecond(start)) {
        entry = start;
        const auto place = std::ranges::find(edges, start) - edges;
        across = edges[(place + 1) % 3];
    } else {
        const int i = hasSecond(edges[0]) ? 0 : hasSecond(edges[1]) ? 1 : 2;
        entry = edges[i];
        across = edges[(i + 1) % 3];
    }
    // `across` touches the second end of `entry` in the triangle's winding, so u is the first end
    // and u, v, third corner runs the way the triangle was given.
    int32_t u = touches(across, m_edges[entry].a) ? m_edges[entry].b : m_edges[entry].a;
    int32_t v = otherEnd(entry, u);

    std::vector<Pair>& forward = m_forward;
    std::vector<Pair>& backward = m_backward;
    forward.clear();
    backward.clear();
    growStrip(entry, first, u, false, forward);
    bool goesBack = true;
    // Nothing continues through the edge at v. If triangle 0 1 2 has a neighbour with corner 3
    // across 0-1, the strip becomes 2 0 1 3. That is a rotation of the first triangle, so its
    // winding holds.
    if (forward.size() == 1) {
        if (m_edges[entry].triangles[0] == kNone) {
            goesBack = false;
        } else {
            // Turn the first triangle so that the strip runs through it.
            const int32_t far = forward[0].vertex;
            forward[0].vertex = v;
            growStrip(entry, m_edges[entry].triangles[0], u, false, forward);
            for (const int32_t edge : edges)
                if (touches(edge, u) && touches(edge, far))
                    entry = edge;
            v = u;
            u = far;
        }
    }
    // With an odd forward part the backward one must be even, because at least one of them has to
    // be fit for writing in reverse.
    if (goesBack && m_edges[entry].triangles[0] != kNone)
        growStrip(entry, m_edges[entry].triangles[0], v, forward.size() % 2 != 0, backward);

    const auto write = [&](int32_t vertex, int32_t segment) {
        strips.push_back(vertex);
        strips.push_back(segment);
    };
    /// One part from its end to the two vertices that both parts start from, then the other one.
    const auto writeThrough = [&](const std::vector<Pair>& reversed, int32_t near, int32_t far,
                                  const std::vector<Pair>& ahead) {
        const size_t count = reversed.size();
        if (count == 0) {
            strips.push_back(near);
            strips.push_back(far);
        } else {
            // The reversed part is even and not empty, so it has at least two pairs. Read
            // backwards, a triangle is completed two vertices later than its own, so segments
            // shift by two: with four pairs, vertex 1 carries segment 3, and `near` and `far`
            // carry segments 1 and 0.
            strips.push_back(reversed[count - 1].vertex);
            strips.push_back(reversed[count - 2].vertex);
            for (size_t i = count - 2; i-- > 0;)
                write(reversed[i].vertex, reversed[i + 2].segment);
            write(near, reversed[1].segment);
            write(far, reversed[0].segment);
        }
        for (const Pair& pair : ahead)
            write(pair.vertex, pair.segment);
    };
    // Whichever part is even goes first, in reverse, since an odd number of triangles ahead would
    // turn the others over.
    if (backward.size() % 2 == 0)
        writeThrough(backward, u, v, forward);
    else
        writeThrough(forward, v, u, backward);
    // Marks the strip's last vertex by its complement, which is negative even for vertex 0: 0
    // becomes -1 and 5 becomes -6.
    strips[strips.size() - 2] = ~strips[strips.size() - 2];
}

std::vector<int32_t> StripBuilder::buildStrips() {
    std::vector<int32_t> order = collectEdgesByValence();
    std::vector<int32_t> strips;
    strips.reserve(3 * m_triangles.size());
    std::vector<size_t> starts;
    for (size_t i = 0; i < order.size();) {
        Edge& edge = m_edges[order[i]];
        if (edge.triangles[0] == kNone) {
            ++i;
        } else if (edge.triangles[1] == kNone && !edge.deferred && i + 1 < order.size()) {
            // A border edge is a poor start: the others come first.
            edge.deferred = true;
            order.push_back(order[i++]);
        } else {
            starts.push_back(strips.size());
            // The index stays put, since the edge may still have a triangle afterwards. Each call
            // takes at least one, so the loop ends.
            makeStrip(order[i], strips);
        }
    }
    if (strips.empty())
        return strips;
    std::vector<int32_t> list;
    list.reserve(strips.size());
    size_t end = strips.size();
    // Strips are copied whole but in reverse order, the last one made first.
    for (size_t i = starts.size(); i-- > 0; end = starts[i])
        list.insert(list.end(), strips.begin() + ptrdiff_t(starts[i]), strips.begin() + ptrdiff_t(end));
    // The final segment is complemented too, which marks the end of the whole list.
    list.back() = ~list.back();
    m_triangles.clear();
    m_edges.clear();
    std::ranges::fill(m_table, kNone);
    return list;
}
