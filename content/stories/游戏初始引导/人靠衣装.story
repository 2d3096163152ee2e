// For the chain that introduces equipment and outfits.
=== 打量 ===
@alpha 站好，让本马看看。嗯，气色好多了，衣服还是上辈子那身。
| Stand still and let me look at you. Hm. Much better colour, but those are last life's clothes.

* [这身有什么不好？]
  | What's wrong with them?
    @alpha 没什么不好，就是每道褶子都在说“还有一封邮件没回”。
    | Nothing, except that every crease says "one more email."
* [你不也没换过？]
  | You never change yours.
    @alpha 本马每年春天重新刷漆。体面是要维护的。
    | I am repainted every spring. One has to keep oneself up.

@alpha 镇上的裁缝给你寄了张会员卡，在邮箱里。 # showItem:02501
| The town tailor has sent you a club card. It is in your mail.
@alpha 衣服让你高兴，装备让你省力。两样都别亏待自己。
| Clothes lift the spirits and good tools spare the back. Don't stint yourself on either.
-> DONE
