#include "motion/Figure.h"

#include <algorithm>
#include <cmath>
#include <glm/common.hpp>
#include <glm/geometric.hpp>
#include <glm/mat2x2.hpp>
#include <glm/trigonometric.hpp>

#include "core/Log.h"

// A pose is worked out from below: the rest, then track after track, each over what the ones before it gave. While a
// track blends, its result is mixed with the pose that was shown when the change began. So every change is soft,
// whatever was playing, and one remembered pose a track is all it takes.
namespace engine {

namespace {

template <class Item>
int IndexOf(const std::vector<Item>& list, std::string_view name) {
    const auto found = std::find_if(list.begin(), list.end(), [=](const Item& item) { return item.name == name; });
    return found == list.end() ? -1 : static_cast<int>(found - list.begin());
}

void Apply(const std::vector<TimedValue>& keys, float time, float& value) {
    if (!keys.empty()) value = ValueAt(keys, time);
}

void Apply(const std::vector<FigureColor>& keys, float time, glm::vec4& color) {
    if (keys.empty()) return;
    const int index = KeyAt(keys, time);
    const FigureColor& from = keys[std::max(index, 0)];
    color = from.color.ToVector();
    if (index < 0 || index + 1 == static_cast<int>(keys.size())) return;
    color = glm::mix(color, keys[index + 1].color.ToVector(), (time - from.time) / (keys[index + 1].time - from.time));
}

// Pictures do not mix: the new pose's show at once.
void Blend(const FigurePose& from, FigurePose& to, float share) {
    for (size_t i = 0; i < to.bones.size(); i++) {
        FigurePose::Bone& bone = to.bones[i];
        bone.shift = glm::mix(from.bones[i].shift, bone.shift, share);
        bone.turn = glm::mix(from.bones[i].turn, bone.turn, share);
        bone.scale = glm::mix(from.bones[i].scale, bone.scale, share);
    }
    for (size_t i = 0; i < to.parts.size(); i++)
        to.parts[i].color = glm::mix(from.parts[i].color, to.parts[i].color, share);
}

glm::vec2 Through(const glm::mat3x2& matrix, glm::vec2 point) {
    return matrix * glm::vec3(point, 1);
}

}  // namespace

Figure::Figure(std::shared_ptr<const FigureData> figure) : data(std::move(figure)) {
    for (const FigureBone& bone : data->bones) parents.push_back(IndexOf(data->bones, bone.parent));
    for (const FigurePart& part : data->parts) {
        partBone.push_back(IndexOf(data->bones, part.bone));
        partBend.push_back(IndexOf(data->bones, part.bend));
        rest.parts.push_back({PictureIndex(part.picture.empty() ? part.name : part.picture), part.color.ToVector()});
    }
    rest.bones.resize(data->bones.size());
    for (const FigureAnimation& animation : data->animations) {
        Channels& channel = channels.emplace_back();
        for (const auto& bone : animation.bones) channel.bones.push_back(IndexOf(data->bones, bone.name));
        for (const auto& part : animation.parts) {
            channel.parts.push_back(IndexOf(data->parts, part.name));
            auto& indices = channel.pictures.emplace_back();
            for (const FigurePicture& key : part.picture) indices.push_back(PictureIndex(key.picture));
        }
    }
    matrices.resize(data->bones.size());
    if (!data->start.empty()) Play(data->start, {.loops = true, .blend = 0});
    Update();
}

int Figure::PictureIndex(const std::string& name) {
    if (name == "-") return -1;
    const std::string full = data->pictures + name;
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

Figure::Track& Figure::TrackAt(int track) {
    const auto index = static_cast<size_t>(std::max(track, 0));
    if (index >= tracks.size()) tracks.resize(index + 1);
    return tracks[index];
}

std::shared_ptr<FigurePlay> Figure::Play(std::string_view animation, Options options) {
    auto play = MakePlay(animation, options);
    if (!play) return nullptr;
    Track& track = TrackAt(options.track);
    track.queue.clear();
    Begin(track, play, options.blend);
    return play;
}

std::shared_ptr<FigurePlay> Figure::Queue(std::string_view animation, Options options) {
    Track& track = TrackAt(options.track);
    if (!track.play) return Play(animation, options);
    auto play = MakePlay(animation, options);
    if (play) track.queue.push_back({play, options.blend});
    return play;
}

void Figure::Stop(int track, float blend) {
    TrackAt(track).queue.clear();
    Begin(TrackAt(track), nullptr, blend);
}

void Figure::Begin(Track& track, std::shared_ptr<FigurePlay> play, float blend) {
    track.from = track.pose.bones.empty() ? rest : track.pose;
    track.play = std::move(play);
    track.blend = blend;
    track.blended = 0;
}

void Figure::Advance(float seconds) {
    seconds *= speed;
    if (seconds <= 0) return;
    // Listeners may play something else on any track, so each is looked up afresh.
    for (size_t i = 0; i < tracks.size(); i++) AdvanceTrack(i, seconds);
    Update();
}

void Figure::AdvanceTrack(size_t index, float seconds) {
    tracks[index].blended += seconds;
    const std::shared_ptr<FigurePlay> play = tracks[index].play;
    if (!play) return;
    const float length = play->animation->seconds;
    const bool wasOver = !play->loops && play->time >= length;
    if (!wasOver) play->time += seconds * play->speed;
    if (play->time < length) return;
    const float over = play->time - length;
    play->time = play->loops ? std::fmod(play->time, length) : length;
    Track& track = tracks[index];
    if (!track.queue.empty()) {
        const Waiting next = track.queue.front();
        track.queue.erase(track.queue.begin());
        next.play->time = std::min(over, next.play->animation->seconds);
        Begin(track, next.play, next.blend);
    }
    if (wasOver) return;
    play->completed();
    completed(play->animation->name);
}

bool Figure::Moving() const {
    return speed != 0 && std::any_of(tracks.begin(), tracks.end(), [](const Track& track) {
               const bool plays =
                   track.play && (track.play->loops || track.play->time < track.play->animation->seconds);
               return plays || !track.queue.empty() || track.blended < track.blend;
           });
}

bool Figure::Idling() const {
    return std::ranges::all_of(tracks, [](const Track& track) {
        return (!track.play || track.play->loops) && track.queue.empty() && track.blended >= track.blend;
    });
}

void Figure::Apply(const FigurePlay& play, FigurePose& to) const {
    const FigureAnimation& animation = *play.animation;
    const Channels& channel = channels[static_cast<size_t>(&animation - data->animations.data())];
    for (size_t i = 0; i < animation.bones.size(); i++) {
        const auto& keys = animation.bones[i];
        FigurePose::Bone& bone = to.bones[channel.bones[i]];
        engine::Apply(keys.x, play.time, bone.shift.x);
        engine::Apply(keys.y, play.time, bone.shift.y);
        engine::Apply(keys.turn, play.time, bone.turn);
        engine::Apply(keys.scaleX, play.time, bone.scale.x);
        engine::Apply(keys.scaleY, play.time, bone.scale.y);
    }
    for (size_t i = 0; i < animation.parts.size(); i++) {
        const auto& keys = animation.parts[i];
        FigurePose::Part& part = to.parts[channel.parts[i]];
        engine::Apply(keys.color, play.time, part.color);
        if (const int key = KeyAt(keys.picture, play.time); key >= 0) part.picture = channel.pictures[i][key];
    }
}

void Figure::Update() {
    pose = rest;
    for (Track& track : tracks) {
        if (track.play) Apply(*track.play, pose);
        if (track.blended < track.blend) Blend(track.from, pose, track.blended / track.blend);
        track.pose = pose;
    }
    for (size_t i = 0; i < matrices.size(); i++) {
        const FigurePose::Bone& bone = pose.bones[i];
        const glm::vec2 joint(data->bones[i].x, data->bones[i].y);
        const float angle = glm::radians(bone.turn), sine = std::sin(angle), cosine = std::cos(angle);
        const glm::mat2 turned(glm::vec2(cosine, sine) * bone.scale.x, glm::vec2(-sine, cosine) * bone.scale.y);
        const glm::mat3x2 own(turned[0], turned[1], joint + bone.shift - turned * joint);
        if (parents[i] < 0) {
            matrices[i] = own;
            continue;
        }
        const glm::mat3x2& parent = matrices[parents[i]];
        const glm::mat2 around(parent[0], parent[1]);
        matrices[i] = glm::mat3x2(around * own[0], around * own[1], around * own[2] + parent[2]);
    }
}

glm::vec2 Figure::Place(int part, glm::vec2 point) const {
    point += glm::vec2(data->parts[part].x, data->parts[part].y);
    const int bone = partBone[part], bend = partBend[part];
    const glm::vec2 place = Through(matrices[bone], point);
    if (bend < 0) return place;
    const glm::vec2 from(data->bones[bone].x, data->bones[bone].y), to(data->bones[bend].x, data->bones[bend].y);
    const float share = glm::smoothstep(0.f, 1.f, glm::dot(point - from, to - from) / glm::dot(to - from, to - from));
    return glm::mix(place, Through(matrices[bend], point), share);
}

}  // namespace engine
