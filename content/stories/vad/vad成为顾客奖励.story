=== 第一单 ===
订单上是高远的签名，用力得纸都凹了下去。 # bg:健身房
| Gao Yuan's signature is on the order, written so hard that it dents the paper.
@zsf 一号顾客！我这辈子总算拿了个第一。
| Customer number one! I finally came first in something.
@zsf 按队里的规矩，开张要发奖牌。我没有奖牌，这个给你。
| Team rules say a first win gets a medal. I'm out of medals, so have this.
@zsf 备用哨子，绳子都洗白了。试试？声音很正。
| My spare whistle, cord washed white and all. Give it a go. It has a good honest tone.

* [（使劲吹一声）]
  | (Blow it, hard)
    整个健身房的人齐刷刷趴下，做起了俯卧撑。
    | The entire gym drops to the floor and starts doing push-ups.
    @zsf ……忘了告诉你，一长声是二十个。
    | ...Should have mentioned. One long blast means twenty.
* [我会好好收着。]
  | I'll take good care of it.
    @zsf 别收着，要用。撑不住的时候喊人，不丢脸。
    | Don't take care of it, use it. There's no shame in calling for a spotter.

@zsf 签字只算起跑。信任这东西跟肌肉一样，得天天练。
| Signing is only the starting gun. Trust is like muscle: you build it a day at a time.
-> DONE
