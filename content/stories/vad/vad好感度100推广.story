// What the player's business is: tea and cake at four, for people who would not stop otherwise.
=== 主意 ===
@ljh 高远今天夸了你三回，比夸蛋糕还多一回。 # bg:咖啡厅
| Gao Yuan praised you three times today. That's once more than the cake.
@self 我在想一件事：每天四点，给忙个不停的人送一份茶点，让他们歇一会儿。
| I've been thinking. Tea and something sweet, every day at four, for people who never stop.
@ljh 四点茶会！名字我都替你起好了。那你的第一位顾客呢？
| The Four O'Clock Tea! There, I've named it for you. And who's your first customer?

* [向朋友推广，怪难为情的。]
  | Pitching to a friend feels odd.
    @ljh 那就只说真话。他用不着，你就别劝；他用得着，你不说才可惜。
    | Then only say what's true. If he doesn't need it, don't push. If he does, it'd be a shame to keep quiet.
* [当然是高远！]
  | Gao Yuan, of course!
    @ljh 英雄所见略同。他总算能光明正大地吃蛋糕了。
    | Just what I thought. He can finally eat cake without hiding.

@ljh 生意做起来，就有业绩，镇上管它叫 D。左区一份、右区一份，像碰杯一样碰到一起，就成了财富。
| What good business earns you, the town calls D. Clink one from your left side with one from your right, and that's wealth.
@ljh 好感度都满了，水已经烧开啦。去向他推广吧，别等凉了。
| He couldn't be fonder of you, so the kettle has boiled. Go and make your pitch before it cools.
-> DONE
