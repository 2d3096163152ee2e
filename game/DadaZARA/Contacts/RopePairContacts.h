#pragma once
#include <set>
#include <span>
#include <vector>

#include "DadaZARA/Contacts/RopeContactCache.h"

namespace DadaZARA {

class RopeActivity;
struct RopeJobs;
struct RopeSubstep;

// Rope against rope: picks the contacts of a substep from the candidate pairs, and pushes them apart one by one.
class RopePairContacts {
public:
    RopePairContacts(RopeSubstep& step, RopeActivity& activity);

    // Neighbors: also the candidates that are no contact yet, since no later build would find them in this substep.
    enum class Keep { Contacts, Neighbors };
    // With `jobs` the pairs are classified on workers; no rope may sleep then.
    void BuildResponsiveContacts(std::span<const SegmentPair> candidates, Keep keep, const RopeJobs* jobs);
    void SolveResponsivePairs();
    // The deepest contact; the search ends at the first that is too deep to stop.
    float ResponsiveContactResidual() const;
    size_t Count() const { return contacts.size(); }

    // Adds the segments that went through another rope in this substep.
    void MeasureCrossings();
    std::set<RopeContacts::Segment> ResponsiveCrossedSegments;

    RopeContactCache cache;

private:
    struct Contact {
        SegmentPair Pair;
        ContactResult Hit;
    };
    bool JoinAndWake(const SegmentPair& pair);
    size_t ResolveUpToFour(size_t first);  // returns how many are done
    void PushApart(const SegmentPair& pair, const SegmentGap& gap, float depth, float stepRadii);

    RopeSubstep& step;
    RopeActivity& activity;
    std::vector<Contact> contacts;    // in the candidates' order
    std::vector<ContactResult> hits;  // for each candidate
};

}  // namespace DadaZARA
