=== 合上书稿 ===
@gdq 请老夫入伙？小友，我今年七十有九，上一份差事是镇长。 # bg:图书馆
| Me, join your team? Young friend, I am seventy-nine, and my last position was mayor.

* [我们不嫌您资历浅。]
  | We can overlook the inexperience.
    @gdq 哈哈哈！好，好！五十年没当过新人了，怪想的。
    | Ha ha! Very good! I have not been the new boy for fifty years, and I rather miss it.
* [每扇门后的人，您都认得。]
  | You know who's behind every door.
    @gdq 认得。也知道哪几扇门，很久没有人去敲了。
    | I do. And I know which doors have not been knocked on for a long while.

@gdq 这些年光顾着写从前。可从前的人，已经不需要喝茶了。
| All these years I have written about the past. But people in the past have no more need of tea.
@gdq 老夫只有一条规矩：四点钟，天大的会也不开。
| I have but one rule. No meetings at four o'clock, though the sky fall.
@gdq 书稿末尾，再写几个字……好了。盖上笔帽，出门。
| A few words at the foot of the manuscript... There. Cap on the pen, and out we go.

* [您写了“全书完”？]
  | Did you write "The End"?
    @gdq 是“未完待续”。第二块砖，让它再等等吧。
    | "To be continued." The second brick will have to wait.
* [我们先去哪一家？]
  | Whose door shall we try first?
    @gdq 东街第三家。为什么呢？这就说来话长了，边走边讲。
    | Third along East Street. And why? Ah, that is a long story. I shall tell you on the way.

-> DONE
