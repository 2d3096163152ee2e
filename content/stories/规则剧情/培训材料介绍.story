// Lies over the window of a win.
=== 讲义 ===
奖品里夹着一本小册子，页边写满了批注。 # showItem:02201
| Among your winnings is a booklet, its margins full of notes.
@syh/smile 哎呀，这本转到你手里了。那些批注，是我年轻时写的。
| Well, so that one has found its way to you. I wrote those notes when I was young.

* [这是做什么用的？]
  | What is it for?
    @syh/calm 培训材料。一本换一堂课，自己上也行，给队员上也行。
    | It's training material. One booklet, one class, for you or for somebody on your team.
* [这里画了一只鹅。]
  | There's a goose drawn here.
    @syh/laugh 那是一位故人。上课用得着这本册子，鹅可以跳过。
    | An old acquaintance. You'll need the booklet for a training class. The goose you may skip.

@syh/smile 先收进背包。书和茶叶一样，用的时候才有香气。
| Put it in your bag for now. Books are like tea leaves: no scent until you use them.
-> DONE
