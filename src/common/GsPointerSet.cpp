/*
 * Keeps up to 16 keys in one slot; the 17th turns the set into a linked list in insertion order
 * with a 31-way hash trie over it. Appending links a node into the list at once but brings it into
 * the trie later, in batches that may run on another thread. Whatever searches the trie or takes
 * it apart must therefore call fill() first, while iteration needs the list alone.
 */
#include "common/GsPointerSet.h"

#include <algorithm>

namespace {
constexpr int kBranches = 31;
constexpr int kManyLoose = 8192;
constexpr uint64_t kBasis = 0xcbf29ce484222325;
constexpr uint64_t kPrime = 0x100000001b3;

/// The values that choose the branch at each level of the trie.
class Hash {
public:
    explicit Hash(uint64_t key) : m_value((key ^ kBasis) * kPrime) {}
    // The sequence depends on the key alone, so a fresh Hash finds the same way down again, with
    // one call for each level.
    int next() {
        m_value = (m_value ^ kBasis) * kPrime;
        return static_cast<int>(m_value % kBranches);
    }

private:
    uint64_t m_value;
};
} // namespace

void GsPointerSet::Slot::add(uint64_t word) {
    if (count == 0 && capacity == 0) {
        data = word;
        count = capacity = 1;
        return;
    }
    if (count == capacity) {
        // Room grows 1, 4, 8, 12, 16; callers check full() before they add more.
        const int32_t room = capacity == 1 ? 4 : capacity + 4;
        auto* larger = new uint64_t[room]{};
        std::copy_n(words(), count, larger);
        if (capacity > 1)
            delete[] words();
        // With capacity 1 words() is the address of data itself, so the copy must be done before
        // data and capacity change.
        data = reinterpret_cast<uint64_t>(larger);
        capacity = room;
    }
    words()[count++] = word;
}

void GsPointerSet::Slot::removeAt(int i) {
    uint64_t* all = words();
    std::copy(all + i + 1, all + count, all + i);
    if (--count == 0)
        release();
}

void GsPointerSet::Slot::release() {
    if (capacity > 1)
        delete[] words();
    *this = {};
}

GsPointerSet& GsPointerSet::operator=(const GsPointerSet& other) {
    if (this != &other) {
        clear();
        for (uint64_t key : other)
            append(key);
    }
    return *this;
}

bool GsPointerSet::insertFurther(uint64_t key) {
    if (contains(key))
        return false;
    append(key);
    return true;
}

void GsPointerSet::append(uint64_t key) {
    if (!trie() && m_slot.full())
        convertToTrie();
    if (!trie()) {
        m_slot.add(key);
        return;
    }
    Trie& all = *trie();
    all.add(new Node(all.last, key));
}

void GsPointerSet::Trie::add(Node* node) {
    (last ? last->next : first) = node;
    last = node;
    ++count;
    if (!firstLoose)
        firstLoose = node;
    if (++looseCount < kManyLoose)
        return;
    // Only one batch may change the trie at a time, so the former one has to end first.
    if (filling.valid())
        filling.get();
    // The task gets its first node by value because firstLoose is reset right away. It stops by
    // count and never reads the last node's next, which the owner may be writing meanwhile.
    filling = std::async([this, from = firstLoose] { insertNodes(root, from, kManyLoose); });
    firstLoose = nullptr;
    looseCount = 0;
}

void GsPointerSet::Trie::fill() {
    if (filling.valid())
        filling.get();
    if (looseCount > 0)
        insertNodes(root, firstLoose, looseCount);
    firstLoose = nullptr;
    looseCount = 0;
}

