import { EventEmitter } from "node:events";
import { createServer, type Socket } from "node:net";
import { errorText } from "../../shared/error-text.ts";
import { because, isFor, Refusal, refusedFor } from "../../shared/refusals/refusals.ts";
import type { AccountConflict, QuoteEvent } from "../../shared/status.ts";
import { accountKey } from "../accounts/key.ts";
import { apart, callIfAny } from "../call/call.ts";
import { steadyNow } from "../steady-clock.ts";
import { blocksOf } from "./expert-words.ts";
import { type Line, LineReader } from "./line-reader.ts";
import type { EaCondEntry, EaEvent, EaLimits } from "./records.ts";
import { BridgeSession, type BridgeSessionInfo, DISCONNECTED } from "./session.ts";
import { type BridgeParams, encodeParams, readEvent } from "./wire.ts";

const GREETING = "zuvara";
const GREETING_MS = 5000;
const LONG_PIECE = 32 * 1024;
const KEEP_ALIVE_MS = 10_000;
const HEARTBEAT_STALE_MS = 15_000;
const BULK_GHOST_MS = 20_000;
const REJECT_NOTE_MS = 60_000;
const MAX_REJECT_NOTES = 200;
/** How the note of an expert ends that the limit keeps out. */
const KEPT_OUT = "|max_accounts";
/** So long an expert may take for each answer to what it is asked first, or while it is refused. */
const DISARM_MS = 3000;
/** After so many turns in a row, each shorter than this, two experts are told to be pushing each other out. */
const TURNS_TOLD = 3;
const TURN_MS = 60_000;
const DEFAULT_MAX_ACCOUNTS = 10;
const MAX_EVENTS = 50;
/** The forms of a greeting's login and server. Any program may greet, and both names reach logs, screens and AIs. */
const LOGIN = /^[1-9]\d{0,19}$/;
const SERVER = /^[^\p{C}\p{Zl}\p{Zp}]{1,64}$/u;
/** An expert that left less than this ago is expected back. */
const JUST_LEFT_MS = 60_000;

/** Asks one expert, whether or not it is its account's. */
export type Ask = (cmd: string, params?: BridgeParams) => Promise<unknown>;

const asker =
  (session: BridgeSession): Ask =>
  (cmd, params = {}) =>
    session.request(cmd, encodeParams(cmd, params), DISARM_MS, false);

export interface BridgeOptions {
  host: string;
  port: number;
  /** How long a reply may take when the caller sets no limit of its own. */
  requestTimeoutMs: number;
  bulkGhostMs?: number;
  /** Whether an event isn't about the account to which its expert is logged in: then nobody hears it. */
  isOthers?: (event: EaEvent, account: string) => boolean;
  /** Asks an expert before anybody else does after its greeting, also where it is turned away. */
  onGreeting?: (account: string, expert: string, ask: Ask) => Promise<void> | undefined;
  /** For an expert that is turned away while its account has another: takes out of it what its user has taken back. */
  onTurnedAway?: (account: string, expert: string, ask: Ask) => Promise<void>;
  /** Read again at every greeting. */
  maxAccounts?: number | (() => number | undefined);
  /** Whether anything is open on an account, or acts there by itself: the limit doesn't keep it out. */
  isAtWork?: (account: string) => boolean;
}

interface BridgeRejection {
  reason: string;
  code: AccountConflict["code"];
  account: string;
  login: string;
  server: string;
  build: string;
  /** The accounts that used up the limit, or the one that is in use. */
  connected: string[];
}

/** An event as the expert pushed it. An unreadable line has its text in `raw` and no `event`. */
export interface PushedEvent extends EaEvent {
  received_at: string;
  account: string;
}

interface BridgeEvents {
  log: [text: string];
  /** At most once a minute for each account. */
  rejected: [rejection: BridgeRejection];
  /** At each greeting of an expert that is refused. */
  turned_away: [account: string, expert: string];
  /** Two experts with one token take the account from each other again and again. */
  taking_turns: [info: BridgeSessionInfo];
  connected: [info: BridgeSessionInfo, account: string];
  disconnected: [account: string, info: BridgeSessionInfo];
  heartbeat: [brokerTime: number | null, account: string];
  quote: [quote: QuoteEvent, account: string];
  event: [event: PushedEvent, account: string];
  error: [error: Error];
}

/** The broker's time in seconds, and ours in milliseconds when it was told. */
interface BrokerClock {
  time: number;
  readAt: number;
}

export class BridgeNotConnectedError extends Refusal {
  readonly account: string | undefined;

