// For the chain that leads to the letter with the candle.
=== 送信 ===
@alpha 有你的信。本马兼任邮差，这件事不必声张。
| Letter for you. I also do the post. There is no need to spread that about.
@alpha 小满在橱窗前看一支蜡烛，看了一整年，每回都说“下次吧”。 # showItem:02122
| Xiaoman has been eyeing one candle in a shop window for a year. Every time, she says "next time."

* [所以你买下来了？]
  | So you bought it?
    @alpha 算是赔她的方糖。不过由你去送，她会更高兴。
    | Call it payment for the sugar. But she will like it better coming from you.
* [这话听着真耳熟。]
  | That sounds familiar.
    @alpha 可不是。专治“下次吧”，是本马的老本行。
    | Doesn't it. Curing "next time" is rather my speciality.

@alpha 包裹在邮箱里。上面的牙印与我无关。
| The parcel is in your mailbox. The tooth marks are nothing to do with me.
-> DONE
