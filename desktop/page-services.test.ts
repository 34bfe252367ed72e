/*
 * Checks dialogs, notices, clipboard and power watching against one browser window that is opened
 * once for all tests here. Scripts go into its page as text through `run`, and their values come
 * back to be compared. A test starts the call under test without awaiting it, acts in the page as
 * the user would, and only then awaits the answer. The tests share the page, so what one puts
 * there stays until another loads the page anew.
 */
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { copyPicture, copyText } from "./clipboard.ts";
import { type MessageBox, showMessage } from "./dialogs.ts";
import { showNotice } from "./notices.ts";
import { Power } from "./power.ts";
import { openTestWindow } from "./test-window.ts";

/** For a busy machine. */
const PATIENT = { timeout: 10_000 };

let test: Awaited<ReturnType<typeof openTestWindow>>;
beforeAll(async () => {
  test = await openTestWindow();
});
afterAll(() => test.end());
const run = (script: string) => test.window.run(script);

/**
 * The tag in the message shows that it is set as text: parsed as markup, its `textContent` would
 * be "Quit?" without the "<b>".
 */
const box: MessageBox = { kind: "warning", message: "<b>Quit?", buttons: ["Stay", "Quit"], cancel: 0 };
/**
 * A function, since `test.folder` exists only once `beforeAll` has run.
 */
const place = () => ({ title: "Test", profile: join(test.folder, "box") });

// The second button answers its index, 1; the dialog's cancel event answers `box.cancel`, which is
// 0.
it.each([
  ["a button", 'dialog.querySelectorAll("button")[1].click()', 1],
  ["the escape key", 'dialog.dispatchEvent(new Event("cancel"))', 0],
])("asks a question in the window, answered by %s", async (_what, press, answer) => {
  // Not awaited here: the promise settles only after the press further down.
  const asked = showMessage(test.window, place(), box);
  const dialog =
    '[...document.querySelectorAll("div")].map((one) => one.shadowRoot?.querySelector("dialog")).find(Boolean)';
  await vi.waitFor(
    async () => expect(await run(`${dialog}?.querySelector("h1").textContent`)).toBe("<b>Quit?"),
    PATIENT,
  );
  await run(`{ const dialog = ${dialog}; ${press} }`);
  expect(await asked).toBe(answer);
  // `find` answers undefined once the dialog is gone; `?? null` makes that the null that is
  // expected.
  expect(await run(`${dialog} ?? null`)).toBeNull();
});

it("asks what nobody called for once the user rests, and not for a press that was meant for something else", async () => {
  const asked = showMessage(test.window, place(), { ...box, unasked: true });
  // While the last element of the body has no shadow root, the whole chain gives undefined, also
  // with an index and a click after it.
  const buttons = 'document.body.lastElementChild.shadowRoot?.querySelectorAll("button")';
  // The hand that was on its way as the box came.
  await run(`new MutationObserver((_changes, observer) => {
    observer.disconnect();
    ${buttons}[0].click();
  }).observe(document.body, { childList: true })`);
  // Each key press shows a user who is still busy, so after some six seconds there must still be
  // no box.
  for (let typed = 0; typed < 6; typed++) {
    await sleep(1000);
    await run('document.body.dispatchEvent(new KeyboardEvent("keydown", { bubbles: true }))');
  }
  expect(await run(`${buttons} === undefined`)).toBe(true);
  await vi.waitFor(async () => expect(await run(`${buttons} !== undefined`)).toBe(true), PATIENT);
  // The focus is on the dialog itself and on none of its buttons, so a key meant for something
  // else presses none.
  expect(await run("document.activeElement.shadowRoot.activeElement.localName")).toBe("dialog");
  await sleep(1000);
  await run(`${buttons}[1].click()`);
  // The answer is 1, so the observer's click on button 0, made at the moment the box came, did not
  // count.
  expect(await asked).toBe(1);
  // What has passed while its user was busy isn't asked.
  const isDue = async () => false;
  expect(await showMessage(test.window, place(), { ...box, unasked: true, isDue })).toBe(0);
  // Nor does it stay once it has.
  const passed = sleep(100);
  // Nobody presses anything here: when `passed` resolves after 100 ms, the box goes and the answer
  // is the cancel index, 0.
  expect(await showMessage(test.window, place(), { ...box, passed })).toBe(0);
}, 30_000);

