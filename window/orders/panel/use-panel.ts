/*
 * Gathers what the position panel shows, for its wide table and its narrower form alike. The lists
 * are narrowed first to the symbols in scope and then by the view's filters; the figures come from
 * what is left. Quotes and symbol facts are asked only for entries that need them. Presses go to
 * one CloseDesk and one set of actions, made once, which read the newest props at the moment of
 * the press.
 */
import { useLayoutEffect, useMemo, useRef, useState } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { useApp } from "../../base/app-context.ts";
import { actorNow } from "../../base/data/actor.ts";
import { holdPresses } from "../../base/state/held-presses.ts";
import { type ChartNews, CloseDesk } from "../../closing/close-desk.ts";
import { closingKey, closingNow } from "../../closing/close-one.ts";
import type { ListedOrder, ListedPosition } from "../../closing/position-rules.ts";
import { useInstantClose } from "../../slip/quick-settings.ts";
import { type PositionsViewState, positionsView, toolboxView } from "../list-views.ts";
import { usePriceDigits } from "../use-price-digits.ts";
import { listFigures } from "./figures.ts";
import { followsChart, inScope, pricesFor, scopeOf, shownOrders, shownPositions } from "./lists.ts";
import type { OrderRowProps, PositionRowProps, PositionsPanelProps, RowActions, RowProps } from "./props.ts";
import { useQuotes, useWorths } from "./use-symbol-figures.ts";

export type Panel = ReturnType<typeof usePanel>;

/** All that either form of the panel shows. */
export function usePanel(props: PositionsPanelProps) {
  const { chartSymbol, nameOf, all, allOrders, can, quote, table } = props;
  const { currency } = useApp();
  const instant = useInstantClose();
  // The two forms keep their filters in separate stores, picked by account, so narrowing the table
  // leaves the other form as it was.
  const kept = (table ? toolboxView : positionsView)(props.account);
  const chosen = kept.use();
  // The table has no switches for `kind` and `of`: it shows positions and all orders. Beside the positions no switch
  // tells which orders are left out, so none are.
  const view = useMemo(() => {
    const kind = table ? "pos" : chosen.kind;
    return { ...chosen, kind, of: kind === "pos" ? "all" : chosen.of } as const;
  }, [table, chosen]);
  // Undefined stands for all symbols.
  const scope = scopeOf(view, chartSymbol);
  const positions = useMemo(() => inScope(all, scope), [all, scope]);
  const orders = useMemo(() => inScope(allOrders, scope), [allOrders, scope]);

  // The chart's symbol is left out, since its quote comes with the props. While positions alone
  // are shown the list is empty and no order prices are asked for.
  const quotes = useQuotes(table || view.kind === "ord" ? orders.filter(({ symbol }) => symbol !== chartSymbol) : []);
  // Needed only for the result at a stop or target, so positions with neither are skipped; a level
  // of 0 means none is set.
  const worths = useWorths(view.kind === "pos" ? positions.filter(({ sl, tp }) => sl > 0 || tp > 0) : []);
  // The chart's own quote is put in last, so it wins over one of the same symbol among `quotes`.
  const priceFor = useMemo(() => pricesFor({ ...quotes, [chartSymbol]: quote }), [chartSymbol, quote, quotes]);
  const seenDigits = usePriceDigits(all, allOrders);
  // Falls back to 2 decimals while those of a symbol are unknown.
  const digitsOf = (symbol: string) => (symbol === chartSymbol ? props.digits : (seenDigits.get(symbol) ?? 2));

  const { desk, actions } = useActions({
    ...props,
    digitsOf,
    instant,
    follows: followsChart(view) ? props.chartNews : undefined,
  });
  const { closed, busy, closing } = desk.state.use();
  const alone = closingNow.use();
  const shown = useMemo(() => shownPositions(positions, view, can), [positions, view, can]);
  const waiting = useMemo(() => shownOrders(orders, view, can, priceFor), [orders, view, can, priceFor]);
  const figures = useMemo(() => listFigures(shown, closed, can), [shown, closed, can]);
  // A layout effect, so the desk has the new winners and closable positions before the screen
  // shows them. It runs after the one in `useActions`, which is called earlier, so the desk
  // already reads the new props when these change.
  useLayoutEffect(() => {
    desk.offered.all.change(figures.winners);
    desk.offered.close.change(figures.closable);
  }, [desk, figures]);

  // The part of the props that positions and orders share. `actions` is the same object in all
  // draws, which lets memoized rows stay as they are.
  const row = (entry: ListedPosition | ListedOrder): RowProps => ({
    name: nameOf(entry.symbol),
    digits: digitsOf(entry.symbol),
    onChart: entry.symbol === chartSymbol,
    managed: can(entry),
    actions,
  });
  return {
    ...props,
    ...{ currency, view, scope, positions, orders, shown, figures, worths, priceFor, digitsOf, desk, closed, busy },
    shownOrders: waiting,
    scopeName: scope === undefined ? t("semua simbol") : nameOf(scope),
    setView(fields: Partial<PositionsViewState>) {
      // The next press on a close may still be meant for what the user had the list show.
      if (actorNow()) holdPresses("list");
      kept.patch(fields);
    },
    orderRow: (order: ListedOrder): OrderRowProps => ({ ...row(order), order, now: priceFor(order) }),
    // A row is busy when the desk is closing its ticket, or when a single close is running under
    // the key of this account and ticket, which may have been started outside this panel.
    positionRow: (position: ListedPosition): PositionRowProps => ({
      ...row(position),
      ...{ position, currency, instant },
      busy: closing.has(position.ticket) || alone.has(closingKey(props.account, position.ticket)),
      worth: worths[position.symbol],
      closed: closed.has(position.ticket),
    }),
  };
}

interface ShownNow extends PositionsPanelProps {
  digitsOf(symbol: string): number;
  instant: boolean;
  follows: ChartNews | undefined;
}

/**
 * Keeps one desk and one set of actions for the life of the component, yet lets them work with the
 * newest props through `latest`. Destructuring props outside the callbacks would freeze the values
 * of the first draw.
 */
function useActions(now: ShownNow) {
  const latest = useRef(now);
  // Without a list of dependencies it runs after every commit, so `latest` holds what is on screen
  // rather than a draw React may have thrown away.
  useLayoutEffect(() => {
    latest.current = now;
  });
  // State and not `useMemo`, whose value React is free to drop: a second desk would lose what the
  // first one is closing.
  const [made] = useState(() => {
    const desk = new CloseDesk(() => {
      const { account, all, follows, nameOf, digitsOf, onChanged, onHold } = latest.current;
      const factsOf = ({ symbol }: ListedPosition) => ({ name: nameOf(symbol), digits: digitsOf(symbol) });
      return { account, positions: all, follows, factsOf, onChanged, onHold };
    });
    const actions: RowActions = {
      onClose: (ticket) => desk.ask({ kind: "one", ticket }, latest.current.instant),
      onCancelOrder: (ticket, digits) => latest.current.onCancelOrder(ticket, digits),
      onOpenSymbol: (symbol) => latest.current.onOpenSymbol(symbol),
      onEdit: (entry, digits, focus) => {
        const { ticket, sl, tp, price_open } = entry;
        // Only orders have `time_setup`, so it tells the two kinds apart. An order at 1.085 gives
        // kind "o" with price 1.085, as its price can be changed too; a position gives just kind
        // "p".
        const which = "time_setup" in entry ? ({ kind: "o", price: price_open } as const) : ({ kind: "p" } as const);
        latest.current.onEditLevels({ ...which, ticket, sl, tp, digits, focus });
      },
    };
    return { desk, actions };
  });
  return made;
}
