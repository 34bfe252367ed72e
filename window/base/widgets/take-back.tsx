import { errorText } from "../../../shared/error-text.ts";
import { t } from "../../../shared/i18n/t.ts";
import { store } from "../state/store.ts";
import type { AiMark } from "./ai-marks.ts";
import { Button } from "./button.tsx";
import { SINGLE_PRESS } from "./single-press.ts";
import "./toast.css";
import "./take-back.css";

const OFFERED_MS = 10_000;

interface Offer {
  /** What was done. */
  text: string;
  /** Puts it back; what it throws is told in the same place. */
  back?(): Promise<void>;
  ai?: AiMark;
}

const offer = store<Offer | undefined>(undefined);
let timer: ReturnType<typeof setTimeout> | undefined;

/** For what is deleted at one press: it can be put back for some seconds, on whatever screen the user is by then. */
export function offerTakeBack(next: Offer | undefined): void {
  offer.set(next);
  clearTimeout(timer);
  timer = setTimeout(offer.set, OFFERED_MS, undefined);
}

async function takeBack({ back }: Offer): Promise<void> {
  offerTakeBack(undefined);
  try {
    await back?.();
  } catch (error) {
    offerTakeBack({ text: errorText(error) });
  }
}

/** Always there, so that a screen reader hears what comes into it. */
export function TakeBack() {
  const shown = offer.use();
  return (
    <div className="toast take-back" role="status" {...shown?.ai}>
      {shown && (
        <>
          {shown.text}
          {shown.back && (
            <Button small onClick={() => void takeBack(shown)} {...SINGLE_PRESS}>
              {t("Kembalikan")}
            </Button>
          )}
        </>
      )}
    </div>
  );
}
