// Sends the player to 高远's list of stories, where "vad好感度70" waits.
=== 哨声 ===
身后传来一声哨响，吹到一半，漏了气。 # bg:咖啡厅
| A whistle sounds behind you, and runs out of breath halfway.
@zsf {{nickname}}，那个……我有件事，没跟别人讲过。
| {{nickname}}, um... there's something I've never told anybody.

* [又偷吃蛋糕了？]
  | Been at the cake again?
    @zsf 不是！……也吃了。但不是这件。
    | No! ...Well, yes. But that's not it.
* [我听着呢。]
  | I'm listening.
    @zsf 在这儿不行，小满听得见。我嗓门又关不小。
    | Not here, Xiaoman would hear. And my voice doesn't come with a low setting.

@zsf 有空到我那儿，翻翻我们的剧情。我先去热个身，攒点胆子。
| Look me up when you have a minute, it's in with our stories. I'll go and warm up my nerve.
-> DONE
