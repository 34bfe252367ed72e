/*
 * Draws the panel's top line: the menu that picks a list and acts on it, the scan's timeframe, and
 * the filter button. Menu items go through the session, which opens forms or changes the shown
 * list. The timeframe is written straight to its preference, which the panel reads as well to set
 * the scan. Nothing is kept here.
 */
import { t } from "../../shared/i18n/t.ts";
import { aiConfirm } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { Icon } from "../base/widgets/icons.tsx";
import { Menu, type MenuItem } from "../base/widgets/menu.tsx";
import type { Watchlist } from "../symbols/active-watchlist.ts";
import { WATCH_SCAN_TIMEFRAMES } from "./polling.ts";
import { MARKET_WATCH_KEY, scanTimeframe } from "./prefs.ts";
import type { WatchlistSession } from "./session.ts";

interface HeadProps {
  session: WatchlistSession;
  saved: readonly Watchlist[];
  /** None for Market Watch. */
  list: Watchlist | undefined;
  /**
   * Symbols of the shown list before any filter. At 0, `when` is false for saving Market Watch, as
   * there would be nothing to save.
   */
  count: number;
  /**
   * Also true with the editor closed while the list still has filters, so the button stays
   * pressed.
   */
  filtering: boolean;
  onFilter(): void;
}

/**
 * Puts the menu together: Market Watch, the saved lists, a new list, then the commands for what is
 * shown. A list is checked and selected by its name, so names must tell the lists apart.
 */
function listMenu({ session, saved, list, count }: HeadProps): MenuItem[] {
  const choices = saved.map(({ name, symbols }) => ({
    id: `list ${name}`,
    label: name,
    note: String(symbols.length),
    radio: true,
    checked: name === list?.name,
    run: () => session.select(name),
  }));
  // Deletes nothing yet: it brings up the question, and DeleteQuestion calls the session. The name
  // form is cleared in the same patch so that the two boxes don't stand together.
  const askDelete = () => session.state.patch({ deleting: true, form: undefined });
  // Renaming, copying and deleting need a saved list. Market Watch has none, so it gets the
  // command that makes one from it.
  const commands: MenuItem[] = list
    ? [
        { label: t("Ganti nama"), icon: "edit", run: () => session.openForm("rename") },
        { label: t("Gandakan"), icon: "dup", run: () => session.openForm("copy") },
        { label: t("Hapus watchlist ini"), icon: "trash", danger: true, ai: aiConfirm("watchlist"), run: askDelete },
      ]
    : [
        {
          label: t("Simpan Market Watch sebagai watchlist"),
          icon: "dup",
          when: count > 0,
          run: () => session.openForm("from-mw"),
        },
      ];
  // Market Watch is checked exactly when no list is given. It is selected by its own key, since it
  // has no list name.
  return [
    { label: "Market Watch", radio: true, checked: !list, run: () => session.select(MARKET_WATCH_KEY) },
    ...choices,
    { label: t("Watchlist baru"), icon: "plus", sep: true, run: () => session.openForm("new") },
    ...commands,
  ];
}

/**
 * The timeframe is read back by the position of the chosen option, so the options must be drawn
 * from WATCH_SCAN_TIMEFRAMES in its order: index 3 gives H1.
 */
export function Head(props: HeadProps) {
  const { list, count, filtering, onFilter } = props;
  const label = t("Timeframe RSI dan rating");
  return (
    <div className="watchlist-head">
      <Menu
        label="Watchlist"
        placement="bottom-start"
        items={listMenu(props)}
        button={(control) => (
          <Button kind="quiet" className="watchlist-picker" {...control}>
            <b>{list?.name ?? "Market Watch"}</b> <span className="watchlist-hint">{count}</span>
            <Icon name="caret" size={14} />
          </Button>
        )}
      />
      <select
        aria-label={label}
        title={label}
        value={scanTimeframe.use()}
        onChange={({ target }) => scanTimeframe.set(WATCH_SCAN_TIMEFRAMES[target.selectedIndex])}
      >
        {WATCH_SCAN_TIMEFRAMES.map((timeframe) => (
          <option key={timeframe}>{timeframe}</option>
        ))}
      </select>
      <Button kind="quiet" aria-pressed={filtering} onClick={onFilter}>
        {t("Saring")}
      </Button>
    </div>
  );
}
