import type { ShareImagesRequest } from "../../../shared/files.ts";
import { t } from "../../../shared/i18n/t.ts";
import { windowApi } from "../../base/api.ts";
import type { SharePage } from "../card/model.ts";
import { cardPng } from "../card/render.ts";
import type { ShareChoices } from "./choices.ts";

/** The main process takes no more in one go. */
const MOST_PICTURES = 10;

/** Copies the page that is shown, or saves or shares them all. Gives what there is to tell about it. */
export async function shareCardImages(
  request: Omit<ShareImagesRequest, "images">,
  pages: readonly SharePage[],
  shown: SharePage,
  { size, theme }: ShareChoices,
): Promise<string | undefined> {
  const wanted = request.mode === "copy" ? [shown] : pages;
  if (wanted.length > MOST_PICTURES) {
    return t("Paling banyak {n} gambar sekaligus. Persempit dampak atau mata uangnya.", { n: MOST_PICTURES });
  }
  const images: string[] = [];
  for (const page of wanted) {
    // Lets the window react to the user between two pictures.
    await new Promise((resolve) => setTimeout(resolve));
    images.push(cardPng(page, size, theme));
  }
  const answer = await windowApi.shareImages({ ...request, images });
  if (!answer.ok) return answer.error;
  const { n, of } = shown;
  if (request.mode === "copy") {
    return of > 1
      ? t("Gambar {n} dari {of} disalin. Pakai Simpan atau Bagikan… untuk semua gambar.", { n, of })
      : t("Gambar disalin. Tempel di chat atau grup.");
  }
  if (request.mode === "share" || !answer.data?.done) return undefined;
  return of > 1 ? t("{n} gambar disimpan.", { n: of }) : t("Gambar disimpan.");
}
