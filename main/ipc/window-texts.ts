import { join } from "node:path";
import { CH } from "../../shared/channels.ts";
import { WindowTexts } from "../page/window-texts.ts";
import type { Shell } from "../shell.ts";
import { attempt, type Ipc } from "./ipc.ts";

export function registerWindowTextsIpc(ipc: Ipc, { app, quit, log }: Shell): void {
  const texts = new WindowTexts(join(app.userData, "window.json"), log);
  ipc.handle(CH.textsGet, () => attempt(() => texts.read()));
  ipc.handle(CH.textsKeep, (changes) =>
    attempt(async () => {
      await texts.change(changes);
      return true as const;
    }),
  );
  // What the window has handed in last may still be on its way to the disk.
  quit.atEnd("window texts", () => texts.read().catch(() => {}));
}
