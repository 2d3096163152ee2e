// Every day, so it is over in two taps.
=== 早安 ===
@zsf/laugh {{nickname}}！新的一天，今天的聊天打卡了吗？
| {{nickname}}! New day! Had your daily chat yet?
@zsf/smile 交情跟体能一样，一天两句，贵在坚持。消息里见！
| Friendship's like fitness: a little every day. See you in your messages!
-> DONE
