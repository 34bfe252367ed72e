import { randomUUID } from "node:crypto";
import { once } from "node:events";
import type { TradingAccount } from "../core/accounts/trading-account.ts";
import { sum } from "../core/analysis/sum.ts";
import { asProgram } from "../core/call/call.ts";
import type { Runtime } from "../core/runtime.ts";
import type { ClicksUnderWay } from "../core/store/outgoing-orders.ts";
import type { MessageBox } from "../desktop/dialogs.ts";
import { errorText } from "../shared/error-text.ts";
import { t } from "../shared/i18n/t.ts";
import type { ClickNote, WaitingClick } from "../shared/orders.ts";
import { tellAndLead } from "./notices/cut-grid.ts";
import { figure } from "./notices/notifier.ts";
import type { Shell } from "./shell.ts";

/** An order that takes longer has left by then, or won't: clicks behind it are told without its answer. */
const OPENING_MS = 5000;
/** By then an answer is lost, and the order is looked for. */
const ANSWER_MS = 30_000;

/**
 * The quick clicks that wait in the window for their turn or their answer, or that weren't sent a moment ago. They are noted on
 * disk, since they end with the program.
 */
export class WaitingClicks {
  readonly #log: Shell["log"];
  /** By account and note. */
  readonly #noted = new Map<string, { token: string; behind: number }>();

  constructor(log: Shell["log"]) {
    this.#log = log;
  }

  /** How many wait behind the one that is being sent. */
  get count(): number {
    return sum([...this.#noted.values()], ({ behind }) => behind);
  }

  /** The window's page has gone, and its clicks with it. Answers the tokens of their notes. */
  forget(): ReadonlySet<string> {
    const tokens = new Set([...this.#noted.values()].map(({ token }) => token));
    this.#noted.clear();
    return tokens;
  }

  /** `clicks` begins with the one that is being sent, since `since`; without it, none of them will be. */
  note(
    { key: account, guard }: TradingAccount,
    note: ClickNote,
    clicks: readonly WaitingClick[],
    since?: number,
  ): void {
    const key = `${note} ${account}`;
    const { token } = this.#noted.get(key) ?? { token: `clicks-${randomUUID()}` };
    const { outgoing } = guard.audit;
    const isReal = guard.mode === "LIVE" && clicks.length > 0;
    if (isReal) this.#noted.set(key, { token, behind: since === undefined ? 0 : clicks.length - 1 });
    else this.#noted.delete(key);
    try {
      if (isReal) outgoing.note({ token, action: "clicks", symbol: "", request: { since, clicks }, account });
      else outgoing.arrived(token);
    } catch (error) {
      this.#log("waiting clicks not noted:", errorText(error));
    }
  }
}

function question(clicks: readonly WaitingClick[], whose: string | undefined): MessageBox {
  const names = clicks.map(({ symbol, side, lot }) => `${side} ${figure(lot, 8)} ${symbol}`);
  const listed = [...new Set(names)].map((name) => `${names.filter((one) => one === name).length} × ${name}`);
  return {
    kind: "warning",
    message: t("{n} klik tidak terkirim", { n: clicks.length }) + (whose ? ` (${whose})` : ""),
    detail: [
      listed.join("\n"),
      t(
        "Jendela ZUV tertutup atau dimuat ulang sebelum klik ini jadi order, dan ZUV tidak mengirimnya lagi. Kalau broker menolaknya, alasannya ada di Kejadian.",
      ),
    ].join("\n\n"),
    buttons: [t("Lihat posisi"), t("Nanti")],
  };
}

/**
 * Tells of the clicks that the program's end has dropped. Called before any expert can connect: the orders that the log has
 * since the first of them had its turn are theirs, and have gone out. `dropped`: only of these, which went with the window's
 * page just now, once the next one has loaded.
 */
export function tellUnsentClicks(
  shell: Shell,
  { accounts, audit, book }: Runtime,
  dropped?: ReadonlySet<string>,
): void {
  const loaded = dropped && once(shell.window, "loaded");
  const tell = async (account: string, token: string, { since, clicks }: ClicksUnderWay) => {
    // The one that was being sent may still leave, or be refused.
    const ms = clicks.length > 1 ? OPENING_MS : ANSWER_MS;
    if (dropped && since !== undefined) await accounts.get(account)?.guard.turns.haveOpened(ms);
    const sent = since === undefined ? 0 : audit.opened(account, Date.now() - since).length;
    const unsent = clicks.slice(sent);
    if (unsent.length > 0) {
      // Should its user not answer before the next end, the log will have other orders by then.
      const row = { token, action: "clicks", symbol: "", request: { clicks: unsent }, account };
      asProgram(() => audit.outgoing.note(row));
      await loaded;
      await tellAndLead(shell, account, () => question(unsent, book.noteName(account)), "ringkasan:posisi");
    }
    audit.outgoing.arrived(token);
  };
  const tellAll = async (account: string) => {
    const noted = audit.outgoing.clicks(account).filter(({ token }) => dropped?.has(token) ?? true);
    await Promise.all(noted.map(({ token, request }) => tell(account, token, request)));
  };
  for (const account of accounts.keys()) {
    tellAll(account).catch((error) => shell.log("could not tell of unsent clicks:", errorText(error)));
  }
}
