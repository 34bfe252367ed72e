import { type KeyboardEvent, type ReactNode, useId, useRef } from "react";
import type { AiMark } from "./ai-marks.ts";
import { COLUMN, ROW, stepInRow } from "./row-steps.ts";
import "./tabs.css";

interface TabsProps<Id extends string> {
  /** Read out as the name of the row of tabs. */
  label: string;
  tabs: readonly { id: Id; label: ReactNode }[];
  value: Id;
  onChange(id: Id): void;
  /** For those who must find them by id: a tab is `tab`, a dash and its own. */
  ids?: { tab: string; panel: string };
  /** A column beside the panel, in place of a row above it. */
  vertical?: boolean;
  /** The open tab takes the focus when the dialog around it opens. */
  autoFocus?: boolean;
  /** What an AI may do with the tabs themselves. */
  ai?: AiMark;
  /** The panel of the open tab. */
  children: ReactNode;
}

/** Views of one place; one press of Tab passes the whole row, the arrow keys move in it. */
export function Tabs<Id extends string>(props: TabsProps<Id>) {
  const { label, tabs, value, onChange, ids, vertical, autoFocus, ai, children } = props;
  const own = useId();
  const { tab: id, panel } = ids ?? { tab: own, panel: `${own}-panel` };
  // If the open panel has no tab in this row, the first tab stays within the keyboard's reach.
  const at = Math.max(
    0,
    tabs.findIndex((tab) => tab.id === value),
  );
  const row = useRef<HTMLDivElement>(null);
  const onKeyDown = (event: KeyboardEvent) => {
    const next = stepInRow(event.key, at, tabs.length, vertical ? COLUMN : ROW);
    if (next === undefined) return;
    event.preventDefault();
    onChange(tabs[next].id);
    (row.current?.children[next] as HTMLElement | undefined)?.focus();
  };
  return (
    <>
      <div
        ref={row}
        className="tabs"
        role="tablist"
        aria-orientation={vertical ? "vertical" : undefined}
        aria-label={label}
        onKeyDown={onKeyDown}
        {...ai}
      >
        {tabs.map((tab, i) => (
          <button
            key={tab.id}
            id={`${id}-${tab.id}`}
            type="button"
            role="tab"
            aria-selected={tab.id === value}
            aria-controls={panel}
            tabIndex={i === at ? 0 : -1}
            data-autofocus={(autoFocus && i === at) || undefined}
            data-words={typeof tab.label === "string" ? tab.label : undefined}
            onClick={() => onChange(tab.id)}
          >
            {tab.label}
          </button>
        ))}
      </div>
      <div id={panel} className="tabs-panel" role="tabpanel" aria-labelledby={`${id}-${value}`}>
        {children}
      </div>
    </>
  );
}
