// 魏大同 cooks at the diner. He never uses two words where a bowl will do.
=== 柜台 ===
你还没看完菜单，一大碗面已经“咚”地放在了面前。 # bg:快餐店
| You are still reading the menu when a huge bowl of noodles lands in front of you.
@wdt 吃。
| Eat.

* [我还没点呢。]
  | I haven't ordered yet.
    @wdt 脸点了。
    | Your face did.
* [（拿起筷子）]
  | (Pick up the chopsticks)
    @wdt 嗯。懂事。
    | Mm. Sensible.

汤很烫，面很筋道。吃到一半，你发现碗底还卧着一个荷包蛋。
| The broth is hot and the noodles have bite. Halfway down, you find a poached egg hidden at the bottom.
@wdt 以前，总在桌子前头吃饭吧。一边吃，一边干活。
| Used to eat at a desk. Didn't you. One hand working.
@self 你怎么知道？
| How can you tell?
@wdt 嚼得太快。没人跟你抢。
| You chew too fast. Nobody's taking it.

* [（慢慢地喝一口汤）]
  | (Take one slow spoonful)
    有姜，有葱，还有一点点陈皮。你很久没尝出过这么多味道了。
    | Ginger. Spring onion. A hint of orange peel. It is years since you tasted so many things at once.
* [这个蛋多少钱？]
  | What do I owe you for the egg?
    @wdt 什么蛋。没看见。
    | What egg. Saw no egg.

@wdt 魏大同。明天，还来。
| Wei Datong. Tomorrow. Come again.
邻桌的客人小声告诉你：他很少跟人聊这么久。
| The man at the next table whispers that he has never known him so chatty.
-> DONE
