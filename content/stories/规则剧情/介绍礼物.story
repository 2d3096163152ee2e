// After the first win in the café, in front of its door: the player is on the way back to town.
=== 谢礼 ===
@ljh 多亏你，那些瓶子总算各归各位了。我自己理，越理越像彩虹。 # bg:小镇
| Thanks to you, every bottle's back in order. Whenever I try, it comes out stripy.
@ljh 在镇上帮忙，常能得些小东西。别都攒着，它们是用来送人的。 # showItem:02102
| Lend a hand around town and you'll pick up little things. Don't hoard them, they're for giving away.

* [送什么才好呢？]
  | What makes a good present?
    @ljh 越难得的，人家记得越久。不过最要紧的，是你想起了他。
    | The rarer it is, the longer they remember. But what counts most is that you thought of them.
* [那我送给你。]
  | Then I'll give one to you.
    @ljh 我可不收，不然账本更乱了。留给新朋友吧。
    | Oh no you don't, my ledger's muddled enough. Save it for a new friend.

@ljh 去人脉里找到那个人，把礼物递过去，好感度就像奶泡一样涨起来啦。
| Find them among your people and hand it over. You'll see their affection rise like milk foam.
-> DONE
