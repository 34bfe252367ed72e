/*
 * Draws grids into the chart's SVG: a bracket for each running one in view, and for a planned one
 * its band, order lines, stops, tags and handles. Prices become heights through `geo.y`, and a
 * dragged handle goes the other way through `geo.priceOfY`. The layer holds no plan of its own. A
 * drag or an arrow key makes a whole new plan with `moveGridEnd` and gives it to `onPlan`; the
 * picture follows when that plan comes back as a prop.
 */
import type { KeyboardEvent } from "react";
import { t } from "../../shared/i18n/t.ts";
import { axisClipId, type ChartGeometry } from "../base/chart/geometry.ts";
import { claimKey } from "../base/chart/view/pointer.ts";
import { useHeld } from "../base/chart/view/use-held.ts";
import { formatNumber, lotText } from "../base/format.ts";
import type { GridFormState } from "../base/order-draft.ts";
import { sideName } from "../base/type-name.ts";
import { gridKindLabel } from "./grid-kinds.ts";
import {
  type GridPlanView,
  type GridQuote,
  gridLastPrice,
  gridStartPrice,
  moveGridEnd,
  priceUnit,
} from "./grid-plan.ts";
import { isInPlot, labelledLegs, runningGridMarks, runningGridText, spanInPlot } from "./overlay-layout.ts";
import type { RunningGrid } from "./running-grid.ts";
import "./grid-side.css";
import "./grid-overlay.css";

interface PlannedProps {
  geo: ChartGeometry;
  axisW: number;
  plan: GridFormState;
  view: GridPlanView;
  quote: GridQuote;
  onPlan(plan: GridFormState): void;
}

/**
 * Optional for the layer, needed by `PlannedGrid`: the plan is drawn when all three are there and
 * it has at least one leg.
 */
type Planned = "plan" | "view" | "quote";
type GridOverlayProps = Omit<PlannedProps, Planned> &
  Partial<Pick<PlannedProps, Planned>> & { groups: readonly RunningGrid[] };

/** The chart's layer of grids: a bracket for each that runs, and every order of the one being planned. */
export function GridOverlay({ groups, plan, view, quote, ...rest }: GridOverlayProps) {
  return (
    <g className="grid-overlay">
      {runningGridMarks(groups, rest.geo).map(({ grid, x, top, bottom, labelY }) => (
        <g key={grid.grid_id} className="grid-mark" clipPath={`url(#${rest.geo.clipId})`} data-grid-side={grid.side}>
          <path d={`M${x + 5} ${top}H${x}V${bottom}h5`} />
          <text x={x + 8} y={labelY}>
            {runningGridText(grid)}
          </text>
        </g>
      ))}
      {plan && view && quote && view.legs.length > 0 && <PlannedGrid {...rest} {...{ plan, view, quote }} />}
    </g>
  );
}

/** The plan's card lies over the left edge; where there is room, the stops' tags stand beside it. */
const CARD_ROOM = 264;

/** A line of one pixel is sharp only in the middle of one. */
const sharp = (y: number) => Math.round(y) + 0.5;

