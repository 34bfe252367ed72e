import { z } from "zod";
import { MAX_DRAWING_TEXT } from "../../shared/drawings.ts";
import { t } from "../../shared/i18n/t.ts";
import { failed } from "../../shared/result.ts";
import { asActor } from "../base/data/actor.ts";
import { callTool } from "../base/data/call-tool.ts";
import { Unsent } from "../base/state/unsent.ts";
import { tooLong } from "../base/widgets/limited-text.tsx";
import { offerTakeBack } from "../base/widgets/take-back.tsx";

/** What is kept of the text in a form that goes with its chart: it can no longer ask for a shorter one. */
export function leftText(typed: string): string {
  if (tooLong(typed, MAX_DRAWING_TEXT)) {
    const text = t("Teks di chart terlalu panjang: hanya {n} karakter pertama yang disimpan.", { n: MAX_DRAWING_TEXT });
    offerTakeBack({ text });
  }
  return typed.trim().slice(0, MAX_DRAWING_TEXT);
}

/**
 * What is typed on the chart until its form ends: of the drawing that has this id, or of a new note. The form saves it when it
 * goes, but not when it goes with the page or the program.
 */
export const typedText = new Unsent(
  "drawing-text",
  z.union([
    z.object({ id: z.number(), text: z.string().nullable() }),
    z.object({
      symbol: z.string(),
      kind: z.literal("note"),
      points: z.array(z.object({ t: z.number(), p: z.number() })),
      text: z.string(),
    }),
  ]),
);

/** Saves what was being typed when the page or the program ended, as its form would have. */
export async function saveTypedText(account: string | undefined): Promise<void> {
  const left = typedText.left(account);
  const typed = left.take();
  if (!typed) return;
  const drawing = { account, ...typed, text: typed.text && leftText(typed.text) };
  // It is the user's, also where an AI has opened the chart.
  const answer = await asActor(undefined, () => callTool("save_chart_drawing", drawing)).catch(failed);
  if (!answer.ok && !left.get()) left.set(typed);
}
