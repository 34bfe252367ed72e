import { useEffect, useLayoutEffect, useRef, useState } from "react";
import { t } from "../../../../shared/i18n/t.ts";
import { AI_DENY } from "../../widgets/ai-marks.ts";
import { Button } from "../../widgets/button.tsx";
import type { ChartPoint } from "../geometry.ts";
import type { ChartDraw } from "../props.ts";
import type { ChartView } from "../view/chart-view.ts";
import { within } from "../view/numbers.ts";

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
  // The chart under the form may change its symbol while the user writes.
  const begun = useRef({ point: place.point, create: draw.onCreate });

  // A press elsewhere ends what is being written; it doesn't carry it there.
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another place ends it
  useLayoutEffect(() => {
    const written = place.point !== begun.current.point && save();
    begun.current = { point: place.point, create: draw.onCreate };
    setText("");
    if (written && !draw.keep) end();
  }, [place]);

  // A moment later: the press that opens the form is still to move the focus, and so is a menu that closes.
  // biome-ignore lint/correctness/useExhaustiveDependencies: a press at another place takes the focus too
  useEffect(() => {
    const timer = setTimeout(() => field.current?.focus());
    return () => clearTimeout(timer);
  }, [place]);

  function close() {
    onClose();
    view.focus();
  }

  function end() {
    close();
    if (!draw.keep) draw.onToolEnd();
  }

  function save(): boolean {
    const { point, create } = begun.current;
    if (text.trim()) create({ kind: "note", points: [point], text: text.trim() });
    return text.trim() !== "";
  }

  return (
    <form
      className="chart-note chart-card"
      style={{ left: within(place.x + 8, 4, plotW - 250), top: within(place.y - 16, 4, height - 80) }}
      onSubmit={(event) => {
        event.preventDefault();
        save();
        end();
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
