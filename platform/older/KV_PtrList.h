#pragma once

/// Singly linked pointer list; users may walk and link the nodes themselves.
template <class T>
class KV_PtrList {
public:
    struct Node {
        Node* next = nullptr;
        T* item = nullptr;
    };
    Node* head = nullptr;
    Node* tail = nullptr;
    bool ownsItems = false; ///< the list deletes its items

    KV_PtrList() = default;
    KV_PtrList(const KV_PtrList&) = delete;
    KV_PtrList& operator=(const KV_PtrList&) = delete;
    ~KV_PtrList() {
        while (head) {
            Node* node = head;
            head = node->next;
            drop(node);
        }
    }

    void append(T* item) {
        Node* node = new Node{nullptr, item};
        (tail ? tail->next : head) = node;
        tail = node;
    }
    /// Unlinks the first node of the item.
    bool remove(T* item) {
        Node* before = nullptr;
        for (Node* node = head; node; before = node, node = node->next) {
            if (node->item != item)
                continue;
            (before ? before->next : head) = node->next;
            if (tail == node)
                tail = before;
            drop(node);
            return true;
        }
        return false;
    }

private:
    void drop(Node* node) {
        if (ownsItems)
            delete node->item;
        delete node;
    }
};
