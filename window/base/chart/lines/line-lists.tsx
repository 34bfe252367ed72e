/*
 * Renders the popover for whichever list is open in the hand's state, and a button that puts a
 * picked entry back into its group. The state holds just an id and an anchor. The crowd or group
 * behind that id is worked out anew on each render, so the rows fit the present scale. Choosing a
 * row writes back through `select` or `pick`, and both of these also close the list.
 */
import { type ReactNode, useLayoutEffect } from "react";
import { t } from "../../../../shared/i18n/t.ts";
import { formatNumber, lotText } from "../../format.ts";
import { aiConfirm } from "../../widgets/ai-marks.ts";
import { Button } from "../../widgets/button.tsx";
import { Icon } from "../../widgets/icons.tsx";
import { Popover } from "../../widgets/popover.tsx";
import type { ChartLine } from "../chart-line.ts";
import { type LineGroup, profitText } from "./group-lines.ts";
import type { RowCrowd } from "./rows.ts";
import { touchableParts } from "./touchable.ts";
import type { ChartLines, LinePartProps } from "./use-chart-lines.ts";

interface ListProps {
  lines: ChartLines;
  anchor: Element;
}

function List({
  lines,
  anchor,
  name,
  head,
  children,
}: ListProps & { name: string; head: string; children: ReactNode }) {
  // Clears the selection along with the list, since `select` writes both.
  const close = () => lines.hand.select(undefined);
  // Further than 330 px from the SVG's left edge the list is placed by its end, otherwise by its
  // start. With the SVG at 100 and the anchor at 500, 500 > 430 gives "bottom-end". An anchor
  // outside an SVG is measured from the window's left edge.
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

function CrowdList({ crowd: { rows }, ...list }: ListProps & { crowd: RowCrowd }) {
  const { hand, digits } = list.lines;
  const selected = hand.state.usePart((state) => state.selected);
  return (
    <List {...list} name={t("Entry yang berdekatan")} head={t("{n} entry berdekatan", { n: rows.length })}>
      {rows.map(({ line }) => (
        <li key={line.id} aria-current={line.owner === selected || undefined}>
          <b>{formatNumber(line.price, digits)}</b>
          <span>{line.label}</span>
          <Button small data-autofocus onClick={() => hand.select(line.owner)}>
            {t("PILIH")}
          </Button>
        </li>
      ))}
    </List>
  );
}

function MemberFacts({ member, lines: { lines, digits } }: { member: ChartLine; lines: ChartLines }) {
  // A missing volume reads as 0 lots, while a missing profit is left out; a profit of 0 counts as
  // a gain.
  const { owner, volume = 0, profit, tip } = member;
  // Sought by owner among all the chart's lines, as these levels are lines of their own. Those
  // with `hold` are passed over.
  const levels = lines.filter(
    (line) => line.owner === owner && !line.hold && (line.kind === "sl" || line.kind === "tp"),
  );
  return (
    <span>
      {lotText(volume)} lot
      {profit !== undefined && (
        <>
          , <span className={profit < 0 ? "loss" : "gain"}>{profitText(profit)}</span>
        </>
      )}
      {levels.map(({ kind, price }) => `, ${kind.toUpperCase()}\u00a0${formatNumber(price, digits)}`)}
      {tip && `, ${tip}`}
    </span>
  );
}

function GroupList({ group: { type, members }, ...list }: ListProps & { group: LineGroup }) {
  const { hand, digits } = list.lines;
  return (
    <List {...list} name={t("Order di kelompok {type}", { type })} head={`${type} ×${members.length}`}>
      {members.map((member) => (
        <li key={member.id}>
          <b>{formatNumber(member.price, digits)}</b>
          <MemberFacts member={member} lines={list.lines} />
          <Button small data-autofocus onClick={() => hand.pick(member.owner)}>
            {t("Tampilkan")}
          </Button>
        </li>
      ))}
    </List>
  );
}

function OpenList({ view, id, anchor, lines, actions }: LinePartProps & { id: string; anchor: Element }) {
  const { hand } = lines;
  const { onLineMove, onLineClose } = actions;
  const scale = view.scene.usePart((scene) => scene.scale);
  const { plotW } = view.scene.get().layout;
  // `onLineMove` has to go along: without it there are no rows, so no crowds, and an open crowd
  // list would close at once.
  const { crowds, groups } = touchableParts(lines, hand.state.get(), { onLineMove, onLineClose, scale, plotW });
  const crowd = crowds.find((one) => one.id === id);
  const group = groups.find((one) => one.id === id);

  // A zoom or a closed trade has taken them apart.
  const gone = !crowd && !group;
  // Runs after the render, since a component mustn't write to a store that others read while it
  // renders; a layout effect still comes before the browser paints. The selection stays, unlike
  // with the close button.
  useLayoutEffect(() => {
    if (gone) hand.state.patch({ list: undefined });
  }, [gone, hand]);

  if (crowd) return <CrowdList {...{ lines, anchor, crowd }} />;
  return group && <GroupList {...{ lines, anchor, group }} />;
}

/** What the lines show over the chart: the open list, and the way back into a group. */
export function LineLists(props: LinePartProps) {
  const { hand } = props.lines;
  // Two narrow parts, so that a pull, which rewrites `drag` at each step, doesn't render this
  // anew.
  const list = hand.state.usePart((state) => state.list);
  const picked = hand.state.usePart((state) => state.picked);
  return (
    <>
      {list && <OpenList key={list.id} {...props} {...list} />}
      {picked && (
        <Button small className="line-merge" onClick={() => hand.pick(undefined)} {...aiConfirm("position")}>
          {t("Gabungkan lagi ke kelompok")}
        </Button>
      )}
    </>
  );
}
