/*
 * Marks releases on the chart and opens a card for the mark that is hovered or pressed.
 * `useNewsLayer` makes the store that ties the two together: the marks write to it and
 * `OpenNewsCard` shows what it holds. Hovering opens an unpinned card that goes with the pointer,
 * while a click or key pins it until it is closed. The painting and the marks' hit areas both take
 * their places from `placedNews`.
 */
import { useEffect, useMemo, useRef, useState } from "react";
import { t } from "../../../shared/i18n/t.ts";
import type { ChartGeometry } from "../../base/chart/geometry.ts";
import type { ChartLayer } from "../../base/chart/layer.ts";
import { useChart } from "../../base/chart/use-chart.ts";
import { within } from "../../base/chart/view/numbers.ts";
import { claimKey, keepFromPlot } from "../../base/chart/view/pointer.ts";
import { remembered } from "../../base/chart/view/remembered.ts";
import { usePressOutside } from "../../base/chart/view/use-press-outside.ts";
import { type Store, store } from "../../base/state/store.ts";
import { useLayer } from "../../base/widgets/layers.ts";
import { NewsCard } from "./news-card.tsx";
import { groupNews, type NewsGroup, type NewsItem, placedNews } from "./news-groups.ts";
import { paintNews } from "./paint-news.ts";
import "./news-layer.css";

const CARD_W = 290;

interface OpenCard extends NewsGroup {
  pinned: boolean;
}

type NewsCardStore = Store<OpenCard | null>;

/**
 * Leaves a pinned card as it is, so a pointer that leaves a mark can't close what was pinned.
 */
const hideUnpinned = (card: NewsCardStore) => card.update((open) => (open?.pinned ? open : null));

function NewsMark({ group, bottom, card }: { group: NewsGroup; bottom: number; card: NewsCardStore }) {
  const { x, items } = group;
  const what = items.length > 1 ? t("{n} rilis berita", { n: items.length }) : t("Rilis berita");
  // Replaces whatever card is open, also one pinned at another mark.
  const pin = () => card.set({ ...group, pinned: true });
  // Compares the time of the first release, because `groupNews` makes new group objects at each
  // render and the objects themselves would no longer match.
  const isPinned = () => card.get()?.pinned && card.get()?.items[0].t === items[0].t;
  return (
    // biome-ignore lint/a11y/useSemanticElements: SVG has no button
    <g
      className="chart-news-mark"
      transform={`translate(${x} ${bottom})`}
      role="button"
      tabIndex={0}
      aria-label={`${what}: ${items.map((item) => item.label).join("; ")}`}
      onPointerEnter={() => card.update((open) => (open?.pinned ? open : { ...group, pinned: false }))}
      onPointerLeave={() => hideUnpinned(card)}
      onPointerDown={keepFromPlot}
      onClick={() => (isPinned() ? card.set(null) : pin())}
      onKeyDown={(event) => {
        // An SVG group has no key handling of its own, so Enter and Space are handled here. Unlike
        // a click, they leave a pinned card open.
        if (event.key !== "Enter" && event.key !== " ") return;
        claimKey(event);
        pin();
      }}
    >
      <rect className="chart-hit" x={-9} y={-30} width={18} height={32} rx={4} />
      {items.length > 1 && (
        <>
          <circle cy={-20} r={8} />
          <text y={-20}>{items.length}</text>
        </>
      )}
    </g>
  );
}

interface LayerProps {
  items: readonly NewsItem[];
  card: NewsCardStore;
}

function NewsMarks({ items, card }: LayerProps) {
  const { scene } = useChart();
  const { plotW, plotBottom } = scene.usePart(({ layout }) => layout);
  const { barAt } = scene.usePart(({ bars }) => bars);
  const { x } = scene.usePart(({ win }) => win);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the card goes when its mark moves away under the pointer
  useEffect(() => () => hideUnpinned(card), [card, x]);
  // Releases of one time have the same x and so fall into one group, which makes the first one's
  // time a unique key.
  return groupNews(items, { x, barAt, plotW }).map((group) => (
    <NewsMark key={group.items[0].t} group={group} bottom={plotBottom} card={card} />
  ));
}

function OpenNewsCard({ card }: Pick<LayerProps, "card">) {
  const { scene } = useChart();
  const offsetMs = scene.usePart(({ props }) => props.serverOffsetMs);
  const open = card.use();
  const { plotW, plotBottom, height } = scene.usePart(({ layout }) => layout);
  // False while no card is open. The hooks below must run in each render, so they stand before the
  // early return and get this value.
  const pinned = open?.pinned ?? false;
  const ref = useRef<HTMLDivElement>(null);
  useLayer("beside", ref, () => card.set(null), pinned);
  usePressOutside(".chart-news, .chart-news-mark", () => card.set(null), pinned);

  if (!open) return null;
  // Pixels kept free above the plot's bottom. The count's circle reaches up 28, its centre at 20
  // plus a radius of 8, so 34 clears it.
  const lift = open.items.length > 1 ? 34 : 20;
  // Room on either side of the plot's bottom. With the bottom at 100, a height of 400 and one
  // release, 80 are above and 300 below, so the card hangs from 104 and is at most 292 high.
  const [above, below] = [plotBottom - lift, height - plotBottom];
  // Above a low plot the card would be cut off, so it hangs below, over the panes.
  const place =
    below > above ? { top: plotBottom + 4, maxHeight: below - 8 } : { bottom: below + lift, maxHeight: above - 4 };
  return (
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: both of its roles take a name
    <div
      ref={ref}
      className="chart-news chart-card"
      role={pinned ? "dialog" : "status"}
      aria-label={t("Rilis berita")}
      style={{
        left: within(open.x - CARD_W / 2, 0, Math.max(0, plotW - CARD_W)),
        width: CARD_W,
        ...place,
      }}
    >
      <NewsCard items={open.items} offsetMs={offsetMs} pinned={pinned} onClose={() => card.set(null)} />
    </div>
  );
}

/** Releases on the chart: each is marked at its time, and the mark under the pointer opens its card. */
export function useNewsLayer(items: readonly NewsItem[] | undefined): ChartLayer {
  // Kept in state and not in the memo below, so that an open card outlives a new list of items.
  const [card] = useState(() => store<OpenCard | null>(null));
  return useMemo(() => {
    const layer: ChartLayer = { id: "news", cards: <OpenNewsCard card={card} /> };
    // Without releases there is nothing to paint or press, but the card stays part of the layer.
    if (!items?.length) return layer;
    // Made anew with each list, so places worked out for old releases aren't used for new ones.
    const placed = remembered((geo: ChartGeometry) => placedNews(items, geo));
    return {
      ...layer,
      painting: { front: (easel, { geo, layout }) => paintNews(easel, placed(geo), geo.top, layout.plotBottom) },
      handles: <NewsMarks items={items} card={card} />,
    };
  }, [items, card]);
}
