=== 登场 ===
试衣间的帘子“唰”地拉开。最先出来的，是一条鹅黄色的丝带。 # bg:购物中心
| The fitting-room curtain sweeps aside. First out is a duckling-yellow ribbon.
@skx 三个人说它不衬我。我说谢谢，我知道。痛快极了！
| Three people have told me it doesn't suit me. I said thank you, I know. It was glorious!
@skx 说正事。想拉我入伙的人不少，都是冲着我的通讯录来的。你呢？
| Now, business. Plenty of people have wanted me on their team, and all for my address book. And you?

* [通讯录可以不带。]
  | Leave the address book at home.
    @skx 只要我？……亲爱的，你真不会做生意。我太喜欢了。
    | Just me? ...Darling, you have no head for business. I adore it.
* [你看得见谁需要歇一歇。]
  | You can see who needs a rest.
    @skx 肩膀。累的人，肩线都会往前掉一厘米。原来这也算本事。
    | It's the shoulders. Tired ones drop forward by a centimetre. I never thought of that as a talent.

@skx 我加入。不过那些茶点篮子必须重新打扮，它们看起来像去上班的。
| I'm in. But those baskets are getting a makeover. They look as if they're off to the office.
@skx 篮子给我。剪一段丝带，系上……完美。
| Basket, please. A snip of ribbon, a bow... perfect.
@skx 队色就这么定了。这个颜色，现在改名叫“我们”。
| That's the team colour settled. And I'm renaming the shade. It's called Us.
-> DONE
