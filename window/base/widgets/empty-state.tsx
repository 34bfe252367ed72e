import type { ReactNode } from "react";
import "./empty-state.css";

interface EmptyStateProps {
  title: ReactNode;
  /** What would fill this place, or why nothing is here. */
  children?: ReactNode;
  /** What the person can do about it. */
  action?: ReactNode;
}

export function EmptyState({ title, children, action }: EmptyStateProps) {
  return (
    <div className="empty-state">
      <h3>{title}</h3>
      {children && <p>{children}</p>}
      {action}
    </div>
  );
}

/** In place of the rows of a list that is only one part of its screen. */
export function EmptyLine({ children }: { children: ReactNode }) {
  return <p className="empty-line">{children}</p>;
}
