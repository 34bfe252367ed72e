import { memo, type ReactElement, type RefObject, type SyntheticEvent, useEffect, useEffectEvent, useRef } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { useApp } from "../../base/app-context.ts";
import { useTool } from "../../base/data/use-tool.ts";
import { formatNumber } from "../../base/format.ts";
import { useAccountKey } from "../../base/state/account-key.ts";
import { aiAllow } from "../../base/widgets/ai-marks.ts";
import { Button, IconButton } from "../../base/widgets/button.tsx";
import { Icon } from "../../base/widgets/icons.tsx";
import { isPress, type Keys } from "../../base/widgets/keys.ts";
import { Tip } from "../../base/widgets/tip.tsx";
import { priceNow } from "../../candles/quote-feed.ts";
import { QuoteCell } from "../../candles/quote-views.tsx";
import { useMarket } from "../context.tsx";
import { type Slot, slotTimeframe } from "./arrangement.ts";
import { ActiveRoom, useCellRoom } from "./cell.ts";
import { ChartSlot } from "./chart-slot.tsx";
import { activateChart, changeSlot, closeChart, mayMean, toggleMaxed } from "./multi-chart.ts";
import { placeOf } from "./places.ts";
import { SlotPickers } from "./slot-pickers.tsx";
import { FramePlace } from "./use-sync-props.ts";
import "./slot-frame.css";

const QUOTE_MS = 2000;
const SLOW_QUOTE_MS = 5000;

interface ChartSlotFrameProps extends Slot {
  id: string;
  index: number;
  active: boolean;
  maxed: boolean;
  /** There are many charts, and each asks less often. */
  slow: boolean;
  /** The screen's full chart; without it the frame draws a lighter one of its own. */
  plot: ReactElement | null;
}

function ActivePrice() {
  const { symbol, digits } = useMarket();
  return <QuoteCell symbol={symbol} field="bid" digits={digits} />;
}

const focusChart = (body: HTMLElement | null) =>
  body?.querySelector<SVGElement>(".chart-surface")?.focus({ preventScroll: true });

/**
 * The chart that had the keyboard is replaced when the active one changes: the keys go on in the new one. So do those that a
 * press or a dialog brings to where it was.
 */
function useKeysFollow(body: RefObject<HTMLElement | null>, full: boolean): void {
  const was = useRef(full);
  useEffect(() => {
    const { activeElement } = document;
    const isFree = activeElement === document.body || activeElement === body.current;
    if (full && !was.current && isFree) focusChart(body.current);
    was.current = full;
  }, [body, full]);
  useEffect(() => {
    const frame = body.current;
    const follow = () => focusChart(frame);
    frame?.addEventListener("focus", follow);
    return () => frame?.removeEventListener("focus", follow);
  }, [body]);
}

const DRAWING_KEYS: readonly Keys[] = ["Mod+Z", "Mod+Shift+Z", "Mod+Y", "Mod+C", "Mod+V", "Mod+D"];

/** A digit begins a timeframe. Alt+R is each chart's own. */
function isShortcut(event: KeyboardEvent): boolean {
  const { key, code, altKey, shiftKey, ctrlKey, metaKey } = event;
  if (ctrlKey || metaKey) return DRAWING_KEYS.some((keys) => isPress(keys, event));
  if (isPress("Alt+R", event)) return false;
  return altKey || shiftKey
    ? code.startsWith("Key") || isPress("Alt+Enter", event)
    : /^(\d|Delete|Backspace)$/.test(key);
}

/**
 * Shortcuts act on the active chart. The first one that is pressed on another only makes that the active one, or it would
 * change or delete something where its user isn't. The digit of a timeframe counts at once, as the rest follows it, and so
 * does what opens the alert form, which names its chart.
 */
