/*
 * Shows what stands beside the terminal screen: the install card while `missingAgent` names an AI,
 * otherwise the list of ready-made requests. A click on a request goes through
 * `sendTerminalRequest` to the AI running in the active tab, or starts the chosen one with it. If
 * the search found that AI not installed, `missingAgent` is set instead, and the install card
 * takes the list's place. `useStarter` has to be mounted for this, as its search fills
 * `installedAgents`, without which no pending request is sent.
 */
import { useEffect, useRef, useState } from "react";
import type { AiCli } from "../../../shared/ai-clients.ts";
import { t } from "../../../shared/i18n/t.ts";
import { windowApi } from "../../base/api.ts";
import { Button } from "../../base/widgets/button.tsx";
import { useLayer } from "../../base/widgets/layers.ts";
import { pendingAsk } from "../ask.ts";
import { activeEmulator } from "../sessions.ts";
import { type TerminalTab, terminalTabs } from "../tabs.ts";
import { aiCliAgents, chosenAgent } from "./agents.ts";
import {
  findAgents,
  hideHints,
  hintsShown,
  installedAgents,
  missingAgent,
  sendPendingAsk,
  sendTerminalRequest,
} from "./requests.ts";
import { terminalSuggestions } from "./suggestions.ts";

/**
 * The heading names the AI that will get the request. With Claude running it says Claude even if
 * Codex is chosen; with none running it names the chosen one, because the click starts that.
 */
function Hints({ running, symbol }: { running: AiCli | null; symbol: string }) {
  const chosen = chosenAgent.use();
  const ai = aiCliAgents[running ?? chosen].name;
  const list = useRef<HTMLFieldSetElement>(null);
  // React's focus and blur events bubble, so the fieldset hears them from its buttons. Moving
  // between two buttons gives a blur and then a focus, which ends at true.
  const [focused, setFocused] = useState(false);
  useLayer("beside", list, hideHints, focused);
  return (
    <fieldset
      ref={list}
      className="tm-card tm-hints"
      aria-label={t("Contoh perintah")}
      onFocus={() => setFocused(true)}
      onBlur={() => setFocused(false)}
    >
      <div className="tm-hints-head">
        {running ? t("Klik untuk mengirim ke {ai}", { ai }) : t("Klik untuk memulai dengan {ai}", { ai })}
        <Button small kind="quiet" onClick={hideHints}>
          {t("Ketik sendiri")}
        </Button>
      </div>
      <div className="tm-hints-list">
        {terminalSuggestions(symbol).map(({ id, title, about, prompt }) => (
          <button
            key={id}
            type="button"
            className="tm-hint"
            data-starter={id}
            title={prompt}
            onClick={() => void sendTerminalRequest(prompt)}
          >
            <b>{title}</b> <span>{about}</span> <kbd>{t("Jalankan")}</kbd>
          </button>
        ))}
      </div>
    </fieldset>
  );
}

/**
 * Clearing `missingAgent` is what takes the card away. The focus then goes back to the terminal,
 * since the button that held it disappears.
 */
function closeCard(): void {
  missingAgent.set(null);
  activeEmulator()?.focus();
}

function InstallCard({ agent }: { agent: AiCli }) {
  const { full, install, login } = aiCliAgents[agent];
  const [copied, setCopied] = useState(false);
  const [checking, setChecking] = useState(false);
  const card = useRef<HTMLDivElement>(null);
  useLayer("beside", card, closeCard);
  const title = t("{ai} belum terpasang", { ai: full });
  // Nothing is done with a result here: `findAgents` clears `missingAgent` once the AI is found,
  // and the card goes with it. If it is still missing, or the search failed, the card stays and
  // the button works again.
  const check = async () => {
    setChecking(true);
    await findAgents(true);
    setChecking(false);
  };
  return (
    <div ref={card} className="tm-card tm-install" role="dialog" aria-label={title}>
      <h3>{title}</h3>
      <p className="muted">{t("Shell tetap bisa dipakai. Untuk AI, pasang sekali saja:")}</p>
      <ol>
        <li>
          {t("Pasang lewat terminal ini")}
          <div className="tm-command">
            <code>{install}</code>
            <Button small onClick={() => void windowApi.copyText(install).then(() => setCopied(true))}>
              {copied ? t("Tersalin") : t("Salin")}
            </Button>
          </div>
        </li>
        <li>{t("Jalankan {bin} lalu masuk dengan {login}.", { bin: agent, login: t(login) })}</li>
      </ol>
      <div className="tm-install-actions">
        <Button small kind="main" disabled={checking} onClick={() => void check()}>
          {t("Periksa lagi")}
        </Button>
        <Button small onClick={closeCard}>
          {t("Tutup")}
        </Button>
      </div>
    </div>
  );
}

/** While the panel is shown: finds the installed AI programs, and sends what another part of the window has asked. */
export function useStarter(): void {
  useEffect(() => {
    void findAgents();
    // Covers a request that was set before the subscriptions below exist.
    sendPendingAsk();
    // A request needs an open session and a finished search as well, and any of the three may come
    // last. One that comes too early stays in `pendingAsk` until a later change sends it.
    const stops = [pendingAsk, terminalTabs, installedAgents].map(({ subscribe }) => subscribe(sendPendingAsk));
    return () => {
      for (const stop of stops) stop();
      // Otherwise an old install card would be back when the panel is shown again.
      missingAgent.set(null);
    };
  }, []);
}

/** Beside the screen: how to install the AI that is missing, or the ready-made requests. */
export function StarterCard({ tab, symbol }: { tab: TerminalTab; symbol: string }) {
  const missing = missingAgent.use();
  // `hintsShown.use()` stands first because a hook has to run on each render; behind the other
  // conditions it would sometimes be skipped. Without a session there is nothing to send a request
  // to.
  const hints = hintsShown.use() && tab.id !== null && !tab.task;
  // The key gives each AI a card of its own, so "Tersalin" does not carry over from one install
  // command to another.
  if (missing) return <InstallCard key={missing} agent={missing} />;
  return hints && <Hints running={tab.agent} symbol={symbol} />;
}
