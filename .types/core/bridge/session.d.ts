import type { Socket } from "node:net";
import type { Line } from "./line-reader.ts";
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
/**
 * One connected expert: its requests by number, and the slots of its bulk lane. A bulk request that timed out keeps
 * its slot as a ghost, since the expert is most likely still busy with it.
 */
export declare class BridgeSession {
  #private;
  readonly key: string;
  readonly info: BridgeSessionInfo;
  lastHeartbeatAt: number;
  heartbeatSeen: boolean;
  /** Whether the terminal is linked to its broker; null until a heartbeat tells. */
  brokerUp: boolean | null;
  constructor(key: string, info: BridgeSessionInfo, socket: Socket, bulkGhostMs: number);
  get bulkWaiting(): number;
  request(cmd: string, params: string, timeoutMs: number, bulk: boolean): Promise<unknown>;
  /** A reply to nothing that waits is ignored, but frees the slot of its ghost. */
  answer(line: Line): void;
  /** Fails everything that was sent or waits to be sent. */
  rejectAll(message: string): void;
  /** Ends the connection from this side. */
  destroy(message: string): void;
}
