// The player has just woken up in the café. 林小满 asks no questions that a warm cup cannot answer.
=== 醒来 ===
阳光斜斜地铺在桌上。你的脸上，还印着桌布的格子。 # bg:咖啡厅
| Sunlight slants across the table. The pattern of the tablecloth is still printed on your cheek.
@ljh 慢点起，不着急。我叫林小满，这家店归我管，你也暂时归我管。
| Take it slow. I'm Lin Xiaoman. I look after this café, and for the moment, you.

* [现在几点了？我要迟到了！]
  | What time is it? I'm late!
    @ljh 四点。待会儿也是四点。在我们这儿，想迟到可不容易。
    | Four o'clock. And later on, four o'clock. It's quite hard to be late around here.
* [我是怎么到这儿的？]
  | How did I get here?
    @ljh 一匹木马把你驮来的。它说你太累了，还顺走了两块方糖。
    | A carousel horse dropped you off. It said you were worn out, and made off with two sugar lumps.
* [我是不是在做梦？]
  | Am I dreaming?
    @ljh 梦里的咖啡可没这么香。不信你闻闻。
    | Coffee never smells this good in a dream. Go on, have a sniff.

@self 我叫{{nickname}}。我好像……很久没睡得这么沉了。
| I'm {{nickname}}. I don't think I've slept like that in... a very long time.
@ljh 给你，刚做好的。杯子也暖得刚刚好。 # showItem:02101
| Here, fresh this minute. And the cup is exactly warm enough.

* [可我身上没带钱。]
  | But I haven't any money.
    @ljh 那就记在账上。我的账本很厚，记性很差。
    | Then it goes in the ledger. The ledger's very thick and my memory's very poor.
* [（捧起来，喝一口）]
  | (Pick it up and take a sip)
    @ljh 看，眉头松开了。我就说这批豆子管用。
    | There, the frown's gone. I knew these beans were good for something.

@ljh 从今天起你就是新邻居啦。想找人说话，随时来找我。
| That makes you our new neighbour. Whenever you feel like talking, come and find me.
@ljh 咦，窗外是谁在刨地？哦，偷方糖的回来了，好像是找你的。
| Now who's pawing the ground out there? Oh, the sugar thief is back. I think it's for you.
-> DONE
