// Before the first pitch. The battle follows at once.
=== 影子 ===
@zsf 咦？我背后是不是有人在嘀咕？……怎么忽然觉得，还是算了吧。 # bg:咖啡厅
| Huh? Is somebody muttering behind me? ...Why do I suddenly feel that I'd better not?
@alpha 别慌，那是智怪。人一要做决定，它就出来念“万一呢”“算了吧”。
| Steady. That is a Doubt. Whenever somebody is about to decide, out it comes with its "what if" and "better not."

* [它咬人吗？]
  | Does it bite?
    @alpha 不咬。它只是坐在人身上，一坐就是好多年。你应该很熟。
    | No. It merely sits on people, for years at a time. I believe you two have met.
* [我要打高远？]
  | I have to fight Gao Yuan?
    @alpha 你打不过他。你要对付的是他的顾虑，那个你打得过。
    | You would lose. It is his worries that you are up against, and those you can beat.

@alpha 先连着点，把话一句句说清楚；再按住，沉住气；最后一下，说出真心话。
| Tap away to make your points. Then hold, and keep your nerve. Then one last tap, straight from the heart.
@alpha 去吧。本马在后面替你……看着。
| Off you go. I shall be right behind you. Some way behind.
-> DONE
