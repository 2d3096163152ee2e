// Right after the first meeting with 高远. 林小满 runs the café: she notices everything, and thinks in coffee.
=== 柜台 ===
@ljh 我都看见啦。能从高远的盘子里分到蛋糕，你是头一个。 # bg:咖啡厅
| I saw that. You're the first person ever to get cake off Gao Yuan's plate.
@ljh 不过朋友就像刚磨好的豆子，放着不管，香味会跑掉的。
| But friends are like fresh-ground beans. Leave them sitting out and the aroma's gone.
-> 请教

=== 请教 ===
* [我该跟他聊什么？]
  | What should I talk about?
    @ljh 问他今天跑了几圈，然后认真听完。每天聊两句，比一次聊一天管用。
    | Ask how many laps he ran, then really listen. Two minutes every day beats a whole day once.
* [送点东西行不行？]
  | Would a present help?
    @ljh 行呀，不用贵。一杯热拿铁，就是在说“我想着你呢”。 # showItem:02101
    | Of course, and it needn't cost much. A hot latte says "I was thinking of you."
* [我明白了。] -> 出发
  | I think I've got it.

{ visits("请教") < 2 ? -> 请教 }
@ljh 问得这么仔细，看来是真上心了。
| All these questions! You really do care.
-> 出发

=== 出发 ===
@ljh 等好感度慢慢涨起来，他自然愿意听你说正事。
| Once he's warmed to you, he'll be glad to hear what you're working on.
~ ui_load("MyTeamPanel")
@ljh 我这就把他那一页翻给你，以后就在那儿找他。想送热拿铁，随时来我这儿赢。
| I'll open his page for you: that's where you'll find him. And hot lattes for him? You can always win those here.
@ljh 看完了，点左上角的小箭头，就回到我的吧台。快来帮我理理瓶子！
| When you've had a look, the little arrow at the top left brings you back to my counter. Come and help me sort the bottles!
-> DONE