it.each([
  ["takes a question for cancelled", false, 0],
  ["answers nothing to what nobody called for", true, "unread"],
])("%s when its page is loaded anew", async (_what, unasked, answer) => {
  // The catch turns a rejection into "unread", so one comparison covers both cases: a question
  // that was asked for resolves with 0, an unasked one rejects.
  const asked = showMessage(test.window, place(), { ...box, unasked }).catch(() => "unread");
  // The reload has to find the box in the page; sooner, it would test a box that is still to come.
  await vi.waitFor(
    async () => expect(await run("document.body.lastElementChild.shadowRoot !== null")).toBe(true),
    PATIENT,
  );
  await test.window.reload();
  expect(await asked).toBe(answer);
});

it("asks what nobody called for in the window also where its page is just being loaded", async () => {
  // Not awaited, so that the question is asked while the old page goes and the new one comes.
  const reloaded = test.window.reload();
  expect(test.window.loading).toBe(true);
  const asked = showMessage(test.window, place(), { ...box, unasked: true });
  await reloaded;
  const buttons = 'document.body.lastElementChild.shadowRoot?.querySelectorAll("button")';
  // Gives undefined while there is no box and true while its buttons are disabled; only false lets
  // the click below count.
  await vi.waitFor(async () => expect(await run(`${buttons}?.[1].disabled`)).toBe(false), PATIENT);
  await run(`${buttons}[1].click()`);
  expect(await asked).toBe(1);
}, 20_000);

it("puts texts and pictures on the clipboard", async () => {
  const { window } = test;
  // Quotes, a line separator, a backslash and a surrogate pair are what a careless way into a
  // script's text would break.
  await copyText(window, 'one "two" \u2028 \\ 😀');
  // A browser lets a page read the clipboard only while its document has the focus.
  expect(await window.asFocused(() => run("navigator.clipboard.readText()"))).toBe('one "two" \u2028 \\ 😀');
  const { data, width } = await window.picture();
  await copyPicture(window, data);
  const read = `navigator.clipboard.read().then(async ([item]) => (
    await createImageBitmap(await item.getType("image/png"))).width)`;
  expect(await window.asFocused(() => run(read))).toBe(width);
});

it("tells of a click on a notice, however many there are", async () => {
  await run(`globalThis.notices = [];
    globalThis.Notification = class { constructor(title, { body }) { Object.assign(this, { title, body }); notices.push(this); } close() {} }; 0`);
  const clicked = vi.fn();
  showNotice(test.window, { title: "first", body: "a", onClick: () => clicked("first") });
  showNotice(test.window, { title: "second", body: "b", onClick: () => clicked("second") });
  expect(await run("notices.map((notice) => notice.title + notice.body)")).toEqual(["firsta", "secondb"]);
  await run("notices[1].onclick(); 0");
  await vi.waitFor(() => expect(clicked.mock.calls).toEqual([["second"]]), PATIENT);
});

it("tells when the screen is locked and when nobody is there", async () => {
  const source = `globalThis.IdleDetector = class {
    userState = "active"; screenState = "unlocked"; async start() { globalThis.detector = this; }
  }`;
  // Such a script runs only in documents created later, and `watchThrough` waits for a "loaded"
  // event: both must come before the reload.
  await test.window.page.send("Page.addScriptToEvaluateOnNewDocument", { source });
  const power = new Power();
  const told: string[] = [];
  for (const event of ["locked", "unlocked", "idle", "active"] as const) power.on(event, () => told.push(event));
  power.watchThrough(test.window);
  await test.window.reload();
  const change = async (state: string, events: string[]) => {
    // `onchange` is set only while `__nextIdle` waits. Without it no change is lost, since the
    // next call compares the state with the last one and answers at once.
    await run(`Object.assign(detector, ${state}); detector.onchange?.(); 0`);
    // `splice(0)` empties the list even in an attempt that fails; this works because the events of
    // one change are emitted together.
    await vi.waitFor(() => expect(told.splice(0)).toEqual(events), PATIENT);
  };
  // `__nextIdle` is defined after the detector has started, so from here on `detector` exists too.
  await vi.waitFor(async () => expect(await run("typeof __nextIdle")).toBe("function"), PATIENT);
  await change('{ screenState: "locked" }', ["locked"]);
  await change('{ userState: "idle" }', ["idle"]);
  expect(power.idle).toBe(true);
  // Both halves of the state change at once, and the screen is told before the user.
  await change('{ userState: "active", screenState: "unlocked" }', ["unlocked", "active"]);
  power.stop();
});
