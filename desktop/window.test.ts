/*
 * Drives real browsers and checks the window's behaviour from inside the page and through its
 * events. Most tests share one window, so they run in order and those that change it have to put
 * it back; the last one leaves it closed for good. Tests that need another start of the browser
 * use a profile folder of their own, since a folder serves one browser at a time.
 */
import { once } from "node:events";
import { mkdirSync, renameSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { BrowserProcess } from "./browser-process.ts";
import { Messages } from "./messages.ts";
import { openLink, openMail } from "./opening.ts";
import { openTestWindow } from "./test-window.ts";
import { Window } from "./window.ts";

vi.mock("./opening.ts", () => ({ openLink: vi.fn(async () => ""), openMail: vi.fn(async () => "") }));

let test: Awaited<ReturnType<typeof openTestWindow>>;
beforeAll(async () => {
  test = await openTestWindow();
});
// Works after the last test too: `close` then finds no browser to end, and the folder is still
// removed.
afterAll(() => test.end());
const run = (script: string) => test.window.run(script);

it("says when another browser runs on its folder", async () => {
  const profile = join(test.folder, "profile");
  const start = BrowserProcess.start({ title: "Second", profile, width: 500, height: 300, unseen: true });
  await expect(start).rejects.toThrow(`another one already runs on the folder ${profile}`);
});

it.skipIf(process.platform === "win32")(
  "starts on a folder that was copied from another computer while a browser ran on it",
  async () => {
    const profile = join(test.folder, "copied");
    mkdirSync(profile);
    // Chromium marks a folder in use by a link named after the computer and the process. This one
    // names a foreign computer, so it must not count as a running browser.
    symlinkSync("another-computer-4711", join(profile, "SingletonLock"));
    const browser = await BrowserProcess.start({ title: "Copy", profile, width: 500, height: 300, unseen: true });
    await browser.end();
  },
);

it("closes the developer tools, however they were opened: their console would reach our page", async () => {
  const profile = join(test.folder, "inspected");
  const browser = await BrowserProcess.start({ title: "Inspected", profile, width: 500, height: 300, unseen: true });
  // Listens before the tools are opened, because they may be gone again before the command's
  // answer is handled.
  const gone = new Promise((resolve) => browser.pipe.on("Target.targetDestroyed", resolve));
  const { targetId } = await browser.pipe.send("Target.openDevTools", { targetId: browser.target });
  expect(await gone).toMatchObject({ targetId });
  await browser.end();
});

it("opens https links in the default browser, and no window of the page's own", async () => {
  // `run` evaluates with a user gesture, yet that must not count as a press: the http address is
  // dropped. The click lands on the `<b>`, so the link has to be found from an element inside it.
  await run(`open("http://example.com/"); open("file:///etc/passwd"); globalThis.opened = open("https://example.com/a");
    document.body.insertAdjacentHTML("beforeend", '<a id=out href="https://example.com/b"><b>out</b></a>');
    document.querySelector("#out b").click(); 0`);
  expect(await run("opened")).toBeNull();
  expect(vi.mocked(openLink).mock.calls).toEqual([["https://example.com/a"], ["https://example.com/b"]]);
});

it("hands out http and mailto links on the user's own press alone, and no other kind", async () => {
  // The mocks still hold the calls of the test before, and the lists below are compared whole.
  vi.mocked(openLink).mockClear();
  for (const address of ["http://example.com/", "mailto:a@example.com", "file:///etc/passwd", "ms-msdt:/id"]) {
    // Each address is tried three ways: a scripted click, `open`, and Enter on the focused link.
    // Only Enter is a press, so a single entry for http shows that the first two were ignored. The
    // braces keep `link` local; a second global `const` of that name would throw.
    await run(`{ const link = Object.assign(document.createElement("a"), { href: "${address}", textContent: "out" });
      document.body.append(link); link.click(); open(link.href); link.focus(); }`);
    for (const type of ["keyDown", "keyUp"])
      await test.window.page.send("Input.dispatchKeyEvent", { type, key: "Enter", windowsVirtualKeyCode: 13 });
  }
  expect(await run("location.href")).toBe("https://app.zuvara.localhost/");
  expect(vi.mocked(openLink).mock.calls).toEqual([["http://example.com/"]]);
  expect(vi.mocked(openMail).mock.calls).toEqual([["mailto:a@example.com"]]);
});

/**
 * The type stays "undefined" as long as the inserted script is kept from running.
 */
const INLINE = `document.head.append(Object.assign(document.createElement("script"), { textContent: "inline = 1" }));
  typeof inline`;

// Whatever a script answers, the page must still be at its own address afterwards. The first one
// waits 200 ms to give a navigation time to happen, and its promise then resolves with
// `undefined`. In the third, `%2f` keeps the browser from resolving the `..` before it sends the
// request.
it.each([
  ["a foreign page", 'location.href = "https://example.com/"; new Promise((done) => setTimeout(done, 200))', undefined],
  ["a foreign request", 'fetch("https://example.com/").then(() => "loaded", () => "refused")', "refused"],
  ["a file outside the page's folder", 'fetch("/..%2fsecret.txt").then((answer) => answer.status)', 404],
  ["a missing file", 'fetch("/missing.js").then((answer) => answer.status)', 404],
  ["a script in the page's text", INLINE, "undefined"],
  ["the camera", 'navigator.permissions.query({ name: "camera" }).then((answer) => answer.state)', "denied"],
  ["the place", 'navigator.permissions.query({ name: "geolocation" }).then((answer) => answer.state)', "denied"],
])("refuses %s", async (_what, script, answer) => {
  expect(await run(script)).toBe(answer);
  expect(await run("location.href")).toBe("https://app.zuvara.localhost/");
});

it("keeps the browser's shortcuts from acting, and leaves editing keys alone", async () => {
  // `dispatchEvent` answers false when a listener has prevented the default, so true here means
  // that the key was refused. Without `cancelable` it could not be prevented, and every key would
  // seem to be left alone.
  const pressed = (key: string, keys: object) =>
    run(
      `!dispatchEvent(new KeyboardEvent("keydown", { key: "${key}", cancelable: true, ...${JSON.stringify(keys)} }))`,
    );
  for (const key of ["n", "t", "p", "r", "s"]) expect(await pressed(key, { ctrlKey: true })).toBe(true);
  expect(await pressed("I", { ctrlKey: true, shiftKey: true })).toBe(true);
  for (const key of ["F5", "F12"]) expect(await pressed(key, {})).toBe(true);
  for (const key of ["c", "v", "z", "a"]) expect(await pressed(key, { ctrlKey: true })).toBe(false);
  expect(await pressed("n", {})).toBe(false);
});

it("shows the browser's own menu in text fields alone", async () => {
  // Puts the element on a layer over the whole page, so that the point 3 units inside its corner
  // belongs to it and to nothing beneath. The answer is true when the menu was prevented.
  const refused = (element: string) =>
    run(`{ const place = document.createElement("div");
      place.style = "position: fixed; inset: 0; background: white";
      place.innerHTML = '${element}';
      document.body.append(place);
      const { x, y } = place.firstChild.getBoundingClientRect();
      const click = { bubbles: true, cancelable: true, clientX: x + 3, clientY: y + 3 };
      const shown = place.firstChild.dispatchEvent(new MouseEvent("contextmenu", click));
      place.remove();
      !shown }`);
  for (const element of ["<p>Text</p>", "<button>Press</button>", "<input type=checkbox>"]) {
    expect(await refused(element), element).toBe(true);
  }
  for (const element of ["<input>", "<textarea></textarea>", "<p contenteditable><b>Text</b></p>"]) {
    expect(await refused(element), element).toBe(false);
  }
});

it("leaves a Mac the keys that every program has there, and hands out the one that quits", async () => {
  const { window } = test;
  const userAgent = String(await run("navigator.userAgent"));
  await window.page.send("Emulation.setUserAgentOverride", { userAgent, platform: "MacIntel" });
  await window.reload();
  const refused = (key: string, keys: string) =>
    run(`!dispatchEvent(new KeyboardEvent("keydown", { key: "${key}", cancelable: true, ${keys}: true }))`);
  // On a Mac these hide, minimise and close the window, while Ctrl+K and Alt+Left below belong to
  // text editing.
  for (const key of ["h", "m", "w"]) expect(await refused(key, "metaKey")).toBe(false);
  for (const key of ["t", "r"]) expect(await refused(key, "metaKey")).toBe(true);
  expect(await refused("k", "ctrlKey")).toBe(false);
  expect(await refused("ArrowLeft", "altKey")).toBe(false);
  const quit = once(window, "quit");
  await refused("q", "metaKey");
  await quit;
  await window.page.send("Emulation.setUserAgentOverride", { userAgent: "" });
  await window.reload();
});

it("takes pictures of the page and of a region, scaled down when asked, and prints", async () => {
  const whole = await test.window.picture();
  const { width, height } = await test.window.pageSize();
  // A PNG holds its width at byte 16 and its height at byte 20, so the picture itself is checked
  // and not just the reported size.
  expect([whole.width, whole.height, whole.data.readUInt32BE(16)]).toEqual([width, height, width]);
  // At one pixel per page unit, 400 pixels against a limit of 100 give a scale of 0.25, and the
  // height of 200 becomes 50.
  const part = await test.window.picture({ rect: { x: 10, y: 20, width: 400, height: 200 }, maxWidth: 100 });
  expect([part.width, part.height, part.data.readUInt32BE(16), part.data.readUInt32BE(20)]).toEqual([100, 50, 100, 50]);
  const jpeg = await test.window.picture({ format: "jpeg", quality: 80 });
  expect([...jpeg.data.subarray(0, 2)]).toEqual([0xff, 0xd8]);
  expect((await test.window.pdf()).subarray(0, 5).toString()).toBe("%PDF-");
});

it("takes the named region also when the user has made the page larger", async () => {
  // Chromium counts zoom in levels, each a factor of 1.2, so 2.224 comes to about 1.5: a region of
  // 100 by 50 units gives 150 by 75 pixels.
  const { window, end } = await openTestWindow({ partition: { default_zoom_level: { x: 2.224 } } });
  try {
    await window.run(`document.body.innerHTML =
      '<div style="position: fixed; left: 200px; top: 100px; width: 100px; height: 50px; background: #f00">'`);
    const { data, width } = await window.picture({ rect: { x: 200, y: 100, width: 100, height: 50 } });
    expect(width).toBe(150);
    // Reads one pixel just inside each of two opposite corners. Both are red only if the cut has
    // the right place and size; a region taken without regard to the zoom would show other parts
    // of the page.
    const corners = `(async () => {
      const picture = Object.assign(new Image(), { src: "data:image/png;base64,${data.toString("base64")}" });
      await picture.decode();
      const canvas = new OffscreenCanvas(150, 75).getContext("2d");
      canvas.drawImage(picture, 0, 0);
      return [[2, 2], [147, 72]].flatMap(([x, y]) => [...canvas.getImageData(x, y, 1, 1).data]);
    })()`;
    expect(await window.run(corners)).toEqual([255, 0, 0, 255, 255, 0, 0, 255]);
  } finally {
    await end();
  }
});

it("shows the theme's colours, also after a reload", async () => {
  const dark = () => run('matchMedia("(prefers-color-scheme: dark)").matches');
  // The setter tells the window at once, which sends the colours before `run` sends its question,
  // so there is nothing to wait for.
  test.theme.colours = "dark";
  expect(await dark()).toBe(true);
  await test.window.reload();
  expect(await dark()).toBe(true);
  test.theme.colours = "light";
  expect(await dark()).toBe(false);
});

it("stays on its route when it loads anew", async () => {
  // `old` lives in the document alone: its absence afterwards proves a real load, while the hash
  // survives because a healthy page is reloaded in place.
  await run('location.hash = "/elsewhere"; window.old = true');
  await test.window.reload();
  expect(await run("[location.hash, 'old' in window]")).toEqual(["#/elsewhere", false]);
  await run('location.hash = ""');
});

it("asks before the user closes it, not when the page loads anew", async () => {
  const { window } = test;
  let asked = 0;
  window.on("close", (question) => {
    asked++;
    question.hold();
  });
  // The page's own reload announces itself by a navigation request, the command's only when the
  // navigation starts. Both must be told from closing; with nobody listening for "reload", both go
  // ahead.
  for (const reload of [() => run("location.reload()"), () => window.page.send("Page.reload")]) {
    const loaded = once(window, "loaded");
    await reload();
    await loaded;
    expect(asked).toBe(0);
  }
  const reloads = once(window, "reload");
  window.once("reload", (question) => question.hold());
  // As by the browser's own menu.
  void window.page.send("Page.reload").catch(() => {});
  await reloads;
  expect(await run("document.title")).toBe("Test");
  expect(window.loading).toBe(false);
  // The held reload has reset the mark that the page is leaving, so this question counts as
  // closing again.
  const question = once(window, "close");
  await window.page.send("Page.close");
  await question;
  expect(asked).toBe(1);
  expect(await run("document.title")).toBe("Test");
  // Left in place, the listener would hold the shared window open against later closing questions
  // too.
  window.removeAllListeners("close");
});

it("tells that the page was lost, and brings it back", async () => {
  const { window } = test;
  const lost = once(window, "lost");
  // Not awaited: the page that should answer dies of the command.
  window.page.send("Page.crash").catch(() => {});
  expect((await lost)[0]).toBe("crashed");
  expect(window.loading).toBe(true);
  await window.reload();
  expect(await run("seen[0]")).toBe("id");
});

it("keeps the page that it began with while another is built into the folder", async () => {
  const page = join(test.folder, "page");
  // Takes the files away under the running window, so both the request and the reload must be
  // served from what it kept. The folder is put back because the next test reads it.
  renameSync(page, `${page}-old`);
  try {
    expect(await run('fetch("/index.html").then((answer) => answer.status)')).toBe(200);
    await test.window.reload();
    expect(await run("document.title")).toBe("Test");
  } finally {
    renameSync(`${page}-old`, page);
  }
});

it("can be opened again after its page could not be", async () => {
  let broken = true;
  const start = () => {
    if (broken) throw new Error("nothing to start with");
  };
  const messages = new Messages({ folder: join(test.folder, "page"), global: "desk", start, api: "() => ({})" });
  const profile = join(test.folder, "again");
  const window = new Window({ title: "Again", messages, profile, width: 800, height: 600, unseen: true });
  // The failed `open` waits until its browser has ended. Otherwise the second one would find the
  // profile folder still in use.
  await expect(window.open()).rejects.toThrow("nothing to start with");
  expect(window.closed).toBe(false);
  broken = false;
  await window.open();
  expect(await window.run("document.title")).toBe("Test");
  await window.close();
});

it("comes back when its whole browser is gone, and is closed when nobody wants it back", async () => {
  const { window } = test;
  const back = once(window, "loaded");
  // `reload` must be called while "lost" is being told: right after its listeners the window looks
  // whether a new start has begun, and otherwise closes for good.
  window.once("lost", () => void window.reload());
  window.page.send("Browser.crash").catch(() => {});
  await back;
  expect(await run("document.title")).toBe("Test");
  const closed = once(window, "closed");
  // The `once` listener is used up, so this time nobody reloads and "closed" follows.
  window.page.send("Browser.crash").catch(() => {});
  await closed;
  expect(window.closed).toBe(true);
  await expect(run("1")).rejects.toThrow("The window is closed.");
});
