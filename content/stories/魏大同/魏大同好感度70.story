=== 后厨 ===
店里没有客人。灶上排着七只小碗，盛的都是同一种汤。 # bg:快餐店
| The diner is empty. Seven little bowls stand in a row by the stove, all of the same soup.
@wdt 尝。
| Taste.
@self 每一碗都很好喝。
| They're all delicious.
@wdt 都不对。我爸的汤。照方子做了十年，少一味。
| All wrong. My father's soup. Ten years, by his recipe. Something's missing.
方子已经发黄。最后一行写着：“小火，等大同放学。”
| The recipe has yellowed. Its last line reads: "Low heat, until Datong is home from school."
@wdt 火候也照做了。
| Did that, too. Low heat.

* [你几点放学？]
  | When did school let out?
    @wdt 四点。可我贪玩。总是六点才到家。
    | Four. But I dawdled. Never home before six.
    @wdt ……多炖了两个钟头。他从来没说过。
    | ...Two more hours on the stove. He never said.
* [少的也许不是调料。]
  | Maybe it isn't an ingredient.
    @wdt ……是等。我总晚回家两个钟头。他就一直炖着。
    | ...The waiting. I was always two hours late. He just kept it simmering.

@wdt （把火拧到最小）等。
| (Turns the flame right down) We wait.
你们坐在后厨，谁也没说话，一坐就是两个钟头。
| For two hours you sit in the kitchen together, and neither says a word.
他尝了一口，转过身去，很久没有转回来。
| He tastes it, turns away, and stays that way for some time.
@wdt 洋葱。
| Onions.

* [嗯，洋葱真辣。]
  | Yes. Strong ones, too.
    @wdt 嗯。第一碗，你的。
    | Mm. First bowl's yours.
* [汤里没放洋葱。]
  | There's no onion in it.
    @wdt 话多。拿碗来。
    | You talk too much. Get a bowl.

-> DONE
