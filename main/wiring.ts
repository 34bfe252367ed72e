/*
 * Starts the program's services in two groups and answers the core's hooks. The entries of
 * CORE_SERVICES come first, those of SERVICES after them; a starter reads the services before it
 * from shell.services, so the order of the entries is part of how they work. runtimeHooks()
 * carries what happens in the core to the page, the notices, the offers and the AI's state. The
 * tool host and the MCP host both get their tools through toolsFor(), which has the AI's side
 * follow them.
 */
import { createRuntime } from "../core/create-runtime.ts";
import type { Runtime, RuntimeHooks } from "../core/runtime.ts";
import { userFolder } from "../desktop/folders.ts";
import { openSecrets, Secrets } from "../desktop/secrets.ts";
import { shutOutAgain } from "./ai-clients/wiring.ts";
import { followBridge } from "./bridge-events.ts";
import { startChat } from "./chat/wiring.ts";
import { McpHost } from "./mcp/host.ts";
import type { ToolRegistry } from "./mcp/wrap-tools.ts";
import { tellCutBracket } from "./notices/cut-bracket.ts";
import { tellCutCloses } from "./notices/cut-closes.ts";
import { tellCutChanges, tellCutGrid, tellCutOrder, tellCutRequest, tellOrdersUnsure } from "./notices/cut-grid.ts";
import { tellLostRules } from "./notices/lost-rules.ts";
import { Notifier } from "./notices/notifier.ts";
import { tellOlderData } from "./notices/older-data.ts";
import { tellRemovedConditionals } from "./notices/removed-conditionals.ts";
import { TELEGRAM_API, TelegramStore } from "./notices/telegram.ts";
import type { Program } from "./program.ts";
import { PROVIDER_SERVICES } from "./providers/wiring.ts";
import type { Services } from "./services.ts";
import { toAppConfig } from "./settings/app-config.ts";
import { saveActiveAccount } from "./settings/file.ts";
import {
  catchUpSettings,
  neededSettings,
  saveLater,
  settingsOf,
  settingsView,
  terminalSends,
} from "./settings/in-force.ts";
import { withQuickChoicesOf } from "./settings/quick-choices.ts";
import type { Shell } from "./shell.ts";
import { countTeamCall, startTeam, teamHooks } from "./team/wiring.ts";
import { ToolHost } from "./tool-host.ts";
import { tellUnsentClicks } from "./waiting-clicks.ts";
import { startWatches, watchHooks } from "./watch/wiring.ts";

/**
 * A service starts as a function of the program that answers it running; it finds those before it in `shell.services`,
 * and says at `shell.quit.atEnd` what it must do before the process ends.
 */
type Starters = { [Name in keyof Services]: (shell: Program) => Services[Name] | Promise<Services[Name]> };

/** Started one after the other before any expert can connect; the first failure ends the start. */
export const CORE_SERVICES = {
  runtime: startRuntime,
  notifier: startNotifier,
  tools: startTools,
  team: startTeam,
  watches: startWatches,
} satisfies Partial<Starters>;

/**
 * Started after the experts' door is open, so that no order waits for them: the system's key store may ask its user
 * first. Each may fail by itself, and then says so wherever it is needed.
 */
export const SERVICES: Omit<Starters, keyof typeof CORE_SERVICES> = {
  mcpHost: startMcpHost,
  secrets: startSecrets,
  telegram: startTelegram,
  ...PROVIDER_SERVICES,
  chat: startChat,
};

/** Only tests set the pace of these. */
type Pace = "automationMs" | "waitingOrdersMs" | "settledMs" | "lostMs";

