/*
 * Renders, beside the chart, the lists from which the user chooses one trade among lines that lie
 * too close together, and a button that puts a picked trade back into its group. The hand's state
 * drives it all: its `list` holds the id and anchor of the open list, and the crowd or group of
 * that id is looked up afresh at each render, so that the rows follow the current scale. The
 * buttons answer through the hand alone, by selecting or picking an owner; nothing here sends an
 * order.
 */
import { type ReactNode, useLayoutEffect } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { useChart, useRepaint } from "../../base/chart/use-chart.ts";
import { formatNumber, lotText } from "../../base/format.ts";
import { aiConfirm } from "../../base/widgets/ai-marks.ts";
import { Button } from "../../base/widgets/button.tsx";
import { Icon } from "../../base/widgets/icons.tsx";
import { Popover } from "../../base/widgets/popover.tsx";
import { type LineGroup, profitText } from "./group-lines.ts";
import type { RowCrowd } from "./rows.ts";
import type { ShownTrades } from "./shown-trades.ts";
import type { TradeLine } from "./trade-line.ts";

const useDigits = (): number => useChart().scene.usePart(({ scale }) => scale.digits);

interface ListProps {
  trades: ShownTrades;
  anchor: Element;
}

function List({
  trades,
  anchor,
  name,
  head,
  children,
}: ListProps & { name: string; head: string; children: ReactNode }) {
  // Closing gives up the selection through the hand, rather than keeping an open or closed state
  // here.
  const close = () => trades.hand.select(undefined);
  // An anchor more than 330 px from the left edge of its chart gets the list aligned to its end,
  // any other to its start. Without a surrounding svg the distance is counted from the window's
  // edge.
  const atRight = anchor.getBoundingClientRect().x > (anchor.closest("svg")?.getBoundingClientRect().x ?? 0) + 330;
  return (
    <Popover
      label={name}
      anchor={anchor}
      placement={atRight ? "bottom-end" : "bottom-start"}
      className="line-list"
      onClose={close}
      ai={aiConfirm("position")}
    >
      <header>
        <b>{head}</b>
        <Button small kind="quiet" className="button-icon" aria-label={t("Tutup daftar")} onClick={close}>
          <Icon name="t-no" size={14} />
        </Button>
      </header>
      <ul>{children}</ul>
    </Popover>
  );
}

/** What tells entries of the same price and lots apart. */
function ownFacts({ owner, tip }: TradeLine, lines: ShownTrades["lines"], digits: number): string {
  // A level on hold is left out: its price is the one it is being dragged to, or one that still
  // waits for confirmation.
  const levels = lines.filter(
    (line) => line.owner === owner && !line.hold && (line.kind === "sl" || line.kind === "tp"),
  );
  // Each fact brings its own leading comma, so the result can follow a label directly: an SL and a
  // TP without a tip give two facts, and no facts give an empty string. The non-breaking space
  // keeps a price on the same row as its kind.
  return [...levels.map(({ kind, price }) => `${kind.toUpperCase()}\u00a0${formatNumber(price, digits)}`), tip]
    .filter(Boolean)
    .map((fact) => `, ${fact}`)
    .join("");
}

function CrowdList({ crowd: { members, rows }, ...list }: ListProps & { crowd: RowCrowd }) {
  const { hand } = list.trades;
  const digits = useDigits();
  const selected = hand.state.usePart((state) => state.selected);
  // The members include those of groups, which have no row of their own. One with a row can simply
  // be selected; one inside a group must be picked, which takes it out of the group so that it
  // gets its own line.
  const isSingle = ({ id }: TradeLine) => rows.some(({ line }) => line.id === id);
  return (
    <List {...list} name={t("Entry yang berdekatan")} head={t("{n} entry berdekatan", { n: members.length })}>
      {members.map((line) => (
        <li key={line.id} aria-current={line.owner === selected || undefined}>
          <b>{formatNumber(line.price, digits)}</b>
          <span>
            {line.label}
            {ownFacts(line, list.trades.lines, digits)}
          </span>
          <Button
            small
            data-autofocus
            onClick={() => (isSingle(line) ? hand.select(line.owner) : hand.pick(line.owner))}
          >
            {t("PILIH")}
          </Button>
        </li>
      ))}
    </List>
  );
}

function MemberFacts({ member, lines }: { member: TradeLine; lines: ShownTrades["lines"] }) {
  // Without a profit only the lots are shown. A profit of exactly zero is still written, with a
  // plus and in the colour of a gain.
  const { volume = 0, profit } = member;
  const digits = useDigits();
  return (
    <span>
      {lotText(volume)} lot
      {profit !== undefined && (
        <>
          , <span className={profit < 0 ? "loss" : "gain"}>{profitText(profit)}</span>
        </>
      )}
      {ownFacts(member, lines, digits)}
    </span>
  );
}

/**
 * Every button picks instead of selecting, since a group's members are painted as one line and
 * none can be handled before it is taken out.
 */
function GroupList({ group: { type, members }, ...list }: ListProps & { group: LineGroup }) {
  const { hand } = list.trades;
  const digits = useDigits();
  return (
    <List {...list} name={t("Order di kelompok {type}", { type })} head={`${type} ×${members.length}`}>
      {members.map((member) => (
        <li key={member.id}>
          <b>{formatNumber(member.price, digits)}</b>
          <MemberFacts member={member} lines={list.trades.lines} />
          <Button small data-autofocus onClick={() => hand.pick(member.owner)}>
            {t("Tampilkan")}
          </Button>
        </li>
      ))}
    </List>
  );
}

function OpenList({ trades, id, anchor }: ListProps & { id: string }) {
  const { hand, touchable } = trades;
  const { scene } = useChart();
  const scale = scene.usePart((now) => now.scale);
  const { crowds, groups } = touchable(scale, scene.get().geo, hand.state.get());
  const crowd = crowds.find((one) => one.id === id);
  const group = groups.find((one) => one.id === id);

  // If a zoom or a closed trade has taken the lines apart, there is nothing left to list.
  const gone = !crowd && !group;
  // The state is patched in an effect because a render mustn't change it, and in a layout effect
  // so that this happens before the browser paints.
  useLayoutEffect(() => {
    if (gone) hand.state.patch({ list: undefined });
  }, [gone, hand]);

  if (crowd) return <CrowdList {...{ trades, anchor, crowd }} />;
  return group && <GroupList {...{ trades, anchor, group }} />;
}

/** What the lines show over the chart: the open list, and the way back into a group. */
export function LineLists({ trades }: { trades: ShownTrades }) {
  const { hand } = trades;
  useRepaint(hand.state);
  const list = hand.state.usePart((state) => state.list);
  const picked = hand.state.usePart((state) => state.picked);
  const isDragging = hand.state.usePart((state) => state.drag !== undefined);
  return (
    <>
      {list && <OpenList key={list.id} trades={trades} {...list} />}
      {/* It would cover what the line under the hand says near the top. */}
      {picked && !isDragging && (
        <Button small className="line-merge" onClick={() => hand.pick(undefined)} {...aiConfirm("position")}>
          {t("Gabungkan lagi ke kelompok")}
        </Button>
      )}
    </>
  );
}
