import { t } from "../../shared/i18n/t.ts";
import { MAX_WATCHLIST_NAME, MAX_WATCHLIST_SYMBOLS, MAX_WATCHLISTS } from "../../shared/watchlists.ts";
import { type Outcome, settled } from "../base/data/settled.ts";
import type { CallTool } from "../base/data/tools.ts";
import { store } from "../base/state/store.ts";
import { shownWatchlist, type Watchlist } from "../symbols/active-watchlist.ts";
import type { WatchSort } from "./order.ts";
import { filtersOf, MARKET_WATCH_KEY, setFilters, storedFilters } from "./prefs.ts";

export interface ListNameForm {
  mode: "new" | "rename" | "copy" | "from-mw";
  name: string;
}

export interface PanelState {
  /** As they were last read. */
  saved?: readonly Watchlist[];
  /** The list as it was last sent or answered; shown instead of the saved one until the lists are read again. */
  optimistic?: Watchlist;
  form?: ListNameForm;
  deleting?: boolean;
  adding?: boolean;
  sort?: WatchSort;
  message?: { text: string; failed: boolean };
}

/** The list of that name; none for Market Watch, and for a list that is gone. */
export const listNamed = ({ saved = [], optimistic }: PanelState, name: string | undefined): Watchlist | undefined =>
  optimistic?.name === name ? optimistic : saved.find((list) => list.name === name);

/** The choosing and changing of one account's watchlists. */
export class WatchlistSession {
  readonly state = store<PanelState>({});
  readonly #acct: string;
  readonly #call: CallTool;
  readonly #readAgain: () => void;
  #inFlight = 0;

  constructor(acct: string, call: CallTool, readAgain: () => void) {
    this.#acct = acct;
    this.#call = call;
    this.#readAgain = readAgain;
  }

  /** Named in every call, so that a change can't reach an account that became the active one meanwhile. */
  get #account(): string | undefined {
    return this.#acct || undefined;
  }

  get #shown(): Watchlist | undefined {
    return listNamed(this.state.get(), shownWatchlist(this.#acct).get());
  }

  /** The main process has told its lists. */
  heard(saved: readonly Watchlist[]): void {
    this.state.patch({ saved });
    if (this.#inFlight > 0) return;
    this.state.patch({ optimistic: undefined });
    // If a list was deleted, its filters go too: a later list of the same name must not begin with rows hidden.
    for (const name of Object.keys(storedFilters(this.#acct).get())) {
      if (name !== MARKET_WATCH_KEY && !listNamed({ saved }, name)) setFilters(this.#acct, name, []);
    }
  }

  select(name: string): void {
    shownWatchlist(this.#acct).set(name);
    this.state.update(({ saved, optimistic }) => ({ saved, optimistic }));
  }

  openForm(mode: ListNameForm["mode"]): void {
    const shown = this.#shown?.name ?? "";
    const name = mode === "rename" ? shown : mode === "copy" ? t("{name} (salinan)", { name: shown }) : "";
    const form = { mode, name: name.slice(0, MAX_WATCHLIST_NAME) };
    this.state.patch({ form, deleting: false, message: undefined });
  }

  /** `symbols` are what a new list begins with. */
  async submitForm(symbols: readonly string[]): Promise<void> {
    const { form, saved = [] } = this.state.get();
    const name = form?.name.trim();
    if (!form || !name) return;
    const renamed = form.mode === "rename" ? this.#shown?.name : undefined;
    if (saved.some((list) => list.name !== renamed && list.name.toLowerCase() === name.toLowerCase())) {
      return this.#refuse(t('Nama "{name}" sudah dipakai watchlist lain.', { name }));
    }
    if (form.mode !== "rename" && saved.length >= MAX_WATCHLISTS) {
      return this.#refuse(t("Paling banyak {n} watchlist per akun. Hapus satu dulu.", { n: MAX_WATCHLISTS }));
    }
    this.state.patch({ message: undefined });
    if (form.mode !== "rename") await this.#create(name, symbols, form.mode === "new");
    else if (renamed) await this.#rename(renamed, name);
  }

  async deleteShown(): Promise<void> {
    const name = this.#shown?.name;
    if (!name) return;
    this.state.patch({ deleting: false });
    if (!(await this.#runListChange(this.#call("delete_watchlist", { account: this.#account, name })))) return;
    setFilters(this.#acct, name, []);
    this.select(MARKET_WATCH_KEY);
    const message = { text: t('Watchlist "{name}" dihapus.', { name }), failed: false };
    this.state.patch({ optimistic: undefined, message });
  }

  async add(symbol: string): Promise<void> {
    const symbols = this.#shown?.symbols ?? [];
    if (symbols.length < MAX_WATCHLIST_SYMBOLS) await this.setSymbols([...symbols, symbol]);
    else this.#refuse(t("Satu watchlist memuat paling banyak {n} simbol.", { n: MAX_WATCHLIST_SYMBOLS }));
  }

  async remove(symbol: string): Promise<void> {
    const symbols = this.#shown?.symbols ?? [];
    if (symbols.length > 1) await this.setSymbols(symbols.filter((one) => one !== symbol));
  }

  /** Changes the symbols of the shown list, and shows them at once. */
  async setSymbols(symbols: string[]): Promise<void> {
    const shown = this.#shown;
    if (!shown) return;
    const { name } = shown;
    this.state.patch({ optimistic: { name, symbols }, message: undefined });
    const list = await this.#save(name, symbols, shown.symbols);
    // The answer has the broker's own names of the symbols. If another change is under way, that one is newer.
    if (list && this.#inFlight === 0) this.state.patch({ optimistic: list });
  }

  async #create(name: string, symbols: readonly string[], adding: boolean): Promise<void> {
    const list = await this.#save(name, [...symbols], []);
    if (!list) return;
    this.state.patch({ optimistic: list });
    this.select(list.name);
    this.state.patch({ adding });
  }

  async #rename(name: string, new_name: string): Promise<void> {
    const list = await this.#runListChange(this.#call("rename_watchlist", { account: this.#account, name, new_name }));
    if (!list) return;
    const filters = filtersOf(storedFilters(this.#acct).get(), name);
    setFilters(this.#acct, name, []);
    setFilters(this.#acct, list.name, filters);
    this.state.patch({ optimistic: list, form: undefined });
    shownWatchlist(this.#acct).set(list.name);
  }

  /** Only what differs from what was shown is changed: others may have changed the list meanwhile. */
  #save(name: string, symbols: string[], shown: readonly string[]): Promise<Watchlist | undefined> {
    const change = { name, symbols, was: [...shown] };
    return this.#runListChange(this.#call("save_watchlist", { account: this.#account, ...change }));
  }

  async #runListChange<T>(call: Promise<Outcome<T>>): Promise<T | undefined> {
    this.#inFlight += 1;
    const answer = await settled(call);
    this.#inFlight -= 1;
    this.#readAgain();
    if (answer.ok) return answer.data;
    this.state.patch({ optimistic: undefined });
    this.#refuse(t("Tidak tersimpan: {error}", { error: answer.error }));
  }

  #refuse(text: string): void {
    this.state.patch({ message: { text, failed: true } });
  }
}