  /** `justLeft`: its expert was there a moment ago. `limit`: so many accounts may be connected, and it is one too many. */
  constructor(account?: string, justLeft = false, limit?: number) {
    super([
      account && limit
        ? because("ea_kept_out", { account, limit })
        : because(justLeft ? "ea_just_left" : "ea_absent", { account }),
    ]);
    this.account = account;
  }
}

/**
 * Every MT5 terminal's expert connects here and stays: one session an account. A newer connection takes its place when it
 * greets with the same token, or when the session has fallen silent.
 */
export class BridgeServer extends EventEmitter<BridgeEvents> {
  readonly #options: BridgeOptions;
  readonly #server = createServer((socket) => this.#onConnection(socket));
  readonly #sockets = new Set<Socket>();
  /** In the order of their first greeting; a replaced session keeps its place. */
  readonly #sessions = new Map<string, BridgeSession>();
  readonly #leftAt = new Map<string, number>();
  /** When an expert last took an account from one that was still there. */
  readonly #takenAt = new Map<string, number>();
  /** The experts that keep no conditional orders any more since they were turned away. */
  readonly #disarmed = new Set<string>();
  readonly #rejectNotedAt = new Map<string, number>();
  /** When an expert of each account was last turned away. */
  readonly #turnedAwayAt = new Map<string, number>();
  readonly #brokerClocks = new Map<string, BrokerClock>();
  readonly #events: PushedEvent[] = [];

  constructor(options: BridgeOptions) {
    super();
    this.#options = options;
    this.#server.on("error", (error) => this.#tell("error", error));
  }

