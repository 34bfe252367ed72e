import { type ReactNode, useEffect, useRef } from "react";
import { t } from "../../shared/i18n/t.ts";
import type { ExecutionMode } from "../../shared/status.ts";
import { useFocusTrap } from "../widgets/focus.ts";
import "../widgets/dialog.css";

interface SlipFrameProps {
  title: string;
  /** None while there is no preview. */
  mode: ExecutionMode | undefined;
  /** What the slip is doing; when it changes, the control that had the focus may be gone. */
  phase: string;
  onClose(): void;
  /** Stays in sight under whatever the slip lists. */
  foot: ReactNode;
  children: ReactNode;
}

/** The paper of the slip: a dialog over the whole window. Escape and a press beside it close it. */
export function SlipFrame({ title, mode, phase, onClose, foot, children }: SlipFrameProps) {
  const paper = useRef<HTMLDivElement>(null);
  useFocusTrap(paper, onClose);
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked anew in each phase
  useEffect(() => {
    if (!paper.current?.contains(document.activeElement)) paper.current?.focus();
  }, [phase]);

  const live = mode === "LIVE";
  const look = live ? "slip-live" : mode ? "slip-dry" : "";
  return (
    <div className="dialog-back" onPointerDown={(event) => event.target === event.currentTarget && onClose()}>
      <div
        ref={paper}
        className={`dialog slip ${look}`.trim()}
        role="dialog"
        aria-modal="true"
        aria-labelledby="slip-title"
        tabIndex={-1}
      >
        <div className="slip-head">
          <h2 id="slip-title">{title}</h2>
          {mode && (
            <span className="slip-stamp" role="img" aria-label={live ? t("Mode LIVE") : t("Mode simulasi")}>
              {live ? "LIVE" : t("Simulasi")}
            </span>
          )}
        </div>
        <div className="slip-body">{children}</div>
        <div className="slip-foot">{foot}</div>
      </div>
    </div>
  );
}
