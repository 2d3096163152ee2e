#pragma once
#include <optional>
#include <vector>

#include "DadaZARA/Contacts/RopeContacts.h"

namespace DadaZARA {

class RopeActivity;
class RopeHandles;
struct RopeHandle;
struct RopeSubstep;

// Handle against rope. A handle is a ball around its rope's end; with an attachment depth it is a short post that
// reaches down from there, so that no rope slips through under it. Only the driven handle gives way.
class RopeHandleContacts {
public:
    RopeHandleContacts(RopeSubstep& step, RopeActivity& activity);

    // `bounds`: the segments' boxes if they are up to date; otherwise every rope near a handle is walked along.
    void BuildDrivenHandleContacts(const RopeHandles& handles, const RopeContacts* bounds);
    // The handles' whole way of this substep, or only where they are now.
    enum class Along { Path, End };
    void SolveDrivenHandleContacts(Along along);
    float Residual() const;

private:
    struct DrivenHandleContact {
        const RopeHandle* Handle;
        int Body, Edge;
        Vec3 From, To;  // the rope's end before and after its handle was driven
        float Radius;
        std::optional<SegmentGap> SweptAttachment;  // where a post touched on its way
    };
    struct Overlap {
        float depth, s, t;  // s on the handle's way, t on the segment
        Vec3 normal, gap;   // from the handle to the segment
    };

    void MeasureHandleBodyBounds(const RopeHandles& handles);
    void FindCandidates(const RopeHandle& handle, const Bounds3& box, const RopeContacts* bounds);
    void AddDrivenHandleCandidate(const RopeHandle& handle, RopeContacts::Segment segment, const Bounds3& box);
    Overlap AttachmentPenetration(const DrivenHandleContact& contact) const;
    std::optional<Overlap> Measure(const DrivenHandleContact& contact, Along along) const;
    void KeepAboveFloor(const DrivenHandleContact& contact, Overlap& overlap) const;
    void PushApart(const DrivenHandleContact& contact, const Overlap& overlap);
    int EndOf(const RopeHandle& handle) const;
    Vec3 PinOf(const RopeHandle& handle) const;

    RopeSubstep& step;
    RopeActivity& activity;
    std::vector<DrivenHandleContact> contacts;
    std::vector<RopeContacts::Segment> candidates;
    std::vector<Bounds3> ropeBounds;
};

}  // namespace DadaZARA
