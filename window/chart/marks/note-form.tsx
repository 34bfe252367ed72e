/*
 * Shows a small form at a place on the chart and turns the typed text into a note drawing there.
 * Enter or the button submits, Escape gives up; both close the form and hand the focus back to the
 * chart view. The text lives only in the form until it is submitted.
 */
import { useEffect, useRef, useState } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { AI_DENY } from "../../widgets/ai-marks.ts";
import { Button } from "../../widgets/button.tsx";
import type { ChartPoint } from "../geometry.ts";
import type { ChartDraw } from "../props.ts";
import type { ChartView } from "../view/chart-view.ts";
import { within } from "../view/numbers.ts";

/**
 * `point` is where the note is anchored on the chart; `x` and `y` only place the form beside it.
 */
export interface NotePlace {
  point: ChartPoint;
  x: number;
  y: number;
}

interface NoteFormProps {
  view: ChartView;
  place: NotePlace;
  draw: ChartDraw;
  onClose: () => void;
}

export function NoteForm({ view, place, draw, onClose }: NoteFormProps) {
  const { plotW, height } = view.scene.usePart((scene) => scene.layout);
  const [text, setText] = useState("");
  const field = useRef<HTMLInputElement>(null);

  // A moment later: the press that opens the form is still to move the focus, and so is a menu that closes.
  // biome-ignore lint/correctness/useExhaustiveDependencies: a press at another place takes the focus too
  useEffect(() => {
    // Without a delay given, it still runs only after the current event is handled. The cleanup
    // drops it if the form closes or moves first.
    const timer = setTimeout(() => field.current?.focus());
    return () => clearTimeout(timer);
  }, [place]);

  function close() {
    onClose();
    view.focus();
  }

  return (
    <form
      className="chart-note chart-card"
      style={{ left: within(place.x + 8, 4, plotW - 250), top: within(place.y - 16, 4, height - 80) }}
      onSubmit={(event) => {
        // Otherwise the browser would submit the form itself and reload the page. Blank text
        // creates nothing, but closes the form all the same.
        event.preventDefault();
        if (text.trim()) draw.onCreate({ kind: "note", points: [place.point], text: text.trim() });
        close();
        if (!draw.keep) draw.onToolEnd();
      }}
      {...AI_DENY}
    >
      <input
        ref={field}
        aria-label={t("Isi catatan")}
        placeholder={t("Tulis catatan, lalu Enter")}
        maxLength={200}
        value={text}
        onChange={(event) => setText(event.target.value)}
        onKeyDown={(event) => {
          // Escape ends the tool even when `draw.keep` is set; submitting then leaves it on for
          // the next note.
          if (event.key !== "Escape") return;
          event.preventDefault();
          close();
          draw.onToolEnd();
        }}
      />
      <Button small kind="main" type="submit">
        {t("Simpan")}
      </Button>
    </form>
  );
}
