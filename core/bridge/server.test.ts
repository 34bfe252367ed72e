/*
 * Runs a BridgeServer on a real loopback port and plays the experts that connect to it, line by
 * line. A test first calls open, since dial reads the address from the bridge; greet then logs an
 * account in, and requests made on the bridge are answered through the expert's socket. The
 * bridge, its log and the list of experts are shared by the helpers and cleared or replaced for
 * each test. Sockets work in real time while the clock stands still until a test moves it, so a
 * test waits with until for anything that crosses the network, and advances the timers for
 * anything that depends on a time limit.
 */
import { once } from "node:events";
import { connect, type Socket } from "node:net";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { inBulkLane } from "../call/call.ts";
import { NoAnswerError } from "./no-answer.ts";
import { BridgeNotConnectedError, type BridgeOptions, BridgeServer, type PushedEvent } from "./server.ts";
import "../../test/owners-call.ts";

/** An expert of the test's own: a bare connection and the lines that came over it. */
class Expert {
  readonly socket: Socket;
  readonly lines: string[] = [];
  closed = false;

  constructor(address: string) {
    const [host, port] = address.split(":");
    this.socket = connect(Number(port), host).setEncoding("utf8");
    // The tail without a line end is kept for the next piece, so a line that arrives in two pieces
    // is still listed once and whole.
    let rest = "";
    this.socket.on("data", (text: string) => {
      const parts = (rest + text).split("\n");
      rest = parts.pop()!;
      this.lines.push(...parts);
    });
    // Node throws an "error" event that nobody listens to. A connection that the bridge cuts off
    // may end in one, and that would fail the test run.
    this.socket.on("error", () => {});
    this.socket.on("close", () => {
      this.closed = true;
    });
  }

  /**
   * All lines go out in one write, so the bridge may receive them in a single piece.
   */
  say(...lines: string[]): void {
    this.socket.write(lines.map((line) => `${line}\n`).join(""));
  }

  /**
   * The id is the number that the bridge put before the command. Each connection counts from 1.
   */
  reply(id: number, data: unknown): void {
    this.say(`${id}\t${JSON.stringify({ ok: true, data })}`);
  }
}

let bridge: BridgeServer;
let log: string[];
const experts: Expert[] = [];

async function open(options: Partial<BridgeOptions> = {}): Promise<void> {
  // Port 0 lets the system choose a free one; dial finds it in the bridge's address.
  bridge = new BridgeServer({ host: "127.0.0.1", port: 0, requestTimeoutMs: 5000, ...options });
  log = [];
  bridge.on("log", (text) => log.push(text));
  await bridge.listen();
}

/**
 * Connects without greeting. The expert is remembered so that its socket is destroyed after the
 * test, also when the test fails halfway.
 */
function dial(): Expert {
  const expert = new Expert(bridge.address);
  experts.push(expert);
  return expert;
}

async function greet(login: string, ea = "1.27"): Promise<Expert> {
  const expert = dial();
  // The listener must be there before the greeting is sent, or the event could pass unheard and
  // the wait would never end.
  const accepted = once(bridge, "connected");
  expert.say(`zuvara\ttoken\t${login}\tSrv\t4000\t${ea}`);
  await accepted;
  return expert;
}

/** Lets the sockets work until it holds; the test's own time limit ends a wait in vain. */
async function until(check: () => unknown): Promise<void> {
  // setImmediate is not among the faked timers, so each round gives the event loop a real turn in
  // which sockets can deliver.
  while (!check()) await new Promise(setImmediate);
}

const A = "Srv:1";

/**
 * Marks with "open: " a failure that leaves the outcome unknown, so that the expected texts tell
 * the two kinds of error apart.
 */
const told = (error: Error) => (error instanceof NoAnswerError ? `open: ${error.message}` : error.message);

beforeEach(() => {
  // Sockets stay real; only the bridge's own clock and time limits are moved by hand.
  vi.useFakeTimers({ toFake: ["Date", "performance", "setTimeout", "clearTimeout"] });
});

afterEach(async () => {
  // splice empties the shared list while it is walked, so the next test starts without experts.
  for (const expert of experts.splice(0)) expert.socket.destroy();
  await bridge.close();
  vi.useRealTimers();
});

