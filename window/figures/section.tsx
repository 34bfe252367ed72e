import { type ReactNode, useId } from "react";
import "./section.css";

interface SectionProps {
  title: ReactNode;
  /** What it comes to, in a sentence beside the title. */
  lead?: string;
  /** At the end of the title's row. */
  control?: ReactNode;
  children: ReactNode;
}

export function Section({ title, lead, control, children }: SectionProps) {
  const id = useId();
  return (
    <section className="figures-section" aria-labelledby={id}>
      <header>
        <h2 id={id}>{title}</h2>
        {lead && <p className="muted">{lead}</p>}
        {control && <div className="figures-section-control no-print">{control}</div>}
      </header>
      {children}
    </section>
  );
}

/** One of the few figures at the head of a screen; they stand in a `<dl className="key-figures">`. */
export function KeyFigure({ label, note, children }: { label: string; note?: string; children: ReactNode }) {
  return (
    <div>
      <dt>{label}</dt>
      <dd className="key-figure-value copyable">{children}</dd>
      {note && <dd>{note}</dd>}
    </div>
  );
}