/** A hook of the core that nobody serves doesn't compile. */
function runtimeHooks(shell: Program): Omit<Required<RuntimeHooks>, Pace> {
  // These hooks are built as an argument of createRuntime(), before shell.services.runtime is set,
  // and some reach services that start later still. Such a service is looked up inside the hook,
  // when it is called, and may be absent then.
  const { push, status } = shell;
  // A function, because shell.settings is replaced by a new object when settings change; a copy
  // taken here would go stale.
  const settings = () => settingsOf(shell);
  return {
    log: shell.log,
    // Can be asked anew at any time, while the two accounts below are read once, as the hooks are
    // built.
    maxAccounts: () => settings().maxAccounts,
    activeAccount: settings().activeAccount,
    chosenAccount: settings().chosenAccount ?? settings().activeAccount,
    onActiveChange: (activeAccount = "", chosenAccount = "") => {
      void shell.quotes.move();
      const { runtime } = shell.services;
      // There is no runtime here while createRuntime() still runs; startRuntime() takes the quick
      // choices itself afterwards. They are taken before the push, so that settingsView() is built
      // after they are set.
      if (runtime) takeQuickChoices(shell, runtime);
      push("onSettings", settingsView(shell));
      status.push();
      try {
        shell.settings = saveActiveAccount(shell.settingsFile, settings(), { activeAccount, chosenAccount });
      } catch (error) {
        // A file that can't be written doesn't undo the choice: it holds in memory, and
        // saveLater() gets the error.
        shell.settings = { ...settings(), activeAccount, chosenAccount };
        saveLater(shell, error);
      }
    },
    // The team starts after the runtime; a pause before that only pushes the status.
    onAiPause: () => {
      status.push();
      shell.services.team?.poke();
    },
    catchUp: () => catchUpSettings(shell),
    // Put together at each call, so that a setting changed in between counts the next time the
    // core asks.
    rules: () => ({
      terminalSends: terminalSends(shell),
      locked: shell.pin.isLocked,
      holdsOrders: shell.pin.holdsAiOrders,
      control: settings().aiUiControl,
      permissions: settings().aiUiPermissions,
    }),
    onBundleProgress: (progress) => push("onBundleProgress", { ...progress, account: progress.account ?? "" }),
    onAiSends: (token) => push("onSlipLeaves", token),
    // Once the turn has come, the page gets the same event as from onAiSends above; until then it
    // is told that the slip waits.
    onTurn: (token, hasCome) => push(hasCome ? "onSlipLeaves" : "onSlipWaits", token),
    onEnding: (account, tickets) => push("onEnding", account, tickets),
    onLostKnown: (token, outcome) => shell.offers.answered(token, outcome),
    onAlsoSent: (token, orders) => shell.offers.alsoSent(token, orders),
    onGridCut: (grid) => tellCutGrid(shell, grid),
    onBracketCut: (bracket, look) => tellCutBracket(shell, bracket, look),
    onOrderCut: (order) => tellCutOrder(shell, order),
    onChangesCut: (changes) => tellCutChanges(shell, changes),
    onRequestCut: (request, isDue) => tellCutRequest(shell, request, isDue),
    onClosesCut: (closes) => tellCutCloses(shell, closes),
    onOrdersUnsure: (account, why) => tellOrdersUnsure(shell, account, why),
    onRulesLost: (lost) => tellLostRules(shell, lost),
    onConditionalsRemoved: (removed) => tellRemovedConditionals(shell, removed),
    onOlderData: (unknown) => tellOlderData(shell, unknown),
    onDrawingsChanged: (change) => push("onDrawingsChanged", change),
    onWatchlistsChanged: () => push("onWatchlistsChanged"),
    onContextChanged: () => push("onContextChanged"),
    app: shell.ai.appPort,
    appAlerts: shell.asking.appAlerts,
    // Nobody waits for an answer.
    onEaAlerts: (news) => shell.asking.tell("onAlertRequest", 0, news),
    hidesNumbers: shell.hidesNumbers,
    beforeTool: shell.ai.beforeTool,
    notDone: shell.ai.notDone,
    askedOver: shell.ai.askedOver,
    worksOnTask: shell.ai.worksOnTask,
    stopTask: shell.ai.stopTask,
    ...teamHooks(shell),
    ...watchHooks(shell),
  };
}

