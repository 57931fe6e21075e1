// The modules of a primitive, the primitives of a segment, the segments of a sequence. One object can be a member of
// several lists, and of one list several times, so each membership is a node with a number of its own; results are
// asked for by node.
#pragma once

#include "core/sequence/base/object.h"

#include <deque>
#include <vector>

namespace core {

template <typename Owner, typename Member, CTestObjectHndl::ObjectType type>
class ListNode final : public CTestObjectHndl {
public:
    using OwnerType = Owner;
    using MemberType = Member;
    static constexpr ObjectType kObjectType = type;

    ListNode(CTestEnvironment* environment, const Owner* owner, Member* member)
        : CTestObjectHndl(environment, type), owner_(owner), member_(member) {}

    const Owner* owner() const { return owner_; }
    Member* member() const { return member_.get(); }

private:
    const Owner* owner_;
    Link<Member> member_;
};

class CTestModule;
class CTestPrimitive;
class CTestSegment;
class CTestSequence;
using CTestModuleList = ListNode<CTestPrimitive, CTestModule, CTestObjectHndl::ObjectType::moduleList>;
using CTestPrimitiveList = ListNode<CTestSegment, CTestPrimitive, CTestObjectHndl::ObjectType::primitiveList>;
using CTestSegmentList = ListNode<CTestSequence, CTestSegment, CTestObjectHndl::ObjectType::segmentList>;

/// Grows until it is completed, and never changes again.
template <typename Node>
class MemberList {
public:
    using Member = typename Node::MemberType;

    /// A null member completes the list, and has no node.
    const Node* add(CTestEnvironment& environment, const typename Node::OwnerType* owner, Member* member) {
        if (!member) {
            completed_ = true;
            return nullptr;
        }
        const Node& node = nodes_.emplace_back(&environment, owner, member);
        members_.push_back(member);
        return &node;
    }

    bool isCompleted() const { return completed_; }
    const std::deque<Node>& nodes() const { return nodes_; }
    const std::vector<Member*>& members() const { return members_; }

    /// The first or the last node whose member passes the test, or null.
    template <typename Test>
    const Node* find(bool forward, Test passes) const {
        for (std::size_t i = 0; i < nodes_.size(); ++i) {
            const Node& node = nodes_[forward ? i : nodes_.size() - 1 - i];
            if (passes(*node.member())) return &node;
        }
        return nullptr;
    }
    template <typename Test>
    bool any(Test passes) const {
        return find(true, passes) != nullptr;
    }

    /// Adds up over the members that stand before the node `stop`; over all if that is null.
    template <typename Count>
    int sum(const Node* stop, Count count) const {
        int total = 0;
        for (const Node& node : nodes_) {
            if (&node == stop) break;
            total += count(*node.member());
        }
        return total;
    }

private:
    std::deque<Node> nodes_; // stay where they are when the list grows
    std::vector<Member*> members_;
    bool completed_ = false;
};

} // namespace core
