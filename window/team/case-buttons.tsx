import { t } from "../../shared/i18n/t.ts";
import { useApp } from "../base/app-context.ts";
import { AI_DENY } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { SINGLE_PRESS } from "../base/widgets/single-press.ts";
import { useArmed } from "../base/widgets/use-armed.ts";
import { canCancel, canRetry, type ShownCase, waitsForUser } from "./cases.ts";
import type { CaseActions } from "./use-case-actions.ts";

interface CaseButtonsProps {
  one: ShownCase;
  actions: CaseActions;
}

/**
 * The button appears by itself where another one stood, and one press sends the order: it stays off for a moment. So it does
 * anew once a press was answered with what has to be read before the next.
 */
function ExecuteButton({ one, actions }: CaseButtonsProps) {
  const armed = useArmed("by itself");
  return (
    <Button
      kind="main"
      data-tt-exec
      {...AI_DENY}
      disabled={actions.busy || !armed}
      onClick={() => actions.execute(one.id)}
    >
      {one.simulated ? t("Eksekusi (simulasi)") : t("Eksekusi")}
    </Button>
  );
}

/** Whoever pressed "Batalkan" again and again may still be at it. */
function RetryButton({ one, actions }: CaseButtonsProps) {
  const { connected } = useApp();
  const armed = useArmed("by itself");
  return (
    <Button data-tt-retry disabled={actions.busy || !connected || !armed} onClick={() => actions.retry(one)}>
      {t("Coba lagi")}
    </Button>
  );
}

export function CaseButtons({ one, actions, onSessions }: CaseButtonsProps & { onSessions(): void }) {
  return (
    <div className="team-case-buttons" {...SINGLE_PRESS}>
      {canCancel(one) && (
        <Button data-tt-cancel disabled={actions.cancelling.includes(one.id)} onClick={() => actions.cancel([one.id])}>
          {t("Batalkan peluang")}
        </Button>
      )}
      {Object.keys(one.usage).length > 0 && (
        <Button kind="quiet" data-tt-sessions onClick={onSessions}>
          {t("Lihat sesi")}
        </Button>
      )}
      {/* Behind the others: where "Batalkan" stood, its next press must neither send nor begin anything. */}
      {waitsForUser(one) && <ExecuteButton key={actions.errors.join()} one={one} actions={actions} />}
      {canRetry(one) && <RetryButton one={one} actions={actions} />}
    </div>
  );
}