function startRuntime(shell: Program): Runtime {
  const folders = { userData: shell.app.userData, documents: userFolder("documents") };
  const rt = createRuntime(
    toAppConfig(neededSettings(shell), folders, shell.lost.includes("risk.json")),
    runtimeHooks(shell),
  );
  // Done here for the account that is active at the start, since onActiveChange finds no runtime
  // in shell.services before this function has answered.
  takeQuickChoices(shell, rt);
  tellUnsentClicks(shell, rt);
  shell.quit.atEnd("runtime", () => rt.stop());
  return rt;
}

/**
 * Replaces shell.settings as a whole, so that whoever reads them next sees the active account's
 * quick choices. With no active account they stay as they are.
 */
function takeQuickChoices(shell: Shell, { active, accounts }: Runtime): void {
  if (active) shell.settings = withQuickChoicesOf(active, neededSettings(shell), accounts.size);
}

/**
 * Relies on the runtime being started already: followBridge() is given it directly, not a way to
 * look it up later.
 */
function startNotifier(shell: Shell): Notifier {
  const notifier = new Notifier({ enabled: () => settingsOf(shell).notifications, show: shell.showNote });
  const { unseen, quotes, push, status, log } = shell;
  const { push: pushStatus, pushHeartbeat } = status;
  followBridge(shell.services.runtime!, { notifier, unseen, quotes, push, pushStatus, pushHeartbeat, log });
  return notifier;
}

/**
 * Answers only once start() has finished, so that the services after it find a running host.
 */
async function startTools(shell: Program): Promise<ToolHost> {
  const host = new ToolHost({ registerTools: toolsFor(shell) });
  await host.start();
  return host;
}

/** Every server gets its tools here, so that it is known what an AI changed with them. */
const toolsFor =
  ({ services, ai }: Program) =>
  (server: ToolRegistry) =>
    services.runtime!.registerTools(ai.followTools(server));

async function startMcpHost(shell: Program): Promise<McpHost> {
  const { app, ai, terminal, status, offers, quit, log } = shell;
  const host = new McpHost({
    userData: app.userData,
    registerTools: toolsFor(shell),
    seats: shell.seats,
    onPreview(offer) {
      offers.show(offer);
      ai.offered(offer);
    },
    // Passed as a function, so that a change made while the host runs still counts.
    terminalSends: () => terminalSends(shell),
    terminalAsks: ai.terminalAsks,
    terminalTasks: ai.scheduledTasks,
    onTerminalCall: ai.terminalCalls,
    onBegun: ai.begun,
    onNote(source, note, session) {
      terminal.noted(session, note);
      ai.noted(source, note, session);
    },
    // Each call goes to the offers, then to the AI's state, then to the team's count, which needs
    // only the call's source.
    onCall: (call) => {
      offers.called(call);
      ai.called(call);
      countTeamCall(shell, call.source);
    },
    onLooked: ai.looked,
    onClients: status.push,
    // The providers start after this host, so they are looked up at each call. Until they are
    // there, or without a custom provider, the key is undefined.
    providerKey: () => shell.services.providers?.customProvider()?.key,
    log,
  });
  // Called before start(), so that it has its turn before the host begins its work.
  shutOutAgain(shell, host);
  await host.start();
  quit.atEnd("mcp host", () => host.stop());
  return host;
}

/**
 * Under fakeCrypt this answers at once and openSecrets() is never called; otherwise it answers
 * with a promise. Starters allows both.
 */
function startSecrets({ switches, log }: Shell): Secrets | Promise<Secrets> {
  return switches.fakeCrypt ? new Secrets(Buffer.alloc(32)) : openSecrets("Zuvara", log);
}

/**
 * Must stay after secrets in SERVICES: the store is handed services.secrets as it stands at this
 * moment, so secrets that came later would not reach it.
 */
function startTelegram({ app, services, switches }: Shell): TelegramStore {
  const api = switches.telegramApi ?? TELEGRAM_API;
  return new TelegramStore({ userData: app.userData, secrets: services.secrets!, api, now: Date.now });
}
