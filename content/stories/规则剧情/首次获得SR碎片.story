// Lies over the window of a win.
=== 碎片 ===
有什么东西闪了一下。是一块紫色的碎片，里面隐约有个人影。 # showItem:01201
| Something glints. It is a violet shard, with the faint shape of a person inside.
@alpha 嚯，缘分的碎片。镇上有些了不起的人，你还没遇见，缘分先到了。
| Oho, a shard of fate. There are remarkable people in this town, and sometimes the luck arrives before they do.

* [里面的人是谁？]
  | Who's that inside?
    @alpha 从这一块看，是一只耳朵。很有气质的耳朵。
    | Going by this piece, an ear. A most distinguished ear.
* [能拿它换方糖吗？]
  | Can I trade it for sugar?
    @alpha 能……不能！不要考验本马。
    | Yes... No! Do not test me.

@alpha 攒够了，就能结识一位 SR 朋友。机遇之门后面，这东西最多。
| Gather enough and you will meet an SR friend. They lie thickest behind the Gate of Opportunity.
-> DONE
