/*
 * Draws the panel's narrow form: the controls on top, then a card for each position or order, then
 * a footer with sums. All of it reads from the one `panel` object, and each control writes only
 * its changed fields back through `setView`. Entries narrow in steps: `all` is every symbol,
 * `positions` those in scope, `shown` what the filters leave, and orders go the same way. Which
 * step a count or message uses decides what it says, so they aren't interchangeable.
 */
import { type ReactNode, useMemo } from "react";
import { sum } from "../../../core/analysis/sum.ts";
import { type Phrase, t } from "../../../shared/i18n/t.ts";
import { because, toUser } from "../../../shared/refusals/refusals.ts";
import { Amount, UsdNote } from "../../account/figures.tsx";
import { lotText } from "../../base/format.ts";
import { joined } from "../../base/joined.ts";
import { Button } from "../../base/widgets/button.tsx";
import { RowsInSight } from "../../base/widgets/rows-in-sight.tsx";
import { SegmentedChoice } from "../../base/widgets/segmented-choice.tsx";
import { PROFIT_FILTERS } from "../../closing/close-ask.ts";
import { floatLevelOf, useFloatLevels } from "../float-levels.ts";
import { ORDER_SORT_LABELS, POSITION_SORT_LABELS } from "../list-views.ts";
import { OrderCard, PositionCard } from "./cards.tsx";
import { CloseShownButtons, NO_FILTERS, SideControls } from "./controls.tsx";
import { levelSums } from "./figures.ts";
import { inScope, ORDER_FILTERS, symbolChoices } from "./lists.ts";
import { useSteadyOrder } from "./steady-order.ts";
import type { Panel } from "./use-panel.ts";

/**
 * The type parameter keeps the literal, so that a choice of "win" reaches `onChange` as "win" and
 * not as any string.
 */
const counted = <Value extends string>(value: Value, name: string, count: number) => ({
  value,
  label: (
    <>
      {name} <small>{count}</small>
    </>
  ),
});

/** The narrow form: positions or pending orders, a card for each. */
export function CardList({ panel }: { panel: Panel }) {
  const { view, setView, positions, orders, closed } = panel;
  // A position in `closed` may still be listed for a while. It is left out of the counts, though
  // its card may still be there.
  const open = positions.filter(({ ticket }) => !closed.has(ticket));
  // The counts on the filters are taken before filtering, so they tell what each choice would
  // bring. Positions and orders keep separate filter and sort fields, so switching between them
  // loses neither setting.
  return (
    <>
      <div className="positions-panel-tools">
        <Scope panel={panel} />
        <SegmentedChoice
          label={t("Isi tab")}
          value={view.kind}
          options={[counted("pos", t("Posisi"), open.length), counted("ord", "Pending", orders.length)]}
          onChange={(kind) => setView({ kind })}
        />
        {view.kind === "pos" ? (
          <SegmentedChoice
            label={t("Tampilkan")}
            value={view.f}
            options={[
              counted("all", t("Semua"), open.length),
              counted("win", "Profit", open.filter(PROFIT_FILTERS.win).length),
              counted("lose", t("Rugi"), open.filter(PROFIT_FILTERS.lose).length),
            ]}
            onChange={(f) => setView({ f })}
          />
        ) : (
          <SegmentedChoice
            label={t("Tampilkan")}
            value={view.of}
            options={[
              counted("all", t("Semua"), orders.length),
              counted("limit", "Limit", orders.filter(ORDER_FILTERS.limit).length),
              counted("stop", "Stop", orders.filter(ORDER_FILTERS.stop).length),
            ]}
            onChange={(of) => setView({ of })}
          />
        )}
        <div className="positions-panel-row">
          {view.kind === "pos" ? (
            <SortChoice labels={POSITION_SORT_LABELS} value={view.sort} onChange={(sort) => setView({ sort })} />
          ) : (
            <SortChoice labels={ORDER_SORT_LABELS} value={view.osort} onChange={(osort) => setView({ osort })} />
          )}
          <SideControls panel={panel} />
        </div>
      </div>
      <Elsewhere panel={panel} />
      {view.kind === "pos" ? <Positions panel={panel} /> : <Orders panel={panel} />}
    </>
  );
}

