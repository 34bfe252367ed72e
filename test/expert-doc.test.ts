/*
 * Holds docs/expert.md against the code: its tables against the commands in the broker's source
 * and the answers of a simulated expert, and its example against a real exchange. The simulated
 * terminal connects to a bare socket server here, so requests and replies are compared as plain
 * lines.
 */
import { once } from "node:events";
import { readFileSync } from "node:fs";
import { type AddressInfo, createServer, type Socket } from "node:net";
import { createInterface } from "node:readline";
import { expect, onTestFinished, test } from "vitest";
import { startTerminal } from "../sim/terminal/terminal.ts";

const PAGE = readFileSync("docs/expert.md", "utf8").replaceAll("⇥", "\t");

/** Name and minor version of each row of the table under that heading. */
function rowsOf(heading: string): [string, number][] {
  // A heading that isn't found gives no rows instead of an error. A row such as `quotes` with
  // version 1.5 would give the name and 5.
  const section = PAGE.split("\n## ").find((text) => text.startsWith(heading)) ?? "";
  return [...section.matchAll(/^\| `(\w+)` \| 1\.(\d+) \|/gm)].map(([, name, minor]) => [name, Number(minor)]);
}

/** Our end of a bare line to a simulated expert of that version. */
async function lineTo(ea: string) {
  const server = createServer().listen(0, "127.0.0.1");
  await once(server, "listening");
  // Listened for before the terminal starts, or its connection could come before anyone waits for
  // it.
  const accepted = once(server, "connection");
  const terminal = await startTerminal({ port: (server.address() as AddressInfo).port, ea, heartbeatEvery: 0 });
  onTestFinished(async () => {
    await terminal.stop();
    server.close();
  });
  const [socket]: Socket[] = await accepted;
  const lines = createInterface(socket)[Symbol.asyncIterator]();
  async function read(): Promise<string> {
    const { value } = await lines.next();
    // Events arrive on the same line unasked, so they are skipped until a reply comes.
    return value.startsWith("EVT") ? read() : value;
  }
  const ask = (request: string) => {
    socket.write(`${request}\n`);
    return read();
  };
  return { greeting: await read(), ask };
}

test("every command that the program sends has its row", () => {
  const sending = readFileSync("core/broker/mt5-bridge-broker.ts", "utf8");
  const sent = [...sending.matchAll(/#(?:ask|list|record)(?:<.*?>)?\("(\w+)"/g)].map(([, name]) => name);
  // Without this a pattern that matches nothing would pass, as an empty list is contained in any
  // other.
  expect(sent.length).toBeGreaterThan(15);
  expect(rowsOf("Commands").map(([name]) => name)).toEqual(expect.arrayContaining(sent));
});

test.each([
  ["Commands", (name: string) => `${name}\t`],
  ["Trading", (name: string) => `trade\taction=${name};dry=1`],
])("%s: each is known from its version on, and not before", async (heading, request) => {
  const rows = rowsOf(heading);
  expect(rows.length).toBeGreaterThan(5);
  // Tries each version named in the table and the one before it: a row since 1.5 adds 4 and 5, one
  // since 1.0 only 0. Every row is then asked at all of them.
  for (const minor of new Set(rows.flatMap(([, since]) => [since, Math.max(0, since - 1)]))) {
    const { ask } = await lineTo(`1.${minor}`);
    for (const [name, since] of rows) {
      // Only the two "unknown" errors count as not known; a complaint about missing arguments
      // shows that the command exists.
      const isKnown = !/unknown (command|trade action)/.test(await ask(`1\t${request(name)}`));
      expect(isKnown, `${name} in 1.${minor}`).toBe(minor >= since);
    }
  }
});

test("the example is answered as shown, but for its figures", async () => {
  // The first marked line is the greeting, and the rest alternate between request and reply, hence
  // the step of two below.
  const [greeting, ...talk] = [...PAGE.matchAll(/^[←→] (.*)$/gm)].map(([, line]) => line);
  // Numbers after a colon become 0, so ":2350.5" and ":-3" compare as equal while names and order
  // must still match.
  const shape = (reply: string) => reply.replace(/:-?[\d.]+/g, ":0");
  const line = await lineTo("1.27");
  expect(line.greeting).toBe(greeting);
  for (let k = 0; k < talk.length; k += 2) expect(shape(await line.ask(talk[k]))).toBe(shape(talk[k + 1]));
});
