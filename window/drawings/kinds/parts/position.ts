import { t } from "../../../../shared/i18n/t.ts";
import { onTick } from "../../../../shared/on-tick.ts";
import { formatNumber } from "../../../base/format.ts";
import type { Kind, View } from "../kind.ts";
import { across, nearX, nearY, rectangle } from "./paths.ts";
import type { Label, Path, Picture } from "./picture.ts";

const NEW_BARS = 20;
/** Of the prices in view. */
const NEW_RISK = 0.08;
const NEW_REWARD_TO_RISK = 2;
/** The plot's right end, where the plus button rides on the crosshair. */
const END_PX = 32;
const CHARACTER_PX = 6;

export const signOf = (distance: number): string => (distance >= 0 ? "+" : "−");

function picture({ at, points, geo }: View, side: "Long" | "Short"): Picture {
  const [entry, stop, target] = points.map(({ p }) => p);
  const [entryY, stopY, targetY] = at.map(({ y }) => y);
  const left = Math.min(at[0].x, at[1].x);
  const right = Math.max(at[0].x, at[1].x, left + 30);
  const [from, to] = [nearX(geo, left), nearX(geo, right)];
  const price = (value: number) => formatNumber(value, geo.digits);

  const box = (y: number, color: string): Path => {
    const [a, b] = [nearY(geo, entryY), nearY(geo, y)];
    return { look: "outcome", d: rectangle(from, Math.min(a, b), to - from, Math.max(1, Math.abs(a - b))), color };
  };
  // Beside the newest bar there is no room for the texts: there they stand before the box.
  const label = (y: number, below: boolean, text: string): Label => {
    const cut = left <= geo.plotW && left + 6 + text.length * CHARACTER_PX > geo.plotW;
    return { x: left + (cut ? -6 : 6), y: below ? y + 13 : y - 6, text, look: "ink", ...(cut && { anchor: "end" }) };
  };
  const gain = (value: number) => (side === "Long" ? value - entry : entry - value);
  const outcome = (name: string, value: number, y: number) => {
    const away = Math.abs(value - entry);
    const distance = `${signOf(gain(value))}${price(away)} (${formatNumber((away / entry) * 100)}%)`;
    return label(y, y < entryY, `${name} ${price(value)} · ${distance}`);
  };
  // A box that begins at the newest bar ends out of sight, but its stop and target must be within reach.
  const gripX = Math.max(left, Math.min(right, geo.plotW - END_PX));
  const [risk, reward] = [-gain(stop), gain(target)];
  // No order can have a stop or target on the other's side.
  const isPossible = risk >= 0 && reward >= 0;
  const ratio = isPossible ? reward / (risk || Infinity) : Number.NaN;
  return {
    paths: [box(targetY, "var(--up)"), box(stopY, "var(--down)"), { look: "entry", d: across(from, to, entryY) }],
    labels: [
      outcome("TP", target, targetY),
      outcome("SL", stop, stopY),
      label(entryY, targetY >= entryY, `${side} ${price(entry)} · R:R ${formatNumber(ratio)}`),
    ],
    grips: [at[0], { x: gripX, y: stopY }, { x: gripX, y: targetY }],
  };
}

/** What a long and a short position have in common. Their points are entry, stop and target. */
export function position(side: "Long" | "Short"): Omit<Kind, "name" | "icon"> {
  return {
    hint: () => t("Klik di harga entry. Stop dan target muncul otomatis; tarik titiknya untuk mengatur."),
    picture: (view) => picture(view, side),
    placed(entry, geo) {
      const edge = Math.round(geo.timeOfIndex(geo.indexOfTime(entry.t) + NEW_BARS));
      const inView = Math.abs(geo.priceOfY(geo.top) - geo.priceOfY(geo.top + geo.plotH));
      // On a chart that spans many times the price, neither end may fall to zero.
      const risk = Math.min(inView * NEW_RISK, entry.p / (NEW_REWARD_TO_RISK + 1)) * (side === "Long" ? 1 : -1);
      const at = (away: number) => ({ t: edge, p: onTick(entry.p + away, geo.digits, geo.tickSize) });
      return [entry, at(-risk), at(risk * NEW_REWARD_TO_RISK)];
    },
    // Stop and target stay on one right edge.
    reshaped: (points, grip) =>
      grip === 0 ? points : points.map((point, i) => (i === 0 ? point : { ...point, t: points[grip].t })),
  };
}
