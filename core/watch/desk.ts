import { isDeepStrictEqual } from "node:util";
import { errorText } from "../../shared/error-text.ts";
import { because, refuse, remarks } from "../../shared/refusals/refusals.ts";
import type { TeamCase } from "../../shared/team.ts";
import { orderName, type Watch, type WatchAction, type WatchFinding } from "../../shared/watch.ts";
import type { TradingAccount } from "../accounts/trading-account.ts";
import { LOST_MS, lineBack, persistence } from "../broker/line.ts";
import { inNameOf, onAccount, PROGRAM } from "../call/call.ts";
import { Turns } from "../desks/turns.ts";
import { iso } from "../iso.ts";
import type { ConfirmResult } from "../risk/confirm.ts";
import { ct } from "../text/ct.ts";
import { act, ownTicket, refuseAction, unsureAction } from "./act.ts";
import { careFor, followAll, Looks, lookForEnded } from "./care.ts";
import { hand, type TeamHandOver } from "./hand-over.ts";
import {
  type Books,
  endFinding,
  isEnteredTwice,
  isOverdue,
  type Job,
  limitReached,
  madeMeanwhile,
  type WatchEvent,
  type Yes,
} from "./job.ts";
import type { SizedOrder } from "./order.ts";
import { priceLeft } from "./prices.ts";
import { dayIsFull, prepare, resume, sendClaimed, sender, sendShown } from "./send.ts";
import type { StoredReport, WatchStore } from "./store/store.ts";

/** Between two ticks. */
export const WATCH_DESK_MS = 15_000;
/** How far the cards may be behind what the broker shows. */
export const WATCH_CARDS_MS = 2000;

export interface WatchDeskOptions {
  watches: WatchStore;
  accounts: ReadonlyMap<string, TradingAccount>;
  handOver?: TeamHandOver;
  onEvent?: (event: WatchEvent) => void;
  onChanged?: () => void;
  log: (...words: string[]) => void;
  now?: () => number;
  lostMs?: number;
}

/** The order of a waiting finding, as its user was shown it. */
interface Shown {
  id: number;
  account: TradingAccount;
  sized: SizedOrder;
}

const notConnected = () => ct("Akun pantauan ini tidak terhubung ke MT5.");

/** A round's AI only reports. Whatever then touches the broker is done here, by the program's rules and through the gate. */
export class WatchDesk {
  readonly #options: WatchDeskOptions;
  readonly #books: Books;
  /** One job at a time for each account, so that each is judged by what the one before has left. */
  readonly #lanes = new Turns<string>();
  /** The findings and actions that this process is working on; any other that is under way was left behind. */
  readonly #inFlight = new Set<number>();
  readonly #acting = new Set<number>();
  /** The reported findings that haven't been taken up yet. */
  readonly #reported = new Set<number>();
  /** The findings that the team works on, by their cases. None that has sent nothing outlives the program. */
  readonly #handed = new Map<number, WatchFinding>();
  /** The orders that the user was shown, by the tokens that send them. */
  readonly #shown = new Map<string, Shown>();
  /** The accounts that a tick is looking at. */
  readonly #ticking = new Set<string>();
  /** Those whose cards are being brought up to date. */
  readonly #following = new Set<string>();
  readonly #looks = new Looks();

  constructor(options: WatchDeskOptions) {
    const { watches, onEvent, onChanged, now = Date.now, lostMs = LOST_MS } = options;
    const log = (...words: string[]) => options.log("watch desk:", ...words);
    /** A listener that fails must not change what becomes of an order. */
    const safely = (call: () => void) => {
      try {
        call();
      } catch (error) {
        log(errorText(error));
      }
    };
    const changed = () => safely(() => onChanged?.());
    const tell: Books["tell"] = (kind, { watch_id, finding = null }, text) => {
      safely(() => onEvent?.({ kind, watch: watches.get(watch_id), finding: watches.findings.get(finding), text }));
      changed();
    };
    this.#options = options;
    this.#books = { watches, now, lostMs, log, tell, changed };
  }

