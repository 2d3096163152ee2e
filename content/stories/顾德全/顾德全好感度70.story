=== 钟楼下 ===
…… # bg:小镇 # hideConversation:1.2
@gdq 镇志里有一章，老夫一直绕着走。小友可知道，这里为什么总是四点？
| There is one chapter that I keep walking round. Do you know, young friend, why it is always four o'clock here?

* [这也说来话长吧？]
  | A long story, I expect?
    @gdq 不。只有这一件，说来很短。
    | No. This is the only short one.
* [我一直想问。]
  | I've always wondered.
    @gdq 人人都想问，人人都体贴，于是谁也没问。
    | Everybody wonders, and everybody is kind, and so nobody has asked.

@gdq 我老伴每天四点泡好茶等我。我总说，开完这个会就来。
| Every day at four my wife made tea and waited for me. And I would say: just after this meeting.
@gdq 三十年，一杯热的也没喝上。她走以后，我爬上钟楼，把钟摆摘了。
| Thirty years, and I never drank one cup hot. When she was gone, I climbed the tower and unhooked the pendulum.
@gdq 谁知太阳也跟着停了。大概它也觉得，欠她一个下午。
| And the sun stopped too. I suppose it also felt that it owed her an afternoon.
@gdq 为一己之私，误了全镇的钟点。这一章，叫我怎么写？
| A whole town's time, stopped for one man's regret. How am I to write that?

* [这个下午救了我。]
  | This afternoon saved my life.
    @gdq 救了你？……这么说，她那壶茶，到底是有人赶上了。
    | Saved you? ...Then somebody was in time for her tea after all.
* [就写：从此没人再错过。]
  | Write: nobody missed tea again.
    @gdq 一句话就写完了。她一定喜欢，她总嫌我啰嗦。
    | All in one sentence. She would like that. She always said I went on.

你从篮子里取出茶壶，倒了三杯。
| You take the teapot from your basket and pour three cups.
@gdq 烫。好，好。原来是这个味道。
| Hot. Good, good. So that is how it tastes.
-> DONE
