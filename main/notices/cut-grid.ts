/*
 * Tells the user about work that the closing of the program cut off: grids, single orders, changes
 * and requests, and orders whose fate is unsure. Each `tell…` function builds a question, which
 * makes the box from how things stand, and mostly an `isDue`, which says whether it still needs
 * telling. Both go to `tellAndLead`, which waits for the window, shows the box, builds it anew if
 * things changed meanwhile, and opens a screen if the first of several buttons is pressed. The
 * promise settles once the user has answered or nothing is due any more.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { isDeepStrictEqual } from "node:util";
import { closedFor, dealNet, isClosing } from "../../core/analysis/deals.ts";
import { sum } from "../../core/analysis/sum.ts";
import { hasItsBroker } from "../../core/broker/line.ts";
import {
  type CutChanges,
  type CutGrid,
  type CutOrder,
  dealsOfClosed,
  isEntryLeft,
  isGridLeft,
  stillUnset,
} from "../../core/risk/bundles/cut-grids.ts";
import type { CutRequest } from "../../core/risk/cut-requests.ts";
import type { Runtime } from "../../core/runtime.ts";
import type { MessageBox } from "../../desktop/dialogs.ts";
import { locale, t } from "../../shared/i18n/t.ts";
import { isFor, toUser } from "../../shared/refusals/refusals.ts";
import { firstOf, type Reason } from "../../shared/refusals/wording.ts";
import { wibMoment } from "../../shared/wib.ts";
import type { Shell } from "../shell.ts";
import { closedBy, figure } from "./notifier.ts";

/**
 * The pause between two looks, at the lock as well as at what an open box tells.
 */
const LOOK_MS = 1000;

/** As the Grid panel names it: several may run on one symbol. A grid's id is the broker's time at which it was made. */
export function whichGrid(grid: Pick<CutGrid, "grid_id" | "symbol" | "side" | "price">): string {
  const { grid_id: id, symbol, side, price } = grid;
  // The last six digits of the id are read as hours, minutes and seconds: 93015 gives 9, 30 and
  // 15, so 09:30:15. The day is arbitrary, and UTC both here and in the formatting keeps the
  // computer's own time zone from shifting the hour.
  const made = Date.UTC(2000, 0, 1, Math.floor(id / 10_000) % 100, Math.floor(id / 100) % 100, id % 100);
  const time = new Date(made).toLocaleTimeString(locale(), { hourCycle: "h23", timeZone: "UTC" });
  const traded = [side, symbol].filter(Boolean).join(" ");
  // A side or price that isn't given drops out with its separator, so a grid known by id and
  // symbol alone still gets a name.
  return [t("Grid {time}", { time }), traded, price && figure(price, 8)].filter(Boolean).join(" · ");
}

