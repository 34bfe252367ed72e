import { createHash, timingSafeEqual } from "node:crypto";
import type { Socket } from "node:net";
import { because, Refusal, refuse } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { steadyNow } from "../steady-clock.ts";
import type { Line } from "./line-reader.ts";
import { NoAnswerError } from "./no-answer.ts";
import { readReply } from "./wire.ts";

/** Long reads that one expert is given at a time; it answers nothing else while it works on one. */
const BULK_IN_FLIGHT = 2;
const BULK_WAIT_MS = 30_000;
/** A timer that is later than this was held up: the computer has slept, or the program had too much else to do. */
const LATE_MS = 100;

/** What an expert's greeting says. */
export interface BridgeSessionInfo {
  login: string;
  server: string;
  /** The terminal's build. */
  build: string;
  /** The expert's version, such as "1.27"; empty when it gave none. */
  ea: string;
  connectedAt: Date;
}

interface PendingRequest {
  cmd: string;
  bulk: boolean;
  timer: NodeJS.Timeout;
  resolve(data: unknown): void;
  reject(error: Error): void;
}

interface BulkWaiter {
  cmd: string;
  timer: NodeJS.Timeout;
  send(): void;
  reject(error: Error): void;
}

export const DISCONNECTED = because("ea_disconnected");

const digest = (text: string) => createHash("sha256").update(text).digest();

/**
 * One connected expert: its requests by number, and the slots of its bulk lane. A bulk request that timed out keeps
 * its slot as a ghost, since the expert is most likely still busy with it.
 */
export class BridgeSession {
  readonly key: string;
  readonly info: BridgeSessionInfo;
  lastHeartbeatAt = steadyNow();
  /** When anything came last, a heartbeat or a piece of a reply. */
  lastHeardAt = steadyNow();
  heartbeatSeen = false;
  /** Whether the terminal is linked to its broker; null until it has told. */
  brokerUp: boolean | null = null;
  /** Its expert is being asked for that. */
  asksForBroker = false;
  /** What comes before anything else that it is asked, while that goes on. */
  first?: Promise<void>;
  /** How many experts in a row, up to this one, have each pushed out one that had only just come. */
  turns = 0;

  readonly #token: Buffer;
  readonly #socket: Socket;
  readonly #bulkGhostMs: number;
  #nextId = 1;
  readonly #pending = new Map<string, PendingRequest>();
  #bulkOut = 0;
  #bulkQueue: BulkWaiter[] = [];
  readonly #ghosts = new Map<string, NodeJS.Timeout>();

  constructor(key: string, token: string, info: BridgeSessionInfo, socket: Socket, bulkGhostMs: number) {
    this.key = key;
    this.#token = digest(token);
    this.info = info;
    this.#socket = socket;
    this.#bulkGhostMs = bulkGhostMs;
  }

  /** Tells its expert from others; the token itself is nobody else's business. */
  get expert(): string {
    return this.#token.toString("hex", 0, 8);
  }

