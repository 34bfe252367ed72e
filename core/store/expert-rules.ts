import type { AlertKind, EaAlert, TradeRequest } from "../bridge/records.ts";
import { type Db, sql } from "./db.ts";

/** The expert has lost the rule, and whether its user knows. Another version of it may still have the rule stored. */
type Gone = "untold" | "told";

/** At the last look nothing was open or waited that counts on the rule. */
type Idle = true;

/** What the expert was given to watch by itself. */
export type ExpertRule =
  /** A position's stop; the id is its ticket. */
  | {
      action: "auto";
      id: number;
      be_trigger?: number;
      be_offset?: number;
      trail?: number;
      /**
       * Where the stop couldn't be moved on, and where it belonged. Its user has been told. `isOwed`: the price was there before
       * the expert had the rule, so the program moves the stop.
       */
      stuck?: { sl: number; to: number; isOwed?: true };
      /** It is being taken back, or that had no answer. */
      removing?: true;
      /** It is being set, or that had no answer, and nobody has seen yet whether the expert has it. "anew": it had one before. */
      setting?: true | "anew";
      gone?: Gone;
      idle?: Idle;
      /** When its account lost the expert that had it, which is on another account or was: it may have dropped it there. */
      strayed?: string;
      /** It dropped it since the position has another ticket, of which its user has been told. */
      renumbered?: true;
    }
  /** The profit of a whole grid; the id is the grid's. */
  | {
      action: "basket";
      id: number;
      target?: number;
      /** The entries that the expert was given, with commas; absent where another copy of the program may have done so. */
      tickets?: string;
      /** The expert never got it; or it may not have, or has it for a part of the grid. */
      unset?: true | "unsure";
      gone?: Gone;
      idle?: Idle;
      /** The profit was there already when it was to get it again: it does once that is below the target. */
      passed?: true;
      strayed?: string;
    }
  | AlertRule;

/** A symbol's price, or a figure of the account. */
export interface AlertRule {
  action: "alert";
  id: number;
  kind: AlertKind;
  threshold: number;
  symbol?: string;
  /** The AI that set it. */
  by?: string;
  /** It wasn't set here, but found in the expert, as when another copy of the program has set it. */
  found?: true;
  /** It was taken out of the expert, whose terminal was on another account, and is set again with its own. */
  out?: true;
  strayed?: string;
}

/** An expert as it was last heard. Its terminal may log in to another account, and takes it along. */
export interface KnownExpert {
  account: string;
  /** What it keeps, with the account for which each was set. */
  alerts: (Pick<EaAlert, "id" | "kind" | "threshold" | "symbol"> & { account: string })[];
  /** What it kept for each account as it left it to another expert, through which its user may have changed that since. */
  left?: Partial<Record<string, readonly ExpertRule[]>>;
}

export type GuardingRule = Exclude<ExpertRule, AlertRule>;

export type AutoRequest = Extract<TradeRequest, { action: "auto" }>;

const isGone = (rule: ExpertRule): rule is GuardingRule => rule.action !== "alert" && rule.gone !== undefined;

/** What the experts were given to watch by themselves, and what each of them was last heard to keep. */
export class ExpertRules {
  readonly #db: Db;

  constructor(db: Db) {
    this.#db = db;
    // What the expert watches, as it was last told to.
    db.exec(`CREATE TABLE IF NOT EXISTS expert_rules (
      account TEXT NOT NULL,
      action TEXT NOT NULL,
      id INTEGER NOT NULL,
      rule TEXT NOT NULL,
      PRIMARY KEY (account, action, id)
    )`);
    db.exec("CREATE TABLE IF NOT EXISTS experts (expert TEXT PRIMARY KEY, known TEXT NOT NULL)");
  }

  /** Notes what the expert was asked to watch, or to watch no more. */
  note(account: string, rule: TradeRequest, unset?: true | "unsure"): void {
    if (rule.action !== "auto" && rule.action !== "basket") return;
    const id = rule.action === "auto" ? rule.ticket : rule.id;
    if (rule.action === "auto" && !rule.be_trigger && !rule.trail) this.drop(account, { ...rule, id });
    else {
      const before = this.of(account).find((one) => one.action === rule.action && one.id === id);
      const { unset: lacked, strayed } = before?.action === "basket" ? before : { unset: true };
      this.keep(account, { ...rule, id, ...(unset && { unset: lacked === true ? unset : "unsure", strayed }) });
    }
  }

  keep(account: string, rule: ExpertRule): void {
    sql(this.#db, "INSERT OR REPLACE INTO expert_rules (account, action, id, rule) VALUES (?, ?, ?, ?)").run(
      account,
      rule.action,
      rule.id,
      JSON.stringify(rule),
    );
  }

