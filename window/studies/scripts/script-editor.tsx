import { useEffect, useState } from "react";
import type { Candle } from "../../../core/studies/records.ts";
import { SCRIPT_EXAMPLE, SCRIPT_HELP_TEXT } from "../../../shared/i18n/passages.ts";
import { t } from "../../../shared/i18n/t.ts";
import { because, toUser } from "../../../shared/refusals/refusals.ts";
import { failed, type IpcResult } from "../../../shared/result.ts";
import { actorNow, asActor } from "../../base/data/actor.ts";
import { callTool } from "../../base/data/call-tool.ts";
import { aiAllow } from "../../base/widgets/ai-marks.ts";
import { Button } from "../../base/widgets/button.tsx";
import { Dialog } from "../../base/widgets/dialog.tsx";
import { Field } from "../../base/widgets/field.tsx";
import { LimitedInput } from "../../base/widgets/limited-text.tsx";
import { CodeArea } from "./code-area.tsx";
import { versionOf } from "./crash-guard.ts";
import { draftOf, dropDraft, keepDraft } from "./drafts.ts";
import type { ScriptRunResult } from "./protocol.ts";
import { runErrorText, runScript } from "./run-script.ts";
import type { ChartScript } from "./script-study.ts";
import "./script-editor.css";

const MAX_CODE = 20_000;

interface ScriptEditorProps {
  /** None: a new one. */
  script: ChartScript | undefined;
  /** What it is tried on. */
  candles: readonly Candle[];
  onSave(id: number | undefined, name: string, code: string): Promise<IpcResult>;
  onClose(): void;
}

function statusOf(result: ScriptRunResult | undefined): string {
  if (!result)
    return t(
      "Script hanya membaca candle dan menggambar. Ia tidak bisa mengirim order, membuka file, atau memakai jaringan.",
    );
  if (!result.ok) return runErrorText(result);
  const { plots, pane, inputs } = result.out;
  return t("Berjalan baik: {n} plot{where}{inputs}.", {
    n: plots.length,
    where: pane ? t(", di pane sendiri") : t(", di atas harga"),
    inputs: inputs.length > 0 ? t(", {n} input", { n: inputs.length }) : "",
  });
}

/**
 * The name and the code as they are typed, and the version of the script on which that was begun. What isn't saved is
 * there again when the editor next opens.
 */
function useDraft(script: ChartScript | undefined) {
  const [first] = useState(() => ({
    of: script ? versionOf(script) : "",
    name: script?.name ?? "",
    code: script?.code ?? t(SCRIPT_EXAMPLE),
  }));
  const [kept] = useState(() => draftOf(first.of));
  const [of, setOf] = useState(kept?.of ?? first.of);
  const [{ name, code }, setTyped] = useState(kept ?? first);
  const changed = name !== first.name || code !== first.code;
  useEffect(() => {
    if (changed) keepDraft({ of, name, code });
    else dropDraft(of);
  }, [changed, of, name, code]);
  return {
    ...{ name, code, changed, of },
    /** The name and the code are still those of the kept draft. */
    restored: changed && name === kept?.name && code === kept.code,
    type: (typed: { name?: string; code?: string }) => setTyped((before) => ({ ...before, ...typed })),
    reset() {
      setTyped(first);
      dropDraft(of);
      setOf(first.of);
    },
    drop: () => dropDraft(of),
  };
}

/** Of the script as it is stored now; none when it can't be read, or is gone. */
async function storedVersion(id: number): Promise<string | undefined> {
  const answer = await callTool("list_chart_scripts").catch(failed);
  const stored = answer.ok ? answer.data.scripts.find((script) => script.id === id) : undefined;
  return stored && versionOf(stored);
}

/** Writes and tries a script. Only one that runs is saved. */
export function ScriptEditor({ script, candles, onSave, onClose }: ScriptEditorProps) {
  const draft = useDraft(script);
  const { name, code } = draft;
  const [tried, setTried] = useState<{ code: string; result: ScriptRunResult }>();
  const [problem, setProblem] = useState<string>();
  const [busy, setBusy] = useState(false);
  /** The version by somebody else that the user was told of, and may write over. */
  const [told, setTold] = useState<string>();
  const result = tried?.code === code ? tried.result : undefined;

  async function run(andSave: boolean) {
    if (busy) return;
    if (andSave && !name.trim()) return setProblem(t("Beri nama script dulu."));
    // The field itself cuts nothing: the end of a pasted script would be gone unnoticed.
    if (andSave && code.length > MAX_CODE) return setProblem(toUser(because("script_too_long", { most: MAX_CODE })));
    setProblem(undefined);
    setBusy(true);
    // Whoever saves is the actor, even if somebody else uses the window while the script runs.
    const actor = actorNow();
    const result = await runScript(code, candles, {});
    setTried({ code, result });
    const stored = andSave && result.ok && script ? await storedVersion(script.id) : undefined;
    if (stored !== undefined && stored !== draft.of && stored !== told) {
      setTold(stored);
      setBusy(false);
      return setProblem(
        t(
          "Script ini sudah diubah di tempat lain sejak Anda mulai menulis, mungkin oleh AI. Simpan lagi untuk menimpanya.",
        ),
      );
    }
    const saved = andSave && result.ok ? await asActor(actor, () => onSave(script?.id, name.trim(), code)) : undefined;
    setBusy(false);
    if (saved?.ok) {
      draft.drop();
      onClose();
    } else if (saved) setProblem(saved.error);
  }

  const isBad = problem !== undefined || result?.ok === false;
  const actions = (
    <>
      <output className={isBad ? "loss copyable" : result ? undefined : "muted"}>
        {problem ?? (draft.restored && !result ? t("Kode yang belum Anda simpan sudah dipulihkan.") : statusOf(result))}
      </output>
      {draft.restored && <Button onClick={draft.reset}>{t("Urungkan")}</Button>}
      <Button disabled={busy} onClick={() => void run(false)}>
        {t("Coba jalankan")}
      </Button>
      <Button kind="main" type="submit" disabled={busy}>
        {t("Simpan")}
      </Button>
    </>
  );
  return (
    <Dialog
      title={script ? t("Ubah script") : t("Script baru")}
      className="script-editor"
      // A press beside the dialog closes it only when no code would be lost.
      light={!draft.changed}
      closeButton
      onClose={onClose}
      onSubmit={() => void run(true)}
      actions={actions}
      ai={aiAllow("chart")}
    >
      <Field label={t("Nama")}>
        {(control) => (
          <LimitedInput
            {...control}
            data-autofocus
            autoComplete="off"
            most={60}
            placeholder={t("Misalnya Tren EMA")}
            value={name}
            onChange={({ target }) => draft.type({ name: target.value })}
          />
        )}
      </Field>
      <CodeArea
        code={code}
        faultyLine={result?.ok === false ? result.line : undefined}
        onChange={(code) => draft.type({ code })}
      />
      <details>
        <summary>{t("Yang bisa dipakai di script")}</summary>
        <pre className="copyable">{t(SCRIPT_HELP_TEXT)}</pre>
      </details>
    </Dialog>
  );
}
