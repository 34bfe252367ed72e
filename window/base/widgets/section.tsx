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

/** A part of a screen, under a rule and a title. */
export function Section({ title, lead, control, children }: SectionProps) {
  const id = useId();
  return (
    <section className="page-section" aria-labelledby={id}>
      <header>
        <h2 id={id}>{title}</h2>
        {lead && <p className="muted">{lead}</p>}
        {control && <div className="page-section-control no-print">{control}</div>}
      </header>
      {children}
    </section>
  );
}
