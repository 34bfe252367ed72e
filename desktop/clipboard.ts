import type { Window } from "./window.ts";
import { PIECE } from "./wire.ts";

/** Puts a text on the clipboard. */
export async function copyText(window: Window, text: string): Promise<void> {
  await window.asFocused(() => window.run(`navigator.clipboard.writeText(${JSON.stringify(text)})`));
}

/** Puts a PNG picture on the clipboard. */
export async function copyPicture(window: Window, png: Buffer): Promise<void> {
  const text = png.toString("base64");
  // One long script would take the pipe many times longer than its pieces do.
  await window.run("globalThis.__picture = []; 0");
  const sent: Promise<unknown>[] = [];
  for (let at = 0; at < text.length; at += PIECE) {
    sent.push(window.run(`__picture.push("${text.slice(at, at + PIECE)}")`));
  }
  await Promise.all(sent);
  await window.asFocused(() =>
    window.run(`(async () => {
      const bytes = Uint8Array.from(atob(__picture.join("")), (letter) => letter.charCodeAt(0));
      delete globalThis.__picture;
      const type = "image/png";
      await navigator.clipboard.write([new ClipboardItem({ [type]: new Blob([bytes], { type }) })]);
    })()`),
  );
}
