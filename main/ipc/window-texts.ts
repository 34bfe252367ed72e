import { CH } from "../../shared/channels.ts";
import type { Shell } from "../shell.ts";
import { attempt, type Ipc } from "./ipc.ts";

export function registerWindowTextsIpc(ipc: Ipc, { texts, quit }: Shell): void {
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
