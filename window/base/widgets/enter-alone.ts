import { t } from "../../../shared/i18n/t.ts";
import { actorNow } from "../data/actor.ts";

/**
 * For a form that sets loose what may send orders by itself. Enter after a number is a habit and no yes to what stands
 * further down: this is what to say to it, and nothing to a press of the form's button. To be asked during the submit. An
 * AI's presses move no focus, and what they may do is asked elsewhere.
 */
export const enterAlone = (button: string): string | undefined =>
  actorNow() === undefined && document.activeElement instanceof HTMLInputElement
    ? t('Ini bisa mengirim order sendiri, jadi Enter saja tidak cukup. Tekan "{button}".', { button })
    : undefined;
