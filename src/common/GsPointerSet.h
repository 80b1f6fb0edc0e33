#pragma once

#include "common/GsSmallMemory.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <future>
#include <iterator>
#include <utility>

/// Set of pointers or 64-bit ids that keeps the order of insertion: no allocation for one key, a short array up to 16,
/// then a list with a hash trie over it. Holds no references and never follows a key. The owner locks.
class GsPointerSet {
    struct Node : GsSmallObject {
        Node(Node* previous, uint64_t key) : previous(previous), next(nullptr), key(key) {}
        Node* previous;
        Node* next;
        uint64_t key;
    };

public:
    /// Adding keys moves positions only while the set has 16 keys or fewer.
    class Iterator {
    public:
        using iterator_category = std::forward_iterator_tag;
        using value_type = uint64_t;
        using difference_type = ptrdiff_t;
        using pointer = const uint64_t*;
        using reference = uint64_t;

        Iterator() = default;
        uint64_t operator*() const { return m_node ? m_node->key : *m_key; }
        Iterator& operator++() {
            if (m_node)
                m_node = m_node->next;
            else
                ++m_key;
            return *this;
        }
        Iterator operator++(int) { return std::exchange(*this, ++Iterator(*this)); }
        friend bool operator==(const Iterator&, const Iterator&) = default;

    private:
        friend class GsPointerSet;
        explicit Iterator(const uint64_t* key) : m_key(key) {}
        explicit Iterator(Node* node) : m_node(node) {}
        const uint64_t* m_key = nullptr;
        Node* m_node = nullptr;
    };

    GsPointerSet() = default;
    GsPointerSet(const GsPointerSet& other) { *this = other; }
    GsPointerSet(GsPointerSet&& other) noexcept : m_slot(std::exchange(other.m_slot, {})) {}
    GsPointerSet& operator=(const GsPointerSet& other);
    GsPointerSet& operator=(GsPointerSet&& other) noexcept {
        std::swap(m_slot, other.m_slot);
        return *this;
    }
    ~GsPointerSet() {
        if (m_slot.capacity != 0 && m_slot.capacity != 1)
            clear();
    }

    Iterator begin() const { return trie() ? Iterator(trie()->first) : Iterator(m_slot.words()); }
    Iterator end() const {
        return trie() ? Iterator(static_cast<Node*>(nullptr)) : Iterator(m_slot.words() + m_slot.count);
    }
    size_t size() const { return trie() ? trie()->count : m_slot.count; }
    bool empty() const { return size() == 0; }

    Iterator find(uint64_t key) const {
        if (Trie* all = trie()) {
            all->fill();
            return Iterator(findNode(all->root, key));
        }
        const uint64_t* keys = m_slot.words();
        return Iterator(std::find(keys, keys + m_slot.count, key));
    }
    bool contains(uint64_t key) const {
        return m_slot.capacity == 1 ? m_slot.data == key && m_slot.count == 1 : find(key) != end();
    }
    /// False when the key is there already.
    bool insert(uint64_t key) {
        if (m_slot.capacity != 0 || m_slot.data != 0)
            return insertFurther(key);
        m_slot = {key, 1, 1};
        return true;
    }
    /// Adds a key that the caller knows to be absent.
    void append(uint64_t key);
    /// Answers the position of the next key.
    Iterator erase(Iterator position);
    bool erase(uint64_t key);
    void clear();
    /// Prepares for many keys.
    void convertToTrie();

    Iterator find(const void* key) const { return find(reinterpret_cast<uintptr_t>(key)); }
    bool contains(const void* key) const { return contains(reinterpret_cast<uintptr_t>(key)); }
    bool insert(const void* key) { return insert(reinterpret_cast<uintptr_t>(key)); }
    void append(const void* key) { append(reinterpret_cast<uintptr_t>(key)); }
    bool erase(const void* key) { return erase(reinterpret_cast<uintptr_t>(key)); }

private:
    /// Up to 16 words, one of them in place. Holds the set's keys, or the nodes of a leaf of the trie; a table of the
    /// trie is a slot without capacity whose data are 31 further slots and whose count is that of all keys below.
    struct Slot {
        uint64_t data = 0;
        int32_t count = 0;
        int32_t capacity = 0;

        uint64_t* words() { return capacity == 1 ? &data : reinterpret_cast<uint64_t*>(data); }
        const uint64_t* words() const { return const_cast<Slot*>(this)->words(); }
        Slot* table() const { return capacity == 0 ? reinterpret_cast<Slot*>(data) : nullptr; }
        Node* node(int i) const { return reinterpret_cast<Node*>(words()[i]); }
        bool full() const { return count == 16; }
        void add(uint64_t word);
        void removeAt(int i);
        void release();
    };
    struct Trie {
        Node* first = nullptr;
        Node* last = nullptr;
        size_t count = 0;
        Slot root;
        Node* firstLoose = nullptr; ///< from here on the nodes aren't below the root yet
        int looseCount = 0;
        std::future<void> filling; ///< another thread brings many of them in, while the owner goes on appending

        void add(Node* node);
        /// All keys are below the root then: before anybody looks for one.
        void fill();
    };

    static constexpr int32_t kTrie = -1; ///< capacity of the set's own slot while its data is a Trie

    Trie* trie() const { return m_slot.capacity == kTrie ? reinterpret_cast<Trie*>(m_slot.data) : nullptr; }
    bool insertFurther(uint64_t key);
    static Node* findNode(const Slot& root, uint64_t key);
    static void insertNode(Slot& root, Node* node);
    static void insertNodes(Slot& root, Node* first, int count);
    static void releaseTable(Slot& slot);

    Slot m_slot;
};

/// The same with typed pointers.
template <typename T>
class GsPointerSetOf : private GsPointerSet {
public:
    class Iterator {
    public:
        using iterator_category = std::forward_iterator_tag;
        using value_type = T*;
        using difference_type = ptrdiff_t;
        using pointer = T* const*;
        using reference = T*;

        Iterator() = default;
        explicit Iterator(GsPointerSet::Iterator position) : m_position(position) {}
        T* operator*() const { return reinterpret_cast<T*>(*m_position); }
        Iterator& operator++() {
            ++m_position;
            return *this;
        }
        Iterator operator++(int) { return Iterator(m_position++); }
        friend bool operator==(const Iterator&, const Iterator&) = default;

    private:
        friend class GsPointerSetOf;
        GsPointerSet::Iterator m_position;
    };

    Iterator begin() const { return Iterator(GsPointerSet::begin()); }
    Iterator end() const { return Iterator(GsPointerSet::end()); }
    using GsPointerSet::clear;
    using GsPointerSet::convertToTrie;
    using GsPointerSet::empty;
    using GsPointerSet::size;
    bool contains(const T* object) const { return GsPointerSet::contains(object); }
    bool insert(T* object) { return GsPointerSet::insert(object); }
    void append(T* object) { GsPointerSet::append(object); }
    bool erase(const T* object) { return GsPointerSet::erase(object); }
    Iterator erase(Iterator position) { return Iterator(GsPointerSet::erase(position.m_position)); }
};
