=== 请战 ===
@zsf 队长！鞋带系好了，篮子也装满了。派我出去吧！
| Captain! Laces tied, basket packed. Send me out!
@zsf 镇子外面还有好多人，四点钟连口水都顾不上喝。我把茶点给他们送去。
| There are people out there who don't even stop for water at four. I'll take the tea to them.

* [要去多久？]
  | How long will you be?
    @zsf 三个小时。一小时去，一小时回，中间那个小时用来聊天。
    | Three hours. One to get there, one to get back, and one in the middle for talking.
* [路上不许偷吃。]
  | No eating the stock.
    @zsf ……那万一有一块碎了呢？碎的总不能给客人吧。
    | ...What if one gets broken? We can't give a customer a broken one.

@zsf 派我出发就行。等我回来，记得来终点接我。
| Just send me out. And meet me at the finish when I'm back.
-> DONE
