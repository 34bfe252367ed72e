import type { ComponentProps, ReactNode } from "react";
import { ONE_PRESS } from "../state/stray-presses.ts";
import "./page.css";

/** The column in which a screen stands, so that its title and edges stay where they are from one screen to the next. */
export function Page({ className, ...rest }: ComponentProps<"div"> & { className: string }) {
  return <div className={`page ${className}`} {...ONE_PRESS} {...rest} />;
}

interface PageHeadProps extends Omit<ComponentProps<"header">, "title"> {
  title: string;
  /** Beside the title: the choice between the screen's views, or its state. */
  views?: ReactNode;
  /** Under the title: what the screen holds, in a sentence. */
  lead?: ReactNode;
}

/** A screen's first row. Its children stand at the end: what acts on the whole screen, the main button last. */
export function PageHead({ title, views, lead, children, className = "", ...rest }: PageHeadProps) {
  return (
    <header className={`page-head ${className}`} {...rest}>
      <h1>{title}</h1>
      {views}
      {children && <div className="page-actions">{children}</div>}
      {lead && <p className="page-lead">{lead}</p>}
    </header>
  );
}