  listen(): Promise<void> {
    return apart(() => this.#listen());
  }

  #listen(): Promise<void> {
    const server = this.#server;
    return new Promise((resolve, reject) => {
      const settle = () => {
        server.off("listening", onListening);
        server.off("error", onError);
      };
      const onListening = () => {
        settle();
        resolve();
      };
      const onError = (error: Error) => {
        settle();
        reject(error);
      };
      server.once("listening", onListening);
      server.once("error", onError);
      server.listen(this.#options.port, this.#options.host);
    });
  }

  close(): Promise<void> {
    for (const session of this.#sessions.values()) session.rejectAll(because("bridge_closing"));
    for (const socket of this.#sockets) socket.destroy();
    return new Promise((resolve) => this.#server.close(() => resolve()));
  }

  get address(): string {
    const bound = this.#server.address();
    const port = typeof bound === "object" && bound ? bound.port : this.#options.port;
    return `${this.#options.host}:${port}`;
  }

  get maxAccounts(): number {
    const given = this.#options.maxAccounts;
    const max = typeof given === "function" ? given() : given;
    return max !== undefined && Number.isInteger(max) && max > 0 ? max : DEFAULT_MAX_ACCOUNTS;
  }

  get accounts(): string[] {
    return [...this.#sessions.keys()];
  }

  /** Those that count against the limit. */
  get #counted(): string[] {
    return this.accounts.filter((account) => this.isHealthy(account));
  }

  /** The accounts whose experts the limit keeps out. */
  get keptOut(): string[] {
    if (this.#counted.length < this.maxAccounts) return [];
    // They greet again every few seconds, and are noted once a minute.
    const since = steadyNow() - 2 * REJECT_NOTE_MS;
    return [...this.#rejectNotedAt].flatMap(([note, at]) =>
      note.endsWith(KEPT_OUT) && at > since ? note.slice(0, -KEPT_OUT.length) : [],
    );
  }

  get connected(): boolean {
    return this.#sessions.size > 0;
  }

  isConnected(account: string): boolean {
    return this.#sessions.has(account);
  }

  isHealthy(account: string): boolean {
    const session = this.#sessions.get(account);
    return session !== undefined && steadyNow() - session.lastHeartbeatAt < HEARTBEAT_STALE_MS;
  }

  /** Another expert of the account was pushed out a moment ago. It may still run, with all that it was given to keep. */
  hasRival(account: string): boolean {
    const takenAt = this.#takenAt.get(account);
    return takenAt !== undefined && steadyNow() - takenAt < TURN_MS;
  }

  /** Whether an expert of the account is being turned away: it greets again every few seconds. */
  isTurningAway(account: string): boolean {
    const at = this.#turnedAwayAt.get(account);
    return at !== undefined && steadyNow() - at < HEARTBEAT_STALE_MS;
  }

  /** Whether an expert other than the account's own of now may still run, with all that it was given to keep. */
  isAnother(account: string, expert: string): boolean {
    const session = this.#sessions.get(account);
    return session !== undefined && session.expert !== expert && !this.#disarmed.has(expert);
  }

  /** Tells the account's expert from others. */
  expertOf(account: string): string | undefined {
    return this.#sessions.get(account)?.expert;
  }

  infoOf(account: string): Partial<BridgeSessionInfo> {
    return this.#sessions.get(account)?.info ?? {};
  }

  brokerUp(account: string): boolean | null {
    return this.#sessions.get(account)?.brokerUp ?? null;
  }

  heartbeatAgeSec(account: string): number | null {
    const session = this.#sessions.get(account);
    return session?.heartbeatSeen ? (steadyNow() - session.lastHeartbeatAt) / 1000 : null;
  }

  /** As the account's last heartbeat told it, also after the expert has left. */
  brokerClock(account: string): BrokerClock | undefined {
    return this.#brokerClocks.get(account);
  }

  brokerTime(account: string): number | null {
    return this.brokerClock(account)?.time ?? null;
  }

  /** What the broker's clock shows at `at` (ms of ours), by the account's last heartbeat. */
  brokerTimeAt(account: string, at: number): number | undefined {
    const clock = this.brokerClock(account);
    return clock && Math.round(clock.time + (at - clock.readAt) / 1000);
  }

  /** Newest first. */
  recentEvents(limit = 10, account?: string): PushedEvent[] {
    const events = account === undefined ? this.#events : this.#events.filter((event) => event.account === account);
    return events.toReversed().slice(0, limit);
  }

  bulkWaiting(account: string): number {
    return this.#sessions.get(account)?.bulkWaiting ?? 0;
  }

  /** Ends the connection of an account's expert, which greets anew. */
  drop(account: string, reason: string): void {
    this.#tell("log", `bridge: ${reason}, dropping the connection`);
    this.#sessions.get(account)?.destroy();
  }

  async request<T = unknown>(account: string, cmd: string, params: BridgeParams = {}, timeoutMs?: number): Promise<T> {
    const session = this.#sessions.get(account);
    if (!session?.isOpen) {
      const left = session ? steadyNow() : this.#leftAt.get(account);
      const limit = this.keptOut.includes(account) ? this.maxAccounts : undefined;
      throw new BridgeNotConnectedError(account, left !== undefined && steadyNow() - left < JUST_LEFT_MS, limit);
    }
    if (session.first !== undefined) {
      await session.first;
      return this.request(account, cmd, params, timeoutMs);
    }
    const limit = timeoutMs ?? this.#options.requestTimeoutMs;
    return (await session.request(cmd, encodeParams(cmd, params), limit, callIfAny()?.lane === "bulk")) as T;
  }

  #onConnection(socket: Socket): void {
    const reader = new LineReader();
    let session: BridgeSession | undefined;
    const drop = (reason: string) => {
      this.#tell("log", `bridge: ${reason}`);
      socket.destroy();
    };

    this.#sockets.add(socket);
    socket.setEncoding("utf8");
    socket.setNoDelay(true);
    socket.setKeepAlive(true, KEEP_ALIVE_MS);
    const greetingTimer = setTimeout(() => {
      if (!session) drop("client did not authenticate in time, dropping");
    }, GREETING_MS);

    socket.on("data", (piece: string) => {
      if (session) session.lastHeardAt = steadyNow();
      // Pause after each long piece: the other terminals are then read between the pieces of a long answer.
      if (piece.length >= LONG_PIECE) {
        socket.pause();
        setImmediate(() => socket.resume());
      }
      for (const line of reader.push(piece)) {
        if (socket.destroyed) return;
        if (session) {
          if (line.head === GREETING) continue;
          if (this.#sessions.get(session.key) === session) this.#onLine(session, line);
          else session.answer(line);
        } else if (line.head === GREETING) {
          session = this.#onGreeting(socket, line.payload);
        } else {
          drop("a client spoke before greeting, dropping the connection");
        }
      }
      if (reader.overlong) drop("a line without an end grew past the limit, dropping the connection");
    });
    socket.on("error", (error) => this.#tell("log", `bridge: socket error ${error.message}`));
    socket.on("close", () => {
      clearTimeout(greetingTimer);
      this.#sockets.delete(socket);
      session?.rejectAll(DISCONNECTED);
      if (!session || this.#sessions.get(session.key) !== session) return;
      this.#sessions.delete(session.key);
      this.#leftAt.set(session.key, steadyNow());
      this.#tell("disconnected", session.key, session.info);
    });
  }

  /** Answers the new session, also of an expert that is refused, or nothing when it names no account. */
  #onGreeting(socket: Socket, payload: string): BridgeSession | undefined {
    const [token, login = "", server = "", build = "", version = ""] = payload.split("\t");
    if (!login || login === "0" || !server) {
      // The terminal is not logged in; its expert greets again until it is.
      if (this.#isNews("|no account")) this.#tell("log", "bridge: an EA without an account greeted, dropping it");
      socket.destroy();
      return undefined;
    }
    if (!LOGIN.test(login) || !SERVER.test(server)) {
      if (this.#isNews("|no name")) this.#tell("log", "bridge: an EA greeted with an impossible account, dropping it");
      socket.destroy();
      return undefined;
    }
    const key = accountKey(login, server);
    const older = this.#sessions.get(key);
    const ea = /^\d+\.\d+$/.exec(version.trim())?.[0] ?? "";
    const info = { login, server, build: /^\d{1,9}$/.exec(build)?.[0] ?? "", ea, connectedAt: new Date() };
    const session = new BridgeSession(key, token, info, socket, this.#options.bulkGhostMs ?? BULK_GHOST_MS);
    const refuse = (why: Pick<BridgeRejection, "reason" | "code" | "connected">, line: string) => {
      if (this.#turnedAwayAt.size >= MAX_REJECT_NOTES) this.#turnedAwayAt.clear();
      this.#turnedAwayAt.set(key, steadyNow());
      this.#tell("turned_away", key, session.expert);
      const isNews = this.#noteRejection({ ...why, account: key, login, server, build }, line);
      void this.#turnAway(session, why.code === "in_use" && (isNews || !this.#disarmed.has(session.expert)));
      return session;
    };
    // If the older expert is gone, accept another token: experts may have a new one whenever their chart changes.
    if (older && !older.hasToken(token) && steadyNow() - older.lastHeardAt < HEARTBEAT_STALE_MS) {
      // A stranger that got the account's session would get its orders.
      const reason = "the account is connected with another token";
      return refuse({ reason, code: "in_use", connected: [key] }, reason);
    }
    // The limit keeps further accounts out. One that was connected before comes back, whatever the limit is by now.
    if (!older && !this.#leftAt.has(key)) {
      const connected = this.#counted;
      const max = this.maxAccounts;
      if (connected.length >= max && !this.#options.isAtWork?.(key)) {
        const reason = `the limit of ${max} connected account(s) is reached`;
        const line = `${connected.length} account(s) already connected (limit ${max})`;
        return refuse({ reason, code: "max_accounts", connected }, line);
      }
    }

    this.#sessions.set(key, session);
    this.#disarmed.delete(session.expert);
    this.#askFirst(session);
    if (older?.isOpen) this.#takenAt.set(key, steadyNow());
    if (older?.isOpen && Date.now() - older.info.connectedAt.getTime() < TURN_MS) session.turns = older.turns + 1;
    older?.destroy();
    for (const note of this.#rejectNotedAt.keys()) {
      if (note.startsWith(`${key}|`)) this.#rejectNotedAt.delete(note);
    }
    this.#tell("connected", info, key);
    if (session.turns >= TURNS_TOLD && this.#isNews(`turns of ${key}`)) {
      this.#tell("log", `bridge: two EAs of ${login} @ ${server} push each other out`);
      this.#tell("taking_turns", info);
    }
    return session;
  }

  /** Whether to log a refusal: a refused expert greets again every few seconds, and is logged once a minute. */
  #isNews(note: string): boolean {
    const notedAt = this.#rejectNotedAt.get(note);
    if (notedAt !== undefined && steadyNow() - notedAt < REJECT_NOTE_MS) return false;
    if (this.#rejectNotedAt.size >= MAX_REJECT_NOTES) this.#rejectNotedAt.clear();
    this.#rejectNotedAt.set(note, steadyNow());
    return true;
  }

  #noteRejection(rejection: BridgeRejection, line: string): boolean {
    if (!this.#isNews(`${rejection.account}|${rejection.code}`)) return false;
    this.#tell("log", `bridge: EA of ${rejection.login} @ ${rejection.server} refused, ${line}`);
    this.#tell("rejected", rejection);
    return true;
  }

  #askFirst(session: BridgeSession): void {
    const { key, expert } = session;
    const failed = (error: unknown) => {
      // A refused one greets again every few seconds.
      if (this.#isNews(`${key}|first`))
        this.#tell("log", `bridge: what the EA of ${key} has brought stays in it for now: ${errorText(error)}`);
    };
    try {
      const asked = this.#options.onGreeting?.(key, expert, asker(session));
      session.first = asked?.catch(failed).finally(() => {
        session.first = undefined;
      });
    } catch (error) {
      failed(error);
    }
  }

  async #turnAway(refused: BridgeSession, isArmed: boolean): Promise<void> {
    this.#askFirst(refused);
    await refused.first;
    if (isArmed) await this.#disarm(refused);
    refused.destroy();
  }

  /**
   * An expert that is turned away may have had the account before, in another terminal. The one in use is given the
   * conditional orders that it still keeps, so they are taken out of it: it would send them as well, also once they are
   * cancelled. Until that has worked, it is tried at each of its greetings.
   */
  async #disarm(refused: BridgeSession): Promise<void> {
    const { key, expert } = refused;
    const ask = asker(refused);
    try {
      const kept = (await ask("cond_list")) as EaCondEntry[];
      for (const { id, status } of kept) if (status === "pending") await ask("cond_del", { id });
      this.#disarmed.add(expert);
    } catch (error) {
      // One before 1.24 keeps none.
      if (refusedFor(error, "command_unknown")) this.#disarmed.add(expert);
      else if (this.#isNews(`${key}|armed`))
        this.#tell("log", `bridge: what the refused EA of ${key} keeps can't be taken out: ${errorText(error)}`);
    }
    try {
      await this.#options.onTurnedAway?.(key, expert, ask);
    } catch (error) {
      this.#tell("log", `bridge: what the refused EA of ${key} still does can't be ended: ${errorText(error)}`);
    }
  }

  #onLine(session: BridgeSession, line: Line): void {
    if (line.head === "HB") this.#onHeartbeat(session, line.payload);
    else if (line.head === "LOG") this.#tell("log", `EA ${session.key}: ${line.payload}`);
    else if (line.head === "EVT") this.#onEvent(session.key, line.payload);
    else session.answer(line);
  }

  #onHeartbeat(session: BridgeSession, payload: string): void {
    const [time, up] = payload.split("\t");
    session.lastHeartbeatAt = steadyNow();
    session.heartbeatSeen = true;
    const brokerTime = Number.parseInt(time, 10);
    if (Number.isFinite(brokerTime) && brokerTime > 0) {
      this.#brokerClocks.set(session.key, { time: brokerTime, readAt: Date.now() });
    }
    if (up === "1") session.brokerUp = true;
    else if (up === "0") session.brokerUp = false;
    else void this.#askForBroker(session);
    this.#tell("heartbeat", this.brokerTime(session.key), session.key);
  }

  /** An expert before 1.25 tells it with no heartbeat, but names a lost broker as what blocks its orders. */
  async #askForBroker(session: BridgeSession): Promise<void> {
    if (session.asksForBroker) return;
    session.asksForBroker = true;
    try {
      const limits = (await asker(session)("limits")) as EaLimits;
      session.brokerUp = !isFor(blocksOf(limits), "broker_absent");
    } catch {
      // The next heartbeat has it asked again.
    } finally {
      session.asksForBroker = false;
    }
  }

  #onEvent(account: string, payload: string): void {
    const pushed = readEvent(payload);
    if (pushed.event === "quote") {
      this.#tell("quote", pushed as unknown as QuoteEvent, account);
      return;
    }
    if (this.#options.isOthers?.(pushed as EaEvent, account)) {
      this.#tell("log", `bridge: ${account} told of another account: ${payload}`);
      return;
    }
    this.tellEvent(account, pushed as EaEvent);
  }

  /** Tells of an event as if the expert had just pushed it, also one that happened while the line was cut. */
  tellEvent(account: string, pushed: EaEvent): void {
    const event: PushedEvent = { received_at: new Date().toISOString(), ...pushed, account };
    this.#events.push(event);
    if (this.#events.length > MAX_EVENTS) this.#events.shift();
    this.#tell("event", event, account);
  }

  /**
   * What the experts send reaches every listener as it came. A listener that fails on it must not end the process:
   * the other terminals' orders depend on it.
   */
  #tell<K extends keyof BridgeEvents>(name: K, ...payload: BridgeEvents[K]): void {
    for (const listener of this.rawListeners(name)) {
      try {
        (listener as (...payload: BridgeEvents[K]) => void)(...payload);
      } catch (error) {
        if (name !== "log") this.#tell("log", `bridge: a listener of '${name}' failed: ${error}`);
      }
    }
  }
}
