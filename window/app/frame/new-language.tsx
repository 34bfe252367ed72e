import { useEffect, useState } from "react";
import { getLang, t } from "../../../shared/i18n/t.ts";
import { isHandOnBar } from "../../ai-control/guide/offer-time.ts";
import { userIsIdle } from "../../ai-control/guide/user-idle.ts";
import { windowApi } from "../../base/api.ts";
import { isWriting } from "../../base/data/call-tool.ts";
import { useSetting } from "../../base/state/settings.ts";
import { isUserBusy } from "../../base/widgets/layers.ts";
import { Toast } from "../../base/widgets/toast.tsx";
import "./new-language.css";

const LOOK_MS = 200;

/**
 * A page speaks the language that it was loaded in, so it loads anew for another one. That may be an AI's doing while the
 * user reads an order's slip or drags a stop: it waits until nothing is taken out of their hands.
 */
export function NewLanguage() {
  const chosen = useSetting("language", getLang());
  const [waits, setWaits] = useState(false);
  useEffect(() => {
    if (chosen === getLang()) return;
    const look = setInterval(() => {
      if (isUserBusy() || !userIsIdle(0) || isWriting() || isHandOnBar()) return setWaits(true);
      clearInterval(look);
      windowApi.loadAnew();
    }, LOOK_MS);
    return () => {
      clearInterval(look);
      setWaits(false);
    };
  }, [chosen]);
  return (
    <div className="new-language">
      <Toast text={waits ? t("Bahasa berganti setelah yang sedang terbuka atau diketik selesai.") : undefined} />
    </div>
  );
}
