import type { Side, TradeReply } from "../../../core/bridge/records.ts";
import { t } from "../../../shared/i18n/t.ts";
import { isFor } from "../../../shared/refusals/refusals.ts";
import type { Reason } from "../../../shared/refusals/wording.ts";
import { asksForAccount, isUnmetVisit, isVisited, meetVisit } from "../../account/choice.ts";
import { actorNow } from "../../base/data/actor.ts";
import type { CallTool } from "../../base/data/tools.ts";
import { problemLine } from "../../base/errors.ts";
import { formatNumber, lotText } from "../../base/format.ts";
import { executionMode } from "../../base/state/execution-mode.ts";
import { holdPresses, isPressHeld, strayKeyText } from "../../base/state/held-presses.ts";
import { store } from "../../base/state/store.ts";
import { isStrayKey } from "../../base/state/stray-keys.ts";
import { sideName } from "../../base/type-name.ts";
import { DOUBLE_MS } from "../../base/widgets/single-press.ts";
import type { SlipRequest } from "../../slip/open-slip.ts";
import { isNewlyLive, meetLive, type QuickMode } from "../../slip/quick-settings.ts";
import { LATE_MS, PRESS_MS } from "../../slip/session.ts";
import type { WayOn, WaysOn } from "../../slip/ways-on.ts";
import { ask, confirm, type Failed } from "../../slip/without-slip.ts";
import { asksAboutSymbol, isOtherSymbol, meetActiveChart, meetSymbolOfOthers } from "../charts/multi-chart.ts";
import { QUICK_MS } from "../messages.ts";
import {
  type Fill,
  fillOf,
  gapText,
  marketOrder,
  type QuickClick,
  unexpectedText,
  unkeptText,
} from "../quick-queue/job.ts";
import { ASKS_FIRST } from "../quick-queue/queue.ts";
import { isLotOfAi, meetLotOfAi } from "./quick-lot.ts";
import type { UnsureOrder } from "./unsure-orders.ts";

/** A press that the window reads later than this was made while it hung, on a price that stood still. */
const HUNG_MS = 1000;

/** What a click on Sell or Buy acts on, and its user may not know of yet, however long ago it came. */
const NEWS = [
  { place: "mode", isUnmet: ({ account }) => isNewlyLive(account), meet: ({ account }) => meetLive(account) },
  { place: "account", isUnmet: ({ account }) => isUnmetVisit(account), meet: meetVisit },
  { place: "symbol", isUnmet: isOtherSymbol, meet: meetActiveChart },
  { place: "symbol", isUnmet: asksAboutSymbol, meet: meetSymbolOfOthers },
  {
    place: "lot",
    isUnmet: ({ account, symbol }) => isLotOfAi(account, symbol),
    meet: ({ account, symbol }) => meetLotOfAi(account, symbol),
  },
] as const satisfies readonly {
  place: string;
  isUnmet(click: QuickClick): boolean;
  meet(click: QuickClick): void;
}[];

interface Question {
  click: QuickClick;
  at: number;
  news: readonly (typeof NEWS)[number][];
}

export interface QuickPress {
  mode: QuickMode;
  /** The question about Beast has been answered. */
  seen: boolean;
  /** The second or a later click of a double click. */
  repeated: boolean;
  /** How long ago it was made, in milliseconds. */
  age: number;
  /** Why nothing can be sent at the moment. */
  unready?: string;
  /** What the user calls the account. */
  accountName: string;
  openSlip(request: SlipRequest): void;
  waysOn: WaysOn;
}

interface QuickOutside {
  call: CallTool;
  /** `ask` shows its slip, should it need a question first. */
  enqueue(click: QuickClick, ask: () => void): void;
  /** Lists a Beast click that came while nothing could be sent. */
  missed(click: QuickClick, why: string): void;
  /**
   * Notes the click until its order is confirmed: if the page or the program ends before, the next one tells that it wasn't
   * sent. After that, the next one's slip tells what came of it.
   */
  underWay(click: QuickClick, isUnderWay: boolean): void;
  /**
   * `isTakenUp`: whether what comes of a later click tells it anew. `tellsDropped`: also of a click that sent nothing, which must
   * be read however the order went.
   */
  say(
    account: string,
    text: string,
    bad: boolean,
    way?: WayOn,
    isTakenUp?: (by: QuickClick) => boolean,
    tellsDropped?: boolean,
  ): void;
  /** A click was not taken. What has been said since the order before it was sent stays to be read. */
  untaken(text: string): void;
  /** Asks for the click once more. */
  askAgain(text: string): void;
  /** The click has sent nothing, as was just said; the next one like it will. */
  held(click: QuickClick): void;
  /** Takes back what was said of an earlier click, for this one. */
  hush(click: QuickClick): void;
  /** Keeps for good that the order was refused. */
  refused(click: QuickClick, reason: string, why?: readonly Reason[]): void;
  /** An order went to the broker. */
  sent(): void;
  /** Nobody knows whether the order went to the broker. */
  unsure(order: UnsureOrder): void;
}

