/*
 * Holds the fixed table of developer controls for boards, layouts, looks and published content,
 * and answers lookups by key. The table is constant data built at compile time, so lookups share
 * no changing state and need no set-up call. A caller goes from a key constant to a row with Find,
 * then uses the row's own InRange or Clamp on a number it wants to apply. Nothing here applies a
 * value or runs an action; a row only describes its control.
 */
#include "DadaZARA.Tools/Parameters/RopeContentParameterCatalog.h"

#include <algorithm>
#include <cmath>

namespace DadaZARA {

// Forces a number into the row's range, while InRange only tests it. For the column count, with
// its range of 1 to 64, 0 becomes 1 and 65 becomes 64. Kinds without a range have 0 for both ends,
// so here they turn every number into 0, although InRange accepts any number for them; ask
// HasRange first.
float RopeContentParam::Clamp(float value) const {
    // The finite test comes first because a NaN compares false with both ends, so std::clamp would
    // hand it back unchanged. Infinity also gives 0, not the nearer end. That 0 is not moved into
    // the range: for the column count it lies below the minimum of 1, so a caller that needs a
    // usable number must check the result with InRange.
    return std::isfinite(value) ? std::clamp(value, Min, Max) : 0;
}

namespace RopeContentParameterCatalog {
namespace {

using Kind = RopeContentParamKind;
using enum RopeContentParamReset;

// Key, kind, default, range, unit, when it takes effect, help, reset.
constexpr RopeContentParam Rows[] = {
    {NameMode, Kind::Choice, "Grid", 0, 0, "", "切换后作为草稿，不立刻生效",
     "棋盘模式：Grid=矩阵棋盘，Prefab=目录 Prefab 快照。必须显式选择，不由 Prefab 是否有引用来推测。", Applied},
    {NameBoard, Kind::Choice, "", 0, 0, "", "选择后进入待应用草稿",
     "目录中的棋盘条目。Grid 模式读取 Columns/Rows/HandleRestHeight，Prefab 模式只读快照。", Applied},
    {NameLayout, Kind::Choice, "", 0, 0, "", "选择后进入待应用草稿",
     "与当前棋盘身份兼容的 schema2 摆法。草稿可以为空，但空摆法不能发布。", Applied},
    {NameColumns, Kind::Int, "9", 1, 64, "列", "应用草稿时生效", "Grid 模式列数。Prefab 模式只读不适用。", Default},
    {NameRows, Kind::Int, "9", 1, 64, "行", "应用草稿时生效", "Grid 模式行数。Prefab 模式只读不适用。", Default},
    {NameHandleHeight, Kind::Float, ".13", 0, 2, "m", "应用草稿时生效",
     "Grid 模式把手静止高度。必须与摆法端点高度一致；Prefab 模式由快照决定。", Default},
    {NameApplyDraft, Kind::Action, "", 0, 0, "", "原子切换新 World",
     "把待应用棋盘/摆法构造为临时世界，完整验证后原子替换；失败保留旧世界。", None},
    {NameReplay, Kind::Action, "", 0, 0, "", "重建当前已应用基线",
     "ReplayCurrent：恢复已应用的编辑基线，不应用任何待生效行列。", None},
    {NameReset, Kind::Action, "", 0, 0, "", "有草稿时三选",
     "ResetBoard：有草稿时选择应用并重置/放弃修改并重置/取消；无草稿时重建当前 board 与已应用 Layout。", None},
    {NameUndo, Kind::Action, "", 0, 0, "", "切回旧 World 对象",
     "UndoEdit：恢复上一完整结构状态（原 World 对象、原编辑基线），不是 Reset。", None},
    {NameRedo, Kind::Action, "", 0, 0, "", "切回被撤销的 World", "Redo：恢复被撤销的完整结构状态；新提交会清空 redo。",
     None},
    {NameAddStart, Kind::Choice, "", 0, 0, "", "添加预览参数", "新绳起点 socket。Normal/Locked 都可作为初始端。",
     Default},
    {NameAddEnd, Kind::Choice, "", 0, 0, "", "添加预览参数", "新绳终点 socket。不能与起点相同，也不能已被其他绳占用。",
     Default},
    {NameAddVia, Kind::Choice, "", 0, 0, "", "添加预览参数",
     "可选中转 socket；空表示直线路径。预览会按完整折线检查长度与碰撞。", Default},
    {NameAddName, Kind::ReadOnly, "Rope", 0, 0, "", "添加时写入 Layout",
     "新绳显示名称；RopeId 由 Guid 生成，旧绳 id 保持不变。", Default},
    {NameAddSegments, Kind::Int, "40", 2, 20000, "段", "添加时生效", "新绳段数；点云长度必须为段数+1。", Default},
    {NameAddRadius, Kind::Float, ".055", 0.001f, 0.5f, "m", "添加时生效",
     "新绳碰撞/外观半径；添加前按真实半径和检查与现有绳的碰撞。", Default},
    {NameAddMaterial, Kind::Float, "2.65", 0.05f, 100, "m", "添加时生效",
     "新绳材料总长；折线路径不得超过材料上限，也不得默认穿过旧绳。", Default},
    {NameAddSkin, Kind::ReadOnly, "", 0, 0, "", "下一批皮肤系统",
     "皮肤 id 来自制作期注册的 SkinCatalog；普通选择不手填 id，未知 id 只保留 fallback 诊断。", Default},
    {NameAddTint, Kind::Color, "#FFFFFF", 0, 0, "", "添加时生效", "新绳颜色（逐对象 tint，不复制材质）。", Default},
    {NameDeleteRope, Kind::Action, "", 0, 0, "", "删除整根绳",
     "按 stableRopeId 删除整根及两端，需独立确认；开关/切世界会让旧确认失效。", None},
    {NamePauseRetract, Kind::Action, "", 0, 0, "", "切换用户自动收绳选择",
     "与顶部开关、旧高级页同名开关统一路由到 Session 的唯一用户选择；编辑期间另有临时 hold。", None},
    {NameSave, Kind::Action, "", 0, 0, "", "写私有 schema2 草稿",
     "开发包可把当前摆法保存为持久化数据目录下的私有 schema2 草稿；正式包关闭此功能。", None},
    {NamePublishedEnable, Kind::ReadOnly, "false", 0, 0, "", "启用只读发布前缀",
     "UsePublishedContent：正式编号内容走随包/缓存/远端；私有编辑/生成/导出仍由 DebugGate+development 控制。", Default},
    {NamePublishedSeries, Kind::ReadOnly, "rope-series-1", 0, 0, "", "启动前配置",
     "发布系列身份。编号从 1 连续；不同 series 不能混用同一 cache。", None},
    {NamePublishedBaseUrl, Kind::ReadOnly, "", 0, 0, "", "启动前配置",
     "正式必须 https；http 只允许 localhost/127.0.0.1 本地开发。未配置时只显示随包有限前缀。", None},
    {NamePublishedStart, Kind::Int, "1", 1, 9999, "关", "启动自动加载", "PublishedStartNumber：首个加载编号。",
     Default},
    {NamePublishedPrefetch, Kind::Int, "1", 0, 3, "关", "当前关接管后后台执行",
     "后台预取 N+1(+2)；只缓存/校验，不替换当前 world，不额外 WarmStart。", Default},
    {NamePublishedLoad, Kind::Action, "", 0, 0, "", "加载指定编号",
     "先随包/已验证缓存，再网络；结果必须通过 actual bytes SHA、canonical hash、publishedValidate、board pin、"
     "solution identity。",
     None},
    {NamePublishedNext, Kind::Action, "", 0, 0, "", "加载下一编号",
     "只有 manifest 中确实存在 N+1 时才可用；不伪造下一关。", None},
    {NamePublishedRetry, Kind::Action, "", 0, 0, "", "重试当前/起始编号",
     "失败保留旧 world 与已完成进度；断网未缓存时明确“该关卡尚未下载”。", None},
    {NamePublishedCancel, Kind::Action, "", 0, 0, "", "取消加载/预取",
     "取消会释放进行中的网络请求及其临时文件；迟到的回调不得覆盖新的当前关。", None},
    {NamePublishedMark, Kind::Action, "", 0, 0, "", "真正完成检查",
     "只有当前 world 仍被 Session 接管且 AllRopesRetracted 时才记录完成；不接受用户任意标记。", None},
    {NamePublishedCacheFiles, Kind::Int, "96", 8, 512, "个", "每次成功下载后",
     "有限 cache 文件数预算；当前运行关卡与其预取受保护。", Default},
    {NamePublishedCacheBytes, Kind::Float, "67108864", 1048576, 1073741824, "bytes", "每次成功下载后",
     "有限 cache 字节预算；LRU 只清理自有内容文件，不删进度/manifest。", Default},
    {NameSkinRope, Kind::Choice, "", 0, 0, "", "选择即刷新皮肤控件",
     "当前 World 的 stableRopeId；换皮/改色只作用于这根绳，不重建世界。", Applied},
    {NameSkinChoice, Kind::Choice, "default", 0, 0, "", "即时切换材质引用",
     "皮肤目录 id（远程资源 RemoteRes/DadaZARA/SkinCatalog）；缺失时回退保底材质并保留 id 诊断。", Default},
    {NameSkinTint, Kind::Color, "#FFFFFF", 0, 0, "", "即时写入这根绳自己的渲染参数",
     "逐对象 tint；捕获读 Tube.Tint，不反读共享材质颜色。", Default},
    {NameSkinDensity, Kind::Float, ".5", 0, 8, "每米", "即时；不重建 mesh",
     "弧长花纹密度：shader 用 V(真实弧长米) * 该值，物理拉伸后花纹仍沿线。", Default},
    {NameSkinEmission, Kind::Color, "#000000", 0, 0, "", "即时", "克制发光；上限保守，避免强发光抹掉交叉层次。",
     Default},
    {NameFakeLightStrength, Kind::Float, "1", 0, 1, "", "即时",
     "假光照整体强度（仅调试/美术）；不依赖实时灯光组件，手机低质仍可读。", Default},
    {NameShadowEnabled, Kind::Choice, "true", 0, 0, "", "即时",
     "假接触阴影开关；只视觉、不参与碰撞/拾取，移动端低质可关。", Default},
    {NameShadowOpacity, Kind::Float, ".42", 0, 1, "", "即时", "阴影不透明度上限；不遮绳身深度。", Default},
    {NameShadowWidth, Kind::Float, ".16", 0.01f, 0.5f, "m", "即时", "阴影基础半宽；高处按 fadeHeight 扩散。", Default},
    {NameShadowFade, Kind::Float, ".28", 0.01f, 1, "m", "即时", "离地渐变高度：超过该高度的绳/把手不投影。", Default},
    {NameShadowSpread, Kind::Float, ".65", 0, 1, "", "即时", "高处阴影扩散量；只改视觉宽度，不唤醒物理、不改共享材质。",
     Default},
    {NameShadowQuality, Kind::Int, "96", 8, 96, "环", "即时",
     "每根绳阴影最大采样环数；超出按 stride 抽稀，顶点有上限。", Default},
    {NamePerfStart, Kind::Action, "", 0, 0, "", "开始采样",
     "开始记录真实的整帧耗时（不受时间缩放影响）与世界求解耗时 SolveMs；不会自动写报告。", None},
    {NamePerfStop, Kind::Action, "", 0, 0, "", "停止采样", "停止采样并保留现有样本。", None},
    {NamePerfClear, Kind::Action, "", 0, 0, "", "清空样本", "清空有界环形样本与峰值内存；不影响运行。", None},
    {NamePerfExport, Kind::Action, "", 0, 0, "", "写私有 JSON",
     "只在用户明确操作时写入持久化数据目录下的 DadaZARA/perf；正式包不会自行上传任何遥测。", None},
};

}  // namespace

// Gives a view of the table itself, not a copy. The rows have static storage, so the span and
// pointers to its elements stay valid as long as the program runs, and a row can be recognised by
// its address.
std::span<const RopeContentParam> All() {
    return Rows;
}

// Looks a row up by its exact key, with case counting: "content.mode" is found, "Content.Mode" is
// not. An unknown or empty key gives null, so test the result before using it unless the key is
// one of the constants from the header.
const RopeContentParam* Find(std::string_view name) {
    // A plain scan from the top, comparing only the Name of each row. With a repeated key the
    // later row could never be reached, so keys must stay unique.
    const auto found = std::ranges::find(Rows, name, &RopeContentParam::Name);
    // The search reports a miss as the end of the array, which must not be dereferenced; callers
    // get null in its place.
    return found == std::end(Rows) ? nullptr : found;
}

}  // namespace RopeContentParameterCatalog
}  // namespace DadaZARA
