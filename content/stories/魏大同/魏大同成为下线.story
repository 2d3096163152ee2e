=== 搬桌子 ===
话音刚落，魏大同转身就进了后厨。里面叮叮咣咣响了半天。 # bg:快餐店
| No sooner said than Wei Datong is off into the kitchen. There is a great deal of banging.
门里滚出来一张大圆桌，桌面擦得发亮。
| Out rolls a big round table, polished till it shines.
@wdt 我爸留下的。十二个座。一直，坐不满。
| My father's. Seats twelve. Never could fill it.

* [这是给我们的？]
  | Is that for us?
    @wdt 桌子都搬了。还问。
    | Moved the table. And you ask.
* [我们会把它坐满的。]
  | We'll fill it.
    @wdt 那我，去买米。
    | Then I'd better buy rice.

@wdt （从围裙里摸出一张揉皱的纸条）咳。
| (Takes a well-thumbed slip of paper from his apron) Ahem.
@wdt 我不会说话。但是你们在外面跑，回来，总得有口热的。这个，我会。
| I'm no talker. But you'll all be out running about, and when you get back, there should be something hot. That, I can do.
@self 这是我听你说过最长的一句话。
| That's the most I've ever heard you say.
@wdt 今年的，说完了。吃饭。
| That's this year's. Now eat.
-> DONE