const slipOf = (click: QuickClick): SlipRequest => ({
  title: `${sideName(click.side)} market ${lotText(click.lot)} lot`,
  tool: "preview_order",
  args: marketOrder(click),
  digits: click.digits,
});

/** By the time of the answer, the screen may show another symbol. */
const whatOf = ({ side, symbol, lot }: QuickClick) => ({ name: `${sideName(side)} ${symbol}`, lot: lotText(lot) });

function fillText({ fill, gap }: Fill, click: QuickClick): string | undefined {
  if (fill === undefined) return undefined;
  const price = formatNumber(fill, click.digits);
  if (gap === undefined) return t("Terisi di {price}.", { price });
  if (gap === 0) return t("Terisi di {price}, sama dengan harga saat klik.", { price });
  return t("Terisi di {price}, {gap} dari harga saat klik.", { price, gap: gapText(gap, click) });
}

const clickedOnText = (side: Side): string =>
  t("Klik {name} sesudahnya tidak mengirim apa pun.", { name: sideName(side) });

const without =
  (account: string) =>
  <Of>(out: ReadonlyMap<string, Of>): ReadonlyMap<string, Of> =>
    new Map([...out].filter(([of]) => of !== account));

/**
 * What a click on Sell or Buy sets off. What always holds: nothing goes out without the slip unless the user has chosen
 * that, and outside Beast one gesture is one order, and none begins on an account while another of its own is out. Once an
 * order like it has lost its answer, wherever that was sent, the slip asks all the same.
 */
export class QuickOrders {
  /** The side of the one-click order that is out on each account. */
  readonly flying = store<ReadonlyMap<string, Side>>(new Map());
  /** The side whose order has just been answered: a press there still belongs to it, while one on the other side turns around. */
  readonly answered = store<ReadonlyMap<string, { side: Side }>>(new Map());
  /** The one-click order of each account whose answer is long in coming: its buttons are held until then. */
  readonly late = store<ReadonlyMap<string, QuickClick>>(new Map());
  /** The question about Beast is open. */
  readonly asking = store(false);
  readonly #outside: QuickOutside;
  /** The latest click was held, and sent nothing. */
  #wasHeld = false;
  /** The accounts whose one-click order must not leave any more, and why. */
  readonly #halted = new Map<string, string>();
  /** The accounts where somebody went on clicking while their one-click order was out, and on which side. */
  readonly #clickedOn = new Map<string, Side>();
  /** What the latest click on each account was held for, until one is let through. */
  readonly #asked = new Map<string, Question>();

  constructor(outside: QuickOutside) {
    this.#outside = outside;
  }

  /** Keeps back the account's one-click order, as long as that is still being checked. */
  halt(account: string, why: string): void {
    if (this.flying.get().has(account)) this.#halted.set(account, why);
  }