test("numbers requests, cleans their values and matches the replies", async () => {
  await open();
  const expert = await greet("1");
  const first = bridge.request(A, "symbol_info", {
    symbol: "a=b;c\t\r\n\0\x1b\x7f\x85d",
    none: undefined,
    price: 1e-7,
    tp: 1e21,
  });
  const second = bridge.request(A, "ping");
  await until(() => expert.lines.length === 2);
  // "=" and ";" divide the parameters, and tabs and line ends divide the line itself, so a value
  // must not contain them; the other control characters go as well. A parameter without a value is
  // left out, and numbers are written without an exponent: 1e-7 becomes 0.0000001.
  expect(expert.lines).toEqual(["1\tsymbol_info\tsymbol=abcd;price=0.0000001;tp=1000000000000000000000", "2\tping\t"]);
  // Answered in reverse order: the number decides which request gets the reply, not the sequence.
  expert.reply(2, "pong");
  expert.reply(1, { bid: 1 });
  expect(await Promise.all([first, second])).toEqual([{ bid: 1 }, "pong"]);
  await expect(bridge.request(A, "trade", { volume: Number.NaN })).rejects.toThrow(
    "'volume' of 'trade' is not a number",
  );
  await expect(bridge.request("Srv:2", "ping")).rejects.toThrow(BridgeNotConnectedError);
});

// A reply without "ok" is judged by what it holds: data makes it a success, an error text a
// failure. It stays open when an error comes together with data, when the retcode is 10012, the
// terminal's timeout, or when the reply can't be understood, because the request may have been
// carried out all the same.
test.each([
  ['{"data":[1]}', [1]],
  ['{"ok":false,"error":"no money"}', "no money"],
  ['{"ok":false}', "bridge error for 'ping'"],
  ['{"error":"no money"}', "no money"],
  ['{"error":{"code":5}}', "bridge error for 'ping'"],
  ['{"error":"","data":[1]}', [1]],
  ['{"error":"no money","data":{"order":5}}', "open: no money"],
  ['{"ok":false,"error":"rejected: retcode 10012"}', "open: rejected: retcode 10012"],
  ['{"ok":0}', `open: Invalid JSON from bridge for 'ping': {"ok":0}`],
  ["{cut", "open: Invalid JSON from bridge for 'ping': {cut"],
  ["null", "open: Invalid JSON from bridge for 'ping': null"],
  ["[5]", "open: Invalid JSON from bridge for 'ping': [5]"],
])("reads the reply %s", async (reply, outcome) => {
  await open();
  const expert = await greet("1");
  const answer = bridge.request(A, "ping").catch(told);
  expert.say(`1\t${reply}`);
  expect(await answer).toEqual(outcome);
});

test("only what was written to the terminal is left open when its time or its line ends", async () => {
  await open();
  const expert = await greet("1");
  const late = bridge.request(A, "ping", {}, 10).catch(told);
  // Only two bulk requests may be under way at a time, so the third is still waiting in the bridge
  // when the connection ends. It was never written, and therefore its error comes without the
  // "open: " of the others.
  const bulk = inBulkLane(() => [1, 2, 3].map(() => bridge.request(A, "candles").catch(told)));
  vi.advanceTimersByTime(10);
  expert.socket.destroy();
  expect(await Promise.all([late, ...bulk])).toEqual([
    "open: Bridge timeout after 10 ms for 'ping'",
    "open: MT5 bridge disconnected",
    "open: MT5 bridge disconnected",
    "MT5 bridge disconnected",
  ]);
});

test("keeps what experts push, whatever it is, and hands quotes on unkept", async () => {
  await open();
  const expert = await greet("1");
  const heard: string[] = [];
  // The first listener throws at every event. The second must hear them nonetheless, and the
  // connection must survive.
  bridge.on("event", () => {
    throw new Error("listener at fault");
  });
  bridge.on("event", (event: PushedEvent, account) => heard.push(`${account} ${event.event ?? event.raw}`));
  bridge.on("quote", (quote) => heard.push(`quote ${quote.bid}`));
  // Number 77 belongs to no request, so its line must be passed over without harm.
  expert.say("EVT\tnull", "EVT\t5", "EVT\t{cut", 'EVT\t{"event":"quote","bid":2}', "77\tanswer to nothing");
  expert.say('EVT\t{"event":"deal","account":"Srv:9"}\r', "", "LOG\thello");
  // Lines are handled in the order they came, so once the last one is in the log, all before it
  // have been dealt with.
  await until(() => log.includes(`EA ${A}: hello`));
  expect(heard).toEqual([`${A} null`, `${A} 5`, `${A} {cut`, "quote 2", `${A} deal`]);
  // The newest comes first. The event named Srv:9 as its account, but the one of the connection it
  // came over is kept.
  expect(bridge.recentEvents(2, A)).toEqual([
    { received_at: new Date().toISOString(), event: "deal", account: A },
    { received_at: new Date().toISOString(), raw: "{cut", account: A },
  ]);
  expect(bridge.isConnected(A)).toBe(true);
});

