#pragma once
#include <optional>
#include <string>

#include "MainGame/Core/Tables/TableService.h"
#include "ServerConnection/Requests/ApiEnvelopeCodec.h"

namespace MainGame {

// Turns the server's message codes into what the player reads, by the table "ServerMessages".
class ServerMessageResolver final : public Table<ServerMessageResolver> {
public:
    ServerMessageResolver();

    // Each element with a "Code" and a "Text" is a template; "Args" says how many {0}, {1} … it fills. A new table
    // replaces the old one; an empty node means that there is none.
    static void Initialize(const pugi::xml_node& root);

    // Nothing for a code that the table does not have: the server's own text is shown then.
    static std::optional<std::string> TryResolve(const ServiceMessage& message);
    // Also the connection's own texts, for its SetMessageRenderer. A number in one is {0} in its key:
    // "请求超时（>{0}s）". Empty when it is to be shown as it is.
    static std::string Render(const ServiceMessage& message);
    // Where the game itself explains a refusal. Each place knows the codes that mean something there: whoever is out of
    // life cannot use an item, which is no answer to a round that did not start.
    enum Occasion : unsigned { UsingAnItem = 1, GettingEnergy = 2, StartingARound = 4 };
    // The key of what it says, whether there is a table or not. Empty for a code that the place does not know.
    static std::string_view OwnText(std::string_view messageCode, Occasion occasion);
    static size_t LoadedCount();

private:
    bool Apply(const Roots& roots) override;
    struct MessageTemplate {
        std::string text;  // also the key of its translations
        int argCount = 0;
    };
    static std::string FormatSafely(const std::string& format, int expectedArgs, const ServiceMessage& message);
    RowsBy<std::string, MessageTemplate> templates;
};

}  // namespace MainGame
