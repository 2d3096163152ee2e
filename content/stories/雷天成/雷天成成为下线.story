=== 四点差五分 ===
你的邀请刚说完，就有人抱着一盆发财树跑了过来。 # bg:购物中心
| You have barely finished your invitation when somebody runs up with a potted money tree.
@npc 雷经理！帮我看一会儿，就一下午！
| Mr Lei! Mind this for a moment, would you? Only till evening!
@ltc （手已经伸出去了一半）我……
| (His hands already halfway out) I...

* [（什么也不说，等他）]
  | (Say nothing, and wait)
    @ltc （慢慢放下手）……十一秒没说“好的”。
    | (Slowly lowers his hands) ...Eleven seconds without an "of course."
* [你也可以拒绝我的。]
  | You can turn me down too, you know.
    @ltc 我知道。正因为可以拒绝您，我才这么想答应。
    | I know. It's because I could refuse you that I so want to accept.

@ltc 不。对不起，不行。四点钟，我有自己的事。
| No. I'm sorry, but no. At four o'clock I have plans of my own.
@npc 哦，好呀。那我放服务台。
| Oh, all right. I'll leave it at the desk.
@ltc ……就这样？天没有塌？我为这一刻担心了二十六年。
| ...That's it? The ceiling's still up? I've been dreading that for twenty-six years.
@ltc 那么，关于加入团队——好的！这一个是真的，百分之百。
| Now, as to joining your team: of course! And that one I mean, one hundred per cent.
-> DONE
