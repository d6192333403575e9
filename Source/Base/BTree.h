#pragma once
#include <algorithm>

#include "Base/Assert.h"
#include "Base/BlockPool.h"

// Items in order, in memory. The tree keeps copies that never move until they are removed. Items that
// compare equal stand in the order in which they came. No locks: the owner guards a tree.
//
//   CBTree<Range> byOffset([](const Range& a, const Range& b) { return a.offset < b.offset ? -1 : a.offset > b.offset;
//   }); byOffset.Insert({0, 512}); CBTree<Range>::CWalk walk(byOffset); while (const Range* range = walk.Next()) ...

template <class T>
class CBTree {
    static_assert(std::is_trivially_copyable_v<T>);
    static constexpr u32 MAX_ITEMS = 16;
    static constexpr u32 MIN_ITEMS = 8;  // of every node but the root
    static constexpr u32 MAX_DEPTH = 12;

    // children[i] holds what lies between items[i - 1] and items[i]; a leaf has none.
    struct Node {
        u32 count = 0;
        Node* children[MAX_ITEMS + 1] = {};
        T* items[MAX_ITEMS] = {};
        bool IsLeaf() const { return !children[0]; }
    };

public:
    using Compare = i32 (*)(const T& a, const T& b);  // negative, 0 or positive, as a lies before b

    explicit CBTree(Compare compare) : m_compare(compare) {}
    ~CBTree() { Clear(); }
    CBTree(const CBTree&) = delete;
    CBTree& operator=(const CBTree&) = delete;

    bool IsEmpty() const { return !m_root; }
    void Insert(const T& item) {
        ASSERT(!m_iterators);
        if (!m_root) m_root = new Node;
        Split split{m_pool.template New<T>(item), nullptr};
        if (!InsertInto(m_root, &split)) return;
        Node* root = new Node;
        root->count = 1;
        root->items[0] = split.item;
        root->children[0] = m_root;
        root->children[1] = split.right;
        m_root = root;
    }
    bool Remove(const T& key) {  // one item that compares equal; false when there is none
        ASSERT(!m_iterators);
        if (!m_root) return false;
        T* removed = RemoveFrom(m_root, key);
        if (removed) m_pool.Delete(removed);
        if (!m_root->count) {
            Node* root = m_root;
            m_root = root->children[0];
            delete root;
        }
        return removed;
    }
    // `where(item)` answers negative, 0 or positive, as what is sought lies before the item, is the item,
    // or lies behind it. It may follow another rule than the tree's, as long as both agree.
    template <class Where>
    const T* Find(const Where& where) const {
        for (const Node* node = m_root; node;) {
            const Position at = Search(node, where);
            if (at.isFound) return node->items[at.index - 1];
            node = node->children[at.index];
        }
        return nullptr;
    }
    void Clear() {
        ASSERT(!m_iterators);
        if (m_root) DeleteNode(m_root);
        m_root = nullptr;
        m_pool.Release();
    }

    // Goes through all items, from the first or, backwards, from the last. The tree can't change meanwhile.
    class CWalk {
    public:
        explicit CWalk(CBTree& tree, bool forward = true) : m_tree(&tree), m_forward(forward) {
            ++tree.m_iterators;
            Descend(tree.m_root);
        }
        ~CWalk() { Detach(); }
        CWalk(const CWalk&) = delete;
        CWalk& operator=(const CWalk&) = delete;

        const T* Next() {  // null at the end, where the tree is let go
            while (m_depth) {
                Step& step = m_steps[m_depth - 1];
                const bool isDone = m_forward ? step.index == step.node->count : !step.index;
                if (isDone) {
                    --m_depth;
                    continue;
                }
                const u32 item = m_forward ? step.index++ : --step.index;
                Node* node = step.node;
                Descend(node->children[m_forward ? item + 1 : item]);
                return node->items[item];
            }
            Detach();
            return nullptr;
        }

    private:
        struct Step {
            Node* node;
            u32 index;  // forwards the next item, backwards the last one given out
        };
        void Descend(Node* node) {
            for (; node; node = node->children[m_forward ? 0 : node->count]) {
                ASSERT(m_depth < MAX_DEPTH);
                m_steps[m_depth++] = {node, m_forward ? 0 : node->count};
            }
        }
        void Detach() {
            if (m_tree) --m_tree->m_iterators;
            m_tree = nullptr;
        }

        CBTree* m_tree;
        bool m_forward;
        u32 m_depth = 0;
        Step m_steps[MAX_DEPTH];
    };

private:
    struct Position {
        u32 index;     // how many items lie before what is sought, or are it
        bool isFound;  // the last of them is it
    };
    struct Split {  // what a node hands up: an item and the node behind it
        T* item;
        Node* right;
    };

