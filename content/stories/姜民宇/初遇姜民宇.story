// 姜民宇 works at the corner store and has never left town. He talks fast, in exclamation marks, mostly about elsewhere.
=== 货架 ===
便利店的汽水从红排到紫，一瓶不差。你伸手拿了一瓶黄的。 # bg:便利店
| The sodas in the corner store run from red to violet without a slip. You reach for a yellow one.
@jmy 等等等等！那是彩虹的腰！
| Wait, wait, wait! That's the middle of the rainbow!

* [（轻轻放回去）]
  | (Put it back gently)
    @jmy 哇，你真放回去了！别人都当没听见。来，仓库里有冰的。
    | Wow, you actually put it back! Most people pretend they didn't hear. Here, I've got cold ones out back.
* [（用一根香蕉补上）]
  | (Fill the gap with a banana)
    @jmy ……天才。我怎么没想到！色号都一样！
    | ...Genius. Why didn't I think of that? It's even the same shade!

@jmy 我叫姜民宇。你是新来的吧？从外面来的？海那边？
| I'm Jiang Minyu. You're new, right? From outside? From across the sea?
@jmy 这些汽水都是坐船来的。连汽水都比我见过世面。
| All these came by boat, you know. Even the lemonade has seen more of the world than I have.
@jmy 快说说，那边什么样？
| So come on, what's it like over there?

* [楼很高，灯整夜不灭。]
  | Tall towers, lit all night.
    @jmy 整夜！那不就是一整座城的便利店吗！
    | All night! That's a whole city made of corner stores!
* [说实话，我没顾上看。]
  | Honestly, I never looked up.
    @jmy 啊……那等我去了，替你多看两眼，回来讲给你听。
    | Oh... Then when I go, I'll look twice, and tell you what you missed.

@jmy 小票别扔！背面画一只小船……好啦，这就是船票！
| Keep the receipt! One little boat on the back... and it's a ticket!
@jmy 凭这张票，可以随时来找我聊天。永久有效！
| Good for one chat, any time. Never expires!
-> DONE