/** Its first button leads to the grid where there is something left of it. */
function cutGridQuestion(grid: CutGrid, whose: string | undefined, currency: string): MessageBox {
  const { orders, filled, waiting, ended, isOpen, unsetTarget, why } = grid;
  const symbol = grid.symbol + (whose ? ` (${whose})` : "");
  // What none of the three counts covers: of 10 orders with 4 filled, 3 waiting and 1 ended, 2 are
  // told as not at the broker.
  const lost = orders - filled - waiting - ended;
  // Lines that don't apply are `false` and are filtered out before the join, so they leave no
  // blank paragraphs.
  const detail = [
    whichGrid(grid),
    // It may stand there for hours, and other orders fill.
    t(
      "ZUV tertutup saat mengirim grid ini. Sesudah ZUV dibuka lagi, dari {orders} order ada {filled} yang terisi dan {waiting} yang menunggu.",
      { orders, filled, waiting },
    ),
    ...why.map(toUser),
    ended > 0 && t("{n} order sempat menunggu di broker, lalu dibatalkan.", { n: ended }),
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

/**
 * Tells the user once they can see the window, and leads them there if they want. It may wait behind a slip for long, and then
 * tells how things stand by now; with `passes`, also if that changes while it is being read. Fails if the window or the program
 * is closed before they have answered, so that they are told again.
 */
export async function tellAndLead(
  shell: Shell,
  account: string,
  question: () => MessageBox | Promise<MessageBox>,
  route: string | (() => string),
  isDue: () => Promise<boolean> = async () => true,
  passes = false,
): Promise<void> {
  const { shown, switches, pin, ask, push, quit } = shell;
  // Failing, instead of returning, keeps a run without a user from counting as told.
  if (switches.scripted) throw new Error("nobody is there to be told");
  await shown;
  // The lock is polled, and no box is asked for until it is off.
  while (pin.isLocked) await sleep(LOOK_MS);
  // Another round comes only after a box that was closed without leading anywhere while things had
  // changed. It starts with `isDue`, so if nothing is left to tell by then, it ends without a
  // second box.
  while (await isDue()) {
    // Built after `isDue` has answered; a question may rely on what `isDue` has just looked up.
    const box = await question();
    let hasChanged = false;
    const isStillSo = async () => {
      // Once a change is seen it stays seen, even if things go back to how they were, and neither
      // function is called again for this box. Boxes are compared by content, so a question must
      // give an equal box for an equal state: a running clock in its text would count as a change
      // at every look.
      hasChanged ||= !(await isDue()) || !isDeepStrictEqual(await question(), box);
      return !hasChanged;
    };
    // Ends the watching below once the box is answered or `ask` fails; the loop notices at its
    // next look, up to a second later.
    const read = new AbortController();
    const passing = async () => {
      // With `ref: false` this timer doesn't keep the process alive by itself.
      while (!read.signal.aborted && (await isStillSo())) await sleep(LOOK_MS, undefined, { ref: false });
    };
    // Settles when what the box tells has changed, which lets `ask` take the box away. Without
    // `passes` nothing watches, and a change is noticed just when `ask` calls `isDue`.
    const passed = passes ? passing() : undefined;
    const answer = await ask({ ...box, unasked: true, isDue: isStillSo, passed }).finally(() => read.abort());
    // The end of the program closes a box that stands in a window of its own, too.
    if (quit.begun) throw new Error("the program was closed before this was answered");
    // Button 0 leads only where there is a second one beside it. A lone button just says that the
    // text was read.
    const leads = answer === 0 && box.buttons.length > 1;
    // A route given as a function is worked out now, so that it fits how things stand at the click
    // and not when the box was built.
    if (leads) push("onNavigate", typeof route === "string" ? route : route(), undefined, account);
    // An answer to a box that still held is final. If things had changed, the user may have
    // answered to something outdated, so the loop looks again.
    if (leads || !hasChanged) return;
  }
}

export function tellCutGrid(shell: Shell, grid: CutGrid): Promise<void> {
  const { account, grid_id, isOpen } = grid;
  const question = async () => {
    const rt = shell.services.runtime!;
    // The target is looked up anew for each box, while the counts of orders stay those of `grid`.
    const unsetTarget = await stillUnset(rt, grid);
    const { book } = rt;
    return cutGridQuestion({ ...grid, unsetTarget }, book.noteName(account), book.get(account)?.last?.currency ?? "");
  };
  // A grid that had nothing open is told in any case, as there is nothing that could pass. An open
  // one is told only as long as something of it is left.
  const isDue = async () => !isOpen || isGridLeft(shell.services.runtime!, account, grid_id);
  return tellAndLead(shell, account, question, "pasar:grid", isDue);
}

/** What its position has brought, and the level that closed it. */
async function endOf(rt: Runtime, account: string, ticket: number | undefined): Promise<string[]> {
  // Without a ticket there are no deals to read, and the notice goes without a result.
  const deals = ticket === undefined ? [] : await dealsOfClosed(rt, account, ticket);
  // After closes in parts the last one names the level, while the net below is summed over all the
  // deals.
  const last = deals.findLast(isClosing);
  if (!last) return [];
  const net = sum(deals, dealNet);
  const result =
    `${net < 0 ? "−" : "+"}${figure(Math.abs(net))} ${rt.book.get(account)?.last?.currency ?? ""}`.trimEnd();
  // Wrapped as a closing event so that `closedBy` gives the same words as the desktop notes. For a
  // reason that it has no words for, the result stands alone.
  const by = closedBy({ event: "deal", entry: "OUT", reason: closedFor(last) });
  return [by ? t("Hasil {result}: {list}.", { result, list: t(by) }) : t("Hasil {result}.", { result })];
}

export function tellCutOrder(shell: Shell, order: CutOrder): Promise<void> {
  // Three outcomes follow: it arrived and nothing of it is left, it arrived and something is, or
  // it isn't at the broker. Each box is built from a new look, so an order that ends while the
  // notice waits moves from the second to the first.
  const { account, symbol, side, type, volume, price, at, hasArrived, ticket, neverLeft, left, why } = order;
  const question = async (): Promise<MessageBox> => {
    const rt = shell.services.runtime!;
    // What is left is asked only for an order that arrived; one that didn't can't have ended.
    const hasEnded = hasArrived && !(await isEntryLeft(rt, account, left));
    const name = rt.book.noteName(account);
    // The type goes behind the side except for a market order: BUY with a type of `stop_limit`
    // would read "BUY STOP LIMIT". Only the first underscore becomes a space.
    const kind = type === "market" ? side : `${side} ${type.replace("_", " ").toUpperCase()}`;
    // The account's name is added to the symbol for the title alone; the line that tells the order
    // apart uses the bare symbol.
    const what = { side: kind, volume: figure(volume, 8), symbol: symbol + (name ? ` (${name})` : "") };
    // Others like it may be there by now.
    const which = [
      `${kind} ${what.volume} ${symbol}`,
      type !== "market" && price && figure(price, 8),
      `${wibMoment(Date.parse(at))} WIB`,
      ...left.map((ticket) => t("tiket {ticket}", { ticket })),
    ];
    // The line that identifies the order comes first in each of the boxes.
    const told = (...texts: string[]) => [which.filter(Boolean).join(" · "), ...texts].join("\n\n");
    // Has to come before the plain `hasArrived` case, which is true here as well and would lead to
    // a position that is gone.
    if (hasEnded) {
      return {
        kind: "warning",
        message: t("Order {side} {volume} {symbol} sudah terkirim", what),
        detail: told(
          type === "market"
            ? t("ZUV tertutup saat mengirim order ini. Ordernya sudah terkirim, dan posisinya sudah ditutup lagi.")
            : t(
                "ZUV tertutup saat mengirim order ini. Ordernya sudah terkirim, dan sekarang tidak ada lagi: dibatalkan, atau posisinya sudah ditutup.",
              ),
          ...(await endOf(rt, account, ticket)),
        ),
        buttons: [t("Mengerti")],
      };
    }
    if (hasArrived) {
      return {
        kind: "warning",
        message: t("Order {side} {volume} {symbol} sudah terkirim", what),
        detail: told(
          t("ZUV tertutup saat mengirim order ini, tetapi broker sudah menerimanya. Kalau dikirim lagi, jadinya dua."),
          ...why.map(toUser),
        ),
        buttons: [t("Lihat posisi"), t("Nanti")],
      };
    }
    // One that was to wait there may have been cancelled since.
    const isUnsent = type === "market" || neverLeft;
    // Nothing is at the broker to be looked at, so there is one button, and `tellAndLead` opens no
    // screen.
    return {
      kind: "warning",
      message: isUnsent
        ? t("Order {side} {volume} {symbol} tidak terkirim", what)
        : t("Order {side} {volume} {symbol} tidak ada di broker", what),
      detail: told(
        isUnsent
          ? t("ZUV tertutup saat mengirim order ini. Ordernya tidak ada di broker, dan ZUV tidak mengirimnya lagi.")
          : t(
              "ZUV tertutup saat mengirim order ini. Ordernya tidak terkirim, atau sudah dibatalkan di MT5. ZUV tidak mengirimnya lagi.",
            ),
      ),
      buttons: [t("Mengerti")],
    };
  };
  // No `isDue` is given: the user hears of the order whatever has become of it, and just the text
  // follows its state.
  return tellAndLead(shell, account, question, "ringkasan:posisi");
}

/** The same for what may change or pass by itself while its user reads of it: the box goes then, and tells what is left. */
export const tellWhile = (
  shell: Shell,
  account: string,
  question: () => MessageBox,
  route: string | (() => string),
  isDue: () => Promise<boolean>,
): Promise<void> => tellAndLead(shell, account, question, route, isDue, true);

/** Once the terminal is back this goes by itself: each order is then told with what became of it. */
export async function tellOrdersUnsure(shell: Shell, account: string, why: readonly Reason[]): Promise<void> {
  const { accounts, book } = shell.services.runtime!;
  // Due while the account has no broker behind it. `tellWhile` keeps asking this with the box
  // open, which is what takes the box away.
  const isDue = async () => !(await hasItsBroker(accounts.get(account)!.broker));
  // The title is settled once from the reasons given; only the account's name is read again for
  // each box.
  const title = isFor(why, "cut_deed_unsure")
    ? t("Belum pasti apa yang sudah dijalankan broker")
    : t("Order mungkin sudah terkirim");
  const question = (): MessageBox => {
    const name = book.noteName(account);
    return {
      kind: "warning",
      message: title + (name ? ` (${name})` : ""),
      detail: why.map(toUser).join("\n\n"),
      buttons: [t("Mengerti")],
    };
  };
  // The route is required but isn't opened, since the box has a single button.
  await tellWhile(shell, account, question, "ringkasan", isDue);
}

export function tellCutChanges(shell: Shell, { account, symbol, grid_id }: CutChanges): Promise<void> {
  // Changes without a grid's id concern several positions and orders. Their box names no symbol,
  // leads to the positions and is told in any case, whereas that of a grid is told only while
  // something of the grid is left.
  const ofGrid = grid_id !== undefined;
  const isDue = async () => !ofGrid || isGridLeft(shell.services.runtime!, account, grid_id);
  const question = (): MessageBox => {
    const name = shell.services.runtime!.book.noteName(account);
    const whose = name ? ` (${name})` : "";
    return {
      kind: "warning",
      message: ofGrid
        ? t("Perubahan grid {symbol} terputus", { symbol: symbol + whose })
        : t("Perubahan beberapa posisi dan order terputus") + whose,
      detail: [
        ...(ofGrid ? [whichGrid({ grid_id, symbol })] : []),
        t(
          "ZUV tertutup di tengah pekerjaan ini. Sebagian mungkin belum ditutup, dibatalkan, atau diubah, dan ZUV tidak melanjutkannya sendiri. Periksa yang masih ada.",
        ),
      ].join("\n\n"),
      buttons: [ofGrid ? t("Buka panel Grid") : t("Lihat posisi"), t("Nanti")],
    };
  };
  return tellAndLead(shell, account, question, ofGrid ? "pasar:grid" : "ringkasan:posisi", isDue);
}

export function tellCutRequest(shell: Shell, request: CutRequest, isDue?: () => Promise<boolean>): Promise<void> {
  // A request that changes nothing has no `changed`; the empty object then leaves all three levels
  // out.
  const { account, what, symbol, asked, undone, tickets, changed = {}, part, closed } = request;
  // A level that is set to 0 was to be removed and shows as "SL –", while one that wasn't part of
  // the request gives `undefined` and drops out of the line.
  const level = (name: string, change?: { to: number }) =>
    change && `${name} ${change.to > 0 ? figure(change.to, 8) : "–"}`;
  const levels = [level(t("Harga"), changed.price), level("SL", changed.sl), level("TP", changed.tp)];
  const which = [firstOf(tickets), ...levels].filter(Boolean).join(" · ");
  const told = (text: string) => `${which}\n\n${text}`;
  // All but the account's name comes from the request as it was passed in, so for the box to go
  // out of date, the name or the caller's `isDue` has to change.
  const question = (): MessageBox => {
    const name = shell.services.runtime!.book.noteName(account);
    const whose = { symbol: symbol + (name ? ` (${name})` : "") };
    // Checked before `what`, because here the broker did carry the close out: the texts below say
    // that nothing was done, and would invite the user to close the same lots twice.
    if (part) {
      const lots = { closed: figure(part.closed, 8), left: figure(part.left, 8) };
      return {
        kind: "warning",
        message: t("{closed} lot {symbol} sudah ditutup", { ...lots, ...whose }),
        detail: told(
          t(
            "ZUV tertutup saat menutup {closed} lot dari posisi ini, tetapi broker sudah menutupnya. Sesudah ZUV dibuka lagi, masih terbuka {left} lot. Kalau ditutup lagi, yang tertutup jadi dua kali lipat.",
            lots,
          ),
        ),
        buttons: [t("Lihat posisi"), t("Nanti")],
      };
    }
    // Functions, so that only the text for `what` is built. Its keys have to cover each value that
    // `what` can take.
    const texts = {
      // With 5 asked and 2 undone it tells of 5 positions, 2 of them still open. For a single one
      // no count is given.
      close: () => ({
        message: t("Penutupan {symbol} terputus", whose),
        detail:
          asked > 1
            ? t(
                "ZUV tertutup saat menutup {asked} posisi. Sesudah ZUV dibuka lagi, {n} masih terbuka. ZUV tidak menutupnya sendiri.",
                { asked, n: undone },
              )
            : t(
                "ZUV tertutup saat menutup posisi ini. Sesudah ZUV dibuka lagi, posisinya masih terbuka. ZUV tidak menutupnya sendiri.",
              ),
      }),
      // A reason in `closed` takes the place of the advice to check whether the order still waits.
      cancel: () => ({
        message: t("Pembatalan order {symbol} terputus", whose),
        detail: closed
          ? t("ZUV tertutup saat membatalkan order ini. {why}", { why: toUser(closed) })
          : t(
              "ZUV tertutup saat membatalkan order ini. Ordernya belum dibatalkan: periksa apakah masih menunggu atau sudah terisi.",
            ),
      }),
      change: () => ({
        message: t("Perubahan {symbol} terputus", whose),
        detail: t(
          "ZUV tertutup saat mengubah SL, TP, harga, atau stop otomatis. Perubahan itu tidak terkirim, dan ZUV tidak mengirimnya lagi.",
        ),
      }),
    };
    const { message, detail } = texts[what]();
    return { kind: "warning", message, detail: told(detail), buttons: [t("Lihat posisi"), t("Nanti")] };
  };
  // If the caller gives no `isDue`, the `undefined` passed on here brings in the default of
  // `tellAndLead`, and the notice is due.
  return tellAndLead(shell, account, question, "ringkasan:posisi", isDue);
}
