// 雷天成 manages a floor of the mall. He has a figure for everything, and says "of course" before he has heard the question.
=== 扶梯口 ===
一摞纸箱摇摇晃晃地走过来。纸箱上挂着三把伞、一个鸟笼，还牵着一条狗。 # bg:购物中心
| A stack of boxes totters towards you, hung with three umbrellas and a birdcage, and walking a dog.
@ltc 借过，借过。本摞倒塌的概率是百分之六十……七十……
| Excuse me, coming through. The chance of this stack collapsing is sixty per cent... seventy...

* [（接住最上面的箱子）]
  | (Catch the top box)
    @ltc 降到百分之五了！谢谢，您是今天第一个往下拿东西的人。
    | Down to five! Thank you. You're the first person today to take something off.
* [（接过狗绳）]
  | (Take the dog's lead)
    @ltc 太感谢了。它一直想去三楼，而箱子要去一楼。
    | Much obliged. He wants the third floor, and the boxes want the first.

@ltc 雷天成，本层经理。这些都不是我的，是大家托我“顺便”拿一下的。
| Lei Tiancheng, floor manager. None of this is mine. People asked me to hold it "for a second."
@self 你就没想过说“不”吗？
| Have you ever thought of saying no?
@ltc 想过三十七次，今天。说出口的时候，都变成了“好的”。
| Thirty-seven times today. Each time it came out as "of course."

* [跟我念：不。]
  | Repeat after me: no.
    @ltc 好的。
    | Of course.
    @ltc ……三十八次。
    | ...Thirty-eight.
* [那我请你歇五分钟。]
  | Then do me a favour: sit down.
    @ltc 好的。咦？这个“好的”说出来，居然很舒服。
    | Of course. Oh! That one actually felt rather nice.

纸箱坐着还挺稳。狗趴在中间，鸟笼里的八哥说了一声“好的”。
| The boxes make quite steady seats. The dog lies down in between. "Of course," says the mynah in the cage.
@ltc 认识您，是我今天唯一的净收入。请务必常来。
| Meeting you is my only net gain of the day. Do please come again.
-> DONE
