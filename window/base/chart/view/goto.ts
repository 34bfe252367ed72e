import { t } from "../../../../shared/i18n/t.ts";
import { formatTime } from "../../format.ts";
import type { CandleChartProps } from "../props.ts";
import { barClock, displayTime } from "../scales/time-axis.ts";
import type { Camera, ViewScale } from "./camera.ts";
import { type ChartViewport, DATE_SHARE } from "./viewport.ts";

const GIVE_UP_MS = 8000;
/** So long a date is looked for in ever older pages; after that, what has come is shown, and the user told. */
const LOADING_MS = 5000;
const SPACING_SLACK = 0.2;

/** One of: `back` (with `spacing`), `all`, `at`, or `at` with `to`. Times are unix seconds of the broker's clock. */
export interface GotoRequest {
  /** A new value starts a new request. */
  key: number;
  at?: number;
  to?: number;
  /** Seconds before the newest bar. */
  back?: number;
  /** The whole loaded history. */
  all?: boolean;
  /** The bar length that the request is meant for; it waits until the chart has such candles. */
  spacing?: number;
  /** Other candles have come, and stay at `at` in this view: older ones are asked for until they reach back to it. */
  stays?: ViewScale;
}

interface GotoHost extends Pick<CandleChartProps, "timeZone" | "serverOffsetMs"> {
  canLoadMore?: boolean | null;
  onNeedHistory?: () => void;
  onNote?: (text: string) => void;
}

function viewportFor({ at, to, all, stays }: GotoRequest, from: number, camera: Camera): Partial<ChartViewport> {
  const { n, padRight } = camera.extent;
  if (all || at === undefined) return { span: n - from + padRight + 1, offset: -padRight, price: null };
  const { span } = stays ?? camera.viewport;
  const offset = n - from - (1 - DATE_SHARE) * span;
  if (stays) return { span, offset: Math.max(-padRight, offset), price: from > 0 ? stays.price : null };
  if (to === undefined) return { offset, price: null };
  const until = Math.min(n - 1 + padRight, Math.max(from + 2, camera.bars.indexOfTime(to)));
  return { span: until - from + 1, offset: n - until - 1, price: null };
}

/** Gives the function that works on the current request; it is called whenever the request or the candles changed. */
export function createGoto(camera: Camera): (request: GotoRequest, host: GotoHost, now: number) => void {
  let progress: { key: number; since: number; done: boolean; pages: number; askedAt?: number } | undefined;

  return (request, host, now) => {
    const { canLoadMore, onNeedHistory, onNote } = host;
    const { n, spacing, indexOfTime, timeOfIndex } = camera.bars;
    if (n < 2) return;
    if (progress?.key !== request.key) progress = { key: request.key, since: now, done: false, pages: 0 };
    const waited = now - progress.since;
    // Who has scrolled on meanwhile looks for something else.
    const left = progress.pages > 0 && request.at !== undefined && camera.date !== request.at;
    progress.done ||= !request.stays && (waited > GIVE_UP_MS || left);
    const oldest = timeOfIndex(0);
    // A quote or a new bar is not the page of history that was asked for. The first one only widens the polled window,
    // and until that has come, it isn't known whether there is more.
    const ended = !canLoadMore && progress.pages > 1;
    if (progress.done || (progress.askedAt === oldest && !ended)) return;
    if (request.spacing && Math.abs(spacing - request.spacing) > request.spacing * SPACING_SLACK) return;

    const target = request.all ? oldest : (request.at ?? timeOfIndex(n - 1) - (request.back ?? 0));
    camera.stop();
    camera.move(viewportFor(request, Math.max(0, indexOfTime(target)), camera), request.at);

    const goesOn = request.at !== undefined && waited <= (request.stays ? GIVE_UP_MS : LOADING_MS);
    if (target < oldest && canLoadMore && (progress.pages === 0 || goesOn)) {
      progress.askedAt = oldest;
      progress.pages++;
      onNeedHistory?.();
      return;
    }
    progress.done = true;
    if (target < oldest) {
      const start = displayTime(oldest, barClock(spacing, host));
      const isThisYear = start.startsWith(String(new Date().getFullYear()));
      const time = formatTime(start, isThisYear ? "moment" : "dated");
      onNote?.(t("Riwayat yang dimuat baru mulai {time}; chart menampilkan dari sana.", { time }));
    }
  };
}
