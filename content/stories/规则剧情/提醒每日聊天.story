// Every day, so it is over in two taps. The first is the day on which he was met, some minutes later.
=== 招呼 ===
@zsf {{nickname}}！今天的聊天打卡了吗？
| {{nickname}}! Had your daily chat yet?
@zsf 交情跟体能一样，一天两句，贵在坚持。消息里见！
| Friendship's like fitness: a little every day. See you in your messages!
-> DONE
