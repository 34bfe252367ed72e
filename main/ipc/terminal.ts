/*
 * Connects the window's terminal channels to the terminal host and keeps the AI bookkeeping in
 * step with them. Input flows from the window through checks into terminal, and ai learns of it
 * only once the host has taken it. Requests that can fail run inside attempt, so a thrown error
 * reaches the window as a failed result. Starting an AI also waits for context.started.
 */
import { AI_CLIS } from "../../shared/ai-clients.ts";
import { CH } from "../../shared/channels.ts";
import { t } from "../../shared/i18n/t.ts";
import { failed } from "../../shared/result.ts";
import type { AiGovernance } from "../ai/governance.ts";
import type { TerminalHost } from "../terminal/host.ts";
import { attempt, type Ipc } from "./ipc.ts";

/**
 * Counted in UTF-16 units. Input of exactly 1,000,000 passes; anything longer is dropped whole,
 * not cut.
 */
const MAX_INPUT = 1_000_000;

interface TerminalIpcContext {
  terminal: TerminalHost;
  ai: Pick<AiGovernance, "typed" | "asked" | "sessionOfTask">;
  /** Settled when every service has started or failed. */
  started: Promise<void>;
  log: (...parts: unknown[]) => void;
}

const unsentText = () =>
  new Error(
    t(
      "Di baris sesi ini masih ada teks yang belum dikirim. Kirim dengan Enter atau kosongkan dengan Ctrl+U, lalu coba lagi.",
    ),
  );

/** The sessions of the terminal panel. */
export function registerTerminalIpc(ipc: Ipc, context: TerminalIpcContext): void {
  const { terminal, ai, log } = context;
  ipc.handle(CH.termWaiting, () => ({ ok: true, data: terminal.waiting() }));
  ipc.handle(CH.termAdopt, (id) => ({ ok: true, data: terminal.adopt(id as number) ?? null }));
  ipc.handle(CH.termOfTask, (task) => ({ ok: true, data: ai.sessionOfTask(task as number) ?? null }));
  ipc.handle(CH.termOpen, async (cols, rows) => {
    const opened = await attempt(() => ({
      id: terminal.open(Number(cols), Number(rows)),
      workspace: terminal.workspace,
    }));
    if (opened.ok) return opened;
    log("terminal open failed:", opened.error);
    return failed(t("Terminal tidak bisa dibuka di komputer ini: {error}", { error: opened.error }));
  });
  ipc.on(CH.termWrite, (id, data) => {
    // This channel gives no answer, so unfit input just ends here.
    if (typeof data !== "string" || data.length > MAX_INPUT) return;
    // Asked before the write, so that it tells of the line as it stood before this input. A lone
    // "\r" counts as words only if a draft was there; "yes\r" counts without asking.
    const inWords = data !== "\r" || terminal.hasDraft(id as number);
    if (!terminal.write(id as number, data)) return;
    ai.typed(id as number);
    // A carriage return anywhere in the data counts as sending, so a pasted text with one inside
    // does too.
    if (data.includes("\r")) ai.asked(id as number, inWords);
  });
  ipc.on(CH.termResize, (id, cols, rows) => terminal.resize(id as number, Number(cols), Number(rows)));
  // A length that isn't a number, such as "abc", gives NaN and is passed on as 0.
  ipc.on(CH.termTaken, (id, length) => terminal.taken(id as number, Number(length) || 0));
  ipc.handle(CH.termAsk, (id, prompt) => {
    if (typeof id !== "number" || typeof prompt !== "string") return failed("bad request");
    return attempt(() => {
      const asked = terminal.ask(id, prompt);
      // Only "typed" is reported to ai. "asks" and "draft" become errors for the user, and other
      // outcomes go back to the window as they are.
      if (asked === "typed") ai.asked(id);
      if (asked === "asks") throw new Error(t("AI di sesi ini menunggu jawaban Anda. Jawab dulu, lalu kirim lagi."));
      if (asked === "draft") throw unsentText();
      return asked;
    });
  });
  ipc.handle(CH.termClose, (id) => {
    ai.typed(id as number);
    terminal.close(id as number);
  });
  ipc.handle(CH.termAgents, (fresh) => attempt(() => terminal.agents(fresh === true)));
  ipc.handle(CH.termStart, (id, name, prompt) => {
    // Looked up in the list instead of cast, so a name that isn't in AI_CLIS is refused before
    // anything is touched.
    const agent = AI_CLIS.find((one) => one === name);
    if (typeof id !== "number" || !agent) return failed("bad request");
    return attempt(async () => {
      // Comes before ai.asked, so a refusal because of unsent text leaves no request noted.
      if (terminal.hasDraft(id)) throw unsentText();
      ai.asked(id);
      // Which service the AI works with is known only once all services have started.
      await context.started;
      const started = terminal.start(id, agent, typeof prompt === "string" ? prompt : undefined);
      if (!started) throw new Error(t("Sesi terminal ini sudah ditutup. Buka tab baru."));
      return true as const;
    });
  });
}
