// 顾德全 was mayor for thirty years and is writing the town's history. Everything is a long story, and he is glad of it.
=== 靠窗的桌子 ===
靠窗的桌上，稿纸堆得像一段城墙。墙后面传来均匀的鼾声。 # bg:图书馆
| On the table by the window, manuscript is piled like a city wall. From behind it comes a steady snore.
一页纸飘到你脚边：“第一章，第一节，本镇的第一块砖（上）。”
| A page drifts to your feet: "Chapter One, Section One: Our Town's First Brick (Part I)."
@gdq 唔！老夫没睡，是在回忆。回忆得比较深。
| Hm! I was not asleep, I was recollecting. Rather deeply.
@gdq 顾德全，当过三十年镇长，如今写镇志。写了八年，快写到第二块砖了。
| Gu Dequan. Thirty years the mayor, now the historian. Eight years in, and I am closing on the second brick.

* [一块砖有什么可写的？]
  | What's there to say about a brick?
    @gdq 问得好！这就说来话长了。烧砖的姓周，他那天本来是要去提亲的……
    | Excellent question! Now, that is a long story. The brickmaker, one Zhou, had meant to propose that day...
* [我有时间，您慢慢讲。]
  | I have time. Tell me all of it.
    @gdq 有时间？这三个字，老夫八年没听人说过了。快坐，快坐。
    | You have time? I haven't heard those words in eight years. Sit, sit!

先是砖，再是窑，然后是一场没提成的亲。窗外的太阳一动也没动。
| First the brick, then the kiln, then a proposal that never got made. Outside, the sun does not move an inch.
@gdq 老夫是不是讲得太久了？
| Have I gone on too long?

* [后来亲提成了吗？]
  | Did he ever propose?
    @gdq 提成了，不然哪来的老夫？那是我外公。
    | He did, or where should I have come from? That was my grandfather.
* [您写的其实是人吧。]
  | It's really about the people.
    @gdq 小友是明白人。砖有什么好写的呢。
    | You see clearly, young friend. Who would want to read about a brick?

@gdq 且慢。最后一页上，老夫得添一行。
| One moment. The last page wants another line.
@gdq “是日晴，{{nickname}}来，听完了。”好了，你也是历史了。
| "Fine weather. {{nickname}} came, and stayed to the end." There. Now you are history too.
-> DONE
