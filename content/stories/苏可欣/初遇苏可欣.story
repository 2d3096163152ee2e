// 苏可欣 is the mall's stylist. She calls everybody darling, knows everybody's business and thinks in colours.
=== 橱窗前 ===
@skx 站着别动！对，就是你，亲爱的。 # bg:购物中心
| Hold still! Yes, you, darling.
@skx 软尺绕过肩膀……嗖！好，量完了。
| Once round the shoulders with the tape... zip! Done.
@skx 你是{{nickname}}，在小满店里睡过觉，分过高远的蛋糕。我是苏可欣。
| You're {{nickname}}. You napped at Xiaoman's and shared Gao Yuan's cake. I'm Su Kexin.

* [你怎么什么都知道？]
  | How do you know all that?
    @skx 试衣间的帘子很薄，而我的耳朵很好。
    | Fitting-room curtains are thin, and my ears are excellent.
* [蛋糕的事是秘密。]
  | The cake is a secret.
    @skx 当然啦，全镇都在替他保密。
    | Of course it is. The whole town is keeping it.

@skx 让我看看。你以前穿的都是“别注意我”色，对不对？
| Let me look at you. You used to wear a lot of Don't-Mind-Me Grey, didn't you?
@skx 两条围巾，一手一条。来，你挑。
| Two scarves, one in each hand. Go on, darling. You choose.

* [柿子红的那条。]
  | The persimmon one.
    @skx 有胆量！这个颜色叫“我来了”。
    | Bold! That shade is called Here-I-Am.
* [海水绿的那条。]
  | The sea-green one.
    @skx 好眼光。这个颜色叫“我不急”。
    | Good eye. That shade is called In-My-Own-Time.

镜子里的人看起来精神多了。你忍不住站直了一点。
| The person in the mirror looks a good deal more alive. You find yourself standing straighter.
@skx 围巾什么也没做，是你笑了。我认识半个镇子，现在是半个零一个。
| The scarf did nothing, darling. You smiled. I know half this town, and now it's half plus one.
-> DONE
