// 飞马 went round in circles for eighty years and has opinions about it: grand in manner, soft at heart, fond of sugar.
=== 广场 ===
…… # bg:海边 # hideConversation:1
@alpha 睡够了？很好。本马飞了一整夜，你打了一整夜的呼。
| Slept enough? Splendid. I flew all night, and you snored all night.
@alpha 说正事。你心里那只钟停过一次，现在走的，是我借给你的时间。
| To business. The clock in your heart stopped once. What it runs on now is time that I have lent you.

* [为什么要帮我？]
  | Why help me?
    @alpha 我在旋转木马上转了八十年。原地打转的人，我一眼就认得出来。
    | I spent eighty years on a carousel. I know somebody going round in circles when I see one.
* [利息是多少？]
  | What's the interest?
    @alpha 每天一块方糖。……开玩笑的。两块。
    | One sugar lump a day. ...I jest. Two.

@alpha 条件只有一个：这一回，不许再一个人硬撑。
| There is just one condition: this time, no carrying it all by yourself.
@alpha 去认识人，交朋友，再带着信得过的人，一起做点像样的事。
| Meet people. Make friends. Gather the ones you trust, and build something to be proud of.

* [一言为定。]
  | It's a promise.
    @alpha 那就握个蹄。……看什么，木头晒久了也会暖。
    | Then take my hoof. ...What? Wood does get warm in the sun.
* [可我不太会交朋友。]
  | I'm no good at making friends.
    @alpha 我是一块木头，不也交到你了？
    | I am made of wood, and I seem to have managed with you.

@alpha 该做的事，我都替你写在任务单上了，一次只写一件。 # bg:
| I have put what needs doing on your task list. One thing at a time.
@alpha 头一件：回去谢谢那杯咖啡。顺便，别提方糖的事。
| First: go and say thank you for that coffee. And don't bring up the sugar.

@alpha 还有，有你的信。本马兼任邮差，这件事不必声张。
| And there is a letter for you. I also do the post. No need to spread that about.
@alpha 小满在橱窗前看一支蜡烛，看了一整年，每回都说“下次吧”。 # showItem:02122
| For a year, Xiaoman has eyed a candle in a shop window. She always says "next time."

* [所以你买下来了？]
  | So you bought it?
    @alpha 算是赔她的方糖。不过由你去送，她会更高兴。
    | Call it payment for the sugar. But she will like it better coming from you.
* [这话听着真耳熟。]
  | That sounds familiar.
    @alpha 可不是。专治“下次吧”，是本马的老本行。
    | Doesn't it. Curing "next time" is rather my speciality.

@alpha 包裹在邮箱里。
| The parcel is in your mailbox.
-> DONE
