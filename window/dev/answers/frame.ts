/*
 * Provides what the window's frame needs: accounts, connection status, settings, AI runs, and the
 * account, history and calendar tools. The scenes shape the accounts at load, and status and
 * settings take their starting values from the first one. status is a single object that other
 * answers import too, so it is changed in place and never replaced, while settings is replaced at
 * each change. The api calls that change something then push the new state, which is how the
 * window hears of it.
 */
import type { AiPhase, AiRun } from "../../../shared/ai-activity.ts";
import { PERMS_DEFAULT } from "../../../shared/ai-presets.ts";
import { TEAM_DEFAULT } from "../../../shared/settings.ts";
import type { AccountView, AppStatus } from "../../../shared/status.ts";
import type { HistoryDeal } from "../../account/closed-profit.ts";
import type { CalendarEvent, NewsCalendar } from "../../news/news.ts";
import { language, push, scene, type ToolAnswers } from "../fake-api.ts";

/*
 * Scenes: "ten" accounts · "none" no account yet · "offline" the active account's terminal is away · "silent" it doesn't
 * answer · "nobroker" it lost its broker · "stopped" the bridge itself · "dry" only checks orders · "full" every account
 * slot is taken · "first" first start · "usc" an account in cents, "eur" in euros · "margin" a margin call is near · "update" · "alerts" · "dropped" an order · "unsaved" stops · "ai" one works, "aiwaits", "aifailed"
 */
const [CURRENCY, USD_PER_UNIT] = scene("usc") ? ["USC", 0.01] : scene("eur") ? ["EUR", 1.084] : ["USD", 1];
/**
 * The first account's equity is 10,412.35, so the level is about 137% near a margin call and 1240%
 * otherwise. The second figure matches the margin_level in account.
 */
const MARGIN = scene("margin") ? 7600 : 839.7;
/**
 * By account index; where it is null, the label falls back to the login.
 */
const NAMES = ["Utama", "Swing emas", null, "Prop 50k", null, "Demo uji", "Indeks", null, "Skalping", "Kontes"];
const at = "2024-06-03T03:45:00.000Z";

/**
 * Builds the account at index i; the same index always gives the same login, names and amounts.
 * The balance is derived from the equity by adding back the floating loss of 86.4, so the three
 * figures agree.
 */
function account(i: number): AccountView {
  const login = String(51_204_388 + i * 7919);
  const equity = 10_412.35 + i * 1730.2;
  // Index 7 is always away, which shows only when ten accounts are made. An account that is away
  // has null for its broker and heartbeat, meaning unknown rather than false.
  const online = !(scene("offline") && i === 0) && i !== 7;
  // One demo and one contest account, at indexes 5 and 9; the rest are real.
  const kind = i === 5 ? "demo" : i === 9 ? "contest" : "real";
  return {
    key: `Broker-Live:${login}`,
    login,
    server: i % 3 ? "Exponent-Real12" : "Broker-Live",
    alias: NAMES[i],
    label: NAMES[i] ?? login,
    color: i,
    kind,
    demo: kind === "demo",
    online,
    healthy: online && !(scene("silent") && i === 0),
    brokerUp: online ? !scene("nobroker") : null,
    heartbeatAgeSec: online ? 1 : null,
    build: "4410",
    ea: "1.18",
    last: {
      name: "Rani Wijaya",
      company: "Exponent Markets",
      currency: CURRENCY,
      leverage: 500,
      balance: equity + 86.4,
      equity,
      floating: -86.4,
      margin_level: 1240,
      positions: 3,
      orders: 1,
      margin_call_level: 100,
      stop_out_mode: "percent",
      trade_mode: kind,
      usd_per_unit: USD_PER_UNIT,
      at,
    },
    lastSeen: at,
  };
}

/**
 * Built anew at each call, so the run always seems to have started four minutes ago.
 */
