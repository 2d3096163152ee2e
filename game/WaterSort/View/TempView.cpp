/*
 * Builds a simple playable screen for the game in code and shows the state of a WaterSortManager
 * on it. Clicks go to the manager, and the view redraws when the manager raises its events; it
 * keeps no copy of the board. There is one screen at a time under a canvas of its own, and
 * BuildScreen clears the old one before the next. A set bottleListRoot means that the game screen
 * is up, which decides whether a new board refreshes the grid or builds the screen first.
 */
#include "WaterSort/View/TempView.h"

#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Children.h"
#include "core/Log.h"
#include "core/formats/Format.h"
#include "ui/Canvas.h"

namespace WaterSort {

namespace {
constexpr Color Dark = Color::Hex(0x1F1F1F);

Node& AddBox(Node& parent, const std::string& name) {
    return parent.AddChild(name, Node::Shape::Rectangle);
}

}  // namespace

// A manager set beforehand wins, then one on this node, then the first in the world. Without any,
// nothing is subscribed and the texts fall back to their own messages.
void WaterSortTempView::OnCreated() {
    if (!manager) manager = node.Get<WaterSortManager>();
    if (!manager) manager = Application::Current().world.First<WaterSortManager>();
    if (!manager) return;
    manager->BoardChanged.Add({this, &Self::OnBoardChanged});
    manager->SelectionChanged.Add({this, [this](int32_t) { RefreshBoard(); }});
    manager->StatusMessageChanged.Add({this, [this](const std::string&) { RefreshTexts(); }});
    manager->GameCompleted.Add({this, &Self::OnGameCompleted});
}

void WaterSortTempView::OnFirstFrame() {
    // The choice hangs on manager and board together: a game already begun before the first frame
    // goes straight to its board.
    if (buildOnStart) manager && manager->CurrentBoard() ? BuildGameScreen() : ShowStartScreen();
}

void WaterSortTempView::OnBoardChanged(const SharedBoard&) {
    // Without a grid the start screen is showing, or nothing yet, so the game screen has to be
    // built around the new board.
    bottleListRoot ? RefreshBoard() : BuildGameScreen();
}

void WaterSortTempView::OnGameCompleted() {
    Log::Info("WaterSort.TempView: 收到完成事件，刷新临时界面文案。");
    if (titleText) titleText->SetText(GetText("倒水 - 已完成"));
}

// ---- Screens

void WaterSortTempView::ShowStartScreen() {
    Node& screen = BuildScreen("StartPanel", Color::Hex(0x141C2B, 247), 68);
    // Doesn't change the screen itself. BoardChanged does that once the manager has a board.
    CreateButton("Start", screen, GetText("开始游戏"), {360, 100}, {manager.Get(), &WaterSortManager::StartGame});
}

void WaterSortTempView::BuildGameScreen() {
    Node& screen = BuildScreen("GamePanel", Color::Hex(0x0F1421, 250), 48);
    // Set after BuildScreen, which clears it.
    bottleListRoot = &AddBox(screen, "BottleList");
    bottleListRoot->SetLayout({.anchorMin = {0, 0.5f}, .anchorMax = {1, 0.5f}, .size = {0, 0}, .fitHeight = true});
    Grid& grid = bottleListRoot->Add<Grid>();
    grid.spacing = glm::vec2(Scale(bottleSpacing));
    grid.SetCell(bottleSize * Scale(1));

    Node& controls = AddBox(screen, "Controls");
    controls.SetLayout({.fitWidth = true, .fitHeight = true});
    controls.Add<Row>().SetSpacing(Scale(20));
    CreateButton("Restart", controls, GetText("重新生成"), controlButtonSize,
                 {manager.Get(), &WaterSortManager::StartGame});
    CreateButton("ClearSelection", controls, GetText("取消选中"), controlButtonSize,
                 {manager.Get(), &WaterSortManager::ClearSelection});
    // Changes the screen and leaves the manager's game as it is.
    CreateButton("Back", controls, GetText("返回开始页"), controlButtonSize, {this, &Self::ShowStartScreen});
    RefreshBoard();
}

// The canvas is made once and kept, while its contents are destroyed and built anew for each
// screen. Callers add their own parts to the node it returns.
Node& WaterSortTempView::BuildScreen(const char* name, Color color, float titleSize) {
    constexpr int AboveThePanels = 30000;
    if (!uiRoot) {
        uiRoot = &AddBox(node, "WaterSortTempCanvas");
        uiRoot->Add<Canvas>().SetOrder(AboveThePanels);
    }
    DestroyChildren(*uiRoot);
    // The grid went with the old screen, and a pointer left behind would send RefreshBoard into a
    // destroyed node. The three texts are replaced just below.
    bottleListRoot = nullptr;
    Node& screen = CreatePanel(name, *uiRoot, color, {});
    screen.Stretch();
    Column& column = screen.Add<Column>();
    column.SetPadding({Scale(36), Scale(120), Scale(36), Scale(28)});
    column.SetSpacing(Scale(24));
    titleText = &CreateText("Title", screen, GetText("倒水"), titleSize);
    configText = &CreateText("Config", screen, {}, 28, Color::Hex(0xD4E6FA));
    statusText = &CreateText("Status", screen, {}, 30);
    // Runs while the texts are the screen's only children, so the buttons and boxes that callers
    // add later keep their own layout.
    for (Node* text : screen.Children())
        text->SetLayout({.anchorMin = {0, 0.5f}, .anchorMax = {1, 0.5f}, .size = {0, 0}, .fitHeight = true});
    RefreshTexts();
    return screen;
}

// The texts are checked because a status event can come before any screen has been built.
void WaterSortTempView::RefreshTexts() {
    if (configText) configText->SetText(BuildConfigSummary());
    if (statusText) statusText->SetText(manager ? manager->CurrentStatusMessage() : GetText("等待开始"));
}

std::string WaterSortTempView::BuildConfigSummary() const {
    if (!manager) return "未找到 WaterSortManager";
    const WaterSortLevelConfig& config = manager->EffectiveStartOptions().LevelConfig;
    const WaterSortGenerationReport& report = manager->LastGenerationReport();
    return fmt::format("初始瓶t: {}  液体折算满瓶m: {}  额外空瓶: {}  当前总瓶: {}\n", config.totalBottleCount,
                       config.filledBottleCount, config.emptyBottleCount, config.BoardBottleCount()) +
           fmt::format("容量: {}  颜色: {}  初始分配空位: {}\n", config.bottleCapacity, config.drinkTypeCount,
                       config.InitialDistributionEmptySlotCount()) +
           fmt::format("Seed: {}  死局校验: {}  重试上限: {}  本次洗牌次数: {}", report.Seed,
                       config.enableDeadlockCheck ? "开" : "关", config.deadlockRetryLimit, report.ShuffleAttemptCount);
}

// Throws away all bottles and makes them again, for a new selection as well as a new board. On the
// start screen it returns early, as there is no grid to fill.
void WaterSortTempView::RefreshBoard() {
    if (!bottleListRoot || !manager || !manager->CurrentBoard()) return;
    DestroyChildren(*bottleListRoot);
    const SharedBoard board = manager->CurrentBoard();
    for (int32_t index = 0; index < board->BottleCount(); ++index) CreateBottleButton(board->GetBottle(index), index);
    RefreshTexts();
}

void WaterSortTempView::CreateBottleButton(const WaterBottleState& bottle, int32_t index) {
    const bool isSelected = manager->SelectedBottleIndex() == index;
    Node& box = CreatePanel(fmt::format("Bottle_{}", index), *bottleListRoot,
                            isSelected ? Color::Hex(0xC7E0FA, 245) : Color::Hex(0x29364A, 242), bottleSize);
    // The click carries the index from zero that the manager expects, while the label below counts
    // from one.
    box.Add<Button>().clicked.Add({this, [this, index] { manager->ClickBottle(index); }});
    CreateText("BottleLabel", box, Fill(GetText("瓶 {{index}}"), {{"index", index + 1}}), 22,
               isSelected ? Dark : Color())
        .node.Stretch(0, Scale(10), 0, Scale(bottleSize.y - 46));

    // The layers share 70 percent of the bottle's height: at 200 high with room for four, each
    // gets 35, of which 29 are painted and 6 are gap.
    const float unit = bottleSize.y * 0.7f / static_cast<float>(bottle.Capacity());
    for (int32_t layer = 0; layer < bottle.Capacity(); ++layer) {
        const int32_t id = bottle.GetUnitAt(layer);
        Node& segment =
            CreatePanel(fmt::format("Segment_{}", layer), box,
                        id > 0 ? manager->GetDrinkColor(id) : Color().WithAlpha(15), {bottleSize.x * 0.6f, unit - 6});
        // Places the layer's middle, measured from the middle of the box. In the example above
        // layer 0 is at 17.5 - 84 = -66.5 and layer 3 at 38.5, before scaling.
        segment.SetAnchoredPosition({0, Scale(unit * (static_cast<float>(layer) + 0.5f) - bottleSize.y * 0.42f)});
        if (id > 0) CreateText("DrinkId", segment, std::to_string(id), 18, Dark);
    }
}

// ---- Building blocks

Node& WaterSortTempView::CreatePanel(const std::string& name, Node& parent, Color color, glm::vec2 size) const {
    Node& panel = AddBox(parent, name);
    // Takes the size unscaled and scales it here, so callers mustn't do so first. Positions,
    // paddings and spacings are scaled by the callers.
    panel.SetSize(size * Scale(1));
    panel.Add<Image>().SetColor(color);
    return panel;
}

Label& WaterSortTempView::CreateText(const char* name, Node& parent, const std::string& message, float size,
                                     Color color) const {
    Label& label = AddBox(parent, name).Add<Label>();
    label.node.Stretch();
    // Rounded to a whole size, then the line height is taken from the rounded value: 30 gives 42.
    label.size = label.lineHeight = std::nearbyint(Scale(size));
    label.lineHeight.value *= 1.4f;
    label.align = AlignX::Center;
    // The style fields above are written directly, so the label has to be told.
    label.StyleChanged();
    label.SetColor(color);
    label.SetText(message);
    return label;
}

void WaterSortTempView::CreateButton(const char* name, Node& parent, const std::string& label, glm::vec2 size,
                                     Delegate<void()> click) {
    Node& button = CreatePanel(name, parent, Color::Hex(0xE09C47), size);
    button.Add<Button>().clicked.Add(std::move(click));
    CreateText("Label", button, label, 28, Dark);
}

REGISTER(WaterSortTempView)

}  // namespace WaterSort
