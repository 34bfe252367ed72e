import { useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { failed } from "../../shared/result.ts";
import { useApp } from "../base/app-context.ts";
import { callTool } from "../base/data/call-tool.ts";
import { AI_DENY } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { isSecondPress } from "../base/widgets/single-press.ts";

interface PauseAisProps {
  disabled?: boolean;
  onPaused?(): Promise<void>;
}

/**
 * The emergency stop, where an AI that has run away meets its user: its slips may cover the way to the settings, or the PIN
 * guard them.
 */
export function PauseAis({ disabled, onPaused }: PauseAisProps) {
  const { status, accounts, go } = useApp();
  const [error, setError] = useState<string>();
  if (status?.aiPause?.by === "user") return null;
  const press = async () => {
    const answer = await callTool("pause_trading").catch(failed);
    if (!answer.ok) return setError(answer.error);
    await onPaused?.();
    // What these terminals may still send is told there.
    if (answer.data.unreached) go("pengaturan/ai/jeda");
  };
  return (
    <div>
      <Button
        kind="quiet"
        small
        className="slip-pause"
        disabled={disabled}
        // The next slip may take this one's place before the mouse is released: that would be no click.
        onMouseDown={(event) => event.button === 0 && !isSecondPress(event) && void press()}
        onClick={({ detail }) => detail === 0 && void press()}
        {...AI_DENY}
      >
        {accounts.length > 1 ? t("Jeda order AI di semua akun") : t("Jeda order AI")}
      </Button>
      {error && <ErrorText>{error}</ErrorText>}
    </div>
  );
}
