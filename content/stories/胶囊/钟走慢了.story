// For the chain that leads to the first capsule.
=== 听诊 ===
胸口忽然一暖，一只毛茸茸的耳朵贴上来，听了好一会儿。 # bg:小镇
| Something warm and furry settles against your chest: an ear. It listens for quite some time.
@alpha 慢了半拍。你最近跑前跑后，是不是又忘了歇？
| Half a beat slow. All this running about: have you been forgetting to rest again?

* [我的时间要用完了？]
  | Is my time running out?
    @alpha 别摆那张脸。钟要上发条，人要晒太阳，都是平常事。
    | Don't make that face. Clocks need winding and people need sun. It is all quite ordinary.
* [可这次我忙得很开心。]
  | But this time I'm enjoying it.
    @alpha 听得出来，滴答声都带着调子。开心的钟也得上发条。
    | I can hear that, it ticks in tune. Happy clocks need winding too.

@alpha 镇上有种红色胶囊，装的是四点钟的阳光。一粒，管一整天。 # showItem:01101
| The town makes a red capsule with four o'clock sunshine inside. One lasts a whole day.
@alpha 兑换券寄到你邮箱了，拿去商店换。这回不许说“等忙完这一阵”。
| There is a voucher in your mail. Take it to the shop. And I will not hear "once things calm down."
-> DONE
