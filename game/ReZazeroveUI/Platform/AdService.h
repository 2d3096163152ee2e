#pragma once
#include <functional>
#include <string>

#include "ReZazerove/Engine.h"
#include "core/Application.h"
#include "core/Event.h"

namespace ReZazerove {

// Rewarded films, one at a time, with their report.
class AdService {
public:
    static AdService& Instance() { return Application::Current().Service<AdService>(); }
    void ShowVideoAd(const std::string& desc, Delegate<void()> onSuccess, Delegate<void()> onFail = {},
                     const std::string& videoId = "");

    std::function<std::string()> CurrentPageProvider;  // the page on screen, for the reports
    std::string GetCurrentPageName() const;
    Event<const std::string&> OnVideoAdStarted, OnVideoAdFinished, OnVideoAdFailed;

private:
    bool isShowingVideo = false;
};

}  // namespace ReZazerove
