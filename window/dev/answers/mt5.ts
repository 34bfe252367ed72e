import type { Mt5ConfigView, Mt5Patch } from "../../../shared/mt5.ts";
import { push, scene } from "../fake-api.ts";
import { status } from "./frame.ts";

/*
 * Scenes: "linux" where the terminal's settings are out of reach · "noalgo" Algo Trading is off · "noweb" no address is
 * allowed · "nofile" · "manymt5" · "mt5stays" it doesn't close
 */
const AWAY_MS = 3000;
const found = !scene("nofile") && !scene("linux");
const values = { algo: !scene("noalgo"), keepOnSwitch: false, push: false, maxBars: 5000 };
const unread = { algo: null, keepOnSwitch: null, webRequest: null, push: null, maxBars: null };
let view: Mt5ConfigView = {
  supported: !scene("linux"),
  found,
  many: scene("manymt5"),
  ...(found ? { ...values, webRequest: scene("noweb") ? "empty" : "listed" } : unread),
};

function tellExpert(connected: boolean): void {
  Object.assign(status.bridge, { connected, healthy: connected });
  push("onStatus", structuredClone(status));
}

export const api = {
  mt5Config: async () => ({ ok: true as const, data: view }),
  mt5ConfigApply: async (patch: Mt5Patch) => {
    if (scene("mt5stays")) return { ok: false as const, error: "Pengaturan MT5 tidak bisa diubah: MT5 did not close" };
    view = { ...view, ...patch };
    tellExpert(false);
    setTimeout(tellExpert, AWAY_MS, true);
    return { ok: true as const, data: { closed: 1, started: 1 } };
  },
};
