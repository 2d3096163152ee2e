// For the chain that shows the clock of life, after the first capsule.
=== 滴答 ===
一股暖意从胸口散开，像刚晒过的被子。滴答，滴答，又稳又亮。
| Warmth spreads from your chest like a blanket fresh off the line. Tick, tock: steady and bright.
@alpha 这才像话。瞧，连衣服都跟着精神起来了。
| That is more like it. Look, even your clothes have perked up.

* [要是我忘了吃呢？]
  | What if I forget to take one?
    @alpha 钟会停，你会没精神，队员也会泄气。所以，照顾自己也是照顾他们。
    | The clock stops, you flag, and your team loses heart. So looking after yourself is looking after them.
* [是方糖味的。]
  | It tastes of sugar lumps.
    @alpha 配方是本马提的意见。不用谢。
    | I was consulted on the recipe. You are welcome.

@alpha 上头那颗带钟的心，写着你还剩多少时间。常看看它，就像看望一个朋友。
| The heart with the clock, up there, shows the time you have left. Look in on it often, as you would a friend.
-> DONE
