/*
 * Drives the messages between main process and page through one window that all the tests share.
 * Handlers and listeners stay registered from test to test, and registering a channel twice
 * throws, so each test takes a channel name of its own. Scripts go in through run, and what comes
 * back shows what the page saw.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import { openTestWindow } from "./test-window.ts";

let test: Awaited<ReturnType<typeof openTestWindow>>;
beforeAll(async () => {
  test = await openTestWindow();
  test.messages.handle("ask", async (first: unknown, second: unknown) => {
    if (first === "fail") throw new Error("not today");
    return { first, second };
  });
});
afterAll(() => test.end());
const run = (script: string) => test.window.run(script);

it("gives the page a frozen api before its first script, with the start value of the moment", async () => {
  expect(await run("seen")).toEqual(["id", true, "undefined"]);
  test.start.language = "en";
  await test.window.reload();
  expect(await run("seen")).toEqual(["en", true, "undefined"]);
  // Whether the assignment throws depends on strict mode, so the try swallows it; what counts is
  // that neither it nor the delete takes the function away.
  expect(await run("try { desk.ask = 1 } catch {} delete globalThis.desk; typeof desk.ask")).toBe("function");
});

// Each repeat is six UTF-16 units, which makes 360,001 with the leading x.
it("carries long texts in pieces, with every character whole", async () => {
  // Odd lengths put the cuts into the middle of characters that take two places.
  const text = `x${'😀é\n"\\'.repeat(60_000)}`;
  const script = `desk.ask(${JSON.stringify(text)}, { list: [1, null, "ü"] })`;
  expect(await run(script)).toEqual({ first: text, second: { list: [1, null, "ü"] } });
});

it("carries bytes to the main process", async () => {
  // Registered before the page tells anything, because a message without a listener is dropped
  // silently.
  const bytes = new Promise((resolve) => test.messages.on("say", resolve as () => void));
  await run("desk.tell('say', Uint8Array.from({ length: 200000 }, (_, at) => at % 256)); 0");
  expect(await bytes).toEqual(Uint8Array.from({ length: 200_000 }, (_, at) => at % 256));
});

it("lets a request fail with the handler's words, or when nobody answers it", async () => {
  await expect(run('desk.ask("fail")')).rejects.toThrow("not today");
  await expect(run('desk.request("nobody")')).rejects.toThrow("nothing answers nobody");
});

it("pushes to every listener until it is removed, also when one of them fails", async () => {
  await run(`globalThis.heard = [];
    desk.hear(() => { throw new Error("a listener's own fault"); });
    globalThis.stop = desk.hear((...values) => heard.push(["one", ...values]));
    desk.hear((...values) => heard.push(["two", ...values])); 0`);
  test.messages.push("hear", 1, "a");
  // The second stop() must do nothing: the other listener still has to hear the 2.
  await run("stop(); stop()");
  test.messages.push("hear", 2);
  expect(await run("heard")).toEqual([
    ["one", 1, "a"],
    ["two", 1, "a"],
    ["two", 2],
  ]);
});

it("leaves frames and workers without api and binding", async () => {
  const names = '["desk", "__post", "__receive"].map((name) => typeof frame[name])';
  const frame = (setup: string) => `(async () => {
    const element = document.createElement("iframe");
    ${setup}
    document.body.append(element);
    const frame = element.contentWindow;
    const early = ${names};
    await new Promise((done) => setTimeout(done, 50));
    return [...early, ...${names}];
  })()`;
  // Three names, looked up once right after the frame is attached and again 50 ms later, make six
  // answers.
  const nothing = Array(6).fill("undefined");
  expect(await run(frame(""))).toEqual(nothing);
  expect(await run(frame('element.srcdoc = "<p>hello";'))).toEqual(nothing);
  const module = `new Promise((done) => {
    new Worker("/worker.js", { type: "module" }).onmessage = (event) => done(event.data);
  })`;
  expect(await run(module)).toEqual("undefined from a module");
  const worker = `new Promise((done) => {
    const source = 'postMessage([typeof desk, typeof __post, typeof __receive])';
    new Worker(URL.createObjectURL(new Blob([source]))).onmessage = (event) => done(event.data);
  })`;
  expect(await run(worker)).toEqual(Array(3).fill("undefined"));
});

it("drops what doesn't come from the page's own context", async () => {
  const { page } = test.window;
  let called = false;
  test.messages.handle("guarded", () => (called = true));
  const { frameTree } = await page.send("Page.getFrameTree");
  const world = { frameId: frameTree.frame.id, worldName: "stranger" };
  // An isolated world belongs to the page's own frame but has another context id, and that id is
  // what the main process compares.
  const { executionContextId: contextId } = await page.send("Page.createIsolatedWorld", world);
  const expression = `typeof __post === "function" && __post('.["request",1,"guarded",[]]')`;
  await page.send("Runtime.evaluate", { expression, contextId });
  // This request is sent after the stranger's, so once its answer is back, a forged one would
  // already have reached the handler.
  await run("desk.ask(1)");
  expect(called).toBe(false);
});

it("lets a request fail whose answer can't be written, and survives a listener's fault", async () => {
  // The handler itself succeeds; writing its BigInt answer throws, and that error goes back to the
  // caller as the failure.
  test.messages.handle("odd", () => 1n);
  test.messages.on("faulty", async () => {
    throw new Error("its own fault");
  });
  // A one-way message has no caller to tell, so the fault is only caught and logged; the request
  // after it shows that messages still pass.
  await run('desk.tell("faulty"); 0');
  await expect(run('desk.request("odd")')).rejects.toThrow("BigInt");
});
