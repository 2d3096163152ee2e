=== 起跑线 ===
…… # bg:健身房 # hideConversation:1
@zsf 柜子最里头……找到了！我的接力棒，漆都掉光了。
| Back of the locker... got it! My relay baton. Most of the paint's gone.
@zsf 我以前不爱跑接力。自己摔了也就算了，我怕连累别人。
| I never liked relays. Falling on my own was one thing. I was scared of taking others down with me.

* [摔了就一起爬起来。]
  | Then we get up together.
    @zsf 这话我天天对学员说。从别人嘴里听到，原来是这个滋味。
    | I say that to my class every day. So this is what it's like to hear it.
* [我也摔过，摔得很重。]
  | I've had a bad fall myself.
    @zsf 我看得出来。摔过的人，扶别人的时候手特别稳。
    | I could tell. People who've fallen have the steadiest hands when they help you up.

@zsf 来，你握住那一头。
| Here. You take the other end.
@zsf 交接棒的诀窍是：不回头，相信后面那个人一定会到。
| The secret of a good handover is not looking back. You just trust that they'll be there.
@self 我会到的。四点整。
| I'll be there. Four sharp.
@zsf 队员高远，报到！队长，咱们往哪儿跑？
| Gao Yuan, reporting for the team! Which way do we run, Captain?
-> DONE
