#pragma once
#include <string>
#include <string_view>

#include "MainGame/MainGame.h"
#include "core/Event.h"
#include "core/OwnTask.h"

// The badges of achievements, sign-in and training follow their data services from Initialize, which may be called
// again, until Dispose, which puts them out.
namespace MainGame {

class AuthorityFetch;

class RedDotService : public Object {
public:
    void Dispose();

protected:
    struct Badge {
        std::string_view service, node, subject;  // the first and the last are for the log
    };
    explicit RedDotService(Badge badge) : badge(badge) {}
    void SetRedDot(int count, std::string_view reason) const;  // nothing while it does not follow

    const Badge badge;
    bool isFollowing = false;
    OwnTask refreshing;
};

// One whose count is in a cache that it has fetched.
class FetchedRedDotService : public RedDotService {
public:
    void Initialize();

protected:
    struct Source {
        AuthorityFetch& fetch;
        Event<>& changed;
        int (*count)();
        std::string_view fetchedReason, unavailableLine;
    };
    FetchedRedDotService(Badge badge, Source source) : RedDotService(badge), source(source) {}

private:
    void OnStateChanged() { SetRedDot(source.count(), "服务通道"); }
    Task RefreshFromServer();

    const Source source;
};

// The achievements that can be claimed.
class AchievementRedDotService : public FetchedRedDotService {
public:
    static AchievementRedDotService& Current();
    AchievementRedDotService();
};

// 1 while today's sign-in is open.
class SigninRedDotService : public FetchedRedDotService {
public:
    static SigninRedDotService& Current();
    SigninRedDotService();
};

// 1 while the player's own training waits for its video.
class TrainRedDotService : public RedDotService {
public:
    static TrainRedDotService& Current();
    TrainRedDotService();
    void Initialize();

private:
    void ApplyFromCache(std::string_view reason) const;
};

}  // namespace MainGame
