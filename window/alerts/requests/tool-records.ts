import type { AlertLogRecord, AppAlertRecord } from "../../../shared/app-alerts.ts";
import type { AlertCondition, AlertLogEntry, PriceAlert } from "../records.ts";
import { conditionSummary } from "../texts.ts";

const isoOrNull = (at: number | null | undefined) => (at ? new Date(at).toISOString() : null);

const conditionRecord = ({ op, price, price2, source }: AlertCondition) => ({
  op,
  value: price,
  value2: price2,
  indicator: source && { type: source.type, plot: source.plot, inputs: source.inputs },
});

export const alertToolRecord = (alert: PriceAlert): AppAlertRecord => ({
  id: alert.id,
  symbol: alert.symbol,
  timeframe: alert.tf,
  state: alert.state,
  condition: conditionSummary(alert),
  ...conditionRecord(alert),
  ...(alert.line && { value: null, line_drawing_id: alert.line.drawing }),
  bars: alert.bars,
  and: alert.and?.length ? alert.and.map(conditionRecord) : undefined,
  trigger: alert.trigger,
  name: alert.name,
  message: alert.message,
  expires: isoOrNull(alert.expires),
  last_fired: isoOrNull(alert.lastFired),
  created: isoOrNull(alert.created),
  fired_count: alert.count,
});

export const logToolRecord = ({ at, alert, name, symbol, text, price, note }: AlertLogEntry): AlertLogRecord => ({
  at: new Date(at).toISOString(),
  alert_id: alert,
  ...{ name, symbol, text, price, note },
});