  async sendQuickOrder(click: QuickClick, press: QuickPress): Promise<void> {
    const { account, side } = click;
    const { mode, seen, repeated, age, unready, accountName, openSlip, waysOn } = press;
    if (this.asking.get()) return;
    // After a held click, the next one of the same row may be the one that was asked for.
    const isDouble = mode !== "beast" && repeated && !this.#wasHeld;
    this.#wasHeld = false;
    const flying = this.flying.get().get(account);
    if (mode !== "beast" && flying) {
      if (side !== flying || !this.#clickedOn.has(account)) this.#clickedOn.set(account, side);
      if (isDouble) return;
      const text = t("Order sebelumnya masih dikirim. Klik {name} ini tidak mengirim apa pun.", {
        name: sideName(side),
      });
      return this.#outside.untaken(text);
    }
    if (mode !== "beast" && this.answered.get().get(account)?.side === side) {
      this.#outside.untaken(clickedOnText(side));
      return void this.#rest(account, side);
    }
    if (isDouble) return;
    this.#outside.hush(click);
    if (unready !== undefined) {
      this.#wasHeld = true;
      // The next click may follow before this is read: in a list of many orders, a missing one is seen only as an entry.
      if (mode === "beast" && seen) this.#outside.missed(click, unready);
      const text = t("Klik {name} ini tidak mengirim apa pun.", { name: sideName(side) });
      this.#outside.say(account, `${unready} ${text}`, true);
      return this.#outside.held(click);
    }
    if (mode === "slip") return openSlip(slipOf(click));
    // The choice of a mode is the account's, so the account comes first.
    if (asksForAccount()) return;
    this.#wasHeld = this.#isHung(click, age) || this.#isHeld(click, accountName);
    if (this.#wasHeld) return this.#outside.held(click);
    if (mode === "beast" && !seen) return this.asking.set(true);
    if (mode === "beast") return this.#outside.enqueue(click, () => openSlip(this.#slipInstead(click)));
    this.flying.update((out) => new Map(out).set(account, side));
    this.answered.update(without(account));
    this.#halted.delete(account);
    this.#clickedOn.delete(account);
    const timer = setTimeout(() => this.late.update((out) => new Map(out).set(account, click)), LATE_MS);
    this.#outside.underWay(click, true);
    try {
      await this.#sendAtOnce(click, { openSlip, waysOn });
    } finally {
      this.#outside.underWay(click, false);
      clearTimeout(timer);
      this.late.update(without(account));
      this.flying.update(without(account));
      await this.#rest(account, side);
    }
  }

  /**
   * Holds the presses of an unsteady hand where the broker was quick, and of an impatient one where it was slow, until that
   * hand has paused.
   */
  async #rest(account: string, side: Side): Promise<void> {
    const order = { side };
    this.answered.update((out) => new Map(out).set(account, order));
    await new Promise((over) => setTimeout(over, DOUBLE_MS));
    if (this.answered.get().get(account) === order) this.answered.update(without(account));
  }

  #isHung({ side }: QuickClick, age: number): boolean {
    if (age <= HUNG_MS) return false;
    const text = t("Jendela sempat macet. Klik {name} sekali lagi untuk mengirim.", {
      name: sideName(side),
    });
    this.#outside.askAgain(text);
    return true;
  }

