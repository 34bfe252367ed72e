import { useEffect, useEffectEvent, useState } from "react";
import type { SharedAnalysis } from "../../shared/analyses.ts";
import { t } from "../../shared/i18n/t.ts";
import { useServerClockOffset } from "../account/server-clock.ts";
import { useApp } from "../base/app-context.ts";
import { callTool } from "../base/data/call-tool.ts";
import { type AnalysisOutcome, levelsOf } from "./outcome.ts";
import { CANDLE_PAGE, outcomeFromHistory, type ReadCandles } from "./outcome-history.ts";

/** Has neither while the outcome is being worked out. */
interface Judged {
  status?: AnalysisOutcome;
  note?: string;
}

/** Analyses are judged one at a time, so that a list of them never holds up an order on its way to the terminal. */
let turn: Promise<unknown> = Promise.resolve();

async function judge(
  analysis: SharedAnalysis,
  account: string,
  offsetMs: number,
  signal: AbortSignal,
): Promise<Judged> {
  const { pair } = analysis;
  const read: ReadCandles = async (timeframe, start) => {
    signal.throwIfAborted();
    const answer = await callTool("get_candles", { account, symbol: pair, timeframe, count: CANDLE_PAGE, start });
    if (answer.ok) return answer.data.candles;
    // A terminal may refuse a page that lies beyond its history.
    if (start > 0) return [];
    throw new Error(answer.error);
  };
  try {
    const status = await outcomeFromHistory(analysis, read, offsetMs);
    if (status) return { status };
    return {
      note: t("Riwayat {pair} di MT5 tidak sampai ke waktu posting, jadi statusnya tidak bisa dihitung.", {
        pair,
      }),
    };
  } catch {
    return { note: t("{pair} tidak ada di akun MT5 ini, jadi statusnya tidak bisa dihitung.", { pair }) };
  }
}

/** What became of an analysis, by the prices of the reader's own account. */
export function useAnalysisOutcome(analysis: SharedAnalysis): Judged {
  const { connected, active } = useApp();
  const offsetMs = useServerClockOffset();
  const [judged, setJudged] = useState<Judged>({});
  const id = levelsOf(analysis) && analysis.id;
  const account = connected && offsetMs !== undefined ? active?.key : undefined;

  const begin = useEffectEvent((on: string, signal: AbortSignal) => {
    turn = turn.then(async () => {
      const found = await judge(analysis, on, offsetMs ?? 0, signal);
      if (!signal.aborted) setJudged(found);
    });
  });
  useEffect(() => {
    setJudged({});
    if (!id || !account) return;
    const run = new AbortController();
    begin(account, run.signal);
    return () => run.abort();
  }, [id, account]);
  return id && !account ? { note: t("Hubungkan MT5 untuk melihat status dari harga.") } : judged;
}