  drop(account: string, { action, id }: Pick<ExpertRule, "action" | "id">): void {
    sql(this.#db, "DELETE FROM expert_rules WHERE account = ? AND action = ? AND id = ?").run(account, action, id);
  }

  noteRemoval(account: string, ticket: number, removing?: true): void {
    const rule = this.of(account).find(({ action, id }) => action === "auto" && id === ticket);
    if (rule?.action === "auto") this.keep(account, { ...rule, removing });
  }

  /** Without `setting`, it was refused. */
  noteSetting(account: string, { ticket: id, ...rule }: AutoRequest, setting?: true): void {
    const known = this.#all(account).find((one) => one.action === "auto" && one.id === id);
    if (known?.action !== "auto") {
      if (setting) this.keep(account, { ...rule, id, setting });
    } else if (known.setting !== true) this.keep(account, { ...known, setting: setting && "anew" });
    else if (!setting) this.drop(account, known);
  }

  /** What the account's expert was given to watch, as far as nobody has taken it back, and it hasn't lost it. */
  of(account: string): ExpertRule[] {
    return this.#all(account).filter((rule) => !isGone(rule));
  }

  /** What may still move a stop or close a grid, as far as the account's terminal has told. */
  inForce(account: string): GuardingRule[] {
    return this.of(account).filter((rule) => rule.action !== "alert" && !rule.idle) as GuardingRule[];
  }

  /** What it has lost while it was needed. */
  gone(account: string): GuardingRule[] {
    return this.#all(account).filter(isGone);
  }

  /** The alerts of this number, on whichever account: each expert numbers its own. */
  alerts(id: number): { account: string; rule: AlertRule }[] {
    return sql<{ account: string; rule: string }>(
      this.#db,
      "SELECT account, rule FROM expert_rules WHERE action = 'alert' AND id = ?",
    )
      .all(id)
      .map(({ account, rule }) => ({ account, rule: JSON.parse(rule) }));
  }

  #all(account: string): ExpertRule[] {
    return sql<{ rule: string }>(this.#db, "SELECT rule FROM expert_rules WHERE account = ?")
      .all(account)
      .map(({ rule }) => JSON.parse(rule));
  }

  knownExpert(expert: string): KnownExpert | undefined {
    const row = sql<{ known: string }>(this.#db, "SELECT known FROM experts WHERE expert = ?").get(expert);
    return row && JSON.parse(row.known);
  }

  keepExpert(expert: string, known: KnownExpert): void {
    sql(this.#db, "INSERT OR REPLACE INTO experts (expert, known) VALUES (?, ?)").run(expert, JSON.stringify(known));
  }

  /** Notes what each expert that had the account until now keeps for it, before `next` is given or loses any of it. */
  noteLeft(account: string, next: string): void {
    for (const { expert, known } of this.#othersOn(account, next)) {
      if (known.left?.[account]) continue;
      this.keepExpert(expert, { ...known, left: { ...known.left, [account]: this.of(account) } });
    }
  }

  /** Whether an expert that left the account to this one was given the rule: it goes on with that while its terminal runs. */
  isWithAnother(account: string, { action, id }: Pick<ExpertRule, "action" | "id">, expert = ""): boolean {
    return this.#othersOn(account, expert).some(({ known }) =>
      known.left?.[account]?.some((rule) => rule.action === action && rule.id === id),
    );
  }

  /** The other experts that were last heard on the account. */
  #othersOn(account: string, expert: string): { expert: string; known: KnownExpert }[] {
    return sql<{ expert: string; known: string }>(this.#db, "SELECT expert, known FROM experts WHERE expert != ?")
      .all(expert)
      .map((row): { expert: string; known: KnownExpert } => ({ ...row, known: JSON.parse(row.known) }))
      .filter(({ known }) => known.account === account);
  }

  /** What the expert kept for the account as it left it to another one; nothing once that has been compared with what holds now. */
  leftBy(account: string, expert = ""): readonly ExpertRule[] | undefined {
    return this.knownExpert(expert)?.left?.[account];
  }

  /** It was told of this one since. */
  noteLeftStop(account: string, expert: string, { ticket, be_trigger, be_offset, trail }: AutoRequest): void {
    const known = this.knownExpert(expert);
    const left = known?.left?.[account];
    if (!left) return;
    const now = left.map((rule) =>
      rule.action === "auto" && rule.id === ticket ? { ...rule, be_trigger, be_offset, trail } : rule,
    );
    this.keepExpert(expert, { ...known, left: { ...known.left, [account]: now } });
  }

  forgetLeft(account: string, expert: string): void {
    const known = this.knownExpert(expert);
    if (known) this.keepExpert(expert, { ...known, left: { ...known.left, [account]: undefined } });
  }
}