GsPointerSet::Iterator GsPointerSet::erase(Iterator position) {
    if (!trie()) {
        const auto index = position.m_key - m_slot.words();
        m_slot.removeAt(static_cast<int>(index));
        // The later keys have moved down, so the same index now holds the next key. In an emptied
        // set words() is null, as it is for end().
        return Iterator(m_slot.words() + index * (m_slot.count > 0));
    }
    Trie& all = *trie();
    all.fill();
    Node* node = position.m_node;
    Hash hash(node->key);
    Slot* slot = &all.root;
    while (Slot* table = slot->table()) {
        // A table counts all keys below it, so each one on the way down loses one.
        --slot->count;
        slot = table + hash.next();
    }
    int i = 0;
    // The search has no bound: the position must belong to this set and not be its end.
    while (slot->node(i) != node)
        ++i;
    slot->removeAt(i);
    Node* next = node->next;
    (node->previous ? node->previous->next : all.first) = next;
    (next ? next->previous : all.last) = node->previous;
    --all.count;
    delete node;
    return Iterator(next);
}

bool GsPointerSet::erase(uint64_t key) {
    const Iterator position = find(key);
    if (position == end())
        return false;
    erase(position);
    return true;
}

void GsPointerSet::clear() {
    if (Trie* all = trie()) {
        // Waits for a running batch, which would otherwise still use the nodes deleted below.
        all->fill();
        for (Node* node = all->first; node;)
            delete std::exchange(node, node->next);
        releaseTable(all->root);
        delete all;
        m_slot = {};
    } else {
        m_slot.release();
    }
}

void GsPointerSet::convertToTrie() {
    if (trie())
        return;
    Slot keys = std::exchange(m_slot, {});
    auto* all = new Trie;
    // The root is a table from the start, even without keys, so it never has to be split as a
    // leaf.
    all->root.data = reinterpret_cast<uint64_t>(new Slot[kBranches]);
    m_slot.data = reinterpret_cast<uint64_t>(all);
    m_slot.capacity = kTrie;
    // The slot is marked as a trie by now, so append() makes list nodes of the keys, in their old
    // order.
    for (int i = 0; i < keys.count; ++i)
        append(keys.words()[i]);
    keys.release();
}

GsPointerSet::Node* GsPointerSet::findNode(const Slot& root, uint64_t key) {
    Hash hash(key);
    const Slot* slot = &root;
    while (const Slot* table = slot->table())
        slot = table + hash.next();
    for (int i = 0; i < slot->count; ++i)
        if (slot->node(i)->key == key)
            return slot->node(i);
    return nullptr;
}

void GsPointerSet::insertNode(Slot& root, Node* node) {
    Hash hash(node->key);
    Slot* slot = &root;
    int depth = 0;
    while (Slot* table = slot->table()) {
        ++slot->count;
        slot = table + hash.next();
        ++depth;
    }
    // A loop, because all 16 nodes may fall into the branch that the new node takes, which is then
    // full as well.
    while (slot->full()) {
        // The leaf becomes a table, and its nodes go one level down. They may all meet again there.
        Slot leaf = std::exchange(*slot, {});
        Slot* table = new Slot[kBranches];
        slot->data = reinterpret_cast<uint64_t>(table);
        // The new node is counted here already, since it ends up below this table: 16 + 1 = 17.
        slot->count = leaf.count + 1;
        ++depth;
        for (int i = 0; i < leaf.count; ++i) {
            Hash other(leaf.node(i)->key);
            int branch = 0;
            // Nodes don't store their hash state, so it is replayed from the key: at depth 2 the
            // second value chooses the branch.
            for (int level = 0; level < depth; ++level)
                branch = other.next();
            table[branch].add(leaf.words()[i]);
        }
        leaf.release();
        slot = table + hash.next();
    }
    slot->add(reinterpret_cast<uint64_t>(node));
}

void GsPointerSet::insertNodes(Slot& root, Node* first, int count) {
    insertNode(root, first);
    // The count includes the first node, so it must be at least 1.
    for (Node* node = first; --count > 0;)
        insertNode(root, node = node->next);
}

void GsPointerSet::releaseTable(Slot& slot) {
    Slot* table = slot.table();
    if (!table) {
        slot.release();
        return;
    }
    // Slots have no destructor that frees their arrays, so the branches go before the table. The
    // nodes stay; clear() deletes them through the list.
    for (int i = 0; i < kBranches; ++i)
        releaseTable(table[i]);
    delete[] table;
    slot = {};
}
