/*
 * Lets the person build one order or one grid by hand and hands it on for a preview. What is typed
 * lives in a store, and a draft left in the app context by another screen is laid over it once and
 * then cleared. On each render the typed texts are read into figures with the help of the symbol's
 * current facts, and both go down to the form and the side panel. Changes come back up as partial
 * fields, so the store stays the one place where the order is altered.
 */
import { useLayoutEffect, useState } from "react";
import { z } from "zod";
import { eaVersionAtLeast } from "../../../shared/ea-version.ts";
import { t } from "../../../shared/i18n/t.ts";
import { useApp } from "../../base/app-context.ts";
import { useTool } from "../../base/data/use-tool.ts";
import { remarkTexts } from "../../base/errors.ts";
import { formatNumber } from "../../base/format.ts";
import type { GridFormState, OrderDraft } from "../../base/order-draft.ts";
import { stored } from "../../base/state/stored.ts";
import { useUnsent } from "../../base/state/unsent.ts";
import { ErrorText } from "../../base/widgets/error-text.tsx";
import { Page, PageHead } from "../../base/widgets/page.tsx";
import { SegmentedChoice } from "../../base/widgets/segmented-choice.tsx";
import { WhileConnected } from "../../connection/wait.tsx";
import { GridForm, unsentGrid } from "../../grids/grid-form.tsx";
import { useSlip } from "../../slip/open-slip.ts";
import { SymbolNotAllowedNote } from "../../symbols/allow-symbol.tsx";
import { SymbolPicker } from "../../symbols/picker.tsx";
import { LimitsPanel, lotCap } from "./limits-panel.tsx";
import { LotFromRisk } from "./lot-from-risk.tsx";
import { SingleOrderForm, unsentOrder } from "./single-order.tsx";
import {
  ANY_DIGITS,
  firstOrder,
  lotField,
  readOrder,
  type TypedOrder,
  withDraft,
  withFields,
  withLeastLot,
  withSymbol,
} from "./typed-order.ts";
import "./screen.css";

/**
 * It stands outside the component because two places set it, the switch in the page head and an
 * arriving draft, and the screen follows both through `use()`.
 */
const formMode = stored("zuv.order.mode", z.enum(["one", "grid"]), "one");

/** The order in the fields, and the grid that was begun on the chart; another screen's draft fills them, once. */
function useDraftedOrder() {
  const { orderDraft, clearDraft } = useApp();
  const [order, setOrder] = useUnsent(unsentOrder, firstOrder);
  const [gridStart, setGridStart] = useState<GridFormState>();
  /** The draft that came for its stop loss. */
  const [stopWanted, setStopWanted] = useState<OrderDraft>();
  // A layout effect runs before the browser paints, so the old fields don't flash up before the
  // draft's.
  useLayoutEffect(() => {
    if (!orderDraft) return;
    const { grid, side, type, sl, tp } = orderDraft;
    // A draft with a side or type begins a new order, while one with only levels is laid over what
    // stands there: with a stop loss alone, a typed lot of 0.05 stays and just the stop changes.
    setOrder((before) => withDraft(before, orderDraft));
    // A draft that brings only a symbol touches neither branch, and the shape last chosen stays.
    if (grid) {
      setGridStart(grid);
      formMode.set("grid");
    } else if (side || type || sl || tp) formMode.set("one");
    // The whole draft is kept because the form compares it by identity: a later refusal is another
    // object and draws the focus again.
    if (orderDraft.refusedAt) setStopWanted(orderDraft);
    // Without this the same draft would be laid over newer typing when the screen is mounted
    // again.
    clearDraft();
  }, [orderDraft, clearDraft, setOrder]);
  // The updater form makes changes in quick succession build on each other instead of on the order
  // of the last render.
  const change = (fields: Partial<TypedOrder>) => setOrder((before) => withFields(before, fields));
  const chooseSymbol = (symbol: string) => {
    setOrder((before) => withSymbol(before, symbol));
    // Choosing the same symbol again keeps the grid, just as `withSymbol` then keeps the order.
    if (symbol !== order.symbol) setGridStart(undefined);
  };
  return { order, gridStart, stopWanted, change, chooseSymbol };
}

