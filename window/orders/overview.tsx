/*
 * Builds the opening screen from the account's figures, its equity curve and three lists under
 * tabs. OverviewScreen waits for the connection, Overview for an active account, whose key is then
 * handed down to the lists. OverviewLists gathers the data for all tabs in one place, because the
 * counts on the tabs and the price digits need rows of lists that aren't showing. Each answer
 * passes through List, which tells "not answered yet" from "empty" before a table is drawn. The
 * chosen tab lives in `overviewTab`, so other screens can set it before leading here.
 */
import { type ReactNode, useMemo, useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { useServerClockOffset } from "../account/server-clock.ts";
import { useAccount, useApp } from "../base/app-context.ts";
import { useHistoryAfter } from "../base/data/use-cached-tool.ts";
import { useTool } from "../base/data/use-tool.ts";
import { lotText } from "../base/format.ts";
import { Button } from "../base/widgets/button.tsx";
import { EmptyLine } from "../base/widgets/empty-state.tsx";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { Page, PageHead } from "../base/widgets/page.tsx";
import { Tabs } from "../base/widgets/tabs.tsx";
import { useListedOrders, useListedPositions } from "../closing/use-listed-positions.ts";
import { WhileConnected } from "../connection/wait.tsx";
import { EQUITY_POINTS, EquitySection } from "../figures/equity-section.tsx";
import { MissingHistory } from "../figures/missing-history.tsx";
import { EventRow } from "./event-row.tsx";
import type { ListedEvent } from "./event-text.ts";
import { editedOrder, PendingOrdersTable } from "./orders-table.tsx";
import { OverviewAccount } from "./overview-account.tsx";
import { type OverviewTab, overviewTab } from "./overview-tab.ts";
import { useDigits } from "./panel/use-symbol-figures.ts";
import { editedPosition, PositionsTable } from "./positions-table.tsx";
import { usePriceDigits } from "./use-price-digits.ts";
import "./overview.css";

/** The screen on which the program opens: the active account at a glance. */
export const OverviewScreen = () => (
  <WhileConnected what={t("Ringkasan akun")} known={useAccount().data !== undefined}>
    <Overview />
  </WhileConnected>
);

function Overview() {
  const { active } = useApp();
  // With no active account there is no key to give the lists, so nothing is drawn.
  if (!active) return null;
  return (
    <Page className="overview">
      <PageHead title={t("Ringkasan")} />
      <OverviewAccount />
      <OverviewEquity />
      <OverviewLists account={active.key} />
    </Page>
  );
}

function OverviewEquity() {
  const { data, error, refresh } = useTool("get_equity_curve", { points: EQUITY_POINTS }, 300_000);
  const { data: account } = useAccount();
  // A closed trade moves the balance, which makes it the sign that the history behind the curve
  // may have grown.
  useHistoryAfter(account?.balance, refresh);
  // The history is read seldom: the curve ends with the figures that stand above it.
  const now = useMemo(() => {
    // Built anew only when the account changes, so that other redraws hand the curve the same
    // object.
    if (!account) return undefined;
    const { server_time: time, balance, equity, floating_profit: floating } = account;
    return { time, balance, equity, floating };
  }, [account]);
  // A curve that has come stays, without a word about a later failure.
  return (
    <EquitySection answer={data} now={now} error={data ? undefined : error} waiting={t("Menyusun kurva dari riwayat…")}>
      <MissingHistory why={data?.why} />
    </EquitySection>
  );
}

/**
 * The list grows from 8 to 58, 108 and so on up to 458, and the last step is cut to 500.
 */
const FIRST_EVENTS = 8;
const MORE_EVENTS = 50;
/** As many as the tool answers. */
const MOST_EVENTS = 500;

/**
 * An event's data is loosely typed and need not name a symbol. Such events add nothing to the
 * result, and no events at all give an empty list. A symbol that occurs twice stays twice.
 */
const symbolsOf = (events: readonly ListedEvent[] = []) =>
  events.flatMap(({ data: { symbol } }) => (typeof symbol === "string" && symbol ? { symbol } : []));

/**
 * The lists need to know only whether a form is left open, not what has been typed into it.
 */
const isOpen = (edited: unknown): boolean => edited !== undefined;

function OverviewLists({ account }: { account: string }) {
  const tab = overviewTab.use();
  // `listed` keeps the rest of the answer: the summary, the error and the refresh that the table
  // calls after a change.
  const { positions, ...listed } = useListedPositions();
  const orders = useListedOrders(positions, 4000);
  // Asked for only while the pending tab is open, the one place that mentions conditional orders.
  // Without an answer the count is 0 and the link stays away.
  const waiting = useTool("list_automations", { kind: "conditional" }, 5000, tab === "pending").data;
  const conditionals = waiting?.conditional_orders.length ?? 0;
  const [eventCount, setEventCount] = useState(FIRST_EVENTS);
  // The limit is part of the question, so raising `eventCount` asks for a longer list.
  const events = useTool("get_events", { limit: eventCount }, 10_000);
  const { data: limits } = useTool("get_trade_limits", undefined, 30_000);
  // Taken over positions and orders together, so that both tables read from one set of digits.
  const digits = usePriceDigits(positions, orders.data?.orders);
  const clockOffset = useServerClockOffset();
  // Outside the events tab the list of symbols is empty, so none are looked up for it. The memo
  // keeps the same array until the tab or the answer changes.
  const eventDigits = useDigits(
    useMemo(() => symbolsOf(tab === "kejadian" ? events.data?.events : []), [tab, events.data]),
  );

  // When the last position closes while its form is open, this keeps the table in place so that
  // the row can still tell what happened. The orders below follow the same rule.
  const isPositionEdited = editedPosition.left(account).usePart(isOpen);
  const isOrderEdited = editedOrder.left(account).usePart(isOpen);
  const summary = listed.data?.summary;
  // The Record demands a panel for each tab, but only the chosen one is mounted. Under the events,
  // a full answer suggests that there are more: 8 rows for a limit of 8 bring the button, 5 rows
  // the closing note. Right after a click, the 8 old rows stand against a limit of 58, and `stale`
  // holds the note back until the new answer is there.
  const panels: Record<OverviewTab, ReactNode> = {
    posisi: (
      <>
        <List of={positions} isEdited={isPositionEdited} empty={t("Tidak ada posisi terbuka.")}>
          {(rows) => (
            <PositionsTable
              account={account}
              positions={rows}
              limits={limits}
              digits={digits}
              onChanged={listed.refresh}
            />
          )}
        </List>
        {/* Below, where it moves no other row under a click when it comes and goes. */}
        {listed.error && <ErrorText>{listed.error}</ErrorText>}
      </>
    ),
    pending: (
      <>
        <List of={orders.data?.orders} isEdited={isOrderEdited} empty={t("Tidak ada order pending.")}>
          {(rows) => (
            <PendingOrdersTable
              account={account}
              orders={rows}
              positions={positions}
              limits={limits}
              digits={digits}
              onChanged={orders.refresh}
            />
          )}
        </List>
        {conditionals > 0 && (
          <p>
            <a href="#/otomasi">{t("{n} order bersyarat menunggu", { n: conditionals })}</a>
          </p>
        )}
        {orders.error && <ErrorText>{orders.error}</ErrorText>}
      </>
    ),
    kejadian: (
      <List of={events.data?.events} empty={t("Belum ada kejadian tercatat.")}>
        {(rows) => (
          <>
            <ul>
              {rows.map((event) => (
                <EventRow
                  key={event.id}
                  event={event}
                  clockOffset={clockOffset}
                  digits={eventDigits[String(event.data.symbol)]}
                />
              ))}
            </ul>
            {rows.length >= eventCount && eventCount < MOST_EVENTS ? (
              <Button
                small
                className="overview-more"
                onClick={() => setEventCount(Math.min(MOST_EVENTS, eventCount + MORE_EVENTS))}
              >
                {t("Muat lagi")}
              </Button>
            ) : (
              // Of a new account, only the trades of the last weeks are recorded.
              !events.stale && (
                <p className="overview-more">{t("Trade yang lebih lama bisa dilihat di tab History MT5.")}</p>
              )
            )}
          </>
        )}
      </List>
    ),
  };
  // The sum line stands above the tabs and only for open positions; its numbers come from the
  // answer's summary, not from counting rows.
  return (
    <section className="overview-lists">
      {tab === "posisi" && summary !== undefined && summary.open_positions > 0 && (
        <p className="overview-lists-sum">
          {t("{n} posisi, {lots} lot", { n: summary.open_positions, lots: lotText(summary.total_lots) })}
        </p>
      )}
      <Tabs
        label={t("Daftar")}
        tabs={[
          { id: "posisi", label: <Counted name={t("Posisi")} rows={positions} /> },
          { id: "pending", label: <Counted name="Pending" rows={orders.data?.orders} /> },
          { id: "kejadian", label: t("Kejadian") },
        ]}
        value={tab}
        onChange={overviewTab.set}
      >
        {panels[tab]}
      </Tabs>
    </section>
  );
}

/**
 * An empty list is counted as 0, while an unanswered one shows the bare name.
 */
function Counted({ name, rows }: { name: string; rows: readonly unknown[] | undefined }) {
  return (
    <>
      {name} {rows && <span className="overview-lists-count">{rows.length}</span>}
    </>
  );
}

interface ListProps<Row> {
  /** None until the first answer. */
  of: readonly Row[] | undefined;
  /** A row's form is open, and tells it if that was the last. */
  isEdited?: boolean;
  empty: string;
  /**
   * Can be called with no rows at all, namely when `isEdited` holds the list open.
   */
  children(rows: readonly Row[]): ReactNode;
}

function List<Row>({ of: rows, isEdited = false, empty, children }: ListProps<Row>) {
  // Nothing is said before the first answer, as "no positions" would be a claim not yet known.
  if (!rows) return null;
  return rows.length > 0 || isEdited ? children(rows) : <EmptyLine>{empty}</EmptyLine>;
}
