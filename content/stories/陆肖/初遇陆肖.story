// 陆肖 dispatches the trains. He speaks like a platform announcement, to the second, and hears music in everything.
=== 站台 ===
站台那头，有人用铅笔敲着栏杆。哒，哒哒，哒。 # bg:中央车站
| Further down the platform, somebody is tapping a pencil on the railing. Tap, ta-tap, tap.
@lx 这位旅客，请退到黄线以内。另外，请再走一遍。
| Passenger, please stand behind the yellow line. Also, please walk that bit again.

* [（莫名其妙地再走一遍）]
  | (Walk it again, puzzled)
    @lx 每分钟九十六步，左脚稍微拖一点。很好听。
    | Ninety-six to the minute, with a slight drag on the left. Very nice.
* [我走错了吗？]
  | Did I do it wrong?
    @lx 没有。别人都是赶车的节奏，只有你是刚到的节奏。
    | No. Everybody else walks like a departure. You walk like an arrival.

@lx 陆肖，调度员。我有四十秒空闲，可以用来认识你。
| Lu Xiao, dispatcher. I have forty seconds free, and can use them to meet you.
@lx （递来一边耳机）没有音乐。车轮，风，远处的道口铃。
| (Holds out one side of his headphones) No music. Wheels, wind, a far-off crossing bell.
@lx 四点零七分的慢车，正在过桥。全天最好的一段。
| The 4:07 stopping train, crossing the bridge. Best passage of the day.

* [像一首歌的前奏。]
  | It's like the start of a song.
    @lx ……你也听得出来？我以为是耳机坏了，坏了六年。
    | ...You hear it too? I thought my headphones were faulty. For six years.
* [四十秒到了吧？]
  | Aren't my forty seconds up?
    @lx 超了十二秒。奇怪，我一点也不想广播道歉。
    | Twelve seconds over. Strange. I feel no urge to apologise for the delay.

@lx 本次谈话到此结束。下一班，明天同一时间，同一站台。
| This conversation terminates here. The next one leaves tomorrow: same time, same platform.
-> DONE
