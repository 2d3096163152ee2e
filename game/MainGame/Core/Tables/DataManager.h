#pragma once
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "ReZazerove/Engine.h"
#include "ReZazeroveUI/Localization/LocalizationModule.h"
#include "core/Task.h"

namespace pugi {
class xml_node;
class xml_document;
}  // namespace pugi

namespace MainGame {
using namespace ReZazerove;

// The names of the design tables, for DataManager.
namespace DataConfig {
constexpr std::string_view Equips = "output_client/Equips.xml", EquipType = "output_client/EquipType.xml",
                           EquipUpgradeComsume = "output_client/EquipUpgradeComsume.xml",
                           EquipLevels = "output_client/EquipLevels.xml", Fashions = "output_client/Fashions.xml",
                           RankLevels = "output_client/RankLevels.xml",
                           StoryTriggerData = "output_client/StoryTriggerData.xml",
                           TrainVideos = "output_client/TrainVideos.xml", ItemData = "output_client/ItemData.xml",
                           ServerMessages = "output_client/ServerMessages.xml",
                           TaskTemplates = "output_client/TaskTemplates.xml", ChatData = "output_client/ChatData.xml",
                           Achievements = "output_client/Achievements.xml",
                           IdentityConfigs = "output_client/IdentityConfigs.xml",
                           DessertShopConfigs = "output_client/DessertShopConfigs.xml",
                           StageConfigs = "output_client/StageConfigs.xml";
}  // namespace DataConfig

// Holds something that was derived from tables in the language of that time.
class IDataConfigParser : public Object {
public:
    virtual void RefreshLocalization() = 0;
};

// Fetches the designers' tables from the remote catalog, each once for the life of the application.
//
//     pugi::xml_node root = co_await DataManager::GetInstance().LoadConfigAsync(DataConfig::Equips);
class DataManager final : public Object, public ILocalizationDataRefresher {
public:
    static DataManager& GetInstance();
    void Initialize(ILocalizationModule* localization) { localizationModule = localization; }

    // The root element; an empty node when the table cannot be had. Then the next call tries again. Those who ask for
    // the same table at once share one download, which goes on when they are stopped.
    TaskOf<pugi::xml_node> LoadConfigAsync(std::string_view configName);
    void Preload(std::string_view configName);

    // Tables are written in Chinese, which is also the key of their translations. Codes and numbers stay as they are.
    std::string LocalizeDisplay(const std::string& raw) const;
    static bool ContainsChinese(std::string_view value);

    // Called after each change of language, before anybody else hears of it.
    void RegisterLocalizationParser(IDataConfigParser& parser);
    void RefreshLocalizationData() override;

private:
    struct Table {
        std::shared_ptr<pugi::xml_document> document;  // none before it is there
        TaskHandle loading;
    };
    Table& Begin(std::string_view configName);
    Task Fetch(std::string configName);

    std::map<std::string, Table, std::less<>> tables;
    std::vector<Ref<IDataConfigParser>> localizationParsers;
    ILocalizationModule* localizationModule = nullptr;
};

}  // namespace MainGame
