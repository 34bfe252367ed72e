import { isRecord } from "../../shared/is-record.ts";
import { balanceAfter, balanceDisagrees, isCarried } from "../analysis/deals.ts";
import { EARLIEST_TIME, isSound, UnreadableFigureError } from "../bridge/figures.ts";
import type { Deal } from "../bridge/records.ts";

const DAY = 86_400;
/** The days whose deals the expert's stamp covers, and that are read again when it has changed. */
export const HISTORY_DAYS = 30;
/** A day less than the stamp covers: no deal may fall between an old list and a new one. */
const JOINED_S = (HISTORY_DAYS - 1) * DAY;

/** Tells whether the deals have changed since they were read; `now` is the broker's clock, in seconds. */
export interface DealsStamp {
  stamp: string | number;
  now: number;
  /** The account's. */
  accountBalance: number;
}

interface KnownDeals {
  stamp: DealsStamp["stamp"];
  /** The account's, as they were read: a broker may correct a deal, which the stamp doesn't show. */
  balance: number;
  /** The list is complete from here on; 0 for the whole history. */
  from: number;
  at: number;
  list: Deal[];
}

/** A deal without a time stays: left out in silence, its loss would be missing from every sum. */
const since = (deals: Deal[], from: number) => deals.filter(({ time }) => !(time >= EARLIEST_TIME && time < from));

/**
 * The expert answers nothing else while it reads a long history. So what was read is kept, and while the stamp of the
 * deals stays the same it answers every later read.
 */
export class DealHistory {
  readonly #readStamp: () => Promise<DealsStamp | undefined>;
  readonly #readDeals: (days: number, balance: boolean) => Promise<Deal[]>;
  readonly #known = new Map<boolean, KnownDeals>();
  readonly #reading = new Map<string, Promise<Deal[]>>();
  /**
   * The whole history that the terminal has told doesn't add up to the account's balance. Its user may load the rest at
   * any time, and the stamp doesn't cover old deals: until it adds up, these are read anew each time.
   */
  #isShort = false;

  constructor(
    readStamp: () => Promise<DealsStamp | undefined>,
    readDeals: (days: number, balance: boolean) => Promise<Deal[]>,
  ) {
    this.#readStamp = readStamp;
    this.#readDeals = async (days, balance) => {
      const deals = await readDeals(days, balance);
      const broken = deals.findIndex((deal) => !isRecord(deal));
      if (broken !== -1) throw new UnreadableFigureError("deal", deals[broken]);
      return deals;
    };
  }

  /** Callers who ask for the same at the same time share one read; each gets records of its own. */
  async read(days: number, balance: boolean): Promise<Deal[]> {
    const key = `${days} ${balance}`;
    let reading = this.#reading.get(key);
    if (!reading) {
      reading = this.#read(days, balance).finally(() => this.#reading.delete(key));
      this.#reading.set(key, reading);
    }
    return (await reading).map((deal) => ({ ...deal }));
  }

  /** The deals of this position that were read before: what it has cost to open it stays as it was. */
  kept(position: number): Deal[] {
    const deals = [...this.#known.values()].flatMap(({ list }) => list.filter((deal) => deal.position_id === position));
    return [...new Map(deals.map((deal) => [deal.ticket, deal])).values()];
  }

  async #read(days: number, balance: boolean): Promise<Deal[]> {
    const current = await this.#readStamp();
    if (!current) return this.#readDeals(days, balance);
    const from = days === 0 ? 0 : current.now - days * DAY;
    if (this.#isShort && (days === 0 || days > HISTORY_DAYS)) this.#known.delete(balance);
    let known = this.#known.get(balance);
    const isSame = known?.stamp === current.stamp && Object.is(known.balance, current.accountBalance);
    const isUnchanged = isSame && current.now - known!.at < JOINED_S;
    if (known && isUnchanged) known.at = current.now;
    if (!known || known.from > from || !isUnchanged) {
      known = await this.#refresh(known, days, from, balance, current);
      if (balance && known.from === 0) {
        this.#isShort = balanceDisagrees(balanceAfter(known.list), current.accountBalance);
      }
      // Don't keep a list with an impossible figure: the next answer may be sound, and the stamp would not show it.
      const recent = since(known.list, current.now - HISTORY_DAYS * DAY);
      if (recent.every((deal) => isSound("deal", deal))) this.#known.set(balance, known);
    }
    return known.from === from ? known.list : since(known.list, from);
  }

  async #refresh(
    known: KnownDeals | undefined,
    days: number,
    from: number,
    balance: boolean,
    { stamp, now, accountBalance }: DealsStamp,
  ): Promise<KnownDeals> {
    const reachesBack = known && known.from <= from && known.from <= now - HISTORY_DAYS * DAY;
    if (reachesBack && now - known.at < JOINED_S) {
      const recent = await this.#readDeals(HISTORY_DAYS, balance);
      const tickets = new Set(recent.map((deal) => deal.ticket));
      // For the days that were read again, only the new answer holds.
      const older = known.list.filter((deal) => deal.time < now - JOINED_S);
      const list = [...older.filter((deal) => !tickets.has(deal.ticket)), ...recent];
      // If the broker has archived deals and carried over their balance, both would count: read everything anew.
      if (list.filter(isCarried).length === known.list.filter(isCarried).length) {
        return { stamp, balance: accountBalance, from: known.from, at: now, list };
      }
    }
    let span = days;
    if (known && known.from < from) span = known.from === 0 ? 0 : Math.ceil((now - known.from) / DAY);
    const list = await this.#readDeals(span, balance);
    return { stamp, balance: accountBalance, from: span === 0 ? 0 : now - span * DAY, at: now, list };
  }
}
