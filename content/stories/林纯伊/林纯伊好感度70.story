=== 最底层 ===
书架最底层，有一本手工装订的小书。没有作者，借书卡上一片空白。 # bg:图书馆
| On the very bottom shelf is a small hand-sewn book. It has no author, and its card is blank.
@lcy 那本不行。那本……编目有误。
| Not that one. That one has been... miscatalogued.
@self 《灯塔看守人的猫》。这字迹，和我借书卡上的一样。
| "The Lighthouse Keeper's Cat." It's the same handwriting as on my library card.
@lcy 我能替每个人找到对的书。只有这一本，四年了，我不敢说谁需要它。
| I can find the right book for anyone. But in four years I have never dared say that anyone needs this one.

* [我要借这本。]
  | I'd like to borrow it.
    @lcy 按规定，我不能拒绝读者。……这条规定是我定的，真是失策。
    | The rules forbid me to refuse a reader. ...I wrote that rule. How short-sighted.
* [你念给我听，好吗？]
  | Would you read it to me?
    @lcy 馆内禁止朗读。所以，请坐近一点。
    | Reading aloud is not permitted. So you had better sit closer.

故事里的猫每晚替人点灯，却从没见过自己的光照到了哪里。
| The cat in the story lights the lamp each night, and never once sees where the light lands.
@lcy 结尾还没写。请说实话，我受得住。大概。
| It has no ending yet. Please be honest. I can bear it. Probably.

* [让一条船回来道谢吧。]
  | Have a boat come back to thank it.
    @lcy 船上的人……会特意回来吗？啊。您就是特意回来的。
    | Would anybody come back just for that? Oh. You did.
* [我想知道后来怎样了。]
  | I need to know what happens.
    @lcy 这是一个作者能听到的最好的话。我今晚就写。
    | That is the best thing an author can be told. I shall write it tonight.

@lcy （在空白的借书卡上盖章）……歪了。这还是头一回。
| (Stamps the blank card) ...Crooked. That is a first.
-> DONE
