// The choice of an area follows; for him it is the right one.
=== 表格 ===
@ltc 订单我核对了三遍。只有一处空着：我属于哪个区？ # bg:购物中心
| I've checked the order three times. There's just one blank: which area do I belong to?
@ltc 我看了您的团队。高远先生在左区，右区是零。这张表……它是歪的。
| I've had a look at your team. Mr Gao is on the left, and on the right, nought. The table is... lopsided.

* [歪一点不行吗？]
  | Is lopsided so bad?
    @ltc 挑扁担只装一头，您试过吗？左右都有人，业绩才配得成对。
    | Have you ever carried a yoke with one bucket? It takes people on both sides for results to pair off.
* [你想去哪边？]
  | Which side would you like?
    @ltc 问、问我吗？很久没人问过我了。那我想……去右边。
    | Y-you're asking me? Nobody has in ages. Then I would like... the right.

@ltc 请把我放在右区。这样我今晚就能睡着了。
| Please put me on the right. Then I'll be able to sleep tonight.
-> DONE