function aiRuns(): AiRun[] {
  const started = Date.now() - 240_000;
  // minute counts from the start of the run: step 3 happened three minutes in, one minute ago.
  const step = (minute: number, phase: AiPhase, what: string, more = "", ok = true) => ({
    at: started + minute * 60_000,
    tool: "get_candles",
    phase,
    ok,
    what,
    more,
  });
  const job: AiRun = {
    id: 2,
    source: "terminal",
    title: "Analisa XAUUSD hari ini dan cari zona buy yang masuk akal",
    started,
    updated: Date.now(),
    phase: 4,
    seen: [true, true, true, true, false],
    state: scene("aifailed") ? "failed" : "running",
    result: scene("aifailed") ? "Order ditolak batas risiko" : "",
    steps: [
      step(0, 1, "Membaca harga XAUUSD"),
      step(1, 1, "Membaca candle H1", "200 candle"),
      step(2, 2, "Menganalisa struktur", "Tren naik, 2 zona demand"),
      step(3, 4, "Menyiapkan order", "BUY 0,10 XAUUSD", !scene("aifailed")),
    ],
  };
  if (scene("aiwaits")) job.waiting = true;
  // A failed run needs its reason and end time as well as the state; the last step above is marked
  // not ok by the same scene.
  if (scene("aifailed")) {
    job.reason = "Lot 5,00 melebihi batas 1,00 per order.";
    job.ended = Date.now();
  }
  // Spread from job after the changes above, then given its own id, source and outcome. It ends at
  // the moment job starts, so the two don't overlap.
  const earlier: AiRun = {
    ...job,
    id: 1,
    source: "team:challenger:12",
    state: "ok",
    result: "Selesai",
    ended: started,
  };
  // Newest first. Any one of the three scenes is enough; "aiwaits" and "aifailed" don't need "ai"
  // beside them.
  return scene("ai") || scene("aiwaits") || scene("aifailed") ? [job, earlier] : [];
}

/**
 * One account unless a scene asks for none or ten. Scenes that single out the first account work
 * with either number.
 */
const accounts = scene("none") ? [] : Array.from({ length: scene("ten") ? 10 : 1 }, (_, i) => account(i));
/**
 * With the scene "none" there is no first account. The cast keeps undefined in the type, so each
 * use below has to allow for it.
 */
const first = accounts[0] as AccountView | undefined;

/**
 * The bridge repeats the first account's connection, with false or null when there is no account.
 * chosenAccount differs from activeAccount only in the scene "standin", and only if a second
 * account exists, so that scene needs "ten" to name one.
 */
export const status: AppStatus = {
  app: { version: "0.1.0", packaged: false, since: 0 },
  bridge: {
    address: "127.0.0.1:8790",
    listening: !scene("stopped"),
    error: scene("stopped") ? "listen EADDRINUSE: address already in use 127.0.0.1:8790" : null,
    connected: first?.online ?? false,
    healthy: first?.healthy ?? false,
    brokerUp: first?.online ? !scene("nobroker") : null,
    heartbeatAgeSec: first?.heartbeatAgeSec ?? null,
    login: first?.login ?? null,
    server: first?.server ?? null,
    build: first?.build ?? null,
    conflict: scene("full")
      ? { code: "max_accounts", login: "88120034", server: "Exponent-Real12", at: Date.now() - 60_000 }
      : null,
    online: accounts.filter((one) => one.online).length,
  },
  mode: scene("dry") ? "DRY_RUN" : "LIVE",
  aiPause: null,
  unsaved: { pause: scene("unsaved"), simulation: scene("unsaved") },
  accounts,
  activeAccount: first?.key ?? null,
  droppedOrders: scene("dropped")
    ? [{ account: first?.key ?? "", ticket: 7, symbol: "XAUUSD", type: "BUY_STOP", volume: 0.07, price: 4730 }]
    : [],
  chosenAccount: scene("standin") ? (accounts[1]?.key ?? null) : (first?.key ?? null),
  maxAccounts: 10,
  dataDir: "/home/rani/.config/Zuvara/data",
  reportsDir: "/home/rani/Documents/Zuvara",
};

