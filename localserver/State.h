#pragma once

#include "localserver/wire/Record.h"

// Everything that the server remembers. Times are Unix seconds, days texts such as "2026-12-26" in the town's time; a
// bag holds the balances too (coins, wealth, tickets), so that every price is paid from one place.
namespace localserver {

using Time = long long;
using Count = long long;

// A login that waits for a person, and hands out tokens once it is approved.
struct Login {
    std::string sessionId, phone;
    std::string status = "waiting";  // "waiting", "approved", "refused"
    Time expiresAt = 0;
    Time approvesAt = 0;  // by itself; 0: a person has to
    BOOST_DESCRIBE_CLASS(Login, (), (sessionId, phone, status, expiresAt, approvesAt), (), ())
};

// A pair of tokens in use, kept as hashes only.
struct Session {
    int playerId = 0;
    std::string accessHash, refreshHash;
    std::string givenFor;  // until it is used: the login's sessionId, or the hash of the last refresh token
    Time accessExpiresAt = 0, refreshExpiresAt = 0;
    BOOST_DESCRIBE_CLASS(Session, (), (playerId, accessHash, refreshHash, givenFor, accessExpiresAt, refreshExpiresAt),
                         (), ())
};

// What a request with an event id was answered, to be said again when the same id comes back.
struct Remembered {
    std::string key, payload;
    json::value data;
    Time since = 0;
    BOOST_DESCRIBE_CLASS(Remembered, (), (key, payload, data, since), (), ())
};

struct Energy {
    Count value = 30;
    Time since = 0;  // the last point came back then
    Time unlimitedUntil = 0;
    std::string videoDay;
    int videos = 0;  // on that day
    BOOST_DESCRIBE_CLASS(Energy, (), (value, since, unlimitedUntil, videoDay, videos), (), ())
};

struct Task {
    static constexpr int Open = 0, Done = 1, Claimed = 2;
    int id = 0, templateId = 0, progress = 0, status = Open;
    Time createdAt = 0;
    std::string code;  // by which its template is found when the table has been numbered anew
    int place = 0;     // of the player in the main line; 0 for a task of the day
    BOOST_DESCRIBE_CLASS(Task, (), (id, templateId, progress, status, createdAt, code, place), (), ())
};

// How far a player is in a story chain.
struct Chain {
    std::string id, step, node;
    int version = 0, line = 0;
    Count revision = 0;
    bool completed = false;
    std::vector<std::string> nodes;
    BOOST_DESCRIBE_CLASS(Chain, (), (id, step, node, version, line, revision, completed, nodes), (), ())
};

// A character of the town whom the player knows.
struct Relation {
    static constexpr int Friend = 0, Customer = 1, Downline = 2;
    static constexpr int NoZone = 0, Left = 1, Right = 2;
    int id = 0;
    std::string friendCode;
    int status = Friend, zone = NoZone;
    int starLevel = 1;
    int metric = 0;  // affection, trust or intimacy, whichever the status asks for; at most 100
    int pendingD = 0, monthlyD = 0, interactCount = 0, trainings = 0;
    Count earnings = 0;            // all D that the member has ever brought
    Count iq = 0, eq = 0, aq = 0;  // by training
    Time acquiredAt = 0;
    std::string chatDay;            // of the topic below
    int topicId = 0, position = 0;  // position of the answer given, 0 while the question is open
    int choiceId = 0;               // that answer, wherever it stands by now
    int chatGain = 0;               // what that answer has added to the metric
    BOOST_DESCRIBE_CLASS(Relation, (),
                         (id, friendCode, status, zone, starLevel, metric, pendingD, monthlyD, interactCount, earnings,
                          trainings, iq, eq, aq, acquiredAt, chatDay, topicId, position, choiceId, chatGain),
                         (), ())
};

struct Training {
    static constexpr int Downlines = 1, Own = 2;
    int id = 0, type = 0;
    int relationId = 0, topicId = 0, videoId = 0;
    std::string itemCode;
    Time startedAt = 0, finishesAt = 0;
    bool told = false;  // that it waits for its video
    BOOST_DESCRIBE_CLASS(Training, (), (id, type, relationId, topicId, videoId, itemCode, startedAt, finishesAt, told),
                         (), ())
};

struct Dispatch {
    std::string id;
    int relationId = 0, sceneId = 0;
    Time startedAt = 0, finishesAt = 0;
    Time asked = 0;     // seconds, before equipment made them fewer
    bool told = false;  // that it is over
    BOOST_DESCRIBE_CLASS(Dispatch, (), (id, relationId, sceneId, startedAt, finishesAt, asked, told), (), ())
};

struct Mail {
    static constexpr int Unread = 0, Read = 1, Claimed = 2;
    Count id = 0;
    int type = 1, status = Unread;
    std::string title, content, sender, typeIdentifier;
    std::map<std::string, Count> attachment;
    Time createdAt = 0, expiresAt = 0, readAt = 0, claimedAt = 0;
    BOOST_DESCRIBE_CLASS(Mail, (),
                         (id, type, status, title, content, sender, typeIdentifier, attachment, createdAt, expiresAt,
                          readAt, claimedAt),
                         (), ())
};

struct SignIn {
    std::string lastDay;
    int monthDays = 0, inARow = 0, total = 0;
    std::vector<int> milestones;  // claimed this month
    BOOST_DESCRIBE_CLASS(SignIn, (), (lastDay, monthDays, inARow, total, milestones), (), ())
};

// How often something was bought.
struct Purchases {
    Time last = 0;
    std::string day, month;
    int today = 0, thisMonth = 0, total = 0;
    BOOST_DESCRIBE_CLASS(Purchases, (), (last, day, month, today, thisMonth, total), (), ())
};

struct Venue {
    bool unlocked = false;
    int level = 1;  // the next to be played
    BOOST_DESCRIBE_CLASS(Venue, (), (unlocked, level), (), ())
};

struct Match {
    std::string id, result;  // result: empty while it is played
    int sceneId = 0, level = 0;
    Time expiresAt = 0;
    json::value rewards;
    BOOST_DESCRIBE_CLASS(Match, (), (id, result, sceneId, level, expiresAt, rewards), (), ())
};

struct Stage {
    static constexpr int SeatsAtATable = 5;
    int level = 1, tables = 1, people = 0;
    BOOST_DESCRIBE_CLASS(Stage, (), (level, tables, people), (), ())
};

// The prize draw.
struct Draws {
    std::string day;
    int views = 0, adverts = 0;         // on that day
    std::string freeTicketDay;          // the last that brought one, in UTC: so the game's event id names it
    std::map<std::string, Count> pity;  // by pool
    std::vector<json::value> records;   // newest first
    BOOST_DESCRIBE_CLASS(Draws, (), (day, views, adverts, freeTicketDay, pity, records), (), ())
};

struct DessertShop {
    bool unlocked = false;
    int level = 1, expansion = 0;
    std::map<std::string, Count> stock;  // by tool
    std::vector<int> basicClaimed, expansionClaimed;
    Time earnedUntil = 0;
    BOOST_DESCRIBE_CLASS(DessertShop, (),
                         (unlocked, level, expansion, stock, basicClaimed, expansionClaimed, earnedUntil), (), ())
};

// A fact for a player's push channels.
struct Push {
    int playerId = 0;
    std::string action;
    json::value data;
    bool isOfTheMoment = false;  // nothing to whoever comes later
    BOOST_DESCRIBE_CLASS(Push, (), (playerId, action, data), (), ())
};

// Boost describes no more than these 52 members: what comes next shares a struct, as SignIn does.
struct Player {
    int id = 0;
    std::string phone, nickname, about;
    std::string approval = "ask";  // "ask": a person decides; "never": nobody will; "banned"
    std::string identityCode;      // empty until a character is chosen
    std::string language = "zh", rank;
    int starLevel = 1, worldLevel = 0;
    int tutorialCompleted = 0;  // 1 from the first capsule on; until then life stands still
    double iq = 10, eq = 10, aq = 10, influence = 0;
    json::value tutorialPoints;
    std::vector<std::string> guideIds;
    std::map<std::string, Count> bag, counts;  // counts: how often each event happened
    Time lifeExpiresAt = 0;
    int deaths = 0, downlinesLost = 0;  // lost since the last death
    bool dead = false;
    Energy energy;
    std::vector<Task> tasks;
    std::string dailyTasksOn;
    std::vector<Chain> chains;
    std::vector<Relation> relations;
    std::vector<Relation> away;  // people whom the tables no longer have
    std::map<int, Count> areaD;  // by area: D that no member has made
    std::vector<Training> trainings;
    std::vector<int> watchedVideos;
    int starTrainings = 0;  // finished since the last star
    bool quizPassed = false;
    std::vector<Dispatch> dispatches;
    std::vector<Mail> mails;
    std::vector<std::string> mailsHad;  // the types of those that come once
    SignIn signIn;
    std::vector<std::string> achievements;  // claimed, by code
    std::map<int, int> equipment;           // level by slot
    int fashion = 0;
    Time wornAt = 0;
    std::map<std::string, Purchases> purchases;  // by the offer's ItemCode
    std::map<int, Venue> venues;
    std::vector<Match> matches;
    Stage stage;
    Draws draws;
    DessertShop shop;
    std::string worshipDay, month;          // month: of what is counted by the month
    int worships = 0;                       // given on that day
    std::vector<Push> untold;               // what happened while no channel was open; told when one opens
    std::map<std::string, Count> received;  // since the server started, by item; not kept in the file
    BOOST_DESCRIBE_CLASS(Player, (),
                         (id, phone, nickname, about, approval, identityCode, language, rank, starLevel, worldLevel,
                          tutorialCompleted, iq, eq, aq, influence, tutorialPoints, guideIds, bag, counts,
                          lifeExpiresAt, deaths, downlinesLost, dead, energy, tasks, dailyTasksOn, chains, relations,
                          away, areaD, trainings, watchedVideos, starTrainings, quizPassed, dispatches, mails, mailsHad,
                          signIn, achievements, equipment, fashion, wornAt, purchases, venues, matches, stage, draws,
                          shop, worshipDay, month, worships, untold),
                         (), ())
};

struct State {
    Count clockOffset = 0;
    int lastId = 10000;
    Count lastPush = 0;
    std::vector<Player> players;
    std::vector<Login> logins;
    std::vector<Session> sessions;
    std::map<int, std::vector<Remembered>> answers;  // by player, oldest first
    std::map<int, json::value> archives;             // saved players by archive
    std::map<int, int> worships;                     // received, by player
    BOOST_DESCRIBE_CLASS(State, (),
                         (clockOffset, lastId, lastPush, players, logins, sessions, answers, archives, worships), (),
                         ())
};

}  // namespace localserver
