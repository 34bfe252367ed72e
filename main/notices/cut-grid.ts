import { setTimeout as sleep } from "node:timers/promises";
import type { CutGrid } from "../../core/risk/bundles/cut-grids.ts";
import type { MessageBox } from "../../desktop/dialogs.ts";
import { t } from "../../shared/i18n/t.ts";
import type { Shell } from "../shell.ts";
import { figure } from "./notifier.ts";

const LOCK_LOOK_MS = 1000;

/** Its first button leads to the grid where there is something left of it. */
function cutGridQuestion(grid: CutGrid, whose: string | undefined, currency: string): MessageBox {
  const { orders, filled, waiting, isOpen, unsetTarget } = grid;
  const symbol = grid.symbol + (whose ? ` (${whose})` : "");
  const lost = orders - filled - waiting;
  const detail = [
    t("ZUV tertutup saat mengirim grid ini. Dari {orders} order, {filled} terisi dan {waiting} menunggu.", {
      orders,
      filled,
      waiting,
    }),
    lost > 0 && t("{n} order lainnya tidak ada di broker, dan ZUV tidak mengirimnya lagi.", { n: lost }),
    unsetTarget !== undefined &&
      t("Target total {n} {currency} tidak terpasang: EA tidak menutup grid ini saat untungnya tercapai.", {
        n: figure(unsetTarget),
        currency,
      }),
    isOpen &&
      t(
        "Di panel Grid Anda bisa memasang SL dan TP untuk semua ordernya, membatalkan yang menunggu, atau menutup grid ini.",
      ),
  ];
  return {
    kind: "warning",
    message: t("Pengiriman grid {symbol} terputus", { symbol }),
    detail: detail.filter(Boolean).join("\n\n"),
    buttons: isOpen ? [t("Buka panel Grid"), t("Nanti")] : [t("Mengerti")],
  };
}

/** Asks what to do about it once the user can see the window, and leads them there. */
export async function tellCutGrid(shell: Shell, grid: CutGrid): Promise<void> {
  const { shown, switches, pin, services, ask, push } = shell;
  if (switches.scripted) throw new Error("nobody is there to be told");
  await shown;
  while (pin.isLocked) await sleep(LOCK_LOOK_MS);
  const rt = services.runtime!;
  const { account } = grid;
  const question = cutGridQuestion(grid, rt.book.noteName(account), rt.book.get(account)?.last?.currency ?? "");
  if ((await ask(question)) !== 0 || question.buttons.length < 2) return;
  if (rt.active !== account) rt.setActive(account);
  push("onNavigate", "pasar:grid");
}
