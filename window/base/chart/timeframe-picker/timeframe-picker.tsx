/*
 * Puts quick buttons, a menu and typed entry side by side, all reporting through the same
 * onChange. The current timeframe belongs to the parent; the only state held here is whether the
 * menu is open. The stars come from the store that the menu changes, so a star set there appears
 * among the buttons at once.
 */
import { useState } from "react";
import { t } from "../../../../shared/i18n/t.ts";
import { Button } from "../../widgets/button.tsx";
import { Icon } from "../../widgets/icons.tsx";
import { SegmentedChoice } from "../../widgets/segmented-choice.tsx";
import { Tip } from "../../widgets/tip.tsx";
import { parseTimeframe, parseTimeframeList, timeframeParts } from "../timeframes.ts";
import { starredTimeframes } from "./lists.ts";
import { TimeframeMenu } from "./timeframe-menu.tsx";
import { TypedTimeframe } from "./typed-timeframe.tsx";
import "./timeframe-picker.css";

interface TimeframePickerProps {
  value: string;
  /** Gets the chosen timeframe's id in its normal form. */
  onChange(id: string): void;
}

/** Three ways to another timeframe: the starred ones as buttons, a menu of all, and typing it on the chart. */
export function TimeframePicker({ value, onChange }: TimeframePickerProps) {
  // The menu is mounted only while this is true, so its form starts empty at each opening.
  const [open, setOpen] = useState(false);
  // The current timeframe gets a button even without a star: stars M5 and H1 with M45 as the value
  // give M5, M45, H1. If it is starred too, it still appears once.
  const quick = parseTimeframeList([...starredTimeframes.use(), value]).map(({ id, label, factor }) => ({
    value: id,
    label,
    tip: factor > 1 ? t("{tf}, dirangkai dari {parts}", { tf: label, parts: timeframeParts(id) }) : undefined,
  }));

  return (
    <div className="timeframe-picker">
      <SegmentedChoice label={t("Timeframe")} value={value} options={quick} onChange={onChange} />
      <div className="timeframe-all">
        <Tip text={t("Semua timeframe")} named>
          <Button
            kind="quiet"
            className="button-icon"
            aria-label={t("Semua timeframe, sekarang {tf}", { tf: parseTimeframe(value)?.label ?? value })}
            aria-haspopup="dialog"
            aria-expanded={open}
            onClick={() => setOpen(!open)}
          >
            <Icon name="caret" size={18} />
          </Button>
        </Tip>
        {open && <TimeframeMenu value={value} onChange={onChange} onClose={() => setOpen(false)} />}
      </div>
      <TypedTimeframe onChange={onChange} />
    </div>
  );
}
