/*
 * Connects Claude Desktop to the program and shows the command for Claude Code. The link's state
 * comes from a query that is repeated every few seconds, and the desktop buttons write their
 * answer straight into that query's cache, so the section follows without waiting for the next
 * reading. Refusals travel up from `DesktopLink` to the section, which shows them in one place
 * below everything else.
 */
import { useState } from "react";
import type { ClaudeLinkState, ClaudeLinkView } from "../../../../shared/ai-clients.ts";
import { errorText } from "../../../../shared/error-text.ts";
import { type Phrase, t } from "../../../../shared/i18n/t.ts";
import { failed, type IpcResult } from "../../../../shared/result.ts";
import { windowApi } from "../../../base/api.ts";
import { Button } from "../../../base/widgets/button.tsx";
import { ErrorText } from "../../../base/widgets/error-text.tsx";
import { useCopied } from "../../../base/widgets/use-copied.ts";
import { SettingsSection } from "../../section.tsx";
import { ByHand, Snippet } from "./snippet.tsx";
import { showClaudeLink, useClaudeLink } from "./use-claude-link.ts";
import "./claude.css";

/**
 * Holds phrases rather than translated text, since this is built once on load and `t` runs at each
 * render. The Record type makes a new link state fail to compile until it has a text here.
 */
const CLAUDE_LINK_TEXTS: Record<ClaudeLinkState, { text: Phrase; tone: "plain" | "ok" | "error" }> = {
  "no-claude": { text: "Claude Desktop belum terpasang di komputer ini.", tone: "plain" },
  broken: { text: "File konfigurasi Claude Desktop rusak, jadi tidak diubah.", tone: "error" },
  "not-connected": { text: "Belum terhubung.", tone: "plain" },
  connected: { text: "Terhubung. Tutup lalu buka lagi Claude Desktop kalau tool Zuvara belum muncul.", tone: "ok" },
  "needs-repair": {
    text: "Perlu diperbaiki: aplikasi dipindah atau diperbarui sejak terakhir dihubungkan.",
    tone: "error",
  },
};

const CLAUDE_MAY_BE_CONNECTED: Phrase =
  "Kalau Claude Desktop masih terbuka, tutup sekarang: sampai ditutup ia masih bisa bekerja di akun Anda, juga mengirim order.";

export function ClaudeConnectSection() {
  const { data: link, error: unread } = useClaudeLink();
  // Why the last button press failed. It goes before a reading error and stays until a later
  // answer is ok; the repeated readings do not clear it.
  const [refusal, setRefusal] = useState<string>();
  const clipboard = useCopied();
  const title = t("Hubungkan ke Claude");
  const error = refusal ?? (unread && errorText(unread));
  const failure = error && <ErrorText>{error}</ErrorText>;
  // Before the first reading arrives there is nothing to show; if that reading fails, the section
  // appears with the error alone. A later failure leaves the last known link on screen, with the
  // error under it.
  if (!link) return failure && <SettingsSection title={title}>{failure}</SettingsSection>;
  return (
    <SettingsSection title={title} tag={link.clients > 0 && t("{n} AI tersambung", { n: link.clients })} tone="on">
      <p>
        {t(
          "Claude Desktop dan Claude Code bisa memakai koneksi EA aplikasi ini: tool yang sama, data yang sama, batas risiko yang sama. Aplikasi harus terbuka saat Claude dipakai.",
        )}
      </p>
      <dl className="claude-clients">
        <dt>Claude Desktop</dt>
        <dd className="settings-block">
          <DesktopLink state={link.desktop} onAnswer={(answer) => setRefusal(answer.ok ? undefined : answer.error)} />
        </dd>
        <dt>Claude Code</dt>
        <dd>
          <Snippet
            lead={t("Tempel satu baris ini di Terminal:")}
            text={link.codeCommand}
            label={t("Salin perintah")}
            clipboard={clipboard}
          />
        </dd>
      </dl>
      <ByHand>
        <Snippet
          lead={t(
            "Buka file konfigurasi Claude Desktop, lalu gabungkan isi berikut ke bagian mcpServers. Path di dalamnya sudah sesuai komputer ini.",
          )}
          text={link.manualJson}
          label={t("Salin JSON")}
          file={link.configFile}
          clipboard={clipboard}
        />
      </ByHand>
      {failure}
    </SettingsSection>
  );
}

function DesktopLink({ state, onAnswer }: { state: ClaudeLinkState; onAnswer(answer: IpcResult): void }) {
  const { text, tone } = CLAUDE_LINK_TEXTS[state];
  // Kept here, apart from the cached link, so the warning outlasts the next readings, until
  // another change is accepted.
  const [mayBeConnected, setMayBeConnected] = useState(false);
  // Takes a call that has already been started. A rejection is turned into a failed answer, so the
  // parent hears of both kinds of failure in the same way.
  const change = async (asked: Promise<IpcResult<ClaudeLinkView>>) => {
    const answer = await asked.catch(failed);
    onAnswer(answer);
    // After a refusal the shown link and the warning stay as they were.
    if (!answer.ok || !answer.data) return;
    setMayBeConnected(answer.data.mayBeConnected === true);
    await showClaudeLink(answer.data);
  };
  // In these two states there is a connection to remove. "needs-repair" therefore offers both
  // repair and disconnect, and repair is the same call as connecting. "broken" offers only the
  // configuration file, "no-claude" only the connect button.
  const entered = state === "connected" || state === "needs-repair";
  return (
    <>
      <p role="status" data-tone={tone}>
        {t(text)}
        {mayBeConnected && ` ${t(CLAUDE_MAY_BE_CONNECTED)}`}
      </p>
      <div className="settings-actions">
        {state !== "connected" && state !== "broken" && (
          <Button kind="main" onClick={() => void change(windowApi.claudeConnect())}>
            {entered ? t("Perbaiki") : t("Hubungkan ke Claude Desktop")}
          </Button>
        )}
        {entered && <Button onClick={() => void change(windowApi.claudeDisconnect())}>{t("Putuskan")}</Button>}
        {state !== "no-claude" && (
          <Button kind="quiet" onClick={() => void windowApi.claudeOpenConfig().catch(failed).then(onAnswer)}>
            {t("Lihat file konfigurasi")}
          </Button>
        )}
      </div>
    </>
  );
}
