=== 借书台 ===
@lcy 您的邀请，我查阅了十一本参考书。九本建议我谨慎。 # bg:图书馆
| I have consulted eleven works on the subject of your invitation. Nine advise caution.
@lcy 我把那九本挪到了地下室。
| I have moved those nine to the basement.
@lcy 我有一个条件：每个茶点篮里放一本书。不来图书馆的人，也该有人替他们挑。
| I have one condition. A book goes into every basket. People who never come here need choosing for as well.

* [第一本放你写的。]
  | Yours goes in the first one.
    @lcy 这是滥用职权。……我正好多订了二十册。
    | That is an abuse of office. ...I happen to have sewn twenty copies.
* [成交。篮子会很重吧？]
  | Deal. Won't they be heavy?
    @lcy 听说队里有一位教练。我会把词典留给他。
    | I understand that the team has a coach. I shall save the dictionaries for him.

@lcy 还有，外面不比馆里，我得练习大声说话。请您站远一些。
| Also, it is noisier outside, so I must practise raising my voice. Kindly stand back.
@lcy （深深吸了一口气）
| (Takes a very deep breath)
@lcy 我加入。
| I'm in.
音量和平常人说话差不多。整个阅览室都震惊地抬起了头。
| It is about as loud as ordinary speech. The whole reading room looks up in shock.
-> DONE
