/*
 * Generates a board from a configuration and lets it be played on plain buttons. The public
 * methods either work on the view's own screens or, where it has none, pass the call on to a copy
 * made from a template. StartGame hands the configuration to the game service, whose BoardChanged
 * event has FillBoard rebuild the cells and the status text. A click on a cell goes back to the
 * same service, and the message of the move waits in lastMessage for the next rebuild.
 */
#include "MatchArrow/Rules/ArrowGameService.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Children.h"
#include "core/formats/Format.h"
#include "core/reflection/Template.h"
#include "ui/Canvas.h"
#include "ui/widgets/Control.h"

namespace MatchArrow {
using ReZazerove::GetText;

// For developers who try a configuration: its board as a grid of buttons, with the generator's figures. It needs no
// manager and has no lives, clock or rewards. Its screen is MatchArrow/ArrowWorkbench, which it brings along where it
// is put on a bare object.
class ArrowEliminateTempView : public Component {
public:
    static constexpr bool HasRectangle = true;

    void ShowStartScreen() {
        if (!startScreen) return OwnScreen().ShowStartScreen();
        // A random seed is not known yet; the status text shows the one used once there is a
        // board.
        seedText->SetText("Seed: " + (config.useRandomSeed ? "Random" : std::to_string(config.seed)));
        Show(*startScreen);
    }

    void StartGame() {
        if (!startScreen) return OwnScreen().StartGame();
        // Set before the game starts, so that a board announced by StartNewGame is already shown
        // with this text.
        lastMessage = GetText("点击箭头头部或任意体节尝试消除");
        try {
            gameService.StartNewGame(config);
            Show(*gameScreen);
        } catch (const std::runtime_error& error) {
            errorText->SetText(error.what());
            Show(*errorScreen);
        }
    }

    void ShowHint() {
        if (!startScreen) return OwnScreen().ShowHint();
        // ShowStatus reads the board and the report, so without a board there is nothing it could
        // show.
        if (gameService.CurrentBoard()) ShowStatus(gameService.DescribeHint());
    }

    DESCRIBE(ArrowEliminateTempView, Component, config, buildOnStart, cellSize, cellTemplate, startScreen, gameScreen,
             errorScreen, gridRoot, seedText, statusText, errorText, ShowStartScreen, StartGame, ShowHint)

protected:
    void OnCreated() override {
        // A bare object never uses its own service, so it has nothing to listen to.
        if (!startScreen) return;
        gameService.MoveResolved.Add({this, [this](const ArrowMoveResult& result) { lastMessage = result.Message; }});
        gameService.BoardChanged.Add({this, &ArrowEliminateTempView::FillBoard});
        gameService.GameCompleted.Add({this, [this] { ShowStatus(GetText("恭喜过关")); }});
    }
    void OnFirstFrame() override {
        if (buildOnStart) ShowStartScreen();
    }

private:
    // Of one on a bare object.
    ArrowEliminateTempView& OwnScreen() {
        // Made on the first call and reused afterwards; the configuration and cell size are copied
        // that one time.
        if (ownScreen) return *ownScreen;
        constexpr int AboveThePanels = 30000;
        Node& canvas = node.AddChild("ArrowEliminateTempCanvas", Node::Shape::Rectangle);
        canvas.Add<Canvas>().SetOrder(AboveThePanels);
        const TemplateRef screen = Application::Current().Service<Templates>().Screen("MatchArrow/ArrowWorkbench");
        auto& view = *screen->Instantiate(canvas).Get<ArrowEliminateTempView>();
        view.config = config;
        view.cellSize = cellSize;
        // Must be set before the copy's first frame, or its OnFirstFrame would cover a game that
        // StartGame had just opened.
        view.buildOnStart = false;  // this one tells it what to show
        return *(ownScreen = &view);
    }

    void Show(const Node& wanted) {
        // Compares addresses, so `wanted` must be one of these three nodes; with another one all
        // would be hidden.
        for (const Ref<Node>& screen : {startScreen, gameScreen, errorScreen})
            screen->SetActive(screen.Get() == &wanted);
    }

    void FillBoard(const BoardRef& board) {
        DestroyChildren(gridRoot->node);
        gridRoot->columns = board->Width();
        gridRoot->SetCell(cellSize);
        // Rows are made from the highest y down: a 2 by 2 board gives (0, 1), (1, 1), (0, 0), (1,
        // 0).
        for (int y = board->Height() - 1; y >= 0; --y)
            for (int x = 0; x < board->Width(); ++x) AddCell({x, y}, board->TryGetLineAt({x, y}));
        ShowStatus(lastMessage);
    }

    void AddCell(Cell cell, const ArrowLineData* line) {
        Node& made = cellTemplate->Instantiate(gridRoot->node);
        made.SetName(Format("Cell_{0}_{1}", cell.x, cell.y));
        // The cell is captured by value, because the handler outlives this call. Empty cells get
        // one too.
        made.Get<Button>()->clicked.Add({this, [this, cell] { gameService.ClickCell(cell); }});
        if (!line) return;
        // The fractions of these multiples stay well spread, 0.62, 0.24 and 0.85 for ids 1 to 3,
        // so that lines with close ids differ in hue.
        made.Find("Fill")->Get<Image>()->SetColor(
            Color::FromHsv(static_cast<float>(line->Id) * 0.6180339f, 0.58f, 0.92f));
        made.Find("Label")->Get<Label>()->SetText(
            cell == line->Head() ? ArrowDirectionUtility::ToShortLabel(line->Direction) : "o");
    }

    void ShowStatus(const std::string& message) {
        const BoardRef board = gameService.CurrentBoard();
        statusText->SetText(
            Fill(GetText("Seed {{seed}} | 剩余线条 {{lines}} | 剩余格子 {{cells}}\n{{summary}}\n{{message}}"),
                 {{"seed", gameService.LastGenerationReport()->Seed},
                  {"lines", board->ActiveLineCount()},
                  {"cells", board->OccupiedCellCount()},
                  {"summary", gameService.DescribeGeneration()},
                  {"message", message}}));
    }

    ArrowBoardConfig config;
    bool buildOnStart = true;  // shows the start screen by itself
    glm::vec2 cellSize{86};
    TemplateRef cellTemplate;
    // All three are set on a real screen; a missing startScreen is what marks a bare object.
    Ref<Node> startScreen, gameScreen, errorScreen;
    Ref<Grid> gridRoot;
    Ref<Label> seedText, statusText, errorText;
    Ref<ArrowEliminateTempView> ownScreen;

    ArrowGameService gameService;
    std::string lastMessage;
};

REGISTER(ArrowEliminateTempView)

}  // namespace MatchArrow
