import type { ReactNode } from "react";
import type { AiMark } from "./ai-marks.ts";
import { Tip } from "./tip.tsx";

interface RailControlProps {
  side: "left" | "right";
  /** All that the control says, for a screen reader. */
  label: string;
  /** The tooltip: a name, and what there is to know about it now. */
  title: string;
  detail?: ReactNode;
  children: ReactNode;
}

/** A control of a rail beside its tooltip, which opens towards the middle of the window. */
export function RailTip({ side, title, detail, children }: Omit<RailControlProps, "label">) {
  const text = detail ? (
    <>
      <b>{title}</b>
      <br />
      {detail}
    </>
  ) : (
    title
  );
  return (
    <Tip text={text} side={side === "left" ? "right" : "left"} named>
      {children}
    </Tip>
  );
}

export function RailButton(props: RailControlProps & { id?: string; pressed?: boolean; ai?: AiMark; onClick(): void }) {
  const { id, label, pressed, ai, onClick, children, ...tip } = props;
  return (
    <RailTip {...tip}>
      <button
        id={id}
        type="button"
        className="rail-item"
        aria-label={label}
        aria-pressed={pressed}
        onClick={onClick}
        {...ai}
      >
        {children}
      </button>
    </RailTip>
  );
}

export function RailLink(props: RailControlProps & { route: string; current: boolean; badge: boolean }) {
  const { label, route, current, badge, children, ...tip } = props;
  return (
    <RailTip {...tip}>
      <a className="rail-item" href={`#/${route}`} aria-label={label} aria-current={current ? "page" : undefined}>
        {children}
        {badge && <span className="rail-badge" />}
      </a>
    </RailTip>
  );
}
