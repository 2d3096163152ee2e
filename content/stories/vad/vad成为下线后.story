=== 广场 ===
@alpha 今天总有个黄色的东西从我身边刮过去，一路喊着“我有队伍了”。 # bg:小镇
| Something yellow keeps blowing past me today, shouting "I'm on a team."
@alpha 来的时候是一个人，现在有人跟着你了。本马的眼光果然不错。
| You came alone, and now somebody follows you. My judgement is as fine as ever.

* [这样就算团队了吗？]
  | Does that make a team?
    @alpha 翅膀也就两只，你看我飞得怎么样？
    | I have only two wings. Have you any complaints about my flying?
* [接下来该做什么？]
  | What comes next?
    @alpha 给他找点事做。再这么跑下去，广场的砖要被他磨平了。
    | Find him something to do. At this rate he will wear the square smooth.

@alpha 到团队里去看看他吧。记住，带队不是走在最前面，是谁也不落下。
| Go and see him in your team. And remember: leading is not walking in front. It is leaving nobody behind.
-> DONE
