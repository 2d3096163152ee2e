// For the first visit of the dessert shop.
=== 开门 ===
钥匙转了两圈。阳光先你一步进了门，落在擦得干干净净的柜台上。 # bg:甜品店
| The key turns twice. The sunlight gets in ahead of you and settles on a spotless counter.
@ljh 我每周都来擦一遍。总觉得哪天会有人来开门。
| I've dusted it every week. I always felt that somebody would open up one day.

* [可我不会做甜品。]
  | But I can't bake.
    @ljh 外婆的烤箱会。你只要别让客人等太久。
    | Grandma's oven can. All you have to do is not keep people waiting.
* [第一位客人会是谁？]
  | Who'll be the first customer?
    @ljh 闻着味儿就来了。你开门看看。
    | Whoever smells it first. Open the door and see.

@ljh 赚了金币就添点新东西，店会一天比一天热闹。来，开张吧。
| Put your coins back into the place and it'll get livelier every day. Go on, open up.
-> DONE
