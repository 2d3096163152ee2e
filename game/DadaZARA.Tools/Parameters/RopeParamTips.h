/*
 * Holds the explanatory text for rope settings as compile-time constants. Most of them are
 * attached to a row of the parameter table as its Tip, while the last section covers settings
 * without a row. The texts repeat defaults, limits and formulas as prose, and nothing ties those
 * numbers to the code that enforces them. Whoever changes a range, a default or the way a setting
 * is applied has to update the text by hand.
 */
#pragma once
#include <string_view>

// What each setting of the ropes means, in the order of the catalog. Only a reader of the code sees it: no panel shows
// these texts.
namespace DadaZARA::RopeParamCatalog {

inline constexpr std::string_view TipGridSpacing =
    "格点间距，单位：米。相邻格点的世界距离，"
    "同时决定落格步长与「每格可延长多少绳」的换算（MoveExtensionCells × 本值）。属结构参数："
    "改完要点面板的「重建」，格线才会按新间距重画、把手才会归位到新网格。";
// With a half of 4 and a spacing of 0.5 m, the formula in the text holds a dragged handle within 4
// × 0.5 + 0.25 = 2.25 m.
inline constexpr std::string_view TipGridHalf =
    "网格半径，单位：格数。可落格范围是 -GridHalf..GridHalf；"
    "拖拽时把手被钳在 GridHalf × GridSpacing + 0.25 米以内。属结构参数，改完需重建。";
inline constexpr std::string_view TipHandleHeight =
    "把手静止时离地的高度，单位：米，也是松手后绳端回落的目标高度。改动会立刻把所有把手抬到/降到新高度；"
    "手势进行中会拒绝本次修改并恢复手势前的值，需等手势结束后重新调整。";
// Belongs to the row that changes the vertical part alone. Its range of -40 to 10 includes
// positive values, which pull upwards.
inline constexpr std::string_view TipGravityY =
    "重力的竖直分量，单位：米/秒²。负数向下；默认 -9.81。调向 0 绳身几乎不沉降，调得更负会让落地更快、"
    "地面摩擦更吃劲。即时生效。";
// The row accepts 0 to 5, so both the automatic 0 and the preview values between 0 and 1 pass the
// clamp and reach the host.
inline constexpr std::string_view TipFraming =
    "取景大小，范围 0~5，越大看得越远。0 = 自动适配（有效值按 1 处理）；1 = 完整可操作范围的安全适配基准，"
    "正式游玩取 ≥1；0<值<1 是构图预览，画面会被裁切且明确不可交互，把本项改回 0 或 ≥1 才恢复可玩。"
    "手势（拖动/自动移动/回落）未完成时所有请求都只排队，保持当前相机与交互，安全空闲后才提交；不会突然拉远，"
    "也不会在 A2 中假装取消手势。重置语义：面板「还原」不改取景，恢复默认请把本项设回 1（或 0）。";
// The 40 is typed into this text, while the row prints the constant from the framing maths. If
// that constant changes, the two will disagree.
inline constexpr std::string_view TipFixedFov =
    "固定竖直 FOV，只读研发常量（40°）。改它必须重做取景与触控回归，因此不开放运行时调整。";
inline constexpr std::string_view TipCameraY =
    "当前相机高度（米），只读。固定位置在 (0, cameraY, 0) 朝 -Y；由取景基准 × framing 得出，玩家不能旋转或平移。";
inline constexpr std::string_view TipEffectiveFraming =
    "当前实际生效的 framing，只读。手势中写入的新值会显示为待生效；0 表示自动（有效 1），0~1 之间表示构图预览。";
inline constexpr std::string_view TipViewport =
    "实际游戏视口，单位：像素，原点在左下角，只读。从整屏（不扣除刘海与安全区）出发，按最小宽高比收窄为居中的竖条；"
    "相机像素矩形与触控命中都用它，分辨率变化时重算。刘海与圆角由 HUD 自己读取安全区来避让，相机画面铺满整屏，"
    "切到正交场景时画面才不会跳动。悬浮的调试面板不占视口，只拦截落在它上面的输入。";
inline constexpr std::string_view TipFloorYReadOnly =
    "棋盘基面高度，只读。A2 起固定为 0；历史 schema1 的非 0 值会标注「历史旧值」并按旧数据读取，不写回文件。";
inline constexpr std::string_view TipSubSteps =
    "进场/重建预热时每 tick 的子步数。求解主循环按 240~360 Hz 自适应分子步，不读本值；只在预热时生效。";
inline constexpr std::string_view TipSimulationRate =
    "进场/重建预热时使用的 tick 频率（Hz）。与 SubSteps 一起决定预热步长；只在预热时生效。";
inline constexpr std::string_view TipInternalDamping =
    "内部阻尼，单位：1/秒。只吃绳子自身的形变速度，不吃整体平移。0 = 纯 XPBD，波纹要几十帧才散；越大越「绷」，"
    "过大会像泡在糖浆里。";
inline constexpr std::string_view TipEnableSleeping =
    "允许静止后休眠：全场无驱动且速度低于阈值、持续 0.35~0.5 秒就冻结求解。关掉会一直烧 CPU，"
    "但能排除「该动的时候不动」的嫌疑。";
// By the rule given here, a short side of 1080 pixels makes 3 pixels per unit, so the default of
// 48 covers 144 pixels.
inline constexpr std::string_view TipPickDiameterUi =
    "拾取热区直径，单位：逻辑 UI 单位（不是物理像素）。统一按游戏视口短边 360 逻辑单位换算："
    "1080 短边 = 3 像素/逻辑单位，48 逻辑单位约 144 像素；热区、吸附、反馈和调试面板共用这一套换算。默认 48，"
    "范围 24~96。改动只影响下一次按下，拖动中的手势不受影响；重置为 48。";
inline constexpr std::string_view TipCheckSnapLength =
    "开启时，落点预览检查绳长并允许临界近点补足；关闭时，只检查吸附范围和格点可用性。拖动的物理绳长上限仍然生效。";
inline constexpr std::string_view TipSnapLengthGraceRadiusUi =
    "绳长临界吸附半径，单位：逻辑 UI 单位（与普通吸附同单位，独立字段）。只有真实拖动把手已进入这个很小的半径、"
    "目标为 Normal、未被他人占用且视口有效时，才在普通吸附因绳长/材料略不足而失败时考虑一次最小补足，"
    "让把手真正落到点位并稳定；补足只发生一次，不随预览/多帧/反复试探累加，下一手势或 Reset 回到基线。默认 8，"
    "范围 1~18。必须严格小于“吸附进入”，超半径或明显过长仍拒绝；不能把它当作普通吸附范围。重置为 8。";
// The order of the three radii cannot come from the ranges, which overlap: 1 to 18, 6 to 36 and 6
// to 72. A value can therefore pass the row's clamp and still be refused. With the critical radius
// at its default of 8, entering at 7 breaks the order.
inline constexpr std::string_view TipSnapEnterRadiusUi =
    "普通吸附的进入半径，单位：逻辑 UI 单位。真实把手进入该半径才把邻近格点列为候选；默认 26，范围 6~36。"
    "它必须严格大于“绳长临界吸附”、严格小于“吸附离开”，否则本次修改被拒绝并保持旧值。"
    "还要受投影后的邻格距离 0.60 倍上限约束，避免取景变远后吸附锁在原地；只影响候选显示与松手提交，"
    "不改变物理速度上限；即时生效。重置为 26。";
// The gap between entering and leaving prevents flicker. With the defaults, a candidate taken at
// 26 units is kept until the handle is more than 36 away, unless the limits from the neighbour
// distance are smaller.
inline constexpr std::string_view TipSnapLeaveRadiusUi =
    "普通吸附的离开半径，单位：逻辑 UI 单位。候选一旦选中，把手要移出该半径才放弃，用它消除邻格闪烁；默认 36，"
    "范围 6~72，必须大于进入半径。与进入半径一样会被邻格屏幕距离的 0.72 倍夹住，永远不会大于邻格距离而锁死。"
    "这是预览迟滞字段，不等于普通吸附/临界吸附两项。即时生效。重置为 36。";
inline constexpr std::string_view TipSelectScale =
    "选中把手的显示缩放，单位：倍。只改渲染用的变换，不影响碰撞、拾取半径与关卡数据；手势结束后恢复原缩放。"
    "默认 1.15，范围 1~1.5。即时生效。重置为 1.15。";
inline constexpr std::string_view TipPickPixelsReadOnly =
    "当前设备上拾取热区的实际像素直径，只读。由逻辑单位直径 ×（视口短边 ÷ 360）得出，"
    "用来核对 48 逻辑单位不是 48 物理像素。";
inline constexpr std::string_view TipSnapPixelsReadOnly =
    "当前设备上三个吸附半径（普通进入 / 预览离开 / 绳长临界）的实际像素值，只读。"
    "数值同时已考虑邻格距离上限与“临界 < 普通”的关系；用于核对触控手感与 HUD 标注是否同一口径。";
inline constexpr std::string_view TipSnapConfigReadOnly =
    "吸附配置诊断，只读。显示当前 临界/进入/离开 逻辑单位、是否满足“临界 < 进入 < 离开”，"
    "以及最近一次被拒绝的配置及原因。非法组合不会静默交换含义，也不会写入 Settings。";
// At the default of 720 units a second and 3 pixels per unit, the handle may cross 2160 pixels a
// second. The row's minimum is 0 because that value is the switch back to the limit in metres.
inline constexpr std::string_view TipPointerDragSpeedUi =
    "指针手势的逻辑速度上限，单位：逻辑 UI 单位/秒。实际世界速度 = 本值 × 逻辑转像素 × 当前把手深度上的米/像素，"
    "米/像素 = 2 ×（相机Y − 把手Y）× tan(FOV/2) ÷ 视口高。因此取景拉远时世界速度自动变大、屏幕跟手速度不变，"
    "不乘 1/framing。只作用于真实指针拖动；脚本移动/回位仍用 MaxDragSpeed 的米/秒语义，扫掠与运动保护照旧。"
    "0 = 关闭动态换算、退回 MaxDragSpeed。默认 720，范围 0~2400；不会写回 MaxDragSpeed。";
inline constexpr std::string_view TipPointerSpeedReadOnly =
    "当前指针拖动速度诊断，只读。显示逻辑速度、屏幕像素速度、当前深度换算出的理论世界速度（米/秒），"
    "以及被“半径 × 步长系数 × 子步频率”扫掠上限夹取后的有效值；不改写任何配置。";
inline constexpr std::string_view TipMaxDragSpeed =
    "脚本移动、落位与压测的世界速度上限，单位：米/秒；也是 PointerDragSpeedUi=0 时指针拖动的回退上限。"
    "真实指针拖动默认改由“指针逻辑速度”按当前相机深度动态换算，不再固定用本值（换算结果不写回这里）。"
    "它还会和 MaxPinStepRadii 一起决定 HUD 上显示的最高可用速度。";
// Covering 0.65 m in 0.1 s takes 6.5 m/s, which lies well inside the row's limit of 15.
inline constexpr std::string_view TipMaxLiftSpeed =
    "把手抬起的上升速度上限，单位：米/秒。抬起要跟手：DragLift 的 0.65 米应在约 0.1 秒内走完；"
    "每子步还受「半径 × MaxPinStepRadii」护栏夹取。";
inline constexpr std::string_view TipMaxDropSpeed =
    "把手落下的竖直速度上限，单位：米/秒。合法预览落位后把手按此速度降回目标高度；调太大会直接压穿绳堆。";
inline constexpr std::string_view TipDragLift =
    "拖拽时把手自动抬高的高度，单位：米。抬起来后高于全场所有绳，拖拽路径上不可能碰撞；"
    "松手落回时才压到别的绳形成缠绕。这是整套解绳机制的核心，不要调到接近或低于绳径。"
    "手势进行中会拒绝本次修改并恢复手势前的值，需等手势结束后重新调整。";
// Two cells at a spacing of 0.5 m allow 1 m of extra rope for one move, so changing the spacing
// changes this budget too.
inline constexpr std::string_view TipMoveExtensionCells =
    "每次移动开始时允许绳长增加的格数（预算 = 本值 × GridSpacing）。预算只在按下那一刻结算，拖动过程中不再追加。"
    "调大更容易绕过障碍，但绳子会更松、更容易自缠绕。";
inline constexpr std::string_view TipReachSlack =
    "端点已到可达边界且确实有接触时，额外保留的绕路材料，单位：米。它决定「端点停住后绳子还剩多少长度可以绕路」；"
    "调到接近 0 会让拉直的绳横向推不动、一碰就成死局。";
// For a rope with a length limit of 3 m, the default of 0.95 lets the end reach 2.85 m. The row
// accepts values up to 1, so the advice to stay clearly below it is not enforced by the clamp.
inline constexpr std::string_view TipMaxReachScale =
    "端点可达半径 = 长度上限 × 本系数。必须明显小于 1（默认 0.95）：系数太接近 1，加上 ReachSlack 也几乎没余量，"
    "拉直后横向推不动。";
inline constexpr std::string_view TipKeepTaut =
    "自动收紧总开关。开启后每步沿真实绕行路径回收松弛，让绳保持贴身；关掉绳子会逐渐变松、走动范围更大。";
inline constexpr std::string_view TipReelTightenSpeed =
    "自动收紧的速度上限，单位：米/秒。太快会把绳猛地拽直（看着像抽搐），太慢跟不上把手。";
inline constexpr std::string_view TipTightenSlackTolerance = "响应式休眠检查用的自由绳余弯容差，单位：米。";
inline constexpr std::string_view TipReelTensionStrain =
    "响应式卷盘的预张紧量，以绳长比例表示，上限为被动弹性额度的一半。";
inline constexpr std::string_view TipAutoRetract =
    "解开后自动收绳的总开关。开启后确认自由的绳会缩回把手，且不再参与判定与碰撞。";
inline constexpr std::string_view TipFreeEnterScale =
    "三维近邻诊断范围的系数，仅影响距离诊断的搜索范围。解开使用 XZ 投影交叉，不读取本值。";
inline constexpr std::string_view TipFreeHoldTime =
    "操作结束后，绳身 XZ 投影持续无交叉才解开的等待时间，单位：秒。Pin 连接点不算缠绕。";
// Forty segments of 0.05 m make a rope of 2 m. Halving the segment length without doubling the
// count therefore halves the rope.
inline constexpr std::string_view TipSegments =
    "每根绳的段数。绳总长 = 段数 × 段长；段数越多越柔软，求解与渲染都更贵。属结构参数，改完需重建。";
inline constexpr std::string_view TipSegLen =
    "每段静止长度，单位：米。段越短越平滑，但总长会不够，要同时把段数加上去。属结构参数，改完需重建。";
inline constexpr std::string_view TipRadius =
    "绳的碰撞半径，单位：米，碰撞、判定与渲染都用它。碰撞与判定即时生效；从面板修改时视觉半径同步更新，"
    "在场景文件里修改则要重建后才看得到。手势进行中会拒绝本次修改，需等手势结束后重新调整。";
inline constexpr std::string_view TipRadialSegments =
    "绳索网格的截面边数（4~12）。只影响外观与渲染开销，不影响模拟。属结构参数，改完需重建。";
// At 240 steps a second, the row's maximum of 1440 stands for six seconds of simulated time.
inline constexpr std::string_view TipWarmStartSteps =
    "进场预热子步数（按 240 Hz 定步长跑）。让几根交错的绳在开局前先松好，调大更稳定但进场/重建更慢。"
    "只在进场或重建时读取。";
// The default of 1/240 is about 0.0042 s, which is why the row shows four decimals.
inline constexpr std::string_view TipWarmStartStep =
    "预热步长，单位：秒。默认 1/240；调小更稳但步数要相应增加。只在进场或重建时读取。";
inline constexpr std::string_view TipRunAutoCapture =
    "进场后自动跑批：按时间线截图 + 逐档跑压力测试 + 落盘报告。只在进场时读取，运行时改无效。";
inline constexpr std::string_view TipBalancedRendering =
    "进场时把 Quality 切到 Balanced（退出时还原）。只在进场时读取。";
// For a radius of 0.055 m, a factor of 0.5 and 240 substeps a second, the implied limit is 0.055 ×
// 0.5 × 240 = 6.6 m/s. Raising the drag speed beyond that has no effect.
inline constexpr std::string_view TipMaxPinStepRadii =
    "每次求解子步允许把手移动的最大距离，单位：绳半径。这是一个隐含速度上限（半径 × 本值 × 每秒子步数），"
    "与拖动限速取较小值。调大更跟手，但穿模/漏检风险上升。";
inline constexpr std::string_view TipStressTest =
    "压力测试：让第一根绳的把手在固定两点间往复拖动（快捷键 S）。用于把「会不会穿模」变成可复现的量化曲线。";
inline constexpr std::string_view TipStressSpeed =
    "压力测试时把手的目标速度，单位：米/秒。"
    "实际速度还会被 MaxDragSpeed 与「半径 × MaxPinStepRadii × 子步 × 频率」夹住，HUD 会显示两者取小。";

// ---- Settings that have no row: a scene sets them
inline constexpr std::string_view TipSkinCatalog =
    "皮肤目录（远程资源 RemoteRes/DadaZARA/SkinCatalog）。缺失时全部回退保底材质，保留原 skinId 供诊断，"
    "不阻断加载。";
inline constexpr std::string_view TipSkinCatalogPath = "皮肤目录在随包资源里的路径。只在皮肤目录引用为空时使用。";
inline constexpr std::string_view TipFloorY =
    "棋盘基面高度，单位：米。A2 起固定为 0，不再作为可调项；历史 schema1 关卡若带非 0 值，"
    "按旧数据读取并标注「历史旧值」，不改写源文件。新保存的关卡写 0。";
// Describes the whole gravity vector, unlike the text for the row above, which deals with its
// vertical part.
inline constexpr std::string_view TipGravity =
    "重力加速度，单位：米/秒²。只作用于绳身自由沉降与地面摩擦的正压力（把手是运动学驱动的，不受它影响）。"
    "分量值越大绳越「沉」，越接近 0 越飘。即时生效。";
inline constexpr std::string_view TipAdaptiveSampling =
    "运行时按接触距离调整采样：预计靠近其他绳索的长段先拆细，稳定远离且近直的段再合并。保护把手附近与 XZ 交叉关系。"
    "开关后重开关卡作对照。";
inline constexpr std::string_view TipCacheResponsiveContacts =
    "响应式求解复用覆盖全部运动的保守接触候选；越界或结构改变立即重建，连续碰撞仍逐次验证。";
inline constexpr std::string_view TipResponsiveIslandSleeping =
    "响应式求解中，稳定的接触连通组退出计算；输入、参数变化及活动绳接近立即唤醒整个组，休眠绳仍参与碰撞。";
inline constexpr std::string_view TipAdaptiveSolverIterations =
    "响应式求解至少执行三轮主约束；位置修正和接触误差足够小且材料长度合法后提前结束，复杂接触继续使用原有迭代上限。"
    "关闭可对照原固定轮次。";
// At the stated cost of 0.35 ms a pass for 87 segments, the default of three passes takes about
// 1.05 ms per substep.
inline constexpr std::string_view TipResponsiveMainPasses =
    "每个子步的主约束轮数硬上限，默认 3。降低它按比例省时间（每轮约 0.35ms/87 段），代价是接触恢复变软、"
    "快速拖动更容易穿模。";
inline constexpr std::string_view TipResponsiveCleanupPasses =
    "主约束之后的长度与接触收尾轮数。最后可再做几轮接触分离，处理残余穿透。";
// At 60 frames a second, a target of 360 Hz asks for 6 substeps and the default cap reduces them
// to 4. At 120 frames a second it asks for 3, and the cap does nothing.
inline constexpr std::string_view TipResponsiveSubstepCap =
    "每帧子步数上限，默认 4（拖动时按 360Hz 目标向上取整后再夹到这里）。子步越少越省，但单步位移变大、"
    "扫掠窗口变粗，快速拖动穿模风险直接上升；它同时决定把手跟随的隐含速度上限。";
inline constexpr std::string_view TipBendCompliance =
    "写入关卡数据的弯曲柔度（越小越硬）。当前求解器不读取：弯曲形状由采样与几何决定。";
inline constexpr std::string_view TipLoadLevelOnStart =
    "进播放模式时加载 Levels 目录里上一次保存/载入过的关卡。反复调同一道题时用它，不用每次手动点「载入」。";
// A level named here wins over the switch that loads the last one, and its file replaces the
// geometry and warm-up values set in the scene.
inline constexpr std::string_view TipLevelAsset =
    "指定一个关卡文件（绳子关卡目录里的 JSON），优先于「载入上次关卡」开关。载入后摆法、"
    "场地大小与把手格点都来自文件，上面的几何与预热参数在这条路径上不再生效。留空则使用程序化摆法。";

}  // namespace DadaZARA::RopeParamCatalog