  /** Carries out a report: its actions first, since they may make room for new orders. Never rejects. */
  onReport(report: StoredReport): Promise<void> {
    return inNameOf(PROGRAM, () => this.#carryOut(report));
  }

  async #carryOut({ watch, actions, findings }: StoredReport): Promise<void> {
    for (const { id } of actions) this.#acting.add(id);
    for (const { id } of findings) this.#reported.add(id);
    const account = this.#options.accounts.get(watch.account ?? "");
    const forBroker = actions.length > 0 || findings.some(({ status }) => status === "new");
    // Wait for a terminal that is gone for some seconds: the round took minutes, and its results would be lost.
    if (account && forBroker && !account.broker.ready) await lineBack(account.broker, this.#books.lostMs);
    for (const action of actions) {
      await this.#logged(() => this.#act(action));
      this.#acting.delete(action.id);
    }
    for (const { id } of findings) {
      await this.#logged(() => this.#takeUp(watch, id));
      this.#reported.delete(id);
    }
  }

  /** Shows the user the order that a waiting finding makes now. Its token sends exactly that one. */
  async preview(id: number) {
    const finding = this.#waiting(id);
    const account = this.#connected(finding.account);
    if (!account) throw refuse("watch_offline");
    const sized = await onAccount(account, () => prepare({ ...this.#books, ...account }, finding, true));
    if ("text" in sized) throw refuse("finding_refused", { why: sized.text });
    const preview = await onAccount(account, () => account.guard.previewOpen(sized.order));
    const orders = await onAccount(account, () => madeMeanwhile({ ...this.#books, ...account }, finding));
    const made = because("adds_to_held", { symbol: finding.symbol, orders });
    for (const [token, { account }] of this.#shown) if (!account.guard.has(token)) this.#shown.delete(token);
    this.#shown.set(preview.confirm_token, { id, account, sized });
    // After its finding's time the order is refused, however long its token would stand.
    const left = Math.floor((Date.parse(finding.valid_until) - this.#books.now()) / 1000);
    const expires_in_s = Math.max(0, Math.min(preview.expires_in_s, left));
    // The watch would let it go by itself. Its user may still want it, but not for what the finding's card promises.
    const gone = priceLeft(finding, preview.entry_price);
    const why = [
      ...(gone ? [gone] : []),
      ...(sized.cutNote ? [because("finding_lot_cut", { why: sized.cutNote })] : []),
      ...(orders.length > 0 ? [made] : []),
      // An order that waits at the same price is told of by every preview.
      ...(preview.why ?? []).filter((one) => !isDeepStrictEqual(one, made)),
    ];
    return { ...preview, ...remarks("warnings", why), expires_in_s };
  }

  /**
   * Sends the order of a finding that the user was shown. Answers nothing for a token that isn't of one. `clicked`: what the
   * market stood at as they said yes.
   */
  confirm(token: string, clicked?: number): Promise<ConfirmResult> | undefined {
    const shown = this.#shown.get(token);
    return shown && this.#sendShown({ confirm_token: token, clicked }, shown);
  }

  async #sendShown(yes: Yes, { id, account, sized }: Shown): Promise<ConfirmResult> {
    const finding = this.#waiting(id);
    const { watches, changed } = this.#books;
    const job = { ...this.#books, ...account };
    // The watch may have entered by itself while its user read the slip.
    const full = dayIsFull(job, finding);
    if (full) throw refuse("finding_refused", { why: full.text });
    watches.findings.claimFinding(id, "waiting", "sending");
    changed();
    return this.#flying(id, () => onAccount(account, () => sendShown(job, finding, sized, yes)));
  }

  /** The user passes on a finding. */
  skip(id: number): void {
    const { watches, now } = this.#books;
    const finding = this.#waiting(id);
    watches.findings.decline(id, iso(now()));
    endFinding(this.#books, finding, "waiting", { status: "skipped", text: ct("Anda melewatkannya.") });
  }

  /**
   * This order was cancelled here: its card doesn't wait until the broker's list has missed it twice. Never rejects, since the
   * cancel is done.
   */
  cancelled(account: string, ticket: number): Promise<void> {
    const { watches, now, changed } = this.#books;
    return this.#logged(async () => {
      const own = watches.tickets.openTickets(account).find((one) => one.ticket === ticket);
      // What has filled of it is still open.
      if (!own || own.levels?.filled) return;
      watches.tickets.closeTicket(own, now());
      watches.findings.decline(own.finding_id, iso(now()));
      if (own.finding_id) watches.findings.noteFinding(own.finding_id, ct("Order {ticket} dibatalkan.", { ticket }));
      changed();
    });
  }

  /** Its user has cancelled this case of the team, or ended by hand what it had at the broker. */
  caseDeclined(id: number): void {
    this.#books.watches.findings.declineCase(id, this.#books.now());
  }

  #waiting(id: number): WatchFinding {
    const finding = this.#books.watches.findings.get(id);
    if (!finding) throw refuse("finding_gone");
    const status = isOverdue(this.#books, finding) ? "expired" : finding.status;
    if (status !== "waiting") throw refuse("finding_decided", { status });
    return finding;
  }

  /**
   * Why the team's order for this case isn't wanted any more, if a watch has opened it: it is held to what its user has
   * decided since, as the watch's own orders are.
   */
  calledOff({ id, status, mode }: TeamCase): string | undefined {
    const finding = this.#handed.get(id);
    if (!finding) return undefined;
    const waitsForUser = status === "approved" && mode === "advisor";
    const watch = sender(this.#books, finding, waitsForUser, "team");
    return "text" in watch ? watch.text : undefined;
  }

  /** The regular look. An account whose last look still lasts is passed over, and holds up no other. */
  async tick(): Promise<void> {
    const books = this.#books;
    const { findings, actions } = books.watches;
    for (const { id, watch_id, status } of findings.overdue(books.now())) {
      if (this.#inFlight.has(id) || !findings.claimFinding(id, status, "expired")) continue;
      books.tell("expired", { watch_id, finding: id }, ct("Masa berlaku peluang ini habis sebelum ada keputusan."));
    }
    for (const action of actions.undone()) if (!this.#acting.has(action.id)) unsureAction(books, action);

    const stuck = findings.underWay().filter(({ id }) => !this.#inFlight.has(id) && !this.#reported.has(id));
    const looks = [...this.#options.accounts.keys()].map(async (key) => {
      const account = this.#connected(key);
      if (!account || this.#ticking.has(key)) return;
      this.#ticking.add(key);
      for (const finding of stuck.filter(({ account }) => account === key)) {
        await this.#logged(() => this.#lane(account, (job) => resume(job, finding)), key);
      }
      await this.#logged(() => this.#lane(account, (job) => careFor(job, this.#looks)), key);
      this.#ticking.delete(key);
    });
    await Promise.all(looks);
  }

  /** Brings the cards up to date. What fails here fails at the next tick too, which logs it. */
  async follow(): Promise<void> {
    const looks = [...this.#options.accounts.keys()].map(async (key) => {
      const account = this.#connected(key);
      if (!account || this.#ticking.has(key) || this.#following.has(key)) return;
      this.#following.add(key);
      await this.#lane(account, (job) => followAll(job, this.#looks)).catch(() => {});
      this.#following.delete(key);
    });
    await Promise.all(looks);
  }

  async #takeUp({ config }: Watch, id: number): Promise<void> {
    await this.#askFirst(id);
    const { findings } = this.#books.watches;
    const finding = findings.get(id);
    if (!finding || !["new", "waiting"].includes(finding.status) || this.#inFlight.has(id)) return;
    // One that waits from the time when its user was asked first would open a second position.
    this.#replaceOlder(finding);
    if (finding.status === "new") await (config.entry === "team" ? this.#handOver(finding) : this.#send(finding));
    const asked = findings.get(id);
    if (asked?.status !== "waiting") return;
    // A yes would only be refused.
    const account = this.#options.accounts.get(asked.account ?? "");
    const full = account && dayIsFull({ ...this.#books, ...account }, asked);
    if (full) return endFinding(this.#books, asked, "waiting", full);
    const why = [asked.asks_first, asked.reason].filter(Boolean).join(" ");
    const text = `${orderName(asked)} ${asked.symbol}: ${why}`;
    this.#books.tell("waiting", { watch_id: asked.watch_id, finding: id }, text);
  }

  async #handOver(finding: WatchFinding): Promise<void> {
    const account = this.#connected(finding.account);
    const opened = await this.#flying(finding.id, () => hand(this.#books, finding, account, this.#options.handOver));
    if (opened !== undefined) this.#handed.set(opened, finding);
  }

  /**
   * What its user has lately said no to, or has opened by hand meanwhile, isn't sent by itself, nor is the same entry once
   * more: they are asked.
   */
  async #askFirst(id: number): Promise<void> {
    const { watches, lostMs } = this.#books;
    const finding = watches.findings.get(id);
    const account = this.#connected(finding?.account ?? null);
    if (finding?.status !== "new" || !account) return;
    const watch = sender(this.#books, finding, false);
    if ("text" in watch || limitReached(this.#books, watch, account.guard.mode)) return;
    const persist = persistence(account.broker, lostMs);
    let isMade = false;
    const look = (job: Job) =>
      persist(async () => {
        await lookForEnded(job, finding, this.#looks);
        isMade = (await madeMeanwhile(job, finding)).length > 0;
      });
    await this.#logged(() => this.#lane(account, look), account.key);
    const why = this.#whyAsked(finding, isMade);
    if (why) watches.findings.askFirst(id, "new", why);
  }

  #whyAsked(finding: WatchFinding, isMade: boolean): string | undefined {
    if (isMade) {
      return ct(
        "Pantauan ini bertanya dulu, karena yang serupa (simbol dan arah sama) dibuka atau dipasang di luar pantauan ini selagi AI-nya memeriksa.",
      );
    }
    if (this.#books.watches.findings.declinedLike(finding, this.#books.now()).length > 0) {
      return ct("Pantauan ini bertanya dulu, karena dalam 24 jam terakhir Anda menolak peluang serupa darinya.");
    }
    if (!isEnteredTwice(this.#books, finding)) return undefined;
    return ct(
      "Pantauan ini bertanya dulu, karena AI-nya melaporkan entry yang sama dua kali. Tiap entry dikirim dengan ukuran penuh dan satu target, jadi yang ini menambah risikonya.",
    );
  }

  /** Each yes opens a position, so an opportunity that is found again is asked about once. */
  #replaceOlder({ account, watch_id, round_id, symbol, side }: WatchFinding): void {
    for (const old of this.#books.watches.findings.waiting(account)) {
      if (old.watch_id !== watch_id || old.round_id >= round_id || old.symbol !== symbol || old.side !== side) continue;
      const text = ct("Diganti peluang lebih baru dari pantauan yang sama.");
      endFinding(this.#books, old, "waiting", { status: "skipped", text });
    }
  }

  async #send(finding: WatchFinding): Promise<void> {
    const books = this.#books;
    const { id, status } = finding;
    if (!books.watches.findings.claimFinding(id, status, "sending")) return;
    const watch = sender(books, finding, false);
    if ("text" in watch) return endFinding(books, finding, "sending", watch);
    const account = this.#connected(finding.account);
    if (!account) return endFinding(books, finding, "sending", { status: "refused", text: notConnected() });
    books.changed();
    await this.#flying(id, () => this.#lane(account, (job) => sendClaimed(job, finding)));
  }

  async #act(action: WatchAction): Promise<void> {
    const own = ownTicket(this.#books, action);
    if (typeof own === "string") return refuseAction(this.#books, action, own);
    const account = this.#connected(own.account);
    if (!account) return refuseAction(this.#books, action, notConnected());
    await this.#lane(account, (job) => act(job, action, this.#looks));
  }

  async #flying<T>(id: number, work: () => Promise<T>): Promise<T> {
    this.#inFlight.add(id);
    return work().finally(() => this.#inFlight.delete(id));
  }

  #connected(key: string | null): TradingAccount | undefined {
    const account = key === null ? undefined : this.#options.accounts.get(key);
    return account?.broker.ready ? account : undefined;
  }

  #lane(account: TradingAccount, work: (job: Job) => Promise<void>): Promise<void> {
    return onAccount(account, () => this.#lanes.take(account.key, () => work({ ...this.#books, ...account })));
  }

  #logged(work: () => Promise<void>, ...about: string[]): Promise<void> {
    return work().catch((error) => this.#books.log(...about, errorText(error)));
  }
}
