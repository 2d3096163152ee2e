/*
 * Turns rows of the Accounts table into players who look as if they had played for a while.
 * OpenAccounts hands the phone numbers that have no player yet to OpenAccount, which adds one to
 * the world's state and lets the helpers fill him in from the same row. The order matters there:
 * the limits of life and energy are asked for the player as the helpers left him, and the counts
 * of earlier tasks are laid over those already set.
 */
#include "localserver/Accounts.h"

#include "localserver/rules/Rules.h"

namespace localserver {

namespace {

// An empty text gives no parts, and a mark at the very end adds no empty one: "a|b|" gives a and
// b. Two marks in a row do leave an empty part.
std::vector<std::string> Split(const std::string& text, char mark) {
    std::vector<std::string> parts;
    std::size_t begin = 0;
    while (begin < text.size()) {
        const std::size_t end = std::min(text.find(mark, begin), text.size());
        parts.push_back(text.substr(begin, end - begin));
        begin = end + 1;
    }
    return parts;
}

// Parts left off at the end count as 0.
int Number(const std::vector<std::string>& parts, std::size_t index) {
    return index < parts.size() ? std::atoi(parts[index].c_str()) : 0;
}

// What the main line has asked of him so far has happened.
void CountTasksBefore(const World& world, Player& player, Count sortOrder) {
    for (const Row& row : world.tables.Rows("TaskTemplates")) {
        if (row.Text("TaskCategory") != "main" || row.Integer("SortOrder") >= sortOrder) continue;
        // The first event of a task stands for it. The count is raised to the target, not added
        // to: targets 1 and 3 for one event leave 3, and a higher count from career or friends
        // stays.
        Count& count = player.counts[std::string(row.Json("TriggerEventTypes").at(0).as_string())];
        count = std::max(count, row.Integer("TargetValue"));
    }
}

void SetCareer(const World& world, Player& player, const Row& start) {
    player.about = start.Text("About");
    player.nickname = start.Text("Nickname");
    if (!start.Text("Approval").empty()) player.approval = start.Text("Approval");
    player.starLevel = std::max(1, static_cast<int>(start.Integer("StarLevel")));
    player.worldLevel = static_cast<int>(start.Integer("WorldLevel"));
    const Row& rank = world.tables.Find("RankLevels", "WorldLevel", player.worldLevel);
    player.rank = rank.Text("Code");
    // Starts the D count at the threshold of his rank, so that D claimed later add up from there
    // towards the next.
    player.counts["d"] = rank.Integer("DTotal");
    player.tutorialCompleted = static_cast<int>(start.Integer("TutorialCompleted"));
    player.guideIds = Split(start.Text("Guides"), '|');

    player.identityCode = start.Text("Identity");
    const Row& identity = world.tables.Find("game_identity_config", "Identity_code", player.identityCode);
    player.iq = identity.Number("Iq") * player.starLevel;
    player.eq = identity.Number("Eq") * player.starLevel;
    player.aq = identity.Number("Aq") * player.starLevel;
}

void FillBag(const World& world, Player& player, const Row& start) {
    for (const Amount& amount : start.Amounts("Bag")) {
        // Both kinds of entry overwrite, so of "*" and a named code the later one in the list
        // wins.
        if (amount.itemCode != "*") {
            player.bag[amount.itemCode] = amount.quantity;
            continue;
        }
        for (const Row& row : world.tables.Rows("ItemData"))
            if (row.Integer("ItemType") != 0) player.bag[row.Text("ItemCode")] = amount.quantity;
    }
}

void MakeFriends(World& world, Player& player, const Row& start) {
    for (const std::string& one : Split(start.Text("Friends"), '&')) {
        // The parts are code, status, zone, metric and trainings. The code must be there, as
        // parts[0] is read unchecked.
        const auto parts = Split(one, '|');
        Relation& relation = Befriend(world, player, parts[0]);
        relation.status = Number(parts, 1);
        relation.zone = Number(parts, 2);
        relation.metric = Number(parts, 3);
        relation.trainings = Number(parts, 4);
        // What the main line counts "ever" happened to them as well.
        if (parts[0] == "ljh") continue;
        // A status includes those below it: 0 counts the first event, 2 counts all three, each
        // once in general and once for this friend. A status above 2 would reach past the end of
        // the array.
        const std::string events[] = {"evt.friend.made", "evt.customer.made", "evt.downline.made"};
        for (const std::string& event : std::span(events).first(relation.status + 1))
            ++player.counts[event], ++player.counts[event + "/" + parts[0]];
    }
}

void RecordStories(Player& player, const Row& start) {
    for (const std::string& story : Split(start.Text("Chains"), '|')) {
        Chain& chain = player.chains.emplace_back();
        chain.id = story;
        chain.completed = true;
    }
    // Written as id and step; anything but exactly two parts begins no story.
    if (const auto begun = Split(start.Text("InProgress"), '|'); begun.size() == 2) {
        Chain& chain = player.chains.emplace_back();
        chain.id = begun[0];
        chain.step = begun[1];
        chain.version = 1;
    }
}

void GiveEquipmentAndShop(const World& world, Player& player, const Row& start) {
    if (const int level = static_cast<int>(start.Integer("Equipment")); level > 0)
        for (int slot = 1; slot <= 6; ++slot) player.equipment[slot] = level;
    if (const int level = static_cast<int>(start.Integer("Shop")); level > 0) {
        player.shop.unlocked = true;
        player.shop.level = level;
        player.shop.earnedUntil = world.Now();
        // Level 3 marks the rewards 1, 2 and 3 as claimed.
        for (int reward = 1; reward <= level; ++reward) player.shop.basicClaimed.push_back(reward);
    }
}

void Welcome(World& world, Player& player) {
    // Whatever this puts into the box goes with the clearing, so the welcome mail has to be sent
    // after it.
    DeliverMails(world, player);
    player.mails.clear();  // he has had them long ago
    SendMail(world, player,
             {InAllLanguages("欢迎来到午后小镇", "歡迎來到午後小鎮", "Welcome to Afternoon Town"),
              InAllLanguages("这是给新邻居的一点心意，祝你每个下午都有好心情。",
                             "這是給新鄰居的一點心意，祝你每個下午都有好心情。",
                             "A little something for our new neighbour. May all your afternoons be good ones."),
              "",
              {{"02101", 2}, {item::DrawTicket, 1}}});
}

}  // namespace

void OpenAccounts(World& world) {
    for (const Row& row : world.tables.Rows("Accounts"))
        if (!world.FindPlayer(row.Text("Phone"))) OpenAccount(world, row.Text("Phone"), row);
}

Player& OpenAccount(World& world, const std::string& phone, const Row& start) {
    const Time now = world.Now();
    Player& player = world.state.players.emplace_back();
    player.id = ++world.state.lastId;
    player.phone = phone;
    player.energy.since = now;
    SetCareer(world, player, start);
    FillBag(world, player, start);
    MakeFriends(world, player, start);
    RecordStories(player, start);
    GiveEquipmentAndShop(world, player, start);
    player.lifeExpiresAt = now + LongestLife(world, player);
    player.energy.value = FullEnergy(world, player);
    // A row with 0 begins at the first task. With 5, the main tasks whose sort order is 4 or less
    // count as done.
    const Count task = std::max<Count>(1, start.Integer("MainTask"));
    CountTasksBefore(world, player, task);
    OpenMainTask(world, player, task);
    OpenVenues(world, player);
    Welcome(world, player);
    world.pushes.clear();  // nobody is there to hear of it
    return player;
}

}  // namespace localserver
