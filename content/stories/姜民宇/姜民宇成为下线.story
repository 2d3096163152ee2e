=== 交班 ===
@jmy 等一下，加入团队以后，会被派到镇子外面去？真的外面？ # bg:便利店
| Hang on. If I join, I get sent out of town? Like, actually out?
@self 去送茶点。送完就回来，大家等你喝下午茶。
| To deliver the tea. Then you come back, and we'll have saved you a cup.
@jmy 有地方去，还有人等。原来我缺的不是船票钱。
| Somewhere to go, and somebody waiting. So it was never the fare I was short of.
@jmy （哗啦啦倒出一罐硬币）船票，现在就买！
| (Empties a jar of coins on the counter) One ticket, please. Right now!

* [买单程还是往返？]
  | Single or return?
    @jmy 往返！我算过了，这些够往返十四趟！
    | Return! I've counted, there's enough here for fourteen!
* [货架怎么办？]
  | What about your shelves?
    @jmy 我写了交班笔记，四十页。光彩虹就占了三十页。
    | I've written handover notes. Forty pages. Thirty are about the rainbow.

@jmy 每到一个地方，我就带一瓶当地的汽水回来。
| Everywhere I go, I'll bring back a bottle of their soda.
@jmy 总有一天，这道彩虹全是我自己搬回来的。船长，下命令吧！
| One day I'll have carried that whole rainbow home myself. Awaiting orders, Skipper!
-> DONE