/**
 * The cast drops the checking of single fields, so any patch can be merged in; a misspelt key here
 * goes unnoticed by the compiler.
 */
let settings = {
  onboardingDone: !scene("first"),
  theme: "system",
  language,
  dryRun: scene("dry"),
  priceRefreshMs: 1000,
  oneClick: false,
  quickBeast: true,
  beastLimit: 500,
  beastAgeSec: 120,
  beastSeen: false,
  instantClose: false,
  instantCloseAll: false,
  instantCloseEvery: false,
  quickAccount: first?.key ?? "",
  quickElsewhere: {},
  floatLevels: [0.1, 0.3, 0.6],
  closeSound: true,
  notifications: true,
  keepAwake: false,
  usdIdrRate: 16_250,
  terminalOrders: "slip",
  orderMagicMode: "ea",
  orderMagicValue: 0,
  maxAccounts: 10,
  watchParallel: 2,
  watchSizeMode: "lot",
  watchSizeLot: 0.01,
  watchSizePercent: 1,
  updateSource: "",
  updateDefault: "",
  reportsDir: "/home/rani/Documents/Zuvara",
  eaFolder: "/home/rani/Zuvara/ea",
  bridgePort: 8790,
  magicNumber: 770_077,
  restartPending: false,
  settingsFile: "/home/rani/.config/Zuvara/settings.json",
  aiUiControl: { terminal: "act", chat: "act", mcp: "view" },
  aiCursor: "full",
  aiUiPermissions: PERMS_DEFAULT,
  team: TEAM_DEFAULT,
} as never as Record<string, unknown>;

export const api = {
  getStatus: async () => status,
  getSettings: async () => settings,
  saveSettings: async (patch: object) => {
    settings = { ...settings, ...patch };
    // The order mode lives in both objects, so it is derived again from dryRun after each save,
    // whatever the patch held.
    status.mode = settings.dryRun ? "DRY_RUN" : "LIVE";
    // A copy, because status itself goes on being changed in place: the receiver gets a new object
    // that later changes can't reach.
    push("onStatus", structuredClone(status));
    return { ok: true, data: settings };
  },
  accountSetActive: async (key: string) => {
    const next = accounts.find((one) => one.key === key);
    // The bridge speaks for the active account, so its connection and login change together with
    // the key. Object.assign keeps the identity of status, which other answers hold on to.
    Object.assign(status, {
      activeAccount: key,
      chosenAccount: key,
      bridge: { ...status.bridge, connected: next?.online, healthy: next?.healthy, login: next?.login },
    });
    // The account for quick orders follows the active one.
    settings = { ...settings, quickAccount: key };
    push("onSettings", settings);
    push("onStatus", structuredClone(status));
    return { ok: true, data: true };
  },
  accountsAllShown: async () => ({ ok: true, data: true }),
  alertsUnseen: async () =>
    scene("alerts")
      ? [
          { text: "XAUUSD naik ke 2.350,00", at: Date.now() - 900_000 },
          { text: "EURUSD turun ke 1,0820", at: Date.now() - 60_000 },
        ]
      : [],
  // Nothing is remembered; the empty list is only pushed.
  alertsSeen: async () => push("onAlertsUnseen", []),
  unsureKnown: async () => undefined,
  // Empties the list in the pushed copy only. status keeps the dropped order, so getStatus still
  // returns it.
  droppedSeen: async () => push("onStatus", { ...status, droppedOrders: [] }),
  updateGet: async () =>
    scene("update")
      ? { state: "available", current: "0.1.0", latest: "0.2.0", date: "2024-06-01", checkedAt: at, notes: "" }
      : { state: "none", current: "0.1.0", checkedAt: at },
  // The runs are worked out when asked for, so their times stay current.
  aiActivity: async () => ({ ok: true, data: aiRuns() }),
  teamBoard: async () => ({
    ok: true,
    data: {
      account: status.activeAccount,
      real: false,
      sendAllowed: true,
      cases: [],
      live: [],
      roles: [],
      summary: {
        cases: 0,
        executed: 0,
        vetoed: 0,
        closed: 0,
        takenOver: 0,
        wins: 0,
        vetoRight: 0,
        vetoGraded: 0,
        tokens: 0,
        costUsd: 0,
        totalR: null,
      },
      today: { cases: 0, calls: 0, maxCases: 0, maxCalls: 0 },
    },
  }),
  mt5Restart: async () => ({ ok: true, data: { closed: 1, started: 1 } }),
  openReportsFolder: async () => ({ ok: true, data: true }),
  // This call and updateOpen always fail, answering with an error text instead of throwing.
  openEaFolder: async () => ({ ok: false, error: "Folder EA tidak ditemukan." }),
  updateOpen: async () => ({ ok: false, error: "Lokasi installer tidak ada." }),
  copyText: async () => {},
};

