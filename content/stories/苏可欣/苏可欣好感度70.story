=== 试衣间 ===
大镜子背后，一双高跟鞋脱在一边，纸箱上有一个很小的蛋糕。 # bg:购物中心
| Behind the big mirror, a pair of heels has been kicked off. On a cardboard box is a very small cake.
@skx 哎呀，这里是后台，亲爱的。我还没戴上表情呢。
| Oh! This is backstage, darling. I haven't got my face on.
@skx 我记得四百一十二个人的生日和尺码。就是忘了告诉别人我的。
| I know four hundred and twelve people's birthdays and sizes. I just never got round to mentioning mine.

* [生日快乐，可欣。]
  | Happy birthday, Kexin.
    @skx ……别，睫毛膏很贵的。再说一遍。
    | ...Don't, this mascara was expensive. Say it again.
* [（在旁边的纸箱上坐下）]
  | (Sit down on the next box)
    @skx 那箱是帽子。算了，坐吧，反正是去年的款。
    | That one's hats. Oh, go ahead, they're last season's.

@skx 大家看着我的时候，其实都在看自己好不好看。当镜子当久了，就是这样。
| When people look at me, they're really checking how they look. That's what comes of being a mirror.
@self 那你自己喜欢什么颜色？
| So what colour do you like?
@skx 我？今年流行的是……不对，你问的是我。
| Me? Well, this year everyone's... no. You asked about me.
@skx 鹅黄。小鸭子那种。一点也不衬我的肤色。
| Yellow. Duckling yellow. It does nothing for my complexion.

* [喜欢就是合适。]
  | If you love it, it suits you.
    @skx 这是我的台词！我说了十年，原来是真的呀。
    | That's my line! Ten years I've been saying it, and it turns out to be true.
* [这个颜色叫什么？]
  | What's that shade called?
    @skx 还没起名呢。就叫“有人问过我”吧。
    | It hasn't got a name yet. Let's call it Somebody-Asked.

@skx （许了个愿，没有照镜子）好了。蛋糕一人一半。
| (Makes a wish, without one glance at the mirror) There. Half each, darling.
-> DONE