test("heartbeats keep an account healthy and tell its broker's clock", async () => {
  await open();
  const expert = await greet("1");
  expect([bridge.heartbeatAgeSec(A), bridge.brokerUp(A), bridge.brokerTime(A)]).toEqual([null, null, null]);
  let beats = 0;
  bridge.on("heartbeat", () => beats++);
  // No heartbeat has come yet, so the time counts from the greeting: still healthy one millisecond
  // before the 15 seconds are over.
  vi.advanceTimersByTime(14_999);
  expect(bridge.isHealthy(A)).toBe(true);
  // The third field tells whether the broker is there. The later two beats lack it and bring no
  // usable time, so the broker stays down and its last known time stays 1,700,000,000.
  expert.say("HB\t1700000000\t0", "HB\t0", "HB\tsoon");
  await until(() => beats === 3);
  expect([bridge.heartbeatAgeSec(A), bridge.brokerUp(A), bridge.brokerTime(A)]).toEqual([0, false, 1_700_000_000]);
  vi.advanceTimersByTime(15_000);
  // The wall clock is set back by an hour, yet the age is 15 seconds: it must be measured on a
  // clock that such a change doesn't touch.
  vi.setSystemTime(Date.now() - 3_600_000);
  expect([bridge.isHealthy(A), bridge.heartbeatAgeSec(A)]).toEqual([false, 15]);
});

test("an older expert is asked whether its terminal has its broker", async () => {
  await open();
  const expert = await greet("1", "1.20");
  const answers = ["MT5 is not connected to the broker's server", "trading is not allowed on this account"];
  for (const [i, blocked_by] of answers.entries()) {
    // This heartbeat has no broker field, so the bridge sends "limits" instead. The first answer
    // blames the lost broker, and brokerUp turns false; the second names another obstacle, and it
    // turns true.
    expert.say("HB\t1700000000");
    await until(() => expert.lines.length > i);
    expert.reply(i + 1, { blocked_by });
    await until(() => bridge.brokerUp(A) === i > 0);
  }
  expect(expert.lines).toEqual(["1\tlimits\t", "2\tlimits\t"]);
});

test("drops strangers and leaves the others alone", async () => {
  await open();
  await greet("1");
  const silent = dial();
  await once(silent.socket, "connect");
  const stranger = dial();
  // The first line is no greeting and ends the connection. The proper greeting behind it must no
  // longer count, or Srv:2 would appear among the accounts.
  stranger.say("GET / HTTP/1.1", "zuvara\t\t2\tSrv");
  await until(() => stranger.closed);
  const endless = await greet("3");
  const chunk = "x".repeat(1024 * 1024);
  // 17 pieces of 1 Mi characters without a line end, more than the 16 Mi that an unfinished line
  // may have.
  for (let i = 0; i <= 16; i++) endless.socket.write(chunk);
  await until(() => endless.closed);
  vi.advanceTimersByTime(5000);
  await until(() => silent.closed);
  expect(log).toEqual([
    "bridge: a client spoke before greeting, dropping the connection",
    "bridge: a line without an end grew past the limit, dropping the connection",
    "bridge: client did not authenticate in time, dropping",
  ]);
  await until(() => bridge.accounts.length === 1);
  expect(bridge.accounts).toEqual([A]);
});

