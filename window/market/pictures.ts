import type { ChartShot } from "../../shared/analyses.ts";
import { t } from "../../shared/i18n/t.ts";
import type { IpcResult } from "../../shared/result.ts";
import { until } from "../ai-control/waits.ts";
import { windowApi } from "../base/api.ts";
import { store } from "../base/state/store.ts";
import { chartView } from "./handles/reach.ts";
import { quickMessage, sayBad, sayGood } from "./messages.ts";
import { screenStore } from "./screen-store.ts";
import { chosenSymbol, chosenTimeframe } from "./state.ts";

const two = (figure: number) => String(figure).padStart(2, "0");
const nextFrame = () => new Promise(requestAnimationFrame);

function pictureName(at: Date): string {
  const day = `${at.getFullYear()}-${two(at.getMonth() + 1)}-${two(at.getDate())}`;
  return `${chosenSymbol.get()}_${chosenTimeframe.get()}_${day}_${two(at.getHours())}${two(at.getMinutes())}.png`;
}

const LOADS_MS = 4500;

/** Until its candles have come, the chart shows those before, which no picture may tell as its own. */
async function chartHasLoaded(): Promise<boolean> {
  if (await until(() => !chartView()?.get().loading, LOADS_MS)) return true;
  const symbol = chosenSymbol.get();
  sayBad(`${t("Gambar gagal dibuat.")} ${t("Harga {symbol} belum datang.", { symbol })}`);
  return false;
}

/** Of all charts together. Pictures are taken from the window's pixels, so what has just closed must be gone from them. */
async function paintedChartArea() {
  await nextFrame();
  await nextFrame();
  const area = document.querySelector(".mk-charts")?.getBoundingClientRect();
  if (!area || area.width < 1 || area.height < 1) return undefined;
  const [x, y, width, height] = [area.x, area.y, area.width, area.height].map(Math.round);
  return { x, y, width, height };
}

async function takePicture(mode: "save" | "copy"): Promise<void> {
  const name = pictureName(new Date());
  const rect = await paintedChartArea();
  if (!rect) return sayBad(t("Gambar gagal dibuat."));
  const request = { mode, rect, name };
  const answer = await windowApi.chartSnap(request).catch(() => undefined);
  if (!answer?.ok) sayBad(t("Gambar gagal dibuat."));
  else if (answer.data?.saved) sayGood(mode === "save" ? t("Gambar tersimpan.") : t("Gambar disalin."));
}

export async function captureChartPicture(mode: "save" | "copy"): Promise<void> {
  if (!(await chartHasLoaded())) return;
  // Also what was said while it loaded.
  quickMessage.set(null);
  document.body.classList.add("picturing");
  await takePicture(mode).finally(() => document.body.classList.remove("picturing"));
}

/** A picture for strangers is being taken: no chart shows the user's trades. */
export const snapping = store(false);
/** The share dialog is open while there is one. */
export const shareCapture = screenStore<IpcResult<ChartShot> | undefined>(undefined);

const SETTLE_MS = 60;

export async function shareChartCapture(): Promise<void> {
  if (!(await chartHasLoaded()) || snapping.get()) return;
  snapping.set(true);
  document.body.classList.add("sa-snapping");
  try {
    const rect = await paintedChartArea();
    await new Promise((resolve) => setTimeout(resolve, SETTLE_MS));
    const capture = rect && (await windowApi.analysisCapture(rect));
    // The screen may have been left meanwhile.
    if (document.querySelector(".market"))
      shareCapture.set(capture ?? { ok: false, error: t("Area chart tidak terbaca.") });
  } finally {
    document.body.classList.remove("sa-snapping");
    snapping.set(false);
  }
}