    template <class Where>
    static Position Search(const Node* node, const Where& where) {
        u32 low = 0;
        u32 high = node->count;
        bool isFound = false;
        while (low < high) {
            const u32 middle = (low + high) / 2;
            const i32 order = where(*node->items[middle]);
            if (order < 0) {
                high = middle;
            } else {
                low = middle + 1;
                isFound = !order;
            }
        }
        return {low, isFound};
    }

    static void InsertAt(Node* node, u32 index, const Split& split) {
        std::copy_backward(node->items + index, node->items + node->count, node->items + node->count + 1);
        std::copy_backward(node->children + index + 1, node->children + node->count + 1,
                           node->children + node->count + 2);
        node->items[index] = split.item;
        node->children[index + 1] = split.right;
        ++node->count;
    }
    static void EraseAt(Node* node, u32 index) {  // the item and the child behind it
        std::copy(node->items + index + 1, node->items + node->count, node->items + index);
        std::copy(node->children + index + 2, node->children + node->count + 1, node->children + index + 1);
        --node->count;
    }

    // True when the node was split: `split` then holds what the parent has to take.
    bool InsertInto(Node* node, Split* split) {
        const T& item = *split->item;
        const u32 index = Search(node, [&](const T& other) { return m_compare(item, other); }).index;
        if (!node->IsLeaf() && !InsertInto(node->children[index], split)) return false;
        if (node->count < MAX_ITEMS) {
            InsertAt(node, index, *split);
            return false;
        }
        // Of the 17 items 8 stay, one goes up and 8 move to a new node.
        const bool isBehind = index > MIN_ITEMS;
        const u32 keep = MIN_ITEMS + isBehind;
        Node* right = new Node;
        right->count = MAX_ITEMS - keep;
        std::copy(node->items + keep, node->items + MAX_ITEMS, right->items);
        std::copy(node->children + keep + 1, node->children + MAX_ITEMS + 1, right->children + 1);
        node->count = keep;
        if (isBehind)
            InsertAt(right, index - keep, *split);
        else
            InsertAt(node, index, *split);
        right->children[0] = node->children[node->count];
        --node->count;
        *split = {node->items[node->count], right};
        return true;
    }

    T* RemoveFrom(Node* node, const T& key) {
        const Position at = Search(node, [&](const T& other) { return m_compare(key, other); });
        T* removed = at.isFound ? node->items[at.index - 1] : nullptr;
        if (node->IsLeaf()) {
            if (removed) EraseAt(node, at.index - 1);
            return removed;
        }
        if (removed)
            node->items[at.index - 1] = RemoveFirst(node->children[at.index]);  // the next one in order
        else
            removed = RemoveFrom(node->children[at.index], key);
        Refill(node, at.index);
        return removed;
    }
    T* RemoveFirst(Node* node) {
        T* item = node->items[0];
        if (node->IsLeaf()) {
            EraseAt(node, 0);
        } else {
            item = RemoveFirst(node->children[0]);
            Refill(node, 0);
        }
        return item;
    }

    // Gives a child that holds too little an item of its neighbour, or joins the two.
    void Refill(Node* node, u32 index) {
        Node* child = node->children[index];
        if (child->count >= MIN_ITEMS) return;
        Node* left = index ? node->children[index - 1] : nullptr;
        Node* right = index < node->count ? node->children[index + 1] : nullptr;
        if (left && left->count > MIN_ITEMS) {
            std::copy_backward(child->items, child->items + child->count, child->items + child->count + 1);
            std::copy_backward(child->children, child->children + child->count + 1, child->children + child->count + 2);
            child->items[0] = node->items[index - 1];
            child->children[0] = left->children[left->count];
            ++child->count;
            node->items[index - 1] = left->items[--left->count];
        } else if (right && right->count > MIN_ITEMS) {
            child->items[child->count] = node->items[index];
            child->children[++child->count] = right->children[0];
            node->items[index] = right->items[0];
            right->children[0] = right->children[1];
            EraseAt(right, 0);
        } else {
            Join(node, left ? index - 1 : index);
        }
    }
    void Join(Node* node, u32 index) {  // the children on both sides of an item, and the item
        Node* left = node->children[index];
        Node* right = node->children[index + 1];
        left->items[left->count++] = node->items[index];
        std::copy(right->items, right->items + right->count, left->items + left->count);
        std::copy(right->children, right->children + right->count + 1, left->children + left->count);
        left->count += right->count;
        delete right;
        EraseAt(node, index);
    }

    void DeleteNode(Node* node) {
        if (!node->IsLeaf())
            for (u32 i = 0; i <= node->count; ++i)
                DeleteNode(node->children[i]);
        delete node;
    }

    Compare m_compare;
    Node* m_root = nullptr;
    CBlockPool m_pool;
    u32 m_iterators = 0;
};
