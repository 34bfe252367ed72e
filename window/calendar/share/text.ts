/*
 * Writes a card as a chat message, from the same card data that the pictures are made of.
 * shareCardText sets the title and the closing line around the lines for the card's kind; an empty
 * string among them becomes a blank line when all are joined.
 */
import { CALENDAR_SHARE_CLOSING, CALENDAR_SHARE_LEGEND } from "../../../shared/i18n/passages.ts";
import { t } from "../../../shared/i18n/t.ts";
import { arrowOf } from "../card/layout.ts";
import { type ListCard, type OneCard, PRODUCT_SITE, type ShareCard, type ShareRow } from "../card/model.ts";

const MARKS = { high: "🔴", moderate: "🟠", low: "⚪", none: "▫️" };

/** As chat programs mark it. */
const bold = (text: string) => `*${text}*`;
const indented = (text: string) => `      ${text}`;

/**
 * Without an actual figure its whole part is left out, and a `vs` of 0 adds no arrow.
 */
function figures({ actual, vs, forecast, previous }: ShareRow): string {
  const out = actual === null ? [] : [`${t("Aktual")} ${actual}${vs ? ` ${arrowOf(vs)}` : ""}`];
  return [...out, `${t("perk.")} ${forecast}`, `${t("seb.")} ${previous}`].join(", ");
}

function oneLines({ date, row, zone, alt, countdown }: OneCard): string[] {
  return [
    date,
    "",
    `${MARKS[row.imp]} ${row.time} ${zone}  ${row.currency}  ${bold(row.event)}`,
    ...[alt, figures(row), ...(countdown ? [countdown.left] : [])].map(indented),
    "",
  ];
}

function listLines({ date, zone, groups, showFx }: ListCard): string[] {
  // Empty texts must go before the indenting, which would turn them into lines of six spaces.
  const rowLines = (row: ShareRow) => [
    `${MARKS[row.imp]} ${row.time}  ${row.currency}  ${row.imp === "high" ? bold(row.event) : row.event}`,
    ...[row.alt.join(", "), showFx ? figures(row) : ""].filter(Boolean).map(indented),
  ];
  return [
    `${date}, ${zone.toLowerCase()}`,
    ...groups.flatMap(({ label, rows }) => ["", ...(label ? [bold(label)] : []), ...rows.flatMap(rowLines)]),
    "",
    t(CALENDAR_SHARE_LEGEND),
  ];
}

/** A card as a message for a chat group. */
export function shareCardText(card: ShareCard): string {
  const lines = card.kind === "one" ? oneLines(card) : listLines(card);
  return [bold(card.title), ...lines, t(CALENDAR_SHARE_CLOSING, { site: PRODUCT_SITE })].join("\n");
}
