/*
 * Joins lists, prices, scan and preferences into the watchlist tab. useLists gives the symbols,
 * useWatchFeed reads them, each symbol becomes a row, and displayOrder picks and sorts what the
 * table shows. Changes to a saved list go through the session; filters, favourites and the order
 * of Market Watch go to preferences. The lists, feed, filters and favourites are all looked up by
 * account.
 */
import { useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { MAX_WATCHLIST_SYMBOLS } from "../../shared/watchlists.ts";
import { useApp } from "../base/app-context.ts";
import { useAccountKey } from "../base/state/account-key.ts";
import { AI_ALLOW, aiConfirm } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { Icon } from "../base/widgets/icons.tsx";
import { toggled } from "../base/widgets/toggled.ts";
import { useSymbolList } from "../symbols/use-symbols.ts";
import { WatchFilterEditor } from "./filter-editor.tsx";
import { Head } from "./head.tsx";
import { DeleteQuestion, NameForm } from "./list-forms.tsx";
import { StallNotice, UpdatedAgo } from "./notices.tsx";
import { displayOrder } from "./order.ts";
import type { Stall } from "./polling.ts";
import {
  favourites,
  filtersOf,
  MARKET_WATCH_KEY,
  marketWatchOrder,
  scanTimeframe,
  setFilters,
  storedFilters,
} from "./prefs.ts";
import type { RowActions } from "./row.tsx";
import { rowsFor, scanKey } from "./scan.ts";
import type { PanelState } from "./session.ts";
import { WatchSymbolSearch } from "./symbol-search.tsx";
import { WatchTable } from "./table.tsx";
import { useWatchFeed } from "./use-feed.ts";
import { useLists } from "./use-lists.ts";
import "./panel.css";

interface WatchlistTabProps extends Pick<RowActions, "onOpen" | "onSecond" | "onAlert"> {
  /** The chart's symbol. */
  current: string;
  /**
   * Favourites, open positions and the chart's symbol are compared by base name; quotes and scan
   * rows are found by the full symbol.
   */
  baseName(symbol: string): string;
  /** The base names with an open position. */
  withPosition: ReadonlySet<string>;
}

function Message({ of }: { of: PanelState["message"] }) {
  if (!of) return null;
  return of.failed ? <ErrorText>{of.text}</ErrorText> : <p role="status">{of.text}</p>;
}

const Warning = ({ children }: { children: string }) => (
  <p className="watchlist-notice" role="status">
    {children}
  </p>
);

/**
 * A missing connection comes first, even while the lists are loading.
 */
function emptyText(connected: boolean, loading: boolean): string {
  if (!connected) return t("Sambungkan MT5 untuk melihat harga.");
  return loading ? t("Memuat…") : t("Market Watch di MT5 kosong.");
}

/**
 * What is left in opening are the three actions onOpen, onSecond and onAlert, handed to the rows
 * unchanged. Where list is undefined, Market Watch is shown: its order is saved as a preference
 * and its rows can't be removed.
 */
function WatchlistPanel({ acct, current, baseName, withPosition, ...opening }: WatchlistTabProps & { acct: string }) {
  const { connected, hasPrices, status } = useApp();
  // An unknown status counts as healthy, so only a bridge reported as unhealthy stops the reading
  // while prices are there.
  const healthy = hasPrices && (status?.bridge.healthy ?? true);
  const market = useSymbolList();
  const { session, state, list, symbols, loading } = useLists(acct, market);
  const { form, sort, adding } = state;
  const timeframe = scanTimeframe.use();
  // The timeframe is part of the scan loop's key only, so in WatchFeed a change of it starts the
  // scan again and lets the price loop run on.
  const { quotes, scan, retry } = useWatchFeed(acct, symbols, timeframe, healthy);
  const [editingFilters, setEditingFilters] = useState(false);

  // Filters are stored under the list's name, so each list has its own; Market Watch uses a fixed
  // key.
  const listKey = list?.name ?? MARKET_WATCH_KEY;
  const filters = filtersOf(storedFilters(acct).use(), listKey);
  // The filters stay in sight while any is set, even after the editor is closed, so that missing
  // rows are explained. The button in Head only switches editingFilters.
  const filtering = editingFilters || filters.length > 0;
  const starred = favourites(acct).use();
  // A symbol not read yet still gets a row, with quote or scan undefined. It is shown as long as
  // no filter is set.
  const all = symbols.map((symbol) => {
    const base = baseName(symbol);
    const favourite = starred.includes(base);
    return { symbol, base, favourite, quote: quotes.quotes.get(symbol), scan: rowsFor(scan, timeframe).get(symbol) };
  });
  // Only rows is filtered and sorted. The list's own order stays in symbols, which is what the
  // table gets for moving rows and what the feed reads.
  const rows = displayOrder(all, filters, sort);

  // True once the scan has covered just these symbols in this timeframe; changing either makes it
  // false again. Until then the number of matches would be too low, since an unread symbol meets
  // no filter.
  const complete = scan.covered === scanKey(symbols, timeframe);
  // Stays empty while reading is stopped or waits after a failure, as nothing is being counted
  // then.
  const underWay = healthy && !quotes.stall && !scan.stall ? t("Menghitung…") : "";
  // Silent while MT5 is unhealthy, because a warning already says so. Prices and scan share one
  // retry, which starts both again. The scan's notice is held back while the prices stall, since
  // the scan rests then.
  const notice = (what: string, stall: Stall | undefined) =>
    healthy && stall && <StallNotice what={what} until={stall.until} detail={stall.error} onRetry={retry} />;

  return (
    <div className="watchlist" {...AI_ALLOW}>
      <Head
        session={session}
        saved={state.saved ?? []}
        list={list}
        count={symbols.length}
        filtering={filtering}
        onFilter={() => setEditingFilters(!editingFilters)}
      />
      {form && <NameForm key={form.mode} session={session} form={form} current={current} symbols={symbols} />}
      {list && state.deleting && <DeleteQuestion session={session} name={list.name} />}
      {filtering && (
        <WatchFilterEditor
          filters={filters}
          open={editingFilters}
          onChange={(next) => setFilters(acct, listKey, next)}
          result={complete ? t("{n} dari {total} cocok", { n: rows.length, total: symbols.length }) : underWay}
        />
      )}
      <Message of={state.message} />
      {!hasPrices && symbols.length > 0 && <Warning>{t("MT5 tidak terhubung. Harga berhenti diperbarui.")}</Warning>}
      {hasPrices && !healthy && (
        <Warning>{t("MT5 tidak merespons. Watchlist berhenti membaca sampai MT5 menjawab lagi.")}</Warning>
      )}
      {notice(t("MT5 belum menjawab; harga tidak diperbarui."), quotes.stall)}
      {symbols.length === 0 ? (
        <p className="muted">{emptyText(connected, loading)}</p>
      ) : (
        <WatchTable
          symbols={symbols}
          rows={rows}
          described={market.rows}
          current={baseName(current)}
          withPosition={withPosition}
          scanOver={complete || scan.stall !== undefined}
          filtered={filters.length > 0}
          sort={sort}
          onSort={(next) => session.state.patch({ sort: next })}
          onOrder={(order) => void (list ? session.setSymbols(order) : marketWatchOrder(acct).set(order))}
          actions={{
            ...opening,
            // Saved by base name for the account, not for the list, so a star shows in each of its
            // lists that holds the symbol.
            onFavourite: (base) => favourites(acct).set(toggled(starred, base)),
            onRemove: list && ((symbol) => void session.remove(symbol)),
          }}
        />
      )}
      {!quotes.stall && notice(t("RSI dan rating belum terbaca."), scan.stall)}
      {!list && symbols.length > 0 && market.rows.length > symbols.length && (
        <p className="watchlist-hint">{t("Menampilkan {n} simbol pertama Market Watch.", { n: symbols.length })}</p>
      )}
      {list && adding && (
        <WatchSymbolSearch
          rows={market.rows}
          suffix={market.suffix}
          has={new Set(all.map(({ base }) => base))}
          room={MAX_WATCHLIST_SYMBOLS - symbols.length}
          onAdd={(base) => void session.add(base)}
          onClose={() => session.state.patch({ adding: false })}
        />
      )}
      <div className="watchlist-foot">
        <Button
          small
          hidden={list && adding}
          onClick={() => (list ? session.state.patch({ adding: true, message: undefined }) : session.openForm("new"))}
          {...aiConfirm("watchlist")}
        >
          <Icon name="plus" size={13} />
          {list ? t("Tambah simbol") : t("Watchlist baru")}
        </Button>
        <UpdatedAgo at={quotes.updatedAt} />
      </div>
      {list && sort && (
        <p className="watchlist-hint">
          {t("Diurutkan menurut kolom; urutan Anda sendiri tidak berubah.")}{" "}
          <button type="button" className="link" onClick={() => session.state.patch({ sort: undefined })}>
            {t("Kembali ke urutan saya")}
          </button>
        </p>
      )}
    </div>
  );
}

/** Each account has a panel of its own: nothing of one is shown, or saved, under another. */
export function WatchlistTab(props: WatchlistTabProps) {
  // As the key of the panel, a new account makes React mount it afresh, so local state such as
  // editingFilters starts over.
  const acct = useAccountKey() ?? "";
  return <WatchlistPanel key={acct} acct={acct} {...props} />;
}
