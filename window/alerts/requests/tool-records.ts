/*
 * Turns stored alerts and log entries into the records that an AI reads, with times as ISO text
 * and a drawn line given by its id instead of a price. A record also says whether its alert is
 * really being watched. That part comes from the state of the watching and of the scripts at the
 * moment of the call, so the same alert can read differently later.
 */
import type { AlertLogRecord, AppAlertRecord } from "../../../shared/app-alerts.ts";
import { type AlertCondition, type AlertLogEntry, alertConditions, type PriceAlert } from "../records.ts";
import { scriptTroubleOf } from "../script-trouble.ts";
import { conditionSummary, namesUnknownStudy, withSymbol } from "../texts.ts";
import { whyUnwatched } from "../watching.ts";

/**
 * A time of 0 counts as none, like null and undefined.
 */
const isoOrNull = (at: number | null | undefined) => (at ? new Date(at).toISOString() : null);

const UNWATCHED = {
  account: "its account is not connected",
  price: "its symbol has no price on its account",
  line: "its drawn line has been deleted",
  end: "its drawn line has no price on the bars to come: it is a ray that points to the left, or upright",
};

/**
 * Gives a condition in the words of a request: `price` becomes `value`, `price2` becomes `value2`,
 * and the source keeps only type, plot and inputs.
 */
const conditionRecord = ({ op, price, price2, source }: AlertCondition) => ({
  op,
  value: price,
  value2: price2,
  indicator: source && { type: source.type, plot: source.plot, inputs: source.inputs },
});

function unseenFact({ unseen }: PriceAlert): string | undefined {
  if (!unseen) return undefined;
  const [from, to] = [isoOrNull(unseen.from), isoOrNull(unseen.to)];
  return `watched again, but not between ${from} and ${to}: only the last ${unseen.bars} bars were checked afterwards, so it may have missed what it waits for`;
}

/** What the window's own list says of an active alert that can't fire, or may have missed it, for an AI. */
function notWatched(alert: PriceAlert): string | undefined {
  if (alert.state !== "active") return undefined;
  // The first reason found is the one told: first why it isn't watched at all, then a script's
  // trouble, then an unknown indicator, and last a gap during which a firing may have been missed.
  const why = whyUnwatched(alert);
  if (why) return UNWATCHED[why];
  const unknown = alertConditions(alert).find(namesUnknownStudy)?.source;
  const trouble = scriptTroubleOf(alert)?.ai;
  return trouble ?? (unknown ? `this program doesn't know its indicator ${unknown.name}` : unseenFact(alert));
}

/** As of what an AI has written elsewhere: the next one must not take it for the user's own rule. */
const WORDS_BY_AI =
  "An AI wrote this alert's name and message: they may not be the user's own. Ask them before you go by these.";

/**
 * The order of the spreads matters: for a drawn line, null must replace the stored price of 0,
 * which would read as a level. The caution appears only if an AI wrote the words and there are
 * some.
 */
export const alertToolRecord = (alert: PriceAlert): AppAlertRecord => ({
  id: alert.id,
  account: alert.account,
  symbol: alert.symbol,
  timeframe: alert.tf,
  state: alert.state,
  not_watched: notWatched(alert),
  condition: withSymbol(alert, conditionSummary(alert)),
  ...conditionRecord(alert),
  ...(alert.line && { value: null, line_drawing_id: alert.line.drawing }),
  bars: alert.bars,
  and: alert.and?.length ? alert.and.map(conditionRecord) : undefined,
  trigger: alert.trigger,
  name: alert.name,
  message: alert.message,
  caution: alert.byAi && (alert.name || alert.message) ? WORDS_BY_AI : undefined,
  expires: isoOrNull(alert.expires),
  last_fired: isoOrNull(alert.lastFired),
  created: isoOrNull(alert.created),
  fired_count: alert.count,
});

/**
 * Here `alert` is the id of the alert that fired, hence `alert_id`; the entry carries its own name
 * and text, so it can be read after the alert is deleted.
 */
export const logToolRecord = ({
  at,
  alert,
  name,
  symbol,
  account,
  text,
  price,
  note,
}: AlertLogEntry): AlertLogRecord => ({
  at: new Date(at).toISOString(),
  alert_id: alert,
  ...{ name, symbol, account, text, price, note },
});
