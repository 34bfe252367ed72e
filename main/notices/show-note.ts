import { showNotice } from "../../desktop/notices.ts";
import { t } from "../../shared/i18n/t.ts";
import type { Push } from "../page/push.ts";
import type { MainWindow } from "../window.ts";
import type { DesktopNote } from "./notifier.ts";

interface NotesHooks {
  window: Pick<MainWindow, "ready" | "focus">;
  /** Notes from before the first window wait for it. */
  shown: Promise<unknown>;
  /** Whether the window is locked, and notes must not show their text to people who pass by. */
  hidden: () => boolean;
  /** Answers a text without account numbers while the window hides those. */
  asShown: (text: string) => Promise<string>;
  /** Nobody sees the screen: notes are only logged. */
  unseen: boolean;
  push: Push;
  log: (...parts: unknown[]) => void;
}

/** An alert of the window may take so long to find what its copy at the expert has rung for. */
const SAME_MS = 60_000;

/** Shows a note on the desktop; whoever calls has asked whether the user wants any. */
export function makeShowNote({
  window,
  shown,
  hidden,
  asShown,
  unseen,
  push,
  log,
}: NotesHooks): (note: DesktopNote) => void {
  /** The last note of each tag that more than one may tell of. */
  const told = new Map<string, { yields: boolean; at: number }>();
  return (note) => {
    const { tag = "", yields = false } = note;
    const last = told.get(tag);
    const isSame = last !== undefined && Math.abs(Date.now() - last.at) < SAME_MS;
    if (isSame && yields) return;
    if (tag) told.set(tag, { yields, at: Date.now() });
    const { title, body, route } = hidden()
      ? { title: "Zuvara", body: t("Ada pemberitahuan baru. Buka ZUV untuk melihatnya."), route: note.route }
      : note;
    log("notify:", JSON.stringify({ title, body, route }));
    if (unseen) return;
    const onClick = async () => {
      await window.focus();
      push("onNavigate", route, undefined, note.account);
    };
    const show = async () => {
      await shown;
      const texts = {
        title: await asShown(title),
        body: await asShown(body),
        tag: note.tag,
        quiet: isSame && last.yields,
      };
      const open = window.ready;
      if (open) showNotice(open, { ...texts, onClick: () => void onClick().catch((error) => log("notify:", error)) });
    };
    show().catch((error) => log("notify:", error));
  };
}
