#include "platform/xml.h"

#include "tests/support/environment.h"

#include <gtest/gtest.h>

#include <chrono>

namespace xml = platform::xml;

namespace {

class Xml : public testing::Test {
protected:
    xml::Document load(std::string_view content) const {
        return xml::Document::load(environment_.write("test.xml", content));
    }
    std::string errorOf(std::string_view content) const {
        try {
            load(content);
        } catch (const xml::Error& error) {
            return error.what();
        }
        return {};
    }

    test::Environment environment_;
};

TEST_F(Xml, FindsElementsAttributesAndText) {
    auto document =
        load("<!-- c --><board rev='2'> text <ic name=''/><!-- c --><x><ic name='b'><![CDATA[<1>]]></ic></x>"
             "<ic name='c'/></board>");
    xml::Element board = document.root();
    EXPECT_EQ(board.name(), "board");
    EXPECT_EQ(board.attribute("rev"), "2");
    EXPECT_EQ(board.attribute("name"), std::nullopt);
    EXPECT_EQ(board.child("ic").attribute("name"), "");
    EXPECT_FALSE(board.child("y"));
    EXPECT_FALSE(board.child("y").child("z").parent());
    EXPECT_EQ(board.children("ic").size(), 2u);
    EXPECT_EQ(board.children().size(), 3u);
    auto all = board.descendants("ic");
    ASSERT_EQ(all.size(), 3u);
    EXPECT_EQ(all[1].text(), "<1>");
    EXPECT_EQ(all[1].parent().name(), "x");
    EXPECT_EQ(board.child("x").descendants("ic").size(), 1u);
    EXPECT_TRUE(board.child("ic").descendants("ic").empty());
}

TEST_F(Xml, ReadsTheEncodingsOfOldFiles) {
    const std::string utf8 = "\xC3\xA4\xE2\x82\xAC"; // a-umlaut, euro
    EXPECT_EQ(load("<a>" + utf8 + "</a>").root().text(), utf8);
    EXPECT_EQ(load("<?xml version='1.0' encoding='windows-1252'?><a>\xE4\x80</a>").root().text(), utf8);
    EXPECT_EQ(load("<?xml version='1.0' encoding='ISO-8859-1'?><a>\xE4</a>").root().text(), "\xC3\xA4");
    std::string utf16 = "\xFF\xFE";
    for (char c : std::string("<a>b</a>"))
        utf16 += {c, '\0'};
    EXPECT_EQ(load(utf16).root().text(), "b");
}

TEST_F(Xml, ATypeInTheFileIsFollowedAndOneOutsideIsNeverOpened) {
    const std::string type = "<!DOCTYPE a [<!ELEMENT a (b)><!ELEMENT b EMPTY><!ATTLIST b x CDATA 'default'>]>\n";
    EXPECT_EQ(load(type + "<a><b/></a>").root().child("b").attribute("x"), "default");
    EXPECT_NE(errorOf(type + "<a><c/></a>").find("test.xml:2: "), std::string::npos);

    std::string outside = environment_.write("outside.dtd", "<!ELEMENT a EMPTY>").string();
    EXPECT_EQ(load("<!DOCTYPE a SYSTEM '" + outside + "'><a>free</a>").root().text(), "free");
    std::string secret = environment_.write("secret.txt", "secret").string();
    EXPECT_NE(errorOf("<!DOCTYPE a [<!ENTITY e SYSTEM '" + secret + "'>]><a>&e;</a>"), "");
    EXPECT_NE(errorOf("<!DOCTYPE a [<!ENTITY % e SYSTEM '" + secret + "'>%e;]><a>&e;</a>"), "");
}

TEST_F(Xml, HostileFilesEndInAReadableError) {
    std::string laughs = "<!DOCTYPE a [<!ENTITY l0 'ha'>";
    for (int i = 1; i < 40; ++i) {
        std::string inner = "&l" + std::to_string(i - 1) + ";";
        laughs += "<!ENTITY l" + std::to_string(i) + " '" + inner + inner + inner + inner + "'>";
    }
    std::string deep;
    for (int i = 0; i < 100000; ++i)
        deep += "<a>";
    for (const std::string& content : {std::string(), std::string("<a><b></a>"), std::string("<a>"),
                                       std::string(100, '\0'), laughs + "]><a>&l39;</a>", deep}) {
        auto start = std::chrono::steady_clock::now();
        EXPECT_NE(errorOf(content).find("test.xml"), std::string::npos) << content.substr(0, 20);
        EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(10));
    }
    EXPECT_THROW(xml::Document::load(environment_.directory() / "none.xml"), xml::Error);
    EXPECT_THROW(xml::Document::load(environment_.directory()), xml::Error);
}

TEST_F(Xml, EntitiesAndFilesHaveTheirLimitsAndTheReasonIsTold) {
    const auto withEntities = [](const std::string& entities) {
        return "<!DOCTYPE a [<!ELEMENT a ANY>" + entities + "]><a>&e;</a>";
    };
    const std::string longest(256, 'x');
    EXPECT_EQ(load(withEntities("<!ENTITY e '" + longest + "'>")).root().text(), longest);
    EXPECT_EQ(load(withEntities("<!ENTITY d '1&amp;'><!ENTITY e '&d;&d;'>")).root().text(), "1&1&");

    testing::internal::CaptureStderr();
    EXPECT_NE(errorOf(withEntities("<!ENTITY e 'y" + longest + "'>")), "");
    EXPECT_NE(errorOf(withEntities("<!ENTITY d '" + longest + "'><!ENTITY e '&d;&d;'>")), "");
    EXPECT_NE(errorOf("<a>" + std::string(1 << 20, ' ') + "</a>"), "");
    EXPECT_NE(testing::internal::GetCapturedStderr().find("test.xml: the file is too large"), std::string::npos);
}

TEST_F(Xml, DefaultNamespacesHaveTheirLimitSinceEveryElementCopiesThem) {
    const auto withDefaults = [](const std::string& attributes) {
        return "<!DOCTYPE a [<!ELEMENT a ANY><!ELEMENT b EMPTY><!ATTLIST b " + attributes + ">]><a><b/><b/></a>";
    };
    const std::string longText = " CDATA 'urn:" + std::string(1000, 'x') + "'";
    EXPECT_EQ(errorOf(withDefaults("xmlns CDATA 'urn:one' xmlns:x CDATA 'urn:two' text" + longText)), "");

    std::string many;
    for (int i = 0; i < 20; ++i)
        many += " xmlns:n" + std::to_string(i) + " CDATA 'u:'";
    for (const std::string& attributes : {"xmlns:x" + longText, "xmlns" + longText, many})
        EXPECT_NE(errorOf(withDefaults(attributes)).find("namespaces"), std::string::npos) << attributes.substr(0, 20);
}

} // namespace