  /**
   * Whether the buttons have just come under the hand, or to belong to another account, chart or symbol, or to send real
   * orders or the lot of an AI.
   */
  #isHeld(click: QuickClick, accountName: string): boolean {
    const { account, symbol, side, lot } = click;
    if (isStrayKey()) {
      this.#outside.askAgain(strayKeyText());
      return true;
    }
    const unmet = actorNow() ? [] : NEWS.filter(({ isUnmet }) => isUnmet(click));
    const asked = this.#questionOf(click);
    const hold = (news: typeof unmet) => {
      for (const one of news) if (!asked?.news.includes(one)) holdPresses(one.place);
      this.#asked.set(account, { click, at: Date.now(), news });
    };
    hold(unmet.filter(({ place }) => place !== "lot"));
    // Where the first click seems to have done nothing, the next ones follow before anybody has read why.
    const askAgain = (text: string) =>
      this.#outside.askAgain(`${text} ${t("Tunggu sebentar dulu: klik yang beruntun tidak dihitung.")}`);
    // Ask about all at once: asked only at the next click, the second would hold that one too.
    const places = ["mode", "symbol", "account", "chart", "screen"] as const;
    const [place] = places.filter((one) => isPressHeld(one, true));
    const name = sideName(side);
    if (!place) {
      hold(unmet);
      if (!isPressHeld("lot", true)) {
        for (const { meet } of unmet) meet(click);
        this.#asked.delete(account);
        return false;
      }
      const what = { name, lot: lotText(lot) };
      askAgain(t("Lot {lot} diatur oleh AI. Klik {name} sekali lagi untuk mengirim.", what));
      return true;
    }
    const texts = {
      mode: () =>
        t(
          "LIVE aktif: order benar-benar dikirim ke broker. Klik {name} sekali lagi untuk mengirim {what} ke akun {account}.",
          {
            name,
            what: `${lotText(lot)} lot ${symbol}`,
            account: accountName,
          },
        ),
      symbol: () => t("Chart aktif sekarang {symbol}. Klik {name} sekali lagi untuk mengirim.", { symbol, name }),
      account: () =>
        isVisited(account)
          ? t("Akun aktif sekarang {account}. Klik {name} sekali lagi untuk mengirim ke akun ini.", {
              account: accountName,
              name,
            })
          : t("Akun aktif baru berganti. Klik {name} sekali lagi untuk mengirim ke akun ini.", { name }),
      chart: () =>
        t("Chart aktif baru berganti ke {symbol}. Klik {name} sekali lagi untuk mengirim.", { symbol, name }),
      screen: () => t("Layar baru saja berubah. Klik {name} sekali lagi untuk mengirim.", { name }),
    };
    askAgain(texts[place]());
    return true;
  }

  /** The question that this click answers: the very same click was held, and the reason still stands. */
  #questionOf({ account, symbol, side, lot }: QuickClick): Question | undefined {
    const asked = this.#asked.get(account);
    const isSame = asked?.click.symbol === symbol && asked.click.side === side && asked.click.lot === lot;
    return isSame && Date.now() - asked.at < QUICK_MS ? asked : undefined;
  }

  /** For a click that was to send at once: whoever goes on clicking may take it for sent. */
  #slipInstead(click: QuickClick): SlipRequest {
    const text = t("{name} {lot} lot tidak dikirim.", whatOf(click));
    return { ...slipOf(click), onBeside: () => this.#outside.say(click.account, text, true) };
  }

  async #sendAtOnce(click: QuickClick, { openSlip, waysOn }: Pick<QuickPress, "openSlip" | "waysOn">): Promise<void> {
    const { call, sent, unsure } = this.#outside;
    const say = (text: string, bad: boolean, way?: WayOn, isTakenUp?: (by: QuickClick) => boolean) => {
      const clickedOn = this.#clickedOn.get(click.account);
      // Whoever means to turn around, or to send a second one, must not take this order for that one.
      const all = clickedOn ? `${text} ${clickedOnText(clickedOn)}` : text;
      const tellsDropped = clickedOn !== undefined;
      this.#outside.say(click.account, all, bad, way, tellsDropped ? undefined : isTakenUp, tellsDropped);
    };
    // The next order on the symbol tells anew what stands against it, but no lots that are missing.
    const isOfSymbol = ({ symbol }: QuickClick) => symbol === click.symbol;
    const what = whatOf(click);
    const asked = marketOrder(click);
    const pressed = executionMode();
    const leavesBy = Date.now() + PRESS_MS;
    const refused = (text: string, failed: Failed) => {
      this.#outside.refused(click, failed.reason, failed.why);
      say(`${text} ${failed.reason}`, true, waysOn(failed.why, click.account, asked).at(0));
    };
    const preview = await ask(call("preview_order", { ...asked, clicked_price: click.click }));
    if (!preview.ok) return refused(t("{name} {lot} lot tidak dikirim.", what), preview);
    const halted = this.#halted.get(click.account);
    if (halted) return say(`${t("{name} {lot} lot tidak dikirim.", what)} ${halted}.`, false);
    if (isFor(preview.data.why, ...ASKS_FIRST)) return openSlip(this.#slipInstead(click));

    this.#outside.underWay(click, false);
    const answer = await confirm<TradeReply>(this.#outside, preview.data, pressed, leavesBy);
    if (!answer.ok && answer.unsure) return unsure({ ...click, token: answer.token });
    if (!answer.ok) return refused(t("{name} {lot} lot gagal dikirim.", what), answer);
    const { executed, result, audit_error, why } = answer.data;
    if (!executed) {
      const unexpected = unexpectedText(fillOf(result, click));
      const text = t("Mode simulasi: {name} {lot} lot divalidasi broker, tidak dikirim.", what);
      return say([text, unexpected].filter(Boolean).join(" "), unexpected !== "", undefined, isOfSymbol);
    }

    sent();
    // The preview has told of what is open on the other side, but nobody has seen it.
    const told = [...(result.why ?? []), ...(preview.data.why ?? [])];
    const { order, ...fill } = fillOf({ ...result, why: told }, click);
    const unexpected = unexpectedText(fill);
    const gone = order
      ? t("{name} {lot} lot terkirim, order #{order}.", { ...what, order })
      : t("{name} {lot} lot terkirim.", what);
    say(
      [gone, fillText(fill, click), unexpected, unkeptText(fill), problemLine({ error: audit_error, why })]
        .filter(Boolean)
        .join(" "),
      unexpected !== "",
      undefined,
      fill.part === undefined ? isOfSymbol : undefined,
    );
  }
}
