// Lies over the window of a win, which is often the first after several classes.
=== 讲义 ===
奖品里夹着一本小册子，页边写满了批注。
| Among your winnings is a booklet, its margins full of notes.
@syh 哎呀，这本转到你手里了。那些批注，是我年轻时写的。
| Well, so that one has found its way to you. I wrote those notes when I was young.

* [能拿它去上课吗？]
  | Can I take it to a class?
    @syh 能。一本换一堂课，自己上也行，给队员上也行。
    | You can. One booklet, one class, for you or for somebody on your team.
* [这里画了一只鹅。]
  | There's a goose drawn here.
    @syh 那是一位故人。上课用得着这本册子，鹅可以跳过。
    | An old acquaintance. You'll need the booklet for a training class. The goose you may skip.

@syh 先收进背包。书和茶叶一样，用的时候才有香气。
| Put it in your bag for now. Books are like tea leaves: no scent until you use them.
-> DONE
