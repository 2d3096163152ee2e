=== 打烊后 ===
商场快打烊了。角落里还有人在按计算器，按了又按。 # bg:购物中心
| The mall is closing. In a corner, somebody is still stabbing at a calculator.
@ltc 我有一本人情账。谁帮我一次，我就还一次半，从没出过错。
| I keep a ledger of favours. For each one I get, I pay back one and a half. It has never been out.
@ltc 可是您这一页，怎么也平不了。您来看我，却从来不托我办事。
| But your page won't balance. You keep coming to see me, and you never want anything.

* [为什么非要还一次半？]
  | Why one and a half?
    @ltc 小时候转过六次学。我发现，肯借作业给人抄，就有人跟我坐。
    | I changed schools six times. I found that if I lent out my homework, somebody would sit with me.
* [我就是想来看看你。]
  | I just like seeing you.
    @ltc 这……该记在哪个科目下面？没有这个科目啊。
    | But... what do I file that under? There's no column for that.

@ltc 我一直以为，哪天我没用了，大家就不来了。
| I've always assumed that the day I stopped being useful, people would stop coming.

* [（把那一页撕下来）]
  | (Tear the page out)
    你把它折成纸飞机。它绕着中庭飞了一整圈，落进了喷泉。
    | You fold it into a plane. It makes one full circuit of the atrium and lands in the fountain.
    @ltc 坏账核销……原来可以这么好看。
    | I had no idea a write-off could be so graceful.
* [（在余额栏写上“朋友”）]
  | (Write "friend" as the balance)
    @ltc 这不是数字。……可是，居然平了。
    | That isn't a number. ...And yet it balances.

@ltc 明天您再来，我保证一点忙都不帮。我会努力的。
| Come again tomorrow, and I promise to be no help whatsoever. I shall do my best.
-> DONE
