=== 器械旁 ===
@zsf 我记了一下。你的茶点，一次都没迟到过。下雨那天也没有。 # bg:健身房
| I've been keeping times. Your tea has never been late. Not even the day it poured.
@zsf 学员老问我，四点钟笑什么呢。我一讲就是半小时，课都耽误了。
| My class keeps asking why I grin at four. I go on for half an hour and nobody gets any exercise.
@zsf 所以我在想，你那儿……缺不缺一个跑腿的？跑得挺快的那种。
| So I was wondering. Could you use... somebody to run errands? Emphasis on run?

* [你是想加入？]
  | Are you asking to join?
    @zsf 我可没说！这种事得队长先开口，这是规矩。
    | I never said that! The captain has to do the asking. Those are the rules.
* [缺，就缺你。]
  | I could use exactly you.
    @zsf 别别别，不能这么随便！我等这句话等了好几天，得正式一点。
    | No, no, not like that! I've waited days to hear it. It has to be done properly.

@zsf 来正式邀请我一次。我心里还有最后一点嘀咕，你帮我把它打跑。
| Come and invite me for real. I've one last doubt left, and you can help me chase it off.
-> DONE
