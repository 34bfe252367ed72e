import { t } from "../../shared/i18n/t.ts";
import { givenPriceText } from "../base/format.ts";
import { listText } from "./figures.ts";
import { levelChangeText, slipDigits } from "./levels.ts";
import { orderLine } from "./order-line.ts";
import { isChange, type Level, type SlipPreview } from "./preview.ts";

/** Where a level stands after a yes; 0 without one. */
const after = (level: Level): number => (isChange(level) ? level.to : Number(level ?? 0));

/** A market order has the price of its moment, which is no change of the order. */
const entryOf = ({ about, entry_price, price }: SlipPreview): Level =>
  about.action === "open" && about.type !== "market" ? entry_price : price;

/** What an AI asks for otherwise than in its `older` question about the same. Grids may differ in more. */
export function changesSince(older: SlipPreview, newer: SlipPreview): readonly string[] {
  const digits = Math.max(slipDigits(older), slipDigits(newer));
  const [before, now] = [orderLine(older), orderLine(newer)];
  const levels = [
    [t("Harga trigger"), older.trigger_price, newer.trigger_price],
    [t("Harga"), entryOf(older), entryOf(newer)],
    ["SL", older.sl ?? older.new_sl, newer.sl ?? newer.new_sl],
    ["TP", older.tp ?? older.new_tp, newer.tp ?? newer.new_tp],
  ] as const;
  return [
    ...(before === now ? [] : [`${before} → ${now}`]),
    ...levels.flatMap(([name, from, to]) =>
      after(from) === after(to)
        ? []
        : `${name} ${levelChangeText(after(from), digits)} → ${levelChangeText(after(to), digits)}`,
    ),
  ];
}

/** One of several slips: waiting orders may differ by their prices alone. */
function nameOf(preview: SlipPreview): string {
  const { about, entry_price: price } = preview;
  const line = orderLine(preview);
  return price && about.action === "open" && about.type !== "market"
    ? `${line} @ ${givenPriceText(price, slipDigits(preview))}`
    : line;
}

/** For whoever has read the older slip: this one stands where that stood. */
export function insteadText(older: SlipPreview, newer: SlipPreview, sender = "AI"): string {
  const changes = changesSince(older, newer);
  return changes.length > 0
    ? t("Slip ini menggantikan yang sebelumnya dari {sender}: {changes}.", { sender, changes: changes.join("; ") })
    : t("Slip ini menggantikan yang sebelumnya dari {sender}.", { sender });
}

/** For whoever reads a slip that its AI may have corrected since: both can still be sent. */
export const correctionText = (corrections: readonly SlipPreview[], sender = "AI"): string =>
  corrections.length === 0
    ? ""
    : t(
        "Sesudah slip ini {sender} juga menyiapkan {orders}, mungkin sebagai penggantinya. Setujui yang ini hanya kalau Anda mau ini juga.",
        { sender, orders: listText(corrections.map(nameOf)) },
      );

/** `accountOf` names an account where that has to be told. */
export const ordersText = (previews: readonly SlipPreview[], accountOf: (key?: string) => string | undefined): string =>
  listText(
    previews.map((preview) => {
      const account = accountOf(preview.account);
      return account ? `${nameOf(preview)} (${account})` : nameOf(preview);
    }),
  );

/** What its user will be asked after this slip: one of them may correct it, or be more urgent. */
export const waitingText = (
  waiting: readonly SlipPreview[],
  accountOf: (key?: string) => string | undefined = () => undefined,
): string =>
  waiting.length === 0
    ? ""
    : t("Sesudah slip ini masih ada {n} slip AI yang menunggu jawaban Anda: {orders}.", {
        n: waiting.length,
        orders: ordersText(waiting, accountOf),
      });

/** The same while no slip is shown, since its user is at something else. */
export const heldBackText = (
  waiting: readonly SlipPreview[],
  accountOf: (key?: string) => string | undefined,
): string =>
  waiting.length === 0
    ? ""
    : t(
        "AI menunggu jawaban Anda: {orders}. Slipnya tampil setelah yang sedang terbuka selesai dan Anda berhenti sejenak.",
        {
          orders: ordersText(waiting, accountOf),
        },
      );
