// On the way into the town with training material in the bag: often after a first class.
=== 长椅 ===
身后传来倒茶的声音，不慌不忙，一杯，又一杯。 # bg:小镇
| Behind you, somebody is pouring tea. Unhurriedly, one cup, then another.
@syh 坐。我从前也带过几个人。你包里那本讲义，角都露出来了。
| Sit. I used to lead a few people myself. That booklet is poking out of your bag.

* [几个人是多少？]
  | How many is a few?
    @syh 三千来个吧。起初也只有一个，还是我表妹。
    | Three thousand or so. It began with one, and she was my cousin.
* [我还没看完。]
  | I haven't finished it yet.
    @syh 在一个永远是四点的地方，这个借口可不太好用。
    | In a town where it is always four o'clock, that excuse doesn't go far.

@syh 想给别人倒茶，自己的壶里先得有水。
| Before you can pour for others, there has to be something in your own pot.
@syh “学习”那儿总有一堂课等着你。不长，一杯茶的工夫。
| There is always a class for you under “Learn.” They aren't long. About one cup's worth.
-> DONE
