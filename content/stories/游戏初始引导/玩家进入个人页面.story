// Told over the player's own page, whose heart counts down five seconds meanwhile.
=== 镜子 ===
…… # hideConversation:3
@alpha 这一页就是你。刚才那颗跳个不停的心，是本马让它跳给你看的。
| This page is you. That heart was beating just now because I told it to.
@alpha 它数的是本马借你的时间。吃下第一粒胶囊以前，一秒也不会少。
| It counts the time that I have lent you. Until your first capsule, not a second of it runs off.

* [旁边这些是什么？]
  | And what are these?
    @alpha 你的行头。旧是旧了点，不过样样都能越用越好。
    | Your kit. A little worn, but every piece can be made better.
* [我看起来还不错。]
  | I look rather good.
    @alpha 是不错。离本马还差一层清漆。
    | You do. One coat of varnish short of me.

@alpha 团队越兴旺，能穿的衣服、能用的装备就越好。常回来照照镜子。
| The better your team does, the finer the clothes and the tools. Come back and look in the mirror now and then.
-> DONE