function useOwnShortcuts(body: RefObject<HTMLElement | null>, active: boolean, activate: () => void): void {
  const onKey = useEffectEvent((event: KeyboardEvent) => {
    if (!(event.target instanceof Node && body.current?.contains(event.target)) || !isShortcut(event)) return;
    if (!/^\d$/.test(event.key) && !isPress("Alt+A", event)) {
      event.preventDefault();
      event.stopImmediatePropagation();
    }
    activate();
  });
  useEffect(() => {
    if (active) return;
    addEventListener("keydown", onKey, true);
    return () => removeEventListener("keydown", onKey, true);
  }, [active]);
}

/**
 * The note that the active chart's symbol isn't allowed stands above the charts. It comes, or gives its room back, once the
 * pointer has left them: else they would move under it.
 */
function holdNote(): void {
  const notes = document.querySelector<HTMLElement>(".mk-notes");
  const charts = document.querySelector(".mk-charts:hover");
  if (!notes || !charts || notes.style.minHeight) return;
  notes.style.minHeight = `${notes.getBoundingClientRect().height}px`;
  notes.toggleAttribute("data-held", notes.querySelector(".allow-symbol") === null);
  const letGo = () => {
    notes.style.removeProperty("min-height");
    notes.removeAttribute("data-held");
  };
  charts.addEventListener("pointerleave", letGo, { once: true });
}

/** One chart of several, under a head that names it. */
export const ChartSlotFrame = memo(function ChartSlotFrame(props: ChartSlotFrameProps) {
  const { index, id, symbol, tf, active, maxed, slow, plot } = props;
  const account = useAccountKey();
  const body = useRef<HTMLDivElement>(null);
  const room = useCellRoom(body);
  const { connected, hasPrices } = useApp();
  const live = connected && room !== "unseen" && !plot;
  const info = useTool("get_symbol_info", { symbol }, slow ? SLOW_QUOTE_MS : QUOTE_MS, live);
  const quote = info.stale ? undefined : info.data;
  const bid = hasPrices ? priceNow(info, undefined)?.bid : undefined;
  useKeysFollow(body, plot !== null);
  useOwnShortcuts(body, active, () => activateChart(index));
  const maxLabel = maxed ? t("Kembalikan semua chart") : t("Perbesar chart ini");

  const onPress = ({ target }: SyntheticEvent) => {
    if (active || !(target instanceof Element) || target.closest(".mk-frame-head :is(button, .popover)")) return;
    holdNote();
    activateChart(index);
  };
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for a form's fields
    <div
      className="mk-frame"
      role="group"
      aria-label={`Chart ${index + 1}: ${symbol} ${slotTimeframe(tf).label}`}
      aria-current={active}
      data-active={active ? "" : undefined}
      onPointerDownCapture={onPress}
      onKeyDown={(event) => {
        if (event.key === "Enter" && !event.altKey) onPress(event);
        // The chart has taken the key.
        else if (event.defaultPrevented) mayMean(symbol);
      }}
    >
      <div className="mk-frame-head" {...aiAllow("chart")}>
        <SlotPickers slot={{ symbol, tf }} onSlot={(change) => changeSlot(index, change)} />
        <span className="mk-frame-price">{plot ? <ActivePrice /> : formatNumber(bid, quote?.digits)}</span>
        <Tip text={`${maxLabel} (Alt+Enter)`}>
          <Button
            kind="quiet"
            small
            className="button-icon"
            aria-label={maxLabel}
            aria-pressed={maxed}
            onClick={() => toggleMaxed(index)}
          >
            <Icon name={maxed ? "restore" : "maximise"} size={14} />
          </Button>
        </Tip>
        <IconButton small label={t("Tutup chart ini")} onClick={() => closeChart(index)}>
          <Icon name="t-no" size={14} />
        </IconButton>
      </div>
      <div ref={body} className="mk-frame-body" tabIndex={-1} onWheel={() => mayMean(symbol)}>
        <FramePlace value={placeOf(account, id)}>
          {plot ? (
            <ActiveRoom value={room}>{plot}</ActiveRoom>
          ) : (
            <ChartSlot
              key={`${symbol} ${tf}`}
              quoteError={info.error}
              narrow={room === "narrow"}
              {...{ id, symbol, tf, live, slow, quote, bid }}
            />
          )}
        </FramePlace>
      </div>
    </div>
  );
});
