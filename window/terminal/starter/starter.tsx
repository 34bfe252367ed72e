/*
 * Offers the controls that start an AI in a tab and show or hide the ready-made requests. The menu
 * only sets `chosenAgent`; the main button then has `startTerminalAgent` read that choice and
 * start it in the active tab. Both share their stores with the cards, so a start that finds the AI
 * missing opens the install card, and a successful one hides the requests.
 */
import { AI_CLIS } from "../../../shared/ai-clients.ts";
import { t } from "../../../shared/i18n/t.ts";
import { isWindows } from "../../base/platform.ts";
import { aiConfirm } from "../../base/widgets/ai-marks.ts";
import { Button, IconButton } from "../../base/widgets/button.tsx";
import { Icon } from "../../base/widgets/icons.tsx";
import { Menu, type MenuItem } from "../../base/widgets/menu.tsx";
import { patchTab, type TerminalTab } from "../tabs.ts";
import { aiCliAgents, chosenAgent } from "./agents.ts";
import { hideHints, hintsShown, installedAgents, missingAgent, startTerminalAgent } from "./requests.ts";
import "./starter.css";

function AgentMenu() {
  const chosen = chosenAgent.use();
  const installed = installedAgents.use();
  const items = AI_CLIS.map((agent, i): MenuItem => {
    const { full, maker } = aiCliAgents[agent];
    // Null means that the search has not answered yet, so "…" is shown rather than a wrong "Belum
    // terpasang".
    const state = installed === null ? "…" : installed[agent] ? t("Terpasang") : t("Belum terpasang");
    return {
      heading: i === 0 ? t("AI untuk terminal ini") : undefined,
      label: full,
      note: `${maker} · ${state}`,
      radio: true,
      checked: agent === chosen,
      // An AI that is not installed can be picked, too: the check comes at the start. An open
      // install card belongs to the AI that was wanted before, so it is closed.
      run: () => {
        chosenAgent.set(agent);
        missingAgent.set(null);
      },
    };
  });
  return (
    <Menu
      label={t("AI untuk terminal ini")}
      items={items}
      foot={
        <p className="menu-heading">
          {t("Semua AI memakai tool ZUV yang sama. Siapa yang mengirim order diatur di Pengaturan > AI.")}
        </p>
      }
      button={(control) => (
        <IconButton small kind="main" label={t("Pilih AI")} {...control}>
          <Icon name="caret" size={14} />
        </IconButton>
      )}
    />
  );
}

export function AiStarter({ tab }: { tab: TerminalTab }) {
  // Read before the early return below, because a hook must run on each render.
  const { name } = aiCliAgents[chosenAgent.use()];
  // Windows can't always tell that an AI has ended, so there the button stays.
  if (tab.id === null || (tab.agent && !isWindows())) return null;
  return (
    <div className="tm-split" {...aiConfirm("terminalInput")}>
      <Button small kind="main" onClick={() => void startTerminalAgent()}>
        {t("Mulai {ai}", { ai: name })}
      </Button>
      <AgentMenu />
    </div>
  );
}

export function HintsButton({ tab }: { tab: TerminalTab }) {
  // A tab that took over an AI at work counts as not showing the requests, even while `hintsShown`
  // is true. The first click there therefore shows them instead of hiding them for the whole
  // window.
  const shown = hintsShown.use() && !tab.task;
  const show = () => {
    // `StarterCard` keeps the requests back while `task` is set, so setting `hintsShown` alone
    // would show nothing in such a tab.
    patchTab(tab.key, { task: false });
    hintsShown.set(true);
  };
  return (
    <IconButton
      small
      label={t("Contoh perintah")}
      tip={t("Contoh perintah sekali klik")}
      aria-pressed={shown}
      onClick={shown ? hideHints : show}
    >
      <Icon name="requests" size={16} />
    </IconButton>
  );
}