/** One order or one grid, built by hand and away from the chart. */
export function OrderFormScreen() {
  const { connected, active, currency, mode } = useApp();
  const openSlip = useSlip();
  const shape = formMode.use();
  const { order: typed, gridStart, stopWanted, change, chooseSymbol } = useDraftedOrder();
  const { symbol } = typed;
  const limits = useTool("get_trade_limits", undefined, 5000, connected);
  const budget = useTool("get_risk_budget", undefined, 5000, connected);
  const info = useTool("get_symbol_info", { symbol }, 1000, connected);

  // A stale answer gives no quote, so no price is judged by it. `info.data` still goes to the form
  // as `facts`, for steps and digits.
  const quote = info.stale ? undefined : info.data;
  const brokerSymbol = quote?.symbol;
  // Worked out on each render and not stored, so the lot doesn't count as typed: with a least lot
  // of 0.1 an untouched 0.01 shows as 0.1, and another symbol brings its own least.
  const order = withLeastLot(typed, quote?.volume_min);
  const figures = readOrder(order, quote?.digits ?? ANY_DIGITS, quote);
  const maxLot = limits.data && lotCap(limits.data);
  return (
    <WhileConnected what={t("Form order")} known={info.data !== undefined}>
      <Page className="order-form" data-shape={shape}>
        <PageHead
          title={t("Order baru")}
          views={
            <SegmentedChoice
              label={t("Bentuk order")}
              value={shape}
              options={[
                { value: "one", label: t("Satu order") },
                { value: "grid", label: "Grid" },
              ]}
              onChange={formMode.set}
            />
          }
        />
        <div className="order-main">
          <div className="order-symbol">
            <span>{t("Simbol")}</span>
            <SymbolPicker value={symbol} brokerSymbol={brokerSymbol} onChange={chooseSymbol} />
            <p className="order-quote">
              Bid <b>{formatNumber(quote?.bid, quote?.digits)}</b> · Ask{" "}
              <b>{formatNumber(quote?.ask, quote?.digits)}</b>
              {quote && ` · ${t("spread {n} point", { n: quote.spread })}`}
            </p>
            {!quote && info.error && <ErrorText>{info.error}</ErrorText>}
          </div>
          <SymbolNotAllowedNote {...{ symbol, brokerSymbol }} onAllowed={limits.refresh} />
          {shape === "one" ? (
            <SingleOrderForm
              {...{ order, figures, change, quote, maxLot, stopWanted }}
              facts={info.data}
              maxRisk={limits.data?.server_limits.max_risk_per_trade_usd}
            />
          ) : (
            <GridForm
              {...{ symbol, quote, currency, maxLot }}
              basketOk={!connected || eaVersionAtLeast(active?.ea, "1.27")}
              entriesLeft={limits.data?.assistant_entries_left}
              live={mode === "LIVE"}
              start={gridStart}
              onPreview={(grid, title) => {
                const typed = unsentGrid.slip(active?.key);
                openSlip({
                  title,
                  tool: "preview_grid",
                  args: { account: active?.key, ...grid },
                  digits: quote?.digits,
                  ...typed,
                  // It must follow the spread, since it replaces the `onDone` from there and calls
                  // it itself. The limits are then asked for again, as the grid may have changed
                  // what is left.
                  onDone: (executed) => {
                    typed.onDone(executed);
                    limits.refresh();
                  },
                });
              }}
            />
          )}
        </div>
        <aside>
          {shape === "one" && (
            <LotFromRisk {...{ order, figures }} onLots={(lots) => change({ lot: lotField(lots) })} />
          )}
          <LimitsPanel
            limits={limits.data}
            dayLeft={budget.data?.daily_loss.left_usd}
            warnings={remarkTexts(budget.data?.warnings ?? [], budget.data?.why)}
            error={limits.error}
          />
        </aside>
      </Page>
    </WhileConnected>
  );
}
