=== 下课 ===
@zsf 下课了！我记了十一页笔记，手比练完引体向上还酸。
| Class is out! Eleven pages of notes. My hand hurts worse than after pull-ups.
@zsf 原来诀窍是先问一句“你今天过得怎么样”，然后闭嘴。
| Turns out the trick is to ask "How's your day been?" and then shut up.

* [那你问问我。]
  | Try it on me.
    @zsf 队长，你今天过得怎么样？
    | Captain, how's your day been?
    @zsf （抿紧嘴，憋红了脸，听你说完）……呼！
    | (Clamps his mouth shut, turns red and hears you out) ...Phew!
* [闭嘴那部分，你行吗？]
  | Can you manage the second part?
    @zsf 目前的纪录是九秒。每天都在进步。
    | My record is nine seconds. Improving daily.

@zsf 派我出去试试吧。学会了这招，我不会空着手回来！
| Send me out and see. With a trick like that I'm not coming back empty-handed!
-> DONE
