=== 空篮子 ===
@zsf 队长，茶点都送完了，可是一份 D 也没带回来。 # bg:小镇
| Captain, the basket's empty, but I didn't bring back a single D.
@zsf 人家问我茶会是什么，我一紧张，带着他们做了三组深蹲。
| They asked what the Tea was about. I panicked, and took them through three sets of squats.

* [第一次都这样。]
  | First times are like that.
    @zsf 也是。我头一回带课，把自己的名字都喊错了。
    | True. In my first class I got my own name wrong.
* [他们做了吗？]
  | Did they do them?
    @zsf 做了，动作还挺标准。……这不是重点！
    | They did, and with pretty good form. ...That's not the point!

@zsf 光有腿不行，我得学学怎么开口。给我安排一次培训吧。 # showItem:02201
| Legs aren't enough. I need to learn what to say. Put me down for some training.
@zsf 练完再派我跑趟远的，下回准行。
| Then send me on a good long run. I'll get it next time.
-> DONE
