/*
 * Turns message codes from the server into text for the player. There are three sources: a fixed
 * table bound to occasions, templates read from a configuration document, and localization texts
 * keyed by the message itself. Apply loads the templates through Initialize; Render tries them
 * first and then falls back to localization. A code without a text is no error but gives an empty
 * result, which the caller has to handle. The templates live in the instance that Current()
 * returns.
 */
#include "MainGame/Core/ServerMessageResolver.h"

#include <pugixml.hpp>

#include "ReZazerove/ServiceContainer.h"
#include "ReZazeroveUI/Localization/LocalizationModule.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/formats/Format.h"

namespace MainGame {

ServerMessageResolver::ServerMessageResolver()
    : Table({.name = "ServerMessageResolver", .configNames = {DataConfig::ServerMessages}, .required = 0}) {}

std::string_view ServerMessageResolver::OwnText(std::string_view messageCode, Occasion occasion) {
    // Occasions are bits, so one row can serve several of them, and this value matches each of the
    // three.
    constexpr unsigned Anywhere = UsingAnItem | GettingEnergy | StartingARound;
    struct Own {
        std::string_view code, text;
        unsigned occasions;
    };
    static constexpr Own Texts[] = {
        {"AuthMessages.LOGIN_EXPIRED", "登录已失效，请重新登录", Anywhere},
        {"AuthMessages.YOUR_USER_TOKEN_HAS_EXPIRED_PLEASE_LOG_IN_AGAIN", "登录已失效，请重新登录", Anywhere},
        {"EnergyMessages.INVALID_EVENT", "请求参数有误，请重试", Anywhere},
        {"AssetMessages.LIFE_EXHAUSTED", "玩家生命已耗尽，无法使用道具", UsingAnItem},
        {"CommonMessages.ITEM_QUANTITY_INSUFFICIENT", "道具数量不足", UsingAnItem | GettingEnergy},
        {"AssetMessages.INVENTORY_ITEM_UNAVAILABLE", "道具不存在或已用尽", UsingAnItem | GettingEnergy},
        {"EnergyMessages.CLAIMS_PAUSED", "暂时无法领取体力，请稍后再试", GettingEnergy},
        {"EnergyMessages.VIDEO_INCOMPLETE", "视频未完整播放，无法领取", GettingEnergy},
        {"EnergyMessages.EVENT_CONFLICT", "请求状态异常，请重试", GettingEnergy | StartingARound},
        {"SystemMessages.IDEMPOTENCY_KEY_REUSED_WITH_DIFFERENT_PAYLOAD", "请求状态异常，请重试",
         GettingEnergy | StartingARound},
        {"ValidationMessages.JSON_OBJECT_REQUIRED", "请求参数有误，请重试", StartingARound},
        {"EnergyMessages.ENERGY_INSUFFICIENT", "体力不足，无法开始新的一局", StartingARound},
        {"SceneMessages.ENERGY_INSUFFICIENT", "体力不足，无法开始新的一局", StartingARound},
        {"SceneMessages.SCENE_LOCKED", "场景未解锁", StartingARound},
        {"StageMessages.SCENE_LOCKED", "场景未解锁", StartingARound},
    };
    // Code and occasion must both fit: "CommonMessages.ITEM_QUANTITY_INSUFFICIENT" has a text for
    // using an item, but yields an empty view when a round is started.
    for (const Own& own : Texts)
        if (own.code == messageCode && (own.occasions & occasion)) return own.text;
    return {};
}

size_t ServerMessageResolver::LoadedCount() {
    return Current().templates.size();
}

bool ServerMessageResolver::Apply(const Roots& roots) {
    // Needs at least one root. Initialize fills the templates of Current(), so the result below is
    // meaningful only when this object is that instance.
    Initialize(roots.front());
    return !templates.empty();
}

void ServerMessageResolver::Initialize(const pugi::xml_node& root) {
    auto& templates = Current().templates;
    // Emptied before the root is checked, so a reload with an empty document leaves no old
    // templates behind.
    templates.clear();
    if (!root) return Log::Warning("[ServerMessageResolver] 模板配置为空，服务端消息将回退原 ErrorMessage。");
    struct Walker : pugi::xml_tree_walker {
        RowsBy<std::string, MessageTemplate>& templates;
        int found = 0;
        explicit Walker(RowsBy<std::string, MessageTemplate>& templates) : templates(templates) {}
        // Called for nodes at every depth, so rows may be nested. It returns true even for a row
        // it skips, because false would end the whole traversal.
        bool for_each(pugi::xml_node& element) override {
            const std::string code = element.attribute("Code").value(), text = element.attribute("Text").value();
            if (code.empty() || text.empty()) return true;
            // A later row with the same code replaces the earlier one, though `found` counts both.
            // Missing or unreadable Args become 0, and the text is then used without formatting.
            templates[code] = {text, ParseInt(element.attribute("Args").value()).value_or(0)};
            ++found;
            return true;
        }
    } walker(templates);
    pugi::xml_node(root).traverse(walker);
    Log::Info("[ServerMessageResolver] 已加载 {} 条服务端消息模板。", walker.found);
}

std::optional<std::string> ServerMessageResolver::TryResolve(const ServiceMessage& message) {
    ServerMessageResolver& resolver = Current();
    if (resolver.templates.empty()) resolver.Miss();
    const MessageTemplate* found = FindRow(resolver.templates, message.messageCode);
    // GetText comes before the formatting, so the text is looked up with its placeholders still in
    // it.
    return found ? std::optional(FormatSafely(GetText(found->text), found->argCount, message)) : std::nullopt;
}

std::string ServerMessageResolver::Render(const ServiceMessage& message) {
    if (const auto resolved = TryResolve(message)) return *resolved;
    constexpr std::string_view Digits = "0123456789";
    const std::string& text = message.messageCode;
    // Cuts out the first run of digits: "Need 20 more" gives begin 5, end 7, number "20" and key
    // "Need {0} more". Without digits both positions are clamped to the length and the text itself
    // is the key.
    const size_t begin = std::min(text.find_first_of(Digits), text.size());
    const size_t end = std::min(text.find_first_not_of(Digits, begin), text.size());
    const std::string number = text.substr(begin, end - begin);
    const std::string key = number.empty() ? text : text.substr(0, begin) + "{0}" + text.substr(end);
    const auto* localization = ServiceContainer::Find<ILocalizationModule>();
    // Asks HasText first, so that an unknown key gives an empty string and is not shown to the
    // player.
    return localization && localization->HasText(key) ? Fill(GetText(key), number) : "";
}

std::string ServerMessageResolver::FormatSafely(const std::string& format, int expectedArgs,
                                                const ServiceMessage& message) {
    if (expectedArgs <= 0) return format;
    std::vector<std::string> arguments = message.messageArgs;
    // Pads with empty strings or drops the surplus: with 2 expected, {"a"} becomes {"a", ""}. A
    // short list from the server thus cannot leave a declared placeholder without a value.
    arguments.resize(static_cast<size_t>(expectedArgs));
    for (std::string& argument : arguments) argument = EscapeMarkup(argument);  // players' names among them
    std::string error;
    const std::optional<std::string> text =
        TryFormat(format, std::vector<FormatValue>(arguments.begin(), arguments.end()), error);
    if (!text)
        Log::Warning("[ServerMessageResolver] 模板格式化失败 code={} format={} err={}", message.messageCode, format,
                     error);
    // If formatting fails, the player sees the template with its placeholders unfilled instead of
    // nothing.
    return text.value_or(format);
}

}  // namespace MainGame
