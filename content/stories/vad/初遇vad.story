// 高远 coaches at the gym. He counts everything in sets and laps, and has a sweet tooth that he would rather not have.
VAR 保密 = false

=== 角落 ===
咖啡厅最里面的角落，有人把菜单竖在桌上，像一面盾牌。 # bg:咖啡厅
| In the far corner of the café, somebody has propped up a menu like a shield.
菜单后面，露出半块草莓蛋糕。 # continue
| Half a strawberry cake shows behind it.
@zsf 哇！你、你什么时候站在那儿的？
| Whoa! How long have you been standing there?

* [从第二块开始。]
  | Since your second slice.
    @zsf 那是热身。这块才是正式组。
    | That was the warm-up. This one's the working set.
* [我什么都没看见。]
  | I didn't see a thing.
    ~ 保密 = true
    @zsf 好眼力！能看不见这么大一块蛋糕，是个人才。
    | Good eyes! It takes real talent to miss a cake this size.
* [你嘴角有奶油。]
  | You've got cream on your chin.
    @zsf 这是……蛋白粉。草莓味的。带裱花的那种。
    | That's... protein powder. Strawberry. The piped kind.

@zsf 我叫高远，在对面健身房当教练。早上刚跟学员说完“管住嘴”。
| I'm Gao Yuan, I coach at the gym across the street. Just this morning I told a whole class to lay off sugar.
@self 我是{{nickname}}，今天刚到镇上，才认识一个人。
| I'm {{nickname}}. I got here today, and I know exactly one person.
@zsf 才一个？那不行。认识人跟跑步一样，最难的是穿鞋出门。
| Just the one? Can't have that. Meeting people is like running: the hard part is getting your shoes on.
-> 叉子

=== 叉子 ===
@zsf 来，盘子放中间，叉子给你。分你一半。
| Here. Plate in the middle, a fork for you. Half of it's yours.

* [那我就不客气了。]
  | Don't mind if I do.
    @zsf 漂亮！一人一半，热量减半，这叫科学训练。
    | Great form! Half each, half the calories. That's sports science.
* [草莓留给你。]
  | The strawberry's yours.
    @zsf 把草莓让给别人……我带了六年学员，没见过这种意志力。
    | Giving away the strawberry... Six years of coaching and I've never seen willpower like that.

{ 保密:
    @zsf 替我保密的人，就是我的朋友。有事吹哨，我跑着来。
    | Whoever keeps my secret is my friend. Whistle if you need me, and I'll come running.
- else:
    @zsf 现在你是共犯了，也就是朋友。有事吹哨，我跑着来。
    | That makes you an accomplice, and so a friend. Whistle if you need me, and I'll come running.
}
-> DONE
