#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

/// Joins triangles that share edges into strips. Used once, on the stack.
class StripBuilder {
public:
    /// Sized for about so many vertices and face-list entries.
    StripBuilder(size_t vertexCount, size_t faceListSize);

    /// The segment is the face that the triangle came from. Triangles with two equal corners are left out.
    void addTriangle(int32_t a, int32_t b, int32_t c, int32_t segment);
    bool isEmpty() const { return m_triangles.empty(); }
    /// A connectivity list of strips (see KV_Vertex_Set_Data) over all triangles, which are gone afterwards.
    std::vector<int32_t> buildStrips();

private:
    static constexpr int32_t kNone = -1;
    struct Edge {
        int32_t a, b; // a < b
        int32_t triangles[2] = {kNone, kNone};
        int32_t next = kNone;   // of the same hash
        int32_t latest = kNone; // in the first record of its ends: the last one of them, when there are more
        uint8_t valence = 0;    // triangles received so far
        bool deferred = false;
    };
    struct Triangle {
        int32_t edges[3];
        int32_t segment;
    };
    struct Pair {
        int32_t vertex, segment;
    };

    int32_t findOrAddStripEdge(int32_t i, int32_t j);
    std::vector<int32_t> collectEdgesByValence() const;
    void makeStrip(int32_t edge, std::vector<int32_t>& strips);
    void growStrip(int32_t entry, int32_t triangle, int32_t given, bool evenOnly, std::vector<Pair>& pairs);
    void take(int32_t triangle);
    void putBack(int32_t triangle);
    bool touches(int32_t edge, int32_t vertex) const { return m_edges[edge].a == vertex || m_edges[edge].b == vertex; }
    int32_t otherEnd(int32_t edge, int32_t vertex) const {
        return m_edges[edge].a == vertex ? m_edges[edge].b : m_edges[edge].a;
    }

    std::vector<Edge> m_edges;
    std::vector<Triangle> m_triangles;
    std::vector<int32_t> m_table;
    std::vector<Pair> m_forward, m_backward;
};
