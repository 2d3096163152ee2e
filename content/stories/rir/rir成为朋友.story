// 林小满 has looked after the player since the first cup. Now the player looks after her.
=== 打烊 ===
…… # bg:咖啡厅 # hideConversation:1.2
最后一位客人走了。柜台后面传来翻账本的声音，接着是一声长长的叹气。
| The last guest has left. Behind the counter a ledger rustles. Then comes a long, long sigh.
@ljh 啊，{{nickname}}！我没睡着，我在……听咖啡机降温。
| Oh, {{nickname}}! I wasn't asleep. I was... listening to the coffee machine cool down.

* [今天换我给你冲一杯。]
  | Let me make you a cup for once.
    你磨豆、烧水、手忙脚乱。拉花本来想做成一颗心。 # showItem:02101
    | You grind, you boil, you fumble. The foam was meant to be a heart.
    @ljh 是土豆！好可爱的土豆。
    | It's a potato! What a lovely potato.
    @ljh 开店三年，这是我头一回喝到别人冲的咖啡。
    | Three years behind this counter, and it's the first cup anybody has made for me.
* [账本给我看看？]
  | Can I see that ledger?
    账本上写满了名字，后面都跟着同一句话：“下次再说。”
    | The pages are full of names, each with the same note: "Pay next time."
    @ljh 他们那天看起来，都很需要一杯热的嘛。
    | Well, they all looked like they needed something hot that day.
    最后一行是你的名字，日期是你来到小镇的那一天。
    | The last name is yours, dated the day you came to town.

@self 你照顾了整个镇子，那谁来照顾你？
| You look after the whole town. Who looks after you?
@ljh ……我还真没想过。
| ...I never thought about it.
@ljh 等等，那只杯子，我够得着……写上你的名字。客人用纸杯，朋友用这个。
| Wait, I can reach that mug... Now, your name. Customers get paper cups. Friends get this.
@ljh 以后累了就来，我累了也找你。
| Come when you're tired, and I'll come to you when I am.
@ljh 说好了哦，四点见！
| It's a deal, then. See you at four!
-> DONE
