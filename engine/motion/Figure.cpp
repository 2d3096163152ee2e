/*
 * Plays keyed animations on a tree of bones. The constructor turns the names of bones, parts and
 * pictures into indices once, so that later steps need no lookups by name for them. Advance moves
 * the clock of the present playing, hands over to the queue at its end, and has Update rebuild the
 * pose and from it one matrix per bone, which Place reads.
 */
#include "motion/Figure.h"

#include <algorithm>
#include <cmath>
#include <glm/common.hpp>
#include <glm/mat2x2.hpp>
#include <glm/trigonometric.hpp>

#include "core/Log.h"

// A pose is the rest with the animation over it. While it blends, that is mixed with the pose that was shown when the
// change began. So every change is soft, whatever was playing, and one remembered pose is all it takes.
namespace engine {

namespace {

template <class Item>
int IndexOf(const std::vector<Item>& list, std::string_view name) {
    const auto found = std::find_if(list.begin(), list.end(), [=](const Item& item) { return item.name == name; });
    return found == list.end() ? -1 : static_cast<int>(found - list.begin());
}

// A channel without keys leaves the resting value alone, so an animation need only name what it
// moves.
void Apply(const std::vector<TimedValue>& keys, float time, float& value) {
    if (!keys.empty()) value = ValueAt(keys, time);
}

void Apply(const std::vector<FigureColor>& keys, float time, glm::vec4& color) {
    if (keys.empty()) return;
    const int index = KeyAt(keys, time);
    const FigureColor& from = keys[std::max(index, 0)];
    color = from.color.ToVector();
    // Before the first key its color holds already, and after the last key that one stays. In
    // between it mixes: white at 0 and transparent white at 1 give an alpha of 0.5 at 0.5.
    if (index < 0 || index + 1 == static_cast<int>(keys.size())) return;
    color = glm::mix(color, keys[index + 1].color.ToVector(), (time - from.time) / (keys[index + 1].time - from.time));
}

// Pictures do not mix: the new pose's show at once.
void Blend(const FigurePose& from, FigurePose& to, float share) {
    for (size_t i = 0; i < to.bones.size(); i++) {
        FigurePose::Bone& bone = to.bones[i];
        bone.shift = glm::mix(from.bones[i].shift, bone.shift, share);
        // Angles mix as plain numbers, not the shorter way round: half way from 350 to 10 is 180.
        bone.turn = glm::mix(from.bones[i].turn, bone.turn, share);
        bone.scale = glm::mix(from.bones[i].scale, bone.scale, share);
    }
    for (size_t i = 0; i < to.parts.size(); i++)
        to.parts[i].color = glm::mix(from.parts[i].color, to.parts[i].color, share);
}

}  // namespace

Figure::Figure(std::shared_ptr<const FigureData> figure) : data(std::move(figure)) {
    // A parent that is not found becomes -1, which Update takes for a root.
    for (const FigureBone& bone : data->bones) parents.push_back(IndexOf(data->bones, bone.parent));
    for (const FigurePart& part : data->parts) {
        partBone.push_back(IndexOf(data->bones, part.bone));
        rest.parts.push_back({PictureIndex(part.picture.empty() ? part.name : part.picture), part.color.ToVector()});
    }
    rest.bones.resize(data->bones.size());
    for (const FigureAnimation& animation : data->animations) {
        // Runs parallel to data->animations; Apply relies on equal positions.
        Channels& channel = channels.emplace_back();
        for (const auto& bone : animation.bones) channel.bones.push_back(IndexOf(data->bones, bone.name));
        for (const auto& part : animation.parts) {
            channel.parts.push_back(IndexOf(data->parts, part.name));
            auto& indices = channel.pictures.emplace_back();
            for (const FigurePicture& key : part.picture) indices.push_back(PictureIndex(key.picture));
        }
    }
    // Has to come before Play, because Begin copies the pose into `from`.
    pose = rest;
    matrices.resize(data->bones.size());
    if (!data->start.empty()) Play(data->start, {.loops = true, .blend = 0});
    Update();
}

int Figure::PictureIndex(const std::string& name) {
    if (name == "-") return -1;
    const std::string full = data->pictures + name;
    // Each full name is kept once, so parts and keys that show the same picture share an index.
    const auto known = std::find(pictures.begin(), pictures.end(), full);
    if (known != pictures.end()) return static_cast<int>(known - pictures.begin());
    pictures.push_back(full);
    return static_cast<int>(pictures.size()) - 1;
}

std::shared_ptr<FigurePlay> Figure::MakePlay(std::string_view animation, const Options& options) const {
    const FigureAnimation* found = data->Find(animation);
    if (!found) {
        Log::Warning("[Figure] There is no animation \"{}\"", animation);
        return nullptr;
    }
    auto play = std::make_shared<FigurePlay>();
    play->animation = found;
    play->loops = options.loops;
    return play;
}

std::shared_ptr<FigurePlay> Figure::Play(std::string_view animation, Options options) {
    auto next = MakePlay(animation, options);
    // Leaves before the queue is cleared: an unknown name disturbs nothing that plays or waits.
    if (!next) return nullptr;
    queue.clear();
    Begin(next, options.blend);
    return next;
}

std::shared_ptr<FigurePlay> Figure::Queue(std::string_view animation, Options options) {
    if (!play) return Play(animation, options);
    auto next = MakePlay(animation, options);
    if (next) queue.push_back({next, options.blend});
    return next;
}

void Figure::Begin(std::shared_ptr<FigurePlay> next, float seconds) {
    from = pose;
    play = std::move(next);
    blend = seconds;
    // At a handover from the queue this comes after AdvancePlay has counted the step, so with a
    // blend the new playing's first frame shows exactly `from`.
    blended = 0;
}

void Figure::Advance(float seconds) {
    seconds *= speed;
    if (seconds <= 0) return;
    AdvancePlay(seconds);
    Update();
}

void Figure::AdvancePlay(float seconds) {
    blended += seconds;
    const std::shared_ptr<FigurePlay> now = play;  // listeners may play something else
    if (!now) return;
    const float length = now->animation->seconds;
    // A playing that is over stays in `play` and holds its last pose. This lets the queue still
    // start behind it, without telling the listeners again.
    const bool wasOver = !now->loops && now->time >= length;
    if (!wasOver) now->time += seconds;
    if (now->time < length) return;
    const float over = now->time - length;
    // A loop of 2 seconds that reaches 2.5 goes on at 0.5. A step across several rounds still
    // reports one completion.
    now->time = now->loops ? std::fmod(now->time, length) : length;
    if (!queue.empty()) {
        // A copy, since erasing destroys the entry in the queue.
        const Waiting next = queue.front();
        queue.erase(queue.begin());
        // The time past the end is not lost: at 1.1 of 1 second the next one starts at 0.1.
        next.play->time = std::min(over, next.play->animation->seconds);
        Begin(next.play, next.blend);
    }
    if (wasOver) return;
    // Listeners come last, when the queue has moved on, so a Play from one of them replaces the
    // successor, and the Update in Advance already shows it.
    now->completed();
    completed(now->animation->name);
}

bool Figure::Moving() const {
    const bool plays = play && (play->loops || play->time < play->animation->seconds);
    // A waiting entry counts as movement even behind a playing that is over, because the next
    // Advance starts it.
    return speed != 0 && (plays || !queue.empty() || blended < blend);
}

bool Figure::Idling() const {
    return (!play || play->loops) && queue.empty() && blended >= blend;
}

void Figure::Apply() {
    const FigureAnimation& animation = *play->animation;
    // The position follows from the address, which works because `animation` points into this very
    // vector.
    const Channels& channel = channels[static_cast<size_t>(&animation - data->animations.data())];
    for (size_t i = 0; i < animation.bones.size(); i++) {
        const auto& keys = animation.bones[i];
        FigurePose::Bone& bone = pose.bones[channel.bones[i]];
        engine::Apply(keys.x, play->time, bone.shift.x);
        engine::Apply(keys.y, play->time, bone.shift.y);
        engine::Apply(keys.turn, play->time, bone.turn);
        engine::Apply(keys.scaleX, play->time, bone.scale.x);
        engine::Apply(keys.scaleY, play->time, bone.scale.y);
    }
    for (size_t i = 0; i < animation.parts.size(); i++) {
        const auto& keys = animation.parts[i];
        FigurePose::Part& part = pose.parts[channel.parts[i]];
        engine::Apply(keys.color, play->time, part.color);
        // Unlike a color, a picture waits for its first key: with "0.5 smile" the resting picture
        // shows until 0.5.
        if (const int key = KeyAt(keys.picture, play->time); key >= 0) part.picture = channel.pictures[i][key];
    }
}

void Figure::Update() {
    // Starting from the rest each time lets go of whatever an earlier animation moved and this one
    // does not mention.
    pose = rest;
    if (play) Apply();
    // `from` is empty until the first Begin, but both counters are 0 until then, so it is not
    // read. A blend of 0 skips the division as well.
    if (blended < blend) Blend(from, pose, blended / blend);
    // Loading makes sure that parents stand before their children, so a parent's matrix is already
    // of this frame.
    for (size_t i = 0; i < matrices.size(); i++) {
        const FigurePose::Bone& bone = pose.bones[i];
        const glm::vec2 joint(data->bones[i].x, data->bones[i].y);
        const float angle = glm::radians(bone.turn), sine = std::sin(angle), cosine = std::cos(angle);
        const glm::mat2 turned(glm::vec2(cosine, sine) * bone.scale.x, glm::vec2(-sine, cosine) * bone.scale.y);
        // Turns and scales about the joint, then shifts. With the joint at (50, 100) and a turn of
        // 90, the point (50, 80) lies (0, -20) from it, which becomes (20, 0), so it lands on (70,
        // 100).
        const glm::mat3x2 own(turned[0], turned[1], joint + bone.shift - turned * joint);
        if (parents[i] < 0) {
            matrices[i] = own;
            continue;
        }
        const glm::mat3x2& parent = matrices[parents[i]];
        const glm::mat2 around(parent[0], parent[1]);
        // The bone's own movement comes first, then the parent's, whose matrix already holds those
        // of its ancestors.
        matrices[i] = glm::mat3x2(around * own[0], around * own[1], around * own[2] + parent[2]);
    }
}

glm::vec2 Figure::Place(int part, glm::vec2 point) const {
    const FigurePart& placed = data->parts[part];
    // The part's corner brings the point from the picture into the drawing; the 1 lets the matrix
    // add its shift.
    return matrices[partBone[part]] * glm::vec3(placed.x + point.x, placed.y + point.y, 1);
}

}  // namespace engine
