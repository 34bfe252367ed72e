import { useEffect, useEffectEvent } from "react";
import { getLang, t } from "../../../shared/i18n/t.ts";
import { isHandOnBar } from "../../ai-control/guide/offer-time.ts";
import { userIsAtWork, userIsIdle } from "../../ai-control/guide/user-idle.ts";
import { windowApi } from "../../base/api.ts";
import { isWriting } from "../../base/data/call-tool.ts";
import { useSetting } from "../../base/state/settings.ts";
import { isUserBusy } from "../../base/widgets/layers.ts";
import { Toast } from "../../base/widgets/toast.tsx";
import { useBriefly } from "../../base/widgets/use-briefly.ts";
import "./new-language.css";

const LOOK_MS = 200;
const TOLD_MS = 10_000;

/** Who has just pressed a language waits for it. */
const isAtChoice = (): boolean => Boolean(document.activeElement?.closest("[data-ai-kind=language]"));

function isAtWork(): boolean {
  if (isUserBusy() || !userIsIdle(0) || isWriting() || isHandOnBar()) return true;
  return userIsAtWork() && !isAtChoice();
}

/**
 * A page speaks the language that it was loaded in, so it loads anew for another one. That may be an AI's doing while the
 * user reads an order's slip or drags a stop: it waits until nothing is taken out of their hands.
 */
export function NewLanguage() {
  const chosen = useSetting("language", getLang());
  const [note, tell] = useBriefly(TOLD_MS);
  const tellOfWait = useEffectEvent(() =>
    tell(t("Bahasa berganti setelah yang sedang terbuka atau diketik selesai dan Anda berhenti sejenak.")),
  );
  useEffect(() => {
    if (chosen === getLang()) return;
    let waits = false;
    const look = setInterval(() => {
      if (isAtWork()) {
        if (!waits) tellOfWait();
        waits = true;
        return;
      }
      clearInterval(look);
      windowApi.loadAnew();
    }, LOOK_MS);
    return () => clearInterval(look);
  }, [chosen]);
  return (
    <div className="new-language">
      <Toast text={chosen === getLang() ? undefined : note} />
    </div>
  );
}
