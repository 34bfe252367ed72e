import { t } from "../../shared/i18n/t.ts";
import { windowApi } from "../api.ts";
import { quickMessage, sayBad, sayGood } from "./messages.ts";
import { chosenSymbol, chosenTimeframe } from "./state.ts";

const two = (figure: number) => String(figure).padStart(2, "0");
const nextFrame = () => new Promise(requestAnimationFrame);

function pictureName(at: Date): string {
  const day = `${at.getFullYear()}-${two(at.getMonth() + 1)}-${two(at.getDate())}`;
  return `${chosenSymbol.get()}_${chosenTimeframe.get()}_${day}_${two(at.getHours())}${two(at.getMinutes())}.png`;
}

/** Of all charts together, as they stand on the screen. */
export async function captureChartPicture(mode: "save" | "copy"): Promise<void> {
  quickMessage.set(null);
  // The picture is taken from the window's pixels: the menu must be gone from them.
  await nextFrame();
  await nextFrame();
  const area = document.querySelector(".mk-charts")?.getBoundingClientRect();
  if (!area || area.width < 1 || area.height < 1) return sayBad(t("Gambar gagal dibuat."));
  const [x, y, width, height] = [area.x, area.y, area.width, area.height].map(Math.round);
  const request = { mode, rect: { x, y, width, height }, name: pictureName(new Date()) };
  const answer = await windowApi.chartSnap(request).catch(() => undefined);
  if (!answer?.ok) sayBad(t("Gambar gagal dibuat."));
  else if (answer.data?.saved) sayGood(mode === "save" ? t("Gambar tersimpan.") : t("Gambar disalin."));
}