function PlannedGrid(props: PlannedProps) {
  const { geo, axisW, plan, view, quote } = props;
  const { plotW, digits } = geo;
  // One height for each leg, those outside the plot included: `labelled` has the same indexes, so
  // nothing may be filtered out here.
  const ys = view.legs.map(({ price }) => geo.y(price));
  const band = spanInPlot(ys, geo);
  const labelled = labelledLegs(ys);
  // Undefined for a missing price as well as for one outside the plot, so one check is enough
  // below.
  const seenY = (price: number | undefined) =>
    price !== undefined && isInPlot(geo.y(price), geo) ? sharp(geo.y(price)) : undefined;
  // Each handle gets the opposite end as `other`, the one that `moveGridEnd` leaves in place. At
  // market the first end follows bid or ask and has no handle.
  const [start, end] = [gridStartPrice(plan, quote), gridLastPrice(plan, quote)];
  // Legs outside the plot are dropped, but `i` keeps their place in `ys`, which `labelled[i]`
  // relies on.
  const legs = view.legs.flatMap((leg, i) => (isInPlot(ys[i], geo) ? [{ ...leg, y: sharp(ys[i]), i }] : []));

  return (
    <g data-grid-side={plan.side}>
      {band && <rect className="grid-band" y={band.top} width={plotW} height={Math.max(1, band.bottom - band.top)} />}
      {(["sl", "tp"] as const).map((stop) => {
        const mode = plan[`${stop}Mode`];
        // In distance mode `view.input[stop]` holds a distance, not a price, so it may be turned
        // into a height in price mode alone.
        const sharedY = mode === "price" ? seenY(view.input[stop]) : undefined;
        // Here each leg has a stop price of its own and gets a short tick instead of a line across
        // the plot.
        const ownYs = mode === "distance" ? legs.flatMap((leg) => seenY(leg[stop]) ?? []) : [];
        return (
          <g key={stop} data-stop={stop}>
            <path className="grid-tick" d={ownYs.map((y) => `M${plotW - 220} ${y}h60`).join("")} />
            {sharedY !== undefined && (
              <>
                <path className="grid-line" d={`M0 ${sharedY}H${plotW}`} />
                <Tag x={plotW >= 2 * CARD_ROOM ? CARD_ROOM : 6} y={sharedY} width={92}>
                  {`${stop.toUpperCase()} ${formatNumber(view.input[stop], digits)}`}
                </Tag>
              </>
            )}
          </g>
        );
      })}
      {legs.map(({ n, type, y }) => (
        <path key={n} className="grid-line" data-leg={type} d={`M0 ${y}H${plotW}`} />
      ))}
      {legs
        .filter(({ i }) => labelled[i])
        .map(({ n, type, price, volume, y }) => (
          <g key={n} clipPath={`url(#${axisClipId(geo)})`}>
            <Tag x={plotW - 154} y={y} width={150}>
              {`#${n} ${type === "market" ? sideName(plan.side) : gridKindLabel(plan)} ${lotText(volume)}`}
            </Tag>
            <Tag filled x={plotW} y={y} width={axisW}>
              {formatNumber(price, digits)}
            </Tag>
          </g>
        ))}
      {!plan.atMarket && <Handle {...props} name={t("Order pertama grid")} price={start} other={end} />}
      <Handle {...props} name={t("Order terakhir grid")} price={end} other={start} />
    </g>
  );
}

/**
 * `y` is the middle of the tag. The box is set half a pixel in and made one narrower, so that its
 * edge is sharp too: at 6 with a width of 92 it runs from 6.5 to 97.5.
 */
function Tag(props: { x: number; y: number; width: number; filled?: boolean; children: string }) {
  const { x, y, width, filled, children } = props;
  return (
    <g className={filled ? "grid-tag grid-tag-filled" : "grid-tag"}>
      <rect x={x + 0.5} y={y - 10} width={width - 1} height={20} rx={3} />
      <text x={x + width / 2} y={y}>
        {children}
      </text>
    </g>
  );
}

/**
 * The fewest points that one press of an arrow key moves an end.
 */
const KEY_POINTS = 10;

function Handle({
  geo,
  plan,
  onPlan,
  name,
  price,
  other,
}: PlannedProps & { name: string; price: number; other: number }) {
  const moveTo = (to: number) => onPlan(moveGridEnd(plan, to, other, geo.digits, geo.tickSize));
  const held = useHeld(() => (event) => moveTo(geo.priceOfY(geo.local(event).py)));
  const step = (event: KeyboardEvent) => {
    // Other keys return before `claimKey`, so Tab still leaves the handle.
    if (event.key !== "ArrowUp" && event.key !== "ArrowDown") return;
    claimKey(event);
    // Less than a point for each gap would be rounded away.
    const points = Math.max(KEY_POINTS, plan.orders - 1);
    // With two digits and 21 orders, a press moves the end by 20 points, 0.20, and each of the 20
    // gaps by 0.01. With five orders the minimum applies: 10 points, 0.10.
    moveTo(price + (event.key === "ArrowUp" ? 1 : -1) * points * priceUnit(geo.digits, geo.tickSize));
  };
  const y = geo.y(price);
  // Outside the plot it is not drawn, but stays: a drag or a key that carried it there must be able to bring it back.
  return (
    <circle
      className="grid-handle"
      data-outside={!isInPlot(y, geo) || undefined}
      cx={geo.plotW - 176}
      cy={sharp(y)}
      r={7}
      role="slider"
      tabIndex={0}
      aria-label={name}
      aria-orientation="vertical"
      aria-valuenow={price}
      aria-valuetext={formatNumber(price, geo.digits)}
      onKeyDown={step}
      {...held}
    >
      <title>{t("Tarik untuk menggeser atau melebarkan grid")}</title>
    </circle>
  );
}
