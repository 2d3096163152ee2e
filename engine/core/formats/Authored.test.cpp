/*
 * Feeds LoadXml broken and sound texts and checks the reported place, the reason, and that a
 * failure leaves no document element.
 */
#include "core/formats/Authored.h"

#include <gmock/gmock.h>

#include <algorithm>

namespace engine {
namespace {

TEST(Authored, SaysWhereAFileCannotBeReadAndWhatIsWrong) {
    const struct {
        // A std::string, as one case holds zero bytes, at which a C string would end.
        std::string text;
        int line;
        const char* why;
    } cases[] = {
        {"<a>\xB5\xC7</a>", 1, "UTF-8"},  // GB 18030
        {{"\xFF\xFE<\0a\0", 6}, 1, "UTF-8"},    {"<a>\n<<<<<<< HEAD\n</a>", 2, "merge"},
        {"<a>\r\n=======\r\n</a>", 2, "merge"}, {"<a>\n  <b x=\"1", 2, "ends too early"},
        {"<a>\n  <b>\n</a>", 3, "not closed"},  {"", 1, "empty"},
    };
    for (const auto& [text, line, why] : cases) {
        pugi::xml_document document;
        const auto unreadable = LoadXml(document, text);
        ASSERT_TRUE(unreadable) << text;
        // The offset counts bytes; the newlines before it, plus one, give the line.
        EXPECT_EQ(1 + std::ranges::count(text.substr(0, unreadable->at), '\n'), line) << text;
        EXPECT_THAT(unreadable->why, testing::HasSubstr(why)) << text;
        EXPECT_FALSE(document.document_element()) << text;
    }
    // Sound texts close to the broken ones: a byte order mark, a typed replacement character,
    // equals signs inside a line.
    for (const char* text : {"\xEF\xBB\xBF<a b=\"登录 �\"/>", "<a>\r\n</a>", "<a>x ======= y</a>"}) {
        pugi::xml_document document;
        EXPECT_FALSE(LoadXml(document, text)) << text;
    }
}

}  // namespace
}  // namespace engine
