import { t } from "../../shared/i18n/t.ts";
import { armedText } from "../account/armed.ts";
import { alertsForTeam } from "../alerts/store.ts";
import { joined } from "../base/joined.ts";
import { ask } from "../slip/without-slip.ts";
import type { CloseOutside } from "./close-one.ts";

/**
 * What whoever has closed all must know: how many positions have opened since, beside the `known` ones, and, where nothing
 * else is left but those that are `locked`, what can open new ones.
 */
export async function stillWaiting(account: string, known: readonly number[], locked: number, { call }: CloseOutside) {
  const [positions, pending, automations] = await Promise.all([
    ask(call("get_positions", { account })),
    ask(call("get_pending_orders", { account })),
    ask(call("list_automations", { account, kind: "task" })),
  ]);
  const open = positions.ok ? positions.data.positions : [];
  const opened = open.filter(({ ticket }) => !known.includes(ticket)).length;
  const notes = opened > 0 ? [t("{n} posisi terbuka sementara itu.", { n: opened })] : [];
  if (open.length - opened > locked) return notes;

  const orders = pending.ok ? pending.data.orders.length : 0;
  const armed = automations.ok ? automations.data.armed.find((one) => one.account === account) : undefined;
  const alerts = alertsForTeam(account);
  const what = joined(", ", orders > 0 && `${t("order pending")} ${orders}`, armedText(armed ?? {}, alerts));
  return what ? [...notes, t("Masih menunggu dan bisa membuka posisi: {what}.", { what })] : notes;
}
