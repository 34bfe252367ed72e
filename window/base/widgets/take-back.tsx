import { errorText } from "../../../shared/error-text.ts";
import { t } from "../../../shared/i18n/t.ts";
import { store } from "../state/store.ts";
import { nextUndoStamp } from "../state/undo-stamp.ts";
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

interface MadeOffer extends Offer {
  /** Its place among all undo steps. */
  stamp: number;
}

/** The latest last, which is the one that is shown. */
const offers = store<readonly MadeOffer[]>([]);

const end = (offer: MadeOffer) => offers.set(offers.get().filter((other) => other !== offer));

/**
 * For what is deleted at one press: it can be put back for some seconds, on whatever screen the user is by then. What was
 * deleted before, as by the first press of a double click, is offered again after it.
 */
export function offerTakeBack(offer: Offer): void {
  const made = { ...offer, stamp: nextUndoStamp() };
  offers.set([...offers.get(), made]);
  setTimeout(end, OFFERED_MS, made);
}

async function takeBack(offer: MadeOffer): Promise<void> {
  end(offer);
  try {
    await offer.back?.();
  } catch (error) {
    offerTakeBack({ text: errorText(error) });
  }
}

/** What the button puts back that is shown now, for an undo by other ways. */
export function useOfferedBack() {
  const shown = offers.use().at(-1);
  return shown?.back && { stamp: shown.stamp, ai: shown.ai, take: () => void takeBack(shown) };
}

/** Always there, so that a screen reader hears what comes into it. */
export function TakeBack() {
  const shown = offers.use().at(-1);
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
