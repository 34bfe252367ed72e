/*
 * Draws one row of the MT5 settings: a state icon picked by tone, the shared setting row around
 * its control, and the extra part below.
 */
import type { ReactNode } from "react";
import { Drawing } from "../drawing.tsx";
import { SettingRow } from "../section.tsx";

/**
 * The ok and info icons continue this path, so what is appended has to begin with an absolute
 * move.
 */
const CIRCLE = "M10 17.5a7.5 7.5 0 1 0 0-15 7.5 7.5 0 0 0 0 15";
const MT5_STATE_ICONS = {
  ok: `${CIRCLE}M6.8 10.2l2.2 2.2 4.2-4.6`,
  warn: "M10 3l7.8 13.5H2.2zM10 8.2v3.8M10 14.2v.1",
  info: `${CIRCLE}M7.2 10h5.6`,
};

interface Mt5RowProps {
  id: "algo" | "keep" | "allow" | "push" | "bars";
  tone: keyof typeof MT5_STATE_ICONS;
  name: string;
  help: string;
  /** The value, and what changes it. */
  children: ReactNode;
  /** Under the row. */
  extra?: ReactNode;
}

export function Mt5Row({ id, tone, name, help, children, extra }: Mt5RowProps) {
  return (
    <div className="mt5-row" data-mt5={id} data-tone={tone}>
      <Drawing path={MT5_STATE_ICONS[tone]} />
      <SettingRow name={name} help={help}>
        {children}
      </SettingRow>
      {extra}
    </div>
  );
}
