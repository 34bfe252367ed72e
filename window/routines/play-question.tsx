import { t } from "../../shared/i18n/t.ts";
import { mayBeReal } from "../../shared/status.ts";
import { useAsShown } from "../account/hidden-numbers.ts";
import { AccountWho } from "../account/widgets.tsx";
import { useApp } from "../base/app-context.ts";
import { Button } from "../base/widgets/button.tsx";
import { Dialog } from "../base/widgets/dialog.tsx";
import { useArmed } from "../base/widgets/use-armed.ts";
import { endsWithAi, type PlayQuestion, playQuestion } from "./play.ts";

/**
 * Stands before a play on another account than the one on which the routine is scheduled, before the first with a request that
 * an AI has written in it, also with real money, and before one whose request the AI in the terminal still has.
 */
export function RoutinePlayQuestion() {
  const asked = playQuestion.use();
  return asked && <Question {...asked} />;
}

/** Only the user says yes: what the routine asks of an AI may lead to orders on that account. */
function Question({ routine, account, elsewhere, unread, twice, answer }: PlayQuestion) {
  const { accounts, mode } = useApp();
  const armed = useArmed();
  const labelOf = (wanted: string) => accounts.find(({ key }) => key === wanted)?.label ?? wanted;
  const here = accounts.find(({ key }) => key === account);
  const label = labelOf(account ?? "");
  const asShown = useAsShown();
  const realMoney = mode === "LIVE" && endsWithAi(routine) && here && mayBeReal(here);
  return (
    <Dialog
      title={
        elsewhere ? t("Putar juga di akun {label}?", { label }) : t("Putar {name}?", { name: asShown(routine.name) })
      }
      urgent
      onClose={() => answer(false)}
      actions={
        <>
          <Button data-autofocus onClick={() => answer(false)}>
            {t("Batal")}
          </Button>
          <Button kind="main" disabled={!armed} onClick={() => answer(true)}>
            {elsewhere ? t("Putar di {label}", { label }) : t("Putar")}
          </Button>
        </>
      }
    >
      {here && <AccountWho a={here} lines="login" />}
      {elsewhere && (
        <p>
          {t("Rutinitas ini terjadwal di akun {label}, bukan di akun ini.", {
            label: labelOf(routine.schedule?.account ?? ""),
          })}
        </p>
      )}
      {unread !== undefined && (
        <>
          <p>{t("Rutinitas ini berakhir dengan permintaan ke AI di Terminal. AI yang menulisnya, bukan Anda:")}</p>
          <p className="copyable">{asShown(unread)}</p>
        </>
      )}
      {twice && <p>{asShown(twice)}</p>}
      {realMoney && <p className="warn">{t("Order yang dikirim AI dari sini memakai uang asli.")}</p>}
    </Dialog>
  );
}
