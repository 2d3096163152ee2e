// The player has given 林小满 the candle; she has a key to give in return.
=== 烛光 ===
@ljh （划亮火柴）嗯……晒过的被子，还有烤面包。 # bg:咖啡厅 # showItem:02122
| (Strikes a match) Mm... sun-dried sheets, and toast.
@ljh 就是这个……和外婆的甜品店一模一样。你怎么知道的？
| That's it... that's just how Grandma's dessert shop smelled. How did you know?

* [一匹马告诉我的。]
  | I had it from a horse.
    @ljh 那我原谅它了。方糖的事，我一直都知道。
    | Then it's forgiven. I've known about the sugar all along.
* [你值得一个“这次”。]
  | You deserved a "this time."
    @ljh 哎呀，烟熏着眼睛了。这蜡烛明明没有烟。
    | Oh dear, the smoke's got in my eyes. And it's a smokeless candle.

@ljh 等等，围裙口袋里……有了。系着红绳的这把钥匙。
| Wait, somewhere in my apron... here. The key on the red string.
@ljh 那家店就在广场边上，空了三年。我一个人，顾不了两个炉子。
| The shop's just off the square. It's been empty three years. I can't mind two ovens on my own.
@ljh 交给你啦。让它重新香起来，就算你付过咖啡钱了。
| It's yours to run. Get it smelling like this again, and we'll call that coffee paid for.
-> DONE
