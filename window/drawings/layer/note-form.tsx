import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import { MAX_DRAWING_TEXT } from "../../../shared/drawings.ts";
import { t } from "../../../shared/i18n/t.ts";
import { useChart } from "../../base/chart/use-chart.ts";
import { within } from "../../base/chart/view/numbers.ts";
import { asActor } from "../../base/data/actor.ts";
import { AI_DENY } from "../../base/widgets/ai-marks.ts";
import { Button } from "../../base/widgets/button.tsx";
import { LimitedInput } from "../../base/widgets/limited-text.tsx";
import type { DrawingEditor } from "../editor.ts";
import { leftText, saveTypedText, typedText } from "../left-text.ts";
import { keepTool } from "../prefs.ts";
import { type NoteDraft, noteDraft } from "./note-draft.ts";
import "./note-form.css";

function NoteForm({ draft, editor }: { draft: NoteDraft; editor: DrawingEditor }) {
  const view = useChart();
  const { plotW, height } = view.scene.usePart(({ layout }) => layout);
  const [text, setText] = useState("");
  const field = useRef<HTMLInputElement>(null);
  const begun = useRef(draft);
  const ended = useRef(false);

  // A press elsewhere saves the note that is being written, and begins an empty one there.
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another place ends it
  useLayoutEffect(() => {
    const written = draft !== begun.current && save();
    begun.current = draft;
    setText("");
    if (written && !keepTool.get()) end();
  }, [draft]);

  // Focus the field a moment later: the press that opens the form, or a menu that closes, still moves the focus.
  // biome-ignore lint/correctness/useExhaustiveDependencies: a press at another place takes the focus too
  useEffect(() => {
    const timer = setTimeout(() => field.current?.focus());
    return () => clearTimeout(timer);
  }, [draft]);

  // The form also goes with its chart: on another screen, account or arrangement. What was typed is meant to stay.
  // It is the user's, also where an AI has led away from here.
  const onLeave = useEffectEvent(() => ended.current || asActor(undefined, save));
  useEffect(() => () => void onLeave(), []);

  function type(typed: string) {
    setText(typed);
    const { point, editor: own } = begun.current;
    const { symbol, account } = own.drawings;
    const note = { symbol, kind: "note" as const, points: [point], text: typed };
    typedText.left(account).set(typed.trim() ? note : undefined);
  }

  function close() {
    ended.current = true;
    typedText.forget(begun.current.editor.drawings.account);
    noteDraft.set(null);
    view.focus();
  }

  function end() {
    close();
    if (!keepTool.get()) editor.pick(null);
  }

  function save(): boolean {
    const { point, editor: own } = begun.current;
    if (text.trim()) void own.create({ kind: "note", points: [point], text: leftText(text) });
    typedText.forget(own.drawings.account);
    return text.trim() !== "";
  }

  return (
    <form
      className="chart-note chart-card"
      style={{ left: within(draft.x + 8, 4, plotW - 250), top: within(draft.y - 16, 4, height - 80) }}
      onSubmit={(event) => {
        event.preventDefault();
        save();
        end();
      }}
      {...AI_DENY}
    >
      <LimitedInput
        ref={field}
        aria-label={t("Isi catatan")}
        placeholder={t("Tulis catatan, lalu Enter")}
        most={MAX_DRAWING_TEXT}
        value={text}
        onChange={(event) => type(event.target.value)}
        onKeyDown={(event) => {
          if (event.key !== "Escape") return;
          event.preventDefault();
          close();
          editor.pick(null);
        }}
      />
      <Button small kind="main" type="submit">
        {t("Simpan")}
      </Button>
    </form>
  );
}

/** `editor` is that of the chart as it is now. */
export function OpenNoteForm({ editor }: { editor: DrawingEditor }) {
  const draft = noteDraft.use();
  const { symbol, account } = editor.drawings;
  useEffect(() => () => noteDraft.set(null), []);
  useEffect(() => {
    if (symbol && !noteDraft.get()) void saveTypedText(account);
  }, [symbol, account]);
  return draft && <NoteForm draft={draft} editor={editor} />;
}
