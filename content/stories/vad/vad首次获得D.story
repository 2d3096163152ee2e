=== 终点 ===
@zsf 队长——！看！D！是真的！ # bg:小镇 # showItem:03303
| Captaaain! Look! A D! A real one!
@zsf 是位卖包子的大姐。她说二十年了，头一回有人问她累不累。
| It's from a woman who sells steamed buns. She said nobody had asked if she was tired in twenty years.

* [这是你自己挣来的。]
  | You earned this yourself.
    @zsf 别这么说，我眼睛要出汗了。
    | Don't. My eyes are starting to sweat.
* [今天的蛋糕我请。]
  | Cake's on me today.
    @zsf 两块！一块庆功，一块补充糖原！
    | Two slices! One to celebrate and one for recovery!

@zsf D 跟跑鞋一样，得成双。左区一份，右区一份，配上对就变成财富。
| Ds are like running shoes, they work in pairs. One on the left, one on the right, and they turn into wealth.
-> DONE
