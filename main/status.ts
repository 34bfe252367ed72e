import { type KnownAccount, spokenName } from "../core/accounts/book.ts";
import { accountKey } from "../core/accounts/key.ts";
import { limitsLeft } from "../core/accounts/limits-left.ts";
import { alertsDeletedOut, alertsOut } from "../core/risk/own-alerts.ts";
import type { Runtime } from "../core/runtime.ts";
import { FIRST_SETTINGS } from "../shared/defaults.ts";
import type { AccountConflict, AccountSummary, AccountView, AppStatus } from "../shared/status.ts";
import { paced } from "./paced.ts";
import type { Push } from "./page/push.ts";

/** Two experts that push each other out are noted once a minute. */
const TURNS_SHOWN_MS = 90_000;
/** Ten experts send a heartbeat a second each; all that the window shows of it is an age in seconds. */
const HEARTBEATS_MS = 1000;
const CHANGES_MS = 30;

interface StatusHooks {
  runtime: () => Runtime | undefined;
  app: AppStatus["app"];
  dataDir: string;
  maxAccounts: () => number | undefined;
  conflicts: () => readonly AccountConflict[];
  listening: () => boolean;
  /** What keeps the program or its bridge from working, in the language in force. */
  error: () => string | undefined;
  startFailed: () => boolean;
  simulationUnsaved: () => boolean;
  push: Push;
}

function accountView(known: KnownAccount, all: readonly KnownAccount[], rt: Runtime): AccountView {
  const { bridge } = rt;
  const { key, login, server, alias, color, kind, demo, last, last_seen: lastSeen } = known;
  const { build, ea } = bridge.infoOf(key);
  return {
    key,
    login,
    server,
    alias,
    label: spokenName(known, all),
    color,
    kind,
    demo,
    online: bridge.isConnected(key),
    alertsOut: alertsOut(rt, key),
    alertsDeletedOut: alertsDeletedOut(rt, key),
    limitsLeft: limitsLeft(rt, known, all),
    healthy: bridge.isHealthy(key),
    brokerUp: bridge.brokerUp(key),
    heartbeatAgeSec: bridge.heartbeatAgeSec(key),
    build: build || null,
    ea: ea || null,
    last,
    lastSeen,
  };
}

/** An expert that was turned away greets again every few seconds, until it is closed. With no other there it isn't refused. */
const goesOn = ({ code, login, server, at }: AccountConflict, { bridge }: Runtime): boolean =>
  code === "taking_turns"
    ? Date.now() - at < TURNS_SHOWN_MS
    : bridge.connected && bridge.isTurningAway(accountKey(login, server));

/** The one record by which the window knows how the program stands. */
export class StatusDesk {
  readonly #hooks: StatusHooks;
  /** Read from the database at changes, not at heartbeats. */
  #known: KnownAccount[] | undefined;
  #snapshots = 0;

  /** Call at every change that the status shows. */
  readonly push: () => void;
  readonly pushHeartbeat: () => void;

  constructor(hooks: StatusHooks) {
    this.#hooks = hooks;
    const send = () => hooks.push("onStatus", this.status());
    const changed = paced(CHANGES_MS, send);
    this.push = () => {
      this.#known = undefined;
      changed();
    };
    this.pushHeartbeat = paced(HEARTBEATS_MS, send);
  }

  status(): AppStatus {
    const { runtime, app, dataDir, maxAccounts } = this.#hooks;
    const rt = runtime();
    const pause = rt?.aiPause();
    const unsaved = { pause: rt?.pauseFile.isUnsaved === true, simulation: this.#hooks.simulationUnsaved() };
    return {
      app,
      bridge: this.#bridge(rt),
      startFailed: this.#hooks.startFailed(),
      mode: rt?.toldMode ?? "DRY_RUN",
      aiPause: pause ? { by: pause.by, ais: pause.ais, reason: pause.reason, at: pause.at } : null,
      unsaved,
      accounts: rt ? this.accounts(rt) : [],
      activeAccount: rt?.active ?? null,
      chosenAccount: rt?.chosen ?? null,
      droppedOrders: rt?.waitingOrders.untold() ?? [],
      maxAccounts: maxAccounts() ?? FIRST_SETTINGS.maxAccounts,
      dataDir,
      reportsDir: rt?.cfg.reportsDir ?? "",
    };
  }

  /** Connected ones first, each group in the order in which they became known. */
  accounts(rt: Runtime): AccountView[] {
    if (this.#snapshots !== rt.book.snapshots) this.#known = undefined;
    this.#snapshots = rt.book.snapshots;
    this.#known ??= rt.book.list();
    const all = this.#known;
    const views = all.map((known) => accountView(known, all, rt));
    return [...views.filter(({ online }) => online), ...views.filter(({ online }) => !online)];
  }

  #bridge(rt: Runtime | undefined): AppStatus["bridge"] {
    const { listening, error, conflicts } = this.#hooks;
    const conflict = (rt && conflicts().findLast((one) => goesOn(one, rt))) ?? null;
    const state = { listening: listening(), error: error() ?? null, conflict };
    const active = rt?.active;
    const away = {
      connected: false,
      healthy: false,
      brokerUp: null,
      heartbeatAgeSec: null,
      login: null,
      server: null,
      build: null,
    };
    if (!rt) return { address: "", ...state, ...away, online: 0 };
    const { bridge } = rt;
    const common = { address: bridge.address, ...state, online: bridge.accounts.length };
    if (active === undefined || !bridge.isConnected(active)) return { ...common, ...away };
    const { login, server, build } = bridge.infoOf(active);
    return {
      ...common,
      connected: true,
      healthy: bridge.isHealthy(active),
      brokerUp: bridge.brokerUp(active),
      heartbeatAgeSec: bridge.heartbeatAgeSec(active),
      login: login ?? null,
      server: server ?? null,
      build: build ?? null,
    };
  }
}

export async function accountSummary(rt: Runtime): Promise<AccountSummary> {
  const info = await rt.resolve().broker.getAccount();
  const { login, name, server, currency, balance, equity, margin_level, leverage } = info;
  return { login, name, server, currency, balance, equity, margin_level, leverage };
}
