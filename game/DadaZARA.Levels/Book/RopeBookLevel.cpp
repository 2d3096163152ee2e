/*
 * Turns the short XML form of a level into a board, a layout and a solution, and back again.
 * ReadLevel does the reading for both directions: it fills a Blank level and has the layout
 * serialized, which gives it its content hash. ToXml passes its own output through ReadLevel, so
 * the hash it pins belongs to what the file holds, not to the finer values in memory. TryRead
 * compares both pinned hashes first and only then checks that the level can be played.
 */
#include "DadaZARA.Levels/Book/RopeBookLevel.h"

#include <algorithm>
#include <pugixml.hpp>
#include <sstream>

#include "DadaZARA.Levels/Layout/Refusals.h"
#include "DadaZARA.Levels/Layout/RopeLayoutV2Json.h"
#include "DadaZARA.Levels/Layout/RopeRules.h"
#include "DadaZARA.Levels/Making/RopeLayoutGenerator.h"
#include "core/maths/Color.h"

namespace DadaZARA {

using engine::Format;
using TintText = engine::TextForm<engine::Color>;

namespace {

// Rounds to the nearest millimetre: 1.4123 m gives 1412.
long Millimetres(double metres) {
    return std::lround(metres * 1000);
}

// The place of a handle at rest on the socket. An unknown socket is refused, and DemandPlayable
// calls this for that alone.
Vec3 PlaceOf(const IBoard& board, const std::string& socketId) {
    const BoardSocket* socket = board.TryGetSocket(socketId);
    Demand(socket, "the board has no socket \"{0}\"", socketId);
    return {socket->X, board.HandleRestHeight(), socket->Z};
}

RopeLayoutStrandV2 ReadRope(pugi::xml_node node, const IBoard& board, size_t index) {
    // The id comes from the position among the rope elements. Moves refer to ropes by it, so
    // reordering the elements would make the moves act on other ropes.
    RopeLayoutStrandV2 rope{.RopeId = Format("r{0}", index),
                            .Name = Format("Rope{0}", index),
                            .StartSocketId = node.attribute("from").value(),
                            .EndSocketId = node.attribute("to").value(),
                            .Radius = RopeBookLevel::RopeRadius};
    engine::Color tint;
    Demand(TintText::Parse(node.attribute("tint").value(), tint), "rope {0} has no tint", index);
    rope.Tint = tint.ToVector();

    rope.Points = {PlaceOf(board, rope.StartSocketId)};
    std::istringstream numbers(node.child_value());
    // Reads whole millimetres in threes until the text ends. The two ends are not in the text;
    // their places come from the sockets, before and after the joints.
    for (glm::ivec3 joint; numbers >> joint.x >> joint.y >> joint.z;) rope.Points.push_back(Vec3(joint) / 1000.0f);
    rope.Points.push_back(PlaceOf(board, rope.EndSocketId));
    rope.Segments = static_cast<int>(rope.Points.size()) - 1;
    // The file has the length of the whole rope. With three joints there are five points and four
    // segments, so a length of 1412 gives 0.353 m each. The two ends alone make one segment, so
    // the divisor is never zero.
    rope.SegLen = node.attribute("length").as_float() / 1000 / static_cast<float>(rope.Segments);
    return rope;
}

// With the hash that it has, whatever is pinned.
RopeBookLevel ReadLevel(pugi::xml_node root) {
    auto level = RopeBookLevel::Blank(root.attribute("number").as_int(), root.attribute("columns").as_int(),
                                      root.attribute("rows").as_int());
    level.Attempt = root.attribute("attempt").as_int();
    // The count of ropes so far serves as the index, so the first becomes r0.
    for (const pugi::xml_node rope : root.children("rope"))
        level.Layout.Ropes.push_back(ReadRope(rope, *level.Board, level.Layout.Ropes.size()));
    for (const pugi::xml_node move : root.children("move"))
        level.Solution.Steps.push_back({.RopeId = move.attribute("rope").value(),
                                        .IsStart = std::string_view(move.attribute("end").value()) == "start",
                                        .TargetSocketId = move.attribute("to").value()});
    std::string error;
    // The serialized text itself is dropped. The call is made for the ContentHash that it leaves
    // in the layout, which ToXml and TryRead use, and for its refusal of a layout that cannot be
    // written.
    Demand(RopeLayoutV2Json::TrySerialize(level.Layout, RopeLayoutV2Json::Form::Compact, error).has_value(), "{0}",
           error);
    return level;
}

void WriteRope(pugi::xml_node node, const RopeLayoutStrandV2& rope) {
    node.append_attribute("from") = rope.StartSocketId.c_str();
    node.append_attribute("to") = rope.EndSocketId.c_str();
    // The length of the whole rope, which ReadRope divides again; lengths of single segments are
    // not kept.
    node.append_attribute("length") = Millimetres(rope.RestLength());
    node.append_attribute("tint") = TintText::Print(engine::Color::From(rope.Tint)).c_str();
    std::string joints;
    // Leaves out the first and the last point, which follow from the sockets. Four segments have
    // five points, of which the middle three are written.
    for (const Vec3 joint : std::span(rope.Points).subspan(1, rope.Segments - 1))
        joints += Format(" {0} {1} {2}", Millimetres(joint.x), Millimetres(joint.y), Millimetres(joint.z));
    node.text() = joints.c_str() + 1;
}

void DemandPlayable(const RopeBookLevel& level) {
    const RopeLayoutV2& layout = level.Layout;
    const auto report =
        layout.Validate(RopeLayoutValidationContext::ForGame(*level.Board, RopeLayoutValidationMode::Published));
    Demand(report.Ok(), "{0}", report.JoinedErrors());
    Demand(!level.Solution.Steps.empty(), "there is no move");
    for (const RopeSolutionStep& step : level.Solution.Steps) {
        // A move has to name exactly one rope, so an id that is unknown or occurs twice is
        // refused.
        Demand(std::ranges::count(layout.Ropes, step.RopeId, &RopeLayoutStrandV2::RopeId) == 1,
               "there is no rope \"{0}\" to move", step.RopeId);
        PlaceOf(*level.Board, step.TargetSocketId);
    }
}

}  // namespace

// Sets everything that does not depend on the ropes. ReadLevel builds on it, so a change to these
// values can change the hash of levels already pinned.
RopeBookLevel RopeBookLevel::Blank(int number, int columns, int rows) {
    std::string error;
    RopeBookLevel level{.Number = number, .Columns = columns, .Rows = rows};
    level.Board =
        RopeMatrixBoard::TryCreate(Format("ropes-{0}x{1}", columns, rows), 1, columns, rows, HandleRestHeight, error);
    Demand(level.Board != nullptr, "{0}", error);

    RopeLayoutV2& layout = level.Layout;
    layout.LayoutId = Format("level-{0:D3}", number);
    layout.Revision = 1;
    layout.PinTo(*level.Board);
    layout.GeneratorVersion = RopeLayoutGenerator::Version;
    layout.RulesVersion = RopeRules::Version;
    layout.PhysicsProfileId = RopeRules::PhysicsProfile;
    // Inside the struct this is its own PlaceOf, not the helper for sockets above. Both venues get
    // the same bands: level 120 has place 20 and is easy, 121 is medium, and 161, at place 61, is
    // hard.
    const int place = PlaceOf(number);
    layout.DifficultyBand = place <= 20 ? "easy" : place <= 60 ? "medium" : "hard";
    layout.SolutionRef = "sol:" + layout.LayoutId;
    // The solution bears the very name by which the layout refers to it.
    level.Solution = {.SolutionId = layout.SolutionRef, .Difficulty = layout.DifficultyBand, .TemplateId = "knot"};
    return level;
}

std::string RopeBookLevel::DisplayName() const {
    constexpr std::string_view Chapters[] = {"初理头绪", "顺藤摸瓜", "纵横交错", "抽丝剥茧", "环环相扣",
                                             "盘根错节", "千丝万缕", "难解难分", "一团乱麻", "迎刃而解"};
    // Counted from 0 here, so that tens pick the chapter. Level 137 has 36, which gives the fourth
    // chapter and the number 7; level 37 has the same name.
    const int place = PlaceOf(Number) - 1;
    return Format("{0} {1}", Chapters[place / 10], place % 10 + 1);
}

std::string RopeBookLevel::FileName(int number) {
    return Format("{0:D3}.xml", number);
}

std::string RopeBookLevel::ToXml() const {
    pugi::xml_document document;
    pugi::xml_node root = document.append_child("level");
    for (const auto& [name, value] :
         {std::pair("number", Number), {"columns", Columns}, {"rows", Rows}, {"attempt", Attempt}})
        root.append_attribute(name) = value;
    for (const RopeLayoutStrandV2& rope : Layout.Ropes) WriteRope(root.append_child("rope"), rope);
    for (const RopeSolutionStep& step : Solution.Steps) {
        pugi::xml_node move = root.append_child("move");
        move.append_attribute("rope") = step.RopeId.c_str();
        move.append_attribute("end") = step.IsStart ? "start" : "end";
        move.append_attribute("to") = step.TargetSocketId.c_str();
    }
    root.append_attribute("gameplayHash") = Board->GameplayHash().c_str();
    // Has to come after the ropes and moves, since ReadLevel reads them back from this node. The
    // layout in memory may still have fractions of a millimetre and would give a hash that TryRead
    // could not reach.
    root.append_attribute("contentHash") = ReadLevel(root).Layout.ContentHash.c_str();

    std::ostringstream text;
    document.save(text, "  ", pugi::format_indent | pugi::format_no_declaration);
    return text.str();
}

std::optional<RopeBookLevel> RopeBookLevel::TryRead(std::string_view xml, std::string& error) {
    return TryMake(error, [&] {
        pugi::xml_document document;
        const pugi::xml_parse_result parsed = document.load_buffer(xml.data(), xml.size());
        Demand(parsed, "{0}", parsed.description());
        const pugi::xml_node root = document.child("level");
        RopeBookLevel level = ReadLevel(root);
        // The board is compared before the ropes, so a changed board is reported as such.
        Demand(level.Board->GameplayHash() == root.attribute("gameplayHash").value(),
               "the board is not the pinned one");
        Demand(level.Layout.ContentHash == root.attribute("contentHash").value(), "the ropes are not the pinned ones");
        DemandPlayable(level);
        return level;
    });
}

}  // namespace DadaZARA
