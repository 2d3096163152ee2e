// 林纯伊 keeps the library. She speaks very softly, in whole sentences, and is never in doubt.
=== 书架间 ===
你在书架间转了三圈。再回头时，身后多了一个人，一点声音也没有。 # bg:图书馆
| You are on your third circuit of the shelves when you find somebody standing behind you. She made no sound at all.
@lcy 您在找《三十天成为更高效的人》。它在二楼，但我不打算借给您。
| You are looking for "A More Efficient You in Thirty Days." It is upstairs, and I don't intend to lend it to you.

* [为什么不借？！]
  | Why ever not?!
    @lcy 嘘。因为您走路的样子，像是已经读过三十遍了。
    | Shh. Because you walk like somebody who has read it thirty times.
* [（小声）那我该看什么？]
  | (Whisper) What should I read?
    @lcy 音量很好，问题也很好。
    | An excellent volume, and an excellent question.

@lcy （看也不看，抽出一本薄薄的书）《云的名字》。
| (Draws out a thin book without looking) "The Names of Clouds."
@lcy 它没有任何用处。读完以后，您只会多抬几次头。
| It is of no use whatever. All that will happen is that you look up more often.

* [什么时候要还？]
  | When is it due back?
    @lcy 等您认出三种云的时候。逾期的话，罚您再看一种。
    | When you can name three clouds. The fine for lateness is a fourth.
* [窗外那朵叫什么？]
  | What's that one, outside?
    @lcy 淡积云，第十二页。您看，已经起效了。
    | Fair-weather cumulus, page twelve. You see, it's working already.

@lcy 书签夹好了。借书卡上，您的名字也写好了。 # showItem:02103
| I have put in a bookmark. Your name is on the card already.
@lcy 我叫林纯伊。下一本我已经想好了，所以您一定会再来的。
| I am Lin Chunyi. I have already chosen your next one, so you will certainly be back.
-> DONE
