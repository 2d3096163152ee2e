/*
 * Checks the mail operations against a scripted server: the exact requests they send, how answers
 * become models, and what happens with empty input.
 */
#include "GameServerApi/MailServerApi.h"

#include <gtest/gtest.h>

#include "GameServerApi/GameServerEndpoints.h"
#include "ServerConnection/TestHouse.h"

namespace ReZazerove {

TEST(MailServerApi, AsksAndReadsAsTheServerDoes) {
    TestHouse house([](const std::string& request) -> TestHouse::Reply {
        // The space at the end closes the address, so a further query parameter would not match.
        if (request.starts_with("GET /game/mail/list?page_num=1&page_size=20 ")) {
            return {
                R"({"code":200,"success":true,"data":{"rows":[{"mailId":4294967296,"title":"你好","attachment":null,"new":1}],"total":3}})"};
        }
        // The blank line ends the headers, so this compares the entire body and not just its tail.
        if (request.ends_with("\r\n\r\n{\"mailIds\":[5,6]}")) return {R"({"code":200,"data":{"updated":2}})"};
        // Any other request gets a success whose data is null, for the check on ClaimMails below.
        return {R"({"code":200,"data":null})"};
    });
    MailServerApi mail(house.executor, std::make_shared<GameServerEndpoints>());
    house.session.ApplySessionState({.accessToken = "token", .expireAt = "2036-01-01T00:00:00Z"});

    auto list = house.Run(mail.GetMailList(1, 20));
    ASSERT_TRUE(list && list.data) << list.errorMessage;
    EXPECT_EQ(list.data->total, 3);
    EXPECT_EQ(list.data->rows.at(0).mailId, 4294967296);
    EXPECT_TRUE(list.data->rows[0].attachment.empty());
    EXPECT_EQ(house.Run(mail.ReadMails({5, 6})).data->updated, 2);

    auto none = house.Run(mail.ClaimMails({}));
    EXPECT_TRUE(none) << "a success without data is one";
    EXPECT_FALSE(none.data);

    // An unchanged count shows that the refusal happens locally, without a request.
    size_t sent = house.Requests().size();
    EXPECT_EQ(house.Run(mail.DeleteMails({})).errorMessage, "mailIds 不能为空");
    EXPECT_EQ(house.Requests().size(), sent);
}

}  // namespace ReZazerove
