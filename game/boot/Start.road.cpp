/*
 * Plays the start of the game against a server in maintenance, one that demands an update and one
 * that is stopped.
 */
#include "tour/Road.h"

ROAD("maintenance") {
    player.server.SetMaintenance("小镇正在打扫街道，四点半见。");
    player.See("小镇正在打扫街道，四点半见。");
    player.Picture("maintenance");
    player.server.SetMaintenance("");
    player.Restart();
    player.See("LoginPanel");
}

ROAD("forced-update") {
    player.server.SetForcedUpdate("小镇搬进了新版本，请先更新。", "https://example.com/town");
    player.See("update-button");
    // Runs on before the check, so that a login panel that comes late is noticed too.
    player.Picture("forced-update").Run(3);
    player.Check(!player.Has("LoginPanel"), "an old version goes no further");
}

ROAD("no-server") {
    player.server.Stop();
    player.Expect("渠道目录");
    player.See("网络请求失败", 40);
    player.Picture("no-server");
    player.server.Start();
    player.Restart();
    player.See("LoginPanel");
}
