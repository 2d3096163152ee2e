// After the first pitch that fails. 沈月华 has led the largest team in town; she is never in a hurry.
=== 一杯茶 ===
话说完了，对方还是摇了摇头。有人在你身边放下一杯茶。 # bg:咖啡厅
| You have said your piece, and the answer is still no. Somebody sets a cup of tea down beside you.
@syh 我头一回推广，被人家的鹅追了半条街。你比我体面多了。
| After my first pitch I was chased down the street by their goose. You did far better.

* [是我不够好吗？]
  | Am I just not good enough?
    @syh 茶没泡开，不能怪茶叶。只是水还不够热。
    | When tea won't brew, you don't blame the leaves. The water isn't hot enough yet.
* [我想马上再试一次。]
  | I want to try again right now.
    @syh 同一壶温水，泡两遍也还是温的。先去添把火。
    | Lukewarm water is no warmer the second time. Stoke the fire first.

@syh 有人要听道理，有人要被理解，有人要看你能不能坚持。对方最强的一项，就是要考你的那项。
| Some want reasons, some want understanding, some want to see you last. They test you on whatever they are best at.
@syh 产品知识练认知，沟通技巧练思维，习惯养成练意志。
| Our Products trains your insight, Talking to People your thinking, Habits that Last your will.
@syh 去上一堂培训课再来。朋友还是朋友，跑不掉的。
| Take a training class, then come back. Your friend is still your friend, and isn't going anywhere.
-> DONE
