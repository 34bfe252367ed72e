import { useEffect, useLayoutEffect, useRef, useState } from "react";
import { z } from "zod";
import { eaVersionAtLeast } from "../../../shared/ea-version.ts";
import { t } from "../../../shared/i18n/t.ts";
import { useApp } from "../../base/app-context.ts";
import { useTool } from "../../base/data/use-tool.ts";
import { formatNumber } from "../../base/format.ts";
import type { GridFormState } from "../../base/order-draft.ts";
import { currentAccountKey } from "../../base/state/account-key.ts";
import { storeBy } from "../../base/state/store.ts";
import { stored } from "../../base/state/stored.ts";
import { ErrorText } from "../../base/widgets/error-text.tsx";
import { Page, PageHead } from "../../base/widgets/page.tsx";
import { SegmentedChoice } from "../../base/widgets/segmented-choice.tsx";
import { WhileConnected } from "../../connection/wait.tsx";
import { GridForm, type MadeGrid } from "../../grids/grid-form.tsx";
import { useSlip } from "../../slip/open-slip.ts";
import { SymbolNotAllowedNote } from "../../symbols/allow-symbol.tsx";
import { SymbolPicker } from "../../symbols/picker.tsx";
import { LimitsPanel, lotCap } from "./limits-panel.tsx";
import { LotFromRisk } from "./lot-from-risk.tsx";
import { SingleOrderForm } from "./single-order.tsx";
import {
  ANY_DIGITS,
  figureField,
  firstOrder,
  readOrder,
  type TypedOrder,
  withDraft,
  withSymbol,
} from "./typed-order.ts";
import "./screen.css";

const formMode = stored("zuv.order.mode", z.enum(["one", "grid"]), "one");

/** What is being typed, for the account on which it was begun: it waits there while its user looks at another. */
const typedOn = storeBy<string | undefined, TypedOrder>(firstOrder());
const gridOn = storeBy<string | undefined, MadeGrid | undefined>(undefined);

function forgetTyped(account: string | undefined): void {
  typedOn(account).set(firstOrder());
  gridOn(account).set(undefined);
}

/** The order in the fields, and the grid that was begun on the chart; another screen's draft fills them, once. */
function useDraftedOrder(account: string | undefined) {
  const { orderDraft, clearDraft } = useApp();
  const typed = typedOn(account);
  const order = typed.use();
  const [gridStart, setGridStart] = useState<GridFormState>();
  const visited = useRef(false);
  useLayoutEffect(() => {
    const arrived = !visited.current;
    visited.current = true;
    if (!orderDraft) return;
    const { grid, side, type, price } = orderDraft;
    // One that comes with its user takes no lot or expiry from what they had left here.
    typed.update((before) => withDraft(arrived ? firstOrder() : before, orderDraft));
    if (grid) {
      setGridStart(grid);
      gridOn(account).set({ plan: grid, symbol: typed.get().symbol });
      formMode.set("grid");
    } else if (side || type || price) formMode.set("one");
    clearDraft();
  }, [account, typed, orderDraft, clearDraft]);
  const chooseSymbol = (symbol: string) => {
    typed.update((before) => withSymbol(before, symbol));
    if (symbol !== order.symbol) setGridStart(undefined);
  };
  return { order, gridStart, change: typed.patch, chooseSymbol };
}

/** One order or one grid, built by hand and away from the chart. */
export function OrderFormScreen() {
  const account = useApp().active?.key;
  useEffect(
    () => () => {
      // Left for another screen, and not for another account.
      if (currentAccountKey() === account) forgetTyped(account);
    },
    [account],
  );
  return (
    <WhileConnected what={t("Form order")}>
      <OrderForm />
    </WhileConnected>
  );
}

function OrderForm() {
  const { connected, active, currency, mode } = useApp();
  const openSlip = useSlip();
  const shape = formMode.use();
  const { order, gridStart, change, chooseSymbol } = useDraftedOrder(active?.key);
  const { symbol } = order;
  const limits = useTool("get_trade_limits", undefined, 15_000, connected);
  const info = useTool("get_symbol_info", { symbol }, 1000, connected);

  const quote = info.stale ? undefined : info.data;
  const figures = readOrder(order, quote?.digits ?? ANY_DIGITS);
  const maxLot = limits.data && lotCap(limits.data);
  return (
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
          <SymbolPicker value={symbol} onChange={chooseSymbol} />
          <p className="order-quote">
            Bid <b>{formatNumber(quote?.bid, quote?.digits)}</b> · Ask <b>{formatNumber(quote?.ask, quote?.digits)}</b>
            {quote && ` · ${t("spread {n} point", { n: quote.spread })}`}
          </p>
          {!quote && info.error && <ErrorText>{info.error}</ErrorText>}
        </div>
        <SymbolNotAllowedNote symbol={symbol} onAllowed={limits.refresh} />
        {shape === "one" ? (
          <SingleOrderForm {...{ order, figures, change, quote, maxLot }} facts={info.data} />
        ) : (
          <GridForm
            {...{ symbol, quote, currency, maxLot }}
            basketOk={eaVersionAtLeast(active?.ea, "1.27")}
            entriesLeft={limits.data?.assistant_entries_left}
            live={mode === "LIVE"}
            start={gridStart}
            kept={gridOn(active?.key)}
            onPreview={(grid, title) =>
              openSlip({
                title,
                tool: "preview_grid",
                args: { account: active?.key, ...grid },
                digits: quote?.digits,
                onDone: limits.refresh,
              })
            }
          />
        )}
      </div>
      <aside>
        {shape === "one" && (
          <LotFromRisk {...{ order, figures }} onLots={(lots) => change({ lot: figureField(lots) })} />
        )}
        <LimitsPanel limits={limits.data} error={limits.error} />
      </aside>
    </Page>
  );
}