/** The chosen symbol outlasts its chart and a restart: what is open on others must not be forgotten for it. */
function Elsewhere({ panel: { all, allOrders, positions, orders } }: { panel: Panel }) {
  // With 5 positions on all symbols and 3 in scope, 2 are elsewhere. When every symbol is in scope
  // both differences are 0 and the line is left out.
  const [open, waiting] = [all.length - positions.length, allOrders.length - orders.length];
  const what = joined(
    ", ",
    open > 0 && t("{n} posisi", { n: open }),
    waiting > 0 && t("{n} order pending", { n: waiting }),
  );
  return what && <p className="positions-panel-elsewhere">{t("Di simbol lain: {what}.", { what })}</p>;
}

/**
 * The checkbox and the select write the same two fields, so they can't disagree. Unticking leaves
 * `sym` empty, which stands for the chart's symbol. The empty option only gives the select
 * something to show while all symbols are in scope; it is hidden in the list, and the way back to
 * all is the checkbox.
 */
function Scope({ panel: { view, setView, scope, chartSymbol, all, allOrders, nameOf } }: { panel: Panel }) {
  // The choices come from positions and orders together but the count follows the kind in view, so
  // a symbol with only pending orders reads (0) among the positions.
  const countOf = (symbol: string) => (view.kind === "pos" ? inScope(all, symbol) : inScope(allOrders, symbol)).length;
  return (
    <div className="positions-panel-row">
      <label>
        <input
          type="checkbox"
          checked={view.all}
          onChange={({ target }) => setView({ all: target.checked, sym: "" })}
        />
        {t("Semua")}
      </label>
      <select
        aria-label={t("Simbol yang ditampilkan")}
        value={scope ?? ""}
        onChange={({ target: { value } }) => setView({ all: value === "", sym: value })}
      >
        <option value="" hidden>
          {t("Semua simbol")}
        </option>
        {symbolChoices(chartSymbol, [...all, ...allOrders], scope).map((symbol) => (
          <option key={symbol} value={symbol}>
            {nameOf(symbol)} ({countOf(symbol)})
          </option>
        ))}
      </select>
    </div>
  );
}

function SortChoice<Key extends string>(props: { labels: Record<Key, Phrase>; value: Key; onChange(key: Key): void }) {
  // One array serves both the options and the lookup by `selectedIndex`, so the two must stay in
  // the same order. The lookup gives back a typed key where the option's value would be a mere
  // string.
  const keys = Object.keys(props.labels) as Key[];
  return (
    <select
      title={t("Urutkan")}
      aria-label={t("Urutkan")}
      value={props.value}
      onChange={({ target }) => props.onChange(keys[target.selectedIndex])}
    >
      {keys.map((key) => (
        <option key={key} value={key}>
          {t(props.labels[key])}
        </option>
      ))}
    </select>
  );
}

const Empty = ({ children }: { children: ReactNode }) => <div className="positions-panel-empty">{children}</div>;

/**
 * `entries` are those left by the filters, and `noMatch` is the text for when none are.
 */
interface CardsProps<Entry> {
  panel: Panel;
  entries: readonly Entry[];
  noMatch: string;
  children(entry: Entry): ReactNode;
}

function Cards<Entry extends { ticket: number }>({ panel, entries, noMatch, children }: CardsProps<Entry>) {
  // Called before the check for an empty list, as hooks must run on each render. `steady` is the
  // order to draw in, and `hold` has to sit on the list element.
  const { steady, hold } = useSteadyOrder(entries, panel.desk.moved);
  if (entries.length > 0) {
    // `within` names the class of this very list, so the two have to be changed together.
    return (
      <ul className="positions-panel-list" {...hold}>
        <RowsInSight items={steady} as="li" within=".positions-panel-list">
          {children}
        </RowsInSight>
      </ul>
    );
  }
  // The callers have already dealt with having no entries, so here it is the filters that hide
  // them. The button widens the scope to all symbols as well.
  return (
    <Empty>
      {noMatch}
      <Button small onClick={() => panel.setView({ ...NO_FILTERS, all: true, sym: "" })}>
        {t("Tampilkan semua")}
      </Button>
    </Empty>
  );
}

/**
 * Gives "3 of 5" when something is hidden and false when nothing is, so that the callers can put
 * another text after `||`.
 */
