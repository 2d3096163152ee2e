// The player has picked a first class; it begins when this ends.
=== 开课前 ===
@syh 第一堂课，我来送送你。规矩很简单，和泡茶一样。
| Your first class! I thought I'd see you off. It's just like making tea.
@syh 放进一份材料，然后等。时间到了，回来把短片看完，这一壶才算喝到嘴里。
| In go your notes, and you wait. When the time is up, come back and watch the film. That's when you drink.

* [等的时候我做什么？]
  | What do I do while I wait?
    @syh 去玩呀。盯着壶，水是不会开的。
    | Go and play. A watched pot, you know.
* [会考试吗？]
  | Will there be a test?
    @syh 升星的时候会问几句。真正的考试，是下一个对你摇头的人。
    | A few questions, when you go for your next star. The real test is the next person who shakes their head.

@syh 那就去吧。材料一放进去，水就坐上了。
| Off you go, then. The kettle's on as soon as your notes are in.
-> DONE
