/*
 * Shows the pause of AI orders and the buttons that start, take over or end it. `press` calls a
 * tool and keeps only its error or the skipped tasks it reports; whether a pause is on is read
 * from `status` in the app context, so text and buttons change when that changes, not when the
 * call returns. `pausedText` puts the explanation together from who paused and why, and `DueTasks`
 * lists the tasks that the running pause skips.
 */
import { useRef, useState } from "react";
import { getLang, t } from "../../../shared/i18n/t.ts";
import { oneLine } from "../../../shared/one-line.ts";
import { quoted } from "../../../shared/outside-ai.ts";
import { aisText } from "../../../shared/refusals/permissions.ts";
import { failed } from "../../../shared/result.ts";
import type { AiPause } from "../../../shared/status.ts";
import { isSkippedInPause } from "../../account/armed.ts";
import { useApp } from "../../base/app-context.ts";
import { callTool } from "../../base/data/call-tool.ts";
import type { ToolAnswer } from "../../base/data/tools.ts";
import { useTool } from "../../base/data/use-tool.ts";
import { joined } from "../../base/joined.ts";
import { Button } from "../../base/widgets/button.tsx";
import { ErrorText } from "../../base/widgets/error-text.tsx";
import { SINGLE_PRESS } from "../../base/widgets/single-press.ts";
import { UnreachedOrders } from "../unreached-orders.tsx";
import { UnsavedHere } from "../unsaved-stop.tsx";
import "./emergency-stop.css";

const LOOK_MS = 5000;

const ordersUsedUp = () => t("Order bersyarat yang terpicu selama jeda habis terpakai.");

/**
 * `ais` matters in two places: for the names in the first sentence, and at the end, where exactly
 * one AI must be named before the text says how that AI can end the pause itself.
 */
export function pausedText({ by, ais, reason }: Omit<AiPause, "paused">): string {
  const names = aisText(ais, getLang());
  const byWhom = names ? t("Dijeda oleh {ai}", { ai: names }) : t("Dijeda oleh AI");
  // Its user's own press gives no reason.
  const byNoAi = reason ? t("Dijeda oleh ZUV") : t("Dijeda oleh Anda");
  const who = by === "ai" ? byWhom : byNoAi;
  // The sentence below adds its own full stop, so one at the end of the reason goes: "lunch." is
  // shown as "lunch".
  const told = reason.replace(/\.$/, "");
  // An AI's reason is shown as a quotation, the app's own as plain text. Without a reason this is
  // empty, and the full stop follows the name directly.
  const why = told && `: ${by === "ai" ? quoted(told) : told}`;
  const held = t(
    "AI di Terminal, Claude, dan AI Chat tidak bisa mengirim order, juga tidak bisa menutup atau mengubah posisi dan order, sampai dilanjutkan. Klik Anda sendiri tetap berjalan.",
  );
  // What its user writes to an outside AI nobody sees here.
  const endsItself = ais?.[0]?.startsWith("mcp")
    ? t("AI yang menjeda bisa melanjutkannya sendiri sampai sesinya berakhir, kecuali Anda mengambil alih jeda ini.")
    : t(
        "AI yang menjeda bisa melanjutkannya sendiri sampai Anda menulis lagi kepadanya atau sesinya berakhir, kecuali Anda mengambil alih jeda ini.",
      );
  const waiting = t("Order pending yang sudah menunggu masih bisa terisi.");
  // With `ais` of ["chat"] the last part is the sentence about writing to it again, with
  // ["mcp:Rook"] the one about its session. With none or several it is false, whatever
  // `endsItself` holds.
  return joined(" ", `${who}${why}.`, held, waiting, ordersUsedUp(), ais?.length === 1 && endsItself);
}

/**
 * A prompt can be long and have line breaks, so each is cut to one line to keep the list readable:
 * "#3 first task; #7 second task".
 */
const taskNames = (tasks: readonly { id: number; prompt: string }[]): string =>
  tasks.map(({ id, prompt }) => `#${id} ${oneLine(prompt, 100)}`).join("; ");

/**
 * An answer without the field gives undefined, so the next press that succeeds also clears the
 * list left by an earlier one.
 */
