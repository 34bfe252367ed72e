/*
 * Builds a complete window for one test file or test: a temporary folder holds the page, the
 * browser's profile and a file outside the page's reach, and a `Window` is opened on them. The
 * returned `theme` and `start` are the objects the window works with, so tests steer it by
 * changing them. Callers must await `end`, which closes the browser before it removes the folder.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Messages } from "./messages.ts";
import { ColourTheme } from "./theme.ts";
import { Window } from "./window.ts";

const PAGE = `<!doctype html><title>Test</title><link rel="icon" href="data:,"><body><h1>Hello</h1>
<script src="/first.js"></script>`;

/**
 * For tests: an unseen window with a small page of its own. `end` closes it and removes its files. `preferences` are what
 * its user has set in the browser before.
 */
export async function openTestWindow(preferences?: object) {
  const folder = mkdtempSync(join(tmpdir(), "desktop-"));
  const files = join(folder, "page");
  const theme = new ColourTheme();
  const start = { language: "id" };
  const messages = new Messages({
    folder: files,
    global: "desk",
    start: () => start.language,
    api: `(transport, language) => ({
      language,
      ask: (...args) => transport.request("ask", args),
      request: (channel, ...args) => transport.request(channel, args),
      tell: (channel, ...args) => transport.send(channel, args),
      hear: (listener) => transport.on("hear", listener),
    })`,
  });
  mkdirSync(files);
  writeFileSync(join(files, "index.html"), PAGE);
  // `seen` keeps what the page's first script found, and so also shows that scripts ran again
  // after a reload.
  writeFileSync(join(files, "first.js"), "globalThis.seen = [desk.language, Object.isFrozen(desk), typeof __post];");
  writeFileSync(join(files, "worker.js"), 'import { from } from "./part.js"; postMessage(typeof desk + from);');
  writeFileSync(join(files, "part.js"), 'export const from = " from a module";');
  // Lies beside the page's folder, where a path with `..` would find it.
  writeFileSync(join(folder, "secret.txt"), "secret");
  if (preferences) {
    mkdirSync(join(folder, "profile", "Default"), { recursive: true });
    // Has to be written before the window opens, because the browser reads its preferences when it
    // starts.
    writeFileSync(join(folder, "profile", "Default", "Preferences"), JSON.stringify(preferences));
  }
  const window = new Window({
    title: "Test",
    messages,
    theme,
    profile: join(folder, "profile"),
    width: 1000,
    height: 700,
    unseen: true,
  });
  await window.open();
  const end = async () => {
    await window.close();
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  };
  return { window, messages, theme, start, folder, end };
}