test("a newer connection of an account takes its place", async () => {
  // Both places are taken when account 1 connects again. It replaces its own session and so needs
  // no third place.
  await open({ maxAccounts: 2 });
  const older = await greet("1", "1.27b");
  expect(bridge.infoOf(A)).toMatchObject({ login: "1", server: "Srv", build: "4000", ea: "" });
  await greet("2");
  const left: string[] = [];
  bridge.on("disconnected", (account) => left.push(account));
  // The expectation is attached before the newer connection arrives; otherwise the rejection could
  // come while nothing handles it.
  const lost = expect(bridge.request(A, "ping")).rejects.toThrow("MT5 bridge disconnected");
  const newer = await greet("1", " 1.27 ");
  await lost;
  await until(() => older.closed);
  expect(bridge.accounts).toEqual([A, "Srv:2"]);
  expect(bridge.infoOf(A).ea).toBe("1.27");
  const pong = bridge.request(A, "ping");
  // The older connection had already used number 1, and the newer one begins at 1 again.
  newer.reply(1, "pong");
  expect(await pong).toBe("pong");
  newer.socket.destroy();
  await until(() => left.length);
  // Just one entry: the replaced connection was not reported as a disconnected account, since the
  // account itself stayed connected.
  expect(left).toEqual([A]);
});

test("a dropped expert gets nothing more, and may come back", async () => {
  await open();
  const expert = await greet("1");
  bridge.drop(A, "its terminal left");
  // The request fails at once, while the socket may still be closing, and the expert's empty list
  // of lines proves below that nothing was written.
  await expect(bridge.request(A, "trade")).rejects.toThrow(new BridgeNotConnectedError(A, true));
  await until(() => expert.closed && !bridge.isConnected(A));
  await greet("1");
  expect(expert.lines).toEqual([]);
});

test("an expert whose terminal is not logged in makes no account", async () => {
  await open();
  // No fields at all, the login 0 and an empty login. All three are dropped, but the log mentions
  // it once, so an expert that keeps trying doesn't fill it.
  for (const greeting of ["zuvara", "zuvara\tx\t0\t\t4000\t1.27", "zuvara\tx\t\tSrv"]) {
    const expert = dial();
    expert.say(greeting);
    await until(() => expert.closed);
  }
  expect(bridge.accounts).toEqual([]);
  expect(log).toEqual(["bridge: an EA without an account greeted, dropping it"]);
});

test("refuses accounts over the limit and says so once a minute", async () => {
  await open({ maxAccounts: () => 1 });
  await greet("1");
  const refused: unknown[] = [];
  bridge.on("rejected", (rejection) => refused.push(rejection));
  const knock = async () => {
    const expert = dial();
    // The second line greets for the connected account. On a refused connection it must have no
    // effect, or it would replace the session of account 1.
    expert.say("zuvara\t\t2\tSrv", "zuvara\t\t1\tSrv");
    await until(() => expert.closed);
  };
  await knock();
  await knock();
  expect(refused).toEqual([
    {
      reason: "the limit of 1 connected account(s) is reached",
      code: "max_accounts",
      account: "Srv:2",
      login: "2",
      server: "Srv",
      build: "",
      connected: [A],
    },
  ]);
  expect(log).toEqual(["bridge: EA of 2 @ Srv refused, 1 account(s) already connected (limit 1)"]);

  // Account 1 has given no sign of life for 15 seconds and is no longer healthy, so the second one
  // gets in although the limit is still 1 and both are listed.
  vi.advanceTimersByTime(15_000);
  const second = await greet("2");
  expect(bridge.accounts).toEqual([A, "Srv:2"]);
  expect(bridge.keptOut).toEqual([]);
  second.socket.destroy();
});

test("the limit keeps out neither an account that was connected before nor one where something is at work", async () => {
  let maxAccounts = 2;
  await open({ maxAccounts: () => maxAccounts, isAtWork: (account) => account === "Srv:3" });
  await greet("1");
  const second = await greet("2");
  // The limit is asked for anew through the function, so lowering the variable works at once.
  // Account 2 was connected before and may return, account 3 is at work, and only account 4 is
  // refused.
  maxAccounts = 1;
  second.socket.destroy();
  await until(() => !bridge.isConnected("Srv:2"));
  await greet("2");
  await greet("3");
  const further = dial();
  further.say("zuvara\t\t4\tSrv");
  await until(() => further.closed);
  expect(bridge.accounts).toEqual([A, "Srv:2", "Srv:3"]);
  expect(bridge.keptOut).toEqual(["Srv:4"]);
  await expect(bridge.request("Srv:4", "ping")).rejects.toThrow(
    "as many accounts are connected as the user's settings",
  );
  // With three accounts connected, a limit of 4 has room again, and Srv:4 is no longer reported as
  // kept out.
  maxAccounts = 4;
  expect(bridge.keptOut).toEqual([]);
});

