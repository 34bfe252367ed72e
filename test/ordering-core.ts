import { once } from "node:events";
import { writeSync } from "node:fs";
import { startCore } from "./core-runtime.ts";

/** Sends order after order, notes each in the journal and then tells its number, until somebody ends it. */
const [folder, port] = process.argv.slice(2);
const core = await startCore({
  folder,
  cfg: { bridge: { host: "127.0.0.1", port: Number(port), requestTimeoutMs: 5000 } },
});
if (!core.rt.bridge.connected) await once(core.rt.bridge, "connected");
const order = { symbol: "XAUUSD", side: "BUY" };
// After a kill the first order like one that was cut short goes by its preview, which tells of that.
const { confirm_token } = await core.call("preview_order", { ...order, type: "market", volume: 0.01 });
await core.call("confirm_trade", { confirm_token });
for (;;) {
  const { result } = await core.call("quick_order", order);
  await core.call("add_journal_note", { note: "sent", ticket: result.order });
  writeSync(1, `${result.order}\n`);
}
