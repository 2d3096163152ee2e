// Why a runner became a coach, and where the cake comes from.
=== 跑道 ===
…… # bg:海边 # hideConversation:1.2
海堤上，脚步声一前一后。离灯塔还有四百米，前面的停了。
| Footsteps along the sea wall, one pair behind the other. Four hundred metres short of the lighthouse, the first pair stops.
@zsf 我每天都跑到这儿，然后掉头。七年了。
| I run as far as this every day, and then I turn round. Seven years now.
@zsf 那年省里决赛，最后一圈，我领先。然后膝盖“啪”的一声。
| Provincial final, last lap, and I was in front. Then my knee went pop.
@zsf 我妈在终点举着草莓蛋糕，上面写着“冠军”。我们坐在医院走廊里把它吃完了。
| Mum was at the line with a strawberry cake that said CHAMPION. We ate the whole thing in a hospital corridor.

* [蛋糕好吃吗？]
  | Was it a good cake?
    @zsf ……别人都问我疼不疼，你是第一个问这个的。
    | ...Everybody asks if it hurt. You're the first to ask that.
    @zsf 特别好吃。她说，蛋糕又不知道你跑了第几。
    | The best. She said the cake had no idea where I'd finished.
* [膝盖现在还疼吗？]
  | Does the knee still hurt?
    @zsf 早好了。可一看见终点，它就想起来了。
    | Healed long ago. But show it a finish line, and it remembers.

灯塔红白相间，就在前面。四百米，正好一圈。
| The lighthouse stands ahead of you, red and white. Four hundred metres: exactly one lap.
@zsf 就是这一圈。
| That's the lap.

* [剩下的，我们走过去。]
  | Let's walk the rest.
    @zsf 走？……对啊，也没人规定非得跑。
    | Walk? ...Huh. Nobody ever said it had to be running.
* [我跑得慢，你陪陪我。]
  | I'm slow. Keep me company?
    @zsf 学员开口，教练没有不答应的道理。跟上，注意呼吸。
    | A coach can't say no to that. Stay with me, and mind your breathing.

你们一起把手按在灯塔的墙上。
| Together you lay your hands on the lighthouse wall.
@zsf （低头看秒表，看了很久）
| (Looks at his stopwatch for a long time)
@zsf 七年零六分钟。个人最好成绩！
| Seven years and six minutes. A personal best!
-> DONE
