=== 码头 ===
…… # bg:海边 # hideConversation:1
码头上有一个玻璃罐，贴着“船票”。硬币满到了瓶口。
| On the pier stands a jar labelled TICKET. The coins come right up to the lid.
@jmy 跟你说个秘密。其实去年春天就攒够了。
| Want to know a secret? I've had enough since last spring.
@jmy 每次一满，我就换一个更大的罐子。这是第三个。
| Every time it fills up, I get a bigger jar. This is the third.

* [你在怕什么？]
  | What are you afraid of?
    @jmy 怕到了那边一看，也就是一条街、一家便利店。那我以后想什么呢？
    | That I'll get there and it's just a street with a corner store. Then what would I daydream about?
* [舍不得这里？]
  | Would you miss this place?
    @jmy 顾爷爷的报纸要留，陆肖的饭团要热四十秒。我走了，谁记得呀？
    | Somebody has to save Grandpa Gu's paper. Lu Xiao's rice ball needs forty seconds. Who'd remember?

渡船鸣了一声笛，慢慢离了岸。
| The ferry hoots and slides away from the pier.
@jmy （望着它走远）又走了一班。
| (Watching it go) There goes another one.

* [船也是会开回来的。]
  | Boats come back too, you know.
    @jmy ……对哦。我看了它十年，光看它走了。
    | ...They do, don't they. Ten years I've watched it, and only ever going out.
* [不急，海又不会跑。]
  | No rush. The sea will keep.
    @jmy 你是第一个不催我的人。奇怪，这下我反而有点想去了。
    | You're the first one not to push me. Funny, now I sort of want to go.

@jmy 决定了，不买第四个罐子了！……主要是也没有更大的了。
| That settles it: no fourth jar! ...Also, they don't make a bigger one.
-> DONE
