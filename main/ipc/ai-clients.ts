import { existsSync } from "node:fs";
import type { CliModelList } from "../../shared/ai-clients.ts";
import { CH } from "../../shared/channels.ts";
import { t } from "../../shared/i18n/t.ts";
import { refuse } from "../../shared/refusals/refusals.ts";
import { claudeConfigPath, connect, disconnect } from "../ai-clients/claude-desktop.ts";
import { claudeLink } from "../ai-clients/client-setups.ts";
import type { ShimCommand } from "../ai-clients/shim-command.ts";
import { attempt, type Ipc } from "./ipc.ts";

export interface AiClientsIpcContext {
  shim: ShimCommand;
  /** AI clients that are connected now. */
  clients: () => number;
  /** Claude Desktop itself: its configuration only tells what it does after its next start. */
  desktop: {
    letIn: () => void;
    /** Answers whether it may still be connected. */
    shutOut: () => boolean;
  };
  /** The models that the AI desks can use. */
  models: (refresh: boolean) => Promise<CliModelList>;
  /** In the system's file manager; answers what went wrong. */
  showInFolder: (path: string) => Promise<string>;
  log: (...parts: unknown[]) => void;
}

/** The ways in for AI clients outside. Only Claude Desktop's file is ever written; the others' are their users'. */
export function registerAiClientsIpc(ipc: Ipc, context: AiClientsIpcContext): void {
  const { shim, clients, desktop, models, showInFolder, log } = context;
  const view = () => claudeLink(shim, clients());

  ipc.handle(CH.watchModels, (refresh) => models(refresh === true));
  ipc.handle(CH.claudeStatus, view);
  ipc.handle(CH.claudeConnect, () =>
    attempt(() => {
      connect(claudeConfigPath().file, shim);
      desktop.letIn();
      log("claude desktop: connected");
      return view();
    }),
  );
  ipc.handle(CH.claudeDisconnect, () =>
    attempt(() => {
      disconnect(claudeConfigPath().file);
      const mayBeConnected = desktop.shutOut();
      return { ...view(), mayBeConnected };
    }),
  );
  ipc.handle(CH.claudeOpenConfig, () =>
    attempt(async () => {
      const { file } = claudeConfigPath();
      if (!existsSync(file)) {
        throw new Error(t("File konfigurasi belum ada. Klik Hubungkan dulu, atau buka Claude Desktop sekali."));
      }
      const problem = await showInFolder(file);
      if (problem) throw refuse("not_opened", { target: file, problem });
      return true as const;
    }),
  );
}
