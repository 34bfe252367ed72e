import type { AccountKind, AccountSnapshot } from "../../shared/status.ts";
export interface KnownAccount {
  key: string;
  login: string;
  server: string;
  alias: string | null;
  color: number;
  /** Null until the terminal has told it. */
  kind: AccountKind | null;
  demo: boolean;
  first_seen: string;
  last_seen: string;
  last: AccountSnapshot | null;
}
export declare function accountLabel({
  alias,
  login,
  server,
}: Pick<KnownAccount, "alias" | "login" | "server">): string;
/** Every account whose terminal ever connected. */
export declare class AccountBook {
  #private;
  constructor(file: string);
  list(): KnownAccount[];
  get(key: string): KnownAccount | undefined;
  /** Notes a visit; adds the account at its first one. */
  seen(key: string, login: string, server: string, now?: Date): KnownAccount;
  /** Keeps the account's figures for the time while its terminal is away. */
  snapshot(key: string, figures: Omit<AccountSnapshot, "at">, now?: Date): void;
  /** The window tells the refusals apart by their wording. */
  setAlias(key: string, alias: string | null | undefined): KnownAccount;
  setColor(key: string, color: number): KnownAccount;
  /** Takes the account out of the book; what the other stores hold of it stays. */
  forget(key: string): boolean;
}