const shownOf = (n: number, total: number) => n < total && t("Tampil {n} dari {total}", { n, total });

function Positions({ panel }: { panel: Panel }) {
  // Until the balance is known it counts as 0 when the float level is worked out.
  const { positions, shown, scope, scopeName, balance = 0, currency, figures } = panel;
  const levels = useFloatLevels();
  // Tests the positions in scope, not the shown ones: having none differs from having filtered
  // them all away.
  if (positions.length === 0) {
    return <Empty>{scope ? t("Belum ada posisi {symbol}.", { symbol: scopeName }) : t("Belum ada posisi.")}</Empty>;
  }
  // The footer stays when the filters leave nothing, and then reads 0 of the total.
  return (
    <>
      <Cards panel={panel} entries={shown} noMatch={t("Tidak ada posisi yang cocok dengan filter ini.")}>
        {(position) => (
          <PositionCard
            key={position.ticket}
            {...panel.positionRow(position)}
            level={floatLevelOf(position.profit, balance, levels)}
          />
        )}
      </Cards>
      <footer>
        <p className="positions-panel-sum">
          <span>{shownOf(shown.length, positions.length) || `Floating ${scopeName}`}</span>
          <UsdNote value={figures.floating} signed />
          <b>
            <Amount value={figures.floating} currency={currency} />
          </b>
        </p>
        <Estimates panel={panel} />
        <CloseShownButtons panel={panel} />
      </footer>
    </>
  );
}

function Estimates({ panel: { shown, worths, currency } }: { panel: Panel }) {
  // Summed again only when the shown positions, their worths or the currency change. `withoutSl`
  // becomes `n`, the name the phrases below expect.
  const { sl, tp, withoutSl: n } = useMemo(() => levelSums(shown, worths, currency), [shown, worths, currency]);
  if (sl === undefined && tp === undefined && n === 0) return null;
  // Only an undefined sum is left out. A sum of exactly 0 is a result and gets its line.
  const line = (name: string, value: number | undefined) =>
    value !== undefined && (
      <p className="positions-panel-sum">
        <span>{name}</span> <Amount value={value} currency={currency} />
      </p>
    );
  // If no sum for SL exists, the warning just counts the positions without one. Next to a sum it
  // adds that they aren't part of it, since the sum would otherwise look like the whole risk.
  return (
    <div className="positions-panel-estimates" title={t("Perkiraan, dengan swap sampai sekarang, tanpa komisi.")}>
      {line(t("Jika semua SL kena"), sl)}
      {line(t("Jika semua TP kena"), tp)}
      {n > 0 && (
        <p className="warn" title={t("Posisi tanpa SL tidak punya batas rugi, jadi tidak bisa dijumlahkan.")}>
          {t(sl === undefined ? "{n} posisi tanpa SL." : "{n} posisi tanpa SL, tidak ikut dihitung.", { n })}
        </p>
      )}
      {shown.map(
        ({ ticket, symbol, levels_to_be_replaced }) =>
          levels_to_be_replaced && (
            <p key={ticket} className="warn">
              {toUser(because("netting_replaces", { symbol }))}
            </p>
          ),
      )}
    </div>
  );
}

function Orders({ panel }: { panel: Panel }) {
  // `scopeName` is renamed to fit the {symbol} placeholder of the phrases.
  const { orders, shownOrders: shown, scope, scopeName: symbol } = panel;
  if (orders.length === 0) {
    return <Empty>{scope ? t("Belum ada order pending {symbol}.", { symbol }) : t("Belum ada order pending.")}</Empty>;
  }
  // The count and the lots cover only the orders shown: with 0.10 and 0.20 left by the filter, the
  // footer says 2 orders and 0.30 lot, whatever else is pending.
  return (
    <>
      <Cards panel={panel} entries={shown} noMatch={t("Tidak ada order pending yang cocok dengan filter ini.")}>
        {(order) => <OrderCard key={order.ticket} {...panel.orderRow(order)} />}
      </Cards>
      <footer>
        <p className="positions-panel-sum">
          <span>{shownOf(shown.length, orders.length) || t("Order pending {symbol}", { symbol })}</span>
          <b>{t("{n} order, {lot} lot", { n: shown.length, lot: lotText(sum(shown, ({ volume }) => volume)) })}</b>
        </p>
      </footer>
    </>
  );
}