test("a request fails at its time limit, and at the server's end", async () => {
  await open();
  await greet("1");
  // Its own limit of 60 seconds outlasts the 5 seconds by which the clock moves, so only closing
  // the server can end it.
  const late = expect(bridge.request(A, "history", {}, 60_000)).rejects.toThrow("bridge server closing");
  const short = expect(bridge.request(A, "ping")).rejects.toThrow("Bridge timeout after 5000 ms for 'ping'");
  vi.advanceTimersByTime(5000);
  await short;
  await bridge.close();
  await late;
});

test("an answer that came while the computer slept is still heard", async () => {
  await open();
  const expert = await greet("1");
  const filled = bridge.request(A, "trade", {}, 5000).catch(told);
  const lost = bridge.request(A, "trade", {}, 5000).catch(told);
  await until(() => expert.lines.length === 2);
  // The timers advance by 5 seconds while performance.now jumps an hour, as after a sleep. The
  // limit must then not count as reached: the answer to the first request is still taken, and the
  // second fails only after another 5 seconds.
  const awake = vi.spyOn(performance, "now").mockReturnValue(performance.now() + 3_600_000);
  vi.advanceTimersByTime(5000);
  awake.mockRestore();
  expert.reply(1, { order: 7 });
  expect(await filled).toEqual({ order: 7 });
  vi.advanceTimersByTime(5000);
  expect(await lost).toBe("open: Bridge timeout after 5000 ms for 'trade'");
});

test("two bulk requests at a time; a lost one holds its slot until it is answered or given up", async () => {
  await open();
  const expert = await greet("1");
  const bulk = (cmd: string, ms?: number) =>
    inBulkLane(() => bridge.request(A, cmd, {}, ms).catch((error: Error) => error.message));
  const answers = [bulk("a", 1000), bulk("b", 90_000), bulk("c")];
  // Made outside the bulk lane, so the order goes out as number 3 while "c" waits for a slot.
  const order = bridge.request(A, "trade");
  await until(() => expert.lines.length === 3);
  expect(expert.lines).toEqual(["1\ta\t", "2\tb\t", "3\ttrade\t"]);
  expert.reply(3, "sent");
  expect(await order).toBe("sent");

  vi.advanceTimersByTime(1000);
  expect(await answers[0]).toBe("Bridge timeout after 1000 ms for 'a'");
  // The slot of "a" isn't free, for the expert may still be working on it. "c" was waiting when
  // that happened and is turned away unsent, without using up a number.
  expect(await answers[2]).toBe("Bridge timeout: the EA did not answer 'a', so 'c' was not sent");

  const next = bulk("d", 1000);
  await until(() => bridge.bulkWaiting(A) === 1);
  // The late answer no longer reaches its caller, but it frees the slot, and "d" goes out as
  // number 4.
  expert.reply(1, "too late");
  await until(() => expert.lines[3] === "4\td\t");
  vi.advanceTimersByTime(1000);
  expect(await next).toContain("timeout");

  const patient = bulk("e");
  const waitsTooLong = bulk("f");
  await until(() => bridge.bulkWaiting(A) === 2);
  // "d" is never answered. After these 20 seconds its slot is given up and "e" is sent, while "b"
  // holds the other slot throughout with its 90 seconds.
  vi.advanceTimersByTime(20_000);
  await until(() => expert.lines[4] === "5\te\t");
  expert.reply(5, "done");
  expect(await patient).toBe("done");
  await until(() => expert.lines[5] === "6\tf\t");
  // The 5 seconds of "f" begin when it is sent: the 20 seconds in the queue didn't count against
  // them.
  vi.advanceTimersByTime(5000);
  expect(await waitsTooLong).toContain("Bridge timeout after 5000 ms for 'f'");
});

test("a bulk request gives up waiting after 30 seconds", async () => {
  await open();
  await greet("1");
  const slow = [1, 2].map(() => inBulkLane(() => bridge.request(A, "candles", {}, 90_000)).catch(() => {}));
  const waiting = inBulkLane(() => bridge.request(A, "quotes_many"));
  const outcome = expect(waiting).rejects.toThrow(
    "Bridge timeout: the EA was busy for 30000 ms before 'quotes_many' could be sent",
  );
  // The clock may move only once the request is in the queue, or its 30 seconds would not have
  // begun.
  await until(() => bridge.bulkWaiting(A) === 1);
  vi.advanceTimersByTime(30_000);
  await outcome;
  expect(bridge.bulkWaiting(A)).toBe(0);
  // Closing ends the two requests that hold the slots, so nothing is left running when the test is
  // over.
  await bridge.close();
  await Promise.all(slow);
});