  hasToken(token: string): boolean {
    return timingSafeEqual(digest(token), this.#token);
  }

  /** False once the connection has ended, which may be a moment before the session does. */
  get isOpen(): boolean {
    return this.#socket.writable;
  }

  get bulkWaiting(): number {
    return this.#bulkQueue.length;
  }

  request(cmd: string, params: string, timeoutMs: number, bulk: boolean): Promise<unknown> {
    return new Promise((resolve, reject) => {
      const send = () => this.#send({ cmd, bulk, resolve, reject }, params, timeoutMs);
      if (!bulk) {
        send();
      } else if (this.#bulkOut < BULK_IN_FLIGHT) {
        this.#bulkOut += 1;
        send();
      } else {
        const timer = setTimeout(() => {
          this.#bulkQueue = this.#bulkQueue.filter((other) => other !== waiter);
          reject(refuse("ea_busy", { ms: BULK_WAIT_MS, command: cmd }));
        }, BULK_WAIT_MS);
        const waiter: BulkWaiter = { cmd, timer, send, reject };
        this.#bulkQueue.push(waiter);
      }
    });
  }

  /** Settles the request that this line answers. A reply that comes too late only frees the slot of its ghost. */
  answer(line: Line): void {
    const id = line.head;
    const request = this.#pending.get(id);
    if (!request) {
      this.#endGhost(id);
      return;
    }
    this.#settle(id, request);
    try {
      request.resolve(readReply(request.cmd, line));
    } catch (error) {
      request.reject(error as Error);
    }
  }

  /** Fails everything that was sent or waits to be sent. */
  rejectAll(reason: Reason): void {
    const failed = [
      ...[...this.#pending.values()].map((written) => [written, new NoAnswerError(reason)] as const),
      ...this.#bulkQueue.map((waiting) => [waiting, new Refusal([reason])] as const),
    ];
    for (const ghost of this.#ghosts.values()) clearTimeout(ghost);
    this.#pending.clear();
    this.#ghosts.clear();
    this.#bulkQueue = [];
    this.#bulkOut = 0;
    for (const [{ timer, reject }, error] of failed) {
      clearTimeout(timer);
      reject(error);
    }
  }

  /** Ends the connection from this side. */
  destroy(): void {
    this.rejectAll(DISCONNECTED);
    this.#socket.destroy();
  }

  #send(request: Omit<PendingRequest, "timer">, params: string, timeoutMs: number): void {
    const id = String(this.#nextId++);
    const pending = { ...request, timer: this.#limit(id, timeoutMs) };
    this.#pending.set(id, pending);
    const isWritten = this.#socket.writable;
    this.#socket.write(`${id}\t${request.cmd}\t${params}\n`, (error) => {
      if (!error || !this.#pending.has(id)) return;
      this.#settle(id, pending);
      request.reject(isWritten ? new NoAnswerError(DISCONNECTED, { cause: error }) : error);
    });
  }

  /**
   * If the computer slept meanwhile, the expert is given the time once more: its answer may lie there unread, or it has
   * slept as well. An order that was filled would otherwise be told as unsure.
   */
  #limit(id: string, timeoutMs: number, isSecond = false): NodeJS.Timeout {
    const due = performance.now() + timeoutMs;
    return setTimeout(() => {
      const request = this.#pending.get(id);
      const isLate = performance.now() - due > LATE_MS;
      if (request && isLate && !isSecond) request.timer = this.#limit(id, timeoutMs, true);
      else this.#expire(id, timeoutMs);
    }, timeoutMs);
  }

  #settle(id: string, request: PendingRequest): void {
    this.#pending.delete(id);
    clearTimeout(request.timer);
    if (request.bulk) this.#releaseBulk();
  }

  #expire(id: string, timeoutMs: number): void {
    const request = this.#pending.get(id);
    if (!request) return;
    this.#pending.delete(id);
    if (request.bulk) {
      this.#ghosts.set(
        id,
        setTimeout(() => this.#endGhost(id), this.#bulkGhostMs),
      );
      const waiters = this.#bulkQueue;
      this.#bulkQueue = [];
      for (const { cmd, timer, reject } of waiters) {
        clearTimeout(timer);
        reject(refuse("ea_held_up", { by: request.cmd, command: cmd }));
      }
    }
    request.reject(new NoAnswerError(because("ea_silent", { ms: timeoutMs, command: request.cmd })));
  }

  #endGhost(id: string): void {
    const ghost = this.#ghosts.get(id);
    if (!ghost) return;
    clearTimeout(ghost);
    this.#ghosts.delete(id);
    this.#releaseBulk();
  }

  #releaseBulk(): void {
    this.#bulkOut = Math.max(0, this.#bulkOut - 1);
    while (this.#bulkOut < BULK_IN_FLIGHT) {
      const next = this.#bulkQueue.shift();
      if (!next) return;
      clearTimeout(next.timer);
      this.#bulkOut += 1;
      next.send();
    }
  }
}
