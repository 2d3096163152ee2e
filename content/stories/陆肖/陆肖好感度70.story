=== 调度室 ===
两班车之间有九分钟。桌上一张旧时刻表，背面全是音符。 # bg:中央车站
| There are nine minutes between trains. An old timetable lies on the desk, its back covered in music.
@lx 写给我姐的。她坐四点零七分的车去外地，我答应写完就寄给她。
| It's for my sister. She left on the 4:07, and I promised to send it when it was finished.
@lx 还差最后四个小节。目前晚点：六年。
| It is four bars short. Current delay: six years.
一个小音乐盒响了起来。旋律一路往上走，在最高的地方断了。 # showItem:02105
| A little music box begins to play. The tune climbs and climbs, and breaks off at the top.
@lx 每次都停在这一站。
| It always stops at this station.

* [写完了，就像真的告别了？]
  | Would finishing mean goodbye?
    @lx ……我每天送走四十班车，居然没想到是这个原因。
    | ...I see off forty trains a day, and that never occurred to me.
* [（顺着旋律哼下去）]
  | (Hum on from where it stops)
    @lx 跑调了。但你是往下哼的，像进站。我一直在写出站。
    | Out of tune. But you went down, like a train pulling in. I've been writing it pulling out.

@lx 那天我忙着看信号，没有挥手。
| I was watching the signals that day. I didn't wave.

* [就这样寄给她吧。]
  | Send it as it is.
    @lx 留四个空小节，请她回来填。……这算是一张车票。
    | Four empty bars, for her to come home and fill. ...That's practically a ticket.
* [把挥手写进去。]
  | Put the wave in the song.
    @lx 四个小节，正好够挥四下。铅笔借我。
    | Four bars. Just enough for four waves. Lend me that pencil.

四点零七分的车开过去了。
| The 4:07 goes by.
@lx （举起手，朝一车不认识的人挥了很久）
| (Raises his hand, and waves and waves at a trainful of strangers)
-> DONE