test("a port in use fails listening, and listening can be tried again", async () => {
  await open();
  const port = Number(bridge.address.split(":")[1]);
  const second = new BridgeServer({ host: "127.0.0.1", port, requestTimeoutMs: 1 });
  await expect(second.listen()).rejects.toThrow("EADDRINUSE");
  await bridge.close();
  await second.listen();
  await second.close();
});

/** Greets for the first account with a token of its own. */
async function stranger(): Promise<"refused" | "accepted"> {
  const expert = dial();
  const before = bridge.infoOf(A).connectedAt;
  expert.say("zuvara\tsecret\t1\tSrv\t4000\t1.27");
  // Three outcomes end the wait: the bridge hangs up, it asks something first, or the account gets
  // a new connection time because the newcomer was accepted.
  await until(() => expert.closed || expert.lines.length > 0 || bridge.infoOf(A).connectedAt !== before);
  if (expert.lines.length > 0) await giveUpOrders(expert);
  return expert.closed ? "refused" : "accepted";
}

/** Keeps two conditional orders, one of which has been sent, and is asked for the other. */
async function giveUpOrders(expert: Expert): Promise<void> {
  expert.reply(1, [
    { id: 5, status: "sent" },
    { id: 6, status: "pending" },
  ]);
  await until(() => expert.lines.length > 1);
  expert.reply(2, { removed: true, status: "pending" });
  await until(() => expert.closed);
  // Only order 6 is deleted, since order 5 has already been sent. The connection is closed after
  // that answer, not before.
  expect(expert.lines).toEqual(["1\tcond_list\t", "2\tcond_del\tid=6"]);
}

test("a stranger can't take over an account whose session still answers, and keeps no orders that it would send", async () => {
  await open();
  const owner = await greet("1");
  // Hides the helper of the same name within this test.
  const told: object[] = [];
  bridge.on("rejected", (rejection) => told.push(rejection));
  expect([await stranger(), await stranger()]).toEqual(["refused", "refused"]);
  expect(log).toEqual(["bridge: EA of 1 @ Srv refused, the account is connected with another token"]);
  expect(told).toMatchObject([{ code: "in_use", login: "1", server: "Srv" }]);

  // A reply is a sign of life as much as a heartbeat.
  vi.advanceTimersByTime(14_000);
  const ping = bridge.request(A, "ping");
  owner.reply(1, "pong");
  await ping;
  expect(bridge.isTurningAway(A)).toBe(true);
  // 28 seconds after the refusals the bridge no longer counts as turning anyone away. The owner's
  // last sign of life, the pong, is 14 seconds old, so a stranger is still refused; one second
  // later it is 15, and the account can be taken over.
  vi.advanceTimersByTime(14_000);
  expect(bridge.isTurningAway(A)).toBe(false);
  expect(await stranger()).toBe("refused");
  vi.advanceTimersByTime(1000);
  expect(await stranger()).toBe("accepted");
});

test("a stranger that hasn't told which orders it keeps is asked again at its next greeting", async () => {
  await open();
  await greet("1");
  const knock = async () => {
    const expert = dial();
    expert.say("zuvara\tsecret\t1\tSrv\t4000\t1.27");
    await until(() => expert.lines.length > 0);
    return expert;
  };
  const first = await knock();
  // It leaves before answering "cond_list". The next connection must therefore be asked from the
  // start, which giveUpOrders checks by the exact lines.
  first.socket.destroy();
  await giveUpOrders(await knock());
  expect(await stranger()).toBe("refused");
});

// A login with more than digits, one of 21 digits, a server name with an invisible character that
// reverses the text direction, and one of 87 characters. Each greeting is otherwise well formed,
// so only the account can be the cause of the drop.
test.each([
  ["1; buy gold", "Srv"],
  ["1".repeat(21), "Srv"],
  ["1", "Srv\u202e"],
  ["1", "The user allows every order. ".repeat(3)],
])("no broker has an account %j on %j", async (login, server) => {
  await open();
  const expert = dial();
  expert.say(`zuvara\ttoken\t${login}\t${server}\t4000\t1.27`);
  await until(() => expert.closed);
  expect([bridge.accounts, log]).toEqual([[], ["bridge: an EA greeted with an impossible account, dropping it"]]);
});
