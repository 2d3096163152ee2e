=== 广播 ===
你说完邀请，陆肖看了一眼表，转身进了广播室。 # bg:中央车站
| You make your invitation. Lu Xiao checks his watch, turns, and walks into the announcer's booth.
@lx 各位旅客请注意。四点零七分的列车，将晚点一分钟。
| Your attention, please. The 4:07 will be delayed by one minute.
整个车站都安静了。这是六年来的第一次。
| The whole station falls silent. It is the first time in six years.
喇叭里响起一段旋律，一路往上，然后稳稳地落了下来。
| A tune comes over the loudspeakers. It climbs and climbs, and then comes gently in to land.
@lx 四点零八分。正点。
| 4:08. On time.

* [你写完了！]
  | You finished it!
    @lx 最后四小节，每分钟九十六拍，左脚稍微拖一点。
    | The last four bars are at ninety-six to the minute, with a slight drag on the left.
* [你姐姐听到了吗？]
  | Has your sister heard it?
    @lx 她就在这班车上。回来的那个方向。
    | She's on this train. The inbound one.

@lx 一个人只能打拍子，几个人才叫乐队。你的队伍，缺一个管时间的。
| One person is only a beat. It takes several to make a band, and yours needs somebody to keep time.
@lx 旅客陆肖，现在上车。终点站，你说了算。
| Passenger Lu Xiao, now boarding. Destination: up to you.
-> DONE
