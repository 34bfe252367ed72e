import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { callerNamed, inNameOf } from "../../core/call/call.ts";
import type { Window } from "../../desktop/window.ts";
import type { IpcResult } from "../../shared/result.ts";
import type { Note } from "../../shim/endpoint.ts";
import { areaInPage } from "../page/picture.ts";
import type { Program } from "../program.ts";
import { type CallTool, callReport } from "./call-report.ts";

type Args = Record<string, unknown>;
type PageCalls = Record<string, (window: Window, args: Args) => Promise<unknown>>;

const plainName = (name: unknown, otherwise: string) => String(name ?? "").replace(/[^A-Za-z0-9-]/g, "") || otherwise;

/** Keys and clicks that the page can't tell from its user's. */
const HANDS: PageCalls = {
  async "test:key"({ page }, { key }) {
    for (const type of ["keyDown", "keyUp"]) await page.send("Input.dispatchKeyEvent", { type, key });
  },
  async "test:click"({ page }, { x, y }) {
    const at = { x: Math.round(Number(x)), y: Math.round(Number(y)), button: "left", clickCount: 1 };
    for (const type of ["mousePressed", "mouseReleased"]) await page.send("Input.dispatchMouseEvent", { type, ...at });
  },
};

/** Takes pictures for films and guides. */
const camera = (folder: string, maxWidth: number): PageCalls => ({
  async "test:frame"(window, { name }) {
    const { data } = await window.picture({ maxWidth, format: "jpeg", quality: 95 });
    const film = join(folder, plainName(name, "demo"));
    await mkdir(film, { recursive: true });
    await writeFile(join(film, `${Date.now()}.jpg`), data);
  },
  async "test:zoom"(window, { factor }) {
    await window.page.send("Emulation.clearDeviceMetricsOverride");
    // The page takes back its size a moment later.
    await new Promise((resolve) => setTimeout(resolve, 200));
    const zoom = Math.min(3, Math.max(0.5, Number(factor) || 1));
    const { width, height } = await window.pageSize();
    const deviceScaleFactor = Number(await window.run("devicePixelRatio")) * zoom;
    const size = { width: Math.round(width / zoom), height: Math.round(height / zoom) };
    await window.page.send("Emulation.setDeviceMetricsOverride", { ...size, deviceScaleFactor, mobile: false });
  },
  async "test:shot"(window, { rect, name }) {
    const area = rect ? areaInPage(rect, await window.pageSize()) : undefined;
    const { data, width, height } = await window.picture({ rect: area });
    await mkdir(join(folder, "shots"), { recursive: true });
    await writeFile(join(folder, "shots", `${plainName(name, "shot")}.png`), data);
    return { width, height };
  },
});

/** What a script that steers the window may call beside the tools; answers nothing for any other name. */
export function developmentCalls({ ai, window, switches }: Program, call: CallTool) {
  const { slowTool, activityTest, framesDir, frameWidth } = switches;
  const pageCalls: PageCalls = { ...HANDS, ...(framesDir && camera(framesDir, frameWidth)) };

  const noted = (source: string, tool: string, args: unknown, answer: IpcResult) => {
    ai.called(callReport(source, tool, args, answer));
    return answer;
  };

  return async (name: string, args: unknown): Promise<IpcResult | undefined> => {
    if (slowTool?.tool === name && JSON.stringify(args).includes(slowTool.text)) {
      await new Promise((resolve) => setTimeout(resolve, slowTool.ms));
      return undefined;
    }
    const note = /^ai-note:(\w+)$/.exec(name)?.[1];
    if (note && activityTest) {
      ai.noted("terminal", note as Note, Number.NaN);
      return { ok: true, data: {} };
    }
    const tool = /^ai:(\w+)$/.exec(name)?.[1];
    if (tool && activityTest) return noted("terminal", tool, args, await call(tool, args));
    const [, source, named] = /^as:(.+):(\w+)$/.exec(name) ?? [];
    if (source) return noted(source, named, args, await inNameOf(callerNamed(source), () => call(named, args)));

    const open = window.ready;
    if (!open || !Object.hasOwn(pageCalls, name)) return undefined;
    return { ok: true, data: (await pageCalls[name](open, (args ?? {}) as Args)) ?? {} };
  };
}