const skippedIn = (answer: ToolAnswer<"pause_trading" | "resume_trading">) =>
  "tasks_skipped" in answer ? answer.tasks_skipped?.tasks : undefined;

/** What the pause does to scheduled tasks. */
function DueTasks() {
  // Until the first answer is there the list is empty, and the component shows nothing.
  const all = useTool("list_automations", { kind: "task" }, LOOK_MS).data?.scheduled_tasks ?? [];
  // Where a task has `asks_ai`, that text is shown in place of its prompt; the default only steps
  // in when the field is undefined.
  const due = all.filter(isSkippedInPause).map(({ id, prompt, asks_ai = prompt }) => ({ id, prompt: asks_ai }));
  if (due.length === 0) return null;
  return (
    <p className="warn">
      {t("Tugas terjadwal yang waktunya tiba selama jeda dilewati, tidak disusulkan: {tasks}", {
        tasks: taskNames(due),
      })}
    </p>
  );
}

/** Pauses the orders of every AI on every account. It shows what the main process says, never what was only asked for. */
export function EmergencyStop() {
  const { status, accounts } = useApp();
  const pause = status?.aiPause;
  const paused = accounts.length > 1 ? t("Order AI dijeda di semua akun") : t("Order dari AI sedang dijeda");
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<string>();
  // Set from the answer to a press, not from `status`, so it can stay on screen after the pause
  // has ended. A press that fails leaves it as it was.
  const [skipped, setSkipped] = useState<ReturnType<typeof skippedIn>>();
  const told = useRef<HTMLDivElement>(null);
  const press = async (tool: "resume_trading" | "pause_trading") => {
    // `aria-disabled` on the buttons doesn't by itself stop a click, so a press during a running
    // call ends here.
    if (busy) return;
    // The other button takes this one's place: whoever presses Enter again in a fright mustn't undo what they did.
    told.current?.focus({ preventScroll: true });
    setBusy(true);
    setError(undefined);
    // A call that throws becomes a failed answer too. Otherwise `setBusy(false)` would be skipped
    // and the buttons would stay dead.
    const answer = await callTool(tool).catch(failed);
    if (answer.ok) setSkipped(skippedIn(answer.data));
    else setError(answer.error);
    setBusy(false);
  };
  // An empty string puts the `data-on` attribute there without a value, undefined leaves it out.
  return (
    <div id="jeda" data-listed={t("Tombol darurat")} className="emergency-stop" data-on={pause ? "" : undefined}>
      <div ref={told} role="status" tabIndex={-1}>
        <b>{pause ? paused : t("Tombol darurat")}</b>
        <p className="settings-hint">
          {pause
            ? pausedText(pause)
            : joined(
                " ",
                t(
                  "Menghentikan semua order baru dari AI (Terminal, Claude, AI Chat, Pantau, Tim) seketika, di semua akun. Posisi yang terbuka dan order yang sudah menunggu di broker tidak disentuh: AI juga tidak bisa menutup atau mengubahnya.",
                ),
                ordersUsedUp(),
                t("Tugas AI yang waktunya tiba dilewati."),
              )}
        </p>
        {pause && <DueTasks />}
        {skipped && (
          <p className="warn">
            {t("Tugas terjadwal ini dilewati selama jeda. Periksa apa yang masih perlu dikerjakan: {tasks}", {
              tasks: taskNames(skipped),
            })}
          </p>
        )}
      </div>
      <div className="emergency-stop-answers" {...SINGLE_PRESS}>
        {pause?.by === "ai" && (
          <Button kind="danger" aria-disabled={busy} onClick={() => void press("pause_trading")}>
            {t("Ambil alih jeda")}
          </Button>
        )}
        <Button
          key={pause ? "resume" : "pause"}
          kind={pause ? "plain" : "danger"}
          aria-disabled={busy}
          onClick={() => void press(pause ? "resume_trading" : "pause_trading")}
        >
          {pause ? t("Lanjutkan order AI") : t("Jeda order AI")}
        </Button>
      </div>
      {pause && <UnreachedOrders />}
      <UnsavedHere stop="pause" />
      {error && <ErrorText>{error}</ErrorText>}
    </div>
  );
}
