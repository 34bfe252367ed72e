import type { ReactNode } from "react";
import { t } from "../../shared/i18n/t.ts";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { Section } from "../base/widgets/section.tsx";
import { type EquityAnswer, EquityChart, type Held } from "./equity-chart.tsx";
import "./figures.css";

export const EQUITY_POINTS = 160;

interface EquitySectionProps {
  answer: EquityAnswer | undefined;
  /** What the account holds now, where that is newer than the answer. */
  now?: Held;
  error: string | undefined;
  /** Said until either comes. */
  waiting: string;
  /** Said under the chart. */
  children?: ReactNode;
}

export function EquitySection({ answer, now, error, waiting, children }: EquitySectionProps) {
  return (
    <Section title={t("Perjalanan equity")}>
      {answer && <EquityChart answer={answer} now={now} />}
      {children}
      {error && <ErrorText>{error}</ErrorText>}
      {!answer && !error && <p className="figures-waiting">{waiting}</p>}
    </Section>
  );
}
