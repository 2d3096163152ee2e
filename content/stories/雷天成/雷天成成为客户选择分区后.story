// The server answers its end with a letter that holds some D.
=== 平衡 ===
@ltc 左边一位，右边一位。啊，多么对称。 # bg:购物中心
| One on the left, one on the right. Ah, the symmetry.
@ltc 容我讲解一下。两个区各自攒 D，左右各出一份，就对碰成财富。 # showItem:03303
| Allow me to explain. Each area gathers D. Take one from each side, pair them off, and you have wealth.

* [多出来的那些呢？]
  | What about the ones left over?
    @ltc 留在账上，等另一半。我觉得这是会计学里最浪漫的部分。
    | They stay on the books and wait for their other half. I consider it the most romantic thing in accounting.
* [能再说简单点吗？]
  | Could you put it more simply?
    @ltc 筷子。一根没用，两根开饭。
    | Chopsticks. One is a stick. Two is dinner.

@ltc 团队刚起步，我替您申请了一笔启动用的 D，已经寄到邮箱了。
| As you're just starting out, I applied for a few D on your behalf. They're in your mailbox.
@ltc 这件事没有人托我。是我自己想办的！
| And nobody asked me to. I simply wanted to!
-> DONE
