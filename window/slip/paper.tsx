import type { ReactNode } from "react";
import { t } from "../../shared/i18n/t.ts";
import type { ExecutionMode } from "../../shared/status.ts";
import type { AiMark } from "../base/widgets/ai-marks.ts";
import { Modal } from "../base/widgets/modal.tsx";
import { intoSight } from "./into-sight.ts";

interface SlipFrameProps {
  title: string;
  /** None while there is no preview. */
  mode: ExecutionMode | undefined;
  /** Where its course stands: the button that had the focus may be gone. */
  step: string;
  ai: AiMark;
  /** Its user has sent it before the window was loaded anew, and is only told what comes of it. */
  tells: boolean;
  onClose(): void;
  onBeside(): void;
  /** Stays in sight under whatever the slip lists. */
  foot: ReactNode;
  children: ReactNode;
}

/** The paper of the slip: a dialog over the whole window. Escape and a press beside it close it. */
export function SlipFrame({ title, mode, step, ai, tells, onClose, onBeside, foot, children }: SlipFrameProps) {
  const live = mode === "LIVE";
  const look = live ? "slip-live" : mode ? "slip-dry" : "";
  return (
    <Modal
      light={onBeside}
      titleId="slip-title"
      className={`slip ${look}`}
      step={step}
      tells={tells}
      onClose={onClose}
      ai={ai}
    >
      {/* In a low window each step begins at its top, whatever was read last. */}
      <div key={step} ref={intoSight} className="slip-head">
        <h2 id="slip-title">{title}</h2>
        {mode && (
          <span className="slip-stamp" role="img" aria-label={live ? t("Mode LIVE") : t("Mode simulasi")}>
            {live ? "LIVE" : t("Simulasi")}
          </span>
        )}
      </div>
      <div className="slip-body">{children}</div>
      <div className="slip-foot">{foot}</div>
    </Modal>
  );
}
