import { withAuditSource } from "../../core/accounts/context.ts";
import type { IpcResult } from "../../shared/result.ts";
import type { Shell } from "../shell.ts";
import type { CallTool } from "./tool-call.ts";

const done: IpcResult = { ok: true, data: {} };

/** What a UI script may do beside the window's own calls; answers nothing for any other name. */
export async function developmentCall(
  { window }: Shell,
  call: CallTool,
  name: unknown,
  args: unknown,
): Promise<IpcResult | undefined> {
  const given = (args ?? {}) as Record<string, unknown>;
  const page = window.ready?.page;
  const as = /^as:(.+):(\w+)$/.exec(String(name));
  if (as) return withAuditSource(as[1], () => call(as[2], args));
  if (name === "test:key") {
    for (const type of ["keyDown", "keyUp"]) await page?.send("Input.dispatchKeyEvent", { type, key: given.key });
    return done;
  }
  if (name === "test:click") {
    const at = { x: Math.round(Number(given.x)), y: Math.round(Number(given.y)), button: "left", clickCount: 1 };
    for (const type of ["mousePressed", "mouseReleased"]) await page?.send("Input.dispatchMouseEvent", { type, ...at });
    return done;
  }
  return undefined;
}