/** The broker's clock: three hours before UTC's, written as if it were UTC. */
export const serverTime = (ago = 0) => new Date(Date.now() + 3 * 3_600_000 - ago).toISOString();

/**
 * A closing deal, so a profit makes it a SELL, as if a BUY was closed. net must stay the profit
 * plus swap, commission and fee: 122.4 becomes 121.3.
 */
const deal = (ticket: number, symbol: string, profit: number, hoursAgo: number): HistoryDeal => ({
  ticket,
  position_id: ticket + 100,
  symbol,
  type: profit > 0 ? "SELL" : "BUY",
  entry: "OUT",
  volume: 0.1,
  price: 2338.4,
  profit,
  swap: -0.4,
  commission: -0.7,
  fee: 0,
  net: profit - 1.1,
  time: serverTime(hoursAgo * 3_600_000),
  comment: "",
  magic: 0,
});

/**
 * Wraps any events in a full calendar answer; count comes from the list and server_time is taken
 * at each call.
 */
export const calendar = (events: CalendarEvent[]): NewsCalendar => ({
  symbol: "XAUUSD",
  currencies: ["USD"],
  min_importance: "moderate",
  server_time: serverTime(),
  note: "",
  count: events.length,
  events,
});

export const tools: ToolAnswers = {
  get_account_summary: (args) => {
    // An account named in the call wins over the active one. status is read at call time, so a
    // switch of account shows at once.
    const own = accounts.find((one) => one.key === (args.account ?? status.activeAccount));
    // Thrown rather than returned, so an account that is missing or away looks like a failed tool
    // call.
    if (!own?.online || !own.last) throw new Error("MT5 bridge is not connected.");
    const { last } = own;
    return {
      login: Number(own.login),
      name: last.name,
      server: own.server,
      company: last.company,
      currency: last.currency,
      leverage: last.leverage,
      balance: last.balance,
      equity: last.equity,
      floating_profit: last.floating,
      margin: MARGIN,
      free_margin: last.equity - MARGIN,
      margin_level_pct: (last.equity / MARGIN) * 100,
      margin_call_level: 100,
      stop_out_level: 50,
      stop_out_mode: "percent",
      usd_per_unit: last.usd_per_unit,
      usd_rate_source: scene("eur") ? "nilai tick EURUSD di MT5" : null,
      trade_allowed: !scene("noalgo"),
      broker_connected: !scene("nobroker"),
      open_positions: 3,
      total_open_lots: 0.42,
      pending_orders: 1,
      server_time: serverTime(),
    };
  },
  // The third deal is 26 hours old, so it always falls on an earlier day than today.
  get_trade_history: () => ({
    days: 8,
    closed_trades: 4,
    realized_profit: 184.2,
    per_symbol: {},
    deals: [deal(1, "XAUUSD", 122.4, 1), deal(2, "EURUSD", -31.6, 2), deal(3, "XAUUSD", 64.1, 26)],
  }),
  get_economic_calendar: () => calendar([]),
};
