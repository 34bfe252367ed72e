/*
 * Shows a button that runs the comparison with MetaTrader for one chart, and a table that fills up
 * row by row as the run goes on. Each step from the run is merged into the state, and leaving the
 * view stops the run at its next step. Each row shows either the largest difference with a verdict
 * or the reason why there is none.
 */
import { useEffect, useRef, useState } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { axisTimeLabel } from "../../base/chart/paint/axis-time-label.ts";
import { callTool } from "../../base/data/call-tool.ts";
import { formatNumber } from "../../base/format.ts";
import { currentAccountKey } from "../../base/state/account-key.ts";
import { AI_ALLOW } from "../../base/widgets/ai-marks.ts";
import { Button } from "../../base/widgets/button.tsx";
import { ErrorText } from "../../base/widgets/error-text.tsx";
import { type ParityChart, type ParityRow, parityRun } from "./compare.ts";
import "./parity-check.css";

/**
 * The "error" key tells the two kinds of row apart; a failed one has a dash in place of the
 * number.
 */
function Verdict({ row, digits }: { row: ParityRow; digits: number }) {
  if ("error" in row) {
    return (
      <>
        <td className="num">–</td>
        <td className="muted">{row.error}</td>
      </>
    );
  }
  // Small tolerances need more decimals: with five digits a price tolerance is 0.000015, so six
  // decimals are shown, while with two digits it is 0.015 and three are enough.
  const { max, tol, ok, plot, at } = row.result;
  return (
    <>
      <td className="num">{formatNumber(max, tol < 0.01 ? digits + 1 : 3)}</td>
      <td className={ok ? undefined : "warn"}>
        {ok ? t("Cocok") : t("Berbeda di {plot}, {time}", { plot, time: axisTimeLabel(at, 60, { long: true }) })}
      </td>
    </>
  );
}

/** On demand: whether our formulas give what MetaTrader's give. Give it a key, so that its rows are one chart's. */
export function Mt5ParityCheck(chart: ParityChart) {
  // No rows means that nothing has been compared yet, while an empty list means that a run ended
  // without any; the button's text and the table depend on this.
  const [{ rows, error }, setState] = useState<{ rows?: ParityRow[]; error?: string }>({});
  const [busy, setBusy] = useState(false);
  // A ref and not state, because the running loop must see the current value and not the one from
  // its render.
  const shown = useRef(false);
  useEffect(() => {
    // Set here and not just as the initial value, since React may run the cleanup and then the
    // effect again for the same component.
    shown.current = true;
    return () => {
      shown.current = false;
    };
  }, []);

  async function compare() {
    setBusy(true);
    // Clears the old error but keeps the old rows, so the table doesn't vanish before the first
    // new step.
    setState(({ rows }) => ({ rows }));
    for await (const step of parityRun(callTool, { ...chart, account: currentAccountKey() })) {
      // Leaving the loop also closes the generator, so no further indicators are asked for.
      if (!shown.current) return;
      // A step with only an error keeps the rows shown so far, and one with only rows keeps the
      // error.
      setState((before) => ({ ...before, ...step }));
    }
    setBusy(false);
  }

  return (
    <div className="parity-check" {...AI_ALLOW}>
      <header>
        <h3>{t("Cocokkan dengan MetaTrader")}</h3>
        <Button small disabled={busy} onClick={() => void compare()}>
          {busy ? t("Membandingkan…") : rows ? t("Bandingkan lagi") : t("Bandingkan")}
        </Button>
      </header>
      <small>
        {t(
          "Membandingkan rumus indikator aplikasi dengan nilai dari MetaTrader pada 100 candle {timeframe} terakhir yang sudah tutup, dengan input bawaan MetaTrader. Hanya membaca; tidak ada order.",
          { timeframe: chart.timeframe },
        )}
      </small>
      {error && <ErrorText>{error}</ErrorText>}
      {rows && rows.length > 0 && (
        <table aria-label={t("Cocokkan dengan MetaTrader")}>
          <thead>
            <tr>
              <th>{t("Indikator")}</th>
              <th className="num">{t("Selisih terbesar")}</th>
              <th>{t("Hasil")}</th>
            </tr>
          </thead>
          <tbody>
            {rows.map((row) => (
              <tr key={row.id}>
                <td>{row.label}</td>
                <Verdict row={row} digits={chart.digits} />
              </tr>
            ))}
          </tbody>
        </table>
      )}
    </div>
  );
}
